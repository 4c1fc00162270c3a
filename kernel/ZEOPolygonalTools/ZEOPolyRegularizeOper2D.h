#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyExactArithmetic;

// Belongs to a triangulation, which takes loops that touch as they are. The option is kept, without effect.
class ZEO_KERNEL_API ZEOPolyRegularizeOper2D {
 public:
  explicit ZEOPolyRegularizeOper2D(const ZEOPolyExactArithmetic&) {}
  void SetOption(int option) { _option = option; }
  int GetOption() const { return _option; }

 private:
  int _option = 0;
};
