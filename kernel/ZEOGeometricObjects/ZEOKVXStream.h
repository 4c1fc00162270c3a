#pragma once

#include <memory>

#include "ZEOMathStream/ZEOMathStream.h"

class ZEOExtKVXReplay;
class ZEOKVXObjectReader;
class ZEOKVXObjectWriter;

// A stream that also stores bodies, geometry and whole factories. An object that is written twice is read back as one
// object. Everything below it is written with it: cells, geometry, meshes, "lies on" links between recorded cells,
// labels and names.
//
// Objects are read back with their tags, into new factories: one for each recorded factory. These belong to the stream
// and are closed by its destructor, so the stream must outlive everything that works on them.
class ZEO_KERNEL_API ZEOKVXStream : public ZEOMathStream {
 public:
  ZEOKVXStream();
  ZEOKVXStream(const ZEOUnicodeString& path, int type);
  ~ZEOKVXStream() override;

  void Rewind() override;

  // Null entries are allowed and keep their position.
  HRESULT WriteGeometryK2(ZEOIKVXObject* const* objects, int count, const char* label);
  // Appends exactly `count` objects, or returns E_FAIL; -1 reads as many as were written.
  HRESULT ReadGeometryK2(int count, ZEOListPtrZEOIKVXObject& objects, const char* label);
  // Returns a single object, or null.
  ZEOIKVXObject* ReadGeometryK2(const char* label);

  // Open a self-contained block: its objects are written again, whatever other blocks contain. For reading, advances to
  // the next block of this kind and skips the objects in between.
  HRESULT OpenWriteSection(Kind kind);
  HRESULT OpenReadSection(Kind kind);

  // The replay in progress, or null. The stream takes a reference.
  ZEOExtKVXReplay* GetReplay() const;
  void SetReplay(ZEOExtKVXReplay* replay);

  // Makes the stream that loaded the factory `loaded` close `copy` as well. Returns false if no stream loaded it: then
  // the copy belongs to the caller.
  static unsigned char CloseTogether(ZEOGeoFactory* loaded, ZEOGeoFactory* copy);

 protected:
  void PassOver(Kind kind, std::string_view content) override;

 private:
  std::unique_ptr<ZEOKVXObjectWriter> _Writer;
  std::unique_ptr<ZEOKVXObjectReader> _Reader;
  ZEOExtKVXReplay* _Replay = nullptr;
  bool _SkipsObjects = false;
};

// Returns the version of the records that are written. While a record is replayed on this thread, returns the version
// of that record.
ZEO_KERNEL_API short ZEOKVXGetStreamVersion();

// Makes `ZEOKVXGetStreamVersion` return this version on this thread, until called with `on` 0.
ZEO_KERNEL_API void ZEOExtKVXReplayForceUnstreamVersion(int on, int version);
