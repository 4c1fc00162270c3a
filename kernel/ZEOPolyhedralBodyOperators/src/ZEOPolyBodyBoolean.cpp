#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace {

enum Operation { Union = 1, Intersection = 2, Removal = 3 };
constexpr int First = 0, Second = 1;  // the operands

// Keeps the regions of two solids that the operation produces; of a surface, the pieces inside or outside the second
// operand.
class BooleanRule : public ZEOPolyArrangementRule {
 public:
  BooleanRule(const ZEOPolyArrangement& arrangement, int operation) : _operation(operation) {
    for (int i = 0; i < 2; ++i) _isSolid[i] = arrangement.IsSolid(i);
  }

  // If dividing faces are kept, each region is a volume by itself.
  int GetMatter(const ZEOPolyArrangement& arrangement, int region) const override {
    if (!IsMatter(arrangement, region)) return 0;
    return KeepsDividing(arrangement) ? region : 1;
  }
  unsigned char NeedsWholeBodies(const ZEOPolyArrangement&) const override { return 0; }
  unsigned char HasVolumes(const ZEOPolyArrangement& arrangement) const override {
    return KeepsDividing(arrangement) || ZEOPolyArrangementRule::HasVolumes(arrangement);
  }

  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    const short own = static_cast<short>(arrangement.GetOrientationOn(patch, First));
    if (_isSolid[First])
      return KeepsDividing(arrangement) && IsMatter(arrangement, arrangement.GetRegionBehind(patch)) ? 2 : 0;
    if (own == 0) return 0;
    const bool isKept = _isSolid[Second] ? IsSurfaceInside(arrangement, patch) == (_operation == Intersection)
                                         : IsOnKeptSide(arrangement.GetPieceOfPatch(First, Second, patch));
    return isKept ? own : 0;
  }

 protected:
  static bool KeepsDividing(const ZEOPolyArrangement& arrangement) {
    return arrangement.GetOptions().KeepsDividingFaces();
  }

  bool IsMatter(const ZEOPolyArrangement& arrangement, int region) const {
    if (!_isSolid[First] || region == 0) return false;
    const bool one = arrangement.GetWindingNumber(region, First) > 0;
    if (!_isSolid[Second]) return one && IsOnKeptSide(arrangement.GetPieceOfRegion(First, Second, region));
    const bool two = arrangement.GetWindingNumber(region, Second) > 0;
    return _operation == Union ? one || two : _operation == Intersection ? one && two : one && !two;
  }

 private:
  // What a surface doesn't divide is on neither side.
  bool IsOnKeptSide(const ZEOPolyArrangement::Piece& piece) const {
    return piece.IsOnSide(_operation == Intersection ? 1 : -1);
  }

  // Returns whether the patch lies in the second operand, or behind it if that is a surface. A patch on the skin counts
  // as inside.
  bool IsSurfaceInside(const ZEOPolyArrangement& arrangement, int patch) const {
    return arrangement.GetWindingNumber(arrangement.GetRegionInFront(patch), Second) > 0 ||
           arrangement.GetWindingNumber(arrangement.GetRegionBehind(patch), Second) > 0;
  }

  int _operation;
  bool _isSolid[2];
};

// Keeps a union whose regions are merged, except where an operand has a wall between two volumes.
class UnionRule : public BooleanRule {
 public:
  explicit UnionRule(const ZEOPolyArrangement& arrangement)
      : BooleanRule(arrangement, Union), _volumes(arrangement.GetNbRegions()) {
    for (int patch = 0; patch < arrangement.GetNbPatches(); ++patch) {
      const int front = arrangement.GetRegionInFront(patch), behind = arrangement.GetRegionBehind(patch);
      if (IsMatter(arrangement, front) && IsMatter(arrangement, behind) && !arrangement.IsOnWall(patch) &&
          !IsContact(arrangement, patch))
        _volumes.Join(front, behind);
    }
  }

  int GetMatter(const ZEOPolyArrangement& arrangement, int region) const override {
    return IsMatter(arrangement, region) ? _volumes.Find(region) : 0;
  }
  // Faces that don't divide a volume are dropped.
  short KeepPatch(const ZEOPolyArrangement&, int) const override { return 0; }

 private:
  // Returns whether two solids of one operand touch there.
  static bool IsContact(const ZEOPolyArrangement& arrangement, int patch) {
    for (const int operand : {First, Second})
      if (arrangement.GetOrientationOn(patch, operand) != 0 && arrangement.GetOrientationOfLayers(patch, operand) == 0)
        return true;
    return false;
  }

  mutable ZEODisjointSets _volumes;
};

}  // namespace

HRESULT ZEOPolyBodyBoolean::Run(int operation, ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  if (operation < Union || operation > Removal || GetNbOperands() != 2) return E_FAIL;
  _options.SetHalfSpace(true);
  const std::unique_ptr<ZEOPolyArrangement> arrangement = MakeArrangement();
  if (!arrangement || (operation == Union && !(arrangement->IsSolid(First) && arrangement->IsSolid(Second))))
    return E_FAIL;
  arrangement->SetTool(Second);
  if (arrangement->MakeRegions() != S_OK) return E_FAIL;
  if (!arrangement->IsSolid(Second)) {
    _dividedCells = arrangement->GetDividedCells(First, Second);
    _endsInside = arrangement->GetLargestCut(First, Second) == ZEOPolyArrangement::Imprinted;
  }
  if (operation == Union && _keepsOnlyWalls) return arrangement->BuildBody(UnionRule(*arrangement), result, observer);
  return arrangement->BuildBody(BooleanRule(*arrangement, operation), result, observer);
}
