#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

// Finds where a polyhedral body turns back by all but 10 degrees: triangles of faces beside an edge that meet like a
// blade, edges folded at a point, faces folded at a bar. Lists run parallel: the cell, and how often.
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
// Null without factory or body.
ZEO_KERNEL_API ZEOQDPolyGeoDiagnosisOper* ZEOCreatePolyGeoDiagnosisOper(ZEOGeoFactory* factory,
                                                                        ZEOSoftwareConfiguration* configuration,
                                                                        ZEOBody* body);
