/*
 * Gathers the border edges of a skin into a box tree and answers queries about single points. The
 * constructor fills the bars and the tree once, and the queries only read them. IsWithin starts
 * from the same squared distance as IsNearest, then judges the point by normals at the nearest
 * places. Without bars, that distance is infinite and the queries return false.
 */
#include "SkinBorder.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

namespace {

using Distance = ZEOPolyMathGeoDistanceUtil;

// Lets the same distance, computed in two ways, still compare as equal, so that bars that tie at a
// corner both pass.
constexpr double Rounding = 1 + 1e-9;  // factor for squared distances

// A zero vector stays zero, so degenerate triangles and opposite normals don't yield NaN.
ZEOMathVector GetUnit(const ZEOMathVector& vector) {
  const double length = vector.Norm();
  return length > 0 ? vector / length : ZEOMathVector();
}

// Returns the given normals, and some between each two of them.
std::vector<ZEOMathVector> AddMeans(std::vector<ZEOMathVector> normals) {
  // Fixed before anything is appended, so that only the given normals are combined: 2 become 5,
  // and 4 become 4 + 6 * 3 = 22.
  const std::size_t count = normals.size();
  for (std::size_t i = 0; i < count; ++i) {
    for (std::size_t j = 0; j < i; ++j) {
      for (const double share : {0.25, 0.5, 0.75}) {
        normals.push_back(GetUnit(share * normals[i] + (1 - share) * normals[j]));
      }
    }
  }
  return normals;
}

}  // namespace

SkinBorder::SkinBorder(const ZEOIPolyMesh& skin, bool isInFront, double reach) : _isInFront(isInFront), _reach(reach) {
  const ZEOPolyMeshView view = skin.GetView();
  const ZEOPolyMeshBars bars(skin);
  std::vector<Bar> found;
  std::vector<ZEOMathBox> boxes;
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    if (!bars.IsBorder(half)) continue;
    const int start = bars.GetStart(half), end = bars.GetEnd(half), tip = bars.GetEnd(ZEOPolyMeshBars::Next(half));
    Bar bar{view.position[start], view.position[end], {}, {}, {}, {}};
    const ZEOMathVector along = bar.end - bar.start;
    bar.normal = GetUnit(along ^ (view.position[tip] - bar.start));
    // With along = x and the tip towards +y, the normal is z, and x ^ z = -y points away from the
    // triangle.
    bar.outwards = GetUnit(along ^ bar.normal);
    skin.GetVertexNormal(start, bar.startNormal);
    skin.GetVertexNormal(end, bar.endNormal);
    boxes.emplace_back(bar.start, bar.end);
    found.push_back(bar);
  }
  // The tree numbers its boxes in the returned order, so the bars are stored in it, too; the
  // queries use k directly as an index into them.
  for (const int k : _tree.Build(boxes)) _bars.push_back(found[k]);
}

double SkinBorder::GetSquareDistance(const ZEOMathPoint& point) const {
  double best = std::numeric_limits<double>::infinity();
  _tree.FindSmallest(
      best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
      [&](int k) {
        best = std::min(best, Distance::SqDistanceMin_PointSegment(point, _bars[k].start, _bars[k].end, 0));
      });
  return best;
}

bool SkinBorder::IsNear(const ZEOMathPoint& point, double distance) const {
  bool isNear = false;
  const double limit = distance * distance;
  _tree.ForEach([&](const ZEOMathBox& box) { return !isNear && box.SquareDistanceTo(point) < limit; },
                [&](int k) {
                  isNear =
                      isNear || Distance::SqDistanceMin_PointSegment(point, _bars[k].start, _bars[k].end, 0) < limit;
                });
  return isNear;
}

bool SkinBorder::IsNearest(const ZEOMathPoint& point, double distance) const {
  return GetSquareDistance(point) <= distance * distance * Rounding;
}

bool SkinBorder::IsWithin(const ZEOMathPoint& point, double slack) const {
  // At a corner, two bars are equally near.
  struct Place {
    const Bar* bar;
    ZEOMathVector toPoint;
  };
  std::vector<Place> places;
  std::vector<ZEOMathVector> normals;
  const double limit = GetSquareDistance(point) * Rounding;
  _tree.ForEach([&](const ZEOMathBox& box) { return box.SquareDistanceTo(point) <= limit; },
                [&](int k) {
                  const Bar& bar = _bars[k];
                  ZEOMathPoint place;
                  if (Distance::SqDistanceMin_PointSegment(point, bar.start, bar.end, 0, &place) > limit) return;
                  places.push_back({&bar, point - place});
                  const double share = place.DistanceTo(bar.start) / bar.start.DistanceTo(bar.end);
                  normals.push_back(bar.normal);
                  normals.push_back(GetUnit((1 - share) * bar.startNormal + share * bar.endNormal));
                });

  bool isOnSide = false;
  double leastBeyond = std::numeric_limits<double>::infinity();
  for (const ZEOMathVector& normal : AddMeans(std::move(normals))) {
    double beyond = -std::numeric_limits<double>::infinity();
    for (const auto& [bar, toPoint] : places) {
      if (toPoint * normal * (_isInFront ? 1 : -1) > -slack) isOnSide = true;
      // Turns outwards perpendicular to the normal, then measures how far the point is beyond the
      // bar in this view. With outwards (1, 0, 0), normal (0.6, 0, 0.8) and toPoint (3, 0, 4), the
      // direction is (0.8, 0, -0.6) and the result 0, as the point lies along the normal.
      beyond = std::max(beyond, GetUnit(bar->outwards - bar->outwards * normal * normal) * toPoint);
    }
    // For one normal, the bar that the point exceeds most decides; among the normals, the most
    // favourable one does.
    leastBeyond = std::min(leastBeyond, beyond);
  }
  return isOnSide && leastBeyond <= _reach + slack;
}
