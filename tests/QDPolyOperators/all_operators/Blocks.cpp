/*
 * Fills a grid of unit cubes block by block and turns it into a surface of quadrangles. Put notes
 * where blocks begin and end, so MakeSkin can treat the space between neighbouring lines as
 * uniform and test one cube there.
 */
#include "Blocks.h"

#include <algorithm>
#include <iterator>

namespace support {

void Blocks::Put(const Corner& low, const Corner& high, bool isMatter) {
  for (int axis = 0; axis < 3; ++axis) _lines[axis].insert({low[axis], high[axis]});
  for (int x = low[0]; x < high[0]; ++x) {
    for (int y = low[1]; y < high[1]; ++y) {
      for (int z = low[2]; z < high[2]; ++z) _isMatter[GetNumber(0, x, y, z)] = isMatter;
    }
  }
}

// Each quadrangle lies between four lines.
Triangles Blocks::MakeSkin(const Description& description) const {
  std::set<int> lines[3] = {_lines[0], _lines[1], _lines[2]};
  for (int line = Low; description.isFine && line <= High; ++line) {
    for (std::set<int>& ofAxis : lines) ofAxis.insert(line);
  }
  Triangles skin;
  for (int z = 0; z <= High; ++z) {
    for (int y = 0; y <= High; ++y) {
      for (int x = 0; x <= High; ++x) skin.AddPoint({double(x), double(y), double(z)});
    }
  }
  for (int axis = 0; axis < 3; ++axis) {
    const std::set<int>&us = lines[(axis + 1) % 3], &vs = lines[(axis + 2) % 3];
    for (const int x : lines[axis]) {
      for (auto u = us.begin(), nextU = std::next(u); nextU != us.end(); u = nextU++) {
        for (auto v = vs.begin(), nextV = std::next(v); nextV != vs.end(); v = nextV++) {
          const bool isAbove = _isMatter[GetNumber(axis, x, *u, *v)];
          // A side exists where matter meets emptiness. Since corners stay within 1 to 7, the
          // cubes numbered 0 and 7 along an axis stay empty, and x - 1 stays in the grid.
          if (isAbove == _isMatter[GetNumber(axis, x - 1, *u, *v)]) continue;
          std::array corners{GetNumber(axis, x, *u, *v), GetNumber(axis, x, *nextU, *v),
                             GetNumber(axis, x, *nextU, *nextV), GetNumber(axis, x, *u, *nextV)};
          // The corners turn around the positive axis. With matter above, the outside is below, so
          // the turn is reversed.
          if (isAbove) std::swap(corners[1], corners[3]);
          if (description.hasOtherDiagonals) std::ranges::rotate(corners, corners.begin() + 1);
          // Axis 1, x = 3 and matter above give 2 * (3 + 8) + 1 = 23, which no other plane or
          // direction shares.
          const int side = 2 * (x + (High + 1) * axis) + isAbove;
          skin.AddQuad(corners[0], corners[1], corners[2], corners[3], side);
        }
      }
    }
  }
  return skin;
}

}  // namespace support
