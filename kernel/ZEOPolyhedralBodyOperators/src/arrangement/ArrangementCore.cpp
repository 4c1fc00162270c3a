/*
 * Takes separate operands to one conforming mesh with regions, marks and measures, which are left
 * in the members of Core for others to read. MakeRegions calls Arrange, which calls SelectBand, so
 * a caller may begin with any of them; JoinBorders is a way of its own that cuts nothing. `mesh`,
 * `_isArranged` and `hasRegions` tell how far the work has come, and emptying `mesh` makes
 * selection and arrangement begin again. MarkCells has to run before ListBars, which merges the
 * marks with the half-edges.
 */
#include "ArrangementCore.h"

#include <algorithm>
#include <cassert>
#include <utility>

#include "Invariants.h"
#include "RadialSort.h"
#include "ZEOMathStream/ZEOProgressCallbackAdapter.h"
#include "ZEOMathStream/ZEOTraceOtherWay.h"

using namespace Arrangement;

ZEOPolyArrangement::Core::Core(const ZEOPolyBodyOverlayOptions& options) : options(options) {}
ZEOPolyArrangement::Core::~Core() = default;

bool ZEOPolyArrangement::Core::MayGoOn(double share) const { return !callback || callback->SetProgress(share, 1.0); }

HRESULT ZEOPolyArrangement::Core::Run(const std::function<HRESULT()>& step) const {
  constexpr int few = 5000, fewInBand = 500;
  // The size of the band is known only once there is a mesh. Before that, the number of triangles
  // alone decides.
  if (mesh && mesh->band.element.size() > fewInBand) return step();
  long triangles = 0;
  for (const auto& input : operand) triangles += input->flat.nbTriangles;
  return triangles < few ? RunOnThisThread(step) : step();
}

// Returns false if an operand has points beyond the limits of the model, or coordinates that are no numbers.
bool ZEOPolyArrangement::Core::StartMesh() {
  const double limit = 4 * options.GetQDTolerance().ModelInfinite();  // so that infinite planes fit in
  const double resolution = options.GetQDTolerance().GetResolution(), tolerance = options.GetEffectiveTolerance();
  flat.clear();
  for (const auto& input : operand) {
    const ZEOMathPoint* position = input->flat.position + input->flat.firstVertex;
    // The comparison is negated so that NaN, for which it is false, counts as unusable too.
    const auto isUnusable = [&](int i) { return !(ZEOMathVector(position[i]).SquareNorm() < limit * limit); };
    if (!Select(input->flat.nbVertices - input->flat.firstVertex, 4 * LongBlock, isUnusable).empty()) return false;
    // Groups are numbered through all operands: if the first one has 3 lumps, they are groups 0 to
    // 2, and the second operand begins at 3.
    const int nextGroup = flat.empty() ? 0 : flat.back().firstGroup + flat.back().nbLumps;
    flat.push_back(input->flat);
    flat.back().firstGroup = nextGroup;
    // At most 1: a tolerance of 10 resolutions gives 0.1, and one below the resolution gives 1.
    flat.back().rounding = std::min(tolerance, resolution) / tolerance;
  }
  mesh.emplace(flat);
  return true;
}

bool ZEOPolyArrangement::Core::HasParts() const {
  return std::ranges::any_of(operand, [](const auto& input) { return input->flat.isPart; });
}

// An existing mesh stands for a selected band, so a second call does nothing. If the callback
// declines or StartMesh refuses the operands, `mesh` stays empty and a later call tries again.
HRESULT ZEOPolyArrangement::Core::SelectBand() {
  if (mesh) return S_OK;
  _isArranged = false;
  if (!MayGoOn(0.1) || !StartMesh()) return E_FAIL;
  Arrangement::SelectBand(flat, options.GetEffectiveTolerance(), mesh->band, mesh->selection);
  mesh->SetTouched();
  return S_OK;
}

HRESULT ZEOPolyArrangement::Core::Arrange() {
  if (SelectBand() < 0) return E_FAIL;
  if (_isArranged) return S_OK;
  _isArranged = Arrangement::Arrange(*mesh, [this] { return MayGoOn(0.3); });
  // A mesh that was snapped but not cut would pass for a freshly selected band, so it is dropped.
  // If the callback declines only on the next line, the finished mesh stays, and a later call
  // returns S_OK at once.
  if (!_isArranged) mesh.reset();
  return _isArranged && MayGoOn(0.5) ? S_OK : E_FAIL;
}

// Makes at most two passes, the second with each operand cut by itself. Parts of bodies get no
// second pass. S_FALSE means that the regions were made but are still inconsistent.
HRESULT ZEOPolyArrangement::Core::MakeRegions() {
  if (hasRegions) return regions.isConsistent ? S_OK : S_FALSE;
  for (bool isLast = false;; isLast = true) {
    if (Arrange() < 0) return E_FAIL;
    FindRegions(*mesh, regions, options.GetQDTolerance().GetResolution());
    // FindRegionSources comes first so that it runs in any case. IsInsideOut, which may have to
    // measure volumes, is only reached with consistent regions.
    const bool doAgree = FindRegionSources(*this, regionSources) && regions.isConsistent && !IsInsideOut();
    if (HasParts() && !doAgree) return E_FAIL;
    if (doAgree && isLast) ZEOTraceOtherWay("an arrangement of operands that are cut by themselves");
    if (doAgree || isLast) break;
    // An operand passes through itself. Try again, with all operands cut by themselves.
    for (auto& input : operand) input->flat.isCutByItself = true;
    // StartMesh copies `input->flat` into `flat`, so the flag set above takes effect only because
    // the empty mesh makes Arrange start anew.
    mesh.reset();
  }
  if (!MayGoOn(0.6)) return E_FAIL;
  const auto check = [&](const char* step) {
    if (regions.isConsistent && !HasParts()) CheckInvariants(*mesh, regions, step);
  };
  check("FindRegions");
  const bool isShortened =
      Shorten(*mesh, regions, options.GetEffectiveTolerance(), options.GetQDTolerance().GetResolution());
  check("Shorten");
  const bool isFlipped = FlipFlat(*mesh, regions, options.GetQDTolerance().GetResolution());
  check("FlipFlat");
  const bool isStraightened = Straighten(*mesh, regions);
  check("Straighten");
  if (isShortened || isFlipped || isStraightened) Renew(*mesh, regions);
  // Has to wait until here, since the steps above may still change the bars that are marked and
  // listed.
  MarkCells();
  ListBars();
  hasRegions = true;
  // `hasRegions` is already set, so if the callback declines here, the next call returns the
  // finished result directly.
  if (!MayGoOn(0.8)) return E_FAIL;
  return regions.isConsistent ? S_OK : S_FALSE;
}

// Returns whether a region is inside out. If an operand passes through itself by less than the resolution, winding
// numbers may agree and still be wrong. One of them is negative then, and so is the volume of a region.
bool ZEOPolyArrangement::Core::IsInsideOut() {
  const auto isNegative = [](const Regions::Cover& cover) { return cover.times < 0; };
  if (std::ranges::none_of(regions.covers, [&](const auto& covers) { return std::ranges::any_of(covers, isNegative); }))
    return false;
  if (HasParts()) return true;  // volumes can only be measured in whole bodies
  const Measures& measures = GetMeasures();
  bool isAny = false;
  for (int region = 1; region < regions.nbRegions; ++region) {
    double area = 0;
    for (const int patch : measures.patches[region]) area += measures.area[patch];
    // A thin region may seem slightly negative, so its volume has to exceed that of a layer as
    // thick as the resolution: with an area of 10 and a resolution of 0.001, only volumes below
    // -0.01 count.
    isAny |= measures.volume[region] < -options.GetQDTolerance().GetResolution() * area;
  }
  // GetMeasures keeps its result, but the caller may replace or change the mesh after this, and
  // would then get outdated areas and volumes.
  _measures.reset();
  return isAny;
}

// FindPatches has to come before TakeOverVolumes, which writes regions into the patches. As
// `hasRegions` is set at the end, a later MakeRegions doesn't arrange the operands.
HRESULT ZEOPolyArrangement::Core::JoinBorders(bool alsoInside) {
  if (HasParts() || !StartMesh()) return E_FAIL;
  Arrangement::JoinBorders(*mesh, GetBorders(alsoInside), options.GetEffectiveTolerance());
  if (!MayGoOn(0.5)) return E_FAIL;
  regions = {};
  FindPatches(*mesh, regions);
  TakeOverVolumes();
  FindRegionSources(*this, regionSources);
  MarkCells();
  ListBars();
  hasRegions = true;
  _isCut = false;
  return MayGoOn(0.8) ? S_OK : E_FAIL;
}

// Returns the bars along the borders of the operands. Those of a lump are a group. If the operand may meet itself,
// groups end at corners instead.
std::vector<BorderBar> ZEOPolyArrangement::Core::GetBorders(bool alsoInside) const {
  std::vector<BorderBar> borders;
  int offset = 0;
  for (int k = 0; k < static_cast<int>(operand.size()); ++k) {
    const int first = static_cast<int>(borders.size());
    std::vector<int> groupOf(flat[k].nbLumps, -1);
    for (const OperandBody::Edge& edge : operand[k]->edge) {
      // Edges with one border are always taken, others only with `alsoInside` and if they aren't
      // free.
      if (edge.nbBorders != 1 && (!alsoInside || edge.isFree)) continue;
      int& group = groupOf[flat[k].mayMeetItself ? 0 : edge.lump];
      // A group is numbered by the index of its first bar. This leaves room for DivideAtCorners to
      // give each bar of an operand a group of its own without reaching the numbers of the next
      // operand.
      if (group < 0) group = static_cast<int>(borders.size());
      for (std::size_t i = 1; i < edge.vertex.size(); ++i)
        borders.push_back({offset + edge.vertex[i - 1], offset + edge.vertex[i], group});
    }
    if (flat[k].mayMeetItself) DivideAtCorners(std::span(borders).subspan(first), flat[k].position, offset);
    offset += flat[k].nbVertices;
  }
  return borders;
}

// Makes each volume of an operand a region, whatever else lies there.
void ZEOPolyArrangement::Core::TakeOverVolumes() {
  std::vector<int> first;  // by operand: the region before its first one
  int count = 0;
  for (const auto& input : operand) {
    first.push_back(count);
    count += input->nbVolumes;
  }
  // Region 0 is the space outside. With operands of 2 and 3 volumes, there are 6 regions, `first`
  // is {0, 2}, and volume 1 of the second operand is region 3.
  regions.nbRegions = count + 1;
  regions.covers.assign(count + 1, {});
  for (int k = 0; k < static_cast<int>(operand.size()); ++k)
    for (int i = 1; i <= operand[k]->nbVolumes; ++i) regions.covers[first[k] + i] = {{k, 1}};
  for (Patch& patch : regions.patch) {
    patch.region = {0, 0};
    Arrangement::SourceTriangle only;
    for (const auto& source : mesh->GetSources(patch.triangle, only)) {
      const Operand& input = flat[source.operand];
      const auto& volume = input.cell[input.GetCell(source.triangle)].volume;
      // A source with a negative sign lies in the patch the other way round, so its volumes change
      // sides. A volume of 0 is skipped, or it would erase what another source has set on that
      // side.
      for (int side = 0; side < 2; ++side)
        if (volume[side] != 0) patch.region[source.sign > 0 ? side : 1 - side] = first[source.operand] + volume[side];
    }
  }
}

// Marks the bars and vertices on which the operands' edges and vertices lie.
void ZEOPolyArrangement::Core::MarkCells() {
  barMark.clear();
  vertexMark.clear();
  for (int k = 0; k < static_cast<int>(operand.size()); ++k) {
    const auto add = [&](int begin, int end, std::vector<BarMark>& marks) {
      std::vector<int> chain;
      for (int i = begin; i < end; ++i) {
        const std::vector<int>& vertex = operand[k]->edge[i].vertex;
        // Of an untouched edge, only the part between its first two vertices is marked, which
        // saves marks for all its other bars.
        const bool isWhole = vertex.size() > 1 && !mesh->IsTouched(k, vertex);
        for (std::size_t j = 1; j < (isWhole ? 2 : vertex.size()); ++j) {
          mesh->GetChain(k, vertex[j - 1], vertex[j], chain);
          // Equal neighbours in the chain are vertices that were merged; there is no bar left
          // between them.
          for (std::size_t c = 1; c < chain.size(); ++c)
            if (chain[c] != chain[c - 1])
              marks.push_back({Bar(chain[c - 1], chain[c]), k, i, chain[c - 1] > chain[c], isWhole});
        }
      }
    };
    const auto marks = CollectBlocks<BarMark>(operand[k]->edge.size(), ShortBlock / 8, add);
    barMark.insert(barMark.end(), marks.begin(), marks.end());
    for (const auto& [vertex, cell] : operand[k]->vertex)
      vertexMark.push_back({mesh->GetOperandVertex(k, vertex), k, cell});
  }
  // ListBars walks through marks and half-edges side by side, so both must be in the order of the
  // same key.
  SortByKey(barMark, [](const BarMark& mark) { return mark.bar.GetKey(); });
  std::stable_sort(vertexMark.begin(), vertexMark.end(), [](const VertexMark& one, const VertexMark& two) {
    return std::pair(one.vertex, one.operand) < std::pair(two.vertex, two.operand);
  });
}

void ZEOPolyArrangement::Core::ListBars() {
  bar.clear();
  assert(std::ranges::is_sorted(regions.use, {}, [](const BarUse& use) { return use.bar.GetKey(); }));
  const int nbUses = static_cast<int>(regions.use.size()), nbMarks = static_cast<int>(barMark.size());
  bar.reserve(nbUses / 2 + nbMarks);
  for (int use = 0, mark = 0; use < nbUses || mark < nbMarks;) {
    // Takes the lower bar of the two lists; if both have it, one record gets both ranges. With
    // uses on bars 3, 3, 7 and marks on 3, 5, the records are 3 (uses 0 to 2, marks 0 to 1), 5 (no
    // uses, marks 1 to 2) and 7 (uses 2 to 3, no marks). Ends are exclusive.
    const bool isMark = use == nbUses || (mark < nbMarks && barMark[mark].bar < regions.use[use].bar);
    BarRecord record{isMark ? barMark[mark].bar : regions.use[use].bar, use, use, mark, mark};
    while (use < nbUses && regions.use[use].bar == record.bar) ++use;
    while (mark < nbMarks && barMark[mark].bar == record.bar) ++mark;
    record.endUse = use;
    record.endMark = mark;
    bar.push_back(record);
  }
}

// If `first` isn't among the uses, it is sorted in with them, rotated to the front and taken out
// again, so that its successor leads. If A, X, B, C is the order around the bar and X is `first`,
// the result is B, C, A.
std::vector<BarUse> ZEOPolyArrangement::Core::SortAroundBar(std::span<const BarUse> uses, const BarUse& first) const {
  std::vector<BarUse> sorted(uses.begin(), uses.end());
  const bool isIn = std::ranges::find(uses, first.triangle, &BarUse::triangle) != uses.end();
  if (!isIn) sorted.push_back(first);
  Arrangement::SortAroundBar(*mesh, sorted);
  std::ranges::rotate(sorted, std::ranges::find(sorted, first.triangle, &BarUse::triangle));
  if (!isIn) sorted.erase(sorted.begin());
  return sorted;
}

// A patch that was merged from several lies between the regions that they don't have on both sides.
int ZEOPolyArrangement::Core::GetRegion(int number, int side) const {
  const Patch& patch = regions.patch[number];
  if (patch.parts.empty()) return patch.region[side];
  // Two parts with regions 2 and 5 in front and 5 and 7 behind cancel the 5 between them: the
  // merged patch has region 2 in front and 7 behind.
  std::vector<int> here, beyond;
  for (const Patch::Part& part : patch.parts) {
    here.push_back(regions.GetRegion(part, side));
    beyond.push_back(regions.GetRegion(part, 1 - side));
  }
  // If all cancel, both sides lie in one region. The lowest one is rather the space around than a gap that was closed.
  const int lowest = std::ranges::min(here);
  Cancel(here, beyond);
  return here.empty() ? lowest : here[0];
}

// Computed at the first call and kept, so whoever changes the mesh or the regions afterwards has
// to reset `_measures`.
const ZEOPolyArrangement::Core::Measures& ZEOPolyArrangement::Core::GetMeasures() const {
  if (_measures) return *_measures;
  _measures = std::make_unique<Measures>();
  const std::size_t count = regions.patch.size();
  // By patch: area, and volume as seen from the middle of the grid. Summed up block by block.
  struct Part {
    int patch;
    double area, volume;
  };
  const ZEOMathPoint origin = mesh->band.grid.GetPlace({0, 0, 0});
  const auto parts = mesh->CollectFromTriangles<Part>([&](int triangle, std::vector<Part>& list) {
    const int patch = regions.GetPatch(*mesh, triangle);
    // Successive triangles of one patch share an entry. A patch may still have several entries,
    // which are added up below.
    if (list.empty() || list.back().patch != patch) list.push_back({patch, 0, 0});
    const auto [a, b, c] = mesh->GetCorners(mesh->GetVertices(triangle));
    const ZEOMathVector normal = (b - a) ^ (c - a);
    list.back().area += normal.Norm() / 2;
    // The signed volume of the tetrahedron between the triangle and the origin. Over a closed
    // surface, these add up to the enclosed volume, wherever the origin lies.
    list.back().volume += normal * (a - origin) / 6;
  });
  _measures->area.assign(count, 0);
  std::vector<double> volume(count);
  for (const Part& part : parts) {
    _measures->area[part.patch] += part.area;
    volume[part.patch] += part.volume;
  }
  _measures->volume.assign(regions.nbRegions, 0);
  _measures->patches.resize(regions.nbRegions);
  for (int i = 0; i < static_cast<int>(count); ++i) {
    if (regions.patch[i].triangle < 0) continue;
    const int front = GetRegion(i, 0), behind = GetRegion(i, 1);
    // Normals point to the front, so they lead out of the region behind, which gains the volume
    // that the one in front loses. For a unit cube in empty space, the inside gets 1 and region 0
    // gets -1. A patch with one region on both sides adds nothing.
    _measures->volume[front] -= volume[i];
    _measures->volume[behind] += volume[i];
    _measures->patches[front].push_back(i);
    if (behind != front) _measures->patches[behind].push_back(i);
  }
  return *_measures;
}
