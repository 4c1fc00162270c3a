#pragma once

#include <array>
#include <cstdio>
#include <set>
#include <string>
#include <vector>

#include "support/Triangles.h"

// Draws bodies as shaded triangles with the edges of their faces, as SVG. The view, the light and the scale are the
// same for all drawings.
class Drawing {
 public:
  // Faces are groups of the mesh; those in `accented` have the second colour. Of solids, only the triangles that face
  // the viewer are drawn; of skins, both sides.
  void AddSolid(const support::Triangles& mesh, const std::set<int>& accented = {}) { Add(mesh, accented, false); }
  void AddSkin(const support::Triangles& mesh, const std::set<int>& accented = {}) { Add(mesh, accented, true); }

  // Writes the drawing, with its centre at the given position of the sheet.
  void Write(std::FILE* file, int x, int y) const;

 private:
  // A triangle as seen by the viewer: counter-clockwise, with z pointing to the viewer. A line is a very thin triangle
  // without colour, slightly in front of its face; its second corner is the end of the line.
  struct Triangle {
    std::array<ZEOMathPoint, 3> corners;
    std::string colour;
  };
  using Layer = std::vector<const Triangle*>;

  void Add(const support::Triangles& mesh, const std::set<int>& accented, bool isTwoSided);
  void AddLine(const ZEOMathPoint& start, const ZEOMathPoint& end);
  // Sorts the triangles from back to front. The triangles of a layer have one colour and don't overlap.
  std::vector<Layer> MakeLayers() const;

  std::vector<Triangle> _triangles;
};
