#pragma once

#include "QDPolyBodyServices/ZEOQDPolyEdgeCurveIterator.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// Iterates over the curves that a polyhedral edge has on faces, one for each orbit of a face. A seam is visited once.
class ZEOQDPolyEdgeFaceOrbitUniqueIterator : public ZEOQDPolyEdgeCurveIterator {
 public:
  explicit ZEOQDPolyEdgeFaceOrbitUniqueIterator(ZEOPolyEdge* edge) : ZEOQDPolyEdgeCurveIterator(edge) {
    SkipToNewFaceOrbit();
  }

  void Begin(ZEOPolyEdge* edge) {
    _Passed.RemoveAll();
    ZEOQDPolyEdgeCurveIterator::Begin(edge);
    SkipToNewFaceOrbit();
  }
  ZEOQDPolyEdgeFaceOrbitUniqueIterator& operator++() {
    if (!End()) _Passed.Insert(GetFaceOrbit());
    SkipToNewFaceOrbit();
    return *this;
  }

 private:
  void SkipToNewFaceOrbit() {
    while (!End() && (!GetFaceOrbit() || _Passed.Contains(GetFaceOrbit()))) ZEOQDPolyEdgeCurveIterator::operator++();
  }

  ZEOSetOfPtr _Passed;  // orbits of faces
};
