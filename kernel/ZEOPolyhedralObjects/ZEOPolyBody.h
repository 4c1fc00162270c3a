#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyLazy.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyArena.h"

class ZEOMathPoint;
class ZEOIPolyCurve;
class ZEOIPolyPoint;
class ZEOIPolySurface;
class ZEOIPolySurfaceVertexLine;
class ZEOPolyBody;
class ZEOPolyBodyAttributes;
class ZEOPolyCell;
class ZEOPolyEdge;
class ZEOPolyFace;
class ZEOPolySurfaceVertex;
class ZEOPolySurfaceVertexLine;
class ZEOPolyVertex;
class ZEOPolyVolume;

// A group of related elements of one cell: curves of an edge, edges of a face, or bounding cells of a volume.
class ZEO_KERNEL_API ZEOPolyCellOrbit {
 public:
  // Returns the cell to which the orbit belongs.
  ZEOPolyCell* GetCell() const { return _cell; }
  ZEOPolyCellOrbit* GetNextOrbit() const { return _next; }
  // 0: none, 1: outer, 2: inner, 3: both.
  int GetLocation() const { return _location; }

 private:
  friend class ZEOPolyBody;
  friend class ZEOPolyCell;
  friend class ZEOPolyEdgeOrbitCurveIterator;
  friend class ZEOPolyVolumeOrbitCellIterator;

  struct Curve {
    ZEORef<ZEOIPolyCurve> curve;
    ZEOPolyCellOrbit* faceOrbit;  // null for a polyline of the edge itself
  };
  struct Bound {
    ZEOPolyCell* cell;
    int orientation;
  };

  ZEOPolyCellOrbit(ZEOPolyCell* cell, int location);
  ~ZEOPolyCellOrbit();

  ZEOPolyCell* _cell;
  ZEOPolyCellOrbit* _next = nullptr;
  int _location;
  ZEOSmallVector<Curve, 2> _curves;  // of an edge
  std::vector<Bound> _bounds;        // of a volume: faces, then edges, then vertices
};

// A cell of a polyhedral body. It belongs to the body, exists as long as the body, and keeps its address and tag.
class ZEO_KERNEL_API ZEOPolyCell {
 public:
  int GetDimension() const { return _dimension; }
  // Counted from 1, unique in the body.
  int GetCellTag() const { return _tag; }
  // Returns null for cells without orbits, such as vertices.
  ZEOPolyCellOrbit* GetFirstOrbit() const { return _firstOrbit; }

  // Return the cell itself, or null if it is of another kind.
  ZEOPolyVertex* CastToVertex() const;
  ZEOPolyEdge* CastToEdge() const;
  ZEOPolyFace* CastToFace() const;
  ZEOPolyVolume* CastToVolume() const;

 protected:
  ZEOPolyCell(ZEOPolyBody* body, int dimension, int tag) : _body(body), _dimension(dimension), _tag(tag) {}
  virtual ~ZEOPolyCell();
  ZEOPolyCell(const ZEOPolyCell&) = delete;
  ZEOPolyCell& operator=(const ZEOPolyCell&) = delete;

 private:
  friend class ZEOPolyBody;

  ZEOPolyCellOrbit* AddOrbit(int location);
  // Returns the first orbit with this location, and creates it if necessary.
  ZEOPolyCellOrbit* GetOrbit(int location);

  ZEOPolyBody* _body;
  int _dimension;
  int _tag;
  // An edge begins with the orbit of its unpaired uses, a face with that of its border.
  ZEOPolyCellOrbit* _firstOrbit = nullptr;
};

class ZEO_KERNEL_API ZEOPolyVertex : public ZEOPolyCell {
 private:
  friend class ZEOPolyBody;
  friend class ZEOPolyVertexEdgeIterator;
  friend class ZEOPolyVertexFaceIterator;
  friend class ZEOPolyVertexPointIterator;

  struct FaceUse {
    ZEOPolyFace* face;
    ZEORef<ZEOPolySurfaceVertex> point;
  };

  ZEOPolyVertex(ZEOPolyBody* body, int tag);
  ~ZEOPolyVertex() override;

  // Its own point, followed by those from its edges and faces.
  ZEOSmallVector<ZEORef<ZEOIPolyPoint>, 4> _points;
  ZEOSmallVector<ZEOPolyEdge*, 4> _edges;  // a closed edge is listed once
  ZEOSmallVector<FaceUse, 4> _faces;       // each face once
};

class ZEO_KERNEL_API ZEOPolyEdge : public ZEOPolyCell {
 public:
  ZEOPolyVertex* GetStartVertex() const { return _start; }
  ZEOPolyVertex* GetEndVertex() const { return _end; }

 private:
  friend class ZEOPolyBody;

  ZEOPolyEdge(ZEOPolyBody* body, int tag, ZEOPolyVertex* start, ZEOPolyVertex* end)
      : ZEOPolyCell(body, 1, tag), _start(start), _end(end) {}

  ZEOPolyVertex* _start;
  ZEOPolyVertex* _end;
};

class ZEO_KERNEL_API ZEOPolyFace : public ZEOPolyCell {
 public:
  ZEOIPolySurface* GetSurface() const { return _surface.Get(); }

  // Orientation of the face in its shell: 1 (the default), -1 if it is reversed, 0 if it is two-sided, so that no side
  // is outside.
  void SetRelativeOrientation(short orientation) { _relativeOrientation = orientation; }
  short GetRelativeOrientation() const { return _relativeOrientation; }

  // Returns the cell of lowest dimension at a mesh vertex: a vertex, an edge or this face. Null if the mesh has no such
  // vertex.
  ZEOPolyCell* GetCellOfMeshVertex(int vertex) const;

 private:
  friend class ZEOPolyBody;
  friend class ZEOPolyFaceCellIterator;
  friend class ZEOPolyFaceVolumeIterator;

  // An edge and its line on the mesh, in the edge's direction.
  struct EdgeUse {
    ZEOPolyEdge* edge;
    ZEORef<ZEOPolySurfaceVertexLine> line;
  };
  struct IsolatedVertex {
    ZEOPolyVertex* vertex;
    ZEORef<ZEOPolySurfaceVertex> point;
  };

  ZEOPolyFace(ZEOPolyBody* body, int tag, ZEOIPolySurface* surface);
  ~ZEOPolyFace() override;

  ZEORef<ZEOIPolySurface> _surface;
  ZEOSmallVector<EdgeUse, 4> _edges;
  std::vector<IsolatedVertex> _vertices;
  ZEOSmallVector<ZEOPolyVolume*, 1> _volumes;  // each once
  ZEOPolyLazy<ZEOMapOfIntToPtr> _cellsOnMesh;  // from mesh vertex to vertex or edge
  short _relativeOrientation = 1;
};

class ZEO_KERNEL_API ZEOPolyVolume : public ZEOPolyCell {
 private:
  friend class ZEOPolyBody;

  ZEOPolyVolume(ZEOPolyBody* body, int tag) : ZEOPolyCell(body, 3, tag) {}
};

// A body whose faces are meshes and whose edges are polylines.
//
// Functions that build the body return null or E_FAIL for a missing cell, for a cell of another body, and for a curve
// with fewer than 2 vertices. They don't check geometry. They take their own references to points, curves and surfaces.
//
// All curves of an edge have the edge's direction, which is set by its first curve: a line in the opposite direction is
// replaced by a reversed copy. The vertices of the edge receive the end points of these curves.
class ZEO_KERNEL_API ZEOPolyBody : public ZEOPolyRefCounted {
 public:
  // The body can only have volumes in volume mode. Geometry factories only accept native bodies.
  static ZEOPolyBody* NewNative(unsigned char volumeMode);
  static ZEOPolyBody* New(unsigned char volumeMode);
  unsigned char IsNative() const { return _native; }
  unsigned char IsInVolumeMode() const { return _volumeMode; }

  // Cells are counted from 1 in the order of their creation; null if out of range.
  int GetNbVertices() const { return static_cast<int>(_vertices.size()); }
  int GetNbEdges() const { return static_cast<int>(_edges.size()); }
  int GetNbFaces() const { return static_cast<int>(_faces.size()); }
  int GetNbVolumes() const { return static_cast<int>(_volumes.size()); }
  ZEOPolyVertex* GetVertex(int i) const { return GetAt(_vertices, i); }
  ZEOPolyEdge* GetEdge(int i) const { return GetAt(_edges, i); }
  ZEOPolyFace* GetFace(int i) const { return GetAt(_faces, i); }
  ZEOPolyVolume* GetVolume(int i) const { return GetAt(_volumes, i); }

  ZEOPolyVertex* MakeVertex(ZEOIPolyPoint* point = nullptr);
  ZEOPolyEdge* MakeEdge(ZEOPolyVertex* start, ZEOPolyVertex* end);
  // The curve must run from `start` to `end`.
  ZEOPolyEdge* MakeEdge(ZEOIPolyCurve* curve, ZEOPolyVertex* start, ZEOPolyVertex* end);
  // The surface must have a mesh, which may have no triangles. A compact mesh is finalised.
  ZEOPolyFace* MakeFace(ZEOIPolySurface* surface);
  // Returns null without volume mode. Declares that the body has domains of dimension 3.
  ZEOPolyVolume* MakeVolume();

  // `qualifier` is 0 if the edge bounds the face, 3 if it lies inside. On a seam the edge is added twice, with two
  // lines.
  HRESULT FaceAddEdge(ZEOPolyFace* face, ZEOPolyEdge* edge, ZEOIPolySurfaceVertexLine* line, int qualifier);
  // For borders at a non-manifold edge: `partner` is the face with which this one is paired there, or null.
  HRESULT FaceAddEdge(ZEOPolyFace* face, ZEOPolyEdge* edge, ZEOIPolySurfaceVertexLine* line, ZEOPolyFace* partner);
  HRESULT FaceAddVertex(ZEOPolyFace* face, ZEOPolyVertex* vertex, ZEOPolySurfaceVertex* point);
  // Create a cell and add it to the face; the edge bounds the face.
  ZEOPolyEdge* MakeFaceEdge(ZEOPolyFace* face, ZEOIPolySurfaceVertexLine* line, ZEOPolyVertex* start,
                            ZEOPolyVertex* end);
  ZEOPolyVertex* MakeFaceVertex(ZEOPolyFace* face, ZEOPolySurfaceVertex* point);

  // `orientation` is 1 if the normals of the triangles point out of the volume's matter, -1 if they point into it.
  // `qualifier` is 1 for an outer boundary, 2 for an inner one (a cavity), and 3 if the volume is on both sides; then
  // the orientation is 0.
  HRESULT VolumeAddFace(ZEOPolyVolume* volume, ZEOPolyFace* face, int orientation, int qualifier);
  // Add cells inside the volume. `curve` and `point` become those of the cell; pass null if it has them already.
  HRESULT VolumeAddEdge(ZEOPolyVolume* volume, ZEOPolyEdge* edge, ZEOIPolyCurve* curve);
  HRESULT VolumeAddVertex(ZEOPolyVolume* volume, ZEOPolyVertex* vertex, ZEOIPolyPoint* point);

  // Marks the body as a part: it only contains those faces of a solid that are near other operands. Its volumes are
  // open where faces are missing. The missing faces don't meet any other operand, but may lie inside one. Results made
  // from parts are parts, too.
  void SetPart() { _isPart = 1; }
  unsigned char IsPart() const { return _isPart; }

  // Every body has attributes.
  HRESULT GetAttributes(ZEOPolyBodyAttributes*& attributes) const;

 private:
  friend class ZEOPolyCell;

  ZEOPolyBody(unsigned char native, unsigned char volumeMode);
  ~ZEOPolyBody() override;

  template <class T>
  static T* GetAt(const std::vector<T*>& cells, int i) {
    return i >= 1 && i <= static_cast<int>(cells.size()) ? cells[i - 1] : nullptr;
  }
  bool Owns(const ZEOPolyCell* cell) const { return cell && cell->_body == this; }
  template <class T, class... Arguments>
  T* MakeCell(std::vector<T*>& cells, Arguments... arguments);

  void FaceChanged(ZEOPolyFace* face);

  void AddOwnCurve(ZEOPolyEdge* edge, ZEOIPolyCurve* curve);
  HRESULT AddEdgeUse(ZEOPolyFace* face, ZEOPolyEdge* edge, ZEOIPolySurfaceVertexLine* line, int location,
                     ZEOPolyCellOrbit* edgeOrbit);
  void AddEdgeEnd(ZEOPolyFace* face, ZEOPolyVertex* vertex, ZEOPolySurfaceVertexLine* line, int rank);
  static ZEOPolyVertex::FaceUse* FindUse(ZEOPolyVertex* vertex, const ZEOPolyFace* face);
  void AddBound(ZEOPolyVolume* volume, ZEOPolyCell* cell, int orientation, int location);

  ZEOPolyArena _memory;  // of the cells and their orbits
  // In the order of creation, and thus of ascending tags.
  std::vector<ZEOPolyVertex*> _vertices;
  std::vector<ZEOPolyEdge*> _edges;
  std::vector<ZEOPolyFace*> _faces;
  std::vector<ZEOPolyVolume*> _volumes;
  int _lastTag = 0;
  ZEORef<ZEOPolyBodyAttributes> _attributes;
  unsigned char _native;
  unsigned char _volumeMode;
  unsigned char _isPart = 0;
};

inline ZEOPolyVertex* ZEOPolyCell::CastToVertex() const {
  return _dimension == 0 ? static_cast<ZEOPolyVertex*>(const_cast<ZEOPolyCell*>(this)) : nullptr;
}
inline ZEOPolyEdge* ZEOPolyCell::CastToEdge() const {
  return _dimension == 1 ? static_cast<ZEOPolyEdge*>(const_cast<ZEOPolyCell*>(this)) : nullptr;
}
inline ZEOPolyFace* ZEOPolyCell::CastToFace() const {
  return _dimension == 2 ? static_cast<ZEOPolyFace*>(const_cast<ZEOPolyCell*>(this)) : nullptr;
}
inline ZEOPolyVolume* ZEOPolyCell::CastToVolume() const {
  return _dimension == 3 ? static_cast<ZEOPolyVolume*>(const_cast<ZEOPolyCell*>(this)) : nullptr;
}

namespace Poly {

// Creates a vertex with a free point.
ZEO_KERNEL_API ZEOPolyVertex* MakeVertex(ZEOPolyBody* body, const ZEOMathPoint& position);

// Declare that the body only has domains of dimension 0, 1, 2 or 3. The last call counts.
ZEO_KERNEL_API HRESULT SetPointType(ZEOPolyBody* body);
ZEO_KERNEL_API HRESULT SetWireType(ZEOPolyBody* body);
ZEO_KERNEL_API HRESULT SetSkinType(ZEOPolyBody* body);
ZEO_KERNEL_API HRESULT SetSolidType(ZEOPolyBody* body);

}  // namespace Poly
