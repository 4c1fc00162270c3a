#pragma once

#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "arrangement/OperandBody.h"

// Finds where wires lie on the meshes of a body.
namespace Arrangement {

// A point on the mesh: at a vertex, on a bar or inside a triangle.
struct Place {
  int triangle = -1;  // a triangle that contains it; -1 if the point isn't on the mesh
  Bar on;             // the bar; for a vertex, it has that vertex at both ends; unset inside a triangle
  ZEOMathPoint position;

  bool IsSame(const Place& other) const {
    return triangle >= 0 && other.triangle >= 0 && on == other.on && position.SquareDistanceTo(other.position) == 0;
  }
  bool IsOn(Bar bar) const { return on.a >= 0 && (on.a == bar.a || on.a == bar.b) && (on.b == bar.a || on.b == bar.b); }
};

// The part of a support that wires can touch. Points that are nearer to an edge or vertex of the body than the
// tolerance are moved onto it. Vertices and bars inside its faces only attract points that can't be distinguished from
// them.
class SupportMesh {
 public:
  SupportMesh(const OperandBody& body, const ZEOMathBox& wires, double tolerance, double resolution);

  Place FindPlace(const ZEOMathPoint& point) const;

  struct End {
    ZEOMathPoint point;
    Place place;  // may be off the mesh
  };
  struct Step {
    int triangle;  // the triangle through which the step leads; -1 if it leads beside the mesh
    Place to;
  };
  // Returns the path over the mesh along a straight bar of a wire, with a step for each bar that it crosses.
  std::vector<Step> FindWay(const End& from, const End& to) const;

  // A triangle as part of a face, or a bar as part of an edge.
  struct View {
    ZEOPolyCell* cell;
    ZEOIPolyMesh* mesh;
    int triangle;                           // in the mesh; 0 for a bar
    std::array<int, 3> corner, meshVertex;  // the vertices here, and those in the mesh
  };
  View GetFaceView(int triangle) const;
  // Returns the view of a bar if both points in the triangle lie on the same edge of the body, otherwise that of the
  // triangle.
  View GetLowestView(int triangle, const Place& one, const Place& other) const;
  ZEOPolyMeshPointDef GetDef(const Place& place, const View& view) const;

 private:
  // A bar on an edge of the body, and its rank along the edge.
  struct EdgeBar {
    Bar bar;
    int edge, rank;
    friend auto operator<=>(const EdgeBar&, const EdgeBar&) = default;
  };
  struct Crossing {
    Place place;
    double share, squareDistance;  // along the path, and from it
  };
  // A connection between two points in a triangle, both by number.
  struct Link {
    int from, to, triangle;
    double cost;
  };
  // The previous point on the shortest path to a point, and the triangle between them.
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
  std::vector<int> _triangleAt;  // by position in the tree
  std::vector<int> _sheetOf;     // by vertex; a sheet is a connected part of these triangles
};

}  // namespace Arrangement
