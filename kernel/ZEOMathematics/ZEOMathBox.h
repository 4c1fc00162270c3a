#pragma once

#include <algorithm>
#include <limits>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// A box along the axes, or an empty one. The box of a single point is not empty.
// An empty box contains nothing, meets nothing, has size 0 and adds nothing.
class ZEO_KERNEL_API ZEOMathBox {
 public:
  constexpr ZEOMathBox() = default;
  // Empty when a minimum exceeds its maximum.
  constexpr ZEOMathBox(double xmin, double xmax, double ymin, double ymax, double zmin, double zmax)
      : _low(xmin, ymin, zmin), _high(xmax, ymax, zmax) {
    EmptyIfInverted();
  }
  // From two opposite corners in any order. The only flag is 1.
  constexpr ZEOMathBox(const ZEOMathPoint& first, const ZEOMathPoint& second, int /*flag*/ = 1) {
    Add(first);
    Add(second);
  }

  constexpr unsigned char IsEmpty() const { return !(_low.GetX() <= _high.GetX()); }

  // Of an empty box plus and minus infinity, so that comparisons need no special case.
  constexpr const ZEOMathPoint& GetLow() const { return _low; }
  constexpr const ZEOMathPoint& GetHigh() const { return _high; }

  // E_FAIL when empty.
  HRESULT GetLimits(double& xmin, double& xmax, double& ymin, double& ymax, double& zmin, double& zmax) const;
  HRESULT GetExtremities(ZEOMathPoint& low, ZEOMathPoint& high) const;
  HRESULT GetBoxCenter(ZEOMathPoint& centre) const;
  // Corner 1 + 4 * [high along x] + 2 * [high along y] + [high along z].
  HRESULT GetCorners(ZEOListValZEOMathPoint& corners) const;
  constexpr double GetSize(int axis) const { return IsEmpty() ? 0.0 : _high.GetCoord(axis) - _low.GetCoord(axis); }
  constexpr double Volume() const { return GetSize(0) * GetSize(1) * GetSize(2); }

  constexpr void Add(const ZEOMathPoint& point);
  constexpr void Add(const ZEOMathBox& box);
  // Leaves the common part.
  constexpr void Clip(const ZEOMathBox& box);
  // Moves every side outward by d. A negative d that leaves nothing makes the box empty.
  constexpr void Inflate(double d);

  // Borders count.
  constexpr unsigned char IsContaining(const ZEOMathPoint& point, double tolerance = 0.0) const;
  constexpr unsigned char IsContaining(const ZEOMathBox& box, double tolerance = 0.0) const;
  constexpr unsigned char IsIntersecting(const ZEOMathBox& box, double tolerance = 0.0) const;

  // 0 inside and on the border; infinite for an empty box.
  constexpr double SquareDistanceTo(const ZEOMathPoint& point) const { return SquareGap(point, point); }
  constexpr double SquareDistanceTo(const ZEOMathBox& box) const { return SquareGap(box._low, box._high); }

 private:
  constexpr void EmptyIfInverted();
  constexpr double SquareGap(const ZEOMathPoint& low, const ZEOMathPoint& high) const;

  // Empty boxes always hold these limits, so that sums and tests need no special case for them.
  static constexpr double _None = std::numeric_limits<double>::infinity();
  ZEOMathPoint _low = {_None, _None, _None};
  ZEOMathPoint _high = {-_None, -_None, -_None};
};

constexpr void ZEOMathBox::Add(const ZEOMathPoint& point) {
  for (int i = 0; i < 3; ++i) {
    _low.SetCoord(i, std::min(_low.GetCoord(i), point.GetCoord(i)));
    _high.SetCoord(i, std::max(_high.GetCoord(i), point.GetCoord(i)));
  }
}

constexpr void ZEOMathBox::Add(const ZEOMathBox& box) {
  for (int i = 0; i < 3; ++i) {
    _low.SetCoord(i, std::min(_low.GetCoord(i), box._low.GetCoord(i)));
    _high.SetCoord(i, std::max(_high.GetCoord(i), box._high.GetCoord(i)));
  }
}

constexpr void ZEOMathBox::Clip(const ZEOMathBox& box) {
  for (int i = 0; i < 3; ++i) {
    _low.SetCoord(i, std::max(_low.GetCoord(i), box._low.GetCoord(i)));
    _high.SetCoord(i, std::min(_high.GetCoord(i), box._high.GetCoord(i)));
  }
  EmptyIfInverted();
}

constexpr void ZEOMathBox::Inflate(double d) {
  for (int i = 0; i < 3; ++i) {
    _low.SetCoord(i, _low.GetCoord(i) - d);
    _high.SetCoord(i, _high.GetCoord(i) + d);
  }
  EmptyIfInverted();
}

constexpr unsigned char ZEOMathBox::IsContaining(const ZEOMathPoint& point, double tolerance) const {
  for (int i = 0; i < 3; ++i) {
    if (!(_low.GetCoord(i) - tolerance <= point.GetCoord(i))) return 0;
    if (!(point.GetCoord(i) - tolerance <= _high.GetCoord(i))) return 0;
  }
  return 1;
}

constexpr unsigned char ZEOMathBox::IsContaining(const ZEOMathBox& box, double tolerance) const {
  return !box.IsEmpty() && IsContaining(box._low, tolerance) && IsContaining(box._high, tolerance);
}

constexpr unsigned char ZEOMathBox::IsIntersecting(const ZEOMathBox& box, double tolerance) const {
  for (int i = 0; i < 3; ++i) {
    if (!(_low.GetCoord(i) - tolerance <= box._high.GetCoord(i))) return 0;
    if (!(box._low.GetCoord(i) - tolerance <= _high.GetCoord(i))) return 0;
  }
  return 1;
}

constexpr double ZEOMathBox::SquareGap(const ZEOMathPoint& low, const ZEOMathPoint& high) const {
  const auto gap = [&](int i) {
    return std::max(std::max(_low.GetCoord(i) - high.GetCoord(i), 0.0), low.GetCoord(i) - _high.GetCoord(i));
  };
  return ZEOMathVector(gap(0), gap(1), gap(2)).SquareNorm();
}

constexpr void ZEOMathBox::EmptyIfInverted() {
  for (int i = 0; i < 3; ++i) {
    if (!(_low.GetCoord(i) <= _high.GetCoord(i))) {
      *this = ZEOMathBox();
      return;
    }
  }
}
