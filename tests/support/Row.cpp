/*
 * Builds one mesh of four cross walls and the side walls between them, lets makeBody turn it into
 * faces, then sorts these by position so that neighbouring shells can share a cross wall.
 */
#include "support/Row.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace support {

Row::Row(ZEOGeoFactory& factory, Make makeBody) {
  Triangles walls;
  for (int x = 0; x <= 3; ++x) {
    const int a = walls.AddPoint(ZEOMathPoint(x, 0, 0));
    walls.AddPoint(ZEOMathPoint(x, 1, 0));
    walls.AddPoint(ZEOMathPoint(x, 1, 1));
    walls.AddPoint(ZEOMathPoint(x, 0, 1));
    walls.AddQuad(a, a + 1, a + 2, a + 3, x);  // points along x
    for (int side = 0; side < 4 && x > 0; ++side) {
      const int from = a + side, to = a + (side + 1) % 4;
      walls.AddQuad(from - 4, to - 4, to, from, 10 * x + side);
    }
  }
  ZEOListPtrZEOCell cells;
  makeBody(factory, walls, Kind::Skin)->GetCells(cells, 2);
  for (ZEOCell* cell : cells) {
    ZEOMathPoint inner;
    cell->GetInnerPoint(inner);
    // The inner point of a cross wall has a whole x; that of a side wall lies between two walls.
    const bool isAcross = inner.GetX() == static_cast<int>(inner.GetX());
    (isAcross ? faces : sides).push_back(static_cast<ZEOFace*>(cell));
  }

  ZEOLump* lump = factory.CreateLump();
  for (int k = 0; k < 3; ++k) {
    ZEOShell* shell = factory.CreateShell();
    shell->AddCell(*faces[k], 1);
    // Signs turn all normals into the box: the wall at x = 1 counts -1 here for k = 0, then 1 for
    // k = 1.
    shell->AddCell(*faces[k + 1], -1);
    for (int side = 0; side < 4; ++side) shell->AddCell(*sides[4 * k + side], -1);
    volumes.push_back(factory.CreateVolume());
    volumes.back()->AddDomain(*shell, ZEOLocationOuter);
    lump->AddCell(*volumes.back(), 1);
  }
  body = factory.CreateBody();
  body->AddDomain(*lump);
}

}  // namespace support
