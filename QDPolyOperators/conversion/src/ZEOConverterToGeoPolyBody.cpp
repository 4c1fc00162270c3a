#include "public/ZEOConverterToGeoPolyBody.h"

// The operator behind it is still to come: every body is refused.
ZEOConverterToGeoPolyBody* ZEOCreateConverterToGeoPolyBody(ZEOGeoFactory*, ZEOSoftwareConfiguration*, ZEOBody*) {
  return nullptr;
}
