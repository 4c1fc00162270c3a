#include "planar/ZEOQDPolyWiresPolyFace2D.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolygonalTools/ZEOPolyTriangulateOper2D.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// An edge as a loop walks it, with the polygon's vertices from one end to the other.
struct EdgeWalk {
  ZEOEdge* edge;
  short orientation;  // 1 along the edge
  std::vector<ZEOPolyVertex2D*> vertices;
};

// Edges that bound the face on one side, or one edge there and back.
struct Cycle {
  std::vector<EdgeWalk> walks;
  short location;
};

class FaceReader {
 public:
  explicit FaceReader(const ZEOMathPlane* plane) : _plane(plane) {}

  // No when the loops are not made of whole edges, or give no single outer border.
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

  // From one topological vertex to the next.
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
    return from != to || (_plane && OrientClosed(walk));
  }

  // The vertices of a closed edge tell nothing: its second point does.
  bool OrientClosed(EdgeWalk& walk) const {
    if (walk.vertices.size() < 4) return false;
    const ZEOMathPoint2D second = _plane->Project(walk.edge->GetPolyPoints()[2]);
    const auto getDistance = [&](const ZEOPolyVertex2D* vertex) { return second.DistanceTo(vertex->position); };
    walk.orientation = getDistance(walk.vertices[1]) <= getDistance(walk.vertices.end()[-2]) ? 1 : -1;
    return true;
  }

  // A loop that comes to a vertex a second time has closed a cycle there.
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

  // The face lies on the left, so its outer border turns counter-clockwise.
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

  const ZEOMathPlane* const _plane;
};

using Triangle2D = std::array<ZEOPolyVertex2D*, 3>;

// The border of a face may leave its plane. Then diagonals are exchanged for others as long as that makes the face
// smaller: what bends least hangs on the points alone, not on the way in which the face was cut.
template <class GetPoint>
void ShrinkInSpace(std::vector<Triangle2D>& triangles, const GetPoint& getPoint) {
  const ZEOPolyExactArithmetic arithmetic(2);
  const auto getArea = [&](const ZEOPolyVertex2D* a, const ZEOPolyVertex2D* b, const ZEOPolyVertex2D* c) {
    const ZEOMathPoint start = getPoint(a);
    return ((getPoint(b) - start) ^ (getPoint(c) - start)).Norm() / 2;
  };
  double inSpace = 0, inPlane = 0;
  for (const auto& [a, b, c] : triangles) {
    const double ofCorners[] = {b->position.GetX() - a->position.GetX(), b->position.GetY() - a->position.GetY(),
                                c->position.GetX() - a->position.GetX(), c->position.GetY() - a->position.GetY()};
    inPlane += (ofCorners[0] * ofCorners[3] - ofCorners[1] * ofCorners[2]) / 2;
    inSpace += getArea(a, b, c);
  }
  if (inSpace <= (1 + 1e-9) * std::abs(inPlane)) return;

  struct Side {
    int triangle, corner;
  };
  std::map<std::pair<int, int>, Side> sides;  // by the ranks of their ends
  std::vector<Side> open;
  const auto addSides = [&](int triangle) {
    for (int k = 0; k < 3; ++k) {
      const auto& corners = triangles[triangle];
      sides[{corners[k]->rank, corners[(k + 1) % 3]->rank}] = {triangle, k};
      open.push_back({triangle, k});
    }
  };
  for (int triangle = 0; triangle < std::ssize(triangles); ++triangle) addSides(triangle);
  while (!open.empty()) {
    const auto [triangle, corner] = open.back();
    open.pop_back();
    auto* const a = triangles[triangle][corner];
    auto* const b = triangles[triangle][(corner + 1) % 3];
    auto* const left = triangles[triangle][(corner + 2) % 3];
    const auto opposite = sides.find({b->rank, a->rank});
    if (opposite == sides.end()) continue;
    const int other = opposite->second.triangle;
    auto* const right = triangles[other][(opposite->second.corner + 2) % 3];
    if (arithmetic.Orient2D(left->position, right->position, b->position) <= 0 ||
        arithmetic.Orient2D(right->position, left->position, a->position) <= 0) {
      continue;
    }
    const double before = getArea(a, b, left) + getArea(b, a, right);
    if (getArea(left, right, b) + getArea(right, left, a) >= (1 - 1e-9) * before) continue;
    sides.erase({a->rank, b->rank});
    sides.erase({b->rank, a->rank});
    triangles[triangle] = {left, right, b};
    triangles[other] = {right, left, a};
    addSides(triangle);
    addSides(other);
  }
}

// The triangles of the face, with a mesh vertex for each vertex of its loops.
class MeshMaker {
 public:
  explicit MeshMaker(const std::vector<Cycle>& cycles) : mesh(ZEOPolyCompactMeshConst::New()) {
    int nbVertices = 0;
    for (const Cycle& cycle : cycles) {
      for (const EdgeWalk& walk : cycle.walks) nbVertices += static_cast<int>(walk.vertices.size()) - 1;
    }
    mesh->Initialize(1, nbVertices, nbVertices + 2 * static_cast<int>(cycles.size()), 1, 0);
    for (const Cycle& cycle : cycles) {
      for (const EdgeWalk& walk : cycle.walks) AddPoints(walk);
    }
  }

  bool Fill(const ZEOPolyFace2D& face, ZEOSoftwareConfiguration* configuration) {
    std::vector<Triangle2D> triangles;
    const ZEOPolyTriangulateOper2D triangulate(ZEOPolyExactArithmetic(2), configuration);
    if (triangulate.GetTriangles(face, triangles) < 0) return false;
    ShrinkInSpace(triangles, [&](const ZEOPolyVertex2D* vertex) {
      ZEOMathPoint point;
      mesh->GetVertexPosition(_NumberOf.Get(vertex), point);
      return point;
    });
    for (const auto& [a, b, c] : triangles) mesh->AddTriangle(_NumberOf.Get(a), _NumberOf.Get(b), _NumberOf.Get(c));
    mesh->Finalize();
    ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get());
    return true;
  }

  // Runs like the curve of the edge.
  ZEORef<ZEOPolySurfaceVertexLine> CreateLine(const EdgeWalk& walk) const {
    std::vector<int> numbers;
    for (const ZEOPolyVertex2D* vertex : walk.vertices) numbers.push_back(_NumberOf.Get(vertex));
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

  void AddPoints(const EdgeWalk& walk) {
    const ZEOListValZEOMathPoint points = walk.edge->GetPolyPoints(walk.orientation);
    for (std::size_t i = 0; i < walk.vertices.size(); ++i) {
      if (_NumberOf.Contains(walk.vertices[i])) continue;
      _NumberOf.Insert(walk.vertices[i], mesh->AddVertex(points.Data()[i]));
    }
  }

  ZEOMapOfPtrToInt _NumberOf;
};

}  // namespace

ZEOFace* ZEOQDPolyWiresPolyFace2D::BuildFace(ZEOPolyFace2D& face2D) const {
  FaceReader reader(_Plane);
  if (!reader.Read(face2D)) return nullptr;
  MeshMaker maker(reader.cycles);
  if (!maker.Fill(face2D, _Configuration)) return nullptr;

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
