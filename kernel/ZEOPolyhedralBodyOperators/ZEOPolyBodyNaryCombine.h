#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Lays any number of solids and surfaces over each other. The result holds all their pieces, with common cells where
// they meet.
class ZEO_KERNEL_API ZEOPolyBodyNaryCombine : public ZEOPolyBodyOverlayOperator {
 public:
  class ZEO_KERNEL_API Options : public ZEOPolyBodyOverlayOptions {};

  ZEOPolyBodyNaryCombine();
  ~ZEOPolyBodyNaryCombine();

  // No volumes in the result.
  void SetSurfacicMode(unsigned char on) { _isSurfacic = on; }
  // Hears everything when the result is fetched.
  void SetObserver(ZEOPolyBodyNaryObserver* observer) { _observer = observer; }

  [[nodiscard]] HRESULT Run();
  // E_FAIL when there is nothing.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result);

 private:
  unsigned char _isSurfacic = 0;
  ZEOPolyBodyNaryObserver* _observer = nullptr;
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
};
