/*
 * Checks how a result body, its journal and its errors are made from what an algorithm reports.
 * Run prepares one operand, copies its polyhedral body as the result and reports each copied cell
 * to the observer as unedited, edited or orphan. Build then makes the body and fills a new
 * journal, so it has to follow Run. The tests vary the reports and look at which cells are reused,
 * which are new, and how a faulty result is traced back to the operand.
 */
#include <gmock/gmock.h>

#include <functional>

#include "QDPolyBodyServices/ZEOQDPolyCounterparts.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyWrappingTest.h"
#include "framework/ZEOQDPolyVariables.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// What the algorithm of the tests reports about a cell. Its result is a copy of the operand.
enum Told { Unedited, Edited, Orphan };

// Holds the state that Run leaves for Build and for the tests: the operand, its journal and the
// polyhedral result. Run clears the extension first, so one test can run several times and the
// operand has number 1 each time.
class WrappingResult : public testing::Test {
 protected:
  // Makes the polyhedral body of the operand, and a copy of it. Reports all cells to the observer.
  void Run(ZEOBody& body, const std::function<Told(const ZEOPolyCell&)>& tell) {
    ext.Clear();
    ext.ManageVersioning();
    // A failed ASSERT returns from the function it stands in, which is why Run returns nothing.
    ASSERT_NE(ext.PreparePolyBodyOperand(body, 0, 1, operand, operandJournal), 0u);
    ZEOMapOfPtrToPtr copies;
    ASSERT_EQ(ZEOPolyBodyCopier(4).DoCopy(operand, polyResult.Out(), nullptr, nullptr, nullptr, &copies), S_OK);
    for (ZEOMapOfPtrToPtr::Iterator it(copies); !it.End(); ++it) {
      auto* source = static_cast<ZEOPolyCell*>(it.GetKey());
      auto* copy = static_cast<ZEOPolyCell*>(it.GetData());
      const Told told = tell(*source);
      ZEOPolyBodyOperandCellIterator sources;
      // An orphan keeps an empty list of sources, which tells the observer that the cell comes
      // from no operand.
      if (told != Orphan) sources.Append(1, operand, source, 1);
      ZEOQDPolyWrappingNaryObserver& observer = ext._Observer;
      if (auto* vertex = copy->CastToVertex()) {
        // For an unedited cell, the notice that its geometry is the old one comes before the end
        // of the cell. Edges and faces follow the same order; for volumes there is just the end.
        if (told == Unedited) observer.UneditedPoints(*vertex, *source->CastToVertex(), *operand, 1);
        observer.EndVertex(vertex, &sources);
      } else if (auto* edge = copy->CastToEdge()) {
        if (told == Unedited) observer.UneditedCurves(*edge, *source->CastToEdge(), *operand, 1, 1);
        observer.EndEdge(edge, &sources);
      } else if (auto* face = copy->CastToFace()) {
        if (told == Unedited) observer.UneditedSurface(*face, *source->CastToFace(), *operand, 1, 1, nullptr);
        observer.EndFace(face, &sources);
      } else {
        observer.EndVolume(copy->CastToVolume(), &sources);
      }
    }
  }

  // Makes the result body and its journal.
  ZEOBody* Build() {
    ZEOBody* result = nullptr;
    EXPECT_EQ(ext.BuildResultBody(*polyResult, result, nullptr), S_OK);
    journal.Reset(new ZEOKVXJournalList(nullptr));
    // Without a body the journal stays empty. The callers check the returned pointer before they
    // go on.
    if (result) ext.FillOperJournal(*result, *journal);
    return result;
  }

  static ZEOListPtrZEOCell FacesOf(const ZEOBody& body) {
    ZEOListPtrZEOCell faces = body.GetCells(2);
    return faces;
  }
  std::vector<int> GetItemTypes() const {
    std::vector<int> types;
    for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
      types.push_back(item->GetType());
    }
    return types;
  }

  Factory factory;
  ZEOQDPolyWrappingTestExt ext{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get())};
  ZEOPolyBody* operand = nullptr;
  ZEOQDPolyOperBodyJournal* operandJournal = nullptr;
  ZEORef<ZEOPolyBody> polyResult;
  ZEORef<ZEOKVXJournalList> journal;
};

}  // namespace

// Runs three times on one cube of side 2, so the volume stays 8. Unedited cells bring back the
// faces of the cube itself, and edited ones are replaced by new faces with one modification for
// each of the six.
TEST_F(WrappingResult, IsMadeOfOldAndNewCells) {
  using testing::Each;
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  const ZEOListPtrZEOCell faces = FacesOf(*cube);

  Run(*cube, [](const ZEOPolyCell&) { return Unedited; });
  ZEOBody* result = Build();
  ASSERT_NE(result, nullptr);
  EXPECT_NEAR(GetTriangles(*result).GetVolume(), 8, 1e-12);
  EXPECT_THAT(FacesOf(*result), testing::UnorderedElementsAreArray(faces));
  EXPECT_THAT(GetItemTypes(), Each(ZEOKVXJournal::Keeping));

  Run(*cube, [](const ZEOPolyCell&) { return Edited; });
  result = Build();
  ASSERT_NE(result, nullptr);
  EXPECT_NEAR(GetTriangles(*result).GetVolume(), 8, 1e-12);
  EXPECT_THAT(FacesOf(*result), Each(testing::Not(testing::AnyOfArray(faces))));
  EXPECT_THAT(GetItemTypes(), testing::ElementsAreArray(std::vector<int>(6, ZEOKVXJournal::Modification)));
  ZEOListPtrZEOGeometry images;
  // The list of faces and the list of images both count from 1. The image that the journal gives
  // for a face has to be a cell of the result body.
  EXPECT_EQ(journal->FindLasts(faces[3], images), S_OK);
  EXPECT_TRUE(result->IsHolding(static_cast<ZEOCell&>(*images[1])));

  // One face is new, and closes an opening.
  Run(*cube, [&](const ZEOPolyCell& cell) { return &cell == operand->GetFace(1) ? Orphan : Edited; });
  result = Build();
  ASSERT_NE(result, nullptr);
  // Five faces are modified and the orphan, which has no source, is a creation. It comes last.
  EXPECT_THAT(GetItemTypes(), testing::ElementsAre(23, 23, 23, 23, 23, 21));
  EXPECT_EQ(ext._CreatedCells.Size(), 1);
}

// The counterparts come from the operand journal, so no result body is built. One map leads from a
// cell to a list of polyhedral cells, the other leads back. Edges and vertices are orphans here,
// which leaves the six faces as keys.
TEST_F(WrappingResult, CounterpartsOfOperand) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  Run(*cube, [](const ZEOPolyCell& cell) { return cell.GetDimension() == 2 ? Edited : Orphan; });
  ZEOMapOfPtrToPtr polyCellMap, cellMap;
  EXPECT_EQ(ZEOQDPolyCounterparts::FromJournal(ext, polyCellMap, cellMap), S_OK);
  EXPECT_EQ(cellMap.Size(), 6);
  const auto& images = *static_cast<ZEOListPtrZEOPolyCell*>(cellMap.Get(FacesOf(*cube)[1]));
  EXPECT_EQ(images, ZEOListPtrZEOPolyCell{polyResult->GetFace(1)});
  EXPECT_EQ(*static_cast<ZEOListPtrZEOCell*>(polyCellMap.Get(images[1])), ZEOListPtrZEOCell{FacesOf(*cube)[1]});
  // The maps hold pointers to lists, and images refers to one of them, so they are removed after
  // their last use.
  ZEOQDPolyCounterparts::RemoveAll(polyCellMap, cellMap);
}

TEST_F(WrappingResult, FaultsAreShownOnTheOperand) {
  const Triangles square = MakeSquare(2);
  // The second square is turned about the x axis and moved so that it passes through the first
  // one. The two faces cross without a common edge.
  ZEOBody* crossing =
      MakeBody(factory, Triangles(square).Append(Triangles(square).Turn(ZEOMathI, 1).Move(0, 1, -0.5)), Kind::Skin);
  const ZEOString operation = "QDPolyInPolyBooleanOp_ERR_9291";
  Run(*crossing, [](const ZEOPolyCell&) { return Edited; });

  ZEOBody* result = nullptr;
  ZEOListPtrZEOQDPolyAnomaly anomalies;
  EXPECT_EQ(ext.BuildResultBody(*polyResult, result, &anomalies), E_FAIL);
  EXPECT_EQ(result, nullptr);
  ASSERT_GT(anomalies.Size(), 0);
  // The error has to show the faces of the input body, not those of the failed result. The
  // diagnosis has two lists of bodies; they are joined because it does not matter which of them
  // holds a face.
  const auto expectFacesShown = [&](const ZEORef<ZEOError>& error) {
    const auto* inputError = dynamic_cast<ZEOTopOpInError*>(error.Get());
    ASSERT_NE(inputError, nullptr);
    EXPECT_EQ(inputError->GetNLSRequestParams(), "Boolean operation failed");
    ASSERT_EQ(inputError->GetDiagnosisList().Size(), 1);
    ZEOListPtrZEOBody first, second;
    inputError->GetDiagnosisList()[1]->GetLocation(first, second);
    first.Append(second);
    std::vector<ZEOCell*> faces;
    for (const ZEOBody* body : first) {
      for (ZEOCell* face : FacesOf(*body)) faces.push_back(face);
    }
    EXPECT_THAT(faces, testing::IsSupersetOf(FacesOf(*crossing)));
  };
  expectFacesShown(ZEORef(ext.BuildErrorFromPolyBody(*polyResult, anomalies, operation, 1)));
  ZEOQDPolyAnomaly::ReleaseList(anomalies);
  // Releasing has emptied the list, and without anomalies there is no error to build.
  EXPECT_EQ(ext.BuildErrorFromPolyBody(*polyResult, anomalies, operation, 1), nullptr);

  // The operands are only checked on request.
  EXPECT_EQ(ext.BuildErrorFromInvalidOpd(operation), nullptr);
  ZEOQDPolyVariables::ZEOQDPolyWrapping_PolyCheckInputsError = 1;
  expectFacesShown(ZEORef(ext.BuildErrorFromInvalidOpd(operation)));
  // The variable is shared by the whole program, so it is set back for the tests that follow.
  ZEOQDPolyVariables::ZEOQDPolyWrapping_PolyCheckInputsError = 0;

  // The polyhedral result that was refused above is now accepted with its two crossing faces. The
  // check is for 0 or more because S_FALSE counts as success too.
  ext.AuthorizeNotReadyBody(1);
  EXPECT_GE(ext.BuildResultBody(*polyResult, result, nullptr), 0);
  ASSERT_NE(result, nullptr);
  EXPECT_EQ(FacesOf(*result).Size(), 2);
}
