/*
 * Answers queries about distances from a triangle mesh and the sides of it. The constructor copies
 * the triangles in the order of a box tree, and the queries then only read. Most of them give the
 * tree one test that rejects whole boxes and another for the triangles that remain. The triangle
 * number found by the distance query is what the tests for side, flatness and cells start from.
 */
#include "DistanceField.h"

#include <algorithm>
#include <cmath>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralOperators/src/RayUpwards.h"

DistanceField::DistanceField(const ZEOIPolyMesh& mesh) {
  const ZEOPolyMeshView view = mesh.GetView();
  std::vector<ZEOMathBox> boxes(view.count);
  for (int k = 0; k < view.count; ++k) {
    for (const int vertex : view.GetVertices(view.GetTriangleId(k))) boxes[k].Add(view.position[vertex]);
  }
  const std::vector<int> order = _tree.Build(boxes);
  // The inverse of the order, to translate neighbours into the field's numbers. For the order 2,
  // 0, 1 it is 1, 2, 0.
  std::vector<int> placeOf(order.size());
  for (std::size_t place = 0; place < order.size(); ++place) placeOf[order[place]] = static_cast<int>(place);

  constexpr double NeedleShape = 1e-4;  // twice the area, relative to the square of the length
  const ZEOPolyMeshBars bars(mesh);
  _vertices.reserve(order.size());
  _triangles.reserve(order.size());
  _normals.reserve(order.size());
  _isNeedle.reserve(order.size());
  _beside.reserve(order.size());
  for (const int k : order) {
    const auto [a, b, c] = _vertices.emplace_back(view.GetVertices(view.GetTriangleId(k)));
    _triangles.push_back({view.position[a], view.position[b], view.position[c]});
    const ZEOMathVector normal = (view.position[b] - view.position[a]) ^ (view.position[c] - view.position[a]);
    const double length = normal.Norm();
    // A null normal makes heights above the plane 0, so such a triangle is never ruled out by its
    // height in the distance query.
    _normals.push_back(length > 0 ? normal / length : ZEOMathVector());
    // A right triangle with legs 1 and 0.00005 has twice the area 0.00005 and a squared diagonal
    // of about 1, so it counts as a needle.
    _isNeedle.push_back(length < NeedleShape * boxes[k].GetLow().SquareDistanceTo(boxes[k].GetHigh()));
    std::array<int, 3>& beside = _beside.emplace_back();
    for (int half = 3 * k; half < 3 * k + 3; ++half) {
      // Half-bars are numbered by threes per triangle, so the remainder is the corner where the
      // bar starts.
      beside[half % 3] = bars.IsBorder(half) ? -1 : placeOf[ZEOPolyMeshBars::TriangleOf(bars.GetAround(half))];
    }
  }
  if (!mesh.HasVertexNormals()) return;
  // Indexed by the mesh's own vertex numbers, so the highest one needs a place too.
  _vertexNormals.resize(mesh.GetMaxVertexId() + std::size_t(1));
  for (ZEOIPolyMeshVertexIterator it(&mesh); !it.End(); ++it) {
    mesh.GetVertexNormal(it.GetVertexId(), _vertexNormals[it.GetVertexId()]);
  }
}

inline ZEOMathVector DistanceField::GetWay(const ZEOMathPoint& point, int triangle) const {
  const Triangle& corners = _triangles[triangle];
  const auto& [a, b, c] = corners;
  // The length of the result is the distance. For needles, the nearest position is put together
  // from the weights of the corners instead.
  if (!_isNeedle[triangle]) return ZEOPolyMathGeoDistanceUtil::GetWayFromTriangle(point, a, b - a, c - a);
  double weights[3];
  ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners.data(), weights);
  return point - (weights[0] * a + weights[1] * b + weights[2] * c);
}

ZEOMathPoint DistanceField::GetPlace(const ZEOMathPoint& point, int triangle) const {
  return point - GetWay(point, triangle);
}

ZEOMathPoint DistanceField::GetPlaceOver(int triangle, const ZEOMathPoint& point, double height) const {
  const ZEOMathVector& normal = _normals[triangle];
  // Moves along the normal by the missing height: a point 5 above the plane moves by -3 to reach
  // height 2.
  return point + (height - (point - _triangles[triangle][0]) * normal) * normal;
}

bool DistanceField::IsBefore(int triangle, const ZEOMathPoint& point) const {
  return (point - _triangles[triangle][0]) * _normals[triangle] > 0;
}

// Decides by the normal at the nearest place, which may lie on a triangle, a bar or a vertex. Vertex normals are
// weighted by angles (Baerentzen and Aanaes).
bool DistanceField::IsBeforeSkin(int triangle, const ZEOMathPoint& point) const {
  const Triangle& corners = _triangles[triangle];
  double weights[3];
  ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners.data(), weights);
  const ZEOMathPoint place = weights[0] * corners[0] + weights[1] * corners[1] + weights[2] * corners[2];
  ZEOMathVector normal = _normals[triangle];
  // Weights that are exactly 0 tell where the place lies. With 0.3, 0.7, 0 it is on the bar from
  // corner 0 to 1, and the neighbour's normal is added. With 0, 1, 0 it is corner 1, whose vertex
  // normal replaces the triangle's.
  for (int k = 0; k < 3; ++k) {
    const bool isNextOff = weights[(k + 1) % 3] == 0, isLastOff = weights[(k + 2) % 3] == 0;
    if (isNextOff && isLastOff) normal = _vertexNormals[_vertices[triangle][k]];
    const int beside = _beside[triangle][k];
    // Without the test of this corner's own weight, a place at the next corner would count as on
    // the bar too. The sum needs no scaling, as only the sign of the product matters.
    if (isLastOff && !isNextOff && weights[k] != 0 && beside >= 0) normal = normal + _normals[beside];
  }
  return (point - place) * normal > 0;
}

bool DistanceField::IsFlat(int triangle, const ZEOMathPoint& middle, double radius, double voxelSize) const {
  constexpr double MaxSine = 0.2, Error = 1.2;
  const ZEOMathVector& normal = _normals[triangle];
  // With distance 3 and radius 1, a point of the cell is at most 4 from the given triangle, while
  // a triangle 5 away from the middle is at least 4 from that point.
  const double distance = GetWay(middle, triangle).Norm(), reach = distance + 2 * radius;
  // Triangles farther away can't be the nearest ones to any point of the cell.
  const double width = radius + MaxSine * (distance + radius), depth = distance + Error * voxelSize;
  // For radius 1, distance 3 and voxel size 1, the width is 1.8 and the depth 4.2, which gives a
  // sphere of radius 4.57 around the middle.
  const double nearSquare = width * width + depth * depth;

  const auto fits = [&](int k) {
    const Triangle& corners = _triangles[k];
    const ZEOMathVector way = GetWay(middle, k);
    const double away = way.Norm();
    if (away >= reach) return true;
    const double sine = (_normals[k] ^ normal).Norm();
    // The sine is also small for opposite normals, so the sign of the product is needed. A
    // triangle without area fails here, since its product is 0.
    if (_normals[k] * normal <= 0 || sine > MaxSine) return false;
    for (int i = 0; i < 3; ++i) {
      if (_beside[k][i] >= 0) continue;
      const double square =
          ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(middle, corners[i], corners[(i + 1) % 3], 0);
      // The mesh ends within reach, so the plane can't separate its sides here.
      if (square < reach * reach) return false;
    }
    // Between the two limits, only the direction and the borders matter, not the height.
    if (away * away >= nearSquare) return true;
    const ZEOMathPoint place = middle - way;
    const double size =
        std::max({place.DistanceTo(corners[0]), place.DistanceTo(corners[1]), place.DistanceTo(corners[2])});
    const double height = std::abs((place - _triangles[triangle][0]) * normal);
    // Bounds the height of the part inside the sphere: that at the nearest place plus the most the
    // slope can add. With squares 25 and 16, the part extends at most 3 from the place; a sine of
    // 0.1 and height 0.5 then give 0.8.
    return height + sine * std::min(std::sqrt(nearSquare - away * away), size) <= FlatHeight * voxelSize;
  };
  bool isFlat = true;
  _tree.ForEach([&](const ZEOMathBox& box) { return isFlat && box.SquareDistanceTo(middle) < reach * reach; },
                [&](int k) { isFlat = isFlat && fits(k); });
  return isFlat;
}

double DistanceField::GetDistance(const ZEOMathPoint& point, int& triangle) const {
  // The guess must be a valid triangle number. The nearer it is, the more the search can skip from
  // the start.
  double best = GetWay(point, triangle).SquareNorm();
  _tree.FindSmallest(
      best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
      [&](int k) {
        const double height = (point - _triangles[k][0]) * _normals[k];
        // The height above the plane is never more than the distance, so this saves the costlier
        // calculation. Equal values go on, for the rule about ties below.
        if (height * height > best) return;
        const double square = GetWay(point, k).SquareNorm();
        // Equal distances are settled by the lower number, not by the order of visits.
        if (square < best || (square == best && k < triangle)) {
          best = square;
          triangle = k;
        }
      });
  return std::sqrt(best);
}

bool DistanceField::IsNearer(double distance, const Triangle& triangle) const {
  const auto& [a, b, c] = triangle;
  ZEOMathBox boxOfTriangle(a, b);
  boxOfTriangle.Add(c);
  // The lower limit avoids a division by 0. A triangle without area gets a null normal, and then
  // the plane test rejects no box for a positive distance.
  const ZEOMathVector cross = (b - a) ^ (c - a), normal = cross / std::max(cross.Norm(), 1e-100);
  // Boxes that are far enough from the plane of the triangle aren't near either.
  const auto isOffPlane = [&](const ZEOMathBox& box) {
    const ZEOMathVector half = 0.5 * (box.GetHigh() - box.GetLow());
    const double height = (box.GetLow() + half - a) * normal;
    // Subtracts the box's extent along the normal from the height of its middle. At height 5 with
    // an extent of 1, nothing in the box is nearer to the plane than 4.
    return std::abs(height) - std::abs(half.GetX() * normal.GetX()) - std::abs(half.GetY() * normal.GetY()) -
               std::abs(half.GetZ() * normal.GetZ()) >=
           distance;
  };
  // Nor are triangles that lie completely beyond a plane perpendicular to the vector from the given triangle to their
  // middle.
  const auto isBeyond = [&](int k) {
    const auto& [p, q, r] = _triangles[k];
    const ZEOMathPoint middle = 1.0 / 3 * p + 1.0 / 3 * q + 1.0 / 3 * r;
    const ZEOMathVector way = ZEOPolyMathGeoDistanceUtil::GetWayFromTriangle(middle, a, b - a, c - a);
    // The limit is multiplied by the length to save a division. For length 5 and distance 3 it is
    // 10, so a corner may be 2 nearer than the middle along the vector, which leaves 3.
    const double length = way.Norm(), most = length * (length - distance);
    const auto isBehind = [&](const ZEOMathPoint& corner) { return (middle - corner) * way <= most; };
    return length >= distance && std::ranges::all_of(_triangles[k], isBehind);
  };
  const double square = distance * distance;
  bool isNearer = false;
  _tree.ForEach(
      [&](const ZEOMathBox& box) {
        // The first hit settles the answer, so no more boxes are opened after it.
        return !isNearer && box.SquareDistanceTo(boxOfTriangle) < square && !isOffPlane(box);
      },
      [&](int k) {
        if (isNearer || isBeyond(k)) return;
        isNearer =
            ZEOPolyMathGeoDistanceUtil::SqDistanceMin_TriangleTriangle(triangle.data(), _triangles[k].data()) < square;
      });
  return isNearer;
}

int DistanceField::GetWindingNumber(const ZEOMathPoint& point) const {
  const ZEOPolyExactArithmetic arithmetic(2);
  const RayUpwards ray(arithmetic, point);
  int nbWindings = 0;
  _tree.ForEach(
      [&](const ZEOMathBox& box) {
        // Only boxes that the vertical ray from the point upwards can meet are opened.
        return box.GetHigh().GetZ() >= point.GetZ() && box.GetLow().GetX() <= point.GetX() &&
               box.GetHigh().GetX() >= point.GetX() && box.GetLow().GetY() <= point.GetY() &&
               box.GetHigh().GetY() >= point.GetY();
      },
      [&](int k) {
        const int crossing = ray.Cross({_triangles[k][0], _triangles[k][1], _triangles[k][2]});
        // A triangle that contains the point itself adds nothing. In a void, the crossings of its
        // border and of the outer skin cancel out.
        if (crossing != RayUpwards::OnTriangle) nbWindings += crossing;
      });
  return nbWindings;
}

// Uses the plane through a place that is perpendicular to the vector from there to the middle of the cell: nothing
// behind this plane is nearer than the plane itself. So one comparison at the corners is enough for a triangle, and for
// all triangles in a box.
bool DistanceField::IsDistanceGivenBy(int triangle, const ZEOMathPoint& middle, const Corners& corners, double bend,
                                      double error, double farthest) const {
  const ZEOMathVector way = GetWay(middle, triangle);
  const double radius = middle.DistanceTo(corners[0]), distance = way.Norm(), reach = distance + 2 * radius;
  const ZEOMathVector direction = way / distance;
  std::array<double, 8> least;
  double largestBend = 0;
  for (int k = 0; k < 8; ++k) {
    const double atCorner = GetWay(corners[k], triangle).Norm(), rise = direction * (corners[k] - middle);
    // The distance from a triangle is convex, so it never falls below this linear estimate. Near a
    // single vertex at distance 4, a corner 1 to the side has the distance 4.12 and a bend of
    // 0.12.
    largestBend = std::max(largestBend, atCorner - distance - rise);
    if (largestBend > bend) return false;
    least[k] = atCorner - error;
  }

  // Serves for all three axes, so the cell must be a cube, and the first corner must have the
  // lower x.
  const double half = middle.GetX() - corners[0].GetX();
  const double highest = distance + largestBend - error;  // maximum of all `least`, without the rise
  const double enough = std::min(*std::ranges::max_element(least), farthest);
  const auto isBehind = [&](const ZEOMathVector& wayFromPlace, double distance) {
    if (distance >= reach) return true;
    // The middle lies in the box, so there is no plane to compare with, and the box must be
    // opened.
    if (distance <= 0) return false;
    const ZEOMathVector away = wayFromPlace / distance;
    // At the corner where the plane is nearest, whichever that is.
    const auto getFall = [&](const ZEOMathVector& slope) {
      // Corners differ from the middle by half a side on each axis, so the worst signs give the
      // sum of the amounts. A slope of 0.6, 0, -0.8 and half 1 give 1.4.
      return half * (std::abs(slope.GetX()) + std::abs(slope.GetY()) + std::abs(slope.GetZ()));
    };
    // Two quick tests that can only confirm. This one compares the planes' difference in slope,
    // the next one the plane's lowest value in the cell.
    if (distance - getFall(away - direction) >= highest) return true;
    if (distance - getFall(away) >= enough) return true;
    for (int k = 0; k < 8; ++k) {
      // The corners decide for the whole cell, because the plane's height is linear and the given
      // triangle's distance convex.
      if (distance + away * (corners[k] - middle) < least[k]) return false;
    }
    return true;
  };
  const auto getWay = [&](const ZEOMathBox& box) {
    ZEOMathPoint place;
    for (int axis = 0; axis < 3; ++axis) {
      // Limiting each coordinate of the middle to the box gives the box's nearest point.
      const double inBox = std::min(middle.GetCoord(axis), box.GetHigh().GetCoord(axis));
      place.SetCoord(axis, std::max(inBox, box.GetLow().GetCoord(axis)));
    }
    return middle - place;
  };

  bool rules = true;
  _tree.ForEach(
      [&](const ZEOMathBox& box) {
        if (!rules) return false;
        const ZEOMathVector wayFromBox = getWay(box);
        return !isBehind(wayFromBox, wayFromBox.Norm());
      },
      [&](int k) {
        if (!rules) return;
        const ZEOMathVector wayFromThis = GetWay(middle, k);
        // One triangle that fails is enough for a negative answer, whereas a box that fails is
        // only opened.
        rules = isBehind(wayFromThis, wayFromThis.Norm());
      });
  return rules;
}
