/*
 * Writes and reads fields of objects in a record stream, and keeps for each thread the version of
 * the record being replayed. One writer and one reader last for a whole section, because a later
 * field may refer to objects defined in an earlier one. The start of a section clears that state
 * on both sides, so the two must stay in step.
 */
#include "ZEOGeometricObjects/ZEOKVXStream.h"

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOKVXStreamVersion.h"
#include "records/ZEOKVXObjectReader.h"
#include "records/ZEOKVXObjectWriter.h"

namespace {
thread_local short replayedVersion = ZEOMathStream::CurrentVersion;
thread_local short forcedVersion = 0;
}  // namespace

// Scopes nest: with version 3 inside version 5, the inner end brings back 5, and the outer end the
// value before it.
ZEOKVXReplayedVersion::ZEOKVXReplayedVersion(short version) : _Former(replayedVersion) { replayedVersion = version; }
ZEOKVXReplayedVersion::~ZEOKVXReplayedVersion() { replayedVersion = _Former; }

// A forced version wins over that of the scope. 0 stands for none, so forcing version 0 forces
// nothing.
short ZEOKVXGetStreamVersion() { return forcedVersion ? forcedVersion : replayedVersion; }

void ZEOExtKVXReplayForceUnstreamVersion(int on, int version) {
  forcedVersion = on ? static_cast<short>(version) : short{0};
}

ZEOKVXStream::ZEOKVXStream() = default;
ZEOKVXStream::ZEOKVXStream(const ZEOUnicodeString& path, int type) : ZEOMathStream(path, type) {}

// Releases the models held by a replay before the containers are closed.
ZEOKVXStream::~ZEOKVXStream() { SetReplay(nullptr); }

void ZEOKVXStream::Rewind() {
  ZEOMathStream::Rewind();
  _Writer.reset();
  if (_Reader) _Reader->BeginSection();
}

HRESULT ZEOKVXStream::WriteGeometryK2(ZEOIKVXObject* const* objects, int count, const char* label) {
  if (HasFailed() || count < 0) return E_FAIL;
  if (!_Writer) _Writer = std::make_unique<ZEOKVXObjectWriter>();
  return WriteField(ObjectsField, label, _Writer->Write(objects, count));
}

HRESULT ZEOKVXStream::ReadGeometryK2(int count, ZEOListPtrZEOIKVXObject& objects, const char*) {
  std::string_view content;
  if (ReadField(ObjectsField, content) < 0) return E_FAIL;
  if (!_Reader) _Reader = std::make_unique<ZEOKVXObjectReader>();
  // Collects in a list of its own, so that a wrong count leaves the caller's list as it was: 3
  // objects read for a count of 2 give E_FAIL. A count of -1 accepts any number.
  ZEOListPtrZEOIKVXObject read;
  if (!_Reader->Read(content, read)) return Fail();
  if (count != -1 && count != read.Size()) return E_FAIL;
  return objects.Append(read);
}

ZEOIKVXObject* ZEOKVXStream::ReadGeometryK2(const char* label) {
  ZEOListPtrZEOIKVXObject objects;
  return ReadGeometryK2(1, objects, label) == S_OK ? objects[1] : nullptr;
}

// Reads fields that are skipped, since later fields may refer to their definitions.
void ZEOKVXStream::PassOver(Kind kind, std::string_view content) {
  if (kind != ObjectsField || _SkipsObjects) return;
  if (!_Reader) _Reader = std::make_unique<ZEOKVXObjectReader>();
  ZEOListPtrZEOIKVXObject unread;
  if (!_Reader->Read(content, unread)) Fail();
}

HRESULT ZEOKVXStream::OpenWriteSection(Kind kind) {
  _Writer.reset();
  return OpenWriteBlock(kind);
}

HRESULT ZEOKVXStream::OpenReadSection(Kind kind) {
  _SkipsObjects = true;
  // Passes over the blocks of lower kinds without reading their objects, as nothing in this
  // section refers to them.
  for (int other = RecordHeadBlock; other < kind; ++other) {
    if (OpenReadBlock(static_cast<Kind>(other)) == S_OK) CloseReadBlock();
  }
  _SkipsObjects = false;
  if (_Reader) _Reader->BeginSection();
  return OpenReadBlock(kind);
}

ZEOExtKVXReplay* ZEOKVXStream::GetReplay() const { return _Replay; }

void ZEOKVXStream::SetReplay(ZEOExtKVXReplay* replay) {
  // AddRef comes first, since setting the same replay again could otherwise destroy it at Release.
  if (replay) replay->AddRef();
  if (_Replay) _Replay->Release();
  _Replay = replay;
}

unsigned char ZEOKVXStream::CloseTogether(ZEOGeoFactory* loaded, ZEOGeoFactory* copy) {
  return ZEOKVXObjectReader::CloseTogether(loaded, copy);
}
