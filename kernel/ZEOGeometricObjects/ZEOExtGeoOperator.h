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

// Base of the implementation objects: what an operator does, checks, dumps and records.
class ZEO_KERNEL_API ZEOExtGeoOperator : public ZEOKVXUnknown {
 public:
  virtual void BeforeRun();
  virtual void AfterRun();
  virtual const ZEOString* GetOperatorId();  // null = not known
  virtual int RunOperator() = 0;             // 0 = success
  // Whether a run with that code came to an end, so that its outputs are recorded and compared. Only 0, unless the
  // operator gives its answer as a code.
  virtual bool IsAnswer(int code) const { return code == 0; }
  virtual ZEOGeoFactory* GetInputFactory() const;
  virtual unsigned char IsPolyOperator();
  virtual ZEOKVXProgressBar* GetProgressBar();

  // The replay object of the operator, owned by the caller, with the two numbers that its loader gets back.
  // Null = cannot be recorded.
  virtual ZEOExtKVXReplay* IsRecordableExt(short& level, short& version);

  // Dumps hold exactly the texts of the operators; the bases write nothing.
  virtual void DumpExt(ZEOKVXOutput& out);
  virtual void DumpOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& out, int version);
  virtual void DumpOutputExt(ZEOKVXOutput& out);
  virtual void DumpOutput(ZEOKVXOutput& out);

  // Overrides call this one by name first: it writes the framework's part of the record.
  virtual void WriteInputExt(ZEOKVXStream& stream);
  virtual void WriteTopOutputExt(ZEOKVXStream& stream);
  virtual unsigned char ValidateTopOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version);
  virtual int CheckInputExt(ZEOKVXOutput& out);
  virtual int CheckOutputExt(ZEOKVXOutput& out);
  virtual void WriteOutputExt(ZEOKVXStream& stream);
  virtual unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version);

  virtual ZEOTopOperator* GetTopOperator() const;

  // The way back to the operator; not counted.
  void SetOperator(ZEOKVXOperator* owner) { _Operator = owner; }
  ZEOKVXOperator* GetOperator() const { return _Operator; }

  // Gives an operator its configuration, on which it takes a reference. The mode changes nothing.
  static void SetConfig(ZEOKVXOperator* owner, ZEOSoftwareConfiguration* configuration, int mode);

  // The caller's progress bar and the share of it, in percent, that this run may fill.
  void SetParentProgressBar(ZEOKVXProgressBar* bar, double start, double end);
  void GetProgressShare(double& start, double& end) const;

 protected:
  ZEOExtGeoOperator();
  ~ZEOExtGeoOperator() override;

  // What stands before an operator's own fields; a geometric operator has nothing there.
  virtual void WriteFrameworkInputs(ZEOKVXStream& stream);

 private:
  ZEOKVXOperator* _Operator = nullptr;
  ZEOKVXProgressBar* _ParentBar = nullptr;
  double _ShareStart = 0.0;
  double _ShareEnd = 100.0;
};
