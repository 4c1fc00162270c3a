/*
 * Evaluates points, tangents and normals on edges and faces, for polyhedral as well as exact
 * geometry. A position given as a vertex, an edge end, a ratio or a nearby point is first turned
 * into a curve parameter, and the overloads that take a parameter do the rest. Normals are taken
 * from the supporting surface and then turned by the orientation of the face, except in
 * EstimateCenterPointAndNormalOnFaceSupport, which leaves them as the surface has them. None of
 * these functions keeps state between calls.
 */
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// A polyhedral curve takes precedence; the exact curve is looked up only if the edge has none. An
// edge with neither gives E_FAIL.
HRESULT EvalPoint(const ZEOEdge& edge, const ZEOCrvParam& param, ZEOMathPoint& point) {
  if (const ZEOGeoPolyCurve* polyCurve = edge.GetPolyCurve()) return polyCurve->EvalPoint(param, point);
  const ZEOCurve* curve = ZEOKVXCast<ZEOCurve>(edge.GetGeometry());
  return curve ? curve->EvalPoint(param, point) : E_FAIL;
}

// Returns the parameter at the start (1) or the end (-1) of the edge.
HRESULT GetParamAtEnd(const ZEOEdge& edge, short end, ZEOCrvParam& param) {
  ZEOCrvParam first, last;
  // Accepts only 1 and -1, so an end left at 0 fails here. The output is written only on success.
  if ((end != 1 && end != -1) || edge.GetParams(first, last) != S_OK) return E_FAIL;
  param = end == 1 ? first : last;
  return S_OK;
}

// IsBounding tells at which end the vertex lies, and that end selects the parameter. A vertex that
// doesn't bound the edge gives E_FAIL.
HRESULT GetParamAtVertex(const ZEOEdge& edge, const ZEOVertex& vertex, ZEOCrvParam& param) {
  short end = 0;
  return vertex.IsBounding(edge, end) ? GetParamAtEnd(edge, end, param) : E_FAIL;
}

// Projects the point on every bar and keeps the closest foot, stored as bar number and length from
// the start of the bar. For a bar from (0,0,0) to (4,0,0) and the point (1,2,0), square is 16,
// ratio 4/16 = 0.25, the squared distance 4 and the local parameter 1.
HRESULT FindNearestParam(const ZEOGeoPolyCurve& curve, const ZEOMathPoint& point, ZEOCrvParam& param) {
  ZEOListValZEOMathPoint points;
  const int nbBars = curve.GetPoints(&points) - 1;
  // Negative means that no bar has been measured yet, as a squared distance can't be below 0.
  double least = -1;
  for (int bar = 1; bar <= nbBars; ++bar) {
    const ZEOMathVector direction = points[bar + 1] - points[bar];
    const double square = direction.SquareNorm();
    // Clamping keeps the foot between both ends of the bar. A bar without length would divide by
    // zero, so its start point is used.
    const double ratio = square > 0 ? std::clamp((point - points[bar]) * direction / square, 0.0, 1.0) : 0.0;
    const double distance = point.SquareDistanceTo(points[bar] + ratio * direction);
    // On equal distances the earlier bar stays. A point nearest to an inner vertex can thus be
    // returned as the end of one bar instead of the start of the next, with a local parameter
    // other than 0.
    if (least >= 0 && distance >= least) continue;
    least = distance;
    param.Set(&curve, bar, ratio * direction.Norm());
  }
  // Fails if the curve has fewer than two points and therefore no bar.
  return least >= 0 ? S_OK : E_FAIL;
}

HRESULT FindNearestParam(const ZEOEdge& edge, const ZEOMathPoint& point, ZEOCrvParam& param) {
  if (const ZEOGeoPolyCurve* polyCurve = edge.GetPolyCurve()) return FindNearestParam(*polyCurve, point, param);
  const ZEOCurve* curve = ZEOKVXCast<ZEOCurve>(edge.GetGeometry());
  ZEOCrvParam start, end;
  if (!curve || edge.GetParams(start, end) != S_OK) return E_FAIL;
  // The limits are sorted because the start of an edge may have the greater parameter of the two.
  return curve->ProjectPoint(point, ZEOCrvLimits(std::min(start, end), std::max(start, end)), param);
}

// Returns the surface's own normal at its position nearest to the point.
HRESULT EvalSurfaceNormalAtPoint(const ZEOGeometry* surface, const ZEOMathPoint& point, ZEOMathDirection& normal) {
  if (const auto* polySurface = ZEOKVXCast<ZEOGeoPolySurface>(surface)) {
    ZEOPolySurfParam param;
    // Only negative codes count as a failed projection; S_FALSE still lets the normal be evaluated
    // at the parameter found.
    return polySurface->ProjectPoint(point, param) < 0 ? E_FAIL : polySurface->EvalNormal(param, normal);
  }
  const auto* exactSurface = ZEOKVXCast<ZEOSurface>(surface);
  ZEOSurLimits limits;
  ZEOSurParam param;
  if (!exactSurface || exactSurface->GetLimits(limits) < 0) return E_FAIL;
  return exactSurface->ProjectPoint(point, limits, param) < 0 ? E_FAIL : exactSurface->EvalNormal(param, normal);
}

// Returns the normal of the triangle at a bar of the mesh, or the mean of both triangles if the bar lies inside the
// mesh.
HRESULT EvalNormalAtBar(const ZEOGeoPolySurface& surface, int a, int b, ZEOMathDirection& normal) {
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> neighborhood;
  const ZEOIPolyMesh& mesh = *surface.GetMesh();
  ZEORawCollint triangles;
  mesh.GetVertexFacetNeighborhood(neighborhood.Out());
  if (ZEOPolyMeshGetFacetNeighborsOfBar(mesh, *neighborhood, a, b, triangles) != S_OK) return E_FAIL;
  ZEOMathVector sum;
  for (const int triangle : triangles) {
    int vertices[3];
    mesh.GetTriangle(triangle, vertices);
    // Equal weights give the centre of the triangle, away from the bars and vertices that it
    // shares with its neighbours.
    const double weights[3] = {1.0 / 3, 1.0 / 3, 1.0 / 3};
    ZEOPolyMeshPointDef centre;
    centre.SetTriangle(triangle, vertices, weights);
    ZEOMathDirection ofTriangle;
    // A triangle whose normal can't be evaluated is left out, so that the other one decides alone.
    if (surface.EvalNormal(ZEOPolySurfParam(centre, &surface), ofTriangle) == S_OK) sum = sum + ofTriangle;
  }
  // The sum is zero if no triangle gave a normal or if two opposite ones cancel out, and then
  // there is no direction to return. Otherwise (0,0,1) and (0,1,0) add up to (0,1,1), halfway
  // between both.
  if (sum.SquareNorm() == 0) return E_FAIL;
  normal = ZEOMathDirection(sum);
  return S_OK;
}

// Evaluates the normal at a position of an edge's curve that follows the vertices of a polyhedral surface.
HRESULT EvalNormalOnVertexLine(const ZEOGeoPolyCurveOnSurface& curve, const ZEOCrvParam& param,
                               ZEOMathDirection& normal) {
  // A local parameter of 0 is exactly at a vertex, where the curve itself gives the normal. Any
  // other position lies on the bar between two successive vertices: arc 3 with local parameter 0.5
  // uses the third and fourth vertex of the line.
  if (param.GetLocalParam() == 0) return curve.EvalNormal(param, normal);
  const ZEOIPolySurfaceVertexLine& line = *curve.GetVertexLine();
  const int bar = param.GetArcNumber();
  return EvalNormalAtBar(*curve.GetSurface(), line.GetVertexId(bar), line.GetVertexId(bar + 1), normal);
}

// Prefers the edge's curve on this face, since it leads to the place on the surface without a
// projection. Projecting the point of the edge is the last resort.
HRESULT EvalSurfaceNormalOnEdge(const ZEOFace& face, const ZEOEdge& edge, const ZEOCrvParam& param,
                                ZEOMathDirection& normal) {
  const ZEOGeometry* onFace = edge.GetCurveOnFace(face, ZEOOrientationUnknown);
  if (const auto* exactLine = ZEOKVXCast<ZEOCurveOnSurface>(onFace)) {
    ZEOSurParam place;  // has a valid u even at the apex of a cone
    return exactLine->EvalSurParam(param, place) < 0 ? E_FAIL : exactLine->GetSurface()->EvalNormal(place, normal);
  }
  const auto* onSurface = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(onFace);
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  ZEOCrvParam converted;
  // The parameter refers to the edge's own curve, so it must be converted before the line on this
  // face can use it. If a step fails, control goes on to the projection below.
  if (onSurface && curve && curve->ConvertParam(param, *onSurface, converted) == S_OK &&
      EvalNormalOnVertexLine(*onSurface, converted, normal) == S_OK) {
    return S_OK;
  }
  ZEOMathPoint point;
  return EvalPoint(edge, param, point) < 0 ? E_FAIL : EvalSurfaceNormalAtPoint(face.GetGeometry(), point, normal);
}

// Converts the normal of the surface into that of the face.
HRESULT Orient(const ZEOFace& face, ZEOMathDirection& normal) {
  // Preset to 1, which leaves the normal as it is; only -1 reverses it. The result is S_OK in
  // either case, so callers can return this call directly.
  short orientation = 1;
  face.GetGeometry(&orientation);
  if (orientation == -1) normal.Reverse();
  return S_OK;
}

}  // namespace

HRESULT ZEOTopMathEvalToolKit::EvalPointOnEdge(const ZEOEdge& edge, double ratio, ZEOMathPoint& point) {
  ZEOCrvParam start, end, param;
  if (edge.GetParams(start, end) != S_OK) return E_FAIL;
  // The ratio refers to the part of the curve between the edge's own start and end, not to the
  // whole curve.
  param.SetParam(ratio, start, end);
  return EvalPoint(edge, param, point);
}

HRESULT ZEOTopMathEvalToolKit::EvalPointAndTangentOnEdge(const ZEOEdge& edge, double ratio, ZEOMathPoint& point,
                                                         ZEOMathDirection& tangent) {
  ZEOCrvParam start, end, param;
  if (edge.GetParams(start, end) != S_OK) return E_FAIL;
  param.SetParam(ratio, start, end);
  // The tangent comes first, so the point stays untouched if there is none.
  return EvalTangentOnEdge(edge, param, tangent) == S_OK ? EvalPoint(edge, param, point) : E_FAIL;
}

HRESULT ZEOTopMathEvalToolKit::EvalTangentOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param,
                                                 ZEOMathDirection& tangent) {
  ZEOMathVector vector;
  if (!edge.EvalTangent(param, vector)) return E_FAIL;
  tangent = ZEOMathDirection(vector);
  return S_OK;
}

HRESULT ZEOTopMathEvalToolKit::EvalTangentOnEdge(const ZEOEdge& edge, const ZEOVertex& vertex,
                                                 ZEOMathDirection& tangent) {
  ZEOCrvParam param;
  return GetParamAtVertex(edge, vertex, param) == S_OK ? EvalTangentOnEdge(edge, param, tangent) : E_FAIL;
}

HRESULT ZEOTopMathEvalToolKit::EvalTangentOnEdge(const ZEOEdge& edge, short end, ZEOMathDirection& tangent) {
  ZEOCrvParam param;
  return GetParamAtEnd(edge, end, param) == S_OK ? EvalTangentOnEdge(edge, param, tangent) : E_FAIL;
}

HRESULT ZEOTopMathEvalToolKit::EvalNormalOnFace(const ZEOFace& face, const ZEOEdge& edge, const ZEOCrvParam& param,
                                                ZEOMathDirection& normal) {
  short side = 0;
  // Normals are given only along edges that bound the face. The side is needed for the call but
  // has no influence on the result.
  if (!edge.IsBounding(face, side)) return E_FAIL;
  return EvalSurfaceNormalOnEdge(face, edge, param, normal) == S_OK ? Orient(face, normal) : E_FAIL;
}

HRESULT ZEOTopMathEvalToolKit::EvalNormalOnFace(const ZEOFace& face, const ZEOEdge& edge, const ZEOVertex& vertex,
                                                ZEOMathDirection& normal) {
  ZEOCrvParam param;
  return GetParamAtVertex(edge, vertex, param) == S_OK ? EvalNormalOnFace(face, edge, param, normal) : E_FAIL;
}

HRESULT ZEOTopMathEvalToolKit::EvalNormalOnFace(const ZEOFace& face, const ZEOEdge& edge, const ZEOMathPoint& point,
                                                ZEOMathDirection& normal) {
  ZEOCrvParam param;
  // The point needn't lie on the edge: the normal is evaluated at the position of the edge nearest
  // to it.
  return FindNearestParam(edge, point, param) == S_OK ? EvalNormalOnFace(face, edge, param, normal) : E_FAIL;
}

HRESULT ZEOTopMathEvalToolKit::EvalNormalOnFace(const ZEOFace& face, const ZEOSurParam& param,
                                                ZEOMathDirection& normal) {
  const ZEOGeoPolySurface* polySurface = face.GetPolySurface();
  const ZEOSurface* surface = ZEOKVXCast<ZEOSurface>(face.GetGeometry());
  HRESULT result = E_FAIL;
  if (polySurface) {
    // On a polyhedral surface the parameter is read as a mesh point and bound to this surface; on
    // an exact one it is used directly.
    result = polySurface->EvalNormal(ZEOPolySurfParam(param.GetMeshPoint(), polySurface), normal);
  } else if (surface) {
    result = surface->EvalNormal(param, normal);
  }
  return result == S_OK ? Orient(face, normal) : E_FAIL;
}

HRESULT ZEOTopMathEvalToolKit::EvalOnFaceFromEdge(const ZEOFace& face, const ZEOEdge& edge, const ZEOCrvParam& param,
                                                  ZEOMathPoint& point, ZEOMathDirection& tangent,
                                                  ZEOMathDirection& normal) {
  // Local copies keep the caller's point and tangent unchanged until the normal has succeeded too.
  // The normal is written directly and has no such guarantee.
  ZEOMathPoint edgePoint;
  ZEOMathDirection edgeTangent;
  if (EvalPoint(edge, param, edgePoint) < 0 || EvalTangentOnEdge(edge, param, edgeTangent) < 0) return E_FAIL;
  if (EvalNormalOnFace(face, edge, param, normal) < 0) return E_FAIL;
  point = edgePoint;
  tangent = edgeTangent;
  return S_OK;
}

// Returns 1 or 0 instead of an HRESULT. The normal ignores the orientation of the face, and the
// point is written only if both values were found.
unsigned char ZEOTopMathEvalToolKit::EstimateCenterPointAndNormalOnFaceSupport(const ZEOFace& face, ZEOMathPoint& point,
                                                                               ZEOMathDirection& normal) {
  ZEOMathPoint centre;
  if (face.GetInnerPoint(centre) != S_OK) return 0;
  if (EvalSurfaceNormalAtPoint(face.GetGeometry(), centre, normal) != S_OK) return 0;
  point = centre;
  return 1;
}

HRESULT ZEOTopMathEvalToolKit::EvalPointAndNormalInFace(const ZEOFace& face, ZEOMathPoint& point,
                                                        ZEOMathDirection& normal) {
  // Takes the estimate for the support and adds what it leaves out, the orientation of the face.
  return EstimateCenterPointAndNormalOnFaceSupport(face, point, normal) ? Orient(face, normal) : E_FAIL;
}
