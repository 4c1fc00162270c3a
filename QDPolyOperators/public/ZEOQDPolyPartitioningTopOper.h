#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyPartitioningTopExt;

// Where a cell of the result comes from, and what cut it off there.
struct ZEOQDPolyPartitioningCellFiliation {
  ZEOCell* resultCell = nullptr;
  ZEOCell* sourceCell = nullptr;  // null when it comes from none
  // Each once: of a volume those that bound it, of a face all that parted it from others, one body after the other.
  ZEOListPtrZEOBody dividingBodies;
  // On which side of each of them the cell lies: 1 where its oriented normals point, -1 behind them, 2 on both sides, 0
  // unknown.
  ZEORawCollint sides;
};

// Divides the volumes of a body by surfaces, or its faces by surfaces or wires. The result holds the whole body; what
// of a surface ends inside a volume stays there as a wall.
//
//   auto* oper = ZEOCreatePolyPartitioningTopOper(factory, topData, body, {plane});
//   oper->EnableResultCellsFiliationInfoRequest();
//   oper->RunAndGetResult(result, error);
//   for (ZEOCell* volume : result->GetCells(3)) {
//     oper->GetFiliationInfoFromResultCell(volume, source, bodies, sides);
//     …
//   }
class ZEO_OPERATORS_API ZEOQDPolyPartitioningTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPartitioningTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPartitioningTopExt)

  // Only these volumes or faces are divided.
  void SetListOfSpecCellsToDivide(const ZEOListPtrZEOCell& cells);
  // This volume is divided by bodies of its own. Answers 0.
  unsigned char AddCellToDivide(ZEOCell* cell, const ZEOListPtrZEOBody& dividingBodies);

  // The run will tell the filiation of the cells that it divides. Answers 1.
  unsigned char EnableResultCellsFiliationInfoRequest();
  // Lists run parallel. All outputs are empty for a cell of which nothing is known. Answers 0.
  HRESULT GetFiliationInfoFromResultCell(ZEOCell* resultCell, ZEOCell*& sourceCell, ZEOListPtrZEOBody& dividingBodies,
                                         ZEORawCollint& sides) const;
  // Appends all cells with their ZEOQDPolyPartitioningCellFiliation, which live as long as the operator or until it
  // runs again.
  void GetResultCellsAndFiliation(ZEOListPtrZEOCell& cells, ZEORawCollPV& filiations) const;

  // Kept for the record; the run doesn't use them.
  void SetExtrapolationMode(ZEODynExtrapolationMode mode);
  void SetExtrapolationLimit(ZEODynExtrapolationLimit limit);
  void SetImprintFollowUpMode(unsigned char on);
  void SetProjectionMode(unsigned char on);
};

// The body is polyhedral, and all its domains have the same dimension, 2 or 3. The dividing bodies, all of one
// dimension up to 2, are polyhedral or straight. Null otherwise.
ZEO_OPERATORS_API ZEOQDPolyPartitioningTopOper* ZEOCreatePolyPartitioningTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, const ZEOListPtrZEOBody& dividingBodies);
