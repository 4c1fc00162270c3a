#pragma once

#include <unordered_map>
#include <utility>
#include <vector>

#include "ZEOQDPolyPlanarProjectLoopsEngine.h"

// The Boolean operations on planar faces. All bodies lie in the plane; their faces may look to either side.
class ZEOQDPolyPlanarProjectFacesEngine : public ZEOQDPolyPlanarProjectLoopsEngine {
 public:
  enum class Operation { Union, Removal, Intersection, Delta };

  // The removal takes all other bodies from the first one; the delta is what exactly one body covers. Simplified
  // results have no borders between what lies side by side.
  ZEOQDPolyPlanarProjectFacesEngine(ZEOGeoPolyFactory& factory, const ZEOListPtrZEOBody& bodies,
                                    ZEOSoftwareConfiguration* configuration, const ZEOMathPlane& plane,
                                    Operation operation, bool simplifies);

  // 1 when nothing is left.
  HRESULT Run() override;

 private:
  struct OperandFace {
    ZEOFace* face;
    ZEORawCollint bodies;
    bool isFar;  // Where it lies, nothing can be selected.
    bool isUsed = false;
  };
  struct OperandEdge {
    ZEOEdge* edge;
    ZEORawCollint left = {}, right = {};  // faces, seen from the tip of the plane's normal
    bool isUsed = false;
    bool isBorder = false;  // The bodies of the faces on both sides differ.
    bool isInside = false;  // A part of it lies between regions that are both selected.
  };

  // What lies there, in ascending order, each with how often. With inner edges these are numbers of faces, else of
  // bodies.
  using Cover = std::vector<std::pair<int, int>>;
  // A region that was selected while inner edges are kept. It is on one side of the bar, also when it has become
  // another face of the polygon.
  struct SelectedRegion {
    const ZEOPolyBar2D* bar;
    bool isOnLeft;
    ZEORawCollint faces;
  };
  // Chooses regions by the bodies that cover them, however often each of them does.
  struct Selection : ZEOPolyPolygonWNBuilder2D::WindingRule {
    explicit Selection(ZEOQDPolyPlanarProjectFacesEngine& engine) : engine(engine) {}
    unsigned char Keep(ZEOPolyFace2D* region, int) override { return engine.IsSelected(*region); }
    ZEOQDPolyPlanarProjectFacesEngine& engine;
  };

  ZEOMathBox FindPlaceOfResult() const;
  HRESULT AddFace(ZEOFace& face, int body, const ZEOMathBox& place);
  double GetArea(const ZEOFace& face) const;
  OperandEdge& GetOperandEdge(ZEOEdge& edge);
  void FindBorders();
  bool IsBorder(int edge) const override;
  void AddBorder(const OperandEdge& edge, int nbTimes, Cover& cover) const;

  bool IsSelected(const ZEOPolyFace2D& region);
  bool IsSelected(const Cover& cover) const;
  void FindCovers();

  void SetAttributes() const;
  std::vector<const ResultEdge*> FindFreeEdges() const;
  HRESULT BuildFaces();
  bool LooksDown(const ZEOBody& body) const;

  void FillJournal(const std::vector<const ResultEdge*>& freeEdges);
  void ReportEdge(const ResultEdge& edge);
  void ReportFace(ZEOFace& face, const ZEORawCollint& numbers);
  ZEORawCollint GetFacesBeside(const OperandEdge& edge) const;
  bool IsInnerEdge(const OperandEdge& edge) const;
  ZEORawCollint GetKnownSources() const;
  std::vector<ZEORawCollint> FindSources() const;

  const ZEOListPtrZEOBody _Bodies;
  const Operation _Operation;
  std::vector<OperandFace> _OperandFaces;  // numbers count from 1
  ZEOMapOfPtrToInt _NumberOfFace;
  std::vector<OperandEdge> _OperandEdges;
  ZEOMapOfPtrToInt _NumberOfEdge;
  Selection _BySelection{*this};
  std::vector<SelectedRegion> _SelectedRegions;
  ZEOMapOfPtrToPtr _FaceOf;                                  // of the result, by what it was in the polygon
  std::unordered_map<const ZEOPolyFace2D*, Cover> _CoverOf;  // regions, before any is merged or removed
};
