/*
 * Tests the framework for operators that give a value instead of a body, by means of a small
 * operator defined here. It measures how far a body rises above a height and throws if the body
 * stays below. One test records a run and replays it at two scales: the loader rebuilds the
 * operator from the record, and the replay compares the new rise with the recorded one. The other
 * checks that a thrown error reaches the caller of Run.
 */
#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "support/Bodies.h"

namespace {

// Measures how far a body rises above a height.
class ZEOQDPolyRiseGeoExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyRiseGeoExt, "PolyRise")

  // The contents of a record. The loader uses the same description.
  struct Inputs {
    // The defaults let the loader make an empty set of inputs first and fill it from the record.
    ZEOBody* body = nullptr;
    double height = 0.0;
    ZEOTopData topData;

    // Writing and reading both pass through here, so the order of the fields can't differ between
    // them. Height is described as a length because it has to grow with the scale of a replay.
    void DescribeRecord(ZEOQDPolyRecord& record) {
      record.Header();
      record.Object("Body", body);
      record.Length("Height", height);
      record.TopData(topData);
    }
  };

  ZEOQDPolyRiseGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOBody& body, double height)
      : ZEOQDPolyOperGeoExt(factory, configuration), _Inputs{&body, height, ZEOTopData(&configuration)} {}

  double GetRise() const { return _Rise; }

  int RunOperator() override {
    Clear();
    ZEOMathBox box;
    ZEOMathPoint low, high;
    _Inputs.body->GetBoundingBox(box);
    box.GetExtremities(low, high);
    // A cube with its top at 1 and a height of 0.25 give 0.75. With a height of 5 the rise is -4,
    // which is an error, while exactly 0 is accepted.
    _Rise = high.GetZ() - _Inputs.height;
    if (_Rise < 0.0) ZEOError::Throw(new ZEOError("Below_ERR_7", "QDPolyOperators"), __FILE__, __LINE__);
    return 0;
  }
  void Clear() override { _Rise = 0.0; }
  void DescribeRecord(ZEOQDPolyRecord& record) override { _Inputs.DescribeRecord(record); }

  void WriteOutputExt(ZEOKVXStream& stream) override { stream.WriteDouble("Rise", _Rise); }
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int) override {
    double recorded = 0.0;
    reference.ReadDouble("Rise", recorded);
    report << "rise " << recorded << " became " << _Rise << "\n";
    // The recorded rise has the size of the recording, so it is scaled before the comparison. At
    // scale 4, the top is at 4 and the height is 1: the new rise of 3 equals 0.75 * 4. These
    // values are exact in binary, which allows == here.
    return recorded * GetKVXTQBScaleManager()->GetScaleRatio() == _Rise;
  }

 private:
  Inputs _Inputs;
  double _Rise = 0.0;
};

class ZEOQDPolyRiseGeoOper : public ZEOQDPolyGeoOperator {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyRiseGeoOper, ZEOQDPolyGeoOperator, ZEOQDPolyRiseGeoExt)
  double GetRise() const { return GetExtension().GetRise(); }
};

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyRiseGeoOper)

ZEOQDPolyRiseGeoOper* CreateRise(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOBody* body,
                                 double height) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyRiseGeoOper>(factory, configuration, *body, height);
}

}  // namespace

// Stands outside the unnamed namespace, which would give it internal linkage and hide it from
// other files.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyRise(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 1);
  ZEOQDPolyRiseGeoExt::Inputs inputs;
  // Fills the inputs before anything uses them. Null tells the replay that the record was refused.
  if (!loader.ReadFields(inputs)) return nullptr;
  // The height has been scaled while it was read. The body needs a step of its own to get to the
  // same size.
  ZEOBody* body = loader.GetScaled(inputs.body);
  return loader.Finish(CreateRise(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(), body, inputs.height));
}

TEST(ZEOQDPolyGeoOperator, RunAndReplay) {
  support::Factory factory;
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2));
  EXPECT_EQ(CreateRise(factory.Get(), nullptr, nullptr, 0), nullptr);
  const std::unique_ptr<ZEOQDPolyRiseGeoOper> rise(CreateRise(factory.Get(), nullptr, cube, 0.25));
  // No configuration was given, so the framework has to supply one, with the level that it
  // assumes.
  EXPECT_EQ(GetKVXLevel(rise->GetSoftwareConfiguration(), ""), 8711);
  EXPECT_EQ(*ZEOQDPolyRiseGeoOper::GetDefaultOperatorId(), "PolyRise");

  // The process number keeps test processes that run at the same time out of each other's folders.
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("PolyRise." + std::to_string(::getpid()));
  std::filesystem::create_directory(folder);
  // Recording encloses a single run, so the folder then holds one record and its first entry is
  // the right one.
  ZEOKVXStartRecording(folder.c_str());
  EXPECT_EQ(rise->Run(), 0);
  ZEOKVXStopRecording();
  EXPECT_DOUBLE_EQ(rise->GetRise(), 0.75);

  const std::string record = std::filesystem::directory_iterator(folder)->path();
  for (const double scale : {1.0, 4.0}) {
    ZEOUnicodeString text;
    ZEOKVXOutput report(text);
    // The scale is shared by the whole process. It is set back to 1 after the loop so that later
    // tests don't inherit it.
    ZEOKVXTQBScaleManager::SetReplayScale(scale);
    EXPECT_EQ(ZEOKVXReplayRecord(record.c_str(), report), S_OK) << text.CStr();
  }
  ZEOKVXTQBScaleManager::SetReplayScale(1);
  std::filesystem::remove_all(folder);
}

TEST(ZEOQDPolyGeoOperator, ErrorComesOutOfTheRun) {
  support::Factory factory;
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2));
  const std::unique_ptr<ZEOQDPolyRiseGeoOper> rise(CreateRise(factory.Get(), nullptr, cube, 5));
  try {
    rise->Run();
    // Only reached if Run returns normally, which would otherwise pass unnoticed.
    ADD_FAILURE() << "no error";
  } catch (ZEOError* error) {
    // The number comes from the end of the key, Below_ERR_7.
    EXPECT_EQ(error->GetId(), 7);
    // The error is thrown as a pointer, so whoever catches it has to give up the reference.
    error->Release();
  }
}
