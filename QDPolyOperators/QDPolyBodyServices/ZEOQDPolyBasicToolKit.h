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

// Builds bodies and cells and answers questions on topology. Cheap to make: on the stack, or as a member of whoever
// needs it for long. What it creates belongs to the factory.
class ZEO_OPERATORS_API ZEOQDPolyBasicToolKit {
 public:
  ZEOQDPolyBasicToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyBasicToolKit(const ZEOQDPolyBasicToolKit&) = delete;
  ZEOQDPolyBasicToolKit& operator=(const ZEOQDPolyBasicToolKit&) = delete;
  virtual ~ZEOQDPolyBasicToolKit();

  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration);

  // A new body of the given cells, which it shares: volumes that hang together become a lump, faces a shell, edges a
  // wire. One orientation for each cell, without list 1 for all. Where two neighbours contradict each other, `check`
  // turns one of them; without it there is no body. The list receives the new domains. Null on failure.
  ZEOBody* CreateBodyFromListOfCells(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations = nullptr,
                                     ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                     unsigned char freeze = 0) const;
  ZEOBody* CreateBodyFromListOfCells(const std::derived_from<ZEOQDPolyOrientedCells> auto& cells,
                                     ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                     unsigned char freeze = 0) const {
    return CreateBodyFromListOfCells(cells.cells, &cells.orientations, domains, check, freeze);
  }
  // The same for cells of a checked body: the new one has its geometric label.
  ZEOBody* CreateBodyFromListOfBodyCells(const ZEOBody& source, const ZEOListPtrZEOCell& cells,
                                         const ZEORawCollint* orientations = nullptr,
                                         ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                         unsigned char freeze = 0) const;
  ZEOBody* CreateBodyFromListOfBodyCells(const ZEOBody& source,
                                         const std::derived_from<ZEOQDPolyOrientedCells> auto& cells,
                                         ZEOListPtrZEODomain* domains = nullptr) const {
    return CreateBodyFromListOfBodyCells(source, cells.cells, &cells.orientations, domains);
  }
  // 1 when there is no label.
  HRESULT PropagateBodyGeoLabel(const ZEOBody& from, ZEOBody& to) const;

  // One body of the cells of all bodies, common cells once. 1 and no body for a single one; E_FAIL without bodies, and
  // for polyhedral and exact ones together.
  HRESULT MergeBodiesSharingCells(const ZEOListPtrZEOBody& bodies, ZEOBody*& merged) const;

  ZEOVertex* BuildPolyVertexInSpace(const ZEOMathPoint& position) const;
  // A polyhedral edge with its ends and its geometry.
  ZEOEdge* CreateEdge(ZEOVertex& start, ZEOVertex& end, ZEOGeometry& curve, short orientation) const;
  // Null for vertices that are the same, lie closer than the resolution, or are not polyhedral.
  ZEOEdge* BuildLinearEdgeBetweenPolyVertices(ZEOVertex* const vertices[2]) const;
  HRESULT BuildLinearBodyBetweenPolyVertices(ZEOVertex* const vertices[2], ZEOBody*& body,
                                             ZEOEdge** edge = nullptr) const;
  // An exact body of one face with the limits of the plane. Always 0: the body is null when it could not be made.
  HRESULT BuildPlanarBody(ZEOPlane& plane, ZEOBody*& body) const;

  // The same faces with opposite orientations. Null for what is not polyhedral or has no shell.
  ZEOShell* CreateShellWithReverseOrientation(const ZEOShell& shell) const;
  ZEOBody* CreateShellBodyWithReverseOrientation(const ZEOBody& body) const;

  // Normals and tangents. The mode tells which way they point: 0 as the surface or curve, 1 as the face or edge, 2 as
  // the face or edge is used in the body. Lists of cells and of directions run parallel.

  // The normals of all faces at an edge: one list for each face, one normal for each parameter. Without parameters, or
  // with an empty list, which then receives them, those of all points of the edge in its direction. 1 without faces.
  HRESULT EvalNormalsAlongEdge(const ZEOEdge& edge, const ZEOBody& body, ZEOListValZEOCrvParam* params,
                               ZEOListPtrZEOFace& faces, std::vector<ZEOListValZEOMathDirection>& normals,
                               int mode) const;
  // E_FAIL without faces.
  HRESULT EvalNormalsAtParamOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param, const ZEOBody& body,
                                   ZEOListPtrZEOFace& faces, ZEOListValZEOMathDirection& normals, int mode) const;
  // The means over the faces, one for each parameter.
  HRESULT AverageNormalsOnShellAlongEdge(const ZEOEdge& edge, const ZEOBody& body, ZEOListValZEOCrvParam* params,
                                         ZEOListValZEOMathDirection& normals) const;
  // Leaves out faces that are folded onto themselves at the vertex. 1 when the walk around the vertex is complete.
  HRESULT EvalNormalsAtVertex(const ZEOVertex& vertex, const ZEOBody& body, ZEOListPtrZEOFace& faces,
                              ZEOListValZEOMathDirection& normals, int mode) const;
  HRESULT EvalTangentAtParamOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param, const ZEOBody& body,
                                   ZEOMathDirection& tangent, int mode) const;
  // Two tangents, before and after, at an inner point of a polyline.
  HRESULT EvalDiscreteTangentsAtParamOnEdge(const ZEOEdge& edge, const ZEOCrvParam& param, const ZEOBody& body,
                                            int& count, ZEOMathDirection tangents[2], int mode) const;
  // Each end of an edge at the vertex once. In mode 2 no edge may have two faces.
  HRESULT EvalTangentsAtVertex(const ZEOVertex& vertex, const ZEOBody& body, ZEOListPtrZEOEdge& edges,
                               ZEOListValZEOMathDirection& tangents, int mode) const;

  // E_FAIL when they cancel.
  static HRESULT ComputeAverageOfNormals(const ZEOListValZEOMathDirection& normals, ZEOMathDirection& average);
  // That of ZEOQDPolyMiscellaneous, which takes directions for parallel earlier here.
  HRESULT ComputeTransfoMatrix(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                               ZEOMathTransformation& transformation,
                               const ZEOMathDirection* direction = nullptr) const;

  // Places on curves and surfaces.

  // 1 when the second is behind the first by more than the tolerance, -1 before it, 0 between; 99 on different curves.
  static int CompareTwoCrvParam(const ZEOCrvParam& first, const ZEOCrvParam& second, double tolerance);
  // At the point of the polyline when one is near.
  ZEOGeoPolyPointOnCurve* CreatePolyPointOnCurve(ZEOGeoPolyCurve& curve, const ZEOCrvParam& param) const;
  // From a point that was made on the polyline of the curve; null for any other.
  ZEOGeoPolyPointOnCurve* CreatePolyPointOnCurve(ZEOGeoPolyCurve& curve, ZEOIPolyPoint& point,
                                                 ZEOCrvParam* param = nullptr) const;
  // The nearest place; null when it is farther away than allowed.
  ZEOGeoPolyPointOnSurface* CreatePolyPointOnSurface(ZEOGeoPolySurface& surface, const ZEOMathPoint& point,
                                                     const double* maxDistance = nullptr) const;

  // How cells sit in a body.

  // The cells of the body's shells, of a wire body its edges, and of a mixed body both, with their orientations; 0 for
  // those that occur twice.
  static void BuildMapOfHighCellsToOriInBody(const ZEOBody& body, ZEOMapOfPtrToInt& orientations);
  // 0 for a face between two volumes, 2 without answer.
  static short RetrieveFaceSideInBody(const ZEOCell& face, const ZEOBody& body);
  static short RetrieveHighCellSideInBody(const ZEOCell& cell, const ZEOBody& body) {
    return RetrieveFaceSideInBody(cell, body);
  }
  // On the free border of the body's shells.
  static unsigned char IsEdgeBoundingSupport(const ZEOBody& body, const ZEOEdge& edge);
  static unsigned char IsVertexBoundingSupport(const ZEOBody& body, const ZEOVertex& vertex);
  // The plane, and the orientation of the face on it, 0 without.
  static unsigned char IsInfinitePlanarSurface(const ZEOBody* body, ZEOMathPlane* plane = nullptr,
                                               int* orientation = nullptr);
  // Adds the ends of wires to the counts of their vertices; a closed wire has two at one vertex. The flag becomes 1
  // when a vertex is left with one end. E_FAIL for a body with other domains than wires.
  static HRESULT GetWireExtremitiesValence(const ZEOBody& body, ZEOMapOfPtrToInt& valences,
                                           unsigned char* hasFreeEnd = nullptr);
  static HRESULT GetWireExtremitiesValence(const ZEOListPtrZEODomain& domains, ZEOMapOfPtrToInt& valences,
                                           unsigned char* hasFreeEnd = nullptr);

  // What a journal is told when a working body goes: its cells of that dimension, by default its own, with their free
  // boundary; of a solid its faces.
  HRESULT DeleteReportingBodyCellsFromJournal(const ZEOBody& body, ZEOKVXJournalList& journal,
                                              int dimension = -1) const;
  // The edges of the wires and the end vertices of the open ones, in one item.
  static void DeleteReportingWireCellsFromJournal(const ZEOBody& body, ZEOKVXJournalList& journal,
                                                  unsigned char keepVertices, unsigned char keepEdges);

 protected:
  // Turn directions of curves and surfaces as the cells on them run, with a body as the cells are used there.
  // 1 for lists that are empty or not parallel; E_FAIL when the body uses a cell both ways.
  static HRESULT UpdateCurveTangentVsTopo(const ZEOBody* body, const ZEOEdge& edge, ZEOMathDirection& tangent);
  static HRESULT UpdateCurveTangentsVsTopo(const ZEOBody* body, const ZEOListPtrZEOEdge& edges,
                                           ZEOListValZEOMathDirection& tangents);
  static HRESULT UpdateSurfNormalsVsTopo(const ZEOBody* body, const ZEOListPtrZEOFace& faces,
                                         ZEOListValZEOMathDirection& normals);
  // The same for normals of faces.
  static HRESULT UpdateFaceNormalsVsBody(const ZEOBody& body, const ZEOListPtrZEOFace& faces,
                                         ZEOListValZEOMathDirection& normals);

  // The parameters of all points of a polyhedral edge, else of its ends, in the direction of the edge.
  static void GetParamsAlongEdge(const ZEOEdge& edge, ZEOListValZEOCrvParam& params);
  // From the lists of an evaluation along an edge with the given result: the single normals, or the means over the
  // faces. All outputs are empty on failure.
  static HRESULT TakeSingleNormals(HRESULT result, const std::vector<ZEOListValZEOMathDirection>& normalsOfFaces,
                                   ZEOListPtrZEOFace& faces, ZEOListValZEOMathDirection& normals);
  static HRESULT TakeAverageNormals(HRESULT result, const std::vector<ZEOListValZEOMathDirection>& normalsOfFaces,
                                    ZEOListValZEOMathDirection& normals);

  ZEOGeoPolyFactory& _GeoPolyFactory;
  ZEOGeoFactory* _GeoFactory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;  // may be null
  mutable ZEOTopMathEvalToolKit _EvalToolKit;

  // Thresholds of the factory, the same for all services.
  const ZEOTolerance* _Tolerance;
  double _Resolution;
  double _SquareResolution;
  double _EpsgForLengthTest;
  double _LargeEpsgForLengthTest;
};
