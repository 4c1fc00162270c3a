/*
 * Turns points, curves and meshes into one list of tree elements, each with its cell, its number
 * and three corners that are already transformed. Far elements can then be dropped from this list.
 */
#include "ZEOPolyhedralObjects/ZEOBVHElements.h"

#include "FarElements.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

ZEOMathPoint ZEOBVHElements::Move(const ZEOMathPoint& point) const {
  return _transformation ? *_transformation * point : point;
}

void ZEOBVHElements::AddPoint(void* cell, const ZEOMathPoint& point) {
  const ZEOMathPoint moved = Move(point);
  _elements.push_back({ZEOBVHTree::Point, 0, cell, nullptr, {moved, moved, moved}});
}

void ZEOBVHElements::AddCurve(void* cell, ZEOIPolyCurve& curve) {
  Keep(curve);
  ZEOMathPoint start, end;
  curve.GetVertexPosition(1, start);
  start = Move(start);
  // Bars count from 1: four vertices give bars 1 to 3. Each end becomes the next start, so no
  // vertex is moved twice.
  for (int bar = 1; bar < curve.GetNbVertices(); ++bar, start = end) {
    curve.GetVertexPosition(bar + 1, end);
    end = Move(end);
    _elements.push_back({ZEOBVHTree::Bar, bar, cell, &curve, {start, end, end}});
  }
}

void ZEOBVHElements::AddMesh(void* cell, ZEOIPolyMesh& mesh) {
  Keep(mesh);
  const ZEOPolyMeshView view = mesh.GetView();
  const std::size_t first = _elements.size();
  // Resized before the parallel loop, so that each k writes only its own slot: with 10 elements
  // present, 5 triangles fill slots 10 to 14.
  _elements.resize(first + view.count);
  Parallel::ForEach(view.count, 4 * Parallel::ShortBlock, [&](int k) {
    const int triangle = view.GetTriangleId(k);
    const auto [a, b, c] = view.GetVertices(triangle);
    _elements[first + k] = {ZEOBVHTree::Triangle,
                            triangle,
                            cell,
                            &mesh,
                            {Move(view.position[a]), Move(view.position[b]), Move(view.position[c])}};
  });
}

// The others must be in the space of the moved corners, as distances are compared directly.
void ZEOBVHElements::KeepNearestTo(std::span<const ZEOBVHTree::Element> others, double margin) {
  EraseFarElements(_elements, others, margin);
}
