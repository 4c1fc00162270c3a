// Random chains of operators, each of which works on results of the ones before it.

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

#include "Operators.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "Seeds.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyChecker.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/OperatorTest.h"

// The range of seeds that ForEachChain runs through, both ends included. main replaces it when two
// numbers are given.
support::Seeds support::seeds;

namespace {

using namespace support;

// Runs random operators one after the other and feeds good results back into the hand, from which
// later operators draw their input. All state belongs to the object, and both sources of chance
// start from the seed, so chains can run side by side and be repeated.
class Chain {
 public:
  explicit Chain(unsigned seed) : _random(seed), _hand(_factory, seed) {}

  // Returns the result of each step as text, which is always the same for one seed. Faults begin with "FAULT".
  std::string Run() {
    // The remainder is 0 to 3, so a chain has 3 to 6 steps.
    for (int nbSteps = 3 + _random() % 4; nbSteps > 0; --nbSteps) RunStep();
    return _report.str();
  }

 private:
  void RunStep() {
    // The journal and the data are declared before the operator, so they outlive it at the end of
    // the step.
    const ZEORef journal(new ZEOKVXJournalList(nullptr));
    ZEOTopData data(nullptr, journal.Get());
    const OperatorCase* tried = nullptr;
    std::unique_ptr<ZEOKVXOperator> oper;
    // Draws again until a case yields an operator and the hand reports that the latest was taken.
    // This ties the steps into a chain.
    while (!oper || !_hand.HasTakenLatest()) {
      _hand.StartStep();
      tried = &Operators[_random() % Operators.size()];
      oper.reset(tried->create(_factory.Get(), &data, _hand));
    }
    _report << oper->GetOperatorId()->CStr();
    if (auto* topOperator = dynamic_cast<ZEOQDPolyTopOperator*>(oper.get())) {
      Run(*topOperator, *tried);
    } else {
      Measure(*oper);
    }
    _report << '\n';
  }

  void Measure(ZEOKVXOperator& oper) {
    // An error is thrown as a pointer. The reference holds it while its id is written, and the
    // chain goes on, because a refusal is a permitted result.
    try {
      _report << ' ' << oper.Run();
    } catch (ZEOError* error) {
      ReportError(ZEORef(error).Get());
    }
  }

  void Run(ZEOQDPolyTopOperator& oper, const OperatorCase& tried) {
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    const HRESULT code = oper.RunAndGetResult(result, error.Out());
    _report << ' ' << code;
    if (code < 0) return ReportError(error.Get());
    // Success without a body is permitted too, but leaves nothing to check or to hand on.
    if (!result) return;
    for (int dimension = 0; dimension <= 3; ++dimension) _report << ' ' << result->GetCells(dimension).Size();
    const std::string journalFaults = tried.keepsJournal ? FindJournalFaults(oper, *result) : "";
    if (!journalFaults.empty()) _report << " FAULT: " << journalFaults;
    // Other topologies skip the measuring and checking below, but still serve as input for later
    // steps.
    if (!ZEOTopTools::IsAKVXPolyhedralTopology(result)) return _hand.Add(*result);
    const double volume = GetVolume(result);
    // Hexadecimal digits keep the number exact, so that a difference in the last bit shows when
    // reports are compared.
    _report << " volume " << std::hexfloat << volume << std::defaultfloat;
    // A faulty body isn't handed on, so later steps don't report its fault again as theirs.
    if (IsFaulty(*result)) return;
    if (tried.getVolume) CheckVolume(oper, tried, volume);
    if (tried.keepsArea) CheckArea(*oper.GetInputBodies()[1], *result);
    _hand.Add(*result);
  }

  // Wires aren't checked, because they may cross each other.
  bool IsFaulty(ZEOBody& result) {
    const std::unique_ptr<ZEOQDPolyBodyChecker> checker(ZEOCreateQDPolyBodyChecker(_factory.Get(), nullptr, &result));
    checker->Run();
    // A body without faces passes whatever the checker says. For others, the first error stands
    // for all, and the list counts from 1.
    if (checker->IsBodyValid() || result.GetCells(2).Size() == 0) return false;
    ZEOListPtrZEOQDPolyAnomaly errors;
    checker->GetErrors(errors);
    _report << " FAULT: " << errors[1]->GetText().CStr();
    ZEOQDPolyAnomaly::ReleaseList(errors);
    return true;
  }

  // A failure that brings no error object is itself a fault, and the tests find it by that word.
  void ReportError(const ZEOError* error) { _report << ' ' << (error ? error->GetMsgId().CStr() : "FAULT: no error"); }

  void CheckVolume(ZEOQDPolyTopOperator& oper, const OperatorCase& tried, double volume) {
    const ZEOListPtrZEOBody operands = oper.GetInputBodies();
    ZEOBody *first = operands[1], *second = operands.Get(2);
    // The expected volume follows from both operands and what they share. For a union of two
    // volumes of 8 that share 1, it is 8 + 8 - 1 = 15.
    const double expected = tried.getVolume(GetVolume(first), GetVolume(second), GetCommonVolume(second, first));
    if (std::fabs(volume - expected) > 0.1) _report << " FAULT: the volume should be " << expected;
  }

  void CheckArea(ZEOBody& operand, ZEOBody& result) {
    const double expected = GetTriangles(operand).GetArea(), area = GetTriangles(result).GetArea();
    if (std::fabs(area - expected) > 0.1) _report << " FAULT: the area is " << area << ", and should be " << expected;
  }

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
    return measure ? measure->GetVolume() : 0;
  }

  // The factory must stay before the hand, which is built from it and must be destroyed first.
  Factory _factory;
  std::mt19937 _random;
  Hand _hand;
  std::ostringstream _report;
};

// Calls `call` with the seed of each chain. Ends the program if a chain takes too long.
template <class Call>
void ForEachChain(Call call) {
  for (unsigned seed = seeds.first; seed <= seeds.last; ++seed) {
    SCOPED_TRACE("chain " + std::to_string(seed));
    // The line is flushed at once, so if the alarm ends the program, the last seed printed is that
    // of the slow chain.
    if (seeds.areGiven) std::cout << "chain " << seed << std::endl;
    // Each call replaces the alarm before it, so every chain gets 100 seconds of its own.
    alarm(100);
    call(seed);
  }
  alarm(0);
}

TEST(Chains, LoseNoMatter) {
  ForEachChain([](unsigned seed) {
    const std::string report = Chain(seed).Run();
    if (seeds.areGiven) std::cout << report;
    EXPECT_THAT(report, testing::Not(testing::HasSubstr("FAULT")));
  });
}

TEST(Chains, RunTheSameOnEightThreads) {
  ForEachChain([](unsigned seed) {
    const std::string expected = Chain(seed).Run();
    // The threads are declared after the expected text, so they are joined before it is destroyed.
    // They read it and the seed by reference.
    std::vector<std::jthread> threads;
    for (int k = 0; k < 8; ++k) threads.emplace_back([&] { EXPECT_EQ(Chain(seed).Run(), expected); });
  });
}

// Changes, removes or repeats some bytes, or cuts the record off.
std::string Damage(std::string record, std::mt19937& random) {
  // The record must not be empty, because its size is a divisor. A length past the end is clipped:
  // of 20 bytes, position 18 and length 5 touch two.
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

// All runs of a chain are recorded. A replay gives the same result. A damaged record is refused, or can still be run.
TEST(Chains, GoThroughRecords) {
  unsetenv("ZEOCheckArrangements");  // skins of damaged bodies may be open
  const auto folder = std::filesystem::temp_directory_path() / ("Chains." + std::to_string(getpid()));
  ForEachChain([&](unsigned seed) {
    // The folder is made and removed for each chain, so the loop below meets records of this chain
    // alone. The process number keeps parallel runs apart.
    std::filesystem::create_directories(folder);
    ZEOKVXStartRecording(folder.c_str());
    Chain(seed).Run();
    // Recording has to end before the replays, which would otherwise be recorded into the folder
    // that is being read.
    ZEOKVXStopRecording();
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
      const std::filesystem::path& path = entry.path();
      SCOPED_TRACE(path.filename());
      ZEOUnicodeString text;
      ZEOKVXOutput report(text);
      EXPECT_NE(ZEOKVXReplayRecord(path.c_str(), report), 1) << text.CStr();

      // The record is kept in memory, because the damaged ones overwrite its file. Each of the
      // three starts from the intact bytes, so damages don't add up.
      const std::string record = (std::ostringstream() << std::ifstream(path, std::ios::binary).rdbuf()).str();
      std::mt19937 random(seed);
      for (int k = 0; k < 3; ++k) {
        // The stream is a temporary, so the file is closed and complete before the replay opens
        // it.
        std::ofstream(path, std::ios::binary) << Damage(record, random);
        // Without this, text from an earlier replay could pass for the reason of this refusal.
        text = ZEOUnicodeString();
        EXPECT_TRUE(ZEOKVXReplayRecord(path.c_str(), report) >= 0 || !text.IsEmpty()) << "refused without a reason";
      }
    }
    std::filesystem::remove_all(folder);
  });
}

// Creates each operator once without running it. A case that creates none with seed 1 adds no id,
// so its operator counts as absent unless another case creates it.
TEST(Chains, HaveAllOperators) {
  std::set<std::string> ids;
  for (const OperatorCase& tried : Operators) {
    const Factory factory;
    Hand hand(factory, 1);
    ZEOTopData data;
    const std::unique_ptr<ZEOKVXOperator> oper(tried.create(factory.Get(), &data, hand));
    if (oper) ids.insert(oper->GetOperatorId()->CStr());
  }
  for (const char* id : {
#include "OperatorIds.inc"
       }) {
    EXPECT_TRUE(ids.count(id)) << id << " has no entry in Operators.cpp";
  }
}

}  // namespace

int main(int count, char** arguments) {
  testing::InitGoogleMock(&count, arguments);
  // Flags of the test library have been taken out by now, so a count of 3 means the program's name
  // and two seeds.
  if (count == 3) {
    seeds = {static_cast<unsigned>(std::atoi(arguments[1])), static_cast<unsigned>(std::atoi(arguments[2])), true};
  }
  return RUN_ALL_TESTS();
}
