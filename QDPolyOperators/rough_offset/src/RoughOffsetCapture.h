#pragma once

#include <fstream>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOBody;
class ZEOPolyBody;
class ZEOSoftwareConfiguration;

// Output for developers, if environment variables request it: lines in the trace, and files.

// Writes a line, formatted as by printf.
void TraceRoughOffset(const char* format, ...) __attribute__((format(printf, 1, 2)));

// The folder and name of a file. If a body has several domains, each has its own files in a subfolder.
struct RoughOffsetCapture {
  explicit RoughOffsetCapture(const char* fileName, int domain = 0);
  // Returns false unless the environment variables request files.
  explicit operator bool() const { return !folder.IsEmpty(); }
  void Save(ZEOBody* body, ZEOSoftwareConfiguration* configuration) const;
  void Save(ZEOPolyBody& body) const;

  ZEOUnicodeString folder, name;
};

// Writes triangles in a format that every mesh viewer can read. Each triangle has its own vertices.
class RoughOffsetTriangleFile {
 public:
  explicit RoughOffsetTriangleFile(const RoughOffsetCapture& place);
  void Write(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c);

 private:
  std::ofstream _File;
  int _Vertex = 1;
};
