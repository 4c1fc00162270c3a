// Creates planes at both ends of each run of a border wire along faces to keep.

#include <algorithm>

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyTrimVolumeCutters.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyTrimShellsTopOper.h"

using Cutters = ZEOQDPolyTrimVolumeCutters;

void Cutters::CreatePlanarBodiesCuttingShellBoundaryFromRef(const Wire& wire) {
  const double minLength = _Options.minLength + _Tolerance.EpsgForLengthTest();
  const std::vector<Run> runs =
      _Options.hasMinLength ? wire.MergeNearbyPartsOfBoundaryFromRef(minLength) : wire.FindRuns(Wire::Kind::Keep);
  if (runs.empty()) ++_NbWiresWithoutRun;
  if (runs.empty() || wire.IsWhole(runs)) return;

  if (_Options.hasDraftAngle) {
    const std::vector<RunEndPlane> starts = CreateCuttingBodiesFromVertices(wire, runs, -1);
    const std::vector<RunEndPlane> ends = CreateCuttingBodiesFromVertices(wire, runs, 1);
    for (std::size_t run = 0; run < runs.size(); ++run) CloseGap(run == 0 ? ends.back() : ends[run - 1], starts[run]);
  }
  if (_Options.isFull) CreateAdditionalCuttingBodies(wire, runs);
}

// The data that is passed on from run to run while their ends in one sense of the wire are measured.
struct Cutters::RunEndPass {
  int sense;
  bool beganOnRunSide = false;
  bool isReentrant = false;
};

// Returns one plane for each run, without a body if nothing has to be cut.
std::vector<Cutters::RunEndPlane> Cutters::CreateCuttingBodiesFromVertices(const Wire& wire,
                                                                           const std::vector<Run>& runs, int sense) {
  std::vector<RunEndPlane> planes;
  RunEndPass pass{sense};
  for (int run = 0; run < std::ssize(runs); ++run) {
    const ZEOMathPoint& vertex = wire.GetVertex(sense > 0 ? runs[run].GetEnd() : runs[run].first);
    const ZEOMathVector across = GetRunDirection(wire, runs[run], sense) ^ _Options.draftDirection;
    RunEndPlane& added = planes.emplace_back();
    added.plane = MakeDraftPlane(vertex, ZEOMathDirection(_Options.draftSide * across), sense, _Options.draftAngle);
    const double width = MeasureRunEnd(wire, runs, run, added.plane, pass);
    if (width > 0) added.body = CreateWall(added.plane, -10 * GetMargin(), 1.2 * width);
    if (!added.body) pass.isReentrant = false;
    added.isReentrant = pass.isReentrant;
  }
  return planes;
}

// Returns the direction of the wire at this end of the run, or at the nearest edge of the run that isn't parallel to
// the draft direction.
ZEOMathVector Cutters::GetRunDirection(const Wire& wire, const Run& run, int sense) const {
  for (int k = 0; k < run.count; ++k) {
    const Wire::Edge& edge = wire.GetEdge(sense > 0 ? run.GetEnd() - 1 - k : run.first + k);
    ZEOCrvParam start, end;
    ZEOMathVector tangent;
    edge.edge->GetParams(start, end);
    if (!edge.edge->EvalTangent(sense == edge.orientation ? end : start, tangent)) continue;
    if (GetLevelPart(tangent).Norm() > _Tolerance.LargeEpsgForAngleTest()) return edge.orientation * tangent;
  }
  return {};
}

// Returns how far the plane has to reach. The wire leaves the run's side of the plane, to which the normal points, and
// comes back somewhere. Returns 0 if it doesn't come back.
double Cutters::MeasureRunEnd(const Wire& wire, const std::vector<Run>& runs, int run, const ZEOMathPlane& plane,
                              RunEndPass& pass) const {
  const double near = _Tolerance.ResolutionForLengthTest();
  const int nbRuns = static_cast<int>(runs.size());
  double width = 0;
  for (int k = 0; k < nbRuns; ++k) {
    const int gapBehind = pass.sense > 0 ? (run + k) % nbRuns : (run + 2 * nbRuns - 1 - k) % nbRuns;
    const Run gap = wire.GetGapBehind(runs, gapBehind);
    const std::vector<ZEOMathPoint> points =
        wire.GetPolyline(pass.sense > 0 ? gap.first : gap.GetEnd(), gap.count, pass.sense);
    const std::size_t first = k == 0 ? 1 : 0;  // the end of the run itself lies in the plane
    bool isOnRunSide = false;
    for (std::size_t i = first; i < points.size(); ++i) {
      const bool wasOnRunSide = isOnRunSide;
      // A gap that ends in the plane has come back.
      isOnRunSide = plane.GetSignedDistance(points[i]) > (i + 1 == points.size() ? -near : near);
      if (i == first) {
        pass.beganOnRunSide |= isOnRunSide;
      } else if (isOnRunSide != wasOnRunSide) {
        pass.isReentrant |= pass.beganOnRunSide;
        const double reach = GetReach(plane, points[i - 1], points[i]);
        if (isOnRunSide && reach > near) width = std::max(width, reach + GetMargin());
      }
    }
    if (isOnRunSide) break;
  }
  return width;
}

// If the planes at both ends of a gap meet, they become one bent body.
void Cutters::CloseGap(const RunEndPlane& before, const RunEndPlane& behind) {
  if (before.body && behind.body && !IsOnPlane(*behind.body, before.plane)) {
    ZEOQDPolySubOperator trim(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyTrimShellsTopOper(&_PolyFactory, topData, before.body, behind.body, -1, -1);
    });
    if (trim) trim->SetExtrapolationMode(1);
    TrySubOperator(trim, 0.0, 100.0);
    if (trim.GetResult()) {
      if (_Options.dropsClashes) return;
      AddCuttingBody(_CreatedBodies.Add(trim.TakeResult()), before.isReentrant || behind.isReentrant);
      return;
    }
  }
  for (const RunEndPlane* plane : {&before, &behind}) {
    AddCuttingBody(plane->body, plane->isReentrant);
  }
}

bool Cutters::IsOnPlane(const ZEOBody& wall, const ZEOMathPlane& plane) const {
  return std::ranges::all_of(wall.GetCells(0), [&](const ZEOCell* vertex) {
    ZEOMathPoint point;
    static_cast<const ZEOVertex*>(vertex)->GetPoint(point);
    return std::abs(plane.GetSignedDistance(point)) <= _Tolerance.ResolutionForLengthTest();
  });
}
