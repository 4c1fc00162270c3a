// The kinds of meshes. The common handling of their arrays is in `ZEOIPolyMesh`.

#include <algorithm>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOPolyMeshArrays.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyDeltaMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyDeltaMeshRemove.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"

// ZEOPolyMeshImpl

ZEOPolyMeshImpl* ZEOPolyMeshImpl::New(int, unsigned char vertexNormals, unsigned char vertexUVs) {
  return new ZEOPolyMeshImpl(vertexNormals, vertexUVs);
}

ZEOPolyMeshImpl::ZEOPolyMeshImpl(unsigned char vertexNormals, unsigned char vertexUVs)
    : ZEOIPolyMesh(Access::Edit, vertexNormals, vertexUVs) {}

// ZEOPolyCompactMeshConst

ZEOPolyCompactMeshConst* ZEOPolyCompactMeshConst::New() { return new ZEOPolyCompactMeshConst; }

// Starts editable and without layers; `Initialize` adds them, and `Finalize` ends the editing.
ZEOPolyCompactMeshConst::ZEOPolyCompactMeshConst() : ZEOIPolyMesh(Access::Edit, 0, 0) {}

HRESULT ZEOPolyCompactMeshConst::Initialize(int, int nbVertices, int nbTriangles, unsigned char vertexNormals,
                                            unsigned char vertexUVs) {
  // Only an empty mesh that is still editable can be initialized. The counts just reserve room, so
  // the mesh has no elements afterwards.
  if (!IsEditable() || GetNbVertices() > 0 || nbVertices < 0 || nbTriangles < 0) return E_FAIL;
  if (vertexNormals) AddVertexNormalLayer();
  if (vertexUVs) AddVertexUVLayer();
  Reserve(nbVertices, nbTriangles);
  return S_OK;
}

HRESULT ZEOPolyCompactMeshConst::Finalize() {
  // A second call changes nothing and returns `S_FALSE`.
  if (!IsEditable()) return S_FALSE;
  SetAccess(Access::Fixed);
  return S_OK;
}

// ZEOPolyProxyMesh

ZEOPolyProxyMesh* ZEOPolyProxyMesh::New(ZEOIPolySurface* surface) {
  ZEOIPolyMesh* mesh = surface ? surface->GetMesh() : nullptr;
  if (!mesh) return nullptr;
  // A proxy of a proxy refers to the same source directly, so no chains arise. It takes over the
  // current flips, which `GetFlipped` gives relative to that source.
  if (const auto* proxy = dynamic_cast<const ZEOPolyProxyMesh*>(mesh)) {
    unsigned char triangles, normals;
    proxy->GetFlipped(triangles, normals);
    return new ZEOPolyProxyMesh(proxy->GetProxySource(), triangles, normals);
  }
  return new ZEOPolyProxyMesh(mesh, 0, 0);
}

ZEOPolyProxyMesh::ZEOPolyProxyMesh(const ZEOIPolyMesh* source, unsigned char triangles, unsigned char normals)
    : ZEOIPolyMesh(*source, Access::Read, ZEORef<const ZEOPolyMeshPart>()),
      _source(ZEORef<const ZEOIPolyMesh>::Share(source)),
      _given{triangles, normals} {
  // Applies the flips in `_given`, so the new mesh looks like the one it was made from.
  SetFlipped(0, 0);
}

void ZEOPolyProxyMesh::SetFlipped(unsigned char triangles, unsigned char normals) {
  // The arguments are relative to the state at creation, `_flipped` is relative to the source. If
  // the proxy was created flipped, an argument of 0 keeps it flipped and 1 undoes that. The
  // negations make all nonzero values count as equal.
  _flipped[0] = !_given[0] != !triangles;
  _flipped[1] = !_given[1] != !normals;
  SetFlippedAgainst(*_source, _flipped[0], _flipped[1]);
}

void ZEOPolyProxyMesh::GetFlipped(unsigned char& triangles, unsigned char& normals) const {
  triangles = _flipped[0];
  normals = _flipped[1];
}

// ZEOPolySubMesh

ZEOPolySubMesh* ZEOPolySubMesh::New(ZEOIPolyMesh* parent, const ZEORawCollint& triangles) {
  if (!parent) return nullptr;
  std::vector<int> numbers(triangles.begin(), triangles.end());
  if (!std::is_sorted(numbers.begin(), numbers.end())) std::sort(numbers.begin(), numbers.end());
  // Needs equal numbers side by side, hence the sorting before. The list 5, 2, 5 becomes 2, 5. One
  // triangle that the parent lacks is enough to get null.
  numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
  for (const int triangle : numbers) {
    if (!parent->HasTriangle(triangle)) return nullptr;
  }
  return New(*parent, std::move(numbers));
}

// Takes the list as it is: the caller has to bring it sorted, without duplicates and with
// triangles of the parent only.
ZEOPolySubMesh* ZEOPolySubMesh::New(ZEOIPolyMesh& parent, std::vector<int> triangles) {
  return new ZEOPolySubMesh(&parent, ZEORef<const ZEOPolyMeshPart>(new ZEOPolyMeshPart(std::move(triangles))));
}

// Access depends on that of the parent, which the shared reference keeps alive as long as the part
// is in use.
ZEOPolySubMesh::ZEOPolySubMesh(ZEOIPolyMesh* parent, ZEORef<const ZEOPolyMeshPart> part)
    : ZEOIPolyMesh(*parent, AccessThrough(*parent), std::move(part)), _parent(ZEORef<ZEOIPolyMesh>::Share(parent)) {}

// Defined here, where `ZEOPolyMeshBars` is a complete type, as `std::unique_ptr` needs to delete
// `_bars`.
ZEOPolySubMesh::~ZEOPolySubMesh() = default;

// Takes ownership; bars kept before are deleted.
void ZEOPolySubMesh::KeepBars(std::unique_ptr<const ZEOPolyMeshBars> bars) { _bars = std::move(bars); }

// ZEOPolyDeltaMeshRemove

ZEOPolyDeltaMeshRemove* ZEOPolyDeltaMeshRemove::New(ZEOIPolyMesh* mesh, int, int layers) {
  if (!mesh) return nullptr;
  // Bit 2 asks for normals and bit 4 for UVs, so 6 asks for both. A layer that `mesh` lacks is not
  // created.
  return new ZEOPolyDeltaMeshRemove(*mesh, layers & 2 && mesh->HasVertexNormals(), layers & 4 && mesh->HasVertexUVs());
}

ZEOPolyDeltaMeshRemove::ZEOPolyDeltaMeshRemove(const ZEOIPolyMesh& mesh, unsigned char vertexNormals,
                                               unsigned char vertexUVs)
    : ZEOIPolyMesh(Access::Edit, vertexNormals, vertexUVs) {
  CopyArrays(mesh);
}

// ZEOPolyDeltaMeshConst

ZEOPolyDeltaMeshConst* ZEOPolyDeltaMeshConst::New(ZEOPolyDeltaMeshRemove& edited) {
  return new ZEOPolyDeltaMeshConst(edited);
}

// Takes over the layers of the edited mesh, but is fixed from the start.
ZEOPolyDeltaMeshConst::ZEOPolyDeltaMeshConst(const ZEOPolyDeltaMeshRemove& edited)
    : ZEOIPolyMesh(Access::Fixed, edited.HasVertexNormals(), edited.HasVertexUVs()) {
  CopyArrays(edited);
}
