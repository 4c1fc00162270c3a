#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

class ZEOQDPolyCellPoint;

// Describes positions on a wire by their length from its start, called places. Closed wires are laid out twice, one
// turn after the other, so that no stretch has to wrap around.
class ZEO_OPERATORS_API ZEOQDPolyWireLayout {
 public:
  // Returns whether the wire has edges, and all of them have end vertices and a polyline.
  static unsigned char CanLayOut(const ZEOEdgeDomain& wire);
  // With `sense` -1, the layout runs from the wire's end to its start.
  explicit ZEOQDPolyWireLayout(const ZEOEdgeDomain& wire, short sense = 1);

  // Get the place of a point. At a vertex, or closer to one than the resolution, it is always the same number, so that
  // places can be compared. On a closed wire, it is always in the first turn. Return false if the point isn't on the
  // wire.
  unsigned char Locate(const ZEOQDPolyCellPoint& point, double& place) const;
  unsigned char Locate(const ZEOEdge& edge, const ZEOCrvParam& param, double& place) const;
  // Returns whether the wire passes this vertex more than once. `Locate` gets the first of these places.
  unsigned char ComesAgainTo(const ZEOCell& vertex) const { return _PassedAgain.Contains(&vertex); }

  // Gets the places where the edge begins and ends. For the end of a closed wire, this is its length, not 0. Returns
  // false if the edge isn't on the wire.
  unsigned char GetEdgePlaces(const ZEOEdge& edge, double places[2]) const;

  ZEOVertex* GetVertexAt(double place) const;  // null inside an edge
  // Returns the edge at the place: at a vertex the edge after it, and at the end of an open wire the last one.
  ZEOEdge* GetEdgeAt(double place, ZEOCrvParam& param) const;

  // The part of one edge between two places. The parameters are in the direction of the layout.
  struct Stretch {
    ZEOEdge* edge;
    short orientation;  // of the layout relative to the edge
    int rank;           // of the edge in its wire
    unsigned char isWhole;
    ZEOCrvParam from, to;
  };
  Stretch GetStretch(double from, double to) const;
  // Returns a stretch for each edge between two places; none if the places are equal.
  using Stretches = ZEOSmallVector<Stretch, 1>;
  Stretches GetStretches(double from, double to) const;

  // Returns the same position of a closed wire as a place in its first turn.
  double GetInFirstTurn(double place) const;

  // Returns the length of one turn.
  double GetLength() const { return _Length; }
  unsigned char IsClosed() const { return _IsClosed; }
  double GetResolution() const { return _Resolution; }
  // Returns the places of all vertices, ascending, through both turns of a closed wire.
  const std::vector<double>& GetVertexPlaces() const { return _Places; }

 private:
  struct Step {
    ZEOEdge* edge;
    short orientation;  // of the layout relative to the edge
    int rank;
    ZEOCrvParam start, end;  // in the direction of the layout
  };
  const Step& GetStep(std::size_t position) const { return _Steps[position % _Steps.size()]; }
  // Returns the number of the step that contains the place, counted through both turns.
  std::size_t FindStep(double place) const;
  ZEOCrvParam GetParam(std::size_t position, double place) const;

  std::vector<Step> _Steps;            // the edges, in the direction of the layout
  std::vector<double> _Places;         // where step k begins, and the end
  ZEOMapOfPtrToInt _StepOf, _PlaceOf;  // by edge; by vertex
  ZEOSetOfPtr _PassedAgain;            // vertices
  double _Length = 0, _Resolution = 0;
  unsigned char _IsClosed = 0;
};
