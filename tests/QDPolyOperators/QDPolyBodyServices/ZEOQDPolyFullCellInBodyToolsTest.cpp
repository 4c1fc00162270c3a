/*
 * Checks how domains inside the cells of a body, such as a wire in a volume or a vertex in a face,
 * are found, removed and told apart from the boundary. They can be removed in a copy, which leaves
 * the body as it was, or in place. Those whose cells are also used inside a cell of a registered
 * source body stay. The last two tests sort faces by their place and look for the lump around a
 * domain of another body.
 */
#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"
#include "support/InnerCells.h"
#include "support/Row.h"

namespace {

// The domains and their cells are returned as parallel lists, so their sizes must agree.
int CountInnerDomains(ZEOBody& body) {
  ZEOListPtrZEODomain domains;
  ZEOListPtrZEOCell cells;
  ZEOQDPolyFullCellInBodyTools(body, nullptr).RetrieveFullCellsInBody(domains, cells);
  EXPECT_EQ(domains.Size(), cells.Size());
  return domains.Size();
}

TEST(ZEOQDPolyFullCellInBodyTools, InnerDomainsGo) {
  support::Factory factory;
  const support::FilledFace face(factory);
  const struct {
    const char* name;
    ZEOBody* body;
    int count;
  } cases[] = {{"solid", support::MakeBody(factory, support::MakeCube(1)), 0},
               {"wire", support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}}), 0},
               {"solid with wire, wall and vertex", support::MakeFilledCube(factory), 3},
               {"face with edge and vertex", face.body, 2}};
  for (const auto& [name, body, count] : cases) {
    SCOPED_TRACE(name);
    ASSERT_EQ(CountInnerDomains(*body), count);
    ZEOQDPolyFullCellInBodyTools tools(*body, nullptr);

    // They are removed in a copy. The map leads from its new cells to the original ones.
    ZEOBody* cleaned = nullptr;
    ZEOListPtrZEODomain removed;
    ZEOMapOfPtrToPtr originals;
    // Cleaning reports false for a body without inner domains, and the row ends there.
    ASSERT_EQ(tools.CleanFullCellsInBody(cleaned, removed, originals), count > 0);
    if (count == 0) continue;
    EXPECT_EQ(removed.Size(), count);
    EXPECT_EQ(CountInnerDomains(*cleaned), 0);
    EXPECT_EQ(CountInnerDomains(*body), count);
    // The inner domains of each body sit in one volume or one face, so a single cell had to be
    // replaced. The key is the new cell, the data the original.
    ASSERT_EQ(originals.Size(), 1);
    EXPECT_TRUE(cleaned->IsHolding(*static_cast<ZEOCell*>(ZEOMapOfPtrToPtr::Iterator(originals).GetKey())));
    EXPECT_TRUE(body->IsHolding(*static_cast<ZEOCell*>(ZEOMapOfPtrToPtr::Iterator(originals).GetData())));

    // They are removed in place, first only the vertex.
    EXPECT_EQ(tools.CleanUselessFullCells(0), S_OK);
    EXPECT_EQ(CountInnerDomains(*body), count - 1);
    EXPECT_EQ(tools.CleanUselessFullCells(2), S_OK);
    EXPECT_EQ(tools.CleanUselessFullCells(2), S_FALSE);
  }
}

TEST(ZEOQDPolyFullCellInBodyTools, LinkedDomainsStay) {
  support::Factory factory;
  const support::FilledFace face(factory);
  ZEOQDPolyFullCellInBodyTools tools(*face.body, nullptr);
  ZEOBody* source = support::MakeBody(factory, support::MakeSquare(4), support::Kind::Skin);
  tools.AddSourceBodyOfBodyToCheck(source);
  ZEOCell& other = *source->GetCells(2)[1];
  // Puts the cell inside a face of the source body too, which links it. The domain has to fit the
  // cell: a loop for an edge, a vertex in a face for a vertex.
  const auto addInside = [&](ZEODomain& domain, ZEOCell& cell) {
    domain.AddCell(cell, 1);
    other.AddDomain(domain, ZEOLocationInside);
  };
  addInside(*factory->CreateLoop(), *face.slit);
  // A vertex that a body only has beside its faces doesn't count as part of them.
  ZEOVertexInVolume* beside = factory->CreateVertexInVolume();
  beside->AddCell(*face.lone, 1);
  source->AddDomain(*beside);
  ZEOBody* cleaned = nullptr;
  ZEOListPtrZEODomain removed;
  ZEOMapOfPtrToPtr originals;
  ASSERT_TRUE(tools.CleanFullCellsInBody(cleaned, removed, originals));
  // The slit is linked and stays; the vertex is in the source as well, but beside its faces, so it
  // is removed.
  EXPECT_EQ(removed.Size(), 1);
  EXPECT_EQ(CountInnerDomains(*cleaned), 1);
  EXPECT_TRUE(cleaned->IsHolding(*face.slit));

  // If all of them are linked, the body is returned unchanged.
  addInside(*factory->CreateVertexInFace(), *face.lone);
  // The result is true although nothing is removed, so it doesn't tell whether the body was
  // copied. Comparing the bodies does.
  EXPECT_TRUE(tools.CleanFullCellsInBody(cleaned, removed, originals));
  EXPECT_EQ(removed.Size(), 0);
  EXPECT_EQ(cleaned, face.body);
}

TEST(ZEOQDPolyFullCellInBodyTools, FacesByTheirPlace) {
  support::Factory factory;
  const struct {
    const char* name;
    ZEOBody* body;
    int boundary, inner, surface;
  } cases[] = {{"row of volumes", support::Row(factory).body, 14, 2, 0},
               {"wall in a volume", support::MakeFilledCube(factory), 6, 1, 0},
               {"shell", support::MakeBody(factory, support::MakeSquare(2, 2, 1), support::Kind::Skin), 0, 0, 4}};
  // Three box-shaped volumes in a row have 18 sides; the two shared walls take up 4 of them and
  // count as inner faces, which leaves 14 on the boundary. Faces that bound no volume are counted
  // as surface.
  for (const auto& [name, body, boundary, inner, surface] : cases) {
    ZEOQDPolyFullCellInBodyTools::Faces faces[3];
    const int count = ZEOQDPolyFullCellInBodyTools(*body, nullptr).GetAllFaces(faces[0], faces[1], faces[2]);
    EXPECT_EQ(count, boundary + inner + surface) << name;
    EXPECT_EQ(faces[0].cells.Size(), boundary) << name;
    EXPECT_EQ(faces[1].cells.Size(), inner) << name;
  }
}

TEST(ZEOQDPolyFullCellInBodyTools, LumpsAroundForeignDomains) {
  support::Factory factory;
  // Two lumps, the first one with a void.
  ZEOBody* body = support::MakeBody(
      factory, support::MakeCube(10).Append(support::MakeCube(4)).Append(support::MakeCube(10).Move(20, 0, 0)));
  const auto moved = [&](double x) {
    return support::MakeBody(factory, support::MakeCube(1).Move(x, 0, 0))->GetDomain(1);
  };
  ZEODomain* wire = support::MakeWire(factory, {{3, 3, 3}, {4, 3, 3}})->GetDomain(1);
  ZEODomain *first = body->GetDomain(1), *second = body->GetDomain(2);
  ZEOListPtrZEODomain lumps;
  const ZEOQDPolyFullCellInBodyTools tools(*body, nullptr);
  // The first lump is solid between 2 and 5 from its centre. The cube around 3.5 and the wire from
  // 3 to 4 both lie there, so the same lump is listed twice, once for each domain given.
  EXPECT_EQ(tools.RetrieveLumpsContainingForeignDomains({moved(3.5), wire, moved(20)}, lumps), S_OK);
  EXPECT_THAT(lumps, testing::ElementsAre(first, first, second));
  EXPECT_EQ(tools.RetrieveLumpsContainingForeignDomains({moved(0), moved(20), moved(50)}, lumps), S_FALSE);
  // The list keeps its length and has null where no lump was found: the cube at 0 is in the void,
  // and the one at 50 is beyond both lumps.
  EXPECT_THAT(lumps, testing::ElementsAre(nullptr, second, nullptr));
  ZEODomain* onSkin = support::MakeWire(factory, {{5, 1, 1}, {5, 2, 1}})->GetDomain(1);
  EXPECT_EQ(tools.RetrieveLumpsContainingForeignDomains({moved(3.5), onSkin, moved(20)}, lumps), S_FALSE);
  // The wire at x = 5 runs on the skin of the first lump, which doesn't count as inside. The
  // domains after it are still answered.
  EXPECT_THAT(lumps, testing::ElementsAre(first, nullptr, second));
  EXPECT_EQ(tools.RetrieveLumpsContainingForeignDomains({nullptr}, lumps), E_FAIL);
}

}  // namespace
