/*
 * Tests the framework for operators that give a body, using the crop operator on a small cube.
 * Since the heights of the faces are known, each choice of limits has a known number of kept
 * faces, and most tests compare this with the journal. The number of objects in the factory shows
 * whether a run left intermediate bodies behind. Further tests cover errors, interruption,
 * persistent meshes, configurations, traces and the replay of records. Several of them change
 * variables of the whole process and set them back.
 */
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCropTopOper.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyExtractCellsTopOper.h"
#include "support/Bodies.h"
#include "support/Traces.h"

namespace {

// A cube around the origin, from -1 to 1: faces lie at the heights -1, 0 (four) and 1.
class ZEOQDPolyTopOperatorTest : public testing::Test {
 protected:
  // Uses the cube and the top data that the fixture holds at the time of the call. Tests that
  // replace either of them have to do so before they make the operator.
  std::unique_ptr<ZEOQDPolyCropTopOper> MakeCrop(double lowest, double highest, unsigned char piecewise = 0) {
    std::unique_ptr<ZEOQDPolyCropTopOper> crop(ZEOCreatePolyCropTopOper(factory.Get(), &topData, cube, lowest));
    crop->SetHighest(highest);
    crop->SetPiecewise(piecewise);
    return crop;
  }

  // The order of these members matters: the cube is made in the factory, and the top data gets the
  // pointer of the journal.
  support::Factory factory;
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2));
  ZEORef<ZEOKVXJournalList> journal{new ZEOKVXJournalList(nullptr)};
  ZEOTopData topData{nullptr, journal.Get()};

  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
};

// Next gives the first item for null and null after the last one.
int CountItems(const ZEOKVXJournalList& journal) {
  int count = 0;
  for (const ZEOKVXJournal* item = journal.Next(nullptr); item; item = journal.Next(item)) ++count;
  return count;
}

// Refuses progress from a given percentage on and remembers the highest value it was asked about.
struct StoppingBar : ZEOKVXProgressBar {
  explicit StoppingBar(double end) : end(end) {}
  unsigned char SetProgress(double percent) override {
    highest = std::max(highest, percent);
    // The comparison is strict: with an end of 100, only the report of completion is refused.
    return percent < end;
  }
  double end;
  double highest = 0.0;
};

TEST_F(ZEOQDPolyTopOperatorTest, RunGivesResultAndJournal) {
  for (const unsigned char piecewise : {0, 1, 2}) {
    // All modes write into the same journal, so only the increase counts.
    const int nbItemsBefore = CountItems(*journal);
    const auto crop = MakeCrop(-0.5, 0.5, piecewise);
    ASSERT_EQ(crop->RunAndGetResult(result, error.Out()), S_OK);
    // The four sides of 2 by 2 remain: 4 * 4 = 16.
    EXPECT_DOUBLE_EQ(support::GetTriangles(*result).GetArea(), 16.0);
    // One item for each remaining face in every mode. With two steps, the five faces kept by the
    // first one must not show up here.
    EXPECT_EQ(CountItems(*journal), nbItemsBefore + 4);

    const int nbObjects = factory->GetNbObjects();
    factory->Remove(result);
    // Once the result and the input are gone, anything still in the factory is an intermediate
    // object of the run. The cube has to be made again for the next mode.
    factory->Remove(cube);
    EXPECT_GT(nbObjects, factory->GetNbObjects());
    EXPECT_EQ(factory->GetNbObjects(), 0) << "left by the run, piecewise " << int(piecewise);
    cube = support::MakeBody(factory, support::MakeCube(2));
  }
}

TEST_F(ZEOQDPolyTopOperatorTest, FactoryRefusesWhatItCannotUse) {
  // The body is fine here, so this refusal comes from the creation of the operator and not from
  // the check of the body.
  EXPECT_EQ(ZEOCreatePolyCropTopOper(nullptr, &topData, cube, 0), nullptr);
  EXPECT_EQ(ZEOCreatePolyCropTopOper(factory.Get(), &topData, nullptr, 0), nullptr);
  EXPECT_EQ(ZEOCreatePolyCropTopOper(factory.Get(), &topData, factory->CreateBody(), 0), nullptr);
}

TEST_F(ZEOQDPolyTopOperatorTest, ErrorsAreHandedOverAndNothingStays) {
  const int nbObjects = factory->GetNbObjects();
  // The limits 0.5 and 0.8 lie between the sides at 0 and the top at 1, so no face is left. Mode 2
  // would return the cube for them, so its case has the limits in the wrong order. Not a number
  // must be refused before the crop starts: comparisons with it are false, and no face would count
  // as too high.
  const struct {
    unsigned char piecewise;
    double highest;
    int id;
    const char* message;
  } cases[] = {
      {0, 0.8, 9230, "An input body is invalid."},
      {1, 0.8, 9230, "An input body is invalid."},
      {2, 0.4, 9210, "The operation cannot treat this input."},  // the error of its step is dropped
      {0, std::nan(""), 0, "An option is not a number: Highest."},
  };
  for (const auto& [piecewise, highest, id, message] : cases) {
    const auto crop = MakeCrop(0.5, highest, piecewise);
    EXPECT_EQ(crop->RunAndGetResult(result, error.Out()), E_FAIL);
    // A failed run must also clear the result that the previous pass left in this variable.
    EXPECT_EQ(result, nullptr);
    ASSERT_TRUE(error);
    EXPECT_EQ(error->GetId(), id);
    EXPECT_EQ(error->GetNLSMessage(), message);
    // The error has been handed to the caller and must not stay in the operator as well.
    EXPECT_EQ(crop->GetPolyOperExtension().CatchOutputError(), nullptr);

    // The operator can be used again.
    crop->SetHighest(2);
    // With the limits 0.5 and 2, the top face remains in every mode. The result is thus a new
    // body, which can be removed without harm to the cube.
    ASSERT_EQ(crop->RunAndGetResult(result, error.Out()), S_OK);
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
  // Four cases with one top face each. Failed runs add nothing to the journal of the caller.
  EXPECT_EQ(CountItems(*journal), 4);  // of the runs that succeeded
}

TEST_F(ZEOQDPolyTopOperatorTest, RefusedProgressInterrupts) {
  const int nbObjects = factory->GetNbObjects();
  for (const unsigned char piecewise : {0, 1, 2}) {
    // With two steps, the first covers 0 to 50 and the second 50 to 100, so these ends stop the
    // run in the first step, in the second and at completion.
    for (const double end : {30.0, 70.0, 100.0}) {
      const auto crop = MakeCrop(-0.5, 2, piecewise);
      StoppingBar bar(end), patientBar(1000);
      crop->SetProgressBarCB(&bar, 0, 100);
      EXPECT_EQ(crop->RunAndGetResult(result, error.Out()), E_FAIL);
      EXPECT_TRUE(ZEOKVXIsInterruptError(error.Get()));
      // Allows for the distance between two reports. In mode 0, six faces report every 15 percent,
      // so a bar that ends at 70 first refuses at 75. Anything much higher would mean that the run
      // went on after the refusal.
      EXPECT_LT(bar.highest, end + 20);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);

      // The same operator runs again after the interruption, now in half of the range: its
      // completion has to arrive as exactly 50.
      crop->SetProgressBarCB(&patientBar, 0, 50);
      EXPECT_EQ(crop->RunAndGetResult(result, error.Out()), S_OK);
      EXPECT_DOUBLE_EQ(patientBar.highest, 50);
      factory->Remove(result);
    }
  }
}

TEST_F(ZEOQDPolyTopOperatorTest, ThrownErrorsAreHandedOverToo) {
  struct : ZEOKVXProgressBar {
    unsigned char SetProgress(double percent) override {
      // Throws at completion only, when Crop has already set its result. That is the moment at
      // which a body could be left behind. With two steps, the first ends at 50, so the second one
      // throws.
      if (percent == 100) ZEOError::Throw(new ZEOError("Late_ERR_5", "Test"), __FILE__, __LINE__);
      return 1;
    }
  } bar;
  const int nbObjects = factory->GetNbObjects();
  for (const unsigned char piecewise : {0, 1}) {
    for (const double lowest : {-0.5, -2.0}) {  // -2 keeps all faces: the result is the input itself
      const auto crop = MakeCrop(lowest, 2, piecewise);
      crop->SetProgressBarCB(&bar, 0, 100);
      EXPECT_EQ(crop->RunAndGetResult(result, error.Out()), E_FAIL);
      EXPECT_EQ(error->GetId(), 5);
      // With -2, the pending result is the input itself. Cleaning up after the error must not
      // remove it, just as it must remove a body that the run created.
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);

      crop->SetProgressBarCB(nullptr, 0, 100);
      EXPECT_EQ(crop->RunAndGetResult(result, error.Out()), S_OK);
      EXPECT_EQ(result == cube, lowest == -2);
      EXPECT_FALSE(result->IsRemoved());
      // Removing the result when it is the cube would take away the input of the next passes.
      if (result != cube) factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

TEST_F(ZEOQDPolyTopOperatorTest, MeshesArePersistentDuringTheRunOnly) {
  const ZEOListPtrZEOCell faces = cube->GetCells(2);
  struct : ZEOKVXProgressBar {
    unsigned char SetProgress(double percent) override {
      // Each report overwrites the flag, so it tells the state at the last one. It is set before
      // the error is thrown and is therefore also valid for the run that fails.
      wasPersistent = mesh->IsPersistent();
      if (throws && percent > 50) ZEOKVXOutOfRange();
      return 1;
    }
    const ZEOIPolyMesh* mesh = nullptr;
    bool throws = false, wasPersistent = false;
  } bar;
  // The mesh belongs to the geometry of a face of the cube, which stays in place throughout the
  // test.
  bar.mesh = ZEOKVXCast<ZEOGeoPolySurface>(faces[1]->GetGeometry())->GetMesh();
  // Persistence needs both the request by the caller and a recent enough level. An error must not
  // change how it ends.
  const struct {
    const char* name;
    short level;
    unsigned char transaction;
    bool throws, isPersistent;
  } cases[] = {
      {"asked for", 8711, 1, false, true},
      {"ended by an error", 8711, 1, true, true},
      {"not asked for", 8711, 0, false, false},
      {"old level", 8000, 1, false, false},
  };
  for (const auto& [name, level, transaction, throws, isPersistent] : cases) {
    topData = ZEOTopData(ZEORef(GetKVXSoftwareConfiguration(level)).Get());
    const auto crop = MakeCrop(-0.5, 0.5);
    bar.throws = throws;
    crop->SetProgressBarCB(&bar, 0, 100);
    EXPECT_EQ(crop->RunAndGetResult(result, error.Out(), 0, transaction), throws ? E_FAIL : S_OK) << name;
    EXPECT_EQ(bar.wasPersistent, isPersistent) << name;
    // The mesh has to be back in its former state after each run, failed or not, or the next case
    // would start from a wrong one.
    EXPECT_FALSE(bar.mesh->IsPersistent()) << name;
  }
}

TEST_F(ZEOQDPolyTopOperatorTest, PlanarModelingWantsCurvesOnTheSurface) {
  const int nbObjects = factory->GetNbObjects();
  // The limits keep all faces, so the failure can't come from the crop.
  const auto crop = MakeCrop(-2, 2);
  ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane());
  crop->GetPolyOperExtension().EnablePlanarModeling();
  crop->GetPolyOperExtension().SetReferencePlanarSurface(*plane);
  // Has to exist before the run in order to collect its traces.
  const support::Traces traces;
  EXPECT_EQ(crop->RunAndGetResult(result, error.Out()), E_FAIL);
  // The edges of the cube have no curves on the reference plane, so the run is refused.
  EXPECT_EQ(error->GetId(), 66);
  EXPECT_THAT(traces.GetText(), testing::HasSubstr(" No GeoPolyCurveOnPlane on RefSurf ZEOPlane(T"));
  // The one additional object is the plane created above.
  EXPECT_EQ(factory->GetNbObjects(), nbObjects + 1);

  // A wire with curves on that plane is accepted, but not for another plane in the same position.
  ZEOBody* wire = support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  // Gives the edges of the wire their curves on this plane, which is what the check looks for.
  ZEOQDPolyExpertToolKit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr)
      .UpdateBodyEdgesOnReferencePlane(*wire, *plane);
  const ZEOListPtrZEOCell edges = wire->GetCells(1);
  // The second plane has the same position but is another object. Curves belong to one particular
  // surface, so equal geometry isn't enough.
  for (ZEOPlane* reference : {plane, factory->CreatePlane(ZEOMathPlane())}) {
    const std::unique_ptr<ZEOQDPolyTopOperator> extract(
        ZEOCreatePolyExtractCellsTopOper(factory.Get(), &topData, wire, edges, 1));
    extract->GetPolyOperExtension().EnablePlanarModeling();
    extract->GetPolyOperExtension().SetReferencePlanarSurface(*reference);
    EXPECT_EQ(extract->RunAndGetResult(result, error.Out()), reference == plane ? S_OK : E_FAIL);
  }
}

TEST_F(ZEOQDPolyTopOperatorTest, TopDataIsCompleted) {
  const ZEORef old(GetKVXSoftwareConfiguration(8000));
  const struct {
    const char* name;
    ZEOTopData caller;
    short level;
    int expectedLevel;
  } cases[] = {
      {"the caller's", ZEOTopData(old.Get(), journal.Get()), 8711, 8000},
      {"assumed", ZEOTopData(nullptr, journal.Get()), 8711, 8711},
      {"not above the newest", ZEOTopData(nullptr, journal.Get()), 30000, GetNHVKVXLevel()},
      {"default", ZEOTopData(nullptr, journal.Get()), 0, ZEOKVXDefaultLevel},
  };
  for (const auto& [name, caller, level, expectedLevel] : cases) {
    // Fresh for each case: the returned reference may point to it, so it has to live as long as
    // that reference is used.
    ZEOTopData local;
    // Top data with a configuration is returned as it is. Otherwise the local one is filled with
    // the caller's journal and a configuration for the level, where 0 selects the default and
    // 30000 is lowered to the newest.
    const ZEOTopData& conform = ZEOQDPolyOperTopExt::MakeTopDataConformToPolyExtensible(&caller, local, level);
    EXPECT_EQ(GetKVXLevel(conform.GetSoftwareConfiguration(), ""), expectedLevel) << name;
    EXPECT_EQ(conform.GetJournal(), journal.Get()) << name;
    // The comparison of addresses tells which of the two was returned: the caller's only if it was
    // already complete.
    EXPECT_EQ(&conform == &caller, caller.GetSoftwareConfiguration() != nullptr) << name;
  }

  // With this variable, the first operator gets an empty journal of its own.
  ZEOQDPolyVariables::ZEOQDPolyOper_ForceEmptyFirstJournal = 1;
  ZEOTopData local;
  EXPECT_NE(ZEOQDPolyOperTopExt::MakeTopDataConformToPolyExtensible(&topData, local, 8711).GetJournal(), journal.Get());
  // The first call has used up the variable, so the order of these two calls matters. From here
  // on, the journal of the caller is passed on again.
  EXPECT_EQ(ZEOQDPolyOperTopExt::MakeTopDataConformToPolyExtensible(&topData, local, 8711).GetJournal(), journal.Get());
}

TEST_F(ZEOQDPolyTopOperatorTest, ChecksInputsAndResults) {
  // Made before the fixture's cube is replaced, so it keeps the single cube as its input.
  const auto sound = MakeCrop(-0.5, 0.5);
  // The second cube is moved by 1 in each direction, so the two overlap between 0 and 1 and their
  // faces cross.
  cube = support::MakeBody(factory, support::MakeCube(2).Append(support::MakeCube(2).Move(1, 1, 1)));
  const auto crossing = MakeCrop(-0.5, 0.5);
  ZEOQDPolyVars::qdpolychkinput = 1;
  for (const auto& crop : {&sound, &crossing}) {
    ZEOUnicodeString text;
    ZEOKVXOutput out(text);
    // The check answers OK for the bad body too. Its verdict is only in the text.
    EXPECT_EQ((*crop)->CheckInput(out), ZEOKVXOperator::CheckOK);
    EXPECT_THAT(text.CStr(), testing::HasSubstr(crop == &sound ? ") is valid" : ") is invalid"));
  }
  ZEOQDPolyVars::qdpolychkinput = 0;

  // Before level 8060, only crossing faces made a result invalid, not open volumes.
  ZEOBody* open = support::MakeBody(factory, support::MakeSquare(1));
  for (const short level : {8059, 8060}) {
    topData = ZEOTopData(ZEORef(GetKVXSoftwareConfiguration(level)).Get(), journal.Get());
    const auto crop = MakeCrop(-0.5, 0.5);
    // The member now holds the crossing cubes, which are unfit at both levels. The open square is
    // accepted at 8059 and refused at 8060.
    EXPECT_FALSE(crop->GetPolyOperExtension().IsResultZEOBodyReady(*cube));
    EXPECT_EQ(crop->GetPolyOperExtension().IsResultZEOBodyReady(*open) != 0, level < 8060);
  }
}

TEST_F(ZEOQDPolyTopOperatorTest, RunsAreTraced) {
  support::Traces traces;
  for (const int level : {0, 1, 2}) {
    ZEOQDPolyVars::qdpolyperf = level;
    // No face lies between 0.2 and 0.8: the first step keeps the top, and the second has nothing
    // left and fails. The traces have to be complete for such a run as well.
    MakeCrop(0.2, 0.8, 1)->RunAndGetResult(result, error.Out());
    const std::string trace = traces.Take();
    const auto has = [&](const char* text) { return trace.find(text) != std::string::npos; };
    // The second start is indented because the first step runs inside the whole operator. Level 1
    // writes just the name, so this text appears at that level only.
    EXPECT_EQ(has("ZEOQDPolyTransaction::Sta PolyCrop\n  ZEOQDPolyTransaction::Sta PolyCrop\n"), level == 1);
    EXPECT_EQ(has("\nZEOQDPolyTransaction::End PolyCrop CPU "), level > 0) << trace;
    EXPECT_EQ(has(" DeltaPage="), level == 2);
  }
  // The variable holds for the whole process, so later tests would be traced too.
  ZEOQDPolyVars::qdpolyperf = 0;
}

// The parent process records. The child process, which the death test starts, finds the record and replays it.
TEST_F(ZEOQDPolyTopOperatorTest, RecordIsReplayedInAnotherProcess) {
  // In this style, the child starts the test program anew and comes through this test from its
  // beginning, instead of continuing a copy of the parent.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  constexpr const char* Variable = "ZEO_TEST_RECORD";
  const std::string folder = std::filesystem::temp_directory_path() / ("PolyCrop." + std::to_string(::getpid()));
  // The variable is inherited by the child, which therefore skips the recording. The child has
  // another process number, hence another folder name, and relies on the path in the variable
  // alone.
  if (!std::getenv(Variable)) {
    std::filesystem::create_directory(folder);
    ZEOKVXStartRecording(folder.c_str());
    EXPECT_EQ(MakeCrop(-0.5, 0.5, 1)->RunAndGetResult(result, error.Out()), S_OK);
    ZEOKVXStopRecording();
    const std::filesystem::path record = *std::filesystem::directory_iterator(folder);
    ::setenv(Variable, record.c_str(), 1);
  }
  const auto replay = [&](double scale) {
    ZEOUnicodeString text;
    ZEOKVXOutput report(text);
    ZEOKVXTQBScaleManager::SetReplayScale(scale);
    const HRESULT code = ZEOKVXReplayRecord(std::getenv(Variable), report);
    // The output of the child goes to stderr, where the death test collects it and shows it if the
    // exit code is wrong.
    std::fputs(text.CStr(), stderr);
    // Ends the child with the outcome as its exit code. The lambda never returns, so it may only
    // be called inside EXPECT_EXIT.
    std::exit(code == S_OK ? 0 : 1);
  };
  EXPECT_EXIT(replay(1), testing::ExitedWithCode(0), "");
  // Each statement gets a child of its own, so the scale set for one replay can't reach the other
  // or the parent.
  EXPECT_EXIT(replay(1000), testing::ExitedWithCode(0), "");
  ::unsetenv(Variable);
  std::filesystem::remove_all(folder);
}

// This holds with and without a journal of the caller.
TEST_F(ZEOQDPolyTopOperatorTest, StepsTrackCellsWhenTheWholeRunDoes) {
  for (ZEOKVXJournalList* ofCaller : {journal.Get(), static_cast<ZEOKVXJournalList*>(nullptr)}) {
    topData = ZEOTopData(nullptr, ofCaller);
    for (const unsigned char piecewise : {0, 1, 2}) {
      const auto crop = MakeCrop(-0.5, 0.5, piecewise);
      // The tracker must be switched on before the run, as the operator then fills a second
      // journal along the way.
      crop->EnableCellTracker();
      ASSERT_EQ(crop->RunAndGetResult(result, error.Out()), S_OK);
      ZEORef<ZEOKVXJournalList> tracked;
      EXPECT_TRUE(crop->DuplicateJournalForCellTracker(tracked.Out()));
      ASSERT_TRUE(tracked);
      // The tracked journal lists the four sides in each mode, so the steps have tracked cells too
      // and their items were passed on.
      EXPECT_EQ(CountItems(*tracked), 4);
    }
  }
}

}  // namespace

// Declared at global scope with C linkage to match the definition. Inside the unnamed namespace,
// it would get in the way of the other declarations there.
extern "C" ZEOKVXOperator* ZEOLoadPolyCrop(ZEOKVXStream& stream, short level, short version);

namespace {

// Values that older versions didn't record keep their defaults. Records that don't fit are refused.
TEST_F(ZEOQDPolyTopOperatorTest, RecordsOfAllVersions) {
  // The first version ends after Lowest, so the upper limit stays at its default and the top
  // remains with the four sides: 5 faces. The newest one adds Highest = 0.5 and leaves 4. The
  // other cases spoil one value each.
  const struct {
    const char* name;
    // The first number is passed to the loader as the version, the second is written into the
    // record. The third is the version of the block that the operators have in common.
    short answered, version, commonVersion, piecewise;
    int nbFaces;  // 0: refused
  } cases[] = {
      {"first version", 1, 1, 1, 0, 5}, {"newest version", 2, 2, 1, 0, 4},    {"version 0", 2, 0, 1, 0, 0},
      {"too new", 2, 3, 1, 0, 0},       {"too new an answer", 3, 2, 1, 0, 0}, {"common block", 2, 2, 2, 0, 0},
      {"bad option", 2, 2, 1, 7, 0},
  };
  for (const auto& [name, answered, version, commonVersion, piecewise, nbFaces] : cases) {
    ZEOKVXStream stream;
    int position = 0;
    short word = 0;
    // Only helps to write the start of the record. Its heights don't get into the stream, which
    // receives its own below.
    const auto crop = MakeCrop(0, 0);
    // Every record begins with this.
    static_cast<ZEOExtGeoOperator&>(crop->GetPolyOperExtension()).ZEOExtGeoOperator::WriteInputExt(stream);
    stream.OpenWriteStreamHeader(position, word, 1, "");
    stream.WriteShort("iVersion", version);
    stream.WriteShort("iVersion", commonVersion);
    stream.WriteShort("MaxDimOfResultToConvert", 1);
    stream.WriteDouble("Lowest", -0.5);
    // These fields must be left out for older versions, because a reader of version 1 doesn't
    // expect them.
    if (version > 1) {
      stream.WriteDouble("Highest", 0.5);
      stream.WriteShort("Piecewise", piecewise);
    }
    stream.CloseWriteStreamHeader(position, word);
    stream.Rewind();

    const std::unique_ptr<ZEOKVXOperator> loaded(ZEOLoadPolyCrop(stream, 1, answered));
    // Asserts rather than expects, since the rest of the pass needs the operator. A refused record
    // gives null and ends the pass here.
    ASSERT_EQ(loaded != nullptr, nbFaces > 0) << name;
    if (!loaded) continue;
    ZEOUnicodeString dump;
    ZEOKVXOutput out(dump);
    loaded->Dump(out);
    // The 1 written as MaxDimOfResultToConvert must arrive in the operator, which shows that the
    // common block was read at the right place.
    EXPECT_THAT(dump.CStr(), testing::HasSubstr(", _ResultMaxDimConversionTrigger == 1\n")) << name;
    ASSERT_EQ(loaded->Run(), 0) << name;
    const ZEOListPtrZEOCell faces = loaded->IsTopological()->GetResult()->GetCells(2);
    EXPECT_EQ(faces.Size(), nbFaces) << name;
  }
}

}  // namespace
