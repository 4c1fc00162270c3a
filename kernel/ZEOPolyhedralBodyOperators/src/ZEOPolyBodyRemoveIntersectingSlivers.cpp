#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRemoveIntersectingSlivers.h"

#include <algorithm>
#include <map>
#include <set>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCheckedEditor.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyGeoChecker.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"

using Slivers = ZEOPolyBodyRemoveIntersectingSlivers;

Slivers::GeoCheckObserver::GeoCheckObserver() = default;
Slivers::GeoCheckObserver::~GeoCheckObserver() = default;

void Slivers::GeoCheckObserver::AddIntersection(ZEOPolyFace* face1, int triangle1, ZEOPolyFace* face2, int triangle2) {
  _owned.push_back(std::make_unique<Anomaly>(Anomaly{{face1, face2}, {triangle1, triangle2}}));
  _anomalies.Append(_owned.back().get());
}

namespace {

// Collapses bars of a copy of a mesh. After a collapse, the vertices around it can't be moved any more, because the
// neighbourhood isn't updated.
class Collapser {
 public:
  explicit Collapser(const ZEOIPolyMesh& mesh)
      : _mesh(ZEOPolyMeshImpl::New(1, mesh.HasVertexNormals(), mesh.HasVertexUVs())) {
    ZEOMapOfIntToInt vertices;
    ZEOPolyMeshCopier::Copy(mesh, nullptr, *_mesh, &vertices, &_copyOf);
    ZEOPolyMeshCopier::CopyDataLayers(mesh, nullptr, *_mesh, &vertices);
    _mesh->GetVertexFacetNeighborhood(_neighborhood.Out());
  }

  // `triangle` is its number in the original mesh. Returns false if the triangle isn't thin, or can't be removed.
  bool Remove(int triangle) {
    int corner[3];
    if (_mesh->GetTriangle(_copyOf.Get(triangle), corner) < 0) return false;
    ZEOMathPoint place[3];
    for (int k = 0; k < 3; ++k) _mesh->GetVertexPosition(corner[k], place[k]);
    double length[3];
    for (int k = 0; k < 3; ++k) length[k] = place[k].DistanceTo(place[(k + 1) % 3]);
    const int shortest = static_cast<int>(std::min_element(length, length + 3) - length);
    const double longest = *std::max_element(length, length + 3);
    constexpr double Thin = 0.2;  // width against length
    if (((place[1] - place[0]) ^ (place[2] - place[0])).Norm() > Thin * longest * longest) return false;
    const int a = corner[shortest], b = corner[(shortest + 1) % 3];
    return Collapse(a, b) || Collapse(b, a);
  }

  // Returns the mesh without unused vertices.
  ZEOIPolyMesh* MakeMesh() const {
    ZEORawCollint triangles;
    for (ZEOIPolyMeshTriangleIterator it(_mesh.Get()); !it.End(); ++it) triangles.Append(it.GetTriangleId());
    const ZEORef<ZEOPolySubMesh> used(ZEOPolySubMesh::New(_mesh.Get(), triangles));
    return ZEOPolyMeshCopier::MakeCopy(*used, nullptr, nullptr);
  }

 private:
  // Moves the vertex `gone` inside the mesh onto its neighbour `kept`. Returns false if that isn't possible.
  bool Collapse(int gone, int kept) {
    ZEORawCollint around, aroundKept, triangles;
    _neighborhood->GetVerticesAroundVertex(gone, around);
    _neighborhood->GetVerticesAroundVertex(kept, aroundKept);
    if (_neighborhood->IsBorderVertex(gone) || _settled.contains(gone)) return false;
    if (std::any_of(around.begin(), around.end(), [this](int v) { return _settled.contains(v); })) return false;
    // The two vertices may only have the two common neighbours in the triangles at their bar. Otherwise the mesh would
    // fold onto itself.
    const auto isCommon = [&](int v) { return aroundKept.Locate(v) != 0; };
    if (std::count_if(around.begin(), around.end(), isCommon) != 2) return false;

    _neighborhood->GetTrianglesAroundVertex(gone, triangles);
    std::vector<std::array<int, 3>> moved;
    for (const int triangle : triangles) {
      std::array<int, 3> corner;
      _mesh->GetTriangle(triangle, corner.data());
      if (std::find(corner.begin(), corner.end(), kept) != corner.end()) continue;
      const ZEOMathVector before = GetNormal(corner);
      std::replace(corner.begin(), corner.end(), gone, kept);
      const ZEOMathVector after = GetNormal(corner);
      if (after.SquareNorm() == 0 || after * before < 0) return false;
      moved.push_back(corner);
    }
    for (const int triangle : triangles) _mesh->RemoveTriangle(triangle);
    for (const auto& [a, b, c] : moved) _mesh->AddTriangle(a, b, c);
    _settled.insert(gone);
    _settled.insert(around.begin(), around.end());
    return true;
  }

  ZEOMathVector GetNormal(const std::array<int, 3>& corner) const {
    ZEOMathPoint place[3];
    for (int k = 0; k < 3; ++k) _mesh->GetVertexPosition(corner[k], place[k]);
    return (place[1] - place[0]) ^ (place[2] - place[0]);
  }

  ZEORef<ZEOPolyMeshImpl> _mesh;
  ZEOMapOfIntToInt _copyOf;
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> _neighborhood;
  std::set<int> _settled;
};

// Returns null if nothing could be removed.
ZEORef<ZEOPolyBody> Collapse(const ZEOPolyBody& body, const ZEORawCollPV& anomalies) {
  std::map<const ZEOPolyFace*, std::set<int>> trianglesOf;
  for (void* entry : anomalies) {
    const auto& anomaly = *static_cast<const Slivers::Anomaly*>(entry);
    for (int k = 0; k < 2; ++k) trianglesOf[anomaly.face[k]].insert(anomaly.triangle[k]);
  }
  ZEORef<ZEOPolyBody> result(ZEOPolyBody::NewNative(0));
  bool isChanged = false;
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    const ZEOPolyFace* face = body.GetFace(i);
    ZEORef<ZEOIPolySurface> surface = ZEORef<ZEOIPolySurface>::Share(face->GetSurface());
    if (const auto found = trianglesOf.find(face); found != trianglesOf.end()) {
      Collapser collapser(*surface->GetMesh());
      for (const int triangle : found->second) isChanged |= collapser.Remove(triangle);
      surface = ZEORef<ZEOIPolySurface>(collapser.MakeMesh());
    }
    result->MakeFace(surface.Get())->SetRelativeOrientation(face->GetRelativeOrientation());
  }
  if (!isChanged) result = ZEORef<ZEOPolyBody>();
  return result;
}

}  // namespace

// A collapse can cause new crossings, so there are several rounds. Crossings that are left then don't come from
// slivers.
HRESULT Slivers::Run() {
  constexpr int NbRounds = 5;
  ZEORef<GeoCheckObserver> observer;
  const ZEORawCollPV* anomalies = &_anomalies;
  for (int round = 0; round < NbRounds && _editor.GetBody(); ++round) {
    if (anomalies->Size() == 0) return S_OK;
    ZEORef<ZEOPolyBody> body = Collapse(*_editor.GetBody(), *anomalies);
    if (!body) return E_FAIL;
    _editor.SetBody(std::move(body));
    observer = ZEORef<GeoCheckObserver>(new GeoCheckObserver);
    ZEOPolyBodyGeoChecker checker;
    checker.RegisterObserver(observer.Get());
    if (checker.FullCheck(_editor.GetBody(), -1.0, _editor.GetTolerance()) < 0) return E_FAIL;
    anomalies = &observer->GetAnomalies();
  }
  return anomalies->Size() == 0 ? S_OK : E_FAIL;
}
