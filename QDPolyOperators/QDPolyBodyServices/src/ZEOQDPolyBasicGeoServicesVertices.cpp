/*
 * Finds where a vertex sits on a polyhedral body or a set of faces, and reports the edges and
 * faces there with its parameters on them. A vertex that already bounds cells is resolved by
 * walking its neighbourhood. Another vertex is first laid down on the faces, and the cells it then
 * lies on decide what is collected. Cell lists and their parameter lists are filled in step and
 * count from 1.
 */
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyParamTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyLayDownTopOper.h"

namespace {

// Converts a parameter on an edge to one on a face that the edge bounds on that side.
bool ConvertParamOntoFace(const ZEOEdge& edge, const ZEOCrvParam& param, const ZEOFace& face, short side,
                          ZEOPolySurfParam& faceParam) {
  // The parameter goes from the edge's own curve to its curve on the face, then to the surface. A
  // missing curve or a failed conversion gives false, and the face is left out.
  const auto* onFace = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(edge.GetCurveOnFace(face, side));
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  ZEOCrvParam converted;
  return onFace && curve && curve->ConvertParam(param, *onFace, converted) == S_OK &&
         onFace->GetSurfaceParam(converted, faceParam) == S_OK;
}

// Appends the faces around an edge on which a vertex lies.
void AppendFacesAtEdge(const ZEOEdge& edge, const ZEOCrvParam& param, const ZEOBody& body, ZEOListPtrZEOFace& faces,
                       ZEOListValZEOPolySurfParam& faceParams) {
  const std::unique_ptr<ZEOBoundedCellsIterator> around(ZEOBoundedCellsIterator::New(edge, body));
  for (; around && !around->IsEnd(); around->Next()) {
    short side = ZEOSideUnknown;
    ZEOFace* face = ZEOKVXCast<ZEOFace>(around->GetCell(&side));
    ZEOPolySurfParam faceParam;
    // If the edge bounds one face on both sides, the first side that converts gives the parameter.
    if (!face || faces.Locate(face) || !ConvertParamOntoFace(edge, param, *face, side, faceParam)) continue;
    faces.Append(face);
    faceParams.Append(faceParam);
  }
}

}  // namespace

// Returns S_OK if an edge with a usable parameter was found, S_FALSE if not. A face takes its
// parameter from the edge just before it: for E1, F1, E2, F2, the one on F1 comes from E1 and the
// one on F2 from E2.
HRESULT ZEOQDPolyBasicGeoServices::RetrieveParamsOnCellsBoundedByVertex(
    const ZEOVertex& vertex, const ZEOBody& body, ZEOSoftwareConfiguration*, ZEOListPtrZEOEdge& edges,
    ZEOListValZEOCrvParam& edgeParams, ZEOListPtrZEOFace& faces, ZEOListValZEOPolySurfParam& faceParams) {
  edges.RemoveAll();
  edgeParams.RemoveAll();
  faces.RemoveAll();
  faceParams.RemoveAll();
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&vertex) || !ZEOTopTools::IsAKVXPolyhedralTopology(&body)) return E_FAIL;
  const std::unique_ptr<ZEOVertexNeighborhood> around(ZEOVertexNeighborhood::New(vertex, body, nullptr));
  if (!around) return E_FAIL;

  // The iterator returns each face after an edge that it has at the vertex.
  const ZEOEdge* before = nullptr;
  // Declared outside the loop because the face in the next step needs what the edge step found.
  ZEOCrvParam param;
  for (; !around->IsEnd(); around->Next()) {
    short side = ZEOSideUnknown;
    ZEOCell* cell = around->GetCell(&side);
    if (ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(cell)) {
      ZEOCrvParam start, end;
      const bool hasParam = edge->GetPolyCurve() && edge->GetParams(start, end) == S_OK;
      before = hasParam && (side == 1 || side == -1) ? edge : nullptr;
      if (!before) continue;
      param = side == 1 ? start : end;
      // An edge met at both of its ends is listed once, with its first parameter, but param still
      // follows the current end for the next face.
      if (edges.AppendOnce(edge)) edgeParams.Append(param);
      continue;
    }
    ZEOFace* face = ZEOKVXCast<ZEOFace>(cell);
    ZEOPolySurfParam faceParam;
    if (face && before && !faces.Locate(face) &&
        ConvertParamOntoFace(*before, param, *face, ZEOSideUnknown, faceParam)) {
      faces.Append(face);
      faceParams.Append(faceParam);
    }
    // Cleared so that a further face without an edge before it can't reuse an old parameter.
    before = nullptr;
  }
  return edges.Size() > 0 ? S_OK : S_FALSE;
}

// An edge sets the status to S_FALSE, a vertex passes on the status of its own walk, and a face
// leaves the status as it is. A negative status ends the loop.
HRESULT ZEOQDPolyBasicGeoServices::RetrieveParamsOnCellsAtVertexlyingOn(const ZEOVertex& vertex, const ZEOBody& body,
                                                                        ZEOSoftwareConfiguration* configuration,
                                                                        ZEOVertex*& support, ZEOListPtrZEOEdge& edges,
                                                                        ZEOListValZEOCrvParam& edgeParams,
                                                                        ZEOListPtrZEOFace& faces,
                                                                        ZEOListValZEOPolySurfParam& faceParams) {
  support = nullptr;
  edges.RemoveAll();
  edgeParams.RemoveAll();
  faces.RemoveAll();
  faceParams.RemoveAll();
  ZEOListPtrZEOCell cells;
  ZEOListPtrZEOGeometry places;
  if (!vertex.IsLyingOn(body, &cells, &places)) return E_FAIL;

  HRESULT result = S_OK;
  for (int i = 1; i <= cells.Size() && result >= 0; ++i) {
    if (ZEOVertex* onVertex = ZEOKVXCast<ZEOVertex>(cells[i])) {
      support = onVertex;
      result =
          RetrieveParamsOnCellsBoundedByVertex(*onVertex, body, configuration, edges, edgeParams, faces, faceParams);
      continue;
    }
    ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(cells[i]);
    const auto* onCurve = ZEOKVXCast<ZEOPointOnCurve>(places[i]);
    if (edge && onCurve) {
      edges.Append(edge);
      edgeParams.Append(onCurve->GetParam());
      // The vertex also lies on the border of the faces that meet at this edge, so they are
      // collected with the edge parameter carried over.
      AppendFacesAtEdge(*edge, onCurve->GetParam(), body, faces, faceParams);
      result = S_FALSE;
    }
    ZEOFace* face = ZEOKVXCast<ZEOFace>(cells[i]);
    const auto* onSurface = ZEOKVXCast<ZEOGeoPolyPointOnSurface>(places[i]);
    if (face && onSurface) {
      faces.Append(face);
      faceParams.Append(onSurface->GetParam());
    }
  }
  return result;
}

// The outputs are meaningful only if this returns 1. support stays null when the vertex itself
// already bounds the faces, and is set when the laid-down vertex falls on another vertex.
unsigned char ZEOQDPolyBasicGeoServices::LocateVertexOnSetOfPolyFaces(
    ZEOSoftwareConfiguration* configuration, const ZEOVertex* vertex, const ZEOListPtrZEOFace& faces, double tolerance,
    ZEOVertex*& support, ZEOListPtrZEOEdge& edges, ZEOListValZEOCrvParam& edgeParams, ZEOListPtrZEOFace& facesAtVertex,
    ZEOListValZEOPolySurfParam& faceParams) {
  support = nullptr;
  edges.RemoveAll();
  edgeParams.RemoveAll();
  facesAtVertex.RemoveAll();
  faceParams.RemoveAll();
  if (!vertex || !ZEOTopTools::IsAKVXPolyhedralTopology(faces.Get(1))) return 0;
  const ZEOQDPolyTemporaryBody body(ZEOListPtrZEOCell(faces), nullptr, configuration);
  if (!body.Get()) return 0;
  const HRESULT result = RetrieveParamsOnCellsBoundedByVertex(*vertex, *body.Get(), configuration, edges, edgeParams,
                                                              facesAtVertex, faceParams);
  if (result == S_OK && facesAtVertex.Size() > 0) return 1;

  // A vertex of another body is laid down on the faces.
  const ZEOQDPolyTemporaryBody point({const_cast<ZEOVertex*>(vertex)}, nullptr, configuration);
  ZEOQDPolySubOperator layDown(ZEOTopData(configuration), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(vertex->GetContainer(), topData, point.Get(), body.Get());
  });
  if (!layDown) return 0;
  layDown->SetTolerance(tolerance);
  layDown->SetDuplicationMode(1);
  // The lay-down must cover the whole initial body, here the single vertex, or the vertex counts
  // as not on the faces.
  if (layDown.Run() != S_OK || !layDown->IsResultFullyCoveringInitialBody()) return 0;
  const ZEOListPtrZEOCell laid = layDown.GetResult()->GetCells(0);
  // S_FALSE passes too, because it is the status for a vertex on an edge.
  return laid.Size() == 1 &&
         RetrieveParamsOnCellsAtVertexlyingOn(*static_cast<ZEOVertex*>(laid[1]), *body.Get(), configuration, support,
                                              edges, edgeParams, facesAtVertex, faceParams) >= 0 &&
         facesAtVertex.Size() > 0;
}

// Reduces the full answer to the first face and the first edge. rank is the position of that face
// in faces: with A, B, C and a first hit on B it is 2. Inside a face, edge stays null and
// edgeParam is left untouched.
unsigned char ZEOQDPolyBasicGeoServices::LocateVertexOnPolyFaces(ZEOSoftwareConfiguration* configuration,
                                                                 const ZEOVertex* vertex,
                                                                 const ZEOListPtrZEOFace& faces, double tolerance,
                                                                 ZEOSurParam& faceParam, int& rank,
                                                                 ZEOCrvParam& edgeParam, ZEOEdge*& edge) {
  rank = 0;
  edge = nullptr;
  ZEOVertex* support = nullptr;
  ZEOListPtrZEOEdge edges;
  ZEOListPtrZEOFace facesAtVertex;
  ZEOListValZEOCrvParam edgeParams;
  ZEOListValZEOPolySurfParam faceParams;
  if (!LocateVertexOnSetOfPolyFaces(configuration, vertex, faces, tolerance, support, edges, edgeParams, facesAtVertex,
                                    faceParams)) {
    return 0;
  }
  // Index 1 is valid, since the call above succeeds only with a face in the list.
  if (ZEOQDPolyParamTools::ConvertParamOnPolyFace(faceParams[1], *facesAtVertex[1], faceParam) < 0) return 0;
  rank = faces.Locate(facesAtVertex[1]);
  if (edges.Size() > 0) {
    edge = edges[1];
    edgeParam = edgeParams[1];
  }
  return rank > 0;
}
