#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathBox.h"

class ZEOIPolyMesh;

// Finds shells whose borders lie on other shells so that their offsets pass through each other.
class BordersOnShells {
 public:
  explicit BordersOnShells(double resolution) : _Resolution(resolution) {}

  // The triangles of the shell have to face the side of the offset.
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
  std::vector<ZEOMathBox> _Boxes;  // by triangle
  std::vector<BorderBar> _Bars;
};
