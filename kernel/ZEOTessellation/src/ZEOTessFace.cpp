#include "ZEOTessFace.h"

#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOTessChart.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

namespace {

std::vector<ZEOMathPoint> GetPoints(const ZEOIPolyCurve& curve) {
  std::vector<ZEOMathPoint> points(curve.GetNbVertices());
  for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) curve.GetVertexPosition(rank, points[rank - 1]);
  return points;
}

class FaceMesher {
 public:
  FaceMesher(const ZEOFace& face, const ZEOTessChart& chart) : _chart(chart) {
    short onSurface = 1;
    face.GetGeometry(&onSurface);
    _isLeftOfLoops = onSurface != -1;
  }

  bool AddLoop(const ZEOTessLoop& loop);
  bool AddVertex(const ZEOVertex& vertex);
  bool AddInnerSpots();
  bool MakeMesh(bool withNormals, ZEOTessFaceMesh& mesh) const;

 private:
  // A vertex of the mesh. On a pole of the surface it has several places.
  struct Node {
    ZEOMathPoint point;
    ZEOMathDirection normal;
    int lastPlace;
  };

  int AddNode(const ZEOTessSpot& spot);
  int AddNode(const ZEOVertex* vertex, const ZEOTessSpot& spot);
  const std::vector<int>& AddLine(const ZEOTessLoopEdge& use, const std::vector<ZEOTessSpot>& spots);
  int AddPlace(int node, const ZEOMathPoint2D& place);
  void AddBar(int from, int to, bool isBorder);

  const ZEOTessChart& _chart;
  bool _isLeftOfLoops;  // Seen in the plane of the chart.
  std::vector<Node> _nodes;
  ZEOPolyOutline2D _outline;
  std::vector<int> _nodeOfPlace;

  std::vector<std::pair<const ZEOVertex*, int>> _vertices;  // With their nodes.
  ZEOMapOfPtrToInt _nodeOfVertex;                           // From 1.
  std::vector<std::pair<const ZEOEdge*, std::vector<int>>> _lines;
  ZEOMapOfPtrToInt _lineOfEdge;  // From 1.
};

int FaceMesher::AddNode(const ZEOTessSpot& spot) {
  _nodes.push_back({spot.point, spot.normal, -1});
  return static_cast<int>(_nodes.size()) - 1;
}

int FaceMesher::AddNode(const ZEOVertex* vertex, const ZEOTessSpot& spot) {
  if (const int known = _nodeOfVertex.Get(vertex)) return known - 1;
  const int node = AddNode(spot);
  _nodeOfVertex.Insert(vertex, node + 1);
  _vertices.emplace_back(vertex, node);
  return node;
}

// The nodes of an edge along its polyline.
const std::vector<int>& FaceMesher::AddLine(const ZEOTessLoopEdge& use, const std::vector<ZEOTessSpot>& spots) {
  if (const int known = _lineOfEdge.Get(use.edge)) return _lines[known - 1].second;
  const ZEOVertex* ends[] = {use.edge->GetStartVertex(), use.edge->GetEndVertex()};
  if (use.curveOnEdge == -1) std::swap(ends[0], ends[1]);
  std::vector<int> nodes = {AddNode(ends[0], spots.front())};
  for (std::size_t k = 1; k + 1 < spots.size(); ++k) nodes.push_back(AddNode(spots[k]));
  nodes.push_back(AddNode(ends[1], spots.back()));
  _lines.emplace_back(use.edge, std::move(nodes));
  _lineOfEdge.Insert(use.edge, static_cast<int>(_lines.size()));
  return _lines.back().second;
}

int FaceMesher::AddPlace(int node, const ZEOMathPoint2D& place) {
  int& last = _nodes[node].lastPlace;
  if (last >= 0 && _outline.places[last] == place) return last;
  last = static_cast<int>(_outline.places.size());
  _outline.places.push_back(place);
  _nodeOfPlace.push_back(node);
  return last;
}

void FaceMesher::AddBar(int from, int to, bool isBorder) {
  if (!_isLeftOfLoops) std::swap(from, to);
  if (from != to) _outline.bars.push_back({from, to, isBorder});
}

bool FaceMesher::AddLoop(const ZEOTessLoop& loop) {
  int first = -1, last = -1;
  std::vector<ZEOTessSpot> spots;
  for (const ZEOTessLoopEdge& use : loop) {
    if (!_chart.GetSpots(GetPoints(*use.curve), spots)) return false;
    const std::vector<int>& nodes = AddLine(use, spots);
    const int count = static_cast<int>(nodes.size());
    for (int k = 0; k < count; ++k) {
      const int rank = use.sense == -1 ? count - 1 - k : k;
      const int place = AddPlace(nodes[rank], spots[rank].place);
      // Between two edges there is a bar along a pole only.
      if (last >= 0 && (k > 0 || use.isBorder)) AddBar(last, place, use.isBorder);
      if (first < 0) first = place;
      last = place;
    }
  }
  if (!loop.empty() && loop.front().isBorder) AddBar(last, first, true);
  return true;
}

bool FaceMesher::AddVertex(const ZEOVertex& vertex) {
  ZEOMathPoint point;
  std::vector<ZEOTessSpot> spots;
  if (vertex.GetPoint(point) < 0 || !_chart.GetSpots({point}, spots)) return false;
  AddPlace(AddNode(&vertex, spots.front()), spots.front().place);
  return true;
}

bool FaceMesher::AddInnerSpots() {
  std::vector<ZEOTessSpot> spots;
  if (!_chart.AppendInnerSpots(spots)) return false;
  for (const ZEOTessSpot& spot : spots) AddPlace(AddNode(spot), spot.place);
  return true;
}

bool FaceMesher::MakeMesh(bool withNormals, ZEOTessFaceMesh& result) const {
  std::vector<std::array<int, 3>> triangles;
  if (!ZEOPolyTriangulateOutline(_outline, triangles)) return false;

  ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, static_cast<int>(_nodes.size()), static_cast<int>(triangles.size()), withNormals, 0);
  for (const Node& node : _nodes) {
    const int vertex = mesh->AddVertex(node.point);
    if (withNormals) mesh->SetVertexNormal(vertex, node.normal);
  }
  for (const auto& [a, b, c] : triangles) {
    const int corners[] = {_nodeOfPlace[a] + 1, _nodeOfPlace[b] + 1, _nodeOfPlace[c] + 1};
    const bool liesOnPole = corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0];
    if (!liesOnPole) mesh->AddTriangle(corners[0], corners[1], corners[2]);
  }
  mesh->Finalize();

  for (const auto& [edge, nodes] : _lines) {
    ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(mesh.Get()));
    for (const int node : nodes) line->Append(node + 1);
    result.lines.emplace_back(edge, std::move(line));
  }
  for (const auto& [vertex, node] : _vertices) {
    result.vertices.emplace_back(vertex, ZEORef(ZEOPolySurfaceVertex::New(mesh.Get(), node + 1)));
  }
  result.surface.Reset(mesh.Detach());
  return true;
}

}  // namespace

bool ZEOTessellateFace(const ZEOFace& face, const std::vector<ZEOTessLoop>& loops,
                       const std::vector<const ZEOVertex*>& isolatedVertices, const ZEOKVXTessellateParam& parameters,
                       ZEOTessFaceMesh& mesh) {
  const std::unique_ptr<ZEOTessChart> chart = ZEOTessChart::New(face, parameters);
  if (!chart || loops.empty()) return false;
  FaceMesher mesher(face, *chart);
  for (const ZEOTessLoop& loop : loops) {
    if (!mesher.AddLoop(loop)) return false;
  }
  for (const ZEOVertex* vertex : isolatedVertices) {
    if (!mesher.AddVertex(*vertex)) return false;
  }
  return mesher.AddInnerSpots() && mesher.MakeMesh(parameters.HasVertexNormals(), mesh);
}
