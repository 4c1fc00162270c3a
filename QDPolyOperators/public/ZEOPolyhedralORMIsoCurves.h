#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOKVXOrmModel;

// Cuts a surface model into areas by rising iso-values: area k holds the densities above value k - 1 up to value k, and
// iso-curve k lies between the areas k and k + 1. The result has the faces of the areas that are kept or, in wire mode,
// the curves and the borders of these areas.
//
// The model stays locked from the run until the operator is deleted.
class ZEO_OPERATORS_API ZEOPolyhedralORMIsoCurves : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralORMIsoCurves, ZEOQDPolyTopOperator)

 public:
  // Sets the body from which the model was made, and its frozen cells. Returns E_FAIL unless the list holds exactly one
  // body.
  virtual HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& frozenCells) = 0;
  // These faces of the origin body are treated as one.
  virtual void AddMergedFaces(const ZEOListPtrZEOFace& faces) = 0;
  // Tags of the model that refer to no cell are ignored. Otherwise the run refuses them.
  virtual void SetIgnoreInvalidTags(unsigned char on) = 0;
  virtual void SetIsoValues(const ZEORawColldouble& values) = 0;
  // Sets a flag for each area; there is one more area than iso-values. Without flags all areas are kept, in wire mode
  // none.
  virtual void SetAreasToKeep(const ZEORawCollint& flags) = 0;
  virtual void EnableWireMode() = 0;
  // The curves end exactly on the edges of the origin body.
  virtual void EnableConvergenceToOrigin() = 0;

  // The results of a run: 0 on success, 1 if there is nothing, E_FAIL for an invalid number. Areas and curves are
  // numbered from 1; area -1 stands for the frozen elements. The lists hold one connected group after the other;
  // `groupStarts` has the position of the first entry of each.
  virtual HRESULT GetFacesOfArea(int area, ZEOListPtrZEOFace& faces, ZEORawCollint& groupStarts) = 0;
  // `orientations` has one entry for each group, which is a chain of edges.
  virtual HRESULT GetEdgesOfIsoCurve(int curve, ZEOListPtrZEOEdge& edges, ZEORawCollint& groupStarts,
                                     ZEORawCollint* orientations = nullptr) = 0;
  // For wire mode.
  virtual HRESULT GetWireContaingIsoCurve(int curve, ZEOListPtrZEOWire& wires) = 0;
  virtual HRESULT GetWiresBoundingArea(int area, ZEOListPtrZEOWire& wires) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Returns null if the factory or the model is missing, and for a volume model.
ZEO_OPERATORS_API ZEOPolyhedralORMIsoCurves* ZEOCreatePolyhedralORMIsoCurves(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData,
                                                                             ZEOKVXOrmModel* model);
