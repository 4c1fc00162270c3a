#include "Mouths.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "Holes.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

namespace {

using Triangle = std::array<ZEOMathPoint, 3>;

class MouthFinder {
 public:
  MouthFinder(std::span<const Triangle> surfaces, double resolution)
      : _surfaces(surfaces), _resolution(resolution), _flats(static_cast<int>(surfaces.size())) {
    ListUses();
    ForEachBar([&](std::span<const Use> uses) { JoinFlats(uses); });
    ForEachBar([&](std::span<const Use> uses) { AddRims(uses); });
  }

  std::vector<MouthTriangles> Run() {
    std::vector<MouthTriangles> mouths;
    for (auto& [place, rim] : _rims) {
      if (rim.isDone) continue;
      MouthTriangles mouth = FillLoop(place);
      if (!mouth.empty()) mouths.push_back(std::move(mouth));
    }
    return mouths;
  }

 private:
  // A side of a triangle, from the vertex `from` to the vertex `to`; the tip is the third corner.
  struct Use {
    int from, to;
    int triangle;
    ZEOMathPoint tip;

    std::pair<int, int> GetBar() const { return std::minmax(from, to); }
  };
  // A bar where a flat surface ends.
  struct Rim {
    int to;
    const Triangle* surface;
    ZEOMathPoint start;
    bool goesDown;  // What hangs together with it there does, or nothing does.
    bool isDone = false;
  };
  using FlatAndVertex = std::pair<int, int>;  // where the rim starts

  void ListUses() {
    ZEOMapOf3DoublesToInt vertices;
    int nbVertices = 0;
    const auto getVertex = [&](const ZEOMathPoint& point) {
      int vertex = 0;
      if (vertices.Locate(point.GetX(), point.GetY(), point.GetZ(), vertex)) return vertex;
      vertices.Insert(point.GetX(), point.GetY(), point.GetZ(), ++nbVertices);
      return nbVertices;
    };
    for (int triangle = 0; triangle < std::ssize(_surfaces); ++triangle) {
      const Triangle& corners = _surfaces[triangle];
      const int vertex[] = {getVertex(corners[0]), getVertex(corners[1]), getVertex(corners[2])};
      for (int k = 0; k < 3; ++k) _uses.push_back({vertex[k], vertex[(k + 1) % 3], triangle, corners[(k + 2) % 3]});
    }
    std::ranges::sort(_uses, {}, [](const Use& use) { return std::tuple(use.GetBar(), use.triangle); });
  }

  template <class Visit>
  void ForEachBar(Visit&& visit) {
    ZEOBarOfRun::Ask();
    for (auto first = _uses.begin(); first != _uses.end();) {
      const auto next =
          std::find_if(first, _uses.end(), [&](const Use& use) { return use.GetBar() != first->GetBar(); });
      visit(std::span<const Use>(first, next));
      first = next;
    }
  }

  static ZEOMathVector GetNormal(const Triangle& corners) {
    return ZEOMathDirection((corners[1] - corners[0]) ^ (corners[2] - corners[0]));
  }
  double GetHeight(const ZEOMathPoint& point, const Triangle& surface) const {
    return (point - surface[0]) * GetNormal(surface);
  }

  void JoinFlats(std::span<const Use> uses) {
    constexpr double Parallel = 1 - 1e-10;
    for (std::size_t i = 0; i < uses.size(); ++i) {
      for (std::size_t j = i + 1; j < uses.size(); ++j) {
        if (uses[i].from == uses[j].from) continue;  // They face different ways, or lie on each other.
        const Triangle &one = _surfaces[uses[i].triangle], &other = _surfaces[uses[j].triangle];
        if (GetNormal(one) * GetNormal(other) > Parallel) _flats.Join(uses[i].triangle, uses[j].triangle);
      }
    }
  }

  void AddRims(std::span<const Use> uses) {
    for (const Use& use : uses) {
      const int flat = _flats.Find(use.triangle);
      const Triangle& surface = _surfaces[use.triangle];
      bool isInside = false, goesDown = uses.size() == 1;
      for (const Use& other : uses) {
        isInside |= &other != &use && _flats.Find(other.triangle) == flat;
        goesDown |= GetHeight(other.tip, surface) < -_resolution;
      }
      const int corner = static_cast<int>(std::ranges::find(surface, use.tip) - surface.begin());
      if (!isInside) _rims.insert({{flat, use.from}, {use.to, &surface, surface[(corner + 1) % 3], goesDown}});
    }
  }

  // Surfaces have their outlines on the left, so the inner ones turn to the right. None for others, and where something
  // stands on the rim.
  MouthTriangles FillLoop(FlatAndVertex first) {
    const Triangle& surface = *_rims.at(first).surface;
    std::vector<ZEOMathPoint> corners;
    ZEOMathVector area;
    bool goesDown = true;
    for (FlatAndVertex at = first;;) {
      const auto found = _rims.find(at);
      if (found == _rims.end() || found->second.isDone) return {};
      Rim& rim = found->second;
      rim.isDone = true;
      goesDown = goesDown && rim.goesDown;
      corners.push_back(rim.start);
      const std::size_t last = corners.size() - 1;
      if (last > 1) area = area + ((corners[last - 1] - corners[0]) ^ (corners[last] - corners[0]));
      at.second = rim.to;
      if (at == first) break;
    }
    if (!goesDown || area * GetNormal(surface) >= 0) return {};

    std::ranges::reverse(corners);
    std::vector<std::array<int, 3>> triangles;
    MouthTriangles mouth;
    if (!Arrangement::TriangulateFlat(corners, triangles)) return {};
    for (const auto& [a, b, c] : triangles) mouth.push_back({corners[a], corners[b], corners[c]});
    return mouth;
  }

  const std::span<const Triangle> _surfaces;
  const double _resolution;
  std::vector<Use> _uses;  // by bar
  ZEODisjointSets _flats;  // of triangles
  std::map<FlatAndVertex, Rim> _rims;
};

}  // namespace

std::vector<MouthTriangles> FindMouths(std::span<const Triangle> surfaces, double resolution) {
  return MouthFinder(surfaces, resolution).Run();
}
