/*
 * Computes the smallest or largest distance between two operands, with the points and cells where
 * it occurs. RunOperator clears the old results, prepares both operands, runs a measure chosen by
 * type and mode on their BVH trees and passes its answer to TakeResult. FinalizeResult may then
 * move the points from the tessellation onto the exact geometry and apply the sign or containment
 * rule. Index 0 or 1 means the same operand in places, sides and results. Point objects belong to
 * this class until a caller fetches them.
 */
#include "ZEOQDPolyDistanceBodyBodyGeoExt.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOPoint.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHDirectionalMinimalDistance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMinimalDistance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyDistanceSide.h"
#include "ZEOQDPolyUtilities/ZEOExactCellId.h"

namespace {

// Gives null for an id that isn't an exact cell id, so a result may have a point but no support
// cell.
ZEOCell* GetCell(const ZEORef<ZEOCellId>& id) {
  const auto* exactId = dynamic_cast<const ZEOExactCellId*>(id.Get());
  return exactId ? exactId->GetCell() : nullptr;
}

}  // namespace

ZEOQDPolyDistanceBodyBodyGeoExt::ZEOQDPolyDistanceBodyBodyGeoExt(ZEOGeoPolyFactory& factory,
                                                                 ZEOSoftwareConfiguration& configuration,
                                                                 ZEOBody* body1, ZEOBody* body2,
                                                                 const ZEOListPtrZEOCell& cells1,
                                                                 const ZEOListPtrZEOCell& cells2)
    : ZEOQDPolyOperGeoExt(factory, configuration),
      _Operand1(factory, configuration),
      _Operand2(factory, configuration) {
  _Operand1.SetOperandBody(body1);
  _Operand2.SetOperandBody(body2);
  _Operand1.SetListOfOperandCells(cells1);
  _Operand2.SetListOfOperandCells(cells2);
}

ZEOQDPolyDistanceBodyBodyGeoExt::~ZEOQDPolyDistanceBodyBodyGeoExt() { ClearResults(); }

// Removes the point objects only while they are still owned; those that GetPoints handed out stay
// with the caller. Ownership starts anew here because the next run creates new points.
void ZEOQDPolyDistanceBodyBodyGeoExt::ClearResults() {
  for (Result& result : _Results) {
    if (_OwnsResultPoints) _PolyFactory.Remove(result.geoPoint, 0);
    result = Result();
  }
  _OwnsResultPoints = true;
  _Distance = -1;
}

// ---------------------------------------------------------------------------------------------------------------------
// Results

void ZEOQDPolyDistanceBodyBodyGeoExt::GetPoints(ZEOMathPoint& point1, ZEOMathPoint& point2) const {
  if (_Results[0].geoPoint) point1 = _Results[0].point;
  if (_Results[1].geoPoint) point2 = _Results[1].point;
}

void ZEOQDPolyDistanceBodyBodyGeoExt::GetPoints(ZEOPoint*& point1, ZEOPoint*& point2) {
  point1 = _Results[0].geoPoint;
  point2 = _Results[1].geoPoint;
  _OwnsResultPoints = false;
}

void ZEOQDPolyDistanceBodyBodyGeoExt::GetSupportCells(ZEOCell*& cell1, ZEOCell*& cell2) const {
  cell1 = _Results[0].cell;
  cell2 = _Results[1].cell;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyDistanceBodyBodyGeoExt::RunOperator() {
  ClearResults();
  // Only the general smallest distance allows far parts to be dropped early. For a maximum the far
  // parts matter, and along a direction the nearest parts may not face each other.
  const bool isLeast = options._DistanceType == ZEODistanceMinimum && options._DistanceMode == ZEODistanceGeneral;
  ZEOMathBox places[2];
  if (isLeast) FindPlacesOfLeastDistance(places);
  if (_Operand1.PrepareOperand(places[0]) < 0 || _Operand2.PrepareOperand(places[1]) < 0) return 1;
  const std::unique_ptr<ZEOPolyBVHMeasureBetween> measure = CreateMeasure();
  if (!measure) {
    ZEOError::Throw(new ZEOTopOpIntError(14, "TopOpIntNotImplemented", "ZEOTopologicalOperators"), __FILE__, __LINE__);
  }
  measure->SetSoftwareConfiguration(_Configuration.Get());
  if (isLeast) {
    _Operand1.KeepNearestTo(_Operand2);
    _Operand2.KeepNearestTo(_Operand1);
  }
  if (measure->SetOperands(_Operand1.GetBVHTree(), _Operand2.GetBVHTree()) < 0 || measure->Run() < 0) return 1;
  return TakeResult(*measure) == S_OK ? 0 : 1;
}

// Finds where the points of the smallest distance may lie. Both bodies come near to the middle between their boxes, or
// of the common part of the boxes. This gives an upper limit for the distance, and everything that is farther from the
// other body can be ignored.
void ZEOQDPolyDistanceBodyBodyGeoExt::FindPlacesOfLeastDistance(ZEOMathBox (&places)[2]) {
  const ZEOMathBox &one = _Operand1.GetBox(), &other = _Operand2.GetBox();
  if (one.IsEmpty() || other.IsEmpty()) return;
  ZEOMathPoint middle;
  // On each axis, ranges 0 to 10 and 14 to 20 give (14 + 10) / 2 = 12, in the gap; ranges 0 to 10
  // and 6 to 20 give (6 + 10) / 2 = 8, in the common part.
  for (const int axis : {0, 1, 2}) {
    middle.SetCoord(axis, 0.5 * (std::max(one.GetLow().GetCoord(axis), other.GetLow().GetCoord(axis)) +
                                 std::min(one.GetHigh().GetCoord(axis), other.GetHigh().GetCoord(axis))));
  }
  // A way from one body through the middle to the other can't be shorter than the smallest
  // distance. Reaches of 3 and 4 therefore limit it to 7. The added resolution leaves room for
  // points right at the limit.
  const double most =
      _Operand1.GetReach(middle) + _Operand2.GetReach(middle) + 2 * _PolyFactory.GetTolerance().GetResolution();
  // The boxes are crossed: operand 1 is searched near the box of operand 2, and the other way
  // round.
  places[0] = other;
  places[1] = one;
  for (ZEOMathBox& place : places) place.Inflate(most);
}

// RunOperator and CheckInputExt both rely on this choice, so a combination added here is accepted
// by both. Deviation has no measure, nor has a minimum in perpendicular mode.
std::unique_ptr<ZEOPolyBVHMeasureBetween> ZEOQDPolyDistanceBodyBodyGeoExt::CreateMeasure() const {
  const ZEOTolerance& tolerance = _PolyFactory.GetTolerance();
  if (options._DistanceType == ZEODistanceMinimum && options._DistanceMode == ZEODistanceGeneral) {
    return std::make_unique<ZEOPolyBVHMinimalDistance>(tolerance);
  }
  if (options._DistanceType == ZEODistanceMinimum && options._DistanceMode == ZEODistanceDirectional) {
    auto measure = std::make_unique<ZEOPolyBVHDirectionalMinimalDistance>(tolerance);
    measure->SetDirection(options._RefDirection);
    return measure;
  }
  if (options._DistanceType == ZEODistanceMaximum && options._DistanceMode == ZEODistanceGeneral) {
    return std::make_unique<ZEOPolyBVHMaximalDistance>(tolerance);
  }
  if (options._DistanceType == ZEODistanceMaximum && options._DistanceMode == ZEODistancePerpendicular) {
    return std::make_unique<ZEOPolyBVHMaximalDistance1To2>(tolerance);
  }
  return nullptr;
}

HRESULT ZEOQDPolyDistanceBodyBodyGeoExt::TakeResult(const ZEOPolyBVHMeasureBetween& measure) {
  double squareDistance = 0;
  int kind;
  // If no line along the direction meets both bodies, there is no distance; that isn't a distance of 0.
  if (measure.GetResult(squareDistance, _Results[0].point, _Results[1].point, kind) != S_OK) return E_FAIL;
  ZEORef<ZEOCellId> ids[2];
  measure.GetResultSupportCells(ids[0].Out(), ids[1].Out());
  for (int i = 0; i < 2; ++i) _Results[i].cell = GetCell(ids[i]);

  const HRESULT result = FinalizeResult(measure, squareDistance);
  // FinalizeResult leaves the object null where the tessellation point is kept, so such points get
  // a Cartesian point here.
  for (Result& one : _Results) {
    if (!one.geoPoint) one.geoPoint = _PolyFactory.CreateCartesianPoint(one.point);
  }
  return result;
}

HRESULT ZEOQDPolyDistanceBodyBodyGeoExt::FinalizeResult(const ZEOPolyBVHMeasureBetween& measure,
                                                        double squareDistance) {
  const ZEOTolerance& tolerance = _PolyFactory.GetTolerance();
  // Values below the resolution become exactly 0, which the later comparison with 0 relies on.
  // With a squared resolution of 1e-6, a square of 1e-8 gives 0 and one of 0.04 gives 0.2.
  const auto getDistance = [&](double square) {
    return square < tolerance.SquareResolutionForLengthTest() ? 0 : std::sqrt(square);
  };
  _Distance = getDistance(squareDistance);
  bool isAccurate = options._AccuracyMode;
  if (!isAccurate && !options._ActivateVolumeContainmentCheck) return S_OK;

  const auto makeSide = [&](int i) {
    return ZEOQDPolyDistanceSide(GetOperand(i), _ToolKit, _PolyFactory, *_Configuration, _Results[i].cell,
                                 _Results[i].point);
  };
  ZEOQDPolyDistanceSide sides[2] = {makeSide(0), makeSide(1)};
  ZEORef<ZEOIPolyPoint> polyPoints[2];
  measure.GetResultPolyPoints(polyPoints[0].Out(), polyPoints[1].Out());
  HRESULT result = S_OK;
  // Containment is prepared before a side is moved. A failure on the first side leaves the second
  // one unmoved.
  for (int i = 0; i < 2 && result >= 0; ++i) {
    if (options._ActivateVolumeContainmentCheck) sides[i].PrepareContainmentCheck();
    result = sides[i].MoveOntoGeometry(polyPoints[i].Get());
  }

  if (isAccurate) {
    // If the bodies touch on the tessellation, they count as touching, even if the exact geometries don't. The points
    // then stay on the tessellation.
    const double moved = getDistance(sides[0].point.SquareDistanceTo(sides[1].point));
    if (_Distance == 0 && moved > 0) isAccurate = false;
    if (_Distance > 0) _Distance = moved;
  }
  // Touching bodies have no sign, so distances below the resolution are left alone. GetSign can
  // move both sides, so it must run before TakePoint copies them.
  if (options._ActivateVolumeContainmentCheck && result >= 0 && _Distance >= tolerance.ResolutionForLengthTest()) {
    _Distance *= GetSign(sides);
  }
  // Runs even after a failure, since the point object of each side must either pass to the results
  // or be removed from the factory.
  for (int i = 0; i < 2; ++i) TakePoint(sides[i], isAccurate, _Results[i]);
  // Success codes other than S_OK become S_OK, as RunOperator takes anything else for a failure.
  return result < 0 ? result : S_OK;
}

// Accurate results use the point on the exact geometry. Others only use points that aren't on a curve or surface.
void ZEOQDPolyDistanceBodyBodyGeoExt::TakePoint(const ZEOQDPolyDistanceSide& side, bool isAccurate, Result& result) {
  const bool isFree = side.geoPoint && side.geoPoint->GetKind() == ZEOKVXKind::Point;
  result.cell = side.cell;
  if (isAccurate || isFree) {
    result.point = side.point;
    result.geoPoint = side.geoPoint;
  } else {
    _PolyFactory.Remove(side.geoPoint, 0);
  }
}

// Returns the sign of the distance, or 0 if a part of one body lies inside the other one. In that case, both points are
// moved there.
double ZEOQDPolyDistanceBodyBodyGeoExt::GetSign(ZEOQDPolyDistanceSide (&sides)[2]) const {
  const bool isMaximum = options._DistanceType == ZEODistanceMaximum;
  struct Place {
    ZEOCell* cell = nullptr;
    ZEOMathPoint point;
  } inside[2];
  // inside[i] is a place of the other body that lies in body i. Testing the nearest points isn't
  // enough for a minimum: if the other body has one lump 1 outside and another deep inside, the
  // nearest points belong to the outer lump. FindPartInside covers that case.
  for (int i = 0; i < 2; ++i) {
    const ZEOQDPolyDistanceSide& other = sides[1 - i];
    if (sides[i].IsContaining(other.point, i)) {
      inside[i] = {other.cell, other.point};
    } else if (!isMaximum) {
      inside[i].cell = sides[i].FindPartInside(other);
      if (inside[i].cell) inside[i].cell->GetInnerPoint(inside[i].point);
    }
  }
  double sign = 1;
  for (int i = 0; i < 2; ++i) {
    if (!inside[i].cell) continue;
    if (options._ActivateSignedDistance) {
      sign = -1;
    } else if (!isMaximum) {
      sides[i].MoveTo(sides[i].FindVolumeAt(inside[i].point), inside[i].point);
      // Skipped if the other side is already at that point, so that it keeps its cell.
      if (!(sides[1 - i].point == inside[i].point)) sides[1 - i].MoveTo(inside[i].cell, inside[i].point);
      sign = 0;
    }
  }
  return sign;
}
