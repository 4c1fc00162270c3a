#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyWireOptimizerTopExt;

// Removes the points of a wire body that carry no shape: the ends of bars that are shorter than the resolution, and
// points inside runs of collinear bars. The ends of edges are kept. If nothing changes, the result is the input body
// itself.
class ZEO_OPERATORS_API ZEOQDPolyWireOptimizerTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyWireOptimizerTopOper, ZEOQDPolyTopOperator, ZEOQDPolyWireOptimizerTopExt)

  // Sets how far removed points may lie from the new bars. The new edges then refer to no support. The resolution
  // applies if the deviation isn't positive.
  void SetChordalDeviation(double deviation);
  // Uses the large resolution in place of the resolution, unless a chordal deviation is set.
  void EnableHighTolerance();
  // Limits the angle by which a bar may turn to 22.5 degrees.
  void SetAngularCriterion(unsigned char on);
  // Records which point was replaced by which, for `ReadImage`.
  void EnableGeometryMapping();

  // After a run, returns the edge or wire that replaces a cell of the input, which is the cell itself if it didn't
  // change. The lists, which may be null, receive the ranks of points of the old edge, and their ranks on the new one.
  ZEOCell* ReadImage(ZEOCell& cell, ZEORawCollint* inputRanks = nullptr, ZEORawCollint* outputRanks = nullptr) const;
  ZEOWire* ReadImage(ZEOWire& wire) const;
};

// Returns null unless the body is polyhedral and made of wires alone.
ZEO_OPERATORS_API ZEOQDPolyWireOptimizerTopOper* ZEOCreatePolyWireOptimizerTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData,
                                                                                   ZEOBody* wireBody);
