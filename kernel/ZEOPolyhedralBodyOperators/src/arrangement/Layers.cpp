#include <algorithm>
#include <set>

#include "ArrangementCore.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

using namespace Arrangement;

namespace {

// The only operand that is no tool, if it is a surface of several lumps; else -1.
int FindCutSurface(std::span<const Operand> operands) {
  const auto isTool = [](const Operand& own) { return own.isTool; };
  const auto own = std::ranges::find_if_not(operands, isTool);
  if (std::ranges::count_if(operands, isTool) + 1 != std::ssize(operands)) return -1;
  return own->isSurface && own->nbLumps > 1 && !own->inside ? static_cast<int>(own - operands.begin()) : -1;
}

// By lump: the lowest number that no lump in the same place has.
std::vector<int> NumberLayers(int nbLumps, const std::set<std::pair<int, int>>& inOnePlace) {
  std::vector<std::vector<int>> others(nbLumps);  // lower ones
  for (const auto& [lower, higher] : inOnePlace) others[higher].push_back(lower);
  std::vector<int> layer(nbLumps);
  for (int lump = 0; lump < nbLumps; ++lump) {
    std::set<int> taken;
    for (const int other : others[lump]) taken.insert(layer[other]);
    while (taken.contains(layer[lump])) ++layer[lump];
  }
  return layer;
}

}  // namespace

std::vector<std::unique_ptr<ZEOPolyArrangement::Core>> ZEOPolyArrangement::Core::MakeLayers() const {
  const int cut = FindCutSurface(flat);
  if (cut < 0) return {};
  std::set<std::pair<int, int>> inOnePlace;  // lumps, the lower one first
  SourceTriangle only;
  for (const Patch& patch : regions.patch) {
    if (patch.triangle < 0) continue;
    const auto sources = mesh->GetSources(patch.triangle, only);
    for (const SourceTriangle& one : sources)
      for (const SourceTriangle& two : sources)
        if (one.operand == cut && two.operand == cut)
          if (const int lower = flat[cut].GetLump(one.triangle), higher = flat[cut].GetLump(two.triangle);
              lower < higher)
            inOnePlace.emplace(lower, higher);
  }
  if (inOnePlace.empty()) return {};
  const std::vector<int> layerOf = NumberLayers(flat[cut].nbLumps, inOnePlace);
  std::vector<std::unique_ptr<Core>> layers;
  for (int layer = 0; layer <= std::ranges::max(layerOf); ++layer) {
    std::vector<bool> isShown;
    for (const int own : layerOf) isShown.push_back(own == layer);
    layers.push_back(ShowLumps(cut, isShown));
  }
  return layers;
}

std::unique_ptr<ZEOPolyArrangement::Core> ZEOPolyArrangement::Core::ShowLumps(int cut,
                                                                              const std::vector<bool>& isShown) const {
  auto shown = std::make_unique<Core>(options);
  shown->operand = operand;
  shown->flat = flat;
  shown->mesh = std::make_unique<Mesh>(*mesh);
  shown->regions = regions;
  shown->hasRegions = true;

  const auto isHidden = [&](const SourceTriangle& source) {
    return source.operand == cut && !isShown[flat[cut].GetLump(source.triangle)];
  };
  SourceTriangle only;
  for (Patch& patch : shown->regions.patch)
    if (patch.triangle >= 0 && std::ranges::all_of(mesh->GetSources(patch.triangle, only), isHidden))
      patch.triangle = -1;
  SourceLists lists;
  std::vector<SourceTriangle> list;
  for (int i = 0; i < mesh->band.sources.GetCount(); ++i) {
    const auto sources = mesh->band.sources[i];
    list.assign(sources.begin(), sources.end());
    if (!std::ranges::all_of(list, isHidden)) std::erase_if(list, isHidden);  // else of a patch that is gone
    lists.Add(list);
  }
  shown->mesh->band.sources = std::move(lists);

  // Bars and vertices keep their numbers, also where no mark is left.
  std::set<const ZEOPolyVertex*> hiddenEnds, shownEnds;
  for (const OperandBody::Edge& edge : operand[cut]->edge)
    for (const ZEOPolyVertex* end : {edge.edge->GetStartVertex(), edge.edge->GetEndVertex()})
      (isShown[edge.lump] ? shownEnds : hiddenEnds).insert(end);
  for (const VertexMark& mark : vertexMark)
    if (!hiddenEnds.contains(mark.cell) || shownEnds.contains(mark.cell)) shown->vertexMark.push_back(mark);
  shown->bar = bar;
  for (BarRecord& record : shown->bar) {
    const auto marks = GetMarks(record);
    record.beginMark = static_cast<int>(shown->barMark.size());
    for (const BarMark& mark : marks)
      if (mark.operand != cut || isShown[operand[cut]->edge[mark.edge].lump]) shown->barMark.push_back(mark);
    record.endMark = static_cast<int>(shown->barMark.size());
  }
  return shown;
}
