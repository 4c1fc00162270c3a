#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathTransformation;
class ZEOPolyBody;

// Builds a tree of boxes from the elements of a polyhedral body.
class ZEO_KERNEL_API ZEOPolyBodyBVHTreeBuilder {
 public:
  // The arguments select kinds of trees, of which there is only one.
  ZEOPolyBodyBVHTreeBuilder(int spatialOptimisation, int volumeType, int facetsPerNode, double margin);

  // Entity type 1 only adds the triangles of the faces. Type 0 first adds vertices and the bars of edges, so that the
  // cell of lowest dimension at a position can be found. The tree has one reference for the caller; it is null on
  // failure.
  HRESULT Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation, int entityType, ZEOBVHTree*& tree, int);
};
