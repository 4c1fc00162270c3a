#include <algorithm>
#include <optional>

#include "BodyBuilder.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

// Makes the vertices and edges, and the faces with all that lies on them.
namespace Arrangement {

void BodyBuilder::MakeCells() {
  const bool hasVolumes = _choice.GetNbVolumes() > 0 && _rule.HasVolumes(_arrangement);
  if (!_result) _result = ZEORef<ZEOPolyBody>(ZEOPolyBody::NewNative(hasVolumes));
  MakeVerticesAndEdges();
  std::vector<EdgeUse> uses = GetEdgeUses();
  SortByKey(uses, [](const EdgeUse& use) { return use.face; });
  _meshVertex = Repeat(_layout->faces.empty() ? 0 : _mesh.GetNbVertices(), 0);
  auto first = uses.begin();
  for (int i = 0; i < static_cast<int>(_layout->faces.size()); ++i) {
    constexpr int Many = 4096;
    if (i % Many == Many - 1) ZEOBarOfRun::CheckForCancel();
    auto last = first;
    while (last != uses.end() && last->face == i) ++last;
    MakeFace(_layout->faces[i], std::span(first, last));
    first = last;
  }
}

void BodyBuilder::MakeVerticesAndEdges() {
  RawVector<int> rank(_mesh.GetNbVertices());  // by vertex: its place in `_vertex`; not set for others
  for (std::size_t i = 0; i < _vertex.size(); ++i) rank[_vertex[i].first] = static_cast<int>(i);
  // Vertices at edges get their points from the edges.
  std::vector<unsigned char> isEnd(_vertex.size());
  for (const Edge& edge : _layout->edges) isEnd[rank[edge.vertex.front()]] = isEnd[rank[edge.vertex.back()]] = 1;
  for (auto& [vertex, cell] : _vertex) {
    cell = _core.passages ? _core.passages->GetVertex(vertex) : nullptr;
    if (cell) continue;
    cell = isEnd[rank[vertex]] ? _result->MakeVertex() : Poly::MakeVertex(_result.Get(), _mesh.GetPosition(vertex));
  }
  for (Edge& edge : _layout->edges) {
    ZEOPolyVertex *start = _vertex[rank[edge.vertex.front()]].second, *end = _vertex[rank[edge.vertex.back()]].second;
    const bool isPassage = _layout->IsPassage(edge);
    edge.cell = isPassage ? _core.passages->GetEdge(start, end) : nullptr;
    if (edge.cell) continue;
    const bool isFree = _layout->GetUses(edge).empty();
    edge.cell = isFree ? _result->MakeEdge(MakeCurve(edge).Get(), start, end) : _result->MakeEdge(start, end);
    if (isPassage) _core.passages->Add(edge.vertex.front(), edge.vertex.back(), *edge.cell);
  }
}

ZEORef<ZEOPolyLine> BodyBuilder::MakeCurve(const Edge& edge) const {
  ZEORef<ZEOPolyLine> line(ZEOPolyLine::New(1, 0, 0));
  for (int vertex : edge.vertex) line->AppendVertex(_mesh.GetPosition(vertex));
  SetSupport(edge, *line);
  return line;
}

// Lets a piece of an operand's edge keep its mathematical curve.
void BodyBuilder::SetSupport(const Edge& edge, ZEOIPolyCurve& curve) const {
  for (const auto& source : edge.sources) {
    if (source.cell->GetDimension() != 1) continue;
    const ZEOPolyEdgeOrbitCurveIterator it(source.cell->GetFirstOrbit());
    if (!it.End()) return ZEOPolyCopySupport(*it.GetCurve(), _core.operand[source.operand]->GetMove(), curve);
  }
}

std::vector<BodyBuilder::EdgeUse> BodyBuilder::GetEdgeUses() const {
  std::vector<EdgeUse> all;
  for (int i = 0; i < static_cast<int>(_layout->edges.size()); ++i) {
    const Layout::EdgeBar& bar = _layout->edgeBars[_layout->edges[i].bar];
    const Layout::Uses kept = _layout->GetUses(_layout->edges[i]);
    const int count = static_cast<int>(kept.size());
    if (bar.isInside) {
      all.push_back({_layout->GetFace(kept[0]), i, EdgeUse::Inside});
    } else if (count < 3 && !_layout->IsPassage(_layout->edges[i])) {
      for (const BarUse& use : kept) all.push_back({_layout->GetFace(use), i, EdgeUse::Border});
    } else {
      // Neighbours with the same matter between them are a pair; the lower face comes first. Where bars were merged,
      // pairs may be nested like brackets.
      const std::vector<BarUse> uses = _core.SortAroundBar(kept);
      const auto getMatter = [&](int k, bool isAhead) {
        return _choice.Get(uses[k]).volume[_choice.RunsReversed(uses[k]) == isAhead ? 1 : 0];
      };
      std::vector<EdgeUse> edgeUses;
      std::vector<unsigned char> isPaired(count);
      std::vector<int> open;  // uses without a partner yet
      for (const BarUse& use : uses) edgeUses.push_back({_layout->GetFace(use), i, EdgeUse::Alone});
      for (int step = 0; step < 2 * count && !isPaired[step % count]; ++step) {
        const int k = step % count, matter = getMatter(k, false);
        const int last = open.empty() ? k : open.back();
        if (last == k || matter == 0 || getMatter(last, true) != matter) {
          if (step < count) open.push_back(k);
          continue;
        }
        open.pop_back();
        isPaired[last] = isPaired[k] = 1;
        EdgeUse& later = edgeUses[last].face < edgeUses[k].face ? edgeUses[k] : edgeUses[last];
        later.kind = EdgeUse::Paired;
        later.partner = std::min(edgeUses[last].face, edgeUses[k].face);
      }
      all.insert(all.end(), edgeUses.begin(), edgeUses.end());
    }
  }
  return all;
}

void BodyBuilder::MakeFace(Face& face, std::span<const EdgeUse> uses) {
  const ZEORef<ZEOIPolySurface> surface = face.operand >= 0 ? CopySurface(face) : MakeMesh(face);
  face.cell = _result->MakeFace(surface.Get());
  AddEdges(face, uses, *surface->GetMesh());
  AddMarks(face, uses, *surface->GetMesh());
  ForEach(_numbered.size(), 4 * LongBlock, [&](int i) { _meshVertex[_numbered[i]] = 0; });
  _numbered.clear();
}

// The lines of an operand's face, by their edges. The two sides of a seam have one each.
class BodyBuilder::SourceLines {
 public:
  explicit SourceLines(const ZEOPolyFace* face) {
    for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it)
      if (it.GetEdge()) _entry.push_back({it.GetEdge()->GetCellTag(), _nbLeft++, it.GetSurfaceVertexLine()});
    std::ranges::sort(_entry, {}, [](const Entry& entry) { return std::pair(entry.tag, entry.rank); });
  }

  // Returns each line of the edge once, then null.
  ZEOPolySurfaceVertexLine* Take(const ZEOPolyEdge& edge) {
    for (Entry& entry : std::ranges::equal_range(_entry, edge.GetCellTag(), {}, &Entry::tag))
      if (entry.line) return --_nbLeft, std::exchange(entry.line, nullptr);
    return nullptr;
  }
  bool AreAllTaken() const { return _nbLeft == 0; }

 private:
  struct Entry {
    int tag, rank;
    ZEOPolySurfaceVertexLine* line;
  };
  ZEOSmallVector<Entry, 8> _entry;
  int _nbLeft = 0;
};

// Finds the vertices of edges in the mesh that a face takes over. Where the border of the face touches itself, as along
// a seam, the mesh has such a vertex once for each side.
class BodyBuilder::CopiedVertices {
 public:
  CopiedVertices(BodyBuilder& builder, const Face& face, std::span<const EdgeUse> uses) {
    for (const EdgeUse& use : uses)
      for (int vertex : builder._layout->edges[use.edge].vertex)
        if (std::exchange(builder._meshVertex[vertex], 1) == 0) builder._numbered.push_back(vertex);
    const OperandBody::Face& source = builder._core.operand[face.operand]->face[face.face];
    for (int i = 0; i < source.view.count; ++i)
      for (int meshVertex : source.view.corner[source.view.GetTriangleId(i)]) {
        const int vertex = builder._mesh.GetOperandVertex(face.operand, source.GetVertex(meshVertex));
        if (builder._meshVertex[vertex] != 0) _number.emplace_back(vertex, meshVertex);
      }
    SortPairs(_number);
    RemoveRepeats(_number);
    for (ZEOPolyFaceCellIterator it(source.face); !it.End(); ++it) {
      if (!it.GetEdge()) continue;
      const std::span<const int> line = it.GetSurfaceVertexLine()->GetVertexIds();
      for (std::size_t i = 1; i < line.size(); ++i) _border.emplace_back(line[i - 1], line[i]);
    }
    SortBars(_border);
    _isTaken.resize(_border.size());
  }

  // Returns the mesh vertices along an edge. For a seam, each call returns one of its two sides. An edge that runs into
  // the face and back has the same vertices on both.
  std::vector<int> Take(std::span<const int> vertices) {
    std::vector<int> path = Follow(vertices, true);
    if (path.empty()) path = Follow(vertices, false);
    for (std::size_t i = 1; i < path.size(); ++i) _isTaken[FindBar(path[i - 1], path[i])] = 1;
    for (std::size_t i = path.size(); i < vertices.size(); ++i) path.push_back(GetNumbers(vertices[i])[0].second);
    return path;
  }

 private:
  std::span<const std::pair<int, int>> GetNumbers(int vertex) const {
    return std::ranges::equal_range(_number, vertex, {}, &std::pair<int, int>::first);
  }
  // Returns the place of a bar on the border, or -1.
  int FindBar(int from, int to) const {
    const auto bar = std::ranges::lower_bound(_border, Bar(from, to));
    return bar != _border.end() && *bar == Bar(from, to) ? static_cast<int>(bar - _border.begin()) : -1;
  }

  // Follows the border along the given vertices, with `isFree` only over bars that no edge has taken yet. Returns an
  // empty list if it can't.
  std::vector<int> Follow(std::span<const int> vertices, bool isFree) const {
    for (const auto& [first, start] : GetNumbers(vertices[0])) {
      std::vector<int> path{start};
      for (const int vertex : vertices.subspan(1)) {
        const auto numbers = GetNumbers(vertex);
        const auto next = std::ranges::find_if(numbers, [&](const auto& entry) {
          const int bar = FindBar(path.back(), entry.second);
          return bar >= 0 && !(isFree && _isTaken[bar]);
        });
        if (next == numbers.end()) break;
        path.push_back(next->second);
      }
      if (path.size() == vertices.size()) return path;
    }
    return {};
  }

  RawVector<std::pair<int, int>> _number;  // vertex of the arrangement, and a vertex of the mesh
  std::vector<Bar> _border;                // bars of mesh vertices, sorted
  std::vector<unsigned char> _isTaken;     // by bar of the border: an edge has it
};

void BodyBuilder::AddEdges(Face& face, std::span<const EdgeUse> uses, ZEOIPolyMesh& mesh) {
  const bool isCopy = face.operand >= 0;
  SourceLines sourceLines(isCopy ? _core.operand[face.operand]->face[face.face].face : nullptr);
  face.isUnedited = isCopy && !AreMerged(face.sources, face.operand);
  std::optional<CopiedVertices> copied;
  int lastKnown = -1;
  ZEORef<ZEOPolySurfaceVertexLine> line;
  for (const EdgeUse& use : uses) {
    const Edge& edge = _layout->edges[use.edge];
    ZEORef<ZEOPolySurfaceVertexLine> known;
    if (isCopy) known = TakeOverLine(face, edge, sourceLines, mesh);
    if (known) {
      line = known;
      lastKnown = use.edge;
    } else if (use.edge == lastKnown) {
      // If other faces end inside this one, it has their edge on both sides, but its source may have the edge only
      // once.
      line = MakeLine(edge, {line->GetVertexIds().begin(), line->GetVertexIds().end()}, mesh);
    } else {
      face.isUnedited = false;
      if (isCopy && !copied) copied.emplace(*this, face, uses);
      std::vector<int> meshVertices = isCopy ? copied->Take(edge.vertex) : edge.vertex;
      if (!isCopy)
        for (int& vertex : meshVertices) vertex = _meshVertex[vertex];
      line = MakeLine(edge, std::move(meshVertices), mesh);
    }
    AddEdgeUse(face, use, line.Get());
  }
  if (!sourceLines.AreAllTaken()) face.isUnedited = false;
}

// Returns the line that the source of a copied face has for the edge, or null. The line is shared, unless the mesh or
// the edge is reversed.
ZEORef<ZEOPolySurfaceVertexLine> BodyBuilder::TakeOverLine(const Face& face, const Edge& edge, SourceLines& lines,
                                                           ZEOIPolyMesh& mesh) const {
  const Layout::EdgeCopy copy =
      edge.copy.operand != face.operand && edge.ownUses.empty() ? _layout->FindCopy(edge, face.operand) : edge.copy;
  if (copy.operand != face.operand) return ZEORef<ZEOPolySurfaceVertexLine>();
  ZEOPolySurfaceVertexLine* line = lines.Take(*_core.operand[copy.operand]->edge[copy.edge].edge);
  if (!line || (copy.orientation > 0 && line->GetMesh() == &mesh)) return ZEORef<ZEOPolySurfaceVertexLine>::Share(line);
  std::vector<int> meshVertices(line->GetVertexIds().begin(), line->GetVertexIds().end());
  if (copy.orientation < 0) std::ranges::reverse(meshVertices);
  return MakeLine(edge, std::move(meshVertices), mesh);
}

ZEORef<ZEOPolySurfaceVertexLine> BodyBuilder::MakeLine(const Edge& edge, std::vector<int> meshVertices,
                                                       ZEOIPolyMesh& mesh) const {
  ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::NewThrough(&mesh, meshVertices));
  SetSupport(edge, *line);
  return line;
}

void BodyBuilder::AddEdgeUse(const Face& face, const EdgeUse& use, ZEOPolySurfaceVertexLine* line) {
  ZEOPolyEdge* edge = _layout->edges[use.edge].cell;
  if (use.kind == EdgeUse::Border || use.kind == EdgeUse::Inside)
    _result->FaceAddEdge(face.cell, edge, line, use.kind == EdgeUse::Inside ? 3 : 0);
  else
    _result->FaceAddEdge(face.cell, edge, line,
                         use.kind == EdgeUse::Paired ? _layout->faces[use.partner].cell : nullptr);
}

// Keeps vertices that lie inside an operand's face, in the piece of the face that has their position, unless an edge
// passes there.
void BodyBuilder::AddMarks(const Face& face, std::span<const EdgeUse> uses, ZEOIPolyMesh& mesh) {
  const int operand = face.operand >= 0 ? face.operand : face.sources.front().operand;
  const OperandBody::Face& sourceFace = _core.operand[operand]->face[face.face];
  for (const int mark : sourceFace.marks) {
    const int vertex = _mesh.GetOperandVertex(operand, sourceFace.GetVertex(mark));
    const int meshVertex = face.operand >= 0 ? mark : _meshVertex[vertex];
    const auto isOnEdge = [&](const EdgeUse& use) {
      return std::ranges::count(_layout->edges[use.edge].vertex, vertex) > 0;
    };
    if (meshVertex == 0 || std::ranges::any_of(uses, isOnEdge)) continue;
    auto known = std::ranges::find(_vertex, vertex, &std::pair<int, ZEOPolyVertex*>::first);
    if (known == _vertex.end()) known = _vertex.emplace(known, vertex, _result->MakeVertex());
    _result->FaceAddVertex(face.cell, known->second, ZEORef(ZEOPolySurfaceVertex::New(&mesh, meshVertex)).Get());
  }
}

}  // namespace Arrangement
