#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "CrossingSweep.h"
#include "NearBars.h"
#include "NearVertices.h"
#include "ZEOMathStream/ZEOBarOfRun.h"

namespace Planar {

namespace {

// A vertex that will split a bar.
struct Hit {
  ZEOPolyBar2D* bar;
  ZEOPolyVertex2D* vertex;
  double along;  // increases from the bar's start to its end

  Hit(ZEOPolyBar2D& hit, ZEOPolyVertex2D& by) : bar(&hit), vertex(&by) {
    const ZEOMathPoint2D& start = hit.GetStart()->position;
    along = (hit.GetEnd()->position - start) * (by.position - start);
  }
  bool operator<(const Hit& other) const {
    return std::tuple(bar->rank, along, vertex->rank) < std::tuple(other.bar->rank, other.along, other.vertex->rank);
  }
};

using BarPair = std::pair<ZEOPolyBar2D*, ZEOPolyBar2D*>;

// ---- Finding ----

// What a sweep found to be changed, in the order of the sweep. Pairs may be repeated.
struct Findings {
  std::vector<Hit> hits;
  std::vector<BarPair> crossings, equal;

  bool IsEmpty() const { return hits.empty() && crossings.empty() && equal.empty(); }

  // Replaces copied elements by their originals, which are stored in their attributes.
  void ReplaceCopies() {
    for (Hit& hit : hits) {
      hit.bar = static_cast<ZEOPolyBar2D*>(hit.bar->attribute);
      hit.vertex = static_cast<ZEOPolyVertex2D*>(hit.vertex->attribute);
    }
    for (std::vector<BarPair>* pairs : {&crossings, &equal}) {
      for (auto& [a, b] : *pairs) {
        a = static_cast<ZEOPolyBar2D*>(a->attribute);
        b = static_cast<ZEOPolyBar2D*>(b->attribute);
      }
    }
  }
};

// Finds crossings, equal bars, and vertices near bars. The latter are found by the sweep along the axis to which the
// bar is closer in direction: there, the sweep line reaches both at the same time.
class Finder : public CrossingSweep {
 public:
  Finder(ZEOPolyPolygon2D& polygon, SweepWay way, double tolerance, Findings& findings)
      : CrossingSweep(polygon, way), _tolerance(tolerance), _findings(findings) {}

 private:
  void Pass(ZEOPolyVertex2D& vertex, const SweepLine::Gap& gap) override {
    for (int slot = gap.below; IsInReach(slot, vertex); slot = _line.GetBelow(slot)) {
      HitWhenNear(*_line.GetBar(slot), vertex);
    }
    for (int slot = gap.above; IsInReach(slot, vertex); slot = _line.GetAbove(slot)) {
      HitWhenNear(*_line.GetBar(slot), vertex);
    }
  }
  void FindEqual(ZEOPolyHalfBar2D& lower, ZEOPolyHalfBar2D& upper) override {
    _findings.equal.emplace_back(lower.bar, upper.bar);
  }
  // Notes where two bars cross or touch. If they are close to each other, rounding errors decide where they cross. So
  // an end near the other bar is preferred.
  void FindCrossing(ZEOPolyHalfBar2D& lower, ZEOPolyHalfBar2D& upper) override {
    const int nbHits = HitWhenNear(lower, *upper.start) + HitWhenNear(lower, *upper.GetEnd()) +
                       HitWhenNear(upper, *lower.start) + HitWhenNear(upper, *lower.GetEnd());
    if (nbHits == 0) _findings.crossings.emplace_back(lower.bar, upper.bar);
  }

  // Returns whether the bar in this slot can be near the vertex. If not, bars farther away on the sweep line can't be,
  // either.
  bool IsInReach(int slot, const ZEOPolyVertex2D& vertex) const {
    if (!slot) return false;
    const ZEOPolyHalfBar2D& bar = *_line.GetBar(slot);
    const ZEOMathVector2D way = bar.GetEnd()->position - bar.start->position;
    const double length = std::abs(_way.isAlongY ? way.GetY() : way.GetX());
    return std::abs(way ^ (vertex.position - bar.start->position)) <= 1.5 * _tolerance * length;
  }

  bool HitWhenNear(const ZEOPolyHalfBar2D& bar, ZEOPolyVertex2D& vertex) {
    if (!CrossingSweep::IsNear(bar, vertex, _tolerance)) return false;
    _findings.hits.emplace_back(*bar.bar, vertex);
    return true;
  }

  const double _tolerance;
  Findings& _findings;
};

// ---- Changing ----

// Alternates between sweeps and changes until sweeps along both axes find nothing more. This terminates. Near vertices
// are merged first and new ones keep their distance, so there is only space for a limited number. And each piece of a
// split bar is shorter than the bar: a vertex only splits a bar if it is closer to the bar than its foot point is to
// the bar's ends.
class Cleaner {
 public:
  Cleaner(ZEOPolyPolygon2D& polygon, double tolerance)
      : _polygon(polygon), _tolerance(tolerance), _vertices(tolerance, GetNbExpected(polygon)) {}

  HRESULT Run() {
    HRESULT result = JoinNearVertices(_polygon, _vertices);
    if (result >= 0) FindFewMeeting();
    std::array<bool, 2> isClean = {};  // along x, along y
    for (SweepWay way; result >= 0 && !(isClean[0] && isClean[1]); way.isAlongY = !way.isAlongY) {
      if (isClean[way.isAlongY]) continue;
      ZEOPolyArrangement2D::CheckForCancelIfLarge(_polygon);
      Findings findings;
      const bool isComplete = Sweep(way, findings);
      result = Change(findings);
      if (result >= 0) result = FollowPieces();
      if (!_pieces.empty()) {
        isClean = {};
        _fewMeeting.reset();
      }
      isClean[way.isAlongY] = isComplete && _pieces.empty();
    }
    return result;
  }

 private:
  // Leaves space for vertices where bars cross.
  static int GetNbExpected(ZEOPolyPolygon2D& polygon) {
    const int nbVertices = polygon.GetVertices().GetNbRanks();
    return nbVertices + nbVertices / 8;
  }

  void FindFewMeeting() {
    for (const ZEOPolyVertex2D& vertex : _polygon.GetVertices()) {
      if (!vertex.first) return;  // an isolated vertex may lie on any bar
    }
    Bars meeting = FindBarsThatMeet(_polygon, _tolerance);
    if (2 * std::ssize(meeting) < _polygon.GetBars().GetNbRanks()) _fewMeeting = std::move(meeting);
  }

  // Returns whether the sweep can't have missed anything.
  bool Sweep(SweepWay way, Findings& findings) {
    ZEOPolyPolygon2D copy;
    if (_fewMeeting) CopyBars(*_fewMeeting, copy);
    Finder finder(_fewMeeting ? copy : _polygon, way, _tolerance, findings);
    finder.Run();
    if (_fewMeeting) findings.ReplaceCopies();
    return findings.IsEmpty() || finder.IsComplete();
  }

  HRESULT Change(Findings& findings) {
    _pieces.clear();
    TurnCrossingsIntoHits(findings);
    const HRESULT result = DivideBars(findings.hits);
    return result < 0 ? result : JoinEqualBars(findings.equal);
  }

  // Splits the pieces of split bars again, where needed. A split bar bends slightly, so its pieces may come near other
  // vertices, and so on. As long as there are few pieces, sweeps over their surroundings are enough; this continues
  // until none are left.
  HRESULT FollowPieces() {
    const std::size_t few = std::max(32, _polygon.GetBars().GetNbRanks() / 8);
    HRESULT result = S_OK;
    while (result >= 0 && !_pieces.empty() && _pieces.size() <= few) {
      ZEOPolyPolygon2D surroundings;
      CopyBars(FindBarsNear(_polygon, _pieces, 2 * _tolerance), surroundings);
      Findings findings;
      for (const bool isAlongY : {false, true}) Finder(surroundings, {isAlongY}, _tolerance, findings).Run();
      findings.ReplaceCopies();
      result = Change(findings);
    }
    return result;
  }

  void TurnCrossingsIntoHits(Findings& findings) {
    for (const auto& [a, b] : findings.crossings) {
      const ZEOMathPoint2D place = CrossingSweep::GetCrossing(*a, *b);
      ZEOPolyVertex2D* const* near = _vertices.FindNearest(place);
      ZEOPolyVertex2D* vertex = near ? *near : nullptr;
      if (!vertex) {
        _polygon.AddVertex(place, vertex);
        _vertices.Add(place, vertex);
      }
      for (ZEOPolyBar2D* bar : {a, b}) {
        if (!bar->GetHalfFrom(vertex)) findings.hits.emplace_back(*bar, *vertex);
      }
    }
  }

  HRESULT DivideBars(std::vector<Hit>& hits) {
    std::sort(hits.begin(), hits.end());
    const ZEOPolyBar2D* divided = nullptr;
    const ZEOPolyVertex2D* last = nullptr;
    ZEOPolyBar2D* rest = nullptr;
    for (const Hit& hit : hits) {
      if (hit.bar == divided && hit.vertex == last) continue;
      if (hit.bar != divided) _pieces.push_back(rest = hit.bar);
      divided = hit.bar;
      last = hit.vertex;
      if (const HRESULT result = _polygon.SplitBar(*rest, *hit.vertex, rest); result < 0) return result;
      _pieces.push_back(rest);
    }
    return S_OK;
  }

  // Merges equal bars. They were found in the order of their ranks. Going backwards from the last pair, each bar is
  // merged into the previous one, and so all are merged into the first. Bars that were split just before will meet in
  // the next sweep.
  HRESULT JoinEqualBars(const std::vector<BarPair>& equal) {
    for (auto pair = equal.rbegin(); pair != equal.rend(); ++pair) {
      const auto [kept, merged] = *pair;
      if (kept->removed || merged->removed) continue;
      if (!kept->GetHalfFrom(merged->GetStart()) || !kept->GetHalfFrom(merged->GetEnd())) continue;
      if (const HRESULT result = _polygon.MergeBars(*kept, *merged); result < 0) return result;
    }
    return S_OK;
  }

  ZEOPolyPolygon2D& _polygon;
  const double _tolerance;
  VertexGrid _vertices;
  Bars _pieces;  // pieces of the bars that the last change split
  // The bars that meet others, if these are few. Then it is enough to sweep over them, as pieces of split bars are
  // followed separately.
  std::optional<Bars> _fewMeeting;
};

}  // namespace

HRESULT JoinNearVertices(ZEOPolyPolygon2D& polygon, VertexGrid& grid) {
  for (ZEOPolyVertex2D& vertex : polygon.GetVertices()) {
    if (ZEOPolyVertex2D* const* kept = grid.FindNearest(vertex.position)) {
      if (const HRESULT result = polygon.MergeVertices(**kept, vertex); result < 0) return result;
    } else {
      grid.Add(vertex.position, &vertex);
    }
  }
  for (ZEOPolyBar2D& bar : polygon.GetBars()) {
    if (bar.GetStart() != bar.GetEnd()) continue;
    if (const HRESULT result = polygon.RemoveBar(bar); result < 0) return result;
  }
  return S_OK;
}

}  // namespace Planar

HRESULT ZEOPolyArrangement2D::Run(ZEOPolyPolygon2D& polygon) const {
  double tolerance = 0;
  if (!FindTolerance(polygon, tolerance)) return E_FAIL;
  polygon.DropLoopsAndFaces();
  return Planar::Cleaner(polygon, tolerance).Run();
}

void ZEOPolyArrangement2D::CheckForCancelIfLarge(ZEOPolyPolygon2D& polygon) {
  constexpr int Many = 4096;
  if (polygon.GetVertices().GetNbRanks() > Many) ZEOBarOfRun::CheckForCancel();
}

bool ZEOPolyArrangement2D::FindTolerance(ZEOPolyPolygon2D& polygon, double& tolerance) const {
  double largest = 0;
  for (const ZEOPolyVertex2D& vertex : polygon.GetVertices()) {
    const double size = std::abs(vertex.position.GetX()) + std::abs(vertex.position.GetY());
    if (!std::isfinite(size)) return false;
    largest = std::max(largest, size);
  }
  tolerance = _options.GetEffectiveTolerance(largest);
  return true;
}
