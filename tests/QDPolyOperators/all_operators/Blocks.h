#pragma once

#include <array>
#include <set>

#include "Description.h"
#include "support/Triangles.h"

namespace support {

// Matter in unit cubes, which is added and removed in blocks. So flush sides, common edges and equal heights are
// frequent.
class Blocks {
 public:
  using Corner = std::array<int, 3>;
  static constexpr int Low = 1, High = 7;  // between which all corners lie

  void Put(const Corner& low, const Corner& high, bool isMatter);
  // Returns the skin in quadrangles, as fine as the description says. Those that lie in one plane and face the same way
  // are one group.
  Triangles MakeSkin(const Description& description) const;

 private:
  static constexpr int Step[] = {1, High + 1, (High + 1) * (High + 1)};  // to the next cube, and to the next corner
  static int GetNumber(int axis, int x, int u, int v) {
    return x * Step[axis] + u * Step[(axis + 1) % 3] + v * Step[(axis + 2) % 3];
  }

  bool _isMatter[(High + 1) * (High + 1) * (High + 1)] = {};  // by cube, which has the number of its low corner
  std::set<int> _lines[3];                                    // by axis: where blocks begin and end
};

}  // namespace support
