#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathBoxBase.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// A box along the axes of the model. An empty box has size 0.
class ZEO_KERNEL_API ZEOMathBox : public ZEOMathBoxBase<ZEOMathPoint, 3> {
 public:
  constexpr ZEOMathBox() = default;
  // Empty if a minimum exceeds its maximum.
  constexpr ZEOMathBox(double xmin, double xmax, double ymin, double ymax, double zmin, double zmax) {
    SetLimits(0, xmin, xmax);
    SetLimits(1, ymin, ymax);
    SetLimits(2, zmin, zmax);
    EmptyIfInverted();
  }
  // Two opposite corners in any order. The only possible flag is 1.
  constexpr ZEOMathBox(const ZEOMathPoint& first, const ZEOMathPoint& second, int /*flag*/ = 1) {
    Add(first);
    Add(second);
  }

  // Return E_FAIL if the box is empty.
  HRESULT GetLimits(double& xmin, double& xmax, double& ymin, double& ymax, double& zmin, double& zmax) const;
  HRESULT GetExtremities(ZEOMathPoint& low, ZEOMathPoint& high) const;
  HRESULT GetBoxCenter(ZEOMathPoint& centre) const;
  // The position of a corner is 1 + 4 * [high along x] + 2 * [high along y] + [high along z].
  HRESULT GetCorners(ZEOListValZEOMathPoint& corners) const;
  constexpr double GetSize(int axis) const { return IsEmpty() ? 0.0 : _high.GetCoord(axis) - _low.GetCoord(axis); }
  constexpr double Volume() const { return GetSize(0) * GetSize(1) * GetSize(2); }
};
