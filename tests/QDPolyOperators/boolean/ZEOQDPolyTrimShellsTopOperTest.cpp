#include "public/ZEOQDPolyTrimShellsTopOper.h"

#include <numbers>

#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyCompatibleTopOper.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"
#include "support/Tool.h"
#include "support/Walls.h"

namespace {

using namespace support;
using Oper = ZEOQDPolyTrimShellsTopOper;

// A sheet in z = 0, from 0 to 4, that faces down, and a wall across it at x = 1 that faces lower x.
class TrimShells : public OperatorTest {
 protected:
  static Triangles MakeWall(double x, double size) {
    return MakeSquare(size)
        .Move(-size / 2, -size / 2, 0)
        .Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2)
        .Move(x, 2, 0);
  }
  double Trim(
      ZEOBody* second, short side1, short side2, void (*set)(Oper&) = [](Oper&) {}) {
    const int nbObjects = factory->GetNbObjects();
    auto* oper = ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), sheet, second, side1, side2);
    set(*oper);
    ZEOBody* result = Run(oper);
    double area = 0;
    if (result) {
      const Triangles mesh = GetTriangles(*result);
      area = mesh.GetArea();
      EXPECT_EQ(result->GetNbDomains(), 1);
      ExpectOrigins(*journal, {sheet, second}, *result);
      for (const auto& [a, b, c] : mesh.corners) {  // it faces the same way as the sheet
        EXPECT_GT(((mesh.points[b] - mesh.points[a]) ^ (mesh.points[c] - mesh.points[a])).GetZ(), -1e-9);
      }
      factory->Remove(result);
    }
    if (!error) {  // errors keep wires to show
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
    return area;
  }

  ZEOBody* sheet = MakeBody(factory, MakeSquare(4), Kind::Skin);
  ZEOBody* wall = MakeBody(factory, MakeWall(1, 4).Move(0, 0, 1), Kind::Skin);  // z from -1 to 3
};

TEST_F(TrimShells, KeepsASideOfEach) {
  for (const bool isInSteps : {false, true}) {
    SCOPED_TRACE(isInSteps);
    ZEOQDPolyVariables::ZEOQDPolyTrimShells_ForceDecomposeOper = isInSteps;
    for (const short side1 : {1, -1}) {
      for (const short side2 : {1, -1}) {
        SCOPED_TRACE(testing::Message() << side1 << ", " << side2);
        EXPECT_NEAR(Trim(wall, side1, side2), (side1 == 1 ? 4 : 12) + (side2 == 1 ? 4 : 12), 1e-6);
      }
    }
    ZEOQDPolyVariables::ZEOQDPolyTrimShells_ForceDecomposeOper = 0;
  }
}

// The floor only touches the lower border of the wall.
TEST_F(TrimShells, LeavesSheetsThatTouchABorder) {
  ZEOBody* floors = MakeBody(factory, MakeSquare(4).Move(0, 0, 1).Append(MakeSquare(2, 4).Move(2, 0, 0)), Kind::Skin);
  ZEOBody* upright = MakeBody(factory, MakeWall(2, 4).Move(0, 0, 2), Kind::Skin);  // z from 0 to 4
  for (const short side : {1, -1}) {
    const ZEOBody* result =
        Run(ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), upright, floors, side, side));
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetArea(), (side == 1 ? 4 : 12) + 8 + 4, 1e-9);
  }
}

// The skin of a box lies on one side of a sheet, wherever one of its faces lies in the sheet and continues beyond it.
TEST_F(TrimShells, SkinsThatStandOnTheSheet) {
  const struct {
    short side1, side2;
    double area;
  } cases[] = {{1, 1, 24}, {1, -1, 0}, {-1, 1, 15 + 23}, {-1, -1, 15 + 1}};
  for (int k = 0; k < 8; ++k) {
    const auto make = [&](Triangles mesh) { return MakeBody(factory, mesh.Turn({1, 2, 3}, k), Kind::Skin); };
    ZEOBody *turned = make(MakeSquare(4)), *skin = make(support::MakeCube(2).Move(4, 4, -1));
    for (const auto& [side1, side2, area] : cases) {
      SCOPED_TRACE(testing::Message() << k << ": " << side1 << ", " << side2);
      const ZEOBody* result =
          Run(ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), turned, skin, side1, side2));
      EXPECT_NEAR(result ? GetTriangles(*result).GetArea() : 0, area, 1e-6);
    }
  }
}

// The walls below a ramp end at the height of its lower edge, so some of their triangles have two corners in one place.
TEST_F(TrimShells, CutsOffTheTopOfARamp) {
  const Tool tool{{{4, 2, 7}, {10, 2, 13}, {10, 8, 13}, {4, 8, 7}}};
  ZEOBody* block = MakeBody(factory, MakeBox({0, 0, 0}, {10, 10, 10}), Kind::Skin);
  ZEOBody* ramp = MakeBody(factory, tool.MakeCup(7), Kind::Skin);
  const ZEOBody* result = Run(ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), block, ramp, -1, -1));
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetTriangles(*result).GetArea(), 45 + 18 * std::numbers::sqrt2, 1e-6);
}

// Boxes in a square, and tiles that end under their walls. Of nine boxes, the middle one has neighbours on all sides.
TEST_F(TrimShells, ClosesSkinsThatTouchEachByItself) {
  for (const int size : {2, 3}) {
    SCOPED_TRACE(size);
    Triangles boxes;
    for (int i = 0; i < size * size; ++i) {
      boxes.Append(MakeBox({0, 0, -2}, {2, 2, 2}).Move(2 * (i % size), 2 * (i / size), 0));
    }
    ZEOBody* floor = MakeBody(factory, MakeSquare(12, 6, 1).Move(-4, -4, 0), Kind::Skin);
    const ZEOBody* result = Run(
        ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), MakeBody(factory, boxes, Kind::Skin), floor, 1, 1));
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetArea(), size * size * 24, 1e-6);
    ASSERT_EQ(result->GetNbDomains(), size * size);
    for (const ZEODomain* shell : result->GetDomains()) EXPECT_TRUE(static_cast<const ZEOShell*>(shell)->IsClosed());
  }
}

// The tool only cuts the top of one of the boxes, above the wall between them.
TEST_F(TrimShells, KeepsTheWallBetweenSkinsThatTouch) {
  const Triangles boxes = MakeBox({0, 0, 0}, {3, 6, 3}).Append(MakeBox({3, 1, 1}, {6, 4, 4}));
  ZEOBody* tool = MakeBody(factory, MakeBox({-1, 0, 3.5}, {5, 3, 6}), Kind::Skin);
  const ZEOBody* result = Run(
      ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), MakeBody(factory, boxes, Kind::Skin), tool, -1, -1));
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetTriangles(*result).GetArea(), (90 + 54 - 6) + (81 - 6), 1e-6);
}

// Selects a tile of size 1 on the wanted side of each shell: x < 1.5 and z > 0.
TEST_F(TrimShells, FollowsSelectedCells) {
  ZEOBody *tiles = MakeBody(factory, MakeSquare(4, 4, 1), Kind::Skin),
          *wall = MakeBody(factory,
                           MakeSquare(4, 4, 1).Turn(ZEOMathVector(0, 1, 0), -std::numbers::pi / 2).Move(1.5, 0, -1.5),
                           Kind::Skin);
  const auto find = [](ZEOBody* body, int axis, double from) {
    for (ZEOCell* cell : body->GetCells(2)) {
      ZEOMathPoint inner;
      cell->GetInnerPoint(inner);
      if (inner.GetCoord(axis) > from && inner.GetCoord(axis) < from + 1) return cell;
    }
    return static_cast<ZEOCell*>(nullptr);
  };
  for (const bool keeps : {true, false}) {
    SCOPED_TRACE(keeps);
    auto* oper = ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), tiles, wall, 1, 1);
    ZEOListPtrZEOCell selected{find(tiles, 0, keeps ? 0 : 3), find(wall, 2, keeps ? 1.5 : -1.5)}, none;
    keeps ? oper->SetSelectedCells(none, selected) : oper->SetSelectedCells(selected, none);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetArea(), 6 + 10, 1e-6);
  }
}

// Walls of size 2 that end inside the sheet.
TEST_F(TrimShells, MakesCutsLonger) {
  ZEOBody* slit = MakeBody(factory, MakeWall(1, 2), Kind::Skin);
  for (const short side : {1, -1}) {
    for (const short wallSide : {1, -1}) {
      SCOPED_TRACE(testing::Message() << side << ", " << wallSide);
      EXPECT_NEAR(Trim(slit, side, wallSide, [](Oper& oper) { oper.SetExtrapolationMode(1); }),
                  (side == 1 ? 4 : 12) + 2, 5e-3);
    }
  }
}

// A strip with an area of 8 between two walls that face the same way lies on both sides.
TEST_F(TrimShells, LeavesOutWhatLiesOnBothSides) {
  ZEOBody* walls = MakeBody(factory, MakeWall(1, 4).Append(MakeWall(3, 4)), Kind::Skin);
  for (const bool isPartial : {false, true}) {
    SCOPED_TRACE(isPartial);
    auto* oper = ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), sheet, walls, 1, 1);
    if (isPartial) oper->EnablePartialResult(0);
    const ZEOBody* result = Run(oper, [&] {
      ZEOListPtrZEOCell cells;
      EXPECT_EQ(oper->GetAmbiguousCells(cells), isPartial ? S_OK : E_FAIL);
      EXPECT_EQ(cells.Size(), isPartial);
      for (ZEOCell* cell : cells) EXPECT_TRUE(sheet->IsHolding(*cell));
    });
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetArea(), isPartial ? 4 + 16 : 12 + 16, 1e-6);
  }
}

// The wall is connected to the sheet and doesn't divide it. After trimming by the same wall, both still share the edge.
TEST_F(TrimShells, KeepsShellsThatHangTogether) {
  ZEOBody* inside = MakeBody(factory, MakeWall(1, 2), Kind::Skin);
  ZEOBody* both = Run(ZEOCreatePolyCompatibleTopOper(factory.Get(), NewTopData(), {sheet, inside}, nullptr));
  ASSERT_TRUE(both);
  for (const short side : {1, -1}) {
    const ZEOBody* result = Run(ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), both, inside, side, side));
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetArea(), 16 + 4, 1e-6);
    EXPECT_EQ(result->GetCells(1).Size(), both->GetCells(1).Size());
  }
}

// Two plates lie partly on opposite sides of a box. Nothing may be left of one or both of them.
TEST_F(TrimShells, DropsWholePartsInTilesToo) {
  const struct {
    short side1, side2;
    double area;
  } cases[] = {{1, 1, 30}, {1, -1, 34}, {-1, 1, 2}, {-1, -1, 6}};
  ZEOBody* box = MakeBody(factory, MakeBox({0, 0, 0}, {2, 3, 2}), Kind::Skin);
  for (const int tile : {0, 1}) {
    const Triangles plate = MakeSquare(2, 2, tile).Turn(ZEOMathVector(0, 1, 0), -std::numbers::pi / 2);
    const Triangles plates = Triangles(plate).Move(0, -1, 0).Append(Triangles(plate).Move(2, 1, 1));
    ZEOBody* second = MakeBody(factory, plates, Kind::Skin);
    for (const auto& [side1, side2, area] : cases) {
      SCOPED_TRACE(testing::Message() << tile << ": " << side1 << ", " << side2);
      const ZEOBody* result =
          Run(ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), box, second, side1, side2));
      EXPECT_NEAR(result ? GetTriangles(*result).GetArea() : 0, area, 1e-6);
    }
  }
}

// Each shell ends at a corner of the other one, in line with one of its walls.
TEST_F(TrimShells, LeavesNoPieceOnBothSides) {
  ZEOBody *first = MakeBody(factory, MakeWalls({{2, 4}, {3, 4}, {3, 1}}, 0, 1), Kind::Skin),
          *second = MakeBody(factory, MakeWalls({{4, 3}, {2, 3}, {2, 4}, {1, 4}}, 0, 1), Kind::Skin);
  for (const short side1 : {1, -1}) {
    for (const short side2 : {1, -1}) {
      const ZEOBody* result =
          Run(ZEOCreatePolyTrimShellsTopOper(factory.Get(), NewTopData(), first, second, side1, side2));
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetTriangles(*result).GetArea(), 4, 1e-9) << side1 << ", " << side2;
    }
  }
}

TEST_F(TrimShells, TellsWhyNothingIsTrimmed) {
  const struct {
    const char* name;
    ZEOBody* second;
    short side;
    const char* error;
  } cases[] = {
      {"apart", MakeBody(factory, MakeWall(7, 6), Kind::Skin), 1, "TopOpInHybOpBodyNotIntersecting_ERR_6601"},
      {"ends inside", MakeBody(factory, MakeWall(1, 2), Kind::Skin), 1,
       "QDPolyInPolySplitTrimShellsNoExtrapol_ERR_9216"},
      {"no side", wall, 0, "QDPolyInternalError"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    EXPECT_EQ(Trim(test.second, test.side, 1), 0);
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetMsgId().CStr(), test.error);
  }
}

}  // namespace
