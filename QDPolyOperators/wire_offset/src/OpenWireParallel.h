#pragma once

#include <deque>
#include <optional>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOQDPolyOffsetWireSources.h"

// Finds which part of an outline is the parallel of an open wire that is moved alone. The outline runs around both
// sides of the wire: along it, around its end, back, and around its start. Steps on one side have the wire as their
// source, the others have none. But with a rough wire, steps that belong to one side can appear on the other one.
//
//   the wire                                                   what is kept of the loop
//   doesn't cross itself, or only in loops that the offset     one parallel, from the part around the wire's start to
//   fills                                                      the part around its end
//   crosses itself in loops that leave holes, or runs there    all stretches that come from the wire
//   and back
//   moves on bisectors, and the loop is shorter than the       nothing: crossings of a rough wire leave such loops
//   offset
class OpenWireParallel {
 public:
  using Source = ZEOQDPolyOffsetWireSource;
  using Step = ZEOQDPolyOffsetWireStep;

  // `wire` is the outline as it was drawn, there and back.
  OpenWireParallel(ZEOPolyPolygon2D& wire, std::deque<Source>& sources, bool isOnBisectors)
      : _wire(wire), _sources(sources), _isOnBisectors(isOnBisectors) {}

  // Removes the sources of all other steps of the loop, and gives sources to the steps in gaps of the parallel. The
  // loop may begin at another step afterwards.
  void Choose(std::vector<Step>& steps, bool hasHoles);

 private:
  enum Crossing { Nowhere, InLoops, ThereAndBack };
  // Consecutive steps of a loop, from `first` to the one before `behind`.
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
  std::optional<Crossing> _crossing;  // computed when a loop first needs it
};
