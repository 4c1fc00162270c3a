#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathTransformation;
class ZEOPolyBody;

// Puts the elements of a polyhedral body under a tree of boxes.
class ZEO_KERNEL_API ZEOPolyBodyBVHTreeBuilder {
 public:
  // The arguments choose between kinds of trees; there is one kind.
  ZEOPolyBodyBVHTreeBuilder(int spatialOptimisation, int volumeType, int facetsPerNode, double margin);

  // Entity type 1 takes the triangles of the faces alone. Type 0 also takes vertices and the bars of edges, in front of
  // them, so that the lowest cell at a place can be named. The tree has one reference for the caller, null on failure.
  HRESULT Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation, int entityType, ZEOBVHTree*& tree, int);
};
