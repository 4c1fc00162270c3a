#pragma once

#include "WQ2CLAMP/ZEOColl.h"

class ZEOSoftwareConfiguration;

// A body of the caller's cells, made for a question. It goes at the end of the scope; the cells stay, even if nothing
// else holds them.
class ZEOQDPolyTemporaryBody {
 public:
  explicit ZEOQDPolyTemporaryBody(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations = nullptr,
                                  ZEOSoftwareConfiguration* configuration = nullptr);
  ZEOQDPolyTemporaryBody(const ZEOQDPolyTemporaryBody&) = delete;
  ZEOQDPolyTemporaryBody& operator=(const ZEOQDPolyTemporaryBody&) = delete;
  ~ZEOQDPolyTemporaryBody();

  // Null when the cells make no body.
  ZEOBody* Get() const { return _Body; }

 private:
  ZEOListPtrZEODomain _Domains;
  ZEOBody* _Body = nullptr;
};
