/*
 * Finds short paths between two places on a set of faces that are joined along straight bars.
 * AddBar records the bars and must have run for them before Find, which reads these shared lists
 * without changing them. Find gets a first sequence of bars from Search, and Straighten unfolds
 * the faces along it and moves the crossing points until the path is tight. GoAround then tries
 * the other side of vertices the path bends at, and Find keeps what is shorter.
 */
#include "ZEOQDPolyWayOverFaces.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <queue>
#include <utility>

std::vector<int> ZEOQDPolyWayOverFaces::FindCommon(const std::vector<int>& faces, const std::vector<int>& others) {
  std::vector<int> common;
  std::ranges::copy_if(faces, std::back_inserter(common),
                       [&](int face) { return std::ranges::find(others, face) != others.end(); });
  return common;
}

void ZEOQDPolyWayOverFaces::AddBar(const ZEOMathPoint& start, const ZEOMathPoint& end, const std::vector<int>& faces) {
  // Bars without length are left out because LayOut, Tighten and FindShare divide by the length of
  // a bar.
  if (start.SquareDistanceTo(end) == 0) return;
  for (const int face : faces) {
    if (face >= std::ssize(_BarsOf)) _BarsOf.resize(face + 1);
    // The size of _Bars is the index the new bar is about to get, so this has to run before the
    // push_back below.
    _BarsOf[face].push_back(static_cast<int>(_Bars.size()));
  }
  _Bars.push_back({start, end - start, faces});
}

std::vector<ZEOQDPolyWayOverFaces::Place> ZEOQDPolyWayOverFaces::Find(const Place& from, const Place& to) const {
  // The result is empty if no bars lead to the target. Otherwise it has at least one passage, even
  // if both places share a face, since Search tests for the target only after taking a bar.
  Way way = Search(from, to, {}, INFINITY);
  Straighten(from.position, to.position, way);
  // Each replacement makes the path strictly shorter and may open new detours, so the passes
  // repeat until one of them changes nothing.
  for (bool isShorter = true; isShorter;) {
    isShorter = false;
    for (std::size_t k = 0; k < way.passages.size(); ++k) {
      Way other = GoAround(from, to, way, k);
      if (other.passages.empty() || other.length >= way.length) continue;
      way = std::move(other);
      isShorter = true;
    }
  }
  std::vector<Place> places;
  for (const Passage& passage : way.passages) places.push_back(GetPlace(passage));
  return places;
}

// Returns the path that passes the vertex at this position on its other side, because it may be shorter. Returns an
// empty path if there is no vertex or no such path.
ZEOQDPolyWayOverFaces::Way ZEOQDPolyWayOverFaces::GoAround(const Place& from, const Place& to, const Way& way,
                                                           std::size_t first) const {
  const auto& passages = way.passages;
  // Exact comparison works here because Tighten sets the share of a bend to exactly 0 or 1. A
  // passage inside a bar has no vertex to go around.
  if (passages[first].share > 0 && passages[first].share < 1) return {};
  const double near = 1e-9 * way.length;
  const Place vertex = GetPlace(passages[first]);
  std::unordered_set<int> barred;
  std::size_t next = first;
  // Several bars in a row can meet at the vertex. All of them are barred, so that the search has
  // to take the other way round.
  for (; next < passages.size() && GetPlace(passages[next]).position.DistanceTo(vertex.position) <= near; ++next) {
    barred.insert(passages[next].bar);
  }
  const Place before = first == 0 ? from : GetPlace(passages[first - 1]);
  const Place behind = next == passages.size() ? to : GetPlace(passages[next]);
  // The search leads from the vertex back to itself, from the face on which the path arrives to
  // the one on which it leaves. The estimate for a bar is then at least twice its distance from
  // the vertex, so the limit keeps out bars that don't touch it.
  const Way around =
      Search({vertex.position, FindCommon(before.faces, vertex.faces)},
             {vertex.position, FindCommon(behind.faces, GetPlace(passages[next - 1]).faces)}, barred, near);
  if (around.passages.empty()) return {};

  Way joined{{passages.begin(), passages.begin() + first}};
  // Works like a stack, so longer detours cancel too: after bars 3, 4, appending 4, 3 leaves
  // nothing. Find ignores a result that ends up empty.
  const auto append = [&](const Passage& passage) {
    if (!joined.passages.empty() && joined.passages.back().bar == passage.bar) {
      joined.passages.pop_back();  // the path would cross the bar and return at once
    } else {
      joined.passages.push_back(passage);
    }
  };
  std::ranges::for_each(around.passages, append);
  std::for_each(passages.begin() + next, passages.end(), append);
  Straighten(from.position, to.position, joined);
  return joined;
}

// An A* search, which continues with the bar for which the estimated length of the whole path is the smallest.
ZEOQDPolyWayOverFaces::Way ZEOQDPolyWayOverFaces::Search(const Place& from, const Place& to,
                                                         const std::unordered_set<int>& barred, double farthest) const {
  struct Step {
    Passage passage;
    int before;
    ZEOMathPoint position;
    double length;  // up to there
  };
  std::vector<Step> steps;
  std::priority_queue<std::pair<double, int>, std::vector<std::pair<double, int>>, std::greater<>> open;
  std::unordered_set<int> entered;
  const auto enter = [&](const std::vector<int>& faces, const Step& last, int before) {
    for (const int face : faces) {
      // A face is entered once, from the first bar taken from the queue that reaches it. This ends
      // the search, but the sequence found needn't be the best one.
      if (face >= std::ssize(_BarsOf) || !entered.insert(face).second) continue;
      for (const int bar : _BarsOf[face]) {
        if (barred.contains(bar)) continue;
        const double share = FindShare(last.position, to.position, _Bars[bar]);
        const ZEOMathPoint position = _Bars[bar].GetPoint(share);
        const double length = last.length + last.position.DistanceTo(position);
        // The estimate adds the straight distance to the target. The step's index is taken before
        // the step is appended.
        open.emplace(length + position.DistanceTo(to.position), static_cast<int>(steps.size()));
        steps.push_back({{bar, share}, before, position, length});
      }
    }
  };
  enter(from.faces, {{}, -1, from.position, 0}, -1);
  while (!open.empty() && open.top().first <= farthest) {
    const int last = open.top().second;
    open.pop();
    const std::vector<int>& faces = _Bars[steps[last].passage.bar].faces;
    if (std::ranges::find_first_of(faces, to.faces) == faces.end()) {
      // The step is copied because enter appends to steps, which can move its elements and leave a
      // reference dangling.
      enter(faces, Step(steps[last]), last);
      continue;
    }
    Way way{{}, steps[last].length + steps[last].position.DistanceTo(to.position)};
    for (int k = last; k >= 0; k = steps[k].before) way.passages.push_back(steps[k].passage);
    std::ranges::reverse(way.passages);
    return way;
  }
  return {};
}

void ZEOQDPolyWayOverFaces::Straighten(const ZEOMathPoint& from, const ZEOMathPoint& to, Way& way) const {
  if (way.passages.empty()) return;
  ZEOMathPoint2D flatFrom, flatTo;
  const std::vector<FlatBar> flat = LayOut(from, to, way.passages, flatFrom, flatTo);
  Tighten(flat, flatFrom, flatTo, 0, flat.size(), way.passages);
  ZEOMathPoint last = from;
  way.length = 0;
  for (const Passage& passage : way.passages) {
    const ZEOMathPoint next = _Bars[passage.bar].GetPoint(passage.share);
    way.length += last.DistanceTo(next);
    last = next;
  }
  way.length += last.DistanceTo(to);
}

// Unfolds the faces between the bars into one plane, one after the other.
std::vector<ZEOQDPolyWayOverFaces::FlatBar> ZEOQDPolyWayOverFaces::LayOut(const ZEOMathPoint& from,
                                                                          const ZEOMathPoint& to,
                                                                          const std::vector<Passage>& passages,
                                                                          ZEOMathPoint2D& flatFrom,
                                                                          ZEOMathPoint2D& flatTo) const {
  std::vector<FlatBar> flat;
  for (std::size_t k = 0; k < passages.size(); ++k) {
    const Bar& bar = _Bars[passages[k].bar];
    const ZEOMathDirection along(bar.along);
    const auto getSide = [&](const ZEOMathPoint& point) {
      const ZEOMathVector way = point - bar.start;
      return way - (way * along) * along;
    };
    if (k == 0) {
      // The first bar lies on the x axis with the start of the path below it, so the path crosses
      // it to its left, which is side 1.
      flat.push_back({{0, 0}, {bar.along.Norm(), 0}, 1});
      flatFrom = {(from - bar.start) * along, -getSide(from).Norm()};
    }
    // These are copies, as the push_back below may move the elements of flat.
    const auto [start, end, side] = flat.back();
    const ZEOMathVector2D flatAlong = (end - start) / start.DistanceTo(end);
    const bool isLast = k + 1 == passages.size();
    const Bar* next = isLast ? nullptr : &_Bars[passages[k + 1].bar];
    const ZEOMathPoint ends[] = {isLast ? to : next->start, isLast ? to : next->GetPoint(1)};
    const ZEOMathVector sides[] = {getSide(ends[0]), getSide(ends[1])};
    // The end farther from the bar's line gives the direction of the face. The other may lie on
    // the bar, where neighbouring bars share a vertex, and would give no direction.
    const ZEOMathDirection ahead(sides[sides[1].SquareNorm() > sides[0].SquareNorm()]);
    const auto layOut = [&](const ZEOMathPoint& point) {
      const ZEOMathVector way = point - bar.start;
      return start + (way * along) * flatAlong + (side * (way * ahead)) * flatAlong.GetLeftNormal();
    };
    flatTo = layOut(ends[1]);
    if (isLast) break;
    const ZEOMathPoint2D nextStart = layOut(ends[0]);
    // Tests on which side of the next bar the middle of this one lies. An end of this bar wouldn't
    // do, as it may also belong to the next bar.
    const bool comesFromLeft = ((flatTo - nextStart) ^ (0.5 * start + 0.5 * end - nextStart)) > 0;
    flat.push_back({nextStart, flatTo, comesFromLeft ? -1.0 : 1.0});
  }
  return flat;
}

// Finds the shortest path in the plane: a straight line or, if that misses bars, the shortest paths to and from the end
// of a bar that it misses by most.
void ZEOQDPolyWayOverFaces::Tighten(const std::vector<FlatBar>& flat, const ZEOMathPoint2D& from,
                                    const ZEOMathPoint2D& to, std::size_t first, std::size_t last,
                                    std::vector<Passage>& passages) {
  const ZEOMathVector2D way = to - from;
  double farthest = 0;
  std::size_t corner = last;
  for (std::size_t k = first; k < last; ++k) {
    const auto& [start, end, side] = flat[k];
    // Both are positive if the line passes between the ends, and a negative one tells how far it
    // misses that end, times the length of way. For a bar from (0, 0) to (3, 0) and a line from
    // (1, -1) to (1, 1) they are 2 and 4, so the share is 1/3.
    const double toStart = side * (way ^ (start - from)), toEnd = side * (way ^ (from - end));
    double& share = passages[k].share;
    if (toStart + toEnd > 0) {
      share = std::clamp(toStart / (toStart + toEnd), 0.0, 1.0);
    } else {
      // The line doesn't cross the bar in the right direction, for example because it is parallel,
      // so the point of the bar nearest to from is used.
      share = std::clamp((from - start) * (end - start) / (end - start).SquareNorm(), 0.0, 1.0);
    }
    if (std::min(toStart, toEnd) >= farthest) continue;
    farthest = std::min(toStart, toEnd);
    corner = k;
    share = toStart < toEnd ? 0 : 1;
  }
  if (corner == last) return;
  const ZEOMathPoint2D middle = passages[corner].share == 0 ? flat[corner].start : flat[corner].end;
  // The corner is in neither range, so its share stays at 0 or 1, while the others are computed
  // again for the two new lines.
  Tighten(flat, from, middle, first, corner, passages);
  Tighten(flat, middle, to, corner + 1, last, passages);
}

// Returns where the shortest path between two points crosses a bar: 0 at its start, 1 at its end. For this, both points
// are rotated around the bar into one plane, one to each side.
double ZEOQDPolyWayOverFaces::FindShare(const ZEOMathPoint& from, const ZEOMathPoint& to, const Bar& bar) {
  const ZEOMathVector start = from - bar.start, end = to - bar.start;
  const double before = (start ^ bar.along).Norm(), behind = (end ^ bar.along).Norm();
  // The crossing divides the way along the bar in the ratio of the distances. With from 1 beside
  // the start of a bar of length 4 and to 3 beside its end, share is 0.25 and so is the result. If
  // both points are on the bar's line, from decides.
  const double share = before + behind > 0 ? before / (before + behind) : 0;
  const double along = (1 - share) * (start * bar.along) + share * (end * bar.along);
  return std::clamp(along / bar.along.SquareNorm(), 0.0, 1.0);
}
