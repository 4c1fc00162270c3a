/*
 * Sweeps a guide, an open wire or a lone vertex, along two profile wires and returns the faces in
 * between as a body of open shells. RunOperator converts the inputs, then makes one attempt after
 * another, giving up couples first and the shape of faces and guide later. In an attempt,
 * PlanStrips cuts the profiles into pieces at coupled places, BuildStrips builds a strip for each
 * piece, and IsSound rejects a result that crosses itself. Options have to be set before the run;
 * the boundary chains are read after it. The record code stores the options and restores them on
 * loading.
 */
#include "public/ZEOQDPolyAdaptiveExtrusionTopOper.h"

#include <algorithm>
#include <array>
#include <optional>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyAdaptiveExtrusionCoupling.h"
#include "ZEOQDPolyAdaptiveExtrusionStripEngine.h"
#include "ZEOQDPolyMovedWire.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "extrusion/ZEOQDPolyShortBars.h"
#include "extrusion/ZEOQDPolyStepOptions.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

// Keeps the inputs, options and outcome of one extrusion. Guide and profiles are held by reference
// or pointer, so they have to outlive it. _Bend and _IsOneRibbon belong to the current attempt:
// RunOperator sets the first before it calls Extrude, BuildStrips sets the second, and IsSound
// reads that right afterwards.
class ZEOQDPolyAdaptiveExtrusionTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyAdaptiveExtrusionTopExt, "PolyAdaptiveExtrusion")

  struct Options {
    ZEOMathDirection direction;
    // Expected to be 1 or -1, relative to the wire of the profile. DumpExt prints other values as
    // unexpected.
    std::array<short, 2> orientations;  // of the profiles
    bool isImplicit = false;
    // Only matters together with isImplicit, because it is handed to the search for implicit
    // couples and to nothing else in the run.
    std::array<bool, 2> extrapolates = {};
    // Leaves out the last attempt, in which the guide itself may be bent.
    bool keepsGuideInShape = false;
    // 1 numbers the strips, 2 numbers the groups between explicit couples, and with other values
    // the faces get the info 0.
    int infoMode = 0;
    // Vertices of both profiles that are coupled, and the bodies that contain them.
    bool isExplicit = false;
    std::array<ZEOBody*, 2> coupleBodies = {};
    // Entry k of the first list is coupled with entry k of the second, so isExplicit requires
    // lists of equal size.
    std::array<ZEOListPtrZEOVertex, 2> couples;
  };

  // The options are initialized by position. A new member of Options therefore has to be added to
  // this list at the same place, or the values after it shift.
  ZEOQDPolyAdaptiveExtrusionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& guide,
                                   ZEOBody& startProfile, ZEOBody& endProfile, const ZEOMathDirection& direction,
                                   const std::array<short, 2>& orientations)
      : ZEOQDPolyOperTopExt(factory, topData),
        options{direction, orientations, false, {}, false, 0, false, {}, {}},
        _Guide(guide),
        _Profiles{&startProfile, &endProfile} {}

  int RunOperator() override;
  void Clear() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  // Has to grow when DescribeRecord gets another field, and that field may then be read only from
  // the new version on.
  short GetRecordVersion() const override { return 3; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

  // Replaces former couples. Returns E_FAIL, and leaves the explicit way out of the run, if they
  // can't be used.
  HRESULT SetCouples(const std::array<ZEOBody*, 2>& bodies, const std::array<ZEOListPtrZEOVertex, 2>& couples);

  // This chain and the opposite one are filled while strips are built, so they are meaningful only
  // after RunOperator has returned S_OK.
  const ZEOQDPolyEdgeChain& GetBoundaryOnGuide() const { return _OnGuide; }
  const ZEOQDPolyEdgeChain& GetOppositeBoundary() const { return _Opposite; }

  Options options;
  // Has to be set before the record is read, because DescribeRecord picks the bodies and vertices
  // of the couples from it.
  ZEOListPtrZEOIKVXObject recordedFurther;  // from a record, for the couples

 private:
  using Coupling = ZEOQDPolyAdaptiveExtrusionCoupling;
  // A strip to build.
  struct Piece {
    // The parts of the start and end profiles between two cuts. One part may be empty, as when a
    // vertex is coupled with two vertices of the other profile.
    Coupling::Chains chains;
    // True for a side on which the piece starts at or behind the end of the given profile. Its
    // lateral edges then become part of the opposite boundary.
    std::array<bool, 2> areExtensions;
    int journalInfo;
  };
  // Explicit cuts at the given couples and, if isImplicit is set, divides the groups further.
  // Implicit ignores the given couples. Single makes one strip of the whole profiles.
  enum class Way { Explicit, Implicit, Single };
  // What may be deformed. RunOperator goes through the values in this order, so the mildest one
  // that works is used.
  enum class Bend { Nothing, Faces, Guide };
  // Found once per run from the converted guide and profiles, since it doesn't depend on the
  // attempt.
  bool _HasLegsAlongProfiles = false;
  // The state of the current attempt.
  Bend _Bend = Bend::Nothing;
  bool _IsOneRibbon = false;

  bool IsUsable(const ZEOBody& body) const;
  bool HasLegsAlong(const ZEOBody& guide, const Coupling::Chains& profiles) const;
  bool IsSound(ZEOBody& result);
  ZEOBody* Extrude(ZEOBody& guide, const Coupling::Chains& chains, Way way, ZEOQDPolyWorkingObjects& made);
  HRESULT PlanStrips(const Coupling::Chains& chains, Way way, ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made,
                     std::vector<Piece>& pieces) const;
  ZEOBody* BuildStrips(ZEOBody& firstGuide, const std::vector<Piece>& pieces, ZEOKVXJournalList* journal,
                       ZEOQDPolyWorkingObjects& made);

  ZEOBody& _Guide;
  const std::array<ZEOBody*, 2> _Profiles;
  ZEOQDPolyEdgeChain _OnGuide, _Opposite;
  ZEOQDPolyErrorOfAttempt _Error;
};

using Ext = ZEOQDPolyAdaptiveExtrusionTopExt;
using Chain = ZEOQDPolyEdgeChain;

// ---------------------------------------------------------------------------------------------------------------------
// The run

// If the extrusion can't be built with all couples, or crosses itself, it is built with implicit couples only, and then
// as a single strip. If all this fails, faces beside bent profiles may be bent, and finally the guide, too: when it is
// rotated as a whole, its copy may cross the profiles.
int Ext::RunOperator() {
  // A repeated run must not start with the boundaries or the error of the former one.
  Clear();
  if (!IsUsable(_Guide) || !IsUsable(*_Profiles[0]) || !IsUsable(*_Profiles[1])) {
    return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  }
  // Lasts for the whole run, because all attempts start from the same converted bodies. What an
  // attempt creates goes into its own holder further down.
  ZEOQDPolyWorkingObjects converted;
  const auto getPolyhedral = [&](ZEOBody& body) {
    return ZEOQDPolyOperUtil::GetPolyhedralBody(_PolyFactory, GetSoftwareConfiguration(), body, ZEOKVXJournal::Creation,
                                                GetWorkingJournal(), converted);
  };
  Coupling::Chains chains;
  for (const int side : {0, 1}) {
    const ZEOBody* profile = getPolyhedral(*_Profiles[side]);
    if (!profile) return E_FAIL;
    // Lists count from 1, and the creating function accepts a profile only if it is a single wire,
    // so the first domain is that wire.
    chains[side] = Chain::FromWire(*ZEOKVXCast<ZEOWire>(profile->GetDomains()[1]), options.orientations[side]);
  }
  ZEOBody* guide = getPolyhedral(_Guide);
  if (!guide) return E_FAIL;
  guide = ZEOQDPolyDropShortBars(*guide, _PolyFactory, _ToolKit, GetWorkingJournal(), converted);
  // Comes after short bars are dropped, so that it judges the same guide that the strips are built
  // from.
  _HasLegsAlongProfiles = HasLegsAlong(*guide, chains);
  // The ways are ordered from most couples to none. With both kinds of couples, Bend::Nothing and
  // Bend::Faces try three ways each and Bend::Guide only Single, which makes up to 3 + 3 + 1 = 7
  // attempts. Without couples there are at most 1 + 1 + 1 = 3.
  std::vector<Way> ways;
  if (options.isExplicit) ways.push_back(Way::Explicit);
  if (options.isImplicit) ways.push_back(Way::Implicit);
  ways.push_back(Way::Single);
  for (const Bend bend : {Bend::Nothing, Bend::Faces, Bend::Guide}) {
    if (bend == Bend::Guide && options.keepsGuideInShape) break;
    _Bend = bend;
    for (const Way way : ways) {
      if (bend == Bend::Guide && way != Way::Single) continue;
      ZEOQDPolyWorkingObjects made;
      ZEOBody* result = Extrude(*guide, chains, way, made);
      // Has to come before the test for a missing result. Otherwise an interrupted attempt would
      // count as a failed one, and the next would start.
      if (HasBeenInterrupted()) return E_FAIL;
      if (!result) continue;
      // Vertices of the guide have replaced the first vertices of converted profiles.
      for (const int side : {0, 1}) {
        ZEOVertex* first = chains[side].GetVertex(0);
        // A first vertex that the given profile still holds is in use and is not reported.
        if (!_Profiles[side]->IsHolding(*first)) ReportDeletion(first);
      }
      // Errors of earlier attempts don't matter once one has succeeded. The result is then
      // released from the holder, which ends with this pass of the loop.
      _Error.Reset();
      SetResult(made.Release(result));
      return S_OK;
    }
  }
  // An attempt can fail without an error, for instance if no coupling is found or the strips don't
  // form an open shell. The distance between the last vertices of the profiles then selects the
  // message.
  if (!_Error) {
    // The guide can't shrink to a point.
    ZEOMathPoint ends[2];
    for (const int side : {0, 1}) chains[side].GetVertex(chains[side].GetNbEdges())->GetPoint(ends[side]);
    const bool doMeet = ends[0].DistanceTo(ends[1]) <= _Tolerance.ResolutionForLengthTest();
    return Fail(doMeet ? "QDPolyInProfilesThatMeet" : "QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243",
                _Guide.GetCells(1));
  }
  // An attempt that fails with an error replaces the former one, so the latest is reported and not
  // that of the first attempt.
  SetPendingError(_Error.Detach());
  return E_FAIL;
}

// Strips share vertices with all three bodies, so these have to be in the same factory.
bool Ext::IsUsable(const ZEOBody& body) const {
  // Domains other than wires pass, which admits a lone vertex as guide. A wire needs either exact
  // topology or a layout that can be computed.
  const auto isUsable = [](const ZEODomain* domain) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    return !wire || ZEOTopTools::IsAKVXExactTopology(wire) || ZEOQDPolyWireLayout::CanLayOut(*wire);
  };
  return ZEOGeoPolyFactory::GetPolyFactory(body.GetContainer()) == &_PolyFactory &&
         std::ranges::all_of(body.GetDomains(), isUsable);
}

// Looks for a bar of the guide that is parallel to a bar of a profile, within the length
// resolution. One profile with such a bar is enough. A guide that is a lone vertex has no bars,
// hence false.
bool Ext::HasLegsAlong(const ZEOBody& guide, const Coupling::Chains& profiles) const {
  const auto* wire = ZEOKVXCast<ZEOWire>(guide.GetDomains()[1]);
  if (!wire) return false;
  const auto getPoints = [](const Chain& chain) { return ZEOQDPolyGetPointsAlong(chain.cells, chain.orientations); };
  const ZEOListValZEOMathPoint onGuide = getPoints(Chain::FromWire(*wire, 1));
  return std::ranges::any_of(profiles, [&](const Chain& profile) {
    return ZEOQDPolyHasParallelBars(onGuide, getPoints(profile), _Tolerance.ResolutionForLengthTest());
  });
}

// The options stay as they are, because they are input for the next run as well.
void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _OnGuide = _Opposite = {};
  _Error.Reset();
}

// Makes one attempt and returns null if it fails. The attempt writes to a journal of its own,
// which is copied into the working journal only after the result has been found sound. So failed
// attempts leave no entries for bodies that were given up. Without a working journal nothing is
// recorded.
ZEOBody* Ext::Extrude(ZEOBody& guide, const Coupling::Chains& chains, Way way, ZEOQDPolyWorkingObjects& made) {
  ZEOKVXJournalList* const all = GetWorkingJournal();
  const ZEORef<ZEOKVXJournalList> journal(all ? new ZEOKVXJournalList(GetSoftwareConfiguration()) : nullptr);
  std::vector<Piece> pieces;
  if (PlanStrips(chains, way, journal.Get(), made, pieces) < 0) return nullptr;
  ZEOBody* result = BuildStrips(guide, pieces, journal.Get(), made);
  if (!result || !IsSound(*result)) return nullptr;
  if (all) all->InsertCopy(*journal);
  return result;
}

// The first check accepts faces that lie on each other.
bool Ext::IsSound(ZEOBody& result) {
  // One ribbon is accepted without further checks. Other results are tested for self-intersection
  // only if they have passed the first check. A failure leaves an error, so RunOperator reports it
  // if no later attempt succeeds.
  const bool isSound = _IsOneRibbon || (IsResultZEOBodyReady(result) && !_ToolKit.IsSelfIntersecting(result, 2));
  if (!isSound) {
    _Error.Reset(new ZEOTopOpInError("QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242", "QDPolyOperators"));
  }
  return isSound;
}

HRESULT Ext::PlanStrips(const Coupling::Chains& chains, Way way, ZEOKVXJournalList* journal,
                        ZEOQDPolyWorkingObjects& made, std::vector<Piece>& pieces) const {
  // The parts between given couples. Each of them may be divided further.
  std::vector<Coupling::Chains> groups{chains};
  std::array<bool, 2> extrapolates = options.extrapolates;  // at the end of the last group
  if (way == Way::Explicit) {
    Coupling coupling(_ToolKit, _PolyFactory, options.direction, journal, made);
    if (coupling.CoupleExplicitly(chains, options.couples) < 0) return E_FAIL;
    // Once the given couples reach the ends, the last group isn't extended on either side.
    if (coupling.ReachesEnds()) extrapolates = {};
    groups.clear();
    // The cuts refer to the chains of the coupling, not to those passed in. Cuts {0, 0}, {2, 3}
    // and {5, 4} make two groups: 0 to 2 with 0 to 3, and 2 to 5 with 3 to 4.
    const auto& cuts = coupling.GetCuts();
    for (std::size_t k = 1; k < cuts.size(); ++k) {
      groups.push_back({coupling.GetChains()[0].GetPart(cuts[k - 1][0], cuts[k][0]),
                        coupling.GetChains()[1].GetPart(cuts[k - 1][1], cuts[k][1])});
    }
  }
  int number = 0;
  for (std::size_t group = 0; group < groups.size(); ++group) {
    const auto addPiece = [&](const Coupling::Chains& piece, const std::array<bool, 2>& areExtensions) {
      ++number;
      // If the first of two groups is divided into two pieces and the second stays whole, mode 1
      // gives 1, 2, 3 and mode 2 gives 1, 1, 2.
      const int info = options.infoMode == 1 ? number : options.infoMode == 2 ? static_cast<int>(group) + 1 : 0;
      pieces.push_back({piece, areExtensions, info});
    };
    const Coupling::Chains& whole = groups[group];
    // A group with an empty side has no edges there that could be coupled, so it stays one piece.
    if (way == Way::Single || !options.isImplicit || whole[0].GetNbEdges() == 0 || whole[1].GetNbEdges() == 0) {
      addPiece(whole, {});
      continue;
    }
    Coupling coupling(_ToolKit, _PolyFactory, options.direction, journal, made);
    // An inner group ends at a given couple, where the next group begins. Extending it would run
    // into that group, so only the last one may be extrapolated.
    const bool isLast = group + 1 == groups.size();
    if (coupling.CoupleImplicitly(whole, isLast ? extrapolates : std::array<bool, 2>{}) < 0) return E_FAIL;
    const auto& cuts = coupling.GetCuts();
    for (std::size_t k = 1; k < cuts.size(); ++k) {
      Coupling::Chains piece;
      std::array<bool, 2> areExtensions;
      for (const int side : {0, 1}) {
        piece[side] = coupling.GetChains()[side].GetPart(cuts[k - 1][side], cuts[k][side]);
        // The start of the piece decides. With cuts at 3, 5 and 6 and an extension that starts at
        // 5, the piece from 3 to 5 isn't an extension and the one from 5 to 6 is.
        areExtensions[side] = cuts[k - 1][side] >= coupling.GetStartOfExtension(side);
      }
      addPiece(piece, areExtensions);
    }
  }
  return S_OK;
}

// Each strip begins at the wire on which the previous one ended. Returns null unless they form one open shell. Only a
// single strip may have gaps.
ZEOBody* Ext::BuildStrips(ZEOBody& firstGuide, const std::vector<Piece>& pieces, ZEOKVXJournalList* journal,
                          ZEOQDPolyWorkingObjects& made) {
  ZEOBody* guide = &firstGuide;
  ZEOQDPolyOrientedCells faces;
  ZEOListPtrZEOCell guideSources;
  Chain extensions[2];
  // Percentage of the progress for one strip. With four pieces it is 25, and the second strip
  // covers 25 to 50.
  const double share = 100.0 / static_cast<double>(pieces.size());
  for (std::size_t k = 0; k < pieces.size(); ++k) {
    const auto& [chains, areExtensions, journalInfo] = pieces[k];
    ZEOQDPolyAdaptiveExtrusionStripEngine engine(_PolyFactory, *guide, chains, options.direction,
                                                 GetSoftwareConfiguration());
    engine.RecordKVXProgressBar(
        CreateChildProgressBar(static_cast<double>(k) * share, static_cast<double>(k + 1) * share));
    // A single strip is both first and last.
    engine.strip.isFirst = k == 0;
    engine.strip.isLast = k + 1 == pieces.size();
    engine.strip.faceJournalInfo = journalInfo;
    // Empty for the first strip. Later strips get the list that the engine before them has left.
    engine.guideSources = guideSources;
    // At most one of these two flags is set, and with Bend::Nothing neither is.
    engine.allowsBentFaces = _Bend == Bend::Faces;
    engine.bendsGuide = _Bend == Bend::Guide;
    // The legs were looked for along the whole profiles, which says nothing about a certain piece
    // of them. So the finding is passed on only if there is a single strip.
    engine.hasLegsAlongChains = _HasLegsAlongProfiles && pieces.size() == 1;
    const HRESULT code = engine.Run(journal);
    // Passes the interruption on to this operator, where RunOperator asks for it after the
    // attempt.
    if (engine.HasBeenInterrupted()) Interrupt();
    if (code < 0) {
      _Error.Reset(engine.TakeError());
      return nullptr;
    }
    // Several strips never count as one ribbon, even if each of them is one, so that IsSound
    // checks how they lie to each other.
    _IsOneRibbon = pieces.size() == 1 && engine.IsOneRibbon();
    const ZEOBody* strip = made.Add(engine.TakeStrip());
    for (const ZEODomain* domain : strip->GetDomains()) faces.Append(*domain);
    // From the second strip on, the guide is a wire between two strips and no input of the
    // operator. Its cells are therefore taken out of the journal.
    if (journal && k > 0) ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(*guide, *journal, 1, 0);
    // Only the first strip begins at the guide that was given.
    if (k == 0) engine.GetBoundaryEdgesFromInputWire(_OnGuide.cells, &_OnGuide.orientations);
    engine.GetBoundaryEdgesFromOffsetWire(_Opposite.cells, &_Opposite.orientations);
    for (const int side : {0, 1}) {
      if (areExtensions[side]) extensions[side].Append(engine.GetLateralEdges(side));
    }
    guide = made.Add(engine.TakeOffsetWire());
    guideSources = engine.guideSources;
  }
  // If profiles were extended, the border continues along them.
  Chain opposite = extensions[0];
  // The chain leads outwards along the extension of the start profile, across the far end, and
  // back along the extension of the end profile, which is why that one is reversed. Without
  // extensions it stays unchanged.
  opposite.Append(_Opposite);
  opposite.Append(extensions[1].GetReversed());
  _Opposite = opposite;

  ZEOBody* result = made.Add(CreateBodyFromListOfCells(faces));
  const auto isOpen = [](const ZEODomain* domain) {
    const auto* shell = ZEOKVXCast<ZEOShell>(domain);
    return shell && !shell->IsClosed();
  };
  // Strips that fall apart into several domains make the attempt fail, so that RunOperator goes on
  // with fewer couples.
  if (!result || (pieces.size() > 1 && result->GetDomains().Size() != 1)) return nullptr;
  return std::ranges::all_of(result->GetDomains(), isOpen) ? result : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Couples, record and dump

HRESULT Ext::SetCouples(const std::array<ZEOBody*, 2>& bodies, const std::array<ZEOListPtrZEOVertex, 2>& couples) {
  options.coupleBodies = bodies;
  options.couples = couples;
  // Both bodies are needed, as well as equally many vertices on both sides, at least one, and no
  // null among them.
  options.isExplicit = bodies[0] && bodies[1] && couples[0].Size() > 0 && couples[0].Size() == couples[1].Size() &&
                       !couples[0].Locate(nullptr) && !couples[1].Locate(nullptr);
  return options.isExplicit ? S_OK : E_FAIL;
}

// The order is a contract with the loading code: guide, start and end profile are read as inputs 1
// to 3, and DescribeRecord expects the couple bodies first, then the start vertices, then the end
// vertices.
void Ext::RequireDefinitionOfInputAndOutputObjects() {
  for (ZEOBody* body : {&_Guide, _Profiles[0], _Profiles[1]}) AddInputBody(body, ZEOReadInput);
  for (ZEOBody* body : options.coupleBodies) {
    if (body) AddInputBody(body, ZEOFurtherInput);
  }
  ZEOListPtrZEOVertex vertices = options.couples[0];
  vertices.Append(options.couples[1]);
  if (vertices.Size() > 0) AddInputObjects(ZEOListPtrZEOIKVXObject(vertices), ZEOFurtherInput);
}

// Serves for writing and reading alike, so the order of the calls is the format of the record.
// Couples are stored as flags and counts only, while their objects are among the further inputs.
void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  const bool isReading = record.IsReading();
  record.Direction("RefDirection", options.direction);
  for (short& orientation : options.orientations) record.Short("", orientation);
  record.Boolean("", options.isImplicit);
  if (options.isImplicit) {
    // Set before the flags are read, so that both are on if an older record doesn't contain them.
    if (isReading) options.extrapolates = {true, true};
    for (bool& extrapolates : options.extrapolates) record.Boolean("", extrapolates, 3);
  }
  record.Long("", options.infoMode, 3);
  // In version 1, a record without implicit coupling ends here.
  if (isReading && record.GetVersion() == 1 && !options.isImplicit) return;
  std::array<bool, 2> hasBody{options.coupleBodies[0] != nullptr, options.coupleBodies[1] != nullptr};
  std::array<short, 2> counts{static_cast<short>(options.couples[0].Size()),
                              static_cast<short>(options.couples[1].Size())};
  for (bool& has : hasBody) record.Boolean("", has);
  for (short& count : counts) record.Short("", count);
  if (!isReading) return;
  // Guards the indexed access below. With two bodies and two couples, 1 + 1 + 2 + 2 = 6 further
  // inputs are required.
  record.Require(counts[0] >= 0 && counts[1] >= 0 &&
                 hasBody[0] + hasBody[1] + counts[0] + counts[1] == recordedFurther.Size());
  // No further inputs means that there are no couples, which is no error.
  if (!record.IsSound() || recordedFurther.Size() == 0) return;
  int next = 0;
  std::array<ZEOBody*, 2> bodies{};
  std::array<ZEOListPtrZEOVertex, 2> couples;
  for (const int side : {0, 1}) {
    // The index is raised before it is used, as lists count from 1. In the example with six
    // inputs, the bodies are 1 and 2, the start vertices 3 and 4, and the end vertices 5 and 6.
    if (hasBody[side]) bodies[side] = ZEOKVXCast<ZEOBody>(recordedFurther[++next]);
  }
  for (const int side : {0, 1}) {
    for (int k = 0; k < counts[side]; ++k) couples[side].Append(ZEOKVXCast<ZEOVertex>(recordedFurther[++next]));
  }
  SetCouples(bodies, couples);
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "#    ZEOQDPolyAdaptiveExtrusion     ", GetSoftwareConfiguration());
  out << "  * Body To Extrude  = " << ZEOQDPolyNameAndTag{&_Guide} << "\n\n Ref Direction = " << options.direction
      << "\n";
  const char* const titles[] = {"  * START Profile Body = ", "  *  END  Profile Body = "};
  for (const int side : {0, 1}) {
    const short orientation = options.orientations[side];
    out << titles[side] << ZEOQDPolyNameAndTag{_Profiles[side]} << " with Relative orientation = ";
    if (orientation == 1 || orientation == -1) {
      out << (orientation == 1 ? "POSITIVE\n" : "NEGATIVE\n");
    } else {
      out << "UNEXPECTED VALUE : " << orientation << "\n";
    }
  }
  if (options.couples[0].Size() + options.couples[1].Size() == 0) {
    out << "  * No explicit coupling has been specified ! \n\n";
  } else {
    out << "  * Explicit COUPLING has been ENABLED : \n";
    const char* const names[] = {" Explicit Coupling Body At START ", " Explicit Coupling Body At  END  "};
    for (const int side : {0, 1}) {
      if (const ZEOBody* body = options.coupleBodies[side]) {
        out << "  *" << names[side] << "= " << ZEOQDPolyNameAndTag{body} << "\n";
      } else {
        out << "  - NO" << names[side] << "\n";
      }
    }
    ZEOQDPolyDumpCouples(out, options.couples, {" vertices on start profile and ", " vertices on end profile"});
  }
  out << (options.isImplicit ? "  * Implicit COUPLING has been ENABLED : \n"
                             : "  * No implicit coupling has been required ! \n\n");
  out << " EXTRAPOLATION on START is " << (options.extrapolates[0] ? "ENABLED \n" : " DISABLED\n")
      << " EXTRAPOLATION on  END  is " << (options.extrapolates[1] ? "ENABLED \n\n" : " DISABLED\n\n")
      << " JOURNALING - Additional Information Mode = " << options.infoMode
      << (options.infoMode == 0   ? " (no requirement)"
          : options.infoMode == 1 ? " (strip by strip from guide)"
          : options.infoMode == 2 ? " (group by group from guide to next explicit coupling etc ...)"
                                  : " (unexpected value)")
      << "\n";
}

void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  out << "\n\n   - Output Boundary Edges On Guide";
  _OnGuide.Dump(out);
  out << "\n   - Output Opposite Boundary Edges";
  _Opposite.Dump(out);
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyAdaptiveExtrusionTopOper)

using Oper = ZEOQDPolyAdaptiveExtrusionTopOper;

HRESULT Oper::EnableExplicitCouplingMode(ZEOBody* startBody, ZEOBody* endBody, const ZEOListPtrZEOVertex& startVertices,
                                         const ZEOListPtrZEOVertex& endVertices) {
  return GetExtension().SetCouples({startBody, endBody}, {startVertices, endVertices});
}
// Values other than 0 switch the extrapolation on for that side.
void Oper::EnableImplicitCouplingMode(unsigned char extrapolatesStart, unsigned char extrapolatesEnd) {
  GetExtension().options.isImplicit = true;
  GetExtension().options.extrapolates = {extrapolatesStart != 0, extrapolatesEnd != 0};
}
void ZEOQDPolyKeepGuideInShape(Oper& extrusion) {
  static_cast<Ext&>(extrusion.GetPolyOperExtension()).options.keepsGuideInShape = true;
}
// Modes other than 1 and 2 aren't rejected here; they have the effect of 0 when the pieces are
// numbered.
void Oper::SetAddInfoMode(int mode) { GetExtension().options.infoMode = mode; }
// The orientations are optional, and null skips them. Entry k belongs to edge k.
void Oper::GetOutputBoundaryEdgesFromInputWireBody(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations) const {
  edges = GetExtension().GetBoundaryOnGuide().cells;
  if (orientations) *orientations = GetExtension().GetBoundaryOnGuide().orientations;
}
void Oper::GetOutputBoundaryEdgesFromOffsetWireBody(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations) const {
  edges = GetExtension().GetOppositeBoundary().cells;
  if (orientations) *orientations = GetExtension().GetOppositeBoundary().orientations;
}

namespace {

// Returns whether the body is a single open wire that is polyhedral, or made of lines.
bool IsOpenWire(ZEOSoftwareConfiguration* configuration, const ZEOBody* body) {
  // A null body, several domains or a domain that isn't a wire all end in a null wire, which is
  // refused below.
  const auto* wire = body && body->GetDomains().Size() == 1 ? ZEOKVXCast<ZEOWire>(body->GetDomains()[1]) : nullptr;
  if (!wire || wire->GetNbEdges() == 0 || wire->IsClosed()) return false;
  unsigned char isInfinite = 0;
  // Lines are accepted only if they are finite. This is asked only for bodies that aren't
  // polyhedral already.
  return ZEOQDPolyArePolyhedral(body) ||
         (ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, body, &isInfinite) && !isInfinite);
}

bool IsLoneVertex(const ZEOBody* body) {
  return body && body->GetDomains().Size() == 1 && body->GetDimension() == 0 &&
         body->GetDomains()[1]->GetNbCells() == 1;
}

}  // namespace

// Returns null unless both profiles are open wires and the guide is an open wire or a lone vertex.
// RunOperator relies on this when it takes the first domain of a profile as its wire.
ZEOQDPolyAdaptiveExtrusionTopOper* ZEOCreatePolyAdaptiveExtrusionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* guide,
                                                                         const ZEOMathDirection& direction,
                                                                         ZEOBody* startProfile, ZEOBody* endProfile,
                                                                         short startOrientation, short endOrientation) {
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  for (const ZEOBody* body : {guide, startProfile, endProfile}) {
    const bool isUsable = IsOpenWire(configuration, body) || (body == guide && IsLoneVertex(body));
    if (!isUsable) return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyAdaptiveExtrusionTopOper>(
      factory, topData, *guide, *startProfile, *endProfile, direction,
      std::array<short, 2>{startOrientation, endOrientation});
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyAdaptiveExtrusion(ZEOKVXStream& stream, short level,
                                                                          short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // Direction and orientations are only fillers here, since reading the record overwrites them.
  // Missing or unsuitable inputs make the result null, which is passed on to Finish.
  ZEOQDPolyAdaptiveExtrusionTopOper* loaded = ZEOCreatePolyAdaptiveExtrusionTopOper(
      loader.GetFactory(), &loader.GetTopData(), loader.GetReadInput<ZEOBody>(1), ZEOMathDirection(),
      loader.GetReadInput<ZEOBody>(2), loader.GetReadInput<ZEOBody>(3), 1, 1);
  if (loaded) {
    auto& extension = static_cast<ZEOQDPolyAdaptiveExtrusionTopExt&>(loaded->GetPolyOperExtension());
    // Must precede Finish, so that the objects are there when the couples are read from the
    // record.
    extension.recordedFurther = loader.GetFurtherInputs();
  }
  return loader.Finish(loaded);
}
