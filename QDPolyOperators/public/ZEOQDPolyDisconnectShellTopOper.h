#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOQDPolyDisconnectShellTopExt;

// Cuts shells along wires that lie on them and keeps all pieces. Of a volume it cuts the skin.
//
// The packs of the last run are what hangs together between the cuts. They count from 1. Side 1 of a wire is its left,
// seen from the tip of the shell's oriented normal, -1 its right. A pack on both has side 0, one that no wire bounds 2.
class ZEO_OPERATORS_API ZEOQDPolyDisconnectShellTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDisconnectShellTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDisconnectShellTopExt)

  // What the run works out beside the result.
  void ActivateMapping();
  void ActivateCellPacks(bool computePackSides);
  // The journal names the new edges inside the shells, too.
  void ReportInternalEdges();
  // What lies nearer to a wire lies on it; the resolution of the factory unless set.
  void SetContactThreshold(double threshold);

  // From the edges of the cuts to those of the wires.
  void GetBackwardMapOfDisconnectingEdges(ZEOMapOfPtrToPtr& map) const;
  // The cells pack by pack with their orientations there, the pack of each, and its side.
  void GetSeparateLists(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations, ZEORawCollint& packs,
                        ZEORawCollint* sides = nullptr) const;
  // Appends the same, with the number of cells and the side of each pack, and the edges and vertices of the cuts with
  // those of the wires.
  void GetAllOutputList(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations, ZEORawCollint& cellsPerPack,
                        ZEORawCollint& packSides, ZEOListPtrZEOCell& resultEdges, ZEOListPtrZEOCell& sourceEdges) const;
};

// Null unless the body holds polyhedral shells or volumes alone, and the other one wires that are polyhedral or
// straight.
ZEO_OPERATORS_API ZEOQDPolyDisconnectShellTopOper* ZEOCreatePolyDisconnectShellTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody* body, ZEOBody* wires);
