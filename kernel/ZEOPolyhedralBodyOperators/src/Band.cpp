/*
 * Looks up the points that divide bars in a hash table, decides how points of the band lie to each
 * other, and merges elements that have the same vertices. Comparisons start from approximate
 * places and go on to exact ones only where the result is too close to zero. Merging compares
 * vertex numbers as they stand, so joined vertices have to be renamed before it.
 */
#include "Band.h"

#include <tbb/parallel_for.h>

#include <algorithm>

#include "Pieces.h"

namespace Arrangement {

// Returns the slot of the bar, or the free one where it belongs. The mask needs a table size that
// is a power of two, and without a free slot the search for an absent bar would not end. A slot
// counts as free while its `end` is 0.
std::size_t BarDivisions::GetSlot(Bar bar) const {
  std::size_t slot = Mix(bar) & (_slots.size() - 1);
  while (_slots[slot].end > 0 && _slots[slot].bar != bar) slot = (slot + 1) & (_slots.size() - 1);
  return slot;
}

// Entries of the same bar must be adjacent: if a bar came back later, its slot would be
// overwritten and its first points lost.
void BarDivisions::Set(const std::vector<Entry>& entries) {
  _point.clear();
  _slots.clear();
  std::size_t bars = 0;
  for (std::size_t i = 0; i < entries.size(); ++i) bars += i == 0 || entries[i].bar != entries[i - 1].bar;
  if (bars == 0) return;
  // At most half of the slots are used: 3 bars get 8.
  std::size_t size = 4;
  while (size < 2 * bars) size *= 2;
  _slots.resize(size);
  _point.reserve(entries.size());
  for (std::size_t i = 0; i < entries.size();) {
    Slot& slot = _slots[GetSlot(entries[i].bar)];
    slot.bar = entries[i].bar;
    slot.begin = static_cast<int>(_point.size());
    while (i < entries.size() && entries[i].bar == slot.bar) _point.push_back(entries[i++].point);
    slot.end = static_cast<int>(_point.size());
  }
}

std::span<const BarDivisions::Point> BarDivisions::operator[](Bar bar) const {
  if (_slots.empty()) return {};
  const Slot& slot = _slots[GetSlot(bar)];
  return {_point.data() + slot.begin, _point.data() + slot.end};
}

ExactPoint Band::MakeExactPlace(const PointName& name) const {
  const auto& n = name.number;
  // The kind decides how the numbers are read: those for bars and single points are indexes into
  // `place`, those for planes are indexes into `plane`.
  switch (name.kind) {
    case PointName::BarAndPlane: {
      const auto& corner = plane[n[2]];
      return MeetPlane(place[n[0]], place[n[1]], place[corner[0]], place[corner[1]], place[corner[2]]);
    }
    case PointName::TwoBars:
      return MeetLine(place[n[0]], place[n[1]], place[n[2]], place[n[3]]);
    case PointName::ThreePlanes:
      return MeetPlanes({GetNormal(n[0]), GetNormal(n[1]), GetNormal(n[2])},
                        {place[plane[n[0]][0]], place[plane[n[1]][0]], place[plane[n[2]][0]]});
    default:
      return MakeExact(place[n[0]]);
  }
}

Normal Band::GetNormal(int number) const {
  const auto& corner = plane[number];
  return Cross(place[corner[1]] - place[corner[0]], place[corner[2]] - place[corner[0]]);
}

int Band::Compare(int a, int b, int axis) const {
  if (a == b) return 0;
  const double difference = GetPlace(a)[axis] - GetPlace(b)[axis];
  if (std::fabs(difference) > 0x1p-10 || (IsOnGrid(a) && IsOnGrid(b))) return (difference > 0) - (difference < 0);
  const ExactPoint p = GetExactPlace(a), q = GetExactPlace(b);
  // Compares two fractions by cross-multiplication, which gives the right sign only if both `w`
  // have the same sign.
  return (p.x[axis] * q.w - q.x[axis] * p.w).Sign();
}

int Band::GetTurn(const Projection& on, int a, int b, int c) const {
  if (IsOnGrid(a) && IsOnGrid(b) && IsOnGrid(c)) return Turn(on, place[a], place[b], place[c]);
  const Real3 p = GetPlace(a), u = GetPlace(b) - p, v = GetPlace(c) - p;
  const double one = u[on.u] * v[on.v], two = u[on.v] * v[on.u];
  const double sum = std::fabs(u[on.u]) + std::fabs(u[on.v]) + std::fabs(v[on.u]) + std::fabs(v[on.v]);
  // Allows for an error of 2^-9 in each coordinate of `u` and `v`: that times the sum of their
  // sizes, plus 2 * 2^-18 = 2^-17 for the products of two errors. The last term covers the
  // rounding of the products. With u = (1, 0) and v = (0, 1), the bound is about 0.004 and the
  // difference 1, so no exact places are needed.
  const double bound = 0x1p-9 * sum + 0x1p-17 + 1e-15 * (std::fabs(one) + std::fabs(two));
  if (std::fabs(one - two) > bound) return one > two ? 1 : -1;
  return Turn(on, GetExactPlace(a), GetExactPlace(b), GetExactPlace(c));
}

void BarDivisions::GetChain(int from, int to, std::vector<int>& chain) const {
  const auto points = (*this)[Bar(from, to)];
  chain.assign(1, from);
  for (const Point& point : points) chain.push_back(point.vertex);
  // The points are stored from the lower vertex number to the higher one. From 7 to 3 with stored
  // points 10, 11, the chain becomes 7, 11, 10, 3.
  if (from > to) std::reverse(chain.begin() + 1, chain.end());
  chain.push_back(to);
}

namespace {

std::array<int, 3> GetSorted(std::array<int, 3> vertex) {
  std::sort(vertex.begin(), vertex.end());
  return vertex;
}

// Whether two elements with the same vertices also turn alike; bars run, points don't.
bool IsSameSense(const std::array<int, 3>& one, const std::array<int, 3>& two) {
  if (one[2] < 0) return one == two;
  // Triangles turn alike if the same corner follows the first one, wherever the list begins: (1,
  // 2, 3) matches (3, 1, 2) but not (1, 3, 2).
  for (int k = 0; k < 3; ++k)
    if (one[0] == two[k]) return one[1] == two[(k + 1) % 3];
  return false;
}

bool IsDegenerate(const Element& element) {
  // Unused corners are negative and must not count as equal to each other.
  const auto& v = element.vertex;
  return (v[1] >= 0 && v[0] == v[1]) || (v[2] >= 0 && (v[0] == v[2] || v[1] == v[2]));
}

// Only what bounds matter can cancel.
bool DoCancel(const std::vector<Source>& sources, std::span<const Operand> operands) {
  // Needs sources sorted by operand, because each run is summed on its own. Steps 1 and 1 with
  // signs 1 and -1 cancel; a sum other than 0 in a single operand keeps the element.
  for (std::size_t i = 0; i < sources.size();) {
    const int number = sources[i].operand;
    const Operand& operand = operands[number];
    int sum = 0;
    for (; i < sources.size() && sources[i].operand == number; ++i) {
      const int step = operand.cell[operand.GetCell(sources[i].triangle)].step;
      if (step == 0) return false;
      sum += step * sources[i].sign;
    }
    if (sum != 0) return false;
  }
  return true;
}

// For each element the first one with the same vertices.
std::vector<int> FindFirstEqual(const Band& band) {
  const int count = static_cast<int>(band.element.size());
  std::vector<int> first(count);
  std::vector<int> candidates;
  for (int i = 0; i < count; ++i) {
    first[i] = i;
    const auto& v = band.element[i].vertex;
    const bool isShared = band.shared[v[0]] && (v[1] < 0 || band.shared[v[1]]) && (v[2] < 0 || band.shared[v[2]]);
    if (isShared || band.element[i].changed) candidates.push_back(i);
  }
  std::size_t size = 4;
  while (size < 2 * candidates.size()) size *= 2;
  std::vector<int> table(size, -1);
  // Candidates come in ascending order, so the one that takes a slot has the lowest number of its
  // group.
  for (int i : candidates) {
    const auto key = GetSorted(band.element[i].vertex);
    std::size_t slot = Mix(Mix(Bar(key[0], key[1])) + std::uint64_t(key[2])) & (size - 1);
    while (table[slot] >= 0 && GetSorted(band.element[table[slot]].vertex) != key) slot = (slot + 1) & (size - 1);
    if (table[slot] < 0) table[slot] = i;
    first[i] = table[slot];
  }
  return first;
}

}  // namespace

void MergeEqualElements(Band& band, std::span<const Operand> operands, const SheetJoiner& joinSheets) {
  std::vector<Element>& elements = band.element;
  const std::vector<int> first = FindFirstEqual(band);
  std::vector<std::pair<int, int>> equal;
  std::vector<unsigned char> dropped(elements.size());
  for (std::size_t i = 0; i < elements.size(); ++i) {
    const bool isEqual = first[i] != static_cast<int>(i), isDegenerate = IsDegenerate(elements[i]);
    dropped[i] = isEqual || isDegenerate;
    // Elements with the same vertices are all degenerate or none is, so the kept one is never
    // degenerate here.
    if (isEqual && !isDegenerate) equal.emplace_back(first[i], static_cast<int>(i));
  }
  // Brings the members of each group together, for the loop below.
  std::sort(equal.begin(), equal.end());
  std::vector<Source> sources;
  std::vector<SheetSide> sides;
  for (std::size_t i = 0; i < equal.size();) {
    Element& kept = elements[equal[i].first];
    const auto own = band.sources[kept.sources];
    sources.assign(own.begin(), own.end());
    sides.assign(1, {kept.sheet, 1});
    for (const int group = equal[i].first; i < equal.size() && equal[i].first == group; ++i) {
      const Element& merged = elements[equal[i].second];
      const int sign = IsSameSense(kept.vertex, merged.vertex) ? 1 : -1;
      for (Source source : band.sources[merged.sources]) {
        // Sources of an element that turns the other way are reversed, to count relative to the
        // kept one.
        source.sign *= sign;
        sources.push_back(source);
      }
      // The result counts as changed only if all merged elements were.
      kept.changed &= merged.changed;
      sides.push_back({merged.sheet, sign});
    }
    std::sort(sources.begin(), sources.end());
    // A wall stays even if its sources cancel. Without a joiner there are no walls.
    const bool isWall = joinSheets && kept.GetNbCorners() == 3 && joinSheets(kept, sides, kept.sheet);
    if (!isWall && DoCancel(sources, operands))
      dropped[&kept - elements.data()] = 1;
    else
      kept.sources = band.sources.Add(sources);
  }
  // Closes the gaps in the old order. Element numbers from before are invalid afterwards.
  std::size_t count = 0;
  for (std::size_t i = 0; i < elements.size(); ++i)
    if (!dropped[i]) elements[count++] = elements[i];
  elements.resize(count);
}

void RenameVertices(Band& band) {
  // Each step writes only its own element, but `Find` runs on many threads at once and must not
  // write to the band without synchronisation.
  tbb::parallel_for(std::size_t(0), band.element.size(), [&](std::size_t i) {
    for (int& vertex : band.element[i].vertex)
      if (vertex >= 0) vertex = band.Find(vertex);
  });
}

}  // namespace Arrangement
