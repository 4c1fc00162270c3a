/*
 * Checks the topological validation of bodies against a table of valid and faulty ones. The
 * helpers assemble the bodies cell by cell, often sharing faces with one cube, because the
 * builders for whole solids would not give such structures. Each body is checked once, and its
 * return value, its list of errors and its own validity mark have to agree. The end of the test
 * covers a null body and the overload that throws.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"

#include <gmock/gmock.h>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"

using namespace testing;
using namespace support;

namespace {

// The new shell uses the faces of the solid themselves, not copies. The first nbTurned faces get
// orientation 1 and the others -1, so any number between 0 and nbFaces makes neighbours disagree.
ZEOBody* MakeShell(ZEOGeoFactory& factory, const ZEOBody& solid, int nbFaces, int nbTurned) {
  const ZEOListPtrZEOCell faces = solid.GetCells(2);
  ZEOShell* shell = factory.CreateShell();
  for (int k = 1; k <= nbFaces; ++k) shell->AddCell(*faces[k], k <= nbTurned ? 1 : -1);
  ZEOBody* body = factory.CreateBody();
  body->AddDomain(*shell);
  return body;
}

// The volume is bounded by the given shell itself, so lumps made from the same shell share their
// faces.
ZEOBody* MakeLump(ZEOGeoFactory& factory, ZEODomain& shell) {
  ZEOVolume* volume = factory.CreateVolume();
  volume->AddDomain(shell, ZEOLocationOuter);
  ZEOLump* lump = factory.CreateLump();
  lump->AddCell(*volume, 1);
  ZEOBody* body = factory.CreateBody();
  body->AddDomain(*lump);
  return body;
}

// Leaves out the middle one of three edges, so the wire consists of the parts from 0 to 1 and from
// 2 to 3.
ZEOBody* MakeBrokenWire(ZEOGeoFactory& factory) {
  ZEOListPtrZEOCell edges;
  MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}})->GetCells(edges, 1);
  ZEOWire* wire = factory.CreateWire();
  wire->AddCell(*edges[1], 1);
  wire->AddCell(*edges[3], 1);
  ZEOBody* body = factory.CreateBody();
  body->AddDomain(*wire);
  return body;
}

// Makes a body with a face that stands on an edge inside another face.
ZEOBody* MakeFin(ZEOGeoFactory& factory) {
  const FilledFace floor(factory);
  ZEOEdge* arch = factory.CreateEdge();
  arch->SetGeometry(MakeWire(factory, {{3, 1, 0}, {1, 1, 0}})->GetDomain(1)->GetCell(1)->GetGeometry());
  // The arch starts where the slit ends and ends where it starts. With orientation 1 for both, the
  // two edges close the loop of the fin.
  arch->SetVertex(*floor.slit->GetEndVertex(), 1);
  arch->SetVertex(*floor.slit->GetStartVertex(), -1);
  ZEOFace* fin = factory.CreateFace();
  fin->SetGeometry(factory.CreatePlane(ZEOMathPlane(ZEOMathPoint(0, 1, 0), ZEOMathVector(0, 1, 0))));
  ZEOLoop* loop = factory.CreateLoop();
  for (ZEOEdge* edge : {floor.slit, arch}) fin->AddEdge(*edge, 1, *loop, nullptr);
  fin->AddDomain(*loop, ZEOLocationOuter);
  // Added to the same shell as the floor, so that the slit edge is shared by both faces.
  floor.body->GetDomain(1)->AddCell(*fin, 1);
  return floor.body;
}

}  // namespace

TEST(ZEOQDPolyCheckUp, TellsErrorsFromPeculiarities) {
  Factory factory;
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  // Takes the shell of the volume in the cube, so the new lump and the lump added next have the
  // six faces in common.
  ZEOBody* twoLumps = MakeLump(factory, *ZEOKVXCast<ZEOCell>(cube->GetDomain(1)->GetCell(1))->GetDomain(1));
  twoLumps->AddDomain(*cube->GetDomain(1));
  ZEOBody* twoShells = MakeShell(factory, *cube, 6, 0);
  twoShells->AddDomain(*MakeShell(factory, *cube, 3, 0)->GetDomain(1));
  ZEOBody* inParts = MakeBody(factory, MakeSquare(2), Kind::Skin);
  inParts->GetDomain(1)->AddCell(*MakeBody(factory, MakeSquare(2).Move(5, 0, 0), Kind::Skin)->GetCells(2)[1], 1);
  // Several bodies differ only in the role of the same faces. Five faces of the cube are a valid
  // open shell but an error as the border of a volume, and common faces are accepted between
  // shells but not between lumps.
  const struct {
    const char* name;
    ZEOBody* body;
    int description;  // 0 for a valid body
  } cases[] = {
      {"solid", cube, 0},
      {"exact solid", MakeExactBody(factory, MakeCube(2)), 0},
      {"empty", factory->CreateBody(), 0},
      {"wire", MakeExactWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {0, 0, 0}}), 0},
      {"open shell", MakeShell(factory, *cube, 5, 0), 0},
      {"shells with common faces", twoShells, 0},
      {"fin on a slit", MakeFin(factory), 0},
      {"turned face", MakeShell(factory, *cube, 6, 1), ZEOQDPolyAnomaly::FaceOrientations},
      {"open volume", MakeLump(factory, *MakeShell(factory, *cube, 5, 0)->GetDomain(1)), ZEOQDPolyAnomaly::General},
      {"lumps with common faces", twoLumps, ZEOQDPolyAnomaly::DomainConnection},
      {"shell in two parts", inParts, ZEOQDPolyAnomaly::DomainConnection},
      {"gap in a wire", MakeBrokenWire(factory), ZEOQDPolyAnomaly::General},
  };
  for (const auto& test : cases) {
    ZEOListPtrZEOQDPolyAnomaly errors, warnings;
    EXPECT_EQ(ZEOQDPolyCheckUp::CheckTopo(test.body, 0, nullptr, errors, warnings, 0), test.description ? 1 : 0)
        << test.name;
    // This loop passes for an empty list, so the next line makes sure that a faulty body has at
    // least one error.
    for (const ZEOQDPolyAnomaly* error : errors) EXPECT_EQ(error->GetDescription(), test.description) << test.name;
    EXPECT_EQ(errors.Size() > 0, test.description != 0) << test.name;
    EXPECT_EQ(test.body->IsInvalid(), test.description != 0) << test.name;
    ZEOQDPolyAnomaly::ReleaseList(errors);
  }
  // Without a body the check reports a failure code instead of throwing.
  EXPECT_EQ(ZEOQDPolyCheckUp::CheckTopo(nullptr), E_FAIL);
  try {
    // This overload throws a pointer for a faulty body, and the handler has to release it.
    ZEOQDPolyCheckUp::CheckTopo(twoLumps, 0, nullptr, 1);
    FAIL() << "no error";
  } catch (ZEOError* error) {
    EXPECT_EQ(error->GetId(), 66);
    error->Release();
  }
}
