#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEODictionary.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOGeoFactory;
class ZEOKVXOperator;
class ZEOKVXOrmModel;
class ZEOKVXOutput;
class ZEOKVXStream;

// Rebuilds an operator from its record: exported by the operator's library as "ZEOLoad" + operator id. It answers the
// operator, not run, or null for a record that it does not know. The two numbers are those of IsRecordableExt.
using ZEOKVXLoader = ZEOKVXOperator* (*)(ZEOKVXStream& stream, short level, short version);

// The replay object of an operator: says where its loader lives, writes its record and reads it back.
// One that reads a record also carries that replay, until the last user of the stream lets go of it.
class ZEO_KERNEL_API ZEOExtKVXReplay : public ZEOBaseUnknown {
 public:
  ZEOExtKVXReplay();

  static const ZEOOMMetaClass& StaticMetaObject();
  const ZEOOMMetaClass& GetMetaObject() const override;

  virtual const char* GetShortName();
  virtual unsigned char GetRecording() { return _Recording; }
  virtual void SetRecording(unsigned char recording) { _Recording = recording; }
  virtual unsigned char GetReplaying() { return _Replaying; }
  virtual void SetReplaying(unsigned char replaying) { _Replaying = replaying; }
  virtual const char* GetOperatorString();  // id of the operator last written or read

  // The library that exports the loaders, in a new text that the caller deletes with delete[]; null when unknown.
  virtual char* GetLibraryName(const char* operatorId, int level, char*& name);
  virtual int AppendOperatorIds(int level, ZEOListValZEOString& ids);

  // 1 when the operator cannot be recorded.
  virtual HRESULT WriteOperator(ZEOKVXStream& stream, ZEOKVXOperator& recorded);
  // The operator, not run, or null. The objects that it works on belong to the stream, which must outlive it.
  virtual ZEOKVXOperator* ReadOperator(ZEOKVXStream& stream);
  // No when the operator last read has none: a linker leaves out libraries of which a program uses nothing.
  bool HasLoader() const { return _HasLoader; }
  virtual ZEOExtKVXReplay* GetKVXExtension();

  // Told by loaders that rebuild the operator in another factory than the recorded one; a replay doesn't need it.
  void EnableCellTracker(unsigned char) {}
  ZEOGeoFactory* GetValidateDefinition() const { return nullptr; }

  // Takes over the caller's reference on a model that a loader has read, until the replay ends.
  void AddToolsToDelete(ZEOKVXOrmModel* model);

  // Of the record that was read: the second number of IsRecordableExt, and the freeze mode, which the rebuilt operator
  // gets.
  short GetRecordVersion() const { return _RecordVersion; }
  void SetFreezeMode(int mode) { _FreezeMode = mode; }

 protected:
  ~ZEOExtKVXReplay() override;

 private:
  ZEOColl<ZEOKVXOrmModel*> _Models;
  ZEOString _OperatorId;
  bool _HasLoader = true;
  short _RecordVersion = 0;
  int _FreezeMode = 0;
  unsigned char _Recording = 0;
  unsigned char _Replaying = 0;
};

// The replay object as an interface of the object dictionary.
class ZEO_KERNEL_API ZEOIKVXStreamFactory : public ZEOBaseUnknown {
 public:
  virtual const char* GetShortName() = 0;
  virtual unsigned char GetRecording() = 0;
  virtual void SetRecording(unsigned char recording) = 0;
  virtual unsigned char GetReplaying() = 0;
  virtual void SetReplaying(unsigned char replaying) = 0;
  virtual const char* GetOperatorString() = 0;
  virtual char* GetLibraryName(const char* operatorId, int level, char*& name) = 0;
  virtual int AppendOperatorIds(int level, ZEOListValZEOString& ids) = 0;
  virtual HRESULT WriteOperator(ZEOKVXStream& stream, ZEOKVXOperator& recorded) = 0;
  virtual ZEOKVXOperator* ReadOperator(ZEOKVXStream& stream) = 0;
  virtual ZEOExtKVXReplay* GetKVXExtension() = 0;
};

// What a geometry factory says of its records. One object serves all factories: a replay is reached through its stream.
class ZEO_KERNEL_API ZEOKVXContainer {
 public:
  static ZEOKVXContainer* GetContainer(ZEOGeoFactory* factory, int kind);

  void SetExtKVXReplay(ZEOExtKVXReplay*) {}
};

// In between, every outermost run on any thread writes a record "<id>_<number>.KVXReplay" into the folder. E_FAIL, and
// none is written, when the folder is missing or can't be written to. A later write that fails loses its record, never
// the run.
ZEO_KERNEL_API HRESULT ZEOKVXStartRecording(const ZEOUnicodeString& folder);
ZEO_KERNEL_API void ZEOKVXStopRecording();

// Records the inputs as they are now, without a run. 1 when the operator cannot be recorded.
ZEO_KERNEL_API HRESULT ZEOKVXWriteRecord(ZEOKVXOperator& recorded, const ZEOUnicodeString& path);

// Loads and runs the operator of a record, and compares its outputs with the recorded ones: 0 equal or nothing to
// compare, 1 different, E_FAIL when the record cannot be read or the run fails.
ZEO_KERNEL_API HRESULT ZEOKVXReplayRecord(const ZEOUnicodeString& path, ZEOKVXOutput& report);
