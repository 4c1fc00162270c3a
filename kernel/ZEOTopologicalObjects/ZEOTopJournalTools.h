#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"

class ZEOKVXOutput;

// Images and origins of cells between an input and the result of an operator, read from a copy of its complete journal:
// it outlives operator and journal. `CreateCellTracker` of the operator makes it.
class ZEO_KERNEL_API ZEOKVXCellTracker : public ZEOKVXUnknown {
 public:
  static ZEOKVXCellTracker* New(const ZEOKVXJournalList& journal);

  // Only cells of the body asked for, each once. A cell that is in both bodies and in no item is its own answer.
  // 0 with cells, 1 without, E_FAIL for a null argument.
  HRESULT GetOrigins(ZEOCell* resultCell, ZEOBody* source, ZEOBody* result, ZEOListPtrZEOCell& origins) const;
  HRESULT GetImages(ZEOCell* sourceCell, ZEOBody* source, ZEOBody* result, ZEOListPtrZEOCell& images, int = 0,
                    int = 0) const;

 protected:
  ~ZEOKVXCellTracker() override;

 private:
  ZEOKVXCellTracker();

  ZEORef<ZEOKVXJournalList> _Journal;
};

// Completes the journal of an operation between input bodies and a result.
class ZEO_KERNEL_API ZEOPQDTopJournalTools : public ZEOKVXUnknown {
 public:
  ZEOPQDTopJournalTools(ZEOKVXJournalList& journal, ZEOBody* result);

  // Every object that the journal names, once.
  static void GetAllGeometries(const ZEOKVXJournalList& journal, ZEOListPtrZEOGeometry& objects);

  void AddInputBody(ZEOBody& body) { _Inputs.Append(&body); }

  // Gives an item to every face and every border edge or vertex of the result that has none (an unchanged input cell is
  // kept, an unknown one created from nothing), and reports such cells of the inputs deleted that are in no result and
  // have no image.
  HRESULT Complete();

 protected:
  ~ZEOPQDTopJournalTools() override;

 private:
  ZEORef<ZEOKVXJournalList> _Journal;
  ZEOBody* _Result;
  ZEOListPtrZEOBody _Inputs;
};

// Null without journal. The caller releases it.
ZEO_KERNEL_API ZEOPQDTopJournalTools* ZEOPQDCreateTopJournalTools(ZEOKVXJournalList* journal, ZEOBody* result);

// Checks that the journal of the top data explains a result body by the inputs.
class ZEO_KERNEL_API ZEOTopCheckJournal {
 public:
  ZEOTopCheckJournal(ZEOBody* result, const ZEOTopData& topData, ZEOKVXOutput& report);

  void AddInput(ZEOBody* body, ZEOTopCheckJournalType type);
  // Throws a `ZEOError` when a cell of the result is in no item and no input, or a source is in no input; the report
  // names them.
  void Run();

 private:
  ZEOBody* _Result;
  ZEOTopData _TopData;
  ZEOKVXOutput& _Report;
  ZEOListPtrZEOBody _Inputs;
};
