/*
 * Records operator runs in replay files while recording is switched on. Starting a recording sets
 * a folder and a flag for the whole process. A recorder constructed afterwards counts itself on
 * its thread, and only the outermost one opens a file and writes the inputs, to which
 * `WriteOutputs` later adds the results. `ZEOKVXWriteRecord` writes the inputs alone, whether or
 * not recording is on.
 */
#include "ZEOKVXRunRecorder.h"

#include <atomic>
#include <mutex>

#include "WQ2CLAMP/ZEOError.h"
#include "WQ2CLAMP/ZEOFiles.h"
#include "ZEOGeometricObjects/ZEOExtGeoOperator.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"

namespace {

struct Recording {
  std::atomic<bool> isOn = false;
  std::atomic<int> lastNumber = 0;
  std::mutex mutex;
  ZEOUnicodeString folder;  // protected by the mutex
};
Recording& GetRecording() {
  static Recording recording;
  return recording;
}

thread_local int nbRunsUnderWay = 0;

// Writes to the stream. Any error only makes the stream fail.
template <class F>
bool Write(ZEOKVXStream& stream, F write) {
  try {
    if (write() == S_OK && stream.Save() == S_OK) return true;
  } catch (ZEOError* error) {
    ZEOError::Flush(error);
  } catch (...) {
  }
  stream.Fail();
  return false;
}

HRESULT WriteInputs(ZEOKVXStream& stream, ZEOKVXOperator& recorded) {
  return ZEORef(new ZEOExtKVXReplay)->WriteOperator(stream, recorded);
}

}  // namespace

HRESULT ZEOKVXStartRecording(const ZEOUnicodeString& folder) {
  constexpr int ForWriting = 2;
  Recording& recording = GetRecording();
  const std::lock_guard lock(recording.mutex);
  recording.folder = folder;
  // The folder is stored before the flag is set, so a run that sees the flag finds a folder.
  recording.isOn = ZEOFileAccess(ZEOMakePath(folder, "", "."), ForWriting) == 0;
  return recording.isOn ? S_OK : E_FAIL;
}

void ZEOKVXStopRecording() { GetRecording().isOn = false; }

HRESULT ZEOKVXWriteRecord(ZEOKVXOperator& recorded, const ZEOUnicodeString& path) {
  if (!recorded.IsRecordable()) return S_FALSE;
  ZEOKVXStream stream(path, 11);
  return Write(stream, [&] { return WriteInputs(stream, recorded); }) ? S_OK : E_FAIL;
}

ZEOKVXRunRecorder::ZEOKVXRunRecorder(ZEOKVXOperator& run) : _Run(run) {
  Recording& recording = GetRecording();
  // The increment stands first in the condition, so that it happens even if nothing is recorded.
  // The destructor lowers the count in every case.
  if (nbRunsUnderWay++ > 0 || !recording.isOn || !run.IsRecordable()) return;

  const ZEOString* id = run.GetExtensible(0)->GetOperatorId();
  // The number is shared by all operators and threads: ids A and B give A_1, then B_2.
  const ZEOUnicodeString name =
      ZEOUnicodeString::Format("%s_%d.KVXReplay", id ? id->CStr() : "", ++recording.lastNumber);
  ZEOUnicodeString folder;
  {
    // Only the copy needs the lock; the slow writing happens outside it.
    const std::lock_guard lock(recording.mutex);
    folder = recording.folder;
  }
  _Stream = std::make_unique<ZEOKVXStream>(ZEOMakePath(folder, "", name), 11);
  // Without a stream, `WriteOutputs` does nothing.
  if (!Write(*_Stream, [&] { return WriteInputs(*_Stream, run); })) _Stream.reset();
}

ZEOKVXRunRecorder::~ZEOKVXRunRecorder() { --nbRunsUnderWay; }

bool ZEOKVXRunRecorder::IsAnyRunUnderWay() { return nbRunsUnderWay > 0; }

void ZEOKVXRunRecorder::WriteOutputs() {
  if (!_Stream) return;
  Write(*_Stream, [this] {
    _Stream->OpenWriteBlock(ZEOKVXStream::FrameworkOutputsBlock);
    _Run.GetExtensible(0)->WriteTopOutputExt(*_Stream);
    _Stream->CloseWriteBlock();
    _Stream->OpenWriteSection(ZEOKVXStream::OutputBlock);
    _Run.WriteOutput(*_Stream);
    // A failed stream refuses all later calls, so this last result also reveals its earlier
    // failure.
    return _Stream->CloseWriteBlock();
  });
}
