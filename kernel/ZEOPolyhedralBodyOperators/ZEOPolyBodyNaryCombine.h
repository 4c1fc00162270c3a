#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Lays any number of solids and surfaces over each other. The result contains all their pieces, with common cells where
// they meet.
class ZEO_KERNEL_API ZEOPolyBodyNaryCombine : public ZEOPolyBodyOverlayOperator {
 public:
  class ZEO_KERNEL_API Options : public ZEOPolyBodyOverlayOptions {};

  ZEOPolyBodyNaryCombine();
  ~ZEOPolyBodyNaryCombine();

  // The result has no volumes.
  void SetSurfacicMode(unsigned char on) { _isSurfacic = on; }
  // Reports everything to the observer when the result is fetched.
  void SetObserver(ZEOPolyBodyNaryObserver* observer) { _observer = observer; }

  [[nodiscard]] HRESULT Run();
  // Returns E_FAIL if there is no result.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result);

 private:
  unsigned char _isSurfacic = 0;
  ZEOPolyBodyNaryObserver* _observer = nullptr;
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
};
