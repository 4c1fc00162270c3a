#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOPolyBodyNaryObserver;

class ZEO_KERNEL_API ZEOPolyBodyCellContactOptions : public ZEOPolyBodyOverlayOptions {
 public:
  // Shells that are nearer to each other than this are in contact.
  void SetContactTolerance(double tolerance) { _contactTolerance = tolerance; }
  double GetContactTolerance() const { return _contactTolerance; }

 private:
  double _contactTolerance = 0.0;
};

// Shows where the shells of a body are in contact: the edges of each shell are drawn on the faces of the others, and
// divide them. A shell consists of faces that are connected by edges. Nothing is moved, and volumes stay as they are.
//
//   ZEOPolyBodyCellContactOperator contact(body, options);
//   if (contact.ComputeContacts() != S_OK) return;
//   HRESULT code;
//   ZEORef<ZEOPolyBody> imprinted(contact.ComputeImprint(&observer, code));
class ZEO_KERNEL_API ZEOPolyBodyCellContactOperator {
 public:
  ZEOPolyBodyCellContactOperator(ZEOPolyBody& body, const ZEOPolyBodyCellContactOptions& options);
  ~ZEOPolyBodyCellContactOperator();

  // Returns 1 if there is no edge to draw.
  HRESULT ComputeContacts();
  // Returns a new body, or null on failure. For the observer, the old body is operand 1.
  ZEOPolyBody* ComputeImprint(ZEOPolyBodyNaryObserver* observer, HRESULT& code) const;

 private:
  ZEORef<ZEOPolyBody> _body;
  const ZEOPolyBodyCellContactOptions _options;
  ZEORef<ZEOPolyBody> _lines;  // the edges to draw on the faces; null before `ComputeContacts`
};
