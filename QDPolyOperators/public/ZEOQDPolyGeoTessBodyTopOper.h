#pragma once

#include "public/ZEOConverterToGeoPolyBody.h"

class ZEOQDPolyGeoTessBodyTopExt;
class ZEOQDPolyTessBodyDriver;

// Tessellates an exact body as ZEOQDPolyTessBodyTopOper does, and makes a geometric polyhedral body too. A body that is
// not valid in the end is no error: then there may be only one of the two, or none.
class ZEO_OPERATORS_API ZEOQDPolyGeoTessBodyTopOper : public ZEOConverterToGeoPolyBody {
  ZEO_POLY_OPERATOR(ZEOQDPolyGeoTessBodyTopOper, ZEOConverterToGeoPolyBody, ZEOQDPolyGeoTessBodyTopExt)

  void SetAccuracyLevel(ZEOQDTessAccuracyLevel level) override;
  void SetSag(double sag) override;
  void SetMaxStep(double maxStep) override;
  void SetMaxAngle(double maxAngle) override;
  void EnableCanonicityTransfer() override;
  void AddListOfSpecFaces(ZEOListPtrZEOFace& faces, double& sag, double& angle, double& step) override;
  ZEOGeoPolyBody* GetGeoPolyBody() override;
  HRESULT GetImage(ZEOCell& cell, ZEOListPtrZEOPolyCell& images, unsigned char sameDimension) override;
  // On unless turned off. This is recorded, and changes nothing.
  virtual void EnableHealingVolumeFilter(unsigned char enable);

  // The exact cells for which a cell of the geometric polyhedral body stands. 1 when it is known.
  HRESULT GetSource(ZEOPolyCell& image, ZEOListPtrZEOCell& sources);
};

// Null without factory, and for a body that is not exact. The driver, which may be null, remains the caller's.
ZEO_OPERATORS_API ZEOQDPolyGeoTessBodyTopOper* ZEOCreatePolyGeoTessBodyTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               ZEOQDPolyTessBodyDriver* driver);
