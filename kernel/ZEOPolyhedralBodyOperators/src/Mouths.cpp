#include "Mouths.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <tuple>
#include <utility>

#include "PlaneCut.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

using Triangle = std::array<ZEOMathPoint, 3>;

ZEOMathVector GetNormal(const Triangle& corners) {
  return ZEOMathDirection((corners[1] - corners[0]) ^ (corners[2] - corners[0]));
}

// Openings are found by where flat surfaces end, and mouths by what is between the surfaces in these planes. They have
// bends where ridges end. Those in round surfaces are found by their rims.
class MouthFinder {
 public:
  MouthFinder(std::span<const Triangle> surfaces, const ZEOBoxTree& tree, double radius, double resolution,
              const Outside& outside)
      : _radius(radius),
        _resolution(resolution),
        _outside(outside),
        _tree(tree),
        _surfaces(surfaces),
        _flats(static_cast<int>(surfaces.size())),
        _boxOfFlat(surfaces.size()),
        _isFlatOutside(surfaces.size()),
        _facets(static_cast<int>(surfaces.size())),
        _largestOfFacet(surfaces.size(), -1),
        _smooth(static_cast<int>(surfaces.size())) {
    for (const Triangle& surface : surfaces) _normals.push_back(GetNormal(surface));
    ListUses();
    ForEachBar([&](std::span<const Use> uses) {
      JoinFlats(uses);
      if (IsSmooth(uses)) {
        _smooth.Join(uses[0].triangle, uses[1].triangle);
      } else {
        _isAtEnd[uses[0].from] = _isAtEnd[uses[0].to] = true;
      }
    });
    for (int surface = 0; surface < std::ssize(_surfaces); ++surface) {
      const int flat = _flats.Find(surface);
      for (const ZEOMathPoint& corner : _surfaces[surface]) _boxOfFlat[flat].Add(corner);
      _isFlatOutside[flat] |= outside.surfaces[surface];
      int& largest = _largestOfFacet[_facets.Find(surface)];
      if (largest < 0 || GetSize(surface) > GetSize(largest)) largest = surface;
    }
    ForEachBar([&](std::span<const Use> uses) { FindOpenings(uses); });
    ForEachBar([&](std::span<const Use> uses) { FindBends(uses); });
    DropBendsAtNotches();
  }

  std::vector<Mouth> Run() {
    for (auto& [key, openings] : _openings) {
      ZEOBarOfRun::Ask();
      // An opening is as wide as where it is narrowest.
      std::ranges::stable_partition(openings.places, [](const PlaneCut::Place& place) { return !place.isWide; });
      FillOpenings(openings);
    }
    std::vector<Mouth> mouths = JoinParts();
    FindRims(mouths);
    return mouths;
  }

 private:
  static constexpr int Many = 16384;
  static constexpr double WidestMouth = 1.98, WidestOpening = 2.5, LongestBend = 20;  // in radii
  static constexpr double SharpCosine = 0.25;                                         // of a corner

  // A side of a triangle, from the vertex `from` to the vertex `to`; the tip is the third corner.
  struct Use {
    int from, to;
    int triangle;
    int corner;  // of the triangle, where it starts

    std::pair<int, int> GetBar() const { return std::minmax(from, to); }
  };
  // From the end of a ridge to the next surface.
  struct Bend {
    ZEOMathPoint start, end;
    int opening;
  };
  // All in one plane, by places a little beside the surfaces.
  struct Openings {
    Triangle surface;
    std::vector<PlaneCut::Place> places;
    ZEOMathBox box;  // of the ends of surfaces beside them
    std::vector<Bend> bends;
    ZEOMathBox boxOfBends;
  };
  using PlaneKey = std::array<long long, 4>;
  // In one plane.
  struct MouthPart {
    int opening;
    bool isBesideEnd;  // of a surface
    bool isBent;
    Mouth mouth;
  };

  // ---- The surfaces ----

  void ListUses() {
    ZEOMapOf3DoublesToInt vertices;
    int nbVertices = 0;
    const auto getVertex = [&](const ZEOMathPoint& point) {
      int vertex = 0;
      if (vertices.Locate(point.GetX(), point.GetY(), point.GetZ(), vertex)) return vertex;
      vertices.Insert(point.GetX(), point.GetY(), point.GetZ(), ++nbVertices);
      return nbVertices;
    };
    for (int triangle = 0; triangle < std::ssize(_surfaces); ++triangle) {
      if (triangle % Many == 0) ZEOBarOfRun::Ask();
      const Triangle& corners = _surfaces[triangle];
      const int vertex[] = {getVertex(corners[0]), getVertex(corners[1]), getVertex(corners[2])};
      for (int k = 0; k < 3; ++k) _uses.push_back({vertex[k], vertex[(k + 1) % 3], triangle, k});
    }
    _isAtEnd.resize(nbVertices + 1);
    ZEOBarOfRun::Ask();
    std::ranges::sort(_uses, {}, [](const Use& use) { return std::tuple(use.GetBar(), use.triangle); });
  }

  template <class Visit>
  void ForEachBar(Visit&& visit) {
    int nbDone = 0;
    for (auto first = _uses.begin(); first != _uses.end();) {
      if (nbDone++ % Many == 0) ZEOBarOfRun::Ask();
      const auto next =
          std::find_if(first, _uses.end(), [&](const Use& use) { return use.GetBar() != first->GetBar(); });
      visit(std::span<const Use>(first, next));
      first = next;
    }
  }

  const ZEOMathPoint& GetCorner(const Use& use, int step) const {
    return _surfaces[use.triangle][(use.corner + step) % 3];
  }
  ZEOMathPoint GetMiddle(const Use& use) const {
    return GetCorner(use, 0) + 0.5 * (GetCorner(use, 1) - GetCorner(use, 0));
  }
  ZEOMathPoint GetPlaceBeside(const Use& use) const {
    const ZEOMathDirection outwards((GetCorner(use, 1) - GetCorner(use, 0)) ^ _normals[use.triangle]);
    return GetMiddle(use) + 3 * _resolution * outwards;
  }
  double GetHeight(const ZEOMathPoint& point, int surface) const {
    return (point - _surfaces[surface][0]) * _normals[surface];
  }
  double GetSize(int surface) const {
    const auto& [a, b, c] = _surfaces[surface];
    return ((b - a) ^ (c - a)).Norm();
  }

  bool IsSmooth(std::span<const Use> uses) const {
    constexpr double Smooth = 0.7;
    return uses.size() == 2 && uses[0].from != uses[1].from &&
           _normals[uses[0].triangle] * _normals[uses[1].triangle] > Smooth;
  }

  void JoinFlats(std::span<const Use> uses) {
    constexpr double Parallel = 1 - 1e-10, NearlyParallel = 0.99;
    for (std::size_t i = 0; i < uses.size(); ++i) {
      for (std::size_t j = i + 1; j < uses.size(); ++j) {
        if (uses[i].from == uses[j].from) continue;  // They face different ways, or lie on each other.
        const int one = uses[i].triangle, other = uses[j].triangle;
        const double cosine = _normals[one] * _normals[other];
        if (cosine > Parallel) _flats.Join(one, other);
        if (cosine > NearlyParallel && std::abs(GetHeight(GetCorner(uses[j], 2), one)) <= _resolution &&
            std::abs(GetHeight(GetCorner(uses[i], 2), other)) <= _resolution) {
          _facets.Join(one, other);
        }
      }
    }
  }

  // ---- Ends of flat surfaces ----

  // Where a flat surface ends, and what goes on from there, if anything, leads away from its front. Round surfaces have
  // many small triangles: these count for nothing. So do surfaces deep inside, where mouths would only divide a room.
  void FindOpenings(std::span<const Use> uses) {
    for (const Use& use : uses) {
      const bool isOutside = _isFlatOutside[_flats.Find(use.triangle)];
      if (isOutside && IsFlatLarge(use.triangle) && IsEnd(use, uses)) AddOpening(use, uses.size() == 1);
    }
  }

  bool IsFlatLarge(int surface) {
    const ZEOMathBox& box = _boxOfFlat[_flats.Find(surface)];
    return box.GetLow().DistanceTo(box.GetHigh()) >= _radius;
  }
  bool IsEnd(const Use& use, std::span<const Use> uses) {
    return std::ranges::all_of(uses, [&](const Use& other) {
      return &other == &use || (_flats.Find(other.triangle) != _flats.Find(use.triangle) &&
                                GetHeight(GetCorner(other, 2), use.triangle) < -_resolution);
    });
  }

  void AddOpening(const Use& use, bool isSheet) {
    const ZEOMathPoint &from = GetCorner(use, 0), &to = GetCorner(use, 1);
    const ZEOMathDirection outwards((to - from) ^ _normals[use.triangle]);
    const ZEOMathPoint middle = from + 0.5 * (to - from), place = middle + 3 * _resolution * outwards;
    if (!IsMeeting(place, middle + WidestOpening * _radius * outwards) || IsBlocked(middle, place, use.triangle))
      return;
    const bool isWide = !IsMeeting(place, middle + WidestMouth * _radius * outwards);
    Openings& openings = GetOpenings(use.triangle);
    openings.places.push_back({place, isSheet, isWide, _nbPlaces++});
    openings.box.Add(ZEOMathBox(from, to));
    const int flat = _flats.Find(use.triangle);
    _openEnds.insert({flat, use.from, use.to});
    _openEnds.insert({flat, use.to, use.from});
  }

  // Those of a surface that is folded a little, as rounding leaves it, are in the plane of its largest triangle.
  Openings& GetOpenings(int triangle) {
    const int largest = _largestOfFacet[_facets.Find(triangle)];
    const bool isInPlane = std::ranges::all_of(_surfaces[triangle], [&](const ZEOMathPoint& corner) {
      return std::abs(GetHeight(corner, largest)) <= _resolution;
    });
    const Triangle& surface = _surfaces[isInPlane ? largest : triangle];
    const ZEOMathVector& normal = _normals[isInPlane ? largest : triangle];
    const double offset = (surface[0] - ZEOMathPoint(0, 0, 0)) * normal;
    const auto round = [](double value, double step) { return std::llround(value / step); };
    const PlaneKey key = {round(normal.GetX(), 1e-6), round(normal.GetY(), 1e-6), round(normal.GetZ(), 1e-6),
                          round(offset, 10 * _resolution)};
    return _openings.try_emplace(key, Openings{surface, {}, {}, {}, {}}).first->second;
  }

  // ---- Ridges ----

  // Where the surface around an opening has a ridge, its mouth has one, too: it goes on from there.
  void FindBends(std::span<const Use> uses) {
    constexpr double Shortest = 0.1;  // in radii
    if (uses.size() != 2 || uses[0].from == uses[1].from) return;
    const Use &one = uses[0], &other = uses[1];
    if (!_outside.surfaces[one.triangle] && !_outside.surfaces[other.triangle]) return;
    const ZEOMathPoint &start = GetCorner(one, 0), &end = GetCorner(one, 1);
    if (start.DistanceTo(end) < Shortest * _radius) return;
    const bool isRidge = GetHeight(GetCorner(other, 2), one.triangle) < -_resolution ||
                         GetHeight(GetCorner(one, 2), other.triangle) < -_resolution;
    if (!isRidge) return;
    const bool isSharp = _normals[one.triangle] * _normals[other.triangle] < SharpCosine;
    const auto isAtOpening = [&](int vertex, int otherEnd) {
      return isSharp ? HasOpenEnd(one, vertex, otherEnd) && HasOpenEnd(other, vertex, otherEnd) : _isAtEnd[vertex] != 0;
    };
    if (isAtOpening(one.to, one.from)) AddBend(start, end, one, other);
    if (isAtOpening(one.from, one.to)) AddBend(end, start, one, other);
  }

  // Whether the flat surface has one at the vertex, beside the bar that leads from there to the other end.
  bool HasOpenEnd(const Use& use, int vertex, int otherEnd) {
    const int flat = _flats.Find(use.triangle);
    for (auto end = _openEnds.lower_bound({flat, vertex, 0}); end != _openEnds.end(); ++end) {
      if ((*end)[0] != flat || (*end)[1] != vertex) return false;
      if ((*end)[2] != otherEnd) return true;
    }
    return false;
  }

  // Beyond the end of a ridge.
  void AddBend(const ZEOMathPoint& from, const ZEOMathPoint& to, const Use& use, const Use& other) {
    const ZEOMathVector way = ZEOMathDirection(to - from);
    const ZEOMathPoint start = to + 3 * _resolution * way;
    if (IsMeeting(start, start)) return;
    // The ball has no room above the end, or between what is on both sides.
    if (!IsMeeting(start, to + 2 * _radius * way) && !IsBeside(to + _radius * way, use, other)) return;
    const ZEOMathVector outwards = _radius * ZEOMathDirection(_normals[use.triangle] + _normals[other.triangle]);
    if (!IsReachedFrom(to, outwards) && !IsReachedFrom(to, 2 * outwards)) return;
    const double reach = GetReach(start, way);
    if (reach <= 0.0 || IsBlocked(to, start, use.triangle) || IsBlocked(to, start, other.triangle)) return;
    const ZEOMathPoint behind = start + reach * way;
    const bool isSharp = _normals[use.triangle] * _normals[other.triangle] < SharpCosine;
    for (const Use* side : {&use, &other}) {
      const ZEOMathDirection inwards(_normals[side->triangle] ^ (GetCorner(*side, 1) - GetCorner(*side, 0)));
      Openings& openings = GetOpenings(side->triangle);
      openings.bends.push_back({to, behind, _nbPlaces});
      openings.places.push_back(
          {start + reach / 2 * way + 3 * _resolution * inwards, false, false, _nbPlaces, true, isSharp});
      openings.boxOfBends.Add(ZEOMathBox(to, behind));
    }
    ++_nbPlaces;
  }

  // At the corner of a notch in a rim two ridges end in one plane. Both go on in the mouth, which stays flat there.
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

  // Bends count only where the surfaces alone leave the plane open.
  void FillOpenings(Openings& openings) {
    std::vector<PlaneCut::Place>& places = openings.places;
    const bool isBesideEnd = !std::ranges::all_of(places, &PlaneCut::Place::isAtBend);
    std::vector<char> isClosed(places.size());
    const ZEOMathPlane plane(openings.surface[0], GetNormal(openings.surface));
    PlaneCut plain(plane, _resolution);
    CutSurfaces(plane, isBesideEnd ? openings.box : openings.boxOfBends, plain);
    for (PlaneCut::Region& region : plain.FillAround(places)) {
      for (const PlaneCut::Place* place : region.places) isClosed[place - places.data()] = true;
      std::erase_if(region.places, [](const PlaneCut::Place* place) { return place->isAtBend; });
      if (!region.places.empty()) AddPart(region);
    }
    if (openings.bends.empty()) return;

    std::vector<PlaneCut::Place> open;
    for (std::size_t k = 0; k < places.size(); ++k) {
      if (!isClosed[k]) open.push_back(places[k]);
    }
    if (open.empty()) return;
    openings.boxOfBends.Add(openings.box);
    PlaneCut withBends(plane, _resolution);
    // Of near vertices the first stays: so the ends of bends are the same in the planes on both sides.
    for (const Bend& bend : openings.bends) withBends.AddBar(bend.start, bend.end);
    CutSurfaces(plane, openings.boxOfBends, withBends);
    for (PlaneCut::Region& region : withBends.FillAround(open)) AddPart(region);
  }

  void CutSurfaces(const ZEOMathPlane& plane, ZEOMathBox room, PlaneCut& cut) const {
    room.Inflate(WidestOpening * _radius);
    _tree.ForEach([&](const ZEOMathBox& box) { return box.IsIntersecting(room) && IsCrossing(plane, box); },
                  [&](int surface) { cut.Add(_surfaces[surface]); });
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

  // Parts on both sides of a bend are one mouth. One around a corner is there only for the end of a surface.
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

  // As below the lid of a round box. A door goes around less of a tower.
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

  // The bars of one triangle alone.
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

  // ---- Openings in round surfaces ----

  // The ends of a smooth surface run around its holes, and around itself. Where nothing is in the way they are the rims
  // of openings, which end at the floor below a door.
  void FindRims(std::vector<Mouth>& mouths) {
    std::vector<char> isRound(_surfaces.size()), isOutside(_surfaces.size());
    for (int triangle = 0; triangle < std::ssize(_surfaces); ++triangle) {
      const int surface = _smooth.Find(triangle);
      isRound[surface] |= _flats.Find(triangle) != _flats.Find(surface);
      isOutside[surface] |= _outside.surfaces[triangle];
    }
    std::map<std::pair<int, int>, const Use*> ends;  // by surface, and by the vertex where they start
    std::set<std::pair<int, int>> followed;          // where others end
    ForEachBar([&](std::span<const Use> uses) {
      if (IsSmooth(uses)) return;
      for (const Use& use : uses) {
        const int surface = _smooth.Find(use.triangle);
        if (!isRound[surface] || !isOutside[surface]) continue;
        const ZEOMathVector outwards = GetPlaceBeside(use) - GetMiddle(use);
        const bool isEnd = std::ranges::all_of(
            uses, [&](const Use& other) { return &other == &use || _normals[other.triangle] * outwards > 0.0; });
        if (!isEnd || IsBlocked(use)) continue;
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
      AddRim(rim, mouths);
    };
    std::vector<std::pair<int, int>> starts;
    for (const auto& [start, use] : ends) {
      if (!followed.contains(start)) starts.push_back(start);
    }
    for (const auto& start : starts) takeRim(start);
    while (!ends.empty()) takeRim(ends.begin()->first);
  }

  bool IsAtNook(const Use& use) const {
    return std::ranges::any_of(std::array{0.01, 0.5, 0.99}, [&](double share) {
      const ZEOMathPoint place = GetCorner(use, 0) + share * (GetCorner(use, 1) - GetCorner(use, 0));
      return !_outside.isReached(place + 3 * _resolution * _normals[use.triangle]);
    });
  }

  // Whether the ball gets before the surface. It may touch the inner side of a thin wall, too, through a hole in it.
  bool IsInView(const Use& use) const { return _outside.isReached(GetMiddle(use) + _radius * _normals[use.triangle]); }

  // The surface lies on the left of its rim. Caps close an opening as well, unless there is a nook beside it.
  void AddRim(const std::vector<const Use*>& ends, std::vector<Mouth>& mouths) {
    const int flat = _flats.Find(ends.front()->triangle);
    if (std::ranges::all_of(ends, [&](const Use* use) { return _flats.Find(use->triangle) == flat; })) return;
    constexpr double LongestRim = 20, Flat = 0.7;
    const ZEOMathPoint &start = GetCorner(*ends.front(), 0), &end = GetCorner(*ends.back(), 1);
    ZEOMathVector normal, area;
    double length = 0.0;
    for (const Use* use : ends) {
      const ZEOMathPoint &from = GetCorner(*use, 0), &to = GetCorner(*use, 1);
      normal = normal + from.DistanceTo(to) * _normals[use->triangle];
      area = area + ((from - start) ^ (to - start));
      length += from.DistanceTo(to);
    }
    if (length > LongestRim * _radius || normal.Norm() < Flat * length) return;
    if (area * normal > -Flat * area.Norm() * normal.Norm()) return;
    if (std::ranges::none_of(ends, [&](const Use* use) { return IsAtNook(*use); })) return;
    if (std::ranges::none_of(ends, [&](const Use* use) { return IsInView(*use); })) return;
    const ZEOMathPoint middle = start + 0.5 * (end - start);
    if (start.DistanceTo(end) > 0.0 && !IsMeeting(middle, middle)) return;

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
    for (const Use* use : ends) addBar(GetCorner(*use, 0), GetCorner(*use, 1));
    addBar(end, start);
    for (const PlaneCut::Region& region : cut.FillAround(places)) {
      mouth.triangles.insert(mouth.triangles.end(), region.triangles.begin(), region.triangles.end());
    }
    if (!mouth.triangles.empty()) mouths.push_back(std::move(mouth));
  }

  // ---- What is near ----

  // Whether the ball gets there, with nothing between.
  bool IsReachedFrom(const ZEOMathPoint& from, const ZEOMathVector& way) const {
    return _outside.isReached(from + way) && !IsMeeting(from + 3 * _resolution / way.Norm() * way, from + way);
  }

  // Whether a ball there would meet one of the surfaces that end at the ridge.
  bool IsBeside(const ZEOMathPoint& place, const Use& use, const Use& other) {
    bool isNear = false;
    const double limit = 0.98 * 0.98 * _radius * _radius;
    const int one = _smooth.Find(use.triangle), two = _smooth.Find(other.triangle);
    _tree.ForEach([&](const ZEOMathBox& box) { return !isNear && box.SquareDistanceTo(place) < limit; },
                  [&](int surface) {
                    const int whole = _smooth.Find(surface);
                    if (isNear || (whole != one && whole != two)) return;
                    double weights[3];
                    isNear = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(place, _surfaces[surface].data(),
                                                                                     weights) < limit;
                  });
    return isNear;
  }

  // How far it is to the next surface; 0 on one, or when there is none.
  double GetReach(const ZEOMathPoint& start, const ZEOMathVector& way) const {
    const double none = LongestBend * _radius, limit = _resolution * _resolution;
    const ZEOMathPoint end = start + none * way;
    const ZEOMathBox box(start, end);
    double reach = none;
    _tree.ForEach([&](const ZEOMathBox& other) { return other.IsIntersecting(box, _resolution); },
                  [&](int surface) {
                    const Triangle& corners = _surfaces[surface];
                    const auto& [a, b, c] = corners;
                    if (ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentTriangle(start, end, a, b, c, 0, 0) > limit) {
                      return;
                    }
                    const ZEOMathVector& normal = _normals[surface];
                    const double steepness = way * normal;
                    if (std::abs(steepness) > 0.01) {
                      reach = std::min(reach, (a - start) * normal / steepness);
                    } else {
                      for (const ZEOMathPoint& corner : corners) reach = std::min(reach, (corner - start) * way);
                    }
                  });
    return reach > 0 && reach < none ? reach : 0.0;
  }

  bool IsMeeting(const ZEOMathPoint& start, const ZEOMathPoint& end) const {
    bool isMeeting = false;
    const ZEOMathBox way(start, end);
    _tree.ForEach([&](const ZEOMathBox& box) { return !isMeeting && box.IsIntersecting(way, _resolution); },
                  [&](int surface) {
                    const auto& [a, b, c] = _surfaces[surface];
                    isMeeting = isMeeting || ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentTriangle(
                                                 start, end, a, b, c, 0, 0) <= _resolution * _resolution;
                  });
    return isMeeting;
  }

  bool IsBlocked(const Use& use) const { return IsBlocked(GetMiddle(use), GetPlaceBeside(use), use.triangle); }
  // By something that stands on the end of the surface, or goes on in its plane.
  bool IsBlocked(const ZEOMathPoint& end, const ZEOMathPoint& place, int surface) const {
    bool isBlocked = false;
    const double limit = _resolution * _resolution;
    _tree.ForEach([&](const ZEOMathBox& box) { return !isBlocked && box.IsContaining(end, 4 * _resolution); },
                  [&](int other) {
                    const Triangle& corners = _surfaces[other];
                    const auto isOn = [&](const ZEOMathPoint& point) {
                      double weights[3];
                      return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners.data(), weights) <=
                             limit;
                    };
                    const bool standsUp = std::ranges::any_of(
                        corners, [&](const ZEOMathPoint& corner) { return GetHeight(corner, surface) > _resolution; });
                    isBlocked = isBlocked || isOn(place) || (standsUp && isOn(end));
                  });
    return isBlocked;
  }

  bool IsCrossing(const ZEOMathPlane& plane, const ZEOMathBox& box) const {
    const ZEOMathPoint middle = box.GetLow() + 0.5 * (box.GetHigh() - box.GetLow());
    double reach = _resolution;
    for (int i = 0; i < 3; ++i) reach += std::abs(plane.GetNormal().GetCoord(i)) * box.GetSize(i) / 2;
    return std::abs(plane.GetSignedDistance(middle)) <= reach;
  }

  const double _radius, _resolution;
  const Outside& _outside;
  const ZEOBoxTree& _tree;
  const std::span<const Triangle> _surfaces;  // in the order of the tree
  std::vector<Use> _uses;                     // by bar
  std::vector<ZEOMathVector> _normals;
  ZEODisjointSets _flats;  // of triangles
  std::vector<ZEOMathBox> _boxOfFlat;
  std::vector<char> _isFlatOutside;
  ZEODisjointSets _facets;  // The same, but they may be folded by the resolution.
  std::vector<int> _largestOfFacet;
  ZEODisjointSets _smooth;     // the same, of round surfaces
  std::vector<char> _isAtEnd;  // of such a surface, by vertex
  std::map<PlaneKey, Openings> _openings;
  std::set<std::array<int, 3>> _openEnds;  // beside them: a flat surface, and a bar of it in both directions
  int _nbPlaces = 0;
  std::vector<MouthPart> _parts;
  std::vector<std::pair<int, int>> _joined;  // places beside the same part
};

}  // namespace

std::vector<Mouth> FindMouths(std::span<const Triangle> surfaces, const ZEOBoxTree& tree, double radius,
                              double resolution, const Outside& outside) {
  return MouthFinder(surfaces, tree, radius, resolution, outside).Run();
}
