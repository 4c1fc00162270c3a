#include <algorithm>

#include "BodyBuilder.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

// Vertices and edges, and the faces with what lies on them.
namespace Arrangement {

void BodyBuilder::MakeCells() {
  const bool hasVolumes = _nbVolumes > 0 && _rule.HasVolumes(_arrangement);
  _result = ZEORef<ZEOPolyBody>(ZEOPolyBody::NewNative(hasVolumes));
  MakeVerticesAndEdges();
  std::vector<EdgeUse> uses = GetEdgeUses();
  SortByKey(uses, [](const EdgeUse& use) { return use.face; });
  _meshVertex = Repeat(_face.empty() ? 0 : _mesh.GetNbVertices(), 0);
  auto first = uses.begin();
  for (int i = 0; i < static_cast<int>(_face.size()); ++i) {
    auto last = first;
    while (last != uses.end() && last->face == i) ++last;
    MakeFace(_face[i], std::span(first, last));
    first = last;
  }
}

void BodyBuilder::MakeVerticesAndEdges() {
  RawVector<int> rank(_mesh.GetNbVertices());  // in `_vertex`, and only of those
  for (std::size_t i = 0; i < _vertex.size(); ++i) rank[_vertex[i].first] = static_cast<int>(i);
  // Vertices at edges get their points from them.
  std::vector<unsigned char> isEnd(_vertex.size());
  for (const Edge& edge : _edge) isEnd[rank[edge.vertex.front()]] = isEnd[rank[edge.vertex.back()]] = 1;
  for (auto& [vertex, cell] : _vertex)
    cell = isEnd[rank[vertex]] ? _result->MakeVertex() : Poly::MakeVertex(_result.Get(), _mesh.GetPosition(vertex));
  for (Edge& edge : _edge) {
    ZEOPolyVertex *start = _vertex[rank[edge.vertex.front()]].second, *end = _vertex[rank[edge.vertex.back()]].second;
    const bool isFree = GetKeptUses(edge).empty();
    edge.cell = isFree ? _result->MakeEdge(MakeCurve(edge).Get(), start, end) : _result->MakeEdge(start, end);
  }
}

ZEORef<ZEOPolyLine> BodyBuilder::MakeCurve(const Edge& edge) const {
  ZEORef<ZEOPolyLine> line(ZEOPolyLine::New(1, 0, 0));
  for (int vertex : edge.vertex) line->AppendVertex(_mesh.GetPosition(vertex));
  SetSupport(edge, *line);
  return line;
}

// A piece of an operand's edge lies on the same mathematical curve.
void BodyBuilder::SetSupport(const Edge& edge, ZEOIPolyCurve& curve) const {
  for (const auto& source : edge.sources) {
    if (source.cell->GetDimension() != 1) continue;
    const ZEOPolyEdgeOrbitCurveIterator it(source.cell->GetFirstOrbit());
    if (!it.End()) return ZEOPolyCopySupport(*it.GetCurve(), _core.operand[source.operand - 1]->GetMove(), curve);
  }
}

std::vector<BodyBuilder::EdgeUse> BodyBuilder::GetEdgeUses() const {
  std::vector<EdgeUse> all;
  for (int i = 0; i < static_cast<int>(_edge.size()); ++i) {
    const EdgeBar& bar = _edgeBar[_edge[i].bar];
    const Uses kept = GetKeptUses(_edge[i]);
    const int count = static_cast<int>(kept.size());
    if (bar.isInside) {
      all.push_back({GetFace(kept[0]), i, EdgeUse::Inside});
    } else if (count < 3) {
      for (const BarUse& use : kept) all.push_back({GetFace(use), i, EdgeUse::Border});
    } else {
      // Neighbours that see the same matter between them are a pair; the lower face comes first.
      const std::vector<BarUse> uses = _core.SortAroundBar(kept);
      std::vector<EdgeUse> own;
      std::vector<unsigned char> isPaired(count);
      for (const BarUse& use : uses) own.push_back({GetFace(use), i, EdgeUse::Alone});
      for (int k = 0; k < count; ++k) {
        const int next = (k + 1) % count;
        const int volume = GetPiece(uses[k]).volume[RunsReversed(uses[k]) ? 1 : 0];
        if (volume == 0 || isPaired[k] || isPaired[next]) continue;
        isPaired[k] = isPaired[next] = 1;
        EdgeUse& later = own[k].face < own[next].face ? own[next] : own[k];
        later.kind = EdgeUse::Paired;
        later.partner = std::min(own[k].face, own[next].face);
      }
      all.insert(all.end(), own.begin(), own.end());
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

// The lines of an operand's face, by their edges. On a seam its two sides have one each.
class BodyBuilder::SourceLines {
 public:
  explicit SourceLines(const ZEOPolyFace* face) {
    for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it)
      if (it.GetEdge()) _entry.push_back({it.GetEdge()->GetCellTag(), _nbLeft++, it.GetSurfaceVertexLine()});
    std::ranges::sort(_entry, {}, [](const Entry& entry) { return std::pair(entry.tag, entry.rank); });
  }

  // Hands out each line once; null when the edge has none left.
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

void BodyBuilder::AddEdges(Face& face, std::span<const EdgeUse> uses, ZEOIPolyMesh& mesh) {
  const bool isCopy = face.operand >= 0;
  SourceLines sourceLines(isCopy ? _core.operand[face.operand]->face[face.face].face : nullptr);
  face.isUnedited = isCopy && !AreMerged(face.sources, face.operand + 1);
  int lastEdge = -1;
  ZEORef<ZEOPolySurfaceVertexLine> line;
  for (const EdgeUse& use : uses) {
    const Edge& edge = _edge[use.edge];
    ZEORef<ZEOPolySurfaceVertexLine> known;
    if (isCopy) known = TakeOverLine(face, edge, sourceLines, mesh);
    if (known) {
      line = known;
    } else if (isCopy && use.edge == lastEdge) {
      // Where other faces end inside this one, it uses their edge on both sides; its source may hold the edge once.
      line = MakeLine(edge, {line->GetVertexIds().begin(), line->GetVertexIds().end()}, mesh);
    } else {
      face.isUnedited = false;
      if (isCopy && _numbered.empty()) NumberCopy(face);
      std::vector<int> meshVertices = edge.vertex;
      for (int& vertex : meshVertices) vertex = _meshVertex[vertex];
      line = MakeLine(edge, std::move(meshVertices), mesh);
    }
    lastEdge = use.edge;
    AddEdgeUse(face, use, line.Get());
  }
  if (!sourceLines.AreAllTaken()) face.isUnedited = false;
}

// The line that the source of a copied face has for the edge, or null. It is shared, unless mesh or edge are turned.
ZEORef<ZEOPolySurfaceVertexLine> BodyBuilder::TakeOverLine(const Face& face, const Edge& edge, SourceLines& lines,
                                                           ZEOIPolyMesh& mesh) const {
  const EdgeCopy copy =
      edge.copy.operand != face.operand && edge.ownUses.empty() ? FindCopy(edge, face.operand) : edge.copy;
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
  ZEOPolyEdge* edge = _edge[use.edge].cell;
  if (use.kind == EdgeUse::Border || use.kind == EdgeUse::Inside)
    _result->FaceAddEdge(face.cell, edge, line, use.kind == EdgeUse::Inside ? 3 : 0);
  else
    _result->FaceAddEdge(face.cell, edge, line, use.kind == EdgeUse::Paired ? _face[use.partner].cell : nullptr);
}

// Vertices that stand inside an operand's face stay in the piece that holds their place, unless an edge passes there.
void BodyBuilder::AddMarks(const Face& face, std::span<const EdgeUse> uses, ZEOIPolyMesh& mesh) {
  const int operand = face.operand >= 0 ? face.operand : face.sources.front().operand - 1;
  const OperandBody::Face& own = _core.operand[operand]->face[face.face];
  for (const int mark : own.marks) {
    const int vertex = _mesh.GetOperandVertex(operand, own.GetVertex(mark));
    const int meshVertex = face.operand >= 0 ? mark : _meshVertex[vertex];
    const auto isOnEdge = [&](const EdgeUse& use) { return std::ranges::count(_edge[use.edge].vertex, vertex) > 0; };
    if (meshVertex == 0 || std::ranges::any_of(uses, isOnEdge)) continue;
    auto known = std::ranges::find(_vertex, vertex, &std::pair<int, ZEOPolyVertex*>::first);
    if (known == _vertex.end()) known = _vertex.emplace(known, vertex, _result->MakeVertex());
    _result->FaceAddVertex(face.cell, known->second, ZEORef(ZEOPolySurfaceVertex::New(&mesh, meshVertex)).Get());
  }
}

}  // namespace Arrangement
