#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOEdge;

// An unfinished mesh of a face. It starts with the points of the face's edges and vertices; the functions for each kind
// of surface add normals, inner points and triangles. Points are counted from 0.
struct ZEOTessPatch {
  // The points of an edge along its polyline.
  struct Line {
    const ZEOEdge* edge;
    std::vector<int> points;
  };
  // A line in a loop. Seen from the tip of the surface's normal, the face lies on its left, or else on its right; if
  // the line isn't a border, on both sides.
  struct Use {
    int line;
    bool isOnLeft;
    bool isBorder;
  };

  std::vector<ZEOMathPoint> points;
  std::vector<Line> lines;
  std::vector<Use> uses;

  std::vector<ZEOMathDirection> normals;      // one for each point
  std::vector<std::array<int, 3>> triangles;  // in the orientation of the normals
};
