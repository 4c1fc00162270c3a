#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOKVXOrmModel;

// The surface where the density of a volume model has an iso-value, as a closed body of the matter above it. With the
// partition the body holds all parts of the model as volumes, each with a type and the origin volumes from which it
// comes: 1 frozen, 2 inside the iso-surface, 3 outside, 4 not optimizable.
//
// Every face of the result has a type: 1 frozen, 2 border of the model, 3 the iso-surface itself, 4 frozen and border,
// 5 between volumes, 6 border of the void, 7 and 8 frozen, inside matter and inside frozen parts. Journal items carry
// 0 frozen, 1 border, 2 optimized, 3 frozen and border, 4 between volumes.
//
// The operator keeps its model locked from its run until it is deleted.
class ZEO_OPERATORS_API ZEOPolyhedralORMIsoSurface : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralORMIsoSurface, ZEOQDPolyTopOperator)

 public:
  // The body from which the model was made, with its frozen cells. E_FAIL unless it is exactly one body.
  virtual HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& frozenCells) = 0;
  // Faces of that body that count as one.
  virtual void AddMergedFaces(const ZEOListPtrZEOFace& faces) = 0;
  // Links of the model that lead nowhere are passed over instead of refused.
  virtual void SetIgnoreInvalidTags(unsigned char on) = 0;
  // The surface ends on the origin body exactly.
  virtual void EnableConvergenceToOrigin() = 0;
  // Such elements are no part of the result.
  virtual void SetIgnoreFrozenElements(unsigned char on) = 0;
  virtual void SetIgnoreNonOptimizableElements(unsigned char on) = 0;
  // 0 at first. The run fails when the density exceeds it nowhere. Elements that have exactly this density everywhere
  // lie on neither side: of densities 0 and 1 alone the surface stands at any value between them, best at 0.5.
  virtual void SetIsoValue(double iso) = 0;
  // 1 the border of the whole model, 2 without frozen and not optimizable elements, 3 of these alone; else 0.
  virtual void SetOrmBoundaryExtraction(int mode) = 0;
  // Elements of other volumes are not optimizable. Several calls add up.
  virtual void SetVolumesToOptimize(const ZEOListPtrZEOCell& volumes) = 0;
  // The matter lies below the iso-value.
  virtual void SetReverseIsoSurface(unsigned char on) = 0;
  // The result has the partition that is told above.
  virtual void SetVolumePartitionMode(unsigned char on) = 0;
  // On at first, with the resolution of the factory.
  virtual void SetMergeOfIsoNodes(unsigned char on, const double* tolerance = nullptr) = 0;

  // After a run. The first two need the partition: type and origins of a result volume; what an origin volume became.
  virtual HRESULT GetVolumeFiliation(const ZEOVolume* volume, int& type, ZEOListPtrZEOCell& origins) = 0;
  virtual HRESULT GetOriginVolumeImages(const ZEOVolume* origin, ZEOListPtrZEOCell& images, ZEORawCollint& types) = 0;
  // Appends them.
  virtual HRESULT GetZEOFacesOfType(int type, ZEOListPtrZEOFace& faces) = 0;
  // The width of the thinnest arm of matter; 1 and 0 when there is none.
  virtual HRESULT ApproximateSizeOfSmallestTopologyDetail(double& size) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null without factory or model, and for a surface model.
ZEO_OPERATORS_API ZEOPolyhedralORMIsoSurface* ZEOCreatePolyhedralORMIsoSurface(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData,
                                                                               ZEOKVXOrmModel* model);
