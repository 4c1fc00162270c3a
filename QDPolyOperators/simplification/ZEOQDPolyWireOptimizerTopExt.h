/*
 * Holds the options for a run of the wire optimizer on one body and declares how images of its
 * cells and wires are read. The setters only store values. The body is kept by reference, so it
 * has to outlive the operator.
 */
#pragma once

#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"

class ZEOQDPolyWireOptimizerTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyWireOptimizerTopExt, "PolyWireOptimizer")

  ZEOQDPolyWireOptimizerTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {}

  void SetChordalDeviation(double deviation) { _ChordalDeviation = deviation; }
  void EnableHighTolerance() { _HighTolerance = true; }
  // Takes a number as a flag: each value except 0 switches it on.
  void SetAngularCriterion(unsigned char on) { _AngularCriterion = on != 0; }
  void EnableGeometryMapping() { _GeometryMapping = true; }

  ZEOCell* ReadImage(ZEOCell& cell, ZEORawCollint* inputRanks, ZEORawCollint* outputRanks) const;
  ZEOWire* ReadImage(ZEOWire& wire) const;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 5; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;

 private:
  ZEOBody& _Body;
  double _ChordalDeviation = -1.0;  // Counts when positive.
  bool _HighTolerance = false;
  bool _AngularCriterion = false;
  // The default is read from the global setting when the object is constructed.
  // EnableGeometryMapping can switch it on, but no setter switches it off.
  bool _GeometryMapping = ZEOQDPolyVars::qdpolywireoptimmapping != 0;
};
