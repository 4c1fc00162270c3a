/*
 * Builds new bodies from the cells of existing ones, either by taking cells away, by keeping a
 * given list, or by collecting the cells of one dimension or the free boundary. The results refer
 * to the same cells as the input, which is why the tests can compare pointers. Run tells three
 * outcomes apart: S_OK with a body, S_FALSE with a null result if nothing is left, and E_FAIL for
 * cells it can't handle. The helpers put the body into the fixture's result, so each call replaces
 * the one before.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodyExtractCells.h"

#include "ToolKitTest.h"
#include "support/ExactBodies.h"

namespace {

using testing::ElementsAre;

class ExtractCells : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  // Checks on each call that the code agrees with the result: S_OK comes with a body, S_FALSE with
  // null. The caller only has to test the pointer.
  ZEOBody* Remove(const ZEOBody& body, const ZEOListPtrZEOCell& cells, int dimension) {
    ZEOQDPolyBodyExtractCells extract(polyFactory, body, cells, nullptr);
    extract.SetLowDimensionOfResultDomains(dimension);
    const HRESULT code = extract.Run(result);
    EXPECT_EQ(code, result ? S_OK : S_FALSE);
    return result;
  }
  ZEOBody* Keep(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations = nullptr) {
    ZEOQDPolyBodyExtractCells extract(polyFactory, cells, orientations, nullptr);
    const HRESULT code = extract.Run(result);
    EXPECT_EQ(code, result ? S_OK : S_FALSE);
    return result;
  }
  static std::vector<int> DimensionsOfDomains(const ZEOBody& body) {
    std::vector<int> dimensions;
    for (ZEODomain* domain : body.GetDomains()) dimensions.push_back(domain->GetDimension());
    return dimensions;
  }
  // Reads the first domain only, so it tells the whole story just for results with a single
  // domain. Cells are counted from 1.
  static ZEORawCollint OrientationsIn(const ZEOTopObject& holder) {
    ZEORawCollint orientations;
    const ZEODomain& domain = *holder.GetDomain(1);
    for (int i = 1; i <= domain.GetNbCells(); ++i) {
      short orientation = 0;
      domain.GetCell(i, &orientation);
      orientations.Append(orientation);
    }
    return orientations;
  }

  ZEOBody* result = nullptr;
};

TEST_F(ExtractCells, SolidWithoutAFace) {
  const ZEOBody& cube = *support::MakeBody(factory, support::MakeCube(2));
  const ZEOListPtrZEOCell faces = cube.GetCells(2);
  // Without one of its faces, the solid can't stay a volume. With 2 as the lowest dimension, the
  // other five faces survive as one shell.
  ASSERT_TRUE(Remove(cube, {faces[3]}, 2));
  EXPECT_THAT(DimensionsOfDomains(*result), ElementsAre(2));
  EXPECT_THAT(result->GetCells(2), ElementsAre(faces[1], faces[2], faces[4], faces[5], faces[6]));
  EXPECT_EQ(OrientationsIn(*result), ZEORawCollint({-1, -1, -1, -1, -1}));  // as in the shell of the solid
  // Result still holds the shell from above, so this also shows that Run sets it to null when
  // nothing remains.
  EXPECT_FALSE(Remove(cube, faces, 2));
}

TEST_F(ExtractCells, AllCellsOfOneDimension) {
  const ZEOBody& cube = *support::MakeBody(factory, support::MakeCube(2));
  // The index is the dimension. No wire can pass through a vertex where three edges meet, so each
  // of the 12 edges becomes a domain, while the 6 faces together form one shell.
  const std::size_t nbDomains[] = {8, 12, 1, 1};  // three edges meet at each vertex
  for (int dimension = 0; dimension <= 3; ++dimension) {
    // A plain 0 is also a null pointer constant and could match a pointer parameter. The cast
    // makes it a number.
    ZEOQDPolyBodyExtractCells extract(polyFactory, cube, static_cast<unsigned char>(0), nullptr);
    extract.SetLowDimensionOfResultDomains(dimension);
    ASSERT_EQ(extract.Run(result), S_OK);
    EXPECT_EQ(result->GetCells(dimension), cube.GetCells(dimension));
    EXPECT_EQ(DimensionsOfDomains(*result), std::vector<int>(nbDomains[dimension], dimension));
  }
}

TEST_F(ExtractCells, SkinWithoutAnEdge) {
  const ZEOBody& cube = *support::MakeBody(factory, support::MakeCube(1), support::Kind::Skin);
  const ZEOListPtrZEOCell edges = cube.GetCells(1);
  ASSERT_TRUE(Remove(cube, {edges[1]}, 1));
  // 12 edges less the removed one. With 1 as the lowest dimension, the edges remain although no
  // face is left.
  EXPECT_EQ(result->GetCells(1).Size(), 11);
  EXPECT_FALSE(result->IsHolding(*edges[1]));
  EXPECT_EQ(result->GetCells(2).Size(), 0);
  // Without a dimension, the faces at the edge are removed with it, but the cells that bound them stay.
  ASSERT_TRUE(Remove(cube, {edges[1]}, -1));
  // The edge lies between two of the six faces, so 6 - 2 = 4 remain.
  EXPECT_EQ(result->GetCells(2).Size(), 4);
  EXPECT_FALSE(result->IsHolding(*edges[1]));
}

TEST_F(ExtractCells, GivenCells) {
  const ZEOBody& cubes = *support::MakeBody(factory, support::MakeCube(2).Append(support::MakeCube(1).Move(5, 0, 0)));
  const ZEOListPtrZEOCell volumes = cubes.GetCells(3), faces = volumes[1]->GetCells(2);
  ASSERT_TRUE(Keep(volumes));
  EXPECT_THAT(DimensionsOfDomains(*result), ElementsAre(3, 3));

  // A face with its own edges and a foreign vertex.
  ZEOListPtrZEOCell cells = faces[1]->GetCells(1);
  cells.Append(faces[1]);
  cells.Append(volumes[2]->GetCells(0)[1]);
  ASSERT_TRUE(Keep(cells));
  // The edges already bound the face, so they get no domain of their own. The vertex belongs to
  // the other cube and becomes a domain of dimension 0.
  EXPECT_THAT(DimensionsOfDomains(*result), ElementsAre(2, 0));

  // The first valid orientation decides. A list of another length is ignored.
  const ZEORawCollint orientations{2, 0, -1, 1, 2, 2};
  ASSERT_TRUE(Keep(faces, &orientations));
  // 2 and 0 are passed over, and the -1 in third place holds for all six faces, even for the
  // fourth, which asks for 1.
  EXPECT_EQ(OrientationsIn(*result), ZEORawCollint({-1, -1, -1, -1, -1, -1}));
  const ZEORawCollint tooFew{-1};
  ASSERT_TRUE(Keep(faces, &tooFew));
  EXPECT_EQ(OrientationsIn(*result), ZEORawCollint({1, 1, 1, 1, 1, 1}));

  EXPECT_FALSE(Keep({}));
  const ZEOBody& exact = *support::MakeExactBody(factory, support::MakeCube(1));
  // Keep can't be used here, because it expects S_OK or S_FALSE. These faces give an error, unlike
  // the empty list, which only leaves nothing to build.
  EXPECT_EQ(ZEOQDPolyBodyExtractCells(polyFactory, exact.GetCells(2), nullptr, nullptr).Run(result), E_FAIL);
}

TEST_F(ExtractCells, ReversedWireIsAChain) {
  const ZEOBody& line = *support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
  const ZEOListPtrZEOCell edges = line.GetCells(1);
  const ZEORawCollint orientations{-1, -1, -1};
  // With all edges reversed, the wire runs from x = 3 back to x = 0. The edges must therefore be
  // put in the opposite order too, or their ends would not meet.
  ASSERT_TRUE(Keep(edges, &orientations));
  const ZEOWire& wire = *ZEOKVXCast<ZEOWire>(result->GetDomain(1));
  EXPECT_THAT(wire.GetCells(1), ElementsAre(edges[3], edges[2], edges[1]));
  // Vertices of a wire are counted from 0, its edges from 1. Vertex 0 is at x = 3, the end of the
  // last edge of the line.
  EXPECT_EQ(wire.GetVertex(0), static_cast<ZEOEdge*>(edges[3])->GetEndVertex());
  EXPECT_EQ(wire.GetVertex(3), static_cast<ZEOEdge*>(edges[1])->GetStartVertex());
}

TEST_F(ExtractCells, FreeBoundary) {
  const ZEOBody& square = *support::MakeBody(factory, support::MakeSquare(4, 4, 1), support::Kind::Skin);
  ASSERT_EQ(ZEOQDPolyBodyExtractCells(polyFactory, square, 1, nullptr).Run(result), S_OK);
  ASSERT_EQ(result->GetNbDomains(), 1);
  EXPECT_TRUE(ZEOKVXCast<ZEOWire>(result->GetDomain(1))->IsClosed());
  EXPECT_EQ(result->GetCells(1).Size(), 12);

  const ZEOBody& closed = *support::MakeBody(factory, support::MakeCube(1), support::Kind::Skin);
  // Each edge of a closed skin lies between two faces, so there is no free boundary. Result must
  // lose the wire of the first run.
  EXPECT_EQ(ZEOQDPolyBodyExtractCells(polyFactory, closed, 1, nullptr).Run(result), S_FALSE);
  EXPECT_FALSE(result);
}

}  // namespace
