#pragma once

#include "QDPolyBodyServices/ZEOQDPolyPointDataOnCell.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"

class ZEOMathPoint;

// A point on a cell.
class ZEO_OPERATORS_API ZEOQDPolyCellPoint : public ZEOQDPolyPointDataOnCell {
 public:
  ZEOQDPolyCellPoint* SafeCastToCellPoint() override { return this; }

  // Returns the edge, with the parameter on its curve. Returns null for a vertex, and if there is no parameter.
  virtual ZEOEdge* GetEdgePointSupport(ZEOCrvParam&) const { return nullptr; }
  // Returns the vertex at the same position, or null inside an edge.
  virtual ZEOVertex* GetEquivalentVertex(const double* tolerance = nullptr) const = 0;
  // Returns whether `other` is at the same position, even if it is on another cell.
  virtual unsigned char IsEquivalentTo(ZEOQDPolyCellPoint& other, const double* tolerance = nullptr) = 0;
  virtual unsigned char GetMathPoint(ZEOMathPoint& point) const = 0;

 protected:
  using ZEOQDPolyPointDataOnCell::ZEOQDPolyPointDataOnCell;
  ~ZEOQDPolyCellPoint() override = default;
};

class ZEO_OPERATORS_API ZEOQDPolyVertexPoint : public ZEOQDPolyCellPoint {
 public:
  explicit ZEOQDPolyVertexPoint(ZEOVertex& vertex) : ZEOQDPolyCellPoint(vertex) {}
  ZEOVertex& GetVertex() const { return static_cast<ZEOVertex&>(GetCell()); }

  ZEOQDPolyVertexPoint* SafeCastToVertexPoint() override { return this; }
  ZEOQDPolyPointDataOnCellType GetType() const override { return ZEOQDPolyVertexPointType; }

  ZEOVertex* GetEquivalentVertex(const double* = nullptr) const override { return &GetVertex(); }
  unsigned char IsEquivalentTo(ZEOQDPolyCellPoint& other, const double* tolerance = nullptr) override;
  unsigned char GetMathPoint(ZEOMathPoint& point) const override;

 protected:
  ~ZEOQDPolyVertexPoint() override = default;
};
