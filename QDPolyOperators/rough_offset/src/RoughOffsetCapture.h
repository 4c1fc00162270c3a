#pragma once

#include <fstream>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOBody;
class ZEOPolyBody;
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
  void Save(ZEOPolyBody& body) const;

  ZEOUnicodeString folder, name;
};

// Triangles that every viewer of meshes shows, each with vertices of its own.
class RoughOffsetTriangleFile {
 public:
  explicit RoughOffsetTriangleFile(const RoughOffsetCapture& place);
  void Write(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c);

 private:
  std::ofstream _File;
  int _Vertex = 1;
};
