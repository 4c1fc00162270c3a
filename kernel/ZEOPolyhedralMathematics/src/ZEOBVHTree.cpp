#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <utility>

namespace {

class PlateMaker {
 public:
  explicit PlateMaker(const ZEOBVHTree& tree) : _tree(tree), _nodes(tree.GetBoxes().GetNodes()) {}

  std::vector<ZEOBVHTree::Plate> Run() {
    _plates.resize(_nodes.size());
    if (!_nodes.empty()) Make(0);
    return std::move(_plates);
  }

 private:
  // Answers the sum of the triangles' normals, turned to one side.
  ZEOMathVector Make(int number) {
    const ZEOBoxTree::Node& node = _nodes[number];
    const ZEOMathVector normal = node.child ? Add(Make(node.child), Make(node.child + 1)) : AddNormals(node);
    _plates[number] =
        node.child ? HoldPlates(node, ZEOMathDirection(normal)) : HoldElements(node, ZEOMathDirection(normal));
    return normal;
  }

  ZEOMathVector AddNormals(const ZEOBoxTree::Node& leaf) const {
    ZEOMathVector sum;
    for (int place = leaf.first; place < leaf.first + leaf.count; ++place) {
      const ZEOMathPoint(&p)[3] = _tree.GetElement(place).p;
      sum = Add(sum, (p[1] - p[0]) ^ (p[2] - p[0]));
    }
    return sum;
  }
  static ZEOMathVector Add(const ZEOMathVector& a, const ZEOMathVector& b) { return a * b < 0 ? a - b : a + b; }

  // An empty plate amid what lies between two heights over the middle of the box.
  static ZEOBVHTree::Plate PlaceBetween(double low, double high, const ZEOMathBox& box,
                                        const ZEOMathDirection& normal) {
    ZEOBVHTree::Plate plate;
    plate.centre = 0.5 * (box.GetLow() + box.GetHigh()) + 0.5 * (low + high) * normal;
    plate.normal = normal;
    plate.thickness = 0.5 * (high - low);
    return plate;
  }

  ZEOBVHTree::Plate HoldPlates(const ZEOBoxTree::Node& node, const ZEOMathDirection& normal) const {
    const ZEOMathPoint middle = 0.5 * (node.box.GetLow() + node.box.GetHigh());
    const ZEOBVHTree::Plate &one = _plates[node.child], &two = _plates[node.child + 1];
    const double height1 = (one.centre - middle) * normal, height2 = (two.centre - middle) * normal;
    const double reach1 = one.GetReach(normal), reach2 = two.GetReach(normal);
    ZEOBVHTree::Plate plate = PlaceBetween(std::min(height1 - reach1, height2 - reach2),
                                           std::max(height1 + reach1, height2 + reach2), node.box, normal);
    plate.radius =
        std::max(plate.centre.DistanceTo(one.centre) + one.radius, plate.centre.DistanceTo(two.centre) + two.radius);
    plate.lowestRank = std::min(one.lowestRank, two.lowestRank);
    return plate;
  }

  ZEOBVHTree::Plate HoldElements(const ZEOBoxTree::Node& leaf, const ZEOMathDirection& normal) const {
    const ZEOMathPoint middle = 0.5 * (leaf.box.GetLow() + leaf.box.GetHigh());
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (int place = leaf.first; place < leaf.first + leaf.count; ++place) {
      for (const ZEOMathPoint& point : _tree.GetElement(place).p) {
        low = std::min(low, (point - middle) * normal);
        high = std::max(high, (point - middle) * normal);
      }
    }
    ZEOBVHTree::Plate plate = PlaceBetween(low, high, leaf.box, normal);
    plate.lowestRank = _tree.GetRank(leaf.first);
    for (int place = leaf.first; place < leaf.first + leaf.count; ++place) {
      plate.lowestRank = std::min(plate.lowestRank, _tree.GetRank(place));
      for (const ZEOMathPoint& point : _tree.GetElement(place).p) {
        plate.radius = std::max(plate.radius, plate.centre.DistanceTo(point));
      }
    }
    return plate;
  }

  const ZEOBVHTree& _tree;
  const std::vector<ZEOBoxTree::Node>& _nodes;
  std::vector<ZEOBVHTree::Plate> _plates;
};

}  // namespace

ZEOCellId::~ZEOCellId() = default;

ZEOBVHTree::ZEOBVHTree(std::vector<Element> elements, std::vector<ZEORef<const ZEOPolyRefCounted>> kept)
    : _kept(std::move(kept)) {
  const int count = static_cast<int>(elements.size());
  std::vector<ZEOMathBox> boxes(count);
  tbb::parallel_for(0, count, [&](int i) {
    Element& element = elements[i];
    std::fill(element.p + element.kind, element.p + 3, ZEOMathPoint(element.p[element.kind]));
    for (const ZEOMathPoint& point : element.p) boxes[i].Add(point);
  });
  _ranks = _boxes.Build(boxes);
  _elements.resize(count);
  tbb::parallel_for(0, count, [&](int place) { _elements[place] = elements[_ranks[place]]; });
  _boxes.AddSlantBoxes([this](int place) { return std::span(_elements[place].p, _elements[place].kind + 1); });
}

ZEOBVHTree::~ZEOBVHTree() = default;

const std::vector<ZEOBVHTree::Plate>& ZEOBVHTree::GetPlates() const {
  return _plates.Get([this] { return PlateMaker(*this).Run(); });
}

ZEOCellId* ZEOBVHTree::MakeCellId(int) const { return new ZEOCellId; }
