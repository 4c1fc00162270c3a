// Finds the gaps between patches, and fills them.

#include <algorithm>
#include <array>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyPlanarToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOQDPolyAdaptiveExtrusionStripEngine.h"
#include "ZEOQDPolyFillSweepRibbonTopExt.h"
#include "extrusion/ZEOQDPolyStepOptions.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyAdaptiveExtrusionTopOper.h"
#include "public/ZEOQDPolyFillWireTopOper.h"

using Ext = ZEOQDPolyFillSweepRibbonTopExt;
using Chain = ZEOQDPolyEdgeChain;
using Variables = ZEOQDPolyVariables;

// Finds the gap between each patch or profile and the next one along the guide.
HRESULT Ext::FindGaps(int wire, std::vector<Patch>& fills) const {
  // Gathers the items of one wire, sorts them by place and makes one fill for each pair of
  // neighbours. A fill borrows the sides and sweep numbers of its neighbours, so patches and
  // profiles must have been located on the guide before this runs.
  std::vector<const Patch*> items;
  for (const auto* patches : {&_Patches, &_Profiles}) {
    for (const Patch& patch : *patches) {
      if (patch.wire == wire) items.push_back(&patch);
    }
  }
  // Orders by start, then by end. A profile at place 10 has the key (10, 10), so it comes after a
  // patch from 0 to 10 and before one from 10 to 30. For equal keys, the stable sort keeps patches
  // before profiles.
  std::ranges::stable_sort(items, {}, [](const Patch* patch) { return std::pair(patch->from, patch->to); });
  const ZEOQDPolyWireLayout& layout = _Layouts[wire];
  // On an open wire, the first item must begin at the start of the wire, within the resolution,
  // since no fill is made before it.
  if (items.empty() || (!layout.IsClosed() && items[0]->from > layout.GetResolution())) return E_FAIL;
  // Three items have 2 gaps on an open wire, but 3 on a closed one. A single item on a closed wire
  // is its own neighbour, and its one gap leads from its end round to its start.
  const std::size_t nbGaps = items.size() - (layout.IsClosed() ? 0 : 1);
  bool areInContact = false;
  for (std::size_t gap = 0; gap < nbGaps; ++gap) {
    // On a closed wire, the gap before the first patch comes first.
    const std::size_t k = layout.IsClosed() ? (gap + items.size() - 1) % items.size() : gap;
    const Patch &before = *items[k], &behind = *items[(k + 1) % items.size()];
    if (before.end.GetNbEdges() == 0) continue;  // a closed band
    // After the last item of a closed wire, the first one follows a full turn later. With a length
    // of 100, a last patch that ends at 90 and a first one that begins at 10, the gap goes from 90
    // to 110.
    const double to = behind.from + (k + 1 == items.size() ? layout.GetLength() : 0);
    // An overlap within the resolution is treated as contact below, but a larger one is an error.
    if (to < before.to - layout.GetResolution()) return E_FAIL;
    Patch fill;
    fill.wire = wire;
    fill.from = before.to;
    fill.to = to;
    fill.previous = before.sweep;
    fill.next = behind.sweep;
    // The border of a patch is a cycle: guide, end, opposite, start. Ends run away from the guide
    // and starts run back to it. The neighbours' sides are therefore reversed, so that the fill's
    // own border closes in the same way.
    fill.start = before.end.GetReversed();
    fill.end = behind.start.GetReversed();
    // Sweeps and transitions are numbered from 1, and 0 means that there is no transition. It is
    // used only if the sweeps on both sides name the same one.
    const int transition = sweeps[fill.previous - 1].nextTransition;
    if (transition == sweeps[fill.next - 1].previousTransition) fill.transition = transition;
    // In contact, both places get the same value. FillGap, CopyGuide and FillByExtrusion recognize
    // this case by comparing them exactly, so they must stay equal. If the sides also coincide,
    // there is nothing to fill.
    if (to - before.to <= layout.GetResolution()) {
      areInContact = true;
      fill.from = fill.to = behind.from;  // so that it comes before that patch, even if both overlap a little
      fill.isEmpty = RunTogether(before.end, fill.end);
    }
    fills.push_back(fill);
  }
  if (areInContact) {
    ZEOKVXOutput::GetOut() << "FillSweepRibbon Warning : Successive Sweeps in contact on guide.\n";
  }
  return S_OK;
}

// Returns whether both begin at the same point, and coincide up to the end of the shorter one.
bool Ext::RunTogether(const Chain& first, const Chain& second) const {
  // Walks along both lines by length. Each point of one line, as far as the other line reaches,
  // must lie within the tolerance of the bar found at the same length on the other. With lengths 3
  // and 5, points of the longer line beyond 3 don't count.
  const double tolerance = _Tolerance.LargeResolutionForLengthTest();
  const ZEOListValZEOMathPoint lines[] = {ZEOQDPolyGetPointsAlong(first.cells, first.orientations),
                                          ZEOQDPolyGetPointsAlong(second.cells, second.orientations)};
  std::vector<double> places[2];
  for (const int side : {0, 1}) {
    // The first 0 is a filler for index 0, and the second is the place of point 1. For bars of
    // length 2 and 3, this gives 0, 0, 2, 5.
    places[side] = {0, 0};  // points are numbered from 1
    for (int k = 2; k <= lines[side].Size(); ++k) {
      places[side].push_back(places[side].back() + lines[side][k - 1].DistanceTo(lines[side][k]));
    }
  }
  // Both directions are needed, because a corner of one line may lie beside the middle of a bar of
  // the other, where testing the other's points alone would miss it.
  for (const int side : {0, 1}) {
    const ZEOListValZEOMathPoint& other = lines[1 - side];
    // It only moves forward, since the places of the tested points grow too.
    int bar = 2;  // the bar of the other line at the same length
    for (int k = 1; k <= lines[side].Size() && places[side][k] <= places[1 - side].back() + tolerance; ++k) {
      while (bar < other.Size() && places[1 - side][bar] < places[side][k]) ++bar;
      if (ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(lines[side][k], other[bar - 1], other[bar], 0) >
          tolerance * tolerance) {
        return false;
      }
    }
  }
  return true;
}

// Returns whether the sides of the gap lie on one line with the guide, for example where walls stand on a step.
bool Ext::IsOnOneLine(const Patch& fill) const {
  const double tolerance = _Tolerance.LargeResolutionForLengthTest();
  // Both chains now begin at the guide, so vertex 0 is the foot of each side.
  const Chain sides[] = {fill.start.GetReversed(), fill.end};
  ZEOMathPoint feet[2];
  for (const int k : {0, 1}) sides[k].GetVertex(0)->GetPoint(feet[k]);
  const ZEOMathVector way = feet[1] - feet[0];
  // Feet that coincide give no line. The guide must also be straight between them, so its length
  // has to match their distance: with two legs of 3 and 4 at a right angle, 7 differs from 5, and
  // the answer is false.
  if (way.Norm() < tolerance || std::fabs(fill.to - fill.from - way.Norm()) > tolerance) return false;
  return std::ranges::all_of(sides, [&](const Chain& side) {
    return std::ranges::all_of(ZEOQDPolyGetPointsAlong(side.cells, side.orientations), [&](const ZEOMathPoint& point) {
      // The norm of the cross product is the distance from the line times the length of the way.
      // Multiplying the tolerance by that length avoids a division.
      return ((point - feet[0]) ^ way).Norm() <= tolerance * way.Norm();
    });
  });
}

// Tries several methods, as each of them may fail.
HRESULT Ext::FillGap(Patch& fill, Work& work) {
  // A fill without area counts as success and gets no body. JoinPatches skips it because of this
  // flag.
  fill.isEmpty = fill.isEmpty || IsOnOneLine(fill);
  if (fill.isEmpty) return S_OK;
  const Transition* transition = fill.transition > 0 ? &transitions[fill.transition - 1] : nullptr;
  // A transition whose shape isn't planar is ignored here, and the gap is filled as if there were
  // none.
  if (transition && transition->shape && !transition->IsPlanar()) transition = nullptr;
  // The new guide edges are shared by the attempts below, so that they are made and reported once
  // per gap.
  ZEOBody* guide = CopyGuide(fill, work);
  if (!guide) return E_FAIL;
  const bool isContact = fill.from == fill.to;
  // A planar shape is binding: if the border doesn't fit it, no other method is tried. The
  // flatness test isn't needed, because FillByPlane compares the border with the plane itself.
  if (transition && transition->shape) return FillByPlane(fill, isContact ? nullptr : guide, transition, false, work);
  const bool beginsWithRibbon = _TransitionLevel >= 2 || Variables::PolyFillSweepRibbon_ByExtrusion;
  // The ribbon needs a guide with edges and a common direction, which a contact or a transition
  // doesn't offer. If it fails, the methods below follow.
  if (beginsWithRibbon && UsesDirection() && !transition && !isContact &&
      FillByRibbon(fill, *guide, *direction, work) >= 0) {
    return S_OK;
  }
  // The attempts go from strict to lenient: an extrusion that keeps the guide in shape, a border
  // that is flat, an extrusion that may bend the guide, and finally a border of any form. At level
  // 0, both extrusions are left out.
  const auto extrude = [&](bool bendsGuide) {
    return _TransitionLevel >= 1 && FillByExtrusion(fill, *guide, transition, bendsGuide, work) >= 0;
  };
  const auto fillBorder = [&](bool isFlat) {
    return FillByPlane(fill, isContact ? nullptr : guide, transition, isFlat, work) >= 0;
  };
  // If a border doesn't lie in a plane, its fill depends on its position in space, so this is the last attempt.
  return extrude(false) || fillBorder(true) || extrude(true) || fillBorder(false) ? S_OK : E_FAIL;
}

// Makes new edges along the guide between both sides of the gap, or a single vertex if the sweeps are in contact.
ZEOBody* Ext::CopyGuide(const Patch& fill, Work& work) {
  // The start side runs towards the guide, so its last vertex is the foot. The end side runs away
  // from it, so its foot is vertex 0.
  ZEOVertex* const ends[] = {fill.start.GetVertex(fill.start.GetNbEdges()), fill.end.GetVertex(0)};
  if (fill.from == fill.to) return work.made.Add(CreateBodyFromListOfCells({ends[0]}));
  const ZEOQDPolyWireLayout& layout = _Layouts[fill.wire];
  ZEOBody* body = work.made.Add(_PolyFactory.CreateBody());
  ZEOWire* wire = _PolyFactory.CreateWire();
  const std::vector<double>& places = layout.GetVertexPlaces();
  ZEOVertex* before = ends[0];
  for (double place = fill.from; place < fill.to;) {
    // Legs shorter than the resolution get no edge of their own. The longest leg of an edge gives its curve.
    const auto vertex = std::ranges::upper_bound(places, place + layout.GetResolution());
    // With guide vertices at 0, 10 and 20 and a gap from 5 to 20, the first edge ends at 10. The
    // vertex at 20 coincides with the end of the gap, so the second edge ends at the foot of the
    // next side instead of at the guide's own vertex.
    const bool isBeforeEnd = vertex != places.end() && fill.to - *vertex > layout.GetResolution();
    const double next = isBeforeEnd ? *vertex : fill.to;
    // Legs are compared by the span of their parameters.
    const auto stretch = std::ranges::max(layout.GetStretches(place, next), {}, [](const auto& leg) {
      return std::fabs(leg.to.GetParam() - leg.from.GetParam());
    });
    // Using the vertices of the sides at both ends is what connects the new wire to the
    // neighbours.
    ZEOVertex* const behind = next == fill.to ? ends[1] : layout.GetVertexAt(next);
    // The new edge keeps the direction of the curve beneath it. If the guide runs against that
    // curve, vertices and parameters are exchanged, and the orientation in the wire makes up for
    // it.
    const bool isForward = stretch.orientation > 0;
    ZEOVertex* const vertices[] = {isForward ? before : behind, isForward ? behind : before};
    const ZEOCrvParam params[] = {isForward ? stretch.from : stretch.to, isForward ? stretch.to : stretch.from};
    ZEOEdge* edge = work.made.Add(_ToolKit.CreateEdgeOfPiece(*stretch.edge, vertices, params));
    if (!edge) return nullptr;
    ReportCreation({stretch.edge}, edge);
    wire->AddCell(*edge, stretch.orientation);
    before = behind;
    place = next;
  }
  body->AddDomain(*wire);
  return body;
}

// Callers test the result for null before they use it.
ZEOBody* Ext::MakeWire(const Chain& chain, Work& work) { return work.made.Add(CreateBodyFromListOfCells(chain)); }

// Extrudes the guide between both sides of the gap. If there is a transition, the guide reaches its coupled vertices at
// the same time.
HRESULT Ext::FillByExtrusion(Patch& fill, ZEOBody& guide, const Transition* transition, bool bendsGuide, Work& work) {
  // Both wires lead from the guide to the opposite border.
  ZEOBody *start = MakeWire(fill.start.GetReversed(), work), *end = MakeWire(fill.end, work);
  if (!start || !end) return E_FAIL;
  ZEOMathPoint corners[4];
  fill.start.GetVertex(fill.start.GetNbEdges())->GetPoint(corners[0]);
  fill.end.GetVertex(0)->GetPoint(corners[1]);
  fill.end.GetVertex(fill.end.GetNbEdges())->GetPoint(corners[2]);
  fill.start.GetVertex(0)->GetPoint(corners[3]);
  // By default, the direction is the sum of the chords of both sides: (0, 0, 2) and (1, 0, 2) give
  // (1, 0, 4). The direction of the operator replaces it, and the transition's own direction takes
  // precedence over both.
  ZEOMathDirection up((corners[3] - corners[0]) + (corners[2] - corners[1]));
  if (UsesDirection()) up = *direction;
  if (transition && transition->direction) up = *transition->direction;

  ZEOQDPolySubOperator extrusion(MakeChildTopData(), [&](ZEOTopData* topData) {
    // The body may hold the wire in either direction. The operator needs 1 if the wire begins at
    // the guide, and -1 if it ends there.
    const auto getOrientation = [](const ZEOBody& wire, const ZEOVertex* first) {
      return static_cast<const ZEOWire&>(*wire.GetDomains()[1]).GetVertex(0) == first ? short{1} : short{-1};
    };
    return ZEOCreatePolyAdaptiveExtrusionTopOper(&_PolyFactory, topData, &guide, up, start, end,
                                                 getOrientation(*start, fill.start.GetVertex(fill.start.GetNbEdges())),
                                                 getOrientation(*end, fill.end.GetVertex(0)));
  });
  if (!extrusion) return E_FAIL;
  if (!bendsGuide) ZEOQDPolyKeepGuideInShape(*extrusion.operator->());
  if (transition && transition->HasCouples()) {
    // Without reference bodies in the transition, the sides of the gap take their place.
    extrusion->EnableExplicitCouplingMode(transition->previousBody ? transition->previousBody : start,
                                          transition->nextBody ? transition->nextBody : end,
                                          transition->previousVertices, transition->nextVertices);
    extrusion->SetAddInfoMode(2);
  }
  const bool couplesCorners = _TransitionLevel >= 3 || Variables::ZEOQDPoly_RibbonPatchByAdaptiveExtrusionLevel > 1;
  if (couplesCorners && (transition || (fill.from == fill.to && UsesDirection()))) {
    // A direction given by the transition switches the extension off on both sides, and a profile
    // switches it off on its own side.
    const bool extends = !transition || !transition->direction;
    extrusion->EnableImplicitCouplingMode(extends && !sweeps[fill.previous - 1].isProfile,
                                          extends && !sweeps[fill.next - 1].isProfile);
  }
  // A failure here must remain an ordinary result, since FillGap goes on with its next method. The
  // journal is inserted only after success, so that it doesn't mention cells of a dropped attempt.
  if (TrySubOperator(extrusion, work.fillStart, work.fillEnd) != S_OK) return E_FAIL;
  InsertJournalOf(extrusion);
  extrusion->GetOutputBoundaryEdgesFromInputWireBody(fill.guide.cells, &fill.guide.orientations);
  Chain opposite;
  extrusion->GetOutputBoundaryEdgesFromOffsetWireBody(opposite.cells, &opposite.orientations);
  // The offset wire runs along the guide, but in the border of a patch the opposite chain leads
  // back from the end to the start.
  fill.opposite = opposite.GetReversed();
  fill.body = work.made.Add(extrusion.TakeResult());
  return S_OK;
}

// Makes one face, with a straight edge opposite to the guide.
HRESULT Ext::FillByPlane(Patch& fill, ZEOBody* guide, const Transition* transition, bool mustBeFlat, Work& work) {
  Chain border;
  // In contact there is no guide, and the border begins directly with the end side.
  if (guide) border = Chain::FromWire(static_cast<const ZEOWire&>(*guide->GetDomains()[1]), 1);
  fill.guide = border;
  border.Append(fill.end);
  // The closing edge goes from the top of the end side to the top of the start side, which is the
  // order of the border.
  ZEOVertex* const ends[] = {fill.end.GetVertex(fill.end.GetNbEdges()), fill.start.GetVertex(0)};
  ZEOMathPoint places[2];
  for (const int k : {0, 1}) ends[k]->GetPoint(places[k]);
  fill.opposite = {};
  if (places[0].DistanceTo(places[1]) > _Tolerance.GetResolution()) {  // the sides of a gable meet
    ZEOEdge* edge = work.made.Add(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends));
    if (!edge) return E_FAIL;
    fill.opposite = {{edge}, {1}};
  }
  border.Append(fill.opposite);
  border.Append(fill.start);
  if (mustBeFlat && !IsFlat(border, work)) return E_FAIL;
  ZEOBody* const plane = transition ? transition->shape : nullptr;
  if (!plane || IsOnPlane(border, *plane)) fill.body = FillBorder(border, plane, work);
  // On a given plane, exactly one face is accepted.
  if (fill.body && (!plane || fill.body->GetCells(2).Size() == 1)) {
    ReportFill(fill.guide, fill.opposite.cells);
    ReportFill(fill.guide, fill.body->GetCells(2));
    return S_OK;
  }
  // Both a border that is off the plane and a failed fill are kept here, so that FailWithMisfits
  // can show them.
  if (plane) work.misfits.push_back({border, plane});
  return E_FAIL;
}

// The error shows the border of each such gap, and the plane, as separate bodies.
void Ext::FailWithMisfits(const Work& work) {
  std::vector<ZEOQDPolyErrorLocation> locations;
  for (const auto& [border, plane] : work.misfits) {
    ZEOBody* planeToShow = _PolyFactory.CreateBody();
    for (ZEODomain* domain : plane->GetDomains()) planeToShow->AddDomain(*domain);
    locations.push_back({{CreateBodyFromListOfCells(border)}, {planeToShow}});
  }
  SetPendingError(ZEOQDPolyCreateError({.id = "QDPolyInPolyOperatorCurrentRestriction_ERR_9210",
                                        .atLocations = "QDPolyInFillRibbonBadPlanarTransition_ERR_9246",
                                        .operation = "QDPolyInPolyFillSweepRibbonOpe_ERR_9239"},
                                       locations));
}

// Reports that cells of a fill come from the guide.
void Ext::ReportFill(const Chain& guide, const ZEOListPtrZEOCell& cells) {
  for (ZEOCell* cell : cells) ReportCreation(ZEOListPtrZEOGeometry(guide.cells), cell);
}

bool Ext::IsFlat(const Chain& border, Work& work) {
  const ZEOBody* wire = MakeWire(border, work);
  ZEOMathPlane plane;
  unsigned char isInPlane = 0;
  // The flag matters as well as the return value: the border is flat only if a plane was found and
  // the border lies in it.
  return wire &&
         ZEOQDPolyPlanarToolKit(_PolyFactory, GetSoftwareConfiguration())
             .RetrieveMathPlaneFromTopo(*wire, plane, isInPlane) &&
         isInPlane;
}

bool Ext::IsOnPlane(const Chain& border, ZEOBody& planarBody) const {
  ZEOMathPlane plane;
  // The body must be an infinite plane. Distances are signed, so their absolute values are
  // compared.
  if (!ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(&planarBody, &plane)) return false;
  const double tolerance = _Tolerance.LargeResolutionForLengthTest();
  return std::ranges::all_of(
      ZEOQDPolyGetPointsAlong(border.cells, border.orientations),
      [&](const ZEOMathPoint& point) { return std::fabs(plane.GetSignedDistance(point)) <= tolerance; });
}

ZEOBody* Ext::FillBorder(const Chain& border, ZEOBody* plane, Work& work) {
  ZEOBody* wire = MakeWire(border, work);
  if (!wire) return nullptr;
  // The fill gets a journal of its own. Only the copied edges are passed on from it below, while
  // the faces are reported by ReportFill.
  ZEOQDPolySubOperator fill(
      ZEOTopData(GetSoftwareConfiguration(), ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get()),
      [&](ZEOTopData* topData) { return ZEOCreatePolyFillWireTopOper(&_PolyFactory, topData, wire); });
  if (!fill) return nullptr;
  fill->EnableKeepEdges();
  if (plane) fill->SetInfinitePlanarBodySupport(plane);
  if (TrySubOperator(fill, work.fillStart, work.fillEnd) != S_OK) return nullptr;
  ZEOBody* result = work.made.Add(fill.TakeResult());
  // Edges that had to be changed are copies.
  for (ZEOCell* edge : border.cells) {
    for (ZEOGeometry* image : fill.GetJournal()->GetLasts(*edge)) {
      // An edge that is its own image was left unchanged and needs no report.
      if (image != edge && ZEOKVXCast<ZEOEdge>(image)) ReportCreation({edge}, image);
    }
  }
  return result;
}

// Moves the guide along the direction, as far as the higher one of both sides. If a side leans, a planar face lies
// between it and the straight edge.
HRESULT Ext::FillByRibbon(Patch& fill, ZEOBody& guide, const ZEOMathDirection& along, Work& work) {
  const Chain sides[] = {fill.start.GetReversed(), fill.end};
  ZEOVertex *feet[2], *tops[2], *targets[2];
  ZEOMathPoint bottoms[2];
  // Signed, and taken from the side that reaches farther: heights of 3 and -5 give -5.
  double height = 0;
  bool areStraight[2];
  for (const int k : {0, 1}) {
    feet[k] = sides[k].GetVertex(0);
    tops[k] = sides[k].GetVertex(sides[k].GetNbEdges());
    ZEOMathPoint top;
    feet[k]->GetPoint(bottoms[k]);
    tops[k]->GetPoint(top);
    const double heightHere = (top - bottoms[k]) * along;
    // A side is straight if its top lies directly above its foot along the direction. Its points
    // in between aren't looked at here.
    areStraight[k] = (top - (bottoms[k] + heightHere * along)).Norm() <= _Tolerance.LargeResolutionForLengthTest();
    if (std::fabs(heightHere) > std::fabs(height)) height = heightHere;
  }
  if (std::fabs(height) <= _Tolerance.LargeResolutionForLengthTest()) return E_FAIL;
  std::array<Chain, 2> ways;
  for (const int k : {0, 1}) {
    // A straight side keeps its own top, even if it is the lower one. For a leaning side from (0,
    // 0, 0) to (1, 0, 4) and a height of 5 along z, the strip ends at a new vertex (0, 0, 5).
    targets[k] = areStraight[k] ? tops[k] : work.made.Add(_ToolKit.BuildPolyVertexInSpace(bottoms[k] + height * along));
    ZEOVertex* const ends[] = {feet[k], targets[k]};
    ZEOEdge* edge = work.made.Add(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends));
    if (!edge) return E_FAIL;
    ways[k] = {{edge}, {1}};
  }
  ZEOQDPolyAdaptiveExtrusionStripEngine engine(_PolyFactory, guide, ways, along, GetSoftwareConfiguration());
  if (engine.Run(GetWorkingJournal()) < 0) return E_FAIL;
  // The sides of the strip come from these edges.
  for (const int k : {0, 1}) ReportCreation(ZEOListPtrZEOGeometry(sides[k].cells), ways[k].cells[1]);
  const ZEOBody* strip = work.made.Add(engine.TakeStrip());
  work.made.Add(engine.TakeOffsetWire());
  Chain opposite;
  engine.GetBoundaryEdgesFromInputWire(fill.guide.cells, &fill.guide.orientations);
  engine.GetBoundaryEdgesFromOffsetWire(opposite.cells, &opposite.orientations);
  ZEOListPtrZEOCell faces = strip->GetCells(2);
  for (const int k : {0, 1}) {
    if (areStraight[k]) continue;
    ZEOVertex* const ends[] = {targets[k], tops[k]};
    ZEOEdge* edge = work.made.Add(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends));
    if (!edge) return E_FAIL;
    // The corner is bounded by the side of the strip from foot to target, the joining edge from
    // target to top, and the side of the gap back to the foot.
    Chain border = engine.GetLateralEdges(k);
    const Chain joining{{edge}, {1}};
    border.Append(joining);
    border.Append(sides[k].GetReversed());
    const ZEOBody* corner = FillBorder(border, nullptr, work);
    if (!corner) return E_FAIL;
    ReportFill(fill.guide, joining.cells);
    ReportFill(fill.guide, corner->GetCells(2));
    faces.Append(corner->GetCells(2));
    // The opposite chain still runs along the guide here. The corner at the start therefore goes
    // before it, from top to target, and the one at the end goes after it, from target to top.
    if (k == 0) {
      Chain whole = joining.GetReversed();
      whole.Append(opposite);
      opposite = whole;
    } else {
      opposite.Append(joining);
    }
  }
  fill.opposite = opposite.GetReversed();
  fill.body = work.made.Add(CreateBodyFromListOfCells(faces));
  // Strip and corners were only put together, so the body is checked before it counts as a fill.
  // Otherwise FillGap tries its other methods.
  return fill.body && _ToolKit.IsZEOBodyReady(*fill.body) ? S_OK : E_FAIL;
}
