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

// Rebuilds an operator from its record. The operator's library exports it as "ZEOLoad" + operator id. Returns the
// operator without running it, or null if it doesn't know the record. The two numbers are those of `IsRecordableExt`.
using ZEOKVXLoader = ZEOKVXOperator* (*)(ZEOKVXStream& stream, short level, short version);

// The replay object of an operator: names the library with its loader, writes its record and reads it back. An object
// that reads a record also represents that replay, until the last user of the stream releases it.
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

  // Returns the library that exports the loaders, in a new string that the caller deletes with `delete[]`; null if
  // unknown.
  virtual char* GetLibraryName(const char* operatorId, int level, char*& name);
  virtual int AppendOperatorIds(int level, ZEOListValZEOString& ids);

  // Returns 1 if the operator can't be recorded.
  virtual HRESULT WriteOperator(ZEOKVXStream& stream, ZEOKVXOperator& recorded);
  // Returns the operator without running it, or null. The objects on which it works belong to the stream, which must
  // outlive it.
  virtual ZEOKVXOperator* ReadOperator(ZEOKVXStream& stream);
  // Returns false if no loader was found for the operator read last: linkers leave out libraries from which a program
  // uses nothing.
  bool HasLoader() const { return _HasLoader; }
  virtual ZEOExtKVXReplay* GetKVXExtension();

  // Called by loaders that rebuild the operator in a factory other than the recorded one; replays don't need it.
  void EnableCellTracker(unsigned char) {}
  ZEOGeoFactory* GetValidateDefinition() const { return nullptr; }

  // Takes over the caller's reference to a model that a loader has read, and releases it at the end of the replay.
  void AddToolsToDelete(ZEOKVXOrmModel* model);

  // Data of the record that was read: the second number of `IsRecordableExt`, and the freeze mode, which is passed to
  // the rebuilt operator.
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

// The interface of the replay object in the object dictionary.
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

// Access to the records of a geometry factory. One object serves all factories, since a replay is found through its
// stream.
class ZEO_KERNEL_API ZEOKVXContainer {
 public:
  static ZEOKVXContainer* GetContainer(ZEOGeoFactory* factory, int kind);

  void SetExtKVXReplay(ZEOExtKVXReplay*) {}
};

// Between these calls, every outermost run on any thread writes a record "<id>_<number>.KVXReplay" to the folder.
// Returns E_FAIL and records nothing if the folder is missing or not writable. If a later write fails, only its record
// is lost, never the run.
ZEO_KERNEL_API HRESULT ZEOKVXStartRecording(const ZEOUnicodeString& folder);
ZEO_KERNEL_API void ZEOKVXStopRecording();

// Records the present inputs without a run. Returns 1 if the operator can't be recorded.
ZEO_KERNEL_API HRESULT ZEOKVXWriteRecord(ZEOKVXOperator& recorded, const ZEOUnicodeString& path);

// Loads and runs the operator of a record, and compares its outputs with the recorded ones. Returns 0 if they are equal
// or there is nothing to compare, 1 if they differ, and E_FAIL if the record can't be read or the run fails.
ZEO_KERNEL_API HRESULT ZEOKVXReplayRecord(const ZEOUnicodeString& path, ZEOKVXOutput& report);
