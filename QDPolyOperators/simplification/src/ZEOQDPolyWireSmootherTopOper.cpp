/*
 * Smooths the inner points of the edges of a wire body, and makes a new body from the resulting
 * polylines. RunOperator reads the edges into _Edges and smooths them, and then works in rounds:
 * it drops edges that have come to coincide, builds the body, thins it with the wire optimizer on
 * request, and projects it onto the plane to find crossings. Edges that cross are smoothed again
 * with less freedom, and the next round starts from their new points. Each SmoothedEdge carries
 * its state through these steps, with the matches that lead from the ranks of its input points to
 * those on its image. Images and matches are final only after the last round.
 */
#include "public/ZEOQDPolyWireSmootherTopOper.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <optional>
#include <tuple>

#include "PolyWireCapture.h"
#include "PolyWireSmoothing.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPlanarWiresTopExt.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

using PolyWireSmoothing::Matches;
using PolyWireSmoothing::Polyline;

namespace {

// Infinity needs no special case: it stays the same when the resolution is subtracted from it, and
// no comparison with a real length exceeds it.
constexpr double Unlimited = std::numeric_limits<double>::infinity();

// An edge of the input. Its points are in the order of its curve.
struct SmoothedEdge {
  ZEOEdge* edge;
  Polyline places = {};  // including points that divide long bars
  Polyline points = {};  // their current positions
  // Each pair holds the rank of a point on the input edge and its rank in places. Smoothing moves
  // points without changing their ranks, so the pairs hold for points as well.
  Matches matches = {};  // from the points of the edge
  int nbSetbacks = 0;    // how often it crossed others
  // An index into _Edges from 0, whereas _RankOf counts from 1. It is -1 as long as the edge
  // stays.
  int keptEdge = -1;     // the edge that replaces it, as both coincide

  // In the result.
  ZEOEdge* image = nullptr;
  // BuildBody starts this from matches in every round, and Decimate extends it to the thinned
  // image.
  Matches matchesOfImage = {};

  // Returns whether there are inner points. Otherwise there is nothing to smooth.
  bool IsSmoothed() const { return points.size() > 2; }
  // The argument selects the side: first gives the ranks on the input edge, second those on the
  // image. Both lists have the same length and order.
  ZEORawCollint GetRanks(int Matches::value_type::*side) const {
    ZEORawCollint ranks;
    for (const auto& match : matchesOfImage) ranks.Append(match.*side);
    return ranks;
  }
};

}  // namespace

// Smooths the edges as polylines, and then makes a body from them. If edges cross, both steps are repeated.
class ZEOQDPolyWireSmootherTopExt : public ZEOQDPolyPlanarWiresTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyWireSmootherTopExt, "PolyWireSmoother")
  static constexpr short DefaultLevel = 8711;

  ZEOQDPolyWireSmootherTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                              unsigned char declaredPlanar)
      : ZEOQDPolyPlanarWiresTopExt(factory, topData, body, declaredPlanar) {}

  struct Options {
    // Unset means no limit, but zero is a limit: it leaves the points no room to move.
    std::optional<double> chordalDeviation;
    std::optional<double> maxAngle;
    std::optional<double> maxBarLength;
    unsigned char decimates = 0;
    unsigned char mapsGeometry = 0;
  };
  Options options;
  // Bars of the subdivision must be longer than this. The setter and the reading of a record share
  // the bound, so both refuse the same values.
  double GetLeastBarLength() const { return _Tolerance.EpsgForLengthTest(); }

  int RunOperator() override;
  ZEOEdge* GetEdgeImage(const ZEOEdge& edge, ZEORawCollint* inputRanks, ZEORawCollint* outputRanks) const;
  ZEOWire* GetWireImage(const ZEOWire& wire) const;

  short GetRecordVersion() const override { return 4; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  void Prepare();
  HRESULT ReadEdges();
  void Smooth(SmoothedEdge& edge, const std::vector<double>& reaches) const;
  void FindCommonCourses();

  ZEOBody* BuildBody(ZEOQDPolyWorkingObjects& working);
  ZEOWire* BuildWire(ZEOWire& wire, ZEOBody& body, ZEOQDPolyWorkingObjects& working);
  HRESULT Decimate(ZEOBody*& body, ZEOQDPolyWorkingObjects& working);

  HRESULT FindCrossingEdges(ZEOBody& body, std::vector<int>& crossing);
  bool SmoothLess(const std::vector<int>& crossing);

  void ReportEdges();
  void TraceMatches(const char* stage) const;
  bool CompareMatches(ZEOKVXStream& reference, ZEOKVXOutput& report, short version);

  // If there is no plane, crossings are not looked for and the first round is the last.
  std::optional<ZEOMathPlane> _Plane;
  bool _Decimates = false;
  // The greatest distance by which smoothing may move a point from its place.
  double _MaxReach = Unlimited;
  std::vector<SmoothedEdge> _Edges;
  ZEOMapOfPtrToInt _RankOf;  // in this list, from 1
  ZEOMapOfPtrToPtr _WireImages;
};

int ZEOQDPolyWireSmootherTopExt::RunOperator() {
  Clear();
  PolyWireCapture(&_Body, "1_inputSmoother.poly", GetSoftwareConfiguration());
  Prepare();
  if (ReadEdges() < 0) return E_FAIL;
  // At first, each point of each edge may move equally far. Only SmoothLess sets a separate reach
  // for each point.
  for (SmoothedEdge& edge : _Edges) Smooth(edge, std::vector<double>(edge.places.size(), _MaxReach));
  if (SetProgressionValue(30) < 0) return E_FAIL;

  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = nullptr;
  // The loop ends because each repetition uses up at least one setback of some edge, and an edge
  // has at most four. With 3 edges, there can be no more than 12 repetitions.
  while (true) {
    FindCommonCourses();
    // The body is built from the smoothed points again in each round, so the thinning has to be
    // repeated as well.
    body = BuildBody(working);
    TraceMatches("Mapping after smoothing:\n");
    if (_Decimates) {
      if (Decimate(body, working) < 0) return E_FAIL;
      TraceMatches("Mapping after Decimation:\n");
    }
    std::vector<int> crossing;
    if (_Plane && FindCrossingEdges(*body, crossing) < 0) return E_FAIL;
    if (crossing.empty()) break;
    // Nothing is left to take back, so the run fails and no crossing result is handed out.
    if (!SmoothLess(crossing)) {
      PolyWireCapture(body, "3_LastChanceStillIntersecting.poly", GetSoftwareConfiguration());
      ZEOKVXOutput::GetOut() << "ERROR : still not valid after the management of the intersections.\n";
      return Fail("TopOpInShellFromClosedWireOperator_ERR_6880", "ZEOTopologicalOperators");
    }
  }
  // The journal is written after the last round only. Earlier images belong to bodies that were
  // given up.
  ReportEdges();
  SetResult(working.Release(body));
  PolyWireCapture(body, "4_resultSmoother.poly", GetSoftwareConfiguration());
  return S_OK;
}

// The decimation may move points by the resolution, so the smoothing has to stay that much below the deviation.
void ZEOQDPolyWireSmootherTopExt::Prepare() {
  // The request in the options stays as it is, for the record and the dump. Only this copy is
  // switched off if the deviation is too small.
  _Decimates = options.decimates;
  _MaxReach = options.chordalDeviation ? std::max(*options.chordalDeviation, 0.0) : Unlimited;
  const double resolution = _Tolerance.ResolutionForLengthTest();
  if (_Decimates && _MaxReach < resolution) {
    ZEOKVXOutput::GetOut() << "WARNING: chordal deviation is below " << resolution
                           << ". This is not enough to call the decimation.\n";
    _Decimates = false;
  }
  // With a deviation of 0.1 and a resolution of 0.001, smoothing may use 0.099, and the decimation
  // has the rest.
  if (_Decimates) _MaxReach -= resolution;

  _Plane = FindPlane();
}

HRESULT ZEOQDPolyWireSmootherTopExt::ReadEdges() {
  _Edges.clear();
  _RankOf.RemoveAll();
  for (ZEOCell* cell : _Body.GetCells(1)) {
    auto& edge = static_cast<ZEOEdge&>(*cell);
    const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
    // A single edge without a polyline or without one of its vertices makes the whole run fail.
    // Later steps use both without a test.
    if (!curve || !edge.GetStartVertex() || !edge.GetEndVertex()) return E_FAIL;
    ZEOListValZEOMathPoint points;
    curve->GetPoints(&points);
    SmoothedEdge& added = _Edges.emplace_back(SmoothedEdge{&edge});
    added.places.assign(points.begin(), points.end());
    // Points that are nearer to each other than the resolution would count as one.
    const double maxLength = std::max(options.maxBarLength.value_or(Unlimited), _Tolerance.GetResolution());
    // This adds the dividing points to places, so points must be copied from it afterwards.
    // Otherwise the two would differ in length.
    added.matches = PolyWireSmoothing::Subdivide(added.places, maxLength);
    added.points = added.places;
    _RankOf.Insert(&edge, static_cast<int>(_Edges.size()));
  }
  return S_OK;
}

void ZEOQDPolyWireSmootherTopExt::Smooth(SmoothedEdge& edge, const std::vector<double>& reaches) const {
  // Smoothing starts from the original places and not from the current points. Repeated calls
  // therefore do not add up their movements, and the reaches always count from the input.
  edge.points =
      PolyWireSmoothing::Smooth(edge.places, reaches, {10 * _Tolerance.ResolutionForLengthTest(), options.maxAngle});
}

// Of edges that coincide, only the one with the finest bars stays. Edges with a single bar coincided before, so all of
// them stay.
void ZEOQDPolyWireSmootherTopExt::FindCommonCourses() {
  std::map<std::pair<unsigned int, unsigned int>, std::vector<int>> edgesBetween;
  for (int k = 0; k < std::ssize(_Edges); ++k) {
    // The choice of the last round is dropped, since the points may have changed and the edges may
    // no longer coincide.
    _Edges[k].keptEdge = -1;
    const SmoothedEdge& edge = _Edges[k];
    // The tags are ordered, so the direction of an edge does not matter: one from 7 to 3 and one
    // from 3 to 7 are both filed under 3 and 7.
    const auto [low, high] = std::minmax({edge.edge->GetStartVertex()->GetTag(), edge.edge->GetEndVertex()->GetTag()});
    edgesBetween[{low, high}].push_back(k);
  }
  // For the same course, finer bars give a smaller sum of squares: a length of 10 gives 50 in two
  // equal bars, and 20 in five. On a tie, more points win and then the lower tag, so the order
  // does not depend on chance.
  const auto rate = [&](int k) {
    const Polyline& points = _Edges[k].points;
    double sum = 0;
    for (std::size_t i = 1; i < points.size(); ++i) sum += points[i].SquareDistanceTo(points[i - 1]);
    return std::tuple(sum, -static_cast<int>(points.size()), _Edges[k].edge->GetTag());
  };
  int nbRemoved = 0;
  for (auto& [ends, edges] : edgesBetween) {
    if (edges.size() < 2) continue;
    std::ranges::sort(edges, {}, rate);
    for (std::size_t k = 1; k < edges.size(); ++k) {
      SmoothedEdge& edge = _Edges[edges[k]];
      for (std::size_t better = 0; better < k && edge.keptEdge < 0; ++better) {
        const SmoothedEdge& other = _Edges[edges[better]];
        // An edge that is itself removed cannot replace another, so keptEdge always leads to an
        // edge that stays and never to a chain. Two edges without inner points are not compared.
        if (other.keptEdge >= 0 || !(edge.IsSmoothed() || other.IsSmoothed())) continue;
        const Matches course =
            PolyWireSmoothing::FindCommonCourse(edge.points, other.points, _Tolerance.ResolutionForLengthTest());
        // An empty course means that the two do not coincide. The first match in order of rating
        // ends the search.
        if (!course.empty()) edge.keptEdge = edges[better];
      }
      nbRemoved += edge.keptEdge >= 0;
    }
  }
  if (nbRemoved == 0) return;
  ZEOKVXOutput::GetOut() << "WARNING: two edges are in confusion after the smoothing. Removing one of them. "
                         << nbRemoved << " times.\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The body

// Returns the input body if there is nothing to smooth.
ZEOBody* ZEOQDPolyWireSmootherTopExt::BuildBody(ZEOQDPolyWorkingObjects& working) {
  bool isChanged = false;
  for (SmoothedEdge& edge : _Edges) {
    edge.image = edge.edge;
    edge.matchesOfImage = edge.matches;
    // This must come before the continue below, as a removed edge changes the body too.
    isChanged = isChanged || edge.IsSmoothed();
    if (!edge.IsSmoothed() || edge.keptEdge >= 0) continue;
    ZEOListValZEOMathPoint points;
    for (const ZEOMathPoint& point : edge.points) points.Append(point);
    edge.image = _ToolKit.CreateEdgeThroughPoints(*edge.edge, points);
  }
  // A second loop is needed because the kept edge may come later in the list than the one it
  // replaces, and its image has to exist first.
  for (SmoothedEdge& edge : _Edges) {
    if (edge.keptEdge < 0) continue;
    const SmoothedEdge& kept = _Edges[edge.keptEdge];
    edge.image = kept.image;
    const Matches course =
        PolyWireSmoothing::FindCommonCourse(edge.points, kept.points, _Tolerance.ResolutionForLengthTest());
    // The two steps are chained: if input point 2 is at place 4, and place 4 lies on point 5 of
    // the kept edge, then 2 is matched with 5.
    edge.matchesOfImage = PolyWireSmoothing::Join(edge.matches, course);
  }

  _WireImages.RemoveAll();
  // An edge is removed only if it or its partner was smoothed, so isChanged also covers each
  // removal. Otherwise the input body and its wires are their own images.
  ZEOBody* body = isChanged ? working.Add(_PolyFactory.CreateBody()) : &_Body;
  for (ZEODomain* domain : _Body.GetDomains(1)) {
    auto& wire = static_cast<ZEOWire&>(*domain);
    _WireImages.Insert(&wire, isChanged ? BuildWire(wire, *body, working) : &wire);
  }
  return body;
}

// If one of its edges was removed, the wire may have several pieces. Its image is the first of them.
ZEOWire* ZEOQDPolyWireSmootherTopExt::BuildWire(ZEOWire& wire, ZEOBody& body, ZEOQDPolyWorkingObjects& working) {
  bool isChanged = false;
  ZEOQDPolyOrientedCells edges;
  for (const auto& [cell, orientation] : wire.GetOrientedCells()) {
    const SmoothedEdge& edge = _Edges[_RankOf.Get(cell) - 1];
    isChanged = isChanged || edge.image != cell;
    // The replacement is not put in the place of a removed edge. It is already used by the wire to
    // which the kept edge belongs.
    if (edge.keptEdge < 0) edges.Append(*edge.image, orientation);
  }
  // All edges of the wire were removed. It adds nothing to the body, and its image is null.
  if (edges.Size() == 0) return nullptr;
  // A missing edge can leave a gap, so the remaining ones are arranged into wires anew.
  if (edges.Size() < wire.GetNbEdges()) {
    ZEOListPtrZEODomain pieces;
    working.Add(_ToolKit.CreateBodyFromListOfCells(edges, &pieces));
    for (ZEODomain* piece : pieces) body.AddDomain(*piece);
    return pieces.Size() > 0 ? static_cast<ZEOWire*>(pieces[1]) : nullptr;
  }
  // A wire whose edges are all their own images goes into the new body itself, without a copy.
  ZEOWire* image = isChanged ? _PolyFactory.CreateWire() : &wire;
  for (int k = 1; isChanged && k <= edges.Size(); ++k) image->AddCell(*edges.cells[k], edges.orientations[k]);
  body.AddDomain(*image);
  return image;
}

HRESULT ZEOQDPolyWireSmootherTopExt::Decimate(ZEOBody*& body, ZEOQDPolyWorkingObjects& working) {
  ZEOQDPolySubOperator optimize(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, body);
  });
  // S_FALSE is not negative, so the caller goes on with the body as it was before thinning.
  if (!optimize) return S_FALSE;
  if (options.mapsGeometry) optimize->EnableGeometryMapping();
  if (RunSubOperator(optimize, 50, 70) < 0) return E_FAIL;
  for (SmoothedEdge& edge : _Edges) {
    ZEORawCollint before, after;
    // The optimizer worked on the smoothed body, so it is asked for the current image and not for
    // the input edge. A removed edge asks with the image of its kept one, and gets the same
    // answer.
    edge.image = static_cast<ZEOEdge*>(optimize->ReadImage(*edge.image, &before, &after));
    // There are no ranks if the edge lost no points or the mapping is off. The matches so far
    // remain in force.
    if (before.Size() == 0) continue;
    Matches decimation;
    for (int k = 1; k <= before.Size(); ++k) decimation.emplace_back(before[k], after[k]);
    edge.matchesOfImage = PolyWireSmoothing::Join(edge.matchesOfImage, decimation);
  }
  for (ZEODomain* domain : _Body.GetDomains(1)) {
    // Wires without an image have lost all their edges, and are left out.
    if (ZEOWire* image = GetWireImage(static_cast<ZEOWire&>(*domain))) {
      _WireImages.Set(domain, optimize->ReadImage(*image));
    }
  }
  // If nothing was thinned, the optimizer returns the body it was given. It must not be taken over
  // a second time.
  if (optimize.GetResult() != body) body = working.Add(optimize.TakeResult());
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Crossings

// Finds edges that are divided by the projection onto the plane, or have a part in common there.
HRESULT ZEOQDPolyWireSmootherTopExt::FindCrossingEdges(ZEOBody& body, std::vector<int>& crossing) {
  ZEOQDPolySubOperator project(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarProjectionTopOper(&_PolyFactory, topData, &body, *_Plane);
  });
  if (!project) return S_FALSE;
  project->SetOptimizerMode(0);
  project->EnableEventsCounter();
  project->SetNonTolerantMode(1);
  // Unlike after the decimation, any result other than S_OK is a failure here, as the validity of
  // the body depends on this check.
  if (RunSubOperator(project, 70, 95) != S_OK) {
    PolyWireCapture(&body, "2_failingProjectionSmoother.poly", GetSoftwareConfiguration());
    ZEOKVXOutput::GetOut() << "ERROR : The planar projection FAILED while checking the result validity.\n";
    return E_FAIL;
  }
  // Without a split or a merge, no edge can have more than one piece, and the count below is
  // spared.
  if (project->GetNbMergedEdges() + project->GetNbSplitEdges() == 0) return S_OK;
  PolyWireCapture(&body, "2_IntersectedSmoother.poly", GetSoftwareConfiguration());
  PolyWireCapture(project.GetResult(), "2_ProjectedIntersectedSmoother.poly", GetSoftwareConfiguration());

  ZEOMapOfPtrToInt nbPieces;
  for (ZEOCell* piece : project.GetResult()->GetCells(1)) {
    ZEOListPtrZEOEdge sources;
    ZEORawCollint orientations;
    project->RetrieveSourceEdgesFromImage(static_cast<ZEOEdge*>(piece), sources, orientations);
    for (const ZEOEdge* source : sources) {
      // A source of a shared piece counts 2 at once, so a common part is enough to exceed 1. An
      // edge cut in two reaches 1 + 1 = 2, and an untouched one stays at 1.
      nbPieces.Set(source, nbPieces.Get(source) + (sources.Size() > 1 ? 2 : 1));
    }
  }
  for (int k = 0; k < std::ssize(_Edges); ++k) {
    // A removed edge has the same image as the one that replaces it, so both are listed and both
    // are set back.
    if (nbPieces.Get(_Edges[k].image) > 1) crossing.push_back(k);
  }
  return S_OK;
}

// At first, edges that cross stay on their side of each other. Then they move less and less, and in the end not at all.
// Returns false if nothing can be reduced any more.
bool ZEOQDPolyWireSmootherTopExt::SmoothLess(const std::vector<int>& crossing) {
  // The fourth setback puts an edge back on its original places.
  constexpr int MaxSetbacks = 4;
  const auto hasMoved = [&](int k) {
    const auto isNear = [&](const ZEOMathPoint& place, const ZEOMathPoint& point) {
      return place.DistanceTo(point) <= _Tolerance.EpsgForLengthTest();
    };
    return !std::ranges::equal(_Edges[k].places, _Edges[k].points, isNear);
  };
  // If all of these edges are still at their places, less smoothing cannot separate them.
  if (std::ranges::none_of(crossing, hasMoved)) return false;  // they cross in the input
  std::vector<Polyline> lines;
  for (const int k : crossing) {
    Polyline& line = lines.emplace_back(_Edges[k].places);
    // The point is both source and target, so a copy is passed as the source.
    for (ZEOMathPoint& point : line) _Plane->Project(ZEOMathPoint(point), point);
  }
  // Clearances are measured between the original places in the plane, where the crossings were
  // found, and only among the edges that cross.
  const std::vector<std::vector<double>> clearances = PolyWireSmoothing::GetClearances(lines, _MaxReach);
  bool isAnyLeft = false;
  for (std::size_t k = 0; k < crossing.size(); ++k) {
    SmoothedEdge& edge = _Edges[crossing[k]];
    // Edges without inner points, or with no setbacks left, stay as they are. The others can still
    // give way to them.
    if (!edge.IsSmoothed() || edge.nbSetbacks == MaxSetbacks) continue;
    isAnyLeft = true;
    // The share is 1 at the first setback, then 1/2 and 1/4. At the fourth it is not used, because
    // the points return to their places.
    const double share = std::ldexp(1.0, -edge.nbSetbacks);
    std::vector<double> reaches = clearances[k];
    for (double& reach : reaches) reach *= share;
    ++edge.nbSetbacks;
    if (edge.nbSetbacks == MaxSetbacks) {
      edge.points = edge.places;
    } else {
      Smooth(edge, reaches);
    }
  }
  // This is also true if the last edges were just put back, so the caller checks that state once
  // more.
  return isAnyLeft;
}

// ---------------------------------------------------------------------------------------------------------------------
// Images of the edges

void ZEOQDPolyWireSmootherTopExt::ReportEdges() {
  if (!GetWorkingJournal()) return;
  ZEOMapOfPtrToInt nbEdgesAt;
  for (const SmoothedEdge& edge : _Edges) {
    // The edges that stay are counted completely before the ends of removed ones are looked at. A
    // closed edge counts twice at its vertex, which is therefore not taken for a free end.
    if (edge.keptEdge >= 0) continue;
    for (const ZEOVertex* end : {edge.edge->GetStartVertex(), edge.edge->GetEndVertex()}) {
      nbEdgesAt.Set(end, nbEdgesAt.Get(end) + 1);
    }
    if (edge.image != edge.edge) Report(ZEOKVXJournal::Modification, {edge.edge}, {edge.image});
  }
  // If an edge is removed, its neighbour may have a free end.
  ZEOListPtrZEOGeometry removed;
  for (const SmoothedEdge& edge : _Edges) {
    if (edge.keptEdge < 0) continue;
    for (ZEOVertex* end : {edge.edge->GetStartVertex(), edge.edge->GetEndVertex()}) {
      // If two edges join vertices 3 and 7 and a third one ends at 3, removing one of the two
      // leaves 2 edges at 3 and 1 at 7. Only 7 is reported, as an end that was not free before.
      if (nbEdgesAt.Get(end) == 1) Report(ZEOKVXJournal::Creation, {edge.edge}, {end});
    }
    removed.Append(edge.edge);
  }
  ReportDeletion(removed);
}

// Prints the matches for developers if two variables of the environment request it. Long lists are left out.
void ZEOQDPolyWireSmootherTopExt::TraceMatches(const char* stage) const {
  if (!options.mapsGeometry || !ZEOQDPolyVariables::Skeleton_ActivateDbg) return;
  if (!ZEOQDPolyVariables::Skeleton_ActivateDbgMapping) return;
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << stage << "Dumping of geometry mapping:\n";
  for (const SmoothedEdge& edge : _Edges) {
    out << " * Edge(" << edge.edge->GetTag() << ") : ";
    if (edge.image == edge.edge) {
      out << "Unmodified edge !\n";
      continue;
    }
    out << (edge.keptEdge >= 0 ? "Removed edge !newEdge(" : "newEdge(") << edge.image->GetTag() << "):\n";
    if (edge.matchesOfImage.size() > 4) continue;
    out << " *   INPUT -> OUTPUT\n";
    for (const auto& [before, after] : edge.matchesOfImage) out << " *   " << before << " -> " << after << "\n";
  }
}

ZEOEdge* ZEOQDPolyWireSmootherTopExt::GetEdgeImage(const ZEOEdge& edge, ZEORawCollint* inputRanks,
                                                   ZEORawCollint* outputRanks) const {
  const int rank = _RankOf.Get(&edge);
  // The lists are cleared before the edge is looked up, so a caller never keeps ranks of an
  // earlier query. They stay empty if the mapping is off.
  if (inputRanks) inputRanks->RemoveAll();
  if (outputRanks) outputRanks->RemoveAll();
  // Null means that the edge is not one of the input. A removed edge gives the edge that replaces
  // it.
  if (rank == 0) return nullptr;
  const SmoothedEdge& smoothed = _Edges[rank - 1];
  if (options.mapsGeometry && inputRanks) *inputRanks = smoothed.GetRanks(&Matches::value_type::first);
  if (options.mapsGeometry && outputRanks) *outputRanks = smoothed.GetRanks(&Matches::value_type::second);
  return smoothed.image;
}

ZEOWire* ZEOQDPolyWireSmootherTopExt::GetWireImage(const ZEOWire& wire) const {
  // The result is null for an unknown wire and also for one that has lost all its edges.
  ZEOWire* image = nullptr;
  _WireImages.Locate(&wire, image);
  return image;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dumps

void ZEOQDPolyWireSmootherTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  if (record.Optional("ChordalDeviationSet", options.chordalDeviation)) {
    record.Length("ChordalDeviation", *options.chordalDeviation);
  }
  if (record.Optional("SubdivideInput", options.maxBarLength)) {
    record.Length("MaxInputBarLength", *options.maxBarLength);
    record.Require(*options.maxBarLength > GetLeastBarLength());
  }
  record.Boolean("DecimateInput", options.decimates);
  record.Boolean("EdgeGeoMappingActivated", options.mapsGeometry);
  if (record.Optional("MaxAngleSet", options.maxAngle, 2)) record.Double("MaxAngle", *options.maxAngle, 2);
  record.Boolean("InputBodyDeclaredAsPlanar", _IsDeclaredPlanar, 4);
  if (record.Optional("InputPlaneSetByCaller", _GivenPlane, 4)) {
    record.Plane("InputMathPlane", *_GivenPlane, 4);
  }
}

void ZEOQDPolyWireSmootherTopExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyOperTopExt::WriteOutputExt(stream);
  // CompareMatches reads these items back, so both must keep the same names and the same order.
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  record.Header();
  record.Boolean("RefWithGeoMapping", options.mapsGeometry);
  if (!options.mapsGeometry) return;
  int nbEdges = static_cast<int>(_Edges.size());
  record.Count("RefNbInputEdges", nbEdges);
  for (const SmoothedEdge& edge : _Edges) {
    int tag = static_cast<int>(edge.edge->GetTag()), nbRanks = static_cast<int>(edge.matchesOfImage.size());
    ZEORawCollint before = edge.GetRanks(&Matches::value_type::first);
    ZEORawCollint after = edge.GetRanks(&Matches::value_type::second);
    record.Long("InputEdgeTag", tag);
    record.Long("NbMappedIdx", nbRanks);
    record.Longs("EdgeInputIdx", nbRanks, before);
    record.Longs("EdgeOutputIdx", nbRanks, after);
  }
}

unsigned char ZEOQDPolyWireSmootherTopExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report,
                                                             int version) {
  // The comparison of the base class comes first because its part precedes the matches in the
  // stream. Its result is kept and combined afterwards, so that differences in the matches are
  // reported as well.
  const bool isSame = ZEOQDPolyOperTopExt::ValidateOutputExt(reference, report, version);
  return (version < 3 || CompareMatches(reference, report, static_cast<short>(version))) && isSame;
}

// Compares the matches with those of the recorded run, if both runs have any.
bool ZEOQDPolyWireSmootherTopExt::CompareMatches(ZEOKVXStream& reference, ZEOKVXOutput& report, short version) {
  const ZEOKVXTQBScaleManager scaling;
  ZEOQDPolyRecord record(reference, version, scaling);
  record.Header();
  unsigned char isMapped = 0;
  record.Boolean("RefWithGeoMapping", isMapped);
  int nbEdges = 0;
  if (isMapped) record.Count("RefNbInputEdges", nbEdges);
  std::map<int, std::pair<ZEORawCollint, ZEORawCollint>> recorded;
  // The count comes from the stream, so the loop also stops as soon as the record is no longer
  // sound.
  for (int k = 0; k < nbEdges && record.IsSound(); ++k) {
    int tag = 0, nbRanks = 0;
    record.Long("InputEdgeTag", tag);
    if (tag <= 0) continue;
    auto& [before, after] = recorded[tag];
    record.Long("NbMappedIdx", nbRanks);
    record.Longs("EdgeInputIdx", nbRanks, before);
    record.Longs("EdgeOutputIdx", nbRanks, after);
  }
  if (!record.Close()) return false;
  // If only one of the runs has a mapping, that is no difference.
  if (!isMapped || !options.mapsGeometry) return true;

  ZEOMapOfPtrToInt isInResult;
  // Without a result the list is empty, and each edge is reported as mapped to one that is not in
  // the body.
  for (const ZEOCell* cell : GetResult() ? GetResult()->GetCells(1) : ZEOListPtrZEOCell()) isInResult.Insert(cell, 1);
  bool isSame = true;
  const auto complain = [&](const SmoothedEdge& edge, const char* difference) {
    report << "ERROR: the inputEdge(" << edge.edge->GetTag() << difference;
    isSame = false;
  };
  for (const SmoothedEdge& edge : _Edges) {
    const auto found = recorded.find(static_cast<int>(edge.edge->GetTag()));
    const ZEORawCollint after = edge.GetRanks(&Matches::value_type::second);
    if (found == recorded.end()) {
      complain(edge, ") in the result mapping is not in the reference mapping.\n");
    } else if (found->second.first != edge.GetRanks(&Matches::value_type::first) || found->second.second != after) {
      complain(edge, ") has a different mapping than in the reference.\n");
    }
    if (!isInResult.Get(edge.image)) {
      complain(edge, ") is mapped to an edge which is not in the result body.\n");
      continue;
    }
    std::vector<char> isMapped(edge.image->GetPolyCurve()->GetNbPoints(), 0);
    // Each point of the image must be matched by some input point. If an image has 4 points and
    // the ranks are 1, 2 and 4, the entry of the third stays 0 and is reported.
    for (const int rank : after) isMapped[rank - 1] = 1;
    if (std::ranges::find(isMapped, 0) == isMapped.end()) continue;
    report << "ERROR: the resulting Edge(" << edge.image->GetTag() << ") has at least one micro-point not mapped.\n";
    isSame = false;
  }
  return isSame;
}

void ZEOQDPolyWireSmootherTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  DumpWires(out, "#     ZEOQDPolyWireSmoother    ");
  if (options.chordalDeviation) out << "  * ChordalDeviation " << *options.chordalDeviation << "\n";
  if (options.maxAngle) out << "  * MaxAngle stopping criterion. MaxAngle = " << *options.maxAngle << "\n";
  if (options.maxBarLength) {
    out << "  * Subdivision of the input activated. Max bar length=" << *options.maxBarLength << "\n";
  }
  if (options.decimates) out << "  * Decimation of the output activated.\n";
  if (options.mapsGeometry) out << "  * Geometry mapping activated.\n";
  out << "# -----------------------------\n\n";
}

void ZEOQDPolyWireSmootherTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  const ZEOBody* result = GetResult();
  if (!result) return;
  ZEOQDPolyDumpResult(out, "ZEOQDPolyWireSmootherTopOper", *result);
  out << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyWireSmootherTopOper)

using Oper = ZEOQDPolyWireSmootherTopOper;

void Oper::SetChordalDeviation(double deviation) { GetExtension().options.chordalDeviation = deviation; }
void Oper::SetMaxAngleStopCriterion(double angle) {
  // A negative angle is ignored, and an earlier setting stays in force.
  if (angle >= 0) GetExtension().options.maxAngle = angle;
}
void Oper::EnableInputSubdivision(double maxBarLength) {
  if (maxBarLength > GetExtension().GetLeastBarLength()) {
    GetExtension().options.maxBarLength = maxBarLength;
  } else {
    ZEOKVXOutput::GetOut()
        << "WARNING: MaxBarLength set for the input subdivision is too small, deactivate the subdivision.\n";
  }
}
void Oper::EnableOutputDecimation() { GetExtension().options.decimates = 1; }
void Oper::SetRefMathPlane(const ZEOMathPlane& plane) { GetExtension().SetRefMathPlane(plane); }
void Oper::EnableGeometryMapping() { GetExtension().options.mapsGeometry = 1; }

ZEOEdge* Oper::GetEdgeImage(ZEOEdge& edge, ZEORawCollint* inputRanks, ZEORawCollint* outputRanks) const {
  return GetExtension().GetEdgeImage(edge, inputRanks, outputRanks);
}
ZEOWire* Oper::GetWireImage(ZEOWire& wire) const { return GetExtension().GetWireImage(wire); }

Oper* ZEOCreatePolyWireSmootherTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                       unsigned char declaredPlanar) {
  // A body that is no valid operand gives null, and the functions below pass this on to their
  // callers.
  if (!ZEOQDPolyWireSmootherTopExt::IsOperand(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body, declaredPlanar);
}
ZEOPolyhedralWireSmoother* ZEOCreatePolyhedralWireSmoother(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                           unsigned char declaredPlanar) {
  return ZEOCreatePolyWireSmootherTopOper(factory, topData, body, declaredPlanar);
}
ZEOPolyhedralWireSmoother* ZEOCreatePlanarPolyWireSmoother(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body) {
  return ZEOCreatePolyWireSmootherTopOper(factory, topData, body, 1);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyWireSmoother(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The body is not declared planar here, because that flag is one of the items in DescribeRecord.
  return loader.Finish(ZEOCreatePolyWireSmootherTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                        loader.GetChangedInput<ZEOBody>(1), 0));
}
