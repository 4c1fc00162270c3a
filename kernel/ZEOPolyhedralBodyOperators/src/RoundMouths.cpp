#include "RoundMouths.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "PlaneCut.h"
#include "Surroundings.h"
#include "ZEOMathematics/ZEOMathPlane.h"

namespace {

using Use = Surroundings::Use;

class RimFinder {
 public:
  RimFinder(const Surroundings& around, double radius, double resolution, const Outside& outside,
            std::vector<Mouth>& mouths)
      : _around(around), _radius(radius), _resolution(resolution), _outside(outside), _mouths(mouths) {}

  // Follows the ends of each smooth surface, which run around its holes and around the surface itself. Where nothing
  // blocks them, they are rims of openings. The rim of a door ends at the floor.
  void Run() {
    std::vector<char> isRound(_around.GetCount()), isOutside(_around.GetCount());
    for (int triangle = 0; triangle < _around.GetCount(); ++triangle) {
      const int surface = _around.GetSmooth(triangle);
      isRound[surface] |= _around.GetFlat(triangle) != _around.GetFlat(surface);
      isOutside[surface] |= _outside.surfaces[triangle];
    }
    std::map<std::pair<int, int>, const Use*> ends;  // by surface and start vertex
    std::set<std::pair<int, int>> followed;          // surfaces and vertices at which an end arrives
    _around.ForEachBar([&](std::span<const Use> uses) {
      if (_around.IsSmooth(uses)) return;
      for (const Use& use : uses) {
        const int surface = _around.GetSmooth(use.triangle);
        if (!isRound[surface] || !isOutside[surface]) continue;
        const ZEOMathVector outwards = _around.GetPlaceBeside(use) - _around.GetMiddle(use);
        const bool isEnd = std::ranges::all_of(uses, [&](const Use& other) {
          return &other == &use || _around.GetNormal(other.triangle) * outwards > 0.0;
        });
        if (!isEnd || _around.IsBlocked(use)) continue;
        ends.try_emplace({surface, use.from}, &use);
        followed.emplace(surface, use.to);
      }
    });
    const auto takeRim = [&](std::pair<int, int> start) {
      std::vector<const Use*> rim;
      for (auto found = ends.find(start); found != ends.end(); found = ends.find({start.first, rim.back()->to})) {
        rim.push_back(found->second);
        ends.erase(found);
      }
      AddRim(rim);
    };
    std::vector<std::pair<int, int>> starts;
    for (const auto& [start, use] : ends) {
      if (!followed.contains(start)) starts.push_back(start);
    }
    for (const auto& start : starts) takeRim(start);
    while (!ends.empty()) takeRim(ends.begin()->first);
  }

 private:
  bool IsAtNook(const Use& use) const {
    return std::ranges::any_of(std::array{0.01, 0.5, 0.99}, [&](double share) {
      const ZEOMathPoint place =
          _around.GetCorner(use, 0) + share * (_around.GetCorner(use, 1) - _around.GetCorner(use, 0));
      return !_outside.isReached(place + 3 * _resolution * _around.GetNormal(use.triangle));
    });
  }

  // Returns whether the ball fits in front of the surface. It may also have touched the inner side of a thin wall,
  // through a hole in it.
  bool IsInView(const Use& use) const {
    return _outside.isReached(_around.GetMiddle(use) + _radius * _around.GetNormal(use.triangle));
  }

  // Adds the mouth within a rim that has a nook beside it. Other openings are closed by caps just as well. The surface
  // lies on the left of its rim.
  void AddRim(const std::vector<const Use*>& ends) {
    const int flat = _around.GetFlat(ends.front()->triangle);
    if (std::ranges::all_of(ends, [&](const Use* use) { return _around.GetFlat(use->triangle) == flat; })) return;
    constexpr double LongestRim = 20, Flat = 0.7;
    const ZEOMathPoint &start = _around.GetCorner(*ends.front(), 0), &end = _around.GetCorner(*ends.back(), 1);
    ZEOMathVector normal, area;
    double length = 0.0;
    for (const Use* use : ends) {
      const ZEOMathPoint &from = _around.GetCorner(*use, 0), &to = _around.GetCorner(*use, 1);
      normal = normal + from.DistanceTo(to) * _around.GetNormal(use->triangle);
      area = area + ((from - start) ^ (to - start));
      length += from.DistanceTo(to);
    }
    if (length > LongestRim * _radius || normal.Norm() < Flat * length) return;
    if (area * normal > -Flat * area.Norm() * normal.Norm()) return;
    if (std::ranges::none_of(ends, [&](const Use* use) { return IsAtNook(*use); })) return;
    if (std::ranges::none_of(ends, [&](const Use* use) { return IsInView(*use); })) return;
    const ZEOMathPoint middle = start + 0.5 * (end - start);
    if (start.DistanceTo(end) > 0.0 && !_around.IsMeeting(middle, middle)) return;

    const ZEOMathPlane plane(middle, ZEOMathDirection(normal));
    PlaneCut cut(plane, _resolution);
    std::vector<PlaneCut::Place> places;
    Mouth mouth = {};
    const auto addBar = [&](const ZEOMathPoint& from, const ZEOMathPoint& to) {
      if (from.DistanceTo(to) == 0.0) return;
      cut.AddBar(from, to);
      mouth.rim.push_back({from, to});
      const ZEOMathDirection inwards((to - from) ^ normal);
      places.push_back({from + 0.5 * (to - from) + 3 * _resolution * inwards, false, false, 0});
    };
    for (const Use* use : ends) addBar(_around.GetCorner(*use, 0), _around.GetCorner(*use, 1));
    addBar(end, start);
    for (const PlaneCut::Region& region : cut.FillAround(places)) {
      mouth.triangles.insert(mouth.triangles.end(), region.triangles.begin(), region.triangles.end());
    }
    if (!mouth.triangles.empty()) _mouths.push_back(std::move(mouth));
  }

  const Surroundings& _around;
  const double _radius, _resolution;
  const Outside& _outside;
  std::vector<Mouth>& _mouths;
};

}  // namespace

void AddRoundMouths(const Surroundings& around, double radius, double resolution, const Outside& outside,
                    std::vector<Mouth>& mouths) {
  RimFinder(around, radius, resolution, outside, mouths).Run();
}
