#include <algorithm>
#include <map>
#include <set>

#include "ArrangementCore.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

using namespace Arrangement;

namespace {

// The only operand that is no tool, if it is a surface of several faces; else -1.
int FindCutSurface(std::span<const Operand> operands) {
  const auto isTool = [](const Operand& own) { return own.isTool; };
  const auto own = std::ranges::find_if_not(operands, isTool);
  if (std::ranges::count_if(operands, isTool) + 1 != std::ssize(operands)) return -1;
  return own->isSurface && own->cell.size() > 1 && !own->inside ? static_cast<int>(own - operands.begin()) : -1;
}

// By part: the lowest number that no part in the same place has.
std::vector<int> NumberLayers(int nbParts, const std::set<std::pair<int, int>>& inOnePlace) {
  std::vector<std::vector<int>> others(nbParts);  // lower ones
  for (const auto& [lower, higher] : inOnePlace) others[higher].push_back(lower);
  std::vector<int> layer(nbParts);
  for (int part = 0; part < nbParts; ++part) {
    std::set<int> taken;
    for (const int other : others[part]) taken.insert(layer[other]);
    while (taken.contains(layer[part])) ++layer[part];
  }
  return layer;
}

}  // namespace

ZEOPolyVertex* ZEOPolyArrangement::Core::Passages::GetVertex(int vertex) const {
  const auto known = vertices.find(vertex);
  return known != vertices.end() ? known->second : nullptr;
}

ZEOPolyEdge* ZEOPolyArrangement::Core::Passages::GetEdge(ZEOPolyVertex* start, ZEOPolyVertex* end) const {
  const auto known = edges.find({start, end});
  return known != edges.end() ? known->second : nullptr;
}

void ZEOPolyArrangement::Core::Passages::Add(int start, int end, ZEOPolyEdge& edge) {
  vertices.emplace(start, edge.GetStartVertex());
  vertices.emplace(end, edge.GetEndVertex());
  edges.emplace(std::pair(edge.GetStartVertex(), edge.GetEndVertex()), &edge);
}

std::vector<std::unique_ptr<ZEOPolyArrangement::Core>> ZEOPolyArrangement::Core::MakeLayers() const {
  const int cut = FindCutSurface(flat);
  if (cut < 0) return {};
  std::vector<int> partOf;
  for (const Operand::Cell& cell : flat[cut].cell) partOf.push_back(cell.lump);
  std::vector<std::unique_ptr<Core>> layers = Separate(cut, partOf);
  if (!layers.empty()) return layers;

  // Of a lump that lies on itself the faces are separated. But they hang together, and so do the pieces of them.
  const std::set<int> folded = FindFoldedLumps(cut);
  if (folded.empty()) return {};
  for (std::size_t face = 0; face < partOf.size(); ++face)
    if (folded.contains(partOf[face])) partOf[face] = flat[cut].nbLumps + static_cast<int>(face);
  layers = Separate(cut, partOf);
  for (const std::unique_ptr<Core>& layer : layers) layer->_whole = this;
  return layers;
}

// Faces of one lump also come to lie on each other beside a sharp edge, where they are nearer than the tolerance. That
// is no fold.
template <class Visit>
void ZEOPolyArrangement::Core::VisitFacesInOnePlace(int cut, Visit visit) const {
  const std::vector<Operand::Cell>& cells = flat[cut].cell;
  std::vector<bool> isWide;
  SourceTriangle only;
  for (std::size_t patch = 0; patch < regions.patch.size(); ++patch) {
    if (regions.patch[patch].triangle < 0) continue;
    const auto sources = mesh->GetSources(regions.patch[patch].triangle, only);
    for (const SourceTriangle& one : sources)
      for (const SourceTriangle& two : sources) {
        if (one.operand != cut || two.operand != cut) continue;
        const int lower = flat[cut].GetCell(one.triangle), higher = flat[cut].GetCell(two.triangle);
        if (lower >= higher) continue;
        if (isWide.empty()) isWide = FindWidePatches();
        if (isWide[patch] || cells[lower].lump != cells[higher].lump) visit(lower, higher);
      }
  }
}

std::vector<bool> ZEOPolyArrangement::Core::FindWidePatches() const {
  const double least = Limits::WideLayer * options.GetEffectiveTolerance();
  std::vector<bool> isWide(regions.patch.size());
  for (const int triangle :
       mesh->CollectFromTriangles<int>([](int number, std::vector<int>&all) { all.push_back(number); })) {
    const auto [a, b, c] = mesh->GetCorners(mesh->GetVertices(triangle));
    const double longest = std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)});
    if (((b - a) ^ (c - a)).Norm() > least * longest) isWide[regions.GetPatch(*mesh, triangle)] = true;
  }
  return isWide;
}

std::set<int> ZEOPolyArrangement::Core::FindFoldedLumps(int cut) const {
  std::set<int> folded;
  VisitFacesInOnePlace(cut, [&](int one, int two) {
    if (flat[cut].cell[one].lump == flat[cut].cell[two].lump) folded.insert(flat[cut].cell[one].lump);
  });
  return folded;
}

// So that no two parts lie on each other in a layer. Parts are given by face.
std::vector<std::unique_ptr<ZEOPolyArrangement::Core>> ZEOPolyArrangement::Core::Separate(
    int cut, const std::vector<int>& partOf) const {
  std::set<std::pair<int, int>> inOnePlace;  // the lower one first
  VisitFacesInOnePlace(cut, [&](int one, int two) {
    if (partOf[one] != partOf[two]) inOnePlace.insert(std::minmax(partOf[one], partOf[two]));
  });
  if (inOnePlace.empty()) return {};
  const std::vector<int> layerOf = NumberLayers(std::ranges::max(partOf) + 1, inOnePlace);
  std::vector<int> layerOfFace;
  for (const int part : partOf) layerOfFace.push_back(layerOf[part]);
  const auto passages = std::make_shared<Passages>();
  for (int i = 0; i < std::ssize(bar); ++i)
    if (DoLayersPass(bar[i], cut, layerOfFace)) passages->bars.insert(i);
  std::vector<std::unique_ptr<Core>> layers;
  for (int layer = 0; layer <= std::ranges::max(layerOf); ++layer) {
    std::vector<bool> isShown;
    for (const int own : layerOfFace) isShown.push_back(own == layer);
    layers.push_back(ShowFaces(cut, isShown));
    layers.back()->passages = passages;
  }
  return layers;
}

// Whether faces of different layers pass through each other at a bar.
bool ZEOPolyArrangement::Core::DoLayersPass(const BarRecord& record, int cut,
                                            const std::vector<int>& layerOfFace) const {
  const std::span<const BarUse> uses = GetUses(record);
  if (uses.size() < 4) return false;
  const auto getPlaces = [&](std::span<const BarUse> around) {
    std::vector<std::pair<int, int>> places;  // face, and where it lies around the bar
    SourceTriangle only;
    for (int i = 0; i < std::ssize(around); ++i)
      for (const SourceTriangle& source : mesh->GetSources(around[i].triangle, only))
        if (source.operand == cut) places.emplace_back(flat[cut].GetCell(source.triangle), i);
    std::ranges::sort(places);
    return places;
  };
  struct Through {
    int layer, from, to;
  };
  const auto getThrough = [&](const std::vector<std::pair<int, int>>& places) {
    std::vector<Through> faces;
    for (std::size_t i = 1; i < places.size(); ++i)
      if (const int face = places[i].first; face == places[i - 1].first)
        faces.push_back({layerOfFace[face], places[i - 1].second, places[i].second});
    return faces;
  };
  if (getThrough(getPlaces(uses)).size() < 2) return false;  // as at most bars
  const std::vector<Through> faces = getThrough(getPlaces(SortAroundBar(uses)));
  return std::ranges::any_of(faces, [&](const Through& one) {
    return std::ranges::any_of(faces, [&](const Through& two) {
      return one.layer != two.layer && one.from < two.from && two.from < one.to && one.to < two.to;
    });
  });
}

std::unique_ptr<ZEOPolyArrangement::Core> ZEOPolyArrangement::Core::ShowFaces(int cut,
                                                                              const std::vector<bool>& isShown) const {
  auto shown = std::make_unique<Core>(options);
  shown->operand = operand;
  shown->flat = flat;
  shown->mesh = std::make_unique<Mesh>(*mesh);
  shown->regions = regions;
  shown->hasRegions = true;

  const auto isHidden = [&](const SourceTriangle& source) {
    return source.operand == cut && !isShown[flat[cut].GetCell(source.triangle)];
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

  std::map<const ZEOPolyFace*, bool> isFaceShown;
  for (std::size_t i = 0; i < operand[cut]->face.size(); ++i) isFaceShown[operand[cut]->face[i].face] = isShown[i];
  std::vector<bool> isEdgeShown;
  for (const OperandBody::Edge& edge : operand[cut]->edge) {
    isEdgeShown.push_back(edge.isFree && isShown[0]);
    for (ZEOPolyEdgeCurveIterator use(edge.edge); !use.End(); ++use)
      if (use.GetFace() && isFaceShown[use.GetFace()]) isEdgeShown.back() = true;
  }

  // Bars and vertices keep their numbers, also where no mark is left.
  std::set<const ZEOPolyVertex*> hiddenEnds, shownEnds;
  for (std::size_t i = 0; i < isEdgeShown.size(); ++i) {
    const ZEOPolyEdge* edge = operand[cut]->edge[i].edge;
    for (const ZEOPolyVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()})
      (isEdgeShown[i] ? shownEnds : hiddenEnds).insert(end);
  }
  for (const VertexMark& mark : vertexMark)
    if (!hiddenEnds.contains(mark.cell) || shownEnds.contains(mark.cell)) shown->vertexMark.push_back(mark);
  shown->bar = bar;
  for (BarRecord& record : shown->bar) {
    const auto marks = GetMarks(record);
    record.beginMark = static_cast<int>(shown->barMark.size());
    for (const BarMark& mark : marks)
      if (mark.operand != cut || isEdgeShown[mark.edge]) shown->barMark.push_back(mark);
    record.endMark = static_cast<int>(shown->barMark.size());
  }
  return shown;
}
