// Random chains of operators, each of which works on results of the ones before it. With two numbers the program runs
// other chains than those of the usual test, and tells what comes out of each step. So one looks for faults:
//
//     build/bin/test_chains 1000 2000 --gtest_filter=*Matter

#include <gmock/gmock.h>
#include <unistd.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <memory>
#include <set>
#include <sstream>
#include <string>
#include <thread>

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "Steps.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOExtTopOperator.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyChecker.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"

namespace {

using namespace support;

// Both ends belong to the range, so 1 and 25 give 25 chains, and a first number above the last
// gives none.
unsigned firstChain = 1, lastChain = 25;
bool isLookingForFaults = false;

class Chain {
 public:
  using Visit = std::function<void(ZEOKVXOperator&)>;

  explicit Chain(unsigned seed) : _random(seed), _hand(_factory, seed) {}

  // Answers what came out, step by step, the same for the same seed. Faults begin with "FAULT".
  std::string Run(const Visit& visitBeforeRun = nullptr) {
    // The remainder is 0 to 3, so a chain has 3 to 6 steps.
    for (int nbSteps = 3 + _random() % 4; nbSteps > 0; --nbSteps) RunStep(visitBeforeRun);
    return _report.str();
  }

 private:
  void RunStep(const Visit& visitBeforeRun) {
    // The journal and the data stand before the operator that gets them, so they are destroyed
    // after it.
    const ZEORef journal(new ZEOKVXJournalList(nullptr));
    ZEOTopData data(nullptr, journal.Get());
    const Step* step = nullptr;
    std::unique_ptr<ZEOKVXOperator> oper;
    // Draws again while the step answers no operator or the hand says that the latest body wasn't
    // taken. This is what ties the steps into a chain. StartStep has to come before each draw,
    // since the refused one has already used the hand. The number of draws has no bound here, only
    // the alarm in ForEachChain.
    while (!oper || !_hand.HasTakenLatest()) {
      _hand.StartStep();
      step = &Steps[_random() % Steps.size()];
      oper.reset(step->create(_factory.Get(), &data, _hand));
    }
    _report << oper->GetOperatorId()->CStr();
    if (visitBeforeRun) visitBeforeRun(*oper);
    // Topological operators answer a body that later steps can use. Of the others only the return
    // code gets into the report.
    if (auto* topOperator = dynamic_cast<ZEOQDPolyTopOperator*>(oper.get())) {
      Run(*topOperator, *step);
    } else {
      Measure(*oper);
    }
    _report << '\n';
  }

  void Measure(ZEOKVXOperator& oper) {
    try {
      _report << ' ' << oper.Run();
    } catch (ZEOError* error) {
      ReportError(ZEORef(error).Get());
    }
  }

  void Run(ZEOQDPolyTopOperator& oper, const Step& step) {
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    const HRESULT code = oper.RunAndGetResult(result, error.Out());
    _report << ' ' << code;
    // A refusal with an error is a valid outcome and gets its message id into the report. Only a
    // failure without an error counts as a fault. Success without a body is accepted, too.
    if (code < 0) return ReportError(error.Get());
    if (!result) return;
    // A plain box adds " 8 12 6 1": vertices, edges, faces, volumes.
    for (int dimension = 0; dimension <= 3; ++dimension) _report << ' ' << result->GetCells(dimension).Size();
    if (step.keepsJournal) CheckJournal(oper, *result);
    // A result that isn't polyhedral is at hand for later steps, but without the checks of
    // soundness and volume below.
    if (!ZEOTopTools::IsAKVXPolyhedralTopology(result)) return _hand.Add(*result);
    const double volume = GetVolume(result);
    // Hexadecimal digits show each bit of the volume, so that reports of two runs differ even if
    // only the last bit does. The format is set back because the stream is used for the whole
    // chain.
    _report << " volume " << std::hexfloat << volume << std::defaultfloat;
    const std::unique_ptr<ZEOQDPolyBodyChecker> checker(ZEOCreateQDPolyBodyChecker(_factory.Get(), nullptr, result));
    checker->Run();
    // An unsound body isn't added to the hand, so that one fault doesn't cause others in later
    // steps. The chain itself goes on.
    if (!checker->IsBodyValid()) {
      _report << " FAULT: the result is no sound body";
      return;
    }
    if (step.getVolume) CheckVolume(oper, step, volume);
    _hand.Add(*result);
  }

  void ReportError(const ZEOError* error) { _report << ' ' << (error ? error->GetMsgId().CStr() : "FAULT: no error"); }

  // The inputs have to be added before the check runs. It throws when the journal doesn't fit, and
  // what it wrote to `text` by then becomes part of the fault.
  void CheckJournal(ZEOQDPolyTopOperator& oper, ZEOBody& result) {
    ZEOUnicodeString text;
    ZEOKVXOutput output(text);
    ZEOTopCheckJournal check(&result, oper.GetTopData(), output);
    for (ZEOBody* input : oper.GetInputBodies()) check.AddInput(input, ZEOChangedInput);
    try {
      check.Run();
    } catch (ZEOError* error) {
      ZEOError::Flush(error);
      _report << " FAULT: journal " << text.CStr();
    }
  }

  // Lists count from 1. If a step's function is first + second - common, operands of 8 and 8 with
  // 1 in common make 15: a result of 15.05 passes, one of 15.2 is a fault.
  void CheckVolume(ZEOQDPolyTopOperator& oper, const Step& step, double volume) {
    const ZEOListPtrZEOBody operands = oper.GetInputBodies();
    ZEOBody *first = operands[1], *second = operands.Get(2);
    const double expected = step.getVolume(GetVolume(first), GetVolume(second), GetCommonVolume(second, first));
    if (std::fabs(volume - expected) > 0.1) _report << " FAULT: the volume should be " << expected;
  }

  // A failing intersection leaves its error in the report, and the volume is then taken of
  // whatever `common` holds, which is null unless the operator set it.
  double GetCommonVolume(ZEOBody* first, ZEOBody* second) {
    const std::unique_ptr<ZEOQDPolyTopOperator> intersection(
        ZEOCreatePolyBooleanTopOper(_factory.Get(), nullptr, ZEOBoolIntersection, first, second));
    ZEOBody* common = nullptr;
    ZEORef<ZEOError> error;
    if (intersection && intersection->RunAndGetResult(common, error.Out()) < 0) ReportError(error.Get());
    return GetVolume(common);
  }

  double GetVolume(ZEOBody* body) {
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(_factory.Get(), nullptr, body));
    // Without a measuring operator the volume counts as 0.
    return measure ? measure->GetVolume() : 0;
  }

  // The factory has to stay before the hand, which is built from it and must be destroyed first.
  Factory _factory;
  std::mt19937 _random;
  Hand _hand;
  std::ostringstream _report;
};

// Calls with the seed of each chain, and ends the program when one takes too long.
template <class Call>
void ForEachChain(Call call) {
  for (unsigned seed = firstChain; seed <= lastChain; ++seed) {
    SCOPED_TRACE("chain " + std::to_string(seed));
    // The line is flushed before the chain starts, so the seed is on the screen even if the
    // program dies in it.
    if (isLookingForFaults) std::cout << "chain " << seed << std::endl;
    // A new alarm replaces the pending one, so each chain has 100 seconds of its own. If they run
    // out, the signal ends the whole process.
    alarm(100);
    call(seed);
  }
  alarm(0);
}

TEST(Chains, LoseNoMatter) {
  ForEachChain([](unsigned seed) {
    const std::string report = Chain(seed).Run();
    if (isLookingForFaults) std::cout << report;
    EXPECT_THAT(report, testing::Not(testing::HasSubstr("FAULT")));
  });
}

TEST(Chains, RunTheSameOnEightThreads) {
  ForEachChain([](unsigned seed) {
    const std::string expected = Chain(seed).Run();
    // The threads are joined when the vector is destroyed, which is before `expected` goes, as
    // that was declared earlier. Each thread has its own chain with its own factory.
    std::vector<std::jthread> threads;
    for (int k = 0; k < 8; ++k) threads.emplace_back([&] { EXPECT_EQ(Chain(seed).Run(), expected); });
  });
}

// Changes, cuts out or doubles some bytes.
std::string Damage(std::string record, std::mt19937& random) {
  // The record must not be empty, as its size is the divisor. Near the end fewer bytes are
  // affected: with 10 bytes, position 8 and length 5, only two are erased or doubled.
  const std::size_t position = random() % record.size(), length = 1 + random() % 8;
  switch (random() % 4) {
    case 0:
      return record.erase(position, length);
    case 1:
      return record.insert(position, record.substr(position, length));
    case 2:
      return record.substr(0, position);
    default:
      record[position] = static_cast<char>(random());
      return record;
  }
}

// Each is refused, or runs.
TEST(Chains, StandDamagedRecords) {
  // The process number keeps test programs that run at the same time from writing to one file.
  const std::string path = std::filesystem::temp_directory_path() / ("Chain." + std::to_string(getpid()));
  ForEachChain([&](unsigned seed) {
    std::mt19937 random(seed);
    Chain(seed).Run([&](ZEOKVXOperator& oper) {
      // A failed assertion leaves only this visit; the chain goes on with its step.
      ASSERT_EQ(ZEOKVXWriteRecord(oper, path.c_str()), S_OK);
      const std::string record = (std::ostringstream() << std::ifstream(path, std::ios::binary).rdbuf()).str();
      for (int k = 0; k < 5; ++k) {
        // The temporary stream is closed at the end of the statement, so the file is complete when
        // it's replayed. Damage works on a copy, so the changes don't add up over the five rounds.
        std::ofstream(path, std::ios::binary) << Damage(record, random);
        ZEOUnicodeString text;
        ZEOKVXOutput report(text);
        const HRESULT code = ZEOKVXReplayRecord(path.c_str(), report);
        EXPECT_TRUE(code >= 0 || !text.IsEmpty()) << oper.GetOperatorId()->CStr() << " without a reason";
      }
    });
  });
  std::filesystem::remove(path);
}

TEST(Chains, HaveAllOperators) {
  std::set<std::string> ids;
  for (const Step& step : Steps) {
    // A new factory and hand for each entry keep the entries independent of each other and of
    // their order.
    const Factory factory;
    Hand hand(factory, 1);
    ZEOTopData data;
    const std::unique_ptr<ZEOKVXOperator> oper(step.create(factory.Get(), &data, hand));
    if (oper) ids.insert(oper->GetOperatorId()->CStr());
  }
  for (const char* id : {
#include "Operators.inc"
       }) {
    // Only this direction is checked: an operator in Steps that the list doesn't name passes.
    EXPECT_TRUE(ids.count(id)) << id << " has no entry in Steps.cpp";
  }
}

}  // namespace

int main(int count, char** arguments) {
  testing::InitGoogleMock(&count, arguments);
  // Flags that the test library knows are already taken out of the arguments. With two numbers and
  // a filter, the program's name and the numbers are left, which makes 3.
  if (count == 3) {
    firstChain = std::atoi(arguments[1]);
    lastChain = std::atoi(arguments[2]);
    isLookingForFaults = true;
  }
  return RUN_ALL_TESTS();
}
