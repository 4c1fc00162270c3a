#include <gmock/gmock.h>

#include <algorithm>
#include <numbers>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

namespace {

ZEOListPtrZEOCell GetCells(const ZEOTopology& topology, int dimension) {
  ZEOListPtrZEOCell cells;
  topology.GetCells(cells, dimension);
  return cells;
}

int CountShared(const ZEOBody& a, const ZEOBody& b, int dimension) {
  const ZEOListPtrZEOCell cells = GetCells(a, dimension);
  return static_cast<int>(std::count_if(cells.begin(), cells.end(), [&](ZEOCell* cell) { return b.IsHolding(*cell); }));
}

}  // namespace

TEST(BodyDuplicator, NewCellsAroundTouchedOnes) {
  Factory factory;
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOCell* corner = GetCells(*cube, 0)[1];
  for (const int full : {0, 1}) {
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
    ZEOBody* copy = factory->CreateBody();
    const ZEORef<ZEOBodyDuplicator> duplicator(copy->CreateDuplicator(*cube, ZEOTopData(nullptr, journal.Get())));
    corner->Touch(*cube);
    duplicator->SetFullDuplication(full);
    EXPECT_NE(duplicator->Run(), 0);

    // A corner has three edges and three faces.
    EXPECT_THAT((std::vector{CountShared(*copy, *cube, 0), CountShared(*copy, *cube, 1), CountShared(*copy, *cube, 2),
                             CountShared(*copy, *cube, 3)}),
                full ? ElementsAre(0, 0, 0, 0) : ElementsAre(7, 9, 3, 0));
    EXPECT_DOUBLE_EQ(GetTriangles(*copy).GetVolume(), 8);
    for (const int dimension : {0, 1, 2, 3}) {
      for (const ZEOCell* cell : GetCells(*cube, dimension)) {
        const ZEOCell* image = ZEOKVXCast<ZEOCell>(duplicator->GetImage(*cell));
        ASSERT_TRUE(image && copy->IsHolding(*image));
        EXPECT_EQ(image->GetGeometry(), cell->GetGeometry());
        ZEOListPtrZEOGeometry lasts;
        journal->FindLasts(cell, lasts, 0);
        EXPECT_THAT(lasts, ElementsAre(image));
      }
    }
    EXPECT_EQ(duplicator->GetImage(*copy), nullptr);
    EXPECT_EQ(factory->Remove(copy), 0);
    EXPECT_DOUBLE_EQ(GetTriangles(*cube).GetVolume(), 8);
  }
}

TEST(CloneManager, MovedSolids) {
  const Triangles mesh = MakeCylinder(2, 3, 24);
  const ZEOMathTransformation turn(ZEOMath3x3Matrix(ZEOMathVector(1, 1, 0), 1), ZEOMathVector(5, 0, 0));
  const ZEOMathTransformation mirror(ZEOMath3x3Matrix(ZEOMathK, std::numbers::pi) * -1, ZEOMathVector());
  const struct {
    ZEOMathTransformation transformation;
    double ratio;  // 0 for what is refused
  } cases[] = {
      {ZEOMathTransformation(), 1},
      {ZEOMathTransformation(ZEOMathVector(1, 2, 3)), 1},
      {turn, 1},
      {turn * ZEOMathTransformation(ZEOMathPoint(1, 0, 0), 3), 3},
      {mirror, 0},
      {ZEOMathTransformation(ZEOMathPoint(), 0), 0},
  };
  for (const auto& [transformation, ratio] : cases) {
    Factory factory, other;
    ZEOBody* solid = MakeBody(factory, mesh);
    for (ZEOGeoFactory* target : {factory.Get(), other.Get()}) {
      const int nbObjects = target->GetNbObjects();
      ZEOTransfoManager manager(transformation, target, 10, nullptr);
      manager.Add(solid);
      ASSERT_EQ(manager.Run(), ratio > 0 ? 0 : E_FAIL);
      const ZEOBody* image = ZEOKVXCast<ZEOBody>(manager.ReadImage(solid));
      ASSERT_EQ(image != nullptr, ratio > 0);
      if (!image) {
        EXPECT_EQ(target->GetNbObjects(), nbObjects);
        continue;
      }
      Triangles moved = mesh;
      moved.Move(transformation);
      const Triangles found = GetTriangles(*image);
      EXPECT_EQ(image->GetContainer(), target);
      EXPECT_TRUE(found.IsClosed());
      EXPECT_NEAR(found.GetVolume(), mesh.GetVolume() * ratio * ratio * ratio, 1e-9 * found.GetVolume());
      for (ZEOCell* edge : GetCells(*solid, 1)) {
        const ZEOEdge* edgeImage = ZEOKVXCast<ZEOEdge>(manager.ReadImage(edge));
        ASSERT_TRUE(edgeImage && image->IsHolding(*edgeImage));
        ZEOMathPoint start, startImage;
        static_cast<ZEOEdge*>(edge)->GetStartVertex()->GetPoint(start);
        edgeImage->GetStartVertex()->GetPoint(startImage);
        EXPECT_LE((transformation * start).DistanceTo(startImage), 1e-12);
        EXPECT_NEAR(edgeImage->GetLength(), ratio * static_cast<ZEOEdge*>(edge)->GetLength(), 1e-12);
      }
    }
  }
}

// A surface and its border that are added together stay joined, over several runs; a removed image is made anew.
TEST(CloneManager, OneImageForAll) {
  Factory factory;
  ZEOBody* sheet = MakeBody(factory, MakeSquare(2), Kind::Skin);
  const ZEOListPtrZEOCell edges = GetCells(*sheet, 1);
  ZEOBody* border = factory->CreateBody();
  ZEOWire* wire = factory->CreateWire();
  for (ZEOCell* edge : edges) wire->AddCell(*edge, 1);
  border->AddDomain(*wire, 3);

  ZEOCloneManager manager(factory.Get(), 1, nullptr);
  manager.Add(sheet);
  ASSERT_EQ(manager.Run(), 0);
  manager.Add(border);
  ASSERT_EQ(manager.Run(), 0);
  ZEOIKVXObject* sheetImage = manager.ReadImage(sheet);
  const ZEOBody* borderImage = ZEOKVXCast<ZEOBody>(manager.ReadImage(border));
  EXPECT_EQ(CountShared(*borderImage, *ZEOKVXCast<ZEOBody>(sheetImage), 1), edges.Size());

  EXPECT_EQ(factory->Remove(sheetImage), 0);
  EXPECT_EQ(manager.ReadImage(sheet), nullptr);
  manager.Add(sheet);
  ASSERT_EQ(manager.Run(), 0);
  EXPECT_EQ(CountShared(*borderImage, *ZEOKVXCast<ZEOBody>(manager.ReadImage(sheet)), 1), edges.Size());
}

// A vertex of a wire lies on a face of a sheet.
TEST(CloneManager, LyingOnLinks) {
  Factory factory, other;
  ZEOBody* sheet = MakeBody(factory, MakeSquare(2), Kind::Skin);
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {0, 0, 1}});
  ZEOCell* face = GetCells(*sheet, 2)[1];
  ZEOCell* foot = GetCells(*wire, 0)[1];
  foot->SetLyingOn(*face, nullptr);
  const struct {
    ZEOMathVector move;
    ZEOGeoFactory* target;
    bool withSheet;
    bool onOriginal;  // else on the sheet's image, or nowhere without one
  } cases[] = {
      {{}, factory.Get(), false, true}, {{0, 0, 1}, factory.Get(), false, false}, {{}, other.Get(), false, false},
      {{}, factory.Get(), true, false}, {{0, 0, 1}, factory.Get(), true, false},  {{}, other.Get(), true, false},
  };
  for (const auto& [move, target, withSheet, onOriginal] : cases) {
    ZEOTransfoManager manager(move, target, 10, nullptr);
    manager.Add(wire);
    if (withSheet) manager.Add(sheet);
    ASSERT_EQ(manager.Run(), 0);
    ZEOListPtrZEOCell supports;
    ZEOListPtrZEOGeometry places;
    ZEOKVXCast<ZEOCell>(manager.ReadImage(foot))->GetSupports(supports, places);
    const ZEOIKVXObject* expected = onOriginal ? face : manager.ReadImage(face);
    EXPECT_EQ(supports.Get(1), expected);
  }
}

TEST(DuplicateDomains, Reversed) {
  Factory factory;
  ZEOBody* source = MakeBody(factory, MakeSquare(2, 2, 1), Kind::Skin);
  source->AddDomain(*MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}})->GetDomain(1), 3);
  ZEOBody* target = factory->CreateBody();
  const std::unique_ptr<ZEOTopToolsDuplicateDomains> tool(
      ZEOCreateTopToolsDuplicateDomains(source, 2, 3, {}, ZEOTopData(), target, 1));
  EXPECT_EQ(tool->Run(), 0);
  EXPECT_EQ(target->GetNbDomains(), 2);
  EXPECT_EQ(CountShared(*target, *source, 2), 4);
  for (const int rank : {1, 2}) {
    const ZEODomain& domain = *source->GetDomain(rank);
    for (int k = 1; k <= domain.GetNbCells(); ++k) {
      short orientation = 0, turned = 0;
      target->GetDomain(rank)->Locate(*domain.GetCell(k, &orientation), &turned);
      EXPECT_EQ(turned, -orientation);
    }
  }
  const auto& wire = static_cast<ZEOWire&>(*source->GetDomain(2));
  const auto& reversed = static_cast<ZEOWire&>(*target->GetDomain(2));
  for (const int rank : {0, 1, 2}) EXPECT_EQ(reversed.GetVertex(rank), wire.GetVertex(2 - rank));
  EXPECT_EQ(ZEOCreateTopToolsDuplicateDomains(source, 2, 3, {}, ZEOTopData(), nullptr, 1), nullptr);
}
