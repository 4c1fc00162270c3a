/*
 * Checks the support code for bodies, meshes and OBJ text. A table of meshes goes through
 * MakePolyBody and MakeBody; the cells are counted, and the triangles taken back from both bodies
 * are compared in volume and area. The other tests cover the reader of OBJ text, the line numbers
 * in its errors and the grouping of triangles at creases.
 */
#include "support/Bodies.h"

#include <gtest/gtest.h>

#include <numbers>
#include <sstream>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bars.h"
#include "support/ObjFile.h"

using namespace support;

namespace {

Triangles MakeHollowBox() {
  return MakeBox({0, 0, 0}, {10, 10, 10}).Append(MakeBox({2, 2, 2}, {8, 8, 8}));  // the inner skin faces the wrong way
}

// Gives solids common points where they touch.
Triangles JoinPoints(const Triangles& mesh) {
  // The round trip through text does the joining: ReadObj gives equal points one index, so two
  // cubes with 8 points each come back with 12.
  std::stringstream file;
  WriteObj(file, mesh);
  return ReadObj(file);
}

// Two cubes side by side. Each triangle where they touch is a face.
Triangles MakePair() { return JoinPoints(MakeCube(2).Append(MakeCube(2).Move(2, 0, 0))); }

// Two prisms on top of each other. As if a corner was rounded, the lower one has a folded triangle.
Triangles MakeFoldedPair() {
  // The second point is only 1e-6 off the line between its neighbours, so a triangle of these
  // three has almost no area.
  std::vector<ZEOMathPoint> outline = {{0, 0, 0}, {1, 1e-6, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
  Triangles lower = MakePrism(outline, 2);
  std::ranges::rotate(outline, outline.begin() + 1);
  return JoinPoints(lower.Append(MakePrism(outline, 2).Move(0, 0, 2)));
}

struct Case {
  const char* name;
  Triangles mesh;
  int faces, edges, vertices, volumes;
  double volume;
};

// In the pair, each cube has 5 outer faces and 2 triangles at the common wall, which makes 14
// faces. The edges are 12 + 12 less the 4 shared ones plus 1 diagonal, so 21. A cylinder of 64
// sides has the base area 32 * sin(2 * pi / 64), times its height 2.
std::vector<Case> MakeCases() {
  return {
      {"box", MakeBox({0, 0, 0}, {1, 2, 3}), 6, 12, 8, 1, 6},
      {"box with a void", MakeHollowBox(), 12, 24, 16, 1, 1000 - 216},
      {"box with a thin wall", MakeCube(2).Append(MakeCube(1.9998)), 12, 24, 16, 1, 8 - std::pow(1.9998, 3)},
      {"matter in a void", MakeHollowBox().Append(MakeBox({4, 4, 4}, {6, 6, 6})), 18, 36, 24, 2, 1000 - 216 + 8},
      {"matter that fills a void",
       MakeBox({0, 0, 0}, {3, 3, 3})
           .Append(MakeCube(1).Move(1.5, 1.5, 1.5).Invert())
           .Append(MakeCube(1).Move(1.5, 1.5, 1.5)),
       18, 36, 24, 2, 27},
      {"pair", MakePair(), 14, 21, 12, 2, 16},
      {"pair that faces inwards", MakePair().Invert(), 14, 21, 12, 2, 16},
      {"pair that faces inwards, and a larger cube", MakePair().Invert().Append(MakeCube(4).Move(8, 0, 0)), 20, 33, 20,
       2, 80},
      {"pair with a folded triangle", MakeFoldedPair(), 14, 25, 15, 2, 16},
      {"cylinder", MakeCylinder(1, 2, 64), 3, 4, 4, 1, 64 * std::sin(2 * std::numbers::pi / 64)},
      {"sphere", MakeSphere(1, 40, 80), 1, 0, 0, 1, 4 * std::numbers::pi / 3},
      {"tiled cube", MakeTiledCube(2, 12, 3), 96, 192, 98, 1, 8},
  };
}

TEST(Bodies, HaveTheCellsAndTheMatterOfTheirMesh) {
  for (const Case& c : MakeCases()) {
    SCOPED_TRACE(c.name);
    const ZEORef<ZEOPolyBody> polyBody = MakePolyBody(c.mesh);
    EXPECT_EQ(polyBody->GetNbFaces(), c.faces);
    EXPECT_EQ(polyBody->GetNbEdges(), c.edges);
    EXPECT_EQ(polyBody->GetNbVertices(), c.vertices);
    EXPECT_EQ(polyBody->GetNbVolumes(), c.volumes);

    const Factory factory;
    const ZEOBody* body = MakeBody(factory, c.mesh);
    ZEOListPtrZEOCell cells;
    const int expected[] = {c.vertices, c.edges, c.faces, c.volumes};
    for (int dimension = 0; dimension < 4; ++dimension) {
      body->GetCells(cells, dimension);
      EXPECT_EQ(cells.Size(), expected[dimension]) << dimension;
    }

    for (const Triangles& mesh : {GetTriangles(*polyBody), GetTriangles(*body)}) {
      EXPECT_EQ(mesh.points.size(), c.mesh.points.size());
      EXPECT_TRUE(mesh.IsClosed());
      // The limit is 0.3 percent because the sphere's value is that of the round shape. The area
      // is compared with the mesh itself and can be held closer.
      EXPECT_NEAR(mesh.GetVolume(), c.volume, 0.003 * c.volume);
      EXPECT_NEAR(mesh.GetArea(), c.mesh.GetArea(), 1e-9);
    }
  }
}

TEST(ObjFile, ComesBackAsWritten) {
  // Neither 0.1 nor a third has an exact binary form, so equal points show that the text keeps
  // enough digits.
  const Triangles box = MakeBox({0.1, 0, 0}, {1 / 3.0, 2, 3});
  std::stringstream file;
  WriteObj(file, box);
  const Triangles read = ReadObj(file);
  EXPECT_EQ(read.points, box.points);
  EXPECT_EQ(read.corners, box.corners);
  EXPECT_EQ(GetTriangles(*MakePolyBody(read)).GetVolume(), GetTriangles(*MakePolyBody(box)).GetVolume());
}

TEST(ObjFile, CutsPolygonsAndJoinsRepeatedPoints) {
  // A U whose corners are counted from the end, and a square that repeats one of its points.
  std::istringstream file(
      "o part\nv 0 0 0\nv 3 0 0\nv 3 3 0\nv 2 3 0\nv 2 1 0\nv 1 1 0\nv 1 3 0\nv 0 3 0\n"
      "g a\nf -8/1/1 -7//2 -6 -5 \\\n -4 -3 -2 -1\ng b\nv 3 0 -0\nv 4 0 0\nv 4 1 0\nv 3 1 0\nf 9 10 11 12\n");
  Triangles mesh = ReadObj(file);
  // Point 9 is the same as point 2, since -0 equals 0, which leaves 11 of 12. The U gives 6
  // triangles and the square 2; their areas are 9 - 2 and 1.
  EXPECT_EQ(mesh.points.size(), 11u);
  EXPECT_EQ(mesh.corners.size(), 8u);
  EXPECT_DOUBLE_EQ(mesh.GetArea(), 8);
  EXPECT_NE(mesh.groups.front(), mesh.groups.back());
}

TEST(ObjFile, PolygonsHaveTheSameTrianglesFromBothSides) {
  // A roof at 30 degrees.
  std::istringstream file(
      "v 2 0 2.5773502691896257\nv 3 0 2\nv 3 4 2\nv 2 4 2.5773502691896257\nf 1 2 3 4\nf 3 2 1 4\n");
  // Four sides and one common diagonal make 5 bars; a different cut from the back would add a
  // sixth.
  EXPECT_EQ(Bars(ReadObj(file)).GetCount(), 5);

  // The two sides of a thin curved plate. The points of the upper one begin at another corner.
  std::istringstream plate(
      "v 0 0 0\nv 1 0 1\nv 1 1 0\nv 0 1 1\nv 1 0 1.25\nv 1 1 0.25\nv 0 1 1.25\nv 0 0 0.25\n"
      "f 1 4 3 2\nf 5 6 7 8\nf 1 2 5 8\nf 2 3 6 5\nf 3 4 7 6\nf 4 1 8 7\n");
  // The top is the bottom raised by 0.25 over a unit square, so the volume is 0.25 if both are cut
  // along the same diagonal.
  EXPECT_DOUBLE_EQ(ReadObj(plate).GetVolume(), 0.25);
}

TEST(ObjFile, TellsTheLineItCannotRead) {
  for (const auto& [text, start] :
       std::vector<std::pair<const char*, const char*>>{{"v 0 0 0\nv 1 0\n", "line 2"},
                                                        {"v 0 0 nan\n", "line 1"},
                                                        {"v 0 0 0\n\nf 1 2 3\n", "line 3"},
                                                        {"v 0 0 0\nf 1 x 1\n", "line 2"},
                                                        {"f 0 1 2\n", "line 1"},
                                                        {"v 0 0 0\nv 1 0 0\nf 1 2\n", "line 3"},
                                                        {"\x89PNG\n", "line 1"}}) {
    std::istringstream file(text);
    try {
      ReadObj(file);
      ADD_FAILURE() << text;
    } catch (const ObjError& error) {
      EXPECT_EQ(std::string(error.what()).rfind(start, 0), 0u) << error.what();
    }
  }
}

TEST(Triangles, GroupsEndAtCreases) {
  Triangles cylinder = MakeCylinder(1, 2, 36);
  // Neighbouring walls of 36 turn by 10 degrees. At a limit of 30 they form one group, which makes
  // 3 with the ends; at 5 each wall is a group, so 36 + 2.
  GroupByCreases(cylinder, 30);
  EXPECT_EQ(GetTriangles(*MakePolyBody(cylinder)).groups.back(), 3);
  GroupByCreases(cylinder, 5);
  EXPECT_EQ(GetTriangles(*MakePolyBody(cylinder)).groups.back(), 38);
}

}  // namespace
