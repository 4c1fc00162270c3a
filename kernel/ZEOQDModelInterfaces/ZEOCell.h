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

// A vertex, edge, face or volume.
class ZEO_KERNEL_API ZEOCell : public ZEOTopObject {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Cell);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Cell, ZEOKVXKind::Volume};

  short GetDimension() const final {
    return static_cast<short>(static_cast<int>(GetKind()) - static_cast<int>(ZEOKVXKind::Vertex));
  }

  // Returns the point, curve or surface; `orientation` receives the cell's orientation on it.
  ZEOGeometry* GetGeometry(short* orientation = nullptr) const;
  // The former geometry stays in the factory.
  HRESULT SetGeometry(ZEOGeometry* geometry, short orientation = 1);

  // Finds the cells of the body that this one bounds, with one entry per use. Writes at most `room` entries and returns
  // the total number. Any array may be null.
  // - A vertex bounds edges (side 1: their start, -1: their end), then the faces and volumes in which it lies isolated
  // (side 2).
  // - An edge bounds faces (side: its orientation in the loop), then volumes that contain it in a wire. A seam has two
  // entries; an edge inside the face has one, with side 2.
  // - A face bounds volumes (side: its orientation in the shell, or 2 inside the matter).
  int GetBoundedTopObjects(const ZEOBody* body, ZEOTopObject** objects, short* sides, int room,
                           ZEODomain** domains = nullptr, ZEOGeometry** geometries = nullptr) const;
  // Finds the cells of the body with this dimension that this cell bounds, and returns their number. Cells one
  // dimension higher come once per use, all others once.
  int GetBoundedCells(const ZEOBody& body, ZEOListPtrZEOCell& cells, int dimension) const;

  // Returns how many uses `GetBoundedTopObjects` finds in the body. If there is one, `orientation` receives the side on
  // that cell. If there is none, it receives the orientation in the single domain that holds the cell. Otherwise it
  // isn't changed.
  int GetOrientationInBody(const ZEOBody& body, short& orientation) const;
  // Returns whether the cell bounds `upper`: a vertex an edge, an edge or isolated vertex a face (side 2 for the
  // vertex), or a face a volume.
  unsigned char IsBounding(const ZEOTopObject& upper, short& side) const;
  // Returns whether the cell may have an entry of its own in a journal. Faces and volumes always may. An edge may if it
  // has at most one face, and a vertex if it is isolated, ends a single wire, or lies isolated in a single face.
  unsigned char IsOnBorder(const ZEOBody& body) const;

  // Marks the cell for the next duplication of that body.
  void Touch(const ZEOBody& body);

  // Finds the cells of `support` on which this vertex or edge lies. Only links made by `SetLyingOn` count. Both lists
  // are parallel, in the order of these calls; a geometry may be null.
  unsigned char IsLyingOn(const ZEOBody& support, ZEOListPtrZEOCell* cells = nullptr,
                          ZEOListPtrZEOGeometry* geometries = nullptr) const;
  unsigned char IsLyingOn(const ZEOCell& support, ZEOGeometry** geometry = nullptr) const;
  void GetSupports(ZEOListPtrZEOCell& cells, ZEOListPtrZEOGeometry& geometries) const;
  // Replaces an existing link to the same cell. An edge's curve on its support has the direction of the edge's own
  // curve.
  HRESULT SetLyingOn(ZEOCell& support, ZEOGeometry* geometry);
  HRESULT RemoveLyingOn(const ZEOCell& support);

  // All uses of the cell by domains, in any body.
  const ZEOUseList<ZEOCellUse>& GetUses() const { return _uses; }

 protected:
  using ZEOTopObject::ZEOTopObject;
  ~ZEOCell() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;
  void ChangeHolders(bool structure) override;

 private:
  friend class ZEODomain;
  struct Links {
    std::vector<std::unique_ptr<ZEOLyingLink>> supports;  // cells on which this one lies
    ZEOUseList<ZEOLyingLink> lying;                       // links of the cells that lie on this one
  };
  Links& RequireLinks();
  ZEOLyingLink* FindLink(const ZEOCell& support) const;
  void RemoveLink(std::size_t position);

  short _orientation = 1;
  ZEOUseList<ZEOCellUse> _uses;
  ZEOKVXUse<ZEOGeometry> _geometry;
  std::unique_ptr<Links> _links;
};

// How two edges continue each other at a vertex.
inline constexpr int ZEOSharp = 1;
inline constexpr int ZEOSmooth = 2;

class ZEO_KERNEL_API ZEOVertex : public ZEOCell {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Vertex, ZEOKVXKind::Vertex};

  HRESULT GetPoint(ZEOMathPoint& point) const;
  // Returns the point at which the vertex lies isolated in the face.
  ZEOGeometry* GetPointOnFace(const ZEOFace& face) const;
  HRESULT SetPointOnFace(const ZEOFace& face, ZEOGeometry& point);

  // Compares the direction of arrival along `before` with the direction of departure along `after`, whatever the
  // orientation of these edges. Returns `ZEOSharp` also if one of them doesn't end here.
  int GetContinuity(const ZEOEdge& before, const ZEOEdge& after, double angularTolerance) const;

  // The edge ends at this vertex, in any body; a closed edge has two.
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
  // Sets the start (side 1) or the end (side -1).
  HRESULT SetVertex(ZEOVertex& vertex, short side);

  // Returns the edge's geometry if it is polyhedral, otherwise null.
  ZEOGeoPolyCurve* GetPolyCurve(short* orientation = nullptr) const;
  // Returns the points of the polyhedral curve along the edge, or against it for orientation -1. Empty if there is no
  // such curve.
  ZEOListValZEOMathPoint GetPolyPoints(short orientation = 1) const;
  // Returns the parameters of start and end vertex on the curve. They decrease if the edge runs against the curve.
  HRESULT GetParams(ZEOCrvParam& start, ZEOCrvParam& end) const;
  double GetLength() const;
  // Computes the tangent in the direction of the edge. Returns false if there is none.
  unsigned char EvalTangent(const ZEOCrvParam& param, ZEOMathVector& tangent) const;

  // Returns the edge's curve on the face, for the use with this orientation in the loop (2: any use), or null.
  // `orientation` receives 1 if that curve runs along the edge and -1 if against it, which is found by comparing
  // positions.
  ZEOGeometry* GetCurveOnFace(const ZEOFace& face, short side, short* orientation = nullptr) const;
  // `curve` must have as many points as the edge's own curve, at the same positions; this isn't checked.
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

  // Returns the face's geometry if it is polyhedral, otherwise null.
  ZEOGeoPolySurface* GetPolySurface(short* orientation = nullptr) const;

  // The loop must keep the face on its left, seen from the tip of the face's normal. It may be added to the face before
  // or after this call.
  HRESULT AddEdge(ZEOEdge& edge, short orientation, ZEOLoop& loop, ZEOGeometry* curveOnFace);
  HRESULT AddVertex(ZEOVertex& vertex, ZEOVertexInFace& domain, ZEOGeometry* pointOnFace);

  // Returns the loop that contains the edge.
  ZEOLoop* GetLoop(const ZEOEdge& edge, short* orientation = nullptr) const;
  // Returns the parameter rectangle of an exact face on its surface.
  HRESULT GetLimits(ZEOSurLimits& limits) const;

 private:
  friend class ZEOGeoFactory;
  explicit ZEOFace(ZEOGeoFactory& factory) : ZEOCell(factory, ZEOKVXKind::Face) {}
  HRESULT AddBoundingCell(ZEOCell& cell, short orientation, ZEODomain& domain, ZEOGeometry* geometryOnFace);
};

// Holds shells in the order in which they were added: the outer one isn't always the first.
class ZEO_KERNEL_API ZEOVolume : public ZEOCell {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Volume, ZEOKVXKind::Volume};

 private:
  friend class ZEOGeoFactory;
  explicit ZEOVolume(ZEOGeoFactory& factory) : ZEOCell(factory, ZEOKVXKind::Volume) {}
};
