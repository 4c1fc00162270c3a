#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCombine.h"

#include <algorithm>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace {

bool IsCut(const ZEOPolyArrangement::Piece& piece, const std::set<int>& ending) {
  return piece.cut == ZEOPolyArrangement::Divided || ending.contains(piece.number);
}

class CombineRule : public ZEOPolyArrangementRule {
 public:
  CombineRule(int mode, const std::set<int>* ending, bool keepsUndecided)
      : _ending(ending), _keepsUndecided(keepsUndecided) {
    _side[0] = mode == ZEOPolyBodyCombine::FirstSecond || mode == ZEOPolyBodyCombine::FirstFirst ? 1 : -1;
    _side[1] = mode == ZEOPolyBodyCombine::SecondFirst || mode == ZEOPolyBodyCombine::FirstFirst ? 1 : -1;
  }

  // A patch that the other surface doesn't divide is kept, with the lines that it leaves there.
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    const int first = arrangement.GetOrientationOn(patch, 0), second = arrangement.GetOrientationOn(patch, 1);
    const bool isImprinted = (first == 0) != (second == 0) && IsImprinted(arrangement, first != 0 ? 0 : 1, patch);
    return isImprinted ? Orient(first, second) : ChoosePatch(arrangement, patch);
  }

  short ChoosePatch(const ZEOPolyArrangement& arrangement, int patch) const {
    const int first = arrangement.GetOrientationOn(patch, 0), second = arrangement.GetOrientationOn(patch, 1);
    if (first != 0 && second != 0) return IsCommonKept(arrangement, patch) ? first : 0;
    if (first == 0 && second == 0) return 0;
    const int own = first != 0 ? 0 : 1;
    return IsKept(own, arrangement.GetPieceOfPatch(own, 1 - own, patch)) ? Orient(first, second) : 0;
  }

  // Returns false if a surface that ends on the other one lies on the side that is dropped.
  bool KeepsBoth(const ZEOPolyArrangement& arrangement) const {
    bool isKept[2] = {};
    for (int patch = 0; patch < arrangement.GetNbPatches() && !(isKept[0] && isKept[1]); ++patch) {
      if (ChoosePatch(arrangement, patch) == 0) continue;
      for (int k = 0; k < 2; ++k) isKept[k] |= arrangement.GetOrientationOn(patch, k) != 0;
    }
    return isKept[0] && isKept[1];
  }

 private:
  short Orient(int first, int second) const {
    return static_cast<short>(first != 0 ? first : _side[0] == _side[1] ? second : -second);
  }
  static bool IsImprinted(const ZEOPolyArrangement& arrangement, int operand, int patch) {
    const ZEOPolyArrangement::Piece piece = arrangement.GetPieceOfPatch(operand, 1 - operand, patch);
    return piece.cut != ZEOPolyArrangement::Uncut && piece.side == 0;
  }
  bool IsKept(int operand, const ZEOPolyArrangement::Piece& piece) const {
    const bool isOnSide = (piece.mainSide == -1) == (_side[operand] == -1);
    return IsCut(piece, _ending[operand]) && isOnSide && (piece.side != 2 || _keepsUndecided);
  }
  // A common area is kept if it bounds what is kept of both surfaces, which then lies on the same side of it. Otherwise
  // it lies between dropped parts.
  bool IsCommonKept(const ZEOPolyArrangement& arrangement, int patch) const {
    const int sense = arrangement.GetOrientationOn(patch, 0) * arrangement.GetOrientationOn(patch, 1);
    return sense == _side[0] * _side[1] && (IsCut(arrangement.GetPieceOfPatch(0, 1, patch), _ending[0]) ||
                                            IsCut(arrangement.GetPieceOfPatch(1, 0, patch), _ending[1]));
  }

  int _side[2];
  const std::set<int>* _ending;  // by operand
  const bool _keepsUndecided;
};

// What both surfaces have around a bar. Arrays of two have one entry for each surface.
struct Crossing {
  Crossing(const ZEOPolyArrangement& arrangement, int bar) {
    const std::vector<ZEOPolyArrangement::PatchAtBar> patches = arrangement.GetPatchesAtBar(bar);
    bool wasFirst = !patches.empty() && arrangement.GetOrientationOn(patches.back().patch, 0) != 0;
    for (const ZEOPolyArrangement::PatchAtBar& at : patches) {
      for (int k = 0; k < 2; ++k) {
        if (arrangement.GetOrientationOn(at.patch, k) == 0) continue;
        pieces[k].insert(arrangement.GetPieceOfPatch(k, 1 - k, at.patch).number);
        ++nbPatches[k];
      }
      isCommon |= arrangement.GetPatchSources(at.patch).size() > 1;
      const bool isFirst = arrangement.GetOrientationOn(at.patch, 0) != 0;
      nbChanges += isFirst != wasFirst;
      wasFirst = isFirst;
    }
  }

  bool IsParted(int surface) const { return pieces[surface].size() > 1; }
  // Returns whether the surfaces only touch: neither passes through the other or ends at it, so both continue, or both
  // end.
  bool IsTouch() const { return !isCommon && nbChanges == 2 && (nbPatches[0] > 1) == (nbPatches[1] > 1); }

  std::set<int> pieces[2];
  int nbPatches[2] = {};
  bool isCommon = false;
  int nbChanges = 0;  // number of changes from one surface to the other, once around the bar
};

}  // namespace

ZEOPolyBodyCombine::ZEOPolyBodyCombine(const ZEOPolyBodyOverlayOptions& options)
    : ZEOPolyBodyOverlayOperator(options) {}
ZEOPolyBodyCombine::~ZEOPolyBodyCombine() = default;

// Returns whether the surfaces meet, and each line along which they pass each other divides both, or divides one where
// the other ends. Common areas divide both. Needles may leave stray bars, so these are tolerated up to a hundredth of
// the length.
bool ZEOPolyBodyCombine::DoCutsGoThrough() {
  double whole = 0, stray = 0;
  for (int bar = 0; bar < _arrangement->GetNbBars(); ++bar) {
    if (_arrangement->GetMeetingSense(0, 1, bar) == 0) continue;
    const Crossing crossing(*_arrangement, bar);
    if (crossing.IsTouch()) continue;
    int start, end;
    _arrangement->GetBarVertices(bar, start, end);
    const double length = _arrangement->GetPosition(start).DistanceTo(_arrangement->GetPosition(end));
    whole += length;
    if (crossing.isCommon) {
      for (int k = 0; k < 2; ++k) _ending[k].insert(crossing.pieces[k].begin(), crossing.pieces[k].end());
      continue;
    }
    if (crossing.IsParted(0) && crossing.IsParted(1)) continue;
    const int other = crossing.IsParted(0) ? 1 : 0;
    if (crossing.IsParted(1 - other) && crossing.nbPatches[other] == 1) {
      _ending[other].insert(*crossing.pieces[other].begin());
    } else {
      stray += length;
    }
  }
  return whole > 0 && stray < 0.01 * whole;
}

HRESULT ZEOPolyBodyCombine::Run() {
  _arrangement = GetNbOperands() == 2 ? MakeArrangement() : nullptr;
  if (!_arrangement || _arrangement->IsSolid(0) || _arrangement->IsSolid(1) || _arrangement->MakeRegions() < 0) {
    _arrangement.reset();
    return E_FAIL;
  }
  for (std::set<int>& pieces : _ending) pieces.clear();
  _doTrim = DoCutsGoThrough();
  return S_OK;
}

HRESULT ZEOPolyBodyCombine::GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer, int mode) {
  result = nullptr;
  if (!_arrangement || mode < SecondSecond || mode > FirstFirst) return E_FAIL;
  const CombineRule rule(mode, _ending, true);
  return _doTrim && rule.KeepsBoth(*_arrangement) ? _arrangement->BuildBody(rule, result, observer) : S_FALSE;
}

HRESULT ZEOPolyBodyCombine::GetPartialResult(ZEOPolyBody*& result, int mode, ZEORawCollPV& undecided,
                                             ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  undecided.RemoveAll();
  if (!_arrangement || mode < SecondSecond || mode > FirstFirst) return E_FAIL;
  if (!_doTrim || !CombineRule(mode, _ending, true).KeepsBoth(*_arrangement)) return S_FALSE;
  for (int patch = 0; patch < _arrangement->GetNbPatches(); ++patch)
    for (const ZEOPolyArrangement::Source& source : _arrangement->GetPatchSources(patch))
      if (_arrangement->GetPieceOfPatch(source.operand, 1 - source.operand, patch).side == 2)
        undecided.AppendOnce(source.cell);
  return _arrangement->BuildBody(CombineRule(mode, _ending, false), result, observer);
}

bool ZEOPolyBodyCombine::HasDoubleFaces(int operand, int mode) const {
  const CombineRule rule(mode, _ending, true);
  for (int patch = 0; _arrangement && patch < _arrangement->GetNbPatches(); ++patch) {
    const ZEOPolyArrangement::Sources sources = _arrangement->GetPatchSources(patch);
    const bool isDouble = std::ranges::count(sources, operand, &ZEOPolyArrangement::Source::operand) > 1;
    if (isDouble && rule.KeepPatch(*_arrangement, patch) != 0) return true;
  }
  return false;
}

void ZEOPolyBodyCombine::GetTrimmedFaces(ZEORawCollPV& faces) const {
  faces.RemoveAll();
  if (!_arrangement) return;
  for (int patch = 0; patch < _arrangement->GetNbPatches(); ++patch) {
    for (const ZEOPolyArrangement::Source& source : _arrangement->GetPatchSources(patch)) {
      const auto piece = _arrangement->GetPieceOfPatch(source.operand, 1 - source.operand, patch);
      if (IsCut(piece, _ending[source.operand])) faces.Append(source.cell);
    }
  }
}
