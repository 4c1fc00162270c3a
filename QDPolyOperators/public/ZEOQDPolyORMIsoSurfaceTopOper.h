/*
 * Extracts the surface at one iso value from a model, and relates the volumes and faces of the
 * result to the cells from which they come. The operator for iso curves takes a list of values,
 * but this one takes a single value. The value, the options and the context of origin are inputs
 * to the run; the filiation describes its result.
 */
#pragma once

#include "public/ZEOPolyhedralORMIsoSurface.h"

class ZEOQDPolyORMIsoSurfaceTopExt;

// Implements ZEOPolyhedralORMIsoSurface.
class ZEO_OPERATORS_API ZEOQDPolyORMIsoSurfaceTopOper : public ZEOPolyhedralORMIsoSurface {
  ZEO_POLY_OPERATOR(ZEOQDPolyORMIsoSurfaceTopOper, ZEOPolyhedralORMIsoSurface, ZEOQDPolyORMIsoSurfaceTopExt)

  HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& frozenCells) override;
  void AddMergedFaces(const ZEOListPtrZEOFace& faces) override;
  void SetIgnoreInvalidTags(unsigned char on) override;
  void EnableConvergenceToOrigin() override;
  void SetIgnoreFrozenElements(unsigned char on) override;
  void SetIgnoreNonOptimizableElements(unsigned char on) override;
  void SetIsoValue(double iso) override;
  void SetOrmBoundaryExtraction(int mode) override;
  void SetVolumesToOptimize(const ZEOListPtrZEOCell& volumes) override;
  void SetReverseIsoSurface(unsigned char on) override;
  void SetVolumePartitionMode(unsigned char on) override;
  void SetMergeOfIsoNodes(unsigned char on, const double* tolerance) override;
  HRESULT GetVolumeFiliation(const ZEOVolume* volume, int& type, ZEOListPtrZEOCell& origins) override;
  // The inverse of GetVolumeFiliation: starts from an origin volume and lists its images, with
  // their types in a second list.
  HRESULT GetOriginVolumeImages(const ZEOVolume* origin, ZEOListPtrZEOCell& images, ZEORawCollint& types) override;
  HRESULT GetZEOFacesOfType(int type, ZEOListPtrZEOFace& faces) override;
  // The size comes back through the argument, because the return value carries the status.
  HRESULT ApproximateSizeOfSmallestTopologyDetail(double& size) override;
};

ZEO_OPERATORS_API ZEOQDPolyORMIsoSurfaceTopOper* ZEOCreatePolyORMIsoSurfaceTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData,
                                                                                   ZEOKVXOrmModel* model);
