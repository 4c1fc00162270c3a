/*
 * Checks how lists of anomalies become something a caller can use. One test turns a list into a
 * single error with a diagnosis for each anomaly. The other replaces the cells in a list, step by
 * step, and then reads the pairs of faces that intersect. The lists hold plain pointers, so each
 * test ends its use of a list with ReleaseList.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

TEST(ZEOQDPolyAnomaly, BuildsOneErrorOfAList) {
  Factory factory;
  ZEOBody* body = MakeBody(factory, MakeCube(2));
  ZEOBody* farBody = MakeBody(factory, MakeCube(2).Move(2e6, 0, 0));
  const char* const extrusion = "QDPolyInPolyBodyLinearExtrusion_ERR_9208";
  // The error gets the specific number 9224 only if both anomalies have description 17. With 17
  // and 9 it keeps the 9208 of the extrusion, while the first diagnosis still names the parallel
  // profile. A body far from the origin changes the diagnosis of description 9, and so does a
  // given reason.
  const struct {
    const char* name;
    ZEOBody* body;
    std::vector<int> descriptions;
    const char* reason;
    int number;
    const char* diagnosis;
  } cases[] = {
      {"along its own plane", body, {17, 17}, nullptr, 9224, "QDPolyInPolyProfileParallel_ERR_9224"},
      {"partly along its plane", body, {17, 9}, nullptr, 9208, "QDPolyInPolyProfileParallel_ERR_9224"},
      {"outside the model", farBody, {9}, nullptr, 9208, "QDPolyInOutOfRange_Input_ERR_9248"},
      {"anything else", body, {9}, nullptr, 9208, "QDPolyInPolyBody_InvalidInput_ERR_9230"},
      {"with a reason",
       body,
       {9},
       "QDPolyInPolySweepDraftBadProfile_ERR_9232",
       9208,
       "QDPolyInPolySweepDraftBadProfile_ERR_9232"},
  };
  for (const auto& test : cases) {
    ZEOListPtrZEOQDPolyAnomaly list;
    for (const int description : test.descriptions) {
      list.Append(ZEOQDPolyAnomaly::Offense(test.body, nullptr, nullptr, 0, description));
    }
    ZEOError* error = nullptr;
    ZEOQDPolyAnomaly::BuildError(list, nullptr, extrusion, test.reason, error);
    // The list is released before the error is examined, so the error must not rely on the
    // anomalies it was built from.
    ZEOQDPolyAnomaly::ReleaseList(list);
    const auto* inputError = dynamic_cast<ZEOTopOpInError*>(error);
    ASSERT_TRUE(inputError) << test.name;
    EXPECT_EQ(error->GetId(), test.number) << test.name;
    EXPECT_EQ(error->GetMsgId(), extrusion) << test.name;
    EXPECT_STREQ(error->GetNLSRequestParams().CStr(), "Linear extrusion failed") << test.name;
    ASSERT_EQ(inputError->GetDiagnosisList().Size(), test.descriptions.size()) << test.name;
    ZEOKVXDiagnosis* diagnosis = inputError->GetDiagnosisList()[1];
    EXPECT_EQ(diagnosis->GetMsgId(), test.diagnosis) << test.name;
    ZEOListPtrZEOBody first, second;
    diagnosis->GetLocation(first, second);
    EXPECT_THAT(std::vector<ZEOBody*>(first.begin(), first.end()), ElementsAre(test.body)) << test.name;
    ZEOError::Flush(error);
  }
}

// Anomalies are mapped from polyhedral cells to those of the checked body, then to those of the body that was
// tessellated.
TEST(ZEOQDPolyAnomaly, FollowsCellsFromBodyToBody) {
  Factory factory;
  // Three equal cubes stand for the three stages. Their cells are distinct objects, and the loop
  // below pairs them by index, so a wrong mapping shows up as a wrong pointer.
  const ZEORef<ZEOPolyBody> image = MakePolyBody(MakeCube(2));
  ZEOListPtrZEOCell checked, source;
  ZEOBody* body = MakeBody(factory, MakeCube(2));
  body->GetCells(checked, 2);
  MakeBody(factory, MakeCube(2))->GetCells(source, 2);
  ZEOMapOfPtrToPtr toChecked, toSource;
  toChecked.Insert(image.Get(), body);
  for (int k = 1; k <= 6; ++k) {
    // A map of pointers compares addresses, and the address of a base class part can differ from
    // that of the whole object. The cast settles which one serves as the key.
    toChecked.Insert(static_cast<ZEOPolyCell*>(image->GetFace(k)), checked[k]);
    toSource.Insert(checked[k], source[k]);
  }
  ZEOListPtrZEOQDPolyAnomaly list;
  // Passing 0 for b makes a face that intersects itself, which has no second face.
  const auto addCrossing = [&](int a, int b) {
    list.Append(
        ZEOQDPolyAnomaly::Offense(image.Get(), image->GetFace(a), b ? image->GetFace(b) : nullptr, 2,
                                  b ? ZEOQDPolyAnomaly::FaceFaceIntersection : ZEOQDPolyAnomaly::FaceSelfIntersection));
  };
  addCrossing(1, 2);
  addCrossing(2, 1);
  addCrossing(3, 0);
  EXPECT_EQ(ZEOQDPolyAnomaly::GetErrorLevel(list), 2);
  EXPECT_EQ(ZEOQDPolyAnomaly::CheckList(list, nullptr, 0, 0), 0);
  // The order matters, as the keys of the second map are the values of the first one. The other
  // way round, the polyhedral faces would not be found in toSource.
  ZEOQDPolyAnomaly::UpdateList(list, toChecked, 1);
  ZEOQDPolyAnomaly::UpdateList(list, toSource, 1);
  std::vector<std::pair<ZEOFace*, ZEOFace*>> pairs;
  std::vector<int> statuses;
  ZEOQDPolyAnomaly::GetIntersectingPairs(list, pairs, statuses);
  const auto face = [&source](int k) { return ZEOKVXCast<ZEOFace>(source[k]); };
  // The crossings (1, 2) and (2, 1) are the same pair and are listed once. A face that intersects
  // itself is paired with itself.
  EXPECT_THAT(pairs, ElementsAre(Pair(face(1), face(2)), Pair(face(3), face(3))));
  ZEOQDPolyAnomaly::ReleaseList(list);
}
