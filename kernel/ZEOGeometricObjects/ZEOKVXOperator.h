#pragma once

#include "ZEOMathematics/ZEOKVXVirtual.h"
#include "ZEOSysTS/ZEOExport.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOExtGeoOperator;
class ZEOGeoFactory;
class ZEOKVXOutput;
class ZEOKVXStream;
class ZEOSoftwareConfiguration;
class ZEOTopOperator;

// Base class of all operators: the thin object that callers create, configure, run and delete. The work is done by its
// implementation object, to which it holds the initial reference. Small operators have none and do the work in
// `RunOperator`.
class ZEO_KERNEL_API ZEOKVXOperator : public ZEOKVXVirtual {
  ZEO_META_CLASS(ZEOKVXOperator, ZEOKVXVirtual)

 public:
  // Return values of all checks.
  static constexpr int CheckOK = 0;
  static constexpr int CheckWarning = 1;
  static constexpr int CheckError = 2;

  ZEOKVXOperator(const ZEOKVXOperator&) = delete;
  ZEOKVXOperator& operator=(const ZEOKVXOperator&) = delete;
  ~ZEOKVXOperator() override;

  // Prepares the run, records it if recording is on, and returns the code of `RunOperator`. A thrown error is passed on
  // to the caller after `AfterRun` of the implementation object.
  virtual int Run();
  // Returns whether any operator is running on this thread. If so, the inputs of a new operator may have been made by
  // the running one.
  static bool IsAnyRunning();

  virtual const ZEOString* GetOperatorId();
  virtual void EnableInterrupt(unsigned char on);
  virtual ZEOSoftwareConfiguration* GetSoftwareConfiguration() const;
  virtual ZEOTopOperator* IsTopological();

  virtual void Dump(ZEOKVXOutput& out);
  virtual int CheckInput(ZEOKVXOutput& out);
  virtual void WriteInput(ZEOKVXStream& stream);
  virtual void DumpOutput(ZEOKVXStream& reference, ZEOKVXOutput& out, int version);
  virtual void DumpOutput(ZEOKVXOutput& out);
  virtual int CheckOutput(ZEOKVXOutput& out);
  virtual void WriteOutput(ZEOKVXStream& stream);
  virtual unsigned char ValidateOutput(ZEOKVXStream& reference, ZEOKVXOutput& report, int version);
  virtual void DumpObjects(ZEOKVXOutput& out);
  virtual unsigned char IsRecordable();

  // Returns the implementation object, or null: it is never created later.
  ZEOExtGeoOperator* GetExtensible(unsigned char create);
  ZEOExtGeoOperator* RequireExtensible() { return GetExtensible(1); }

  ZEOGeoFactory* GetFactory() const { return _Factory; }
  void DefineFactory(ZEOGeoFactory* factory) { _Factory = factory; }
  void SetOperatorId(const ZEOString& id) { _OperatorId = id; }

  // Values that are only stored for the caller.
  void SetResultStatus(int status, int value);
  int GetResultStatus() const { return _ResultStatus; }
  void SetWarningMode(int mode) { _WarningMode = mode; }
  int GetWarningMode() const { return _WarningMode; }
  int GetSessionIdentifier() const { return 0; }
  int GetNumberOfReplay() const { return 0; }

 protected:
  ZEOKVXOperator(ZEOGeoFactory& factory, ZEOExtGeoOperator* implementation);

  virtual int RunOperator() = 0;

 private:
  friend class ZEOExtGeoOperator;

  ZEOGeoFactory* _Factory;
  ZEOGeoFactory& _FactoryAtFirst;  // keeps its objects as long as the operator exists
  ZEOExtGeoOperator* _Implementation;
  ZEOSoftwareConfiguration* _Configuration = nullptr;
  ZEOString _OperatorId;
  int _ResultStatus = 0;
  int _WarningMode = 0;
};
