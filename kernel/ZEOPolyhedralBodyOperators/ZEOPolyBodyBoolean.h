#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathTransformation;
class ZEOPolyBody;
class ZEOPolyBodyNaryObserver;
class ZEOProgressCallbackAdapter;

// Union, intersection and removal of two polyhedral bodies. Of a surface as operand 1 the pieces inside operand 2 stay,
// or those outside. An open surface as operand 2 stands for the half space behind it.
class ZEO_KERNEL_API ZEOPolyBodyBoolean {
 public:
  explicit ZEOPolyBodyBoolean(double tolerance);

  // Their tolerance holds from now on.
  void SetOptions(const ZEOPolyBodyOverlayOptions& options) { _options = options; }
  // Neither body nor transformation is owned.
  void AddOperand(ZEOPolyBody* body, const ZEOMathTransformation* transformation = nullptr, int index = 0);
  void SetProgressCallback(ZEOProgressCallbackAdapter* callback) { _callback = callback; }

  // 1 union, 2 intersection, 3 removal of operand 2 from 1. Gives 1 and null when nothing is left.
  HRESULT Run(int operation, ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer);

 private:
  struct Operand {
    ZEOPolyBody* body;
    const ZEOMathTransformation* transformation;
  };

  ZEOPolyBodyOverlayOptions _options;
  std::vector<Operand> _operands;
  ZEOProgressCallbackAdapter* _callback = nullptr;
};
