#pragma once

#include <algorithm>
#include <deque>
#include <optional>
#include <utility>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolygonalTools/ZEOPolyOffsetObserver2D.h"
#include "ZEOPolygonalTools/ZEOPolyOffsetRule2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

// A point of a wire in the plane, and how it moves.
struct ZEOQDPolyOffsetWirePoint {
  ZEOMathPoint2D place;
  double offset = 0;  // in the plane, to the offset side
  double height = 0;  // above the plane, after the movement
  double rise = 0;    // part of `height` that a movement by length has added
};

// The source of an element of the polygons in ZEOQDPolyOffsetWireEngine: a vertex of a wire, or points of an edge's
// polyline. It is attached to the element as its attribute.
struct ZEOQDPolyOffsetWireSource {
  ZEOCell* cell = nullptr;  // null on the way back along an open wire, and where wires cross
  ZEOWire* wire = nullptr;
  int rank = 0;               // of the cell: edges from 1, vertices by the number of edges before them
  short orientation = 1;      // of the wire relative to the polyline of its edge
  int from = 0, to = 0;       // the edge's points between which a bar runs, in the wire's order; equal at a point
  unsigned char isSharp = 0;  // the wire has a corner at this point
  unsigned char isEnd = 0;    // an open wire ends at this vertex
  ZEOQDPolyOffsetWirePoint start = {}, end = {};   // of a bar; equal at a point
  unsigned char couplesStart = 1, couplesEnd = 1;  // 0 where a bar was cut
  int place = 0;                                   // position along an open wire, there and back
  int nbRisers = 0;                                // number of bars of the wire before it that the plane doesn't show
  double angle = 0;                                // of a bar: from its normal to the direction in which its ends move
  ZEOQDPolyOffsetWireSource* crossed = nullptr;    // where wires cross: one of the bars
  const ZEOCell* second = nullptr;                 // another edge that has a bar at the same position
  ZEOMathVector2D tangent = {};                    // of the wire in the plane, at a smooth vertex

  // Returns the movement of a point beside a bar. Beyond the ends of the bar, its line continues, but rises by no more
  // than the distance: short steep bars would lead far away.
  ZEOQDPolyOffsetWirePoint GetPoint(const ZEOMathPoint2D& place) const;

  // Return whether a bar is the first or the last one of its edge, in the wire's order.
  bool StartsEdge() const { return from == GetEndOfCurve(-orientation); }
  bool EndsEdge() const { return to == GetEndOfCurve(orientation); }
  int GetEndOfCurve(int end) const;  // its last point, or with -1 the first one

  // Return the vertex after the cell in its wire, or before it. A vertex is both.
  ZEOVertex* GetVertexBehind() const { return wire->GetVertex(rank); }
  ZEOVertex* GetVertexBefore() const { return wire->GetVertex(cell->GetDimension() == 1 ? rank - 1 : rank); }
};

// Returns null for an element that comes from no cell.
template <class Element>
const ZEOQDPolyOffsetWireSource* ZEOQDPolyGetOffsetWireSource(const Element* element) {
  const auto* source = static_cast<const ZEOQDPolyOffsetWireSource*>(Poly::GetAttribute(element));
  return source && source->cell ? source : nullptr;
}

// A bar of a loop in the offset, and the vertex at which the loop enters it.
struct ZEOQDPolyOffsetWireStep {
  const ZEOPolyBar2D* bar;
  ZEOPolyVertex2D* start;
  const ZEOQDPolyOffsetWireSource* source;  // null where no wire is created
  // For a riser, which has no bar: its ends in space.
  std::optional<std::pair<ZEOMathPoint, ZEOMathPoint>> riser = {};
};

// Determines which corners of a wire become round in the offset, and where it moves differently.
class ZEOQDPolyOffsetWireEngineRule2D : public ZEOPolyOffsetRule2D {
 public:
  ZEOQDPolyOffsetWireEngineRule2D(double offset, double gap, unsigned char rounded, unsigned char smoothBisectors)
      : ZEOPolyOffsetRule2D(gap), _Offset(offset), _RoundedMode(rounded), _SmoothBisectorMode(smoothBisectors) {}

  // Each point has its own offset, multiplied by `sign`. No offset is less than `least`: otherwise the two sides of an
  // open wire would coincide.
  void EnableVertexOffsets(int sign, double least) {
    _OffsetSign = sign;
    _LeastOffset = least;
  }
  // Bars move in the direction of their angles, not along the common tangent of circles around their ends.
  void EnableBarAngles(int sign) { _AngleSign = sign; }

  // Everything that comes from a wire is moved less by `difference`.
  void MakeNarrower(double difference) { _Difference = difference; }

  unsigned char IsOffsetConstant() override { return _OffsetSign == 0; }
  unsigned char GetVertexOffset(ZEOPolyVertex2D* vertex, double& offset) override;
  unsigned char HasNoBarValues() override { return _AngleSign == 0; }
  unsigned char GetBarValue(ZEOPolyBar2D* bar, double& value) override;
  // Without bisectors, all corners are rounded, or all but the sharp ones of the wires. With bisectors, smooth points
  // end on their bisector, too, except the ends of open wires.
  unsigned char ApplyRoundOffset(ZEOPolyVertex2D* vertex) override;
  unsigned char ApplySharpOffset(ZEOPolyVertex2D* vertex, unsigned char& flag) override;
  unsigned char IsJoint(ZEOPolyBar2D* before, ZEOPolyBar2D* after) override;
  unsigned char GetOffsetOnBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex, double& offset) override;

 private:
  const double _Offset;
  const unsigned char _RoundedMode, _SmoothBisectorMode;
  int _OffsetSign = 0, _AngleSign = 0;
  double _LeastOffset = 0, _Difference = 0;
};

// Attaches to each element of a polygon its source, while the polygon is cleaned or offset.
class ZEOQDPolyOffsetWireEngineObserver2D : public ZEOPolyOffsetObserver2D {
 public:
  explicit ZEOQDPolyOffsetWireEngineObserver2D(std::deque<ZEOQDPolyOffsetWireSource>& sources) : _Sources(sources) {}
  // Returns whether something was cut, joined or removed.
  bool HasChanges() const { return _HasChanges; }
  // Returns whether bars coincided.
  bool HasMergedBars() const { return _HasMergedBars; }

  HRESULT PrepareToRemoveBar(ZEOPolyBar2D* bar) override;
  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex, ZEOPolyBar2D* newBar) override;
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) override;

  HRESULT ReactToAddBarFromBar(ZEOPolyBar2D* source, ZEOPolyBar2D* bar) override;
  HRESULT ReactToAddBarFromVertex(ZEOPolyVertex2D* source, ZEOPolyBar2D* bar) override;
  HRESULT ReactToAddVertexFromVertex(ZEOPolyVertex2D* source, ZEOPolyVertex2D* vertex) override;
  // A sharp corner has an arc of its own. At a smooth vertex, the edges on both sides share it.
  HRESULT ReactToCornerOffset(ZEOPolyVertex2D* source, ZEOPolyBar2D* before, ZEOPolyBar2D* after,
                              const ZEORawCollPV& cells, unsigned char* flag) override;

 private:
  // Creates a source for the end of an edge, for what is drawn around it.
  ZEOQDPolyOffsetWireSource* MakeEndSource(const ZEOPolyBar2D& bar, bool isBehind);

  std::deque<ZEOQDPolyOffsetWireSource>& _Sources;
  bool _HasChanges = false, _HasMergedBars = false;
};
