/*
 * Joins several bodies into one and tells observers which input cells each output cell comes from,
 * by ids that run across all bodies. AddPolyBody numbers the cells and records the operand;
 * BuildPolyBody runs the join and turns each reported source back into the same id. Both rely on
 * the order of _operand, so the bodies must be added before the build.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyJoinDecimateBuilder.h"

#include <algorithm>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryJoin.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"

namespace {

// Calls `report(cell, operand, source)` for each source, or once with 0 and null if there is none.
template <class Report>
class SourceObserver : public ZEOPolyBodyNaryObserver {
 public:
  explicit SourceObserver(Report report) : _report(report) {}
  void EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources) override {
    // The iterator is rewound first, so the test for an empty list and the loop both start at the
    // first source.
    if (sources) sources->Begin();
    if (!sources || sources->End()) _report(*cell, 0, nullptr);
    for (; sources && !sources->End(); ++*sources) _report(*cell, sources->GetOperandNumber(), sources->GetCell());
  }

 private:
  Report _report;
};

}  // namespace

ZEOPolyBodyJoinDecimateBuilder::InputCellObserver::~InputCellObserver() = default;
ZEOPolyBodyJoinDecimateBuilder::OutputCellObserver::~OutputCellObserver() = default;

HRESULT ZEOPolyBodyJoinDecimateBuilder::AddPolyBody(ZEOPolyBody* body, const ZEOMathTransformation* transformation,
                                                    InputCellObserver* observer) {
  if (!body) return E_FAIL;
  const int firstId = _lastId;
  const auto add = [&](ZEOPolyCell& cell) {
    // Ids are tags shifted by the highest id so far: if _lastId is 12, the cell with tag 3 gets id
    // 15.
    const int id = firstId + cell.GetCellTag();
    _lastId = std::max(_lastId, id);
    if (observer) observer->OnInputCell(cell, id);
  };
  for (int i = 1; i <= body->GetNbVertices(); ++i) add(*body->GetVertex(i));
  for (int i = 1; i <= body->GetNbEdges(); ++i) add(*body->GetEdge(i));
  for (int i = 1; i <= body->GetNbFaces(); ++i) add(*body->GetFace(i));
  for (int i = 1; i <= body->GetNbVolumes(); ++i) add(*body->GetVolume(i));
  // firstId is kept because BuildPolyBody needs the same shift to find the id again.
  _operand.push_back({body, transformation, firstId});
  return S_OK;
}

HRESULT ZEOPolyBodyJoinDecimateBuilder::BuildPolyBody(ZEOPolyBody*& result, OutputCellObserver* observer) {
  result = nullptr;
  ZEOPolyBodyJoinOptions options;
  options.SetOverlayTolerance(_tolerance);
  ZEOPolyBodyNaryJoin join;
  join.SetOptions(options);
  for (const Operand& operand : _operand) join.AddOperand(operand.body, operand.transformation);
  SourceObserver sources([&](ZEOPolyCell& cell, int operand, const ZEOPolyCell* source) {
    // Operand numbers count from 1, hence the - 1. Id 0 means that the cell has no source. The
    // observer is dereferenced without a test because this is registered only if there is one.
    observer->OnOutputCell(source ? _operand[operand - 1].firstId + source->GetCellTag() : 0, cell);
  });
  if (observer) join.SetObserver(&sources);
  return join.Run() == S_OK ? join.GetResult(result) : E_FAIL;
}
