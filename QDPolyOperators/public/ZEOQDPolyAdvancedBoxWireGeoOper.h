#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "public/ZEOAdvancedBoundingBoxWireOper.h"

class ZEOQDPolyAdvancedBoxWireGeoExt;
class ZEOTopology;

// The operator behind ZEOAdvancedBoundingBoxWireOper.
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
  // Off: nothing is cut. On at first.
  void Set_ComputeRecursive(int on);
  // 2, as at first: "infinite" may lie behind the end of the model. 1 and 0: boxes end there. Runs fail with others.
  void Set_Level_correction_KWE(int level);
  // The box around everything gets this many resolutions on all sides when it is flat. 1000 at first; without a
  // positive factor, runs fail for wires in a plane.
  void Set_FlatBoxFactor(double factor);
  // By how many resolutions boxes are larger while they are made. It shows in the trace alone.
  void Set_OBB2DFactor(double factor);

  // For developers. The volumes of all boxes are computed, or the run fails.
  void Set_ComputeVolumeTotal(int on);
  // The trace tells how many corners lie outside the model.
  void Set_Check_OBB3D_Out_Points_KWE(int on);
  // The boxes become bodies, which stay.
  void Set_ShowBox(int on);
  // A run tests how known edges are cut and makes no box.
  void Set_test_ReadImage_MakeCouplesFromImage(int on);

  // After a run with a direction: one box around everything, with the axes of the plane across the direction. It
  // belongs to the caller from then on.
  ZEOMathAdvancedBox* Get_OrientedBodyAdvancedBox();
  // The wires on the plane across the direction, as they are and with few points, maybe the same body; null without a
  // direction. Once one of them was asked for, both belong to the caller.
  ZEOBody* GetProjBodyInit();
  ZEOBody* GetProjBodyOpti();
  // The least and the greatest length of the boxes of one stretch along the direction; infinite unless they were to be
  // measured.
  void Set_Measure_OBB3Ds_Height_Along_Direction(int on);
  void Get_Measure_OBB3Ds_Height_Along_Direction(double& least, double& greatest) const;

  // After a run: one entry for each box. The tags are those of the wires and edges that were measured, which for exact
  // wires are tessellated ones; edges count from 1 over all wires.
  const ZEORawCollint& Get_ListTagWire() const;
  const ZEORawCollint& Get_ListTagEdge() const;
  const ZEORawCollint& Get_ListIdxEdge() const;
  // With a direction and edge matching: the same on the plane, where edges along the direction don't count and give 0.
  void Get_OBB3DEdgeProjAncestor(ZEORawCollint& edgeRanks) const;
  void Get_NWire_NEdge_NBars(int& nbWires, int& nbEdges, int& nbBars) const;
  // The least deviation, and the one that is used.
  void Get_Min_Cur_Deviation(double& least, double& current) const;

  // From what the boxes with a direction were made, when it is kept, which any rank but a negative one asks for: eight
  // corners of each box before it was inflated, its middle, and 0 for each box that stands upright. For one stretch, or
  // for all when the rank is 0; without such a stretch the list stays as it is.
  void Set_OBBDefXXX(int rank);
  void Get_OBBDefP3D(int rank, ZEOListValZEOMathPoint& corners) const;
  void Get_OBBDefBAR(int rank, ZEOListValZEOMathPoint& middles) const;
  void Get_OBBDefPOS(int rank, ZEORawCollint& states) const;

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
