// How the offset engine moves open wires that pass over themselves, as ramps and helices do.

#include <algorithm>
#include <cmath>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDPolyOffsetWireEngine.h"

using Source = ZEOQDPolyOffsetWireSource;

// In the plane the parallel of such a wire would end where it comes to lie over itself. So the wire is cut into
// stretches that don't pass over themselves, and each of them is drawn and moved alone. Their parallels follow each
// other. Answers no, and draws nothing, for other wires.
bool ZEOQDPolyOffsetWireEngine::DrawStretches(const std::vector<ZEOPolyBar2D*>& bars) {
  const std::vector<std::size_t> cuts = FindCuts(bars);
  if (cuts.empty()) return false;
  std::size_t first = 0;
  for (std::size_t k = 0; k <= cuts.size(); ++k) {
    const std::size_t last = k < cuts.size() ? cuts[k] : bars.size() - 1;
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
      if (k > 0 && number == first) {
        bar.start = getMiddle(GetSource(*bars[number]));
        bar.couplesStart = 0;
      }
      if (k < cuts.size() && number == last) {
        bar.end = getMiddle(GetSource(*bars[number]));
        bar.couplesEnd = 0;
      }
      if (!start) start = add(k > 0 ? nullptr : getSourceAt(bars[number]->GetStart()), bar.start);
      const bool isCut = k < cuts.size() && number == last;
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

// Between two places that lie over each other the wire is cut half way, in the middle of a bar.
std::vector<std::size_t> ZEOQDPolyOffsetWireEngine::FindCuts(const std::vector<ZEOPolyBar2D*>& bars) const {
  // Levels that are nearer count as one.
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
    passed.push_back(passed.back() + bar->GetStart()->position.DistanceTo(bar->GetEnd()->position));
  }
  std::vector<std::pair<std::size_t, std::size_t>> crossings;  // the later bar first
  ZEOBoxTree tree;
  const std::vector<int> numbers = tree.Build(boxes);
  tree.ForEachOwnPair([](const ZEOMathBox& a, const ZEOMathBox& b) { return a.IsIntersecting(b); },
                      [&](int a, int b) {
                        const auto [i, j] = std::minmax({std::size_t(numbers[a]), std::size_t(numbers[b])});
                        if (j > i + 1 && LieOverEachOther(*bars[i], *bars[j], least)) crossings.emplace_back(j, i);
                      });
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

bool ZEOQDPolyOffsetWireEngine::LieOverEachOther(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b, double least) {
  const ZEOMathPoint2D &from = a.GetStart()->position, &start = b.GetStart()->position;
  const ZEOMathVector2D along = a.GetEnd()->position - from, way = b.GetEnd()->position - start;
  const double square = along.SquareNorm();
  // Where b runs in the frame of a: along it, and beside it.
  const double first = (start - from) * along / square, last = first + way * along / square;
  const double before = (along ^ (start - from)) / square, behind = before + (along ^ way) / square;
  constexpr double Margin = 1e-6;
  if (before * behind > 0 && std::min(std::abs(before), std::abs(behind)) > Margin) return false;
  const bool isAlong = std::abs(before - behind) <= Margin;
  const double share = isAlong ? 0.5 : std::clamp(before / (before - behind), 0.0, 1.0);
  const double place = std::lerp(first, last, share);
  const bool doMeet = isAlong ? std::max(first, last) > Margin && std::min(first, last) < 1 - Margin
                              : place > -Margin && place < 1 + Margin;
  const ZEOMathPoint2D common = start + share * way;
  return doMeet && std::abs(GetSource(a).GetPoint(common).height - GetSource(b).GetPoint(common).height) > least;
}

// Those that end where the next one begins.
void ZEOQDPolyOffsetWireEngine::JoinStretches() {
  std::vector<Chain> joined;
  for (Chain& chain : _Chains) {
    const bool goesOn =
        !joined.empty() && !joined.back().isClosed && !chain.isClosed &&
        joined.back().joints.back().point.DistanceTo(chain.joints.front().point) < _Tolerance.ResolutionForLengthTest();
    if (!goesOn) {
      joined.push_back(std::move(chain));
      continue;
    }
    Chain& before = joined.back();
    std::size_t first = 0;
    if (before.pieces.back().source == chain.pieces.front().source) {
      Piece &piece = before.pieces.back(), &rest = chain.pieces.front();
      piece.points.SetSize(piece.points.Size() - 1);
      piece.points.Append(rest.points);
      piece.bars.insert(piece.bars.end(), rest.bars.begin(), rest.bars.end());
      before.joints.pop_back();
      first = 1;
    } else {
      before.joints.pop_back();
    }
    before.pieces.insert(before.pieces.end(), chain.pieces.begin() + first, chain.pieces.end());
    before.joints.insert(before.joints.end(), chain.joints.begin() + first, chain.joints.end());
  }
  _Chains = std::move(joined);
}
