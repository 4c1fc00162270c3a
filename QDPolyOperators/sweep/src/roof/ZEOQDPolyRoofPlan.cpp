#include "ZEOQDPolyRoofPlan.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numeric>
#include <set>
#include <utility>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOQDPolyRoofSlopes.h"

namespace {

using Outline = ZEOQDPolyRoofOutline;
using Plan = ZEOQDPolyRoofPlan;
using Slopes = ZEOQDPolyRoofSlopes;
using Slope = Slopes::Slope;
using Triangles = ZEOQDPolyRoofTriangles;

// A strip that is divided along bars. Each triangle has the slope above it.
struct Sketch {
  ZEOPolyOutline2D outline;
  Triangles triangles;
  std::vector<const Slope*> slopeOf;

  void AddBar(int from, int to) {
    outline.bars.push_back({from, to, true});
    outline.bars.push_back({to, from, true});
  }
  bool Fill(const Slopes& slopes);
};

// Triangulates the outline. Triangles that are connected between bars get the slope above the largest of them. Returns
// false if there is none.
bool Sketch::Fill(const Slopes& slopes) {
  if (!ZEOPolyTriangulateOutline(outline, triangles.all)) return false;
  const int count = static_cast<int>(triangles.all.size());
  for (int triangle = 0; triangle < count; ++triangle) triangles.Link(triangle);
  ZEOMapOfIntIntToInt isBar;
  for (const ZEOPolyOutline2D::Bar& bar : outline.bars) isBar.Set(bar.from, bar.to, 1);
  ZEODisjointSets parts(count);
  for (int triangle = 0; triangle < count; ++triangle) {
    for (int k = 0; k < 3; ++k) {
      const int from = triangles.all[triangle][k], to = triangles.all[triangle][(k + 1) % 3];
      const int beyond = triangles.Find(to, from);
      if (beyond >= 0 && !isBar.Contains(from, to)) parts.Join(triangle, beyond);
    }
  }
  const auto getArea = [this](int triangle) {
    const auto& [a, b, c] = triangles.all[triangle];
    return (outline.places[b] - outline.places[a]) ^ (outline.places[c] - outline.places[a]);
  };
  std::vector<int> largest(count, -1);
  for (int triangle = 0; triangle < count; ++triangle) {
    int& most = largest[parts.Find(triangle)];
    if (most < 0 || getArea(triangle) > getArea(most)) most = triangle;
  }
  slopeOf.resize(count);
  for (int triangle = 0; triangle < count; ++triangle) {
    const int part = parts.Find(triangle);
    if (part == triangle) {
      // The test point isn't the centroid: in regular outlines, the ends of other slopes often run through that.
      const auto& [a, b, c] = triangles.all[largest[part]];
      slopeOf[part] =
          slopes.FindLowest(0.4142 * outline.places[a] + 0.3178 * outline.places[b] + 0.268 * outline.places[c]);
    }
    slopeOf[triangle] = slopeOf[part];
    if (!slopeOf[triangle]) return false;
  }
  return true;
}

// Combines the outline with the lines, and splits all bars where they meet. Returns false if the wires cross.
bool Arrange(const Outline& outline, const std::vector<Slopes::Line>& lines, ZEOPolyOutline2D& arranged) {
  ZEOPolyPolygon2D polygon;
  std::vector<ZEOPolyVertex2D*> vertices;
  for (const ZEOMathPoint2D& place : outline.places) polygon.AddVertex(place, vertices.emplace_back());
  const auto addBar = [&](ZEOPolyVertex2D* from, ZEOPolyVertex2D* to, int weight) {
    ZEOPolyBar2D* bar;
    polygon.AddBar(from, to, bar);
    bar->weight = weight;
  };
  for (const auto& [from, to] : outline.GetBorder()) addBar(vertices[from], vertices[to], 1);
  for (const auto& [from, to] : lines) {
    ZEOPolyVertex2D* ends[2];
    polygon.AddVertex(from, ends[0]);
    polygon.AddVertex(to, ends[1]);
    addBar(ends[0], ends[1], 0);
  }
  ZEOPolyPolygonOverlayOptions2D options;
  options.SetOverlayingTolerance(2 * outline.resolution);
  const ZEOPolyArrangement2D arrangement(options);
  if (arrangement.Run(polygon) < 0 || arrangement.BuildFaces(polygon) != S_OK) return false;
  if (std::ranges::any_of(vertices, &ZEOPolyVertex2D::removed)) return false;

  // The strip has the winding number 1.
  arranged.places = outline.places;
  std::vector<int> numberOf(polygon.GetVertices().GetNbRanks(), -1);
  for (std::size_t k = 0; k < vertices.size(); ++k) numberOf[vertices[k]->rank] = static_cast<int>(k);
  const auto getNumber = [&](const ZEOPolyVertex2D& vertex) {
    int& number = numberOf[vertex.rank];
    if (number < 0) {
      number = static_cast<int>(arranged.places.size());
      arranged.places.push_back(vertex.position);
    }
    return number;
  };
  for (ZEOPolyBar2D& bar : polygon.GetBars()) {
    for (const ZEOPolyHalfBar2D& half : bar.half) {
      const int windingNumber = half.loop->face->windingNumber;
      if (windingNumber < 0 || windingNumber > 1) return false;
      if (windingNumber == 1) arranged.bars.push_back({getNumber(*half.start), getNumber(*half.GetEnd()), true});
    }
  }
  return true;
}

// By point: the other ends of the ridges that begin there.
using Ridges = std::vector<std::set<int>>;

// Finds the points in which ridges reach the wires or the parallel between two of their points, and returns for each
// the nearer one of the two.
ZEOMapOfIntToInt FindPlacesBeside(const Outline& outline, const Sketch& sketch) {
  const std::vector<ZEOMathPoint2D>& places = sketch.outline.places;
  const int nbOwn = static_cast<int>(outline.places.size());
  ZEOMapOfIntToInt next, nearest;
  for (const auto& [from, to, isBorder] : sketch.outline.bars) {
    if (sketch.triangles.Find(to, from) < 0) next.Set(from, to);
  }
  for (int start = 0; start < nbOwn; ++start) {
    int end = next.Contains(start) ? next.Get(start) : start;
    while (end >= nbOwn) end = next.Get(end);
    for (int place = next.Get(start); next.Contains(start) && place >= nbOwn; place = next.Get(place)) {
      const bool isStart = places[place].DistanceTo(places[start]) < places[place].DistanceTo(places[end]);
      nearest.Set(place, isStart ? start : end);
    }
  }
  return nearest;
}

// Finds tips of the outline that are so narrow that their bars were merged, up to where these diverge. All points there
// count as the outermost one, which isn't on the border any more.
ZEOMapOfIntToInt FindTips(const Outline& outline, const Sketch& sketch) {
  const std::vector<ZEOMathPoint2D>& places = sketch.outline.places;
  std::vector<char> isOnBorder(places.size());
  for (const auto& [from, to, isBorder] : sketch.outline.bars) {
    if (sketch.triangles.Find(to, from) < 0) isOnBorder[from] = isOnBorder[to] = 1;
  }
  std::vector<std::vector<int>> next;  // along the bars; filled once there is a tip
  ZEOMapOfIntToInt tipOf;
  const auto addTip = [&](int tip, int before, int behind) {
    if (next.empty()) {
      next.resize(places.size());
      for (const auto& [from, to, isBorder] : sketch.outline.bars) next[from].push_back(to);
    }
    const auto isBeside = [&](int place, int end) {
      const auto getPoint = [&](int k) { return ZEOMathPoint(places[k].GetX(), places[k].GetY(), 0); };
      return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(getPoint(place), getPoint(tip), getPoint(end), 0) <
             9 * outline.resolution * outline.resolution;
    };
    std::vector<int> open{tip};
    tipOf.Set(tip, tip);
    while (!open.empty()) {
      const int from = open.back();
      open.pop_back();
      for (const int place : next[from]) {
        if (place < std::ssize(outline.places) || tipOf.Contains(place)) continue;
        if (!isBeside(place, before) || !isBeside(place, behind)) continue;
        tipOf.Set(place, tip);
        open.push_back(place);
      }
    }
  };
  for (const auto* lines : {&outline.wires, &outline.parallel}) {
    for (const Outline::Line& line : *lines) {
      const int count = static_cast<int>(line.size());
      for (int k = line.isClosed ? 0 : 1; k < outline.CountBars(line); ++k) {
        if (!isOnBorder[line[k]]) addTip(line[k], line[(k + count - 1) % count], outline.GetNext(line, k));
      }
    }
  }
  return tipOf;
}

// Returns the ridges: the bars of the divided strip between different slopes. Ridges of curves are moved to points of
// the outline. Other ridges that reach the outline even nearer to such a point are moved with them, as they would cross
// them. All others that reach it between points end just before.
Ridges FindRidges(const Outline& outline, const Slopes& slopes, Sketch& sketch) {
  std::vector<ZEOMathPoint2D>& places = sketch.outline.places;
  const int nbOwn = static_cast<int>(outline.places.size());
  const ZEOMapOfIntToInt placeBeside = FindPlacesBeside(outline, sketch);
  const ZEOMapOfIntToInt tipOf = FindTips(outline, sketch);
  ZEOMapOfIntIntToInt isBorderBar;
  for (const auto& [from, to] : outline.GetBorder()) {
    isBorderBar.Set(from, to, 1);
    isBorderBar.Set(to, from, 1);
  }
  std::vector<char> isOfWires(nbOwn);
  for (const Outline::Line& wire : outline.wires) {
    for (const int place : wire) isOfWires[place] = 1;
  }
  const auto forEachRidge = [&](auto&& visit) {
    for (const auto& [from, to, isBorder] : sketch.outline.bars) {
      const int beyond = sketch.triangles.Find(to, from);
      if (beyond < 0) continue;
      const Slope &left = *sketch.slopeOf[sketch.triangles.Find(from, to)], &right = *sketch.slopeOf[beyond];
      if (!slopes.AreOne(left, right)) visit(from, to, left, right);
    }
  };
  // By point of the outline: ridges of curves that come at least this near end in it.
  std::vector<double> reach(nbOwn, outline.GetMargin());
  forEachRidge([&](int from, int to, const Slope& left, const Slope& right) {
    if (left.curve != right.curve) return;
    for (const int place : {from, to}) {
      int beside = place;
      if (!placeBeside.Locate(place, beside)) continue;
      reach[beside] = std::max(reach[beside], places[place].DistanceTo(places[beside]));
    }
  });
  const auto getEnd = [&](int place) {
    int beside = place;
    if (tipOf.Locate(place, beside) || !placeBeside.Locate(place, beside)) return beside;
    return places[place].DistanceTo(places[beside]) <= reach[beside] ? beside : place;
  };
  // Lines that aren't ridges split ridges, which continue straight on there. Returns the next point of such a ridge, or
  // -1 if it doesn't continue.
  Ridges cut(places.size());
  forEachRidge([&](int from, int to, const Slope&, const Slope&) { cut[from].insert(to); });
  const auto getNext = [&](int from, int place) {
    if (cut[place].size() != 2 || place < nbOwn || placeBeside.Contains(place)) return -1;
    const int next = *cut[place].begin() == from ? *cut[place].rbegin() : *cut[place].begin();
    const ZEOMathDirection2D way(places[place] - places[from]), wayOn(places[next] - places[place]);
    return std::fabs(way ^ wayOn) < 1e-6 && way * wayOn > 0 ? next : -1;
  };
  Ridges ridges(places.size());
  forEachRidge([&](int from, int to, const Slope& left, const Slope& right) {
    if (getNext(to, from) >= 0) return;
    for (int before = from, next = getNext(before, to); next >= 0; next = getNext(before, to)) {
      before = std::exchange(to, next);
    }
    const int first = getEnd(from), last = getEnd(to);
    // Between points of the outline, only bars that weren't changed are kept, and those that end a curve.
    const bool isKept = first >= nbOwn || last >= nbOwn || (first == from && last == to) ||
                        (left.curve != right.curve && isOfWires[first] != isOfWires[last]);
    if (first != last && isKept && !isBorderBar.Contains(first, last)) ridges[first].insert(last);
  });
  for (const auto& [from, to, isBorder] : sketch.outline.bars) {
    if (sketch.triangles.Find(to, from) >= 0) continue;
    const ZEOMathVector2D way = ZEOMathDirection2D(places[to] - places[from]);
    for (const int end : {from, to}) {
      if (end >= nbOwn) places[end] = places[end] + outline.resolution * way.GetLeftNormal();
    }
  }
  return ridges;
}

// Merges points that are too near each other, where slopes of curves and arcs end.
void RemoveShortRidges(const Outline& outline, const std::vector<ZEOMathPoint2D>& places, Ridges& ridges) {
  std::vector<int> open;
  for (int place = static_cast<int>(outline.places.size()); place < std::ssize(places); ++place) open.push_back(place);
  while (!open.empty()) {
    const int place = open.back();
    open.pop_back();
    const auto near = std::ranges::find_if(
        ridges[place], [&](int end) { return places[end].DistanceTo(places[place]) < outline.GetMargin(); });
    if (near == ridges[place].end()) continue;
    const int kept = *near;
    for (const int end : ridges[place]) {
      ridges[end].erase(place);
      if (end == kept) continue;
      ridges[end].insert(kept);
      ridges[kept].insert(end);
    }
    ridges[place].clear();
    if (kept >= std::ssize(outline.places)) open.push_back(kept);
  }
}

// Removes points where ridges continue nearly straight, also in height.
void RemoveStraightPlaces(const Outline& outline, const std::vector<ZEOMathPoint2D>& places, const Slopes& slopes,
                          Ridges& ridges) {
  const auto getPoint = [&](int place) {
    const Slope* slope = slopes.FindLowest(places[place]);
    return ZEOMathPoint(places[place].GetX(), places[place].GetY(), slope ? slope->GetHeight(places[place]) : 0);
  };
  const double least = 2 * outline.resolution;
  for (int place = static_cast<int>(outline.places.size()); place < std::ssize(places); ++place) {
    if (ridges[place].size() != 2) continue;
    const int from = *ridges[place].begin(), to = *ridges[place].rbegin();
    const double square =
        ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(getPoint(place), getPoint(from), getPoint(to), 0);
    if (square > least * least) continue;
    for (const auto& [end, other] : {std::pair(from, to), {to, from}}) {
      ridges[end].erase(place);
      ridges[end].insert(other);
    }
    ridges[place].clear();
  }
}

// Returns the original outline together with the ridges.
ZEOPolyOutline2D DrawRidges(const Outline& outline, const std::vector<ZEOMathPoint2D>& places, const Ridges& ridges) {
  ZEOPolyOutline2D drawn{outline.places, {}};
  for (const auto& [from, to] : outline.GetBorder()) drawn.bars.push_back({from, to, true});
  std::vector<int> numberOf(places.size());
  for (std::size_t place = 0; place < places.size(); ++place) {
    numberOf[place] = static_cast<int>(place < outline.places.size() ? place : drawn.places.size());
    if (place >= outline.places.size() && !ridges[place].empty()) drawn.places.push_back(places[place]);
  }
  for (std::size_t place = 0; place < places.size(); ++place) {
    for (const int end : ridges[place]) drawn.bars.push_back({numberOf[place], numberOf[end], false});
  }
  return drawn;
}

// Flips the common side of two triangles where the roof would be bad otherwise:
// - Triangles with all corners on the wires, or all on the parallel, would coincide with what ends there.
// - Thin triangles beside ridges that continue nearly straight leave others too near to what lies behind them.
// - Over a round corner, all triangles have to begin at its point, as the slope rises straight from there.
void FlipBadTriangles(const Outline& outline, Plan& plan) {
  const std::vector<ZEOMathPoint2D>& places = plan.places;
  Triangles& triangles = plan.triangles;
  std::vector<int> levels(places.size());
  for (const auto& [lines, level] : {std::pair(&outline.wires, -1), {&outline.parallel, 1}}) {
    for (const Outline::Line& line : *lines) {
      for (const int place : line) levels[place] = level;
    }
  }
  const auto areLevel = [&](int a, int b, int c) {
    return levels[a] != 0 && levels[a] == levels[b] && levels[b] == levels[c];
  };
  const auto isLevel = [&](int triangle) {
    const auto& [a, b, c] = triangles.all[triangle];
    return areLevel(a, b, c);
  };
  const auto isLeft = [&](int a, int b, int c) { return ((places[b] - places[a]) ^ (places[c] - places[a])) > 0; };
  const auto getWidth = [&](int a, int b, int c) {
    const double longest =
        std::max({places[a].DistanceTo(places[b]), places[b].DistanceTo(places[c]), places[c].DistanceTo(places[a])});
    return std::fabs((places[b] - places[a]) ^ (places[c] - places[a])) / longest;
  };
  int nbPlaces = 0;  // number of points of the wires; slopes with higher numbers belong to corners
  for (const Outline::Line& wire : outline.wires) nbPlaces += static_cast<int>(wire.size());
  std::vector<int> open;
  for (int triangle = 0; triangle < std::ssize(triangles.all); ++triangle) {
    if (!isLevel(triangle)) open.push_back(triangle);
  }
  while (!open.empty()) {
    const int triangle = open.back();
    open.pop_back();
    for (int k = 0; k < 3; ++k) {
      const Triangles::Triangle corners = triangles.all[triangle];
      const int a = corners[k], b = corners[(k + 1) % 3], tip = corners[(k + 2) % 3], beyond = triangles.Find(b, a);
      if (beyond < 0) continue;
      const auto& others = triangles.all[beyond];
      const int middle = others[0] + others[1] + others[2] - a - b;
      if (!isLeft(a, middle, tip) || !isLeft(middle, b, tip)) continue;
      const double width = getWidth(a, middle, b),
                   turnedWidth = std::min(getWidth(a, middle, tip), getWidth(middle, b, tip));
      const bool isOneSlope = plan.slopes[triangle] == plan.slopes[beyond] && !areLevel(a, middle, tip) &&
                              !areLevel(middle, b, tip),
                 isThin = width < 2 * outline.resolution && turnedWidth > 2 * width,
                 isOverCorner = plan.slopes[triangle] == nbPlaces + tip && turnedWidth > 2 * outline.resolution;
      if (!isLevel(beyond) && !(isOneSlope && (isThin || isOverCorner))) continue;
      triangles.at.Remove(a, b);
      triangles.at.Remove(b, a);
      triangles.all[triangle] = {a, middle, tip};
      triangles.all[beyond] = {middle, b, tip};
      for (const int turned : {triangle, beyond}) {
        triangles.Link(turned);
        open.push_back(turned);
      }
      break;
    }
  }
}

// Returns the height of the slopes at the parallel, measured at straight bars, as arcs and curves aren't exact. Returns
// 0 if the lines aren't parallel to the wires.
double FindHeight(const Outline& outline, const Slopes& slopes) {
  double least = HUGE_VAL, most = 0, low = HUGE_VAL, high = 0;  // of all bars, and of straight ones
  for (const Outline::Line& line : outline.parallel) {
    for (int k = 0; k < outline.CountBars(line); ++k) {
      const ZEOMathPoint2D &place = outline.places[line[k]], &next = outline.places[outline.GetNext(line, k)];
      const ZEOMathVector2D half = 0.5 * (next - place);
      for (const ZEOMathPoint2D& onBar : {place, place + half}) {
        const Slope* slope = slopes.FindLowest(onBar);
        if (!slope) return 0;
        const double height = slope->GetHeight(onBar);
        least = std::min(least, height);
        most = std::max(most, height);
        if (slope->isCurved || std::fabs(half * slope->rise) > 1e-3 * half.Norm()) continue;
        low = std::min(low, height);
        high = std::max(high, height);
      }
    }
  }
  // `outline.width` is the distance at arcs, if there are any.
  const double usual = high > 0 ? high : std::midpoint(least, most);
  if (most - usual > outline.GetMargin() || std::fabs(least - outline.width) > outline.GetMargin()) return 0;
  if (high == 0) return most;
  // The chords of an arc cut a little off the ends of the bars beside it.
  return high - low > (outline.isRounded ? outline.GetMargin() / 2 : 2 * outline.resolution) ? 0 : high;
}

}  // namespace

std::optional<Plan> ZEOQDPolyDrawRoof(const Outline& outline) {
  assert(outline.IsSound());
  const Slopes slopes(outline);
  const double height = FindHeight(outline, slopes);
  Sketch cut;
  if (height == 0 || !Arrange(outline, slopes.FindLines(), cut.outline) || !cut.Fill(slopes)) return {};
  Ridges ridges = FindRidges(outline, slopes, cut);
  RemoveShortRidges(outline, cut.outline.places, ridges);
  RemoveStraightPlaces(outline, cut.outline.places, slopes, ridges);
  Sketch roof{DrawRidges(outline, cut.outline.places, ridges), {}, {}};
  if (!roof.Fill(slopes)) return {};

  Plan plan{roof.outline.places, std::vector<double>(roof.outline.places.size()), std::move(roof.triangles), {}};
  for (const Slope* slope : roof.slopeOf) plan.slopes.push_back(slope->number);
  FlipBadTriangles(outline, plan);
  for (const Outline::Line& line : outline.parallel) {
    for (const int place : line) plan.shares[place] = 1;
  }
  for (std::size_t place = outline.places.size(); place < plan.places.size(); ++place) {
    const Slope* slope = slopes.FindLowest(plan.places[place]);
    if (!slope) return {};
    plan.shares[place] = std::clamp(slope->GetHeight(plan.places[place]) / height, 0.0, 1.0);
  }
  return plan;
}
