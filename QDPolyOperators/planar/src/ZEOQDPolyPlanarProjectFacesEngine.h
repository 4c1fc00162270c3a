#pragma once

#include <array>

#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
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
    bool isUsed = false;
  };
  struct OperandEdge {
    ZEOEdge* edge;
    ZEORawCollint left = {}, right = {};  // faces, seen from the tip of the plane's normal
    bool isUsed = false;
  };

  HRESULT AddFace(ZEOFace& face, int body);
  int GetSense(const ZEOFace& face) const;
  OperandEdge& GetOperandEdge(ZEOEdge& edge);

  void SetAttributes() const;
  std::vector<const ResultEdge*> FindFreeEdges() const;
  HRESULT BuildFaces();

  void FillJournal(const std::vector<const ResultEdge*>& freeEdges);
  void ReportEdge(const ResultEdge& edge);
  void ReportFace(ZEOFace& face, const ZEORawCollint& numbers);
  ZEORawCollint GetFacesBeside(const OperandEdge& edge) const;
  bool IsInnerEdge(const OperandEdge& edge) const;
  ZEORawCollint GetKnownSources() const;
  ZEORawCollint GetSources(const ZEOFace& face);
  ZEORawCollint GetFacesAt(const ZEOMathPoint& point);

  const ZEOListPtrZEOBody _Bodies;
  const Operation _Operation;
  std::vector<OperandFace> _OperandFaces;  // numbers count from 1
  ZEOMapOfPtrToInt _NumberOfFace;
  std::vector<OperandEdge> _OperandEdges;
  struct Triangle {
    int face;
    std::array<ZEOMathPoint, 3> corners;
  };
  std::vector<Triangle> _Triangles;  // of the operand faces, once somebody asks what lies at a point
  ZEOBoxTree _Tree;                  // over them, in their order
  ZEOMapOfPtrToInt _NumberOfEdge;
};
