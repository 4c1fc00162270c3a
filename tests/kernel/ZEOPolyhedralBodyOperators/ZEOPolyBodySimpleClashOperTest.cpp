/*
 * Checks at which points the edges of a wire meet the face of a shell. Both bodies are wrapped in
 * bounding trees and put into one tree set, under id 1 for the wire and 2 for the shell. The
 * operator reads the set and hands out an iterator, which is walked to its end. The points are
 * copied into plain lists, so that a case can state them as numbers.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySimpleClashOper.h"

#include <gtest/gtest.h>

#include <memory>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"
#include "support/Bodies.h"

using support::Triangles;

namespace {

void AddTree(ZEOBVHTreeSet& set, int id, const ZEORef<ZEOPolyBody>& body) {
  ZEORef<ZEOBVHTree> tree;
  ZEOPolyBodyBVHTreeBuilder(1, 2, 100, 0.0).Run(body.Get(), nullptr, 0, tree.Out(), 0);
  set.AddTree(id, tree.Get());
}

// Returns the points of each pair of an edge and a face, edge by edge.
std::vector<std::vector<ZEOMathPoint>> Clash(const ZEORef<ZEOPolyBody>& wire, const ZEORef<ZEOPolyBody>& shell) {
  ZEOBVHTreeSet set(1, 2);
  AddTree(set, 1, wire);
  AddTree(set, 2, shell);
  ZEOPolyBodySimpleClashOper oper{ZEOTolerance()};
  oper.SetOperands(&set);
  ZEOPolyBodySimpleClashIterator* meetings = nullptr;
  EXPECT_EQ(oper.Run(1, 1, meetings), S_OK);
  // Run leaves the iterator to its caller, so it is owned from here on and deleted when the
  // function returns.
  const std::unique_ptr<ZEOPolyBodySimpleClashIterator> owned(meetings);
  std::vector<std::vector<ZEOMathPoint>> pairs;
  for (ZEOPolyBodySimpleClashIterator& it = *meetings; !it.End(); ++it)
    for (int i = 1; i <= it.GetNbPairs(); ++i) {
      ZEORef<ZEOCellId> edge, face;
      ZEOListValZEOMathPoint points;
      EXPECT_EQ(it.GetPair(i, edge.Out(), face.Out(), points), S_OK);
      EXPECT_TRUE(edge && face);
      pairs.emplace_back(points.begin(), points.end());
    }
  return pairs;
}

}  // namespace

// Pairs count per face, not per triangle, so a hit on a bar between triangles gives a single
// point. An edge that runs within the face gives both ends of the common stretch: from x = -1 to
// 2, only 0 to 2 lies on the square. The wires that start at heights 0.0005 and 0.002 lie on
// either side of the default tolerance.
TEST(ZEOPolyBodySimpleClashOper, TellsWhereEdgesMeetFaces) {
  const struct {
    const char* name;
    std::vector<ZEOMathPoint> wire;
    std::vector<std::vector<ZEOMathPoint>> pairs;
  } cases[] = {
      {"through", {{1, 2, -1}, {1, 2, 1}}, {{{1, 2, 0}}}},
      {"through a bar of the mesh", {{1, 1, -1}, {1, 1, 1}}, {{{1, 1, 0}}}},
      {"ends there", {{1, 2, 0}, {1, 2, 1}}, {{{1, 2, 0}}}},
      {"ends just above", {{1, 2, 0.0005}, {1, 2, 1}}, {{{1, 2, 0.0005}}}},
      {"ends above", {{1, 2, 0.002}, {1, 2, 1}}, {}},
      {"beside", {{-1, 2, -1}, {-1, 2, 1}}, {}},
      {"just beside", {{-0.0005, 2, -1}, {-0.0005, 2, 1}}, {{{-0.0005, 2, 0}}}},
      {"runs in the face", {{-1, 1, 0}, {2, 1, 0}}, {{{0, 1, 0}, {2, 1, 0}}}},
      {"two edges", {{1, 2, -1}, {1, 2, 1}, {3, 2, 1}, {3, 2, -1}}, {{{1, 2, 0}}, {{3, 2, 0}}}},
  };
  const ZEORef<ZEOPolyBody> square = support::MakePolyBody(support::MakeSquare(4, 4), support::Kind::Skin);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto pairs = Clash(support::MakePolyWire(c.wire), square);
    ASSERT_EQ(pairs.size(), c.pairs.size());
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      ASSERT_EQ(pairs[i].size(), c.pairs[i].size());
      for (std::size_t k = 0; k < pairs[i].size(); ++k) EXPECT_NEAR(pairs[i][k].DistanceTo(c.pairs[i][k]), 0, 1e-12);
    }
  }
}

TEST(ZEOPolyBodySimpleClashOper, NeedsTwoTrees) {
  ZEOBVHTreeSet set(1, 2);
  ZEOPolyBodySimpleClashOper oper{ZEOTolerance()};
  ZEOPolyBodySimpleClashIterator* meetings = nullptr;
  oper.SetOperands(&set);
  EXPECT_EQ(oper.Run(1, 1, meetings), E_INVALIDARG);
  AddTree(set, 1, support::MakePolyBody(support::MakeCube(1)));
  // A tree made from a body into which nothing was put must be refused like the missing trees
  // above.
  AddTree(set, 2, ZEORef(ZEOPolyBody::NewNative(0)));
  EXPECT_EQ(oper.Run(1, 1, meetings), E_INVALIDARG);
  EXPECT_EQ(meetings, nullptr);
}
