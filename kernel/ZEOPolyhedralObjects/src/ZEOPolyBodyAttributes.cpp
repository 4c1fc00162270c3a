/*
 * Keeps the domain attributes and the certificate of a body and works out whether the body is
 * open. For openness, each border bar of a face mesh has to lie on an edge where the sides of
 * faces pair up; the first one that doesn't ends the search. The helper reaches the certificate
 * through the shared attributes, where edits to the body reset it to 0.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

int ZEOPolyBodyAttributes::GetDomainAttribute(int dimension) const {
  // Dimensions outside 0 to 3 read as 0, and SetDomainAttribute ignores them.
  return dimension >= 0 && dimension <= 3 ? _domains[dimension] : 0;
}

void ZEOPolyBodyAttributes::SetDomainAttribute(int dimension, int value) {
  if (dimension >= 0 && dimension <= 3) _domains[dimension] = value;
}

// Openness

namespace {

// Returns how many borders of faces run along the edge; a seam counts twice.
int CountFaceSides(const ZEOPolyEdge& edge) {
  int count = 0;
  for (ZEOPolyEdgeCurveIterator use(&edge); !use.End(); ++use) {
    // Own curves of the edge have no face orbit, and uses at other locations aren't borders, so
    // neither counts.
    count += use.GetFaceOrbit() && use.GetFaceOrbit()->GetLocation() == 0;
  }
  return count;
}

bool HasOpenBorder(const ZEOPolyFace& face) {
  // Bars where this face continues in another one, lower vertex first.
  std::vector<std::pair<int, int>> closed;
  for (ZEOPolyFaceCellIterator it(&face); !it.End(); ++it) {
    // Sides close each other in pairs: 2 sides, from two faces or from a seam, close the edge,
    // while 1 or 3 leave it open.
    if (!it.GetEdge() || CountFaceSides(*it.GetEdge()) % 2) continue;
    const ZEOPolySurfaceVertexLine& line = *it.GetSurfaceVertexLine();
    for (int rank = 1; rank < line.GetNbVertices(); ++rank) {
      // The lower vertex goes first because neighbouring triangles run along a bar in opposite
      // directions; 9 to 4 and 4 to 9 both become (4, 9).
      closed.push_back(std::minmax({line.GetVertexId(rank), line.GetVertexId(rank + 1)}));
    }
  }
  std::sort(closed.begin(), closed.end());

  const ZEOIPolyMesh& mesh = *face.GetSurface()->GetMesh();
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> neighborhood;
  mesh.GetVertexFacetNeighborhood(neighborhood.Out());
  const ZEOPolyMeshView view = mesh.GetView();
  for (int k = 0; k < view.count; ++k) {
    const std::array<int, 3>& corner = view.corner[view.GetTriangleId(k)];
    for (int side = 0; side < 3; ++side) {
      const std::pair<int, int> bar = std::minmax({corner[side], corner[(side + 1) % 3]});
      // A border of the mesh isn't yet a border of the body, since another face may continue
      // there. The binary search relies on the sort above.
      if (neighborhood->IsBorderBar(bar.first, bar.second) && !std::binary_search(closed.begin(), closed.end(), bar)) {
        return true;
      }
    }
  }
  return false;
}

}  // namespace

int ZEOPolyBodyAttributes::GetOpenness() const {
  // A body without faces counts as open, and so do attributes whose body has been destroyed.
  if (!_body || _body->GetNbFaces() == 0) return 1;
  for (int i = 1; i <= _body->GetNbFaces(); ++i) {
    if (HasOpenBorder(*_body->GetFace(i))) return 1;
  }
  return 0;
}

// Certificate

HRESULT ZEOPolyBodyGeoServicesHelper::UpdateOrPutCertificate(ZEOPolyBody* body, ZEOSoftwareConfiguration*,
                                                             Poly::OriginLabel label, int) {
  if (!body) return E_FAIL;
  ZEORef<ZEOPolyBodyAttributes> attributes;
  body->GetAttributes(attributes.Out());
  attributes->_certificate = label;
  return S_OK;
}

Poly::OriginLabel ZEOPolyBodyGeoServicesHelper::GetCertificate(const ZEOPolyBody* body) const {
  if (!body) return Poly::OriginLabel();
  ZEORef<ZEOPolyBodyAttributes> attributes;
  body->GetAttributes(attributes.Out());
  return static_cast<Poly::OriginLabel>(attributes->_certificate);
}
