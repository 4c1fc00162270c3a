/*
 * Checks the operator that builds a shell body from faces, either loose ones or ones chosen in a
 * body. With a body, a flag says whether the chosen faces are kept or removed. The tests compare
 * the shell with the items of the journal, which name sources only when a body is given.
 */
#include "public/ZEOQDPolyShellBodyTopOper.h"

#include "support/OperatorTest.h"

namespace {

class ShellBody : public support::OperatorTest {
 protected:
  ZEOListPtrZEOFace FacesOf(const ZEOBody& body, const std::vector<int>& ranks) {
    const ZEOListPtrZEOCell cells = body.GetCells(2);
    ZEOListPtrZEOFace faces;
    // Ranks count from 1, as in the list of cells.
    for (const int rank : ranks) faces.Append(ZEOKVXCast<ZEOFace>(cells[rank]));
    return faces;
  }
};

TEST_F(ShellBody, LooseFaces) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(1));
  const ZEOListPtrZEOFace faces = FacesOf(*cube, {1, 3});
  const ZEORawCollint orientations = {1, 1}, turned = {-1, -1};
  for (const ZEORawCollint* given : {static_cast<const ZEORawCollint*>(nullptr), &orientations, &turned}) {
    const ZEOBody* result = Run(ZEOCreatePolyShellBodyTopOper(factory.Get(), NewTopData(), faces, given));
    ASSERT_TRUE(result);
    ASSERT_EQ(result->GetNbDomains(), 1);
    short orientation = 0;
    result->GetDomain(1)->GetCell(1, &orientation);
    // Without a list of orientations, the faces are used with the orientation 1.
    EXPECT_EQ(orientation, given ? (*given)[1] : 1);
    // The two faces share an edge, so there are 2 faces and 2 * 4 - 2 = 6 border edges; the shared
    // edge has no item.
    EXPECT_EQ(GetItems().size(), 8) << "faces and border edges";
    for (const Item& item : GetItems()) {
      EXPECT_EQ(item.type, ZEOKVXJournal::Creation);
      EXPECT_EQ(item.firsts.Size(), 0);
    }
  }
}

TEST_F(ShellBody, FacesOfABody) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(1));
  const ZEOListPtrZEOFace face = FacesOf(*cube, {1});
  for (const unsigned char keep : {1, 0}) {
    const ZEOBody* result = Run(ZEOCreatePolyShellBodyTopOper(factory.Get(), NewTopData(), cube, face, keep));
    ASSERT_TRUE(result);
    // The cube has six faces of area 1: one is kept, or five remain.
    EXPECT_NEAR(support::GetTriangles(*result).GetArea(), keep ? 1 : 5, 1e-12);
    const std::vector<Item> items = GetItems();
    ASSERT_EQ(items.size(), 5);
    EXPECT_EQ(items[0].type, keep ? ZEOKVXJournal::Keeping : ZEOKVXJournal::Deletion);
    // The first item is for the face, the other four for its edges, which become the border in
    // both modes. The chosen face is a source even when it is deleted.
    for (int k = 1; k < 5; ++k) {
      EXPECT_EQ(items[k].type, ZEOKVXJournal::Creation);
      EXPECT_EQ(items[k].firsts.Size(), keep ? 1 : 2);
      EXPECT_TRUE(items[k].firsts.Locate(face[1]));
    }
  }
  // Removing all six faces isn't an error: the run gives no body and the code S_FALSE.
  EXPECT_FALSE(
      Run(ZEOCreatePolyShellBodyTopOper(factory.Get(), NewTopData(), cube, FacesOf(*cube, {1, 2, 3, 4, 5, 6}), 0)));
  EXPECT_EQ(code, S_FALSE) << "nothing is left";
  EXPECT_FALSE(ZEOCreatePolyShellBodyTopOper(factory.Get(), NewTopData(), nullptr, face, 1));
  EXPECT_FALSE(ZEOCreatePolyShellBodyTopOper(nullptr, NewTopData(), face, nullptr));
}

}  // namespace
