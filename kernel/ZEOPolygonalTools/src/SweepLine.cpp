/*
 * Keeps the bars that a line sweeping over a polygon currently meets, ordered from the lowest to
 * the highest. The constructor sorts the vertices and the bars around each of them; `Pass` needs
 * the latter order, and needs the vertices in sweep order, as it takes a bar already in the line
 * as ending and another as starting. Slots are linked both as a list and as a search tree balanced
 * by random weights. Slot 0 holds no bar: it closes the list at both ends and is the parent of the
 * root, so 0 also means "none".
 */
#include "SweepLine.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace Planar {

namespace {

const ZEOPolyExactArithmetic exact(2);

struct Key {
  double along, height;
  ZEOPolyVertex2D* vertex;
  bool operator<(const Key& other) const { return along != other.along ? along < other.along : height < other.height; }
};

// Sorts the keys by merging existing runs. Outlines are chains of vertices with long ascending or descending runs, so
// few rounds are needed.
void SortByRuns(std::vector<Key>& keys) {
  // With fewer keys per run than this on average, merging does not pay and a plain sort takes
  // over.
  constexpr std::ptrdiff_t LongRun = 8;
  std::vector<std::ptrdiff_t> begins;
  for (auto next = keys.begin(); next != keys.end();) {
    const auto begin = next;
    begins.push_back(begin - keys.begin());
    // A descending run has to descend strictly, while an ascending one may contain equal keys. So
    // 1 3 5 4 2 gives the runs 1 3 5 and 4 2, and the second is reversed to 2 4.
    const auto isOutOfOrder = [isDown = begin + 1 != keys.end() && begin[1] < begin[0]](const Key& a, const Key& b) {
      return (b < a) != isDown;
    };
    next = std::adjacent_find(begin, keys.end(), isOutOfOrder);
    if (next != keys.end()) ++next;
    if (begin + 1 < next && begin[1] < begin[0]) std::reverse(begin, next);
  }
  if (std::ssize(keys) < LongRun * std::ssize(begins)) return std::sort(keys.begin(), keys.end());

  std::vector<Key> merged(keys.size());
  for (; begins.size() > 1; keys.swap(merged)) {
    std::vector<std::ptrdiff_t> next;
    // The end of the keys serves as one more beginning. With runs at 0, 10 and 25 of 40 keys, the
    // first two are merged, and the third, lacking a partner, is merged with an empty range and
    // thus copied.
    begins.push_back(std::ssize(keys));
    for (std::size_t run = 0; run + 1 < begins.size(); run += 2) {
      const auto begin = keys.begin() + begins[run], middle = keys.begin() + begins[run + 1];
      const auto end = run + 2 < begins.size() ? keys.begin() + begins[run + 2] : middle;
      std::merge(begin, middle, middle, end, merged.begin() + begins[run]);
      next.push_back(begins[run]);
    }
    begins.swap(next);
  }
}

// Links the bars into a ring that begins with the starting ones, from the lowest to the highest,
// followed by the ending ones from the highest to the lowest.
void SortBarsAround(ZEOPolyVertex2D& vertex, SweepWay way, std::vector<ZEOPolyHalfBar2D*>& ring) {
  if (!vertex.first || vertex.first->after == vertex.first) return;
  const auto comesFirst = [&](const ZEOPolyHalfBar2D* a, const ZEOPolyHalfBar2D* b) {
    const ZEOMathPoint2D &toA = a->GetEnd()->position, &toB = b->GetEnd()->position;
    const bool aStarts = way.IsBefore(vertex.position, toA), bStarts = way.IsBefore(vertex.position, toB);
    // Separating the two groups first leaves less than a full turn to compare, without which the
    // sign of the turn would not give a consistent order.
    if (aStarts != bStarts) return aStarts;
    const int turn = exact.Orient2D(vertex.position, toA, toB);
    if (turn != 0) return turn > 0;
    // Overlapping bars: equal ones have to become neighbours.
    return a->GetEnd() != b->GetEnd() ? way.IsBefore(toA, toB) : a->bar->rank < b->bar->rank;
  };
  ZEOPolyHalfBar2D* half = vertex.first;
  // Two bars are linked the same way in either order, so only the beginning of the ring can
  // change.
  if (half->after->after == half) {
    if (comesFirst(half->after, half)) vertex.first = half->after;
    return;
  }
  ring.clear();
  do {
    ring.push_back(half);
    half = half->after;
  } while (half != vertex.first);
  std::sort(ring.begin(), ring.end(), comesFirst);
  vertex.first = ring.front();
  for (std::size_t i = 0; i < ring.size(); ++i) {
    ring[i]->after = ring[i + 1 < ring.size() ? i + 1 : 0];
    ring[i]->after->before = ring[i];
  }
}

}  // namespace

SweepLine::SweepLine(ZEOPolyPolygon2D& polygon, SweepWay way)
    : _way(way), _vertices(polygon.GetSweepOrder(way.isAlongY)), _slots(1), _slotOf(polygon.GetBars().GetNbRanks()) {
  SortVertices(polygon);
  SortBars(polygon, way);
}

// ---- Order ----

// Vertices hardly ever move. So those of the previous sweep keep their order, and only new ones are sorted and merged
// in.
void SweepLine::SortVertices(ZEOPolyPolygon2D& polygon) {
  std::vector<ZEOPolyVertex2D*>& known = polygon.GetSweepOrder(_way.isAlongY);
  int nbKnown = 0;
  // New vertices are recognised by their ranks: if the known ones have ranks 0, 2 and 5, the
  // search for others begins at 6.
  for (const ZEOPolyVertex2D* vertex : known) nbKnown = std::max(nbKnown, vertex->rank + 1);
  std::erase_if(known, [](const ZEOPolyVertex2D* vertex) { return vertex->removed; });
  const auto getKey = [this](ZEOPolyVertex2D* vertex) {
    return Key{_way.GetAlong(vertex->position), _way.GetHeight(vertex->position), vertex};
  };
  std::vector<Key> keys, added;
  keys.reserve(known.size());
  std::ranges::transform(known, std::back_inserter(keys), getKey);
  // A few vertices may have moved since the last sweep, so the old order is checked before it is
  // relied on.
  if (!std::is_sorted(keys.begin(), keys.end())) SortByRuns(keys);
  ZEOPolyElements2D<ZEOPolyVertex2D>& all = polygon.GetVertices();
  added.reserve(all.GetNbRanks() - nbKnown);
  for (int rank = all.FindKept(nbKnown); rank < all.GetNbRanks(); rank = all.FindKept(rank + 1)) {
    added.push_back(getKey(&all[rank]));
  }
  SortByRuns(added);
  if (keys.empty()) {
    keys.swap(added);
  } else if (!added.empty()) {
    std::vector<Key> both(keys.size() + added.size());
    std::merge(keys.begin(), keys.end(), added.begin(), added.end(), both.begin());
    keys.swap(both);
  }
  // `known` belongs to the polygon, so this order is the starting point of the next sweep in the
  // same direction.
  known.resize(keys.size());
  std::ranges::transform(keys, known.begin(), &Key::vertex);
}

void SweepLine::SortBars(ZEOPolyPolygon2D& polygon, SweepWay way) {
  // Several threads would make this slower: the sweep reads the bars right afterwards.
  std::vector<ZEOPolyHalfBar2D*> ring;
  for (ZEOPolyVertex2D& vertex : polygon.GetVertices()) SortBarsAround(vertex, way, ring);
}

// ---- Passing vertices ----

SweepLine::Gap SweepLine::Pass(const ZEOPolyVertex2D& vertex) {
  // From the lowest to the highest. After a misplaced crossing, ending bars may not be neighbours. Nevertheless each of
  // them is removed, and the new ones are adjacent.
  _ending.clear();
  ZEOPolyHalfBar2D* half = vertex.first;
  int nbStarting = 0;
  if (half) {
    do {
      // Going backwards from the first bar meets the ending bars from the lowest to the highest,
      // then the starting ones downwards. The loop stops at the lowest starting bar, from which
      // the loop below goes up again.
      half = half->before;
      int& slot = _slotOf[half->bar->rank];
      if (slot) {
        _ending.push_back(std::exchange(slot, 0));
      } else {
        ++nbStarting;
      }
    } while (half != vertex.first);
  }

  const bool isFirst = _ending.empty();
  // Only a vertex without ending bars needs a search in the tree.
  int last = isFirst ? FindBelow(vertex) : GetBelow(_ending.front());
  int first = 0;
  std::size_t nbReused = 0;
  for (int i = 0; i < nbStarting; ++i, half = half->after) {
    // A slot can be reused only if it is directly above the last one, as its place in the tree
    // then suits the new bar. If slots 4 and 7 end above slot 2 and three bars start, they get 4,
    // 7 and a new slot above 7; if one starts, it gets 4, and 7 is removed.
    const bool isFree = nbReused < _ending.size() && _ending[nbReused] == GetAbove(last);
    last = isFree ? _ending[nbReused++] : AddAbove(last);
    if (i == 0) first = last;
    SetBar(last, half);
  }
  for (; nbReused < _ending.size(); ++nbReused) {
    // If the ending slots are out of order, `last` may be one of them. It has to step down before
    // its slot is given up.
    if (last == _ending[nbReused]) last = GetBelow(last);
    Remove(_ending[nbReused]);
  }
  return {first ? GetBelow(first) : last, GetAbove(last), isFirst};
}

void SweepLine::SetBar(int slot, ZEOPolyHalfBar2D* bar) {
  _slots[slot].bar = bar;
  _slotOf[bar->bar->rank] = slot;
}

void SweepLine::Exchange(int slot, int other) {
  ZEOPolyHalfBar2D* bar = GetBar(slot);
  // Only the bars trade places; the slots keep their links and weights, so the tree needs no
  // rebalancing.
  SetBar(slot, GetBar(other));
  SetBar(other, bar);
}

// ---- The search tree ----

int SweepLine::FindBelow(const ZEOPolyVertex2D& vertex) const {
  int below = 0;
  for (int slot = _slots[0].child[1]; slot;) {
    const ZEOPolyHalfBar2D& bar = *GetBar(slot);
    // A vertex exactly on a bar does not count as above it, so the result is then below that bar.
    const bool isAbove = exact.Orient2D(bar.start->position, bar.GetEnd()->position, vertex.position) > 0;
    if (isAbove) below = slot;
    slot = _slots[slot].child[isAbove];
  }
  return below;
}

// The new slot becomes a leaf, then rises to the level of its weight.
int SweepLine::AddAbove(int slot) {
  int added = static_cast<int>(_slots.size());
  if (_freeSlots.empty()) {
    _slots.emplace_back();
  } else {
    added = _freeSlots.back();
    _freeSlots.pop_back();
  }
  const int above = GetAbove(slot);
  _slots[added].below = slot;
  _slots[added].above = above;
  _slots[slot].above = _slots[above].below = added;

  // If the slot has a right child, the next higher slot is the leftmost one in that subtree and
  // has no left child. So one of the two places is free. This also holds for slot 0, whose right
  // child is the root.
  const bool isFree = !_slots[slot].child[1];
  _slots[added].parent = isFree ? slot : above;
  _slots[_slots[added].parent].child[isFree] = added;
  _slots[added].child[0] = _slots[added].child[1] = 0;
  // Random weights keep the expected depth logarithmic even if bars arrive in sorted order.
  _random = _random * 1664525u + 1013904223u;
  _slots[added].weight = _random;
  while (_slots[added].parent && _slots[_slots[added].parent].weight < _slots[added].weight) Rise(added);
  return added;
}

void SweepLine::Remove(int slot) {
  const Slot& removed = _slots[slot];
  while (removed.child[0] && removed.child[1]) {
    // The heavier child rises, so that no parent becomes lighter than its child: with weights 5
    // and 9, the right one does.
    Rise(removed.child[_slots[removed.child[0]].weight < _slots[removed.child[1]].weight]);
  }
  // At least one child is 0 here, so the sum is the remaining child, or 0 for a leaf.
  const int child = removed.child[0] + removed.child[1];
  _slots[removed.parent].child[_slots[removed.parent].child[1] == slot] = child;
  if (child) _slots[child].parent = removed.parent;

  _slots[removed.below].above = removed.above;
  _slots[removed.above].below = removed.below;
  // The entry in `_slotOf` is not reset here; `Pass` has done that while collecting the ending
  // bars.
  _freeSlots.push_back(slot);
}

// Rotates the slot above its parent; the order from left to right stays the same.
void SweepLine::Rise(int slot) {
  const int parent = _slots[slot].parent, top = _slots[parent].parent;
  const bool side = _slots[parent].child[1] == slot;
  // This subtree lies between the slot and its parent, so it changes sides. If 8 rises above its
  // parent 5, its left child 6 becomes the right child of 5, and the order 5, 6, 8 remains.
  const int inner = _slots[slot].child[!side];
  _slots[parent].child[side] = inner;
  if (inner) _slots[inner].parent = parent;
  _slots[slot].child[!side] = parent;
  _slots[parent].parent = slot;
  // For the root, `top` is 0, whose right child is then replaced.
  _slots[top].child[_slots[top].child[1] == parent] = slot;
  _slots[slot].parent = top;
}

}  // namespace Planar
