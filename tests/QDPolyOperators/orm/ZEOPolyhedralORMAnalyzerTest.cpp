/*
 * Measures the thinnest arm of rods at an iso-value, and the lengths of the bars of the mesh, on
 * block models whose densities follow a formula. GetArmWidth sets the options, activates the
 * analysis, runs it and only then asks for the width; other tests spell out these steps so that
 * they can run one analyzer repeatedly or pass an origin body. A coarse mesh doesn't reproduce
 * exact diameters, so many expectations compare two measurements with each other.
 */
#include "public/ZEOPolyhedralORMAnalyzer.h"

#include <cmath>

#include "Models.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "public/ZEOPolyhedralORMIsoSurface.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

// An analyzer is held by a unique_ptr and gets no top data, whereas the operator for iso-surfaces
// gets NewTopData() and goes to Run as a raw pointer.
class Analyzer : public OperatorTest {
 protected:
  // Returns -1 if the analyzer has no result.
  double GetArmWidth(const ZEORef<ZEOKVXOrmModel>& model, bool isReversed = false) {
    const std::unique_ptr<ZEOPolyhedralORMAnalyzer> analyzer(
        ZEOCreatePolyhedralORMAnalyzer(factory.Get(), nullptr, model.Get()));
    analyzer->SetIsoSurfaceOptions(0.5, nullptr, isReversed, nullptr, nullptr);
    analyzer->ActivateMinArmWidthAnalyze();
    EXPECT_EQ(Run(*analyzer), 0);
    double width = -1;
    return analyzer->GetMinArmWidth(width) ? width : -1;
  }
  // Returns the size that the operator for iso-surfaces reports after its run.
  double GetDetailSize(const ZEORef<ZEOKVXOrmModel>& model, bool mergesIsoNodes) {
    ZEOPolyhedralORMIsoSurface* oper = ZEOCreatePolyhedralORMIsoSurface(factory.Get(), NewTopData(), model.Get());
    oper->SetIsoValue(0.5);
    oper->SetMergeOfIsoNodes(mergesIsoNodes);
    // Stays at -1 if the operator writes no size, which can't pass a comparison with a positive
    // width. The question is asked in the callback because the pointer isn't used once Run has
    // returned.
    double size = -1;
    Run(oper, [&] { oper->ApproximateSizeOfSmallestTopologyDetail(size); });
    return size;
  }
};

// Makes a rod along an axis through the middle of the block.
Density MakeRod(int axis) {
  // The two coordinates across the axis give the distance r from the middle line. The density 0.5
  // + 0.5 * (0.8 - r) is 0.5 at r = 0.8, and a higher iso-value makes the rod thinner: 0.6 lies at
  // r = 0.6.
  return [axis](const ZEOMathPoint& p) {
    const double u = p.GetCoord((axis + 1) % 3) - 5, v = p.GetCoord((axis + 2) % 3) - 5;
    return 0.5 + 0.5 * (0.8 - std::hypot(u, v));
  };
}

TEST_F(Analyzer, ArmsAreAsWideInEachDirection) {
  comparesRecords = false;  // each analyzer makes an anchor point of its own
  const double width = GetArmWidth(MakeBlockModel(11, Filling::Tetrahedra, MakeRod(0)));
  // The exact diameter is 1.6. The bounds leave room for what the coarse mesh makes of it.
  EXPECT_GT(width, 1.0);
  EXPECT_LT(width, 2.5);
  for (const int axis : {0, 1, 2}) {
    const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, Filling::Tetrahedra, MakeRod(axis));
    EXPECT_NEAR(GetArmWidth(model), width, 1e-6);
    for (const bool merges : {true, false}) EXPECT_NEAR(GetDetailSize(model, merges), width, 1e-6);
    // The density 1 - rod has the value 0.5 on the same surface, so the reversed analysis has to
    // find the same width on the low side.
    const auto hole = [rod = MakeRod(axis)](const ZEOMathPoint& p) { return 1 - rod(p); };
    EXPECT_NEAR(GetArmWidth(MakeBlockModel(11, Filling::Tetrahedra, hole), true), width, 1e-6);
    // This changes the model itself, so it follows the measurements at the first size.
    model->Transform(ZEOMathTransformation(ZEOMathPoint(), 2.0));
    EXPECT_NEAR(GetArmWidth(model), 2 * width, 1e-6);
  }
  // Without any surface there still is a result, and it is 0, not the -1 that stands for none.
  EXPECT_EQ(GetArmWidth(MakeBlockModel(11, Filling::Tetrahedra, [](auto&) { return 1.0; })), 0.0);
}

// This also holds if the bars around a node are so evenly distributed that their sum consists only of rounding errors.
TEST_F(Analyzer, ArmsAreAsWideHoweverTheModelIsDescribed) {
  comparesRecords = false;
  struct Rod {
    ZEOMathVector along;
    ZEOMathPoint centre;
    double radius;
  };
  for (const auto& [along, centre, radius] :
       {Rod{{8, -7, 4}, {4.1, 5, 5}, 1.1}, {{4, 1, 7}, {5, 5.9, 5}, 1.1}, {{-9, -9, 4}, {5.5, 5.2, 5}, 1.3}}) {
    // The norm of the cross product divided by that of the direction is the distance from the axis
    // of the rod, so the density is 0.5 exactly where that distance equals the radius.
    const auto density = [&](const ZEOMathPoint& p) {
      return 0.5 + 0.2 * (radius - ((p - centre) ^ along).Norm() / along.Norm());
    };
    // The diagonals of hexahedra depend on their order.
    const ZEORef<ZEOKVXOrmModel> tetrahedra = MakeBlockModel(13, Filling::Tetrahedra, density);
    EXPECT_NEAR(GetArmWidth(NumberOtherwise(*tetrahedra)), GetArmWidth(tetrahedra), 1e-6);
    const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(13, Filling::Hexahedra, density);
    const double width = GetArmWidth(model);
    // Only the scaling by 3.7 may change the width. The tolerance is wider than above because the
    // coordinates are larger.
    model->Transform(ZEOMathTransformation(ZEOMathVector(71.3, 50.1, 3.7)));
    model->Transform(ZEOMathTransformation(ZEOMathPoint(1, 2, 3), 3.7));
    EXPECT_NEAR(GetArmWidth(model), 3.7 * width, 1e-4);
  }
}

// The thinner one of two rods lies in the upper volumes, which are excluded from the optimisation in some runs.
TEST_F(Analyzer, HeedsTheOriginBody) {
  comparesRecords = false;
  const BlockOrigin origin(factory);
  // At the iso-value 0.5 the rods have the radii 1.6 and 0.8. At 0.4 both would be 0.2 larger, so
  // a width measured with the first options below would be too large.
  const auto rods = [](const ZEOMathPoint& p) {
    return 0.5 +
           0.5 * std::max(1.6 - std::hypot(p.GetY() - 5, p.GetZ() - 4), 0.8 - std::hypot(p.GetY() - 5, p.GetZ() - 9));
  };
  const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, Filling::Hexahedra, rods);
  LinkToOrigin(*model, origin);
  const ZEOListPtrZEOCell lower = {origin.low[0], origin.low[1]};
  for (const bool measuresBarsFirst : {false, true}) {
    for (const bool isLimited : {false, true}) {
      const std::unique_ptr<ZEOPolyhedralORMAnalyzer> analyzer(
          ZEOCreatePolyhedralORMAnalyzer(factory.Get(), nullptr, model.Get()));
      if (measuresBarsFirst) {
        // This run precedes any options for iso-surfaces, so the later analysis meets an analyzer
        // that has already worked on the model.
        analyzer->ActivateEdgeLengthComputation(0);
        EXPECT_EQ(Run(*analyzer), 0);
      }
      analyzer->SetIsoSurfaceOptions(0.4, origin.body, 0, nullptr, isLimited ? &lower : nullptr);
      analyzer->SetIsoSurfaceOptions(0.5, nullptr, 1, nullptr, nullptr);  // only the iso-value changes
      analyzer->ActivateMinArmWidthAnalyze();
      EXPECT_EQ(Run(*analyzer), 0);
      double width = -1;
      EXPECT_TRUE(analyzer->GetMinArmWidth(width));
      // With the list of lower volumes the expected width is 0, without it that of the thin rod.
      // Both show that the body and the list from the first call outlast the null pointers of the
      // second.
      EXPECT_NEAR(width, isLimited ? 0 : 1.33, 0.01) << measuresBarsFirst;
    }
  }
}

TEST_F(Analyzer, MeasuresAgainForAnotherIsoValue) {
  comparesRecords = false;
  const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, Filling::Hexahedra, MakeRod(2));
  const auto measure = [&](const std::vector<double>& values) {
    const std::unique_ptr<ZEOPolyhedralORMAnalyzer> analyzer(
        ZEOCreatePolyhedralORMAnalyzer(factory.Get(), nullptr, model.Get()));
    double width = -1;
    for (const double iso : values) {
      analyzer->SetIsoSurfaceOptions(iso, nullptr, 0, nullptr, nullptr);
      analyzer->ActivateMinArmWidthAnalyze();
      EXPECT_EQ(Run(*analyzer), 0);
      EXPECT_TRUE(analyzer->GetMinArmWidth(width));
    }
    return width;
  };
  // The values must be identical, as nothing of the run at 0.5 may enter the one at 0.6.
  EXPECT_EQ(measure({0.5, 0.6}), measure({0.6}));
  // The exact diameters are 1.6 and 1.2, so a margin of 0.1 is well below the real difference.
  EXPECT_GT(measure({0.5}), measure({0.6}) + 0.1);
}

TEST_F(Analyzer, MeasuresBarsBeforeAndAfterTheConversion) {
  const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, Filling::Hexahedra, [](auto&) { return 1.0; });
  const std::unique_ptr<ZEOPolyhedralORMAnalyzer> analyzer(
      ZEOCreatePolyhedralORMAnalyzer(factory.Get(), nullptr, model.Get()));
  double smallest = 0, largest = 0, mean = 0;
  EXPECT_FALSE(analyzer->GetElementEdgeLengthData(&smallest, &largest, &mean));
  // The last pass returns to the unconverted mesh, which shows that the conversion in one run
  // doesn't carry over to the next.
  for (const bool converts : {false, true, false}) {
    analyzer->ActivateEdgeLengthComputation(converts);
    EXPECT_EQ(analyzer->Run(), 0);
    EXPECT_TRUE(analyzer->GetElementEdgeLengthData(&smallest, &largest, &mean));
    // The cubes have sides of 1. Half of their space diagonal is sqrt(3) / 2 = sqrt(0.75), and the
    // diagonal of a side is sqrt(2), the longest bar after the conversion.
    EXPECT_NEAR(smallest, converts ? std::sqrt(0.75) : 1, 1e-9);
    EXPECT_NEAR(largest, converts ? std::sqrt(2) : 1, 1e-9);
  }
  analyzer->ActivateMinArmWidthAnalyze();
  EXPECT_EQ(analyzer->Run(), 1);  // without iso-value
}

}  // namespace
