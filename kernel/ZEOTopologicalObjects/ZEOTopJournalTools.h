#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"

class ZEOKVXOutput;

// Finds images and origins of cells between an input and the result of an operator. It reads a copy of the operator's
// complete journal, so it may outlive operator and journal. Created by `CreateCellTracker` of the operator.
class ZEO_KERNEL_API ZEOKVXCellTracker : public ZEOKVXUnknown {
 public:
  static ZEOKVXCellTracker* New(const ZEOKVXJournalList& journal);

  // Return only cells of the requested body, each once. A cell that is in both bodies and in no item is returned
  // itself. Returns 0 if there are any, 1 if there are none, and E_FAIL for a null argument.
  HRESULT GetOrigins(ZEOCell* resultCell, ZEOBody* source, ZEOBody* result, ZEOListPtrZEOCell& origins) const;
  HRESULT GetImages(ZEOCell* sourceCell, ZEOBody* source, ZEOBody* result, ZEOListPtrZEOCell& images, int = 0,
                    int = 0) const;

 protected:
  ~ZEOKVXCellTracker() override;

 private:
  ZEOKVXCellTracker();

  ZEORef<ZEOKVXJournalList> _Journal;
};

// Completes the journal of an operation that made a result from input bodies.
class ZEO_KERNEL_API ZEOPQDTopJournalTools : public ZEOKVXUnknown {
 public:
  ZEOPQDTopJournalTools(ZEOKVXJournalList& journal, ZEOBody* result);

  // Lists every object that the journal names, once.
  static void GetAllGeometries(const ZEOKVXJournalList& journal, ZEOListPtrZEOGeometry& objects);

  void AddInputBody(ZEOBody& body) { _Inputs.Append(&body); }

  // Adds an item for every face, border edge and border vertex of the result that has none: an unchanged input cell was
  // kept, an unknown one created from nothing. Reports such cells of the inputs as deleted if they have no image and
  // aren't in the result.
  HRESULT Complete();

 protected:
  ~ZEOPQDTopJournalTools() override;

 private:
  ZEORef<ZEOKVXJournalList> _Journal;
  ZEOBody* _Result;
  ZEOListPtrZEOBody _Inputs;
};

// Returns null without a journal. The caller releases it.
ZEO_KERNEL_API ZEOPQDTopJournalTools* ZEOPQDCreateTopJournalTools(ZEOKVXJournalList* journal, ZEOBody* result);

// Checks that the journal of the top data explains how the result came from the inputs.
class ZEO_KERNEL_API ZEOTopCheckJournal {
 public:
  ZEOTopCheckJournal(ZEOBody* result, const ZEOTopData& topData, ZEOKVXOutput& report);

  void AddInput(ZEOBody* body, ZEOTopCheckJournalType type);
  // Throws a `ZEOError` if a cell of the result is neither in an item nor in an input, or if a source isn't in any
  // input; the report names these cells.
  void Run();

 private:
  ZEOBody* _Result;
  ZEOTopData _TopData;
  ZEOKVXOutput& _Report;
  ZEOListPtrZEOBody _Inputs;
};
