/*
 * Answers questions about the topology and the area of a polygon by following its pointers: a face
 * leads to a list of loops, a loop to a ring of half-bars, and a half-bar to its twin and its bar.
 * Nothing here changes the polygon. Orientation is found in two stages, first with plain doubles
 * and an error bound, then with compensated sums if the bound leaves the sign open.
 */
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"

#include <cmath>

#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"

// A null wire counts as open. A wire that isn't null must have at least one bar, because the first
// and last bars are read unchecked.
unsigned char Poly::IsClosed(const ZEOPolyWire2D* wire) {
  return wire && wire->bars.front()->start == wire->bars.back()->GetEnd();
}

HRESULT Poly::GetOuterLoop(ZEOPolyFace2D* face, ZEOPolyLoop2D*& loop) {
  loop = face ? face->first : nullptr;
  return loop ? S_OK : E_FAIL;
}

HRESULT ZEOPolyPolygonTools2D::GetVertices(const ZEOPolyBar2D* bar, ZEOPolyVertex2D*& start, ZEOPolyVertex2D*& end) {
  start = bar ? bar->GetStart() : nullptr;
  end = bar ? bar->GetEnd() : nullptr;
  return bar ? S_OK : E_FAIL;
}

HRESULT ZEOPolyPolygonTools2D::GetVertexPosition(const ZEOPolyVertex2D* vertex, ZEOMathPoint2D& position) {
  if (!vertex) return E_FAIL;
  position = vertex->position;
  return S_OK;
}

HRESULT ZEOPolyPolygonTools2D::GetLoops(const ZEOPolyBar2D* bar, ZEOPolyLoop2D*& left, ZEOPolyLoop2D*& right) {
  left = bar ? bar->half[0].loop : nullptr;
  right = bar ? bar->half[1].loop : nullptr;
  return bar ? S_OK : E_FAIL;
}

ZEOPolyLoop2D* ZEOPolyPolygonTools2D::GetLoop(const ZEOPolyBar2D* bar) {
  if (!bar) return nullptr;
  // Prefers the loop on the side of half[0]. The result is null only if neither side has a loop.
  return bar->half[0].loop ? bar->half[0].loop : bar->half[1].loop;
}

ZEOPolyFace2D* ZEOPolyPolygonTools2D::GetFace(const ZEOPolyLoop2D* loop) { return loop ? loop->face : nullptr; }

HRESULT ZEOPolyPolygonTools2D::GetTriangularFace(const ZEOPolyFace2D* face, ZEOPolyVertex2D*& v1, ZEOPolyVertex2D*& v2,
                                                 ZEOPolyVertex2D*& v3) {
  if (!face || face->first != face->last || !face->first->first) return E_FAIL;
  const ZEOPolyHalfBar2D* one = face->first->first;
  const ZEOPolyHalfBar2D* two = one->next;
  const ZEOPolyHalfBar2D* three = two ? two->next : nullptr;
  // The ring must close after exactly three half-bars: three == one rules out a ring of two, and
  // three->next != one rules out longer ones. On failure, v1 to v3 keep their old values.
  if (!three || three == one || three->next != one) return E_FAIL;
  v1 = one->start;
  v2 = two->start;
  v3 = three->start;
  return S_OK;
}

HRESULT ZEOPolyPolygonTools2D::PreviousBar(const ZEOPolyLoop2D* loop, ZEOPolyBar2D* bar, const ZEOPolyVertex2D* start,
                                           ZEOPolyBar2D*& previous) {
  previous = nullptr;
  const ZEOPolyHalfBar2D* half = bar ? bar->GetHalfFrom(start) : nullptr;
  if (!loop || !half || half->loop != loop) return E_FAIL;
  // Turns around the start vertex and looks at the twins, which arrive there. The test of `next`
  // is needed because a loop can pass through the same vertex several times, and then several of
  // its half-bars arrive.
  const ZEOPolyHalfBar2D* back = half;
  do {
    const ZEOPolyHalfBar2D* arriving = back->GetTwin();
    if (arriving->loop == loop && arriving->next == half) previous = arriving->bar;
    back = back->after;
  } while (!previous && back != half);
  return previous ? S_OK : E_FAIL;
}

namespace {

// Returns twice the area on the left of the loop.
double GetTwiceArea(const ZEOPolyLoop2D& loop) {
  double sum = 0;
  const ZEOPolyHalfBar2D* half = loop.first;
  if (!half) return 0;
  // Measuring from a vertex of the loop keeps the products small if the polygon lies far from the
  // origin, so that less precision is lost when they cancel.
  const ZEOMathPoint2D origin = half->start->position;
  do {
    sum += (half->start->position - origin) ^ (half->GetEnd()->position - origin);
    half = half->next;
  } while (half && half != loop.first);
  return sum;
}

// Returns the orientation from the rounded area, or 0 if rounding errors may have changed its sign.
int GetClearTurn(const ZEOMathPoint2D* points, int count) {
  constexpr double Rounding = 2.3e-16;  // slightly more than a unit in the last place of 1
  double sum = 0, size = 0;
  const ZEOMathPoint2D* from = points + count - 1;
  for (const ZEOMathPoint2D* to = points; to != points + count; from = to++) {
    const double left = from->GetX() * to->GetY(), right = from->GetY() * to->GetX();
    sum += left - right;
    size += std::abs(left) + std::abs(right);
  }
  // The bound grows with the sizes of the products, not with their sum. The unit square gives sum
  // 2 and size 2, far above the bound of 2.3e-15, so the answer is 1.
  return std::abs(sum) > Rounding * (count + 1) * size ? (sum > 0 ? 1 : -1) : 0;
}

}  // namespace

// If the rounded area leaves doubts, adds it up in twice the usual precision. The area of a path there and back is then
// exactly 0.
int ZEOPolyPolygonTools2D::ArePointsTurningCCW(const ZEOMathPoint2D* points, int count, const ZEOPolyExactArithmetic&) {
  // Without points, GetClearTurn would start ahead of the array.
  if (count == 0) return 0;
  if (const int turn = GetClearTurn(points, count)) return turn;
  double sum = 0, rest = 0, size = 0;
  // Collects in `rest` what each addition rounds away. With sum 1e16 and value 1, the sum stays
  // 1e16, `added` is 0, and `rest` gains the lost 1.
  const auto add = [&](double value) {
    const double old = sum;
    sum += value;
    const double added = sum - old;
    rest += (old - (sum - added)) + (value - added);
  };
  const auto addProduct = [&](double a, double b) {
    const double product = a * b;
    add(product);
    // fma rounds only once, so this is the rounding error of the product.
    rest += std::fma(a, b, -product);
    size += std::abs(product);
  };
  for (int i = 0; i < count; ++i) {
    const ZEOMathPoint2D &from = points[i], &to = points[(i + 1) % count];
    addProduct(from.GetX(), to.GetY());
    addProduct(-from.GetY(), to.GetX());
  }
  const double area = sum + rest;
  return std::abs(area) <= 1e-30 * count * size ? 0 : area > 0 ? 1 : -1;
}

double ZEOPolyPolygonTools2D::GetArea(const ZEOPolyFace2D* face) {
  if (!face || !face->first->first) return 0;
  double sum = 0;
  // Loops of holes run the other way round, so their areas are subtracted. A 4 by 4 square with a
  // 1 by 1 hole gives 32 - 2 = 30, and thus an area of 15.
  for (const ZEOPolyLoop2D* loop = face->first; loop; loop = loop->next) sum += GetTwiceArea(*loop);
  return std::abs(sum) / 2;
}
