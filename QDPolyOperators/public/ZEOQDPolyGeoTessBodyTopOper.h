#pragma once

#include "public/ZEOConverterToGeoPolyBody.h"

class ZEOQDPolyGeoTessBodyTopExt;
class ZEOQDPolyTessBodyDriver;

// Tessellates an exact body like ZEOQDPolyTessBodyTopOper, and also makes a geometric polyhedral body. A result that
// isn't valid is no error: then there may be only one of the two bodies, or none.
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
  // On by default. Is recorded, but has no effect.
  virtual void EnableHealingVolumeFilter(unsigned char enable);

  // Returns the exact cells that a cell of the geometric polyhedral body represents. The return value is 1 if the cell
  // is known.
  HRESULT GetSource(ZEOPolyCell& image, ZEOListPtrZEOCell& sources);
};

// Returns null if the factory is missing, or if the body isn't exact. `driver`, which may be null, still belongs to the
// caller.
ZEO_OPERATORS_API ZEOQDPolyGeoTessBodyTopOper* ZEOCreatePolyGeoTessBodyTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               ZEOQDPolyTessBodyDriver* driver);
