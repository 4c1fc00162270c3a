// The run of pads and pockets.

#include <memory>
#include <tuple>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPadPocketTopExt.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyCompatibleTopOper.h"
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"

using Ext = ZEOQDPolyPadPocketTopExt;
using Selection = ZEOQDPolyPadPocketSelection;

// Anything but S_OK from Compute is a failure here, also the S_FALSE of an extrusion that found no
// matter. The intermediate body is then dropped, while after a success it stays until the next
// Clear. _ResultInvariant keeps what the last attempt found in both cases.
int Ext::RunOperator() {
  const ZEOQDPolyTimedStep timed("PolyPadPocket RunOperator");
  Clear();
  _ResultInvariant = false;
  ZEOQDPolyWorkingObjects working;
  ZEOBody* result = nullptr;
  if (Compute(working, result) != S_OK) {
    ForgetIntermediate();
    return E_FAIL;
  }
  SetResult(result);
  return S_OK;
}

// The reversal must be reset before each run, because the offsets in Extrude and the progress in
// RunStep depend on it.
void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  ForgetIntermediate();
  _DirectionReversed = false;
}

// The pointer refers to a body that _Held keeps, so both are given up together.
void Ext::ForgetIntermediate() {
  _IntermediateResult = nullptr;
  _Held.RemoveAll();
}

// If only one limit ends at matter, and there is none on that side, there may be some on the other side. With two such
// limits, the extrusion would be the same.
HRESULT Ext::Compute(ZEOQDPolyWorkingObjects& working, ZEOBody*& result) {
  // The operands are prepared once and serve both attempts. Their range stays measured along the
  // direction of the options, and Extrude converts it for a reversed attempt.
  Operands operands;
  if (PrepareOperands(working, operands) < 0 || SetProgressionValue(10.0) < 0) return E_FAIL;
  const HRESULT code = Attempt(operands, result);
  // The inequality is true if exactly one limit lies along the axis. A fixed offset with a search
  // for the next matter qualifies, two searches don't.
  const bool canReverse = options.mayReverse && options.limits[0].IsAlongAxis() != options.limits[1].IsAlongAxis();
  if (code != S_FALSE || !canReverse) return code;
  // Only S_FALSE leads here, not a real failure. The error and the invariance belong to the first
  // attempt and would otherwise outlast a successful second one.
  SetPendingError(nullptr);
  _DirectionReversed = true;
  _ResultInvariant = false;
  return Attempt(operands, result);
}

// The callers read the journal of a sub-operator after its run, so there has to be one even if the
// operator itself was given none.
ZEOTopData Ext::MakeReportingTopData() const {
  ZEOTopData topData = MakeChildTopData();
  if (!topData.GetJournal()) topData.SetJournal(ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get());
  return topData;
}

HRESULT Ext::RunStep(ZEOQDPolySubOperatorBase& step, double start, double end) {
  // A second attempt gets the second half of the progress.
  const double first = _DirectionReversed ? 55.0 : 10.0, span = options.mayReverse ? 0.45 : 0.9;
  // The steps count from 0 to 100 within one attempt. A step from 30 to 65 covers 37 to 68.5 if no
  // reversal is allowed. Otherwise it covers 23.5 to 39.25 in the first attempt and 68.5 to 84.25
  // in the second.
  return RunSubOperator(step, first + span * start, first + span * end);
}

// Returns 1 if there is no matter where the extrusion could end; the error says why. A pocket may remove the whole
// body: then there is no result.
HRESULT Ext::Attempt(const Operands& operands, ZEOBody*& result) {
  // An attempt extrudes the profile, divides body and extrusion into pieces at their common faces,
  // chooses pieces and makes the intermediate body from them. The bodies in this local store are
  // needed just for one attempt, whereas the intermediate body goes to _Held, since it is used
  // beyond it.
  ZEOQDPolyWorkingObjects working;
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  // The attempt works on a copy, so that a second one starts again from the unchanged journal of
  // the profile.
  journal->InsertCopy(*operands.profileJournal);
  ZEOQDPolyExtrudedProfile extruded;
  Division division;
  if (Extrude(working, operands, extruded, *journal) < 0) return E_FAIL;
  if (Divide(working, operands, extruded, division) < 0) return E_FAIL;

  const Choice choice = SelectVolumes(extruded, division);
  // S_FALSE tells Compute that the other direction may be worth a try. The first error is for a
  // pad with a piece that runs past the body from one end to the other, the second for all other
  // cases.
  if (choice.kept.Size() == 0) {
    choice.isUncut ? Fail("TopObInBoolIncompleteSplit_ERR_4500", "ZEOTopologicalObjects")
                   : Fail("TopOpInHybOpBodyNotIntersecting_ERR_6601", "ZEOTopologicalOperators");
    return S_FALSE;
  }
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(division.body, GetSoftwareConfiguration()));
  ZEOListPtrZEOFace lostFaces;
  if (kit) _IntermediateResult = _Held.Add(kit->CreateBodyFromVolumes(choice.kept, 0, &lostFaces));
  if (!_IntermediateResult) return E_FAIL;

  ReportIntermediate(extruded, division, lostFaces, *journal);
  // The working profiles are unknown to the caller. Their cells may go only now, because the links
  // from the caller's profile to the extrusion lead through them.
  for (const ZEOBody* profile : operands.workingProfiles) {
    _ToolKit.DeleteReportingBodyCellsFromJournal(*profile, *journal);
  }
  journal->Tass();
  if (options.intermediateJournal) journal->Duplicate(*options.intermediateJournal);
  // If no piece was rejected, the pieces of the division can be put together directly. With even
  // one rejected piece, a boolean operation between the original body and the intermediate one has
  // to separate them.
  const bool isShort = ZEOQDPolyVariables::PolyPadPocket_EnableShortCut && choice.rejected.Size() == 0;
  if (!isShort) return Combine(*journal, result);
  result = Assemble(*kit, extruded, division, choice.kept, *journal);
  return result ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// The extrusion

HRESULT Ext::Extrude(ZEOQDPolyWorkingObjects& working, const Operands& operands, ZEOQDPolyExtrudedProfile& extruded,
                     ZEOKVXJournalList& journal) {
  const ZEOMathDirection direction = GetWorkingDirection();
  // The offsets are measured along the working direction. Changing their sign in a reversed
  // attempt leaves a fixed limit in place: an offset of 10 becomes -10 along the opposite
  // direction.
  const double sense = _DirectionReversed ? -1.0 : 1.0;
  double offsets[2];
  ZEOBody* targets[2];
  for (const int end : {0, 1}) {
    const Limit& limit = options.limits[end];
    targets[end] = limit.target;
    offsets[end] = sense * limit.offset;
    // A search in the reversed direction ends on the other side of the body.
    if (limit.IsAlongAxis()) {
      // With before = -22 and behind = 55, a limit with positive upTo ends at 55. In a reversed
      // attempt it takes before instead, and the changed sign makes this 22 along the reversed
      // direction.
      offsets[end] = sense * ((limit.upTo > 0) != _DirectionReversed ? operands.behind : operands.before);
    }
  }
  // The extrusion is longer than necessary, so that the diagonals of its sides don't leave the matter exactly at
  // corners.
  const double more = 0.1 * (offsets[1] - offsets[0]);
  // The extra length was computed before either offset changes, so both ends grow equally: -22 and
  // 55 give 7.7 more and become -29.7 and 62.7. Limits with a fixed offset or a target must stay
  // where they are.
  if (options.limits[0].IsAlongAxis()) offsets[0] -= more;
  if (options.limits[1].IsAlongAxis()) offsets[1] += more;
  ZEOQDPolySubOperator extrude(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLinearExtrusionUpToTopOper(&_PolyFactory, topData, operands.profile, direction, offsets,
                                                   targets);
  });
  // The error about a parallel profile is replaced by one that belongs to this operator. Any other
  // error is passed on unchanged.
  if (RunStep(extrude, 0.0, 30.0) != S_OK) {
    constexpr int ParallelProfile = 9224;
    if (GetPendingError() && GetPendingError()->GetId() == ParallelProfile) {
      SetPendingError(new ZEOTopOpInError(25, "TopOpInProfileParallelToDirection", "ZEOTopologicalOperators"));
    }
    return E_FAIL;
  }
  extruded.body = working.Add(extrude.TakeResult());
  // This needs the new body in place, because it also goes through the volumes of the extrusion.
  // It reads the extrusion's own journal, whose links start at the faces and edges of the prepared
  // profile.
  ExplainExtrusion(*operands.profile, *extrude.GetJournal(), extruded);
  journal.InsertCopy(*extrude.GetJournal());
  return S_OK;
}

// Any point on the border would do. This choice doesn't depend on the order of the edges.
static bool IsBefore(const ZEOMathPoint& a, const ZEOMathPoint& b) {
  // The coordinates are compared exactly, X first, and the later ones decide only between equal
  // values: (1, 5, 0) comes before (2, 0, 0).
  return std::tuple(a.GetX(), a.GetY(), a.GetZ()) < std::tuple(b.GetX(), b.GetY(), b.GetZ());
}

void Ext::ExplainExtrusion(const ZEOBody& profile, const ZEOKVXJournalList& journal,
                           ZEOQDPolyExtrudedProfile& extruded) {
  ZEOMapOfPtrToInt domainOfFace;
  for (const ZEODomain* domain : profile.GetDomains()) {
    // Domains are numbered from 1, because 0 is what the map returns for a face it doesn't know.
    // The reference point of domain n is therefore at index n - 1.
    const int number = static_cast<int>(extruded.referencePoints.size()) + 1;
    ZEOListPtrZEOGeometry images;
    for (const ZEOCell* face : domain->GetCells(2)) {
      ZEORawCollPV infos;
      journal.FindLasts(face, images, ZEOKVXJournal::WithInfos, &infos);
      for (int i = 1; i <= images.Size(); ++i) {
        const auto* copy = static_cast<const ZEOKVXJournalInfo*>(infos[i]);
        // The number in the journal tells the end at which a copy of the profile face lies: 1 goes
        // to endFaces[0], 2 to endFaces[1]. Images without such a number are no end faces.
        if (!copy || copy->GetNumber() < 1 || copy->GetNumber() > 2) continue;
        extruded.endFaces[copy->GetNumber() - 1].Insert(images[i]);
        domainOfFace.Insert(images[i], number);
      }
    }
    // Only edges of the border became faces.
    std::optional<ZEOMathPoint> reference;
    for (const ZEOCell* edge : domain->GetCells(1)) {
      journal.FindLasts(edge, images);
      for (const ZEOGeometry* image : images) {
        if (!ZEOKVXCast<ZEOFace>(image)) continue;
        extruded.sideFaces.Insert(image);
        domainOfFace.Insert(image, number);
        ZEOMathPoint point;
        static_cast<const ZEOEdge*>(edge)->GetStartVertex()->GetPoint(point);
        if (!reference || IsBefore(point, *reference)) reference = point;
      }
    }
    // A point is added even if no side face was found, since a gap would shift the numbers of all
    // later domains.
    extruded.referencePoints.push_back(reference.value_or(ZEOMathPoint()));
  }
  for (const ZEOCell* volume : extruded.body->GetCells(3)) {
    for (const ZEOCell* face : volume->GetCells(2)) {
      // A volume gets the domain of its side faces and profile copies. Faces without a domain must
      // still be known as ends, or a piece that is closed by a target would seem to have no end
      // there.
      if (const int domain = domainOfFace.Get(face)) {
        extruded.domainOfVolume.Insert(volume, domain);
      } else {  // it comes from a target; if both limits have one, it doesn't matter which
        extruded.endFaces[options.limits[0].target ? 0 : 1].Insert(face);
      }
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The pieces

HRESULT Ext::Divide(ZEOQDPolyWorkingObjects& working, const Operands& operands,
                    const ZEOQDPolyExtrudedProfile& extruded, Division& division) {
  ZEOListPtrZEOBody bodies;
  bodies.Append(operands.body);
  bodies.Append(extruded.body);
  ZEOQDPolySubOperator divide(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyCompatibleTopOper(&_PolyFactory, topData, bodies, nullptr);
  });
  if (divide) divide->SetVolumeJournalMode(1);
  if (RunStep(divide, 30.0, 65.0) != S_OK) return E_FAIL;
  division.body = working.Add(divide.TakeResult());
  // This journal leads from the pieces back through the division and the conversion of the body.
  // The journal of the extrusion is left out on purpose, so that sources on that side stop at the
  // cells of the extruded body.
  division.journal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  division.journal->InsertCopy(*operands.bodyJournal);
  division.journal->InsertCopy(*divide.GetJournal());
  SortPieces(operands, extruded, division);
  return S_OK;
}

// Sorts pieces by their sources. Pieces of the profile alone touch the body if they are connected with pieces of it.
void Ext::SortPieces(const Operands& operands, const ZEOQDPolyExtrudedProfile& extruded, Division& division) const {
  // The source of a piece may be a volume of the caller's body or of its polyhedral copy, so both
  // count. If they are the same body, inserting its volumes twice changes nothing.
  ZEOSetOfPtr ofBody, ofProfile;
  for (const ZEOBody* body : {&_VolumeBody, operands.body}) {
    for (const ZEOCell* volume : body->GetCells(3)) ofBody.Insert(volume);
  }
  for (const ZEOCell* volume : extruded.body->GetCells(3)) ofProfile.Insert(volume);
  for (const ZEODomain* lump : division.body->GetDomains()) {
    // Whether a lump holds matter of the body is known only after its last volume, so pieces of
    // the profile alone wait here. If one of them hangs together with a common piece it is
    // touching, if the lump has nothing of the body it is apart.
    std::vector<Selection::Piece> ofProfileOnly;
    bool hasBody = false;
    for (ZEOCell* volume : lump->GetCells(3)) {
      bool isOfBody = false;
      const ZEOCell* extrudedVolume = nullptr;
      for (const ZEOGeometry* source : Selection::GetSources(*division.journal, *volume)) {
        isOfBody = isOfBody || ofBody.Contains(source);
        if (ofProfile.Contains(source)) extrudedVolume = static_cast<const ZEOCell*>(source);
      }
      hasBody = hasBody || isOfBody;
      if (!extrudedVolume && isOfBody) division.ofBodyOnly.Append(volume);
      if (extrudedVolume) (isOfBody ? division.common : ofProfileOnly).push_back({volume, extrudedVolume});
    }
    auto& list = hasBody ? division.touching : division.apart;
    list.insert(list.end(), ofProfileOnly.begin(), ofProfileOnly.end());
  }
}

Ext::Choice Ext::SelectVolumes(const ZEOQDPolyExtrudedProfile& extruded, const Division& division) {
  // A pad adds matter outside the body and chooses among the touching pieces. Pockets and
  // intersections choose among the common ones.
  const bool isPad = options.type == ZEOBoolUnion;
  std::array<Selection::Limit, 2> limits;
  for (const int end : {0, 1}) {
    const Limit& limit = options.limits[end];
    if (limit.IsNext()) limits[end].next = limit.upTo;
    // Only pads need matter to end at. A pocket may run out of the body, so its ends are never
    // open.
    limits[end].isOpen = isPad && limit.IsAlongAxis();
    // The offset is taken along the direction of the options, not the working one, so a reversed
    // attempt searches from the same place.
    if (limit.upTo == Limit::Offset && limit.isReferenceForNext) {
      limits[end].reference = limit.offset * options.direction;
    }
  }
  const Selection selection(extruded, *division.journal, limits, GetWorkingDirection(), _Tolerance);
  Choice choice;
  auto& [kept, rejected, isUncut] = choice;
  selection.Select(isPad ? division.touching : division.common, kept, rejected);

  // A pad changes nothing if the whole extrusion lies inside the body, a pocket if none of it
  // does.
  _ResultInvariant = isPad ? division.touching.empty() && division.apart.empty() : division.common.empty();
  if (isPad) {
    // Pieces that end beyond the body have found no matter to end at.
    for (const Selection::Piece& piece : division.apart) {
      if (!selection.ReachesOpenEnd(*piece.volume)) kept.Append(piece.volume);
    }
    if (kept.Size() == 0 && !division.common.empty()) {
      isUncut = std::ranges::any_of(
          division.touching, [&](const Selection::Piece& piece) { return selection.ReachesBothEnds(*piece.volume); });
      // From inside the last matter on there is nothing to add.
      _ResultInvariant = _ResultInvariant || !(isUncut || limits[0].next || limits[1].next);
    }
  }
  // For a pad, the common pieces are matter that the body already has, so keeping them gives an
  // intermediate body without changing the result. A pocket has no common pieces in this case, so
  // nothing is kept and Attempt returns S_FALSE.
  if (_ResultInvariant) {
    for (const Selection::Piece& piece : division.common) kept.Append(piece.volume);
  }
  return choice;
}

void Ext::ReportIntermediate(const ZEOQDPolyExtrudedProfile& extruded, const Division& division,
                             const ZEOListPtrZEOFace& lostFaces, ZEOKVXJournalList& journal) const {
  ZEOListPtrZEOGeometry ofProfile, others;
  // The two lists are shared and refilled by each call, so they must be used before the next one.
  // A face is always among its own sources, but counts here only if it belongs to the caller's
  // body.
  const auto findSources = [&](ZEOCell& face) {
    ofProfile.RemoveAll();
    others.RemoveAll();
    for (ZEOGeometry* source : Selection::GetSources(*division.journal, face)) {
      if (extruded.HasFace(source)) {
        ofProfile.Append(source);
      } else if (source != &face || _VolumeBody.IsHolding(face)) {
        others.Append(source);
      }
    }
  };
  ZEOSetOfPtr reported;
  for (ZEOCell* face : _IntermediateResult->GetCells(2)) {
    findSources(*face);
    for (const ZEOGeometry* source : ofProfile) reported.Insert(source);
    // A face without a source in the extrusion comes from the body, whose faces are named as its
    // parents. With a complement, such a face gets no parents unless the body itself holds it.
    // Several sources in the extrusion mean absorption, a single one modification, and a face that
    // is its own source needs no report.
    if (ofProfile.Size() == 0) {
      const bool isNew = options.usesComplement && !_VolumeBody.IsHolding(*face);
      journal.ReportCreation(isNew ? ZEOListPtrZEOGeometry() : others, face);
    } else if (ofProfile.Size() > 1) {
      journal.Report(ZEOKVXJournal::Absorption, ofProfile, {face});
    } else if (ofProfile[1] != face) {
      journal.Report(ZEOKVXJournal::Modification, ofProfile, {face});
    }
  }
  // The last step may name edges that end inside a face.
  for (ZEOCell* edge : _IntermediateResult->GetCells(1)) {
    if (!edge->IsOnBorder(*_IntermediateResult) || _VolumeBody.IsHolding(*edge)) continue;
    ZEOListPtrZEOCell faces;
    edge->GetBoundedCells(*_IntermediateResult, faces, 2);
    journal.ReportCreation(ZEOListPtrZEOGeometry(faces), edge);
  }
  ZEOListPtrZEOGeometry deleted;
  for (ZEOFace* face : lostFaces) {
    findSources(*face);
    for (ZEOGeometry* source : ofProfile) {
      // Insert succeeds only for a source not yet seen. A side face split into a kept and a lost
      // part was reported above and isn't deleted, and one with two lost parts is deleted once.
      if (reported.Insert(source) == S_OK) deleted.Append(source);
    }
  }
  if (deleted.Size() > 0) journal.ReportDeletion(deleted);
}

// ---------------------------------------------------------------------------------------------------------------------
// The result

HRESULT Ext::Combine(const ZEOKVXJournalList& intermediateJournal, ZEOBody*& result) {
  ZEOQDPolySubOperator combine(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBooleanTopOper(&_PolyFactory, topData, options.type, &_VolumeBody, _IntermediateResult);
  });
  // Only negative codes are failures here, because a pocket that removes the whole body ends
  // without a result.
  if (RunStep(combine, 65.0, 100.0) < 0) return E_FAIL;
  if (options.complementaryJournal) combine.GetJournal()->Duplicate(*options.complementaryJournal);
  // The intermediate journal goes first, since the boolean operation starts from the cells of the
  // intermediate body.
  InsertJournal(&intermediateJournal);
  InsertJournalOf(combine);
  result = combine.TakeResult();
  return S_OK;
}

// Returns a body of the pieces themselves, which stay separate where they touch.
ZEOBody* Ext::Assemble(const ZEOVolumePartitionBodyToolKit& kit, const ZEOQDPolyExtrudedProfile& extruded,
                       const Division& division, const ZEOListPtrZEOCell& chosen,
                       const ZEOKVXJournalList& intermediateJournal) {
  ZEOListPtrZEOCell volumes;
  // With B of the body only, C common and T touching, a pad gives B, C and T, a pocket B, and an
  // intersection C. A pocket needn't give back rejected pieces, because this way is taken only if
  // there are none.
  if (options.type != ZEOBoolIntersection) volumes.Append(division.ofBodyOnly);
  if (options.type == ZEOBoolUnion) {
    for (const Selection::Piece& piece : division.common) volumes.Append(piece.volume);
  }
  if (options.type != ZEOBoolRemoval) {
    // An invariant pad has its common pieces among the chosen ones too, so they must not be added
    // twice.
    for (ZEOCell* volume : chosen) volumes.AppendOnce(volume);
  }
  ZEOListPtrZEOFace lostFaces;
  ZEOBody* result = volumes.Size() > 0 ? kit.CreateBodyFromVolumes(volumes, 0, &lostFaces) : nullptr;
  if (!result) return nullptr;
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ReportAssembly(*result, extruded, division, lostFaces, *journal);
  if (options.complementaryJournal) journal->Duplicate(*options.complementaryJournal);
  InsertJournal(&intermediateJournal);
  InsertJournal(journal.Get());
  return result;
}

// Leaves out faces of the intermediate body, which has its own journal.
void Ext::ReportAssembly(const ZEOBody& result, const ZEOQDPolyExtrudedProfile& extruded, const Division& division,
                         const ZEOListPtrZEOFace& lostFaces, ZEOKVXJournalList& journal) const {
  // Faces of the intermediate body yield no sources, and sources in the extrusion are skipped, so
  // what remains are links from the body. A face that the division created doesn't count as its
  // own source.
  const auto getSources = [&](ZEOCell& face) {
    ZEOListPtrZEOGeometry sources;
    if (_IntermediateResult->IsHolding(face)) return sources;
    for (ZEOGeometry* source : Selection::GetSources(*division.journal, face)) {
      const bool isOwn = source == &face && !_VolumeBody.IsHolding(face);
      if (!isOwn && !extruded.HasFace(source)) sources.Append(source);
    }
    return sources;
  };
  ZEOSetOfPtr reported;
  for (ZEOCell* face : result.GetCells(2)) {
    const ZEOListPtrZEOGeometry sources = getSources(*face);
    for (const ZEOGeometry* source : sources) reported.Insert(source);
    // A face that is still its own source is unchanged and needs no report.
    if (sources.Size() == 0 || sources.Locate(face)) continue;
    journal.Report(sources.Size() == 1 ? ZEOKVXJournal::Modification : ZEOKVXJournal::Absorption, sources, {face});
  }
  ZEOListPtrZEOGeometry deleted;
  // Faces of the intermediate body that the result doesn't have, such as walls between a pad and
  // the body, end here.
  for (ZEOCell* face : _IntermediateResult->GetCells(2)) {
    if (!result.IsHolding(*face)) deleted.Append(face);
  }
  for (ZEOFace* face : lostFaces) {
    for (ZEOGeometry* source : getSources(*face)) {
      if (reported.Insert(source) == S_OK) deleted.Append(source);
    }
  }
  if (deleted.Size() > 0) journal.ReportDeletion(deleted);
}
