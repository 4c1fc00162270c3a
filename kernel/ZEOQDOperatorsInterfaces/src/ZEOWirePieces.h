#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOBody;
class ZEOCurve;
class ZEOEdge;

// A stretch of an edge that is straight, or an arc close to its chord. Parameters are those of the edge's curve, and
// rise from one end to the other.
struct ZEOWirePiece {
  ZEOEdge* edge;
  const ZEOCurve* curve;  // null for a bar of a polyline
  double fromParam, toParam;
  ZEOMathPoint from, to;

  ZEOMathPoint PointAt(double param) const;
  ZEOMathVector DerivativeAt(double param) const;
  // Returns the parameter of the nearest point.
  double FootOf(const ZEOMathPoint& point) const;
};

// The edges of a body as such pieces, in a tree of boxes.
class ZEOWirePieces {
 public:
  // An infinite line is cut off at the box `reach`.
  explicit ZEOWirePieces(const ZEOBody& wire, const ZEOMathBox& reach = {});

  // Returns false if an edge is neither a line, an arc nor a polyline, or if it is infinite and there is no `reach`.
  bool IsComplete() const { return _IsComplete; }
  // `place` is the position in the tree.
  const ZEOWirePiece& GetPiece(int place) const { return _Pieces[place]; }
  // Returns the position among all pieces in the order of the body.
  int GetRank(int place) const { return _Ranks[place]; }
  const ZEOBoxTree& GetBoxes() const { return _Boxes; }
  // No point of a piece is farther from its chord than this.
  double GetSag() const { return _Sag; }

  // The point of an edge that is nearest to a given one.
  struct Place {
    ZEOEdge* edge;
    double param;
    double distance;
  };
  // Returns such a point for every edge that comes as close as the tolerance.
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
