#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

#include <tbb/parallel_for.h>

#include <utility>

ZEOCellId::~ZEOCellId() = default;

ZEOBVHTree::ZEOBVHTree(std::vector<Element> elements, std::vector<ZEORef<const ZEOPolyRefCounted>> kept)
    : _kept(std::move(kept)) {
  const int count = static_cast<int>(elements.size());
  std::vector<ZEOMathBox> boxes(count);
  tbb::parallel_for(0, count, [&](int i) {
    for (int k = 0; k <= elements[i].kind; ++k) boxes[i].Add(elements[i].p[k]);
  });
  _ranks = _boxes.Build(boxes);
  _elements.resize(count);
  tbb::parallel_for(0, count, [&](int place) { _elements[place] = elements[_ranks[place]]; });
}

ZEOBVHTree::~ZEOBVHTree() = default;

ZEOCellId* ZEOBVHTree::MakeCellId(int) const { return new ZEOCellId; }
