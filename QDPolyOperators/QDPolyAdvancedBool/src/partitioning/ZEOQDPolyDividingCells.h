#pragma once

#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// The edges of wires and the faces of shells, including those of volumes, that divide a body. New edges and faces of
// the result come from these.
class ZEOQDPolyDividingCells {
 public:
  struct Cell {
    ZEOCell* cell;
    short orientation;
    int body;  // from 1
  };

  explicit ZEOQDPolyDividingCells(const ZEOListPtrZEOBody& bodies);

  // Returns null for other cells.
  const Cell* Find(const ZEOGeometry* cell) const;
  // Returns the oriented normal of the face's body near the point. It may have any length.
  ZEOMathVector GetNormal(const Cell& face, const ZEOMathPoint& point);
  // Returns the normal at a point inside the face, from the face's own triangles only.
  ZEOMathVector GetNormalInside(const Cell& face, const ZEOMathPoint& point);

 private:
  using Sides = std::unique_ptr<ZEOQDPolyCutterSide>;

  ZEOListPtrZEOBody _Bodies;
  std::vector<Cell> _Cells;
  ZEOMapOfPtrToInt _NumberOfCell;                 // from 1
  std::vector<Sides> _SidesOfBody, _SidesOfCell;  // created when first needed
};
