#pragma once

#include <optional>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathTransformation;
class ZEOPolyBody;
class ZEOPolyBodyUnaryObserver;

// Reduces the number of triangles of a polyhedral body. The cells of the result correspond one to one to those of the
// body, and common edges stay common.
//
// Neither surface deviates from the other by more than the chordal deviation plus a tenth, rarely a fifth (measured
// values). A body that doesn't pass through itself won't do so afterwards.
class ZEO_KERNEL_API ZEOPolyBodyDecimator {
 public:
  explicit ZEOPolyBodyDecimator(void* = nullptr) {}

  void SetChordalDeviation(double face, double edge) {
    _faceDeviation = face;
    _edgeDeviation = edge;
  }
  // Edges that bound only one face keep all their points.
  void DoFreezeBoundaryBars(unsigned char on) { _isBoundaryFrozen = on; }
  // Limits by how much the old bars that one new bar replaces on an edge may turn in total.
  void SetEdgeBarAngleLimiter(double maxAngle) { _maxAngle = maxAngle; }
  void DoCheckForSelfIntersections(int on, const ZEOTolerance& tolerance) {
    _tolerance.reset();
    if (on) _tolerance = tolerance;
  }
  // These have no effect: vertices always keep their normals, and there are never duplicate triangles.
  void DoProcessNormalLayer(int) {}
  void DoAvoidDuplicateTriangles(int) {}

  // The result is native, with transformed coordinates. The caller gets a reference to it.
  [[nodiscard]] HRESULT Run(ZEOPolyBody& body, const ZEOMathTransformation* transformation,
                            ZEOPolyBodyUnaryObserver* observer, int meshType, ZEOPolyBody*& result) const;

 private:
  double _faceDeviation = 0, _edgeDeviation = 0;
  std::optional<double> _maxAngle;
  std::optional<ZEOTolerance> _tolerance;
  unsigned char _isBoundaryFrozen = 0;
};
