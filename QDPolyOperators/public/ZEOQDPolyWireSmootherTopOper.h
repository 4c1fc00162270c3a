#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "public/ZEOPolyhedralWireSmoother.h"

class ZEOEdge;
class ZEOQDPolyWireSmootherTopExt;
class ZEOWire;

// The operator behind ZEOPolyhedralWireSmoother.
class ZEO_OPERATORS_API ZEOQDPolyWireSmootherTopOper : public ZEOPolyhedralWireSmoother {
  ZEO_POLY_OPERATOR(ZEOQDPolyWireSmootherTopOper, ZEOPolyhedralWireSmoother, ZEOQDPolyWireSmootherTopExt)

  void SetChordalDeviation(double deviation) override;
  void SetMaxAngleStopCriterion(double angle) override;
  void EnableInputSubdivision(double maxBarLength) override;
  void EnableOutputDecimation() override;
  void SetRefMathPlane(const ZEOMathPlane& plane) override;
  // Keeps which point became which, for GetEdgeImage.
  void EnableGeometryMapping();

  // After a run: what stands in the result for an edge or wire of the input; null for others, and for a wire of which
  // nothing is left. The lists, which may be null, get the ranks of points of the old edge, and of those on the new one
  // that stand for them.
  ZEOEdge* GetEdgeImage(ZEOEdge& edge, ZEORawCollint* inputRanks = nullptr, ZEORawCollint* outputRanks = nullptr) const;
  ZEOWire* GetWireImage(ZEOWire& wire) const;
};

ZEO_OPERATORS_API ZEOQDPolyWireSmootherTopOper* ZEOCreatePolyWireSmootherTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 unsigned char declaredPlanar);
