#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOCrvParam;
class ZEOEdge;
class ZEOFace;
class ZEOMathDirection;
class ZEOMathPoint;
class ZEOSoftwareConfiguration;
class ZEOSurParam;
class ZEOTolerance;
class ZEOVertex;

// Evaluates points, tangents and normals on exact and polyhedral cells. Tangents point along the EDGE and normals are
// those of the FACE: the cell's orientation on its geometry is already applied. Tangents and normals have length 1.
// After E_FAIL, outputs aren't changed.
class ZEO_KERNEL_API ZEOTopMathEvalToolKit {
 public:
  // Tolerance and configuration have no effect.
  ZEOTopMathEvalToolKit(const ZEOTolerance&, ZEOSoftwareConfiguration*) {}
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration*) {}

  // `ratio` is a ratio of lengths: 0 at the start vertex, 1 at the end vertex.
  HRESULT EvalPointOnEdge(const ZEOEdge& edge, double ratio, ZEOMathPoint& point);
  HRESULT EvalPointAndTangentOnEdge(const ZEOEdge& edge, double ratio, ZEOMathPoint& point, ZEOMathDirection& tangent);

  HRESULT EvalTangentOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param, ZEOMathDirection& tangent);
  HRESULT EvalTangentOnEdge(const ZEOEdge& edge, const ZEOVertex& vertex, ZEOMathDirection& tangent);
  // `end` is 1 for the start, -1 for the end. For closed edges, whose only vertex is both.
  HRESULT EvalTangentOnEdge(const ZEOEdge& edge, short end, ZEOMathDirection& tangent);

  // Evaluate the normal on the border of a face; the edge must bound the face. On a polyhedral face only triangles of
  // this face are used. At a point of the polyline, the vertex normals of the mesh are used if it has any.
  HRESULT EvalNormalOnFace(const ZEOFace& face, const ZEOEdge& edge, const ZEOCrvParam& param,
                           ZEOMathDirection& normal);
  HRESULT EvalNormalOnFace(const ZEOFace& face, const ZEOEdge& edge, const ZEOVertex& vertex, ZEOMathDirection& normal);
  // Uses the position on the edge that is nearest to the point.
  HRESULT EvalNormalOnFace(const ZEOFace& face, const ZEOEdge& edge, const ZEOMathPoint& point,
                           ZEOMathDirection& normal);
  HRESULT EvalNormalOnFace(const ZEOFace& face, const ZEOSurParam& param, ZEOMathDirection& normal);
  HRESULT EvalOnFaceFromEdge(const ZEOFace& face, const ZEOEdge& edge, const ZEOCrvParam& param, ZEOMathPoint& point,
                             ZEOMathDirection& tangent, ZEOMathDirection& normal);

  // Finds a point inside the face, and the normal of the SURFACE there, whatever the face's orientation on it. Returns
  // 0 on failure.
  unsigned char EstimateCenterPointAndNormalOnFaceSupport(const ZEOFace& face, ZEOMathPoint& point,
                                                          ZEOMathDirection& normal);
  // Finds a point inside the face, and the normal of the FACE there.
  HRESULT EvalPointAndNormalInFace(const ZEOFace& face, ZEOMathPoint& point, ZEOMathDirection& normal);
};
