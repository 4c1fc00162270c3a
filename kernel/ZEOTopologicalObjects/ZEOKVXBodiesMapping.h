#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;

// Compares two bodies, even of different factories. They are the same if they have equally many domains and cells, and
// the cells match one to one: with boxes that agree within 10 resolutions, and matching neighbours.
class ZEO_KERNEL_API ZEOKVXBodiesMapping {
 public:
  ZEOKVXBodiesMapping(const ZEOBody& reference, const ZEOBody& result) : _Reference(reference), _Result(result) {}

  void Compute();
  int GetStatus() const { return _Status; }  // 0: same, 1: different

 private:
  const ZEOBody& _Reference;
  const ZEOBody& _Result;
  int _Status = 1;
};

// Returns null if a body is missing; the caller deletes the object.
ZEO_KERNEL_API ZEOKVXBodiesMapping* CreateBodiesMapping(ZEOBody* reference, ZEOBody* result, int mode);
