// Creates planes where a border wire, seen along the draft direction, turns back between two runs along faces to keep.
// The overhang behind them is removed.

#include <optional>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDPolyTrimVolumeCutters.h"

using Cutters = ZEOQDPolyTrimVolumeCutters;

void Cutters::CreateAdditionalCuttingBodies(const Wire& wire, const std::vector<Run>& runs) {
  const ReferenceWire reference(wire, _Options.minLength);
  for (int run = 0; run < std::ssize(runs); ++run) {
    const Run gap = wire.GetGapBehind(runs, run);
    const Run& next = runs[(run + 1) % runs.size()];
    CutOverhangs(wire.GetPath(gap.first, gap.count, 1), 1, GetRunDirection(wire, runs[run], 1), reference);
    CutOverhangs(wire.GetPath(gap.GetEnd(), gap.count, -1), -1, GetRunDirection(wire, next, -1), reference);
  }
}

void Cutters::CutOverhangs(const std::vector<Station>& path, int sense, const ZEOMathVector& runDirection,
                           const ReferenceWire& reference) {
  OverhangWalk walk(sense, _Options.hasReverseSlope ? 0 : 1);
  for (std::size_t i = 1; i + 1 < path.size(); ++i) {
    const Station& station = path[i];
    if (station.edge->kind == Wire::Kind::Minim) {
      walk.plane.reset();
      walk.steepness = 0;
      walk.face = nullptr;
      continue;
    }
    if (_Options.hasReverseSlope && station.edge->face != walk.face) {
      walk.sign = 0;
      if (walk.face) {
        walk.away = GetDirectionFrom(reference, station.GetPoint(), walk.away);
      } else {
        walk.away = ZEOMathDirection(runDirection ^ _Up);
      }
    }
    walk.face = station.edge->face;
    if (!MovePlane(walk, station) || station.isLast || GetTurn(*walk.plane, path, i) <= 0) continue;

    const ZEOMathPlane plane = *walk.plane;
    walk.plane.reset();
    const double near = _Tolerance.ResolutionForLengthTest();
    std::size_t back = i + 2;
    while (back < path.size() && (path[back].isFirst || plane.GetSignedDistance(path[back].GetPoint()) < -near)) ++back;
    if (back == path.size()) continue;
    const double reach = GetReach(plane, path[back - 1].GetPoint(), path[back].GetPoint());
    if (reach <= near) continue;
    AddCuttingBody(CreateWall(plane, -10 * GetMargin(), 1.2 * (reach + GetMargin())));
    if (path[back].edge->face != walk.face) {
      walk.face = path[back].edge->face;
      walk.sign = 0;
      walk.away = GetDirectionFrom(reference, path[back - 1].GetPoint(), walk.away);
    }
    i = back - 1;  // continues where the wire came back
  }
}

// Places the plane across the path at this point. Returns false if there is none: on level ground, no direction is
// better than another.
bool Cutters::MovePlane(OverhangWalk& walk, const Station& station) const {
  const double nothing = _Tolerance.EpsgForRelativeTest(), least = _Tolerance.LargeEpsgForAngleTest();
  const ZEOMathVector& normal = station.GetNormal();
  if (walk.sign == 0) walk.sign = normal * walk.away > least ? -1 : normal * walk.away < -least ? 1 : 0;

  ZEOMathVector along = _Up ^ (walk.sign * normal);
  if (!walk.plane && _Options.hasReverseSlope && along.SquareNorm() <= nothing * nothing) along = walk.away ^ _Up;
  const double steepness = along.SquareNorm();
  if (steepness <= nothing * nothing) {
    walk.steepness = 0;
    if (!station.isFirst) walk.plane.reset();
    return walk.plane.has_value();
  }
  // Where two faces meet, the steeper one counts, or the first one if both are equally steep.
  const bool isSteeper = steepness > walk.steepness + _Tolerance.LargeEpsgForRelativeTest();
  if (!station.isFirst || !walk.plane || isSteeper) {
    walk.plane = MakeDraftPlane(station.GetPoint(), ZEOMathDirection(_Up ^ along), walk.sense, _Options.fullDraftAngle);
  }
  walk.steepness = station.isLast ? steepness : 0;
  return true;
}

// Returns 1 if the path went through the plane and turns back behind it on the outer side, -1 if it comes from behind
// the plane and turns back on the inner side, and 0 otherwise.
int Cutters::GetTurn(const ZEOMathPlane& plane, const std::vector<Station>& path, std::size_t i) const {
  const ZEOMathPoint& before = path[path[i].isFirst ? i - 2 : i - 1].GetPoint();
  const ZEOMathPoint &point = path[i].GetPoint(), &next = path[i + 1].GetPoint();
  // A path along the plane doesn't turn back.
  const auto getSign = [&](double length) { return length < -_Tolerance.ResolutionForLengthTest() ? -1 : 1; };
  const int arrival = getSign((point - before) * plane.GetNormal());
  const int departure = getSign((next - point) * plane.GetNormal());
  const int outward = getSign((next - before) * plane.GetFirstDirection());
  return arrival == -departure && arrival == outward ? arrival : 0;
}

// Returns the direction, seen along the draft direction, from the nearest edge along faces to keep to the point.
ZEOMathVector Cutters::GetDirectionFrom(const ReferenceWire& reference, const ZEOMathPoint& point,
                                        const ZEOMathVector& otherwise) const {
  const ZEOMathVector way = point - reference.ProjectPointOnRefWire(point).foot, level = GetLevelPart(way);
  return level.Norm() > _Tolerance.LargeEpsgForRelativeTest() * way.Norm() ? ZEOMathDirection(level) : otherwise;
}
