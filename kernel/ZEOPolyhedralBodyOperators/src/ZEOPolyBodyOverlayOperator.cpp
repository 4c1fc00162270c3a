/*
 * Keeps the operands and options that the overlay operators share, and makes a fresh arrangement
 * from them on request.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

ZEOPolyBodyOverlayOperator::ZEOPolyBodyOverlayOperator(const ZEOPolyBodyOverlayOptions& options) : _options(options) {}
ZEOPolyBodyOverlayOperator::ZEOPolyBodyOverlayOperator(double tolerance) { _options.SetOverlayTolerance(tolerance); }
ZEOPolyBodyOverlayOperator::~ZEOPolyBodyOverlayOperator() = default;

void ZEOPolyBodyOverlayOperator::AddOperand(ZEOPolyBody* body, const ZEOMathTransformation* transformation, int) {
  // A null body is accepted here and only makes MakeArrangement fail. The unnamed number is
  // ignored: the order of calls decides the operand's index.
  _operands.push_back({body, transformation});
}

std::unique_ptr<ZEOPolyArrangement> ZEOPolyBodyOverlayOperator::MakeArrangement() const {
  return MakeArrangement(GetNbOperands());
}
// Takes only the first nbOperands operands, which must not exceed the number added.
std::unique_ptr<ZEOPolyArrangement> ZEOPolyBodyOverlayOperator::MakeArrangement(int nbOperands) const {
  auto arrangement = std::make_unique<ZEOPolyArrangement>(_options);
  for (int i = 0; i < nbOperands; ++i) {
    if (!_operands[i].body) return nullptr;
    arrangement->AddOperand(*_operands[i].body, _operands[i].transformation);
  }
  arrangement->SetProgressCallback(_callback);
  return arrangement;
}
