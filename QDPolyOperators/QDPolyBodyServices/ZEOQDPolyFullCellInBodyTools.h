#pragma once

#include <unordered_set>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOBody;
class ZEOMapOfPtrToPtr;
class ZEOSetOfPtr;
class ZEOTopObject;

// Finds and removes what lies inside the cells of a body: shells, wires and vertices in the matter of volumes, edges
// and vertices inside faces. A cell that holds such a domain is called a full cell.
class ZEO_OPERATORS_API ZEOQDPolyFullCellInBodyTools {
 public:
  ZEOQDPolyFullCellInBodyTools(ZEOBody& body, ZEOSoftwareConfiguration* configuration);

  // What these bodies have inside a cell, too, is linked, and so is what the body itself uses elsewhere. Linked domains
  // stay.
  void AddSourceBodyOfBodyToCheck(const ZEOBody* source);

  // The inner domains, the cells in which they lie, and whether they are linked; lists run parallel. No without any.
  unsigned char RetrieveFullCellsInBody(ZEOListPtrZEODomain& domains, ZEOListPtrZEOCell& cells,
                                        ZEORawCollint* links = nullptr) const;
  // Removes the inner domains up to that dimension from the body. 1 when it has no full cells.
  HRESULT CleanUselessFullCells(int maxDimension);
  // The same in a copy that shares all other cells; the map leads from its new cells to those of the body. The body
  // itself when nothing is removed, null and no when it has no full cells or the copy fails.
  unsigned char CleanFullCellsInBody(ZEOBody*& cleaned, ZEOListPtrZEODomain& removed, ZEOMapOfPtrToPtr& originals);

  using Faces = ZEOQDPolyOrientedCells;
  // The faces around the matter of each lump and those of free shells, with their orientations there; the faces inside
  // the matter, with 2 between two volumes and 1 within one. Answers how many there are.
  int GetAllFaces(Faces& boundary, Faces& inner, Faces& surface) const;

  // The lumps of the body in whose matter domains of other bodies lie, null for those outside; then the answer is 1.
  // The domains must not cross the skin of the body. A body without lumps gives 1 and an empty list.
  HRESULT RetrieveLumpsContainingForeignDomains(const ZEOListPtrZEODomain& domains, ZEOListPtrZEODomain& lumps) const;

 private:
  struct FullCell {
    ZEOCell* cell;
    ZEODomain* domain;  // What lies inside it.
    bool isLinked;
  };
  using FullCells = std::vector<FullCell>;
  FullCells FindFullCells() const;
  void CheckFullCellsInLump(const ZEODomain& lump, FullCells& found) const;
  // Faces that were visited before are left out.
  void CheckFullCellsInShell(const ZEODomain& shell, ZEOSetOfPtr& visited, FullCells& found) const;
  bool CheckLinkCellsInBody(const ZEODomain& domain) const;
  bool IsInsideCellOfSources(const ZEOCell& cell) const;
  bool IsUsedBySources(const ZEOCell& cell) const;
  static void RetrieveAllFaces(const ZEODomain& lump, Faces& boundary, Faces& inner);

  ZEOBody& _Body;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
  std::unordered_set<const ZEOTopObject*> _Sources;
};
