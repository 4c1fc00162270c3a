#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyBodyJoinTopExt;

// Joins several bodies into one. Borders that lie close to each other are merged, and faces are reversed where
// necessary to agree with their neighbours. Loose sheets of a single body, as an import makes them, are joined in the
// same way; a single body whose sheets don't fit together stays as it is. Faces that coincide are all kept. Use
// ZEOQDPolyCompatibleTopOper to merge them, and to cut faces that cross.
class ZEO_OPERATORS_API ZEOQDPolyBodyJoinTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyJoinTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyJoinTopExt)

  // Sets the distance up to which borders are joined; the resolution by default.
  void SetTolerance(double tolerance);
  // With `create`, a closed result becomes a solid. An open one stays as it is; with `mandatory`, the run fails
  // instead.
  void SetVolumeCreationMode(unsigned char create, unsigned char mandatory);
  // Joins edges between faces, too, not only borders.
  void EnableJoinInternalEdgesMode();

  // Requests what the operands with these ranks, from 1, have in common. After the run, `GetListOfConnexionCells`
  // returns the common cells of the result, and the cells of the operands from which they come; the lists aren't
  // parallel. It returns E_FAIL if this wasn't requested.
  void CheckConnectivityBetweenOpds(const ZEORawCollint& ranks);
  HRESULT GetListOfConnexionCells(ZEOListPtrZEOCell& images, ZEOListPtrZEOCell& sources) const;
};

// Returns null if the list is empty, or if a body is missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyJoinTopOper* ZEOCreatePolyBodyJoinTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         const ZEOListPtrZEOBody& bodies);
