#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolySplitShellTopExt;

// Cuts shells by shells, by wires that lie on them, or by an infinite plane, and keeps one side. Of a volume it takes
// the faces. When the splitter cuts some of the shells, the others stay whole, on both sides, unless
// `SetKeepHalfSpaceMode` says otherwise; also those inside which it ends. When it cuts none, the run fails.
class ZEO_OPERATORS_API ZEOQDPolySplitShellTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySplitShellTopOper, ZEOQDPolyTopOperator, ZEOQDPolySplitShellTopExt)

  // The splitter may end inside the body: its cut goes on to the border.
  void SetExtrapolationMode(unsigned char on);
  // An infinite plane that misses the body, or some of its shells, keeps those on its side.
  void SetKeepHalfSpaceMode(unsigned char on);
  // The result can be laid down on the splitter.
  void SetLyingOnMode(unsigned char on);
  // Shells that nothing cuts leave the result.
  void SetUntouchedDomainsRemoveMode(unsigned char on);
  // The cells tell what goes and what stays: of the pieces on the side, or of all when both sides are kept.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
  // What lies nearer to the splitter lies on it; the resolution of the factory unless set.
  void SetContactThreshold(double threshold);
  // Recorded, without effect.
  void DisableOperandsPersistency();
};

// Side 1 is where the oriented normals of the splitter point, or the left of its wires, seen from the tips of the
// body's normals; -1 is the other one; 0 keeps both. What lies on the splitter is parted from what lies beside it.
//
// Body and splitter are polyhedral. In place of one of them an infinite plane will do; in place of the splitter also an
// exact body with straight edges and flat faces. Null otherwise.
ZEO_OPERATORS_API ZEOQDPolySplitShellTopOper* ZEOCreatePolySplitShellTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* body,
                                                                             ZEOBody* splitter, short side);
// The same, by the name under which callers of SetExtrapolationMode look for it.
ZEO_OPERATORS_API ZEOQDPolySplitShellTopOper* ZEOCreatePolySplitShellWithExtrapolTopOper(ZEOGeoFactory* factory,
                                                                                         ZEOTopData* topData,
                                                                                         ZEOBody* body,
                                                                                         ZEOBody* splitter, short side);
