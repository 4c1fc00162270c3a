/*
 * Builds solid layers around flat sheets and checks them by volume, area, cell counts and journal
 * entries. The fixture supplies a plate and the operator; a test then sets the heights, the
 * sketches for the border and the layers, and calls Run last. The first and third arguments of
 * AddLayerProfile pick two of the heights by number, counted from 1, and the list between them
 * picks the dots that the side wall passes on its way. A dot is a distance from the border,
 * negative inwards, and a height along the direction.
 */
#include "public/ZEOQDPolySweepPadPartitionTopOper.h"

#include <map>
#include <memory>
#include <numbers>

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "public/ZEOQDPolyFillWireTopOper.h"
#include "support/InnerCells.h"
#include "support/StripTest.h"

namespace {

using Dots = ZEOListValZEOMathPoint2D;

// The volume is computed from the triangles of the finished body, so it checks the operator with a
// figure that the operator did not supply itself.
class SweepPadPartition : public StripTest {
 protected:
  // Returns null if the surface is refused at once, as the last test expects for a cube. Other bad
  // input only shows when the operator runs.
  ZEOQDPolySweepPadPartitionTopOper* Create(ZEOBody* surface, const ZEOMathDirection& direction) {
    return ZEOCreatePolySweepPadPartitionTopOper(factory.Get(), NewTopData(), surface, direction);
  }
  // Turning swaps corners 1 and 3, so the quad runs 0, 3, 2, 1 instead of 0, 1, 2, 3. The plate
  // covers the same square but faces the other way.
  ZEOBody* MakeSurface(bool isTurned = false) {
    support::Triangles mesh;
    for (const ZEOMathPoint& point : Points{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}) mesh.AddPoint(point);
    mesh.AddQuad(0, isTurned ? 3 : 1, 2, isTurned ? 1 : 3, 0);
    return support::MakeBody(factory, mesh, support::Kind::Skin);
  }
  // The volume is positive if the body is valid.
  static double GetVolume(const ZEOBody& body) { return support::GetTriangles(body).GetVolume(); }
};

// Neither the side that the plate faces, nor the direction, nor the order of the two heights may
// change the volume, so all cases share one expected value.
TEST_F(SweepPadPartition, BuildsALayerAroundASurface) {
  // The plate gives 10 * 10 * 5 = 500. The wall runs from the border to (2, 1), (2, 4) and back at
  // height 5, so its section is a rectangle of 2 * 3 and two triangles of 1 each, which makes 8
  // along each of four sides of length 10. A sharp corner adds a block of 2 * 2 * 3 and two
  // pyramids with base 4 and height 1. Together this is 500 + 320 + 58.67 = 878.67.
  const double volume = 500 + 4 * (2 * 3 + 2 * 1) * 10 + 4 * (4 * 3 + 2 * 4 / 3.0);
  const struct {
    const char* name;
    bool isTurned;
    // A negative height does not turn the direction. It makes the layer start at 5 and end at 0.
    double height;  // of the end, along the direction
    bool isDownwards;
  } cases[] = {{"up", false, 5, false},
               {"turned over", true, 5, false},
               {"down", false, 5, true},
               {"turned over and down", true, 5, true},
               {"from above", false, -5, false}};
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    ZEOBody* surface = MakeSurface(tried.isTurned);
    auto* oper = Create(surface, tried.isDownwards ? -ZEOMathDirection(ZEOMathK) : ZEOMathDirection(ZEOMathK));
    const bool isFromAbove = tried.height < 0;
    // The chain starts at the first height, so when the heights are swapped the dots must be
    // swapped too. Otherwise the wall would run from height 5 to the dot at 1, then up to 4 and
    // down to 0.
    oper->SetTranslationValues({isFromAbove ? 5.0 : 0.0, isFromAbove ? 0.0 : 5.0});
    oper->SetGlobalSketch(isFromAbove ? Dots{{2, 4}, {2, 1}} : Dots{{2, 1}, {2, 4}});
    // If this second sketch replaced the first, the chain {1, 2} would name a dot that does not
    // exist, and the run would fail like the case of a missing dot in the last test.
    oper->SetGlobalSketch({{1, 1}});  // the first one stays
    // The expected volume has square corners. With rounded ones it would be about 866.08, as in
    // the next test.
    oper->SetRoundedMode(0);
    const ZEORef ofLayer(new ZEOKVXJournalList(nullptr));
    EXPECT_EQ(oper->AddLayerProfile(1, {1, 2}, 2, ofLayer.Get()), 1);
    ZEOBody* layer = nullptr;
    ZEOBody* result = Run(oper, [&] { layer = oper->GetLayerProfileResult(1); });
    ASSERT_TRUE(result);
    EXPECT_TRUE(kit.IsZEOBodyReady(*result));
    EXPECT_NEAR(GetVolume(*result), volume, 1e-6);
    ASSERT_TRUE(layer);
    // With a single layer, the layer and the whole result must consist of the very same volume
    // cells, not of equal copies.
    EXPECT_EQ(layer->GetCells(3), result->GetCells(3));
    // Each face must lead back to a cell of the surface twice: in the journal of the whole
    // operation and in the one handed over for this layer. Strips along the border count too, as
    // they stem from its edges or corners.
    for (const ZEOCell* face : result->GetCells(2)) {
      ZEOListPtrZEOGeometry origins, inLayer;
      journal->FindFirsts(face, origins);
      ofLayer->FindFirsts(face, inLayer);
      const auto isOfSurface = [&](auto* origin) { return surface->IsHolding(static_cast<ZEOCell&>(*origin)); };
      EXPECT_TRUE(std::ranges::any_of(origins, isOfSurface));
      EXPECT_TRUE(std::ranges::any_of(inLayer, isOfSurface));
    }
  }
}

// The border has two vertices. Depending on the triangles, they lie at corners or between them.
TEST_F(SweepPadPartition, RoundsCornersWhereverEdgesEnd) {
  // One division gives the coarsest mesh and three give a finer one, which moves the places where
  // the border edges end. The shape must not depend on that.
  for (const int nbDivisions : {1, 3}) {
    SCOPED_TRACE(nbDivisions);
    ZEOBody* square = support::MakeBody(factory, support::MakeSquare(10, nbDivisions), support::Kind::Skin);
    auto* oper = Create(square, ZEOMathDirection(ZEOMathK));
    oper->SetTranslationValues({0, 5});
    oper->SetGlobalSketch({{2, 1}, {2, 4}});
    oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // The four rounded corners add up to one full turn of radius 2: a cylinder of height 3 and two
    // cones of height 1, about 46.08 in all. The tolerance of 1 leaves room for arcs made of flat
    // pieces, yet it still tells them from sharp corners, which would add 58.67.
    EXPECT_NEAR(GetVolume(*result), 500 + 40 * 8 + std::numbers::pi * (4 * 3 + 2 * 4 / 3.0), 1);
  }
}

// The sketch may have dots in between, or none at all.
TEST_F(SweepPadPartition, BuildsALayerStraightUp) {
  // The chain {1, 3, 2} visits the dots at heights 0, 2 and 5, so the numbers follow the order
  // along the wall and not the order in the sketch. An empty chain joins the two surfaces directly
  // and needs no sketch.
  for (const ZEORawCollint& chain : {ZEORawCollint{}, {1, 2}, {1, 3, 2}}) {
    auto* oper = Create(MakeSurface(), ZEOMathDirection(ZEOMathK));
    oper->SetTranslationValues({0, 5});
    if (chain.Size() > 0) oper->SetGlobalSketch({{0, 0}, {0, 5}, {0, 2}});
    oper->AddLayerProfile(1, chain, 2, nullptr);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // All distances are 0, so the layer stays a plain block of 10 * 10 * 5.
    EXPECT_NEAR(GetVolume(*result), 500, 1e-6);
  }
}

// Both copies of the surface contain the edge, and the journal leads to them.
TEST_F(SweepPadPartition, TakesAnEdgeInsideAFaceAlong) {
  const support::FilledFace surface(*factory.Get());
  auto* oper = Create(surface.body, ZEOMathDirection(ZEOMathK));
  oper->SetTranslationValues({0, 5});
  oper->SetGlobalSketch({{1, 0}, {1, 5}});
  oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // One image is expected at height 0 and the other at height 5. A single image would mean that
  // the edge got lost in one of the copies.
  const ZEOListPtrZEOGeometry images = journal->GetLasts(*surface.slit);
  EXPECT_EQ(images.Size(), 2);
}

// The layer is the same whether each corner gets the sketch separately, or all corners get it together.
TEST_F(SweepPadPartition, TakesSketchesOfVertices) {
  // Here no global sketch is set, so the corners must supply the dots for the whole border.
  for (const bool isOneByOne : {true, false}) {
    ZEOBody* surface = MakeSurface(false);
    auto* oper = Create(surface, ZEOMathDirection(ZEOMathK));
    oper->SetTranslationValues({0, 5});
    oper->SetRoundedMode(0);
    ZEOListPtrZEOVertex corners;
    for (ZEOCell* corner : surface->GetCells(0)) corners.Append(ZEOKVXCast<ZEOVertex>(corner));
    if (isOneByOne) {
      for (ZEOVertex* corner : corners) oper->AddLocalSketchAtVertex(corner, {{2, 1}, {2, 4}});
    } else {
      oper->AddLocalSketchAtVertices(corners, {{2, 1}, {2, 4}});
    }
    oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // The sketch is the one of the first test, repeated at four corners, so the volume is again
    // 878.67.
    EXPECT_NEAR(GetVolume(*result), 500 + 4 * (2 * 3 + 2 * 1) * 10 + 4 * (4 * 3 + 2 * 4 / 3.0), 1e-6);
  }
}

// A vertex of another body divides the border, and has a sketch of its own. The journal of a layer says to which part a
// face belongs: to the first or last surface, or to a strip between them.
TEST_F(SweepPadPartition, TakesSketchesOfVerticesOfAnotherBody) {
  // The extra vertex lies at (5, 0, 0), in the middle of one border edge, and splits it in two.
  ZEOBody *surface = MakeSurface(), *middle = support::MakeLoneVertices(factory, {{5, 0, 0}});
  auto* oper = Create(surface, ZEOMathDirection(ZEOMathK));
  oper->SetTranslationValues({0, 5});
  oper->SetRoundedMode(0);
  const Dots dots = {{2, 0}, {2, 5}};
  for (ZEOBody* body : {surface, middle}) {
    for (ZEOCell* corner : body->GetCells(0)) oper->AddLocalSketchAtVertex(static_cast<ZEOVertex*>(corner), dots);
  }
  // Without this call the operator would only get a sketch for a vertex that its own surface does
  // not contain.
  oper->SetBodyOfVerticesWithLocalSketches(middle);
  const ZEORef ofLayer(new ZEOKVXJournalList(nullptr));
  oper->AddLayerProfile(1, {1, 2}, 2, ofLayer.Get());
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // The wall stands upright at distance 2, so the layer is a block with sides 10 + 2 * 2 = 14 and
  // height 5. The extra vertex has the same dots and must not change that.
  EXPECT_NEAR(GetVolume(*result), 5 * 14 * 14, 1e-6);
  std::map<int, int> nbFaces;
  // Counts the journal entries by their number. Lists are counted from 1, so from[1] and to[1] are
  // the first origin and the first image.
  for (const ZEOKVXJournal* item = ofLayer->Next(nullptr); item; item = ofLayer->Next(item)) {
    ZEOListPtrZEOGeometry from, to;
    item->GetFirstObjs(from);
    item->GetLastObjs(to);
    EXPECT_TRUE(surface->IsHolding(static_cast<ZEOCell&>(*from[1])));
    EXPECT_TRUE(result->IsHolding(static_cast<ZEOCell&>(*to[1])));
    ++nbFaces[item->GetInfo()->GetNumber()];
  }
  // The plate has four edges, and the split one counts twice, which makes five.
  const int nbEdges = surface->GetCells(1).Size() + 1;
  // The chain has three pieces: out to (2, 0), up to (2, 5) and back to the border. Each is a
  // strip with one face per edge, numbered 1 to 3, while the two surfaces have one face each under
  // the negative numbers.
  EXPECT_THAT(nbFaces, testing::ElementsAre(testing::Pair(-2, 1), testing::Pair(-1, 1), testing::Pair(1, nbEdges),
                                            testing::Pair(2, nbEdges), testing::Pair(3, nbEdges)));
}

// Two layers lie on top of each other and share the plate and the overhang at height 3. The sketch
// is set once for the whole border and once at the corners, with the same outcome.
TEST_F(SweepPadPartition, SharesFacesBetweenLayers) {
  for (const bool isLocal : {false, true}) {
    ZEOBody* surface = MakeSurface();
    auto* oper = Create(surface, ZEOMathDirection(ZEOMathK));
    oper->SetTranslationValues({0, 3, 6});
    const Dots dots = {{2, 0}, {2, 3}, {2, 6}};
    if (isLocal) {
      ZEOListPtrZEOVertex corners;
      for (ZEOCell* corner : surface->GetCells(0)) corners.Append(static_cast<ZEOVertex*>(corner));
      EXPECT_EQ(oper->AddLocalSketchAtVertices(corners, dots), 1);
    } else {
      oper->SetGlobalSketch(dots);
    }
    oper->SetRoundedMode(0);
    oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
    oper->AddLayerProfile(2, {2, 3}, 3, nullptr);
    std::vector<ZEOBody*> layers;
    ZEOBody* result = Run(oper, [&] { layers = {oper->GetLayerProfileResult(1), oper->GetLayerProfileResult(2)}; });
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetDomains(3).Size(), 1);
    EXPECT_EQ(result->GetCells(3).Size(), 2);
    // Three plates lie at heights 0, 3 and 6. Each of the four edges adds five strips: three
    // overhangs and two upright walls. That makes 23 faces; if the layers did not share the
    // middle, its plate and its overhangs would count twice.
    EXPECT_EQ(result->GetCells(2).Size(), 3 + 5 * surface->GetCells(1).Size());
    // Each layer is a block of 14 * 14 * 3 = 588.
    for (const ZEOBody* layer : layers) EXPECT_NEAR(GetVolume(*layer), 588, 1e-6);
  }
}

// Along the chain, inner corners of the border vanish, each at another position.
TEST_F(SweepPadPartition, GoesPastInnerCorners) {
  ZEOBody* border = MakeLegs({{2, 11, 0}, {2, 6, 0}, {7, 9, 0}, {1, 0, 0}, {3, 5, 0}, {1, 1, 0}, {2, 11, 0}});
  const std::unique_ptr<ZEOQDPolyTopOperator> fill(ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr, border));
  fill->Run();
  auto* oper = Create(fill->GetResult(), ZEOMathDirection(ZEOMathK));
  // The distance shrinks from 1.4 at the bottom to 1.1 at height 3.6, so the outline differs at
  // each height, and a corner that has vanished at the bottom may still be there further up.
  oper->SetTranslationValues({0, 3.6});
  oper->SetGlobalSketch({{1.4, 0}, {1.1, 3.6}});
  oper->SetRoundedMode(0);
  oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_TRUE(kit.IsZEOBodyReady(*result));
  EXPECT_NEAR(GetVolume(*result), 389.54, 0.01);
}

// The layer is wider than half of the smaller hole, and closes it. The other hole stays open.
TEST_F(SweepPadPartition, ClosesSmallHoles) {
  // The plate measures 30 by 20. One hole is 2 wide and 10 long, the other is 10 by 10.
  auto* fill = ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr,
                                            MakeLegs({{0, 0, 0}, {30, 0, 0}, {30, 20, 0}, {0, 20, 0}, {0, 0, 0}}));
  // This operator is not handed to Run of the fixture, so the test deletes it itself. The plain
  // pointer stays in use for calls that the base class may not offer.
  const std::unique_ptr<ZEOQDPolyTopOperator> owner(fill);
  fill->AddInnerWireBodies({MakeLegs({{5, 5, 0}, {7, 5, 0}, {7, 15, 0}, {5, 15, 0}, {5, 5, 0}}),
                            MakeLegs({{15, 5, 0}, {25, 5, 0}, {25, 15, 0}, {15, 15, 0}, {15, 5, 0}})});
  fill->Run();
  auto* oper = Create(fill->GetResult(), ZEOMathDirection(ZEOMathK));
  oper->SetTranslationValues({0, 2, 5});
  oper->SetGlobalSketch({{2, 0}, {2, 2}, {2, 5}});
  oper->SetRoundedMode(0);
  const ZEORef ofLayer(new ZEOKVXJournalList(nullptr));
  oper->AddLayerProfile(1, {1, 2}, 2, ofLayer.Get());
  oper->AddLayerProfile(2, {2, 3}, 3, nullptr);
  std::vector<ZEOBody*> layers;
  ZEOBody* result = Run(oper, [&] { layers = {oper->GetLayerProfileResult(1), oper->GetLayerProfileResult(2)}; });
  ASSERT_TRUE(result);
  // At distance 2 the plate grows to 34 by 24. The narrow hole closes, as 2 is more than half of
  // its width, and the wide one shrinks to 6 by 6, which is the 36 taken away.
  EXPECT_NEAR(GetVolume(*layers[0]), 2 * (34 * 24 - 36), 1e-6);
  EXPECT_NEAR(GetVolume(*layers[1]), 3 * (34 * 24 - 36), 1e-6);
  EXPECT_TRUE(kit.IsZEOBodyReady(*result));
  EXPECT_FALSE(IsJournalWrong(*result));
}

// The first dot is as high as the surface. Around the surface, the layer fills the slot.
TEST_F(SweepPadPartition, FillsASlotThatIsWiderInside) {
  // The slot opens at the lower side with a width of 4, from x = 12 to 16, and widens to 8 between
  // y = 2 and 4. The wall at distance 3 closes the mouth and covers the wider part as well.
  ZEOBody* border = MakeLegs({{0, 0, 0},
                              {12, 0, 0},
                              {12, 2, 0},
                              {10, 2, 0},
                              {10, 4, 0},
                              {18, 4, 0},
                              {18, 2, 0},
                              {16, 2, 0},
                              {16, 0, 0},
                              {30, 0, 0},
                              {30, 25, 0},
                              {0, 25, 0},
                              {0, 0, 0}});
  auto* fill = ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr, border);
  const std::unique_ptr<ZEOQDPolyTopOperator> owner(fill);
  fill->EnableKeepEdges();
  fill->Run();
  auto* oper = Create(fill->GetResult(), ZEOMathDirection(ZEOMathK));
  oper->SetTranslationValues({0, 5});
  oper->SetGlobalSketch({{3, 0}, {3, 5}});
  oper->SetRoundedMode(0);
  oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetVolume(*result), 36 * 31 * 5, 1e-6);
  // The volume alone would hardly show a stray face inside the filled slot. The area does, as it
  // allows just the six sides of a block of 36 by 31 by 5.
  EXPECT_NEAR(GetArea(result), 2 * 36 * 31 + 2 * (36 + 31) * 5, 1e-6);
}

// Layers that lead inwards only leave the part of the plate that is far enough from its whole border.
TEST_F(SweepPadPartition, LeadsInwardsWhereWallsAreNarrow) {
  // In the first case the plate shrinks to x from 3 to 13 and y from 3 to 11. The hole grows to x
  // from 6 to 14 over the same y, so a piece of 3 by 8 is left, with area 24 and perimeter 22.
  const struct {
    const char* name;
    Points border, hole;
    double width, area, perimeter;  // of what is left
  } cases[] = {{"hole near the border",
                {{0, 0, 0}, {16, 0, 0}, {16, 14, 0}, {0, 14, 0}, {0, 0, 0}},
                {{9, 6, 0}, {9, 8, 0}, {11, 8, 0}, {11, 6, 0}, {9, 6, 0}},
                3,
                24,
                22},
               {"waist",
                {{0, 0, 0}, {2, 0, 0}, {2, 5, 0}, {4, 5, 0}, {4, 0, 0}, {17, 0, 0}, {17, 6, 0}, {0, 6, 0}, {0, 0, 0}},
                {},
                0.75,
                (0.5 + 11.5) * 4.5,
                10 + 32},
               {"rooms that touch in a corner",
                {{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {5, 1, 0}, {5, 4, 0}, {2, 4, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}},
                {},
                0.5,
                2 + 4,
                6 + 8}};
  for (const auto& [name, border, hole, width, area, perimeter] : cases) {
    SCOPED_TRACE(name);
    auto* fill = ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr, MakeLegs(border));
    const std::unique_ptr<ZEOQDPolyTopOperator> owner(fill);
    if (!hole.empty()) fill->AddInnerWireBodies({MakeLegs(hole)});
    fill->EnableKeepEdges();
    fill->Run();
    auto* oper = Create(fill->GetResult(), ZEOMathDirection(ZEOMathK));
    oper->SetTranslationValues({0, 2, 5});
    oper->SetGlobalSketch({{-width, 0}, {-width, 2}, {-width, 5}});
    oper->SetRoundedMode(0);
    oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
    oper->AddLayerProfile(2, {2, 3}, 3, nullptr);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // Three plates are left at heights 0, 2 and 5, the middle one shared and counted once, and the
    // walls are 5 high in total.
    EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 3 * area + 5 * perimeter, 1e-6);
    EXPECT_EQ(GetBorder(*result).Size(), 0);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// Each sheet has one closed edge, which begins where the sheets touch. They may face in opposite directions.
TEST_F(SweepPadPartition, TakesSheetsThatTouchInACorner) {
  // Odd ways set the sketch at the vertex, even ones for the whole border. From 2 on, the second
  // sheet is turned over.
  for (const int way : {0, 1, 2, 3}) {
    SCOPED_TRACE(way);
    const bool isLocal = way % 2 == 1, isTurned = way > 1;
    support::Triangles mesh;
    for (const ZEOMathPoint& point :
         Points{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {20, 10, 0}, {20, 20, 0}, {10, 20, 0}}) {
      mesh.AddPoint(point);
    }
    mesh.AddQuad(0, 1, 2, 3, 0);
    mesh.AddQuad(2, isTurned ? 6 : 4, 5, isTurned ? 4 : 6, 1);
    ZEOBody* surface = support::MakeBody(factory, mesh, support::Kind::Skin);
    // Both closed edges begin and end at (10, 10, 0), so this one vertex is all there is to carry
    // a local sketch.
    ASSERT_EQ(surface->GetCells(0).Size(), 1);
    auto* oper = Create(surface, ZEOMathDirection(ZEOMathK));
    oper->SetTranslationValues({0, 5});
    const Dots dots = {{-2, 1}, {-2, 4}};
    if (isLocal) {
      oper->AddLocalSketchAtVertex(static_cast<ZEOVertex*>(surface->GetCells(0)[1]), dots);
    } else {
      oper->SetGlobalSketch(dots);
    }
    oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(3).Size(), 2);
    // Each sheet shrinks from 10 by 10 to 6 by 6 within a height of 1, keeps that size for 3 and
    // widens again. A blunt pyramid of height 1 holds (100 + 36 + 60) / 3, where 60 is the root of
    // 100 * 36, so one sheet gives 238.67.
    EXPECT_NEAR(GetVolume(*result), 2 * (3 * 36 + 2 * (100 + 36 + 60) / 3.0), 1e-6);
    EXPECT_FALSE(IsJournalWrong(*result));
    for (const ZEOCell* face : result->GetCells(2)) {
      const ZEOListPtrZEOGeometry origins = journal->GetFirsts(*face);
      EXPECT_TRUE(std::ranges::any_of(
          origins, [&](ZEOGeometry* origin) { return surface->IsHolding(static_cast<ZEOCell&>(*origin)); }));
    }
  }
}

// On each of two floors, the layers fill the door between two rooms.
TEST_F(SweepPadPartition, TakesSheetsAtTwoHeights) {
  ZEOBody* floors = polyFactory.CreateBody();
  for (const int floor : {0, 1}) {
    Points rooms = {{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {4, 1, 0}, {4, 0, 0}, {7, 0, 0}, {7, 3, 0},
                    {4, 3, 0}, {4, 2, 0}, {3, 2, 0}, {3, 3, 0}, {0, 3, 0}, {0, 0, 0}};
    // The second floor is 1 higher but also moved by 10 in x. The rooms are 7 long, so the layers
    // do not meet although their heights overlap.
    for (ZEOMathPoint& point : rooms) point = point + floor * ZEOMathVector(10, 0, 1);
    const std::unique_ptr<ZEOQDPolyTopOperator> fill(
        ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr, MakeLegs(rooms)));
    ZEOBody* sheet = nullptr;
    ASSERT_EQ(fill->RunAndGetResult(sheet, error.Out()), S_OK);
    floors->AddDomain(*sheet->GetDomain(1));
  }
  auto* oper = Create(floors, ZEOMathDirection(ZEOMathK));
  oper->SetTranslationValues({0, 2});
  oper->SetGlobalSketch({{-0.5, 0}, {-0.5, 2}});
  oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
  oper->SetRoundedMode(0);
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // The door is 1 wide, so a distance of 0.5 from both sides closes it exactly. Each floor keeps
  // two rooms of 2 by 2, an area of 8, at height 2.
  EXPECT_NEAR(GetVolume(*result), 2 * 2 * 8, 1e-6);
}

// The layer divides the first sheet into two rooms.
TEST_F(SweepPadPartition, GivesEachSheetItsOwnSketch) {
  const Points outlines[] = {{{0, 0, 0},
                              {5, 0, 0},
                              {5, 7, 0},
                              {3, 7, 0},
                              {3, 12, 0},
                              {0, 12, 0},
                              {0, 6, 0},
                              {3, 6, 0},
                              {3, 2, 0},
                              {0, 2, 0},
                              {0, 0, 0}},
                             {{20, 0, 0}, {24, 0, 0}, {24, 4, 0}, {20, 4, 0}, {20, 0, 0}}};
  ZEOBody* sheets = polyFactory.CreateBody();
  for (const Points& outline : outlines) {
    const std::unique_ptr<ZEOQDPolyTopOperator> fill(
        ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr, MakeLegs(outline)));
    ZEOBody* sheet = nullptr;
    ASSERT_EQ(fill->RunAndGetResult(sheet, error.Out()), S_OK);
    sheets->AddDomain(*sheet->GetDomain(1));
  }
  auto* oper = Create(sheets, ZEOMathDirection(ZEOMathK));
  oper->SetTranslationValues({0, 1});
  for (const int sheet : {1, 2}) {
    // Gives -0.5 for the first sheet and -1 for the second.
    const double x = -0.5 * sheet;
    for (ZEOCell* vertex : sheets->GetDomain(sheet)->GetCells(0)) {
      oper->AddLocalSketchAtVertex(static_cast<ZEOVertex*>(vertex), {{x, 0}, {x, 1}});
    }
  }
  oper->AddLayerProfile(1, {1, 2}, 2, nullptr);
  oper->SetRoundedMode(0);
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // The first sheet is cut at the neck between y = 6 and 7. Below, an angled room of 4 + 5 = 9 is
  // left, and above it one of 2 by 5, together 19. The square of 4 by 4 shrinks to 2 by 2.
  EXPECT_NEAR(GetVolume(*result), 19 + 4, 1e-6);
}

// A solid cube is refused when the operator is created. The cases after it get an operator, but it
// must not give a result.
TEST_F(SweepPadPartition, RefusesWhatIsNoLayer) {
  ZEOBody* surface = MakeSurface();
  EXPECT_FALSE(Create(support::MakeBody(factory, support::MakeCube(1)), ZEOMathDirection(ZEOMathK)));
  // In the last case the pieces from (2, 1) to (3, 4) and from (3, 1) to (2, 4) cross at (2.5,
  // 2.5).
  const struct {
    const char* name;
    ZEORawColldouble heights;
    Dots dots;
    ZEORawCollint chain;
  } cases[] = {{"no height", {0, 0}, {{2, 0}}, {1}},
               {"a dot that is missing", {0, 5}, {{2, 1}}, {1, 2}},
               {"a chain that crosses itself", {0, 5}, {{2, 1}, {3, 4}, {3, 1}, {2, 4}}, {1, 2, 3, 4}}};
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    auto* oper = Create(surface, ZEOMathDirection(ZEOMathK));
    oper->SetTranslationValues(tried.heights);
    oper->SetGlobalSketch(tried.dots);
    oper->AddLayerProfile(1, tried.chain, 2, nullptr);
    EXPECT_FALSE(Run(oper));
  }
}

}  // namespace
