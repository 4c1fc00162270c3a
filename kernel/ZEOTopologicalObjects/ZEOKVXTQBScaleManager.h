#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOError;
class ZEOGeoFactory;
class ZEOIKVXObject;
class ZEOMathTransformation;
class ZEOTransfoManager;

// Replays a record at another size: copies all that was loaded, scaled about the origin, into a new container. The
// copies have the tags of their originals, by which recorded models name them.
// Loaders multiply lengths by the ratio and transform points and planes; angles and directions stay.
class ZEO_KERNEL_API ZEOKVXTQBScaleManager {
 public:
  ZEOKVXTQBScaleManager();  // With the ratio of the replay.
  explicit ZEOKVXTQBScaleManager(double ratio);
  ZEOKVXTQBScaleManager(const ZEOKVXTQBScaleManager&) = delete;
  ZEOKVXTQBScaleManager& operator=(const ZEOKVXTQBScaleManager&) = delete;
  ~ZEOKVXTQBScaleManager();

  // The ratio of the managers made afterwards on this thread; 1 unless a replay asks for another.
  static void SetReplayScale(double ratio);

  void SetFactory(ZEOGeoFactory* factory);

  // Answers 1 when the objects were scaled; 0 when the ratio is 1, and on failure, with the error. The caller owns the
  // error; it is thrown when there is no place for it.
  // The scaled container of a factory that a stream has loaded is closed with that one, so its objects may outlive this
  // manager.
  unsigned char ApplyScale(ZEOError** error = nullptr);

  double GetScaleRatio() const { return _Ratio; }
  HRESULT GetMathTransformation(ZEOMathTransformation& scaling) const;  // 1 with the identity for the ratio 1

  ZEOGeoFactory* GetScaledFactory() const { return _ScaledFactory; }  // null when nothing was scaled
  // The scaled copy; the object itself when nothing was scaled.
  ZEOIKVXObject* ReadImage(ZEOIKVXObject* object) const;

 private:
  void ForgetCopy();

  double _Ratio;
  ZEOGeoFactory* _Factory = nullptr;
  ZEOGeoFactory* _ScaledFactory = nullptr;
  bool _OwnsScaledFactory = false;
  std::unique_ptr<ZEOTransfoManager> _Copier;
};
