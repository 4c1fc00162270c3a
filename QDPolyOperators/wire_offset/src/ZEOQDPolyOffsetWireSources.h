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

// A point of a wire as it was drawn into the plane, and how it moves.
struct ZEOQDPolyOffsetWirePoint {
  ZEOMathPoint2D place;
  double offset = 0;  // In the plane, to the offset side.
  double height = 0;  // Above the plane, where it ends.
  double rise = 0;    // How much of that a length of its own moved it.
};

// What an element of the polygons in ZEOQDPolyOffsetWireEngine comes from: a vertex of a wire, or points of an edge's
// polyline. It hangs on the element as its attribute.
struct ZEOQDPolyOffsetWireSource {
  ZEOCell* cell = nullptr;  // Null on the way back along an open wire, and where wires cross.
  ZEOWire* wire = nullptr;
  int rank = 0;               // Of the cell: edges from 1, vertices by the number of edges before them.
  short orientation = 1;      // Of the wire against the polyline of its edge.
  int from = 0, to = 0;       // The edge's points between which a bar runs, in the wire's order. Equal at a point.
  unsigned char isSharp = 0;  // The wire has a corner at this point.
  unsigned char isEnd = 0;    // An open wire ends at this vertex.
  ZEOQDPolyOffsetWirePoint start = {}, end = {};   // Of a bar; the same at a point.
  unsigned char couplesStart = 1, couplesEnd = 1;  // No where a bar was cut.
  int place = 0;                                   // Along an open wire, there and back.
  int nbRisers = 0;                                // Bars of the wire before it that the plane doesn't show.
  double angle = 0;                                // Of a bar: how far its ends move beside its normal.
  ZEOQDPolyOffsetWireSource* crossed = nullptr;    // Where wires cross: one of the bars.
  const ZEOCell* second = nullptr;                 // Another edge whose bar lies there too.

  // Beside a bar. Beyond its ends its line goes on, but rises by no more than the way: short steep bars would lead far
  // off.
  ZEOQDPolyOffsetWirePoint GetPoint(const ZEOMathPoint2D& place) const;

  // Whether a bar is the first or the last one of its edge, in the wire's order.
  bool StartsEdge() const { return from == GetEndOfCurve(-orientation); }
  bool EndsEdge() const { return to == GetEndOfCurve(orientation); }
  int GetEndOfCurve(int end) const;  // its last point, or with -1 the first one

  // The vertex behind the cell in its wire, or before it; a vertex is both.
  ZEOVertex* GetVertexBehind() const { return wire->GetVertex(rank); }
  ZEOVertex* GetVertexBefore() const { return wire->GetVertex(cell->GetDimension() == 1 ? rank - 1 : rank); }
};

// Null for an element that comes from no cell.
template <class Element>
const ZEOQDPolyOffsetWireSource* ZEOQDPolyGetOffsetWireSource(const Element* element) {
  const auto* source = static_cast<const ZEOQDPolyOffsetWireSource*>(Poly::GetAttribute(element));
  return source && source->cell ? source : nullptr;
}

// A bar of a loop in the offset, and the vertex at which the loop enters it.
struct ZEOQDPolyOffsetWireStep {
  const ZEOPolyBar2D* bar;
  ZEOPolyVertex2D* start;
  const ZEOQDPolyOffsetWireSource* source;  // Null where no wire is to be made.
  // Of a riser, which has no bar: its ends in space.
  std::optional<std::pair<ZEOMathPoint, ZEOMathPoint>> riser = {};
};

// Which corners of a wire become round, and where it moves differently.
class ZEOQDPolyOffsetWireEngineRule2D : public ZEOPolyOffsetRule2D {
 public:
  ZEOQDPolyOffsetWireEngineRule2D(double offset, double gap, unsigned char rounded, unsigned char smoothBisectors)
      : ZEOPolyOffsetRule2D(gap), _Offset(offset), _RoundedMode(rounded), _SmoothBisectorMode(smoothBisectors) {}

  // Each point has an offset of its own, which counts with that sign. Below the least one the two sides of an open wire
  // would lie on each other.
  void EnableVertexOffsets(int sign, double least) {
    _OffsetSign = sign;
    _LeastOffset = least;
  }
  // Bars move by their angles, not along the common tangent of circles around their ends.
  void EnableBarAngles(int sign) { _AngleSign = sign; }

  // All that comes from a wire moves less by that.
  void MakeNarrower(double difference) { _Difference = difference; }

  unsigned char IsOffsetConstant() override { return _OffsetSign == 0; }
  unsigned char GetVertexOffset(ZEOPolyVertex2D* vertex, double& offset) override;
  unsigned char HasNoBarValues() override { return _AngleSign == 0; }
  unsigned char GetBarValue(ZEOPolyBar2D* bar, double& value) override;
  // Without bisectors all corners, or all but the sharp ones of the wires. With them also smooth points end on their
  // bisector, except the ends of open wires.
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

// Hangs on each element of a polygon, while it is cleaned or offset, where it comes from.
class ZEOQDPolyOffsetWireEngineObserver2D : public ZEOPolyOffsetObserver2D {
 public:
  explicit ZEOQDPolyOffsetWireEngineObserver2D(std::deque<ZEOQDPolyOffsetWireSource>& sources) : _Sources(sources) {}
  // Something was cut, joined or removed.
  bool HasChanges() const { return _HasChanges; }
  // Bars lay on each other.
  bool HasMergedBars() const { return _HasMergedBars; }

  HRESULT PrepareToRemoveBar(ZEOPolyBar2D* bar) override;
  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex, ZEOPolyBar2D* newBar) override;
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) override;

  HRESULT ReactToAddBarFromBar(ZEOPolyBar2D* source, ZEOPolyBar2D* bar) override;
  HRESULT ReactToAddBarFromVertex(ZEOPolyVertex2D* source, ZEOPolyBar2D* bar) override;
  HRESULT ReactToAddVertexFromVertex(ZEOPolyVertex2D* source, ZEOPolyVertex2D* vertex) override;
  // A sharp corner has its arc to itself; at a smooth vertex the edges on both sides share it.
  HRESULT ReactToCornerOffset(ZEOPolyVertex2D* source, ZEOPolyBar2D* before, ZEOPolyBar2D* after,
                              const ZEORawCollPV& cells, unsigned char* flag) override;

 private:
  // The end of an edge, as the source of what was drawn around it.
  ZEOQDPolyOffsetWireSource* MakeEndSource(const ZEOPolyBar2D& bar, bool isBehind);

  std::deque<ZEOQDPolyOffsetWireSource>& _Sources;
  bool _HasChanges = false, _HasMergedBars = false;
};
