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

// A group of what belongs to one cell: curves of an edge, edges of a face, bounding cells of a volume.
class ZEO_KERNEL_API ZEOPolyCellOrbit {
 public:
  // The cell whose orbit it is.
  ZEOPolyCell* GetCell() const { return _cell; }
  ZEOPolyCellOrbit* GetNextOrbit() const { return _next; }
  // 0 none, 1 outer, 2 inner, 3 both.
  int GetLocation() const { return _location; }

 private:
  friend class ZEOPolyBody;
  friend class ZEOPolyCell;
  friend class ZEOPolyEdgeOrbitCurveIterator;
  friend class ZEOPolyVolumeOrbitCellIterator;

  struct Curve {
    ZEORef<ZEOIPolyCurve> curve;
    ZEOPolyCellOrbit* faceOrbit;  // Null for a polyline of the edge itself.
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
  ZEOSmallVector<Curve, 2> _curves;  // Of an edge.
  std::vector<Bound> _bounds;        // Of a volume: faces, then edges, then vertices.
};

// A cell of a polyhedral body. It belongs to the body, lives as long as it, and keeps its address and tag.
class ZEO_KERNEL_API ZEOPolyCell {
 public:
  int GetDimension() const { return _dimension; }
  // From 1, unique in the body.
  int GetCellTag() const { return _tag; }
  // Null for cells without any, as vertices are.
  ZEOPolyCellOrbit* GetFirstOrbit() const { return _firstOrbit; }

  // Itself or null.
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
  // The first orbit with this location, which is made when there is none.
  ZEOPolyCellOrbit* GetOrbit(int location);

  ZEOPolyBody* _body;
  int _dimension;
  int _tag;
  // An edge begins with the orbit of its plain uses, a face with that of its border.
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

  ZEOSmallVector<ZEORef<ZEOIPolyPoint>, 4> _points;  // Its own, then those that its edges and faces gave it.
  ZEOSmallVector<ZEOPolyEdge*, 4> _edges;            // A closed edge once.
  ZEOSmallVector<FaceUse, 4> _faces;                 // Each face once.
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

  // 1 at first; -1 the face counts turned round in its shell; 0 two-sided: no side is outside.
  void SetRelativeOrientation(short orientation) { _relativeOrientation = orientation; }
  short GetRelativeOrientation() const { return _relativeOrientation; }

  // The lowest cell at a mesh vertex: a vertex, an edge or this face. Null for a number that is not in the mesh.
  ZEOPolyCell* GetCellOfMeshVertex(int vertex) const;

 private:
  friend class ZEOPolyBody;
  friend class ZEOPolyFaceCellIterator;
  friend class ZEOPolyFaceVolumeIterator;

  // An edge with the line along which it runs on the mesh, in the edge's direction.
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
  ZEOSmallVector<ZEOPolyVolume*, 1> _volumes;  // Each once.
  ZEOPolyLazy<ZEOMapOfIntToPtr> _cellsOnMesh;  // Mesh vertex → vertex or edge.
  short _relativeOrientation = 1;
};

class ZEO_KERNEL_API ZEOPolyVolume : public ZEOPolyCell {
 private:
  friend class ZEOPolyBody;

  ZEOPolyVolume(ZEOPolyBody* body, int tag) : ZEOPolyCell(body, 3, tag) {}
};

// A body whose faces are meshes and whose edges are polylines.
//
// The building calls answer null or E_FAIL for a missing cell, a cell of another body and a curve of fewer than 2
// vertices. They don't test geometry. They take references of their own on points, curves and surfaces.
//
// Every curve of an edge is handed out in the edge's own direction, which its first curve sets: a line that runs
// against it is replaced by a reversed copy. End vertices receive the end points of these curves.
class ZEO_KERNEL_API ZEOPolyBody : public ZEOPolyRefCounted {
 public:
  // Only in volume mode can the body have volumes. Native bodies are the ones that a geometry factory takes.
  static ZEOPolyBody* NewNative(unsigned char volumeMode);
  static ZEOPolyBody* New(unsigned char volumeMode);
  unsigned char IsNative() const { return _native; }
  unsigned char IsInVolumeMode() const { return _volumeMode; }

  // Cells count from 1 in the order of their creation; null outside.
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
  // The curve runs from start to end.
  ZEOPolyEdge* MakeEdge(ZEOIPolyCurve* curve, ZEOPolyVertex* start, ZEOPolyVertex* end);
  // The surface must have a mesh, which may be without triangles. A compact mesh is finalised.
  ZEOPolyFace* MakeFace(ZEOIPolySurface* surface);
  // Null without volume mode. Declares that domains of dimension 3 are expected.
  ZEOPolyVolume* MakeVolume();

  // Qualifier 0 = the edge borders the face, 3 = it lies inside. On a seam the same edge comes twice, with two lines.
  HRESULT FaceAddEdge(ZEOPolyFace* face, ZEOPolyEdge* edge, ZEOIPolySurfaceVertexLine* line, int qualifier);
  // Border at a non-manifold edge: the partner is the face with which this one is paired there, or null.
  HRESULT FaceAddEdge(ZEOPolyFace* face, ZEOPolyEdge* edge, ZEOIPolySurfaceVertexLine* line, ZEOPolyFace* partner);
  HRESULT FaceAddVertex(ZEOPolyFace* face, ZEOPolyVertex* vertex, ZEOPolySurfaceVertex* point);
  // Make the cell and add it; the edge borders the face.
  ZEOPolyEdge* MakeFaceEdge(ZEOPolyFace* face, ZEOIPolySurfaceVertexLine* line, ZEOPolyVertex* start,
                            ZEOPolyVertex* end);
  ZEOPolyVertex* MakeFaceVertex(ZEOPolyFace* face, ZEOPolySurfaceVertex* point);

  // Orientation 1 when the triangles' normals leave the volume's matter, -1 when they enter it.
  // Qualifier 1 outer, 2 inner (a cavity), 3 the volume is on both sides; then the orientation is 0.
  HRESULT VolumeAddFace(ZEOPolyVolume* volume, ZEOPolyFace* face, int orientation, int qualifier);
  // Cells inside the volume. Curve and point become the cell's own; null when it has them already.
  HRESULT VolumeAddEdge(ZEOPolyVolume* volume, ZEOPolyEdge* edge, ZEOIPolyCurve* curve);
  HRESULT VolumeAddVertex(ZEOPolyVolume* volume, ZEOPolyVertex* vertex, ZEOIPolyPoint* point);

  // A part holds the faces that a solid has near other operands. Its volumes are open where the others are missing,
  // which meet nothing there, but may lie inside. What an algorithm makes of parts is one, too.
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

  ZEOPolyArena _memory;  // Of the cells and their orbits.
  // In order of creation, so by increasing tag.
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

// A vertex with a free point.
ZEO_KERNEL_API ZEOPolyVertex* MakeVertex(ZEOPolyBody* body, const ZEOMathPoint& position);

// Declare what the body holds: domains of dimension 0, 1, 2 or 3 alone. The last call wins.
ZEO_KERNEL_API HRESULT SetPointType(ZEOPolyBody* body);
ZEO_KERNEL_API HRESULT SetWireType(ZEOPolyBody* body);
ZEO_KERNEL_API HRESULT SetSkinType(ZEOPolyBody* body);
ZEO_KERNEL_API HRESULT SetSolidType(ZEOPolyBody* body);

}  // namespace Poly
