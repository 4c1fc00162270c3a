/*
 * Runs the topology helpers on small bodies whose answers are known beforehand: what kind of body
 * it is, which normals and tangents belong to points on faces and edges, and which cells of an
 * operation's result come from which cells of its input. Each test has a factory of its own, so no
 * state passes between them. In the journal test the order counts: the check fails until the
 * journal has been completed, and the tracker reads the completed one.
 */
#include "ZEOTopologicalObjects/ZEOTopTools.h"

#include <gmock/gmock.h>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactCellBuilder.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

namespace {

ZEOBody* MakeBodyOf(ZEOGeoFactory& factory, ZEODomain* domain, ZEOCell* cell) {
  domain->AddCell(*cell, 1);
  ZEOBody* body = factory.CreateBody();
  body->AddDomain(*domain);
  return body;
}

// The edge gets no vertices, so its extent comes from the curve alone and an unbounded line stays
// unbounded.
ZEOBody* MakeExactEdge(ZEOGeoFactory& factory, ZEOCurve* curve) {
  ZEOEdge* edge = factory.CreateEdge();
  edge->SetGeometry(curve);
  return MakeBodyOf(factory, factory.CreateWire(), edge);
}

ZEOBody* MakeExactFace(ZEOGeoFactory& factory, ZEOSurface* surface, short orientation = 1) {
  ZEOFace* face = factory.CreateFace();
  face->SetGeometry(surface, orientation);
  return MakeBodyOf(factory, factory.CreateShell(), face);
}

}  // namespace

TEST(TopTools, KindsOfBodies) {
  Factory factory;
  const ZEOMathAxis axis;
  const struct {
    const char* name;
    ZEOBody* body;
    bool isPolyhedral, isPlane, isStraight, isCompliant, isLine;
  } cases[] = {
      {"cube", MakeBody(factory, MakeCube(1)), true, false, false, false, false},
      {"poly wire", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}}), true, false, false, false, false},
      {"empty exact", factory->CreateBody(), false, false, true, true, false},
      {"empty polyhedral", ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateBody(), true, false, false, false,
       false},
      {"plane", MakeExactFace(factory, factory->CreatePlane(ZEOMathPlane())), false, true, true, false, false},
      {"cylinder", MakeExactFace(factory, factory->CreateCylinder(axis, 1, 0, 1, 0, 1)), false, false, false, false,
       false},
      {"infinite line", MakeExactEdge(factory, factory->CreateLine(ZEOMathPoint(1, 2, 3), ZEOMathJ)), false, false,
       true, true, true},
      {"segment", MakeExactEdge(factory, factory->CreateLine(ZEOMathPoint(), ZEOMathPoint(1, 0, 0))), false, false,
       true, true, false},
      {"circle", MakeExactEdge(factory, factory->CreateCircle(ZEOMathPlane(), 1)), false, false, false, false, false},
  };
  for (const auto& [name, body, isPolyhedral, isPlane, isStraight, isCompliant, isLine] : cases) {
    EXPECT_EQ(ZEOTopTools::IsAKVXPolyhedralTopology(body), isPolyhedral) << name;
    EXPECT_EQ(ZEOTopTools::IsAKVXExactTopology(body), !isPolyhedral) << name;
    EXPECT_EQ(ZEOTopTools::IsAKVXPolyhedralTopology(ZEOTopTools::CreateBodyWithTheSameTypeOf(*body)), isPolyhedral);
    EXPECT_EQ(ZEOTopBodyTools::GetInfinitePlanarBodySurface(body) != nullptr, isPlane) << name;
    EXPECT_EQ(ZEOTopBodyTools::IsAStraightBody(nullptr, body), isStraight) << name;
    // Polyhedral bodies are neither straight nor curved, not even a wire along the x axis. An
    // empty exact body counts as straight.
    EXPECT_EQ(ZEOTopBodyTools::IsACurvedBody(nullptr, body), !isPolyhedral && !isStraight) << name;
    // 2 is neither result, so the check of linear fails if the call doesn't write to it. The
    // segment is compliant but gives 0, as it is bounded.
    unsigned char linear = 2;
    EXPECT_EQ(ZEOTopBodyTools::IsBodyPolyLinearCompliant(nullptr, body, &linear), isCompliant) << name;
    EXPECT_EQ(linear, isLine) << name;
    ZEOMathLine line;
    EXPECT_EQ(ZEOTopBodyTools::IsAnInfiniteLinearBody(body, line), isLine) << name;
    EXPECT_EQ(line.GetOrigin(), isLine ? ZEOMathPoint(1, 2, 3) : ZEOMathPoint());
  }
  short orientation = 0;
  EXPECT_TRUE(ZEOTopBodyTools::GetInfinitePlanarBodySurface(
      MakeExactFace(factory, factory->CreatePlane(ZEOMathPlane()), -1), &orientation));
  EXPECT_EQ(orientation, -1);
  EXPECT_FALSE(ZEOTopTools::IsAKVXPolyhedralTopology(nullptr) || ZEOTopTools::IsAKVXExactTopology(nullptr));
}

// Normals of a solid's faces, oriented by the shell, point into the matter, wherever they are evaluated.
TEST(TopMathEvalToolKit, NormalsAndTangents) {
  Factory factory;
  // The checks below take the origin as the centre, so both shapes have to lie around it, and the
  // cylinder is moved down for that.
  const Triangles shapes[] = {MakeCube(2), MakeCylinder(1, 2, 12).Move(0, 0, -1)};
  ZEOTopMathEvalToolKit kit(factory->GetTolerance(), nullptr);
  for (const Triangles& shape : shapes) {
    const ZEOBody* body = MakeBody(factory, shape);
    for (ZEOCell* cell : body->GetCells(2)) {
      ZEOFace& face = static_cast<ZEOFace&>(*cell);
      short inShell = 0, onSurface = 0;
      face.GetOrientationInBody(*body, inShell);
      face.GetGeometry(&onSurface);
      // Returns how far the oriented normal at a point of the face leads to the centre.
      const auto inward = [&](const ZEOMathPoint& point, const ZEOMathDirection& normal) {
        // At (0, 0, 1) a normal (0, 0, 1) leads away from the centre and has the product 1. The
        // result is then 1 if the shell uses the face with -1, and -1 if it uses it with 1.
        return -inShell * (ZEOMathVector(point) * normal);
      };
      ZEOMathPoint point;
      ZEOMathDirection normal, ofSurface, tangent;
      ASSERT_EQ(kit.EvalPointAndNormalInFace(face, point, normal), 0);
      EXPECT_GT(inward(point, normal), 0.9);
      ASSERT_TRUE(kit.EstimateCenterPointAndNormalOnFaceSupport(face, point, ofSurface));
      // The product of two unit vectors is 1 if they agree and -1 if they are opposite, so it has
      // to equal the orientation of the face on its surface.
      EXPECT_NEAR(ofSurface * normal, onSurface, 1e-12);

      for (ZEOCell* border : face.GetCells(1)) {
        const ZEOEdge& edge = static_cast<ZEOEdge&>(*border);
        ZEOCrvParam start, end, param;
        edge.GetParams(start, end);
        param.SetParam(0.3, start, end);
        ASSERT_EQ(kit.EvalOnFaceFromEdge(face, edge, param, point, tangent, normal), 0);
        EXPECT_GT(inward(point, normal), 0.9);
        // The face lies on the left of its border.
        short side = 0;
        ASSERT_TRUE(edge.IsBounding(face, side));
        ZEOMathPoint inner;
        face.GetInnerPoint(inner);
        // The cross product of normal and tangent points to the left of the tangent: z and x give
        // y. An edge used in reverse has its tangent against the border, which side makes up for.
        EXPECT_GT(side * ((normal ^ tangent) * (inner - point)), 0);

        ZEOMathDirection atPoint, atVertex;
        EXPECT_EQ(kit.EvalNormalOnFace(face, edge, point, atPoint), 0);
        EXPECT_NEAR(atPoint * normal, 1, 1e-9);
        EXPECT_EQ(kit.EvalNormalOnFace(face, edge, *edge.GetEndVertex(), atVertex), 0);
        ZEOMathPoint vertex;
        edge.GetEndVertex()->GetPoint(vertex);
        EXPECT_GT(inward(vertex, atVertex), 0.9);
        // Ratio 1 is the end of the edge and has to give the very point of its end vertex.
        EXPECT_EQ(kit.EvalPointOnEdge(edge, 1, point), 0);
        EXPECT_EQ(point, vertex);
      }
    }
  }
}

// Along a line of a cone the normal stays the same, down to the tip.
TEST(TopMathEvalToolKit, NormalsAtTheTipOfACone) {
  Factory factory;
  ZEOExactCellBuilder builder(factory);
  ZEOVertex *tip = builder.CreateVertex(), *start = builder.CreateVertex(), *end = builder.CreateVertex();
  // With a half angle of 45 degrees the cone has radius 2 at height 2, so the circle lies on it. A
  // point of the circle is 2 * sqrt(2) away from the tip along the surface, which is the last
  // limit of the face below.
  ZEOCircle& circle = *factory->CreateCircle(ZEOMathPlane({0, 0, 2}, ZEOMathI, ZEOMathJ), 2);
  ZEOSurface& cone = *factory->CreateCone(ZEOMathOIJK, 0, ZEOPI / 4, 0, 2 * ZEOPI, 0, 10);
  // The second line is made towards the tip, so the three edges follow each other, tip to start,
  // start to end, end to tip, and the loop can take each with 1.
  ZEOEdge* lines[] = {builder.CreateEdge({0, 0, 0}, {2, 0, 2}, *tip, *start),
                      builder.CreateEdge({-2, 0, 2}, {0, 0, 0}, *end, *tip)};
  ZEOEdge* arc = builder.CreateEdge(circle, 0, ZEOPI, *start, *end);
  const ZEOFace* half =
      builder.CreateFace(cone, {0, ZEOPI, 0, 2 * std::sqrt(2)}, {{{lines[0], 1}, {arc, 1}, {lines[1], 1}}});
  for (const ZEOEdge* line : lines) {
    ZEOMathDirection atTip, atCircle;
    ZEOTopMathEvalToolKit kit(factory->GetTolerance(), nullptr);
    // At the tip the cone has no single normal, so the edge passed in decides which line's normal
    // is meant.
    ASSERT_EQ(kit.EvalNormalOnFace(*half, *line, *tip, atTip), S_OK);
    ASSERT_EQ(kit.EvalNormalOnFace(*half, *line, line == lines[0] ? *start : *end, atCircle), S_OK);
    EXPECT_NEAR(atTip * atCircle, 1, 1e-9);
  }
}

// The result of an operation that replaced one face of a sheet.
TEST(TopJournalTools, CompleteCheckAndTrack) {
  Factory factory;
  ZEOBody* input = MakeBody(factory, MakeSquare(2, 2, 1), Kind::Skin);
  const ZEOListPtrZEOCell faces = input->GetCells(2);
  ZEOCell* created = MakeBody(factory, MakeSquare(1), Kind::Skin)->GetCells(2)[1];
  ZEOShell* shell = factory->CreateShell();
  for (ZEOCell* cell : {faces[1], faces[2], faces[3], created}) shell->AddCell(*cell, 1);
  ZEOBody* result = factory->CreateBody();
  result->AddDomain(*shell);

  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  journal->Report(ZEOKVXJournal::Modification, {faces[4]}, {created});
  const auto check = [&](ZEOBody* checked) {
    ZEOUnicodeString report;
    ZEOKVXOutput out(report);
    ZEOTopCheckJournal checker(checked, ZEOTopData(nullptr, journal.Get()), out);
    checker.AddInput(input, 33);
    ZEOError* error = nullptr;
    try {
      checker.Run();
    } catch (ZEOError* thrown) {
      error = thrown;
    }
    const bool isGood = !error;
    ZEOError::Flush(error);
    EXPECT_EQ(report.IsEmpty(), isGood);
    return isGood;
  };
  // So far the journal holds just the change of the face. The edge that went with the old face has
  // no item until Complete adds it.
  EXPECT_FALSE(check(result));
  EXPECT_TRUE(check(input)) << "Kept cells need no item.";

  const ZEORef<ZEOPQDTopJournalTools> tools(ZEOPQDCreateTopJournalTools(journal.Get(), result));
  tools->AddInputBody(*input);
  EXPECT_EQ(tools->Complete(), 0);
  EXPECT_TRUE(check(result));

  const ZEORef<ZEOKVXCellTracker> tracker(ZEOKVXCellTracker::New(*journal));
  ZEOListPtrZEOCell cells;
  // A kept cell is its own image. Each call replaces the contents of cells, as the single elements
  // show.
  EXPECT_EQ(tracker->GetImages(faces[1], input, result, cells), 0);
  EXPECT_THAT(cells, ElementsAre(faces[1]));
  EXPECT_EQ(tracker->GetImages(faces[4], input, result, cells), 0);
  EXPECT_THAT(cells, ElementsAre(created));
  EXPECT_EQ(tracker->GetOrigins(created, input, result, cells), 0);
  EXPECT_THAT(cells, ElementsAre(faces[4]));
  // The outer edge of the replaced face belongs to no other face.
  int nbDeleted = 0;
  for (ZEOCell* edge : input->GetCells(1)) {
    // GetImages returns 1 for a deleted cell; the tracker, the result body and the journal have to
    // agree on it.
    const bool isGone = tracker->GetImages(edge, input, result, cells) == 1;
    EXPECT_EQ(isGone, !result->IsHolding(*edge));
    EXPECT_EQ(isGone, journal->IsDeleted(edge));
    nbDeleted += isGone;
  }
  EXPECT_EQ(nbDeleted, 1);
  EXPECT_EQ(tracker->GetImages(nullptr, input, result, cells), E_FAIL);
}
