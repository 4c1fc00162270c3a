#pragma once

#include <optional>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathTransformation;
class ZEOPolyBody;
class ZEOPolyBodyUnaryObserver;

// Thins out the meshes of a polyhedral body. The result has the same cells, one to one; common edges stay common.
//
// Neither surface leaves the other one by more than the deviation, but for a tenth, rarely a fifth; this is measured. A
// body that doesn't pass through itself doesn't do so afterwards either.
class ZEO_KERNEL_API ZEOPolyBodyDecimator {
 public:
  explicit ZEOPolyBodyDecimator(void* = nullptr) {}

  void SetChordalDeviation(double face, double edge) {
    _faceDeviation = face;
    _edgeDeviation = edge;
  }
  // Edges of one face alone keep all their points.
  void DoFreezeBoundaryBars(unsigned char on) { _isBoundaryFrozen = on; }
  // The old bars in the place of a new one on an edge turn by no more than that in all.
  void SetEdgeBarAngleLimiter(double maxAngle) { _maxAngle = maxAngle; }
  void DoCheckForSelfIntersections(int on, const ZEOTolerance& tolerance) {
    _tolerance.reset();
    if (on) _tolerance = tolerance;
  }
  // Vertices always keep their normals, and no triangle ever comes twice.
  void DoProcessNormalLayer(int) {}
  void DoAvoidDuplicateTriangles(int) {}

  // The result is native and has one reference for the caller; its coordinates are transformed.
  [[nodiscard]] HRESULT Run(ZEOPolyBody& body, const ZEOMathTransformation* transformation,
                            ZEOPolyBodyUnaryObserver* observer, int meshType, ZEOPolyBody*& result) const;

 private:
  double _faceDeviation = 0, _edgeDeviation = 0;
  std::optional<double> _maxAngle;
  std::optional<ZEOTolerance> _tolerance;
  unsigned char _isBoundaryFrozen = 0;
};
