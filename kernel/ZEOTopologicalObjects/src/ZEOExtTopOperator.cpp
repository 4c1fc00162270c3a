/*
 * Supports recording and replaying a topological operator. Before a run, the old result is cleared
 * and the declared inputs are marked to be kept. The inputs are gathered anew on every request, by
 * a callback that sorts them into three lists, and are then streamed together with the settings
 * and the result. For the output, a summary of the result body, made of cell counts and a bounding
 * box, is written, and a replay compares its own summary with the recorded one.
 */
#include "ZEOTopologicalObjects/ZEOExtTopOperator.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"

ZEOExtTopOperator::ZEOExtTopOperator() = default;
ZEOExtTopOperator::~ZEOExtTopOperator() = default;

void ZEOExtTopOperator::BeforeRun() {
  _Result = nullptr;
  _CompleteJournal.Reset();
  // Inside another running operator, the inputs stay unmarked: just the outermost run keeps them
  // for its caller.
  if (ZEOKVXOperator::IsAnyRunning()) return;
  const DeclaredInputs& inputs = GetDeclaredInputs();
  for (const ZEOListPtrZEOIKVXObject* list : {&inputs.changed, &inputs.read, &inputs.further}) {
    for (ZEOIKVXObject* object : *list) {
      // The lists can hold null, because AddInputObject appends whatever it is given.
      if (object) object->KeepForCaller();
    }
  }
}

ZEOTopOperator* ZEOExtTopOperator::GetTopOperator() const {
  // Null means either that there is no operator yet or that it isn't topological; callers have to
  // handle both.
  return GetOperator() ? GetOperator()->IsTopological() : nullptr;
}

void ZEOExtTopOperator::SetTopData(const ZEOTopData& topData) { _TopData = topData; }
ZEOBody* ZEOExtTopOperator::GetResult() { return _Result; }

void ZEOExtTopOperator::SetJournalComplet(ZEOKVXJournalList* journal) {
  _CompleteJournal = ZEORef<ZEOKVXJournalList>::Share(journal);
}

ZEOKVXJournalList* ZEOExtTopOperator::GetJournalForCellTracker() {
  // BeforeRun drops the complete journal, so one that was set before it no longer counts and the
  // ordinary journal is used.
  return _CompleteJournal ? _CompleteJournal.Get() : GetJournal();
}

void ZEOExtTopOperator::RequireDefinitionOfInputAndOutputObjects() {}

void ZEOExtTopOperator::AddInputBody(ZEOBody* body, ZEOTopCheckJournalType kind) { AddInputObject(body, kind); }

// Any kind other than changed or read ends up in the further inputs.
void ZEOExtTopOperator::AddInputObject(ZEOIKVXObject* object, ZEOTopCheckJournalType kind) {
  (kind == ZEOChangedInput ? _Inputs.changed : kind == ZEOReadInput ? _Inputs.read : _Inputs.further).Append(object);
}

void ZEOExtTopOperator::AddInputObjects(const ZEOListPtrZEOIKVXObject& objects, ZEOTopCheckJournalType kind) {
  for (ZEOIKVXObject* object : objects) AddInputObject(object, kind);
}

const ZEOExtTopOperator::DeclaredInputs& ZEOExtTopOperator::GetDeclaredInputs() {
  // The callback below appends to these lists, so without clearing them a second call would
  // declare every input twice. The returned reference is to the member itself, and the next call
  // overwrites its content.
  _Inputs = {};
  if (ZEOTopOperator* owner = GetTopOperator()) {
    // The declaration of a topological operator takes precedence over the one of this class.
    owner->RequireDefinitionOfInputAndOutputObjects();
  } else {
    RequireDefinitionOfInputAndOutputObjects();
  }
  return _Inputs;
}

void ZEOExtTopOperator::WriteFrameworkInputs(ZEOKVXStream& stream) {
  const ZEOTopOperator* owner = GetTopOperator();
  // Copied into local variables because the stream takes the address of an array: each is written
  // as an array of one pointer.
  ZEOIKVXObject* const factory = GetInputFactory();
  ZEOIKVXObject* const result = GetResult();
  const DeclaredInputs& inputs = GetDeclaredInputs();

  stream.OpenWriteBlock(ZEOKVXStream::FrameworkInputsBlock);
  _TopData.Stream(GetInputFactory(), stream);
  stream.WriteShort("FreezeMode", static_cast<short>(owner ? owner->GetFreezeMode() : 0));
  stream.WriteGeometryK2(&factory, 1, "Factory");
  stream.WriteGeometryK2(inputs.changed.Data(), inputs.changed.Size(), "Inputs33");
  stream.WriteGeometryK2(inputs.read.Data(), inputs.read.Size(), "Inputs32");
  stream.WriteGeometryK2(inputs.further.Data(), inputs.further.Size(), "Inputs34");
  stream.WriteGeometryK2(&result, 1, "Result");
  stream.CloseWriteBlock();
}

namespace {

// What a replay compares between two results.
struct Summary {
  static constexpr const char* Names[] = {"domains", "vertices", "edges", "faces", "volumes"};

  int counts[5] = {0, 0, 0, 0, 0};
  ZEOMathBox box;

  // Without a body, all counts stay 0 and the box stays as constructed, so a missing result can be
  // written and compared, too.
  explicit Summary(const ZEOBody* body) {
    if (!body) return;
    counts[0] = body->GetNbDomains();
    for (int dimension = 0; dimension <= 3; ++dimension) {
      const ZEOListPtrZEOCell cells = body->GetCells(dimension);
      // Index 0 holds the domains, so cells are shifted by one: faces have dimension 2 and go to
      // counts[3], which matches Names[3].
      counts[dimension + 1] = cells.Size();
    }
    body->GetBoundingBox(box);
  }
};

// Returns whether both boxes are empty, or all their limits agree within the tolerance.
bool AreSameBoxes(const ZEOMathBox& a, const ZEOMathBox& b, double tolerance) {
  ZEOMathPoint low[2], high[2];
  // A negative return code marks an empty box. Its points are not compared then, which is why the
  // loop below also tests isEmpty.
  const bool isEmpty = a.GetExtremities(low[0], high[0]) < 0;
  if ((b.GetExtremities(low[1], high[1]) < 0) != isEmpty) return false;
  for (int axis = 0; axis < 3 && !isEmpty; ++axis) {
    if (std::abs(low[0].GetCoord(axis) - low[1].GetCoord(axis)) > tolerance) return false;
    if (std::abs(high[0].GetCoord(axis) - high[1].GetCoord(axis)) > tolerance) return false;
  }
  return true;
}

}  // namespace

void ZEOExtTopOperator::WriteTopOutputExt(ZEOKVXStream& stream) {
  const Summary summary(GetResult());
  // ValidateTopOutputExt reads the same names in the same order, so both have to change together.
  for (int k = 0; k < 5; ++k) stream.WriteLong(Summary::Names[k], summary.counts[k]);
  stream.WriteAdvancedBox("box", ZEOMathAABB(summary.box));
}

unsigned char ZEOExtTopOperator::ValidateTopOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int) {
  const Summary summary(GetResult());
  unsigned char isSame = 1;
  // Goes on after a difference, so that the report lists all counts that differ.
  for (int k = 0; k < 5; ++k) {
    int recorded = 0;
    reference.ReadLong(Summary::Names[k], recorded);
    if (recorded == summary.counts[k]) continue;
    isSame = 0;
    report << "Result: " << summary.counts[k] << " " << Summary::Names[k] << " instead of " << recorded << "\n";
  }

  ZEOMathAABB recorded;
  reference.ReadAdvancedBox(recorded, "box");
  ZEOMathBox expected = recorded.GetBox();
  const double ratio = _ScaleManager ? _ScaleManager->GetScaleRatio() : 1.0;
  ZEOMathPoint low, high;
  // The replay may run at another scale, so the recorded box is scaled about the origin: with a
  // ratio of 2, limits of 10 and 30 become 20 and 60. An empty box has no limits to scale and
  // stays as it is.
  if (ratio != 1.0 && expected.GetExtremities(low, high) == S_OK) expected = ZEOMathBox(ratio * low, ratio * high);
  const ZEOGeoFactory* factory = GetInputFactory();
  // Ten times the resolution of the factory, or of the default tolerance if there is no factory: a
  // resolution of 0.001 allows limits to differ by 0.01.
  const double tolerance = 10.0 * (factory ? factory->GetTolerance() : ZEOGetDefaultTolerance()).GetResolution();
  if (!AreSameBoxes(expected, summary.box, tolerance)) {
    isSame = 0;
    report << "Result: it takes up another room\n";
  }
  return isSame;
}

void SetKVXTQBScaleManager(ZEOKVXOperator* replayed, ZEOKVXTQBScaleManager* manager) {
  // Takes ownership first, so the manager is deleted if there is no operator or its implementation
  // is of another class.
  std::unique_ptr<ZEOKVXTQBScaleManager> owned(manager);
  auto* implementation = dynamic_cast<ZEOExtTopOperator*>(replayed ? replayed->GetExtensible(0) : nullptr);
  if (implementation) implementation->_ScaleManager = std::move(owned);
}
