#pragma once

// Scope in which a record of this version is replayed on this thread.
class ZEOKVXReplayedVersion {
 public:
  explicit ZEOKVXReplayedVersion(short version);
  ZEOKVXReplayedVersion(const ZEOKVXReplayedVersion&) = delete;
  ZEOKVXReplayedVersion& operator=(const ZEOKVXReplayedVersion&) = delete;
  ~ZEOKVXReplayedVersion();

 private:
  short _Former;
};
