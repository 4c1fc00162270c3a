#pragma once

#include <deque>
#include <optional>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOQDPolyOffsetWireSources.h"

// Tells which part of an outline is the parallel of an open wire that is moved alone. The outline runs around both
// sides of the wire: along it, around its end, back, and around its start. Steps on the one side come from the wire,
// the others from nothing. But of a rough wire, what belongs to one side may look out on the other one all the same.
//
//   the wire                                                   what stays of the loop
//   crosses itself nowhere, or in loops that the offset fills  one parallel, from the way around its start to that
//                                                              around its end
//   crosses itself in loops that leave holes, or goes there    all stretches that come from the wire
//   and back
//   moves on bisectors, and the loop is shorter than that way  nothing: crossings of a rough wire leave such loops
class OpenWireParallel {
 public:
  using Source = ZEOQDPolyOffsetWireSource;
  using Step = ZEOQDPolyOffsetWireStep;

  // The wire as it was drawn, there and back.
  OpenWireParallel(ZEOPolyPolygon2D& wire, std::deque<Source>& sources, bool isOnBisectors)
      : _wire(wire), _sources(sources), _isOnBisectors(isOnBisectors) {}

  // Takes the sources of all other steps of the loop away, and gives some to those in gaps of the parallel. The loop
  // may begin elsewhere afterwards.
  void Choose(std::vector<Step>& steps, bool hasHoles);

 private:
  enum Crossing { Nowhere, InLoops, ThereAndBack };
  // Steps of a loop that follow each other: from the first one to that before the one behind.
  struct Stretch {
    int first = 0, behind = 0;
    double length = 0;
  };

  bool IsLeftOver(const std::vector<Step>& steps) const;
  Crossing FindCrossing();
  Stretch FindParallel(const std::vector<Step>& steps) const;
  static Stretch FindWayAround(const std::vector<Step>& steps, bool isStart);
  template <class Predicate>
  static Stretch FindLongest(const std::vector<Step>& steps, const Predicate& isInside);

  ZEOPolyPolygon2D& _wire;
  std::deque<Source>& _sources;
  const bool _isOnBisectors;
  std::optional<Crossing> _crossing;  // as soon as a loop asks for it
};
