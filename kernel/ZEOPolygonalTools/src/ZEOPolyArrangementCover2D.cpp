#include <algorithm>
#include <iterator>
#include <span>
#include <utility>
#include <vector>

#include "CrossingSweep.h"
#include "NearBars.h"
#include "NearVertices.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"

namespace {

using Cover = ZEOPolyArrangement2D::Cover;

// What lies on both sides of a part of a bar.
struct Sides {
  // Weight of this part, in the direction of the bar, if the whole covered area counts as 1.
  int weight = 0;
  bool isHidden = false;
  bool operator==(const Sides&) const = default;
};

// A bar that has other sides from this vertex on.
struct Change {
  int bar;
  ZEOPolyVertex2D* vertex;
  Sides before, behind;
};

// Finds the sides of all bars in one sweep: on the sweep line, the winding numbers between bars are known.
class CoverSweep : public Planar::CrossingSweep {
 public:
  CoverSweep(ZEOPolyPolygon2D& polygon, double tolerance, Cover cover)
      : CrossingSweep(polygon, {}),
        first(polygon.GetBars().GetNbRanks()),
        _polygon(polygon),
        _tolerance(tolerance),
        _cover(cover),
        _below(first.size()),
        _now(first.size()) {}

  bool IsUsable() const { return IsComplete() && !_isUnbalanced && !_isFromBehind; }

  std::vector<Sides> first;  // by bar: sides where the line reached it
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
      const Sides sides = SetNumberBelow(slot, slot == lower ? number : GetNumberAbove(lower));
      if (sides == _now[bar]) continue;
      if (!vertex) vertex = GetVertexAt(*_line.GetBar(lower), *_line.GetBar(upper), place);
      changes.push_back({bar, vertex, std::exchange(_now[bar], sides), sides});
    }
  }

  // Returns the vertex at which two bars cross. An end of one that is near the other is preferred to a new vertex.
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
  Sides SetNumberBelow(int slot, int number) {
    const ZEOPolyHalfBar2D& bar = *_line.GetBar(slot);
    _below[bar.bar->rank] = number;
    const int above = GetNumberAbove(slot);
    if (_cover == Cover::AnyWay && (number < 0 || above < 0)) _isFromBehind = true;
    const int weight = (above > 0) - (number > 0);
    const bool isHidden = weight == 0 && (above > 0 || _cover == Cover::Counterclockwise);
    return {&bar == bar.bar->half ? weight : -weight, isHidden};
  }

  ZEOPolyPolygon2D& _polygon;
  const double _tolerance;
  const Cover _cover;
  std::vector<int> _below;  // by bar: winding number below it
  std::vector<Sides> _now;  // by bar: present sides
  bool _isUnbalanced = false, _isFromBehind = false;
};

// Splits bars where their sides change, sets the new weights, and collects the hidden parts.
class BarDivider {
 public:
  BarDivider(ZEOPolyPolygon2D& polygon, CoverSweep& sweep) : _polygon(polygon), _sweep(sweep) {}

  HRESULT Run() {
    std::ranges::stable_sort(_sweep.changes, {}, &Change::bar);
    auto first = _sweep.changes.begin();
    for (int rank = 0; rank < std::ssize(_sweep.first); ++rank) {
      ZEOPolyBar2D& bar = _polygon.GetBars()[rank];
      if (bar.removed) continue;
      const auto end = std::find_if(first, _sweep.changes.end(), [&](const Change& next) { return next.bar != rank; });
      if (const HRESULT result = Divide(bar, _sweep.first[rank], {first, end}); result < 0) return result;
      first = end;
    }
    return S_OK;
  }

  Planar::Bars hidden;

 private:
  // Changes are in the order of the sweep line. If a change was moved to an end of a bar, this can differ from the
  // order of the vertices. Then each change still adds its difference from its vertex on, so that the weights stay
  // balanced.
  HRESULT Divide(ZEOPolyBar2D& bar, Sides sides, std::span<Change> changes) {
    const bool isForward = Planar::SweepWay().IsBefore(bar.GetStart()->position, bar.GetEnd()->position);
    const ZEOPolyVertex2D* last = isForward ? bar.GetStart() : bar.GetEnd();
    const ZEOPolyVertex2D* end = isForward ? bar.GetEnd() : bar.GetStart();
    const ZEOMathPoint2D from = last->position;
    const ZEOMathVector2D way = end->position - from;
    std::ranges::stable_sort(changes, {}, [&](const Change& change) { return way * (change.vertex->position - from); });
    ZEOPolyBar2D* rest = &bar;
    for (const Change& change : changes) {
      if (change.vertex == end) break;
      if (change.vertex != last) {
        ZEOPolyBar2D* behind = nullptr;
        if (const HRESULT result = _polygon.SplitBar(*rest, *change.vertex, behind); result < 0) return result;
        SetSides(isForward ? *rest : *behind, sides);
        if (isForward) rest = behind;
        last = change.vertex;
      }
      sides.weight += change.behind.weight - change.before.weight;
      sides.isHidden = change.behind.isHidden;
    }
    SetSides(*rest, sides);
    return S_OK;
  }

  void SetSides(ZEOPolyBar2D& bar, const Sides& sides) {
    bar.weight = sides.weight;
    if (sides.isHidden && sides.weight == 0) hidden.push_back(&bar);
  }

  ZEOPolyPolygon2D& _polygon;
  CoverSweep& _sweep;
};

}  // namespace

HRESULT ZEOPolyArrangement2D::RemoveCoveredBars(ZEOPolyPolygon2D& polygon, double reach, Cover cover) const {
  double tolerance = 0;
  if (!FindTolerance(polygon, tolerance)) return E_FAIL;
  CheckForCancelIfLarge(polygon);
  Planar::VertexGrid grid(tolerance, polygon.GetVertices().GetNbRanks());
  if (const HRESULT result = Planar::JoinNearVertices(polygon, grid); result < 0) return result;
  CoverSweep sweep(polygon, tolerance, cover);
  sweep.Run();
  if (sweep.IsUsable()) {
    BarDivider divider(polygon, sweep);
    if (const HRESULT result = divider.Run(); result < 0) return result;
    for (ZEOPolyBar2D* bar : Planar::FindFarBars(polygon, divider.hidden, reach)) {
      if (const HRESULT result = polygon.RemoveBar(*bar); result < 0) return result;
    }
  }
  for (ZEOPolyVertex2D& vertex : polygon.GetVertices()) {
    if (vertex.first) continue;
    if (const HRESULT result = polygon.RemoveVertex(vertex); result < 0) return result;
  }
  return sweep.IsUsable() ? S_OK : S_FALSE;
}
