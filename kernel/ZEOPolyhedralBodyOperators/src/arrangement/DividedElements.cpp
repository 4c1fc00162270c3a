#include "DividedElements.h"

namespace Arrangement {

DividedElements DividedElements::Join(const std::vector<DividedElements>& lists) {
  struct Offset {
    int area, triangle, outline;
  };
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

using Outline = std::vector<std::pair<Bar, bool>>;  // with each bar: whether it runs from a to b

Outline GetOutline(const DividedElements& pieces, const DividedElements::Area& area) {
  Outline outline;
  for (int i = area.beginOutline; i < area.endOutline; ++i) {
    const auto [a, b] = pieces.outline[i];
    outline.emplace_back(Bar(a, b), a < b);
  }
  std::sort(outline.begin(), outline.end());
  return outline;
}

// Returns 1 if both outlines have the same bars and run around them the same way, -1 if they run opposite ways, 0 if
// the bars differ.
int Compare(const Outline& one, const Outline& two) {
  if (one.size() != two.size()) return 0;
  int sense = 0;
  for (std::size_t i = 0; i < one.size(); ++i) {
    if (one[i].first != two[i].first) return 0;
    const bool single =
        (i == 0 || one[i - 1].first != one[i].first) && (i + 1 == one.size() || one[i + 1].first != one[i].first);
    if (single && sense == 0) sense = one[i].second == two[i].second ? 1 : -1;
  }
  return sense;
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
    const Outline outline = GetOutline(*this, area[first]);
    for (int j = run[k] + 1; j < run[k + 1]; ++j) {
      const int other = order[j].second;
      if (const int sense = Compare(outline, GetOutline(*this, area[other])); sense != 0)
        list.push_back({other, first, sense});
    }
  });
  int end = static_cast<int>(triangle.size());
  for (const Twin& twin : twins) {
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
      if (twins[i].sense < 0) std::swap((*next)[1], (*next)[2]);
    }
  });
}

void ReplaceElements(Band& band, const DividedElements& pieces) {
  if (pieces.area.empty()) return;
  const RawVector<int> run = FindRuns(pieces.area, [](const auto& a, const auto& b) { return a.element == b.element; });
  RawVector<std::span<const DividedElements::Area>> areasOf(band.element.size(),
                                                            std::span<const DividedElements::Area>());
  ForEach(run.size() - 1, LongBlock, [&](int i) {
    areasOf[pieces.area[run[i]].element] = std::span(pieces.area).subspan(run[i], run[i + 1] - run[i]);
  });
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
      elements.back().changed |= chain.size() > 2;
    }
  }
  band.element = std::move(elements);
}

}  // namespace Arrangement
