/*
 * Checks the order in which half-planes and faces follow one another around an axis, first with
 * bare points around a bar and then with faces of a real body. The fixture's constructor builds
 * the body and finds the edge that the pages share. Its Sort method then fills the parallel lists
 * that the operator takes and leaves the results in the fixture's members, where each test reads
 * them. The direction of the edge isn't fixed, so expectations on the order must consult
 * isUpwards, which Sort sets.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolySortFacesAroundEdge.h"

#include <gmock/gmock.h>

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

namespace {

using testing::ElementsAre;

TEST(SortAroundBar, CounterClockwiseSeenFromTheEnd) {
  const ZEOMathPoint start(1, 1, 1), end(1, 1, 3);
  const auto at = [](double degrees, double radius, double height) {
    const double angle = degrees * ZEOPI / 180;
    return ZEOMathPoint(1 + radius * std::cos(angle), 1 + radius * std::sin(angle), height);
  };
  ZEORawCollint order;
  // Only the angle counts, not the radius or the height. From the first point at 100 degrees, the
  // turn meets 101, 300 and 99, which are the positions 4, 2 and 3, counted from 1.
  EXPECT_EQ(ZEOPolySortAroundBar(start, end, {at(100, 2, 0), at(300, 1, 9), at(99, 1, 1), at(101, 3, 2)}, order), S_OK);
  EXPECT_THAT(order, ElementsAre(1, 4, 2, 3));
  // Swapping the ends reverses the turn, but the first point still leads: 100, 99, 300, 101
  // degrees.
  EXPECT_EQ(ZEOPolySortAroundBar(end, start, {at(100, 2, 0), at(300, 1, 9), at(99, 1, 1), at(101, 3, 2)}, order), S_OK);
  EXPECT_THAT(order, ElementsAre(1, 3, 2, 4));
  // Opposite half-planes differ, equal ones don't.
  EXPECT_EQ(ZEOPolySortAroundBar(start, end, {{2, 1, 0}, {1, 0, 0}, {0, 1, 5}, {1, 2, 0}}, order), S_OK);
  EXPECT_THAT(order, ElementsAre(1, 4, 3, 2));
  // Points 1 and 3 both lie at 0 degrees. The tie is reported by S_FALSE, and the two still stand
  // side by side in the order.
  EXPECT_EQ(ZEOPolySortAroundBar(start, end, {{2, 1, 0}, {1, 0, 0}, {3, 1, 5}}, order), S_FALSE);
  EXPECT_THAT(order, ElementsAre(1, 3, 2));
}

// Three squares at an edge, like the pages of a book: at 0, 90 and 180 degrees.
class PagesOfABook : public testing::Test {
 protected:
  PagesOfABook() {
    support::Triangles book;
    const int bottom = book.AddPoint({0, 0, 0}), top = book.AddPoint({0, 0, 1});
    int group = 0;
    for (const ZEOMathPoint& far : {ZEOMathPoint(1, 0, 0), ZEOMathPoint(0, 1, 0), ZEOMathPoint(-1, 0, 0)}) {
      const int low = book.AddPoint(far);
      book.AddQuad(bottom, low, book.AddPoint(far + ZEOMathVector(0, 0, 1)), top, group++);
    }
    ZEOListPtrZEOCell cells;
    support::MakeBody(factory, book, support::Kind::Skin)->GetCells(cells, 2);
    for (ZEOCell* cell : cells) faces.Append(ZEOKVXCast<ZEOFace>(cell));
    // The shared edge is the one of the first page that also bounds the second. Lists of faces
    // count from 1, so faces[1] is the page at 0 degrees.
    for (ZEOCell* candidate : faces[1]->GetCells(1)) {
      short side = 0;
      if (candidate->IsBounding(*faces[2], side)) edge = ZEOKVXCast<ZEOEdge>(candidate);
    }
  }
  // Sorts faces that all have the same orientation. The expected order depends on whether the edge runs upwards.
  void Sort(const ZEOListPtrZEOFace& listed, const ZEOListPtrZEODomain& shells) {
    // Entry k of each list describes the k-th listed face, so a face that is listed twice needs
    // its side twice.
    ZEORawCollint sides, orientations;
    for (const ZEOFace* face : listed) {
      short side = 0;
      edge->IsBounding(*face, side);
      sides.Append(side);
      orientations.Append(1);
    }
    ASSERT_EQ(ZEOPolySortFacesAroundEdge(*edge, listed, sides, shells, orientations, order, firstSides), S_OK);
    ZEOMathPoint start;
    edge->GetStartVertex()->GetPoint(start);
    isUpwards = start.GetZ() == 0;
  }

  support::Factory factory;
  ZEOListPtrZEOFace faces;
  ZEOEdge* edge = nullptr;
  ZEORawCollint order, firstSides;
  bool isUpwards = false;
};

TEST_F(PagesOfABook, InOrder) {
  ZEODomain* shell = factory->CreateShell();
  Sort({faces[3], faces[1], faces[2]}, {shell, shell, shell});
  // The listed pages stand at 180, 0 and 90 degrees. Counterclockwise from 180 come 0 and then 90,
  // hence 1, 2, 3; a downward edge swaps the last two.
  EXPECT_EQ(order, isUpwards ? ZEORawCollint({1, 2, 3}) : ZEORawCollint({1, 3, 2}));
  // Seen from above, the normals of all pages point clockwise around the edge.
  EXPECT_EQ(firstSides, isUpwards ? ZEORawCollint({1, 1, 1}) : ZEORawCollint({0, 0, 0}));
}

TEST_F(PagesOfABook, ShellsThatShareAFace) {
  // The middle page belongs to both shells: each keeps its own two pages together.
  ZEODomain *left = factory->CreateShell(), *right = factory->CreateShell();
  // Both listings of the middle page have the same angle, so only the shells can tell which comes
  // first. Trying them both ways round shows that the input order doesn't decide.
  for (const bool leftFirst : {true, false}) {
    const ZEOListPtrZEODomain shells = {right, leftFirst ? left : right, leftFirst ? right : left, left};
    Sort({faces[1], faces[2], faces[2], faces[3]}, shells);
    std::vector<ZEODomain*> inOrder;
    for (const int position : order) inOrder.push_back(shells[position]);
    while (inOrder.front() != inOrder[1]) std::rotate(inOrder.begin(), inOrder.begin() + 1, inOrder.end());
    EXPECT_EQ(inOrder[2], inOrder[3]);
  }
}

}  // namespace
