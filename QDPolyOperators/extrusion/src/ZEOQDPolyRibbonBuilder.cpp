/*
 * Builds a ribbon of faces, or only its edges in skeleton mode, between a reference wire (side 0)
 * and a target wire (side 1). The wires are first paired at places along their lengths. Each pair
 * gives a rung, a cross edge with a vertex on either wire, and two neighbouring rungs with the
 * stretches of wire between them bound a face. Rungs are made in order, and borders and faces take
 * their vertices from them, so that neighbours share cells. The borders and faces are also stored
 * for the queries that follow ComputeRibbon.
 */
#include "ZEOQDPolyRibbonBuilder.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "QDPolyBodyServices/ZEOQDPolyMeshFace.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDPolyRibbonMesh.h"
#include "extrusion/ZEOQDPolyShortBars.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

using Builder = ZEOQDPolyRibbonBuilder;

// ---------------------------------------------------------------------------------------------------------------------
// The cells

HRESULT Builder::ComputeRibbon(ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made, ZEOListPtrZEOCell& cells) {
  _Journal = journal;
  _Made = &made;
  _Pairs = ZEOQDPolyFindRibbonRungs(_Wires);
  // Relies on there being at least one pair.
  const std::size_t last = _Pairs.size() - 1;
  for (std::size_t rung = 0; rung <= last; ++rung) {
    if (rung % 1024 == 1023) ZEOBarOfRun::CheckForCancel();
    const bool isClosing = rung == last && _Wires.IsClosed();
    if (isClosing) {
      // The last pair of closed wires is the first one again. Using the same rung closes the
      // ribbon without a second edge at that place.
      _Rungs.push_back(_Rungs.front());
    } else if (MakeRung(rung) < 0) {
      return E_FAIL;
    }
    // Null where the wires meet in a point.
    ZEOEdge* sideEdge = _Rungs.back().edge;
    if (_Options.skeletonMode && sideEdge && !isClosing) cells.Append(sideEdge);
    const bool isBehindGap = rung > 0 && _Pairs[rung - 1].isBeforeGap;
    // An empty entry stands for the gap, so that the borders remain numbered by step. No face is
    // made across it.
    if (isBehindGap) _Borders.emplace_back();
    if (rung > 0 && !isBehindGap) {
      // Needs the rungs on both sides of the step, so it comes after the current rung was added.
      _Borders.push_back({MakeBorders(rung - 1, 0), MakeBorders(rung - 1, 1)});
      const std::array<Borders, 2>& borders = _Borders.back();
      ZEOCell* face = nullptr;
      if (!_Options.skeletonMode && !(face = MakeFace(rung - 1, borders))) {
        TraceMissingFace(borders);
        return E_FAIL;
      }
      if (face) cells.Append(face);
      for (const Borders& onWire : borders) {
        for (const Border& border : onWire) {
          if (_Options.skeletonMode) cells.Append(border.edge);
        }
      }
    }
    // Rungs at a gap or at the ends of open wires lie on the rim of the ribbon. Outside skeleton
    // mode, only these are reported on their own.
    const bool isEnd = isBehindGap || _Pairs[rung].isBeforeGap || (!_Wires.IsClosed() && (rung == 0 || rung == last));
    if (sideEdge && !isClosing && (_Options.skeletonMode || isEnd)) {
      ZEOListPtrZEOCell origins = FindOrigins(rung, 0, {});
      origins.Append(FindOrigins(rung, 1, {}));
      Report(origins, *sideEdge, _Options.journalInfos[2]);
    }
  }
  return S_OK;
}

void Builder::TraceMissingFace(const std::array<Borders, 2>& borders) {
  if (!ZEOQDPolyVariables::RibbonWireWire_DebugCoupling) return;
  ZEOKVXOutput::GetOut() << "FAIL while generating a "
                         << (borders[0].empty()   ? "triangular face [Case 1]"
                             : borders[1].empty() ? "triangular face [Case 2]"
                                                  : "quadrangular face")
                         << "\n";
}

HRESULT Builder::MakeRung(std::size_t rung) {
  // The vertices are made before the rung is added, because MakeVertex takes the last stored rung
  // for the previous one.
  Rung made{{MakeVertex(rung, 0), MakeVertex(rung, 1)}, nullptr};
  ZEOListValZEOMathPoint points;
  points.SetSize(2);
  for (const int side : {0, 1}) {
    if (!made.vertices[side] || made.vertices[side]->GetPoint(points[side + 1]) < 0) return E_FAIL;
  }
  // If the wires meet, both get the vertex of the reference.
  if (points[1].DistanceTo(points[2]) < _Wires.GetLayout(0).GetResolution()) made.vertices[1] = made.vertices[0];
  // With one common vertex there is nothing to connect. The edge stays null, which later tells
  // MakeFace that the wires meet here.
  if (made.vertices[0] != made.vertices[1]) {
    const ZEORef line(ZEOPolyCreatePolyLine(points));
    const ZEOMathDirection tangent(points[2] - points[1]);
    ZEOGeometry* curve = _Factory.CreateCurve(*line, tangent, tangent);
    made.edge = _Made->Add(_ToolKit.CreateEdge(*made.vertices[0], *made.vertices[1], *curve, 1));
  }
  _Rungs.push_back(made);
  return S_OK;
}

// Returns the vertex of the wire, or a new one inside an edge. At the same place as before, returns the previous
// vertex.
ZEOVertex* Builder::MakeVertex(std::size_t rung, int side) {
  const double place = GetPlace(rung, side);
  // The places are compared exactly. Sharing the vertex turns the step into a triangle with its
  // tip on this wire.
  if (rung > 0 && place == GetPlace(rung - 1, side)) return _Rungs.back().vertices[side];
  // A closed wire may end at a new vertex with which it began.
  if (_Wires.GetLayout(side).IsClosed() && place == GetPlace(0, side) + _Wires.GetLayout(side).GetLength()) {
    // If a wire of length 10 began at place 3, place 13 is the same point after a full turn.
    return _Rungs.front().vertices[side];
  }
  if (ZEOVertex* vertex = _Wires.GetLayout(side).GetVertexAt(place)) return vertex;
  // A new vertex inside an edge means that the wire can't be kept as it is.
  _IsTouched[side] = true;
  ZEOCrvParam param;
  ZEOMathPoint point;
  const ZEOEdge* edge = _Wires.GetLayout(side).GetEdgeAt(place, param);
  if (edge->GetPolyCurve()->EvalPoint(param, point) < 0) return nullptr;
  return _Made->Add(_ToolKit.BuildPolyVertexInSpace(point));
}

Builder::Borders Builder::MakeBorders(std::size_t step, int side) {
  Borders borders;
  double place = GetPlace(step, side);
  auto stretches = _Wires.GetLayout(side).GetStretches(place, GetPlace(step + 1, side));
  for (const ZEOQDPolyWireLayout::Stretch& stretch : stretches) {
    const auto getEnd = [&](bool isStart) {
      // Along a stretch that runs against its edge, the start is the end vertex of the edge.
      return isStart == (stretch.orientation > 0) ? stretch.edge->GetStartVertex() : stretch.edge->GetEndVertex();
    };
    // The outer ends come from the rungs, as their vertices may be new or, where the wires meet,
    // belong to the other wire. Vertices in between are those of the wire.
    ZEOVertex* start = &stretch == &stretches.front() ? _Rungs[step].vertices[side] : getEnd(true);
    ZEOVertex* end = &stretch == &stretches.back() ? _Rungs[step + 1].vertices[side] : getEnd(false);
    borders.push_back(MakeBorder(stretch, *start, *end, side));
    borders.back().place = place;
    // Places advance by the length of each stretch in parameters. GetRibbonBoundaryEdges sorts by
    // these values.
    place += std::fabs(stretch.to.GetParam() - stretch.from.GetParam());
  }
  return borders;
}

// Uses the wire's own edge, or makes a new one from vertex to vertex.
Builder::Border Builder::MakeBorder(const ZEOQDPolyWireLayout::Stretch& stretch, ZEOVertex& start, ZEOVertex& end,
                                    int side) {
  Border border{stretch.edge, stretch.orientation, stretch.edge, 0};
  const bool isForwards = stretch.orientation > 0;
  // The ends can differ even for a whole edge, if a rung has replaced a vertex. The edge can't be
  // used then, since it wouldn't be connected to the rung.
  const bool hasOwnEnds = stretch.edge->GetStartVertex() == (isForwards ? &start : &end) &&
                          stretch.edge->GetEndVertex() == (isForwards ? &end : &start);
  if (stretch.isWhole && _Options.keepsUntouched[side] && hasOwnEnds) {
    if (_Journal) _Journal->ReportKeeping(stretch.edge);
    return border;
  }
  _IsTouched[side] = true;
  short onCurve = 1;
  ZEOGeoPolyCurve* curve = stretch.edge->GetPolyCurve(&onCurve);
  // Tells how the new edge, which follows the wire, runs on the curve. An edge against its curve
  // on a stretch against the edge gives -1 * -1 = 1.
  onCurve = static_cast<short>(onCurve * stretch.orientation);
  if (!stretch.isWhole) {
    ZEOMathPoint ends[2];
    ZEOCrvParam params[2] = {stretch.from, stretch.to};
    start.GetPoint(ends[0]);
    end.GetPoint(ends[1]);
    // The ends and parameters are passed in the order of the curve, so they are swapped if the new
    // edge runs against it.
    const int first = onCurve > 0 ? 0 : 1;
    curve = _ToolKit.CutCurveBetweenParams(*curve, ends[first], ends[1 - first], &params[first], &params[1 - first]);
  }
  border.edge = _Made->Add(_ToolKit.CreateEdge(start, end, *curve, onCurve));
  // If this returns an edge, it takes the place of the one just made, so the report must wait
  // until afterwards.
  if (ZEOEdge* edge = ZEOQDPolyDropShortBars(*border.edge, _ToolKit, _Factory.GetTolerance())) {
    border.edge = _Made->Add(edge);
  }
  // The new edge was made from start to end, whatever the direction of its origin.
  border.orientation = 1;
  Report({border.origin}, *border.edge, _Options.journalInfos[side]);
  return border;
}

// The border runs along the reference, up the next rung, back along the target, and down the previous rung. Where the
// wires meet, there is no rung, and only one of the lines has the common point.
ZEOFace* Builder::MakeFace(std::size_t step, const std::array<Borders, 2>& borders) {
  const Rung &before = _Rungs[step], &behind = _Rungs[step + 1];
  std::vector<ZEOMathPoint> lines[2];
  ZEOSmallVector<std::size_t, 2> ends[2];  // of the borders, as points of the line
  for (const int side : {0, 1}) {
    before.vertices[side]->GetPoint(lines[side].emplace_back());
    ends[side].push_back(0);
    for (const Border& border : borders[side]) {
      const ZEOListValZEOMathPoint points = border.edge->GetPolyPoints(border.orientation);
      // The first point of a border replaces the last one of the line, so the joint isn't listed
      // twice. Borders with 3 and 2 points give a line of 4 points and the ends 0, 2 and 3.
      lines[side].back() = points[1];
      lines[side].insert(lines[side].end(), points.begin() + 1, points.end());
      ends[side].push_back(lines[side].size() - 1);
    }
  }
  // The common point stays in the first line only.
  if (!before.edge) lines[1].erase(lines[1].begin());
  // At the next rung, the common point is taken from the first line if that has other points,
  // otherwise from the second. A line that consists of a single point therefore doesn't lose it
  // here.
  const int sideWithoutEnd = lines[0].size() > 1 ? 0 : 1;
  if (!behind.edge && !lines[sideWithoutEnd].empty()) lines[sideWithoutEnd].pop_back();
  const ZEOQDPolyRibbonMesh strip =
      ZEOQDPolyCreateRibbonMesh(lines[0], lines[1], _Options.cut, _Factory.GetTolerance().ResolutionForLengthTest());
  if (!strip.mesh) return nullptr;
  _IsPinched = _IsPinched || strip.isPinched;

  // The mesh has the points of the first line, followed by those of the second one.
  std::vector<int> vertices[2];
  for (const int side : {0, 1}) {
    vertices[side].resize(lines[side].size());
    // Points of the mesh count from 1. Lines with 3 and 2 points get 1, 2, 3 and 4, 5.
    std::iota(vertices[side].begin(), vertices[side].end(), side == 0 ? 1 : static_cast<int>(lines[0].size()) + 1);
  }
  // Puts the common points back as indices of the other line. Both lists then have the length they
  // had before the points were removed, so the stored ends fit again.
  if (!before.edge) vertices[1].insert(vertices[1].begin(), vertices[0].front());
  if (!behind.edge) vertices[sideWithoutEnd].push_back(vertices[1 - sideWithoutEnd].back());

  std::vector<ZEOQDPolyFaceSide> loop;
  // Each side of the face lists its points including both ends, hence the additional 1.
  const auto addBorder = [&](int side, std::size_t k) {
    const auto from = vertices[side].begin();
    loop.push_back({borders[side][k].edge,
                    borders[side][k].orientation,
                    {from + static_cast<std::ptrdiff_t>(ends[side][k]),
                     from + static_cast<std::ptrdiff_t>(ends[side][k + 1]) + 1}});
  };
  for (std::size_t k = 0; k < borders[0].size(); ++k) addBorder(0, k);
  if (behind.edge) loop.push_back({behind.edge, 1, {vertices[0].back(), vertices[1].back()}});
  // The target is passed backwards: last border first, each with its orientation and points
  // reversed, so that the loop is continuous.
  for (std::size_t k = borders[1].size(); k-- > 0;) {
    addBorder(1, k);
    loop.back().orientation = static_cast<short>(-loop.back().orientation);
    std::ranges::reverse(loop.back().vertices);
  }
  if (before.edge) loop.push_back({before.edge, -1, {vertices[1].front(), vertices[0].front()}});
  ZEOSurface* plane = strip.plane ? _Factory.CreatePlane(*strip.plane) : nullptr;
  ZEOFace* face = _Made->Add(ZEOQDPolyCreateMeshFace(_Factory, *strip.mesh, loop, plane, 1));

  ZEOListPtrZEOCell all;
  for (const int side : {0, 1}) {
    const ZEOListPtrZEOCell origins = FindOrigins(step + 1, side, borders[side]);
    // Each face gets one entry per side, which is null if there isn't exactly one origin. This
    // keeps the lists parallel to the faces in GetResults.
    _Origins[side].Append(origins.Size() == 1 ? origins[1] : nullptr);
    all.Append(origins);
  }
  _Faces.Append(face);
  Report(all, *face, _Options.journalInfos[3]);
  return face;
}

// ---------------------------------------------------------------------------------------------------------------------
// Sources of the new cells

// Returns the edges of the wire along this step. If the place on the wire stays the same, returns the cells around it:
// the vertex at an end of an open wire, otherwise the edges beside it. An edge is left out if the place also stays the
// same in the neighbouring step.
ZEOListPtrZEOCell Builder::FindOrigins(std::size_t rung, int side, const Borders& borders) const {
  ZEOListPtrZEOCell origins;
  for (const Border& border : borders) origins.Append(border.origin);
  if (!borders.empty()) return origins;
  const ZEOQDPolyWireLayout& layout = _Wires.GetLayout(side);
  const std::size_t last = _Pairs.size() - 1;
  const double place = GetPlace(rung, side);
  if (!layout.IsClosed() && (place == 0 || place == layout.GetLength())) return {layout.GetVertexAt(place)};

  // On closed wires, the last pair is the first one.
  const std::size_t before = rung > 0 ? rung : last, behind = rung < last ? rung : 0;
  // For the first of 5 pairs on closed wires, this looks at the step from pair 3 to 4, and the
  // next line at the one from 0 to 1.
  auto stretchesBefore = layout.GetStretches(GetPlace(before - 1, side), GetPlace(before, side));
  const auto stretchesBehind = layout.GetStretches(GetPlace(behind, side), GetPlace(behind + 1, side));
  if (!stretchesBefore.empty()) origins.Append(stretchesBefore.back().edge);
  // If the place lies inside an edge, both steps name the same edge, and it is added only once.
  if (!stretchesBehind.empty()) origins.AppendOnce(stretchesBehind.front().edge);
  return origins;
}

void Builder::Report(const ZEOListPtrZEOCell& origins, ZEOGeometry& created, int info) const {
  if (!_Journal) return;
  // An info of 0 means that the entry gets none.
  _Journal->ReportCreation(ZEOListPtrZEOGeometry(origins), &created, info != 0 ? new ZEOKVXJournalInfo(info) : nullptr);
}

// ---------------------------------------------------------------------------------------------------------------------
// Results

void Builder::GetResults(ZEOListPtrZEOFace& faces, ZEOListPtrZEOCell& referenceOrigins,
                         ZEOListPtrZEOCell& targetOrigins) const {
  faces.Append(_Faces);
  referenceOrigins.Append(_Origins[0]);
  targetOrigins.Append(_Origins[1]);
}

void Builder::GetRibbonBoundaryEdges(int side, ZEOListPtrZEOCell& edges, ZEORawCollint* tags) const {
  // Sorts the edges by their places in one turn. The target may have been laid out from its end.
  const ZEOQDPolyWireLayout& layout = _Wires.GetLayout(side);
  // Only the target can be reversed, since the reference sets the direction.
  const bool isReversed = side == 1 && _Options.coupling.relativeOrientation != 1;
  std::vector<std::pair<double, const Border*>> borders;
  for (const std::array<Borders, 2>& ofStep : _Borders) {
    for (const Border& border : ofStep[side]) {
      // A closed wire may begin anywhere, so places can exceed its length. With a length of 10,
      // place 12 counts as 2.
      const double inTurn =
          layout.IsClosed() && border.place >= layout.GetLength() ? border.place - layout.GetLength() : border.place;
      // Negative places reverse the order: 2, 5 and 8 are listed as 8, 5 and 2.
      borders.push_back({isReversed ? -inTurn : inTurn, &border});
    }
  }
  std::ranges::sort(borders);
  for (const auto& [place, border] : borders) {
    edges.Append(border->edge);
    // Tag 2 marks an edge of the wire that was kept. New edges get 1, or -1 if the target was laid
    // out from its end.
    if (tags) tags->Append(border->edge == border->origin ? 2 : isReversed ? -1 : 1);
  }
}
