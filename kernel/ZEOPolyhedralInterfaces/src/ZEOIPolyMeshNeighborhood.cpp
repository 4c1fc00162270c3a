/*
 * Steps through the triangles and vertices of a mesh and tells what surrounds a vertex and where
 * the border runs. A mesh is either whole or a part that selects triangles from the arrays.
 * Iterators count positions from 1: in a whole mesh these are the numbers themselves, in a part
 * they lead into its lists. Neighbourhood queries take the triangles around a vertex from fans
 * built for the whole arrays, then drop those outside the part.
 */
#include <span>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyMeshArrays.h"

// Iterators

HRESULT ZEOIPolyMesh::GetTriangleIterator(ZEOIPolyMeshTriangleIterator*& iterator) const {
  iterator = new ZEOIPolyMeshTriangleIterator(this);
  return S_OK;
}

HRESULT ZEOIPolyMesh::GetVertexIterator(ZEOIPolyMeshVertexIterator*& iterator) const {
  iterator = new ZEOIPolyMeshVertexIterator(this);
  return S_OK;
}

ZEOIPolyMeshTriangleIterator::ZEOIPolyMeshTriangleIterator(const ZEOIPolyMesh* mesh)
    : _mesh(ZEORef<const ZEOIPolyMesh>::Share(mesh)) {
  Begin();
}

void ZEOIPolyMeshTriangleIterator::Begin() {
  // Position 0 lies before the first element, so the increment below finds the first existing
  // triangle even if number 1 is unused.
  _position = 0;
  _last = 0;
  // For a part this is the length of its list, for a whole mesh the highest number, which gaps
  // make larger than the count.
  if (_mesh) _last = _mesh->_part ? _mesh->GetNbTriangles() : _mesh->GetMaxTriangleId();
  ++*this;
}

ZEOIPolyMeshTriangleIterator& ZEOIPolyMeshTriangleIterator::operator++() {
  do {
    ++_position;
  } while (!End() && !_mesh->_arrays->HasTriangle(GetTriangleId()));
  return *this;
}

int ZEOIPolyMeshTriangleIterator::GetTriangleId() const {
  return _mesh->_part ? _mesh->_part->GetTriangles()[_position - 1] : _position;
}

ZEOIPolyMeshVertexIterator::ZEOIPolyMeshVertexIterator(const ZEOIPolyMesh* mesh)
    : _mesh(ZEORef<const ZEOIPolyMesh>::Share(mesh)) {
  Begin();
}

void ZEOIPolyMeshVertexIterator::Begin() {
  _position = 0;
  _last = 0;
  if (_mesh) _last = _mesh->_part ? _mesh->GetNbVertices() : _mesh->GetMaxVertexId();
  ++*this;
}

ZEOIPolyMeshVertexIterator& ZEOIPolyMeshVertexIterator::operator++() {
  // End() is tested before the number is read, since a position past the end has no entry in the
  // list of a part.
  do {
    ++_position;
  } while (!End() && !_mesh->_arrays->HasVertex(GetVertexId()));
  return *this;
}

int ZEOIPolyMeshVertexIterator::GetVertexId() const {
  return _mesh->_part ? _mesh->_part->GetVertices(*_mesh->_arrays)[_position - 1] : _position;
}

// Neighbourhood

namespace {

const ZEOPolyMeshFans* MakeFans(const ZEOPolyMeshArrays& arrays) {
  auto* fans = new ZEOPolyMeshFans;
  // First count the triangles at each vertex, two positions further on. Sums turn each count into the start of the next
  // vertex, and filling moves that back to the start of the vertex itself.
  std::vector<int>& start = fans->start;
  // Triangles (1,2,3) and (2,3,4) have 5 positions, as 0 is unused, and so 7 starts. After the
  // sums, entries 2 to 6 are 0, 1, 3, 5, 6. Filling leaves these values in entries 1 to 5, so the
  // fan of vertex 2 is at places 1 and 2.
  start.resize(arrays.position.size() + 2);
  for (const ZEOPolyMeshArrays::Corners& corner : arrays.corner) {
    for (const int vertex : corner) ++start[vertex + 2];
  }
  start[2] = 0;  // removes the counts of entries without a triangle
  for (std::size_t k = 3; k < start.size(); ++k) start[k] += start[k - 1];
  fans->triangle.resize(start.back());
  for (int triangle = 1; triangle <= arrays.GetMaxTriangleId(); ++triangle) {
    if (!arrays.HasTriangle(triangle)) continue;
    for (const int vertex : arrays.corner[triangle]) fans->triangle[start[vertex + 1]++] = triangle;
  }
  return fans;
}

// Returns the triangles around a vertex in the whole mesh; none if the number isn't a vertex.
std::span<const int> GetFan(const ZEOPolyMeshFans& fans, int vertex) {
  // Numbers below 1 are rejected first; the sum is unsigned, so the highest int can't overflow.
  if (vertex < 1 || vertex + std::size_t(1) >= fans.start.size()) return {};
  return {fans.triangle.data() + fans.start[vertex], fans.triangle.data() + fans.start[vertex + 1]};
}

}  // namespace

// All parts and proxies of a mesh use the same fans and skip triangles that they don't contain.
HRESULT ZEOIPolyMesh::GetVertexFacetNeighborhood(ZEOIPolySurfaceVertexFacetNeighborhood*& neighborhood) const {
  neighborhood = new ZEOIPolySurfaceVertexFacetNeighborhood(
      this, _arrays->fans.Get([this] { return ZEORef<const ZEOPolyMeshFans>(MakeFans(*_arrays)); }));
  return S_OK;
}

ZEOIPolySurfaceVertexFacetNeighborhood::ZEOIPolySurfaceVertexFacetNeighborhood(const ZEOIPolyMesh* mesh,
                                                                               ZEORef<const ZEOPolyMeshFans> fans)
    : _mesh(ZEORef<const ZEOIPolyMesh>::Share(mesh)), _fans(std::move(fans)) {}

ZEOIPolySurfaceVertexFacetNeighborhood::~ZEOIPolySurfaceVertexFacetNeighborhood() = default;

// Returns the vertices of a triangle, or null if the mesh doesn't contain it.
inline const ZEOPolyMeshArrays::Corners* ZEOIPolySurfaceVertexFacetNeighborhood::GetCorners(int triangle) const {
  const ZEOPolyMeshArrays::Corners& corners = _mesh->_arrays->corner[triangle];
  return corners[0] != 0 && (!_mesh->_part || _mesh->_part->IsIn(triangle)) ? &corners : nullptr;
}

HRESULT ZEOIPolySurfaceVertexFacetNeighborhood::GetTrianglesAroundVertex(int vertex, ZEORawCollint& triangles) const {
  triangles.RemoveAll();
  for (const int triangle : GetFan(*_fans, vertex)) {
    if (GetCorners(triangle)) triangles.Append(triangle);
  }
  return triangles.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOIPolySurfaceVertexFacetNeighborhood::GetVerticesAroundVertex(int vertex, ZEORawCollint& vertices) const {
  vertices.RemoveAll();
  const std::span<const int> fan = GetFan(*_fans, vertex);
  // In a closed fan each neighbour comes from two triangles: 6 triangles give 12 corners for 6
  // vertices. Up to 16 triangles, duplicates are kept out at once; beyond that they are removed
  // together at the end.
  const bool isSmall = fan.size() <= 16;
  for (const int triangle : fan) {
    int corners[3];
    if (_mesh->GetTriangle(triangle, corners) < 0) continue;
    for (const int corner : corners) {
      if (corner == vertex) continue;
      if (isSmall) {
        vertices.AppendOnce(corner);
      } else {
        vertices.Append(corner);
      }
    }
  }
  if (!isSmall) vertices.RemoveDuplicates();
  return vertices.Size() > 0 ? S_OK : S_FALSE;
}

unsigned char ZEOIPolySurfaceVertexFacetNeighborhood::IsBorderVertex(int vertex) const {
  for (const int triangle : GetFan(*_fans, vertex)) {
    const ZEOPolyMeshArrays::Corners* corners = GetCorners(triangle);
    if (!corners) continue;
    for (const int corner : *corners) {
      if (corner != vertex && IsBorderBar(vertex, corner)) return 1;
    }
  }
  return 0;
}

unsigned char ZEOIPolySurfaceVertexFacetNeighborhood::IsBorderBar(int a, int b) const {
  // Otherwise a vertex with a single triangle would form a border bar with itself.
  if (a == b) return 0;
  std::span<const int> fan = GetFan(*_fans, a);
  int other = b;
  // A triangle at the bar is in the fans of both ends, so searching the shorter one is enough.
  if (const std::span<const int> fanOfB = GetFan(*_fans, b); fanOfB.size() < fan.size()) {
    fan = fanOfB;
    other = a;
  }
  int nbTriangles = 0;
  for (const int triangle : fan) {
    const ZEOPolyMeshArrays::Corners* corners = GetCorners(triangle);
    nbTriangles += corners && ((*corners)[0] == other || (*corners)[1] == other || (*corners)[2] == other);
  }
  // None means that the mesh has no such bar, and two or more that it isn't open. In a part, a bar
  // counts as border if its second triangle is outside the part.
  return nbTriangles == 1;
}
