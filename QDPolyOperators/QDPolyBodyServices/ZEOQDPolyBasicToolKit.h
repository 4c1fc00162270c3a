#pragma once

#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"

class ZEOGeoFactory;
class ZEOGeoPolyFactory;
class ZEOGeoPolyCurve;
class ZEOGeoPolyPointOnCurve;
class ZEOGeoPolyPointOnSurface;
class ZEOGeoPolySurface;
class ZEOIPolyPoint;
class ZEOMapOfPtrToInt;
class ZEOMathPlane;
class ZEOMathTransformation;
class ZEOPlane;
class ZEOTolerance;

// Builds bodies and cells, and answers questions about topology. It is cheap to create, on the stack or as a member.
// The factory owns what it creates.
class ZEO_OPERATORS_API ZEOQDPolyBasicToolKit {
 public:
  ZEOQDPolyBasicToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyBasicToolKit(const ZEOQDPolyBasicToolKit&) = delete;
  ZEOQDPolyBasicToolKit& operator=(const ZEOQDPolyBasicToolKit&) = delete;
  virtual ~ZEOQDPolyBasicToolKit();

  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration);

  // Creates a body of the given cells, which it shares. Connected volumes become a lump, faces a shell, edges a wire.
  // `orientations` has an entry for each cell; without it, all are 1. If the orientations of two neighbours contradict
  // each other, one is reversed with `check`; without `check`, there is no body. `domains` receives the new domains.
  // Returns null on failure.
  ZEOBody* CreateBodyFromListOfCells(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations = nullptr,
                                     ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                     unsigned char freeze = 0) const;
  ZEOBody* CreateBodyFromListOfCells(const std::derived_from<ZEOQDPolyOrientedCells> auto& cells,
                                     ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                     unsigned char freeze = 0) const {
    return CreateBodyFromListOfCells(cells.cells, &cells.orientations, domains, check, freeze);
  }
  // Creates a body of cells of a checked body, and gives it the geometric label of that body.
  ZEOBody* CreateBodyFromListOfBodyCells(const ZEOBody& source, const ZEOListPtrZEOCell& cells,
                                         const ZEORawCollint* orientations = nullptr,
                                         ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                         unsigned char freeze = 0) const;
  ZEOBody* CreateBodyFromListOfBodyCells(const ZEOBody& source,
                                         const std::derived_from<ZEOQDPolyOrientedCells> auto& cells,
                                         ZEOListPtrZEODomain* domains = nullptr) const {
    return CreateBodyFromListOfBodyCells(source, cells.cells, &cells.orientations, domains);
  }
  // Returns 1 if there is no label.
  HRESULT PropagateBodyGeoLabel(const ZEOBody& from, ZEOBody& to) const;

  // Creates one body of the cells of all bodies, with common cells only once. For a single body, returns 1 and creates
  // none. Returns E_FAIL without bodies, and if some are polyhedral and others exact.
  HRESULT MergeBodiesSharingCells(const ZEOListPtrZEOBody& bodies, ZEOBody*& merged) const;

  ZEOVertex* BuildPolyVertexInSpace(const ZEOMathPoint& position) const;
  // Creates an edge with its ends and its geometry.
  ZEOEdge* CreateEdge(ZEOVertex& start, ZEOVertex& end, ZEOGeometry& curve, short orientation) const;
  // Returns null if the vertices are the same, closer than the resolution, or not polyhedral.
  ZEOEdge* BuildLinearEdgeBetweenPolyVertices(ZEOVertex* const vertices[2]) const;
  HRESULT BuildLinearBodyBetweenPolyVertices(ZEOVertex* const vertices[2], ZEOBody*& body,
                                             ZEOEdge** edge = nullptr) const;
  // Creates an exact body of one face with the limits of the plane. Always returns 0: `body` is null on failure.
  HRESULT BuildPlanarBody(ZEOPlane& plane, ZEOBody*& body) const;

  // Create a copy with the same faces in opposite orientations. Return null if the object isn't polyhedral or has no
  // faces.
  ZEOShell* CreateShellWithReverseOrientation(const ZEOShell& shell) const;
  ZEOBody* CreateShellBodyWithReverseOrientation(const ZEOBody& body) const;

  // Normals and tangents. `mode` defines to what their direction refers: 0 to the surface or curve, 1 to the face or
  // edge, 2 to the face or edge as it is used in the body. Cells and directions are in parallel lists.

  // Computes the normals of all faces at an edge: one list for each face, with one normal for each parameter. If
  // `params` is null or empty, all points of the edge are used, in its direction, and an empty list receives their
  // parameters. Returns 1 if there are no faces.
  HRESULT EvalNormalsAlongEdge(const ZEOEdge& edge, const ZEOBody& body, ZEOListValZEOCrvParam* params,
                               ZEOListPtrZEOFace& faces, std::vector<ZEOListValZEOMathDirection>& normals,
                               int mode) const;
  // Returns E_FAIL if there are no faces.
  HRESULT EvalNormalsAtParamOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param, const ZEOBody& body,
                                   ZEOListPtrZEOFace& faces, ZEOListValZEOMathDirection& normals, int mode) const;
  // Computes the mean normal of the faces for each parameter.
  HRESULT AverageNormalsOnShellAlongEdge(const ZEOEdge& edge, const ZEOBody& body, ZEOListValZEOCrvParam* params,
                                         ZEOListValZEOMathDirection& normals) const;
  // Leaves out faces that are folded onto themselves at the vertex. Returns 1 in the modes 0 and 1, also on success.
  HRESULT EvalNormalsAtVertex(const ZEOVertex& vertex, const ZEOBody& body, ZEOListPtrZEOFace& faces,
                              ZEOListValZEOMathDirection& normals, int mode) const;
  HRESULT EvalTangentAtParamOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param, const ZEOBody& body,
                                   ZEOMathDirection& tangent, int mode) const;
  // Computes one tangent, or two at an inner point of a polyline: before and after it.
  HRESULT EvalDiscreteTangentsAtParamOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param, const ZEOBody& body,
                                            int& count, ZEOMathDirection tangents[2], int mode) const;
  // An edge whose both ends are at the vertex is listed twice. In mode 2, returns E_FAIL if an edge is used twice in
  // the body.
  HRESULT EvalTangentsAtVertex(const ZEOVertex& vertex, const ZEOBody& body, ZEOListPtrZEOEdge& edges,
                               ZEOListValZEOMathDirection& tangents, int mode) const;

  // Returns E_FAIL if the normals cancel each other.
  static HRESULT ComputeAverageOfNormals(const ZEOListValZEOMathDirection& normals, ZEOMathDirection& average);
  // Calls the function of `ZEOQDPolyMiscellaneous`, with a larger tolerance for parallel directions.
  HRESULT ComputeTransfoMatrix(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                               ZEOMathTransformation& transformation,
                               const ZEOMathDirection* direction = nullptr) const;

  // Points on curves and surfaces.

  // Returns 1 if `second` is after `first` by more than the tolerance, -1 if it is before it, 0 if they are equal, and
  // 99 if they are on different curves.
  static int CompareTwoCrvParam(const ZEOCrvParam& first, const ZEOCrvParam& second, double tolerance);
  // If a point of the polyline is close to the parameter, that point is used.
  ZEOGeoPolyPointOnCurve* CreatePolyPointOnCurve(ZEOGeoPolyCurve& curve, const ZEOCrvParam& param) const;
  // Takes a point that was made on the polyline of the curve. Returns null for any other.
  ZEOGeoPolyPointOnCurve* CreatePolyPointOnCurve(ZEOGeoPolyCurve& curve, ZEOIPolyPoint& point,
                                                 ZEOCrvParam* param = nullptr) const;
  // Creates the nearest point of the surface. Returns null if it is farther away than `maxDistance`.
  ZEOGeoPolyPointOnSurface* CreatePolyPointOnSurface(ZEOGeoPolySurface& surface, const ZEOMathPoint& point,
                                                     const double* maxDistance = nullptr) const;

  // How cells are used in a body.

  // Lists the cells of the body's shells, for a wire body its edges, and for a mixed body both, with their
  // orientations. Cells that are used twice get 0.
  static void BuildMapOfHighCellsToOriInBody(const ZEOBody& body, ZEOMapOfPtrToInt& orientations);
  // Returns 0 for a face between two volumes, and 2 if the side is unknown.
  static short RetrieveFaceSideInBody(const ZEOCell& face, const ZEOBody& body);
  static short RetrieveHighCellSideInBody(const ZEOCell& cell, const ZEOBody& body) {
    return RetrieveFaceSideInBody(cell, body);
  }
  // Return whether the edge or vertex is on the free border of the body's shells.
  static unsigned char IsEdgeBoundingSupport(const ZEOBody& body, const ZEOEdge& edge);
  static unsigned char IsVertexBoundingSupport(const ZEOBody& body, const ZEOVertex& vertex);
  // Returns whether the body is an infinite plane. Also gets the plane, and the orientation of the face on it (0 if
  // there is none).
  static unsigned char IsInfinitePlanarSurface(const ZEOBody* body, ZEOMathPlane* plane = nullptr,
                                               int* orientation = nullptr);
  // Add the ends of wires to the counts of their vertices. A closed wire has two ends at one vertex. `hasFreeEnd`
  // becomes 1 if a vertex is left with one end. Return E_FAIL for a body that has other domains than wires.
  static HRESULT GetWireExtremitiesValence(const ZEOBody& body, ZEOMapOfPtrToInt& valences,
                                           unsigned char* hasFreeEnd = nullptr);
  static HRESULT GetWireExtremitiesValence(const ZEOListPtrZEODomain& domains, ZEOMapOfPtrToInt& valences,
                                           unsigned char* hasFreeEnd = nullptr);

  // Reports the cells of a working body as deleted, before the body is removed: its cells of that dimension (by default
  // its own) and their free boundary, for a solid its faces.
  HRESULT DeleteReportingBodyCellsFromJournal(const ZEOBody& body, ZEOKVXJournalList& journal,
                                              int dimension = -1) const;
  // Reports the edges of the wires and the end vertices of the open ones as deleted, in one item.
  static void DeleteReportingWireCellsFromJournal(const ZEOBody& body, ZEOKVXJournalList& journal,
                                                  unsigned char keepVertices, unsigned char keepEdges);

 protected:
  // Turn directions of curves and surfaces into those of their cells, with a body into those of the cells as they are
  // used there. Return 1 if the lists are empty or of different lengths, and E_FAIL if the body uses a cell in both
  // orientations.
  static HRESULT UpdateCurveTangentVsTopo(const ZEOBody* body, const ZEOEdge& edge, ZEOMathDirection& tangent);
  static HRESULT UpdateCurveTangentsVsTopo(const ZEOBody* body, const ZEOListPtrZEOEdge& edges,
                                           ZEOListValZEOMathDirection& tangents);
  static HRESULT UpdateSurfNormalsVsTopo(const ZEOBody* body, const ZEOListPtrZEOFace& faces,
                                         ZEOListValZEOMathDirection& normals);
  // Turns normals of faces into those of the faces as the body uses them. Returns the same codes as the functions
  // above.
  static HRESULT UpdateFaceNormalsVsBody(const ZEOBody& body, const ZEOListPtrZEOFace& faces,
                                         ZEOListValZEOMathDirection& normals);

  // Gets the parameters of all points of a polyhedral edge, or of the ends of an exact one, in the direction of the
  // edge.
  static void GetParamsAlongEdge(const ZEOEdge& edge, ZEOListValZEOCrvParam& params);
  // Convert the lists of an evaluation along an edge that returned `result` into single normals, or into the means over
  // the faces. All outputs are empty on failure.
  static HRESULT TakeSingleNormals(HRESULT result, const std::vector<ZEOListValZEOMathDirection>& normalsOfFaces,
                                   ZEOListPtrZEOFace& faces, ZEOListValZEOMathDirection& normals);
  static HRESULT TakeAverageNormals(HRESULT result, const std::vector<ZEOListValZEOMathDirection>& normalsOfFaces,
                                    ZEOListValZEOMathDirection& normals);

  ZEOGeoPolyFactory& _GeoPolyFactory;
  ZEOGeoFactory* _GeoFactory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;  // may be null
  mutable ZEOTopMathEvalToolKit _EvalToolKit;

  // Tolerances of the factory.
  const ZEOTolerance* _Tolerance;
  double _Resolution;
  double _SquareResolution;
  double _EpsgForLengthTest;
  double _LargeEpsgForLengthTest;
};
