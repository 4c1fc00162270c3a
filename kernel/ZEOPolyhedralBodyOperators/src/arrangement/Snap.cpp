#include <algorithm>
#include <cmath>
#include <optional>

#include "Directions.h"
#include "Hinges.h"
#include "NearFinder.h"
#include "PassingPlaces.h"
#include "SparePlaces.h"
#include "WQ2CLAMP/ZEOSmallVector.h"

// Snapping merges what is nearer than the tolerance. It may miss some: the exact cut after it divides whatever still
// meets.
namespace Arrangement {

namespace {

constexpr double Whole = SharePlane::Whole;

BoxTree MakeTree(const Band& band, std::span<const Operand> operands) {
  return band.MakeTree(band.tolerance, [&](const Element& element) {
    const std::span<const SourceTriangle> sources = band.sources[element.sources];
    // A bar that wires of two operands have in common belongs to both, so other bars of either wire have to meet it.
    const bool isCommonBar = sources.front().operand != sources.back().operand && element.GetNbCorners() == 2;
    return operands[sources[0].operand].mayMeetItself || isCommonBar ? BoxTree::Everyone
                                                                     : band.GetGroup(element, operands);
  });
}

// One pass of snapping: finds all that divides bars and triangles, divides them, and moves vertices to what they are
// near.
//
// Of two things that are near each other, one stays where it is, and the other comes to it. Mostly the one in the lower
// group stays, or within a group the one with the lower vertices: it is called the lower one here. Groups count in the
// order of the operands. The exceptions keep flat surfaces flat. Tests that fail without them are numbered below.
//
//   near each other    stays where it is                                                    decided by
//   two vertices       the lower one                                                        JoinVertices, before
//   two bars that      the lower one: the new common vertex lies on it                      GetPassingPlace
//   pass each other    the upper one, if it passes better through the planes of the         GetPassingPlace   (1)
//                      faces around the lower one
//                      both, without a common vertex, if one lies inside a flat surface     StaysApart        (2)
//                      and the other leads away from it
//   new vertices       the older one                                                        JoinNewVertices
//   on one bar         the newer one, if only the older one can move there without          JoinNewVertices   (2)
//                      bending anything
//   a vertex           the lower one: the vertex moves, or the bar is divided at it         IsLower
//   and a bar          the bar, in one group, if the vertex moves without bending anything  StaysInPlanes     (3)
//                      the vertex, if the bar lies inside a flat surface with it, and the   StaysInSurface    (2)
//                      move would bend something else
//   a vertex and       the lower one                                                        IsLower
//   a triangle
//
//   (1) HardBooleans.LeaveCornersInTheirPlaces  (2) ZEOPolyArrangement.DiagonalsOfFlatFacesBendNoEdges
//   (3) Healing.LeavesFlatWallsFlat
//
// Example: a wall ends just above a floor. If the floor is the first operand, the corners of the wall move onto it. If
// the wall is, the floor is bent up to these corners. But where the edge of the wall passes a diagonal of the floor,
// the edge comes down to it in both cases: the diagonal passes through the wall, while the edge only runs along the
// floor.
class Snapper {
 public:
  Snapper(Band& band, std::span<const Operand> operands)
      : _band(band), _operands(operands), _finder(band, operands, band.tolerance), _tree(MakeTree(band, operands)) {}

  void Run() {
    const RawVector<Near> near = _tree.Collect<Near>(_finder);
    _firstNew = static_cast<int>(_band.place.size());
    MakeVertices(near);
    DivideBarsUnderWires();
    AddVerticesOnHinges();
    if (near.empty() && _onHinges.empty()) return;
    DivideBars(near);
    FindNewVerticesInside();
    AddSpareVertices();
    const auto inside = Expand<Near>(
        near.size(), LongBlock, [&](int i) { return near[i].kind == Near::VertexInTriangle; },
        [&](int i, Near* found) { *found = near[i]; });
    ZEOPolyReserveLargePages(_inside, _inside.size() + inside.size());
    _inside.insert(_inside.end(), inside.begin(), inside.end());
    _partners = Collect<std::pair<int, int>>(near.size(), LongBlock, [&](int i, auto& list) {
      const Near& found = near[i];
      if (found.kind == Near::Partners)
        list.insert(list.end(), {{found.element, found.partner}, {found.partner, found.element}});
    });
    SortByKey(_inside, [](const Near& found) { return MakeKey(found.element, found.vertex); });
    SortPairs(_partners);
    const Targets targets = GetTargets(near);
    DivideElements();
    MoveVertices(targets);
  }

 private:
  using Targets = std::vector<std::pair<int, GridPoint>>;  // vertex and its new position
  // How a bar passes through the faces around another one: not at all, beside some of their planes, or in all planes.
  enum Fit { NotThrough, BesidePlanes, InPlanes };
  // Where a bar passes another one.
  struct Way {
    Bar bar;
    double share;
    Fit fit;
  };

  int GetOperand(int element) const { return _finder.GetOperand(_band.element[element]); }
  int GetGroup(Bar bar) const { return std::max(_band.group[bar.a], _band.group[bar.b]); }
  int GetGroup(int element) const { return _band.GetGroup(_band.element[element], _operands); }

  // Gives bars that pass each other a common vertex. It lies on the bar of the lower group, unless the other bar fits
  // the faces around its partner better.
  void MakeVertices(std::span<const Near> near) {
    RawVector<int> passing = Select(near.size(), LongBlock, [&](int i) { return near[i].kind == Near::BarsPass; });
    const auto bars = [&](int i) { return std::pair(near[i].bar, near[i].other); };
    SortByKey(
        passing, [&](int i) { return near[i].bar.GetKey(); },
        [&](int i, int j) { return std::pair(bars(i), i) < std::pair(bars(j), j); });
    const RawVector<int> run = FindRuns(passing, [&](int i, int j) { return bars(i) == bars(j); });
    PassingPlaces known(_band);
    struct Passage {
      Near found;
      GridPoint place;
      int group;
      bool isSideBySide, staysApart;
    };
    const RawVector<Passage> passages = Tabulate(run.size() - 1, ShortBlock, [&](int k) {
      const std::span<const int> pairs = std::span(passing).subspan(run[k], run[k + 1] - run[k]);
      const Near& found = near[pairs[0]];
      const Way one = GetWayThrough(found.bar, found.share, near, pairs),
                other = GetWayThrough(found.other, found.otherShare, near, pairs);
      return Passage{found, GetPassingPlace(one, other), std::min(GetGroup(found.bar), GetGroup(found.other)),
                     known.AreSideBySide(found.bar, found.other), StaysApart(found, one, other, near, pairs)};
    });
    _band.ReserveVertices(passages.size());
    ZEOPolyReserveLargePages(_entries, 2 * passages.size());
    for (const auto& [found, place, group, isSideBySide, staysApart] : passages) {
      if (staysApart) continue;
      if (const auto same = isSideBySide ? known.Find(found) : std::nullopt) {
        int& lowest = _band.group[same->point.vertex];
        lowest = std::min(lowest, GetGroup(same->bar));
        known.Add(*same);
        _passing[same->point.vertex - _firstNew].isOnOthers = true;
        _entries.push_back(*same);
        continue;
      }
      const int vertex = _band.AddVertex(place, group);
      for (const BarDivisions::Entry& entry :
           {BarDivisions::Entry{found.bar, {vertex, found.share}}, {found.other, {vertex, found.otherShare}}}) {
        _entries.push_back(entry);
        if (isSideBySide) known.Add(entry);
      }
      const bool isApart = found.squareDistance > std::pow(Limits::SamePlace * _band.tolerance, 2);
      _passing.push_back({{found.element, found.partner}, {found.bar, found.other}, isApart});
    }
  }
  GridPoint GetPassingPlace(const Way& one, const Way& other) const {
    const bool isOtherLower = GetGroup(other.bar) < GetGroup(one.bar);
    const Way &lower = isOtherLower ? other : one, &upper = isOtherLower ? one : other;
    const Way& way = upper.fit > lower.fit ? upper : lower;
    return GetPlace(way.bar, way.share);
  }

  // Returns whether bars that pass each other get no common vertex. A bar inside a flat surface doesn't shape it, and a
  // common vertex with a bar that leads away from the surface would only bend it. If both run along a surface, they
  // need one, otherwise flakes stay between surfaces that coincide. Wires always get one: they have to lie on the
  // surface. `pairs` are all entries of `near` for the two bars, one for each pair of elements that have them.
  bool StaysApart(const Near& found, const Way& one, const Way& other, std::span<const Near> near,
                  std::span<const int> pairs) const {
    return IsTriangle(found.element) && IsTriangle(found.partner) &&
           found.squareDistance > Limits::Flat * Limits::Flat &&
           (LeadsAway(one, other.bar, near, pairs) || LeadsAway(other, one.bar, near, pairs));
  }
  // Returns whether a bar leaves the flat surface around the other one, without going through it where they pass each
  // other.
  bool LeadsAway(const Way& way, Bar inFlat, std::span<const Near> near, std::span<const int> pairs) const {
    return way.fit == NotThrough && std::ranges::any_of(FindFlatAround(inFlat, near, pairs),
                                                        [&](int triangle) { return IsOff(way.bar, triangle); });
  }
  // Returns whether a bar ends off the plane of a triangle. Far beside a narrow triangle, that plane is uncertain: it
  // leans if the corners are rounded.
  bool IsOff(Bar bar, int triangle) const {
    const auto& corner = _band.element[triangle].vertex;
    const Real3 normal = GetNormal(triangle);
    const auto isOff = [&](int end) {
      const auto getWayFrom = [&](int k) { return ToReal(_band.place[end] - _band.place[corner[k]]); };
      double leverage = 0;  // by which errors of the corners grow there: 1 in the triangle, more beside it
      for (int k = 0; k < 3; ++k) {
        const Real3 side = ToReal(_band.place[corner[(k + 1) % 3]] - _band.place[corner[k]]);
        leverage += std::fabs(Dot(normal, Cross(side, getWayFrom(k)))) / Dot(normal, normal);
      }
      const double reach = Limits::FarthestMove + Limits::RoundedCorner * leverage;
      return std::fabs(Dot(GetUnit(normal), getWayFrom(0))) > reach * _band.tolerance;
    };
    return isOff(bar.a) || isOff(bar.b);
  }
  // Returns the triangles at a bar if there are at least two, all in one plane.
  std::vector<int> FindFlatAround(Bar bar, std::span<const Near> near, std::span<const int> pairs) const {
    std::vector<int> triangles;
    for (const int pair : pairs) {
      const int triangle = HasBar(near[pair].element, bar) ? near[pair].element : near[pair].partner;
      if (!IsTriangle(triangle)) return {};
      if (std::ranges::find(triangles, triangle) == triangles.end()) triangles.push_back(triangle);
    }
    const auto getUnit = [&](int triangle) { return GetUnit(GetNormal(triangle)); };
    const bool isFlat = triangles.size() > 1 && std::ranges::all_of(triangles, [&](int triangle) {
                          return GetLength(Cross(getUnit(triangle), getUnit(triangles[0]))) <= 1e-5;
                        });
    return isFlat ? triangles : std::vector<int>();
  }

  // If wires cross near a bar of the surface below them, they are made to cross on it. Otherwise each wire would cross
  // the bar at a point of its own, and the surface would be connected between these points.
  void DivideBarsUnderWires() {
    std::vector<Near> found;
    for (std::size_t i = 0; i < _passing.size(); ++i) {
      const auto isWire = [&](int element) { return _band.element[element].GetNbCorners() == 2; };
      if (!std::ranges::all_of(_passing[i].element, isWire)) continue;
      const int vertex = _firstNew + static_cast<int>(i);
      _tree.Find(GetBoxAround(vertex), [&](int element) {
        if (!isWire(element)) _finder.FindVertex(vertex, element, found);
        return false;
      });
    }
    for (const Near& near : found)
      if (near.kind == Near::VertexOnBar) _entries.push_back({near.bar, {near.vertex, near.share}});
  }

  // Returns where a bar goes through the faces around another one that it passes. The point where the two bars are
  // nearest may lie beside these faces, and a vertex there would bend them.
  Way GetWayThrough(Bar bar, double nearest, std::span<const Near> near, std::span<const int> pairs) const {
    const Real3 along = ToReal(_band.place[bar.b] - _band.place[bar.a]),
                start = ToReal(_band.place[bar.a]) + nearest / Whole * along;
    double rises = 0, heights = 0, squares = 0;
    for (const int pair : pairs) {
      const Near& found = near[pair];
      const int triangle = HasBar(found.element, bar) ? found.partner : found.element;
      if (!IsTriangle(triangle)) continue;
      const Real3 normal = GetUnit(GetNormal(triangle));
      const double rise = Dot(normal, along),
                   height = Dot(normal, ToReal(_band.place[_band.element[triangle].vertex[0]]) - start);
      rises += rise * rise;
      heights += rise * height;
      squares += height * height;
    }
    // If the faces run along the bar, no position is better than another.
    const double length = GetLength(along), share = std::rint(nearest + heights / rises * Whole);
    const bool isThrough = rises > 0.01 * length * length && share >= 1 && share <= Whole - 1 &&
                           std::fabs(share - nearest) / Whole * length <= _band.tolerance;
    if (!isThrough) return {bar, nearest, NotThrough};
    const double squareOfMisses = squares - heights * heights / rises;
    return {bar, share, squareOfMisses <= Limits::Flat * Limits::Flat ? InPlanes : BesidePlanes};
  }
  bool HasBar(int element, Bar bar) const {
    const auto& corner = _band.element[element].vertex;
    return std::ranges::find(corner, bar.a) != corner.end() && std::ranges::find(corner, bar.b) != corner.end();
  }

  // Where many bars on one line pass through a triangle, they get a common vertex. Otherwise each would cut the
  // triangle by itself, all nearly at the same point, which takes long and leaves slivers.
  void AddVerticesOnHinges() {
    for (const Hinge& hinge : Hinge::Find(_band)) {
      std::vector<Bar> bars;
      Box box;
      for (const auto& [from, to] : hinge.GetBars()) {
        bars.emplace_back(from, to);
        for (const int vertex : {from, to}) box.Add(GetBoxAround(vertex));
      }
      SortBars(bars);
      bars.erase(std::ranges::unique(bars).begin(), bars.end());
      _tree.Find(box, [&](int element) {
        DivideAt(hinge, bars, element);
        return false;
      });
    }
  }
  void DivideAt(const Hinge& hinge, std::span<const Bar> bars, int element) {
    double at = 0;
    Real3 place;
    if (!hinge.IsThrough(_band.GetCorners(_band.element[element]), at, place)) return;
    const auto getPlaceAlong = [&](int vertex) {
      const GridPoint& point = _band.place[vertex];
      return hinge.GetPlace({double(point[0]), double(point[1]), double(point[2])})[2];
    };
    int vertex = -1;
    for (const Bar& bar : bars) {
      const double from = getPlaceAlong(bar.a), to = getPlaceAlong(bar.b);
      if (std::min(std::fabs(at - from), std::fabs(at - to)) <= _band.tolerance || (from < at) == (to < at)) continue;
      if (GetGroup(bar) == GetGroup(element)) continue;
      if (vertex < 0) {
        vertex = _band.AddVertex({std::llrint(place[0]), std::llrint(place[1]), std::llrint(place[2])},
                                 std::min(GetGroup(bar), GetGroup(element)));
        const std::size_t count = _onHinges.size();
        _finder.FindNewVertex(vertex, element, _onHinges);
        if (_onHinges.size() == count) return;
      }
      _entries.push_back({bar, {vertex, std::rint((at - from) / (to - from) * Whole)}});
    }
  }

  // Adds rows of spare vertices beside bars with many points, ever fewer away from the bar, to keep the triangles
  // round. Otherwise such a bar would become a fan of needles, and each surface that ends at one of its points would
  // cut most of them. Straightening removes the spare vertices again. There are none where another surface coincides:
  // its own triangles have the same effect, and both surfaces need the same ones.
  void AddSpareVertices() {
    constexpr std::size_t many = 24;
    const auto findCrowded = [&](const auto& isAsked) {
      return Select(3 * _band.element.size(), LongBlock, [&](int half) {
        const auto& corner = _band.element[half / 3].vertex;
        const Bar bar(corner[half % 3], corner[(half + 1) % 3]);
        return corner[2] >= 0 && _band.snapped[bar].size() >= many && isAsked(bar, half / 3);
      });
    };
    auto crowded = findCrowded([](Bar, int) { return true; });
    while (!crowded.empty()) {
      for (const int half : crowded)
        for (const GridPoint& place : GetSparePlaces(_band, _band.element[half / 3], half % 3))
          if (const int vertex = _band.AddVertex(place, GetGroup(half / 3)); !IsOnOthers(vertex, half / 3))
            _finder.FindNewVertex(vertex, half / 3, _inside);
      // A bar that gets many vertices from one triangle is crowded for the next one.
      const BarMap<int> filled = AddSpareVerticesBeside(crowded);
      crowded = findCrowded([&](Bar bar, int triangle) {
        const int* filler = filled.Find(bar);
        return filler && *filler != triangle;
      });
    }
  }
  // Adds spare vertices to the other bars of long triangles. The two triangles of a long wall may each have a crowded
  // bar, and share the third one: only one of them fills that. Returns the bars that got vertices, each with the
  // triangle that filled it.
  BarMap<int> AddSpareVerticesBeside(std::span<const int> crowded) {
    constexpr int unknown = 0, nobody = -1;
    BarMap<int> fillerOf, filled;  // `fillerOf` has half-edges, counted from 1
    std::vector<BarDivisions::Entry> added;
    for (const int half : crowded)
      for (BarDivisions::Entry& entry : GetSparePlacesBeside(_band, _band.element[half / 3], half % 3)) {
        int& filler = fillerOf[entry.bar];
        if (filler == unknown) filler = IsBetweenTwo(entry.bar, GetOperand(half / 3)) ? half + 1 : nobody;
        if (filler != half + 1) continue;
        entry.point.vertex = _band.AddVertex(GetPlace(entry.bar, entry.point.share), GetGroup(entry.bar));
        if (IsOnOthers(entry.point.vertex, half / 3)) continue;
        added.push_back(entry);
        filled[entry.bar] = half / 3;
      }
    if (added.empty()) return filled;
    _entries.insert(_entries.end(), added.begin(), added.end());
    SetSnapped(_band, _entries);
    return filled;
  }
  // Returns whether the band has two triangles of the operand at the bar. Otherwise one may be outside the band, and
  // the bar has to stay whole.
  bool IsBetweenTwo(Bar bar, int operand) {
    return std::ranges::count_if(GetElementsAtEnd(bar), [&](int element) {
             return GetOperand(element) == operand && HasBar(element, bar);
           }) > 1;
  }
  std::span<const int> GetElementsAt(int vertex) {
    if (!_elementsAt) _elementsAt.emplace(_band);
    return (*_elementsAt)[vertex];
  }
  // Returns the elements at the end where there are fewer. They include all that have the bar.
  std::span<const int> GetElementsAtEnd(Bar bar) {
    const auto one = GetElementsAt(bar.a), two = GetElementsAt(bar.b);
    return one.size() < two.size() ? one : two;
  }
  // Returns whether a vertex lies on elements of other groups. Elements that only pass through the triangle there don't
  // count: between thin walls, every vertex is near one.
  bool IsOnOthers(int vertex, int triangle) const {
    return _tree.Find(GetBoxAround(vertex), [&](int element) {
      return element != triangle &&
             (GetGroup(element) != GetGroup(triangle) || _operands[GetOperand(element)].mayMeetItself) &&
             !IsPassing(element, triangle) && _finder.IsNear(vertex, element);
    });
  }
  bool IsPassing(int element, int triangle) const {
    if (!IsTriangle(element)) return false;
    const Real3 one = GetNormal(element), two = GetNormal(triangle);
    const double product = Dot(one, two);
    return product * product < 0.75 * Dot(one, one) * Dot(two, two);
  }
  Real3 GetNormal(int triangle) const { return _band.GetNormal(_band.element[triangle].vertex); }

  // Returns a box that is large enough to find everything in the tree that is nearer than the tolerance.
  Box GetBoxAround(int vertex) const {
    Box box;
    for (int axis = 0; axis < 3; ++axis) {
      const double place = double(_band.place[vertex][axis]);
      box.Add(axis, place - 0.5 * _band.tolerance, place + 0.5 * _band.tolerance);
    }
    return box;
  }

  void FindNewVerticesInside() {
    const auto found = Collect<Near>(_passing.size(), ShortBlock, [&](int i, std::vector<Near>& list) {
      const int vertex = _firstNew + i;
      if (_band.mergedInto[vertex] != vertex) return;
      // Neighbours of the elements that made the vertex don't count. If it lies beside an edge of its surface, it is
      // near what starts at that edge, too.
      const auto isBeside = [&](int element) {
        return std::ranges::any_of(_passing[i].element, [&](int maker) {
          return _finder.AreNeighbours(_band.element[maker], _band.element[element]);
        });
      };
      _tree.Find(GetBoxAround(vertex), [&](int element) {
        if (!isBeside(element)) _finder.FindNewVertex(vertex, element, list);
        return false;
      });
    });
    _inside.insert(_inside.end(), found.begin(), found.end());
    for (const Near& near : _onHinges)
      if (_band.mergedInto[near.vertex] == near.vertex) _inside.push_back(near);
  }

  GridPoint GetPlace(Bar bar, double share) const {
    const Real3 offset = share / Whole * ToReal(_band.place[bar.b] - _band.place[bar.a]);
    GridPoint place = _band.place[bar.a];
    for (int axis = 0; axis < 3; ++axis) place[axis] += std::llrint(offset[axis]);
    return place;
  }

  void DivideBars(std::span<const Near> near) {
    const auto onBars = Collect<BarDivisions::Entry>(near.size(), LongBlock, [&](int i, auto& list) {
      if (const Near& found = near[i]; found.kind == Near::VertexOnBar)
        list.push_back({found.bar, {found.vertex, found.share}});
    });
    for (const BarDivisions::Entry& entry : onBars) _band.shared[entry.point.vertex] = 1;
    ZEOPolyReserveLargePages(_entries, _entries.size() + onBars.size());
    _entries.insert(_entries.end(), onBars.begin(), onBars.end());
    SortAlongBars(_entries);
    JoinNewVertices();
    for (auto& entry : _entries) entry.point.vertex = _band.Find(entry.point.vertex);
    SetSnapped(_band, _entries);
    DivideBarsAlongOthers();
  }

  // Divides bars of needles by points that only other bars have yet. If two points of a bar also lie on another one,
  // both bars run along each other there, and need the same points. Otherwise, the corners of a needle come to lie on
  // one line, and the exact cut divides what is left of it in random places.
  void DivideBarsAlongOthers() {
    RawVector<int> needles =
        Select(_band.element.size(), LongBlock, [&](int i) { return IsTriangle(i) && IsNeedle(i); });
    RemoveFilms(needles);
    if (needles.empty()) return;
    SetPlacesOnBars();
    // Calls `visit(bar, from, to)` for each piece of a side: between neighbouring points, or the ends.
    const auto visitPieces = [&](int side, auto&& visit) {
      const auto& corner = _band.element[needles[side / 3]].vertex;
      const Bar bar(corner[side % 3], corner[(side + 1) % 3]);
      BarDivisions::Point last{bar.a, 0};
      for (const BarDivisions::Point& point : _band.snapped[bar]) visit(bar, std::exchange(last, point), point);
      visit(bar, last, BarDivisions::Point{bar.b, Whole});
    };
    // Hundreds of needles may have the same piece, so each is only looked up once.
    const int nbSides = 3 * static_cast<int>(needles.size());
    auto pieces = Collect<Bar>(nbSides, ShortBlock, [&](int side, auto& list) {
      visitPieces(side, [&](Bar, const auto& from, const auto& to) { list.emplace_back(from.vertex, to.vertex); });
    });
    SortByKey(pieces, [](Bar piece) { return piece.GetKey(); });
    RemoveRepeats(pieces);
    BarDivisions between;  // by piece, without shares
    between.Set(Collect<BarDivisions::Entry>(pieces.size(), ShortBlock,
                                             [&](int i, auto& list) { AddPointsBetween(pieces[i], list); }));
    if (between.IsEmpty()) return;
    const auto added = Collect<BarDivisions::Entry>(nbSides, ShortBlock, [&](int side, auto& list) {
      visitPieces(side, [&](Bar bar, const auto& from, const auto& to) {
        // Shares are measured along this bar: in the order that the points have on another bar, the pieces might run
        // back and forth. Points beside the piece are left out for the same reason.
        const Real3 along = ToReal(_band.place[bar.b] - _band.place[bar.a]);
        for (const BarDivisions::Point& point : between[Bar(from.vertex, to.vertex)]) {
          const Real3 way = ToReal(_band.place[point.vertex] - _band.place[bar.a]);
          const double share = std::rint(Dot(way, along) / Dot(along, along) * Whole);
          if (share > from.share && share < to.share) list.push_back({bar, {point.vertex, share}});
        }
      });
    });
    _entries.insert(_entries.end(), added.begin(), added.end());
    SetSnapped(_band, _entries);
  }
  // Removes the needles of operands that consist of nothing else. Such films vanish, and more points on their bars
  // would only tear what lies beside them.
  void RemoveFilms(RawVector<int>& needles) const {
    if (needles.empty()) return;
    std::vector<int> nbOthers(_operands.size());  // by operand: triangles that are no needles
    for (int i = 0; i < std::ssize(_band.element); ++i) nbOthers[GetOperand(i)] += IsTriangle(i);
    for (const int needle : needles) --nbOthers[GetOperand(needle)];
    std::erase_if(needles, [&](int needle) { return nbOthers[GetOperand(needle)] == 0; });
  }
  // Returns whether all corners of a triangle may come to lie on one line.
  bool IsNeedle(int triangle) const {
    const auto& corner = _band.element[triangle].vertex;
    double longest = 0;
    for (int k = 0; k < 3; ++k)
      longest = std::max(longest, GetLength(ToReal(_band.place[corner[(k + 1) % 3]] - _band.place[corner[k]])));
    return GetLength(GetNormal(triangle)) <= Limits::FarthestMove * _band.tolerance * longest;
  }
  // Adds all points that bars through both ends of a piece have between these ends, without shares.
  void AddPointsBetween(Bar piece, std::vector<BarDivisions::Entry>& added) const {
    std::vector<int> found;
    const auto addPointsOf = [&](Bar bar, double start, double end) {
      const auto [low, high] = std::minmax(start, end);
      const auto points = _band.snapped[bar];
      auto point = std::ranges::upper_bound(points, low, {}, &BarDivisions::Point::share);
      for (; point != points.end() && point->share < high; ++point) found.push_back(point->vertex);
    };
    addPointsOf(piece, 0, Whole);
    const auto onStart = GetPlacesOnBars(piece.a), onEnd = GetPlacesOnBars(piece.b);
    auto next = onEnd.begin();  // both lists are sorted by bar
    for (const auto& [vertex, place] : onStart) {
      const auto& [bar, point] = _entries[place];
      while (next != onEnd.end() && _entries[next->second].bar < bar) ++next;
      if (next != onEnd.end() && _entries[next->second].bar == bar)
        addPointsOf(bar, point.share, _entries[next->second].point.share);
      if (bar.a == piece.b || bar.b == piece.b) addPointsOf(bar, point.share, bar.a == piece.b ? 0 : Whole);
    }
    for (const auto& [vertex, place] : onEnd) {
      const auto& [bar, point] = _entries[place];
      if (bar.a == piece.a || bar.b == piece.a) addPointsOf(bar, bar.a == piece.a ? 0 : Whole, point.share);
    }
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    for (const int vertex : found) added.push_back({piece, {vertex, 0}});
  }
  std::span<const std::pair<int, int>> GetPlacesOnBars(int vertex) const {
    return std::ranges::equal_range(_placesOnBars, vertex, {}, &std::pair<int, int>::first);
  }
  void SetPlacesOnBars() {
    const auto points = _band.snapped.GetAll();
    _placesOnBars = Tabulate(points.size(), LongBlock, [&](int i) { return std::pair(points[i].vertex, i); });
    SortPairs(_placesOnBars);
  }

  // Merges new vertices that are nearer than the tolerance along a bar, with each other or with an old one there. No
  // vertex moves farther than the tolerance, even in several merges. Otherwise a row of near vertices would carry a
  // corner away. The older vertex usually keeps its position. But where diagonals of two flat surfaces cross beside an
  // edge, the vertex on the edge has the right one, even if it is newer.
  void JoinNewVertices() {
    std::vector<double> moved(_band.place.size());  // by vertex: the longest move of all that were merged into it
    for (std::size_t i = 1; i < _entries.size(); ++i) {
      const auto &one = _entries[i - 1], &two = _entries[i];
      if (one.bar != two.bar) continue;
      const Real3 gap =
          (two.point.share - one.point.share) / Whole * ToReal(_band.place[one.bar.b] - _band.place[one.bar.a]);
      if (Dot(gap, gap) > _band.tolerance * _band.tolerance) continue;
      const auto [older, newer] = std::minmax({_band.Find(one.point.vertex), _band.Find(two.point.vertex)});
      if (newer < _firstNew || older == newer) continue;
      const Real3 step = ToReal(_band.place[newer] - _band.place[older]);
      const double length = std::sqrt(Dot(step, step));
      const bool isNewerRight =
          moved[older] == 0 && StaysInPlanes(older, one.bar, step) && !StaysInPlanes(newer, one.bar, step);
      const double farthest =
          isNewerRight ? std::max(moved[newer], length) : std::max(moved[older], moved[newer] + length);
      if (farthest > _band.tolerance) continue;
      if (isNewerRight) _band.place[older] = _band.place[newer];
      _band.mergedInto[newer] = older;
      moved[older] = farthest;
    }
  }
  // Returns whether a new vertex can move along one of its two bars without bending what is at the other one.
  bool StaysInPlanes(int vertex, Bar along, const Real3& move) {
    if (vertex < _firstNew || vertex - _firstNew >= std::ssize(_passing)) return false;
    const Passing& passing = _passing[vertex - _firstNew];
    if (passing.isOnOthers || passing.isApart) return false;
    const auto& [one, two] = passing.bar;
    const Bar other = one == along ? two : one;
    return std::ranges::all_of(GetElementsAtEnd(other),
                               [&](int element) { return !HasBar(element, other) || IsInPlane(element, move); });
  }
  bool IsTriangle(int element) const { return _band.element[element].GetNbCorners() == 3; }
  bool IsInPlane(int element, const Real3& move) const {
    return IsTriangle(element) &&
           std::fabs(Dot(GetUnit(GetNormal(element)), move)) <= Limits::SamePlace * _band.tolerance;
  }

  std::span<const Near> GetInside(int element) const {
    const auto first = std::lower_bound(_inside.begin(), _inside.end(), element,
                                        [](const Near& found, int number) { return found.element < number; });
    auto last = first;
    while (last != _inside.end() && last->element == element) ++last;
    return {first, last};
  }

  void DivideElements() {
    std::vector<unsigned char> divided(_band.element.size());
    for (const Near& found : _inside) {
      divided[found.element] = 1;
      _band.shared[found.vertex] = 1;
    }
    const RawVector<int> triangles = Select(divided.size(), 4 * ShortBlock, [&](int i) {
      return IsTriangle(i) && (divided[i] || IsSnapped(_band, _band.element[i]));
    });
    SetPlacesOnBars();
    const auto countPoints = [&](int element) {
      const auto [a, b, c] = _band.element[element].vertex;
      return _band.snapped[Bar(a, b)].size() + _band.snapped[Bar(b, c)].size() + _band.snapped[Bar(c, a)].size();
    };
    DividedElements pieces = DivideAll<SharePlane>(
        triangles, [&](int element, SharePlane& plane, Division& division) { Prepare(element, plane, division); },
        countPoints);
    pieces.ShareTriangles();
    ReplaceElements(_band, pieces);
    DivideWires(_band, _band.snapped);
  }

  void Prepare(int number, SharePlane& plane, Division& division) const {
    plane.Start(_band, _band.element[number], division);
    std::vector<int> known = division.vertex;
    std::sort(known.begin(), known.end());
    int last = -1;
    for (const Near& found : GetInside(number)) {
      if (found.vertex == last || std::binary_search(known.begin(), known.end(), found.vertex)) continue;
      last = found.vertex;
      division.vertex.push_back(found.vertex);
      plane.share.push_back({found.share, found.otherShare});
    }
    if (division.vertex.size() > 4 || !GetInside(number).empty()) AddOutlines(number, division);
  }

  // Keeps pieces of the partners' outlines as bars if both ends are vertices of the division. If a partner has two
  // common vertices but no such piece, it passes through from one to the other. That becomes a bar, too: where many
  // partners do so side by side, other triangles would lie across all of them. But if there are outlines, only these
  // are used. A surface that coincides here has only them, and both need the same triangles.
  //
  // Where two sides of a needle have the same vertex, they meet, so a bar without length divides the needle there. If
  // only triangles are left between these bars, the partners aren't searched: there may be many needles with many
  // points.
  void AddOutlines(int element, Division& division) const {
    std::vector<std::pair<int, int>> local;
    for (std::size_t i = 0; i < division.vertex.size(); ++i)
      local.emplace_back(division.vertex[i], static_cast<int>(i));
    std::sort(local.begin(), local.end());
    std::vector<std::pair<int, int>> single;  // without the vertices at which sides meet
    for (std::size_t i = 0, next = 0; i < local.size(); i = next) {
      for (next = i + 1; next < local.size() && local[next].first == local[i].first; ++next)
        division.bars.push_back({local[next - 1].second, local[next].second});
      if (next == i + 1) single.push_back(local[i]);
    }
    if (single.size() < 4) return;
    const std::size_t nbShort = division.bars.size();
    const auto find = [&](int vertex) {
      const auto place = std::lower_bound(local.begin(), local.end(), std::pair(vertex, 0));
      return place != local.end() && place->first == vertex ? place->second : -1;
    };
    std::vector<std::array<int, 2>> ways;
    std::optional<PlacesOnBars> places;  // found when needed
    auto pair = std::lower_bound(_partners.begin(), _partners.end(), std::pair(element, 0));
    for (; pair != _partners.end() && pair->first == element; ++pair) {
      const auto& corner = _band.element[pair->second].vertex;
      const std::size_t nbBars = division.bars.size();
      ZEOSmallVector<int, 3> common;  // three are enough to know that there are too many
      for (int k = 0; k < 3; ++k)
        if (corner[k] >= 0 && corner[(k + 1) % 3] >= 0)
          ForEachPiece(Bar(corner[k], corner[(k + 1) % 3]), single, places, [&](int one, int two) {
            const int from = find(one), to = find(two);
            if (from >= 0 && to >= 0) division.bars.push_back({from, to});
            for (const int place : {from, to})
              if (place >= 0 && common.size() < 3 && std::ranges::find(common, place) == common.end())
                common.push_back(place);
          });
      if (common.size() == 2 && division.bars.size() == nbBars)
        ways.push_back({std::min(common[0], common[1]), std::max(common[0], common[1])});
    }
    if (division.bars.size() == nbShort) division.bars.insert(division.bars.end(), ways.begin(), ways.end());
    std::sort(division.bars.begin(), division.bars.end());
    division.bars.erase(std::unique(division.bars.begin(), division.bars.end()), division.bars.end());
  }

  // Where the vertices of a divided element lie on bars. This avoids searching whole bars: thousands of elements may
  // lie beside a bar with thousands of points, and each has only few of these.
  struct PlacesOnBars {
    std::vector<int> place;    // ranks among all points that divide bars, sorted
    std::vector<int> crowded;  // vertices on many bars, which are looked up bar by bar
  };
  PlacesOnBars FindPlacesOnBars(std::span<const std::pair<int, int>> vertices) const {
    constexpr int Many = 8;
    PlacesOnBars places;
    for (const auto& [vertex, local] : vertices) {
      const auto all = GetPlacesOnBars(vertex);
      if (all.size() > Many)
        places.crowded.push_back(vertex);
      else
        for (const auto& entry : all) places.place.push_back(entry.second);
    }
    std::ranges::sort(places.place);
    return places;
  }

  // Calls `visit(from, to)` for the pieces of a bar. If there are many, only for those at its ends, and those that
  // begin or end at one of the vertices.
  template <class Visit>
  void ForEachPiece(Bar bar, std::span<const std::pair<int, int>> vertices, std::optional<PlacesOnBars>& places,
                    Visit&& visit) const {
    constexpr int Few = 32;
    const auto points = _band.snapped[bar];
    const int count = static_cast<int>(points.size());
    const auto visitFrom = [&](int i) {
      visit(i < 0 ? bar.a : points[i].vertex, i + 1 < count ? points[i + 1].vertex : bar.b);
    };
    const auto visitAround = [&](int i) { visitFrom(i - 1), visitFrom(i); };
    if (count < Few) {
      for (int i = -1; i < count; ++i) visitFrom(i);
      return;
    }
    visitFrom(-1);
    visitFrom(count - 1);
    if (!places) places = FindPlacesOnBars(vertices);
    const int first = static_cast<int>(points.data() - _band.snapped.GetAll().data());
    for (auto place = std::ranges::lower_bound(places->place, first);
         place != places->place.end() && *place < first + count; ++place)
      visitAround(*place - first);
    for (const int vertex : places->crowded) {
      const auto place = std::ranges::lower_bound(_placesOnBars, std::pair(vertex, first));
      if (place != _placesOnBars.end() && place->first == vertex && place->second < first + count)
        visitAround(place->second - first);
    }
  }

  // Returns new positions for the vertices that move onto a bar or a triangle near them, see `IsLower`.
  Targets GetTargets(std::span<const Near> near) {
    std::vector<const Near*> moves;
    for (const Near& found : near)
      if (found.vertex >= 0 && IsLower(found)) moves.push_back(&found);
    const auto getVertex = [](const Near* found) { return found->vertex; };
    SortByKey(moves, getVertex, [](const Near* one, const Near* two) {
      return std::tuple(one->vertex, one->kind, one->squareDistance, one->bar, one->element) <
             std::tuple(two->vertex, two->kind, two->squareDistance, two->bar, two->element);
    });
    Targets targets;
    for (std::size_t first = 0, last = 0; first < moves.size(); first = last) {
      while (last < moves.size() && moves[last]->vertex == moves[first]->vertex) ++last;
      targets.emplace_back(moves[first]->vertex, GetTarget(std::span(moves).subspan(first, last - first)));
    }
    return targets;
  }

  // Returns the new position of a vertex: on the nearest bar, otherwise on the nearest triangle. If the vertex lies in
  // a flat surface that contains the bar, and moving it would bend what ends there, it stays. The bar comes to the
  // vertex then.
  GridPoint GetTarget(std::span<const Near* const> moves) {
    for (const Near* move : moves)
      if (move->kind != Near::VertexOnBar || !StaysInSurface(*move)) return GetFoot(*move);
    return _band.place[moves.front()->vertex];
  }
  bool StaysInSurface(const Near& found) {
    const Real3 move = ToReal(GetFoot(found) - _band.place[found.vertex]);
    int nbTriangles = 0;
    for (const int element : GetElementsAtEnd(found.bar)) {
      if (!HasBar(element, found.bar)) continue;
      if (!IsInPlane(element, move)) return false;
      ++nbTriangles;
    }
    const auto isBent = [&](int element) { return IsTriangle(element) && !IsInPlane(element, move); };
    return nbTriangles > 1 && std::ranges::any_of(GetElementsAt(found.vertex), isBent);
  }

  // Returns whether the vertex moves onto the bar or triangle near it. It does if that is in a lower group or, in the
  // same group, has only lower vertices. It also moves onto a bar of its own group if that bends nothing.
  bool IsLower(const Near& found) {
    const int group = _band.group[found.vertex];
    if (found.kind == Near::VertexOnBar) {
      const int other = GetGroup(found.bar);
      return other < group || (other == group && (found.bar.b < found.vertex || StaysInPlanes(found)));
    }
    const Element& element = _band.element[found.element];
    const int other = GetGroup(found.element);
    return other < group ||
           (other == group && *std::max_element(element.vertex.begin(), element.vertex.end()) < found.vertex);
  }

  // Returns whether a vertex can move to a bar without bending anything, as one in a floor can move to a wall. The wall
  // would bend if its bar moved to the vertex.
  bool StaysInPlanes(const Near& found) {
    const Real3 move = ToReal(GetFoot(found) - _band.place[found.vertex]);
    return std::ranges::all_of(GetElementsAt(found.vertex), [&](int element) { return IsInPlane(element, move); });
  }

  GridPoint GetFoot(const Near& found) const {
    if (found.kind == Near::VertexOnBar) return GetPlace(found.bar, found.share);
    const auto& corner = _band.element[found.element].vertex;
    GridPoint place = _band.place[corner[0]];
    const Real3 offset = found.share / Whole * ToReal(_band.place[corner[1]] - place) +
                         found.otherShare / Whole * ToReal(_band.place[corner[2]] - place);
    for (int axis = 0; axis < 3; ++axis) place[axis] += std::llrint(offset[axis]);
    return place;
  }

  void MoveVertices(const Targets& targets) {
    std::vector<unsigned char> moved(_band.place.size());
    for (const auto& [vertex, place] : targets) {
      if (_band.place[vertex] == place) continue;
      _band.place[vertex] = place;
      _band.source[vertex] = -1;
      moved[vertex] = 1;
    }
    for (Element& element : _band.element)
      for (int vertex : element.vertex)
        if (vertex >= 0 && moved[vertex]) element.changed = true;
  }

  Band& _band;
  std::span<const Operand> _operands;
  NearFinder _finder;
  BoxTree _tree;
  int _firstNew = 0;
  // The elements and bars that made a new vertex.
  struct Passing {
    std::array<int, 2> element;
    std::array<Bar, 2> bar;
    bool isApart;             // the bars pass at a distance
    bool isOnOthers = false;  // lies on other bars, too
  };
  std::vector<Passing> _passing;
  std::vector<BarDivisions::Entry> _entries;
  std::vector<Near> _inside;                      // vertices inside triangles, sorted by triangle
  std::vector<Near> _onHinges;                    // new vertices on hinges, each inside a triangle
  RawVector<std::pair<int, int>> _partners;       // elements near each other, in both orders
  std::optional<ElementsAtVertices> _elementsAt;  // made on first use
  RawVector<std::pair<int, int>> _placesOnBars;   // vertex, and its rank among all points that divide bars
};

// Returns whether two sides of one operand lie on another operand. Bars of both sides may pass each other there. Only a
// second pass finds that, once the other operand has the bars of one side. Sides that lie only on each other don't
// count, as next to a line that many sheets share: a second pass would find nothing there but needles to divide.
bool HasThinPlaces(const Band& band, std::span<const Operand> operands) {
  const auto areSides = [&](const SourceTriangle& one, const SourceTriangle& two) {
    if (one.operand != two.operand) return false;
    const auto* corner = operands[one.operand].corner;
    return std::ranges::find_first_of(corner[one.triangle], corner[two.triangle]) == corner[one.triangle].end();
  };
  return std::ranges::any_of(band.element, [&](const Element& element) {
    const auto sources = band.sources[element.sources];
    return sources.front().operand != sources.back().operand &&
           std::ranges::adjacent_find(sources, areSides) != sources.end();
  });
}

}  // namespace

void Snap(Band& band, std::span<const Operand> operands) {
  JoinVertices(band, operands, band.tolerance);
  band.joined = band.mergedInto;
  for (int& vertex : band.joined) vertex = band.Find(vertex);
  MergeEqualElements(band, operands);
  DivideFans(band, operands);
  const auto snap = [&] {
    Snapper(band, operands).Run();
    JoinVertices(band, operands, 0);
    MergeEqualElements(band, operands);
  };
  snap();
  if (!HasThinPlaces(band, operands)) return;
  band.firstSnapped = std::exchange(band.snapped, {});
  band.beforeSecondPass = band.mergedInto;
  for (int& vertex : band.beforeSecondPass) vertex = band.Find(vertex);
  snap();
}

}  // namespace Arrangement
