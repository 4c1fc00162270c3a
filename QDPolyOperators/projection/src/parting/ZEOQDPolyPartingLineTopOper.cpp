/*
 * Finds which faces of a polyhedral body face a viewer, given as a direction or a point, and
 * returns either the body with its faces divided there or a body of wires along the dividing
 * edges. `RunOperator` orients the faces, passes them one by one to `ZEOQDPolyPartedFaces`, calls
 * its `Finish`, and only then builds a result in one of three ways. Each way fills the same
 * `Output`, from which the getters and dumps read afterwards, and which `Clear` empties. The modes
 * have to be enabled before the run, since they select the way. Operators come from the creation
 * functions at the end or from a record, and both pass through `Create`.
 */
#include "public/ZEOQDPolyPartingLineTopOper.h"

#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBodyExtractCells.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPartedBodyBuilder.h"
#include "ZEOQDPolyPartedFaces.h"
#include "ZEOQDPolySuperfaceEngine.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

// The creation functions set these fields by name and leave the others at their defaults. This
// needs a struct without constructors, and the names in each initializer have to follow the order
// of declaration.
struct Options {
  unsigned char conicalMode = 0;
  ZEOMathPoint viewPoint{};
  ZEOMathDirection viewDirection{};
  double angle = 0;
  unsigned char wireMode = 0;
  unsigned char filterBorderSolution = 0;
  unsigned char generateLyingOnLinks = 0;
  unsigned char superfaceMode = 0;

  // Returns whether the result consists of new edges only. With superfaces, the edges have to stay those of the body.
  bool CopiesInput() const { return wireMode && !superfaceMode; }
  void DescribeRecord(ZEOQDPolyRecord& record);
};

// A field that decides whether others follow has to be described before them: `conicalMode` before
// the point or direction, `wireMode` before the options for wires. Fields that are skipped keep
// the values they had.
void Options::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 2);
  record.Boolean("ConicalMode", conicalMode);
  if (conicalMode) {
    record.Point("ViewPoint", viewPoint);
  } else {
    record.Direction("ViewDirection", viewDirection);
  }
  record.Double("Angle", angle);
  record.Boolean("WireMode", wireMode);
  if (wireMode) {
    record.Boolean("FilterBorderSolution", filterBorderSolution);
    record.Boolean("GenerateLyingOnLinks", generateLyingOnLinks);
  }
  record.Switch("SuperfaceMode", superfaceMode, 2);
}

// The results that the getters of the operator return. Lists are parallel, and positions count from 1.
struct Output {
  ZEOListPtrZEOFace faces;
  // By position in `faces`: the orientation with which the face was partitioned, and its parting
  // sign 1, 0 or -1.
  ZEORawCollint orientations, signs;
  ZEOListPtrZEOEdge edges;
  ZEOListValShort sides;

  // Nested lists, stored flat. With firstLoops = {1, 3}, firstEdges = {1, 5, 8} and 10 edges,
  // superface 1 has loops 1 and 2 with edges 1 to 7, and superface 2 has loop 3 with edges 8 to
  // 10.
  struct {
    ZEORawCollint signs;
    ZEOListPtrZEOFace faces;
    ZEORawCollint faceOrientations, firstFaces;  // first face of each superface
    ZEOListPtrZEOEdge edges;
    ZEORawCollint edgeOrientations, firstEdges;  // first edge of each super-loop
    ZEORawCollint firstLoops;                    // first super-loop of each superface
  } superfaces;
};

// Returns where the entries of the next position begin.
int GetEnd(const ZEORawCollint& firsts, int position, int nbEntries) {
  // The end is exclusive. With firsts = {1, 4} and 6 entries, position 1 ends at 4, and position
  // 2, which has no successor, at 7. A position without entries begins where the next one begins.
  return position < firsts.Size() ? firsts[position + 1] : nbEntries + 1;
}

}  // namespace

// Does the work behind the public operator, which reaches it through `GetExtension`. The body is
// held by reference only, so it has to outlive this object.
class ZEOQDPolyPartingLineTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyPartingLineTopExt, "PolyPartingLine")

  ZEOQDPolyPartingLineTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                             const Options& options);

  void EnableWireMode(unsigned char filterBorderSolution, unsigned char generateLyingOnLinks);
  void EnableSuperfaceMode();
  const Output& GetOutput() const { return _Output; }
  bool HasOutputFaces() { return !_Options.wireMode && GetResult(); }

  int RunOperator() override;
  void Clear() override;
  unsigned char IsOperatorCellTrackerCompliant() override { return 0; }
  void RequireDefinitionOfInputAndOutputObjects() override {
    // `ZEOLoadPolyPartingLine` looks for the body in the list that matches this choice, so the two
    // have to be changed together.
    AddInputBody(&_Body, _Options.wireMode ? ZEOReadInput : ZEOChangedInput);
  }
  void DescribeRecord(ZEOQDPolyRecord& record) override {
    _Options.DescribeRecord(record);
    if (_Options.superfaceMode) EnableSuperfaceMode();  // without the options for wires
  }
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  HRESULT ComputePartingData(ZEOQDPolyPartedFaces& parted);
  // These return null on failure.
  ZEOBody* BuildPartingWires(ZEOQDPolyPartedFaces& parted);
  void CopyInputPartingEdges(ZEOQDPolyPartedFaces& parted);
  ZEOBody* BuildSuperfaceWires(ZEOQDPolyPartedFaces& parted);
  ZEOBody* BuildPartedBody(ZEOQDPolyPartedFaces& parted, ZEOQDPolyWorkingObjects& working);
  ZEOBody* BuildWireBody(const ZEOQDPolyPartedFaces& parted);

  void ListPartingEdges(const ZEOQDPolyPartedFaces& parted);
  HRESULT ApplySuperfaces(const ZEOQDPolyPartedFaces& parted);
  void SetSideBySuperface(int position, short side);
  void ReportSuperloopEdges(ZEOKVXJournalList& journal, const ZEOQDPolyPartedFaces& parted) const;
  ZEOListPtrZEOGeometry GetFacesAround(const ZEOCell& edge) const;
  ZEOListPtrZEOGeometry GetEdgeSources(ZEOCell& edge) const;
  ZEOListPtrZEOGeometry GetVertexSources(const ZEOQDPolyPartedFaces& parted, ZEOCell& vertex) const;

  ZEOBody& _Body;
  Options _Options;
  Output _Output;
};

ZEOQDPolyPartingLineTopExt::ZEOQDPolyPartingLineTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                                       ZEOBody& body, const Options& options)
    : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Options(options) {
  // Done before anyone can call `EnableWireMode`, so that this method already finds the superface
  // mode set and ignores its options.
  if (ZEOQDPolyVariables::PolyPartingLine_ForceSuperfaceMode) EnableSuperfaceMode();
}

void ZEOQDPolyPartingLineTopExt::EnableWireMode(unsigned char filterBorderSolution,
                                                unsigned char generateLyingOnLinks) {
  _Options.wireMode = 1;
  // The two modes can be enabled in either order. If superfaces come first, the options are
  // ignored here; if they come later, `EnableSuperfaceMode` resets them.
  if (_Options.superfaceMode) return;
  _Options.filterBorderSolution = filterBorderSolution;
  _Options.generateLyingOnLinks = generateLyingOnLinks;
}

void ZEOQDPolyPartingLineTopExt::EnableSuperfaceMode() {
  _Options.superfaceMode = 1;
  _Options.filterBorderSolution = 0;
  _Options.generateLyingOnLinks = 0;
}

void ZEOQDPolyPartingLineTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  // The lists point to cells of the last run, so they may not outlast its result.
  _Output = {};
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyPartingLineTopExt::RunOperator() {
  // The steps below append to the output lists, so a second run would otherwise add its entries to
  // those of the first.
  Clear();
  // A view point is passed as a vector too. Only the `conical` option tells `parted` how to read
  // it.
  const ZEOMathVector reference = _Options.conicalMode ? ZEOMathVector(_Options.viewPoint) : _Options.viewDirection;
  // Declared before `parted`, which keeps a reference to it and adds its new cells there.
  ZEOQDPolyWorkingObjects working;
  // The options are given by position. The last four have the same type, so the compiler wouldn't
  // notice if two were swapped.
  ZEOQDPolyPartedFaces parted(
      _PolyFactory, _ToolKit, _Body,
      {reference, _Options.conicalMode, _Options.CopiesInput(), _Options.wireMode, _Options.generateLyingOnLinks},
      working);
  if (ComputePartingData(parted) < 0) return E_FAIL;
  // `CopiesInput` is true for wires without superfaces, so the second case is left with the wires
  // around superfaces. The order of the two tests matters.
  ZEOBody* result = _Options.CopiesInput() ? BuildPartingWires(parted)
                    : _Options.wireMode    ? BuildSuperfaceWires(parted)
                                           : BuildPartedBody(parted, working);
  if (!result) return E_FAIL;
  // Reached only on success. A run that fails late may have filled part of `_Output`, but it sets
  // no result, and the getters for faces and edges ask for the result first.
  SetResult(working.Release(result));
  return S_OK;
}

// A face between two volumes is oriented as in the first of them.
HRESULT ZEOQDPolyPartingLineTopExt::ComputePartingData(ZEOQDPolyPartedFaces& parted) {
  // Gathers the faces with orientations relative to the matter. `addFaces` gets 1 for shells that
  // lie directly in the body and -1 for shells of volumes, and reverses it for faces used with -1.
  // A face used with -1 in the shell of a volume thus gets 1: its own normal points out of the
  // matter.
  ZEOListPtrZEOFace faces;
  ZEORawCollint orientations;
  ZEOObjectNumbers isListed;
  const auto addFaces = [&](const ZEODomain& shell, short outwards) {
    for (const auto& [face, orientation] : shell.GetOrientedCells<ZEOFace>()) {
      // The counter rises at each visit, so a face between two volumes is added once. Partitioning
      // it twice would count its edges twice, and `IsFree` relies on that count.
      if (isListed[*face]++) continue;
      faces.Append(face);
      orientations.Append(orientation == -1 ? -outwards : outwards);
    }
  };
  for (const ZEODomain* domain : _Body.GetDomains()) {
    if (domain->GetDimension() == 2) addFaces(*domain, 1);
    // Domains of dimension 0 and 1 have no faces and are left out here. In the same way, only the
    // shells among the domains of a volume are used below.
    if (domain->GetDimension() < 3) continue;
    for (const ZEOCell* volume : domain->GetOrientedCells()) {
      for (const auto& [shell, location] : volume->GetLocatedDomains()) {
        if (shell->GetDimension() == 2) addFaces(*shell, -1);
      }
    }
  }

  // Partitioning takes the first 60 percent of the progress, reported in at most 10 steps. With 25
  // faces, the integer quotient first reaches 1 at the third face (30 / 25), which reports 6. The
  // last face gives step 10 and thus 60. With fewer than 10 faces, some steps are skipped.
  constexpr int NbSteps = 10;
  constexpr double Share = 60.0;
  for (int k = 1, step = 0; k <= faces.Size(); ++k) {
    if (k * NbSteps / faces.Size() > step) {
      step = k * NbSteps / faces.Size();
      if (SetProgressionValue(Share * step / NbSteps) == E_FAIL) return E_FAIL;
    }
    if (parted.PartitionFace(*faces[k], static_cast<short>(orientations[k])) < 0) {
      // The face is attached to the error, so that the caller can find the one that couldn't be
      // partitioned.
      return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230", {faces[k]});
    }
  }
  // Has to wait for the last face: a later face may still cut an edge of an earlier one, and the
  // sign of a piece depends on the faces around it.
  return parted.Finish();
}

// The result consists of new edges between the parts of faces, and copies of the parting and free edges of the body.
ZEOBody* ZEOQDPolyPartingLineTopExt::BuildPartingWires(ZEOQDPolyPartedFaces& parted) {
  // New edges separate parts of a face, so they belong to the result even if
  // `filterBorderSolution` is set. The option only leaves out the edges that come from the body.
  for (const ZEOQDPolyPartedFaces::NewEdge& created : parted.GetNewEdges()) {
    _Output.edges.Append(created.edge);
    _Output.sides.Append(created.side);
    ReportCreation({created.face}, created.edge);
  }
  if (!_Options.filterBorderSolution) CopyInputPartingEdges(parted);
  return BuildWireBody(parted);
}

void ZEOQDPolyPartingLineTopExt::CopyInputPartingEdges(ZEOQDPolyPartedFaces& parted) {
  for (const ZEOQDPolyPartedFaces::Piece& piece : parted.GetPieces()) {
    // A piece counts if the signs of the faces around it differ, or if its edge has only one face.
    // Pieces between faces of equal sign are passed over.
    if (piece.sign != ZEOQDPolyPartedFaces::Mixed && !parted.IsFree(piece.edge)) continue;
    // A copy is made even of an edge that wasn't cut, since no cell of the body may be part of
    // this result.
    _Output.edges.Append(&parted.CreateEdge(piece));
    _Output.sides.Append(piece.side);
    // The sources are looked up with the edge of the body, because the copy has no faces around it
    // there.
    ReportCreation(GetEdgeSources(parted.GetEdge(piece.edge)), _Output.edges.Last());
  }
}

// The result consists of wires around the superfaces, for which no face has to be rebuilt.
ZEOBody* ZEOQDPolyPartingLineTopExt::BuildSuperfaceWires(ZEOQDPolyPartedFaces& parted) {
  // Free edges are replaced as well as cut ones, while other uncut edges stay those of the body.
  // This has to happen before the superfaces are computed, so that their borders refer to the
  // final edges.
  parted.CreateEdges(true);
  if (SetProgressionValue(80.0) == E_FAIL || ApplySuperfaces(parted) < 0) return nullptr;
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) ReportSuperloopEdges(*journal, parted);
  return BuildWireBody(parted);
}

ZEOBody* ZEOQDPolyPartingLineTopExt::BuildPartedBody(ZEOQDPolyPartedFaces& parted, ZEOQDPolyWorkingObjects& working) {
  // Here uncut free edges stay in the body. The edges have to exist before the builder runs, so
  // that neighbouring faces can share the pieces of a cut edge.
  parted.CreateEdges(false);
  ZEOQDPolyPartedBodyBuilder builder(_PolyFactory, parted, GetWorkingJournal(), working);
  ZEOBody* body = builder.BuildBodyWithPartingEdges(_Body);
  if (!body || SetProgressionValue(80.0) == E_FAIL) return nullptr;

  for (int k = 0; k < std::ssize(parted.GetFaces()); ++k) {
    const ZEOQDPolyPartedFaces::Face& face = parted.GetFaces()[k];
    // The faces of `parted` count from 0, unlike the positions in the output lists.
    const ZEOListPtrZEOFace& created = builder.GetNewFaces(k);
    // If the builder made no new face, the old one is still in the body and is listed itself.
    _Output.faces.Append(created.Size() > 0 ? created : ZEOListPtrZEOFace{face.face});
    while (_Output.orientations.Size() < _Output.faces.Size()) _Output.orientations.Append(face.orientation);
    // Signs are added by part and faces by created face, so the lists stay parallel only if the
    // builder returns one face for each part, in the same order. A face with three parts adds
    // three entries to each list, and a face with a single part adds one.
    for (const ZEOQDPolyPartedFaces::Part& part : face.parts) _Output.signs.Append(part.sign);
    if (face.parts.empty()) _Output.signs.Append(face.GetSign());
  }
  if (!_Options.superfaceMode) {
    // Without superfaces, the edges are listed piece by piece. Otherwise `ApplySuperfaces` lists
    // them. It also looks up faces by position, so the loop above has to come first.
    ListPartingEdges(parted);
  } else if (ApplySuperfaces(parted) < 0) {
    return nullptr;
  }
  return body;
}

void ZEOQDPolyPartingLineTopExt::ListPartingEdges(const ZEOQDPolyPartedFaces& parted) {
  for (const ZEOQDPolyPartedFaces::NewEdge& created : parted.GetNewEdges()) {
    _Output.edges.Append(created.edge);
    _Output.sides.Append(created.side);
  }
  for (const ZEOQDPolyPartedFaces::Piece& piece : parted.GetPieces()) {
    const bool isFree = parted.IsFree(piece.edge) && !_Options.filterBorderSolution;
    if (piece.sign != ZEOQDPolyPartedFaces::Mixed && !isFree) continue;
    // This is the edge that replaces the piece, or the body's own edge if none was created.
    // Nothing is copied here, unlike in `CopyInputPartingEdges`.
    _Output.edges.Append(&parted.GetEdgeInResult(piece));
    _Output.sides.Append(piece.side);
  }
}

// The parting edges are then the borders of the superfaces.
HRESULT ZEOQDPolyPartingLineTopExt::ApplySuperfaces(const ZEOQDPolyPartedFaces& parted) {
  ZEOQDPolySuperfaceEngine engine(_PolyFactory, _Body, GetSoftwareConfiguration(), parted);
  if (engine.ComputeSuperfaces() < 0) return E_FAIL;
  auto& superfaces = _Output.superfaces;
  engine.GetSuperfaceSigns(superfaces.signs);
  engine.GetSuperLoops(superfaces.edges, superfaces.edgeOrientations, superfaces.firstEdges, superfaces.firstLoops);
  // Wires come without output faces, so there is nothing to which the positions could refer.
  // `firstFaces` then stays empty, and `GetOutputFacesInSuperface` returns no faces.
  if (!_Options.wireMode) {
    ZEORawCollint positions;
    engine.GetSuperfaceFaces(positions, superfaces.firstFaces);
    for (const int position : positions) {
      superfaces.faces.Append(_Output.faces[position]);
      superfaces.faceOrientations.Append(_Output.orientations[position]);
    }
  }
  ZEOKVXOutput::GetOut() << " Nb Output SUPERFACES = " << superfaces.signs.Size() << "\n";

  // By edge: its position in `_Output.edges`, or 0 if it isn't listed yet. An edge between two
  // superfaces occurs in the loops of both but gets a single entry.
  ZEOObjectNumbers positionOf;
  for (int superface = 1; superface <= superfaces.signs.Size(); ++superface) {
    const int firstLoop = superfaces.firstLoops[superface];
    const int endLoop = GetEnd(superfaces.firstLoops, superface, superfaces.firstEdges.Size());
    // A superface may have no border. Its first loop would then be that of the next superface, or
    // lie past the end of the list.
    if (firstLoop == endLoop) continue;
    // The loops of a superface follow each other, so their edges form one range, up to the end of
    // its last loop.
    const int end = GetEnd(superfaces.firstEdges, endLoop - 1, superfaces.edges.Size());
    for (int k = superfaces.firstEdges[firstLoop]; k < end; ++k) {
      // A reference into the table, so that the assignment below is remembered for the next
      // superface.
      int& position = positionOf[*superfaces.edges[k]];
      if (!position) {
        _Output.edges.Append(superfaces.edges[k]);
        _Output.sides.Append(ZEOSideUnknown);
        position = _Output.edges.Size();
      }
      // The product is 1, 0 or -1 and is stored as a side, which `BuildWireBody` in turn uses as
      // an orientation. The values of sides, signs and orientations have to stay compatible.
      SetSideBySuperface(position, static_cast<short>(superfaces.edgeOrientations[k] * superfaces.signs[superface]));
    }
  }
  return S_OK;
}

// If two superfaces have the edge on the same side of their borders, there is shadow on both sides. A superface with
// sign 0 doesn't count.
void ZEOQDPolyPartingLineTopExt::SetSideBySuperface(int position, short side) {
  // Take an edge with orientation 1 in a superface with sign 1, and -1 in its neighbour. If the
  // neighbour has sign -1, both products are 1 and the side stays 1. If it has sign 1, the
  // products are 1 and -1, and the side becomes full. A full side doesn't change any more, and an
  // edge with only 0s stays unknown.
  short& known = _Output.sides[position];
  if (side == 0 || side == known) return;
  known = known == ZEOSideUnknown ? side : ZEOSideFull;
}

// Edges with a side are oriented so that the shadow lies on the left of the wires. The others are oriented like their
// neighbours.
ZEOBody* ZEOQDPolyPartingLineTopExt::BuildWireBody(const ZEOQDPolyPartedFaces& parted) {
  // A body without parting edges makes the run fail with this message, instead of giving an empty
  // body.
  if (_Output.edges.Size() == 0) {
    Fail("QDPolyInPartingLineWithoutResult");
    return nullptr;
  }
  // Edges with a side come first, so that the orientations match the front of the list and only
  // have to be filled up at the end. Sides left, unknown, right give the edges 1, 3, 2 with the
  // orientations left, right, unknown.
  ZEOListPtrZEOCell cells, others;
  ZEORawCollint orientations;
  for (int k = 1; k <= _Output.edges.Size(); ++k) {
    const short side = _Output.sides[k];
    // Full and unknown sides favour neither direction, so they don't fix an orientation.
    const bool hasSide = side == ZEOSideLeft || side == ZEOSideRight;
    (hasSide ? cells : others).Append(_Output.edges[k]);
    if (hasSide) orientations.Append(side);
  }
  cells.Append(others);
  while (orientations.Size() < cells.Size()) orientations.Append(ZEOOrientationUnknown);
  ZEOBody* body = nullptr;
  if (ZEOQDPolyBodyExtractCells(_PolyFactory, cells, &orientations, GetSoftwareConfiguration()).Run(body) < 0) {
    return nullptr;
  }
  // By vertex: how many ends of edges meet there. It is filled only for a journal; otherwise it
  // stays empty, and the loop below does nothing.
  ZEOMapOfPtrToInt nbEnds;
  if (body && GetWorkingJournal()) ZEOQDPolyBasicToolKit::GetWireExtremitiesValence(*body, nbEnds);
  for (ZEOMapOfPtrToInt::Iterator it(nbEnds); !it.End(); ++it) {
    auto* vertex = static_cast<ZEOVertex*>(it.GetKey());
    // Only the ends of open wires are reported. Where edges join, the count is higher.
    if (it.GetData() == 1) ReportCreation(GetVertexSources(parted, *vertex), vertex);
  }
  return body;
}

// ---------------------------------------------------------------------------------------------------------------------
// Sources of the cells of the wires

void ZEOQDPolyPartingLineTopExt::ReportSuperloopEdges(ZEOKVXJournalList& journal,
                                                      const ZEOQDPolyPartedFaces& parted) const {
  for (ZEOEdge* edge : _Output.edges) {
    // The source is a face for a new edge inside it, an edge for a piece or copy of that edge, and
    // null for an edge that is still the body's own.
    ZEOCell* source = parted.GetSource(*edge);
    if (source && source->GetDimension() == 2) {
      journal.ReportCreation({source}, edge);
      continue;
    }
    const ZEOListPtrZEOGeometry sources = GetEdgeSources(source ? *source : *edge);
    // True only for a free edge that is itself part of the result. If it was replaced, its source
    // is the old edge, so it is reported as created.
    if (sources.Size() == 1 && sources[1] == edge) {
      journal.ReportKeeping(edge);
    } else {
      journal.ReportCreation(sources, edge);
    }
  }
}

ZEOListPtrZEOGeometry ZEOQDPolyPartingLineTopExt::GetFacesAround(const ZEOCell& edge) const {
  ZEOListPtrZEOCell faces;
  edge.GetBoundedCells(_Body, faces, 2);
  return ZEOListPtrZEOGeometry(faces);
}

// A free edge is its own source. Any other edge comes from the faces that meet there.
ZEOListPtrZEOGeometry ZEOQDPolyPartingLineTopExt::GetEdgeSources(ZEOCell& edge) const {
  ZEOListPtrZEOGeometry faces = GetFacesAround(edge);
  // Counted before duplicates are removed: an edge that the same face has on both sides can be
  // listed with that face twice, and then it isn't free.
  if (faces.Size() == 1) return {&edge};
  faces.RemoveDuplicates();
  return faces;
}

ZEOListPtrZEOGeometry ZEOQDPolyPartingLineTopExt::GetVertexSources(const ZEOQDPolyPartedFaces& parted,
                                                                   ZEOCell& vertex) const {
  // The dimension of the source decides what follows. A face is the answer itself, an edge is
  // examined alone, and for a vertex the edges around it in the body are examined. A vertex
  // without a source belongs to the body and is its own.
  ZEOCell* source = parted.GetSource(vertex);
  if (!source) source = &vertex;
  if (source->GetDimension() == 2) return {source};
  ZEOListPtrZEOCell edges{source};
  if (source->GetDimension() == 0) source->GetBoundedCells(_Body, edges, 1);
  ZEOListPtrZEOGeometry free, faces;
  for (ZEOCell* edge : edges) {
    if (parted.IsFree(parted.GetNumber(*edge))) free.Append(edge);
    faces.Append(GetFacesAround(*edge));
  }
  // Free edges take precedence. The faces count only if no free edge ends at the vertex.
  ZEOListPtrZEOGeometry& sources = free.Size() > 0 ? free : faces;
  sources.RemoveDuplicates();
  return sources;
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

void ZEOQDPolyPartingLineTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyPartingLine     ", GetSoftwareConfiguration());
  out << "  * Input body = " << ZEOQDPolyNameAndTag{&_Body} << "\n";
  const ZEOMathVector place = _Options.conicalMode ? ZEOMathVector(_Options.viewPoint) : _Options.viewDirection;
  out << (_Options.conicalMode ? "  * Conical View Mode : Angle = " : "  * Cylindrical View Mode : Angle = ")
      << _Options.angle << "\n";
  out << (_Options.conicalMode ? "  * Observer View Point = [" : "  * View Direction = [") << place.GetX() << ", "
      << place.GetY() << ", " << place.GetZ() << " ]\n";
  if (_Options.wireMode) {
    out << "  * Wire Mode = ENABLED, Filter Border Solution = "
        << (_Options.filterBorderSolution ? " ON, Generate LyingOn Links = " : "OFF, Generate LyingOn Links = ")
        << (_Options.generateLyingOnLinks ? " ON" : "OFF") << "\n";
  }
  if (_Options.superfaceMode) out << "  * Superface Mode = ENABLED\n";
  out << "\n";
}

namespace {

// Writes each sign with two characters, so that the entries line up; -1 already has two.
void DumpSign(ZEOKVXOutput& out, int sign) {
  if (sign == 1) {
    out << "+1";
  } else if (sign == 0) {
    out << "00";
  } else {
    out << sign;
  }
}

void DumpOrientation(ZEOKVXOutput& out, int orientation) {
  out << (orientation == 1 ? " ZEOOrientationPositive" : " ZEOOrientationNegative");
}

void DumpSide(ZEOKVXOutput& out, short side) {
  switch (side) {
    case ZEOSideLeft:
      out << "   ZEOSideLeft  ";
      break;
    case ZEOSideRight:
      out << "  ZEOSideRight ";
      break;
    case ZEOSideFull:
      out << "  ZEOSideFull   ";
      break;
    case ZEOSideUnknown:
      out << "ZEOSideUnknown ";
      break;
    default:
      out << " unexpected value =" << side;
  }
}

// Writes lines of a few entries each.
template <class F>
void DumpList(ZEOKVXOutput& out, int first, int end, F dumpEntry) {
  // With 6 entries, a line break follows the fourth and the sixth. The last entry is tested first,
  // so that it never gets a comma, even if it fills its line. An empty range writes nothing at
  // all.
  constexpr int EntriesInLine = 4;
  for (int k = first; k < end; ++k) {
    dumpEntry(k);
    const bool isLineFull = (k - first + 1) % EntriesInLine == 0;
    out << (k + 1 == end ? "\n" : isLineFull ? ",\n" : ",");
  }
}

}  // namespace

void ZEOQDPolyPartingLineTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  // A failed run can leave partly filled lists, which aren't dumped.
  if (!GetResult()) return;
  if (!_Options.wireMode) {
    out << " Nb output faces = " << _Output.faces.Size() << "\n";
    DumpList(out, 1, _Output.faces.Size() + 1, [&](int k) {
      out << " face[" << k << "] = " << ZEOQDPolyNameAndTag{_Output.faces[k]} << " - Parting Sign = ";
      DumpSign(out, _Output.signs[k]);
      out << " - contextual ori = ";
      DumpOrientation(out, _Output.orientations[k]);
    });
  }
  out << " Nb Parting edges = " << _Output.edges.Size() << "\n";
  DumpList(out, 1, _Output.edges.Size() + 1, [&](int k) {
    out << " edge[" << k << "] = " << ZEOQDPolyNameAndTag{_Output.edges[k]} << " - Parting Side = ";
    DumpSide(out, _Output.sides[k]);
  });
  if (!_Options.superfaceMode) return;

  const auto& superfaces = _Output.superfaces;
  out << " Nb Superfaces = " << superfaces.signs.Size() << "\n";
  for (int k = 1; k <= superfaces.signs.Size(); ++k) {
    out << "Superface[" << k << "] = ";
    DumpSign(out, superfaces.signs[k]);
    // In wire mode `firstFaces` is empty and may not be indexed.
    if (!_Options.wireMode) {
      const int first = superfaces.firstFaces[k], end = GetEnd(superfaces.firstFaces, k, superfaces.faces.Size());
      out << " Nb faces = " << end - first << "\n";
      DumpList(out, first, end, [&](int face) {
        out << " " << ZEOQDPolyNameAndTag{superfaces.faces[face]} << " - Ori = ";
        DumpOrientation(out, superfaces.faceOrientations[face]);
      });
    }
    const int firstLoop = superfaces.firstLoops[k];
    const int endLoop = GetEnd(superfaces.firstLoops, k, superfaces.firstEdges.Size());
    const int firstEdge = superfaces.firstEdges.Get(firstLoop);
    // 0 marks a superface without loops, since the end of a real range is at least 1. The number
    // of edges is then written as 0.
    const int endEdge = firstLoop < endLoop ? GetEnd(superfaces.firstEdges, endLoop - 1, superfaces.edges.Size()) : 0;
    out << " Nb Loops = " << endLoop - firstLoop << ", Nb edges = " << (endEdge > 0 ? endEdge - firstEdge : 0) << "\n";
    for (int loop = firstLoop; loop < endLoop; ++loop) {
      const int first = superfaces.firstEdges[loop];
      const int end = GetEnd(superfaces.firstEdges, loop, superfaces.edges.Size());
      // Loops are numbered from 1 within their superface, although `loop` counts through all of
      // them.
      out << "Superloop[" << loop - firstLoop + 1 << "] has " << end - first << " edges\n";
      DumpList(out, first, end, [&](int edge) {
        out << " " << ZEOQDPolyNameAndTag{superfaces.edges[edge]} << " - Ori = ";
        DumpOrientation(out, superfaces.edgeOrientations[edge]);
      });
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyPartingLineTopOper)

void ZEOQDPolyPartingLineTopOper::EnableWireMode(unsigned char filterBorderSolution,
                                                 unsigned char generateLyingOnLinks) {
  GetExtension().EnableWireMode(filterBorderSolution, generateLyingOnLinks);
}
void ZEOQDPolyPartingLineTopOper::EnableSuperfaceMode() { GetExtension().EnableSuperfaceMode(); }

void ZEOQDPolyPartingLineTopOper::GetSignedOutputFaces(ZEOListPtrZEOFace& faces, ZEORawCollint& signs,
                                                       ZEORawCollint* orientations) const {
  // In wire mode or without a result, an empty output is used, so that the caller's lists are
  // emptied and don't keep old entries.
  const Output output = GetExtension().HasOutputFaces() ? GetExtension().GetOutput() : Output();
  faces = output.faces;
  signs = output.signs;
  if (orientations) *orientations = output.orientations;
}

void ZEOQDPolyPartingLineTopOper::GetOutputPartingEdges(ZEOListPtrZEOEdge& edges, ZEOListValShort* sides) const {
  // Edges exist in every mode, so only the result is asked for here, not `HasOutputFaces`.
  const bool isThere = GetExtension().GetResult() != nullptr;
  edges = isThere ? GetExtension().GetOutput().edges : ZEOListPtrZEOEdge();
  if (sides) *sides = isThere ? GetExtension().GetOutput().sides : ZEOListValShort();
}

void ZEOQDPolyPartingLineTopOper::GetOutputListOfSuperfaces(ZEORawCollint& signs) const {
  const auto& superfaces = GetExtension().GetOutput().superfaces;
  // If there are no superfaces, the caller's list stays as it was.
  if (superfaces.signs.Size() > 0) signs = superfaces.signs;
}

void ZEOQDPolyPartingLineTopOper::GetOutputFacesInSuperface(int superface, ZEOListPtrZEOFace& faces,
                                                            ZEORawCollint* orientations) const {
  faces.RemoveAll();
  if (orientations) orientations->RemoveAll();
  const auto& superfaces = GetExtension().GetOutput().superfaces;
  // Compared with `firstFaces` and not with the signs, because in wire mode there are superfaces
  // but no faces. An invalid number gives empty lists.
  if (superface < 1 || superface > superfaces.firstFaces.Size()) return;
  const int end = GetEnd(superfaces.firstFaces, superface, superfaces.faces.Size());
  for (int k = superfaces.firstFaces[superface]; k < end; ++k) {
    faces.Append(superfaces.faces[k]);
    if (orientations) orientations->Append(superfaces.faceOrientations[k]);
  }
}

void ZEOQDPolyPartingLineTopOper::GetOutputEdgesBoundingSuperface(int superface, ZEOListPtrZEOEdge& edges,
                                                                  ZEORawCollint* orientations,
                                                                  ZEORawCollint* firstEdges) const {
  edges.RemoveAll();
  if (orientations) orientations->RemoveAll();
  if (firstEdges) firstEdges->RemoveAll();
  const auto& superfaces = GetExtension().GetOutput().superfaces;
  if (superface < 1 || superface > superfaces.signs.Size()) return;
  const int endLoop = GetEnd(superfaces.firstLoops, superface, superfaces.firstEdges.Size());
  for (int loop = superfaces.firstLoops[superface]; loop < endLoop; ++loop) {
    // Positions refer to the returned list, not to the stored one. If the superface has loops with
    // the stored edges 8 to 11 and 12 to 14, the caller gets 1 and 5.
    if (firstEdges) firstEdges->Append(edges.Size() + 1);
    const int end = GetEnd(superfaces.firstEdges, loop, superfaces.edges.Size());
    for (int k = superfaces.firstEdges[loop]; k < end; ++k) {
      edges.Append(superfaces.edges[k]);
      if (orientations) orientations->Append(superfaces.edgeOrientations[k]);
    }
  }
}

namespace {

ZEOQDPolyPartingLineTopOper* Create(ZEOGeoFactory* factory, const ZEOTopData* topData, ZEOBody* body,
                                    const Options& options) {
  // Has to come before `*body`: the loader passes null if the record doesn't have exactly one
  // input, or if that isn't a body.
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyPartingLineTopOper>(factory, topData, *body, options);
}

}  // namespace

ZEOQDPolyPartingLineTopOper* ZEOCreatePolyPartingLineTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                             const ZEOMathDirection& direction, double angle) {
  return Create(factory, topData, body, {.viewDirection = direction, .angle = angle});
}

ZEOQDPolyPartingLineTopOper* ZEOCreatePolyPartingLineTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                             const ZEOMathPoint& viewPoint, double angle) {
  return Create(factory, topData, body, {.conicalMode = 1, .viewPoint = viewPoint, .angle = angle});
}

ZEOQDPolyPartingLineTopOper* ZEOCreatePolyPartingLineTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                             const ZEOMathPlane& plane) {
  // Only the normal of the plane matters, not its position. The angle keeps its default 0.
  return Create(factory, topData, body, {.viewDirection = plane.GetNormal()});
}

// The wire mode determines the kind of input as which the body was recorded.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyPartingLine(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  Options options;
  // The options are needed first, because `wireMode` selects the list of inputs and `Create` takes
  // them together with the body.
  if (!loader.PeekFields(options)) return nullptr;
  const ZEOListPtrZEOIKVXObject& inputs = options.wireMode ? loader.GetReadInputs() : loader.GetChangedInputs();
  ZEOBody* body = inputs.Size() == 1 ? ZEOKVXCast<ZEOBody>(inputs[1]) : nullptr;
  return loader.Finish(Create(loader.GetFactory(), &loader.GetTopData(), body, options));
}
