/*
 * Computes the tightest boxes around bodies, faces, shells, loops and wires, and compares their
 * type and volume with values worked out by hand. The public operator and the computer class are
 * run on the same topologies and must agree. Boxes are then turned into cuboid bodies whose volume
 * is measured again, which checks the position-independent numbers against real geometry. The last
 * tests cover missing or empty input, a preset direction and a cloud of boxes that becomes one
 * body.
 */
#include "public/ZEOQDPolyAdvancedBoxGeoOper.h"

#include "QDPolyBodyServices/ZEOQDPolyTopoAdvancedBoxComputer.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

using namespace testing;
using namespace support;

namespace {

constexpr double Margin = 0.01, Sag = 0.2;  // of all boxes, and what tessellation adds to it

class AdvancedBox : public OperatorTest {
 protected:
  // The single bodies stay in the factory, so a count of objects has to start after this call.
  ZEOBody* MakeBodies(const std::vector<Triangles>& meshes) {
    ZEOBody* all = factory->CreateBody();
    for (const Triangles& mesh : meshes) all->AddDomain(*MakeBody(factory, mesh)->GetDomain(1));
    return all;
  }

  // For a cloud, the total is the sum over its boxes.
  static double GetVolume(const ZEOMathAdvancedBox& box) {
    ZEORawColldouble volumes;
    double total = 0.0;
    EXPECT_EQ(ZEOQDPolyAdvancedBoxGeoOper::Compute_AdvancedBox_Volume(box, volumes, total), S_OK);
    return total;
  }
};

// The margin is added at both ends of each axis, so flat input gets a volume too: a face of size 2
// gives 2.02 * 2.02 * 0.02.
double VolumeOf(double x, double y, double z, double margin) {
  return (x + 2 * margin) * (y + 2 * margin) * (z + 2 * margin);
}

}  // namespace

TEST_F(AdvancedBox, IsTheTightestOne) {
  const Triangles bar = MakeBox({0, 0, 0}, {10, 1, 1});
  const Triangles turned = Triangles(bar).Turn({1, 1, 0.2}, 0.7), upright = Triangles(bar).Turn({0, 1, 0}, 1.0);
  const auto far = [](Triangles mesh) { return mesh.Move(100, 0, 0); };
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOBody* exactBars = MakeExactBody(factory, bar);
  exactBars->AddDomain(*MakeExactBody(factory, far(bar))->GetDomain(1));
  // A wire that starts at this x has no room for a margin beyond it. Its box therefore measures 3
  // + Margin along x, with the margin on the inner side, but 4 + 2 * Margin along y.
  const double limit = factory->GetTolerance().ModelSize();
  const struct {
    const char* name;
    ZEOTopology* topology;
    ZEOMathAdvancedBoxTypeEnum type;
    double volume;
  } cases[] = {
      {"cube", cube, ZEOMathAABBType, VolumeOf(2, 2, 2, Margin)},
      {"face", cube->GetCells(2)[1], ZEOMathAABBType, VolumeOf(2, 2, 0, Margin)},
      {"shell", static_cast<ZEOVolume*>(cube->GetCells(3)[1])->GetDomain(1), ZEOMathAABBType,
       VolumeOf(2, 2, 2, Margin)},
      {"loop", static_cast<ZEOFace*>(cube->GetCells(2)[1])->GetDomain(1), ZEOMathAABBType, VolumeOf(2, 2, 0, Margin)},
      {"turned bar", MakeBody(factory, turned), ZEOMathOBBType, VolumeOf(10, 1, 1, Margin)},
      {"turned wire", MakeWire(factory, {{0, 0, 0}, {3, 4, 0}}), ZEOMathOBBType, VolumeOf(5, 0, 0, Margin)},
      {"bars far apart", MakeBodies({turned, far(upright)}), ZEOMathOBBCloudType, 2 * VolumeOf(10, 1, 1, Margin)},
      {"cubes side by side", MakeBodies({MakeCube(2), MakeCube(2).Move(2, 0, 0)}), ZEOMathAABBType,
       VolumeOf(4, 2, 2, Margin)},
      {"exact", MakeExactBody(factory, turned), ZEOMathOBBType, VolumeOf(10, 1, 1, Margin + Sag)},
      {"exact, far apart", exactBars, ZEOMathOBBCloudType, 2 * VolumeOf(10, 1, 1, Margin + Sag)},
      // An oriented box would exceed the model.
      {"at the limit", MakeWire(factory, {{limit, 0, 0}, {limit - 3, 4, 0}}), ZEOMathAABBType,
       (3 + Margin) * (4 + 2 * Margin) * 2 * Margin},
  };
  for (const auto& [name, topology, type, volume] : cases) {
    SCOPED_TRACE(name);
    const int nbObjects = factory->GetNbObjects();
    const std::unique_ptr<ZEOAdvancedBoundingBoxOper> oper(
        ZEOCreateAdvancedBoundingBoxOper(factory.Get(), nullptr, topology));
    EXPECT_EQ(oper->GetResult(), nullptr);
    ASSERT_EQ(Run(*oper), 0);
    // The result now belongs to the caller. The operator gives it away once, so the second call
    // below returns null.
    const std::unique_ptr<ZEOMathAdvancedBox> box(oper->GetResult());
    ASSERT_TRUE(box);
    EXPECT_EQ(box->GetType(), type);
    // The tolerance is relative because the volumes differ widely, from about 0.002 for the turned
    // wire to about 42 for the exact bars.
    EXPECT_NEAR(GetVolume(*box), volume, 1e-6 * volume);
    EXPECT_EQ(oper->GetResult(), nullptr);

    // The computer reports the margin it used: 0.01 for polyhedral input, and 0.21 for exact
    // input, which is tessellated first.
    ZEOQDPolyTopoAdvancedBoxComputer computer(*topology, nullptr);
    ASSERT_EQ(computer.Run(), S_OK);
    EXPECT_DOUBLE_EQ(computer.GetResultBoxTolValue(),
                     ZEOTopTools::IsAKVXExactTopology(topology) ? Margin + Sag : Margin);
    ZEOListPtrZEOBody cuboids;
    EXPECT_EQ(computer.CreateCuboidsFromAdvancedBox(factory, cuboids), type == ZEOMathOBBCloudType ? 2 : 1);
    const std::unique_ptr<ZEOMathAdvancedBox> same(computer.GetResult());
    EXPECT_DOUBLE_EQ(GetVolume(*same), GetVolume(*box));
    double solid = 0.0;
    for (ZEOBody* cuboid : cuboids) {
      solid += Tessellate(*cuboid, 1).GetVolume();
      factory->Remove(cuboid);
    }
    EXPECT_NEAR(solid, volume, 1e-6 * volume);
    // The cuboids are removed by now, so a higher count would mean that one of the two
    // calculations left objects behind.
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

TEST_F(AdvancedBox, NothingToEnclose) {
  EXPECT_EQ(ZEOCreateAdvancedBoundingBoxOper(factory.Get(), nullptr, nullptr), nullptr);
  const std::unique_ptr<ZEOAdvancedBoundingBoxOper> oper(
      ZEOCreateAdvancedBoundingBoxOper(factory.Get(), nullptr, factory->CreateBody()));
  // An empty body is accepted at creation and fails in the run, unlike a null topology, for which
  // there is no operator.
  EXPECT_EQ(oper->Run(), 1);
  EXPECT_EQ(oper->GetResult(), nullptr);

  ZEOQDPolyTopoAdvancedBoxComputer alongDirection(*MakeBody(factory, MakeCube(2)), nullptr);
  // The computer fails once a direction is set, while the operator in the next test accepts one
  // and ignores it.
  alongDirection.SetAdvancedModeDirection(ZEOMathI);
  EXPECT_EQ(alongDirection.Run(), E_FAIL);
}

// The direction has no effect. All cuboids of a cloud make one body.
TEST_F(AdvancedBox, CuboidsInOneBody) {
  ZEOBody* bodies = MakeBodies({MakeCube(2), MakeCube(3).Move(50, 50, 0)});
  const std::unique_ptr<ZEOAdvancedBoundingBoxOper> oper(
      ZEOCreateAdvancedBoundingBoxOper(factory.Get(), nullptr, bodies));
  oper->SetAdvancedModeDirection(ZEOMathI);
  ASSERT_EQ(Run(*oper), 0);
  const std::unique_ptr<ZEOMathAdvancedBox> box(oper->GetResult());
  double volume = 0.0;
  // The returned volume is checked twice: against the mesh of the cuboids, and against 2.02 and
  // 3.02 cubed, about 35.79 together.
  ZEOBody* cuboids = ZEOQDPolyAdvancedBoxGeoOper::CreateCuboidsBodyFromAdvancedBox(
      factory, *oper->GetSoftwareConfiguration(), *box, &volume);
  ASSERT_TRUE(cuboids);
  EXPECT_EQ(cuboids->GetNbDomains(), 2);
  EXPECT_NEAR(Tessellate(*cuboids, 1).GetVolume(), volume, 1e-6 * volume);
  EXPECT_NEAR(volume, VolumeOf(2, 2, 2, Margin) + VolumeOf(3, 3, 3, Margin), 1e-6);
}
