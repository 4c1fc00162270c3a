/*
 * Sweeps a guide along two chains of edges and joins the faces that arise to one body. The inputs
 * are read first, and the strip is then tried leg by leg; if that doesn't apply, a moved copy of
 * the guide is built and the space between both wires is closed by a ribbon, by one face, or by a
 * face per guide edge. These ways share the edge lists of the guide and of its copy, the sources
 * named in the journal, and the rungs that neighbouring faces have in common. Edge k of the guide,
 * edge k of the copy and source k belong together, so these lists must keep the same order and
 * length outside the leg-by-leg case. Cells and points in lists count from 1, whereas the vertices
 * of a chain and positions in vectors count from 0.
 */
#include "ZEOQDPolyAdaptiveExtrusionStripEngine.h"

#include <algorithm>
#include <unordered_map>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyMeshFace.h"
#include "QDPolyBodyServices/ZEOQDPolyPlanarToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyRibbonMesh.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyFillWireTopOper.h"
#include "public/ZEOQDPolyRibbonWireWireTopOper.h"

using Engine = ZEOQDPolyAdaptiveExtrusionStripEngine;
using Chain = ZEOQDPolyEdgeChain;

// The chains and the direction are copied, but a chain holds pointers to its cells, so those cells
// have to outlive the engine.
Engine::ZEOQDPolyAdaptiveExtrusionStripEngine(ZEOGeoPolyFactory& factory, ZEOBody& guide,
                                              const std::array<Chain, 2>& chains, const ZEOMathDirection& direction,
                                              ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyWireStripEngine(factory, guide, configuration), _Chains(chains), _Direction(direction) {}

// BuildLegByLeg has three outcomes: a negative code ends the run, S_OK means that the faces and
// the border are complete, and S_FALSE leads on to the offset wire and the strip, in this order,
// as the strip needs both wires. Several domains are accepted from the leg-by-leg case alone,
// where faces may be separated.
HRESULT Engine::Run(ZEOKVXJournalList* journal) {
  _Journal = journal;
  if (ReadInputs() < 0) return E_FAIL;
  const HRESULT legByLeg = BuildLegByLeg();
  if (legByLeg < 0 || (legByLeg != S_OK && (BuildOffsetWire() < 0 || BuildStrip() < 0))) return E_FAIL;
  _Strip = _Working.Add(_ToolKit.CreateBodyFromListOfCells(_Faces));
  if (!_Strip || (_Strip->GetDomains().Size() != 1 && !_IsLegByLeg)) return E_FAIL;
  // The border of the strip follows the guide forwards and its copy backwards, which is why the
  // two orientations differ.
  _OnInput = {_Input, 1};
  _OnOffset = {_Offset, -1};
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Guide, chains and the moved guide

HRESULT Engine::ReadInputs() {
  const ZEOListPtrZEODomain domains = GetInputBody().GetDomains();
  if (domains.Size() != 1) return E_FAIL;
  _Guide = ZEOKVXCast<ZEOWire>(domains[1]);
  if (_Guide) {
    // The guide needs two extremities, one for each chain to start from.
    if (_Guide->GetExtremities(_GuideEnds[0], _GuideEnds[1]) != 2) return E_FAIL;
  } else {
    // For a vertex, both ends are the same object, so both chains start there and the strip has no
    // edge on the guide's side.
    _GuideEnds[0] = _GuideEnds[1] = ZEOKVXCast<ZEOVertex>(domains[1]->GetCell(1));
    if (!_GuideEnds[0]) return E_FAIL;
  }
  for (const int side : {0, 1}) {
    const Chain& chain = _Chains[side];
    _AreStraight[side] = true;
    // An empty chain counts as straight and ends where it starts, at the guide's own vertex. That
    // end of the guide then stays in place.
    _ChainEnds[side] = _GuideEnds[side];
    if (chain.GetNbEdges() == 0) continue;
    _ChainEnds[side] = chain.GetVertex(chain.GetNbEdges());
    ZEOMathPoint guide, from, to;
    _GuideEnds[side]->GetPoint(guide);
    chain.GetVertex(0)->GetPoint(from);
    _ChainEnds[side]->GetPoint(to);
    // The chain may begin on another vertex than the guide if both are at the same position within
    // the tolerance. DuplicateChain later puts the guide's vertex in place of the first one.
    if (guide.SquareDistanceTo(from) > _Tolerance.SquareLargeResolutionForLengthTest()) {
      _Error.Reset(new ZEOTopOpInError("QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243", "QDPolyOperators"));
      return E_FAIL;
    }
    _AreStraight[side] = IsStraight(chain, from, to);
  }
  // If both chains end at the guide's own vertices, nothing moves and there is no strip to build.
  return _ChainEnds[0] == _GuideEnds[0] && _ChainEnds[1] == _GuideEnds[1] ? E_FAIL : S_OK;
}

bool Engine::IsStraight(const Chain& chain, const ZEOMathPoint& from, const ZEOMathPoint& to) const {
  const ZEOMathDirection line(to - from);
  for (const ZEOCell* edge : chain.cells) {
    ZEOListValZEOMathPoint points;
    static_cast<const ZEOEdge*>(edge)->GetPolyCurve()->GetPoints(&points);
    for (const ZEOMathPoint& point : points) {
      // The cross product with a unit direction is the distance from the infinite line through
      // both ends. With a line along x from the origin, the point (4, 0.5, 0) is 0.5 away from it.
      // Positions along the line aren't looked at.
      if (((point - from) ^ line).SquareNorm() > _Tolerance.SquareResolutionForLengthTest()) return false;
    }
  }
  return true;
}

// The direction can't be kept if the guide runs along it.
HRESULT Engine::FindMove(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                         ZEOMathTransformation& transformation) const {
  // The direction is passed on first. The second attempt leaves the rotation about the line
  // between the ends to the tool kit, and its failure is the one that callers see.
  const HRESULT code = _ToolKit.ComputeTransfoMatrix(from, to, transformation, &_Direction);
  return code < 0 ? _ToolKit.ComputeTransfoMatrix(from, to, transformation) : code;
}

// Builds the offset wire between the end vertices of the chains.
HRESULT Engine::BuildOffsetWire() {
  if (!_Guide) {
    // A vertex has no shape to be moved, so the opposite side is a straight line between the ends
    // of the chains.
    if (_ToolKit.BuildLinearBodyBetweenPolyVertices(_ChainEnds.data(), _OffsetWire) < 0) return E_FAIL;
  } else {
    ZEOMathPoint from[2], to[2];
    for (const int side : {0, 1}) {
      _GuideEnds[side]->GetPoint(from[side]);
      _ChainEnds[side]->GetPoint(to[side]);
    }
    ZEOMathTransformation transformation;
    if (FindMove(from, to, transformation) < 0) return E_FAIL;
    ZEOTransfoManager copier(transformation, &_PolyFactory, 10, _Configuration.Get());
    copier.Add(&GetInputBody());
    if (copier.Run() != 0) return E_FAIL;
    const ZEOBody* copy = _Working.Add(ZEOKVXCast<ZEOBody>(copier.ReadImage(&GetInputBody())));
    // The moved copy has vertices of its own. It is cloned onto the end vertices of the chains, so
    // that the strip is connected to them by topology and not just by position.
    _OffsetWire = copy ? _ToolKit.ClonePolyWireBodyWithSpecVertices(*copy, _ChainEnds.data()) : nullptr;
  }
  _Working.Add(_OffsetWire);
  const auto* wire = _OffsetWire ? ZEOKVXCast<ZEOWire>(_OffsetWire->GetDomains()[1]) : nullptr;
  if (!wire) return E_FAIL;
  _Offset = Chain::FromWire(*wire, 1);
  if (_Guide) {
    _Input = Chain::FromWire(*_Guide, 1);
    // The sources have to be taken before the guide's edges are duplicated, as the journal would
    // otherwise name the duplicates. Sources that were passed in from an earlier strip are kept.
    if (guideSources.Size() == 0) guideSources = _Input.cells;
    if (strip.isFirst) _Input = DuplicateChain(_Input, *_GuideEnds[0], 1);
    // Edges, copies and sources are matched by their number from here on, so differing counts
    // can't be handled.
    if (_Input.GetNbEdges() != _Offset.GetNbEdges() || _Input.GetNbEdges() != guideSources.Size()) return E_FAIL;
  } else {
    guideSources = {_GuideEnds[0]};
  }
  for (int k = 1; _Journal && k <= _Offset.GetNbEdges(); ++k) {
    _Journal->ReportCreation({guideSources[k]}, _Offset.cells[k], strip.isLast ? new ZEOKVXJournalInfo(2) : nullptr);
  }
  return S_OK;
}

// Makes new edges on the same curves, and on the same vertices except for the first one.
Chain Engine::DuplicateChain(const Chain& chain, ZEOVertex& start, int journalInfo) {
  Chain copies;
  ZEOVertex* before = &start;
  for (int k = 1; k <= chain.GetNbEdges(); ++k) {
    const auto* edge = static_cast<const ZEOEdge*>(chain.cells[k]);
    ZEOVertex* behind = chain.GetVertex(k);
    short onCurve = 1;
    // The call also tells how the edge runs on its curve. Multiplied by the orientation in the
    // chain, this gives the direction of the chain on the curve: an edge that runs against its
    // curve (-1) and is used backwards (-1) yields 1. All copies therefore point along the chain
    // and are appended with orientation 1.
    ZEOGeoPolyCurve* curve = edge->GetPolyCurve(&onCurve);
    copies.cells.Append(_Working.Add(
        _ToolKit.CreateEdge(*before, *behind, *curve, static_cast<short>(onCurve * chain.orientations[k]))));
    copies.orientations.Append(1);
    before = behind;
    if (!_Journal) continue;
    _Journal->ReportCreation({chain.cells[k]}, copies.cells[k],
                             journalInfo ? new ZEOKVXJournalInfo(journalInfo) : nullptr);
  }
  return copies;
}

ZEOBody* Engine::MakeWire(const Chain& chain) { return _Working.Add(_ToolKit.CreateBodyFromListOfCells(chain)); }

// ---------------------------------------------------------------------------------------------------------------------
// The faces

// Returns whether the guide or its copy begins along a whole straight chain. A tail without width would lie between
// them.
bool Engine::AreChainsOnLegs() const {
  const double tolerance = _Tolerance.ResolutionForLengthTest();
  for (const int side : {0, 1}) {
    if (!_AreStraight[side]) continue;
    ZEOMathPoint ends[2];
    _GuideEnds[side]->GetPoint(ends[0]);
    _ChainEnds[side]->GetPoint(ends[1]);
    for (const int end : {0, 1}) {
      // The guide is followed from its end towards the end of the chain, and the copy from the end
      // of the chain back towards the guide. On side 1 the wires are reversed so that they start
      // at that side too.
      const Chain& forwards = end == 0 ? _Input : _Offset;
      const Chain wire = side == 0 ? forwards : forwards.GetReversed();
      const ZEOMathVector way = ends[1 - end] - ends[end];
      const ZEOListValZEOMathPoint points = ZEOQDPolyGetPointsAlong(wire.cells, wire.orientations);
      for (int k = 2; k <= points.Size(); ++k) {
        const ZEOMathVector leg = points[k] - ends[end];
        // Leaves the loop where the wire turns back or away from the chain. Dividing by the length
        // of the leg shows that the limit applies to the deviation over the whole length of the
        // chain. An empty chain has a zero vector here, so its product is 0 and it drops out at
        // once.
        if (leg * way <= 0 || (leg ^ way).Norm() >= tolerance * leg.Norm()) break;
        // With a chain of length 10 and wire points at 4 and 10 along it, the second point reaches
        // the end and the answer is true. If the wire turns off after 7, the loop breaks before
        // that.
        if (leg.Norm() > way.Norm() - tolerance) return true;
      }
    }
  }
  return false;
}

// Between straight chains, the strip is a ribbon. Beside a bent one, all vertices of the guide follow the chains,
// unless the guide has no vertices but its ends, and everything lies in one plane.
HRESULT Engine::BuildStrip() {
  if (hasLegsAlongChains && AreChainsOnLegs()) return E_FAIL;
  const int count = _Input.GetNbEdges();
  // There is a rung per vertex of the guide, which is one more than it has edges. A guide that is
  // a vertex has no edges and a single rung.
  _Rungs.assign(count + 1, {});
  _HasRung.assign(count + 1, 0);
  const bool isBent = !_AreStraight[0] || !_AreStraight[1];
  // With three edges and straight chains, no way is needed unless bent faces are allowed, and a
  // ribbon is built. With three edges and a bent chain, Fill makes a face for each edge. A single
  // edge needs the way just when one of the bent chains isn't in a common plane with both wires.
  const bool needsWay = count > 1 ? isBent || allowsBentFaces : !IsBesidePlanarFace(0) || !IsBesidePlanarFace(1);
  if (_Guide && needsWay) {
    if (FindWay() < 0) return E_FAIL;
    for (int k = 0; k < count; ++k) {
      if (Fill(k, k + 1) < 0) return E_FAIL;
    }
  } else if ((_Guide && !isBent ? BuildRibbon() : Fill(0, count)) < 0) {
    return E_FAIL;
  }
  // This comes last because BuildRibbon may have stored its own edges as the outer rungs. For a
  // vertex, Fill has already set side 1, and rank 0 belongs to side 0.
  _Lateral = {GetRung(0), _Guide ? GetRung(count) : _Lateral[1]};
  return S_OK;
}

// Returns whether the chain lies in one plane with the guide and its copy, or is straight.
bool Engine::IsBesidePlanarFace(int side) {
  if (_AreStraight[side]) return true;
  ZEOListPtrZEOCell edges = _Chains[side].cells;
  edges.Append(_Input.cells);
  edges.Append(_Offset.cells);
  return IsInPlane(edges);
}

bool Engine::IsInPlane(const ZEOListPtrZEOCell& edges) {
  // The edges are put into a temporary body because the plane is searched for in a body. If no
  // body can be made, the answer is that there is no common plane.
  const ZEOBody* border = _Working.Add(_ToolKit.CreateBodyFromListOfCells(edges));
  ZEOMathPlane plane;
  unsigned char isInPlane = 0;
  return border &&
         ZEOQDPolyPlanarToolKit(_PolyFactory, _Configuration.Get())
             .RetrieveMathPlaneFromTopo(*border, plane, isInPlane) &&
         isInPlane;
}

// Returns the positions of both ends of the guide at each point of a chain. Both are always at equal fractions of their
// chains' lengths.
std::vector<std::array<ZEOMathPoint, 2>> Engine::FindEndsOnWay() const {
  struct Line {
    ZEOListValZEOMathPoint points;
    std::vector<double> lengths = {0};
  };
  Line lines[2];
  std::vector<double> shares;
  for (const int side : {0, 1}) {
    auto& [points, lengths] = lines[side];
    points = _Chains[side].GetNbEdges() > 0 ? ZEOQDPolyGetPointsAlong(_Chains[side].cells, _Chains[side].orientations)
                                            : ZEOListValZEOMathPoint();
    for (int k = 2; k <= points.Size(); ++k) lengths.push_back(lengths.back() + points[k].DistanceTo(points[k - 1]));
    // A bend at length 4 of a chain of 10 gives the share 0.4, and one at 5 of a chain of 20 gives
    // 0.25. Both chains are then sampled at 0.25 and 0.4, so each bend of either chain has a
    // partner on the other one. An empty chain adds just the share 0.
    for (const double length : lengths) shares.push_back(lengths.back() > 0 ? length / lengths.back() : 0);
  }
  std::ranges::sort(shares);
  // This is the tolerance as a share of the longer chain. Shares that are closer together than
  // this are merged, which avoids steps without length.
  const double least =
      _Tolerance.ResolutionForLengthTest() / std::max(lines[0].lengths.back(), lines[1].lengths.back());
  std::vector<std::array<ZEOMathPoint, 2>> ends;
  double before = 0;
  for (const double share : shares) {
    // Drops the start and the end as well, since the guide and its copy already stand there. The
    // result has positions in between and may be empty, for example for two chains of one straight
    // line each.
    if (share - before < least || 1 - share < least) continue;
    before = share;
    std::array<ZEOMathPoint, 2>& to = ends.emplace_back();
    for (const int side : {0, 1}) {
      const auto& [points, lengths] = lines[side];
      _GuideEnds[side]->GetPoint(to[side]);
      if (points.Size() == 0) continue;
      const double length = share * lengths.back();
      const auto behind = std::ranges::lower_bound(lengths, length);
      const int k = static_cast<int>(behind - lengths.begin());
      // The lengths count from 0 and the points from 1, so points[k + 1] is at lengths[k]. The
      // factor is zero or negative and leads back from that point: with lengths 0, 4 and 10, the
      // length 7 finds k = 2 and the factor (7 - 10) / (10 - 4) = -0.5, halfway back to the point
      // at 4. The share is above 0 here, so k is at least 1 on a chain that has a length.
      to[side] = points[k + 1] + (length - *behind) / (*behind - lengths[k - 1]) * (points[k + 1] - points[k]);
    }
  }
  return ends;
}

HRESULT Engine::FindWay() {
  ZEOMathPoint from[2];
  for (const int side : {0, 1}) _GuideEnds[side]->GetPoint(from[side]);
  for (const std::array<ZEOMathPoint, 2>& to : FindEndsOnWay()) {
    // Each move starts from the original position of the guide and not from the one before, so a
    // move can be applied directly to the guide's points.
    if (FindMove(from, to.data(), _Way.emplace_back()) < 0) return E_FAIL;
  }
  return S_OK;
}

// Returns the edge between a vertex of the guide and its copy, or the chain at an end of the guide.
Chain Engine::GetRung(int rank) {
  // Rungs are made once and then shared. Fill(0, 1) and Fill(1, 2) both ask for rank 1 and must
  // get the same edge, or their faces would not be connected. The flag is set before the edge is
  // built, so a rung that is empty or has failed isn't tried again.
  if (_HasRung[rank]) return _Rungs[rank];
  _HasRung[rank] = 1;
  const int count = _Input.GetNbEdges();
  if (rank == 0 || rank == count) {
    const int side = rank == 0 ? 0 : 1;
    // The outer rungs are copies of the chains that start at the guide's vertex. For an empty
    // chain the rung is empty too.
    _Rungs[rank] = DuplicateChain(_Chains[side], *_GuideEnds[side], 0);
  } else {
    ZEOVertex* const ends[] = {_Input.GetVertex(rank), _Offset.GetVertex(rank)};
    ZEOEdge* edge = nullptr;
    if (_Way.empty()) {
      edge = _ToolKit.BuildLinearEdgeBetweenPolyVertices(ends);
    } else {
      ZEOMathPoint start, end;
      ends[0]->GetPoint(start);
      ends[1]->GetPoint(end);
      ZEOListValZEOMathPoint points = {start};
      // The line starts at the guide, passes one point per move, and ends at the copy. Two moves
      // therefore give four points and three bars.
      for (const ZEOMathTransformation& move : _Way) points.Append(move * start);
      points.Append(end);
      const ZEORef line(ZEOPolyCreatePolyLine(points));
      edge = _ToolKit.CreateEdge(*ends[0], *ends[1], *_PolyFactory.CreateCurve(*line), 1);
    }
    if (_Working.Add(edge)) _Rungs[rank] = {{edge}, {1}};
  }
  return _Rungs[rank];
}

// Returns the points at which a chain turns by more than the tolerance, starting at the guide.
std::vector<ZEOMathPoint> Engine::GetCorners(int side, double tolerance) const {
  const Chain& chain = _Chains[side];
  std::vector<ZEOMathPoint> corners;
  _GuideEnds[side]->GetPoint(corners.emplace_back());
  if (chain.GetNbEdges() == 0) return corners;
  const ZEOListValZEOMathPoint points = ZEOQDPolyGetPointsAlong(chain.cells, chain.orientations);
  for (int k = 2; k <= points.Size(); ++k) {
    // The last point is always kept, and testing for it first keeps points[k + 1] within the list.
    // Any other point is measured against the segment from the last kept corner to the next point,
    // so small turns can add up to a corner: with the corner (0, 0) and the next point (10, 0),
    // the point (5, 0.1) has the distance 0.1.
    const bool isCorner =
        k == points.Size() || ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(
                                  points[k], corners.back(), points[k + 1], 0) > tolerance * tolerance;
    if (isCorner) corners.push_back(points[k]);
  }
  return corners;
}

// The paths are those of the chains, from corner to corner. A fine fillet hardly turns where it begins, so such points
// may only be left out if the chains differ otherwise. Chains with different numbers of corners are divided at equal
// fractions of their lengths.
ZEOQDPolyMovedWire::Lines Engine::GetMovedLines() const {
  const double resolution = _Tolerance.ResolutionForLengthTest();
  ZEOQDPolyMovedWire::Lines lines;
  // The corners of the second tolerance remain if the ways aren't alike with either of them.
  for (const double tolerance : {_Tolerance.EpsilonForLengthTest(), resolution}) {
    lines.ways = {GetCorners(0, tolerance), GetCorners(1, tolerance)};
    if (lines.AreWaysAlike(resolution)) break;
  }
  // Just the numbers are compared here, as the steps pair corners by their position in the two
  // ways. The in-between positions come in pairs, so both ways have equal sizes afterwards.
  if (lines.ways[0].size() != lines.ways[1].size()) {
    const std::vector<std::array<ZEOMathPoint, 2>> between = FindEndsOnWay();
    for (const int side : {0, 1}) {
      std::vector<ZEOMathPoint>& way = lines.ways[side];
      way = {way.front(), way.back()};
      for (const std::array<ZEOMathPoint, 2>& ends : between) way.insert(std::prev(way.end()), ends[side]);
    }
  }
  lines.points = {lines.ways[0][0]};
  lines.vertices = {0};
  for (int k = 1; k <= _Input.GetNbEdges(); ++k) {
    const ZEOListValZEOMathPoint points = ZEOQDPolyGetPointsAlong({_Input.cells[k]}, {_Input.orientations[k]});
    // The first point of an edge is the last one of the edge before and is left out. Edges with 3
    // and 2 points give four points in all, with the vertices at the positions 0, 2 and 3.
    lines.points.insert(lines.points.end(), std::next(points.begin()), points.end());
    lines.vertices.push_back(static_cast<int>(lines.points.size()) - 1);
  }
  return lines;
}

// Builds a strip whose guide moves without rotation while its legs run along the chains, or whose guide has to bend.
// The faces beside such legs meet there, or are separated. Returns S_FALSE for other strips.
HRESULT Engine::BuildLegByLeg() {
  // S_FALSE is no failure but hands the strip over to BuildOffsetWire and BuildStrip.
  // BuildOffsetWire sets the input chain again, so it doesn't matter that it may be filled below
  // before such a return.
  if (!_Guide || (!hasLegsAlongChains && !bendsGuide)) return S_FALSE;
  if (bendsGuide) {
    ZEOMathPoint ends[2];
    for (const int side : {0, 1}) _ChainEnds[side]->GetPoint(ends[side]);
    // A copy whose ends coincide has no shape of its own.
    if (ends[0].DistanceTo(ends[1]) <= _Tolerance.ResolutionForLengthTest()) return E_FAIL;
  }
  _Input = Chain::FromWire(*_Guide, 1);
  const ZEOQDPolyMovedWire::Lines lines = GetMovedLines();
  // Without bending, the guide is moved as it is, which needs both chains to take the same way. A
  // guide that may bend has no such condition.
  if (!bendsGuide && !lines.AreWaysAlike(_Tolerance.ResolutionForLengthTest())) return S_FALSE;
  ZEOQDPolyMovedWire wire(lines, _ToolKit, _PolyFactory, _Working);
  if (!bendsGuide && !wire.HasLegsAlongWay()) return S_FALSE;

  guideSources = _Input.cells;
  for (const Chain& chain : {_Input, _Chains[0], _Chains[1]}) {
    for (int rank = 0; chain.GetNbEdges() > 0 && rank <= chain.GetNbEdges(); ++rank) wire.Use(*chain.GetVertex(rank));
  }
  ZEOSetOfPtr onFaces;
  for (int leg = 0; leg < wire.GetNbLegs(); ++leg) {
    for (int step = 0; step < wire.GetNbSteps(); ++step) {
      if (!wire.HasFace(leg, step)) continue;
      // The strip lies between the two sides that may be bent.
      const Chain &below = wire.GetCopy(leg, step), &up = wire.GetWay(leg + 1, step),
                  above = wire.GetCopy(leg, step + 1).GetReversed(), down = wire.GetWay(leg, step).GetReversed();
      // More than two points mean that the leg has bends. The bent leg then has to be the first
      // side, both for FillBetween and for FillBarByBar, which expects the border to begin with
      // the edge that bends. Otherwise the border begins with the way up, and the opposite side is
      // made of the copy, the way down and the leg.
      const bool isLegBent = ZEOQDPolyGetPointsAlong(below.cells, below.orientations).Size() > 2;
      Chain rest = isLegBent ? up : above;
      rest.Append(isLegBent ? above : down);
      rest.Append(isLegBent ? down : below);
      Chain border = isLegBent ? below : up;
      border.Append(rest);
      const std::vector<std::vector<ZEOMathPoint>> paths = wire.GetPathsOfBends(leg, step);
      // The strip between two sides is enough if there are no paths or the border is planar.
      // Otherwise each bend follows its own path, so that the face keeps the shape of the guide
      // between the copies.
      const ZEOBody* face = paths.empty() || IsInPlane(border.cells) ? FillBetween(isLegBent ? below : up, rest)
                                                                     : FillBarByBar(border, 1, paths);
      if (!face) return E_FAIL;
      // A leg isn't necessarily a whole edge of the guide, so the source is looked up by the
      // number of the edge it belongs to.
      AppendFaces(*face, {guideSources[wire.GetEdge(leg)]});
      for (const ZEOCell* edge : face->GetCells(1)) onFaces.Insert(edge);
    }
  }
  _IsLegByLeg = true;
  FindBorder(wire, onFaces);
  return S_OK;
}

// The border runs along the guide, its last copy, and the chains. Edges without a face are left out.
void Engine::FindBorder(ZEOQDPolyMovedWire& wire, const ZEOSetOfPtr& onFaces) {
  ZEOSetOfPtr told;
  const auto add = [&](Chain& border, const Chain& line, const ZEOListPtrZEOCell& sources, int info) {
    for (int k = 1; k <= line.GetNbEdges(); ++k) {
      ZEOCell* edge = line.cells[k];
      if (!onFaces.Contains(edge)) continue;
      border.Append(*edge, line.orientations[k]);
      // An edge can be part of several border lines, for example of the guide and of a chain. It
      // is added to each of them, but reported just once, with the sources of the line that comes
      // first.
      if (!_Journal || told.Insert(edge) == S_FALSE) continue;
      _Journal->ReportCreation(ZEOListPtrZEOGeometry(sources), edge, info ? new ZEOKVXJournalInfo(info) : nullptr);
    }
  };
  const int nbLegs = wire.GetNbLegs(), nbSteps = wire.GetNbSteps();
  // The input chain still holds the edges of the guide itself, which are replaced by the edges
  // that the faces really use.
  _Input = _Offset = {};
  for (int leg = 0; leg < nbLegs; ++leg) {
    const ZEOListPtrZEOCell sources = {guideSources[wire.GetEdge(leg)]};
    add(_Input, wire.GetCopy(leg, 0), sources, 1);
    add(_Offset, wire.GetCopy(leg, nbSteps), sources, 2);
  }
  for (int step = 0; step < nbSteps; ++step) {
    add(_Lateral[0], wire.GetWay(0, step), _Chains[0].cells, 0);
    add(_Lateral[1], wire.GetWay(nbLegs, step), _Chains[1].cells, 0);
  }
}

HRESULT Engine::BuildRibbon() {
  const int count = _Input.GetNbEdges();
  ZEOBody *reference = MakeWire(_Input), *target = MakeWire(_Offset);
  if (!reference || !target) return E_FAIL;
  const ZEOTopData topData(_Configuration.Get());
  ZEOQDPolySubOperator ribbon(topData, [&](ZEOTopData* data) {
    return ZEOCreatePolyRibbonWireWireTopOper(&_PolyFactory, data, reference, target, 1);
  });
  if (!ribbon) return E_FAIL;
  ribbon->DoKeepUntouchedRefBoundaries();
  ribbon->DoKeepUntouchedTargetBoundaries();
  for (int rank = 0; rank <= count; ++rank) {
    // Couples vertices of equal rank, so that each vertex of the guide is joined to its own copy.
    ribbon->SetCouplingPoints(*_Input.GetVertex(rank), *_Offset.GetVertex(rank));
  }
  const HRESULT code = TrySubOperator(ribbon, 0, 100);
  _Error.Reset(ribbon.TakeError());
  // The edge lists, the rungs and the journal refer to the edges of both wires. They would no
  // longer match the ribbon if the operator had changed a wire, so such a result is refused.
  if (code != S_OK || ribbon->GetTouchedStatusForRefWireBody() || ribbon->GetTouchedStatusForTargetWireBody()) {
    return E_FAIL;
  }

  ZEOListPtrZEOFace faces;
  ZEOListPtrZEOCell onReference, onTarget;
  ribbon->GetRibbonFacesWithOriginCells(faces, onReference, onTarget);
  std::unordered_map<const ZEOCell*, ZEOCell*> sources;
  for (int k = 1; k <= count; ++k) sources[_Input.cells[k]] = guideSources[k];
  for (int k = 1; k <= faces.Size(); ++k) {
    _Faces.Append(*faces[k], 1);
    if (!_Journal) continue;
    ZEOListPtrZEOGeometry parents;
    // If the operator names no edge of the guide for a face, all edges of the face are looked up
    // instead. Those that don't come from the guide have no entry and are skipped.
    for (const ZEOCell* edge : onReference[k] ? ZEOListPtrZEOCell{onReference[k]} : faces[k]->GetCells(1)) {
      if (const auto source = sources.find(edge); source != sources.end()) parents.Append(source->second);
    }
    _Journal->ReportCreation(parents, faces[k],
                             strip.faceJournalInfo ? new ZEOKVXJournalInfo(strip.faceJournalInfo) : nullptr);
  }
  const ZEOBody* built = _Working.Add(ribbon.TakeResult());
  _IsOneRibbon = true;
  // There is no edge where the guide doesn't move.
  for (const int rank : {0, count}) {
    ZEOEdge* edge = ribbon->GetRibbonBoundaryEdgeFromRefWireVertex(*_Input.GetVertex(rank));
    // Marked even without an edge, so that GetRung returns the ribbon's own edge or an empty
    // chain, and doesn't make a copy of the chain that no face uses.
    _HasRung[rank] = 1;
    if (!edge) continue;
    _Rungs[rank] = {{edge}, {1}};
    if (_Journal) _Journal->ReportCreation(ZEOListPtrZEOGeometry(_Chains[rank == 0 ? 0 : 1].cells), edge);
  }
  DropLostEnds(*built);
  return S_OK;
}

// Removes legs at the ends of the wires that aren't in the ribbon, as they run along the chains.
void Engine::DropLostEnds(const ZEOBody& ribbon) {
  for (Chain* chain : {&_Input, &_Offset}) {
    // Both loops stop at the first edge that the ribbon holds, so gaps further inside aren't
    // looked for. If the edges 1 and 5 of five are lost, first is 1 and last is 4, and the part
    // between these vertices has the edges 2 to 4.
    int first = 0, last = chain->GetNbEdges();
    while (first < last && !ribbon.IsHolding(*chain->cells[first + 1])) ++first;
    while (first < last && !ribbon.IsHolding(*chain->cells[last])) --last;
    if (last - first == chain->GetNbEdges()) continue;
    for (int k = 1; _Journal && k <= chain->GetNbEdges(); ++k) {
      // The edges of the copy have already been reported as created by BuildOffsetWire, so the
      // journal has to be told that they are gone.
      if (k <= first || k > last) _Journal->ReportDeletion(chain->cells[k]);
    }
    *chain = chain->GetPart(first, last);
  }
}

// Makes one face. Its border leads along the guide, up, back along the copy, and down.
HRESULT Engine::Fill(int from, int to) {
  const Chain along = _Input.GetPart(from, to);
  // With a vertex as the guide, rank 0 is also the last rank and stands for side 0, so the other
  // side needs its own copy of the chain.
  if (!_Guide) _Lateral[1] = DuplicateChain(_Chains[1], *_GuideEnds[1], 0);
  const Chain up = _Guide ? GetRung(to) : _Lateral[1];
  Chain back = (_Guide ? _Offset.GetPart(from, to) : _Offset).GetReversed();
  back.Append(GetRung(from).GetReversed());
  Chain border = along;
  border.Append(up);
  border.Append(back);
  // A planar face is tried only if the guide has no positions in between. Once there is a way, the
  // rungs follow it and the face is made from a mesh.
  const ZEOBody* filled = _Way.empty() ? FillPlane(border) : nullptr;
  if (!filled && (allowsBentFaces || !_Way.empty()) && !HasBeenInterrupted()) {
    const ZEOListValZEOMathPoint points = ZEOQDPolyGetPointsAlong(along.cells, along.orientations);
    // An edge with bends in a border that isn't planar is divided at the bends. In the other
    // cases, the two sides are the way up and everything else.
    if (points.Size() > 2 && !IsInPlane(border.cells)) {
      std::vector<std::vector<ZEOMathPoint>> paths;
      for (int k = 2; k < points.Size(); ++k) {
        std::vector<ZEOMathPoint>& path = paths.emplace_back();
        // These are the positions of one bend between the guide and the copy. The bend and its
        // copy are left out, since FillBarByBar takes them from the border.
        for (const ZEOMathTransformation& move : _Way) path.push_back(move * points[k]);
      }
      filled = FillBarByBar(border, up.GetNbEdges(), paths);
    } else {
      back.Append(along);
      filled = FillBetween(up, back);
    }
  }
  if (!filled) return E_FAIL;
  ZEOListPtrZEOCell parents;
  // Sources count from 1, so Fill(1, 2) names source 2. A vertex is the sole source of its face.
  for (int k = _Guide ? from + 1 : 1; k <= (_Guide ? to : 1); ++k) parents.Append(guideSources[k]);
  AppendFaces(*filled, parents);
  return S_OK;
}

ZEOBody* Engine::FillPlane(const Chain& border) {
  ZEOBody* wire = MakeWire(border);
  if (!wire) return nullptr;
  const ZEOTopData topData(_Configuration.Get());
  ZEOQDPolySubOperator fill(topData,
                            [&](ZEOTopData* data) { return ZEOCreatePolyFillWireTopOper(&_PolyFactory, data, wire); });
  if (!fill) return nullptr;
  // The face has to use the given edges themselves, as the neighbouring face and the border lists
  // refer to them.
  fill->EnableKeepEdges();
  const HRESULT code = TrySubOperator(fill, 0, 100);
  _Error.Reset(fill.TakeError());
  // Any code but S_OK counts as no face. Fill may then turn to a mesh, if that is allowed.
  return code == S_OK ? _Working.Add(fill.TakeResult()) : nullptr;
}

// The points of a closed chain, without repeating the first one at the end.
struct Engine::Outline {
  // Keeps a reference to the chain, which therefore has to live as long as the outline.
  explicit Outline(const Chain& chain) : border(chain) {
    for (int k = 1; k <= border.GetNbEdges(); ++k) {
      const ZEOListValZEOMathPoint ofEdge = ZEOQDPolyGetPointsAlong({border.cells[k]}, {border.orientations[k]});
      starts.push_back(points.size());
      // The last point of an edge is the first of the next one, and for the last edge it is the
      // start of the outline. Edges with 3, 2 and 2 points give four points and the starts 0, 2, 3
      // and 4.
      points.insert(points.end(), ofEdge.begin(), std::prev(ofEdge.end()));
    }
    starts.push_back(points.size());
  }
  const Chain& border;
  std::vector<ZEOMathPoint> points;
  std::vector<std::size_t> starts;  // of the edges, as positions in `points`, and the number of points
};

// Makes the strip between one side of a border and the rest of it, which begins where that side ends. Returns null if
// the strip crosses itself.
ZEOBody* Engine::FillBetween(const Chain& side, const Chain& rest) {
  Chain border = side;
  border.Append(rest);
  const Outline outline(border);
  const std::vector<ZEOMathPoint>& points = outline.points;
  const std::size_t endOfSide = outline.starts[side.GetNbEdges()];
  // The rest needs at least one point that isn't on the side, or there would be no second line.
  if (endOfSide + 1 >= points.size()) return nullptr;
  // The second line is read backwards so that both lines run the same way. For a square with the
  // points 0 to 3 and the side 0-1, the lines are 0, 1 and 3, 2.
  const std::vector<ZEOMathPoint> first(points.begin(), points.begin() + endOfSide + 1),
      second(points.rbegin(), points.rend() - endOfSide - 1);
  const ZEOQDPolyRibbonMesh strip =
      ZEOQDPolyCreateRibbonMesh(first, second, ZEOQDPolyRibbonCut::SmallerArea, _Tolerance.ResolutionForLengthTest());
  if (!strip.mesh) return nullptr;
  // The mesh has the points of the first line, followed by the others in reverse order.
  ZEOSurface* plane = strip.plane ? _PolyFactory.CreatePlane(*strip.plane) : nullptr;
  return MakeFace(outline, *strip.mesh, plane, [&](std::size_t point) {
    // In a square whose side ends at point 1, the points 0 and 1 are the vertices 1 and 2, point 3
    // is vertex 1 + 1 + 4 - 3 = 3, and point 2 is vertex 4.
    return static_cast<int>(point <= endOfSide ? point + 1 : endOfSide + 1 + points.size() - point);
  });
}

// Makes the face along an edge that has bends: a strip beside each of its bars, between the paths of the bar's ends.
// The border begins with the edge, followed by `nbEdgesUp` edges that lead to its copy. `paths` has the points between
// each bend and its copy.
ZEOBody* Engine::FillBarByBar(const Chain& border, int nbEdgesUp, const std::vector<std::vector<ZEOMathPoint>>& paths) {
  const Outline outline(border);
  std::vector<ZEOMathPoint> points = outline.points;
  // The outline runs along the edge from 0 to nbBars, up to top, back along the copy to top +
  // nbBars, and down to the start. The copy must have as many bars as the edge. With two bars and
  // straight sides there are six points: 0, 1, 2 on the edge, 3, 4, 5 on the copy, and top is 3.
  const int count = static_cast<int>(points.size()), nbBars = static_cast<int>(outline.starts[1]),
            top = static_cast<int>(outline.starts[1 + nbEdgesUp]);
  const auto getPoints = [&](const std::vector<int>& path) {
    std::vector<ZEOMathPoint> line;
    for (const int point : path) line.push_back(points[point]);
    return line;
  };
  std::vector<std::array<int, 3>> triangles;
  // The first path leads from the start of the edge to the start of its copy, against the
  // direction of the outline. In the example with six points it is 0, 5.
  std::vector<int> before = {0};
  for (int point = count - 1; point >= top + nbBars; --point) before.push_back(point);
  for (int bar = 1; bar <= nbBars; ++bar) {
    std::vector<int> path = {bar};
    if (bar == nbBars) {
      for (int point = bar + 1; point <= top; ++point) path.push_back(point);
    } else {
      for (const ZEOMathPoint& point : paths[bar - 1]) {
        path.push_back(static_cast<int>(points.size()));
        points.push_back(point);
      }
      // The copy is passed backwards, so the partner of a bend is counted from its far end: with
      // two bars and top 3, bend 1 leads to point 3 + 2 - 1 = 4. The last bar instead ends on the
      // border's own way up.
      path.push_back(top + nbBars - bar);
    }
    const ZEOQDPolyRibbonMesh strip = ZEOQDPolyCreateRibbonMesh(
        getPoints(path), getPoints(before), ZEOQDPolyRibbonCut::SmallerArea, _Tolerance.ResolutionForLengthTest());
    if (!strip.mesh) return nullptr;
    std::vector<int> corners = path;
    corners.insert(corners.end(), before.begin(), before.end());
    const ZEOPolyMeshView view = strip.mesh->GetView();
    for (int k = 0; k < view.count; ++k) {
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
      // The strip numbers its vertices from 1, first along the path and then along the one before.
      // This turns them into positions in the common list of points.
      triangles.push_back({corners[a - 1], corners[b - 1], corners[c - 1]});
    }
    // The next strip starts from the same positions, so neighbouring strips share their points and
    // no gap opens along the bend.
    before = std::move(path);
  }
  const ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, static_cast<int>(points.size()), static_cast<int>(triangles.size()), 1, 0);
  for (const ZEOMathPoint& point : points) mesh->AddVertex(point);
  for (const auto& [a, b, c] : triangles) mesh->AddTriangle(a + 1, b + 1, c + 1);
  ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get());
  mesh->Finalize();
  // The points of the outline come first in the mesh and the added ones behind them, so a position
  // just has to be raised by one. No plane is passed, as the bars may lie in different planes.
  return MakeFace(outline, *mesh, nullptr, [](std::size_t point) { return static_cast<int>(point) + 1; });
}

// Makes a body of one face within the outline. Returns null if the face crosses itself. `getVertex` returns the vertex
// of the mesh at a point of the outline.
ZEOBody* Engine::MakeFace(const Outline& outline, ZEOIPolyMesh& mesh, ZEOSurface* plane,
                          const std::function<int(std::size_t)>& getVertex) {
  std::vector<ZEOQDPolyFaceSide> loop;
  const Chain& border = outline.border;
  for (int k = 1; k <= border.GetNbEdges(); ++k) {
    ZEOQDPolyFaceSide& edge = loop.emplace_back(
        ZEOQDPolyFaceSide{static_cast<ZEOEdge*>(border.cells[k]), static_cast<short>(border.orientations[k]), {}});
    // Includes the end point, which belongs to this edge and to the next one. For the last edge
    // that position equals the number of points, and the remainder leads back to point 0.
    for (std::size_t point = outline.starts[k - 1]; point <= outline.starts[k]; ++point) {
      edge.vertices.push_back(getVertex(point % outline.points.size()));
    }
  }
  ZEOFace* face = _Working.Add(ZEOQDPolyCreateMeshFace(_PolyFactory, mesh, loop, plane, 1));
  ZEOBody* body = face ? _Working.Add(_ToolKit.CreateBodyFromListOfCells({face})) : nullptr;
  // The body is checked before it is returned, and null makes the callers fail instead of adding
  // the face.
  return body && _ToolKit.IsZEOBodyReady(*body) ? body : nullptr;
}

void Engine::AppendFaces(const ZEOBody& filled, const ZEOListPtrZEOCell& parents) {
  for (const ZEODomain* domain : filled.GetDomains()) _Faces.Append(*domain);
  for (ZEOCell* face : filled.GetCells(2)) {
    // The domains are already added at this point, so the faces are part of the strip with or
    // without a journal.
    if (!_Journal) return;
    _Journal->ReportCreation(ZEOListPtrZEOGeometry(parents), face,
                             strip.faceJournalInfo ? new ZEOKVXJournalInfo(strip.faceJournalInfo) : nullptr);
  }
}
