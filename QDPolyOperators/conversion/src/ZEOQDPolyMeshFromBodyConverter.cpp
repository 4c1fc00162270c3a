/*
 * Joins the meshes of the faces of a polyhedral body, shell or lump into one mesh, in which
 * neighboring faces share the vertices on their edges. Run checks the source, reserves the mesh,
 * passes the shells one by one to a MeshJoiner and sets the normals at the end. For a face, the
 * joiner first numbers the vertices on the edges, reusing points made for an earlier face, and
 * then adds triangles and inner vertices. On request it leaves out blade points and fills maps
 * from mesh vertices and bars to the vertices and edges of the source. Options must be set before
 * Run.
 */
#include "conversion/ZEOQDPolyMeshFromBodyConverter.h"

#include <algorithm>
#include <deque>
#include <memory>

#include "PolyMeshBlades.h"
#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"

namespace {

// Settings of the converter. GetRunOptions adapts a copy for one run, so that the caller's
// settings stay the same for the next one.
struct Options {
  short orientation = 1;
  bool deletesBlades = false;
  // The maps to be filled, or null.
  ZEOMapOfIntToPtr* vertices = nullptr;
  // The smaller vertex number comes first in the key, so bars have to be looked up that way.
  ZEOMapOfIntIntToPtr* bars = nullptr;
  bool isBoundaryOnly = false;
};

// Adds faces to a mesh, shell by shell.
class MeshJoiner {
 public:
  // The faces around an edge are searched in `holdingBody`.
  MeshJoiner(ZEOPolyCompactMeshConst& mesh, const Options& options, const ZEOBody& holdingBody)
      : _Mesh(mesh), _Options(options), _HoldingBody(holdingBody) {}

  // Sets the boundary of the next shell, if only boundaries go into the maps.
  void SetBoundary(const ZEOBody* boundary) { _Boundary = boundary; }

  HRESULT AddOneShellToEditableMesh(const ZEODomain& shell) {
    for (int rank = 1; rank <= shell.GetNbCells(); ++rank) {
      short orientation = 1, ofSurface = 1;
      auto* face = ZEOKVXCast<ZEOFace>(shell.GetCell(rank, &orientation));
      const ZEOGeoPolySurface* surface = face ? face->GetPolySurface(&ofSurface) : nullptr;
      if (!surface || !surface->GetMesh()) continue;
      // The face has the direction of its mesh if both orientations are equal, otherwise the
      // opposite one. With 1 and -1 the result is -1, so the face is flipped if the mesh is to
      // have orientation 1.
      const bool isFlipped = (orientation == ofSurface ? 1 : -1) != _Options.orientation;
      if (AddFace(*face, rank, *surface->GetMesh(), isFlipped) < 0) return E_FAIL;
    }
    return S_OK;
  }

  // Call this after the last shell.
  void SetNormals() {
    // Sums on edges collect triangles of several faces, also from later shells, so they can be
    // normalized only now. Vertex numbers start at 1, which leaves entry 0 unused and 0 free to
    // mark deleted vertices.
    for (std::size_t vertex = 1; vertex < _Normals.size(); ++vertex) {
      _Normals[vertex].Normalize();
      _Mesh.SetVertexNormal(static_cast<int>(vertex), _Normals[vertex]);
    }
  }

  int GetNbDeletedPoints() const { return _NbDeletedPoints; }
  bool HasFoundBranch() const { return _HasFoundBranch || _Blades.HasFoundBranch(); }

 private:
  static constexpr int Deleted = 0, Unknown = -1;
  // What becomes of a vertex of a face's mesh.
  struct VertexImage {
    int number = Unknown;  // in the common mesh
    bool isOnEdge = false;
  };

  int AddVertex(const ZEOMathPoint& position) {
    const int vertex = _Mesh.AddVertex(position);
    _Normals.resize(vertex + 1);
    return vertex;
  }

  // Copies the face's triangles into the common mesh. The edges must be laid first: a vertex that
  // is still unknown afterwards is an inner one and gets its number at its first triangle.
  // Otherwise neighboring faces would make separate vertices on a shared edge, and the mesh would
  // be open there.
  HRESULT AddFace(const ZEOFace& face, int rank, const ZEOIPolyMesh& mesh, bool isFlipped) {
    ZEOPolyVertexValues<VertexImage> image(mesh);
    if (LayEdges(face, rank, image) < 0) return E_FAIL;

    const double sense = isFlipped ? -1.0 : 1.0;
    const ZEOPolyMeshView view = mesh.GetView();
    for (int k = 0; k < view.count; ++k) {
      const std::array<int, 3> corner = view.GetVertices(view.GetTriangleId(k));
      if (std::any_of(corner.begin(), corner.end(), [&](int v) { return image[v].number == Deleted; })) continue;
      std::array<int, 3> vertices;
      for (int i = 0; i < 3; ++i) {
        const ZEOMathPoint& apex = view.position[corner[i]];
        const ZEOMathVector next = view.position[corner[(i + 1) % 3]] - apex;
        const ZEOMathVector last = view.position[corner[(i + 2) % 3]] - apex;
        int& vertex = image[corner[i]].number;
        if (vertex == Unknown) vertex = AddVertex(apex);
        vertices[i] = vertex;
        ZEOMathVector normal = ZEOMathDirection(next ^ last);
        mesh.GetVertexNormal(corner[i], normal);
        // On edges, and on a mesh without normals, a normal is the mean of those of the triangles around the vertex.
        if (image[corner[i]].isOnEdge || !mesh.HasVertexNormals()) {
          _Normals[vertex] = _Normals[vertex] + sense * (ZEOPI - next.GetAngleTo(last)) / ZEOPI * normal;
        } else {
          // An inner vertex belongs to this face alone, so the mesh's own normal is set, not
          // added. Further triangles at the vertex write the same value again.
          _Normals[vertex] = sense * normal;
        }
      }
      // Swapping two corners reverses the triangle: 4, 7, 9 becomes 9, 7, 4. This has to go with
      // the change of sign of the normals above.
      if (isFlipped) std::swap(vertices[0], vertices[2]);
      const int triangle = _Mesh.AddTriangle(vertices[0], vertices[1], vertices[2]);
      if (triangle > 0) continue;
      ZEOKVXOutput::GetOut()
          << (isFlipped ? "FAILED to add a triangle in ZEOQDPolyMeshFromBodyConverterImpl Run(). [Case 2]\n"
                        : "FAILED to add a triangle in ZEOQDPolyMeshFromBodyConverterImpl Run(). [Case 1]\n");
      // A result of 0 is just reported, and the other triangles still follow; a negative one ends
      // the conversion.
      if (triangle < 0) return E_FAIL;
    }
    return S_OK;
  }

  // Gives the vertices on the edges of the face's mesh their numbers in the common mesh.
  HRESULT LayEdges(const ZEOFace& face, int rank, ZEOPolyVertexValues<VertexImage>& image) {
    for (const ZEODomain* domain : face.GetDomains()) {
      const auto* loop = ZEOKVXCast<ZEOLoop>(domain);
      for (int k = 1; loop && k <= loop->GetNbEdges(); ++k) {
        short side = 1;
        const ZEOEdge& edge = *loop->GetEdge(k, &side);
        const std::vector<int>& points = RetrieveEdgePointInMesh(edge);
        const std::vector<int> onFace = GetVerticesOnFace(edge, face, side);
        // The two lists are matched by position, so they need the same length and the same
        // direction, from the edge's start to its end.
        if (points.empty() || onFace.size() != points.size()) {
          ZEOKVXOutput::GetOut() << "ZEOQDPolyMeshFromBodyConverterImpl FAILED in RetrieveEdgePointInMesh. Id Face: "
                                 << rank << " Id Edge : " << k << "\n";
          return E_FAIL;
        }
        // Deleted points are passed on too. With points 3, 0, 5 on the face's vertices 10, 11, 12,
        // vertex 11 counts as deleted, and AddFace leaves out the triangles around it.
        for (std::size_t p = 0; p < points.size(); ++p) image[onFace[p]] = {points[p], true};
      }
    }
    return S_OK;
  }

  // Returns the vertices from the edge's start to its end, or none if its curve doesn't lie on the mesh.
  static std::vector<int> GetVerticesOnFace(const ZEOEdge& edge, const ZEOFace& face, short side) {
    short orientation = 1;
    const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(edge.GetCurveOnFace(face, side, &orientation));
    std::vector<int> vertices;
    if (!curve) return vertices;
    const ZEOIPolySurfaceVertexLine& line = *curve->GetVertexLine();
    for (int rank = 1; rank <= line.GetNbVertices(); ++rank) vertices.push_back(line.GetVertexId(rank));
    // The curve may run against the edge. Reversed, its vertices have the order in which
    // MakeEdgePoints lists the points.
    if (orientation < 0) std::reverse(vertices.begin(), vertices.end());
    return vertices;
  }

  // Returns the edge's points in the common mesh. They are created once for all faces around the edge. Returns none if
  // the edge has no polyline or no ends.
  const std::vector<int>& RetrieveEdgePointInMesh(const ZEOEdge& edge) {
    int number = 0;
    if (_EdgeNumbers.Locate(&edge, number)) return _EdgePoints[number];
    // This is the index that the next entry gets, so MakeEdgePoints must not add entries itself.
    // An edge without points is remembered as well, with an empty list.
    _EdgeNumbers.Insert(&edge, static_cast<int>(_EdgePoints.size()));
    return _EdgePoints.emplace_back(MakeEdgePoints(edge));
  }

  std::vector<int> MakeEdgePoints(const ZEOEdge& edge) {
    short orientation = 1;
    const ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&orientation);
    if (!curve || !edge.GetStartVertex() || !edge.GetEndVertex()) return {};
    ZEOListValZEOMathPoint positions;
    const int count = curve->GetPoints(&positions);
    const std::vector<bool> isDeleted = FindBlades(edge, count);
    // The ends come from GetVertex, not from the polyline, so that edges that meet at a vertex
    // share its number.
    std::vector<int> points{GetVertex(*edge.GetStartVertex())};
    for (int rank = 2; rank < count; ++rank) {
      const bool isGone = isDeleted[rank - 1];
      _NbDeletedPoints += isGone;
      // If the polyline runs against the edge, it is read backwards: of five points, rank 2 is
      // then position 4.
      points.push_back(isGone ? Deleted : AddVertex(positions[orientation == 1 ? rank : count + 1 - rank]));
    }
    points.push_back(GetVertex(*edge.GetEndVertex()));
    if (_Options.bars && IsInMaps(edge)) MapBars(edge, points);
    return points;
  }

  int GetVertex(const ZEOVertex& vertex) {
    int number = 0;
    if (_Vertices.Locate(&vertex, number)) return number;
    ZEOMathPoint position;
    vertex.GetPoint(position);
    _Vertices.Insert(&vertex, number = AddVertex(position));
    if (_Options.vertices && IsInMaps(vertex)) _Options.vertices->Set(number, const_cast<ZEOVertex*>(&vertex));
    return number;
  }

  bool IsInMaps(const ZEOCell& cell) const {
    // With boundaries only, nothing goes into the maps as long as no boundary is set.
    return !_Options.isBoundaryOnly || (_Boundary && _Boundary->IsHolding(cell));
  }

  void MapBars(const ZEOEdge& edge, const std::vector<int>& points) {
    int last = points[0];
    for (const int point : points) {
      // A bar spans the gap that deleted points leave. Points 3, 0, 0, 8, 5 give the bars 3-8 and
      // 5-8.
      if (point == Deleted || point == last) continue;
      _Options.bars->Set(std::min(last, point), std::max(last, point), const_cast<ZEOEdge*>(&edge));
      last = point;
    }
  }

  // Returns for the points of the edge, counted from 0, whether they are to be deleted. Nothing is
  // deleted without at least two uses by faces and an inner point, or if a face's line doesn't
  // have as many vertices as the edge has points.
  std::vector<bool> FindBlades(const ZEOEdge& edge, int nbPoints) {
    std::vector<bool> none(nbPoints);
    if (!_Options.deletesBlades) return none;
    const int nbUses = edge.GetBoundedTopObjects(&_HoldingBody, nullptr, nullptr, 0);
    std::vector<ZEOTopObject*> objects(nbUses);
    std::vector<short> sides(nbUses);
    edge.GetBoundedTopObjects(&_HoldingBody, objects.data(), sides.data(), nbUses);
    std::vector<PolyMeshBlades::Line> lines;
    for (int i = 0; i < nbUses; ++i) {
      const auto* face = ZEOKVXCast<ZEOFace>(objects[i]);
      const ZEOGeoPolySurface* surface = face ? face->GetPolySurface() : nullptr;
      if (surface) lines.push_back({face, surface->GetMesh(), GetVerticesOnFace(edge, *face, sides[i])});
    }
    // More than two uses by faces make a branch. This point is reached only if blades are to be
    // deleted, so without that option no branch is noticed here.
    _HasFoundBranch = _HasFoundBranch || lines.size() > 2;
    const auto fits = [&](const PolyMeshBlades::Line& line) {
      return static_cast<int>(line.vertices.size()) == nbPoints;
    };
    if (lines.size() < 2 || nbPoints < 3 || !std::all_of(lines.begin(), lines.end(), fits)) return none;
    return _Blades.FindPoints(lines);
  }

  ZEOPolyCompactMeshConst& _Mesh;
  const Options& _Options;
  const ZEOBody& _HoldingBody;
  const ZEOBody* _Boundary = nullptr;

  std::vector<ZEOMathVector> _Normals;  // by vertex; sums on edges
  ZEOMapOfPtrToInt _Vertices;
  ZEOMapOfPtrToInt _EdgeNumbers;
  // A deque, because references to its lists are handed out, and these stay valid when more lists
  // are appended.
  std::deque<std::vector<int>> _EdgePoints;  // vertices of the mesh from start to end, `Deleted` for removed ones
  PolyMeshBlades _Blades;
  int _NbDeletedPoints = 0;
  bool _HasFoundBranch = false;
};

class ZEOQDPolyMeshFromBodyConverterImpl : public ZEOQDPolyMeshFromBodyConverter {
 public:
  ZEOQDPolyMeshFromBodyConverterImpl(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                     ZEOTopology& source, ZEOBody* body)
      : _PolyFactory(factory), _Configuration(configuration), _Source(source), _Body(body) {}

  // Remembers that the caller made a choice. Otherwise an explicit 1 would look like the default,
  // and GetRunOptions would make it -1 for volumes.
  void SetMeshOrientation(short orientation) override {
    _Options.orientation = orientation;
    _IsOrientationSet = true;
  }
  void EnableBladeDeletion() override { _Options.deletesBlades = true; }
  int GetNbDeletedBladePoints() const override { return _NbDeletedBladePoints; }
  unsigned char IsNonManifold() const override { return _IsNonManifold; }

  HRESULT SetCellMaps(unsigned char generate, ZEOMapOfIntToPtr* vertices, ZEOMapOfIntIntToPtr* bars,
                      unsigned char boundaryOnly) override {
    // `vertices` is required even to switch the maps off. A failure leaves the earlier settings in
    // place.
    if (!vertices || (generate && !bars)) return E_FAIL;
    _Options.vertices = generate ? vertices : nullptr;
    _Options.bars = generate ? bars : nullptr;
    _Options.isBoundaryOnly = boundaryOnly;
    return S_OK;
  }

  HRESULT Run(ZEOPolyCompactMeshConst*& result) override {
    result = nullptr;
    _NbDeletedBladePoints = 0;
    // The source counts as non-manifold until a body proves to be manifold; for a single shell or
    // lump this value stays.
    _IsNonManifold = true;
    const int dimension = GetSourceDimension();
    if (dimension < 2) {
      ZEOKVXOutput::GetOut() << "ZEOQDPolyMeshFromBodyConverterImpl FAILED in Run(). The body or domain is not a valid "
                                "candidate to be converted.\n"
                                "The body must be polyhedral, homogeneous and contain at least one shell or one lump.\n"
                                "And the domain must be polyhedral and a shell or a lump.\n";
      return E_FAIL;
    }
    const Options options = GetRunOptions(dimension == 3);
    ZEOListPtrZEODomain shells = _Source.GetDomains(2);
    if (_Source.GetKind() == ZEOKVXKind::Shell) shells = {static_cast<ZEODomain*>(&_Source)};

    std::unique_ptr<ZEOQDPolyTemporaryBody> holder;
    auto* holdingBody = ZEOKVXCast<ZEOBody>(&_Source);
    if (!holdingBody) {
      // The search for the faces around an edge needs a body, so a domain gets a temporary one.
      // The holder keeps it until the end of the run, because the joiner refers to it.
      holder = std::make_unique<ZEOQDPolyTemporaryBody>(static_cast<ZEODomain&>(_Source));
      holdingBody = holder->Get();
    }
    ZEORef<ZEOPolyCompactMeshConst> mesh = CreateMesh(shells);
    MeshJoiner joiner(*mesh, options, *holdingBody);
    for (ZEODomain* shell : shells) {
      if (AddShell(*shell, options, joiner) < 0) return E_FAIL;
    }
    joiner.SetNormals();
    mesh->Finalize();
    _NbDeletedBladePoints = joiner.GetNbDeletedPoints();
    _IsNonManifold = _IsNonManifold || joiner.HasFoundBranch();
    // The mesh leaves its smart pointer here, so the caller takes over the reference. On the
    // failures above, the smart pointer still has it and `result` is null.
    result = mesh.Detach();
    return S_OK;
  }

 private:
  // Returns -1 if the source can't be converted.
  int GetSourceDimension() {
    if (!ZEOTopTools::IsAKVXPolyhedralTopology(&_Source)) return -1;
    short dimension = _Source.GetDimension();
    if (const auto* body = ZEOKVXCast<ZEOBody>(&_Source)) {
      unsigned char isHomogeneous = 1, isManifold = 0;
      body->GetHighestDimension(dimension, isHomogeneous, &isManifold);
      _IsNonManifold = !isManifold;
      // Mixed dimensions are refused, for example a shell together with a loose wire.
      if (!isHomogeneous) return -1;
    }
    return dimension;
  }

  Options GetRunOptions(bool isVolumic) const {
    Options options = _Options;
    if (ZEOQDPolyVariables::PolyRoughOffset_DisableBladeDeletion) options.deletesBlades = false;
    // Without a choice by the caller, volumes get -1 and shells 1.
    if (!_IsOrientationSet) options.orientation = isVolumic ? -1 : 1;
    if (isVolumic && options.isBoundaryOnly) {  // volumes have no boundary
      options.vertices = nullptr;
      options.bars = nullptr;
    }
    if (options.vertices) options.vertices->RemoveAll();
    if (options.bars) options.bars->RemoveAll();
    return options;
  }

  // Reserves memory for all shells. A face of two shells is counted twice.
  static ZEORef<ZEOPolyCompactMeshConst> CreateMesh(const ZEOListPtrZEODomain& shells) {
    int nbVertices = 0, nbTriangles = 0;
    for (const ZEODomain* shell : shells) {
      for (ZEOCell* cell : shell->GetOrientedCells()) {
        const auto* surface = ZEOKVXCast<ZEOGeoPolySurface>(cell->GetGeometry());
        if (!surface) continue;
        // Vertices on shared edges count once for each face, so this is an upper bound: two faces
        // with 100 vertices each, 10 of them in common, reserve 200 and use 190.
        nbVertices += surface->GetMesh()->GetNbVertices();
        nbTriangles += surface->GetMesh()->GetNbTriangles();
      }
    }
    ZEORef mesh(ZEOPolyCompactMeshConst::New());
    mesh->Initialize(1, nbVertices, nbTriangles, 1, 0);
    return mesh;
  }

  HRESULT AddShell(ZEODomain& shell, const Options& options, MeshJoiner& joiner) const {
    // The boundary is needed just for the maps, so the operator for it is spared if they are off
    // or take in the whole shell.
    if (!options.vertices || !options.isBoundaryOnly) return joiner.AddOneShellToEditableMesh(shell);
    ZEOQDPolySubOperator boundary(ZEOTopData(&_Configuration), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, _Body, &shell, nullptr, 0);
    });
    if (boundary.Run() < 0) {
      ZEOKVXOutput::GetOut() << "ERROR : FAILED to get the boundary of a Shell in ZEOQDPolyMeshFromBodyConverterImpl\n";
      return E_FAIL;
    }
    // The joiner keeps just a pointer to the operator's result, so the shell has to be added while
    // the operator still exists.
    joiner.SetBoundary(boundary.GetResult());
    return joiner.AddOneShellToEditableMesh(shell);
  }

  ZEOGeoPolyFactory& _PolyFactory;
  ZEOSoftwareConfiguration& _Configuration;
  ZEOTopology& _Source;
  ZEOBody* _Body;
  Options _Options;
  bool _IsOrientationSet = false;
  int _NbDeletedBladePoints = 0;
  bool _IsNonManifold = true;
};

}  // namespace

ZEOQDPolyMeshFromBodyConverter* ZEOCreateZEOQDPolyMeshFromBodyConverter(ZEOGeoPolyFactory& factory,
                                                                        ZEOSoftwareConfiguration& configuration,
                                                                        ZEOBody& body) {
  // The body is both the source and the place where boundaries are computed. The converter keeps
  // references to its arguments, so they must outlive it.
  return new ZEOQDPolyMeshFromBodyConverterImpl(factory, configuration, body, &body);
}

ZEOQDPolyMeshFromBodyConverter* ZEOCreateZEOQDPolyMeshFromBodyConverter(ZEOGeoPolyFactory& factory,
                                                                        ZEOSoftwareConfiguration& configuration,
                                                                        ZEOBody* body, ZEODomain& domain) {
  // Converts only the domain; the body is passed on for computing the boundary of a shell.
  return new ZEOQDPolyMeshFromBodyConverterImpl(factory, configuration, domain, body);
}
