#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOSlantBox.h"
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
  void AddPoint(const ZEOMathPoint& point);

  const ZEOMathBox& GetBox(int skin) const { return _skins[skin].box; }

  // Skins that together form a closed surface, with 1 or, for those turned round, -1.
  struct Side {
    int skin;
    int orientation;
  };
  using Surface = std::vector<Side>;

  // What it encloses; below 0 when the triangles face inwards.
  double GetVolume(const Surface& surface) const;
  double GetArea(const Surface& surface) const;
  // No for a speck, and where the surface lies on itself all over: rounding alone makes a volume there.
  bool HasContent(const Surface& surface) const;
  // 0 inside, 1 outside, E_FAIL for a skin that lies on the surface all over. The skin is none of the surface's own.
  HRESULT IsEnclosing(const Surface& surface, int skin) { return IsEnclosing(surface, skin, _resolution); }
  // The same for a skin that is nowhere farther away than the resolution: it touches only where it lies on the surface.
  HRESULT IsEnclosingExactly(const Surface& surface, int skin) { return IsEnclosing(surface, skin, 0); }
  // Whether both closed skins enclose the same matter somewhere, or all over. Many places on them tell, so that a small
  // part in common may be missed.
  bool AreOverlapping(int one, int other);

 private:
  struct Triangle {
    ZEOMathPoint corners[3];
    int orientation;
  };
  // The triangles of one mesh. Within the skin they count on from `first`.
  struct Part {
    ZEOPolyMeshView view;
    int orientation;
    int first;
    ZEOMathBox box;

    // By its place in the mesh, from 0.
    Triangle GetTriangle(int k) const {
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
      return {{view.position[a], view.position[b], view.position[c]}, orientation};
    }
    // Skins on both sides of a face share its mesh.
    bool IsSameMesh(const Part& other) const {
      return view.corner == other.view.corner && view.triangle == other.view.triangle && view.count == other.view.count;
    }
  };
  struct Place {
    ZEOMathPoint point;
    const Part* part;  // On which it lies; null for a lone point.
  };
  struct Skin {
    std::vector<Part> parts;
    std::vector<ZEOMathPoint> points;
    int nbTriangles = 0;
    double volume = 0;  // seen from the common origin, so that the sum over a closed surface is its own
    double area = 0;
    ZEOMathBox box;

    // Few questions are answered by a look at all triangles, many by a tree of them.
    int nbQuestions = 0;
    ZEOBoxTree tree;
    std::vector<int> triangleAt;  // by place in the tree
    std::optional<ZEOSlantBox> slantBox;

    const Part& GetPart(int triangle) const;
    Triangle GetTriangle(int triangle) const;
    // Points on the skin.
    int GetNbPlaces() const { return nbTriangles > 0 ? nbTriangles : static_cast<int>(points.size()); }
    Place GetPlace(int k) const;
    void BuildTree();
    const ZEOSlantBox& GetSlantBox();
  };

  HRESULT IsEnclosing(const Surface& surface, int skin, double resolution);
  // How often the skin winds around the place, as far as it can tell alone. No when it touches the place.
  static bool CountWindings(const Place& place, double resolution, Skin& skin, int& nbWindings);

  struct Measure {
    ZEOMathBox box;
    double volume = 0, area = 0;
  };
  Measure MeasureMesh(const ZEOPolyMeshView& view) const;

  const double _resolution;
  ZEOMathPoint _origin;
  std::unordered_map<const ZEOIPolyMesh*, Measure> _measures;  // Many a mesh comes once for each of its sides.
  std::vector<Skin> _skins;
};
