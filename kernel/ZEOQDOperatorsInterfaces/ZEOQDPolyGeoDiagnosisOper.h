#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

// Finds where a polyhedral body folds back, with an angle of less than 10 degrees: triangles that meet at an edge like
// a blade, edges that are folded at a point, and faces that are folded at a bar. The lists are parallel: the cell, and
// how often it happens there.
class ZEO_KERNEL_API ZEOQDPolyGeoDiagnosisOper : public ZEOIPQDOperator {
 public:
  virtual void EnableBodiesOfFoldElements() = 0;
  virtual HRESULT GetBladeEdges(ZEOListPtrZEOCell& cells, ZEORawCollint* counts) = 0;
  virtual HRESULT GetFoldedEdges(ZEOListPtrZEOCell& cells, ZEORawCollint* counts) = 0;
  virtual HRESULT GetFoldedFaces(ZEOListPtrZEOCell& cells, ZEORawCollint* counts) = 0;
  // Return null, or a body that belongs to the caller.
  virtual ZEOBody* GetResultBodyOfBladeBars() = 0;
  virtual ZEOBody* GetResultBodyOfFoldPoints() = 0;
  virtual ZEOBody* GetResultBodyOfFoldBars() = 0;
};
// Returns null without a factory or a body.
ZEO_KERNEL_API ZEOQDPolyGeoDiagnosisOper* ZEOCreatePolyGeoDiagnosisOper(ZEOGeoFactory* factory,
                                                                        ZEOSoftwareConfiguration* configuration,
                                                                        ZEOBody* body);
