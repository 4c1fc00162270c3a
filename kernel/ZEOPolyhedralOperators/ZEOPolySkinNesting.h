#pragma once

#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOSysTS/ZEOExport.h"

// Tells which of many skins lie inside which. A skin is a surface of triangles, or just some points. Skins may touch,
// but not cross. An open one encloses something only together with others that close it.
class ZEO_KERNEL_API ZEOPolySkinNesting {
 public:
  // Skins touch where they are not farther apart than the resolution.
  explicit ZEOPolySkinNesting(double resolution) : _resolution(resolution) {}

  // A new empty skin. Answers its number, from 0.
  int AddSkin();
  // To the last skin. With orientation -1 the triangles count as turned round. The mesh must live on unchanged.
  void AddMesh(const ZEOIPolyMesh& mesh, short orientation);
  void AddPoint(const ZEOMathPoint& point) { _skins.back().points.push_back(point); }

  // Skins that together form a closed surface, with 1 or, for those turned round, -1.
  struct Side {
    int skin;
    int orientation;
  };
  using Surface = std::vector<Side>;

  // What it encloses; below 0 when the triangles face inwards.
  double GetVolume(const Surface& surface) const;
  // 0 inside, 1 outside, E_FAIL for a skin that lies on the surface all over. The skin is none of the surface's own.
  HRESULT IsEnclosing(const Surface& surface, int skin);
  // All skins that can be part of a surface around this one.
  std::vector<int> GetSkinsAround(int skin);

 private:
  // Triangles of one mesh; in the order of the mesh they count on from `first`.
  struct Part {
    ZEOPolyMeshView view;
    ZEOMathBox box;
    int skin;
    int orientation;
    int first;
  };
  struct Triangle {
    ZEOMathPoint corners[3];
  };
  // Where a point of a skin lies among the others.
  struct Place {
    std::vector<std::pair<int, int>> windings;  // skins that the ray upwards crosses, with the sum of the senses
    std::vector<int> touched;                   // Ascending, as those above.
  };
  struct Skin {
    double volume = 0;  // seen from the common origin, so that the sum over a closed surface is its own
    int firstTriangle = 0, nbTriangles = 0;
    std::vector<ZEOMathPoint> points;
    std::vector<Place> places;  // Of its first points, as far as asked for.
  };

  const Part& GetPart(int triangle) const;
  static Triangle GetTriangle(const Part& part, int triangle);
  int GetNbPoints(const Skin& skin) const;
  ZEOMathPoint GetPoint(const Skin& skin, int k) const;
  const Place& GetPlace(int skin, int k);
  Place Locate(const ZEOMathPoint& point);
  void BuildTree();

  const double _resolution;
  ZEOMathPoint _origin;
  std::vector<Part> _parts;
  std::vector<Skin> _skins;
  int _nbTriangles = 0;

  // Few questions are answered by a look at all parts, many by a tree of triangles.
  int _nbQuestions = 0;
  ZEOBoxTree _tree;
  std::vector<int> _triangleAt;  // By place in the tree.
};
