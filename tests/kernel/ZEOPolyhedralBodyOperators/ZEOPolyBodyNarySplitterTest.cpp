/*
 * Cuts bodies by surfaces and checks the number of pieces, while the total volume must stay the
 * same. Split does the common work: it numbers the operands, runs the splitter and checks the
 * result before a test counts anything. Combine prepares input, either a row of boxes with common
 * walls or several planes joined into one surface. One test uses hand-counted cases, the other
 * compares three ways of cutting random shapes.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNarySplitter.h"

#include <gtest/gtest.h>

#include <numbers>

#include "Measures.h"
#include "Random.h"
#include "Reports.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryCombine.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"

using support::Kind;
using support::MakeBox;
using support::MakePolyBody;
using support::Triangles;

namespace {

using Bodies = std::vector<ZEORef<ZEOPolyBody>>;

// Returns triangles instead of a body, so that callers can still turn or move the square.
Triangles MakeFlat(double size, double z = 0) { return support::MakeSquare(size).Move(-size / 2, -size / 2, z); }

// Walls between the bodies are kept, so boxes side by side remain separate volumes of one body.
// Failures are reported with EXPECT, since ASSERT can't be used in a function that returns a
// value.
ZEORef<ZEOPolyBody> Combine(const Bodies& bodies, bool isSurfacic) {
  ZEOPolyBodyNaryCombine::Options options;
  options.SetKeepDividing(2, true);
  ZEOPolyBodyNaryCombine combine;
  combine.SetOptions(options);
  combine.SetSurfacicMode(isSurfacic);
  for (const auto& body : bodies) combine.AddOperand(body.Get());
  ZEORef<ZEOPolyBody> result;
  EXPECT_EQ(combine.Run(), S_OK);
  EXPECT_EQ(combine.GetResult(result.Out()), S_OK);
  return result;
}

// Splits the body. If `volumes` are given, the first cutter cuts only them, and other cutters cut nothing. With
// `isExact`, no points are merged, so that the sources can be checked.
ZEORef<ZEOPolyBody> Split(const ZEORef<ZEOPolyBody>& body, const Bodies& cutters, const std::vector<int>& volumes,
                          bool isExact) {
  ZEOPolyBodyNarySplitter splitter;
  Reports reports;
  splitter.SetObserver(&reports);
  splitter.SetOperandToSplit(body.Get(), 1);
  std::vector<const ZEOPolyBody*> operands{body.Get()};
  for (const auto& cutter : cutters) {
    // The body has number 1. As the cutter is pushed before the size is read, the cutters get 2, 3
    // and so on, in the order given.
    operands.push_back(cutter.Get());
    splitter.AddSplitter(cutter.Get(), static_cast<int>(operands.size()));
  }
  // The 2 is the number of the first cutter. It must change if the numbering above does.
  for (int volume : volumes) splitter.AddCellToDivide(*body->GetVolume(volume), {2});
  ZEORef<ZEOPolyBody> result;
  EXPECT_EQ(splitter.Run(), S_OK);
  EXPECT_EQ(splitter.GetResult(result.Out()), S_OK);
  // The checks below dereference the result, so a null one goes back to the caller, who has to
  // test it.
  if (!result) return result;
  EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
  // Cutting moves no matter, so the pieces must add up to the body, within a share of its volume.
  EXPECT_NEAR(GetVolume(result), GetVolume(body), 1e-5 * GetVolume(body));
  if (isExact) CheckSources(*result, reports, operands);
  return result;
}

TEST(ZEOPolyBodyNarySplitter, CutsEachVolume) {
  Bodies row, planes;
  for (int i = 0; i < 3; ++i)
    row.push_back(MakePolyBody(MakeBox(ZEOMathPoint(2 * i, 0, 0), ZEOMathPoint(2 * i + 2, 2, 2))));
  // Three boxes have 18 sides, of which two pairs coincide: 3 volumes and 16 faces.
  const ZEORef<ZEOPolyBody> boxes = Combine(row, false);
  // The quotient i / 3 picks the height 0.5, 1 or 1.5 and the remainder i % 3 the axis. The
  // opposite signs of the two turns bring both kinds of upright plane to positive y or x, where
  // the box lies.
  for (int i = 0; i < 9; ++i) {
    Triangles plane = MakeFlat(30, 0.5 + 0.5 * (i / 3));
    if (i % 3 > 0)
      plane.Turn(i % 3 == 1 ? ZEOMathVector(1, 0, 0) : ZEOMathVector(0, 1, 0),
                 i % 3 == 1 ? -std::numbers::pi / 2 : std::numbers::pi / 2);
    planes.push_back(MakePolyBody(plane, Kind::Skin));
  }
  const ZEORef<ZEOPolyBody> flat = MakePolyBody(MakeFlat(30, 1), Kind::Skin),
                            lower = MakePolyBody(MakeFlat(30, 0.5), Kind::Skin);
  // The grid makes 4 * 4 * 4 = 64 cells with 3 * 5 * 16 = 240 faces. At half height, the 10
  // upright faces of the row double, 6 stay and 3 are new: 29. If just one volume is cut, its 4
  // upright faces double and one is added: 16 + 4 + 1 = 21. A cutter within a wall adds nothing,
  // and one that ends inside adds a face but no volume.
  const struct {
    const char* name;
    ZEORef<ZEOPolyBody> body;
    Bodies cutters;
    std::vector<int> volumes;
    int nbVolumes, nbFaces;
  } cases[] = {
      {"nothing", boxes, {}, {}, 3, 16},
      {"a grid", row[0], planes, {}, 64, 240},
      {"three volumes at half height", boxes, {flat}, {}, 6, 29},
      {"one of them, with a cutter for none", boxes, {flat, lower}, {2}, 4, 21},
      {"in a common wall",
       boxes,
       {MakePolyBody(MakeFlat(2).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2).Move(2, 1, 1), Kind::Skin)},
       {},
       3,
       16},
      {"ending inside", row[0], {MakePolyBody(MakeFlat(1).Move(1, 1, 1), Kind::Skin)}, {}, 1, 7},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const ZEORef<ZEOPolyBody> result = Split(test.body, test.cutters, test.volumes, true);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbVolumes(), test.nbVolumes);
    EXPECT_EQ(result->GetNbFaces(), test.nbFaces);
  }
}

// Where the joined planes cross, more than two faces meet in a line.
TEST(ZEOPolyBodyNarySplitter, CutsByJoinedSurfacesAsByEach) {
  // The fixed seed makes a failing shape number reproducible.
  Random random(7);
  for (int i = 0; i < GetNbCases(60, 1000) && !HasFailure(); ++i) {
    SCOPED_TRACE("shape " + std::to_string(i));
    const ZEORef<ZEOPolyBody> body = MakePolyBody(random.Shape());
    Bodies planes;
    for (int k = 0; k < 3; ++k)
      planes.push_back(
          MakePolyBody(MakeFlat(60, random.Real(-1, 1)).Turn(random.Direction(), random.Real(0, 6)), Kind::Skin));
    // `parts` is the reference: the same three planes as separate cutters. Points may be merged
    // here, so the sources aren't checked.
    const ZEORef<ZEOPolyBody> joined = Combine(planes, true), parts = Split(body, planes, {}, false);
    ASSERT_TRUE(parts);
    EXPECT_EQ(Split(body, {joined}, {}, false)->GetNbVolumes(), parts->GetNbVolumes());

    ZEOPolyBodySplitter splitter;
    splitter.AddOperand(body.Get());
    splitter.AddOperand(joined.Get());
    ZEORef<ZEOPolyBody> all;
    ASSERT_EQ(splitter.Run(), S_OK);
    ASSERT_EQ(splitter.GetResult(all.Out(), nullptr, ZEOPolyBodySplitter::AllPieces), S_OK);
    // A null result counts as the uncut body, hence one volume.
    EXPECT_EQ(all ? all->GetNbVolumes() : 1, parts->GetNbVolumes());
  }
}

}  // namespace
