#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyCompatibleTopExt;

// Lays shells and solids over each other, so that they share cells where they meet. The result holds the pieces of all
// of them; those of shells are turned where they must to agree with their neighbours. Where surfaces only divide
// volumes, as into blocks to be meshed, ZEOQDPolyPartitioningTopOper leaves out what stands outside.
class ZEO_OPERATORS_API ZEOQDPolyCompatibleTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyCompatibleTopOper, ZEOQDPolyTopOperator, ZEOQDPolyCompatibleTopExt)

  // What lies nearer becomes common; the resolution at first.
  void SetTolerance(double tolerance);
  // Volumes that touch become one, and no walls stay in them.
  void EnableVolumicSimplifMode();
  // Every bounded region becomes a volume, also those in no body: rooms between walls that cross and end on each other
  // anywhere.
  void RequestSpaceFillingWithVolumes();
  // Cells that the journal names whatever the bodies are. Volumes, once wanted, stay so.
  void SetCellsJournalExpected(unsigned char volumes, unsigned char edges, unsigned char vertices);
  void SetVolumeJournalMode(unsigned char on);
  unsigned char GetVolumeJournalMode() const;
};

// Bodies of faces or volumes; wires that lie in one with these come along. With a context body there may be infinite
// planes among them: they are cut off around it, and their pieces that reach so far are left out. Null for an empty
// list, for other bodies, and for planes alone.
ZEO_OPERATORS_API ZEOQDPolyCompatibleTopOper* ZEOCreatePolyCompatibleTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData,
                                                                             const ZEOListPtrZEOBody& bodies,
                                                                             ZEOBody* context);
