/*
 * Builds one face from a polyhedral face: a surface on a shared or copied mesh, loops along the
 * mesh border, and the edges and lone vertices that belong to it. Run fixes the order. The surface
 * comes first because curves refer to its mesh; AddCells then fills _EdgeUses, _UseFrom and
 * _VertexAt, and the loop methods match the border against them. Edges that no border loop takes
 * up become inner edges. Vertex numbers of the source go through Renumber, since a copied mesh may
 * have others. Problems are recorded in the importer's outcome, and the face is often still built.
 */
#include "ZEOQDPolyBodyFaceImporter.h"

#include <algorithm>
#include <optional>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyImportCustomizer.h"

namespace {

constexpr int SmallMesh = 1000;  // number of triangles; selecting some of fewer saves nothing

}  // namespace

// The polyhedral face must have a surface with a mesh, since both are dereferenced here, before
// Run can report anything.
ZEOQDPolyBodyFaceImporter::ZEOQDPolyBodyFaceImporter(ZEOQDPolyBodyPrivateImporter& importer, ZEOPolyFace& polyFace)
    : _Importer(importer),
      _Outcome(importer._Outcome),
      _Factory(importer._Factory),
      _PolyFace(polyFace),
      _Source(*polyFace.GetSurface()->GetMesh()) {}

ZEOFace* ZEOQDPolyBodyFaceImporter::Run() {
  if (_Importer._PolyBody->IsPart() && ZEOQDPolyFaceRest::Find(*_Importer._Customizer, _PolyFace, _Rest) < 0) {
    _Outcome.nonManifoldFaces.Insert(&_PolyFace);
    return nullptr;
  }
  if (!CreateSurface()) {
    _Outcome.nonManifoldFaces.Insert(&_PolyFace);
    return nullptr;
  }
  // With a rest, the border is read from the part that was in the run, and JoinLoopsToRest
  // completes it.
  const ZEOIPolyMesh& mesh = _Rest ? _Source : *_Surface->GetMesh();
  std::optional<ZEOPolyMeshBars> bars;
  // Input that isn't marked as ready is examined now, while there is only a surface to remove on
  // failure. For ready input the bars wait until the edges are known.
  if (!_Importer._IsInputReady) bars.emplace(mesh);
  if (bars && !_Importer._IsWithoutFailure && !IsManifold(*bars)) {
    _Outcome.nonManifoldFaces.Insert(&_PolyFace);
    _Factory.Remove(_Surface);
    return nullptr;
  }
  _Face = _Factory.CreateFace();
  _Face->SetGeometry(_Surface);
  const bool isComplete = AddCells();
  // The selection reads _EdgeUses, so it must follow AddCells. It also needs all cells: if an edge
  // were missing, its stretch of the border could lie away from the known edges and be skipped. A
  // mesh of 1000 triangles is used whole, one of 1001 is reduced.
  if (!bars && isComplete && !_Rest && mesh.GetNbTriangles() > SmallMesh) bars.emplace(FindTrianglesAtEdges());
  if (!bars) bars.emplace(mesh);
  // The loops are built first, even if cells are missing. The face is then listed as non-manifold
  // but still returned.
  if (!(_Rest ? JoinLoopsToRest(*bars) : BuildLoops(*bars)) || !isComplete)
    _Outcome.nonManifoldFaces.Insert(&_PolyFace);
  AddInnerEdges();
  KeepNumbers();
  return _Face;
}

// ---------------------------------------------------------------------------------------------------------------------
// The mesh

// The face shares the mesh if that is allowed. Otherwise it gets a copy, which has normals.
bool ZEOQDPolyBodyFaceImporter::CreateSurface() {
  auto mesh = _Rest ? _Rest->MakeWholeMesh() : ZEORef<ZEOIPolyMesh>::Share(&_Source);
  // A matrix forces a copy even where sharing is allowed, because the source must keep its
  // positions.
  if (!_Importer._SharesMeshes || _Importer.GetMatrix()) {
    mesh.Reset(ZEOPolyMeshCopier::MakeCopy(_Source, _Importer.GetMatrix(),
                                           _Importer._KeepsVertexMaps ? &_Numbers.vertices : nullptr,
                                           _Importer._KeepsTriangleMaps ? &_Numbers.triangles : nullptr));
    if (!mesh) return false;
    // The copy's numbers have no gaps, so they differ only if the source has some. For vertices 1,
    // 2 and 5 the highest number is 5 but the count is 3, and 5 becomes 3. Without gaps _NumberOf
    // stays empty and Renumber returns its argument.
    if (_Source.GetMaxVertexId() != _Source.GetNbVertices()) {
      _NumberOf = ZEOPolyVertexValues<int>(_Source);
      for (int number = 0; const int vertex : _Source.GetVertexIds()) _NumberOf[vertex] = ++number;
    }
    if (!mesh->HasVertexNormals()) ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get());
  }
  short orientation = 0;
  ZEOSurface* reference = GetReferenceSurface(*mesh, orientation);
  _Surface = _Factory.CreateSurface(*mesh, reference, orientation);
  return true;
}

ZEOSurface* ZEOQDPolyBodyFaceImporter::GetReferenceSurface(const ZEOIPolyMesh& mesh, short& orientation) const {
  const ZEOQDPolyImportCustomizer* customizer = _Importer._Customizer;
  auto* reference = customizer ? ZEOKVXCast<ZEOSurface>(customizer->RetrieveGeometryToReference(_PolyFace)) : nullptr;
  // A reference from the customizer comes first. The canonical support is taken from the source
  // mesh, so it wouldn't fit a copy moved by a matrix.
  if (reference || !_Importer._CreatesCanonicalGeometry || _Importer.GetMatrix()) return reference;
  const ZEOQDPolyCanonicalToolKit& toolKit = _Importer._CanonicalToolKit;
  const ZEORef support(toolKit.RetrieveMathSupportAssociatedToPolySurface(_Source, nullptr));
  if (support) orientation = static_cast<short>(support->GetOrientation());
  return toolKit.CreateKVXSurfaceFromPolyMathSurfLayer(support.Get(), &mesh);
}

// Returns whether no bar has more than two triangles. Also records if the triangles form several parts.
bool ZEOQDPolyBodyFaceImporter::IsManifold(const ZEOPolyMeshBars& bars) {
  if (bars.IsBranched()) return false;
  const int nbParts = bars.CountParts();
  // Several parts don't make the check fail. The face is only listed with their number.
  if (nbParts > 1) _Outcome.disconnectedFaces.Insert(&_PolyFace, nbParts);
  return true;
}

// Keeps the numbers for later questions. Maps that change no number are dropped.
void ZEOQDPolyBodyFaceImporter::KeepNumbers() {
  // One changed number keeps the whole map: the pairs 1 to 1 and 2 to 2 are dropped, but 1 to 1
  // and 5 to 3 both stay.
  const auto isChange = [](const ZEOMapOfIntToInt& numbers) {
    bool changes = false;
    for (ZEOMapOfIntToInt::Iterator it(numbers); !it.End(); ++it) changes |= it.GetKey() != it.GetData();
    return changes;
  };
  if (!isChange(_Numbers.vertices)) _Numbers.vertices.RemoveAll();
  if (!isChange(_Numbers.triangles)) _Numbers.triangles.RemoveAll();
  if (_Numbers.vertices.IsEmpty() && _Numbers.triangles.IsEmpty()) return;
  // Moves the maps away, so nothing may read _Numbers after this. Run therefore calls it last.
  _Outcome.meshNumbers.emplace(&_PolyFace, std::move(_Numbers));
}

// ---------------------------------------------------------------------------------------------------------------------
// Edges and lone vertices

bool ZEOQDPolyBodyFaceImporter::AddCells() {
  bool isComplete = true;
  ZEOPolyFaceCellIterator it(&_PolyFace);
  // Edges come before lone vertices. A null edge ends this loop, and the iterator then stands at
  // the first lone vertex, if there is one.
  for (; it.GetEdge(); ++it) {
    if (_Rest && _Importer.IsEndOfExcerpt(*it.GetEdge())) continue;
    if (!it.GetSurfaceVertexLine() || !AddEdge(*it.GetEdge(), *it.GetSurfaceVertexLine())) isComplete = false;
  }
  if (it.End()) return isComplete;

  // The curves already use the numbers of the new mesh, so a lone vertex is renumbered before it
  // is compared. One that lies on an edge or is listed twice isn't added, and the cells count as
  // incomplete.
  ZEOHTable_D taken;
  for (const EdgeUse& use : _EdgeUses) {
    const ZEOIPolySurfaceVertexLine& line = *use.curve->GetVertexLine();
    for (int rank = 1; rank <= line.GetNbVertices(); ++rank) taken.Insert(line.GetVertexId(rank));
  }
  for (; !it.End(); ++it) {
    const int meshVertex = Renumber(it.GetSurfaceVertex()->GetVertexId());
    if (taken.Insert(meshVertex) != S_OK || !AddLoneVertex(*it.GetVertex(), meshVertex)) isComplete = false;
  }
  return isComplete;
}

bool ZEOQDPolyBodyFaceImporter::AddEdge(ZEOPolyEdge& polyEdge, ZEOPolySurfaceVertexLine& polyLine) {
  short polyVsEdge, edgeVsCurve = 1;
  ZEOEdge* edge = _Importer.GetImage(polyEdge, &polyVsEdge);
  if (!edge || polyVsEdge == 2) return false;
  edge->GetGeometry(&edgeVsCurve);

  // An edge inside the face may be listed once for each side, where other faces meet it. The face has it once.
  const int known = _UseFrom.Get(Renumber(polyLine.GetVertexId(1)), Renumber(polyLine.GetVertexId(2)));
  // The two mesh vertices only find a candidate; it is a repetition only if the edge is the same
  // too.
  if (known && _EdgeUses[known - 1].edge == edge) return true;

  const int nbVertices = polyLine.GetNbVertices();
  // The line must run in the direction of the edge's own curve. Orientations of -1 and -1 cancel
  // out and leave it as it is, while -1 and 1 turn it, so 4, 7, 9 becomes 9, 7, 4.
  const bool isTurned = polyVsEdge != edgeVsCurve;
  auto line = ZEORef<ZEOPolySurfaceVertexLine>::Share(&polyLine);
  // The polyhedral line can be shared only if it needs no turning and the surface uses the same
  // mesh.
  if (isTurned || _Surface->GetMesh() != &_Source) {
    line.Reset(ZEOPolySurfaceVertexLine::New(_Surface->GetMesh()));
    for (int rank = 1; rank <= nbVertices; ++rank) {
      line->Append(Renumber(polyLine.GetVertexId(isTurned ? nbVertices + 1 - rank : rank)));
    }
  }
  ZEOGeoPolyCurveOnSurface* curve = _Factory.CreateCurveOnSurface(*line, *_Surface);
  if (!curve) return false;
  _EdgeUses.push_back({&polyEdge, edge, curve, edgeVsCurve, false});
  const int position = static_cast<int>(_EdgeUses.size());
  // Entered from both ends, since a loop may run either way: 4, 7, 9 is found by 4, 7 and by 9, 7.
  // Positions count from 1 so that 0 can mean none.
  _UseFrom.Insert(line->GetVertexId(1), line->GetVertexId(2), position);
  _UseFrom.Insert(line->GetVertexId(nbVertices), line->GetVertexId(nbVertices - 1), position);
  // Reads `polyLine` rather than `line`, because the start and end vertex go with the polyhedral
  // edge's direction and `line` may be turned.
  _VertexAt.Insert(Renumber(polyLine.GetVertexId(1)), _Importer.GetImage(*polyEdge.GetStartVertex()));
  _VertexAt.Insert(Renumber(polyLine.GetVertexId(nbVertices)), _Importer.GetImage(*polyEdge.GetEndVertex()));
  return true;
}

bool ZEOQDPolyBodyFaceImporter::AddLoneVertex(ZEOPolyVertex& polyVertex, int meshVertex) {
  ZEOVertex* vertex = _Importer.GetImage(polyVertex);
  const ZEORef point(ZEOPolySurfaceVertex::New(_Surface->GetMesh(), meshVertex));
  // Tested before the domain is created, so that a failure leaves nothing behind in the face.
  if (!vertex || !point) return false;
  ZEOVertexInFace* domain = _Factory.CreateVertexInFace();
  _Face->AddVertex(*vertex, *domain, _Factory.CreatePointOnSurface(*point, *_Surface));
  return _Face->AddDomain(*domain, 4) == S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Loops

// Returns the corners of the triangles at the edges. The border of a valid face runs along its edges, so these
// triangles are enough to find it, and most of a large face needn't be linked.
std::vector<std::array<int, 3>> ZEOQDPolyBodyFaceImporter::FindTrianglesAtEdges() {
  const ZEOIPolyMesh& mesh = *_Surface->GetMesh();
  // A filled _IsAtEdge also tells BuildLoops that only part of the mesh is linked. The marks must
  // be complete before the parallel search, which only reads them.
  _IsAtEdge = ZEOPolyVertexValues<char>(mesh);
  for (const EdgeUse& use : _EdgeUses) {
    const ZEOIPolySurfaceVertexLine& line = *use.curve->GetVertexLine();
    for (int rank = 1; rank <= line.GetNbVertices(); ++rank) _IsAtEdge[line.GetVertexId(rank)] = true;
  }
  const ZEOPolyMeshView view = mesh.GetView();
  using Corners = std::array<int, 3>;
  return Parallel::CollectFromRanges<Corners>(view.count, [&](int begin, int end, std::vector<Corners>& found) {
    for (int k = begin; k < end; ++k) {
      const Corners corners = view.GetVertices(view.GetTriangleId(k));
      // One marked corner is enough, so a bar that touches a marked vertex has all its triangles.
      // A false border, caused by triangles left out, therefore runs only between unmarked
      // vertices, and BuildLoops can tell it apart.
      if (_IsAtEdge[corners[0]] || _IsAtEdge[corners[1]] || _IsAtEdge[corners[2]]) found.push_back(corners);
    }
  });
}

bool ZEOQDPolyBodyFaceImporter::BuildLoops(const ZEOPolyMeshBars& bars) {
  ZEOPolySurfaceBorderLoopsExtractor border(bars);
  // Away from the edges there is only the border to the triangles that were left out.
  if (!_IsAtEdge.IsEmpty()) border.SkipLoopsFrom([this](int vertex) { return !_IsAtEdge[vertex]; });
  if (border.Run() < 0) return false;
  for (ZEOPolySurfaceBorderLoopsExtractor::LoopIterator it(border); !it.End(); ++it) {
    ZEOSmallVector<int, 16> vertices;      // the mesh vertices along the loop
    ZEOSmallVector<std::size_t, 16> ends;  // positions in it where edges end
    for (ZEOPolySurfaceBorderLoopsExtractor::LoopVertexIterator pass(it); !pass.End(); ++pass) {
      const int meshVertex = pass.GetVertexId();
      // The border must be divided where it isn't manifold, so a vertex is made if no edge ends
      // there. It is in _VertexAt before the test below and counts as an end at once.
      if (!pass.IsVtxManifoldInLoop() && !_VertexAt.Contains(meshVertex)) {
        _Outcome.facesWithMissingVertices.Append(&_PolyFace);
        _Outcome.missingVertices.Append(meshVertex);
        GetOrMakeVertex(meshVertex);
      }
      if (_VertexAt.Contains(meshVertex)) ends.push_back(vertices.size());
      vertices.push_back(meshVertex);
    }
    // A loop on which no edge ends is cut at its first vertex and becomes one closed stretch.
    if (ends.empty()) ends.push_back(0);
    // Once around, from the first end back to it.
    ends.push_back(ends.front() + vertices.size());
    // Repeats the start of the loop, so that the last stretch is contiguous too. For a loop 5, 6,
    // 7, 8, 9 with ends at 6 and 8, `ends` is 1, 3, 6 and the list becomes 5, 6, 7, 8, 9, 5, 6.
    // The stretches are 6, 7, 8 and 8, 9, 5, 6.
    for (std::size_t i = 0; i <= ends.front(); ++i) vertices.push_back(vertices[i]);

    ZEOLoop* loop = _Factory.CreateLoop();
    for (std::size_t k = 0; k + 1 < ends.size(); ++k) {
      AddStretch(*loop, {&vertices[ends[k]], ends[k + 1] - ends[k] + 1});
    }
    loop->Complete();
    _Face->AddDomain(*loop, 4);
  }
  return true;
}

// Returns false if some border bar of the part that was in the run has no edge.
bool ZEOQDPolyBodyFaceImporter::JoinLoopsToRest(const ZEOPolyMeshBars& bars) {
  std::vector<ZEOQDPolyFaceRest::LoopEdge> edges;
  // A balance that must end at zero: each border bar takes one off, and each edge found adds its
  // bars. With 2 ends, 10 border bars and edges of 3 and 5 bars it is 2 - 10 + 8 = 0.
  int nbBars = _Rest->GetNbEnds();
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    if (!bars.IsBorder(half)) continue;
    --nbBars;
    const int start = bars.GetStart(half), position = _UseFrom.Get(start, bars.GetEnd(half));
    // Only a bar at an end of an edge can find it. Bars further along have no entry and are just
    // counted.
    if (position == 0 || _EdgeUses[position - 1].isInLoop) continue;
    EdgeUse& use = _EdgeUses[position - 1];
    const ZEOIPolySurfaceVertexLine& line = *use.curve->GetVertexLine();
    const bool isAlong = line.GetVertexId(1) == start && line.GetVertexId(2) == bars.GetEnd(half);
    edges.push_back({use.edge, static_cast<short>(isAlong ? use.edgeVsCurve : -use.edgeVsCurve), use.curve});
    // The mark also keeps AddInnerEdges away from this curve, which is removed below if the loops
    // can't be joined.
    use.isInLoop = true;
    nbBars += line.GetNbVertices() - 1;
  }
  if (nbBars == 0 && _Rest->AddLoops(edges, *_Face, *_Surface, _Factory)) return true;
  // The face will be removed. Curves that are in no loop would stay, together with its surface.
  for (const ZEOQDPolyFaceRest::LoopEdge& edge : edges) _Factory.Remove(edge.curve);
  return false;
}

namespace {

// Returns 1 if the line runs through these mesh vertices, -1 if it runs through them in reverse order, otherwise 0.
short Compare(const ZEOIPolySurfaceVertexLine& line, std::span<const int> stretch) {
  const int nbVertices = line.GetNbVertices();
  if (nbVertices != std::ssize(stretch)) return 0;
  const bool isAlong = line.GetVertexId(1) == stretch[0] && line.GetVertexId(2) == stretch[1];
  for (int i = 0; i < nbVertices; ++i) {
    if (line.GetVertexId(isAlong ? i + 1 : nbVertices - i) != stretch[i]) return 0;
  }
  return isAlong ? 1 : -1;
}

}  // namespace

void ZEOQDPolyBodyFaceImporter::AddStretch(ZEOLoop& loop, std::span<const int> stretch) {
  if (const int position = _UseFrom.Get(stretch[0], stretch[1])) {
    EdgeUse& use = _EdgeUses[position - 1];
    // An edge is used once on the border; a second stretch along it is treated as missing. The
    // product below gives the edge's orientation in the loop: if the curve runs against both the
    // loop and the edge, -1 times -1 is 1.
    if (const short curveInLoop = use.isInLoop ? 0 : Compare(*use.curve->GetVertexLine(), stretch)) {
      _Face->AddEdge(*use.edge, curveInLoop * use.edgeVsCurve, loop, use.curve);
      use.isInLoop = true;
      return;
    }
  }
  _Outcome.facesWithMissingEdges.Insert(&_PolyFace);
  if (stretch.front() != stretch.back()) return AddMissingEdge(loop, stretch);
  // An edge needs two ends.
  const std::size_t middle = (stretch.size() + 1) / 2 - 1;
  // Both halves contain the middle vertex. For 5, 6, 7, 8, 5 `middle` is 2, which gives 5, 6, 7
  // and 7, 8, 5. The second call finds the vertex at 7 in _VertexAt, where the first has left it.
  AddMissingEdge(loop, stretch.first(middle + 1));
  AddMissingEdge(loop, stretch.subspan(middle));
}

void ZEOQDPolyBodyFaceImporter::AddMissingEdge(ZEOLoop& loop, std::span<const int> stretch) {
  const ZEORef line(ZEOPolySurfaceVertexLine::New(_Surface->GetMesh()));
  // The curve in space, the curve on the surface and the edge all follow the stretch, hence the
  // orientation 1 for each.
  for (const int meshVertex : stretch) line->Append(meshVertex);
  ZEOGeometry* curve = _Factory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(*line)));
  ZEOEdge* edge =
      _Importer._BasicToolKit.CreateEdge(GetOrMakeVertex(stretch.front()), GetOrMakeVertex(stretch.back()), *curve, 1);
  _Face->AddEdge(*edge, 1, loop, _Factory.CreateCurveOnSurface(*line, *_Surface));
  _Outcome.missingEdges.Append(edge);
}

ZEOVertex& ZEOQDPolyBodyFaceImporter::GetOrMakeVertex(int meshVertex) {
  auto* vertex = static_cast<ZEOVertex*>(_VertexAt.Get(meshVertex));
  if (vertex) return *vertex;
  ZEOMathPoint position;
  _Surface->GetMesh()->GetVertexPosition(meshVertex, position);
  vertex = _Importer._BasicToolKit.BuildPolyVertexInSpace(position);
  // Remembered so that other stretches and later loops end at this same vertex instead of making
  // another in its place.
  _VertexAt.Set(meshVertex, vertex);
  return *vertex;
}

// Edges that aren't on a border lie inside the face, each in a loop of its own.
void ZEOQDPolyBodyFaceImporter::AddInnerEdges() {
  // AddStretch makes this entry, so the border must be finished first. If the border lacks edges,
  // an edge that found no place on it is also listed as not watertight.
  const bool isBorderMissing = _Outcome.facesWithMissingEdges.Contains(&_PolyFace);
  for (const EdgeUse& use : _EdgeUses) {
    if (use.isInLoop) continue;
    ZEOLoop* loop = _Factory.CreateLoop();
    _Face->AddEdge(*use.edge, 2, *loop, use.curve);
    _Face->AddDomain(*loop, ZEOLocationInside);
    if (isBorderMissing) _Outcome.nonWatertightEdges.Insert(use.polyEdge);
  }
}
