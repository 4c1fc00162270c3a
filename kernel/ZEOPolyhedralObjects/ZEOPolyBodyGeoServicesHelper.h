#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"

class ZEOSoftwareConfiguration;

// Writes and reads the certificate of a body: the validity that a check has found. Any change of the body removes it.
class ZEO_KERNEL_API ZEOPolyBodyGeoServicesHelper {
 public:
  HRESULT UpdateOrPutCertificate(ZEOPolyBody* body, ZEOSoftwareConfiguration* configuration, Poly::OriginLabel label,
                                 int scaleCategory);
  // Returns 0 if there is no certificate.
  Poly::OriginLabel GetCertificate(const ZEOPolyBody* body) const;
};
