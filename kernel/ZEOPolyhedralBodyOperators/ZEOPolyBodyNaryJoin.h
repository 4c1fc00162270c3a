#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyJoinOptions.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Joins bodies into one. Borders of surfaces that are nearer to each other than the tolerance become common edges, and
// the faces beside them follow. Connected faces are then reversed where needed, so that their orientations agree; those
// of the lowest operand keep theirs. Away from the borders, faces may cross.
class ZEO_KERNEL_API ZEOPolyBodyNaryJoin : public ZEOPolyBodyOverlayOperator {
 public:
  ZEOPolyBodyNaryJoin();
  ~ZEOPolyBodyNaryJoin();

  void SetOptions(const ZEOPolyBodyJoinOptions& options);
  // A surface may also be joined with itself. For that, its border is divided at its corners.
  void SetInside(unsigned char on) { _isInside = on; }
  // Reports everything to the observer when the result is fetched.
  void SetObserver(ZEOPolyBodyNaryObserver* observer) { _observer = observer; }

  [[nodiscard]] HRESULT Run();
  // Returns E_FAIL if there is no result.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result);

 private:
  unsigned char _joinInternalEdges = 0;
  unsigned char _isInside = 0;
  ZEOPolyBodyNaryObserver* _observer = nullptr;
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
};
