#include "public/ZEOQDPolyTessBodyTopOper.h"

#include <iostream>
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

using namespace testing;
using namespace support;

namespace {

constexpr double Pi = 3.14159265358979323846;

class Tessellation : public OperatorTest {
 protected:
  ZEOQDPolyTessBodyTopOper* Create(ZEOBody* body, ZEOQDPolyTessBodyDriver* driver = nullptr) {
    return ZEOCreatePolyTessBodyTopOper(factory.Get(), NewTopData(), body, driver);
  }
  ZEOBody* MakeCylinder(double radius, double height) {
    return GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, height}, {radius, 0, 0}));
  }
};

}  // namespace

// The same cells, joined in the same way, with meshes that fit together. The journal leads to the faces, and to edges
// and vertices where they are a border.
TEST_F(Tessellation, MakesTheSameBody) {
  Triangles frame = MakeCube(4);
  frame.Append(MakeCube(2).Invert());
  ZEOBody* lumps = MakeExactBody(factory, MakeCube(1));
  lumps->AddDomain(*MakeExactBody(factory, MakeCube(1).Move(5, 0, 0))->GetDomain(1), 3);
  const struct {
    const char* name;
    ZEOBody* body;
    double measure;           // volume or area
    int nbEdges, nbVertices;  // in the journal
  } cases[] = {
      {"cuboid",
       GetResultOf(ZEOPQDCreateSolidCuboid(factory.Get(), nullptr, {0, 0, 0}, {1, 0, 0}, {0, 2, 0}, {0, 0, 3})), 6, 0,
       0},
      {"cylinder", MakeCylinder(2, 3), 12 * Pi, 0, 0},
      {"sphere", GetResultOf(ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, {1, 2, 3}, 2)), 32 * Pi / 3, 0, 0},
      {"void", MakeExactBody(factory, frame), 56, 0, 0},
      {"lumps", lumps, 2, 0, 0},
      {"open skin", MakeExactBody(factory, MakeSquare(3, 3, 1), Kind::Skin), 9, 12, 0},
      {"open wire", MakeExactWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}), 0, 2, 2},
      {"closed wire", MakeExactWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}}), 0, 3, 0},
  };
  for (const auto& [name, body, measure, nbEdges, nbVertices] : cases) {
    SCOPED_TRACE(name);
    ZEOQDPolyTessBodyTopOper* oper = Create(body);
    oper->SetSag(0.001);
    ZEOBody* result = Run(oper);
    if (error) std::cerr << error->GetNLSMessage().CStr() << "\n";
    ASSERT_TRUE(result);
    EXPECT_TRUE(ZEOTopTools::IsAKVXPolyhedralTopology(result));
    for (int dimension = 0; dimension <= 3; ++dimension) {
      EXPECT_EQ(CellsOf(*result, dimension).Size(), CellsOf(*body, dimension).Size());
    }
    const Triangles mesh = GetTriangles(*result);
    EXPECT_NEAR(body->GetDimension() == 3 ? mesh.GetVolume() : mesh.GetArea(), measure, 0.003 * measure);
    EXPECT_EQ(mesh.IsClosed(), body->GetDimension() == 3);

    int counts[3] = {};
    for (const Item& item : GetItems()) {
      EXPECT_EQ(item.type, ZEOKVXJournal::Creation);
      const ZEOCell* source = ZEOKVXCast<ZEOCell>(item.firsts[1]);
      ++counts[source->GetDimension()];
      ZEOMathBox box, imageBox;
      source->GetBoundingBox(box);
      static_cast<ZEOCell*>(item.lasts[1])->GetBoundingBox(imageBox);
    }
    EXPECT_THAT(counts, ElementsAre(nbVertices, nbEdges, CellsOf(*body, 2).Size()));
  }
}
