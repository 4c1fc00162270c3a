#include "support/ObjFile.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <numbers>
#include <set>
#include <sstream>
#include <unordered_map>

#include "support/Bars.h"

namespace support {
namespace {

struct PointHash {
  std::size_t operator()(const ZEOMathPoint& point) const {
    std::size_t hash = 0;
    for (int axis = 0; axis < 3; ++axis)
      hash = hash * 1000003 ^ std::hash<double>()(point.GetCoord(axis) + 0.0);  // -0 and 0 are one place.
    return hash;
  }
};

// Cuts a polygon into triangles, ear by ear, seen along its mean normal.
void AddPolygon(Triangles& mesh, std::vector<int> corners, int group) {
  const auto at = [&](std::size_t i) { return mesh.points[corners[i % corners.size()]]; };
  ZEOMathVector normal;
  for (std::size_t i = 0; i < corners.size(); ++i) normal = normal + ((at(i) - at(0)) ^ (at(i + 1) - at(0)));
  const auto turn = [&](const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
    return ((b - a) ^ (c - a)) * normal;
  };
  const auto isEar = [&](std::size_t i) {
    const std::size_t n = corners.size();
    const ZEOMathPoint a = at(i + n - 1), b = at(i), c = at(i + 1);
    if (turn(a, b, c) <= 0) return false;
    for (std::size_t j = 2; j + 1 < n; ++j) {
      const ZEOMathPoint p = at(i + j);
      if (turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && turn(c, a, p) >= 0 && !(p == a) && !(p == b) && !(p == c))
        return false;
    }
    return true;
  };
  std::size_t i = 0, tried = 0;
  while (corners.size() > 3) {
    const std::size_t n = corners.size();
    i %= n;
    // A flat or crossing polygon may have no ear: then it is cut as it comes.
    if (tried < n && !isEar(i)) {
      ++i;
      ++tried;
      continue;
    }
    mesh.AddTriangle(corners[(i + n - 1) % n], corners[i], corners[(i + 1) % n], group);
    corners.erase(corners.begin() + static_cast<std::ptrdiff_t>(i));
    ++i;  // Leaves the next corner alone: round polygons don't become fans of needles.
    tried = 0;
  }
  mesh.AddTriangle(corners[0], corners[1], corners[2], group);
}

class Reader {
 public:
  Triangles Read(std::istream& stream) {
    std::string line;
    while (std::getline(stream, line)) {
      ++_lineNumber;
      while (!line.empty() && line.back() == '\\' && stream) {  // The line goes on in the next one.
        std::string rest;
        std::getline(stream, rest);
        ++_lineNumber;
        line.back() = ' ';
        line += rest;
      }
      ReadLine(line);
    }
    if (stream.bad()) throw ObjError("cannot be read");
    return std::move(_mesh);
  }

 private:
  void ReadLine(const std::string& line) {
    std::istringstream words(line);
    std::string kind;
    if (!(words >> kind) || kind[0] == '#') return;
    if (kind == "v") {
      ReadPoint(words);
    } else if (kind == "f") {
      ReadPolygon(words);
    } else if (kind == "g") {
      std::string name;
      std::getline(words, name);
      _group = _groups.try_emplace(name, static_cast<int>(_groups.size()) + 1).first->second;
    } else if (!IsIgnored(kind)) {
      Fail("'" + kind.substr(0, 20) + "' is no keyword of an OBJ file");
    }
  }

  // What else may begin a line.
  static bool IsIgnored(const std::string& kind) {
    static const std::set<std::string> ignored = {
        "vt",     "vn",     "vp",     "p",    "l",     "o",        "s",        "mg",         "usemtl",
        "mtllib", "maplib", "usemap", "lod",  "bevel", "c_interp", "d_interp", "shadow_obj", "trace_obj",
        "ctech",  "stech",  "cstype", "deg",  "bmat",  "step",     "curv",     "curv2",      "surf",
        "parm",   "trim",   "hole",   "scrv", "sp",    "end",      "con",      "call",       "csh"};
    return ignored.contains(kind);
  }

  void ReadPoint(std::istream& words) {
    double coordinates[3];
    for (double& coordinate : coordinates)
      if (!(words >> coordinate) || !std::isfinite(coordinate)) Fail("a point needs three numbers");
    const ZEOMathPoint point(coordinates[0], coordinates[1], coordinates[2]);
    const auto [known, isNew] = _numberOf.try_emplace(point, static_cast<int>(_mesh.points.size()));
    if (isNew) _mesh.AddPoint(point);
    _pointOfLine.push_back(known->second);
  }

  void ReadPolygon(std::istream& words) {
    std::vector<int> corners;
    std::string word;
    int nbWords = 0;
    for (; words >> word; ++nbWords) {
      char* end;
      const long number = std::strtol(word.c_str(), &end, 10);  // "7/2/3": texture and normal follow.
      const long count = static_cast<long>(_pointOfLine.size());
      const long position = number < 0 ? count + number : number - 1;
      if (end == word.c_str() || (*end != '\0' && *end != '/')) Fail("'" + word + "' is no corner");
      if (number == 0 || position < 0 || position >= count) Fail("there is no point " + std::to_string(number));
      const int corner = _pointOfLine[position];
      if (corners.empty() || corners.back() != corner) corners.push_back(corner);
    }
    if (corners.size() > 1 && corners.front() == corners.back()) corners.pop_back();
    if (nbWords < 3) Fail("a polygon needs three corners");
    if (corners.size() >= 3) AddPolygon(_mesh, std::move(corners), _group);
  }

  [[noreturn]] void Fail(const std::string& reason) const {
    throw ObjError("line " + std::to_string(_lineNumber) + ": " + reason);
  }

  Triangles _mesh;
  int _lineNumber = 0;
  int _group = 0;
  std::map<std::string, int> _groups;
  std::unordered_map<ZEOMathPoint, int, PointHash> _numberOf;
  std::vector<int> _pointOfLine;  // Of each `v` line.
};

}  // namespace

Triangles ReadObj(std::istream& stream) { return Reader().Read(stream); }

Triangles ReadObjFile(const std::string& path) {
  std::ifstream file(path);
  if (!file || std::filesystem::is_directory(path)) throw ObjError("cannot be opened");
  return ReadObj(file);
}

void GroupByCreases(Triangles& mesh, double angle) {
  const auto normalOf = [&](int t) {
    const auto& [a, b, c] = mesh.corners[t];
    return (mesh.points[b] - mesh.points[a]) ^ (mesh.points[c] - mesh.points[a]);
  };
  const Bars bars(mesh);
  JoinedSets smooth(static_cast<int>(mesh.corners.size()));
  for (int bar = 0; bar < bars.GetCount(); ++bar) {
    if (!bars.IsRegular(bar)) continue;
    const int t = bars.GetHalf(bar, 0) / 3, u = bars.GetHalf(bar, 1) / 3;
    if (normalOf(t).GetAngleTo(normalOf(u)) <= angle * std::numbers::pi / 180) smooth.Join(t, u);
  }
  smooth.Number(mesh.groups);
}

void WriteObj(std::ostream& stream, const Triangles& mesh) {
  char line[128];
  for (const ZEOMathPoint& point : mesh.points) {
    std::snprintf(line, sizeof line, "v %.17g %.17g %.17g\n", point.GetX(), point.GetY(), point.GetZ());
    stream << line;
  }
  std::map<int, std::vector<std::size_t>> trianglesOf;
  for (std::size_t t = 0; t < mesh.corners.size(); ++t) trianglesOf[mesh.groups[t]].push_back(t);
  for (const auto& [group, triangles] : trianglesOf) {
    stream << "g face" << group << '\n';
    for (std::size_t t : triangles) {
      const auto& [a, b, c] = mesh.corners[t];
      std::snprintf(line, sizeof line, "f %d %d %d\n", a + 1, b + 1, c + 1);
      stream << line;
    }
  }
}

void WriteObjFile(const std::string& path, const Triangles& mesh) {
  const std::string unfinished = path + ".part";
  {
    std::ofstream file(unfinished, std::ios::binary);
    WriteObj(file, mesh);
    file.close();
    if (!file) {
      std::error_code ignored;
      std::filesystem::remove(unfinished, ignored);
      throw ObjError("cannot be written");
    }
  }
  std::error_code failure;
  std::filesystem::rename(unfinished, path, failure);
  if (failure) throw ObjError("cannot be written");
}

}  // namespace support
