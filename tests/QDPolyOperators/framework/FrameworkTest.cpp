#include <gmock/gmock.h>

#include <cstdlib>
#include <memory>
#include <optional>

#include "WQ2CLAMP/ZEODictionary.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCropTopOper.h"
#include "framework/ZEOQDPolyBasicEngine.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "support/Bodies.h"

namespace {

TEST(ZEOQDPolyTopOpFactory, DictionaryKnowsIt) {
  const ZEORef<ZEOBaseUnknown> object(ZEOFillDictionary::CreateObject("ZEOQDPolyTopOpFactory"));
  ASSERT_TRUE(object);
  EXPECT_STREQ(object->GetMetaObject().GetName(), "ZEOQDPolyTopOpFactory");

  const ZEORef<ZEOBaseUnknown> unknown(object->QueryInterface("ZEOIKVXStreamFactory"));
  auto* streamFactory = dynamic_cast<ZEOIKVXStreamFactory*>(unknown.Get());
  ASSERT_NE(streamFactory, nullptr);
  char* name = nullptr;
  const std::unique_ptr<char[]> owned(streamFactory->GetLibraryName("PolyBodyBoolean", 1, name));
  EXPECT_STREQ(name, "ZEOQDPolyOperators");

  ZEOListValZEOString ids{"first"};
  EXPECT_EQ(streamFactory->AppendOperatorIds(1, ids), 0);
  EXPECT_EQ(ids, (ZEOListValZEOString{"first", "PolyTessBody", "PolyWireOptimizer", "PolyMassProperties3D",
                                      "PolyMultiBodyTessOper"}));
}

// Variables are read while the library loads, so every case starts a process.
TEST(ZEOQDPolyVariablesDeathTest, OnlyRawTextsAreReadWithoutDebugFacility) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  ::setenv("ZEOQDPolyWrapping_PolyVolumeMode", "2", 1);
  ::setenv("ZEOQDPolyBodyAdapter_SavePath", "/somewhere", 1);
  ::setenv("PolyRoughOffset_ForceOffsetValue", "1.5", 1);
  ::setenv("FlatBoxFactor", "3", 1);
  const auto countRead = [] {
    return (ZEOQDPolyVariables::ZEOQDPolyWrapping_PolyVolumeMode == 2) +
           (ZEOQDPolyVariables::ZEOQDPolyBodyAdapter_SavePath != nullptr) +
           (ZEOQDPolyVariables::PolyRoughOffset_ForceOffsetValue == 1.5) +
           (ZEOQDPolyVariables::FlatBoxFactor != nullptr);
  };
  EXPECT_EXIT(std::exit(countRead()), testing::ExitedWithCode(1), "");
  ::setenv("ZEOKVXDebugFacility", "1", 1);
  EXPECT_EXIT(std::exit(countRead()), testing::ExitedWithCode(4), "");
  ::unsetenv("ZEOKVXDebugFacility");
}

// Callers take objects from an operator after its run.
TEST(ZEOQDPolyWorkingObjects, WhatIsReleasedStays) {
  support::Factory factory;
  for (const bool isAddedInRun : {false, true}) {
    ZEOBody *taken = factory->CreateBody(), *left = factory->CreateBody();
    {
      ZEOQDPolyWorkingObjects held;
      std::optional<ZEOQDPolyWorkingObjects::Run> run;
      if (isAddedInRun) run.emplace();
      held.Add(taken);
      held.Add(left);
      run.reset();
      EXPECT_EQ(held.Release(taken), taken);
    }
    EXPECT_FALSE(taken->IsRemoved());
    EXPECT_TRUE(left->IsRemoved());
  }
}

TEST(ZEOQDPolyBasicEngine, RefusedProgressInterrupts) {
  struct Engine : ZEOQDPolyBasicEngine {
    explicit Engine(ZEOGeoPolyFactory& factory) : ZEOQDPolyBasicEngine(factory, nullptr) {}
    using ZEOQDPolyBasicEngine::CreateSubProgressBar;
    using ZEOQDPolyBasicEngine::SetProgressValue;
    using ZEOQDPolyBasicEngine::TrySubOperator;
  };
  struct Bar : ZEOKVXProgressBar {
    unsigned char SetProgress(double percent) override { return percent < 50; }
  } bar;
  support::Factory factory;
  Engine engine(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()));
  EXPECT_EQ(engine.SetProgressValue(10), S_FALSE);
  engine.RecordKVXProgressBar(&bar);
  engine.RecordKVXProgressBar(nullptr);
  EXPECT_EQ(engine.SetProgressValue(10), S_OK);
  ASSERT_NE(engine.CreateSubProgressBar(0, 80), nullptr);
  EXPECT_FALSE(engine.CreateSubProgressBar(0, 80)->SetProgress(70));
  EXPECT_EQ(engine.SetProgressValue(60), E_FAIL);
  EXPECT_TRUE(engine.HasBeenInterrupted());
  EXPECT_EQ(engine.SetProgressValue(10), S_FALSE);
  EXPECT_EQ(engine.CreateSubProgressBar(0, 80), nullptr);

  // If a step fails, the engine may continue. If the user interrupts the step, the engine is interrupted, too.
  Engine stopped(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()));
  stopped.RecordKVXProgressBar(&bar);
  for (const double lowest : {5, -5}) {
    ZEOQDPolySubOperator step(ZEOTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyCropTopOper(factory.Get(), topData, support::MakeBody(factory, support::MakeCube(2)), lowest);
    });
    EXPECT_EQ(stopped.TrySubOperator(step, 0, lowest > 0 ? 40 : 100), E_FAIL);
    EXPECT_EQ(stopped.HasBeenInterrupted(), lowest < 0);
  }
}

}  // namespace
