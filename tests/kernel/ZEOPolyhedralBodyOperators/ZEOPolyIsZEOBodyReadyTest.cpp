#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"

#include <gmock/gmock.h>

#include <numbers>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosisPrinter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"
#include "support/Flaws.h"

using namespace support::flaws;
using support::Kind;
using support::Triangles;
using testing::Contains;
using testing::Each;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

HRESULT Check(ZEOPolyBody& body, unsigned char force = 1) {
  return ZEOPolyIsZEOBodyReady(&body, ZEOTolerance(), force, nullptr, nullptr);
}

// Returns the names of all errors and warnings that the check has left on the body.
std::vector<std::string> GetFindings(const ZEOPolyBody& body) {
  using Printer = ZEOPolyBodyDiagnosisPrinter;
  std::vector<std::string> names;
  ZEORef<ZEOPolyBodyAttributes> attributes;
  body.GetAttributes(attributes.Out());
  ZEOPolyCell *cell, *other;
  if (const ZEOPolyBodyDiagnosis* diagnosis = attributes->GetDiagnosis()) {
    for (int i = 1; i <= diagnosis->GetNbErrors(); ++i)
      names.push_back(Printer::GetStringFromError(diagnosis->GetErrorAt(i, cell)));
    if (diagnosis->GetError()) names.push_back(Printer::GetStringFromError(diagnosis->GetError()));
  }
  if (const ZEOPolyBodyGeoDiagnosis* diagnosis = attributes->GetGeoDiagnosis()) {
    for (int i = 1; i <= diagnosis->GetNbErrors(); ++i)
      names.push_back(Printer::GetStringFromGeoError(diagnosis->GetErrorAt(i, cell, other)));
    if (diagnosis->GetError()) names.push_back(Printer::GetStringFromGeoError(diagnosis->GetError()));
  }
  return names;
}

// Makes a cone, with fans of thin triangles at both ends.
Triangles MakeCone(double radius, double height, int segments) {
  Triangles cone;
  const int tip = cone.AddPoint({0, 0, height}), middle = cone.AddPoint({0, 0, 0});
  for (int i = 0; i < segments; ++i) {
    const double angle = 2 * std::numbers::pi * i / segments;
    cone.AddPoint({radius * std::cos(angle), radius * std::sin(angle), 0});
  }
  for (int i = 0; i < segments; ++i) {
    const int next = (i + 1) % segments;
    cone.AddTriangle(tip, 2 + i, 2 + next, 0);
    cone.AddTriangle(middle, 2 + next, 2 + i, 1);
  }
  return cone;
}

// Moves the mesh far from the origin, and turns it out of all axes.
Triangles Tilt(Triangles mesh) { return mesh.Turn(ZEOMathVector(1, 2, 3), 1).Move(1000, 2000, 3000); }

}  // namespace

TEST(ZEOPolyIsZEOBodyReady, FindsEachFlaw) {
  for (const Flaw& flaw : Flaws) {
    SCOPED_TRACE(flaw.name);
    const ZEORef<ZEOPolyBody> body = flaw.make();
    EXPECT_EQ(Check(*body), flaw.answer);
    EXPECT_THAT(GetFindings(*body), Contains(flaw.name));
  }
}

// Edges may run in any direction around a vertex, and meshes may have vertices without triangles.
TEST(ZEOPolyIsZEOBodyReady, GivesNoFalseAlarm) {
  const double oneDegree = std::numbers::pi / 180;
  const struct {
    const char* name;
    Triangles mesh;
    Kind kind = Kind::Solid;
  } cases[] = {
      {"box", support::MakeCube(10)},
      {"sphere", support::MakeSphere(10, 50000)},
      {"torus", support::MakeTorus(10, 3, 100, 50)},
      {"cone in a void",
       Join(Join(MakeCone(4, 4, 10), MakeCone(2, 2, 10).Move(0, 0, 1)), MakeCone(1, 1, 5).Move(0, 0, 1.5))},
      {"tiles", support::MakeTiledCube(10, 10, 1)},
      {"cone", MakeCone(10, 10, 500)},
      {"flat cone", MakeCone(10, 0.1, 500)},
      {"needle", MakeCone(0.5, 100, 500)},
      {"fold", MakeBand({{0, 0}, {10, 0}, {10 - 10 * std::cos(oneDegree), 10 * std::sin(oneDegree)}}), Kind::Skin},
      {"free edges", Join(support::MakeSquare(1), support::MakeSquare(1).Move(2, 0, 0)), Kind::Skin},
  };
  for (const auto& c : cases)
    for (const bool isTilted : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.name << isTilted);
      const ZEORef<ZEOPolyBody> body = support::MakePolyBody(isTilted ? Tilt(c.mesh) : c.mesh, c.kind);
      EXPECT_EQ(Check(*body), S_OK);
      EXPECT_THAT(GetFindings(*body), IsEmpty());
    }

  Triangles mesh = support::MakeSquare(2, 2);
  mesh.AddPoint({5, 5, 5});
  const Square square({{1, 4, 7}, {9, 8, 7}, {9, 6, 3}, {1, 2, 3}}, mesh);
  EXPECT_EQ(Check(*square.body), S_OK);
  EXPECT_THAT(GetFindings(*square.body), IsEmpty());

  // Another part touches a wire that runs over the same bars many times.
  std::vector<ZEOMathPoint> rounds;
  for (int round = 0; round < 30; ++round) rounds.insert(rounds.end(), {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}});
  const ZEORef<ZEOPolyBody> wire = support::MakePolyWire(rounds);
  Poly::MakeVertex(wire.Get(), {0, 0, 0});
  Check(*wire, 0);
  EXPECT_THAT(GetFindings(*wire), Each(StartsWith("eBadVertex")));

  // Rounding may reverse slivers, while their normals are still those of the face from which they were cut.
  Sketch sliver;
  const ZEORef<ZEOPolyMeshImpl> narrow = MakeMesh({{{0, 0, 0}, {9, 0, 0}, {5, 1e-9, 0}}, {{0, 1, 2}}, {0}}, 1);
  for (int vertex = 1; vertex <= 3; ++vertex) narrow->SetVertexNormal(vertex, -ZEOMathK);
  sliver.body->MakeFace(narrow.Get());
  Check(*sliver.body);
  EXPECT_THAT(GetFindings(*sliver.body), Not(Contains("eBadFace_NonMatchingVertexNormals")));
}

// Two cubes in one solid. On whole numbers they cross just along the bars of their meshes.
TEST(ZEOPolyIsZEOBodyReady, TellsCrossingFromTouching) {
  const struct {
    double x, y, z;
    HRESULT answer;
  } moves[] = {{1, 1, 1, S_FALSE}, {2, 2, 2, S_FALSE}, {2.5, 1, 0, S_FALSE}, {2, 0, 0, S_FALSE}, {0, 0, 0, S_FALSE},
               {4, 0, 0, S_OK},    {4, 2, 1, S_OK},    {4, 4, 4, S_OK},      {5, 0, 0, S_OK}};
  for (const int divisions : {1, 2, 4})
    for (const auto& [x, y, z, answer] : moves)
      for (const bool isTilted : {false, true}) {
        SCOPED_TRACE(testing::Message() << divisions << ": " << x << " " << y << " " << z << " " << isTilted);
        const Triangles cube = support::MakeTiledCube(4, divisions, 0);
        const Triangles cubes = Join(cube, Triangles(cube).Move(x, y, z));
        EXPECT_EQ(Check(*MakeTyped(isTilted ? Tilt(cubes) : cubes), 0), answer);
      }
}

// Fine meshes are only searched where their triangles don't clearly lie side by side. All triangles of this ramp face
// up, even where it passes through itself.
TEST(ZEOPolyIsZEOBodyReady, FindsWhereARampRisesThroughItsNextTurn) {
  for (const auto& [bump, answer] : {std::pair(0.9, S_OK), std::pair(1.1, S_FALSE)}) {
    Triangles ramp = support::MakeSquare(1, 120);
    const ZEOMathPoint low = ramp.points.front();
    for (ZEOMathPoint& point : ramp.points) {
      const double turns = 1.5 * (point.GetX() - low.GetX()), radius = 50 + 50 * (point.GetY() - low.GetY());
      const double angle = 2 * std::numbers::pi * turns, distance = std::hypot(100 * (turns - 0.25), radius - 75);
      point = {radius * std::cos(angle), radius * std::sin(angle), turns + bump * std::max(0.0, 1 - distance / 12)};
    }
    EXPECT_EQ(Check(*support::MakePolyBody(ramp, Kind::Skin), 0), answer) << bump;
  }
}

TEST(ZEOPolyIsZEOBodyReady, LeavesACertificate) {
  const ZEOPolyBodyGeoServicesHelper helper;
  const ZEORef<ZEOPolyBody> cube = support::MakePolyBody(support::MakeCube(2));
  EXPECT_EQ(Check(*cube, 0), S_OK);
  EXPECT_EQ(helper.GetCertificate(cube.Get()), Poly::eOriginReady);
  cube->MakeVolume();  // it has no faces
  EXPECT_EQ(Check(*cube, 0), S_FALSE);
  EXPECT_EQ(helper.GetCertificate(cube.Get()), Poly::eOriginInvalid);

  // A certificate is believed unless the check is forced.
  ZEOPolyBodyGeoServicesHelper().UpdateOrPutCertificate(cube.Get(), nullptr, Poly::eOriginReady, 3);
  EXPECT_EQ(Check(*cube, 0), S_OK);
  EXPECT_EQ(Check(*cube, 1), S_FALSE);
  EXPECT_EQ(ZEOPolyIsZEOBodyReady(nullptr, ZEOTolerance(), 0, nullptr, nullptr), E_FAIL);
}
