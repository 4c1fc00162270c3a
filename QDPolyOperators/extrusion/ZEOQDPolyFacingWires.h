#pragma once

#include <array>
#include <deque>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyPointDataOnCell.h"
#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"
#include "extrusion/ZEOQDPolyWirePairs.h"

// Points on a reference wire and on a target wire that face each other, or parts of two edges. A couple with a null
// pointer is ignored.
using ZEOQDPolyCouple = std::array<ZEORef<ZEOQDPolyPointDataOnCell>, 2>;

struct ZEOQDPolyCouplingOptions {
  short relativeOrientation = 1;          // -1 if the target wires run against the reference wires
  bool topologicalCoupling = false;       // see ZEOQDPolyWirePairs
  std::array<bool, 2> verticesOnly = {};  // on reference and target wires: no places inside edges
  bool mayHaveGaps = false;               // where a leg of a wire leads to the other one
  std::optional<double> maxShift;         // by which a coupled place may move to a point of its polyline
};

// Two wires that face each other, laid out in the same direction, with the pairs of places that face each other.
class ZEO_OPERATORS_API ZEOQDPolyFacingWires {
 public:
  ZEOQDPolyFacingWires(const ZEOWire& reference, const ZEOWire& target, const ZEOQDPolyCouplingOptions& options);

  // Finds the target wire for each reference wire: the one to which all its couples lead. Single wires need no couple.
  // Fails if a wire has no counterpart, if only one of both is closed, and for couples of a point and a part of an
  // edge.
  static HRESULT Find(const ZEOBody& referenceBody, const ZEOBody& targetBody,
                      const std::vector<ZEOQDPolyCouple>& couples, const ZEOQDPolyCouplingOptions& options,
                      std::deque<ZEOQDPolyFacingWires>& facing);
  static ZEOListPtrZEOWire GetWires(const ZEOBody& body);

  // Fails if a point is coupled with a part of an edge.
  HRESULT SetInputCoupling(const ZEOQDPolyCouple& couple);
  // Gives each vertex a partner. Fails if the couples aren't sufficient.
  HRESULT CompleteCoupling();

  // Side 0 is the reference, side 1 the target.
  const ZEOWire& GetWire(int side) const { return *_Wires[side]; }
  const ZEOQDPolyWireLayout& GetLayout(int side) const { return _Layouts[side]; }
  const ZEOQDPolyWirePairs& GetWirePairs() const { return _Pairs; }
  const std::vector<ZEOQDPolyWirePairs::Pair>& GetPairs() const { return _Pairs.GetPairs(); }
  bool KeepsToVertices(int side) const { return _Options.verticesOnly[side]; }
  bool MayHaveGaps() const { return _Options.mayHaveGaps; }
  unsigned char IsClosed() const { return _Layouts[0].IsClosed(); }

 private:
  // A coupled part of an edge.
  struct Curve {
    double ends[2];  // in the order in which both parts face each other
    double edge[2];  // where the edge begins and ends
  };

  bool LocatePoint(int side, const ZEOQDPolyCellPoint& point, double& place) const;
  bool LocateCurve(int side, const ZEOQDPolySetOfEdgePoints& points, Curve& curve) const;
  void ExtendCurves(int side);

  std::array<const ZEOWire*, 2> _Wires;
  ZEOQDPolyCouplingOptions _Options;
  std::array<ZEOQDPolyWireLayout, 2> _Layouts;
  std::vector<std::array<Curve, 2>> _Curves;
  // At vertices that a wire passes several times, pairs are ambiguous. Such pairs are only used if there are no others.
  ZEOQDPolyWirePairs _Pairs, _UnclearPairs;
};
