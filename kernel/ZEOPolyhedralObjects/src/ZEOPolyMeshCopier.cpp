/*
 * Copies a mesh, with or without a transformation, either into a new compact mesh that is filled
 * at once or element by element into an existing editable one. Vertices go first, because the
 * triangles are written with the numbers that the copied vertices got. Normals and UVs follow in a
 * pass of their own, which finds its targets through the vertex map. A null transformation leaves
 * positions and normals as they are, and a mirroring one reverses the corner order of the
 * triangles.
 */
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"

#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"

namespace {

// Transforms normals so that they stay normal to the surface, even if it is stretched, and keep their length.
class NormalMap {
 public:
  explicit NormalMap(const ZEOMathTransformation* transformation)
      : _transformation(transformation), _isIsometry(!transformation || transformation->IsIsometry()) {
    if (_isIsometry) return;
    const ZEOMath3x3Matrix& m = transformation->GetMatrix();
    const double side = m.GetDeterminant() < 0 ? -1.0 : 1.0;
    // The columns are cross products of the other two, so no inverse is needed. A stretch by 2
    // along x gives the diagonal 1, 2, 2: the normal (1, 1, 0) becomes (1, 2, 0), which is still
    // normal to the moved tangent (2, -1, 0). For a mirror, `side` makes the direction agree with
    // that of the isometry branch.
    _cofactors.SetFirstColumn(side * (m.GetSecondColumn() ^ m.GetThirdColumn()));
    _cofactors.SetSecondColumn(side * (m.GetThirdColumn() ^ m.GetFirstColumn()));
    _cofactors.SetThirdColumn(side * (m.GetFirstColumn() ^ m.GetSecondColumn()));
  }

  ZEOMathVector operator()(const ZEOMathVector& normal) const {
    if (!_transformation) return normal;
    if (_isIsometry) return *_transformation * normal;
    const ZEOMathVector moved = _cofactors * normal;
    const double length = moved.Norm();
    // A vector that becomes zero is returned as it is, since there is no length to divide by.
    return length > 0 ? normal.Norm() / length * moved : moved;
  }

 private:
  const ZEOMathTransformation* _transformation;
  bool _isIsometry;
  ZEOMath3x3Matrix _cofactors;
};

template <class Support, class Geometry>
void CopySupport(const Geometry& from, const ZEOMathTransformation* transformation, Geometry& to) {
  ZEORef<Support> support;
  // Without a support in `from`, the one that `to` may have is left alone.
  if (from.GetMathSupport(support.Out()) != S_OK) return;
  if (transformation) support.Reset(support->MakeTransformed(*transformation));
  to.SetMathSupport(support.Get());
}

bool IsMirror(const ZEOMathTransformation* transformation) {
  return transformation && transformation->GetMatrix().GetDeterminant() < 0;
}

// Fills an empty mesh at once, which is much faster than adding single elements.
void Fill(const ZEOIPolyMesh& from, const ZEOMathTransformation* transformation, ZEOPolyCompactMeshConst& to,
          ZEOMapOfIntToInt* vertexMap, ZEOMapOfIntToInt* triangleMap) {
  const ZEOPolyMeshView view = from.GetView();
  const std::vector<int> vertices = from.GetVertexIds();
  const int nbVertices = static_cast<int>(vertices.size());
  ZEOPolyRawVector<ZEOMathPoint> positions(vertices.size() + 1);
  // Numbers in the copy start at 1, so entry 0 is only a filler, here and in `corners`. Vertices
  // 2, 5 and 9 become 1, 2 and 3.
  positions[0] = {};
  ZEOPolyVertexValues<int> image(from);
  Parallel::ForRanges(nbVertices, [&](int begin, int end) {
    for (int k = begin; k < end; ++k) {
      const ZEOMathPoint& position = view.position[vertices[k]];
      positions[k + 1] = transformation ? *transformation * position : position;
      // Threads write to separate entries, as each vertex id occurs once. The loop over triangles
      // has to wait until `image` is complete.
      image[vertices[k]] = k + 1;
    }
  });
  ZEOPolyRawVector<std::array<int, 3>> corners(view.count + std::size_t(1));
  corners[0] = {};
  const bool isMirror = IsMirror(transformation);
  Parallel::ForRanges(view.count, [&](int begin, int end) {
    for (int k = begin; k < end; ++k) {
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
      // A mirror turns the orientation around; swapping two corners restores it.
      corners[k + 1] = {image[a], image[isMirror ? c : b], image[isMirror ? b : c]};
    }
  });
  // The maps are filled in plain loops, because all inserts go to the same table.
  for (int k = 0; k < nbVertices && vertexMap; ++k) vertexMap->Insert(vertices[k], k + 1);
  for (int k = 0; k < view.count && triangleMap; ++k) triangleMap->Insert(view.GetTriangleId(k), k + 1);
  to.Fill(std::move(positions), std::move(corners));
}

}  // namespace

void ZEOPolyCopySupport(const ZEOIPolyCurve& from, const ZEOMathTransformation* transformation, ZEOIPolyCurve& to) {
  CopySupport<ZEOPolyMathCurveSupport>(from, transformation, to);
}

void ZEOPolyCopySupport(const ZEOIPolySurface& from, const ZEOMathTransformation* transformation, ZEOIPolySurface& to) {
  CopySupport<ZEOPolyMathSurfaceSupport>(from, transformation, to);
}

ZEOPolyCompactMeshConst* ZEOPolyMeshCopier::MakeCopy(const ZEOIPolyMesh& from,
                                                     const ZEOMathTransformation* transformation,
                                                     ZEOMapOfIntToInt* vertexMap, ZEOMapOfIntToInt* triangleMap) {
  ZEORef<ZEOPolyCompactMeshConst> copy(ZEOPolyCompactMeshConst::New());
  // Has to come before `Fill`, as `Initialize` refuses a mesh that has vertices.
  copy->Initialize(1, 0, 0, from.HasVertexNormals(), from.HasVertexUVs());
  ZEOMapOfIntToInt ownMap;
  const bool hasLayers = from.HasVertexNormals() || from.HasVertexUVs();
  // `CopyDataLayers` takes a missing map to mean equal numbers. That holds if the ids have no
  // gaps; with ids 1, 2 and 4, the highest is 4 but the count is 3, and vertex 4 becomes 3, so a
  // map is needed.
  if (!vertexMap && hasLayers && from.GetMaxVertexId() != from.GetNbVertices()) vertexMap = &ownMap;
  Fill(from, transformation, *copy, vertexMap, triangleMap);
  return CopyDataLayers(from, transformation, *copy, vertexMap) >= 0 ? copy.Detach() : nullptr;
}

// Predicts the vertex numbers that `MakeCopy` assigns, by counting in the same order. `S_FALSE`
// tells that the ids have no gaps, so that the numbers stay the same.
HRESULT ZEOPolyMeshCopier::GetNumbersInCopy(const ZEOIPolyMesh& from, ZEOMapOfIntToInt& vertexMap) {
  vertexMap.RemoveAll();
  int number = 0;
  for (const int vertex : from.GetVertexIds()) vertexMap.Insert(vertex, ++number);
  return from.GetMaxVertexId() == number ? S_FALSE : S_OK;
}

HRESULT ZEOPolyMeshCopier::Copy(const ZEOIPolyMesh& from, const ZEOMathTransformation* transformation, ZEOIPolyMesh& to,
                                ZEOMapOfIntToInt* vertexMap, ZEOMapOfIntToInt* triangleMap, unsigned char) {
  // The source is read while `to` grows, so a mesh cannot be copied into itself.
  if (!to.IsEditable() || &from == &to) return E_FAIL;

  const ZEOPolyMeshView view = from.GetView();
  ZEOPolyVertexValues<int> image(from);
  for (const int vertex : from.GetVertexIds()) {
    const ZEOMathPoint& position = view.position[vertex];
    // The target may have vertices already, so the number comes from `AddVertex` and not from
    // counting.
    image[vertex] = to.AddVertex(transformation ? *transformation * position : position);
    if (vertexMap) vertexMap->Insert(vertex, image[vertex]);
  }
  const bool isMirror = IsMirror(transformation);
  for (int k = 0; k < view.count; ++k) {
    const int triangle = view.GetTriangleId(k);
    const auto [a, b, c] = view.GetVertices(triangle);
    const int copy = to.AddTriangle(image[a], image[isMirror ? c : b], image[isMirror ? b : c]);
    if (triangleMap) triangleMap->Insert(triangle, copy);
  }
  return S_OK;
}

HRESULT ZEOPolyMeshCopier::CopyDataLayers(const ZEOIPolyMesh& from, const ZEOMathTransformation* transformation,
                                          ZEOIPolyMesh& to, const ZEOMapOfIntToInt* vertexMap) {
  const bool normals = from.HasVertexNormals(), uvs = from.HasVertexUVs();
  // Missing layers are added before any value is set. A vertex that fails later does not stop the
  // others, but the result is then `E_FAIL`.
  if (normals && !to.HasVertexNormals() && to.AddVertexNormalLayer() < 0) return E_FAIL;
  if (uvs && !to.HasVertexUVs() && to.AddVertexUVLayer() < 0) return E_FAIL;
  if (!normals && !uvs) return S_OK;

  const NormalMap moved(transformation);
  HRESULT result = S_OK;
  for (const int vertex : from.GetVertexIds()) {
    const int image = vertexMap ? vertexMap->Get(vertex) : vertex;
    if (normals) {
      ZEOMathVector normal;
      from.GetVertexNormal(vertex, normal);
      if (to.SetVertexNormal(image, moved(normal)) < 0) result = E_FAIL;
    }
    if (uvs) {
      double u, v;
      from.GetVertexUV(vertex, u, v);
      if (to.SetVertexUV(image, u, v) < 0) result = E_FAIL;
    }
  }
  return result;
}

HRESULT ZEOPolyMeshCopier::CopyLayers(const ZEOIPolyMesh& from, ZEOIPolyMesh& to, ZEOPolyLayerCopier&) {
  // Without a map, both meshes must use the same vertex numbers.
  return CopyDataLayers(from, nullptr, to, nullptr);
}
