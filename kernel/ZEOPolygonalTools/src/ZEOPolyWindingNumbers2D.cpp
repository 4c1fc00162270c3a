/*
 * Computes how often closed loops wind around a place, and whether a segment runs inside or
 * outside them. Both constructors copy the bars of the loops and put their boxes into a tree,
 * which Get and GetSides search. GetSides splits the segment where bars cross it and asks Get once
 * for each piece.
 */
#include "ZEOPolygonalTools/ZEOPolyWindingNumbers2D.h"

#include <algorithm>

#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

ZEOPolyWindingNumbers2D::ZEOPolyWindingNumbers2D(const ZEOPolyPolygon2D& polygon) {
  ZEOPolyFaceIter2D faces(polygon, 1);
  while (const ZEOPolyFace2D* face = faces.Next()) {
    for (const ZEOPolyLoop2D* loop = face->first; loop; loop = loop->next) {
      const ZEOPolyHalfBar2D* half = loop->first;
      do {
        _bars.push_back({half->start->position, half->GetEnd()->position});
        half = half->next;
      } while (half != loop->first);
    }
  }
  BuildTree();
}

ZEOPolyWindingNumbers2D::ZEOPolyWindingNumbers2D(const std::vector<ZEOMathPoint2D>& loop) {
  // The last point is joined to the first, so the loop must not repeat its first point to be
  // closed.
  for (std::size_t k = 0; k < loop.size(); ++k) _bars.push_back({loop[k], loop[(k + 1) % loop.size()]});
  BuildTree();
}

void ZEOPolyWindingNumbers2D::BuildTree() {
  // ForEach later passes indices into _bars, so the bars must stay in the order that this call
  // leaves.
  _boxes.BuildAndSort(_bars, [](const Bar& bar) {
    return ZEOMathBox({bar.from.GetX(), bar.from.GetY(), 0}, {bar.to.GetX(), bar.to.GetY(), 0});
  });
}

// Counts the bars that cross a ray to the right, with the sign of their direction.
int ZEOPolyWindingNumbers2D::Get(const ZEOMathPoint2D& place) const {
  const ZEOPolyExactArithmetic exact(2);
  // Boxes to the left of the place are skipped, since the ray runs to the right.
  const auto mayPass = [&place](const ZEOMathBox& box) {
    return box.GetLow().GetY() <= place.GetY() && place.GetY() <= box.GetHigh().GetY() &&
           place.GetX() <= box.GetHigh().GetX();
  };
  int number = 0;
  _boxes.ForEach(mayPass, [&](int k) {
    const auto& [from, to] = _bars[k];
    // An end at the height of the place counts as below. For a place at height 1, bars from 0 to 1
    // and from 1 to 2 count once together, and horizontal bars never count.
    const bool fromIsAbove = from.GetY() > place.GetY(), toIsAbove = to.GetY() > place.GetY();
    // A bar lies to the right if the place is on the left of an upward bar or on the right of a
    // downward one. A bar through the place itself doesn't count.
    if (fromIsAbove != toIsAbove && exact.Orient2D(from, to, place) == (toIsAbove ? 1 : -1)) {
      number += toIsAbove ? 1 : -1;
    }
  });
  return number;
}

ZEOPolyWindingNumbers2D::Sides ZEOPolyWindingNumbers2D::GetSides(const ZEOMathPoint2D& from,
                                                                 const ZEOMathPoint2D& to) const {
  const ZEOPolyExactArithmetic exact(2);
  ZEOMathBox barBox;
  for (const ZEOMathPoint2D& end : {from, to}) barBox.Add({end.GetX(), end.GetY(), 0});
  std::vector<double> places = {0, 1};  // positions of bars along the segment
  _boxes.ForEach([&](const ZEOMathBox& box) { return box.IsIntersecting(barBox); },
                 [&](int k) {
                   const auto& [start, end] = _bars[k];
                   const int before = exact.Orient2D(from, to, start), behind = exact.Orient2D(from, to, end);
                   // Skips bars with both ends on the same side of the line, or both on it. A bar
                   // that only touches the line with one end still gives a position.
                   if (before * behind > 0 || before == behind) return;
                   const double toStart = (to - from) ^ (start - from), toEnd = (to - from) ^ (end - from);
                   // Divides the bar in the ratio of its ends' distances from the line: 2 and -1
                   // give 2/3 of the way from start to end.
                   const ZEOMathPoint2D place = start + toStart / (toStart - toEnd) * (end - start);
                   places.push_back((place - from) * (to - from) / (to - from).SquareNorm());
                 });
  std::ranges::sort(places);
  Sides sides;
  for (std::size_t k = 1; k < places.size(); ++k) {
    // Leaves out pieces beyond the segment and tiny ones, which arise where several bars meet the
    // line at one place. With a crossing at 0.25, the pieces are tested at 0.125 and 0.625.
    if (places[k - 1] < 0 || places[k] > 1 || places[k] - places[k - 1] < 1e-9) continue;
    (Get(from + (places[k - 1] + places[k]) / 2 * (to - from)) != 0 ? sides.inside : sides.outside) = true;
  }
  return sides;
}
