#pragma once

#include <array>
#include <map>
#include <utility>
#include <vector>

#include "MeshCurves.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

// The part of the offset mesh that lies above the input. A point does if the nearest point of the input is inside the
// input, not on its border, and faces the offset. So the part also ends where another border is nearer than the one
// below.
//
// Triangles through which the outline of the part may pass are divided until they are as small as a voxel.
class PartAboveInput {
 public:
  explicit PartAboveInput(MeshCurves& curves);

  double GetArea() const;
  // Stores the outline in `curves`, and marks the useful pieces of the offset mesh.
  void FindCurves();

 private:
  struct Corner {
    ZEOMathPoint position;
    ZEOPolyMeshPointDef place;  // on the offset mesh
    bool isAbove;
  };
  struct Triangle {
    std::array<int, 3> corners;
    int whole;  // the triangle of the offset mesh to which it belongs
  };
  struct BorderBar {
    int border, bar;
    ZEOMathPoint start, end;
  };

  void BuildTrees();
  bool IsAbove(const ZEOMathPoint& point, ZEOMathPoint& foot) const;
  // Finds the nearest point on the borders, or on the border `onlyOn`, and returns its distance.
  double FindOnBorder(const ZEOMathPoint& point, MCPoint& found, int onlyOn = -1) const;

  int AddCorner(const ZEOMathPoint& position, const ZEOPolyMeshPointDef& place);
  void Divide(const Triangle& triangle);
  bool MayBePassed(int a, int b) const;
  int GetMiddle(int a, int b, int whole);

  int AddCrossing(int a, int b, int whole);
  void AppendNeeded(const MeshCurve& curve, std::size_t first, std::size_t last, MeshCurve& straight) const;
  MeshCurve Straighten(const MeshCurve& curve);

  MeshCurves& _Curves;
  std::vector<int> _Triangles;   // triangles of the input, in the order of their tree
  std::vector<BorderBar> _Bars;  // bars of its borders, in the order of their tree
  ZEOBoxTree _TreeOfTriangles, _TreeOfBars;

  std::vector<Corner> _Corners;
  std::map<std::pair<int, int>, int> _Middles;  // middles of divided bars, by their ends
  std::vector<Triangle> _Parts;
};
