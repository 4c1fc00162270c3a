/*
 * Declares small converters between ZEOBody and the polyhedral types ZEOPolyBody and
 * ZEOGeoPolyBody, with the functions that create them. The importer and the adapter get their
 * input on creation and convert it in Run, in opposite directions. The other two get only a
 * factory and a configuration, and take the body with the call that converts it.
 */
#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEODomain;
class ZEOGeoFactory;
class ZEOGeoPolyBody;
class ZEOPolyBody;
class ZEOSoftwareConfiguration;

// Services of the operators' library for code that can't link to it. The objects belong to the caller, who deletes
// them.

class ZEO_KERNEL_API ZEOPQDPolyBodyImporter {
 public:
  // Virtual because callers delete the object through this interface; the same holds for the other
  // three classes.
  virtual ~ZEOPQDPolyBodyImporter() = default;
  virtual HRESULT Run(ZEOBody*& result) = 0;
};

class ZEO_KERNEL_API ZEOPQDPolyBodyAdapter {
 public:
  virtual ~ZEOPQDPolyBodyAdapter() = default;
  // Hands back the image through a reference to a pointer, and success or failure through the
  // HRESULT.
  virtual HRESULT Run(ZEOPolyBody*& image, unsigned char check) = 0;
};

// `extra` is always null.
class ZEO_KERNEL_API ZEOPQDGeoPolyBodyBuilder {
 public:
  virtual ~ZEOPQDGeoPolyBodyBuilder() = default;
  virtual ZEOGeoPolyBody* CreateFromPolyBody(ZEOPolyBody* body, void* extra, unsigned char noCache) = 0;
};
class ZEO_KERNEL_API ZEOPQDConvertBodyToGeoPolyBody {
 public:
  virtual ~ZEOPQDConvertBodyToGeoPolyBody() = default;
  virtual ZEOGeoPolyBody* ConvertBody(ZEOBody* body, void* extra, unsigned char noCache) = 0;
};

// Return null if the library isn't loaded, or refuses the arguments.
ZEO_KERNEL_API ZEOPQDPolyBodyImporter* ZEOPQDCreatePolyBodyImporter(ZEOGeoFactory* factory,
                                                                    ZEOSoftwareConfiguration* configuration,
                                                                    ZEOPolyBody* body);
ZEO_KERNEL_API ZEOPQDPolyBodyAdapter* ZEOPQDCreatePolyBodyAdapter(ZEOBody* body,
                                                                  ZEOSoftwareConfiguration* configuration);
// Overload for a single domain. A literal nullptr as first argument is ambiguous between the two,
// so pass a typed pointer.
ZEO_KERNEL_API ZEOPQDPolyBodyAdapter* ZEOPQDCreatePolyBodyAdapter(ZEODomain* domain,
                                                                  ZEOSoftwareConfiguration* configuration);
ZEO_KERNEL_API ZEOPQDGeoPolyBodyBuilder* ZEOPQDCreateGeoPolyBodyBuilder(ZEOGeoFactory* factory,
                                                                        ZEOSoftwareConfiguration* configuration);
ZEO_KERNEL_API ZEOPQDConvertBodyToGeoPolyBody* ZEOPQDCreateConvertBodyToGeoPolyBody(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration);
