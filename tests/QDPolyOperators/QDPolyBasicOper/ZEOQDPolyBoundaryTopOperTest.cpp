/*
 * Finds the border of shells and the free ends of wires, and checks how far it is followed from a
 * given edge. The fixture runs the operator on a body, optionally narrowed to a domain or started
 * at a cell, and the tests look at the wires, the journal and the return code. Most meshes are
 * small fans or tiles whose border lengths can be added up by hand. Input without a border and
 * input that doesn't fit are told apart by the code, and neither leaves objects behind.
 */
#include "public/ZEOQDPolyBoundaryTopOper.h"

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "support/OperatorTest.h"

// The test of the recorded mode calls this by its C name to read a written operator back.
extern "C" ZEOKVXOperator* ZEOLoadPolyBoundary(ZEOKVXStream& stream, short level, short version);

namespace {

// Makes a flat fan of triangles around the origin, each a face with one border edge.
support::Triangles MakeFan(const std::vector<ZEOMathPoint>& rim) {
  support::Triangles fan;
  fan.AddPoint({0, 0, 0});
  for (const ZEOMathPoint& point : rim) fan.AddPoint(point);
  const int size = static_cast<int>(rim.size());
  // The modulus closes the fan: with three points on the rim, the last triangle is (0, 3, 1).
  for (int k = 0; k < size; ++k) fan.AddTriangle(0, 1 + k, 1 + (k + 1) % size, k);
  return fan;
}

class Boundary : public support::OperatorTest {
 protected:
  ZEOBody* Run(ZEOBody* body, ZEODomain* domain = nullptr, ZEOCell* cell = nullptr, int mode = ZEOPropagateNone) {
    return OperatorTest::Run(ZEOCreatePolyBoundaryTopOper(factory.Get(), NewTopData(), body, domain, cell, mode));
  }
  // Gives one length for each wire. The casts hold for the border of a skin but not for that of a
  // wire, whose domains are vertices.
  static std::vector<double> LengthsOf(const ZEOBody& body) {
    std::vector<double> lengths;
    for (ZEODomain* held : body.GetDomains()) {
      lengths.push_back(0);
      const auto& wire = static_cast<const ZEOWire&>(*held);
      for (ZEOEdge* side : wire.GetOrientedCells<ZEOEdge>()) lengths.back() += side->GetLength();
    }
    return lengths;
  }
};

// A square with border edges from the corners to the middles of its sides, and a triangle.
TEST_F(Boundary, AsFarAsAsked) {
  support::Triangles mesh =
      MakeFan({{1, 1, 0}, {0, 1, 0}, {-1, 1, 0}, {-1, 0, 0}, {-1, -1, 0}, {0, -1, 0}, {1, -1, 0}, {1, 0, 0}});
  mesh.Append(MakeFan({{3, 0, 0}, {0, 4, 0}, {-1, -1, 0}}).Move(9, 0, 0));
  ZEOBody* body = support::MakeBody(factory, mesh, support::Kind::Skin);
  const ZEOBody* all = Run(body);
  ASSERT_TRUE(all);
  EXPECT_EQ(all->GetNbDomains(), 2);
  EXPECT_EQ(GetItems().size(), 11) << "border edges, all kept";
  const ZEODomain* triangle = body->GetDomain(2);
  const ZEOBody* alone = Run(body, body->GetDomain(2));
  ASSERT_TRUE(alone);
  // The fan of the triangle has three faces with one border edge each, so the wire has as many
  // cells as the shell.
  EXPECT_EQ(alone->GetDomain(1)->GetNbCells(), triangle->GetNbCells());

  int nbOnSquare = 0;
  for (ZEOCell* edge : all->GetCells(1)) {
    const ZEOBody* chain = Run(body, nullptr, edge, ZEOPropagatePoint);
    ASSERT_TRUE(chain);
    ASSERT_EQ(chain->GetNbDomains(), 1);
    EXPECT_TRUE(chain->IsHolding(*edge));
    EXPECT_TRUE(static_cast<ZEOWire*>(chain->GetDomain(1))->IsClosed());
    // The square has 8 border edges and the triangle 3, so the number tells which one the chain
    // belongs to.
    const bool isOnSquare = chain->GetDomain(1)->GetNbCells() == 8;
    nbOnSquare += isOnSquare;

    const ZEOBody* side = Run(body, nullptr, edge, ZEOPropagateTangent);
    ASSERT_TRUE(side);
    // Two edges in line make a side of the square, and the chain goes on through the middle. A
    // side of the triangle is a single edge.
    EXPECT_EQ(side->GetDomain(1)->GetNbCells(), isOnSquare ? 2 : 1);
    EXPECT_TRUE(side->IsHolding(*edge));
    const std::vector<Item> items = GetItems();
    // The journal has an item for each edge and then one for each of the two corners where the
    // chain ends: 2 + 2 or 1 + 2.
    ASSERT_EQ(items.size(), isOnSquare ? 4 : 3);
    for (std::size_t k = items.size() - 2; k < items.size(); ++k) {
      EXPECT_EQ(items[k].type, ZEOKVXJournal::Creation);
      EXPECT_EQ(items[k].firsts.Size(), 2) << "the edges on both sides of the corner";
    }
  }
  EXPECT_EQ(nbOnSquare, 8);

  // Without propagation, a cell only gives the dimension.
  EXPECT_EQ(Run(body, nullptr, all->GetCells(1)[1])->GetNbDomains(), 2);
  // Propagation without an edge to start from gives an empty body, not a failure.
  EXPECT_EQ(Run(body, nullptr, nullptr, ZEOPropagatePoint)->GetNbDomains(), 0);
}

TEST_F(Boundary, SmoothBorderIsTakenWhole) {
  ZEOBody* body = support::MakeBody(factory, support::MakeSquare(3, 3, 1), support::Kind::Skin);
  for (ZEOCell* edge : Run(body)->GetCells(1)) {  // its corners lie inside edges
    // With no vertex at a corner, nothing ends the chain there. From any edge it runs around the
    // whole border of 4 * 3 = 12.
    const ZEOBody* border = Run(body, nullptr, edge, ZEOPropagateTangent);
    ASSERT_TRUE(border);
    EXPECT_THAT(LengthsOf(*border), testing::ElementsAre(12));
    EXPECT_TRUE(static_cast<ZEOWire*>(border->GetDomain(1))->IsClosed());
  }
}

TEST_F(Boundary, KeepsTheShellOnTheLeft) {
  support::Triangles ring = support::MakeCylinder(1, 1, 12);
  // The loop runs backwards, so erasing an entry doesn't move those still to be visited. Triangles
  // with corners at two heights belong to the side and stay. Corners and groups are erased
  // together, as they go by the same number.
  for (int k = static_cast<int>(ring.corners.size()) - 1; k >= 0; --k) {  // without bottom and top
    const auto [a, b, c] = ring.corners[k];
    if (ring.points[a].GetZ() != ring.points[b].GetZ() || ring.points[a].GetZ() != ring.points[c].GetZ()) continue;
    ring.corners.erase(ring.corners.begin() + k);
    ring.groups.erase(ring.groups.begin() + k);
  }
  for (const bool isTurned : {false, true}) {
    ZEOBody* body = support::MakeBody(factory, isTurned ? ring.Invert() : ring, support::Kind::Skin);
    const ZEOBody* border = Run(body);
    ASSERT_TRUE(border);
    ASSERT_EQ(border->GetNbDomains(), 2);
    for (int k = 1; k <= 2; ++k) {
      const auto& wire = static_cast<const ZEOWire&>(*border->GetDomain(k));
      short sense = 0;
      // The curve of an edge may run against the wire. Below, sense turns its tangent into the
      // direction in which the wire goes.
      ZEOEdge* edge = wire.GetEdge(1, &sense);
      ZEOMathVector tangent;
      ZEOCrvParam start, end;
      ZEOMathPoint from;
      edge->GetParams(start, end);
      edge->EvalTangent(start, tangent);
      edge->GetStartVertex()->GetPoint(from);
      // The triangles of the ring face outwards, its oriented normals inwards.
      const ZEOMathVector outwards(from.GetX(), from.GetY(), 0);
      const ZEOMathVector left = (isTurned ? 1.0 : -1.0) * (outwards ^ (double(sense) * tangent));
      // From the lower border, at z = 0, the ring lies above, so left must point up. From the
      // upper one it must point down.
      EXPECT_EQ(left.GetZ() > 0, from.GetZ() == 0) << "towards the middle of the ring";
    }
  }
}

// Four border edges meet where the two triangles touch, so no chain continues through that vertex.
TEST_F(Boundary, OfShellsThatTouch) {
  support::Triangles mesh = MakeFan({{3, 0, 0}, {0, 4, 0}, {-6, 0, 0}, {0, -8, 0}});
  // Triangles 0 and 2 of the fan meet just at the origin. Their sides of 3, 4, 5 and 6, 8, 10 give
  // the lengths 12 and 24.
  mesh.corners = {mesh.corners[0], mesh.corners[2]};
  mesh.groups = {0, 1};
  const ZEOBody* border = Run(support::MakeBody(factory, mesh, support::Kind::Skin));
  ASSERT_TRUE(border);
  EXPECT_THAT(LengthsOf(*border), testing::UnorderedElementsAre(12, 24));
}

// Each border is closed, even where several of them touch.
TEST_F(Boundary, OfTilesThatTouchInCorners) {
  // Tiles count in rows of four. Holes 5 and 10 meet in a corner but stay two borders of 4. Tile 7
  // lies on the outline, where one unit goes and three come: 16 - 1 + 3 = 18. The ring consists of
  // tiles 1, 4, 6 and 9 around the gap at 5; each tile gets its own border and the gap none.
  const struct {
    const char* name;
    std::vector<int> missing;  // of 4 x 4 tiles
    std::vector<double> lengths;
  } cases[] = {{"holes", {5, 10}, {16, 4, 4}},
               {"a hole between another one and the outline", {5, 7, 10}, {18, 4, 4}},
               {"a ring of tiles", {0, 2, 3, 5, 7, 8, 10, 11, 12, 13, 14, 15}, {4, 4, 4, 4}}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    support::Triangles tiles = support::MakeSquare(4, 4, 1), left;
    left.points = tiles.points;
    for (int t = 0; t < std::ssize(tiles.corners); ++t) {
      const auto& [a, b, c] = tiles.corners[t];
      // Two triangles in succession make a tile, so t / 2 is its number.
      if (std::ranges::find(test.missing, t / 2) == test.missing.end()) left.AddTriangle(a, b, c, tiles.groups[t]);
    }
    const ZEOBody* border = Run(support::MakeBody(factory, left, support::Kind::Skin));
    ASSERT_TRUE(border);
    EXPECT_THAT(LengthsOf(*border), testing::UnorderedElementsAreArray(test.lengths));
    for (const ZEODomain* wire : border->GetDomains()) EXPECT_TRUE(static_cast<const ZEOWire*>(wire)->IsClosed());
  }
}

TEST_F(Boundary, WiresEndInTheirFreeVertices) {
  ZEOBody* wire = support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  const ZEOBody* ends = Run(wire);
  ASSERT_TRUE(ends);
  // Each free end is a domain of its own, with one item in the journal.
  EXPECT_EQ(ends->GetNbDomains(), 2);
  EXPECT_EQ(GetItems().size(), 2);

  // An unknown mode is recorded as none, so the record can still be loaded.
  const std::unique_ptr<ZEOQDPolyTopOperator> odd(
      ZEOCreatePolyBoundaryTopOper(factory.Get(), NewTopData(), wire, nullptr, nullptr, 7));
  ZEOKVXStream stream;
  odd->WriteInput(stream);
  stream.Rewind();
  EXPECT_TRUE(std::unique_ptr<ZEOKVXOperator>(ZEOLoadPolyBoundary(stream, 1, 1)));

  // A closed wire has no free vertex. That isn't an error, hence S_FALSE.
  EXPECT_FALSE(Run(support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}})));
  EXPECT_EQ(code, S_FALSE);
}

TEST_F(Boundary, WithoutBorder) {
  ZEOBody* solid = support::MakeBody(factory, support::MakeCube(1));
  ZEOBody* skin = support::MakeBody(factory, support::MakeCube(1), support::Kind::Skin);
  ZEOBody* square = support::MakeBody(factory, support::MakeSquare(1), support::Kind::Skin);
  // S_FALSE means that the input is valid but has no border. E_FAIL means that the body, domain or
  // cell can't be used: a solid, an edge inside a closed shell, a face as cell, or a part of
  // another body.
  const struct {
    const char* name;
    ZEOBody* body;
    ZEODomain* domain;
    ZEOCell* cell;
    HRESULT code;
  } cases[] = {
      {"closed shell", skin, nullptr, nullptr, S_FALSE},
      {"edge of a closed shell", skin, nullptr, skin->GetCells(1)[1], E_FAIL},
      {"solid", solid, nullptr, nullptr, E_FAIL},
      {"face as cell", square, nullptr, square->GetCells(2)[1], E_FAIL},
      {"domain of another body", square, skin->GetDomain(1), nullptr, E_FAIL},
      {"edge of another body", square, nullptr, skin->GetCells(1)[1], E_FAIL},
  };
  // The last name is expected and not code, which would hide the fixture's code that it is
  // compared with.
  for (const auto& [name, body, domain, cell, expected] : cases) {
    // The count is taken anew for each case, after the bodies are built, so it shows just what the
    // run leaves behind.
    const int nbObjects = factory->GetNbObjects();
    EXPECT_FALSE(Run(body, domain, cell)) << name;
    EXPECT_EQ(code, expected) << name;
    EXPECT_EQ(factory->GetNbObjects(), nbObjects) << name;
  }
  EXPECT_FALSE(ZEOCreatePolyBoundaryTopOper(factory.Get(), NewTopData(), nullptr, nullptr, nullptr, 0));
}

}  // namespace
