#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOGeoPolyBody;

// Makes a geometric polyhedral body of an exact body, and tells which of its cells stand for which exact ones.
class ZEO_OPERATORS_API ZEOConverterToGeoPolyBody : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOConverterToGeoPolyBody, ZEOQDPolyTopOperator)

 public:
  // How closely meshes and polylines follow the exact cells, as with ZEOConverterToPolyhedralBody. The level counts
  // when no sag is set.
  virtual void SetAccuracyLevel(ZEOQDTessAccuracyLevel level) = 0;
  virtual void SetSag(double sag) = 0;
  virtual void SetMaxStep(double maxStep) = 0;
  virtual void SetMaxAngle(double maxAngle) = 0;
  // Meshes and polylines know the canonical surfaces and curves on which they lie.
  virtual void EnableCanonicityTransfer() = 0;
  // These faces get values of their own.
  virtual void AddListOfSpecFaces(ZEOListPtrZEOFace& faces, double& sag, double& angle, double& step) = 0;

  // Belongs to the caller from then on.
  virtual ZEOGeoPolyBody* GetGeoPolyBody() = 0;
  // 1 when the cell is known. With `sameDimension`, images of other dimensions are left out.
  virtual HRESULT GetImage(ZEOCell& cell, ZEOListPtrZEOPolyCell& images, unsigned char sameDimension) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null without factory, and for a body that is not exact.
ZEO_OPERATORS_API ZEOConverterToGeoPolyBody* ZEOCreateConverterToGeoPolyBody(ZEOGeoFactory* factory,
                                                                             ZEOSoftwareConfiguration* configuration,
                                                                             ZEOBody* body);
