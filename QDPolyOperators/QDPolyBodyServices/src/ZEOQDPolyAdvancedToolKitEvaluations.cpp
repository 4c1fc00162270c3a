/*
 * Evaluates normals along an edge, and normals and tangents at a vertex, whether the edge or
 * vertex belongs to the body or merely lies on one of its cells. FindSupports first yields the
 * cells that carry it, with its geometry on them. Edges then go through AppendNormalsOfSupport,
 * which moves the parameters to the support's curve before it evaluates there, while vertices go
 * through GatherFromSupports, which runs a lambda per support. Cells and their directions are
 * returned in parallel lists, and both are emptied when one support fails.
 */
#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Converts parameters on an edge to the support on which it lies. `onSupport` is the edge's geometry there, or null if
// both share a curve. If it is a coupling, it is replaced by the curve on the support.
HRESULT ConvertParams(const ZEOEdge& edge, const ZEOListValZEOCrvParam& params, const ZEOCell& support,
                      const ZEOGeometry*& onSupport, ZEOListValZEOCrvParam& converted) {
  // The copy gives `converted` its final size, so that the loop below can write to converted[i].
  // It is also the result if no conversion is needed.
  converted = params;
  // Parameters can be reused only if edge and support have the very same geometry object, since
  // they would mean other points on a different curve.
  if (!onSupport) return edge.GetGeometry() == support.GetGeometry() ? S_OK : E_FAIL;

  const ZEOGeoPolyCurve* polyCurve = edge.GetPolyCurve();
  // The coupling itself converts, from the edge to its other curve. As `onSupport` is a reference,
  // the caller goes on with that other curve, to which the converted parameters belong.
  if (const auto* coupling = ZEOKVXCast<ZEOGeoPolyCouplingCurve>(onSupport)) {
    polyCurve = coupling;
    onSupport = coupling->GetOtherCurve();
  }
  const ZEOCurve* exactCurve = ZEOKVXCast<ZEOCurve>(edge.GetGeometry());
  if (!onSupport || (!polyCurve && !exactCurve)) return E_FAIL;
  // The lists count from 1. The polyline or coupling takes precedence over the exact curve, and
  // one parameter that can't be converted fails the whole list, since callers match normals to
  // parameters by position.
  for (int i = 1; i <= params.Size(); ++i) {
    const HRESULT result = polyCurve ? polyCurve->ConvertParam(params[i], *onSupport, converted[i])
                                     : exactCurve->ConvertParam(params[i], *onSupport, converted[i]);
    if (result < 0) return E_FAIL;
  }
  return S_OK;
}

// Evaluates the normal of the surface on which the curve lies.
HRESULT EvalNormalOfSurface(const ZEOGeometry* curve, const ZEOCrvParam& param, ZEOMathDirection& normal) {
  if (const auto* onMesh = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(curve)) return onMesh->EvalNormal(param, normal);
  if (const auto* acrossMesh = ZEOKVXCast<ZEOGeoPolyMeshCurve>(curve)) return acrossMesh->EvalNormal(param, normal);
  // A plane has the same normal everywhere, so `param` isn't used here. A support that is not a
  // plane, which comes back in `planar`, counts as a failure.
  if (const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(curve)) {
    ZEOSurface* planar = nullptr;
    ZEOPlane* plane = nullptr;
    onPlane->GetSupports(planar, plane);
    if (plane) normal = plane->GetPlane().GetNormal();
    return plane ? S_OK : E_FAIL;
  }
  const auto* onSurface = ZEOKVXCast<ZEOCurveOnSurface>(curve);
  ZEOSurParam surParam;
  // An exact surface needs two steps: the curve parameter is first turned into a surface
  // parameter, at which the surface then gives its normal.
  if (!onSurface || onSurface->EvalSurParam(param, surParam) < 0) return E_FAIL;
  return onSurface->GetSurface()->EvalNormal(surParam, normal);
}

// Does the same for a point, which needs no curve parameter because it knows its own position on
// the surface.
HRESULT EvalNormalOfSurface(const ZEOGeometry* point, ZEOMathDirection& normal) {
  if (const auto* onMesh = ZEOKVXCast<ZEOGeoPolyPointOnSurface>(point)) return onMesh->EvalNormal(normal);
  const auto* onSurface = ZEOKVXCast<ZEOPointOnSurface>(point);
  return onSurface ? onSurface->GetSurface()->EvalNormal(onSurface->GetParam(), normal) : E_FAIL;
}

// Collects what `evaluate(support, geometry on it, cells, directions)` finds on all supports of a vertex.
template <class Cell, class Evaluate>
HRESULT GatherFromSupports(const ZEOVertex& vertex, const ZEOBody& body, ZEOColl<Cell*>& cells,
                           ZEOListValZEOMathDirection& directions, Evaluate evaluate) {
  cells.RemoveAll();
  directions.RemoveAll();
  ZEOListPtrZEOCell supports;
  ZEOListPtrZEOGeometry geometries;
  // S_FALSE stands if no support is listed. Otherwise the result of the last evaluated support
  // replaces it, and the loop stops at the first negative one.
  HRESULT result = ZEOQDPolyAdvancedToolKit::FindSupports(vertex, body, supports, &geometries) ? S_FALSE : E_FAIL;
  for (int i = 1; i <= supports.Size() && result >= 0; ++i) {
    ZEOColl<Cell*> cellsOfSupport;
    ZEOListValZEOMathDirection directionsOfSupport;
    result = evaluate(*supports[i], geometries[i], cellsOfSupport, directionsOfSupport);
    // Appended before the result is checked, so lists may be partly filled on failure. The cleanup
    // after the loop relies on this being the only place that fills them.
    cells.Append(cellsOfSupport);
    directions.Append(directionsOfSupport);
  }
  if (result < 0) {
    cells.RemoveAll();
    directions.RemoveAll();
  }
  return result;
}

}  // namespace

// Returns 0 if the cell neither lies on the body nor belongs to it. Results are appended, so
// callers pass empty lists.
unsigned char ZEOQDPolyAdvancedToolKit::FindSupports(const ZEOCell& cell, const ZEOBody& body,
                                                     ZEOListPtrZEOCell& supports, ZEOListPtrZEOGeometry* geometries) {
  if (cell.IsLyingOn(body, &supports, geometries)) return 1;
  if (!body.IsHolding(cell)) return 0;
  // A cell of the body is its own support. The null geometry keeps both lists equally long and
  // tells ConvertParams that no conversion is needed.
  supports.Append(const_cast<ZEOCell*>(&cell));
  if (geometries) geometries->Append(nullptr);
  return 1;
}

// Fills `faces` and `normals` in parallel: normals[k - 1] belongs to faces[k], as the vector
// counts from 0, and holds one normal per parameter. Returns S_FALSE if there are supports but no
// faces.
HRESULT ZEOQDPolyAdvancedToolKit::RetrieveNormalsAlongEdgeLyingOn(const ZEOEdge& edge, const ZEOBody& body,
                                                                  ZEOListValZEOCrvParam* params,
                                                                  ZEOListPtrZEOFace& faces,
                                                                  std::vector<ZEOListValZEOMathDirection>& normals,
                                                                  int mode) const {
  faces.RemoveAll();
  normals.clear();
  ZEOListPtrZEOCell supports;
  ZEOListPtrZEOGeometry geometries;
  if (!FindSupports(edge, body, supports, &geometries)) return E_FAIL;
  ZEOListValZEOCrvParam paramsOfEdge;
  if (!params) params = &paramsOfEdge;
  // An empty list is filled here and handed back, so the caller learns where the normals were
  // evaluated. A list with parameters is used as it is.
  if (params->Size() == 0) GetParamsAlongEdge(edge, *params);

  for (int i = 1; i <= supports.Size(); ++i) {
    const HRESULT result =
        AppendNormalsOfSupport(edge, *params, *supports[i], geometries[i], body, faces, normals, mode);
    // S_FALSE from a support that is neither edge nor face is no error, and the next support
    // follows.
    if (result >= 0) continue;
    faces.RemoveAll();
    normals.clear();
    return E_FAIL;
  }
  return faces.Size() > 0 ? S_OK : S_FALSE;
}

// Adds the faces and normals of one support to the lists. `onSupport` is a local copy of the
// pointer, so ConvertParams may redirect it without effect on the caller's list.
HRESULT ZEOQDPolyAdvancedToolKit::AppendNormalsOfSupport(const ZEOEdge& edge, const ZEOListValZEOCrvParam& params,
                                                         ZEOCell& support, const ZEOGeometry* onSupport,
                                                         const ZEOBody& body, ZEOListPtrZEOFace& faces,
                                                         std::vector<ZEOListValZEOMathDirection>& normals,
                                                         int mode) const {
  ZEOListValZEOCrvParam paramsOnSupport;
  if (ConvertParams(edge, params, support, onSupport, paramsOnSupport) < 0) return E_FAIL;

  if (const ZEOEdge* supportingEdge = ZEOKVXCast<ZEOEdge>(&support)) {
    ZEOListPtrZEOFace facesOfEdge;
    std::vector<ZEOListValZEOMathDirection> normalsOfEdge;
    const HRESULT result =
        EvalNormalsAlongEdge(*supportingEdge, body, &paramsOnSupport, facesOfEdge, normalsOfEdge, mode);
    // Added even if the evaluation failed, because the caller then empties both lists.
    faces.Append(facesOfEdge);
    normals.insert(normals.end(), normalsOfEdge.begin(), normalsOfEdge.end());
    return result;
  }
  ZEOFace* face = ZEOKVXCast<ZEOFace>(&support);
  if (!face) return S_FALSE;
  ZEOListValZEOMathDirection normalsOfFace;
  for (const ZEOCrvParam& param : paramsOnSupport) {
    ZEOMathDirection normal;
    // Failing here leaves `faces` and `normals` untouched, since this face is added only after its
    // last normal is known.
    if (EvalNormalOfSurface(onSupport, param, normal) < 0) return E_FAIL;
    normalsOfFace.Append(normal);
  }
  // The sides multiply: mode 0 keeps the surface normal, 1 follows the face's orientation on its
  // surface, 2 also its side in the body. With -1 on the surface and -1 in the body, side is 1 and
  // the normals stay.
  short side = 1;
  if (mode >= 1) face->GetGeometry(&side);
  if (mode >= 2) side = static_cast<short>(side * RetrieveFaceSideInBody(*face, body));
  for (ZEOMathDirection& normal : normalsOfFace) {
    if (side < 0) normal.Reverse();
  }
  faces.Append(face);
  normals.push_back(normalsOfFace);
  return S_OK;
}

HRESULT ZEOQDPolyAdvancedToolKit::RetrieveNormalsAtParamOnEdgeLyingOn(const ZEOEdge& edge, const ZEOCrvParam& param,
                                                                      const ZEOBody& body, ZEOListPtrZEOFace& faces,
                                                                      ZEOListValZEOMathDirection& normals,
                                                                      int mode) const {
  // The list isn't empty, so no other parameters are generated, and each face gets a list with a
  // single normal.
  ZEOListValZEOCrvParam params{param};
  std::vector<ZEOListValZEOMathDirection> normalsOfFaces;
  const HRESULT result = RetrieveNormalsAlongEdgeLyingOn(edge, body, &params, faces, normalsOfFaces, mode);
  return TakeSingleNormals(result, normalsOfFaces, faces, normals);
}

HRESULT ZEOQDPolyAdvancedToolKit::AverageNormalsOnShellAlongEdgeLyingOn(const ZEOEdge& edge, const ZEOBody& body,
                                                                        ZEOListValZEOCrvParam* params,
                                                                        ZEOListValZEOMathDirection& normals) const {
  ZEOListPtrZEOFace faces;
  std::vector<ZEOListValZEOMathDirection> normalsOfFaces;
  // Mode 2 orients the normals by the body before they are averaged. With plain surface normals,
  // two faces in one plane with opposite surfaces would give n and -n, which cancel out.
  const HRESULT result = RetrieveNormalsAlongEdgeLyingOn(edge, body, params, faces, normalsOfFaces, 2);
  return TakeAverageNormals(result, normalsOfFaces, normals);
}

HRESULT ZEOQDPolyAdvancedToolKit::RetrieveNormalsAtVertexLyingOn(const ZEOVertex& vertex, const ZEOBody& body,
                                                                 ZEOListPtrZEOFace& faces,
                                                                 ZEOListValZEOMathDirection& normals, int mode) const {
  return GatherFromSupports(
      vertex, body, faces, normals,
      [&](ZEOCell& support, const ZEOGeometry* point, ZEOListPtrZEOFace& found,
          ZEOListValZEOMathDirection& directions) {
        // This must be tested first, because a vertex of the body comes with a null geometry, on
        // which the other cases would fail.
        if (const auto* same = ZEOKVXCast<ZEOVertex>(&support)) {
          return EvalNormalsAtVertex(*same, body, found, directions, mode);
        }
        if (const auto* edge = ZEOKVXCast<ZEOEdge>(&support)) {
          const auto* onCurve = ZEOKVXCast<ZEOPointOnCurve>(point);
          return onCurve ? EvalNormalsAtParamOnEdge(*edge, onCurve->GetParam(), body, found, directions, mode) : E_FAIL;
        }
        auto* face = ZEOKVXCast<ZEOFace>(&support);
        ZEOMathDirection normal;
        if (!face || EvalNormalOfSurface(point, normal) < 0) return E_FAIL;
        found = {face};
        directions = {normal};
        // The body is passed on only in mode 2. In mode 1 the normal is adapted without it, and in
        // mode 0 it stays that of the surface.
        return mode > 0 ? UpdateSurfNormalsVsTopo(mode == 2 ? &body : nullptr, found, directions) : S_OK;
      });
}

HRESULT ZEOQDPolyAdvancedToolKit::RetrieveTangentsAtVertexLyingOn(const ZEOVertex& vertex, const ZEOBody& body,
                                                                  ZEOListPtrZEOEdge& edges,
                                                                  ZEOListValZEOMathDirection& tangents,
                                                                  int mode) const {
  return GatherFromSupports(vertex, body, edges, tangents,
                            [&](ZEOCell& support, const ZEOGeometry* point, ZEOListPtrZEOEdge& found,
                                ZEOListValZEOMathDirection& directions) {
                              if (const auto* same = ZEOKVXCast<ZEOVertex>(&support)) {
                                return EvalTangentsAtVertex(*same, body, found, directions, mode);
                              }
                              auto* edge = ZEOKVXCast<ZEOEdge>(&support);
                              const auto* onCurve = ZEOKVXCast<ZEOPointOnCurve>(point);
                              ZEOMathDirection tangent;
                              // Only vertices and edges can give tangents here. A vertex that lies
                              // inside a face therefore fails, and with it the whole call.
                              if (!edge || !onCurve) return E_FAIL;
                              const HRESULT result =
                                  EvalTangentAtParamOnEdge(*edge, onCurve->GetParam(), body, tangent, mode);
                              // Filled before the result is known, which is harmless because
                              // GatherFromSupports drops both lists on failure.
                              found = {edge};
                              directions = {tangent};
                              return result;
                            });
}
