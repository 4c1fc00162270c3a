/*
 * Looks for places where the offsets of different shells run through each other above a border.
 * AddShell collects triangles, their boxes and the middles of border bars. DoOffsetsMeet then
 * builds a box tree over the triangles, finds those of other shells at each middle, and tests the
 * line where both offset planes cross. It sees only the shells added before the call.
 */
#include "BordersOnShells.h"

#include <algorithm>
#include <cmath>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

ZEOMathDirection BordersOnShells::Triangle::GetNormal() const {
  return ZEOMathDirection((corners[1] - corners[0]) ^ (corners[2] - corners[0]));
}

double BordersOnShells::Triangle::GetDistance(const ZEOMathPoint& point) const {
  double weights[3];
  return std::sqrt(ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners.data(), weights));
}

void BordersOnShells::AddShell(const ZEOIPolyMesh& mesh) {
  const ZEOPolyMeshView view = mesh.GetView();
  const ZEOPolyMeshBars bars(mesh);
  for (int t = 0; t < bars.GetNbTriangles(); ++t) {
    const auto& [a, b, c] = bars.GetCorners(t);
    const std::array corners = {view.position[a], view.position[b], view.position[c]};
    for (int k = 0; k < 3; ++k) {
      if (!bars.IsBorder(3 * t + k)) continue;
      // The triangle is appended after this loop, so the present size is already its index.
      _Bars.push_back({0.5 * corners[k] + 0.5 * corners[(k + 1) % 3], static_cast<int>(_Triangles.size())});
    }
    _Triangles.push_back({corners, _NbShells});
    _Boxes.emplace_back(corners[0], corners[1]).Add(corners[2]);
  }
  ++_NbShells;
}

// Offsets meet where a point has the offset distance from both shells. That happens above a border if both shells bend
// towards it there.
bool BordersOnShells::DoOffsetsMeet(double distance) const {
  ZEOBoxTree tree;
  const std::vector<int> order = tree.Build(_Boxes);
  const auto isAnyAt = [&](const ZEOMathPoint& point, double reach, const auto& counts) {
    bool isAny = false;
    tree.ForEach([&](const ZEOMathBox& box) { return !isAny && box.SquareDistanceTo(point) < reach * reach; },
                 [&](int k) {
                   const Triangle& triangle = _Triangles[order[k]];
                   isAny = isAny || (triangle.GetDistance(point) < reach && counts(triangle));
                 });
    return isAny;
  };
  return std::ranges::any_of(_Bars, [&](const BorderBar& bar) {
    const Triangle& own = _Triangles[bar.triangle];
    const ZEOMathVector normal = own.GetNormal();
    return isAnyAt(bar.middle, _Resolution, [&](const Triangle& other) {
      const ZEOMathVector normalOfOther = other.GetNormal();
      // Above the bar, the two offsets are this far apart: normals at a right angle and a distance
      // of 10 give 14.1. Up to twice the resolution, the surface counts as going on smoothly.
      const bool goesOn = distance * (normal - normalOfOther).Norm() <= 2 * _Resolution;
      if (other.shell == own.shell || goesOn) return false;
      // This point lies at the offset distance from both planes. Normals (0, 0, 1) and (1, 0, 0)
      // with distance 10 lead to the middle plus (10, 0, 10).
      const ZEOMathPoint meeting = bar.middle + distance / (1 + normal * normalOfOther) * (normal + normalOfOther);
      // Offsets that only touch in a point have no piece of this line in common.
      const ZEOMathDirection line(normal ^ normalOfOther);
      const auto haveCommon = [&](const ZEOMathPoint& place) {
        // Going back along the normal gives the foot of the place, which has to lie on the
        // triangle itself and not just on its plane.
        return own.GetDistance(place - distance * normal) < _Resolution &&
               other.GetDistance(place - distance * normalOfOther) < _Resolution;
      };
      // A triangle that is nearer to the meeting point than the offset distance would swallow the
      // offsets there, so such a place doesn't count.
      return (haveCommon(meeting + 2 * _Resolution * line) || haveCommon(meeting - 2 * _Resolution * line)) &&
             !isAnyAt(meeting, distance - _Resolution, [](const Triangle&) { return true; });
    });
  });
}
