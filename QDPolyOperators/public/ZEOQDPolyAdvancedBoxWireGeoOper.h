#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "public/ZEOAdvancedBoundingBoxWireOper.h"

class ZEOQDPolyAdvancedBoxWireGeoExt;
class ZEOTopology;

// Implements ZEOAdvancedBoundingBoxWireOper.
class ZEO_OPERATORS_API ZEOQDPolyAdvancedBoxWireGeoOper : public ZEOAdvancedBoundingBoxWireOper {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyAdvancedBoxWireGeoOper, ZEOAdvancedBoundingBoxWireOper, ZEOQDPolyAdvancedBoxWireGeoExt)

  HRESULT SetFixedMaxDeviation(double deviation) override;
  HRESULT SetCanonicalDirection(const ZEOMathDirection& axis, unsigned char upToLowInfinite,
                                unsigned char upToHighInfinite) override;
  HRESULT SetDirectionWithLimits(const ZEOMathDirection& direction, const ZEOMathPoint& origin, double* bottom,
                                 double* top) override;
  HRESULT SetInflateValues(double value, double* bottom, double* top) override;
  ZEOMathAdvancedBox* GetResult() override;

  // Sets how far from the middle of the wires "infinite" is, for a model in millimetres. It is limited to the size of
  // the model.
  void SetInfiniteValue(double value);
  // Makes each box as long as its own stretch, measured along the direction. On by default. Otherwise all boxes are as
  // long as the wires together.
  void Set_ApplyEdgeMatching(int on);

  // Cuts boxes that reach to the end of the model into 2 ^ depth pieces along the direction. A negative depth does so
  // with all boxes that have a direction. The depth is at most 10.
  void Set_ForceOBBdepth(int depth);
  // Allows cutting boxes into pieces. On by default.
  void Set_ComputeRecursive(int on);
  // Sets whether boxes end at the end of the model (levels 0 and 1), or may reach beyond it where a side is "infinite"
  // (2, the default). Runs fail for other levels.
  void Set_Level_correction_KWE(int level);
  // Sets the margin of the box around all wires when it is flat, in resolutions; 1000 by default. If the factor isn't
  // positive, runs fail for wires in a plane.
  void Set_FlatBoxFactor(double factor);
  // Sets by how many resolutions boxes are enlarged while they are made. Only the trace shows it.
  void Set_OBB2DFactor(double factor);

  // For developers. The run computes the volumes of all boxes, and fails if it can't.
  void Set_ComputeVolumeTotal(int on);
  // Writes to the trace how many corners lie outside the model.
  void Set_Check_OBB3D_Out_Points_KWE(int on);
  // Makes bodies of the boxes, which remain in the factory.
  void Set_ShowBox(int on);
  // The run tests how known edges are cut, and makes no box.
  void Set_test_ReadImage_MakeCouplesFromImage(int on);

  // After a run with a direction, returns one box around all wires, with the axes of the plane perpendicular to the
  // direction. It then belongs to the caller.
  ZEOMathAdvancedBox* Get_OrientedBodyAdvancedBox();
  // These return the wires as projected onto the plane perpendicular to the direction, with all points and with few.
  // Both may be the same body, and both are null without a direction. Once one of them was requested, both belong to
  // the caller.
  ZEOBody* GetProjBodyInit();
  ZEOBody* GetProjBodyOpti();
  // Measures the smallest and the largest length of the boxes of one stretch along the direction. Both are infinite
  // unless this was switched on.
  void Set_Measure_OBB3Ds_Height_Along_Direction(int on);
  void Get_Measure_OBB3Ds_Height_Along_Direction(double& least, double& greatest) const;

  // After a run, these return one entry for each box: the tags of its wire and of its edge, and the number of the edge,
  // counted from 1 over all wires. Tags of exact wires are those of their tessellation.
  const ZEORawCollint& Get_ListTagWire() const;
  const ZEORawCollint& Get_ListTagEdge() const;
  const ZEORawCollint& Get_ListIdxEdge() const;
  // With a direction and edge matching, returns the numbers of the edges in the plane. Edges along the direction are
  // points there: they aren't counted and give 0.
  void Get_OBB3DEdgeProjAncestor(ZEORawCollint& edgeRanks) const;
  void Get_NWire_NEdge_NBars(int& nbWires, int& nbEdges, int& nbBars) const;
  // Returns the smallest possible deviation, and the one that is used.
  void Get_Min_Cur_Deviation(double& least, double& current) const;

  // The data from which the boxes with a direction were made: eight corners of each box before it was inflated, its
  // middle, and 0 for each box that stands upright. They are only kept if `Set_OBBDefXXX` was called with a rank of 0
  // or more. The functions return the data of one stretch, or of all for rank 0, and leave the list as it is if there
  // is no such stretch.
  void Set_OBBDefXXX(int rank);
  void Get_OBBDefP3D(int rank, ZEOListValZEOMathPoint& corners) const;
  void Get_OBBDefBAR(int rank, ZEOListValZEOMathPoint& middles) const;
  void Get_OBBDefPOS(int rank, ZEORawCollint& states) const;

  // Returns whether the topology is a wire, or a body made of wires alone.
  static unsigned char IsWireTopology(const ZEOTopology* topology);

  // These functions are described in ZEOQDPolyAdvancedBoxGeoOper.
  static HRESULT Compute_AdvancedBox_Volume(const ZEOMathAdvancedBox& box, ZEORawColldouble& volumes, double& total);
  static HRESULT CreateCuboidsFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                              const ZEOMathAdvancedBox& box, ZEOListPtrZEOBody& cuboids,
                                              double* volume);
  static ZEOBody* CreateCuboidsBodyFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                                   const ZEOMathAdvancedBox& box, double* volume);
};

ZEO_OPERATORS_API ZEOQDPolyAdvancedBoxWireGeoOper* ZEOCreatePolyAdvancedBoxWireGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOTopology* topology);
