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

// Base of all operators: the thin object that callers create, configure, run and delete.
// The work is done by its implementation object, on which it holds the one reference that came with it; small operators
// have none and do the work in RunOperator themselves.
class ZEO_KERNEL_API ZEOKVXOperator : public ZEOKVXVirtual {
  ZEO_META_CLASS(ZEOKVXOperator, ZEOKVXVirtual)

 public:
  // Answers of all checks.
  static constexpr int CheckOK = 0;
  static constexpr int CheckWarning = 1;
  static constexpr int CheckError = 2;

  ZEOKVXOperator(const ZEOKVXOperator&) = delete;
  ZEOKVXOperator& operator=(const ZEOKVXOperator&) = delete;
  ~ZEOKVXOperator() override;

  // Prepares, records when recording is on, and calls RunOperator, whose code is the answer. A thrown error goes
  // through to the caller after the implementation object was told of the end.
  virtual int Run();
  // Whether any operator runs on this thread. What operators get then may be made by another one.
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

  // The implementation object, or null: nothing creates one later.
  ZEOExtGeoOperator* GetExtensible(unsigned char create);
  ZEOExtGeoOperator* RequireExtensible() { return GetExtensible(1); }

  ZEOGeoFactory* GetFactory() const { return _Factory; }
  void DefineFactory(ZEOGeoFactory* factory) { _Factory = factory; }
  void SetOperatorId(const ZEOString& id) { _OperatorId = id; }

  // Values that are kept for the caller.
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
  ZEOGeoFactory& _FactoryAtFirst;  // It keeps its objects as long as the operator lives.
  ZEOExtGeoOperator* _Implementation;
  ZEOSoftwareConfiguration* _Configuration = nullptr;
  ZEOString _OperatorId;
  int _ResultStatus = 0;
  int _WarningMode = 0;
};
