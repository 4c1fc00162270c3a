#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOBVHElements;
class ZEOKVXTessBody;

// A tree over a tessellation: its elements carry cells of the body.
class ZEO_KERNEL_API ZEOTessBVHTree : public ZEOBVHTree {
 public:
  using ZEOBVHTree::ZEOBVHTree;
  // A ZEOExactCellId.
  ZEOCellId* MakeCellId(int place) const override;

 protected:
  ~ZEOTessBVHTree() override;
};

// Puts a tessellated body under a tree of boxes: points of vertices, bars of edges, triangles of faces, in this order,
// so that the lowest cell at a place can be named.
class ZEO_KERNEL_API ZEOTessBodyBVHTreeBuilder {
 public:
  // The arguments choose between kinds of trees; there is one kind.
  ZEOTessBodyBVHTreeBuilder(int spatialOptimisation, int facetsPerNode);

  // With a list, only these cells of the body. E_FAIL and null when there is nothing to put into the tree, or a cell
  // cannot be tessellated. The tree has one reference for the caller.
  HRESULT Run(ZEOKVXTessBody* tessBody, int entityType, ZEOBVHTree*& tree, int mode = 1,
              const ZEOListPtrZEOCell* cells = nullptr);
  // The elements alone, for who leaves some of them out before he makes a ZEOTessBVHTree.
  static HRESULT AddElements(ZEOKVXTessBody& tessBody, const ZEOListPtrZEOCell* cells, ZEOBVHElements& elements);
};
