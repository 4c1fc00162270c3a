#pragma once

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <memory>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOMathStream.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOExtTopOperator.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "support/Bodies.h"

namespace support {

// Reports faces of the inputs that the operator has removed without an entry in the journal, possibly after creating
// others from them. If the journal only has entries for new cells, the inputs aren't changed, and there is nothing to
// report.
inline void FindLostFaces(ZEOQDPolyTopOperator& oper, ZEOBody& result, ZEOKVXOutput& report) {
  const ZEOKVXJournalList& journal = *oper.GetTopData().GetJournal();
  bool tellsOfInputs = false;
  for (const ZEOKVXJournal* item = journal.Next(nullptr); item; item = journal.Next(item)) {
    tellsOfInputs = tellsOfInputs || item->GetType() != ZEOKVXJournal::Creation;
  }
  if (!tellsOfInputs || result.GetDimension() < 2) return;
  for (ZEOIKVXObject* input : oper.GetPolyOperExtension().GetDeclaredInputs().changed) {
    const auto* body = ZEOKVXCast<ZEOBody>(input);
    for (ZEOCell* face : body ? body->GetCells(2) : ZEOListPtrZEOCell()) {
      for (const ZEOGeometry* image : journal.GetLasts(*face, ZEOKVXJournal::OrItself)) {
        const auto* cell = ZEOKVXCast<ZEOCell>(image);
        if (!cell || cell->GetDimension() < 2 || result.IsHolding(*cell)) continue;
        report << face->GetTypeName() << "#" << face->GetTag() << " leads to " << cell->GetTypeName() << "#"
               << cell->GetTag() << ", which is gone\n";
      }
    }
  }
}

// Reports repeated entries of the journal, and cells on the border of the result that are marked as deleted. Journals
// don't contain edges and vertices inside the result, even if they were on the border of an input.
inline void FindContradictions(const ZEOKVXJournalList& journal, const ZEOBody& result, ZEOKVXOutput& report) {
  for (const ZEOCell* cell : result.GetCells()) {
    if (!cell->IsOnBorder(result) || !journal.IsDeleted(cell)) continue;
    report << cell->GetTypeName() << "#" << cell->GetTag() << " was deleted, but is there\n";
  }
  ZEOUnicodeString text;
  ZEOKVXOutput dump(text);
  journal.Dump(dump);
  std::istringstream items(text.CStr());
  std::set<std::string> told;
  for (std::string item; std::getline(items, item);) {
    if (!told.insert(item).second) report << "twice: " << item.c_str() << "\n";
  }
}

// Returns an empty text if the operator has no journal, or a correct one. The journal has to contain the sources of the
// whole result and what became of the inputs' faces, and must not repeat entries.
inline std::string FindJournalFaults(ZEOQDPolyTopOperator& oper, ZEOBody& result) {
  if (!oper.GetTopData().GetJournal()) return "";
  ZEOUnicodeString text;
  ZEOKVXOutput report(text);
  ZEOTopCheckJournal check(&result, oper.GetTopData(), report);
  for (ZEOBody* input : oper.GetInputBodies()) check.AddInput(input, ZEOChangedInput);
  try {
    check.Run();
  } catch (ZEOError* error) {
    ZEOError::Flush(error);
  }
  FindLostFaces(oper, result, report);
  FindContradictions(*oper.GetTopData().GetJournal(), result, report);
  return text.CStr();
}

// Base for tests of operators: a factory, top data with a journal, and a run that also tests the record.
class OperatorTest : public testing::Test {
 protected:
  // Returns top data for the next operator, with an empty journal.
  ZEOTopData* NewTopData() {
    journal.Reset(new ZEOKVXJournalList(nullptr));
    topData = ZEOTopData(nullptr, journal.Get());
    return &topData;
  }

  // Makes a body with a single face without border.
  ZEOBody* MakeInfinitePlane(const ZEOMathPlane& plane) {
    const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
    ZEOBody* body = nullptr;
    kit.BuildPlanarBody(*factory->CreatePlane(plane), body);
    return body;
  }

  // Runs the operator, then replays the record of the run, which has to give the same result, and deletes the operator.
  // Checks the journal. Returns the result, or null if there is none. `code` and `error` contain more information;
  // `read` is called while the operator still exists.
  ZEOBody* Run(ZEOQDPolyTopOperator* created, const std::function<void()>& read = nullptr) {
    ZEOBody* result = nullptr;
    const std::unique_ptr<ZEOQDPolyTopOperator> oper(created);
    EXPECT_TRUE(oper);
    if (!oper) return nullptr;
    Replay([&] { return (code = oper->RunAndGetResult(result, error.Out())) == S_OK; });
    if (error) {
      EXPECT_THAT(error->GetNLSMessage().CStr(), testing::Not(testing::HasSubstr(error->GetMsgId().CStr())))
          << "The catalogue has no text for this error.";
    }
    if (result && checksJournal) {
      EXPECT_EQ(FindJournalFaults(*oper, *result), "");
    }
    if (read) read();
    return result;
  }
  // Runs an operator that measures, and replays its record. The operator isn't deleted.
  int Run(ZEOQDPolyGeoOperator& oper) {
    int answer = 0;
    Replay([&] { return (answer = oper.Run()) == 0; });
    return answer;
  }

  // An entry of the journal.
  struct Item {
    int type;
    ZEOListPtrZEOGeometry firsts, lasts;
  };
  std::vector<Item> GetItems() const {
    std::vector<Item> items;
    for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
      items.push_back({item->GetType(), {}, {}});
      item->GetFirstObjs(items.back().firsts);
      item->GetLastObjs(items.back().lasts);
    }
    return items;
  }

  Factory factory;
  ZEORef<ZEOKVXJournalList> journal;
  ZEOTopData topData;
  HRESULT code = S_OK;
  ZEORef<ZEOError> error;
  bool checksJournal = true;         // set to false if a journal leaves something out on purpose
  bool comparesRecords = true;       // set to false if a test replays at another size or in another factory
  bool replaysInLargerUnit = false;  // set to true if the result has to be the same in a larger unit

 private:
  // Replays the record of a successful run. The replay is recorded, too, and both records have to be equal. Otherwise,
  // an option was lost.
  template <class Call>
  void Replay(Call run) const {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("Records." + std::to_string(::getpid()));
    const std::filesystem::path first = folder / "first", second = folder / "second";
    std::filesystem::remove_all(folder);  // a killed test may have left its records there
    for (const auto& records : {first, second}) std::filesystem::create_directories(records);
    ZEOKVXStartRecording(first.c_str());
    const bool isGood = run();
    ZEOKVXStopRecording();
    for (const auto& record : std::filesystem::directory_iterator(first)) {
      if (!isGood) break;
      ZEOUnicodeString text;
      ZEOKVXOutput report(text);
      ZEOKVXStartRecording(second.c_str());
      EXPECT_EQ(ZEOKVXReplayRecord(record.path().c_str(), report), S_OK) << text.CStr();
      ZEOKVXStopRecording();
      for (const auto& again : std::filesystem::directory_iterator(second)) {
        const bool isSame = !comparesRecords || RecordedInputs(again).fields == RecordedInputs(record).fields;
        EXPECT_TRUE(isSame) << "The replay records other inputs or options.";
        std::filesystem::remove(again);
      }
      if (!replaysInLargerUnit) continue;
      ZEOKVXTQBScaleManager::SetReplayScale(1024);  // a power of two, so that there is no additional rounding
      EXPECT_EQ(ZEOKVXReplayRecord(record.path().c_str(), report), S_OK) << "In a larger unit: " << text.CStr();
      ZEOKVXTQBScaleManager::SetReplayScale(1);
    }
    std::filesystem::remove_all(folder);
  }

  // The fields of a record that contain the operator's inputs and options.
  struct RecordedInputs : ZEOMathStream {
    explicit RecordedInputs(const std::filesystem::path& record) : ZEOMathStream(record.c_str(), 12) {
      for (const Kind block : {RecordHeadBlock, InputBlock}) {
        OpenReadBlock(block);
        if (block == InputBlock && OpenReadBlock(FrameworkInputsBlock) == S_OK) CloseReadBlock();
        fields.clear();
        CloseReadBlock();
      }
    }
    void PassOver(Kind kind, std::string_view content) override { fields.append(1, kind).append(content); }

    std::string fields;
  };
};

}  // namespace support
