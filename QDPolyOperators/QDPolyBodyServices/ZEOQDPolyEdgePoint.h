#pragma once

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"

// A point on an edge.
class ZEO_OPERATORS_API ZEOQDPolyEdgePoint : public ZEOQDPolyCellPoint {
 public:
  ZEOEdge& GetEdge() const { return static_cast<ZEOEdge&>(GetCell()); }

  // Sorts points along their edge. Points within the tolerance of the first of them keep their order, and so do points
  // of different edges. `ranks` receives the previous position of each. Always returns 0.
  static HRESULT SortListOfEdgePoints(const ZEORawCollPV& points, ZEORawCollPV& sorted,
                                      const double* tolerance = nullptr, ZEORawCollint* ranks = nullptr);

  ZEOQDPolyEdgePoint* SafeCastToEdgePoint() override { return this; }
  ZEOEdge* GetEdgeSupport(ZEOListValZEOCrvParam* params = nullptr) const override;
  ZEOEdge* GetEdgePointSupport(ZEOCrvParam& param) const override;
  unsigned char GetMathPoint(ZEOMathPoint& point) const override;

  // Gets the parameter on the edge's curve. Returns false if there is none.
  virtual unsigned char GetCrvParam(ZEOCrvParam& param) const = 0;
  // Returns -1 if this point is before `other` in the direction of the edge, 1 if it is after it, and 0 at the same
  // position or on another edge.
  virtual int CompareTo(ZEOQDPolyEdgePoint& other, const double* tolerance = nullptr) = 0;

 protected:
  explicit ZEOQDPolyEdgePoint(ZEOEdge& edge) : ZEOQDPolyCellPoint(edge) {}
  ~ZEOQDPolyEdgePoint() override = default;

  // For points of different edges.
  bool IsAtSameVertex(const ZEOQDPolyCellPoint& other, const double* tolerance) const;
};

// A point given by a parameter on the edge's curve.
class ZEO_OPERATORS_API ZEOQDPolyEdgePointParameter : public ZEOQDPolyEdgePoint {
 public:
  ZEOQDPolyEdgePointParameter(ZEOEdge& edge, const ZEOCrvParam& param) : ZEOQDPolyEdgePoint(edge), _Param(param) {}
  const ZEOCrvParam& GetEdgePointParameter() const { return _Param; }

  ZEOQDPolyEdgePointParameter* SafeCastToEdgePointParameter() override { return this; }
  ZEOQDPolyPointDataOnCellType GetType() const override { return ZEOQDPolyEdgePointParameterType; }
  void Dump(ZEOKVXOutput& out) const override;

  // Returns null also at the single vertex of a closed edge.
  ZEOVertex* GetEquivalentVertex(const double* tolerance = nullptr) const override;
  unsigned char IsEquivalentTo(ZEOQDPolyCellPoint& other, const double* tolerance = nullptr) override;
  unsigned char GetCrvParam(ZEOCrvParam& param) const override;
  // By default, the tolerance of the edge's factory is used.
  int CompareTo(ZEOQDPolyEdgePoint& other, const double* tolerance = nullptr) override;

 protected:
  ~ZEOQDPolyEdgePointParameter() override = default;
  void StreamSpecData(ZEOQDPolyRecord& record) override;

 private:
  ZEOCrvParam _Param;
};

// A point given by the rank of a point of the edge's polyline, from 1. Ranks are compared without a tolerance.
class ZEO_OPERATORS_API ZEOQDPolyEdgePointPosition : public ZEOQDPolyEdgePoint {
 public:
  ZEOQDPolyEdgePointPosition(ZEOEdge& edge, int position) : ZEOQDPolyEdgePoint(edge), _Position(position) {}
  int GetEdgePointPosition() const { return _Position; }

  ZEOQDPolyEdgePointPosition* SafeCastToEdgePointPosition() override { return this; }
  ZEOQDPolyPointDataOnCellType GetType() const override { return ZEOQDPolyEdgePointPositionType; }
  void Dump(ZEOKVXOutput& out) const override;

  ZEOVertex* GetEquivalentVertex(const double* = nullptr) const override;
  unsigned char IsEquivalentTo(ZEOQDPolyCellPoint& other, const double* tolerance = nullptr) override;
  unsigned char GetCrvParam(ZEOCrvParam& param) const override;
  int CompareTo(ZEOQDPolyEdgePoint& other, const double* = nullptr) override;

 protected:
  ~ZEOQDPolyEdgePointPosition() override = default;
  void StreamSpecData(ZEOQDPolyRecord& record) override;

 private:
  int _Position;
};
