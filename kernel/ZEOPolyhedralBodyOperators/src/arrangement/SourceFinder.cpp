/*
 * Traces the patches, bars, vertices and regions of an arrangement back to cells of the operands.
 * Patches read their source triangles, bars read their marks and fall back on the patches around
 * them, and vertices read their marks and fall back on bars, then on patches. Regions go another
 * way: `Pass` carries the covering volumes along as the search spreads from region to region.
 * `_barAt` and `_elementsAt` are filled on first use inside const methods, so they must exist
 * before several threads ask about vertices.
 */
#include "SourceFinder.h"

#include <algorithm>
#include <map>

#include "ArrangementCore.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

namespace Arrangement {

namespace {

using Core = ZEOPolyArrangement::Core;
using Source = ZEOPolyArrangement::Source;
using Sources = ZEOPolyArrangement::Sources;

bool Has(const Sources& sources, int operand) {
  return std::any_of(sources.begin(), sources.end(),
                     [operand](const auto& source) { return source.operand == operand; });
}
// Compares operands as well, since one body may be several operands.
bool HasCell(const Sources& sources, int operand, const ZEOPolyCell* cell) {
  return std::ranges::any_of(sources,
                             [&](const auto& source) { return source.operand == operand && source.cell == cell; });
}
void SortByOperand(Sources& sources) {
  constexpr auto operand = &Source::operand;
  // Stable, so that the sources of one operand keep the order in which they were found.
  if (!std::ranges::is_sorted(sources, {}, operand)) std::ranges::stable_sort(sources, {}, operand);
}

// Calls `visit` for the faces on which a patch lies. A face may come twice.
template <class Visit>
void VisitFaces(const Core& core, int patch, Visit visit) {
  SourceTriangle only;
  for (const auto& [operand, triangle, sign] : core.GetSourceTriangles(patch, only))
    visit(Source{operand, core.operand[operand]->cell[core.flat[operand].GetCell(triangle)], sign});
}

// By operand and volume: how many times it covers a region.
using Cover = std::map<std::pair<int, int>, int>;

// Changes `cover` as it changes on the way through a patch to one of its sides.
void Pass(const Core& core, const Patch& patch, int side, Cover& cover) {
  SourceTriangle only;
  for (const auto& source : core.mesh->GetSources(patch.triangle, only)) {
    const OperandBody& operand = *core.operand[source.operand];
    // A body without volumes bounds nothing, so crossing its faces leaves the cover as it is.
    if (operand.body->GetNbVolumes() == 0) continue;
    const auto& volume = operand.flat.cell[operand.flat.GetCell(source.triangle)].volume;
    // A negative sign means that the face is turned against the patch, which swaps its sides: with
    // sign -1 and side 1, `volume[0]` is entered and `volume[1]` is left.
    const int entered = source.sign > 0 ? side : 1 - side;
    ++cover[{source.operand, volume[entered]}];
    --cover[{source.operand, volume[1 - entered]}];
  }
  // Volume 0 is never reported, and a count of zero says the same as no entry. Without both
  // removals, two paths to the same region could end in different maps though they mean the same.
  std::erase_if(cover, [](const auto& entry) { return entry.first.second == 0 || entry.second == 0; });
}

}  // namespace

// Each face of an operand leads into or out of the volumes that it bounds.
bool FindRegionSources(const Core& core, std::vector<Sources>& sources) {
  const Regions& regions = core.regions;
  sources.assign(regions.nbRegions, {});
  const auto add = [&](int region, int operand, int volume) {
    sources[region].push_back({operand, core.operand[operand]->body->GetVolume(volume), 1});
  };
  // With parts, the volumes are already recorded by region, so nothing is spread and no two paths
  // can disagree.
  if (core.HasParts()) {
    for (const auto& [region, operand, volume] : regions.volumesOfParts)
      if (core.operand[operand]->body->GetNbVolumes() > 0) add(region, operand, volume);
    return true;
  }
  std::vector<Cover> covers(regions.nbRegions);
  const bool doAgree = SpreadOverRegions(
      regions, covers, [&core](const Patch& patch, int side, Cover& cover) { Pass(core, patch, side, cover); });
  // The map's order lists the volumes of a region by operand, then by volume. A volume is listed
  // once, whatever its count, and a region with an empty cover keeps an empty list.
  for (int region = 0; region < regions.nbRegions; ++region)
    for (const auto& [volume, times] : covers[region]) add(region, volume.first, volume.second);
  return doAgree;
}

// Keeps the first of several triangles from the same face, and with it the sign of that one.
// `GetOrientationOfLayers` is what sums the signs.
Sources SourceFinder::GetPatchSources(int patch) const {
  Sources sources;
  VisitFaces(_core, patch, [&](const Source& source) {
    if (!HasCell(sources, source.operand, source.cell)) sources.push_back(source);
  });
  return sources;
}

// Layers with signs 1, 1 and -1 give 1. A result of 0 means either that the layers cancel or that
// the operand has none here.
int SourceFinder::GetOrientationOfLayers(int patch, int number) const {
  SourceTriangle only;
  int sum = 0;
  for (const auto& source : _core.GetSourceTriangles(patch, only))
    if (source.operand == number) sum += source.sign;
  return sum;
}

// A wall is a face with a volume other than 0 on both sides. One such source triangle, of
// whichever operand, is enough.
bool SourceFinder::IsOnWall(int patch) const {
  SourceTriangle only;
  return std::ranges::any_of(_core.GetSourceTriangles(patch, only), [&](const auto& source) {
    const Operand& operand = _core.flat[source.operand];
    const auto& volume = operand.cell[operand.GetCell(source.triangle)].volume;
    return volume[0] != 0 && volume[1] != 0;
  });
}

Sources SourceFinder::GetBarSources(int bar) const {
  const Core::BarRecord& record = _core.bar[bar];
  Sources sources;
  const Core::BarMark* last = nullptr;
  for (const Core::BarMark& mark : _core.GetMarks(record)) {
    // Compares with the previous mark alone, so this relies on the marks of one edge standing next
    // to each other.
    const bool isKnown = last && last->operand == mark.operand && last->edge == mark.edge;
    if (!isKnown)
      sources.push_back({mark.operand, _core.operand[mark.operand]->edge[mark.edge].edge, mark.isReversed ? -1 : 1});
    last = &mark;
  }
  // The first mark answers for the whole bar: if it is whole, the edges are the full result. The
  // check for emptiness comes first because a bar without marks has no first mark to read.
  if (!sources.empty() && _core.barMark[record.beginMark].isWhole) return sources;
  // An operand without an edge there has a face, or several if it meets itself.
  const std::size_t nbEdges = sources.size();
  // Searches the edges alone, which the marks give in order of operand; the faces appended later
  // are unsorted. The span is made anew in each call because `push_back` may move the sources.
  const auto hasEdge = [&](int operand) {
    return std::ranges::binary_search(std::span(sources).first(nbEdges), operand, {}, &Source::operand);
  };
  for (const BarUse& use : _core.GetUses(record))
    VisitFaces(_core, _core.GetPatch(use), [&](const Source& source) {
      // If operand 0 has an edge here and operand 1 has two faces, the result is the edge with its
      // sign and both faces with sign 0.
      if (!hasEdge(source.operand) && !HasCell(sources, source.operand, source.cell))
        sources.push_back({source.operand, source.cell, 0});
    });
  // Faces were appended behind the edges, so operands 0, 2, 1 may have to become 0, 1, 2.
  SortByOperand(sources);
  return sources;
}

Sources SourceFinder::GetVertexCells(int vertex) const {
  Sources sources;
  for (const Core::VertexMark& mark : std::ranges::equal_range(_core.vertexMark, vertex, {}, &Core::VertexMark::vertex))
    sources.push_back({mark.operand, mark.cell, 0});
  return sources;
}

bool SourceFinder::AreVerticesMerged(int vertex, int operand) const {
  const auto getKey = [](const Core::VertexMark& mark) { return std::pair(mark.vertex, mark.operand); };
  return std::ranges::equal_range(_core.vertexMark, std::pair(vertex, operand), {}, getKey).size() > 1;
}

// If this holds, the marks of the vertex are taken as its complete sources, and the search through
// bars and patches is skipped.
bool SourceFinder::IsOperandsOwn(int vertex, const Sources& cells) const {
  return !cells.empty() && vertex < _core.mesh->selection.vertexOffset.back() && !_core.mesh->IsTouched(vertex);
}

Sources SourceFinder::GetVertexSources(int vertex) const {
  Sources sources = GetVertexCells(vertex);
  if (!IsOperandsOwn(vertex, sources)) AddHigherSources(vertex, sources);
  return sources;
}

std::vector<Sources> SourceFinder::GetSourcesOfVertices(std::span<const int> vertices) const {
  std::vector<Sources> sources;
  // Positions in both `vertices` and `sources`, not vertex numbers: if just the second of three
  // vertices needs more, this is {1}.
  std::vector<int> open;
  for (const int vertex : vertices) {
    sources.push_back(GetVertexCells(vertex));
    if (!IsOperandsOwn(vertex, sources.back())) open.push_back(static_cast<int>(sources.size()) - 1);
  }
  if (open.empty()) return sources;
  // What is made on first use has to exist before the threads begin.
  if (_barAt.empty()) SetBarsAtVertices();
  if (!_elementsAt) _elementsAt.emplace(_core.mesh->band);
  // The positions in `open` differ and `sources` no longer grows, so the threads write to separate
  // elements without a lock.
  ForEach(open.size(), ShortBlock / 8, [&](int i) { AddHigherSources(vertices[open[i]], sources[open[i]]); });
  return sources;
}

// For each operand without a vertex there, adds an edge through the vertex, otherwise a face on which it lies.
void SourceFinder::AddHigherSources(int vertex, Sources& sources) const {
  // Edges go to the first list and faces to the second. As `add` keeps the first source of an
  // operand, a face from an early bar would otherwise displace an edge from a later one.
  ZEOSmallVector<Source, 8> higher[2];
  for (int number : GetBarsAtVertex(vertex))
    for (const auto& source : GetBarSources(number)) higher[source.cell->GetDimension() == 1 ? 0 : 1].push_back(source);
  const auto add = [&sources](const Source& source) {
    if (!Has(sources, source.operand)) sources.push_back({source.operand, source.cell, 0});
  };
  for (const auto& list : higher) std::ranges::for_each(list, add);
  // Reaches operands that no bar here has shown, such as when the vertex lies inside a patch.
  for (int patch : GetPatchesAtVertex(vertex)) VisitFaces(_core, patch, add);
  SortByOperand(sources);
}

std::vector<int> SourceFinder::GetPatchesAtVertex(int vertex) const {
  const Mesh& mesh = *_core.mesh;
  const Regions& regions = _core.regions;
  const int sheet = regions.label[mesh.GetNode(vertex)];
  // An ordinary vertex on a sheet lies in the one patch of that sheet, so the band need not be
  // searched.
  if (!regions.isSpecial[vertex] && sheet >= 0) return {regions.patchOf[sheet]};
  std::vector<int> patches;
  const int inBand = mesh.FindInBand(vertex);
  if (!regions.isSpecial[vertex] || inBand < 0) return patches;
  if (!_elementsAt) _elementsAt.emplace(mesh.band);
  for (int number : (*_elementsAt)[inBand])
    if (const Element& element = mesh.band.element[number]; element.vertex[2] >= 0)
      patches.push_back(regions.patchOf[element.sheet]);
  // Several triangles around the vertex may belong to one patch.
  std::sort(patches.begin(), patches.end());
  patches.erase(std::unique(patches.begin(), patches.end()), patches.end());
  return patches;
}

void SourceFinder::SetBarsAtVertices() const {
  // Only the ends `b` need a table, since the bars themselves are sorted by `a`.
  _barAt = Tabulate(_core.bar.size(), LongBlock, [&](int i) { return std::pair(_core.bar[i].bar.b, i); });
  SortPairs(_barAt);
}

// Returns the bars that end at the vertex, then those that begin there.
std::vector<int> SourceFinder::GetBarsAtVertex(int vertex) const {
  if (_barAt.empty()) SetBarsAtVertices();
  std::vector<int> bars;
  // Bar numbers start at 0, so this finds the first pair of the vertex: in (3,0), (5,1), (5,4),
  // vertex 5 starts at (5,1) and yields bars 1 and 4.
  for (auto at = std::ranges::lower_bound(_barAt, std::pair(vertex, 0)); at != _barAt.end() && at->first == vertex;
       ++at)
    bars.push_back(at->second);
  const auto getStart = [](const Core::BarRecord& record) { return record.bar.a; };
  // The record has to be a reference into `_core.bar`, because its address gives the bar's number.
  for (const Core::BarRecord& record : std::ranges::equal_range(_core.bar, vertex, {}, getStart))
    bars.push_back(static_cast<int>(&record - _core.bar.data()));
  return bars;
}

}  // namespace Arrangement
