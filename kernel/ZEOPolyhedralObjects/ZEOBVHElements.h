#pragma once

#include <span>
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

  // Leaves out what lies farther from the others than their least distance and `margin`. Trees for this distance alone
  // are made in a fraction of the time.
  void KeepNearestTo(std::span<const ZEOBVHTree::Element> others, double margin);

  bool IsEmpty() const { return _elements.empty(); }
  std::span<const ZEOBVHTree::Element> Get() const { return _elements; }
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
