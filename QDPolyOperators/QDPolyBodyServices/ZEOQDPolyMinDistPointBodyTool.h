#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOIPQDDistancePointBody;
class ZEOMathPoint;
class ZEOPoint;
class ZEOSurParam;

// Finds the nearest cell of a body for one point after the other. The body must not change meanwhile.
class ZEO_OPERATORS_API ZEOQDPolyMinDistPointBodyTool {
 public:
  ZEOQDPolyMinDistPointBodyTool(ZEOBody& body, ZEOSoftwareConfiguration& configuration);
  ZEOQDPolyMinDistPointBodyTool(const ZEOQDPolyMinDistPointBodyTool&) = delete;
  ZEOQDPolyMinDistPointBodyTool& operator=(const ZEOQDPolyMinDistPointBodyTool&) = delete;
  virtual ~ZEOQDPolyMinDistPointBodyTool();

  // Nothing farther away counts. To be set before the first projection.
  void SetMaxDistance(double distance);

  // E_FAIL when there is no cell.
  HRESULT RunProjection(const ZEOMathPoint& point, ZEOCell*& cell, double* distance = nullptr);

  // The nearest place of the last projection. E_FAIL when it is on another cell, or on another kind of geometry.
  HRESULT GetParamOnEdge(const ZEOEdge& edge, ZEOCrvParam& param);
  HRESULT GetSurParamOnFace(const ZEOFace& face, ZEOSurParam& param);
  HRESULT GetPolySurfParamOnFace(const ZEOFace& face, ZEOPolySurfParam& param);

 private:
  void UpdatePrivateDistanceTopOper(const ZEOMathPoint& point);
  // In the factory of the body, for the caller to remove; null without a projection.
  ZEOPoint* CreatePointOnTargetCell();

  ZEOBody& _Body;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
  bool _HasMaxDistance = false;
  double _MaxDistance = 0;
  ZEORef<ZEOIPQDDistancePointBody> _DistanceOper;
};
