/*
 * Divides wires at lone vertices and checks how the operator numbers what results. A case gives
 * the wire and the cutting points, then the expected positions of the cuts along the new wire and,
 * for its edges in order, a piece number and a side. The lists are read in the callback handed to
 * Run and compared after it returns. A second test covers input that gives no cut.
 */
#include "public/ZEOQDPolyDisconnectWireTopOper.h"

#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"

namespace {

using namespace support;
using testing::ElementsAre;

class DisconnectWire : public OperatorTest {};

// The open wire runs from 0 over 2 to 5 along x.
TEST_F(DisconnectWire, NumbersThePieces) {
  const std::vector<ZEOMathPoint> open{{0, 0, 0}, {2, 0, 0}, {5, 0, 0}},
      closed{{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 0}};
  const struct {
    const char* name;
    std::vector<ZEOMathPoint> wire, vertices;
    // The cuts are indices of vertices in the new wire, from 0 and in its order, not in that of
    // the given points: 4 and 3 turn 0-2-5 into 0-2-3-4-5, so the cuts are 2 and 3, and the four
    // edges belong to pieces 1, 1, 2 and 3.
    std::vector<int> cuts, pieces, sides;
  } cases[] = {
      {"in an edge", open, {{1, 0, 0}}, {1}, {1, 2, 2}, {-1, 1, 1}},
      {"two in one edge", open, {{4, 0, 0}, {3, 0, 0}}, {2, 3}, {1, 1, 2, 3}, {-1, -1, 1, -1}},
      {"at a vertex", open, {{2, 0, 0}}, {1}, {1, 2}, {-1, 1}},
      {"at the start", open, {{0, 0, 0}}, {0}, {1, 1}, {1, 1}},
      {"beside one", open, {{1, 0, 0}, {1, 3, 0}}, {1}, {1, 2, 2}, {-1, 1, 1}},
      {"twice in a closed wire", closed, {{1, 0, 0}, {0, 1, 0}}, {1, 4}, {1, 2, 2, 2, 3}, {-1, 1, 1, 1, -1}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    ZEOBody *wire = MakeWire(factory, test.wire), *vertices = MakeLoneVertices(factory, test.vertices);
    const int nbObjects = factory->GetNbObjects();
    ZEOListPtrZEODomain wires;
    ZEORawCollint counts, indices, pieces, sides, orientations;
    ZEOListPtrZEOCell edges;
    ZEOMapOfPtrToPtr cutters;
    auto* oper = ZEOCreatePolyDisconnectWireByVtx(factory.Get(), NewTopData(), wire, vertices);
    ZEOBody* result = Run(oper, [&] {
      oper->GetResultedLists(wires, counts, indices);
      oper->GetSeparateLists(pieces, sides, edges, orientations);
      oper->GetMapOfNewVertices(cutters);
    });
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetLength(*result), GetLength(*wire), 1e-9);
    ExpectOrigins(*journal, {wire}, *result);
    EXPECT_THAT(std::vector(counts.begin(), counts.end()), ElementsAre(test.cuts.size()));
    EXPECT_EQ(std::vector(indices.begin(), indices.end()), test.cuts);
    EXPECT_EQ(std::vector(pieces.begin(), pieces.end()), test.pieces);
    EXPECT_EQ(std::vector(sides.begin(), sides.end()), test.sides);
    EXPECT_EQ(cutters.Size(), static_cast<int>(test.cuts.size()));
    // Even a cut at an existing vertex gets a new one, which the map leads to a vertex at the same
    // place.
    for (const int cut : test.cuts) {
      ZEOVertex* vertex = static_cast<ZEOWire*>(wires[1])->GetVertex(cut);
      EXPECT_FALSE(wire->GetCells(0).Locate(vertex));
      ZEOMathPoint place, other;
      vertex->GetPoint(place);
      static_cast<ZEOVertex*>(cutters.Get(vertex))->GetPoint(other);
      EXPECT_LT(place.DistanceTo(other), 1e-9);
    }
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

TEST_F(DisconnectWire, FailsWhereNothingCuts) {
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {2, 0, 0}});
  EXPECT_FALSE(
      Run(ZEOCreatePolyDisconnectWireByVtx(factory.Get(), NewTopData(), wire, MakeLoneVertices(factory, {{1, 1, 0}}))));
  ASSERT_TRUE(error);
  EXPECT_STREQ(error->GetMsgId().CStr(), "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560");
  // A wire in place of the lone vertices is refused at creation, before anything runs.
  EXPECT_FALSE(ZEOCreatePolyDisconnectWireByVtx(factory.Get(), NewTopData(), wire, wire));
}

}  // namespace
