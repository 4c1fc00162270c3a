#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOCloneManager;

// Makes two moved copies of the body. Joins them by an edge at each vertex, and by a face at each edge of the wires, or
// of the free border of shells.
//
// Copy 0 lies at the first offset, copy 1 at the second one. An extrusion up to other bodies chooses the offsets
// itself, and cuts the result of ExtrudeBody. The lists of infos show which cells lie on which side.
class ZEOQDPolyLinearExtrusionTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyLinearExtrusionTopExt, "PolyLinearExtrusion")

  ZEOQDPolyLinearExtrusionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                 const ZEOMathDirection& direction, const double offsets[2]);
  ZEOQDPolyLinearExtrusionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                 const ZEOMathPlane& plane, const double offsets[2]);

  int RunOperator() override;
  void Clear() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 2; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

  // Returns the bodies that limit the extrusion on the side of each copy, or null.
  virtual std::array<ZEOBody*, 2> GetTargetBodies() const { return {}; }
  // Sets on which sides a record has such bodies. Returns false if the bodies don't match.
  virtual bool SetTargetSides(const std::array<bool, 2>& hasTarget) { return !hasTarget[0] && !hasTarget[1]; }

 protected:
  ~ZEOQDPolyLinearExtrusionTopExt() override;

  // A face beside a vertex, and the direction in which the extruded edge leaves the vertex.
  struct Side {
    ZEOFace* face;
    ZEOMathDirection leaving;
  };
  struct VtxInfo {
    ZEOVertex* vertex;
    std::array<ZEOVertex*, 2> images;
    ZEOEdge* connectingEdge;  // from image 0 to image 1
    int nbEdges = 0;          // number of extruded edges that end here
    std::vector<Side> sides = {};
  };
  struct EdgeInfo {
    bool isBorder;  // whether it is a border edge of a shell; otherwise it belongs to a wire
    ZEOEdge* edge;
    std::array<ZEOEdge*, 2> images;
    ZEOFace* face;
  };
  struct FaceInfo {
    ZEOFace* face;
    std::array<ZEOFace*, 2> images;
  };
  struct InnerInfo {
    ZEOCell* cell;  // a vertex or an edge inside a face
    std::array<ZEOCell*, 2> images;
  };

  const ZEOMathDirection& GetDirection() const { return _Options.direction; }
  // Extrudes from `_WorkingOffsets[0]` to `_WorkingOffsets[1]`. The result belongs to the caller. On failure, returns
  // null and sets a pending error.
  ZEOBody* ExtrudeBody(ZEOBody& body);
  virtual bool IsResultSelfIntersecting(ZEOBody& body, ZEOBody& result);

  ZEOBody& _InputBody;
  std::array<double, 2> _WorkingOffsets;
  std::vector<VtxInfo> _VtxInfos;
  std::vector<EdgeInfo> _EdgeInfos;
  std::vector<FaceInfo> _FaceInfos;
  std::vector<InnerInfo> _InnerInfos;

 private:
  struct Options {
    std::optional<ZEOMathPlane> plane;  // in which the body lies; its normal is then the direction
    ZEOMathDirection direction;
    std::array<double, 2> offsets;
  };

  bool CheckBody(ZEOBody& body);
  HRESULT CheckOffsetValues();
  void KeepOnly(ZEOBody* result);
  void AddAnomaly(int description, ZEOTopology* offender);
  void ReportJournal();

  // The steps of the construction. They continue after failures, so that all anomalies are found.
  ZEOBody* ComputeExtrusion(ZEOBody& body);
  HRESULT BuildTranslatedCopies(ZEOBody& body);
  HRESULT ExtrudeVertexDomain(const ZEODomain& domain, ZEOBody& result);
  HRESULT ExtrudeWire(ZEOWire& wire, ZEOBody& result);
  HRESULT ExtrudeShell(ZEOShell& shell, ZEOBody& result);
  HRESULT AddTranslatedFacesInVolumicShell(const ZEOShell& shell, ZEOShell& volumicShell, short& orientation);

  // Returns the position in `_VtxInfos`, or -1 if the vertex has no images.
  int GetVtxInfo(ZEOVertex* vertex);
  ZEOEdge* BuildConnectingEdge(const std::array<ZEOVertex*, 2>& images);
  // Makes a face from the edge, starting at the vertex that comes first in the domain. Returns null on failure.
  ZEOFace* ExtrudeOrientedEdge(ZEOEdge& edge, short orientation, bool isBorder);
  struct SideMesh;
  ZEOMathVector GetWayAcross(const ZEOListValZEOMathPoint& points, int bar, const SideMesh& side) const;
  HRESULT CheckBars(ZEOEdge& edge, const ZEOListValZEOMathPoint& points, const SideMesh& side);
  HRESULT FillSideMesh(ZEOEdge& edge, const ZEOGeoPolyCurve& curve, SideMesh& side);
  ZEOSurface* GetPlaneOfSide(const SideMesh& side);
  ZEOSurface* CreateCylinderOfSide(ZEOEdge& edge, const SideMesh& side, short& orientation);

  // Returns whether the topology and the direction lie in one plane, or the body lies on a line.
  bool CheckCoplanarDirAndTopo(const ZEOTopology& topology);
  bool HasOverlappingSides(const VtxInfo& info);
  // Returns whether volumes overlap without crossing, as their sides coincide.
  bool HasOverlappingVolumes(ZEOBody& result) const;

  template <class T>
  std::array<T*, 2> GetImages(const T& cell) const;

  Options _Options;
  ZEOListPtrZEOQDPolyAnomaly _Anomalies;

  // The state of the run.
  std::array<ZEOMathVector, 2> _TranslationVectors;
  ZEOMathVector _BottomToTopVector;  // the direction, from copy 0 to copy 1
  short _OffsetOrientation = 0;      // 1 along the extrusion direction, otherwise -1
  std::array<std::unique_ptr<ZEOCloneManager>, 2> _CopyOperators;
  ZEOMapOfPtrToInt _VtxInfoOf;  // from 1
  bool _IsCoplanarBody = false;
  bool _IsCoplanarDomain = false;
  ZEOPlane* _ZEOPlaneDirAndTopo = nullptr;  // shared by the side faces of a wire in one plane with the direction
  ZEOQDPolyWorkingObjects _Made;            // deletes what isn't in the result at the end of the run
};
