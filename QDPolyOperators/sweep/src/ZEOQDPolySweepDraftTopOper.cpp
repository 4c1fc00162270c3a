/*
 * Sweeps the wires of a guide into strips whose angles and lengths come from profiles, and
 * provides the operator, its factories and its record and replay. The setters validate input and
 * store it in the options of the extension. RunOperator then calls Compute, which works on copies
 * of the profiles, prepares the guide, splits its wires into groups and builds strips group by
 * group, collecting the outputs that the getters later copy. If an attempt gives no body, the run
 * may repeat Compute with one changed setting. DescribeRecord uses one field order for writing and
 * reading, and the loader peeks at the first fields, since they decide which factory creates the
 * operator.
 */
#include "public/ZEOQDPolySweepDraftTopOper.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <numbers>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOTraceOtherWay.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyClosedEdges.h"
#include "ZEOQDPolyMoveValues.h"
#include "ZEOQDPolySweepDraftAdvTopExt.h"
#include "ZEOQDPolyTouchingWires.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "extrusion/ZEOQDPolyShortBars.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"

using Ext = ZEOQDPolySweepDraftTopExt;
using Options = ZEOQDPolySweepDraftOptions;
using Constraint = ZEOQDPolySweepDraftPlanarProfileConstraint;

// The working plane passes through the origin with the direction as its normal.
// options.clientPlane stays empty here, so AddStrip refuses strips that go up to a plane.
Ext::ZEOQDPolySweepDraftTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& guide,
                               const ZEOMathDirection& direction)
    : ZEOQDPolyStripsTopExt(factory, topData, {{0, 0, 0}, direction}), _Guide(guide) {}

Ext::ZEOQDPolySweepDraftTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& guide,
                               const ZEOMathPlane& plane)
    : ZEOQDPolyStripsTopExt(factory, topData, plane), _Guide(guide) {
  // Marks the plane as given by the caller: AddStrip needs it for strips up to the plane, and
  // DescribeRecord then records a plane instead of a direction.
  options.clientPlane = plane;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int Ext::RunOperator() {
  const ZEOQDPolyTimedStep timed("PolySweepDraft RunOperator");
  Clear();
  // Checked before any geometry is made. With a profile of 2 strips and 1 additional strip there
  // are 3, so a starting rank of 3 passes and 4 fails.
  if (CountStrips() < options.ribbonStartingRank) return Fail("QDPolyInPolySweepDraftBadProfile_ERR_9232");
  ZEOBody* result = Compute({});
  // Each attempt names one setting and leaves the others at their defaults, so retries don't add
  // up: the attempt that joins touching wires follows the wires between again. The other way is
  // traced only if it gave a body.
  const auto tryOnceMore = [&](const Attempt& attempt, const char* way) {
    result = Compute(attempt);
    if (result) ZEOTraceOtherWay(way);
  };
  // If short bars were removed, or profiles change along the wires, a strip that follows the wires in between may cross
  // others that a straight strip doesn't.
  if (!result && _HasDividedWay) tryOnceMore({.followsWires = false}, "strips that don't follow the wires between");
  // If profiles turn much along the wires, it may depend on the diagonals of the strips whether they cross.
  if (!result && options.volumeClosure && !_Profiles.atVertices.empty()) {
    tryOnceMore({.isCutFromStart = true}, "strips that are cut along the other diagonals");
  }
  // DoWiresTouch does a trial join, so it comes last in the condition and runs only when there is
  // still no result and the user hasn't interrupted.
  if (!result && !HasBeenInterrupted() && DoWiresTouch()) {
    tryOnceMore({.joinsTouchingWires = true}, "the strips of wires that touch, joined first");
  }
  SetResult(result);
  return result ? S_OK : E_FAIL;
}

// Finds out by trying: the join returns the guide itself if there was nothing to join, so another
// address means that wires touch. No journal is passed, because this trial must leave no trace in
// the result's journal, and the joined body is needed for the comparison alone.
bool Ext::DoWiresTouch() const {
  ZEOQDPolyWorkingObjects made;
  return _Guide.IsHomogeneous(1) &&
         ZEOQDPolyJoinTouchingWires(_Guide, ZEOQDPolyTouch::Others, _ToolKit, nullptr, made) != &_Guide;
}

// Counts the strips of one profile and those that follow it. All profiles must have the same number, otherwise the run
// fails later.
int Ext::CountStrips() const {
  // The global profile takes precedence, then the first local one stands for all local ones.
  // Without either, the additional strips are counted alone.
  const Profile* profile = options.globalProfile           ? &*options.globalProfile
                           : options.localProfiles.empty() ? nullptr
                                                           : &options.localProfiles.front();
  return static_cast<int>(options.strips.size()) + (profile ? profile->GetNbStrips() : 0);
}

// Compares values exactly and leaves out the vertices, so two profiles at different vertices count
// as the same if their strips agree.
static bool AreSame(const ZEOQDPolySweepDraftProfile& first, const ZEOQDPolySweepDraftProfile& second) {
  return first.angles == second.angles && first.lengths == second.lengths;
}

// Does one complete attempt and returns null on failure. It starts from cleared outputs and fresh
// copies of the profiles, so that nothing of an earlier attempt gets into this one. The order
// matters: the guide must be final, with its vertices replaced in the profiles, before profiles
// are compared or distributed to groups.
ZEOBody* Ext::Compute(const Attempt& attempt) {
  if (HasBeenInterrupted()) return nullptr;
  Clear();
  _Attempt = attempt;
  const Cleaner cleaner{*this};
  // CutGuide sets these to vertices of a body made for one attempt, so an image left by the
  // previous attempt must go before the guide is prepared again.
  for (Constraint& constraint : options.constraints) constraint.workingVertex = nullptr;
  ReadProfiles();
  ZEOBody* guide = PrepareGuide(_Profiles.atVertices);
  if (!guide || !PrepareTarget()) return nullptr;
  // Copied after PrepareGuide has replaced vertices by their images, and before the next call
  // works on the lists to find a common value.
  _Profiles.toShow = _Profiles.atVertices;
  ZEOQDPolyTakeCommonValue(*guide, _Profiles.everywhere, _Profiles.atVertices, AreSame);
  // A single such wire fails the attempt, even if the other wires could be swept.
  if (std::ranges::any_of(guide->GetDomains(1), [this](const ZEODomain* wire) { return IsAlongDirection(*wire); })) {
    Fail("QDPolyInPolyProfileParallel_ERR_9224");
    return nullptr;
  }
  if (ComputeGroups(*guide) < 0) return nullptr;
  // The border of a surface consists of the surface's own edges, which stay.
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) {
    journal->ForgetObjects(ZEOListPtrZEOGeometry(_Guide.GetCells()));
  }
  return _Made.Release(BuildResult());
}

// Strips of wires that lie in one plane, or touch, may meet. All others are built separately.
HRESULT Ext::ComputeGroups(ZEOBody& guide) {
  // Runs ComputeAlong for one group at a time. _Outputs, _OwnWires, _ShareOfProgress and
  // _Profiles.everywhere are members that describe the current group, so they are set anew before
  // each call, and the outputs are gathered in ofAll until the end.
  if (SetProgressionValue(5) < 0) return E_FAIL;
  // With constraints, the whole guide stays one group.
  const std::vector<ZEOBody*> groups = options.constraints.empty()
                                           ? GroupWiresByLevel(guide, nullptr, _Profiles.atVertices.empty(), _Made)
                                           : std::vector{&guide};
  // Gives each group its own list of local profiles, with the same index as the group.
  std::vector<std::vector<Profile>> localProfiles = ZEOQDPolyDistributeValues(groups, _Profiles.atVertices);
  // Kept aside because the loop may change the member for one group. Each group must start from
  // the common profile of the whole guide, not from what the previous group found.
  const std::optional<Profile> everywhere = _Profiles.everywhere;
  bool hasOffset = false;
  Outputs ofAll;
  for (std::size_t k = 0; k < groups.size(); ++k) {
    // The start and the size of this group's part, as fractions of the whole. The second of 4
    // groups gets 0.25 and 0.25, which CreateChildProgressBar turns into percentages.
    _ShareOfProgress = {static_cast<double>(k) / static_cast<double>(groups.size()),
                        1.0 / static_cast<double>(groups.size())};
    _Outputs = {};
    // The whole guide is passed on only if there are local profiles, and for the last group only
    // if an earlier group returned S_OK. With a single group it is therefore null.
    _AllWires = !_Profiles.atVertices.empty() && (hasOffset || k + 1 < groups.size()) ? &guide : nullptr;
    _OwnWires = groups[k];
    _Profiles.everywhere = everywhere;
    ZEOQDPolyTakeCommonValue(*groups[k], _Profiles.everywhere, localProfiles[k], AreSame);
    const HRESULT code = ComputeAlong(*groups[k], localProfiles[k]);
    if (code < 0) return E_FAIL;
    // A code that is neither S_OK nor a failure, such as S_FALSE, lets the loop go on but doesn't
    // count as an offset.
    hasOffset = hasOffset || code == S_OK;
    ofAll.Append(_Outputs);
  }
  _Outputs = ofAll;
  return S_OK;
}

// Adds the outputs of one more group. The side of the reference boundary is that of the group
// added last, whereas the opposite side changes only if the added group has such edges, so that a
// group without them doesn't overwrite it.
void Ext::Outputs::Append(const Outputs& others) {
  extremities.insert(extremities.end(), others.extremities.begin(), others.extremities.end());
  referenceBoundary.Append(others.referenceBoundary);
  referenceBoundary.side = others.referenceBoundary.side;
  oppositeBoundary.Append(others.oppositeBoundary);
  if (others.oppositeBoundary.Size() > 0) oppositeBoundary.side = others.oppositeBoundary.side;
  extrapolationFaces.Append(others.extrapolationFaces);
  // A failure sticks, and S_FALSE changes nothing. S_OK followed by S_FALSE stays S_OK, S_OK
  // followed by E_FAIL becomes E_FAIL, and E_FAIL followed by S_OK stays E_FAIL.
  if (extrapolationStatus >= 0 && others.extrapolationStatus != S_FALSE) {
    extrapolationStatus = others.extrapolationStatus;
  }
}

// Callers give percentages as if their group were the only one. The range from 5 to 95 is mapped
// to the share of the current group: with first and share both 0.25, 5 becomes 27.5 and 95 becomes
// 50. With one group, first is 0 and share is 1, so the values stay as they are.
ZEOKVXProgressBar* Ext::CreateChildProgressBar(double start, double end) {
  const auto& [first, share] = _ShareOfProgress;
  const auto get = [&](double percent) { return 5 + 90 * (first + share * (percent - 5) / 90); };
  return ZEOQDPolyStripsTopExt::CreateChildProgressBar(get(start), get(end));
}

// Sets up the profile master for one group, lets it analyze the profiles and hands it to
// ComputeStrips. The master receives profiles that already include the additional strips, while
// ComputeStrips gets the local profiles without them.
HRESULT Ext::ComputeAlong(ZEOBody& guide, const std::vector<Profile>& localProfiles) {
  ZEOQDPolySweepDraftProfileMaster master(guide, _PolyFactory, GetSoftwareConfiguration());
  master.SetPlane(_ProfilePlane);
  if (IsPlanar()) {
    ZEOQDPolyBisectorPlanesEngine bisectors(_PolyFactory, guide, GetSoftwareConfiguration(), _ProfilePlane);
    bisectors.SetSide(1);
    bisectors.KeepCorners();
    master.SetBisectors(bisectors.ComputeBisectorDirections());
  }
  const std::vector<Profile> wholeProfiles = MakeWholeProfiles(localProfiles);
  // Only other wires of the guide have a profile.
  if (wholeProfiles.empty() && _Profiles.strips.empty()) return Fail("QDPolyInPolySweepDraftBadProfile_ERR_9232");
  // The master stores addresses of the elements, so wholeProfiles must neither change nor go out
  // of scope while the master is in use.
  for (const Profile& profile : wholeProfiles) master.profiles.push_back(&profile);
  master.constraints = &options.constraints;
  master.roundedMode = options.roundedMode;
  SetProfileMasterOptions(master);

  ZEOError* error = nullptr;
  const HRESULT code = master.AnalyzeProfiles(error);
  // Passed on whatever the code is, since the analysis may report an error object together with a
  // code that isn't a failure.
  if (error) SetPendingError(error);
  // Comes before the test of the code, so that the debug bodies can also be looked at when the
  // analysis fails.
  if (ZEOQDPolyVariables::ZEOQDPolySweepDraft_CreateDbgProfileBody != 0) BuildDebugBodies(master);
  if (code < 0) return code;
  const auto isLine = [this](const Profile& profile) { return profile.IsLine(options.ribbonStartingRank, _Tolerance); };
  // A profile that is just a line encloses no area, so it can't bound a volume. One such profile
  // is enough to fail.
  if (HasClosedProfile() && std::ranges::any_of(wholeProfiles, isLine)) return Fail("QDPolyInProfileWithoutArea");
  return ComputeStrips(master, localProfiles);
}

void Ext::RemoveWorkingBodies() {
  _StripBodies.RemoveAll();
  _Made.RemoveAll();
}

// Resets what one attempt leaves behind. The options stay, because a retry needs the same input.
void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Outputs = {};
  // Its keys are vertices of a guide that was cut for one attempt.
  _Origins.clear();
  _HasDividedWay = false;
  _DebugBodies.RemoveAll();
}

void Ext::ManageVersioning() {
  ZEOQDPolyOperTopExt::ManageVersioning();
  // Values set by the caller win over the version level in both directions: they can turn the
  // journal information off at a new level or on at an old one.
  const bool isDefaultOn = CheckVersioningLevel(ZEOKVXVersionLevel_PolySweepDraft_AddStripJournalInfo);
  _HasJournalInfoOnFaces = options.journalInfo ? options.journalInfo->onFaces : isDefaultOn;
  _HasJournalInfoOnSideEdges = options.journalInfo ? options.journalInfo->onSideEdges : isDefaultOn;

  const bool triesBoth = CheckVersioningLevel(ZEOKVXVersionLevel_PolyFillSweepRibbon_TransitionLevel3);
  // A request for extrusion gives mode 1 at any version level. Otherwise the level decides between
  // 2 and 0.
  _ExtrapolationMode = options.extrapolatesByExtrusion ? 1 : triesBoth ? 2 : 0;
  const bool isOptimized = options.optimizedExtrapolation ||
                           CheckVersioningLevel(ZEOKVXVersionLevel_PolySweepDraft_OptimizeExtrapolationLength);
  // A variable other than 0 overrides both the option and the version level.
  const int forcedLevel = ZEOQDPolyVariables::PolySweepDraft_ExtrapolAccuracyLevel;
  _ExtrapolationLevel = forcedLevel != 0 ? forcedLevel : isOptimized ? 2 : 0;
}

void Ext::SetProfileMasterOptions(ZEOQDPolySweepDraftProfileMaster& master) {
  master.ribbonStartingRank = options.ribbonStartingRank;
  master.volumeClosure = HasClosedProfile();
  master.ordersSteps = ZEOQDPolyVariables::PolySweepDraft_OffsetValuesClassification > 0;
}

// Strips that are added to the profiles of a volume become part of them.
void Ext::ReadProfiles() {
  // Works on copies, since cutting the guide replaces vertices and appending strips makes the
  // profiles longer. The options must stay as given for the next attempt and for the record.
  _Profiles = {options.globalProfile, options.localProfiles, {}, options.strips};
  const std::optional<Profile> strips = MakeStripsProfile();
  // Without a profile to append to, the strips stay in their own list and MakeWholeProfiles makes
  // a profile of them alone.
  if (!HasClosedProfile() || !strips || (!_Profiles.everywhere && _Profiles.atVertices.empty())) return;
  if (_Profiles.everywhere) _Profiles.everywhere->Append(*strips);
  for (Profile& profile : _Profiles.atVertices) profile.Append(*strips);
  // MakeWholeProfiles appends whatever is still in this list, so strips left here would be added
  // twice: a profile of 2 strips with 1 additional strip would end up with 4 instead of 3.
  _Profiles.strips.clear();
}

// Makes a profile of the additional strips, up to the first one that ends at a plane.
std::optional<Ext::Profile> Ext::MakeStripsProfile() const {
  Profile profile;
  for (const Options::Strip& strip : _Profiles.strips) {
    if (strip.isUpToPlane) break;
    // A strip holds its side and angle separately, while a profile has one signed angle. The
    // product carries the side over into the sign.
    profile.angles.Append(strip.side * strip.angle);
    profile.lengths.Append(strip.value);
  }
  return profile.IsValid() ? std::optional(profile) : std::nullopt;
}

// Returns all profiles, each followed by the additional strips.
std::vector<Ext::Profile> Ext::MakeWholeProfiles(const std::vector<Profile>& localProfiles) const {
  std::vector<Profile> profiles;
  // The common profile comes first, then the local ones in their order. If there is none at all,
  // the additional strips form the only profile, and an empty result means that this group has
  // nothing to sweep.
  if (_Profiles.everywhere) profiles.push_back(*_Profiles.everywhere);
  profiles.insert(profiles.end(), localProfiles.begin(), localProfiles.end());
  const std::optional<Profile> strips = MakeStripsProfile();
  if (!strips) return profiles;
  if (profiles.empty()) return {*strips};
  for (Profile& profile : profiles) profile.Append(*strips);
  return profiles;
}

// Returns whether the wire only runs along the direction. Swept along itself, it gives nothing.
bool Ext::IsAlongDirection(const ZEODomain& wire) const {
  // Projects the points onto the profile plane and compares each with the first. For a direction
  // along z, (1, 2, 0) and (1, 2, 5) fall on one place, so such a wire gives true. One point
  // farther away than the tolerance settles it as false, and so does a wire without points.
  std::optional<ZEOMathPoint2D> place;
  for (const ZEOCell* edge : wire.GetCells(1)) {
    for (const ZEOMathPoint& point : static_cast<const ZEOEdge*>(edge)->GetPolyPoints()) {
      if (!place) place = _ProfilePlane.Project(point);
      if (place->DistanceTo(_ProfilePlane.Project(point)) > _Tolerance.ResolutionForLengthTest()) return false;
    }
  }
  return place.has_value();
}

bool Ext::PrepareTarget() {
  // Having no target is a success, as extrapolation is optional. False means that a target was
  // given but no polyhedral body could be obtained from it.
  if (!options.target) return true;
  _Target = ZEOQDPolyOperUtil::GetPolyhedralBody(_PolyFactory, GetSoftwareConfiguration(), *options.target,
                                                 ZEOKVXJournal::Creation, nullptr, _Made);
  return _Target;
}

// ---------------------------------------------------------------------------------------------------------------------
// The guide

ZEOBody* Ext::PrepareGuide(std::vector<Profile>& profiles) {
  // Turns the input into wires in a fixed order: take the border of a surface, drop short bars,
  // join touching wires, cut at vertices with profiles, cut closed edges. A null guide skips the
  // remaining steps and ends the attempt. The profiles are passed by reference because CutGuide
  // may replace their vertices.
  ZEOBody* guide = &_Guide;
  if (_Guide.IsHomogeneous(2)) {
    ZEOQDPolySubOperator boundary(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, &_Guide, nullptr, nullptr, ZEOHybPropagateMode{});
    });
    // Only S_OK counts, so a border operator that succeeds without a proper result also leaves no
    // guide.
    guide = TrySubOperator(boundary, 0, 5) == S_OK ? _Made.Add(boundary.TakeResult()) : nullptr;
  } else if (!_Guide.IsHomogeneous(1)) {
    Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
    guide = nullptr;
  }
  if (guide) guide = ZEOQDPolyDropShortBars(*guide, _PolyFactory, _ToolKit, GetWorkingJournal(), _Made);
  if (guide) {
    // Normally a wire is joined only with itself. Joining different wires is kept for the last
    // attempt of RunOperator.
    const ZEOQDPolyTouch touch = _Attempt.joinsTouchingWires ? ZEOQDPolyTouch::Others : ZEOQDPolyTouch::Itself;
    guide = ZEOQDPolyJoinTouchingWires(*guide, touch, _ToolKit, GetWorkingJournal(), _Made);
  }
  if (guide && options.bodyOfVertices && !profiles.empty()) guide = CutGuide(*guide, profiles);
  return guide && options.volumeClosure ? CutClosedEdges(*guide) : guide;
}

// Cuts closed edges: all strips of a volume keep the edges of their wires, and the wires beside a closed edge have two.
ZEOBody* Ext::CutClosedEdges(ZEOBody& guide) {
  const ZEOListPtrZEOVertex cuts = ZEOQDPolyMakeVerticesInClosedEdges(guide, _ToolKit, _Made);
  if (cuts.Size() == 0) return &guide;
  ZEOBody* cut = nullptr;
  const HRESULT code = _ToolKit.DisconnectPolyWireBodyByVertices(guide, cuts, cut, GetWorkingJournal());
  // The toolkit may hand back the guide itself, which isn't a working object of this attempt and
  // must not be added to those.
  if (cut && cut != &guide) _Made.Add(cut);
  return code < 0 ? nullptr : cut;
}

// Cuts the guide at the vertices of the other body that have profiles. If a vertex belongs to neither body, the guide
// stays as it is.
ZEOBody* Ext::CutGuide(ZEOBody& guide, std::vector<Profile>& profiles) {
  // Collects the vertices first and changes nothing until the cut has succeeded, so an early
  // return leaves the profiles as they were. Vertices that the guide already holds need no cut.
  ZEOListPtrZEOVertex cuts, images;
  for (const Profile& profile : profiles) {
    for (ZEOVertex* vertex : profile.vertices) {
      if (guide.IsHolding(*vertex)) continue;
      if (!options.bodyOfVertices->IsHolding(*vertex)) return &guide;
      cuts.Append(vertex);
    }
  }
  if (cuts.Size() == 0) return &guide;
  ZEOBody* cut = nullptr;
  const HRESULT code = _ToolKit.DisconnectPolyWireBodyByVertices(guide, cuts, cut, GetWorkingJournal(), &images);
  if (cut && cut != &guide) _Made.Add(cut);
  // Vertices and images are paired by position, so they can be replaced only if there is exactly
  // one image for each vertex.
  if (code < 0 || images.Size() != cuts.Size()) return cut;

  std::unordered_map<const ZEOVertex*, ZEOVertex*> imageOf;
  // These lists count from 1, unlike the standard containers used beside them.
  for (int k = 1; k <= cuts.Size(); ++k) imageOf[cuts[k]] = images[k];
  const auto replace = [&](ZEOVertex*& vertex) {
    const auto found = imageOf.find(vertex);
    if (found != imageOf.end()) vertex = found->second;
  };
  for (Profile& profile : profiles) {
    for (ZEOVertex*& vertex : profile.vertices) replace(vertex);
  }
  for (Constraint& constraint : options.constraints) {
    // Works on a copy of the pointer: constraint.vertex is the caller's input and must keep its
    // value for later attempts. The image goes into workingVertex, and _Origins leads from it back
    // to the input vertex.
    ZEOVertex* image = constraint.vertex;
    replace(image);
    if (image == constraint.vertex) continue;
    constraint.workingVertex = image;
    _Origins[image] = constraint.vertex;
  }
  return cut;
}

// ---------------------------------------------------------------------------------------------------------------------
// Options

int Ext::AddStrip(const Options::Strip& strip) {
  // Returns the rank of the new strip, counted from 1, or 0 if it is refused, in which case the
  // list stays unchanged. The angle must lie between 0 and half a turn, give or take the
  // tolerance, because the side is given separately.
  const double least = _Tolerance.EpsgForAngleTest(), fromPlane = _Tolerance.LargeEpsgForAngleTest();
  bool isValid = (strip.side == ZEOSideLeft || strip.side == ZEOSideRight) && strip.angle >= -least &&
                 strip.angle <= std::numbers::pi + least;
  if (strip.isUpToPlane) {
    // Needs the caller's plane and an angle that is clearly different from a quarter turn. The
    // value is an offset here, so it isn't held to the least length.
    isValid = isValid && options.clientPlane && std::fabs(strip.angle - std::numbers::pi / 2) >= fromPlane;
  } else {
    isValid = isValid && strip.value >= _Tolerance.LargeResolutionForLengthTest();
  }
  if (!isValid) return 0;
  options.strips.push_back(strip);
  return static_cast<int>(options.strips.size());
}

HRESULT Ext::AddConstraint(ZEOWire* wire, int extremity, ZEOBody* planarBody, double deviationAngle) {
  // Accepts only a wire of the guide with two extremities, and a planar body with an infinite
  // plane. The index is checked before it selects from ends, and ends is read only after
  // GetExtremities has returned 2.
  const ZEOPlane* plane = planarBody ? ZEOTopBodyTools::GetInfinitePlanarBodySurface(planarBody) : nullptr;
  ZEOVertex* ends[2];
  if (!wire || !plane || !_Guide.IsHolding(*wire) || extremity < 0 || extremity > 1 ||
      wire->GetExtremities(ends[0], ends[1]) != 2) {
    return E_FAIL;
  }
  options.constraints.push_back({wire, ends[extremity], extremity, planarBody, plane->GetPlane(), deviationAngle});
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  // The order is part of the record format. DescribeRecord expects the guide as body 1, then the
  // target, then the body of vertices, which moves from place 3 to 2 if there is no target.
  for (ZEOBody* body : {&_Guide, options.target, options.bodyOfVertices}) {
    if (body) AddInputBody(body, ZEOReadInput);
  }
  ZEOListPtrZEOVertex vertices;
  for (const Profile& profile : options.localProfiles) vertices.Append(profile.vertices);
  if (vertices.Size() > 0) AddInputObjects(ZEOListPtrZEOIKVXObject(vertices), ZEOReadInput);
  if (options.constraints.empty()) return;
  ZEOListPtrZEOIKVXObject wires, planarBodies;
  for (const Constraint& constraint : options.constraints) {
    wires.Append(constraint.wire);
    planarBodies.Append(constraint.planarBody);
  }
  // All wires come before all planar bodies. With 2 constraints, the wires are objects 1 and 2 and
  // their bodies 3 and 4, as DescribeConstraints expects.
  AddInputObjects(wires, ZEOFurtherInput);
  AddInputObjects(planarBodies, ZEOFurtherInput);
}

namespace {

// Records the angles and lengths of a profile. In a replay, the lengths are scaled.
void DescribeProfileValues(ZEOQDPolyRecord& record, const char* anglesLabel, const char* lengthsLabel, int count,
                           ZEORawColldouble& angles, ZEORawColldouble& lengths) {
  // Lists without elements get no fields at all. Angles don't depend on the scale, so only lengths
  // are multiplied, and only after reading.
  if (count <= 0) return;
  record.Doubles(anglesLabel, count, angles);
  record.Doubles(lengthsLabel, count, lengths);
  if (!record.IsReading()) return;
  for (double& length : lengths) length *= record.GetScaleRatio();
}

}  // namespace

void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  // Runs for both writing and reading, so the order of the calls is the format. New fields carry
  // the record version that introduced them, which lets older records be read.
  const bool isReading = record.IsReading();
  bool hasPlane = options.clientPlane.has_value();
  record.Boolean("_ClientReferencePlane has been specified", hasPlane);
  // Local copies: in a replay, the loader has already peeked at these fields and created the
  // operator from them, so here they are read only to move past them.
  ZEOMathPlane plane = _ProfilePlane;
  ZEOMathDirection direction(plane.GetNormal());
  if (hasPlane) record.Plane("_ClientReferencePlane", plane);
  if (!hasPlane) record.Direction("_DraftDirection", direction);

  int nbStrips = static_cast<int>(options.strips.size());
  record.Count("NbStrips", nbStrips);
  // The loops below go over the existing elements, so the list must have its final size before
  // they read into it. A count from an unsound record isn't used.
  if (isReading && record.IsSound()) options.strips.resize(nbStrips);
  for (auto& strip : options.strips) record.Short("WireSides", strip.side);
  for (auto& strip : options.strips) record.Double("AngleValues", strip.angle);
  for (auto& strip : options.strips) record.Length("OffsetValues", strip.value);
  for (auto& strip : options.strips) record.UnsignedChar("UpToPlanes", strip.isUpToPlane);

  record.Boolean("_ConeEnvelopeMode", options.coneEnvelope);
  record.Boolean("RoundedMode", options.roundedMode);
  record.Boolean("_SkeletonMode", options.skeletonMode);
  record.Boolean("_ExtrapolByExtrusion", options.extrapolatesByExtrusion, 2);
  bool hasTarget = options.target, hasSpecBody = options.bodyOfVertices;
  record.Boolean("WithTargetBody", hasTarget, 3);
  record.Boolean("WithSpecBody", hasSpecBody, 3);
  if (isReading) {
    // Records before version 3 lack the two flags. The number of bodies tells instead: 2 means the
    // guide and a target.
    if (record.GetVersion() < 3) hasTarget = recordedBodies.Size() == 2;
    if (hasTarget) options.target = recordedBodies.Get(2);
    if (hasSpecBody) options.bodyOfVertices = recordedBodies.Get(hasTarget ? 3 : 2);
  }

  if (record.Optional("WithGlobalProfile", options.globalProfile, 3)) {
    Profile& profile = *options.globalProfile;
    int count = profile.GetNbStrips();
    record.Count("NbGlobalProfiles", count, INT_MAX, 3);  // each list is a single field
    DescribeProfileValues(record, "GlobalAngleValues", "GlobalLengthValues", count, profile.angles, profile.lengths);
    record.Require(profile.IsValid());
  }
  DescribeLocalProfiles(record);

  record.Boolean("_PlanarProfileMode", options.planarProfileMode, 4);
  // Records before version 8 don't say whether the information was specified, so it is taken as
  // specified. Versions 5 to 7 then supply both flags, and still older ones keep the defaults of
  // JournalInfo, which ManageVersioning prefers to the version level.
  bool hasJournalInfo = isReading ? record.GetVersion() < 8 : options.journalInfo.has_value();
  record.Boolean("_StripJournalInfoOnFaces/Edges has been specified", hasJournalInfo, 8);
  if (hasJournalInfo) {
    Options::JournalInfo info = options.journalInfo.value_or(Options::JournalInfo{});
    record.Boolean("_StripJournalInfoOnFaces", info.onFaces, 5);
    record.Boolean("_StripJournalInfoOnEdges", info.onSideEdges, 5);
    options.journalInfo = info;
  }
  record.Boolean("_VolumeClosureMode", options.volumeClosure, 6);
  int startingRank = options.ribbonStartingRank;
  record.Long("_RibbonStartingRank", startingRank, 6);
  // Ranks count from 1, so a value of 0 or less is ignored and the option keeps its value.
  if (startingRank > 0) options.ribbonStartingRank = startingRank;
  // This field exists only along with a target, so the target must have been restored further up
  // before this test.
  if (options.target) record.Boolean("_OptimizedExtrapol", options.optimizedExtrapolation, 7);
  DescribeConstraints(record);
}

void Ext::DescribeLocalProfiles(ZEOQDPolyRecord& record) {
  std::vector<Profile>& profiles = options.localProfiles;
  int count = static_cast<int>(profiles.size());
  // Every profile has at least one vertex, so a replay can't have more profiles than recorded
  // vertices. This bounds the count before lists of that size are read.
  record.Count("NbLocalProfiles", count, record.IsReading() ? recordedVertices.Size() : count, 3);
  if (count == 0 || !record.IsSound()) return;
  ZEORawCollint nbVertices, nbStrips;
  ZEORawColldouble angles, lengths;
  // Flattens the profiles into four lists: the counts per profile, and the values of all profiles
  // one after another. When reading, there are no profiles yet and the lists start empty.
  for (const Profile& profile : profiles) {
    nbVertices.Append(profile.vertices.Size());
    nbStrips.Append(profile.GetNbStrips());
    angles.Append(profile.angles);
    lengths.Append(profile.lengths);
  }
  record.Longs("NbSpecVertices", count, nbVertices, 3);
  record.Longs("NbLocalStrips", count, nbStrips, 3);
  // Added up in 64 bits, as counts that each fit into an int may have a sum that doesn't. The
  // total is held to INT_MAX before it is converted back.
  long long nbAllVertices = 0, nbAllStrips = 0;
  for (const int number : nbVertices) nbAllVertices += number;
  for (const int number : nbStrips) nbAllStrips += number;
  const bool areCounts = std::ranges::all_of(nbVertices, [](int n) { return n > 0; }) &&
                         std::ranges::all_of(nbStrips, [](int n) { return n > 0; });
  record.Require(areCounts && nbAllVertices == recordedVertices.Size() && nbAllStrips <= INT_MAX);
  if (!record.IsSound()) return;
  DescribeProfileValues(record, "AllAngleValues", "AllLengthValues", static_cast<int>(nbAllStrips), angles, lengths);
  // The sizes are compared once more because the loop below indexes both lists without further
  // checks.
  if (!record.IsReading() || !record.IsSound() || angles.Size() != nbAllStrips || lengths.Size() != nbAllStrips) return;

  // Running positions across all profiles. With vertex counts 1 and 2 and strip counts 2 and 1,
  // the first profile takes vertex 1 and strips 1 and 2, the second takes vertices 2 and 3 and
  // strip 3.
  int vertex = 0, strip = 0;
  for (int k = 1; k <= count; ++k) {
    Profile& profile = profiles.emplace_back();
    for (int i = 0; i < nbVertices[k]; ++i) profile.vertices.Append(recordedVertices[++vertex]);
    for (int i = 0; i < nbStrips[k]; ++i) {
      // Moves strip on, and the next line uses the same position for the length, so the two lines
      // can't change places.
      profile.angles.Append(angles[++strip]);
      profile.lengths.Append(lengths[strip]);
    }
  }
}

void Ext::DescribeConstraints(ZEOQDPolyRecord& record) {
  int count = static_cast<int>(options.constraints.size());
  // Each constraint has a wire and a planar body among the further inputs, so half their number is
  // the most that a replay may ask for.
  record.Count("NbConstraints", count, record.IsReading() ? recordedFurther.Size() / 2 : count, 9);
  // Values are read into a copy, and the constraints enter the options through AddConstraint, so
  // recorded data has to pass the same checks as a caller's input. One that doesn't pass is left
  // out.
  std::vector<Constraint> constraints = options.constraints;
  constraints.resize(record.IsSound() ? count : 0);
  for (Constraint& constraint : constraints) record.Short("ExtremIndexes01", constraint.extremity, 9);
  for (Constraint& constraint : constraints) record.Double("DeviationAngles", constraint.deviationAngle, 9);
  if (!record.IsReading()) return;
  for (int k = 1; k <= std::ssize(constraints); ++k) {
    const Constraint& constraint = constraints[k - 1];
    AddConstraint(ZEOKVXCast<ZEOWire>(recordedFurther[k]), constraint.extremity,
                  ZEOKVXCast<ZEOBody>(recordedFurther[count + k]), constraint.deviationAngle);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolySweepDraftTopOper)

using Oper = ZEOQDPolySweepDraftTopOper;

namespace {

// Reduces angles of more than half a turn: they lead to the other side.
ZEORawColldouble ReduceAngles(ZEORawColldouble angles) {
  // Angles up to half a turn, with some tolerance, stay untouched, so that half a turn itself
  // doesn't change its sign. Three quarters of a turn, 270 degrees, becomes -90, and -270 becomes
  // 90.
  const double most = std::numbers::pi + ZEOGetDefaultTolerance().LargeEpsgForAngleTest();
  for (double& angle : angles) {
    if (std::fabs(angle) > most) angle = std::remainder(angle, 2 * std::numbers::pi);
  }
  return angles;
}

}  // namespace

// Replaces any earlier global profile. Invalid values also remove the earlier one, so after E_FAIL
// there is no global profile.
HRESULT Oper::SetGlobalProfile(const ZEORawColldouble& angles, const ZEORawColldouble& lengths) {
  std::optional<ZEOQDPolySweepDraftProfile>& profile = GetExtension().options.globalProfile;
  profile = ZEOQDPolySweepDraftProfile{{}, ReduceAngles(angles), lengths};
  if (!profile->IsValid()) profile.reset();
  return profile ? S_OK : E_FAIL;
}
void Oper::SetBodyOfVerticesWithLocalProfiles(ZEOBody* body) { GetExtension().options.bodyOfVertices = body; }
HRESULT Oper::SetLocalProfileAtVertex(ZEOVertex* vertex, const ZEORawColldouble& angles,
                                      const ZEORawColldouble& lengths) {
  return vertex ? SetLocalProfileAtVertices({vertex}, angles, lengths) : E_FAIL;
}
// Adds one profile shared by all the given vertices. Unlike the global profile, a refused one
// leaves the earlier ones in place.
HRESULT Oper::SetLocalProfileAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEORawColldouble& angles,
                                        const ZEORawColldouble& lengths) {
  const ZEOQDPolySweepDraftProfile profile{vertices, ReduceAngles(angles), lengths};
  if (vertices.Size() == 0 || vertices.Locate(nullptr) || !profile.IsValid()) return E_FAIL;
  GetExtension().options.localProfiles.push_back(profile);
  return S_OK;
}
// Returns the rank of the strip, or 0 if AddStrip refuses it.
int Oper::AddStripWithLength(short side, double angle, double length) {
  return GetExtension().AddStrip({side, angle, length, false});
}
int Oper::AddStripUpToPlane(short side, double angle, double offset) {
  return GetExtension().AddStrip({side, angle, offset, true});
}
void Oper::EnablePlanarProfileBehavior() { GetExtension().options.planarProfileMode = true; }
HRESULT Oper::ConstraintPlanarProfileAtWireExtremity(ZEOWire* wire, int extremity, ZEOBody* planarBody,
                                                     double deviationAngle) {
  return GetExtension().AddConstraint(wire, extremity, planarBody, deviationAngle);
}
// Values below 1 are raised to 1, the first rank.
void Oper::StartRibbonFromRank(int rank) { GetExtension().options.ribbonStartingRank = std::max(rank, 1); }
void Oper::SetRoundedMode(unsigned char rounded) { GetExtension().options.roundedMode = rounded; }
void Oper::EnableExtrapolationBeyondTarget(ZEOBody* target, unsigned char optimised, unsigned char byExtrusion) {
  ZEOQDPolySweepDraftOptions& options = GetExtension().options;
  options.target = target;
  options.optimizedExtrapolation = optimised;
  options.extrapolatesByExtrusion = byExtrusion;
}
void Oper::EnableVolumeClosure() { GetExtension().options.volumeClosure = true; }
// After this call the version level no longer decides, even if both values are 0.
void Oper::SetAdditionalJournalInfoPerStrip(unsigned char onFaces, unsigned char onSideEdges) {
  GetExtension().options.journalInfo = {onFaces != 0, onSideEdges != 0};
}
void Oper::EnableConeEnvelopeBehavior() { GetExtension().options.coneEnvelope = true; }
void Oper::EnableSkeletonMode() { GetExtension().options.skeletonMode = true; }

namespace {

void CopyBoundary(const Ext::Boundary& boundary, ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) {
  edges = boundary.cells;
  orientations = boundary.orientations;
  if (side) *side = boundary.side;
}

}  // namespace

void Oper::GetOutputReferenceBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) {
  CopyBoundary(GetExtension().GetOutputs().referenceBoundary, edges, orientations, side);
}
void Oper::GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) {
  CopyBoundary(GetExtension().GetOutputs().oppositeBoundary, edges, orientations, side);
}
// For null or a vertex that isn't an extremity, the outputs are those of a default Extremity. Null
// is tested separately, so it can't match an extremity that has no guide vertex.
void Oper::GetOutputBoundaryEdgesFromInputVertex(ZEOVertex* vertex, ZEOListPtrZEOCell& edges,
                                                 ZEORawCollint& orientations, ZEOVertex** first, ZEOVertex** last,
                                                 short* side) {
  const auto& extremities = GetExtension().GetOutputs().extremities;
  const auto found = std::ranges::find(extremities, vertex, &Ext::Extremity::guideVertex);
  const Ext::Extremity none{}, &extremity = vertex && found != extremities.end() ? *found : none;
  CopyBoundary(extremity.edges, edges, orientations, side);
  if (first) *first = extremity.first;
  if (last) *last = extremity.last;
}
HRESULT Oper::GetOutputExtrapolationFaces(ZEOListPtrZEOCell& faces) {
  faces = GetExtension().GetOutputs().extrapolationFaces;
  return GetExtension().GetOutputs().extrapolationStatus;
}
// Fills parallel lists, in which kind 0 stands for the start of a wire and 1 for its end. They are
// emptied first, so S_FALSE comes with empty lists. E_FAIL means that at least one extremity has
// no face; its entry is null and the lists are still filled.
HRESULT Oper::GetOutputClosureFacesFromGuideExtremities(ZEOListPtrZEOVertex& vertices, ZEOListPtrZEOFace& faces,
                                                        ZEORawCollint* kinds) {
  vertices.RemoveAll();
  faces.RemoveAll();
  if (kinds) kinds->RemoveAll();
  if (!GetExtension().options.volumeClosure) return S_FALSE;
  for (const Ext::Extremity& extremity : GetExtension().GetOutputs().extremities) {
    vertices.Append(extremity.guideVertex);
    faces.Append(extremity.closureFace);
    if (kinds) kinds->Append(extremity.isStart ? 0 : 1);
  }
  return faces.Locate(nullptr) ? E_FAIL : S_OK;
}

// A deviation is the angle by which the faces lean, in the plane that is perpendicular to the border and contains the
// direction.
ZEOBody* Oper::ExtractBoundaryWithAngularDeviationAtVertices(ZEOBody& body, const ZEOMathDirection& direction,
                                                             ZEOSoftwareConfiguration* configuration,
                                                             ZEOListPtrZEOVertex& vertices,
                                                             ZEORawColldouble& deviations) {
  // Returns the border, or null if the body isn't a surface or no border was made. The vertices
  // appended belong to that border, each with the deviation at the same position. Vertices without
  // a usable or noticeable deviation are left out, and the border is returned even if that applies
  // to all.
  if (!body.IsHomogeneous(2)) return nullptr;
  ZEOGeoPolyFactory& factory = *ZEOGeoPolyFactory::GetPolyFactory(body.GetContainer());
  ZEOQDPolySubOperator boundary(ZEOTopData(configuration), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBoundaryTopOper(&factory, topData, &body, nullptr, nullptr, ZEOHybPropagateMode{});
  });
  if (boundary.Run() != S_OK) return nullptr;
  ZEOBody* border = boundary.TakeResult();

  const ZEOTolerance& tolerance = factory.GetTolerance();
  const double least = tolerance.LargeEpsgForRelativeTest(), leastAngle = tolerance.LargeEpsgForAngleTest();
  const ZEOQDPolyBasicToolKit kit(factory, configuration);
  for (ZEOCell* cell : border->GetCells(0)) {
    auto& vertex = static_cast<ZEOVertex&>(*cell);
    ZEOListPtrZEOFace faces;
    ZEOListPtrZEOEdge edges;
    ZEOListValZEOMathDirection normals, tangents;
    ZEOMathDirection normal, tangent;
    if (kit.EvalNormalsAtVertex(vertex, body, faces, normals, 2) < 0 ||
        ZEOQDPolyBasicToolKit::ComputeAverageOfNormals(normals, normal) < 0 ||
        kit.EvalTangentsAtVertex(vertex, *border, edges, tangents, 2) < 0 ||
        ZEOQDPolyBasicToolKit::ComputeAverageOfNormals(tangents, tangent) < 0) {
      continue;
    }
    // Perpendicular to both the border and the direction. Together with the direction it spans the
    // plane in which the lean is measured.
    const ZEOMathVector across = tangent ^ direction;
    // If the normal runs along the direction there is no lean, and if the border does, across has
    // no length and can't be made a direction.
    if ((normal ^ direction).SquareNorm() <= least || across.Norm() <= least) continue;
    const ZEOMathVector2D inPlane(normal * direction, normal * ZEOMathDirection(across));
    if (std::fabs(inPlane.GetY()) <= least) continue;
    // With direction (0, 0, 1) and tangent (1, 0, 0), across is (0, -1, 0). A normal of (0,
    // -0.707, 0.707) gives (0.707, 0.707) in the plane, so 45 degrees. The reversed normal gives
    // (-0.707, -0.707) and 135 degrees, reduced to -45, and its negative second coordinate turns
    // that into 45 again.
    double angle = std::acos(ZEOMathDirection2D(inPlane).GetX());
    if (angle > std::numbers::pi / 2) angle -= std::numbers::pi;
    if (std::fabs(angle) <= leastAngle) continue;
    vertices.Append(&vertex);
    deviations.Append(inPlane.GetY() > 0 ? angle : -angle);
  }
  return border;
}

// ---------------------------------------------------------------------------------------------------------------------
// Factories and loader

ZEOQDPolySweepDraftTopOper* ZEOCreatePolySweepDraftTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                           ZEOBody* wireBody, const ZEOMathDirection& draftDirection) {
  // Only a polyhedral body is accepted; for others no operator is created. The operator gets the
  // advanced extension, which the loader uses through ZEOQDPolySweepDraftTopExt.
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolySweepDraftTopOper, ZEOQDPolySweepDraftAdvTopExt>(
      factory, topData, *wireBody, draftDirection);
}

ZEOQDPolySweepDraftTopOper* ZEOCreatePolySweepDraftTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                           ZEOBody* wireBody, const ZEOMathPlane& referencePlane) {
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolySweepDraftTopOper, ZEOQDPolySweepDraftAdvTopExt>(
      factory, topData, *wireBody, referencePlane);
}

ZEOPolyhedralSweepDraft* ZEOCreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody,
                                                       const ZEOMathDirection& draftDirection) {
  return ZEOCreatePolySweepDraftTopOper(factory, topData, wireBody, draftDirection);
}

ZEOPolyhedralSweepDraft* ZEOCreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody,
                                                       const ZEOMathPlane& referencePlane) {
  return ZEOCreatePolySweepDraftTopOper(factory, topData, wireBody, referencePlane);
}

namespace {

// The first fields of a record, which determine how the operator is created.
struct ReferenceFields {
  // Must match the beginning of Ext::DescribeRecord field by field: a flag, then either a plane or
  // a direction.
  std::optional<ZEOMathPlane> plane;
  ZEOMathDirection direction;

  void DescribeRecord(ZEOQDPolyRecord& record) {
    if (record.Optional("_ClientReferencePlane has been specified", plane)) {
      record.Plane("ClientTargetPlane", *plane);
    } else {
      record.Direction("DraftDirection", direction);
    }
  }
};

}  // namespace

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolySweepDraft(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  ReferenceFields fields;
  // The kind of reference must be known first, because each factory takes its own and the
  // extension is constructed with it.
  if (!loader.PeekFields(fields)) return nullptr;
  const ZEOListPtrZEOBody bodies = ZEOQDPolyTopLoader::Select<ZEOBody>(loader.GetReadInputs());
  ZEOQDPolySweepDraftTopOper* loaded =
      fields.plane
          ? ZEOCreatePolySweepDraftTopOper(loader.GetFactory(), &loader.GetTopData(), bodies.Get(1), *fields.plane)
          : ZEOCreatePolySweepDraftTopOper(loader.GetFactory(), &loader.GetTopData(), bodies.Get(1), fields.direction);
  if (loaded) {
    auto& extension = static_cast<ZEOQDPolySweepDraftTopExt&>(loaded->GetPolyOperExtension());
    // Must be set before Finish, since DescribeRecord takes the target, the vertices and the
    // constraint objects from these lists when it reads.
    extension.recordedBodies = bodies;
    extension.recordedVertices = ZEOQDPolyTopLoader::Select<ZEOVertex>(loader.GetReadInputs());
    extension.recordedFurther = loader.GetFurtherInputs();
  }
  return loader.Finish(loaded);
}
