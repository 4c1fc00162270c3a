#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOExtGeoOperator.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"

class ZEOKVXTQBScaleManager;

// The kinds under which an operator declares its inputs. A loader gets back one list for each kind.
inline constexpr ZEOTopCheckJournalType ZEOReadInput = 32;     // The run only reads its cells.
inline constexpr ZEOTopCheckJournalType ZEOChangedInput = 33;  // The run changes or reuses its cells.
inline constexpr ZEOTopCheckJournalType ZEOFurtherInput = 34;  // Any other object that the run needs.

// Base of the implementation objects of topological operators.
class ZEO_KERNEL_API ZEOExtTopOperator : public ZEOExtGeoOperator {
 public:
  // Forgets result and complete journal of the run before and removes neither: the caller may still use them. What the
  // caller gives stays his own, also when the result will use it.
  void BeforeRun() override;
  ZEOTopOperator* GetTopOperator() const override;

  // A summary of the result body, and its comparison with the body of a new run.
  void WriteTopOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateTopOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

  virtual void SetTopData(const ZEOTopData& topData);
  const ZEOTopData& GetTopData() const { return _TopData; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _TopData.GetSoftwareConfiguration(); }
  ZEOKVXJournalList* GetJournal() const { return _TopData.GetJournal(); }

  // Hands the result over or, with null, forgets it; removes nothing.
  void SetResult(ZEOBody* body) { _Result = body; }
  virtual ZEOBody* GetResult();

  // The journal that cell trackers read; one reference is taken on it. Without it they read the caller's.
  void SetJournalComplet(ZEOKVXJournalList* journal);
  unsigned char IsJournalComplet() const { return _CompleteJournal ? 1 : 0; }
  virtual ZEOKVXJournalList* GetJournalForCellTracker();

  ZEOKVXTQBScaleManager* GetKVXTQBScaleManager() const { return _ScaleManager.get(); }

  // An override declares the operator's inputs with the calls below, then calls this one. The lists are emptied before
  // each call.
  virtual void RequireDefinitionOfInputAndOutputObjects();
  // Null objects keep their place: loaders count positions.
  void AddInputBody(ZEOBody* body, ZEOTopCheckJournalType kind);
  void AddInputObject(ZEOIKVXObject* object, ZEOTopCheckJournalType kind);
  void AddInputObjects(const ZEOListPtrZEOIKVXObject& objects, ZEOTopCheckJournalType kind);

  // The inputs as they are declared now, in the order of declaration.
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

// Gives a replayed operator the manager with which its record was scaled, and the manager to the operator. Without
// implementation object the manager is deleted.
ZEO_KERNEL_API void SetKVXTQBScaleManager(ZEOKVXOperator* replayed, ZEOKVXTQBScaleManager* manager);
