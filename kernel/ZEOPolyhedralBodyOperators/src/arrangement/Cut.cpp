#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

#include "BoxTree.h"
#include "DividedElements.h"
#include "Hinges.h"
#include "Quadrangles.h"
#include "SamePlaces.h"
#include "ZEOMathStream/ZEOBarOfRun.h"

// The exact cut. Points are defined by what meets in them, so that all neighbours find the same ones. Positions are
// rounded once, and only to be read.
namespace Arrangement {

namespace {

// A line on which points can lie: a bar, or the line in which two triangles cut each other.
struct Line {
  int cut = -1;  // number of the cut, -1 for a bar
  Bar bar{};

  friend auto operator<=>(const Line&, const Line&) = default;
  std::uint64_t GetKey() const { return cut < 0 ? bar.a : MakeKey(1, cut); }
};

// The part of a line that divides an element.
struct Segment {
  int element;
  Line line;
  int partner;  // the other triangle of the cut
  int from, to;
};

struct PointOnLine {
  Line line;
  int point;
  friend auto operator<=>(const PointOnLine&, const PointOnLine&) = default;
  std::uint64_t GetKey() const { return line.GetKey(); }
};
struct PointInElement {
  int element, point;
  friend auto operator<=>(const PointInElement&, const PointInElement&) = default;
  std::uint64_t GetKey() const { return element; }
};

template <class T>
void SortOnce(RawVector<T>& list) {
  SortByKey(list, [](const T& entry) { return entry.GetKey(); });
  RemoveRepeats(list);
}

class CutMaker {
 public:
  CutMaker(Band& band, std::span<const Operand> operands) : _band(band), _operands(operands), _samePlaces(band) {}

  void Run() {
    _band.beforeCut = _band.mergedInto;
    for (int& vertex : _band.beforeCut) vertex = _band.Find(vertex);
    SetPlanes();
    const RawVector<FoundLine> lines = FindLines();
    if (lines.empty() && _flat.empty()) return;
    EnterLines(lines, NamePoints(lines));
    JoinEnds();
    const auto getElement = [](const Segment& segment) { return segment.element; };
    SortByKey(_segments, getElement, [](const Segment& one, const Segment& two) {
      return std::tuple(one.element, one.line, one.from, one.to) < std::tuple(two.element, two.line, two.from, two.to);
    });
    FindFirstSegments();
    CrossSegments();
    _samePlaces.Join();
    SortPointsOnLines();
    DivideElements();
  }

 private:
  struct ElementPlane {
    const Band* band;
    Projection on;
    std::vector<int> vertex;                   // by local point
    std::vector<std::array<double, 2>> place;  // by local point, rounded
    std::vector<unsigned char> sides;          // bit k: lies on bar k of the element
    // Work lists of Prepare, which keep their memory from one element to the next.
    std::vector<int> chain, more;
    std::vector<std::pair<int, int>> local;  // vertex and local point

    int Turn(int a, int b, int c) const {
      if (sides[a] & sides[b] & sides[c]) return 0;
      const int turn = Band::GetClearTurn(place[a], place[b], place[c]);
      return turn != 0 ? turn : band->GetTurn(on, vertex[a], vertex[b], vertex[c]);
    }
    const std::array<double, 2>& GetPlace(int p) const { return place[p]; }
    bool IsInCircle(int a, int b, int c, int d) const {
      return IsClearlyInCircle(GetPlace(a), GetPlace(b), GetPlace(c), GetPlace(d));
    }
  };

  // Gives each triangle a plane, and removes triangles without area. Their longest bar is divided later at the corner
  // that lies on it, which closes the gap.
  void SetPlanes() {
    RawVector<Element>& element = _band.element;
    const RawVector<int> flat = Select(element.size(), 4 * ShortBlock, [&](int i) {
      return element[i].GetNbCorners() == 3 && IsFlat(element[i].vertex);
    });
    for (int i : flat) _flat.push_back(element[i].vertex);
    RemoveIf(element, [&](int i) { return std::ranges::binary_search(flat, i); });
    _band.plane = Tabulate(element.size(), LongBlock, [&](int i) {
      element[i].plane = i;
      return element[i].vertex;
    });
  }

  bool IsFlat(const std::array<int, 3>& corner) const {
    const GridPoint &a = _band.place[corner[0]], &b = _band.place[corner[1]], &c = _band.place[corner[2]];
    const Real3 normal = Cross(ToReal(b - a), ToReal(c - a));
    if (std::fabs(normal[0]) + std::fabs(normal[1]) + std::fabs(normal[2]) > 0x1p30) return false;
    return Cross(b - a, c - a) == Normal{};
  }

  RawVector<FoundLine> FindLines() const {
    const std::vector<AtHinge> atHinges = FindElementsAtHinges();
    std::vector<int> hingeGroupOf(atHinges.empty() ? 0 : _band.element.size(), -1);
    for (int k = 0; k < std::ssize(atHinges); ++k)
      for (const int i : atHinges[k].element) hingeGroupOf[i] = k;
    const BoxTree tree = _band.MakeTree(0, [&](const Element& element) {
      constexpr int firstOfHinges = 1 << 30;  // behind all other groups
      const int hingeGroup = atHinges.empty() ? -1 : hingeGroupOf[&element - _band.element.data()];
      if (hingeGroup >= 0) return firstOfHinges + hingeGroup;
      return element.changed ? BoxTree::Everyone : GetGroup(element);
    });
    auto lines = tree.Collect<FoundLine>([&](int i, int j, std::vector<FoundLine>& list) {
      if (atHinges.empty() || MayMeet(i, j)) FindLines(i, j, list);
    });
    for (const auto& [element, directions] : atHinges) {
      const auto found = directions.Collect<FoundLine>([&](int i, int j, std::vector<FoundLine>& list) {
        if (MayMeet(element[i], element[j])) FindLines(element[i], element[j], list);
      });
      lines.insert(lines.end(), found.begin(), found.end());
    }
    return lines;
  }

  void FindLines(int i, int j, std::vector<FoundLine>& list) const {
    const Element &one = _band.element[i], &two = _band.element[j];
    const auto isCommon = [&](int vertex) { return vertex >= 0 && std::ranges::count(two.vertex, vertex) > 0; };
    const auto nbCommon = std::ranges::count_if(one.vertex, isCommon);
    if (nbCommon == 0 ? _band.AreApart(one, two, 0) : nbCommon == 1 && _band.DoOnlyShareVertex(one, two)) return;
    const CommonPart common = FindCommonPart(_band.place, one.vertex, two.vertex, {i, j});
    if (common.kind == CommonPart::Crossing) list.push_back({{i, j}, -1, -1, common.crossing});
    if (common.kind != CommonPart::Coplanar) return;
    for (int e = 0; e < 2; ++e)
      for (int k = 0; k < 3; ++k)
        if (common.bar[e][k].nbPoints > 0) list.push_back({{i, j}, e, k, common.bar[e][k]});
  }

  int GetGroup(const Element& element) const {
    return _operands[_band.sources[element.sources][0].operand].isCutByItself ? BoxTree::Everyone
                                                                              : _band.GetGroup(element, _operands);
  }
  bool MayMeet(int i, int j) const {
    const Element &one = _band.element[i], &two = _band.element[j];
    const int group = GetGroup(one);
    return one.changed || two.changed || group == BoxTree::Everyone || group != GetGroup(two);
  }

  // The elements of one group around a hinge. Unchanged elements don't meet. Changed ones still only touch if they
  // stand in different directions. If this counted, each bar there would be divided by the ends of all others.
  struct AtHinge {
    std::vector<int> element;
    BoxTree directions;
  };
  std::vector<AtHinge> FindElementsAtHinges() const {
    if (std::ranges::none_of(_band.element, &Element::changed)) return {};
    const std::vector<Hinge> hinges = Hinge::Find(_band);
    if (hinges.empty()) return {};
    const auto vertices = Tabulate(_band.element.size(), LongBlock, [&](int i) { return _band.element[i].vertex; });
    const RawVector<int> hingeOf = Hinge::FindHingeOf(hinges, vertices);
    std::map<std::pair<int, int>, AtHinge> atHinges;  // by hinge and group
    for (int i = 0; i < std::ssize(hingeOf); ++i)
      if (const int group = GetGroup(_band.element[i]); hingeOf[i] >= 0 && group != BoxTree::Everyone)
        atHinges[{hingeOf[i], group}].element.push_back(i);
    std::vector<AtHinge> list;
    for (auto& [key, group] : atHinges) {
      group.directions.Build(group.element.size(), [&, &hinge = hinges[key.first], &element = group.element](int i) {
        Checks::WideOutline outline;
        const Checks::Corners corners = _band.GetCorners(_band.element[element[i]]);
        for (int k = 0; k < corners.count; ++k) outline.Add(corners.at[k]);
        return BoxTree::Item{hinge.GetBox(outline, 0)};
      });
      list.push_back(std::move(group));
    }
    return list;
  }

  // ---- Points ----

  // Numbers the points that are no vertices, after the vertices. Returns the numbers by end of a line. Ends on the
  // diagonals of quadrangles get none.
  RawVector<int> NamePoints(std::span<const FoundLine> lines) {
    RawVector<int> numbers(2 * lines.size());
    auto ends = Collect<LineEnd>(lines.size(), LongBlock / 4, [&](int k, std::vector<LineEnd>& list) {
      for (int i = 0; i < lines[k].line.nbPoints; ++i)
        if (const PointName& name = lines[k].line.point[i].name; name.kind == PointName::Vertex)
          numbers[2 * k + i] = name.number[0];
        else
          list.push_back({name, 2 * k + i});
    });
    SortByKey(
        ends, [](const LineEnd& end) { return end.name.GetKey(); },
        [](const LineEnd& a, const LineEnd& b) { return std::tie(a.name, a.number) < std::tie(b.name, b.number); });
    _quadrangles.Find(_band, _operands, lines, ends, _flat);
    RemoveIf(ends, [&](int i) { return _quadrangles.GetNext(ends[i].number) >= 0; });
    const RawVector<int> run = FindRuns(ends, [](const LineEnd& a, const LineEnd& b) { return a.name == b.name; });
    _band.name = Tabulate(run.size() - 1, ShortBlock, [&](int point) {
      for (int i = run[point]; i < run[point + 1]; ++i)
        numbers[ends[i].number] = static_cast<int>(_band.place.size()) + point;
      return ends[run[point]].name;
    });
    SetPlacesOfNewPoints();
    return numbers;
  }

  void SetPlacesOfNewPoints() {
    const std::size_t known = _band.fine.size(), count = _band.name.size();
    _band.fine.resize(count);
    ForEach(count - known, ShortBlock,
            [&](int i) { _band.fine[known + i] = _band.MakeExactPlace(_band.name[known + i]).Round(); });
    for (std::size_t i = known; i < count; ++i) _band.mergedInto.push_back(static_cast<int>(_band.place.size() + i));
    _band.shared.resize(_band.mergedInto.size(), 1);
  }

  // ---- Lines ----

  // Enters the segments and points of the lines. `numbers` are those of the lines' ends.
  void EnterLines(std::span<const FoundLine> lines, std::span<const int> numbers) {
    _segments.reserve(2 * lines.size());
    _onLines.reserve(6 * lines.size());
    for (int k = 0; k < std::ssize(lines); ++k) {
      const FoundLine& found = lines[k];
      for (int i = 0; i < found.line.nbPoints; ++i)
        if (_quadrangles.GetNext(2 * k + i) < 0) EnterEnd(found, found.line.point[i], numbers[2 * k + i]);
      if (found.line.nbPoints < 2) continue;
      if (found.bar < 0) {
        for (const int end : {2 * k, 2 * k + 1}) EnterCut(found, end, numbers);
      } else {
        const int owner = found.element[found.owner], other = found.element[1 - found.owner];
        _segments.push_back(
            {_quadrangles.GetFirst(other), {-1, GetBar(owner, found.bar)}, -1, numbers[2 * k], numbers[2 * k + 1]});
      }
    }
  }

  void EnterEnd(const FoundLine& found, const CommonPoint& point, int number) {
    _band.shared[number] = 1;
    for (int e = 0; e < 2; ++e) {
      if (point.where[e] == CommonPoint::Inside) {
        if (found.line.nbPoints == 1) _inside.push_back({_quadrangles.GetFirst(found.element[e]), number});
      } else if (point.where[e] >= CommonPoint::OnBar) {
        _onLines.push_back({{-1, GetBar(found.element[e], point.where[e] - CommonPoint::OnBar)}, number});
      }
    }
  }

  // Enters the whole cut that begins with an end of a line, and continues over the diagonals of quadrangles. Enters it
  // only once, from its lower end.
  void EnterCut(const FoundLine& found, int begin, std::span<const int> numbers) {
    if (_quadrangles.GetNext(begin) >= 0) return;
    int end = begin ^ 1;
    while (_quadrangles.GetNext(end) >= 0) end = _quadrangles.GetNext(end) ^ 1;
    if (end < begin) return;
    const Line line{_nbCuts++, {}};
    const int one = _quadrangles.GetFirst(found.element[0]), two = _quadrangles.GetFirst(found.element[1]);
    _segments.push_back({one, line, two, numbers[begin], numbers[end]});
    _segments.push_back({two, line, one, numbers[begin], numbers[end]});
    _onLines.push_back({line, numbers[begin]});
    _onLines.push_back({line, numbers[end]});
  }

  Bar GetBar(int element, int k) const {
    const auto& corner = _band.element[element].vertex;
    return Bar(corner[k], corner[(k + 1) % 3]);
  }

  void FindFirstSegments() {
    _firstSegment.assign(_band.element.size() + 1, 0);
    for (const Segment& segment : _segments) ++_firstSegment[segment.element + 1];
    std::partial_sum(_firstSegment.begin(), _firstSegment.end(), _firstSegment.begin());
  }
  std::span<const Segment> GetSegments(int element) const {
    return std::span(_segments).subspan(_firstSegment[element], _firstSegment[element + 1] - _firstSegment[element]);
  }

  // ---- Crossings inside elements ----

  struct Crossing {
    PointOnLine one, two;  // lines that get a point; if `point` is -1, both get a new one, see `name`
    PointName name;
  };

  // Where segments cross inside an element, both get a point. Where one ends on the other, the other one gets that end.
  void CrossSegments() {
    const std::vector<int> blocks = BalanceBlocks(_band.element.size(), ShortBlock / 4,
                                                  [&](int element) { return double(GetSegments(element).size()); });
    const auto crossings = CollectBlocks<Crossing>(blocks, [&](int begin, int end, std::vector<Crossing>& list) {
      for (int i = begin; i < end; ++i)
        if (_firstSegment[i + 1] > _firstSegment[i] + 1) CrossSegments(_firstSegment[i], _firstSegment[i + 1], list);
    });
    _onLines.reserve(_onLines.size() + 2 * crossings.size());
    int nbDone = 0;
    for (const Crossing& crossing : crossings) {
      constexpr int Many = 1 << 18;
      if (++nbDone % Many == 0) ZEOBarOfRun::CheckForCancel();
      if (crossing.one.point >= 0) {
        _onLines.push_back(crossing.one);
        continue;
      }
      const int number = static_cast<int>(_band.place.size() + _band.name.size());
      _band.name.push_back(crossing.name);
      _onLines.push_back({crossing.one.line, number});
      _onLines.push_back({crossing.two.line, number});
    }
    SetPlacesOfNewPoints();
  }

  void CrossSegments(int begin, int end, std::vector<Crossing>& list) const {
    const Projection on(_band.GetNormal(_segments[begin].element));
    // Sorted along the longer side of the element, since fewer of them lie side by side there.
    const auto& corner = _band.element[_segments[begin].element].vertex;
    const auto getSpread = [&](int axis) {
      const auto [low, high] =
          std::minmax({_band.place[corner[0]][axis], _band.place[corner[1]][axis], _band.place[corner[2]][axis]});
      return high - low;
    };
    const int along = getSpread(on.v) > getSpread(on.u) ? on.v : on.u, across = on.u + on.v - along;
    struct Extent {
      double low, high, lowAcross, highAcross;
      int segment;
    };
    std::vector<Extent> extents;
    for (int i = begin; i < end; ++i) {
      const Real3 from = _band.GetPlace(_segments[i].from), to = _band.GetPlace(_segments[i].to);
      constexpr double margin = 0x1p-10;
      extents.push_back({std::min(from[along], to[along]) - margin, std::max(from[along], to[along]) + margin,
                         std::min(from[across], to[across]) - margin, std::max(from[across], to[across]) + margin, i});
    }
    std::sort(extents.begin(), extents.end(), [](const Extent& a, const Extent& b) {
      return std::pair(a.low, a.segment) < std::pair(b.low, b.segment);
    });
    constexpr std::size_t Many = 200;
    if (extents.size() > Many) {
      // They may be arranged like the rays of a star, whose boxes all meet.
      const auto getOrder = [&](int i) { return extents[i].segment; };
      const auto pairs = FindNearSegments(extents.size(), getOrder);
      const auto found = Collect<Crossing>(pairs.size(), ShortBlock, [&](int k, std::vector<Crossing>& ofBlock) {
        CrossPair(on, _segments[getOrder(pairs[k].first)], _segments[getOrder(pairs[k].second)], ofBlock);
      });
      list.insert(list.end(), found.begin(), found.end());
      return;
    }
    for (std::size_t i = 0; i < extents.size(); ++i)
      for (std::size_t j = i + 1; j < extents.size() && extents[j].low <= extents[i].high; ++j)
        if (extents[i].lowAcross <= extents[j].highAcross && extents[j].lowAcross <= extents[i].highAcross)
          CrossPair(on, _segments[extents[i].segment], _segments[extents[j].segment], list);
  }

  // Returns pairs of the given segments, in order, without most of those that don't cross.
  template <class GetSegment>
  RawVector<std::pair<int, int>> FindNearSegments(std::size_t count, GetSegment&& getSegment) const {
    constexpr double gap = 1;
    const auto getCorners = [&](int i) {
      const auto getPoint = [&](int vertex) {
        const Real3 place = _band.GetPlace(vertex);
        return ZEOMathPoint(place[0], place[1], place[2]);
      };
      const Segment& segment = _segments[getSegment(i)];
      return Checks::Corners{2, {getPoint(segment.from), getPoint(segment.to), getPoint(segment.from)}};
    };
    const auto getItem = [&](int i) {
      BoxTree::Item item;
      const Checks::Corners corners = getCorners(i);
      for (const int k : {0, 1})
        for (int axis = 0; axis < 3; ++axis)
          item.box.Add(axis, corners.at[k].GetCoord(axis) - gap, corners.at[k].GetCoord(axis) + gap);
      return item;
    };
    const auto getVertices = [&](int i) {
      return std::array{_segments[getSegment(i)].from, _segments[getSegment(i)].to, -1};
    };
    BoxTree tree;
    tree.Build(count, getItem, getCorners, gap, getVertices);
    auto pairs = tree.Collect<std::pair<int, int>>([](int i, int j, auto& list) { list.emplace_back(i, j); });
    SortPairs(pairs);
    return pairs;
  }

  void CrossPair(const Projection& on, const Segment& one, const Segment& two, std::vector<Crossing>& list) const {
    if (one.line == two.line || DoLeaveCommonEnd(one, two)) return;
    const auto turn = [&](const Segment& segment, int point) {
      return point == segment.from || point == segment.to ? 0 : _band.GetTurn(on, segment.from, segment.to, point);
    };
    const int from = turn(one, two.from), to = turn(one, two.to);
    if (from * to > 0) return;
    // From a common end they diverge, unless they are in line.
    const bool haveCommonEnd = two.from == one.from || two.from == one.to || two.to == one.from || two.to == one.to;
    if (haveCommonEnd && from != to) return;
    const int ownFrom = turn(two, one.from), ownTo = turn(two, one.to);
    if (ownFrom * ownTo > 0) return;
    if (from * to < 0 && ownFrom * ownTo < 0) {
      list.push_back({{one.line, -1}, {two.line, -1}, NameCrossing(one, two)});
      return;
    }
    if (from == 0) AddIfBetween(one, two.from, list);
    if (to == 0) AddIfBetween(one, two.to, list);
    if (ownFrom == 0) AddIfBetween(two, one.from, list);
    if (ownTo == 0) AddIfBetween(two, one.to, list);
  }

  // Returns whether two segments run from a common end to opposite sides. Most neighbours do, and nearly in line, so
  // that only exact arithmetic could decide how they turn. This is the quick test for them.
  bool DoLeaveCommonEnd(const Segment& one, const Segment& two) const {
    const int common = one.from == two.from || one.from == two.to ? one.from : one.to;
    if (common != two.from && common != two.to) return false;
    const Real3 end = _band.GetPlace(common), direction = _band.GetPlace(common == one.from ? one.to : one.from) - end,
                other = _band.GetPlace(common == two.from ? two.to : two.from) - end;
    constexpr double rounding = 0x1p-8;
    double size = 0;
    for (int axis = 0; axis < 3; ++axis) size += std::fabs(direction[axis]) + std::fabs(other[axis]);
    return Dot(direction, other) < -rounding * size;
  }

  PointName NameCrossing(const Segment& one, const Segment& two) const {
    if (one.partner >= 0 && two.partner >= 0) {
      std::array<int, 4> planes{one.element, one.partner, two.partner, -1};
      std::sort(planes.begin(), planes.begin() + 3);
      return {PointName::ThreePlanes, planes};
    }
    if (one.partner < 0 && two.partner < 0) {
      const auto [first, second] = std::minmax(one.line.bar, two.line.bar);
      return {PointName::TwoBars, {first.a, first.b, second.a, second.b}};
    }
    const Segment &bar = one.partner < 0 ? one : two, &cut = one.partner < 0 ? two : one;
    return {PointName::BarAndPlane, {bar.line.bar.a, bar.line.bar.b, cut.partner, -1}};
  }

  int GetMainAxis(int from, int to) const {
    const Real3 direction = _band.GetPlace(to) - _band.GetPlace(from);
    int axis = 0;
    for (int i = 1; i < 3; ++i)
      if (std::fabs(direction[i]) > std::fabs(direction[axis])) axis = i;
    return axis;
  }

  // Adds a point on the line of a segment, if it lies between the ends.
  void AddIfBetween(const Segment& segment, int point, std::vector<Crossing>& list) const {
    if (point == segment.from || point == segment.to) return;
    const int axis = GetMainAxis(segment.from, segment.to);
    if (_band.Compare(segment.from, point, axis) * _band.Compare(point, segment.to, axis) > 0)
      list.push_back({{segment.line, point}, {}, {}});
  }

  // ---- One number for each position ----

  // Gives ends in the same position the same number. Where overlapping bars are cut, thousands of segments may begin in
  // one position. The tree can leave out their pairs only if all of them have the same vertex there.
  void JoinEnds() {
    _samePlaces.Join();
    RenameEnds();
  }
  void RenameEnds() {
    ForEach(_segments.size(), LongBlock, [&](int i) {
      _segments[i].from = _band.Find(_segments[i].from);
      _segments[i].to = _band.Find(_segments[i].to);
    });
  }

  // ---- Dividing ----

  void SortPointsOnLines() {
    ForEach(_onLines.size(), LongBlock, [&](int i) { _onLines[i].point = _band.Find(_onLines[i].point); });
    RenameEnds();
    SortOnce(_onLines);
    DivideFlatTriangles();
    const RawVector<int> run = FindRuns(_onLines, [](const auto& a, const auto& b) { return a.line == b.line; });
    _beginOfCut.resize(_nbCuts);
    const auto entries = Collect<BarDivisions::Entry>(run.size() - 1, ShortBlock, [&](int k, auto& list) {
      SortAlongLine(_onLines.data() + run[k], _onLines.data() + run[k + 1]);
      const Line& line = _onLines[run[k]].line;
      if (line.cut >= 0) _beginOfCut[line.cut] = run[k];
      for (int i = run[k]; i < run[k + 1] && line.cut < 0; ++i)
        if (const int point = _onLines[i].point; point != line.bar.a && point != line.bar.b)
          list.push_back({line.bar, {point, 0}});
    });
    _band.cut.Set(entries);
  }

  // Sorts points along the axis on which they spread most; those of a bar from its lower end on.
  void SortAlongLine(PointOnLine* begin, PointOnLine* end) const {
    if (end - begin < 2) return;
    const Bar bar = begin->line.bar;
    Real3 low = _band.GetPlace(begin->point), high = low;
    for (const PointOnLine* i = begin; i != end; ++i) {
      const Real3 place = _band.GetPlace(i->point);
      for (int axis = 0; axis < 3; ++axis) {
        low[axis] = std::min(low[axis], place[axis]);
        high[axis] = std::max(high[axis], place[axis]);
      }
    }
    const Real3 size = high - low;
    const int axis = bar.a >= 0 ? GetMainAxis(bar.a, bar.b)
                                : static_cast<int>(std::max_element(size.begin(), size.end()) - size.begin());
    const int up = bar.a < 0 || _band.place[bar.a][axis] < _band.place[bar.b][axis] ? 1 : -1;
    std::sort(begin, end, [&](const PointOnLine& one, const PointOnLine& two) {
      return _band.Compare(one.point, two.point, axis) == -up;
    });
  }

  // The three bars of a triangle without area lie on one line, so whatever divides one of them also divides the others.
  void DivideFlatTriangles() {
    for (bool isChanged = !_flat.empty(); isChanged;) {
      isChanged = false;
      std::vector<PointOnLine> added;
      for (const auto& corner : _flat) {
        std::vector<int> points(corner.begin(), corner.end());
        for (int k = 0; k < 3; ++k)
          ForEachOnBar(Bar(corner[k], corner[(k + 1) % 3]), [&](int point) { points.push_back(point); });
        for (int k = 0; k < 3; ++k) {
          const Bar bar(corner[k], corner[(k + 1) % 3]);
          const int axis = GetMainAxis(bar.a, bar.b);
          for (int point : points)
            if (_band.Compare(bar.a, point, axis) * _band.Compare(point, bar.b, axis) > 0) {
              const PointOnLine entry{{-1, bar}, point};
              if (!std::binary_search(_onLines.begin(), _onLines.end(), entry)) added.push_back(entry);
              _band.shared[point] = 1;
            }
        }
      }
      if (added.empty()) return;
      _onLines.insert(_onLines.end(), added.begin(), added.end());
      SortOnce(_onLines);
      isChanged = true;
    }
  }

  template <class Visit>
  void ForEachOnBar(Bar bar, Visit&& visit) const {
    auto entry = std::lower_bound(_onLines.begin(), _onLines.end(), PointOnLine{{-1, bar}, -1});
    for (; entry != _onLines.end() && entry->line == Line{-1, bar}; ++entry) visit(entry->point);
  }

  void DivideElements() {
    for (PointInElement& entry : _inside) entry.point = _band.Find(entry.point);
    SortOnce(_inside);
    std::vector<unsigned char> divided(_band.element.size());
    ForEach(_band.element.size(), 4 * ShortBlock, [&](int i) {
      const auto& v = _band.element[i].vertex;
      for (int k = 0; k < 3; ++k)
        if (v[k] >= 0 && v[(k + 1) % 3] >= 0 && !_band.cut[Bar(v[k], v[(k + 1) % 3])].empty()) divided[i] = 1;
    });
    for (const Segment& segment : _segments) divided[segment.element] = 1;
    for (const PointInElement& entry : _inside) divided[entry.element] = 1;
    const RawVector<int> triangles = Select(divided.size(), LongBlock, [&](int i) {
      return divided[i] && _band.element[i].GetNbCorners() == 3 && _quadrangles.GetFirst(i) == i;
    });
    DividedElements pieces = DivideAll<ElementPlane>(
        triangles, [&](int element, ElementPlane& plane, Division& division) { Prepare(element, plane, division); },
        [&](int element) { return 2 * GetSegments(element).size(); });
    pieces.ShareTriangles();
    DropOtherHalves();
    ReplaceElements(_band, pieces);
    DivideWires(_band, _band.cut);
  }

  // Leaves one triangle of each quadrangle without area, as it has become part of the other one's pieces. It is removed
  // later.
  void DropOtherHalves() {
    const auto getSource = [&](int element) { return _band.sources[_band.element[element].sources][0]; };
    for (const auto& [element, corner] : _quadrangles.GetAll()) {
      _band.otherHalf.emplace_back(getSource(element[0]), getSource(element[1]).triangle);
      _band.element[element[1]].vertex.fill(corner[0]);
    }
    SortByKey(_band.otherHalf, [](const auto& half) { return MakeKey(half.first.operand, half.first.triangle); });
  }

  void Prepare(int number, ElementPlane& plane, Division& division) const {
    const Quadrangles::Quadrangle* quadrangle = _quadrangles.Get(number);
    const std::span<const int> corner =
        quadrangle ? std::span<const int>(quadrangle->corner) : _band.element[number].vertex;
    const int nbCorners = static_cast<int>(corner.size());
    plane.band = &_band;
    plane.on = Projection(_band.GetNormal(number));
    division.nbCorners = nbCorners;
    division.vertex.assign(corner.begin(), corner.end());
    plane.sides.clear();
    for (int k = 0; k < nbCorners; ++k)
      plane.sides.push_back(static_cast<unsigned char>(1 << k | 1 << (k + nbCorners - 1) % nbCorners));
    for (int k = 0; k < nbCorners; ++k)
      for (const BarDivisions::Point& point : _band.cut[Bar(corner[k], corner[(k + 1) % nbCorners])]) {
        division.vertex.push_back(point.vertex);
        plane.sides.push_back(static_cast<unsigned char>(1 << k));
      }
    auto &chain = plane.chain, &more = plane.more;
    auto& bars = division.bars;  // pairs of vertices for now, local points below
    const auto byElement = [](const auto& entry, int element) { return entry.element < element; };
    for (const Segment& segment : GetSegments(number)) {
      GetChain(segment, chain);
      for (std::size_t i = 1; i < chain.size(); ++i) bars.push_back({chain[i - 1], chain[i]});
    }
    auto inside = std::lower_bound(_inside.begin(), _inside.end(), number, byElement);
    more.clear();
    for (; inside != _inside.end() && inside->element == number; ++inside) more.push_back(inside->point);
    for (const auto& [from, to] : bars) more.insert(more.end(), {from, to});
    std::sort(more.begin(), more.end());
    more.erase(std::unique(more.begin(), more.end()), more.end());

    auto& local = plane.local;
    local.clear();
    for (std::size_t i = 0; i < division.vertex.size(); ++i)
      local.emplace_back(division.vertex[i], static_cast<int>(i));
    std::sort(local.begin(), local.end());
    const std::size_t known = local.size();
    for (int vertex : more) {
      const auto place = std::lower_bound(local.begin(), local.begin() + known, std::pair(vertex, 0));
      if (place != local.begin() + known && place->first == vertex) continue;
      local.emplace_back(vertex, static_cast<int>(division.vertex.size()));
      division.vertex.push_back(vertex);
      plane.sides.push_back(0);
    }
    std::sort(local.begin(), local.end());
    const auto find = [&](int vertex) {
      return std::lower_bound(local.begin(), local.end(), std::pair(vertex, 0))->second;
    };
    for (auto& bar : bars) bar = {find(bar[0]), find(bar[1])};
    plane.vertex = division.vertex;
    plane.place.clear();
    for (const int vertex : division.vertex) {
      const Real3 place = _band.GetPlace(vertex);
      plane.place.push_back({place[plane.on.u], place[plane.on.v]});
    }
  }

  // Returns all vertices along a segment, both ends included.
  void GetChain(const Segment& segment, std::vector<int>& chain) const {
    chain.clear();
    if (segment.line.cut < 0) {
      _band.cut.GetChain(segment.line.bar.a, segment.line.bar.b, chain);
      auto from = std::find(chain.begin(), chain.end(), segment.from),
           to = std::find(chain.begin(), chain.end(), segment.to);
      if (to < from) std::swap(from, to);
      chain.erase(to + 1, chain.end());
      chain.erase(chain.begin(), from);
      return;
    }
    for (std::size_t i = _beginOfCut[segment.line.cut]; i < _onLines.size() && _onLines[i].line == segment.line; ++i)
      chain.push_back(_onLines[i].point);
  }

  Band& _band;
  std::span<const Operand> _operands;
  std::vector<std::array<int, 3>> _flat;
  Quadrangles _quadrangles;
  SamePlaces _samePlaces;
  int _nbCuts = 0;
  RawVector<Segment> _segments;       // sorted by element
  std::vector<int> _firstSegment;     // by element; one more entry for the end
  RawVector<PointOnLine> _onLines;    // sorted by line; once SortPointsOnLines has run, also along each line
  RawVector<PointInElement> _inside;  // points that lie on no segment
  std::vector<int> _beginOfCut;       // first entry of each cut in `_onLines`
};

}  // namespace

void Cut(Band& band, std::span<const Operand> operands) {
  CutMaker(band, operands).Run();
  MergeEqualElements(band, operands);
}

}  // namespace Arrangement
