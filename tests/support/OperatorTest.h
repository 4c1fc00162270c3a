#pragma once

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <memory>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

namespace support {

// What tests of operators need: a factory, top data with a journal, and a run that also proves the record.
class OperatorTest : public testing::Test {
 protected:
  // For the next operator, with an empty journal.
  ZEOTopData* NewTopData() {
    journal.Reset(new ZEOKVXJournalList(nullptr));
    topData = ZEOTopData(nullptr, journal.Get());
    return &topData;
  }

  // Runs the operator, then replays the record of the run, which must give the same, and deletes the operator. Answers
  // the result, null without one; `code` and `error` tell more, and so does the operator when `read` is called.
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

 private:
  // Replays what the run records, if it succeeds.
  template <class Call>
  static void Replay(Call run) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("Records." + std::to_string(::getpid()));
    std::filesystem::create_directory(folder);
    ZEOKVXStartRecording(folder.c_str());
    const bool isGood = run();
    ZEOKVXStopRecording();
    for (const auto& record : std::filesystem::directory_iterator(folder)) {
      ZEOUnicodeString text;
      ZEOKVXOutput report(text);
      const HRESULT replayed = isGood ? ZEOKVXReplayRecord(record.path().c_str(), report) : S_OK;
      EXPECT_EQ(replayed, S_OK) << text.CStr();
    }
    std::filesystem::remove_all(folder);
  }
};

}  // namespace support
