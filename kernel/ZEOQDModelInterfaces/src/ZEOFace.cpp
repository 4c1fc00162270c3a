/*
 * Attaches edges and vertices to the domains that bound a face, and reads the face's loops and
 * parameter limits back through the same links. Geometry given on the face is stored in the use
 * that joins a cell to its domain, where GetLimits later looks for the rectangle.
 */
#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

ZEOGeoPolySurface* ZEOFace::GetPolySurface(short* orientation) const {
  auto* surface = ZEOKVXCast<ZEOGeoPolySurface>(GetGeometry());
  if (surface) GetGeometry(orientation);
  return surface;
}

HRESULT ZEOFace::AddEdge(ZEOEdge& edge, short orientation, ZEOLoop& loop, ZEOGeometry* curveOnFace) {
  return AddBoundingCell(edge, orientation, loop, curveOnFace);
}

HRESULT ZEOFace::AddVertex(ZEOVertex& vertex, ZEOVertexInFace& domain, ZEOGeometry* pointOnFace) {
  return AddBoundingCell(vertex, 1, domain, pointOnFace);
}

HRESULT ZEOFace::AddBoundingCell(ZEOCell& cell, short orientation, ZEODomain& domain, ZEOGeometry* geometryOnFace) {
  if (IsRemoved() || (geometryOnFace && geometryOnFace->IsRemoved())) return E_FAIL;
  const HRESULT result = domain.AddCell(cell, orientation);
  // The use is taken from the back of the list, so AddCell must append the new one there whenever
  // it returns S_OK.
  if (result == S_OK) domain._cells.back()->geometryOnFace.Set(geometryOnFace);
  return result;
}

ZEOLoop* ZEOFace::GetLoop(const ZEOEdge& edge, short* orientation) const {
  for (const ZEOCellUse& use : edge.GetUses()) {
    // Several faces can share an edge, so the holders of each domain tell which use belongs to
    // this face. The first match decides the orientation.
    for (const ZEODomainUse& holder : use.domain->GetHolders()) {
      if (holder.holder != this) continue;
      if (orientation) *orientation = use.orientation;
      return ZEOKVXCast<ZEOLoop>(use.domain);
    }
  }
  return nullptr;
}

// The rectangle is stored in the curves of the edges on the surface. A face without edges is as large as its surface.
HRESULT ZEOFace::GetLimits(ZEOSurLimits& limits) const {
  const auto* surface = ZEOKVXCast<ZEOSurface>(GetGeometry());
  if (!surface) return E_FAIL;
  if (GetNbDomains() == 0) return surface->GetLimits(limits);
  const ZEODomain& domain = *GetDomain(1);
  const auto* curve =
      domain.GetNbCells() > 0 ? ZEOKVXCast<ZEOCurveOnSurface>(domain.GetUse(1).geometryOnFace.Get()) : nullptr;
  // Only the first cell of the first domain is asked, so the limits can't be found unless it
  // carries a curve on the surface.
  if (!curve) return E_FAIL;
  limits = curve->GetSurfaceLimits();
  return S_OK;
}
