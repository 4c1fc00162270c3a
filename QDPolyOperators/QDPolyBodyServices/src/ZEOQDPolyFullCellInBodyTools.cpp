/*
 * Finds cells of a body that contain domains in their inside, such as a sheet in a volume or a
 * wire in a face, and can remove these contents. FindFullCells descends from lumps and shells and
 * supplies the list from which both the retrieval and the cleaning start. Source bodies have to be
 * added before, as they decide which contents count as linked and must stay. CleanUselessFullCells
 * changes the body itself, while CleanFullCellsInBody works on a duplicate. The other public
 * methods sort the faces by their role and find the lumps around foreign domains.
 */
#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"

#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyDomainNesting.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralMathematics/ZEOBoxNesting.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"

namespace {

// Returns whether the cell is on both sides of the domain, or all around it.
bool IsInside(const ZEODomain& domain, short location, const ZEOCell& cell) {
  // A wire in a volume has 1 < 2 and is inside whatever its location says. A shell in a volume has
  // 2 < 2, which is false, so its location decides whether it is a boundary or a sheet.
  return location == ZEOLocationInside || domain.GetDimension() < cell.GetDimension() - 1;
}

// Returns the first shell of a lump, which shows where the lump lies. Returns any other domain itself.
const ZEODomain& GetSkin(const ZEODomain& domain) {
  ZEOListPtrZEODomain shells;
  if (domain.GetDimension() == 3) domain.GetDomains(shells, 2);
  // Lists count from 1. A lump for which no shell is found is returned itself.
  return shells.Size() > 0 ? *shells[1] : domain;
}

}  // namespace

ZEOQDPolyFullCellInBodyTools::ZEOQDPolyFullCellInBodyTools(ZEOBody& body, ZEOSoftwareConfiguration* configuration)
    : _Body(body), _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

void ZEOQDPolyFullCellInBodyTools::AddSourceBodyOfBodyToCheck(const ZEOBody* source) {
  if (source) _Sources.insert(source);
}

// ---------------------------------------------------------------------------------------------------------------------
// Finding full cells

unsigned char ZEOQDPolyFullCellInBodyTools::RetrieveFullCellsInBody(ZEOListPtrZEODomain& domains,
                                                                    ZEOListPtrZEOCell& cells,
                                                                    ZEORawCollint* links) const {
  domains.RemoveAll();
  cells.RemoveAll();
  if (links) links->RemoveAll();
  // Entry i of `domains`, `cells` and `links` describes the same finding, so the lists must grow
  // together.
  for (const FullCell& full : FindFullCells()) {
    domains.Append(full.domain);
    cells.Append(full.cell);
    if (links) links->Append(full.isLinked);
  }
  return domains.Size() > 0;
}

ZEOQDPolyFullCellInBodyTools::FullCells ZEOQDPolyFullCellInBodyTools::FindFullCells() const {
  FullCells found;
  for (const ZEODomain* domain : _Body.GetDomains()) {
    ZEOSetOfPtr visited;
    if (domain->GetDimension() == 3) CheckFullCellsInLump(*domain, found);
    if (domain->GetDimension() == 2) CheckFullCellsInShell(*domain, visited, found);
  }
  return found;
}

void ZEOQDPolyFullCellInBodyTools::CheckFullCellsInLump(const ZEODomain& lump, FullCells& found) const {
  // Shared by all volumes of the lump, so that a face between two of them is searched once.
  ZEOSetOfPtr visited;
  for (ZEOCell* volume : lump.GetOrientedCells()) {
    for (const auto& [domain, location] : volume->GetLocatedDomains()) {
      if (IsInside(*domain, location, *volume)) {
        // Contents of a volume are listed as unlinked without a check, and their own faces aren't
        // searched.
        found.push_back({volume, domain, false});
      } else {
        CheckFullCellsInShell(*domain, visited, found);
      }
    }
  }
}

void ZEOQDPolyFullCellInBodyTools::CheckFullCellsInShell(const ZEODomain& shell, ZEOSetOfPtr& visited,
                                                         FullCells& found) const {
  for (ZEOCell* face : shell.GetOrientedCells()) {
    if (visited.Insert(face) != S_OK) continue;
    for (const auto& [domain, location] : face->GetLocatedDomains()) {
      if (IsInside(*domain, location, *face)) found.push_back({face, domain, CheckLinkCellsInBody(*domain)});
    }
  }
}

bool ZEOQDPolyFullCellInBodyTools::CheckLinkCellsInBody(const ZEODomain& domain) const {
  for (const ZEOCell* cell : domain.GetOrientedCells()) {
    // The domain itself accounts for one use, so a second one means that something else in the
    // body shares the cell.
    if (_Body.GetNbUses(*cell) > 1 || IsInsideCellOfSources(*cell)) return true;
  }
  return false;
}

// Returns whether the cell lies inside a cell of the sources. An edge on the border of a sheet that only touches a face
// doesn't.
bool ZEOQDPolyFullCellInBodyTools::IsInsideCellOfSources(const ZEOCell& cell) const {
  for (const ZEOCellUse& use : cell.GetUses()) {
    for (const ZEODomainUse& above : use.domain->GetHolders()) {
      const auto* holder = ZEOKVXCast<ZEOCell>(above.holder);
      // The holder must have the cell in its inside and also belong to a source. A holder that is
      // a body fails the cast and is skipped.
      if (holder && IsInside(*use.domain, static_cast<short>(above.location), *holder) && IsUsedBySources(*holder)) {
        return true;
      }
    }
  }
  return false;
}

// Searches upwards from the cell, since there may be thousands of sources.
bool ZEOQDPolyFullCellInBodyTools::IsUsedBySources(const ZEOCell& cell) const {
  for (const ZEOCellUse& use : cell.GetUses()) {
    for (const ZEODomainUse& above : use.domain->GetHolders()) {
      const auto* holder = ZEOKVXCast<ZEOCell>(above.holder);
      // Climbs from cell to domain to holder, for example from an edge to a face, a volume and
      // finally a body, where the recursion ends with the lookup in _Sources.
      if (holder ? IsUsedBySources(*holder) : _Sources.contains(above.holder)) return true;
    }
  }
  return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// Removing their contents

HRESULT ZEOQDPolyFullCellInBodyTools::CleanUselessFullCells(int maxDimension) {
  // The list is complete before the first removal, so the search never walks over a body that is
  // being changed.
  const FullCells found = FindFullCells();
  for (const auto& [cell, domain, isLinked] : found) {
    if (!isLinked && domain->GetDimension() <= maxDimension) cell->RemoveDomain(*domain, 1);
  }
  // S_OK tells that full cells exist, even if all were linked or above maxDimension and nothing
  // was removed.
  return found.empty() ? S_FALSE : S_OK;
}

unsigned char ZEOQDPolyFullCellInBodyTools::CleanFullCellsInBody(ZEOBody*& cleaned, ZEOListPtrZEODomain& removed,
                                                                 ZEOMapOfPtrToPtr& originals) {
  cleaned = nullptr;
  removed.RemoveAll();
  FullCells found = FindFullCells();
  if (found.empty()) return 0;
  std::erase_if(found, [](const FullCell& full) { return full.isLinked; });
  if (found.empty()) {
    // With linked contents alone there is nothing to remove, and the caller gets the original
    // body, not a copy. It must compare the pointers before it disposes of the result.
    cleaned = &_Body;
    return 1;
  }
  cleaned = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Body);
  if (!cleaned) return 0;
  for (const FullCell& full : found) full.cell->Touch(_Body);
  const ZEORef<ZEOBodyDuplicator> duplicator(cleaned->CreateDuplicator(_Body, ZEOTopData(_SoftwareConfig.Get())));
  if (duplicator->Run() == 0) {  // 0 is a failure here
    // Clears the caller's pointer as well, so that it doesn't refer to the removed body.
    _Body.GetContainer()->Remove(std::exchange(cleaned, nullptr));
    return 0;
  }
  for (const FullCell& full : found) {
    auto* image = ZEOKVXCast<ZEOCell>(duplicator->GetImage(*full.cell));
    // Removes the image of the domain from the image of the cell. A failed removal is left out of
    // both lists, but the function still returns 1.
    if (image->RemoveDomain(*ZEOKVXCast<ZEODomain>(duplicator->GetImage(*full.domain)), 1) != S_OK) continue;
    removed.Append(full.domain);
    originals.Set(image, full.cell);
  }
  return 1;
}

// ---------------------------------------------------------------------------------------------------------------------
// Faces and lumps

int ZEOQDPolyFullCellInBodyTools::GetAllFaces(Faces& boundary, Faces& inner, Faces& surface) const {
  boundary = inner = surface = Faces();
  for (const ZEODomain* domain : _Body.GetDomains()) {
    if (domain->GetDimension() == 2) surface.Append(*domain);
    // Runs once per lump, and the calls add to the same two lists.
    if (domain->GetDimension() == 3) RetrieveAllFaces(*domain, boundary, inner);
  }
  return boundary.cells.Size() + inner.cells.Size() + surface.cells.Size();
}

void ZEOQDPolyFullCellInBodyTools::RetrieveAllFaces(const ZEODomain& lump, Faces& boundary, Faces& inner) {
  Faces around;
  for (const ZEOCell* volume : lump.GetOrientedCells()) {
    for (const auto& [shell, location] : volume->GetLocatedDomains()) {
      if (shell->GetDimension() != 2) continue;
      if (location != ZEOLocationInside) {
        around.Append(*shell);
        continue;
      }
      for (ZEOCell* bound : shell->GetOrientedCells()) inner.Append(*bound, 1);
    }
  }
  ZEOMapOfPtrToInt nbVolumes;
  // Counts how often a face bounds a volume of the lump; this relies on Get returning 0 for a face
  // that isn't in the map.
  for (const ZEOCell* face : around.cells) nbVolumes.Set(face, nbVolumes.Get(face) + 1);
  for (int i = 1; i <= around.cells.Size(); ++i) {
    ZEOCell* face = around.cells[i];
    const int count = nbVolumes.Get(face);
    // A face listed once is on the outside and keeps its orientation. One listed at places 3 and 7
    // has count 2 at place 3 and becomes inner with the value 2, unlike faces of inner shells,
    // which get 1; at place 7 its count is 0 and it is skipped.
    if (count == 1) boundary.Append(*face, around.orientations[i]);
    if (count == 2) inner.Append(*face, 2);
    nbVolumes.Set(face, 0);  // a face between two volumes is listed twice
  }
}

HRESULT ZEOQDPolyFullCellInBodyTools::RetrieveLumpsContainingForeignDomains(const ZEOListPtrZEODomain& domains,
                                                                            ZEOListPtrZEODomain& lumps) const {
  lumps.RemoveAll();
  if (!ZEOQDPolyArePolyhedral(&_Body, domains)) return E_FAIL;
  const double resolution = _Body.GetContainer()->GetTolerance().GetResolution();
  ZEOQDPolyDomainNesting nesting(resolution);
  const ZEOListPtrZEODomain lumpsOfBody = _Body.GetDomains(3);
  if (lumpsOfBody.Size() == 0) return S_FALSE;
  std::vector<ZEOMathBox> boxes;
  for (const ZEODomain* lump : lumpsOfBody) {
    Faces boundary, inner;
    RetrieveAllFaces(*lump, boundary, inner);
    // The lumps must be added before the domains and in this order, since isAround uses the index
    // of a box as the number of the boundary in `nesting`.
    boxes.push_back(nesting.GetBox(nesting.AddFaces(boundary.cells, boundary.orientations)));
  }

  // A boundary includes its voids and encloses only the matter, so no point is inside two of them. A domain that lies
  // on a boundary is inside none.
  const ZEOBoxNesting tree(std::move(boxes), resolution);
  for (const ZEODomain* domain : domains) {
    const int skin = nesting.AddDomain(GetSkin(*domain));
    const auto isAround = [&](int lump) { return nesting.IsEnclosing({{lump, 1}}, skin) == S_OK; };
    // The index counts from 0 and the list from 1, hence + 1. The last callback can always return
    // false, as no two boundaries enclose the same point and there is nothing to rank.
    lumps.Append(
        lumpsOfBody.Get(tree.FindInnermost(nesting.GetBox(skin), isAround, [](int, int) { return false; }) + 1));
  }
  // `lumps` has one entry per domain, in the same order; a null entry stands for a domain that no
  // lump contains and turns the result into S_FALSE.
  return lumps.Locate(nullptr) ? S_FALSE : S_OK;
}
