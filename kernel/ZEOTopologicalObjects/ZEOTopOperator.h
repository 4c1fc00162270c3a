#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"

class ZEOExtTopOperator;
class ZEOKVXCellTracker;
class ZEOKVXTQBScaleManager;

// Base class of the operators that create or change bodies.
class ZEO_KERNEL_API ZEOTopOperator : public ZEOKVXOperator {
  ZEO_META_CLASS(ZEOTopOperator, ZEOKVXOperator)

 public:
  ~ZEOTopOperator() override;

  int Run() override;
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const override;
  ZEOTopOperator* IsTopological() override;
  void DumpObjects(ZEOKVXOutput& out) override;

  // Returns the result of the last run, or null. The overload with a journal first copies the caller's journal into it.
  virtual ZEOBody* GetResult(ZEOKVXJournalList* journal);
  virtual ZEOBody* GetResult();
  virtual ZEOBody* GetLiveResult(ZEOKVXJournalList* journal);
  virtual ZEOBody* GetLiveResult();

  virtual void GetInputObjectsForJournal(ZEOListPtrZEOGeometry& objects);
  virtual HRESULT ReadInputBodies(ZEOListPtrZEOBody& bodies);
  virtual unsigned char HasConsistentResult();
  virtual unsigned char GivesBodyAsResult();
  virtual unsigned char GivesValidJournalAsResult();
  virtual void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration);

  virtual ZEOKVXJournalList* GetJournalForCellTracker();
  // Returns a tracker that may outlive this operator; null if tracking is disabled, or if there is no result or
  // journal. The caller releases it.
  virtual ZEOKVXCellTracker* CreateCellTracker();

  // These functions have no effect here.
  virtual void* GetContextForFastRun();
  virtual void SetVoBTool(void* tool);
  virtual void* GetVoBResults();
  virtual void SetDRepBehavior(int behavior);
  virtual void SetFailsafeMode(int mode);
  virtual int GetFailsafeMode() const;
  virtual ZEOKVXDiagnosis* GetFailsafeDiagnosis();

  ZEOExtTopOperator* GetExtensible(unsigned char create);

  void SetFreezeMode(ZEOBodyFreezeMode mode) { _FreezeMode = mode; }
  ZEOBodyFreezeMode GetFreezeMode() const { return _FreezeMode; }
  const ZEOTopData& GetTopData() const { return _TopData; }
  ZEOKVXJournalList* GetJournal() const { return _TopData.GetJournal(); }

  // Returns the declared inputs that are bodies, without nulls: first those of kind 33, then 32 and 34.
  ZEOListPtrZEOBody GetInputBodies();

  void EnableCellTracker(unsigned char on = 1) { _CellTrackerEnabled = on; }
  unsigned char IsCellTrackerEnable() const { return _CellTrackerEnabled; }

  const ZEOListPtrZEOKVXDiagnosis& GetWarning() const { return _Warnings; }
  void AppendWarning(ZEOKVXDiagnosis* warning);  // takes a reference
  void RemoveAllWarning();
  int BasicCheckJournal() { return 0; }
  void CreateManifolds() {}
  void AppendDeclarativeManifoldAgent(void*) {}

  // Reads the framework's part of a record: the declared objects of kind 33, 32 and, if requested, 34, in the order of
  // declaration, including nulls. If the manager scales, factory and objects are the scaled ones. Returns E_FAIL and a
  // null factory if the stream doesn't contain that part at this position.
  static HRESULT LoadInOutput(ZEOKVXStream& stream, ZEOGeoFactory*& factory, ZEOTopData& topData,
                              ZEOBodyFreezeMode& mode, ZEOListPtrZEOIKVXObject& inputs33,
                              ZEOListPtrZEOIKVXObject& inputs32, ZEOBody*& result, ZEOListPtrZEOIKVXObject* inputs34,
                              ZEOKVXTQBScaleManager* manager, void* fastRun = nullptr);

 protected:
  ZEOTopOperator(ZEOGeoFactory& factory, const ZEOTopData& topData, ZEOBodyFreezeMode mode,
                 ZEOExtTopOperator* implementation);

  virtual void RequireDefinitionOfInputAndOutputObjects();

  // For operators without an implementation object.
  void SetResult(ZEOBody* body) { _Result = body; }

 private:
  friend class ZEOExtTopOperator;

  ZEOTopData _TopData;
  ZEOBodyFreezeMode _FreezeMode;
  ZEOBody* _Result = nullptr;
  ZEOListPtrZEOKVXDiagnosis _Warnings;  // with one reference each
  int _FailsafeMode = 0;
  unsigned char _CellTrackerEnabled = 0;
};
