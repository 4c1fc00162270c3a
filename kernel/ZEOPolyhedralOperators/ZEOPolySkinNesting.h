#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOSlantBox.h"
#include "ZEOSysTS/ZEOExport.h"

// Determines which of many skins lie inside which others. A skin is a surface of triangles, or only some points. Skins
// may touch, but not cross each other. An open skin only encloses something together with others that close it.
class ZEO_KERNEL_API ZEOPolySkinNesting {
 public:
  // Skins touch if their distance doesn't exceed the resolution.
  explicit ZEOPolySkinNesting(double resolution) : _resolution(resolution) {}

  // Adds an empty skin and returns its number, from 0.
  int AddSkin();
  // Adds triangles to the last skin. With orientation -1 they count as reversed. The mesh must stay unchanged as long
  // as this object exists.
  void AddMesh(const ZEOIPolyMesh& mesh, short orientation);
  void AddPoint(const ZEOMathPoint& point);

  int GetNbSkins() const { return static_cast<int>(_skins.size()); }
  const ZEOMathBox& GetBox(int skin) const { return _skins[skin].box; }

  // Skins that together form a closed surface; the orientation is 1, or -1 for reversed skins.
  struct Side {
    int skin;
    int orientation;
  };
  using Surface = std::vector<Side>;

  // Returns the enclosed volume; negative if the triangles face inwards.
  double GetVolume(const Surface& surface) const;
  double GetArea(const Surface& surface) const;
  // Returns false for a tiny surface, and for one that coincides with itself everywhere, whose volume consists of
  // rounding errors.
  bool HasContent(const Surface& surface) const;
  // Returns 0 if the skin is inside, 1 if it is outside, and E_FAIL if it lies completely on the surface. The skin must
  // not be part of the surface.
  HRESULT IsEnclosing(const Surface& surface, int skin) { return IsEnclosing(surface, skin, _resolution); }
  // For a skin that is nowhere farther from the surface than the resolution: here it only touches where it lies exactly
  // on the surface.
  HRESULT IsEnclosingExactly(const Surface& surface, int skin) { return IsEnclosing(surface, skin, 0); }
  // Returns how often the skin winds around the point: 1 inside a closed skin whose triangles face outwards, -1 if they
  // face inwards. Returns 0 on the skin.
  int GetNbWindings(int skin, const ZEOMathPoint& point);
  // Returns whether the skin touches the point.
  bool IsOnSkin(int skin, const ZEOMathPoint& point);
  // Returns whether both closed skins enclose some common matter. Only tests many positions on the skins, so a small
  // common part may be missed.
  bool AreOverlapping(int one, int other);

 private:
  struct Triangle {
    ZEOMathPoint corners[3];
    int orientation;
  };
  // The triangles of one mesh. Within the skin, their numbers begin with `first`.
  struct Part {
    ZEORef<const ZEOIPolyMesh> mesh;
    ZEOPolyMeshView view;
    int orientation;
    int first;
    ZEOMathBox box;

    // `k` is the position in the mesh, from 0.
    Triangle GetTriangle(int k) const {
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
      return {{view.position[a], view.position[b], view.position[c]}, orientation};
    }
    // Skins on both sides of a face have the same mesh.
    bool IsSameMesh(const Part& other) const {
      return view.corner == other.view.corner && view.triangle == other.view.triangle && view.count == other.view.count;
    }
  };
  struct Place {
    ZEOMathPoint point;
    const Part* part;  // on which the point lies; null for a single point
  };
  struct Skin {
    std::vector<Part> parts;
    std::vector<ZEOMathPoint> points;
    int nbTriangles = 0;
    double volume = 0;  // relative to a common origin, so that the sum over a closed surface is its volume
    double area = 0;
    ZEOMathBox box;

    // Few queries search all triangles; many use a tree.
    int nbQuestions = 0;
    ZEOBoxTree tree;
    std::vector<int> triangleAt;  // by place in the tree
    std::optional<ZEOSlantBox> slantBox;

    const Part& GetPart(int triangle) const;
    Triangle GetTriangle(int triangle) const;
    // Number of test points on the skin.
    int GetNbPlaces() const { return nbTriangles > 0 ? nbTriangles : static_cast<int>(points.size()); }
    Place GetPlace(int k) const;
    void BuildTree();
    const ZEOSlantBox& GetSlantBox();
  };

  HRESULT IsEnclosing(const Surface& surface, int skin, double resolution);
  // Adds the contribution of the skin to the winding number of the place. Returns false if the skin touches the place.
  static bool CountWindings(const Place& place, double resolution, Skin& skin, int& nbWindings);

  struct Measure {
    ZEOMathBox box;
    double volume = 0, area = 0;
  };
  Measure MeasureMesh(const ZEOPolyMeshView& view) const;

  const double _resolution;
  ZEOMathPoint _origin;
  // Most meshes are added twice, once for each side.
  std::unordered_map<const ZEOIPolyMesh*, Measure> _measures;
  std::vector<Skin> _skins;
};
