#pragma once

#include <vector>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "support/Triangles.h"

namespace support {

// The bars of a mesh with their triangles, all numbered from 0. Half-bar 3t + k runs from corner k of triangle t to the
// next one.
class Bars {
 public:
  explicit Bars(const Triangles& mesh);

  int GetCount() const { return static_cast<int>(_first.size()) - 1; }
  int GetBar(int halfBar) const { return _barOf[halfBar]; }
  int CountHalves(int bar) const { return _first[bar + 1] - _first[bar]; }
  int GetHalf(int bar, int i) const { return _halves[_first[bar] + i]; }
  // Returns the other half-bar of a bar that has exactly two.
  int GetOther(int halfBar) const;
  // Returns whether the bar has exactly two triangles, which pass it in opposite directions.
  bool IsRegular(int bar) const;

  int StartOf(int halfBar) const { return _mesh.corners[halfBar / 3][halfBar % 3]; }
  int EndOf(int halfBar) const { return StartOf(NextInTriangle(halfBar)); }
  static int NextInTriangle(int halfBar) { return halfBar % 3 == 2 ? halfBar - 2 : halfBar + 1; }

 private:
  const Triangles& _mesh;
  std::vector<int> _barOf;   // by half-bar
  std::vector<int> _halves;  // the half-bars, bar by bar
  std::vector<int> _first;   // by bar: its first position in _halves; one more at the end
};

// Numbers the sets from 0, in the order of their lowest members. Returns their number.
int NumberSets(ZEODisjointSets& sets, int nbMembers, std::vector<int>& setOf);

}  // namespace support
