/*
 * Combines small boxes and squares with the n-ary operator and compares the result with volumes,
 * areas and counts worked out by hand. Meshes are turned into bodies and added as operands,
 * options are set before Run, and GetResult follows it. The first test walks a table of cases and
 * also hands the observer's reports to CheckSources. The other two check that rotated boxes and
 * reversed squares still give the expected counts.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryCombine.h"

#include <gtest/gtest.h>

#include "Measures.h"
#include "Reports.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"

using support::Kind;
using support::MakeBox;
using support::MakePolyBody;
using support::Triangles;

namespace {

ZEORef<ZEOPolyBody> MakeSolid(const ZEOMathPoint& low, const ZEOMathPoint& high) {
  return MakePolyBody(MakeBox(low, high));
}
// Centres the square on the z axis, as MakeSquare starts at the origin. With size 4 it spans -2 to
// 2 and cuts right through a cube from -1 to 1; with size 1 it ends inside.
ZEORef<ZEOPolyBody> MakeFlat(double size, double z = 0) {
  return MakePolyBody(support::MakeSquare(size).Move(-size / 2, -size / 2, z), Kind::Skin);
}

// Bits that a case joins with |. Merging is zero, so it stands for the absence of Dividing and
// can't be tested with &.
enum Option { Merging = 0, Dividing = 1, Surfacic = 2, AllSpace = 4, NoSlivers = 8 };

TEST(ZEOPolyBodyNaryCombine, KeepsEverything) {
  const ZEORef<ZEOPolyBody> cube = MakeSolid({-1, -1, -1}, {1, 1, 1});
  // The box has twelve triangles, two per side. This mesh keeps the first ten and `lid` the last
  // two, so together they cover the cube without overlap. Corners and groups must be cut to the
  // same length.
  Triangles open = MakeBox({-1, -1, -1}, {1, 1, 1});
  open.corners.resize(10);
  open.groups.resize(10);
  Triangles lid = MakeBox({-1, -1, -1}, {1, 1, 1});
  lid.corners.erase(lid.corners.begin(), lid.corners.begin() + 10);
  lid.groups.resize(2);
  // The crossing cubes share a unit cube, so the volume is 8 + 8 - 1 = 15. Divided, both surfaces
  // stay whole: area 24 + 24 = 48, and three split sides per cube give 2 * (6 + 3) = 18 faces.
  // Merged, the 3 + 3 inside the other cube vanish, which leaves 42. The plate adds 4 * 0.01 =
  // 0.04 to the volume and 4 + 0.08 to the area; when it joins its cube, the common side of area 4
  // goes too.
  const struct {
    const char* name;
    std::vector<ZEORef<ZEOPolyBody>> operands;
    int options;
    double volume, area;
    int volumes, faces;
  } cases[] = {
      {"crossing cubes", {cube, MakeSolid({0, 0, 0}, {2, 2, 2})}, Dividing, 15, 48, 3, 18},
      {"crossing cubes, merged", {cube, MakeSolid({0, 0, 0}, {2, 2, 2})}, Merging, 15, 42, 1, 12},
      {"crossing cubes as surfaces", {cube, MakeSolid({0, 0, 0}, {2, 2, 2})}, Surfacic, 0, 48, 0, 18},
      {"three cubes in a row",
       {cube, MakeSolid({1, -1, -1}, {3, 1, 1}), MakeSolid({3, -1, -1}, {5, 1, 1})},
       Dividing,
       24,
       64,
       3,
       16},
      {"cube and square", {cube, MakeFlat(4)}, Dividing, 8, 40, 2, 12},
      {"cube and square in it", {cube, MakeFlat(1)}, Dividing, 8, 25, 1, 7},
      {"cube and square in it, merged", {cube, MakeFlat(1)}, Merging, 8, 24, 1, 6},
      {"box and lid", {MakePolyBody(open, Kind::Skin), MakePolyBody(lid, Kind::Skin)}, Merging, 0, 24, 0, 6},
      {"box and lid, filled",
       {MakePolyBody(open, Kind::Skin), MakePolyBody(lid, Kind::Skin)},
       Dividing | AllSpace,
       8,
       24,
       1,
       6},
      {"a thin plate on a cube", {cube, MakeSolid({-1, -1, 1}, {1, 1, 1.01})}, Dividing, 8.04, 28.08, 2, 11},
      {"a thin plate joins its cube",
       {cube, MakeSolid({-1, -1, 1}, {1, 1, 1.01})},
       Dividing | NoSlivers,
       8.04,
       24.08,
       1,
       10},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    ZEOPolyBodyNaryCombine::Options options;
    options.SetKeepDividing(2, test.options & Dividing);
    options.SetKeepFull(2, 3, test.options & Dividing);
    options.SetAllSpacePartitionAsVolume((test.options & AllSpace) != 0);
    // The limit must lie above the plate's thickness of 0.01 for the plate to join the cube.
    if (test.options & NoSlivers) options.SetMinSpacePartitionThickness(0.1);
    ZEOPolyBodyNaryCombine combine;
    combine.SetOptions(options);
    combine.SetSurfacicMode((test.options & Surfacic) != 0);
    std::vector<const ZEOPolyBody*> operands;
    for (const auto& operand : test.operands) {
      // The size is read before the push, so operands are numbered from 0 and each number is the
      // index in the list that CheckSources gets.
      combine.AddOperand(operand.Get(), nullptr, static_cast<int>(operands.size()));
      operands.push_back(operand.Get());
    }
    Reports reports;
    combine.SetObserver(&reports);
    ASSERT_EQ(combine.Run(), S_OK);
    ZEORef<ZEOPolyBody> result;
    ASSERT_EQ(combine.GetResult(result.Out()), S_OK);
    // In surfacic mode, or when open skins aren't filled, there are no volumes, and 0 is compared
    // without calling GetVolume.
    EXPECT_NEAR(result->GetNbVolumes() > 0 ? GetVolume(result) : 0, test.volume, 1e-9);
    EXPECT_NEAR(GetArea(result), test.area, 1e-9);
    EXPECT_EQ(result->GetNbVolumes(), test.volumes);
    EXPECT_EQ(result->GetNbFaces(), test.faces);
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
    CheckSources(*result, reports, operands);
  }
}

// After a rotation, rounding moves flush sides out of their common plane. The pieces must stay the same.
TEST(ZEOPolyBodyNaryCombine, FindsTheSameFacesInEveryPose) {
  for (const double angle : {0.0, 0.3, 0.6, 0.9}) {
    SCOPED_TRACE(angle);
    const auto makeBox = [&](const ZEOMathPoint& low, const ZEOMathPoint& high) {
      return MakePolyBody(MakeBox(low, high).Turn({1, 0.4, 0.7}, angle));
    };
    // The third box lies within the union of the others and is cut in two where they touch at y =
    // 1. It splits the second box into a left and a right part, while the first stays connected
    // below z = 2: 2 + 2 + 1 = 5 volumes.
    const std::vector<ZEORef<ZEOPolyBody>> boxes{makeBox({0, 0, 1}, {3, 1, 3}), makeBox({0, 1, 2}, {3, 3, 3}),
                                                 makeBox({1, 0, 2}, {2, 3, 3})};
    ZEOPolyBodyNaryCombine::Options options;
    options.SetKeepDividing(2, true);
    ZEOPolyBodyNaryCombine combine;
    combine.SetOptions(options);
    for (const auto& box : boxes) combine.AddOperand(box.Get());
    ZEORef<ZEOPolyBody> result;
    ASSERT_EQ(combine.Run(), S_OK);
    ASSERT_EQ(combine.GetResult(result.Out()), S_OK);
    EXPECT_EQ(result->GetNbVolumes(), 5);
    EXPECT_EQ(result->GetNbFaces(), 28);
  }
}

// Squares side by side share an edge. They get the same orientation, so that they form one shell.
TEST(ZEOPolyBodyNaryCombine, TurnsFacesToAgree) {
  // The first pair spells out its type so that the list's element type can be deduced; the others
  // may then be plain braces.
  for (const auto& [isTurned, isSurfacic] : {std::pair(false, false), {true, false}, {true, true}}) {
    // Spans x from 1 to 3, so it shares the side at x = 1 with the centred square from -1 to 1.
    Triangles beside = support::MakeSquare(2).Move(1, -1, 0);
    const ZEORef<ZEOPolyBody> one = MakeFlat(2), two = MakePolyBody(isTurned ? beside.Invert() : beside, Kind::Skin);
    ZEOPolyBodyNaryCombine combine;
    combine.SetSurfacicMode(isSurfacic);
    combine.AddOperand(one.Get());
    combine.AddOperand(two.Get());
    ZEORef<ZEOPolyBody> result;
    ASSERT_EQ(combine.Run(), S_OK);
    ASSERT_EQ(combine.GetResult(result.Out()), S_OK);
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
    EXPECT_EQ(result->GetNbEdges(), 5);
  }
}

}  // namespace
