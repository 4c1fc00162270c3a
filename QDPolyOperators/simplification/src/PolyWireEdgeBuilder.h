#pragma once

#include "PolyWirePoints.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOGeoPolyCouplingCurve;
class ZEOGeoPolyCurveOnPlane;
class ZEOGeoPolyFactory;

// Makes the edge in the place of one whose polyline lost points: between the same vertices, on the same plane, and with
// curves on the same supports.
class PolyWireEdgeBuilder {
 public:
  PolyWireEdgeBuilder(ZEOGeoPolyFactory& factory, ZEOEdge& edge, const PolyWirePoints& points);

  // Null when the geometry cannot be made.
  ZEOEdge* BuildNewEdge();
  // Lets it lie on the supports of the old one, as far as the curves there can be carried over.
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

  // The points that neither went nor moved: their places on the old curve, and their ranks on the new one.
  ZEOListValZEOCrvParam _formerParams;
  ZEORawCollint _newRanks;
};
