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

  // Cuts boxes that reach to the end of the model into 2 ^ depth pieces along the direction; a negative depth cuts all
  // boxes that have a direction. At most 10.
  void Set_ForceOBBdepth(int depth);

  // After a run with a direction: one box around everything, with the axes of the plane across the direction. It
  // belongs to the caller from then on.
  ZEOMathAdvancedBox* Get_OrientedBodyAdvancedBox();
  // The least and the greatest length of the boxes along the direction; infinite without one.
  void Get_Measure_OBB3Ds_Height_Along_Direction(double& least, double& greatest) const;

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

  // Those of ZEOQDPolyAdvancedBoxGeoOper.
  static HRESULT Compute_AdvancedBox_Volume(const ZEOMathAdvancedBox& box, ZEORawColldouble& volumes, double& total);
  static HRESULT CreateCuboidsFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                              const ZEOMathAdvancedBox& box, ZEOListPtrZEOBody& cuboids,
                                              double* volume);
  static ZEOBody* CreateCuboidsBodyFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                                   const ZEOMathAdvancedBox& box, double* volume);
};

ZEO_OPERATORS_API ZEOQDPolyAdvancedBoxWireGeoOper* ZEOCreatePolyAdvancedBoxWireGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOTopology* topology);
