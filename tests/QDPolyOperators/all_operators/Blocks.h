#pragma once

#include <array>
#include <set>

#include "Description.h"
#include "support/Triangles.h"

namespace support {

// Matter in unit cubes, which is put there and taken away in blocks. So flush sides, common edges and equal heights are
// the rule.
class Blocks {
 public:
  using Corner = std::array<int, 3>;
  static constexpr int Low = 1, High = 7;  // between which all corners lie

  void Put(const Corner& low, const Corner& high, bool isMatter);
  // In quadrangles, as fine as the description says. Those in one plane that look the same way are one group.
  Triangles MakeSkin(const Description& description) const;

 private:
  static constexpr int Step[] = {1, High + 1, (High + 1) * (High + 1)};  // to the next cube, and to the next corner
  static int GetNumber(int axis, int x, int u, int v) {
    return x * Step[axis] + u * Step[(axis + 1) % 3] + v * Step[(axis + 2) % 3];
  }

  bool _isMatter[(High + 1) * (High + 1) * (High + 1)] = {};  // of each cube, which has the number of its low corner
  std::set<int> _lines[3];                                    // where blocks begin and end along each axis
};

}  // namespace support
