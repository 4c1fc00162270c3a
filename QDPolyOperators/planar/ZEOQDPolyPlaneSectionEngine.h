#pragma once

#include <memory>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "planar/ZEOQDPolyPlanarBasicEngine.h"

class ZEOEdge;
class ZEOQDPolyBarChain2D;
class ZEOQDPolyBodyPart;
class ZEOVertex;

// Cuts the shells or solids of a polyhedral body with a plane. Where vertices of the body lie in the plane, the edges
// of the wires end. Edges of the body that lie in the plane belong to the section, too, as copies; where shells touch
// each other there, each line is included once.
class ZEO_OPERATORS_API ZEOQDPolyPlaneSectionEngine : public ZEOQDPolyPlanarBasicEngine {
 public:
  // With orientation 1, the wires run in the direction of the cross product of the plane's normal and the oriented
  // normal of the faces, with -1 in the opposite one.
  ZEOQDPolyPlaneSectionEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                              const ZEOMathPlane& plane, short orientation);

  // Used by several sections of the same body in turn, so that the boxes of its faces are only computed once.
  void SetPart(std::shared_ptr<ZEOQDPolyBodyPart> part) { _Part = std::move(part); }
  // Treats shells as solids where they have faces in the plane, or touch it in points.
  void RequireLinesAlone() { _HasLinesAlone = true; }
  // Returns 0, without a result, if the plane misses the body. Returns 1 if only the general arrangement can find the
  // section: a solid has faces in the plane, touches it in points, or has cells inside its matter.
  HRESULT Run() override;

 private:
  HRESULT CutFaces();
  void FindEdgesInPlane();
  void BuildWires();
  short GetSense(const ZEOQDPolyBarChain2D& chain) const;
  void BuildEdge(const std::vector<ZEOPolyBar2D*>& bars, const std::vector<ZEOPolyVertex2D*>& vertices, short sense);
  ZEOVertex& GetVertex(const ZEOPolyVertex2D* place);
  void CopyEdgesInPlane();
  short OrientEdgeInPlane(const ZEOEdge& edge, const ZEOListPtrZEOCell& faces) const;
  ZEOListPtrZEOCell GetFacesAt(const ZEOCell& cell) const;
  static ZEOListPtrZEOGeometry ChooseSources(ZEOCell& cell, const ZEOListPtrZEOCell& facesAt);
  void Report(ZEOListPtrZEOGeometry sources, ZEOGeometry& created) const;
  void ReportFreeEnds() const;
  template <class Element>
  ZEOCell* GetSource(const Element* element) const;

  const short _Orientation;
  const bool _IsSolid;
  bool _HasLinesAlone;
  std::shared_ptr<ZEOQDPolyBodyPart> _Part;
  ZEOMapOfPtrToPtr _SourceOf;   // by cell of the polyhedral body: cell of the input
  ZEOSetOfPtr _MeetingCells;    // cells of the input in the plane on which others lie or end
  ZEOSetOfPtr _EdgesInPlane;    // to be copied, in the order of the body
  ZEOMapOfPtrToPtr _VertexAt;   // by vertex of the polygon
  ZEOMapOfPtrToPtr _CutCellOf;  // by vertex of the section: lowest cell of the input there

  ZEOQDPolyOrientedCells _Edges;  // of the section
};
