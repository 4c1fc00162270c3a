/*
 * Puts the triangles into which elements of a band were divided back in place of these elements.
 * Regions are ranges in two common lists, one of triangles and one of outline bars, so that
 * partial results can be appended by shifting the ranges. Regions with the same outline can be
 * made to share one triangulation, which has to happen before the triangles are copied into the
 * band. Elements with only two corners are divided separately, along the chains of their bars.
 */
#include "Pieces.h"

namespace Arrangement {

void Pieces::Append(const Pieces& other) {
  // The sizes are taken before anything is inserted: with 10 triangles here, a range from 2 to 5
  // becomes 12 to 15. The element of a region refers to the band and is not shifted.
  const int triangles = static_cast<int>(triangle.size()), bars = static_cast<int>(outline.size());
  for (Region added : other.region) {
    added.begin += triangles;
    added.end += triangles;
    added.beginOutline += bars;
    added.endOutline += bars;
    region.push_back(added);
  }
  triangle.insert(triangle.end(), other.triangle.begin(), other.triangle.end());
  outline.insert(outline.end(), other.outline.begin(), other.outline.end());
}

namespace {

using Outline = std::vector<std::pair<Bar, bool>>;  // with: runs from the lower end

Outline GetOutline(const Pieces& pieces, const Pieces::Region& region) {
  Outline outline;
  for (int i = region.beginOutline; i < region.endOutline; ++i) {
    const auto [a, b] = pieces.outline[i];
    outline.emplace_back(Bar(a, b), a < b);
  }
  // Sorting makes the outline independent of where it starts, so two can be compared bar by bar.
  std::sort(outline.begin(), outline.end());
  return outline;
}

// 1 when both run round the same bars in the same sense, -1 in opposite ones, 0 when the bars differ.
int Compare(const Outline& one, const Outline& two) {
  if (one.size() != two.size()) return 0;
  int sense = 0;
  for (std::size_t i = 0; i < one.size(); ++i) {
    if (one[i].first != two[i].first) return 0;
    // A bar that occurs more than once may run both ways and says nothing about the sense. If no
    // bar is single, the result stays 0, as if the outlines differed.
    const bool single =
        (i == 0 || one[i - 1].first != one[i].first) && (i + 1 == one.size() || one[i + 1].first != one[i].first);
    if (single && sense == 0) sense = one[i].second == two[i].second ? 1 : -1;
  }
  return sense;
}

}  // namespace

void Pieces::ShareTriangles() {
  std::vector<std::pair<std::uint64_t, int>> order;
  // A region with one triangle or none leaves no choice of how to divide it.
  for (std::size_t i = 0; i < region.size(); ++i)
    if (region[i].end > region[i].begin + 1) order.emplace_back(region[i].outlineHash, static_cast<int>(i));
  std::sort(order.begin(), order.end());
  for (std::size_t i = 0, next; i < order.size(); i = next) {
    for (next = i + 1; next < order.size() && order[next].first == order[i].first;) ++next;
    if (next == i + 1) continue;
    // Equal hashes only make candidates; the outlines decide. All are compared with the first of
    // the group, which has the lowest index, because the index settles ties in the sorting.
    const Region first = region[order[i].second];
    const Outline outline = GetOutline(*this, first);
    for (std::size_t j = i + 1; j < next; ++j) {
      Region& other = region[order[j].second];
      const int sense = Compare(outline, GetOutline(*this, other));
      if (sense == 0) continue;
      // The shared triangles are appended, and the former ones stay in the list without a region
      // that refers to them.
      other.begin = static_cast<int>(triangle.size());
      for (int t = first.begin; t < first.end; ++t) {
        std::array<int, 3> copy = triangle[t];
        // Exchanging two corners turns the triangle over: 1, 2, 3 becomes 1, 3, 2.
        if (sense < 0) std::swap(copy[1], copy[2]);
        triangle.push_back(copy);
      }
      other.end = static_cast<int>(triangle.size());
    }
  }
}

void ReplaceElements(Band& band, const Pieces& pieces) {
  std::vector<Element> elements;
  elements.reserve(band.element.size() + pieces.triangle.size());
  std::size_t next = 0;
  for (std::size_t i = 0; i < band.element.size(); ++i) {
    const Element& whole = band.element[i];
    // A single cursor walks along with the elements, so the regions must be ordered by element. A
    // divided element whose regions have no triangles disappears.
    const bool isDivided = next < pieces.region.size() && pieces.region[next].element == static_cast<int>(i);
    if (!isDivided) elements.push_back(whole);
    for (; next < pieces.region.size() && pieces.region[next].element == static_cast<int>(i); ++next)
      for (int t = pieces.region[next].begin; t < pieces.region[next].end; ++t)
        elements.push_back({pieces.triangle[t], whole.sources, whole.plane, true});
  }
  band.element = std::move(elements);
}

void DivideWires(Band& band, const BarDivisions& divisions) {
  const bool isAny = std::any_of(band.element.begin(), band.element.end(),
                                 [](const Element& element) { return element.GetNbCorners() == 2; });
  if (!isAny || divisions.IsEmpty()) return;
  std::vector<Element> elements;
  std::vector<int> chain;
  for (const Element& element : band.element) {
    if (element.GetNbCorners() != 2) {
      elements.push_back(element);
      continue;
    }
    // A chain of three vertices gives two wires, both marked as changed. A chain of one vertex
    // gives none, so the wire vanishes.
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
