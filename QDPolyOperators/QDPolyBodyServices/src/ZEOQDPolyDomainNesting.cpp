/*
 * Feeds domains, volumes or lists of faces as skins into a structure that can then tell windings
 * and volumes. Each call opens a new skin and returns its number, and the cells added after that
 * belong to it, so AddSkin has to come first.
 */
#include "QDPolyBodyServices/ZEOQDPolyDomainNesting.h"

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

int ZEOQDPolyDomainNesting::AddDomain(const ZEODomain& domain) {
  const int skin = AddSkin();
  for (const auto& [cell, orientation] : domain.GetOrientedCells()) {
    AddCell(*cell, orientation);
  }
  return skin;
}

int ZEOQDPolyDomainNesting::AddVolume(const ZEOCell& volume) {
  const int skin = AddSkin();
  for (const ZEODomain* shell : volume.GetDomains()) {
    if (shell->GetLocation() == ZEOLocationInside) continue;  // matter on both sides
    for (const auto& [cell, orientation] : shell->GetOrientedCells()) AddCell(*cell, orientation);
  }
  return skin;
}

// Both lists count from 1 and must match rank by rank.
int ZEOQDPolyDomainNesting::AddFaces(const ZEOListPtrZEOCell& faces, const ZEORawCollint& orientations) {
  const int skin = AddSkin();
  for (int rank = 1; rank <= faces.Size(); ++rank) AddCell(*faces[rank], orientations[rank]);
  return skin;
}

// Triangles are wound against the oriented normal. For an edge or vertex, one point is enough.
void ZEOQDPolyDomainNesting::AddCell(const ZEOCell& cell, int orientation) {
  if (const auto* face = ZEOKVXCast<ZEOFace>(&cell)) {
    short onSurface = 1;
    const ZEOGeoPolySurface* surface = face->GetPolySurface(&onSurface);
    // Orientation 1 on a reversed surface (-1) gives -1, so the mesh is taken with sign 1. Faces
    // without a mesh surface add nothing.
    if (surface) AddMesh(*surface->GetMesh(), orientation * onSurface > 0 ? -1 : 1);
  } else if (ZEOMathPoint point; cell.GetInnerPoint(point) == S_OK) {
    AddPoint(point);
  }
}
