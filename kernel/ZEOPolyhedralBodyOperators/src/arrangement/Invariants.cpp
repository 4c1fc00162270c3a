/*
 * Checks a mesh of triangles and the regions they bound, and aborts the program at the first
 * broken rule. No two triangles in the band may have the same corners, and the skin of each region
 * has to be closed. For the latter, each triangle between two regions adds its half-edges to both,
 * with opposite senses, and the senses along each bar of a region must cancel out.
 */
#include "Invariants.h"

#include <cstdio>
#include <cstdlib>
#include <string>
#include <tuple>

#include "WQ2CLAMP/ZEOSystem.h"

namespace Arrangement {

namespace {

// A half-edge in the skin of a region. `sense` is 1 if it runs from the lower end of the bar.
struct Run {
  int region;
  Bar bar;
  int sense;
};

// A triangle with the same region on both sides is in no skin. With sign 1, vertices 4, 7, 2 give
// region[0] the senses 1, -1, 1, and region[1] the reverse.
void AddRuns(const std::array<int, 3>& vertex, const Patch& patch, int sign, std::vector<Run>& runs) {
  if (patch.region[0] == patch.region[1]) return;
  for (int k = 0; k < 3; ++k) {
    const int from = vertex[k], to = vertex[(k + 1) % 3], sense = from < to ? sign : -sign;
    runs.push_back({patch.region[0], Bar(from, to), sense});
    runs.push_back({patch.region[1], Bar(from, to), -sense});
  }
}

[[noreturn]] void Fail(const char* step, const std::string& what, const ZEOMathPoint& place) {
  std::fprintf(stderr, "%s: %s at (%g, %g, %g)\n", step, what.c_str(), place.GetX(), place.GetY(), place.GetZ());
  std::abort();
}

void CheckSkins(const Mesh& mesh, const Regions& regions, const char* step) {
  auto runs = mesh.CollectFromTriangles<Run>([&](int triangle, std::vector<Run>& list) {
    const Patch& patch = regions.patch[regions.GetPatch(mesh, triangle)];
    const std::array<int, 3> vertex = mesh.GetVertices(triangle);
    // A patch with parts counts once for each part, with that part's regions and sign in place of
    // its own.
    if (patch.parts.empty()) AddRuns(vertex, patch, 1, list);
    for (const Patch::Part& part : patch.parts) AddRuns(vertex, regions.patch[part.patch], part.sign, list);
  });
  // The key leaves out the bar's other end, so the comparison has to settle ties. The loop below
  // needs equal bars of a region side by side.
  SortByKey(
      runs, [](const Run& run) { return MakeKey(run.region, run.bar.a); },
      [](const Run& one, const Run& two) { return std::tie(one.region, one.bar) < std::tie(two.region, two.bar); });
  const Run* first = nullptr;
  int nbOpen = 0;
  for (std::size_t i = 0, next; i < runs.size(); i = next) {
    int sum = 0;
    for (next = i; next < runs.size() && runs[next].region == runs[i].region && runs[next].bar == runs[i].bar; ++next)
      sum += runs[next].sense;
    // More than two triangles may share a bar, as long as their senses cancel out.
    if (sum == 0) continue;
    if (!first) first = &runs[i];
    nbOpen += runs[i].region == first->region;
  }
  if (!first) return;
  const std::string what =
      std::to_string(nbOpen) + " bars of region " + std::to_string(first->region) + " are open, the first";
  Fail(step, what, mesh.GetPosition(first->bar.a));
}

void CheckTriangles(const Mesh& mesh, const char* step) {
  auto corners = mesh.CollectFromTriangles<std::array<int, 3>>([&](int triangle, auto& list) {
    // Sorted corners make triangles equal whatever their first corner or orientation, and put
    // equal corners of one triangle next to each other: 5, 3, 5 becomes 3, 5, 5.
    if (mesh.IsInBand(triangle)) list.push_back(GetSorted(mesh.GetVertices(triangle)));
  });
  std::sort(corners.begin(), corners.end());
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const auto [a, b, c] = corners[i];
    if (a == b || b == c) Fail(step, "a triangle has two equal corners", mesh.GetPosition(b));
    if (i > 0 && corners[i] == corners[i - 1]) Fail(step, "two triangles have the same corners", mesh.GetPosition(a));
  }
}

}  // namespace

void CheckInvariants(const Mesh& mesh, const Regions& regions, const char* step) {
#ifdef ZEO_TESTS
  constexpr bool isForTests = true;
#else
  constexpr bool isForTests = false;
#endif
  // Outside test builds this returns before the environment is read.
  if (!isForTests || !ZEOGetEnv("ZEOCheckArrangements")) return;
  CheckTriangles(mesh, step);
  CheckSkins(mesh, regions, step);
}

}  // namespace Arrangement
