#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

// Offsets a body by a distance, on a grid of voxels: the result is approximate, but always valid. A positive distance
// makes the body larger, a negative one smaller.
class ZEO_OPERATORS_API ZEOPolyhedralRoughOffset : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralRoughOffset, ZEOQDPolyTopOperator)

 public:
  // Sets the distance. The run fails if none is set.
  virtual void SetOffsetValue(double value) = 0;
  // 1 is coarse, 2 medium (the default), 3 fine.
  virtual void SetMinimumAccuracyLevel(int level) = 0;
  // The result is a volume around all shells, which reaches to the absolute distance on both sides of them. Also
  // accepts non-manifold bodies, if all their domains have one dimension.
  virtual void EnableEnvelopMode() = 0;
  // For a surface: the result is the volume between the surface and its offset. With a positive distance the offset
  // lies on the side to which the oriented normals point, which for the skin of a solid is the inside, with a negative
  // one on the other side.
  virtual void EnableThickSurfaceMode() = 0;
  // The result keeps all triangles of the grid.
  virtual void DisableDecimation() = 0;
  // Allows smaller voxels, for very small distances.
  virtual void AllowExtraFineMode(unsigned char allow) = 0;

  // Returns the smallest distance that is possible for the body.
  virtual HRESULT GetApproximationOfMinOffsetValue(double& value) = 0;
  // Returns the accuracy level that keeps the result this close to the exact offset. If not even level 3 does, it may
  // still return 3, or 4, which can't be set. `diagnosis`: 0 found, 1 no level suits the distance, 2 no level is fine
  // enough, 3 no distance is set yet.
  virtual HRESULT GetAccuracyFromDeviation(double deviation, int& level, int& diagnosis) = 0;
  // Returns the deviation from the exact offset at the accuracy level that is set, or at level 3 if none is set.
  virtual HRESULT GetApproximationOfMinMaxDeviation(double& deviation) = 0;
  // Returns the deviation of the last run, -1 if there was none. `level`, which may be null, receives the accuracy
  // level that was reached.
  virtual HRESULT GetMaxDeviation(double& deviation, int* level) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Returns null unless the body is polyhedral and all its domains have the same dimension, 2 or 3.
ZEO_OPERATORS_API ZEOPolyhedralRoughOffset* ZEOCreatePolyhedralRoughOffset(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body);
