/*
 * Tests what operators inherit from the basic boolean class, through two small operators made for
 * this purpose. Both prepare their operands, run a polyhedral algorithm with an observer, and hand
 * its result back to the base class, which builds the body. SplitTopExt cuts a sheet by a plane
 * and covers domains that nothing touches and cells that are selected. CrossTopExt intersects two
 * bodies and covers wires that lie on both. The fixture holds the two sheets and the plane that
 * the split tests share.
 */
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "support/OperatorTest.h"

// A split, as the smallest operator with this base class.
class SplitTopExt : public ZEOQDPolyBasicBooleanTopExt {
  ZEO_POLY_EXTENSION(SplitTopExt, "TestSplit")
  SplitTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& cutter, short side)
      : ZEOQDPolyBasicBooleanTopExt(factory, topData, body, cutter, 0), _Side(side) {
    // Domains of the first operand that the cutter doesn't touch are kept or removed by the side
    // on which they lie. The square from x = 10 to 11 depends on this, as the plane at 2.5 never
    // meets it.
    _Untouched[0] = Untouched::BySide;
  }

  int RunOperator() override {
    Clear();
    ZEOPolyBodySplitter splitter(_OverlayOptions);
    splitter.AddOperand(PrepareOperand(0, 1, 1));
    splitter.AddOperand(PrepareOperand(1, 0, 0));
    ZEORef<ZEOPolyBody> polyResult;
    if (splitter.Run() < 0 || splitter.GetResult(polyResult.Out(), &_Observer, _Side) < 0) return E_FAIL;
    // A selection of cells takes precedence over the side, so it is asked for first. The
    // comparison turns a negative code into 1 and others into 0, so a nonzero return value means
    // failure here, as with E_FAIL above.
    if (_Observer.HasKeepRemoveCellsSpecification(0)) return BuildResultWithCellsPacks({1, 0}, polyResult.Get()) < 0;
    // Without a polyhedral result there is nothing to build from, but untouched domains may still
    // form a result. This has to come before the last line, which dereferences polyResult.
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

// An intersection, whose result lies on both operands.
class CrossTopExt : public ZEOQDPolyBasicBooleanTopExt {
  ZEO_POLY_EXTENSION(CrossTopExt, "TestCross")
  CrossTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first, ZEOBody& second)
      : ZEOQDPolyBasicBooleanTopExt(factory, topData, first, second, 0) {
    // Each edge of an intersection belongs to both operands, so it is marked for both.
    // WiresLieOnTheirOperands checks this with IsLyingOn.
    _LyingOnOperand[0] = _LyingOnOperand[1] = 1;
  }

  int RunOperator() override {
    Clear();
    ZEOPolyBodyIntersect intersect(GetOverlayTolerance());
    for (const int operand : {0, 1}) intersect.AddOperand(PrepareOperand(operand, 0, 0));
    ZEORef<ZEOPolyBody> polyResult;
    // Stricter than in the split: a code such as S_FALSE also counts as failure, because the next
    // line needs a polyhedral body.
    if (intersect.Run() < 0 || intersect.GetResult(polyResult.Out(), &_Observer) != S_OK) return E_FAIL;
    return BuildAndSetResult(*polyResult, 2) < 0;
  }
  void RequireDefinitionOfInputAndOutputObjects() override {}
  void DescribeRecord(ZEOQDPolyRecord&) override {}
};

class CrossTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(CrossTopOper, ZEOQDPolyTopOperator, CrossTopExt)
};
ZEO_POLY_OPERATOR_SOURCE(CrossTopOper)

namespace {

class BasicBoolean : public support::OperatorTest {
 protected:
  // Returns the area of the result of a split by the plane x = 2.5, which faces along x, or nothing if the run fails.
  std::optional<double> GetArea(short side, const ZEOListPtrZEOCell& removed = {}, const ZEOListPtrZEOCell& kept = {}) {
    const std::unique_ptr<ZEOQDPolyTopOperator> oper(
        ZEOQDPolyCreateTopOperator<SplitTopOper>(factory.Get(), NewTopData(), *sheets, *plane, side));
    oper->GetPolyOperExtension().SetSelectedCells(removed, kept);
    ZEOBody* result = nullptr;
    // A failed run gives nothing, while a successful run without a result gives an area of 0. The
    // two must stay apart for tests that compare the area directly.
    if (oper->RunAndGetResult(result, error.Out()) < 0) return std::nullopt;
    return result ? support::GetTriangles(*result).GetArea() : 0.0;
  }
  ZEOCell* FindFace(double x, double y) const {
    for (ZEOCell* face : sheets->GetCells(2)) {
      ZEOMathBox box;
      face->GetBoundingBox(box);
      // Takes the first face whose box contains the point. A point on a common edge of two tiles
      // would fit both, so the tests pass points in the middle of a tile, such as (2.5, 2.5) for
      // the one from 2 to 3.
      if (box.IsContaining(ZEOMathPoint(x, y, 0))) return face;
    }
    return nullptr;
  }

  void SetUp() override {
    const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
    kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({2.5, 0, 0}, ZEOMathDirection(1, 0, 0))), plane);
  }

  // One sheet from x = 0 to 5, which the plane cuts, and one from 10 to 11.
  ZEOBody* sheets = support::MakeBody(
      factory, support::MakeSquare(5, 5, 1).Append(support::MakeSquare(1).Move(10, 0, 0)), support::Kind::Skin);
  ZEOBody* plane = nullptr;
};

TEST_F(BasicBoolean, UntouchedDomainsGoWithTheirSide) {
  // The plane leaves 2.5 x 5 = 12.5 of the large sheet on either side. The small square has area 1
  // and lies beyond the plane, so it counts for side 1 and not for side -1.
  EXPECT_EQ(GetArea(1), 12.5 + 1.0);
  EXPECT_EQ(GetArea(-1), 12.5);
}

TEST_F(BasicBoolean, SelectedCellsChooseParts) {
  ZEOCell *left = FindFace(0.5, 2.5), *cut = FindFace(2.5, 2.5), *right = FindFace(4.5, 2.5),
          *far = FindFace(10.5, 0.5);
  const short allPieces = 3;
  // The plane divides the sheets into a left piece of 12.5 and, to the right, 12.5 and the far
  // square of 1. Keeping one part or removing the other gives the same area. Two cases are
  // refused: the fifth removes and keeps tiles of the same left piece, and the last names the tile
  // from x = 2 to 3, which the plane cuts, so that it belongs to both sides.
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
    // A refused run has no area and becomes 0 here, which is what the table holds for it.
    EXPECT_EQ(area.value_or(0.0), row.area) << "case " << &row - cases;
  }
}

// The wires lie on both operands, and have no unnecessary points.
TEST_F(BasicBoolean, WiresLieOnTheirOperands) {
  // The cube covers 1.5 to 3.5 in x and y and passes through the sheet at z = 0. Its outline there
  // is a square with sides of 2, hence the total length of 8 below.
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2).Move(2.5, 2.5, 0));
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(
      ZEOQDPolyCreateTopOperator<CrossTopOper>(factory.Get(), NewTopData(), *sheets, *cube));
  ZEOBody* result = nullptr;
  ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
  double length = 0;
  for (ZEOCell* cell : result->GetCells(1)) {
    const auto& edge = static_cast<ZEOEdge&>(*cell);
    length += edge.GetLength();
    // The edges are straight, so two points suffice for each. More would mean that points of the
    // triangulation were left in the curve.
    EXPECT_EQ(edge.GetPolyCurve()->GetNbPoints(), 2);
    EXPECT_TRUE(edge.IsLyingOn(*sheets));
    EXPECT_TRUE(edge.IsLyingOn(*cube));
    const ZEOListPtrZEOGeometry origins = journal->GetFirsts(edge);
    // At least one origin from each operand is expected, as an edge arises where a face of the
    // sheet meets a face of the cube.
    EXPECT_GE(origins.Size(), 2);
  }
  EXPECT_NEAR(length, 8, 1e-9);
}

}  // namespace
