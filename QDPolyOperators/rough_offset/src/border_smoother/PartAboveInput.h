#pragma once

#include <array>
#include <map>
#include <utility>
#include <vector>

#include "MeshCurves.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

// The part of the offset mesh that lies above the input: the nearest place of the input is inside it, not on its
// border, and faces the offset. So it also ends where another border is nearer than the one below.
//
// Triangles through which its outline may pass are divided until they are as small as a voxel.
class PartAboveInput {
 public:
  explicit PartAboveInput(MeshCurves& curves);

  double GetArea() const;
  // Gives `curves` its outline, and says which pieces of the offset mesh are useful.
  void FindCurves();

 private:
  struct Corner {
    ZEOMathPoint position;
    ZEOPolyMeshPointDef place;  // On the offset mesh.
    bool isAbove;
  };
  struct Triangle {
    std::array<int, 3> corners;
    int whole;  // Of the offset mesh.
  };
  struct BorderBar {
    int border, bar;
    ZEOMathPoint start, end;
  };

  void BuildTrees();
  bool IsAbove(const ZEOMathPoint& point, ZEOMathPoint& foot) const;
  // Sets the place on the borders, or on one of them, that is nearest, and answers its distance.
  double FindOnBorder(const ZEOMathPoint& point, MCPoint& found, int onlyOn = -1) const;

  int AddCorner(const ZEOMathPoint& position, const ZEOPolyMeshPointDef& place);
  void Divide(const Triangle& triangle);
  bool MayBePassed(int a, int b) const;
  int GetMiddle(int a, int b, int whole);

  int AddCrossing(int a, int b, int whole);
  void AppendNeeded(const MeshCurve& curve, std::size_t first, std::size_t last, MeshCurve& straight) const;
  MeshCurve Straighten(const MeshCurve& curve);

  MeshCurves& _Curves;
  std::vector<int> _Triangles;  // Of the input, and the bars of its borders, in the order of their trees.
  std::vector<BorderBar> _Bars;
  ZEOBoxTree _TreeOfTriangles, _TreeOfBars;

  std::vector<Corner> _Corners;
  std::map<std::pair<int, int>, int> _Middles;  // Of divided bars.
  std::vector<Triangle> _Parts;
};
