#pragma once

#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// The edges of the wires and the faces of the shells, those of volumes too, that divide a body: from there, new edges
// and faces come.
class ZEOQDPolyDividingCells {
 public:
  struct Cell {
    ZEOCell* cell;
    short orientation;
    int body;  // from 1
  };

  // The configuration may be null.
  ZEOQDPolyDividingCells(const ZEOListPtrZEOBody& bodies, ZEOSoftwareConfiguration* configuration);

  // Null for other cells.
  const Cell* Find(const ZEOGeometry* cell) const;
  // The oriented normal of the face's body near the point, of any length.
  ZEOMathVector GetNormal(const Cell& face, const ZEOMathPoint& point);
  // The same for points inside the face, from its own triangles alone.
  ZEOMathVector GetNormalInside(const Cell& face, const ZEOMathPoint& point);

 private:
  using Sides = std::unique_ptr<ZEOQDPolyCutterSide>;

  ZEOListPtrZEOBody _Bodies;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  std::vector<Cell> _Cells;
  ZEOMapOfPtrToInt _NumberOfCell;                 // from 1
  std::vector<Sides> _SidesOfBody, _SidesOfCell;  // once asked for
};
