#pragma once

#include <unordered_map>
#include <utility>
#include <vector>

#include "ZEOQDPolyPlanarProjectLoopsEngine.h"

// Computes Boolean operations on planar faces. All bodies lie in the plane; their faces may have either orientation.
class ZEOQDPolyPlanarProjectFacesEngine : public ZEOQDPolyPlanarProjectLoopsEngine {
 public:
  enum class Operation { Union, Removal, Intersection, Delta };

  // The removal subtracts all other bodies from the first one; the delta is what exactly one body covers. With
  // `simplifies`, adjacent faces of the result are merged.
  ZEOQDPolyPlanarProjectFacesEngine(ZEOGeoPolyFactory& factory, const ZEOListPtrZEOBody& bodies,
                                    ZEOSoftwareConfiguration* configuration, const ZEOMathPlane& plane,
                                    Operation operation, bool simplifies);

  // Returns 1 if nothing is left.
  HRESULT Run() override;

 private:
  struct OperandFace {
    ZEOFace* face;
    ZEORawCollint bodies;
    bool isFar;  // whether it lies where nothing can be selected
    bool isUsed = false;
  };
  struct OperandEdge {
    ZEOEdge* edge;
    ZEORawCollint left = {}, right = {};  // faces, seen from the tip of the plane's normal
    bool isUsed = false;
    bool isBorder = false;  // whether the faces on both sides belong to different bodies
    bool isInside = false;  // whether a part of it lies between two selected regions
  };

  // What covers a region, in ascending order, each number with its count. These are numbers of faces if inner edges are
  // kept, and otherwise of bodies.
  using Cover = std::vector<std::pair<int, int>>;
  // A region that was selected while inner edges are kept. It is identified by a bar and a side, because it may become
  // another face of the polygon.
  struct SelectedRegion {
    const ZEOPolyBar2D* bar;
    bool isOnLeft;
    ZEORawCollint faces;
  };
  // Selects regions by the bodies that cover them, no matter how many times.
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
  bool IsOrientedAgainstPlane(const ZEOBody& body) const;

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
  ZEOMapOfPtrToPtr _FaceOf;                                  // by face of the polygon: face of the result
  std::unordered_map<const ZEOPolyFace2D*, Cover> _CoverOf;  // by region, before any is merged or removed
};
