#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPoly3DPartitionTopExt;

// Makes a body of volumes from a body of skins: finds the regions of space between them and fills some. Skins at no
// filled region stay beside the volumes. Faces are shared, neither copied nor cut: skins may touch anywhere, but divide
// each other only where they cross along common edges. ZEOQDPolyCompatibleTopOper makes these.
class ZEO_OPERATORS_API ZEOQDPoly3DPartitionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPoly3DPartitionTopOper, ZEOQDPolyTopOperator, ZEOQDPoly3DPartitionTopExt)

  // Domains of the body that lie inside matter: both sides of them are filled.
  void SetListOfFullDomains(const ZEOListPtrZEODomain& domains);
  // Bodies whose lumps, volumes and shells are taken over where the result has the same.
  void SetSmartVolumeBodies(const ZEOListPtrZEOBody& bodies);
  // Which regions are filled. 0: all. 1: volumes, voids and volumes in turn, from outside. 2: those to which the
  // oriented normals point.
  void SetVolumeFilterMode(int mode);
};

// Null for a body that is missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPoly3DPartitionTopOper* ZEOCreatePoly3DPartitionTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body);
