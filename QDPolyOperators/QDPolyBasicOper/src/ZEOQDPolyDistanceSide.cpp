/*
 * Projects one result point of a distance onto the geometry of its cell and then decides whether
 * points lie inside the solid on that side. The order of calls matters. `PrepareContainmentCheck`
 * sets `_Solid`, and `MoveOntoGeometry` collects the inward normals around the moved point only if
 * the solid is known by then. `IsContaining` combines three tests, from the bounding box through
 * the tessellated body to these normals, and falls back from one to another when a test can't
 * decide. `FindPartInside` and `FindVolumeAt` use only the box and the tessellated body, so they
 * don't depend on the normals.
 */
#include "ZEOQDPolyDistanceSide.h"

#include "QDPolyBasicOper/ZEOQDPolyDistanceBBOperand.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathematics/ZEOMathDebug.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyDump.h"

namespace {

constexpr const char* Name = "ZEOQDPolyDistanceBodyBodyGeoExt::FinalizeResult";
// Passed to the evaluations at vertices and at edges alike, because `GetSide` compares all normals
// in the same way and needs them to point into the matter.
constexpr int AsUsedInBody = 2;

// Keeps the known position of the polyhedral point instead of searching for it by coordinates.
// Returns null if the point is missing, lies on another surface or is neither a surface vertex nor
// a mesh point. The caller then locates the point by its coordinates.
ZEOGeoPolyPointOnSurface* CreatePoint(ZEOGeoPolyFactory& factory, ZEOIPolyPoint* polyPoint,
                                      ZEOGeoPolySurface& surface) {
  if (!polyPoint || !polyPoint->IsOn(*surface.GetPolySurface())) return nullptr;
  if (auto* vertex = polyPoint->CastToSurfaceVertex()) return factory.CreatePointOnSurface(*vertex, surface);
  if (auto* place = polyPoint->CastToMeshPoint()) return factory.CreatePointOnSurface(*place, surface);
  return nullptr;
}

// For developers.
void ShowDebugDirection(ZEOGeoFactory& factory, const ZEOMathPoint& start, const ZEOMathDirection& direction) {
  // The line is created in the factory, so without this condition each side test would add objects
  // to it.
  if (!ZEOQDPolyVars::qdpolytracesactive || ZEOMathTQB::_ScenarioValid) return;
  const double length = 1000 * factory.GetTolerance().LargeResolutionForLengthTest();
  ZEOKVXDebug::Show(factory.CreateLine(start, start + length * direction));
}

}  // namespace

// Operand, tool kit, factory and configuration are kept as references, and the tolerance is that
// of the factory. All of them have to outlive this object.
ZEOQDPolyDistanceSide::ZEOQDPolyDistanceSide(ZEOQDPolyDistanceBBOperand& operand, const ZEOQDPolyExpertToolKit& toolKit,
                                             ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                             ZEOCell* cell, const ZEOMathPoint& point)
    : cell(cell),
      point(point),
      _Operand(operand),
      _ToolKit(toolKit),
      _Factory(factory),
      _Configuration(configuration),
      _Tolerance(factory.GetTolerance()) {}

// Has to run before `MoveOntoGeometry`, which gathers normals only for a known solid. For a body
// of lower dimension `_Solid` stays null, and `IsContaining` then answers 0.
void ZEOQDPolyDistanceSide::PrepareContainmentCheck() {
  ZEOBody* body = _Operand.GetOperandBody();
  if (body && body->GetDimension() == 3) _Solid = body;
}

// ---------------------------------------------------------------------------------------------------------------------
// Moving the point onto the geometry

HRESULT ZEOQDPolyDistanceSide::MoveOntoGeometry(ZEOIPolyPoint* polyPoint) {
  if (!cell) return E_FAIL;
  short orientation = ZEOOrientationUnknown;
  ZEOGeometry* geometry = cell->GetGeometry(&orientation);
  // A vertex leaves no freedom to move, so only the normals of the faces around it are collected.
  if (auto* vertex = ZEOKVXCast<ZEOVertex>(cell)) {
    if (_Solid) _ToolKit.EvalNormalsAtVertex(*vertex, *_Solid, _Faces, _Inwards, AsUsedInBody);
  } else if (auto* curve = ZEOKVXCast<ZEOCurve>(geometry)) {
    // The static casts here and below rely on the kind of geometry: a cell on a curve is an edge,
    // and a cell on a surface is a face.
    MoveOntoCurve(static_cast<ZEOEdge&>(*cell), *curve);
  } else if (auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(geometry)) {
    MoveOntoCurve(static_cast<ZEOEdge&>(*cell), *polyCurve, polyPoint);
  } else if (auto* surface = ZEOKVXCast<ZEOSurface>(geometry)) {
    MoveOntoSurface(static_cast<ZEOFace&>(*cell), *surface, orientation);
  } else if (auto* polySurface = ZEOKVXCast<ZEOGeoPolySurface>(geometry)) {
    MoveOntoSurface(static_cast<ZEOFace&>(*cell), *polySurface, orientation, polyPoint);
  }
  // Reached without a point for a vertex, and also if a projection has failed. The coordinates are
  // then still those passed to the constructor, and the result is S_OK nevertheless.
  if (!geoPoint) geoPoint = _Factory.CreateCartesianPoint(point);
  return S_OK;
}

void ZEOQDPolyDistanceSide::MoveOntoCurve(ZEOEdge& edge, ZEOCurve& curve) {
  ZEOCrvParam start, end, param;
  edge.GetParams(start, end);
  const ZEORef<ZEOIPQDDistanceMinCrv> projection(ZEOPQDCreateDistanceMin(&_Factory, &_Configuration, point, &curve, 1));
  if (!projection) return;
  // Without the limits, the nearest point could lie on a part of the curve beyond the ends of the
  // edge.
  projection->SetLimits(ZEOCrvLimits(start, end, 1));
  // After a failure no normals are collected, so `GetSide` can't decide and returns
  // `ZEOSideUnknown`.
  if (projection->Run() != 0) return;
  geoPoint = projection->CreatePoint();
  if (geoPoint) geoPoint->GetPoint(point);
  projection->GetParam(param);
  TakeNormals(edge, param);
}

void ZEOQDPolyDistanceSide::MoveOntoCurve(ZEOEdge& edge, ZEOGeoPolyCurve& curve, ZEOIPolyPoint* polyPoint) {
  ZEOCrvParam param;
  // The polyhedral point already knows its place on the curve. Only without it, or if that fails,
  // is the place searched by coordinates. Both ways fill `param`, which the normals need.
  if (polyPoint) geoPoint = _ToolKit.CreatePolyPointOnCurve(curve, *polyPoint, &param);
  if (!geoPoint) {
    const double resolution = _Tolerance.ResolutionForLengthTest();
    if (!ZEOQDPolyBasicGeoServices::LocatePointOnPolyCurve(&_Configuration, point, curve, resolution, param)) return;
    geoPoint = _ToolKit.CreatePolyPointOnCurve(curve, param);
  }
  if (!geoPoint) return;
  geoPoint->GetPoint(point);
  TakeNormals(edge, param);
}

void ZEOQDPolyDistanceSide::MoveOntoSurface(ZEOFace& face, ZEOSurface& surface, short orientation) {
  ZEOSurLimits limits;
  // The surface may extend far beyond the face, so the search is restricted to the limits of the
  // face.
  face.GetLimits(limits);
  const ZEORef<ZEOIPQDDistanceMinSur> projection(
      ZEOPQDCreateDistanceMinLim(&_Factory, &_Configuration, point, &surface, limits, 0, 1));
  if (!projection || projection->Run() != 0) return;
  geoPoint = projection->CreatePoint();
  if (geoPoint) geoPoint->GetPoint(point);
  ZEOSurParam param;
  ZEOMathDirection normal;
  projection->GetParam(param);
  surface.EvalNormal(param, normal);
  TakeNormal(face, normal, orientation);
}

void ZEOQDPolyDistanceSide::MoveOntoSurface(ZEOFace& face, ZEOGeoPolySurface& surface, short orientation,
                                            ZEOIPolyPoint* polyPoint) {
  ZEOGeoPolyPointOnSurface* onSurface = CreatePoint(_Factory, polyPoint, surface);
  if (!onSurface) onSurface = _ToolKit.CreatePolyPointOnSurface(surface, point);
  if (!onSurface) return;
  geoPoint = onSurface;
  onSurface->GetPoint(point);
  ZEOMathDirection normal;
  // The point stays moved even if no normal can be evaluated; only the side test then lacks its
  // input.
  if (onSurface->EvalNormal(normal) >= 0) TakeNormal(face, normal, orientation);
}

// Takes the inward normals of the solid's faces at the edge. There are none at a wall between two volumes.
void ZEOQDPolyDistanceSide::TakeNormals(ZEOEdge& edge, const ZEOCrvParam& param) {
  if (_Solid) _ToolKit.EvalNormalsAtParamOnEdge(edge, param, *_Solid, _Faces, _Inwards, AsUsedInBody);
}

// Stores the normal so that it points into the matter. It is kept if the side of the matter equals
// the orientation of the face, and reversed otherwise. `ZEOSideFull` stands for a face without a
// distinct inside, and also for a missing solid. Nothing is stored then. `_Faces` and `_Inwards`
// grow together, so equal ranks belong together.
void ZEOQDPolyDistanceSide::TakeNormal(ZEOFace& face, ZEOMathDirection normal, short orientation) {
  const short side = _Solid ? ZEOQDPolyBasicToolKit::RetrieveFaceSideInBody(face, *_Solid) : ZEOSideFull;
  if (side == ZEOSideFull) return;
  if (side != orientation) normal.Reverse();
  _Faces.Append(&face);
  _Inwards.Append(normal);
}

// ---------------------------------------------------------------------------------------------------------------------
// Inside or outside

unsigned char ZEOQDPolyDistanceSide::IsContaining(const ZEOMathPoint& other, int rank) {
  if (!_Solid) return 0;
  QDPOLYTRA("%s %d appears to be a volume\n", Name, rank);
  const bool isInBox = IsInBox(other);
  QDPOLYTRA("%s isinsidebox iop %d %s\n", Name, rank, ZEOQDPolyTrueFalse(isInBox));
  // The cheap box test comes first, since a solid can't contain a point outside its box.
  if (!isInBox) return 0;

  const bool isPolyhedral = ZEOTopTools::IsAKVXPolyhedralTopology(_Solid);
  QDPOLYTRA("%s InputBodies[%d] YaPHVolume %s\n", Name, rank, ZEOQDPolyTrueFalse(isPolyhedral));
  if (isPolyhedral) {
    const HRESULT answer = IsEnclosing(_Operand, other);
    if (answer == S_OK) QDPOLYTRA("%s IsPolyBodyEnclosingPoint returned S_OK, point inside of body\n", Name);
    if (answer == S_FALSE) QDPOLYTRA("%s IsPolyBodyEnclosingPoint returned S_FALSE, point outside of body\n", Name);
    // S_FALSE is also a success code, so both clear answers end here. Only an error leads on to
    // the side test.
    if (answer >= 0) return answer == S_OK;
    QDPOLYTRA("%s IsPolyBodyEnclosingPoint returned an error, unable to determine point enclosure\n", Name);
  }
  const short side = GetSide(other);
  QDPOLYTRA("%s %s\n", Name, side > 1 ? "Full?" : side > 0 ? "ZEOSideLeft" : "ZEOSideRight");
  // For an exact body the tessellation is asked only if the normals are undecided. For a
  // polyhedral one it has already failed above, so asking again would be pointless. An error
  // counts as outside.
  if (side == ZEOSideUnknown && !isPolyhedral) return IsEnclosing(_Operand, other) == S_OK;
  return side == ZEOSideLeft;
}

bool ZEOQDPolyDistanceSide::IsInBox(const ZEOMathPoint& other) const {
  ZEOMathBox box;
  _Operand.GetBoundingBox(box);
  return box.IsContaining(other, _Tolerance.LargeResolutionForLengthTest());
}

// Takes the operand as a parameter because `FindVolumeAt` asks about a single volume instead of
// the whole solid. Without a tessellated body the result is E_FAIL, which callers that compare
// with S_OK treat as not inside.
HRESULT ZEOQDPolyDistanceSide::IsEnclosing(ZEOQDPolyDistanceBBOperand& solid, const ZEOMathPoint& other) const {
  const ZEORef<ZEOPolyBody> polyBody(solid.GetPolyBody());
  return polyBody ? _ToolKit.IsPolyBodyEnclosingPoint(*polyBody, other) : E_FAIL;
}

// The surfaces don't cross, so one point of each connected part decides for all of it.
ZEOCell* ZEOQDPolyDistanceSide::FindPartInside(const ZEOQDPolyDistanceSide& other) const {
  if (!_Solid) return nullptr;
  ZEOListPtrZEOTopology parts(other._Operand.GetTargetCells());
  if (parts.Size() == 0) parts = ZEOListPtrZEOTopology(other._Operand.GetOperandBody()->GetDomains());
  // A single part needs no search, because testing the other result point already decides for it.
  if (parts.Size() < 2) return nullptr;
  for (ZEOTopology* part : parts) {
    ZEOCell* lowest = _ToolKit.FindLowestCell(*part);
    ZEOMathPoint place;
    // A part without a usable inner point is skipped, not reported. The box test saves the
    // costlier enclosure test.
    if (!lowest || lowest->GetInnerPoint(place) < 0 || !IsInBox(place)) continue;
    if (IsEnclosing(_Operand, place) == S_OK) return lowest;
  }
  return nullptr;
}

// Returns on which side of the faces here the other point lies. The face whose normal is nearest to the direction of
// that point decides.
short ZEOQDPolyDistanceSide::GetSide(const ZEOMathPoint& other) const {
  const ZEOMathDirection towards(other - point);
  ShowDebugDirection(_Factory, point, towards);
  double largest = 0;
  for (const ZEOMathDirection& inwards : _Inwards) {
    ShowDebugDirection(_Factory, point, inwards);
    const double product = towards * inwards;
    // Compares magnitudes but keeps the sign. With products 0.2 and -0.9, the second replaces the
    // first and the answer becomes `ZEOSideRight`. The small tolerance lets the earlier face win
    // among nearly equal ones, so that rounding doesn't decide.
    if (std::abs(product) > std::abs(largest) + _Tolerance.EpsgForRelativeTest()) largest = product;
  }
  const double threshold = _Tolerance.LargeEpsgForRelativeTest();
  // Without any normals `largest` is still 0, which gives `ZEOSideUnknown`, as does a direction
  // nearly tangential to all faces.
  return largest > threshold ? ZEOSideLeft : largest < -threshold ? ZEOSideRight : ZEOSideUnknown;
}

// The collected normals still belong to the old place, so `GetSide` is meaningful only before this
// call. The former geometric point is removed from the factory because the new one replaces it.
void ZEOQDPolyDistanceSide::MoveTo(ZEOCell* newCell, const ZEOMathPoint& place) {
  if (newCell) cell = newCell;
  point = place;
  _Factory.Remove(geoPoint, 0);
  geoPoint = _Factory.CreateCartesianPoint(point);
}

// Requires a solid from `PrepareContainmentCheck`, since `_Solid` is used without a test.
ZEOCell* ZEOQDPolyDistanceSide::FindVolumeAt(const ZEOMathPoint& place) const {
  const ZEOListPtrZEOCell volumes = _Solid->GetCells(3);
  // The list counts from 1. A single volume is returned without testing the place.
  if (volumes.Size() == 1) return volumes[1];
  for (ZEOCell* volume : volumes) {
    ZEOMathBox box;
    volume->GetBoundingBox(box);
    if (!box.IsContaining(place, _Tolerance.LargeResolutionForLengthTest())) continue;
    // An operand of its own for each volume makes the enclosure test tell the volumes apart, which
    // the tessellation of the whole solid couldn't.
    ZEOQDPolyDistanceBBOperand alone(_Factory, _Configuration);
    alone.SetListOfOperandCells({volume});
    if (alone.PrepareOperand() >= 0 && IsEnclosing(alone, place) == S_OK) return volume;
  }
  return nullptr;
}
