/*
 * Sorts elements into a tree of boxes and derives from it one bundle per node: a slanted box and
 * the lowest rank below that node. The constructor builds the boxes first, since their order
 * decides where each element is stored. Bundles are made on request, from the leaves up to the
 * root.
 */
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

#include <algorithm>
#include <span>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

namespace {

class BundleMaker {
 public:
  explicit BundleMaker(const ZEOBVHTree& tree) : _tree(tree), _nodes(tree.GetBoxes().GetNodes()) {}

  ZEOPolyRawVector<ZEOBVHTree::Bundle> Run() {
    // Sized in full before the recursion, because `Make` returns references into this list, which
    // growth would invalidate.
    _bundles.resize(_nodes.size());
    if (!_nodes.empty()) Make(0);
    return std::move(_bundles);
  }

 private:
  const ZEOBVHTree::Bundle& Make(int number) {
    const ZEOBoxTree::Node& node = _nodes[number];
    // Node 0 is the root and nobody's child, so a child number of 0 can mark a leaf. Siblings are
    // neighbours.
    return _bundles[number] = node.child ? Join(Make(node.child), Make(node.child + 1)) : HoldElements(node);
  }

  static ZEOBVHTree::Bundle Join(const ZEOBVHTree::Bundle& one, const ZEOBVHTree::Bundle& two) {
    const ZEOSlantBox boxes[] = {one.box, two.box};
    return {ZEOSlantBox::Around(boxes), std::min(one.lowestRank, two.lowestRank)};
  }

  ZEOBVHTree::Bundle HoldElements(const ZEOBoxTree::Node& leaf) const {
    ZEOMathPoint points[3 * ZEOBoxTree::LeafSize];
    int count = 0, lowestRank = _tree.GetRank(leaf.first);
    for (int place = leaf.first; place < leaf.first + leaf.count; ++place) {
      lowestRank = std::min(lowestRank, _tree.GetRank(place));
      for (const ZEOMathPoint& point : _tree.GetElement(place).p) points[count++] = point;
    }
    return {ZEOSlantBox::Around(std::span(points, count), 0), lowestRank};
  }

  const ZEOBVHTree& _tree;
  const std::span<const ZEOBoxTree::Node> _nodes;
  ZEOPolyRawVector<ZEOBVHTree::Bundle> _bundles;
};

}  // namespace

ZEOCellId::~ZEOCellId() = default;

ZEOBVHTree::ZEOBVHTree(Elements elements, std::vector<ZEORef<const ZEOPolyRefCounted>> kept) : _kept(std::move(kept)) {
  const int count = static_cast<int>(elements.size());
  // `_ranks[place]` is the number in the passed list of the element now at `place`: if `_ranks[0]`
  // is 7, `elements[7]` comes first.
  _ranks =
      _boxes.Build(Parallel::Tabulate(count, 4 * Parallel::ShortBlock, [&](int i) { return elements[i].GetBox(); }));
  _elements = Parallel::Tabulate(count, 4 * Parallel::ShortBlock, [&](int place) { return elements[_ranks[place]]; });
  // An element of kind 1 contributes its first two points.
  _boxes.AddSlantBoxes([this](int place) { return std::span(_elements[place].p, _elements[place].kind + 1); });
}

ZEOBVHTree::~ZEOBVHTree() = default;

std::span<const ZEOBVHTree::Bundle> ZEOBVHTree::GetBundles() const {
  return _bundles.Get([this] { return BundleMaker(*this).Run(); });
}

ZEOCellId* ZEOBVHTree::MakeCellId(int) const { return new ZEOCellId; }
