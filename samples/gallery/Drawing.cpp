#include "Drawing.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <functional>
#include <map>

#include "ZEOMathematics/ZEOMathBox.h"

namespace {

using Corners = std::array<ZEOMathPoint, 3>;

constexpr double Scale = 9.5;  // units of the sheet in one of the model
const ZEOMathDirection ToViewer(-0.48, -0.72, 0.5), ToRight(0.72, -0.48, 0);
const ZEOMathDirection Upwards(ToViewer ^ ToRight);
const ZEOMathDirection ToLight(-0.35, 0.65, 0.68);  // as seen by the viewer

constexpr std::array<double, 3> Plain{150, 182, 212}, Accent{243, 180, 108};  // red, green, blue

ZEOMathPoint Project(const ZEOMathPoint& point) {
  const ZEOMathVector vector(point);
  return Scale * ZEOMathPoint(vector * ToRight, vector * Upwards, vector * ToViewer);
}

ZEOMathVector GetNormal(const Corners& corners) { return (corners[1] - corners[0]) ^ (corners[2] - corners[0]); }

// There are only a few shades, so that many neighbours share one: this keeps the file small.
std::string Shade(const std::array<double, 3>& colour, const ZEOMathDirection& normal) {
  const double brightness = 0.62 + 0.42 * std::round(20 * std::max(0.0, normal * ToLight)) / 20;
  const auto mix = [&](int k) { return static_cast<int>(std::min(255.0, colour[k] * brightness)); };
  char text[8];
  std::snprintf(text, sizeof text, "#%02x%02x%02x", mix(0), mix(1), mix(2));
  return text;
}

// Removes the part of the polygon on the right of the line from `a` to `b`.
std::vector<ZEOMathPoint> Clip(const std::vector<ZEOMathPoint>& polygon, const ZEOMathPoint& a, const ZEOMathPoint& b) {
  const auto getSide = [&](const ZEOMathPoint& point) { return ((b - a) ^ (point - a)).GetZ(); };
  std::vector<ZEOMathPoint> left;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const ZEOMathPoint &start = polygon[i], &end = polygon[(i + 1) % polygon.size()];
    const double sideOfStart = getSide(start), sideOfEnd = getSide(end);
    if (sideOfStart >= 0) left.push_back(start);
    if (sideOfStart * sideOfEnd < 0) left.push_back(start + sideOfStart / (sideOfStart - sideOfEnd) * (end - start));
  }
  return left;
}

// Returns how far `one` is in front of `other`, measured in the middle of their overlap; 0 if they don't overlap.
double GetLead(const Corners& one, const Corners& other) {
  for (int axis = 0; axis < 2; ++axis) {
    const auto isLess = [axis](const ZEOMathPoint& a, const ZEOMathPoint& b) {
      return a.GetCoord(axis) < b.GetCoord(axis);
    };
    if (!isLess(std::ranges::min(one, isLess), std::ranges::max(other, isLess)) ||
        !isLess(std::ranges::min(other, isLess), std::ranges::max(one, isLess))) {
      return 0;
    }
  }
  std::vector<ZEOMathPoint> overlap(one.begin(), one.end());
  for (int k = 0; k < 3; ++k) overlap = Clip(overlap, other[k], other[(k + 1) % 3]);
  double area = 0;
  ZEOMathPoint middle;
  for (std::size_t i = 0; i < overlap.size(); ++i) {
    area += ((overlap[i] - overlap[0]) ^ (overlap[(i + 1) % overlap.size()] - overlap[0])).GetZ();
    middle = middle + 1.0 / overlap.size() * overlap[i];
  }
  if (area < 1e-3) return 0;
  const ZEOMathVector normal = GetNormal(other);
  return (middle - other[0]) * normal / normal.GetZ();
}

using Position = std::array<int, 2>;
using Sides = std::multiset<std::array<Position, 2>>;

// Writes the sides as the data of an SVG path, joined end to end where possible.
void WritePath(std::FILE* file, Sides sides) {
  Position last{0, 0};
  char command = 'm';
  while (!sides.empty()) {
    auto side = sides.begin();
    const auto write = [&](const Position& position) {
      const int x = position[0] - last[0], y = position[1] - last[1];
      if (command) std::fputc(command, file);
      std::fprintf(file, command || x < 0 ? "%d" : " %d", x);
      std::fprintf(file, y < 0 ? "%d" : " %d", y);
      last = position;
      command = 0;
    };
    const Position start = (*side)[0];
    write(start);
    while (side != sides.end() && (*side)[0] == last) {
      write((*side)[1]);
      sides.erase(side);
      side = sides.lower_bound({last, Position{INT_MIN, INT_MIN}});
    }
    command = 'm';
  }
}

}  // namespace

void Drawing::Add(const support::Triangles& mesh, const std::set<int>& accented, bool isTwoSided) {
  // Triangles are shaded by the mean normals at their corners, so that round faces look round.
  std::vector<Corners> projected;
  std::map<std::array<int, 2>, ZEOMathVector> normalAt;  // by face and point
  for (std::size_t t = 0; t < mesh.corners.size(); ++t) {
    const auto& [a, b, c] = mesh.corners[t];
    projected.push_back({Project(mesh.points[a]), Project(mesh.points[b]), Project(mesh.points[c])});
    for (const int corner : mesh.corners[t]) {
      ZEOMathVector& normal = normalAt[{mesh.groups[t], corner}];
      normal = normal + GetNormal(projected[t]);
    }
  }

  // Lines are drawn where a face ends and where it turns away from the viewer. There, a side belongs to one triangle
  // only.
  std::map<std::array<int, 4>, int> nbTriangles;  // by face, whether its back is seen, and two points
  for (std::size_t t = 0; t < mesh.corners.size(); ++t) {
    const int face = mesh.groups[t];
    const bool isTurned = GetNormal(projected[t]).GetZ() < 0;
    ZEOMathVector normal;
    for (const int corner : mesh.corners[t]) normal = normal + ZEOMathDirection(normalAt[{face, corner}]);
    // The mean normal decides if it can, so that small bumps in a face seen edgewise get no lines.
    const bool isBack = std::abs(normal.GetZ()) > 0.1 * normal.Norm() ? normal.GetZ() < 0 : isTurned;
    for (int k = 0; k < 3; ++k) {
      const auto [low, high] = std::minmax(mesh.corners[t][k], mesh.corners[t][(k + 1) % 3]);
      ++nbTriangles[{face, isBack, low, high}];
    }
    if (isTurned) {
      if (!isTwoSided) continue;
      normal = -normal;
      std::swap(projected[t][0], projected[t][1]);
    }
    _triangles.push_back({projected[t], Shade(accented.contains(face) ? Accent : Plain, ZEOMathDirection(normal))});
  }
  for (const auto& [side, count] : nbTriangles) {
    const auto& [_, isBack, start, end] = side;
    if (count == 1 && (isTwoSided || !isBack)) AddLine(Project(mesh.points[start]), Project(mesh.points[end]));
  }
}

void Drawing::AddLine(const ZEOMathPoint& start, const ZEOMathPoint& end) {
  const ZEOMathVector sideways(ZEOMathDirection(end.GetY() - start.GetY(), start.GetX() - end.GetX(), 0)),
      lift(0, 0, 4);
  _triangles.push_back({{start + 0.05 * sideways + lift, end + lift, start - 0.05 * sideways + lift}, {}});
}

std::vector<Drawing::Layer> Drawing::MakeLayers() const {
  const std::size_t count = _triangles.size();
  std::vector<std::vector<std::size_t>> inFront(count);
  std::vector<int> nbBehind(count);
  for (std::size_t i = 0; i < count; ++i) {
    for (std::size_t j = 0; j < i; ++j) {
      if (_triangles[i].colour.empty() && _triangles[j].colour.empty()) continue;
      const double lead = GetLead(_triangles[i].corners, _triangles[j].corners);
      if (lead == 0) continue;
      inFront[lead > 0 ? j : i].push_back(lead > 0 ? i : j);
      ++nbBehind[lead > 0 ? i : j];
    }
  }

  std::vector<Layer> layers;
  Layer lines;                                            // lines with nothing in front of them
  std::map<std::string, std::vector<std::size_t>> ready;  // by colour: triangles whose background is complete
  const auto release = [&](std::size_t i) {
    const Triangle& triangle = _triangles[i];
    if (triangle.colour.empty() && inFront[i].empty()) {
      lines.push_back(&triangle);
    } else {
      ready[triangle.colour].push_back(i);
    }
  };
  for (std::size_t i = 0; i < count; ++i)
    if (nbBehind[i] == 0) release(i);
  while (true) {
    if (ready.empty()) {
      // The remaining triangles hide each other in a cycle, usually by rounding. Start with any of them.
      const auto first = std::ranges::find_if(nbBehind, [](int count) { return count > 0; });
      if (first == nbBehind.end()) break;
      *first = 0;
      ready[_triangles[first - nbBehind.begin()].colour].push_back(first - nbBehind.begin());
    }
    // Lines come last, since triangles beside them would cover half of their width.
    const auto next = std::ranges::max_element(
        ready, {}, [](const auto& each) { return each.first.empty() ? 0 : each.second.size(); });
    const std::vector<std::size_t> layer = std::move(next->second);
    ready.erase(next);
    layers.emplace_back();
    for (const std::size_t i : layer) {
      layers.back().push_back(&_triangles[i]);
      for (const std::size_t j : inFront[i])
        if (nbBehind[j] > 0 && --nbBehind[j] == 0) release(j);
    }
  }
  layers.push_back(lines);
  return layers;
}

void Drawing::Write(std::FILE* file, int x, int y) const {
  ZEOMathBox box;
  for (const Triangle& triangle : _triangles)
    for (const ZEOMathPoint& corner : triangle.corners) box.Add(corner);
  const ZEOMathPoint middle = 0.5 * box.GetLow() + 0.5 * box.GetHigh();
  const auto round = [&](const ZEOMathPoint& point) {
    return Position{x + static_cast<int>(std::lround(point.GetX() - middle.GetX())),
                    y - static_cast<int>(std::lround(point.GetY() - middle.GetY()))};
  };

  for (const Layer& layer : MakeLayers()) {
    const std::string& colour = layer[0]->colour;
    Sides sides;
    // Sides between two triangles of the layer cancel each other, and each line is drawn once.
    const auto add = [&](const Position& start, const Position& end) {
      const auto opposite = sides.find({end, start});
      if (opposite == sides.end()) {
        sides.insert({start, end});
      } else if (!colour.empty()) {
        sides.erase(opposite);
      }
    };
    for (const Triangle* triangle : layer) {
      const auto& [a, b, c] = triangle->corners;
      if (colour.empty()) {
        add(round(0.5 * a + 0.5 * c), round(b));
      } else {
        add(round(a), round(b));
        add(round(b), round(c));
        add(round(c), round(a));
      }
    }
    std::fprintf(file, "<path %s=\"%s\" d=\"", colour.empty() ? "class" : "color",
                 colour.empty() ? "line" : colour.c_str());
    WritePath(file, sides);
    std::fputs("\"/>\n", file);
  }
}
