/*
 * Answers geometric questions about the elements and tidies up after vertices were merged or bars
 * divided. Comparisons try rounded or grid coordinates first and turn to exact arithmetic where
 * rounding could change the answer. A point of the cut has no exact position stored; it is
 * computed again from the bars and planes in its name. Elements are matched by vertex numbers
 * alone, so merged vertices must have been renamed before equal and degenerate elements can be
 * found and removed. Divisions of a bar are kept once, from its lower vertex to its higher one,
 * and reversed for an element that runs the other way.
 */
#include "Band.h"

#include <algorithm>
#include <atomic>
#include <cassert>

#include "DividedElements.h"
#include "Outlines.h"

namespace Arrangement {

void SortBars(std::vector<Bar>& bars) {
  SortByKey(bars, [](Bar bar) { return bar.GetKey(); });
}

// Replaces all earlier divisions. Entries of a bar must be neighbours, since a second run of the
// same bar would overwrite the range of the first.
void BarDivisions::Set(std::span<const Entry> entries) {
  assert(std::ranges::is_sorted(entries, {},
                                [](const Entry& entry) { return std::pair(entry.bar.GetKey(), entry.point.share); }));
  _point = Tabulate(entries.size(), LongBlock, [&](int i) { return entries[i].point; });
  // Holds the start of each run and the end of the last: bars A, A, B give 0, 2, 3, so A gets the
  // range {0, 2} and B gets {2, 3}.
  const RawVector<int> run = FindRuns(entries, [](const Entry& one, const Entry& two) { return one.bar == two.bar; });
  _range = BarMap<std::pair<int, int>>(run.size());
  for (std::size_t i = 1; i < run.size(); ++i) _range[entries[run[i - 1]].bar] = {run[i - 1], run[i]};
}

// Gives an empty span for a bar that is not divided. The points run from the lower vertex to the
// higher one, whichever way the caller's element runs, and the span refers to memory that the next
// `Set` replaces.
std::span<const BarDivisions::Point> BarDivisions::operator[](Bar bar) const {
  const std::pair<int, int>* range = _point.empty() ? nullptr : _range.Find(bar);
  return range ? std::span(_point).subspan(range->first, range->second - range->first) : std::span<const Point>();
}

// Names refer to vertices on the grid and to planes through such vertices, not to other points of
// the cut, so one step of exact arithmetic is enough and rounding errors cannot build up.
ExactPoint Band::MakeExactPlace(const PointName& name) const {
  const auto& n = name.number;
  switch (name.kind) {
    case PointName::BarAndPlane: {
      const auto& corner = plane[n[2]];
      return MeetPlane(place[n[0]], place[n[1]], place[corner[0]], place[corner[1]], place[corner[2]]);
    }
    case PointName::TwoBars:
      return MeetLine(place[n[0]], place[n[1]], place[n[2]], place[n[3]]);
    case PointName::ThreePlanes:
      // Any corner fixes the position of a plane whose normal is known, so the first one is taken.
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

// Missing corners are replaced by the first one, which leaves the box as it is: a bar {4, 7, -1}
// is measured as 4, 7, 4. Reads `place` directly, so the vertices must be on the grid.
Box Band::GetBox(const Element& element, double margin) const {
  const auto [a, b, c] = element.vertex;
  const GridPoint &p = place[a], &q = place[b < 0 ? a : b], &r = place[c < 0 ? a : c];
  Box box;
  for (int axis = 0; axis < 3; ++axis)
    box.Add(axis, double(std::min(std::min(p[axis], q[axis]), r[axis])) - margin,
            double(std::max(std::max(p[axis], q[axis]), r[axis])) + margin);
  return box;
}

Checks::Corners Band::GetCorners(const Element& element) const {
  const auto getPoint = [&](int k) {
    const GridPoint& p = place[element.vertex[element.vertex[k] < 0 ? 0 : k]];
    return ZEOMathPoint(double(p[0]), double(p[1]), double(p[2]));
  };
  return {element.GetNbCorners(), {getPoint(0), getPoint(1), getPoint(2)}};
}

// The added margin turns borderline cases into false, which callers have to read as undecided.
bool Band::AreApart(const Element& one, const Element& two, double gap) const {
  return Checks::AreApart(GetCorners(one), GetCorners(two), gap + Limits::InDoubt);
}

// The elements must have a vertex in common, because the result of the search is used unchecked.
// If two triangles share a second vertex, the answer stays open, as the opposite bar then ends on
// the other triangle.
bool Band::AreApartBesideCommon(const Element& one, const Element& two, double gap) const {
  const int common = *std::ranges::find_first_of(one.vertex, two.vertex);
  const Checks::Corners a = GetCorners(one), b = GetCorners(two);
  if (!a.HasPlane() || !b.HasPlane()) return false;
  const auto getOpposite = [common](const Element& element, const Checks::Corners& corners) {
    // The bar opposite to corner k joins the next two corners in cyclic order: for k = 1 these are
    // corners 2 and 0.
    const auto k = std::ranges::find(element.vertex, common) - element.vertex.begin();
    const ZEOMathPoint &from = corners.at[(k + 1) % 3], &to = corners.at[(k + 2) % 3];
    return Checks::Corners{2, {from, to, from}};
  };
  return Checks::AreApart(getOpposite(one, a), b, gap + Limits::InDoubt) &&
         Checks::AreApart(a, getOpposite(two, b), gap + Limits::InDoubt);
}

BoxTree Band::MakeTree(double gap, const std::function<int(const Element&)>& getGroup) const {
  // Each box grows by half of the gap, so that two elements just one gap apart still have boxes
  // that touch: with a gap of 1, those ending at 3 and beginning at 4 both reach 3.5.
  const auto getItem = [&](int i) { return BoxTree::Item{GetBox(element[i], 0.5 * gap), getGroup(element[i])}; };
  BoxTree tree;
  tree.Build(
      element.size(), getItem, [&](int i) { return GetCorners(element[i]); }, gap + Limits::InDoubt,
      [&](int i) { return element[i].vertex; });
  return tree;
}

// Looks for a plane through the common vertex with the other corners of one triangle in front, and those of the other
// one behind.
bool Band::DoOnlyShareVertex(const Element& one, const Element& two) const {
  if (one.GetNbCorners() < 3 || two.GetNbCorners() < 3) return false;
  const auto common = std::ranges::find_first_of(one.vertex, two.vertex);
  if (common == one.vertex.end()) return false;
  // Returns unit directions from the common vertex to the two other corners. With unit length, the
  // difference of two directions is normal to the plane halfway between them.
  const auto getWays = [&](const std::array<int, 3>& vertex) {
    const auto getWay = [&](int to) {
      const Real3 direction = ToReal(place[to] - place[*common]);
      return (1 / std::sqrt(Dot(direction, direction))) * direction;
    };
    return std::pair(getWay(vertex[vertex[0] == *common ? 2 : 0]), getWay(vertex[vertex[1] == *common ? 2 : 1]));
  };
  const auto [a, b] = getWays(one.vertex);
  const auto [c, d] = getWays(two.vertex);
  // The plane halfway between the two directions that are nearest to each other.
  const Real3 normal = (Dot(a, c + d) > Dot(b, c + d) ? a : b) - (Dot(c, a + b) > Dot(d, a + b) ? c : d);
  // Directions must clear the plane by more than this, so that rounding cannot produce a false
  // yes. Triangles with a common bar fail, since its direction would have to lie both in front and
  // behind.
  constexpr double rounding = 1e-14;
  return std::min(Dot(normal, a), Dot(normal, b)) > rounding && std::max(Dot(normal, c), Dot(normal, d)) < -rounding;
}

int Band::Compare(int a, int b, int axis) const {
  if (a == b) return 0;
  const double difference = GetPlace(a)[axis] - GetPlace(b)[axis];
  // Rounded points are exact to 2^-11, so a difference of two is off by at most 2^-10 and a larger
  // one has the right sign. Two points on the grid need no such margin.
  if (std::fabs(difference) > 0x1p-10 || (IsOnGrid(a) && IsOnGrid(b))) return (difference > 0) - (difference < 0);
  const ExactPoint p = GetExactPlace(a), q = GetExactPlace(b);
  // Compares p.x / p.w with q.x / q.w without dividing. The sign is right only while the product
  // of both weights is positive.
  return (p.x[axis] * q.w - q.x[axis] * p.w).Sign();
}

int Band::GetTurn(const Projection& on, int a, int b, int c) const {
  if (IsOnGrid(a) && IsOnGrid(b) && IsOnGrid(c)) return Turn(on, place[a], place[b], place[c]);
  const Real3 p = GetPlace(a), q = GetPlace(b), r = GetPlace(c);
  // Zero from the filter means undecided, not in line, so only the exact computation below may
  // return 0 here.
  if (const int turn = GetClearTurn({p[on.u], p[on.v]}, {q[on.u], q[on.v]}, {r[on.u], r[on.v]}); turn != 0) return turn;
  return Turn(on, GetExactPlace(a), GetExactPlace(b), GetExactPlace(c));
}

// If bar {3, 8} is divided by 11 and then 12, going from 3 to 8 gives 3, 11, 12, 8, and from 8 to
// 3 gives 8, 12, 11, 3. An undivided bar gives just its two ends.
void BarDivisions::GetChain(int from, int to, std::vector<int>& chain) const {
  const auto points = (*this)[Bar(from, to)];
  chain.assign(1, from);
  for (const Point& point : points) chain.push_back(point.vertex);
  if (from > to) std::reverse(chain.begin() + 1, chain.end());
  chain.push_back(to);
}

// A counting sort. Counts are stored two places up, so that after summing, entry v + 1 is where
// vertex v begins. Filling moves it on to the end of v, which is the beginning of v + 1. With two
// elements at vertex 0 and one at vertex 1, the sums 0, 0, 2, 3 become 0, 2, 3, 3.
ElementsAtVertices::ElementsAtVertices(const Band& band, std::span<const int> elements)
    : _begin(band.GetNbVertices() + 2, 0) {
  for (int i : elements)
    for (int vertex : band.element[i].vertex)
      if (vertex >= 0) ++_begin[vertex + 2];
  for (std::size_t i = 1; i < _begin.size(); ++i) _begin[i] += _begin[i - 1];
  _element.resize(_begin.back());
  for (int i : elements)
    for (int vertex : band.element[i].vertex)
      if (vertex >= 0) _element[_begin[vertex + 1]++] = i;
}

// Triangles agree if the same vertex follows `one[0]` in both: {1, 2, 3} and {2, 3, 1} do, {1, 2,
// 3} and {1, 3, 2} do not. Bars have to match in order.
bool IsSameSense(const std::array<int, 3>& one, const std::array<int, 3>& two) {
  if (one[2] < 0) return one == two;
  for (int k = 0; k < 3; ++k)
    if (one[0] == two[k]) return one[1] == two[(k + 1) % 3];
  return false;
}

namespace {

// Returns whether the sources of an element cancel: they bound volumes, and each volume is entered as often as it is
// left. Sources in parts never cancel: where the faces around are missing, nothing else would show the volume.
bool DoCancel(std::span<const SourceTriangle> sources, std::span<const Operand> operands) {
  if (std::ranges::any_of(sources, [&](const auto& source) { return operands[source.operand].isPart; })) return false;
  const auto getVolumes = [&](const SourceTriangle& source) {
    const Operand& operand = operands[source.operand];
    const auto [front, behind] = operand.cell[operand.GetCell(source.triangle)].volume;
    return source.sign > 0 ? std::pair(front, behind) : std::pair(behind, front);
  };
  // Volumes are counted within one lump of one operand. Checking the front volumes is enough:
  // there are as many fronts as backs, so if each front volume balances, none is left that is only
  // behind. Two sources with volumes {0, 1} and opposite signs cancel; one alone does not.
  return std::ranges::all_of(sources, [&](const SourceTriangle& source) {
    const auto [volume, beyond] = getVolumes(source);
    const int lump = operands[source.operand].GetLump(source.triangle);
    int sum = 0;
    for (const SourceTriangle& other : sources)
      if (const auto [front, behind] = getVolumes(other);
          other.operand == source.operand && operands[other.operand].GetLump(other.triangle) == lump)
        sum += (front == volume) - (behind == volume);
    // A source with the same volume on both sides, or with none on either, bounds nothing and must
    // stay.
    return volume != beyond && sum == 0;
  });
}

// Returns pairs of the first element with some vertices and another one with the same vertices, sorted. Each element
// writes its number into a hash table, where the lowest one of equal elements remains.
RawVector<std::pair<int, int>> FindEqualElements(const Band& band, std::span<const Operand> operands) {
  const bool isAnyInside = std::ranges::any_of(operands, &Operand::isCutByItself);
  // Degenerate elements can be left out, since merging drops them anyway.
  const RawVector<int> candidates = Select(band.element.size(), LongBlock, [&](int i) {
    const auto& v = band.element[i].vertex;
    const bool isShared = band.shared[v[0]] || (v[1] >= 0 && band.shared[v[1]]) || (v[2] >= 0 && band.shared[v[2]]);
    return (isShared || isAnyInside || band.element[i].changed) && !band.element[i].IsDegenerate();
  });
  // At most half of the slots are ever taken, so each search ends at a free one or at its own
  // vertices. The power of two lets a mask wrap the slot number.
  RawVector<int> table = Repeat(std::bit_ceil(2 * candidates.size()), -1);
  const RawVector<std::size_t> slotOf = Tabulate(candidates.size(), 4 * ShortBlock, [&](int k) {
    const int i = candidates[k];
    const std::array<int, 3> key = GetSorted(band.element[i].vertex);
    for (std::size_t slot = Mix(Mix(Bar(key[0], key[1])) + std::uint64_t(key[2]));; ++slot) {
      const std::atomic_ref entry(table[slot &= table.size() - 1]);
      int known = -1;
      // On failure, `known` receives the element that holds the slot.
      if (entry.compare_exchange_strong(known, i)) return slot;
      // A slot once taken changes only to elements with the same vertices, so passing it by is
      // final, and equal elements all end in the same slot whatever the order of the threads.
      if (GetSorted(band.element[known].vertex) != key) continue;
      while (i < known && !entry.compare_exchange_weak(known, i)) continue;
      return slot;
    }
  });
  // Must wait until all elements are entered, because a lower number may replace the one in a slot
  // until then.
  auto equal = Collect<std::pair<int, int>>(candidates.size(), LongBlock, [&](int k, auto& list) {
    if (table[slotOf[k]] != candidates[k]) list.emplace_back(table[slotOf[k]], candidates[k]);
  });
  SortPairs(equal);
  return equal;
}

}  // namespace

void MergeEqualElements(Band& band, std::span<const Operand> operands, const SheetJoiner& joinSheets) {
  RawVector<Element>& elements = band.element;
  const RawVector<std::pair<int, int>> equal = FindEqualElements(band, operands);
  const RawVector<int> run = FindRuns(equal, [](const auto& one, const auto& two) { return one.first == two.first; });
  const auto getMerged = [&](int k) { return std::span(equal).subspan(run[k], run[k + 1] - run[k]); };
  const auto getSign = [&](const Element& kept, int merged) {
    return IsSameSense(kept.vertex, elements[merged].vertex) ? 1 : -1;
  };
  // The sources of all elements of each run, run by run.
  const RawVector<int> count = Tabulate(run.size() - 1, ShortBlock, [&](int k) {
    std::size_t sum = band.sources[elements[equal[run[k]].first].sources].size();
    for (const auto& [kept, merged] : getMerged(k)) sum += band.sources[elements[merged].sources].size();
    return static_cast<int>(sum);
  });
  const auto getCount = [&](int k) { return count[k]; };
  // Collects the lists in memory of their own before anything is added to `band.sources`, as
  // adding may move the storage that the spans read here refer to. Signs are turned to fit the
  // kept element, whose own sources keep theirs.
  const auto sources = Expand<SourceTriangle>(count.size(), ShortBlock, getCount, [&](int k, SourceTriangle* first) {
    const Element& kept = elements[equal[run[k]].first];
    SourceTriangle* end = std::ranges::copy(band.sources[kept.sources], first).out;
    for (const auto& [number, merged] : getMerged(k))
      for (const SourceTriangle& source : band.sources[elements[merged].sources])
        *end++ = {source.operand, source.triangle, source.sign * getSign(kept, merged)};
    std::sort(first, end);
  });
  // A byte for each element lets the parallel loop below set neighbouring flags independently.
  RawVector<unsigned char> dropped =
      Tabulate(elements.size(), LongBlock, [&](int i) -> unsigned char { return elements[i].IsDegenerate(); });
  // Runs have no elements in common, so they can be handled in parallel. The kept element stays
  // changed only if all merged ones are: a single unchanged one proves that the shape is that of
  // an operand's triangle.
  ForEach(count.size(), ShortBlock, [&](int k) {
    for (const auto& [kept, merged] : getMerged(k)) {
      dropped[merged] = 1;
      elements[kept].changed &= elements[merged].changed;
    }
  });
  const SourceTriangle* next = sources.data();
  // Stays sequential, since each step may append to the source lists and call `joinSheets`. `next`
  // moves on by the sources of each run, in the order in which they were laid out.
  for (std::size_t k = 0; k < count.size(); next += count[k++]) {
    const int number = equal[run[k]].first;
    Element& kept = elements[number];
    bool isWall = false;
    if (joinSheets && kept.GetNbCorners() == 3) {
      // Signs are relative to the kept element, so its own side is 1. The call may replace
      // `kept.sheet`.
      std::vector<SheetSide> sides{{kept.sheet, 1}};
      for (const auto& [first, merged] : getMerged(k)) sides.push_back({elements[merged].sheet, getSign(kept, merged)});
      isWall = joinSheets(kept, sides, kept.sheet);
    }
    // A wall between two regions is kept even if its sources cancel.
    if (const std::span allSources(next, count[k]); !isWall && DoCancel(allSources, operands))
      dropped[number] = 1;
    else
      kept.sources = band.sources.Add(allSources);
  }
  // Comes last, because the numbers in `equal` and `dropped` refer to the elements before removal.
  // Element numbers held elsewhere are out of date afterwards.
  RemoveIf(elements, [&](int i) { return dropped[i]; });
}

// Pieces keep the direction, sources and place in the order of their bar: {8, 3} with points 12
// and 11 on the way becomes {8, 12}, {12, 11}, {11, 3}.
void DivideWires(Band& band, const BarDivisions& divisions) {
  const bool isAny = std::any_of(band.element.begin(), band.element.end(),
                                 [](const Element& element) { return element.GetNbCorners() == 2; });
  if (!isAny || divisions.IsEmpty()) return;
  RawVector<Element> elements;
  std::vector<int> chain;
  for (const Element& element : band.element) {
    if (element.GetNbCorners() != 2) {
      elements.push_back(element);
      continue;
    }
    divisions.GetChain(element.vertex[0], element.vertex[1], chain);
    for (std::size_t i = 1; i < chain.size(); ++i) {
      elements.push_back(element);
      elements.back().vertex = {chain[i - 1], chain[i], -1};
      // A chain of two is the whole bar, which keeps its flag.
      elements.back().changed |= chain.size() > 2;
    }
  }
  band.element = std::move(elements);
}

// Can leave elements degenerate or equal to others, which `MergeEqualElements` then removes.
// `Find` only reads, so the elements can be handled in parallel; the -1 of a missing corner must
// not reach it, as it would be used as an index.
void RenameVertices(Band& band) {
  ForEach(band.element.size(), LongBlock, [&](int i) {
    for (int& vertex : band.element[i].vertex)
      if (vertex >= 0) vertex = band.Find(vertex);
  });
}

}  // namespace Arrangement
