#pragma once

#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

// Walks all curves of a polyhedral edge, orbit by orbit:
//   for (ZEOQDPolyEdgeCurveIterator it(edge); !it.End(); ++it) … it.GetCurve() …
class ZEOQDPolyEdgeCurveIterator {
 public:
  explicit ZEOQDPolyEdgeCurveIterator(ZEOPolyEdge* edge) : _Curves(nullptr) { Begin(edge); }

  void Begin(ZEOPolyEdge* edge) {
    _Orbit = edge ? edge->GetFirstOrbit() : nullptr;
    _Curves.Begin(_Orbit);
    SkipEmptyOrbits();
  }
  unsigned char End() const { return _Curves.End(); }
  ZEOQDPolyEdgeCurveIterator& operator++() {
    ++_Curves;
    SkipEmptyOrbits();
    return *this;
  }

  ZEOIPolyCurve* GetCurve() const { return _Curves.GetCurve(); }
  // The orbit of the face that the curve borders, null for a polyline of the edge itself.
  ZEOPolyCellOrbit* GetFaceOrbit() const { return _Curves.GetFaceOrbit(); }

 private:
  void SkipEmptyOrbits() {
    while (_Curves.End() && _Orbit && _Orbit->GetNextOrbit()) _Curves.Begin(_Orbit = _Orbit->GetNextOrbit());
  }

  ZEOPolyCellOrbit* _Orbit;
  ZEOPolyEdgeOrbitCurveIterator _Curves;  // of that orbit
};
