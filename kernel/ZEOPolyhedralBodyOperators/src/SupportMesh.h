#pragma once

#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "arrangement/OperandBody.h"

// Where wires lie on the meshes of a body.
namespace Arrangement {

// A place on the mesh: at a vertex, on a bar or inside a triangle.
struct Place {
  int triangle = -1;  // one that holds it; -1: nowhere
  Bar on;             // the bar; a vertex stands here twice; none inside the triangle
  ZEOMathPoint position;

  bool IsSame(const Place& other) const {
    return triangle >= 0 && other.triangle >= 0 && on == other.on && position.SquareDistanceTo(other.position) == 0;
  }
  bool IsOn(Bar bar) const { return on.a >= 0 && (on.a == bar.a || on.a == bar.b) && (on.b == bar.a || on.b == bar.b); }
};

// The part of a support that wires can touch. What lies nearer than the tolerance to an edge or vertex of the body is
// on it; vertices and bars inside its faces attract only what they can't be told from.
class SupportMesh {
 public:
  SupportMesh(const OperandBody& body, const ZEOMathBox& wires, double tolerance, double resolution);

  Place FindPlace(const ZEOMathPoint& point) const;

  struct End {
    ZEOMathPoint point;
    Place place;  // may be nowhere
  };
  struct Step {
    int triangle;  // that holds it; -1: it leads beside the mesh
    Place to;
  };
  // The way over the mesh along a straight bar of a wire, with a step for each bar that it crosses.
  std::vector<Step> FindWay(const End& from, const End& to) const;

  // A triangle as its face shows it, or a bar as its edge does.
  struct View {
    ZEOPolyCell* cell;
    ZEOIPolyMesh* mesh;
    int triangle;                           // in the mesh; 0 for a bar
    std::array<int, 3> corner, meshVertex;  // the vertices here and in the mesh
  };
  View GetFaceView(int triangle) const;
  // Of the bar when both places of the triangle lie on the same edge of the body.
  View GetLowestView(int triangle, const Place& one, const Place& other) const;
  ZEOPolyMeshPointDef GetDef(const Place& place, const View& view) const;

 private:
  // A bar on an edge of the body, with its rank along it.
  struct EdgeBar {
    Bar bar;
    int edge, rank;
    friend auto operator<=>(const EdgeBar&, const EdgeBar&) = default;
  };
  struct Crossing {
    Place place;
    double share, squareDistance;  // along the way, and from it
  };
  // Two places of a triangle, by number.
  struct Link {
    int from, to, triangle;
    double cost;
  };
  // From where the shortest way reaches a place, and in which triangle.
  struct Origin {
    int place = 0, triangle = -1;
  };

  std::vector<Step> FindShortestWay(const End& from, const End& to) const;
  std::vector<Step> FindWayInTriangle(const End& from, const End& to) const;
  bool IsInCrowd(const ZEOMathPoint& point, const std::vector<int>& triangles) const;
  std::vector<Step> FindWayInFaces(const End& from, const End& to, const std::vector<int>& triangles) const;
  std::vector<Step> FindWayOver(const End& from, const End& to, const std::vector<int>& triangles) const;
  std::vector<int> FindTriangles(const ZEOMathPoint& from, const ZEOMathPoint& to) const;
  void AddPlacesOnOtherSheets(const End& end, const std::vector<int>& triangles, std::vector<Place>& places) const;
  std::vector<Crossing> FindCrossings(const End& from, const End& to, const std::vector<int>& triangles) const;
  std::vector<Link> FindLinks(const std::vector<Place>& places, const std::vector<int>& triangles) const;
  static std::vector<Origin> FindOrigins(std::size_t nbPlaces, const std::vector<Link>& links);
  bool FindOnBar(const ZEOMathPoint& from, const ZEOMathPoint& to, Bar bar, double reach, Crossing& crossing) const;
  const EdgeBar* FindEdge(Bar bar) const;
  bool IsCellVertex(int vertex) const;
  bool IsIn(int triangle, const Place& place) const;
  bool FindOnBorder(int triangle, const ZEOMathPoint& position, Place& place) const;
  int GetSheet(const Place& place) const { return _sheetOf[GetCorners(place.triangle)[0]]; }

  const std::array<int, 3>& GetCorners(int triangle) const { return _body.flat.corner[triangle]; }
  const ZEOMathPoint& GetPosition(int vertex) const { return _body.flat.position[vertex]; }

  const OperandBody& _body;
  double _tolerance, _resolution;
  std::vector<EdgeBar> _edgeBar;  // sorted
  ZEOBoxTree _tree;
  std::vector<int> _triangleAt;  // each place of the tree
  std::vector<int> _sheetOf;     // each vertex; a sheet is what hangs together over these triangles
};

}  // namespace Arrangement
