#include "ArrangementCore.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <utility>

#include "CutSides.h"
#include "Leaves.h"
#include "MeetingLines.h"
#include "Promises.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathStream/ZEOProgressCallbackAdapter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

using namespace Arrangement;

ZEOPolyArrangement::Core::Core(const ZEOPolyBodyOverlayOptions& options) : options(options) {}
ZEOPolyArrangement::Core::~Core() = default;

bool ZEOPolyArrangement::Core::MayGoOn(double share) const { return !callback || callback->SetProgress(share, 1.0); }

HRESULT ZEOPolyArrangement::Core::Run(const std::function<HRESULT()>& step) const {
  constexpr int few = 5000, fewInBand = 500;
  if (mesh && mesh->band.element.size() > fewInBand) return step();
  long triangles = 0;
  for (const auto& own : operand) triangles += own->flat.nbTriangles;
  return triangles < few ? RunOnThisThread(step) : step();
}

// False when an operand has places that no model reaches, or that are no numbers.
bool ZEOPolyArrangement::Core::StartMesh() {
  const double limit = options.GetQDTolerance().Infinite();
  flat.clear();
  for (const auto& own : operand) {
    const ZEOMathPoint* position = own->flat.position + own->flat.firstVertex;
    const auto isUnusable = [&](int i) { return !(ZEOMathVector(position[i]).SquareNorm() < limit * limit); };
    if (!Select(own->flat.nbVertices - own->flat.firstVertex, 4 * LongBlock, isUnusable).empty()) return false;
    const int nextGroup = flat.empty() ? 0 : flat.back().firstGroup + flat.back().nbLumps;
    flat.push_back(own->flat);
    flat.back().firstGroup = nextGroup;
  }
  mesh = std::make_unique<Mesh>(flat);
  return true;
}

bool ZEOPolyArrangement::Core::HasParts() const {
  return std::ranges::any_of(operand, [](const auto& own) { return own->flat.isPart; });
}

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
  if (!_isArranged) mesh.reset();
  return _isArranged && MayGoOn(0.5) ? S_OK : E_FAIL;
}

HRESULT ZEOPolyArrangement::Core::MakeRegions() {
  if (hasRegions) return regions.isConsistent ? S_OK : S_FALSE;
  for (bool isLast = false;; isLast = true) {
    if (Arrange() < 0) return E_FAIL;
    FindRegions(*mesh, regions, options.GetQDTolerance().GetResolution());
    const bool doAgree = FindRegionSources() && regions.isConsistent && !IsInsideOut();
    if (HasParts() && !doAgree) return S_FALSE;
    if (doAgree || isLast) break;
    // An operand crosses itself: once more, with all of them cut by themselves.
    for (auto& own : operand) own->flat.isCutByItself = true;
    mesh.reset();
  }
  if (!MayGoOn(0.6)) return E_FAIL;
  const auto check = [&](const char* step) {
    if (regions.isConsistent && !HasParts()) CheckPromises(*mesh, regions, step);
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
  MarkCells();
  ListBars();
  hasRegions = true;
  if (!MayGoOn(0.8)) return E_FAIL;
  return regions.isConsistent ? S_OK : S_FALSE;
}

// Where an operand passes through itself by less than the resolution, regions may agree on it in the wrong way. Then
// one that it covers less than not at all is enclosed from outside.
bool ZEOPolyArrangement::Core::IsInsideOut() {
  const auto isNegative = [](const Regions::Cover& cover) { return cover.times < 0; };
  if (std::ranges::none_of(regions.covers, [&](const auto& covers) { return std::ranges::any_of(covers, isNegative); }))
    return false;
  if (HasParts()) return true;  // Only the whole tells.
  const Measures& measures = GetMeasures();
  bool isAny = false;
  for (int region = 1; region < regions.nbRegions; ++region) {
    double area = 0;
    for (const int patch : measures.patches[region]) area += measures.area[patch];
    isAny |= measures.volume[region] < -options.GetQDTolerance().GetResolution() * area;
  }
  _measures.reset();
  return isAny;
}

HRESULT ZEOPolyArrangement::Core::JoinBorders(bool alsoInside) {
  if (HasParts() || !StartMesh()) return E_FAIL;
  Arrangement::JoinBorders(*mesh, GetBorders(alsoInside), options.GetEffectiveTolerance());
  if (!MayGoOn(0.5)) return E_FAIL;
  regions = {};
  FindPatches(*mesh, regions);
  TakeOverVolumes();
  FindRegionSources();
  MarkCells();
  ListBars();
  hasRegions = true;
  _isCut = false;
  return MayGoOn(0.8) ? S_OK : E_FAIL;
}

// The bars of a lump are a group, unless the operand may meet itself.
std::vector<BorderBar> ZEOPolyArrangement::Core::GetBorders(bool alsoInside) const {
  std::vector<BorderBar> borders;
  int offset = 0;
  for (int k = 0; k < static_cast<int>(operand.size()); ++k) {
    const int first = static_cast<int>(borders.size());
    std::vector<int> groupOf(flat[k].nbLumps, -1);
    for (const OperandBody::Edge& edge : operand[k]->edge) {
      if (edge.nbBorders != 1 && (!alsoInside || edge.isFree)) continue;
      int& group = groupOf[flat[k].inside ? 0 : edge.lump];
      if (group < 0) group = static_cast<int>(borders.size());
      for (std::size_t i = 1; i < edge.vertex.size(); ++i)
        borders.push_back({offset + edge.vertex[i - 1], offset + edge.vertex[i], group});
    }
    if (flat[k].inside) DivideAtCorners(std::span(borders).subspan(first), flat[k].position, offset);
    offset += flat[k].nbVertices;
  }
  return borders;
}

// Each volume of an operand is a region, whatever else lies there.
void ZEOPolyArrangement::Core::TakeOverVolumes() {
  std::vector<int> first;  // region before those of each operand
  int count = 0;
  for (const auto& own : operand) {
    first.push_back(count);
    count += own->nbVolumes;
  }
  regions.nbRegions = count + 1;
  regions.covers.assign(count + 1, {});
  for (int k = 0; k < static_cast<int>(operand.size()); ++k)
    for (int i = 1; i <= operand[k]->nbVolumes; ++i) regions.covers[first[k] + i] = {{k, 1}};
  for (Patch& patch : regions.patch) {
    patch.region = {0, 0};
    Arrangement::SourceTriangle only;
    for (const auto& source : mesh->GetSources(patch.triangle, only)) {
      const Operand& own = flat[source.operand];
      const auto& volume = own.cell[own.GetCell(source.triangle)].volume;
      for (int side = 0; side < 2; ++side)
        if (volume[side] != 0) patch.region[source.sign > 0 ? side : 1 - side] = first[source.operand] + volume[side];
    }
  }
}

// Lays the operands' edges and vertices on the arrangement.
void ZEOPolyArrangement::Core::MarkCells() {
  barMark.clear();
  vertexMark.clear();
  for (int k = 0; k < static_cast<int>(operand.size()); ++k) {
    const auto add = [&](int begin, int end, std::vector<BarMark>& marks) {
      std::vector<int> chain;
      for (int i = begin; i < end; ++i) {
        const std::vector<int>& vertex = operand[k]->edge[i].vertex;
        const bool isWhole = vertex.size() > 1 && !mesh->IsTouched(k, vertex);
        for (std::size_t j = 1; j < (isWhole ? 2 : vertex.size()); ++j) {
          mesh->GetChain(k, vertex[j - 1], vertex[j], chain);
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
  SortByKey(barMark, [](const BarMark& mark) { return mark.bar.GetKey(); });
  std::stable_sort(vertexMark.begin(), vertexMark.end(), [](const VertexMark& one, const VertexMark& two) {
    return std::pair(one.vertex, one.operand) < std::pair(two.vertex, two.operand);
  });
}

void ZEOPolyArrangement::Core::ListBars() {
  bar.clear();
  _barAt.clear();
  _elementsAt.reset();
  assert(std::ranges::is_sorted(regions.use, {}, [](const BarUse& use) { return use.bar.GetKey(); }));
  const int nbUses = static_cast<int>(regions.use.size()), nbMarks = static_cast<int>(barMark.size());
  bar.reserve(nbUses / 2 + nbMarks);
  for (int use = 0, mark = 0; use < nbUses || mark < nbMarks;) {
    const bool isMark = use == nbUses || (mark < nbMarks && barMark[mark].bar < regions.use[use].bar);
    BarRecord record{isMark ? barMark[mark].bar : regions.use[use].bar, use, use, mark, mark};
    while (use < nbUses && regions.use[use].bar == record.bar) ++use;
    while (mark < nbMarks && barMark[mark].bar == record.bar) ++mark;
    record.endUse = use;
    record.endMark = mark;
    bar.push_back(record);
  }
}

void ZEOPolyArrangement::Core::SetBarsAtVertices() const {
  _barAt = Tabulate(bar.size(), LongBlock, [&](int i) { return std::pair(bar[i].bar.b, i); });
  SortPairs(_barAt);
}

// In order: first those that end at the vertex, then those that begin there.
std::vector<int> ZEOPolyArrangement::Core::GetBarsAtVertex(int vertex) const {
  if (_barAt.empty()) SetBarsAtVertices();
  std::vector<int> bars;
  for (auto at = std::ranges::lower_bound(_barAt, std::pair(vertex, 0)); at != _barAt.end() && at->first == vertex;
       ++at)
    bars.push_back(at->second);
  const auto getStart = [](const BarRecord& record) { return record.bar.a; };
  for (const BarRecord& record : std::ranges::equal_range(bar, vertex, {}, getStart))
    bars.push_back(static_cast<int>(&record - bar.data()));
  return bars;
}

std::vector<BarUse> ZEOPolyArrangement::Core::SortAroundBar(std::span<const BarUse> uses, const BarUse& first) const {
  std::vector<BarUse> sorted(uses.begin(), uses.end());
  if (sorted.size() < 2) return sorted;
  const ZEOMathPoint start = mesh->GetPosition(first.bar.a);
  const ZEOMathVector along = mesh->GetPosition(first.bar.b) - start;
  const auto getNormal = [&](const BarUse& use) {
    ZEOMathPoint apex = start;
    for (int v : mesh->GetVertices(use.triangle))
      if (v != use.bar.a && v != use.bar.b) apex = mesh->GetPosition(v);
    return along ^ (apex - start);
  };
  const ZEOMathVector normal = getNormal(first);
  std::vector<std::pair<double, std::size_t>> angle;
  for (std::size_t i = 0; i < sorted.size(); ++i)
    angle.emplace_back(sorted[i].triangle == first.triangle ? 0.0 : normal.GetAngleTo(getNormal(sorted[i]), along), i);
  std::sort(angle.begin(), angle.end());
  for (std::size_t i = 0; i < sorted.size(); ++i) sorted[i] = uses[angle[i].second];
  return sorted;
}

// Patches that fell together lie between the regions that don't cancel.
int ZEOPolyArrangement::Core::GetRegion(int number, int side) const {
  const Patch& patch = regions.patch[number];
  if (patch.parts.empty()) return patch.region[side];
  std::vector<int> own, other;
  for (const Patch::Part& part : patch.parts) {
    const auto& region = regions.patch[part.patch].region;
    own.push_back(region[part.sign > 0 ? side : 1 - side]);
    other.push_back(region[part.sign > 0 ? 1 - side : side]);
  }
  for (int region : own) {
    const auto same = std::find(other.begin(), other.end(), region);
    if (same == other.end()) return region;
    other.erase(same);
  }
  // All do: both sides lie in one region, rather in the open air than in a slit that is gone.
  return std::ranges::min(own);
}

const ZEOPolyArrangement::Core::Measures& ZEOPolyArrangement::Core::GetMeasures() const {
  isPartTooSmall |= HasParts();
  if (_measures) return *_measures;
  _measures = std::make_unique<Measures>();
  const std::size_t count = regions.patch.size();
  // By patch: area and volume against the grid's middle, summed up block by block.
  struct Part {
    int patch;
    double area, volume;
  };
  const ZEOMathPoint origin = mesh->band.grid.GetPlace({0, 0, 0});
  const auto parts = mesh->CollectFromTriangles<Part>([&](int triangle, std::vector<Part>& list) {
    const int patch = regions.GetPatch(*mesh, triangle);
    if (list.empty() || list.back().patch != patch) list.push_back({patch, 0, 0});
    const auto [a, b, c] = mesh->GetCorners(mesh->GetVertices(triangle));
    const ZEOMathVector normal = (b - a) ^ (c - a);
    list.back().area += normal.Norm() / 2;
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
    _measures->volume[front] -= volume[i];
    _measures->volume[behind] += volume[i];
    _measures->patches[front].push_back(i);
    if (behind != front) _measures->patches[behind].push_back(i);
  }
  return *_measures;
}

const CutSides& ZEOPolyArrangement::Core::GetSides(int first, int cutter) const {
  if (_whole) return _whole->GetSides(first, cutter);
  isPartTooSmall |= HasParts();
  auto& sides = _sides[{first, cutter}];
  if (!sides) sides = std::make_unique<CutSides>(*this, first, cutter);
  return *sides;
}

const MeetingLines& ZEOPolyArrangement::Core::GetMeetingLines(const Cutter& one, const Cutter& two) const {
  const std::pair<Cutter, Cutter> operands = std::minmax(one, two);
  auto& lines = _meetingLines[operands];
  if (!lines) lines = std::make_unique<MeetingLines>(*this, operands.first, operands.second);
  return *lines;
}

// ---- Sources ----

namespace {

using Sources = ZEOPolyArrangement::Sources;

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
  if (!std::ranges::is_sorted(sources, {}, operand)) std::ranges::stable_sort(sources, {}, operand);
}

}  // namespace

ZEOPolyArrangement::Sources ZEOPolyArrangement::Core::GetPatchSources(int patch) const {
  Sources sources;
  if (regions.patch[patch].triangle < 0) return sources;
  Arrangement::SourceTriangle own;
  for (const auto& source : mesh->GetSources(regions.patch[patch].triangle, own)) {
    ZEOPolyCell* cell = operand[source.operand]->cell[flat[source.operand].GetCell(source.triangle)];
    if (!HasCell(sources, source.operand, cell)) sources.push_back({source.operand, cell, source.sign});
  }
  return sources;
}

int ZEOPolyArrangement::Core::GetOrientationOn(int patch, const Cutter& on) const {
  const std::vector<int>* leafOf = on.leaf < 0 ? nullptr : &_leaves.at(on.operand).ofCell;
  Arrangement::SourceTriangle own;
  if (regions.patch[patch].triangle >= 0)
    for (const auto& source : mesh->GetSources(regions.patch[patch].triangle, own))
      if (source.operand == on.operand && (!leafOf || (*leafOf)[flat[on.operand].GetCell(source.triangle)] == on.leaf))
        return source.sign;
  return 0;
}

std::vector<signed char> ZEOPolyArrangement::Core::GetOrientationsOn(int number) const {
  std::vector<signed char> orientation;
  for (int i = 0; i < std::ssize(regions.patch); ++i)
    orientation.push_back(static_cast<signed char>(GetOrientationOn(i, number)));
  return orientation;
}

auto ZEOPolyArrangement::Core::GetLeaves(int number) const -> const std::vector<Cutter>& {
  const auto [found, isNew] = _leaves.try_emplace(number);
  Leaves& leaves = found->second;
  if (!isNew) return leaves.all;
  leaves.ofCell = Arrangement::FindLeaves(*operand[number]);
  if (leaves.ofCell.empty()) leaves.all.push_back(number);
  for (int leaf = 0; std::ranges::find(leaves.ofCell, leaf) != leaves.ofCell.end(); ++leaf)
    leaves.all.emplace_back(number, leaf);
  return leaves.all;
}

// Calls visit(place) with 0 for the operand itself, and with 1 more than the numbers of its leaves.
template <class Visit>
void ZEOPolyArrangement::Core::VisitPlaces(int patch, int own, Visit&& visit) const {
  if (regions.patch[patch].triangle < 0) return;
  const std::vector<int>& leafOf = _leaves.at(own).ofCell;
  Arrangement::SourceTriangle only;
  for (const auto& source : mesh->GetSources(regions.patch[patch].triangle, only)) {
    if (source.operand != own) continue;
    visit(0);
    if (!leafOf.empty()) visit(leafOf[flat[own].GetCell(source.triangle)] + 1);
  }
}

const ZEOPolyArrangement::Core::Place& ZEOPolyArrangement::Core::GetPlace(const Cutter& own) const {
  std::vector<Place>& places = _places[own.operand];
  if (places.empty()) places = FindPlaces(own.operand);
  return places[own.leaf + 1];
}

auto ZEOPolyArrangement::Core::FindPlaces(int own) const -> std::vector<Place> {
  std::vector<Place> places(GetLeaves(own).size() + 1);
  const bool hasWires = std::ranges::any_of(operand[own]->edge, &Arrangement::OperandBody::Edge::isFree);
  for (Place& place : places) place.hasWires = hasWires;
  std::vector<unsigned char> isOwn(regions.patch.size());  // few where there are many operands
  for (int i = 0; i < std::ssize(regions.patch); ++i)
    VisitPlaces(i, own, [&](int place) {
      isOwn[i] = 1;
      if (places[place].patch.empty() || places[place].patch.back() != i) places[place].patch.push_back(i);
    });
  std::vector<std::pair<int, int>> around;  // the places of all triangles, each with the use
  for (int i = 0; i < std::ssize(bar); ++i) {
    around.clear();
    for (int use = bar[i].beginUse; use < bar[i].endUse; ++use)
      if (const int patch = GetPatch(regions.use[use]); isOwn[patch])
        VisitPlaces(patch, own, [&](int place) { around.emplace_back(place, use); });
    if (around.empty() && !hasWires) continue;
    std::ranges::sort(around);
    int nbBorders = 0;
    for (const BarMark& mark : GetMarks(bar[i]))
      if (mark.operand == own && operand[own]->edge[mark.edge].nbBorders != 2)
        nbBorders = std::max(nbBorders, operand[own]->edge[mark.edge].nbBorders);
    const auto [a, b] = bar[i].bar;
    for (std::size_t begin = 0, end; begin < around.size(); begin = end) {
      Place& place = places[around[begin].first];
      for (end = begin; end < around.size() && around[end].first == around[begin].first; ++end)
        if (bar[i].HasManyUses()) place.use.emplace_back(i, around[end].second);
      if (!hasWires) place.bar.push_back(i);
      // Where more than two faces meet, leaves end that don't go on.
      if (nbBorders == 1 || (nbBorders > 2 && (around[begin].first == 0 || end - begin == 1)))
        place.end.insert(place.end.end(), {{a, i}, {b, i}});
      if (around[begin].first == 0 && end - begin > 2) place.fold.insert(place.fold.end(), {a, b});
    }
    if (hasWires)
      for (Place& place : places) place.bar.push_back(i);
  }
  for (Place& place : places) std::ranges::sort(place.end);
  std::ranges::sort(places[0].fold);
  return places;
}

auto ZEOPolyArrangement::Core::GetUsesOn(int number, const Cutter& one, const Cutter& two) const -> Uses {
  Uses uses;
  if (!bar[number].HasManyUses()) {
    for (const BarUse& use : GetUses(bar[number]))
      if (const int patch = GetPatch(use);
          GetOrientationOn(patch, one) != 0 || (two != one && GetOrientationOn(patch, two) != 0))
        uses.push_back(use);
    return uses;
  }
  std::vector<int> own;
  for (const Cutter& place : {one, two})
    for (const auto& [at, use] :
         std::ranges::equal_range(GetPlace(place).use, number, {}, [](const auto& entry) { return entry.first; }))
      own.push_back(use);
  std::ranges::sort(own);
  own.erase(std::ranges::unique(own).begin(), own.end());
  for (const int use : own) uses.push_back(regions.use[use]);
  return uses;
}

bool ZEOPolyArrangement::Core::Place::EndsAt(int vertex) const {
  const auto found = std::ranges::lower_bound(end, std::pair(vertex, 0));
  return found != end.end() && found->first == vertex;
}
bool ZEOPolyArrangement::Core::Place::EndsAlong(const Bar& bar, int number) const {
  return std::ranges::binary_search(end, std::pair(bar.a, number));
}

auto ZEOPolyArrangement::Core::GetLeavesAt(int number, int own) const -> std::vector<Cutter> {
  const std::vector<Cutter>& leaves = GetLeaves(own);
  if (leaves.size() == 1 || GetPlace(own).hasWires) return leaves;
  std::vector<Cutter> around;
  for (const BarUse& use : GetUses(bar[number]))
    VisitPlaces(GetPatch(use), own, [&](int place) {
      if (place > 0) around.push_back(leaves[place - 1]);
    });
  std::ranges::sort(around);
  around.erase(std::ranges::unique(around).begin(), around.end());
  return around;
}

int ZEOPolyArrangement::Core::GetOrientationOfLayers(int patch, int number) const {
  Arrangement::SourceTriangle own;
  int sum = 0;
  if (regions.patch[patch].triangle >= 0)
    for (const auto& source : mesh->GetSources(regions.patch[patch].triangle, own))
      if (source.operand == number) sum += source.sign;
  return sum;
}

bool ZEOPolyArrangement::Core::IsOnWall(int patch) const {
  if (regions.patch[patch].triangle < 0) return false;
  Arrangement::SourceTriangle own;
  return std::ranges::any_of(mesh->GetSources(regions.patch[patch].triangle, own), [&](const auto& source) {
    const auto& volume = flat[source.operand].cell[flat[source.operand].GetCell(source.triangle)].volume;
    return volume[0] != 0 && volume[1] != 0;
  });
}

ZEOPolyArrangement::Sources ZEOPolyArrangement::Core::GetBarSources(const BarRecord& record) const {
  Sources sources;
  const BarMark* last = nullptr;
  for (const BarMark& mark : GetMarks(record)) {
    const bool isKnown = last && last->operand == mark.operand && last->edge == mark.edge;
    if (!isKnown)
      sources.push_back({mark.operand, operand[mark.operand]->edge[mark.edge].edge, mark.isReversed ? -1 : 1});
    last = &mark;
  }
  if (!sources.empty() && barMark[record.beginMark].isWhole) return sources;
  // An operand without an edge there has a face, or several when it meets itself.
  const std::size_t nbEdges = sources.size();
  const auto hasEdge = [&](int own) {
    return std::ranges::binary_search(std::span(sources).first(nbEdges), own, {}, &Source::operand);
  };
  for (const BarUse& use : GetUses(record))
    for (const auto& source : GetPatchSources(GetPatch(use)))
      if (!hasEdge(source.operand) && !HasCell(sources, source.operand, source.cell))
        sources.push_back({source.operand, source.cell, 0});
  SortByOperand(sources);
  return sources;
}

ZEOPolyArrangement::Sources ZEOPolyArrangement::Core::GetVertexCells(int vertex) const {
  Sources sources;
  auto mark = std::lower_bound(vertexMark.begin(), vertexMark.end(), vertex,
                               [](const VertexMark& known, int number) { return known.vertex < number; });
  for (; mark != vertexMark.end() && mark->vertex == vertex; ++mark) sources.push_back({mark->operand, mark->cell, 0});
  return sources;
}

bool ZEOPolyArrangement::Core::AreVerticesMerged(int vertex, int own) const {
  const auto getKey = [](const VertexMark& mark) { return std::pair(mark.vertex, mark.operand); };
  return std::ranges::equal_range(vertexMark, std::pair(vertex, own), {}, getKey).size() > 1;
}

bool ZEOPolyArrangement::Core::IsOperandsOwn(int vertex, const Sources& cells) const {
  return !cells.empty() && vertex < mesh->selection.vertexOffset.back() && !mesh->IsTouched(vertex);
}

ZEOPolyArrangement::Sources ZEOPolyArrangement::Core::GetVertexSources(int vertex) const {
  Sources sources = GetVertexCells(vertex);
  if (!IsOperandsOwn(vertex, sources)) AddHigherSources(vertex, sources);
  return sources;
}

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
  ForEach(open.size(), ShortBlock / 8, [&](int i) { AddHigherSources(vertices[open[i]], sources[open[i]]); });
  return sources;
}

// Of an operand without a vertex there an edge through it, else a face on which it lies.
void ZEOPolyArrangement::Core::AddHigherSources(int vertex, Sources& sources) const {
  Sources higher[2];
  for (int number : GetBarsAtVertex(vertex))
    for (const auto& source : GetBarSources(bar[number]))
      higher[source.cell->GetDimension() == 1 ? 0 : 1].push_back(source);
  for (const Sources& list : higher)
    for (const auto& source : list)
      if (!Has(sources, source.operand)) sources.push_back({source.operand, source.cell, 0});
  for (int patch : GetPatchesAtVertex(vertex))
    for (const auto& source : GetPatchSources(patch))
      if (!Has(sources, source.operand)) sources.push_back({source.operand, source.cell, 0});
  SortByOperand(sources);
}

std::vector<int> ZEOPolyArrangement::Core::GetPatchesAtVertex(int vertex) const {
  const int sheet = regions.label[mesh->GetNode(vertex)];
  if (!regions.isSpecial[vertex] && sheet >= 0) return {regions.patchOf[sheet]};
  std::vector<int> patches;
  const int own = mesh->FindInBand(vertex);
  if (!regions.isSpecial[vertex] || own < 0) return patches;
  if (!_elementsAt) _elementsAt.emplace(mesh->band);
  for (int number : (*_elementsAt)[own])
    if (const Element& element = mesh->band.element[number]; element.vertex[2] >= 0)
      patches.push_back(regions.patchOf[element.sheet]);
  std::sort(patches.begin(), patches.end());
  patches.erase(std::unique(patches.begin(), patches.end()), patches.end());
  return patches;
}

// Through each face of an operand one enters or leaves the volumes that it bounds. Shortening takes the triangles of
// thin regions away, so this comes before it. False when two ways to a region disagree: winding numbers miss that at
// walls.
bool ZEOPolyArrangement::Core::FindRegionSources() {
  _regionSources.assign(regions.nbRegions, {});
  std::vector<std::vector<int>> patchesOf(regions.nbRegions);
  for (std::size_t i = 0; i < regions.patch.size(); ++i)
    for (int region : regions.patch[i].region) patchesOf[region].push_back(static_cast<int>(i));
  std::vector<Cover> cover(regions.nbRegions);
  std::vector<unsigned char> isKnown(regions.nbRegions);
  std::vector<int> open{0};
  isKnown[0] = 1;
  bool doAgree = true;
  for (const auto& [region, own, volume] : regions.known) {
    Cover known;
    if (volume != 0 && operand[own]->body->GetNbVolumes() > 0) known[{own, volume}] = 1;
    if (std::exchange(isKnown[region], 1)) {
      doAgree &= known == cover[region];
      continue;
    }
    cover[region] = std::move(known);
    open.push_back(region);
  }
  constexpr int Many = 4096;
  for (int nbDone = 1; !open.empty(); ++nbDone) {
    if (nbDone % Many == 0) ZEOBarOfRun::Ask();
    const int region = open.back();
    open.pop_back();
    for (const auto& [volume, times] : cover[region])
      _regionSources[region].push_back({volume.first, operand[volume.first]->body->GetVolume(volume.second), 1});
    for (int number : patchesOf[region]) {
      const Patch& patch = regions.patch[number];
      const int side = patch.region[0] == region ? 1 : 0, other = patch.region[side];
      Cover beyond = Pass(patch, side, cover[region]);
      if (std::exchange(isKnown[other], 1)) {
        doAgree &= beyond == cover[other];
        continue;
      }
      cover[other] = std::move(beyond);
      open.push_back(other);
    }
  }
  return doAgree;
}

// Goes through a patch to one of its sides.
auto ZEOPolyArrangement::Core::Pass(const Patch& patch, int side, Cover cover) const -> Cover {
  Arrangement::SourceTriangle only;
  for (const auto& source : mesh->GetSources(patch.triangle, only)) {
    const OperandBody& own = *operand[source.operand];
    if (own.body->GetNbVolumes() == 0) continue;
    const auto& volume = own.flat.cell[own.flat.GetCell(source.triangle)].volume;
    const int entered = source.sign > 0 ? side : 1 - side;
    ++cover[{source.operand, volume[entered]}];
    --cover[{source.operand, volume[1 - entered]}];
  }
  std::erase_if(cover, [](const auto& entry) { return entry.first.second == 0 || entry.second == 0; });
  return cover;
}
