#pragma once

#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOGeometry;

// A position on a curve. On a polyhedral curve it consists of a bar, counted from 1, and the length from the start of
// that bar; `GetParam` is the length from the start of the curve, so differences of parameters are lengths. Each
// position has a unique form: point i of n is (i, 0), even the last one. On an exact curve it consists of bar 1 and the
// curve's own parameter.
class ZEO_KERNEL_API ZEOCrvParam {
 public:
  ZEOCrvParam() = default;
  ZEOCrvParam(const ZEOGeometry* curve, int arcNumber, double localParam) { Set(curve, arcNumber, localParam); }

  // Converts the position to its unique form.
  void Set(const ZEOGeometry* curve, int arcNumber, double localParam);
  // Sets a position between `a` and `b`, linear in length: ratio 0 gives exactly `a`, 1 exactly `b`.
  void SetParam(double ratio, const ZEOCrvParam& a, const ZEOCrvParam& b);

  double GetParam() const { return _param; }
  int GetArcNumber() const { return _arcNumber; }
  double GetLocalParam() const { return _localParam; }
  const ZEOGeometry* GetCurve() const { return _curve; }

  // Compares the order along the curve.
  friend bool operator<(const ZEOCrvParam& a, const ZEOCrvParam& b) {
    return a._param < b._param || (a._param == b._param && a._arcNumber < b._arcNumber);
  }
  friend bool operator==(const ZEOCrvParam& a, const ZEOCrvParam& b) {
    return a._curve == b._curve && a._arcNumber == b._arcNumber && a._localParam == b._localParam;
  }

 private:
  const ZEOGeometry* _curve = nullptr;
  int _arcNumber = 1;
  double _localParam = 0;
  double _param = 0;
};

// An interval of a curve.
class ZEOCrvLimits {
 public:
  ZEOCrvLimits() = default;
  ZEOCrvLimits(const ZEOCrvParam& start, const ZEOCrvParam& end, int = 1) : _start(start), _end(end) {}

  const ZEOCrvParam& GetStart() const { return _start; }
  const ZEOCrvParam& GetEnd() const { return _end; }

 private:
  ZEOCrvParam _start, _end;
};

// A position on a surface: (u, v) on an exact surface, a mesh point on a polyhedral one.
class ZEOSurParam {
 public:
  ZEOSurParam() = default;
  ZEOSurParam(double u, double v, const ZEOGeometry* surface) : _surface(surface), _u(u), _v(v) {}
  ZEOSurParam(const ZEOPolyMeshPointDef& meshPoint, const ZEOGeometry* surface)
      : _surface(surface), _meshPoint(meshPoint) {}

  const ZEOGeometry* GetSurface() const { return _surface; }
  double GetU() const { return _u; }
  double GetV() const { return _v; }
  const ZEOPolyMeshPointDef& GetMeshPoint() const { return _meshPoint; }

 private:
  const ZEOGeometry* _surface = nullptr;
  double _u = 0, _v = 0;
  ZEOPolyMeshPointDef _meshPoint;
};

// A position on a polyhedral surface.
class ZEOPolySurfParam {
 public:
  ZEOPolySurfParam() = default;
  ZEOPolySurfParam(const ZEOPolyMeshPointDef& meshPoint, const ZEOGeometry* surface)
      : _surface(surface), _meshPoint(meshPoint) {}

  const ZEOGeometry* GetSurface() const { return _surface; }
  const ZEOPolyMeshPointDef& GetMeshPoint() const { return _meshPoint; }

 private:
  const ZEOGeometry* _surface = nullptr;
  ZEOPolyMeshPointDef _meshPoint;
};

// A rectangle in the (u, v) of a surface.
struct ZEOSurLimits {
  double umin = 0, umax = 0, vmin = 0, vmax = 0;

  friend bool operator==(const ZEOSurLimits&, const ZEOSurLimits&) = default;
};
