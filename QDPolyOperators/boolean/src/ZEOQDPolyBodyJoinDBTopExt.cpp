/*
 * Joins the operands with the decimate builder in place of the usual join. The builder numbers the
 * cells it is given; one observer notes for each number the cell and the journal of its operand,
 * and the other uses these notes to record the images when the result is built. Checking and
 * finishing the result is left to the base class.
 */
#include "ZEOQDPolyBodyJoinDBTopExt.h"

#include <unordered_map>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyJoinDecimateBuilder.h"

namespace {

using Builder = ZEOPolyBodyJoinDecimateBuilder;

struct Source {
  ZEOQDPolyOperBodyJournal* journal;
  ZEOPolyCell* cell;
};
using Sources = std::unordered_map<int, Source>;  // by the builder's number

// Records the cells of one operand.
class InputObserver : public Builder::InputCellObserver {
 public:
  InputObserver(ZEOQDPolyOperBodyJournal& journal, Sources& sources) : _Journal(journal), _Sources(sources) {}
  // If a number is reported again, the later cell replaces the earlier one.
  void OnInputCell(ZEOPolyCell& cell, int id) override { _Sources[id] = {&_Journal, &cell}; }

 private:
  ZEOQDPolyOperBodyJournal& _Journal;
  Sources& _Sources;
};

// Records the images of the operands' cells in their journals.
class OutputObserver : public Builder::OutputCellObserver {
 public:
  explicit OutputObserver(const Sources& sources) : _Sources(sources) {}
  void OnOutputCell(int id, ZEOPolyCell& cell) override {
    const auto source = _Sources.find(id);
    if (source == _Sources.end()) {
      // These cells come from no operand, and `BuildJoinedBody` is told so.
      withoutOrigin.Append(&cell);
    } else {
      source->second.journal->AppendImagePolyCell(cell, *source->second.cell, 0, 0, 0, 0);
    }
  }

  ZEORawCollPV withoutOrigin;

 private:
  const Sources& _Sources;
};

}  // namespace

int ZEOQDPolyBodyJoinDBTopExt::RunOperator() {
  // This join can't tell which operands are connected. With the option off,
  // `GetListOfConnexionCells` fails and doesn't return empty lists.
  options.checksConnectivity = false;
  Clear();
  Builder builder;
  builder.DoStitching(true, options.joinTolerance);

  // Shared by the observers of the operands, as one builder numbers the cells of them all.
  Sources sources;
  for (ZEOBody* operand : _Operands) {
    ZEOPolyBody* polyBody = nullptr;
    ZEOQDPolyOperBodyJournal* journal = nullptr;
    if (!PreparePolyBodyOperand(*operand, ReportsDeletions, ReportsModifications, polyBody, journal)) {
      return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
    }
    InputObserver observer(*journal, sources);
    if (builder.AddPolyBody(polyBody, nullptr, &observer) < 0) return E_FAIL;
  }
  OutputObserver observer(sources);
  ZEORef<ZEOPolyBody> polyResult;
  if (builder.BuildPolyBody(polyResult.Out(), &observer) < 0) return E_FAIL;
  // The closedness must be known first, as it decides whether `BuildJoinedBody` makes volumes.
  return CheckClosedness(*polyResult) < 0 ? E_FAIL : BuildJoinedBody(*polyResult, observer.withoutOrigin);
}

void ZEOQDPolyBodyJoinDBTopExt::DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) {
  // Skips the version of the direct base class, which would also add the operands.
  ZEOQDPolyWrappingOperTopExt::DeclareInputBodiesWithPersistentMeshes(bodies);
}
