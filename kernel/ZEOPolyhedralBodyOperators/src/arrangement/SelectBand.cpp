#include <algorithm>
#include <numeric>

#include "Band.h"
#include "CellGrid.h"

namespace Arrangement {

namespace {

// The box of all places where two operands may meet.
ZEOMathBox GetCommonBox(const std::vector<ZEOMathBox>& boxes, double margin) {
  ZEOMathBox common;
  for (std::size_t i = 0; i < boxes.size(); ++i)
    for (std::size_t j = i + 1; j < boxes.size(); ++j) {
      ZEOMathBox both = boxes[i];
      both.Inflate(margin);
      both.Clip(boxes[j]);
      common.Add(both);
    }
  common.Inflate(margin);
  return common;
}

void SelectTriangles(std::span<const Operand> operands, double margin, Selection& selection) {
  std::vector<ZEOMathBox> boxes;
  std::vector<GroupedElements> lists;
  const int count = static_cast<int>(operands.size());
  for (int k = 0; k < count; ++k) {
    const std::span position(operands[k].position, operands[k].nbVertices);
    boxes.push_back(GetBox(position.subspan(operands[k].firstVertex)));
    lists.push_back({position, std::span(operands[k].corner, operands[k].nbTriangles), k, {}});
  }
  selection.triangles = SelectNearOthers(lists, GetCommonBox(boxes, margin), margin);
  for (int k = 0; k < count; ++k)
    if (operands[k].isCutByItself) selection.triangles[k] = CountUpTo(operands[k].nbTriangles);
}

}  // namespace

void SelectBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection) {
  SelectTriangles(operands, 2 * tolerance, selection);
  FillBand(operands, tolerance, band, selection);
}

void FillBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection) {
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
      for (int& vertex : element.vertex) {
        if (vertex < 0) continue;
        int& number = selection.bandVertex[selection.vertexOffset[k] + vertex];
        if (number < 0) {
          number = static_cast<int>(band.source.size());
          box.Add(operands[k].position[vertex]);
          band.operand.push_back(static_cast<int>(k));
          band.source.push_back(selection.vertexOffset[k] + vertex);
        }
        vertex = number;
      }
    }
  band.sources.Assign(std::move(sources));

  if (band.source.empty()) return;
  box.Inflate(4 * tolerance);
  const ZEOMathPoint middle = 0.5 * box.GetLow() + 0.5 * box.GetHigh();
  band.grid = Grid(middle, 0.5 * std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2), 1e-300}));
  band.tolerance = tolerance / band.grid.GetStep();
  band.place.resize(band.source.size());
  ForEach(band.place.size(), LongBlock, [&](int i) {
    const int k = band.operand[i];
    band.place[i] = band.grid.Round(operands[k].position[band.source[i] - selection.vertexOffset[k]]);
  });
  band.shared.assign(band.place.size(), 0);
  band.mergedInto.resize(band.place.size());
  std::iota(band.mergedInto.begin(), band.mergedInto.end(), 0);
}

}  // namespace Arrangement
