#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathPlane;
class ZEOPlane;
class ZEOQDPolyPlanarPartitionTopExt;

// Makes a planar shell of the regions that wires in a plane enclose. The wires may share vertices. The run fails if
// they meet anywhere else, or if they enclose nothing.
class ZEO_OPERATORS_API ZEOQDPolyPlanarPartitionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPlanarPartitionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPlanarPartitionTopExt)

  // With -1, the normals of all faces point against that of the plane.
  void SetPartitionOrientation(short orientation);
  // With 1, keeps only regions that lie on the left of all wires on their border, with -1 only those on the right. Any
  // other value keeps both, which is the default.
  void SetWireSideSpecification(short side);
  // 0 (the default) keeps all faces, 1 those that touch the outside, 2 also those in the holes of their holes, and so
  // on.
  void SetFaceSelectionMode(int mode);
  // The faces use the edges of the wires, not copies of them.
  void EnableKeepEdges();
  // Wires with the same face on both sides are kept as inner edges of that face.
  void EnableFullEdges();

  // After a run, returns the faces on the left and on the right of an input wire, seen from the side to which their
  // normals point. They are null where no face was kept.
  void RetrieveFinalFacesFromInputWire(ZEOWire& wire, ZEOFace*& first, ZEOFace*& second) const;
};

// Return null unless the body is polyhedral and made of wires alone. If the plane is given as an object or as an
// infinite planar body, the result lies on it and refers to it.
ZEO_OPERATORS_API ZEOQDPolyPlanarPartitionTopOper* ZEOCreatePolyPlanarPartitionTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody* wires,
                                                                                       const ZEOMathPlane& plane);
ZEO_OPERATORS_API ZEOQDPolyPlanarPartitionTopOper* ZEOCreatePolyPlanarPartitionTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody* wires, ZEOPlane* plane);
ZEO_OPERATORS_API ZEOQDPolyPlanarPartitionTopOper* ZEOCreatePolyPlanarPartitionTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody* wires,
                                                                                       ZEOBody* planarBody);
