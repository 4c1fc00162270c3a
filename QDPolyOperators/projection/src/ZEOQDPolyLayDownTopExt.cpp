/*
 * Runs the part of laying a wire or point body down that doesn't depend on the kind of support.
 * RunOperator first settles the short cases, an empty body and one that already lies on the
 * support. It then gets a body to work on: a converted one, a copy, or the caller's own. The
 * virtual LayDownWires and LayDownVertex do the geometry on that body. Diagnostic, analysis and
 * coverage change together through SetOutcome, and Clear resets them, so a run that stops early
 * reports that nothing was laid.
 */
#include "ZEOQDPolyLayDownTopExt.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOMathStream.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOConverterToPolyhedralBody.h"

// The version comes first, because the default below depends on it. It is also kept in
// recordVersion, which the loader needs to decide whether it can compare the options with the
// inputs.
void ZEOQDPolyLayDownOptions::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 2);
  recordVersion = record.GetVersion();
  // A version 1 record has no journal type, so it gets Modification here instead of the Creation
  // that new options start with.
  if (recordVersion < 2) journalType = ZEOKVXJournal::Modification;
  record.Short("ClientSpecTol", hasClientTolerance);
  record.Length("OverlayTolerance", tolerance);
  record.Short("DuplicateCells", duplicatesCells);
  record.Boolean("SimplifMode", simplifiesCells, 2);
  record.Short("JournalType", journalType, 2);
}

ZEOQDPolyLayDownTopExt::ZEOQDPolyLayDownTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                               ZEOBody& support)
    : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Support(support) {
  // This is the default until SetTolerance replaces it.
  options.tolerance = _Tolerance.GetResolution();
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyLayDownTopExt::RunOperator() {
  // By default this is Clear, which sets NoLayDown and EmptyResult. The returns below that set no
  // outcome rely on it.
  PrepareRun();
  const ZEOListPtrZEOCell cells = _Body.GetCells();
  // An empty body must leave here, because all_of is true for an empty list and would report the
  // body as lying on the support.
  if (cells.Size() == 0) return S_OK;
  if (std::all_of(cells.begin(), cells.end(), [&](const ZEOCell* cell) { return cell->IsLyingOn(_Support); })) {
    SetOutcome(BodyIsLyingOn, AlreadyLyingOn, true);
    const auto keep = [](ZEOKVXJournalList& journal, ZEOCell& cell) { journal.ReportKeeping(&cell); };
    if (options.duplicatesCells && GetWorkingJournal()) ReportCells(keep);
    // The result is the caller's own body, even if duplication was asked for.
    SetResult(&_Body);
    return S_OK;
  }

  ZEOQDPolyWorkingObjects working;
  bool isLaid = false;
  ZEOBody* prepared = PrepareBody(cells, isLaid);
  // A failed preparation isn't an error of the run: there is no result, and the outcome stays
  // NoLayDown.
  if (!prepared) return S_OK;
  // The caller's body must not get among the working objects, so only a converted or duplicated
  // body is added.
  if (IsCopy(*prepared)) working.Add(prepared);
  const ZEOListPtrZEODomain wires = _Body.GetDomains(1);
  // A body with at least one wire goes to LayDownWires as a whole, including its lone points.
  // LayDownPoints handles bodies without wires.
  ZEOBody* result = isLaid ? prepared : wires.Size() > 0 ? LayDownWires(*prepared) : LayDownPoints(*prepared);
  if (!result) SetOutcome(NoLayDown, EmptyResult, false);
  SetResult(working.Release(result));
  return S_OK;
}

// The outcome is reset too, so that the getters don't report that of an earlier run. The options
// stay as they are.
void ZEOQDPolyLayDownTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  SetOutcome(NoLayDown, EmptyResult, false);
}

void ZEOQDPolyLayDownTopExt::SetOutcome(ZEOLayDownDiagnostic diagnostic, ZEOLayDownAnalysis analysis,
                                        bool isFullyCovering) {
  _Diagnostic = diagnostic;
  _Analysis = analysis;
  _IsFullyCovering = isFullyCovering;
}

void ZEOQDPolyLayDownTopExt::ManageVersioning() {
  ZEOQDPolyOperTopExt::ManageVersioning();
  // Every journal type other than Creation counts as a modification. The versioning level matters
  // for creation journals only.
  _JournalMode = options.journalType != ZEOKVXJournal::Creation ? ModificationJournal
                 : CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyLayDown_AdvancedCreationJournal)
                     ? AdvancedCreationJournal
                     : CreationJournal;
}

// ---------------------------------------------------------------------------------------------------------------------
// The working body

// Returns null on failure. If all cells of a polyhedral body belong to the support, its copy already lies on it. It
// isn't enough that the vertices do, because a wire may run anywhere between them.
ZEOBody* ZEOQDPolyLayDownTopExt::PrepareBody(const ZEOListPtrZEOCell& cells, bool& isLaid) {
  // isLaid stays false for an exact body, so its converted cells still go through the laying down.
  if (ZEOTopTools::IsAKVXExactTopology(&_Body)) return ConvertBody();
  isLaid = std::ranges::all_of(
      cells, [&](const ZEOCell* cell) { return cell->GetBoundedTopObjects(&_Support, nullptr, nullptr, 0) > 0; });
  // A body that is already laid is copied even without duplication. Otherwise, without
  // duplication, the caller's cells themselves are laid down, which is why the body is then
  // declared as a changed input.
  return isLaid || options.duplicatesCells ? DuplicateBody(cells, isLaid) : &_Body;
}

ZEOBody* ZEOQDPolyLayDownTopExt::ConvertBody() {
  ZEOQDPolySubOperator converter(ZEOTopData(GetSoftwareConfiguration(), GetWorkingJournal()), [&](ZEOTopData* topData) {
    return ZEOCreateConverterToPolyhedralBody(&_PolyFactory, topData, &_Body);
  });
  if (!converter) return nullptr;
  converter->SetJournalType(static_cast<ZEOKVXJournal::Type>(options.journalType));
  ZEOKVXJournalList* tracked = GetCellTrackerWorkingJournal();
  // Tracking must be on before the run, so that there is a journal to copy into the tracker's
  // afterwards.
  if (tracked) converter->EnableCellTracker();
  const HRESULT code = RunSubOperator(converter, 0, 50);
  // Any code but S_OK counts as a failure, even a positive one such as S_FALSE.
  if (code != S_OK) return nullptr;
  if (tracked) converter->DuplicateJournalForCellTracker(tracked);
  return converter.TakeResult();
}

ZEOBody* ZEOQDPolyLayDownTopExt::DuplicateBody(const ZEOListPtrZEOCell& cells, bool isLyingOn) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* copy = working.Add(ZEOTopTools::CreateBodyWithTheSameTypeOf(_Body));
  // A null copy gives a null duplicator, so the check below covers both.
  const ZEORef duplicator(copy ? copy->CreateDuplicator(_Body, ZEOTopData(GetSoftwareConfiguration())) : nullptr);
  if (!duplicator) return nullptr;
  for (ZEOCell* cell : cells) cell->Touch(_Body);
  if (duplicator->Run() == 0) return nullptr;  // 0 means failure here

  const auto getImage = [&](const ZEOCell& cell) { return ZEOKVXCast<ZEOCell>(duplicator->GetImage(cell)); };
  ReportCells([&](ZEOKVXJournalList& journal, ZEOCell& cell) {
    ZEOCell* image = getImage(cell);
    // A cell that is its own image is shared by both bodies and is reported as kept. Any other
    // image is reported with the journal type of the options.
    if (image == &cell) journal.ReportKeeping(&cell);
    if (image != &cell) journal.Report(options.journalType, {&cell}, {image});
  });
  if (isLyingOn) {
    for (ZEOCell* cell : cells) {
      if (ZEOCell* image = getImage(*cell)) {
        // The image is made to lie on the original cell, which belongs to the support. An edge
        // also passes its geometry, a vertex passes none.
        image->SetLyingOn(*cell, cell->GetDimension() == 1 ? cell->GetGeometry() : nullptr);
      }
    }
    SetOutcome(BodyHasBeenLaidDown, AfterComputationResultIsLayDown, true);
  }
  // Released last, so that the copy stays with the working objects if a step above fails.
  return working.Release(copy);
}

// Visits the cells that journals report: lone vertices, the edges of wires, and the ends of open wires. The journal for
// cell trackers reports all vertices.
template <class Function>
void ZEOQDPolyLayDownTopExt::ReportCells(Function&& report) {
  ZEOKVXJournalList* journal = GetWorkingJournal();
  ZEOKVXJournalList* tracked = GetCellTrackerWorkingJournal();
  // Missing journals and null cells are skipped here, so the calls below need no checks of their
  // own.
  const auto reportIn = [&](ZEOKVXJournalList* to, ZEOCell* cell) {
    if (to && cell) report(*to, *cell);
  };
  for (const ZEODomain* domain : _Body.GetDomains()) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    // Apart from wires, only domains of a single cell are reported.
    if (!wire && domain->GetNbCells() != 1) continue;
    for (ZEOCell* cell : domain->GetOrientedCells()) {
      reportIn(journal, cell);
      reportIn(tracked, cell);
    }
    if (!wire) continue;
    ZEOVertex *first = nullptr, *last = nullptr;
    wire->GetExtremities(first, last);
    reportIn(journal, first);
    reportIn(journal, last);
    // An open wire has one vertex more than it has edges, a closed one has as many. With 3 edges,
    // the ranks run from 0 to 3 if it is open, and from 0 to 2 if it is closed, so that the common
    // vertex isn't reported twice.
    for (int rank = 0; rank <= wire->GetNbEdges() - wire->IsClosed(); ++rank) reportIn(tracked, wire->GetVertex(rank));
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Results

ZEOBody* ZEOQDPolyLayDownTopExt::LayDownPoints(ZEOBody& prepared) {
  ZEOListPtrZEODomain points, laid;
  prepared.GetDomains(points, 0);
  ZEOListPtrZEOGeometry lost;
  for (ZEODomain* point : points) {
    // Domains that aren't a single vertex count neither as laid nor as lost.
    ZEOVertex* vertex = point->GetNbCells() == 1 ? ZEOKVXCast<ZEOVertex>(point->GetCell(1)) : nullptr;
    if (!vertex) continue;
    LayDownVertex(*vertex) ? laid.Append(point) : lost.Append(vertex);
  }
  // RunOperator turns null into the outcome NoLayDown.
  if (laid.Size() == 0) return nullptr;
  if (lost.Size() == 0) {
    SetOutcome(BodyHasBeenLaidDown, AfterComputationResultIsLayDown, true);
    return &prepared;
  }
  // The prepared body still has the lost points, so the laid domains go into a new body. If 2 of 5
  // points are lost, it gets 3 domains, and the 2 vertices are reported as deleted.
  ZEOBody* result = _PolyFactory.CreateBody();
  for (ZEODomain* point : laid) result->AddDomain(*point);
  ReportDeletion(lost);
  SetOutcome(BodyPartiallyLaid, NotEnoughResultDomain, false);
  return result;
}

ZEOBody* ZEOQDPolyLayDownTopExt::BuildResultOfPieces(const ZEOQDPolyOrientedCells& pieces, bool isFullyCovering) {
  ZEOBody* result = pieces.Size() > 0 ? CreateBodyFromListOfCells(pieces) : nullptr;
  if (!result) return nullptr;
  // Compares with the caller's body, not the prepared one. If one wire ends up as two, more is 1
  // and the analysis is TooMuchResultDomain; two wires merged into one give -1 and
  // NotEnoughResultDomain. If the numbers agree but some part isn't covered, it is
  // DifferentExtremity.
  const int more = result->GetNbDomains() - _Body.GetNbDomains();
  if (more == 0 && isFullyCovering) {
    SetOutcome(BodyHasBeenLaidDown, AfterComputationResultIsLayDown, true);
  } else {
    SetOutcome(BodyPartiallyLaid,
               more > 0   ? TooMuchResultDomain
               : more < 0 ? NotEnoughResultDomain
                          : DifferentExtremity,
               isFullyCovering);
  }
  return result;
}

unsigned char ZEOQDPolyLayDownTopExt::IsResultDisconnectingTargetBody(ZEOListPtrZEOCell& cells,
                                                                      ZEOListPtrZEODomain& domains) {
  // The lists are emptied first, so that they hold nothing old if there is no result and 0 is
  // returned.
  cells.RemoveAll();
  domains.RemoveAll();
  const ZEOBody* result = GetResult();
  return result ? _ToolKit.IsOverlaidBodyDisconnectingSupport(*result, _Support, cells, domains) : 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Records and dumps

void ZEOQDPolyLayDownTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The loader relies on this: it looks for the body among the changed inputs if there is one, and
  // otherwise before the support among the read inputs.
  AddInputBody(&_Body, options.duplicatesCells ? ZEOReadInput : ZEOChangedInput);
  AddInputBody(&_Support, ZEOReadInput);
}

void ZEOQDPolyLayDownTopExt::WriteOutputExt(ZEOKVXStream& stream) {
  stream.WriteShort("diag", _Diagnostic);
  stream.WriteShort("analysis", _Analysis);
}

unsigned char ZEOQDPolyLayDownTopExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) {
  ZEOKVXOutput::GetOut() << "ZEOQDPolyLayDownTopExt::ValidateOutputExt\n";
  // Older versions pass without any comparison.
  if (version < 2) return 1;
  short diagnostic = 0, analysis = 0;
  reference.ReadShort("Diagnostic", diagnostic);
  reference.ReadShort("Analysis", analysis);
  if (diagnostic != _Diagnostic) report << " <* computed/reference Diagnostic failed \n";
  if (analysis != _Analysis) report << " <* computed/reference Analysis failed \n";
  return diagnostic == _Diagnostic && analysis == _Analysis;
}

void ZEOQDPolyLayDownTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 36, "#          ZEOQDPolyLayDown           ", GetSoftwareConfiguration());
  out << "  * Body To lay down  = " << ZEOQDPolyNameAndTag{&_Body} << "\n";
  out << "  * Target Body = " << ZEOQDPolyNameAndTag{&_Support} << "\n";
  out << "  Join Tolerance = " << kvxsetw(6) << options.tolerance
      << (options.hasClientTolerance ? " specified by the caller of ZEOQDPolyLayDownTopOper.\n"
                                     : " default value equals to the resolution of the input ZEOGeoFactory\n");
  out << " Cells Simplification = " << ZEOQDPolyTrueFalse(options.simplifiesCells) << "\n";
  out << " Cells Duplication = " << ZEOQDPolyTrueFalse(options.duplicatesCells) << "\n";
  out << " Journal Type = "
      << (options.journalType == ZEOKVXJournal::Creation       ? "ZEOKVXJournal::Creation"
          : options.journalType == ZEOKVXJournal::Modification ? "ZEOKVXJournal::Modification"
                                                               : " ( Unexpected value ) ")
      << "\n";
}

void ZEOQDPolyLayDownTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  // Both tables are indexed by the distance from the first enumerator, EmptyResult or NoLayDown.
  // They must follow the order of the enums without gaps.
  static constexpr const char* Analyses[] = {
      "EmptyResult",         "AlreadyLyingOn",        "AfterComputationResultIsLayDown",
      "TooMuchResultDomain", "NotEnoughResultDomain", "DifferentExtremity"};
  static constexpr const char* Diagnostics[] = {"NoLayDown", "BodyIsLyingOn", "BodyHasBeenLaidDown",
                                                "BodyPartiallyLaid"};
  out << "ZEOQDPolyLayDownTopExt::DumpOutputExt\n";
  if (const ZEOBody* result = GetResult()) {
    out << " Tag(_Result) = " << kvxsetw(8) << result->GetTag() << "\n";
    out << " Number of domains = " << kvxsetw(4) << result->GetNbDomains() << "\n";
  }
  out << " Analysis = " << Analyses[_Analysis - EmptyResult] << "\n";
  out << " Diagnostic = " << Diagnostics[_Diagnostic - NoLayDown] << "\n";
}
