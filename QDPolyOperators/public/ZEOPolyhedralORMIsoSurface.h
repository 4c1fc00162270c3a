#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOKVXOrmModel;

// Builds the surface where the density of a volume model has a given iso-value, as a closed body of the matter above
// it. In partition mode the body holds all parts of the model as volumes, each with its origin volumes and a type: 1
// frozen, 2 inside the iso-surface, 3 outside, 4 not optimizable.
//
// Every face of the result has a type: 1 frozen, 2 border of the model, 3 the iso-surface itself, 4 frozen and border,
// 5 between volumes, 6 border of the void, 7 and 8 frozen, inside matter and inside frozen parts. Journal items carry 0
// frozen, 1 border, 2 optimized, 3 frozen and border, 4 between volumes.
//
// The model stays locked from the run until the operator is deleted.
class ZEO_OPERATORS_API ZEOPolyhedralORMIsoSurface : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralORMIsoSurface, ZEOQDPolyTopOperator)

 public:
  // Sets the body from which the model was made, and its frozen cells. Returns E_FAIL unless the list holds exactly one
  // body.
  virtual HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& frozenCells) = 0;
  // These faces of the origin body are treated as one.
  virtual void AddMergedFaces(const ZEOListPtrZEOFace& faces) = 0;
  // Tags of the model that refer to no cell are ignored. Otherwise the run refuses them.
  virtual void SetIgnoreInvalidTags(unsigned char on) = 0;
  // The surface ends exactly on the origin body.
  virtual void EnableConvergenceToOrigin() = 0;
  // These leave frozen or not optimizable elements out of the result.
  virtual void SetIgnoreFrozenElements(unsigned char on) = 0;
  virtual void SetIgnoreNonOptimizableElements(unsigned char on) = 0;
  // Sets the iso-value; 0 by default. The run fails if no density exceeds it. Elements whose density equals it
  // everywhere lie on neither side. If all densities are 0 or 1, every value between gives a surface; 0.5 is best.
  virtual void SetIsoValue(double iso) = 0;
  // Extracts the border of the whole model (1), of the model without frozen and not optimizable elements (2), or of
  // these elements alone (3). Any other mode switches this off.
  virtual void SetOrmBoundaryExtraction(int mode) = 0;
  // Elements of all other volumes are not optimizable. The volumes of several calls add up.
  virtual void SetVolumesToOptimize(const ZEOListPtrZEOCell& volumes) = 0;
  // The matter lies below the iso-value, not above it.
  virtual void SetReverseIsoSurface(unsigned char on) = 0;
  // Switches to the partition mode described above.
  virtual void SetVolumePartitionMode(unsigned char on) = 0;
  // Merges nodes of the iso-surface that are closer than the tolerance. On by default, with the resolution of the
  // factory.
  virtual void SetMergeOfIsoNodes(unsigned char on, const double* tolerance = nullptr) = 0;

  // The results of a run. The first two need the partition mode: the type and the origins of a result volume, and what
  // became of an origin volume.
  virtual HRESULT GetVolumeFiliation(const ZEOVolume* volume, int& type, ZEOListPtrZEOCell& origins) = 0;
  virtual HRESULT GetOriginVolumeImages(const ZEOVolume* origin, ZEOListPtrZEOCell& images, ZEORawCollint& types) = 0;
  // Appends the faces of this type.
  virtual HRESULT GetZEOFacesOfType(int type, ZEOListPtrZEOFace& faces) = 0;
  // Computes the width of the thinnest arm of matter. Returns 1, and the width 0, if there is none.
  virtual HRESULT ApproximateSizeOfSmallestTopologyDetail(double& size) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Returns null if the factory or the model is missing, and for a surface model.
ZEO_OPERATORS_API ZEOPolyhedralORMIsoSurface* ZEOCreatePolyhedralORMIsoSurface(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData,
                                                                               ZEOKVXOrmModel* model);
