#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOKVXOrmModel;

// Cuts a surface model into areas by rising iso-values: area k holds the densities above value k - 1 up to value k, and
// iso-curve k lies between the areas k and k + 1. The result has the faces of the areas that are kept, or in wire mode
// the curves with the borders of these areas.
//
// The operator keeps its model locked from its run until it is deleted.
class ZEO_OPERATORS_API ZEOPolyhedralORMIsoCurves : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralORMIsoCurves, ZEOQDPolyTopOperator)

 public:
  // The body from which the model was made, with its frozen cells. E_FAIL unless it is exactly one body.
  virtual HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& frozenCells) = 0;
  // Faces of that body that count as one.
  virtual void AddMergedFaces(const ZEOListPtrZEOFace& faces) = 0;
  // Links of the model that lead nowhere are passed over instead of refused.
  virtual void SetIgnoreInvalidTags(unsigned char on) = 0;
  virtual void SetIsoValues(const ZEORawColldouble& values) = 0;
  // A flag for each area, one more than there are values. Without flags all areas are kept, in wire mode none.
  virtual void SetAreasToKeep(const ZEORawCollint& flags) = 0;
  virtual void EnableWireMode() = 0;
  // The curves end on the edges of the origin body exactly.
  virtual void EnableConvergenceToOrigin() = 0;

  // After a run: 0, 1 when there is nothing, E_FAIL for a wrong number. Areas and curves count from 1; area -1 stands
  // for the frozen elements. What hangs together is a group; the starts are its first positions in the list.
  virtual HRESULT GetFacesOfArea(int area, ZEOListPtrZEOFace& faces, ZEORawCollint& groupStarts) = 0;
  // One orientation for each chain of edges.
  virtual HRESULT GetEdgesOfIsoCurve(int curve, ZEOListPtrZEOEdge& edges, ZEORawCollint& groupStarts,
                                     ZEORawCollint* orientations = nullptr) = 0;
  // In wire mode.
  virtual HRESULT GetWireContaingIsoCurve(int curve, ZEOListPtrZEOWire& wires) = 0;
  virtual HRESULT GetWiresBoundingArea(int area, ZEOListPtrZEOWire& wires) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null without factory or model, and for a volume model.
ZEO_OPERATORS_API ZEOPolyhedralORMIsoCurves* ZEOCreatePolyhedralORMIsoCurves(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData,
                                                                             ZEOKVXOrmModel* model);
