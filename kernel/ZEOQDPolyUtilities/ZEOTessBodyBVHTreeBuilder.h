#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOBVHElements;
class ZEOKVXTessBody;

// A tree over a tessellation, whose elements refer to cells of the body.
class ZEO_KERNEL_API ZEOTessBVHTree : public ZEOBVHTree {
 public:
  using ZEOBVHTree::ZEOBVHTree;
  // Returns a ZEOExactCellId.
  ZEOCellId* MakeCellId(int place) const override;

 protected:
  ~ZEOTessBVHTree() override;
};

// Builds a tree of boxes over a tessellated body: points of vertices, bars of edges, and triangles of faces. They are
// added in this order, so that the lowest cell at a position can be found.
class ZEO_KERNEL_API ZEOTessBodyBVHTreeBuilder {
 public:
  // The arguments choose between kinds of trees, but there is only one kind.
  ZEOTessBodyBVHTreeBuilder(int spatialOptimisation, int facetsPerNode);

  // With `cells`, only these cells of the body are used. Returns E_FAIL and null if there is nothing to put into the
  // tree, or a cell can't be tessellated. The caller owns a reference to the tree.
  HRESULT Run(ZEOKVXTessBody* tessBody, int entityType, ZEOBVHTree*& tree, int mode = 1,
              const ZEOListPtrZEOCell* cells = nullptr);
  // Only collects the elements, for callers that leave some of them out before they create a ZEOTessBVHTree.
  static HRESULT AddElements(ZEOKVXTessBody& tessBody, const ZEOListPtrZEOCell* cells, ZEOBVHElements& elements);
};
