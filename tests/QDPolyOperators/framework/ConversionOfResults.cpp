#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodiesMapping.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactBodies.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

namespace {

enum class Outcome { NoOperator, Copy, Error };
Outcome outcomeOfLayDown = Outcome::NoOperator;
std::vector<ZEOBody*> laidBodies;

// The kernel can't lay exact bodies on others. This class returns a copy, as a host's would, or fails.
class CopyingLayDown : public ZEOIPQDTopLayDown {
 public:
  CopyingLayDown(const ZEOTopData& topData, ZEOBody& body) : _TopData(topData), _Body(body) {}
  void SetTolerance(double tolerance) override { EXPECT_EQ(tolerance, 0.5); }
  int Run() override {
    if (outcomeOfLayDown == Outcome::Error) ZEOKVXOutOfRange();
    ZEOCloneManager copier(_Body.GetContainer(), 1, nullptr);
    copier.Add(&_Body);
    copier.Run();
    for (ZEOCell* cell : _Body.GetCells()) copier.WriteReport(cell, _TopData.GetJournal(), ZEOKVXJournal::Modification);
    laidBodies.push_back(ZEOKVXCast<ZEOBody>(copier.ReadImage(&_Body)));
    return 0;
  }
  using ZEOIPQDTopLayDown::GetResult;
  ZEOBody* GetResult() override { return laidBodies.back(); }

 private:
  ZEOTopData _TopData;
  ZEOBody& _Body;
};

// Makes a new wire of an edge, and claims that it lies on two exact bodies.
class LyingWireTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(LyingWireTopExt, "LyingWire")

  LyingWireTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOCell& edge, ZEOBody& target)
      : ZEOQDPolyOperTopExt(factory, topData), _Edge(edge), _Target(target) {}

  int RunOperator() override {
    SetResult(CreateBodyFromListOfCells({&_Edge}));
    return S_OK;
  }
  unsigned char GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance) override {
    bodies = {&_Target, &_Target};
    tolerance = 0.5;
    return 1;
  }
  void ReactToConvertResultBody(const ZEOQDPolyBodiesMapping& mapping) override {
    mappedEdge = mapping.GetSingleImageCell(&_Edge);
  }
  void RequireDefinitionOfInputAndOutputObjects() override {}
  void DescribeRecord(ZEOQDPolyRecord&) override {}

  ZEOCell* mappedEdge = nullptr;

 private:
  ZEOCell& _Edge;
  ZEOBody& _Target;
};

class LyingWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(LyingWireTopOper, ZEOQDPolyTopOperator, LyingWireTopExt)
  ZEOCell* GetMappedEdge() const { return GetExtension().mappedEdge; }
};

ZEO_POLY_OPERATOR_SOURCE(LyingWireTopOper)

class ConversionOfResults : public support::OperatorTest {};

TEST_F(ConversionOfResults, AreLaidDownOnTheirTargets) {
  ZEOCell* edge = support::MakeWire(factory, {{0, 0, 0}, {0.5, 0, 0}})->GetCells(1)[1];
  ZEOBody* target = support::MakeExactBody(factory, support::MakeSquare(2), support::Kind::Skin);
  const int nbObjects = factory->GetNbObjects();
  for (const Outcome outcome : {Outcome::Copy, Outcome::Error, Outcome::NoOperator}) {
    outcomeOfLayDown = outcome;
    laidBodies.clear();
    const std::unique_ptr<LyingWireTopOper> oper(
        ZEOQDPolyCreateTopOperator<LyingWireTopOper>(factory.Get(), NewTopData(), *edge, *target));
    EXPECT_EQ(static_cast<ZEOKVXOperator&>(*oper).GetOperatorId(), LyingWireTopOper::GetDefaultOperatorId());
    oper->SetConversionToExactResult(1);
    ZEOBody* result = nullptr;
    ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
    EXPECT_TRUE(ZEOTopTools::IsAKVXExactTopology(result));
    if (outcome == Outcome::Copy) {
      EXPECT_THAT(laidBodies, testing::ElementsAre(testing::_, result));
    }

    ZEOCell* exactEdge = result->GetCells(1)[1];
    EXPECT_EQ(oper->GetMappedEdge(), exactEdge);
    const ZEOListPtrZEOGeometry images = journal->GetLasts(*edge);
    EXPECT_THAT(images, testing::ElementsAre(exactEdge));
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

}  // namespace

// The program uses this function instead of the kernel's function with the same name. Because of that, this source is
// compiled alone.
ZEOIPQDTopLayDown* ZEOPQDCreateLayDownOperator(ZEOGeoFactory*, ZEOTopData* topData, ZEOBody* body, ZEOBody*) {
  return outcomeOfLayDown == Outcome::NoOperator ? nullptr : new CopyingLayDown(*topData, *body);
}
