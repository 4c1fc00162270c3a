#pragma once

#include <memory>

#include "ZEOMathStream/ZEOMathStream.h"

class ZEOExtKVXReplay;
class ZEOKVXObjectReader;
class ZEOKVXObjectWriter;

// A stream that also holds bodies, geometry and whole factories. An object written twice comes back as one object, and
// everything below it comes along: cells, geometry, meshes, "lies on" links between recorded cells, labels and names.
//
// Objects come back with their tags in new containers, one for each recorded factory. These containers belong to the
// stream and are closed by its destructor: it outlives whatever works on them.
class ZEO_KERNEL_API ZEOKVXStream : public ZEOMathStream {
 public:
  ZEOKVXStream();
  ZEOKVXStream(const ZEOUnicodeString& path, int type);
  ~ZEOKVXStream() override;

  void Rewind() override;

  // Null entries are legal and keep their place.
  HRESULT WriteGeometryK2(ZEOIKVXObject* const* objects, int count, const char* label);
  // Appends exactly that many objects or answers E_FAIL; with -1 as many as were written.
  HRESULT ReadGeometryK2(int count, ZEOListPtrZEOIKVXObject& objects, const char* label);
  // A single object or null.
  ZEOIKVXObject* ReadGeometryK2(const char* label);

  // Blocks that stand for themselves: their objects are written anew, whatever other blocks hold. For reading, goes on
  // to the next one of that kind and leaves the objects on the way unread.
  HRESULT OpenWriteSection(Kind kind);
  HRESULT OpenReadSection(Kind kind);

  // The replay in progress or null. The stream takes a reference.
  ZEOExtKVXReplay* GetReplay() const;
  void SetReplay(ZEOExtKVXReplay* replay);

  // Has the stream that loaded the container close the copy, too. No when none did: then the copy is the caller's.
  static unsigned char CloseTogether(ZEOGeoFactory* loaded, ZEOGeoFactory* copy);

 protected:
  void PassOver(Kind kind, std::string_view content) override;

 private:
  std::unique_ptr<ZEOKVXObjectWriter> _Writer;
  std::unique_ptr<ZEOKVXObjectReader> _Reader;
  ZEOExtKVXReplay* _Replay = nullptr;
  bool _SkipsObjects = false;
};

// The version of the records that are written; while a record is replayed on this thread, the one it was written with.
ZEO_KERNEL_API short ZEOKVXGetStreamVersion();

// Makes that version the answer on this thread, until called with 0.
ZEO_KERNEL_API void ZEOExtKVXReplayForceUnstreamVersion(int on, int version);
