#include "ZEOTessellation/ZEOKVXTessBody.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactCellBuilder.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "support/ExactBodies.h"

using namespace testing;
using namespace support;

namespace {

constexpr double sag = 0.01;

// A closed circle as two edges, counter-clockwise.
ZEOExactCellBuilder::Loop MakeCircle(ZEOGeoFactory& factory, const ZEOMathPlane& plane, double radius) {
  ZEOExactCellBuilder builder(factory);
  ZEOVertex* ends[] = {builder.CreateVertex(), builder.CreateVertex()};
  ZEOCircle& circle = *factory.CreateCircle(plane, radius);
  return {{builder.CreateEdge(circle, 0, ZEOPI, *ends[0], *ends[1]), 1},
          {builder.CreateEdge(circle, ZEOPI, 2 * ZEOPI, *ends[1], *ends[0]), 1}};
}

// Half of a cone about z between two heights, from the points of its outline.
ZEOFace* MakeHalfCone(ZEOGeoFactory& factory, double low, double high) {
  ZEOExactCellBuilder builder(factory);
  ZEOVertex* vertices[2][2];
  ZEOEdge *arcs[2] = {}, *lines[2];
  ZEOMathPoint points[2][2];
  for (int end = 0; end < 2; ++end) {
    const double radius = end == 0 ? low : high;
    const ZEOMathPoint centre(0, 0, radius);
    points[end][0] = centre + radius * ZEOMathI;
    points[end][1] = centre - radius * ZEOMathI;
    vertices[end][0] = builder.CreateVertex();
    vertices[end][1] = radius > 0 ? builder.CreateVertex() : vertices[end][0];
    if (radius == 0) continue;
    ZEOCircle& circle = *factory.CreateCircle(ZEOMathPlane(centre, ZEOMathI, ZEOMathJ), radius);
    arcs[end] = builder.CreateEdge(circle, 0, ZEOPI, *vertices[end][0], *vertices[end][1]);
  }
  for (int k = 0; k < 2; ++k)
    lines[k] = builder.CreateEdge(points[0][k], points[1][k], *vertices[0][k], *vertices[1][k]);
  ZEOExactCellBuilder::Loop loop = {{lines[1], 1}, {arcs[1], -1}, {lines[0], -1}};
  if (arcs[0]) loop.insert(loop.begin(), {arcs[0], 1});
  const ZEOSurLimits limits = {0, ZEOPI, std::sqrt(2) * low, std::sqrt(2) * high};
  ZEOCone* cone = factory.CreateCone(ZEOMathOIJK, 0, ZEOPI / 4, 0, 2 * ZEOPI, 0, std::sqrt(2) * high);
  return builder.CreateFace(*cone, limits, {loop});
}

ZEOBody* MakeShellBody(ZEOGeoFactory& factory, ZEOFace& face) {
  ZEOShell* shell = factory.CreateShell();
  shell->AddCell(face, 1);
  ZEOBody* body = factory.CreateBody();
  body->AddDomain(*shell, 3);
  return body;
}

}  // namespace

// Closed bit for bit, wound out of the matter, and within the sag of the exact surface.
TEST(ZEOKVXTessBody, MeshesSolids) {
  Factory factory;
  const ZEOMathPoint centre(1, 2, 3);
  Triangles frame = MakeCube(4);
  frame.Append(MakeCube(2).Invert());
  struct {
    const char* name;
    ZEOBody* body;
    double volume, area;
    std::size_t mostTriangles;
  } const cases[] = {
      {"cuboid", GetResultOf(ZEOPQDCreateSolidCuboid(factory.Get(), nullptr, centre, {3, 2, 3}, {1, 5, 3}, {1, 2, 7})),
       24, 52, 12},
      {"left-handed cuboid",
       GetResultOf(ZEOPQDCreateSolidCuboid(factory.Get(), nullptr, centre, {1, 5, 3}, {3, 2, 3}, {1, 2, 7})), 24, 52,
       12},
      {"cylinder", GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, centre, {4, 6, 3}, {1, 2, 5})),
       20 * ZEOPI, 28 * ZEOPI, 200},
      {"sphere", GetResultOf(ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, centre, 5)), 500 * ZEOPI / 3,
       100 * ZEOPI, 5200},
      {"cube with a void", MakeExactBody(factory, frame), 56, 120, 24},
  };
  for (const auto& solid : cases) {
    ASSERT_TRUE(solid.body) << solid.name;
    const Triangles mesh = Tessellate(*solid.body, sag);
    EXPECT_TRUE(mesh.IsClosed()) << solid.name;
    EXPECT_LE(mesh.GetVolume(), solid.volume + 1e-9) << solid.name;
    EXPECT_GE(mesh.GetVolume(), solid.volume - sag * solid.area) << solid.name;
    EXPECT_NEAR(mesh.GetArea(), solid.area, 0.01 * solid.area) << solid.name;
    EXPECT_LE(mesh.corners.size(), solid.mostTriangles) << solid.name;
  }
}

TEST(ZEOKVXTessBody, MeshesFaces) {
  Factory factory;
  const ZEOMathPlane plane({1, 1, 1}, ZEOMathVector(1, 2, 3));
  ZEOMathPlane reversed = plane;
  reversed.Reverse();
  ZEOExactCellBuilder builder(factory);
  const ZEOExactCellBuilder::Loop hole = MakeCircle(factory, reversed, 1);
  struct {
    const char* name;
    ZEOFace* face;
    double area;
  } const cases[] = {
      {"ring", builder.CreateFace(*factory->CreatePlane(plane), {-3, 3, -3, 3}, {MakeCircle(factory, plane, 3), hole}),
       8 * ZEOPI},
      {"cone with its tip", MakeHalfCone(factory, 0, 4), 8 * std::sqrt(2) * ZEOPI},
      {"cone from a small to a large circle", MakeHalfCone(factory, 0.1, 20), 0.5 * std::sqrt(2) * 399.99 * ZEOPI},
  };
  for (const auto& [name, face, area] : cases) {
    const auto& surface = *ZEOKVXCast<ZEOSurface>(face->GetGeometry());
    const Triangles mesh = Tessellate(*MakeShellBody(factory, *face), sag);
    EXPECT_NEAR(mesh.GetArea(), area, 0.01 * area) << name;
    ZEOSurLimits limits;
    surface.GetLimits(limits);
    double largestGap = 0;
    for (const auto& [a, b, c] : mesh.corners) {
      const ZEOMathVector ab = mesh.points[b] - mesh.points[a], ac = mesh.points[c] - mesh.points[a];
      EXPECT_GT((ab ^ ac).Norm(), 0) << name;
      for (const ZEOMathVector& step : {0.5 * ab, 0.5 * ac, 0.5 * (ab + ac), 1.0 / 3 * (ab + ac)}) {
        const ZEOMathPoint point = mesh.points[a] + step;
        ZEOSurParam foot;
        ZEOMathPoint onSurface;
        surface.ProjectPoint(point, limits, foot);
        surface.EvalPoint(foot, onSurface);
        largestGap = std::max(largestGap, point.DistanceTo(onSurface));
      }
    }
    EXPECT_LE(largestGap, sag) << name;
  }
}

// Two cylinders, one closely in the other: their meshes cross until they are finer. Their caps follow.
TEST(ZEOKVXTessBody, SeparatesFaces) {
  Factory factory;
  const struct {
    double outerRadius;
    int status;
  } cases[] = {{1.01, 0}, {1.0001, 1}};
  for (const auto& test : cases) {
    ZEOBody* body = GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 4}, {1, 0, 0}));
    const ZEOBody* outer = GetResultOf(ZEOPQDTopCreateSolidCylinder(
        factory.Get(), nullptr, {0, 0, 1}, {0, 0, 3}, {0.8 * test.outerRadius, 0.6 * test.outerRadius, 1}));
    body->AddDomain(*outer->GetDomain(1), 3);
    std::vector<ZEOFace*> sides;
    ZEOListPtrZEOCell faces;
    body->GetCells(faces, 2);
    for (ZEOCell* face : faces) {
      if (ZEOKVXCast<ZEOCylinder>(face->GetGeometry())) sides.push_back(ZEOKVXCast<ZEOFace>(face));
    }
    ASSERT_EQ(sides.size(), 4u);

    const ZEORef<ZEOKVXTessBody> tessellation(ZEOKVXCreateTessBody(body, nullptr, ZEOKVXTessellateParam(0.1)));
    const auto countTriangles = [&](ZEOCell* face) {
      ZEORef<ZEOIPolySurface> surface;
      short orientation;
      ZEOMapOfEdgeToPolySurfaceVertexLine lines;
      ZEOMapOfVertexToPolySurfaceVertex vertices;
      tessellation->GetPolySurface(*ZEOKVXCast<ZEOFace>(face), surface.Out(), orientation, lines, vertices);
      return surface->GetMesh()->GetNbTriangles();
    };
    std::vector<int> before, statuses;
    for (ZEOCell* face : faces) before.push_back(countTriangles(face));
    ASSERT_EQ(tessellation->SetPairsToSeparate({{sides[0], sides[2]}, {sides[1], sides[3]}}), S_OK);
    std::vector<ZEOCell*> cells;
    ASSERT_EQ(tessellation->Update(cells), S_OK);
    tessellation->GetPairStatuses(statuses);
    EXPECT_THAT(statuses, Each(test.status));
    for (int k = 0; k < faces.Size(); ++k) {
      EXPECT_GT(countTriangles(faces[k + 1]), before[k]);
      EXPECT_THAT(cells, Contains(faces[k + 1]));
    }
    EXPECT_EQ(tessellation->Update(cells), S_FALSE) << "nothing was asked for meanwhile";
  }
}
