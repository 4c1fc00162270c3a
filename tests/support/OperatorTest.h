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

// The faces of its inputs that the operator took away without a word, also after it had made others of them. A journal
// that tells of new cells only leaves the inputs as they are.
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

// What the journal tells twice, and the cells on the border of the result that it calls deleted. Edges and vertices
// inside are gone to journals, also where they were on the border of an input.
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

// Empty when the operator has no journal, or one that tells where all of the result comes from and what became of the
// inputs' faces, and nothing twice.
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

// What tests of operators need: a factory, top data with a journal, and a run that also proves the record.
class OperatorTest : public testing::Test {
 protected:
  // For the next operator, with an empty journal.
  ZEOTopData* NewTopData() {
    journal.Reset(new ZEOKVXJournalList(nullptr));
    topData = ZEOTopData(nullptr, journal.Get());
    return &topData;
  }

  // As a body of one face without border.
  ZEOBody* MakeInfinitePlane(const ZEOMathPlane& plane) {
    const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
    ZEOBody* body = nullptr;
    kit.BuildPlanarBody(*factory->CreatePlane(plane), body);
    return body;
  }

  // Runs the operator, then replays the record of the run, which must give the same, and deletes the operator. The
  // journal must have no faults. Answers the result, null without one; `code` and `error` tell more, and so does the
  // operator when `read` is called.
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
  // The same for an operator that measures; it stays.
  int Run(ZEOQDPolyGeoOperator& oper) {
    int answer = 0;
    Replay([&] { return (answer = oper.Run()) == 0; });
    return answer;
  }

  // What the journal tells, item by item.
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
  bool checksJournal = true;         // Off where a journal leaves something out on purpose.
  bool comparesRecords = true;       // Off where a test replays at another size or in another factory.
  bool replaysInLargerUnit = false;  // On where a larger unit must give the same.

 private:
  // Replays what the run records, if it succeeds. The replay is recorded too, and both records must hold the same: else
  // an option got lost on the way.
  template <class Call>
  void Replay(Call run) const {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("Records." + std::to_string(::getpid()));
    const std::filesystem::path first = folder / "first", second = folder / "second";
    std::filesystem::remove_all(folder);  // A killed test may have left its records there.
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
      ZEOKVXTQBScaleManager::SetReplayScale(1024);  // A power of two: nothing else is rounded.
      EXPECT_EQ(ZEOKVXReplayRecord(record.path().c_str(), report), S_OK) << "In a larger unit: " << text.CStr();
      ZEOKVXTQBScaleManager::SetReplayScale(1);
    }
    std::filesystem::remove_all(folder);
  }

  // The fields of a record in which the operator tells its inputs and options.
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
