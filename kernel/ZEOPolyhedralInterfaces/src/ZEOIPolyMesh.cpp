/*
 * Implements a triangle mesh as a thin view on counted arrays that several meshes may share. A
 * mesh can show all triangles or only a part of them, and can present triangles and normals
 * flipped without touching the arrays. Reading methods apply the part and the flips on the way
 * out, while editing methods check the access first and then write straight to the shared arrays.
 * An edit first keeps computed normals where it could affect them, and drops the cached lists and
 * boxes when the set of triangles changes.
 */
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

#include <algorithm>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyMeshArrays.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"

ZEOIPolyMesh::ZEOIPolyMesh(Access access, unsigned char vertexNormals, unsigned char vertexUVs)
    : _arrays(new ZEOPolyMeshArrays), _access(access) {
  // A layer exists if its list isn't empty, so the unused entry 0 alone marks it as present in a
  // mesh without vertices.
  if (vertexNormals) _arrays->normal.resize(1);
  if (vertexUVs) _arrays->uv.resize(1);
}

// Copies no geometry: both meshes refer to the same arrays, so an edit through one shows in the
// other. Without a part of its own, the new mesh takes over that of `shown`.
ZEOIPolyMesh::ZEOIPolyMesh(const ZEOIPolyMesh& shown, Access access, ZEORef<const ZEOPolyMeshPart> part)
    : _arrays(shown._arrays),
      _part(part ? part : shown._part),
      _flipped(shown._flipped),
      _normalsFlipped(shown._normalsFlipped),
      _access(access) {}

ZEOIPolyMesh::~ZEOIPolyMesh() = default;

ZEOIPolyMesh* ZEOIPolyMesh::GetMesh() { return this; }
const ZEOIPolyMesh* ZEOIPolyMesh::GetProxySource() const { return nullptr; }

void ZEOIPolyMesh::SetFlippedAgainst(const ZEOIPolyMesh& shown, bool triangles, bool normals) {
  // The flags are relative to `shown`, whereas the stored ones are relative to the arrays.
  // Flipping against a mesh that is already flipped therefore gives the order of the arrays again.
  _flipped = shown._flipped != triangles;
  _normalsFlipped = shown._normalsFlipped != normals;
}

// Reading

ZEOPolyMeshView ZEOIPolyMesh::GetView() const {
  // For a whole mesh numbered without gaps this is null, and the view then needs no list of
  // numbers.
  const int* triangle = _part ? _part->GetTriangles().data() : _arrays->GetTriangles();
  return {_arrays->position.data(), _arrays->corner.data(), triangle, GetNbTriangles(), _flipped};
}

int ZEOIPolyMesh::GetNbVertices() const {
  return _part ? static_cast<int>(_part->GetVertices(*_arrays).size()) : _arrays->nbVertices;
}

int ZEOIPolyMesh::GetNbTriangles() const {
  return _part ? static_cast<int>(_part->GetTriangles().size()) : _arrays->nbTriangles;
}

int ZEOIPolyMesh::GetMaxVertexId() const {
  if (!_part) return _arrays->GetMaxVertexId();
  const std::vector<int>& vertices = _part->GetVertices(*_arrays);
  // The vertices are in ascending order, so the last one is the highest. An empty part gives 0,
  // which is never a vertex number.
  return vertices.empty() ? 0 : vertices.back();
}

int ZEOIPolyMesh::GetMaxTriangleId() const {
  if (!_part) return _arrays->GetMaxTriangleId();
  const std::vector<int>& triangles = _part->GetTriangles();
  return triangles.empty() ? 0 : triangles.back();
}

std::vector<int> ZEOIPolyMesh::GetVertexIds() const {
  if (_part) return _part->GetVertices(*_arrays);
  std::vector<int> vertices;
  vertices.reserve(GetNbVertices());
  for (int v = 1; v <= GetMaxVertexId(); ++v) {
    if (_arrays->HasVertex(v)) vertices.push_back(v);
  }
  return vertices;
}

unsigned char ZEOIPolyMesh::HasVertex(int vertex) const {
  if (!_part) return _arrays->HasVertex(vertex);
  const std::vector<int>& vertices = _part->GetVertices(*_arrays);
  return std::binary_search(vertices.begin(), vertices.end(), vertex);
}

unsigned char ZEOIPolyMesh::HasTriangle(int triangle) const {
  // The arrays are asked first because a part keeps its list of numbers even if a triangle is
  // removed from the arrays.
  return _arrays->HasTriangle(triangle) && (!_part || _part->IsIn(triangle));
}

HRESULT ZEOIPolyMesh::GetTriangle(int triangle, int vertices[3]) const {
  if (!HasTriangle(triangle)) return E_FAIL;
  const ZEOPolyMeshArrays::Corners& corner = _arrays->corner[triangle];
  vertices[0] = corner[0];
  // Swapping the last two corners reverses the orientation and keeps the first corner: (4, 7, 9)
  // is read as (4, 9, 7).
  vertices[1] = corner[_flipped ? 2 : 1];
  vertices[2] = corner[_flipped ? 1 : 2];
  return S_OK;
}

// Only vertices used by triangles count, so a vertex without triangles doesn't enlarge the box.
// The box of the whole mesh is cached in the arrays, but that of a part is computed at each call.
// S_FALSE means that there were no triangles.
HRESULT ZEOIPolyMesh::GetBoundingBox(ZEOMathBox& box) const {
  const auto compute = [this] {
    ZEOMathBox all;
    const ZEOPolyMeshView view = GetView();
    for (int k = 0; k < view.count; ++k) {
      for (const int vertex : view.corner[view.GetTriangleId(k)]) all.Add(view.position[vertex]);
    }
    return all;
  };
  box = _part ? compute() : _arrays->box.Get(compute);
  return GetNbTriangles() > 0 ? S_OK : S_FALSE;
}

// Each box covers a run of `NbTrianglesInBox` consecutive entries of the view, counted by place k
// and not by triangle number. Small meshes get an empty span. The span refers to the cached list,
// so it must not be used after the triangles have changed.
std::span<const ZEOMathBox> ZEOIPolyMesh::GetBoxesOfTriangles() const {
  if (GetNbTriangles() < 8 * NbTrianglesInBox) return {};
  const auto compute = [this] {
    const ZEOPolyMeshView view = GetView();
    // Rounds up, so that an incomplete last run gets its own box: one triangle more than 8 full
    // runs gives 9 boxes.
    std::vector<ZEOMathBox> boxes((view.count + NbTrianglesInBox - 1) / NbTrianglesInBox);
    for (int k = 0; k < view.count; ++k) {
      for (const int vertex : view.corner[view.GetTriangleId(k)])
        boxes[k / NbTrianglesInBox].Add(view.position[vertex]);
    }
    return boxes;
  };
  return (_part ? _part->boxesOfTriangles : _arrays->boxesOfTriangles).Get(compute);
}

HRESULT ZEOIPolyMesh::ComputePosition(const ZEOPolyMeshPointDef& place, ZEOMathPoint& position) const {
  const int count = place.GetType();
  if (count == 0) return E_FAIL;
  if (count == 1) return GetVertexPosition(place.GetVertexId(0), position);

  ZEOMathPoint sum;
  // Used vertices come first in a position, so the type is also the number of terms. A bar (a, b,
  // 0) with weights 0.25 and 0.75 gives 0.25 a + 0.75 b. The weights are taken as they are,
  // without dividing by their sum, and `position` is left unchanged if a vertex is missing.
  for (int k = 0; k < count; ++k) {
    ZEOMathPoint corner;
    if (GetVertexPosition(place.GetVertexId(k), corner) < 0) return E_FAIL;
    sum = sum + place.GetWeight(k) * corner;
  }
  position = sum;
  return S_OK;
}

// Vertex layers. Even for a part of the triangles, all vertices of the arrays can be accessed.

HRESULT ZEOIPolyMesh::GetVertexPosition(int vertex, ZEOMathPoint& position) const {
  if (!_arrays->HasVertex(vertex)) return E_FAIL;
  position = _arrays->position[vertex];
  return S_OK;
}

unsigned char ZEOIPolyMesh::HasVertexNormals() const { return _arrays->HasNormals(); }

HRESULT ZEOIPolyMesh::GetVertexNormal(int vertex, ZEOMathVector& normal) const {
  if (!HasVertexNormals() || !_arrays->HasVertex(vertex)) return E_FAIL;
  const ZEOMathVector& stored = _arrays->GetNormals()[vertex];
  normal = _normalsFlipped ? -stored : stored;
  return S_OK;
}

HRESULT ZEOIPolyMesh::SetVertexNormal(int vertex, const ZEOMathVector& normal) {
  if (_access == Access::Read || !HasVertexNormals() || !_arrays->HasVertex(vertex)) return E_FAIL;
  // Must come before the write: as long as the normals are computed on demand, `normal` is empty
  // and has no entry to set.
  _arrays->KeepNormals();
  _arrays->normal[vertex] = normal;
  return S_OK;
}

unsigned char ZEOIPolyMesh::HasVertexUVs() const { return !_arrays->uv.empty(); }

HRESULT ZEOIPolyMesh::GetVertexUV(int vertex, double& u, double& v) const {
  if (!HasVertexUVs() || !_arrays->HasVertex(vertex)) return E_FAIL;
  u = _arrays->uv[vertex][0];
  v = _arrays->uv[vertex][1];
  return S_OK;
}

HRESULT ZEOIPolyMesh::SetVertexUV(int vertex, double u, double v) {
  if (_access == Access::Read || !HasVertexUVs() || !_arrays->HasVertex(vertex)) return E_FAIL;
  _arrays->uv[vertex] = {u, v};
  return S_OK;
}

HRESULT ZEOIPolyMesh::GetVertexPositionLayer(ZEOIPolySurfaceVertexPositionConstLayer*& layer) const {
  layer = new ZEOIPolySurfaceVertexPositionConstLayer(this);
  return S_OK;
}

HRESULT ZEOIPolyMesh::GetVertexNormalLayer(ZEOIPolySurfaceVertexNormalLayer*& layer) const {
  // The layer takes a mesh that isn't const because it can be used for writing too;
  // `SetVertexNormal` still refuses if the access is read-only.
  layer = HasVertexNormals() ? new ZEOIPolySurfaceVertexNormalLayer(const_cast<ZEOIPolyMesh*>(this)) : nullptr;
  return layer ? S_OK : S_FALSE;
}

// Editing

int ZEOIPolyMesh::AddVertex(const ZEOMathPoint& position, int wished) {
  // A wished number of 0 means the next free one at the end. It passes this test because 0 is
  // never a vertex.
  if (!IsEditable() || wished < 0 || _arrays->HasVertex(wished)) return 0;
  ZEOPolyMeshArrays& arrays = *_arrays;
  arrays.KeepNormals();
  const int vertex = wished ? wished : arrays.GetMaxVertexId() + 1;
  if (vertex > arrays.GetMaxVertexId()) {
    // The explicit value matters, since this kind of vector leaves new entries uninitialised
    // otherwise. Wishing for 6 when the highest number is 3 creates 4 and 5 as gaps, which
    // `hasVertex` marks as false. All existing layers grow along, to stay as long as `position`.
    arrays.position.resize(vertex + 1, ZEOMathPoint());
    arrays.hasVertex.resize(vertex + 1);
    if (HasVertexNormals()) arrays.normal.resize(vertex + 1);
    if (HasVertexUVs()) arrays.uv.resize(vertex + 1);
  }
  arrays.position[vertex] = position;
  arrays.hasVertex[vertex] = true;
  // The cached lists and boxes remain valid, because they depend on triangles and no triangle uses
  // the new vertex yet.
  ++arrays.nbVertices;
  return vertex;
}

int ZEOIPolyMesh::AddTriangle(int a, int b, int c, int wished) {
  ZEOPolyMeshArrays& arrays = *_arrays;
  if (!IsEditable() || !arrays.HasVertex(a) || !arrays.HasVertex(b) || !arrays.HasVertex(c)) return E_FAIL;
  // A triangle that uses a vertex twice is skipped with 0, unlike unknown vertices or a number
  // already taken, which give E_FAIL.
  if (a == b || b == c || c == a) return 0;
  if (wished < 0 || arrays.HasTriangle(wished)) return E_FAIL;

  arrays.KeepNormals();
  const int triangle = wished ? wished : arrays.GetMaxTriangleId() + 1;
  // Skipped numbers must be filled with zeros, because a first corner of 0 is what marks a missing
  // triangle.
  if (triangle > arrays.GetMaxTriangleId()) arrays.corner.resize(triangle + 1, ZEOPolyMeshArrays::Corners());
  arrays.corner[triangle] = {a, b, c};
  ++arrays.nbTriangles;
  arrays.TrianglesChanged();
  return triangle;
}

HRESULT ZEOIPolyMesh::RemoveTriangle(int triangle, unsigned char) {
  if (!IsEditable() || !_arrays->HasTriangle(triangle)) return E_FAIL;
  _arrays->KeepNormals();
  // The number becomes a gap and the others keep theirs: after removing 2 from triangles 1 to 3,
  // the count is 2 but the highest number is still 3. The vertices stay, even if no triangle uses
  // them any more.
  _arrays->corner[triangle] = {};
  --_arrays->nbTriangles;
  _arrays->TrianglesChanged();
  return S_OK;
}

HRESULT ZEOIPolyMesh::AddVertexNormalLayer(ComputeNormals compute) {
  if (!IsEditable()) return E_FAIL;
  if (HasVertexNormals()) return S_FALSE;
  // With a function the list must stay empty, since the normals then come from the computed ones
  // until an edit keeps them.
  if (!compute) _arrays->normal.resize(_arrays->position.size());
  _arrays->computeNormals = compute;
  return S_OK;
}

HRESULT ZEOIPolyMesh::AddVertexUVLayer() {
  if (!IsEditable()) return E_FAIL;
  if (HasVertexUVs()) return S_FALSE;
  _arrays->uv.resize(_arrays->position.size());
  return S_OK;
}

// Changes the arrays themselves, hence every mesh that shares them, unlike `SetFlippedAgainst`.
HRESULT ZEOIPolyMesh::Flip(unsigned char normals) {
  if (_access != Access::Edit && _access != Access::Fixed) return E_FAIL;
  // Fixes the normals of the old orientation before the corners are swapped; whether they turn too
  // is then decided by `normals` alone.
  _arrays->KeepNormals();
  // Entries without a triangle hold zeros and aren't affected. The caches can stay, as neither the
  // boxes nor the triangles around a vertex depend on the order of corners.
  for (ZEOPolyMeshArrays::Corners& corner : _arrays->corner) std::swap(corner[1], corner[2]);
  if (normals) {
    for (ZEOMathVector& normal : _arrays->normal) normal = -normal;
  }
  return S_OK;
}

void ZEOIPolyMesh::Reserve(int nbVertices, int nbTriangles) {
  ZEOPolyMeshArrays& arrays = *_arrays;
  // One more than the count, for the unused entry 0.
  arrays.position.reserve(nbVertices + std::size_t(1));
  arrays.hasVertex.reserve(nbVertices + std::size_t(1));
  arrays.corner.reserve(nbTriangles + std::size_t(1));
  if (HasVertexNormals()) arrays.normal.reserve(nbVertices + std::size_t(1));
  if (HasVertexUVs()) arrays.uv.reserve(nbVertices + std::size_t(1));
}

// Both lists must include the unused entry 0, so they can't be empty. All further entries count as
// existing: 5 positions mean vertices 1 to 4, without gaps. Existing layers are kept but reset to
// zero values.
void ZEOIPolyMesh::SetArrays(ZEOPolyRawVector<ZEOMathPoint> positions, ZEOPolyRawVector<std::array<int, 3>> corners) {
  ZEOPolyMeshArrays& arrays = *_arrays;
  arrays.KeepNormals();
  arrays.position = std::move(positions);
  arrays.corner = std::move(corners);
  arrays.nbVertices = arrays.GetMaxVertexId();
  arrays.nbTriangles = arrays.GetMaxTriangleId();
  arrays.hasVertex.assign(arrays.position.size(), true);
  arrays.hasVertex[0] = false;
  if (HasVertexNormals()) arrays.normal.assign(arrays.position.size(), ZEOMathVector());
  if (HasVertexUVs()) arrays.uv.assign(arrays.position.size(), {0.0, 0.0});
  arrays.TrianglesChanged();
}

void ZEOIPolyMesh::CopyArrays(const ZEOIPolyMesh& from) {
  const ZEOPolyMeshArrays& source = *from._arrays;
  ZEOPolyMeshArrays& arrays = *_arrays;
  // Vertex and triangle numbers are preserved, so everything up to the highest used number is
  // copied. A part whose highest vertex is 40 needs 41 entries, however large the whole mesh is.
  const std::size_t nbPositions = from.GetMaxVertexId() + std::size_t(1);
  arrays.position.assign(source.position.begin(), source.position.begin() + nbPositions);
  arrays.hasVertex = source.hasVertex;
  if (from._part) {
    // Positions of vertices outside the part are copied along, but their numbers become gaps here.
    arrays.hasVertex.assign(nbPositions, false);
    for (const int vertex : from._part->GetVertices(source)) arrays.hasVertex[vertex] = true;
  }
  arrays.nbVertices = from.GetNbVertices();
  if (HasVertexNormals() && from.HasVertexNormals()) {
    const std::vector<ZEOMathVector>& normals = source.GetNormals();
    arrays.normal.assign(normals.begin(), normals.begin() + nbPositions);
    if (from._normalsFlipped) {
      for (ZEOMathVector& normal : arrays.normal) normal = -normal;
    }
  }
  if (HasVertexUVs() && from.HasVertexUVs()) {
    arrays.uv.assign(source.uv.begin(), source.uv.begin() + nbPositions);
  }

  const ZEOPolyMeshView view = from.GetView();
  // Starts with zeros, so that triangles of the source outside the part remain gaps when the loop
  // fills in the others.
  arrays.corner.assign(from.GetMaxTriangleId() + std::size_t(1), ZEOPolyMeshArrays::Corners());
  for (int k = 0; k < view.count; ++k) {
    const int triangle = view.GetTriangleId(k);
    arrays.corner[triangle] = view.GetVertices(triangle);
  }
  arrays.nbTriangles = view.count;
  arrays.TrianglesChanged();
}
