#include "ZEOPolyhedralObjects/ZEOPolySurfaceSubdividor.h"

#include "ZEOPolyhedralObjects/ZEOPolyBarChains.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"

// Where edges are cut

ZEOPolySurfaceSubdividor::EdgesVtxManager::~EdgesVtxManager() = default;

void ZEOPolySurfaceSubdividor::EdgesVtxManager::GetVerticesIdxAmongClosedEdge(
    const ZEORawCollint& vertices, const ZEOIPolySurfaceVertexPositionConstLayer&, ZEORawCollint& cuts) {
  const int nbBars = vertices.Size() - 1;
  if (nbBars < 2) return;
  if (cuts.Size() == 0) cuts.Append(1);
  if (cuts.Size() > 1) return;
  const int opposite = cuts[1] + nbBars / 2;
  cuts.Append(opposite > nbBars ? opposite - nbBars : opposite);
}

void ZEOPolySurfaceSubdividor::EdgesVtxManager::GetVerticesIdxAmongOpenEdge(
    const ZEORawCollint&, const ZEOIPolySurfaceVertexPositionConstLayer&, ZEORawCollint&) {}

void ZEOPolySurfaceSubdividor::SetListOfSurfVtxLinkedToPolyVtx(const ZEORawCollint& vertices) {
  _linkedVertices.RemoveAll();
  for (const int vertex : vertices) _linkedVertices.Insert(vertex);
}

ZEORawCollint ZEOPolySurfaceSubdividor::GetCuts(const ZEOPolyBarChain& chain) const {
  ZEORawCollint cuts;
  const bool isClosed = chain.IsClosed();
  if (isClosed && chain.hasEnds) cuts.Append(1);
  for (int i = chain.hasEnds ? 2 : 1; i < chain.vertices.Size(); ++i) {
    if (_linkedVertices.Contains(chain.vertices[i])) cuts.Append(i);
  }
  EdgesVtxManager byDefault;
  EdgesVtxManager& manager = _manager ? *_manager : byDefault;
  ZEORef<ZEOIPolySurfaceVertexPositionConstLayer> positions;
  _mesh.GetVertexPositionLayer(positions.Out());
  if (!isClosed) {
    manager.GetVerticesIdxAmongOpenEdge(chain.vertices, *positions, cuts);
  } else if (cuts.Size() < 2) {
    manager.GetVerticesIdxAmongClosedEdge(chain.vertices, *positions, cuts);
  }
  return cuts;
}

// Parts

ZEOPolySubMesh* ZEOPolySurfaceSubdividor::GetSubMesh(int i) const {
  return i >= 1 && i <= GetNbSubMeshes() ? _parts[i - 1].mesh.Get() : nullptr;
}

int ZEOPolySurfaceSubdividor::GetSubMeshValue(int i) const {
  return i >= 1 && i <= GetNbSubMeshes() ? _parts[i - 1].value : 0;
}

// Answers the part of each triangle.
std::vector<int> ZEOPolySurfaceSubdividor::MakeParts(const ZEOPolyMeshBars& bars) {
  const int nbTriangles = bars.GetNbTriangles();
  std::vector<int> values(nbTriangles), partOf(nbTriangles, -1), open;
  for (int t = 0; t < nbTriangles; ++t) values[t] = _partition.GetValue(bars.GetTriangleId(t));

  for (int seed = 0; seed < nbTriangles; ++seed) {
    if (partOf[seed] >= 0) continue;
    const int part = GetNbSubMeshes();
    partOf[seed] = part;
    open.assign(1, seed);
    for (std::size_t i = 0; i < open.size(); ++i) {
      for (int half = 3 * open[i]; half < 3 * open[i] + 3; ++half) {
        const int other = bars.GetAround(half), next = ZEOPolyMeshBars::TriangleOf(other);
        const bool isJoined = bars.GetAround(other) == half && values[next] == values[seed];
        if (!isJoined || partOf[next] >= 0) continue;
        partOf[next] = part;
        open.push_back(next);
      }
    }
    ZEORawCollint triangles;
    for (const int t : open) triangles.Append(bars.GetTriangleId(t));
    _parts.push_back({ZEORef(ZEOPolySubMesh::New(&_mesh, triangles)), values[seed]});
  }
  return partOf;
}

std::vector<ZEOPolyBarChain> ZEOPolySurfaceSubdividor::FindChains(const ZEOPolyMeshBars& bars,
                                                                  const std::vector<int>& partOf) {
  std::vector<ZEOPolyBarSide> sides;
  ZEOHTable_D borderVertices;
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    const int part = partOf[ZEOPolyMeshBars::TriangleOf(half)], other = bars.GetAround(half);
    if (other == half) {
      borderVertices.Insert(bars.GetStart(half));
      borderVertices.Insert(bars.GetEnd(half));
    } else if (bars.GetAround(other) != half || partOf[ZEOPolyMeshBars::TriangleOf(other)] != part) {
      sides.push_back({bars.GetStart(half), bars.GetEnd(half), part});
    }
  }
  return ZEOPolyJoinBars(sides, borderVertices);
}

HRESULT ZEOPolySurfaceSubdividor::Run(ZEOPolyBody* body, ZEOMapOfPtrToInt* faceValues) {
  _parts.clear();
  _splitEdges.RemoveAll();
  const ZEOPolyMeshBars bars(_mesh);
  bool isManifold = true;
  for (int half = 0; half < bars.GetNbHalves() && isManifold; ++half) {
    isManifold = bars.GetAround(bars.GetAround(half)) == half;
  }
  _state = isManifold ? 0 : 2;
  if (!isManifold && !_allowNonManifold) return E_FAIL;

  const std::vector<int> partOf = MakeParts(bars);
  if (isManifold && GetNbSubMeshes() > 1) _state = 1;
  const std::vector<ZEOPolyBarChain> chains = FindChains(bars, partOf);
  for (const ZEOPolyBarChain& chain : chains) _splitEdges.Append(chain.vertices);
  if (body) BuildBody(*body, chains, faceValues);
  return S_OK;
}

void ZEOPolySurfaceSubdividor::BuildBody(ZEOPolyBody& body, const std::vector<ZEOPolyBarChain>& chains,
                                         ZEOMapOfPtrToInt* faceValues) const {
  std::vector<ZEOPolyFace*> faces;
  for (const Part& part : _parts) {
    faces.push_back(body.MakeFace(part.mesh.Get()));
    if (faceValues) faceValues->Set(faces.back(), part.value);
  }
  ZEOMapOfIntToPtr vertexAt;
  for (const ZEOPolyBarChain& chain : chains) ZEOPolyMakeEdges(body, chain, GetCuts(chain), faces, vertexAt);
  Poly::SetSkinType(&body);
}
