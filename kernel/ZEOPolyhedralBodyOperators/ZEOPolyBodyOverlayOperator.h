#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathTransformation;
class ZEOPolyArrangement;
class ZEOPolyBody;
class ZEOPolyBodyNaryObserver;
class ZEOProgressCallbackAdapter;

// Base of the operators that choose from an arrangement of bodies. It holds their operands and options. Nothing that is
// given is owned.
class ZEO_KERNEL_API ZEOPolyBodyOverlayOperator {
 public:
  ZEOPolyBodyOverlayOperator(const ZEOPolyBodyOverlayOperator&) = delete;
  ZEOPolyBodyOverlayOperator& operator=(const ZEOPolyBodyOverlayOperator&) = delete;

  // Their tolerance holds from now on.
  void SetOptions(const ZEOPolyBodyOverlayOptions& options) { _options = options; }
  // Observers know operands by their order, from 1.
  void AddOperand(ZEOPolyBody* body, const ZEOMathTransformation* transformation = nullptr, int index = 0);
  void SetProgressCallback(ZEOProgressCallbackAdapter* callback) { _callback = callback; }

 protected:
  explicit ZEOPolyBodyOverlayOperator(const ZEOPolyBodyOverlayOptions& options);
  explicit ZEOPolyBodyOverlayOperator(double tolerance);
  ~ZEOPolyBodyOverlayOperator();

  int GetNbOperands() const { return static_cast<int>(_operands.size()); }
  // An arrangement of the first operands, or of all, not yet arranged. Null when one is missing.
  std::unique_ptr<ZEOPolyArrangement> MakeArrangement() const;
  std::unique_ptr<ZEOPolyArrangement> MakeArrangement(int nbOperands) const;

 private:
  struct Operand {
    ZEOPolyBody* body;
    const ZEOMathTransformation* transformation;
  };

  ZEOPolyBodyOverlayOptions _options;
  std::vector<Operand> _operands;
  ZEOProgressCallbackAdapter* _callback = nullptr;
};
