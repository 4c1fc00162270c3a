// Makes a solid of a host's triangles, and measures the triangles of that, with the functions of README.md.

#include "shells.h"

#include <cstdio>

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"

int main() {
  ZEOGeoFactory* factory = ZEOCreateKVXContainer(0.001);
  ZEOBody* shells = MakeShells(factory, {{0, 0, 0}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}},
                               {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}}, {1, 1, 2, 3});
  if (MakeShells(factory, {{0, 0, 0}, {6, 0, 0}, {0, 6, 0}}, {{0, 1, 2}, {0, 1, 3}}, {1, 1})) return 1;  // no point 3
  // Floor, roof and one wall are folded out of one sheet. A wall that stands out on both sides divides the room.
  const std::vector<std::array<int, 3>> folded{{0, 1, 5}, {0, 5, 4}, {1, 2, 6}, {1, 6, 5}, {2, 3, 7}, {2, 7, 6}};
  const ZEOListPtrZEOBody walls{
      MakeShells(factory, {{0, 0, 0}, {2, 0, 0}, {2, 0, 2}, {0, 0, 2}, {0, 2, 0}, {2, 2, 0}, {2, 2, 2}, {0, 2, 2}},
                 folded, {1, 1, 2, 2, 3, 3}),
      MakeShells(factory, {{0, 0, 2}, {0, 0, 0}, {0, 2, 0}, {0, 2, 2}}, {{0, 1, 2}, {0, 2, 3}}, {1, 1}),
      MakeShells(factory, {{0, 0, 0}, {2, 0, 0}, {2, 0, 2}, {0, 0, 2}}, {{0, 1, 2}, {0, 2, 3}}, {1, 1}),
      MakeShells(factory, {{0, 2, 0}, {2, 2, 0}, {2, 2, 2}, {0, 2, 2}}, {{0, 1, 2}, {0, 2, 3}}, {1, 1}),
      MakeShells(factory, {{1, -1, 0}, {1, 3, 0}, {1, 3, 2}, {1, -1, 2}}, {{0, 1, 2}, {0, 2, 3}}, {1, 1})};
  if (MakeRooms(factory, walls)->GetCells(3).Size() != 2) return 1;
  std::unique_ptr<ZEOQDPolyTopOperator> closing(ZEOCreatePolyBodyCloseTopOper(factory, nullptr, shells));
  closing->Run();

  std::vector<ZEOMathPoint> points;
  std::vector<std::array<int, 3>> triangles;
  GetTriangles(factory, *closing->GetResult(), points, triangles);
  double volume = 0;
  for (const auto& [a, b, c] : triangles) {
    volume += (points[a] - ZEOMathPoint()) * ((points[b] - ZEOMathPoint()) ^ (points[c] - ZEOMathPoint())) / 6;
  }
  std::printf("%.0f\n", volume);
  ZEOCloseKVXContainer(factory);
}
