#pragma once

#include <span>
#include <utility>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOMathTransformation;

// Collects the points, bars and triangles of cells, to build a tree from them.
class ZEO_KERNEL_API ZEOBVHElements {
 public:
  // Elements are transformed unless `transformation` is null.
  explicit ZEOBVHElements(const ZEOMathTransformation* transformation = nullptr) : _transformation(transformation) {}

  void AddPoint(void* cell, const ZEOMathPoint& point);
  void AddCurve(void* cell, ZEOIPolyCurve& curve);
  void AddMesh(void* cell, ZEOIPolyMesh& mesh);

  // Keeps an object alive as long as the tree. Curves and meshes are always kept.
  void Keep(const ZEOPolyRefCounted& object) { _kept.push_back(ZEORef<const ZEOPolyRefCounted>::Share(&object)); }

  // Removes elements that can't be needed for the smallest distance to the others: those farther away than this
  // distance plus `margin`. If only this distance is needed, the tree is built in a fraction of the time.
  void KeepNearestTo(std::span<const ZEOBVHTree::Element> others, double margin);

  bool IsEmpty() const { return _elements.empty(); }
  std::span<const ZEOBVHTree::Element> Get() const { return _elements; }
  // Builds the tree; may be called only once.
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
