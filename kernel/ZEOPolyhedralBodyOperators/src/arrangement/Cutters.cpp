#include "Cutters.h"

#include <algorithm>

#include "ArrangementCore.h"
#include "CutSides.h"
#include "Leaves.h"
#include "MeetingLines.h"

namespace Arrangement {

Cutters::Cutters(const ZEOPolyArrangement::Core& core) : _core(core) {}
Cutters::~Cutters() = default;

int Cutters::GetOrientationOn(int patch, const Cutter& on) const {
  const std::vector<int>* leafOf = on.leaf < 0 ? nullptr : &_leaves.at(on.operand).ofCell;
  SourceTriangle only;
  for (const auto& source : _core.GetSourceTriangles(patch, only))
    if (source.operand == on.operand &&
        (!leafOf || (*leafOf)[_core.flat[on.operand].GetCell(source.triangle)] == on.leaf))
      return source.sign;
  return 0;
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
  for (int leaf = 0; std::ranges::find(leaves.ofCell, leaf) != leaves.ofCell.end(); ++leaf)
    leaves.all.emplace_back(number, leaf);
  return leaves.all;
}

// Calls `visit(i)` for the places that have the patch: 0 is the whole operand, i + 1 its leaf i.
template <class Visit>
void Cutters::VisitPlaces(int patch, int operand, Visit&& visit) const {
  const std::vector<int>& leafOf = _leaves.at(operand).ofCell;
  SourceTriangle only;
  for (const auto& source : _core.GetSourceTriangles(patch, only)) {
    if (source.operand != operand) continue;
    visit(0);
    if (!leafOf.empty()) visit(leafOf[_core.flat[operand].GetCell(source.triangle)] + 1);
  }
}

const Cutters::Place& Cutters::GetPlace(const Cutter& cutter) const {
  std::vector<Place>& places = _places[cutter.operand];
  if (places.empty()) places = FindPlaces(cutter.operand);
  return places[cutter.leaf + 1];
}

auto Cutters::FindPlaces(int operand) const -> std::vector<Place> {
  std::vector<Place> places(GetLeaves(operand).size() + 1);
  const bool hasWires = std::ranges::any_of(_core.operand[operand]->edge, &OperandBody::Edge::isFree);
  for (Place& place : places) place.hasWires = hasWires;
  // By patch: it lies on the operand. If there are many operands, few do.
  std::vector<unsigned char> isOwn(_core.regions.patch.size());
  for (int i = 0; i < std::ssize(_core.regions.patch); ++i)
    VisitPlaces(i, operand, [&](int place) {
      isOwn[i] = 1;
      if (places[place].patch.empty() || places[place].patch.back() != i) places[place].patch.push_back(i);
    });
  std::vector<std::pair<int, int>> around;  // place and half-edge of each triangle at a bar
  for (int i = 0; i < std::ssize(_core.bar); ++i) {
    around.clear();
    for (int use = _core.bar[i].beginUse; use < _core.bar[i].endUse; ++use)
      if (const int patch = _core.GetPatch(_core.regions.use[use]); isOwn[patch])
        VisitPlaces(patch, operand, [&](int place) { around.emplace_back(place, use); });
    std::ranges::sort(around);
    if (!around.empty()) AddBar(i, operand, around, places);
    if (hasWires)
      for (Place& place : places) place.bar.push_back(i);
  }
  for (Place& place : places) std::ranges::sort(place.end);
  std::ranges::sort(places[0].fold);
  return places;
}

// Adds a bar to the places around it. `around` has each of them with a half-edge, sorted.
void Cutters::AddBar(int number, int operand, std::span<const std::pair<int, int>> around,
                     std::vector<Place>& places) const {
  int nbBorders = 0;
  for (const ZEOPolyArrangement::Core::BarMark& mark : _core.GetMarks(_core.bar[number]))
    if (mark.operand == operand && _core.operand[operand]->edge[mark.edge].nbBorders != 2)
      nbBorders = std::max(nbBorders, _core.operand[operand]->edge[mark.edge].nbBorders);
  const auto [a, b] = _core.bar[number].bar;
  for (std::size_t begin = 0, end; begin < around.size(); begin = end) {
    const bool isWhole = around[begin].first == 0;
    Place& place = places[around[begin].first];
    for (end = begin; end < around.size() && around[end].first == around[begin].first; ++end)
      if (_core.bar[number].HasManyUses()) place.use.emplace_back(number, around[end].second);
    if (!place.hasWires) place.bar.push_back(number);
    // Where more than two faces meet, leaves end if they don't continue.
    if (nbBorders == 1 || (nbBorders > 2 && (isWhole || end - begin == 1)))
      place.end.insert(place.end.end(), {{a, number}, {b, number}});
    if (isWhole && end - begin > 2) place.fold.insert(place.fold.end(), {a, b});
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
  for (const Cutter& place : {one, two})
    for (const auto& [at, use] :
         std::ranges::equal_range(GetPlace(place).use, number, {}, [](const auto& entry) { return entry.first; }))
      numbers.push_back(use);
  std::ranges::sort(numbers);
  numbers.erase(std::ranges::unique(numbers).begin(), numbers.end());
  for (const int use : numbers) uses.push_back(_core.regions.use[use]);
  return uses;
}

bool Cutters::Place::EndsAt(int vertex) const {
  const auto found = std::ranges::lower_bound(end, std::pair(vertex, 0));
  return found != end.end() && found->first == vertex;
}
bool Cutters::Place::EndsAlong(const Bar& bar, int number) const {
  return std::ranges::binary_search(end, std::pair(bar.a, number));
}

auto Cutters::GetLeavesAt(int number, int operand) const -> std::vector<Cutter> {
  const std::vector<Cutter>& leaves = GetLeaves(operand);
  if (leaves.size() == 1 || GetPlace(operand).hasWires) return leaves;
  std::vector<Cutter> around;
  for (const BarUse& use : _core.GetUses(_core.bar[number]))
    VisitPlaces(_core.GetPatch(use), operand, [&](int place) {
      if (place > 0) around.push_back(leaves[place - 1]);
    });
  std::ranges::sort(around);
  around.erase(std::ranges::unique(around).begin(), around.end());
  return around;
}

const MeetingLines& Cutters::GetMeetingLines(const Cutter& one, const Cutter& two) const {
  const std::pair<Cutter, Cutter> operands = std::minmax(one, two);
  auto& lines = _meetingLines[operands];
  if (!lines) lines = std::make_unique<MeetingLines>(_core, operands.first, operands.second);
  return *lines;
}

const CutSides& Cutters::GetSides(int first, int cutter) const {
  if (_core.whole) return _core.whole->cutters.GetSides(first, cutter);
  auto& sides = _sides[{first, cutter}];
  if (!sides) sides = std::make_unique<CutSides>(_core, first, cutter);
  return *sides;
}

}  // namespace Arrangement
