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

// Points, tangents and normals on exact and polyhedral cells. Tangents run along the EDGE and normals are those of the
// FACE: the cell's orientation on its geometry is applied already. Results have length 1; E_FAIL leaves the outputs as
// they were.
class ZEO_KERNEL_API ZEOTopMathEvalToolKit {
 public:
  // No evaluation depends on tolerance or configuration.
  ZEOTopMathEvalToolKit(const ZEOTolerance&, ZEOSoftwareConfiguration*) {}
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration*) {}

  // The ratio is one of lengths: 0 at the start vertex, 1 at the end vertex.
  HRESULT EvalPointOnEdge(const ZEOEdge& edge, double ratio, ZEOMathPoint& point);
  HRESULT EvalPointAndTangentOnEdge(const ZEOEdge& edge, double ratio, ZEOMathPoint& point, ZEOMathDirection& tangent);

  HRESULT EvalTangentOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param, ZEOMathDirection& tangent);
  HRESULT EvalTangentOnEdge(const ZEOEdge& edge, const ZEOVertex& vertex, ZEOMathDirection& tangent);
  // End 1 is the start, -1 the end: for closed edges, whose one vertex is both.
  HRESULT EvalTangentOnEdge(const ZEOEdge& edge, short end, ZEOMathDirection& tangent);

  // Normals on the border of a face. On a polyhedral face they come from this face's triangles alone; at a point of the
  // polyline the mesh's normal layer decides when there is one. The edge must bound the face.
  HRESULT EvalNormalOnFace(const ZEOFace& face, const ZEOEdge& edge, const ZEOCrvParam& param,
                           ZEOMathDirection& normal);
  HRESULT EvalNormalOnFace(const ZEOFace& face, const ZEOEdge& edge, const ZEOVertex& vertex, ZEOMathDirection& normal);
  // At the place of the edge that is nearest to the point.
  HRESULT EvalNormalOnFace(const ZEOFace& face, const ZEOEdge& edge, const ZEOMathPoint& point,
                           ZEOMathDirection& normal);
  HRESULT EvalNormalOnFace(const ZEOFace& face, const ZEOSurParam& param, ZEOMathDirection& normal);
  HRESULT EvalOnFaceFromEdge(const ZEOFace& face, const ZEOEdge& edge, const ZEOCrvParam& param, ZEOMathPoint& point,
                             ZEOMathDirection& tangent, ZEOMathDirection& normal);

  // A point in the face and there the SURFACE's normal, whatever the face's orientation on it. Yes or no.
  unsigned char EstimateCenterPointAndNormalOnFaceSupport(const ZEOFace& face, ZEOMathPoint& point,
                                                          ZEOMathDirection& normal);
  // The same point with the FACE's normal.
  HRESULT EvalPointAndNormalInFace(const ZEOFace& face, ZEOMathPoint& point, ZEOMathDirection& normal);
};
