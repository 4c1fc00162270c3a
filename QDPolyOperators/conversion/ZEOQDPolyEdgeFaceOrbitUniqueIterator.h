#pragma once

#include "QDPolyBodyServices/ZEOQDPolyEdgeCurveIterator.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// Walks the curves by which a polyhedral edge borders faces, one for each face.
class ZEOQDPolyEdgeFaceOrbitUniqueIterator : public ZEOQDPolyEdgeCurveIterator {
 public:
  explicit ZEOQDPolyEdgeFaceOrbitUniqueIterator(ZEOPolyEdge* edge) : ZEOQDPolyEdgeCurveIterator(edge) { SkipKnown(); }

  void Begin(ZEOPolyEdge* edge) { *this = ZEOQDPolyEdgeFaceOrbitUniqueIterator(edge); }
  ZEOQDPolyEdgeFaceOrbitUniqueIterator& operator++() {
    ZEOQDPolyEdgeCurveIterator::operator++();
    SkipKnown();
    return *this;
  }

 private:
  // A curve of the edge's own has no orbit, which is never entered.
  void SkipKnown() {
    while (!End() && _Known.Insert(GetFaceOrbit()) != S_OK) ZEOQDPolyEdgeCurveIterator::operator++();
  }

  ZEOSetOfPtr _Known;
};
