/*
 * Decides which existing cells, surfaces and curves an importer can take over for the result of a
 * polyhedral run instead of making new ones. Initialize collects pairs of polyhedral cells and
 * existing objects from the operands' journals, and the Associate methods turn them into maps,
 * without cells whose reuse would be ambiguous or incomplete. Most lookups of the importer just
 * read these maps; those for original vertices and common sources ask the journals again.
 * SetDomainDimSpecification has to come before Initialize, which uses it to choose the operands
 * that offer cells.
 */
#include "conversion/ZEOQDPolyImportSmartBehavior.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

ZEOQDPolyImportSmartBehavior::ZEOQDPolyImportSmartBehavior(const ZEORawCollPV& operandJournals)
    : _OperandJournals(operandJournals) {
  // The entries are untyped and cast without a check, so the collection must hold journals and
  // nothing else. Pointers to them are kept, so they must outlive this object.
  for (const void* entry : operandJournals) {
    const auto* journal = static_cast<const ZEOQDPolyOperBodyJournal*>(entry);
    if (journal->GetPart()) _JournalsOfParts.push_back(journal);
  }
}
ZEOQDPolyImportSmartBehavior::~ZEOQDPolyImportSmartBehavior() = default;

void ZEOQDPolyImportSmartBehavior::SetDomainDimSpecification(const unsigned char wanted[4]) {
  std::copy_n(wanted, 4, _IsDimensionWanted);
}

// ---------------------------------------------------------------------------------------------------------------------
// Data from the journals

void ZEOQDPolyImportSmartBehavior::Initialize() {
  ZEORawCollPV untouched, touched, ofGeometries, ofOriginals;
  ZEOListPtrZEOCell cells, originals;
  ZEORawCollint orientations;
  ZEOListPtrZEOGeometry geometries;
  for (void* entry : _OperandJournals) {
    const auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(entry);
    const short dimension = journal.GetInitialBody().GetDimension();
    // Bodies of dimension 2 and 3 offer their cells regardless of what is wanted, others only if
    // their dimension is. With just dimension 1 wanted, a wire body takes part and a vertex body
    // doesn't. The test for 0 also keeps a negative dimension from becoming an index.
    if (dimension >= 2 || (dimension >= 0 && _IsDimensionWanted[dimension])) {
      journal.RetrieveUntouchedCellsToReuse(untouched, cells, orientations, _SmartLevel > 2);
    }
    if (_SmartLevel > 1) journal.RetrieveTouchedCells(touched, 0);
    journal.RetrieveExactGeometryToReference(ofGeometries, geometries);
    journal.RetrieveOriginalCellsFromPolyEdges(ofOriginals, originals);
  }
  // The pairs of the operands are gathered first, because conflicts between two operands show only
  // when their pairs are together.
  AssociatePolyCellsToExistingCells(untouched, cells, orientations, touched);
  AssociatePolyCellsToGeometries(ofGeometries, geometries);
  AssociatePolyEdgesToOriginalCells(ofOriginals, originals);
}

void ZEOQDPolyImportSmartBehavior::ForgetUntouchedCells() {
  for (ZEOMapOfPtrToPtr& cells : _UntouchedCells) cells.RemoveAll();
  _RelativeOrientations.RemoveAll();
}

// The polyhedral cell keeps its entry, so that no other cell is assigned to it.
void ZEOQDPolyImportSmartBehavior::Drop(int dimension, const void* polyCell) {
  // The orientation has to go first: its key is the reused cell, which the next line overwrites.
  _RelativeOrientations.Remove(_UntouchedCells[dimension].Get(polyCell));
  _UntouchedCells[dimension].Set(polyCell, nullptr);
}

// Pairs polyhedral cells with cells to reuse; the first three lists belong together by index,
// counted from 1. An invalid pair rejects the whole input and leaves the maps empty, while a
// conflict just excludes the polyhedral cell concerned from reuse.
HRESULT ZEOQDPolyImportSmartBehavior::AssociatePolyCellsToExistingCells(const ZEORawCollPV& polyCells,
                                                                        const ZEOListPtrZEOCell& cells,
                                                                        const ZEORawCollint& orientations,
                                                                        const ZEORawCollPV& touched) {
  ForgetUntouchedCells();
  if (cells.Size() != polyCells.Size() || orientations.Size() != polyCells.Size()) return E_FAIL;
  ZEOSetOfPtr madeNew;
  for (void* polyCell : touched) {
    if (_SmartLevel > 1) madeNew.Insert(polyCell);
  }
  for (int i = 1; i <= polyCells.Size(); ++i) {
    const auto* polyCell = static_cast<ZEOPolyCell*>(polyCells[i]);
    if (!polyCell || !cells[i] || cells[i]->GetDimension() != polyCell->GetDimension()) {
      ForgetUntouchedCells();
      return E_FAIL;
    }
    const int dimension = polyCell->GetDimension();
    if (dimension == 3 || madeNew.Contains(polyCell)) continue;
    if (_UntouchedCells[dimension].Insert(polyCell, cells[i]) == S_OK) {
      const bool isOriented = orientations[i] == 1 || orientations[i] == -1;
      // If a cell comes with orientation 1 for a first polyhedral cell and -1 for a second, the
      // first keeps it. If both have 1, both keep it.
      if (isOriented && _RelativeOrientations.Insert(cells[i], orientations[i]) != S_OK &&
          _RelativeOrientations.Get(cells[i]) != orientations[i]) {
        // Operands lie on both sides of the cell. The second one gets its own cell.
        _UntouchedCells[dimension].Set(polyCell, nullptr);
      }
    } else if (_UntouchedCells[dimension].Get(polyCell) != cells[i]) {  // operands may share the cell
      // Two different cells claim the same polyhedral cell, so it gets neither. The newcomer loses
      // its orientation too; if it is an edge that another pair put in the map,
      // DropIncompleteCells then drops it for lack of one.
      _RelativeOrientations.Remove(cells[i]);
      Drop(dimension, polyCell);
    }
  }
  DropIncompleteCells();
  return S_OK;
}

// An edge is reused only with its vertices, a face only with its edges and single vertices.
void ZEOQDPolyImportSmartBehavior::DropIncompleteCells() {
  // Edges come before faces, because the test of a face relies on the edges that remain. Drop
  // keeps the key and changes just its data while the iterator is on it.
  for (ZEOMapOfPtrToPtr::Iterator it(_UntouchedCells[1]); !it.End(); ++it) {
    const auto* edge = static_cast<ZEOEdge*>(it.GetData());
    if (!edge) continue;
    const auto* polyEdge = static_cast<ZEOPolyEdge*>(it.GetKey());
    const void* start = _UntouchedCells[0].Get(polyEdge->GetStartVertex());
    const void* end = _UntouchedCells[0].Get(polyEdge->GetEndVertex());
    const int orientation = _RelativeOrientations.Get(edge);
    // With orientation -1, a polyhedral edge from P to Q reuses an edge from A to B if P became B
    // and Q became A. The swap turns this into A and B, so that one comparison serves both
    // directions. A dropped vertex gives null, which doesn't match an edge that has a vertex
    // there.
    if (orientation == -1) std::swap(start, end);
    if (orientation == 0 || start != edge->GetStartVertex() || end != edge->GetEndVertex()) Drop(1, polyEdge);
  }
  for (ZEOMapOfPtrToPtr::Iterator it(_UntouchedCells[2]); !it.End(); ++it) {
    const auto* face = static_cast<ZEOFace*>(it.GetData());
    if (face && !HasSameCells(*static_cast<ZEOPolyFace*>(it.GetKey()), *face)) Drop(2, it.GetKey());
  }
}

// Returns whether all edges of the face that were in the run are reused, and the polyhedral face has no edge or single
// vertex that the face lacks.
bool ZEOQDPolyImportSmartBehavior::HasSameCells(const ZEOPolyFace& polyFace, const ZEOFace& face) const {
  // A dropped edge has lost its orientation, so the lookup there tells whether it is still reused.
  // Domains that aren't loops are passed over here.
  for (const ZEODomain* domain : face.GetDomains()) {
    const auto* loop = ZEOKVXCast<ZEOLoop>(domain);
    for (int rank = 1; loop && rank <= loop->GetNbCells(); ++rank) {
      if (!_RelativeOrientations.Contains(loop->GetCell(rank)) && !IsOutsideExcerpt(*loop->GetCell(rank), face)) {
        return false;
      }
    }
  }
  // Now the other direction: the polyhedral face may have edges or vertices that don't bound the
  // face, for example where it was cut. Ends of an excerpt are exempt, since the face has no edge
  // there.
  for (ZEOPolyFaceCellIterator it(&polyFace); !it.End(); ++it) {
    if (it.GetEdge() && IsEndOfExcerpt(*it.GetEdge())) continue;
    void* cell = it.GetEdge() ? _UntouchedCells[1].Get(it.GetEdge()) : _UntouchedCells[0].Get(it.GetVertex());
    short side;
    if (!cell || !static_cast<ZEOCell*>(cell)->IsBounding(face, side)) return false;
  }
  return true;
}

bool ZEOQDPolyImportSmartBehavior::IsOutsideExcerpt(const ZEOCell& edge, const ZEOFace& face) const {
  return std::ranges::any_of(_JournalsOfParts, [&](const ZEOQDPolyOperBodyJournal* journal) {
    const ZEOQDPolyFaceExcerpt* excerpt = journal->GetPart()->GetExcerpt(face);
    return excerpt && !excerpt->HasEdge(edge);
  });
}

bool ZEOQDPolyImportSmartBehavior::IsEndOfExcerpt(const ZEOPolyCell& polyCell) const {
  return std::ranges::any_of(_JournalsOfParts, [&](const auto* journal) { return journal->IsEndOfExcerpt(polyCell); });
}

HRESULT ZEOQDPolyImportSmartBehavior::AssociatePolyCellsToGeometries(const ZEORawCollPV& polyCells,
                                                                     const ZEOListPtrZEOGeometry& geometries) {
  _GeometriesToReference.RemoveAll();
  if (geometries.Size() != polyCells.Size()) return E_FAIL;
  for (int i = 1; i <= polyCells.Size(); ++i) {
    const int dimension = static_cast<ZEOPolyCell*>(polyCells[i])->GetDimension();
    const bool isSurface = ZEOKVXCast<ZEOSurface>(geometries[i]), isCurve = ZEOKVXCast<ZEOCurve>(geometries[i]);
    // Pairs of another kind are skipped without an error, for example a curve for a polyhedral
    // face.
    if ((dimension == 2 && isSurface) || (dimension == 1 && isCurve)) {
      _GeometriesToReference.Insert(polyCells[i], geometries[i]);
    }
  }
  return S_OK;
}

HRESULT ZEOQDPolyImportSmartBehavior::AssociatePolyEdgesToOriginalCells(const ZEORawCollPV& polyEdges,
                                                                        const ZEOListPtrZEOCell& cells) {
  _OriginalCells.RemoveAll();
  if (cells.Size() != polyEdges.Size()) return E_FAIL;
  for (int i = 1; i <= polyEdges.Size(); ++i) {
    // An edge that is listed twice has no unique original. Null keeps it from getting tangents.
    if (_OriginalCells.Insert(polyEdges[i], cells[i]) != S_OK) _OriginalCells.Set(polyEdges[i], nullptr);
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Functions that the importer calls

namespace {

// Returns the numbers of the cells from which the polyhedral cell comes.
ZEORawCollint GetSources(const ZEOQDPolyOperBodyJournal& journal, const ZEOPolyCell& polyCell) {
  ZEORawCollint ids;
  journal.RetrieveAllCellsJournalIDFromImagePolyCell(polyCell, ids);
  return ids;
}

// Returns whether a face at the vertex comes from the operand, or the vertex lies on no face.
bool HasFaceAt(const ZEOQDPolyOperBodyJournal& operand, const ZEOPolyVertex& polyVertex) {
  ZEOPolyVertexFaceIterator it(&polyVertex);
  if (it.End()) return true;
  while (!it.End() && GetSources(operand, *it.GetFace()).Size() == 0) ++it;
  return !it.End();
}

}  // namespace

ZEOCell* ZEOQDPolyImportSmartBehavior::RetrieveUntouchedCellToReuse(ZEOPolyCell& polyCell) const {
  if (polyCell.GetDimension() == 3) return nullptr;
  auto* cell = static_cast<ZEOCell*>(_UntouchedCells[polyCell.GetDimension()].Get(&polyCell));
  // Exact cells are kept back only here. They stay in the maps, where the tests for complete edges
  // and faces count them.
  return ZEOTopTools::IsAKVXExactTopology(cell) ? nullptr : cell;
}

unsigned char ZEOQDPolyImportSmartBehavior::RetrieveRelativeOrientationForUntouchedCell(ZEOCell& cell,
                                                                                        short& orientation) const {
  int known = 2;
  const unsigned char isKnown = _RelativeOrientations.Locate(&cell, known);
  orientation = static_cast<short>(known);
  return isKnown;
}

ZEOGeometry* ZEOQDPolyImportSmartBehavior::RetrieveGeometryToReference(ZEOPolyCell& polyCell) const {
  return static_cast<ZEOGeometry*>(_GeometriesToReference.Get(&polyCell));
}

// Only operands with a face at the vertex count. If surfaces were cut at a vertex of another operand, that isn't a
// vertex that they had in common.
const ZEOCell* ZEOQDPolyImportSmartBehavior::RetrieveOriginalVertex(const ZEOPolyVertex& polyVertex) const {
  for (const void* entry : _OperandJournals) {
    const auto& journal = *static_cast<const ZEOQDPolyOperBodyJournal*>(entry);
    for (const int id : GetSources(journal, polyVertex)) {
      const ZEOCell& source = journal.GetCellJournal(id).GetInitialCell();
      // A vertex can also come from an edge or a face on which it was created; such sources are
      // passed over. The operands are tried in their order, and the first match counts.
      if (source.GetDimension() == 0 && HasFaceAt(journal, polyVertex)) return &source;
    }
  }
  return nullptr;
}

// Only the operand of the faces counts. If both were cut along an edge of another operand, that isn't an edge that they
// had in common.
bool ZEOQDPolyImportSmartBehavior::HaveCommonSource(const ZEOPolyEdge& one, const ZEOPolyEdge& other) const {
  // Numbers are compared within one journal, since they have a meaning only there. With the
  // sources 4 and 7 for one edge and 7 and 9 for the other, 7 is common. If `one` lies on no face,
  // no operand is excluded.
  return std::ranges::any_of(_OperandJournals, [&](const void* entry) {
    const auto& journal = *static_cast<const ZEOQDPolyOperBodyJournal*>(entry);
    const ZEOPolyFace* face = ZEOPolyEdgeCurveIterator(&one).GetFace();
    if (face && GetSources(journal, *face).Size() == 0) return false;
    const ZEORawCollint ofOther = GetSources(journal, other);
    const auto isCommon = [&](int id) { return ofOther.Locate(id) > 0; };
    return std::ranges::any_of(GetSources(journal, one), isCommon);
  });
}

namespace {

ZEOMathVector GetBarDirection(const ZEOIPolyCurve& curve, int rank) {
  ZEOMathPoint start, end;
  curve.GetVertexPosition(rank, start);
  curve.GetVertexPosition(rank + 1, end);
  return ZEOMathDirection(end - start);
}

// Returns the tangent with which the edge leaves the vertex, or nothing if it has no end there. A closed edge leaves it
// twice: then returns the tangent closer to `direction`.
std::optional<ZEOMathVector> GetLeavingTangent(const ZEOEdge& edge, const ZEOVertex* vertex,
                                               const ZEOMathVector& direction) {
  ZEOCrvParam atStart, atEnd;
  if (edge.GetParams(atStart, atEnd) < 0) return std::nullopt;
  std::optional<ZEOMathVector> best;
  ZEOMathVector tangent;
  if (vertex == edge.GetStartVertex() && edge.EvalTangent(atStart, tangent)) best = tangent;
  if (vertex == edge.GetEndVertex() && edge.EvalTangent(atEnd, tangent)) {
    // At the end, leaving means going against the edge, hence the minus. For the direction (1, 0,
    // 0), a start tangent (0, 1, 0) gives 0 and a reversed end tangent (0.8, 0.6, 0) gives 0.8, so
    // the latter is taken.
    if (!best || -tangent * direction > *best * direction) best = -tangent;
  }
  return best;
}

}  // namespace

// Where a cut edge still ends at a vertex of its original, it gets the original's tangent.
unsigned char ZEOQDPolyImportSmartBehavior::RetrieveTangentsAtEdgeExtremities(ZEOPolyEdge& polyEdge,
                                                                              ZEOIPolyCurve& curve, ZEOVertex* start,
                                                                              ZEOVertex* end,
                                                                              ZEOMathVector& startTangent,
                                                                              ZEOMathVector& endTangent) const {
  startTangent = endTangent = ZEOMathVector();
  const auto* original = ZEOKVXCast<ZEOEdge>(static_cast<ZEOCell*>(_OriginalCells.Get(&polyEdge)));
  if (!original) return 0;
  const ZEOMathVector firstBar = GetBarDirection(curve, 1), lastBar = GetBarDirection(curve, curve.GetNbVertices() - 1);
  const std::optional<ZEOMathVector> fromStart = GetLeavingTangent(*original, start, firstBar);
  // Tangents are compared as they leave the vertex, so the last bar is reversed here, and the
  // result is turned back below to follow the polyhedral edge.
  const std::optional<ZEOMathVector> fromEnd = GetLeavingTangent(*original, end, -lastBar);
  if (!fromStart && !fromEnd) return 0;
  // If the original reaches just one of the two ends, the other gets the direction of its bar.
  startTangent = fromStart ? *fromStart : firstBar;
  endTangent = fromEnd ? -*fromEnd : lastBar;
  return 1;
}

unsigned char ZEOQDPolyImportSmartBehavior::ForceToImportAVolumicBody(ZEOListPtrZEOBody* bodies) const {
  if (bodies) *bodies = _SmartVolumeBodies;
  const bool* wanted = _IsDimensionWanted;
  // True only if volumes are wanted and nothing else. The list is filled in either case.
  return wanted[3] && !wanted[0] && !wanted[1] && !wanted[2];
}

void ZEOQDPolyImportSmartBehavior::UpdateSurfacicShellOrientationVsMesh(short& orientation) const {
  // The value 2 means not set and leaves the caller's orientation as it is.
  if (_SurfacicShellOrientationVsMesh != 2) orientation = _SurfacicShellOrientationVsMesh;
}
void ZEOQDPolyImportSmartBehavior::UpdateWireOrientationVsPolyEdge(short& orientation) const {
  if (_WireOrientationVsPolyEdge != 2) orientation = _WireOrientationVsPolyEdge;
}
