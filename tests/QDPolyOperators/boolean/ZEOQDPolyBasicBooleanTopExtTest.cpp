#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "support/OperatorTest.h"

// A split, as the smallest operator on this base.
class SplitTopExt : public ZEOQDPolyBasicBooleanTopExt {
  ZEO_POLY_EXTENSION(SplitTopExt, "TestSplit")
  SplitTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& cutter, short side)
      : ZEOQDPolyBasicBooleanTopExt(factory, topData, body, cutter, 0), _Side(side) {
    _ProcessUntouchedDomains[0] = _KeepUntouchedDomains[0] = 1;
    _HalfSpaceMode = 1;
  }

  int RunOperator() override {
    Clear();
    ZEOPolyBodySplitter splitter(_OverlayOptions);
    splitter.AddOperand(PrepareOperand(0, 1, 1));
    splitter.AddOperand(PrepareOperand(1, 0, 0));
    ZEORef<ZEOPolyBody> polyResult;
    if (splitter.Run() < 0 || splitter.GetResult(polyResult.Out(), &_Observer, _Side) < 0) return E_FAIL;
    if (_Observer.HasKeepRemoveCellsSpecification(0)) return BuildResultWithCellsPacks({1, 0}, polyResult.Get()) < 0;
    if (!polyResult) return RemoveUntouchedDomainsAndSetResult(_Side) < 0;
    return BuildAndSetResult(*polyResult, _Side) < 0;
  }
  void RequireDefinitionOfInputAndOutputObjects() override {}
  void DescribeRecord(ZEOQDPolyRecord&) override {}

 private:
  const short _Side;
};

class SplitTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(SplitTopOper, ZEOQDPolyTopOperator, SplitTopExt)
};
ZEO_POLY_OPERATOR_SOURCE(SplitTopOper)

namespace {

class BasicBoolean : public support::OperatorTest {
 protected:
  // The result of a split by the plane x = 2.5, which looks along x. Nothing for a failed run.
  std::optional<double> GetArea(short side, const ZEOListPtrZEOCell& removed = {}, const ZEOListPtrZEOCell& kept = {}) {
    const std::unique_ptr<ZEOQDPolyTopOperator> oper(
        ZEOQDPolyCreateTopOperator<SplitTopOper>(factory.Get(), NewTopData(), *sheets, *plane, side));
    oper->GetPolyOperExtension().SetSelectedCells(removed, kept);
    ZEOBody* result = nullptr;
    if (oper->RunAndGetResult(result, error.Out()) < 0) return std::nullopt;
    return result ? support::GetTriangles(*result).GetArea() : 0.0;
  }
  ZEOCell* FindFace(double x, double y) const {
    for (ZEOCell* face : CellsOf(*sheets, 2)) {
      ZEOMathBox box;
      face->GetBoundingBox(box);
      if (box.IsContaining(ZEOMathPoint(x, y, 0))) return face;
    }
    return nullptr;
  }

  void SetUp() override {
    const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
    kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({2.5, 0, 0}, ZEOMathDirection(1, 0, 0))), plane);
  }

  // From x = 0 to 5, which the plane cuts, and from 10 to 11.
  ZEOBody* sheets = support::MakeBody(
      factory, support::MakeSquare(5, 5, 1).Append(support::MakeSquare(1).Move(10, 0, 0)), support::Kind::Skin);
  ZEOBody* plane = nullptr;
};

TEST_F(BasicBoolean, UntouchedDomainsGoWithTheirSide) {
  EXPECT_EQ(GetArea(1), 12.5 + 1.0);
  EXPECT_EQ(GetArea(-1), 12.5);
}

TEST_F(BasicBoolean, SelectedCellsChooseParts) {
  ZEOCell *left = FindFace(0.5, 2.5), *cut = FindFace(2.5, 2.5), *right = FindFace(4.5, 2.5),
          *far = FindFace(10.5, 0.5);
  const short allPieces = 3;
  const struct {
    ZEOListPtrZEOCell removed, kept;
    double area;  // 0: refused
  } cases[] = {
      {{}, {left}, 12.5},
      {{}, {right, far}, 13.5},
      {{left}, {}, 13.5},
      {{right, far}, {}, 12.5},
      {{left}, {FindFace(0.5, 1.5)}, 0.0},
      {{}, {cut}, 0.0},
  };
  for (const auto& row : cases) {
    const std::optional<double> area = GetArea(allPieces, row.removed, row.kept);
    EXPECT_EQ(area.value_or(0.0), row.area) << "case " << &row - cases;
  }
}

}  // namespace
