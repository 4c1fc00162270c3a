#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOIPolyCurve;
class ZEOIPolySurface;
class ZEOPolyPoint;
class ZEOPolySurfaceVertex;
class ZEOPolySurfaceVertexLine;
class ZEOSoftwareConfiguration;

// How closely a tessellation follows the exact cells.
class ZEOKVXTessellateParam {
 public:
  // The largest distance between a chord and its arc.
  explicit ZEOKVXTessellateParam(double sag) : _Sag(sag) {}
  double GetSag() const { return _Sag; }
  ZEOKVXTessellateParam WithSag(double sag) const {
    ZEOKVXTessellateParam other = *this;
    other._Sag = sag;
    return other;
  }

  // The longest chord of an edge or bar of a curved face. Planar faces have no inner points. This limit and the next
  // count when they are positive.
  void SetStep(double step) { _Step = step; }
  double GetStep() const { return _Step; }
  // The largest turn from one chord to the next, in radians.
  void SetAngle(double angle) { _Angle = angle; }
  double GetAngle() const { return _Angle; }

  void EnableVertexNormals(unsigned char on) { _VertexNormals = on; }
  unsigned char HasVertexNormals() const { return _VertexNormals; }
  void EnableVertexTangents(unsigned char on) { _VertexTangents = on; }
  unsigned char HasVertexTangents() const { return _VertexTangents; }

 private:
  double _Sag;
  double _Step = 1e12;
  double _Angle = ZEOPI / 4;
  unsigned char _VertexNormals = 1;
  unsigned char _VertexTangents = 0;
};

// The mesh vertices along an edge, in the direction of the edge's polyline.
class ZEOMapOfEdgeToPolySurfaceVertexLine : public ZEOMapOfPtrToPtr {
 public:
  ZEOPolySurfaceVertexLine* Get(const ZEOEdge* edge) const {
    return static_cast<ZEOPolySurfaceVertexLine*>(ZEOMapOfPtrToPtr::Get(edge));
  }
};

class ZEOMapOfVertexToPolySurfaceVertex : public ZEOMapOfPtrToPtr {
 public:
  ZEOPolySurfaceVertex* Get(const ZEOVertex* vertex) const {
    return static_cast<ZEOPolySurfaceVertex*>(ZEOMapOfPtrToPtr::Get(vertex));
  }
};

// What the tessellation is for: 0 measures, 1 conversion, 2 geometric polyhedral bodies. The meshes are the same.
using QDTessContext = int;

// Meshes, polylines and points for the cells of a body. Polyhedral cells give their own.
//
// Exact edges run on lines and circles. Exact faces are planar with any loops, or rectangles in the (u, v) of a
// cylinder, cone or sphere, where a side may shrink to a pole. E_FAIL and null for any other cell, and for infinite
// ones.
//
// The points of an edge depend on the edge, its faces in whatever body, and the parameters alone. They stand bit for
// bit in the meshes of all these faces.
class ZEO_KERNEL_API ZEOKVXTessBody : public ZEOKVXUnknown {
 public:
  // Points, curves and surfaces come with a reference for the caller.
  HRESULT GetPolyPoint(ZEOVertex& vertex, ZEOPolyPoint*& point);
  // The orientation is that of the curve on the edge: 1 for an exact edge.
  HRESULT GetPolyCurve(ZEOEdge& edge, ZEOIPolyCurve*& curve, short& orientation);
  // The triangles of an exact face are wound with the surface's normal; the orientation is the surface's on the face.
  // The maps are filled anew with the edges and vertices of all loops. What they name lives as long as the
  // tessellation.
  HRESULT GetPolySurface(ZEOFace& face, ZEOIPolySurface*& surface, short& orientation,
                         ZEOMapOfEdgeToPolySurfaceVertexLine& lines, ZEOMapOfVertexToPolySurfaceVertex& vertices);

  // Meshing again. These faces get values of their own; these pairs of faces have meshes that cross.
  HRESULT AddFaceGroup(const std::vector<ZEOFace*>& faces, double sag, double angle, double step);
  HRESULT SetPairsToSeparate(const std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs);
  // Puts both into force and lists the cells whose points changed. 1 when there are none.
  HRESULT Update(std::vector<ZEOCell*>& cellsToEdit);
  // One status a pair: 0 apart, 1 still crossing.
  HRESULT GetPairStatuses(std::vector<int>& statuses) const;

  // Forgets all meshes; the next query makes them again.
  void EmptyBodyCache();

  // The cells of the body, or those given at creation with all cells that bound them; each once, vertices first.
  void GetCells(ZEOListPtrZEOCell& cells) const;

 protected:
  ~ZEOKVXTessBody() override;

 private:
  friend ZEO_KERNEL_API ZEOKVXTessBody* ZEOKVXCreateTessBody(ZEOBody* body, ZEOSoftwareConfiguration* configuration,
                                                             const ZEOKVXTessellateParam& parameters,
                                                             unsigned char geoPoly, int mode, QDTessContext context);
  friend ZEO_KERNEL_API ZEOKVXTessBody* ZEOKVXCreateTessBody(const ZEOListPtrZEOCell& cells,
                                                             const ZEOKVXTessellateParam& parameters);
  ZEOKVXTessBody(const ZEOBody* body, const ZEOListPtrZEOCell& cells, const ZEOKVXTessellateParam& parameters);

  class Cache;

  bool Separate(ZEOFace& first, ZEOFace& second);

  const ZEOBody* _Body;  // Null for loose cells.
  const ZEOListPtrZEOCell _LooseCells;
  std::unique_ptr<Cache> _Cache;
  std::vector<std::pair<ZEOFace*, ZEOFace*>> _PairsToSeparate;
  std::vector<int> _PairStatuses;
};

// Null without a body. A body without domains gives an empty tessellation.
ZEO_KERNEL_API ZEOKVXTessBody* ZEOKVXCreateTessBody(ZEOBody* body, ZEOSoftwareConfiguration* configuration,
                                                    const ZEOKVXTessellateParam& parameters, unsigned char geoPoly = 0,
                                                    int mode = 1, QDTessContext context = 0);
// The same for cells of any bodies; null for an empty list.
ZEO_KERNEL_API ZEOKVXTessBody* ZEOKVXCreateTessBody(const ZEOListPtrZEOCell& cells,
                                                    const ZEOKVXTessellateParam& parameters);
