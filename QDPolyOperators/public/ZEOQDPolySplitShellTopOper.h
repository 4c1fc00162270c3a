#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolySplitShellTopExt;

// Cuts shells by shells, by wires that lie on them, or by an infinite plane, and keeps one side. For a volume, it takes
// the faces. If the splitter cuts some of the shells, the others are kept whole, on either side, unless
// `SetKeepHalfSpaceMode` is on; so are those in which the splitter ends. If it cuts none, the run fails.
class ZEO_OPERATORS_API ZEOQDPolySplitShellTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySplitShellTopOper, ZEOQDPolyTopOperator, ZEOQDPolySplitShellTopExt)

  // Allows a splitter that ends inside the body: its cut is extended to the border.
  void SetExtrapolationMode(unsigned char on);
  // Of the shells that an infinite plane doesn't cut, only those on the side to keep remain. What lies in the plane is
  // on side 1, and isn't separated from parts beside it on that side.
  void SetKeepHalfSpaceMode(unsigned char on);
  // Lays the result down on the splitter.
  void SetLyingOnMode(unsigned char on);
  // Removes shells that nothing cuts.
  void SetUntouchedDomainsRemoveMode(unsigned char on);
  // The pieces to remove and to keep are chosen by these cells: among the pieces on the side to keep, or among all if
  // both sides are kept.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
  // Sets the distance up to which cells count as lying on the splitter; the resolution of the factory by default.
  void SetContactThreshold(double threshold);
  // Is recorded, but has no effect.
  void DisableOperandsPersistency();
};

// Side 1 is where the oriented normals of the splitter point, or the left of its wires, seen from the tips of the
// body's normals; -1 is the other side; 0 keeps both. Parts that lie on the splitter are separated from the parts
// beside them.
//
// Body and splitter are polyhedral. One of them may be an infinite plane instead, and the splitter also an exact body
// with straight edges and planar faces. Returns null for other bodies.
ZEO_OPERATORS_API ZEOQDPolySplitShellTopOper* ZEOCreatePolySplitShellTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* body,
                                                                             ZEOBody* splitter, short side);
// Does the same as ZEOCreatePolySplitShellTopOper. It doesn't switch extrapolation on: call `SetExtrapolationMode`.
ZEO_OPERATORS_API ZEOQDPolySplitShellTopOper* ZEOCreatePolySplitShellWithExtrapolTopOper(ZEOGeoFactory* factory,
                                                                                         ZEOTopData* topData,
                                                                                         ZEOBody* body,
                                                                                         ZEOBody* splitter, short side);
