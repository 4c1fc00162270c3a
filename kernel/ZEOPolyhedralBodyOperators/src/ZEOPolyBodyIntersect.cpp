#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"

#include <algorithm>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

namespace {

// Between two common areas the operands only meet where a face of one of them goes on beyond them: as the border of the
// one on that face, or where the face passes through both. 1 or -1 as for other lines.
short GetSenseBetweenAreas(const ZEOPolyArrangement& arrangement, int bar) {
  const std::vector<ZEOPolyArrangement::PatchAtBar> around = arrangement.GetPatchesAtBar(bar);
  const auto isCommon = [&](const ZEOPolyArrangement::PatchAtBar& at) {
    return arrangement.GetOrientationOn(at.patch, 1) != 0 && arrangement.GetOrientationOn(at.patch, 2) != 0;
  };
  if (std::ranges::count_if(around, isCommon) != 2) return 0;
  const auto getSide = [&](const ZEOPolyArrangement::PatchAtBar& at, int operand) {
    return (at.isLeft ? 1 : -1) * arrangement.GetOrientationOn(at.patch, operand);
  };
  // A wall stands there. Those between two volumes of a solid don't count.
  const auto isWall = [&](const ZEOPolyArrangement::PatchAtBar& at) {
    int nbVolumes = 0;
    const ZEOPolyArrangement::Sources sources = arrangement.GetPatchSources(at.patch);
    if (sources.size() == 1) {
      for (ZEOPolyFaceVolumeIterator it(static_cast<const ZEOPolyFace*>(sources.front().cell)); !it.End(); ++it) {
        ++nbVolumes;
      }
    }
    return !isCommon(at) && nbVolumes < 2;
  };
  if (std::ranges::any_of(around, isWall)) {
    return static_cast<short>(getSide(*std::ranges::find_if(around, isCommon), 1));
  }
  for (auto one = around.begin(); one != around.end(); ++one)
    for (const ZEOPolyArrangement::Source& face : arrangement.GetPatchSources(one->patch))
      for (auto two = one + 1; two != around.end(); ++two) {
        const ZEOPolyArrangement::Sources others = arrangement.GetPatchSources(two->patch);
        if (std::ranges::find(others, face.cell, &ZEOPolyArrangement::Source::cell) == others.end()) continue;
        if (isCommon(*one) != isCommon(*two)) return static_cast<short>(getSide(isCommon(*one) ? *one : *two, 1));
        const auto between = std::find_if(one + 1, two, isCommon);
        if (isCommon(*one) || between == two) continue;
        const int turn = face.operand == 1 ? 1 : -1;
        return static_cast<short>(turn * getSide(*one, face.operand) * getSide(*between, 3 - face.operand));
      }
  return 0;
}

class MeetingRule : public ZEOPolyArrangementRule {
 public:
  explicit MeetingRule(const ZEOPolyArrangement& arrangement) : _isOnLine(arrangement.GetNbVertices() + 1) {
    for (int bar = 1; bar <= arrangement.GetNbBars(); ++bar) {
      const ZEOPolyArrangement::Sources sources = arrangement.GetBarSources(bar);
      if (sources.empty() || sources.front().operand == sources.back().operand) continue;
      int start, end;
      arrangement.GetBarVertices(bar, start, end);
      _isOnLine[start] = _isOnLine[end] = 1;
    }
  }

  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    // Where an area is common, a sheet tells the sense: a solid's face there may look to either side of it.
    const bool isSheetSecond =
        arrangement.GetOperand(2).GetNbFaces() == 1 && arrangement.GetOperand(1).GetNbFaces() > 1;
    const int sense = isSheetSecond ? -arrangement.GetMeetingSense(2, 1, bar) : arrangement.GetMeetingSense(1, 2, bar);
    if (sense != 0) return static_cast<short>(sense);
    int start, end;
    arrangement.GetBarVertices(bar, start, end);
    return _isOnLine[start] && _isOnLine[end] ? GetSenseBetweenAreas(arrangement, bar) : 0;
  }

  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    if (_isOnLine[vertex]) return 0;
    const auto isCommon = [&](int patch) {
      return arrangement.GetOrientationOn(patch, 1) != 0 && arrangement.GetOrientationOn(patch, 2) != 0;
    };
    const ZEOPolyArrangement::Sources sources = arrangement.GetVertexSources(vertex);
    if (sources.empty() || sources.front().operand == sources.back().operand) return 0;
    const std::vector<int> patches = arrangement.GetPatchesAtVertex(vertex);
    return std::none_of(patches.begin(), patches.end(), isCommon);
  }

 private:
  std::vector<unsigned char> _isOnLine;  // by vertex: the operands have a bar in common there
};

}  // namespace

ZEOPolyBodyIntersect::ZEOPolyBodyIntersect(double tolerance) : ZEOPolyBodyOverlayOperator(tolerance) {}
ZEOPolyBodyIntersect::~ZEOPolyBodyIntersect() = default;

HRESULT ZEOPolyBodyIntersect::Run(int) {
  _arrangement = GetNbOperands() == 2 ? MakeArrangement() : nullptr;
  for (int i = 1; _arrangement && i <= GetNbOperands(); ++i) _arrangement->LetFacesMeet(i);
  if (_arrangement && _arrangement->MakeRegions() < 0) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyIntersect::GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  return _arrangement ? _arrangement->BuildBody(MeetingRule(*_arrangement), result, observer) : E_FAIL;
}
