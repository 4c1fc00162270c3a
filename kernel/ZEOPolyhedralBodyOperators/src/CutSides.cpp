/*
 * Decides on which side of a cutter each part of an operand lies, where parts are regions for
 * solids and patches for surfaces. The constructor first joins parts that meet without the cutter
 * between them into pieces and collects votes, weighted by area or length, where the cutter
 * separates them. Count then sums the votes per piece, so it has to run after the joining is
 * complete. GetSide only reads these sums.
 */
#include "CutSides.h"

#include "UnionFind.h"

namespace Arrangement {

namespace {

// Sources number operands from 1 but callers from 0, hence the shift. The first match wins, and 0
// means that the patch is not on the operand.
int GetOrientationOn(const ZEOPolyArrangement::Sources& sources, int operand) {
  for (const auto& source : sources)
    if (source.operand == operand + 1) return source.orientation;
  return 0;
}

}  // namespace

CutSides::CutSides(const ZEOPolyArrangement::Core& core, int operand, int cutter) : _core(core) {
  if (core.operand[operand]->isSolid)
    LookAtPatches(operand, cutter);
  else
    LookAtBars(operand, cutter);
  Count();
}

// Surfaces are cut along bars.
void CutSides::LookAtBars(int operand, int cutter) {
  const int count = static_cast<int>(_core.regions.patch.size());
  std::vector<int> own(count), cutting(count);  // orientation on the operand and on the cutter, 0 when not on it
  for (int i = 0; i < count; ++i) {
    const auto sources = _core.GetPatchSources(i);
    own[i] = GetOrientationOn(sources, operand);
    cutting[i] = GetOrientationOn(sources, cutter);
    // The huge weight outvotes any real length, so such a patch counts as first side. The cut -1
    // belongs to no bar.
    if (own[i] != 0 && cutting[i] != 0) _vote.push_back({-1, i, 1e300, 0});  // lies on the cutter
  }
  UnionFind pieces(count);
  for (int number = 0; number < static_cast<int>(_core.bar.size()); ++number) {
    const auto& record = _core.bar[number];
    std::vector<BarUse> uses;  // of both
    int nbCutting = 0, wire = 0;
    for (const BarUse& use : _core.SortAroundBar(_core.GetUses(record))) {
      const int patch = _core.GetPatch(use);
      if (own[patch] != 0 || cutting[patch] != 0) uses.push_back(use);
      nbCutting += cutting[patch] != 0;
    }
    for (const auto& mark : _core.GetMarks(record))
      if (mark.operand == cutter && _core.operand[cutter]->edge[mark.edge].isFree) wire = mark.isReversed ? -1 : 1;
    const double length = _core.mesh->GetPosition(record.bar.a).DistanceTo(_core.mesh->GetPosition(record.bar.b));
    const int nbUses = static_cast<int>(uses.size());
    for (int i = 0; i < nbUses; ++i) {
      const int patch = _core.GetPatch(uses[i]);
      if (own[patch] == 0 || cutting[patch] != 0) continue;
      // A patch faces as the operand's triangles do when its orientation is 1.
      const bool isLeft = uses[i].isReversed != (own[patch] > 0);
      // A free edge of the cutter decides alone, by its direction along the bar, before any of the
      // cutter's patches are considered.
      if (wire != 0) {
        const bool isFirst = isLeft == (wire > 0);
        _vote.push_back({number, patch, isFirst ? length : 0, isFirst ? 0 : length});
      } else if (nbCutting == 0) {
        // Nothing of the cutter meets this bar, so the operand's patches around it hang together.
        for (const BarUse& other : uses) pieces.Join(patch, _core.GetPatch(other));
      } else {
        // The neighbours on both ways round, as far as they cut: which of their sides looks here?
        int side = 0;
        // With only two uses, both neighbours are the same patch. Its contributions cancel, and
        // the bar neither votes nor joins.
        const BarUse &next = uses[(i + 1) % nbUses], &last = uses[(i + nbUses - 1) % nbUses];
        if (const int orientation = cutting[_core.GetPatch(next)])
          side += next.isReversed == (orientation > 0) ? -1 : 1;
        if (const int orientation = cutting[_core.GetPatch(last)])
          side += last.isReversed == (orientation > 0) ? 1 : -1;
        if (side != 0) _vote.push_back({number, patch, side > 0 ? length : 0, side > 0 ? 0 : length});
      }
    }
  }
  _piece.resize(count);
  for (int i = 0; i < count; ++i) _piece[i] = pieces.Find(i);
}

// Solids are cut by patches inside them.
void CutSides::LookAtPatches(int operand, int cutter) {
  const Regions& regions = _core.regions;
  const int count = regions.nbRegions;
  UnionFind pieces(count);
  for (int i = 0; i < static_cast<int>(regions.patch.size()); ++i) {
    const Patch& patch = regions.patch[i];
    if (!patch.parts.empty() || patch.triangle < 0) continue;
    const auto [front, behind] = patch.region;
    // Both sides must be inside the operand, so patches on its boundary neither join nor cut.
    if (regions.GetWinding(front, operand) < 1 || regions.GetWinding(behind, operand) < 1) continue;
    const int orientation = GetOrientationOn(_core.GetPatchSources(i), cutter);
    if (orientation == 0) {
      pieces.Join(front, behind);
      continue;
    }
    const double area = _core.GetArea(i);
    // The region behind the cutter's patch gets the first side, the one in front the second.
    _vote.push_back({i, orientation > 0 ? behind : front, area, 0});
    _vote.push_back({i, orientation > 0 ? front : behind, 0, area});
  }
  _piece.resize(count);
  for (int i = 0; i < count; ++i) _piece[i] = pieces.Find(i);
}

// A cut with the same piece on both sides does not count.
void CutSides::Count() {
  _size.assign(_piece.size(), {0, 0});
  // Votes were cast for single parts and now go to their pieces, so that sorting brings those of
  // one cut and piece together.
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
    // For example, a patch of area 2 with piece 4 in front and behind yields sums 2 and 2 and is
    // dropped.
    if (first > 0 && second > 0) continue;
    _size[_vote[i].part][0] += first;
    _size[_vote[i].part][1] += second;
  }
}

// Returns 1 for the first side, -1 for the second, 0 without counted votes and 2 for contradicting
// ones. With decide, the larger sum wins and a tie gives 1.
short CutSides::GetSide(int part, bool decide) const {
  const auto [first, second] = _size[_piece[part]];
  if (first > 0 && second > 0 && !decide) return 2;
  if (first == 0 && second == 0) return 0;
  return first >= second ? 1 : -1;
}

}  // namespace Arrangement
