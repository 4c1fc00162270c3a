#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathPlane;
class ZEOPlane;
class ZEOQDPolyPlanarPartitionTopExt;

// Makes a planar shell of the regions that wires in a plane bound. The wires may share vertices; the run fails when
// they meet anywhere else, and when they bound nothing.
class ZEO_OPERATORS_API ZEOQDPolyPlanarPartitionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPlanarPartitionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPlanarPartitionTopExt)

  // -1 turns all faces against the plane.
  void SetPartitionOrientation(short orientation);
  // 1 keeps only what lies on the left of all wires on its border, -1 on the right; everything else keeps both, as at
  // first.
  void SetWireSideSpecification(short side);
  // 0, as at first, all faces; 1 those that touch the outside; 2 also those in the holes of their holes, and so on.
  void SetFaceSelectionMode(int mode);
  // The faces get the edges of the wires in place of copies.
  void EnableKeepEdges();
  // Wires with the same face on both sides stay as inner edges of it.
  void EnableFullEdges();

  // After a run: the faces on the left and on the right of an input wire, seen from the side to which the faces look.
  // Null where none was kept.
  void RetrieveFinalFacesFromInputWire(ZEOWire& wire, ZEOFace*& first, ZEOFace*& second) const;
};

// Null unless the body is polyhedral and made of wires alone. The plane may also be given as an object, or as an
// infinite planar body; the result then lies on it.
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
