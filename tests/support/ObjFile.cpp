/*
 * Reads OBJ text into a triangle mesh, writes such a mesh as text, and regroups its triangles by
 * the angles between them. Reader splits each line into words, merges equal points and hands
 * polygons to AddPolygon, which adds triangles in the current group. Faults in the text end the
 * reading with an ObjError that names the line. Regular files are written under a temporary name
 * beside the target and then renamed, so a failed write leaves an existing target as it was.
 */
#include "support/ObjFile.h"

#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <numbers>
#include <set>
#include <string_view>
#include <unordered_map>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "support/Bars.h"

namespace support {
namespace {

struct PointHash {
  std::size_t operator()(const ZEOMathPoint& point) const {
    // The multiplication makes the order of the coordinates count, so that (1, 2, 0) and (2, 1, 0)
    // usually differ.
    std::size_t hash = 0;
    for (int axis = 0; axis < 3; ++axis)
      hash = hash * 1000003 ^ std::hash<double>()(point.GetCoord(axis) + 0.0);  // -0 and 0 are equal
    return hash;
  }
};

// Triangulates a polygon, seen along its mean normal. If it has no area or intersects itself, it becomes a fan of
// triangles.
void AddPolygon(Triangles& mesh, std::vector<int> corners, int group) {
  if (corners.size() == 3) {
    mesh.AddTriangle(corners[0], corners[1], corners[2], group);
    return;
  }
  // Polygons that solids have in common get the same triangles, and so do the two sides of a thin plate: they begin at
  // the lowest corner in this direction. No usual slope is perpendicular to it, so hardly any corners are equally high.
  constexpr ZEOMathVector Oblique(1, std::numbers::e, std::numbers::pi);
  const auto heightOf = [&](int corner) { return Oblique * (mesh.points[corner] - ZEOMathPoint()); };
  std::ranges::rotate(corners, std::ranges::min_element(corners, {}, heightOf));
  // The lower neighbour of the first corner comes second, whichever way the polygon runs. Heights
  // 0, 5, 7, 3 are reversed to 0, 3, 7, 5. addTriangle swaps two corners in return, so the
  // triangles keep the polygon's orientation.
  const bool isReversed = heightOf(corners[1]) > heightOf(corners.back());
  if (isReversed) std::reverse(corners.begin() + 1, corners.end());
  const auto addTriangle = [&](int a, int b, int c) {
    mesh.AddTriangle(a, isReversed ? c : b, isReversed ? b : c, group);
  };

  const auto at = [&](std::size_t i) { return mesh.points[corners[i]]; };
  ZEOMathVector normal;
  // Each term is a fan triangle's normal, as long as twice its area. At concave corners, terms may
  // point the other way and subtract, so the sum gives the direction of the whole polygon.
  for (std::size_t i = 2; i < corners.size(); ++i) normal = normal + ((at(i - 1) - at(0)) ^ (at(i) - at(0)));

  std::vector<std::array<int, 3>> triangles;
  if (normal.SquareNorm() > 0) {
    const ZEOMathPlane plane(at(0), normal);
    ZEOPolyOutline2D outline;
    std::vector<int> points;               // by position in the outline
    std::unordered_map<int, int> placeOf;  // if a hole is joined to the outline, points occur twice
    for (const int point : corners) {
      // A repeated point keeps its first place: corners 4, 7, 9, 7 get the places 0, 1, 2, 1,
      // which makes three places but four bars.
      if (!placeOf.try_emplace(point, points.size()).second) continue;
      double u, v;
      plane.Project(mesh.points[point], u, v);
      outline.places.emplace_back(u, v);
      points.push_back(point);
    }
    for (std::size_t i = 0; i < corners.size(); ++i)
      outline.bars.push_back({placeOf[corners[i]], placeOf[corners[(i + 1) % corners.size()]], true});
    // The triangles refer to places in the outline, and `points` leads back to the mesh. After a
    // failure, they are ignored and the fan below is used.
    if (ZEOPolyTriangulateOutline(outline, triangles)) {
      for (const auto& [a, b, c] : triangles) addTriangle(points[a], points[b], points[c]);
      return;
    }
  }
  for (std::size_t i = 2; i < corners.size(); ++i) addTriangle(corners[0], corners[i - 1], corners[i]);
}

// The words of a line, up to a comment.
class Words {
 public:
  explicit Words(std::string_view line) : _rest(line) {}

  // Returns an empty word at the end.
  std::string_view Next() {
    const auto isBlank = [](char c) { return c == ' ' || c == '\t' || c == '\r'; };
    const auto begin = std::ranges::find_if_not(_rest, isBlank), end = std::find_if(begin, _rest.end(), isBlank);
    // Clearing the rest keeps all further calls at the end, too. Only a # at the beginning of a
    // word starts a comment; "a#b" is one word.
    if (begin == end || *begin == '#') return _rest = {};
    _rest = {end, _rest.end()};
    return {begin, end};
  }

 private:
  // This is a view, so the line has to outlive the object and the words taken from it.
  std::string_view _rest;
};

// Returns false unless the whole word is a number.
template <class Number>
bool ReadNumber(std::string_view word, Number& number) {
  // std::from_chars doesn't accept a leading plus.
  if (word.starts_with('+')) word.remove_prefix(1);
  const auto [end, failure] = std::from_chars(word.data(), word.data() + word.size(), number);
  // "12x" stops at the x and is refused. An empty word fails as well, which is how missing
  // coordinates are noticed.
  return failure == std::errc() && end == word.data() + word.size();
}

// Returns the beginning of a word from a file, with unprintable characters replaced.
std::string Quote(std::string_view word) {
  std::string shown(word.substr(0, 20));
  // Bytes above 127 are caught whether char is signed or not: they are either negative or greater
  // than '~'.
  std::ranges::replace_if(
      shown, [](char c) { return c < ' ' || c > '~'; }, '?');
  return "'" + shown + "'";
}

// Serves a single read, since Read moves the mesh out. Lines depend on earlier ones: an `f` line
// refers to the `v` lines before it and belongs to the group of the last `g` line, or to group 0
// if there is none yet.
class Reader {
 public:
  Triangles Read(std::istream& stream) {
    constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
    std::string line, part;
    while (std::getline(stream, part)) {
      if (++_lineNumber == 1 && part.starts_with(ByteOrderMark)) part.erase(0, ByteOrderMark.size());
      // This has to precede the test for a backslash, which a carriage return would hide.
      if (part.ends_with('\r')) part.pop_back();
      line += part;
      // A comment that ends in a backslash must not swallow the next line.
      if (line.ends_with('\\') && line.find('#') == line.npos) {  // the line continues in the next one
        line.back() = ' ';
        continue;
      }
      ReadLine(Words(line));
      line.clear();
    }
    if (stream.bad()) throw ObjError("cannot be read");
    // If the last line ends in a backslash, its text is still waiting here. Otherwise, the line is
    // empty and nothing happens.
    ReadLine(Words(line));
    return std::move(_mesh);
  }

 private:
  void ReadLine(Words words) {
    const std::string_view kind = words.Next();
    if (kind == "v") {
      ReadPoint(words);
    } else if (kind == "f") {
      ReadPolygon(words);
    } else if (kind == "g") {
      ReadGroup(words);
    } else if (!kind.empty() && !IsIgnored(kind)) {
      Fail(Quote(kind) + " is no keyword of an OBJ file");
    }
  }

  // Returns whether it is another valid keyword.
  static bool IsIgnored(std::string_view kind) {
    static const std::set<std::string_view> ignored = {
        "vt",     "vn",     "vp",     "p",    "l",     "o",        "s",        "mg",         "usemtl",
        "mtllib", "maplib", "usemap", "lod",  "bevel", "c_interp", "d_interp", "shadow_obj", "trace_obj",
        "ctech",  "stech",  "cstype", "deg",  "bmat",  "step",     "curv",     "curv2",      "surf",
        "parm",   "trim",   "hole",   "scrv", "sp",    "end",      "con",      "call",       "csh"};
    return ignored.contains(kind);
  }

  void ReadPoint(Words& words) {
    double coordinates[3];
    // std::from_chars also accepts "inf" and "nan", hence the additional test. Words after the
    // third are not looked at.
    for (double& coordinate : coordinates)
      if (!ReadNumber(words.Next(), coordinate) || !std::isfinite(coordinate)) Fail("a point needs three numbers");
    const ZEOMathPoint point(coordinates[0], coordinates[1], coordinates[2]);
    const auto [known, isNew] = _numberOf.try_emplace(point, static_cast<int>(_mesh.points.size()));
    if (isNew) _mesh.AddPoint(point);
    // Corners count `v` lines, not different points, so repeated points get an entry, too. If the
    // third line repeats the first, the entries are 0, 1, 0.
    _pointOfLine.push_back(known->second);
  }

  void ReadPolygon(Words& words) {
    _corners.clear();
    for (std::string_view word = words.Next(); !word.empty(); word = words.Next()) _corners.push_back(ReadCorner(word));
    if (_corners.size() < 3) Fail("a polygon needs three corners");
    // Merged points can make neighbouring corners equal, also the last and the first. A polygon
    // left with fewer than three corners is dropped without an error: 5, 5, 8 becomes 5, 8.
    _corners.erase(std::unique(_corners.begin(), _corners.end()), _corners.end());
    if (_corners.front() == _corners.back()) _corners.pop_back();
    if (_corners.size() >= 3) AddPolygon(_mesh, _corners, _group);
  }

  // In "7/2/3", texture and normal follow the point. Negative numbers count backwards from the last point.
  int ReadCorner(std::string_view word) const {
    long number = 0;
    if (!ReadNumber(word.substr(0, word.find('/')), number)) Fail(Quote(word) + " is no corner");
    // After ten `v` lines, 1 gives position 0 and -1 gives position 9. The number 0 gives -1 and
    // is refused below.
    const long position = number < 0 ? std::ssize(_pointOfLine) + number : number - 1;
    if (position < 0 || position >= std::ssize(_pointOfLine)) Fail("there is no point " + std::to_string(number));
    return _pointOfLine[position];
  }

  void ReadGroup(Words& words) {
    std::string name;
    for (std::string_view word = words.Next(); !word.empty(); word = words.Next()) name.append(word) += ' ';
    // A known name returns to its old group. New groups count from 1, because 0 is for polygons
    // before the first `g` line.
    _group = _groups.try_emplace(name, static_cast<int>(_groups.size()) + 1).first->second;
  }

  [[noreturn]] void Fail(const std::string& reason) const {
    throw ObjError("line " + std::to_string(_lineNumber) + ": " + reason);
  }

  Triangles _mesh;
  int _lineNumber = 0;
  int _group = 0;
  std::map<std::string, int> _groups;
  std::unordered_map<ZEOMathPoint, int, PointHash> _numberOf;
  std::vector<int> _pointOfLine;  // by `v` line
  std::vector<int> _corners;      // of the current polygon
};

// `format` is passed on to std::to_chars.
template <class Number, class... Format>
void WriteLine(std::ostream& stream, char kind, const std::array<Number, 3>& numbers, Format... format) {
  // A line needs at most 1 + 3 * 33 + 1 = 101 characters. A double with 17 digits takes no more
  // than 24, so the limit of 32 isn't reached.
  char line[128] = {kind};
  char* end = line + 1;
  for (const Number number : numbers) {
    *end++ = ' ';
    end = std::to_chars(end, end + 32, number, format...).ptr;
  }
  *end++ = '\n';
  stream.write(line, end - line);
}

}  // namespace

Triangles ReadObj(std::istream& stream) { return Reader().Read(stream); }

Triangles ReadObjFile(const std::string& path) {
  std::ifstream file(path);
  // On Linux, opening a directory can succeed and only reading it fails, so it is tested
  // separately.
  if (!file || std::filesystem::is_directory(path)) throw ObjError("cannot be opened");
  return ReadObj(file);
}

void GroupByCreases(Triangles& mesh, double angle) {
  const Bars bars(mesh);
  const int nbTriangles = static_cast<int>(mesh.corners.size());
  ZEODisjointSets smooth(nbTriangles);
  for (int bar = 0; bar < bars.GetCount(); ++bar) {
    if (!bars.IsRegular(bar)) continue;
    const int t = bars.GetHalf(bar, 0) / 3, u = bars.GetHalf(bar, 1) / 3;
    // Joining works in chains: with a limit of 30 degrees, a cylinder whose sides turn by 20
    // degrees at a time becomes one group, although its opposite sides face apart.
    if (mesh.GetNormal(t).GetAngleTo(mesh.GetNormal(u)) <= angle * std::numbers::pi / 180) smooth.Join(t, u);
  }
  NumberSets(smooth, nbTriangles, mesh.groups);
}

void WriteObj(std::ostream& stream, const Triangles& mesh) {
  for (const ZEOMathPoint& point : mesh.points)
    WriteLine(stream, 'v', std::array{point.GetX(), point.GetY(), point.GetZ()}, std::chars_format::general, 17);
  // The map gathers scattered triangles, so each group gets a single `g` line, in ascending order.
  // Within a group, triangles keep their order.
  std::map<int, std::vector<std::size_t>> trianglesOf;
  for (std::size_t t = 0; t < mesh.corners.size(); ++t) trianglesOf[mesh.groups[t]].push_back(t);
  for (const auto& [group, triangles] : trianglesOf) {
    stream << "g face" << group << '\n';
    for (std::size_t t : triangles) {
      const auto& [a, b, c] = mesh.corners[t];
      // Corners count from 0 in the mesh, but from 1 in the file.
      WriteLine(stream, 'f', std::array{a + 1, b + 1, c + 1});
    }
  }
}

void WriteObjFile(const std::string& path, const Triangles& mesh) {
  WriteWholeFile(path, [&](const std::string& target) {
    std::ofstream file(target, std::ios::binary);
    WriteObj(file, mesh);
    // Closing writes out what is still buffered, so that a full disk shows in the result before
    // the file is renamed.
    file.close();
    return file.good();
  });
}

void WriteWholeFile(const std::string& path, const std::function<bool(const std::string&)>& write) {
  namespace fs = std::filesystem;
  std::error_code failure;
  const fs::file_status status = fs::status(path, failure);
  if (fs::exists(status) && !fs::is_regular_file(status)) {  // devices and pipes aren't replaced
    if (write(path)) return;
  } else {
    const std::string file = fs::exists(status) ? fs::canonical(path, failure).string() : path;  // keep links
    // The temporary file lies in the target's folder because a rename can't cross file systems.
    // The process number keeps processes that write the same target apart.
    const std::string unfinished = file + ".part" + std::to_string(getpid());
    if (write(unfinished) && std::rename(unfinished.c_str(), file.c_str()) == 0) return;
    // A failure to remove the file is ignored; the error below reports the failed write.
    fs::remove(unfinished, failure);
  }
  throw ObjError(path + ": cannot be written");
}

}  // namespace support
