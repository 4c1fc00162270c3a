#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOPolyBodyNaryObserver;

class ZEO_KERNEL_API ZEOPolyBodyCellContactOptions : public ZEOPolyBodyOverlayOptions {
 public:
  // What lies nearer is in contact.
  void SetContactTolerance(double tolerance) { _contactTolerance = tolerance; }
  double GetContactTolerance() const { return _contactTolerance; }

 private:
  double _contactTolerance = 0.0;
};

// Shows where the parts of a body are in contact: draws the edges of each part on the faces of the others, which they
// divide. A part is what hangs together by edges. Nothing is moved, and volumes stay what they are.
//
//   ZEOPolyBodyCellContactOperator contact(body, options);
//   if (contact.ComputeContacts() != S_OK) return;
//   HRESULT code;
//   ZEORef<ZEOPolyBody> imprinted(contact.ComputeImprint(&observer, code));
class ZEO_KERNEL_API ZEOPolyBodyCellContactOperator {
 public:
  ZEOPolyBodyCellContactOperator(ZEOPolyBody& body, const ZEOPolyBodyCellContactOptions& options);
  ~ZEOPolyBodyCellContactOperator();

  // 1 when no edge has to be drawn.
  HRESULT ComputeContacts();
  // A new body; null on failure. The observer knows the old one as operand 1.
  ZEOPolyBody* ComputeImprint(ZEOPolyBodyNaryObserver* observer, HRESULT& code) const;

 private:
  ZEORef<ZEOPolyBody> _body;
  const ZEOPolyBodyCellContactOptions _options;
  ZEORef<ZEOPolyBody> _lines;  // on the faces; null without contact
};
