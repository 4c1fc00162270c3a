#include "ZEOQDPolyRibbonBuilder.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "QDPolyBodyServices/ZEOQDPolyMeshFace.h"
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDPolyRibbonMesh.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

using Builder = ZEOQDPolyRibbonBuilder;

Builder::ZEOQDPolyRibbonBuilder(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                                const ZEOWire& reference, const ZEOWire& target, const ZEOQDPolyRibbonOptions& options)
    : _Factory(factory),
      _ToolKit(factory, configuration),
      _Options(options),
      _Layouts{ZEOQDPolyWireLayout(reference),
               ZEOQDPolyWireLayout(target, options.relativeOrientation == 1 ? short{1} : short{-1})} {}

// ---------------------------------------------------------------------------------------------------------------------
// What faces what

HRESULT Builder::SetInputCoupling(ZEOQDPolyPointDataOnCell* reference, ZEOQDPolyPointDataOnCell* target) {
  if (!reference || !target) return S_OK;
  const ZEOQDPolyCellPoint* const points[] = {reference->SafeCastToCellPoint(), target->SafeCastToCellPoint()};
  if (!points[0] != !points[1]) return E_FAIL;
  if (points[0]) {
    double places[2];
    if (LocatePoint(0, *points[0], places[0]) && LocatePoint(1, *points[1], places[1]))
      _Pairs.Add(places[0], places[1]);
    return S_OK;
  }
  std::array<Curve, 2> curves;
  if (LocateCurve(0, *reference->SafeCastToSetOfEdgePoints(), curves[0]) &&
      LocateCurve(1, *target->SafeCastToSetOfEdgePoints(), curves[1])) {
    _Curves.push_back(curves);
  }
  return S_OK;
}

// At a point of the polyline when one is near enough.
bool Builder::LocatePoint(int side, const ZEOQDPolyCellPoint& point, double& place) const {
  ZEOCrvParam param;
  const ZEOEdge* edge = point.GetEdgePointSupport(param);
  if (!edge || !_Options.maxShift) return _Layouts[side].Locate(point, place);
  ZEOCrvParam nearest = param;
  double least = *_Options.maxShift;
  for (const int rank : {param.GetArcNumber(), param.GetArcNumber() + 1}) {
    ZEOCrvParam corner;
    if (edge->GetPolyCurve()->GetPointParam(rank, corner) < 0) continue;
    const double distance = std::fabs(corner.GetParam() - param.GetParam());
    if (distance > least) continue;
    least = distance;
    nearest = corner;
  }
  return _Layouts[side].Locate(*edge, nearest, place);
}

bool Builder::LocateCurve(int side, const ZEOQDPolySetOfEdgePoints& points, Curve& curve) const {
  ZEOListValZEOCrvParam params;
  const ZEOEdge* edge = points.GetEdgeSupport(&params);
  if (!edge || params.Size() == 0 || !_Layouts[side].GetEdgePlaces(*edge, curve.edge)) return false;
  for (const int end : {0, 1}) {
    _Layouts[side].Locate(*edge, params[end == 0 ? 1 : params.Size()], curve.ends[end]);
    if (curve.ends[end] < curve.edge[0]) curve.ends[end] = curve.edge[1];  // The end of a closed wire is its start.
  }
  return true;
}

// To the ends of their edges, unless another curve lies between.
void Builder::ExtendCurves(int side) {
  std::vector<Curve*> curves;
  for (auto& pair : _Curves) curves.push_back(&pair[side]);
  std::ranges::stable_sort(curves, {}, [](const Curve* c) { return std::min(c->ends[0], c->ends[1]); });
  for (std::size_t k = 0; k < curves.size(); ++k) {
    const auto isAlone = [&](std::size_t other) {
      return other >= curves.size() || curves[other]->edge[0] != curves[k]->edge[0];
    };
    auto& [ends, edge] = *curves[k];
    const int low = ends[0] <= ends[1] ? 0 : 1;
    if (isAlone(k - 1)) ends[low] = edge[0];
    if (isAlone(k + 1)) ends[1 - low] = edge[1];
  }
}

HRESULT Builder::CompleteCoupling() {
  for (const int side : {0, 1}) ExtendCurves(side);
  const auto getPlace = [&](int side, double place) {
    const ZEOQDPolyWireLayout& layout = _Layouts[side];
    return layout.IsClosed() && place >= layout.GetLength() ? 0 : place;
  };
  for (const auto& [reference, target] : _Curves) {
    for (const int end : {0, 1}) _Pairs.Add(getPlace(0, reference.ends[end]), getPlace(1, target.ends[end]));
  }
  return _Pairs.Complete(_Layouts[0], _Layouts[1], _Options.topologicalCoupling);
}

// ---------------------------------------------------------------------------------------------------------------------
// The cells

HRESULT Builder::ComputeRibbon(ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made, ZEOListPtrZEOCell& cells) {
  _Journal = journal;
  _Made = &made;
  const std::size_t last = _Pairs.GetPairs().size() - 1;
  HRESULT code = S_OK;
  for (std::size_t pair = 0; pair <= last && code >= 0; ++pair) {
    const bool isClosing = pair == last && _Layouts[0].IsClosed();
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
      if (!_Options.skeletonMode && !(face = MakeFace(pair - 1, borders))) code = E_FAIL;
      if (face) cells.Append(face);
      for (const Border& border : borders) {
        if (_Options.skeletonMode && border.edge) cells.Append(border.edge);
      }
    }
    const bool isEnd = !_Layouts[0].IsClosed() && (pair == 0 || pair == last);
    if (sideEdge && !isClosing && (_Options.skeletonMode || isEnd)) {
      ZEOListPtrZEOCell origins = FindOrigins(pair, 0, nullptr);
      origins.Append(FindOrigins(pair, 1, nullptr));
      Report(origins, *sideEdge, _Options.journalInfos[2]);
    }
  }
  return code;
}

HRESULT Builder::MakeRung(std::size_t pair) {
  Rung rung{{MakeVertex(pair, 0), MakeVertex(pair, 1)}, nullptr};
  ZEOListValZEOMathPoint points;
  points.SetSize(2);
  for (const int side : {0, 1}) {
    if (!rung.vertices[side] || rung.vertices[side]->GetPoint(points[side + 1]) < 0) return E_FAIL;
  }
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
  const double place = GetPlace(pair, side);
  if (pair > 0 && place == GetPlace(pair - 1, side)) return _Rungs.back().vertices[side];
  // The wire may come back to a new vertex with which it began.
  if (_Layouts[side].IsClosed() && place == GetPlace(0, side) + _Layouts[side].GetLength()) {
    return _Rungs.front().vertices[side];
  }
  if (ZEOVertex* vertex = _Layouts[side].GetVertexAt(place)) return vertex;
  _IsTouched[side] = true;
  ZEOCrvParam param;
  ZEOMathPoint point;
  const ZEOEdge* edge = _Layouts[side].GetEdgeAt(place, param);
  if (edge->GetPolyCurve()->EvalPoint(param, point) < 0) return nullptr;
  return _Made->Add(_ToolKit.BuildPolyVertexInSpace(point));
}

// The wire's own edge, or a new one that runs from rung to rung.
Builder::Border Builder::MakeBorder(std::size_t step, int side) {
  const double from = GetPlace(step, side), to = GetPlace(step + 1, side);
  if (from == to) return {};
  const ZEOQDPolyWireLayout::Stretch stretch = _Layouts[side].GetStretch(from, to);
  Border border{stretch.edge, stretch.orientation, stretch.edge, stretch.rank};
  if (stretch.isWhole && _Options.keepsUntouched[side]) {
    if (_Journal) _Journal->ReportKeeping(stretch.edge);
    return border;
  }
  _IsTouched[side] = true;
  ZEOVertex &start = *_Rungs[step].vertices[side], &end = *_Rungs[step + 1].vertices[side];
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
  ZEOListValZEOMathPoint points;
  short onCurve = 1;
  if (!edge) {
    points.SetSize(1);
    vertex.GetPoint(points[1]);
  } else if (const ZEOGeoPolyCurve* curve = edge->GetPolyCurve(&onCurve)) {
    curve->GetPoints(&points);
    if (onCurve != orientation) points.Reverse();
  }
  return {points.begin(), points.end()};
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
  const ZEOQDPolyRibbonMesh strip = ZEOQDPolyCreateRibbonMesh(lines[0], lines[1], _Options.minConvexityMode,
                                                              _Factory.GetTolerance().ResolutionForLengthTest());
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
  const ZEOQDPolyWireLayout& layout = _Layouts[side];
  const std::size_t last = _Pairs.GetPairs().size() - 1;
  const double place = GetPlace(pair, side);
  if (!layout.IsClosed() && (place == 0 || place == layout.GetLength())) return {layout.GetVertexAt(place)};

  // The last pair of closed wires is the first one.
  const std::size_t before = pair > 0 ? pair : last, behind = pair < last ? pair : 0;
  ZEOListPtrZEOCell origins;
  const auto addStep = [&](std::size_t step) {
    const double from = GetPlace(step, side), to = GetPlace(step + 1, side);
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
  const ZEOQDPolyWireLayout& layout = _Layouts[side];
  const bool isReversed = side == 1 && _Options.relativeOrientation != 1;
  std::vector<std::pair<double, const Border*>> borders;
  for (std::size_t step = 0; step < _Borders.size(); ++step) {
    const double place = GetPlace(step, side);
    const double inTurn = layout.IsClosed() && place >= layout.GetLength() ? place - layout.GetLength() : place;
    if (_Borders[step][side].edge) borders.push_back({isReversed ? -inTurn : inTurn, &_Borders[step][side]});
  }
  std::ranges::sort(borders);
  for (const auto& [place, border] : borders) {
    edges.Append(border->edge);
    if (tags) tags->Append(border->edge == border->origin ? 2 : isReversed ? -1 : 1);
  }
}
