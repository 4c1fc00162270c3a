#include "support/Bodies.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <unordered_map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/MeshCells.h"

namespace support {
namespace {

// How often the triangles of a shell wind around a point: ±1 inside, 0 outside.
int GetWindingNumber(const Triangles& mesh, const std::vector<int>& triangles, const ZEOMathPoint& point) {
  double angle = 0;
  for (int t : triangles) {
    const auto& [i, j, k] = mesh.corners[t];
    const ZEOMathVector a = mesh.points[i] - point, b = mesh.points[j] - point, c = mesh.points[k] - point;
    const double la = a.Norm(), lb = b.Norm(), lc = c.Norm();
    angle += std::atan2((a ^ b) * c, la * lb * lc + (a * b) * lc + (b * c) * la + (c * a) * lb);
  }
  return static_cast<int>(std::lround(angle / (2 * std::numbers::pi)));
}

struct Box {
  double low[3] = {1e300, 1e300, 1e300}, high[3] = {-1e300, -1e300, -1e300};
  void Add(const ZEOMathPoint& point) {
    for (int axis = 0; axis < 3; ++axis) {
      low[axis] = std::min(low[axis], point.GetCoord(axis));
      high[axis] = std::max(high[axis], point.GetCoord(axis));
    }
  }
  bool IsHolding(const Box& other) const {
    for (int axis = 0; axis < 3; ++axis)
      if (other.low[axis] < low[axis] || other.high[axis] > high[axis]) return false;
    return true;
  }
};

// The shells of a mesh as the skins of volumes: matter and void in turn.
struct Nesting {
  Nesting(const Triangles& mesh, const MeshCells& cells) {
    std::vector<std::vector<int>> triangles(cells.nbShells);
    std::vector<Box> boxes(cells.nbShells);
    for (std::size_t t = 0; t < mesh.corners.size(); ++t) {
      const int shell = cells.shellOf[cells.faceOf[t]];
      triangles[shell].push_back(static_cast<int>(t));
      for (int corner : mesh.corners[t]) boxes[shell].Add(mesh.points[corner]);
    }
    std::vector<std::vector<int>> around(cells.nbShells);
    for (int inner = 0; inner < cells.nbShells; ++inner)
      for (int outer = 0; outer < cells.nbShells; ++outer)
        if (inner != outer && boxes[outer].IsHolding(boxes[inner])) {
          const auto& [a, b, c] = mesh.corners[triangles[inner].front()];
          const ZEOMathPoint middle = (1.0 / 3) * (mesh.points[a] + mesh.points[b] + mesh.points[c]);
          if (GetWindingNumber(mesh, triangles[outer], middle) != 0) around[inner].push_back(outer);
        }
    volumeOf.assign(cells.nbShells, -1);
    isTurned.resize(cells.nbShells);
    for (int shell = 0; shell < cells.nbShells; ++shell) {
      isVoid.push_back(around[shell].size() % 2 == 1);
      if (!isVoid[shell]) volumeOf[shell] = nbVolumes++;
      double volume = 0;
      const ZEOMathPoint& origin = mesh.points[mesh.corners[triangles[shell].front()][0]];
      for (int t : triangles[shell]) {
        const auto& [a, b, c] = mesh.corners[t];
        volume += ((mesh.points[a] - origin) ^ (mesh.points[b] - origin)) * (mesh.points[c] - origin);
      }
      isTurned[shell] = (volume < 0) != isVoid[shell];
    }
    for (int shell = 0; shell < cells.nbShells; ++shell)
      for (int outer : around[shell])
        if (isVoid[shell] && around[outer].size() + 1 == around[shell].size()) volumeOf[shell] = volumeOf[outer];
  }

  int nbVolumes = 0;
  std::vector<int> volumeOf;   // Of each shell.
  std::vector<bool> isVoid;    // Is the shell the skin of a void?
  std::vector<bool> isTurned;  // Do its triangles point into the matter?
};

// The mesh with its cells and volumes, all triangles pointing out of the matter.
struct Solid {
  explicit Solid(const Triangles& given)
      : mesh(given), cells(std::make_unique<MeshCells>(mesh)), nesting(mesh, *cells) {
    if (std::none_of(nesting.isTurned.begin(), nesting.isTurned.end(), [](bool turned) { return turned; })) return;
    for (std::size_t t = 0; t < mesh.corners.size(); ++t)
      if (nesting.isTurned[cells->shellOf[cells->faceOf[t]]]) std::swap(mesh.corners[t][1], mesh.corners[t][2]);
    cells = std::make_unique<MeshCells>(mesh);
  }

  Triangles mesh;
  std::unique_ptr<MeshCells> cells;
  Nesting nesting;
};

// Makes the meshes of the faces one by one and calls `use(face, mesh, numberOf)`, numberOf telling the vertex number in
// this mesh of each point of the whole.
template <class Use>
void ForEachFaceMesh(const Triangles& mesh, const MeshCells& cells, Use use) {
  std::vector<std::vector<int>> trianglesOf(cells.nbFaces);
  for (std::size_t t = 0; t < mesh.corners.size(); ++t) trianglesOf[cells.faceOf[t]].push_back(static_cast<int>(t));
  std::vector<int> numberOf(mesh.points.size());
  for (int face = 0; face < cells.nbFaces; ++face) {
    const std::vector<int>& triangles = trianglesOf[face];
    ZEORef<ZEOPolyCompactMeshConst> part(ZEOPolyCompactMeshConst::New());
    part->Initialize(1, static_cast<int>(triangles.size() / 2), static_cast<int>(triangles.size()), 0, 0);
    for (int t : triangles) {
      int corner[3];
      for (int k = 0; k < 3; ++k) {
        int& number = numberOf[mesh.corners[t][k]];
        if (number == 0) number = part->AddVertex(mesh.points[mesh.corners[t][k]]);
        corner[k] = number;
      }
      part->AddTriangle(corner[0], corner[1], corner[2]);
    }
    part->Finalize();
    use(face, *part, numberOf);
    for (int t : triangles)
      for (int corner : mesh.corners[t]) numberOf[corner] = 0;
  }
}

ZEORef<ZEOPolySurfaceVertexLine> MakeLine(ZEOIPolyMesh& mesh, const std::vector<int>& points,
                                          const std::vector<int>& numberOf) {
  ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(&mesh));
  for (int point : points) line->Append(numberOf[point]);
  return line;
}

std::vector<ZEOPolyFace*> AddFaces(ZEOPolyBody& body, const Triangles& mesh, const MeshCells& cells) {
  std::unordered_map<int, ZEOPolyVertex*> vertexAt;
  const auto getVertex = [&](int point) {
    ZEOPolyVertex*& vertex = vertexAt[point];
    if (!vertex) vertex = body.MakeVertex();
    return vertex;
  };
  std::vector<ZEOPolyEdge*> edges;
  for (const auto& points : cells.edges) {
    ZEOPolyVertex* start = getVertex(points.front());
    edges.push_back(body.MakeEdge(start, getVertex(points.back())));
  }
  std::vector<ZEOPolyFace*> faces;
  ForEachFaceMesh(mesh, cells, [&](int face, ZEOPolyCompactMeshConst& part, const std::vector<int>& numberOf) {
    faces.push_back(body.MakeFace(&part));
    for (const auto& loop : cells.loopsOf[face])
      for (const auto& use : loop)
        body.FaceAddEdge(faces.back(), edges[use.edge], MakeLine(part, cells.edges[use.edge], numberOf).Get(), 0);
  });
  return faces;
}

std::vector<ZEOFace*> MakeFaces(ZEOGeoPolyFactory& factory, const Triangles& mesh, const MeshCells& cells) {
  std::unordered_map<int, ZEOVertex*> vertexAt;
  const auto getVertex = [&](int point) -> ZEOVertex& {
    ZEOVertex*& vertex = vertexAt[point];
    if (!vertex) {
      vertex = factory.CreateVertex();
      vertex->SetGeometry(factory.CreatePoint(*ZEORef<ZEOPolyPoint>(ZEOPolyPoint::New(mesh.points[point]))));
    }
    return *vertex;
  };
  std::vector<ZEOEdge*> edges;
  for (const auto& points : cells.edges) {
    edges.push_back(factory.CreateEdge());
    edges.back()->SetVertex(getVertex(points.front()), 1);
    edges.back()->SetVertex(getVertex(points.back()), -1);
  }
  std::vector<ZEOFace*> faces;
  ForEachFaceMesh(mesh, cells, [&](int face, ZEOPolyCompactMeshConst& part, const std::vector<int>& numberOf) {
    faces.push_back(factory.CreateFace());
    ZEOGeoPolySurface* surface = factory.CreateSurface(part, nullptr, 0);
    faces.back()->SetGeometry(surface);
    for (const auto& uses : cells.loopsOf[face]) {
      ZEOLoop* loop = factory.CreateLoop();
      for (const auto& use : uses) {
        ZEOEdge& edge = *edges[use.edge];
        ZEOGeometry* curve = factory.CreateCurveOnSurface(*MakeLine(part, cells.edges[use.edge], numberOf), *surface);
        if (!edge.GetGeometry()) edge.SetGeometry(curve);
        faces.back()->AddEdge(edge, use.along ? 1 : -1, *loop, curve);
      }
      faces.back()->AddDomain(*loop, 4);
    }
  });
  return faces;
}

// Joins meshes of faces: places on common edges and vertices become common points.
class Joiner {
 public:
  Triangles joined;

  // Begins the mesh of the next face.
  void StartFace(const ZEOIPolyMesh& mesh) {
    _view = mesh.GetView();
    _pointOf.assign(mesh.GetMaxVertexId() + 1, -1);
  }
  // The line runs in the edge's direction, or against it.
  void AddEdge(const void* edge, const void* start, const void* end, const ZEOIPolySurfaceVertexLine& line,
               bool reversed) {
    const int n = line.GetNbVertices();
    std::vector<int>& points = _pointsOfEdge.try_emplace(edge, n, -1).first->second;
    for (int i = 0; i < n; ++i) {
      const int vertex = line.GetVertexId(reversed ? n - i : i + 1);
      int& point = i == 0       ? _pointOfVertex.try_emplace(start, -1).first->second
                   : i == n - 1 ? _pointOfVertex.try_emplace(end, -1).first->second
                                : points[i];
      if (point < 0) point = joined.AddPoint(_view.position[vertex]);
      _pointOf[vertex] = point;
    }
  }
  void AddTriangles(int group, bool turned) {
    for (int k = 0; k < _view.count; ++k) {
      std::array<int, 3> corners = _view.GetVertices(_view.GetTriangleId(k));
      for (int& corner : corners) {
        int& point = _pointOf[corner];
        if (point < 0) point = joined.AddPoint(_view.position[corner]);
        corner = point;
      }
      joined.AddTriangle(corners[0], corners[turned ? 2 : 1], corners[turned ? 1 : 2], group);
    }
  }

 private:
  ZEOPolyMeshView _view;
  std::vector<int> _pointOf;  // Of each vertex of the face's mesh.
  std::unordered_map<const void*, std::vector<int>> _pointsOfEdge;
  std::unordered_map<const void*, int> _pointOfVertex;
};

}  // namespace

ZEORef<ZEOPolyBody> MakePolyBody(const Triangles& mesh, Kind kind) {
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(kind == Kind::Solid));
  if (kind == Kind::Skin) {
    AddFaces(*body, mesh, MeshCells(mesh));
    Poly::SetSkinType(body.Get());
    return body;
  }
  const Solid solid(mesh);
  const std::vector<ZEOPolyFace*> faces = AddFaces(*body, solid.mesh, *solid.cells);
  std::vector<ZEOPolyVolume*> volumes;
  for (int i = 0; i < solid.nesting.nbVolumes; ++i) volumes.push_back(body->MakeVolume());
  for (std::size_t face = 0; face < faces.size(); ++face) {
    const int shell = solid.cells->shellOf[face];
    body->VolumeAddFace(volumes[solid.nesting.volumeOf[shell]], faces[face], 1, solid.nesting.isVoid[shell] ? 2 : 1);
  }
  Poly::SetSolidType(body.Get());
  return body;
}

ZEORef<ZEOPolyBody> MakePolyWire(const std::vector<ZEOMathPoint>& points) {
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  ZEOPolyVertex* first = Poly::MakeVertex(body.Get(), points.front());
  ZEOPolyVertex* start = first;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const bool closes = i + 1 == points.size() && points[i] == points.front();
    ZEOPolyVertex* end = closes ? first : Poly::MakeVertex(body.Get(), points[i]);
    const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({points[i - 1], points[i]}));
    body->MakeEdge(line.Get(), start, end);
    start = end;
  }
  Poly::SetWireType(body.Get());
  return body;
}

ZEOBody* MakeBody(ZEOGeoFactory& anyFactory, const Triangles& mesh, Kind kind) {
  ZEOGeoPolyFactory& factory = *ZEOGeoPolyFactory::GetPolyFactory(&anyFactory);
  ZEOBody* body = factory.CreateBody();
  // Oriented normals of shells point into the matter, triangles out of it.
  const auto makeShells = [&](const Triangles& oriented, const MeshCells& cells) {
    std::vector<ZEOShell*> shells(cells.nbShells);
    std::generate(shells.begin(), shells.end(), [&] { return factory.CreateShell(); });
    const std::vector<ZEOFace*> faces = MakeFaces(factory, oriented, cells);
    for (int face = 0; face < cells.nbFaces; ++face) shells[cells.shellOf[face]]->AddCell(*faces[face], -1);
    return shells;
  };
  if (kind == Kind::Skin) {
    for (ZEOShell* shell : makeShells(mesh, MeshCells(mesh))) body->AddDomain(*shell, 3);
    return body;
  }
  const Solid solid(mesh);
  const std::vector<ZEOShell*> shells = makeShells(solid.mesh, *solid.cells);
  std::vector<ZEOVolume*> volumes(solid.nesting.nbVolumes);
  std::generate(volumes.begin(), volumes.end(), [&] { return factory.CreateVolume(); });
  for (std::size_t shell = 0; shell < shells.size(); ++shell)
    volumes[solid.nesting.volumeOf[shell]]->AddDomain(*shells[shell], solid.nesting.isVoid[shell] ? -1 : 1);
  for (ZEOVolume* volume : volumes) {
    ZEOLump* lump = factory.CreateLump();
    lump->AddCell(*volume, 1);
    body->AddDomain(*lump, 3);
  }
  return body;
}

ZEOBody* MakeWire(ZEOGeoFactory& anyFactory, const std::vector<ZEOMathPoint>& points) {
  ZEOGeoPolyFactory& factory = *ZEOGeoPolyFactory::GetPolyFactory(&anyFactory);
  const auto makeVertex = [&](const ZEOMathPoint& point) {
    ZEOVertex* vertex = factory.CreateVertex();
    vertex->SetGeometry(factory.CreatePoint(*ZEORef<ZEOPolyPoint>(ZEOPolyPoint::New(point))));
    return vertex;
  };
  ZEOWire* wire = factory.CreateWire();
  ZEOVertex* first = makeVertex(points.front());
  ZEOVertex* start = first;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const bool closes = i + 1 == points.size() && points[i] == points.front();
    ZEOVertex* end = closes ? first : makeVertex(points[i]);
    ZEOEdge* edge = factory.CreateEdge();
    edge->SetVertex(*start, 1);
    edge->SetVertex(*end, -1);
    edge->SetGeometry(factory.CreateCurve(*ZEORef<ZEOPolyLine>(ZEOPolyCreatePolyLine({points[i - 1], points[i]}))));
    wire->AddCell(*edge, 1);
    start = end;
  }
  ZEOBody* body = factory.CreateBody();
  body->AddDomain(*wire, 3);
  return body;
}

Triangles GetTriangles(const ZEOPolyBody& body) {
  Joiner joiner;
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    const ZEOPolyFace* face = body.GetFace(i);
    joiner.StartFace(*face->GetSurface()->GetMesh());
    for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it)
      if (const ZEOPolyEdge* edge = it.GetEdge())
        joiner.AddEdge(edge, edge->GetStartVertex(), edge->GetEndVertex(), *it.GetSurfaceVertexLine(), false);
    joiner.AddTriangles(i, face->GetRelativeOrientation() == -1);
  }
  return std::move(joiner.joined);
}

Triangles GetTriangles(const ZEOBody& body) {
  Joiner joiner;
  ZEOListPtrZEODomain shells;
  body.GetDomains(shells, 2);
  std::unordered_map<const ZEOCell*, int> groupOf;
  for (ZEODomain* shell : shells)
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      short inShell = 1, onSurface = 1;
      const ZEOFace* face = static_cast<ZEOFace*>(shell->GetCell(i, &inShell));
      const int group = static_cast<int>(groupOf.size()) + 1;
      if (!groupOf.try_emplace(face, group).second) continue;
      const ZEOGeoPolySurface* surface = face->GetPolySurface(&onSurface);
      if (!surface) continue;
      joiner.StartFace(*surface->GetMesh());
      for (int k = 1; k <= face->GetNbDomains(); ++k) {
        const ZEOLoop* loop = ZEOKVXCast<ZEOLoop>(face->GetDomain(k));
        for (int j = 1; loop && j <= loop->GetNbEdges(); ++j) {
          short side = 1, against = 1;
          const ZEOEdge* edge = loop->GetEdge(j, &side);
          const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(edge->GetCurveOnFace(*face, side, &against));
          if (curve)
            joiner.AddEdge(edge, edge->GetStartVertex(), edge->GetEndVertex(), *curve->GetVertexLine(), against == -1);
        }
      }
      joiner.AddTriangles(group, inShell * onSurface == 1);
    }
  return std::move(joiner.joined);
}

Factory::Factory(double resolution) : _factory(ZEOCreateKVXContainer(resolution)) {}
Factory::~Factory() { ZEOCloseKVXContainer(_factory); }

}  // namespace support
