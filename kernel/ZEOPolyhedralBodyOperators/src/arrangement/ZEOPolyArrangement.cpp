/*
 * Offers the arrangement of several bodies to callers, who address operands, regions, patches,
 * bars and vertices by number, while the work is done in a shared `Core`. Operands are added and
 * given their flags first, then `Arrange` or `MakeRegions` selects the band and computes. The
 * queries read what the core holds after that. `BuildBody` needs regions and lets a rule decide
 * what goes into the new body. Where the core splits into layers, `BuildBody` and
 * `GetDividedCells` handle each layer as an arrangement of its own.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

#include <algorithm>
#include <cmath>

#include "ArrangementCore.h"
#include "BodyBuilder.h"
#include "CutSides.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

// The defaults of a rule accept every source, keep nothing extra and give each region the matter
// 0. A derived rule overrides just what differs.
ZEOPolyArrangementRule::~ZEOPolyArrangementRule() = default;
int ZEOPolyArrangementRule::GetMatter(const ZEOPolyArrangement&, int) const { return 0; }
bool ZEOPolyArrangementRule::IsSourceOfVolume(int) const { return true; }
bool ZEOPolyArrangementRule::IsSourceOfFace(const ZEOPolyArrangement&, int, int) const { return true; }
bool ZEOPolyArrangementRule::IsSourceOfEdge(int, int) const { return true; }
bool ZEOPolyArrangementRule::IsSourceOfVertex(int, int) const { return true; }
short ZEOPolyArrangementRule::KeepPatch(const ZEOPolyArrangement&, int) const { return 0; }
short ZEOPolyArrangementRule::KeepBar(const ZEOPolyArrangement&, int) const { return 0; }
unsigned char ZEOPolyArrangementRule::KeepVertex(const ZEOPolyArrangement&, int) const { return 0; }
// With this default, `BuildBody` fails as soon as the core has parts. A rule that can work with
// parts of bodies has to return 0.
unsigned char ZEOPolyArrangementRule::NeedsWholeBodies(const ZEOPolyArrangement&) const { return 1; }
// One operand with a volume is enough. Without operands, or with sheets and wires alone, the
// answer is 0.
unsigned char ZEOPolyArrangementRule::HasVolumes(const ZEOPolyArrangement& arrangement) const {
  for (int i = 0; i < arrangement.GetNbOperands(); ++i)
    if (arrangement.GetOperand(i).GetNbVolumes() > 0) return 1;
  return 0;
}

ZEOPolyArrangement::ZEOPolyArrangement(const ZEOPolyBodyOverlayOptions& options)
    : _core(std::make_unique<Core>(options)) {}
// Takes over a finished core. `GetDividedCells` and `AddToBody` wrap single layers this way, to
// use the same queries on them.
ZEOPolyArrangement::ZEOPolyArrangement(std::unique_ptr<Core> core) : _core(std::move(core)) {}
// Defined here because deleting the core requires its complete type.
ZEOPolyArrangement::~ZEOPolyArrangement() = default;

// Returns the index of the new operand, by which the other methods address it. The first one gets
// 0, and since operands are appended, earlier numbers stay valid.
int ZEOPolyArrangement::AddOperand(ZEOPolyBody& body, const ZEOMathTransformation* transformation, Kind kind) {
  _core->operand.push_back(std::make_unique<Arrangement::OperandBody>(body, transformation, kind));
  return GetNbOperands() - 1;
}
// Lumps of a tool may meet only if it is a surface, so `isSurface` has to be settled before this
// call.
void ZEOPolyArrangement::SetTool(int operand) {
  Arrangement::Operand& flat = _core->operand[operand]->flat;
  flat.isTool = true;
  flat.doLumpsMeet = flat.isSurface;
  flat.LetWireMeetItself();
}
// Sets both flags together, so that an operand that may meet itself is also cut by itself, and
// switching off undoes both.
void ZEOPolyArrangement::SetInside(int operand, unsigned char on) {
  Arrangement::Operand& flat = _core->operand[operand]->flat;
  flat.mayMeetItself = flat.isCutByItself = on;
}
void ZEOPolyArrangement::LetFacesMeet(int operand) {
  _core->operand[operand]->LetFacesMeet();
  _core->operand[operand]->flat.LetWireMeetItself();
}
void ZEOPolyArrangement::SetProgressCallback(ZEOProgressCallbackAdapter* callback) { _core->callback = callback; }

// The band has to be selected before anything is arranged. If that fails, the caller gets E_FAIL
// whatever the code was, whereas the second step returns its own code. Both go through `Run`, as
// does `MakeRegions` below.
HRESULT ZEOPolyArrangement::Arrange() {
  if (_core->Run([&] { return _core->SelectBand(); }) < 0) return E_FAIL;
  return _core->Run([&] { return _core->Arrange(); });
}
HRESULT ZEOPolyArrangement::MakeRegions() {
  if (_core->Run([&] { return _core->SelectBand(); }) < 0) return E_FAIL;
  return _core->Run([&] { return _core->MakeRegions(); });
}
// Selects no band itself, unlike the two methods above.
HRESULT ZEOPolyArrangement::JoinBorders(unsigned char alsoInside) {
  return _core->Run([&] { return _core->JoinBorders(alsoInside != 0); });
}

const ZEOPolyBodyOverlayOptions& ZEOPolyArrangement::GetOptions() const { return _core->options; }
int ZEOPolyArrangement::GetNbOperands() const { return static_cast<int>(_core->operand.size()); }
ZEOPolyBody& ZEOPolyArrangement::GetOperand(int operand) const { return *_core->operand[operand]->body; }
unsigned char ZEOPolyArrangement::IsSolid(int operand) const { return _core->operand[operand]->isSolid; }

int ZEOPolyArrangement::GetNbRegions() const { return _core->regions.nbRegions; }
int ZEOPolyArrangement::GetWindingNumber(int region, int operand) const {
  return _core->regions.GetWinding(region, operand);
}
// A cover counts only with a positive number of times, so entries with zero or less don't matter,
// and a region without entries isn't covered.
unsigned char ZEOPolyArrangement::IsCovered(int region) const {
  return std::ranges::any_of(_core->regions.covers[region], [](const auto& cover) { return cover.times > 0; });
}
// Region 0 gives 0 without a look at the measures. The loops over the regions of solids further
// down skip it as well.
double ZEOPolyArrangement::GetVolume(int region) const {
  return region > 0 ? _core->GetMeasures().volume[region] : 0.0;
}
const std::vector<int>& ZEOPolyArrangement::GetPatches(int region) const {
  return _core->GetMeasures().patches[region];
}

const ZEOPolyArrangement::Sources& ZEOPolyArrangement::GetRegionSources(int region) const {
  return _core->regionSources[region];
}

int ZEOPolyArrangement::GetNbPatches() const { return static_cast<int>(_core->regions.patch.size()); }
ZEOPolyArrangement::Sources ZEOPolyArrangement::GetPatchSources(int patch) const {
  return _core->sources.GetPatchSources(patch);
}
int ZEOPolyArrangement::GetOrientationOn(int patch, int operand) const {
  return _core->cutters.GetOrientationOn(patch, operand);
}
int ZEOPolyArrangement::GetOrientationOfLayers(int patch, int operand) const {
  return _core->sources.GetOrientationOfLayers(patch, operand);
}
unsigned char ZEOPolyArrangement::IsOnWall(int patch) const { return _core->sources.IsOnWall(patch); }
// Side 0 of a patch is its front, and side 1 is behind it.
int ZEOPolyArrangement::GetRegionInFront(int patch) const { return _core->GetRegion(patch, 0); }
int ZEOPolyArrangement::GetRegionBehind(int patch) const { return _core->GetRegion(patch, 1); }
double ZEOPolyArrangement::GetArea(int patch) const { return _core->GetArea(patch); }
void ZEOPolyArrangement::VisitTriangles(const std::function<void(int, const Triangle&)>& visit) const {
  const Arrangement::Mesh& mesh = *_core->mesh;
  // The numbers are collected first and visited afterwards in a plain loop, so the callback runs
  // for one triangle after another on the calling thread.
  const auto triangles =
      mesh.CollectFromTriangles<int>([](int triangle, std::vector<int>& all) { all.push_back(triangle); });
  for (const int triangle : triangles) {
    visit(_core->regions.GetPatch(mesh, triangle), mesh.GetCorners(mesh.GetVertices(triangle)));
  }
}

int ZEOPolyArrangement::GetNbBars() const { return static_cast<int>(_core->bar.size()); }
void ZEOPolyArrangement::GetBarVertices(int bar, int& start, int& end) const {
  start = _core->bar[bar].bar.a;
  end = _core->bar[bar].bar.b;
}
ZEOPolyArrangement::Sources ZEOPolyArrangement::GetBarSources(int bar) const {
  return _core->sources.GetBarSources(bar);
}
// The entries follow the order around the bar, so neighbours in the list are neighbours in space.
// There is one entry per use, so a patch that meets the bar twice appears twice. The flag tells
// whether the use runs in the bar's own direction.
std::vector<ZEOPolyArrangement::PatchAtBar> ZEOPolyArrangement::GetPatchesAtBar(int bar) const {
  std::vector<PatchAtBar> patches;
  for (const Arrangement::BarUse& use : _core->SortAroundBar(_core->GetUses(_core->bar[bar])))
    patches.push_back({_core->GetPatch(use), !use.isReversed});
  return patches;
}

int ZEOPolyArrangement::GetNbVertices() const { return _core->mesh->GetNbVertices(); }
ZEOMathPoint ZEOPolyArrangement::GetPosition(int vertex) const { return _core->mesh->GetPosition(vertex); }
ZEOPolyArrangement::Sources ZEOPolyArrangement::GetVertexSources(int vertex) const {
  return _core->sources.GetVertexSources(vertex);
}
std::vector<int> ZEOPolyArrangement::GetPatchesAtVertex(int vertex) const {
  return _core->sources.GetPatchesAtVertex(vertex);
}

// A single source vertex without edges and faces suffices, even if other operands have edges or
// faces at the same place.
unsigned char ZEOPolyArrangement::IsLoneVertex(int vertex) const {
  return std::ranges::any_of(_core->sources.GetVertexCells(vertex), [](const Source& source) {
    const ZEOPolyVertex* cell = source.cell->CastToVertex();
    return ZEOPolyVertexEdgeIterator(cell).End() && ZEOPolyVertexFaceIterator(cell).End();
  });
}

// The free function takes the bar before the operands, so the arguments change places here.
int ZEOPolyArrangement::GetMeetingSense(int operand, int cutter, int bar) const {
  return Arrangement::GetMeetingSense(*_core, bar, operand, cutter);
}
// `GetPiece` takes a plain number, which means a region for a solid operand and a patch for
// others. Callers must choose between this method and `GetPieceOfPatch` by `IsSolid`, as
// `GetLargestCut` does.
ZEOPolyArrangement::Piece ZEOPolyArrangement::GetPieceOfRegion(int operand, int cutter, int region) const {
  return _core->cutters.GetSides(operand, cutter).GetPiece(region);
}
ZEOPolyArrangement::Piece ZEOPolyArrangement::GetPieceOfPatch(int operand, int cutter, int patch) const {
  return _core->cutters.GetSides(operand, cutter).GetPiece(patch);
}

// Compares the values of the enumeration, so their order matters and `Uncut` has to be the lowest.
// An operand without pieces gives `Uncut`.
ZEOPolyArrangement::Cut ZEOPolyArrangement::GetLargestCut(int operand, int cutter) const {
  Cut largest = Uncut;
  if (IsSolid(operand))
    for (int i = 1; i < GetNbRegions(); ++i) largest = std::max(largest, GetPieceOfRegion(operand, cutter, i).cut);
  else
    for (int i = 0; i < GetNbPatches(); ++i) largest = std::max(largest, GetPieceOfPatch(operand, cutter, i).cut);
  return largest;
}

// With layers, the result is the union of theirs, and a cell divided in several of them is listed
// once. Each layer is destroyed right after its call, so the pointers must refer to cells that
// don't belong to it.
std::set<const ZEOPolyCell*> ZEOPolyArrangement::GetDividedCells(int operand, int cutter) const {
  std::set<const ZEOPolyCell*> cells;
  auto layers = Arrangement::MakeLayers(*_core);
  for (std::unique_ptr<Core>& layer : layers)
    cells.merge(ZEOPolyArrangement(std::move(layer)).GetDividedCells(operand, cutter));
  if (!layers.empty()) return cells;
  // A region or patch can have sources in several operands, including the cutter, so those of
  // other operands are left out.
  const auto add = [&](const Piece& piece, const Sources& sources) {
    if (piece.cut != Divided) return;
    for (const Source& source : sources)
      if (source.operand == operand) cells.insert(source.cell);
  };
  if (IsSolid(operand))
    for (int i = 1; i < GetNbRegions(); ++i) add(GetPieceOfRegion(operand, cutter, i), GetRegionSources(i));
  else
    for (int i = 0; i < GetNbPatches(); ++i) add(GetPieceOfPatch(operand, cutter, i), GetPatchSources(i));
  return cells;
}

// The result is cleared before the checks, so that callers find null after an early failure.
HRESULT ZEOPolyArrangement::BuildBody(const ZEOPolyArrangementRule& rule, ZEOPolyBody*& result,
                                      ZEOPolyBodyNaryObserver* observer, VolumesWithRegion* volumes) const {
  result = nullptr;
  if (!_core->hasRegions || (_core->HasParts() && rule.NeedsWholeBodies(*this))) return E_FAIL;
  return _core->Run([&] { return AddToBody(rule, result, observer, volumes); });
}

// Calls itself for each layer, and all of them add to the same `result`. The builder below runs
// only on a core without layers.
HRESULT ZEOPolyArrangement::AddToBody(const ZEOPolyArrangementRule& rule, ZEOPolyBody*& result,
                                      ZEOPolyBodyNaryObserver* observer, VolumesWithRegion* volumes) const {
  auto layers = Arrangement::MakeLayers(*_core);
  for (std::unique_ptr<Core>& core : layers) {
    const ZEOPolyArrangement layer(std::move(core));
    // Layers get no `volumes`, so the caller's list stays as it was if there are any. A layer that
    // yields nothing returns S_FALSE, which isn't negative, so the loop goes on.
    if (layer.AddToBody(rule, result, observer, nullptr) < 0) return E_FAIL;
  }
  // Judged by the body and not by the last code: if the first layer builds something and the
  // second nothing, this is still S_OK.
  if (!layers.empty()) return result ? S_OK : S_FALSE;
  Arrangement::BodyBuilder builder(*this, *_core, rule);
  const HRESULT code = builder.Run(result, observer);
  if (volumes) *volumes = builder.GetVolumes();
  return code;
}
