/*
 * Checks how closed wires in a plane are turned into faces, which of these faces are selected, and
 * what the operator reports about them. MakeWires supplies the wires, with shared vertices where
 * legs meet, and the results are compared by area, sense and journal. The plane is given as a
 * mathematical plane, a plane object or an infinite plane body. Wires that cross, or touch without
 * a common vertex, give no result.
 */
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"

#include "PlanarTest.h"
#include "framework/ZEOQDPolyErrorLocations.h"

namespace {

class ZEOQDPolyPlanarPartitionTopOperTest : public PlanarTest {
 protected:
  const ZEOMathPlane ground{{0, 0, 0}, ZEOMathK};
};

}  // namespace

TEST_F(ZEOQDPolyPlanarPartitionTopOperTest, CutsThePlaneIntoFaces) {
  // The areas are 36, 16 and 4, so the faces between the wires have 36 - 16 = 20, 16 - 4 = 12 and
  // 4.
  const Points outer = Rectangle(0, 0, 6, 6), middle = Rectangle(1, 1, 4, 4), inner = Rectangle(2, 2, 2, 2);
  const struct {
    const char* name;
    std::vector<Points> wires;
    const char* faces;
    // With 0 all faces stay. With 1 only the outermost remain, here 20, and with 2 every other
    // level from the outside, here 20 and 4.
    int selection = 0;
    // With 1 or -1 a face stays only if it lies on the left or on the right of all wires around
    // it. A ring that is left of one wire and right of the other is dropped. With 2 the side does
    // not matter.
    short side = 2;
    // The sense of the faces relative to the plane's normal. Left and right follow it: a clockwise
    // wire has its face on the left once the orientation is -1.
    short orientation = 1;
    // Keeps edges that bound no area as inner edges of the face. The two open wires in the outer
    // square have 2 + 1 legs, hence "36(3)", while the default drops them.
    bool withFullEdges = false;
  } cases[] = {
      {"nested", {outer, middle, inner}, "20 12 4"},
      {"nested, outer faces", {inner, outer, middle}, "20", 1},
      {"nested, in turn", {middle, inner, outer}, "20 4", 2},
      {"on the left", {outer, Reversed(middle), Reversed(inner)}, "20", 0, 1},
      {"on the right", {outer, Reversed(middle), inner}, "12", 0, -1},
      {"clockwise, on the right", {Reversed(outer)}, "36", 0, -1},
      {"turned round, on the left", {Reversed(outer)}, "36", 0, 1, -1},
      {"a common side", {Rectangle(0, 0, 2, 2), {{2, 0, 0}, {3, 0, 0}, {3, 2, 0}, {2, 2, 0}}}, "4 2"},
      {"triangle", {{{0, 0, 0}, {2, 0, 0}, {0, 2, 0}, {0, 0, 0}}}, "2"},
      {"a hole that touches the border",
       {{{0, 0, 0}, {2, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}},
        {{2, 0, 0}, {3, 2, 0}, {1, 2, 0}, {2, 0, 0}}},
       "14 2"},
      {"with wires inside", {outer, {{0, 0, 0}, {1, 1, 0}, {1, 2, 0}}, {{3, 3, 0}, {4, 4, 0}}}, "36"},
      {"with wires inside, kept",
       {outer, {{0, 0, 0}, {1, 1, 0}, {1, 2, 0}}, {{3, 3, 0}, {4, 4, 0}}},
       "36(3)",
       0,
       2,
       1,
       true},
      {"a bridge to a hole", {outer, inner, {{0, 0, 0}, {2, 2, 0}}}, "32(1) 4", 0, 2, 1, true},
      {"a bridge outside", {Rectangle(0, 0, 1, 1), Rectangle(2, 0, 2, 1), {{1, 0, 0}, {2, 0, 0}}}, "2 1"},
      {"crossing", {Rectangle(0, 0, 2, 2), Rectangle(1, 1, 2, 2)}, "nothing"},
      {"touching inside an edge", {Rectangle(0, 0, 4, 4), {{2, 0, 0}, {2, 1, 0}}}, "nothing"},
      {"open", {{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}}, "nothing"},
  };
  // One screen serves all cases. The runs that copy edges use it, the others use the plane itself,
  // so both ways to give the support are covered.
  ZEOBody* screen = MakeInfinitePlane(ground);
  for (const auto& each : cases) {
    for (const bool keepsEdges : {true, false}) {
      SCOPED_TRACE(testing::Message() << each.name << (keepsEdges ? ", own edges" : ", copies"));
      ZEOBody* wires = MakeWires(each.wires);
      // Counted after the wires are made, so that a failed run can be compared with the state just
      // before it.
      const int nbObjects = factory->GetNbObjects();
      auto* oper = keepsEdges ? ZEOCreatePolyPlanarPartitionTopOper(factory.Get(), NewTopData(), wires, ground)
                              : ZEOCreatePolyPlanarPartitionTopOper(factory.Get(), NewTopData(), wires, screen);
      oper->SetFaceSelectionMode(each.selection);
      oper->SetWireSideSpecification(each.side);
      oper->SetPartitionOrientation(each.orientation);
      if (keepsEdges) oper->EnableKeepEdges();
      if (each.withFullEdges) oper->EnableFullEdges();

      const ZEOBody* result = Run(oper);
      EXPECT_EQ(DescribeFaces(result), each.faces);
      EXPECT_EQ(code, result ? S_OK : E_FAIL);
      // A failed run must leave nothing in the factory once the locations of its error are
      // removed. The checks below need a body.
      if (!result) {
        ZEOQDPolyRemoveLocations(error.Get());
        EXPECT_EQ(factory->GetNbObjects(), nbObjects);
        continue;
      }
      EXPECT_EQ(GetSense(*result, ZEOMathK), each.orientation);
      for (ZEOCell* face : result->GetCells(2)) EXPECT_TRUE(ComesFrom(*face, wires->GetCells(1)));
      for (ZEOCell* edge : result->GetCells(1)) {
        // Kept edges are the very cells of the input, so they must still live. Otherwise the
        // result has new edges, which the journal must lead back to the wires.
        EXPECT_EQ(wires->IsHolding(*edge), keepsEdges);
        EXPECT_TRUE(keepsEdges ? !journal->IsDeleted(edge) : ComesFrom(*edge, wires->GetCells(1)));
      }
    }
  }
}

TEST_F(ZEOQDPolyPlanarPartitionTopOperTest, TellsTheFacesOfEachWire) {
  for (const short orientation : {1, -1}) {
    ZEOBody* wires = MakeWires({Rectangle(0, 0, 6, 6), Rectangle(1, 1, 2, 2)});
    auto* oper = ZEOCreatePolyPlanarPartitionTopOper(factory.Get(), NewTopData(), wires, ground);
    oper->SetPartitionOrientation(orientation);
    // Each pair takes the face on the left of the wire first and the one on its right second, or
    // null where there is none.
    ZEOFace *faces[2], *hole[2];
    Run(oper, [&] {
      oper->RetrieveFinalFacesFromInputWire(static_cast<ZEOWire&>(*wires->GetDomain(1)), faces[0], faces[1]);
      oper->RetrieveFinalFacesFromInputWire(static_cast<ZEOWire&>(*wires->GetDomain(2)), hole[0], hole[1]);
    });
    // Both wires run counter-clockwise, so their inside is on the left. With the orientation -1
    // the sides swap, and the inside comes second.
    const int left = orientation == 1 ? 0 : 1;
    EXPECT_TRUE(faces[left] && hole[left]);
    EXPECT_EQ(faces[1 - left], nullptr);
    // The ring lies outside the inner wire and inside the outer one, so both wires must name the
    // same face.
    EXPECT_EQ(hole[1 - left], faces[left]);
  }
}

TEST_F(ZEOQDPolyPlanarPartitionTopOperTest, RefusesOtherInputs) {
  ZEOBody* wires = MakeWires({Rectangle(0, 0, 1, 1)});
  ZEOBody* square = support::MakeBody(factory, support::MakeSquare(2), support::Kind::Skin);
  // Takes the support as any type, so that one helper reaches each overload of the create
  // function. The returned pointer also deletes operators that are created but not run.
  const auto create = [&](ZEOBody* body, auto&& support) {
    return std::unique_ptr<ZEOQDPolyTopOperator>(
        ZEOCreatePolyPlanarPartitionTopOper(factory.Get(), NewTopData(), body, support));
  };
  EXPECT_TRUE(create(wires, factory->CreatePlane(ground)));
  EXPECT_FALSE(create(square, ground));
  EXPECT_FALSE(create(nullptr, ground));
  // The cast chooses the overload, as a bare null pointer fits more than one type.
  EXPECT_FALSE(create(wires, static_cast<ZEOPlane*>(nullptr)));
  EXPECT_FALSE(create(wires, static_cast<ZEOBody*>(nullptr)));
  // A bounded face is no support, although it is flat. An infinite plane body is accepted in the
  // cases above.
  EXPECT_FALSE(create(wires, square));
}
