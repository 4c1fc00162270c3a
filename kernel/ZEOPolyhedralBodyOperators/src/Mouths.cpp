#include "Mouths.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <tuple>
#include <utility>

#include "PlaneCut.h"
#include "RoundMouths.h"
#include "Surroundings.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"

namespace {

using Triangle = Surroundings::Triangle;
using Use = Surroundings::Use;

// Finds openings at the ends of flat surfaces. Their mouths are the areas between all surfaces in the planes of these.
// Where a ridge ends at an opening, the mouth has a bend that continues it.
class FlatMouthFinder {
 public:
  FlatMouthFinder(const Surroundings& around, double radius, double resolution, const Outside& outside)
      : _radius(radius),
        _resolution(resolution),
        _outside(outside),
        _around(around),
        _flattestOfFacet(around.GetCount(), -1),
        _boxInPlane(around.GetCount()),
        _isPlaneOutside(around.GetCount()) {
    std::vector<ZEOMathVector> normals(around.GetCount());  // by facet
    for (int triangle = 0; triangle < around.GetCount(); ++triangle) {
      ZEOMathVector& normal = normals[around.GetFacet(triangle)];
      normal = normal + around.GetSize(triangle) * around.GetNormal(triangle);
    }
    for (int triangle = 0; triangle < around.GetCount(); ++triangle) {
      const ZEOMathVector& normal = normals[around.GetFacet(triangle)];
      const auto getLean = [&](int one) { return (around.GetNormal(one) ^ normal).Norm(); };
      int& flattest = _flattestOfFacet[around.GetFacet(triangle)];
      if (flattest < 0 || getLean(triangle) < getLean(flattest)) flattest = triangle;
    }
    for (int triangle = 0; triangle < around.GetCount(); ++triangle) {
      const int plane = FindPlane(triangle);
      for (const ZEOMathPoint& corner : around.GetTriangle(triangle)) _boxInPlane[plane].Add(corner);
      _isPlaneOutside[plane] |= outside.surfaces[triangle];
    }
    around.ForEachBar([&](std::span<const Use> uses) { FindOpenings(uses); });
    around.ForEachBar([&](std::span<const Use> uses) { FindBends(uses); });
    DropBendsAtNotches();
  }

  std::vector<Mouth> Run() {
    for (auto& [key, openings] : _openings) {
      ZEOBarOfRun::CheckForCancel();
      // An opening is as wide as at its narrowest place. The first place counts (AddPart).
      std::ranges::stable_partition(openings.places, [](const PlaneCut::Place& place) { return !place.isWide; });
      FillOpenings(openings);
    }
    return JoinParts();
  }

 private:
  static constexpr double WidestMouth = 1.98, WidestOpening = 2.5, LongestBend = 20;  // in radii
  // Ridges are sharp if the normals on both sides have a smaller cosine.
  static constexpr double SharpCosine = 0.25;

  // A line from the end of a ridge to the next surface. The mouth is bent along it.
  struct Bend {
    ZEOMathPoint start, end;
    int opening;
  };
  // All openings in one plane, each given by a point slightly beside the surface that ends there.
  struct Openings {
    int triangle;  // a triangle in the plane
    std::vector<PlaneCut::Place> places;
    ZEOMathBox box;  // around the ends of surfaces at openings
    std::vector<Bend> bends;
    ZEOMathBox boxOfBends;
  };
  using PlaneKey = std::array<long long, 4>;
  // The part of a mouth that lies in one plane.
  struct MouthPart {
    int opening;
    bool isBesideEnd;  // whether a surface ends beside it, not only a ridge
    bool isBent;
    Mouth mouth;
  };

  // ---- Ends of flat surfaces ----

  // Finds the openings at a bar. A flat surface ends there if whatever continues it leads away from its front. Small
  // surfaces are ignored, since round walls consist of many small triangles. So are those that the ball doesn't get
  // near: deep inside, mouths would only divide a room.
  void FindOpenings(std::span<const Use> uses) {
    for (const Use& use : uses) {
      const int plane = FindPlane(use.triangle);
      const ZEOMathBox& box = _boxInPlane[plane];
      const bool isLarge = box.GetLow().DistanceTo(box.GetHigh()) >= _radius;
      if (_isPlaneOutside[plane] && isLarge && IsEnd(use, uses)) AddOpenings(use, uses.size() == 1);
    }
  }

  // Returns the triangle whose plane the flat surface is in. For a surface that is slightly folded by rounding, this is
  // the triangle whose normal is nearest to the mean one. The largest one may lean more: all of a narrow rim may be
  // small.
  int FindPlane(int triangle) const {
    const int flattest = _flattestOfFacet[_around.GetFacet(triangle)];
    const bool isInPlane = std::ranges::all_of(_around.GetTriangle(triangle), [&](const ZEOMathPoint& corner) {
      return std::abs(_around.GetHeight(corner, flattest)) <= _resolution;
    });
    return isInPlane ? flattest : triangle;
  }

  bool IsEnd(const Use& use, std::span<const Use> uses) const {
    return std::ranges::all_of(uses, [&](const Use& other) {
      return &other == &use || (_around.GetFlat(other.triangle) != _around.GetFlat(use.triangle) &&
                                _around.GetHeight(_around.GetCorner(other, 2), use.triangle) < -_resolution);
    });
  }

  // In a wall of several bodies, an end may be longer than the opening. It is divided by the corners of other surfaces
  // on it, as if the bodies had their corners in common.
  void AddOpenings(const Use& use, bool isSheet) {
    const std::vector<ZEOMathPoint> corners = _around.GetCornersOn(use);
    const int flat = _around.GetFlat(use.triangle);
    for (std::size_t k = 1; k < corners.size(); ++k) {
      if (!AddOpening(use.triangle, corners[k - 1], corners[k], isSheet)) continue;
      if (k == 1) _openEnds.insert({flat, use.from, use.to});
      if (k + 1 == corners.size()) _openEnds.insert({flat, use.to, use.from});
    }
  }

  // Returns false if there is no opening beside this part of an end.
  bool AddOpening(int triangle, const ZEOMathPoint& from, const ZEOMathPoint& to, bool isSheet) {
    const ZEOMathDirection outwards((to - from) ^ _around.GetNormal(triangle));
    const ZEOMathPoint middle = from + 0.5 * (to - from), place = middle + 3 * _resolution * outwards;
    if (!_around.IsMeeting(place, middle + WidestOpening * _radius * outwards)) return false;
    if (_around.IsBlocked(middle, place, triangle)) return false;
    const bool isWide = !_around.IsMeeting(place, middle + WidestMouth * _radius * outwards);
    Openings& openings = GetOpenings(triangle);
    openings.places.push_back({place, isSheet, isWide, _nbPlaces++});
    openings.box.Add(ZEOMathBox(from, to));
    return true;
  }

  // Returns the openings in the plane of the surface.
  Openings& GetOpenings(int triangle) {
    const int inPlane = FindPlane(triangle);
    const ZEOMathVector& normal = _around.GetNormal(inPlane);
    const double offset = (_around.GetTriangle(inPlane)[0] - ZEOMathPoint(0, 0, 0)) * normal;
    const auto round = [](double value, double step) { return std::llround(value / step); };
    const PlaneKey key = {round(normal.GetX(), 1e-6), round(normal.GetY(), 1e-6), round(normal.GetZ(), 1e-6),
                          round(offset, 10 * _resolution)};
    return _openings.try_emplace(key, Openings{inPlane, {}, {}, {}, {}}).first->second;
  }

  // ---- Ridges ----

  // Finds ridges that end at an opening. The mouth continues them with a bend.
  void FindBends(std::span<const Use> uses) {
    constexpr double Shortest = 0.1;  // in radii
    if (uses.size() != 2 || uses[0].from == uses[1].from) return;
    const Use &one = uses[0], &other = uses[1];
    if (!_outside.surfaces[one.triangle] && !_outside.surfaces[other.triangle]) return;
    const ZEOMathPoint &start = _around.GetCorner(one, 0), &end = _around.GetCorner(one, 1);
    if (start.DistanceTo(end) < Shortest * _radius) return;
    const bool isRidge = _around.GetHeight(_around.GetCorner(other, 2), one.triangle) < -_resolution ||
                         _around.GetHeight(_around.GetCorner(one, 2), other.triangle) < -_resolution;
    if (!isRidge) return;
    const bool isSharp = _around.GetNormal(one.triangle) * _around.GetNormal(other.triangle) < SharpCosine;
    const auto isAtOpening = [&](int vertex, int otherEnd) {
      return isSharp ? HasOpenEnd(one, vertex, otherEnd) && HasOpenEnd(other, vertex, otherEnd)
                     : _around.IsAtEnd(vertex);
    };
    if (isAtOpening(one.to, one.from)) AddBend(start, end, one, other);
    if (isAtOpening(one.from, one.to)) AddBend(end, start, one, other);
  }

  // Returns whether the flat surface has an open end at `vertex`, along another bar than the one to `otherEnd`.
  bool HasOpenEnd(const Use& use, int vertex, int otherEnd) {
    const int flat = _around.GetFlat(use.triangle);
    for (auto end = _openEnds.lower_bound({flat, vertex, 0}); end != _openEnds.end(); ++end) {
      if ((*end)[0] != flat || (*end)[1] != vertex) return false;
      if ((*end)[2] != otherEnd) return true;
    }
    return false;
  }

  // Adds a bend that continues a ridge beyond its end `to`.
  void AddBend(const ZEOMathPoint& from, const ZEOMathPoint& to, const Use& use, const Use& other) {
    const ZEOMathVector way = ZEOMathDirection(to - from);
    const ZEOMathPoint start = to + 3 * _resolution * way;
    if (_around.IsMeeting(start, start)) return;
    // The mouth only has a bend if the ball doesn't fit there, neither ahead of the ridge nor between the surfaces on
    // both sides.
    if (!_around.IsMeeting(start, to + 2 * _radius * way) &&
        !_around.IsBallMeeting(to + _radius * way, 0.98 * _radius, use.triangle, other.triangle))
      return;
    const ZEOMathVector outwards =
        _radius * ZEOMathDirection(_around.GetNormal(use.triangle) + _around.GetNormal(other.triangle));
    if (!IsReachedFrom(to, outwards) && !IsReachedFrom(to, 2 * outwards)) return;
    const double reach = _around.GetReach(start, way, LongestBend * _radius);
    if (reach <= 0.0 || _around.IsBlocked(to, start, use.triangle) || _around.IsBlocked(to, start, other.triangle))
      return;
    const ZEOMathPoint behind = start + reach * way;
    const bool isSharp = _around.GetNormal(use.triangle) * _around.GetNormal(other.triangle) < SharpCosine;
    for (const Use* side : {&use, &other}) {
      const ZEOMathDirection inwards(_around.GetNormal(side->triangle) ^
                                     (_around.GetCorner(*side, 1) - _around.GetCorner(*side, 0)));
      Openings& openings = GetOpenings(side->triangle);
      openings.bends.push_back({to, behind, _nbPlaces});
      openings.places.push_back(
          {start + reach / 2 * way + 3 * _resolution * inwards, false, false, _nbPlaces, true, isSharp});
      openings.boxOfBends.Add(ZEOMathBox(to, behind));
    }
    ++_nbPlaces;
  }

  // Returns whether the ball reaches the position `from + way`, with no surface between there and `from`.
  bool IsReachedFrom(const ZEOMathPoint& from, const ZEOMathVector& way) const {
    return _outside.isReached(from + way) && !_around.IsMeeting(from + 3 * _resolution / way.Norm() * way, from + way);
  }

  // Removes the bends at corners of notches in a rim, where two ridges end in one plane. The mouth stays flat there.
  void DropBendsAtNotches() {
    std::vector<char> isDropped(_nbPlaces);
    for (auto& [key, openings] : _openings) {
      const auto getStart = [](const Bend& bend) {
        return std::tuple(bend.start.GetX(), bend.start.GetY(), bend.start.GetZ());
      };
      std::ranges::stable_sort(openings.bends, {}, getStart);
      for (std::size_t k = 1; k < openings.bends.size(); ++k) {
        const Bend &one = openings.bends[k - 1], &other = openings.bends[k];
        if (getStart(one) != getStart(other)) continue;
        const ZEOMathDirection way(one.end - one.start), otherWay(other.end - other.start);
        if ((way ^ otherWay).Norm() > 0.5) isDropped[one.opening] = isDropped[other.opening] = true;
      }
    }
    for (auto& [key, openings] : _openings) {
      const auto isAtDropped = [&](const auto& each) { return isDropped[each.opening] != 0; };
      std::erase_if(openings.bends, isAtDropped);
      std::erase_if(openings.places, isAtDropped);
    }
  }

  // ---- Mouths, plane by plane ----

  // Fills the openings in one plane. Bends are only added for those that the surfaces alone don't enclose.
  void FillOpenings(Openings& openings) {
    std::vector<PlaneCut::Place>& places = openings.places;
    const bool isBesideEnd = !std::ranges::all_of(places, &PlaneCut::Place::isAtBend);
    const ZEOMathPlane plane(_around.GetTriangle(openings.triangle)[0], _around.GetNormal(openings.triangle));
    const ZEOMathBox room = GetRoom(isBesideEnd ? openings.box : openings.boxOfBends);
    if (openings.bends.empty()) {
      std::erase_if(places, [&](const PlaneCut::Place& place) { return IsOpen(place.point, plane, room); });
      if (places.empty()) return;
    }
    std::vector<char> isClosed(places.size());
    PlaneCut plain(plane, _resolution);
    _around.Cut(plane, room, plain);
    for (PlaneCut::Region& region : plain.FillAround(places)) {
      for (const PlaneCut::Place* place : region.places) isClosed[place - places.data()] = true;
      std::erase_if(region.places, [](const PlaneCut::Place* place) { return place->isAtBend; });
      if (!region.places.empty() && IsIn(room, region)) AddPart(region);
    }
    if (openings.bends.empty()) return;

    std::vector<PlaneCut::Place> open;
    for (std::size_t k = 0; k < places.size(); ++k) {
      if (!isClosed[k]) open.push_back(places[k]);
    }
    if (open.empty()) return;
    openings.boxOfBends.Add(openings.box);
    PlaneCut withBends(plane, _resolution);
    // Of vertices near each other, the first one stays. As bends are added first, their ends are the same in the planes
    // on both sides.
    for (const Bend& bend : openings.bends) withBends.AddBar(bend.start, bend.end);
    _around.Cut(plane, GetRoom(openings.boxOfBends), withBends);
    for (PlaneCut::Region& region : withBends.FillAround(open)) AddPart(region);
  }

  ZEOMathBox GetRoom(ZEOMathBox box) const {
    box.Inflate(WidestOpening * _radius);
    return box;
  }

  // Returns whether a straight path in the plane leads from the point past all surfaces out of the room. Then no region
  // in the room contains the point. This is much faster than cutting all surfaces.
  bool IsOpen(const ZEOMathPoint& point, const ZEOMathPlane& plane, const ZEOMathBox& room) const {
    ZEOMathPoint start;
    plane.Project(point, start);
    const ZEOMathVector first = plane.GetFirstDirection(), second = plane.GetSecondDirection();
    return std::ranges::any_of(std::array{first, -first, second, -second}, [&](const ZEOMathVector& way) {
      double length = room.GetLow().DistanceTo(room.GetHigh());
      for (int i = 0; i < 3; ++i) {
        const double step = way.GetCoord(i);
        const ZEOMathPoint& border = step > 0.0 ? room.GetHigh() : room.GetLow();
        if (step != 0.0) length = std::min(length, (border.GetCoord(i) - start.GetCoord(i)) / step);
      }
      return !_around.IsMeeting(start, start + length * way);
    });
  }

  // Returns whether the region lies in the room. Only there all surfaces were cut: larger regions are enclosed by
  // distant walls, and only if the boxes of these happen to reach into the room, as they do if the walls are oblique.
  static bool IsIn(const ZEOMathBox& room, const PlaneCut::Region& region) {
    const auto isInRoom = [&](const ZEOMathPoint& corner) { return room.IsContaining(corner) != 0; };
    return std::ranges::all_of(region.triangles,
                               [&](const Triangle& corners) { return std::ranges::all_of(corners, isInRoom); });
  }

  void AddPart(PlaneCut::Region& region) {
    const PlaneCut::Place& first = *region.places[0];
    MouthPart part = {
        first.opening, false, false, {std::move(region.triangles), first.isBesideSheet, first.isWide, false, {}}};
    for (const PlaneCut::Place* place : region.places) {
      _joined.emplace_back(first.opening, place->opening);
      part.isBesideEnd |= !place->isAtBend;
      part.isBent |= place->isAtBend;
      part.mouth.isAroundCorner |= place->isAtCorner;
    }
    _parts.push_back(std::move(part));
  }

  // Joins the parts on both sides of each bend into one mouth. Mouths around corners are only kept if a surface ends
  // beside them.
  std::vector<Mouth> JoinParts() {
    ZEODisjointSets openings(_nbPlaces);
    for (const auto& [one, other] : _joined) openings.Join(one, other);
    std::vector<MouthPart> whole;
    std::map<int, std::size_t> numbers;
    for (MouthPart& part : _parts) {
      const auto [number, isNew] = numbers.try_emplace(openings.Find(part.opening), whole.size());
      if (isNew) {
        whole.push_back(std::move(part));
        continue;
      }
      auto& [opening, isBesideEnd, isBent, mouth] = whole[number->second];
      isBesideEnd |= part.isBesideEnd;
      isBent |= part.isBent;
      mouth.triangles.insert(mouth.triangles.end(), part.mouth.triangles.begin(), part.mouth.triangles.end());
      mouth.isWide &= part.mouth.isWide;
      mouth.isAroundCorner |= part.mouth.isAroundCorner;
    }
    std::vector<Mouth> mouths;
    for (MouthPart& part : whole) {
      if (!part.isBesideEnd && part.mouth.isAroundCorner) continue;
      if (part.isBent) {
        part.mouth.rim = GetRim(part.mouth.triangles);
        part.mouth.isAroundCorner |= IsRoundabout(part.mouth.triangles);
      }
      mouths.push_back(std::move(part.mouth));
    }
    return mouths;
  }

  // Returns whether the mouth leads around most of a wall, as below the lid of a round box. A door leads around less of
  // a tower.
  static bool IsRoundabout(const std::vector<Triangle>& triangles) {
    constexpr double Most = 0.8;
    ZEOMathVector sum;
    double area = 0.0;
    for (const auto& [a, b, c] : triangles) {
      const ZEOMathVector normal = (b - a) ^ (c - a);
      sum = sum + normal;
      area += normal.Norm();
    }
    return sum.Norm() < Most * area;
  }

  // Returns the bars that belong to a single triangle.
  static std::vector<std::array<ZEOMathPoint, 2>> GetRim(const std::vector<Triangle>& triangles) {
    const auto getKey = [](const ZEOMathPoint& point) { return std::tuple(point.GetX(), point.GetY(), point.GetZ()); };
    std::map<std::pair<decltype(getKey({})), decltype(getKey({}))>, std::pair<int, std::array<ZEOMathPoint, 2>>> uses;
    for (const Triangle& triangle : triangles) {
      for (int k = 0; k < 3; ++k) {
        const ZEOMathPoint &start = triangle[k], &end = triangle[(k + 1) % 3];
        auto& [count, bar] = uses[std::minmax(getKey(start), getKey(end))];
        ++count;
        bar = {start, end};
      }
    }
    std::vector<std::array<ZEOMathPoint, 2>> rim;
    for (const auto& [key, use] : uses) {
      if (use.first == 1) rim.push_back(use.second);
    }
    return rim;
  }

  const double _radius, _resolution;
  const Outside& _outside;
  const Surroundings& _around;
  std::vector<int> _flattestOfFacet;
  // By triangle that gives a plane (FindPlane): what lies in it.
  std::vector<ZEOMathBox> _boxInPlane;
  std::vector<char> _isPlaneOutside;
  std::map<PlaneKey, Openings> _openings;
  // The bars beside openings, in both directions: the flat surface and both vertices.
  std::set<std::array<int, 3>> _openEnds;
  int _nbPlaces = 0;
  std::vector<MouthPart> _parts;
  std::vector<std::pair<int, int>> _joined;  // openings beside the same part
};

}  // namespace

std::vector<Mouth> FindMouths(std::span<const Triangle> surfaces, const ZEOBoxTree& tree, double radius,
                              double resolution, const Outside& outside) {
  const Surroundings around(surfaces, tree, resolution);
  std::vector<Mouth> mouths = FlatMouthFinder(around, radius, resolution, outside).Run();
  AddRoundMouths(around, radius, resolution, outside, mouths);
  return mouths;
}
