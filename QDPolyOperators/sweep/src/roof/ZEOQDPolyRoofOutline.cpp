#include "ZEOQDPolyRoofOutline.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

using Outline = ZEOQDPolyRoofOutline;
using Distance = ZEOPolyMathGeoDistanceUtil;

namespace {

ZEOMathPoint GetInSpace(const ZEOMathPoint2D& place) { return {place.GetX(), place.GetY(), 0}; }

// The bars of lines, with a tree for searching them.
struct Bars {
  struct Bar {
    ZEOMathPoint from, to;
    int number;  // through all lines
  };

  Bars(const Outline& outline, const std::vector<Outline::Line>& lines) {
    for (const Outline::Line& line : lines) {
      for (int k = 0; k < outline.CountBars(line); ++k) {
        bars.push_back({GetInSpace(outline.places[line[k]]), GetInSpace(outline.places[outline.GetNext(line, k)]),
                        static_cast<int>(bars.size())});
      }
    }
    boxTree.BuildAndSort(bars, [](const Bar& bar) { return ZEOMathBox(bar.from, bar.to); });
  }

  ZEOBoxTree boxTree;
  std::vector<Bar> bars;  // in the order of the tree
};

}  // namespace

bool Outline::IsBarBesideBar() const {
  const auto isBeside = [this](const Line& wire, const Line& other) {
    return wire.size() <= other.size() ? IsBarBesideBar(wire, other, 1) : IsBarBesideBar(other, wire, -1);
  };
  return std::ranges::equal(wires, parallel, isBeside);
}

// Compares a line with one that has at least as many bars and lies to its left (1) or right (-1).
bool Outline::IsBarBesideBar(const Line& line, const Line& other, int side) const {
  const int count = CountBars(line), countOther = CountBars(other);
  // Returns the distance between a bar and one of the other line that runs beside it, or infinity if it doesn't.
  const auto getDistance = [&](int bar, int beside) {
    const ZEOMathPoint2D &from = places[line[bar]], &to = places[GetNext(line, bar)], &start = places[other[beside]],
                         &end = places[GetNext(other, beside)];
    const ZEOMathVector2D way = ZEOMathDirection2D(to - from), along = end - start;
    const double distance = side * (way ^ (start - from));
    const bool isBeside =
        way * along > 0 && std::fabs(way ^ along) < resolution / 10 && way * (end - from) > 0 && way * (to - start) > 0;
    return isBeside && distance > -resolution ? distance : HUGE_VAL;
  };
  int first = 0;
  for (int k = 1; line.isClosed && k < countOther; ++k) {
    if (getDistance(0, k) < getDistance(0, first)) first = k;
  }
  const double distance = getDistance(0, first);
  const auto isOnArc = [&](int corner, int place) {
    return std::fabs(places[corner].DistanceTo(places[place]) - distance) < GetMargin();
  };
  int bar = 0;
  for (int k = 0; k < countOther; ++k) {
    const int beside = (first + k) % countOther, corner = line[bar % std::ssize(line)];
    if (bar < count && std::fabs(getDistance(bar, beside) - distance) < resolution) {
      ++bar;
    } else if (!isOnArc(corner, other[beside]) || !isOnArc(corner, GetNext(other, beside))) {
      return false;
    }
  }
  return bar == count;
}

bool Outline::FindWidth() {
  // Open lines are measured at their ends. In between, the parallel may come nearer to the wire from behind.
  if (!wires[0].isClosed) {
    width = GetDistanceAtEnd(false);
    if (std::fabs(GetDistanceAtEnd(true) - width) < GetMargin() / 2) return width > resolution;
  }
  double square = HUGE_VAL;
  for (const auto& [lines, others] : {std::pair(&wires, &parallel), {&parallel, &wires}}) {
    const Bars near(*this, *others);
    for (const Line& line : *lines) {
      for (const int place : line) {
        const ZEOMathPoint point = GetInSpace(places[place]);
        near.boxTree.FindSmallest(
            square, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
            [&](int number) {
              const auto& [from, to, unused] = near.bars[number];
              square = std::min(square, Distance::SqDistanceMin_PointSegment(point, from, to, 0));
            });
      }
    }
  }
  width = std::sqrt(square);
  return width > resolution;
}

bool Outline::EndsBesideWire() const {
  // If the parallel ended farther along the bar, much of the space between both ends would belong to no strip.
  const auto isBeside = [this](bool isLast) {
    const int end = isLast ? wires[0].back() : wires[0].front(),
              ofParallel = isLast ? parallel[0].back() : parallel[0].front();
    return std::fabs(GetDistanceAtEnd(isLast) - width) < GetMargin() &&
           places[end].DistanceTo(places[ofParallel]) < 2 * width + GetMargin();
  };
  return wires[0].isClosed || (isBeside(false) && isBeside(true));
}

// Returns the distance from an end of an open parallel to the last bar of the wire, or to the first one, and beyond the
// bar to the wire's end itself. Infinite if the parallel ends behind the other end of that bar, as the roof then
// doesn't rise evenly towards it.
double Outline::GetDistanceAtEnd(bool isLast) const {
  const Line &wire = wires[0], &other = parallel[0];
  const ZEOMathPoint2D& end = places[isLast ? wire.back() : wire.front()];
  const ZEOMathVector2D bar = places[isLast ? wire[wire.size() - 2] : wire[1]] - end,
                        toOther = places[isLast ? other.back() : other.front()] - end;
  const double length = bar.Norm(), along = toOther * bar / length;
  if (along >= length + GetMargin()) return HUGE_VAL;
  return along < 0 ? toOther.Norm() : std::fabs(toOther ^ bar) / length;
}

// Moves touching points apart. The roof lies on this side of the lines: 1 left, -1 right.
void Outline::PartTouchingPlaces(const std::vector<Line>& lines, int side) {
  ZEOPointGrid<ZEOMathPoint2D, int> grid(resolution);
  std::set<int> touching;
  for (const Line& line : lines) {
    for (const int place : line) {
      grid.ForEachNear(places[place], [&](int other) { touching.insert({place, other}); });
      grid.Add(places[place], place);
    }
  }
  std::set<int> besideBars;
  if (!HasShortArcs()) besideBars = FindPlacesBesideBars(lines);
  if (touching.empty() && besideBars.empty()) return;
  const std::vector<ZEOMathPoint2D> before = places;
  for (const Line& line : lines) {
    const std::size_t count = line.size();
    for (std::size_t k = line.isClosed ? 0 : 1; k < count - (line.isClosed ? 0 : 1); ++k) {
      const ZEOMathPoint2D& place = before[line[k]];
      const ZEOMathDirection2D toLast(before[line[(k + count - 1) % count]] - place),
          toNext(before[line[(k + 1) % count]] - place);
      // A straight line counts, too: there only the other side has a corner.
      const bool isCornerOfRoof = side * (toLast ^ toNext) < 1e-3;
      if (!isCornerOfRoof || (!touching.contains(line[k]) && !besideBars.contains(line[k]))) continue;
      const ZEOMathDirection2D along(ZEOMathVector2D(toNext) - ZEOMathVector2D(toLast));
      places[line[k]] = place + side * GetLeastGap() * ZEOMathVector2D(along).GetLeftNormal();
    }
  }
}

// Finds points that would be merged with a bar elsewhere on the lines. Only the points are moved.
std::set<int> Outline::FindPlacesBesideBars(const std::vector<Line>& lines) const {
  const Bars bars(*this, lines);
  std::set<int> found;
  int firstBar = 0;
  for (const Line& line : lines) {
    const int count = CountBars(line);
    for (int k = 0; k < std::ssize(line); ++k) {
      const ZEOMathPoint place = GetInSpace(places[line[k]]);
      const auto isBesideIt = [&](int bar) {  // or next to a neighbour
        const int steps = std::abs(bar - firstBar - k);
        return bar >= firstBar && bar < firstBar + count && (steps < 3 || steps > count - 3);
      };
      bars.boxTree.ForEach(
          [&](const ZEOMathBox& box) { return box.IsContaining(place, GetLeastGap()); },
          [&](int position) {
            const auto& [from, to, number] = bars.bars[position];
            if (isBesideIt(number)) return;
            if (Distance::SqDistanceMin_PointSegment(place, from, to, 0) < GetLeastGap() * GetLeastGap())
              found.insert(line[k]);
          });
    }
    firstBar += count;
  }
  return found;
}

void Outline::PartNearPlaces() {
  PartTouchingPlaces(wires, 1);
  PartTouchingPlaces(parallel, -1);
  if (HasShortArcs()) return;
  for (const auto* lines : {&wires, &parallel}) {
    for (const Line& line : *lines) {
      for (int k = 0; k < CountBars(line); ++k) {
        ZEOMathPoint2D &from = places[line[k]], &to = places[GetNext(line, k)];
        const double missing = 3 * resolution - from.DistanceTo(to);
        if (missing <= 0) continue;
        const ZEOMathVector2D move = missing / 2 * ZEOMathDirection2D(to - from);
        from = from - move;
        to = to + move;
      }
    }
  }
}

std::vector<Outline::Bar> Outline::GetBorder() const {
  std::vector<Bar> border;
  for (const auto& [lines, isOfWires] : {std::pair(&wires, true), {&parallel, false}}) {
    for (const Line& line : *lines) {
      for (int k = 0; k < CountBars(line); ++k) {
        border.push_back(isOfWires ? Bar{line[k], GetNext(line, k)} : Bar{GetNext(line, k), line[k]});
      }
    }
  }
  if (!wires[0].isClosed) {
    border.push_back({wires[0].back(), parallel[0].back()});
    border.push_back({parallel[0].front(), wires[0].front()});
  }
  return border;
}

bool Outline::IsSound() const {
  double twice = 0;
  for (const auto& [from, to] : GetBorder()) twice += ZEOMathVector2D(places[from]) ^ ZEOMathVector2D(places[to]);
  const auto isOpen = [](const Line& line) { return !line.isClosed; };
  return twice >= 0 && wires[0].isClosed == parallel[0].isClosed &&
         std::none_of(wires.begin() + 1, wires.end(), isOpen) &&
         std::none_of(parallel.begin() + 1, parallel.end(), isOpen);
}

bool Outline::IsRoof() const {
  return wires.size() != parallel.size() || !HaveAllBarsCounterparts(wires, parallel, 1) ||
         !HaveAllBarsCounterparts(parallel, wires, -1);
}

// Returns whether each bar has a bar or a point of the other lines at its own offset. These bars run in nearly the same
// direction. Bars in line count as one: those beside a corner may end in its parallel.
bool Outline::HaveAllBarsCounterparts(const std::vector<Line>& lines, const std::vector<Line>& toLines,
                                      int side) const {
  constexpr double LeastCosine = 0.866;
  const Bars others(*this, toLines);
  const double margin = GetMargin(), square = margin * margin;
  for (const Line& line : lines) {
    const int count = CountBars(line), size = static_cast<int>(line.size());
    const auto getPlace = [&](int k) { return places[line[k % size]]; };
    const auto isCorner = [&](int k) {
      if (!line.isClosed && k == 0) return true;
      const ZEOMathVector2D before = getPlace(k) - getPlace(k + size - 1), behind = getPlace(k + 1) - getPlace(k);
      return std::fabs(before ^ behind) > 1e-6 * before.Norm() * behind.Norm() || before * behind < 0;
    };
    int first = 0;
    while (first < count && !isCorner(first)) ++first;
    for (int k = first, last; k < first + count; k = last) {
      for (last = k + 1; last < first + count && !isCorner(last);) ++last;
      const ZEOMathPoint2D place = getPlace(k), next = getPlace(last);
      const ZEOMathDirection2D way(next - place);
      const ZEOMathVector2D move = side * width * ZEOMathVector2D(way).GetLeftNormal();
      const ZEOMathPoint start = GetInSpace(place + move), end = GetInSpace(next + move);
      ZEOMathBox box(start, end);
      box.Inflate(margin);
      // Whether the others have a bar in the same direction, or another point, near this bar.
      bool hasBar = false, hasPoint = false;
      others.boxTree.ForEach([&](const ZEOMathBox& other) { return !hasBar && box.IsIntersecting(other); },
                             [&](int number) {
                               if (hasBar) return;
                               const auto& [from, to, unused] = others.bars[number];
                               const ZEOMathVector along = to - from;
                               if (way.GetX() * along.GetX() + way.GetY() * along.GetY() > LeastCosine * along.Norm()) {
                                 hasBar = Distance::SqDistanceMin_SegmentSegment(start, end, from, to, 0) < square;
                               } else {
                                 hasPoint =
                                     hasPoint || Distance::SqDistanceMin_PointSegment(from, start, end, 0) < square;
                               }
                             });
      // Inside an edge, nothing determines to which point a bar leads.
      const bool isInEdge = side == 1 && !(isVertex[line[k % size]] && isVertex[line[last % size]]);
      if (!hasBar && (!hasPoint || isInEdge)) return false;
    }
  }
  return true;
}
