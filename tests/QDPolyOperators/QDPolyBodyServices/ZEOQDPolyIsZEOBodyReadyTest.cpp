/*
 * Diagnoses kept on the attributes of a polyhedral body are turned into anomalies, and the tests
 * compare the description, text and number of cells of these. Two tests put topological and
 * geometric diagnoses on a cube by hand and read them through `Parse`, which leaves out the check
 * itself. The last test calls `Run` on whole bodies and looks at its verdict. A diagnosis must be
 * on the attributes before `Parse` is called, because each call makes a new check that gets
 * nothing but the body.
 */
#include "QDPolyBodyServices/ZEOQDPolyIsZEOBodyReady.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosisPrinter.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

namespace {

using Anomaly = ZEOQDPolyAnomaly;
using Geo = ZEOPolyBodyGeoDiagnosis;
using Top = ZEOPolyBodyDiagnosis;

// The content of an anomaly: description, text, and the number of polyhedral cells concerned.
struct Told {
  int description;
  std::string text;
  int nbCells;
};

class BodyReady : public Test {
 protected:
  // These are the attributes of the body itself, so a check that is given the body finds what a
  // test sets on them later.
  BodyReady() { body->GetAttributes(attributes.Out()); }

  std::vector<Told> Parse() {
    ZEOQDPolyIsZEOBodyReady check(body.Get(), ZEOGetDefaultTolerance(), 0, nullptr);
    check.ParseDiagnoses();
    ZEOListPtrZEOQDPolyAnomaly errors;
    check.GetErrors(errors);
    std::vector<Told> told;
    // Everything is copied into plain values here, because the anomalies are released before the
    // function returns.
    for (const Anomaly* error : errors) {
      ZEOListPtrZEOPolyCell cells;
      error->GetGeometriesICBR(cells);
      told.push_back({error->GetDescription(), error->GetText().CStr(), cells.Size()});
    }
    Anomaly::ReleaseList(errors);
    return told;
  }

  ZEORef<ZEOPolyBody> body = MakePolyBody(MakeCube(1));
  ZEORef<ZEOPolyBodyAttributes> attributes;
};

// The text may contain more than the expected part, while description and number of cells must be
// equal.
MATCHER_P3(Tells, description, text, nbCells, "") {
  return arg.description == description && arg.text.find(text) != std::string::npos && arg.nbCells == nbCells;
}

}  // namespace

TEST_F(BodyReady, ReadsDiagnoses) {
  EXPECT_THAT(Parse(), IsEmpty());

  ZEOPolyFace *face = body->GetFace(1), *other = body->GetFace(2);
  auto* top = new Top;
  top->Append(Top::eBadEdge_FaceOrientations, body->GetEdge(3));
  top->Append(Top::eBadFace_WithoutBoundingEdges, face);
  // Errors of the whole body are added without a cell. Their anomalies therefore have 0 cells, and
  // the text expected below names polycell(T0) twice.
  top->AddBodyError(Top::eBadBody_NonWatertight);
  attributes->SetDiagnosis(top);
  auto* geo = new Geo;
  // Two errors are joined in one value, and each must still become an anomaly of its own. The
  // three calls for `geo` thus give five anomalies.
  geo->Append(Geo::eBadFace_SelfIntersecting | Geo::eBadFace_SelfContact, face);
  geo->Append(Geo::eBadFaceFaceIntersection, face, other);
  geo->AddBodyError(Geo::eBadBody_NonGeometricallyWatertight | Geo::eBadBody_WrongOrientation);
  attributes->SetGeoDiagnosis(geo);
  // The order matters to `ElementsAre`: topological errors come before geometric ones, each group
  // in the order in which it was added. Errors without a description of their own are told as
  // `General`.
  EXPECT_THAT(Parse(),
              ElementsAre(Tells(Anomaly::FaceOrientations, "(top) eBadEdge_FaceOrientations", 1),
                          Tells(Anomaly::General, "(top) eBadFace_WithoutBoundingEdges", 1),
                          Tells(Anomaly::General, "(top) eBadBody_NonWatertight for polycell(T0) and polycell(T0)", 0),
                          Tells(Anomaly::FaceSelfIntersection, "(geo) eBadFace_SelfIntersecting", 1),
                          Tells(Anomaly::FaceSelfContact, "(geo) eBadFace_SelfContact", 1),
                          Tells(Anomaly::FaceFaceIntersection, "(geo) eBadFaceFaceIntersection", 2),
                          Tells(Anomaly::General, "(geo) eBadBody_NonGeometricallyWatertight", 0),
                          Tells(Anomaly::General, "(geo) eBadBody_WrongOrientation", 0)));
}

// Each error that has a name makes one anomaly, which contains this name.
TEST_F(BodyReady, KnowsAllErrors) {
  using Printer = ZEOPolyBodyDiagnosisPrinter;
  // An error with this bit is added to the body, any other one to a face.
  constexpr unsigned int OfBody = 0x80;
  std::vector<std::string> names;
  Top* top = new Top;
  Geo* geo = new Geo;
  // Tries the values of the low nine bits, each alone and with one of the bits from 0x10000
  // upwards. The start value 0x8000 stands for "no further bit", and the loop ends when the shift
  // pushes the highest bit out and leaves 0.
  for (unsigned int kind = 0; kind < 0x200; ++kind) {
    for (unsigned int bit = 0x8000; bit != 0; bit <<= 1) {
      const unsigned int error = kind | (bit == 0x8000 ? 0 : bit);
      if (const std::string name = Printer::GetStringFromError(error); name != "unknown") {
        // The space at the end keeps a name from also matching a longer name that begins with it.
        names.push_back("(top) " + name + " ");
        error& OfBody ? top->AddBodyError(error) : top->Append(error, body->GetFace(1));
      }
      if (const std::string name = Printer::GetStringFromGeoError(error); name != "unknown") {
        names.push_back("(geo) " + name + " ");
        error& OfBody ? geo->AddBodyError(error) : geo->Append(error, body->GetFace(1));
      }
    }
  }
  attributes->SetDiagnosis(top);
  attributes->SetGeoDiagnosis(geo);
  // Without a fixed number, the loop below would also pass if no name had been found. It has to be
  // adapted when an error gets a name or loses it.
  EXPECT_EQ(names.size(), 46u);
  const std::vector<Told> told = Parse();
  EXPECT_EQ(told.size(), names.size());
  for (const std::string& name : names) {
    EXPECT_EQ(
        std::count_if(told.begin(), told.end(), [&](const Told& t) { return t.text.find(name) != std::string::npos; }),
        1)
        << name;
  }
}

TEST_F(BodyReady, TellsSoundDiagnosedAndMissingBodiesApart) {
  ZEOQDPolyIsZEOBodyReady sound(body.Get(), ZEOGetDefaultTolerance(), 0, nullptr);
  EXPECT_EQ(sound.Run(), ZEOQDPolyIsZEOBodyReady::Ready);

  // The two cubes are put into one body without being united, so their faces cross.
  const ZEORef<ZEOPolyBody> crossing = MakePolyBody(MakeCube(2).Append(MakeCube(2).Move(1, 1, 1)));
  ZEOQDPolyIsZEOBodyReady check(crossing.Get(), ZEOGetDefaultTolerance(), 0, nullptr);
  EXPECT_EQ(check.Run(), ZEOQDPolyIsZEOBodyReady::Diagnosed);
  ZEOListPtrZEOQDPolyAnomaly errors;
  check.GetErrors(errors);
  // The loop over the errors would accept an empty list, so this is tested first.
  EXPECT_GT(errors.Size(), 0);
  for (const Anomaly* error : errors) EXPECT_EQ(error->GetDescription(), Anomaly::FaceFaceIntersection);
  Anomaly::ReleaseList(errors);

  // A missing body is reported as a failed check, which differs from a body with faults.
  ZEOQDPolyIsZEOBodyReady nothing(nullptr, ZEOGetDefaultTolerance(), 0, nullptr);
  EXPECT_EQ(nothing.Run(), ZEOQDPolyIsZEOBodyReady::CheckFailed);
}
