/*
 * Holds a table of small bodies, each paired with the name of a flaw it has and the answer
 * expected for it. Most recipes start from a Sketch, which adds faces, edges and vertices without
 * checking that they fit, or from a Square, a Sketch that already has one face. Others change a
 * triangle mesh first and convert it as a whole. Points of a Triangles mesh count from 0 but the
 * vertices of the converted mesh from 1, so point 9 is mesh vertex 10.
 */
#pragma once

#include <array>
#include <functional>
#include <limits>
#include <map>
#include <numbers>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "kernel/ZEOPolyhedralObjects/Meshes.h"
#include "support/Bodies.h"

// A polyhedral body for each flaw that the checks can find.
namespace support::flaws {

// Builds a body cell by cell, correct or not.
struct Sketch {
  ZEORef<ZEOPolyBody> body{ZEOPolyBody::NewNative(1)};
  std::map<int, ZEOPolyVertex*> vertexAt;  // by mesh vertex; faces share them

  ZEOPolyFace* AddFace(const Triangles& triangles, unsigned char vertexNormals = 0) {
    return body->MakeFace(MakeMesh(triangles, vertexNormals).Get());
  }
  // The key is only the number, not the position or the mesh: vertex 1 of two faces is one body
  // vertex, even if they lie apart.
  ZEOPolyVertex* GetVertex(int meshVertex) {
    ZEOPolyVertex*& vertex = vertexAt[meshVertex];
    if (!vertex) vertex = body->MakeVertex();
    return vertex;
  }
  // With an edge given, it gets one more line, on this face, and no vertices are made. Nothing
  // here compares the lines, which lets a recipe join faces that do not match. Without one, the
  // list must not be empty, as its ends become the vertices.
  ZEOPolyEdge* AddEdge(ZEOPolyFace* face, const std::vector<int>& meshVertices, ZEOPolyEdge* edge = nullptr) {
    const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(face->GetSurface()->GetMesh()));
    for (const int vertex : meshVertices) line->Append(vertex);
    if (!edge) edge = body->MakeEdge(GetVertex(meshVertices.front()), GetVertex(meshVertices.back()));
    body->FaceAddEdge(face, edge, line.Get(), 0);
    return edge;
  }
  void AddPointOnFace(ZEOPolyFace* face, int meshVertex) {
    body->MakeFaceVertex(face, ZEORef(ZEOPolySurfaceVertex::New(face->GetSurface()->GetMesh(), meshVertex)).Get());
  }
  // The ends are new vertices in each call, so two wires never share one, even where they touch.
  void AddWire(std::initializer_list<ZEOMathPoint> points) {
    const ZEORef<ZEOPolyLine> line(ZEOPolyLine::New(1, 0, 0));
    for (const ZEOMathPoint& point : points) line->AppendVertex(point);
    body->MakeEdge(line.Get(), body->MakeVertex(), body->MakeVertex());
  }
};

// A square of 2 x 2 squares with its border. Its mesh vertices are 1 2 3, 4 5 6 and 7 8 9 along y.
struct Square : Sketch {
  using Border = std::vector<std::vector<int>>;
  // The default sides run head to tail around the square, 1 4 7 8 9 6 3 2 1. An empty border gives
  // a face without edges.
  explicit Square(const Border& border = {{1, 4, 7}, {7, 8, 9}, {9, 6, 3}, {3, 2, 1}},
                  const Triangles& triangles = MakeSquare(2, 2)) {
    face = AddFace(triangles);
    for (const auto& side : border) AddEdge(face, side);
  }
  ZEOPolyFace* face;
};

// A single face along a polyline in the plane y = 0.
inline Triangles MakeBand(std::initializer_list<std::array<double, 2>> profile) {
  // Each profile point gives two mesh points, at y = 0 and y = 1, and each leg one quad. The
  // second point has `next` = 2 and adds the quad 0 2 3 1; the first has no leg behind it.
  Triangles band;
  for (const auto& [x, z] : profile) {
    const int next = band.AddPoint({x, 0, z});
    band.AddPoint({x, 1, z});
    if (next > 0) band.AddQuad(next - 2, next, next + 1, next - 1, 0);
  }
  return band;
}

inline ZEORef<ZEOPolyBody> MakeSkin(const Triangles& mesh) { return MakePolyBody(mesh, Kind::Skin); }
// The type is set after the skin is made, so the mesh may be open or turned inside out and still
// claim to be a solid.
inline ZEORef<ZEOPolyBody> MakeTyped(const Triangles& mesh) {
  ZEORef<ZEOPolyBody> body = MakeSkin(mesh);
  Poly::SetSolidType(body.Get());
  return body;
}

inline Triangles Join(Triangles first, const Triangles& second) { return first.Append(second); }

constexpr double Near = 5e-4;  // half a resolution
// Comparisons with it are false, so it lies within no bounds.
constexpr double NotANumber = std::numeric_limits<double>::quiet_NaN();

// A body with the error or warning `name`.
struct Flaw {
  const char* name;
  HRESULT answer;  // a body with only warnings is ready
  // Builds a new body at each call, so a caller may change what it gets.
  std::function<ZEORef<ZEOPolyBody>()> make;
};

inline const Flaw Flaws[] = {
    {"eBadVertex_OnEdge", S_FALSE,
     [] {
       // Vertex 4 is the middle of the side 1 4 7.
       Square s;
       s.AddPointOnFace(s.face, 4);
       return s.body;
     }},
    {"eBadVertex_OnVertex", S_FALSE,
     [] {
       // Vertex 7 is a corner, where two sides already share a body vertex.
       Square s;
       s.AddPointOnFace(s.face, 7);
       return s.body;
     }},
    {"eBadEdge_NonMatchingSurfaceVertexLine", S_FALSE,
     [] {
       // The coarse square has only four mesh vertices, with 1 and 3 at the ends of the same side.
       // The edge thus has a line of three vertices and one of two.
       Square s;
       ZEOPolyEdge* edge = s.AddEdge(s.AddFace(MakeSquare(2, 2)), {1, 4, 7});
       s.AddEdge(s.AddFace(MakeSquare(2, 1)), {1, 3}, edge);
       return s.body;
     }},
    {"eBadEdge_NonMatchingGeometry", S_FALSE,
     [] {
       // Both lines have three vertices, so only their positions differ: the second face lies 0.1
       // higher.
       Square s;
       ZEOPolyEdge* edge = s.AddEdge(s.AddFace(MakeSquare(2, 2)), {1, 4, 7});
       s.AddEdge(s.AddFace(MakeSquare(2, 2).Move(0, 0, 0.1)), {7, 4, 1}, edge);
       return s.body;
     }},
    {"eBadEdge_NoVertexPosition", S_FALSE,
     [] {
       // The edge has neither a line of its own nor a face, so nothing gives its ends a position.
       Sketch s;
       s.body->MakeEdge(s.GetVertex(1), s.GetVertex(2));
       return s.body;
     }},
    {"eBadEdge_InvalidNbVertices", S_FALSE,
     [] {
       // The same body as in the entry before, which also lacks mesh vertices along its edge.
       Sketch s;
       s.body->MakeEdge(s.GetVertex(1), s.GetVertex(2));
       return s.body;
     }},
    {"eBadEdge_InvalidSurfaceVertex", S_FALSE,
     [] {
       // The added point is mesh vertex 10. No triangle uses it, yet the first side runs through
       // it.
       Triangles mesh = MakeSquare(2, 2);
       mesh.AddPoint({1, -1, 0});
       return Square({{1, 10, 7}, {7, 8, 9}, {9, 6, 3}, {3, 2, 1}}, mesh).body;
     }},
    {"eBadEdge_SelfIntersecting", S_FALSE,
     [] {
       // The first side makes a detour to the centre and back, and so passes vertex 4 twice.
       return Square({{1, 4, 5, 4, 7}, {7, 8, 9}, {9, 6, 3}, {3, 2, 1}}).body;
     }},
    {"eBadEdge_OnVertex", S_FALSE,
     [] {
       // The new edge starts at vertex 4, in the middle of the first side, which has no end there.
       Square s;
       s.AddEdge(s.face, {4, 5});
       return s.body;
     }},
    {"eBadEdge_OutsideBoundingBox", S_FALSE,
     [] {
       Sketch s;
       s.AddWire({{0, 0, 0}, {0, NotANumber, 0}});
       return s.body;
     }},
    {"eBadEdge_FaceOrientations", S_FALSE,
     [] {
       // Both faces run along the common side from 1 to 7. Faces with consistent orientations
       // would run along it in opposite directions.
       Sketch s;
       ZEOPolyEdge* edge = s.AddEdge(s.AddFace(MakeSquare(2, 2)), {1, 4, 7});
       s.AddEdge(s.AddFace(MakeSquare(2, 2).Turn(ZEOMathI, -1)), {1, 4, 7}, edge);
       return s.body;
     }},
    {"eBadFace_NonManifoldSurface", S_FALSE,
     [] {
       // Points 4 and 5 are the ends of an inner bar that already has two triangles. This one,
       // which rises to z = 1, is the third.
       Triangles mesh = MakeSquare(2, 2);
       mesh.AddTriangle(4, 5, mesh.AddPoint({1, 1, 1}), 0);
       return Square({}, mesh).body;
     }},
    {"eBadFace_NonMatchingSurfaceVertexLine", S_FALSE,
     [] {
       // The first side skips vertex 4, but the mesh has no bar from 1 to 7.
       return Square({{1, 7}, {7, 8, 9}, {9, 6, 3}, {3, 2, 1}}).body;
     }},
    {"eBadFace_NonConsistentOrientation", S_FALSE,
     [] {
       // Swapping two corners turns one triangle over against its neighbours.
       Triangles mesh = MakeSquare(2, 2);
       std::swap(mesh.corners[0][1], mesh.corners[0][2]);
       return Square({}, mesh).body;
     }},
    {"eBadFace_OutsideBoundingBox", S_FALSE,
     [] {
       Triangles mesh = MakeSquare(2, 2);
       mesh.points[4].SetCoord(2, NotANumber);
       return MakeSkin(mesh);
     }},
    {"eBadFace_NonContiguousSurface", S_FALSE,
     [] {
       // The squares are 2 wide and the second is moved by 5, so one face consists of two separate
       // pieces.
       Triangles mesh = MakeSquare(2, 2);
       return Square({}, mesh.Append(MakeSquare(2, 2).Move(5, 0, 0))).body;
     }},
    {"eBadFace_BadTriangles", S_FALSE,
     [] {
       const ZEORef<ZEOPolyBody> body = Square(Square::Border(), Triangles()).body;
       Poly::SetSolidType(body.Get());
       return body;
     }},
    {"eBadFace_UnreferencedVertices", S_FALSE,
     [] {
       // No triangle uses mesh vertex 10, but a point on the face refers to it.
       Triangles mesh = MakeSquare(2, 2);
       mesh.AddPoint({1, 1, 1});
       Square s({{1, 4, 7}, {7, 8, 9}, {9, 6, 3}, {3, 2, 1}}, mesh);
       s.AddPointOnFace(s.face, 10);
       return s.body;
     }},
    {"eBadFace_DuplicateTriangles", S_FALSE,
     [] {
       Triangles mesh = MakeSquare(2, 2);
       mesh.corners.push_back(mesh.corners[0]);
       return Square({}, mesh).body;
     }},
    {"eBadFace_WithoutBoundingEdges", S_FALSE, [] { return Square(Square::Border()).body; }},
    {"eBadBody_NonWatertight", S_FALSE,
     [] {
       // A closed cube needs at least twelve triangles, so ten leave it open.
       Triangles mesh = MakeCube(2);
       mesh.corners.resize(10);
       return MakeTyped(mesh);
     }},

    {"eBadVertex_OutsideModelSize", S_OK,
     [] {
       Sketch s;
       Poly::MakeVertex(s.body.Get(), {2e6, 0, 0});
       return s.body;
     }},
    {"eBadEdge_DegenerateBars", S_FALSE,
     [] {
       // The second and third points are equal, which gives a bar of length zero.
       Sketch s;
       s.AddWire({{0, 0, 0}, {1, 0, 0}, {1, 0, 0}, {2, 0, 0}});
       return s.body;
     }},
    {"eBadEdge_TooSmallBars", S_OK,
     [] {
       return MakePolyWire({{0, 0, 0}, {Near, 0, 0}});
     }},
    {"eBadEdge_SelfIntersecting", S_FALSE,
     [] {
       // The first and the last bar cross at (1, 1, 0).
       Sketch s;
       s.AddWire({{0, 0, 0}, {2, 2, 0}, {2, 0, 0}, {0, 2, 0}});
       return s.body;
     }},
    {"eBadEdge_SelfContact", S_OK,
     [] {
       // The last bar ends just before the first one, which runs along y = 0.
       Sketch s;
       s.AddWire({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {1, Near, 0}});
       return s.body;
     }},
    {"eBadEdge_OutsideModelSize", S_OK,
     [] {
       return MakePolyWire({{0, 0, 0}, {2e6, 0, 0}});
     }},
    {"eBadFace_DegenerateTriangles", S_FALSE,
     [] {
       // Points 0, 1 and 2 lie on a diagonal, so the triangle 0 2 1 has no area from the start.
       // Moving point 1 onto point 2 also takes away the length of one of its bars.
       Triangles mesh;
       for (const double x : {0.0, 0.1, 0.3}) mesh.AddPoint({x, x, 0});
       mesh.AddPoint({1, 0, 0});
       mesh.AddTriangle(0, 3, 2, 0);
       mesh.AddTriangle(0, 2, 1, 0);
       mesh.points[1] = mesh.points[2];
       return MakeSkin(mesh);
     }},
    {"eBadFace_NeedlesAndCaps", S_OK,
     [] {
       return MakeSkin(MakeBand({{0, 0}, {Near, 0}}));
     }},
    {"eBadFace_SelfIntersecting", S_FALSE,
     [] {
       // The last leg falls from z = 2 to z = -2 at x = 2, through the first leg at z = 0.
       return MakeSkin(MakeBand({{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, -2}}));
     }},
    {"eBadFace_SelfIntersecting", S_FALSE,  // it winds twice around its middle
     [] {
       Triangles fan;
       // The angle covers two turns, and half of it one. Points a turn apart therefore have
       // opposite heights, and the layers cross where the height is 0. Without the 0.01 this would
       // happen right at i = 50 and i = 150, where two rim points would coincide.
       for (int i = fan.AddPoint({0, 0, 0}); i <= 200; ++i) {
         const double angle = 4 * std::numbers::pi * i / 200;
         fan.AddPoint({std::cos(angle), std::sin(angle), std::cos(angle / 2 + 0.01)});
         if (i > 0) fan.AddTriangle(0, i, i + 1, 0);
       }
       return MakeSkin(fan);
     }},
    {"eBadFace_SelfContact", S_OK,
     [] {
       // The same profile as for the intersection, but the last leg stops just above the first.
       return MakeSkin(MakeBand({{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, Near}}));
     }},
    {"eBadFace_NonMatchingVertexNormals", S_FALSE,
     [] {
       Square s;
       const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(MakeSquare(2, 2), 1);
       // The normals point against the way the triangles face.
       for (int vertex = 1; vertex <= 9; ++vertex) mesh->SetVertexNormal(vertex, -ZEOMathK);
       s.body->MakeFace(mesh.Get());
       return s.body;
     }},
    {"eBadFace_OutsideModelSize", S_OK, [] { return MakeSkin(MakeSquare(2).Move(2e6, 0, 0)); }},
    {"eBadVertexVertexContact", S_OK,
     [] {
       Sketch s;
       for (const double x : {0.0, Near}) Poly::MakeVertex(s.body.Get(), {x, 0, 0});
       return s.body;
     }},
    {"eBadVertexEdgeContact", S_OK,
     [] {
       ZEORef<ZEOPolyBody> body = MakePolyWire({{0, 0, 0}, {2, 0, 0}});
       Poly::MakeVertex(body.Get(), {1, Near, 0});
       return body;
     }},
    {"eBadVertexFaceContact", S_OK,
     [] {
       Square s;
       Poly::MakeVertex(s.body.Get(), {1, 1, Near});
       return s.body;
     }},
    {"eBadEdgeEdgeIntersection", S_FALSE,
     [] {
       // Both lines pass through (1, 1, 1).
       Sketch s;
       s.AddWire({{0, 0, 0}, {2, 2, 2}});
       s.AddWire({{0, 2, 0}, {2, 0, 2}});
       return s.body;
     }},
    {"eBadEdgeEdgeContact", S_OK,
     [] {
       // The second wire starts above the middle of the first. The first is slanted, so the
       // distance is Near times the root of 2/3, about 4.1e-4.
       Sketch s;
       s.AddWire({{0, 0, 0}, {2, 2, 2}});
       s.AddWire({{1, 1, 1 + Near}, {1, 1, 3}});
       return s.body;
     }},
    {"eBadEdgeFaceIntersection", S_FALSE,
     [] {
       // The wire meets the face halfway, at (0.8, 0.8, 0).
       Square s;
       s.AddWire({{0.7, 0.8, -1}, {0.9, 0.8, 1}});
       return s.body;
     }},
    {"eBadEdgeFaceContact", S_OK,
     [] {
       // The wire does pass through the face, but only by Near, which counts as a contact.
       Square s;
       s.AddWire({{0.7, 0.8, -Near}, {0.9, 0.8, 1}});
       return s.body;
     }},
    {"eBadFaceFaceIntersection", S_FALSE,
     [] { return MakeSkin(Join(MakeSquare(2), MakeSquare(2).Turn(ZEOMathI, 1).Move(0.5, 1, -0.5))); }},
    {"eBadFaceFaceContact", S_OK,
     [] { return MakeSkin(Join(MakeSquare(2), MakeSquare(2).Turn(ZEOMathI, 1).Move(0.5, 1, -Near))); }},
    {"eBadBody_NonGeometricallyWatertight", S_FALSE,
     [] {
       // One missing triangle leaves a hole in the sphere. The Square without sides serves only to
       // make the mesh a single face without edges.
       Triangles mesh = MakeSphere(1, 200);
       mesh.corners.pop_back();
       Square s({}, mesh);
       Poly::SetSolidType(s.body.Get());
       return s.body;
     }},
    {"eBadBody_WrongOrientation", S_FALSE, [] { return MakeTyped(MakeCube(2).Invert()); }},
    // A void that faces the wrong way, one outside the matter, and one in another void.
    {"eBadBody_WrongOrientation", S_FALSE, [] { return MakeTyped(Join(MakeCube(4), MakeCube(2))); }},
    {"eBadBody_WrongOrientation", S_FALSE,
     [] { return MakeTyped(Join(MakeCube(4), MakeCube(2).Invert().Move(5, 0, 0))); }},
    {"eBadBody_WrongOrientation", S_FALSE,
     [] { return MakeTyped(Join(Join(MakeCube(6), MakeCube(4).Invert()), MakeCube(2).Invert())); }},
    {"eBadBody_OutsideModelSize", S_FALSE, [] { return MakeTyped(MakeCube(2).Move(2e6, 0, 0)); }},
};

}  // namespace support::flaws
