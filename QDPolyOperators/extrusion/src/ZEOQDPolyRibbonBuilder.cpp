#include "ZEOQDPolyRibbonBuilder.h"

#include <algorithm>
#include <numeric>

#include "QDPolyBodyServices/ZEOQDPolyMeshFace.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDPolyRibbonMesh.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

using Builder = ZEOQDPolyRibbonBuilder;

// ---------------------------------------------------------------------------------------------------------------------
// The cells

HRESULT Builder::ComputeRibbon(ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made, ZEOListPtrZEOCell& cells) {
  _Journal = journal;
  _Made = &made;
  const std::size_t last = _Wires.GetPairs().size() - 1;
  HRESULT code = S_OK;
  for (std::size_t pair = 0; pair <= last && code >= 0; ++pair) {
    const bool isClosing = pair == last && _Wires.IsClosed();
    if (isClosing) {
      _Rungs.push_back(_Rungs.front());
    } else {
      code = MakeRung(pair);
    }
    ZEOEdge* sideEdge = _Rungs.back().edge;
    if (_Options.skeletonMode && sideEdge && !isClosing) cells.Append(sideEdge);
    if (pair > 0 && code >= 0) {
      const std::array<Border, 2> borders{MakeBorder(pair - 1, 0), MakeBorder(pair - 1, 1)};
      _Borders.push_back(borders);
      ZEOCell* face = nullptr;
      if (!_Options.skeletonMode && !(face = MakeFace(pair - 1, borders))) {
        TraceMissingFace(borders);
        code = E_FAIL;
      }
      if (face) cells.Append(face);
      for (const Border& border : borders) {
        if (_Options.skeletonMode && border.edge) cells.Append(border.edge);
      }
    }
    const bool isEnd = !_Wires.IsClosed() && (pair == 0 || pair == last);
    if (sideEdge && !isClosing && (_Options.skeletonMode || isEnd)) {
      ZEOListPtrZEOCell origins = FindOrigins(pair, 0, nullptr);
      origins.Append(FindOrigins(pair, 1, nullptr));
      Report(origins, *sideEdge, _Options.journalInfos[2]);
    }
  }
  return code;
}

void Builder::TraceMissingFace(const std::array<Border, 2>& borders) {
  if (!ZEOQDPolyVariables::RibbonWireWire_DebugCoupling) return;
  ZEOKVXOutput::GetOut() << "FAIL while generating a "
                         << (!borders[0].edge   ? "triangular face [Case 1]"
                             : !borders[1].edge ? "triangular face [Case 2]"
                                                : "quadrangular face")
                         << "\n";
}

HRESULT Builder::MakeRung(std::size_t pair) {
  Rung rung{{MakeVertex(pair, 0), MakeVertex(pair, 1)}, nullptr};
  ZEOListValZEOMathPoint points;
  points.SetSize(2);
  for (const int side : {0, 1}) {
    if (!rung.vertices[side] || rung.vertices[side]->GetPoint(points[side + 1]) < 0) return E_FAIL;
  }
  // At one place both wires get the vertex of the reference.
  if (points[1].DistanceTo(points[2]) < _Wires.GetLayout(0).GetResolution()) rung.vertices[1] = rung.vertices[0];
  if (rung.vertices[0] != rung.vertices[1]) {
    const ZEORef line(ZEOPolyCreatePolyLine(points));
    const ZEOMathDirection tangent(points[2] - points[1]);
    ZEOGeometry* curve = _Factory.CreateCurve(*line, tangent, tangent);
    rung.edge = _Made->Add(_ToolKit.CreateEdge(*rung.vertices[0], *rung.vertices[1], *curve, 1));
  }
  _Rungs.push_back(rung);
  return S_OK;
}

// That of the wire, or a new one inside an edge; the one before when the wire stands still.
ZEOVertex* Builder::MakeVertex(std::size_t pair, int side) {
  const double place = _Wires.GetPlace(pair, side);
  if (pair > 0 && place == _Wires.GetPlace(pair - 1, side)) return _Rungs.back().vertices[side];
  // The wire may come back to a new vertex with which it began.
  if (_Wires.GetLayout(side).IsClosed() && place == _Wires.GetPlace(0, side) + _Wires.GetLayout(side).GetLength()) {
    return _Rungs.front().vertices[side];
  }
  if (ZEOVertex* vertex = _Wires.GetLayout(side).GetVertexAt(place)) return vertex;
  _IsTouched[side] = true;
  ZEOCrvParam param;
  ZEOMathPoint point;
  const ZEOEdge* edge = _Wires.GetLayout(side).GetEdgeAt(place, param);
  if (edge->GetPolyCurve()->EvalPoint(param, point) < 0) return nullptr;
  return _Made->Add(_ToolKit.BuildPolyVertexInSpace(point));
}

// The wire's own edge, or a new one that runs from rung to rung.
Builder::Border Builder::MakeBorder(std::size_t step, int side) {
  const double from = _Wires.GetPlace(step, side), to = _Wires.GetPlace(step + 1, side);
  if (from == to) return {};
  const ZEOQDPolyWireLayout::Stretch stretch = _Wires.GetLayout(side).GetStretch(from, to);
  Border border{stretch.edge, stretch.orientation, stretch.edge};
  ZEOVertex &start = *_Rungs[step].vertices[side], &end = *_Rungs[step + 1].vertices[side];
  const bool hasOwnEnds =
      _Wires.GetLayout(side).GetVertexAt(from) == &start && _Wires.GetLayout(side).GetVertexAt(to) == &end;
  if (stretch.isWhole && _Options.keepsUntouched[side] && hasOwnEnds) {
    if (_Journal) _Journal->ReportKeeping(stretch.edge);
    return border;
  }
  _IsTouched[side] = true;
  short onCurve = 1;
  ZEOGeoPolyCurve* curve = stretch.edge->GetPolyCurve(&onCurve);
  onCurve = static_cast<short>(onCurve * stretch.orientation);
  if (!stretch.isWhole) {
    ZEOMathPoint ends[2];
    ZEOCrvParam params[2] = {stretch.from, stretch.to};
    start.GetPoint(ends[0]);
    end.GetPoint(ends[1]);
    const int first = onCurve > 0 ? 0 : 1;
    curve = _ToolKit.CutCurveBetweenParams(*curve, ends[first], ends[1 - first], &params[first], &params[1 - first]);
  }
  border.edge = _Made->Add(_ToolKit.CreateEdge(start, end, *curve, onCurve));
  border.orientation = 1;
  Report({border.origin}, *border.edge, _Options.journalInfos[side]);
  return border;
}

namespace {

// Along the way from rung to rung.
std::vector<ZEOMathPoint> GetPoints(const ZEOEdge* edge, short orientation, const ZEOVertex& vertex) {
  if (edge) {
    const ZEOListValZEOMathPoint points = edge->GetPolyPoints(orientation);
    return {points.begin(), points.end()};
  }
  ZEOMathPoint point;
  vertex.GetPoint(point);
  return {point};
}

}  // namespace

// The border runs along the reference, up the next rung, back along the target, and down the rung before. Where the
// wires meet there is no rung, and their common point belongs to one of the lines alone.
ZEOFace* Builder::MakeFace(std::size_t step, const std::array<Border, 2>& borders) {
  const Rung &before = _Rungs[step], &behind = _Rungs[step + 1];
  std::vector<ZEOMathPoint> lines[2];
  for (const int side : {0, 1}) {
    lines[side] = GetPoints(borders[side].edge, borders[side].orientation, *before.vertices[side]);
  }
  if (!before.edge) lines[1].erase(lines[1].begin());
  const int sideWithoutEnd = lines[0].size() > 1 ? 0 : 1;
  if (!behind.edge && !lines[sideWithoutEnd].empty()) lines[sideWithoutEnd].pop_back();
  const ZEOQDPolyRibbonMesh strip =
      ZEOQDPolyCreateRibbonMesh(lines[0], lines[1], _Options.cut, _Factory.GetTolerance().ResolutionForLengthTest());
  if (!strip.mesh) return nullptr;

  // The mesh has the points of the first line, then those of the second one.
  std::vector<int> vertices[2];
  for (const int side : {0, 1}) {
    vertices[side].resize(lines[side].size());
    std::iota(vertices[side].begin(), vertices[side].end(), side == 0 ? 1 : static_cast<int>(lines[0].size()) + 1);
  }
  if (!before.edge) vertices[1].insert(vertices[1].begin(), vertices[0].front());
  if (!behind.edge) vertices[sideWithoutEnd].push_back(vertices[1 - sideWithoutEnd].back());

  std::vector<ZEOQDPolyFaceSide> loop;
  if (borders[0].edge) loop.push_back({borders[0].edge, borders[0].orientation, vertices[0]});
  if (behind.edge) loop.push_back({behind.edge, 1, {vertices[0].back(), vertices[1].back()}});
  if (borders[1].edge) {
    loop.push_back(
        {borders[1].edge, static_cast<short>(-borders[1].orientation), {vertices[1].rbegin(), vertices[1].rend()}});
  }
  if (before.edge) loop.push_back({before.edge, -1, {vertices[1].front(), vertices[0].front()}});
  ZEOSurface* plane = strip.plane ? _Factory.CreatePlane(*strip.plane) : nullptr;
  ZEOFace* face = _Made->Add(ZEOQDPolyCreateMeshFace(_Factory, *strip.mesh, loop, plane, 1));

  ZEOListPtrZEOCell all;
  for (const int side : {0, 1}) {
    const ZEOListPtrZEOCell origins = FindOrigins(step + 1, side, &borders[side]);
    _Origins[side].Append(origins.Size() == 1 ? origins[1] : nullptr);
    all.Append(origins);
  }
  _Faces.Append(face);
  Report(all, *face, _Options.journalInfos[3]);
  return face;
}

// ---------------------------------------------------------------------------------------------------------------------
// Where it comes from

// The edge along which a wire went, or the cells around the place at which it stands: at the end of an open wire its
// vertex, else the edges beside it, each unless the other wire goes on facing this place on that side.
ZEOListPtrZEOCell Builder::FindOrigins(std::size_t pair, int side, const Border* border) const {
  if (border && border->edge) return {border->origin};
  const ZEOQDPolyWireLayout& layout = _Wires.GetLayout(side);
  const std::size_t last = _Wires.GetPairs().size() - 1;
  const double place = _Wires.GetPlace(pair, side);
  if (!layout.IsClosed() && (place == 0 || place == layout.GetLength())) return {layout.GetVertexAt(place)};

  // The last pair of closed wires is the first one.
  const std::size_t before = pair > 0 ? pair : last, behind = pair < last ? pair : 0;
  ZEOListPtrZEOCell origins;
  const auto addStep = [&](std::size_t step) {
    const double from = _Wires.GetPlace(step, side), to = _Wires.GetPlace(step + 1, side);
    if (from < to) origins.AppendOnce(layout.GetStretch(from, to).edge);
  };
  addStep(before - 1);
  addStep(behind);
  return origins;
}

void Builder::Report(const ZEOListPtrZEOCell& origins, ZEOGeometry& created, int info) const {
  if (!_Journal) return;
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
  // By their places in one turn. The target may have been laid out from its end.
  const ZEOQDPolyWireLayout& layout = _Wires.GetLayout(side);
  const bool isReversed = side == 1 && _Options.coupling.relativeOrientation != 1;
  std::vector<std::pair<double, const Border*>> borders;
  for (std::size_t step = 0; step < _Borders.size(); ++step) {
    const double place = _Wires.GetPlace(step, side);
    const double inTurn = layout.IsClosed() && place >= layout.GetLength() ? place - layout.GetLength() : place;
    if (_Borders[step][side].edge) borders.push_back({isReversed ? -inTurn : inTurn, &_Borders[step][side]});
  }
  std::ranges::sort(borders);
  for (const auto& [place, border] : borders) {
    edges.Append(border->edge);
    if (tags) tags->Append(border->edge == border->origin ? 2 : isReversed ? -1 : 1);
  }
}
