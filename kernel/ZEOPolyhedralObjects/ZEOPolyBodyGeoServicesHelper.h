#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"

class ZEOSoftwareConfiguration;

// Writes and reads the certificate of a body: what a check found out about its validity. Every change of the body drops
// it.
class ZEO_KERNEL_API ZEOPolyBodyGeoServicesHelper {
 public:
  HRESULT UpdateOrPutCertificate(ZEOPolyBody* body, ZEOSoftwareConfiguration* configuration, Poly::OriginLabel label,
                                 int scaleCategory);
  // 0 without certificate.
  Poly::OriginLabel GetCertificate(const ZEOPolyBody* body) const;
};
