#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyPartitioningTopExt;

// Where a cell of the result comes from, and which bodies cut it off there.
struct ZEOQDPolyPartitioningCellFiliation {
  ZEOCell* resultCell = nullptr;
  ZEOCell* sourceCell = nullptr;  // null if it comes from none
  // Each body is listed once: for a volume those that bound it; for a face all that separated it from other pieces, one
  // after the other.
  ZEOListPtrZEOBody dividingBodies;
  // The side of each dividing body on which the cell lies: 1 where its oriented normals point, -1 on the other side, 2
  // on both sides, 0 unknown.
  ZEORawCollint sides;
};

// Divides the volumes of a body by surfaces, or its faces by surfaces or wires. The result holds the whole body. A part
// of a surface that ends inside a volume stays there as a wall.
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

  // Divides only these volumes or faces.
  void SetListOfSpecCellsToDivide(const ZEOListPtrZEOCell& cells);
  // Divides this volume by its own bodies. Returns 0.
  unsigned char AddCellToDivide(ZEOCell* cell, const ZEOListPtrZEOBody& dividingBodies);

  // Requests the filiation of the cells that the run divides. Returns 1.
  unsigned char EnableResultCellsFiliationInfoRequest();
  // Returns the filiation of a cell, with parallel lists. All outputs are empty if nothing is known of the cell. The
  // return value is 0.
  HRESULT GetFiliationInfoFromResultCell(ZEOCell* resultCell, ZEOCell*& sourceCell, ZEOListPtrZEOBody& dividingBodies,
                                         ZEORawCollint& sides) const;
  // Appends all cells and the ZEOQDPolyPartitioningCellFiliation of each. These live until the operator runs again or
  // is deleted.
  void GetResultCellsAndFiliation(ZEOListPtrZEOCell& cells, ZEORawCollPV& filiations) const;

  // These are recorded, but the run doesn't use them.
  void SetExtrapolationMode(ZEODynExtrapolationMode mode);
  void SetExtrapolationLimit(ZEODynExtrapolationLimit limit);
  void SetImprintFollowUpMode(unsigned char on);
  void SetProjectionMode(unsigned char on);
};

// The body is polyhedral, and all its domains have the same dimension, 2 or 3. The dividing bodies are polyhedral or
// straight, and all have one dimension, up to 2. Returns null for other bodies.
ZEO_OPERATORS_API ZEOQDPolyPartitioningTopOper* ZEOCreatePolyPartitioningTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, const ZEOListPtrZEOBody& dividingBodies);
