#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"

#include <algorithm>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace {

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
    return static_cast<short>(arrangement.GetMeetingSense(1, 2, bar));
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
  for (int i = 1; _arrangement && i <= GetNbOperands(); ++i) _arrangement->LetShellsMeet(i);
  // Open solids meet as others do.
  if (_arrangement && _arrangement->MakeRegions() < 0) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyIntersect::GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  return _arrangement ? _arrangement->BuildBody(MeetingRule(*_arrangement), result, observer) : E_FAIL;
}
