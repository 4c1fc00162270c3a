#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOGeoPolyCurve;
class ZEOMathLine;
class ZEOMathOBB;
class ZEOMathPlane;
class ZEOSoftwareConfiguration;
class ZEOSurParam;

// Small geometric questions about boxes, polyhedral curves, and vertices on polyhedral faces. Configurations may be
// null, and so may outputs given by pointer.
class ZEO_OPERATORS_API ZEOQDPolyBasicGeoServices {
 public:
  // The dimension of a thing: 0 point, 1 line, 2 plane, 3 volume, by the lengths of its oriented box that exceed the
  // tolerance; -1 without box. Only the output of that dimension is written; the line runs from end to end.

  static int ComputeMinimalBoxDimension(ZEOSoftwareConfiguration*, const ZEOMathOBB& box, double tolerance,
                                        ZEOMathPoint* point, ZEOMathLine* line, ZEOMathPlane* plane);
  static int ComputeMinimalTopoBoxDimension(ZEOSoftwareConfiguration* configuration, const ZEOTopology& topology,
                                            double tolerance, ZEOMathPoint* point, ZEOMathLine* line,
                                            ZEOMathPlane* plane, ZEOMathOBB* box = nullptr);
  // Of all cells together.
  static int ComputeMinimalTopoBoxDimension(ZEOSoftwareConfiguration* configuration, const ZEOListPtrZEOCell& cells,
                                            const ZEORawCollint& orientations, double tolerance, ZEOMathPoint* point,
                                            ZEOMathLine* line, ZEOMathPlane* plane, ZEOMathOBB* box = nullptr);
  // Yes when the topology has that dimension.
  static unsigned char RetrieveEquivalentPoint(ZEOSoftwareConfiguration* configuration, const ZEOTopology& topology,
                                               double tolerance, ZEOMathPoint& point);
  static unsigned char RetrieveEquivalentLine(ZEOSoftwareConfiguration* configuration, const ZEOTopology& topology,
                                              double tolerance, ZEOMathLine& line);
  static unsigned char RetrieveEquivalentPlane(ZEOSoftwareConfiguration* configuration, const ZEOTopology& topology,
                                               double tolerance, ZEOMathPlane& plane);

  // Along the length that exceeds both others, from end to end; no when there is none.
  static unsigned char ComputeMedialAxis(ZEOSoftwareConfiguration*, const ZEOMathOBB& box, double tolerance,
                                         ZEOMathLine& line);
  // Through the centre, across the length that both others exceed; no when there is none.
  static unsigned char ComputeMedianPlane(ZEOSoftwareConfiguration*, const ZEOMathOBB& box, double tolerance,
                                          ZEOMathPlane& plane);

  // No point of its vertices, polylines or meshes lies farther from the plane. No for volumes, for bodies of mixed
  // dimension, and for other domains than shells and wires.
  static unsigned char IsTopologyOnPlane(ZEOSoftwareConfiguration*, const ZEOTopology& topology, double tolerance,
                                         const ZEOMathPlane& plane);

  // Places on a polyhedral curve. The flags are -1 at the start of the curve, 1 at its end, 0 between.

  // The nearest places, all at the same distance; with a single parameter no when there are several.
  static unsigned char ProjectPointOnPolyCurve(ZEOSoftwareConfiguration*, const ZEOMathPoint& point,
                                               const ZEOGeoPolyCurve& curve, double& distance,
                                               ZEOListValZEOCrvParam& params, ZEORawCollint* flags = nullptr);
  static unsigned char ProjectPointOnPolyCurve(ZEOSoftwareConfiguration* configuration, const ZEOMathPoint& point,
                                               const ZEOGeoPolyCurve& curve, double& distance, ZEOCrvParam& param,
                                               int* flag = nullptr);
  // Only on these bars, which count from 1.
  static unsigned char ProjectPointOnBars(const ZEOMathPoint& point, const ZEOGeoPolyCurve& curve, int firstBar,
                                          int lastBar, double& distance, ZEOListValZEOCrvParam& params,
                                          ZEORawCollint* flags = nullptr);
  // The nearest places, unless they are farther away than the tolerance.
  static unsigned char LocatePointOnPolyCurve(ZEOSoftwareConfiguration* configuration, const ZEOMathPoint& point,
                                              const ZEOGeoPolyCurve& curve, double tolerance,
                                              ZEOListValZEOCrvParam& params, ZEORawCollint* flags = nullptr);
  static unsigned char LocatePointOnPolyCurve(ZEOSoftwareConfiguration* configuration, const ZEOMathPoint& point,
                                              const ZEOGeoPolyCurve& curve, double tolerance, ZEOCrvParam& param,
                                              int* flag = nullptr);
  // All places over or under a point of the plane, with their heights.
  static unsigned char RetrievePolyCrvPtsFromProjectedPt(ZEOSoftwareConfiguration*, const ZEOMathPlane& plane,
                                                         const ZEOMathPoint2D& point, const ZEOGeoPolyCurve& curve,
                                                         double tolerance, ZEOListValZEOCrvParam& params,
                                                         ZEORawColldouble* heights = nullptr);

  // Where a vertex is on polyhedral cells. Lists of cells and of parameters run parallel.

  // The edges and faces that the vertex bounds in the body. 1 without edges.
  static HRESULT RetrieveParamsOnCellsBoundedByVertex(const ZEOVertex& vertex, const ZEOBody& body,
                                                      ZEOSoftwareConfiguration* configuration, ZEOListPtrZEOEdge& edges,
                                                      ZEOListValZEOCrvParam& edgeParams, ZEOListPtrZEOFace& faces,
                                                      ZEOListValZEOPolySurfParam& faceParams);
  // The cells of the body on which the vertex lies, with all that they bound. E_FAIL when it lies on none.
  static HRESULT RetrieveParamsOnCellsAtVertexlyingOn(const ZEOVertex& vertex, const ZEOBody& body,
                                                      ZEOSoftwareConfiguration* configuration, ZEOVertex*& support,
                                                      ZEOListPtrZEOEdge& edges, ZEOListValZEOCrvParam& edgeParams,
                                                      ZEOListPtrZEOFace& faces, ZEOListValZEOPolySurfParam& faceParams);
  // The faces at the place of the vertex, whether it belongs to them or not; the support is their vertex there, if any.
  static unsigned char LocateVertexOnSetOfPolyFaces(ZEOSoftwareConfiguration* configuration, const ZEOVertex* vertex,
                                                    const ZEOListPtrZEOFace& faces, double tolerance,
                                                    ZEOVertex*& support, ZEOListPtrZEOEdge& edges,
                                                    ZEOListValZEOCrvParam& edgeParams, ZEOListPtrZEOFace& facesAtVertex,
                                                    ZEOListValZEOPolySurfParam& faceParams);
  // The first of them by its rank in the list, and the first edge, if any.
  static unsigned char LocateVertexOnPolyFaces(ZEOSoftwareConfiguration* configuration, const ZEOVertex* vertex,
                                               const ZEOListPtrZEOFace& faces, double tolerance, ZEOSurParam& faceParam,
                                               int& rank, ZEOCrvParam& edgeParam, ZEOEdge*& edge);
};
