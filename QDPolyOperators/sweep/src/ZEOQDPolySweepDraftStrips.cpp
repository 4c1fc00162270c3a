// How the swept draft builds its strips, one after the other.

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyMoveValues.h"
#include "ZEOQDPolySweepDraftTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "public/ZEOQDPolyFillWireTopOper.h"

using Ext = ZEOQDPolySweepDraftTopExt;

// ---------------------------------------------------------------------------------------------------------------------
// Strip after strip

HRESULT Ext::ComputeStrips(const ZEOQDPolySweepDraftProfileMaster& master, const std::vector<Profile>& profiles) {
  Progress progress{&master.GetWireBody(), ReadDirections(master.GetBisectors()), profiles, {}, {}};
  for (const Profile* profile : master.profiles) {
    // Only profiles at vertices are kept whole here. The one that holds everywhere needs no moving
    // from wire to wire, so CloseVolume adds it to each wire at the end.
    if (options.volumeClosure && profile->vertices.Size() > 0) progress.wholeProfiles.push_back(*profile);
  }
  if (FindProfileSides(profiles, progress.sides) < 0) return Fail("QDPolyInPolySweepDraftBadProfile_ERR_9232");
  // Ranks run through the strips of the profiles first and then through the additional ones. With
  // 2 profile strips and 1 additional strip, count is 3 and rank 3 reads strips[0]. The sides must
  // be known before this, as their number is the number of profile strips.
  const int count = static_cast<int>(progress.sides.size() + _Profiles.strips.size());
  std::optional<ZEOQDPolySweepWireCoupling> closure;
  for (int rank = 1; rank <= count; ++rank) {
    if (rank == options.ribbonStartingRank) {
      // The chains at the ends begin on the wire that the ribbon starts from, which is an offset
      // wire if earlier strips only moved the guide. The coupling also begins here, so that its
      // steps are just those of strips with faces.
      CreateExtremities(*progress.wire);
      if (options.volumeClosure) closure.emplace();
    }
    if (ComputeStrip(rank, count, progress, closure ? &*closure : nullptr) < 0) return E_FAIL;
    // An offset wire without domains leaves nothing to build the next strip on, so the run stops
    // here, before any closure, and keeps the strips made so far.
    if (progress.wire->GetNbDomains() == 0) return S_FALSE;
  }
  // The rank passed is that of the closing strip within the ribbon. With count 3 and a starting
  // rank of 1, the built strips have ranks 1 to 3 and the closing one gets 4.
  return closure ? CloseVolume(master, count + 2 - options.ribbonStartingRank, progress.profilesOfWires, *closure)
                 : S_OK;
}

HRESULT Ext::FindProfileSides(const std::vector<Profile>& profiles, std::vector<short>& sides) const {
  const double least = _Tolerance.LargeEpsgForRelativeTest();
  std::vector<const Profile*> all;
  if (_Profiles.everywhere) all.push_back(&*_Profiles.everywhere);
  for (const Profile& profile : profiles) all.push_back(&profile);
  for (const Profile* profile : all) {
    // The first profile fixes the number of strips, and each further one must have the same
    // number. Without any profile, the list of sides stays empty.
    if (profile == all.front()) sides.assign(profile->GetNbStrips(), 2);
    if (profile->GetNbStrips() != std::ssize(sides)) return E_FAIL;
    for (int k = 1; k <= profile->GetNbStrips(); ++k) {
      const double angle = profile->angles[k];
      const short side = angle > least ? ZEOSideLeft : angle < -least ? ZEOSideRight : short{2};
      short& common = sides[k - 1];
      // A strip that goes straight on in one profile agrees with either side in another. Angles 0
      // and 0.3 give left for the strip, but a third profile with -0.2 then makes the call fail.
      if (side != 2 && common != 2 && side != common) return E_FAIL;
      if (common == 2) common = side;
    }
  }
  return S_OK;
}

HRESULT Ext::ComputeStrip(int rank, int count, Progress& progress, ZEOQDPolySweepWireCoupling* closure) {
  // Ranks within the ribbon start at 1 on the first strip that has faces. With a starting rank of
  // 3, ranks 1, 2 and 3 become -1, 0 and 1, so the first two strips only offset the wire.
  const int nbProfileStrips = static_cast<int>(progress.sides.size()),
            ribbonRank = rank + 1 - options.ribbonStartingRank;
  const bool isLast = rank == count, hasNextProfile = rank < nbProfileStrips;
  Engine engine(_PolyFactory, *progress.wire, _ProfilePlane, GetSoftwareConfiguration());
  // The strip that closes a volume counts as one more, and so does the extension to a target.
  const double end = options.volumeClosure ? 90 : 95,
               step = (end - 5) / (count + (options.volumeClosure || options.target ? 1 : 0));
  // The last strip takes the extra share if it is extended to a target. For two strips with a
  // target and no closure, step is 90 / 3 = 30: the first runs from 5 to 35 and the second from 35
  // to 95.
  engine.RecordKVXProgressBar(
      CreateChildProgressBar(5 + (rank - 1) * step, isLast && !options.volumeClosure ? end : 5 + rank * step));

  ZEOQDPolyDraftStripOptions& values = engine.options;
  SetStripValues(rank, progress, values);
  SetCommonOptions(engine, ribbonRank);
  // MoveProfiles and the directions for the next strip are derived from the offset vertices after
  // this strip is built, so the engine has to be told beforehand to keep track of where they come
  // from.
  values.keepFiliation =
      (hasNextProfile && (IsPlanar() || !progress.profiles.empty())) || !progress.wholeProfiles.empty();
  if (IsPlanar()) {
    values.directedVertices = progress.directions.vertices;
    values.planarDirections = progress.directions.values;
    // Target 0 of a constraint is the position before any strip, so the strip with this rank leads
    // from target rank - 1 to target rank.
    values.deviations = FindDeviations(*progress.wire, rank - 1, rank);
  }
  values.offsetOnly = ribbonRank <= 0;
  engine.strip.isFirst = ribbonRank == 1 && !closure;
  engine.strip.isLast = isLast && !options.volumeClosure;
  if (ribbonRank > 0) engine.SetWireCoupling(closure);
  if (engine.strip.isLast) SetTarget(engine);

  ZEOQDPolySideEdges sideEdges;
  if (engine.ComputeStrip(GetWorkingJournal(), &sideEdges) < 0) return TakeFailure(engine);
  if (ribbonRank > 0 && ExtendExtremities(sideEdges) < 0) return E_FAIL;
  ReadBoundaries(engine, ribbonRank == 1, isLast);
  // This has to happen before the next strip, whose FindDeviations looks up constraints by the
  // guide vertex behind each wire end.
  KeepOrigins(engine);
  if (hasNextProfile && IsPlanar()) {
    engine.ComputeOffsetVertexDirections(progress.directions.vertices, progress.directions.values);
  }
  // The strip just built is dropped from the local profiles, so that their first strip is the one
  // to build next. SetStripValues relies on this when it reads strip 1 of them.
  progress.profiles = hasNextProfile
                          ? MoveProfiles(*progress.wire, progress.profiles, engine.GetOffsetVerticesFiliation(), true)
                          : std::vector<Profile>();
  progress.wholeProfiles =
      MoveProfiles(*progress.wire, progress.wholeProfiles, engine.GetOffsetVerticesFiliation(), false);
  // Entry k - 1 holds the profiles on the wire behind step k of the coupling. DivideWay reads them
  // by this index.
  if (closure) progress.profilesOfWires.push_back(progress.wholeProfiles);

  // The new strip must be in the list before the wire is removed from the journal below, as
  // DeleteMiddleFromJournal counts the strips that hold each edge and needs those on both sides of
  // the wire.
  if (ZEOBody* strip = _Made.Add(engine.TakeStrip())) _StripBodies.Append(strip);
  // The guide is an input and stays. In a volume, the wire on which the ribbon begins is left
  // alone too: the closing strip still starts from it, and CloseVolume removes it from the journal
  // afterwards.
  if (progress.wire != &_Guide && (ribbonRank > 1 || !options.volumeClosure)) DeleteMiddleFromJournal(*progress.wire);
  progress.wire = _Made.Add(engine.TakeOffsetWire());
  if (isLast && !options.volumeClosure) DeleteFromJournal(*progress.wire);
  return S_OK;
}

// Sets the values of an additional strip, or of a strip of the profiles.
void Ext::SetStripValues(int rank, const Progress& progress, ZEOQDPolyDraftStripOptions& values) const {
  const int nbProfileStrips = static_cast<int>(progress.sides.size());
  // An additional strip has the same values along the whole wire, so neither profiles nor vertices
  // are needed for it.
  if (rank > nbProfileStrips) {
    const ZEOQDPolySweepDraftOptions::Strip& strip = _Profiles.strips[rank - nbProfileStrips - 1];
    values.draftSide = strip.side;
    values.draftAngle = strip.angle;
    values.offsetValue = strip.value;
    values.offsetByPlane = strip.isUpToPlane;
    return;
  }
  const auto makeDraft = [&](const Profile& profile, int number) {
    return ZEOQDPolySweepDraft(profile.angles[number], profile.lengths[number], _Tolerance);
  };
  // The profile that holds everywhere keeps all its strips during the run and is read by rank. The
  // local ones lose a strip after each step, so their current strip is number 1. Using the rank
  // for both would read the wrong strip from the second one on.
  if (_Profiles.everywhere) values.AddDraft(makeDraft(*_Profiles.everywhere, rank));
  for (const Profile& profile : progress.profiles) values.AddDraft(makeDraft(profile, 1), profile.vertices);
  values.draftSide = progress.sides[rank - 1];
}

void Ext::SetCommonOptions(Engine& engine, int ribbonRank) const {
  engine.options.roundedMode = options.roundedMode;
  engine.options.coneEnvelope = options.coneEnvelope;
  engine.options.smoothBisectorMode = IsPlanar();
  engine.options.isOfVolume = options.volumeClosure;
  engine.options.mayHaveGaps = !options.volumeClosure;
  engine.options.allWires = _AllWires;
  engine.options.ownWires = _OwnWires;
  engine.options.isCutFromStart = _Attempt.isCutFromStart;
  engine.strip.skeletonMode = options.skeletonMode;
  // Strips without faces, and the trial engine that DivideWay sets up with rank 0, get no journal
  // information.
  if (ribbonRank <= 0) return;
  if (_HasJournalInfoOnFaces) engine.strip.faceJournalInfo = ribbonRank;
  if (_HasJournalInfoOnSideEdges) engine.strip.sideJournalInfo = ribbonRank;
}

void Ext::SetTarget(Engine& engine) const {
  engine.options.targetBody = _Target;
  engine.options.extrapolMode = _ExtrapolationMode;
  engine.options.extrapolAccuracyLevel = _ExtrapolationLevel;
  engine.options.extrapolatesToPlane = ZEOQDPolyVariables::ZEOQDPoly_ForceExtrapolationStripType > 1;
}

void Ext::ReadBoundaries(const Engine& engine, bool isFirst, bool isLast) {
  // A volume leads back to its first wire, so it has no reference or opposite border to report.
  if (options.volumeClosure) return;
  Boundary &first = _Outputs.referenceBoundary, &last = _Outputs.oppositeBoundary;
  // A single strip is first and last at once and gives both borders: one from its input wire, the
  // other from its offset wire.
  if (isFirst) engine.GetBoundaryEdgesFromInputWire(first.cells, &first.orientations, &first.side);
  if (isLast) engine.GetBoundaryEdgesFromOffsetWire(last.cells, &last.orientations, &last.side);
  if (isLast && options.target) {
    _Outputs.extrapolationStatus = engine.GetExtensionCells(_Outputs.extrapolationFaces);
  }
}

// Removes wires between strips from the journal. Their edges stay where they are the border of one strip, beside a gap
// in the other one.
void Ext::DeleteMiddleFromJournal(const ZEOBody& wires) {
  // An edge between two strips that meet is held by both, which gives a count of 2. A count of 1
  // means that the strip on the other side has a gap there, so the edge bounds the result and must
  // stay in the journal.
  const auto isBorder = [&](ZEOCell* edge) {
    return std::ranges::count_if(_StripBodies, [&](ZEOBody* strip) { return strip->IsHolding(*edge); }) == 1;
  };
  const ZEOListPtrZEOCell edges = wires.GetCells(1);
  // If no edge is a border, the whole wire can be removed at once. In skeleton mode
  // DeleteFromJournal does nothing, so the wires remain reported.
  if (options.skeletonMode || std::ranges::none_of(edges, isBorder)) return DeleteFromJournal(wires);
  ZEOListPtrZEOGeometry inner;
  for (ZEOCell* edge : edges) {
    if (!isBorder(edge)) inner.Append(edge);
  }
  ReportDeletion(inner);
}

void Ext::DeleteFromJournal(const ZEOBody& wires) {
  ZEOKVXJournalList* journal = GetWorkingJournal();
  if (journal && !options.skeletonMode) {
    ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(wires, *journal, 0, 0);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Data that is passed from wire to wire

ZEOVertex* Ext::GetOrigin(ZEOVertex* vertex) const {
  const auto found = _Origins.find(vertex);
  return found == _Origins.end() ? vertex : found->second;
}

void Ext::KeepOrigins(const Engine& engine) {
  ZEOListPtrZEOVertex input, offset;
  engine.GetExtremityVertexPairs(input, offset);
  // The origin of the input vertex is stored, not the vertex itself, so one lookup leads back to
  // the guide however many strips lie between. If guide vertex A moves to B and B to C, both B and
  // C map to A.
  for (int k = 1; k <= std::min(input.Size(), offset.Size()); ++k) _Origins[offset[k]] = GetOrigin(input[k]);
}

// Corners have no direction.
Ext::Directions Ext::ReadDirections(const std::vector<Bisector>& bisectors) {
  Directions directions;
  for (const auto& [vertex, direction, isCorner] : bisectors) {
    // The vertex and its direction are skipped together, since the two lists belong together entry
    // by entry.
    if (isCorner) continue;
    directions.vertices.Append(vertex);
    directions.values.push_back(direction);
  }
  return directions;
}

// Returns where constraints move the ends of the wires by a strip that leads from one point of the profile to another.
// The wire is cut at its end if the offset from the plane shrinks, and extended if it grows.
std::vector<ZEOQDPolyDraftStripOptions::Deviation> Ext::FindDeviations(const ZEOBody& wires, int from, int to) const {
  std::vector<ZEOQDPolyDraftStripOptions::Deviation> deviations;
  if (options.constraints.empty()) return deviations;
  const double resolution = _Tolerance.ResolutionForLengthTest();
  for (const ZEODomain* domain : wires.GetDomains(1)) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    ZEOVertex* ends[2];
    // Only open wires have ends that a plane can hold; closed ones are passed over.
    if (!wire || wire->GetExtremities(ends[0], ends[1]) != 2) continue;
    for (ZEOVertex* end : ends) {
      const ZEOVertex* origin = GetOrigin(end);
      // If the wire was cut at the constraint, its end is the working vertex and not the vertex
      // that was given, so both are compared.
      const auto isAtEnd = [&](const auto& c) { return c.vertex == origin || &c.GetWorkingVertex() == origin; };
      const auto constraint = std::ranges::find_if(options.constraints, isAtEnd);
      // A constraint needs a target for the point that this strip reaches. Without one, the end of
      // the wire gets no deviation.
      if (constraint == options.constraints.end() || std::ssize(constraint->targets) <= to) continue;
      const auto& target = constraint->targets[to];
      int type = target.type;
      // On the first strip, the type found with the target stands. Later strips start from an end
      // that has already been moved, so the type is worked out again from the offsets before and
      // behind the strip.
      if (constraint->side != 0 && from > 0) {
        // Multiplying by the side makes offsets comparable for planes that lean left or right.
        // From 5 to 0 the end is cut (-1), from 5 to 8 or from -5 to -2 it is extended (1), and
        // from 5 to 3 it is neither (0), as the offset stays above the resolution.
        const double before = constraint->side * constraint->targets[from].offset,
                     behind = constraint->side * target.offset;
        const bool isCut = before > resolution && behind <= resolution;
        const bool isExtended =
            before <= resolution ? behind > resolution || behind - before > resolution : behind - before > resolution;
        type = isCut ? -1 : isExtended ? 1 : 0;
      }
      deviations.push_back({end, target.point, type});
    }
  }
  return deviations;
}

std::vector<Ext::Profile> Ext::MoveProfiles(const ZEOBody& wires, const std::vector<Profile>& profiles,
                                            const std::vector<Engine::Filiation>& filiation, bool skipsFirst) {
  std::vector<Profile> moved = ZEOQDPolyMoveValues(wires, profiles, filiation, Profile::CreateLinearBlend);
  // A profile with one strip left has nothing for the next wire. It is erased before the loop
  // below, which would otherwise leave it without strips.
  std::erase_if(moved, [=](const Profile& profile) { return skipsFirst && profile.GetNbStrips() == 1; });
  for (Profile& profile : moved) {
    if (skipsFirst) profile.RemoveFirstStrip();
  }
  return moved;
}

// ---------------------------------------------------------------------------------------------------------------------
// The border at the ends of the guide

void Ext::CreateExtremities(const ZEOBody& wires) {
  for (const ZEODomain* domain : wires.GetDomains(1)) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    ZEOVertex* ends[2];
    if (!wire || wire->GetExtremities(ends[0], ends[1]) != 2) continue;
    // Each chain starts empty, with both its ends at the end of the wire. The guide vertex is
    // looked up because the ribbon may begin on an offset wire. Closed wires get no chains, and so
    // no closure faces either.
    for (const int end : {0, 1}) _Outputs.extremities.push_back({GetOrigin(ends[end]), end == 0, ends[end], ends[end]});
  }
}

// Extends each chain by the edges that begin where it ends. Every edge is used once.
HRESULT Ext::ExtendExtremities(const ZEOQDPolySideEdges& sideEdges) {
  std::unordered_map<const ZEOVertex*, int> edgeFrom;
  const auto getEnd = [&](int k, bool isStart) {
    ZEOEdge* edge = sideEdges.edges[k];
    // An edge with a negative orientation is walked backwards, so its walk starts at its end
    // vertex.
    return isStart == (sideEdges.orientations[k] > 0) ? edge->GetStartVertex() : edge->GetEndVertex();
  };
  for (int k = 1; k <= sideEdges.edges.Size(); ++k) edgeFrom[getEnd(k, true)] = k;
  for (Extremity& extremity : _Outputs.extremities) {
    // The order of the edges in the list doesn't matter. A chain that ends at P0 takes the edge
    // from P0 to P1, then looks up P1, and so on until no edge starts at its end. Erasing each
    // used edge makes the loop end even if the edges form a ring.
    for (auto next = edgeFrom.find(extremity.last); next != edgeFrom.end(); next = edgeFrom.find(extremity.last)) {
      const int k = next->second;
      edgeFrom.erase(next);
      // Side 2 means that the chain has no edges yet. After the first one, all edges must have the
      // result on the same side.
      if (extremity.edges.side != 2 && extremity.edges.side != sideEdges.sides[k]) return E_FAIL;
      extremity.edges.side = static_cast<short>(sideEdges.sides[k]);
      extremity.edges.Append(*sideEdges.edges[k], sideEdges.orientations[k]);
      extremity.last = getEnd(k, false);
    }
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Strips between existing wires

bool Ext::LeadsToTheRight(const Way& way) {
  const auto known = std::ranges::find_if(way.profiles, [](const auto& profiles) { return !profiles.empty(); });
  // Without known profiles the direction can't be told, and the diagonals stay as the attempt sets
  // them.
  if (known == way.profiles.end()) return false;
  const std::vector<ZEOMathPoint2D> points = known->front().GetPoints();
  return points[way.points.back()].GetX() < points[way.points.front()].GetX();
}

HRESULT Ext::ComputeRibbon(const Way& way, const Ribbon& ribbon, ZEOQDPolySweepWireCoupling& coupling,
                           std::vector<ZEOBody*>& wires, Engine* toTarget) {
  std::unique_ptr<Engine> roof;
  const std::vector<ZEORawCollint> parts = DivideWay(way, coupling, roof);
  const double share = (ribbon.end - ribbon.start) / static_cast<double>(parts.size());
  double progress = ribbon.start;
  ZEOQDPolySideEdges sideEdges;
  for (const ZEORawCollint& steps : parts) {
    const bool isFirst = ribbon.rank == 1 && &steps == &parts.front(),
               isLast = ribbon.isLast && &steps == &parts.back();
    // If DivideWay found a roof, there is just one part, and the engine it tested is used for it
    // instead of making a second one.
    const std::unique_ptr<Engine> between = roof ? std::move(roof) : MakeEngineBetween(steps, coupling);
    if (!between) return E_FAIL;
    if (_Outputs.extremities.empty()) CreateExtremities(between->GetInputBody());
    // The first wire is listed once, and then the wire at the end of each part. CloseVolume uses
    // the list to clear the journal.
    if (wires.empty()) wires.push_back(&between->GetInputBody());
    wires.push_back(between->GetOffsetWire());
    // The engine between the wires still supplies the wires for the list, but with a target the
    // given engine builds the faces.
    Engine& engine = toTarget ? *toTarget : *between;
    engine.RecordKVXProgressBar(CreateChildProgressBar(progress, progress + share));
    progress += share;
    SetCommonOptions(engine, ribbon.rank);
    // Strips that lead to the left, and those that lead back, lie above each other and are divided along the same
    // diagonals.
    if (LeadsToTheRight(way)) engine.options.isCutFromStart = !engine.options.isCutFromStart;
    engine.strip.isFirst = isFirst && !options.volumeClosure;
    engine.strip.isLast = isLast && !options.volumeClosure;
    if (toTarget) {
      SetTarget(engine);
      engine.options.offsetOnly = false;
    }
    ZEOQDPolySideEdges ofPart;
    if (engine.ComputeStrip(GetWorkingJournal(), &ofPart) < 0) return TakeFailure(engine);
    sideEdges.Append(ofPart);
    ReadBoundaries(engine, isFirst, isLast);
    _StripBodies.Append(_Made.Add(engine.TakeStrip()));
  }
  const bool isClosing = ribbon.isLast && options.volumeClosure;
  // The chains have followed the strips from the first wire to the last one, where they now end.
  // The side edges of the closing strip also lead from first to last, so they are turned round: an
  // edge from A to B is then found at B and brings the chain back to A.
  for (int k = 1; isClosing && k <= sideEdges.orientations.Size(); ++k)
    sideEdges.orientations[k] = -sideEdges.orientations[k];
  return ExtendExtremities(sideEdges);
}

// Divides a strip at the wires in between, if parts of these are lost. Straight from the first wire to the last one,
// the strip would run over these parts, and through other strips there. So it ends on each wire in between, raised to
// the height of the strip, and begins again there. Only a roof leads straight on: `roof` is then its engine.
std::vector<ZEORawCollint> Ext::DivideWay(const Way& way, ZEOQDPolySweepWireCoupling& coupling,
                                          std::unique_ptr<Engine>& roof) {
  // Steps are signed, as a way can take them backwards, but a step loses parts regardless of
  // direction.
  const auto losesParts = [&](int step) { return coupling.LosesParts(std::abs(step)); };
  if (!_Attempt.followsWires || way.profiles.empty() || std::ranges::none_of(way.steps, losesParts)) return {way.steps};
  if ((roof = MakeEngineBetween(way.steps, coupling))) {
    SetCommonOptions(*roof, 0);
    if (roof->IsRoof()) return {way.steps};
    roof.reset();
  }
  // The value done is the share of the width at which the strip was last divided. A later wire
  // must lie beyond it.
  std::vector<ZEORawCollint> parts(1);
  double done = 0;
  for (int k = 1; k <= way.steps.Size(); ++k) {
    parts.back().Append(way.steps[k]);
    const std::vector<Profile>& profiles = way.profiles[k - 1];
    std::vector<double> heights;
    double most = done;
    bool isBetween = !profiles.empty();
    for (const Profile& profile : profiles) {
      const std::vector<ZEOMathPoint2D> points = profile.GetPoints();
      const ZEOMathPoint2D &start = points[way.points.front()], &place = points[way.points[k]],
                           &end = points[way.points.back()];
      // From (0, 0) to (10, 4) with a wire at (5, 1), width is 10 and share 0.5. The straight
      // strip has height 2 there, so the wire is raised by 1. If start and end lie above each
      // other, width is 0, the margin becomes infinite, and the strip isn't divided. The last wire
      // has share 1 and is excluded in the same way.
      const double width = end.GetX() - start.GetX(), passed = place.GetX() - start.GetX(),
                   margin = _Tolerance.LargeResolutionForLengthTest() / std::fabs(width), share = passed / width;
      // The wire must lie strictly between the ends in every profile there; one that fails is
      // enough to pass it over.
      isBetween = isBetween && share > done + margin && share < 1 - margin;
      most = std::max(most, share);
      heights.push_back(std::lerp(start.GetY(), end.GetY(), share) - place.GetY());
    }
    if (!isBetween) continue;
    const int step = RaiseWires(parts.back(), profiles, heights, coupling);
    // A wire that can't be raised is passed over, and the current part simply runs on to the next
    // one.
    if (step == 0) continue;
    done = most;
    // The part ends on the raised wire, and the next one starts there by taking the same step
    // backwards. If steps 1, 2, 3 are divided behind step 1 and raising gives step 4, the parts
    // are {1, 4} and {-4, 2, 3}.
    parts.back().Append(step);
    parts.push_back({-step});
    _HasDividedWay = true;
  }
  return parts;
}

// Raises the wires to which the steps lead, by a height for each profile there. Returns the step from these wires to
// the raised ones, or 0 on failure.
int Ext::RaiseWires(const ZEORawCollint& steps, const std::vector<Profile>& profiles,
                    const std::vector<double>& heights, ZEOQDPolySweepWireCoupling& coupling) {
  ZEOBody *from = nullptr, *wires = nullptr;
  std::vector<ZEOQDPolyCouple> couples;
  // The coupling is computed just to find the wires to which the steps lead; the couples aren't
  // used here.
  if (coupling.ComputeCouplingFromRanks(steps) < 0 || coupling.GetCoupling(from, wires, couples) < 0) return 0;
  Engine engine(_PolyFactory, *wires, _ProfilePlane, GetSoftwareConfiguration());
  engine.options.offsetOnly = true;
  engine.options.innerLoopsRemoval = false;
  engine.options.draftSide = ZEOSideLeft;
  // A strip moves by its length times (sin, -cos) of its angle. At pi this is (0, 1), so the wires
  // rise along the reference direction by the offset value without moving sideways.
  engine.options.draftAngle = ZEOPI;
  for (std::size_t k = 0; k < profiles.size(); ++k) {
    if (profiles[k].vertices.Size() == 0) engine.options.offsetValue = heights[k];
    for (ZEOVertex* vertex : profiles[k].vertices) {
      engine.options.localVertices.Append(vertex);
      engine.options.localOffsetValues.push_back(heights[k]);
    }
  }
  // With the coupling set, the raising is recorded as a step of its own, whose rank is returned
  // below.
  engine.SetWireCoupling(&coupling);
  if (engine.ComputeStrip(GetWorkingJournal(), nullptr) < 0) return 0;
  _Made.Add(engine.TakeOffsetWire());
  return engine.GetCouplingRank();
}

// ---------------------------------------------------------------------------------------------------------------------
// The volume

// Builds a strip from the first wire to the last one. The chains at the ends come back along it.
HRESULT Ext::CloseVolume(const ZEOQDPolySweepDraftProfileMaster& master, int rank,
                         const std::vector<std::vector<Profile>>& profilesOfWires,
                         ZEOQDPolySweepWireCoupling& coupling) {
  // At least two strips with faces are needed. With only one, the closing strip would run between
  // the same two wires.
  if (rank < 3) return Fail("QDPolyInPolySweepDraftBadProfile_ERR_9232");
  // If a wire has no offset, its step is missing.
  if (coupling.GetNbSteps() != rank - 1) return Fail("QDPolyInOffsetWithoutResult");
  Way way;
  for (int step = 1; step < rank; ++step) way.steps.Append(step);
  // There is one point more than there are steps: with a starting rank of 2 and rank 4, the steps
  // are 1 to 3 and the points 1 to 4. So points[k] lies behind step k, counted from 1.
  for (int step = 0; step < rank; ++step) way.points.push_back(options.ribbonStartingRank - 1 + step);
  // A profile that doesn't cover the additional strips has no points for them. If there is such a
  // profile, the way gets no profiles at all, and so it isn't divided.
  const auto isWhole = [&](const Profile* profile) { return profile->GetNbStrips() == way.points.back(); };
  if (!master.profiles.empty() && std::ranges::all_of(master.profiles, isWhole)) way.profiles = profilesOfWires;
  if (const Profile* everywhere = master.GetProfileEverywhere()) {
    for (std::vector<Profile>& profiles : way.profiles) profiles.push_back(*everywhere);
  }
  std::vector<ZEOBody*> wires;
  if (ComputeRibbon(way, {rank, true, 90, 90}, coupling, wires) < 0) return E_FAIL;
  for (ZEOBody* wire : wires) {
    if (wire != &_Guide) DeleteFromJournal(*wire);
  }
  return options.skeletonMode ? S_OK : FillClosureFaces();
}

HRESULT Ext::FillClosureFaces() {
  for (Extremity& extremity : _Outputs.extremities) {
    // The closing strip must have brought the chain back to where it began, as only a closed
    // border can be filled.
    if (extremity.first != extremity.last || extremity.edges.Size() == 0) return E_FAIL;
    ZEOBody* border = _Made.Add(CreateBodyFromListOfCells(extremity.edges));
    if (!border) return E_FAIL;
    ZEOBody* filled = FillBorder(*border, {});
    // The first try leaves the plane to the operator. An upright plane is given only if that
    // fails.
    if (!filled) filled = FillBorder(*border, FindProfilePlane(*border, *extremity.first));
    if (!filled) return E_FAIL;
    const ZEOListPtrZEOCell faces = filled->GetCells(2);
    // If the border is filled by several faces, closureFace stays null, though all of them are
    // reported and added to the result.
    if (faces.Size() == 1) extremity.closureFace = static_cast<ZEOFace*>(faces[1]);
    for (ZEOCell* face : faces) {
      ReportCreation({extremity.guideVertex}, face);
    }
    DeleteFromJournal(*border);
    _StripBodies.Append(filled);
  }
  return S_OK;
}

ZEOBody* Ext::FillBorder(ZEOBody& border, const std::optional<ZEOMathPlane>& plane) {
  ZEOQDPolySubOperator fill(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyFillWireTopOper(&_PolyFactory, topData, &border);
  });
  if (!fill) return nullptr;
  // The border consists of edges of the strips. Keeping them lets BuildResult merge the face with
  // the strips by the cells they share.
  fill->EnableKeepEdges();
  if (plane) fill->SetPlane(*plane);
  return TrySubOperator(fill, 90, 90) == S_OK ? _Made.Add(fill.TakeResult()) : nullptr;
}

// Returns an upright plane that leads from the end of the guide to the farthest point of the border. It is needed where
// other parts of the wires cut off the ends of parallels: the border there lies in no plane.
std::optional<ZEOMathPlane> Ext::FindProfilePlane(const ZEOBody& border, const ZEOVertex& end) const {
  ZEOMathPoint start, point;
  end.GetPoint(start);
  ZEOMathVector normal;
  for (const ZEOCell* vertex : border.GetCells(0)) {
    static_cast<const ZEOVertex*>(vertex)->GetPoint(point);
    // The length of this product grows with the distance of the point from the upright line
    // through the start. With the normal (0, 0, 1) and the start at the origin, (3, 0, 5) gives
    // (0, 3, 0) and outweighs (1, 0, 9), which gives (0, 1, 0). Height has no influence.
    const ZEOMathVector across = _ProfilePlane.GetNormal() ^ (point - start);
    if (across.Norm() > normal.Norm()) normal = across;
  }
  // If all points lie on the upright line through the start, they determine no plane.
  if (normal.Norm() <= _Tolerance.ResolutionForLengthTest()) return {};
  return ZEOMathPlane(start, normal);
}

// Returns null if the strips don't form a valid body.
ZEOBody* Ext::BuildResult() {
  if (_StripBodies.Size() == 0) return nullptr;
  ZEOBody* result = _StripBodies[1];
  // A single strip is the result as it is; several must be merged into one body first.
  if (_StripBodies.Size() > 1 && _ToolKit.MergeBodiesSharingCells(_StripBodies, result) != S_OK) return nullptr;
  _Made.Add(_Made.Release(result));
  const bool isSolid = options.volumeClosure && !options.skeletonMode;
  // The first check accepts contacts.
  if (!IsResultZEOBodyReady(*result) || (isSolid && DoesShellTouchItself(*result))) {
    Fail("QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242");
    return nullptr;
  }
  // Without a closure, or in skeleton mode, the merged strips are already the result. Otherwise
  // they are only a closed shell, from which the partition below makes the volume.
  if (!isSolid) return result;

  ZEOQDPolySubOperator partition(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePoly3DPartitionTopOper(&_PolyFactory, topData, result);
  });
  if (!partition || RunSubOperator(partition, 95, 100) != S_OK) return nullptr;
  return _Made.Add(partition.TakeResult());
}
