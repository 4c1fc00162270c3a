#include "planar/ZEOQDPolyWiresPolyFace2D.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <utility>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// An edge in the direction of its loop, with the vertices of the polygon from one end to the other.
struct EdgeWalk {
  ZEOEdge* edge;
  short orientation;  // 1 along the edge
  std::vector<ZEOPolyVertex2D*> vertices;
};

// A closed sequence of edges that have the face on one side, or a single edge that is passed in both directions.
struct Cycle {
  std::vector<EdgeWalk> walks;
  short location;
};

class FaceReader {
 public:
  explicit FaceReader(const std::function<ZEOMathPoint2D(const ZEOMathPoint&)>& getPlace) : _getPlace(getPlace) {}

  // Returns false if the loops don't consist of whole edges, or if there isn't exactly one outer border.
  bool Read(const ZEOPolyFace2D& face) {
    ZEOPolyFaceLoopIter2D loops(&face);
    while (const ZEOPolyLoop2D* loop = loops.Next()) {
      std::vector<EdgeWalk> walks;
      if (!ReadWalks(*loop, walks) || !SplitIntoCycles(walks)) return false;
    }
    return std::ranges::count(cycles, ZEOLocationOuter, &Cycle::location) == 1;
  }

  std::vector<Cycle> cycles;

 private:
  static ZEOCell* GetCell(const ZEOPolyVertex2D* vertex) { return static_cast<ZEOCell*>(Poly::GetAttribute(vertex)); }
  static bool IsEnd(const ZEOPolyVertex2D* vertex) { return GetCell(vertex) && GetCell(vertex)->GetDimension() == 0; }

  // Divides the loop into edges, from one topological vertex to the next.
  bool ReadWalks(const ZEOPolyLoop2D& loop, std::vector<EdgeWalk>& walks) const {
    std::vector<ZEOPolyBar2D*> bars;
    std::vector<ZEOPolyVertex2D*> starts;
    ZEOPolyLoopBarIter2D next(&loop);
    ZEOPolyVertex2D* start;
    while (ZEOPolyBar2D* bar = next.Next(start)) {
      bars.push_back(bar);
      starts.push_back(start);
    }
    const std::size_t first = std::ranges::find_if(starts, IsEnd) - starts.begin();
    if (first == starts.size()) return false;
    std::ranges::rotate(bars, bars.begin() + first);
    std::ranges::rotate(starts, starts.begin() + first);
    starts.push_back(starts.front());

    for (std::size_t i = 0; i < bars.size(); ++i) {
      const auto edge = static_cast<ZEOEdge*>(static_cast<ZEOCell*>(Poly::GetAttribute(bars[i])));
      if (IsEnd(starts[i])) walks.push_back({edge, 1, {starts[i]}});
      if (!edge || edge != walks.back().edge) return false;
      walks.back().vertices.push_back(starts[i + 1]);
    }
    return std::ranges::all_of(walks, [&](EdgeWalk& walk) { return Orient(walk); });
  }

  bool Orient(EdgeWalk& walk) const {
    const ZEOCell *from = GetCell(walk.vertices.front()), *to = GetCell(walk.vertices.back());
    const ZEOVertex *start = walk.edge->GetStartVertex(), *end = walk.edge->GetEndVertex();
    walk.orientation = from == start ? 1 : -1;
    const bool isWhole = walk.orientation == 1 ? to == end : from == end && to == start;
    const ZEOGeoPolyCurve* curve = walk.edge->GetPolyCurve();
    if (!isWhole || !curve || curve->GetNbPoints() != std::ssize(walk.vertices)) return false;
    return from != to || (_getPlace && OrientClosed(walk));
  }

  // Finds the orientation of a closed edge. Its vertices don't determine it, but its second point does.
  bool OrientClosed(EdgeWalk& walk) const {
    if (walk.vertices.size() < 4) return false;
    const ZEOMathPoint2D second = _getPlace(walk.edge->GetPolyPoints()[2]);
    const auto getDistance = [&](const ZEOPolyVertex2D* vertex) { return second.DistanceTo(vertex->position); };
    walk.orientation = getDistance(walk.vertices[1]) <= getDistance(walk.vertices.end()[-2]) ? 1 : -1;
    return true;
  }

  // Takes the cycles out of a loop: where it reaches a vertex for the second time, it closes one. Returns whether
  // nothing is left over.
  bool SplitIntoCycles(std::vector<EdgeWalk>& walks) {
    std::vector<EdgeWalk> open;
    ZEOMapOfPtrToInt positionOf;  // by start, from 1
    for (EdgeWalk& walk : walks) {
      const ZEOPolyVertex2D* end = walk.vertices.back();
      positionOf.Set(walk.vertices.front(), static_cast<int>(open.size()) + 1);
      open.push_back(std::move(walk));
      const int first = positionOf.Get(end);
      if (first == 0) continue;
      Cycle& cycle = cycles.emplace_back();
      std::move(open.begin() + (first - 1), open.end(), std::back_inserter(cycle.walks));
      open.resize(first - 1);
      for (const EdgeWalk& closed : cycle.walks) positionOf.Remove(closed.vertices.front());
      cycle.location = Locate(cycle.walks);
    }
    return open.empty();
  }

  // Returns where a cycle lies in the face. The face is on its left, so the outer border runs counter-clockwise.
  static short Locate(const std::vector<EdgeWalk>& walks) {
    if (walks.size() == 2 && walks[0].edge == walks[1].edge) return ZEOLocationInside;
    std::vector<ZEOMathPoint2D> points;
    for (const EdgeWalk& walk : walks) {
      for (std::size_t i = 1; i < walk.vertices.size(); ++i) points.push_back(walk.vertices[i]->position);
    }
    const int turn = ZEOPolyPolygonTools2D::ArePointsTurningCCW(points.data(), static_cast<int>(points.size()),
                                                                ZEOPolyExactArithmetic(2));
    return turn > 0 ? ZEOLocationOuter : ZEOLocationVoid;
  }

  const std::function<ZEOMathPoint2D(const ZEOMathPoint&)>& _getPlace;
};

using Triangles = ZEOPolyRawVector<std::array<int, 3>>;

// The corners of triangles are positions in both lists.
struct Vertices {
  ZEOPolyRawVector<ZEOMathPoint> points;
  std::vector<ZEOMathPoint2D> places;  // in the polygon

  double GetArea(int a, int b, int c) const { return ((points[b] - points[a]) ^ (points[c] - points[a])).Norm() / 2; }
};

// Returns whether the face isn't planar, which happens if its border leaves the plane.
bool IsBent(const Triangles& triangles, const Vertices& vertices) {
  const auto& places = vertices.places;
  double inSpace = 0, inPlane = 0;
  for (const auto& [a, b, c] : triangles) {
    inPlane += ((places[b] - places[a]) ^ (places[c] - places[a])) / 2;
    inSpace += vertices.GetArea(a, b, c);
  }
  return inSpace > (1 + 1e-9) * std::abs(inPlane);
}

// Flips diagonals as long as that reduces the area of the face. So the result, which is bent as little as possible,
// depends only on the corners, not on the initial triangulation.
void ShrinkInSpace(Triangles& triangles, const Vertices& vertices) {
  const ZEOPolyExactArithmetic arithmetic(2);
  const auto& places = vertices.places;
  struct Side {
    int triangle, corner;
  };
  std::map<std::pair<int, int>, Side> sides;  // by their ends
  std::vector<Side> open;
  const auto addSides = [&](int triangle) {
    for (int k = 0; k < 3; ++k) {
      const auto& corners = triangles[triangle];
      sides[{corners[k], corners[(k + 1) % 3]}] = {triangle, k};
      open.push_back({triangle, k});
    }
  };
  for (int triangle = 0; triangle < std::ssize(triangles); ++triangle) addSides(triangle);
  while (!open.empty()) {
    const auto [triangle, corner] = open.back();
    open.pop_back();
    const int a = triangles[triangle][corner], b = triangles[triangle][(corner + 1) % 3];
    const int left = triangles[triangle][(corner + 2) % 3];
    const auto opposite = sides.find({b, a});
    if (opposite == sides.end()) continue;
    const int other = opposite->second.triangle;
    const int right = triangles[other][(opposite->second.corner + 2) % 3];
    if (arithmetic.Orient2D(places[left], places[right], places[b]) <= 0 ||
        arithmetic.Orient2D(places[right], places[left], places[a]) <= 0) {
      continue;
    }
    const double before = vertices.GetArea(a, b, left) + vertices.GetArea(b, a, right);
    const double behind = vertices.GetArea(left, right, b) + vertices.GetArea(right, left, a);
    if (behind >= (1 - 1e-9) * before) continue;
    sides.erase({a, b});
    sides.erase({b, a});
    triangles[triangle] = {left, right, b};
    triangles[other] = {right, left, a};
    addSides(triangle);
    addSides(other);
  }
}

// Triangulates a bent face again, using only its corners. Points inside its straight sides then divide the triangles
// next to them, so that they don't affect the shape.
class BentFace {
 public:
  explicit BentFace(const Vertices& vertices) : _vertices(vertices), _placeOf(vertices.places.size(), -1) {}

  // The loop must have the face on its left.
  void AddLoop(const std::vector<int>& loop) {
    const std::size_t count = loop.size();
    std::vector<std::size_t> corners;
    for (std::size_t k = 0; k < count; ++k) {
      if (IsCorner(loop[(k + count - 1) % count], loop[k], loop[(k + 1) % count])) corners.push_back(k);
    }
    for (std::size_t k = 0; k < corners.size(); ++k) {
      const std::size_t from = corners[k], to = corners[(k + 1) % corners.size()];
      _outline.bars.push_back({GetPlace(loop[from]), GetPlace(loop[to]), true});
      std::vector<int>& points = _pointsInside[{loop[from], loop[to]}];
      for (std::size_t inside = (from + 1) % count; inside != to; inside = (inside + 1) % count) {
        points.push_back(loop[inside]);
      }
    }
  }

  // Keeps the triangles if the corners alone don't bound a region.
  void Cut(Triangles& triangles) const {
    std::vector<std::array<int, 3>> cut;
    if (!ZEOPolyTriangulateOutline(_outline, cut)) return;
    Triangles open;
    for (const auto& [a, b, c] : cut) open.push_back({_corners[a], _corners[b], _corners[c]});
    ShrinkInSpace(open, _vertices);
    triangles.clear();
    while (!open.empty()) {
      const std::array<int, 3> triangle = open.back();
      open.pop_back();
      if (!Divide(triangle, open)) triangles.push_back(triangle);
    }
  }

 private:
  bool IsCorner(int before, int vertex, int behind) const {
    const auto& points = _vertices.points;
    const ZEOMathVector way = points[vertex] - points[before], next = points[behind] - points[vertex];
    return way * next <= 0 || (way ^ next).Norm() > 1e-6 * way.Norm() * next.Norm();
  }

  int GetPlace(int corner) {
    if (_placeOf[corner] < 0) {
      _placeOf[corner] = static_cast<int>(_corners.size());
      _corners.push_back(corner);
      _outline.places.push_back(_vertices.places[corner]);
    }
    return _placeOf[corner];
  }

  bool Divide(const std::array<int, 3>& triangle, Triangles& parts) const {
    for (int k = 0; k < 3; ++k) {
      const int from = triangle[k], to = triangle[(k + 1) % 3], apex = triangle[(k + 2) % 3];
      const auto leg = _pointsInside.find({from, to});
      if (leg == _pointsInside.end() || leg->second.empty()) continue;
      int last = from;
      for (const int point : leg->second) parts.push_back({std::exchange(last, point), point, apex});
      parts.push_back({last, to, apex});
      return true;
    }
    return false;
  }

  const Vertices& _vertices;
  ZEOPolyOutline2D _outline;                                      // through the corners
  std::vector<int> _corners;                                      // by number in the outline
  std::vector<int> _placeOf;                                      // number in the outline, or -1, by vertex
  std::map<std::pair<int, int>, std::vector<int>> _pointsInside;  // of sides, by their ends
};

// Makes the mesh of the face, with a mesh vertex for each vertex of its loops.
class MeshMaker {
 public:
  // Mesh vertices are numbered from 1.
  MeshMaker(const std::vector<Cycle>& cycles, ZEOPolyVertexNumbers2D& vertices)
      : mesh(ZEOPolyCompactMeshConst::New()), _Vertices(vertices) {
    _Vertices.Clear();
    for (const Cycle& cycle : cycles) {
      for (const EdgeWalk& walk : cycle.walks) AddPoints(walk);
    }
  }

  bool Fill(const ZEOPolyFace2D& face, const std::vector<Cycle>& cycles, ZEOPolyTriangulateOper2D& triangulate) {
    if (triangulate.FindTriangles(face) < 0) return false;
    std::vector<int> vertexOf;  // by number in the triangulation
    vertexOf.reserve(triangulate.GetVertices().size());
    for (const ZEOPolyVertex2D* vertex : triangulate.GetVertices()) vertexOf.push_back(GetMeshVertex(*vertex));
    Triangles triangles;
    triangles.reserve(triangulate.GetTriangles().size() + 1);
    for (const auto& [a, b, c] : triangulate.GetTriangles()) {
      triangles.push_back({vertexOf[a], vertexOf[b], vertexOf[c]});
    }
    if (IsBent(triangles, _MeshVertices)) CutBentFace(cycles, triangles);
    triangles.insert(triangles.begin(), {0, 0, 0});  // the triangles of the mesh are numbered from 1, too
    mesh->Initialize(1, 0, 0, 0, 0);
    mesh->Fill(std::move(_MeshVertices.points), std::move(triangles));
    mesh->Finalize();
    ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get());
    return true;
  }

  // The line has the direction of the edge's curve.
  ZEORef<ZEOPolySurfaceVertexLine> CreateLine(const EdgeWalk& walk) const {
    std::vector<int> numbers;
    for (const ZEOPolyVertex2D* vertex : walk.vertices) numbers.push_back(GetMeshVertex(*vertex));
    if (!RunsAlongCurve(walk)) std::ranges::reverse(numbers);
    return ZEORef(ZEOPolySurfaceVertexLine::NewThrough(mesh.Get(), numbers));
  }

  const ZEORef<ZEOPolyCompactMeshConst> mesh;

 private:
  static bool RunsAlongCurve(const EdgeWalk& walk) {
    short onCurve = 1;
    walk.edge->GetPolyCurve(&onCurve);
    return onCurve == walk.orientation;
  }

  void CutBentFace(const std::vector<Cycle>& cycles, Triangles& triangles) const {
    BentFace face(_MeshVertices);
    for (const Cycle& cycle : cycles) {
      std::vector<int> loop;
      for (const EdgeWalk& walk : cycle.walks) {
        for (std::size_t i = 1; i < walk.vertices.size(); ++i) loop.push_back(GetMeshVertex(*walk.vertices[i]));
      }
      face.AddLoop(loop);
    }
    face.Cut(triangles);
  }

  void AddPoints(const EdgeWalk& walk) {
    const ZEOListValZEOMathPoint points = walk.edge->GetPolyPoints(walk.orientation);
    for (std::size_t i = 0; i < walk.vertices.size(); ++i) {
      if (_Vertices.Add(*walk.vertices[i]) + 1 < std::ssize(_MeshVertices.points)) continue;
      _MeshVertices.points.push_back(points.Data()[i]);
      _MeshVertices.places.push_back(walk.vertices[i]->position);
    }
  }
  int GetMeshVertex(const ZEOPolyVertex2D& vertex) const { return _Vertices.Get(vertex) + 1; }

  ZEOPolyVertexNumbers2D& _Vertices;
  Vertices _MeshVertices{ZEOPolyRawVector<ZEOMathPoint>(1, ZEOMathPoint()), std::vector<ZEOMathPoint2D>(1)};
};

}  // namespace

ZEOFace* ZEOQDPolyWiresPolyFace2D::BuildFace(ZEOPolyFace2D& face2D) {
  FaceReader reader(_GetPlace);
  if (!reader.Read(face2D)) return nullptr;
  MeshMaker maker(reader.cycles, _MeshVertices);
  if (!maker.Fill(face2D, reader.cycles, _Triangulate)) return nullptr;

  ZEOGeoPolySurface* surface = _Factory.CreateSurface(*maker.mesh, _Support, _Support ? 1 : 0);
  ZEOFace* face = _Factory.CreateFace();
  face->SetGeometry(surface);
  for (const short location : {ZEOLocationOuter, ZEOLocationVoid, ZEOLocationInside}) {
    if (location == ZEOLocationInside && !_WithFullEdges) continue;
    for (const Cycle& cycle : reader.cycles) {
      if (cycle.location != location) continue;
      ZEOLoop* loop = _Factory.CreateLoop();
      for (const EdgeWalk& walk : cycle.walks) {
        ZEOGeometry* curve = _Factory.CreateCurveOnSurface(*maker.CreateLine(walk), *surface);
        face->AddEdge(*walk.edge, location == ZEOLocationInside ? ZEOOrientationUnknown : walk.orientation, *loop,
                      curve);
        if (location == ZEOLocationInside) break;
      }
      face->AddDomain(*loop, location);
    }
  }
  return face;
}
