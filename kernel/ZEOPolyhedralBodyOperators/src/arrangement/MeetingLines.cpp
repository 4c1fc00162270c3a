#include "MeetingLines.h"

#include <algorithm>
#include <array>
#include <queue>

#include "CutSides.h"
#include "UnionFind.h"

namespace Arrangement {

namespace {

using Core = ZEOPolyArrangement::Core;

double GetLength(const Core& core, Bar bar) {
  return core.mesh->GetPosition(bar.a).DistanceTo(core.mesh->GetPosition(bar.b));
}

// Returns the height vector over the bar of each of the operand's triangles around it.
std::vector<ZEOMathVector> GetHeights(const Core& core, int bar, const Cutter& operand) {
  std::vector<ZEOMathVector> heights;
  for (const BarUse& use : core.cutters.GetUsesOn(bar, operand))
    heights.push_back(core.mesh->GetHeight(use.triangle, use.bar));
  return heights;
}

double GetNarrowWidth(const Core& core) { return Limits::LowTriangle * core.options.GetEffectiveTolerance(); }

bool IsAnyLow(const Core& core, const std::vector<ZEOMathVector>& heights) {
  const double width = GetNarrowWidth(core);
  return std::ranges::any_of(heights, [width](const ZEOMathVector& height) { return height.Norm() < width; });
}

}  // namespace

bool HasNeedles(const Core& core, int bar, const Cutter& operand) {
  return IsAnyLow(core, GetHeights(core, bar, operand));
}

bool IsDoubtful(const Core& core, int bar, const Cutter& one, const Cutter& two) {
  const std::vector<ZEOMathVector> heights = GetHeights(core, bar, one), others = GetHeights(core, bar, two);
  if (IsAnyLow(core, heights) || IsAnyLow(core, others)) return true;
  const double width = GetNarrowWidth(core);
  for (const ZEOMathVector& height : heights)
    for (const ZEOMathVector& other : others)
      if (height != other && height * other > 0 &&
          (height ^ other).Norm() < width * std::max(height.Norm(), other.Norm()))
        return true;
  return false;
}

// The unreliable bars as a graph, whose nodes are their vertices. Lines are closed by finding paths in it.
//
// Example: a square pin stands through a plate. One of its sides has a ledge that lies in the surface of the plate and
// is narrower than Limits::NarrowArea:
//
//   a-----------b   the ledge
//   d-----------c   from here on, the pin continues below the plate
//   |           |
//   +-----------+
//
// At the other three sides of the pin, the triangles are reliable: the line arrives at c and leaves at d. The triangles
// around the ledge would lead it over a and b, as around a wide area. But in a narrow one, it takes the shortest path.
//
//   step              what it decides                                            in the example
//   FindCommonAreas   which patches lie on both operands, connected to areas     the ledge is one
//   FindBars          which bars are links of the graph: those with unreliable   the four bars around the ledge
//                     triangles, and those around narrow areas. Links along
//                     which a line divides nothing count as ten times as long
//   FindShortBars-    also the bars over which a wire continues that aren't      none
//   OfWires           its own
//   MakeGraph         the first direction of the line at each link, where its    0: the links are around an area
//                     triangles show one
//   CountLines        for each node, `flow`: the lines that arrive, less those   1 at c, -1 at d, 0 at a and b
//                     that leave; `isEnd`: whether lines may end there
//   JoinNodes         which links are connected, also through areas, and         the ledge is passed
//                     whether a line reaches them along reliable bars
//   ConnectLines      the direction at the links that lines reach, by the        the line runs from c to d
//                     shortest paths that bring `flow` to 0
//   DecideOtherBars   the direction at all other links                           none
class MeetingLines::Finder {
 public:
  Finder(const Core& core, const Cutter& one, const Cutter& two, MeetingLines& lines)
      : _core(core), _cutters(core.cutters), _one(one), _two(two), _lines(lines), _commonBars(lines._common) {}

  void Run() {
    FindCommonAreas();
    FindBars();
    FindShortBarsOfWires();
    if (_link.empty()) return;
    MakeGraph();
    CountLines();
    JoinNodes();
    ConnectLines();
    DecideOtherBars();
  }

 private:
  // A detour that is up to ten times as long is still better than a path that divides nothing, or one beside a wire.
  static constexpr double Detour = 10;

  struct Link {
    int bar, area;
    int from, to;  // nodes
    double length;
    bool isOfWire = false;
    int found = -1;  // index in `_lines._bar`
  };
  struct Node {
    int vertex;
    int flow = 0;            // number of lines that arrive here, less those that leave
    bool isReached = false;  // a line arrives or leaves along a reliable bar
    bool isEnd = false;      // lines may end here: at a border, a fold, or the border of a wide common area
    bool isAtArea = false;   // at a narrow common area
    int outline = -1;        // the lowest node of all that are connected over links
    int group = -1;          // the lowest node of all that are connected over links and areas
    double way = 1e300;      // during a search: length of the shortest path to here, and its last link
    const Link* last = nullptr;
  };

  // Finds the patches that lie on both operands, and the areas that connected ones form.
  void FindCommonAreas() {
    for (const int patch : _cutters.GetExtent(_two).patch)
      if (_cutters.GetOrientationOn(patch, _one) != 0) _common.push_back(patch);
    if (_common.empty()) return;
    UnionFind areas(static_cast<int>(_common.size()));
    for (const int bar : _commonBars) {
      int first = -1;
      for (const BarUse& use : _cutters.GetUsesOn(bar, _one))
        if (const int number = FindCommon(_core.GetPatch(use)); number >= 0)
          areas.Join(first < 0 ? first = number : first, number);
    }
    for (int i = 0; i < std::ssize(_common); ++i) _area.push_back(areas.Find(i));
  }
  // Returns the rank of a patch among the common ones, or -1.
  int FindCommon(int patch) const {
    const auto found = std::ranges::lower_bound(_common, patch);
    return found != _common.end() && *found == patch ? static_cast<int>(found - _common.begin()) : -1;
  }

  // Numbers of the operands' triangles around a bar.
  struct TrianglesAround {
    int one = 0, two = 0, common = 0;
    int area = -1;  // number of the area to which one of the common triangles belongs
    bool IsMeeting() const { return one > 0 && two > 0; }
  };
  TrianglesAround CountAround(int bar) const {
    TrianglesAround around;
    for (const BarUse& use : _cutters.GetUsesOn(bar, _one, _two)) {
      const int patch = _core.GetPatch(use);
      const bool isOnOne = _cutters.GetOrientationOn(patch, _one) != 0;
      const bool isOnTwo = _cutters.GetOrientationOn(patch, _two) != 0;
      around.one += isOnOne;
      around.two += isOnTwo;
      if (!isOnOne || !isOnTwo) continue;
      ++around.common;
      around.area = _area[FindCommon(patch)];
    }
    return around;
  }

  // Returns whether a line along the bar would divide nothing, since one of the operands has a single patch there.
  bool IsInsidePatch(int bar) const {
    return std::ranges::any_of(std::array{_one, _two}, [&](const Cutter& operand) {
      const Cutters::Uses uses = _cutters.GetUsesOn(bar, operand);
      return std::ranges::all_of(uses,
                                 [&](const BarUse& use) { return _core.GetPatch(use) == _core.GetPatch(uses[0]); });
    });
  }

  // Returns whether the mark stands for a free edge of the operand.
  bool IsOfWire(const Core::BarMark& mark, const Cutter& wire) const {
    return mark.operand == wire.operand && _core.operand[mark.operand]->edge[mark.edge].isFree;
  }
  // Returns for each vertex whether it is on a wire of the operand. Returns nothing if there are no wires.
  std::vector<unsigned char> FindWireVertices(const Cutter& operand) const {
    std::vector<unsigned char> isOnWire;
    if (!_cutters.GetExtent(operand).hasWires) return isOnWire;
    for (const Core::BarMark& mark : _core.barMark) {
      if (!IsOfWire(mark, operand)) continue;
      isOnWire.resize(_core.mesh->GetNbVertices());
      isOnWire[mark.bar.a] = isOnWire[mark.bar.b] = 1;
    }
    return isOnWire;
  }

  // Returns the bars along which the wire leaves the surface, as pairs of vertices: each bar in both directions,
  // sorted.
  std::vector<std::pair<int, int>> FindLeavingBars(const Cutter& wire) const {
    std::vector<Bar> common;
    for (const int i : _commonBars) common.push_back(_core.bar[i].bar);
    std::ranges::sort(common);
    std::vector<std::pair<int, int>> leaving;
    for (const Core::BarMark& mark : _core.barMark) {
      if (!IsOfWire(mark, wire) || std::ranges::binary_search(common, mark.bar)) continue;
      leaving.emplace_back(mark.bar.a, mark.bar.b);
      leaving.emplace_back(mark.bar.b, mark.bar.a);
    }
    std::ranges::sort(leaving);
    return leaving;
  }
  // Returns whether one of the bars leaves `from` in the direction of `to`.
  bool IsLeavingTowards(const std::vector<std::pair<int, int>>& leaving, int from, int to) const {
    constexpr double Along = 0.99;
    const auto getWay = [&](int end) {
      ZEOMathVector direction = _core.mesh->GetPosition(end) - _core.mesh->GetPosition(from);
      direction.Normalize();
      return direction;
    };
    return std::ranges::any_of(std::ranges::equal_range(leaving, from, {}, &std::pair<int, int>::first),
                               [&](const auto& bar) { return getWay(bar.second) * getWay(to) > Along; });
  }

  // Finds bars on which a wire continues although they aren't its own. Snapping can lead a wire and the surface below
  // it along different paths to the same vertices. The line then follows the bars of the surface. The wire's own bars
  // are reliable.
  void FindShortBarsOfWires() {
    for (const auto& [wire, surface] : {std::pair(_one, _two), std::pair(_two, _one)}) {
      const std::vector<unsigned char> isOnWire = FindWireVertices(wire);
      if (isOnWire.empty()) continue;
      const std::vector<std::pair<int, int>> leaving = FindLeavingBars(wire);
      for (const int i : _commonBars) {
        const Bar bar = _core.bar[i].bar;
        const auto isOwn = [&](const Core::BarMark& mark) { return IsOfWire(mark, wire); };
        if (!isOnWire[bar.a] || !isOnWire[bar.b] || std::ranges::any_of(_core.GetMarks(_core.bar[i]), isOwn)) continue;
        const TrianglesAround around = CountAround(i);
        const double length = GetLength(_core, bar);
        const bool isShortCut = _core.GetMarks(_core.bar[i]).empty() &&
                                std::ranges::binary_search(_core.regions.edgeBar, bar) &&
                                IsLeavingTowards(leaving, bar.a, bar.b) && IsLeavingTowards(leaving, bar.b, bar.a);
        if ((surface == _one ? around.one : around.two) > 0 &&
            (length < Limits::WireDetour * _core.options.GetEffectiveTolerance() || isShortCut))
          _link.push_back({i, -1, -1, -1, Detour * length, true});
      }
    }
  }

  // Finds the bars whose triangles are unreliable, and the outlines of narrow common areas.
  void FindBars() {
    const double width = Limits::NarrowArea * _core.options.GetEffectiveTolerance();
    std::vector<double> size(_area.size()), outline(_area.size());
    for (int i = 0; i < std::ssize(_area); ++i) size[_area[i]] += _core.GetArea(_common[i]);
    std::vector<std::pair<Link, bool>> met;  // and whether its triangles are unreliable
    for (const int i : _commonBars) {
      const TrianglesAround around = CountAround(i);
      if (!around.IsMeeting()) continue;
      const double length = GetLength(_core, _core.bar[i].bar);
      if (around.common == 1) outline[around.area] += length;
      met.push_back(
          {{i, around.common == 1 ? around.area : -1, -1, -1, length}, Arrangement::IsDoubtful(_core, i, _one, _two)});
    }
    for (const auto& [link, isDoubtful] : met) {
      if (link.area >= 0 ? 2 * size[link.area] >= width * outline[link.area] : !isDoubtful) continue;
      _link.push_back(link);
      if (IsInsidePatch(link.bar)) _link.back().length *= Detour;
    }
  }

  void MakeGraph() {
    std::vector<int> vertices;
    for (const Link& link : _link)
      vertices.insert(vertices.end(), {_core.bar[link.bar].bar.a, _core.bar[link.bar].bar.b});
    std::ranges::sort(vertices);
    vertices.erase(std::ranges::unique(vertices).begin(), vertices.end());
    for (int vertex : vertices) _node.push_back({vertex});
    for (const Link& link : _link) _lines._bar.push_back({link.bar});
    std::ranges::sort(_lines._bar, {}, &FoundBar::number);
    _lines._bar.erase(std::ranges::unique(_lines._bar, {}, &FoundBar::number).begin(), _lines._bar.end());
    for (std::size_t i = 0, count = _link.size(); i < count; ++i) {
      Link& link = _link[i];
      link.from = FindNode(_core.bar[link.bar].bar.a);
      link.to = FindNode(_core.bar[link.bar].bar.b);
      link.found = static_cast<int>(std::ranges::lower_bound(_lines._bar, link.bar, {}, &FoundBar::number) -
                                    _lines._bar.begin());
      FoundBar& found = GetFound(link);
      found.isOfWire = link.isOfWire;
      // Starts with what the triangles show: it is mostly right, also where lines run side by side.
      if (link.area < 0 && !link.isOfWire && !IsOnBorder(link.bar))
        found.sense = static_cast<signed char>(FindMeetingSense(_core, link.bar, _one, _two));
      const Link back{link.bar, link.area, link.to, link.from, link.length, link.isOfWire, link.found};
      _link.push_back(back);
    }
    std::ranges::stable_sort(_link, {}, &Link::from);
  }
  FoundBar& GetFound(const Link& link) const { return _lines._bar[link.found]; }
  // Returns the node of a vertex, or -1 if none of the bars ends there.
  int FindNode(int vertex) const {
    const auto found = std::ranges::lower_bound(_node, vertex, {}, &Node::vertex);
    return found != _node.end() && found->vertex == vertex ? static_cast<int>(found - _node.begin()) : -1;
  }

  // Counts the lines that arrive at each node, less those that leave it, and finds the nodes where lines may end.
  void CountLines() {
    for (const int i : _commonBars) {
      const Bar bar = _core.bar[i].bar;
      const int a = FindNode(bar.a), b = FindNode(bar.b);
      if (a < 0 && b < 0) continue;
      const FoundBar* found = _lines.Find(i);
      const int sense = found ? found->sense : FindMeetingSense(_core, i, _one, _two);
      const int nbCommon = CountAround(i).common;
      for (const auto& [node, flow] : {std::pair(a, -sense), std::pair(b, sense)}) {
        if (node < 0) continue;
        _node[node].flow += flow;
        _node[node].isReached |= flow != 0 && !found;
        _node[node].isEnd |= !found && nbCommon == 1;
        _node[node].isAtArea |= found && nbCommon > 0;
      }
    }
    // Wires may leave a surface anywhere.
    for (const Cutter& operand : {_one, _two})
      if (const std::vector<unsigned char> isOnWire = FindWireVertices(operand); !isOnWire.empty())
        for (Node& node : _node) node.isEnd |= isOnWire[node.vertex] != 0;
    // Where a surface touches itself, one line stands for several, which may have opposite directions. So lines may end
    // there. But through narrow common areas they continue, however many triangles meet there.
    for (Node& node : _node)
      for (const Cutter& operand : {_one, _two}) {
        const std::vector<int>& fold = _cutters.GetExtent(operand.operand).fold;
        node.isEnd |= _cutters.GetExtent(operand).EndsAt(node.vertex) ||
                      (!node.isAtArea && std::ranges::binary_search(fold, node.vertex));
      }
  }

  bool IsOnBorder(int bar) const {
    return std::ranges::any_of(std::array{_one, _two}, [&](const Cutter& operand) {
      return _cutters.GetExtent(operand).EndsAlong(_core.bar[bar].bar, bar);
    });
  }

  // Closes the gaps between nodes where lines arrive and nodes where they leave. Lines that still end where they may
  // not are wrong: they are connected as well, or taken back.
  void ConnectLines() {
    for (int i = 0; i < std::ssize(_node); ++i)
      while (_node[i].flow > 0 && Walk(i, Ways::Free, [](const Node& node) { return node.flow < 0; })) continue;
    for (int i = 0; i < std::ssize(_node); ++i)
      while (_node[i].flow > 0 && !_node[i].isEnd &&
             Walk(i, Ways::All, [](const Node& node) { return node.flow < 0 && !node.isEnd; }))
        continue;
    for (int i = 0; i < std::ssize(_node); ++i)
      while (_node[i].flow != 0 && !_node[i].isEnd &&
             Walk(i, Ways::All, [](const Node& node) { return node.flow != 0 || node.isEnd; }))
        continue;
  }

  // Adds a line along the shortest path from a node to one that passes the test. Returns false if there is no path. The
  // line never follows another line in the same direction. With `Ways::All`, it may run against another one, and both
  // are removed there.
  enum class Ways { Free, All };
  template <class Test>
  bool Walk(int start, Ways ways, Test&& isTarget) {
    const int sense = _node[start].flow > 0 ? 1 : -1;
    const auto isOpen = [&](const Link& link) {
      const int taken = GetFound(link).sense * (link.from < link.to ? sense : -sense);
      return taken == 0 || (taken < 0 && ways == Ways::All);
    };
    const std::vector<const Link*> path = FindWay(start, isTarget, isOpen);
    if (path.empty()) return false;
    Node& end = _node[path.front()->to];
    for (const Link* link : path)
      GetFound(*link).sense += static_cast<signed char>(link->from < link->to ? sense : -sense);
    _node[start].flow -= sense;
    if (end.flow != 0) end.flow += end.flow > 0 ? -1 : 1;
    return true;
  }

  // Dijkstra's algorithm. Returns the links of the shortest path, from its end back to the start. Returns nothing if no
  // node passes the test.
  template <class Test, class Open>
  std::vector<const Link*> FindWay(int start, Test&& isTarget, Open&& isOpen) {
    using Entry = std::pair<double, int>;
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
    std::vector<int> reached{start};
    std::vector<const Link*> path;
    _node[start].way = 0;
    open.emplace(0, start);
    while (!open.empty() && path.empty()) {
      const auto [length, number] = open.top();
      open.pop();
      if (length > _node[number].way) continue;
      if (number != start && isTarget(_node[number]))
        for (const Link* link = _node[number].last; link; link = _node[link->from].last) path.push_back(link);
      for (const Link& link : std::ranges::equal_range(_link, number, {}, &Link::from)) {
        Node& next = _node[link.to];
        if (length + link.length >= next.way || !isOpen(link)) continue;
        next.way = length + link.length;
        next.last = &link;
        reached.push_back(link.to);
        open.emplace(next.way, link.to);
      }
    }
    for (int node : reached) {
      _node[node].way = 1e300;
      _node[node].last = nullptr;
    }
    return path;
  }

  // Groups areas whose outlines touch. Lines that reach one area of a group pass through the whole group.
  void JoinNodes() {
    UnionFind outlines(static_cast<int>(_node.size())), groups(static_cast<int>(_node.size()));
    std::vector<int> nodeOf(_area.size(), -1);  // by area
    for (const Link& link : _link) {
      outlines.Join(link.from, link.to);
      groups.Join(link.from, link.to);
      if (link.area < 0) continue;
      int& node = nodeOf[link.area];
      if (node < 0) node = link.from;
      groups.Join(node, link.from);
    }
    std::vector<unsigned char> isPassed(_node.size());
    for (int i = 0; i < std::ssize(_node); ++i) {
      _node[i].outline = outlines.Find(i);
      _node[i].group = groups.Find(i);
      isPassed[_node[i].group] |= _node[i].isReached;
    }
    for (const Link& link : _link) GetFound(link).isPassed = isPassed[_node[link.from].group];
    for (int i = 0; i < std::ssize(_area); ++i)
      if (const int node = nodeOf[_area[i]]; node >= 0 && isPassed[_node[node].group])
        _lines._passedPatch.push_back(_common[i]);
  }

  // Decides about the bars where no line passes. The triangles decide there as usual, but a narrow area keeps only one
  // side of its outline: a ring keeps one of its two outlines, any other area one of the two paths from tip to tip.
  void DecideOtherBars() {
    std::vector<std::vector<int>> groups(_node.size());
    const auto keep = [&](const Link& link) {
      GetFound(link).sense = static_cast<signed char>(FindMeetingSense(_core, link.bar, _one, _two));
    };
    for (const Link& link : _link)
      if (_lines.IsPassed(link.bar))
        continue;
      else if (link.area >= 0)
        groups[_node[link.from].group].push_back(link.from);
      else
        GetFound(link).isFound = false;
    for (const std::vector<int>& nodes : groups) {
      if (nodes.empty()) continue;
      const int outline = _node[nodes[0]].outline;
      if (std::ranges::all_of(nodes, [&](int node) { return _node[node].outline == outline; })) {
        const int tip = FindFarthest(nodes, nodes[0]), other = FindFarthest(nodes, tip);
        const auto isOther = [&](const Node& node) { return &node == &_node[other]; };
        for (const Link* link : FindWay(tip, isOther, [](const Link&) { return true; })) keep(*link);
        continue;
      }
      for (int node : nodes)
        if (_node[node].outline == outline)
          for (const Link& link : std::ranges::equal_range(_link, node, {}, &Link::from)) keep(link);
    }
  }
  int FindFarthest(const std::vector<int>& nodes, int from) const {
    const auto place = [&](int node) { return _core.mesh->GetPosition(_node[node].vertex); };
    return *std::ranges::max_element(nodes, {}, [&](int node) { return place(node).DistanceTo(place(from)); });
  }

  const Core& _core;
  const Cutters& _cutters;
  Cutter _one, _two;
  MeetingLines& _lines;
  const std::vector<int>& _commonBars;  // bars on both operands: these meet nowhere else
  std::vector<int> _common;             // patches on both operands, sorted
  std::vector<int> _area;               // by rank in `_common`: the lowest rank that is connected with it
  std::vector<Node> _node;              // sorted by vertex
  std::vector<Link> _link;              // sorted by `from`; each bar in both directions
};

MeetingLines::MeetingLines(const Core& core, const Cutter& one, const Cutter& two) {
  const std::vector<int>& others = core.cutters.GetExtent(one).bar;
  std::ranges::copy_if(core.cutters.GetExtent(two).bar, std::back_inserter(_common),
                       [&](int bar) { return std::ranges::binary_search(others, bar); });
  Finder(core, one, two, *this).Run();
}

}  // namespace Arrangement
