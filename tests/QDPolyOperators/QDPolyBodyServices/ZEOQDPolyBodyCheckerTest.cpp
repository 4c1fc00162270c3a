#include "public/ZEOQDPolyBodyChecker.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "support/ExactBodies.h"
#include "support/Row.h"

using namespace testing;
using namespace support;

namespace {

using Anomaly = ZEOQDPolyAnomaly;
using Checker = ZEOQDPolyBodyChecker;

// A cube with a wire, a wall and a lone vertex in its matter.
ZEOBody* MakeFilledCube(ZEOGeoFactory& factory) {
  ZEOBody* cube = MakeBody(factory, MakeCube(10));
  ZEOListPtrZEOCell cells;
  cube->GetCells(cells, 3);
  auto* volume = static_cast<ZEOVolume*>(cells[1]);
  volume->AddDomain(*MakeWire(factory, {{-1, 0, 0}, {-2, 0, 0}, {-2, 1, 0}})->GetDomain(1), 2);
  volume->AddDomain(*MakeBody(factory, MakeSquare(2), Kind::Skin)->GetDomain(1), 2);
  MakeWire(factory, {{3, 3, 3}, {4, 4, 4}})->GetCells(cells, 0);
  ZEOVertexInVolume* lone = factory.CreateVertexInVolume();
  lone->AddCell(*cells[1], 1);
  volume->AddDomain(*lone, 2);
  return cube;
}

// The skin of a solid, and a second shell of three of its faces.
ZEOBody* MakeSharingShells(ZEOGeoFactory& factory, const ZEOBody& solid) {
  ZEOListPtrZEOCell faces;
  solid.GetCells(faces, 2);
  ZEOBody* body = factory.CreateBody();
  for (const int nbFaces : {6, 3}) {
    ZEOShell* shell = factory.CreateShell();
    for (int i = 1; i <= nbFaces; ++i) shell->AddCell(*faces[i], -1);
    body->AddDomain(*shell, 3);
  }
  return body;
}

// One face that runs along, turns up and comes down through itself.
Triangles MakeRibbon() {
  Triangles ribbon;
  for (const ZEOMathPoint& point :
       {ZEOMathPoint(0, 0, 0), ZEOMathPoint(0, 1, 0), ZEOMathPoint(4, 0, 0), ZEOMathPoint(4, 1, 0),
        ZEOMathPoint(4, 0, 2), ZEOMathPoint(4, 1, 2), ZEOMathPoint(1, 0.4, -2), ZEOMathPoint(1, 0.6, -2)}) {
    ribbon.AddPoint(point);
  }
  for (const int i : {0, 2, 4}) ribbon.AddQuad(i, i + 2, i + 3, i + 1, 0);
  return ribbon;
}

class BodyChecker : public Test {
 protected:
  struct Result {
    int answer;
    bool isValid;
    std::vector<int> descriptions;
    ZEOListPtrZEOTopology topologies;
  };
  Result Check(ZEOBody* body, Checker::Level level = Checker::IsZEOBodyReady) {
    const std::unique_ptr<Checker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, body));
    checker->SetCheckLevel(level);
    Result result{checker->Run(), checker->IsBodyValid() != 0, {}, {}};
    ZEOListPtrZEOQDPolyAnomaly errors;
    checker->GetErrors(errors);
    for (const Anomaly* error : errors) {
      result.descriptions.push_back(error->GetDescription());
      error->GetTopologies(result.topologies);
    }
    Anomaly::ReleaseList(errors);
    return result;
  }

  Factory factory;
};

}  // namespace

TEST_F(BodyChecker, AcceptsSoundBodies) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  const struct {
    const char* name;
    ZEOBody* body;
  } cases[] = {
      {"cube", cube},
      {"many faces", MakeBody(factory, MakeTiledCube(10, 20, 1))},
      {"cylinder", MakeBody(factory, MakeCylinder(1, 3, 40))},
      {"sphere", MakeBody(factory, MakeSphere(1, 2000))},
      {"torus", MakeBody(factory, MakeTorus(3, 1, 40, 20))},
      {"void", MakeBody(factory, MakeCube(4).Append(MakeCube(2)))},
      {"lumps", MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(5, 0, 0)))},
      {"lumps that touch along an edge", MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(2, 2, 0)))},
      {"lumps that touch in a face", MakeBody(factory, MakeCube(2).Append(MakeCube(1).Move(1.5, 0, 0)))},
      {"common walls", Row(factory).body},
      {"wire, wall and vertex inside", MakeFilledCube(factory)},
      {"shells with common faces", MakeSharingShells(factory, *cube)},
      {"open shell", MakeBody(factory, MakeSquare(3, 6, 2), Kind::Skin)},
      {"closed shell", MakeBody(factory, MakeCube(2), Kind::Skin)},
      {"open wire", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}})},
      {"closed wire", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}})},
      {"nothing", ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateBody()},
  };
  for (const auto& [name, body] : cases) {
    SCOPED_TRACE(name);
    const Result result = Check(body);
    EXPECT_EQ(result.answer, 0);
    EXPECT_TRUE(result.isValid);
    EXPECT_THAT(result.descriptions, IsEmpty());
  }
  unsigned char label = 0;
  EXPECT_TRUE(ZEOQDPolyTopoTools::HasBodyGeoLabel(*cube, &label) && label == 1);
  EXPECT_FALSE(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, MakeExactBody(factory, MakeCube(2))));
}

TEST_F(BodyChecker, LevelsSeeMoreAndMore) {
  const Triangles crossingCubes = MakeCube(2).Append(MakeCube(2).Move(1, 1, 1));
  ZEOBody* sound = MakeBody(factory, MakeCube(2));
  ZEOBody* crossing = MakeBody(factory, crossingCubes);
  ZEOBody* ribbon = MakeBody(factory, MakeRibbon(), Kind::Skin);
  ZEOListPtrZEOCell faces;
  sound->GetCells(faces, 2);
  ZEOBody* turned = factory->CreateBody();
  ZEOShell* shell = factory->CreateShell();
  for (int i = 1; i <= 6; ++i) shell->AddCell(*faces[i], i == 3 ? 1 : -1);
  turned->AddDomain(*shell, 3);

  // Only a run with all checks up to the meshes answers 0. Clashes don't make a body invalid.
  const struct {
    const char* name;
    ZEOBody* body;
    Checker::Level level;
    int answer;
    bool isValid;
    int description;  // 0 for none
  } cases[] = {
      {"sound", sound, Checker::CheckTopo, 1, true, 0},
      {"sound", sound, Checker::IsZEOBodyReady, 0, true, 0},
      {"sound", sound, Checker::Autocheck, 1, true, 0},
      {"crossing", crossing, Checker::CheckTopo, 1, true, 0},
      {"crossing", crossing, Checker::IsZEOBodyReady, 1, false, Anomaly::FaceFaceIntersection},
      {"crossing", crossing, Checker::Autocheck, 1, true, Anomaly::Clash},
      {"ribbon through itself", ribbon, Checker::IsZEOBodyReady, 1, false, Anomaly::FaceSelfIntersection},
      {"ribbon through itself", ribbon, Checker::Autocheck, 1, true, Anomaly::Clash},
      {"turned face", turned, Checker::CheckTopo, 1, false, Anomaly::FaceOrientations},
      {"turned face", turned, Checker::IsZEOBodyReady, 1, false, Anomaly::FaceOrientations},
      {"turned face", turned, Checker::Autocheck, 1, false, Anomaly::FaceOrientations},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << test.name << ", level " << test.level);
    const Result result = Check(test.body, test.level);
    EXPECT_EQ(result.answer, test.answer);
    EXPECT_EQ(result.isValid, test.isValid);
    EXPECT_EQ(result.descriptions.empty(), test.description == 0);
    EXPECT_THAT(result.descriptions, Each(test.description));
    for (const ZEOTopology* topology : result.topologies)
      EXPECT_TRUE(topology == test.body || test.body->IsHolding(*topology));
  }
}

TEST_F(BodyChecker, IsReplayed) {
  ZEOBody* crossing = MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(1, 1, 1)));
  const std::unique_ptr<Checker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, crossing));
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("PolyBodyChecker." + std::to_string(::getpid()));
  std::filesystem::create_directory(folder);
  ZEOKVXStartRecording(folder.c_str());
  EXPECT_EQ(checker->Run(), 1);
  ZEOKVXStopRecording();
  const std::string record = std::filesystem::directory_iterator(folder)->path();
  ZEOUnicodeString text;
  ZEOKVXOutput report(text);
  EXPECT_EQ(ZEOKVXReplayRecord(record.c_str(), report), S_OK) << text.CStr();
  EXPECT_THAT(text.CStr(), HasSubstr("_StatusICBR = 1 refStatusICBR = 1 OK"));
  std::filesystem::remove_all(folder);
}
