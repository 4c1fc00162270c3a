#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "public/ZEOPolyhedralWireSmoother.h"

class ZEOEdge;
class ZEOQDPolyWireSmootherTopExt;
class ZEOWire;

// Implements ZEOPolyhedralWireSmoother.
class ZEO_OPERATORS_API ZEOQDPolyWireSmootherTopOper : public ZEOPolyhedralWireSmoother {
  ZEO_POLY_OPERATOR(ZEOQDPolyWireSmootherTopOper, ZEOPolyhedralWireSmoother, ZEOQDPolyWireSmootherTopExt)

  void SetChordalDeviation(double deviation) override;
  void SetMaxAngleStopCriterion(double angle) override;
  void EnableInputSubdivision(double maxBarLength) override;
  void EnableOutputDecimation() override;
  void SetRefMathPlane(const ZEOMathPlane& plane) override;
  // Records which point was replaced by which, for `GetEdgeImage`.
  void EnableGeometryMapping();

  // After a run, return the edge or wire of the result that replaces one of the input. They return null for other
  // cells, and for a wire that was lost. The lists, which may be null, receive the ranks of points of the old edge, and
  // the ranks of the points that replace them on the new one.
  ZEOEdge* GetEdgeImage(ZEOEdge& edge, ZEORawCollint* inputRanks = nullptr, ZEORawCollint* outputRanks = nullptr) const;
  ZEOWire* GetWireImage(ZEOWire& wire) const;
};

ZEO_OPERATORS_API ZEOQDPolyWireSmootherTopOper* ZEOCreatePolyWireSmootherTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 unsigned char declaredPlanar);
