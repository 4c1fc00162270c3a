#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPoly3DPartitionTopExt;

// Makes a body of volumes from a body of skins: finds the regions of space between the skins, and fills some of them.
// Skins beside no filled region are kept next to the volumes. Faces are shared, neither copied nor cut: skins may touch
// anywhere, but they only divide each other where they cross along common edges. ZEOQDPolyCompatibleTopOper makes such
// skins.
class ZEO_OPERATORS_API ZEOQDPoly3DPartitionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPoly3DPartitionTopOper, ZEOQDPolyTopOperator, ZEOQDPoly3DPartitionTopExt)

  // Sets domains of the body that lie inside matter: the regions on both sides of them are filled.
  void SetListOfFullDomains(const ZEOListPtrZEODomain& domains);
  // Sets bodies from which lumps, volumes and shells are reused where the result has the same ones.
  void SetSmartVolumeBodies(const ZEOListPtrZEOBody& bodies);
  // Sets which regions are filled. 0 (the default): all. 1: alternately volumes and voids, from the outside. 2: those
  // into which the oriented normals point.
  void SetVolumeFilterMode(int mode);
};

// Returns null if the body is missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPoly3DPartitionTopOper* ZEOCreatePoly3DPartitionTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body);
