#include "public/ZEOQDPolyTessBodyTopOper.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyGeoTessBodyTopOper.h"
#include "public/ZEOQDPolyMultiBodyTessOper.h"
#include "support/ExactBodies.h"
#include "support/Forced.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Traces.h"

using namespace testing;
using namespace support;

namespace {

constexpr double Pi = 3.14159265358979323846;

class Tessellation : public OperatorTest {
 protected:
  ZEOQDPolyTessBodyTopOper* Create(ZEOBody* body, ZEOQDPolyTessBodyDriver* driver = nullptr) {
    return ZEOCreatePolyTessBodyTopOper(factory.Get(), NewTopData(), body, driver);
  }
  ZEOBody* MakeCylinder(double radius, double height) {
    return GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, height}, {radius, 0, 0}));
  }
};

}  // namespace

// The result has the same cells with the same connections, and its meshes fit together, also if some cells are already
// polyhedral. The journal contains the faces, and edges and vertices if they are on a border.
TEST_F(Tessellation, MakesTheSameBody) {
  Triangles frame = MakeCube(4);
  frame.Append(MakeCube(2).Invert());
  ZEOBody* lumps = MakeExactBody(factory, MakeCube(1));
  lumps->AddDomain(*MakeExactBody(factory, MakeCube(1).Move(5, 0, 0))->GetDomain(1));
  const auto makeWire = [&](const ZEOMathPoint& end) {
    return MakeExactWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, end});
  };
  const struct {
    const char* name;
    ZEOBody* body;
    double measure;           // volume or area
    int nbVertices, nbEdges;  // in the journal
  } cases[] = {
      {"cylinder", MakeCylinder(2, 3), 12 * Pi, 0, 0},
      {"sphere", GetResultOf(ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, {1, 2, 3}, 2)), 32 * Pi / 3, 0, 0},
      {"void", MakeExactBody(factory, frame), 56, 0, 0},
      {"lumps", lumps, 2, 0, 0},
      {"skin", MakeExactBody(factory, MakeSquare(3, 3, 1), Kind::Skin), 9, 0, 12},
      {"open wire", makeWire({0, 1, 0}), 0, 2, 3},
      {"closed wire", makeWire({0, 0, 0}), 0, 0, 3},
      {"vertices", MakeLoneVertices(factory, {{0, 0, 0}, {1, 2, 3}}), 0, 2, 0},
      {"cells in the matter", MakeFilledCube(factory), 1000, 3, 4},
      {"cells in a face", FilledFace(factory).body, 16, 3, 3},
  };
  for (const bool isShared : {false, true}) {
    const Forced shared(ZEOQDPolyVariables::ZEOQDPoly_SharePolyObjectsWithTessellation, isShared);
    const Forced crossFactory(ZEOQDPolyVars::qdpolytessxfactory, isShared);  // for the replay
    comparesRecords = !isShared;
    for (const auto& [name, body, measure, nbVertices, nbEdges] : cases) {
      SCOPED_TRACE(testing::Message() << name << ", shared " << isShared);
      ZEOQDPolyTessBodyTopOper* oper = Create(body);
      oper->SetSag(0.001);
      ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      EXPECT_TRUE(ZEOTopTools::IsAKVXPolyhedralTopology(result));
      for (int dimension = 0; dimension <= 3; ++dimension) {
        EXPECT_EQ(result->GetCells(dimension).Size(), body->GetCells(dimension).Size());
      }
      const Triangles mesh = GetTriangles(*result);
      EXPECT_NEAR(body->GetDimension() == 3 ? mesh.GetVolume() : mesh.GetArea(), measure, 0.01 * measure);

      int counts[3] = {};
      for (const Item& item : GetItems()) {
        const auto *source = ZEOKVXCast<ZEOCell>(item.firsts[1]), *image = ZEOKVXCast<ZEOCell>(item.lasts[1]);
        ASSERT_TRUE(body->IsHolding(*source) && result->IsHolding(*image));
        ++counts[source->GetDimension()];
        ZEOMathBox box, imageBox;
        source->GetBoundingBox(box);
        image->GetBoundingBox(imageBox);
        EXPECT_TRUE(box.IsContaining(imageBox, 1e-9));
      }
      EXPECT_THAT(counts, ElementsAre(nbVertices, nbEdges, body->GetCells(2).Size()));
    }
  }
}

TEST_F(Tessellation, FormerJournalNamesNoEdgesInFaces) {
  checksJournal = false;
  const FilledFace face(factory);
  for (const bool isFormer : {false, true}) {
    const Forced former(ZEOQDPolyVariables::ZEOQDPolyTessBody_DisableAdvancedMaps, isFormer);
    Run(Create(face.body));
    for (const ZEOCell* edge : face.body->GetCells(1)) {
      const ZEOListPtrZEOGeometry images = journal->GetLasts(*edge);
      EXPECT_EQ(images.Size(), edge == face.slit && isFormer ? 0 : 1);
    }
  }
}

// If the sides of a thin tube cross, they are meshed again. If that doesn't help, the body is healed. If that isn't
// allowed, the run fails and leaves no objects.
TEST_F(Tessellation, RepairsCrossingFaces) {
  const struct {
    const char* name;
    double innerRadius;
    double volume;  // 0: none
    const char* trace;
    bool isHealing = true, isForced = false, isRemeshing = true;
    int nbBubbles = 0;  // small voids that only the finer mesh of the hole crosses
  } cases[] = {
      {"meshed again", 0.99, Pi * (4 - 2 * 0.99 * 0.99), ": WorkingBody :"},
      {"healed afterwards", 1.1, 2 * Pi, ": Candidate for healing :"},
      {"healed at once", 1.1, 2 * Pi, "no duplicate body", true, false, false},
      {"worse when meshed again", 0.99, Pi * (4 - 2 * 0.99 * 0.99), "Fallback to", true, false, true, 4},
      {"not healed", 1.1, 0, "Checking anomalies", false},
      {"healed on demand", 1.1, 2 * Pi, "Healing succeeded", false, true},
  };
  for (const auto& [name, innerRadius, volume, trace, isHealing, isForced, isRemeshing, nbBubbles] : cases) {
    SCOPED_TRACE(name);
    const Forced healing(ZEOQDPolyVars::qdpolychkheal, isHealing ? 1 : 0);
    const Forced remeshing(ZEOQDPolyVars::qdpolytesssmartdup, isRemeshing ? 1 : 0);
    ZEOBody* tube = MakeCylinder(1, 4);
    const ZEOBody* inner = GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 1}, {0, 0, 3},
                                                                    {0.8 * innerRadius, 0.6 * innerRadius, 1}));
    const auto addVoid = [&](const ZEOBody& solid) {
      ZEOShell* hole = factory->CreateShell();
      for (ZEOCell* face : solid.GetCells(2)) hole->AddCell(*face, 1);
      static_cast<ZEOVolume*>(tube->GetCells(3)[1])->AddDomain(*hole, ZEOLocationVoid);
    };
    addVoid(*inner);
    for (int k = 0; k < nbBubbles; ++k) addVoid(*MakeExactBody(factory, MakeCube(0.035).Move(0.972, 0, 1.5 + 0.2 * k)));
    const int nbObjects = factory->GetNbObjects();

    ZEOQDPolyTessBodyTopOper* oper = Create(tube);
    oper->SetSag(0.1);
    oper->EnableCellTracker();
    if (isForced) oper->ForceHealOnInvalidResult();
    const Forced traces(ZEOQDPolyVars::qdpolytracesactive, 5);
    const Traces traced;
    ZEORef<ZEOKVXJournalList> tracked;
    const auto readTracker = [&] { oper->DuplicateJournalForCellTracker(tracked.Out()); };
    ZEOBody* result = nullptr;
    if (isForced) {  // records don't contain this option: no replay
      oper->RunAndGetResult(result, error.Out());
      readTracker();
      delete oper;
    } else {
      result = Run(oper, readTracker);
    }
    EXPECT_THAT(traced.GetText(), HasSubstr(trace));
    ASSERT_EQ(result != nullptr, volume > 0);
    if (result) {
      EXPECT_NEAR(GetTriangles(*result).GetVolume(), volume, isRemeshing && nbBubbles == 0 ? 0.3 : 0.7);
      for (const ZEOKVXJournalList* list : {journal.Get(), tracked.Get()}) {
        ZEOListPtrZEOCell images;
        for (const ZEOCell* face : tube->GetCells(2)) {
          for (ZEOGeometry* image : list->GetLasts(*face)) {
            if (auto* imageFace = ZEOKVXCast<ZEOFace>(image)) images.Append(imageFace);  // or an edge where two meet
          }
        }
        EXPECT_THAT(images, UnorderedElementsAreArray(result->GetCells(2)));
      }
      factory->Remove(result);
    } else {
      EXPECT_EQ(error->GetMsgId(), ZEOString("QDPolyInPolyConversionOpe_ERR_9202"));
    }
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// A sag below the minimum of the model is raised, and the dump contains both values. The check of the output also finds
// the images of the volumes.
TEST_F(Tessellation, DumpTellsAccuracyAndImages) {
  ZEOQDPolyTessBodyTopOper* oper = Create(MakeCylinder(1, 1));
  oper->SetSag(0.0002);
  oper->EnableCellTracker();
  std::string text;
  Run(oper, [&] {
    const Forced traces(ZEOQDPolyVars::qdpolytracesactive, 1);
    const Traces traced;
    oper->Dump(ZEOKVXOutput::GetOut());
    oper->CheckOutput(ZEOKVXOutput::GetOut());
    text = traced.GetText();
  });
  EXPECT_THAT(text, AllOf(HasSubstr("InputSAG = 0.0002"), HasSubstr("FinalSAG = 0.001"),
                          HasSubstr("DIMHOM MATCH - INPUT 3HOM"), HasSubstr(") 1 images\n")));
}

// All operators that tessellate understand the options in the same way.
TEST_F(Tessellation, FollowsTheSurfaceAsCloselyAsAsked) {
  ZEOBody* cylinder = MakeCylinder(100, 3);
  const struct {
    double sag;
    std::optional<ZEOQDTessAccuracyLevel> level;
    double maxAngle, maxStep;
  } finerAndFiner[] = {
      {1e9, {}, 0, 0},  // as coarse as the model allows
      {0, CoarseTessAccuracy, 0, 0},
      {0, {}, 0, 0},
      {0, FineTessAccuracy, 0, 0},
      {0, {}, 0.02, 0},
      {0, {}, 0, 2.5},
      {1e-9, {}, 0, 0},
  };
  std::size_t last = 0;
  for (const auto& [sag, level, maxAngle, maxStep] : finerAndFiner) {
    SCOPED_TRACE(last);
    const auto set = [&](auto& oper) {
      if (sag > 0) oper.SetSag(sag);
      if (maxAngle > 0) oper.SetMaxAngle(maxAngle);
      if (maxStep > 0) oper.SetMaxStep(maxStep);
    };
    ZEOQDPolyTessBodyTopOper* oper = Create(cylinder);
    set(*oper);
    if (level) oper->SetAccuracyLevel(*level);
    const std::size_t nbTriangles = GetTriangles(*Run(oper)).corners.size();
    EXPECT_GT(nbTriangles, last);
    last = nbTriangles;

    ZEOQDPolyGeoTessBodyTopOper* geoOper =
        ZEOCreatePolyGeoTessBodyTopOper(factory.Get(), NewTopData(), cylinder, nullptr);
    set(*geoOper);
    if (level) geoOper->SetAccuracyLevel(*level);
    EXPECT_EQ(GetTriangles(*Run(geoOper)).corners.size(), nbTriangles);

    if (level) continue;
    const std::unique_ptr<ZEOQDPolyMultiBodyTessOper> multiOper(ZEOCreatePolyMultiBodyTessOper(factory.Get(), nullptr));
    multiOper->AddTopology(*cylinder);
    set(*multiOper);
    ASSERT_EQ(Run(*multiOper), 0);
    EXPECT_EQ(GetTriangles(*ZEOKVXCast<ZEOBody>(multiOper->ReadImage(cylinder))).corners.size(), nbTriangles);
  }
}

TEST_F(Tessellation, RefersToExactGeometry) {
  ZEOBody* cylinder = MakeCylinder(1, 3);  // 2 planes and 2 halves, 2 lines and 4 arcs
  constexpr int nbSurfaces[] = {0, 2, 4, 4, 4}, nbCurves[] = {0, 6, 6, 4, 0};
  for (int level = 0; level <= 4; ++level) {
    ZEOQDPolyTessBodyTopOper* oper = Create(cylinder);
    oper->SetLevelOfReferenceToExactSurfaces(level);
    oper->SetLevelOfReferenceToExactCurves(level);
    oper->SetJournalType(ZEOKVXJournal::Modification);
    oper->EnableVolumeJournalMode();
    const ZEOBody* result = Run(oper);
    const auto countReferences = [&](int dimension) {
      const ZEOListPtrZEOCell cells = result->GetCells(dimension);
      return std::count_if(cells.begin(), cells.end(),
                           [](const ZEOCell* cell) { return cell->GetGeometry()->GetBaseGeometry() != nullptr; });
    };
    EXPECT_EQ(countReferences(2), nbSurfaces[level]);
    EXPECT_EQ(countReferences(1), nbCurves[level]);
    for (const Item& item : GetItems()) EXPECT_EQ(item.type, ZEOKVXJournal::Modification);
    const ZEOListPtrZEOGeometry images = journal->GetLasts(*cylinder->GetCells(3)[1]);
    EXPECT_EQ(images, ZEOListPtrZEOGeometry(result->GetCells(3)));
  }
}

// Shared meshes only have normals on request, copies always. Tangents have the direction of the edge.
TEST_F(Tessellation, CarriesLayersAsAsked) {
  ZEOBody* cylinder = MakeCylinder(1, 3);
  for (const bool isShared : {false, true}) {
    const Forced shared(ZEOQDPolyVariables::ZEOQDPoly_SharePolyObjectsWithTessellation, isShared);
    for (const bool isAsked : {false, true}) {
      SCOPED_TRACE(testing::Message() << isShared << isAsked);
      ZEOQDPolyTessBodyTopOper* oper = Create(cylinder);
      oper->EnableVertexNormalsLayer(isAsked);
      oper->EnableVertexTangentsLayer(isAsked);
      const ZEOBody* result = Run(oper);
      for (const ZEOCell* face : result->GetCells(2)) {
        const auto* surface = static_cast<const ZEOFace*>(face)->GetPolySurface();
        EXPECT_EQ(surface->GetMesh()->HasVertexNormals(), isAsked || !isShared);
      }
      for (const ZEOCell* edge : result->GetCells(1)) {
        const ZEOIPolyCurve& curve = *static_cast<const ZEOEdge*>(edge)->GetPolyCurve()->GetPolyCurve();
        ASSERT_EQ(curve.HasVertexTangents(), isAsked);
        for (int rank = 2; isAsked && rank < curve.GetNbVertices(); ++rank) {
          ZEOMathPoint before, after;
          ZEOMathVector tangent;
          curve.GetVertexPosition(rank - 1, before);
          curve.GetVertexPosition(rank + 1, after);
          curve.GetVertexTangent(rank, tangent);
          EXPECT_NEAR(ZEOMathDirection(tangent) * ZEOMathDirection(after - before), 1, 1e-9);
        }
      }
    }
  }
}

// Bodies that can't be tessellated give no result. If invalid results are allowed, the infinite wire gives one.
TEST_F(Tessellation, ImpossibleBodies) {
  ZEOBody* skin = MakeExactBody(factory, MakeSquare(1), Kind::Skin);
  skin->GetCells(2)[1]->SetGeometry(factory->CreateTorus(ZEOMathOIJK, 3, 0, 2 * Pi, 1, 0, 2 * Pi));
  ZEOEdge* line = factory->CreateEdge();
  line->SetGeometry(factory->CreateLine({0, 0, 0}, ZEOMathI));
  ZEOWire* wire = factory->CreateWire();
  wire->AddCell(*line, 1);
  ZEOBody* infinite = factory->CreateBody();
  infinite->AddDomain(*wire);
  for (ZEOBody* body : {skin, infinite}) {
    for (const bool isTolerant : {false, true}) {
      ZEOQDPolyTessBodyDriver driver;
      if (isTolerant) driver.DoAllowInvalidResult();
      const int nbObjects = factory->GetNbObjects();
      const ZEOBody* result = Run(Create(body, &driver));
      EXPECT_EQ(result != nullptr, isTolerant && body == infinite);
      EXPECT_EQ(code, result ? S_OK : isTolerant ? S_FALSE : E_FAIL);
      EXPECT_EQ(factory->GetNbObjects() == nbObjects, result == nullptr);
    }
  }
}
