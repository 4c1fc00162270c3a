#pragma once

#include <functional>
#include <iosfwd>
#include <stdexcept>
#include <string>

#include "support/Triangles.h"

namespace support {

// The reason why a file can't be used, with the line number if there is one.
class ObjError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Reads points and polygons. Each `g` line with a new name begins a group. Polygons are triangulated, and repeated
// points are merged. Everything else in the file, including objects, is ignored.
Triangles ReadObj(std::istream& stream);
Triangles ReadObjFile(const std::string& path);

// Replaces the groups: triangles that meet at less than this angle, in degrees, get the same group.
void GroupByCreases(Triangles& mesh, double angle);

// Write the points without loss of precision, and the groups one after the other.
void WriteObj(std::ostream& stream, const Triangles& mesh);
void WriteObjFile(const std::string& path, const Triangles& mesh);
// Calls `write` with the path of a temporary file beside the target. The target is only replaced once everything is
// written. Throws on failure.
void WriteWholeFile(const std::string& path, const std::function<bool(const std::string&)>& write);

}  // namespace support
