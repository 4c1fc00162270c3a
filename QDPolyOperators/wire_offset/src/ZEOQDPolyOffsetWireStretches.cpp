// Moves wires that pass over themselves, like ramps and helices, for the offset engine.

#include <algorithm>
#include <cmath>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDPolyOffsetWireEngine.h"

using Source = ZEOQDPolyOffsetWireSource;

// In the plane, the parallel of such a wire would end where it passes over itself. So the wire is cut into stretches
// that don't. Each of them is drawn and moved separately, and their parallels follow each other. For other wires,
// returns false and draws nothing.
bool ZEOQDPolyOffsetWireEngine::DrawStretches(std::vector<ZEOPolyBar2D*> bars) {
  std::vector<std::size_t> cuts = FindCuts(bars);
  if (cuts.empty()) return false;
  const bool isClosed = bars.front()->GetStart() == bars.back()->GetEnd();
  if (isClosed) {  // it begins and ends at the first cut
    std::ranges::rotate(bars, bars.begin() + static_cast<std::ptrdiff_t>(cuts.front()));
    bars.push_back(bars.front());
    cuts = FindCuts(bars);
  }
  std::size_t first = 0;
  for (std::size_t k = 0; k <= cuts.size(); ++k) {
    const std::size_t last = k < cuts.size() ? cuts[k] : bars.size() - 1;
    const bool beginsAtCut = isClosed || k > 0, endsAtCut = isClosed || k < cuts.size();
    ZEOPolyPolygon2D& polygon = _Polygons.emplace_back();
    const auto add = [&](const Source* source, const Point& point) {
      ZEOPolyVertex2D* vertex = AddVertex(polygon, source ? *source : Source{.isEnd = 1}, point);
      return vertex;
    };
    const auto getSourceAt = [](const ZEOPolyVertex2D* vertex) {
      return static_cast<const Source*>(Poly::GetAttribute(vertex));
    };
    const auto getMiddle = [](const Source& bar) {
      return bar.GetPoint(bar.start.place + 0.5 * (bar.end.place - bar.start.place));
    };
    std::vector<ZEOPolyBar2D*> stretch;
    ZEOPolyVertex2D* start = nullptr;
    for (std::size_t number = first; number <= last; ++number) {
      Source& bar = _Sources.emplace_back(GetSource(*bars[number]));
      if (beginsAtCut && number == first) {
        bar.start = getMiddle(GetSource(*bars[number]));
        bar.couplesStart = 0;
      }
      if (endsAtCut && number == last) {
        bar.end = getMiddle(GetSource(*bars[number]));
        bar.couplesEnd = 0;
      }
      if (!start) start = add(beginsAtCut ? nullptr : getSourceAt(bars[number]->GetStart()), bar.start);
      const bool isCut = endsAtCut && number == last;
      ZEOPolyVertex2D* end = add(isCut ? nullptr : getSourceAt(bars[number]->GetEnd()), bar.end);
      polygon.AddBar(start, end, stretch.emplace_back());
      Poly::SetAttribute(stretch.back(), &bar);
      start = end;
    }
    AddWayBack(std::move(stretch), polygon);
    first = last;
  }
  return true;
}

// Returns the bars in whose middles the wire is cut: between two points that lie above each other, half way. A closed
// wire that runs back over itself, like the border of a wall, isn't cut: its parallel is that of the area that it
// encloses in the plane.
std::vector<std::size_t> ZEOQDPolyOffsetWireEngine::FindCuts(const std::vector<ZEOPolyBar2D*>& bars) const {
  // Levels that are closer than this count as one.
  double least = _Tolerance.ResolutionForLengthTest();
  for (const ZEOPolyBar2D* bar : bars) least = std::max(least, std::abs(GetSource(*bar).start.offset) / 10);
  const auto getHeight = [](const ZEOPolyBar2D* bar) { return GetSource(*bar).start.height; };
  const auto [lowest, highest] = std::ranges::minmax(bars, {}, getHeight);
  if (getHeight(highest) - getHeight(lowest) <= least) return {};

  std::vector<ZEOMathBox> boxes;
  std::vector<double> passed(1);
  for (const ZEOPolyBar2D* bar : bars) {
    ZEOMathBox& box = boxes.emplace_back();
    for (const ZEOPolyVertex2D* end : {bar->GetStart(), bar->GetEnd()}) {
      box.Add({end->position.GetX(), end->position.GetY(), 0});
    }
    box.Inflate(_Tolerance.GetResolution());  // after a full turn, the end lies exactly above the start
    passed.push_back(passed.back() + bar->GetStart()->position.DistanceTo(bar->GetEnd()->position));
  }
  const bool isClosed = bars.front()->GetStart() == bars.back()->GetEnd();
  // True also at a riser, which may be drawn as a bar without length.
  const auto areNeighbours = [&](std::size_t i, std::size_t j) {
    const double between = passed[j] - passed[i + 1], around = passed.back() - passed[j + 1] + passed[i];
    return std::min(between, isClosed ? around : between) < _Tolerance.ResolutionForLengthTest();
  };
  std::vector<std::pair<std::size_t, std::size_t>> crossings;  // the later bar first
  bool goesBack = false;
  ZEOBoxTree tree;
  const std::vector<int> numbers = tree.Build(boxes);
  tree.ForEachOwnPair([](const ZEOMathBox& a, const ZEOMathBox& b) { return a.IsIntersecting(b); },
                      [&](int a, int b) {
                        const auto [i, j] = std::minmax({std::size_t(numbers[a]), std::size_t(numbers[b])});
                        if (areNeighbours(i, j) || !LieOverEachOther(*bars[i], *bars[j], least)) return;
                        crossings.emplace_back(j, i);
                        goesBack = goesBack || RunAgainstEachOther(*bars[i], *bars[j]);
                      });
  if (goesBack && isClosed) return {};
  std::ranges::sort(crossings);
  std::vector<std::size_t> cuts;
  for (const auto& [j, i] : crossings) {
    if (!cuts.empty() && i < cuts.back()) continue;
    const double half = (passed[i] + passed[j + 1]) / 2;
    const std::size_t middle = std::ranges::upper_bound(passed, half) - passed.begin() - 1;
    cuts.push_back(std::clamp(middle, i + 1, j - 1));
  }
  return cuts;
}

bool ZEOQDPolyOffsetWireEngine::RunAgainstEachOther(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b) {
  constexpr double Margin = 1e-6;
  const ZEOMathVector2D along = a.GetEnd()->position - a.GetStart()->position;
  const ZEOMathVector2D way = b.GetEnd()->position - b.GetStart()->position;
  return along * way < 0 && std::abs(along ^ way) <= Margin * along.Norm() * way.Norm();
}

bool ZEOQDPolyOffsetWireEngine::LieOverEachOther(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b, double least) {
  const ZEOMathPoint2D &from = a.GetStart()->position, &start = b.GetStart()->position;
  const ZEOMathVector2D along = a.GetEnd()->position - from, way = b.GetEnd()->position - start;
  const double square = along.SquareNorm();
  // The position of b in the frame of a: along it, and beside it.
  const double first = (start - from) * along / square, last = first + way * along / square;
  const double before = (along ^ (start - from)) / square, behind = before + (along ^ way) / square;
  constexpr double Margin = 1e-6;
  if (before * behind > 0 && std::min(std::abs(before), std::abs(behind)) > Margin) return false;
  const bool isAlong = std::abs(before - behind) <= Margin;
  const auto [low, high] = std::minmax(first, last);
  const double place = isAlong ? (std::max(low, 0.0) + std::min(high, 1.0)) / 2
                               : std::lerp(first, last, std::clamp(before / (before - behind), 0.0, 1.0));
  const bool doMeet = isAlong ? low < 1 + Margin && high > -Margin : place > -Margin && place < 1 + Margin;
  const ZEOMathPoint2D common = from + place * along;
  return doMeet && std::abs(GetSource(a).GetPoint(common).height - GetSource(b).GetPoint(common).height) > least;
}

// Joins chains that end where the next one begins; for a closed wire also the last one with the first.
void ZEOQDPolyOffsetWireEngine::JoinStretches() {
  std::vector<Chain> joined;
  for (Chain& chain : _Chains) {
    if (!joined.empty() && Continues(joined.back(), chain)) {
      Append(joined.back(), std::move(chain));
    } else {
      joined.push_back(std::move(chain));
    }
  }
  _Chains = std::move(joined);
  if (!_Wires[1]->IsClosed() || _Chains.empty() || !Continues(_Chains.back(), _Chains.front())) return;
  if (_Chains.size() > 1) {
    Append(_Chains.back(), std::move(_Chains.front()));
    _Chains.erase(_Chains.begin());
    return;
  }
  Chain& chain = _Chains.front();
  chain.isClosed = true;
  chain.joints.pop_back();
  if (chain.pieces.size() == 1 || chain.pieces.back().source != chain.pieces.front().source) return;
  chain.pieces.back().Append(chain.pieces.front());
  chain.pieces.erase(chain.pieces.begin());
  chain.joints.erase(chain.joints.begin());
}

bool ZEOQDPolyOffsetWireEngine::Continues(const Chain& before, const Chain& behind) const {
  return !before.isClosed && !behind.isClosed &&
         before.joints.back().point.DistanceTo(behind.joints.front().point) < _Tolerance.ResolutionForLengthTest();
}

void ZEOQDPolyOffsetWireEngine::Append(Chain& chain, Chain&& rest) {
  std::size_t first = 0;
  if (chain.pieces.back().source == rest.pieces.front().source) {
    chain.pieces.back().Append(rest.pieces.front());
    first = 1;
  }
  chain.joints.pop_back();
  chain.pieces.insert(chain.pieces.end(), rest.pieces.begin() + first, rest.pieces.end());
  chain.joints.insert(chain.joints.end(), rest.joints.begin() + first, rest.joints.end());
}

// `rest` begins at the last point.
void ZEOQDPolyOffsetWireEngine::Piece::Append(const Piece& rest) {
  points.SetSize(points.Size() - 1);
  points.Append(rest.points);
  bars.insert(bars.end(), rest.bars.begin(), rest.bars.end());
}
