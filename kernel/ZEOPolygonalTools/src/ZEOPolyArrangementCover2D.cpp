#include <algorithm>
#include <utility>
#include <vector>

#include "CrossingSweep.h"
#include "NearVertices.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

namespace {

// What a stretch of a bar has beside it.
struct Cover {
  int weight = 0;  // of the stretch, along the bar, when all that is covered counts as 1
  bool isHidden = false;
  bool operator==(const Cover&) const = default;
};

// From a vertex on, a bar has another cover.
struct Change {
  int bar;
  ZEOPolyVertex2D* vertex;
  Cover cover;
};

// Finds the cover of all bars in one sweep: between bars that the line passes the winding number is known.
class CoverSweep : public Planar::CrossingSweep {
 public:
  CoverSweep(ZEOPolyPolygon2D& polygon, double tolerance)
      : CrossingSweep(polygon, {}),
        first(polygon.GetBars().GetNbRanks()),
        _polygon(polygon),
        _tolerance(tolerance),
        _below(first.size()),
        _now(first.size()) {}

  bool IsUsable() const { return IsComplete() && !_isUnbalanced && !_isFromBehind; }

  std::vector<Cover> first;  // of each bar, where the line met it
  std::vector<Change> changes;

 private:
  void Pass(ZEOPolyVertex2D&, const Planar::SweepLine::Gap& gap) override {
    int number = gap.below ? GetNumberAbove(gap.below) : 0;
    for (int slot = _line.GetAbove(gap.below); slot != gap.above; slot = _line.GetAbove(slot)) {
      const int bar = _line.GetBar(slot)->bar->rank;
      first[bar] = _now[bar] = SetNumberBelow(slot, number);
      number = GetNumberAbove(slot);
    }
    if (number != (gap.above ? _below[_line.GetBar(gap.above)->bar->rank] : 0)) _isUnbalanced = true;
  }

  void Exchange(int lower, int upper, const ZEOMathPoint2D& place) override {
    const int number = _below[_line.GetBar(upper)->bar->rank];
    ZEOPolyVertex2D* vertex = nullptr;
    for (const int slot : {lower, upper}) {
      const int bar = _line.GetBar(slot)->bar->rank;
      const Cover cover = SetNumberBelow(slot, slot == lower ? number : GetNumberAbove(lower));
      if (cover == _now[bar]) continue;
      _now[bar] = cover;
      if (!vertex) vertex = GetVertexAt(*_line.GetBar(lower), *_line.GetBar(upper), place);
      changes.push_back({bar, vertex, cover});
    }
  }

  // Where bars run close to each other, an end near the other bar comes first.
  ZEOPolyVertex2D* GetVertexAt(const ZEOPolyHalfBar2D& a, const ZEOPolyHalfBar2D& b, const ZEOMathPoint2D& place) {
    ZEOPolyVertex2D* nearest = nullptr;
    for (const auto& [bar, other] : {std::pair(&a, &b), std::pair(&b, &a)}) {
      for (ZEOPolyVertex2D* end : {other->start, other->GetEnd()}) {
        if (!IsNear(*bar, *end, _tolerance)) continue;
        if (!nearest || end->position.DistanceTo(place) < nearest->position.DistanceTo(place)) nearest = end;
      }
    }
    if (!nearest) _polygon.AddVertex(place, nearest);
    return nearest;
  }

  int GetNumberAbove(int slot) const {
    const ZEOPolyHalfBar2D& bar = *_line.GetBar(slot);
    return _below[bar.bar->rank] + bar.GetWeight();
  }
  Cover SetNumberBelow(int slot, int number) {
    const ZEOPolyHalfBar2D& bar = *_line.GetBar(slot);
    _below[bar.bar->rank] = number;
    const int above = GetNumberAbove(slot);
    if (number < 0 || above < 0) _isFromBehind = true;
    const int weight = (above != 0) - (number != 0);
    return {&bar == bar.bar->half ? weight : -weight, number != 0 && above != 0};
  }

  ZEOPolyPolygon2D& _polygon;
  const double _tolerance;
  std::vector<int> _below;  // by bar: the winding number under it
  std::vector<Cover> _now;  // by bar
  bool _isUnbalanced = false, _isFromBehind = false;
};

ZEOMathBox GetBox(const ZEOPolyBar2D& bar) {
  const ZEOMathPoint2D &start = bar.GetStart()->position, &end = bar.GetEnd()->position;
  return {{start.GetX(), start.GetY(), 0}, {end.GetX(), end.GetY(), 0}};
}

// Cuts bars where their cover changes, and takes over the new weights. Gives the hidden ones.
HRESULT DivideBars(ZEOPolyPolygon2D& polygon, CoverSweep& sweep, std::vector<ZEOPolyBar2D*>& hidden) {
  std::ranges::stable_sort(sweep.changes, {}, &Change::bar);
  auto change = sweep.changes.begin();
  const auto cover = [&](ZEOPolyBar2D& bar, const Cover& by) {
    bar.weight = by.weight;
    if (by.isHidden) hidden.push_back(&bar);
  };
  for (int rank = 0; rank < std::ssize(sweep.first); ++rank) {
    ZEOPolyBar2D& bar = polygon.GetBars()[rank];
    if (bar.removed) continue;
    const bool isForward = Planar::SweepWay().IsBefore(bar.GetStart()->position, bar.GetEnd()->position);
    const ZEOPolyVertex2D* last = isForward ? bar.GetStart() : bar.GetEnd();
    const ZEOPolyVertex2D* end = isForward ? bar.GetEnd() : bar.GetStart();
    ZEOPolyBar2D* rest = &bar;  // from the last change on
    Cover now = sweep.first[rank];
    for (; change != sweep.changes.end() && change->bar == rank; ++change) {
      if (change->vertex == end) continue;
      if (change->vertex != last) {
        ZEOPolyBar2D* behind = nullptr;
        if (const HRESULT result = polygon.SplitBar(*rest, *change->vertex, behind); result < 0) return result;
        cover(isForward ? *rest : *behind, now);
        if (isForward) rest = behind;
        last = change->vertex;
      }
      now = change->cover;
    }
    cover(*rest, now);
  }
  return S_OK;
}

}  // namespace

HRESULT ZEOPolyArrangement2D::RemoveCoveredBars(ZEOPolyPolygon2D& polygon, double reach) const {
  double tolerance = 0;
  if (!FindTolerance(polygon, tolerance)) return E_FAIL;
  Planar::VertexGrid grid(tolerance, polygon.GetVertices().GetNbRanks());
  if (const HRESULT result = Planar::JoinNearVertices(polygon, grid); result < 0) return result;
  CoverSweep sweep(polygon, tolerance);
  sweep.Run();
  if (!sweep.IsUsable()) return S_FALSE;
  std::vector<ZEOPolyBar2D*> hidden;
  if (const HRESULT result = DivideBars(polygon, sweep, hidden); result < 0) return result;

  std::vector<char> isHidden(polygon.GetBars().GetNbRanks());
  for (const ZEOPolyBar2D* bar : hidden) isHidden[bar->rank] = 1;
  std::vector<ZEOMathBox> shown;
  for (const ZEOPolyBar2D& bar : polygon.GetBars()) {
    if (!isHidden[bar.rank]) shown.push_back(GetBox(bar));
  }
  ZEOBoxTree tree;
  const std::vector<int> order = tree.Build(shown);
  for (ZEOPolyBar2D* bar : hidden) {
    const ZEOMathBox box = GetBox(*bar);
    bool isNear = false;
    tree.ForEach([&](const ZEOMathBox& other) { return !isNear && box.IsIntersecting(other, reach); },
                 [&](int place) { isNear = isNear || box.IsIntersecting(shown[order[place]], reach); });
    if (isNear) continue;
    if (const HRESULT result = polygon.RemoveBar(*bar); result < 0) return result;
  }
  for (ZEOPolyVertex2D& vertex : polygon.GetVertices()) {
    if (vertex.first) continue;
    if (const HRESULT result = polygon.RemoveVertex(vertex); result < 0) return result;
  }
  return S_OK;
}
