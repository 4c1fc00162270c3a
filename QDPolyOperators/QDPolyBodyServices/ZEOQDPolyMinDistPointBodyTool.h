#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOIPQDDistancePointBody;
class ZEOMathPoint;
class ZEOPoint;
class ZEOSurParam;

// Finds the nearest cell of a body for any number of points. The body must not change meanwhile.
class ZEO_OPERATORS_API ZEOQDPolyMinDistPointBodyTool {
 public:
  ZEOQDPolyMinDistPointBodyTool(ZEOBody& body, ZEOSoftwareConfiguration& configuration);
  ZEOQDPolyMinDistPointBodyTool(const ZEOQDPolyMinDistPointBodyTool&) = delete;
  ZEOQDPolyMinDistPointBodyTool& operator=(const ZEOQDPolyMinDistPointBodyTool&) = delete;
  virtual ~ZEOQDPolyMinDistPointBodyTool();

  // Cells farther away are ignored. Call this before the first projection.
  void SetMaxDistance(double distance);

  // Returns E_FAIL if there is no cell.
  HRESULT RunProjection(const ZEOMathPoint& point, ZEOCell*& cell, double* distance = nullptr);

  // Get the nearest point of the last projection. Return E_FAIL if it is on another cell, or on another kind of
  // geometry.
  HRESULT GetParamOnEdge(const ZEOEdge& edge, ZEOCrvParam& param);
  HRESULT GetSurParamOnFace(const ZEOFace& face, ZEOSurParam& param);
  HRESULT GetPolySurfParamOnFace(const ZEOFace& face, ZEOPolySurfParam& param);

 private:
  void UpdatePrivateDistanceTopOper(const ZEOMathPoint& point);
  // Creates the point in the factory of the body; the caller removes it. Returns null if there was no projection.
  ZEOPoint* CreatePointOnTargetCell();

  ZEOBody& _Body;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
  bool _HasMaxDistance = false;
  double _MaxDistance = 0;
  ZEORef<ZEOIPQDDistancePointBody> _DistanceOper;
};
