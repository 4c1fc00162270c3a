#include "QDPolyBodyServices/ZEOQDPolyPlanarToolKit.h"

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "ToolKitTest.h"

namespace {

class PlanarToolKit : public ToolKitTest<ZEOQDPolyAdvancedToolKit> {
 protected:
  ZEOQDPolyPlanarToolKit planarKit{polyFactory, nullptr};
  ZEOPlane* MakePlane(double height) { return factory->CreatePlane(ZEOMathPlane({0, 0, height}, ZEOMathI, ZEOMathJ)); }
};

TEST_F(PlanarToolKit, PlaneOfWires) {
  ZEOPlane *plane = MakePlane(0), *above = MakePlane(0.5), *same = MakePlane(0);
  const std::vector<ZEOMathPoint> flat{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
  const struct {
    std::vector<ZEOMathPoint> points[2];
    ZEOPlane* supports[2];  // Of the curves of each wire.
    ZEOPlane* expected;
    int isSupport;
  } cases[] = {
      {{flat, flat}, {plane, plane}, plane, 1},       {{flat, flat}, {plane, nullptr}, plane, 0},
      {{flat, flat}, {above, same}, same, 0},         {{flat, {{0, 0, 0}, {0, 0, 1}}}, {plane, nullptr}, nullptr, 0},
      {{flat, flat}, {nullptr, nullptr}, nullptr, 0},
  };
  for (const auto& [points, supports, expected, isExpectedSupport] : cases) {
    ZEOListPtrZEOWire wires{nullptr};
    for (int i = 0; i < 2; ++i) {
      ZEOBody& body = *support::MakeWire(factory, points[i]);
      if (supports[i]) kit.UpdateBodyEdgesOnReferencePlane(body, *supports[i]);
      wires.Append(ZEOKVXCast<ZEOWire>(body.GetDomain(1)));
    }
    unsigned char isSupport = 7;
    EXPECT_EQ(planarKit.RetrieveOriginalPlaneContainingAllInputWires(wires, isSupport), expected);
    EXPECT_EQ(isSupport, isExpectedSupport);
  }
}

}  // namespace
