/*
 * Moves a line over the vertices of a polygon and reports bars that cross or coincide to the hooks
 * of a derived class. Run first takes the queued exchanges that lie before each vertex, then lets
 * the line pass it. Changes on the line lead to CompareWithBarAbove, which queues the exchanges
 * that TakeTurn carries out later. Orientations are decided exactly but places of crossings are
 * rounded, so doubtful cases clear _isComplete, which isn't set again.
 */
#include "CrossingSweep.h"

#include <algorithm>
#include <cmath>

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace Planar {

namespace {

const ZEOPolyExactArithmetic exact(2);

// Both products must be strictly negative, so bars that merely touch, with an end exactly on the
// other's line, don't count.
bool AreCrossing(const ZEOPolyHalfBar2D& a, const ZEOPolyHalfBar2D& b) {
  const ZEOMathPoint2D &a1 = a.start->position, &a2 = a.GetEnd()->position;
  const ZEOMathPoint2D &b1 = b.start->position, &b2 = b.GetEnd()->position;
  return exact.Orient2D(a1, a2, b1) * exact.Orient2D(a1, a2, b2) < 0 &&
         exact.Orient2D(b1, b2, a1) * exact.Orient2D(b1, b2, a2) < 0;
}

// Returns whether the bars are so close to parallel that rounding errors may move their crossing far along them.
bool AreNearlyParallel(const ZEOPolyHalfBar2D& a, const ZEOPolyHalfBar2D& b) {
  const ZEOMathVector2D way = a.GetEnd()->position - a.start->position,
                        other = b.GetEnd()->position - b.start->position;
  const double turn = way ^ other;
  // Compares squares to avoid roots: true if the sine of the angle is below 1e-4.
  return turn * turn < 1e-8 * way.SquareNorm() * other.SquareNorm();
}

}  // namespace

ZEOMathPoint2D CrossingSweep::GetCrossing(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b) {
  const ZEOMathPoint2D &start = a.GetStart()->position, &end = a.GetEnd()->position, &on = b.GetStart()->position;
  const ZEOMathVector2D way = b.GetEnd()->position - on;
  // Distances of a's ends from the line of b, scaled by b's length. They must differ in sign: 3
  // and -1 put the crossing at 3/4 of a.
  const double left = way ^ (start - on), right = way ^ (end - on);
  return start + std::clamp(left / (left - right), 0.0, 1.0) * (end - start);
}

bool CrossingSweep::IsNear(const ZEOPolyHalfBar2D& bar, const ZEOPolyVertex2D& vertex, double tolerance) {
  const ZEOMathVector2D way = bar.GetEnd()->position - bar.start->position;
  const ZEOMathVector2D toVertex = vertex.position - bar.start->position;
  // All scaled by the bar's length: for a bar from (0, 0) to (10, 0), the vertex (3, 1) gives 30,
  // 70 and 10. A bar without length is near nothing.
  const double along = way * toVertex, beyond = way.SquareNorm() - along, aside = std::abs(way ^ toVertex);
  return aside < along && aside < beyond && aside * aside <= tolerance * tolerance * way.SquareNorm();
}

CrossingSweep::CrossingSweep(ZEOPolyPolygon2D& polygon, SweepWay way) : _way(way), _line(polygon, way) {
  if (_line.GetVertices().empty()) return;
  const double first = way.GetAlong(_line.GetVertices().front()->position);
  const double last = way.GetAlong(_line.GetVertices().back()->position);
  _rounding = 1e-11 * std::max(std::abs(first), std::abs(last));
}

void CrossingSweep::Run() {
  for (ZEOPolyVertex2D* vertex : _line.GetVertices()) {
    const double along = _way.GetAlong(vertex->position);
    while (!_turns.empty() && !_way.IsBefore(vertex->position, _turns.top().place)) {
      if (_way.GetAlong(_turns.top().place) > along - _rounding) _isComplete = false;
      TakeTurn();
    }
    // The next exchange may belong before this vertex, just as the one above may belong after it.
    if (!_turns.empty() && _way.GetAlong(_turns.top().place) < along + _rounding) _isComplete = false;
    _place = vertex->position;
    const SweepLine::Gap gap = _line.Pass(*vertex);
    Pass(*vertex, gap);
    CompareWithBarAbove(gap.below);
    for (int slot = _line.GetAbove(gap.below); slot != gap.above; slot = _line.GetAbove(slot))
      CompareWithBarAbove(slot);
  }
}

// Compares the bar in this slot with the one above it.
void CrossingSweep::CompareWithBarAbove(int slot) {
  ZEOPolyHalfBar2D *lower = _line.GetBar(slot), *upper = _line.GetBar(_line.GetAbove(slot));
  if (!lower || !upper) return;
  const ZEOPolyVertex2D &lowerEnd = *lower->GetEnd(), &upperEnd = *upper->GetEnd();
  if (lower->start == upper->start || &lowerEnd == &upperEnd) {
    if (lower->start == upper->start && &lowerEnd == &upperEnd) FindEqual(*lower, *upper);
    return;
  }
  // Tests the end that the sweep reaches first against the other bar, as that bar still spans the
  // line there.
  const bool isInOrder = _way.IsBefore(lowerEnd.position, upperEnd.position)
                             ? exact.Orient2D(upper->start->position, upperEnd.position, lowerEnd.position) <= 0
                             : exact.Orient2D(lower->start->position, lowerEnd.position, upperEnd.position) >= 0;
  if (isInOrder) return;
  const bool areCrossing = AreCrossing(*lower, *upper);
  // Bars in the wrong order without a crossing are exchanged at the current place, thus before the
  // next vertex.
  _turns.push({areCrossing ? GetCrossing(*lower->bar, *upper->bar) : _place, lower->bar, upper->bar});
  if (!areCrossing || AreNearlyParallel(*lower, *upper)) _isComplete = false;
  if (areCrossing) FindCrossing(*lower, *upper);
}

// Two bars are exchanged at most once: afterwards they are in the order of their ends.
void CrossingSweep::TakeTurn() {
  const Turn turn = _turns.top();
  _turns.pop();
  const int lower = _line.GetSlot(*turn.lower), upper = _line.GetSlot(*turn.upper);
  // Drops outdated or repeated turns: a bar has left the line, or the two are no longer neighbours
  // in this order.
  if (!lower || !upper || _line.GetAbove(lower) != upper) return;
  _line.Exchange(lower, upper);
  Exchange(lower, upper, turn.place);
  CompareWithBarAbove(_line.GetBelow(lower));
  CompareWithBarAbove(upper);
}

}  // namespace Planar
