#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyBodyJoinTopExt;

// Puts bodies together into one. Borders that lie near to each other become common, and faces are turned so that they
// agree with their neighbours. The loose sheets of one body, as an import makes them, are joined like those of several;
// a single body whose sheets don't fit together stays as it is. Faces that lie on each other all stay;
// ZEOQDPolyCompatibleTopOper makes one of them, and cuts what crosses.
class ZEO_OPERATORS_API ZEOQDPolyBodyJoinTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyJoinTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyJoinTopExt)

  // Borders nearer than that are joined; the resolution at first.
  void SetTolerance(double tolerance);
  // A closed result becomes a solid. An open one stays as it is, or makes the run fail when a solid is mandatory.
  void SetVolumeCreationMode(unsigned char create, unsigned char mandatory);
  // Edges between faces are joined too, not only borders.
  void EnableJoinInternalEdgesMode();

  // What the operands with these ranks, from 1, have in common after the run: cells of the result, with cells of the
  // operands from which they come; the lists don't run parallel. E_FAIL when it was not asked for.
  void CheckConnectivityBetweenOpds(const ZEORawCollint& ranks);
  HRESULT GetListOfConnexionCells(ZEOListPtrZEOCell& images, ZEOListPtrZEOCell& sources) const;
};

// Null for an empty list, and for a body that is missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyJoinTopOper* ZEOCreatePolyBodyJoinTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         const ZEOListPtrZEOBody& bodies);
