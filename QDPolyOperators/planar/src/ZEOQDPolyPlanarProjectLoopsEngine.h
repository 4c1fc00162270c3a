#pragma once

#include "ZEOPolygonalTools/ZEOPolyPolygonWNBuilder2D.h"
#include "ZEOQDPolyPlanarProjectWiresEngine.h"

// Keeps the regions with one winding number, or all others.
class ZEOQDPolyPlanarWindingRule : public ZEOPolyPolygonWNBuilder2D::WindingRule {
 public:
  void SetRule(int target, bool isExcluded) {
    _Target = target;
    _IsExcluded = isExcluded;
  }
  unsigned char Keep(ZEOPolyFace2D*, int windingNumber) override { return (windingNumber == _Target) != _IsExcluded; }

 private:
  int _Target = 0;
  bool _IsExcluded = true;
};

// Projects the borders of faces and makes wires around the area that the faces cover together.
class ZEOQDPolyPlanarProjectLoopsEngine : public ZEOQDPolyPlanarProjectWiresEngine {
 public:
  using ZEOQDPolyPlanarProjectWiresEngine::ZEOQDPolyPlanarProjectWiresEngine;

  // To be called for each face before the run. The loops must keep its image on their left, or on their right when it
  // is not counter-clockwise. Orientation 0 stands for inner edges. E_FAIL when the edges are no closed loops; then
  // none of them counts.
  HRESULT AddOperandFace(const ZEOListPtrZEOEdge& edges, const ZEORawCollint& orientations, bool isCounterClockwise);

 protected:
  HRESULT FillPolygon() override;
  HRESULT RunOverlay(const ZEOPolyPolygonOverlayOptions2D& options, ZEOPolyPolygonObserver2D& observer) override;

  ZEOQDPolyPlanarWindingRule _Rule;
  bool _KeepsInnerEdges = false;  // between two kept regions and inside them

 private:
  ZEOMapOfPtrToInt _NumberOf;  // edge -> number of the source
};
