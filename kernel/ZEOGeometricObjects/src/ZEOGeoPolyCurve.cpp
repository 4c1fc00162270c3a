/*
 * Evaluates curves made of straight bars between points, with the length from the start as
 * parameter. A position is the number of a point plus the length beyond it, and `Normalize` gives
 * it a single form on which the evaluations rely. The derived curves add what they lie on:
 * vertices of a surface mesh, places in its triangles, a planar surface, or a second curve coupled
 * by pairs of parameters. `Owns` guards the evaluations, and it also accepts parameters of curves
 * that share the same polyline. `Empty` gives up the used objects, after which these evaluations
 * fail.
 */
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMeshCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"

namespace {

// Relative rounding error of lengths, which are sums over the whole curve. A position this close to the end of a bar is
// that end.
constexpr double lengthRounding = 1e-14;

}  // namespace

ZEOGeoPolyCurve::ZEOGeoPolyCurve(ZEOGeoFactory& factory, ZEOIPolyCurve& polyCurve, ZEOCurve* reference, ZEOKVXKind kind)
    : ZEOGeometry(factory, kind), _polyCurve(ZEORef<ZEOIPolyCurve>::Share(&polyCurve)), _reference(reference) {}

ZEOGeoPolyCurve::~ZEOGeoPolyCurve() = default;

// Without its polyline the curve has no points. `Owns` then refuses every parameter, so the
// evaluations return E_FAIL before they reach the null pointer.
void ZEOGeoPolyCurve::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOGeometry::Empty(used);
  _polyCurve.Reset();
  _reference.GiveUp(used);
  _endTangents.reset();
}

ZEOGeometry* ZEOGeoPolyCurve::GetBaseGeometry() const { return _reference.Get(); }

int ZEOGeoPolyCurve::GetNbPoints() const { return _polyCurve ? _polyCurve->GetNbVertices() : 0; }

// Either list may be null if it isn't wanted. Points are numbered from 1, like the entries of the
// lists, so entry 3 belongs to point 3.
int ZEOGeoPolyCurve::GetPoints(ZEOListValZEOMathPoint* points, ZEOListValZEOCrvParam* params) const {
  const int count = GetNbPoints();
  if (points) points->SetSize(count);
  if (params) params->SetSize(count);
  for (int rank = 1; rank <= count; ++rank) {
    if (points) _polyCurve->GetVertexPosition(rank, (*points)[rank]);
    if (params) (*params)[rank].Set(this, rank, 0);
  }
  return count;
}

HRESULT ZEOGeoPolyCurve::GetPointParam(int rank, ZEOCrvParam& param) const {
  if (rank < 1 || rank > GetNbPoints()) return E_FAIL;
  param.Set(this, rank, 0);
  return S_OK;
}

// A curve with one point gives the same parameter twice; one without points fails.
HRESULT ZEOGeoPolyCurve::GetEndParams(ZEOCrvParam& start, ZEOCrvParam& end) const {
  if (GetNbPoints() == 0) return E_FAIL;
  start.Set(this, 1, 0);
  end.Set(this, GetNbPoints(), 0);
  return S_OK;
}

double ZEOGeoPolyCurve::GetLength() const { return _polyCurve ? LengthAt(GetNbPoints()) : 0; }

// Returns 0 and leaves both vectors unchanged if no tangents were set.
unsigned char ZEOGeoPolyCurve::GetEndTangents(ZEOMathVector& start, ZEOMathVector& end) const {
  if (!_endTangents) return 0;
  start = (*_endTangents)[0];
  end = (*_endTangents)[1];
  return 1;
}

void ZEOGeoPolyCurve::SetEndTangents(const ZEOMathVector& start, const ZEOMathVector& end) {
  _endTangents = std::make_unique<std::array<ZEOMathVector, 2>>(std::array{start, end});
}

double ZEOGeoPolyCurve::LengthAt(int rank) const { return _polyCurve->GetVertexLength(rank); }

ZEOMathPoint ZEOGeoPolyCurve::PointOf(int rank) const {
  ZEOMathPoint point;
  _polyCurve->GetVertexPosition(rank, point);
  return point;
}

// Brings a position into the curve and returns its length from the start. Afterwards the local
// value is either 0, which means exactly at a point, or lies strictly inside a bar that has a next
// point. A curve without points leaves everything as it is.
double ZEOGeoPolyCurve::Normalize(int& arcNumber, double& localParam) const {
  const int count = GetNbPoints();
  if (count == 0) return localParam;
  arcNumber = std::clamp(arcNumber, 1, count);
  const double start = LengthAt(arcNumber);
  // The last point has no bar after it, so any local value there becomes 0. The negated comparison
  // also turns NaN into 0.
  if (arcNumber == count || !(localParam > 0)) {
    localParam = 0;
    return start;
  }
  const double end = LengthAt(arcNumber + 1);
  // An excess isn't carried into later bars. With points at lengths 0, 2 and 5, bar 1 with local
  // value 2 or 7 becomes point 2 and returns 2. A bar of length zero always moves on to its end,
  // so later divisions by a bar length don't meet zero.
  if (localParam < end - start - lengthRounding * end) return start + localParam;
  ++arcNumber;
  localParam = 0;
  return end;
}

ZEOCrvParam ZEOGeoPolyCurve::ParamAtLength(double length) const {
  // Find the last point that isn't beyond the length.
  int low = 1, high = GetNbPoints();
  while (low < high) {
    // Rounded up, as `low = middle` would otherwise repeat forever once `high` is `low + 1`. For
    // points at lengths 0, 2 and 5 and a length of 3, the middles are 2 and 3, and the result is
    // point 2 with local value 1.
    const int middle = low + (high - low + 1) / 2;
    if (LengthAt(middle) <= length) {
      low = middle;
    } else {
      high = middle - 1;
    }
  }
  // Without points `high` starts at 0, and no length may be read.
  return ZEOCrvParam(this, low, high > 0 ? length - LengthAt(low) : 0);
}

// Curves made from the same polyline have the same points and lengths, so their parameters are
// interchangeable. This lets a curve on a plane or a coupling curve evaluate parameters of its
// reference curve.
bool ZEOGeoPolyCurve::Owns(const ZEOCrvParam& param) const {
  if (param.GetArcNumber() < 1 || param.GetArcNumber() > GetNbPoints()) return false;
  const auto* curve = ZEOKVXCast<ZEOGeoPolyCurve>(param.GetCurve());
  return curve && (curve == this || curve->_polyCurve.Get() == _polyCurve.Get());
}

HRESULT ZEOGeoPolyCurve::EvalPoint(const ZEOCrvParam& param, ZEOMathPoint& point) const {
  if (!Owns(param)) return E_FAIL;
  const int bar = param.GetArcNumber();
  point = PointOf(bar);
  // A positive local value implies a next point, so `bar + 1` is valid only in this branch. On a
  // bar from length 2 to 5, a local value of 1 gives the ratio 1/3.
  if (param.GetLocalParam() > 0) {
    const double ratio = param.GetLocalParam() / (LengthAt(bar + 1) - LengthAt(bar));
    point = point + ratio * (PointOf(bar + 1) - point);
  }
  return S_OK;
}

// The parameter is a length, so the derivative has length 1 and equals the tangent.
HRESULT ZEOGeoPolyCurve::EvalFirstDerivative(const ZEOCrvParam& param, ZEOMathVector& derivative) const {
  ZEOMathDirection tangent;
  const HRESULT result = EvalTangent(param, tangent);
  if (result == S_OK) derivative = tangent;
  return result;
}

// Tangents set for the ends take precedence over the directions of the bars. `computed` becomes 0
// for a tangent that was set and 1 for one found from the points.
HRESULT ZEOGeoPolyCurve::EvalTangent(const ZEOCrvParam& param, ZEOMathDirection& tangent, int* computed) const {
  int count = 0;
  ZEOMathDirection tangents[2];
  if (EvalTangents(param, count, tangents) < 0) return E_FAIL;

  const bool isStart = param.GetParam() == 0 && count == 1;
  const bool isEnd = param.GetArcNumber() == GetNbPoints();
  const bool isGiven = _endTangents && (isStart || isEnd);
  if (isGiven) {
    tangent = ZEOMathDirection((*_endTangents)[isStart ? 0 : 1]);
  } else {
    const ZEOMathVector sum = tangents[0] + tangents[count - 1];
    // At a corner the sum points halfway between both bars; with a single tangent it is just twice
    // that one. If the curve turns straight back, the sum vanishes and the direction before the
    // point is used.
    tangent = sum.SquareNorm() > 0 ? ZEOMathDirection(sum) : tangents[0];
  }
  if (computed) *computed = isGiven ? 0 : 1;
  return S_OK;
}

// Gives one direction inside a bar or at an end, and two at an inner corner: first the one before,
// then the one after. On success there is at least one, and the caller's array needs room for two.
HRESULT ZEOGeoPolyCurve::EvalTangents(const ZEOCrvParam& param, int& count, ZEOMathDirection tangents[2]) const {
  if (!Owns(param)) return E_FAIL;
  const int rank = param.GetArcNumber();
  const bool isInBar = param.GetLocalParam() > 0;
  // Lengths decide, not point numbers, so repeated points at an end count as that end. With
  // lengths 0, 0 and 3, point 2 has no direction before it.
  const bool hasBefore = !isInBar && LengthAt(rank) > 0;
  const bool hasAfter = isInBar || LengthAt(rank) < GetLength();
  count = 0;
  if (hasBefore) tangents[count++] = DirectionFrom(rank, -1);
  // If all points coincide, neither side has a length. One entry is still written, as
  // `EvalTangent` reads the entry at `count - 1`.
  if (hasAfter || count == 0) tangents[count++] = DirectionFrom(rank, 1);
  return S_OK;
}

// Repeated points are skipped, as there is no direction between them.
ZEOMathDirection ZEOGeoPolyCurve::DirectionFrom(int rank, int step) const {
  const ZEOMathPoint point = PointOf(rank);
  int other = rank + step;
  while (other > 1 && other < GetNbPoints() && PointOf(other) == point) other += step;
  // Happens, for example, on a curve with a single point, where there is no neighbour to point to.
  if (other < 1 || other > GetNbPoints()) return ZEOMathDirection();
  // The factor turns a backward step round, so both directions point along the curve. From point 3
  // with step -1 this is point 3 minus point 2.
  return ZEOMathDirection(step * (PointOf(other) - point));
}

// Finds the matching position on another polyline. With equal numbers of points, points go to
// points and bars to bars; otherwise the share of the total length decides. Either way the result
// is mirrored if the curves run in opposite directions.
HRESULT ZEOGeoPolyCurve::ConvertParam(const ZEOCrvParam& param, const ZEOGeometry& other,
                                      ZEOCrvParam& converted) const {
  const auto* target = ZEOKVXCast<ZEOGeoPolyCurve>(&other);
  if (!target || target->GetNbPoints() == 0 || !Owns(param)) return E_FAIL;

  const int count = GetNbPoints();
  const bool sameWay = RunsLike(*target);
  if (target->GetNbPoints() != count) {
    // A curve without length counts as being at its start, which avoids a division by zero. At a
    // ratio of 0.2, a target of length 50 gives 10, or 40 if it runs the other way.
    const double ratio = GetLength() > 0 ? param.GetParam() / GetLength() : 0;
    converted = target->ParamAtLength((sameWay ? ratio : 1 - ratio) * target->GetLength());
    return S_OK;
  }
  const int bar = param.GetArcNumber();
  if (param.GetLocalParam() == 0) {
    converted.Set(target, sameWay ? bar : count + 1 - bar, 0);
    return S_OK;
  }
  const double ratio = param.GetLocalParam() / (LengthAt(bar + 1) - LengthAt(bar));
  // With 5 points in opposite directions, point 2 matches point 4, and bar 2 matches bar 3. A
  // ratio of 0.25 in the bar then becomes 0.75.
  const int targetBar = sameWay ? bar : count - bar;
  const double targetLength = target->LengthAt(targetBar + 1) - target->LengthAt(targetBar);
  converted.Set(target, targetBar, (sameWay ? ratio : 1 - ratio) * targetLength);
  return S_OK;
}

// The ends decide, unless the curve is closed or nearly closed; then inner positions do.
bool ZEOGeoPolyCurve::RunsLike(const ZEOGeoPolyCurve& other) const {
  const int count = GetNbPoints(), otherCount = other.GetNbPoints();
  if (_polyCurve.Get() == other._polyCurve.Get() || count == 0 || otherCount == 0) return true;
  const ZEOMathPoint start = PointOf(1), end = PointOf(count);
  const ZEOMathPoint otherStart = other.PointOf(1), otherEnd = other.PointOf(otherCount);
  const double sameWay = start.SquareDistanceTo(otherStart) + end.SquareDistanceTo(otherEnd);
  const double oppositeWay = start.SquareDistanceTo(otherEnd) + end.SquareDistanceTo(otherStart);
  // The ends decide only if one squared sum is more than four times the other. Sums of 1 and 9 are
  // clear, whereas 1 and 3 are left to the inner positions. On a closed curve both sums are equal.
  if (4 * sameWay < oppositeWay || 4 * oppositeWay < sameWay) return sameWay < oppositeWay;

  const auto pointAt = [](const ZEOGeoPolyCurve& curve, double ratio) {
    ZEOMathPoint point;
    curve.EvalPoint(curve.ParamAtLength(ratio * curve.GetLength()), point);
    return point;
  };
  // Quarters are compared because the middle of a curve is the same place in both directions. If
  // they don't decide either, the curves count as running the same way.
  const ZEOMathPoint before = pointAt(*this, 0.25), after = pointAt(*this, 0.75);
  const ZEOMathPoint otherBefore = pointAt(other, 0.25), otherAfter = pointAt(other, 0.75);
  return before.SquareDistanceTo(otherBefore) + after.SquareDistanceTo(otherAfter) <=
         before.SquareDistanceTo(otherAfter) + after.SquareDistanceTo(otherBefore);
}

ZEOGeoPolyCurveOnSurface::ZEOGeoPolyCurveOnSurface(ZEOGeoFactory& factory, ZEOIPolySurfaceVertexLine& line,
                                                   ZEOGeoPolySurface& surface, const ZEOMathDirection* startNormal,
                                                   const ZEOMathDirection* endNormal)
    : ZEOGeoPolyCurve(factory, line, nullptr, ZEOKVXKind::GeoPolyCurveOnSurface), _surface(&surface) {
  // The normals are copied, so the caller's objects needn't outlive this call. An end without one
  // uses the normal of the surface.
  if (startNormal) _endNormal[0] = std::make_unique<ZEOMathDirection>(*startNormal);
  if (endNormal) _endNormal[1] = std::make_unique<ZEOMathDirection>(*endNormal);
}

void ZEOGeoPolyCurveOnSurface::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOGeoPolyCurve::Empty(used);
  _surface.GiveUp(used);
}

ZEOIPolySurfaceVertexLine* ZEOGeoPolyCurveOnSurface::GetVertexLine() const {
  // The cast relies on the constructor, which accepts only a vertex line as the polyline.
  return static_cast<ZEOIPolySurfaceVertexLine*>(GetPolyCurve());
}

// 1 stands for the start, and any other value for the end. Null means that no normal was given
// there.
const ZEOMathDirection* ZEOGeoPolyCurveOnSurface::GetEndNormal(short end) const {
  return _endNormal[end == 1 ? 0 : 1].get();
}

// Points of the curve are vertices of the mesh, so a position is either a vertex or lies on the
// bar between two of them. No search in the mesh is needed.
HRESULT ZEOGeoPolyCurveOnSurface::GetSurfaceParam(const ZEOCrvParam& param, ZEOPolySurfParam& onSurface) const {
  if (!Owns(param)) return E_FAIL;
  const int rank = param.GetArcNumber();
  const ZEOIPolySurfaceVertexLine& line = *GetVertexLine();
  ZEOPolyMeshPointDef place;
  if (param.GetLocalParam() > 0) {
    ZEOMathPoint start, next;
    line.GetVertexPosition(rank, start);
    line.GetVertexPosition(rank + 1, next);
    const double ratio = param.GetLocalParam() / start.DistanceTo(next);
    // The weight grows towards the nearer vertex: a quarter of the way along, the start has 0.75
    // and the next vertex 0.25.
    place.SetBar(line.GetVertexId(rank), line.GetVertexId(rank + 1), 1 - ratio, ratio);
  } else {
    place.SetVertex(line.GetVertexId(rank));
  }
  onSurface = ZEOPolySurfParam(place, _surface.Get());
  return S_OK;
}

HRESULT ZEOGeoPolyCurveOnSurface::EvalNormal(const ZEOCrvParam& param, ZEOMathDirection& normal) const {
  ZEOPolySurfParam onSurface;
  if (GetSurfaceParam(param, onSurface) < 0) return E_FAIL;
  // The last point is tested first, so it counts as the end even on a curve of length zero.
  const short end = param.GetArcNumber() == GetNbPoints() ? -1 : param.GetParam() == 0 ? 1 : 0;
  if (end == 0 || !GetEndNormal(end)) return _surface->EvalNormal(onSurface, normal);
  normal = *GetEndNormal(end);
  return S_OK;
}

ZEOGeoPolyMeshCurve::ZEOGeoPolyMeshCurve(ZEOGeoFactory& factory, ZEOIPolyMeshCurve& curve, ZEOGeoPolySurface& surface)
    : ZEOGeoPolyCurve(factory, curve, nullptr, ZEOKVXKind::GeoPolyMeshCurve), _surface(&surface) {}

void ZEOGeoPolyMeshCurve::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOGeoPolyCurve::Empty(used);
  _surface.GiveUp(used);
}

ZEOIPolyMeshCurve* ZEOGeoPolyMeshCurve::GetMeshCurve() const { return static_cast<ZEOIPolyMeshCurve*>(GetPolyCurve()); }

namespace {

// Returns the position at this ratio from `start` to `end`, or an empty one if together they refer to more than three
// vertices.
ZEOPolyMeshPointDef Interpolate(const ZEOPolyMeshPointDef& start, const ZEOPolyMeshPointDef& end, double ratio) {
  int vertices[3] = {0, 0, 0}, count = 0;
  double weights[3] = {0, 0, 0};
  for (const auto& [place, share] : {std::pair(start, 1 - ratio), std::pair(end, ratio)}) {
    for (int k = 0; k < place.GetType(); ++k) {
      // Vertices that both places share get one entry with the sum of their weights. If the start
      // is halfway between vertices 4 and 7 and the end is vertex 7, a ratio of 0.5 gives 0.25 for
      // vertex 4 and 0.75 for vertex 7.
      const auto corner = std::find(vertices, vertices + count, place.GetVertexId(k)) - vertices;
      // All three entries are taken and none matches, so the two places don't fit in one triangle.
      if (corner == 3) return {};
      if (corner == count) vertices[count++] = place.GetVertexId(k);
      weights[corner] += share * place.GetWeight(k);
    }
  }
  return ZEOPolyMeshPointDef::InTriangle(0, vertices, weights);
}

}  // namespace

// The points of this curve can lie anywhere in the triangles. Inside a bar the place is
// interpolated between the mesh places of its two ends, which works only if these share a
// triangle.
HRESULT ZEOGeoPolyMeshCurve::EvalNormal(const ZEOCrvParam& param, ZEOMathDirection& normal) const {
  const int bar = param.GetArcNumber();
  ZEOPolyMeshPointDef start, end;
  if (!Owns(param) || GetMeshCurve()->GetMeshPoint(bar, start) < 0) return E_FAIL;
  if (param.GetLocalParam() == 0) return _surface->EvalNormal(ZEOPolySurfParam(start, _surface.Get()), normal);

  GetMeshCurve()->GetMeshPoint(bar + 1, end);
  const double before = ZEOCrvParam(this, bar, 0).GetParam(), after = ZEOCrvParam(this, bar + 1, 0).GetParam();
  // A parameter that has reached the end of the bar gets 1 directly, so the division happens only
  // for a bar of positive length.
  const double ratio = param.GetParam() < after ? (param.GetParam() - before) / (after - before) : 1;
  ZEOPolySurfParam place(Interpolate(start, end, ratio), _surface.Get());
  if (_surface->EvalNormal(place, normal) == S_OK) return S_OK;

  // Search the whole mesh only if the bar leaves its triangle.
  ZEOMathPoint point;
  if (EvalPoint(param, point) < 0 || _surface->ProjectPoint(point, place) < 0) return E_FAIL;
  return _surface->EvalNormal(place, normal);
}

// Shares the polyline of the reference curve, so parameters of either curve are valid on both. The
// reference must not be removed yet, as its polyline is dereferenced here.
ZEOGeoPolyCurveOnPlane::ZEOGeoPolyCurveOnPlane(ZEOGeoFactory& factory, ZEOGeoPolyCurve& reference, ZEOSurface& planar,
                                               const ZEOListValZEOMathPoint2D& uv)
    : ZEOGeoPolyCurve(factory, *reference.GetPolyCurve(), reference.GetReferenceCurve(),
                      ZEOKVXKind::GeoPolyCurveOnPlane),
      _reference3D(&reference),
      _planar(&planar),
      _uv(uv) {
  ZEOMathVector start, end;
  // Copied once: end tangents set on the reference curve later don't reach this one.
  if (reference.GetEndTangents(start, end)) SetEndTangents(start, end);
}

ZEOGeoPolyCurveOnPlane::~ZEOGeoPolyCurveOnPlane() = default;

void ZEOGeoPolyCurveOnPlane::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOGeoPolyCurve::Empty(used);
  _reference3D.GiveUp(used);
  _planar.GiveUp(used);
  _uv = {};
}

// The plane is null if the base geometry of the surface isn't a `ZEOPlane`. After removal both are
// null.
void ZEOGeoPolyCurveOnPlane::GetSupports(ZEOSurface*& planar, ZEOPlane*& plane) const {
  planar = _planar.Get();
  plane = planar ? ZEOKVXCast<ZEOPlane>(planar->GetBaseGeometry()) : nullptr;
}

int ZEOGeoPolyCurveOnPlane::GetPoints2D(ZEOListValZEOMathPoint2D* points) const {
  if (points) *points = _uv;
  return _uv.Size();
}

// Takes its shape from the reference curve and keeps pairs of matching parameters on both curves.
// The lists must be equally long and ascend along the reference curve, since `ConvertParam`
// searches them by bisection. Any orientation other than -1 counts as 1.
ZEOGeoPolyCouplingCurve::ZEOGeoPolyCouplingCurve(ZEOGeoFactory& factory, ZEOGeoPolyCurve& reference,
                                                 ZEOGeoPolyCurve& other, short orientation,
                                                 const ZEOListValZEOCrvParam& onReference,
                                                 const ZEOListValZEOCrvParam& onOther)
    : ZEOGeoPolyCurve(factory, *reference.GetPolyCurve(), reference.GetReferenceCurve(),
                      ZEOKVXKind::GeoPolyCouplingCurve),
      _reference3D(&reference),
      _other(&other),
      _orientation(orientation == -1 ? -1 : 1) {
  ZEOMathVector start, end;
  if (reference.GetEndTangents(start, end)) SetEndTangents(start, end);
  // The parameters are built again to name the curves held here, whichever curve the given ones
  // refer to.
  for (const ZEOCrvParam& param : onReference) {
    _onReference.Append(ZEOCrvParam(&reference, param.GetArcNumber(), param.GetLocalParam()));
  }
  for (const ZEOCrvParam& param : onOther) {
    _onOther.Append(ZEOCrvParam(&other, param.GetArcNumber(), param.GetLocalParam()));
  }
}

void ZEOGeoPolyCouplingCurve::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOGeoPolyCurve::Empty(used);
  _reference3D.GiveUp(used);
  _other.GiveUp(used);
  _onReference = {};
  _onOther = {};
}

// After removal the lists come back empty, together with E_FAIL.
HRESULT ZEOGeoPolyCouplingCurve::GetPairs(ZEOListValZEOCrvParam& onReference, ZEOListValZEOCrvParam& onOther) const {
  onReference = _onReference;
  onOther = _onOther;
  return IsRemoved() ? E_FAIL : S_OK;
}

// Measures only at the pairs, not between them. Without pairs, and so also after removal, the
// result is 0 and neither curve is touched.
double ZEOGeoPolyCouplingCurve::GetMaxGap() const {
  double largest = 0;
  for (int k = 1; k <= _onReference.Size(); ++k) {
    ZEOMathPoint point, otherPoint;
    _reference3D->EvalPoint(_onReference[k], point);
    _other->EvalPoint(_onOther[k], otherPoint);
    largest = std::max(largest, point.DistanceTo(otherPoint));
  }
  return largest;
}

HRESULT ZEOGeoPolyCouplingCurve::ConvertParam(const ZEOCrvParam& param, const ZEOGeometry& other,
                                              ZEOCrvParam& converted) const {
  // The pairs lead only from the reference to the coupled curve; other targets are matched by
  // shape. After removal `_other` is null, so the call also goes this way and fails in `Owns`.
  if (&other != _other.Get()) return ZEOGeoPolyCurve::ConvertParam(param, other, converted);
  if (!Owns(param)) return E_FAIL;
  if (_onReference.Size() == 0) {
    const double ratio = GetLength() > 0 ? param.GetParam() / GetLength() : 0;
    // Without pairs the stored orientation gives the direction, so the shapes aren't compared.
    // With -1, a quarter of the length maps to three quarters.
    converted = _other->ParamAtLength((_orientation == 1 ? ratio : 1 - ratio) * _other->GetLength());
    return S_OK;
  }
  // Interpolate between the last pair that isn't beyond the parameter and the next one. Before the first pair and after
  // the last one, that pair applies.
  const ZEOCrvParam* first = _onReference.begin();
  const ZEOCrvParam* next =
      std::upper_bound(first, _onReference.end(), param.GetParam(),
                       [](double length, const ZEOCrvParam& pair) { return length < pair.GetParam(); });
  // Counts the pairs at or before the parameter. As the lists are numbered from 1, it is also the
  // number of the last such pair, and `next` is pair `position + 1`.
  const int position = static_cast<int>(next - first);
  if (position == 0 || position == _onReference.Size()) {
    converted = _onOther[position == 0 ? 1 : position];
    return S_OK;
  }
  const double start = _onReference[position].GetParam();
  // With pairs at 0, 4 and 10, a parameter of 5.5 gives position 2 and ratio 1.5 / 6 = 0.25,
  // applied between pairs 2 and 3 on the other curve. The next pair lies strictly beyond the
  // parameter, so the divisor is positive.
  const double ratio = (param.GetParam() - start) / (next->GetParam() - start);
  converted.SetParam(ratio, _onOther[position], _onOther[position + 1]);
  return S_OK;
}
