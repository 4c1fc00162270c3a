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

// A mesh as flat arrays, good until the mesh changes. Every loop over many triangles reads this:
//   const ZEOPolyMeshView view = mesh.GetView();
//   for (int k = 0; k < view.count; ++k) { const std::array<int, 3> vertices = view.GetVertices(view.GetTriangleId(k));
//   … }
struct ZEOPolyMeshView {
  const ZEOMathPoint* position = nullptr;      // By vertex number.
  const std::array<int, 3>* corner = nullptr;  // By triangle number.
  const int* triangle = nullptr;               // The triangle numbers in use, ascending; null when they are 1 to count.
  int count = 0;
  unsigned char flipped = 0;  // The second and third corner change places.

  int GetTriangleId(int k) const { return triangle ? triangle[k] : k + 1; }
  std::array<int, 3> GetVertices(int triangleId) const {
    const std::array<int, 3>& c = corner[triangleId];
    return {c[0], c[flipped ? 2 : 1], c[flipped ? 1 : 2]};
  }
};

// A triangle mesh. Vertices and triangles are numbered from 1; numbers may have gaps and may begin higher, so size
// arrays with the highest number. Vertices without triangle and bars with more than two triangles are legal.
// A mesh is a set of flat arrays, the part of their triangles that it shows, and the sense in which it shows them:
// sub-meshes and proxies share the arrays of other meshes.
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
  // E_FAIL for a number that is no triangle of this mesh.
  HRESULT GetTriangle(int triangle, int vertices[3]) const;
  HRESULT GetTriangleIterator(ZEOIPolyMeshTriangleIterator*& iterator) const;
  HRESULT GetVertexIterator(ZEOIPolyMeshVertexIterator*& iterator) const;
  // All that the iterator gives, at once.
  std::vector<int> GetVertexIds() const;

  HRESULT GetVertexPositionLayer(ZEOIPolySurfaceVertexPositionConstLayer*& layer) const;
  // 1 and null when the mesh has none.
  HRESULT GetVertexNormalLayer(ZEOIPolySurfaceVertexNormalLayer*& layer) const;
  // The same without a layer object. E_FAIL for a number that is no vertex, or without that layer.
  HRESULT GetVertexPosition(int vertex, ZEOMathPoint& position) const;
  HRESULT GetVertexNormal(int vertex, ZEOMathVector& normal) const;
  HRESULT SetVertexNormal(int vertex, const ZEOMathVector& normal);
  HRESULT GetVertexUV(int vertex, double& u, double& v) const;
  HRESULT SetVertexUV(int vertex, double u, double v);
  unsigned char HasVertexNormals() const;
  unsigned char HasVertexUVs() const;

  // Computed once and kept until triangles are added or removed.
  HRESULT GetVertexFacetNeighborhood(ZEOIPolySurfaceVertexFacetNeighborhood*& neighborhood) const;
  // Box of the vertices that triangles use; 1 and an empty box without triangles.
  HRESULT GetBoundingBox(ZEOMathBox& box) const;
  // Boxes of so many triangles each, as they follow each other in the view: neighbours mostly do. For questions about a
  // place that has few of them. Kept as above; none for a mesh that is soon read as a whole.
  static constexpr int NbTrianglesInBox = 32;
  std::span<const ZEOMathBox> GetBoxesOfTriangles() const;
  HRESULT ComputePosition(const ZEOPolyMeshPointDef& place, ZEOMathPoint& position) const;

  // The mesh whose triangles a proxy shows, null for all others.
  virtual const ZEOIPolyMesh* GetProxySource() const;

  // Can vertices and triangles be added and removed?
  unsigned char IsEditable() const { return _access == Access::Edit; }
  // Gives the wished number when it is free, for 0 the one above the highest. 0 = failure.
  int AddVertex(const ZEOMathPoint& position, int wished = 0);
  // 0 = refused because two vertices are equal; negative = failure.
  int AddTriangle(int a, int b, int c, int wished = 0);
  // The vertices stay and nothing is renumbered.
  HRESULT RemoveTriangle(int triangle, unsigned char = 1);
  // By vertex number, below the size.
  using ComputeNormals = std::vector<ZEOMathVector> (*)(const ZEOPolyMeshView& view, std::size_t size);
  // Null vectors at first, or what the function answers: it is called when somebody asks for a normal, or before the
  // mesh changes. 1 when there is a layer.
  HRESULT AddVertexNormalLayer(ComputeNormals compute = nullptr);
  HRESULT AddVertexUVLayer();
  // Turns all triangles round, and with `normals` the normals too. Also on a mesh whose triangles are fixed.
  HRESULT Flip(unsigned char normals);

  // A mark for the owner of the mesh; nothing here depends on it.
  unsigned char IsPersistent() const { return _persistent; }
  void SetPersistent(unsigned char persistent) { _persistent = persistent; }

 protected:
  enum class Access {
    Edit,    // everything can change
    Fixed,   // vertices and triangles stay; normals, UVs and the sense can change
    Shared,  // shows another mesh; normals and UVs are written there
    Read     // nothing can change
  };

  // A mesh with arrays of its own.
  ZEOIPolyMesh(Access access, unsigned char vertexNormals, unsigned char vertexUVs);
  // Shows a part of another mesh; null = all that it shows.
  ZEOIPolyMesh(const ZEOIPolyMesh& shown, Access access, ZEORef<const ZEOPolyMeshPart> part);
  ~ZEOIPolyMesh() override;

  // What a part of another mesh may change.
  static Access AccessThrough(const ZEOIPolyMesh& shown) {
    return shown._access == Access::Read ? Access::Read : Access::Shared;
  }
  void SetAccess(Access access) { _access = access; }
  // Turns what this mesh shows round against another mesh on the same arrays.
  void SetFlippedAgainst(const ZEOIPolyMesh& shown, bool triangles, bool normals);
  void Reserve(int nbVertices, int nbTriangles);
  // All vertices and triangles at once, by number; the entries at 0 are unused.
  void SetArrays(ZEOPolyRawVector<ZEOMathPoint> positions, ZEOPolyRawVector<std::array<int, 3>> corners);
  // Takes over vertices and triangles with their numbers, and the layers that both meshes have.
  void CopyArrays(const ZEOIPolyMesh& from);

 private:
  friend class ZEOIPolyMeshTriangleIterator;
  friend class ZEOIPolyMeshVertexIterator;
  friend class ZEOIPolySurfaceVertexFacetNeighborhood;

  ZEORef<ZEOPolyMeshArrays> _arrays;
  ZEORef<const ZEOPolyMeshPart> _part;  // Null = all triangles of the arrays.
  bool _flipped = false;                // Against the arrays.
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

// Gives the triangles by increasing number. Triangles may be removed meanwhile; those added since Begin are left out.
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
  int _position;  // In the part that the mesh shows; the triangle's number when it shows all.
  int _last;
};

// Gives the vertices by increasing number, for a part of a mesh those of its triangles.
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

// Which triangles and vertices lie around a vertex. Right as long as no triangle is added or removed; ask the mesh
// again after that. Every answer takes time in proportion to the vertex's triangles.
class ZEO_KERNEL_API ZEOIPolySurfaceVertexFacetNeighborhood : public ZEOPolyRefCounted {
 public:
  ZEOIPolySurfaceVertexFacetNeighborhood(const ZEOIPolyMesh* mesh, ZEORef<const ZEOPolyMeshFans> fans);

  // Each once, by increasing number. 1 when there is none.
  HRESULT GetTrianglesAroundVertex(int vertex, ZEORawCollint& triangles) const;
  // Each once, in the order in which these triangles name them. 1 when there is none.
  HRESULT GetVerticesAroundVertex(int vertex, ZEORawCollint& vertices) const;

  // Does a border bar end here?
  unsigned char IsBorderVertex(int vertex) const;
  // Has the bar exactly one triangle? Its vertices may come in either order.
  unsigned char IsBorderBar(int a, int b) const;

 protected:
  ~ZEOIPolySurfaceVertexFacetNeighborhood() override;

 private:
  const std::array<int, 3>* GetCorners(int triangle) const;

  ZEORef<const ZEOIPolyMesh> _mesh;
  ZEORef<const ZEOPolyMeshFans> _fans;
};
