/*
 * Queries, merges and cuts down a body made of three volumes in a row. A Row supplies the body
 * together with the volumes and the four faces across the row, so results are compared with known
 * cells by address rather than by shape. The tests share no state: each builds its own factory,
 * row and kit. The factory is declared first and is therefore destroyed last, after the kit that
 * works on its body.
 */
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"

#include <gmock/gmock.h>

#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"
#include "support/ExactBodies.h"
#include "support/Row.h"

using namespace testing;
using namespace support;

TEST(ZEOVolumePartitionBodyToolKit, KnowsNeighbours) {
  Factory factory;
  const Row row(factory, MakeExactBody);
  ASSERT_EQ(ZEOQDPolyCheckUp::CheckTopo(row.body), S_OK);
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(ZEOCreateVolumePartitionBodyToolKit(row.body, nullptr));
  ASSERT_TRUE(kit);
  for (int k = 0; k <= 3; ++k) {
    ZEOVolume *ahead, *behind;
    kit->GetVolumesOfFace(*row.faces[k], ahead, behind);
    // Face k lies between volumes k - 1 and k, and its normal points into k. At the ends of the
    // row one side has no volume and must be set to null, as both pointers are uninitialized
    // before the call.
    EXPECT_EQ(ahead, k < 3 ? row.volumes[k] : nullptr) << "where the surface's normal points";
    EXPECT_EQ(behind, k > 0 ? row.volumes[k - 1] : nullptr);
  }
  ZEOListPtrZEOVolume neighbours, first, second;
  ZEOListPtrZEOFace faces;
  ZEORawCollint orientations;
  kit->GetNeighbours(*row.volumes[1], neighbours, faces);
  EXPECT_EQ(neighbours, ZEOListPtrZEOVolume({row.volumes[0], row.volumes[2]}));
  EXPECT_EQ(faces, ZEOListPtrZEOFace({row.faces[1], row.faces[2]}));
  kit->GetInternalFaces(faces, &first, &second);
  EXPECT_EQ(faces, ZEOListPtrZEOFace({row.faces[1], row.faces[2]}));
  // This list runs parallel to the faces and holds the volume ahead of each: face 1 points into
  // volume 1, face 2 into volume 2.
  EXPECT_EQ(first, ZEOListPtrZEOVolume({row.volumes[1], row.volumes[2]}));
  kit->GetSkinFacesOfVolume(*row.volumes[0], faces);
  EXPECT_EQ(faces.Size(), 5);
  kit->GetSkinFaces(faces, orientations);
  // Three volumes with six faces make 18. The two faces between them are counted twice and aren't
  // skin, so 18 - 2 * 2 = 14 remain.
  EXPECT_EQ(faces.Size(), 14);
  // Volume 2 lies behind the last face, so the normal points out of the matter.
  EXPECT_EQ(orientations[faces.Locate(row.faces[3])], -1);
  EXPECT_EQ(kit->GetLump(*row.faces[1]), row.body->GetDomain(1));
}

TEST(ZEOVolumePartitionBodyToolKit, ProposesToMerge) {
  Factory factory;
  const Row row(factory, MakeExactBody);
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(ZEOCreateVolumePartitionBodyToolKit(row.body, nullptr));
  std::vector<ZEOVolumePartitionBodyToolKit::MergeableVolumes> parts;
  ZEOListPtrZEOFace removed;
  ASSERT_TRUE(kit->GetMergeProposal(parts, removed));
  EXPECT_EQ(removed.Size(), 2);
  ASSERT_EQ(parts.size(), 1);
  EXPECT_EQ(parts[0].volumes.Size(), 3);
  ASSERT_EQ(parts[0].boundary->GetNbDomains(), 1);
  EXPECT_TRUE(ZEOKVXCast<ZEOShell>(parts[0].boundary->GetDomain(1))->IsClosed());
  EXPECT_DOUBLE_EQ(Tessellate(*parts[0].boundary, 0.01).GetVolume(), 3);
}

TEST(ZEOVolumePartitionBodyToolKit, TakesVolumesOut) {
  Factory factory;
  const Row row(factory, MakeExactBody);
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(ZEOCreateVolumePartitionBodyToolKit(row.body, nullptr));
  // The body has 16 faces. Keeping volumes 0 and 1 loses five of volume 2's six faces, as the
  // sixth still bounds volume 1. Without volume 1, its two shared faces stay, four are lost, and
  // the rest falls into two lumps.
  const struct {
    const char* name;
    std::vector<int> listed;
    unsigned char remove;
    std::vector<int> lumps;  // by lump: its number of volumes
    int nbLostFaces;
  } cases[] = {
      {"neighbours", {0, 1}, 0, {2}, 5},
      {"without the one between", {1}, 1, {1, 1}, 4},
      {"all", {0, 1, 2}, 0, {3}, 0},
      {"none", {0, 1, 2}, 1, {}, 16},
  };
  for (const auto& test : cases) {
    ZEOListPtrZEOCell listed;
    for (const int volume : test.listed) listed.Append(row.volumes[volume]);
    ZEOListPtrZEOFace lost;
    const ZEOBody* body = kit->CreateBodyFromVolumes(listed, test.remove, &lost);
    EXPECT_EQ(lost.Size(), test.nbLostFaces) << test.name;
    ASSERT_EQ(body != nullptr, !test.lumps.empty()) << test.name;
    for (std::size_t k = 0; body && k < test.lumps.size(); ++k) {
      EXPECT_EQ(body->GetDomain(static_cast<int>(k) + 1)->GetNbCells(), test.lumps[k]) << test.name;
    }
    for (int k = 0; body && k < 3; ++k) {
      // A volume stays if it is listed and `remove` is 0, or if it isn't listed and `remove` is 1.
      // The result holds the original volumes themselves, not copies.
      const bool isListed = std::count(test.listed.begin(), test.listed.end(), k) > 0;
      EXPECT_EQ(body->IsHolding(*row.volumes[k]), isListed != (test.remove != 0)) << test.name;
    }
  }
}
