#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOGeoPolyBody;

// Converts an exact body to a geometric polyhedral body, and records which of its cells represent which exact ones.
class ZEO_OPERATORS_API ZEOConverterToGeoPolyBody : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOConverterToGeoPolyBody, ZEOQDPolyTopOperator)

 public:
  // These set how closely meshes and polylines follow the exact cells, as in ZEOConverterToPolyhedralBody. The accuracy
  // level only counts if no sag is set.
  virtual void SetAccuracyLevel(ZEOQDTessAccuracyLevel level) = 0;
  virtual void SetSag(double sag) = 0;
  virtual void SetMaxStep(double maxStep) = 0;
  virtual void SetMaxAngle(double maxAngle) = 0;
  // Meshes and polylines keep a reference to the canonical surfaces and curves on which they lie.
  virtual void EnableCanonicityTransfer() = 0;
  // Sets separate values for these faces.
  virtual void AddListOfSpecFaces(ZEOListPtrZEOFace& faces, double& sag, double& angle, double& step) = 0;

  // Returns the result, which then belongs to the caller.
  virtual ZEOGeoPolyBody* GetGeoPolyBody() = 0;
  // Returns 1 if the cell is known. With `sameDimension`, images of other dimensions are left out.
  virtual HRESULT GetImage(ZEOCell& cell, ZEOListPtrZEOPolyCell& images, unsigned char sameDimension) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Returns null if the factory is missing, or if the body isn't exact.
ZEO_OPERATORS_API ZEOConverterToGeoPolyBody* ZEOCreateConverterToGeoPolyBody(ZEOGeoFactory* factory,
                                                                             ZEOSoftwareConfiguration* configuration,
                                                                             ZEOBody* body);
