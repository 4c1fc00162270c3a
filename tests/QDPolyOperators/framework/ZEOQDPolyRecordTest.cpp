/*
 * Tests the description of record fields, where one function both writes and reads. The first test
 * writes a struct with many kinds of fields and reads it back at ten times the size, so lengths
 * and positions grow while other values don't. The second checks that impossible counts are
 * refused before a list is sized by them.
 */
#include "framework/ZEOQDPolyRecord.h"

#include <gmock/gmock.h>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"

namespace {

using testing::ElementsAre;

// One field of each kind, and a list of groups.
struct Options {
  unsigned char on = 0;
  int side = 0;
  ZEOUnicodeString name;
  double gap = 0, angle = 0;
  ZEOMathPoint place;
  ZEOMathPlane plane;
  ZEOMathDirection direction;
  ZEORawCollint ranks;
  ZEOColl<ZEORawColldouble> groups;

  void DescribeRecord(ZEOQDPolyRecord& record) {
    record.Header();
    record.Boolean("On", on);
    record.Short("Side", side);
    record.Text("Name", name);
    record.Length("Gap", gap);
    record.Double("Angle", angle);
    record.Point("Place", place);
    record.Plane("Plane", plane);
    record.Direction("Direction", direction);
    // A local copy serves both directions: in writing it carries the size, in reading it receives
    // the recorded one.
    int nbRanks = ranks.Size();
    record.Long("NbRanks", nbRanks);
    record.Longs("Ranks", nbRanks, ranks);
    int nbGroups = groups.Size();
    // Count rather than Long, because the list is sized by this number before the groups are read.
    // A refused count comes back as 0, so the loop has nothing to do.
    record.Count("NbGroups", nbGroups);
    // Changes nothing in writing. In reading it creates the groups that the loop then fills.
    groups.SetSize(nbGroups);
    for (ZEORawColldouble& group : groups) {
      int size = group.Size();
      record.Long("Size", size);
      record.Doubles("Group", size, group);
    }
  }
};

TEST(ZEOQDPolyRecord, WhatWasWrittenComesBackInTheSizeOfTheReplay) {
  Options written;
  written.on = 1;
  written.side = -1;
  written.name = "wall";
  written.gap = 2.5;
  written.angle = 0.5;
  written.place = ZEOMathPoint(1, 2, 3);
  written.plane.SetOrigin(ZEOMathPoint(0, 0, 4));
  written.direction = ZEOMathDirection(ZEOMathVector(0, 3, 0));
  written.ranks = {5, 6};
  written.groups = {{1.0, 2.0}, {}, {3.0}};
  ZEOKVXStream stream;
  {
    // The block ends the writing record before the stream is rewound.
    ZEOQDPolyRecord record(stream, 1);
    written.DescribeRecord(record);
  }
  stream.Rewind();

  Options read;
  // Old content has to be replaced by the two recorded ranks, not extended.
  read.ranks = {1, 2, 3};
  ZEOKVXTQBScaleManager::SetReplayScale(10);
  // Takes over the scale of 10 when it is constructed. The reset on the next line doesn't affect
  // it, and the reading below still multiplies by 10.
  const ZEOKVXTQBScaleManager scaling;
  ZEOKVXTQBScaleManager::SetReplayScale(1);
  ZEOQDPolyRecord record(stream, 1, scaling);
  read.DescribeRecord(record);
  ASSERT_TRUE(record.Close());
  EXPECT_EQ(read.on, 1);
  EXPECT_EQ(read.side, -1);
  EXPECT_EQ(read.name, "wall");
  // 2.5 * 10. The angle is a plain double and stays 0.5, while points and the origin of the plane
  // are scaled like lengths.
  EXPECT_EQ(read.gap, 25);
  EXPECT_EQ(read.angle, 0.5);
  EXPECT_EQ(read.place.GetY(), 20);
  EXPECT_EQ(read.plane.GetOrigin().GetZ(), 40);
  // The vector (0, 3, 0) was normalised to length 1, and a direction isn't scaled.
  EXPECT_EQ(read.direction.GetY(), 1);
  EXPECT_THAT(read.ranks, ElementsAre(5, 6));
  EXPECT_EQ(read.groups, written.groups);
}

TEST(ZEOQDPolyRecord, CountsThatCannotBeAreRefused) {
  const ZEOKVXTQBScaleManager scaling;
  // Three values follow the count, so 4 asks for more than the stream has left. 1 << 30 would also
  // mean a huge allocation if it were believed.
  for (const int count : {-1, 4, 1 << 30}) {
    ZEOKVXStream stream;
    stream.WriteLong("NbGroups", count);
    for (int size = 0; size < 3; ++size) stream.WriteLong("Size", 0);
    stream.Rewind();
    ZEOQDPolyRecord record(stream, 1, scaling);
    int read = 0;
    record.Count("NbGroups", read);
    EXPECT_EQ(read, 0);
    EXPECT_FALSE(record.Close()) << count;
  }
}

}  // namespace
