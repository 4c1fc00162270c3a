#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <vector>

#include "CutterParts.h"
#include "Stages.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

namespace {

using Splitter = ZEOPolyBodySplitter;
using Arrangement::Body, Arrangement::Cutter;

class SplitRule : public ZEOPolyArrangementRule {
 public:
  // `isCutInPart`: the cutter was only kept in some of the volumes.
  SplitRule(const ZEOPolyArrangement& arrangement, int side, bool isCutInPart)
      : _side(side), _isSolid(arrangement.IsSolid(Body)), _isCutInPart(isCutInPart) {
    if (_isSolid) NumberMatter(arrangement);
  }

  int GetMatter(const ZEOPolyArrangement&, int region) const override { return _isSolid ? _matter[region] : 0; }
  // A cutting surface is always complete. How the pieces of a solid are connected outside the part is found out later.
  unsigned char NeedsWholeBodies(const ZEOPolyArrangement& arrangement) const override {
    return arrangement.IsSolid(Cutter);
  }
  unsigned char HasVolumes(const ZEOPolyArrangement& arrangement) const override {
    return _side == Splitter::AllPieces || ZEOPolyArrangementRule::HasVolumes(arrangement);
  }

  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    const short own = static_cast<short>(arrangement.GetOrientationOn(patch, Body));
    if (_isSolid) return IsInsideFaceKept(arrangement, patch, own != 0) ? 2 : 0;
    if (own == 0) return 0;
    const ZEOPolyArrangement::Piece piece = arrangement.GetPieceOfPatch(Body, Cutter, patch);
    const bool isMarked = _side == Splitter::AllPieces && piece.cut == ZEOPolyArrangement::Imprinted;
    return isMarked || IsKept(piece) ? own : 0;
  }

  // On one side of a surface, the cut is its border. It only gets an edge there if another piece on that side lies
  // beyond it.
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    const int sense = _isSolid ? 0 : arrangement.GetMeetingSense(Body, Cutter, bar);
    if (sense == 0) return 0;
    std::set<int> pieces;
    for (const auto& at : arrangement.GetPatchesAtBar(bar))
      if (KeepPatch(arrangement, at.patch) != 0)
        pieces.insert(arrangement.GetPieceOfPatch(Body, Cutter, at.patch).number);
    return pieces.size() > (_side == Splitter::AllPieces ? 0 : 1) ? static_cast<short>(sense) : 0;
  }

 private:
  bool IsKept(const ZEOPolyArrangement::Piece& piece) const {
    return _side == Splitter::AllPieces ? piece.cut == ZEOPolyArrangement::Divided : piece.IsOnSide(_side);
  }

  // Numbers what is kept of the solid. Its volumes stay separate. The pieces on one side are merged where they meet,
  // unless dividing faces are to be kept.
  void NumberMatter(const ZEOPolyArrangement& arrangement) {
    const bool keepsPieces = _side == Splitter::AllPieces || arrangement.GetOptions().KeepsDividingFaces();
    std::map<std::vector<int>, int> numbers;  // by volumes and piece
    _matter.resize(arrangement.GetNbRegions());
    const std::map<int, Volume> volumes = FindVolumes(arrangement);
    for (int region = 1; region < arrangement.GetNbRegions(); ++region) {
      if (arrangement.GetWindingNumber(region, Body) < 1) continue;
      const ZEOPolyArrangement::Piece piece = arrangement.GetPieceOfRegion(Body, Cutter, region);
      std::vector<int> key = GetVolumes(arrangement, region);
      if (!IsKept(piece) && !StaysWhole(piece, key, volumes)) continue;
      key.push_back(keepsPieces ? piece.number : 0);
      _matter[region] = numbers.emplace(std::move(key), static_cast<int>(numbers.size()) + 1).first->second;
    }
  }

  // What the cutter does to a volume of the solid.
  struct Volume {
    bool isCut = false;
    std::set<int> pieces;
  };
  static std::map<int, Volume> FindVolumes(const ZEOPolyArrangement& arrangement) {
    std::map<int, Volume> volumes;  // by tag
    for (int region = 1; region < arrangement.GetNbRegions(); ++region) {
      if (arrangement.GetWindingNumber(region, Body) < 1) continue;
      const ZEOPolyArrangement::Piece piece = arrangement.GetPieceOfRegion(Body, Cutter, region);
      for (const int tag : GetVolumes(arrangement, region)) {
        volumes[tag].isCut |= piece.cut == ZEOPolyArrangement::Divided;
        volumes[tag].pieces.insert(piece.number);
      }
    }
    return volumes;
  }
  static std::vector<int> GetVolumes(const ZEOPolyArrangement& arrangement, int region) {
    std::vector<int> volumes;
    for (const auto& source : arrangement.GetRegionSources(region))
      if (source.operand == Body) volumes.push_back(source.cell->GetCellTag());
    return volumes;
  }

  // The matter of a volume may have several parts, between which the skin coincides with itself. Parts that no cut
  // divides are kept on either side, as whole volumes are. So are neighbours of the volumes that may be cut: if the
  // cutter ends on their skin, they only seem to lie on one of its sides.
  bool StaysWhole(const ZEOPolyArrangement::Piece& piece, std::span<const int> own,
                  const std::map<int, Volume>& volumes) const {
    if (piece.cut != ZEOPolyArrangement::Divided)
      return std::ranges::any_of(own, [&](int tag) { return volumes.at(tag).isCut; });
    return _isCutInPart && std::ranges::all_of(own, [&](int tag) { return volumes.at(tag).pieces.size() == 1; });
  }

  // Returns whether a face with the same kept volume on both sides is kept.
  bool IsInsideFaceKept(const ZEOPolyArrangement& arrangement, int patch, bool isOwn) const {
    if (_matter[arrangement.GetRegionBehind(patch)] == 0) return false;
    const ZEOPolyBodyOverlayOptions& options = arrangement.GetOptions();
    return options.KeepsFullFaces() || (isOwn && options.KeepsDividingFaces());
  }

  int _side;
  bool _isSolid, _isCutInPart;
  std::vector<int> _matter;  // by region
};

}  // namespace

ZEOPolyBodySplitter::CellTest::~CellTest() = default;

ZEOPolyBodySplitter::ZEOPolyBodySplitter() : ZEOPolyBodySplitter(ZEOPolyBodyOverlayOptions()) {}
ZEOPolyBodySplitter::ZEOPolyBodySplitter(const ZEOPolyBodyOverlayOptions& options)
    : ZEOPolyBodyOverlayOperator(options) {}
ZEOPolyBodySplitter::~ZEOPolyBodySplitter() = default;

HRESULT ZEOPolyBodySplitter::Run() {
  _parts.reset();
  _arrangement = GetNbOperands() == 2 ? MakeArrangement() : nullptr;
  if (!_arrangement) return E_FAIL;
  _arrangement->SetTool(Cutter);
  // It only matters for the body to cut whether a solid is open.
  HRESULT code = _arrangement->MakeRegions();
  if (code >= 0 && _test) code = LeaveAllowedParts();
  if (code < 0 || (code != S_OK && _arrangement->IsSolid(Body))) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

// Arranges the body again, with only those parts of the cutter that may cut it.
HRESULT ZEOPolyBodySplitter::LeaveAllowedParts() {
  ZEORef<ZEOPolyBody> cutter;
  _parts = std::make_unique<Arrangement::FirstStage>(2);
  if (_arrangement->BuildBody(Arrangement::CutterPartsRule(*_arrangement, *_test), cutter.Out(), _parts.get()) < 0)
    return E_FAIL;
  if (!cutter) cutter = ZEORef<ZEOPolyBody>(ZEOPolyBody::NewNative(0));
  _arrangement = MakeArrangement(1);
  _arrangement->SetTool(_arrangement->AddOperand(*cutter));
  return _arrangement->MakeRegions();
}

HRESULT ZEOPolyBodySplitter::GetResult(ZEOPolyBody*& result, int& status, ZEOPolyBodyNaryObserver* observer, int side,
                                       int) {
  result = nullptr;
  status = Normal;
  if (!_arrangement || (side != NoSide && side != FirstSide && side != SecondSide && side != AllPieces)) return E_FAIL;
  if (side == NoSide) return S_OK;
  const ZEOPolyArrangement::Cut cut = _arrangement->GetLargestCut(Body, Cutter);
  std::optional<Arrangement::SecondStage> translated;
  if (_parts && observer) observer = &translated.emplace(*_parts, 2, *observer);
  const HRESULT code = _arrangement->BuildBody(SplitRule(*_arrangement, side, _parts != nullptr), result, observer);
  if (code < 0) return code;
  if (!result && cut != ZEOPolyArrangement::Divided)
    status = cut == ZEOPolyArrangement::Uncut ? StaysOutside : DividesNothing;
  return S_OK;
}

HRESULT ZEOPolyBodySplitter::GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer, int side) {
  int status;
  return GetResult(result, status, observer, side);
}

std::set<const ZEOPolyCell*> ZEOPolyBodySplitter::GetDividedCells() const {
  if (!_arrangement || _parts) return {};
  return _arrangement->GetDividedCells(Body, Cutter);
}
