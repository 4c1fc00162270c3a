#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyDecimator.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyUnaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshDecimator.h"

namespace {

using Complex = ZEOPolyMeshComplex;
using Distance = ZEOPolyMathGeoDistanceUtil;

// Converts the faces of a body into one complex, and back. Vertex v in the mesh of face f (from 0) is vertex
// firstVertex[f] + v.
class FaceMeshes : public ZEOPolyBodyCopier::Meshes {
 public:
  FaceMeshes(const ZEOPolyBody& body, bool isBoundaryFrozen);

  const Complex& GetComplex() const { return _complex; }
  // Takes over the triangles after decimation.
  void SetThinned(const Complex& thinned);

  const ZEOIPolyMesh* GetMesh(const ZEOPolyFace& face) const override { return _meshes[_rankOf.Get(&face) - 1].Get(); }
  bool IsChanged(const ZEOPolyFace& face) const { return GetMesh(face) != nullptr; }
  // Returns the triangles of a face in the complex. Triangle k (from 1) in the mesh of the face's copy is entry k - 1.
  const std::vector<int>& GetTriangles(int face) const { return _trianglesOf[face]; }

 private:
  int AddPoint(const ZEOMathPoint& position, bool isFixed) {
    _complex.position.push_back(position);
    _complex.isFixed.push_back(isFixed);
    return static_cast<int>(_complex.position.size()) - 1;
  }
  void AddEdge(const ZEOPolyEdge& edge, bool isFrozen, const ZEOMapOfPtrToInt& pointOfVertex);
  void AddFace(int face, const ZEOMapOfPtrToInt& pointOfVertex, const ZEOMapOfPtrToInt& rankOfEdge);

  const ZEOPolyBody& _body;
  Complex _complex;
  std::vector<int> _firstVertex;
  ZEOMapOfPtrToInt _rankOf;  // by face, from 1
  std::vector<ZEORef<ZEOIPolyMesh>> _meshes;
  std::vector<std::vector<int>> _trianglesOf;
};

FaceMeshes::FaceMeshes(const ZEOPolyBody& body, bool isBoundaryFrozen)
    : _body(body), _meshes(body.GetNbFaces()), _trianglesOf(body.GetNbFaces()) {
  std::size_t nbTriangles = 0, nbVertices = 0;
  for (int k = 1; k <= body.GetNbFaces(); ++k) {
    const ZEOIPolyMesh& mesh = *body.GetFace(k)->GetSurface()->GetMesh();
    nbTriangles += mesh.GetNbTriangles();
    nbVertices += mesh.GetNbVertices();
  }
  _complex.position.reserve(nbVertices);
  _complex.isFixed.reserve(nbVertices);
  _complex.corner.reserve(nbTriangles);
  _complex.face.reserve(nbTriangles);
  ZEOMapOfPtrToInt pointOfVertex, rankOfEdge;
  for (int k = 1; k <= body.GetNbVertices(); ++k) {
    ZEOMathPoint position;
    const ZEOPolyVertexPointIterator point(body.GetVertex(k));
    if (!point.End()) point.GetPoint()->GetPosition(position);
    pointOfVertex.Insert(body.GetVertex(k), AddPoint(position, true));
  }
  for (int k = 1; k <= body.GetNbEdges(); ++k) {
    const ZEOPolyEdge& edge = *body.GetEdge(k);
    int nbUses = 0;
    for (ZEOPolyEdgeCurveIterator use(&edge); !use.End(); ++use) nbUses += use.GetFaceOrbit() != nullptr;
    AddEdge(edge, isBoundaryFrozen && nbUses == 1, pointOfVertex);
    rankOfEdge.Insert(&edge, k);
  }
  for (int face = 0; face < body.GetNbFaces(); ++face) AddFace(face, pointOfVertex, rankOfEdge);
}

void FaceMeshes::AddEdge(const ZEOPolyEdge& edge, bool isFrozen, const ZEOMapOfPtrToInt& pointOfVertex) {
  std::vector<int>& points = _complex.edges.emplace_back();
  const ZEOIPolyCurve* curve = nullptr;
  for (ZEOPolyEdgeCurveIterator use(&edge); !use.End() && !curve; ++use) {
    if (use.GetFaceOrbit()) curve = use.GetCurve();
  }
  points.push_back(pointOfVertex.Get(edge.GetStartVertex()));
  for (int rank = 2; curve && rank < curve->GetNbVertices(); ++rank) {
    ZEOMathPoint position;
    curve->GetVertexPosition(rank, position);
    points.push_back(AddPoint(position, isFrozen));
  }
  points.push_back(pointOfVertex.Get(edge.GetEndVertex()));
}

void FaceMeshes::AddFace(int face, const ZEOMapOfPtrToInt& pointOfVertex, const ZEOMapOfPtrToInt& rankOfEdge) {
  const ZEOPolyFace* cell = _body.GetFace(face + 1);
  const ZEOIPolyMesh& mesh = *cell->GetSurface()->GetMesh();
  _rankOf.Insert(cell, face + 1);
  const int first = static_cast<int>(_complex.pointOf.size());
  _firstVertex.push_back(first);
  _complex.pointOf.resize(first + mesh.GetMaxVertexId() + 1, -1);
  for (ZEOPolyFaceCellIterator it(cell); !it.End(); ++it) {
    if (const ZEOPolyVertex* vertex = it.GetVertex()) {
      _complex.pointOf[first + it.GetSurfaceVertex()->GetVertexId()] = pointOfVertex.Get(vertex);
      continue;
    }
    const std::vector<int>& points = _complex.edges[rankOfEdge.Get(it.GetEdge()) - 1];
    const ZEOPolySurfaceVertexLine& line = *it.GetSurfaceVertexLine();
    for (int rank = 1; rank <= line.GetNbVertices(); ++rank) {
      _complex.pointOf[first + line.GetVertexId(rank)] = points[rank - 1];
    }
  }
  const ZEOPolyMeshView view = mesh.GetView();
  _trianglesOf[face].reserve(view.count);
  for (int k = 0; k < view.count; ++k) {
    std::array<int, 3> corner = view.GetVertices(view.GetTriangleId(k));
    for (int& vertex : corner) {
      int& point = _complex.pointOf[first + vertex];
      if (point < 0) point = AddPoint(view.position[vertex], false);
      vertex += first;
    }
    _trianglesOf[face].push_back(static_cast<int>(_complex.corner.size()));
    _complex.corner.push_back(corner);
    _complex.face.push_back(face);
  }
  // A vertex that no triangle uses belongs to no point.
  std::replace(_complex.pointOf.begin() + first, _complex.pointOf.end(), -1, 0);
}

void FaceMeshes::SetThinned(const Complex& thinned) {
  for (std::vector<int>& triangles : _trianglesOf) triangles.clear();
  std::vector<char> isChanged(_meshes.size());
  for (std::size_t t = 0; t < thinned.corner.size(); ++t) {
    const bool isGone = thinned.corner[t][0] < 0;
    if (isGone || thinned.corner[t] != _complex.corner[t]) isChanged[thinned.face[t]] = 1;
    if (!isGone) _trianglesOf[thinned.face[t]].push_back(static_cast<int>(t));
  }
  for (std::size_t face = 0; face < _meshes.size(); ++face) {
    _meshes[face].Reset();
    if (!isChanged[face]) continue;
    const ZEOPolyFace* cell = _body.GetFace(static_cast<int>(face) + 1);
    const ZEOIPolyMesh& old = *cell->GetSurface()->GetMesh();
    const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, old.HasVertexNormals(), old.HasVertexUVs()));
    const auto addVertex = [&](int vertex) {
      ZEOMathPoint position;
      if (mesh->HasVertex(vertex) || old.GetVertexPosition(vertex, position) < 0) return;
      mesh->AddVertex(position, vertex);
      ZEOMathVector normal;
      if (old.HasVertexNormals() && old.GetVertexNormal(vertex, normal) == S_OK) mesh->SetVertexNormal(vertex, normal);
      double u, v;
      if (old.HasVertexUVs() && old.GetVertexUV(vertex, u, v) == S_OK) mesh->SetVertexUV(vertex, u, v);
    };
    for (ZEOPolyFaceCellIterator it(cell); !it.End(); ++it) {
      if (it.GetVertex()) addVertex(it.GetSurfaceVertex()->GetVertexId());
    }
    for (const int t : _trianglesOf[face]) {
      std::array<int, 3> corner = thinned.corner[t];
      for (int& vertex : corner) addVertex(vertex -= _firstVertex[face]);
      mesh->AddTriangle(corner[0], corner[1], corner[2]);
    }
    _meshes[face] = ZEORef<ZEOIPolyMesh>::Share(mesh.Get());
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The last check

// Checks whether new triangles are near the old surface. Checking their bars is enough: the old vertices are near, so
// nothing else can be too far away.
class DeviationCheck {
 public:
  DeviationCheck(const Complex& mesh, double deviation);

  bool IsNear(const Complex& thinned, int triangle) const;

 private:
  std::span<const int> GetTrianglesAt(int point) const {
    return std::span(_triangles).subspan(_start[point], _start[point + 1] - _start[point]);
  }
  bool IsBarNear(int from, int to, int face) const;
  bool Approach(const ZEOMathPoint& place, int& triangle) const;

  // The nearest point of a triangle. `point` is the triangle's corner nearest to it.
  struct Foot {
    int triangle, point;
    double square;  // of the distance
  };
  Foot Measure(const ZEOMathPoint& place, int triangle) const;
  bool GoOn(const ZEOMathPoint& place, std::span<const int> triangles, Foot& foot) const;

  const Complex& _mesh;
  const double _squareDeviation;
  std::vector<int> _start, _triangles;  // the triangles at point p start at _start[p]
  std::vector<char> _isOnEdge;          // by point
};

DeviationCheck::DeviationCheck(const Complex& mesh, double deviation)
    : _mesh(mesh),
      _squareDeviation(deviation * deviation),
      _start(mesh.position.size() + 1),
      _triangles(3 * mesh.corner.size()),
      _isOnEdge(mesh.position.size()) {
  for (const std::array<int, 3>& corner : mesh.corner) {
    for (const int vertex : corner) ++_start[mesh.pointOf[vertex]];
  }
  std::partial_sum(_start.begin(), _start.end(), _start.begin());
  for (int t = 0; t < std::ssize(mesh.corner); ++t) {
    for (const int vertex : mesh.corner[t]) _triangles[--_start[mesh.pointOf[vertex]]] = t;
  }
  for (const std::vector<int>& edge : mesh.edges) {
    for (const int point : edge) _isOnEdge[point] = 1;
  }
}

bool DeviationCheck::IsNear(const Complex& thinned, int triangle) const {
  const std::array<int, 3>& corner = thinned.corner[triangle];
  for (int k = 0; k < 3; ++k) {
    const int vertex = corner[k], next = corner[(k + 1) % 3];
    const int from = thinned.pointOf[vertex], to = thinned.pointOf[next];
    // Inside a face, the neighbouring triangle has the reversed bar, so one of the two is enough.
    if ((vertex < next || (_isOnEdge[from] && _isOnEdge[to])) && !IsBarNear(from, to, thinned.face[triangle]))
      return false;
  }
  return true;
}

// Follows the bar over the old triangles of its face. It begins with the one, among those at both ends, that is nearest
// to the bar's first sample: on a fan, the middle may be a neighbour of both ends, while only one triangle lies beside
// the bar. Other faces are left out, because beyond a sharp edge one may be nearer at first, and lead away.
bool DeviationCheck::IsBarNear(int from, int to, int face) const {
  // With half as many steps, a ridge between two samples may be a third higher than the deviation.
  constexpr int NbSteps = 8;
  constexpr std::size_t Many = 32;
  if (GetTrianglesAt(from).size() > GetTrianglesAt(to).size()) std::swap(from, to);
  const ZEOMathPoint& start = _mesh.position[from];
  const ZEOMathVector step = (_mesh.position[to] - start) / NbSteps;
  const auto getFace = [this](int triangle) { return _mesh.face[triangle]; };
  Foot foot = Measure(start + step, *std::ranges::find(GetTrianglesAt(from), face, getFace));
  GoOn(start + step, GetTrianglesAt(from), foot);
  if (GetTrianglesAt(to).size() <= Many) GoOn(start + step, GetTrianglesAt(to), foot);
  for (int k = 1; k < NbSteps; ++k) {
    if (!Approach(start + k * step, foot.triangle)) return false;
  }
  return true;
}

// Moves to ever nearer triangles until one is near enough. Returns false if there is none.
bool DeviationCheck::Approach(const ZEOMathPoint& place, int& triangle) const {
  Foot foot = Measure(place, triangle);
  while (foot.square > _squareDeviation && GoOn(place, GetTrianglesAt(foot.point), foot)) {
  }
  triangle = foot.triangle;
  return foot.square <= _squareDeviation;
}

DeviationCheck::Foot DeviationCheck::Measure(const ZEOMathPoint& place, int triangle) const {
  const std::array<int, 3>& corner = _mesh.corner[triangle];
  const ZEOMathPoint corners[3] = {_mesh.PlaceOf(corner[0]), _mesh.PlaceOf(corner[1]), _mesh.PlaceOf(corner[2])};
  double weights[3];
  const double square = Distance::SqDistanceMin_PointTriangle(place, corners, weights);
  return {triangle, _mesh.pointOf[corner[std::ranges::max_element(weights) - weights]], square};
}

// Moves to the first triangle of the same face that is near enough, otherwise to the nearest one. Returns false if none
// is nearer than before.
bool DeviationCheck::GoOn(const ZEOMathPoint& place, std::span<const int> triangles, Foot& foot) const {
  const double before = foot.square;
  for (const int triangle : triangles) {
    if (foot.square <= _squareDeviation) break;
    if (_mesh.face[triangle] != _mesh.face[foot.triangle]) continue;
    const Foot other = Measure(place, triangle);
    if (other.square < foot.square) foot = other;
  }
  return foot.square < before;
}

// Two faces, counted from 0, that have all their edges in common, so they may enclose a volume.
struct Lens {
  std::array<int, 2> faces;
  std::array<int, 2> senses{1, 1};  // 1 or -1 by face: the factor that makes its triangles point outwards
};

std::vector<Lens> FindLenses(const ZEOPolyBody& body) {
  const auto getEdges = [&](int face) {
    std::vector<const ZEOPolyEdge*> edges;
    for (ZEOPolyFaceCellIterator it(body.GetFace(face + 1)); !it.End(); ++it) {
      if (it.GetEdge()) edges.push_back(it.GetEdge());
    }
    std::ranges::sort(edges, {}, &ZEOPolyEdge::GetCellTag);
    return edges;
  };
  std::vector<Lens> lenses;
  ZEOMapOfPtrToInt faceAt;  // by first edge: the last face that has it, from 1
  for (int face = 0; face < body.GetNbFaces(); ++face) {
    const std::vector<const ZEOPolyEdge*> edges = getEdges(face);
    if (edges.empty()) continue;
    int other = 0;
    if (faceAt.Locate(edges.front(), other) && getEdges(other - 1) == edges) lenses.push_back({{other - 1, face}});
    faceAt.Set(edges.front(), face + 1);
  }
  return lenses;
}

// Returns a positive value unless the faces have changed sides.
double MeasureContent(const Complex& mesh, const FaceMeshes& meshes, const Lens& lens) {
  const auto getArm = [&](int vertex) { return mesh.PlaceOf(vertex) - mesh.position.front(); };
  double content = 0;
  for (const int side : {0, 1}) {
    for (const int t : meshes.GetTriangles(lens.faces[side])) {
      const auto& [a, b, c] = mesh.corner[t];
      content += lens.senses[side] * ((getArm(a) ^ getArm(b)) * getArm(c));
    }
  }
  return content;
}

// Twice the triangle's area, along its normal.
ZEOMathVector GetArea(const Complex& mesh, int triangle) {
  const auto& [a, b, c] = mesh.corner[triangle];
  return (mesh.PlaceOf(b) - mesh.PlaceOf(a)) ^ (mesh.PlaceOf(c) - mesh.PlaceOf(a));
}

// Sets the senses of a lens from how its faces lie originally.
void Orient(const Complex& mesh, const FaceMeshes& meshes, Lens& lens) {
  ZEOMathVector area[2];
  for (const int side : {0, 1}) {
    for (const int t : meshes.GetTriangles(lens.faces[side])) area[side] = area[side] + GetArea(mesh, t);
  }
  if (area[0] * area[1] > 0) lens.senses[1] = -1;
  if (MeasureContent(mesh, meshes, lens) < 0) lens.senses = {-lens.senses[0], -lens.senses[1]};
}

// Returns the triangles of lenses that have become flat or turned inside out: there is no space left between their
// faces.
std::vector<int> FindFlatTriangles(const Complex& thinned, const FaceMeshes& meshes, const std::vector<Lens>& lenses,
                                   double resolution) {
  std::vector<int> flat;
  for (const Lens& lens : lenses) {
    std::vector<int> triangles;
    for (const int face : lens.faces) {
      triangles.insert(triangles.end(), meshes.GetTriangles(face).begin(), meshes.GetTriangles(face).end());
    }
    if (triangles.empty()) continue;
    const int largest =
        *std::ranges::max_element(triangles, {}, [&](int t) { return GetArea(thinned, t).SquareNorm(); });
    const ZEOMathPlane plane(thinned.PlaceOf(thinned.corner[largest][0]), GetArea(thinned, largest));
    const auto isInPlane = [&](int vertex) {
      return std::fabs(plane.GetSignedDistance(thinned.PlaceOf(vertex))) < resolution;
    };
    const bool isFlat =
        std::ranges::all_of(triangles, [&](int t) { return std::ranges::all_of(thinned.corner[t], isInPlane); });
    if (isFlat || MeasureContent(thinned, meshes, lens) < 0)
      flat.insert(flat.end(), triangles.begin(), triangles.end());
  }
  return flat;
}

std::vector<int> FindCrossingTriangles(const ZEOPolyBody& body, const FaceMeshes& meshes,
                                       const ZEOTolerance& tolerance) {
  ZEOPolyMeetingFinder finder(tolerance);
  finder.Run(body);
  ZEOMapOfPtrToInt rankOf;
  for (int k = 1; k <= body.GetNbFaces(); ++k) rankOf.Insert(body.GetFace(k), k);
  std::vector<int> crossing;
  for (const ZEOPolyMeeting& meeting : finder.GetMeetings()) {
    for (int side = 0; side < 2; ++side) {
      const int face = rankOf.Get(meeting.cell[side]);
      if (face > 0) crossing.push_back(meshes.GetTriangles(face - 1)[meeting.element[side] - 1]);
    }
  }
  return crossing;
}

void Report(const ZEOPolyBody& body, const FaceMeshes& meshes, const ZEOMapOfPtrToPtr& imageOf, bool isMoved,
            ZEOPolyBodyUnaryObserver& observer) {
  const auto report = [&](auto* source, const auto& tellUnedited) {
    std::remove_reference_t<decltype(source)> image = nullptr;
    imageOf.Locate(source, image);
    if (image && !isMoved) tellUnedited(*image);
    observer.Image(image, source);
  };
  const auto countPoints = [](const ZEOPolyEdge& edge) {
    const ZEOPolyEdgeCurveIterator use(&edge);
    return use.End() ? 0 : use.GetCurve()->GetNbVertices();
  };
  for (int k = 1; k <= body.GetNbVertices(); ++k) {
    ZEOPolyVertex* vertex = body.GetVertex(k);
    report(vertex, [&](ZEOPolyVertex& image) { observer.UneditedPoints(image, *vertex); });
  }
  for (int k = 1; k <= body.GetNbEdges(); ++k) {
    ZEOPolyEdge* edge = body.GetEdge(k);
    report(edge, [&](ZEOPolyEdge& image) {
      if (countPoints(image) == countPoints(*edge)) observer.UneditedCurves(image, *edge, 1);
    });
  }
  for (int k = 1; k <= body.GetNbFaces(); ++k) {
    ZEOPolyFace* face = body.GetFace(k);
    report(face, [&](ZEOPolyFace& image) {
      if (!meshes.IsChanged(*face)) observer.UneditedSurface(image, *face, 1);
    });
  }
  for (int k = 1; k <= body.GetNbVolumes(); ++k) report(body.GetVolume(k), [](ZEOPolyVolume&) {});
}

}  // namespace

HRESULT ZEOPolyBodyDecimator::Run(ZEOPolyBody& body, const ZEOMathTransformation* transformation,
                                  ZEOPolyBodyUnaryObserver* observer, int, ZEOPolyBody*& result) const {
  constexpr double Caution = 0.98;  // so that few triangles turn out to be too far away
  result = nullptr;
  if (_faceDeviation < 0 || _edgeDeviation < 0) return E_FAIL;
  FaceMeshes meshes(body, _isBoundaryFrozen);
  Complex mesh = meshes.GetComplex();

  ZEOPolyMeshDecimator decimator(Caution * _faceDeviation, Caution * _edgeDeviation);
  if (_maxAngle) decimator.SetEdgeBarAngleLimiter(*_maxAngle);
  ZEOPolyBodyCopier copier(4);
  copier.SetMeshes(&meshes);

  // Lenses that were flat before may stay flat.
  const double flatness = _tolerance ? 1e-3 * _tolerance->GetResolution() : 0;
  std::vector<Lens> lenses = FindLenses(body);
  for (Lens& lens : lenses) Orient(mesh, meshes, lens);
  std::erase_if(lenses, [&](const Lens& lens) { return !FindFlatTriangles(mesh, meshes, {lens}, flatness).empty(); });
  const DeviationCheck deviationCheck(meshes.GetComplex(), std::max(_faceDeviation, _edgeDeviation));
  ZEORef<ZEOPolyBody> copy;
  ZEOMapOfPtrToPtr imageOf;
  const auto isFar = [&](const Complex& thinned, int triangle) { return !deviationCheck.IsNear(thinned, triangle); };
  decimator.Run(mesh, isFar, [&](const Complex& thinned) {
    meshes.SetThinned(thinned);
    imageOf.RemoveAll();
    copier.DoCopy(&body, copy.Out(), transformation, nullptr, nullptr, &imageOf);
    std::vector<int> tooNear = FindFlatTriangles(thinned, meshes, lenses, flatness);
    if (!copy || !_tolerance) return tooNear;
    const std::vector<int> crossing = FindCrossingTriangles(*copy, meshes, *_tolerance);
    tooNear.insert(tooNear.end(), crossing.begin(), crossing.end());
    return tooNear;
  });
  if (!copy) return E_FAIL;
  if (observer) Report(body, meshes, imageOf, transformation != nullptr, *observer);
  result = copy.Detach();
  return S_OK;
}
