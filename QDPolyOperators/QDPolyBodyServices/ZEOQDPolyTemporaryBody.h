#pragma once

#include "WQ2CLAMP/ZEOColl.h"

class ZEOSoftwareConfiguration;

// A body of the caller's cells or domain that is needed only for a moment. It is removed at the end of the scope. The
// cells and the domain stay, even if nothing else uses them.
class ZEO_OPERATORS_API ZEOQDPolyTemporaryBody {
 public:
  explicit ZEOQDPolyTemporaryBody(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations = nullptr,
                                  ZEOSoftwareConfiguration* configuration = nullptr);
  explicit ZEOQDPolyTemporaryBody(ZEODomain& domain);
  ZEOQDPolyTemporaryBody(const ZEOQDPolyTemporaryBody&) = delete;
  ZEOQDPolyTemporaryBody& operator=(const ZEOQDPolyTemporaryBody&) = delete;
  ~ZEOQDPolyTemporaryBody();

  // Returns null if the cells make no body.
  ZEOBody* Get() const { return _Body; }

 private:
  ZEOListPtrZEODomain _Domains;
  ZEOBody* _Body = nullptr;
};
