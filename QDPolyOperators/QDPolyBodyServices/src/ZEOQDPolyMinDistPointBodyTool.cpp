/*
 * Projects points onto a body and gives the nearest cell, the distance and the parameter on an
 * edge or face. One distance operator is created at the first projection and reused with a new
 * point each time. The parameter methods read the result it holds, so they must follow a
 * successful RunProjection for the same point.
 */
#include "QDPolyBodyServices/ZEOQDPolyMinDistPointBodyTool.h"

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

namespace {

// Removes the point, and gets its parameter if it lies on the geometry of that cell.
template <class PointOnCell, class Support, class Param>
HRESULT TakeParam(ZEOPoint* created, Support* (PointOnCell::*getSupport)() const, const ZEOCell& cell, Param& param) {
  ZEOQDPolyWorkingObjects working;
  const auto* point = ZEOKVXCast<PointOnCell>(working.Add(created));
  // The supports are compared by address: a point on another geometry of equal shape is refused,
  // as its parameter could differ.
  if (!point || (point->*getSupport)() != cell.GetGeometry()) return E_FAIL;
  param = point->GetParam();
  return S_OK;
}

}  // namespace

ZEOQDPolyMinDistPointBodyTool::ZEOQDPolyMinDistPointBodyTool(ZEOBody& body, ZEOSoftwareConfiguration& configuration)
    : _Body(body), _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(&configuration)) {}

ZEOQDPolyMinDistPointBodyTool::~ZEOQDPolyMinDistPointBodyTool() = default;

void ZEOQDPolyMinDistPointBodyTool::SetMaxDistance(double distance) {
  // Set the limit before the first projection, because it is handed over when the operator is
  // created.
  _MaxDistance = distance;
  _HasMaxDistance = true;
}

void ZEOQDPolyMinDistPointBodyTool::UpdatePrivateDistanceTopOper(const ZEOMathPoint& point) {
  if (!_DistanceOper) {
    ZEOTopData topData(_SoftwareConfig.Get());
    _DistanceOper.Reset(ZEOPQDCreateDistancePointBody(&_Body, &topData));
    // The member stays null, so RunProjection fails and the next call tries the creation again.
    if (!_DistanceOper) return;
    if (_HasMaxDistance) _DistanceOper->SetMaxDistance(_MaxDistance);
  }
  _DistanceOper->SetPoint(point);
}

HRESULT ZEOQDPolyMinDistPointBodyTool::RunProjection(const ZEOMathPoint& point, ZEOCell*& cell, double* distance) {
  cell = nullptr;
  // A distance of 0 is also what a failed run leaves, so callers must look at the result first.
  if (distance) *distance = 0;
  UpdatePrivateDistanceTopOper(point);
  if (!_DistanceOper || _DistanceOper->Run() != S_OK) return E_FAIL;
  if (distance) *distance = _DistanceOper->GetDistance();
  cell = _DistanceOper->GetNearestCell();
  return cell ? S_OK : E_FAIL;
}

ZEOPoint* ZEOQDPolyMinDistPointBodyTool::CreatePointOnTargetCell() {
  // Each call creates another point, which the caller has to dispose of.
  return _DistanceOper ? _DistanceOper->CreateNearestPoint() : nullptr;
}

HRESULT ZEOQDPolyMinDistPointBodyTool::GetParamOnEdge(const ZEOEdge& edge, ZEOCrvParam& param) {
  return TakeParam(CreatePointOnTargetCell(), &ZEOPointOnCurve::GetCurve, edge, param);
}

HRESULT ZEOQDPolyMinDistPointBodyTool::GetSurParamOnFace(const ZEOFace& face, ZEOSurParam& param) {
  return TakeParam(CreatePointOnTargetCell(), &ZEOPointOnSurface::GetSurface, face, param);
}

HRESULT ZEOQDPolyMinDistPointBodyTool::GetPolySurfParamOnFace(const ZEOFace& face, ZEOPolySurfParam& param) {
  return TakeParam(CreatePointOnTargetCell(), &ZEOGeoPolyPointOnSurface::GetSurface, face, param);
}
