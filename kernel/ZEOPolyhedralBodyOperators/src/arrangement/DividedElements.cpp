/*
 * Turns the pieces found by separate tasks into new elements of a band. Join strings the lists
 * together and shifts their index ranges, ShareTriangles gives areas with one outline the same
 * triangles, and ReplaceElements puts the pieces in place of the divided elements. Sharing has to
 * happen before replacing, which reads the final triangle ranges and changes the numbers of the
 * elements in the band.
 */
#include "DividedElements.h"

namespace Arrangement {

DividedElements DividedElements::Join(const std::vector<DividedElements>& lists) {
  struct Offset {
    int area, triangle, outline;
  };
  // Running totals: lists with 2 and 3 triangles give the offsets 0, 2 and 5, the last being the
  // total. So each task below writes only to its own range.
  std::vector<Offset> offset(1);
  for (const DividedElements& list : lists)
    offset.push_back({offset.back().area + static_cast<int>(list.area.size()),
                      offset.back().triangle + static_cast<int>(list.triangle.size()),
                      offset.back().outline + static_cast<int>(list.outline.size())});
  DividedElements all;
  all.area.resize(offset.back().area);
  all.triangle.resize(offset.back().triangle);
  all.outline.resize(offset.back().outline);
  ForEach(lists.size(), 16, [&](int i) {
    const auto [areas, triangles, bars] = offset[i];
    Area* next = all.area.data() + areas;
    for (const Area& area : lists[i].area)
      *next++ = {area.element,           area.begin + triangles, area.end + triangles, area.beginOutline + bars,
                 area.endOutline + bars, area.outlineHash};
    std::ranges::copy(lists[i].triangle, all.triangle.data() + triangles);
    std::ranges::copy(lists[i].outline, all.outline.data() + bars);
  });
  return all;
}

namespace {

using Outline = std::vector<std::array<int, 2>>;  // the bars around an area as they run, sorted

// With `sense` -1, all bars run the other way.
Outline GetOutline(const DividedElements& pieces, const DividedElements::Area& area, int sense) {
  Outline outline(pieces.outline.begin() + area.beginOutline, pieces.outline.begin() + area.endOutline);
  if (sense < 0) {
    for (auto& [a, b] : outline) std::swap(a, b);
  }
  // Sorted after the swap, so that outlines can be compared wherever their first bar was.
  std::sort(outline.begin(), outline.end());
  return outline;
}

}  // namespace

void DividedElements::ShareTriangles() {
  auto order = Collect<std::pair<std::uint64_t, int>>(area.size(), LongBlock, [&](int i, auto& list) {
    if (area[i].end > area[i].begin + 1) list.emplace_back(area[i].outlineHash, i);
  });
  SortByKey(order, [](const auto& entry) { return entry.first; });
  const RawVector<int> run = FindRuns(order, [](const auto& one, const auto& two) { return one.first == two.first; });
  struct Twin {
    int area, first, sense;
  };
  const auto twins = Collect<Twin>(run.size() - 1, ShortBlock, [&](int k, std::vector<Twin>& list) {
    if (run[k + 1] == run[k] + 1) return;
    const int first = order[run[k]].second;
    const Outline outline = GetOutline(*this, area[first], 1), reversed = GetOutline(*this, area[first], -1);
    for (int j = run[k] + 1; j < run[k + 1]; ++j) {
      const int other = order[j].second;
      const Outline around = GetOutline(*this, area[other], 1);
      // Equal hashes only make candidates. An outline that equals both directions gives 1 - 1 = 0,
      // like one that equals neither, and the area keeps its own triangles.
      if (const int sense = (around == outline) - (around == reversed); sense != 0)
        list.push_back({other, first, sense});
    }
  });
  int end = static_cast<int>(triangle.size());
  for (const Twin& twin : twins) {
    // The copy goes behind the existing triangles: with 10 of them and 3 to copy, the range
    // becomes 10 to 13. The old triangles stay in the list without an area. A first area is never
    // a twin itself, so its range holds.
    area[twin.area].begin = end;
    end += area[twin.first].end - area[twin.first].begin;
    area[twin.area].end = end;
  }
  triangle.resize(end);
  ForEach(twins.size(), ShortBlock, [&](int i) {
    const Area& first = area[twins[i].first];
    std::array<int, 3>* next = triangle.data() + area[twins[i].area].begin;
    for (int t = first.begin; t < first.end; ++t, ++next) {
      *next = triangle[t];
      // Swapping two corners turns the triangle over, to match an outline that runs the other way.
      if (twins[i].sense < 0) std::swap((*next)[1], (*next)[2]);
    }
  });
}

void ReplaceElements(Band& band, const DividedElements& pieces) {
  if (pieces.area.empty()) return;
  // Areas of one element must be neighbours in the list, since a second run would replace the
  // first in `areasOf`.
  const RawVector<int> run = FindRuns(pieces.area, [](const auto& a, const auto& b) { return a.element == b.element; });
  RawVector<std::span<const DividedElements::Area>> areasOf(band.element.size(),
                                                            std::span<const DividedElements::Area>());
  ForEach(run.size() - 1, LongBlock, [&](int i) {
    areasOf[pieces.area[run[i]].element] = std::span(pieces.area).subspan(run[i], run[i + 1] - run[i]);
  });
  // Must equal what is written below: 1 for an undivided element, 5 for one with areas of 2 and 3
  // triangles.
  const auto count = [&](int i) {
    int size = areasOf[i].empty() ? 1 : 0;
    for (const DividedElements::Area& area : areasOf[i]) size += area.end - area.begin;
    return size;
  };
  band.element = Expand<Element>(band.element.size(), 4 * ShortBlock, count, [&](int i, Element* next) {
    const Element& whole = band.element[i];
    if (areasOf[i].empty()) *next = whole;
    for (const DividedElements::Area& area : areasOf[i])
      for (int t = area.begin; t < area.end; ++t) *next++ = {pieces.triangle[t], whole.sources, whole.plane, true};
  });
}

}  // namespace Arrangement
