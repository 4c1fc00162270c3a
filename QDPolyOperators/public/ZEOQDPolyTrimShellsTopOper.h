#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyTrimShellsTopExt;

// Cuts two shells by each other and joins what is left of them.
class ZEO_OPERATORS_API ZEOQDPolyTrimShellsTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyTrimShellsTopOper, ZEOQDPolyTopOperator, ZEOQDPolyTrimShellsTopExt)

  // The shells may end inside each other: their cuts go on to the borders.
  void SetExtrapolationMode(unsigned char on);
  // Shells of body 1 or 2 that the other one doesn't cut leave the result.
  void SetUntouchedDomainsRemoveMode(unsigned char first, unsigned char second);
  // Pieces that lie on both sides of the other body are left out. On request the run fails unless the result joins
  // pieces of both bodies.
  void EnablePartialResult(unsigned char onlyCombined);
  // Appends the cells that hold such pieces. E_FAIL unless they may be left out.
  HRESULT GetAmbiguousCells(ZEOListPtrZEOCell& cells) const;
  // The cells tell what goes and what stays, in place of the sides.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
};

// Of each body stays what lies on the given side of the other one: 1 where its oriented normals point, -1 the other
// one. The result faces as body 1 does. Null unless both are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyTrimShellsTopOper* ZEOCreatePolyTrimShellsTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* first,
                                                                             ZEOBody* second, short side1, short side2);
