/*
 * Holds several points of one edge as a single reference-counted object, given either by curve
 * parameters or by ranks in the polyline. The abstract base ties the object to its edge, and the
 * two concrete classes add the list and report their type. Code that has only the general point
 * data finds the form through the `SafeCastTo...` methods, or asks `GetEdgeSupport` for parameters
 * in either form.
 */
#pragma once

#include "QDPolyBodyServices/ZEOQDPolyPointDataOnCell.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"

// Several points on one edge.
class ZEO_OPERATORS_API ZEOQDPolySetOfEdgePoints : public ZEOQDPolyPointDataOnCell {
 public:
  // The cast needs no check: the constructor takes only an edge, and the cell reference can't be
  // rebound.
  ZEOEdge& GetEdge() const { return static_cast<ZEOEdge&>(GetCell()); }

  ZEOQDPolySetOfEdgePoints* SafeCastToSetOfEdgePoints() override { return this; }
  // Pure again, although the base class has a default that returns null, so each concrete set must
  // supply its edge.
  ZEOEdge* GetEdgeSupport(ZEOListValZEOCrvParam* params = nullptr) const override = 0;

 protected:
  explicit ZEOQDPolySetOfEdgePoints(ZEOEdge& edge) : ZEOQDPolyPointDataOnCell(edge) {}
  // Protected, so that outside code can't delete a set or create one on the stack; its reference
  // count ends its life.
  ~ZEOQDPolySetOfEdgePoints() override = default;
};

// Points given by parameters on the edge's curve.
class ZEO_OPERATORS_API ZEOQDPolySetOfEdgePtParameters : public ZEOQDPolySetOfEdgePoints {
 public:
  ZEOQDPolySetOfEdgePtParameters(ZEOEdge& edge, const ZEOListValZEOCrvParam& params)
      : ZEOQDPolySetOfEdgePoints(edge), _Params(params) {}
  // The reference is to the member, so it's valid only as long as the object lives.
  const ZEOListValZEOCrvParam& GetEdgeCurveParameters() const { return _Params; }

  ZEOQDPolySetOfEdgePtParameters* SafeCastToSetOfEdgePtParameters() override { return this; }
  ZEOQDPolyPointDataOnCellType GetType() const override { return ZEOQDPolySetOfEdgePtParametersType; }
  ZEOEdge* GetEdgeSupport(ZEOListValZEOCrvParam* params = nullptr) const override;
  void Dump(ZEOKVXOutput& out) const override;

 protected:
  ~ZEOQDPolySetOfEdgePtParameters() override = default;
  // Serves both writing and reading, and therefore can't be const.
  void StreamSpecData(ZEOQDPolyRecord& record) override;

 private:
  ZEOListValZEOCrvParam _Params;
};

// Points given by their ranks in the edge's polyline, from 1.
class ZEO_OPERATORS_API ZEOQDPolySetOfEdgePtPositions : public ZEOQDPolySetOfEdgePoints {
 public:
  ZEOQDPolySetOfEdgePtPositions(ZEOEdge& edge, const ZEORawCollint& positions)
      : ZEOQDPolySetOfEdgePoints(edge), _Positions(positions) {}
  const ZEORawCollint& GetEdgeCurvePositions() const { return _Positions; }

  ZEOQDPolySetOfEdgePtPositions* SafeCastToSetOfEdgePtPositions() override { return this; }
  // Records store this number, so it must keep matching the class whose data are ranks.
  ZEOQDPolyPointDataOnCellType GetType() const override { return ZEOQDPolySetOfEdgePtPositionsType; }
  // The list receives parameters here, not the stored ranks; those come from
  // `GetEdgeCurvePositions`.
  ZEOEdge* GetEdgeSupport(ZEOListValZEOCrvParam* params = nullptr) const override;
  void Dump(ZEOKVXOutput& out) const override;

 protected:
  ~ZEOQDPolySetOfEdgePtPositions() override = default;
  void StreamSpecData(ZEOQDPolyRecord& record) override;

 private:
  ZEORawCollint _Positions;
};
