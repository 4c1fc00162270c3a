#pragma once

// While it stands, a record of that version is replayed on this thread.
class ZEOKVXReplayedVersion {
 public:
  explicit ZEOKVXReplayedVersion(short version);
  ZEOKVXReplayedVersion(const ZEOKVXReplayedVersion&) = delete;
  ZEOKVXReplayedVersion& operator=(const ZEOKVXReplayedVersion&) = delete;
  ~ZEOKVXReplayedVersion();

 private:
  short _Former;
};
