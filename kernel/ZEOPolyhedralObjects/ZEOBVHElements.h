#pragma once

#include <utility>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOMathTransformation;

// The points, bars and triangles of cells, on their way into a tree.
class ZEO_KERNEL_API ZEOBVHElements {
 public:
  // The elements are moved, if the transformation is not null.
  explicit ZEOBVHElements(const ZEOMathTransformation* transformation = nullptr) : _transformation(transformation) {}

  void AddPoint(void* cell, const ZEOMathPoint& point);
  void AddCurve(void* cell, ZEOIPolyCurve& curve);
  void AddMesh(void* cell, ZEOIPolyMesh& mesh);

  // What must live as long as the tree. Curves and meshes do anyhow.
  void Keep(const ZEOPolyRefCounted& object) { _kept.push_back(ZEORef<const ZEOPolyRefCounted>::Share(&object)); }

  bool IsEmpty() const { return _elements.empty(); }
  // Once.
  template <class Tree = ZEOBVHTree>
  Tree* MakeTree() {
    return new Tree(std::move(_elements), std::move(_kept));
  }

 private:
  ZEOMathPoint Move(const ZEOMathPoint& point) const;

  const ZEOMathTransformation* _transformation;
  ZEOBVHTree::Elements _elements;
  std::vector<ZEORef<const ZEOPolyRefCounted>> _kept;
};
