#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOGeoPolyCurve;
class ZEOMathLine;
class ZEOMathOBB;
class ZEOMathPlane;
class ZEOSoftwareConfiguration;
class ZEOSurParam;

// Small geometric questions about boxes, polyhedral curves, and vertices on polyhedral faces. Configurations and output
// pointers may be null.
class ZEO_OPERATORS_API ZEOQDPolyBasicGeoServices {
 public:
  // Compute the dimension of an object: 0 point, 1 line, 2 plane, 3 volume. It is the number of lengths of its oriented
  // box that exceed the tolerance. Return -1 if there is no box. Only the output for that dimension is written. The
  // line runs from one end of the object to the other.

  static int ComputeMinimalBoxDimension(ZEOSoftwareConfiguration*, const ZEOMathOBB& box, double tolerance,
                                        ZEOMathPoint* point, ZEOMathLine* line, ZEOMathPlane* plane);
  static int ComputeMinimalTopoBoxDimension(ZEOSoftwareConfiguration* configuration, const ZEOTopology& topology,
                                            double tolerance, ZEOMathPoint* point, ZEOMathLine* line,
                                            ZEOMathPlane* plane, ZEOMathOBB* box = nullptr);
  // For all cells together.
  static int ComputeMinimalTopoBoxDimension(ZEOSoftwareConfiguration* configuration, const ZEOListPtrZEOCell& cells,
                                            const ZEORawCollint& orientations, double tolerance, ZEOMathPoint* point,
                                            ZEOMathLine* line, ZEOMathPlane* plane, ZEOMathOBB* box = nullptr);
  // Return whether the topology has the dimension of a point, a line or a plane.
  static unsigned char RetrieveEquivalentPoint(ZEOSoftwareConfiguration* configuration, const ZEOTopology& topology,
                                               double tolerance, ZEOMathPoint& point);
  static unsigned char RetrieveEquivalentLine(ZEOSoftwareConfiguration* configuration, const ZEOTopology& topology,
                                              double tolerance, ZEOMathLine& line);
  static unsigned char RetrieveEquivalentPlane(ZEOSoftwareConfiguration* configuration, const ZEOTopology& topology,
                                               double tolerance, ZEOMathPlane& plane);

  // Computes the line through the centre of the box along its longest side, from end to end. Returns false if no side
  // is longer than both others.
  static unsigned char ComputeMedialAxis(ZEOSoftwareConfiguration*, const ZEOMathOBB& box, double tolerance,
                                         ZEOMathLine& line);
  // Computes the plane through the centre of the box, perpendicular to its shortest side. Returns false if no side is
  // shorter than both others.
  static unsigned char ComputeMedianPlane(ZEOSoftwareConfiguration*, const ZEOMathOBB& box, double tolerance,
                                          ZEOMathPlane& plane);

  // Returns whether no point of the topology's vertices, polylines or meshes is farther from the plane than the
  // tolerance. Returns false for volumes, for bodies of mixed dimension, and for domains other than shells and wires.
  static unsigned char IsTopologyOnPlane(ZEOSoftwareConfiguration*, const ZEOTopology& topology, double tolerance,
                                         const ZEOMathPlane& plane);

  // Points on a polyhedral curve. The flags are -1 at the start of the curve, 1 at its end, and 0 in between.

  // Find the nearest points of the curve, all at the same distance. With a single parameter, false is returned if there
  // are several.
  static unsigned char ProjectPointOnPolyCurve(ZEOSoftwareConfiguration*, const ZEOMathPoint& point,
                                               const ZEOGeoPolyCurve& curve, double& distance,
                                               ZEOListValZEOCrvParam& params, ZEORawCollint* flags = nullptr);
  static unsigned char ProjectPointOnPolyCurve(ZEOSoftwareConfiguration* configuration, const ZEOMathPoint& point,
                                               const ZEOGeoPolyCurve& curve, double& distance, ZEOCrvParam& param,
                                               int* flag = nullptr);
  // Looks only at the bars from `firstBar` to `lastBar`, which count from 1.
  static unsigned char ProjectPointOnBars(const ZEOMathPoint& point, const ZEOGeoPolyCurve& curve, int firstBar,
                                          int lastBar, double& distance, ZEOListValZEOCrvParam& params,
                                          ZEORawCollint* flags = nullptr);
  // Find the nearest points of the curve. Return false if they are farther away than the tolerance.
  static unsigned char LocatePointOnPolyCurve(ZEOSoftwareConfiguration* configuration, const ZEOMathPoint& point,
                                              const ZEOGeoPolyCurve& curve, double tolerance,
                                              ZEOListValZEOCrvParam& params, ZEORawCollint* flags = nullptr);
  static unsigned char LocatePointOnPolyCurve(ZEOSoftwareConfiguration* configuration, const ZEOMathPoint& point,
                                              const ZEOGeoPolyCurve& curve, double tolerance, ZEOCrvParam& param,
                                              int* flag = nullptr);
  // Finds all points of the curve above or below a point of the plane, with their heights.
  static unsigned char RetrievePolyCrvPtsFromProjectedPt(ZEOSoftwareConfiguration*, const ZEOMathPlane& plane,
                                                         const ZEOMathPoint2D& point, const ZEOGeoPolyCurve& curve,
                                                         double tolerance, ZEOListValZEOCrvParam& params,
                                                         ZEORawColldouble* heights = nullptr);

  // Positions of a vertex on polyhedral cells. Cells and parameters are in parallel lists.

  // Finds the edges and faces of the body that the vertex bounds. Returns 1 if there are no edges.
  static HRESULT RetrieveParamsOnCellsBoundedByVertex(const ZEOVertex& vertex, const ZEOBody& body,
                                                      ZEOSoftwareConfiguration* configuration, ZEOListPtrZEOEdge& edges,
                                                      ZEOListValZEOCrvParam& edgeParams, ZEOListPtrZEOFace& faces,
                                                      ZEOListValZEOPolySurfParam& faceParams);
  // Finds the cells of the body on which the vertex lies, and all cells that they bound. Returns E_FAIL if it lies on
  // none.
  static HRESULT RetrieveParamsOnCellsAtVertexlyingOn(const ZEOVertex& vertex, const ZEOBody& body,
                                                      ZEOSoftwareConfiguration* configuration, ZEOVertex*& support,
                                                      ZEOListPtrZEOEdge& edges, ZEOListValZEOCrvParam& edgeParams,
                                                      ZEOListPtrZEOFace& faces, ZEOListValZEOPolySurfParam& faceParams);
  // Finds the faces at the position of the vertex, whether it belongs to them or not. `support` receives their vertex
  // there, if there is one.
  static unsigned char LocateVertexOnSetOfPolyFaces(ZEOSoftwareConfiguration* configuration, const ZEOVertex* vertex,
                                                    const ZEOListPtrZEOFace& faces, double tolerance,
                                                    ZEOVertex*& support, ZEOListPtrZEOEdge& edges,
                                                    ZEOListValZEOCrvParam& edgeParams, ZEOListPtrZEOFace& facesAtVertex,
                                                    ZEOListValZEOPolySurfParam& faceParams);
  // Finds the first of these faces, by its rank in the list, and the first edge, if there is one.
  static unsigned char LocateVertexOnPolyFaces(ZEOSoftwareConfiguration* configuration, const ZEOVertex* vertex,
                                               const ZEOListPtrZEOFace& faces, double tolerance, ZEOSurParam& faceParam,
                                               int& rank, ZEOCrvParam& edgeParam, ZEOEdge*& edge);
};
