#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolySplitVolumeTopExt;

// Cuts volumes by a shell, a body or an infinite plane, and keeps the pieces on one side or all of them. What the
// splitter doesn't cut stays whole, on both sides, unless `SetSelectionMode` says otherwise; but a volume that touches
// one that is cut lies on one side.
class ZEO_OPERATORS_API ZEOQDPolySplitVolumeTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySplitVolumeTopOper, ZEOQDPolyTopOperator, ZEOQDPolySplitVolumeTopExt)

  // The journal also tells which cells of the splitter are modified or deleted.
  void EnableCopyModeForCutting();
  // Only these volumes, or volumes with these faces, are cut.
  void SetListOfSpecCellsToDivide(const ZEOListPtrZEOCell& cells);
  // What becomes of lumps that nothing cuts, on either side: they stay, as at first, they go, or those on the side that
  // is kept stay.
  void SetSelectionMode(ZEODynSelectionMode mode);
  // The cells tell what goes and what stays: of the pieces on the side, or of all when both sides are kept.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
  // Faces that lie inside the matter stay, and so do those of the splitter between two pieces.
  void DisableSimplifMode();
  // Recorded, without effect.
  void DisableOperandsPersistency();

  // Of the last run: whether the splitter cut something off.
  unsigned char GetCutVolumeDiagnosis() const;
  // Appends the cells of the lumps that nothing cuts.
  void GetUnknownPositionCells(ZEOListPtrZEOCell& cells) const;
};

// The positive side is where the oriented normals of the splitter point; no other value than the three keeps anything
// of what is cut. Bodies that are not polyhedral must be straight; in place of the splitter an infinite plane will do.
// Null otherwise.
ZEO_OPERATORS_API ZEOQDPolySplitVolumeTopOper* ZEOCreatePolySplitVolumeTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* volume,
                                                                               ZEOBody* splitter, ZEODynSplitType side);
