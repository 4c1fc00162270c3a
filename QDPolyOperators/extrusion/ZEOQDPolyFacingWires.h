#pragma once

#include <array>
#include <deque>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyPointDataOnCell.h"
#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"
#include "extrusion/ZEOQDPolyWirePairs.h"

// A place on a reference wire and the one that faces it on a target wire, or two stretches of edges. One with a null
// place counts for nothing.
using ZEOQDPolyCouple = std::array<ZEORef<ZEOQDPolyPointDataOnCell>, 2>;

// What couplings between wires depend on.
struct ZEOQDPolyCouplingOptions {
  short relativeOrientation = 1;          // -1 when the target wires run against the reference wires.
  bool topologicalCoupling = false;       // See ZEOQDPolyWirePairs.
  std::array<bool, 2> verticesOnly = {};  // No place on the reference, or target, wires lies inside an edge.
  bool mayHaveGaps = false;               // Between the wires, where a leg leads from one to the other.
  std::optional<double> maxShift;         // So far a coupled place may move to a point of its polyline.
};

// Two wires that face each other, laid out in the same sense, with what faces what on them.
class ZEO_OPERATORS_API ZEOQDPolyFacingWires {
 public:
  ZEOQDPolyFacingWires(const ZEOWire& reference, const ZEOWire& target, const ZEOQDPolyCouplingOptions& options);

  // The target wire for each reference wire: that to which all its couples lead. Single wires need no couple. E_FAIL
  // when a wire finds none, or one that is closed when it is open, and for couples of a point and a stretch.
  static HRESULT Find(const ZEOBody& referenceBody, const ZEOBody& targetBody,
                      const std::vector<ZEOQDPolyCouple>& couples, const ZEOQDPolyCouplingOptions& options,
                      std::deque<ZEOQDPolyFacingWires>& facing);
  static ZEOListPtrZEOWire GetWires(const ZEOBody& body);

  // E_FAIL for a point with a stretch.
  HRESULT SetInputCoupling(const ZEOQDPolyCouple& couple);
  // Every vertex finds its partner. E_FAIL when the couples don't tell enough.
  HRESULT CompleteCoupling();

  // Side 0 is the reference, 1 the target.
  const ZEOWire& GetWire(int side) const { return *_Wires[side]; }
  const ZEOQDPolyWireLayout& GetLayout(int side) const { return _Layouts[side]; }
  const ZEOQDPolyWirePairs& GetWirePairs() const { return _Pairs; }
  const std::vector<ZEOQDPolyWirePairs::Pair>& GetPairs() const { return _Pairs.GetPairs(); }
  bool KeepsToVertices(int side) const { return _Options.verticesOnly[side]; }
  bool MayHaveGaps() const { return _Options.mayHaveGaps; }
  unsigned char IsClosed() const { return _Layouts[0].IsClosed(); }

 private:
  // A coupled stretch of an edge.
  struct Curve {
    double ends[2];  // In the order in which both stretches face each other.
    double edge[2];  // Where the edge begins and ends.
  };

  bool LocatePoint(int side, const ZEOQDPolyCellPoint& point, double& place) const;
  bool LocateCurve(int side, const ZEOQDPolySetOfEdgePoints& points, Curve& curve) const;
  void ExtendCurves(int side);

  std::array<const ZEOWire*, 2> _Wires;
  ZEOQDPolyCouplingOptions _Options;
  std::array<ZEOQDPolyWireLayout, 2> _Layouts;
  std::vector<std::array<Curve, 2>> _Curves;
  // At vertices to which a wire comes several times there are unclear ones, which count when there are no others.
  ZEOQDPolyWirePairs _Pairs, _UnclearPairs;
};
