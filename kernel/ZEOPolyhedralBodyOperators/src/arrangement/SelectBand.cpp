#include <algorithm>
#include <atomic>
#include <cmath>
#include <map>
#include <numeric>

#include "Band.h"
#include "CellGrid.h"
#include "Outlines.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

namespace Arrangement {

namespace {

// Returns the box of all places where two operands may meet. With `isOnFirst`, where the first one may meet another.
ZEOMathBox GetCommonBox(const std::vector<ZEOMathBox>& boxes, double margin, bool isOnFirst = false) {
  ZEOMathBox common;
  for (std::size_t i = 0; i < (isOnFirst ? 1 : boxes.size()); ++i)
    for (std::size_t j = i + 1; j < boxes.size(); ++j) {
      ZEOMathBox both = boxes[i];
      both.Inflate(margin);
      both.Clip(boxes[j]);
      common.Add(both);
    }
  common.Inflate(margin);
  return common;
}

// Returns the triangles that are near another lump, for the lumps that are flagged in `isAsked`.
RawVector<int> SelectNearOtherLumps(const Operand& operand, double margin, std::span<const unsigned char> isAsked) {
  const RawVector<int> lumpOf = Tabulate(operand.nbTriangles, LongBlock, [&](int i) { return operand.GetLump(i); });
  std::vector<ZEOMathBox> boxes(operand.nbLumps);
  for (int i = 0; i < operand.nbTriangles; ++i)
    for (const int vertex : operand.corner[i])
      if (vertex >= 0 && isAsked[lumpOf[i]]) boxes[lumpOf[i]].Add(operand.position[vertex]);
  std::erase_if(boxes, [](const ZEOMathBox& box) { return box.IsEmpty(); });

  ZEOMathBox common;
  ZEOBoxTree tree;
  const std::vector<int> order = tree.Build(boxes);
  // Thousands of lumps may all meet around one line: most pairs of them add nothing.
  const auto areToAdd = [&](const ZEOMathBox& one, const ZEOMathBox& two) {
    return one.IsIntersecting(two, margin) && !common.IsContaining(GetCommonBox({one, two}, margin));
  };
  tree.ForEachOwnPair(areToAdd, [&](int one, int two) {
    common.Add(GetCommonBox({boxes[order[one]], boxes[order[two]]}, margin));
  });
  const GroupedElements elements{{operand.position, std::size_t(operand.nbVertices)},
                                 {operand.corner, std::size_t(operand.nbTriangles)},
                                 0,
                                 lumpOf};
  RawVector<int> near = SelectNearOthers({&elements, 1}, common, margin)[0];
  RemoveIf(near, [&](int i) { return operand.corner[near[i]][2] < 0 || !isAsked[lumpOf[near[i]]]; });
  return near;
}

// Returns whether a bar of triangle `one` lies on triangle `two` over more than `length`, as some do where faces
// coincide.
bool HasBarOn(const Checks::Corners& one, const Checks::Corners& two, double reach, double length) {
  const ZEOMathVector normal = two.GetNormal();
  for (int k = 0; k < 3; ++k) {
    const ZEOMathPoint &start = one.at[k], &end = one.GetEnd(k);
    double from = 0, to = 1;  // the part of the bar that lies there
    const auto keepBelow = [&](const ZEOMathPoint& origin, const ZEOMathVector& up) {
      const double limit = reach * up.Norm(), atStart = (start - origin) * up - limit,
                   atEnd = (end - origin) * up - limit;
      if (std::max(atStart, atEnd) <= 0) return;
      const double share = atStart / (atStart - atEnd);
      if (atStart > 0) from = atEnd > 0 ? 1 : std::max(from, share);
      if (atEnd > 0) to = std::min(to, share);
    };
    keepBelow(two.at[0], normal);
    keepBelow(two.at[0], -1 * normal);
    for (int side = 0; side < 3; ++side) keepBelow(two.at[side], two.GetBar(side) ^ normal);
    if ((to - from) * start.DistanceTo(end) > length) return true;
  }
  return false;
}

// Returns whether two triangles pass through each other, by more than `depth`.
bool DoCross(const Checks::Corners& one, const Checks::Corners& two, double depth) {
  return !Checks::AreApart(one, two, -depth);
}

// Returns on which sides of the plane of `two` the triangle `one` lies: 1 in front, 2 behind, 3 on both, 0 in the
// plane.
int GetSides(const Checks::Corners& one, const Checks::Corners& two, double reach) {
  ZEOMathVector normal = two.GetNormal();
  normal.Normalize();
  int sides = 0;
  for (const ZEOMathPoint& corner : one.at) {
    const double height = (corner - two.at[0]) * normal;
    if (std::abs(height) > reach) sides |= height > 0 ? 1 : 2;
  }
  return sides;
}

// Two triangles of different lumps with a line in common, and on which sides of each the other one lies.
struct Touch {
  std::array<int, 2> triangle, lump, sides;
};

// Returns whether surfaces cross where both have bars. Each has triangles on both sides of the other one then.
bool DoCrossAlongBars(std::span<const Touch> touches) {
  std::map<std::pair<int, int>, int> sides;  // by triangle and other lump
  const auto getSides = [&](const Touch& touch, int k) -> int& {
    return sides[{touch.triangle[k], touch.lump[1 - k]}];
  };
  for (const Touch& touch : touches)
    for (const int k : {0, 1}) getSides(touch, k) |= touch.sides[k];
  return std::ranges::any_of(touches,
                             [&](const Touch& touch) { return getSides(touch, 0) == 3 && getSides(touch, 1) == 3; });
}

// Numbers the corners of some triangles. Corners that coincide get the same number.
std::vector<std::array<int, 3>> NumberPlaces(const Operand& operand, std::span<const int> triangles) {
  struct Corner {
    std::array<double, 3> place;
    int number;
  };
  std::vector<Corner> corners;
  for (const int triangle : triangles)
    for (const int vertex : operand.corner[triangle]) {
      const ZEOMathPoint& place = operand.position[vertex];
      corners.push_back({{place.GetX(), place.GetY(), place.GetZ()}, static_cast<int>(corners.size())});
    }
  std::ranges::sort(corners, {}, &Corner::place);
  std::vector<std::array<int, 3>> numbers(triangles.size());
  for (std::size_t i = 0, first = 0; i < corners.size(); ++i) {
    if (corners[i].place != corners[first].place) first = i;
    numbers[corners[i].number / 3][corners[i].number % 3] = static_cast<int>(first);
  }
  return numbers;
}

// Returns whether triangles near other lumps cross. In solids, a line in common is enough.
bool HaveContacts(const Operand& operand, double margin, std::span<const int> near) {
  // Points are joined up to the own reach. With twice as much, parts of a tool also meet where they only touch in a
  // corner, and get a common vertex there.
  const double ownReach = operand.GetOwnReach() * margin,
               reach = operand.isTool ? ownReach : ownReach / Limits::FarthestMove;
  // Where parts only touch in a corner, slanting bars are within reach as well. With less, solids get a common vertex
  // there; with more, thin parts that cross keep a wall inside.
  const double length = operand.isTool ? margin : std::max(margin, operand.isSurface ? 10 * ownReach : 4 * reach);
  const ZEOMathPoint origin = operand.position[operand.corner[near[0]][0]];
  const auto getCorners = [&](int i) {
    Checks::Corners corners;
    for (const int vertex : operand.corner[near[i]]) corners.Add(ZEOMathPoint() + (operand.position[vertex] - origin));
    return corners;
  };
  const auto getItem = [&](int i) {
    BoxTree::Item item{{}, operand.GetLump(near[i])};
    for (const ZEOMathPoint& corner : getCorners(i).at)
      for (int axis = 0; axis < 3; ++axis)
        item.box.Add(axis, corner.GetCoord(axis) - reach, corner.GetCoord(axis) + reach);
    return item;
  };
  BoxTree::GetVertices getVertices;
  if (constexpr int Many = 100; operand.nbLumps > Many)  // thousands of corners may coincide
    getVertices = [places = NumberPlaces(operand, near)](int i) { return places[i]; };
  constexpr double slack = 2e-5;  // between the directions of bars that coincide at a corner
  BoxTree tree;
  tree.Build(near.size(), getItem, getCorners, 2 * reach, getVertices, slack);
  std::atomic_bool hasContact = false;
  const RawVector<Touch> touches = tree.Collect<Touch>([&](int i, int j, std::vector<Touch>& list) {
    if (hasContact) return;
    const Checks::Corners one = getCorners(i), two = getCorners(j);
    if (Checks::AreApart(one, two, reach)) return;
    const auto haveCommonLine = [&] { return HasBarOn(one, two, reach, length) || HasBarOn(two, one, reach, length); };
    if (!operand.isSurface) {
      if (haveCommonLine() || DoCross(one, two, margin)) hasContact = true;
      return;
    }
    const std::array sides{GetSides(two, one, reach), GetSides(one, two, reach)};
    if (sides[0] == 0 || sides[1] == 0) return;  // in one plane
    if (sides[0] == 3 && sides[1] == 3 && DoCross(one, two, reach))
      hasContact = true;
    else if (haveCommonLine())
      list.push_back({{i, j}, {operand.GetLump(near[i]), operand.GetLump(near[j])}, sides});
  });
  return hasContact || DoCrossAlongBars(touches);
}

// Adds the triangles where lumps of an operand meet each other. Returns whether there are any.
//
// Lumps meet as different operands do: wherever they are near each other, or not at all. Otherwise they would be
// connected in one triangle, and lie beside each other in the next. Triangles beside the contact are near as well, so
// they get the same points on common bars.
//
// Solids that touch or overlap, surfaces that cross and tools always meet, since they divide space there, however far
// away the other operands are. Surfaces that only touch each other meet where something else is near both.
bool AddContacts(const Operand& operand, double margin, RawVector<int>& selected) {
  if (operand.nbLumps < 2) return false;
  std::vector<unsigned char> isAsked(operand.nbLumps, 1);
  const auto askNearOnes = [&] {
    std::ranges::fill(isAsked, 0);
    for (const int triangle : selected) isAsked[operand.GetLump(triangle)] = 1;
  };
  if (operand.doOnlyNear) askNearOnes();
  RawVector<int> near = SelectNearOtherLumps(operand, margin, isAsked);
  if (near.empty()) return false;
  if (!operand.doLumpsMeet && !HaveContacts(operand, margin, near)) {
    if (!operand.isSurface) return false;
    askNearOnes();
    near = SelectNearOtherLumps(operand, margin, isAsked);
    if (near.empty()) return false;
  }
  selected.insert(selected.end(), near.begin(), near.end());
  std::ranges::sort(selected);
  RemoveRepeats(selected);
  return true;
}

// Adds the triangles with two corners in one place: only the band merges such corners, so that nothing is left of the
// triangle.
void AddDegenerateTriangles(const Operand& operand, RawVector<int>& selected) {
  const RawVector<int> degenerate = Select(operand.nbTriangles, LongBlock, [&](int i) {
    const auto [a, b, c] = operand.corner[i];
    const ZEOMathPoint* position = operand.position;
    return c >= 0 && (position[a] == position[b] || position[b] == position[c] || position[c] == position[a]);
  });
  if (degenerate.empty()) return;
  selected.insert(selected.end(), degenerate.begin(), degenerate.end());
  std::ranges::sort(selected);
  RemoveRepeats(selected);
}

void SelectTriangles(std::span<const Operand> operands, double margin, Band& band, Selection& selection) {
  std::vector<ZEOMathBox> boxes;
  std::vector<GroupedElements> lists;
  const int count = static_cast<int>(operands.size());
  const bool isOnFirst = std::ranges::all_of(operands, &Operand::doOnlyNear);
  for (int k = 0; k < count; ++k) {
    const std::span position(operands[k].position, operands[k].nbVertices);
    boxes.push_back(GetBox(position.subspan(operands[k].firstVertex)));
    lists.push_back(
        {position, std::span(operands[k].corner, operands[k].nbTriangles), isOnFirst ? std::min(k, 1) : k, {}});
  }
  selection.triangles = SelectNearOthers(lists, GetCommonBox(boxes, margin, isOnFirst), margin);
  for (int k = 0; k < count; ++k) {
    if (operands[k].isCutByItself) selection.triangles[k] = CountUpTo(operands[k].nbTriangles);
    band.hasContacts.push_back(!operands[k].isCutByItself && AddContacts(operands[k], margin, selection.triangles[k]));
    AddDegenerateTriangles(operands[k], selection.triangles[k]);
  }
}

}  // namespace

void SelectBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection) {
  SelectTriangles(operands, Limits::FarthestMove * tolerance, band, selection);
  FillBand(operands, tolerance, band, selection);
}

void FillBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection) {
  band.hasContacts.resize(operands.size());
  selection.vertexOffset.assign(1, 0);
  for (const Operand& operand : operands)
    selection.vertexOffset.push_back(selection.vertexOffset.back() + operand.nbVertices);
  selection.bandVertex = Repeat(selection.vertexOffset.back(), -1);

  ZEOMathBox box;
  RawVector<SourceTriangle> sources;
  std::size_t count = 0;
  for (const auto& triangles : selection.triangles) count += triangles.size();
  sources.reserve(count);
  band.element.reserve(count);
  for (std::size_t k = 0; k < operands.size(); ++k)
    for (int triangle : selection.triangles[k]) {
      Element& element =
          band.element.emplace_back(Element{operands[k].corner[triangle], static_cast<int>(sources.size()), -1, false});
      sources.push_back({static_cast<int>(k), triangle, 1});
      const int group = band.GetGroup(sources.back(), operands);
      for (int& vertex : element.vertex) {
        if (vertex < 0) continue;
        int& number = selection.bandVertex[selection.vertexOffset[k] + vertex];
        if (number < 0) {
          number = static_cast<int>(band.source.size());
          box.Add(operands[k].position[vertex]);
          band.group.push_back(group);
          band.source.push_back(selection.vertexOffset[k] + vertex);
          band.shared.push_back(0);
        }
        band.shared[number] |= group != band.group[number];  // on an edge that several lumps have in common
        vertex = number;
      }
    }
  band.sources.Assign(std::move(sources));

  if (band.source.empty()) return;
  box.Inflate(Limits::GridRoom * tolerance);
  const ZEOMathPoint middle = 0.5 * box.GetLow() + 0.5 * box.GetHigh();
  band.grid = Grid(middle, 0.5 * std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2), 1e-300}));
  band.tolerance = tolerance / band.grid.GetStep();
  band.place.resize(band.source.size());
  ForEach(band.place.size(), LongBlock, [&](int i) {
    const auto next = std::ranges::upper_bound(selection.vertexOffset, band.source[i]);
    const auto k = next - selection.vertexOffset.begin() - 1;
    band.place[i] = band.grid.Round(operands[k].position[band.source[i] - selection.vertexOffset[k]]);
  });
  band.mergedInto.resize(band.place.size());
  std::iota(band.mergedInto.begin(), band.mergedInto.end(), 0);
}

}  // namespace Arrangement
