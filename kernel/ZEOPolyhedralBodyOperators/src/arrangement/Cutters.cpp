/*
 * Works out, for an operand or one of its leaves, which patches and bars it covers, where it ends,
 * and how patches face on it. Results are computed at the first request and kept in mutable maps,
 * so const calls may write to shared state. Leaves come first: GetLeaves fills the cell table that
 * VisitExtents and orientation by leaf look up with at(), which throws without it. FindExtents
 * then goes over patches and bars once per operand, and queries at a bar or vertex search its
 * sorted lists.
 */
#include "Cutters.h"

#include <algorithm>

#include "ArrangementCore.h"
#include "CutSides.h"
#include "Leaves.h"
#include "MeetingLines.h"

namespace Arrangement {

Cutters::Cutters(const ZEOPolyArrangement::Core& core) : _core(core) {}
// Defined here because the header only declares CutSides and MeetingLines, and unique_ptr needs
// the complete types to delete them.
Cutters::~Cutters() = default;

int Cutters::GetOrientationOn(int patch, const Cutter& on) const {
  const std::vector<int>* leafOf = on.leaf < 0 ? nullptr : &_leaves.at(on.operand).ofCell;
  SourceTriangle only;
  int first = 0, sum = 0;
  for (const auto& source : _core.GetSourceTriangles(patch, only))
    if (source.operand == on.operand &&
        (!leafOf || (*leafOf)[_core.flat[on.operand].GetCell(source.triangle)] == on.leaf)) {
      if (first == 0) first = source.sign;
      sum += source.sign;
    }
  // Signs 1, 1, -1 sum to 1 and give 1. Signs -1, 1 cancel, so the first one decides and gives -1.
  // Without a source, `first` is still 0.
  return sum == 0 ? first : sum > 0 ? 1 : -1;
}

std::vector<signed char> Cutters::GetOrientationsOn(int number) const {
  std::vector<signed char> orientation;
  for (int i = 0; i < std::ssize(_core.regions.patch); ++i)
    orientation.push_back(static_cast<signed char>(GetOrientationOn(i, number)));
  return orientation;
}

auto Cutters::GetLeaves(int number) const -> const std::vector<Cutter>& {
  const auto [found, isNew] = _leaves.try_emplace(number);
  Leaves& leaves = found->second;
  if (!isNew) return leaves.all;
  leaves.ofCell = FindLeaves(*_core.operand[number]);
  if (leaves.ofCell.empty()) leaves.all.push_back(number);
  // Counts up until a number is absent, so leaves must be numbered from 0 without gaps: cells {0,
  // 1, 0, 2} give leaves 0, 1 and 2.
  for (int leaf = 0; std::ranges::find(leaves.ofCell, leaf) != leaves.ofCell.end(); ++leaf)
    leaves.all.emplace_back(number, leaf);
  return leaves.all;
}

// Calls `visit(i)` for the extents that have the patch: 0 is the whole operand, i + 1 its leaf i.
template <class Visit>
void Cutters::VisitExtents(int patch, int operand, Visit&& visit) const {
  const std::vector<int>& leafOf = _leaves.at(operand).ofCell;
  SourceTriangle only;
  // A patch with several layers of the operand visits the same extent once per layer, so visitors
  // must cope with repeats.
  for (const auto& source : _core.GetSourceTriangles(patch, only)) {
    if (source.operand != operand) continue;
    visit(0);
    if (!leafOf.empty()) visit(leafOf[_core.flat[operand].GetCell(source.triangle)] + 1);
  }
}

const Cutters::Extent& Cutters::GetExtent(const Cutter& cutter) const {
  std::vector<Extent>& extents = _extents[cutter.operand];
  if (extents.empty()) extents = FindExtents(cutter.operand);
  return extents[cutter.leaf + 1];
}

auto Cutters::FindExtents(int operand) const -> std::vector<Extent> {
  // GetLeaves has to run before VisitExtents, which reads its table. An operand without leaves
  // gets a second extent that no patch visits.
  std::vector<Extent> extents(GetLeaves(operand).size() + 1);
  const bool hasWires = std::ranges::any_of(_core.operand[operand]->edge, &OperandBody::Edge::isFree);
  for (Extent& extent : extents) extent.hasWires = hasWires;
  // By patch: it lies on the operand. If there are many operands, few do.
  std::vector<unsigned char> isOwn(_core.regions.patch.size());
  for (int i = 0; i < std::ssize(_core.regions.patch); ++i)
    VisitExtents(i, operand, [&](int extent) {
      isOwn[i] = 1;
      // Patches come in ascending order, so a look at the last one is enough to keep out repeats.
      if (extents[extent].patch.empty() || extents[extent].patch.back() != i) extents[extent].patch.push_back(i);
    });
  std::vector<std::pair<int, int>> around;  // extent and half-edge of each triangle at a bar
  for (int i = 0; i < std::ssize(_core.bar); ++i) {
    around.clear();
    for (int use = _core.bar[i].beginUse; use < _core.bar[i].endUse; ++use)
      if (const int patch = _core.GetPatch(_core.regions.use[use]); isOwn[patch])
        VisitExtents(patch, operand, [&](int extent) { around.emplace_back(extent, use); });
    std::ranges::sort(around);
    if (!around.empty()) AddBar(i, operand, around, extents);
    // With wires, each extent gets every bar here, and AddBar leaves the list alone so that none
    // comes twice.
    if (hasWires)
      for (Extent& extent : extents) extent.bar.push_back(i);
  }
  for (Extent& extent : extents) std::ranges::sort(extent.end);
  std::ranges::sort(extents[0].fold);
  return extents;
}

// Adds a bar to the extents around it. `around` has each of them with a half-edge, sorted.
void Cutters::AddBar(int number, int operand, std::span<const std::pair<int, int>> around,
                     std::vector<Extent>& extents) const {
  // Stays 0 if all edges of the operand on this bar have two borders. Otherwise it is the largest
  // other count, so 1 and 3 give 3.
  int nbBorders = 0;
  for (const ZEOPolyArrangement::Core::BarMark& mark : _core.GetMarks(_core.bar[number]))
    if (mark.operand == operand && _core.operand[operand]->edge[mark.edge].nbBorders != 2)
      nbBorders = std::max(nbBorders, _core.operand[operand]->edge[mark.edge].nbBorders);
  const auto [a, b] = _core.bar[number].bar;
  for (std::size_t begin = 0, end; begin < around.size(); begin = end) {
    const bool isWhole = around[begin].first == 0;
    Extent& extent = extents[around[begin].first];
    // Bars come by ascending number and `around` is sorted, so `use` is already in order for the
    // binary search in GetUsesOn.
    for (end = begin; end < around.size() && around[end].first == around[begin].first; ++end)
      if (_core.bar[number].HasManyUses()) extent.use.emplace_back(number, around[end].second);
    if (!extent.hasWires) extent.bar.push_back(number);
    // Where more than two faces meet, leaves end if they don't continue.
    if (nbBorders == 1 || (nbBorders > 2 && (isWhole || end - begin == 1)))
      extent.end.insert(extent.end.end(), {{a, number}, {b, number}});
    if (isWhole && end - begin > 2) extent.fold.insert(extent.fold.end(), {a, b});
  }
}

auto Cutters::GetUsesOn(int number, const Cutter& one, const Cutter& two) const -> Uses {
  Uses uses;
  if (!_core.bar[number].HasManyUses()) {
    for (const BarUse& use : _core.GetUses(_core.bar[number]))
      if (const int patch = _core.GetPatch(use);
          GetOrientationOn(patch, one) != 0 || (two != one && GetOrientationOn(patch, two) != 0))
        uses.push_back(use);
    return uses;
  }
  std::vector<int> numbers;
  for (const Cutter& cutter : {one, two})
    for (const auto& [at, use] :
         std::ranges::equal_range(GetExtent(cutter).use, number, {}, [](const auto& entry) { return entry.first; }))
      numbers.push_back(use);
  // Both cutters may list the same half-edge, and they do if they are equal. Sorting lets unique
  // drop the repeats.
  std::ranges::sort(numbers);
  numbers.erase(std::ranges::unique(numbers).begin(), numbers.end());
  for (const int use : numbers) uses.push_back(_core.regions.use[use]);
  return uses;
}

bool Cutters::Extent::EndsAt(int vertex) const {
  // Bar numbers start at 0, so (5, 0) finds the first entry of vertex 5, such as (5, 2).
  const auto found = std::ranges::lower_bound(end, std::pair(vertex, 0));
  return found != end.end() && found->first == vertex;
}
bool Cutters::Extent::EndsAlong(const Bar& bar, int number) const {
  // AddBar enters a border bar at both of its ends, so one end is enough to look it up.
  return std::ranges::binary_search(end, std::pair(bar.a, number));
}

auto Cutters::GetLeavesAt(int number, int operand) const -> std::vector<Cutter> {
  const std::vector<Cutter>& leaves = GetLeaves(operand);
  if (leaves.size() == 1 || GetExtent(operand).hasWires) return leaves;
  std::vector<Cutter> around;
  for (const BarUse& use : _core.GetUses(_core.bar[number]))
    VisitExtents(_core.GetPatch(use), operand, [&](int extent) {
      if (extent > 0) around.push_back(leaves[extent - 1]);
    });
  std::ranges::sort(around);
  around.erase(std::ranges::unique(around).begin(), around.end());
  return around;
}

const MeetingLines& Cutters::GetMeetingLines(const Cutter& one, const Cutter& two) const {
  // Sorted and copied, so both orders share one entry. The leaf counts before the operand: the
  // whole operand 5 comes before leaf 0 of operand 2.
  const std::pair<Cutter, Cutter> operands = std::minmax(one, two);
  auto& lines = _meetingLines[operands];
  if (!lines) lines = std::make_unique<MeetingLines>(_core, operands.first, operands.second);
  return *lines;
}

const CutSides& Cutters::GetSides(int first, int cutter) const {
  // The numbers are passed on unchanged, so they must mean the same operands in both cores.
  if (_core.whole) return _core.whole->cutters.GetSides(first, cutter);
  auto& sides = _sides[{first, cutter}];
  if (!sides) sides = std::make_unique<CutSides>(_core, first, cutter);
  return *sides;
}

}  // namespace Arrangement
