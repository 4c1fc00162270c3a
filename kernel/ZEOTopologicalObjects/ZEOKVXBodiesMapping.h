#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;

// Compares two bodies, also of different factories: equal numbers of domains and cells, and a one-to-one match of cells
// whose boxes agree within 10 resolutions and whose neighbours match.
class ZEO_KERNEL_API ZEOKVXBodiesMapping {
 public:
  ZEOKVXBodiesMapping(const ZEOBody& reference, const ZEOBody& result) : _Reference(reference), _Result(result) {}

  void Compute();
  int GetStatus() const { return _Status; }  // 0 same, 1 different

 private:
  const ZEOBody& _Reference;
  const ZEOBody& _Result;
  int _Status = 1;
};

// Null when a body is missing; the caller deletes it.
ZEO_KERNEL_API ZEOKVXBodiesMapping* CreateBodiesMapping(ZEOBody* reference, ZEOBody* result, int mode);
