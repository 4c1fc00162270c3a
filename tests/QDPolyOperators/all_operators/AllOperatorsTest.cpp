// What the framework promises for every operator, tried on real ones.

#include <gmock/gmock.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <functional>
#include <memory>
#include <new>
#include <string>
#include <thread>
#include <vector>

#include "Operators.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyCavityExtractTopOper.h"
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"
#include "public/ZEOQDPolyPartingLineTopOper.h"
#include "public/ZEOQDPolySkinExtrapolationTopOper.h"
#include "public/ZEOQDPolySweepPadPartitionTopOper.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"
#include "support/Forced.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

// Counts the progress values, and calls `act` at the value with the number `actAt`.
struct Bar : ZEOKVXProgressBar {
  unsigned char SetProgress(double percent) override {
    EXPECT_THAT(percent, testing::AllOf(testing::Ge(20.0), testing::Le(60.0))) << "outside the operator's share";
    EXPECT_GE(percent, reached);
    reached = percent;
    return ++nbValues == actAt ? act() : 1;
  }
  double reached = 0.0;
  int nbValues = 0;
  int actAt = 0;
  std::function<unsigned char()> act;
};

// One operator on bodies of its own, with a journal and a progress bar.
struct Trial {
  Trial(const OperatorCase& tried, unsigned seed) : hand(factory, seed) {
    oper.reset(dynamic_cast<ZEOQDPolyTopOperator*>(tried.create(factory.Get(), &topData, hand)));
    if (oper) oper->SetProgressBarCB(&bar, 20, 60);
    nbObjects = factory->GetNbObjects();
  }

  HRESULT Run() {
    bar.nbValues = 0;
    bar.reached = 0.0;
    return oper->RunAndGetResult(result, error.Out(), 0, 1);
  }
  // Runs to the end, and returns the numbers of the result's cells and the types of the journal's items. Result and
  // items are removed afterwards.
  std::vector<int> RunAndSummarize() {
    bar.actAt = 0;
    EXPECT_EQ(Run(), S_OK);
    if (!result) return {};
    std::vector<int> summary;
    for (int dimension = 0; dimension <= 3; ++dimension) summary.push_back(result->GetCells(dimension).Size());
    for (ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(nullptr)) {
      summary.push_back(item->GetType());
      journal->RemoveItem(item);
    }
    if (!oper->GetInputBodies().Locate(result)) factory->Remove(result);
    // The layers of a pad are results too.
    auto* pad = dynamic_cast<ZEOQDPolySweepPadPartitionTopOper*>(oper.get());
    for (int layer = 1; pad && pad->GetLayerProfileResult(layer); ++layer) {
      factory->Remove(pad->GetLayerProfileResult(layer));
    }
    return summary;
  }
  // Returns the number of objects that are left. Some operators keep objects for their getters until they are deleted.
  int GetNbLeft() const { return factory->GetNbObjects() - nbObjects; }

  Factory factory;
  ZEORef<ZEOKVXJournalList> journal{new ZEOKVXJournalList(nullptr)};
  ZEOTopData topData{nullptr, journal.Get()};
  Bar bar;
  Hand hand;
  std::unique_ptr<ZEOQDPolyTopOperator> oper;
  int nbObjects;
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
};

// Creates the operator on the first random bodies from which it makes a result.
std::unique_ptr<Trial> MakeTrial(const OperatorCase& tried) {
  for (unsigned seed = 1;; ++seed) {
    Trial trial(tried, seed);
    if (trial.oper && trial.Run() == S_OK && trial.result) return std::make_unique<Trial>(tried, seed);
  }
}

// Records don't contain the conversion, so the chains don't use it.
const OperatorCase ConvertedWire{[](auto* factory, auto* data, Hand& hand) {
  auto* optimizer = ZEOCreatePolyWireOptimizerTopOper(factory, data, hand.Wire());
  optimizer->SetConversionToExactResult(1);
  return optimizer;
}};

// Makes a wire that is so long that progress is also reported between the loops of the kernel.
ZEOBody* MakeLongWire(ZEOGeoFactory& factory, int length) {
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(&factory);
  const ZEOQDPolyBasicToolKit kit(polyFactory, nullptr);
  ZEOListPtrZEOCell edges;
  ZEOVertex* start = kit.BuildPolyVertexInSpace({0, 0, 0});
  for (int x = 0; x < length; x += length / 2) {
    ZEOListValZEOMathPoint points;  // up and down, with every other point between its neighbours
    for (int k = x; k <= x + length / 2; ++k) points.Append({1.0 * k, 1.0 * std::abs(k % 4 - 2), 0});
    ZEOVertex* end = kit.BuildPolyVertexInSpace(points.Last());
    const ZEORef line(ZEOPolyCreatePolyLine(points));
    edges.Append(kit.CreateEdge(*start, *end, *polyFactory.CreateCurve(*line), 1));
    start = end;
  }
  return kit.CreateBodyFromListOfCells(edges);
}
const OperatorCase LongWire{[](auto* factory, auto* data, Hand&) {
  return ZEOCreatePolyWireOptimizerTopOper(factory, data, MakeLongWire(*factory, 40000));
}};
const OperatorCase LongExtrusion{[](auto* factory, auto* data, Hand&) {
  const double offsets[] = {0, 5};
  return ZEOCreatePolyLinearExtrusionTopOper(factory, data, MakeLongWire(*factory, 6000), ZEOMathDirection(0, 0, 1),
                                             offsets);
}};
const OperatorCase RoundUnion{[](auto* factory, auto* data, Hand&) {
  const Triangles sphere = MakeSphere(2.0, 1000);
  return ZEOCreatePolyBooleanTopOper(factory, data, ZEOBoolUnion, MakeBody(*factory, sphere),
                                     MakeBody(*factory, Triangles(sphere).Move(1, 0.5, 0)));
}};

std::vector<Maker> GetAll() {
  std::vector<Maker> makers = FindMakers();
  makers.insert(makers.end(), {{&ConvertedWire, "ConvertedWire"},
                               {&LongWire, "LongWire"},
                               {&LongExtrusion, "LongExtrusion"},
                               {&RoundUnion, "RoundUnion"}});
  return makers;
}

class EveryOperator : public testing::TestWithParam<Maker> {
 protected:
  const std::unique_ptr<Trial> _Trial = MakeTrial(*GetParam().tried);
};
INSTANTIATE_TEST_SUITE_P(, EveryOperator, testing::ValuesIn(GetAll()), testing::PrintToStringParamName());

TEST_P(EveryOperator, EndsCleanlyWhereverItIsStoppedAndServesAgain) {
  Trial& trial = *_Trial;
  const std::vector<int> expected = trial.RunAndSummarize();
  const int nbValues = trial.bar.nbValues, nbHeld = trial.GetNbLeft();
  EXPECT_GT(nbValues, 0);
  const auto hasLeftNothing = [&] { return trial.GetNbLeft() <= nbHeld && !trial.journal->Next(nullptr); };

  for (trial.bar.actAt = 1; trial.bar.actAt <= nbValues; ++trial.bar.actAt) {
    SCOPED_TRACE("at progress value number " + std::to_string(trial.bar.actAt));
    trial.bar.act = [] { return 0; };
    EXPECT_EQ(trial.Run(), E_FAIL);
    EXPECT_TRUE(ZEOKVXIsInterruptError(trial.error.Get()));
    EXPECT_TRUE(hasLeftNothing()) << "interrupted";

    trial.bar.act = []() -> unsigned char { ZEOKVXOutOfRange(); };
    EXPECT_EQ(trial.Run(), E_FAIL);
    EXPECT_TRUE(trial.error && trial.error->GetMsgId() == "KVXOutOfRange");
    EXPECT_TRUE(hasLeftNothing()) << "after an error";

    trial.bar.act = []() -> unsigned char { throw std::bad_alloc(); };
    EXPECT_THROW(trial.Run(), std::bad_alloc);
    EXPECT_TRUE(hasLeftNothing()) << "without memory";
  }
  EXPECT_EQ(trial.RunAndSummarize(), expected);
  EXPECT_EQ(trial.GetNbLeft(), nbHeld);
  trial.oper.reset();
  EXPECT_LE(trial.GetNbLeft(), 0);
}

TEST_P(EveryOperator, TellsWhatItsResultComesFrom) {
  ASSERT_EQ(_Trial->Run(), S_OK);
  if (!GetParam().tried->keepsJournal) return;
  EXPECT_EQ(FindJournalFaults(*_Trial->oper, *_Trial->result), "");
}

// Hosts may close a factory at the end of a function, and the operators on the stack are deleted afterwards.
TEST_P(EveryOperator, MayGoAfterItsFactoryWasClosed) {
  EXPECT_EQ(_Trial->Run(), S_OK);
  ZEOGeoFactory* factory = _Trial->factory.Get();
  factory->AddRef();  // the trial closes it again
  ZEOCloseKVXContainer(factory);
  EXPECT_GT(factory->GetNbObjects(), 0);
  _Trial->oper.reset();
  EXPECT_EQ(factory->GetNbObjects(), 0);
}

// Each operator has a factory of its own. It is made and deleted on this thread, and run on another one.
TEST(AllOperators, RunSideBySide) {
  std::vector<std::unique_ptr<Trial>> trials;
  std::vector<std::jthread> threads;
  for (const Maker& maker : GetAll()) {
    const std::vector<int> expected = MakeTrial(*maker.tried)->RunAndSummarize();
    for (int copy = 0; copy < 2; ++copy) {
      Trial& trial = *trials.emplace_back(MakeTrial(*maker.tried));
      threads.emplace_back([&trial, expected] {
        for (int run = 0; run < 5; ++run) EXPECT_EQ(trial.RunAndSummarize(), expected);
      });
    }
  }
}

// A run is replayed with a variable to see what this one changes.
TEST(AllOperators, ReplaysFollowVariables) {
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("Variables." + std::to_string(::getpid()));
  std::filesystem::create_directory(folder);
  const Factory factory;
  ZEOBody* const cube = MakeBody(factory, MakeCube(2));
  ZEOBody* const moved = MakeBody(factory, MakeCube(2).Move(1, 1, 1));
  ZEOBody* const hollow = MakeBody(factory, MakeCube(2).Append(MakeCube(1).Invert()));
  ZEOBody* const plate = MakeBody(factory, MakeSquare(2), Kind::Skin);
  ZEOListPtrZEOEdge border;
  for (ZEOCell* edge : plate->GetCells(1)) border.Append(static_cast<ZEOEdge*>(edge));
  ZEOBody* const cylinder = MakeBody(factory, MakeCylinder(1, 2, 8));
  auto* parting = ZEOCreatePolyPartingLineTopOper(factory.Get(), nullptr, cylinder, ZEOMathDirection(1, 0, 0), 0);
  parting->EnableWireMode(1, 0);
  ZEOKVXStartRecording(folder.c_str());
  for (ZEOQDPolyTopOperator* created : std::initializer_list<ZEOQDPolyTopOperator*>{
           ZEOCreatePolyBooleanTopOper(factory.Get(), nullptr, ZEOBoolUnion, cube, moved),
           ZEOCreatePolyCavityExtractTopOper(factory.Get(), nullptr, {hollow}),
           ZEOCreatePolySkinExtrapolationTopOper(factory.Get(), nullptr, plate, 1, border), parting}) {
    const std::unique_ptr<ZEOQDPolyTopOperator> oper(created);
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    EXPECT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
  }
  ZEOKVXStopRecording();

  const Forced isDivided(ZEOQDPolyVariables::ZEOQDPolyBoolean_ForcePartitioning, 1);
  const Forced keepsContainers(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_ForceConformalVolumes, 1);
  const Forced length(ZEOQDPolyVariables::SKXlen, 2);
  const Forced hasSuperfaces(ZEOQDPolyVariables::PolyPartingLine_ForceSuperfaceMode, 1);
  for (const auto& record : std::filesystem::directory_iterator(folder)) {
    ZEOUnicodeString text;
    ZEOKVXOutput report(text);
    EXPECT_EQ(ZEOKVXReplayRecord(record.path().c_str(), report), S_FALSE) << record.path() << text.CStr();
  }
  std::filesystem::remove_all(folder);
}

}  // namespace
