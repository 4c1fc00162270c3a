#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOExtGeoOperator.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"

class ZEOKVXTQBScaleManager;

// How an operator uses a declared input. Loaders get one list per kind.
inline constexpr ZEOTopCheckJournalType ZEOReadInput = 32;     // only its cells are read
inline constexpr ZEOTopCheckJournalType ZEOChangedInput = 33;  // its cells are changed or reused
inline constexpr ZEOTopCheckJournalType ZEOFurtherInput = 34;  // any other object that the run needs

// Base class of the implementation objects of topological operators.
class ZEO_KERNEL_API ZEOExtTopOperator : public ZEOExtGeoOperator {
 public:
  // Forgets the result and complete journal of the previous run without removing them, as the caller may still use
  // them. Objects passed in by the caller remain his, even if the result will use them.
  void BeforeRun() override;
  ZEOTopOperator* GetTopOperator() const override;

  // The record contains a summary of the result body, which is compared with the result of a replay.
  void WriteTopOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateTopOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

  virtual void SetTopData(const ZEOTopData& topData);
  const ZEOTopData& GetTopData() const { return _TopData; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _TopData.GetSoftwareConfiguration(); }
  ZEOKVXJournalList* GetJournal() const { return _TopData.GetJournal(); }

  // Sets the result, or forgets it if null; removes nothing.
  void SetResult(ZEOBody* body) { _Result = body; }
  virtual ZEOBody* GetResult();

  // Sets the journal that cell trackers read, and takes a reference to it. Without it they read the caller's journal.
  void SetJournalComplet(ZEOKVXJournalList* journal);
  unsigned char IsJournalComplet() const { return _CompleteJournal ? 1 : 0; }
  virtual ZEOKVXJournalList* GetJournalForCellTracker();

  ZEOKVXTQBScaleManager* GetKVXTQBScaleManager() const { return _ScaleManager.get(); }

  // An override declares the operator's inputs with the functions below, then calls this function of the base class.
  // The lists are emptied before each call.
  virtual void RequireDefinitionOfInputAndOutputObjects();
  // Null objects keep their position: loaders rely on positions.
  void AddInputBody(ZEOBody* body, ZEOTopCheckJournalType kind);
  void AddInputObject(ZEOIKVXObject* object, ZEOTopCheckJournalType kind);
  void AddInputObjects(const ZEOListPtrZEOIKVXObject& objects, ZEOTopCheckJournalType kind);

  // The inputs as currently declared, in the order of declaration.
  struct DeclaredInputs {
    ZEOListPtrZEOIKVXObject changed;
    ZEOListPtrZEOIKVXObject read;
    ZEOListPtrZEOIKVXObject further;
  };
  const DeclaredInputs& GetDeclaredInputs();

 protected:
  ZEOExtTopOperator();
  ~ZEOExtTopOperator() override;

  void WriteFrameworkInputs(ZEOKVXStream& stream) override;

 private:
  friend ZEO_KERNEL_API void SetKVXTQBScaleManager(ZEOKVXOperator* replayed, ZEOKVXTQBScaleManager* manager);

  ZEOTopData _TopData;
  ZEOBody* _Result = nullptr;
  ZEORef<ZEOKVXJournalList> _CompleteJournal;
  std::unique_ptr<ZEOKVXTQBScaleManager> _ScaleManager;
  DeclaredInputs _Inputs;
};

// Passes the manager with which the record was scaled to the replayed operator, which takes ownership. Without an
// implementation object the manager is deleted.
ZEO_KERNEL_API void SetKVXTQBScaleManager(ZEOKVXOperator* replayed, ZEOKVXTQBScaleManager* manager);
