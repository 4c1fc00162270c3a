/*
 * Reads out a box's extent; an empty box gives E_FAIL and leaves the outputs untouched, except
 * that GetCorners clears its list first.
 */
#include "ZEOMathematics/ZEOMathBox.h"

HRESULT ZEOMathBox::GetLimits(double& xmin, double& xmax, double& ymin, double& ymax, double& zmin,
                              double& zmax) const {
  if (IsEmpty()) return E_FAIL;
  xmin = _low.GetX(), xmax = _high.GetX();
  ymin = _low.GetY(), ymax = _high.GetY();
  zmin = _low.GetZ(), zmax = _high.GetZ();
  return S_OK;
}

HRESULT ZEOMathBox::GetExtremities(ZEOMathPoint& low, ZEOMathPoint& high) const {
  if (IsEmpty()) return E_FAIL;
  low = _low;
  high = _high;
  return S_OK;
}

HRESULT ZEOMathBox::GetBoxCenter(ZEOMathPoint& centre) const {
  if (IsEmpty()) return E_FAIL;
  // Halving before adding keeps huge coordinates from overflowing.
  centre = 0.5 * _low + 0.5 * _high;
  return S_OK;
}

HRESULT ZEOMathBox::GetCorners(ZEOListValZEOMathPoint& corners) const {
  corners.RemoveAll();
  if (IsEmpty()) return E_FAIL;
  for (int i = 0; i < 8; ++i) {
    // Bits 4, 2 and 1 pick the high x, y and z: i = 5 gives high x, low y, high z.
    corners.Append({(i & 4 ? _high : _low).GetX(), (i & 2 ? _high : _low).GetY(), (i & 1 ? _high : _low).GetZ()});
  }
  return S_OK;
}
