#include <algorithm>
#include <limits>
#include <map>
#include <set>

#include "BodyBuilder.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralBodyOperators/src/checks/MeshMeasure.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

// The second half: meshes, cells, and what the observer hears.
namespace Arrangement {

// ---- Triangles ----

void BodyBuilder::ListStretches() {
  _stretch = _mesh.CollectFromTriangles<Stretch>([&](int triangle, std::vector<Stretch>& list) {
    const int sheet = _core.regions.GetSheet(_mesh, triangle);
    if (!list.empty() && list.back().sheet == sheet && list.back().first + list.back().count == triangle)
      ++list.back().count;
    else if (GetPiece(sheet).sense != 0)
      list.push_back({sheet, triangle, 1, 0});
  });
}

void BodyBuilder::CountTriangles() {
  for (Stretch& stretch : _stretch) {
    Face& face = _face[_faceOf[stretch.sheet]];
    stretch.position = face.nbTriangles;
    face.nbTriangles += stretch.count;
  }
}

// A face with all triangles of an operand's face, unchanged, takes over its mesh.
void BodyBuilder::FindCopies() {
  std::vector<std::vector<int>> unchanged;  // triangles of each face, -1 as soon as there are others in its place
  std::vector<ZEOMapOfPtrToInt> numberOf(_core.operand.size());
  for (std::size_t k = 0; k < _core.operand.size(); ++k) {
    auto& count = unchanged.emplace_back();
    for (const auto& face : _core.operand[k]->face) {
      numberOf[k].Insert(face.face, static_cast<int>(count.size()));
      count.push_back(face.view.count);
    }
    for (int triangle : _mesh.selection.triangles[k])
      if (const int cell = _core.flat[k].GetCell(triangle); cell < static_cast<int>(count.size())) --count[cell];
  }
  for (const Element& element : _mesh.band.element) {
    if (element.GetNbCorners() < 3) continue;
    for (const SourceTriangle& source : _mesh.band.sources[element.sources]) {
      const auto& corner = _core.flat[source.operand].corner[source.triangle];
      const auto isInPlace = [&](int v) { return _mesh.IsInPlace(source.operand, v); };
      int& count = unchanged[source.operand][_core.flat[source.operand].GetCell(source.triangle)];
      if (count < 0) continue;
      const bool isSame =
          GetSorted(_mesh.GetVertices(source.operand, source.triangle)) == GetSorted(_mesh.GetVertices(element));
      count = isSame && std::all_of(corner.begin(), corner.end(), isInPlace) ? count + 1 : -1;
    }
  }
  for (Face& face : _face)
    for (const auto& source : face.sources) {
      const int operand = source.operand - 1;
      int own = 0;
      numberOf[operand].Locate(source.cell, own);
      if (face.face < 0) face.face = own;
      if (_core.operand[operand]->move || _core.operand[operand]->face[own].view.count != face.nbTriangles ||
          unchanged[operand][own] != face.nbTriangles)
        continue;
      face.operand = operand;
      face.face = own;
      face.orientation = source.orientation;
      break;
    }
}

bool BodyBuilder::HasNormals(const Face& face) const {
  return face.sources.front().cell->CastToFace()->GetSurface()->GetMesh()->HasVertexNormals();
}

void BodyBuilder::GatherTriangles() {
  for (Face& face : _face) {
    if (face.operand >= 0) continue;
    face.triangle = MakeLongVector<std::array<int, 3>>(face.nbTriangles + 1);
    if (HasNormals(face)) face.number.resize(face.nbTriangles);
  }
  const int stretchesPerBlock = static_cast<int>(_stretch.size()) / (1 + _mesh.GetNbTriangles() / LongBlock) + 1;
  ForEach(_stretch.size(), stretchesPerBlock, [&](int number) {
    const Stretch& stretch = _stretch[number];
    Face& face = _face[_faceOf[stretch.sheet]];
    const bool isTurned = _piece[_core.regions.patchOf[stretch.sheet]].sense < 0;
    for (int i = 0; i < stretch.count && face.operand < 0; ++i) {
      const auto [a, b, c] = _mesh.GetVertices(stretch.first + i);
      face.triangle[stretch.position + i + 1] = {a, isTurned ? c : b, isTurned ? b : c};
      if (!face.number.empty()) face.number[stretch.position + i] = stretch.first + i;
    }
  });
}

// ---- Cells ----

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

namespace {

// The support of a source for an image that is turned or moved against it.
void CopySupport(const ZEOIPolySurface& from, const ZEOMathTransformation* move, ZEOIPolySurface& to, int orientation) {
  ZEORef<ZEOPolyMathSurfaceSupport> support;
  ZEOPolyCopySupport(from, move, to);
  if (to.GetMathSupport(support.Out()) != S_OK) return;
  if (orientation < 0) support->SetOrientation(-support->GetOrientation());
  to.SetMathSupport(support.Get());
}

}  // namespace

ZEORef<ZEOIPolySurface> BodyBuilder::CopySurface(const Face& face) const {
  ZEOIPolySurface* source = _core.operand[face.operand]->face[face.face].face->GetSurface();
  if (face.orientation > 0) return ZEORef<ZEOIPolySurface>::Share(source);
  ZEORef<ZEOPolyProxyMesh> proxy(ZEOPolyProxyMesh::New(source));
  proxy->SetFlipped(1, 1);
  CopySupport(*source, nullptr, *proxy, -1);
  return ZEORef<ZEOIPolySurface>::Share(proxy.Get());
}

ZEORef<ZEOIPolySurface> BodyBuilder::MakeMesh(Face& face) {
  const auto& source = face.sources.front();
  const ZEOIPolySurface* surface = source.cell->CastToFace()->GetSurface();
  const bool hasNormals = HasNormals(face);
  face.nbTriangles > 50000 ? NumberLargeFace(face) : NumberFace(face);
  const RawVector<int>& vertices = _numbered;
  std::vector<ZEOMathPoint> positions = MakeLongVector<ZEOMathPoint>(vertices.size() + 1);
  ForEach(vertices.size(), LongBlock, [&](int i) { positions[i + 1] = _mesh.GetPosition(vertices[i]); });
  ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, 0, 0, hasNormals, 0);
  if (hasNormals) {
    std::vector<int> triangleAt(vertices.size() + 1);
    for (int i = 0; i < face.nbTriangles; ++i)
      for (int v : face.triangle[i + 1]) triangleAt[v] = face.number[i];
    mesh->Fill(std::move(positions), std::move(face.triangle));
    for (std::size_t i = 0; i < vertices.size(); ++i)
      mesh->SetVertexNormal(static_cast<int>(i) + 1, source.orientation * GetNormal(triangleAt[i + 1], vertices[i]));
  } else {
    mesh->Fill(std::move(positions), std::move(face.triangle));
  }
  const ZEOMathTransformation* move = _core.operand[source.operand - 1]->GetMove();
  if (move) ZEOPolyMeshCopier::CopyDataLayers(*mesh, move, *mesh, nullptr);  // turns the normals
  if (ZEOPolyMeshNormalComputer::ArePointingBack(*mesh, _core.options.GetQDTolerance().GetResolution())) {
    ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get());
  }
  mesh->Finalize();
  CopySupport(*surface, move, *mesh, source.orientation);
  return ZEORef<ZEOIPolySurface>::Share(mesh.Get());
}

// Gives the vertices of a face numbers from 1 and puts these into its triangles.
void BodyBuilder::NumberFace(Face& face) {
  for (int i = 1; i <= face.nbTriangles; ++i)
    for (int& v : face.triangle[i]) {
      int& number = _meshVertex[v];
      if (number == 0) {
        _numbered.push_back(v);
        number = static_cast<int>(_numbered.size());
      }
      v = number;
    }
}

// The same on many threads, in the order of the vertices.
void BodyBuilder::NumberLargeFace(Face& face) {
  ForEach(face.nbTriangles, LongBlock, [&](int i) {
    for (int v : face.triangle[i + 1]) std::atomic_ref(_meshVertex[v]).store(1, std::memory_order_relaxed);
  });
  _numbered = Expand<int>(
      _meshVertex.size(), LongBlock, [&](int v) { return _meshVertex[v]; }, [](int v, int* entry) { *entry = v; });
  ForEach(_numbered.size(), LongBlock, [&](int i) { _meshVertex[_numbered[i]] = i + 1; });
  ForEach(face.nbTriangles, LongBlock, [&](int i) {
    for (int& v : face.triangle[i + 1]) v = _meshVertex[v];
  });
}

// The normal that the source of a triangle has in the place of a vertex, before the operand was moved.
ZEOMathVector BodyBuilder::GetNormal(int triangle, int vertex) const {
  SourceTriangle own;
  const SourceTriangle source = _mesh.GetSources(triangle, own).front();
  const OperandBody& operand = *_core.operand[source.operand];
  const OperandBody::Face& face = operand.face[_core.flat[source.operand].GetCell(source.triangle)];
  auto corner = face.view.GetVertices(face.view.GetTriangleId(source.triangle - face.begin));
  if (operand.IsMirrored()) std::swap(corner[1], corner[2]);
  const auto& flatCorner = operand.flat.corner[source.triangle];
  const ZEOMathPoint place = _mesh.GetPosition(vertex);
  const ZEOMathPoint &a = operand.flat.position[flatCorner[0]], &b = operand.flat.position[flatCorner[1]],
                     &c = operand.flat.position[flatCorner[2]];
  const ZEOMathVector area = (b - a) ^ (c - a);
  const double square = area.SquareNorm();
  double weight[3] = {1, 0, 0};
  if (square > 0) {
    weight[1] = ((place - a) ^ (c - a)) * area / square;
    weight[2] = ((b - a) ^ (place - a)) * area / square;
    weight[0] = 1 - weight[1] - weight[2];
  }
  ZEOMathVector sum(0, 0, 0);
  for (int k = 0; k < 3; ++k) {
    ZEOMathVector normal;
    face.face->GetSurface()->GetMesh()->GetVertexNormal(corner[k], normal);
    sum = sum + std::clamp(weight[k], 0.0, 1.0) * normal;
  }
  sum.Normalize();
  return sum;
}

// Lays the numbers of the copied mesh on the vertices at its edges.
void BodyBuilder::NumberCopy(const Face& face) {
  const OperandBody& operand = *_core.operand[face.operand];
  const OperandBody::Face& source = operand.face[face.face];
  for (int i = 0; i < source.view.count; ++i)
    for (int meshVertex : source.view.corner[source.view.GetTriangleId(i)]) {
      const int vertex = _mesh.GetOperandVertex(face.operand, source.GetVertex(meshVertex));
      if (_meshVertex[vertex] != 0 || !_core.regions.isSpecial[vertex]) continue;
      _meshVertex[vertex] = meshVertex;
      _numbered.push_back(vertex);
    }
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

// ---- Volumes ----

void BodyBuilder::MakeVolumes() {
  std::vector<std::array<int, 2>> volumeOf(_face.size());
  for (std::size_t i = 0; i < _faceOf.size(); ++i) {
    if (_faceOf[i] < 0) continue;
    const KeptPatch& piece = _piece[_core.regions.patchOf[i]];
    volumeOf[_faceOf[i]] = piece.volume;
    if (piece.isTwoSided) _face[_faceOf[i]].cell->SetRelativeOrientation(0);
  }
  if (!_result->IsInVolumeMode()) return;
  const std::vector<bool> isOpen = FindOpenVolumes(volumeOf);
  UnionFind skins = FindSkins(volumeOf);
  std::vector<std::vector<int>> sidesOf(_nbVolumes + 1);
  for (int i = 0; i < static_cast<int>(_face.size()); ++i)
    for (int side = 0; side < 2; ++side) sidesOf[volumeOf[i][side]].push_back(2 * i + side);
  for (int v = 1; v <= _nbVolumes; ++v) {
    if (isOpen[v]) {
      MakeOpenVolume(v, sidesOf[v], volumeOf);
      continue;
    }
    const std::vector<Skin> own = GetSkins(sidesOf[v], skins, volumeOf);
    for (const std::vector<int>& part : SeparateSkins(own)) {
      ZEOPolyVolume* volume = _result->MakeVolume();
      _volume.push_back({volume, v});
      for (const int number : part)
        for (const int side : own[number].sides) {
          const Skin::Location location = own[number].location;
          _result->VolumeAddFace(volume, _face[side / 2].cell,
                                 location == Skin::Full ? 0
                                 : side % 2 == 1        ? 1
                                                        : -1,
                                 location);
        }
    }
  }
}

ZEOPolyArrangement::VolumesWithRegion BodyBuilder::GetVolumes() const {
  std::vector<int> regionOf(_nbVolumes + 1);
  for (int region = 1; region < std::ssize(_volumeOf); ++region) {
    if (_isThin.empty() || !_isThin[region]) regionOf[_volumeOf[region]] = region;
  }
  ZEOPolyArrangement::VolumesWithRegion volumes;
  for (const auto& [volume, number] : _volume) volumes.emplace_back(volume, regionOf[number]);
  return volumes;
}

// Those that go on beyond a part: along some edge their faces don't cancel.
std::vector<bool> BodyBuilder::FindOpenVolumes(const std::vector<std::array<int, 2>>& volumeOf) const {
  std::vector<bool> isOpen(_nbVolumes + 1);
  if (!_core.HasParts()) return isOpen;
  for (const Edge& edge : _edge) {
    ZEOSmallVector<std::pair<int, int>, 4> sums;  // by volume
    for (const BarUse& use : GetKeptUses(edge))
      for (int side = 0; side < 2; ++side) {
        const int volume = volumeOf[GetFace(use)][side];
        const auto known = std::ranges::find(sums, volume, &std::pair<int, int>::first);
        const int sense = RunsReversed(use) == side ? 1 : -1;
        known != sums.end() ? void(known->second += sense) : sums.push_back({volume, sense});
      }
    for (const auto& [volume, sum] : sums)
      if (sum != 0) isOpen[volume] = true;
  }
  isOpen[0] = false;
  return isOpen;
}

// Which of its skins is the outer one shows only with the missing faces.
void BodyBuilder::MakeOpenVolume(int number, const std::vector<int>& sides,
                                 const std::vector<std::array<int, 2>>& volumeOf) {
  ZEOPolyVolume* volume = _result->MakeVolume();
  _volume.push_back({volume, number});
  for (const int side : sides) {
    const bool isFull = volumeOf[side / 2][0] == volumeOf[side / 2][1], isBehind = side % 2 == 1;
    if (isFull && !isBehind) continue;
    _result->VolumeAddFace(volume, _face[side / 2].cell,
                           isFull     ? 0
                           : isBehind ? 1
                                      : -1,
                           isFull ? Skin::Full : Skin::Outer);
  }
  _result->SetPart();
}

// Those of one volume. A face with the volume on both sides is a skin by itself.
std::vector<BodyBuilder::Skin> BodyBuilder::GetSkins(const std::vector<int>& sides, UnionFind& skins,
                                                     const std::vector<std::array<int, 2>>& volumeOf) const {
  std::vector<Skin> closed, full;
  std::map<int, std::size_t> numberOf;
  for (const int side : sides) {
    if (const auto& both = volumeOf[side / 2]; both[0] == both[1]) {
      if (side % 2 == 1) full.push_back({Skin::Full, {side}});
      continue;
    }
    const auto [entry, isNew] = numberOf.try_emplace(skins.Find(side), closed.size());
    if (isNew) closed.push_back({Skin::Outer, {}});
    closed[entry->second].sides.push_back(side);
  }
  if (closed.size() > 1) {
    for (Skin& skin : closed) {
      skin.size = GetSignedVolume(skin);
      if (skin.size <= 0) skin.location = Skin::Inner;
    }
    std::ranges::max_element(closed, {}, &Skin::size)->location = Skin::Outer;
  }
  closed.insert(closed.end(), full.begin(), full.end());
  return closed;
}

// The closed skins of each volume, as sets of sides. A skin goes on where
// the volume uses an edge twice. Where it touches itself, skins that are closed by themselves don't count; what is
// still open after that closes as a whole. Only counting decides: angles tell nothing between thin layers.
UnionFind BodyBuilder::FindSkins(const std::vector<std::array<int, 2>>& volumeOf) const {
  struct SideUse {
    int edge, volume, side, sense;
  };
  std::vector<SideUse> open;
  for (int i = 0; i < static_cast<int>(_edge.size()); ++i)
    for (const BarUse& use : GetKeptUses(_edge[i])) {
      const int face = GetFace(use);
      for (int side = 0; side < 2; ++side)
        if (const int volume = volumeOf[face][side]; volume != 0 && volume != volumeOf[face][1 - side])
          open.push_back({i, volume, 2 * face + side, RunsReversed(use) == side ? 1 : -1});
    }
  std::ranges::stable_sort(open, {}, [](const SideUse& use) { return std::pair(use.edge, use.volume); });

  UnionFind skins(2 * static_cast<int>(_face.size()));
  for (bool isStuck = false; !open.empty();) {
    std::map<std::pair<int, int>, int> balance;  // by edge and skin
    std::vector<SideUse> touching;
    for (auto first = open.begin(), last = first; first != open.end(); first = last) {
      while (last != open.end() && last->edge == first->edge && last->volume == first->volume) ++last;
      for (const SideUse& use : std::span(first, last))
        isStuck || last - first == 2 ? skins.Join(first->side, use.side) : touching.push_back(use);
    }
    for (const SideUse& use : touching) balance[{use.edge, skins.Find(use.side)}] += use.sense;
    std::set<int> openSkins;
    for (const auto& [place, sum] : balance)
      if (sum != 0) openSkins.insert(place.second);
    std::erase_if(touching, [&](const SideUse& use) { return !openSkins.contains(skins.Find(use.side)); });
    isStuck = touching.size() == open.size();
    open = std::move(touching);
  }
  return skins;
}

// Where bars vanished, a thin volume can have fallen apart: each outer skin makes one of its own, with what lies
// inside.
std::vector<std::vector<int>> BodyBuilder::SeparateSkins(const std::vector<Skin>& skins) const {
  std::vector<std::vector<int>> parts;  // the outer skin first
  std::vector<int> others;
  for (int i = 0; i < static_cast<int>(skins.size()); ++i)
    skins[i].location == Skin::Outer ? parts.push_back({i}) : others.push_back(i);
  if (parts.size() == 1) parts[0].insert(parts[0].end(), others.begin(), others.end());
  if (parts.size() < 2 || others.empty()) return parts;

  ZEOPolySkinNesting nesting(_core.options.GetEffectiveTolerance());
  for (const Skin& skin : skins) {
    nesting.AddSkin();
    for (int side : skin.sides) nesting.AddMesh(*_face[side / 2].cell->GetSurface()->GetMesh(), side % 2 == 1 ? 1 : -1);
  }
  // Each goes to the smallest one around it, in doubt to the largest.
  std::ranges::stable_sort(parts, {}, [&](const std::vector<int>& part) { return skins[part[0]].size; });
  for (const int skin : others) {
    const auto isAround = [&](const auto& part) { return nesting.IsEnclosing({{part[0], 1}}, skin) == S_OK; };
    std::find_if(parts.begin(), parts.end() - 1, isAround)->push_back(skin);
  }
  return parts;
}

// Seen from a point of its own, for it may be tiny and far from all else.
double BodyBuilder::GetSignedVolume(const Skin& skin) const {
  const auto getMesh = [&](int side) -> const ZEOIPolyMesh& { return *_face[side / 2].cell->GetSurface()->GetMesh(); };
  const ZEOPolyMeshView view = getMesh(skin.sides[0]).GetView();
  const ZEOMathPoint origin = view.position[view.GetVertices(view.GetTriangleId(0))[0]];
  double sum = 0;
  for (const int side : skin.sides) sum += (side % 2 == 1 ? 1 : -1) * Checks::MeasureMesh(getMesh(side), origin).volume;
  return sum;
}

void BodyBuilder::SetType() {
  if (_nbVolumes > 0)
    Poly::SetSolidType(_result.Get());
  else if (!_face.empty())
    Poly::SetSkinType(_result.Get());
  else if (!_edge.empty())
    Poly::SetWireType(_result.Get());
  else
    Poly::SetPointType(_result.Get());
}

// ---- Reports ----

// Valid until the next call.
ZEOPolyBodyOperandCellIterator* BodyBuilder::Tell(const Sources& sources) const {
  _told.RemoveAll();
  for (const auto& source : sources)
    _told.Append(source.operand, _core.operand[source.operand - 1]->body.Get(), source.cell, source.orientation);
  return &_told;
}

void BodyBuilder::Report(ZEOPolyBodyNaryObserver& observer) const {
  observer.Begins();
  for (const auto& [vertex, cell] : _vertex) ReportVertex(observer, vertex, cell);
  for (const Edge& edge : _edge) {
    if (const EdgeCopy& copy = edge.copy; copy.edge >= 0) {
      const OperandBody& operand = *_core.operand[copy.operand];
      observer.UneditedCurves(*edge.cell, *operand.edge[copy.edge].edge, *operand.body, copy.operand + 1,
                              copy.orientation);
    }
    observer.EndEdge(edge.cell, Tell(edge.sources));
  }
  for (const Face& face : _face) {
    if (face.isUnedited) {
      const OperandBody& operand = *_core.operand[face.operand];
      observer.UneditedSurface(*face.cell, *operand.face[face.face].face, *operand.body, face.operand + 1,
                               face.orientation, nullptr);
    }
    observer.EndFace(face.cell, Tell(face.sources));
  }
  ReportVolumes(observer);
  observer.Result();
  observer.Ends();
}

void BodyBuilder::ReportVertex(ZEOPolyBodyNaryObserver& observer, int vertex, ZEOPolyVertex* cell) const {
  const auto sources = _core.GetVertexSources(vertex);
  for (const auto& source : sources) {
    const OperandBody& operand = *_core.operand[source.operand - 1];
    ZEOPolyVertex* own = source.cell->CastToVertex();
    ZEOMathPoint place;
    if (!own || operand.move || AreMerged(sources, source.operand) ||
        ZEOPolyVertexPointIterator(own).GetPoint()->GetPosition(place) != S_OK || place != _mesh.GetPosition(vertex))
      continue;
    observer.UneditedPoints(*cell, *own, *operand.body, source.operand);
    break;
  }
  observer.EndVertex(cell, Tell(sources));
}

// A volume names those of the operands that hold a part of it, thin ones that it took over left out.
void BodyBuilder::ReportVolumes(ZEOPolyBodyNaryObserver& observer) const {
  if (_volume.empty()) return;
  std::vector<Sources> sources(_nbVolumes + 1);
  for (std::size_t region = 0; region < _volumeOf.size(); ++region)
    if (_rule.IsSourceOfVolume(static_cast<int>(region)) && (_isThin.empty() || !_isThin[region]))
      std::ranges::copy(_core.GetRegionSources()[region], std::back_inserter(sources[_volumeOf[region]]));
  for (Sources& list : sources) std::ranges::stable_sort(list, {}, &ZEOPolyArrangement::Source::operand);
  for (const auto& [volume, number] : _volume) observer.EndVolume(volume, Tell(sources[number]));
}

}  // namespace Arrangement
