#pragma once

#include "public/ZEOPolyhedralRoughOffset.h"

class ZEOQDPolyRoughOffsetTopExt;

// Implements ZEOPolyhedralRoughOffset.
class ZEO_OPERATORS_API ZEOQDPolyRoughOffsetTopOper : public ZEOPolyhedralRoughOffset {
  ZEO_POLY_OPERATOR(ZEOQDPolyRoughOffsetTopOper, ZEOPolyhedralRoughOffset, ZEOQDPolyRoughOffsetTopExt)

  void SetOffsetValue(double value) override;
  void SetMinimumAccuracyLevel(int level) override;
  void EnableEnvelopMode() override;
  void EnableThickSurfaceMode() override;
  void DisableDecimation() override;
  void AllowExtraFineMode(unsigned char allow) override;
  HRESULT GetApproximationOfMinOffsetValue(double& value) override;
  HRESULT GetAccuracyFromDeviation(double deviation, int& level, int& diagnosis) override;
  HRESULT GetApproximationOfMinMaxDeviation(double& deviation) override;
  HRESULT GetMaxDeviation(double& deviation, int* level) override;
  // Fills notches in the border of an offset surface. On by default.
  virtual void SetAddTrianglesOnBorders(unsigned char add);

  // Returns in `needed` whether the distance needs smaller voxels than usual.
  HRESULT IsExtraFineModeNeeded(unsigned char& needed);
};

ZEO_OPERATORS_API ZEOQDPolyRoughOffsetTopOper* ZEOCreatePolyRoughOffsetTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body);
