/*
 * Cuts a wire body where it meets vertices, another wire, a shell or a volume, and keeps the
 * pieces on one side or those picked by selected cells. A run finds the cutting points, unless the
 * cutter itself consists of vertices, disconnects the wire there, chooses among the pieces, and
 * builds the result with its journal entries. The side of a piece comes from the geometry of the
 * cutter or, if there is no support, for vertices and wires from the order of the cuts. The
 * creators refuse unsuitable bodies and fix the kind of cutter; options must be set before the
 * run.
 */
#include "public/ZEOQDPolySplitWireTopOper.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyWireCut.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOConverterToPolyhedralBody.h"

// The bodies are held by reference, so they must live at least as long as this object. A run
// leaves the options alone, but MakeSides rebuilds _Sides and _Sag, and GetSideOfPiece may refine
// both in the middle of a run.
class ZEOQDPolySplitWireTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolySplitWireTopExt, "PolySplitWire")

  enum Kind { ByShell, Clip, ByVertices, ByWire, OnSupport };
  ZEOQDPolySplitWireTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, Kind kind, ZEOBody& wire,
                           ZEOBody& cutter, ZEOBody* support, short side)
      : ZEOQDPolyOperTopExt(factory, topData), _Kind(kind), _Wire(wire), _Cutter(cutter), _Support(support) {
    options.side = side;
  }

  struct Options {
    // 1 and -1 name the side to keep. With another value, such as 0, nothing is dropped, unless
    // selected cells decide on the pieces.
    short side = 0;
    std::optional<double> contactThreshold;  // only recorded
    // Flags, where a nonzero value means on. SelectPieces ignores stopsAtClosure for a cutting
    // wire. keepsHalfSpace matters only for ByShell, where it subjects uncut wires to the choice
    // of side, too.
    unsigned char stopsAtClosure = 0, keepsHalfSpace = 0;
  };
  Options options;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  using Disconnection = ZEOQDPolySubOperator<ZEOQDPolyDisconnectWireTopOper>;
  // What is kept, as edges with their orientations in the result and as whole wires, and the edges that are dropped.
  struct Selection {
    ZEOQDPolyOrientedCells edges;
    ZEOListPtrZEOCell dropped;
    ZEOListPtrZEODomain wires;
  };

  HRESULT FindPoints(ZEOQDPolyWorkingObjects& working, ZEOBody*& points);
  HRESULT Split(ZEOBody& points);
  HRESULT MakeSides(bool isMet);
  std::unique_ptr<ZEOQDPolyTemporaryBody> TakeFacesInReach() const;
  HRESULT MakeSidesOfExactCutter(double sag);
  double GetSizeOfCutter() const;
  short GetSideOfPiece(const ZEOQDPolyOrientedCells& piece, bool fromEnd);
  bool SelectPieces(const Disconnection& cut, Selection& selection);
  bool SelectPiecesByCells(const Disconnection& cut, Selection& selection) const;
  void SelectWires(const ZEOListPtrZEODomain& wires, Selection& selection);
  HRESULT BuildResult(const ZEOBody& wires, const Selection& selection, const ZEOMapOfPtrToPtr& cutters);
  void ReportNewEnds(const ZEOListPtrZEODomain& created, const ZEOMapOfPtrToPtr& cutters,
                     ZEOKVXJournalList& journal) const;

  const Kind _Kind;
  ZEOBody &_Wire, &_Cutter;
  ZEOBody* const _Support;

  // State of the last run.
  std::unique_ptr<ZEOQDPolyCutterSide> _Sides;  // null if the order of the cuts decides on the sides
  double _Sag = 0;                              // largest error of the sides of a round cutter
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolySplitWireTopExt::RunOperator() {
  Clear();
  if (_Wire.GetDimension() != 1) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  ZEOQDPolyWorkingObjects working;
  // Vertices serve as cutting points directly. For the other kinds, FindPoints replaces this
  // pointer, with null if the intersection has no result.
  ZEOBody* points = &_Cutter;
  if (_Kind != ByVertices && FindPoints(working, points) < 0) return E_FAIL;
  const bool isHalfSpace = options.keepsHalfSpace && _Kind == ByShell;
  // Without points, a volume or a half space can still decide on whole wires, as each lies on one
  // side. The other cutters give nothing to choose by, so the run fails.
  if (!points && !isHalfSpace && _Kind != Clip) {
    return Fail("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", "ZEOTopologicalOperators");
  }
  HRESULT code = S_OK;
  if (!points) {
    Selection selection;
    // Nothing was met, so the wires may be far from the cutter. Passing false keeps MakeSides from
    // looking only at the faces near them.
    if (MakeSides(false) < 0) return E_FAIL;
    SelectWires(_Wire.GetDomains(1), selection);
    code = BuildResult(_Wire, selection, {});
  } else {
    code = Split(*points);
  }
  // The points of the intersection were only an aid, so they are reported as deleted, but points
  // given by the caller are not. This comes last because ReportNewEnds still traces new ends
  // through them.
  if (points && points != &_Cutter) ReportDeletion(points->GetCells(0));
  return code < 0 ? E_FAIL : S_OK;
}

// Finds the points where the wire meets the cutter, and those where it starts and stops running along it.
HRESULT ZEOQDPolySplitWireTopExt::FindPoints(ZEOQDPolyWorkingObjects& working, ZEOBody*& points) {
  ZEOQDPolySubOperator intersect(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOQDPolyCreateWireIntersection(&_PolyFactory, topData, &_Wire, &_Cutter);
  });
  for (const int operand : {1, 2}) {
    if (intersect) intersect->SetLyingOnOperand(0, operand);
  }
  if (RunSubOperator(intersect, 0.0, 40.0) < 0) return E_FAIL;
  // ReportNewEnds needs these entries to get from a cutting point back to the cells that met
  // there.
  InsertJournalOf(intersect);
  // The points must outlast the sub-operator, which ends with this method, because Split cuts with
  // them afterwards.
  points = intersect.GetResult() ? working.Add(intersect.TakeResult()) : nullptr;
  return S_OK;
}

HRESULT ZEOQDPolySplitWireTopExt::Split(ZEOBody& points) {
  // The cut gets a journal of its own, so that FindImages can follow the selected cells through it
  // even if the caller wants no journal.
  const ZEORef journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  Disconnection cut(ZEOTopData(GetSoftwareConfiguration(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOQDPolyCreateWireCut(&_PolyFactory, topData, &_Wire, &points);
  });
  if (RunSubOperator(cut, 40.0, 80.0) < 0) return E_FAIL;
  InsertJournalOf(cut);
  // Selected cells take precedence: if there are some, the side isn't looked at.
  const bool isByCells = _FirstSelectedCells.Size() + _SecondSelectedCells.Size() > 0;
  // Without a side to keep, the whole cut wire is the result, and neither the sides nor
  // BuildResult are needed.
  if (!isByCells && options.side != 1 && options.side != -1) {
    SetResult(cut.TakeResult());
    return S_OK;
  }
  Selection selection;
  if (isByCells) {
    if (!SelectPiecesByCells(cut, selection)) return E_FAIL;
  } else if (MakeSides(true) < 0) {
    return E_FAIL;
  } else if (!SelectPieces(cut, selection)) {
    return Fail("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", "ZEOTopologicalOperators");
  }
  ZEOMapOfPtrToPtr cutters;
  // Maps new vertices to the points that made them. ReportNewEnds uses this to tell an end at a
  // cut from one at a closure.
  cut->GetMapOfNewVertices(cutters);
  return BuildResult(*cut.GetResult(), selection, cutters);
}

HRESULT ZEOQDPolySplitWireTopExt::MakeSides(bool isMet) {
  // The state of an earlier run must go first: a null _Sides makes SelectPieces go by the order of
  // the cuts, and a _Sag of 0 says that the sides aren't taken from an approximate copy.
  _Sides.reset();
  _Sag = 0;
  if (_Kind == ByVertices || _Kind == ByWire) return S_OK;
  ZEOMathPlane plane;
  int orientation = 1;
  if (ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(&_Cutter, &plane, &orientation)) {
    // The side depends on the orientation of the face as well as on its plane, so a reversed face
    // turns the normal around.
    const ZEOMathDirection normal = orientation == -1 ? -plane.GetNormal() : plane.GetNormal();
    const ZEOMathPlane oriented(plane.GetOrigin(), normal);
    _Sides = std::make_unique<ZEOQDPolyCutterSide>(oriented, _Tolerance.GetResolution());
    return S_OK;
  }
  if (ZEOTopTools::IsAKVXPolyhedralTopology(&_Cutter)) {
    // A null result, also for a cutter with few faces, means that the whole cutter is used.
    const std::unique_ptr<ZEOQDPolyTemporaryBody> near = isMet && !_Support ? TakeFacesInReach() : nullptr;
    _Sides = std::make_unique<ZEOQDPolyCutterSide>(near ? *near->Get() : _Cutter, _Support);
    return S_OK;
  }
  constexpr double Coarse = 1e-3;  // relative to the size of the cutter
  // A cutter of size 200 starts with a sag of 0.2, which GetSideOfPiece refines when needed. On a
  // support it never refines, so the 0 asks for the finest copy at once.
  return MakeSidesOfExactCutter(_Support ? 0 : Coarse * GetSizeOfCutter());
}

// If the wires meet the cutter, none of their points is farther from it than the wires extend. So only the faces within
// that distance are used. Returns null if the cutter has few faces.
std::unique_ptr<ZEOQDPolyTemporaryBody> ZEOQDPolySplitWireTopExt::TakeFacesInReach() const {
  constexpr int ManyFaces = 100;
  const std::unique_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::NewToRead(_Cutter);
  ZEOMathBox place;
  if (!part || part->GetNbFaces() < ManyFaces || _Wire.GetBoundingBox(place) < 0) return nullptr;
  // The reach is the diagonal of the box. Wires in a box of 3 by 4 by 0 that touch the cutter
  // somewhere have no point farther than 5 from it. The resolution is added as a margin.
  place.Inflate((place.GetHigh() - place.GetLow()).Norm() + _Tolerance.GetResolution());
  part->SetPlace(place);
  part->CompleteShells();
  const ZEOQDPolyOrientedCells faces = part->CollectNearFaces();
  if (faces.Size() == 0) return nullptr;
  return std::make_unique<ZEOQDPolyTemporaryBody>(faces.cells, &faces.orientations, GetSoftwareConfiguration());
}

// Returns the longest side of the bounding box. If there is no box, the 0 leads to the smallest
// sag, which GetSideOfPiece then takes as the finest.
double ZEOQDPolySplitWireTopExt::GetSizeOfCutter() const {
  ZEOMathBox box;
  if (_Cutter.GetBoundingBox(box) < 0) return 0;
  return std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)});
}

HRESULT ZEOQDPolySplitWireTopExt::MakeSidesOfExactCutter(double sag) {
  // Half the resolution is the lower limit, also for a sag of 0. The value is stored because
  // GetSideOfPiece compares distances with it.
  _Sag = std::max(sag, 0.5 * _Tolerance.GetResolution());
  ZEOQDPolySubOperator convert(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreateConverterToPolyhedralBody(&_PolyFactory, topData, &_Cutter);
  });
  if (convert) convert->SetSag(_Sag);
  // Success codes other than S_OK count as failure here, unlike for the other sub-operators,
  // because the result is dereferenced next.
  if (RunSubOperator(convert, 80.0, 85.0) != S_OK) return E_FAIL;
  _Sides = std::make_unique<ZEOQDPolyCutterSide>(*convert.GetResult(), _Support);
  return S_OK;
}

// Just behind a cut, a point inside a round body may lie outside its polyhedral copy. So the farthest point decides on
// the side of a piece. If that is closer to the cutter than the error of the copy, a finer copy is made.
short ZEOQDPolySplitWireTopExt::GetSideOfPiece(const ZEOQDPolyOrientedCells& piece, bool fromEnd) {
  constexpr double Finer = 0.1, Finest = 1e-6;  // relative to the size; finer copies would take too long
  const ZEOListValZEOMathPoint points = ZEOQDPolyGetPointsAlong(piece.cells, piece.orientations);
  // With a support or without an approximate copy, refining can't help, so the first answer is
  // final.
  if (_Support || _Sag == 0) return _Sides->GetSideOfPiece(points, fromEnd);
  double distance;
  const short side = _Sides->GetSideOfFarthestPlace(points, distance);
  // With a size of 200 and a resolution of 0.001, the sag goes from 0.2 to 0.02, 0.002 and then
  // 0.0005, where the lower limit of half the resolution applies. That is below 0.001, so the
  // search stops even for a piece that runs along the cutter.
  const bool isFinest = _Sag <= std::max(_Tolerance.GetResolution(), Finest * GetSizeOfCutter());
  if (distance > _Sag || isFinest || MakeSidesOfExactCutter(Finer * _Sag) < 0) return side;
  // Measures the same piece again. The finer copy stays in _Sides, so later pieces profit from it,
  // too.
  return GetSideOfPiece(piece, fromEnd);
}

// Returns false if a closed wire is cut so that the ends of a piece lie on different sides. On a support, that happens
// if the wire leads around an end of the cutter, which then cuts it an odd number of times.
bool ZEOQDPolySplitWireTopExt::SelectPieces(const Disconnection& cut, Selection& selection) {
  ZEOListPtrZEODomain untouched;
  for (const auto& [domain, nbCuts, isCutAtStart, pieces] : ZEOQDPolyGetCutWires(*cut.operator->())) {
    if (nbCuts == 0) {
      untouched.Append(domain);
      continue;
    }
    const bool isClosed = static_cast<const ZEOWire*>(domain)->IsClosed();
    const bool stopsAtClosure = options.stopsAtClosure && _Kind != ByWire;
    // If the side changes at each cut, an odd number of cuts, such as 3, puts the first and the
    // last piece on different sides, although they join at the closure. If the result stops there,
    // they are separate and may differ.
    if (!_Sides && isClosed && nbCuts % 2 == 1 && !stopsAtClosure) return false;
    int sideAtClosure = 0;
    for (const auto& [edges, sideByOrder] : pieces) {
      int side = sideByOrder;
      if (_Sides) {
        // The first piece is recognized by its address, so the loops must bind to the pieces by
        // reference. With copies, the test would fail.
        const bool startsAtCut = isCutAtStart || &edges != &pieces.front().edges;
        // A piece is judged from an end at a cut: from its start, or from its end if it is the
        // first piece of a wire that isn't cut at its start.
        side = GetSideOfPiece(edges, !startsAtCut);
        if (!startsAtCut) {
          sideAtClosure = side;
        } else if (_Support && isClosed) {
          // Only the last piece can end without a cut. It runs on into the first piece, whose side
          // was stored in sideAtClosure when the loop began. If the wire stops at the closure, its
          // own side is stored instead, so the comparison below always succeeds.
          const bool endsAtCut = isCutAtStart || &edges != &pieces.back().edges;
          if (!endsAtCut && options.stopsAtClosure) sideAtClosure = side;
          // A piece between two cuts is judged again from its other end, and both answers must
          // agree.
          if (side != (endsAtCut ? GetSideOfPiece(edges, true) : sideAtClosure)) return false;
        }
      }
      if (side == options.side) {
        selection.edges.Append(edges);
      } else {
        selection.dropped.Append(edges.cells);
      }
    }
  }
  SelectWires(untouched, selection);
  return true;
}

namespace {

// Finds the images of the selected cells in the cut wires. Returns false if one of them was cut into several pieces.
bool FindImages(const ZEOListPtrZEOCell& cells, const ZEOKVXJournalList& journal, ZEOSetOfPtr& images) {
  for (ZEOCell* cell : cells) {
    const ZEOListPtrZEOGeometry lasts = journal.GetLasts(*cell);
    if (lasts.Size() > 1) return false;
    // The list counts from 1. A cell without an entry wasn't changed by the cut, so it stands for
    // itself.
    ZEOCell* image = lasts.Size() == 1 ? ZEOKVXCast<ZEOCell>(lasts[1]) : cell;
    images.Insert(image);
  }
  return true;
}

// The order matters: SelectPiecesByCells takes the maximum, so Kept must outrank Removed, and
// Removed must outrank Neutral.
enum Choice { Neutral, Removed, Kept };

// The first selected cell along the edges decides, unless `choice` is already set. Returns false for a vertex that is
// both to be removed and to be kept.
bool Choose(const ZEOQDPolyOrientedCells& edges, const ZEOSetOfPtr& toRemove, const ZEOSetOfPtr& toKeep,
            Choice& choice) {
  for (const ZEOCell* cell : edges.cells) {
    const auto* edge = static_cast<const ZEOEdge*>(cell);
    for (const ZEOCell* selected : {cell, static_cast<const ZEOCell*>(edge->GetStartVertex()),
                                    static_cast<const ZEOCell*>(edge->GetEndVertex())}) {
      // This test also ends the search once a cell has decided, so contradictions farther along
      // the piece go unnoticed.
      if (choice != Neutral) return true;
      const bool isRemoved = toRemove.Contains(selected), isKept = toKeep.Contains(selected);
      // An edge in both sets is no contradiction and counts as kept; only a vertex is refused.
      if (isRemoved && isKept && selected != cell) return false;
      if (isRemoved || isKept) choice = isKept ? Kept : Removed;
    }
  }
  return true;
}

}  // namespace

// If there are pieces to keep, selects only these, otherwise all that aren't to be removed. Selects nothing if the
// cells lie elsewhere.
bool ZEOQDPolySplitWireTopExt::SelectPiecesByCells(const Disconnection& cut, Selection& selection) const {
  ZEOSetOfPtr toRemove, toKeep;
  if (!FindImages(_FirstSelectedCells, *cut.GetJournal(), toRemove) ||
      !FindImages(_SecondSelectedCells, *cut.GetJournal(), toKeep)) {
    return false;
  }
  const std::vector<ZEOQDPolyCutWire> wires = ZEOQDPolyGetCutWires(*cut.operator->());
  // The pointers lead into `wires`, which must therefore stay unchanged until the selection is
  // done.
  std::vector<std::pair<const ZEOQDPolyOrientedCells*, std::size_t>> pieces;  // each with the position of its choice
  std::vector<Choice> choices;
  for (const ZEOQDPolyCutWire& wire : wires) {
    // If a closed wire isn't cut at its start, its last piece continues there.
    const bool goesOn = static_cast<const ZEOWire*>(wire.wire)->IsClosed() && wire.nbCuts > 0 && !wire.isCutAtStart;
    const std::size_t first = choices.size();
    for (const ZEOQDPolyCutWire::Piece& piece : wire.pieces) {
      // Both parts of a piece that runs across the closure share one choice. A closed wire with 2
      // cuts, none at its start, has 3 pieces with the positions 0, 1 and 0. The size test keeps a
      // lone piece from referring to a choice that doesn't exist yet.
      const bool isSameAsFirst = goesOn && &piece == &wire.pieces.back() && choices.size() > first;
      pieces.emplace_back(&piece.edges, isSameAsFirst ? first : choices.size());
      if (!isSameAsFirst) choices.push_back(Neutral);
    }
  }

  // A choice made in the first piece is already set when the last piece with the same position is
  // reached, so the first one wins.
  for (const auto& [edges, position] : pieces) {
    if (!Choose(*edges, toRemove, toKeep, choices[position])) return false;
  }
  const Choice highest = *std::ranges::max_element(choices);
  for (const auto& [edges, position] : pieces) {
    const Choice choice = choices[position];
    // Kept, Neutral, Removed keeps just the first piece, while Removed, Neutral keeps the second.
    // If all are Neutral, everything is dropped.
    if (highest == Kept ? choice == Kept : highest == Removed && choice == Neutral) {
      selection.edges.Append(*edges);
    } else {
      selection.dropped.Append(edges->cells);
    }
  }
  return true;
}

// Selects among wires without cuts.
void ZEOQDPolySplitWireTopExt::SelectWires(const ZEOListPtrZEODomain& wires, Selection& selection) {
  const bool hasSide = options.side == 1 || options.side == -1;
  // GetSideOfPiece needs _Sides, which MakeSides provides for these kinds. Wires that other
  // cutters don't touch are kept whole.
  const bool isBySide = hasSide && (_Kind == Clip || (_Kind == ByShell && options.keepsHalfSpace));
  for (ZEODomain* wire : wires) {
    short side = options.side;
    if (isBySide) {
      ZEOQDPolyOrientedCells edges;
      edges.Append(*wire);
      side = GetSideOfPiece(edges, false);
    }
    if (side == options.side) {
      selection.wires.Append(wire);
    } else {
      selection.dropped.Append(wire->GetCells(1));
    }
  }
}

HRESULT ZEOQDPolySplitWireTopExt::BuildResult(const ZEOBody& wires, const Selection& selection,
                                              const ZEOMapOfPtrToPtr& cutters) {
  // Receives the wires made from pieces. Only these can have new ends; wires that are kept whole
  // are added later and stay out of this list.
  ZEOListPtrZEODomain created;
  ZEOBody* result = nullptr;
  if (selection.edges.Size() > 0) {
    result = CreateBodyFromListOfCells(selection.edges, &created);
    if (!result) return E_FAIL;
  } else if (selection.wires.Size() > 0) {
    // CreateBodyFromListOfCells had no edges to work on, so the whole wires need an empty body to
    // go into.
    result = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Wire, &_PolyFactory);
  }
  for (ZEODomain* wire : selection.wires) result->AddDomain(*wire);
  // If nothing was selected, the operator has no result, yet the run succeeds and the deletions
  // are still reported.
  if (result) SetResult(result);

  ZEOKVXJournalList* journal = GetWorkingJournal();
  if (!journal) return S_OK;
  ReportNewEnds(created, cutters, *journal);
  ZEOListPtrZEOGeometry deleted(selection.dropped);
  for (ZEOCell* vertex : wires.GetCells(0)) {
    // Besides the dropped edges, only border vertices that the result no longer holds are
    // reported. Inner vertices of a dropped piece get no entry.
    if (vertex->IsOnBorder(wires) && !(result && result->IsHolding(*vertex))) deleted.Append(vertex);
  }
  if (deleted.Size() > 0) journal->ReportDeletion(deleted);
  return S_OK;
}

void ZEOQDPolySplitWireTopExt::ReportNewEnds(const ZEOListPtrZEODomain& created, const ZEOMapOfPtrToPtr& cutters,
                                             ZEOKVXJournalList& journal) const {
  for (const ZEODomain* domain : created) {
    const auto* wire = static_cast<const ZEOWire*>(domain);
    if (wire->IsClosed()) continue;
    // Vertices count from 0 and edges from 1. In a wire of 3 edges, the ends are the vertices 0
    // and 3, which lie on the edges 1 and 3, hence the maximum below.
    for (const int rank : {0, wire->GetNbEdges()}) {
      ZEOVertex* end = wire->GetVertex(rank);
      ZEOListPtrZEOGeometry ownEdge, sources;
      journal.FindFirsts(domain->GetCell(std::max(rank, 1)), ownEdge, ZEOKVXJournal::OrItself);
      if (auto* cutter = static_cast<ZEOVertex*>(cutters.Get(end))) {
        // A point from the intersection has entries that lead to the cells it came from, and those
        // become the sources of the end.
        if (journal.FindFirsts(cutter, sources) != S_OK) {
          // The end comes from a point of the caller, and from the edge that it cuts.
          sources = ownEdge;
          sources.Append(cutter);
        }
      } else if (options.stopsAtClosure) {
        // The end lies where a closed wire was closed, so it comes from the edge on the other side. Other wires may end
        // there, too.
        ZEOListPtrZEOCell edges;
        end->GetBoundedCells(_Wire, edges, 1);
        // The ring is the original wire that the own edge belongs to. If it closes between the
        // edges 4 and 1, an end on edge 1 gets edge 4 as its source, but no edge of another wire
        // that ends there.
        const ZEODomain* ring =
            ownEdge.Size() > 0 ? _Wire.GetSingleDomain(static_cast<const ZEOCell&>(*ownEdge[1])) : nullptr;
        for (ZEOCell* edge : edges) {
          if (ownEdge.Locate(edge) == 0 && _Wire.GetSingleDomain(*edge) == ring) sources.Append(edge);
        }
      }
      // An ordinary end of an open wire also comes this far if stopsAtClosure is set. It has no
      // edge on the other side, so it gets no entry.
      if (sources.Size() > 0) journal.ReportCreation(sources, end);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolySplitWireTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // ZEOLoadPolySplitWire finds the bodies by this order: the wire as the first changed input, the
  // cutter as the first read input and the support as the last one.
  AddInputBody(&_Wire, ZEOChangedInput);
  AddInputBody(&_Cutter, ZEOReadInput);
  AddSelectedCells();
  if (_Support) AddInputBody(_Support, ZEOReadInput);
}

// The kind isn't recorded. On loading, it follows from the presence of a support and the dimension
// of the cutter.
void ZEOQDPolySplitWireTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 2);
  record.Short("SideToKeep", options.side);
  DescribeSelectedCells(record);
  // The length is written only if a threshold was set, so an unset threshold stays distinct from
  // one of 0.
  if (record.Optional("SpecContactMode", options.contactThreshold)) {
    record.Length("ContactTol", *options.contactThreshold);
  }
  record.Boolean("StopAtClosure", options.stopsAtClosure);
  record.Boolean("SemiSpace", options.keepsHalfSpace, 2);
}

void ZEOQDPolySplitWireTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolySplitWire      ", GetSoftwareConfiguration());
  out << "  * Wire To Split = " << ZEOQDPolyNameAndTag{&_Wire}
      << "\n  * Cutting Body = " << ZEOQDPolyNameAndTag{&_Cutter} << "\n\n";
  if (_Support) out << "  * Support Body = " << ZEOQDPolyNameAndTag{_Support} << "\n";
  DumpSelectedCells(out);
  out << " Side to Keep for Wire to Split = ";
  ZEOQDPolyDumpSideToKeep(out, options.side);
  ZEOQDPolyDumpContactThreshold(out, options.contactThreshold, _Tolerance.GetResolution());
  out << " Split Closed Wire and Stop at Closure : " << ZEOQDPolyTrueFalse(options.stopsAtClosure)
      << "\n\n Keep Half Space Mode : " << ZEOQDPolyTrueFalse(options.keepsHalfSpace) << "\n\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolySplitWireTopOper)

using Oper = ZEOQDPolySplitWireTopOper;

// The setters only store values in the extension, which reads them during a run, so calls after
// the run don't change its result.
void Oper::SetContactThreshold(double threshold) { GetExtension().options.contactThreshold = threshold; }
void Oper::AuthorizeStopAtClosure(unsigned char on) { GetExtension().options.stopsAtClosure = on; }
void Oper::SetKeepHalfSpaceMode(unsigned char on) { GetExtension().options.keepsHalfSpace = on; }
void Oper::SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep) {
  GetExtension().SetSelectedCells(cellsToRemove, cellsToKeep);
}

namespace {

// Returns null without a wire or a cutter, since both are dereferenced for the extension. The
// support may be null.
Oper* Create(ZEOQDPolySplitWireTopExt::Kind kind, ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire,
             ZEOBody* cutter, ZEOBody* support, short side) {
  if (!wire || !cutter) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, kind, *wire, *cutter, support, side);
}

}  // namespace

Oper* ZEOCreatePolySplitWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire, ZEOBody* cutter,
                                    short side) {
  short dimension = 0;
  unsigned char isHomogeneous = 0;
  // A mixture of dimensions is refused because a single dimension has to decide on the kind of
  // cut.
  if (!cutter || cutter->GetHighestDimension(dimension, isHomogeneous) < 0 || !isHomogeneous) return nullptr;
  // The position is the dimension of the cutter, so the order must stay: a body of faces has
  // dimension 2 and leads to the cut by a shell, a volume has 3 and is used to clip.
  constexpr decltype(&ZEOCreatePolyClipWireTopOper) factories[] = {
      ZEOCreatePolySplitWireByVtxTopOper, ZEOCreatePolySplitWireByWireTopOper, ZEOCreatePolySplitWireByShellTopOper,
      ZEOCreatePolyClipWireTopOper};
  return dimension >= 0 && dimension <= 3 ? factories[dimension](factory, topData, wire, cutter, side) : nullptr;
}
// Doesn't ask for polyhedral bodies, as the creator for volumes doesn't either. MakeSides makes a
// polyhedral copy of an exact cutter when it needs the sides.
Oper* ZEOCreatePolySplitWireByShellTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire, ZEOBody* shell,
                                           short side) {
  return Create(ZEOQDPolySplitWireTopExt::ByShell, factory, topData, wire, shell, nullptr, side);
}
Oper* ZEOCreatePolyClipWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire, ZEOBody* volume,
                                   short side) {
  return Create(ZEOQDPolySplitWireTopExt::Clip, factory, topData, wire, volume, nullptr, side);
}
Oper* ZEOCreatePolySplitWireByVtxTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire, ZEOBody* vertices,
                                         short side) {
  if (!ZEOQDPolyArePolyhedral(wire) || !vertices || !vertices->IsHomogeneous(0)) return nullptr;
  return Create(ZEOQDPolySplitWireTopExt::ByVertices, factory, topData, wire, vertices, nullptr, side);
}
Oper* ZEOCreatePolySplitWireByWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire, ZEOBody* cutter,
                                          short side) {
  // One polyhedral body of the two is enough here, while a cut by vertices needs a polyhedral wire
  // and a cut on a support needs three polyhedral bodies.
  if (!ZEOQDPolyArePolyhedral(wire) && !ZEOQDPolyArePolyhedral(cutter)) return nullptr;
  return Create(ZEOQDPolySplitWireTopExt::ByWire, factory, topData, wire, cutter, nullptr, side);
}
Oper* ZEOCreatePolySplitWireOnSupportTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire,
                                             ZEOBody* cutter, ZEOBody* support, short side) {
  if (!ZEOQDPolyArePolyhedral(wire) || !ZEOQDPolyArePolyhedral(cutter) || !ZEOQDPolyArePolyhedral(support)) {
    return nullptr;
  }
  return Create(ZEOQDPolySplitWireTopExt::OnSupport, factory, topData, wire, cutter, support, side);
}

// The support is the last input, after the selected cells.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolySplitWire(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const int nbInputs = loader.GetReadInputs().Size();
  auto *wire = loader.GetChangedInput<ZEOBody>(1), *cutter = loader.GetReadInput<ZEOBody>(1),
       *support = nbInputs > 1 ? loader.GetReadInput<ZEOBody>(nbInputs) : nullptr;
  auto* loaded = support ? ZEOCreatePolySplitWireOnSupportTopOper(loader.GetFactory(), &loader.GetTopData(), wire,
                                                                  cutter, support, 0)
                         : ZEOCreatePolySplitWireTopOper(loader.GetFactory(), &loader.GetTopData(), wire, cutter, 0);
  if (loaded) loaded->GetPolyOperExtension().SetSelectedCells(loader.Select<ZEOCell>(loader.GetReadInputs()), {});
  return loader.Finish(loaded);
}
