#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace {

enum Operation { Union = 1, Intersection = 2, Removal = 3 };

// Of two solids the regions that the operation asks for; of a surface the pieces in or outside the second operand.
class BooleanRule : public ZEOPolyArrangementRule {
 public:
  BooleanRule(const ZEOPolyArrangement& arrangement, int operation) : _operation(operation) {
    for (int i = 0; i < 2; ++i) _isSolid[i] = arrangement.IsSolid(i + 1);
  }

  int GetMatter(const ZEOPolyArrangement& arrangement, int region) const override {
    if (!_isSolid[0]) return 0;
    const bool one = arrangement.GetWindingNumber(region, 1) > 0, two = IsInSecond(arrangement, region);
    return _operation == Union ? one || two : _operation == Intersection ? one && two : one && !two;
  }

  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    const short own = static_cast<short>(arrangement.GetOrientationOn(patch, 1));
    const bool isBetween = _isSolid[0] && IsKept(arrangement, patch);
    if (isBetween) return KeepInSolid(arrangement, patch);
    if (_isSolid[0] || own == 0) return 0;
    return IsSurfaceInside(arrangement, patch) == (_operation == Intersection) ? own : 0;
  }

 private:
  bool IsInSecond(const ZEOPolyArrangement& arrangement, int region) const {
    if (_isSolid[1]) return arrangement.GetWindingNumber(region, 2) > 0;
    return arrangement.GetSideOfRegion(1, 2, region, 1) == 1;
  }

  // Both sides hold matter of the result.
  bool IsKept(const ZEOPolyArrangement& arrangement, int patch) const {
    const int region = arrangement.GetRegionBehind(patch);
    return region > 0 && GetMatter(arrangement, region) != 0;
  }

  // Two-sided faces of the operands stay when dividing cells are kept.
  static short KeepInSolid(const ZEOPolyArrangement& arrangement, int) {
    return arrangement.GetOptions().GetKeepDividing(2) ? 2 : 0;
  }

  // A piece on the skin counts as inside.
  bool IsSurfaceInside(const ZEOPolyArrangement& arrangement, int patch) const {
    if (!_isSolid[1]) return arrangement.GetSideOfPatch(1, 2, patch, 1) == 1;
    return arrangement.GetWindingNumber(arrangement.GetRegionInFront(patch), 2) > 0 ||
           arrangement.GetWindingNumber(arrangement.GetRegionBehind(patch), 2) > 0;
  }

  int _operation;
  bool _isSolid[2];
};

}  // namespace

ZEOPolyBodyBoolean::ZEOPolyBodyBoolean(double tolerance) { _options.SetOverlayTolerance(tolerance); }

void ZEOPolyBodyBoolean::AddOperand(ZEOPolyBody* body, const ZEOMathTransformation* transformation, int) {
  _operands.push_back({body, transformation});
}

HRESULT ZEOPolyBodyBoolean::Run(int operation, ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  if (operation < Union || operation > Removal || _operands.size() != 2) return E_FAIL;
  ZEOPolyArrangement arrangement(_options);
  for (const Operand& operand : _operands) {
    if (!operand.body) return E_FAIL;
    arrangement.AddOperand(*operand.body, operand.transformation);
  }
  if (operation == Union && arrangement.IsSolid(1) != arrangement.IsSolid(2)) return E_FAIL;
  arrangement.SetProgressCallback(_callback);
  if (arrangement.MakeRegions() != S_OK) return E_FAIL;
  return arrangement.BuildBody(BooleanRule(arrangement, operation), result, observer);
}
