/*
 * Splits a mesh into connected parts of equal partition value and, on request, builds a body with
 * one face for each part. Run makes the bars of the mesh, and MakeParts numbers the parts and
 * creates their submeshes. FindChains joins the bars between parts into chains, which are kept as
 * split edges. BuildBody then makes the faces and cuts the chains into edges at the places GetCuts
 * returns. Part numbers index the parts, their triangle lists and the faces alike, so their order
 * must stay the same throughout.
 */
#include "ZEOPolyhedralObjects/ZEOPolySurfaceSubdividor.h"

#include <algorithm>
#include <utility>

#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyBarChains.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"

// Cuts of edges

ZEOPolySurfaceSubdividor::EdgesVtxManager::~EdgesVtxManager() = default;

void ZEOPolySurfaceSubdividor::EdgesVtxManager::GetVerticesIdxAmongClosedEdge(
    const ZEORawCollint& vertices, const ZEOIPolySurfaceVertexPositionConstLayer&, ZEORawCollint& cuts) {
  // A closed chain repeats its first vertex at the end, so it has one bar fewer than it has
  // entries.
  const int nbBars = vertices.Size() - 1;
  if (nbBars < 2) return;
  if (cuts.Size() == 0) cuts.Append(1);
  if (cuts.Size() > 1) return;
  // Places a second cut half way round, counted from 1. With 4 bars and a cut at 1 it is 1 + 2 =
  // 3; with a cut at 4, 4 + 2 = 6 is past the end and becomes 2.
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
  // The last entry is left out, since it is either an end or the first vertex again. If the chain
  // has ends, the first entry is skipped too; for a closed chain it was added above.
  for (int i = chain.hasEnds ? 2 : 1; i < chain.vertices.Size(); ++i) {
    if (_linkedVertices.Contains(chain.vertices[i])) cuts.Append(i);
  }
  EdgesVtxManager byDefault;
  EdgesVtxManager& manager = _manager ? *_manager : byDefault;
  ZEORef<ZEOIPolySurfaceVertexPositionConstLayer> positions;
  _mesh.GetVertexPositionLayer(positions.Out());
  if (!isClosed) {
    // An open chain is offered to the manager whatever cuts it has, a closed one only while it has
    // fewer than two.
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

// Counts from 1 like GetSubMesh. The 0 for a number out of range can also be the value of a part.
int ZEOPolySurfaceSubdividor::GetSubMeshValue(int i) const {
  return i >= 1 && i <= GetNbSubMeshes() ? _parts[i - 1].value : 0;
}

namespace {

// A part that meets itself at a bar with more than two triangles would be a branched mesh. Divides such parts, and
// renumbers all parts by their lowest triangles.
class PartDivider {
 public:
  PartDivider(const ZEOPolyMeshBars& bars, std::vector<int>& partOf)
      : _bars(bars), _partOf(partOf), _nbParts(*std::ranges::max_element(partOf) + 1) {}

  void Run() {
    CollectBranchedBars();
    const int nbFormerParts = _nbParts;
    // A new part may still meet itself at another bar, so the division is repeated. Each division
    // separates two triangles and none joins any, so this comes to an end.
    while (DivideParts()) {
    }
    if (_nbParts > nbFormerParts) NumberInOrder();
  }

 private:
  static constexpr int None = -1;

  // Turns each seed into a new part, made of triangles of the former part. All seeds grow at the same time, breadth
  // first, and each triangle goes to the part that reaches it first.
  void Grow(std::initializer_list<int> seeds, int formerPart) {
    _open.clear();
    for (const int seed : seeds) {
      _partOf[seed] = _nbParts++;
      _open.push_back(seed);
    }
    for (std::size_t i = 0; i < _open.size(); ++i) {
      const int triangle = _open[i];
      for (int half = 3 * triangle; half < 3 * triangle + 3; ++half) {
        const int other = _bars.GetAround(half), next = ZEOPolyMeshBars::TriangleOf(other);
        // Growth does not cross a bar with more than two triangles. At a border the neighbour is
        // the triangle itself, which already has its new part and is skipped.
        if (_bars.GetAround(other) != half || _partOf[next] != formerPart) continue;
        _partOf[next] = _partOf[triangle];
        _open.push_back(next);
      }
    }
  }

  void CollectBranchedBars() {
    _branched = Parallel::CollectFromRanges<int>(_bars.GetNbTriangles(), [&](int begin, int end, auto& found) {
      for (int half = 3 * begin; half < 3 * end; ++half) {
        // The ring around the bar must hold more than two half-bars, and the lowest one stands for
        // it: of 4, 10 and 17, only 4 is collected.
        bool isFirst = _bars.GetAround(_bars.GetAround(half)) != half;
        for (int other = _bars.GetAround(half); isFirst && other != half; other = _bars.GetAround(other)) {
          isFirst = other > half;
        }
        if (isFirst) found.push_back(half);
      }
    });
  }

  // Divides each part between two of its triangles that have the same direction along a bar, using one such pair per
  // part. Returns false if there is none.
  bool DivideParts() {
    const int nbFormerParts = _nbParts;
    for (const int first : _branched) {
      int half = first;
      do {
        const int twin = FindTwin(half), triangle = ZEOPolyMeshBars::TriangleOf(half);
        // Parts made in this pass have numbers from nbFormerParts on and wait for the next pass.
        if (twin >= 0 && _partOf[triangle] < nbFormerParts) {
          Grow({triangle, ZEOPolyMeshBars::TriangleOf(twin)}, _partOf[triangle]);
        }
        half = _bars.GetAround(half);
      } while (half != first);
    }
    return _nbParts > nbFormerParts;
  }
  // Finds another triangle of the same part that runs along the bar from the same start. Two
  // neighbours turned alike run along it in opposite directions.
  int FindTwin(int half) const {
    const int part = _partOf[ZEOPolyMeshBars::TriangleOf(half)];
    for (int other = _bars.GetAround(half); other != half; other = _bars.GetAround(other)) {
      const bool isSameWay = _bars.GetStart(other) == _bars.GetStart(half);
      if (isSameWay && _partOf[ZEOPolyMeshBars::TriangleOf(other)] == part) return other;
    }
    return None;
  }

  // Closes gaps left by parts that lost all their triangles, and numbers by first appearance: 3,
  // 3, 1, 4 becomes 0, 0, 1, 2.
  void NumberInOrder() {
    std::vector<int> numberOf(_nbParts, None);
    int nbParts = 0;
    for (int& part : _partOf) {
      if (numberOf[part] == None) numberOf[part] = nbParts++;
      part = numberOf[part];
    }
  }

  const ZEOPolyMeshBars& _bars;
  std::vector<int>& _partOf;
  int _nbParts;
  std::vector<int> _branched;  // one half-bar of each bar with more than two triangles
  std::vector<int> _open;
};

}  // namespace

// Returns the part of each triangle.
std::vector<int> ZEOPolySurfaceSubdividor::MakeParts(const ZEOPolyMeshBars& bars) {
  std::vector<int> values(bars.GetNbTriangles());
  for (int t = 0; t < bars.GetNbTriangles(); ++t) values[t] = _partition.GetValue(bars.GetTriangleId(t));
  std::vector<int> partOf = bars.FindParts(values);
  if (bars.IsBranched()) PartDivider(bars, partOf).Run();

  std::vector<int> sizes, placeOf;
  placeOf.reserve(partOf.size());
  for (int t = 0; t < bars.GetNbTriangles(); ++t) {
    // Relies on parts being numbered by their lowest triangles, so a new part has exactly the next
    // number. Its value is that of its first triangle.
    if (partOf[t] == std::ssize(sizes)) {
      sizes.push_back(0);
      _parts.push_back({ZEORef<ZEOPolySubMesh>(), values[t]});
    }
    // The place of the triangle within its part. For parts 0, 1, 0 the places are 0, 0, 1, and the
    // lists become {0, 2} and {1}.
    placeOf.push_back(sizes[partOf[t]]++);
  }
  std::vector<std::vector<int>> triangles(sizes.size());
  for (std::size_t part = 0; part < sizes.size(); ++part) triangles[part].resize(sizes[part]);
  for (int t = 0; t < bars.GetNbTriangles(); ++t) triangles[partOf[t]][placeOf[t]] = t;
  const auto makeMesh = [&](int part) {
    // The bars of the part must be made while the list still holds positions in bars; the next
    // line turns them into triangle numbers of the mesh. Each call writes to its own part only, so
    // the calls can run in parallel.
    auto ofPart = std::make_unique<const ZEOPolyMeshBars>(bars, triangles[part], placeOf);
    for (int& triangle : triangles[part]) triangle = bars.GetTriangleId(triangle);
    _parts[part].mesh = ZEORef(ZEOPolySubMesh::New(_mesh, std::move(triangles[part])));
    _parts[part].mesh->KeepBars(std::move(ofPart));
  };
  // For a small mesh, this is done before other threads have woken up.
  const int nbParts = static_cast<int>(triangles.size());
  if (bars.GetNbTriangles() > Parallel::LongBlock) {
    Parallel::RunTasks(nbParts, makeMesh);
  } else {
    for (int part = 0; part < nbParts; ++part) makeMesh(part);
  }
  return partOf;
}

std::vector<ZEOPolyBarChain> ZEOPolySurfaceSubdividor::FindChains(const ZEOPolyMeshBars& bars,
                                                                  const std::vector<int>& partOf) {
  constexpr int None = -1;
  std::vector<ZEOPolyBarSide> sides =
      Parallel::CollectFromRanges<ZEOPolyBarSide>(bars.GetNbTriangles(), [&](int begin, int end, auto& found) {
        for (int half = 3 * begin; half < 3 * end; ++half) {
          const int part = partOf[ZEOPolyMeshBars::TriangleOf(half)], other = bars.GetAround(half);
          const bool isBorder = other == half;
          // Keeps half-bars at a border, at a bar with more than two triangles, or next to another
          // part. An ordinary bar between two parts gives two sides, one for each part.
          if (isBorder || bars.GetAround(other) != half || partOf[ZEOPolyMeshBars::TriangleOf(other)] != part)
            found.push_back({bars.GetStart(half), bars.GetEnd(half), isBorder ? None : part});
        }
      });
  // Border sides are needed only for their vertices, which go into the joining of the bars; the
  // sides themselves are then removed.
  ZEOHTable_D borderVertices;
  for (const ZEOPolyBarSide& side : sides) {
    if (side.face != None) continue;
    borderVertices.Insert(side.start);
    borderVertices.Insert(side.end);
  }
  std::erase_if(sides, [](const ZEOPolyBarSide& side) { return side.face == None; });
  return ZEOPolyJoinBars(sides, borderVertices);
}

HRESULT ZEOPolySurfaceSubdividor::Run(ZEOPolyBody* body, ZEOMapOfPtrToInt* faceValues) {
  _parts.clear();
  _splitEdges.RemoveAll();
  const ZEOPolyMeshBars bars(_mesh);
  // Returns after the clearing above, so a refused mesh leaves no parts or split edges of an
  // earlier run.
  if (bars.IsBranched() && !_allowNonManifold) return E_FAIL;

  constexpr int Many = 100000;  // from this number of triangles on, each step takes a while
  const auto checkForCancel = [&] {
    if (bars.GetNbTriangles() > Many) ZEOBarOfRun::CheckForCancel();
  };
  checkForCancel();
  const std::vector<int> partOf = MakeParts(bars);
  checkForCancel();
  const std::vector<ZEOPolyBarChain> chains = FindChains(bars, partOf);
  for (const ZEOPolyBarChain& chain : chains) _splitEdges.Append(chain.vertices);
  if (body) BuildBody(*body, chains, faceValues);
  return S_OK;
}

void ZEOPolySurfaceSubdividor::BuildBody(ZEOPolyBody& body, const std::vector<ZEOPolyBarChain>& chains,
                                         ZEOMapOfPtrToInt* faceValues) const {
  std::vector<ZEOPolyFace*> faces;
  for (const Part& part : _parts) {
    // Faces are made in the order of the parts, so that the part number in a chain is also the
    // index of its face.
    faces.push_back(body.MakeFace(part.mesh.Get()));
    if (faceValues) faceValues->Set(faces.back(), part.value);
  }
  // Kept across all chains, so that chains meeting at a mesh vertex can use the same body vertex.
  ZEOMapOfIntToPtr vertexAt;
  for (const ZEOPolyBarChain& chain : chains) ZEOPolyMakeEdges(body, chain, GetCuts(chain), faces, vertexAt);
  Poly::SetSkinType(&body);
}
