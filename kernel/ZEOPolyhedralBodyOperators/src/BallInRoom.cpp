#include "BallInRoom.h"

#include <algorithm>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralOperators/src/RayUpwards.h"

namespace {

using Triangle = std::array<ZEOMathPoint, 3>;

class Trial {
 public:
  Trial(const std::vector<Triangle>& border, double diameter) : _diameter(diameter), _border(border) {
    _tree.BuildAndSort(_border, [](const Triangle& triangle) {
      ZEOMathBox box(triangle[0], triangle[1]);
      box.Add(triangle[2]);
      return box;
    });
  }

  bool Succeeds() const {
    return std::ranges::any_of(_border, [&](const Triangle& triangle) { return RestsOn(triangle, MaxNbHalvings); });
  }

  bool IsInRoom(const ZEOMathPoint& place) const {
    const ZEOPolyExactArithmetic arithmetic(2);
    const RayUpwards ray(arithmetic, place);
    int nbWindings = 0;
    const auto isOnRay = [&](const ZEOMathBox& box) {
      const ZEOMathPoint &low = box.GetLow(), &high = box.GetHigh();
      return place.GetX() >= low.GetX() && place.GetX() <= high.GetX() && place.GetY() >= low.GetY() &&
             place.GetY() <= high.GetY() && place.GetZ() <= high.GetZ();
    };
    _tree.ForEach(isOnRay, [&](int triangle) {
      const auto& [a, b, c] = _border[triangle];
      nbWindings += ray.Cross({a, b, c});
    });
    return nbWindings < 0;
  }

 private:
  static constexpr int MaxNbHalvings = 4;

  bool RestsOn(const Triangle& triangle, int nbHalvings) const {
    const auto& [a, b, c] = triangle;
    const ZEOMathVector normal = (b - a) ^ (c - a);
    const double size = normal.Norm();
    if (size == 0.0) return false;
    // A room that is exactly as wide as the ball counts as too narrow.
    const double radius = 1.01 * _diameter / 2;
    const ZEOMathPoint middle = a + 1.0 / 3 * ((b - a) + (c - a));
    if (IsFree(middle + radius / size * normal, 0.99 * radius)) return true;
    const double longest = std::max({(b - a).Norm(), (c - b).Norm(), (a - c).Norm()});
    if (nbHalvings == 0 || longest <= _diameter) return false;
    const ZEOMathPoint ab = a + 0.5 * (b - a), bc = b + 0.5 * (c - b), ca = c + 0.5 * (a - c);
    return std::ranges::any_of(std::array<Triangle, 4>{{{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}}},
                               [&](const Triangle& part) { return RestsOn(part, nbHalvings - 1); });
  }

  // The centre must lie in the room, too: in a thin splinter, the ball would rest on one side and extend through the
  // other.
  bool IsFree(const ZEOMathPoint& place, double radius) const {
    bool isFree = true;
    _tree.ForEach([&](const ZEOMathBox& box) { return isFree && box.SquareDistanceTo(place) < radius * radius; },
                  [&](int triangle) {
                    double weights[3];
                    isFree = isFree && ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(
                                           place, _border[triangle].data(), weights) >= radius * radius;
                  });
    return isFree && IsInRoom(place);
  }

  const double _diameter;
  ZEOBoxTree _tree;
  std::vector<Triangle> _border;  // in the order of the tree
};

}  // namespace

bool HoldsBall(const std::vector<Triangle>& border, double diameter) { return Trial(border, diameter).Succeeds(); }

std::vector<char> AreInRoom(const std::vector<Triangle>& border, const std::vector<ZEOMathPoint>& points) {
  const Trial trial(border, 0.0);
  std::vector<char> areInRoom;
  for (const ZEOMathPoint& point : points) areInRoom.push_back(trial.IsInRoom(point));
  return areInRoom;
}
