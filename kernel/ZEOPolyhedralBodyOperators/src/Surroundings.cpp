/*
 * Finds how triangles are connected along their sides, and answers questions about what lies near
 * a point, a path or a plane. The constructor computes normals, lists the sides sorted by bar, and
 * then visits the bars to group triangles into flat, facet and smooth surfaces. The queries search
 * the box tree in two steps: a test on boxes leaves out what is too far away, then the triangles
 * that remain are handled one by one. Things within the resolution of each other count as
 * touching.
 */
#include "Surroundings.h"

#include <cmath>
#include <tuple>

#include "PlaneCut.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

using Distance = ZEOPolyMathGeoDistanceUtil;

// The tree and the triangles are only referred to, so both have to outlive this object. Normals
// and uses must be complete before the bars are visited, because joining reads them.
Surroundings::Surroundings(std::span<const Triangle> surfaces, const ZEOBoxTree& tree, double resolution)
    : _resolution(resolution), _tree(tree), _surfaces(surfaces) {
  for (const auto& [a, b, c] : surfaces) _normals.push_back(ZEOMathDirection((b - a) ^ (c - a)));
  ListUses();
  ZEODisjointSets flats(GetCount()), facets(GetCount()), smooth(GetCount());
  const auto join = [&](const Use& use, const Use& next) {
    // The limits correspond to angles of about 0.00001 radians and 8 degrees.
    constexpr double Parallel = 1 - 1e-10, NearlyParallel = 0.99;
    if (use.from == next.from) return;  // they face different ways, or coincide
    const int one = use.triangle, other = next.triangle;
    const double cosine = _normals[one] * _normals[other];
    if (cosine > Parallel) flats.Join(one, other);
    // Corner 2 of a use is the one opposite the side. Both opposite corners must lie in the plane
    // of the other triangle, or else the narrow strips of a finely divided cylinder would become
    // one facet.
    if (cosine > NearlyParallel && std::abs(GetHeight(GetCorner(next, 2), one)) <= _resolution &&
        std::abs(GetHeight(GetCorner(use, 2), other)) <= _resolution) {
      facets.Join(one, other);
    }
  };
  ForEachBar([&](std::span<const Use> uses) {
    for (std::size_t i = 0; i < uses.size(); ++i) {
      for (std::size_t j = i + 1; j < uses.size(); ++j) join(uses[i], uses[j]);
    }
    if (IsSmooth(uses)) {
      smooth.Join(uses[0].triangle, uses[1].triangle);
    } else {
      // A border with a single triangle, a sharp edge and a bar with three or more triangles all
      // end the smooth surface at both vertices.
      _isAtEnd[uses[0].from] = _isAtEnd[uses[0].to] = true;
    }
  });
  // The numbers are read only after all joins, since a later join can change the representative of
  // a set.
  for (int triangle = 0; triangle < GetCount(); ++triangle) {
    _flatOf.push_back(flats.Find(triangle));
    _facetOf.push_back(facets.Find(triangle));
    _smoothOf.push_back(smooth.Find(triangle));
  }
}

void Surroundings::ListUses() {
  ZEOMapOf3DoublesToInt vertices;
  int nbVertices = 0;
  const auto getVertex = [&](const ZEOMathPoint& point) {
    int vertex = 0;
    if (vertices.Locate(point.GetX(), point.GetY(), point.GetZ(), vertex)) return vertex;
    vertices.Insert(point.GetX(), point.GetY(), point.GetZ(), ++nbVertices);
    return nbVertices;
  };
  for (int triangle = 0; triangle < std::ssize(_surfaces); ++triangle) {
    if (triangle % Many == 0) ZEOBarOfRun::CheckForCancel();
    const Triangle& corners = _surfaces[triangle];
    const int vertex[] = {getVertex(corners[0]), getVertex(corners[1]), getVertex(corners[2])};
    for (int k = 0; k < 3; ++k) _uses.push_back({vertex[k], vertex[(k + 1) % 3], triangle, k});
  }
  // Vertex numbers start at 1, so entry 0 stays unused.
  _isAtEnd.resize(nbVertices + 1);
  ZEOBarOfRun::CheckForCancel();
  // Sides of the same bar become neighbours whatever their direction, which ForEachBar relies on.
  // Sorting by triangle as well gives them a fixed order.
  std::ranges::sort(_uses, {}, [](const Use& use) { return std::tuple(use.GetBar(), use.triangle); });
}

double Surroundings::GetSize(int triangle) const {
  const auto& [a, b, c] = _surfaces[triangle];
  // This is twice the area: legs of 3 and 4 at a right angle give 12.
  return ((b - a) ^ (c - a)).Norm();
}

bool Surroundings::IsSmooth(std::span<const Use> uses) const {
  constexpr double Smooth = 0.7;
  // Two triangles wound alike run along their common side in opposite directions, so they start at
  // different vertices. The limit of 0.7 allows a bend of about 45 degrees.
  return uses.size() == 2 && uses[0].from != uses[1].from &&
         _normals[uses[0].triangle] * _normals[uses[1].triangle] > Smooth;
}

ZEOMathPoint Surroundings::GetPlaceBeside(const Use& use) const {
  const ZEOMathDirection outwards((GetCorner(use, 1) - GetCorner(use, 0)) ^ _normals[use.triangle]);
  // Three resolutions keep the place clear of the triangle itself, which would otherwise count as
  // blocking in IsBlocked.
  return GetMiddle(use) + 3 * _resolution * outwards;
}

// ---------------------------------------------------------------------------------------------------------------------
// Surfaces near a point

// Returns whether the box is no farther from the straight path than the tolerance, along each axis.
static bool IsOnPath(const ZEOMathBox& box, const ZEOMathPoint& start, const ZEOMathPoint& end, double tolerance) {
  // The path is clipped to the part between the two planes of the box on each axis, as fractions
  // of its length. From 0 to 10, a box from 4 to 6 leaves 0.4 to 0.6 without tolerance. The box is
  // missed if nothing is left.
  double from = 0.0, to = 1.0;
  for (int i = 0; i < 3; ++i) {
    const double low = box.GetLow().GetCoord(i) - tolerance - start.GetCoord(i);
    const double high = box.GetHigh().GetCoord(i) + tolerance - start.GetCoord(i);
    const double change = end.GetCoord(i) - start.GetCoord(i);
    // Without movement along this axis there is nothing to divide by: the path is either between
    // the planes all along or never.
    if (change == 0.0 && (low > 0.0 || high < 0.0)) return false;
    if (change == 0.0) continue;
    // A path that runs backwards enters at the high side, so the two limits change places.
    from = std::max(from, (change > 0.0 ? low : high) / change);
    to = std::min(to, (change > 0.0 ? high : low) / change);
  }
  return from <= to;
}

std::vector<ZEOMathPoint> Surroundings::GetCornersOn(const Use& use) const {
  const ZEOMathPoint &start = GetCorner(use, 0), &end = GetCorner(use, 1);
  const ZEOMathDirection way(end - start);
  std::vector<double> positions;
  _tree.ForEach([&](const ZEOMathBox& box) { return IsOnPath(box, start, end, _resolution); },
                [&](int surface) {
                  for (const ZEOMathPoint& corner : _surfaces[surface]) {
                    const double position = (corner - start) * way;
                    // The distance is measured to the endless line; corners beyond the ends are
                    // left out below.
                    if (corner.DistanceTo(start + position * way) <= _resolution) positions.push_back(position);
                  }
                });
  std::ranges::sort(positions);
  std::vector<ZEOMathPoint> corners = {start};
  double last = 0.0;
  const double length = start.DistanceTo(end);
  for (const double position : positions) {
    // Skips corners at the ends and repeated ones. With length 10 and resolution 0.1, the
    // positions 0.05, 4, 4.05 and 9.95 leave only 4.
    if (position <= last + _resolution || position >= length - _resolution) continue;
    corners.push_back(start + position * way);
    last = position;
  }
  corners.push_back(end);
  return corners;
}

bool Surroundings::IsMeeting(const ZEOMathPoint& start, const ZEOMathPoint& end) const {
  bool isMeeting = false;
  // After the first hit all further boxes are refused, which cuts the search short.
  _tree.ForEach([&](const ZEOMathBox& box) { return !isMeeting && IsOnPath(box, start, end, _resolution); },
                [&](int surface) {
                  const auto& [a, b, c] = _surfaces[surface];
                  isMeeting = isMeeting || Distance::SqDistanceMin_SegmentTriangle(start, end, a, b, c, 0, 0) <=
                                               _resolution * _resolution;
                });
  return isMeeting;
}

// The direction must have length 1, or the results are no distances.
double Surroundings::GetReach(const ZEOMathPoint& start, const ZEOMathVector& way, double farthest) const {
  const double limit = _resolution * _resolution;
  const ZEOMathPoint end = start + farthest * way;
  double reach = farthest;
  _tree.ForEach([&](const ZEOMathBox& box) { return IsOnPath(box, start, end, _resolution); },
                [&](int surface) {
                  const Triangle& corners = _surfaces[surface];
                  const auto& [a, b, c] = corners;
                  if (Distance::SqDistanceMin_SegmentTriangle(start, end, a, b, c, 0, 0) > limit) {
                    return;
                  }
                  const ZEOMathVector& normal = _normals[surface];
                  const double steepness = way * normal;
                  if (std::abs(steepness) > 0.01) {
                    // The height of the plane along its normal, divided by the steepness, is the
                    // way to it: a height of 2 at steepness 0.5 is reached after 4.
                    reach = std::min(reach, (a - start) * normal / steepness);
                  } else {
                    // Dividing by a tiny steepness would be unstable for a surface almost parallel
                    // to the path, so its nearest corner along the path counts instead.
                    for (const ZEOMathPoint& corner : corners) reach = std::min(reach, (corner - start) * way);
                  }
                });
  // A surface level with the start or behind it gives 0 too, even if another one follows.
  return reach > 0 && reach < farthest ? reach : 0.0;
}

bool Surroundings::IsBlocked(const ZEOMathPoint& end, const ZEOMathPoint& place, int triangle) const {
  bool isBlocked = false;
  const double limit = _resolution * _resolution;
  // The place from GetPlaceBeside is 3 resolutions from the end, and a surface may be 1 more away
  // from it, hence 4.
  _tree.ForEach([&](const ZEOMathBox& box) { return !isBlocked && box.IsContaining(end, 4 * _resolution); },
                [&](int other) {
                  const Triangle& corners = _surfaces[other];
                  const auto isOn = [&](const ZEOMathPoint& point) {
                    double weights[3];
                    return Distance::SqDistanceMin_PointTriangle(point, corners.data(), weights) <= limit;
                  };
                  // Only surfaces that rise on the side of the normal block at the end. The
                  // triangle itself and its flat neighbours touch the end as well, but don't stand
                  // up.
                  const bool standsUp = std::ranges::any_of(
                      corners, [&](const ZEOMathPoint& corner) { return GetHeight(corner, triangle) > _resolution; });
                  isBlocked = isBlocked || isOn(place) || (standsUp && isOn(end));
                });
  return isBlocked;
}

bool Surroundings::IsBallMeeting(const ZEOMathPoint& place, double radius, int one, int other) const {
  bool isNear = false;
  // A box is never farther away than its content, so no triangle within the radius is lost. A
  // surface at exactly the radius doesn't count as met.
  _tree.ForEach([&](const ZEOMathBox& box) { return !isNear && box.SquareDistanceTo(place) < radius * radius; },
                [&](int triangle) {
                  const int whole = GetSmooth(triangle);
                  if (isNear || (whole != GetSmooth(one) && whole != GetSmooth(other))) return;
                  double weights[3];
                  isNear = Distance::SqDistanceMin_PointTriangle(place, _surfaces[triangle].data(), weights) <
                           radius * radius;
                });
  return isNear;
}

void Surroundings::Cut(const ZEOMathPlane& plane, const ZEOMathBox& room, PlaneCut& cut) const {
  const auto isCrossing = [&](const ZEOMathBox& box) {
    const ZEOMathPoint middle = box.GetLow() + 0.5 * (box.GetHigh() - box.GetLow());
    double reach = _resolution;
    // Adds up how far half the box extends along the normal. For a normal of (0.6, 0.8, 0) and a
    // cube of size 2 this is 0.6 + 0.8 = 1.4, plus the resolution.
    for (int i = 0; i < 3; ++i) reach += std::abs(plane.GetNormal().GetCoord(i)) * box.GetSize(i) / 2;
    return std::abs(plane.GetSignedDistance(middle)) <= reach;
  };
  // Triangles are chosen by their boxes alone, so some that are handed to the cut may not reach
  // the plane.
  _tree.ForEach([&](const ZEOMathBox& box) { return box.IsIntersecting(room) && isCrossing(box); },
                [&](int triangle) { cut.Add(_surfaces[triangle]); });
}
