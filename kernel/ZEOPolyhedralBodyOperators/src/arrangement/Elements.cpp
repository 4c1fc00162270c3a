/*
 * Turns a body into one flat list of triangles, bars and points, in which cells that meet refer to
 * the same vertex numbers. GetElements collects the surface meshes, the curves of edges that no
 * face uses and the free vertices, and hands them to an ElementBuilder, which first gives all
 * their vertices numbers in one common range. AddFace and the loop over edges then report which of
 * these numbers lie on the same edge or vertex of the body, and a union-find joins them. Build
 * comes last, since it writes the joined numbers into the elements and gives the positions away.
 */
#include "Elements.h"

#include <unordered_map>

#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"

namespace Checks {

namespace {

// Starts from 0, so a mesh without triangles also gives 0.
int GetHighestVertex(const ZEOPolyMeshView& view) {
  const auto add = [&](int& highest, int k) {
    const std::array<int, 3>& corner = view.corner[view.GetTriangleId(k)];
    highest = std::max({highest, corner[0], corner[1], corner[2]});
  };
  return Parallel::Reduce(view.count, Parallel::LongBlock, 0, add, [](int a, int b) { return std::max(a, b); });
}

// Returns the cost of a face, for loops that take a few instructions per triangle.
auto GetCostOf(const std::vector<const ZEOIPolyMesh*>& faces) {
  // The 1 gives a face without triangles a cost too. The list is captured by reference and must
  // outlive the returned function.
  return [&faces](int i) { return 1 + faces[i]->GetNbTriangles(); };
}

}  // namespace

ElementBuilder::ElementBuilder(std::vector<const ZEOIPolyMesh*> faces, std::vector<const ZEOIPolyCurve*> edges,
                               std::vector<ZEOMathPoint> vertices)
    : _faces(std::move(faces)), _edges(std::move(edges)), _vertices(std::move(vertices)) {
  NumberVertices();
}

// Numbers go to the meshes' arrays first, then to the curves, then to the free vertices. If two
// faces share an array and use 5 and 8 vertices of it, both get 0 to 7; a curve with 3 vertices
// gets 8 to 10, and a free vertex 11.
void ElementBuilder::NumberVertices() {
  _faceVertices.resize(_faces.size());
  Parallel::ForEachByCost(_faces.size(), Parallel::LongBlock, GetCostOf(_faces),
                          [&](int i) { _faceVertices[i].count = GetHighestVertex(_faces[i]->GetView()) + 1; });

  std::vector<std::pair<const ZEOMathPoint*, Range>> arrays;
  std::unordered_map<const ZEOMathPoint*, std::size_t> numberOf;
  std::vector<std::size_t> arrayOf;
  for (std::size_t i = 0; i < _faces.size(); ++i) {
    const ZEOMathPoint* positions = _faces[i]->GetView().position;
    // An array that is already known keeps its number; only a new one gets arrays.size(), which
    // the next line tests.
    const std::size_t number = numberOf.try_emplace(positions, arrays.size()).first->second;
    if (number == arrays.size()) arrays.push_back({positions, {}});
    int& count = arrays[number].second.count;
    // The range must reach the highest vertex that any face on this array uses.
    count = std::max(count, _faceVertices[i].count);
    arrayOf.push_back(number);
  }
  int next = 0;
  for (auto& [positions, range] : arrays) {
    range.first = next;
    next += range.count;
  }
  // Replaces the face's own count by the range of the whole array, so that faces on one array get
  // equal numbers without being joined.
  for (std::size_t i = 0; i < _faces.size(); ++i) _faceVertices[i] = arrays[arrayOf[i]].second;
  for (const ZEOIPolyCurve* edge : _edges) {
    _firstEdgeVertex.push_back(next);
    next += edge->GetNbVertices();
  }

  _position.resize(next);
  const auto getCost = [&](int i) { return arrays[i].second.count; };
  Parallel::ForEachByCost(arrays.size(), Parallel::LongBlock, getCost, [&](int i) {
    const auto& [positions, vertices] = arrays[i];
    Parallel::ForBlocks(vertices.count, Parallel::LongBlock, [&, from = positions](int, int begin, int end) {
      std::copy(from + begin, from + end, _position.begin() + vertices.first + begin);
    });
  });
  for (std::size_t i = 0; i < _edges.size(); ++i)
    for (int rank = 1; rank <= _edges[i]->GetNbVertices(); ++rank)
      _edges[i]->GetVertexPosition(rank, _position[GetEdgeVertex(static_cast<int>(i), rank)]);
  // Build finds the free vertices by counting back from the end, so nothing may be appended behind
  // them.
  _position.insert(_position.end(), _vertices.begin(), _vertices.end());
  _joined = std::make_unique<Arrangement::UnionFind>(static_cast<int>(_position.size()));
}

// Ranks count from 1 along the edge. On a reversed line with 5 vertices, rank 2 reads the line's
// vertex 4.
int ElementBuilder::GetVertex(const Line& line, int rank) const {
  return GetFaceVertex(line.face,
                       line.line->GetVertexId(line.isReversed ? line.line->GetNbVertices() + 1 - rank : rank));
}

// The ends of the line are added by `AddToVertex`.
void ElementBuilder::AddToEdge(int cell, const Line& line) {
  if (cell >= static_cast<int>(_edgeLine.size())) _edgeLine.resize(cell + 1);
  Line& first = _edgeLine[cell];
  if (!first.line) first = line;
  const int count = line.line->GetNbVertices();
  // Lines with different numbers of vertices can't be matched by rank, so their inner vertices
  // stay apart.
  if (first.line->GetNbVertices() != count) return;
  for (int rank = 2; rank < count; ++rank) Join(GetVertex(first, rank), GetVertex(line, rank));
}

// A vertex of -1 changes nothing: the place stays open for the next one, and Join ignores it.
void ElementBuilder::AddToVertex(int cell, int vertex) {
  if (cell >= static_cast<int>(_vertexPlace.size())) _vertexPlace.resize(cell + 1, -1);
  int& first = _vertexPlace[cell];
  if (first < 0) first = vertex;
  Join(first, vertex);
}

// Two faces with 12 and 4 triangles, a curve with 3 vertices and a free vertex give `first` = 0,
// 12, 16, 18, 19. Call this once, after everything has been added, because the positions are moved
// out.
Elements ElementBuilder::Build() {
  Elements elements;
  elements.first.push_back(0);
  const auto add = [&](int count) { elements.first.push_back(elements.first.back() + count); };
  for (const ZEOIPolyMesh* face : _faces) add(face->GetNbTriangles());
  for (const ZEOIPolyCurve* edge : _edges) add(edge->GetNbVertices() - 1);
  for (std::size_t i = 0; i < _vertices.size(); ++i) add(1);

  elements.vertex.resize(elements.GetNbElements());
  Parallel::ForEachByCost(_faces.size(), Parallel::LongBlock, GetCostOf(_faces), [&](int i) {
    const ZEOPolyMeshView view = _faces[i]->GetView();
    Parallel::ForEach(view.count, Parallel::LongBlock, [&](int k) {
      std::array<int, 3> corner = view.GetVertices(view.GetTriangleId(k));
      // Joined vertices all get the number that Find returns, and with it that one's position; the
      // positions of the others stay in the list unused.
      for (int& vertex : corner) vertex = _joined->Find(_faceVertices[i].first + vertex);
      elements.vertex[elements.first[i] + k] = corner;
    });
  });
  auto next = elements.vertex.begin() + elements.first[_faces.size()];
  for (std::size_t i = 0; i < _edges.size(); ++i)
    for (int rank = 1; rank < _edges[i]->GetNbVertices(); ++rank) {
      const int vertex = GetEdgeVertex(static_cast<int>(i), rank);
      *next++ = {_joined->Find(vertex), _joined->Find(vertex + 1), -1};
    }
  // Free vertices keep their own numbers, as GetElements joins nothing to them.
  for (std::size_t i = 0; i < _vertices.size(); ++i)
    *next++ = {static_cast<int>(_position.size() - _vertices.size() + i), -1, -1};
  elements.position = std::move(_position);
  return elements;
}

namespace {

bool IsOnFace(const ZEOPolyEdge& edge) {
  for (ZEOPolyEdgeCurveIterator use(&edge); !use.End(); ++use) {
    if (use.GetFaceOrbit()) return true;
  }
  return false;
}

// Sets `position` only if the vertex has neither edges nor faces, since the tests run from left to
// right.
bool IsFree(const ZEOPolyVertex& vertex, ZEOMathPoint& position) {
  ZEOPolyVertexPointIterator point(&vertex);
  return ZEOPolyVertexEdgeIterator(&vertex).End() && ZEOPolyVertexFaceIterator(&vertex).End() && !point.End() &&
         point.GetPoint()->GetPosition(position) == S_OK;
}

void AddFace(ElementBuilder& builder, int number, const ZEOPolyFace& face) {
  for (ZEOPolyFaceCellIterator it(&face); !it.End(); ++it) {
    const auto addVertex = [&](const ZEOPolyVertex& vertex, int meshVertex) {
      builder.AddToVertex(vertex.GetCellTag(), builder.GetFaceVertex(number, meshVertex));
    };
    // An edge joins its inner vertices through its line and its two ends through the body's
    // vertices, which also connects them to other edges there. A cell without an edge is a single
    // vertex on the face.
    if (it.GetEdge()) {
      const ZEOPolySurfaceVertexLine* line = it.GetSurfaceVertexLine();
      builder.AddToEdge(it.GetEdge()->GetCellTag(), {number, line});
      addVertex(*it.GetEdge()->GetStartVertex(), line->GetVertexId(1));
      addVertex(*it.GetEdge()->GetEndVertex(), line->GetVertexId(line->GetNbVertices()));
    } else {
      addVertex(*it.GetVertex(), it.GetSurfaceVertex()->GetVertexId());
    }
  }
}

}  // namespace

// `cells` is filled in the order in which the builder numbers cells, so that an element's cell
// number also finds the cell of the body.
BodyElements GetElements(const ZEOPolyBody& body) {
  std::vector<ZEOPolyCell*> cells;
  std::vector<const ZEOIPolyMesh*> faces;
  std::vector<const ZEOIPolyCurve*> edges;
  std::vector<ZEOMathPoint> vertices;
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    cells.push_back(body.GetFace(i));
    faces.push_back(body.GetFace(i)->GetSurface()->GetMesh());
  }
  for (int i = 1; i <= body.GetNbEdges(); ++i) {
    const ZEOIPolyCurve* curve = IsOnFace(*body.GetEdge(i)) ? nullptr : ZEOPolyGetOwnCurve(*body.GetEdge(i));
    if (!curve) continue;
    cells.push_back(body.GetEdge(i));
    edges.push_back(curve);
  }
  for (int i = 1; i <= body.GetNbVertices(); ++i) {
    ZEOMathPoint position;
    if (!IsFree(*body.GetVertex(i), position)) continue;
    cells.push_back(body.GetVertex(i));
    vertices.push_back(position);
  }

  // Taken before `faces` is moved away; it is also where the edges begin in `cells`.
  const std::size_t nbFaces = faces.size();
  ElementBuilder builder(std::move(faces), edges, std::move(vertices));
  for (std::size_t i = 0; i < nbFaces; ++i) AddFace(builder, static_cast<int>(i), *cells[i]->CastToFace());
  for (std::size_t i = 0; i < edges.size(); ++i) {
    const ZEOPolyEdge& edge = *cells[nbFaces + i]->CastToEdge();
    const int number = static_cast<int>(i);
    builder.AddToVertex(edge.GetStartVertex()->GetCellTag(), builder.GetEdgeVertex(number, 1));
    builder.AddToVertex(edge.GetEndVertex()->GetCellTag(), builder.GetEdgeVertex(number, edges[i]->GetNbVertices()));
  }
  return {builder.Build(), std::move(cells)};
}

}  // namespace Checks
