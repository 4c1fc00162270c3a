#include "Meetings.h"

#include <atomic>
#include <cmath>
#include <unordered_map>

#include "Band.h"
#include "BoxTree.h"
#include "CellGrid.h"
#include "Charts.h"
#include "GridGeometry.h"
#include "Hinges.h"
#include "Outlines.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

namespace Checks {

namespace {

using namespace Parallel;
using Arrangement::BoxTree;
using Arrangement::Hinge;

constexpr int NbSamples = 30;  // number of elements, spread over all, that determine the axes

// A bar or normal of a sample, with its length and the square of it.
struct Way {
  ZEOMathVector along;
  double square = along.SquareNorm(), length = along.Norm();
};
using Ways = ZEOSmallVector<Way, 3 * NbSamples>;

// Returns the direction in which most of the length runs, or a zero vector if no two samples are parallel.
ZEOMathVector GetMainDirection(const Ways& ways) {
  ZEOMathVector main;
  double longest = 0;
  for (const Way& way : ways) {
    double length = -way.length;
    const double limit = 1e-18 * way.square;
    for (const Way& other : ways)
      if ((way.along ^ other.along).SquareNorm() <= limit * other.square) length += other.length;
    if (length <= longest) continue;
    longest = length;
    main = way.along;
  }
  return main;
}

// Returns axes that follow the body, however it stands in the model. Bars and flat faces that are parallel to the axes
// have thin boxes, of which few overlap.
std::array<ZEOMathVector, 3> GetFrame(const Elements& elements) {
  Ways bars, normals;
  for (int e = 0; e < elements.GetNbElements(); e += elements.GetNbElements() / NbSamples + 1) {
    const std::array<int, 3>& vertex = elements.vertex[e];
    const auto getBar = [&](int k) { return elements.position[vertex[(k + 1) % 3]] - elements.position[vertex[k]]; };
    for (int k = 0; k < 3; ++k)
      if (vertex[k] >= 0 && vertex[(k + 1) % 3] >= 0) bars.push_back({getBar(k)});
    if (vertex[2] >= 0) normals.push_back({getBar(0) ^ getBar(1)});
  }
  ZEOMathVector first = GetMainDirection(bars);
  if (first.SquareNorm() == 0) return {ZEOMathI, ZEOMathJ, ZEOMathK};
  first.Normalize();
  const auto isAslant = [&first](const Way& way) { return std::fabs(first * way.along) >= 1e-9 * way.length; };
  bars.RemoveIf(isAslant);
  normals.RemoveIf(isAslant);
  ZEOMathVector second = GetMainDirection(bars);
  if (second.SquareNorm() == 0) second = GetMainDirection(normals);
  if (second.SquareNorm() == 0) second = first ^ (std::fabs(first.GetX()) < 0.5 ? ZEOMathI : ZEOMathJ);
  second.Normalize();
  return {first, second, first ^ second};
}

class MeetingFinder {
 public:
  MeetingFinder(const Elements& elements, const ZEOTolerance& tolerance, const ZEOMathBox& box)
      : _elements(elements),
        _bars(GetTriangles(elements)),
        _step(Arrangement::Grid({}, std::max((box.GetHigh() - box.GetLow()).Norm(), tolerance.GetResolution()))
                  .GetStep()),
        _resolution(tolerance.GetResolution() / _step),
        _rounding(std::max(tolerance.EpsilonForLengthTest() / _step, 2.0)) {
    PlaceOnGrid(0.5 * (box.GetLow() + box.GetHigh()));
  }

  // Finds the elements that pass through each other by more than the resolution.
  std::vector<Meeting> FindCrossings() {
    constexpr int Few = 2000;
    if (_bars.GetNbTriangles() < Few) return Run(false, {});
    RawVector<int> charts = FindCharts(_bars, _place);
    charts.resize(_elements.GetNbElements(), BoxTree::Everyone);
    return Run(false, charts);
  }

  // Finds all meetings. Elements of the same group aren't tested against each other; if there are no groups, all are.
  std::vector<Meeting> Run(bool withContacts, std::span<const int> groups) {
    _withContacts = withContacts;
    BuildTree(groups);
    const RawVector<Meeting> found = _tree.Collect<Meeting>([&](int i, int j, std::vector<Meeting>& list) {
      Meeting meeting{{_inTree[i], _inTree[j]}, ZEOPolyMeeting::Contact, 0, 0};
      if (!_hingeOf.empty() && !MayMeet(groups, _inTree[i], _inTree[j])) return;
      if (Test(meeting)) list.push_back(meeting);
    });
    std::vector<Meeting> meetings(found.begin(), found.end());
    for (int k = 0; k < std::ssize(_hinges); ++k) AddMeetingsAtHinge(k, groups, meetings);
    AddMeetingsOfRepeats(groups, meetings);
    if (withContacts) AddContactsOfTouching(groups, meetings);
    const auto getElements = [](const Meeting& meeting) { return std::pair(meeting.element[0], meeting.element[1]); };
    std::ranges::sort(meetings, {}, getElements);
    meetings.erase(std::ranges::unique(meetings, {}, getElements).begin(), meetings.end());
    return meetings;
  }

 private:
  // Returns the triangles, which stand before bars and points.
  static std::span<const std::array<int, 3>> GetTriangles(const Elements& elements) {
    const auto end = std::partition_point(elements.vertex.begin(), elements.vertex.end(),
                                          [](const std::array<int, 3>& vertex) { return vertex[2] >= 0; });
    return {elements.vertex.begin(), end};
  }

  void PlaceOnGrid(const ZEOMathPoint& middle) {
    const std::array<ZEOMathVector, 3> axis = GetFrame(_elements);
    _place = Tabulate(_elements.position.size(), LongBlock, [&](int i) {
      const ZEOMathVector v = (1 / _step) * (_elements.position[i] - middle);
      return Round({axis[0] * v, axis[1] * v, axis[2] * v});
    });
  }
  static ZEOMathPoint Round(const ZEOMathPoint& p) {
    return {std::nearbyint(p.GetX()), std::nearbyint(p.GetY()), std::nearbyint(p.GetZ())};
  }

  // Selects the elements that come near others of different groups, which are few.
  RawVector<int> SelectForTree(std::span<const int> groups) const {
    if (groups.empty()) return Arrangement::CountUpTo(_elements.GetNbElements());
    const Arrangement::GroupedElements all{_place, _elements.vertex, 0, groups};
    ZEOMathBox box = Arrangement::GetBox(_place);
    box.Clip(ZEOMathBox(-0x1p39, 0x1p39, -0x1p39, 0x1p39, -0x1p39, 0x1p39));  // unused vertices may lie anywhere
    return std::move(Arrangement::SelectNearOthers({&all, 1}, box, _resolution + _rounding)[0]);
  }

  // Finds vertices that coincide. Cells that touch without being connected have vertices of their own there.
  void FindTouching() {
    _elementAt = Arrangement::Repeat(_place.size(), -1);
    for (const int e : _inTree)
      for (const int vertex : _elements.vertex[e])
        if (vertex >= 0) _elementAt[vertex] = e;
    using Entry = std::pair<std::uint64_t, int>;  // hashed position, and vertex
    RawVector<Entry> entries = Arrangement::Collect<Entry>(_place.size(), LongBlock, [this](int vertex, auto& list) {
      if (_elementAt[vertex] < 0) return;
      Arrangement::GridPoint cell;
      for (int axis = 0; axis < 3; ++axis) cell[axis] = static_cast<std::int64_t>(_place[vertex].GetCoord(axis));
      list.emplace_back(Arrangement::Mix(cell), vertex);
    });
    Arrangement::SortByKey(entries, [](const Entry& entry) { return entry.first; });
    _firstAt = Arrangement::CountUpTo(_place.size());
    _touching.clear();
    for (std::size_t i = 1; i < entries.size(); ++i) {
      const int last = entries[i - 1].second, vertex = entries[i].second;
      if (_place[last].SquareDistanceTo(_place[vertex]) > 0) continue;
      _firstAt[vertex] = _firstAt[last];
      if (_withContacts) _touching.emplace_back(last, vertex);
    }
  }

  // Leaves only the first of many equal bars in the tree, to stand for all. Wires may run over the same bar thousands
  // of times.
  void TakeOutRepeats(std::span<const int> groups) {
    constexpr int Few = 20;
    std::vector<std::array<int, 4>> bars;  // both vertices, group and element
    for (const int e : _inTree)
      if (const auto [a, b, c] = _elements.vertex[e]; b >= 0 && c < 0) {
        const auto [from, to] = std::minmax(_firstAt[a], _firstAt[b]);
        bars.push_back({from, to, groups.empty() ? BoxTree::Everyone : groups[e], e});
      }
    std::ranges::sort(bars);
    _repeat.clear();
    std::vector<int> repeats;
    for (auto begin = bars.begin(), end = begin; begin != bars.end(); begin = end) {
      while (end != bars.end() && std::equal(begin->begin(), begin->end() - 1, end->begin())) ++end;
      if (end - begin <= Few) continue;
      if (_repeat.empty()) _repeat = Arrangement::Repeat(_elements.GetNbElements(), -1);
      for (auto bar = begin + 1; bar != end; ++bar) {
        _repeat[bar[-1][3]] = (*bar)[3];
        repeats.push_back((*bar)[3]);
      }
    }
    if (repeats.empty()) return;
    std::ranges::sort(repeats);
    Arrangement::RemoveIf(_inTree, [&](int i) { return std::ranges::binary_search(repeats, _inTree[i]); });
  }

  // Adds the meetings of the equal bars that were taken out of the tree. They cross and touch what the first one does.
  // But where many bars touch many others, each is only reported with one of the others, and with the next one that
  // equals it.
  void AddMeetingsOfRepeats(std::span<const int> groups, std::vector<Meeting>& meetings) const {
    if (_repeat.empty()) return;
    const auto add = [&](int one, int two) {
      Meeting meeting{{std::min(one, two), std::max(one, two)}, ZEOPolyMeeting::Contact, 0, 0};
      if (Test(meeting)) meetings.push_back(meeting);
    };
    for (std::size_t k = 0, count = meetings.size(); k < count; ++k) {
      const auto [first, second] = meetings[k].element;
      if (meetings[k].kind != ZEOPolyMeeting::Crossing) {
        for (int i = first, j = second; _repeat[i] >= 0 || _repeat[j] >= 0;) {
          i = std::max(i, _repeat[i]);
          j = std::max(j, _repeat[j]);
          add(i, j);
        }
        continue;
      }
      for (int i = first; i >= 0; i = _repeat[i])
        for (int j = second; j >= 0; j = _repeat[j])
          if (i != first || j != second) add(i, j);
    }
    for (int i = 0; i < std::ssize(_repeat); ++i)
      if (_repeat[i] >= 0 && (groups.empty() || groups[i] == BoxTree::Everyone)) add(i, _repeat[i]);
  }

  // Returns the corners by which the tree recognises common vertices. Vertices that coincide count as one, unless the
  // element would lose a corner by that.
  std::array<int, 3> GetVerticesForTree(int element) const {
    const std::array<int, 3>& vertices = _elements.vertex[element];
    std::array<int, 3> first = vertices;
    for (int& vertex : first)
      if (vertex >= 0) vertex = _firstAt[vertex];
    const auto [a, b, c] = first;
    return a == b || a == c || (b == c && b >= 0) ? vertices : first;
  }

  // Adds contacts at vertices that coincide. Where many elements meet, the tree leaves out pairs that go off in
  // different directions. So each vertex there is only reported in contact with the next one.
  void AddContactsOfTouching(std::span<const int> groups, std::vector<Meeting>& meetings) const {
    for (const auto& [vertex, other] : _touching) {
      const auto [one, two] = std::minmax(_elementAt[vertex], _elementAt[other]);
      if (one == two || (!groups.empty() && groups[one] == groups[two])) continue;
      Meeting meeting{{one, two}, ZEOPolyMeeting::Contact, 0, 0};
      if (Test(meeting)) meetings.push_back(meeting);
    }
  }

  static bool MayMeet(std::span<const int> groups, int one, int two) {
    return groups.empty() || groups[one] == BoxTree::Everyone || groups[one] != groups[two];
  }

  // ---- Elements around a hinge ----

  void FindHinges() {
    const auto sides = Arrangement::Collect<int>(_inTree.size(), LongBlock, [&](int i, std::vector<int>& list) {
      const int e = _inTree[i];
      for (int side = 3 * e; side < 3 * e + 3 && GetCorners(e).HasPlane(); ++side)
        if (_bars.GetAround(side) >= side) list.push_back(side);  // once for both triangles at it
    });
    const auto getSide = [&](int side) {
      return Hinge::Side(_elements.vertex[side / 3], GetCorners(side / 3), side % 3);
    };
    _hinges = Hinge::Find(sides, getSide, _resolution);
    _hingeOf.clear();
    if (_hinges.empty()) return;
    _hingeOf = Hinge::FindHingeOf(_hinges, _elements.vertex);
    _atHinge.assign(_hinges.size(), {});
    for (const int e : _inTree)
      if (_hingeOf[e] >= 0) _atHinge[_hingeOf[e]].push_back(e);
  }

  // Adds the meetings of elements at one hinge, which the tree leaves out. All of these touch, so each connected part
  // is only reported in contact with one other.
  void AddMeetingsAtHinge(int number, std::span<const int> groups, std::vector<Meeting>& meetings) const {
    const Hinge& hinge = _hinges[number];
    const std::vector<int>& elements = _atHinge[number];
    BoxTree tree;
    tree.Build(elements.size(), [&](int i) {
      const WideOutline outline = Extend(elements[i], GetCorners(elements[i]));
      return BoxTree::Item{hinge.GetBox(outline, GetSlack()), groups.empty() ? BoxTree::Everyone : groups[elements[i]]};
    });
    const auto found = tree.Collect<Meeting>([&](int i, int j, std::vector<Meeting>& list) {
      Meeting meeting{{elements[i], elements[j]}, ZEOPolyMeeting::Contact, 0, 0};
      if (Test(meeting)) list.push_back(meeting);
    });
    meetings.insert(meetings.end(), found.begin(), found.end());
    if (_withContacts) AddContactsAtHinge(hinge, elements, groups, meetings);
  }

  struct Page {
    Hinge::Stretch stretch;
    int part, element;
  };

  void AddContactsAtHinge(const Hinge& hinge, std::span<const int> elements, std::span<const int> groups,
                          std::vector<Meeting>& meetings) const {
    std::vector<Page> pages;
    const RawVector<int> parts = groups.empty() ? GetPartsAtHinge(hinge, elements) : RawVector<int>();
    for (int i = 0; i < std::ssize(elements); ++i)
      pages.push_back(
          {hinge.GetStretch(GetCorners(elements[i])), groups.empty() ? parts[i] : groups[elements[i]], elements[i]});
    AddContactsAlongHinge(pages, meetings);
    for (Page& page : pages) page.stretch = {-page.stretch.to, -page.stretch.from};
    AddContactsAlongHinge(pages, meetings);
  }
  // Adds a contact of each page with the one that reaches farthest so far. To find one of another part, the farthest
  // pages of two parts are remembered.
  void AddContactsAlongHinge(std::vector<Page>& pages, std::vector<Meeting>& meetings) const {
    std::ranges::stable_sort(pages, {}, [](const Page& page) { return page.stretch.from; });
    const Page *farthest = nullptr, *second = nullptr;
    for (const Page& page : pages) {
      const bool isFarthest = farthest && farthest->part == page.part;
      if (const Page* other = isFarthest ? second : farthest) {
        const auto [one, two] = std::minmax(page.element, other->element);
        Meeting meeting{{one, two}, ZEOPolyMeeting::Contact, 0, 0};
        if (Test(meeting)) meetings.push_back(meeting);
      }
      const Page*& last = isFarthest ? farthest : second;
      if (!last || page.stretch.to > last->stretch.to) last = &page;
      if (!farthest || (second && second->stretch.to > farthest->stretch.to)) std::swap(farthest, second);
    }
  }
  // Returns the part of each element at the hinge. Elements with a common vertex there belong to one part.
  RawVector<int> GetPartsAtHinge(const Hinge& hinge, std::span<const int> elements) const {
    Arrangement::UnionFind joined(static_cast<int>(elements.size()));
    std::unordered_map<int, int> firstAt;
    for (int i = 0; i < std::ssize(elements); ++i)
      for (const int vertex : _elements.vertex[elements[i]])
        if (vertex >= 0 && hinge.IsOn(_place[vertex])) joined.Join(firstAt.try_emplace(vertex, i).first->second, i);
    return Tabulate(elements.size(), LongBlock, [&](int i) { return joined.Find(i); });
  }

  void BuildTree(std::span<const int> groups) {
    _inTree = SelectForTree(groups);
    _isAlone = Arrangement::Repeat<unsigned char>(_elements.GetNbElements(), 0);
    FindTouching();
    TakeOutRepeats(groups);
    FindHinges();
    if (_withContacts) _reach.resize(_elements.GetNbElements());
    for (const int e : _repeat)
      if (_withContacts && e >= 0) _reach[e] = GetReach(GetCorners(e));
    const int firstOfHinges = groups.empty() ? 0 : *std::ranges::max_element(groups) + 1;
    const auto getItem = [&](int i) {
      const int e = _inTree[i];
      const Corners corners = GetCorners(e);
      // Triangles only count if they overlap by more than the resolution, also along the axes.
      double margin = corners.HasPlane() ? -0.5 * _resolution : _rounding;
      if (_withContacts) margin = _reach[e] = GetReach(corners);
      const WideOutline outline = Extend(e, corners);
      BoxTree::Item item{{}, groups.empty() ? BoxTree::Everyone : groups[e]};
      if (!_hingeOf.empty() && _hingeOf[e] >= 0) item.group = firstOfHinges + _hingeOf[e];
      for (int k = 0; k < outline.count; ++k)
        for (int axis = 0; axis < 3; ++axis)
          item.box.Add(axis, outline.at[k].GetCoord(axis) - margin, outline.at[k].GetCoord(axis) + margin);
      return item;
    };
    const double gap = (_withContacts ? _resolution : 0) + 2 * _rounding;
    _tree.Build(
        _inTree.size(), getItem, [&](int i) { return GetCorners(_inTree[i]); }, gap,
        [&](int i) { return GetVerticesForTree(_inTree[i]); }, GetSlack());
  }
  // Returns by how much the directions in which two overlapping neighbours leave their common vertex or bar may differ.
  double GetSlack() const { return _withContacts ? 2 * std::sqrt(Parallel) : 0; }

  // Returns how far an element reaches for contacts. Two elements are in contact if they are no farther apart than both
  // reach: half the resolution each, but no more than half the element's width. Otherwise all triangles of a very fine
  // mesh would be in contact with those around them.
  float GetReach(const Corners& corners) const {
    double square = 0;
    for (int k = 0; k < corners.GetNbBars(); ++k) square = std::max(square, corners.GetBar(k).SquareNorm());
    if (corners.HasPlane() && square > 0) square = corners.GetNormal().SquareNorm() / square;
    return static_cast<float>(0.5 * (corners.count == 1 ? _resolution : std::min(_resolution, std::sqrt(square))));
  }

  Corners GetCorners(int element) const {
    const auto [a, b, c] = _elements.vertex[element];
    return {b < 0 ? 1 : c < 0 ? 2 : 3, {_place[a], _place[b < 0 ? a : b], _place[c < 0 ? a : c]}};
  }

  // Returns the outline of an element. Where the surface continues flat, a triangle is extended a little into its
  // neighbours. A surface can pass through another one exactly along the bars of either, and without this each triangle
  // would only touch.
  WideOutline Extend(int element, const Corners& corners) const {
    const ZEOMathVector normal = corners.GetNormal();
    WideOutline outline;
    for (int k = 0; k < corners.count; ++k) {
      outline.corner[k] = outline.count;
      outline.Add(corners.at[k]);
      if (!corners.HasPlane()) continue;
      const int half = 3 * element + k, other = _bars.GetAround(half);
      if (other == half || _bars.GetAround(other) != half) continue;
      const ZEOMathPoint middle = 0.5 * corners.at[k] + 0.5 * corners.GetEnd(k);
      const ZEOMathVector across = _place[_bars.GetEnd(ZEOPolyMeshBars::Next(other))] - middle;
      const double length = across.Norm(), height = across * normal;
      const bool goesOn = across * (corners.GetBar(k) ^ normal) > 0;
      if (!goesOn || height * height >= Flat * length * length * normal.SquareNorm()) continue;
      const double share = GetShareToReach(across, corners.GetBar(k), height / normal.Norm());
      outline.Add(Round(middle + std::min(share, GetConvexShare(corners, k, across)) * across));
    }
    return outline;
  }
  // Returns how far to reach into the neighbour, as a share of the vector across it. The share is larger behind long
  // bars, so that something is left near their ends, too. It is limited to half of the neighbour, and so that the
  // outline hardly leaves the plane.
  double GetShareToReach(const ZEOMathVector& across, const ZEOMathVector& bar, double height) const {
    constexpr double Least = 4, Slope = 0.01, MostOutOfPlane = 0.2;
    const double length = bar.Norm(), width = (across ^ bar).Norm() / length;
    const double share = std::min(std::max(Least * _resolution, Slope * length) / width,
                                  MostOutOfPlane * _resolution / std::fabs(height));
    return std::min(0.5, std::max(share, Least * _resolution / across.Norm()));
  }
  // Returns how far the outline may reach across a bar without turning inwards at a blunt corner, as a share of
  // `across`. The bisectors of the outer angles at both ends of the bar are the limit.
  static double GetConvexShare(const Corners& corners, int bar, const ZEOMathVector& across) {
    double share = INFINITY;
    for (const int end : {bar, (bar + 1) % 3}) {
      const ZEOMathVector toMiddle = 0.5 * corners.at[bar] + 0.5 * corners.GetEnd(bar) - corners.at[end];
      const ZEOMathVector toThird = corners.at[(bar + 2) % 3] - corners.at[end];
      const ZEOMathVector inwards = toMiddle / toMiddle.Norm() + toThird / toThird.Norm();
      if (across * inwards < 0) share = std::min(share, toMiddle * inwards / -(across * inwards));
    }
    return share;
  }

  // ---- Two elements ----

  bool Test(Meeting& meeting) const {
    const auto& [i, j] = meeting.element;
    int nbCommon = 0, ownOfA = 0, ownOfB = 0;  // corners that the other one doesn't have
    for (int k = 0; k < 3 && _elements.vertex[i][k] >= 0; ++k)
      IsCorner(_elements.vertex[i][k], j) ? ++nbCommon : ownOfA = k;
    if (nbCommon > 1 && !_withContacts) return false;
    const Corners a = GetCorners(i), b = GetCorners(j);
    if (nbCommon == 0) return TestStrangers(a, b, meeting);
    for (int k = 0; k < b.count; ++k)
      if (!IsCorner(_elements.vertex[j][k], i)) ownOfB = k;

    if (nbCommon == 1 && a.HasPlane() && b.HasPlane()) {
      if (!AreApart(a, b, -_resolution) && IsCrossing(GetDepth(a, b), meeting)) return true;
      return _withContacts && AreParallel(a.GetNormal(), b.GetNormal()) && GetDepth(a, b).inPlanes > _resolution &&
             Set(meeting, ZEOPolyMeeting::Overlap, 0, a, b);
    }
    if (!_withContacts || a.count != b.count) return false;
    return (nbCommon == a.count || AreFolded(a, ownOfA, b, ownOfB)) && Set(meeting, ZEOPolyMeeting::Overlap, 0, a, b);
  }
  bool IsCorner(int vertex, int element) const {
    const std::array<int, 3>& corner = _elements.vertex[element];
    return corner[0] == vertex || corner[1] == vertex || corner[2] == vertex;
  }

  bool HaveCommonPlace(int element, int other) const {
    return std::ranges::any_of(_elements.vertex[element], [&](int vertex) {
      return vertex >= 0 && std::ranges::any_of(_elements.vertex[other], [&](int corner) {
               return corner >= 0 && _firstAt[corner] == _firstAt[vertex];
             });
    });
  }

  bool TestStrangers(const Corners& a, const Corners& b, Meeting& meeting) const {
    const auto& [i, j] = meeting.element;
    const double limit = _withContacts ? double(_reach[i]) + _reach[j] : _rounding;
    if (AreApart(a, b, limit)) return false;
    if (a.count == 2 && b.count == 2 && AreBarsCrossing(a, b, meeting)) return true;
    const Depth depth = GetDepth(a, b);
    const bool doTouch = std::min(depth.across, depth.inPlanes) >= -_rounding;
    if (doTouch && IsCrossing(GetDepth(Extend(i, a), Extend(j, b)), meeting)) return true;
    if (!_withContacts) return false;
    if (a.HasPlane() && b.HasPlane() && depth.inPlanes > _resolution && AreParallel(a.GetNormal(), b.GetNormal()))
      return Set(meeting, ZEOPolyMeeting::Overlap, std::fabs(depth.across) <= _rounding ? 0 : depth.across, a, b);
    const double distance = HaveCommonPlace(i, j) ? 0 : GetDistance(a, b);
    return distance <= limit && Set(meeting, ZEOPolyMeeting::Contact, -distance, a, b);
  }

  bool IsCrossing(const Depth& depth, Meeting& meeting) const {
    const double least = std::min(depth.across, depth.inPlanes);
    if (!(least > _resolution && least < INFINITY)) return false;
    meeting.kind = ZEOPolyMeeting::Crossing;
    meeting.depth = least * _step;
    return true;
  }

  // Returns whether bars have a point in common that isn't near an end.
  bool AreBarsCrossing(const Corners& a, const Corners& b, Meeting& meeting) const {
    ZEOMathPoint onA, onB;
    const double square =
        ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentSegment(a.at[0], a.at[1], b.at[0], b.at[1], 0, &onA, &onB);
    const double depth =
        std::min({onA.DistanceTo(a.at[0]), onA.DistanceTo(a.at[1]), onB.DistanceTo(b.at[0]), onB.DistanceTo(b.at[1])});
    return square <= _rounding * _rounding && IsCrossing({depth, depth}, meeting);
  }

  // Returns whether neighbours fold back onto each other: triangles over their common bar, bars over their common end.
  bool AreFolded(const Corners& a, int ownOfA, const Corners& b, int ownOfB) const {
    const ZEOMathPoint& common = a.GetEnd(ownOfA);
    ZEOMathVector toA = a.at[ownOfA] - common, toB = b.at[ownOfB] - common;
    if (a.HasPlane()) {
      const ZEOMathVector bar = a.at[(ownOfA + 2) % 3] - common;
      if (bar.SquareNorm() == 0) return false;
      toA = toA - (toA * bar / bar.SquareNorm()) * bar;
      toB = toB - (toB * bar / bar.SquareNorm()) * bar;
    }
    return toA * toB > 0 && AreParallel(toA, toB) &&
           std::min(toA.SquareNorm(), toB.SquareNorm()) > _resolution * _resolution;
  }
  static bool AreParallel(const ZEOMathVector& v, const ZEOMathVector& w) {
    return (v ^ w).SquareNorm() < Parallel * v.SquareNorm() * w.SquareNorm();
  }

  bool Set(Meeting& meeting, ZEOPolyMeeting::Kind kind, double depth, const Corners& a, const Corners& b) const {
    meeting.kind = kind;
    meeting.depth = depth * _step;
    meeting.isAlike = a.HasPlane() && b.HasPlane() && a.GetNormal() * b.GetNormal() > 0;
    if (kind == ZEOPolyMeeting::Overlap && depth == 0 && meeting.isAlike)
      meeting.isInDoubt = GetDepth(a, b).inPlanes <= _resolution || HasOppositeLayer(meeting.element[0], a, b);
    return true;
  }
  // Returns whether a triangle that faces the other side lies on both `a` and `b`; `a` is the given element. Thousands
  // of others may lie on `a`, so if it has no such triangle at all, it is searched only once.
  bool HasOppositeLayer(int element, const Corners& a, const Corners& b) const {
    const std::atomic_ref isAlone(_isAlone[element]);
    if (isAlone.load(std::memory_order_relaxed)) return false;
    Arrangement::Box box;
    for (const ZEOMathPoint& corner : a.at)
      for (int axis = 0; axis < 3; ++axis)
        box.Add(axis, corner.GetCoord(axis) - _resolution, corner.GetCoord(axis) + _resolution);
    const ZEOMathVector normal = a.GetNormal();
    bool isAny = false;
    const bool isOnBoth = _tree.Find(box, [&](int i) {
      const Corners layer = GetCorners(_inTree[i]);
      const bool isOpposite =
          layer.HasPlane() && layer.GetNormal() * normal < -0.5 * layer.GetNormal().Norm() * normal.Norm();
      if (!isOpposite || AreApart(layer, a, _resolution)) return false;
      isAny = true;
      return !AreApart(layer, b, _resolution);
    });
    if (!isAny) isAlone.store(1, std::memory_order_relaxed);
    return isOnBoth;
  }

  // Squares of the sines up to which triangles count as parallel, and a surface as flat at a bar.
  static constexpr double Parallel = 1e-6, Flat = 2.5e-3;

  const Elements& _elements;
  const ZEOPolyMeshBars _bars;
  // All lengths below are in steps of a grid along the axes of GetFrame.
  const double _step, _resolution, _rounding;
  RawVector<ZEOMathPoint> _place;  // whole numbers
  bool _withContacts = false;
  RawVector<float> _reach;
  RawVector<int> _inTree;                     // by item of the tree: its element, ascending
  mutable RawVector<unsigned char> _isAlone;  // by element: no triangle that faces the other side lies on it
  // By vertex: an element of the tree there, or -1; and the first vertex that coincides with it.
  RawVector<int> _elementAt, _firstAt;
  std::vector<std::pair<int, int>> _touching;  // vertices that coincide, each with the next one
  RawVector<int> _repeat;                      // by element: the next bar that equals it, or -1; mostly empty
  std::vector<Hinge> _hinges;
  RawVector<int> _hingeOf;                 // by element: its hinge, or -1; empty without hinges
  std::vector<std::vector<int>> _atHinge;  // by hinge: its elements, ascending
  BoxTree _tree;
};

// Returns the box around all corners, or an empty one if a coordinate isn't finite.
ZEOMathBox GetBox(const Elements& elements) {
  struct Extent {
    ZEOMathBox box;
    bool isFinite = true;
  };
  const auto add = [&](Extent& extent, int e) {
    for (const int vertex : elements.vertex[e]) {
      if (vertex < 0) break;
      const ZEOMathPoint& p = elements.position[vertex];
      extent.isFinite &= std::isfinite(p.GetX() + p.GetY() + p.GetZ());
      extent.box.Add(p);
    }
  };
  const auto join = [](Extent one, const Extent& two) {
    one.box.Add(two.box);
    one.isFinite &= two.isFinite;
    return one;
  };
  const Extent extent = Reduce(elements.GetNbElements(), LongBlock, Extent(), add, join);
  return extent.isFinite ? extent.box : ZEOMathBox();
}

// Returns the connected part of each element, numbered from 0.
RawVector<int> GetParts(const Elements& elements) {
  Arrangement::UnionFind joined(static_cast<int>(elements.position.size()));
  ForEach(elements.GetNbElements(), LongBlock, [&](int e) {
    for (int k = 1; k < 3 && elements.vertex[e][k] >= 0; ++k) joined.Join(elements.vertex[e][0], elements.vertex[e][k]);
  });
  RawVector<int> parts =
      Tabulate(elements.GetNbElements(), LongBlock, [&](int e) { return joined.Find(elements.vertex[e][0]); });
  std::vector<int> number(elements.position.size(), -1);  // by lowest vertex
  int count = 0;
  for (int& part : parts) part = number[part] >= 0 ? number[part] : number[part] = count++;
  return parts;
}

bool SearchForMeetings(const Elements& elements, const ZEOTolerance& tolerance, Search search,
                       std::vector<Meeting>& meetings) {
  meetings.clear();
  if (elements.GetNbElements() == 0) return true;
  const ZEOMathBox box = GetBox(elements);
  if (box.IsEmpty()) return false;
  MeetingFinder finder(elements, tolerance, box);
  meetings = search == Search::AlsoContacts ? finder.Run(true, {}) : finder.FindCrossings();
  if (search != Search::AlsoContactsOfParts) return true;

  const RawVector<int> parts = GetParts(elements);
  if (std::equal(parts.begin() + 1, parts.end(), parts.begin())) return true;
  for (const Meeting& meeting : finder.Run(true, parts))
    if (meeting.kind != ZEOPolyMeeting::Crossing) meetings.push_back(meeting);
  return true;
}

}  // namespace

bool FindMeetings(const Elements& elements, const ZEOTolerance& tolerance, Search search,
                  std::vector<Meeting>& meetings) {
  constexpr int Few = 2000;
  const auto run = [&] { return SearchForMeetings(elements, tolerance, search, meetings); };
  return elements.GetNbElements() < Few ? RunOnThisThread(run) : run();
}

bool FindCrossingsOfSome(const Elements& elements, const ZEOTolerance& tolerance,
                         std::span<const unsigned char> isAsked, std::vector<Meeting>& meetings) {
  meetings.clear();
  const ZEOMathBox box = GetBox(elements);
  if (box.IsEmpty()) return false;
  const auto getGroup = [&](int e) { return isAsked[e] ? BoxTree::Everyone : 0; };
  meetings =
      MeetingFinder(elements, tolerance, box).Run(false, Tabulate(elements.GetNbElements(), LongBlock, getGroup));
  return true;
}

}  // namespace Checks
