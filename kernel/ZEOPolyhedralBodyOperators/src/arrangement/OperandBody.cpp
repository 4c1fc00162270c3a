#include "OperandBody.h"

#include <algorithm>
#include <set>

#include "UnionFind.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

namespace Arrangement {

namespace {

bool IsSolid(const ZEOPolyBody& body) {
  if (body.GetNbVolumes() > 0) return true;
  ZEORef<ZEOPolyBodyAttributes> attributes;
  return body.GetAttributes(attributes.Out()) == S_OK && attributes->GetDomainAttribute(3) == 1;
}

// Maps cells of one body to numbers, initially -1.
class CellNumbers {
 public:
  int& operator[](const ZEOPolyCell* cell) {
    const std::size_t tag = cell->GetCellTag();
    if (tag >= _number.size()) _number.resize(2 * tag + 1, -1);
    return _number[tag];
  }

 private:
  std::vector<int> _number;
};

}  // namespace

OperandBody::OperandBody(ZEOPolyBody& operand, const ZEOMathTransformation* transformation,
                         ZEOPolyArrangement::Kind kind)
    : body(ZEORef<ZEOPolyBody>::Share(&operand)),
      isSolid(kind == ZEOPolyArrangement::AsTyped ? IsSolid(operand) : kind == ZEOPolyArrangement::Solid) {
  if (transformation && !transformation->IsIdentity()) move = *transformation;
  int begin = 0;
  flat.isPart = isSolid && operand.IsPart();
  flat.cell.clear();
  face.reserve(operand.GetNbFaces());
  edge.reserve(operand.GetNbEdges());
  for (int i = 1; i <= operand.GetNbFaces(); ++i) {
    ZEOPolyFace* bodyFace = operand.GetFace(i);
    face.push_back({bodyFace, bodyFace->GetSurface()->GetMesh()->GetView(), begin, {}});
    flat.cell.push_back({begin});
    cell.push_back(bodyFace);
    begin += face.back().view.count;
  }
  for (int i = 1; i <= operand.GetNbEdges(); ++i) edge.push_back({operand.GetEdge(i), {}});
  SetVolumes();
  FindLumps();
  if (CanReadThrough()) {
    const Face& only = face[0];
    flat.position = only.view.position;
    flat.corner = only.view.corner + 1;
    flat.firstVertex = 1;
    flat.nbVertices = only.face->GetSurface()->GetMesh()->GetMaxVertexId() + 1;
    flat.nbTriangles = only.view.count;
    NumberEdges();
  } else {
    std::size_t nbPlaces = 0;  // at most one for each mesh vertex
    for (const Face& meshFace : face)
      nbPlaces += std::min(meshFace.face->GetSurface()->GetMesh()->GetMaxVertexId(), 3 * meshFace.view.count);
    _position.reserve(nbPlaces);
    _nodeOf.reserve(nbPlaces);
    NumberEdges();
    CopyFaces();
    AddFreeCells();
    if (move) ForEach(_position.size(), LongBlock, [&](int i) { _position[i] = *move * _position[i]; });
    for (std::size_t i = 0, count = IsMirrored() ? _node.size() : 0; i < count; ++i) {
      std::swap(_corner[i][1], _corner[i][2]);
      std::swap(_node[i][1], _node[i][2]);
    }
    flat.position = _position.data();
    flat.corner = _corner.data();
    flat.node = _node.data();
    flat.nodeOf = _nodeOf.data();
    flat.nbVertices = static_cast<int>(_position.size());
    flat.nbTriangles = static_cast<int>(_corner.size());
  }
  if (flat.cell.empty()) flat.cell.push_back({0});
  for (const Edge& bodyEdge : edge)
    if (bodyEdge.vertex.size() > 1) flat.edge.emplace_back(bodyEdge.vertex);
  FindBareBorders();
  for (const std::array<int, 2>& bar : _bareBorder) flat.edge.emplace_back(bar);
  std::sort(vertex.begin(), vertex.end());
}

// Sets on which sides of its triangles each face has matter, and the volumes there.
void OperandBody::SetVolumes() {
  if (!isSolid) return;
  nbVolumes = std::max(1, body->GetNbVolumes());
  CellNumbers number;
  for (std::size_t i = 0; i < face.size(); ++i) {
    number[face[i].face] = static_cast<int>(i);
    const int orientation = face[i].face->GetRelativeOrientation();
    if (body->GetNbVolumes() == 0) flat.cell[i].volume = {orientation <= 0, orientation >= 0};
  }
  for (int i = 1; i <= body->GetNbVolumes(); ++i)
    for (ZEOPolyCellOrbit* orbit = body->GetVolume(i)->GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit())
      for (ZEOPolyCellOrbitFaceIterator it(orbit); !it.End(); ++it) {
        std::array<int, 2>& volume = flat.cell[number[it.GetFace()]].volume;
        if (orbit->GetLocation() == 3)
          volume = {i, i};
        else
          volume[it.GetFaceOrientation() > 0 ? 1 : 0] = i;
      }
}

// Groups the faces into lumps, which are connected over edges. Faces of different volumes may have edges in common
// where they only touch. In a part of a body, faces of one volume may be connected by others that are missing.
void OperandBody::FindLumps() {
  flat.isSurface = !isSolid;
  if (face.size() < 2) return;
  CellNumbers number;
  for (std::size_t i = 0; i < face.size(); ++i) number[face[i].face] = static_cast<int>(i);
  UnionFind joined(static_cast<int>(face.size()));
  std::vector<std::pair<const Edge*, int>> last(nbVolumes + 1);  // by volume: its last edge so far, and a face there
  for (Edge& bodyEdge : edge) {
    for (ZEOPolyEdgeCurveIterator it(bodyEdge.edge); !it.End(); ++it) {
      if (!it.GetFace()) continue;
      bodyEdge.lump = number[it.GetFace()];
      const auto [front, behind] = flat.cell[bodyEdge.lump].volume;
      for (const int volume : {front, behind}) {
        if (volume == 0 && front != behind) continue;  // the space around solids connects nothing
        const bool areConnected = flat.isPart ? last[volume].first != nullptr : last[volume].first == &bodyEdge;
        if (areConnected) joined.Join(last[volume].second, bodyEdge.lump);
        last[volume] = {&bodyEdge, bodyEdge.lump};
      }
    }
  }
  std::vector<int> lumpOf(face.size(), -1);
  flat.nbLumps = 0;
  for (std::size_t i = 0; i < face.size(); ++i) {
    int& lump = lumpOf[joined.Find(static_cast<int>(i))];
    if (lump < 0) lump = flat.nbLumps++;
    flat.cell[i].lump = lump;
  }
  for (Edge& bodyEdge : edge) bodyEdge.lump = flat.cell[bodyEdge.lump].lump;
}

void OperandBody::LetFacesMeet() {
  isSolid = flat.isPart = false;
  flat.isSurface = true;
  nbVolumes = 0;
  for (int i = 0; i < static_cast<int>(face.size()); ++i) {
    flat.cell[i].volume = {0, 0};
    flat.cell[i].lump = i;
  }
  flat.nbLumps = std::max(1, static_cast<int>(face.size()));
  flat.doLumpsMeet = flat.nbLumps > 1;
  flat.doOnlyNear = true;
}

namespace {

// Pairs of a face and an edge that runs inside it.
using InnerEdges = std::set<std::pair<const ZEOPolyCell*, const ZEOPolyCell*>>;

InnerEdges FindInnerEdges(std::span<const OperandBody::Edge> edges) {
  InnerEdges inner;
  for (const OperandBody::Edge& edge : edges)
    for (ZEOPolyEdgeCurveIterator it(edge.edge); !it.End(); ++it)
      if (it.GetFaceOrbit() && it.GetFaceOrbit()->GetLocation() == 3) inner.emplace(it.GetFace(), edge.edge);
  return inner;
}

// Returns the mesh vertices at which more than two bars of the face's border end. The border runs along an edge inside
// the face in both directions, so such edges count twice.
std::vector<int> FindPinches(const ZEOPolyFace& face, const InnerEdges& inner = {}) {
  std::vector<int> pinches;
  ZEOPolyVertexValues<unsigned char> nbEnds(*face.GetSurface()->GetMesh());
  const auto count = [&](int vertex, int nbBars) {
    if (nbEnds[vertex] < 3 && (nbEnds[vertex] += nbBars) >= 3) pinches.push_back(vertex);
  };
  for (ZEOPolyFaceCellIterator it(&face); !it.End(); ++it) {
    if (!it.GetEdge()) continue;
    const int nbSides = inner.contains({&face, it.GetEdge()}) ? 2 : 1;
    const std::span<const int> line = it.GetSurfaceVertexLine()->GetVertexIds();
    for (std::size_t i = 0; i < line.size(); ++i) count(line[i], nbSides * (i == 0 || i + 1 == line.size() ? 1 : 2));
  }
  std::sort(pinches.begin(), pinches.end());
  return pinches;
}

std::vector<Bar> GetBarsOnEdges(const ZEOPolyFace& face) {
  std::vector<Bar> bars;
  for (ZEOPolyFaceCellIterator it(&face); !it.End(); ++it) {
    if (!it.GetEdge()) continue;
    const std::span<const int> line = it.GetSurfaceVertexLine()->GetVertexIds();
    for (std::size_t i = 1; i < line.size(); ++i) bars.emplace_back(line[i - 1], line[i]);
  }
  SortBars(bars);
  return bars;
}

// Returns whether these bars are exactly those with a single triangle. All others have two, so that their hashes
// cancel, which is faster than looking for pairs.
bool AreAllEnds(std::span<const Bar> bars, const ZEOPolyMeshView& view) {
  std::uint64_t rest = 0;
  for (const Bar& bar : bars) rest ^= Mix(bar);
  for (int i = 0; i < view.count; ++i) {
    const auto [a, b, c] = view.GetVertices(view.GetTriangleId(i));
    rest ^= Mix(Bar(a, b)) ^ Mix(Bar(b, c)) ^ Mix(Bar(c, a));
  }
  return rest == 0;
}

}  // namespace

bool OperandBody::CanReadThrough() const {
  if (move || face.size() != 1 || face[0].view.triangle || face[0].view.flipped) return false;
  // Each edge of the body must run along the face exactly once, and there must be nothing else.
  int uses = 0;
  for (ZEOPolyFaceCellIterator it(face[0].face); !it.End(); ++it) uses += it.GetEdge() != nullptr;
  if (uses != body->GetNbEdges()) return false;
  CellNumbers count;
  for (ZEOPolyFaceCellIterator it(face[0].face); !it.End(); ++it)
    if (it.GetEdge() && ++count[it.GetEdge()] > 0) return false;
  if (!FindPinches(*face[0].face).empty()) return false;
  for (int i = 1; i <= body->GetNbVertices(); ++i)
    if (ZEOPolyVertexFaceIterator(body->GetVertex(i)).End()) return false;
  return true;
}

// Numbers the vertices on edges, so that all faces at an edge have the same ones.
void OperandBody::NumberEdges() {
  const bool isRead = flat.position != nullptr;
  CellNumbers edgeNumber, vertexNumber;
  for (std::size_t i = 0; i < edge.size(); ++i) edgeNumber[edge[i].edge] = static_cast<int>(i);
  for (Face& meshFace : face) {
    if (!isRead) meshFace.vertexOf = ZEOPolyVertexValues(*meshFace.face->GetSurface()->GetMesh(), -1);
    const auto number = [&](int meshVertex, int wished) {
      if (isRead) return meshVertex;
      int& known = meshFace.vertexOf[meshVertex];
      if (known < 0) known = wished >= 0 ? wished : AddVertex(meshFace.view.position[meshVertex]);
      return known;
    };
    const auto numberEnd = [&](ZEOPolyVertex* end, int meshVertex) {
      int& known = vertexNumber[end];
      const int found = number(meshVertex, known);
      if (known < 0) vertex.emplace_back(known = found, end);
    };
    for (ZEOPolyFaceCellIterator it(meshFace.face); !it.End(); ++it) {
      if (it.GetVertex()) numberEnd(it.GetVertex(), meshFace.marks.emplace_back(it.GetSurfaceVertex()->GetVertexId()));
      if (!it.GetEdge()) continue;
      const std::span<const int> line = it.GetSurfaceVertexLine()->GetVertexIds();
      numberEnd(it.GetEdge()->GetStartVertex(), line.front());
      numberEnd(it.GetEdge()->GetEndVertex(), line.back());
      Edge& along = edge[edgeNumber[it.GetEdge()]];
      const bool isFirst = along.vertex.empty(), isLike = along.vertex.size() == line.size();
      if (isFirst) along.vertex.resize(line.size());
      for (std::size_t i = 0; i < line.size(); ++i) {
        const int known = number(line[i], isLike ? along.vertex[i] : -1);
        if (isFirst) along.vertex[i] = known;
      }
      along.isFree = false;
    }
  }
  for (Edge& along : edge)
    for (ZEOPolyEdgeCurveIterator it(along.edge); !it.End(); ++it)
      if (it.GetFaceOrbit() && it.GetFaceOrbit()->GetLocation() != 3) ++along.nbBorders;
}

void OperandBody::CopyFaces() {
  std::size_t triangles = 0;
  for (const Face& meshFace : face) triangles += meshFace.view.count;
  _corner.resize(triangles);
  _node.resize(triangles);
  const InnerEdges inner = FindInnerEdges(edge);
  ZEOPolyVertexValues<int> nodeOf;
  for (Face& meshFace : face) {
    // Vertices that have a number already lie on edges.
    nodeOf = meshFace.vertexOf;
    const int firstNode = flat.nbNodes;
    for (int& node : nodeOf)
      if (node >= 0) node = flat.nbNodes++;
    const bool hasOthers = flat.nbNodes - firstNode < nodeOf.GetNbNumbers();
    for (int i = 0; i < meshFace.view.count && hasOthers; ++i)
      for (int meshVertex : meshFace.view.corner[meshFace.view.GetTriangleId(i)])
        if (int& number = meshFace.vertexOf[meshVertex]; number < 0) {
          number = AddVertex(meshFace.view.position[meshVertex]);
          nodeOf[meshVertex] = _nodeOf[number];
        }
    ForBlocks(meshFace.view.count, LongBlock, [&](int, int begin, int end) {
      const ZEOPolyMeshView view = meshFace.view;
      const ZEOPolyVertexValues<int>& vertexOf = meshFace.vertexOf;
      const int first = meshFace.begin;
      for (int i = begin; i < end; ++i) {
        const auto [a, b, c] = view.GetVertices(view.GetTriangleId(i));
        _corner[first + i] = {vertexOf[a], vertexOf[b], vertexOf[c]};
        _node[first + i] = {nodeOf[a], nodeOf[b], nodeOf[c]};
      }
    });
    SeparateFans(meshFace, FindPinches(*meshFace.face, inner));
  }
}

// Where the border of a face touches itself, or runs into the face and back, each fan of triangles gets a node of its
// own. The fans are only connected elsewhere, and a cut may separate them there.
void OperandBody::SeparateFans(const Face& meshFace, const std::vector<int>& pinches) {
  if (pinches.empty()) return;
  struct Corner {
    int meshVertex;
    std::array<int, 3> vertex;
    int* node;
  };
  std::vector<Corner> corners;
  for (int i = 0; i < meshFace.view.count; ++i) {
    const std::array<int, 3> vertex = meshFace.view.GetVertices(meshFace.view.GetTriangleId(i));
    for (int k = 0; k < 3; ++k)
      if (std::ranges::binary_search(pinches, vertex[k]))
        corners.push_back({vertex[k], vertex, &_node[meshFace.begin + i][k]});
  }
  // Triangles are connected over bars that lie on none of the face's edges.
  const std::vector<Bar> border = GetBarsOnEdges(*meshFace.face);
  std::vector<std::array<int, 3>> spokes;  // pinch, other end of the bar, corner
  for (int i = 0; i < static_cast<int>(corners.size()); ++i)
    for (int vertex : corners[i].vertex)
      if (const int pinch = corners[i].meshVertex;
          vertex != pinch && !std::ranges::binary_search(border, Bar(vertex, pinch)))
        spokes.push_back({pinch, vertex, i});
  std::ranges::sort(spokes);
  UnionFind fans(static_cast<int>(corners.size()));
  for (std::size_t i = 1; i < spokes.size(); ++i)
    if (spokes[i][0] == spokes[i - 1][0] && spokes[i][1] == spokes[i - 1][1]) fans.Join(spokes[i - 1][2], spokes[i][2]);
  for (int i = 0; i < static_cast<int>(corners.size()); ++i)
    *corners[i].node = fans.Find(i) == i ? flat.nbNodes++ : *corners[fans.Find(i)].node;
}

// Finds the bars where a surface ends although it has no edge there. They have to be known, since the space on both
// sides of a surface is connected around its ends.
void OperandBody::FindBareBorders() {
  if (isSolid) return;
  for (const Face& meshFace : face) {
    const std::vector<Bar> edges = GetBarsOnEdges(*meshFace.face);
    if (AreAllEnds(edges, meshFace.view)) continue;
    const ZEOPolyMeshBars bars(*meshFace.face->GetSurface()->GetMesh());
    for (int half = 0; half < bars.GetNbHalves(); ++half)
      if (bars.IsBorder(half) && !std::ranges::binary_search(edges, Bar(bars.GetStart(half), bars.GetEnd(half))))
        _bareBorder.push_back({meshFace.GetVertex(bars.GetStart(half)), meshFace.GetVertex(bars.GetEnd(half))});
  }
}

// Adds edges on no face as bars, and vertices on no edge or face as points.
void OperandBody::AddFreeCells() {
  CellNumbers vertexNumber;
  for (const auto& [number, bodyVertex] : vertex) vertexNumber[bodyVertex] = number;
  const auto numberEnd = [&](ZEOPolyVertex* end, const ZEOMathPoint& position) {
    int& known = vertexNumber[end];
    if (known < 0) vertex.emplace_back(known = AddVertex(position), end);
    return known;
  };
  const auto begin = [&](ZEOPolyCell* bodyCell) {
    flat.cell.push_back({static_cast<int>(_corner.size())});
    cell.push_back(bodyCell);
  };
  for (Edge& bodyEdge : edge) {
    if (!bodyEdge.isFree) continue;
    const ZEOPolyEdgeOrbitCurveIterator it(bodyEdge.edge->GetFirstOrbit());
    if (it.End()) continue;
    const ZEOIPolyCurve& curve = *it.GetCurve();
    begin(bodyEdge.edge);
    for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) {
      ZEOMathPoint position;
      curve.GetVertexPosition(rank, position);
      bodyEdge.vertex.push_back(rank == 1                       ? numberEnd(bodyEdge.edge->GetStartVertex(), position)
                                : rank == curve.GetNbVertices() ? numberEnd(bodyEdge.edge->GetEndVertex(), position)
                                                                : AddVertex(position));
      if (rank > 1) _corner.push_back({bodyEdge.vertex[rank - 2], bodyEdge.vertex[rank - 1], -1});
    }
  }
  for (int i = 1; i <= body->GetNbVertices(); ++i) {
    ZEOPolyVertex* bodyVertex = body->GetVertex(i);
    const ZEOPolyVertexPointIterator it(bodyVertex);
    ZEOMathPoint position;
    if (vertexNumber[bodyVertex] >= 0 || it.End() || it.GetPoint()->GetPosition(position) != S_OK) continue;
    begin(bodyVertex);
    _corner.push_back({numberEnd(bodyVertex, position), -1, -1});
  }
}

}  // namespace Arrangement
