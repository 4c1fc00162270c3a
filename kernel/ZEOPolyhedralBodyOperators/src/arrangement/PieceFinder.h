#pragma once

#include <span>
#include <vector>

#include "UnionFind.h"

namespace Arrangement {

// A patch of an operand at a bar where it meets other patches of the operand, and the side of a cutter on which it lies
// there.
struct PatchAtBar {
  // Whether patches at the bar are connected if they lie on the same side. Beside a cutter and at needles that is
  // doubtful: they are only joined if the cutter separates them nowhere else, and those that touch along the longest
  // bars come first.
  enum Kind : unsigned char { Joined, Doubtful, Unknown };
  int bar, patch;
  double length;  // of the bar
  signed char side;
  Kind kind;
};

// Finds the pieces into which several cutters divide an operand.
//
// A cutter is at few of the bars, mostly. So the cutters are halved again and again, and what none of a half touches is
// joined once for all of them (offline dynamic connectivity).
class PieceFinder {
 public:
  // Takes the patches at all bars as they are without cutters, sorted by bar.
  PieceFinder(int nbPatches, int nbBars, std::vector<PatchAtBar> patches);

  // Adds a cutter, with the patches at the bars where it is.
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

  // Sets of patches (a union-find) whose joins can be taken back.
  int Find(int patch) const {
    while (_parent[patch] != patch) patch = _parent[patch];
    return patch;
  }
  bool AreJoined(const Joint& joint) const;
  void Join(int one, int two);
  void JoinAll(const Joint& joint);
  void TakeBackJoins(std::size_t count);

  std::vector<PatchAtBar> _patch;
  // By patch at a bar: the rank at that bar of the first patch that no cutter separates from it.
  std::vector<int> _first;
  std::vector<std::vector<PatchAtBar>> _ofCutter;
  std::vector<int> _parent, _size;  // by patch
  std::vector<int> _joined;         // patches that got a parent, in that order
  // The current set of cutters has the number `_round`. By bar and by set of patches: the last set of cutters that
  // touched it.
  int _round = 0;
  std::vector<int> _roundOfBar, _roundOfPatch;
};

}  // namespace Arrangement
