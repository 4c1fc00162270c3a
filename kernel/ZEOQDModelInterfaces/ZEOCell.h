#pragma once

#include <memory>
#include <vector>

#include "ZEOQDModelInterfaces/ZEOTopObject.h"

class ZEOCrvParam;
class ZEOGeoPolyCurve;
class ZEOGeoPolySurface;
class ZEOLoop;
class ZEOMathVector;
class ZEOVertexInFace;
struct ZEOSurLimits;

// Vertex, edge, face or volume.
class ZEO_KERNEL_API ZEOCell : public ZEOTopObject {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Cell);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Cell, ZEOKVXKind::Volume};

  short GetDimension() const final {
    return static_cast<short>(static_cast<int>(GetKind()) - static_cast<int>(ZEOKVXKind::Vertex));
  }

  // Point, curve or surface, with the cell's orientation on it.
  ZEOGeometry* GetGeometry(short* orientation = nullptr) const;
  // The former geometry stays in the factory.
  HRESULT SetGeometry(ZEOGeometry* geometry, short orientation = 1);

  // The cells of the body that this one bounds, one entry a use. Writes at most `room` entries and answers the true
  // number. Every array may be null.
  // Of a vertex: edges (side 1 start, -1 end), then faces and volumes in which it lies isolated (side 2).
  // Of an edge: faces (side = orientation in the loop), then volumes with a wire through it; a seam comes twice, an
  // edge inside the face once with side 2. Of a face: volumes (side = orientation in the shell; 2 inside the matter).
  int GetBoundedTopObjects(const ZEOBody* body, ZEOTopObject** objects, short* sides, int room,
                           ZEODomain** domains = nullptr, ZEOGeometry** geometries = nullptr) const;
  // The same for one dimension; more than one dimension up, each cell once. Answers their number.
  int GetBoundedCells(const ZEOBody& body, ZEOListPtrZEOCell& cells, int dimension) const;

  // Answers how many cells of the body it bounds. With 0 writes its orientation in the single domain that holds it,
  // with 1 its side on that cell, with more nothing.
  int GetOrientationInBody(const ZEOBody& body, short& orientation) const;
  // Vertex on edge, edge in face, isolated vertex in face (side 2), face in volume.
  unsigned char IsBounding(const ZEOTopObject& upper, short& side) const;
  // May stand alone in a journal: an edge with at most one face; a vertex that is isolated or ends one wire or lies
  // alone in one face; faces and volumes.
  unsigned char IsOnBorder(const ZEOBody& body) const;

  // Marks the cell for the next duplication of that body.
  void Touch(const ZEOBody& body);

  // Cells of other bodies on which a vertex or edge lies. Only links that were set are answered.
  // Lists run parallel, in the order of setting; a geometry may be null.
  unsigned char IsLyingOn(const ZEOBody& support, ZEOListPtrZEOCell* cells = nullptr,
                          ZEOListPtrZEOGeometry* geometries = nullptr) const;
  unsigned char IsLyingOn(const ZEOCell& support, ZEOGeometry** geometry = nullptr) const;
  void GetSupports(ZEOListPtrZEOCell& cells, ZEOListPtrZEOGeometry& geometries) const;
  // Replaces an existing link to the same cell. An edge's curve on its support runs like the edge's own curve.
  HRESULT SetLyingOn(ZEOCell& support, ZEOGeometry* geometry);
  HRESULT RemoveLyingOn(const ZEOCell& support);

  // The domains that hold the cell, in whatever body.
  const ZEOUseList<ZEOCellUse>& GetUses() const { return _uses; }

 protected:
  using ZEOTopObject::ZEOTopObject;
  ~ZEOCell() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;
  void ChangeHolders(bool structure) override;

 private:
  friend class ZEODomain;
  struct Links {
    std::vector<std::unique_ptr<ZEOLyingLink>> supports;  // On which the cell lies.
    ZEOUseList<ZEOLyingLink> lying;                       // Of the cells that lie on this one.
  };
  Links& RequireLinks();
  ZEOLyingLink* FindLink(const ZEOCell& support) const;
  void RemoveLink(std::size_t position);

  short _orientation = 1;
  ZEOUseList<ZEOCellUse> _uses;
  ZEOKVXUse<ZEOGeometry> _geometry;
  std::unique_ptr<Links> _links;
};

// How two edges go on into each other at a vertex.
inline constexpr int ZEOSharp = 1;
inline constexpr int ZEOSmooth = 2;

class ZEO_KERNEL_API ZEOVertex : public ZEOCell {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Vertex, ZEOKVXKind::Vertex};

  HRESULT GetPoint(ZEOMathPoint& point) const;
  // The point with which it lies isolated in that face.
  ZEOGeometry* GetPointOnFace(const ZEOFace& face) const;
  HRESULT SetPointOnFace(const ZEOFace& face, ZEOGeometry& point);

  // The direction that arrives through the one edge against the direction that leaves through the other, whatever their
  // own senses. Sharp when one of them does not end here.
  int GetContinuity(const ZEOEdge& before, const ZEOEdge& after, double angularTolerance) const;

  // The edges that end here, in whatever body; a closed edge stands there twice.
  const ZEOUseList<ZEOVertexUse>& GetEdgeUses() const { return _edges; }

 private:
  friend class ZEOGeoFactory;
  friend class ZEOEdge;
  explicit ZEOVertex(ZEOGeoFactory& factory) : ZEOCell(factory, ZEOKVXKind::Vertex) {}
  void ChangeHolders(bool structure) override;

  ZEOUseList<ZEOVertexUse> _edges;
};

class ZEO_KERNEL_API ZEOEdge : public ZEOCell {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Edge);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Edge, ZEOKVXKind::Edge};

  ZEOVertex* GetStartVertex() const { return _ends[0].vertex.Get(); }
  ZEOVertex* GetEndVertex() const { return _ends[1].vertex.Get(); }
  // Side 1 the start, -1 the end.
  HRESULT SetVertex(ZEOVertex& vertex, short side);

  // Its geometry when polyhedral, else null.
  ZEOGeoPolyCurve* GetPolyCurve(short* orientation = nullptr) const;
  // The points of that curve in the direction of the edge, or against it; none without.
  ZEOListValZEOMathPoint GetPolyPoints(short orientation = 1) const;
  // On its curve, at its start and at its end vertex: falling when the edge runs against the curve.
  HRESULT GetParams(ZEOCrvParam& start, ZEOCrvParam& end) const;
  double GetLength() const;
  // Along the edge; no when there is none.
  unsigned char EvalTangent(const ZEOCrvParam& param, ZEOMathVector& tangent) const;

  // The edge's curve on the face where its orientation in the loop is `side`; 2 takes any.
  // The orientation is that of the curve against the edge, found from the positions when the curve is given.
  ZEOGeometry* GetCurveOnFace(const ZEOFace& face, short side, short* orientation = nullptr) const;
  // The curve has as many points as the edge's own, at the same places; this is not tested.
  HRESULT SetCurveOnFace(const ZEOFace& face, short side, ZEOGeometry& curve);

 private:
  friend class ZEOGeoFactory;
  explicit ZEOEdge(ZEOGeoFactory& factory);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;
  ZEOCellUse* FindUseInFace(const ZEOFace& face, short side) const;

  ZEOVertexUse _ends[2];
};

class ZEO_KERNEL_API ZEOFace : public ZEOCell {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Face, ZEOKVXKind::Face};

  // Its geometry when polyhedral, else null.
  ZEOGeoPolySurface* GetPolySurface(short* orientation = nullptr) const;

  // A loop keeps the face on its left, seen from the tip of the face's normal. The loop may enter the face before or
  // after.
  HRESULT AddEdge(ZEOEdge& edge, short orientation, ZEOLoop& loop, ZEOGeometry* curveOnFace);
  HRESULT AddVertex(ZEOVertex& vertex, ZEOVertexInFace& domain, ZEOGeometry* pointOnFace);

  // The loop with the edge.
  ZEOLoop* GetLoop(const ZEOEdge& edge, short* orientation = nullptr) const;
  // The rectangle of an exact face on its surface.
  HRESULT GetLimits(ZEOSurLimits& limits) const;

 private:
  friend class ZEOGeoFactory;
  explicit ZEOFace(ZEOGeoFactory& factory) : ZEOCell(factory, ZEOKVXKind::Face) {}
  HRESULT AddBoundingCell(ZEOCell& cell, short orientation, ZEODomain& domain, ZEOGeometry* geometryOnFace);
};

// Holds shells, in the order of addition: the outer one need not be the first.
class ZEO_KERNEL_API ZEOVolume : public ZEOCell {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Volume, ZEOKVXKind::Volume};

 private:
  friend class ZEOGeoFactory;
  explicit ZEOVolume(ZEOGeoFactory& factory) : ZEOCell(factory, ZEOKVXKind::Volume) {}
};
