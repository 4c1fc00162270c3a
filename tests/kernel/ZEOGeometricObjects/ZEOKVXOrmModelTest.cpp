/*
 * Checks a mesh model of nodes, elements and links to tags: what it refuses, how it is locked, and
 * how it is written and read back. The tests start from one small valid model, so a failed call
 * can be recognized by unchanged counts. Damaged records may be refused or accepted, but a refused
 * one must leave the model empty.
 */
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"

#include <gmock/gmock.h>

#include <cmath>

#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "support/DamagedRecord.h"

namespace {

using testing::ElementsAre;

std::vector<int> ToVector(const ZEORawCollint& list) { return {list.begin(), list.end()}; }

// Makes a model with four nodes, a tetrahedron and links of every kind.
ZEORef<ZEOKVXOrmModel> MakeModel() {
  ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(3));
  const double xyz[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0.1};
  const float densities[] = {0.1f, 0.2f, 0.3f, 0.4f}, ofElement[] = {0.7f};
  const int id = 12, nodes[] = {5, 6, 7, 8};
  // The four nodes get the ids 5 to 8, counted up from the first.
  EXPECT_EQ(model->AddNodes(4, 5, xyz, densities), S_OK);
  EXPECT_EQ(model->AddElements(1, 0, &id, nodes, ofElement), S_OK);
  model->SetFrozenElements({12});
  model->SetBodyTags({3, 4});
  model->SetNodesOfTag(21, {6, 5});
  model->SetElementsOfTag(22, {12});
  // Bars and facets are given as pairs of element id and number, counted from 0. A tetrahedron has
  // bars 0 to 5 and facets 0 to 3.
  model->SetBarsOfTag(23, {12, 12}, {0, 5});
  model->SetFacetsOfTag(24, {12}, {3});
  return model;
}

TEST(ZEOKVXOrmModel, RefusesWhatMakesNoModelAndStaysAsItWas) {
  const ZEORef<ZEOKVXOrmModel> model = MakeModel();
  const double xyz[] = {0, 0, 0, 1, 0, std::nan("")};
  const float noNumber = NAN;
  const int ids[] = {13, 12}, nodes[] = {5, 6, 7, 8, 5, 6, 7, 8};
  EXPECT_EQ(model->AddNodes(1, 8, xyz, nullptr), E_FAIL);   // the id is taken
  EXPECT_EQ(model->AddNodes(2, 20, xyz, nullptr), E_FAIL);  // a coordinate is NaN
  EXPECT_EQ(model->AddNodes(1, 20, xyz, &noNumber), E_FAIL);
  EXPECT_EQ(model->AddNodes(-1, 20, xyz, nullptr), E_FAIL);
  // Id 12 is taken, so the whole call is refused. Element 13 is not added either, as its rank 0
  // shows below.
  EXPECT_EQ(model->AddElements(2, 0, ids, nodes, nullptr), E_FAIL);
  EXPECT_EQ(model->AddElements(1, 6, ids, nodes, nullptr), E_FAIL);  // a triangle in a model of volumes
  EXPECT_EQ(model->AddElements(1, 0, ids, nodes, &noNumber), E_FAIL);
  // Both lists must have the same length.
  EXPECT_EQ(model->SetBarsOfTag(30, {12}, {}), E_FAIL);
  EXPECT_EQ(model->GetNbNodes(), 4);
  EXPECT_EQ(model->GetNbElements(), 1);
  EXPECT_EQ(model->GetElementRank(13), 0);
  EXPECT_EQ(ZEOKVXOrmModel::Create(1), nullptr);
}

TEST(ZEOKVXOrmModel, OneUserAtATimeHoldsTheLock) {
  const ZEORef<ZEOKVXOrmModel> model = MakeModel();
  // Lock writes a key into the caller's number, and the same key is needed to unlock.
  int first = 0, second = 0;
  EXPECT_EQ(model->Lock(first), S_OK);
  EXPECT_EQ(model->Lock(second), E_FAIL);
  EXPECT_EQ(model->ClearData(), E_FAIL);
  EXPECT_EQ(model->GetNbNodes(), 4);
  EXPECT_EQ(model->Unlock(first), S_OK);
  EXPECT_EQ(model->Lock(second), S_OK);
  // The first user's number does not open the lock that the second one holds now.
  EXPECT_EQ(model->Unlock(first), S_FALSE);
  EXPECT_TRUE(model->IsLocked());
}

TEST(ZEOKVXOrmModel, ComesBackFromRecordsUnlessTheyAreDamaged) {
  const auto load = [](const char* path, ZEOKVXOrmModel& model) {
    ZEOKVXStream stream(path, 12);
    return model.Read(stream) == S_OK;
  };
  support::DamagedRecord record(
      [](const char* path) {
        ZEOKVXStream stream(path, 11);
        MakeModel()->Write(stream, 1);
      },
      [&](const char* path) {
        // Made for dimension 2 on purpose, since Read takes the dimension from the record.
        const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
        const bool isAccepted = load(path, *model);
        // A changed byte may still give a valid model, for example another coordinate, so
        // acceptance alone is no error.
        EXPECT_TRUE(isAccepted || model->GetNbNodes() == 0);
        if (!isAccepted) return false;
        // A model that is accepted can be read without a crash.
        ZEORawCollint nodes;
        for (int rank = 1; rank <= model->GetNbElements(); ++rank) model->GetElementNodes(rank, nodes);
        return true;
      });
  EXPECT_EQ(record.Load(), 1);
  record.LoadWithEachByteChanged();
  record.LoadWithNumber(0x7fffffff);
  // No record that was cut short may be accepted.
  EXPECT_EQ(record.LoadCut(), 0);

  ZEOKVXStream stream;
  MakeModel()->Write(stream, 1);
  // Reading must start at the beginning again, not where writing stopped.
  stream.Rewind();
  const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
  ASSERT_EQ(model->Read(stream), S_OK);
  EXPECT_EQ(model->GetDimension(), 3);
  ZEOMathPoint place;
  float density = 0;
  unsigned char isStored = 0;
  EXPECT_EQ(model->GetNodePositionById(8, place), S_OK);
  // Compared exactly, because the record must keep numbers without rounding.
  EXPECT_EQ(place.GetZ(), 0.1);
  EXPECT_EQ(model->GetNodeDensityById(7, density, isStored), S_OK);
  EXPECT_EQ(density, 0.3f);
  EXPECT_EQ(model->GetElementId(1, &density), 12);
  EXPECT_EQ(density, 0.7f);
  EXPECT_TRUE(model->IsElementFrozen(12));
  ZEORawCollint first, second;
  EXPECT_EQ(model->GetNodesOfTag(21, first), S_OK);
  EXPECT_THAT(ToVector(first), ElementsAre(6, 5));
  EXPECT_EQ(model->GetBarsOfTag(23, first, second), S_OK);
  EXPECT_THAT(ToVector(second), ElementsAre(0, 5));
}

}  // namespace
