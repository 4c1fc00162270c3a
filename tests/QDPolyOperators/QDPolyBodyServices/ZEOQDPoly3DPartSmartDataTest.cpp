/*
 * Checks a lookup table over the shells, volumes and lumps of some input bodies. Entries are found
 * by their rank, which counts from 1 over the bodies in the given order, together with an expected
 * size and location. Shells can also be found by their faces and orientations. The fixture
 * completes the second volume before it computes the table, and the tests then query that table.
 */
#include "QDPolyBodyServices/ZEOQDPoly3DPartSmartData.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Row.h"

namespace {

constexpr short Free = ZEOQDPoly3DPartSmartData::FreeShell;
constexpr short Any = ZEOQDPoly3DPartSmartData::AnyShell;

// A free shell, then three boxes in a row. The second box has a wall inside.
class SmartData : public testing::Test {
 protected:
  // The wall has to be in its volume before the table is computed. The second computation must not
  // add the shells again: the tests count on exactly five.
  SmartData() {
    wall->AddCell(*free->GetDomain(1)->GetCell(1), 1);
    row.volumes[1]->AddDomain(*wall, ZEOLocationInside);
    data.ComputeSmartData();
    data.ComputeSmartData();
  }
  static ZEOShell* ShellOf(ZEOTopObject& holder) { return static_cast<ZEOShell*>(holder.GetDomain(1)); }
  // Makes a shell of the first faces of another one. `sign` is 1 to keep their orientations, or -1 to reverse them.
  ZEOShell* MakeShell(const ZEOShell& model, int nbFaces, short sign) {
    ZEOShell* shell = factory->CreateShell();
    for (int rank = 1; rank <= nbFaces; ++rank) {
      short orientation = 0;
      ZEOCell* face = model.GetCell(rank, &orientation);
      // A product of -1 and the model's orientation gives the other side of the same face.
      shell->AddCell(*face, static_cast<short>(sign * orientation));
    }
    return shell;
  }

  support::Factory factory;
  ZEOBody* free = support::MakeBody(factory, support::MakeSquare(1, 2, 1).Move(0, 0, 9), support::Kind::Skin);
  support::Row row{factory};
  ZEOShell* wall = factory->CreateShell();
  ZEOListPtrZEOBody bodies{free, row.body};
  ZEOQDPoly3DPartSmartData data{bodies};
};

TEST_F(SmartData, FindsWhatHasTheRightSize) {
  // The order of the shells: the free one, then those of the volumes, with the wall after the shell of the second
  // volume.
  int holder = -1;
  EXPECT_EQ(data.GetInputShell(1, 4, Free, &holder), ShellOf(*free));
  // 0 means that no volume holds the shell.
  EXPECT_EQ(holder, 0);
  EXPECT_EQ(data.GetInputShell(2, 6, ZEOLocationOuter, &holder), ShellOf(*row.volumes[0]));
  EXPECT_EQ(holder, 1);
  // A size of 0 matches any number of faces.
  EXPECT_EQ(data.GetInputShell(4, 0, Any, &holder), wall);
  EXPECT_EQ(holder, 2);
  EXPECT_FALSE(data.GetInputShell(2, 6, Free));
  EXPECT_FALSE(data.GetInputShell(2, 6, ZEOLocationVoid));
  EXPECT_FALSE(data.GetInputShell(2, 5, ZEOLocationOuter));
  // Ranks 0 and 6 are just outside the five shells.
  EXPECT_FALSE(data.GetInputShell(0, 0, Any));
  EXPECT_FALSE(data.GetInputShell(6, 0, Any));

  // The size of a volume is its number of shells, here the outer one and the wall. The size of a
  // lump is its number of volumes.
  EXPECT_EQ(data.GetInputVolume(2, 2, &holder), row.volumes[1]);
  EXPECT_EQ(holder, 1);
  EXPECT_FALSE(data.GetInputVolume(2, 1));
  EXPECT_EQ(data.GetInputLump(1, 3, &holder), row.body->GetDomain(1));
  EXPECT_EQ(holder, 2);
  EXPECT_FALSE(data.GetInputLump(1, 2, &holder));
  EXPECT_FALSE(data.GetInputLump(2, 0));
}

TEST_F(SmartData, FindsShellsByTheirFaces) {
  int same = -1, opposite = -1;
  const auto find = [&](const ZEOShell* shell) { data.RetrieveShellsContainingSetOfFaces(*shell, same, opposite); };
  find(MakeShell(*ShellOf(*row.volumes[2]), 6, 1));
  EXPECT_EQ(same, 5);
  EXPECT_EQ(opposite, 0);
  // Each neighbour has just one of the two faces, so neither contains the whole set. Shell 3 has
  // both faces, with the other orientation.
  find(MakeShell(*ShellOf(*row.volumes[1]), 2, -1));  // its faces to both neighbours
  EXPECT_EQ(same, 0);
  EXPECT_EQ(opposite, 3);
  find(MakeShell(*ShellOf(*row.volumes[1]), 1, 1));
  EXPECT_EQ(same, 3);
  EXPECT_EQ(opposite, 2);
  // The face of the wall is also in the free shell, but the expected rank is 4 for both sides.
  find(wall);
  EXPECT_EQ(same, 4);
  EXPECT_EQ(opposite, 4) << "matter on both sides";
  find(ShellOf(*support::MakeBody(factory, support::MakeCube(1), support::Kind::Skin)));
  EXPECT_EQ(same, 0);
  EXPECT_EQ(opposite, 0);

  ZEOListPtrZEOFace faces;
  ZEORawCollint orientations;
  const ZEOShell& first = *ShellOf(*row.volumes[0]);
  for (int rank = 1; rank <= 6; ++rank) {
    short orientation = 0;
    faces.Append(static_cast<ZEOFace*>(first.GetCell(rank, &orientation)));
    orientations.Append(orientation);
  }
  int volume = -1;
  EXPECT_EQ(data.RetrieveInputShellFromSpec(faces, orientations, ZEOLocationOuter, &volume), &first);
  EXPECT_EQ(volume, 1);
  EXPECT_FALSE(data.RetrieveInputShellFromSpec(faces, orientations, ZEOLocationVoid));
  // Unlike the search above, this one needs the complete shell and not a part of it.
  faces.RemoveAt(6);
  EXPECT_FALSE(data.RetrieveInputShellFromSpec(faces, orientations, ZEOLocationOuter)) << "one face is missing";
  // The number of faces is right again, so the wrong face itself has to be noticed.
  faces.Append(row.faces[3]);
  EXPECT_FALSE(data.RetrieveInputShellFromSpec(faces, orientations, ZEOLocationOuter))
      << "one face is of another shell";
}

}  // namespace
