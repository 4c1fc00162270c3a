#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOEdge;

// The mesh of a face in the making. It begins with the points of the face's edges and vertices; the kind of surface
// adds normals, inner points and triangles. Points count from 0.
struct ZEOTessPatch {
  // The points of an edge along its polyline.
  struct Line {
    const ZEOEdge* edge;
    std::vector<int> points;
  };
  // A line in a loop. Seen from the tip of the surface's normal, the face lies on its left, on its right, or on both.
  struct Use {
    int line;
    bool isOnLeft;
    bool isBorder;
  };

  std::vector<ZEOMathPoint> points;
  std::vector<Line> lines;
  std::vector<Use> uses;

  std::vector<ZEOMathDirection> normals;      // One for each point.
  std::vector<std::array<int, 3>> triangles;  // Wound with the normals.
};
