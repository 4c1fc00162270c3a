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

// Connects two wires by a strip of faces, or each wire of one body with a wire of another. The faces lie on the left of
// the reference wire, seen from the tip of their normals. If a part of a wire leads to the other wire, no face touches
// it, and there is a gap. Where two opposite parts are twisted against each other, the face between them is divided
// along the diagonal that starts at the end of the reference part. Two ribbons above each other therefore only fit if
// their reference wires lie on the same side.
//
// Couplings define which points of both wires face each other. Between two couplings, points at equal fractions of the
// length do. Open wires need no coupling. Closed wires need at least one. Bodies of several wires need couplings, too,
// which determine the wires that belong together.
class ZEO_OPERATORS_API ZEOQDPolyRibbonWireWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyRibbonWireWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyRibbonWireWireTopExt)

  // These add a pair of points. Indices are ranks of points of the edge's polyline, from 1.
  void SetCouplingPoints(ZEOVertex& ref, ZEOVertex& target);
  void SetCouplingPoints(ZEOEdge& refEdge, const ZEOCrvParam& refParam, ZEOVertex& target);
  void SetCouplingPoints(ZEOEdge& refEdge, int refIndex, ZEOVertex& target);
  void SetCouplingPoints(ZEOVertex& ref, ZEOEdge& targetEdge, const ZEOCrvParam& targetParam);
  void SetCouplingPoints(ZEOVertex& ref, ZEOEdge& targetEdge, int targetIndex);
  // These two keep a reference on their arguments. A pair with a null pointer is ignored.
  void SetCouplingPoints(ZEOQDPolyPointDataOnCell* ref, ZEOQDPolyPointDataOnCell* target);
  void SetCouplingCurves(ZEOQDPolySetOfEdgePoints& ref, ZEOQDPolySetOfEdgePoints& target);
  void SetCouplingCurves(ZEOEdge& refEdge, ZEOEdge& targetEdge, const ZEOListValZEOCrvParam& refParams,
                         const ZEOListValZEOCrvParam& targetParams);
  void SetCouplingCurves(ZEOEdge& refEdge, ZEOEdge& targetEdge, const ZEORawCollint& refIndices,
                         const ZEORawCollint& targetIndices);
  // Sets how far coupled points inside edges may be moved to a point of the polyline.
  void SetMaxDistForEdgePointParamShift(const double& distance);
  // Between couplings, vertices face each other one by one if both wires have the same number of them.
  void EnableTopologicalCouplingMode();

  // The result consists of the edges of the ribbon, without faces.
  void EnableSkeletonMode();
  // Accepts a result that fails the check.
  void DisableFinalAutoCheck();
  // For ribbons that enclose a volume together, as steps of another operator: quadrilaterals are always divided along
  // the same diagonal, whatever their shape, so that ribbons that share a wire don't cross. The diagonal starts at the
  // end of the reference part, with `fromStart` at its start. Isn't recorded.
  void CutAlongCommonDiagonals(unsigned char fromStart);
  // For wires that are shared with another ribbon, also in steps: the ribbon gets no vertices on them besides those of
  // the wire. Isn't recorded.
  void KeepToRefVertices();
  void KeepToTargetVertices();
  // The ribbon uses the edges of the wires as its borders, not new ones.
  void DoKeepUntouchedRefBoundaries();
  void DoKeepUntouchedTargetBoundaries();

  // These set numbers that the journal adds to new cells; 0 is none.
  void AddInformationToBoundariesFromRef(int number);
  void AddInformationToBoundariesFromTarget(int number);
  void AddInformationToSideBoundaries(int number);
  void AddInformationToRibbonFaces(int number);

  // The results of a run.

  // Returns whether the ribbon has new cells on the wires.
  unsigned char GetTouchedStatusForRefWireBody() const;
  unsigned char GetTouchedStatusForTargetWireBody() const;
  // Returns parallel lists: each face, and the cell of either wire from which it comes. That cell is null if there is
  // none, or if there are several.
  void GetRibbonFacesWithOriginCells(ZEOListPtrZEOFace& faces, ZEOListPtrZEOCell& refCells,
                                     ZEOListPtrZEOCell& targetCells) const;
  // These return the edges of the ribbon on the wires, in the order of the wires. The tags are their orientations
  // relative to the wire, 1 or -1, or 2 for an edge of the wire itself. `side` is where the ribbon lies: 1 on the left
  // of the reference, -1 on the right of the target.
  long GetRibbonBoundaryEdgesFromRefWireBody(ZEOListPtrZEOCell& cells, ZEORawCollint* tags = nullptr,
                                             short* side = nullptr) const;
  long GetRibbonBoundaryEdgesFromTargetWireBody(ZEOListPtrZEOCell& cells, ZEORawCollint* tags = nullptr,
                                                short* side = nullptr) const;
  // These return the edges across the ribbon at the ends of the reference wires. There are none where the wires meet.
  // `side` is -1 at starts, 1 at ends, 0 if both are the same edge, as on closed wires, and 2 without edges. The tag of
  // an edge is 1, or -1 if its own side differs from that of the first edge.
  long GetRibbonBoundaryEdgesFromStartRefWireVtx(ZEOListPtrZEOEdge& edges, ZEORawCollint* tags = nullptr,
                                                 short* side = nullptr) const;
  long GetRibbonBoundaryEdgesFromEndRefWireVtx(ZEOListPtrZEOEdge& edges, ZEORawCollint* tags = nullptr,
                                               short* side = nullptr) const;
  // Returns the edge across the ribbon at one end of a reference wire. `presence` is 1, or 2 without an edge; `end` has
  // the values of `side` above.
  ZEOEdge* GetRibbonBoundaryEdgeFromRefWireVertex(ZEOVertex& vertex, short* presence = nullptr,
                                                  short* end = nullptr) const;
};

// With the relative orientation -1, the target wires run against the reference wires. Returns null unless the wires are
// polyhedral.
ZEO_OPERATORS_API ZEOQDPolyRibbonWireWireTopOper* ZEOCreatePolyRibbonWireWireTopOper(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     ZEOBody* referenceWireBody,
                                                                                     ZEOBody* targetWireBody,
                                                                                     short relativeOrientation);
