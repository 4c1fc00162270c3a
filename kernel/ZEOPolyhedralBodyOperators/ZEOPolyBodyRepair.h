#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

class ZEOMathTransformation;
class ZEOPolyBodyNaryObserver;
class ZEOProgressCallbackAdapter;
class ZEOSoftwareConfiguration;

// Repairs a polyhedral body so that it can become a valid body. Closes cracks and removes self-intersections, but adds
// no faces.
class ZEO_KERNEL_API ZEOPolyBodyRepair {
 public:
  class Options {
   public:
    explicit Options(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}
    void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) { _configuration = configuration; }
    // How far the body may lie from what it represents. Used as a second tolerance if the resolution isn't enough.
    void SetSag(double sag) { _sag = sag; }
    // A solid that stays open is returned as a skin.
    void EnableSolidRemoval() { _isSolidRemovalEnabled = 1; }

   private:
    friend class ZEOPolyBodyRepair;
    ZEOTolerance _tolerance;
    ZEOSoftwareConfiguration* _configuration = nullptr;
    double _sag = 0.0;
    unsigned char _isSolidRemovalEnabled = 0;
  };
  struct Status {
    unsigned char GlobalTolerantUsed = 0;  // whether the sag was needed
  };

  explicit ZEOPolyBodyRepair(const Options& options) : _options(options) {}

  void SetProgressCallback(ZEOProgressCallbackAdapter* callback) { _callback = callback; }  // not owned

  // Returns 0 only if the result is ready to become a valid body. Only that result is reported to the observer.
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
