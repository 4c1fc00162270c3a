#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

class ZEOQDPolyCellPoint;

// A wire laid out by its length: a place is the length from its start. Closed wires are laid out twice, one turn after
// the other, so that no stretch wraps.
class ZEO_OPERATORS_API ZEOQDPolyWireLayout {
 public:
  // Whether it has edges, and all of them have ends and a polyline.
  static unsigned char CanLayOut(const ZEOEdgeDomain& wire);
  // With the sense -1 from the wire's end to its start.
  explicit ZEOQDPolyWireLayout(const ZEOEdgeDomain& wire, short sense = 1);

  // At a vertex, and nearer to one than the resolution, always the same number, so that places can be compared. On a
  // closed wire always in the first turn. No when the point is not on the wire.
  unsigned char Locate(const ZEOQDPolyCellPoint& point, double& place) const;
  unsigned char Locate(const ZEOEdge& edge, const ZEOCrvParam& param, double& place) const;
  // The wire comes to this vertex more than once; it is located where it does first.
  unsigned char ComesAgainTo(const ZEOCell& vertex) const { return _PassedAgain.Contains(&vertex); }

  // Where the edge begins and ends; the end of a closed wire is its length here. No when it is not on the wire.
  unsigned char GetEdgePlaces(const ZEOEdge& edge, double places[2]) const;

  ZEOVertex* GetVertexAt(double place) const;  // null inside an edge
  // At a vertex the edge behind it; at the end of an open wire the last one.
  ZEOEdge* GetEdgeAt(double place, ZEOCrvParam& param) const;

  // A stretch of one edge between two places. The parameters follow in the sense of the layout.
  struct Stretch {
    ZEOEdge* edge;
    short orientation;  // of the layout against the edge
    int rank;           // of the edge in its wire
    unsigned char isWhole;
    ZEOCrvParam from, to;
  };
  Stretch GetStretch(double from, double to) const;
  // One for each edge between two places; none where they are the same.
  using Stretches = ZEOSmallVector<Stretch, 1>;
  Stretches GetStretches(double from, double to) const;

  // The same place of a closed wire.
  double GetInFirstTurn(double place) const;

  // Of one turn.
  double GetLength() const { return _Length; }
  unsigned char IsClosed() const { return _IsClosed; }
  double GetResolution() const { return _Resolution; }
  // Of all vertices, rising, through both turns of a closed wire.
  const std::vector<double>& GetVertexPlaces() const { return _Places; }

 private:
  struct Step {
    ZEOEdge* edge;
    short orientation;  // of the layout against the edge
    int rank;
    ZEOCrvParam start, end;  // in the sense of the layout
  };
  const Step& GetStep(std::size_t position) const { return _Steps[position % _Steps.size()]; }
  // The number of the step that holds the place, through both turns.
  std::size_t FindStep(double place) const;
  ZEOCrvParam GetParam(std::size_t position, double place) const;

  std::vector<Step> _Steps;            // the edges, in the sense of the layout
  std::vector<double> _Places;         // where step k begins, and the end
  ZEOMapOfPtrToInt _StepOf, _PlaceOf;  // of edges; of vertices
  ZEOSetOfPtr _PassedAgain;            // vertices
  double _Length = 0, _Resolution = 0;
  unsigned char _IsClosed = 0;
};
