#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlayOptions.h"

class ZEOMathTransformation;
class ZEOPolyArrangement;
class ZEOPolyBody;
class ZEOPolyBodyNaryObserver;
class ZEOProgressCallbackAdapter;
namespace Arrangement {
class FirstStage;
}

// Makes a sound body out of one that is open or passes through itself: joins its borders, fills its holes, arranges it
// with itself, and chooses what is kept. Free edges and vertices are only kept in skins.
class ZEO_KERNEL_API ZEOPolyBodyHealingWithOverlay {
 public:
  explicit ZEOPolyBodyHealingWithOverlay(const ZEOPolyBodyHealingWithOverlayOptions& options);
  ~ZEOPolyBodyHealingWithOverlay();

  void SetProgressCallback(ZEOProgressCallbackAdapter* callback) { _callback = callback; }  // not owned

  // Also returns E_FAIL if a solid stays open.
  [[nodiscard]] HRESULT Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation, int = 0);
  // May be called several times. Returns 1 if nothing is left. Faces that fill holes have no source.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) const;

 private:
  HRESULT CloseBorders(ZEOPolyBody& body, const ZEOMathTransformation* transformation);

  ZEOPolyBodyHealingWithOverlayOptions _options;
  ZEOProgressCallbackAdapter* _callback = nullptr;
  // The body with closed borders, and the sources of its cells. Null if there was nothing to close.
  ZEORef<ZEOPolyBody> _closed;
  std::unique_ptr<Arrangement::FirstStage> _closing;
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
};
