/*
 * Evaluates normals and tangents at edges and vertices of a body, compares curve parameters, and
 * creates points on polyhedral curves and surfaces. Directions are evaluated and then turned by
 * signs, which relate a cell to its geometry or to the body that uses it; mode picks the
 * reference. EvalNormalsAlongEdge does the work for edges, and its callers hand the result to
 * TakeSingleNormals or TakeAverageNormals to reshape it. Lists of cells and directions that are
 * passed together run in step and count from 1.
 */
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurveVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralOperators/ZEOPolyPointMeshDistance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyMiscellaneous.h"

namespace {

// The values of `mode`: to what the direction of normals and tangents refers.
enum Mode { AsGeometry = 0, AsCell = 1, InBody = 2 };

// The result is 1 or -1 and never 0, so turning by this sign alone can't fail.
int GetSignOnGeometry(const ZEOCell& cell) {
  short orientation = 1;
  cell.GetGeometry(&orientation);
  return orientation == 1 ? 1 : -1;
}

// Returns 0 if the body uses the cell in both orientations, or not at all.
int GetSignInBody(const ZEOCell& cell, const ZEOBody& body) {
  short orientation = 0;
  cell.GetOrientationInBody(body, orientation);
  return orientation == 1 || orientation == -1 ? orientation : 0;
}

// Leads from the direction of the geometry to that in the body. A cell against its geometry (-1)
// that the body uses reversed (-1) gives 1, so the two turns cancel. A sign of 0 in the body makes
// the product 0.
int GetSignVsTopo(const ZEOCell& cell, const ZEOBody* body) {
  return GetSignOnGeometry(cell) * (body ? GetSignInBody(cell, *body) : 1);
}

// Empty lists or lists of different length give S_FALSE and stay as they are. A sign of 0 stops
// with E_FAIL when earlier directions may already be turned, so the list must not be used then.
template <class Cell, class GetSign>
HRESULT TurnBySigns(const ZEOColl<Cell*>& cells, ZEOListValZEOMathDirection& directions, GetSign getSign) {
  if (cells.Size() == 0 || cells.Size() != directions.Size()) return S_FALSE;
  for (int i = 1; i <= cells.Size(); ++i) {
    const int sign = getSign(*cells[i]);
    if (sign == 0) return E_FAIL;
    if (sign < 0) directions[i].Reverse();
  }
  return S_OK;
}

}  // namespace

// Gives one inner list per face with one normal per parameter: two faces and three parameters make
// two lists of three. If params is empty it is filled with the points along the edge, so the
// caller learns which were used. After E_FAIL the outputs may be partly filled.
HRESULT ZEOQDPolyBasicToolKit::EvalNormalsAlongEdge(const ZEOEdge& edge, const ZEOBody& body,
                                                    ZEOListValZEOCrvParam* params, ZEOListPtrZEOFace& faces,
                                                    std::vector<ZEOListValZEOMathDirection>& normals, int mode) const {
  faces.RemoveAll();
  normals.clear();
  ZEOListValZEOCrvParam paramsOfEdge;
  if (!params) params = &paramsOfEdge;
  if (params->Size() == 0) GetParamsAlongEdge(edge, *params);
  const std::unique_ptr<ZEOBoundedCellsIterator> around(ZEOBoundedCellsIterator::New(edge, body));
  if (!around || params->Size() == 0) return E_FAIL;

  for (; !around->IsEnd(); around->Next()) {
    ZEOFace* face = ZEOKVXCast<ZEOFace>(around->GetCell());
    if (!face) continue;
    faces.Append(face);
    // The evaluated normal is taken as that of the face itself, so AsCell needs no turn. The turn
    // depends on the face alone and is worked out once for its parameters.
    const bool isTurned =
        (mode == AsGeometry && GetSignOnGeometry(*face) != 1) || (mode == InBody && GetSignInBody(*face, body) != 1);
    // The reference stays valid in this pass, because the vector grows again only at the next
    // face.
    ZEOListValZEOMathDirection& normalsOfFace = normals.emplace_back();
    for (const ZEOCrvParam& param : *params) {
      ZEOMathDirection normal;
      if (_EvalToolKit.EvalNormalOnFace(*face, edge, param, normal) < 0) return E_FAIL;
      normalsOfFace.Append(isTurned ? -normal : normal);
    }
  }
  return faces.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyBasicToolKit::EvalNormalsAtParamOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param,
                                                        const ZEOBody& body, ZEOListPtrZEOFace& faces,
                                                        ZEOListValZEOMathDirection& normals, int mode) const {
  // A single parameter makes the inner lists one entry long, so TakeSingleNormals can return one
  // normal per face.
  ZEOListValZEOCrvParam params{param};
  std::vector<ZEOListValZEOMathDirection> normalsOfFaces;
  const HRESULT result = EvalNormalsAlongEdge(edge, body, &params, faces, normalsOfFaces, mode);
  return TakeSingleNormals(result, normalsOfFaces, faces, normals);
}

HRESULT ZEOQDPolyBasicToolKit::AverageNormalsOnShellAlongEdge(const ZEOEdge& edge, const ZEOBody& body,
                                                              ZEOListValZEOCrvParam* params,
                                                              ZEOListValZEOMathDirection& normals) const {
  ZEOListPtrZEOFace faces;
  std::vector<ZEOListValZEOMathDirection> normalsOfFaces;
  // InBody brings the normals to the side given by the body before they are averaged. Relative to
  // the cells, neighbouring normals could point opposite ways and cancel.
  const HRESULT result = EvalNormalsAlongEdge(edge, body, params, faces, normalsOfFaces, InBody);
  return TakeAverageNormals(result, normalsOfFaces, normals);
}

// Gives a face the direction halfway between its normals beside its two edges at the vertex. The
// loop remembers the cell before a face and looks at the one after it. Both are cast to edges
// without a check, so the walk must have an edge on either side of a face.
HRESULT ZEOQDPolyBasicToolKit::EvalNormalsAtVertex(const ZEOVertex& vertex, const ZEOBody& body,
                                                   ZEOListPtrZEOFace& faces, ZEOListValZEOMathDirection& normals,
                                                   int mode) const {
  faces.RemoveAll();
  normals.RemoveAll();
  const std::unique_ptr<ZEOVertexNeighborhood> around(ZEOVertexNeighborhood::New(vertex, body, nullptr));
  if (!around) return E_FAIL;

  // If the normals at the two edges of a face are opposite, their sum is only a rounding error.
  const double nothing = 2 * _Tolerance->LargeEpsgForRelativeTest();
  ZEOCell* const first = around->GetCell();
  for (ZEOCell *before = nullptr, *cell = first; cell; before = cell, cell = around->GetCell()) {
    // Moves on before the face is handled, so that GetCell below gives the edge after it.
    around->Next();
    ZEOFace* face = ZEOKVXCast<ZEOFace>(cell);
    if (!face) continue;
    // A single closed fan ends with a face. After it comes the first edge.
    const auto* edgeBefore = static_cast<const ZEOEdge*>(before);
    const auto* edgeAfter = static_cast<const ZEOEdge*>(around->IsEnd() ? first : around->GetCell());
    ZEOMathDirection normalBefore, normalAfter;
    if (_EvalToolKit.EvalNormalOnFace(*face, *edgeBefore, vertex, normalBefore) < 0) return E_FAIL;
    if (_EvalToolKit.EvalNormalOnFace(*face, *edgeAfter, vertex, normalAfter) < 0) return E_FAIL;
    const ZEOMathVector sum = normalBefore + normalAfter;
    // Compares squares to save a root. A face skipped here is missing from both lists, so they
    // still match.
    if (sum.SquareNorm() <= nothing * nothing) continue;
    faces.Append(face);
    // InBody is not turned here, because UpdateFaceNormalsVsBody does that for the whole list at
    // the end.
    const bool isTurned = mode == AsGeometry && GetSignOnGeometry(*face) != 1;
    normals.Append(ZEOMathDirection(isTurned ? -sum : sum));
  }
  return mode == InBody ? UpdateFaceNormalsVsBody(body, faces, normals) : S_FALSE;
}

HRESULT ZEOQDPolyBasicToolKit::EvalTangentAtParamOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param,
                                                        const ZEOBody& body, ZEOMathDirection& tangent,
                                                        int mode) const {
  ZEOMathVector alongEdge;
  if (!edge.EvalTangent(param, alongEdge)) return E_FAIL;
  // InBody also starts from the curve's direction, as UpdateCurveTangentVsTopo expects it. For an
  // edge against its curve (-1) and reversed in the body (-1), t becomes -t here, the product of
  // the signs is 1, and -t stays: the edge direction turned once.
  const bool isAlongCurve = mode == AsGeometry || mode == InBody;
  tangent = ZEOMathDirection(isAlongCurve ? GetSignOnGeometry(edge) * alongEdge : alongEdge);
  return mode == InBody ? UpdateCurveTangentVsTopo(&body, edge, tangent) : S_OK;
}

// A polyhedral curve can give up to two tangents at a parameter, so the array needs room for both.
// Other geometry gives one, and an edge without geometry fails.
HRESULT ZEOQDPolyBasicToolKit::EvalDiscreteTangentsAtParamOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param,
                                                                 const ZEOBody& body, int& count,
                                                                 ZEOMathDirection tangents[2], int mode) const {
  count = 0;
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  if (!curve) {
    const HRESULT result = edge.GetGeometry() ? EvalTangentAtParamOnEdge(edge, param, body, tangents[0], mode) : E_FAIL;
    if (result == S_OK) count = 1;
    return result;
  }
  HRESULT result = curve->EvalTangents(param, count, tangents);
  // The curve's tangents already fit AsGeometry. AsCell passes no body, so the edge's orientation
  // on its curve alone decides the sign.
  for (int i = 0; i < count && mode > AsGeometry && result == S_OK; ++i) {
    result = UpdateCurveTangentVsTopo(mode == InBody ? &body : nullptr, edge, tangents[i]);
  }
  return result;
}

HRESULT ZEOQDPolyBasicToolKit::EvalTangentsAtVertex(const ZEOVertex& vertex, const ZEOBody& body,
                                                    ZEOListPtrZEOEdge& edges, ZEOListValZEOMathDirection& tangents,
                                                    int mode) const {
  edges.RemoveAll();
  tangents.RemoveAll();
  const std::unique_ptr<ZEOBoundedCellsIterator> around(ZEOBoundedCellsIterator::New(vertex, body));
  if (!around) return E_FAIL;

  for (; !around->IsEnd(); around->Next()) {
    short end = 1;
    ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(around->GetCell(&end));
    if (!edge) continue;
    ZEOMathDirection tangent;
    // Only InBody can give 0 here. One such edge, or one failed evaluation, discards the whole
    // result, so callers don't get a partial list.
    const int sign = mode == AsGeometry ? GetSignOnGeometry(*edge) : mode == InBody ? GetSignInBody(*edge, body) : 1;
    if (sign == 0 || _EvalToolKit.EvalTangentOnEdge(*edge, end, tangent) < 0) {
      edges.RemoveAll();
      tangents.RemoveAll();
      return E_FAIL;
    }
    edges.Append(edge);
    tangents.Append(sign < 0 ? -tangent : tangent);
  }
  return edges.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyBasicToolKit::ComputeAverageOfNormals(const ZEOListValZEOMathDirection& normals,
                                                       ZEOMathDirection& average) {
  if (normals.Size() == 1) {
    average = normals[1];
    return S_OK;
  }
  ZEOMathVector sum;
  for (const ZEOMathDirection& normal : normals) sum = sum + normal;
  // Opposite normals cancel and have no average, which gives E_FAIL. The limit grows with the
  // count, as rounding errors add up: four normals allow four times the error of one.
  if (sum.Norm() <= normals.Size() * ZEOGetDefaultTolerance().EpsgForRelativeTest()) return E_FAIL;
  average = ZEOMathDirection(sum);
  return S_OK;
}

HRESULT ZEOQDPolyBasicToolKit::ComputeTransfoMatrix(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                                                    ZEOMathTransformation& transformation,
                                                    const ZEOMathDirection* direction) const {
  return ZEOQDPolyMiscellaneous::ComputeTransfoMatrix(from, to, *_Tolerance, _EpsgForLengthTest, transformation,
                                                      direction);
}

int ZEOQDPolyBasicToolKit::CompareTwoCrvParam(const ZEOCrvParam& first, const ZEOCrvParam& second, double tolerance) {
  if (first.GetCurve() != second.GetCurve()) return 99;
  const double step = second.GetParam() - first.GetParam();
  return step > tolerance ? 1 : step < -tolerance ? -1 : 0;
}

ZEOGeoPolyPointOnCurve* ZEOQDPolyBasicToolKit::CreatePolyPointOnCurve(ZEOGeoPolyCurve& curve,
                                                                      const ZEOCrvParam& param) const {
  const int bar = param.GetArcNumber();
  if (!curve.GetPolyCurve() || bar < 1 || bar > curve.GetNbPoints()) return nullptr;

  const double fromStart = param.GetLocalParam();
  // What is left of the bar is measured from param to the start of the next bar.
  const double toEnd = ZEOCrvParam(&curve, bar + 1, 0).GetParam() - param.GetParam();
  ZEORef<ZEOIPolyPoint> point;
  // Close to an end the point is tied to the curve's vertex, which avoids a point in the bar with
  // a weight of almost 0 or 1.
  if (fromStart < _LargeEpsgForLengthTest) {
    point.Reset(ZEOPolyCurveVertex::New(curve.GetPolyCurve(), bar));
  } else if (toEnd < _LargeEpsgForLengthTest) {
    point.Reset(ZEOPolyCurveVertex::New(curve.GetPolyCurve(), bar + 1));
  } else {
    ZEOPolyCurvePoint* inBar = ZEOPolyCurvePoint::New(curve.GetPolyCurve());
    point.Reset(inBar);
    // The weight is the share of the bar's start: a point 1 from the start and 3 from the end gets
    // 3 / 4.
    inBar->SetCurvePoint(bar, toEnd / (toEnd + fromStart));
  }
  return point ? _GeoPolyFactory.CreatePointOnCurve(*point, curve, param) : nullptr;
}

// Works the other way round: the point is given and its parameter is derived, from one vertex or
// from the two around its bar. param is optional and written only once the parameter is found.
ZEOGeoPolyPointOnCurve* ZEOQDPolyBasicToolKit::CreatePolyPointOnCurve(ZEOGeoPolyCurve& curve, ZEOIPolyPoint& point,
                                                                      ZEOCrvParam* param) const {
  if (!curve.GetPolyCurve() || !point.IsOn(*curve.GetPolyCurve())) return nullptr;
  ZEOCrvParam found;
  if (const ZEOPolyCurveVertex* vertex = point.CastToCurveVertex()) {
    if (curve.GetPointParam(vertex->GetRank(), found) < 0) return nullptr;
  } else if (const ZEOPolyCurvePoint* inBar = point.CastToCurvePoint()) {
    ZEOCrvParam start, end;
    if (curve.GetPointParam(inBar->GetStartRank(), start) < 0) return nullptr;
    if (curve.GetPointParam(inBar->GetStartRank() + 1, end) < 0) return nullptr;
    found.SetParam(inBar->GetWeight(), end, start);
  } else {
    return nullptr;
  }
  if (param) *param = found;
  return _GeoPolyFactory.CreatePointOnCurve(point, curve, found);
}

// Finds the mesh triangle nearest to the point and places the new point there by its weights in
// that triangle. A null maxDistance sets no limit.
ZEOGeoPolyPointOnSurface* ZEOQDPolyBasicToolKit::CreatePolyPointOnSurface(ZEOGeoPolySurface& surface,
                                                                          const ZEOMathPoint& point,
                                                                          const double* maxDistance) const {
  ZEOIPolyMesh* mesh = surface.GetMesh();
  ZEORef<ZEOIPolyMeshTriangleIterator> triangles;
  if (!mesh || mesh->GetTriangleIterator(triangles.Out()) < 0) return nullptr;
  int triangle = 0, kind = 0, vertices[3];
  double squareDistance = 0, weights[3];
  const ZEOPolyPointMeshDistance distance(_Resolution, _Tolerance->EpsilonForLengthTest());
  if (distance.Run(*triangles, point, triangle, squareDistance, kind, weights) < 0) return nullptr;
  // The operator gives a squared distance, so the limit is squared too: with a limit of 2, a value
  // of 5 is refused because it exceeds 4.
  if (maxDistance && squareDistance > *maxDistance * *maxDistance) return nullptr;

  mesh->GetTriangle(triangle, vertices);
  const ZEORef<ZEOPolyMeshPoint> meshPoint(ZEOPolyMeshPoint::New(mesh));
  if (meshPoint->SetDef(ZEOPolyMeshPointDef::InTriangle(triangle, vertices, weights)) < 0) return nullptr;
  return _GeoPolyFactory.CreatePointOnSurface(*meshPoint, surface);
}

// Expects a tangent in the direction of the curve. If the sign is 0, the tangent stays as it was
// and the call fails.
HRESULT ZEOQDPolyBasicToolKit::UpdateCurveTangentVsTopo(const ZEOBody* body, const ZEOEdge& edge,
                                                        ZEOMathDirection& tangent) {
  const int sign = GetSignVsTopo(edge, body);
  if (sign < 0) tangent.Reverse();
  return sign == 0 ? E_FAIL : S_OK;
}

HRESULT ZEOQDPolyBasicToolKit::UpdateCurveTangentsVsTopo(const ZEOBody* body, const ZEOListPtrZEOEdge& edges,
                                                         ZEOListValZEOMathDirection& tangents) {
  return TurnBySigns(edges, tangents, [&](const ZEOEdge& edge) { return GetSignVsTopo(edge, body); });
}

// Starts from normals of the surface, so both signs count. UpdateFaceNormalsVsBody starts from
// normals of the face and needs just the sign in the body.
HRESULT ZEOQDPolyBasicToolKit::UpdateSurfNormalsVsTopo(const ZEOBody* body, const ZEOListPtrZEOFace& faces,
                                                       ZEOListValZEOMathDirection& normals) {
  return TurnBySigns(faces, normals, [&](const ZEOFace& face) { return GetSignVsTopo(face, body); });
}

HRESULT ZEOQDPolyBasicToolKit::UpdateFaceNormalsVsBody(const ZEOBody& body, const ZEOListPtrZEOFace& faces,
                                                       ZEOListValZEOMathDirection& normals) {
  return TurnBySigns(faces, normals, [&](const ZEOFace& face) { return GetSignInBody(face, body); });
}

// Parameters follow the direction of the edge, so they are reversed if the edge runs against its
// curve. Without a polyhedral curve just the two ends are given. If these can't be read, the list
// stays empty for EvalNormalsAlongEdge, which then fails.
void ZEOQDPolyBasicToolKit::GetParamsAlongEdge(const ZEOEdge& edge, ZEOListValZEOCrvParam& params) {
  short orientation = 1;
  if (const ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&orientation)) {
    curve->GetPoints(nullptr, &params);
    if (orientation != 1) params.Reverse();
    return;
  }
  ZEOCrvParam start, end;
  if (edge.GetParams(start, end) == S_OK) params = {start, end};
}

HRESULT ZEOQDPolyBasicToolKit::TakeSingleNormals(HRESULT result,
                                                 const std::vector<ZEOListValZEOMathDirection>& normalsOfFaces,
                                                 ZEOListPtrZEOFace& faces, ZEOListValZEOMathDirection& normals) {
  normals.RemoveAll();
  // S_FALSE, the status for an edge without faces, also becomes E_FAIL here.
  if (result != S_OK) {
    faces.RemoveAll();
    return E_FAIL;
  }
  for (const ZEOListValZEOMathDirection& normalsOfFace : normalsOfFaces) normals.Append(normalsOfFace);
  return S_OK;
}

// Regroups normals from per face to per parameter: three faces with two parameters give two
// averages of three normals.
HRESULT ZEOQDPolyBasicToolKit::TakeAverageNormals(HRESULT result,
                                                  const std::vector<ZEOListValZEOMathDirection>& normalsOfFaces,
                                                  ZEOListValZEOMathDirection& normals) {
  normals.RemoveAll();
  if (result != S_OK) return E_FAIL;
  // front() is valid because S_OK means at least one face. Its length fits the other inner lists,
  // as they were filled from the same parameters.
  for (int i = 1; i <= normalsOfFaces.front().Size(); ++i) {
    ZEOListValZEOMathDirection atParam;
    for (const ZEOListValZEOMathDirection& normalsOfFace : normalsOfFaces) atParam.Append(normalsOfFace[i]);
    ZEOMathDirection average;
    // One parameter without an average empties the result, since a gap would shift later normals
    // against their parameters.
    if (ComputeAverageOfNormals(atParam, average) < 0) {
      normals.RemoveAll();
      return E_FAIL;
    }
    normals.Append(average);
  }
  return S_OK;
}
