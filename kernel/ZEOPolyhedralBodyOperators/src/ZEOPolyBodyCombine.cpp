#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCombine.h"

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace {

class CombineRule : public ZEOPolyArrangementRule {
 public:
  CombineRule(int mode, const std::set<int>* ending, bool keepsUndecided)
      : _ending(ending), _keepsUndecided(keepsUndecided) {
    _side[0] = mode == ZEOPolyBodyCombine::FirstSecond || mode == ZEOPolyBodyCombine::FirstFirst ? 1 : -1;
    _side[1] = mode == ZEOPolyBodyCombine::SecondFirst || mode == ZEOPolyBodyCombine::FirstFirst ? 1 : -1;
  }

  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    for (int operand = 1; operand <= 2; ++operand) {
      const short own = static_cast<short>(arrangement.GetOrientationOn(patch, operand));
      if (own == 0 || !IsKept(operand, arrangement.GetPieceOfPatch(operand, 3 - operand, patch))) continue;
      return operand == 2 && _side[0] != _side[1] ? static_cast<short>(-own) : own;
    }
    return 0;
  }

  // No where a surface that ends on the other one lies on the side that goes.
  bool KeepsBoth(const ZEOPolyArrangement& arrangement) const {
    bool isKept[2] = {};
    for (int patch = 1; patch <= arrangement.GetNbPatches() && !(isKept[0] && isKept[1]); ++patch) {
      for (const int operand : {1, 2}) {
        isKept[operand - 1] |= arrangement.GetOrientationOn(patch, operand) != 0 &&
                               IsKept(operand, arrangement.GetPieceOfPatch(operand, 3 - operand, patch));
      }
    }
    return isKept[0] && isKept[1];
  }

 private:
  bool IsKept(int operand, const ZEOPolyArrangement::Piece& piece) const {
    const int wanted = _side[operand - 1];
    const bool isEnding = _ending[operand - 1].contains(piece.number) && piece.side == wanted;
    return (piece.IsOnSide(wanted) || isEnding) && (piece.side != 2 || _keepsUndecided);
  }

  int _side[2];
  const std::set<int>* _ending;  // by operand
  const bool _keepsUndecided;
};

}  // namespace

ZEOPolyBodyCombine::ZEOPolyBodyCombine(const ZEOPolyBodyOverlayOptions& options)
    : ZEOPolyBodyOverlayOperator(options) {}
ZEOPolyBodyCombine::~ZEOPolyBodyCombine() = default;

// The surfaces meet, and each line along which they do parts both of them, or parts one where the other one ends.
// Needles may leave stray bars.
bool ZEOPolyBodyCombine::DoCutsGoThrough() {
  const ZEOPolyArrangement& arrangement = *_arrangement;
  double whole = 0, stray = 0;
  for (int bar = 1; bar <= arrangement.GetNbBars(); ++bar) {
    if (arrangement.GetMeetingSense(1, 2, bar) == 0) continue;
    std::set<int> pieces[2];
    int nbPatches[2] = {};
    bool isCommon = false;
    for (const ZEOPolyArrangement::PatchAtBar& at : arrangement.GetPatchesAtBar(bar)) {
      for (int k = 0; k < 2; ++k) {
        if (arrangement.GetOrientationOn(at.patch, k + 1) == 0) continue;
        pieces[k].insert(arrangement.GetPieceOfPatch(k + 1, 2 - k, at.patch).number);
        ++nbPatches[k];
      }
      isCommon |= arrangement.GetPatchSources(at.patch).size() > 1;
    }
    int start, end;
    arrangement.GetBarVertices(bar, start, end);
    const double length = arrangement.GetPosition(start).DistanceTo(arrangement.GetPosition(end));
    whole += length;
    if (isCommon || (pieces[0].size() > 1 && pieces[1].size() > 1)) continue;
    const int parted = pieces[0].size() > 1 ? 0 : 1, other = 1 - parted;
    if (pieces[parted].size() > 1 && nbPatches[other] == 1) {
      _ending[other].insert(*pieces[other].begin());
    } else {
      stray += length;
    }
  }
  return whole > 0 && stray < 0.01 * whole;
}

HRESULT ZEOPolyBodyCombine::Run() {
  _arrangement = GetNbOperands() == 2 ? MakeArrangement() : nullptr;
  if (!_arrangement || _arrangement->IsSolid(1) || _arrangement->IsSolid(2) || _arrangement->MakeRegions() < 0) {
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
  for (int patch = 1; patch <= _arrangement->GetNbPatches(); ++patch)
    for (const ZEOPolyArrangement::Source& source : _arrangement->GetPatchSources(patch))
      if (_arrangement->GetPieceOfPatch(source.operand, 3 - source.operand, patch).side == 2)
        undecided.AppendOnce(source.cell);
  return _arrangement->BuildBody(CombineRule(mode, _ending, false), result, observer);
}
