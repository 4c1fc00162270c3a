#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOBody;
class ZEOCurve;
class ZEOEdge;

// A stretch of an edge that is straight, or an arc close to its chord. Parameters are those of the edge's curve and
// rise from one end to the other.
struct ZEOWirePiece {
  ZEOEdge* edge;
  const ZEOCurve* curve;  // Null for a bar of a polyline.
  double fromParam, toParam;
  ZEOMathPoint from, to;

  ZEOMathPoint PointAt(double param) const;
  ZEOMathVector DerivativeAt(double param) const;
  // Of the nearest place.
  double FootOf(const ZEOMathPoint& point) const;
};

// The edges of a body as such pieces under a tree of boxes.
class ZEOWirePieces {
 public:
  // An infinite line is followed as far as the reach goes.
  explicit ZEOWirePieces(const ZEOBody& wire, const ZEOMathBox& reach = {});

  // No when an edge is neither line nor arc nor polyline, or infinite without reach.
  bool IsComplete() const { return _IsComplete; }
  // By place in the tree.
  const ZEOWirePiece& GetPiece(int place) const { return _Pieces[place]; }
  // Among all pieces in the order of the body.
  int GetRank(int place) const { return _Ranks[place]; }
  const ZEOBoxTree& GetBoxes() const { return _Boxes; }
  // No point of a piece is farther from its chord.
  double GetSag() const { return _Sag; }

  // The nearest place on every edge that comes as close as the tolerance.
  struct Place {
    ZEOEdge* edge;
    double param;
    double distance;
  };
  std::vector<Place> FindPlaces(const ZEOMathPoint& point, double tolerance) const;

 private:
  void AddEdge(ZEOEdge& edge, class ZEOKVXTessBody& tessellation);
  void AddInfiniteLine(ZEOEdge& edge, const ZEOMathBox& reach);

  std::vector<ZEOWirePiece> _Pieces;
  std::vector<int> _Ranks;
  ZEOBoxTree _Boxes;
  double _Sag;
  bool _IsComplete = true;
};
