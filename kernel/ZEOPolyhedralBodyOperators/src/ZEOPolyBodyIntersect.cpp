#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "arrangement/UnionFind.h"

namespace {

using PatchAtBar = ZEOPolyArrangement::PatchAtBar;

// The areas in which operand 0 and another operand coincide. The two meet along the border of such an area, and inside
// it where a wall of one of them stands on it.
class CommonAreas {
 public:
  // `bars` are those at which both operands are, in ascending order.
  CommonAreas(const ZEOPolyArrangement& arrangement, int other, const std::vector<int>& bars)
      : _arrangement(arrangement), _other(other) {
    const int count = arrangement.GetNbPatches();
    _isCommon.resize(count);
    for (int patch = 0; patch < count; ++patch)
      _isCommon[patch] = arrangement.GetOrientationOn(patch, 0) != 0 && arrangement.GetOrientationOn(patch, other) != 0;
    if (std::ranges::count(_isCommon, 1) == 0) return;
    Arrangement::UnionFind areas(count);
    for (const int bar : bars) Inspect(bar, areas);
    SetSenses(areas);
  }

  bool IsCommon(int patch) const { return _isCommon[patch] != 0; }
  // Returns the direction of the meeting line along a bar: 1 or -1 as for other lines, 0 if there is no line. Null if
  // the bar isn't at a common area.
  const short* FindSense(int bar) const {
    const auto found = std::ranges::lower_bound(_line, bar, {}, &Line::bar);
    return found != _line.end() && found->bar == bar ? &found->sense : nullptr;
  }

 private:
  struct Line {
    int bar, patch;  // one of the common patches there
    short sense;
    bool isBorder;
    double length;
    // For a border: 1 if the area is on its left on operand 0, -1 if on its right, 0 if the normals don't show it.
    int side;
  };

  void Inspect(int bar, Arrangement::UnionFind& areas) {
    std::vector<PatchAtBar> around = _arrangement.GetPatchesAtBar(bar);
    const auto isCommon = [this](const PatchAtBar& at) { return _isCommon[at.patch] != 0; };
    std::ranges::rotate(around, std::ranges::find_if(around, isCommon));
    if (around.empty() || !isCommon(around[0])) return;
    for (const PatchAtBar& at : around)
      if (isCommon(at)) areas.Join(around[0].patch, at.patch);
    int start, end;
    _arrangement.GetBarVertices(bar, start, end);
    const double length = _arrangement.GetPosition(start).DistanceTo(_arrangement.GetPosition(end));
    if (std::ranges::count_if(around, isCommon) > 1)
      _line.push_back({bar, around[0].patch, GetSenseOfWall(around), false, length, 0});
    else if (const int sense = GetSenseOfNormals(around); sense != 0)
      _line.push_back({bar, around[0].patch, static_cast<short>(sense), true, length, sense * GetSide(around[0], 0)});
    else
      _line.push_back({bar, around[0].patch, GetSide(around[0], 0), true, length, 0});
  }

  // Returns 1 if the patch lies on the left of the bar, seen from the tips of the operand's normals, -1 if it lies on
  // the right.
  short GetSide(const PatchAtBar& at, int operand) const {
    return static_cast<short>((at.isLeft ? 1 : -1) * _arrangement.GetOrientationOn(at.patch, operand));
  }

  // Returns whether the patch lies on the skin of the operand. Pairs of faces of one operand that coincide bound
  // nothing, and faces between two volumes of a solid are inside it.
  bool IsOnSkin(int patch, int operand) const {
    int nbFaces = 0;
    for (const ZEOPolyArrangement::Source& source : _arrangement.GetPatchSources(patch)) {
      if (source.operand != operand) continue;
      int nbVolumes = 0;
      for (ZEOPolyFaceVolumeIterator it(static_cast<const ZEOPolyFace*>(source.cell)); !it.End(); ++it) ++nbVolumes;
      nbFaces += nbVolumes < 2;
    }
    return nbFaces % 2 != 0;
  }

  // Returns the direction of a line inside a common area, along which a wall leaves that area. 0 if there is no wall.
  short GetSenseOfWall(const std::vector<PatchAtBar>& around) const {
    for (const int operand : {0, _other}) {
      const auto isOnSkin = [&](const PatchAtBar& at) { return IsOnSkin(at.patch, operand); };
      if (std::ranges::count_if(around, isOnSkin) < 3) continue;
      const auto isWall = [&](const PatchAtBar& at) { return !_isCommon[at.patch] && isOnSkin(at); };
      const auto wall = std::ranges::find_if(around, isWall);
      if (wall == around.end()) continue;
      const auto next = std::find_if(wall, around.end(), [this](const auto& at) { return _isCommon[at.patch] != 0; });
      const int sense = GetSide(*wall, operand) * GetSide(next == around.end() ? around[0] : *next, _other - operand);
      return static_cast<short>(operand == 0 ? sense : -sense);
    }
    return 0;
  }

  // Returns the direction at the border of a common area, from the product of the normals with which the operands
  // continue beyond it. 0 if one of them ends there. The common patch comes first in `around`.
  int GetSenseOfNormals(const std::vector<PatchAtBar>& around) const {
    int sum = 0;
    for (auto one = around.begin() + 1; one != around.end(); ++one) {
      if (!IsOnSkin(one->patch, 0)) continue;
      for (auto two = around.begin() + 1; two != around.end(); ++two)
        if (IsOnSkin(two->patch, _other)) sum += (one < two ? 1 : -1) * GetSide(*one, 0) * GetSide(*two, _other);
    }
    return (sum > 0) - (sum < 0);
  }

  // Sets the direction of the lines along borders of common areas. Where an operand ends there, the line runs the same
  // way around as most of the rest of the border. Areas no wider than the tolerance don't count as common: surfaces
  // just cross there.
  void SetSenses(Arrangement::UnionFind& areas) {
    struct Area {
      double size = 0, border = 0, onLeft = 0;
    };
    std::vector<Area> area(areas.GetCount());
    for (int patch = 0; patch < areas.GetCount(); ++patch)
      if (_isCommon[patch]) area[areas.Find(patch)].size += _arrangement.GetArea(patch);
    for (const Line& line : _line) {
      if (!line.isBorder) continue;
      area[areas.Find(line.patch)].border += line.length;
      area[areas.Find(line.patch)].onLeft += line.side * line.length;
    }
    const double width = 4 * _arrangement.GetOptions().GetEffectiveTolerance();
    std::erase_if(_line, [&](const Line& line) {
      const Area& own = area[areas.Find(line.patch)];
      return 2 * own.size < width * own.border;
    });
    constexpr double clear = 0.01;
    for (Line& line : _line)
      if (const Area& own = area[areas.Find(line.patch)];
          line.isBorder && line.side == 0 && own.onLeft < -clear * own.border)
        line.sense = static_cast<short>(-line.sense);
  }

  const ZEOPolyArrangement& _arrangement;
  int _other;
  std::vector<unsigned char> _isCommon;  // by patch
  std::vector<Line> _line;               // by bar
};

bool Has(const ZEOPolyArrangement::Sources& sources, int operand) {
  return std::ranges::find(sources, operand, &ZEOPolyArrangement::Source::operand) != sources.end();
}

// How operand 0 meets another operand.
class Meeting {
 public:
  // `bars` are those at which both operands are, in ascending order.
  Meeting(const ZEOPolyArrangement& arrangement, int other, const std::vector<int>& bars)
      : _arrangement(arrangement),
        _other(other),
        _isAtCommonBar(arrangement.GetNbVertices()),
        _sense(arrangement.GetNbBars()),
        _areas(arrangement, other, bars) {
    for (const int bar : bars) {
      int start, end;
      arrangement.GetBarVertices(bar, start, end);
      _isAtCommonBar[start] = _isAtCommonBar[end] = 1;
      const short* sense = _areas.FindSense(bar);
      _sense[bar] = static_cast<signed char>(sense ? *sense : arrangement.GetMeetingSense(0, other, bar));
    }
  }

  int GetOther() const { return _other; }
  // Returns 1 or -1 if the operands meet along the bar, in its direction or against it, otherwise 0.
  short GetSense(int bar) const { return _sense[bar]; }
  bool IsAtCommonBar(int vertex) const { return _isAtCommonBar[vertex] != 0; }
  // Returns whether the operands only touch at the vertex.
  bool IsPoint(int vertex, const ZEOPolyArrangement::Sources& sources) const {
    return !IsAtCommonBar(vertex) && Has(sources, 0) && Has(sources, _other) &&
           std::ranges::none_of(_arrangement.GetPatchesAtVertex(vertex),
                                [this](int patch) { return _areas.IsCommon(patch); });
  }

 private:
  const ZEOPolyArrangement& _arrangement;
  int _other;
  std::vector<unsigned char> _isAtCommonBar;  // by vertex
  std::vector<signed char> _sense;            // by bar
  CommonAreas _areas;
};

std::vector<Meeting> FindMeetings(const ZEOPolyArrangement& arrangement) {
  std::vector<std::vector<int>> common(arrangement.GetNbOperands());  // bars, by operand
  for (int bar = 0; bar < arrangement.GetNbBars(); ++bar) {
    const ZEOPolyArrangement::Sources sources = arrangement.GetBarSources(bar);
    if (sources.empty() || sources.front().operand != 0) continue;
    for (const ZEOPolyArrangement::Source& source : sources)
      if (common[source.operand].empty() || common[source.operand].back() != bar) common[source.operand].push_back(bar);
  }
  std::vector<Meeting> meetings;
  for (int other = 1; other < arrangement.GetNbOperands(); ++other)
    meetings.emplace_back(arrangement, other, common[other]);
  return meetings;
}

bool IsAnyPoint(const std::vector<Meeting>& meetings, const ZEOPolyArrangement& arrangement, int vertex) {
  if (std::ranges::all_of(meetings, [&](const Meeting& meeting) { return meeting.IsAtCommonBar(vertex); }))
    return false;
  const ZEOPolyArrangement::Sources sources = arrangement.GetVertexSources(vertex);
  return std::ranges::any_of(meetings, [&](const Meeting& meeting) { return meeting.IsPoint(vertex, sources); });
}

// Gives lines that continue each other one direction, since they become one wire. Where their faces would give them
// opposite directions, the longer part decides.
void AlignLines(const ZEOPolyArrangement& arrangement, std::vector<signed char>& sense) {
  std::vector<std::pair<int, int>> at;  // vertex and bar
  const auto getEnds = [&](int bar) {
    std::array<int, 2> ends;
    arrangement.GetBarVertices(bar, ends[0], ends[1]);
    return ends;
  };
  for (int bar = 0; bar < std::ssize(sense); ++bar)
    if (sense[bar] != 0)
      for (const int vertex : getEnds(bar)) at.emplace_back(vertex, bar);
  std::ranges::sort(at);

  std::vector<unsigned char> isDone(sense.size());
  for (const auto& [from, first] : at) {
    if (std::exchange(isDone[first], 1)) continue;
    std::vector<std::pair<int, signed char>> line{{first, 1}};  // with the direction along each bar
    double along = 0;
    bool isTorn = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
      const auto [bar, way] = line[i];
      const std::array<int, 2> ends = getEnds(bar);
      along += way * sense[bar] * arrangement.GetPosition(ends[0]).DistanceTo(arrangement.GetPosition(ends[1]));
      isTorn |= way * sense[bar] != sense[first];
      for (const int end : {0, 1}) {
        const auto bars = std::ranges::equal_range(at, ends[end], {}, &std::pair<int, int>::first);
        if (bars.size() != 2) continue;
        const int next = bars[0].second == bar ? bars[1].second : bars[0].second;
        const bool isTurned = getEnds(next)[end] == ends[end];
        if (!std::exchange(isDone[next], 1)) line.emplace_back(next, isTurned ? -way : way);
      }
    }
    if (!isTorn) continue;
    for (const auto& [bar, way] : line) sense[bar] = along < 0 ? -way : way;
  }
}

class MeetingRule : public ZEOPolyArrangementRule {
 public:
  explicit MeetingRule(const ZEOPolyArrangement& arrangement)
      : _meetings(FindMeetings(arrangement)), _sense(arrangement.GetNbBars()) {
    for (const Meeting& meeting : _meetings)
      for (int bar = 0; bar < std::ssize(_sense); ++bar)
        if (_sense[bar] == 0) _sense[bar] = static_cast<signed char>(meeting.GetSense(bar));
    AlignLines(arrangement, _sense);
    _isOnLine.resize(arrangement.GetNbVertices());
    for (int bar = 0, start, end; bar < std::ssize(_sense); ++bar) {
      if (_sense[bar] == 0) continue;
      arrangement.GetBarVertices(bar, start, end);
      _isOnLine[start] = _isOnLine[end] = 1;
    }
  }

  short KeepBar(const ZEOPolyArrangement&, int bar) const override { return _sense[bar]; }
  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    return !_isOnLine[vertex] && IsAnyPoint(_meetings, arrangement, vertex);
  }
  bool IsSourceOfEdge(int bar, int operand) const override {
    return operand == 0 || _meetings[operand - 1].GetSense(bar) != 0;
  }

 private:
  std::vector<Meeting> _meetings;
  std::vector<signed char> _sense;       // by bar
  std::vector<unsigned char> _isOnLine;  // by vertex: an end of a kept bar
};

// The points at which wires of operand 0 run along another operand. Each wire is treated as if it were alone: where one
// lies on the other operand, wires that cross it there get their points all the same.
class PointsAtStretches {
 public:
  // With `hasEnds`, also finds where wires begin or cease to run along the other operand.
  PointsAtStretches(const ZEOPolyArrangement& arrangement, const Meeting& meeting, bool hasEnds) {
    std::vector<Arrival> arrivals = FindArrivals(arrangement, meeting);
    std::ranges::sort(arrivals);
    for (auto begin = arrivals.begin(), end = begin; begin != arrivals.end(); begin = end) {
      end = std::find_if(begin, arrivals.end(), [&](const Arrival& other) { return other.vertex != begin->vertex; });
      if (hasEnds ? IsEndOrCrossed({begin, end}) : IsCrossing({begin, end})) _point.push_back(begin->vertex);
    }
    if (hasEnds) AddStartsOfRings(arrangement, meeting);
  }

  bool Contains(int vertex) const { return std::ranges::binary_search(_point, vertex); }

 private:
  // A bar that ends at a vertex. `wire` identifies the wire by what holds it together there: an edge, or the vertex at
  // which edges end. Null means the short cut of a wire that leaves the other operand for a moment.
  struct Arrival {
    int vertex, operand;
    const ZEOPolyCell* wire;
    int bar;
    bool isLying;
    friend auto operator<=>(const Arrival&, const Arrival&) = default;
  };
  using Arrivals = std::span<const Arrival>;

  // Collects the bars at all vertices where wires run along the other operand.
  static std::vector<Arrival> FindArrivals(const ZEOPolyArrangement& arrangement, const Meeting& meeting) {
    std::vector<unsigned char> isAtStretch(arrangement.GetNbVertices());
    std::array<int, 2> ends;
    for (int bar = 0; bar < arrangement.GetNbBars(); ++bar) {
      if (meeting.GetSense(bar) == 0) continue;
      arrangement.GetBarVertices(bar, ends[0], ends[1]);
      for (const int vertex : ends) isAtStretch[vertex] = 1;
    }
    std::vector<Arrival> arrivals;
    for (int bar = 0; bar < arrangement.GetNbBars(); ++bar) {
      const bool isLying = meeting.GetSense(bar) != 0;
      arrangement.GetBarVertices(bar, ends[0], ends[1]);
      if (!isAtStretch[ends[0]] && !isAtStretch[ends[1]]) continue;
      const ZEOPolyArrangement::Sources sources = arrangement.GetBarSources(bar);
      for (const int vertex : ends) {
        if (!isAtStretch[vertex]) continue;
        for (const ZEOPolyArrangement::Source& source : sources)
          if (const ZEOPolyEdge* edge = source.cell->CastToEdge();
              edge && (source.operand == 0 || source.operand == meeting.GetOther()))
            arrivals.push_back({vertex, source.operand, FindWire(arrangement, vertex, *edge), bar, isLying});
        if (isLying && !Has(sources, 0)) arrivals.push_back({vertex, 0, nullptr, bar, true});
      }
    }
    return arrivals;
  }

  static const ZEOPolyCell* FindWire(const ZEOPolyArrangement& arrangement, int vertex, const ZEOPolyEdge& edge) {
    const ZEOPolyArrangement::Sources sources = arrangement.GetVertexSources(vertex);
    for (const ZEOPolyCell* end : {edge.GetStartVertex(), edge.GetEndVertex()})
      if (std::ranges::find(sources, end, &ZEOPolyArrangement::Source::cell) != sources.end()) return end;
    return &edge;
  }

  static std::vector<Arrivals> SplitByWires(Arrivals arrivals, bool isFirst) {
    std::vector<Arrivals> wires;
    for (auto begin = arrivals.begin(), end = begin; begin != arrivals.end(); begin = end) {
      end = std::find_if(begin, arrivals.end(), [&](const Arrival& other) {
        return other.operand != begin->operand || other.wire != begin->wire;
      });
      if ((begin->operand == 0) == isFirst) wires.emplace_back(begin, end);
    }
    return wires;
  }

  // Returns whether a wire passes that doesn't only begin or end a stretch.
  static bool GoesOn(std::ptrdiff_t nbBars, std::ptrdiff_t nbLying) { return nbBars - nbLying > nbLying % 2; }

  static bool IsEndOrCrossed(Arrivals arrivals) {
    std::ptrdiff_t nbEnds = 0;
    for (const Arrivals& wire : SplitByWires(arrivals, true)) {
      const auto nbLying = std::ranges::count_if(wire, &Arrival::isLying);
      if (!wire[0].wire) {
        nbEnds -= nbLying;
      } else if (GoesOn(std::ssize(wire), nbLying)) {
        return true;
      } else {
        nbEnds += nbLying % 2;
      }
    }
    return nbEnds > 0;
  }

  // Returns whether two wires cross there without a common stretch.
  static bool IsCrossing(Arrivals arrivals) {
    const std::vector<Arrivals> others = SplitByWires(arrivals, false);
    for (const Arrivals& wire : SplitByWires(arrivals, true))
      for (const Arrivals& other : others) {
        const auto nbCommon = std::ranges::count_if(
            wire, [&](const Arrival& own) { return std::ranges::find(other, own.bar, &Arrival::bar) != other.end(); });
        if (GoesOn(std::ssize(wire), nbCommon) || GoesOn(std::ssize(other), nbCommon)) return true;
      }
    return false;
  }

  // Adds the point at which a closed wire begins and ends if it lies completely on the other operand: its first vertex.
  void AddStartsOfRings(const ZEOPolyArrangement& arrangement, const Meeting& meeting) {
    Arrangement::UnionFind stretches(arrangement.GetNbVertices());
    std::vector<int> starts;  // of bars
    for (int bar = 0, start, end; bar < arrangement.GetNbBars(); ++bar) {
      if (meeting.GetSense(bar) == 0) continue;
      arrangement.GetBarVertices(bar, start, end);
      stretches.Join(start, end);
      starts.push_back(start);
    }
    std::vector<unsigned char> hasPoint(stretches.GetCount());
    for (const int point : _point) hasPoint[stretches.Find(point)] = 1;
    for (const int start : starts)
      if (!std::exchange(hasPoint[stretches.Find(start)], 1)) _point.push_back(start);
    std::ranges::sort(_point);
  }

  std::vector<int> _point;  // vertices, in order
};

class PointRule : public ZEOPolyArrangementRule {
 public:
  PointRule(const ZEOPolyArrangement& arrangement, bool hasEndsAlongWires)
      : _arrangement(arrangement), _meetings(FindMeetings(arrangement)) {
    for (const Meeting& meeting : _meetings) {
      const bool hasEnds = hasEndsAlongWires || arrangement.GetOperand(meeting.GetOther()).GetNbFaces() > 0;
      _atStretches.emplace_back(arrangement, meeting, hasEnds);
    }
  }

  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    if (std::ranges::any_of(_atStretches, [&](const auto& points) { return points.Contains(vertex); })) return 1;
    return IsAnyPoint(_meetings, arrangement, vertex);
  }
  bool IsSourceOfVertex(int vertex, int operand) const override {
    return operand == 0 || _atStretches[operand - 1].Contains(vertex) ||
           _meetings[operand - 1].IsPoint(vertex, _arrangement.GetVertexSources(vertex));
  }

 private:
  const ZEOPolyArrangement& _arrangement;
  std::vector<Meeting> _meetings;
  std::vector<PointsAtStretches> _atStretches;  // by meeting
};

}  // namespace

ZEOPolyBodyIntersect::ZEOPolyBodyIntersect(double tolerance) : ZEOPolyBodyOverlayOperator(tolerance) {}
ZEOPolyBodyIntersect::~ZEOPolyBodyIntersect() = default;

HRESULT ZEOPolyBodyIntersect::Run(int) {
  _arrangement = GetNbOperands() > 1 ? MakeArrangement() : nullptr;
  for (int i = 0; _arrangement && i < GetNbOperands(); ++i) _arrangement->LetFacesMeet(i);
  if (_arrangement && _arrangement->MakeRegions() < 0) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyIntersect::GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  if (!_arrangement) return E_FAIL;
  return _hasPointsAlone ? _arrangement->BuildBody(PointRule(*_arrangement, _hasEndsAlongWires), result, observer)
                         : _arrangement->BuildBody(MeetingRule(*_arrangement), result, observer);
}
