#pragma once

#include <span>
#include <vector>

#include "UnionFind.h"

namespace Arrangement {

// A patch of an operand at a bar where it meets others of it, and the side of a cutter on which it lies there.
struct PatchAtBar {
  // What patches on one side are. Beside a cutter, or at needles, one can't be sure: there only those are joined that
  // it parts nowhere else, first where they touch along the longest bars.
  enum Kind : unsigned char { Joined, Doubtful, Unknown };
  int bar, patch;
  double length;  // of the bar
  signed char side;
  Kind kind;
};

// Finds what hangs together for each of several cutters.
//
// Mostly a cutter is at few of the bars. So the cutters are halved again and again, and what none of a half touches is
// joined once for all of them (offline dynamic connectivity).
class PieceFinder {
 public:
  // The patches at all bars as they are without cutters. Those at one bar stand together.
  PieceFinder(int nbPatches, int nbBars, std::vector<PatchAtBar> patches);

  // How they are at the bars where it is.
  void AddCutter(std::vector<PatchAtBar> patches) { _ofCutter.push_back(std::move(patches)); }
  UnionFind Run();

 private:
  using Joint = std::span<const PatchAtBar>;  // all at one bar
  using Joints = std::vector<Joint>;
  static Joints GetJoints(const std::vector<PatchAtBar>& patches);
  void Divide(int beginCutter, int endCutter, Joints open);
  void JoinUntouched(const Joints& open);
  void CutBy(int cutter, const Joints& open);
  void JoinDoubtful(const Joints& doubtful, const Joints& cut);
  void Part(const Joint& joint);

  // Sets of patches, whose joins can be taken back.
  int Find(int patch) const {
    while (_parent[patch] != patch) patch = _parent[patch];
    return patch;
  }
  bool AreJoined(const Joint& joint) const;
  void Join(int one, int two);
  void JoinAll(const Joint& joint);
  void TakeBackJoins(std::size_t count);

  std::vector<PatchAtBar> _patch;
  std::vector<int> _first;  // by patch at a bar: the first one there that no cutter parts from it, counted in the joint
  std::vector<std::vector<PatchAtBar>> _ofCutter;
  std::vector<int> _parent, _size;  // by patch
  std::vector<int> _joined;         // patches that got a parent, one after the other
  // The last set of cutters that touches a bar, and a set of patches.
  int _round = 0;
  std::vector<int> _roundOfBar, _roundOfPatch;
};

}  // namespace Arrangement
