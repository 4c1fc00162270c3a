#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOError;
class ZEOGeoFactory;
class ZEOIKVXObject;
class ZEOMathTransformation;
class ZEOTransfoManager;

// Replays a record at another size: copies all loaded objects into a new factory, scaled about the origin. The copies
// have the tags of their originals, by which recorded models refer to them. Loaders have to multiply lengths by the
// ratio, and to transform points and planes; angles and directions stay.
class ZEO_KERNEL_API ZEOKVXTQBScaleManager {
 public:
  ZEOKVXTQBScaleManager();  // with the ratio of the replay
  explicit ZEOKVXTQBScaleManager(double ratio);
  ZEOKVXTQBScaleManager(const ZEOKVXTQBScaleManager&) = delete;
  ZEOKVXTQBScaleManager& operator=(const ZEOKVXTQBScaleManager&) = delete;
  ~ZEOKVXTQBScaleManager();

  // Sets the ratio of managers created on this thread from now on. It is 1 unless a replay sets another one.
  static void SetReplayScale(double ratio);

  void SetFactory(ZEOGeoFactory* factory);

  // Returns 1 if the objects were scaled; 0 if the ratio is 1, and on failure, with the error. The caller owns the
  // error; if `error` is null, it is thrown. If a stream loaded the factory, the scaled factory is closed together with
  // it, so its objects may outlive this manager.
  unsigned char ApplyScale(ZEOError** error = nullptr);

  double GetScaleRatio() const { return _Ratio; }
  HRESULT GetMathTransformation(ZEOMathTransformation& scaling) const;  // returns 1 and the identity if the ratio is 1

  ZEOGeoFactory* GetScaledFactory() const { return _ScaledFactory; }  // null if nothing was scaled
  // Returns the scaled copy, or the object itself if nothing was scaled.
  ZEOIKVXObject* ReadImage(ZEOIKVXObject* object) const;

 private:
  void ForgetCopy();

  double _Ratio;
  ZEOGeoFactory* _Factory = nullptr;
  ZEOGeoFactory* _ScaledFactory = nullptr;
  bool _OwnsScaledFactory = false;
  std::unique_ptr<ZEOTransfoManager> _Copier;
};
