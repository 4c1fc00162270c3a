#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "public/ZEOAdvancedBoundingBoxWireOper.h"

class ZEOQDPolyAdvancedBoxWireGeoExt;
class ZEOTopology;

class ZEO_OPERATORS_API ZEOQDPolyAdvancedBoxWireGeoOper : public ZEOAdvancedBoundingBoxWireOper {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyAdvancedBoxWireGeoOper, ZEOAdvancedBoundingBoxWireOper, ZEOQDPolyAdvancedBoxWireGeoExt)

  HRESULT SetFixedMaxDeviation(double deviation) override;
  HRESULT SetCanonicalDirection(const ZEOMathDirection& axis, unsigned char upToLowInfinite,
                                unsigned char upToHighInfinite) override;
  HRESULT SetDirectionWithLimits(const ZEOMathDirection& direction, const ZEOMathPoint& origin, double* bottom,
                                 double* top) override;
  HRESULT SetInflateValues(double value, double* bottom, double* top) override;
  ZEOMathAdvancedBox* GetResult() override;

  // How far from the middle of the wires "infinite" is, for a model in millimetres. At most the size of the model.
  void SetInfiniteValue(double value);
  // Off: along the direction, all boxes are as long as the wires together. On at first.
  void Set_ApplyEdgeMatching(int on);

  // After a run: one entry for each box. The tags are those of the wires and edges that were measured, which for exact
  // wires are tessellated ones; edges count from 1 over all wires.
  const ZEORawCollint& Get_ListTagWire() const;
  const ZEORawCollint& Get_ListTagEdge() const;
  const ZEORawCollint& Get_ListIdxEdge() const;
  void Get_NWire_NEdge_NBars(int& nbWires, int& nbEdges, int& nbBars) const;
  // The least deviation, and the one that is used.
  void Get_Min_Cur_Deviation(double& least, double& current) const;

  // A wire, or a body made of wires alone.
  static unsigned char IsWireTopology(const ZEOTopology* topology);
};

ZEO_OPERATORS_API ZEOQDPolyAdvancedBoxWireGeoOper* ZEOCreatePolyAdvancedBoxWireGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOTopology* topology);
