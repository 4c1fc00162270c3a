#include "ZEOPolygonalTools/ZEOPolyWindingNumbers2D.h"

#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

ZEOPolyWindingNumbers2D::ZEOPolyWindingNumbers2D(const ZEOPolyPolygon2D& polygon) {
  std::vector<Bar> bars;
  std::vector<ZEOMathBox> boxes;
  ZEOPolyFaceIter2D faces(polygon, 1);
  while (const ZEOPolyFace2D* face = faces.Next()) {
    for (const ZEOPolyLoop2D* loop = face->first; loop; loop = loop->next) {
      const ZEOPolyHalfBar2D* half = loop->first;
      do {
        const auto& [from, to] = bars.emplace_back(Bar{half->start->position, half->GetEnd()->position});
        boxes.emplace_back(ZEOMathPoint(from.GetX(), from.GetY(), 0), ZEOMathPoint(to.GetX(), to.GetY(), 0));
        half = half->next;
      } while (half != loop->first);
    }
  }
  for (const int number : _boxes.Build(boxes)) _bars.push_back(bars[number]);
}

// Counts the bars that pass the place on its right.
int ZEOPolyWindingNumbers2D::Get(const ZEOMathPoint2D& place) const {
  const ZEOPolyExactArithmetic exact(2);
  const auto mayPass = [&place](const ZEOMathBox& box) {
    return box.GetLow().GetY() <= place.GetY() && place.GetY() <= box.GetHigh().GetY() &&
           place.GetX() <= box.GetHigh().GetX();
  };
  int number = 0;
  _boxes.ForEach(mayPass, [&](int k) {
    const auto& [from, to] = _bars[k];
    const bool fromIsAbove = from.GetY() > place.GetY(), toIsAbove = to.GetY() > place.GetY();
    if (fromIsAbove != toIsAbove && exact.Orient2D(from, to, place) == (toIsAbove ? 1 : -1)) {
      number += toIsAbove ? 1 : -1;
    }
  });
  return number;
}
