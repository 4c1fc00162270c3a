#pragma once

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

// Holds a body while algorithms repair it. The body itself is never changed: an algorithm replaces it by another one.
class ZEO_KERNEL_API ZEOPolyBodyCheckedEditor {
 public:
  // The last two arguments have no effect: there is no observer, and the only mode is 2 (exact).
  ZEOPolyBodyCheckedEditor(ZEOPolyBody* body, const ZEOTolerance& tolerance, void* /*observer*/, int /*exactMode*/)
      : _body(ZEORef<ZEOPolyBody>::Share(body)), _tolerance(tolerance) {}

  ZEOPolyBody* GetBody() const { return _body.Get(); }
  void SetBody(ZEORef<ZEOPolyBody> body) { _body = std::move(body); }
  const ZEOTolerance& GetTolerance() const { return _tolerance; }

 private:
  ZEORef<ZEOPolyBody> _body;
  ZEOTolerance _tolerance;
};
