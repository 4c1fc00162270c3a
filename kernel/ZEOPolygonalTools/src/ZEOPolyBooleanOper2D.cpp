/*
 * Changes a single polygon in place, which is operand 0; other operands are refused. Operation 0
 * splits bars where they meet and builds faces, while operation 3 reduces the polygon to the faces
 * wound in the chosen orientation. Set has to come before anything that adds to the polygon or
 * runs on it. Preprocess only reports an orientation: it takes effect in operation 3 once the
 * caller passes it to SetOrientation.
 */
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"

#include <utility>

#include "ObserverScope.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonWNBuilder2D.h"

HRESULT ZEOPolyBooleanOper2D::Set(ZEOPolyPolygon2D& polygon, int operand, ZEOPolyPolygonObserver2D* observer) {
  if (operand != 0) return E_FAIL;
  _polygon = &polygon;
  _observer = observer;
  return S_OK;
}

HRESULT ZEOPolyBooleanOper2D::AddVertex(int operand, const ZEOMathPoint2D& position, ZEOPolyVertex2D*& vertex) {
  vertex = nullptr;
  return _polygon && operand == 0 ? _polygon->AddVertex(position, vertex) : E_FAIL;
}

HRESULT ZEOPolyBooleanOper2D::AddBar(int operand, ZEOPolyVertex2D* start, ZEOPolyVertex2D* end, ZEOPolyBar2D*& bar,
                                     int /*flag*/) {
  bar = nullptr;
  return _polygon && operand == 0 ? _polygon->AddBar(start, end, bar) : E_FAIL;
}

HRESULT ZEOPolyBooleanOper2D::Preprocess(int& orientation, int& unused) {
  if (!_polygon) return E_FAIL;
  double area = 0;
  const ZEOPolyVertex2D* origin = nullptr;
  for (const ZEOPolyBar2D& bar : _polygon->GetBars()) {
    if (!origin) origin = bar.GetStart();
    // Sums up twice the signed area. Measuring from a vertex of the polygon keeps rounding errors
    // small if it lies far from the origin. A counter-clockwise unit square gives 0 + 1 + 1 + 0 =
    // 2, hence 1. Without bars or area, the result is 1, too.
    area += (bar.GetStart()->position - origin->position) ^ (bar.GetEnd()->position - origin->position);
  }
  orientation = area < 0 ? -1 : 1;
  unused = 0;
  return S_OK;
}

HRESULT ZEOPolyBooleanOper2D::SetOrientation(int operand, int orientation) {
  if (operand != 0 || (orientation != 1 && orientation != -1)) return E_FAIL;
  _orientation = orientation;
  return S_OK;
}

HRESULT ZEOPolyBooleanOper2D::Run(int operation, ZEOPolyPolygonObserver2D* observer) {
  if (!_polygon || (operation != 0 && operation != 3)) return E_FAIL;
  // Both scopes are named, so they last until Run returns, on each of its paths.
  const Planar::ObserverScope scope(*_polygon, _observer), runScope(*_polygon, observer);
  if (operation == 3) return KeepOutline();
  const ZEOPolyArrangement2D arrangement(_options);
  if (const HRESULT result = arrangement.Run(*_polygon); result < 0) return result;
  arrangement.BuildFaces(*_polygon);  // any graph is valid here, as winding numbers aren't needed
  return S_OK;
}

namespace {

class OrientationRule : public ZEOPolyPolygonWNBuilder2D::WindingRule {
 public:
  explicit OrientationRule(int orientation) : _orientation(orientation) {}
  // For orientation -1, a winding number of -2 gives 2 and is kept, while 0 and 1 are not.
  unsigned char Keep(ZEOPolyFace2D*, int windingNumber) override { return windingNumber * _orientation > 0; }

 private:
  int _orientation;
};

// Reverses a loop, which must not pass any bar in both directions.
void TurnRound(ZEOPolyLoop2D& loop) {
  ZEOPolyHalfBar2D* half = loop.first;
  ZEOPolyHalfBar2D* previous = nullptr;
  do {
    half->loop = nullptr;
    half->GetTwin()->loop = &loop;
    half->GetTwin()->next = previous;
    previous = half->GetTwin();
    half = std::exchange(half->next, nullptr);
  } while (half != loop.first);
  // The first twin was linked to null, as its successor is only known now. Bars a, b, c become the
  // twins of c, b, a, and the twin of a leads back to that of c.
  loop.first->GetTwin()->next = previous;
  loop.first = loop.first->GetTwin();
}

}  // namespace

HRESULT ZEOPolyBooleanOper2D::KeepOutline() {
  OrientationRule rule(_orientation);
  if (const HRESULT result = ZEOPolyPolygonWNBuilder2D(_options, _polygon).Run(rule); result < 0) return result;
  for (ZEOPolyFace2D& face : _polygon->GetFaces()) {
    if (face.isHole) _polygon->DropFace(face);
  }
  if (_orientation < 0) {
    for (ZEOPolyLoop2D& loop : _polygon->GetLoops()) TurnRound(loop);
  }
  _polygon->SetOrientationMark(_orientation < 0 ? 2 : 1);
  return S_OK;
}
