#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyWireOptimizerTopExt;

// Removes the points of a wire body that carry no shape: those of bars shorter than the resolution, and those inside
// runs of colinear bars. The ends of the edges stay. A result that is the input body itself means that nothing changed.
class ZEO_OPERATORS_API ZEOQDPolyWireOptimizerTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyWireOptimizerTopOper, ZEOQDPolyTopOperator, ZEOQDPolyWireOptimizerTopExt)

  // Points may go that are this far from the new bars. The new edges then lie on nothing. Without a positive deviation,
  // it is the resolution.
  void SetChordalDeviation(double deviation);
  // The large resolution in place of the resolution, unless there is a chordal deviation.
  void EnableHighTolerance();
  // No bar may turn by more than 22.5 degrees.
  void SetAngularCriterion(unsigned char on);
  // Keeps which point became which, for ReadImage.
  void EnableGeometryMapping();

  // After a run: the edge or wire in the place of the input's one; itself when it did not change. The lists, which may
  // be null, get the ranks of points of the old edge, and the ranks that they have on the new one.
  ZEOCell* ReadImage(ZEOCell& cell, ZEORawCollint* inputRanks = nullptr, ZEORawCollint* outputRanks = nullptr) const;
  ZEOWire* ReadImage(ZEOWire& wire) const;
};

// Null unless the body is polyhedral and made of wires alone.
ZEO_OPERATORS_API ZEOQDPolyWireOptimizerTopOper* ZEOCreatePolyWireOptimizerTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData,
                                                                                   ZEOBody* wireBody);
