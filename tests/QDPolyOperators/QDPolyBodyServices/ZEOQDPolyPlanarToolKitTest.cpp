/*
 * Planes are looked for that contain several wires or a single topology. `MakePlane` creates
 * horizontal planes, `kit` puts the edges of a wire on one of them, and `planarKit` has to find it
 * again. The first test compares plane objects by pointer, the second one checks the mathematical
 * plane by a point that must lie in it.
 */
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
  // `plane` and `same` are equal in geometry but different objects, so the pointer tells which one
  // was found. The flag is 1 only where the curves of both wires lie on the returned plane. In the
  // third case `above` is half a unit off the points and is passed over for `same`. In the fourth,
  // the second wire rises out of the plane.
  const struct {
    std::vector<ZEOMathPoint> points[2];
    ZEOPlane* supports[2];  // by wire: the support of its curves
    ZEOPlane* expected;
    int isSupport;
  } cases[] = {
      {{flat, flat}, {plane, plane}, plane, 1},       {{flat, flat}, {plane, nullptr}, plane, 0},
      {{flat, flat}, {above, same}, same, 0},         {{flat, {{0, 0, 0}, {0, 0, 1}}}, {plane, nullptr}, nullptr, 0},
      {{flat, flat}, {nullptr, nullptr}, nullptr, 0},
  };
  for (const auto& [points, supports, expected, isExpectedSupport] : cases) {
    // The list starts with a null wire, which must not disturb the search.
    ZEOListPtrZEOWire wires{nullptr};
    for (int i = 0; i < 2; ++i) {
      ZEOBody& body = *support::MakeWire(factory, points[i]);
      if (supports[i]) kit.UpdateBodyEdgesOnReferencePlane(body, *supports[i]);
      wires.Append(ZEOKVXCast<ZEOWire>(body.GetDomain(1)));
    }
    // The value 7 is no valid answer, so a flag that is never set is noticed.
    unsigned char isSupport = 7;
    EXPECT_EQ(planarKit.RetrieveOriginalPlaneContainingAllInputWires(wires, isSupport), expected);
    EXPECT_EQ(isSupport, isExpectedSupport);
  }
}

TEST_F(PlanarToolKit, PlaneOfTopology) {
  ZEOBody& flat = *support::MakeWire(factory, {{0, 0, 2}, {1, 0, 2}, {1, 1, 2}});
  ZEOBody& made = *support::MakeWire(factory, {{0, 0, 2}, {1, 0, 2}, {1, 1, 2}});
  kit.UpdateBodyEdgesOnReferencePlane(made, *MakePlane(2));
  // The plate is 1 thick and gets its middle plane at height 0.5, though it doesn't lie in it. The
  // cube has no thinnest direction and gets none. An edge or a vertex lies in many planes, so its
  // point is taken from the line of the edge or is the vertex itself.
  const struct {
    const char* name;
    const ZEOTopology& topology;
    bool hasPlane, isInPlane;
    ZEOMathPoint inPlane;  // another point of the plane
  } cases[] = {
      {"wires on a support", made, true, true, {5, 5, 2}},
      {"flat wire", *flat.GetDomain(1), true, true, {5, 5, 2}},
      {"face", *support::MakeBody(factory, support::MakeSquare(2), support::Kind::Skin), true, true, {5, 5, 0}},
      {"edge", *MakeEdge({{1, 1, 1}, {1, 1, 4}}), true, true, {1, 1, 9}},
      {"vertex", *At({1, 2, 3}), true, true, {1, 2, 3}},
      {"plate", *support::MakeBody(factory, support::MakeBox({0, 0, 0}, {4, 5, 1})), true, false, {9, 9, 0.5}},
      {"cube", *support::MakeBody(factory, support::MakeCube(2)), false, false, {0, 0, 0}}};
  for (const auto& [name, topology, hasPlane, isInPlane, inPlane] : cases) {
    ZEOMathPlane plane;
    unsigned char flag = 7;
    EXPECT_EQ(planarKit.RetrieveMathPlaneFromTopo(topology, plane, flag), hasPlane) << name;
    EXPECT_EQ(flag, isInPlane) << name;
    EXPECT_NEAR(plane.GetSignedDistance(inPlane), 0, 1e-9) << name;
  }
}

}  // namespace
