#pragma once

#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOBody;
class ZEOSoftwareConfiguration;

// What developers see of a rough offset while the environment asks for it: lines in the trace, and files.

// A line by the rules of printf.
void TraceRoughOffset(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Where a file goes. When a body has several domains, each has files of its own in a folder below.
struct RoughOffsetCapture {
  explicit RoughOffsetCapture(const char* fileName, int domain = 0);
  // No unless the environment asks for files.
  explicit operator bool() const { return !folder.IsEmpty(); }
  void Save(ZEOBody* body, ZEOSoftwareConfiguration* configuration) const;

  ZEOUnicodeString folder, name;
};
