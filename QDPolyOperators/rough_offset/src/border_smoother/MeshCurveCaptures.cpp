/*
 * Turns the state of the border smoother into triangles for viewing, one capture file per call.
 * Each function returns at once if the capture tests false; otherwise a file object made from the
 * capture takes the triangles one by one. The curves are only read.
 */
#include "MeshCurveCaptures.h"

#include <algorithm>

#include "rough_offset/src/RoughOffsetCapture.h"

void SaveMeshCurvesToObj(const RoughOffsetCapture& capture, const MeshCurves& curves,
                         const std::vector<MeshCurve>& saved) {
  if (!capture) return;
  RoughOffsetTriangleFile file(capture);
  for (const MeshCurve& curve : saved) {
    for (std::size_t k = 0; k + 1 < curve.size(); ++k) {
      const ZEOMathPoint &start = curves.points[curve[k]].position, &end = curves.points[curve[k + 1]].position;
      const ZEOMathVector bar = end - start;
      // Its product with the bar cancels, so it is at right angles to it: a bar (3, 5, 4) gives
      // (-4, 0, 3), and -12 + 0 + 12 = 0. Without this shift the three points would lie on one
      // line.
      const ZEOMathDirection side(-bar.GetZ(), 0, bar.GetX());
      file.Write(start, end, 0.5 * start + 0.5 * end + 0.01 * side);
    }
  }
}

void SaveCuttingQuadsToObj(const RoughOffsetCapture& capture, const MeshCurves& curves) {
  if (!capture) return;
  RoughOffsetTriangleFile file(capture);
  for (const InputBorder& border : curves.borders) {
    for (const ZEOQDPolyRoughOffsetQuadBox& quad : border.quads) {
      for (const auto& [a, b, c] : quad.GetTriangles()) file.Write(a, b, c);
    }
  }
}

void SaveMCCouplingToObj(const RoughOffsetCapture& capture, const MeshCurves& curves,
                         const std::vector<MeshCurve>& saved) {
  if (!capture) return;
  RoughOffsetTriangleFile file(capture);
  for (const MeshCurve& curve : saved) {
    for (const int id : curve) {
      const MCPoint& point = curves.points[id];
      // A negative index means that the point belongs to no border, so it has no position to be
      // joined with.
      if (point.border < 0) continue;
      const ZEOMathPoint onBorder = curves.GetPlaceOnBorder(point);
      file.Write(point.position, onBorder, 0.5 * point.position + 0.5 * onBorder);
    }
  }
}

void SaveOffsetMeshToObj(const RoughOffsetCapture& capture, const MeshCurves& curves) {
  if (!capture) return;
  RoughOffsetTriangleFile file(capture);
  for (const OffsetSubMesh& piece : curves.subMeshes) {
    const ZEOPolyMeshView view = piece.mesh->GetView();
    for (int k = 0; k < view.count; ++k) {
      const auto [a, b, c] = curves.offset.GetTrianglePoints(view.GetTriangleId(k));
      file.Write(a, b, c);
    }
  }
}
