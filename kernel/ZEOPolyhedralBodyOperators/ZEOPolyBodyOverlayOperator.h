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

// Base of the operators that choose their result from an arrangement of bodies. Holds their operands and options, and
// owns nothing that it is given.
class ZEO_KERNEL_API ZEOPolyBodyOverlayOperator {
 public:
  ZEOPolyBodyOverlayOperator(const ZEOPolyBodyOverlayOperator&) = delete;
  ZEOPolyBodyOverlayOperator& operator=(const ZEOPolyBodyOverlayOperator&) = delete;

  // The tolerance in the options replaces the one given before.
  void SetOptions(const ZEOPolyBodyOverlayOptions& options) { _options = options; }
  // Observers get operands by their order, counted from 1.
  void AddOperand(ZEOPolyBody* body, const ZEOMathTransformation* transformation = nullptr, int index = 0);
  void SetProgressCallback(ZEOProgressCallbackAdapter* callback) { _callback = callback; }

 protected:
  explicit ZEOPolyBodyOverlayOperator(const ZEOPolyBodyOverlayOptions& options);
  explicit ZEOPolyBodyOverlayOperator(double tolerance);
  ~ZEOPolyBodyOverlayOperator();

  int GetNbOperands() const { return static_cast<int>(_operands.size()); }
  // Return an arrangement of all operands, or of the first ones, which still has to be arranged. Null if an operand is
  // missing.
  std::unique_ptr<ZEOPolyArrangement> MakeArrangement() const;
  std::unique_ptr<ZEOPolyArrangement> MakeArrangement(int nbOperands) const;

  ZEOPolyBodyOverlayOptions _options;

 private:
  struct Operand {
    ZEOPolyBody* body;
    const ZEOMathTransformation* transformation;
  };

  std::vector<Operand> _operands;
  ZEOProgressCallbackAdapter* _callback = nullptr;
};
