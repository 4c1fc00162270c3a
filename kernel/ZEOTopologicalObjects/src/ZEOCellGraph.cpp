/*
 * Builds a graph in which cells are connected through the lower cells they use, and divides it
 * into groups. Adding a cell records its uses and the joints they belong to; the searches only
 * read these arrays and refer to cells by their number in the order of adding. The searches that
 * deal with orientation cross a joint only if it has exactly two uses, while the plain grouping
 * crosses joints with more uses too. Signs are kept by the caller, and 0 there marks a cell that
 * no group has taken yet.
 */
#include "ZEOTopologicalObjects/ZEOCellGraph.h"

#include <algorithm>
#include <unordered_set>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"

namespace {

constexpr int None = -1;

// Sorts the numbers and removes equal ones. Numbers that fill much of their range are marked in an array over it, which
// takes linear time.
void SortDistinct(std::vector<int>& numbers) {
  // Needs at least one number; the callers pass groups that contain at least their first cell.
  const auto [lowest, highest] = std::ranges::minmax(numbers);
  const std::size_t range = highest - lowest + 1;
  if (numbers.size() < 64 || range > 16 * numbers.size()) return std::sort(numbers.begin(), numbers.end());
  std::vector<char> isThere(range);
  for (const int number : numbers) isThere[number - lowest] = 1;
  numbers.clear();
  for (int number = lowest; number <= highest; ++number) {
    if (isThere[number - lowest]) numbers.push_back(number);
  }
}

}  // namespace

void ZEOCellGraph::AddCell(ZEOCell& cell) {
  const int firstUse = static_cast<int>(_Uses.size());
  // The cell must be in the list before its uses are visited, since `AddUse` takes the last cell
  // as their owner. Its uses are consecutive, and the end is set once they are known.
  _Cells.push_back({&cell, firstUse, firstUse});
  ZEOForEachLowerUse(cell, [this](ZEOCell& lower, int side) {
    if (side != 0) return AddUse(lower, static_cast<short>(side));
    // If no other cell uses this lower cell, its two uses connect the cell to itself with turn -1
    // * 1 * -1 = 1, which never contradicts.
    AddUse(lower, 1);  // the cell lies on both sides of it
    AddUse(lower, -1);
  });
  _Cells.back().endOfUses = static_cast<int>(_Uses.size());
}

void ZEOCellGraph::AddUse(const ZEOCell& lower, short side) {
  // The map holds the joint's number plus 1, so that the 0 of a new entry means that there is no
  // joint yet.
  int& rank = _JointOfCell[lower];
  if (rank == 0) {
    _Joints.push_back({&lower, 0, {}});
    rank = static_cast<int>(_Joints.size());
  }
  const int number = rank - 1;
  Joint& joint = _Joints[number];
  // Two uses are enough to find a neighbour; the count goes on, so that joints with three or more
  // are recognised.
  if (joint.nbUses < 2) joint.uses[joint.nbUses] = static_cast<int>(_Uses.size());
  ++joint.nbUses;
  _Uses.push_back({static_cast<int>(_Cells.size()) - 1, number, side});
}

int ZEOCellGraph::GetOtherUse(int use) const {
  const Joint& joint = _Joints[_Uses[use].joint];
  // A border has one use, and where three or more meet there is no unique neighbour. The other use
  // may belong to the same cell, as with a closed edge.
  if (joint.nbUses != 2) return None;
  return joint.uses[0] == use ? joint.uses[1] : joint.uses[0];
}

// Neighbouring faces run through their common edge in opposite directions, and where one edge ends, the next one
// starts. Volumes always have orientation 1.
int ZEOCellGraph::GetTurn(int use, int otherUse) const {
  // With sides 1 and 1 the turn is -1, so one of the two cells must be reversed; with 1 and -1 it
  // is 1.
  return GetCell(_Uses[use].cell).GetDimension() < 3 ? -_Uses[use].side * _Uses[otherUse].side : 1;
}

bool ZEOCellGraph::CollectGroup(int first, std::vector<int>& group, std::vector<short>& signs) const {
  bool fits = true;
  group = {first};
  signs[first] = 1;
  // The group grows while it is traversed, so an index is used instead of iterators. Signs are
  // relative to the first cell. A contradiction, as on a one-sided surface, changes the result but
  // doesn't end the search, so the group is complete even then.
  for (std::size_t k = 0; k < group.size(); ++k) {
    const int cell = group[k];
    for (int use = _Cells[cell].firstUse; use < _Cells[cell].endOfUses; ++use) {
      const int otherUse = GetOtherUse(use);
      if (otherUse == None) continue;
      const int neighbour = _Uses[otherUse].cell, sign = signs[cell] * GetTurn(use, otherUse);
      if (signs[neighbour] == 0) {
        signs[neighbour] = static_cast<short>(sign);
        group.push_back(neighbour);
      } else if (signs[neighbour] != sign) {
        fits = false;
      }
    }
  }
  SortDistinct(group);
  return fits;
}

void ZEOCellGraph::CollectFittingGroup(int first, std::span<const short> given, std::vector<int>& group,
                                       std::vector<short>& signs) const {
  std::unordered_set<int> members{first};
  group = {first};
  signs[first] = given[first];
  // Tests a candidate against all members it touches, not just the one it was reached from. Given
  // 1 and 1 with sides 1 and 1, the turn is -1 and the candidate is refused. `None` is never a
  // member, so it isn't used as an index.
  const auto doesFit = [&](int cell) {
    for (int use = _Cells[cell].firstUse; use < _Cells[cell].endOfUses; ++use) {
      const int otherUse = GetOtherUse(use), other = otherUse == None ? None : _Uses[otherUse].cell;
      if (members.contains(other) && given[other] != given[cell] * GetTurn(use, otherUse)) return false;
    }
    return true;
  };
  for (std::size_t k = 0; k < group.size(); ++k) {
    for (int use = _Cells[group[k]].firstUse; use < _Cells[group[k]].endOfUses; ++use) {
      const int otherUse = GetOtherUse(use), neighbour = otherUse == None ? None : _Uses[otherUse].cell;
      // A refused cell keeps sign 0 and can thus start or join another group.
      if (neighbour == None || signs[neighbour] != 0 || !doesFit(neighbour)) continue;
      signs[neighbour] = given[neighbour];
      members.insert(neighbour);
      group.push_back(neighbour);
    }
  }
  SortDistinct(group);
}

void ZEOCellGraph::SortChain(std::vector<int>& edges, const std::vector<short>& orientations) const {
  // An edge with orientation -1 is run through backwards, so its successor is at its start. The
  // orientations must agree along the chain, otherwise the walks below may not return to the edge
  // that stops them.
  const auto getNext = [&](int edge) { return GetNeighbourAtEnd(edge, static_cast<short>(-orientations[edge])); };
  const auto getPrevious = [&](int edge) { return GetNeighbourAtEnd(edge, orientations[edge]); };
  const int first = edges.front();
  int start = first;
  // Goes back to the open end of the chain, or once around a closed one, which then starts at the
  // first listed edge. If edge 2 precedes 0 and 0 precedes 1, the list 0, 1, 2 becomes 2, 0, 1.
  for (int edge = getPrevious(first); edge != None; edge = getPrevious(edge)) {
    start = edge;
    if (edge == first) break;
  }
  edges.clear();
  for (int edge = start; edge != None; edge = getNext(edge)) {
    if (edge == start && !edges.empty()) break;
    edges.push_back(edge);
  }
}

// Returns the neighbour at the start (1) or the end (-1) of an edge.
int ZEOCellGraph::GetNeighbourAtEnd(int edge, short end) const {
  for (int use = _Cells[edge].firstUse; use < _Cells[edge].endOfUses; ++use) {
    if (_Uses[use].side != end) continue;
    const int otherUse = GetOtherUse(use);
    return otherUse == None ? None : _Uses[otherUse].cell;
  }
  return None;
}

std::vector<std::vector<int>> ZEOCellGraph::GetConnectedGroups(const ZEOSetOfPtr& cuts) const {
  ZEODisjointSets sets(GetNbCells());
  for (const Use& use : _Uses) {
    const Joint& joint = _Joints[use.joint];
    // Joining each use with the first one connects all cells at the joint, however many: uses by
    // cells 2, 5 and 7 join 5 and 7 to 2. Lower cells in `cuts` connect nothing.
    if (!cuts.Contains(joint.cell)) sets.Join(use.cell, _Uses[joint.uses[0]].cell);
  }
  std::vector<std::vector<int>> groups;
  std::vector<int> groupOfLowest(_Cells.size(), None);
  // Ascending order puts the groups in the order of their lowest cell and sorts the cells within
  // each; a cell without connections forms its own group.
  for (int cell = 0; cell < GetNbCells(); ++cell) {
    int& group = groupOfLowest[sets.Find(cell)];
    if (group == None) {
      group = static_cast<int>(groups.size());
      groups.emplace_back();
    }
    groups[group].push_back(cell);
  }
  return groups;
}
