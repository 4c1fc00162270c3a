#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

class ZEOMathTransformation;
class ZEOPolyBodyNaryObserver;
class ZEOProgressCallbackAdapter;
class ZEOSoftwareConfiguration;

// Makes a body that is ready to become a valid one of a body that is not. It closes cracks and removes what passes
// through itself, but adds no faces.
class ZEO_KERNEL_API ZEOPolyBodyRepair {
 public:
  class Options {
   public:
    explicit Options(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}
    void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) { _configuration = configuration; }
    // How far the body may lie from what it stands for: second tolerance when the resolution is not enough.
    void SetSag(double sag) { _sag = sag; }
    // A solid that stays open comes back as a skin.
    void EnableSolidRemoval() { _isSolidRemovalEnabled = 1; }

   private:
    friend class ZEOPolyBodyRepair;
    ZEOTolerance _tolerance;
    ZEOSoftwareConfiguration* _configuration = nullptr;
    double _sag = 0.0;
    unsigned char _isSolidRemovalEnabled = 0;
  };
  struct Status {
    unsigned char GlobalTolerantUsed = 0;  // The sag was needed.
  };

  explicit ZEOPolyBodyRepair(const Options& options) : _options(options) {}

  void SetProgressCallback(ZEOProgressCallbackAdapter* callback) { _callback = callback; }  // not owned

  // 0 only with a ready body. The observer hears of that one alone.
  [[nodiscard]] HRESULT Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation,
                            ZEOPolyBodyNaryObserver* observer);
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result) const;
  const Status& GetStatus() const { return _status; }

 private:
  HRESULT Heal(ZEOPolyBody& body, const ZEOMathTransformation* transformation, bool isSolid, double tolerance,
               ZEOPolyBodyNaryObserver* observer);

  Options _options;
  ZEOProgressCallbackAdapter* _callback = nullptr;
  Status _status;
  ZEORef<ZEOPolyBody> _result;
};
