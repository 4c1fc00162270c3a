/*
 * Finds the closed loops of half-bars along the border of a mesh, or along the borders between its
 * parts if parts are given. Run clears the former result and passes the bars to FindLoops, which
 * follows the border from each unused bar and can cut loops at repeated vertices. Store then lays
 * all loops end to end in one list of passes, with the start of each loop in a second list. Marks
 * for vertices that are met more than once are worked out separately, from the stored passes.
 */
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"

#include <algorithm>
#include <unordered_map>

#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

namespace {

constexpr std::size_t UsualLoopSize = 8;

}  // namespace

HRESULT ZEOPolySurfaceBorderLoopsExtractor::Run() {
  _passes.clear();
  // The leading 0 lets loop i span the passes from _begins[i] up to, but not including, _begins[i
  // + 1], with no special case for the first.
  _begins.assign(1, 0);
  _parts.clear();
  _areMarked = false;
  if (_bars) return FindLoops(*_bars);
  if (_triangles) return FindLoops(ZEOPolyMeshBars(*_triangles));
  return _mesh ? FindLoops(ZEOPolyMeshBars(*_mesh)) : E_FAIL;
}

bool ZEOPolySurfaceBorderLoopsExtractor::IsBorder(const ZEOPolyMeshBars& bars, int half) const {
  const int other = bars.GetAround(half);
  // A half-bar that is next to itself around its bar has no neighbour. Without parts, that is the
  // only kind of border.
  if (other == half || !_partOf) return other == half;
  return (*_partOf)[ZEOPolyMeshBars::TriangleOf(other)] != (*_partOf)[ZEOPolyMeshBars::TriangleOf(half)];
}

// Returns the border bar that follows a border bar, found by turning around its end through the triangles; -1 at a dead
// end.
int ZEOPolySurfaceBorderLoopsExtractor::FollowBorder(const ZEOPolyMeshBars& bars, int half) const {
  int leaving = ZEOPolyMeshBars::Next(half);
  while (!IsBorder(bars, leaving)) {
    const int opposite = bars.GetOpposite(leaving);
    if (opposite < 0) return -1;
    // The opposite half-bar runs the other way, so the one after it leaves from the same vertex
    // again, one triangle further.
    leaving = ZEOPolyMeshBars::Next(opposite);
  }
  return leaving;
}

HRESULT ZEOPolySurfaceBorderLoopsExtractor::FindLoops(const ZEOPolyMeshBars& bars) {
  std::vector<Loop> loops;
  std::vector<bool> isUsed(bars.GetNbHalves());
  HRESULT result = S_OK;
  for (int first = 0; first < bars.GetNbHalves(); ++first) {
    if (isUsed[first] || !IsBorder(bars, first)) continue;
    // Only the start of the bar a loop would begin with is tested. The bar stays unused, so the
    // same border can still be entered at a later bar.
    if (_isUnwanted && _isUnwanted(bars.GetStart(first))) continue;
    Loop loop;
    loop.reserve(UsualLoopSize);
    int half = first;
    for (; half >= 0 && !isUsed[half]; half = FollowBorder(bars, half)) {
      isUsed[half] = true;
      loop.push_back(half);
    }
    // The path hit a dead end or ran into a used bar other than its first, so it is dropped. Loops
    // that do close are still stored, although the result is E_FAIL.
    if (half != first) {
      result = E_FAIL;
    } else if (_forceManifold) {
      for (Loop& part : CutAtRepeatedVertices(bars, loop)) loops.push_back(std::move(part));
    } else {
      loops.push_back(std::move(loop));
    }
  }
  Store(bars, loops);
  return result;
}

// Each time the path returns to a vertex that is still on it, the part in between becomes a separate loop.
std::vector<ZEOPolySurfaceBorderLoopsExtractor::Loop> ZEOPolySurfaceBorderLoopsExtractor::CutAtRepeatedVertices(
    const ZEOPolyMeshBars& bars, const Loop& loop) {
  std::vector<Loop> parts;
  Loop path;
  std::unordered_map<int, std::size_t> placeOf;  // of the vertices at which the bars of the path start
  for (const int half : loop) {
    placeOf[bars.GetStart(half)] = path.size();
    path.push_back(half);
    const auto again = placeOf.find(bars.GetEnd(half));
    if (again == placeOf.end()) continue;
    const auto begin = path.begin() + static_cast<std::ptrdiff_t>(again->second);
    parts.emplace_back(begin, path.end());
    path.erase(begin, path.end());
    // Forgets the vertices cut off, as their places are no longer on the path. For bars AB, BC,
    // CB, BD, DA, the bar CB returns to B and cuts off BC, CB; the path goes on from AB with BD,
    // and DA closes AB, BD, DA.
    for (const int cut : parts.back()) placeOf.erase(bars.GetStart(cut));
  }
  return parts;
}

void ZEOPolySurfaceBorderLoopsExtractor::Store(const ZEOPolyMeshBars& bars, std::vector<Loop>& loops) {
  // Each loop starts at its lowest half-bar and the loops are sorted by it, so the order does not
  // depend on where a search began.
  for (Loop& loop : loops) std::rotate(loop.begin(), std::min_element(loop.begin(), loop.end()), loop.end());
  std::sort(loops.begin(), loops.end());
  _passes.reserve(UsualLoopSize);
  for (const Loop& loop : loops) {
    for (const int half : loop) _passes.push_back({bars.GetStart(half), half, true, false});
    _begins.push_back(static_cast<int>(_passes.size()));
    _parts.push_back(_partOf ? (*_partOf)[ZEOPolyMeshBars::TriangleOf(loop.front())] : 0);
  }
}

void ZEOPolySurfaceBorderLoopsExtractor::MarkSharedVertices() const {
  _areMarked = true;
  struct Visit {
    int vertex, loop, position;
  };
  std::vector<Visit> visits;
  visits.reserve(_passes.size());
  for (int loop = 0; loop < GetNbLoops(); ++loop) {
    for (int i = _begins[loop]; i < _begins[loop + 1]; ++i) visits.push_back({_passes[i].vertex, loop, i});
  }
  // Positions rise with the loop number, so sorting by position also groups the visits of a vertex
  // by loop.
  std::ranges::sort(visits, {}, [](const Visit& visit) { return std::pair(visit.vertex, visit.position); });
  // Visits of the same vertex are adjacent now, and among them those of the same loop.
  for (auto first = visits.begin(); first != visits.end();) {
    auto end = first;
    while (end != visits.end() && end->vertex == first->vertex) ++end;
    for (auto visit = first; visit != end; ++visit) {
      const bool isRepeated =
          (visit != first && visit[-1].loop == visit->loop) || (visit + 1 != end && visit[1].loop == visit->loop);
      _passes[visit->position].isOnlyInLoop = !isRepeated;
      // Loop numbers ascend within the group, so comparing its first and last is enough. If loop 0
      // passes a vertex at position 2 and loop 1 at 5 and 8, all three are in another loop too,
      // and just 5 and 8 are repeated.
      _passes[visit->position].isInOtherLoop = first->loop != end[-1].loop;
    }
    first = end;
  }
}
