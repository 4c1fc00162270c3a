#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOQDPolyCellPoint;

// Finds the vertex or edge of a topology that a point touches. Computed once, for any number of points; the topology
// must not change meanwhile.
class ZEO_OPERATORS_API ZEOQDPolyCellsUVPartition {
 public:
  ZEOQDPolyCellsUVPartition(const ZEOTopology& topology, ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyCellsUVPartition(const ZEOQDPolyCellsUVPartition&) = delete;
  ZEOQDPolyCellsUVPartition& operator=(const ZEOQDPolyCellsUVPartition&) = delete;

  // To be set before Compute. 0 for vertices, 1 for edges; by default both.
  void SetCellDimension(short dimension) { _Dimension = dimension; }
  // Nothing that is farther away touches; by default the resolution. In extremity mode the ends of edges count as
  // vertices, and an edge within the resolution comes before a vertex that is farther away.
  void SetTolValue(double tolerance, unsigned char extremityMode = 0);

  // 1 when there is nothing to do: no cell, or computed before. E_FAIL for a topology without limits.
  HRESULT Compute();

  // Yes with the vertex, or else with the place on the edge, which belongs to the caller; no with null.
  unsigned char RetrieveAContactWith(const ZEOMathPoint& point, ZEOQDPolyCellPoint** contact = nullptr) const;
  unsigned char RetrieveAContactWith(const ZEOVertex& vertex, ZEOQDPolyCellPoint** contact = nullptr) const;
  // Returns this contact, then the places on all other edges that pass there.
  std::vector<ZEORef<ZEOQDPolyCellPoint>> RetrieveAllContactsWith(const ZEOVertex& vertex) const;
  // Null also when the contact is inside an edge.
  ZEOVertex* RetrieveVertexInContactWith(const ZEOMathPoint& point) const;
  ZEOVertex* RetrieveVertexInContactWith(const ZEOVertex& vertex) const;

 private:
  // A vertex, or some bars of an edge that follow each other: a long edge stands in the tree in pieces.
  struct Piece {
    ZEOCell* cell;
    int firstBar, lastBar;
  };

  void AddPiecesOfEdge(ZEOEdge& edge, std::vector<std::vector<ZEOMathPoint>>& pointsOfPieces);
  std::vector<Piece> FindPiecesNear(const ZEOMathPoint& point) const;
  // With one reference, or null.
  ZEOQDPolyCellPoint* RetrieveCellInContactWith(const ZEOMathPoint& point) const;

  const ZEOTopology& _Topology;
  short _Dimension = -1;
  double _Tolerance;
  const double _VertexTolerance;
  bool _ExtremityMode = false;

  bool _IsComputed = false;
  std::vector<Piece> _Pieces;  // in the order of the cells, then of the bars
  ZEOBoxTree _Boxes;
  std::vector<int> _PieceAt;  // of each place in the tree
};
