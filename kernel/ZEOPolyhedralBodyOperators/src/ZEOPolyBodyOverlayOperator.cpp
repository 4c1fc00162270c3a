#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

ZEOPolyBodyOverlayOperator::ZEOPolyBodyOverlayOperator(const ZEOPolyBodyOverlayOptions& options) : _options(options) {}
ZEOPolyBodyOverlayOperator::ZEOPolyBodyOverlayOperator(double tolerance) { _options.SetOverlayTolerance(tolerance); }
ZEOPolyBodyOverlayOperator::~ZEOPolyBodyOverlayOperator() = default;

void ZEOPolyBodyOverlayOperator::AddOperand(ZEOPolyBody* body, const ZEOMathTransformation* transformation, int) {
  _operands.push_back({body, transformation});
}

std::unique_ptr<ZEOPolyArrangement> ZEOPolyBodyOverlayOperator::MakeArrangement() const {
  auto arrangement = std::make_unique<ZEOPolyArrangement>(_options);
  for (const Operand& operand : _operands) {
    if (!operand.body) return nullptr;
    arrangement->AddOperand(*operand.body, operand.transformation);
  }
  arrangement->SetProgressCallback(_callback);
  return arrangement;
}
