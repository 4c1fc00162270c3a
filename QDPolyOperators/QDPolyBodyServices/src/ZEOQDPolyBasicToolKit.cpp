#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"

ZEOQDPolyBasicToolKit::ZEOQDPolyBasicToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : _GeoPolyFactory(factory),
      _GeoFactory(factory.GetGeoFactory()),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _EvalToolKit(factory.GetTolerance(), configuration),
      _Tolerance(&factory.GetTolerance()),
      _Resolution(_Tolerance->GetResolution()),
      _SquareResolution(_Tolerance->SquareResolutionForLengthTest()),
      _EpsgForLengthTest(_Tolerance->EpsgForLengthTest()),
      _LargeEpsgForLengthTest(_Tolerance->LargeEpsgForLengthTest()) {}

ZEOQDPolyBasicToolKit::~ZEOQDPolyBasicToolKit() = default;

void ZEOQDPolyBasicToolKit::SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) {
  _EvalToolKit.SetSoftwareConfiguration(configuration);
  _SoftwareConfig = ZEORef<ZEOSoftwareConfiguration>::Share(configuration);
}
