#include "public/ZEOQDPolyUnfoldWireTopOper.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <numbers>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyMinDistPointBodyTool.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOTessBodyBVHTreeBuilder.h"
#include "ZEOQDPolyWayOverFaces.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

// The implementation object. It unfolds each bar with a single face for both ends, so that a bar that ends where the
// flat body is cut open stays on its side of the cut.
class ZEOQDPolyUnfoldWireTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyUnfoldWireTopExt, "PolyUnfoldWire")

  ZEOQDPolyUnfoldWireTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& wire, ZEOBody& shell,
                            ZEOBody& flattened)
      : ZEOQDPolyOperTopExt(factory, topData), _Wire(wire), _Shell(shell), _Flattened(flattened) {}

  ZEOListPtrZEOFace faces, unfoldedFaces;
  std::vector<ZEOMathTransformation2D> table;  // one for each pair of faces, or empty
  std::optional<ZEOMathPlane> plane;
  std::optional<double> tolerance;
  ZEOListPtrZEOFace recordedFaces;  // both lists, while a record is loaded

  int RunOperator() override;

  void RequireDefinitionOfInputAndOutputObjects() override {
    for (ZEOBody* body : {&_Wire, &_Shell, &_Flattened}) AddInputBody(body, ZEOReadInput);
    AddInputObjects(ZEOListPtrZEOIKVXObject(faces), ZEOFurtherInput);
    AddInputObjects(ZEOListPtrZEOIKVXObject(unfoldedFaces), ZEOFurtherInput);
  }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override {
    ZEOQDPolyOperTopExt::DumpOutputExt(out);
    if (GetResult()) out << " ------------------------------------------------------------------------\n";
  }

 private:
  // A stretch of the unfolded wire. `ends` are positions in the list of places, or -1 inside an edge.
  struct Piece {
    ZEOEdge* source;
    short orientation;  // in its wire
    ZEOListValZEOMathPoint points;
    int ends[2] = {-1, -1};
  };
  // A point where pieces meet at a vertex of the wire. If the flat body is cut open there, a vertex has several places.
  struct Place {
    ZEOVertex* source;
    ZEOMathPoint first;
    ZEOMathVector sum;  // of the vectors from `first` to all ends
    int nbPieces = 0;
    ZEOVertex* vertex = nullptr;
  };
  struct Bar {
    ZEOMathPoint start, end;
  };
  using Point = ZEOQDPolyWayOverFaces::Place;  // with numbers of pairs as faces; none beside the shell

  double GetTolerance() const { return std::max(tolerance.value_or(0), _Tolerance.LargeResolutionForLengthTest()); }
  HRESULT FindPlane(ZEOMathPlane& found) const;
  void UnfoldEdge(ZEOEdge& edge, short orientation, std::vector<Piece>& pieces);
  std::vector<Point> FindPointsOnShell(const ZEOListValZEOMathPoint& points);
  void AppendCrossings(const Point& start, const Point& end, std::vector<Point>& onShell);
  std::vector<Point> FindMeetings(const Bar& bar) const;
  std::optional<Bar> UnfoldBar(const Point& start, const Point& end);
  int FindPair(const Point& start, const Point& end);
  std::vector<int> FindPairs(const ZEOMathPoint& point, double maxDistance);
  std::vector<int> FindPairsAround(ZEOCell& cell) const;
  std::optional<ZEOMathPoint> Unfold(const ZEOMathPoint& point, int pair, const ZEOSurParam& near) const;
  std::vector<Place> JoinPieces(std::vector<Piece>& pieces) const;
  ZEOBody* BuildWire(std::vector<Piece>& pieces);
  void ReportVertices(const std::vector<Place>& places, ZEOKVXJournalList& journal) const;
  HRESULT Optimize(ZEOBody*& wire);
  HRESULT Repair(const ZEOMathPlane& flat, ZEOBody*& wire);

  ZEOBody& _Wire;
  ZEOBody& _Shell;
  ZEOBody& _Flattened;
  std::unique_ptr<ZEOQDPolyMinDistPointBodyTool> _NearestCell;
  ZEOMapOfPtrToInt _PairOf;   // by face of the shell, from 1
  ZEORef<ZEOBVHTree> _Edges;  // of the faces; curved ones as chords
  ZEOQDPolyWayOverFaces _WayOver;
};

int ZEOQDPolyUnfoldWireTopExt::RunOperator() {
  Clear();
  if (faces.Size() == 0) return Fail("KVXNullState", "ZEOMathematics");
  ZEOMathPlane flat;
  if (faces.Size() != unfoldedFaces.Size() || faces.Locate(nullptr) || FindPlane(flat) < 0) return E_FAIL;

  ZEOQDPolyWorkingObjects working;
  ZEOBody* mapped = working.Add(CreateBodyFromListOfCells(ZEOListPtrZEOCell(faces)));
  if (!mapped) return E_FAIL;
  _NearestCell = std::make_unique<ZEOQDPolyMinDistPointBodyTool>(*mapped, *GetSoftwareConfiguration());
  _PairOf.RemoveAll();
  for (int pair = 1; pair <= faces.Size(); ++pair) _PairOf.Insert(faces[pair], pair);
  const ZEORef<ZEOKVXTessBody> chords(
      ZEOKVXCreateTessBody(mapped->GetCells(1), ZEOKVXTessellateParam(_Tolerance.LargeEpsgForLengthTest())));
  if (ZEOTessBodyBVHTreeBuilder(1, 4).Run(chords.Get(), 0, _Edges.Out()) < 0) return E_FAIL;
  _WayOver = {};
  for (int number = 0; number < _Edges->GetNbElements(); ++number) {
    const ZEOBVHTree::Element& chord = _Edges->GetElement(number);
    if (chord.kind != ZEOBVHTree::Bar) continue;
    const std::vector<int> pairs = FindPairsAround(*static_cast<ZEOCell*>(chord.cell));
    if (pairs.size() > 1) _WayOver.AddBar(chord.p[0], chord.p[1], pairs);
  }
  std::vector<Piece> pieces;
  for (const ZEODomain* domain : _Wire.GetDomains(1)) {
    for (const auto& [edge, orientation] : domain->GetOrientedCells<ZEOEdge>()) UnfoldEdge(*edge, orientation, pieces);
  }
  _NearestCell.reset();
  if (pieces.empty()) return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");  // the wire isn't on the shell

  ZEOBody* wire = working.Add(BuildWire(pieces));
  if (!wire || Optimize(wire) < 0) return E_FAIL;
  working.Add(wire);
  if (Repair(flat, wire) < 0) return E_FAIL;
  SetResult(working.Release(wire));
  return S_OK;
}

HRESULT ZEOQDPolyUnfoldWireTopExt::FindPlane(ZEOMathPlane& found) const {
  if (plane) {
    found = *plane;
    return S_OK;
  }
  const int dimension = ZEOQDPolyBasicGeoServices::ComputeMinimalTopoBoxDimension(
      GetSoftwareConfiguration(), _Flattened, GetTolerance(), nullptr, nullptr, &found);
  return dimension == 2 ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// From the shell to the flat body

// A piece ends if the next bar can't be unfolded, or if it starts elsewhere. If it starts at the same position within
// the tolerance, both are joined in the middle.
void ZEOQDPolyUnfoldWireTopExt::UnfoldEdge(ZEOEdge& edge, short orientation, std::vector<Piece>& pieces) {
  const std::vector<Point> onShell = FindPointsOnShell(edge.GetPolyPoints());
  bool goesOn = false;
  for (std::size_t k = 1; k < onShell.size(); ++k) {
    const std::optional<Bar> bar = UnfoldBar(onShell[k - 1], onShell[k]);
    if (bar && goesOn && pieces.back().points.Last().DistanceTo(bar->start) <= GetTolerance()) {
      ZEOMathPoint& joint = pieces.back().points.Last();
      joint = 0.5 * joint + 0.5 * bar->start;
    } else if (bar) {
      pieces.push_back({&edge, orientation, {bar->start}});
      if (k == 1) pieces.back().ends[0] = 0;
    }
    if (bar) pieces.back().points.Append(bar->end);
    if (bar && k + 1 == onShell.size()) pieces.back().ends[1] = 0;
    goesOn = bar.has_value();
  }
}

// Returns the points, with an additional one wherever a bar crosses an edge of the shell, because the flat body may be
// cut open there.
std::vector<ZEOQDPolyUnfoldWireTopExt::Point> ZEOQDPolyUnfoldWireTopExt::FindPointsOnShell(
    const ZEOListValZEOMathPoint& points) {
  std::vector<Point> onShell;
  for (const ZEOMathPoint& position : points) {
    const Point point{position, FindPairs(position, GetTolerance())};
    if (!onShell.empty()) AppendCrossings(Point(onShell.back()), point, onShell);
    onShell.push_back(point);
  }
  return onShell;
}

// Appends the points where the bar between two points crosses edges of the shell. Between two edges that it touches,
// the bar lies on one face. If the next face is another one, the bar crosses the edge. A bar that leaves the shell, and
// whose ends have no common face, is replaced by the shortest path on the shell.
void ZEOQDPolyUnfoldWireTopExt::AppendCrossings(const Point& start, const Point& end, std::vector<Point>& onShell) {
  if (start.faces.empty() || end.faces.empty()) return;
  std::vector<Point> stops = FindMeetings({start.position, end.position}), crossings;
  stops.push_back(end);
  std::vector<int> pairs;
  for (std::size_t k = 0; k < stops.size(); ++k) {
    const Point& last = k == 0 ? start : stops[k - 1];
    const std::vector<int> between = FindPairs(0.5 * last.position + 0.5 * stops[k].position, GetTolerance());
    const std::vector<int> next = _WayOver.FindCommon(_WayOver.FindCommon(last.faces, between), stops[k].faces);
    if (next.empty()) {
      if (!_WayOver.FindCommon(start.faces, end.faces).empty()) return;
      crossings = _WayOver.Find(start, end);
      break;
    }
    const std::vector<int> common = _WayOver.FindCommon(pairs, next);
    if (k > 0 && common.empty()) crossings.push_back(last);
    pairs = common.empty() ? next : common;
  }
  std::ranges::move(crossings, std::back_inserter(onShell));
}

// Returns the points on edges that the bar touches, in their order along the bar. Points that coincide, as at a vertex,
// are returned as one, with the faces of all.
std::vector<ZEOQDPolyUnfoldWireTopExt::Point> ZEOQDPolyUnfoldWireTopExt::FindMeetings(const Bar& bar) const {
  struct Meeting {
    double way;
    Point point;
  };
  std::vector<Meeting> meetings;
  const ZEOMathBox around(bar.start, bar.end);
  const double reach = 2 * _Tolerance.GetResolution();
  const auto isNear = [&](const ZEOMathBox& box) { return box.IsIntersecting(around, reach); };
  _Edges->GetBoxes().ForEach(isNear, [&](int number) {
    const ZEOBVHTree::Element& chord = _Edges->GetElement(number);
    if (chord.kind != ZEOBVHTree::Bar) return;
    ZEOMathPoint onBar, place;
    const double square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentSegment(bar.start, bar.end, chord.p[0],
                                                                                   chord.p[1], 0.0, &onBar, &place);
    if (square > reach * reach) return;
    meetings.push_back({bar.start.DistanceTo(onBar), {place, FindPairsAround(*static_cast<ZEOCell*>(chord.cell))}});
  });
  std::ranges::sort(meetings, {}, &Meeting::way);
  std::vector<Point> points;
  for (Meeting& meeting : meetings) {
    if (points.empty() || points.back().position.DistanceTo(meeting.point.position) > reach) {
      points.push_back(std::move(meeting.point));
    } else {
      std::vector<int>& faces = points.back().faces;
      for (const int face : meeting.point.faces) {
        if (std::ranges::find(faces, face) == faces.end()) faces.push_back(face);
      }
    }
  }
  return points;
}

std::optional<ZEOQDPolyUnfoldWireTopExt::Bar> ZEOQDPolyUnfoldWireTopExt::UnfoldBar(const Point& start,
                                                                                   const Point& end) {
  const int pair = FindPair(start, end);
  const auto* surface = pair > 0 ? ZEOKVXCast<ZEOSurface>(faces[pair]->GetGeometry()) : nullptr;
  const ZEOMathPoint middle = 0.5 * start.position + 0.5 * end.position;
  ZEOSurLimits limits;
  ZEOSurParam near;
  if (!surface || faces[pair]->GetLimits(limits) < 0 || surface->ProjectPoint(middle, limits, near) < 0) return {};
  const std::optional<ZEOMathPoint> startImage = Unfold(start.position, pair, near);
  const std::optional<ZEOMathPoint> endImage = Unfold(end.position, pair, near);
  if (!startImage || !endImage) return {};
  return Bar{*startImage, *endImage};
}

// Returns the pair of the face that contains both ends. If there are several such faces or none, the one nearest to the
// middle of the bar is used, no matter how far a curved face is from there. Returns 0 if an end isn't on the shell.
int ZEOQDPolyUnfoldWireTopExt::FindPair(const Point& start, const Point& end) {
  if (start.faces.empty() || end.faces.empty()) return 0;
  const std::vector<int> common = _WayOver.FindCommon(start.faces, end.faces);
  if (common.size() == 1) return common.front();
  const double farthest = start.position.DistanceTo(end.position) + GetTolerance();
  const std::vector<int> around = FindPairs(0.5 * start.position + 0.5 * end.position, farthest);
  return around.empty() ? start.faces.front() : around.front();
}

// Returns the pair of the nearest face, or those of all faces around the nearest edge or vertex.
std::vector<int> ZEOQDPolyUnfoldWireTopExt::FindPairs(const ZEOMathPoint& point, double maxDistance) {
  ZEOCell* nearest = nullptr;
  double distance = 0;
  if (_NearestCell->RunProjection(point, nearest, &distance) < 0 || distance > maxDistance) return {};
  return FindPairsAround(*nearest);
}

std::vector<int> ZEOQDPolyUnfoldWireTopExt::FindPairsAround(ZEOCell& cell) const {
  ZEOListPtrZEOCell around{&cell};
  if (cell.GetDimension() < 2) cell.GetBoundedCells(_Shell, around, 2);
  std::vector<int> pairs;
  for (ZEOCell* face : around) {
    if (const int pair = _PairOf.Get(face)) pairs.push_back(pair);
  }
  return pairs;
}

// On a closed surface, the parameters are those within half a turn of `near`, so that they don't jump at the seam.
std::optional<ZEOMathPoint> ZEOQDPolyUnfoldWireTopExt::Unfold(const ZEOMathPoint& point, int pair,
                                                              const ZEOSurParam& near) const {
  const auto* surface = ZEOKVXCast<ZEOSurface>(faces[pair]->GetGeometry());
  const auto* flat = unfoldedFaces[pair] ? ZEOKVXCast<ZEOSurface>(unfoldedFaces[pair]->GetGeometry()) : nullptr;
  ZEOSurLimits around;
  surface->GetLimits(around);
  around.umin = near.GetU() - std::numbers::pi;
  around.umax = near.GetU() + std::numbers::pi;
  ZEOSurParam param;
  ZEOMathPoint foot, image;
  if (!flat || surface->ProjectPoint(point, around, param) < 0 || surface->EvalPoint(param, foot) < 0) return {};
  if (foot.DistanceTo(point) > GetTolerance()) return {};
  ZEOMathPoint2D place(param.GetU(), param.GetV());
  if (!table.empty()) place = table[pair - 1] * place;
  if (flat->EvalPoint(ZEOSurParam(place.GetX(), place.GetY(), flat), image) < 0) return {};
  return image;
}

// ---------------------------------------------------------------------------------------------------------------------
// The flat wire

// Finds the places of all ends of pieces. Pieces that meet at a vertex of the wire share a place there.
std::vector<ZEOQDPolyUnfoldWireTopExt::Place> ZEOQDPolyUnfoldWireTopExt::JoinPieces(std::vector<Piece>& pieces) const {
  std::vector<Place> places;
  ZEOMapOfPtrToInt firstOf;  // by vertex, from 1
  std::vector<int> next;     // next place of the same vertex, or -1
  for (Piece& piece : pieces) {
    for (const int side : {0, 1}) {
      if (piece.ends[side] < 0) continue;
      ZEOVertex* vertex = side == 0 ? piece.source->GetStartVertex() : piece.source->GetEndVertex();
      const ZEOMathPoint& end = side == 0 ? piece.points[1] : piece.points.Last();
      int found = firstOf.Get(vertex) - 1;
      while (found >= 0 && places[found].first.DistanceTo(end) > GetTolerance()) found = next[found];
      if (found < 0) {
        found = static_cast<int>(places.size());
        places.push_back({vertex, end, {}});
        next.push_back(firstOf.Get(vertex) - 1);
        firstOf.Set(vertex, found + 1);
      }
      places[found].sum = places[found].sum + (end - places[found].first);
      ++places[found].nbPieces;
      piece.ends[side] = found;
    }
  }
  return places;
}

ZEOBody* ZEOQDPolyUnfoldWireTopExt::BuildWire(std::vector<Piece>& pieces) {
  std::vector<Place> places = JoinPieces(pieces);
  for (Place& place : places) {
    place.vertex = _ToolKit.BuildPolyVertexInSpace(place.first + place.sum / place.nbPieces);
  }
  ZEOKVXJournalList* journal = GetWorkingJournal();
  ZEOQDPolyOrientedCells edges;
  for (Piece& piece : pieces) {
    ZEOVertex* vertices[2];
    for (const int side : {0, 1}) {
      ZEOMathPoint& end = side == 0 ? piece.points[1] : piece.points.Last();
      if (piece.ends[side] >= 0) {
        vertices[side] = places[piece.ends[side]].vertex;
        vertices[side]->GetPoint(end);
      } else {
        vertices[side] = _ToolKit.BuildPolyVertexInSpace(end);
        if (journal) journal->ReportCreation({piece.source}, vertices[side]);
      }
    }
    ZEOGeoPolyCurve* curve = _PolyFactory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(piece.points)));
    ZEOEdge* edge = _ToolKit.CreateEdge(*vertices[0], *vertices[1], *curve, 1);
    edges.Append(*edge, piece.orientation);
    if (journal) journal->ReportCreation({piece.source}, edge);
  }
  if (journal) ReportVertices(places, *journal);
  return CreateBodyFromListOfCells(edges);
}

// Reports each free end as created from its vertex or, if that joined several edges before, from these edges.
void ZEOQDPolyUnfoldWireTopExt::ReportVertices(const std::vector<Place>& places, ZEOKVXJournalList& journal) const {
  for (const Place& place : places) {
    if (place.nbPieces != 1) continue;
    ZEOListPtrZEOCell edges;
    place.source->GetBoundedCells(_Wire, edges, 1);
    journal.ReportCreation(edges.Size() > 1 ? ZEOListPtrZEOGeometry(edges) : ZEOListPtrZEOGeometry{place.source},
                           place.vertex);
  }
}

HRESULT ZEOQDPolyUnfoldWireTopExt::Optimize(ZEOBody*& wire) {
  ZEOQDPolySubOperator optimize(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, wire);
  });
  if (RunSubOperator(optimize, 60.0, 70.0) < 0) return E_FAIL;
  if (!optimize.GetResult() || optimize.GetResult() == wire) return S_FALSE;
  InsertJournalOf(optimize);
  wire = optimize.TakeResult();
  return S_OK;
}

// Replaces a wire that crosses or overlaps itself in the plane by its projection, which is a clean planar graph.
HRESULT ZEOQDPolyUnfoldWireTopExt::Repair(const ZEOMathPlane& flat, ZEOBody*& wire) {
  ZEOMathPlane target = flat;
  ZEOQDPolySubOperator project(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarProjectionTopOper(&_PolyFactory, topData, wire, target);
  });
  if (project) {
    project->SetOptimizerMode(0);
    project->EnableEventsCounter();
  }
  if (RunSubOperator(project, 70.0, 100.0) != S_OK) return E_FAIL;
  const int nbMergedVertices = project->GetNbMergedVertices(), nbMergedEdges = project->GetNbMergedEdges();
  const int nbSplitEdges = project->GetNbSplitEdges();
  if (nbMergedVertices == 0 && nbMergedEdges == 0 && nbSplitEdges == 0) return S_FALSE;

  InsertJournalOf(project);
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) {
    ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(*wire, *journal, 0, 0);
    journal->Tass();
  }
  wire = project.TakeResult();
  ZEOKVXOutput::GetOut()
      << "WARNING: INVALID FLATTENED WIRE BODY REPAIRED BY PLANAR PROJECTION in ZEOQDPolyUnfoldWire, "
         "NbVtxConfusion = "
      << nbMergedVertices << " , NbEdgeConfusion = " << nbMergedEdges << " , NbClashEdges = " << nbSplitEdges << "\n";
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

namespace {

// Returns by which factors the parameters of the face's surface change if the model is scaled by the ratio: lengths are
// scaled with it, angles aren't.
std::array<double, 2> GetGrowth(const ZEOFace* face, double ratio) {
  const ZEOGeometry* surface = face ? face->GetGeometry() : nullptr;
  if (ZEOKVXCast<ZEOPlane>(surface)) return {ratio, ratio};
  const bool hasLengths = ZEOKVXCast<ZEOCylinder>(surface) || ZEOKVXCast<ZEOCone>(surface);
  return {1, hasLengths ? ratio : 1};
}

}  // namespace

void ZEOQDPolyUnfoldWireTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  int nbFaces = faces.Size(), nbUnfolded = unfoldedFaces.Size();
  record.Count("Nb3DFaces", nbFaces, recordedFaces.Size());
  record.Count("NbUnfoldedFaces", nbUnfolded, recordedFaces.Size() - nbFaces);
  record.Require(nbFaces + nbUnfolded == recordedFaces.Size());
  if (record.IsReading() && record.IsSound()) {
    for (int rank = 1; rank <= recordedFaces.Size(); ++rank) {
      (rank <= nbFaces ? faces : unfoldedFaces).Append(recordedFaces[rank]);
    }
  }
  bool hasTable = !table.empty();
  record.Boolean("WithTransfo2DTable", hasTable);
  if (hasTable) {
    ZEORawColldouble coefs;
    for (const ZEOMathTransformation2D& entry : table) {
      coefs.SetSize(coefs.Size() + 6);
      entry.GetCoef(coefs.end() - 6);
    }
    record.Doubles("", 6 * nbUnfolded, coefs);
    table.resize(coefs.Size() / 6);
    for (std::size_t i = 0; i < table.size(); ++i) {
      double* entry = coefs.Data() + 6 * i;
      const int rank = static_cast<int>(i) + 1;
      const auto before = GetGrowth(faces.Get(rank), record.GetScaleRatio());
      const auto after = GetGrowth(unfoldedFaces.Get(rank), record.GetScaleRatio());
      for (const int k : {0, 1}) {
        for (const int from : {0, 1}) entry[2 * k + from] *= after[k] / before[from];
        entry[4 + k] *= after[k];
      }
      table[i].SetCoef(entry);
    }
  }
  const bool hasPlane = record.Optional("_PlaneSetByClient", plane);
  const bool hasTolerance = record.Optional("_TolSetByClient", tolerance);
  if (hasPlane) record.Plane("_UnfoldMathPlane", *plane);
  if (hasTolerance) record.Length("_InputTolValue", *tolerance);
}

void ZEOQDPolyUnfoldWireTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyUnfoldWire      ", GetSoftwareConfiguration());
  if (plane) {
    out << "  Unfold Mathematical plane  = " << *plane << "\n";
  } else {
    out << "  the Unfold Mathematical plane hasn't been specified as input\n";
  }
  if (tolerance) {
    out << "  Tolerance value  = " << *tolerance << "\n";
  } else {
    out << "  the tolerance value hasn't been specified as input\n";
  }
  out << "  * Wire Body to unfold = " << ZEOQDPolyNameAndTag{&_Wire}
      << "\n  * Shell Body (3D support) = " << ZEOQDPolyNameAndTag{&_Shell}
      << "\n  * Flattened body (target) = " << ZEOQDPolyNameAndTag{&_Flattened} << "\n";
  if (faces.Size() != unfoldedFaces.Size()) {
    out << "  Wrong Unfold Mapping of faces : \n";
  } else if (faces.Size() == 0) {
    out << " No Unfold Mapping of faces ! \n";
  } else {
    out << "  Right Unfold Mapping of faces : \n";
    for (int rank = 1; rank <= faces.Size(); ++rank) {
      out << "  couple[" << rank << "] - 3DFace support =" << ZEOQDPolyNameAndTag{faces[rank]}
          << "- Unfolded Face =" << ZEOQDPolyNameAndTag{unfoldedFaces[rank]} << "\n";
    }
  }
  out << (table.empty() ? "  * Transfo2D table = NULL \n"
                        : "  * Transfo2D table associated to each couple of faces \n");
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyUnfoldWireTopOper)

void ZEOQDPolyUnfoldWireTopOper::SetUnfoldMappingOfFaces(const ZEOListPtrZEOFace& faces,
                                                         const ZEOListPtrZEOFace& unfoldedFaces,
                                                         const ZEOMathTransformation2D* table) {
  GetExtension().faces = faces;
  GetExtension().unfoldedFaces = unfoldedFaces;
  std::vector<ZEOMathTransformation2D>& held = GetExtension().table;
  if (table && unfoldedFaces.Size() > 0) {
    held.assign(table, table + unfoldedFaces.Size());
  } else if (std::ssize(held) != unfoldedFaces.Size()) {
    held.clear();  // it doesn't have one entry for each pair
  }
}
void ZEOQDPolyUnfoldWireTopOper::SetUnfoldMathPlane(const ZEOMathPlane& plane) { GetExtension().plane = plane; }
void ZEOQDPolyUnfoldWireTopOper::SetToleranceValue(double tolerance) { GetExtension().tolerance = tolerance; }

ZEOQDPolyUnfoldWireTopOper* ZEOCreatePolyUnfoldWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire,
                                                           ZEOBody* shell, ZEOBody* flattened) {
  if (!ZEOQDPolyArePolyhedral(wire)) return nullptr;
  if (!ZEOTopTools::IsAKVXExactTopology(shell) || !ZEOTopTools::IsAKVXExactTopology(flattened)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyUnfoldWireTopOper>(factory, topData, *wire, *shell, *flattened);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyUnfoldWire(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  if (loader.GetReadInputs().Size() != 3) return nullptr;
  auto* loaded =
      ZEOCreatePolyUnfoldWireTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetReadInput<ZEOBody>(1),
                                     loader.GetReadInput<ZEOBody>(2), loader.GetReadInput<ZEOBody>(3));
  if (loaded) {
    auto& extension = static_cast<ZEOQDPolyUnfoldWireTopExt&>(loaded->GetPolyOperExtension());
    extension.recordedFaces = ZEOQDPolyTopLoader::Select<ZEOFace>(loader.GetFurtherInputs());
  }
  return loader.Finish(loaded);
}
