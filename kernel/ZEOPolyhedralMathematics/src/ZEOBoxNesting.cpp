/*
 * Finds the innermost surface around a given box, using the boxes of the surfaces and leaving
 * finer tests to two callbacks. The constructor builds a tree over the flat tops of the boxes and
 * stores for each node the union of the full boxes below it. The search skips nodes by both kinds
 * of boxes and compares each remaining surface with the best one so far.
 */
#include "ZEOPolyhedralMathematics/ZEOBoxNesting.h"

#include <utility>

struct ZEOBoxNesting::Search {
  const ZEOMathBox& box;
  const IsAround& isAround;
  const IsInside& isInside;
  int innermost = None;
};

ZEOBoxNesting::ZEOBoxNesting(std::vector<ZEOMathBox> boxes, double tolerance)
    : _boxes(std::move(boxes)), _tolerance(tolerance) {
  std::vector<ZEOMathBox> lids;
  for (const ZEOMathBox& box : _boxes) {
    const ZEOMathPoint &low = box.GetLow(), &high = box.GetHigh();
    lids.emplace_back(low.GetX(), high.GetX(), low.GetY(), high.GetY(), high.GetZ(), high.GetZ());
  }
  _surfaceAt = _lids.Build(lids);
  _boxBelow.resize(_lids.GetNodes().size());
  if (!_lids.IsEmpty()) CollectBoxes(0);
}

const ZEOMathBox& ZEOBoxNesting::CollectBoxes(int node) {
  const auto& [lids, child, first, count] = _lids.GetNodes()[node];
  // _boxBelow already has its full size, so this reference stays valid during the recursion.
  ZEOMathBox& box = _boxBelow[node];
  if (child) {
    for (const int below : {child, child + 1}) box.Add(CollectBoxes(below));
  } else {
    for (int place = first; place < first + count; ++place) box.Add(_boxes[_surfaceAt[place]]);
  }
  return box;
}

int ZEOBoxNesting::FindInnermost(const ZEOMathBox& box, const IsAround& isAround, const IsInside& isInside) const {
  Search search{box, isAround, isInside};
  if (!_lids.IsEmpty()) SearchBelow(0, search);
  return search.innermost;
}

// Visits lower lids first, and none above the lid of the innermost surface found so far.
void ZEOBoxNesting::SearchBelow(int node, Search& search) const {
  const auto getHeight = [this](int of) { return _lids.GetNodes()[of].box.GetLow().GetZ(); };
  if (!_boxBelow[node].IsContaining(search.box, _tolerance)) return;
  // A box inside the rival can't reach above it: if the rival ends at height 5, a node whose
  // lowest lid is at 7 is skipped.
  if (search.innermost != None && getHeight(node) > _boxes[search.innermost].GetHigh().GetZ() + _tolerance) return;

  const auto& [lids, child, first, count] = _lids.GetNodes()[node];
  if (!child) {
    for (int place = first; place < first + count; ++place) Try(_surfaceAt[place], search);
    return;
  }
  const bool isSecondLower = getHeight(child + 1) < getHeight(child);
  SearchBelow(isSecondLower ? child + 1 : child, search);
  SearchBelow(isSecondLower ? child : child + 1, search);
}

void ZEOBoxNesting::Try(int surface, Search& search) const {
  const ZEOMathBox& box = _boxes[surface];
  const bool hasRival = search.innermost != None;
  if (!box.IsContaining(search.box, _tolerance)) return;
  if (hasRival && !_boxes[search.innermost].IsContaining(box, _tolerance)) return;
  // Asked after the box tests, so only for surfaces that can still win.
  if (!search.isAround(surface)) return;
  // If the two boxes contain each other, they can't tell which surface is the inner one, so
  // isInside decides.
  const bool isAsLarge = hasRival && box.IsContaining(_boxes[search.innermost], _tolerance);
  if (!isAsLarge || search.isInside(surface, search.innermost)) search.innermost = surface;
}
