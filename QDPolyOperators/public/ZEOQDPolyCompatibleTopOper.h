#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyCompatibleTopExt;

// Overlays shells and solids, so that they share cells where they meet. The result holds the pieces of all of them;
// pieces of shells are reversed where necessary to agree with their neighbours. If surfaces are only meant to divide
// volumes, for example into blocks to be meshed, use ZEOQDPolyPartitioningTopOper, which leaves out what stands
// outside.
class ZEO_OPERATORS_API ZEOQDPolyCompatibleTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyCompatibleTopOper, ZEOQDPolyTopOperator, ZEOQDPolyCompatibleTopExt)

  // Sets the distance up to which cells are merged; the resolution by default.
  void SetTolerance(double tolerance);
  // Merges volumes that touch, and removes the walls in them.
  void EnableVolumicSimplifMode();
  // Makes a volume of every bounded region, even if it lies in none of the bodies, such as a space between walls that
  // cross or end on each other.
  void RequestSpaceFillingWithVolumes();
  // Sets which cells the journal reports, whatever the bodies are. Volumes can't be switched off again.
  void SetCellsJournalExpected(unsigned char volumes, unsigned char edges, unsigned char vertices);
  void SetVolumeJournalMode(unsigned char on);
  unsigned char GetVolumeJournalMode() const;
};

// For bodies of faces or volumes; wires that lie in one body with these are included. With a context body, there may
// also be infinite planes: they are cut off around it, and pieces that reach as far as that are left out. Returns null
// for an empty list, for other bodies, and for planes alone.
ZEO_OPERATORS_API ZEOQDPolyCompatibleTopOper* ZEOCreatePolyCompatibleTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData,
                                                                             const ZEOListPtrZEOBody& bodies,
                                                                             ZEOBody* context);
