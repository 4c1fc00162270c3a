#include "ZEOPolyhedralOperators/ZEOPolyPointInPolyhedronOper.h"

#include <algorithm>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

namespace {

// Counts how often a mesh winds around a point: the triangles above the point, each by the sense in which its outline,
// seen from above, runs around the point.
//
// The point counts as moved a little: in x, and much less in y. So it never lies on an outline, and neighbours agree at
// their common bar. Nothing has to be tried in another direction.
class Winding {
 public:
  Winding(const ZEOPolyExactArithmetic& arithmetic, const ZEOMathPoint& point) : _arithmetic(arithmetic), _p(point) {}

  // False when the point lies on the triangle.
  bool Add(const ZEOMathPoint (&t)[3]) {
    ZEOMathBox box(t[0], t[1]);
    box.Add(t[2]);
    const ZEOMathPoint &low = box.GetLow(), &high = box.GetHigh();
    const bool isBeside = _p.GetX() < low.GetX() || _p.GetX() > high.GetX() || _p.GetY() < low.GetY() ||
                          _p.GetY() > high.GetY() || _p.GetZ() > high.GetZ();
    if (isBeside) return true;

    const int side = _arithmetic.Orient3D(t[0], t[1], t[2], _p);
    if (side == 0) return !IsInOutline(t) || _p.GetZ() < low.GetZ();
    const int turns = Pass(t[0], t[1]) + Pass(t[1], t[2]) + Pass(t[2], t[0]);
    // Seen from above a counter-clockwise triangle has its normal up: it lies above a point behind it.
    if (turns == -side) _number += turns;
    return true;
  }

  int GetNumber() const { return _number; }

 private:
  // Does the bar pass on the right of the point, up (1) or down (-1)?
  int Pass(const ZEOMathPoint& a, const ZEOMathPoint& b) const {
    const bool startsBelow = a.GetY() <= _p.GetY(), endsBelow = b.GetY() <= _p.GetY();
    if (startsBelow == endsBelow) return 0;
    const int turn = _arithmetic.Orient2D(See(a, 0, 1), See(b, 0, 1), See(_p, 0, 1));
    return startsBelow ? turn > 0 : -(turn < 0);
  }

  // For a point in the plane of the triangle and in its box: it lies on the triangle when it does so seen along each
  // axis.
  bool IsInOutline(const ZEOMathPoint (&t)[3]) const {
    for (int axis = 0; axis < 3; ++axis) {
      const int u = (axis + 1) % 3, v = (axis + 2) % 3;
      int lowest = 1, highest = -1;
      for (int k = 0; k < 3; ++k) {
        const int turn = _arithmetic.Orient2D(See(t[k], u, v), See(t[(k + 1) % 3], u, v), See(_p, u, v));
        lowest = std::min(lowest, turn);
        highest = std::max(highest, turn);
      }
      if (lowest < 0 && highest > 0) return false;
    }
    return true;
  }

  static ZEOMathPoint2D See(const ZEOMathPoint& p, int u, int v) { return {p.GetCoord(u), p.GetCoord(v)}; }

  const ZEOPolyExactArithmetic& _arithmetic;
  const ZEOMathPoint& _p;
  int _number = 0;
};

}  // namespace

int ZEOPolyPointInPolyhedronOper::Run(const ZEOIPolyMesh& mesh, const ZEOMathPoint& point) const {
  ZEOIPolyMeshTriangleIterator triangles(&mesh);
  return Run(mesh, triangles, point);
}

int ZEOPolyPointInPolyhedronOper::Run(const ZEOIPolyMesh& mesh, ZEOIPolyMeshTriangleIterator& triangles,
                                      const ZEOMathPoint& point) const {
  const ZEOPolyMeshView view = mesh.GetView();
  Winding winding(_arithmetic, point);
  for (triangles.Begin(); !triangles.End(); ++triangles) {
    const auto [a, b, c] = view.GetVertices(triangles.GetTriangleId());
    if (!winding.Add({view.position[a], view.position[b], view.position[c]})) return 0;
  }
  return winding.GetNumber() != 0 ? 1 : -1;
}
