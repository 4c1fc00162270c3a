/*
 * Divides a model into areas along curves of constant value, and gives access to both the curves
 * and the areas. The iso values, the choice of areas and the context of origin are inputs, so they
 * have to be set before the run. Afterwards, the getters find edges, faces and wires by the number
 * of a curve or an area.
 */
#pragma once

#include "public/ZEOPolyhedralORMIsoCurves.h"

class ZEOQDPolyORMIsoCurvesTopExt;

// Implements ZEOPolyhedralORMIsoCurves.
class ZEO_OPERATORS_API ZEOQDPolyORMIsoCurvesTopOper : public ZEOPolyhedralORMIsoCurves {
  ZEO_POLY_OPERATOR(ZEOQDPolyORMIsoCurvesTopOper, ZEOPolyhedralORMIsoCurves, ZEOQDPolyORMIsoCurvesTopExt)

  HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& frozenCells) override;
  void AddMergedFaces(const ZEOListPtrZEOFace& faces) override;
  void SetIgnoreInvalidTags(unsigned char on) override;
  void SetIsoValues(const ZEORawColldouble& values) override;
  void SetAreasToKeep(const ZEORawCollint& flags) override;
  void EnableWireMode() override;
  void EnableConvergenceToOrigin() override;
  // The faces of all groups come in one flat list, and groupStarts marks where the groups begin in
  // it.
  HRESULT GetFacesOfArea(int area, ZEOListPtrZEOFace& faces, ZEORawCollint& groupStarts) override;
  HRESULT GetEdgesOfIsoCurve(int curve, ZEOListPtrZEOEdge& edges, ZEORawCollint& groupStarts,
                             ZEORawCollint* orientations) override;
  HRESULT GetWireContaingIsoCurve(int curve, ZEOListPtrZEOWire& wires) override;
  HRESULT GetWiresBoundingArea(int area, ZEOListPtrZEOWire& wires) override;
  // Leaves the faces of frozen elements out of the result.
  virtual void SetIgnoreFrozenElements(unsigned char on);
};

// Returns the class itself rather than its interface, so that callers can also reach
// SetIgnoreFrozenElements.
ZEO_OPERATORS_API ZEOQDPolyORMIsoCurvesTopOper* ZEOCreatePolyORMIsoCurvesTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData,
                                                                                 ZEOKVXOrmModel* model);
