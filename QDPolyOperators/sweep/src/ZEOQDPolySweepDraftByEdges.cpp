// Sweeps the guide edge by edge, which shows where a sweep with planar profiles fails.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySweepDraftAdvTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBisectorPlane.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolySweepDraftTopOper.h"

using Ext = ZEOQDPolySweepDraftAdvTopExt;

int Ext::RunOperator() {
  // The operators that SweepStretch creates carry constraints, so this test sends them to the base
  // class. Skeleton mode and volume closure are excluded too, as SweepStretch doesn't pass them
  // on.
  const bool isByEdges = ZEOQDPolyVariables::PolySweepDraft_EdgeByEdgeMode > 0 && options.planarProfileMode &&
                         options.constraints.empty() && !options.skeletonMode && !options.volumeClosure;
  return isByEdges ? RunByEdges() : ZEOQDPolySweepDraftTopExt::RunOperator();
}

// Sweeps each stretch separately, between the bisector planes at its ends. Stretches that fail are missing in the
// result.
int Ext::RunByEdges() {
  Clear();
  const Cleaner cleaner{*this};
  ReadProfiles();
  ZEOBody* guide = PrepareGuide(_Profiles.atVertices);
  if (!guide) return E_FAIL;
  // The stretches may point into this copy, so it has to live until the last of them is swept.
  const std::optional<Profile> everywhere = _Profiles.everywhere ? _Profiles.everywhere : MakeStripsProfile();
  std::unordered_map<const ZEOVertex*, const Profile*> profileAt;
  for (const Profile& profile : _Profiles.atVertices) {
    // Keeps pointers into _Profiles.atVertices, which must not change during the sweep. If two
    // profiles name the same vertex, the later one wins.
    for (const ZEOVertex* vertex : profile.vertices) profileAt[vertex] = &profile;
  }
  ZEOListPtrZEOBody swept;
  const int nbEdges = guide->GetCells(1).Size();
  int nbDone = 0;
  for (const ZEODomain* domain : guide->GetDomains(1)) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    for (const Stretch& stretch : FindStretches(*wire, everywhere ? &*everywhere : nullptr, profileAt)) {
      const int nbBefore = nbDone;
      nbDone += stretch.edges.Size();
      // The stretches share the progress from 5 to 60 by their number of edges. With ten edges in
      // the guide, a first stretch of two runs from 5 to 16 and a second of three from 16 to 32.5.
      ZEOBody* body = SweepStretch(*guide, stretch, 5 + 55.0 * nbBefore / nbEdges, 5 + 55.0 * nbDone / nbEdges);
      if (HasBeenInterrupted()) return E_FAIL;
      if (body) swept.Append(body);
    }
  }
  ZEOBody* result = swept.Size() > 1 ? JoinSweptBodies(swept) : swept.Get(1);
  // _Made also holds the bodies of the stretches and the bisector planes, so the result has to be
  // released from it before the method returns.
  SetResult(_Made.Release(result));
  return result && !HasBeenInterrupted() ? S_OK : E_FAIL;
}

// With one profile for the whole wire, each edge is a stretch, otherwise each part between vertices with profiles.
std::vector<Ext::Stretch> Ext::FindStretches(
    const ZEOWire& wire, const Profile* everywhere,
    const std::unordered_map<const ZEOVertex*, const Profile*>& profileAt) const {
  const int count = wire.GetNbEdges();
  const bool isClosed = wire.IsClosed();
  const auto findProfile = [&](int rank) -> const Profile* {
    // On a closed wire the ranks go round: with four edges, rank 4 is vertex 0 again and rank 6 is
    // vertex 2.
    const auto found = profileAt.find(wire.GetVertex(isClosed ? rank % count : rank));
    return found == profileAt.end() ? nullptr : found->second;
  };
  std::vector<int> ranks;
  // Starting at 1 on a closed wire counts the vertex where it closes only once, as rank `count`.
  for (int rank = isClosed ? 1 : 0; rank <= count; ++rank) {
    if (findProfile(rank)) ranks.push_back(rank);
  }
  // A single profile holds for the whole wire, wherever its vertex is. With two or more this is
  // null, and each end of a stretch looks up its own.
  const Profile* const ofWire = ranks.empty() ? everywhere : ranks.size() == 1 ? findProfile(ranks[0]) : nullptr;
  // Starts a closed wire at a vertex with a profile, so that no stretch is cut where the wire
  // closes. With five edges and profiles at vertices 2 and 4, the stretches are the edges 5, 1, 2
  // and then 3, 4.
  const int start = isClosed && !ranks.empty() ? ranks.back() : 0;

  std::vector<Stretch> stretches(1);
  for (int rank = start; rank < start + count; ++rank) {
    Stretch& stretch = stretches.back();
    short orientation = 1;
    ZEOEdge* edge = wire.GetEdge(rank % count + 1, &orientation);
    if (stretch.edges.Size() == 0) {
      stretch.ends[0] = wire.GetVertex(rank % count);
      // Null before the first profile of an open wire. SweepStretch then uses the profile at the
      // other end for the whole stretch.
      stretch.profiles[0] = ofWire ? ofWire : findProfile(rank);
    }
    stretch.edges.Append(*edge, orientation);
    stretch.ends[1] = wire.GetVertex(rank % count + 1);
    stretch.profiles[1] = ofWire ? ofWire : findProfile(rank + 1);
    const bool isLast = rank + 1 == start + count;
    // Opens the next stretch only if an edge follows, otherwise the list would end with an empty
    // one.
    if (!isLast && (ofWire || stretch.profiles[1])) stretches.emplace_back();
  }
  return stretches;
}

// Returns null if the sweep fails.
ZEOBody* Ext::SweepStretch(ZEOBody& guide, const Stretch& stretch, double start, double end) {
  ZEOBody* body = _Made.Add(CreateBodyFromListOfCells(stretch.edges));
  auto* wire = body ? ZEOKVXCast<ZEOWire>(body->GetDomains()[1]) : nullptr;
  const Profile *first = stretch.profiles[0], *last = stretch.profiles[1];
  if (!wire || (!first && !last)) return nullptr;
  const ZEOMathDirection direction(_ProfilePlane.GetNormal());
  ZEOQDPolySubOperator sweep(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySweepDraftTopOper(&_PolyFactory, topData, body, direction);
  });
  if (!sweep) return nullptr;
  sweep->EnablePlanarProfileBehavior();
  // Compares the addresses, not the values. One profile at both ends, as with ofWire, is set as a
  // global one.
  if (first && last && first != last) {
    sweep->SetLocalProfileAtVertex(stretch.ends[0], first->angles, first->lengths);
    sweep->SetLocalProfileAtVertex(stretch.ends[1], last->angles, last->lengths);
  } else {
    const Profile& profile = first ? *first : *last;
    sweep->SetGlobalProfile(profile.angles, profile.lengths);
  }
  // Without planes, the stretch would again be swept edge by edge, endlessly.
  for (const int side : {0, 1}) {
    double angle = 0;
    // The plane comes from the whole guide, since the body of the stretch lacks the neighbouring
    // edges. Two stretches that meet at a vertex so ask for the same plane there.
    ZEOBody* plane = _Made.Add(
        ZEOCreateBisectorBodyFromQDPolyWire(GetSoftwareConfiguration(), &guide, stretch.ends[side], direction, angle));
    // The new wire may run against the stretch. Its first vertex is then ends[1], and the two
    // extremities are swapped.
    const int extremity = wire->GetVertex(0) == stretch.ends[0] ? side : 1 - side;
    if (!plane || sweep->ConstraintPlanarProfileAtWireExtremity(wire, extremity, plane, angle) < 0) return nullptr;
  }
  if (options.coneEnvelope) sweep->EnableConeEnvelopeBehavior();
  sweep->SetRoundedMode(options.roundedMode);
  if (options.target) {
    sweep->EnableExtrapolationBeyondTarget(options.target, options.optimizedExtrapolation,
                                           options.extrapolatesByExtrusion);
  }
  if (options.journalInfo) {
    sweep->SetAdditionalJournalInfoPerStrip(options.journalInfo->onFaces, options.journalInfo->onSideEdges);
  }
  if (options.ribbonStartingRank > 0) sweep->StartRibbonFromRank(options.ribbonStartingRank);
  // Anything other than S_OK counts as a failure, and the journal of the sweep is inserted only
  // after a success.
  if (TrySubOperator(sweep, start, end) != S_OK) return nullptr;
  InsertJournalOf(sweep);
  return _Made.Add(sweep.TakeResult());
}

// Joins the bodies. If they don't fit together, all faces are put into one body.
ZEOBody* Ext::JoinSweptBodies(const ZEOListPtrZEOBody& bodies) {
  ZEOQDPolySubOperator join(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, bodies);
  });
  // Continues the progress at 60, where the stretches end.
  if (TrySubOperator(join, 60, 95) == S_OK) {
    InsertJournalOf(join);
    return _Made.Add(join.TakeResult());
  }
  ZEOListPtrZEOCell faces;
  for (const ZEOBody* body : bodies) faces.Append(body->GetCells(2));
  return _Made.Add(CreateBodyFromListOfCells(faces));
}
