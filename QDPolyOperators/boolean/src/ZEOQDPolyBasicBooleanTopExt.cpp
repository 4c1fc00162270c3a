/*
 * Turns two operand bodies into input for a polyhedral algorithm, and its output into a result
 * body with journals that link operand cells to result cells. `PrepareOperand` comes first for
 * both operands, since the steps that build the result read the journals it leaves in `_Observer`.
 * `BuildAndSetResult` then builds the body, corrects it for domains that nothing cuts, and
 * finishes wires. When the algorithm left nothing, `RemoveUntouchedDomainsAndSetResult` starts
 * from an empty result instead. State such as `_DividedCells` and `_UntouchedDomains` belongs to
 * one run, and `Clear` resets it before the next.
 */
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

ZEOQDPolyBasicBooleanTopExt::ZEOQDPolyBasicBooleanTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                                         ZEOBody& first, ZEOBody& second, unsigned char volumicMode)
    : ZEOQDPolyWrappingOperTopExt(factory, topData),
      _Operands{&first, &second},
      _VolumicMode(volumicMode),
      _TolerantMode(!ZEOQDPolyVariables::ZEOQDPolyBoolean_DisableTolerantMode) {
  _OverlayOptions.SetTolerantMode(_TolerantMode != 0);
  _OverlayOptions.SetQDTolerance(_Tolerance);
  _OverlayOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
  if (ZEOQDPolyVariables::ZEOQDPolyBoolean_UseLargeResoAsOverlayTol) {
    _OverlayOptions.SetOverlayTolerance(_Tolerance.LargeResolutionForLengthTest());
  }
}

// An exact body passes only if it is straight, and two exact bodies are refused even if both are
// straight, since one operand has to be polyhedral already.
bool ZEOQDPolyBasicBooleanTopExt::AreOperands(const ZEOTopData* topData, const ZEOBody* first, const ZEOBody* second) {
  const auto isUsable = [&](const ZEOBody* body) {
    ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
    return ZEOQDPolyArePolyhedral(body) || ZEOTopBodyTools::IsAStraightBody(configuration, body);
  };
  return isUsable(first) && isUsable(second) && (ZEOQDPolyArePolyhedral(first) || ZEOQDPolyArePolyhedral(second));
}

void ZEOQDPolyBasicBooleanTopExt::Clear() {
  ZEOQDPolyWrappingOperTopExt::Clear();
  // The option has to be taken back while the flag still tells that a run has set it. Otherwise a
  // rerun would keep inner walls because of the previous run.
  if (_KeepDividingSet) _OverlayOptions.SetKeepDividing(2, false);
  _KeepDividingSet = 0;
  _DividedCells.clear();
  _UntouchedDomains.RemoveAll();
}

// ---------------------------------------------------------------------------------------------------------------------
// Operands

ZEOQDPolyOperBodyJournal* ZEOQDPolyBasicBooleanTopExt::GetOperandJournal(int operand) const {
  // The list counts from 1, operands from 0: operand 0 has the entry 1, operand 1 the entry 2.
  return static_cast<ZEOQDPolyOperBodyJournal*>(_Observer.GetListOfOperandJournal().Get(operand + 1));
}

ZEOPolyBody* ZEOQDPolyBasicBooleanTopExt::PrepareOperand(int operand, unsigned char deletionReporting,
                                                         unsigned char modificationMode) {
  ZEOBody &body = *_Operands[operand], &other = *_Operands[1 - operand];
  const bool isPolyhedral = ZEOTopTools::IsAKVXPolyhedralTopology(&body), isInfinite = body.IsInfinite();
  // If the operands are apart, the algorithm isn't needed. A finite operand is still followed, so
  // that its domains can be reported as untouched and added to the result later. An infinite one
  // isn't, as it can't become part of a result.
  if (AreApart()) {
    if (!isInfinite) FollowUntouchedBody(body, deletionReporting, modificationMode);
    return nullptr;
  }
  if (!isPolyhedral) _PersistentOperand[operand] = 0;
  ZEOPolyBody* polyBody = nullptr;
  ZEOQDPolyOperBodyJournal* journal = nullptr;
  // Stays empty in simplify mode, because the list is then not passed on, and the loop over it
  // below does nothing.
  ZEOListPtrZEOCell fullCells;
  if (isPolyhedral) {
    PreparePolyBodyOperand(body, deletionReporting, modificationMode, polyBody, journal,
                           _SimplifMode ? nullptr : &fullCells);
  } else if (!isInfinite) {
    PreparePolyBodyOperandFromCxBody(body, deletionReporting, modificationMode, polyBody, journal);
  } else if (body.IsHomogeneous(2)) {
    // The other operand is passed along because it determines which part of the infinite one
    // matters. An infinite body that mixes faces and wires matches neither branch and gives null
    // without an error.
    PrepareInfinitePolyBodyOperand(body, other, deletionReporting, modificationMode, polyBody, journal);
  } else if (body.IsHomogeneous(1)) {
    PrepareInfiniteLinearPolyBodyOperand(body, other, deletionReporting, modificationMode, polyBody, journal);
  }
  // For an infinite operand null is a regular outcome: it misses the other one. For a finite
  // operand it means that the body couldn't be used.
  if (!polyBody && !isInfinite) Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");

  for (const ZEOCell* cell : fullCells) {
    if (cell->GetDimension() == 2) _KeepDividingSet = 1;
  }
  // Where solids touch, the wall between them has two faces, neither of which lies inside the matter.
  if (!_SimplifMode && body.GetNbDomains() > 1 && body.IsHomogeneous(3)) _KeepDividingSet = 1;
  // The flag is shared by both operands: once the first has set it, preparing the second can't
  // reset it. The algorithm therefore keeps dividing faces if either operand has some.
  if (_KeepDividingSet) _OverlayOptions.SetKeepDividing(2, true);
  return polyBody;
}

void ZEOQDPolyBasicBooleanTopExt::IdentifyResultDomainsByContributionLevel(int operand, ZEOListPtrZEODomain& full,
                                                                           ZEOListPtrZEODomain& partial,
                                                                           ZEOListPtrZEODomain& none) const {
  // Without a journal the three lists stay as the caller passed them.
  if (const ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand)) {
    journal->IdentifyResultDomainsByContributionLevel(full, partial, none);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Result

HRESULT ZEOQDPolyBasicBooleanTopExt::BuildAndSetResult(ZEOPolyBody& polyResult, short side) {
  // Cloned cells without a source lie where an infinite operand was cut off: the result would be infinite.
  for (const int operand : {0, 1}) {
    // Both journals are used without a test, so both operands must have been prepared
    // successfully. Runs in which an operand gave null have to take
    // `RemoveUntouchedDomainsAndSetResult`.
    if (GetOperandJournal(operand)->GetListOfClonedPolyCellsWithNoCell().Size() > 0) return E_FAIL;
  }
  ZEOBody* result = nullptr;
  if (BuildResultBody(polyResult, result, nullptr) < 0 || !result) return E_FAIL;
  ZEOQDPolyWorkingObjects working;
  // From here on `working` holds the body, so that the early returns below don't have to deal with
  // it.
  working.Add(result);
  // The pointer doesn't change here, as a new body is created only for a null result. What
  // `working` holds therefore remains the result.
  if (RemoveUntouchedDomains(result, side) < 0) return E_FAIL;
  // All domains may have been removed, for example if they lie on the side to drop. This is a
  // success without a result, not an error.
  if (result->GetNbDomains() == 0) return S_FALSE;
  // Comes before the wires are optimized, since `CheckLayDownConsistency` inserts the optimizer's
  // journal, which continues from the cells of this body.
  ManageJournaling(*result);
  ZEOBody* final = nullptr;
  const HRESULT code = CheckLayDownConsistency(*result, final);
  // S_FALSE passes as well: it means that `final` is still `result`. If the optimizer made a new
  // body, that one becomes the result and the earlier one stays in `working`.
  if (code >= 0) SetResult(working.Release(final));
  return code;
}

HRESULT ZEOQDPolyBasicBooleanTopExt::RemoveUntouchedDomainsAndSetResult(short side) {
  ZEOBody* result = nullptr;
  const HRESULT code = RemoveUntouchedDomains(result, side);
  // No body means that no domain was to be added, which gives S_FALSE, or that a step failed. The
  // code tells the caller which.
  if (!result) return code;
  SetResult(result);
  ManageJournaling(*result);
  return S_OK;
}

void ZEOQDPolyBasicBooleanTopExt::RetrieveUntouchedDomains(int operand, ZEOListPtrZEODomain& untouched,
                                                           ZEOListPtrZEODomain* unchanged,
                                                           ZEOListPtrZEODomain* clones) {
  const ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand);
  if (journal) journal->RetrieveUntouchedDomains(untouched, unchanged, clones);
  // What the journal found stands for the second operand, and for the first one as long as no
  // divided cells are recorded. Below, only `untouched` is replaced; `unchanged` and `clones` keep
  // the journal's answer.
  if (operand != 0 || _DividedCells.empty()) return;
  // All others are untouched. Their faces would mislead: the wall of an uncut volume has images if it lies on a cut
  // one, and a volume without images may be on the other side together with its neighbour.
  untouched.RemoveAll();
  for (ZEODomain* domain : _Operands[0]->GetDomains()) {
    // Tests the cells of the domain's own dimension: volumes of a solid, faces of a shell. If an
    // operand has three solids and `_DividedCells` contains a volume of the second, the first and
    // the third are untouched.
    const bool isDivided = std::ranges::any_of(domain->GetCells(domain->GetDimension()), [&](const ZEOCell* cell) {
      const ZEOQDPolyOperCellJournal* cellJournal = journal->GetPolyOperCellJournal(*cell);
      return cellJournal && _DividedCells.contains(cellJournal->GetInitialPolyCell());
    });
    if (!isDivided) untouched.Append(domain);
  }
}

// Collects what to add and remove, filters it by side, converts exact domains, and only then
// changes the result. A failure in the earlier steps thus leaves the result as it was. Returns
// S_FALSE if there is nothing to change; `result` may then still be null.
HRESULT ZEOQDPolyBasicBooleanTopExt::RemoveUntouchedDomains(ZEOBody*& result, short side) {
  ZEOListPtrZEODomain added[2], removed, copies;
  for (const int operand : {0, 1}) {
    if (_Untouched[operand] == Untouched::Ignored) continue;
    ZEOListPtrZEODomain untouched, unchanged, clones;
    RetrieveUntouchedDomains(operand, untouched, &unchanged, &clones);
    // Recorded before the filter by side, so the list also contains domains that are dropped
    // below.
    _UntouchedDomains.Append(untouched);
    _UntouchedDomains.Append(unchanged);
    if (_Untouched[operand] == Untouched::Go) {
      // Only copies in the result have to be removed. Domains that left nothing there are gone
      // already.
      removed.Append(clones);
    } else {
      added[operand] = untouched;
      if (operand == 0) copies = clones;
    }
  }
  // Only the first operand is filtered, as the second is the cutter. A cutter made of wires has no
  // sides, so its case is treated like `NoSide` and everything stays.
  if (_Untouched[0] == Untouched::BySide && side != NoSide && _Operands[1]->GetDimension() > 1) {
    // The algorithm doesn't find sides for domains that the cutter doesn't cut. For a plane, all domains of the result
    // can be tested, since no piece lies on both sides.
    const bool isPlane = ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[1]);
    ZEOListPtrZEODomain behind = isPlane && result ? result->GetDomains() : copies;
    // The two calls complement each other. With side 1 the first keeps locations 0 and 1 to be
    // added, and the second, called with -1, keeps location -1 to be removed. With side -1 the
    // roles are swapped, so a domain on the cutter is then dropped.
    if (KeepDomainsOnSide(added[0], side) < 0 || KeepDomainsOnSide(behind, static_cast<short>(-side)) < 0) {
      return E_FAIL;
    }
    removed.Append(behind);
  }
  ZEOQDPolyWorkingObjects working;
  for (const int operand : {0, 1}) {
    // Done after the filter, so that domains to be dropped aren't converted. `working` has to
    // outlive the calls to `AddDomain` below, because it holds the body of the copies.
    if (ConvertExactDomains(operand, added[operand], working) < 0) return E_FAIL;
  }
  ZEOListPtrZEODomain all = added[0];
  all.Append(added[1]);
  if (all.Size() + removed.Size() == 0) return S_FALSE;

  const auto isKnownToBeSound = [](const ZEOBody& body) {
    unsigned char label = 0;
    return ZEOQDPolyTopoTools::HasBodyGeoLabel(body, &label) && label;
  };
  // The result is labelled sound only if every body that contributes domains carries the label; an
  // absent label counts as not sound. This is evaluated before a new result is created, since a
  // body without a label would spoil the answer.
  const bool isSound = (!result || isKnownToBeSound(*result)) &&
                       (added[0].Size() == 0 || isKnownToBeSound(*_Operands[0])) &&
                       (added[1].Size() == 0 || isKnownToBeSound(*_Operands[1]));
  if (!result) result = ZEOTopTools::CreateBodyWithTheSameTypeOf(*all[1], &_PolyFactory);
  if (!result) return E_FAIL;
  for (ZEODomain* domain : all) result->AddDomain(*domain);
  for (ZEODomain* domain : removed) result->RemoveDomain(*domain, 1);
  if (isSound) ZEOQDPolyTopoTools::SetBodyGeoLabel(*result, 1);

  // Made after the domains were removed, so that it describes the final cells. Both journals share
  // it.
  const std::unique_ptr<ZEOCellHashTable> cells(removed.Size() > 0 ? result->CreateCellTable() : nullptr);
  for (const int operand : {0, 1}) {
    ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand);
    if (!journal) continue;
    // The order matters: the journal first learns which body contains its images, which may have
    // been created just now, then gets the added cells, and is finally matched with what is left
    // after the removal.
    journal->SetImageBody(result);
    journal->AppendImageCellForIntactDomains(added[operand]);
    if (removed.Size() > 0) journal->UpdateImageBody(result, cells.get());
  }
  return S_OK;
}

// Replaces domains of an exact operand by polyhedral copies, and records these as images of their cells. `working`
// receives the body of the copies.
HRESULT ZEOQDPolyBasicBooleanTopExt::ConvertExactDomains(int operand, ZEOListPtrZEODomain& domains,
                                                         ZEOQDPolyWorkingObjects& working) {
  if (domains.Size() == 0 || ZEOTopTools::IsAKVXPolyhedralTopology(_Operands[operand])) return S_OK;
  if (_Operands[operand]->IsInfinite()) return E_FAIL;  // the result would be infinite
  // A body of its own for these domains confines the conversion to them; the rest of the operand
  // isn't converted again.
  ZEOBody* exact = working.Add(ZEOTopTools::CreateBodyWithTheSameTypeOf(*domains[1], &_PolyFactory));
  for (ZEODomain* domain : domains) exact->AddDomain(*domain);
  ZEOQDPolySubOperator conversion(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreateConverterToPolyhedralBody(&_PolyFactory, topData, exact);
  });
  if (!conversion) return E_FAIL;
  // Has to be set before the run, as the origins of the new cells are asked for afterwards.
  conversion->EnableCellTracker();
  if (RunSubOperator(conversion, 90.0, 95.0) != S_OK) return E_FAIL;
  const ZEORef origins(conversion->CreateCellTracker());
  ZEOBody* converted = working.Add(conversion.TakeResult());
  domains = converted->GetDomains();
  for (const ZEODomain* domain : domains) {
    for (ZEOCell* cell : domain->GetCells()) {
      ZEOListPtrZEOCell sources;
      origins->GetOrigins(cell, exact, converted, sources);
      // Only cells with a single origin are recorded. If an exact face is converted into two
      // faces, each has this one source, and the face gets two images. A cell with two sources
      // gets no entry.
      if (sources.Size() == 1) GetOperandJournal(operand)->AppendImageCell(*sources[1], *cell);
    }
  }
  return S_OK;
}

// Domains that lie on the cutter count as on side 1.
HRESULT ZEOQDPolyBasicBooleanTopExt::KeepDomainsOnSide(ZEOListPtrZEODomain& domains, short side) const {
  if (domains.Size() == 0) return S_OK;
  // The list is emptied here and refilled by `place`, which keeps the order of the domains.
  const ZEOListPtrZEODomain all = std::exchange(domains, {});
  const auto place = [&](ZEODomain* domain, short location) {
    ZEOKVXOutput::GetOut() << "Nothing cuts " << ZEOQDPolyNameAndTag{domain} << ", which lies on side " << location
                           << " of the cutter\n";
    // Every location other than -1 counts as side 1, including 0 for domains on the cutter.
    if ((location == -1) == (side == -1)) domains.Append(domain);
  };
  ZEOMathPlane plane;
  int orientation = 1;
  if (ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[1], &plane, &orientation)) {
    // The face may be oriented against its plane. The normal is then reversed, so that sides refer
    // to the cutter's orientation.
    const ZEOMathDirection normal = orientation == -1 ? -plane.GetNormal() : plane.GetNormal();
    for (ZEODomain* domain : all) {
      short location = 0;
      _ToolKit.EvaluateDomainLocationVsPlane(*domain, plane.GetOrigin(), normal, location);
      place(domain, location);
    }
    return S_OK;
  }
  ZEOQDPolyWorkingObjects working;
  ZEOBody* cutter = ZEOQDPolyOperUtil::GetPolyhedralBody(_PolyFactory, GetSoftwareConfiguration(), *_Operands[1],
                                                         ZEOKVXJournal::Modification, nullptr, working);
  if (!cutter) return E_FAIL;
  const ZEOQDPolyCutterSide sides(*cutter, nullptr);
  for (ZEODomain* domain : all) {
    short location = 1;
    // The point farthest from the cutter decides, and points within the resolution don't count.
    // With a resolution of 0.001 and heights of 0.0005, -3 and 2, the first is skipped, -3 sets
    // side -1, and 2 is nearer than 3 and changes nothing.
    double farthest = _Tolerance.GetResolution();
    const auto look = [&](int dimension) {
      for (const ZEOCell* cell : domain->GetCells(dimension)) {
        ZEOMathPoint point;
        if (cell->GetInnerPoint(point) != S_OK) continue;
        const double height = sides.GetHeight(point);
        if (std::abs(height) <= farthest) continue;
        location = height > 0 ? 1 : -1;
        farthest = std::abs(height);
      }
    };
    // All corners may lie on the cutter or beside its border, and all faces if a volume fills a closed shell.
    for (const int dimension : {0, 2, 3}) {
      // Faces are examined only if no vertex was far enough away, and volumes only if no face was
      // either. If none decides, the location remains 1.
      if (farthest <= _Tolerance.GetResolution()) look(dimension);
    }
    place(domain, location);
  }
  return S_OK;
}

// Returns S_OK if `final` is a new body, which the caller then has to take over, and S_FALSE if it
// is still `result`. Bodies with faces or volumes pass unchanged.
HRESULT ZEOQDPolyBasicBooleanTopExt::CheckLayDownConsistency(ZEOBody& result, ZEOBody*& final) {
  final = &result;
  if (result.GetDimension() > 1) return S_FALSE;
  if (_PlanarModelingRequest && _ReferencePlanarSurface) {
    _ToolKit.UpdateBodyEdgesOnReferencePlane(result, *_ReferencePlanarSurface);
  }
  for (const int operand : {0, 1}) {
    if (_LyingOnOperand[operand]) LayDownOnOperand(result, operand);
  }
  // Only pure wires are optimized. A result that also contains isolated points stays as it is.
  if (!result.IsHomogeneous(1)) return S_FALSE;

  ZEOQDPolySubOperator optimizer(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, &result);
  });
  const HRESULT code = RunSubOperator(optimizer, 90.0, 95.0);
  if (code < 0) return code;
  if (!optimizer.GetResult() || optimizer.GetResult() == &result) return S_FALSE;
  InsertJournalOf(optimizer);
  final = optimizer.TakeResult();
  return S_OK;
}

// If the result doesn't lie on the operand completely, this only writes a trace.
void ZEOQDPolyBasicBooleanTopExt::LayDownOnOperand(ZEOBody& result, int operand) const {
  ZEOQDPolySubOperator layDown(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, &result, _Operands[operand]);
  });
  if (!layDown) return;
  // The test below compares bodies by address, so the operator mustn't duplicate a wire that needs
  // no change.
  layDown->SetDuplicationMode(0);
  layDown.Run();
  if (!layDown.GetResult() || layDown.GetResult() == &result) return;
  ZEOKVXOutput::GetOut()
      << "#ZEOQDPolyBasicBooleanTopExt ERROR: Lay Down result different from intersection result on operand["
      << kvxsetw(1) << operand << "]\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// Cuts that end inside an operand

HRESULT ZEOQDPolyBasicBooleanTopExt::FindEndsInside(ZEOBody& cut, int operand, std::vector<EndOfCut>& ends) {
  // A journal of its own traces the laid vertices back to the cut, without adding this trial to
  // the journal of the operator.
  const ZEORef journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOQDPolySubOperator layDown(ZEOTopData(GetSoftwareConfiguration(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, &cut, _Operands[operand]);
  });
  // S_FALSE isn't negative, so a test for `< 0` doesn't detect this case. `ends` isn't emptied:
  // new ends are added to those that the caller already has.
  if (!layDown || TrySubOperator(layDown, 0.0, 5.0) != S_OK) return S_FALSE;
  ZEOListPtrZEOCell inside;
  ZEOListPtrZEODomain laidWires;
  layDown->IsResultDisconnectingTargetBody(inside, laidWires);
  inside.RemoveDuplicates();  // thousands of wires may end in one vertex
  for (const ZEOCell* vertex : inside) {
    const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*vertex);
    auto* source = ZEOKVXCast<ZEOCell>(sources.Get(1));
    // An end whose source isn't found has no wire but keeps its place, so `IsAmong` still finds
    // it.
    ends.push_back({{}, source ? cut.GetSingleDomain(*source) : nullptr});
    static_cast<const ZEOVertex*>(vertex)->GetPoint(ends.back().place);
  }
  return S_OK;
}

bool ZEOQDPolyBasicBooleanTopExt::IsAmong(const std::vector<EndOfCut>& ends, const ZEOMathPoint& place) const {
  return std::ranges::any_of(
      ends, [&](const EndOfCut& end) { return end.place.DistanceTo(place) < _Tolerance.GetResolution(); });
}

HRESULT ZEOQDPolyBasicBooleanTopExt::FailWhereCutsEnd(const char* failure, const std::vector<EndOfCut>& ends) {
  ZEOListPtrZEODomain wires;
  for (const EndOfCut& end : ends) {
    // An open wire can end inside twice, but is shown once. Ends without a wire can't be shown.
    if (end.wire) wires.AppendOnce(end.wire);
  }
  if (wires.Size() == 0) return Fail("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", "ZEOTopologicalOperators");
  ZEOListPtrZEOBody bodies;
  for (ZEODomain* wire : wires) {
    // Each wire gets its own body, since the error takes bodies as locations.
    bodies.Append(ZEOTopTools::CreateBodyWithTheSameTypeOf(*wire, &_PolyFactory));
    bodies.Last()->AddDomain(*wire);
  }
  SetPendingError(ZEOQDPolyCreateError(
      {.id = "QDPolyInPolySplitTrimShellsNoExtrapol_ERR_9216", .atLocations = failure, .operation = failure},
      {{bodies, {}}}));
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Functions that the framework calls

ZEOListPtrZEOBody ZEOQDPolyBasicBooleanTopExt::GetExactTargets(ZEOBody* const (&operands)[2],
                                                               const unsigned char (&lyingOnOperand)[2]) {
  ZEOListPtrZEOBody targets;
  for (const int operand : {0, 1}) {
    // Polyhedral operands are left out even if the result has to lie on them.
    if (lyingOnOperand[operand] && ZEOTopTools::IsAKVXExactTopology(operands[operand])) {
      targets.Append(operands[operand]);
    }
  }
  return targets;
}

unsigned char ZEOQDPolyBasicBooleanTopExt::GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance) {
  bodies = GetExactTargets(_Operands, _LyingOnOperand);
  tolerance = bodies.Size() > 0 ? _Tolerance.GetResolution() : 0.0;
  return bodies.Size() > 0;
}

void ZEOQDPolyBasicBooleanTopExt::DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) {
  ZEOQDPolyWrappingOperTopExt::DeclareInputBodiesWithPersistentMeshes(bodies);
  for (ZEOBody* body : _Operands) {
    if (ZEOTopTools::IsAKVXPolyhedralTopology(body)) bodies.Append(body);
  }
}

void ZEOQDPolyBasicBooleanTopExt::GetSmartInputVolumicBodies(ZEOListPtrZEOBody& bodies) {
  bodies.RemoveAll();
  for (ZEOBody* body : _Operands) {
    if (body->GetDimension() == 3) bodies.Append(body);
  }
}

void ZEOQDPolyBasicBooleanTopExt::DescribeOperandsPersistency(ZEOQDPolyRecord& record, short since) {
  // The record has one value for both operands: flags 1 and 0 give true. The record may replace
  // the value, which is why it is tested again afterwards. False clears both flags, while true
  // leaves them as they are.
  bool isPersistent = _PersistentOperand[0] || _PersistentOperand[1];
  record.Boolean("DefaultOperandsPersistency", isPersistent, since);
  if (!isPersistent) DisableOperandsPersistency();
}

void ZEOQDPolyBasicBooleanTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyWrappingOperTopExt::DumpExt(out);
  ZEOQDPolyDumpLevel(out, GetSoftwareConfiguration());
  for (const int operand : {0, 1}) {
    // The dump counts operands from 1, unlike the code.
    out << (operand == 0 ? "  * Boolean Operand 1 = " : "  * Boolean Operand 2 = ")
        << ZEOQDPolyNameAndTag{_Operands[operand]}
        << (_PersistentOperand[operand] ? " ==> Persistent by default\n" : " <== Declared as NON-Persistent\n");
  }
  out << "\n";
  DumpSelectedCells(out);
  out << "\n";
}
