/*
 * Tests a class that works out from a journal of faces which volume each piece of a divided body
 * comes from. The fixture divides two of three boxes in a row with a plane, and the tests then ask
 * for sources, sides and neighbours, or have the volumes reported in the journal. Compute has to
 * run before there are any images to ask for.
 */
#include "QDPolyAdvancedBool/ZEOQDPolyVolumePartitionJournaling.h"

#include "public/ZEOQDPolySplitVolumeTopOper.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

namespace {

using namespace support;

class VolumePartitionJournaling : public OperatorTest {
 protected:
  using Filiation = ZEOQDPolyVolumePartitionJournaling;

  // Divides the first two of three boxes at half height. The journal only reports faces.
  VolumePartitionJournaling() {
    auto* split = ZEOCreatePolySplitVolumeTopOper(factory.Get(), NewTopData(), row.body, plane, ZEOSplitBothSides);
    split->SetListOfSpecCellsToDivide({row.volumes[0], row.volumes[1]});
    split->DisableSimplifMode();
    pieces = Run(split);
  }
  double GetHeight(const ZEOCell& volume) const {
    ZEOMathPoint point;
    volume.GetInnerPoint(point);
    return point.GetZ();
  }

  // Row and plane are initialized before the body of the constructor runs, which divides the one
  // with the other.
  const Row row{factory};
  ZEOBody* plane = MakeBody(factory, MakeSquare(6).Move(-1, -1, 0.5), Kind::Skin);
  ZEOBody* pieces = nullptr;
};

TEST_F(VolumePartitionJournaling, TellsSourcesAndSides) {
  ASSERT_TRUE(pieces);
  Filiation filiation(*row.body, *pieces, *journal, nullptr);
  filiation.SetListOfPartitioningBodies({plane});
  EXPECT_EQ(filiation.GetNbImageVolumes(), 0);
  ASSERT_EQ(filiation.Compute(), S_OK);
  ASSERT_EQ(filiation.GetNbSourceVolumes(), 3);
  // Two boxes in two pieces each and one left whole.
  ASSERT_EQ(filiation.GetNbImageVolumes(), 5);
  for (int source = 1; source <= 3; ++source) {
    EXPECT_EQ(filiation.GetSourceVolume(source), row.volumes[source - 1]);
    ZEORawCollint images;
    ASSERT_EQ(filiation.GetImageVolumesIndexesFromSourceVolume(*row.volumes[source - 1], images), S_OK);
    EXPECT_EQ(images.Size(), source == 3 ? 1 : 2);
    for (const int image : images) {
      ZEOVolume* found = nullptr;
      ZEOVolume* volume = filiation.GetImageVolumeFiliation(image, found);
      EXPECT_EQ(volume, filiation.GetImageVolume(image));
      EXPECT_EQ(found, row.volumes[source - 1]);

      ZEOListPtrZEOFace faces;
      ZEORawCollint bodies, sides;
      ZEOListPtrZEOCell behind, neighbours;
      filiation.GetImageVolumePartitioningInfo(image, found, faces, bodies, sides, &behind);
      // The plane's oriented normals point down.
      const int side = GetHeight(*volume) > 0.5 ? -1 : 1;
      // The plane is body 1 of the list, which counts from 1. The undivided box touches no
      // partitioning body, so both lists are empty.
      EXPECT_EQ(bodies, images.Size() == 2 ? ZEORawCollint{1} : ZEORawCollint());
      EXPECT_EQ(sides, images.Size() == 2 ? ZEORawCollint{side} : ZEORawCollint());
      filiation.GetImageVolumeNeighborhood(image, 1, faces, neighbours);
      EXPECT_EQ(neighbours, behind);
      filiation.GetImageVolumeNeighborhood(image, 0, faces, neighbours);
      // Half of the first box touches its other half and a half of the second box, which makes 2.
      // Half of the second also touches the third box, hence 3, and the third touches both halves
      // of the second.
      EXPECT_EQ(neighbours.Size(), source == 3 ? 2 : source + 1);
    }
  }
  ZEORawCollint none;
  // A piece isn't a source, so asking for its images fails.
  EXPECT_EQ(filiation.GetImageVolumesIndexesFromSourceVolume(*filiation.GetImageVolume(1), none), E_FAIL);
  EXPECT_FALSE(filiation.GetSourceVolume(0));
  EXPECT_FALSE(filiation.GetImageVolume(6));
}

// The third box is replaced by a new volume, because one of its faces is divided.
TEST_F(VolumePartitionJournaling, TellsTheJournalOnRequest) {
  const struct {
    bool deletions, groups;
    std::vector<int> types;
  } cases[] = {
      {false, false, {21, 21, 21, 21, 21}},
      {false, true, {24, 24, 23}},
      {true, false, {21, 21, 21, 21, 21, 26}},
      {true, true, {24, 24, 23}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << test.deletions << test.groups);
    const std::size_t nbBefore = GetItems().size();
    // Holds the journal of the division while each case writes to a copy, so that no case sees the
    // entries of another. Only the types after the copied entries are compared.
    const ZEORef<ZEOKVXJournalList> former(journal);
    journal.Reset(new ZEOKVXJournalList(nullptr));
    journal->InsertCopy(*former);
    Filiation filiation(*row.body, *pieces, *journal, nullptr);
    filiation.EnableVolumeReportingInJournal(test.deletions, test.groups);
    filiation.Compute();
    std::vector<int> types;
    const std::vector<Item> items = GetItems();
    for (std::size_t i = nbBefore; i < items.size(); ++i) types.push_back(items[i].type);
    EXPECT_EQ(types, test.types);
    journal = former;
  }
}

}  // namespace
