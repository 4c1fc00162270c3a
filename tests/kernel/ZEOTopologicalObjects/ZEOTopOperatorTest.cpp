/*
 * Drives a small test operator through runs, failures, progress and recording. Wall passes
 * RunOperator on to its WallExt, which builds a body from some faces of its input and also writes
 * inputs and outputs to a record. A replay reads such a record, has ZEOLoadTestWallOper build the
 * operator again, runs it and compares the outcome with the recorded output. The order of the
 * fields in the write methods and in the loader must therefore agree. The last test checks bodies
 * scaled by ZEOKVXTQBScaleManager.
 */
#include "ZEOTopologicalObjects/ZEOTopOperator.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOExtTopOperator.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "ZEOTopologicalObjects/ZEOlsoProgressBarManager.h"
#include "support/Bodies.h"

namespace {

// The name of the loader function is ZEOLoad and this id, and record files begin with it, so both
// must change together.
const ZEOString OperatorId = "TestWallOper";

// A replay whose loaders are in the running program.
class Replay : public ZEOExtKVXReplay {
 public:
  static ZEOBaseUnknown* Create() { return new Replay; }
  char* GetLibraryName(const char*, int, char*& name) override {
    name = new char[1]{};
    return name;
  }
  const ZEOOMMetaClass& GetMetaObject() const override {
    // The class name has to match the one that RecordedRunIsReplayed registers with Create. The
    // object is static because a reference to it is returned.
    static const ZEOOMMetaClass metaClass("TestWallReplay", &StaticMetaObject(), "ZEONull");
    return metaClass;
  }
};

// Makes a body of the first `nbFaces` faces of another one. Special values of `nbFaces` stand for all that a run may do
// wrong.
class WallExt : public ZEOExtTopOperator {
 public:
  // The body may be null if nbFaces is AskProgress, since that run returns before it touches the
  // body.
  WallExt(ZEOBody* body, int nbFaces) : nbFaces(nbFaces), _body(body) {}

  static constexpr int Refuse = 0, Throw = -1, AskProgress = -2;
  int nbFaces;

  const ZEOString* GetOperatorId() override { return &OperatorId; }
  ZEOExtKVXReplay* IsRecordableExt(short& level, short& version) override {
    level = 1;
    version = 2;
    return new Replay;
  }
  void RequireDefinitionOfInputAndOutputObjects() override {
    // The null input takes position 1, so the body is at position 2, where the loader looks for
    // it; it also expects position 1 to be empty.
    AddInputBody(nullptr, 33);
    AddInputBody(_body, 33);
    ZEOExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
  }

  int RunOperator() override {
    if (nbFaces == Refuse) return 3;
    if (nbFaces == Throw) ZEOError::Throw(new ZEOError("TestError_7", ""), __FILE__, __LINE__);
    // A false answer from the progress bar means stop, which the run reports as code 4.
    if (nbFaces == AskProgress) return ZEOlsoProgressBarManager(GetOperator()).SetProgress(50) ? 0 : 4;
    ZEOGeoFactory& factory = *GetInputFactory();
    ZEOListPtrZEOCell faces = _body->GetCells(2);
    ZEOShell* shell = factory.CreateShell();
    // Lists count from 1, and nbFaces must not exceed the number of faces, 6 for a cube.
    for (int k = 1; k <= nbFaces; ++k) shell->AddCell(*faces[k], 1);
    ZEOBody* result = factory.CreateBody();
    result->AddDomain(*shell);
    SetResult(result);
    return 0;
  }

  void WriteInputExt(ZEOKVXStream& stream) override {
    // The base class writes its part first; the loader reads NbFaces right after LoadInOutput has
    // taken that part.
    ZEOExtGeoOperator::WriteInputExt(stream);
    stream.WriteLong("NbFaces", nbFaces);
  }
  void WriteOutputExt(ZEOKVXStream& stream) override {
    ZEOIKVXObject* const result = GetResult();
    stream.WriteGeometryK2(&result, 1, "Result");
  }
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override {
    const auto* recorded = ZEOKVXCast<ZEOBody>(reference.ReadGeometryK2("Result"));
    report << "version " << version << "\n";
    return recorded && recorded->GetTag() == GetResult()->GetTag();
  }

 private:
  ZEOBody* _body;
};

class Wall : public ZEOTopOperator {
 public:
  Wall(ZEOGeoFactory& factory, const ZEOTopData& topData, ZEOBody* body, int nbFaces)
      : ZEOTopOperator(factory, topData, 0, new WallExt(body, nbFaces)) {
    GetExtensible(0)->SetTopData(topData);
  }
  WallExt& GetExt() { return static_cast<WallExt&>(*GetExtensible(0)); }

 private:
  int RunOperator() override { return GetExt().RunOperator(); }
};

int nbFacesToAdd = 0;  // makes the replay differ from the recorded run

}  // namespace

extern "C" ZEO_KERNEL_API ZEOKVXOperator* ZEOLoadTestWallOper(ZEOKVXStream& stream, short level, short version) {
  ZEOGeoFactory* factory = nullptr;
  ZEOTopData topData;
  ZEOBodyFreezeMode mode = 0;
  ZEOListPtrZEOIKVXObject changed, read;
  ZEOBody* result = nullptr;
  // Owned here until release() hands it to the loaded operator, so the early return frees it.
  auto manager = std::make_unique<ZEOKVXTQBScaleManager>();
  ZEOTopOperator::LoadInOutput(stream, factory, topData, mode, changed, read, result, nullptr, manager.get());
  int nbFaces = 0;
  stream.ReadLong("NbFaces", nbFaces);
  auto* body = ZEOKVXCast<ZEOBody>(changed.Get(2));
  if (level != 1 || version != 2 || stream.HasFailed() || changed.Get(1) || !body) ZEOKVXnull();
  const ZEOListPtrZEOCell faces = body->GetCells(2);
  // The recorded number is checked before nbFacesToAdd changes it, so a test can still bring about
  // a special value such as Refuse.
  if (nbFaces < 1 || nbFaces > faces.Size()) return nullptr;
  ZEOKVXOperator* loaded = new Wall(*factory, topData, body, nbFaces + nbFacesToAdd);
  SetKVXTQBScaleManager(loaded, manager.release());
  return loaded;
}

TEST(ZEOTopOperator, FailuresLeaveTheFormerResult) {
  support::Factory factory;
  Wall wall(factory, ZEOTopData(), support::MakeBody(factory, support::MakeCube(2)), 2);
  ASSERT_EQ(wall.Run(), 0);
  ZEOBody* first = wall.GetResult();
  ASSERT_NE(first, nullptr);

  // A failing run has no result, but doesn't remove the result of the run before.
  wall.GetExt().nbFaces = WallExt::Refuse;
  EXPECT_EQ(wall.Run(), 3);
  EXPECT_EQ(wall.GetResult(), nullptr);
  EXPECT_FALSE(first->IsRemoved());

  wall.GetExt().nbFaces = WallExt::Throw;
  try {
    wall.Run();
    ADD_FAILURE() << "no error";
  } catch (ZEOError* error) {
    EXPECT_EQ(error->GetId(), 7);
    ZEOError::Flush(error);
  }
}

TEST(ZEOTopOperator, Progress) {
  struct Bar : ZEOKVXProgressBar {
    unsigned char SetProgress(double percent) override {
      value = percent;
      return !stop;
    }
    double value = 0;
    bool stop = false;
  } bar;
  support::Factory factory;
  Wall parent(factory, ZEOTopData(), nullptr, WallExt::AskProgress), child(factory, ZEOTopData(), nullptr, -2);
  // Without a bar, the run isn't stopped, and there is nothing from which a child's bar could be
  // made.
  EXPECT_EQ(parent.Run(), 0);
  EXPECT_FALSE(ZEOlsoProgressBarManager::CreateAChildProgressBar(&parent, &child, 0, 50));

  // The child's run fills half of its half of the parent's share, from 20 to 60.
  parent.GetExt().SetParentProgressBar(&bar, 20, 60);
  ASSERT_TRUE(ZEOlsoProgressBarManager::CreateAChildProgressBar(&parent, &child, 50, 100));
  EXPECT_EQ(child.Run(), 0);
  // The child has 50 to 100 percent of the range 20 to 60, which is 40 to 60; its own 50 percent
  // lands at 50.
  EXPECT_DOUBLE_EQ(bar.value, 50);
  ZEOlsoProgressBarManager manager(&parent);
  ZEOKVXProgressBar* half = manager.CreateAChildProgressBar(50, 100);
  // The 10 would map to 42, but the bar must not go back from 50.
  for (const double percent : {50, 10}) {
    EXPECT_TRUE(half->SetProgress(percent));
    EXPECT_DOUBLE_EQ(bar.value, 50);
  }
  bar.stop = true;
  EXPECT_EQ(child.Run(), 4);
}

TEST(ZEOTopOperator, RecordedRunIsReplayed) {
  ZEOFillDictionary::RegisterFunctionCreation("TestWallReplay", &Replay::Create);
  // The process id keeps runs at the same time out of each other's folder.
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("ZEOTopOperatorTest." + std::to_string(::getpid()));
  std::filesystem::create_directory(folder);
  {
    support::Factory factory;
    const ZEORef configuration(GetKVXSoftwareConfiguration(8000));
    Wall wall(factory, ZEOTopData(configuration.Get()), support::MakeBody(factory, support::MakeCube(2)), 2);
    wall.SetFreezeMode(1);
    // Three runs follow, but only the first may leave a record: the second comes after the stop,
    // and the third after a start that failed because its folder doesn't exist. Neither state may
    // make a run fail.
    EXPECT_EQ(ZEOKVXStartRecording(folder.c_str()), S_OK);
    EXPECT_EQ(wall.Run(), 0);
    ZEOKVXStopRecording();
    EXPECT_EQ(wall.Run(), 0);
    EXPECT_EQ(ZEOKVXStartRecording((folder / "missing").c_str()), E_FAIL);
    EXPECT_EQ(wall.Run(), 0);
  }
  std::vector<std::filesystem::path> records(std::filesystem::directory_iterator(folder), {});
  ASSERT_EQ(records.size(), 1u);
  const std::string record = records[0];
  EXPECT_TRUE(records[0].filename().string().starts_with("TestWallOper_"));
  EXPECT_EQ(records[0].extension(), ".KVXReplay");

  ZEOUnicodeString text;
  ZEOKVXOutput report(text);
  EXPECT_EQ(ZEOKVXReplayRecord(record.c_str(), report), S_OK) << text.CStr();
  EXPECT_EQ(text, "version 2\n");
  // At another scale, the result has the size of the recorded one at that scale.
  ZEOKVXTQBScaleManager::SetReplayScale(1000);
  EXPECT_EQ(ZEOKVXReplayRecord(record.c_str(), report), S_OK) << text.CStr();
  ZEOKVXTQBScaleManager::SetReplayScale(1);
  // Now 3 faces are built where the record has 2. A differing result gives S_FALSE, which is
  // distinct from a replay that fails.
  nbFacesToAdd = 1;
  EXPECT_EQ(ZEOKVXReplayRecord(record.c_str(), report), S_FALSE);
  EXPECT_GE(text.SearchSubString("3 faces instead of 2"), 0) << text.CStr();
  // The recorded 2 plus -2 gives 0, which is Refuse, so the run returns 3.
  nbFacesToAdd = WallExt::Refuse - 2;
  EXPECT_EQ(ZEOKVXReplayRecord(record.c_str(), report), E_FAIL) << "a run that answers a positive code has failed";
  nbFacesToAdd = 0;

  // The loaded operator gives the same record again, except for the outputs.
  const std::string again = folder / "again";
  {
    ZEOKVXStream stream(record.c_str(), 12);
    const std::unique_ptr<ZEOKVXOperator> loaded(ZEORef(new ZEOExtKVXReplay)->ReadOperator(stream));
    ASSERT_NE(loaded, nullptr);
    EXPECT_EQ(loaded->IsTopological()->GetFreezeMode(), 1);
    EXPECT_EQ(GetKVXLevel(loaded->GetSoftwareConfiguration(), ""), 8000);
    EXPECT_EQ(ZEOKVXWriteRecord(*loaded, again.c_str()), S_OK);
  }
  const auto read = [](const std::string& path) {
    return (std::ostringstream() << std::ifstream(path, std::ios::binary).rdbuf()).str().substr(24);
  };
  // The second record was written without a run, so it lacks the outputs and can only be the
  // beginning of the first. The first 24 bytes are left out of the comparison.
  EXPECT_TRUE(read(record).starts_with(read(again)));

  // A record that ends after its inputs can still be replayed, but not one that ends earlier.
  EXPECT_EQ(ZEOKVXReplayRecord(again.c_str(), report), S_OK);
  std::filesystem::resize_file(again, std::filesystem::file_size(again) - 1);
  EXPECT_EQ(ZEOKVXReplayRecord(again.c_str(), report), E_FAIL);
  EXPECT_EQ(ZEOKVXReplayRecord((folder / "none").c_str(), report), E_FAIL);

  // A record of an operator that the program doesn't contain.
  std::string bytes = (std::ostringstream() << std::ifstream(record, std::ios::binary).rdbuf()).str();
  // The new name has the same 12 characters, so nothing behind it in the record moves.
  bytes.replace(bytes.find("TestWallOper"), 12, "TestWallGone");
  std::ofstream(again, std::ios::binary) << bytes;
  EXPECT_EQ(ZEOKVXReplayRecord(again.c_str(), report), E_FAIL);
  EXPECT_GE(text.SearchSubString("no loader for the operator TestWallGone"), 0) << text.CStr();
  std::filesystem::remove_all(folder);
}

TEST(ZEOKVXTQBScaleManager, ScaledCopyLivesAsLongAsTheOriginal) {
  support::Factory factory;
  // This body uses up the first tags, so equal tags further down can't come from a container that
  // merely counts anew.
  support::MakeBody(factory, support::MakeCube(1));
  ZEOIKVXObject* const cube = support::MakeBody(factory, support::MakeCube(2));
  ZEOKVXStream stream;
  stream.WriteGeometryK2(&cube, 1, "");
  stream.Rewind();
  ZEOIKVXObject* loaded = stream.ReadGeometryK2("");

  auto manager = std::make_unique<ZEOKVXTQBScaleManager>(10);
  manager->SetFactory(loaded->GetContainer());
  ASSERT_TRUE(manager->ApplyScale());
  const auto* scaled = ZEOKVXCast<ZEOBody>(manager->ReadImage(loaded));
  ASSERT_NE(scaled, nullptr);
  EXPECT_EQ(scaled->GetContainer(), manager->GetScaledFactory());
  EXPECT_EQ(scaled->GetContainer()->GetTolerance().GetResolution(), 0.01);
  EXPECT_EQ(scaled->GetTag(), loaded->GetTag());
  for (const ZEOCell* cell : ZEOKVXCast<ZEOBody>(loaded)->GetCells()) {
    EXPECT_EQ(scaled->GetContainer()->GetObjectFromTag(cell->GetTag()), manager->ReadImage(const_cast<ZEOCell*>(cell)));
  }
  // The scaled body must not depend on the manager, which is gone before the body is measured. Its
  // edge of 2 has become 20 at scale 10, and 20 cubed is 8000.
  manager.reset();
  EXPECT_DOUBLE_EQ(support::GetTriangles(*scaled).GetVolume(), 8000);
}
