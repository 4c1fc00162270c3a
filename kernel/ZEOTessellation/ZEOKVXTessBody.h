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
  // `sag` is the largest distance between a chord and its arc.
  explicit ZEOKVXTessellateParam(double sag) : _Sag(sag) {}
  double GetSag() const { return _Sag; }
  ZEOKVXTessellateParam WithSag(double sag) const {
    ZEOKVXTessellateParam other = *this;
    other._Sag = sag;
    return other;
  }

  // The longest chord of edges, and the longest bar of curved faces. Planar faces have no inner points. This limit and
  // the angle only apply if they are positive.
  void SetStep(double step) { _Step = step; }
  double GetStep() const { return _Step; }
  // The largest angle between consecutive chords, in radians.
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

// From edge to the mesh vertices along it, in the direction of the edge's polyline.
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

// Purpose of the tessellation: 0 for measures, 1 for conversion, 2 for geometric polyhedral bodies. The meshes are the
// same.
using QDTessContext = int;

// Creates meshes, polylines and points for the cells of a body. Polyhedral cells return their own.
//
// Exact edges must be on lines and circles. Exact faces must either be planar, with any loops, or rectangles in the (u,
// v) of a cylinder, cone or sphere; a side of these may shrink to a pole. For any other cell, and for infinite ones,
// the functions return E_FAIL and null.
//
// The points of an edge only depend on the edge, its faces in all bodies, and the parameters. The meshes of all these
// faces contain exactly these points.
class ZEO_KERNEL_API ZEOKVXTessBody : public ZEOKVXUnknown {
 public:
  // Points, curves and surfaces are returned with a reference for the caller.
  HRESULT GetPolyPoint(ZEOVertex& vertex, ZEOPolyPoint*& point);
  // `orientation` is that of the curve relative to the edge: 1 for an exact edge.
  HRESULT GetPolyCurve(ZEOEdge& edge, ZEOIPolyCurve*& curve, short& orientation);
  // The triangles of an exact face have the orientation of the surface's normal; `orientation` is that of the surface
  // relative to the face. The maps are refilled with the edges and vertices of all loops. Their values are valid as
  // long as the tessellation.
  HRESULT GetPolySurface(ZEOFace& face, ZEOIPolySurface*& surface, short& orientation,
                         ZEOMapOfEdgeToPolySurfaceVertexLine& lines, ZEOMapOfVertexToPolySurfaceVertex& vertices);

  // Refine the meshes: `AddFaceGroup` sets separate parameters for these faces, `SetPairsToSeparate` names pairs of
  // faces whose meshes intersect.
  HRESULT AddFaceGroup(const std::vector<ZEOFace*>& faces, double sag, double angle, double step);
  HRESULT SetPairsToSeparate(const std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs);
  // Applies both settings and lists the cells whose points changed. Returns 1 if there are none.
  HRESULT Update(std::vector<ZEOCell*>& cellsToEdit);
  // Returns one status per pair: 0 if they are separated, 1 if they still intersect.
  HRESULT GetPairStatuses(std::vector<int>& statuses) const;

  // Deletes all meshes; the next query creates them again.
  void EmptyBodyCache();

  // Returns the cells of the body, or those given at creation with all cells that bound them; each once, vertices
  // first.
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

  const ZEOBody* _Body;  // null for loose cells
  const ZEOListPtrZEOCell _LooseCells;
  std::unique_ptr<Cache> _Cache;
  std::vector<std::pair<ZEOFace*, ZEOFace*>> _PairsToSeparate;
  std::vector<int> _PairStatuses;
};

// Returns null without a body. A body without domains gives an empty tessellation.
ZEO_KERNEL_API ZEOKVXTessBody* ZEOKVXCreateTessBody(ZEOBody* body, ZEOSoftwareConfiguration* configuration,
                                                    const ZEOKVXTessellateParam& parameters, unsigned char geoPoly = 0,
                                                    int mode = 1, QDTessContext context = 0);
// Creates the tessellation of cells of any bodies; returns null for an empty list.
ZEO_KERNEL_API ZEOKVXTessBody* ZEOKVXCreateTessBody(const ZEOListPtrZEOCell& cells,
                                                    const ZEOKVXTessellateParam& parameters);
