#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOGeoPolyBody;
class ZEOMapOfPtrToPtr;
class ZEOQDPolyBodyCheckerCleanerTopExt;

// Checks a polyhedral body and mends an invalid one: puts its cells into new domains when only these are wrong, else
// heals its meshes. A valid body has no result.
class ZEO_OPERATORS_API ZEOQDPolyBodyCheckerCleanerTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyCheckerCleanerTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyCheckerCleanerTopExt)

  // Heals; on unless turned off. Without, a body with wrong meshes is an error that names their faults.
  void DoCleaner(unsigned char on);
  // How far the meshes may lie from what they stand for.
  void SetConversionSAG(double sag);
  // A solid that cannot be closed becomes a skin.
  void EnableSolidRemoval();
  // The journal names volumes too.
  void EnableVolumeJournalMode();
  // For the polyhedral bodies below: canonical supports, and how the triangles of free shells face, see
  // ZEOQDPolyBodyAdapter.
  void EnableCanonicityOnPolyBody();
  void SetMeshOriVsSurfacicShell(short orientation);

  // What the check found and no run has mended since; with a reference for the caller on each.
  void GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const;
  void GetWarnings(ZEOListPtrZEOQDPolyAnomaly& warnings) const;

  // The polyhedral bodies of the operand and of a healed result, null without. They belong to the caller once asked
  // for.
  ZEOGeoPolyBody* GetGeoPolyBodyOperand();
  ZEOGeoPolyBody* GetGeoPolyBodyOutput();
  // How the cells of the operand and those of the healed polyhedral body belong together, else those of the operand's
  // one; see ZEOQDPolyCounterparts. The first map leads from a cell, the second one from a polyhedral cell.
  void GetMapsOfCellsToListOfCells(ZEOMapOfPtrToPtr& cells, ZEOMapOfPtrToPtr& polyCells) const;
};

// Null for a body that is not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyCheckerCleanerTopOper* ZEOCreatePolyBodyCheckerCleanerTopOper(ZEOGeoFactory* factory,
                                                                                             ZEOTopData* topData,
                                                                                             ZEOBody* body);
