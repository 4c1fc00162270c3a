// Registers the objects of this library while it is loaded.

#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "framework/ZEOQDPolyTopOpFactory.h"
#include "published/ZEOQDPolyOperItfBldr.h"

namespace {

// The replay object behind the interface by which the dictionary knows it. Forwards all calls.
class StreamFactoryTie : public ZEOIKVXStreamFactory {
 public:
  // The calls below use _Replay without testing it, so the replay must not be null.
  // CreateStreamFactory tests it before it creates a tie.
  explicit StreamFactoryTie(ZEORef<ZEOExtKVXReplay> replay) : _Replay(std::move(replay)) {}

  const char* GetShortName() override { return _Replay->GetShortName(); }
  unsigned char GetRecording() override { return _Replay->GetRecording(); }
  void SetRecording(unsigned char recording) override { _Replay->SetRecording(recording); }
  unsigned char GetReplaying() override { return _Replay->GetReplaying(); }
  void SetReplaying(unsigned char replaying) override { _Replay->SetReplaying(replaying); }
  const char* GetOperatorString() override { return _Replay->GetOperatorString(); }
  char* GetLibraryName(const char* operatorId, int level, char*& name) override {
    return _Replay->GetLibraryName(operatorId, level, name);
  }
  int AppendOperatorIds(int level, ZEOListValZEOString& ids) override { return _Replay->AppendOperatorIds(level, ids); }
  HRESULT WriteOperator(ZEOKVXStream& stream, ZEOKVXOperator& recorded) override {
    return _Replay->WriteOperator(stream, recorded);
  }
  ZEOKVXOperator* ReadOperator(ZEOKVXStream& stream) override { return _Replay->ReadOperator(stream); }
  ZEOExtKVXReplay* GetKVXExtension() override { return _Replay->GetKVXExtension(); }

 private:
  // Holds a reference for as long as the tie exists, so the replay object can't go away under a
  // caller who has only the interface.
  ZEORef<ZEOExtKVXReplay> _Replay;
};

ZEOBaseUnknown* CreateReplayObject() { return new ZEOQDPolyTopOpFactory; }

// Ties the given object to the interface, or a new factory if the object is null. An object that
// is no ZEOExtKVXReplay makes the cast null, and the result is then null instead of a tie that has
// nothing to forward to.
ZEOBaseUnknown* CreateStreamFactory(ZEOBaseUnknown* object) {
  auto replay = object ? ZEORef<ZEOExtKVXReplay>::Share(dynamic_cast<ZEOExtKVXReplay*>(object))
                       : ZEORef<ZEOExtKVXReplay>(new ZEOQDPolyTopOpFactory);
  return replay ? new StreamFactoryTie(std::move(replay)) : nullptr;
}

ZEOOMModule* RegisterReplayObject(ZEOOMModule& module) {
  // The text equals the class name that ZEOQDPolyTopOpFactory::StaticMetaObject gives.
  ZEOFillDictionary::RegisterFunctionCreation("ZEOQDPolyTopOpFactory", CreateReplayObject);
  return &module;
}

ZEOOMModule* RegisterStreamFactory(ZEOOMModule& module) {
  ZEOFillDictionary::Register(ZEOQDPolyTopOpFactory::StaticMetaObject(), "ZEOIKVXStreamFactory", CreateStreamFactory);
  return &module;
}

ZEOOMModule* RegisterBuilder(ZEOOMModule& module) {
  ZEOQDPolyRegisterOperItfBldr();
  return &module;
}

constexpr int LibraryNumber = 53;
// Nothing reads this constant: it is there for the call that initialises it. Objects of one source
// file are initialised in the order of their definitions, so the library number is declared before
// the module below is constructed with its registering functions.
const int loading = ZEOKVXDeclareLibraryLoading(LibraryNumber);
const ZEOOMModule library{RegisterReplayObject, RegisterStreamFactory, RegisterBuilder};

}  // namespace
