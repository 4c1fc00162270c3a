/*
 * Halves the range of cutters down to single ones, and finds for each which patches stay connected
 * beside it. Joins that hold for a whole range are made once in a union-find on the way down and
 * taken back on the way up. What outlasts the recursion is `_first`, whose groups each cutter can
 * only split further. At the end, the groups left at each bar are joined into pieces. The cutters
 * have to be added before the run.
 */
#include "PieceFinder.h"

#include <algorithm>
#include <array>
#include <bit>
#include <map>
#include <set>
#include <tuple>
#include <utility>

namespace Arrangement {

namespace {

void SortByLength(std::vector<std::span<const PatchAtBar>>& joints) {
  std::ranges::sort(joints, {}, [](const auto& joint) { return std::pair(-joint[0].length, joint[0].bar); });
}

// Finds which sets of patches a cutter separates: those that lie on different sides of it at some bar.
class PartedSets {
 public:
  void Add(int set, int bar, int side) { _sides[set][bar] |= 1 << (side + 1); }

  // Two sets are parted if at a common bar their masks differ or hold several sides: 1 and 4 are
  // parted, and so are 5 and 5, but 1 and 1 are not. Only parted pairs are remembered. Joins add
  // sides and remove none, so such a pair stays parted, while another one may still become so.
  bool AreParted(int one, int two) {
    if (_parted[one].contains(two)) return true;
    if (_sides[one].size() > _sides[two].size()) std::swap(one, two);
    const auto& others = _sides[two];
    const bool isAny = std::ranges::any_of(_sides[one], [&others](const auto& entry) {
      const auto other = others.find(entry.first);
      return other != others.end() && (other->second != entry.second || !std::has_single_bit(entry.second));
    });
    if (isAny) {
      _parted[one].insert(two);
      _parted[two].insert(one);
    }
    return isAny;
  }

  // Merges the second set into the first one.
  void Join(int one, int two) {
    // The partners know the second set by its old number, so their entries have to change too.
    for (const int other : std::exchange(_parted[two], {})) {
      _parted[other].erase(two);
      _parted[other].insert(one);
      _parted[one].insert(other);
    }
    auto &sides = _sides[one], gone = std::exchange(_sides[two], {});
    if (sides.size() < gone.size()) std::swap(sides, gone);
    for (const auto& [bar, side] : gone) sides[bar] |= side;
  }

 private:
  std::map<int, std::map<int, unsigned int>> _sides;  // by set and bar: a bit for each side
  std::map<int, std::set<int>> _parted;               // pairs found already
};

}  // namespace

PieceFinder::PieceFinder(int nbPatches, int nbBars, std::vector<PatchAtBar> patches)
    : _patch(std::move(patches)),
      _first(_patch.size()),
      _size(nbPatches, 1),
      _roundOfBar(nbBars),
      _roundOfPatch(nbPatches) {
  for (int i = 0; i < nbPatches; ++i) _parent.push_back(i);
}

UnionFind PieceFinder::Run() {
  const Joints joints = GetJoints(_patch);
  Joints open = joints;
  SortByLength(open);
  Divide(0, static_cast<int>(_ofCutter.size()), std::move(open));
  UnionFind pieces(static_cast<int>(_parent.size()));
  // `joints` still has the order of `_patch`, unlike the sorted `open`, so `first` keeps step with
  // the entries.
  const int* first = _first.data();
  for (const Joint& joint : joints)
    for (const PatchAtBar& entry : joint) pieces.Join(entry.patch, joint[*first++].patch);
  return pieces;
}

// Entries of one bar have to be adjacent. The spans point into `patches`, which must outlive them
// unchanged.
PieceFinder::Joints PieceFinder::GetJoints(const std::vector<PatchAtBar>& patches) {
  Joints joints;
  for (auto begin = patches.begin(), end = begin; begin != patches.end(); begin = end) {
    while (end != patches.end() && end->bar == begin->bar) ++end;
    joints.emplace_back(begin, end);
  }
  return joints;
}

// Joins what none of these cutters touches, then handles each half of them. `open` are the bars where they may separate
// something.
void PieceFinder::Divide(int beginCutter, int endCutter, Joints open) {
  const std::size_t nbJoined = _joined.size();
  // A new number makes all older marks stale at once, including those that joins taken back have
  // left on sets.
  ++_round;
  for (int cutter = beginCutter; cutter < endCutter; ++cutter)
    for (const PatchAtBar& entry : _ofCutter[cutter])
      _roundOfBar[entry.bar] = _roundOfPatch[Find(entry.patch)] = _round;
  JoinUntouched(open);
  // What is joined here stays joined for each cutter of the range, so the halves can skip these
  // bars.
  std::erase_if(open, [this](const Joint& joint) { return AreJoined(joint); });
  // The range from 2 to 5 has the middle 3 and gives 2 to 3 and 3 to 5. With a single cutter the
  // middle is the beginning, which ends the recursion.
  if (const int middle = (beginCutter + endCutter) / 2; middle > beginCutter) {
    Divide(beginCutter, middle, open);
    Divide(middle, endCutter, std::move(open));
  } else {
    CutBy(beginCutter, open);
  }
  TakeBackJoins(nbJoined);
}

void PieceFinder::JoinUntouched(const Joints& open) {
  const auto visit = [&](PatchAtBar::Kind kind, auto&& join) {
    for (const Joint& joint : open)
      if (joint[0].kind == kind && _roundOfBar[joint[0].bar] != _round) join(joint);
  };
  // These joins come first because they pass on the marks of touched sets, which decide about the
  // doubtful bars.
  visit(PatchAtBar::Joined, [this](const Joint& joint) { JoinAll(joint); });
  // A set that no cutter touches is separated from nothing, so it is joined with the first neighbour.
  visit(PatchAtBar::Doubtful, [this](const Joint& joint) {
    for (const PatchAtBar& entry : joint) {
      const int first = Find(joint[0].patch), second = Find(entry.patch);
      if (_roundOfPatch[first] != _round || _roundOfPatch[second] != _round) Join(first, second);
    }
  });
}

void PieceFinder::CutBy(int cutter, const Joints& open) {
  const Joints cut = GetJoints(_ofCutter[cutter]);
  Joints doubtful;
  // Where the cutter touches a doubtful bar, the entries from its own list are used instead, with
  // their sides.
  for (const Joint& joint : open)
    if (joint[0].kind == PatchAtBar::Doubtful && _roundOfBar[joint[0].bar] != _round) doubtful.push_back(joint);
  for (const Joint& joint : cut) {
    if (joint[0].kind == PatchAtBar::Joined) JoinAll(joint);
    if (joint[0].kind == PatchAtBar::Doubtful) doubtful.push_back(joint);
  }
  SortByLength(doubtful);

  JoinDoubtful(doubtful, cut);
  for (const Joint& joint : open)
    if (!AreJoined(joint)) Part(joint);
}

void PieceFinder::JoinDoubtful(const Joints& doubtful, const Joints& cut) {
  std::set<int> open;
  for (const Joint& joint : doubtful)
    for (const PatchAtBar& entry : joint) open.insert(Find(entry.patch));
  PartedSets sets;
  for (const Joint& joint : cut)
    for (const PatchAtBar& entry : joint)
      if (const int set = Find(entry.patch); open.contains(set)) sets.Add(set, entry.bar, entry.side);
  for (const Joint& joint : doubtful) {
    std::set<std::pair<int, int>> known;  // sets and sides that were compared with all others
    for (const PatchAtBar& one : joint) {
      if (known.contains({Find(one.patch), one.side})) continue;
      for (const PatchAtBar& two : joint) {
        const int first = Find(one.patch), second = Find(two.patch);
        if (one.side != two.side || first == second || sets.AreParted(first, second)) continue;
        Join(first, second);
        // The larger set keeps its number, which may be either one, so the sides are merged into
        // the set that remains.
        const int joined = Find(first);
        sets.Join(joined, joined == first ? second : first);
      }
      known.emplace(Find(one.patch), one.side);
    }
  }
}

// Separates the patches at a bar that are in different sets now.
void PieceFinder::Part(const Joint& joint) {
  int* first = &_first[joint.data() - _patch.data()];
  std::vector<std::array<int, 3>> order;  // the former first one, set and rank
  for (int i = 0; i < std::ssize(joint); ++i) order.push_back({first[i], Find(joint[i].patch), i});
  std::ranges::sort(order);
  // Groups are split and never merged, so the order of the cutters doesn't matter. If four patches
  // all have the first rank 0 and are now in sets 7, 9, 7 and 9, they get 0, 1, 0 and 1. The rank
  // is sorted last, so each group starts with its lowest one.
  for (std::size_t i = 0, start = 0; i < order.size(); ++i) {
    if (order[i][0] != order[start][0] || order[i][1] != order[start][1]) start = i;
    first[order[i][2]] = order[start][2];
  }
}

bool PieceFinder::AreJoined(const Joint& joint) const {
  const int first = Find(joint[0].patch);
  return std::ranges::all_of(joint, [&](const PatchAtBar& entry) { return Find(entry.patch) == first; });
}

void PieceFinder::Join(int one, int two) {
  one = Find(one);
  two = Find(two);
  if (one == two) return;
  if (_size[one] < _size[two]) std::swap(one, two);
  // Only this one parent changes, and `Find` shortens no paths, so resetting it is enough to take
  // the join back.
  _parent[two] = one;
  _size[one] += _size[two];
  _roundOfPatch[one] = std::max(_roundOfPatch[one], _roundOfPatch[two]);
  _joined.push_back(two);
}

void PieceFinder::JoinAll(const Joint& joint) {
  for (const PatchAtBar& entry : joint) Join(joint[0].patch, entry.patch);
}

void PieceFinder::TakeBackJoins(std::size_t count) {
  // The latest join goes first, so that each parent is a root again and the sizes are those right
  // after that join.
  for (; _joined.size() > count; _joined.pop_back()) {
    const int patch = _joined.back();
    _size[_parent[patch]] -= _size[patch];
    _parent[patch] = patch;
  }
}

}  // namespace Arrangement
