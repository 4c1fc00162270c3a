#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDOperator.h"

class ZEOKVXCellTracker;

// An operator whose result is a body.
class ZEO_KERNEL_API ZEOIPQDTopOperator : public ZEOIPQDOperator {
 public:
  ZEOIPQDTopOperator* IsTopological() override;

  // Return the body of the last run, or null if there is none. It belongs to the caller.
  virtual ZEOBody* GetResult(ZEOKVXJournalList* journal);
  virtual ZEOBody* GetResult();
  virtual void SetFreezeMode(ZEOBodyFreezeMode mode);
  virtual ZEOBodyFreezeMode GetFreezeMode() const;
  // Returns the journal of the top data, which may be null.
  virtual ZEOKVXJournalList* GetJournal() const;
  virtual void GetInputObjectsForJournal(ZEOListPtrZEOGeometry& objects);
  virtual unsigned char HasConsistentResult();
  virtual const ZEOTopData& GetTopData() const;
  virtual void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration);
  virtual const ZEOListPtrZEOKVXDiagnosis& GetWarning() const;
  virtual void AppendWarning(ZEOKVXDiagnosis* warning);
  virtual void RemoveAllWarning();
  virtual int BasicCheckJournal();
  virtual unsigned char GivesBodyAsResult();
  virtual unsigned char GivesValidJournalAsResult();
  virtual void CreateManifolds();
  virtual void AppendDeclarativeManifoldAgent(void* agent);
  virtual ZEOBody* GetLiveResult(ZEOKVXJournalList* journal);
  virtual ZEOBody* GetLiveResult();
  virtual void* GetContextForFastRun();
  virtual void EnableCellTracker(unsigned char on = 1);
  virtual unsigned char IsCellTrackerEnable() const;
  virtual ZEOKVXCellTracker* CreateCellTracker();
  virtual void SetVoBTool(void* tool);
  virtual void* GetVoBResults();
  virtual void SetDRepBehavior(int behavior);
  virtual void SetFailsafeMode(int mode);
  virtual int GetFailsafeMode() const;
  virtual ZEOKVXDiagnosis* GetFailsafeDiagnosis();
  virtual HRESULT ReadInputBodies(ZEOListPtrZEOBody& bodies);

 protected:
  ~ZEOIPQDTopOperator() override;
};
