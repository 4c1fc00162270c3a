/*
 * Copies the faces of a body into one mesh, in which neighbouring faces share the vertices on
 * their common edges and vertices. For a face, `FindJoined` first settles the numbers of its
 * boundary vertices, then `AddFace` copies the triangles and adds the remaining vertices when a
 * triangle first uses them. The numbers in `_numbers` outlive a single face, which is how a later
 * face finds the vertices made by an earlier one.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBodyToPolyMeshConverter.h"

#include <utility>
#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

namespace {

class Joiner {
 public:
  explicit Joiner(ZEOIPolyMesh& mesh) : _mesh(mesh) {}

  HRESULT AddFace(const ZEOPolyFace& face) {
    const ZEOIPolyMesh& from = *face.GetSurface()->GetMesh();
    const bool turned = face.GetRelativeOrientation() < 0;
    ZEOMapOfIntToInt image = FindJoined(face);
    const auto getImage = [&](int vertex) {
      int number = 0;
      if (!image.Locate(vertex, number)) image.Insert(vertex, number = AddVertex(from, vertex, turned));
      return number;
    };
    const ZEOPolyMeshView view = from.GetView();
    for (int k = 0; k < view.count; ++k) {
      std::array<int, 3> corners = view.GetVertices(view.GetTriangleId(k));
      for (int& corner : corners) corner = getImage(corner);
      // A face against its surface needs the opposite winding, so corners (4, 5, 6) become (4, 6,
      // 5). This has to agree with the negated normals in `AddVertex`.
      if (turned) std::swap(corners[1], corners[2]);
      if (_mesh.AddTriangle(corners[0], corners[1], corners[2]) < 0) return E_FAIL;
    }
    return S_OK;
  }

 private:
  int AddVertex(const ZEOIPolyMesh& from, int vertex, bool turned) {
    ZEOMathPoint position;
    from.GetVertexPosition(vertex, position);
    const int number = _mesh.AddVertex(position);
    ZEOMathVector normal;
    if (from.GetVertexNormal(vertex, normal) == S_OK) _mesh.SetVertexNormal(number, turned ? -normal : normal);
    double u, v;
    if (from.GetVertexUV(vertex, u, v) == S_OK) _mesh.SetVertexUV(number, u, v);
    return number;
  }

  // Returns the mesh vertices of a face on its edges and vertices, with their numbers in the common mesh. The vertices
  // of an edge are matched by rank; lines with different numbers of vertices can't be matched and stay separate.
  ZEOMapOfIntToInt FindJoined(const ZEOPolyFace& face) {
    const ZEOIPolyMesh& from = *face.GetSurface()->GetMesh();
    const bool turned = face.GetRelativeOrientation() < 0;
    ZEOMapOfIntToInt image;
    const auto join = [&](int vertex, int& number) {
      // A number that another face has already set is kept. Otherwise a vertex that this face has
      // met before is reused, and only then is a new one made. As `number` is a reference, the
      // result is remembered for the next faces.
      if (!number && !image.Locate(vertex, number)) number = AddVertex(from, vertex, turned);
      image.Insert(vertex, number);
    };
    for (ZEOPolyFaceCellIterator it(&face); !it.End(); ++it) {
      if (it.GetVertex()) {
        join(it.GetSurfaceVertex()->GetVertexId(), NumberOf(*it.GetVertex()));
        continue;
      }
      const ZEOPolyEdge& edge = *it.GetEdge();
      const ZEOPolySurfaceVertexLine& line = *it.GetSurfaceVertexLine();
      const int last = line.GetNbVertices();
      join(line.GetVertexId(1), NumberOf(*edge.GetStartVertex()));
      join(line.GetVertexId(last), NumberOf(*edge.GetEndVertex()));
      // Taken after both ends are joined, because `NumberOf` may enlarge `_numbers` and would
      // leave this reference dangling. The first line of the edge with inner vertices fixes the
      // count: 5 vertices give 3 inner numbers, and a later line with 6 vertices doesn't fit.
      std::vector<int>& inside = NumbersInside(edge, last - 2);
      for (int rank = 2; rank < last; ++rank) {
        int newNumber = 0;
        const bool fits = static_cast<int>(inside.size()) == last - 2;
        join(line.GetVertexId(rank), fits ? inside[rank - 2] : newNumber);
      }
    }
    return image;
  }

  int& NumberOf(const ZEOPolyVertex& vertex) { return NumbersOf(vertex, 1)[0]; }
  std::vector<int>& NumbersInside(const ZEOPolyEdge& edge, int count) { return NumbersOf(edge, count); }

  // Returns the numbers of the cell's points, which are initially 0.
  std::vector<int>& NumbersOf(const ZEOPolyCell& cell, int count) {
    const std::size_t tag = cell.GetCellTag();
    if (_numbers.size() <= tag) _numbers.resize(tag + 1);
    if (_numbers[tag].empty()) _numbers[tag].resize(count);
    return _numbers[tag];
  }

  ZEOIPolyMesh& _mesh;
  std::vector<std::vector<int>> _numbers;  // of the vertices on each cell, by its tag
};

}  // namespace

// Adds to what the mesh already contains. If a triangle is refused, the faces copied until then
// stay in the mesh.
HRESULT ZEOPolyBodyToPolyMeshConverter::Run(ZEOPolyBody* body, ZEOIPolyMesh* mesh) {
  if (!body || !mesh || !mesh->IsEditable()) return E_FAIL;
  Joiner joiner(*mesh);
  for (int i = 1; i <= body->GetNbFaces(); ++i) {
    if (joiner.AddFace(*body->GetFace(i)) < 0) return E_FAIL;
  }
  return S_OK;
}
