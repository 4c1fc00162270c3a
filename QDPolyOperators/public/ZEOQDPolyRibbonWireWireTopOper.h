#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOCrvParam;
class ZEOEdge;
class ZEOFace;
class ZEOQDPolyPointDataOnCell;
class ZEOQDPolyRibbonWireWireTopExt;
class ZEOQDPolySetOfEdgePoints;
class ZEOVertex;

// Joins two wires by a strip of faces, or each wire of one body with one of the other. The faces lie on the left of the
// reference wire, seen from the tip of their normals. A leg that leads from one wire to the other lies on none of them,
// and leaves a gap. Where legs are twisted against each other, faces are cut along the diagonal from the end of the
// reference leg: so of two ribbons above each other both reference wires have to lie on the same side.
//
// Couplings tell what faces what. Between them equal shares of both lengths do. Open wires need none; closed wires need
// one, and so do bodies of several wires, to tell which wire belongs to which.
class ZEO_OPERATORS_API ZEOQDPolyRibbonWireWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyRibbonWireWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyRibbonWireWireTopExt)

  // Indices are ranks of points of the edge's polyline, from 1.
  void SetCouplingPoints(ZEOVertex& ref, ZEOVertex& target);
  void SetCouplingPoints(ZEOEdge& refEdge, const ZEOCrvParam& refParam, ZEOVertex& target);
  void SetCouplingPoints(ZEOEdge& refEdge, int refIndex, ZEOVertex& target);
  void SetCouplingPoints(ZEOVertex& ref, ZEOEdge& targetEdge, const ZEOCrvParam& targetParam);
  void SetCouplingPoints(ZEOVertex& ref, ZEOEdge& targetEdge, int targetIndex);
  // These are shared. A pair with a null one counts for nothing.
  void SetCouplingPoints(ZEOQDPolyPointDataOnCell* ref, ZEOQDPolyPointDataOnCell* target);
  void SetCouplingCurves(ZEOQDPolySetOfEdgePoints& ref, ZEOQDPolySetOfEdgePoints& target);
  void SetCouplingCurves(ZEOEdge& refEdge, ZEOEdge& targetEdge, const ZEOListValZEOCrvParam& refParams,
                         const ZEOListValZEOCrvParam& targetParams);
  void SetCouplingCurves(ZEOEdge& refEdge, ZEOEdge& targetEdge, const ZEORawCollint& refIndices,
                         const ZEORawCollint& targetIndices);
  // Coupled points inside edges may move so far to a point of the polyline.
  void SetMaxDistForEdgePointParamShift(const double& distance);
  // Between couplings, vertices face each other one by one where both wires have as many.
  void EnableTopologicalCouplingMode();

  // The result has the edges of the ribbon and no faces.
  void EnableSkeletonMode();
  // Accepts a result that fails the check.
  void DisableFinalAutoCheck();
  // For ribbons that enclose a volume together, as a step of another operator: four points are cut along the same
  // diagonal in all of them, whatever their shape, so that ribbons that share a wire don't cross. That from the end of
  // the reference, or from its start. Not recorded.
  void CutAlongCommonDiagonals(unsigned char fromStart);
  // For wires that another ribbon shares, as a step too: the ribbon's own vertices on them are theirs. Not recorded.
  void KeepToRefVertices();
  void KeepToTargetVertices();
  // The ribbon ends at the wires' own edges, not at new ones.
  void DoKeepUntouchedRefBoundaries();
  void DoKeepUntouchedTargetBoundaries();

  // Numbers that go with what the journal tells of new cells; 0 is none.
  void AddInformationToBoundariesFromRef(int number);
  void AddInformationToBoundariesFromTarget(int number);
  void AddInformationToSideBoundaries(int number);
  void AddInformationToRibbonFaces(int number);

  // After a run.

  // Whether the ribbon has new cells on the wires.
  unsigned char GetTouchedStatusForRefWireBody() const;
  unsigned char GetTouchedStatusForTargetWireBody() const;
  // Parallel lists. Each face with the cells of both wires from which it comes; null where there is none, or several.
  void GetRibbonFacesWithOriginCells(ZEOListPtrZEOFace& faces, ZEOListPtrZEOCell& refCells,
                                     ZEOListPtrZEOCell& targetCells) const;
  // The ribbon's edges on the wires, in their order. The tags tell how they run against the wire, 1 or -1, or 2 for the
  // wire's own edge. The side tells where the ribbon lies: 1 on the left of the reference, -1 on the right of the
  // target.
  long GetRibbonBoundaryEdgesFromRefWireBody(ZEOListPtrZEOCell& cells, ZEORawCollint* tags = nullptr,
                                             short* side = nullptr) const;
  long GetRibbonBoundaryEdgesFromTargetWireBody(ZEOListPtrZEOCell& cells, ZEORawCollint* tags = nullptr,
                                                short* side = nullptr) const;
  // The edges across the ribbon at the ends of the reference wires; none where the wires meet. The side is -1 at
  // starts, 1 at ends, 0 where both are the same edge, as on closed wires, and 2 without edges. Edges have the tag 1,
  // or -1 where that differs from the first one.
  long GetRibbonBoundaryEdgesFromStartRefWireVtx(ZEOListPtrZEOEdge& edges, ZEORawCollint* tags = nullptr,
                                                 short* side = nullptr) const;
  long GetRibbonBoundaryEdgesFromEndRefWireVtx(ZEOListPtrZEOEdge& edges, ZEORawCollint* tags = nullptr,
                                               short* side = nullptr) const;
  // Presence is 1, or 2 without an edge; the end is told as the side above.
  ZEOEdge* GetRibbonBoundaryEdgeFromRefWireVertex(ZEOVertex& vertex, short* presence = nullptr,
                                                  short* end = nullptr) const;
};

// Null unless the wires are polyhedral. With the relative orientation -1, the target wires run against the reference
// wires.
ZEO_OPERATORS_API ZEOQDPolyRibbonWireWireTopOper* ZEOCreatePolyRibbonWireWireTopOper(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     ZEOBody* referenceWireBody,
                                                                                     ZEOBody* targetWireBody,
                                                                                     short relativeOrientation);
