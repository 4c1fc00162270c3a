/*
 * Builds one body of ribbon faces between the wires of two bodies, with an operator in front and
 * an extension class that does the work. The operator's setters store couples and options in the
 * extension, which a run then reads. A run pairs the wires, makes one builder for each pair,
 * completes the couplings, collects the faces of the builders in a body and, if wanted, checks it.
 * The pairs and builders stay in the extension afterwards, since the queries read their answers
 * from them, until Clear or another run drops them. Couples and options also go through a record,
 * from which the loading function at the end restores an operator.
 */
#include "public/ZEOQDPolyRibbonWireWireTopOper.h"

#include <algorithm>
#include <array>
#include <deque>
#include <fstream>
#include <unordered_map>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"
#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDPolyRibbonBuilder.h"
#include "extrusion/ZEOQDPolyStepOptions.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

using Variables = ZEOQDPolyVariables;

// Keeps the input apart from the results of a run. Of the members declared here, Clear drops the
// facing wires, the builders and the ends, while couples and options stay, so that a second
// attempt can start from the same input.
class ZEOQDPolyRibbonWireWireTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyRibbonWireWireTopExt, "PolyRibbonWireWire")

  ZEOQDPolyRibbonWireWireTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& reference,
                                ZEOBody& target, short relativeOrientation)
      : ZEOQDPolyOperTopExt(factory, topData), _Bodies{&reference, &target} {
    // The dump names 1 positive, -1 negative and 2 unknown.
    options.coupling.relativeOrientation = relativeOrientation;
  }

  int RunOperator() override;
  void Clear() override;
  void ManageVersioning() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 3; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

  // Takes over one reference on each argument.
  void AddCouple(ZEOQDPolyPointDataOnCell* reference, ZEOQDPolyPointDataOnCell* target) {
    _Couples.push_back({ZEORef(reference), ZEORef(target)});
  }

  const std::deque<ZEOQDPolyRibbonBuilder>& GetBuilders() const { return _Builders; }
  // Side 0 is the reference and side 1 the target, here as well as in _Bodies, in a couple and in
  // the option arrays with two entries.
  bool IsTouched(int side) const;
  long GetBoundaryEdges(int side, ZEOListPtrZEOCell& cells, ZEORawCollint* tags, short* sideOfRibbon) const;
  long GetSideEdges(bool isLast, ZEOListPtrZEOEdge& edges, ZEORawCollint* tags, short* side) const;
  ZEOEdge* GetSideEdge(const ZEOVertex& vertex, short& presence, short& end) const;

  ZEOQDPolyRibbonOptions options;

 private:
  // The end of a reference wire at which a vertex lies.
  struct End {
    // An index instead of a pointer, because the end is registered just before its builder is
    // added.
    std::size_t builder;
    bool isLast;
  };

  bool CanMatch() const;
  HRESULT PrepareCouples(const ZEOQDPolyCouplingOptions& coupling);
  HRESULT CompleteCouplings();
  ZEOBody* BuildRibbons(ZEOQDPolyWorkingObjects& made);
  bool IsPinched() const { return std::ranges::any_of(_Builders, &ZEOQDPolyRibbonBuilder::IsPinched); }
  // Returns whether the ribbon may be built again with gaps. Callers that keep the edges of the wires need all of them.
  bool CanRetryWithGaps() const {
    // If gaps were allowed from the start, a second attempt would have the same options as the
    // first one, so it is ruled out too.
    return !options.coupling.mayHaveGaps && !options.keepsUntouched[0] && !options.keepsUntouched[1];
  }
  ZEOBody* RebuildWithGaps(ZEOQDPolyWorkingObjects& made);
  static short GetEndMark(const ZEOQDPolyRibbonBuilder& builder, bool isLast);
  HRESULT FailWith(const char* messageId, const char* diagnostic, const char* advice, const char* trace);

  // Needs both the debug switch and a folder, as the captures build their file names from that
  // folder.
  bool CapturesData() const {
    return Variables::RibbonWireWire_DebugCoupling && Variables::RibbonWireWire_FolderToCaptureData;
  }
  void CaptureBody(const char* fileName, ZEOBody* body) const;
  void CaptureCouples() const;

  void ShowCouple(const ZEOQDPolyCellPoint& reference, const ZEOQDPolyCellPoint& target);

  // The constructor takes references, so neither pointer is null. The bodies are inputs and aren't
  // owned here.
  const std::array<ZEOBody*, 2> _Bodies;
  // A couple may lack one of its points. The loops over this list in this class test for that
  // before they use a point.
  std::vector<ZEOQDPolyCouple> _Couples;
  ZEOQDPolyWorkingObjects _Shown;  // lines between coupled points, for developers

  // The results of the last run.
  std::deque<ZEOQDPolyFacingWires> _FacingWires;  // one for each reference wire
  std::deque<ZEOQDPolyRibbonBuilder> _Builders;   // in the same order
  // Leads from the first and last vertex of a reference wire to its builder, for GetSideEdge.
  // Vertices of target wires aren't entered.
  std::unordered_map<const ZEOVertex*, End> _Ends;
};

using Ext = ZEOQDPolyRibbonWireWireTopExt;

// ---------------------------------------------------------------------------------------------------------------------
// The run

int Ext::RunOperator() {
  // Results of an earlier run have to go first. PrepareCouples appends its builders, and _Ends
  // keeps an entry that it already has, so old builders would otherwise answer for new wires.
  Clear();
  // The input is written before the first check, so that a run that fails leaves it behind as
  // well.
  if (CapturesData()) {
    CaptureCouples();
    CaptureBody("ribbonRefWire.poly", _Bodies[0]);
    CaptureBody("ribbonTargetWire.poly", _Bodies[1]);
  }
  const bool canMatch = CanMatch();
  if (!canMatch && Variables::RibbonWireWire_DebugCoupling) {
    ZEOKVXOutput::GetOut() << "Ribbon FAILED : invalid wires.\n";
  }
  // The order matters: wires that can't be laid out or counted against each other never reach
  // PrepareCouples.
  if (!canMatch || PrepareCouples(options.coupling) < 0) {
    return FailWith("QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243",
                    "Impossible to create pairs of ref->target wires. Invalid coupling.",
                    "Each wire must be linked to exactly one wire in the coupling.", "Ribbon FAILED in PrepareCouples");
  }
  // This is a step of its own so that the caller can tell the two failures apart: wires that don't
  // form pairs, and pairs whose coupling is too sparse to be completed.
  if (CompleteCouplings() < 0) {
    return FailWith("QDPolyInPolyRibbonWireWireInvalidCoupling_ERR_9241",
                    "The input coupling is not enough to compute a complete coupling.",
                    "Try to provide a better coupling.", "Ribbon FAILED in CompleteCoupling");
  }
  // Progress is reported as 5 before building, 25 after it and 60 after the first check. A
  // negative answer ends the run with E_FAIL, without a result and without an error set here.
  if (SetProgressionValue(5) < 0) return E_FAIL;
  // Holds the objects made during the run, including the result. The body leaves it only through
  // Release at the very end, so a return before that hands nothing to the caller.
  ZEOQDPolyWorkingObjects made;
  ZEOBody* result = BuildRibbons(made);
  // The second attempt replaces the first body even if it fails. It then gives null, and the run
  // ends with the error below instead of returning the pinched ribbon.
  if (result && IsPinched() && CanRetryWithGaps()) result = RebuildWithGaps(made);
  if (!result) {
    return FailWith("QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243", "There is nothing between some of their edges.",
                    nullptr, "Ribbon FAILED because of a missing face.");
  }
  if (CapturesData()) CaptureBody("ribbonResult.poly", result);
  if (SetProgressionValue(25) < 0) return E_FAIL;
  // Being pinched counts as an error only within this check. With the check switched off, a ribbon
  // that is still pinched after the second attempt becomes the result.
  if (options.finalAutoCheck && !Variables::RibbonWireWire_DisableFinalAutoCheck) {
    const bool isReady = IsResultZEOBodyReady(*result);
    if (SetProgressionValue(60) < 0) return E_FAIL;
    // The first check accepts faces that lie on each other, and both accept some faces that touch themselves.
    if (!isReady || IsPinched() || _ToolKit.IsSelfIntersecting(*result, 2)) {
      return FailWith("QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242", nullptr, nullptr,
                      "Ribbon FAILED because the result is selfIntersecting.");
    }
  }
  SetResult(made.Release(result));
  return S_OK;
}

// Builders are made from the facing wires, so they are dropped before them. Couples, options and
// the lines in _Shown aren't touched.
void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Builders.clear();
  _FacingWires.clear();
  _Ends.clear();
}

// Settles options.cut, on which the builders depend. A cut chosen by the caller wins over the
// version: without one, the newer level gives SmallerArea and an older one FromEnd, but
// CutAlongCommonDiagonals(0) gives FromEnd at both.
void Ext::ManageVersioning() {
  ZEOQDPolyOperTopExt::ManageVersioning();
  const bool takesSmallerArea =
      CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyRibbon_MinConvexityMode, Variables::QDPolyRibbon_MinConvexityMode);
  options.cut =
      options.commonCut.value_or(takesSmallerArea ? ZEOQDPolyRibbonCut::SmallerArea : ZEOQDPolyRibbonCut::FromEnd);
}

// Sets the pending error and returns E_FAIL, so that a caller can return the call itself. The
// request text is the same for all failures, while a null diagnostic or advice is left out. The
// trace is printed only when couplings are debugged.
HRESULT Ext::FailWith(const char* messageId, const char* diagnostic, const char* advice, const char* trace) {
  if (Variables::RibbonWireWire_DebugCoupling) ZEOKVXOutput::GetOut() << trace << "\n";
  auto* error = new ZEOTopOpInError(messageId, "QDPolyOperators");
  error->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage("QDPolyOperators", "QDPolyInPolyRibbonWireWire_ERR_9290"));
  if (diagnostic) error->SetNLSDiagnosticParams(diagnostic);
  if (advice) error->SetNLSAdviceParams(advice);
  SetPendingError(error);
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Wires that face each other

// Returns whether both bodies have the same number of wires, and nothing else.
bool Ext::CanMatch() const {
  const auto canLayOut = [](const ZEOWire* wire) { return ZEOQDPolyWireLayout::CanLayOut(*wire); };
  int nbWires[2];
  for (const int side : {0, 1}) {
    const ZEOListPtrZEOWire wires = ZEOQDPolyFacingWires::GetWires(*_Bodies[side]);
    // The layout of a wire is tested before anything is built from it. One unsuitable wire rejects
    // both bodies.
    if (!_Bodies[side]->IsHomogeneous(1) || !std::ranges::all_of(wires, canLayOut)) return false;
    nbWires[side] = wires.Size();
  }
  // Two bodies without wires would have equal counts, so zero is excluded: 2 and 2 match, while 0
  // and 0 or 1 and 2 don't.
  return nbWires[0] > 0 && nbWires[0] == nbWires[1];
}

// Expects empty result members, as after Clear. Find fills _FacingWires, and each pair then gets
// its builder in the same order, so that an index means the same in both lists.
HRESULT Ext::PrepareCouples(const ZEOQDPolyCouplingOptions& coupling) {
  if (ZEOQDPolyFacingWires::Find(*_Bodies[0], *_Bodies[1], _Couples, coupling, _FacingWires) < 0) return E_FAIL;
  for (const ZEOQDPolyFacingWires& wires : _FacingWires) {
    const ZEOWire& reference = wires.GetWire(0);
    // The size before the builder is added is the index it will get. If a wire ends at the vertex
    // where it starts, the second try_emplace changes nothing, and the vertex counts as the start.
    // Likewise, a vertex shared by two wires stays with the earlier one.
    _Ends.try_emplace(reference.GetVertex(0), End{_Builders.size(), false});
    _Ends.try_emplace(reference.GetVertex(reference.GetNbEdges()), End{_Builders.size(), true});
    // The coupling of these wires is completed only later, and ComputeRibbon doesn't receive them
    // again. The builder therefore depends on this very element, which keeps its address because
    // adding to the end of a deque doesn't move the others.
    _Builders.emplace_back(_PolyFactory, GetSoftwareConfiguration(), wires, options);
  }
  return S_OK;
}

// Has to run between PrepareCouples, which finds the pairs, and BuildRibbons. It stops at the
// first pair that can't be completed.
HRESULT Ext::CompleteCouplings() {
  for (ZEOQDPolyFacingWires& wires : _FacingWires) {
    if (wires.CompleteCoupling() < 0) return E_FAIL;
  }
  return S_OK;
}

// The builders append to one common list, so several pairs of wires still give a single body. If
// one builder fails, the later ones aren't asked and there is no body at all.
ZEOBody* Ext::BuildRibbons(ZEOQDPolyWorkingObjects& made) {
  ZEOListPtrZEOCell cells;
  for (ZEOQDPolyRibbonBuilder& builder : _Builders) {
    if (builder.ComputeRibbon(GetWorkingJournal(), made, cells) < 0) return nullptr;
  }
  return made.Add(CreateBodyFromListOfCells(cells));
}

// A leg that leads from one wire to the other may have the same face on both sides, which is pinched there. With a gap,
// it has none.
ZEOBody* Ext::RebuildWithGaps(ZEOQDPolyWorkingObjects& made) {
  // Drops the pairs and builders of the first attempt, as PrepareCouples is about to fill the same
  // members again. The first body isn't affected, since it is held in made.
  Clear();
  // Gaps are allowed in a copy only. The options keep what the caller asked for, so the next run
  // tries without gaps first.
  ZEOQDPolyCouplingOptions coupling = options.coupling;
  coupling.mayHaveGaps = true;
  return PrepareCouples(coupling) >= 0 && CompleteCouplings() >= 0 ? BuildRibbons(made) : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries after a run

bool Ext::IsTouched(int side) const {
  // Without a run there are no builders, and the answer is false.
  return std::ranges::any_of(_Builders, [=](const auto& builder) { return builder.IsTouched(side); });
}

// Empties the lists and refills them from the builders, in the order of the reference wires. The
// side is 1 for the reference and -1 for the target, whatever the builders contain. Tags and side
// may be null if the caller doesn't need them.
long Ext::GetBoundaryEdges(int side, ZEOListPtrZEOCell& cells, ZEORawCollint* tags, short* sideOfRibbon) const {
  cells.RemoveAll();
  if (tags) tags->RemoveAll();
  if (sideOfRibbon) *sideOfRibbon = side == 0 ? 1 : -1;
  for (const ZEOQDPolyRibbonBuilder& builder : _Builders) builder.GetRibbonBoundaryEdges(side, cells, tags);
  return S_OK;
}

// Tells how an end of a ribbon is bounded: 2 if it has no edge, 0 if both ends have the same edge,
// otherwise -1 for the start and 1 for the end.
short Ext::GetEndMark(const ZEOQDPolyRibbonBuilder& builder, bool isLast) {
  const ZEOEdge *first = builder.GetSideEdge(false), *last = builder.GetSideEdge(true);
  if (!(isLast ? last : first)) return 2;
  return first == last ? 0 : isLast ? 1 : -1;
}

// Collects the edges at one end of the ribbons. The mark of the first edge found is returned as
// the side, and the tags compare the others with it: marks -1, 0, -1 give the side -1 and the tags
// 1, -1, 1. Without an edge, the side is 2.
long Ext::GetSideEdges(bool isLast, ZEOListPtrZEOEdge& edges, ZEORawCollint* tags, short* side) const {
  edges.RemoveAll();
  if (tags) tags->RemoveAll();
  short first = 2;
  for (const ZEOQDPolyRibbonBuilder& builder : _Builders) {
    const short mark = GetEndMark(builder, isLast);
    // A ribbon without an edge here is skipped in both lists, so that edges and tags keep the same
    // ranks.
    if (mark == 2) continue;
    if (first == 2) first = mark;
    edges.Append(builder.GetSideEdge(isLast));
    if (tags) tags->Append(mark == first ? 1 : -1);
  }
  if (side) *side = first;
  return S_OK;
}

// Both answers start as 2, which stands for none, and remain so for a vertex that isn't at the end
// of a reference wire. A start vertex with an edge of its own gives presence 1 and end -1; if both
// ends share the edge, the end is 0.
ZEOEdge* Ext::GetSideEdge(const ZEOVertex& vertex, short& presence, short& end) const {
  presence = end = 2;
  const auto found = _Ends.find(&vertex);
  if (found == _Ends.end() || found->second.builder >= _Builders.size()) return nullptr;
  const ZEOQDPolyRibbonBuilder& builder = _Builders[found->second.builder];
  ZEOEdge* edge = builder.GetSideEdge(found->second.isLast);
  if (edge) presence = 1;
  end = GetEndMark(builder, found->second.isLast);
  return edge;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  // The bodies have to come first, reference before target, because loading asks for them as
  // inputs 1 and 2.
  for (ZEOBody* body : _Bodies) AddInputBody(body, ZEOReadInput);
  // The cells that carry coupled points are inputs as well, since a run reads them. They are
  // listed for the whole reference side first, then for the target side.
  ZEOListPtrZEOIKVXObject supports;
  for (const int side : {0, 1}) {
    for (const ZEOQDPolyCouple& couple : _Couples) {
      if (couple[side]) supports.Append(&couple[side]->GetCell());
    }
  }
  if (supports.Size() > 0) AddInputObjects(supports, ZEOReadInput);
}

// Couples without one of their points are left out.
void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  // The same statements write and read, so both directions meet the fields in the same order.
  // Moving a field changes the record.
  record.Short("CouplingRelativeOri", options.coupling.relativeOrientation);
  record.Boolean("_TopologicalCoupling", options.coupling.topologicalCoupling);
  record.Boolean("_SkeletonMode", options.skeletonMode);
  record.Boolean("_FinalAutoCheckMode", options.finalAutoCheck);
  record.Boolean("_KeepUntouchedRefBoundaries", options.keepsUntouched[0]);
  record.Boolean("_KeepUntouchedTargetBoundaries", options.keepsUntouched[1]);
  record.Long("_AdditionalJournalInfoOnRef", options.journalInfos[0]);
  record.Long("_AdditionalJournalInfoOnTarget", options.journalInfos[1]);
  record.Long("_AdditionalJournalInfoOnSideEdges", options.journalInfos[2], 2);
  record.Long("_AdditionalJournalInfoOnRibbonFaces", options.journalInfos[3], 2);
  // The length follows only if there is one, which also makes it valid to dereference the optional
  // value.
  if (record.Optional("MaxDistShiftIsSet", options.coupling.maxShift, 3)) {
    record.Length("MaxDistEdgePointParamShift", *options.coupling.maxShift, 3);
  }
  // Incomplete couples are sorted out before the count is recorded, as the count has to match what
  // follows: of 5 couples with one lacking its target, 4 are announced and written. On reading,
  // the recorded number takes the place of the count.
  std::vector<ZEOQDPolyCouple> complete;
  for (const ZEOQDPolyCouple& couple : _Couples) {
    if (couple[0] && couple[1]) complete.push_back(couple);
  }
  int count = static_cast<int>(complete.size());
  record.Count("NbInputCouplingElements", count);
  // The test for soundness ends the loop at the first failure, even if the count promises more
  // couples.
  for (int k = 0; k < count && record.IsSound(); ++k) {
    if (record.IsReading()) {
      // The reference is read in a statement of its own because C++ doesn't fix the order in which
      // arguments are evaluated. With both calls in one argument list, the target could be read
      // first.
      ZEOQDPolyPointDataOnCell* const reference = ZEOQDPolyPointDataOnCell::Unstream(record);
      AddCouple(reference, ZEOQDPolyPointDataOnCell::Unstream(record));
    } else {
      for (const auto& point : complete[k]) point->Stream(record);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Dump and captures

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "#     ZEOQDPolyRibbonWireWire       ", GetSoftwareConfiguration());
  out << "  * Ref Wire Body  = " << ZEOQDPolyNameAndTag{_Bodies[0]}
      << "\n  Target Wire Body  = " << ZEOQDPolyNameAndTag{_Bodies[1]} << "\n\n";
  const short orientation = options.coupling.relativeOrientation;
  out << (orientation == 1    ? "  POSITIVE"
          : orientation == -1 ? "  NEGATIVE"
          : orientation == 2  ? "  UNKNOWN"
                              : "  UNEXPECTED")
      << " relative orientation between the 2 coupled bodies\n";
  const char* const names[] = {"reference", "target"};
  for (const int side : {0, 1}) {
    out << "\n";
    if (options.keepsUntouched[side]) {
      out << " Keep Untouched " << names[side] << " Boundaries = " << kvxsetw(6) << 1 << "\n";
    } else {
      out << " Force the duplication of " << names[side] << " boundary cells (default behavior)\n";
    }
  }
  for (const int side : {0, 1}) {
    out << "\n Additional Journal Info on " << names[side] << " Boundaries = " << kvxsetw(1)
        << options.journalInfos[side] << "\n";
  }
  out << "\n Implicit Coupling Behaviour = "
      << (options.coupling.topologicalCoupling ? " TOPOLOGICAL (specified by the client) " : " PARAMETRIC (default) ")
      << "\n";
  if (options.skeletonMode) out << "\n *** Skeleton Mode has been demanded *** \n";
  if (options.coupling.maxShift) {
    out << "\n MAX DISTANCE for Edge-Parameters SHIFTING is set : " << *options.coupling.maxShift << "\n";
  }
  out << "\n  Number of input coupling elements = " << kvxsetw(2) << static_cast<int>(_Couples.size());
  int rank = 0;
  for (const auto& [reference, target] : _Couples) {
    out << "\n Coupling[" << kvxsetw(2) << ++rank << " ] : ";
    // The rank has been printed by then, so an incomplete couple still takes its number, and the
    // numbers match the places in the list.
    if (!reference || !target) continue;
    if (reference->SafeCastToCellPoint() && target->SafeCastToCellPoint()) {
      out << "SetCouplingPoints(";
      // At a raised debug level, a dump also draws a line for each such couple, in addition to the
      // text.
      if (Variables::ZEOQDPolyRibbonWireWire_DbgLevel > 0) {
        ShowCouple(*reference->SafeCastToCellPoint(), *target->SafeCastToCellPoint());
      }
    }
    if (reference->SafeCastToSetOfEdgePoints() && target->SafeCastToSetOfEdgePoints()) out << "SetCouplingCurves(";
    reference->Dump(out);
    out << ",";
    target->Dump(out);
    out << ")";
  }
  out << "\n";
}

// Draws nothing if one of the points has no position. The line is kept in a member, so it doesn't
// end with this call.
void Ext::ShowCouple(const ZEOQDPolyCellPoint& reference, const ZEOQDPolyCellPoint& target) {
  ZEOMathPoint from, to;
  if (!reference.GetMathPoint(from) || !target.GetMathPoint(to)) return;
  ZEOLine* line = _Shown.Add(_PolyFactory.CreateLine(from, to));
  ZEOKVXDebug::PutColor(line, 15, 5, 5);
  ZEOKVXDebug::Show(line);
}

void Ext::CaptureBody(const char* fileName, ZEOBody* body) const {
  ZEOQDPolyBodyDebugUtilities::SaveBodyPHIntoPolyFile(Variables::RibbonWireWire_FolderToCaptureData, fileName, body,
                                                      GetSoftwareConfiguration());
}

namespace {

// Returns one position for a point on a cell, or one for each parameter on an edge. Positions that
// can't be evaluated are left out, so the result may be shorter than the input, and the caller has
// to compare sizes before it pairs them.
std::vector<ZEOMathPoint> GetPlaces(ZEOQDPolyPointDataOnCell& points) {
  std::vector<ZEOMathPoint> places;
  ZEOMathPoint place;
  if (const ZEOQDPolyCellPoint* point = points.SafeCastToCellPoint()) {
    if (point->GetMathPoint(place)) places.push_back(place);
    return places;
  }
  ZEOListValZEOCrvParam params;
  const ZEOEdge* edge = points.GetEdgeSupport(&params);
  for (const ZEOCrvParam& param : params) {
    if (edge->GetPolyCurve() && edge->GetPolyCurve()->EvalPoint(param, place) == S_OK) places.push_back(place);
  }
  return places;
}

}  // namespace

// Writes a thin triangle for each two coupled points.
void Ext::CaptureCouples() const {
  // The file name is appended directly, so the folder has to end with a separator.
  std::ofstream file(std::string(Variables::RibbonWireWire_FolderToCaptureData) + "ribbonInputCoupling.obj");
  // The OBJ format counts vertices from 1 through the whole file. The first pair uses 1, 2 and 3,
  // the next one 4, 5 and 6, also across couples. Skipped couples write no vertices and don't
  // advance the number.
  int vertex = 1;
  for (const auto& [reference, target] : _Couples) {
    if (!reference || !target) {
      ZEOKVXOutput::GetOut() << "WARNING : a PDC is NULL in the RibbonWireWire\n";
      continue;
    }
    const std::vector<ZEOMathPoint> from = GetPlaces(*reference), to = GetPlaces(*target);
    // Points are paired by rank, which means nothing if one side has more of them.
    if (from.size() != to.size()) {
      ZEOKVXOutput::GetOut() << "WARNING in debug : the size of two coupled set of points are different.\n";
      continue;
    }
    for (std::size_t k = 0; k < from.size(); ++k, vertex += 3) {
      // The third corner is the middle of the other two, as a face needs three vertices. From (0,
      // 0, 0) to (2, 0, 0) it is (1, 0, 0), so the triangle has no width and appears as a line.
      for (const ZEOMathPoint& point : {from[k], to[k], 0.5 * from[k] + 0.5 * to[k]}) {
        file << "v " << point.GetX() << " " << point.GetY() << " " << point.GetZ() << "\n";
      }
      file << "f " << vertex << " " << vertex + 1 << " " << vertex + 2 << "\n";
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyRibbonWireWireTopOper)

using Oper = ZEOQDPolyRibbonWireWireTopOper;

// Each new point starts with a reference that AddCouple takes over, so these overloads have
// nothing to release.
void Oper::SetCouplingPoints(ZEOVertex& ref, ZEOVertex& target) {
  GetExtension().AddCouple(new ZEOQDPolyVertexPoint(ref), new ZEOQDPolyVertexPoint(target));
}
void Oper::SetCouplingPoints(ZEOEdge& refEdge, const ZEOCrvParam& refParam, ZEOVertex& target) {
  GetExtension().AddCouple(new ZEOQDPolyEdgePointParameter(refEdge, refParam), new ZEOQDPolyVertexPoint(target));
}
void Oper::SetCouplingPoints(ZEOEdge& refEdge, int refIndex, ZEOVertex& target) {
  GetExtension().AddCouple(new ZEOQDPolyEdgePointPosition(refEdge, refIndex), new ZEOQDPolyVertexPoint(target));
}
void Oper::SetCouplingPoints(ZEOVertex& ref, ZEOEdge& targetEdge, const ZEOCrvParam& targetParam) {
  GetExtension().AddCouple(new ZEOQDPolyVertexPoint(ref), new ZEOQDPolyEdgePointParameter(targetEdge, targetParam));
}
void Oper::SetCouplingPoints(ZEOVertex& ref, ZEOEdge& targetEdge, int targetIndex) {
  GetExtension().AddCouple(new ZEOQDPolyVertexPoint(ref), new ZEOQDPolyEdgePointPosition(targetEdge, targetIndex));
}
void Oper::SetCouplingPoints(ZEOQDPolyPointDataOnCell* ref, ZEOQDPolyPointDataOnCell* target) {
  // These points belong to the caller. Share adds a reference to each and Detach passes it on to
  // AddCouple, which leaves the caller's own references as they were.
  GetExtension().AddCouple(ZEORef<ZEOQDPolyPointDataOnCell>::Share(ref).Detach(),
                           ZEORef<ZEOQDPolyPointDataOnCell>::Share(target).Detach());
}
void Oper::SetCouplingCurves(ZEOQDPolySetOfEdgePoints& ref, ZEOQDPolySetOfEdgePoints& target) {
  SetCouplingPoints(&ref, &target);
}
void Oper::SetCouplingCurves(ZEOEdge& refEdge, ZEOEdge& targetEdge, const ZEOListValZEOCrvParam& refParams,
                             const ZEOListValZEOCrvParam& targetParams) {
  // The two lists are coupled by rank, the first parameter with the first one, so they should have
  // the same length.
  GetExtension().AddCouple(new ZEOQDPolySetOfEdgePtParameters(refEdge, refParams),
                           new ZEOQDPolySetOfEdgePtParameters(targetEdge, targetParams));
}
void Oper::SetCouplingCurves(ZEOEdge& refEdge, ZEOEdge& targetEdge, const ZEORawCollint& refIndices,
                             const ZEORawCollint& targetIndices) {
  GetExtension().AddCouple(new ZEOQDPolySetOfEdgePtPositions(refEdge, refIndices),
                           new ZEOQDPolySetOfEdgePtPositions(targetEdge, targetIndices));
}

// Until this is called, the limit stays empty, which the record and the dump treat as not set.
void Oper::SetMaxDistForEdgePointParamShift(const double& distance) {
  GetExtension().options.coupling.maxShift = distance;
}
void Oper::EnableTopologicalCouplingMode() { GetExtension().options.coupling.topologicalCoupling = true; }
void Oper::EnableSkeletonMode() { GetExtension().options.skeletonMode = true; }
void Oper::KeepToRefVertices() { GetExtension().options.coupling.verticesOnly[0] = true; }
void Oper::KeepToTargetVertices() { GetExtension().options.coupling.verticesOnly[1] = true; }
// Allows gaps in the first attempt already, which also rules out a second one.
void ZEOQDPolyAllowGaps(Oper& ribbon) {
  static_cast<Ext&>(ribbon.GetPolyOperExtension()).options.coupling.mayHaveGaps = true;
}
// Only stores the wish. ManageVersioning turns it into the cut that is used, so it has to be set
// before that.
void Oper::CutAlongCommonDiagonals(unsigned char fromStart) {
  GetExtension().options.commonCut = fromStart ? ZEOQDPolyRibbonCut::FromStart : ZEOQDPolyRibbonCut::FromEnd;
}
void Oper::DisableFinalAutoCheck() { GetExtension().options.finalAutoCheck = false; }
// Keeping the edges of either side also prevents the second attempt with gaps, so a pinched ribbon
// then fails the final check.
void Oper::DoKeepUntouchedRefBoundaries() { GetExtension().options.keepsUntouched[0] = true; }
void Oper::DoKeepUntouchedTargetBoundaries() { GetExtension().options.keepsUntouched[1] = true; }
// The four numbers share one array: 0 for the reference boundary, 1 for the target boundary, 2 for
// the side edges and 3 for the faces. The record uses the same places.
void Oper::AddInformationToBoundariesFromRef(int number) { GetExtension().options.journalInfos[0] = number; }
void Oper::AddInformationToBoundariesFromTarget(int number) { GetExtension().options.journalInfos[1] = number; }
void Oper::AddInformationToSideBoundaries(int number) { GetExtension().options.journalInfos[2] = number; }
void Oper::AddInformationToRibbonFaces(int number) { GetExtension().options.journalInfos[3] = number; }

unsigned char Oper::GetTouchedStatusForRefWireBody() const { return GetExtension().IsTouched(0); }
unsigned char Oper::GetTouchedStatusForTargetWireBody() const { return GetExtension().IsTouched(1); }
void Oper::GetRibbonFacesWithOriginCells(ZEOListPtrZEOFace& faces, ZEOListPtrZEOCell& refCells,
                                         ZEOListPtrZEOCell& targetCells) const {
  // The builders receive the same three lists one after the other, so they are emptied once,
  // before the loop.
  faces.RemoveAll();
  refCells.RemoveAll();
  targetCells.RemoveAll();
  for (const auto& builder : GetExtension().GetBuilders()) builder.GetResults(faces, refCells, targetCells);
}
long Oper::GetRibbonBoundaryEdgesFromRefWireBody(ZEOListPtrZEOCell& cells, ZEORawCollint* tags, short* side) const {
  return GetExtension().GetBoundaryEdges(0, cells, tags, side);
}
long Oper::GetRibbonBoundaryEdgesFromTargetWireBody(ZEOListPtrZEOCell& cells, ZEORawCollint* tags, short* side) const {
  return GetExtension().GetBoundaryEdges(1, cells, tags, side);
}
long Oper::GetRibbonBoundaryEdgesFromStartRefWireVtx(ZEOListPtrZEOEdge& edges, ZEORawCollint* tags, short* side) const {
  return GetExtension().GetSideEdges(false, edges, tags, side);
}
long Oper::GetRibbonBoundaryEdgesFromEndRefWireVtx(ZEOListPtrZEOEdge& edges, ZEORawCollint* tags, short* side) const {
  return GetExtension().GetSideEdges(true, edges, tags, side);
}
ZEOEdge* Oper::GetRibbonBoundaryEdgeFromRefWireVertex(ZEOVertex& vertex, short* presence, short* end) const {
  // The extension writes both answers through references, while a caller may pass null here. Local
  // values bridge the two.
  short answers[2];
  ZEOEdge* edge = GetExtension().GetSideEdge(vertex, answers[0], answers[1]);
  if (presence) *presence = answers[0];
  if (end) *end = answers[1];
  return edge;
}

ZEOQDPolyRibbonWireWireTopOper* ZEOCreatePolyRibbonWireWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody* referenceWireBody, ZEOBody* targetWireBody,
                                                                   short relativeOrientation) {
  // Gives null instead of an operator if the bodies don't pass this test, so callers have to
  // expect it.
  if (!ZEOQDPolyArePolyhedral(referenceWireBody, targetWireBody)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyRibbonWireWireTopOper>(factory, topData, *referenceWireBody,
                                                                    *targetWireBody, relativeOrientation);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyRibbonWireWire(ZEOKVXStream& stream, short level,
                                                                       short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* reference = loader.GetReadInput<ZEOBody>(1);
  auto* target = loader.GetReadInput<ZEOBody>(2);
  // The orientation 1 is just a starting value, which DescribeRecord replaces when it reads the
  // record.
  return loader.Finish(
      ZEOCreatePolyRibbonWireWireTopOper(loader.GetFactory(), &loader.GetTopData(), reference, target, 1));
}
