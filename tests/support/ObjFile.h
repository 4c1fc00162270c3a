#pragma once

#include <functional>
#include <iosfwd>
#include <stdexcept>
#include <string>

#include "support/Triangles.h"

namespace support {

// What makes a file unusable, with the number of the line where there is one.
class ObjError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Reads points and polygons, with a group for each `g` line that names a new one. Polygons are triangulated. Points
// that the file repeats are one. Everything else in the file, objects among it, is ignored.
Triangles ReadObj(std::istream& stream);
Triangles ReadObjFile(const std::string& path);

// Gives triangles that meet at less than this angle, in degrees, one group, whatever groups there were.
void GroupByCreases(Triangles& mesh, double angle);

// Writes every digit of the points, and one group after the other.
void WriteObj(std::ostream& stream, const Triangles& mesh);
void WriteObjFile(const std::string& path, const Triangles& mesh);
// Has `write` fill a file beside the one named, which it replaces only once everything is written. Throws on failure.
void WriteWholeFile(const std::string& path, const std::function<bool(const std::string&)>& write);

}  // namespace support
