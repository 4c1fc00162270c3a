#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOSysTS/ZEOExport.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOExtKVXReplay;
class ZEOGeoFactory;
class ZEOKVXOperator;
class ZEOKVXOutput;
class ZEOKVXProgressBar;
class ZEOKVXStream;
class ZEOSoftwareConfiguration;
class ZEOTopOperator;

// Base class of the implementation objects: what an operator does, checks, dumps and records.
class ZEO_KERNEL_API ZEOExtGeoOperator : public ZEOKVXUnknown {
 public:
  virtual void BeforeRun();
  virtual void AfterRun();
  virtual const ZEOString* GetOperatorId();  // null if not known
  virtual int RunOperator() = 0;             // returns 0 on success
  // Returns whether a run that returned this code was completed, so that its outputs are recorded and compared. By
  // default only 0 is; operators whose result is a code override this.
  virtual bool IsAnswer(int code) const { return code == 0; }
  virtual ZEOGeoFactory* GetInputFactory() const;
  virtual unsigned char IsPolyOperator();
  virtual ZEOKVXProgressBar* GetProgressBar();

  // Returns the replay object of the operator, owned by the caller, and two numbers that its loader receives again.
  // Null if the operator can't be recorded.
  virtual ZEOExtKVXReplay* IsRecordableExt(short& level, short& version);

  // Dumps contain exactly the texts of the operators; the base classes write nothing.
  virtual void DumpExt(ZEOKVXOutput& out);
  virtual void DumpOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& out, int version);
  virtual void DumpOutputExt(ZEOKVXOutput& out);
  virtual void DumpOutput(ZEOKVXOutput& out);

  // Overrides first call this function of the base class: it writes the framework's part of the record.
  virtual void WriteInputExt(ZEOKVXStream& stream);
  virtual void WriteTopOutputExt(ZEOKVXStream& stream);
  virtual unsigned char ValidateTopOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version);
  virtual int CheckInputExt(ZEOKVXOutput& out);
  virtual int CheckOutputExt(ZEOKVXOutput& out);
  virtual void WriteOutputExt(ZEOKVXStream& stream);
  virtual unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version);

  virtual ZEOTopOperator* GetTopOperator() const;

  // The operator to which this object belongs; not counted.
  void SetOperator(ZEOKVXOperator* owner) { _Operator = owner; }
  ZEOKVXOperator* GetOperator() const { return _Operator; }

  // Sets the configuration of an operator, which takes a reference to it. The mode has no effect.
  static void SetConfig(ZEOKVXOperator* owner, ZEOSoftwareConfiguration* configuration, int mode);

  // Sets the caller's progress bar, and the part of it, in percent, that this run may fill.
  void SetParentProgressBar(ZEOKVXProgressBar* bar, double start, double end);
  void GetProgressShare(double& start, double& end) const;

 protected:
  ZEOExtGeoOperator();
  ~ZEOExtGeoOperator() override;

  // Writes what precedes an operator's own fields; nothing for geometric operators.
  virtual void WriteFrameworkInputs(ZEOKVXStream& stream);

 private:
  ZEOKVXOperator* _Operator = nullptr;
  ZEOKVXProgressBar* _ParentBar = nullptr;
  double _ShareStart = 0.0;
  double _ShareEnd = 100.0;
};
