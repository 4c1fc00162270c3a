// Volume, area and length, their centres and the inertia.

#include <gtest/gtest.h>

#include <cmath>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyArea.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyLength.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyVolume.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "support/Bodies.h"

using support::Kind;
using support::Triangles;

namespace {

constexpr double Pi = 3.14159265358979323846;

// Exact values at density 1. The three moments are enough because each shape is made with its
// symmetry axes along x, y and z, so the products of inertia are zero.
struct Mass {
  double volume, area;
  ZEOMathPoint centre;
  ZEOMathVector moments;  // about the axes through the centre
};

// A sphere of radius 4 around a void of radius 2.
Triangles MakeShell(int n) {
  // The inner sphere is inverted so that its triangles face into the void, which makes its volume
  // count against the outer one while its area still adds up: 64 Pi + 16 Pi = 80 Pi.
  return support::MakeSphere(4, n, 2 * n).Append(support::MakeSphere(2, n, 2 * n).Invert());
}
// Both are differences of two solid spheres: the volume goes with the cubes of the radii, 4³ - 2³
// = 64 - 8, and the moment with their fifth powers, 4⁵ - 2⁵ = 1024 - 32.
const double ShellVolume = 4 * Pi / 3 * (64 - 8), ShellMoment = 8 * Pi / 15 * (1024 - 32);

// Each entry pairs a maker with its formulas, before the body is turned or moved. For the torus
// with radii 4 and 2, the moment about its axis is the volume times 4² + 3/4 · 2² = 19, and about
// the others times 4²/2 + 5/8 · 2² = 10.5.
const struct {
  const char* name;
  Triangles (*make)(int divisions);
  Mass exact;
} Shapes[] = {
    {"box",
     [](int) {
       // The divisions are ignored, as flat faces are exact. The moment about x is 48 / 12 · (4² +
       // 6²) = 208.
       return support::MakeBox({0, 0, 0}, {2, 4, 6});
     },
     {48, 88, {1, 2, 3}, {208, 160, 80}}},
    {"sphere",
     [](int n) { return support::MakeSphere(3, n, 2 * n); },
     {36 * Pi, 36 * Pi, {}, 3.6 * 36 * Pi* ZEOMathVector(1, 1, 1)}},
    {"sphere with a void", MakeShell, {ShellVolume, 80 * Pi, {}, ShellMoment* ZEOMathVector(1, 1, 1)}},
    {"cylinder",
     [](int n) { return support::MakeCylinder(2, 6, 2 * n); },
     {24 * Pi, 32 * Pi, {0, 0, 3}, 24 * Pi* ZEOMathVector(4, 4, 2)}},
    {"torus",
     [](int n) { return support::MakeTorus(4, 2, 2 * n, n); },
     {32 * Pi * Pi, 32 * Pi* Pi, {}, 32 * Pi* Pi* ZEOMathVector(10.5, 10.5, 19)}},
};

}  // namespace

// With twice the divisions, results are four times as near to the formulas, wherever the body is.
TEST(MassProperties, ConvergeToTheFormulas) {
  // The axis is oblique to all three coordinate axes, so the turned body has products of inertia
  // that the calculator must get right too.
  const ZEOMathVector axis(1, 2, -1);
  const ZEOMath3x3Matrix turn(axis, 0.7), back(axis, -0.7);
  const ZEOMathTransformation move(turn, ZEOMathVector(700, -300, 500));
  for (const auto& shape : Shapes) {
    SCOPED_TRACE(shape.name);
    const Mass& exact = shape.exact;
    // A length typical of the shape, such as 36 Pi / 36 Pi = 1 for the sphere, which scales the
    // tolerance for the centre of the area.
    const double size = exact.volume / exact.area;
    for (const int divisions : {32, 64, 128}) {
      // The allowed relative error falls with the square of the divisions: about 0.0098 for 32,
      // 0.0024 for 64 and 0.0006 for 128.
      const double near = 10.0 / (divisions * divisions);
      const ZEORef<ZEOPolyBody> body = support::MakePolyBody(shape.make(divisions).Move(move));
      ZEOMathPoint centre;
      double volume = 0, area = 0;
      ZEOPolyBodyVolume calculator(1);
      EXPECT_EQ(calculator.ComputeBodyVolumeAndInertia(*body, centre, volume, ZEOTolerance()), S_OK);
      EXPECT_NEAR(volume, exact.volume, near * exact.volume);
      // This tolerance does not depend on the divisions, because a coarse but symmetric mesh has
      // the same centre as the exact shape.
      EXPECT_NEAR(centre.DistanceTo(move * exact.centre), 0, 1e-9);

      // Undoes the turn, since back is the inverse of turn, so that the matrix can be compared
      // along the shape's own axes. The translation needs no such step because the moments refer
      // to the centre of mass.
      const ZEOMath3x3Matrix inertia = back * *calculator.GetInertiaMatrix() * turn;
      for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
          EXPECT_NEAR(inertia.GetCoef(i, j), i == j ? exact.moments.GetCoord(i) : 0, 2 * near * exact.moments.Norm());

      EXPECT_EQ(ZEOPolyBodyArea().ComputeBodyArea(*body, centre, area), S_OK);
      EXPECT_NEAR(area, exact.area, near * exact.area);
      EXPECT_NEAR(centre.DistanceTo(move * exact.centre), 0, 1e-9 * size);
    }
  }
}

TEST(MassProperties, WhatFacesCountFor) {
  // Starts from -1, which no case expects, so a calculator that leaves the volume unwritten is
  // noticed.
  const auto measure = [](const ZEORef<ZEOPolyBody>& body) {
    ZEOMathPoint centre;
    double volume = -1;
    EXPECT_EQ(ZEOPolyBodyVolume(0).ComputeBodyVolumeAndInertia(*body, centre, volume, ZEOTolerance()), S_OK);
    return volume;
  };
  // A closed skin encloses a volume even without a volume cell, and the result is positive
  // although the faces point inwards.
  EXPECT_NEAR(measure(support::MakePolyBody(support::MakeCube(2).Invert(), Kind::Skin)), 8, 1e-12);
  EXPECT_EQ(measure(support::MakePolyBody(support::MakeSquare(2), Kind::Skin)), 0);
  // Products of two coordinates near 1e6 are near 1e12, where doubles are about 0.0001 apart.
  // Summing such products about the distant origin would be too coarse for the tolerance of 1e-6.
  const Triangles farApart = support::MakeCube(2).Turn({1, 2, 3}, 1).Append(support::MakeCube(2).Move(1e6, 1e6, 1e6));
  EXPECT_NEAR(measure(support::MakePolyBody(farApart)), 16, 1e-6);

  // Two cubes that share their wall at x = 1.
  const ZEORef<ZEOPolyBody> cubes[] = {support::MakePolyBody(support::MakeBox({0, 0, 0}, {1, 1, 1})),
                                       support::MakePolyBody(support::MakeBox({1, 0, 0}, {2, 1, 1}))};
  // The cubes are rebuilt as two volumes of one body with 6 + 5 = 11 faces.
  const ZEORef<ZEOPolyBody> rooms(ZEOPolyBody::NewNative(1));
  ZEOPolyVolume* volumes[] = {rooms->MakeVolume(), rooms->MakeVolume()};
  for (int k = 0; k < 2; ++k)
    for (int i = 1; i <= 6; ++i) {
      ZEOIPolyMesh* mesh = cubes[k]->GetFace(i)->GetSurface()->GetMesh();
      ZEOMathBox box;
      mesh->GetBoundingBox(box);
      // The wall is the face that is flat in x and lies at x = 1, which each cube has once.
      const bool isWall = box.GetSize(0) == 0 && box.GetLow().GetX() == 1;
      // The second cube's own wall is left out, because the first pass has already given its
      // volume the shared face.
      if (isWall && k == 1) continue;
      ZEOPolyFace* face = rooms->MakeFace(mesh);
      rooms->VolumeAddFace(volumes[k], face, 1, 1);
      // The face points out of the first volume and therefore into the second, hence the opposite
      // orientation.
      if (isWall) rooms->VolumeAddFace(volumes[1], face, -1, 1);
    }
  EXPECT_NEAR(measure(rooms), 2, 1e-12);
  ZEOMathPoint centre;
  double area;
  ZEOPolyBodyArea().ComputeBodyArea(*rooms, centre, area);
  // The shared wall counts once, although it bounds two volumes.
  EXPECT_NEAR(area, 11, 1e-12);
}

TEST(MassProperties, ChainsOfEdges) {
  // In the open chain, half of the length 6 ends at (3, 0, 0). The centre weights the middle of
  // each edge with its length: (4 · (2, 0, 0) + 2 · (4, 1, 0)) / 6 = (8/3, 1/3, 0). In the closed
  // chain, start and end coincide, and the middle lies 6 further along.
  const struct {
    const char* name;
    std::vector<ZEOMathPoint> points;
    double length;
    ZEOMathPoint start, end, middle, centre;
  } cases[] = {
      {"open", {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}}, 6, {0, 0, 0}, {4, 2, 0}, {3, 0, 0}, {8.0 / 3, 1.0 / 3, 0}},
      {"closed",
       {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}, {0, 0, 0}},
       12,
       {0, 0, 0},
       {0, 0, 0},
       {4, 2, 0},
       {2, 1, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ZEORef<ZEOPolyBody> wire = support::MakePolyWire(c.points);
    double length;
    ZEOMathPoint start, end, middle, centre;
    EXPECT_EQ(ZEOPolyBodyLength().ComputeEdgesLength(*wire, length, start, end, middle, centre), S_OK);
    EXPECT_NEAR(length, c.length, 1e-12);
    EXPECT_TRUE(start == c.start && end == c.end && middle == c.middle);
    EXPECT_NEAR(centre.DistanceTo(c.centre), 0, 1e-12);
  }
}

// The first edge lies in the middle of the chain, and another one runs against it.
TEST(MassProperties, ChainsNeedNoOrder) {
  const ZEOMathPoint points[] = {{0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {4, 0, 0}};
  const ZEORef<ZEOPolyBody> wire(ZEOPolyBody::NewNative(0));
  // Neighbouring edges share these vertices, so the chain is connected through its cells and not
  // just by equal coordinates.
  ZEOPolyVertex* vertices[4];
  for (int i = 0; i < 4; ++i) vertices[i] = Poly::MakeVertex(wire.Get(), points[i]);
  for (const auto& [from, to] : {std::pair(1, 2), {1, 0}, {3, 2}}) {
    const ZEORef<ZEOPolyLine> line(ZEOPolyLine::New(1, 0, 0));
    line->AppendVertex(points[from]);
    line->AppendVertex(points[to]);
    wire->MakeEdge(line.Get(), vertices[from], vertices[to]);
  }
  double length;
  ZEOMathPoint start, end, middle, centre;
  EXPECT_EQ(ZEOPolyBodyLength().ComputeEdgesLength(*wire, length, start, end, middle, centre), S_OK);
  // The expected start and end follow the direction of the first edge, from x = 1 to x = 3,
  // although the others are stored from 1 to 0 and from 4 to 3.
  EXPECT_TRUE(start == points[0] && end == points[3] && middle == ZEOMathPoint(2, 0, 0));
}

TEST(MassProperties, AnEmptyBodyHasNone) {
  const ZEORef<ZEOPolyBody> empty(ZEOPolyBody::NewNative(0));
  double value = -1;
  ZEOMathPoint centre, point;
  ZEOPolyBodyVolume volume(1);
  // S_FALSE is still a success code, so a caller that tests only for failure goes on with a volume
  // of 0 and must check the matrix for null.
  EXPECT_EQ(volume.ComputeBodyVolumeAndInertia(*empty, centre, value, ZEOTolerance()), S_FALSE);
  EXPECT_EQ(volume.GetInertiaMatrix(), nullptr);
  EXPECT_EQ(value, 0);
  EXPECT_EQ(ZEOPolyBodyArea().ComputeBodyArea(*empty, centre, value), S_FALSE);
  EXPECT_EQ(ZEOPolyBodyLength().ComputeEdgesLength(*empty, value, point, point, point, centre), S_FALSE);
  EXPECT_EQ(ZEOPolyBodyArea::ComputeFaceArea(nullptr), 0);
}
