#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"

#include <algorithm>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace {

class MeetingRule : public ZEOPolyArrangementRule {
 public:
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    return static_cast<short>(arrangement.GetMeetingSense(1, 2, bar));
  }

  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    const auto isCommon = [&](int patch) {
      return arrangement.GetOrientationOn(patch, 1) != 0 && arrangement.GetOrientationOn(patch, 2) != 0;
    };
    const ZEOPolyArrangement::Sources sources = arrangement.GetVertexSources(vertex);
    if (sources.empty() || sources.front().operand == sources.back().operand) return 0;
    const std::vector<int> patches = arrangement.GetPatchesAtVertex(vertex);
    return std::none_of(patches.begin(), patches.end(), isCommon);
  }
};

}  // namespace

ZEOPolyBodyIntersect::ZEOPolyBodyIntersect(double tolerance) : ZEOPolyBodyOverlayOperator(tolerance) {}
ZEOPolyBodyIntersect::~ZEOPolyBodyIntersect() = default;

HRESULT ZEOPolyBodyIntersect::Run(int) {
  _arrangement = GetNbOperands() == 2 ? MakeArrangement() : nullptr;
  // Open solids meet as others do.
  if (_arrangement && _arrangement->MakeRegions() < 0) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyIntersect::GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  return _arrangement ? _arrangement->BuildBody(MeetingRule(), result, observer) : E_FAIL;
}
