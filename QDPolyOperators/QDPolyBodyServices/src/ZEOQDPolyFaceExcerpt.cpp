/*
 * Selects from a large triangulated face the triangles that may touch a box, so that work near the
 * box can do without the rest. New creates the excerpt and lets a Finder fill it, and gives up
 * with null if the face is small, has an unsuitable border, or would yield too large or too
 * scattered an excerpt. The Finder's steps must run in order: LookFrom marks each vertex in
 * _Sides, FindEdges reads these marks and adds its own, FindTriangles selects by both, and
 * FindEnds needs the selected triangles and the sorted _NearBars. The triangles left out are
 * derived later from the mesh and the selection.
 */
#include "QDPolyBodyServices/ZEOQDPolyFaceExcerpt.h"

#include <algorithm>
#include <iterator>
#include <ranges>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

class ZEOQDPolyFaceExcerpt::Finder {
 public:
  Finder(const ZEOFace& face, ZEOQDPolyFaceExcerpt& excerpt)
      : _Face(face), _Mesh(*excerpt._Mesh), _View(_Mesh.GetView()), _Excerpt(excerpt) {}

  bool Run(const ZEOMathBox& place) {
    if (!LookFrom(place) || !FindEdges()) return false;
    FindTriangles();
    const int count = _Excerpt._Triangles.Size();
    // An empty selection is a valid excerpt and has no ends to find. Otherwise it must hold less
    // than a quarter of the triangles: of 1000, 249 pass and 250 don't.
    return count == 0 || (4 * count < _View.count && FindEnds());
  }

 private:
  // Bits for the sides of the region on which a vertex lies. A bar or triangle doesn't reach the region if all its
  // corners have a side in common.
  enum : unsigned char { AllSides = 63, AtEdge = 64 };

  // Returns false if too much lies in the region.
  bool LookFrom(const ZEOMathBox& place) {
    std::size_t nbInside = 0;
    const ZEOMathPoint low = place.GetLow(), high = place.GetHigh();
    // Vertex ids count from 1, so slot 0 stays unused and the ids can serve as indices directly.
    _Sides.resize(_Mesh.GetMaxVertexId() + std::size_t(1));
    for (std::size_t i = 1; i < _Sides.size(); ++i) {
      int sides = 0;
      for (const int axis : {0, 1, 2}) {
        const double x = _View.position[i].GetCoord(axis);
        // Gives two bits to each axis, below and above. A vertex that is too low in the first
        // coordinate and too high in the third gets 1 + 32 = 33; one exactly on the limit counts
        // as inside.
        sides |= (x < low.GetCoord(axis)) << 2 * axis | (x > high.GetCoord(axis)) << (2 * axis + 1);
      }
      _Sides[i] = static_cast<unsigned char>(sides);
      nbInside += sides == 0;
    }
    return 4 * nbInside < _Sides.size();
  }

  // Returns false if something lies inside the face, or if the face meets itself along an edge.
  bool FindEdges() {
    for (const ZEODomain* loop : _Face.GetDomains()) {
      if (loop->GetDimension() != 1) return false;
      for (int i = 1; i <= loop->GetNbCells(); ++i) {
        const ZEOCellUse& use = loop->GetUse(i);
        const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(use.geometryOnFace.Get());
        auto* line = curve ? curve->GetVertexLine()->CastToSurfaceVertexLine() : nullptr;
        // A number other than 0 means that an earlier use had the same cell, so the face meets
        // itself there. This works as long as Near and Far both differ from 0.
        int& number = _Excerpt._Numbers[*use.cell.Get()];
        if (!line || number != 0 || (use.orientation != 1 && use.orientation != -1)) return false;
        const std::span<const int> vertices = line->GetVertexIds();
        number = MayReachRegion(vertices) ? Near : Far;
        if (number == Far) continue;
        for (std::size_t k = 1; k < vertices.size(); ++k) {
          _NearBars.push_back(std::minmax(vertices[k - 1], vertices[k]));
        }
        // Marks the whole line, including vertices far from the region, so that FindTriangles
        // takes the triangles along a near edge over its full length.
        for (const int vertex : vertices) _Sides[vertex] |= AtEdge;
      }
    }
    std::ranges::sort(_NearBars);
    return true;
  }
  bool MayReachRegion(std::span<const int> vertices) const {
    for (std::size_t k = 1; k < vertices.size(); ++k) {
      // The mask is needed because an earlier edge may have set AtEdge on both vertices, which
      // would otherwise look like a common side.
      if ((_Sides[vertices[k - 1]] & _Sides[vertices[k]] & AllSides) == 0) return true;
    }
    return false;
  }

  void FindTriangles() {
    for (int i = 0; i < _View.count; ++i) {
      const int triangle = _View.GetTriangleId(i);
      const auto [a, b, c] = _View.corner[triangle];
      const int all = _Sides[a] & _Sides[b] & _Sides[c], any = _Sides[a] | _Sides[b] | _Sides[c];
      if ((all & AllSides) == 0 || (any & AtEdge)) _Excerpt._Triangles.Append(triangle);
    }
  }

  // Returns false if the excerpt would consist of several parts. Then a run couldn't find out what continues as one
  // face.
  bool FindEnds() {
    const ZEORef<ZEOPolySubMesh> part(ZEOPolySubMesh::New(&_Mesh, _Excerpt._Triangles));
    const ZEOPolyMeshBars bars(*part);
    if (bars.IsBranched() || bars.CountParts() > 1) return false;
    for (int half = 0; half < bars.GetNbHalves(); ++half) {
      const std::array<int, 2> bar{bars.GetStart(half), bars.GetEnd(half)};
      // Border bars that belong to no near edge become ends. The search needs the lower vertex
      // first, as in _NearBars, while the stored bar keeps the direction of its half.
      if (bars.IsBorder(half) &&
          !std::ranges::binary_search(_NearBars, std::pair<int, int>(std::minmax(bar[0], bar[1])))) {
        _Excerpt._Ends.push_back(bar);
      }
    }
    return true;
  }

  const ZEOFace& _Face;
  ZEOIPolyMesh& _Mesh;
  const ZEOPolyMeshView _View;
  ZEOQDPolyFaceExcerpt& _Excerpt;
  std::vector<unsigned char> _Sides;           // by mesh vertex
  std::vector<std::pair<int, int>> _NearBars;  // of edges that reach the region, lower vertex first
};

// Also returns false for a face without a polyhedral surface, which is why New can use the surface
// unchecked afterwards.
bool ZEOQDPolyFaceExcerpt::IsLarge(const ZEOFace& face) {
  constexpr int ManyTriangles = 400;  // with fewer, an excerpt saves nothing
  const ZEOGeoPolySurface* surface = face.GetPolySurface();
  return surface && surface->GetMesh()->GetNbTriangles() > ManyTriangles;
}

std::unique_ptr<const ZEOQDPolyFaceExcerpt> ZEOQDPolyFaceExcerpt::New(const ZEOFace& face, const ZEOMathBox& place) {
  if (!IsLarge(face)) return nullptr;
  std::unique_ptr<ZEOQDPolyFaceExcerpt> excerpt(new ZEOQDPolyFaceExcerpt(*face.GetPolySurface()->GetMesh()));
  return Finder(face, *excerpt).Run(place) ? std::move(excerpt) : nullptr;
}

std::vector<int> ZEOQDPolyFaceExcerpt::GetTrianglesBeyond() const {
  const ZEOPolyMeshView view = _Mesh->GetView();
  const auto all =
      std::views::iota(0, view.count) | std::views::transform([&](int i) { return view.GetTriangleId(i); });
  std::vector<int> beyond;
  beyond.reserve(view.count - _Triangles.Size());
  // Both ranges must ascend. _Triangles was filled in the order of the view, so this holds if the
  // view's ids ascend: from 1 to 5 without 2 and 3 leaves 1, 4, 5.
  std::ranges::set_difference(all, _Triangles, std::back_inserter(beyond));
  return beyond;
}

const std::vector<int>& ZEOQDPolyFaceExcerpt::GetPartsBeyond() const {
  return _PartsBeyond.Get([&] {
    const ZEOPolyMeshView view = _Mesh->GetView();
    ZEODisjointSets parts(_Mesh->GetMaxVertexId() + 1);
    for (const int triangle : GetTrianglesBeyond()) {
      const auto [a, b, c] = view.corner[triangle];
      // Two joins connect all three corners. Triangles 1 2 3 and 3 4 5 end up in one part,
      // although they share just a corner; a vertex of no such triangle remains a part of its own.
      parts.Join(a, b);
      parts.Join(b, c);
    }
    std::vector<int> partOf(_Mesh->GetMaxVertexId() + std::size_t(1));
    for (std::size_t i = 0; i < partOf.size(); ++i) partOf[i] = parts.Find(static_cast<int>(i));
    return partOf;
  });
}
