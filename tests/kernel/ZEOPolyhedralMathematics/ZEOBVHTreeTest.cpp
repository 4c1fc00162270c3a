/*
 * Compares searches in box trees with plain loops over all boxes or elements, and checks how trees
 * and sets of trees share ownership. The parameterized fixture builds one ZEOBoxTree for each size
 * and translates places in the tree back to the boxes given. The later tests use ZEOBVHTree, which
 * adds elements to the boxes, and ZEOBVHTreeSet, which holds trees under ids. Expected values are
 * computed from the same input, so they don't rely on particular random numbers.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <numeric>
#include <random>

#include "ZEOPolyhedralMathematics/ZEOBVHTreeSet.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

constexpr double Infinite = std::numeric_limits<double>::infinity();

// Makes boxes of all sizes, many of them equal, some empty or infinite.
std::vector<ZEOMathBox> MakeBoxes(int count) {
  // The fixed seed gives the same boxes in each run.
  std::mt19937 engine(1);
  std::uniform_real_distribution<double> coordinate(0, 100), size(0, 5);
  std::vector<ZEOMathBox> boxes(count);
  for (int i = 0; i < count; ++i) {
    // The boxes have no height and lie at z = 10 or, for each third one, at z = 20, so boxes of
    // different layers never meet. The infinite box below lies between the layers, at z = 15.
    const ZEOMathPoint low(coordinate(engine), i % 7 ? coordinate(engine) : 50.0, i % 3 ? 10.0 : 20.0);
    if (i % 50 != 7) boxes[i] = ZEOMathBox(low, low + ZEOMathVector(size(engine), size(engine), 0));
    if (i % 100 == 1) boxes[i] = boxes[0];
    if (i == 33) boxes[i] = ZEOMathBox(-Infinite, Infinite, 3, 3, 15, 15);
  }
  return boxes;
}

class ZEOBoxTreeTest : public testing::TestWithParam<int> {
 protected:
  // The order of these members matters: Build runs while _order is initialized and needs both
  // _boxes and _tree to be complete by then. _order[place] is the index in _boxes of the box at
  // that place in the tree.
  const std::vector<ZEOMathBox> _boxes = MakeBoxes(GetParam());
  ZEOBoxTree _tree;
  const std::vector<int> _order = _tree.Build(_boxes);

  const ZEOMathBox& BoxAt(int place) const { return _boxes[_order[place]]; }
};

TEST_P(ZEOBoxTreeTest, HoldsEachBoxOnceInFullLeaves) {
  std::vector<int> sorted = _order;
  std::sort(sorted.begin(), sorted.end());
  std::vector<int> all(_boxes.size());
  std::iota(all.begin(), all.end(), 0);
  EXPECT_EQ(sorted, all);

  for (const ZEOBoxTree::Node& node : _tree.GetNodes()) {
    // A node covers the places from first to first + count - 1, inner nodes included, so its box
    // has to contain the boxes of its whole subtree.
    for (int place = node.first; place < node.first + node.count; ++place) {
      EXPECT_TRUE(BoxAt(place).IsEmpty() || node.box.IsContaining(BoxAt(place)));
    }
    // A node is a leaf exactly if its boxes fit into one; a larger node must have been split.
    EXPECT_EQ(node.child == 0, node.count <= ZEOBoxTree::LeafSize);
  }
}

TEST_P(ZEOBoxTreeTest, FindsAllPairsThatMeet) {
  const auto meet = [](const ZEOMathBox& a, const ZEOMathBox& b) { return a.IsIntersecting(b); };
  int expected = 0;
  for (std::size_t i = 0; i < _boxes.size(); ++i) {
    for (std::size_t j = 0; j < i; ++j) expected += meet(_boxes[i], _boxes[j]);
  }
  int own = 0, between = 0;
  // The callbacks test each pair again, so the tree may offer pairs that don't meet. A meeting
  // pair that is missed or offered twice changes the count.
  _tree.ForEachOwnPair(meet, [&](int i, int j) { own += meet(BoxAt(i), BoxAt(j)); });
  // Against itself, the tree yields each pair in both orders and each box with itself. The latter
  // is left out, which makes twice the expected number.
  _tree.ForEachPair(_tree, meet, [&](int i, int j) { between += i != j && meet(BoxAt(i), BoxAt(j)); });
  EXPECT_EQ(own, expected);
  EXPECT_EQ(between, 2 * expected);
}

TEST_P(ZEOBoxTreeTest, FindsTheNearest) {
  for (int run = 0; run < 50; ++run) {
    const ZEOMathPoint p(run * 2.5, 110 - run * 2.0, run % 30);
    double expected = Infinite;
    for (const ZEOMathBox& box : _boxes) expected = std::min(expected, box.SquareDistanceTo(p));
    double best = Infinite;
    // The search reads best while it runs: the second callback lowers it, and nodes whose bound
    // isn't smaller can then be skipped. Without boxes it stays infinite, like the expected value.
    _tree.FindSmallest(
        best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(p); },
        [&](int place) { best = std::min(best, BoxAt(place).SquareDistanceTo(p)); });
    EXPECT_EQ(best, expected);
  }
}

INSTANTIATE_TEST_SUITE_P(Sizes, ZEOBoxTreeTest, testing::Values(0, 4, 5, 9000));

// The boxes of the bars nearly all overlap, so that they alone exclude hardly any bar.
TEST(ZEOBVHTree, FindsLongSlantingBarsWithoutLookingAtAll) {
  constexpr int Side = 60;
  ZEOBVHTree::Elements elements;
  for (int i = 0; i < Side * Side; ++i) {
    const ZEOMathPoint start(i % Side, i / Side, 0.01 * (i % 7)), end = start + ZEOMathVector(900, 1000, 800 + i % 3);
    elements.push_back({ZEOBVHTree::Bar, 1, nullptr, nullptr, {start, end, end}});
  }
  const ZEORef<const ZEOBVHTree> tree(new ZEOBVHTree(elements, {}));
  const auto getSquareDistance = [](const ZEOMathPoint& point, const ZEOBVHTree::Element& bar) {
    return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(point, bar.p[0], bar.p[1], 0, nullptr);
  };
  const ZEOBoxTree& boxes = tree->GetBoxes();
  int nbVisits = 0;
  for (int run = 0; run < 50; ++run) {
    // The points advance by (18.3, 20.1, 16) in each run, nearly parallel to the bars, and so stay
    // within or near the bundle, where many boxes contain them.
    const ZEOMathPoint point(10 + run * 18.3, run * 20.1, 2 + run * 16.0);
    double expected = Infinite, best = Infinite;
    for (const ZEOBVHTree::Element& bar : elements) expected = std::min(expected, getSquareDistance(point, bar));
    boxes.FindSmallest(
        best, [&](const ZEOBoxTree::Node& node) { return boxes.GetSquareBound(node, point); },
        [&](int place) {
          ++nbVisits;
          best = std::min(best, getSquareDistance(point, tree->GetElement(place)));
        });
    EXPECT_EQ(best, expected);

    // A tree with a single point, to get the bound between two nodes as well as the one between a
    // node and a point.
    const ZEORef<const ZEOBVHTree> lone(
        new ZEOBVHTree({{ZEOBVHTree::Point, 0, nullptr, nullptr, {point, point, point}}}, {}));
    for (const ZEOBoxTree::Node& node : boxes.GetNodes()) {
      double nearest = Infinite;
      for (int k = 0; k < node.count; ++k) {
        nearest = std::min(nearest, getSquareDistance(point, tree->GetElement(node.first + k)));
      }
      // A bound above the true distance would make the search skip the nearest bar, so it must
      // hold for every node and not just for those on the way to the result.
      EXPECT_LE(boxes.GetSquareBound(node, point), nearest);
      EXPECT_LE(boxes.GetSquareBound(node, lone->GetBoxes(), lone->GetBoxes().GetNodes()[0]), nearest);
    }
  }
  // On average, fewer than 100 of the 3600 bars may be looked at in each run.
  EXPECT_LT(nbVisits, 50 * 100);
}

TEST(ZEOBVHTree, KeepsElementsWithTheirRanksAndWhatTheyNeed) {
  ZEOBVHTree::Elements elements;
  for (int i = 0; i < 100; ++i) {
    // 37 and 100 have no common divisor, so the points are all different, and an equal position
    // proves that the rank is right.
    const ZEOMathPoint point(i * 37 % 100, 0, 0);
    elements.push_back({ZEOBVHTree::Point, 0, nullptr, nullptr, {point, point, point}});
  }
  const ZEORef<const ZEOPolyRefCounted> kept(new ZEOCellId);
  ZEORef tree(new ZEOBVHTree(elements, {kept}));
  for (int place = 0; place < tree->GetNbElements(); ++place) {
    EXPECT_EQ(tree->GetElement(place).p[0], elements[tree->GetRank(place)].p[0]);
  }
  EXPECT_TRUE(ZEORef(tree->MakeCellId(0)));

  ZEOBVHTreeSet set(1, 2);
  const ZEOMathTransformation moved(ZEOMathVector(1, 2, 3));
  EXPECT_EQ(set.AddTree(7, tree.Get()), S_OK);
  // An id can be used only once and a tree must not be null, while the same tree may be added
  // again under another id.
  EXPECT_EQ(set.AddTree(7, tree.Get()), E_FAIL);
  EXPECT_EQ(set.AddTree(8, nullptr), E_FAIL);
  EXPECT_EQ(set.AddTree(5, tree.Get(), &moved), S_OK);
  EXPECT_EQ(set.GetTransformation(7), nullptr);
  EXPECT_EQ(set.GetTransformation(5)->GetVector(), moved.GetVector());
  EXPECT_EQ(set.RemoveTree(7), S_OK);
  EXPECT_EQ(set.RemoveTree(7), S_FALSE);
  EXPECT_EQ(set.GetNbTrees(), 1);
  EXPECT_EQ(set.GetTreeId(1), 5);

  tree.Reset();
  // The three references are those of kept and of the tree, and the one that AddRef has just
  // added, which is given back at once. If the tree had gone with its last outside reference, the
  // result would be 2.
  EXPECT_EQ(kept->AddRef(), 3u);  // the set holds the tree, the tree the object
  kept->Release();
}

}  // namespace
