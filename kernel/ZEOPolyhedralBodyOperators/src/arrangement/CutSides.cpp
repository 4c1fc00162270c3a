#include "CutSides.h"

#include <algorithm>
#include <cmath>

#include "MeetingLines.h"
#include "UnionFind.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"

namespace Arrangement {

// ---- At one bar ----

namespace {

using Core = ZEOPolyArrangement::Core;

// Returns 1 if a free edge of the operand runs along the bar, -1 if it runs against it, 0 if there is none.
int FindWire(const Core& core, const Core::BarRecord& record, const Cutter& owner) {
  for (const Core::BarMark& mark : core.GetMarks(record))
    if (mark.operand == owner.operand && core.operand[mark.operand]->edge[mark.edge].isFree)
      return mark.isReversed ? -1 : 1;
  return 0;
}

// Returns whether everything that lies on the cutter is on side 1.
bool IncludesSkin(const Core& core, int cutter) { return core.operand[cutter]->isSolid || core.options.IsHalfSpace(); }

// The triangles around a bar that lie on the operand or on the cutter.
class Blades {
 public:
  Blades(const Core& core, int bar, const Cutter& operand, const Cutter& cutter)
      : _core(core), _includesSkin(IncludesSkin(core, cutter.operand)) {
    const Cutters::Uses uses = core.cutters.GetUsesOn(bar, operand, cutter);
    if (uses.empty()) return;
    for (const BarUse& use : core.SortAroundBar(uses, core.GetUses(core.bar[bar])[0])) {
      const int patch = core.GetPatch(use);
      const int onOperand = core.cutters.GetOrientationOn(patch, operand);
      _blade.push_back({use, patch, onOperand, core.cutters.GetOrientationOn(patch, cutter)});
      if (_blade.back().onCutter != 0) _cutting.push_back(static_cast<int>(_blade.size()) - 1);
    }
  }

  // Returns the operand's patches with their sides. Patches that lie on the cutter, or continue its plane where it
  // ends, are on no side. They get the side that is free, so that they are separated from the rest.
  std::vector<BarCut::Side> GetSides() const {
    std::vector<BarCut::Side> sides;
    bool isAnyCommon = false, isAnyFirst = false, isAnySecond = false;
    for (int i = 0; i < static_cast<int>(_blade.size()); ++i) {
      const Blade& blade = _blade[i];
      if (blade.onOperand == 0) continue;
      const int side = blade.IsCommon() ? 0 : GetSide(i);
      isAnyCommon |= blade.IsCommon();
      isAnyFirst |= side > 0;
      isAnySecond |= side < 0;
      // A patch faces as the operand's triangles do when its orientation is 1.
      sides.push_back({blade.patch, blade.use.isReversed != (blade.onOperand > 0), side, blade.IsCommon()});
    }
    const int free = isAnyFirst == isAnySecond ? 0 : isAnyFirst ? -1 : 1;
    const int ofCommon = free < 0 && !_includesSkin ? -1 : 1;
    for (BarCut::Side& blade : sides) {
      if (blade.side != 0) continue;
      blade.side = blade.isCommon ? ofCommon : isAnyCommon ? -ofCommon : free;
      blade.isHint = true;
    }
    return sides;
  }

 private:
  struct Blade {
    BarUse use;
    int patch, onOperand, onCutter;  // orientation on the operand and on the cutter, 0 if it isn't there
    bool IsCommon() const { return onOperand != 0 && onCutter != 0; }
  };

  // Returns the side of the cutter that faces a blade of the operand. Where the cutter ends, both sides do: then its
  // plane decides.
  int GetSide(int number) const {
    if (_cutting.empty()) return 0;
    const auto after = std::ranges::upper_bound(_cutting, number);
    const Blade* next = &_blade[after == _cutting.end() ? _cutting.front() : *after];
    const auto before = std::ranges::lower_bound(_cutting, number);
    const Blade* last = &_blade[before == _cutting.begin() ? _cutting.back() : before[-1]];
    const int one = next->use.isReversed == (next->onCutter > 0) ? -1 : 1;
    const int two = last->use.isReversed == (last->onCutter > 0) ? 1 : -1;
    if (one == two) return one;
    const ZEOMathVector direction = GetWay(_blade[number]);
    const double height = direction * GetNormal(*next) + direction * GetNormal(*last);
    constexpr double flat = 1e-6;
    return height > flat ? -1 : height < -flat ? 1 : 0;
  }

  // Returns the direction from the bar into the triangle.
  ZEOMathVector GetWay(const Blade& blade) const {
    ZEOMathVector direction = _core.mesh->GetHeight(blade.use.triangle, blade.use.bar);
    direction.Normalize();
    return direction;
  }
  ZEOMathVector GetNormal(const Blade& blade) const {
    const auto [a, b, c] = _core.mesh->GetCorners(_core.mesh->GetVertices(blade.use.triangle));
    ZEOMathVector normal = blade.onCutter * ((b - a) ^ (c - a));
    normal.Normalize();
    return normal;
  }

  const Core& _core;
  const bool _includesSkin;   // of the cutter
  std::vector<Blade> _blade;  // counter-clockwise seen from the end of the bar
  std::vector<int> _cutting;  // indices of those on the cutter
};

}  // namespace

bool BarCut::IsPassing() const {
  return std::any_of(blades.begin(), blades.end(), [this](const Side& one) { return one.side != blades[0].side; });
}

BarCut FindCut(const Core& core, int bar, const Cutter& operand, const Cutter& cutter) {
  BarCut cut{Blades(core, bar, operand, cutter).GetSides(), FindWire(core, core.bar[bar], cutter)};
  if (cut.wire != 0)
    for (BarCut::Side& blade : cut.blades) blade = {blade.patch, blade.isLeft, blade.isLeft == (cut.wire > 0) ? 1 : -1};
  return cut;
}

int GetMeetingSense(const Core& core, int bar, int operand, int cutter) {
  // Thousands of leaves may have a bar in common that is far from the operand.
  if (!std::ranges::binary_search(core.cutters.GetExtent(operand).bar, bar)) return 0;
  for (const Cutter& leaf : core.cutters.GetLeavesAt(bar, cutter)) {
    const MeetingLines& lines = core.cutters.GetMeetingLines(operand, leaf);
    const int sense =
        lines.HasBar(bar) ? lines.GetSense(bar, operand < leaf) : FindMeetingSense(core, bar, operand, leaf);
    if (sense != 0) return sense;
  }
  return 0;
}

int FindMeetingSense(const Core& core, int bar, const Cutter& operand, const Cutter& cutter) {
  const Core::BarRecord& record = core.bar[bar];
  int nbOwn = 0, nbCutting = 0, nbCommon = 0, senseOfCommon = 0;
  for (const BarUse& use : core.cutters.GetUsesOn(bar, operand, cutter)) {
    const int patch = core.GetPatch(use);
    const int onOperand = core.cutters.GetOrientationOn(patch, operand);
    const int onCutter = core.cutters.GetOrientationOn(patch, cutter);
    nbOwn += onOperand != 0;
    nbCutting += onCutter != 0;
    if (onOperand == 0 || onCutter == 0) continue;
    ++nbCommon;
    senseOfCommon = use.isReversed != (onOperand > 0) ? 1 : -1;
  }
  const int ownWire = FindWire(core, record, operand), wire = FindWire(core, record, cutter);
  if ((nbOwn == 0 && ownWire == 0) || (nbCutting == 0 && wire == 0)) return 0;
  if (ownWire != 0 || wire != 0) return ownWire != 0 ? ownWire : wire;
  if (nbCommon == 1) return senseOfCommon;
  if (nbCommon == 2) return 0;
  for (const BarCut::Side& blade : FindCut(core, bar, operand, cutter).blades)
    if (blade.side != 0) return blade.isLeft == (blade.side > 0) ? 1 : -1;
  return 1;
}

// ---- Pieces ----

namespace {

void AddPatches(const BarCut& cut, int bar, double length, bool isDoubtful, std::vector<PatchAtBar>& patches) {
  using enum PatchAtBar::Kind;
  const PatchAtBar::Kind kind = isDoubtful ? Doubtful : cut.IsPassing() ? Unknown : Joined;
  for (const BarCut::Side& blade : cut.blades)
    patches.push_back({bar, blade.patch, length, static_cast<signed char>(blade.side), kind});
}

// Returns six times the volume of each lump of a surface, negative if its triangles face inwards, and 0 if it is
// thinner than the tolerance. Open lumps only enclose something together, so each of them has the volume of all.
// Returns nothing for a single lump, which touches no others.
std::vector<double> GetVolumesOfLumps(const Operand& surface, double tolerance) {
  if (surface.nbLumps < 2) return {};
  constexpr double Rounding = 1e-9;
  struct Lump {
    double volume = 0, area = 0;
    ZEOMathVector normal;  // sum of all normals, weighted by area; null for closed lumps
  };
  std::vector<Lump> lumps(surface.nbLumps);
  ZEOMathPoint origin;
  for (int triangle = 0; triangle < surface.nbTriangles && surface.corner[triangle][2] >= 0; ++triangle) {
    const auto [a, b, c] = surface.corner[triangle];
    const ZEOMathPoint& start = surface.position[a];
    if (triangle == 0) origin = start;
    const ZEOMathVector normal = (surface.position[b] - start) ^ (surface.position[c] - start);
    Lump& lump = lumps[surface.GetLump(triangle)];
    lump.volume += (start - origin) * normal;
    lump.area += normal.Norm();
    lump.normal = lump.normal + normal;
  }
  const auto isOpen = [](const Lump& lump) { return lump.normal.Norm() > Rounding * lump.area; };
  Lump open;  // all open lumps together
  double total = 0;
  for (const Lump& lump : lumps) {
    total += lump.volume;
    if (!isOpen(lump)) continue;
    open.volume += lump.volume;
    open.area += lump.area;
  }
  std::vector<double> volumes;
  for (const Lump& lump : lumps) {
    const auto& [volume, area, normal] = isOpen(lump) ? open : lump;
    // If two lumps coincide, the one that faces as all together do is the inner one, which fills a hollow. It has to
    // count as the smaller one.
    const double share = (volume > 0) == (total > 0) ? 1 - Rounding : 1;
    volumes.push_back(std::fabs(volume) > tolerance * area ? share * volume : 0);
  }
  return volumes;
}

}  // namespace

CutSides::CutSides(const Core& core, int operand, int cutter)
    : _core(core),
      _cutters(core.cutters),
      _volumeOfLump(core.operand[cutter]->isSolid
                        ? std::vector<double>()
                        : GetVolumesOfLumps(core.flat[cutter], core.options.GetEffectiveTolerance())) {
  if (core.operand[operand]->isSolid)
    DivideSolid(operand, cutter);
  else
    DivideSurface(operand, cutter);
  if (ZEOKVXOutput::GetOut().IsOpen()) TraceVotes(operand, cutter);
}

// Traces what the sides were derived from, for those who look for a piece on the other side. In solids areas vote, in
// surfaces lengths.
void CutSides::TraceVotes(int operand, int cutter) const {
  const bool isSolid = _core.operand[operand]->isSolid;
  std::map<int, ZEOMathBox> boxes;  // by piece
  const auto triangles =
      _core.mesh->CollectFromTriangles<int>([](int triangle, std::vector<int>& all) { all.push_back(triangle); });
  for (const int triangle : triangles) {
    const int patch = _core.regions.GetPatch(*_core.mesh, triangle);
    const auto addTo = [&](int part) {
      for (const ZEOMathPoint& corner : _core.mesh->GetCorners(_core.mesh->GetVertices(triangle)))
        boxes[_piece[part]].Add(corner);
    };
    if (!isSolid && _onOperand[patch] != 0) addTo(patch);
    for (const int region : _core.regions.patch[patch].region)
      if (isSolid && region >= 0 && _core.regions.GetWinding(region, operand) > 0) addTo(region);
  }
  for (const auto& [piece, box] : boxes)
    ZEOKVXOutput::GetOut() << "Operand " << operand << " cut by " << cutter << ": the piece around "
                           << box.GetLow() + 0.5 * (box.GetHigh() - box.GetLow()) << " has " << _size[piece][0]
                           << " of its cuts on side 1, " << _size[piece][1] << " on the other one\n";
}

// Divides a surface, which is cut along bars.
void CutSides::DivideSurface(int operand, int cutter) {
  const int count = static_cast<int>(_core.regions.patch.size()), nbBars = static_cast<int>(_core.bar.size());
  _onOperand = _cutters.GetOrientationsOn(operand);
  FindLumps(operand);
  UnionFind parts(count);
  std::vector<PatchAtBar> patches;
  for (int bar = 0; bar < nbBars; ++bar)
    for (const auto& [joint, uncut] : GetJoints(bar, GetUncut(bar, operand))) {
      for (const BarCut::Side& blade : uncut.blades) parts.Join(uncut.blades[0].patch, blade.patch);
      if (!IsInsidePatch(uncut))
        AddPatches(uncut, joint, GetLength(bar), IsShort(bar) || HasNeedles(_core, bar, operand), patches);
    }
  PieceFinder finder(count, nbBars + static_cast<int>(_joint.size()), std::move(patches));
  std::vector<int> touched;
  for (const Cutter& leaf : _cutters.GetLeaves(cutter)) finder.AddCutter(CutByLeaf(operand, leaf, touched));
  UnionFind pieces = finder.Run();
  SetPieces(pieces, parts);
  SetSidesOfCommon(cutter);
  SetCuts(touched);
}

// Puts what lies on the cutter on side 1, unless everything beside it is there, too. A solid or half space includes its
// skin, whatever is beside it.
void CutSides::SetSidesOfCommon(int cutter) {
  std::map<int, bool> isAllFirst;  // by piece: everything beside it is on side 1
  for (const auto& [common, other] : _besideCommon) {
    const int piece = _piece[common], next = _piece[other];
    if (piece != next) isAllFirst.try_emplace(piece, true).first->second &= GetMainSide(next) != -1;
  }
  for (const int patch : _common) {
    const auto found = isAllFirst.find(_piece[patch]);
    const bool isFirst =
        IncludesSkin(_core, cutter) ? GetSideOnSkin(patch, cutter) > 0 : found == isAllFirst.end() || !found->second;
    _size[_piece[patch]] = {isFirst ? 1.0 : 0.0, isFirst ? 0.0 : 1.0};
  }
}

std::vector<PatchAtBar> CutSides::CutByLeaf(int operand, const Cutter& leaf, std::vector<int>& touched) {
  constexpr double Hint = 1e-6;  // share of a vote that only counts if nothing else shows the side
  const MeetingLines& lines = _cutters.GetMeetingLines(operand, leaf);
  for (const int patch : _cutters.GetExtent(leaf).patch)
    if (_onOperand[patch] != 0 && !lines.IsPatchPassed(patch)) _common.push_back(patch);
  std::vector<PatchAtBar> patches;
  for (const int bar : lines.GetCommonBars())
    for (const auto& [joint, cut] : GetJoints(bar, InspectBar(bar, operand, leaf))) {
      const double length = GetLength(bar);
      if (!IsInsidePatch(cut)) {
        // Patches that all lie on the cutter are connected, whatever is beside them.
        const bool isCommon = std::ranges::all_of(cut.blades, [&](const BarCut::Side& blade) {
          return _cutters.GetOrientationOn(blade.patch, leaf) != 0 && !lines.IsPatchPassed(blade.patch);
        });
        const bool isDoubtful =
            !isCommon && (cut.blades[0].side != 0 || IsShort(bar) || IsDoubtful(_core, bar, operand, leaf));
        AddPatches(cut, joint, length, isDoubtful, patches);
      }
      if (cut.IsPassing() || cut.wire != 0) touched.push_back(cut.blades[0].patch);
      const int betweenSkins = GetSideAtBarBetweenSkins(bar, leaf);
      const auto common = std::ranges::find_if(cut.blades, &BarCut::Side::isCommon);
      for (const BarCut::Side& blade : cut.blades) {
        if (blade.side == 0 || blade.isCommon || lines.IsPatchPassed(blade.patch)) continue;
        if (common != cut.blades.end()) _besideCommon.emplace_back(common->patch, blade.patch);
        const bool isCut = cut.blades.size() > 1 && !blade.isHint;  // otherwise a free border only touches the cutter
        const double weight = isCut ? length : Hint * length;
        // Outside one solid or skin of the cutter may be inside the next one.
        const bool isFirst = betweenSkins != 0
                                 ? betweenSkins > 0
                                 : blade.side > 0 || IsInside(_core.regions.patch[blade.patch], leaf.operand);
        _vote.push_back({joint, blade.patch, isFirst ? weight : 0, isFirst ? 0 : weight});
      }
    }
  return patches;
}

bool CutSides::IsInside(const Patch& patch, int cutter) const {
  // Patches that are folded onto themselves have no regions.
  return std::ranges::all_of(patch.region,
                             [&](int region) { return region >= 0 && _core.regions.GetWinding(region, cutter) > 0; });
}

// If a patch lies on the walls of skins that touch there, returns the side on which both sides of it are, otherwise 0.
// The triangles of the skins face opposite ways there. The smaller skin decides: what is beside its wall lies behind
// its triangles if its volume is positive, otherwise in front of them.
int CutSides::GetSideBetweenSkins(int patch, int cutter) const {
  if (_volumeOfLump.empty() || _core.sources.GetOrientationOfLayers(patch, cutter) != 0) return 0;
  double smallest = HUGE_VAL;
  SourceTriangle only;
  for (const SourceTriangle& source : _core.GetSourceTriangles(patch, only)) {
    if (source.operand != cutter) continue;
    const double volume = _volumeOfLump[_core.flat[cutter].GetLump(source.triangle)];
    if (std::fabs(volume) < std::fabs(smallest)) smallest = volume;
  }
  return (smallest > 0) - (smallest < 0);
}
// Returns the same for a bar, if all patches of the cutter around it lie on such walls.
int CutSides::GetSideAtBarBetweenSkins(int bar, const Cutter& cutter) const {
  if (_volumeOfLump.empty()) return 0;
  int side = 0;
  for (const BarUse& use : _cutters.GetUsesOn(bar, cutter)) {
    side = GetSideBetweenSkins(_core.GetPatch(use), cutter.operand);
    if (side == 0) return 0;
  }
  return side;
}
// Returns the side of a patch on the skin of a solid or half space: 1, unless it lies between skins that touch.
int CutSides::GetSideOnSkin(int patch, int cutter) const {
  const int betweenSkins = GetSideBetweenSkins(patch, cutter);
  return betweenSkins != 0 ? betweenSkins : 1;
}

void CutSides::FindLumps(int operand) {
  const Operand& flat = _core.flat[operand];
  if (flat.nbLumps < 2 || flat.mayMeetItself) return;
  SourceTriangle only;
  for (int patch = 0; patch < std::ssize(_core.regions.patch); ++patch) {
    const auto sources = _core.GetSourceTriangles(patch, only);
    const auto source = std::ranges::find(sources, operand, &SourceTriangle::operand);
    _lump.push_back(source == sources.end() ? -1 : flat.GetLump(source->triangle));
  }
}

// Divides the patches around a bar into joints: those of different lumps only touch there.
std::vector<std::pair<int, BarCut>> CutSides::GetJoints(int bar, BarCut cut) {
  std::vector<std::pair<int, BarCut>> joints;
  const auto getLump = [this](const BarCut::Side& blade) { return _lump.empty() ? 0 : _lump[blade.patch]; };
  while (!cut.blades.empty()) {
    const int lump = getLump(cut.blades[0]);
    const auto others =
        std::ranges::stable_partition(cut.blades, [&](const auto& blade) { return getLump(blade) == lump; });
    const int next = static_cast<int>(_core.bar.size() + _joint.size());
    const int number = joints.empty() && others.empty() ? bar : _joint.try_emplace({bar, lump}, next).first->second;
    joints.push_back({number, {{cut.blades.begin(), others.begin()}, cut.wire}});
    cut.blades.erase(cut.blades.begin(), others.begin());
  }
  return joints;
}

double CutSides::GetLength(int bar) const {
  const auto [a, b] = _core.bar[bar].bar;
  return _core.mesh->GetPosition(a).DistanceTo(_core.mesh->GetPosition(b));
}
// Returns whether the bar is so short that a wire may take another path there than the surface below it.
bool CutSides::IsShort(int bar) const {
  return GetLength(bar) < Limits::WireDetour * _core.options.GetEffectiveTolerance();
}
bool CutSides::IsInsidePatch(const BarCut& cut) {
  return std::ranges::all_of(cut.blades, [&cut](const auto& blade) { return blade.patch == cut.blades[0].patch; });
}

// Returns the operand's patches around a bar, all on side 0.
BarCut CutSides::GetUncut(int bar, int operand) const {
  BarCut cut;
  for (const BarUse& use : _cutters.GetUsesOn(bar, operand)) {
    const int patch = _core.GetPatch(use);
    cut.blades.push_back({patch, use.isReversed != (_onOperand[patch] > 0), 0});
  }
  return cut;
}

// Returns an empty cut if the cutter isn't near.
BarCut CutSides::InspectBar(int bar, int operand, const Cutter& cutter) const {
  const MeetingLines& lines = _cutters.GetMeetingLines(operand, cutter);
  if (!lines.IsPassed(bar)) {
    const bool isMeeting = FindWire(_core, _core.bar[bar], cutter) != 0 || !_cutters.GetUsesOn(bar, cutter).empty();
    BarCut cut = isMeeting ? FindCut(_core, bar, operand, cutter) : BarCut();
    if (IncludesSkin(_core, cutter.operand))
      for (BarCut::Side& blade : cut.blades)
        if (blade.isCommon) blade.side = GetSideOnSkin(blade.patch, cutter.operand);
    return cut;
  }
  BarCut cut = GetUncut(bar, operand);
  if (const int sense = lines.GetSense(bar, operand < cutter))
    for (BarCut::Side& blade : cut.blades) blade.side = blade.isLeft == (sense > 0) ? 1 : -1;
  return cut;
}

void CutSides::SetPieces(UnionFind& pieces, UnionFind& parts) {
  for (int i = 0; i < pieces.GetCount(); ++i) {
    _piece.push_back(pieces.Find(i));
    _part.push_back(parts.Find(i));
  }
  Count();
}

// Divides a solid, which is cut by patches inside it. Walls between its volumes divide it as well, so that a cutter may
// end there.
void CutSides::DivideSolid(int operand, int cutter) {
  const Regions& regions = _core.regions;
  const int count = regions.nbRegions;
  const auto getVolumes = [&](int region) {
    std::vector<const ZEOPolyCell*> volumes;
    for (const auto& source : _core.regionSources[region])
      if (source.operand == operand) volumes.push_back(source.cell);
    return volumes;
  };
  UnionFind pieces(count), parts(count);
  std::vector<Wall> walls;
  std::vector<int> touched, inner;  // regions beside the cutter, and patches between solids of the cutter that touch
  for (int i = 0; i < static_cast<int>(regions.patch.size()); ++i) {
    const Patch& patch = regions.patch[i];
    if (!patch.parts.empty() || patch.triangle < 0) continue;
    const auto [front, behind] = patch.region;
    if (regions.GetWinding(front, operand) < 1 || regions.GetWinding(behind, operand) < 1) continue;
    parts.Join(front, behind);
    const double area = _core.GetArea(i);
    const int orientation = _cutters.GetOrientationOn(i, cutter);
    if (orientation != 0 && IsInside(patch, cutter)) {
      inner.push_back(i);
    } else if (orientation != 0) {
      touched.push_back(front);
      const int betweenSkins = GetSideBetweenSkins(i, cutter);
      for (const int side : {0, 1}) {
        const bool isFirst = betweenSkins != 0 ? betweenSkins > 0 : (orientation > 0) == (side == 1);
        _vote.push_back({i, patch.region[side], isFirst ? area : 0, isFirst ? 0 : area});
      }
    } else if (getVolumes(front) != getVolumes(behind)) {
      walls.push_back({area, front, behind});
    } else {
      pieces.Join(front, behind);
    }
  }
  // A part that lies inside the cutter as a whole isn't cut.
  std::vector<unsigned char> isCut(count);
  for (const int region : touched) isCut[parts.Find(region)] = 1;
  for (const int i : inner) {
    const auto [front, behind] = regions.patch[i].region;
    if (isCut[parts.Find(front)])
      for (const int region : {front, behind}) _vote.push_back({i, region, _core.GetArea(i), 0});
    else
      pieces.Join(front, behind);
  }
  SetPieces(pieces, parts);
  JoinOverWalls(walls);
  SetCuts(touched);
}

// Counts the votes, except for cuts with the same piece on both sides.
void CutSides::Count() {
  _size.assign(_piece.size(), {0, 0});
  for (Vote& vote : _vote) vote.part = _piece[vote.part];
  std::stable_sort(_vote.begin(), _vote.end(), [](const Vote& one, const Vote& two) {
    return std::pair(one.cut, one.part) < std::pair(two.cut, two.part);
  });
  for (std::size_t i = 0, next; i < _vote.size(); i = next) {
    double first = 0, second = 0;
    for (next = i; next < _vote.size() && _vote[next].cut == _vote[i].cut && _vote[next].part == _vote[i].part;
         ++next) {
      first += _vote[next].first;
      second += _vote[next].second;
    }
    if (first > 0 && second > 0) continue;
    _size[_vote[i].part][0] += first;
    _size[_vote[i].part][1] += second;
  }
}

// Joins each piece without cuts to the neighbour with the largest common area; if two are equal, to the one on side 1.
void CutSides::JoinOverWalls(const std::vector<Wall>& patches) {
  std::map<std::pair<int, int>, double> areas;  // a wall may consist of many faces
  for (const Wall& patch : patches) areas[std::minmax({_piece[patch.one], _piece[patch.two]})] += patch.area;
  std::vector<Wall> walls;
  for (const auto& [pieces, area] : areas) walls.push_back({area, pieces.first, pieces.second});
  const double unit = std::pow(_core.options.GetQDTolerance().GetResolution(), 2);
  std::ranges::stable_sort(walls, {}, [&](const Wall& wall) {
    const bool isFirst = GetMainSide(wall.one) == 1 || GetMainSide(wall.two) == 1;
    return std::pair(-std::round(wall.area / unit), !isFirst);
  });
  UnionFind joined(static_cast<int>(_piece.size()));
  const auto isCut = [this](int piece) { return _size[piece][0] + _size[piece][1] > 0; };
  for (const Wall& wall : walls) {
    const int one = joined.Find(wall.one), two = joined.Find(wall.two);
    if (one == two || (isCut(one) && isCut(two))) continue;
    _size[std::min(one, two)] = _size[isCut(one) ? one : two];
    joined.Join(one, two);
  }
  for (int& piece : _piece) piece = joined.Find(piece);
}

void CutSides::SetCuts(const std::vector<int>& touched) {
  _cut.assign(_part.size(), ZEOPolyArrangement::Uncut);
  for (int i : touched) _cut[_part[i]] = ZEOPolyArrangement::Imprinted;
  std::vector<int> piece(_part.size(), -1);
  for (std::size_t i = 0; i < _part.size(); ++i) {
    int& first = piece[_part[i]];
    if (first < 0) first = _piece[i];
    if (first != _piece[i]) _cut[_part[i]] = ZEOPolyArrangement::Divided;
  }
}

// Returns the side with more votes, 1 if both have the same except for rounding, and 0 without votes.
short CutSides::GetMainSide(int piece) const {
  const auto [first, second] = _size[piece];
  constexpr double Alike = 1 - 1e-10;
  return first == 0 && second == 0 ? 0 : first >= Alike * second ? 1 : -1;
}

ZEOPolyArrangement::Piece CutSides::GetPiece(int patchOrRegion) const {
  const int piece = _piece[patchOrRegion];
  const auto [first, second] = _size[piece];
  const short mainSide = GetMainSide(piece);
  // Needles may have voted for the wrong side.
  const bool isOnBoth = std::min(first, second) > 0.01 * std::max(first, second);
  return {piece, isOnBoth ? short(2) : mainSide, mainSide, _cut[_part[patchOrRegion]]};
}

}  // namespace Arrangement
