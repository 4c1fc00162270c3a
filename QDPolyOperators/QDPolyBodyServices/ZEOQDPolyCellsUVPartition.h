#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOQDPolyCellPoint;

// Finds the vertex or edge of a topology that a point touches. Computed once for any number of points. The topology
// must not change meanwhile.
class ZEO_OPERATORS_API ZEOQDPolyCellsUVPartition {
 public:
  ZEOQDPolyCellsUVPartition(const ZEOTopology& topology, ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyCellsUVPartition(const ZEOQDPolyCellsUVPartition&) = delete;
  ZEOQDPolyCellsUVPartition& operator=(const ZEOQDPolyCellsUVPartition&) = delete;

  // Call this before `Compute`. 0 for vertices, 1 for edges; by default both.
  void SetCellDimension(short dimension) { _Dimension = dimension; }
  // Sets the distance up to which cells touch the point; by default the resolution. In extremity mode, ends of edges
  // count as vertices, and an edge within the resolution is preferred to a vertex that is farther away.
  void SetTolValue(double tolerance, unsigned char extremityMode = 0);

  // Returns 1 if there is nothing to do: there are no cells, or they were computed before. Returns E_FAIL for an
  // infinite topology.
  HRESULT Compute();

  // Return whether the point touches a cell. `contact` receives the vertex, or otherwise the point on the edge, and
  // belongs to the caller; it is null if nothing is touched.
  unsigned char RetrieveAContactWith(const ZEOMathPoint& point, ZEOQDPolyCellPoint** contact = nullptr) const;
  unsigned char RetrieveAContactWith(const ZEOVertex& vertex, ZEOQDPolyCellPoint** contact = nullptr) const;
  // Returns the contact that `RetrieveAContactWith` finds, then the points on all other edges that pass there.
  std::vector<ZEORef<ZEOQDPolyCellPoint>> RetrieveAllContactsWith(const ZEOVertex& vertex) const;
  // Return null also if the contact is inside an edge.
  ZEOVertex* RetrieveVertexInContactWith(const ZEOMathPoint& point) const;
  ZEOVertex* RetrieveVertexInContactWith(const ZEOVertex& vertex) const;

 private:
  // A vertex, or some consecutive bars of an edge: long edges are in the tree in pieces.
  struct Piece {
    ZEOCell* cell;
    int firstBar, lastBar;
  };

  void AddPiecesOfEdge(ZEOEdge& edge, std::vector<std::vector<ZEOMathPoint>>& pointsOfPieces);
  std::vector<Piece> FindPiecesNear(const ZEOMathPoint& point) const;
  // Returns the contact with one reference, or null.
  ZEOQDPolyCellPoint* RetrieveCellInContactWith(const ZEOMathPoint& point) const;

  const ZEOTopology& _Topology;
  short _Dimension = -1;
  double _Tolerance;
  const double _VertexTolerance;
  bool _ExtremityMode = false;

  bool _IsComputed = false;
  std::vector<Piece> _Pieces;  // in the order of the cells, then of the bars
  ZEOBoxTree _Boxes;
  std::vector<int> _PieceAt;  // by position in the tree
};
