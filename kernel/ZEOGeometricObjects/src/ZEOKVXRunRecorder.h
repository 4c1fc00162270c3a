#pragma once

#include <memory>

class ZEOKVXOperator;
class ZEOKVXStream;

// Writes the record of a run, if recording is on and no other run is in progress on this thread. The inputs are written
// at once, so that even a run that crashes leaves a usable record; the outputs follow afterwards. If writing fails,
// only the record is lost.
class ZEOKVXRunRecorder {
 public:
  explicit ZEOKVXRunRecorder(ZEOKVXOperator& run);
  ZEOKVXRunRecorder(const ZEOKVXRunRecorder&) = delete;
  ZEOKVXRunRecorder& operator=(const ZEOKVXRunRecorder&) = delete;
  ~ZEOKVXRunRecorder();

  void WriteOutputs();

  static bool IsAnyRunUnderWay();

 private:
  ZEOKVXOperator& _Run;
  std::unique_ptr<ZEOKVXStream> _Stream;  // null if the run isn't recorded
};
