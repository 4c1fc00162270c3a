#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolySplitVolumeTopExt;

// Cuts volumes by a shell, a body or an infinite plane, and keeps the pieces on one side or all of them. Volumes that
// the splitter doesn't cut are kept whole, on either side, unless `SetSelectionMode` says otherwise. A volume that
// touches one that is cut always lies on one side.
class ZEO_OPERATORS_API ZEOQDPolySplitVolumeTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySplitVolumeTopOper, ZEOQDPolyTopOperator, ZEOQDPolySplitVolumeTopExt)

  // The journal also reports the cells of the splitter that are modified or deleted.
  void EnableCopyModeForCutting();
  // Cuts only these volumes, or the volumes with these faces.
  void SetListOfSpecCellsToDivide(const ZEOListPtrZEOCell& cells);
  // Sets what happens to lumps that nothing cuts: all are kept (the default), all are removed, or only those on the
  // side to keep are kept.
  void SetSelectionMode(ZEODynSelectionMode mode);
  // The pieces to remove and to keep are chosen by these cells: among the pieces on the side to keep, or among all if
  // both sides are kept.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
  // Keeps faces that lie inside the matter, also those of the splitter between two pieces.
  void DisableSimplifMode();
  // Is recorded, but has no effect.
  void DisableOperandsPersistency();

  // Returns whether the splitter cut something off in the last run.
  unsigned char GetCutVolumeDiagnosis() const;
  // Appends the cells of the lumps that nothing cuts.
  void GetUnknownPositionCells(ZEOListPtrZEOCell& cells) const;
};

// The positive side is where the oriented normals of the splitter point. With any value other than the three of the
// enumeration, nothing is kept of what is cut. Bodies that aren't polyhedral must have straight edges and planar faces;
// the splitter may also be an infinite plane. Returns null for other bodies.
ZEO_OPERATORS_API ZEOQDPolySplitVolumeTopOper* ZEOCreatePolySplitVolumeTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* volume,
                                                                               ZEOBody* splitter, ZEODynSplitType side);
