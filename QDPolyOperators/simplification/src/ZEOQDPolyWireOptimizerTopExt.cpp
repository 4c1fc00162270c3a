#include "simplification/ZEOQDPolyWireOptimizerTopExt.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyRecord.h"

// The work itself is still to come.
int ZEOQDPolyWireOptimizerTopExt::RunOperator() {
  Clear();
  return Fail("TopOpIntNotImplemented", "ZEOTopologicalOperators");
}

ZEOCell* ZEOQDPolyWireOptimizerTopExt::ReadImage(ZEOCell& cell, ZEORawCollint*, ZEORawCollint*) const { return &cell; }
ZEOWire* ZEOQDPolyWireOptimizerTopExt::ReadImage(ZEOWire& wire) const { return &wire; }

void ZEOQDPolyWireOptimizerTopExt::RequireDefinitionOfInputAndOutputObjects() { AddInputBody(&_Body, 33); }

void ZEOQDPolyWireOptimizerTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  if (record.GetVersion() == 1) {
    short version = 1;
    record.Short("iVersion", version);
  }
  record.Boolean("EnableHighTolerance", _HighTolerance);
  record.Boolean("EnableGeometryMapping", _GeometryMapping, 2);
  record.Length("ChordalDeviation", _ChordalDeviation, 3);
  record.Boolean("AngularCriterion", _AngularCriterion, 5);
}
