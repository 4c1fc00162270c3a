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
// and vertices inside faces. A cell that contains such a domain is called a full cell.
class ZEO_OPERATORS_API ZEOQDPolyFullCellInBodyTools {
 public:
  ZEOQDPolyFullCellInBodyTools(ZEOBody& body, ZEOSoftwareConfiguration* configuration);

  // Adds a source of the body. Inner domains that also lie inside a cell of a source are linked, and so are those that
  // the body uses elsewhere. Linked domains aren't removed.
  void AddSourceBodyOfBodyToCheck(const ZEOBody* source);

  // Gets the inner domains, the cells in which they lie, and whether they are linked, in parallel lists. Returns
  // whether there are any.
  unsigned char RetrieveFullCellsInBody(ZEOListPtrZEODomain& domains, ZEOListPtrZEOCell& cells,
                                        ZEORawCollint* links = nullptr) const;
  // Removes the inner domains up to that dimension from the body. Returns 1 if it has no full cells.
  HRESULT CleanUselessFullCells(int maxDimension);
  // Removes the inner domains from a copy of the body, which shares all other cells with it. `originals` leads from the
  // copy's new cells to those of the body. `cleaned` is the body itself if nothing is removed. Returns false and null
  // if the body has no full cells, or if the copy fails.
  unsigned char CleanFullCellsInBody(ZEOBody*& cleaned, ZEOListPtrZEODomain& removed, ZEOMapOfPtrToPtr& originals);

  using Faces = ZEOQDPolyOrientedCells;
  // Gets the faces around the matter of each lump, and those of free shells, with their orientations there, and the
  // faces inside the matter: with 2 between two volumes, with 1 within one volume. Returns how many there are in all.
  int GetAllFaces(Faces& boundary, Faces& inner, Faces& surface) const;

  // Gets for each domain of other bodies the lump of this body in whose matter it lies, or null. Returns 1 if a domain
  // lies in none. The domains must not cross the skin of the body. If the body has no lumps, returns 1 and an empty
  // list.
  HRESULT RetrieveLumpsContainingForeignDomains(const ZEOListPtrZEODomain& domains, ZEOListPtrZEODomain& lumps) const;

 private:
  struct FullCell {
    ZEOCell* cell;
    ZEODomain* domain;  // the one inside the cell
    bool isLinked;
  };
  using FullCells = std::vector<FullCell>;
  FullCells FindFullCells() const;
  void CheckFullCellsInLump(const ZEODomain& lump, FullCells& found) const;
  // Skips faces that were visited before.
  void CheckFullCellsInShell(const ZEODomain& shell, ZEOSetOfPtr& visited, FullCells& found) const;
  bool CheckLinkCellsInBody(const ZEODomain& domain) const;
  bool IsInsideCellOfSources(const ZEOCell& cell) const;
  bool IsUsedBySources(const ZEOCell& cell) const;
  static void RetrieveAllFaces(const ZEODomain& lump, Faces& boundary, Faces& inner);

  ZEOBody& _Body;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
  std::unordered_set<const ZEOTopObject*> _Sources;
};
