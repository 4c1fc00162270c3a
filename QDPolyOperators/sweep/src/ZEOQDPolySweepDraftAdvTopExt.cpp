/*
 * Finds the wires at the nodes of the profiles first, each as an offset of a wire already there,
 * and only then builds the strips between them. ManageVersioning decides whether this mode holds;
 * otherwise the overrides leave the work to the base class. ComputeStrips keeps one Level per
 * node: ComputeOffsetWires fills them in the order of the master's steps, and ComputeRibbons only
 * reads them. Both methods share one wire coupling, which has to know the offsets of the wires
 * before the first ribbon starts.
 */
#include "ZEOQDPolySweepDraftAdvTopExt.h"

#include <algorithm>
#include <cmath>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyVariables.h"

using Ext = ZEOQDPolySweepDraftAdvTopExt;

static constexpr double RibbonsStart = 15;  // percent of the progress at which all wires exist

void Ext::ManageVersioning() {
  ZEOQDPolySweepDraftTopExt::ManageVersioning();
  _IsAdvanced = CheckVersioningLevel(ZEOKVXVersionLevel_PolySweepDraft_MultiOffsetAdvancedMode);
  // Zero keeps the choice of the versioning level, a positive value switches the mode on and a
  // negative one off. The tests below come later, so they can still switch off a mode that was
  // forced on.
  if (const int forced = ZEOQDPolyVariables::PolySweepDraft_ForceAdvancedMode) _IsAdvanced = forced > 0;
  if (!options.volumeClosure && !IsPlanar()) _IsAdvanced = false;
  // Strips that follow those of the profiles are only nodes of a closed profile. With a reference plane, only volumes
  // need all wires first.
  const bool hasProfiles = options.globalProfile || !options.localProfiles.empty();
  if (!HasClosedProfile() && (options.clientPlane || (hasProfiles && !options.strips.empty()))) _IsAdvanced = false;
}

void Ext::SetProfileMasterOptions(ZEOQDPolySweepDraftProfileMaster& master) {
  ZEOQDPolySweepDraftTopExt::SetProfileMasterOptions(master);
  if (!_IsAdvanced) return;
  master.volumeClosure = options.volumeClosure;
  // Makes AnalyzeProfiles order the steps and link the nodes into strips. ComputeStrips depends on
  // both, as it reads GetSteps and GetStrips of the same master.
  master.ordersSteps = true;
  master.hasSpecifiedLast = !options.volumeClosure;
}

HRESULT Ext::ComputeStrips(const ZEOQDPolySweepDraftProfileMaster& master, const std::vector<Profile>& profiles) {
  if (!_IsAdvanced) return ZEOQDPolySweepDraftTopExt::ComputeStrips(master, profiles);
  ZEOQDPolySweepWireCoupling coupling;
  std::unique_ptr<Engine> last;
  // Node 0 is the wire that the master holds, so there is one level more than steps: three steps
  // lead to levels 0 to 3.
  std::vector<Level> levels(master.GetSteps().size() + 1);
  levels[0] = {&master.GetWireBody(), ReadDirections(master.GetBisectors()), profiles};
  const HRESULT code = ComputeOffsetWires(master, levels, coupling, last);
  // The ribbons get only a plain pointer to the last engine. It stays valid because the owner is a
  // local variable here, which outlives the call.
  return code < 0 ? code : ComputeRibbons(master, levels, coupling, last.get());
}

// ---------------------------------------------------------------------------------------------------------------------
// Drafts between nodes

std::optional<ZEOQDPolySweepDraft> Ext::FindEquivalentStrip(const Profile& profile, int from, int to) const {
  // Strip k leads from node k - 1 to node k, so a profile with n strips has the nodes 0 to n.
  // Equal nodes have no strip between them and also return nothing.
  const auto [low, high] = std::minmax(from, to);
  if (low < 0 || low == high || high > profile.GetNbStrips()) return std::nullopt;
  // A single strip walked forwards keeps its angle and length exactly as given. The same strip
  // walked backwards goes through the sum below.
  if (to - from == 1) return ZEOQDPolySweepDraft(profile.angles[to], profile.lengths[to], _Tolerance);
  ZEOMathVector2D vector;
  for (int k = low + 1; k <= high; ++k) {
    // Adds the strips as vectors of offset and height. With angle 0 and length 10, then a right
    // angle and length 5, the sum is (5, -10) from node 0 to node 2, and (-5, 10) on the way back.
    vector = vector + profile.lengths[k] * ZEOMathVector2D(std::sin(profile.angles[k]), -std::cos(profile.angles[k]));
  }
  return ZEOQDPolySweepDraft(to > from ? vector : -1.0 * vector, _Tolerance);
}

// Sets the draft of the strip between two nodes, from the profiles that hold there. Returns E_FAIL if there are none,
// if one doesn't have both nodes, or if they lead to different sides.
HRESULT Ext::UpdateTargetSpecification(Engine& engine, int from, int to, const std::vector<Profile>& profiles) const {
  ZEOQDPolyDraftStripOptions& values = engine.options;
  const std::optional<Profile> strips = MakeStripsProfile();
  // The strips given one by one count only if no profile holds everywhere and there are no local
  // profiles either.
  const Profile* everywhere = _Profiles.everywhere         ? &*_Profiles.everywhere
                              : profiles.empty() && strips ? &*strips
                                                           : nullptr;
  if (everywhere) {
    const std::optional<ZEOQDPolySweepDraft> draft = FindEquivalentStrip(*everywhere, from, to);
    if (!draft) return E_FAIL;
    values.AddDraft(*draft);
  }
  for (const Profile& profile : profiles) {
    const std::optional<ZEOQDPolySweepDraft> draft = FindEquivalentStrip(profile, from, to);
    if (!draft) return E_FAIL;
    if (!values.AddDraft(*draft, profile.vertices)) {
      ZEOKVXOutput::GetOut() << " Inconsistency of sides from local profiles to define DraftOffsetWireOper in "
                                "ZEOQDPolySweepDraftAdvTopExt::UpdateTargetSpecification\n";
      return E_FAIL;
    }
  }
  if (values.draftSide == 2) values.draftSide = ZEOSideLeft;
  return everywhere || !profiles.empty() ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// The wires

HRESULT Ext::ComputeOffsetWires(const ZEOQDPolySweepDraftProfileMaster& master, std::vector<Level>& levels,
                                ZEOQDPolySweepWireCoupling& coupling, std::unique_ptr<Engine>& last) {
  const auto& steps = master.GetSteps();
  // The wires share the progress from 5 to RibbonsStart. With four steps each gets 2.5 percent, so
  // the second runs from 7.5 to 10.
  const double share = (RibbonsStart - 5) / static_cast<double>(std::max<std::size_t>(steps.size(), 1));
  int before = 0;
  for (std::size_t k = 0; k < steps.size(); ++k) {
    const auto& [from, to, type] = steps[k];
    // The wire of this level is dereferenced below, so an earlier step must have reached the node.
    // The reference stays valid since the levels are never resized here.
    const Level& source = levels[from];
    const bool isLast = k + 1 == steps.size();
    auto engine = std::make_unique<Engine>(_PolyFactory, *source.wire, _ProfilePlane, GetSoftwareConfiguration());
    engine->RecordKVXProgressBar(
        CreateChildProgressBar(5 + static_cast<double>(k) * share, 5 + static_cast<double>(k + 1) * share));
    if (UpdateTargetSpecification(*engine, from, to, source.profiles) < 0) {
      return Fail("QDPolyInPolySweepDraftBadProfile_ERR_9232");
    }
    SetCommonOptions(*engine, 0);
    if (IsPlanar()) {
      engine->options.directedVertices = source.directions.vertices;
      engine->options.planarDirections = source.directions.values;
      // `before` is the node that the previous step reached, not the one where this step starts.
      // The two differ when steps branch from the same wire.
      engine->options.deviations = FindDeviations(*source.wire, before, to);
    }
    engine->options.keepFiliation = !isLast || options.target || options.volumeClosure;
    engine->options.offsetOnly = true;
    engine->SetWireCoupling(&coupling);
    if (engine->ComputeStrip(GetWorkingJournal(), nullptr) < 0) return TakeFailure(*engine);
    // The ribbons need the offsets of all wires.
    if (engine->GetCouplingRank() == 0) return Fail("QDPolyInOffsetWithoutResult");
    KeepOrigins(*engine);

    Level& target = levels[to];
    // Carries the profiles over to the vertices of the new wire, where a later step from this node
    // and FindWay look for them.
    target.profiles = MoveProfiles(*source.wire, source.profiles, engine->GetOffsetVerticesFiliation(), false);
    if (IsPlanar()) engine->ComputeOffsetVertexDirections(target.directions.vertices, target.directions.values);
    target.wire = engine->GetOffsetWire();
    before = to;
    // The level only points to its wire. Since the engine dies at the end of the pass, either
    // _Made takes the wire over or the engine itself is kept for the extension to the target.
    if (isLast && options.target && !options.volumeClosure) {
      last = std::move(engine);
    } else {
      _Made.Add(engine->TakeOffsetWire());
    }
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The strips between them

HRESULT Ext::ComputeRibbons(const ZEOQDPolySweepDraftProfileMaster& master, const std::vector<Level>& levels,
                            ZEOQDPolySweepWireCoupling& coupling, Engine* last) {
  const auto& strips = master.GetStrips();
  const int count = static_cast<int>(strips.size());
  // With a volume closure the strips end at 90 percent, otherwise at 95. Four strips without
  // closure get 20 percent each, so the second runs from 35 to 55.
  const double share = ((options.volumeClosure ? 90 : 95) - RibbonsStart) / count;
  std::vector<ZEOBody*> wires;
  for (int rank = 1; rank <= count; ++rank) {
    const Ribbon ribbon{rank, rank == count, RibbonsStart + (rank - 1) * share, RibbonsStart + rank * share};
    const Way way = FindWay(master, strips[rank - 1], levels);
    if (ComputeRibbon(way, ribbon, coupling, wires, ribbon.isLast ? last : nullptr) < 0) return E_FAIL;
  }
  for (ZEOBody* wire : wires) {
    if (wire != &_Guide) DeleteFromJournal(*wire);
  }
  return options.volumeClosure && !options.skeletonMode ? FillClosureFaces() : S_OK;
}

Ext::Way Ext::FindWay(const ZEOQDPolySweepDraftProfileMaster& master,
                      const ZEOQDPolySweepDraftProfileMaster::Strip& strip, const std::vector<Level>& levels) {
  Way way;
  way.points.push_back(strip.from);
  for (const int step : strip.steps) {
    way.steps.Append(step);
    const auto& [from, to, type] = master.GetSteps()[std::abs(step) - 1];
    // Steps count from 1, and a negative one is walked backwards. If step 1 leads from node 0 to 1
    // and step 2 from 0 to 2, the path -1, 2 visits the points 1, 0 and 2.
    way.points.push_back(step > 0 ? to : from);
    // Copies the profiles, because the one that holds everywhere is appended to the copy and must
    // not get into the level. Entry i belongs to point i + 1, as the starting point has none.
    way.profiles.push_back(levels[way.points.back()].profiles);
    if (const Profile* everywhere = master.GetProfileEverywhere()) way.profiles.back().push_back(*everywhere);
  }
  return way;
}
