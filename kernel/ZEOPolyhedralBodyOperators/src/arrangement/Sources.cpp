// The cells of operands from which patches, bars, vertices and regions come.

#include <algorithm>
#include <utility>

#include "ArrangementCore.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

using namespace Arrangement;

namespace {

using Sources = ZEOPolyArrangement::Sources;

// Asks about the operand alone, whatever the cell, which lets `AddHigherSources` stop at one
// source per operand.
bool Has(const Sources& sources, int operand) {
  return std::any_of(sources.begin(), sources.end(),
                     [operand](const auto& source) { return source.operand == operand; });
}
// One body may be several operands.
bool HasCell(const Sources& sources, int operand, const ZEOPolyCell* cell) {
  return std::ranges::any_of(sources,
                             [&](const auto& source) { return source.operand == operand && source.cell == cell; });
}
void SortByOperand(Sources& sources) {
  constexpr auto operand = &ZEOPolyArrangement::Source::operand;
  // A stable sort keeps the order of finding within an operand. Lists that are already in order
  // are left alone.
  if (!std::ranges::is_sorted(sources, {}, operand)) std::ranges::stable_sort(sources, {}, operand);
}

// Calls visit for the faces that a patch lies on. One may come twice.
template <class Visit>
void VisitFaces(const ZEOPolyArrangement::Core& core, int patch, Visit visit) {
  // A patch with a negative triangle has nothing to look up, so `visit` is not called and the
  // patch adds no faces to its callers.
  if (core.regions.patch[patch].triangle < 0) return;
  SourceTriangle own;
  for (const auto& [operand, triangle, sign] : core.mesh->GetSources(core.regions.patch[patch].triangle, own))
    visit(ZEOPolyArrangement::Source{operand, core.operand[operand]->cell[core.flat[operand].GetCell(triangle)], sign});
}

}  // namespace

// The same face can arrive through several triangles. The first one decides the sign that is
// returned, and the order is that of the triangles, not of the operands.
ZEOPolyArrangement::Sources ZEOPolyArrangement::Core::GetPatchSources(int patch) const {
  Sources sources;
  VisitFaces(*this, patch, [&](const Source& source) {
    if (!HasCell(sources, source.operand, source.cell)) sources.push_back(source);
  });
  return sources;
}

// Adds up the signs of the operand's layers, so that two opposite layers give 0. A patch without a
// triangle gives 0 as well.
int ZEOPolyArrangement::Core::GetOrientationOfLayers(int patch, int number) const {
  SourceTriangle own;
  int sum = 0;
  if (regions.patch[patch].triangle >= 0)
    for (const auto& source : mesh->GetSources(regions.patch[patch].triangle, own))
      if (source.operand == number) sum += source.sign;
  return sum;
}

// True as soon as one source triangle has volumes other than 0 on both sides; a face with volume 0
// on one side does not count.
bool ZEOPolyArrangement::Core::IsOnWall(int patch) const {
  if (regions.patch[patch].triangle < 0) return false;
  SourceTriangle own;
  return std::ranges::any_of(mesh->GetSources(regions.patch[patch].triangle, own), [&](const auto& source) {
    const auto& volume = flat[source.operand].cell[flat[source.operand].GetCell(source.triangle)].volume;
    return volume[0] != 0 && volume[1] != 0;
  });
}

ZEOPolyArrangement::Sources ZEOPolyArrangement::Core::GetBarSources(const BarRecord& record) const {
  Sources sources;
  const BarMark* last = nullptr;
  for (const BarMark& mark : GetMarks(record)) {
    // One edge may have left several marks on the bar. Only neighbours are compared, which is
    // enough as long as equal marks stand together; the first of them sets the sign.
    const bool isKnown = last && last->operand == mark.operand && last->edge == mark.edge;
    if (!isKnown)
      sources.push_back({mark.operand, operand[mark.operand]->edge[mark.edge].edge, mark.isReversed ? -1 : 1});
    last = &mark;
  }
  // `beginMark` may be read only if the bar has marks, hence the order of the two conditions. A
  // whole first mark ends the search, and no faces are added.
  if (!sources.empty() && barMark[record.beginMark].isWhole) return sources;
  // An operand without an edge there has a face, or several when it meets itself.
  const std::size_t nbEdges = sources.size();
  const auto hasEdge = [&](int own) {
    // Binary search needs the marks to come in order of operand. The span is built at each call,
    // as appending may reallocate the vector.
    return std::ranges::binary_search(std::span(sources).first(nbEdges), own, {}, &Source::operand);
  };
  for (const BarUse& use : GetUses(record))
    VisitFaces(*this, GetPatch(use), [&](const Source& source) {
      // An operand with an edge here gets no faces. One without may get several, but none twice,
      // though the patches around the bar often share a face. Sign 0 sets them apart from edges,
      // which have 1 or -1.
      if (!hasEdge(source.operand) && !HasCell(sources, source.operand, source.cell))
        sources.push_back({source.operand, source.cell, 0});
    });
  SortByOperand(sources);
  return sources;
}

ZEOPolyArrangement::Sources ZEOPolyArrangement::Core::GetVertexCells(int vertex) const {
  Sources sources;
  // Needs `vertexMark` sorted by vertex. A vertex without marks gives an empty list, and one
  // operand may appear more than once.
  auto mark = std::lower_bound(vertexMark.begin(), vertexMark.end(), vertex,
                               [](const VertexMark& known, int number) { return known.vertex < number; });
  for (; mark != vertexMark.end() && mark->vertex == vertex; ++mark) sources.push_back({mark->operand, mark->cell, 0});
  return sources;
}

// Counts the marks with this vertex and operand, which have to be sorted by both: two or more mean
// that vertices were merged.
bool ZEOPolyArrangement::Core::AreVerticesMerged(int vertex, int own) const {
  const auto getKey = [](const VertexMark& mark) { return std::pair(mark.vertex, mark.operand); };
  return std::ranges::equal_range(vertexMark, std::pair(vertex, own), {}, getKey).size() > 1;
}

// Three conditions together let the marks stand as the full answer: there are some, the number
// lies below the last vertex offset, and the mesh has not recorded a touch.
bool ZEOPolyArrangement::Core::IsOperandsOwn(int vertex, const Sources& cells) const {
  return !cells.empty() && vertex < mesh->selection.vertexOffset.back() && !mesh->IsTouched(vertex);
}

// May fill `_barAt` and `_elementsAt` although it is const, so first calls must not run side by
// side.
ZEOPolyArrangement::Sources ZEOPolyArrangement::Core::GetVertexSources(int vertex) const {
  Sources sources = GetVertexCells(vertex);
  if (!IsOperandsOwn(vertex, sources)) AddHigherSources(vertex, sources);
  return sources;
}

// The result has one list for each given vertex, in the same order. The cheap lookup by marks runs
// here, and the threads get just the vertices that it leaves open.
std::vector<ZEOPolyArrangement::Sources> ZEOPolyArrangement::Core::GetSourcesOfVertices(
    std::span<const int> vertices) const {
  std::vector<Sources> sources;
  std::vector<int> open;
  for (const int vertex : vertices) {
    sources.push_back(GetVertexCells(vertex));
    if (!IsOperandsOwn(vertex, sources.back())) open.push_back(static_cast<int>(sources.size()) - 1);
  }
  if (open.empty()) return sources;
  // What is made when it is first asked for has to be there before the threads begin.
  if (_barAt.empty()) SetBarsAtVertices();
  if (!_elementsAt) _elementsAt.emplace(mesh->band);
  // Each task changes one list of its own, and no list is added to `sources` any more, so
  // references stay valid.
  ForEach(open.size(), ShortBlock / 8, [&](int i) { AddHigherSources(vertices[open[i]], sources[open[i]]); });
  return sources;
}

// Of an operand without a vertex there an edge through it, else a face on which it lies.
void ZEOPolyArrangement::Core::AddHigherSources(int vertex, Sources& sources) const {
  // Index 0 collects edges and index 1 faces, over all bars at the vertex, before a choice is
  // made.
  ZEOSmallVector<Source, 8> higher[2];
  for (int number : GetBarsAtVertex(vertex))
    for (const auto& source : GetBarSources(bar[number]))
      higher[source.cell->GetDimension() == 1 ? 0 : 1].push_back(source);
  const auto add = [&sources](const Source& source) {
    if (!Has(sources, source.operand)) sources.push_back({source.operand, source.cell, 0});
  };
  // The edges come first, and `add` ignores operands that already have a source. If one bar shows
  // a face of operand 2 and another an edge of it, the edge is kept.
  for (const auto& list : higher) std::ranges::for_each(list, add);
  // Comes last, so that faces from patches serve just the operands that neither marks nor bars
  // have shown.
  for (int patch : GetPatchesAtVertex(vertex)) VisitFaces(*this, patch, add);
  SortByOperand(sources);
}

std::vector<int> ZEOPolyArrangement::Core::GetPatchesAtVertex(int vertex) const {
  const int sheet = regions.label[mesh->GetNode(vertex)];
  // Away from special vertices the label names the sheet, and that sheet has a single patch.
  if (!regions.isSpecial[vertex] && sheet >= 0) return {regions.patchOf[sheet]};
  std::vector<int> patches;
  const int own = mesh->FindInBand(vertex);
  // An ordinary vertex without a sheet, or a special one that is not in the band, gives no
  // patches.
  if (!regions.isSpecial[vertex] || own < 0) return patches;
  if (!_elementsAt) _elementsAt.emplace(mesh->band);
  for (int number : (*_elementsAt)[own])
    if (const Element& element = mesh->band.element[number]; element.vertex[2] >= 0)
      patches.push_back(regions.patchOf[element.sheet]);
  std::sort(patches.begin(), patches.end());
  // Removing neighbours that are equal works only after the sort, which also gives the ascending
  // order.
  patches.erase(std::unique(patches.begin(), patches.end()), patches.end());
  return patches;
}

// Through each face of an operand one enters or leaves the volumes that it bounds. Shortening takes the triangles of
// thin regions away, so this comes before it. False when two ways to a region disagree: winding numbers miss that at
// walls.
bool ZEOPolyArrangement::Core::FindRegionSources() {
  // Also clears earlier results. A region that no volume covers keeps an empty list.
  _regionSources.assign(regions.nbRegions, {});
  if (HasParts()) {
    for (const auto& [region, own, volume] : regions.known)
      if (operand[own]->body->GetNbVolumes() > 0)
        _regionSources[region].push_back({own, operand[own]->body->GetVolume(volume), 1});
    // The volumes come straight from the records in `known`, so there are no paths to compare.
    return true;
  }
  std::vector<Cover> covers(regions.nbRegions);
  const bool doAgree = SpreadOverRegions(
      regions, covers, [this](const Patch& patch, int side, Cover& cover) { Pass(patch, side, cover); });
  // Runs even if the paths disagree, so the caller has to heed the result before using the
  // sources.
  for (int region = 0; region < regions.nbRegions; ++region)
    for (const auto& [volume, times] : covers[region])
      _regionSources[region].push_back({volume.first, operand[volume.first]->body->GetVolume(volume.second), 1});
  return doAgree;
}

// Goes through a patch to one of its sides.
void ZEOPolyArrangement::Core::Pass(const Patch& patch, int side, Cover& cover) const {
  SourceTriangle only;
  for (const auto& source : mesh->GetSources(patch.triangle, only)) {
    const OperandBody& own = *operand[source.operand];
    if (own.body->GetNbVolumes() == 0) continue;
    const auto& volume = own.flat.cell[own.flat.GetCell(source.triangle)].volume;
    // With a positive sign, passing to side 1 enters `volume[1]` and leaves `volume[0]`; with a
    // negative sign it is the reverse. If both are the same volume, the two counts cancel.
    const int entered = source.sign > 0 ? side : 1 - side;
    ++cover[{source.operand, volume[entered]}];
    --cover[{source.operand, volume[1 - entered]}];
  }
  // Leaves just real volumes with a count other than 0, so that equal covers are equal maps.
  std::erase_if(cover, [](const auto& entry) { return entry.first.second == 0 || entry.second == 0; });
}
