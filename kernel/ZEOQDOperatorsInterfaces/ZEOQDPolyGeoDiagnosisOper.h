#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

// Finds triangles that meet like a blade, and folded edges and faces. Lists run parallel: the cell, and how often.
class ZEO_KERNEL_API ZEOQDPolyGeoDiagnosisOper : public ZEOIPQDOperator {
 public:
  virtual void EnableBodiesOfFoldElements() = 0;
  virtual HRESULT GetBladeEdges(ZEOListPtrZEOCell& cells, ZEORawCollint* counts) = 0;
  virtual HRESULT GetFoldedEdges(ZEOListPtrZEOCell& cells, ZEORawCollint* counts) = 0;
  virtual HRESULT GetFoldedFaces(ZEOListPtrZEOCell& cells, ZEORawCollint* counts) = 0;
  // Null or the caller's.
  virtual ZEOBody* GetResultBodyOfBladeBars() = 0;
  virtual ZEOBody* GetResultBodyOfFoldPoints() = 0;
  virtual ZEOBody* GetResultBodyOfFoldBars() = 0;
};
// Not available: null.
ZEO_KERNEL_API ZEOQDPolyGeoDiagnosisOper* ZEOCreatePolyGeoDiagnosisOper(ZEOGeoFactory* factory,
                                                                        ZEOSoftwareConfiguration* configuration,
                                                                        ZEOBody* body);
