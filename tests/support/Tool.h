#pragma once

#include <vector>

#include "support/Triangles.h"

namespace support {

// A quadrangular face, as the bottom of a pocket or the top of a pad, and walls from its border up or down. Their
// oriented normals agree: they point up, and to the inside if the walls go up.
struct Tool {
  std::vector<ZEOMathPoint> outline;  // counter-clockwise from above

  // Makes a tool between x = 2 and 8, with the given heights at these ends.
  static Tool Make(double low, double high) { return {{{2, 2, low}, {8, 2, high}, {8, 8, high}, {2, 8, low}}}; }

  Triangles MakeFloor() const {
    Triangles floor;
    floor.points = outline;
    floor.AddQuad(0, 1, 2, 3, 1);
    return floor.Invert();
  }
  // Returns the floor and the walls in one shell.
  Triangles MakeCup(double height) const {
    Triangles cup = MakeWalls(height);
    cup.AddQuad(3, 2, 1, 0, 5);
    return cup;
  }
  Triangles MakeWalls(double height) const {
    Triangles walls;
    walls.points = outline;
    for (const ZEOMathPoint& point : outline) walls.AddPoint({point.GetX(), point.GetY(), height});
    for (int k = 0; k < 4; ++k) walls.AddQuad(k, (k + 1) % 4, 4 + (k + 1) % 4, 4 + k, k + 1);
    return walls;
  }
};

}  // namespace support
