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

// Makes two moved copies of the body, and joins them by an edge at each vertex and a face at each edge: of the wires,
// or of the free border of shells.
//
// Copy 0 lies at the first offset, copy 1 at the second one. An extrusion up to other bodies chooses the offsets itself
// and cuts what ExtrudeBody made; the records tell which cells lie on which side.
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

  // The bodies that limit the extrusion on the side of each copy, or null.
  virtual std::array<ZEOBody*, 2> GetTargetBodies() const { return {}; }
  // From a record: which of them there are. No when there are others.
  virtual bool SetTargetSides(const std::array<bool, 2>& hasTarget) { return !hasTarget[0] && !hasTarget[1]; }

 protected:
  ~ZEOQDPolyLinearExtrusionTopExt() override;

  // A face beside a vertex, and the direction in which the edge under it leaves the vertex.
  struct Side {
    ZEOFace* face;
    ZEOMathDirection leaving;
  };
  struct VtxInfo {
    ZEOVertex* vertex;
    std::array<ZEOVertex*, 2> images;
    ZEOEdge* connectingEdge;  // from image 0 to image 1
    int nbEdges = 0;          // that end here, of those that were extruded
    std::vector<Side> sides = {};
  };
  struct EdgeInfo {
    bool isBorder;  // of a shell; else it is the edge of a wire
    ZEOEdge* edge;
    std::array<ZEOEdge*, 2> images;
    ZEOFace* face;
  };
  struct FaceInfo {
    ZEOFace* face;
    std::array<ZEOFace*, 2> images;
  };
  struct InnerInfo {
    ZEOCell* cell;  // A vertex or an edge inside a face.
    std::array<ZEOCell*, 2> images;
  };

  const ZEOMathDirection& GetDirection() const { return _Options.direction; }
  // From _WorkingOffsets[0] to _WorkingOffsets[1]. The result belongs to the caller; null and a pending error without.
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
    std::optional<ZEOMathPlane> plane;  // in which the body lies; the direction is its normal then
    ZEOMathDirection direction;
    std::array<double, 2> offsets;
  };

  bool CheckBody(ZEOBody& body);
  HRESULT CheckOffsetValues();
  void KeepOnly(ZEOBody* result);
  void AddAnomaly(int description, ZEOTopology* offender);
  void ReportJournal();

  // The steps of the construction. Each goes on after a failure, so that all anomalies are found.
  ZEOBody* ComputeExtrusion(ZEOBody& body);
  HRESULT BuildTranslatedCopies(ZEOBody& body);
  HRESULT ExtrudeVertexDomain(const ZEODomain& domain, ZEOBody& result);
  HRESULT ExtrudeWire(ZEOWire& wire, ZEOBody& result);
  HRESULT ExtrudeShell(ZEOShell& shell, ZEOBody& result);
  HRESULT AddTranslatedFacesInVolumicShell(const ZEOShell& shell, ZEOShell& volumicShell, short& orientation);

  // Its position in _VtxInfos; -1 when the vertex has no images.
  int GetVtxInfo(ZEOVertex* vertex);
  ZEOEdge* BuildConnectingEdge(const std::array<ZEOVertex*, 2>& images);
  // A face over the edge, from the vertex that comes first in the domain to the other one. Null on failure.
  ZEOFace* ExtrudeOrientedEdge(ZEOEdge& edge, short orientation, bool isBorder);
  struct SideMesh;
  ZEOMathVector GetWayAcross(const ZEOListValZEOMathPoint& points, int bar, const SideMesh& side) const;
  HRESULT CheckBars(ZEOEdge& edge, const ZEOListValZEOMathPoint& points, const SideMesh& side);
  HRESULT FillSideMesh(ZEOEdge& edge, const ZEOGeoPolyCurve& curve, SideMesh& side);
  ZEOSurface* GetPlaneOfSide(const SideMesh& side);
  ZEOSurface* CreateCylinderOfSide(ZEOEdge& edge, const SideMesh& side, short& orientation);

  // Do the topology and the direction lie in one plane? Or is it a body on a line?
  bool CheckCoplanarDirAndTopo(const ZEOTopology& topology);
  bool HasOverlappingSides(const VtxInfo& info);
  // Of shells whose sides lie on each other, so that nothing crosses.
  bool HasOverlappingVolumes(ZEOBody& result) const;

  template <class T>
  std::array<T*, 2> GetImages(const T& cell) const;

  Options _Options;
  ZEOListPtrZEOQDPolyAnomaly _Anomalies;

  // Of the run.
  std::array<ZEOMathVector, 2> _TranslationVectors;
  ZEOMathVector _BottomToTopVector;  // the direction, from copy 0 to copy 1
  short _OffsetOrientation = 0;      // the sign of that
  std::array<std::unique_ptr<ZEOCloneManager>, 2> _CopyOperators;
  ZEOMapOfPtrToInt _VtxInfoOf;  // from 1
  bool _IsCoplanarBody = false;
  bool _IsCoplanarDomain = false;
  ZEOPlane* _ZEOPlaneDirAndTopo = nullptr;  // shared by the side faces of a wire in one plane with the direction
  ZEOQDPolyWorkingObjects _Made;            // What is not in the result goes at the end of the run.
};
