#pragma once

#include <cstddef>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

// Iterates over one of the lists of a cell or orbit, in the order in which it was filled. An iterator starts at the
// first element, and is at its end if the owner is null:
//   for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it) …
// Nothing may be added to the owner or removed from it meanwhile.
template <class Owner, auto LIST>
class ZEOPolyListIterator {
 public:
  explicit ZEOPolyListIterator(Owner* owner) : _owner(owner) {}
  void Begin() { _position = 0; }
  void Begin(Owner* owner) { *this = ZEOPolyListIterator(owner); }
  unsigned char End() const { return !_owner || _position >= (_owner->*LIST).size(); }
  ZEOPolyListIterator& operator++() {
    ++_position;
    return *this;
  }

 protected:
  const auto& Current() const { return (_owner->*LIST)[_position]; }

  Owner* _owner;
  std::size_t _position = 0;
};

// Iterates over the edges of a face, then over its isolated vertices, at which none of its edges ends.
class ZEOPolyFaceCellIterator : public ZEOPolyListIterator<const ZEOPolyFace, &ZEOPolyFace::_edges> {
 public:
  using ZEOPolyListIterator::ZEOPolyListIterator;
  unsigned char End() const { return IsBehindEdges() && (!_owner || GetVertexPosition() >= _owner->_vertices.size()); }

  // Return null for vertices. The line has the edge's direction.
  ZEOPolyEdge* GetEdge() const { return IsBehindEdges() ? nullptr : Current().edge; }
  ZEOPolySurfaceVertexLine* GetSurfaceVertexLine() const { return IsBehindEdges() ? nullptr : Current().line.Get(); }
  // Return null for edges.
  ZEOPolyVertex* GetVertex() const { return IsBehindEdges() ? GetIsolated().vertex : nullptr; }
  ZEOPolySurfaceVertex* GetSurfaceVertex() const { return IsBehindEdges() ? GetIsolated().point.Get() : nullptr; }

 private:
  bool IsBehindEdges() const { return ZEOPolyListIterator::End(); }
  std::size_t GetVertexPosition() const { return _position - _owner->_edges.size(); }
  const ZEOPolyFace::IsolatedVertex& GetIsolated() const { return _owner->_vertices[GetVertexPosition()]; }
};

// Iterates over the curves in one orbit of an edge: its own polyline, then one for each use by a face.
class ZEOPolyEdgeOrbitCurveIterator : public ZEOPolyListIterator<ZEOPolyCellOrbit, &ZEOPolyCellOrbit::_curves> {
 public:
  using ZEOPolyListIterator::ZEOPolyListIterator;
  ZEOIPolyCurve* GetCurve() const { return Current().curve.Get(); }
  // Returns the orbit of the face on which the curve lies, or null for a polyline of the edge itself.
  ZEOPolyCellOrbit* GetFaceOrbit() const { return Current().faceOrbit; }
};

// Iterates over the curves of an edge, orbit by orbit. A null edge has none.
class ZEOPolyEdgeCurveIterator {
 public:
  explicit ZEOPolyEdgeCurveIterator(const ZEOPolyEdge* edge) : _curves(nullptr) { Begin(edge); }

  void Begin(const ZEOPolyEdge* edge) {
    _orbit = edge ? edge->GetFirstOrbit() : nullptr;
    _curves.Begin(_orbit);
    SkipEmptyOrbits();
  }
  unsigned char End() const { return _curves.End(); }
  ZEOPolyEdgeCurveIterator& operator++() {
    ++_curves;
    SkipEmptyOrbits();
    return *this;
  }

  ZEOIPolyCurve* GetCurve() const { return _curves.GetCurve(); }
  // Return the orbit of the face on which the curve lies, and the face; null for a polyline of the edge itself.
  ZEOPolyCellOrbit* GetFaceOrbit() const { return _curves.GetFaceOrbit(); }
  ZEOPolyFace* GetFace() const { return GetFaceOrbit() ? GetFaceOrbit()->GetCell()->CastToFace() : nullptr; }

 private:
  void SkipEmptyOrbits() {
    while (_curves.End() && _orbit && _orbit->GetNextOrbit()) _curves.Begin(_orbit = _orbit->GetNextOrbit());
  }

  ZEOPolyCellOrbit* _orbit;
  ZEOPolyEdgeOrbitCurveIterator _curves;  // of that orbit
};

class ZEOPolyVertexPointIterator : public ZEOPolyListIterator<const ZEOPolyVertex, &ZEOPolyVertex::_points> {
 public:
  using ZEOPolyListIterator::ZEOPolyListIterator;
  ZEOIPolyPoint* GetPoint() const { return Current().Get(); }
};

// Iterates over the edges that end at a vertex; a closed edge comes once.
class ZEOPolyVertexEdgeIterator : public ZEOPolyListIterator<const ZEOPolyVertex, &ZEOPolyVertex::_edges> {
 public:
  using ZEOPolyListIterator::ZEOPolyListIterator;
  ZEOPolyEdge* GetEdge() const { return Current(); }
};

// Iterates over the faces that contain a vertex, either isolated or at the end of an edge; each comes once.
class ZEOPolyVertexFaceIterator : public ZEOPolyListIterator<const ZEOPolyVertex, &ZEOPolyVertex::_faces> {
 public:
  using ZEOPolyListIterator::ZEOPolyListIterator;
  ZEOPolyFace* GetFace() const { return Current().face; }
  // Returns the vertex on the mesh of the face.
  ZEOPolySurfaceVertex* GetPoint() const { return Current().point.Get(); }
};

// Iterates over the volumes at a face: none, one or two. A volume on both sides comes once.
class ZEOPolyFaceVolumeIterator : public ZEOPolyListIterator<const ZEOPolyFace, &ZEOPolyFace::_volumes> {
 public:
  using ZEOPolyListIterator::ZEOPolyListIterator;
  ZEOPolyVolume* GetVolume() const { return Current(); }
};

// Iterates over the cells in one orbit of a volume: faces, then edges, then vertices.
class ZEOPolyVolumeOrbitCellIterator : public ZEOPolyListIterator<ZEOPolyCellOrbit, &ZEOPolyCellOrbit::_bounds> {
 public:
  using ZEOPolyListIterator::ZEOPolyListIterator;
  ZEOPolyCell* GetCell() const { return Current().cell; }
  // Returns the orientation given to `VolumeAddFace`, but 1 for a face with the volume on both sides.
  int GetFaceOrientation() const { return Current().orientation; }
};

// Iterates over the faces in one orbit of a volume.
class ZEOPolyCellOrbitFaceIterator : public ZEOPolyVolumeOrbitCellIterator {
 public:
  using ZEOPolyVolumeOrbitCellIterator::ZEOPolyVolumeOrbitCellIterator;
  unsigned char End() const { return ZEOPolyVolumeOrbitCellIterator::End() || !GetFace(); }
  ZEOPolyFace* GetFace() const { return GetCell()->CastToFace(); }
};
