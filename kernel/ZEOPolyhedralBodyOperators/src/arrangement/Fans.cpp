#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <numbers>

#include "DividedElements.h"

// The needles of a flat fan lie side by side, so whatever passes through one of them passes through many; a fan that
// lies on another one, even through nearly all. So fans that other operands meet are divided again, into triangles that
// grow with the distance from the rim. Straightening removes the vertices that this adds.
namespace Arrangement {

namespace {

constexpr int Many = 100;  // triangles; a fan has more

// A triangle of an operand's face, seen from one of its corners.
struct Wedge {
  int hub, group, cell;
  int from, to;  // its other corners, counter-clockwise
  int element;
  friend auto operator<=>(const Wedge&, const Wedge&) = default;
  bool IsBeside(const Wedge& other) const { return hub == other.hub && group == other.group && cell == other.cell; }
};

struct Fan {
  int hub, group;
  std::vector<int> elements, rim;  // counter-clockwise; the rim of a closed fan has each vertex once
  std::vector<int> spare;          // new vertices inside

  bool IsClosed() const { return rim.size() == elements.size(); }
};

// The geometry of a fan, seen along an axis.
class FanShape {
 public:
  FanShape(const Band& band, Fan newFan) : fan(std::move(newFan)), _band(band), _hub(ToReal(band.place[fan.hub])) {
    Normal sum{};
    for (const int i : fan.elements) {
      const auto [a, b, c] = band.element[i].vertex;
      const Normal normal = Cross(band.place[b] - band.place[a], band.place[c] - band.place[a]);
      for (int axis = 0; axis < 3; ++axis) sum[axis] += normal[axis];
    }
    on = Projection(sum);
    const Real3 normal{double(sum[0]), double(sum[1]), double(sum[2])};
    _normal = (1 / std::sqrt(Dot(normal, normal))) * normal;
    for (const int vertex : fan.rim) {
      const Real3 place = ToReal(band.place[vertex]);
      _middle = _middle + (1.0 / fan.rim.size()) * place;
      _angle.push_back(
          _angle.empty() ? 0 : _angle.back() + GetAngle(ToReal(band.place[fan.rim[_angle.size() - 1]]), place));
    }
    for (std::size_t i = 1; i < fan.rim.size(); ++i)
      _thickness += GetThickness(fan.rim[i - 1], fan.rim[i]) / static_cast<double>(fan.rim.size() - 1);
  }

  // Returns whether the fan is flat, and surrounds its hub no more than once.
  bool IsSound() const {
    constexpr double once = 2 * std::numbers::pi + 1e-6;
    return _angle.back() < once &&
           std::ranges::all_of(
               fan.rim, [&](int vertex) { return std::fabs(GetHeight(ToReal(_band.place[vertex]))) < Limits::Flat; }) &&
           std::ranges::all_of(fan.elements, [&](int i) {
             const auto [a, b, c] = _band.element[i].vertex;
             return Turn(on, _band.place[a], _band.place[b], _band.place[c]) > 0;
           });
  }

  // Returns whether an element meets the fan. An element that begins at the hub runs along the needles, or lies on
  // them. For others, this finds where they pass through the plane, and tests the places that are nearest to the middle
  // there. So it may miss some.
  bool IsMetBy(const Element& element) const {
    if (std::ranges::count(element.vertex, fan.hub) > 0) return IsOverlaidBy(element);
    const int count = element.GetNbCorners();
    std::vector<Real3> passing;
    for (int k = 0; k < count; ++k) {
      const Real3 one = ToReal(_band.place[element.vertex[k]]),
                  two = ToReal(_band.place[element.vertex[(k + 1) % count]]);
      const double height = GetHeight(one), other = GetHeight(two);
      if (std::fabs(height) <= _band.tolerance) passing.push_back(one);
      if (height * other < 0) passing.push_back(one + height / (height - other) * (two - one));
    }
    for (const Real3& one : passing)
      for (const Real3& two : passing)
        if (Contains(one + GetShareNearest(one, two) * (two - one))) return true;
    return passing.size() == 3 && IsAround(passing);
  }

  Fan fan;
  Projection on;

 private:
  // Returns whether an element with the same hub lies on the needles, and the needles of both fans are so thin that
  // many run within the tolerance of each other. Otherwise needles from one corner hardly cross, and dividing them
  // costs more than it saves.
  bool IsOverlaidBy(const Element& element) const {
    if (element.GetNbCorners() < 3 || fan.IsClosed()) return false;
    const auto hub = std::ranges::find(element.vertex, fan.hub) - element.vertex.begin();
    if (_thickness + GetThickness(element.vertex[(hub + 1) % 3], element.vertex[(hub + 2) % 3]) >
        Limits::ThinNeedles * _band.tolerance)
      return false;
    Real3 middle{};
    for (const int vertex : element.vertex) {
      const Real3 place = ToReal(_band.place[vertex]);
      if (std::fabs(GetHeight(place)) > _band.tolerance) return false;
      middle = middle + (1.0 / 3) * place;
    }
    return Contains(middle);
  }
  double GetHeight(const Real3& place) const { return Dot(_normal, place - _hub); }
  // Returns the angle seen from the hub, counter-clockwise.
  double GetAngle(const Real3& from, const Real3& to) const {
    const Real3 one = from - _hub, two = to - _hub;
    return std::atan2(one[on.u] * two[on.v] - one[on.v] * two[on.u], one[on.u] * two[on.u] + one[on.v] * two[on.v]);
  }
  // Returns the angle of a needle at the hub times the length of its bar on the rim. If the rim is a circle through the
  // hub, this is the same for all needles: the thickness of the thinnest one.
  double GetThickness(int from, int to) const {
    const Real3 one = ToReal(_band.place[from]), two = ToReal(_band.place[to]), rimBar = two - one;
    return std::fabs(GetAngle(one, two)) * std::sqrt(Dot(rimBar, rimBar));
  }
  double GetTurn(const Real3& a, const Real3& b, const Real3& c) const {
    return (b[on.u] - a[on.u]) * (c[on.v] - a[on.v]) - (b[on.v] - a[on.v]) * (c[on.u] - a[on.u]);
  }
  double GetShareNearest(const Real3& from, const Real3& to) const {
    const Real3 along = to - from;
    const double square = Dot(along, along);
    return square > 0 ? std::clamp(Dot(_middle - from, along) / square, 0.0, 1.0) : 0;
  }
  bool Contains(const Real3& place) const {
    double angle = GetAngle(ToReal(_band.place[fan.rim[0]]), place);
    if (angle < 0) angle += 2 * std::numbers::pi;
    const std::size_t next = std::ranges::upper_bound(_angle, angle) - _angle.begin();
    if (next == _angle.size() && !fan.IsClosed()) return false;
    const auto getRim = [&](std::size_t i) { return ToReal(_band.place[fan.rim[i % fan.rim.size()]]); };
    const Real3 from = getRim(next - 1), to = getRim(next);
    return GetTurn(from, to, place) > _band.tolerance * std::hypot(to[on.u] - from[on.u], to[on.v] - from[on.v]);
  }
  bool IsAround(const std::vector<Real3>& corner) const {
    const double one = GetTurn(corner[0], corner[1], _middle), two = GetTurn(corner[1], corner[2], _middle),
                 three = GetTurn(corner[2], corner[0], _middle);
    return Contains(_middle) && one * two > 0 && two * three > 0;
  }

  const Band& _band;
  Real3 _hub, _normal, _middle{};
  std::vector<double> _angle;  // by vertex of the rim, from the first one on
  double _thickness = 0;       // of the needles, on average
};

std::vector<int> CountElements(const Band& band) {
  std::vector<int> count(band.place.size());
  for (const Element& element : band.element)
    for (const int vertex : element.vertex)
      if (vertex >= 0) ++count[vertex];
  return count;
}

// Returns the wedges of operands that don't meet themselves, sorted. Only corners with many triangles count.
RawVector<Wedge> FindWedges(const Band& band, std::span<const Operand> operands, const std::vector<int>& count) {
  auto wedges = Collect<Wedge>(band.element.size(), LongBlock, [&](int i, std::vector<Wedge>& list) {
    const Element& element = band.element[i];
    const auto sources = band.sources[element.sources];
    const Operand& operand = operands[sources[0].operand];
    if (element.GetNbCorners() < 3 || sources.size() > 1 || operand.mayMeetItself || operand.isCutByItself) return;
    const auto& v = element.vertex;
    for (int k = 0; k < 3; ++k)
      if (count[v[k]] > Many)
        list.push_back({v[k], band.GetGroup(sources[0], operands), operand.GetCell(sources[0].triangle), v[(k + 1) % 3],
                        v[(k + 2) % 3], i});
  });
  SortByKey(wedges, [](const Wedge& wedge) { return wedge.hub; });
  return wedges;
}

// Returns the bars of the operands' edges that end at corners with many triangles.
BarMap<bool> FindEdgeBarsAtHubs(const Band& band, std::span<const Operand> operands, const std::vector<int>& count) {
  int first = 0;  // number of the operand's first vertex among all vertices
  for (const Operand& operand : operands) first += operand.nbVertices;
  RawVector<int> vertexOf = Repeat(first, -1);
  for (std::size_t i = 0; i < band.source.size(); ++i)
    if (band.source[i] >= 0) vertexOf[band.source[i]] = band.Find(static_cast<int>(i));
  BarMap<bool> bars;
  first = 0;
  for (const Operand& operand : operands) {
    for (const std::span<const int> edge : operand.edge)
      for (std::size_t i = 1; i < edge.size(); ++i) {
        const Bar bar(vertexOf[first + edge[i - 1]], vertexOf[first + edge[i]]);
        if (bar.a >= 0 && (count[bar.a] > Many || count[bar.b] > Many)) bars[bar] = true;
      }
    first += operand.nbVertices;
  }
  return bars;
}

class FanFinder {
 public:
  FanFinder(const Band& band, std::span<const Operand> operands) : _band(band), _isTaken(band.element.size()) {
    const std::vector<int> count = CountElements(band);
    if (std::ranges::none_of(count, [](int nbElements) { return nbElements > Many; })) return;
    _wedges = FindWedges(band, operands, count);
    _edgeBar = FindEdgeBarsAtHubs(band, operands, count);
  }

  std::vector<FanShape> Run() {
    const RawVector<int> run = FindRuns(_wedges, [](const Wedge& one, const Wedge& two) { return one.IsBeside(two); });
    for (std::size_t i = 1; i < run.size(); ++i)
      if (run[i] - run[i - 1] > Many) AddFans(std::span(_wedges).subspan(run[i - 1], run[i] - run[i - 1]));
    return std::move(_fans);
  }

 private:
  // Fans end at edges. Fans with ends are found first; what is left surrounds its hub.
  void AddFans(std::span<const Wedge> wedges) {
    const auto findNext = [&](const Wedge& wedge) {
      if (_edgeBar.Find(Bar(wedge.hub, wedge.to))) return -1;
      const auto next = std::ranges::lower_bound(wedges, wedge.to, {}, &Wedge::from);
      return next != wedges.end() && next->from == wedge.to ? static_cast<int>(next - wedges.begin()) : -1;
    };
    std::vector<int> nextOf;
    std::vector<unsigned char> hasLast(wedges.size()), isDone(wedges.size());
    for (const Wedge& wedge : wedges) {
      nextOf.push_back(findNext(wedge));
      if (nextOf.back() >= 0) hasLast[nextOf.back()] = 1;
    }
    for (const bool isOpen : {true, false})
      for (int i = 0; i < std::ssize(wedges); ++i) {
        if (isDone[i] || (isOpen && hasLast[i])) continue;
        Fan fan{wedges[i].hub, wedges[i].group, {}, {}, {}};
        int next = i;
        for (; next >= 0 && !isDone[next]; next = nextOf[next]) {
          isDone[next] = 1;
          fan.elements.push_back(wedges[next].element);
          fan.rim.push_back(wedges[next].from);
          if (isOpen && nextOf[next] < 0) fan.rim.push_back(wedges[next].to);
        }
        AddFan(std::move(fan));
      }
  }

  void AddFan(Fan fan) {
    if (fan.elements.size() <= Many || std::ranges::any_of(fan.elements, [&](int i) { return _isTaken[i]; })) return;
    FanShape shape(_band, std::move(fan));
    if (!shape.IsSound()) return;
    for (const int i : shape.fan.elements) _isTaken[i] = 1;
    _fans.push_back(std::move(shape));
  }

  const Band& _band;
  RawVector<Wedge> _wedges;
  BarMap<bool> _edgeBar;
  std::vector<unsigned char> _isTaken;  // by element: it belongs to a fan
  std::vector<FanShape> _fans;
};

// Returns the fans that elements of other groups meet.
std::vector<FanShape> FindFans(const Band& band, std::span<const Operand> operands) {
  std::vector<FanShape> all = FanFinder(band, operands).Run(), met;
  BoxTree tree;
  tree.Build(all.size(), [&](int k) {
    BoxTree::Item item;
    for (const int i : all[k].fan.elements) item.box.Add(band.GetBox(band.element[i], band.tolerance));
    return item;
  });
  std::vector<unsigned char> isMet(all.size());
  ForEach(all.empty() ? 0 : band.element.size(), ShortBlock, [&](int i) {
    const Element& element = band.element[i];
    tree.Find(band.GetBox(element, 0), [&](int k) {
      const std::atomic_ref isKnown(isMet[k]);
      if (!isKnown.load(std::memory_order_relaxed) && band.GetGroup(element, operands) != all[k].fan.group &&
          all[k].IsMetBy(element))
        isKnown.store(1, std::memory_order_relaxed);
      return false;
    });
  });
  for (std::size_t k = 0; k < all.size(); ++k)
    if (isMet[k]) met.push_back(std::move(all[k]));
  return met;
}

// ---- Dividing ----

// Adds vertices above every fourth vertex of the rim, every sixteenth and so on. Each is about as far from the rim as
// from the next one in its row.
void AddSpareVertices(Band& band, Fan& fan) {
  const int count = static_cast<int>(fan.rim.size()) - (fan.IsClosed() ? 0 : 1);
  for (int stride = 4; 2 * stride < count; stride *= 4)
    for (int i = stride; i < count; i += stride) {
      const Real3 start = ToReal(band.place[fan.rim[i]]), toHub = ToReal(band.place[fan.hub]) - start,
                  toLast = ToReal(band.place[fan.rim[i - stride]]) - start;
      // An odd ratio keeps the vertices off the faces of regular bodies.
      const double depth = 0.8293 * std::sqrt(Dot(toLast, toLast)), length = std::sqrt(Dot(toHub, toHub));
      if (depth < Limits::SpareHeight * band.tolerance || depth > 0.5 * length) continue;
      const Real3 place = start + depth / length * toHub;
      fan.spare.push_back(
          band.AddVertex({std::llrint(place[0]), std::llrint(place[1]), std::llrint(place[2])}, fan.group));
    }
}

// The plane of a fan, seen along an axis.
struct FanPlane {
  Projection on;
  std::vector<GridPoint> place;

  int Turn(int a, int b, int c) const { return Arrangement::Turn(on, place[a], place[b], place[c]); }
  std::array<double, 2> GetPlace(int p) const { return {double(place[p][on.u]), double(place[p][on.v])}; }
  bool IsInCircle(int a, int b, int c, int d) const {
    return IsClearlyInCircle(GetPlace(a), GetPlace(b), GetPlace(c), GetPlace(d));
  }

  // Makes the first three positions a triangle around all others.
  void Surround() {
    GridPoint low = place[3], high = low;
    for (const GridPoint& point : std::span(place).subspan(3))
      for (int axis = 0; axis < 3; ++axis) {
        low[axis] = std::min(low[axis], point[axis]);
        high[axis] = std::max(high[axis], point[axis]);
      }
    const std::int64_t size = std::max(high[on.u] - low[on.u], high[on.v] - low[on.v]) + 1;
    for (int k = 0; k < 3; ++k) place[k] = low;
    place[0][on.u] -= 2 * size, place[0][on.v] -= size;
    place[1][on.u] += 4 * size, place[1][on.v] -= size;
    place[2][on.v] += 4 * size;
  }
};

void Prepare(const Band& band, const FanShape& shape, FanPlane& plane, Division& division) {
  const Fan& fan = shape.fan;
  division.vertex = {-1, -1, -1};  // the triangle around the fan
  division.vertex.insert(division.vertex.end(), fan.rim.begin(), fan.rim.end());
  division.vertex.push_back(fan.hub);
  const int hub = static_cast<int>(division.vertex.size()) - 1;
  for (int i = 4; i < hub; ++i) division.bars.push_back({i - 1, i});
  if (fan.IsClosed())
    division.bars.push_back({hub - 1, 3});
  else
    division.bars.insert(division.bars.end(), {{hub - 1, hub}, {hub, 3}});
  division.vertex.insert(division.vertex.end(), fan.spare.begin(), fan.spare.end());
  plane.on = shape.on;
  plane.place.resize(division.vertex.size());
  for (std::size_t i = 3; i < plane.place.size(); ++i) plane.place[i] = band.place[division.vertex[i]];
  plane.Surround();
}

// Replaces the needles of a fan by the triangles that were made inside it. Each takes the place of a needle at one of
// its corners, since faces look for their normals there. A fan that got a new vertex on its outline stays as it is.
class NeedleReplacer {
 public:
  explicit NeedleReplacer(const Band& band) : _needleAt(band.GetNbVertices(), None) {}

  void Run(std::span<const FanShape> fans, DividedElements& pieces) {
    for (const DividedElements::Area& area : std::exchange(pieces.area, {})) {
      const Fan& fan = fans[area.element].fan;
      const std::span triangles(pieces.triangle.data() + area.begin, pieces.triangle.data() + area.end);
      const std::size_t nbBars = fan.rim.size() + (fan.IsClosed() ? 0 : 1);
      const bool isOutside =
          std::ranges::any_of(triangles, [](const auto& vertex) { return std::ranges::min(vertex) < 0; });
      if (isOutside || static_cast<std::size_t>(area.endOutline - area.beginOutline) != nbBars) continue;
      for (int i = 0; i < std::ssize(fan.elements); ++i) _needleAt[fan.rim[i]] = i;
      std::ranges::stable_sort(triangles, {}, [this](const auto& vertex) { return GetNeedle(vertex); });
      int next = area.begin;
      for (int i = 0; i < std::ssize(fan.elements); ++i) {
        const int begin = next;
        while (next < area.end && (GetNeedle(pieces.triangle[next]) == i || i + 1 == std::ssize(fan.elements))) ++next;
        pieces.area.push_back({fan.elements[i], begin, next, 0, 0, 0});
      }
      for (const int vertex : fan.rim) _needleAt[vertex] = None;
    }
  }

 private:
  static constexpr int None = std::numeric_limits<int>::max();

  int GetNeedle(const std::array<int, 3>& vertex) const {
    return std::min({_needleAt[vertex[0]], _needleAt[vertex[1]], _needleAt[vertex[2]]});
  }

  std::vector<int> _needleAt;  // by vertex of a rim: the needle that begins there
};

}  // namespace

void DivideFans(Band& band, std::span<const Operand> operands) {
  std::vector<FanShape> fans = FindFans(band, operands);
  if (fans.empty()) return;
  for (FanShape& shape : fans) AddSpareVertices(band, shape.fan);
  DividedElements pieces = DivideAll<FanPlane>(
      CountUpTo(fans.size()),
      [&](int number, FanPlane& plane, Division& division) { Prepare(band, fans[number], plane, division); });
  NeedleReplacer(band).Run(fans, pieces);
  ReplaceElements(band, pieces);
}

}  // namespace Arrangement
