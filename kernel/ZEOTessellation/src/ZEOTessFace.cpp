/*
 * Turns a face and the polylines of its edges into a mesh, and records where the edges and
 * vertices lie in it. FaceMesher first collects points, lines and their uses in a patch, in which
 * edges share the points of their vertices. Fill then has the patch cut into triangles, by a
 * method that depends on the surface, and MakeMesh copies the result. All edges and isolated
 * vertices must be added before Fill.
 */
#include "ZEOTessFace.h"

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOTessPatch.h"
#include "ZEOTessPlane.h"
#include "ZEOTessRectangle.h"

namespace {

class FaceMesher {
 public:
  explicit FaceMesher(const ZEOFace& face) : _face(face) {}

  void AddEdge(const ZEOTessLoopEdge& use);
  bool AddIsolatedVertex(const ZEOVertex& vertex);
  bool Fill(const ZEOKVXTessellateParam& parameters);
  ZEOTessFaceMesh MakeMesh(bool withNormals) const;

 private:
  int AddPoint(const ZEOVertex* vertex, const ZEOMathPoint& position);
  int AddLine(const ZEOTessLoopEdge& use);

  const ZEOFace& _face;
  ZEOTessPatch _patch;
  std::vector<std::pair<const ZEOVertex*, int>> _vertices;  // with their points
  ZEOMapOfPtrToInt _pointOfVertex;                          // counted from 1
  ZEOMapOfPtrToInt _lineOfEdge;                             // counted from 1
};

// Returns the point of a vertex, which is only added once. A null vertex stands for a point inside an edge.
int FaceMesher::AddPoint(const ZEOVertex* vertex, const ZEOMathPoint& position) {
  // The maps hold numbers from 1 so that 0 can mean "not yet added"; point 0 is stored as 1. For a
  // known vertex the new position is ignored, so all its edges meet in the first one.
  if (const int known = vertex ? _pointOfVertex.Get(vertex) : 0) return known - 1;
  const int point = static_cast<int>(_patch.points.size());
  _patch.points.push_back(position);
  if (vertex) {
    _pointOfVertex.Insert(vertex, point + 1);
    _vertices.emplace_back(vertex, point);
  }
  return point;
}

int FaceMesher::AddLine(const ZEOTessLoopEdge& use) {
  if (const int known = _lineOfEdge.Get(use.edge)) return known - 1;
  const ZEOVertex *first = use.edge->GetStartVertex(), *last = use.edge->GetEndVertex();
  // The polyline runs against the edge here, so its first point belongs to the end vertex.
  if (use.curveOnEdge == -1) std::swap(first, last);
  ZEOTessPatch::Line line = {use.edge, {}};
  const int count = use.curve->GetNbVertices();
  for (int rank = 1; rank <= count; ++rank) {
    ZEOMathPoint position;
    use.curve->GetVertexPosition(rank, position);
    // On a closed edge both ends are the same vertex, so the last rank returns the first point
    // again: a polyline of 5 vertices adds at most 4 points.
    line.points.push_back(AddPoint(rank == 1 ? first : rank == count ? last : nullptr, position));
  }
  _patch.lines.push_back(std::move(line));
  _lineOfEdge.Insert(use.edge, static_cast<int>(_patch.lines.size()));
  return static_cast<int>(_patch.lines.size()) - 1;
}

void FaceMesher::AddEdge(const ZEOTessLoopEdge& use) {
  short onSurface = 1;
  _face.GetGeometry(&onSurface);
  // The direction flag is true if the polyline runs along the loop as seen about the surface's
  // normal. On a face that is turned against its surface the loops run the other way, so a sense
  // of 1 gives false and -1 gives true.
  _patch.uses.push_back({AddLine(use), (use.sense == -1) == (onSurface == -1), use.isBorder});
}

bool FaceMesher::AddIsolatedVertex(const ZEOVertex& vertex) {
  ZEOMathPoint position;
  if (vertex.GetPoint(position) < 0) return false;
  AddPoint(&vertex, position);
  return true;
}

bool FaceMesher::Fill(const ZEOKVXTessellateParam& parameters) {
  if (const auto* plane = ZEOKVXCast<ZEOPlane>(_face.GetGeometry())) return ZEOTessFillPlane(*plane, _patch);
  const std::optional<ZEOTessRectangle> rectangle = ZEOTessRectangle::Of(_face);
  return rectangle && rectangle->Fill(parameters, _patch);
}

ZEOTessFaceMesh FaceMesher::MakeMesh(bool withNormals) const {
  const int nbPoints = static_cast<int>(_patch.points.size());
  ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, nbPoints, static_cast<int>(_patch.triangles.size()), withNormals, 0);
  for (int point = 0; point < nbPoints; ++point) {
    const int vertex = mesh->AddVertex(_patch.points[point]);
    if (withNormals) mesh->SetVertexNormal(vertex, _patch.normals[point]);
  }
  // Patch points count from 0, mesh vertices from 1. Adding 1 is right only because the vertices
  // were added in the order of the points.
  for (const auto& [a, b, c] : _patch.triangles) mesh->AddTriangle(a + 1, b + 1, c + 1);
  mesh->Finalize();

  ZEOTessFaceMesh result;
  for (const auto& [edge, points] : _patch.lines) {
    ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(mesh.Get()));
    for (const int point : points) line->Append(point + 1);
    result.lines.emplace_back(edge, std::move(line));
  }
  for (const auto& [vertex, point] : _vertices) {
    result.vertices.emplace_back(vertex, ZEORef(ZEOPolySurfaceVertex::New(mesh.Get(), point + 1)));
  }
  // This must come last, as the lines and vertices above still take the mesh from this reference.
  result.surface.Reset(mesh.Detach());
  return result;
}

}  // namespace

ZEOTessFaceMesh ZEOTessellateFace(const ZEOFace& face, const std::vector<ZEOTessLoopEdge>& edges,
                                  const std::vector<const ZEOVertex*>& isolatedVertices,
                                  const ZEOKVXTessellateParam& parameters) {
  FaceMesher mesher(face);
  for (const ZEOTessLoopEdge& use : edges) mesher.AddEdge(use);
  for (const ZEOVertex* vertex : isolatedVertices) {
    // A single vertex without a position gives up the whole face. As when Fill fails, the caller
    // then gets a null surface and no lines or vertices.
    if (!mesher.AddIsolatedVertex(*vertex)) return ZEOTessFaceMesh();
  }
  return mesher.Fill(parameters) ? mesher.MakeMesh(parameters.HasVertexNormals()) : ZEOTessFaceMesh();
}
