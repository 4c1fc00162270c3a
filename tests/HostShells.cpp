// Makes a solid of a host's triangles, with the function of README.md.

#include "shells.h"

#include <cstdio>

#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

int main() {
  ZEOGeoFactory* factory = ZEOCreateKVXContainer(0.001);
  ZEOBody* shells = MakeShells(factory, {{0, 0, 0}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}},
                               {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}}, {1, 1, 2, 3});
  std::unique_ptr<ZEOQDPolyTopOperator> closing(ZEOCreatePolyBodyCloseTopOper(factory, nullptr, shells));
  closing->Run();
  std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
      ZEOCreatePolyMassProperties3DGeoOper(factory, nullptr, closing->GetResult()));
  std::printf("%.0f\n", measure->GetVolume());
  ZEOCloseKVXContainer(factory);
}
