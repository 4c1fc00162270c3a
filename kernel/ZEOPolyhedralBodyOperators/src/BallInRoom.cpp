#include "BallInRoom.h"

#include <algorithm>
#include <cmath>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralOperators/src/RayUpwards.h"

namespace {

using Triangle = std::array<ZEOMathPoint, 3>;

// The triangles around a room. The ball is only needed to find out whether it fits in.
class Room {
 public:
  explicit Room(const std::vector<Triangle>& border, double diameter = 0.0) : _diameter(diameter) {
    for (const Triangle& triangle : border) _sides[FindDirection(triangle)].triangles.push_back(triangle);
    for (Side& side : _sides) {
      side.tree.BuildAndSort(side.triangles, [](const Triangle& triangle) {
        ZEOMathBox box(triangle[0], triangle[1]);
        box.Add(triangle[2]);
        return box;
      });
      side.tree.AddSlantBoxes([&](int triangle) { return std::span(side.triangles[triangle]); });
    }
  }

  bool HoldsBall() {
    return std::ranges::any_of(_sides, [&](const Side& side) {
      return std::ranges::any_of(side.triangles,
                                 [&](const Triangle& triangle) { return RestsOn(triangle, MaxNbHalvings); });
    });
  }

  bool Contains(const ZEOMathPoint& place) const {
    const ZEOPolyExactArithmetic arithmetic(2);
    const RayUpwards ray(arithmetic, place);
    int nbWindings = 0;
    const auto isOnRay = [&](const ZEOMathBox& box) {
      const ZEOMathPoint &low = box.GetLow(), &high = box.GetHigh();
      return place.GetX() >= low.GetX() && place.GetX() <= high.GetX() && place.GetY() >= low.GetY() &&
             place.GetY() <= high.GetY() && place.GetZ() <= high.GetZ();
    };
    for (const Side& side : _sides) {
      side.tree.ForEach(isOnRay, [&](int triangle) {
        const auto& [a, b, c] = side.triangles[triangle];
        nbWindings += ray.Cross({a, b, c});
      });
    }
    return nbWindings < 0;
  }

 private:
  static constexpr int MaxNbHalvings = 4;

  // The triangles that face about the same way.
  struct Side {
    ZEOBoxTree tree;
    std::vector<Triangle> triangles;  // in the order of the tree
  };

  static int FindDirection(const Triangle& triangle) {
    const ZEOMathVector normal = (triangle[1] - triangle[0]) ^ (triangle[2] - triangle[0]);
    int axis = 0;
    for (int i = 1; i < 3; ++i) {
      if (std::abs(normal.GetCoord(i)) > std::abs(normal.GetCoord(axis))) axis = i;
    }
    return 2 * axis + (normal.GetCoord(axis) < 0);
  }

  bool RestsOn(const Triangle& triangle, int nbHalvings) {
    const auto& [a, b, c] = triangle;
    const ZEOMathVector normal = (b - a) ^ (c - a);
    const double size = normal.Norm();
    if (size == 0.0) return false;
    const ZEOMathVector up = _radius / size * normal;
    const ZEOMathPoint centre = a + 1.0 / 3 * ((b - a) + (c - a)) + up;
    const Triangle* obstacle = FindObstacle(centre);
    // The centre must lie in the room, too: in a thin splinter, the ball would rest on one side and extend through the
    // other.
    if (!obstacle && Contains(centre)) return true;
    const double longest = std::max({(b - a).Norm(), (c - b).Norm(), (a - c).Norm()});
    if (nbHalvings == 0 || longest <= _diameter) return false;
    // What is in the way at all corners is in the way everywhere between them.
    const auto isBlocked = [&](const ZEOMathPoint& corner) { return IsInTheWay(*obstacle, corner + up); };
    if (obstacle && std::ranges::all_of(triangle, isBlocked)) return false;
    const ZEOMathPoint ab = a + 0.5 * (b - a), bc = b + 0.5 * (c - b), ca = c + 0.5 * (a - c);
    return std::ranges::any_of(std::array<Triangle, 4>{{{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}}},
                               [&](const Triangle& part) { return RestsOn(part, nbHalvings - 1); });
  }

  // Returns a triangle that is in the way of the ball, or null. The latest one is tried first, because it is often in
  // the way at the next place, too.
  const Triangle* FindObstacle(const ZEOMathPoint& centre) {
    if (_latest && IsInTheWay(*_latest, centre)) return _latest;
    const Triangle* obstacle = nullptr;
    for (const Side& side : _sides) {
      const auto isNear = [&](const ZEOBoxTree::Node& node) {
        return !obstacle && side.tree.GetSquareBound(node, centre) < _reach * _reach;
      };
      side.tree.ForEach(isNear, [&](int triangle) {
        if (!obstacle && IsInTheWay(side.triangles[triangle], centre)) obstacle = &side.triangles[triangle];
      });
    }
    if (obstacle) _latest = obstacle;
    return obstacle;
  }

  bool IsInTheWay(const Triangle& triangle, const ZEOMathPoint& centre) const {
    double weights[3];
    return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(centre, triangle.data(), weights) < _reach * _reach;
  }

  const double _diameter;
  // A room that is exactly as wide as the ball counts as too narrow.
  const double _radius = 1.01 * _diameter / 2, _reach = 0.99 * _radius;
  // By direction: if the long triangles of both sides of a joint shared boxes, most boxes would be near the ball.
  std::array<Side, 6> _sides;
  const Triangle* _latest = nullptr;  // obstacle
};

}  // namespace

bool HoldsBall(const std::vector<Triangle>& border, double diameter) { return Room(border, diameter).HoldsBall(); }

std::vector<char> AreInRoom(const std::vector<Triangle>& border, const std::vector<ZEOMathPoint>& points) {
  const Room room(border);
  std::vector<char> areInRoom;
  for (const ZEOMathPoint& point : points) areInRoom.push_back(room.Contains(point));
  return areInRoom;
}
