#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

// Offsets a body by a distance, on a grid of voxels: roughly, but the result is always sound. Above 0 it grows, below 0
// it shrinks.
class ZEO_OPERATORS_API ZEOPolyhedralRoughOffset : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralRoughOffset, ZEOQDPolyTopOperator)

 public:
  // The run fails without.
  virtual void SetOffsetValue(double value) = 0;
  // 1 coarse, 2 medium, as without, 3 fine.
  virtual void SetMinimumAccuracyLevel(int level) = 0;
  // Volumes around all shells, at the absolute distance on both sides. Takes non-manifold bodies, too, of one
  // dimension.
  virtual void EnableEnvelopMode() = 0;
  // Of a surface: the volume between it and its offset. Above 0 the offset lies where the oriented normals point, which
  // is inside the skin of a solid, and below 0 on the other side.
  virtual void EnableThickSurfaceMode() = 0;
  // The result keeps all triangles that the grid gives.
  virtual void DisableDecimation() = 0;
  // Allows smaller voxels, for very small distances.
  virtual void AllowExtraFineMode(unsigned char allow) = 0;

  // The smallest distance that the body takes.
  virtual HRESULT GetApproximationOfMinOffsetValue(double& value) = 0;
  // The level that keeps the result so near to the true offset. Diagnosis: 0 found, 1 no level suits the distance, 2
  // none is so fine, 3 there is no distance yet.
  virtual HRESULT GetAccuracyFromDeviation(double deviation, int& level, int& diagnosis) = 0;
  // How near the level keeps it.
  virtual HRESULT GetApproximationOfMinMaxDeviation(double& deviation) = 0;
  // Of the last run; -1 before. The level, which may be null, is the one that was reached.
  virtual HRESULT GetMaxDeviation(double& deviation, int* level) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null unless the body is polyhedral and all of one dimension, surfaces or volumes.
ZEO_OPERATORS_API ZEOPolyhedralRoughOffset* ZEOCreatePolyhedralRoughOffset(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body);
