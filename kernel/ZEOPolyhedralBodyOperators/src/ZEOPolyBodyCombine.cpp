#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCombine.h"

#include <set>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace {

class CombineRule : public ZEOPolyArrangementRule {
 public:
  CombineRule(int mode, bool keepsUndecided) : _keepsUndecided(keepsUndecided) {
    _side[0] = mode == ZEOPolyBodyCombine::FirstSecond || mode == ZEOPolyBodyCombine::FirstFirst ? 1 : -1;
    _side[1] = mode == ZEOPolyBodyCombine::SecondFirst || mode == ZEOPolyBodyCombine::FirstFirst ? 1 : -1;
  }

  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    for (int operand = 1; operand <= 2; ++operand) {
      const short own = static_cast<short>(arrangement.GetOrientationOn(patch, operand));
      if (own == 0) continue;
      const ZEOPolyArrangement::Piece piece = arrangement.GetPieceOfPatch(operand, 3 - operand, patch);
      if (!piece.IsOnSide(_side[operand - 1]) || (piece.side == 2 && !_keepsUndecided)) continue;
      return operand == 2 && _side[0] != _side[1] ? static_cast<short>(-own) : own;
    }
    return 0;
  }

 private:
  int _side[2];
  bool _keepsUndecided;
};

// Whether the surfaces meet, and each line along which they do parts both of them. Needles may leave stray bars.
bool DoCutsGoThrough(const ZEOPolyArrangement& arrangement) {
  double whole = 0, stray = 0;
  for (int bar = 1; bar <= arrangement.GetNbBars(); ++bar) {
    if (arrangement.GetMeetingSense(1, 2, bar) == 0) continue;
    std::set<int> pieces[2];
    bool isCommon = false;
    for (const ZEOPolyArrangement::PatchAtBar& at : arrangement.GetPatchesAtBar(bar)) {
      for (int k = 0; k < 2; ++k)
        if (arrangement.GetOrientationOn(at.patch, k + 1) != 0)
          pieces[k].insert(arrangement.GetPieceOfPatch(k + 1, 2 - k, at.patch).number);
      isCommon |= arrangement.GetPatchSources(at.patch).size() > 1;
    }
    int start, end;
    arrangement.GetBarVertices(bar, start, end);
    const double length = arrangement.GetPosition(start).DistanceTo(arrangement.GetPosition(end));
    whole += length;
    if (!isCommon && (pieces[0].size() < 2 || pieces[1].size() < 2)) stray += length;
  }
  return whole > 0 && stray < 0.01 * whole;
}

}  // namespace

ZEOPolyBodyCombine::ZEOPolyBodyCombine(const ZEOPolyBodyOverlayOptions& options)
    : ZEOPolyBodyOverlayOperator(options) {}
ZEOPolyBodyCombine::~ZEOPolyBodyCombine() = default;

HRESULT ZEOPolyBodyCombine::Run() {
  _arrangement = GetNbOperands() == 2 ? MakeArrangement() : nullptr;
  if (!_arrangement || _arrangement->IsSolid(1) || _arrangement->IsSolid(2) || _arrangement->MakeRegions() < 0) {
    _arrangement.reset();
    return E_FAIL;
  }
  _doTrim = DoCutsGoThrough(*_arrangement);
  return S_OK;
}

HRESULT ZEOPolyBodyCombine::GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer, int mode) {
  result = nullptr;
  if (!_arrangement || mode < SecondSecond || mode > FirstFirst) return E_FAIL;
  return _doTrim ? _arrangement->BuildBody(CombineRule(mode, true), result, observer) : S_FALSE;
}

HRESULT ZEOPolyBodyCombine::GetPartialResult(ZEOPolyBody*& result, int mode, ZEORawCollPV& undecided,
                                             ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  undecided.RemoveAll();
  if (!_arrangement || mode < SecondSecond || mode > FirstFirst) return E_FAIL;
  if (!_doTrim) return S_FALSE;
  for (int patch = 1; patch <= _arrangement->GetNbPatches(); ++patch)
    for (const ZEOPolyArrangement::Source& source : _arrangement->GetPatchSources(patch))
      if (_arrangement->GetPieceOfPatch(source.operand, 3 - source.operand, patch).side == 2)
        undecided.AppendOnce(source.cell);
  return _arrangement->BuildBody(CombineRule(mode, false), result, observer);
}
