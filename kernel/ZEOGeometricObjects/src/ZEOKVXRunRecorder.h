#pragma once

#include <memory>

class ZEOKVXOperator;
class ZEOKVXStream;

// Writes the record of a run, when recording is on and no other run is under way on this thread: the inputs at once, so
// that a run that crashes leaves a usable record, the outputs afterwards. A write that fails loses the record only.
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
  std::unique_ptr<ZEOKVXStream> _Stream;  // Null when the run is not recorded.
};
