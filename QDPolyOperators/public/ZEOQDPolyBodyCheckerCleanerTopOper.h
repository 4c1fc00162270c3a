#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOGeoPolyBody;
class ZEOMapOfPtrToPtr;
class ZEOQDPolyBodyCheckerCleanerTopExt;

// Checks a polyhedral body and repairs an invalid one. If only the domains are wrong, the cells are put into new ones;
// otherwise the meshes are healed. A valid body has no result.
class ZEO_OPERATORS_API ZEOQDPolyBodyCheckerCleanerTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyCheckerCleanerTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyCheckerCleanerTopExt)

  // Switches healing on (the default) or off. Without it, the run fails for a body with invalid meshes, with an error
  // that names their faults.
  void DoCleaner(unsigned char on);
  // Sets how far the meshes may deviate from the geometry that they represent.
  void SetConversionSAG(double sag);
  // A solid that can't be closed becomes a skin.
  void EnableSolidRemoval();
  // The journal also reports volumes.
  void EnableVolumeJournalMode();
  // These set how the polyhedral bodies below are made: with references to canonical surfaces and curves, and how the
  // triangles of free shells are oriented, see ZEOQDPolyBodyAdapter.
  void EnableCanonicityOnPolyBody();
  void SetMeshOriVsSurfacicShell(short orientation);

  // These return the anomalies that the check found and that no run has repaired since, with a reference for the caller
  // on each.
  void GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const;
  void GetWarnings(ZEOListPtrZEOQDPolyAnomaly& warnings) const;

  // These return the polyhedral bodies of the operand and of a healed result, or null if there are none. They belong to
  // the caller once requested.
  ZEOGeoPolyBody* GetGeoPolyBodyOperand();
  ZEOGeoPolyBody* GetGeoPolyBodyOutput();
  // Returns which cells of the operand correspond to which cells of the healed polyhedral body or, if nothing was
  // healed, of the operand's polyhedral body, see ZEOQDPolyCounterparts. The first map leads from a cell, the second
  // one from a polyhedral cell.
  void GetMapsOfCellsToListOfCells(ZEOMapOfPtrToPtr& cells, ZEOMapOfPtrToPtr& polyCells) const;
};

// Returns null if the body isn't polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyCheckerCleanerTopOper* ZEOCreatePolyBodyCheckerCleanerTopOper(ZEOGeoFactory* factory,
                                                                                             ZEOTopData* topData,
                                                                                             ZEOBody* body);
