#pragma once

#include <array>
#include <atomic>
#include <span>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurface.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

class ZEOMathBox;
class ZEOPolyMeshPointDef;
class ZEOIPolyMeshTriangleIterator;
class ZEOIPolyMeshVertexIterator;
class ZEOIPolySurfaceVertexFacetNeighborhood;
class ZEOIPolySurfaceVertexNormalLayer;
class ZEOIPolySurfaceVertexPositionConstLayer;
class ZEOPolyMeshArrays;
class ZEOPolyMeshPart;
class ZEOPolyMeshFans;

// A mesh as flat arrays, valid until the mesh changes. Every loop over many triangles should use this:
//   const ZEOPolyMeshView view = mesh.GetView();
//   for (int k = 0; k < view.count; ++k) {
//     const std::array<int, 3> vertices = view.GetVertices(view.GetTriangleId(k));
//     …
//   }
struct ZEOPolyMeshView {
  const ZEOMathPoint* position = nullptr;      // by vertex number
  const std::array<int, 3>* corner = nullptr;  // by triangle number
  // The existing triangle numbers in ascending order; null if these are 1 to `count`.
  const int* triangle = nullptr;
  int count = 0;
  unsigned char flipped = 0;  // whether the second and third corner are exchanged

  int GetTriangleId(int k) const { return triangle ? triangle[k] : k + 1; }
  std::array<int, 3> GetVertices(int triangleId) const {
    const std::array<int, 3>& c = corner[triangleId];
    return {c[0], c[flipped ? 2 : 1], c[flipped ? 1 : 2]};
  }
};

// A triangle mesh. Vertices and triangles are numbered from 1. Numbers may have gaps and may begin higher, so arrays
// need the size of the highest number. Vertices without triangles, and bars with more than two triangles, are allowed.
//
// A mesh consists of flat arrays, the part of their triangles that belongs to it, and the orientation in which it
// presents them: sub-meshes and proxies share the arrays of other meshes.
class ZEO_KERNEL_API ZEOIPolyMesh : public ZEOIPolySurface {
 public:
  using ZEOIPolySurface::GetMesh;
  ZEOIPolyMesh* GetMesh() override;

  ZEOPolyMeshView GetView() const;

  int GetNbVertices() const;
  int GetNbTriangles() const;
  int GetMaxVertexId() const;
  int GetMaxTriangleId() const;

  unsigned char HasVertex(int vertex) const;
  unsigned char HasTriangle(int triangle) const;
  // Returns E_FAIL if the mesh has no triangle with this number.
  HRESULT GetTriangle(int triangle, int vertices[3]) const;
  HRESULT GetTriangleIterator(ZEOIPolyMeshTriangleIterator*& iterator) const;
  HRESULT GetVertexIterator(ZEOIPolyMeshVertexIterator*& iterator) const;
  // Returns all vertices of the iterator at once.
  std::vector<int> GetVertexIds() const;

  HRESULT GetVertexPositionLayer(ZEOIPolySurfaceVertexPositionConstLayer*& layer) const;
  // Returns 1 and null if the mesh has no normals.
  HRESULT GetVertexNormalLayer(ZEOIPolySurfaceVertexNormalLayer*& layer) const;
  // Direct access to vertex data, without a layer object. E_FAIL for a number that isn't a vertex, or if the mesh
  // doesn't have this layer.
  HRESULT GetVertexPosition(int vertex, ZEOMathPoint& position) const;
  HRESULT GetVertexNormal(int vertex, ZEOMathVector& normal) const;
  HRESULT SetVertexNormal(int vertex, const ZEOMathVector& normal);
  HRESULT GetVertexUV(int vertex, double& u, double& v) const;
  HRESULT SetVertexUV(int vertex, double u, double v);
  unsigned char HasVertexNormals() const;
  unsigned char HasVertexUVs() const;

  // Computed once and kept until triangles are added or removed.
  HRESULT GetVertexFacetNeighborhood(ZEOIPolySurfaceVertexFacetNeighborhood*& neighborhood) const;
  // Returns the box of the vertices that triangles use; 1 and an empty box if there are no triangles.
  HRESULT GetBoundingBox(ZEOMathBox& box) const;
  // Returns one box for each `NbTrianglesInBox` consecutive triangles of the view, which are mostly neighbours. Speeds
  // up queries about a position that only few triangles are near. Kept until triangles are added or removed. Empty for
  // a small mesh, where reading all triangles is fast enough.
  static constexpr int NbTrianglesInBox = 32;
  std::span<const ZEOMathBox> GetBoxesOfTriangles() const;
  HRESULT ComputePosition(const ZEOPolyMeshPointDef& place, ZEOMathPoint& position) const;

  // Returns the mesh whose triangles a proxy presents, or null for all other meshes.
  virtual const ZEOIPolyMesh* GetProxySource() const;

  // Returns whether vertices and triangles can be added and removed.
  unsigned char IsEditable() const { return _access == Access::Edit; }
  // Returns the number of the new vertex: `wished` if that is free, or for 0 the next one above the highest. Returns 0
  // on failure.
  int AddVertex(const ZEOMathPoint& position, int wished = 0);
  // Returns 0 if two vertices are equal, and a negative value on failure.
  int AddTriangle(int a, int b, int c, int wished = 0);
  // Vertices are kept, and nothing is renumbered.
  HRESULT RemoveTriangle(int triangle, unsigned char = 1);
  // Returns normals by vertex number; `size` is the length of the list.
  using ComputeNormals = std::vector<ZEOMathVector> (*)(const ZEOPolyMeshView& view, std::size_t size);
  // The normals are initially null vectors, or computed by the function: it is called when a normal is first queried,
  // or before the mesh changes. Returns 1 if there already is a layer.
  HRESULT AddVertexNormalLayer(ComputeNormals compute = nullptr);
  HRESULT AddVertexUVLayer();
  // Reverses all triangles, and with `normals` also the normals. Also possible for a mesh whose triangles are constant.
  HRESULT Flip(unsigned char normals);

  // A mark for the owner of the mesh, without any effect.
  unsigned char IsPersistent() const { return _persistent; }
  void SetPersistent(unsigned char persistent) { _persistent = persistent; }

 protected:
  enum class Access {
    Edit,    // everything can change
    Fixed,   // vertices and triangles are constant; normals, UVs and the orientation can change
    Shared,  // the arrays of another mesh; normals and UVs are changed there
    Read     // nothing can change
  };

  // Creates a mesh with its own arrays.
  ZEOIPolyMesh(Access access, unsigned char vertexNormals, unsigned char vertexUVs);
  // Creates a view of a part of another mesh; null for all of its triangles.
  ZEOIPolyMesh(const ZEOIPolyMesh& shown, Access access, ZEORef<const ZEOPolyMeshPart> part);
  ~ZEOIPolyMesh() override;

  // Returns how a part of another mesh may be changed.
  static Access AccessThrough(const ZEOIPolyMesh& shown) {
    return shown._access == Access::Read ? Access::Read : Access::Shared;
  }
  void SetAccess(Access access) { _access = access; }
  // Sets the orientation of this mesh relative to another mesh with the same arrays.
  void SetFlippedAgainst(const ZEOIPolyMesh& shown, bool triangles, bool normals);
  void Reserve(int nbVertices, int nbTriangles);
  // Sets all vertices and triangles at once, by number; the entries at 0 aren't used.
  void SetArrays(ZEOPolyRawVector<ZEOMathPoint> positions, ZEOPolyRawVector<std::array<int, 3>> corners);
  // Copies vertices and triangles with their numbers, and the layers that both meshes have.
  void CopyArrays(const ZEOIPolyMesh& from);

 private:
  friend class ZEOIPolyMeshTriangleIterator;
  friend class ZEOIPolyMeshVertexIterator;
  friend class ZEOIPolySurfaceVertexFacetNeighborhood;

  ZEORef<ZEOPolyMeshArrays> _arrays;
  ZEORef<const ZEOPolyMeshPart> _part;  // null for all triangles of the arrays
  bool _flipped = false;                // relative to the arrays
  bool _normalsFlipped = false;
  Access _access;
  std::atomic<unsigned char> _persistent = 0;
};

// Layers, iterators and neighbourhoods keep their mesh alive.

class ZEO_KERNEL_API ZEOIPolySurfaceVertexPositionConstLayer : public ZEOPolyRefCounted {
 public:
  explicit ZEOIPolySurfaceVertexPositionConstLayer(const ZEOIPolyMesh* mesh)
      : _mesh(ZEORef<const ZEOIPolyMesh>::Share(mesh)) {}
  HRESULT GetPosition(int vertex, ZEOMathPoint& position) const { return _mesh->GetVertexPosition(vertex, position); }

 private:
  ZEORef<const ZEOIPolyMesh> _mesh;
};

class ZEO_KERNEL_API ZEOIPolySurfaceVertexNormalLayer : public ZEOPolyRefCounted {
 public:
  explicit ZEOIPolySurfaceVertexNormalLayer(ZEOIPolyMesh* mesh) : _mesh(ZEORef<ZEOIPolyMesh>::Share(mesh)) {}
  HRESULT GetNormal(int vertex, ZEOMathVector& normal) const { return _mesh->GetVertexNormal(vertex, normal); }

 private:
  ZEORef<ZEOIPolyMesh> _mesh;
};

// Iterates over the triangles in ascending order. Triangles may be removed meanwhile; those added since `Begin` are
// skipped.
class ZEO_KERNEL_API ZEOIPolyMeshTriangleIterator : public ZEOPolyRefCounted {
 public:
  explicit ZEOIPolyMeshTriangleIterator(const ZEOIPolyMesh* mesh);
  void Begin();
  unsigned char End() const { return _position > _last; }
  ZEOIPolyMeshTriangleIterator& operator++();

  int GetTriangleId() const;
  HRESULT GetVertices(int vertices[3]) const { return _mesh->GetTriangle(GetTriangleId(), vertices); }
  const ZEOIPolyMesh* GetMesh() const { return _mesh.Get(); }

 private:
  ZEORef<const ZEOIPolyMesh> _mesh;
  // Position in the part to which the mesh is limited; without such a part, the triangle's number.
  int _position;
  int _last;
};

// Iterates over the vertices in ascending order; for a part of a mesh, only over those of its triangles.
class ZEO_KERNEL_API ZEOIPolyMeshVertexIterator : public ZEOPolyRefCounted {
 public:
  explicit ZEOIPolyMeshVertexIterator(const ZEOIPolyMesh* mesh);
  void Begin();
  unsigned char End() const { return _position > _last; }
  ZEOIPolyMeshVertexIterator& operator++();

  int GetVertexId() const;
  const ZEOIPolyMesh* GetMesh() const { return _mesh.Get(); }

 private:
  ZEORef<const ZEOIPolyMesh> _mesh;
  int _position;
  int _last;
};

// Finds the triangles and vertices around a vertex. Only valid until a triangle is added or removed; then request it
// again from the mesh. Each query takes time in proportion to the number of triangles at the vertex.
class ZEO_KERNEL_API ZEOIPolySurfaceVertexFacetNeighborhood : public ZEOPolyRefCounted {
 public:
  ZEOIPolySurfaceVertexFacetNeighborhood(const ZEOIPolyMesh* mesh, ZEORef<const ZEOPolyMeshFans> fans);

  // Returns each triangle once, in ascending order. The result is 1 if there are none.
  HRESULT GetTrianglesAroundVertex(int vertex, ZEORawCollint& triangles) const;
  // Returns each vertex once, in the order in which it appears in these triangles. The result is 1 if there are none.
  HRESULT GetVerticesAroundVertex(int vertex, ZEORawCollint& vertices) const;

  // Returns whether a border bar ends at the vertex.
  unsigned char IsBorderVertex(int vertex) const;
  // Returns whether the bar has exactly one triangle. Its vertices may be in either order.
  unsigned char IsBorderBar(int a, int b) const;

 protected:
  ~ZEOIPolySurfaceVertexFacetNeighborhood() override;

 private:
  const std::array<int, 3>* GetCorners(int triangle) const;

  ZEORef<const ZEOIPolyMesh> _mesh;
  ZEORef<const ZEOPolyMeshFans> _fans;
};
