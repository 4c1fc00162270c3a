#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyTrimShellsTopExt;

// Cuts two shells by each other and joins the remaining parts.
class ZEO_OPERATORS_API ZEOQDPolyTrimShellsTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyTrimShellsTopOper, ZEOQDPolyTopOperator, ZEOQDPolyTrimShellsTopExt)

  // Allows shells that end inside each other: their cuts are extended to the borders.
  void SetExtrapolationMode(unsigned char on);
  // Removes shells of body 1 or 2 that the other body doesn't cut.
  void SetUntouchedDomainsRemoveMode(unsigned char first, unsigned char second);
  // Leaves out pieces that lie on both sides of the other body. With `onlyCombined`, the run fails unless the result
  // joins pieces of both bodies.
  void EnablePartialResult(unsigned char onlyCombined);
  // Appends the cells that contain pieces on both sides. Returns E_FAIL unless such pieces may be left out.
  HRESULT GetAmbiguousCells(ZEOListPtrZEOCell& cells) const;
  // The pieces to remove and to keep are chosen by these cells, not by the sides.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
};

// Keeps the part of each body that lies on the given side of the other one: 1 where the oriented normals of that body
// point, -1 the other side. The result is oriented like body 1. Returns null unless both bodies are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyTrimShellsTopOper* ZEOCreatePolyTrimShellsTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* first,
                                                                             ZEOBody* second, short side1, short side2);
