/*
 * Turns triangle meshes into bodies with exact planes and lines, and tessellates bodies back into
 * triangles. For a body, the triangles are split by group, the borders of each group are chained
 * into outlines, and each group becomes one face whose loops follow these outlines. One Maker has
 * to serve all faces of a body, since its maps of vertices and edges are what joins neighbouring
 * faces. The faces are then gathered into shells, and the skin is closed into a solid if one is
 * wanted.
 */
#include "support/ExactBodies.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>
#include <tuple>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactCellBuilder.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

namespace support {

namespace {

using Outline = std::vector<int>;

// Returns the borders of a group as chains of points, with the group on the left.
std::vector<Outline> FindOutlines(const Triangles& mesh, int group) {
  // A bar is a border if no triangle of the group runs along it the other way. Two triangles 0 1 2
  // and 0 2 3 cancel 2-0 against 0-2, which leaves 0-1, 1-2, 2-3 and 3-0.
  std::map<int, std::vector<int>> next;
  std::map<std::pair<int, int>, int> bars;
  for (std::size_t t = 0; t < mesh.corners.size(); ++t) {
    for (int k = 0; k < 3 && mesh.groups[t] == group; ++k) {
      ++bars[{mesh.corners[t][k], mesh.corners[t][(k + 1) % 3]}];
    }
  }
  for (const auto& [bar, count] : bars) {
    if (!bars.count({bar.second, bar.first})) next[bar.first].push_back(bar.second);
  }
  std::vector<Outline> outlines;
  while (!next.empty()) {
    Outline outline;
    // The walk ends at a point without a way on. Borders enter each point as often as they leave
    // it, so this is the starting point. Outlines that touch in a point may come out as one chain
    // that visits it twice.
    for (int point = next.begin()->first; next.count(point);) {
      outline.push_back(point);
      const int following = next[point].back();
      next[point].pop_back();
      // Both loops end by missing keys, so a point without remaining bars must not stay in the
      // map.
      if (next[point].empty()) next.erase(point);
      point = following;
    }
    outlines.push_back(outline);
  }
  return outlines;
}

// Sums the signed triangles between the origin of the plane and each bar. The unit square (0,0),
// (1,0), (1,1), (0,1) gives 0 + 0.5 + 0.5 + 0 = 1, and -1 if it is run through backwards.
double GetArea(const ZEOMathPlane& plane, const Triangles& mesh, const Outline& outline) {
  double area = 0, u, v, nextU, nextV;
  for (std::size_t k = 0; k < outline.size(); ++k) {
    plane.Project(mesh.points[outline[k]], u, v);
    plane.Project(mesh.points[outline[(k + 1) % outline.size()]], nextU, nextV);
    area += 0.5 * (u * nextV - nextU * v);
  }
  return area;
}

class Maker {
 public:
  Maker(ZEOGeoFactory& factory, const Triangles& mesh)
      : _factory(factory), _mesh(mesh), _builder(factory), _vertices(mesh.points.size()) {}

  ZEOFace* MakeFace(int group) {
    // The first triangle of the group defines the plane, so the group must occur in the mesh and
    // this triangle must have an area.
    const auto triangle = std::find(_mesh.groups.begin(), _mesh.groups.end(), group) - _mesh.groups.begin();
    const auto [a, b, c] = _mesh.corners[triangle];
    ZEOMathPlane plane;
    plane.Set(_mesh.points[a], _mesh.points[b], _mesh.points[c]);

    std::vector<Outline> outlines = FindOutlines(_mesh, group);
    // Holes run against the outer outline and get the opposite sign. The outer one comes first as
    // long as the plane turns the same way as its triangle.
    const auto isLarger = [&](const Outline& x, const Outline& y) {
      return GetArea(plane, _mesh, x) > GetArea(plane, _mesh, y);
    };
    std::sort(outlines.begin(), outlines.end(), isLarger);
    std::vector<ZEOExactCellBuilder::Loop> loops;
    ZEOSurLimits limits;
    for (const Outline& outline : outlines) {
      ZEOExactCellBuilder::Loop& loop = loops.emplace_back();
      for (std::size_t k = 0; k < outline.size(); ++k) {
        loop.push_back(GetEdge(outline[k], outline[(k + 1) % outline.size()]));
        // Straight edges stay within the box of their ends, so the corners are enough to find the
        // limits of the face.
        double u, v;
        plane.Project(_mesh.points[outline[k]], u, v);
        limits = {std::min(limits.umin, u), std::max(limits.umax, u), std::min(limits.vmin, v),
                  std::max(limits.vmax, v)};
      }
    }
    return _builder.CreateFace(*_factory.CreatePlane(plane), limits, loops);
  }

 private:
  // The key is the same in both directions, so the second face finds the edge that the first one
  // made. The edge runs from the lower to the higher point: a face that goes from 3 to 7 gets 1,
  // its neighbour from 7 to 3 gets -1.
  std::pair<ZEOEdge*, short> GetEdge(int from, int to) {
    ZEOEdge*& edge = _edges[std::minmax(from, to)];
    if (!edge) {
      const auto [low, high] = std::minmax(from, to);
      for (const int point : {low, high}) {
        // Vertices are made on demand, so points inside a flat group get none.
        if (!_vertices[point]) _vertices[point] = _builder.CreateVertex();
      }
      edge = _builder.CreateEdge(_mesh.points[low], _mesh.points[high], *_vertices[low], *_vertices[high]);
    }
    return {edge, from < to ? 1 : -1};
  }

  ZEOGeoFactory& _factory;
  const Triangles& _mesh;
  ZEOExactCellBuilder _builder;
  std::vector<ZEOVertex*> _vertices;
  std::map<std::pair<int, int>, ZEOEdge*> _edges;
};

}  // namespace

// A null operator is allowed and gives null, so the result of a creating function can be passed on
// directly.
ZEOBody* GetResultOf(ZEOIPQDTopOperator* created) {
  const ZEORef<ZEOIPQDTopOperator> maker(created);
  return maker && maker->Run() == 0 ? maker->GetResult() : nullptr;
}

ZEOBody* MakeExactBody(ZEOGeoFactory& factory, const Triangles& mesh, Kind kind) {
  Maker maker(factory, mesh);
  std::vector<int> groups = mesh.groups;
  std::sort(groups.begin(), groups.end());
  // `unique` drops only equal neighbours, hence the sort before it: 2 0 2 1 becomes 0 1 2.
  groups.erase(std::unique(groups.begin(), groups.end()), groups.end());
  ZEOListPtrZEOCell faces;
  ZEORawCollint orientations;
  for (const int group : groups) {
    faces.Append(maker.MakeFace(group));
    // Outlines follow the triangles, which face out of the matter, while oriented normals point
    // into it.
    orientations.Append(-1);
  }
  ZEOBody* skin = factory.CreateBody();
  for (ZEOShell* shell : ZEOQDPolyDomainTools::CreateShells(faces, orientations)) skin->AddDomain(*shell);
  if (kind == Kind::Skin) return skin;

  ZEOBody* solid = GetResultOf(ZEOPQDCreateCloseOperator(&factory, nullptr, skin));
  if (!solid) throw std::runtime_error("the mesh does not enclose a solid");
  factory.Remove(skin, 1);
  return solid;
}

ZEOBody* MakeExactWire(ZEOGeoFactory& factory, const std::vector<ZEOMathPoint>& points) {
  ZEOExactCellBuilder builder(factory);
  ZEOWire* wire = factory.CreateWire();
  ZEOVertex* first = builder.CreateVertex();
  ZEOVertex* last = first;
  for (std::size_t k = 1; k < points.size(); ++k) {
    // A last point exactly equal to the first closes the wire on the first vertex: A B C A gives
    // three edges and three vertices. Otherwise each point gets its own vertex.
    const bool isClosing = k + 1 == points.size() && points[k] == points[0];
    ZEOVertex* next = isClosing ? first : builder.CreateVertex();
    wire->AddCell(*builder.CreateEdge(points[k - 1], points[k], *last, *next), 1);
    last = next;
  }
  ZEOBody* body = factory.CreateBody();
  body->AddDomain(*wire);
  return body;
}

Triangles Tessellate(ZEOBody& body, double sag) {
  Triangles mesh;
  std::map<std::tuple<double, double, double>, int> known;
  // Each face has its own mesh, so this map is what joins them along their common borders. The
  // comparison has no tolerance.
  const auto addPoint = [&](const ZEOMathPoint& point) {
    const auto [entry, isNew] = known.try_emplace({point.GetX(), point.GetY(), point.GetZ()}, 0);
    if (isNew) entry->second = mesh.AddPoint(point);
    return entry->second;
  };
  const ZEORef<ZEOKVXTessBody> tessellation(ZEOKVXCreateTessBody(&body, nullptr, ZEOKVXTessellateParam(sag)));
  const ZEOListPtrZEODomain shells = body.GetDomains(2);
  int group = 0;
  for (const ZEODomain* shell : shells) {
    // `group` runs on across the shells, so each face gets its own number, while `rank` starts
    // again at 1.
    for (int rank = 1; rank <= shell->GetNbCells(); ++rank, ++group) {
      short inShell = 1, onSurface = 1;
      auto* face = ZEOKVXCast<ZEOFace>(shell->GetCell(rank, &inShell));
      ZEORef<ZEOIPolySurface> surface;
      ZEOMapOfEdgeToPolySurfaceVertexLine lines;
      ZEOMapOfVertexToPolySurfaceVertex vertices;
      if (tessellation->GetPolySurface(*face, surface.Out(), onSurface, lines, vertices) != S_OK) {
        throw std::runtime_error("a face cannot be tessellated");
      }
      // Oriented normals point into the matter, but triangles face out of it.
      const bool isTurned = inShell * onSurface > 0;
      const ZEOPolyMeshView view = surface->GetMesh()->GetView();
      for (int k = 0; k < view.count; ++k) {
        const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
        const int corners[] = {addPoint(view.position[a]), addPoint(view.position[b]), addPoint(view.position[c])};
        mesh.AddTriangle(corners[0], corners[isTurned ? 2 : 1], corners[isTurned ? 1 : 2], group);
      }
    }
  }
  return mesh;
}

}  // namespace support
