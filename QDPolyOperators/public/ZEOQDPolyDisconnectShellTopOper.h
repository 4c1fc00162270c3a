#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOQDPolyDisconnectShellTopExt;

// Cuts shells along wires that lie on them, and keeps all pieces. For a volume, it cuts the skin.
//
// The packs of the last run are the connected parts between the cuts, numbered from 1. Side 1 of a wire is its left,
// seen from the tip of the shell's oriented normal, and -1 its right. A pack on both sides of wires has side 0, and one
// that no wire bounds has side 2.
class ZEO_OPERATORS_API ZEOQDPolyDisconnectShellTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDisconnectShellTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDisconnectShellTopExt)

  // These request what the run computes besides the result.
  void ActivateMapping();
  void ActivateCellPacks(bool computePackSides);
  // The journal also reports the new edges inside the shells.
  void ReportInternalEdges();
  // Sets the distance up to which cells count as lying on a wire; the resolution of the factory by default.
  void SetContactThreshold(double threshold);

  // Returns a map from the edges of the cuts to those of the wires.
  void GetBackwardMapOfDisconnectingEdges(ZEOMapOfPtrToPtr& map) const;
  // Returns the cells pack by pack, with their orientations there, the pack of each cell, and the side of each.
  void GetSeparateLists(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations, ZEORawCollint& packs,
                        ZEORawCollint* sides = nullptr) const;
  // Appends the cells pack by pack, with their orientations, the number of cells and the side of each pack, and the
  // edges and vertices of the cuts with those of the wires from which they come.
  void GetAllOutputList(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations, ZEORawCollint& cellsPerPack,
                        ZEORawCollint& packSides, ZEOListPtrZEOCell& resultEdges, ZEOListPtrZEOCell& sourceEdges) const;
};

// Returns null unless the body holds only polyhedral shells or volumes, and the other one wires that are polyhedral or
// straight.
ZEO_OPERATORS_API ZEOQDPolyDisconnectShellTopOper* ZEOCreatePolyDisconnectShellTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody* body, ZEOBody* wires);
