#pragma once

#include "PolyWirePoints.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOGeoPolyCouplingCurve;
class ZEOGeoPolyCurveOnPlane;
class ZEOGeoPolyFactory;

// Replaces an edge whose polyline has lost points by a new one: between the same vertices, on the same plane, and with
// curves on the same supports.
class PolyWireEdgeBuilder {
 public:
  PolyWireEdgeBuilder(ZEOGeoPolyFactory& factory, ZEOEdge& edge, const PolyWirePoints& points);

  // Returns null if the geometry can't be made.
  ZEOEdge* BuildNewEdge();
  // Puts the new edge on the supports of the old one, if the curves there can be converted.
  void CarryLyingOn();

 private:
  ZEOGeoPolyCurve* CreateCurve();
  ZEOGeoPolyCurve* CreateCurveOnPlane(const ZEOGeoPolyCurveOnPlane& former, ZEOGeoPolyCurve& reference);
  ZEOGeoPolyCurve* CreateCurveOnSupport(ZEOGeoPolyCurve& former);
  ZEOGeoPolyCurve* CarryCoupling(const ZEOGeoPolyCouplingCurve& former);
  ZEOGeoPolyCurve* CoupleWith(ZEOGeoPolyCurve& support);

  ZEOGeoPolyFactory& _factory;
  ZEOEdge& _edge;
  const PolyWirePoints& _points;
  ZEOGeoPolyCurve& _CurGeoPolyCurve;
  ZEOEdge* _newEdge = nullptr;
  ZEOGeoPolyCurve* _newCurve = nullptr;

  // The points that were neither removed nor moved: their parameters on the old curve, and their ranks on the new one.
  ZEOListValZEOCrvParam _formerParams;
  ZEORawCollint _newRanks;
};
