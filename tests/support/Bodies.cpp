/*
 * Turns triangle meshes into polyhedral or geometric bodies, point lists into wires, and bodies
 * back into joined meshes. On the way in, MeshCells supplies faces, edges and loops. For solids,
 * Solid also decides which shells bound matter or void and turns their triangles. Vertices and
 * edges are made before the faces that share them. On the way back, Joiner merges the face meshes
 * by the identity of their common edges and vertices, not by the distance between points.
 */
#include "support/Bodies.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/MeshCells.h"

namespace support {
namespace {

// Makes a mesh of each part of the triangles, one after the other, and calls `use(part, mesh, numberOf)`. `numberOf`
// gives the vertex number in this mesh for each point of the whole mesh.
template <class Use>
void ForEachPart(const Triangles& mesh, int nbParts, const std::vector<int>& partOf, Use use) {
  std::vector<std::vector<int>> trianglesOf(nbParts);
  for (std::size_t t = 0; t < mesh.corners.size(); ++t) trianglesOf[partOf[t]].push_back(static_cast<int>(t));
  std::vector<int> numberOf(mesh.points.size());
  for (int part = 0; part < nbParts; ++part) {
    const std::vector<int>& triangles = trianglesOf[part];
    ZEORef<ZEOPolyCompactMeshConst> made(ZEOPolyCompactMeshConst::New());
    made->Initialize(1, static_cast<int>(triangles.size() / 2), static_cast<int>(triangles.size()), 0, 0);
    for (int t : triangles) {
      int corner[3];
      for (int k = 0; k < 3; ++k) {
        int& number = numberOf[mesh.corners[t][k]];
        // Zero marks a point that has no vertex in this part yet, so this counts on AddVertex
        // never returning 0.
        if (number == 0) number = made->AddVertex(mesh.points[mesh.corners[t][k]]);
        corner[k] = number;
      }
      made->AddTriangle(corner[0], corner[1], corner[2]);
    }
    made->Finalize();
    use(part, *made, numberOf);
    // Resets just the entries this part has used, which is cheaper than clearing the whole table
    // for each part. It has to come after `use`, which still reads them. A point shared by two
    // parts thus gets a vertex of its own in each mesh.
    for (int t : triangles)
      for (int corner : mesh.corners[t]) numberOf[corner] = 0;
  }
}

// A closed mesh with its cells and volumes. Nested shells are matter and void in turn, and all triangles face out of
// the matter.
class Solid {
 public:
  // The order of the steps matters: volumes are found from the shells, and the shells are turned
  // according to isVoid. The volume test here looks at the mesh as a whole, so single shells may
  // still face the wrong way until TurnShells.
  explicit Solid(const Triangles& given) : mesh(given) {
    if (mesh.GetVolume() < 0) mesh.Invert();  // shells are only kept apart if the triangles face out of the matter
    FindCells();
    FindVolumes();
    TurnShells();
  }

  Triangles mesh;
  // Describes the current state of `mesh`, so it has to be rebuilt when triangles are turned.
  std::unique_ptr<MeshCells> cells;
  int nbVolumes = 0;
  // Voids carry the number of the volume they are cut out of.
  std::vector<int> volumeOf;  // by shell
  std::vector<bool> isVoid;   // by shell: whether it bounds a void

 private:
  void FindCells() {
    cells = std::make_unique<MeshCells>(mesh);
    cells->JoinOpenShells(mesh);
    // Goes from triangle to face to shell, so that later steps can look up the shell of a triangle
    // directly.
    _shellOf.clear();
    for (const int face : cells->faceOf) _shellOf.push_back(cells->shellOf[face]);
  }

  // Returns, for each shell, all shells that enclose it.
  std::vector<std::vector<int>> FindShellsAround() const {
    std::vector<std::vector<int>> around(cells->nbShells);
    // A single shell has nothing around it, so the nesting test is not needed.
    if (cells->nbShells == 1) return around;
    ZEOMathBox all;
    for (const ZEOMathPoint& point : mesh.points) all.Add(point);
    // Shells that touch overlap a little if their coordinates have few digits.
    ZEOPolySkinNesting nesting(1e-4 * all.GetLow().DistanceTo(all.GetHigh()));
    // Keeps a reference to each skin for the whole search, since ForEachPart drops its own after
    // each part.
    std::vector<ZEORef<ZEOIPolyMesh>> skins;
    std::vector<ZEOMathBox> boxes;
    // Parts come in ascending order, so skins and boxes can be addressed by shell number.
    ForEachPart(mesh, cells->nbShells, _shellOf, [&](int shell, ZEOIPolyMesh& skin, const std::vector<int>&) {
      skins.push_back(ZEORef<ZEOIPolyMesh>::Share(&skin));
      nesting.AddSkin();
      nesting.AddMesh(skin, 1);
      boxes.push_back(nesting.GetBox(shell));
    });
    // The sign of the volume tells which way the shell faces: positive if its triangles face
    // outwards. This reads the directions as they are before TurnShells.
    const auto isMatter = [&](int shell) { return nesting.GetVolume({{shell, 1}}) > 0; };
    ZEOBoxTree tree;
    // The tree has its own order of boxes; shellAt leads from a place in it back to the shell.
    const std::vector<int> shellAt = tree.Build(boxes);
    for (int inner = 0; inner < cells->nbShells; ++inner) {
      const auto mayEnclose = [&](const ZEOMathBox& box) { return box.IsContaining(boxes[inner], 0.0); };
      tree.ForEach(mayEnclose, [&](int place) {
        const int outer = shellAt[place];
        // Repeats the box test on the shell's own box, so that a shell gets to the nesting tests
        // only if its box contains the inner one.
        if (outer == inner || !mayEnclose(boxes[outer])) return;
        // S_OK means enclosed, S_FALSE not enclosed, and a negative code undecided. The steps
        // below change undecided results only.
        HRESULT code = nesting.IsEnclosing({{outer, 1}}, inner);
        // Matter that touches a void everywhere fills it. An exact test would depend on rounding errors.
        if (code < 0 && isMatter(inner) && !isMatter(outer)) code = S_OK;
        // A solid with thin walls also touches its void everywhere, but has a larger box.
        const bool haveSameBox = boxes[inner].IsContaining(boxes[outer], 0.0);
        // The outer box already contains the inner one here, so the boxes are the same if the
        // reverse holds too. Such a pair counts as not nested; otherwise two coinciding shells
        // could each enclose the other. The exact test is left for boxes that differ.
        if (code < 0) code = haveSameBox ? S_FALSE : nesting.IsEnclosingExactly({{outer, 1}}, inner);
        if (code == S_OK) around[inner].push_back(outer);
      });
    }
    return around;
  }

  void FindVolumes() {
    const std::vector<std::vector<int>> around = FindShellsAround();
    for (const std::vector<int>& outers : around) {
      // The number of shells around decides: even is matter, odd is void. Three shells inside one
      // another have 0, 1 and 2 around them, so the first and third become volumes 0 and 1, and
      // the second is a void.
      isVoid.push_back(outers.size() % 2 == 1);
      // The -1 is a placeholder that the second loop replaces. Voids have to wait, since the
      // matter around them may have a higher shell number.
      volumeOf.push_back(isVoid.back() ? -1 : nbVolumes++);
    }
    for (int shell = 0; shell < cells->nbShells; ++shell) {
      if (!isVoid[shell]) continue;
      // The innermost enclosing shell is the one with the most shells around itself. The list is
      // not empty here, because a void has an odd number of shells around it.
      const int innermost = std::ranges::max(around[shell], {}, [&](int outer) { return around[outer].size(); });
      // If shells cross, a void may not lie in any matter.
      isVoid[shell] = around[innermost].size() % 2 == 0;
      // A void joins the volume of the matter directly around it, whose number the first loop has
      // set. Otherwise the shell becomes matter of its own. For example, if a shell lies in three
      // others that have 0, 1 and 1 shells around them, the innermost has 1, which is odd, so the
      // shell gets a new volume.
      volumeOf[shell] = isVoid[shell] ? volumeOf[innermost] : nbVolumes++;
    }
  }

  void TurnShells() {
    std::vector<double> enclosed(cells->nbShells);
    std::vector<const ZEOMathPoint*> origins(cells->nbShells);
    for (std::size_t t = 0; t < mesh.corners.size(); ++t) {
      const auto& [a, b, c] = mesh.corners[t];
      // Each shell is measured from its first point instead of the coordinate origin. For a closed
      // shell the sum is the same, but rounding errors stay small when the shell lies far from the
      // origin.
      const ZEOMathPoint*& origin = origins[_shellOf[t]];
      if (!origin) origin = &mesh.points[a];
      // The triple product is six times the signed volume of a tetrahedron. Only the sign of the
      // sum is used, so it is not divided.
      enclosed[_shellOf[t]] += ((mesh.points[a] - *origin) ^ (mesh.points[b] - *origin)) * (mesh.points[c] - *origin);
    }
    bool hasTurned = false;
    for (std::size_t t = 0; t < mesh.corners.size(); ++t) {
      // Matter has to have a positive sum and a void a negative one. A void with the sum 6
      // compares false with true, so it is turned and would then have -6.
      if ((enclosed[_shellOf[t]] < 0) == isVoid[_shellOf[t]]) continue;
      std::swap(mesh.corners[t][1], mesh.corners[t][2]);
      hasTurned = true;
    }
    if (!hasTurned) return;
    // The borders are reversed. The shells stay, since a new search could find others.
    const auto former = std::exchange(cells, std::make_unique<MeshCells>(mesh));
    // shellOf is indexed by face, so copying it relies on the new search finding the same faces in
    // the same order. _shellOf is indexed by triangle and stays valid.
    cells->nbShells = former->nbShells;
    cells->shellOf = former->shellOf;
  }

  std::vector<int> _shellOf;  // by triangle
};

// Translates points of the whole mesh into vertices of one part. Call it only inside the callback
// of ForEachPart, while numberOf is filled for that part, and only with points of that part, since
// others give 0.
ZEORef<ZEOPolySurfaceVertexLine> MakeLine(ZEOIPolyMesh& mesh, const std::vector<int>& points,
                                          const std::vector<int>& numberOf) {
  ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(&mesh));
  for (int point : points) line->Append(numberOf[point]);
  return line;
}

std::vector<ZEOPolyFace*> AddFaces(ZEOPolyBody& body, const Triangles& mesh, const MeshCells& cells) {
  std::unordered_map<int, ZEOPolyVertex*> vertexAt;
  // Makes a vertex at its first use, so edges that end at the same point share it. A closed edge
  // gets the same vertex at both ends.
  const auto getVertex = [&](int point) {
    ZEOPolyVertex*& vertex = vertexAt[point];
    if (!vertex) vertex = body.MakeVertex();
    return vertex;
  };
  std::vector<ZEOPolyEdge*> edges;
  for (const auto& points : cells.edges) {
    // Made in a statement of its own, because C++ leaves the order of arguments open and the order
    // of the vertices would depend on it.
    ZEOPolyVertex* start = getVertex(points.front());
    edges.push_back(body.MakeEdge(start, getVertex(points.back())));
  }
  std::vector<ZEOPolyFace*> faces;
  ForEachPart(mesh, cells.nbFaces, cells.faceOf, [&](int face, ZEOIPolyMesh& part, const std::vector<int>& numberOf) {
    faces.push_back(body.MakeFace(&part));
    // Lines run from the start of the edge to its end, even where the loop passes it backwards.
    // This fits GetTriangles, which reads them with `reversed` false.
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
  ForEachPart(mesh, cells.nbFaces, cells.faceOf, [&](int face, ZEOIPolyMesh& part, const std::vector<int>& numberOf) {
    faces.push_back(factory.CreateFace());
    ZEOGeoPolySurface* surface = factory.CreateSurface(part, nullptr, 0);
    faces.back()->SetGeometry(surface);
    for (const auto& uses : cells.loopsOf[face]) {
      ZEOLoop* loop = factory.CreateLoop();
      for (const auto& use : uses) {
        ZEOEdge& edge = *edges[use.edge];
        ZEOGeometry* curve = factory.CreateCurveOnSurface(*MakeLine(part, cells.edges[use.edge], numberOf), *surface);
        // The first face to use an edge also gives it its geometry. Later uses still add a curve
        // on their own surface.
        if (!edge.GetGeometry()) edge.SetGeometry(curve);
        faces.back()->AddEdge(edge, use.along ? 1 : -1, *loop, curve);
      }
      faces.back()->AddDomain(*loop, 4);
    }
  });
  return faces;
}

// Joins the meshes of faces: positions on common edges and vertices become common points.
class Joiner {
 public:
  Triangles joined;

  // Begins the mesh of the next face.
  void StartFace(const ZEOIPolyMesh& mesh) {
    _view = mesh.GetView();
    // Only the table of the current face is reset. The tables by edge and by vertex last for the
    // whole body, and through them faces come to share points. For each face, call StartFace, then
    // AddEdge for its edges, then AddTriangles.
    _pointOf.assign(mesh.GetMaxVertexId() + 1, -1);
  }
  // With `reversed`, the line runs against the edge.
  void AddEdge(const void* edge, const void* start, const void* end, const ZEOIPolySurfaceVertexLine& line,
               bool reversed) {
    const int n = line.GetNbVertices();
    // The first line of an edge sets the size of its table, so the lines of other faces along this
    // edge must have the same number of positions.
    std::vector<int>& points = _pointsOfEdge.try_emplace(edge, n, -1).first->second;
    for (int i = 0; i < n; ++i) {
      // Positions on a line count from 1. With n = 4 and `reversed`, i = 0 reads position 4 and i
      // = 3 reads position 1, so i follows the edge in both cases.
      const int vertex = line.GetVertexId(reversed ? n - i : i + 1);
      // The ends are looked up by vertex, so that different edges meeting there share one point.
      // Positions between them belong to the edge alone.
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
        // Border positions already have their point from AddEdge. What is still -1 lies inside the
        // face, or on an edge that was not added, and gets a new point. If AddTriangles ran first,
        // the border points would be doubled.
        int& point = _pointOf[corner];
        if (point < 0) point = joined.AddPoint(_view.position[corner]);
        corner = point;
      }
      joined.AddTriangle(corners[0], corners[turned ? 2 : 1], corners[turned ? 1 : 2], group);
    }
  }

 private:
  ZEOPolyMeshView _view;
  std::vector<int> _pointOf;  // by vertex of the face's mesh
  std::unordered_map<const void*, std::vector<int>> _pointsOfEdge;
  std::unordered_map<const void*, int> _pointOfVertex;
};

}  // namespace

ZEORef<ZEOPolyBody> MakePolyBody(const Triangles& mesh, Kind kind) {
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(kind == Kind::Solid));
  if (kind == Kind::Skin) {
    // A skin keeps the directions of the given triangles; only solids go through Solid, which may
    // turn them.
    AddFaces(*body, mesh, MeshCells(mesh));
    Poly::SetSkinType(body.Get());
    return body;
  }
  const Solid solid(mesh);
  // Uses the mesh of `solid`, not the given one, since its triangles may have been turned and its
  // cells belong to it.
  const std::vector<ZEOPolyFace*> faces = AddFaces(*body, solid.mesh, *solid.cells);
  std::vector<ZEOPolyVolume*> volumes;
  for (int i = 0; i < solid.nbVolumes; ++i) volumes.push_back(body->MakeVolume());
  for (std::size_t face = 0; face < faces.size(); ++face) {
    const int shell = solid.cells->shellOf[face];
    body->VolumeAddFace(volumes[solid.volumeOf[shell]], faces[face], 1, solid.isVoid[shell] ? 2 : 1);
  }
  Poly::SetSolidType(body.Get());
  return body;
}

ZEORef<ZEOPolyBody> MakePolyWire(const std::vector<ZEOMathPoint>& points) {
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  ZEOPolyVertex* first = Poly::MakeVertex(body.Get(), points.front());
  ZEOPolyVertex* start = first;
  for (std::size_t i = 1; i < points.size(); ++i) {
    // Only the last point can close the wire, and it must equal the first exactly. Points A, B, C,
    // A make three vertices and three edges. The list must not be empty.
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
  // Oriented normals of shells point into the matter, but triangles face out of it.
  const auto makeShells = [&](const Triangles& oriented, const MeshCells& cells) {
    std::vector<ZEOShell*> shells(cells.nbShells);
    std::generate(shells.begin(), shells.end(), [&] { return factory.CreateShell(); });
    const std::vector<ZEOFace*> faces = MakeFaces(factory, oriented, cells);
    // faces is indexed by face number, as shellOf is, because MakeFaces appends them in that
    // order.
    for (int face = 0; face < cells.nbFaces; ++face) shells[cells.shellOf[face]]->AddCell(*faces[face], -1);
    return shells;
  };
  if (kind == Kind::Skin) {
    for (ZEOShell* shell : makeShells(mesh, MeshCells(mesh))) body->AddDomain(*shell);
    return body;
  }
  const Solid solid(mesh);
  const std::vector<ZEOShell*> shells = makeShells(solid.mesh, *solid.cells);
  std::vector<ZEOVolume*> volumes(solid.nbVolumes);
  std::generate(volumes.begin(), volumes.end(), [&] { return factory.CreateVolume(); });
  // The shells of a volume are its outer one and its voids, told apart by the sign.
  for (std::size_t shell = 0; shell < shells.size(); ++shell)
    volumes[solid.volumeOf[shell]]->AddDomain(*shells[shell], solid.isVoid[shell] ? -1 : 1);
  // Gives each volume a lump of its own, so separate pieces of matter become separate domains of
  // the body.
  for (ZEOVolume* volume : volumes) {
    ZEOLump* lump = factory.CreateLump();
    lump->AddCell(*volume, 1);
    body->AddDomain(*lump);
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
    // Closes the wire by the same rule as MakePolyWire, so the same points give the same number of
    // edges and vertices in both kinds of body.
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
  body->AddDomain(*wire);
  return body;
}

Triangles GetTriangles(const ZEOPolyBody& body) {
  Joiner joiner;
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    const ZEOPolyFace* face = body.GetFace(i);
    joiner.StartFace(*face->GetSurface()->GetMesh());
    // The iterator also passes cells that are not edges, for which GetEdge returns null. They are
    // skipped.
    for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it)
      if (const ZEOPolyEdge* edge = it.GetEdge())
        joiner.AddEdge(edge, edge->GetStartVertex(), edge->GetEndVertex(), *it.GetSurfaceVertexLine(), false);
    joiner.AddTriangles(i, face->GetRelativeOrientation() == -1);
  }
  // A member is not moved implicitly on return, so the mesh would be copied without std::move.
  return std::move(joiner.joined);
}

Triangles GetTriangles(const ZEOBody& body) {
  Joiner joiner;
  const ZEOListPtrZEODomain shells = body.GetDomains(2);
  std::unordered_map<const ZEOCell*, int> groupOf;
  for (ZEODomain* shell : shells)
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      short inShell = 1, onSurface = 1;
      const ZEOFace* face = static_cast<ZEOFace*>(shell->GetCell(i, &inShell));
      // Has to be computed before the insertion. With two faces known, the next gets group 3; if
      // the face is already known, nothing is inserted and 3 remains for the next new one. A face
      // that two shells share is thus taken once, with its orientation in the first.
      const int group = static_cast<int>(groupOf.size()) + 1;
      if (!groupOf.try_emplace(face, group).second) continue;
      const ZEOGeoPolySurface* surface = face->GetPolySurface(&onSurface);
      // The face has used up its group number by now, so the numbers still follow the order of
      // faces, with a gap here.
      if (!surface) continue;
      joiner.StartFace(*surface->GetMesh());
      for (const ZEODomain* domain : face->GetDomains()) {
        const auto* loop = ZEOKVXCast<ZEOLoop>(domain);
        for (int j = 1; loop && j <= loop->GetNbEdges(); ++j) {
          short side = 1, against = 1;
          const ZEOEdge* edge = loop->GetEdge(j, &side);
          // The side selects the curve for this use of the edge. Without a suitable curve the edge
          // is skipped, and its positions are not joined with those of neighbouring faces.
          const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(edge->GetCurveOnFace(*face, side, &against));
          if (curve)
            joiner.AddEdge(edge, edge->GetStartVertex(), edge->GetEndVertex(), *curve->GetVertexLine(), against == -1);
        }
      }
      // The triangles have to face against the oriented normal, so they are turned when both
      // orientations agree. MakeBody adds faces with -1; with 1 on the surface the product is -1,
      // and they stay as they are.
      joiner.AddTriangles(group, inShell * onSurface == 1);
    }
  return std::move(joiner.joined);
}

double GetLength(const ZEOBody& body) {
  double length = 0;
  for (const ZEOCell* edge : body.GetCells(1)) length += static_cast<const ZEOEdge*>(edge)->GetLength();
  return length;
}

double GetEnclosedArea(const ZEOBody& wires) {
  double twice = 0;
  for (const ZEODomain* wire : wires.GetDomains()) {
    for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
      ZEOMathPoint start, end;
      edge->GetStartVertex()->GetPoint(start);
      edge->GetEndVertex()->GetPoint(end);
      // Sums the cross products of the edge ends, which gives twice the area if the wires are
      // closed. The unit square from (0, 0) counter-clockwise adds 0, 1, 1 and 0, so the area is
      // 1. Edges may come in any order, and a clockwise wire counts as negative.
      twice += orientation * (start.GetX() * end.GetY() - start.GetY() * end.GetX());
    }
  }
  return twice / 2;
}

Factory::Factory(double resolution, double modelSize) : _factory(ZEOCreateKVXContainer(resolution)) {
  ZEOGeoFactoryProtected::GetFactoryProtectedInterface(_factory)->SetTolerance(ZEOTolerance(resolution, modelSize));
}
// Factories cannot be copied, so the container is closed just once.
Factory::~Factory() { ZEOCloseKVXContainer(_factory); }

}  // namespace support
