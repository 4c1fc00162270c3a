/*
 * Meshes solids and single faces and measures the triangles against the exact geometry. The
 * helpers build faces from planar outlines or from rectangles of parameters, MeshFace fetches the
 * mesh of one face, and Quality collects its largest deviations and its area. The tests on top of
 * them check closed solids, difficult outlines, the limits for sag, step and angle, the faces that
 * are refused, and the refinement of faces that lie too close together. Tessellation settings are
 * passed in with each request, so the tests depend on no common state.
 */
#include "ZEOTessellation/ZEOKVXTessBody.h"

#include <gmock/gmock.h>

#include <cmath>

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

// A corner of a planar face. `turn` is the angle of the arc to the next corner, or 0 for a line.
struct Corner {
  // A positive turn runs counterclockwise about the plane's normal, a negative one clockwise. The
  // last corner's turn leads back to the first corner.
  double x, y, turn;
};
using Outline = std::vector<std::vector<Corner>>;

// Returns a circle as two halves, of which the first starts at the angle `start`. With `sense` -1 it is a hole.
std::vector<Corner> Circle(double x, double radius, double start, int sense) {
  // Both halves turn by pi, so the two corners are the same for either sense and only the sign of
  // the turn tells a hole from an outer border.
  const double dx = radius * std::cos(start), dy = radius * std::sin(start);
  return {{x + dx, dy, sense * ZEOPI}, {x - dx, -dy, sense * ZEOPI}};
}

ZEOFace* MakePlanarFace(ZEOGeoFactory& factory, const ZEOMathPlane& plane, const Outline& outline) {
  ZEOExactCellBuilder builder(factory);
  const ZEOMathVector i = plane.GetFirstDirection(), j = plane.GetSecondDirection();
  const auto at = [&](double x, double y) { return plane.GetOrigin() + (x * i + y * j); };
  std::vector<ZEOExactCellBuilder::Loop> loops;
  for (const std::vector<Corner>& corners : outline) {
    loops.emplace_back();
    ZEOVertex *const first = builder.CreateVertex(), *end = first;
    for (std::size_t k = 0; k < corners.size(); ++k) {
      const Corner &from = corners[k], &to = corners[(k + 1) % corners.size()];
      // Takes the vertex where the previous edge ended and puts the next one in its place. The
      // last edge gets the first vertex again, so neighbouring edges share vertices and the loop
      // closes.
      ZEOVertex& start = *std::exchange(end, k + 1 < corners.size() ? builder.CreateVertex() : first);
      // A turn of 0 has to leave here, because the arc's centre below is found by dividing by the
      // tangent of half the turn.
      if (from.turn == 0) {
        loops.back().push_back({builder.CreateEdge(at(from.x, from.y), at(to.x, to.y), start, *end), 1});
        continue;
      }
      const double dx = to.x - from.x, dy = to.y - from.y, offset = 0.5 / std::tan(0.5 * from.turn);
      // (x, y) leads from the arc's centre to its start. From (1, 0) to (0, 1) with a turn of pi /
      // 2, dx = -1, dy = 1 and offset = 0.5, so x = 0.5 + 0.5 = 1 and y = -0.5 + 0.5 = 0: the
      // centre is the origin, the radius 1 and the start angle 0. A negative turn changes the sign
      // of the offset and puts the centre on the other side of the chord.
      const double x = -0.5 * dx + offset * dy, y = -0.5 * dy - offset * dx, angle = std::atan2(y, x);
      ZEOCircle& circle = *factory.CreateCircle(ZEOMathPlane(at(from.x - x, from.y - y), i, j), std::hypot(x, y));
      loops.back().push_back({builder.CreateEdge(circle, angle, angle + from.turn, start, *end), 1});
    }
  }
  return builder.CreateFace(*factory.CreatePlane(plane), {-20, 20, -20, 20}, loops);
}

ZEOMathPoint PointOn(const ZEOSurface& surface, double u, double v) {
  ZEOMathPoint point;
  surface.EvalPoint(ZEOSurParam(u, v, &surface), point);
  return point;
}

// Makes a face over a rectangle of parameters, on a surface around the z axis. With `cut`, each side consists of two
// edges that meet at this fraction of it.
ZEOFace* MakeRectangle(ZEOGeoFactory& factory, ZEOSurface& surface, const ZEOSurLimits& limits, double cut = 0) {
  const auto [umin, umax, vmin, vmax] = limits;
  // The first corner is repeated at the end so that side + 1 is a valid index for the fourth side.
  const double corners[][2] = {{umin, vmin}, {umax, vmin}, {umax, vmax}, {umin, vmax}, {umin, vmin}};
  std::vector<std::array<double, 4>> stretches;  // from (u, v) to (u, v)
  for (int side = 0; side < 4; ++side) {
    const auto [u0, v0] = corners[side];
    const auto [u1, v1] = corners[side + 1];
    // At a pole, a side of constant v shrinks to a point and gets no edge. A sphere's piece from
    // pole to pole is thus bounded by two meridians alone.
    if (v0 == v1 && surface.IsPole(PointOn(surface, u0, v0))) continue;
    // With a cut of 0 this is the side's start, and the single stretch pushed below covers the
    // whole side. With 0.15 the side is split into its first 15 % and the remaining 85 %.
    const double u = std::lerp(u0, u1, cut), v = std::lerp(v0, v1, cut);
    if (cut > 0) stretches.push_back({u0, v0, u, v});
    stretches.push_back({u, v, u1, v1});
  }
  ZEOExactCellBuilder builder(factory);
  ZEOExactCellBuilder::Loop loop;
  ZEOVertex *const first = builder.CreateVertex(), *end = first;
  for (const auto& [u0, v0, u1, v1] : stretches) {
    ZEOVertex& start = *std::exchange(end, loop.size() + 1 < stretches.size() ? builder.CreateVertex() : first);
    const ZEOMathPoint point = PointOn(surface, u0, v0);
    if (v0 == v1) {
      // On these surfaces u is the angle around z, so the circle can be drawn from u0 to u1
      // directly. On the upper side u1 is less than u0, and the edge runs backwards.
      const ZEOMathPlane plane({0, 0, point.GetZ()}, ZEOMathI, ZEOMathJ);
      ZEOCircle& parallel = *factory.CreateCircle(plane, std::hypot(point.GetX(), point.GetY()));
      loop.push_back({builder.CreateEdge(parallel, u0, u1, start, *end), 1});
    } else if (const auto* sphere = ZEOKVXCast<ZEOSphere>(&surface)) {
      // The plane is spanned by the radial direction at u0 and the z axis, which makes the
      // circle's angle equal to the latitude v.
      const ZEOMathPlane plane({0, 0, 0}, ZEOMathVector(std::cos(u0), std::sin(u0), 0), ZEOMathK);
      loop.push_back({builder.CreateEdge(*factory.CreateCircle(plane, sphere->GetRadius()), v0, v1, start, *end), 1});
    } else {
      // On a cylinder or a cone, a line of constant u is straight, so its two end points define
      // it.
      loop.push_back({builder.CreateEdge(point, PointOn(surface, u1, v1), start, *end), 1});
    }
  }
  return builder.CreateFace(surface, limits, {loop});
}

// Returns null if the face is refused.
ZEORef<ZEOIPolySurface> MeshFace(ZEOFace& face, const ZEOKVXTessellateParam& parameters) {
  const ZEORef tessellation(ZEOKVXCreateTessBody(ZEOListPtrZEOCell{&face}, parameters));
  ZEORef<ZEOIPolySurface> surface;
  short orientation;
  ZEOMapOfEdgeToPolySurfaceVertexLine lines;
  ZEOMapOfVertexToPolySurfaceVertex vertices;
  tessellation->GetPolySurface(face, surface.Out(), orientation, lines, vertices);
  return surface;
}

// The largest deviations among the triangles of a face, and their total area.
struct Quality {
  Quality(const ZEOIPolyMesh& mesh, const ZEOSurface& surface, const ZEOSurLimits& limits) {
    // Every projected point updates the gap, even where the returned normal isn't used.
    const auto project = [&](const ZEOMathPoint& point) {
      ZEOSurParam foot;
      ZEOMathDirection normal;
      surface.ProjectPoint(point, limits, foot);
      surface.EvalNormal(foot, normal);
      gap = std::max(gap, point.DistanceTo(PointOn(surface, foot.GetU(), foot.GetV())));
      return normal;
    };
    const ZEOPolyMeshView view = mesh.GetView();
    for (int t = 0; t < view.count; ++t) {
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(t));
      const ZEOMathVector ab = view.position[b] - view.position[a], ac = view.position[c] - view.position[a];
      area += 0.5 * (ab ^ ac).Norm();
      // The centroid's normal is compared with the triangle's own. A triangle that is turned over
      // would show up here as a very large angle.
      tilt = std::max(tilt, project(view.position[a] + 1.0 / 3 * (ab + ac)).GetAngleTo(ab ^ ac));
      for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
        const ZEOMathPoint &start = view.position[from], &end = view.position[to];
        // Three points in the first half are enough where two triangles meet, since the neighbour
        // walks the same side from its other end.
        for (const double ratio : {0.1, 0.25, 0.5}) project(start + ratio * (end - start));
        step = std::max(step, start.DistanceTo(end));
        // The normal at a pole may be undefined, as at the tip of a cone. The gap and the length
        // of this side have already been recorded.
        if (surface.IsPole(start) || surface.IsPole(end)) continue;
        ZEOMathVector normal;
        mesh.GetVertexNormal(from, normal);
        normalError = std::max(normalError, normal.GetAngleTo(project(start)));
        // Compares the mesh's normal at one end with the surface's normal at the other, that is,
        // how far the surface bends along the side.
        turn = std::max(turn, normal.GetAngleTo(project(end)));
      }
    }
  }
  // These initializers run before the constructor's body although they stand after it, so the
  // maxima and the sum start at 0.
  double gap = 0, step = 0, turn = 0, tilt = 0, normalError = 0, area = 0;
};

}  // namespace

// The meshes of a solid's faces join without any gap, face out of the matter, and lie within the sag of the exact
// surface.
TEST(ZEOKVXTessBody, MeshesSolids) {
  Factory factory;
  const ZEOMathPoint centre(1, 2, 3);
  Triangles frame = MakeCube(4);
  // The inverted inner cube bounds a void: the volume is 64 - 8 = 56, but the areas add up to 96 +
  // 24 = 120.
  frame.Append(MakeCube(2).Invert());
  // The points given with the centre fix the dimensions. The cuboid's lie 2, 3 and 4 away from it,
  // so its volume is 24 and its area 2 * (6 + 8 + 12) = 52. The cylinder's axis (3, 4, 0) has
  // length 5 and its radius is 2, which gives 20 pi and 28 pi.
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
    // The curved solids here are convex, so their chords cut matter off and never add any. What is
    // cut off is thinner than the sag, hence at most about sag times area.
    EXPECT_LE(mesh.GetVolume(), solid.volume + 1e-9) << solid.name;
    EXPECT_GE(mesh.GetVolume(), solid.volume - sag * solid.area) << solid.name;
    EXPECT_NEAR(mesh.GetArea(), solid.area, 0.01 * solid.area) << solid.name;
    // Keeps the mesher from meeting the sag by brute force. Six flat rectangles need 12 triangles,
    // two for each.
    EXPECT_LE(mesh.corners.size(), solid.mostTriangles) << solid.name;
  }
}

// Arcs get more chords than the sag requires if fewer would cross the rest of the outline.
TEST(ZEOKVXTessBody, MeshesPlanarFaces) {
  Factory factory;
  const ZEOMathPlane plane({1, 1, 1}, ZEOMathVector(1, 2, 3));
  const std::vector<Corner> square = {{-20, -20, 0}, {20, -20, 0}, {20, 20, 0}, {-20, 20, 0}};
  // The areas follow from the outlines. The thin ring has 100 - 9.99 * 9.99 = 0.1999 times pi. The
  // horn is a half disc of radius 10 without one of radius 9, (100 - 81) / 2 = 9.5 times pi, and
  // its arcs touch at (10, 0).
  const struct {
    const char* name;
    Outline outline;
    double area;
  } cases[] = {
      {"ring", {Circle(0, 10, 0, 1), Circle(0, 1, 0, -1)}, 99 * ZEOPI},
      {"thin ring", {Circle(0, 10, 0, 1), Circle(0, 9.99, 0.3, -1)}, 0.1999 * ZEOPI},
      {"small hole at the rim", {Circle(0, 10, 0.4, 1), Circle(9.9, 0.05, 0, -1)}, 99.9975 * ZEOPI},
      {"narrow bent slot", {square, {{-10, 0, -ZEOPI}, {10, 0, 0}, {9.96, 0.5, 3.04}, {-9.96, 0.5, 0}}}, 1599},
      {"flat segment", {{{-10, 0, 0.1}, {10, 0, 0}}}, 3.334},
      {"flat lens", {{{-10, 0, 0.1}, {10, 0, 0.1}}}, 6.669},
      {"horn between touching arcs", {{{10, 0, ZEOPI}, {-10, 0, 0}, {-8, 0, -ZEOPI}}}, 9.5 * ZEOPI},
  };
  for (const auto& [name, outline, area] : cases) {
    ZEOFace& face = *MakePlanarFace(factory, plane, outline);
    // With a gap of 1, the chords chosen by sag alone could cut through a narrow ring or a hole
    // near the rim. With 0.001 the area is checked closely: for the ring, to about 0.1 + 0.31.
    for (const double largestGap : {1.0, 0.001}) {
      SCOPED_TRACE(Message() << name << " " << largestGap);
      const ZEORef<ZEOIPolySurface> surface = MeshFace(face, ZEOKVXTessellateParam(largestGap));
      ASSERT_TRUE(surface);
      const Quality quality(*surface->GetMesh(), *ZEOKVXCast<ZEOSurface>(face.GetGeometry()), {-20, 20, -20, 20});
      EXPECT_NEAR(quality.area, area, 100 * largestGap + 0.001 * area);
      EXPECT_LT(quality.tilt + quality.normalError, 1e-6);
    }
  }
}

TEST(ZEOKVXTessBody, MeshesRectangles) {
  Factory factory;
  ZEOSurface* cylinder = factory->CreateCylinder(ZEOMathOIJK, 5, 0, 10, 0, 2 * ZEOPI);
  ZEOSurface* sphere = factory->CreateSphere(ZEOMathOIJK, 5);
  // The radius is 0 where v is 0, so the tip is a pole and a rectangle that starts at v = 0 has no
  // edge there.
  const auto cone = [&](double slope) { return factory->CreateCone(ZEOMathOIJK, 0, slope, 0, 2 * ZEOPI, 0, 10); };
  const struct {
    const char* name;
    ZEOSurface* surface;
    ZEOSurLimits limits;
  } cases[] = {
      {"cylinder", cylinder, {1, 6, 0, 10}},
      {"tiny piece of a cylinder", cylinder, {1, 1.001, 0, 0.005}},
      {"cone with its tip", cone(1), {0, ZEOPI, 0, 8}},
      {"cone from a small to a large circle", cone(ZEOPI / 4), {0, ZEOPI, 0.05, 10}},
      {"narrow ring of a flat cone", cone(0.05), {ZEOPI, 2 * ZEOPI, 9.98, 10}},
      {"sphere from pole to pole", sphere, {0, 4, -ZEOPIBY2, ZEOPIBY2}},
      {"slim piece with a pole", sphere, {2, 2.2, 0.3, ZEOPIBY2}},
      {"narrow ring near a pole", sphere, {0, 6, -1.4, -1.397}},
  };
  // The last two keep the generous sag of 1, so that their step or angle is what forces the
  // refinement.
  ZEOKVXTessellateParam coarse(1), fine(sag), bySteps(1), byAngle(1);
  bySteps.SetStep(0.7);
  byAngle.SetAngle(0.2);
  for (const auto& [name, surface, limits] : cases) {
    // Opposite sides are walked in opposite directions. Cut at 0.15, their extra vertices don't
    // face each other, and the mesh can't be a plain grid between matching points.
    for (const double cut : {0.0, 0.15}) {
      ZEOFace& face = *MakeRectangle(factory, *surface, limits, cut);
      for (const ZEOKVXTessellateParam& asked : {coarse, fine, bySteps, byAngle}) {
        SCOPED_TRACE(Message() << name << ", cut " << cut << ", sag " << asked.GetSag() << ", step "
                               << asked.GetStep());
        const ZEORef<ZEOIPolySurface> mesh = MeshFace(face, asked);
        ASSERT_TRUE(mesh);
        const Quality quality(*mesh->GetMesh(), *surface, limits);
        EXPECT_LE(quality.gap, asked.GetSag());
        EXPECT_LE(quality.step, asked.GetStep());
        EXPECT_LE(quality.turn, asked.GetAngle() + 1e-9);
        // A loose bound, as slim triangles may lean noticeably. It mainly proves that they face
        // the right way.
        EXPECT_LT(quality.tilt, 1.0);
        EXPECT_LT(quality.normalError, 1e-6);
      }
    }
  }
}

TEST(ZEOKVXTessBody, RefusesOtherFaces) {
  Factory factory;
  ZEOSurface& cylinder = *factory->CreateCylinder(ZEOMathOIJK, 5, 0, 10, 0, 2 * ZEOPI);
  // Keeps the edges that were made for the cylinder of radius 5 and exchanges the surface beneath
  // them. On the cylinder of radius 6 they are therefore off by 1.
  const auto onSurface = [&](ZEOSurface* surface) {
    ZEOFace* face = MakeRectangle(factory, cylinder, {0, 1, 0, 1});
    face->SetGeometry(surface);
    return face;
  };
  const ZEOMathPlane plane({0, 0, 0}, ZEOMathI, ZEOMathJ);
  ZEOFace* withHole = MakeRectangle(factory, cylinder, {0, 3, 0, 3});
  // Borrows the border of a smaller rectangle as an inner loop. Planar faces with such holes are
  // meshed, curved ones aren't.
  withHole->AddDomain(*MakeRectangle(factory, cylinder, {1, 2, 1, 2})->GetDomain(1), ZEOLocationVoid);
  const std::pair<const char*, ZEOFace*> cases[] = {
      {"seam", MakeRectangle(factory, cylinder, {0, 2 * ZEOPI, 0, 1})},
      {"hole in a cylinder", withHole},
      {"torus", onSurface(factory->CreateTorus(ZEOMathOIJK, 4, 0, 2 * ZEOPI, 1, 0, 2 * ZEOPI))},
      {"edges beside the surface", onSurface(factory->CreateCylinder(ZEOMathOIJK, 6, 0, 10, 0, 2 * ZEOPI))},
      {"loops that cross", MakePlanarFace(factory, plane, {Circle(0, 2, 0, 1), Circle(2, 1, 0, -1)})},
      {"no loop", ZEOExactCellBuilder(factory).CreateFace(*factory->CreatePlane(plane), {}, {})},
  };
  for (const auto& [name, face] : cases) EXPECT_FALSE(MeshFace(*face, ZEOKVXTessellateParam(sag))) << name;
}

// Two cylinders, one closely inside the other. Their meshes cross until they are refined. The caps are refined with the
// sides.
TEST(ZEOKVXTessBody, SeparatesFaces) {
  Factory factory;
  const struct {
    double outerRadius;
    int status;
  } cases[] = {{1.01, 0}, {1.0001, 1}};
  // The outer start point (0.8, 0.6) has length 1 before scaling, so it only turns the outer
  // cylinder about the axis. Its vertices then don't line up with the inner ones, and chords can
  // cross.
  for (const auto& test : cases) {
    ZEOBody* body = GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 4}, {1, 0, 0}));
    const ZEOBody* outer = GetResultOf(ZEOPQDTopCreateSolidCylinder(
        factory.Get(), nullptr, {0, 0, 1}, {0, 0, 3}, {0.8 * test.outerRadius, 0.6 * test.outerRadius, 1}));
    body->AddDomain(*outer->GetDomain(1));
    std::vector<ZEOFace*> sides;
    const ZEOListPtrZEOCell faces = body->GetCells(2);
    for (ZEOCell* face : faces) {
      if (ZEOKVXCast<ZEOCylinder>(face->GetGeometry())) sides.push_back(ZEOKVXCast<ZEOFace>(face));
    }
    // Each cylinder's side consists of two faces. The pairs below take 0 and 1 as the inner
    // cylinder's and 2 and 3 as the outer one's.
    ASSERT_EQ(sides.size(), 4u);

    // A sag of 0.1 is far more than the distance of 0.01 or 0.0001 between the sides.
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
    // Succeeds for the closer cylinders as well. That their pairs end with status 1 is told by
    // GetPairStatuses alone.
    ASSERT_EQ(tessellation->Update(cells), S_OK);
    tessellation->GetPairStatuses(statuses);
    EXPECT_THAT(statuses, Each(test.status));
    // `before` counts from 0, the list of faces from 1.
    for (int k = 0; k < faces.Size(); ++k) {
      EXPECT_GT(countTriangles(faces[k + 1]), before[k]);
      EXPECT_THAT(cells, Contains(faces[k + 1]));
    }
    EXPECT_EQ(tessellation->Update(cells), S_FALSE) << "nothing was asked for meanwhile";
  }
}
