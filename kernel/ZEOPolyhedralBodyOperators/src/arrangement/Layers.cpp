#include "Layers.h"

#include <algorithm>

#include "ArrangementCore.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

namespace Arrangement {

namespace {

using Core = ZEOPolyArrangement::Core;

// Returns the only operand that is no tool, if it is a surface of several faces that may not meet itself. Otherwise
// returns -1.
int FindCutSurface(std::span<const Operand> operands) {
  const auto isTool = [](const Operand& operand) { return operand.isTool; };
  const auto cut = std::ranges::find_if_not(operands, isTool);
  if (std::ranges::count_if(operands, isTool) + 1 != std::ssize(operands)) return -1;
  return cut->isSurface && cut->cell.size() > 1 && !cut->mayMeetItself ? static_cast<int>(cut - operands.begin()) : -1;
}

// Returns the layer of each part: the lowest one that no overlapping part has (a greedy colouring).
std::vector<int> NumberLayers(int nbParts, const std::set<std::pair<int, int>>& inOnePlace) {
  std::vector<std::vector<int>> others(nbParts);  // by part: overlapping ones with lower numbers
  for (const auto& [lower, higher] : inOnePlace) others[higher].push_back(lower);
  std::vector<int> layer(nbParts);
  for (int part = 0; part < nbParts; ++part) {
    std::set<int> taken;
    for (const int other : others[part]) taken.insert(layer[other]);
    while (taken.contains(layer[part])) ++layer[part];
  }
  return layer;
}

class LayerMaker {
 public:
  LayerMaker(const Core& whole, int cut) : _whole(whole), _cut(cut), _cells(whole.flat[cut].cell) {}

  std::vector<std::unique_ptr<Core>> Run() const {
    std::vector<int> partOf;
    for (const Operand::Cell& cell : _cells) partOf.push_back(cell.lump);
    std::vector<std::unique_ptr<Core>> layers = Separate(partOf);
    if (!layers.empty()) return layers;

    // If a lump overlaps itself, its faces are separated. They are still connected in the whole arrangement, which
    // therefore determines the pieces.
    const std::set<int> folded = FindFoldedLumps();
    if (folded.empty()) return {};
    for (std::size_t face = 0; face < partOf.size(); ++face)
      if (folded.contains(partOf[face])) partOf[face] = _whole.flat[_cut].nbLumps + static_cast<int>(face);
    layers = Separate(partOf);
    for (const std::unique_ptr<Core>& layer : layers) layer->whole = &_whole;
    return layers;
  }

 private:
  int GetFace(const SourceTriangle& source) const { return _whole.flat[_cut].GetCell(source.triangle); }

  // Calls `visit(lower, higher)` for pairs of faces that overlap. Faces of one lump also share narrow patches beside a
  // sharp edge, where they are nearer to each other than the tolerance. These don't count: the surface isn't folded
  // there.
  template <class Visit>
  void VisitFacesInOnePlace(Visit visit) const {
    std::vector<bool> isWide;
    SourceTriangle only;
    for (int patch = 0; patch < std::ssize(_whole.regions.patch); ++patch) {
      const auto sources = _whole.GetSourceTriangles(patch, only);
      for (const SourceTriangle& one : sources)
        for (const SourceTriangle& two : sources) {
          if (one.operand != _cut || two.operand != _cut) continue;
          const int lower = GetFace(one), higher = GetFace(two);
          if (lower >= higher) continue;
          if (isWide.empty()) isWide = FindWidePatches();
          if (isWide[patch] || _cells[lower].lump != _cells[higher].lump) visit(lower, higher);
        }
    }
  }

  std::vector<bool> FindWidePatches() const {
    const Mesh& mesh = *_whole.mesh;
    const double least = Limits::WideLayer * _whole.options.GetEffectiveTolerance();
    std::vector<bool> isWide(_whole.regions.patch.size());
    for (const int triangle :
         mesh.CollectFromTriangles<int>([](int number, std::vector<int>&all) { all.push_back(number); })) {
      const auto [a, b, c] = mesh.GetCorners(mesh.GetVertices(triangle));
      const double longest = std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)});
      if (((b - a) ^ (c - a)).Norm() > least * longest) isWide[_whole.regions.GetPatch(mesh, triangle)] = true;
    }
    return isWide;
  }

  std::set<int> FindFoldedLumps() const {
    std::set<int> folded;
    VisitFacesInOnePlace([&](int one, int two) {
      if (_cells[one].lump == _cells[two].lump) folded.insert(_cells[one].lump);
    });
    return folded;
  }

  // Makes layers in which no two parts overlap. `partOf` has the part of each face. Returns nothing if no parts
  // overlap.
  std::vector<std::unique_ptr<Core>> Separate(const std::vector<int>& partOf) const {
    std::set<std::pair<int, int>> inOnePlace;  // the lower one first
    VisitFacesInOnePlace([&](int one, int two) {
      if (partOf[one] != partOf[two]) inOnePlace.insert(std::minmax(partOf[one], partOf[two]));
    });
    if (inOnePlace.empty()) return {};
    const std::vector<int> layerOf = NumberLayers(std::ranges::max(partOf) + 1, inOnePlace);
    std::vector<int> layerOfFace;
    for (const int part : partOf) layerOfFace.push_back(layerOf[part]);
    const auto passages = std::make_shared<Passages>();
    for (int i = 0; i < std::ssize(_whole.bar); ++i)
      if (DoLayersPass(_whole.bar[i], layerOfFace)) passages->bars.insert(i);
    std::vector<std::unique_ptr<Core>> layers;
    for (int layer = 0; layer <= std::ranges::max(layerOf); ++layer) {
      std::vector<bool> isShown;
      for (const int number : layerOfFace) isShown.push_back(number == layer);
      layers.push_back(ShowFaces(isShown));
      layers.back()->passages = passages;
    }
    return layers;
  }

  // Returns whether faces of different layers pass through each other at a bar.
  bool DoLayersPass(const Core::BarRecord& record, const std::vector<int>& layerOfFace) const {
    const std::span<const BarUse> uses = _whole.GetUses(record);
    if (uses.size() < 4) return false;
    const auto getPlaces = [&](std::span<const BarUse> around) {
      std::vector<std::pair<int, int>> places;  // face, and its position around the bar
      SourceTriangle only;
      for (int i = 0; i < std::ssize(around); ++i)
        for (const SourceTriangle& source : _whole.mesh->GetSources(around[i].triangle, only))
          if (source.operand == _cut) places.emplace_back(GetFace(source), i);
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
    if (getThrough(getPlaces(uses)).size() < 2) return false;  // true at most bars, which needn't be sorted then
    const std::vector<Through> faces = getThrough(getPlaces(_whole.SortAroundBar(uses)));
    return std::ranges::any_of(faces, [&](const Through& one) {
      return std::ranges::any_of(faces, [&](const Through& two) {
        return one.layer != two.layer && one.from < two.from && two.from < one.to && one.to < two.to;
      });
    });
  }

  std::unique_ptr<Core> ShowFaces(const std::vector<bool>& isShown) const {
    auto layer = std::make_unique<Core>(_whole.options);
    layer->operand = _whole.operand;
    layer->flat = _whole.flat;
    layer->mesh = _whole.mesh;
    layer->regions = _whole.regions;
    layer->regionSources = _whole.regionSources;
    layer->hasRegions = true;
    HideTriangles(isShown, *layer);
    MarkCells(FindShownEdges(isShown), *layer);
    return layer;
  }

  void HideTriangles(const std::vector<bool>& isShown, Core& layer) const {
    const auto isHidden = [&](const SourceTriangle& source) {
      return source.operand == _cut && !isShown[GetFace(source)];
    };
    SourceTriangle only;
    for (Patch& patch : layer.regions.patch)
      if (patch.triangle >= 0 && std::ranges::all_of(_whole.mesh->GetSources(patch.triangle, only), isHidden))
        patch.triangle = -1;
    const SourceLists& all = _whole.mesh->band.sources;
    SourceLists lists;
    std::vector<SourceTriangle> list;
    for (int i = 0; i < all.GetCount(); ++i) {
      list.assign(all[i].begin(), all[i].end());
      // A list without any visible source stays: its patch is removed anyway.
      if (!std::ranges::all_of(list, isHidden)) std::erase_if(list, isHidden);
      lists.Add(list);
    }
    layer.mesh->band.sources = std::move(lists);
  }

  std::vector<bool> FindShownEdges(const std::vector<bool>& isShown) const {
    const OperandBody& cut = *_whole.operand[_cut];
    std::map<const ZEOPolyFace*, bool> isFaceShown;
    for (std::size_t i = 0; i < cut.face.size(); ++i) isFaceShown[cut.face[i].face] = isShown[i];
    std::vector<bool> isEdgeShown;
    for (const OperandBody::Edge& edge : cut.edge) {
      isEdgeShown.push_back(edge.isFree && isShown[0]);
      for (ZEOPolyEdgeCurveIterator use(edge.edge); !use.End(); ++use)
        if (use.GetFace() && isFaceShown[use.GetFace()]) isEdgeShown.back() = true;
    }
    return isEdgeShown;
  }

  // Copies the marks of visible cells. Bars and vertices keep their numbers, even if none of their marks is left.
  void MarkCells(const std::vector<bool>& isEdgeShown, Core& layer) const {
    std::set<const ZEOPolyVertex*> hiddenEnds, shownEnds;
    for (std::size_t i = 0; i < isEdgeShown.size(); ++i) {
      const ZEOPolyEdge* edge = _whole.operand[_cut]->edge[i].edge;
      for (const ZEOPolyVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()})
        (isEdgeShown[i] ? shownEnds : hiddenEnds).insert(end);
    }
    for (const Core::VertexMark& mark : _whole.vertexMark)
      if (!hiddenEnds.contains(mark.cell) || shownEnds.contains(mark.cell)) layer.vertexMark.push_back(mark);
    layer.bar = _whole.bar;
    for (Core::BarRecord& record : layer.bar) {
      const auto marks = _whole.GetMarks(record);
      record.beginMark = static_cast<int>(layer.barMark.size());
      for (const Core::BarMark& mark : marks)
        if (mark.operand != _cut || isEdgeShown[mark.edge]) layer.barMark.push_back(mark);
      record.endMark = static_cast<int>(layer.barMark.size());
    }
  }

  const Core& _whole;
  const int _cut;  // the operand that is cut
  const std::vector<Operand::Cell>& _cells;
};

}  // namespace

std::vector<std::unique_ptr<Core>> MakeLayers(const Core& whole) {
  const int cut = FindCutSurface(whole.flat);
  return cut < 0 ? std::vector<std::unique_ptr<Core>>() : LayerMaker(whole, cut).Run();
}

ZEOPolyVertex* Passages::GetVertex(int vertex) const {
  const auto known = vertices.find(vertex);
  return known != vertices.end() ? known->second : nullptr;
}

ZEOPolyEdge* Passages::GetEdge(ZEOPolyVertex* start, ZEOPolyVertex* end) const {
  const auto known = edges.find({start, end});
  return known != edges.end() ? known->second : nullptr;
}

void Passages::Add(int start, int end, ZEOPolyEdge& edge) {
  vertices.emplace(start, edge.GetStartVertex());
  vertices.emplace(end, edge.GetEndVertex());
  edges.emplace(std::pair(edge.GetStartVertex(), edge.GetEndVertex()), &edge);
}

}  // namespace Arrangement
