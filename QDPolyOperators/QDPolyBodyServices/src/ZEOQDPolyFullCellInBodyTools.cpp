#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "framework/ZEOQDPolyCreateOperator.h"

namespace {

// Calls `visit` with the domains inside the cell.
template <class Visit>
void ForInnerDomains(const ZEOCell& cell, Visit visit) {
  for (int rank = 1; rank <= cell.GetNbDomains(); ++rank) {
    short location = 0;
    ZEODomain* domain = cell.GetDomain(rank, &location);
    if (location == 2 || domain->GetDimension() < cell.GetDimension() - 1) visit(*domain);
  }
}

}  // namespace

ZEOQDPolyFullCellInBodyTools::ZEOQDPolyFullCellInBodyTools(ZEOBody& body, ZEOSoftwareConfiguration* configuration)
    : _Body(body), _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

unsigned char ZEOQDPolyFullCellInBodyTools::RetrieveFullCellsInBody(ZEOListPtrZEODomain& domains,
                                                                    ZEOListPtrZEOCell& cells,
                                                                    ZEORawCollint* links) const {
  const auto isLinked = [&](const ZEODomain& domain) {
    for (int rank = 1; rank <= domain.GetNbCells(); ++rank) {
      const ZEOCell& cell = *domain.GetCell(rank);
      if (_Body.GetNbUses(cell) > 1 || (_Source && _Source->GetNbUses(cell) > 0)) return true;
    }
    return false;
  };
  domains.RemoveAll();
  cells.RemoveAll();
  if (links) links->RemoveAll();
  for (const int dimension : {3, 2}) {
    ZEOListPtrZEOCell ofBody;
    _Body.GetCells(ofBody, dimension);
    for (ZEOCell* cell : ofBody) {
      ForInnerDomains(*cell, [&](ZEODomain& domain) {
        domains.Append(&domain);
        cells.Append(cell);
        if (links) links->Append(dimension == 2 && isLinked(domain));
      });
    }
  }
  return domains.Size() > 0;
}

HRESULT ZEOQDPolyFullCellInBodyTools::CleanUselessFullCells(int maxDimension) {
  ZEOListPtrZEODomain domains;
  ZEOListPtrZEOCell cells;
  ZEORawCollint links;
  if (!RetrieveFullCellsInBody(domains, cells, &links)) return S_FALSE;
  for (int rank = 1; rank <= domains.Size(); ++rank) {
    if (!links[rank] && domains[rank]->GetDimension() <= maxDimension) cells[rank]->RemoveDomain(*domains[rank], 1);
  }
  return S_OK;
}

unsigned char ZEOQDPolyFullCellInBodyTools::CleanFullCellsInBody(ZEOBody*& cleaned, ZEOListPtrZEODomain& removed,
                                                                 ZEOMapOfPtrToPtr& originals) {
  cleaned = nullptr;
  removed.RemoveAll();
  ZEOListPtrZEODomain domains;
  ZEOListPtrZEOCell cells;
  ZEORawCollint links;
  if (!RetrieveFullCellsInBody(domains, cells, &links)) return 0;
  if (links.Locate(0) == 0) {
    cleaned = &_Body;
    return 1;
  }
  for (int rank = 1; rank <= cells.Size(); ++rank) {
    if (!links[rank]) cells[rank]->Touch(_Body);
  }
  ZEOBody* copy = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Body);
  if (!copy) return 0;
  const ZEORef<ZEOBodyDuplicator> duplicator(copy->CreateDuplicator(_Body, ZEOTopData(_SoftwareConfig.Get())));
  duplicator->SetMode(1);
  if (duplicator->Run() == 0) {
    copy->GetContainer()->Remove(copy);
    return 0;
  }
  for (int rank = 1; rank <= cells.Size(); ++rank) {
    auto* image = ZEOKVXCast<ZEOCell>(duplicator->GetImage(*cells[rank]));
    auto* domain = ZEOKVXCast<ZEODomain>(duplicator->GetImage(*domains[rank]));
    if (links[rank] || image->RemoveDomain(*domain, 1) != S_OK) continue;
    removed.Append(domains[rank]);
    originals.Set(image, cells[rank]);
  }
  cleaned = copy;
  return 1;
}

int ZEOQDPolyFullCellInBodyTools::GetAllFaces(Faces& boundary, Faces& inner, Faces& surface) const {
  boundary = inner = surface = Faces();
  for (int rank = 1; rank <= _Body.GetNbDomains(); ++rank) {
    const ZEODomain& domain = *_Body.GetDomain(rank);
    if (domain.GetDimension() == 2) surface.Append(domain);
    if (domain.GetDimension() == 3) SortFacesOfLump(domain, boundary, inner);
  }
  return boundary.cells.Size() + inner.cells.Size() + surface.cells.Size();
}

void ZEOQDPolyFullCellInBodyTools::Faces::Append(const ZEODomain& shell) {
  for (int rank = 1; rank <= shell.GetNbCells(); ++rank) {
    short orientation = 0;
    ZEOCell* face = shell.GetCell(rank, &orientation);
    Append(face, orientation);
  }
}

void ZEOQDPolyFullCellInBodyTools::SortFacesOfLump(const ZEODomain& lump, Faces& boundary, Faces& inner) {
  Faces around;
  for (int rank = 1; rank <= lump.GetNbCells(); ++rank) {
    const ZEOCell& volume = *lump.GetCell(rank);
    for (int i = 1; i <= volume.GetNbDomains(); ++i) {
      short location = 0;
      const ZEODomain& shell = *volume.GetDomain(i, &location);
      if (shell.GetDimension() != 2) continue;
      if (location != 2) {
        around.Append(shell);
        continue;
      }
      for (int k = 1; k <= shell.GetNbCells(); ++k) inner.Append(shell.GetCell(k), 1);
    }
  }
  ZEOMapOfPtrToInt nbVolumes;
  for (const ZEOCell* face : around.cells) nbVolumes.Set(face, nbVolumes.Get(face) + 1);
  for (int i = 1; i <= around.cells.Size(); ++i) {
    ZEOCell* face = around.cells[i];
    const int count = nbVolumes.Get(face);
    if (count == 1) boundary.Append(face, around.orientations[i]);
    if (count == 2) inner.Append(face, 2);
    nbVolumes.Set(face, 0);  // A face between two volumes comes again.
  }
}

HRESULT ZEOQDPolyFullCellInBodyTools::RetrieveLumpsContainingForeignDomains(const ZEOListPtrZEODomain& domains,
                                                                            ZEOListPtrZEODomain& lumps) const {
  lumps.RemoveAll();
  if (!ZEOQDPolyArePolyhedral(&_Body, domains)) return E_FAIL;
  const ZEOQDPolyExpertToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(_Body.GetContainer()), _SoftwareConfig.Get());
  ZEOListValZEOMathPoint points;
  for (const ZEODomain* domain : domains) {
    ZEOListPtrZEODomain shells;
    if (domain->GetDimension() == 3) domain->GetDomains(shells, 2);
    ZEOMathPoint point;
    if (kit.EstimateCenterPointOnTopologicalObject(shells.Size() > 0 ? *shells[1] : *domain, point) < 0) return E_FAIL;
    points.Append(point);
  }

  ZEOListPtrZEODomain found;
  for (int i = 0; i < domains.Size(); ++i) found.Append(nullptr);
  for (int rank = 1; rank <= _Body.GetNbDomains(); ++rank) {
    ZEODomain* lump = _Body.GetDomain(rank);
    if (lump->GetDimension() != 3) continue;
    ZEOMathBox box;
    lump->GetBoundingBox(box);
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(lump, _SoftwareConfig.Get()));
    adapter->EnablePolyVolumeMode();
    ZEORef<ZEOPolyBody> polyBody;
    if (adapter->Run(polyBody.Out(), 0) != S_OK) return E_FAIL;
    for (int i = 1; i <= domains.Size(); ++i) {
      const HRESULT isOutside = kit.IsPolyBodyEnclosingPoint(*polyBody, points[i], &box);
      if (isOutside < 0) return E_FAIL;
      if (isOutside == S_OK) found[i] = lump;
    }
  }
  lumps = found;
  return lumps.Locate(nullptr) ? S_FALSE : S_OK;
}
