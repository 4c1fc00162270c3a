/*
 * Reduces measuring a body to one call that returns just the number, dropping the centre and the
 * result code.
 */
#pragma once

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyArea.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyVolume.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

// Returns the volume, or 0 without a body.
inline double GetVolume(const ZEORef<ZEOPolyBody>& body) {
  ZEOMathPoint centre;
  double volume = 0;
  if (body) ZEOPolyBodyVolume(0).ComputeBodyVolumeAndInertia(*body, centre, volume, ZEOTolerance());
  return volume;
}
// Returns the area, or 0 without a body, as the initial value then stays untouched.
inline double GetArea(const ZEORef<ZEOPolyBody>& body) {
  ZEOMathPoint centre;
  double area = 0;
  if (body) ZEOPolyBodyArea().ComputeBodyArea(*body, centre, area);
  return area;
}
