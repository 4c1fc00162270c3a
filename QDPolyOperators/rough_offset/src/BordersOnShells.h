#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathBox.h"

class ZEOIPolyMesh;

// Finds shells that end on each other, so that their offsets pass through each other.
class BordersOnShells {
 public:
  explicit BordersOnShells(double resolution) : _Resolution(resolution) {}

  // Its triangles face to the side of the offset.
  void AddShell(const ZEOIPolyMesh& mesh);
  bool DoOffsetsMeet(double distance) const;

 private:
  struct Triangle {
    std::array<ZEOMathPoint, 3> corners;
    int shell;

    ZEOMathDirection GetNormal() const;
    double GetDistance(const ZEOMathPoint& point) const;
  };
  struct BorderBar {
    ZEOMathPoint middle;
    int triangle;
  };

  const double _Resolution;
  int _NbShells = 0;
  std::vector<Triangle> _Triangles;
  std::vector<ZEOMathBox> _Boxes;  // Of the triangles.
  std::vector<BorderBar> _Bars;
};
