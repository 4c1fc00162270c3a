#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyJoinOptions.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Puts bodies together into one. Borders of surfaces that lie nearer to each other than the tolerance become common
// edges; the faces beside them follow. Faces that hang together then are turned so that they agree, those of the lowest
// operand stay. Elsewhere faces may cross.
class ZEO_KERNEL_API ZEOPolyBodyNaryJoin : public ZEOPolyBodyOverlayOperator {
 public:
  ZEOPolyBodyNaryJoin();
  ~ZEOPolyBodyNaryJoin();

  void SetOptions(const ZEOPolyBodyJoinOptions& options);
  // A surface may meet itself too. Its borders are told apart at their corners.
  void SetInside(unsigned char on) { _isInside = on; }
  // Hears everything when the result is fetched.
  void SetObserver(ZEOPolyBodyNaryObserver* observer) { _observer = observer; }

  [[nodiscard]] HRESULT Run();
  // E_FAIL when there is nothing.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result);

 private:
  unsigned char _joinInternalEdges = 0;
  unsigned char _isInside = 0;
  ZEOPolyBodyNaryObserver* _observer = nullptr;
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
};
