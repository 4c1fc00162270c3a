#include "public/ZEOQDPolyOffsetVtxOnWireTopOper.h"

#include "QDPolyOperators/planar/PlanarTest.h"

namespace {

class OffsetVtxOnWire : public PlanarTest {
 protected:
  // Makes a wire of two legs. The second edge runs against it.
  ZEOWire& MakeLine() {
    ZEOVertex *a = At(0, 0), *b = At(4, 0), *c = At(4, 6);
    ZEOVertex *const first[] = {a, b}, *const second[] = {c, b};
    const ZEORawCollint orientations{1, -1};
    body = kit.CreateBodyFromListOfCells(
        {kit.BuildLinearEdgeBetweenPolyVertices(first), kit.BuildLinearEdgeBetweenPolyVertices(second)}, &orientations);
    return static_cast<ZEOWire&>(*body->GetDomain(1));
  }
  ZEOVertex* At(double x, double y) { return kit.BuildPolyVertexInSpace({x, y, 0}); }

  // Returns the positions as "x,y", one after the other.
  std::string Describe(ZEOQDPolyOffsetVtxOnWireTopOper* oper) {
    std::ostringstream text;
    ZEOListValZEOMathPoint points;
    Run(oper, [&] { oper->GetOffsetVtxInformation(nullptr, &points, nullptr); });
    for (const ZEOMathPoint& point : points) {
      text << (text.str().empty() ? "" : " ") << std::round(1e3 * point.GetX()) / 1e3 << ","
           << std::round(1e3 * point.GetY()) / 1e3;
    }
    return text.str();
  }
  ZEOQDPolyOffsetVtxOnWireTopOper* Create(ZEOWire& wire, ZEOVertex& reference, double length,
                                          ZEOLengthType type = ZEOLengthAbsolute) {
    return ZEOCreatePolyOffsetVtxOnWireTopOper(factory.Get(), NewTopData(), &wire, &reference, length, type);
  }

  ZEOBody* body = nullptr;
};

TEST_F(OffsetVtxOnWire, PlacesOneVertex) {
  ZEOWire& line = MakeLine();
  ZEOVertex &start = *line.GetVertex(0), &corner = *line.GetVertex(1), &end = *line.GetVertex(2);
  EXPECT_EQ(Describe(Create(line, start, 0.5, ZEOLengthRelative)), "4,1");
  EXPECT_EQ(Describe(Create(line, start, 4)), "4,0");
  EXPECT_EQ(Describe(Create(line, start, 0)), "0,0");
  EXPECT_EQ(Describe(Create(line, corner, -1)), "3,0");
  EXPECT_EQ(Describe(Create(line, end, -8)), "2,0");
  EXPECT_EQ(Describe(Create(line, *At(3, 0.5), 2)), "4,1");  // from beside the wire
  EXPECT_EQ(Describe(Create(line, start, 11)), "");
  EXPECT_EQ(code, E_FAIL);
}

TEST_F(OffsetVtxOnWire, GoesOnBeyondTheEnds) {
  ZEOWire& line = MakeLine();
  for (const bool isBefore : {false, true}) {
    ZEOQDPolyOffsetVtxOnWireTopOper* oper = Create(line, *line.GetVertex(1), isBefore ? -7 : 8);
    oper->SetExtrapolationMode(1);
    double length = 0;
    unsigned char isBeyond = 0;
    ZEOListValZEOMathPoint points;
    Run(oper, [&] {
      oper->GetOffsetVtxInformation(nullptr, &points, nullptr);
      isBeyond = oper->IsOffsetVtxOnWire(length);
    });
    ASSERT_EQ(points.Size(), 1);
    EXPECT_LT(points[1].DistanceTo(isBefore ? ZEOMathPoint(-3, 0, 0) : ZEOMathPoint(4, 8, 0)), 1e-9);
    EXPECT_TRUE(isBeyond);
    EXPECT_NEAR(length, isBefore ? 3 : 2, 1e-9);
  }
}

TEST_F(OffsetVtxOnWire, SamplesTheWire) {
  const auto sample = [&](ZEOWire& wire, const ZEORawColldouble& lengths, bool repeats, bool isReverse) {
    return Describe(ZEOCreatePolyOffsetVtxOnWireTopOper(factory.Get(), NewTopData(), &wire, wire.GetVertex(0), lengths,
                                                        repeats, isReverse, 1));
  };
  EXPECT_EQ(sample(MakeLine(), {1, 5, 9}, false, false), "1,0 4,1 4,5");
  EXPECT_EQ(sample(MakeLine(), {4}, true, false), "0,0 4,0 4,4");
  ZEORawColldouble many;  // more than there are other fields in a record
  for (int k = 1; k <= 40; ++k) many.Append(0.2 * k);
  EXPECT_THAT(sample(MakeLine(), many, false, false), testing::EndsWith("4,3.8 4,4"));
  ZEOBody* square = MakeWires({Rectangle(0, 0, 4, 4)});
  auto& closed = static_cast<ZEOWire&>(*square->GetDomain(1));
  EXPECT_EQ(sample(closed, {4}, true, false), "0,0 4,0 4,4 0,4");
  EXPECT_EQ(sample(closed, {1, 17}, false, true), "0,1 0,1");
}

// At a corner, the tangent depends on the direction from which it was reached.
TEST_F(OffsetVtxOnWire, TellsTheTangentAtACorner) {
  ZEOWire& line = MakeLine();
  const struct {
    int from;  // the corner has the rank 1
    ZEORawColldouble lengths;
    bool isReverse, isAlongFirstLeg;
  } cases[] = {{0, {4}, false, true}, {2, {6}, true, false},     {1, {0}, false, false},
               {1, {0}, true, true},  {0, {5, 4}, false, false}, {0, {4, 4}, false, false}};
  for (const auto& [from, lengths, isReverse, isAlongFirstLeg] : cases) {
    SCOPED_TRACE(testing::Message() << "from " << from << " over " << lengths[1] << (isReverse ? " back" : ""));
    ZEOQDPolyOffsetVtxOnWireTopOper* oper = ZEOCreatePolyOffsetVtxOnWireTopOper(
        factory.Get(), NewTopData(), &line, line.GetVertex(from), lengths, 0, isReverse, 1);
    ZEOListValZEOMathVector tangents;
    Run(oper, [&] { oper->GetOffsetVtxInformation(nullptr, nullptr, &tangents); });
    ASSERT_EQ(tangents.Size(), lengths.Size());
    EXPECT_NEAR(tangents.Last().GetX(), isAlongFirstLeg, 1e-9);
  }
}

TEST_F(OffsetVtxOnWire, LiesOnTheWire) {
  ZEOWire& line = MakeLine();
  ZEOQDPolyOffsetVtxOnWireTopOper* oper = ZEOCreatePolyOffsetVtxOnWireTopOper(
      factory.Get(), NewTopData(), &line, line.GetVertex(0), ZEORawColldouble{1, 4}, 0, 0, 1);
  oper->SetLayDown(1, body);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  const ZEOListPtrZEOCell vertices = result->GetCells(0);
  ASSERT_EQ(vertices.Size(), 2);
  EXPECT_TRUE(vertices[1]->IsLyingOn(*line.GetEdge(1)));
  EXPECT_TRUE(vertices[2]->IsLyingOn(*line.GetVertex(1)));
}

}  // namespace
