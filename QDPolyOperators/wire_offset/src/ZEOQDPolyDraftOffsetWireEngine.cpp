/*
 * Computes how the points and bars of a wire move under a draft, and fits the ends of the
 * resulting chain to given targets. A point moves across the wire and along the plane's normal,
 * either by a length at an angle or, by height, until it reaches the plane.
 * PrepareLocalOffsetValues fills tables with one entry for each vertex rank; EvalPoint reads them
 * at fractional places, so it has to run later. Bar angles tilt the offset of whole bars, for
 * cones or for given directions. The chain functions keep joints and pieces matched by position.
 */
#include "ZEOQDPolyDraftOffsetWireEngine.h"

#include <algorithm>
#include <cmath>

#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOMathematics/ZEOTolerance.h"

namespace {

using Values = std::vector<double>;

// Fills in the unknown values along a wire: linear in length between known ones, on a closed wire all around it, and
// constant before the first and after the last known one.
void Complete(const std::vector<char>& isKnown, const Values& lengths, bool isClosed, Values& values) {
  // Pairs of length and value. They are sorted, as the search below needs, because the lengths
  // grow along the wire.
  std::vector<std::pair<double, double>> known;
  for (std::size_t k = 0; k < values.size(); ++k) {
    if (isKnown[k]) known.emplace_back(lengths[k], values[k]);
  }
  // The values that the caller filled in stay.
  if (known.empty()) return;
  // Repeats the last known value one lap earlier and the first one lap later, so that each gap has
  // two neighbours. On a wire of length 10 with 5 at 2 and 11 at 8, this adds 11 at -2 and 5 at
  // 12; the vertices at 0 and 10 then both get 8.
  if (isClosed) {
    const auto first = known.front(), last = known.back();
    known.insert(known.begin(), {last.first - lengths.back(), last.second});
    known.emplace_back(first.first + lengths.back(), first.second);
  }
  for (std::size_t k = 0; k < values.size(); ++k) {
    if (isKnown[k]) continue;
    // Finds the first known place strictly behind this one, so the divisor below is above zero.
    const auto behind = std::ranges::upper_bound(known, lengths[k], {}, &std::pair<double, double>::first);
    if (behind == known.begin() || behind == known.end()) {
      values[k] = behind == known.end() ? known.back().second : behind->second;
    } else {
      const auto& [from, start] = *std::prev(behind);
      values[k] = std::lerp(start, behind->second, (lengths[k] - from) / (behind->first - from));
    }
  }
}

// `place` counts vertices and must not be negative: with values 10, 20 and 40, place 1.25 gives
// 25. From the last vertex on, the last value holds.
double Interpolate(const Values& values, double place) {
  const auto last = values.size() - 1;
  const auto before = std::min(static_cast<std::size_t>(place), last);
  return std::lerp(values[before], values[std::min(before + 1, last)], place - static_cast<double>(before));
}

ZEOMathPoint GetPosition(const ZEOVertex& vertex) {
  ZEOMathPoint point;
  vertex.GetPoint(point);
  return point;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// How points move

// A draft perpendicular to the normal never reaches the plane, and has no cones. Then this fails.
HRESULT ZEOQDPolyDraftOffsetWireEngine::PrepareLocalOffsetValues() {
  const ZEOWire& wire = *_Wires[1];
  const int count = wire.GetNbEdges();
  Values lengths(1);
  for (int rank = 1; rank <= count; ++rank) lengths.push_back(lengths.back() + wire.GetEdge(rank)->GetLength());

  const auto read = [&](const auto& local, double all, Values& values) {
    std::vector<char> isKnown(count + 1);
    values.assign(count + 1, all);
    for (int rank = 0; rank <= count; ++rank) {
      const auto found = local.find(wire.GetVertex(rank));
      // Without local values each vertex counts as known, so Complete leaves the general value
      // alone.
      isKnown[rank] = local.empty() || found != local.end();
      if (found != local.end()) values[rank] = found->second;
    }
    Complete(isKnown, lengths, wire.IsClosed(), values);
    return isKnown;
  };
  std::vector<char> isKnown = read(_Draft.angles, _Draft.angle, _Angles);
  const std::vector<char> hasLength = read(_Draft.lengths, _Draft.length.value_or(0), _Lengths);
  for (const double angle : _Angles) {
    const bool isSteep = std::abs(angle - ZEOPIBY2) > _Tolerance.EpsgForAngleTest();
    if (!isSteep && (_Draft.IsByHeight() || _Draft.coneEnvelope)) return E_FAIL;
  }
  // The movement tables stay empty here, which tells EvalPoint to work from angles and lengths.
  if (!_Draft.planarInterpolation || (_Draft.angles.empty() && _Draft.lengths.empty())) return S_OK;

  for (int rank = 0; rank <= count; ++rank) {
    // By height, EvalMotion ignores the length, so a local length doesn't make the movement known.
    isKnown[rank] = isKnown[rank] || (!_Draft.IsByHeight() && hasLength[rank]);
    // Also evaluated where nothing is known, to keep the tables aligned with the ranks. Complete
    // overwrites these entries.
    const Motion motion = EvalMotion(_Angles[rank], _Lengths[rank], GetHeight(GetPosition(*wire.GetVertex(rank))));
    _Across.push_back(motion.across);
    _Along.push_back(motion.along);
  }
  Complete(isKnown, lengths, wire.IsClosed(), _Across);
  Complete(isKnown, lengths, wire.IsClosed(), _Along);
  return S_OK;
}

// By length, the angle splits the way: length 10 goes 10 across at 90 degrees, and 10 against the
// normal at 0 degrees. By height, `length` plays no part: the point returns to the plane and moves
// across in proportion to its distance from it.
ZEOQDPolyDraftOffsetWireEngine::Motion ZEOQDPolyDraftOffsetWireEngine::EvalMotion(double angle, double length,
                                                                                  double height) const {
  if (!_Draft.IsByHeight()) return {length * std::sin(angle), -length * std::cos(angle)};
  return {std::abs(height) > _Tolerance.ResolutionForLengthTest() ? std::abs(height) * GetSlope(angle) : 0, -height};
}

// With planar interpolation, the movement of the vertices is interpolated for the points between them. By height, it
// still grows with the height.
ZEOQDPolyOffsetWirePoint ZEOQDPolyDraftOffsetWireEngine::EvalPoint(double place, const ZEOMathPoint& point) const {
  const double height = GetHeight(point);
  Motion motion = EvalMotion(Interpolate(_Angles, place), Interpolate(_Lengths, place), height);
  // Interpolated movements lie on a straight line, interpolated angles on a curve. Between length
  // 2 at 0 degrees and at 90 degrees, the middle moves by (1, -1) here, but an angle of 45 degrees
  // would give (1.41, -1.41).
  if (!_Across.empty()) {
    const double across = Interpolate(_Across, place), along = Interpolate(_Along, place);
    // By height, the tables only supply the ratio, which the point's own height scales: 3 across
    // at -6 along becomes 2 across at height 4.
    if (!_Draft.IsByHeight())
      motion = {across, along};
    else
      motion.across = std::abs(along) < _Tolerance.ResolutionForLengthTest() ? 0 : std::abs(height / along) * across;
  }
  return {Project(point), motion.across, height + motion.along, _Draft.IsByHeight() ? 0 : motion.along};
}

// By height, nothing moves where the wire crosses the plane.
double ZEOQDPolyDraftOffsetWireEngine::FindBend(const ZEOMathPoint& from, const ZEOMathPoint& to) const {
  // The movement across depends on the distance from the plane, so it has a kink where a bar
  // passes through. Returns the share of the way to that place, such as 0.75 from height 3 to -1.
  // A real crossing is never at 0, so 0 can mean that there is none.
  const double start = GetHeight(from), end = GetHeight(to);
  const double least = _Tolerance.ResolutionForLengthTest();
  if (!_Draft.IsByHeight() || start * end >= 0 || std::min(std::abs(start), std::abs(end)) <= least) return 0;
  return start / (start - end);
}

// ---------------------------------------------------------------------------------------------------------------------
// How bars move

// On a bar that rises or falls, the common tangent of the cones touches them beside the bar's normal.
void ZEOQDPolyDraftOffsetWireEngine::SetBarAngles(const std::vector<ZEOPolyBar2D*>& bars) const {
  if (!_Draft.directions.empty()) {
    SetDirectionAngles(bars);
  } else if (HasConeAngles()) {
    for (const ZEOPolyBar2D* bar : bars) {
      Source& source = GetSource(*bar);
      const double rise = source.end.height - source.start.height,
                   length = source.start.place.DistanceTo(source.end.place);
      if (std::abs(rise) <= _Tolerance.LargeEpsgForLengthTest()) continue;
      // The offsets at the two ends differ by rise times slope, and this over the length is the
      // sine of the tilt: rise 2, slope 0.5 and length 4 give about 14.5 degrees. On a steeper bar
      // one circle contains the other and has no common tangent with it; the clamp then gives 90
      // degrees.
      source.angle = std::asin(std::clamp(rise * GetSlope(_Draft.angle) / length, -1.0, 1.0));
    }
  }
}

// The angles at both ends of an edge are interpolated along it.
void ZEOQDPolyDraftOffsetWireEngine::SetDirectionAngles(const std::vector<ZEOPolyBar2D*>& bars) const {
  const auto getAngle = [&](const Source& source, const ZEOVertex* vertex) -> std::optional<double> {
    const auto found = _Draft.directions.find(vertex);
    if (found == _Draft.directions.end()) return {};
    const ZEOMathVector2D normal = (source.end.place - source.start.place).GetLeftNormal();
    // Measured from the bar's normal on the offset side. The limit of 90 degrees keeps the offset
    // from going to the other side of the bar.
    const double angle = (_Options.side == 1 ? normal : -normal).GetAngleTo(found->second);
    return std::clamp(angle, -ZEOPIBY2, ZEOPIBY2);
  };
  // Takes the bars of one edge at a time, so they must come in the order of the wire.
  for (auto first = bars.begin(); first != bars.end();) {
    const ZEOCell* edge = GetSource(**first).cell;
    const auto end = std::find_if(first, bars.end(), [edge](auto* bar) { return GetSource(*bar).cell != edge; });
    const Source &start = GetSource(**first), &last = GetSource(**std::prev(end));
    auto from = getAngle(start, start.GetVertexBefore()), to = getAngle(last, last.GetVertexBehind());
    // One known end counts for the whole edge. With none, both stay empty and the bars keep their
    // angles.
    if (!from) from = to;
    if (!to) to = from;
    double length = 0, done = 0;
    const auto getLength = [](const Source& bar) { return bar.start.place.DistanceTo(bar.end.place); };
    for (auto bar = first; bar != end; ++bar) length += getLength(GetSource(**bar));
    for (auto bar = first; from && bar != end; ++bar) {
      Source& source = GetSource(**bar);
      const double share = (done + 0.5 * getLength(source)) / length;
      // The outer bars take the exact angles of their vertices, the others the one at their
      // middle. Bars of 2, 4 and 2 between 0 and 40 degrees get 0, 20 and 40. A single bar gets
      // the mean.
      const bool isFirst = bar == first && end - first > 1, isLast = std::next(bar) == end && end - first > 1;
      source.angle = isFirst ? *from : isLast ? *to : std::lerp(*from, *to, share);
      done += getLength(source);
    }
    first = end;
  }
}

// Angles from directions already take the offset side into account, so their sign is fixed; those
// of cones turn with the orientation.
void ZEOQDPolyDraftOffsetWireEngine::ConfigureOffsetRule(ZEOQDPolyOffsetWireEngineRule2D& rule, int sign,
                                                         int orientation) const {
  if (!_Draft.directions.empty()) {
    rule.EnableBarAngles(1);
  } else if (!_Draft.coneEnvelope || HasConeAngles()) {
    rule.EnableBarAngles(-sign * orientation);
  }
}

// Returns the tangent as the surface of the draft moves it. It is unknown where the draft changes along the wire.
std::optional<ZEOMathVector> ZEOQDPolyDraftOffsetWireEngine::MoveTangent(const ZEOMathVector& tangent,
                                                                         const ZEOVertex& vertex) const {
  if (_Draft.coneEnvelope || !_Draft.angles.empty() || !_Draft.lengths.empty() || !_Draft.directions.empty()) return {};
  if (!_Draft.IsByHeight()) return tangent;
  const ZEOMathVector& normal = _Plane.GetNormal();
  const double rise = tangent * normal, height = GetHeight(GetPosition(vertex));
  const ZEOMathVector inPlane = tangent - rise * normal;
  if (inPlane.Norm() <= _Tolerance.LargeEpsgForRelativeTest()) return {};
  const ZEOMathVector side = _Options.side * ZEOMathDirection(normal ^ inPlane);
  // The movement across changes by slope times rise, and below the plane it shrinks as the wire
  // rises, hence the sign of the height. With in-plane part (0.8, 0, 0), rise 0.6, slope 0.5,
  // positive height and side (0, 1, 0), the result points along (0.8, 0.3, 0).
  return ZEOMathDirection(inPlane + std::copysign(GetSlope(_Draft.angle), height) * rise * side);
}

// ---------------------------------------------------------------------------------------------------------------------
// Ends that are moved elsewhere

// The last end is changed as the start of the reversed chain.
HRESULT ZEOQDPolyDraftOffsetWireEngine::ChangeExtremities(Chain& chain) const {
  // A second call restores the order, so each change is enclosed by two.
  const auto turn = [&chain] {
    std::ranges::reverse(chain.joints);
    std::ranges::reverse(chain.pieces);
    for (Piece& piece : chain.pieces) {
      piece.points.Reverse();
      std::ranges::reverse(piece.bars);
    }
  };
  ZEOVertex* ends[2];
  if (_Wires[1]->GetExtremities(ends[0], ends[1]) != 2) return S_OK;
  for (const int end : {0, 1}) {
    const auto& deviation = _Draft.deviations[end];
    if (!deviation) continue;
    if (end == 1) turn();
    // Reversing the chain swaps left and right: on offset side 1, this is 1 at the start and -1 at
    // the end.
    const int side = (_Options.side == 1) == (end == 0) ? 1 : -1;
    if (ChangeStart(chain, *deviation, *ends[end], side) < 0) return E_FAIL;
    if (end == 1) turn();
  }
  return S_OK;
}

HRESULT ZEOQDPolyDraftOffsetWireEngine::ChangeStart(Chain& chain, const ZEOQDPolyDraft::Deviation& deviation,
                                                    ZEOVertex& origin, int side) const {
  const ZEOMathPoint &start = chain.joints.front().point, &target = deviation.target;
  const ZEOMathPoint2D centre = Project(GetPosition(origin));
  const ZEOMathVector2D present = Project(start) - centre, wanted = Project(target) - centre;
  const double gap = _Tolerance.LargeResolutionForLengthTest();
  if (start.SquareDistanceTo(target) < _Tolerance.SquareResolutionForLengthTest()) {
    MoveStart(chain, target);
    return S_OK;
  }
  // So close to the centre, the angle between the two vectors means nothing.
  if (present.Norm() < gap || wanted.Norm() < gap) return DeformStart(chain, target);
  // Negative if the chain has to be cut back, positive if the target lies beyond its start. With a
  // rounded offset and a type other than 0, -30 degrees leads to a cut and 30 degrees to a spiral.
  const double turn = side * present.GetAngleTo(wanted), least = _Tolerance.EpsgForAngleTest();
  if (turn < -least) return CutStart(chain, target, origin, side);
  if (turn <= least || deviation.type == 0) {
    MoveStart(chain, target);
    return S_OK;
  }
  if (!_Options.isRounded) return DeformStart(chain, target);
  TurnStart(chain, target, origin);
  return S_OK;
}

void ZEOQDPolyDraftOffsetWireEngine::MoveStart(Chain& chain, const ZEOMathPoint& target) {
  // The first joint and the first point of the first piece are the same place, so they change
  // together.
  chain.joints.front().point = chain.pieces.front().points[1] = target;
}

HRESULT
ZEOQDPolyDraftOffsetWireEngine::DeformStart(Chain& chain, const ZEOMathPoint& target) const {
  ZEOListValZEOMathPoint& points = chain.pieces.front().points;
  // The first point goes to the target while the last one stays. `end` is a copy, as the loop
  // overwrites the points.
  const ZEOMathPoint end = points.Last(), from[] = {points[1], end}, to[] = {target, end};
  const ZEOMathDirection direction(_Plane.GetNormal());
  ZEOMathTransformation transformation;
  if (_ToolKit.ComputeTransfoMatrix(from, to, transformation, &direction) < 0) return E_FAIL;
  for (ZEOMathPoint& point : points) point = transformation * point;
  // Takes out rounding, so that the piece still meets the next joint exactly.
  points.Last() = end;
  MoveStart(chain, target);
  return S_OK;
}

// Continues the wire on a spiral around the end of the input wire.
void ZEOQDPolyDraftOffsetWireEngine::TurnStart(Chain& chain, const ZEOMathPoint& target, ZEOVertex& origin) const {
  const ZEOMathPoint start = chain.joints.front().point;
  const ZEOMathPoint2D centre = Project(GetPosition(origin));
  const ZEOMathVector2D from = Project(target) - centre, to = Project(start) - centre;
  const double angle = from.GetAngleTo(to), radius = std::max(from.Norm(), to.Norm());
  const double gap = std::min(_Tolerance.LargeResolutionForLengthTest(), radius);
  // A chord over an angle a strays from the circle by radius * (1 - cos(a / 2)), which may reach
  // `gap`. With radius 1 and gap 0.01, a chord covers about 0.28 radians, so a quarter turn takes
  // 6.
  const int count = std::max(1, static_cast<int>(std::ceil(std::abs(angle) / (2 * std::acos(1 - gap / radius)))));
  Piece arc{&origin, {target}, {}};
  for (int k = 1; k < count; ++k) {
    // `length` is a factor for `from`: halfway between radii 2 and 4 it is 1.5. ChangeStart has
    // ruled out radii near 0.
    const double share = double(k) / count, length = std::lerp(from.Norm(), to.Norm(), share) / from.Norm();
    const ZEOMathVector2D way = length * (ZEOMath2x2Matrix(share * angle) * from);
    arc.points.Append(Raise(centre + way, std::lerp(GetHeight(target), GetHeight(start), share)));
  }
  arc.points.Append(start);
  // The former first joint now links the arc to the former first piece, so there is still a joint
  // at each end of a piece.
  chain.pieces.insert(chain.pieces.begin(), arc);
  chain.joints.insert(chain.joints.begin(), {target, {&origin}});
}

// Cuts the chain at the ray from the end of the input wire to the target.
HRESULT ZEOQDPolyDraftOffsetWireEngine::CutStart(Chain& chain, const ZEOMathPoint& target, ZEOVertex& origin,
                                                 int side) const {
  const ZEOMathPoint2D centre = Project(GetPosition(origin));
  const ZEOMathVector2D ray = Project(target) - centre;
  const auto getSide = [&](const ZEOMathPoint& point) { return side * ((Project(point) - centre) ^ ray); };
  for (std::size_t number = 0; number < chain.pieces.size(); ++number) {
    Piece& piece = chain.pieces[number];
    for (int k = 2; k <= piece.points.Size(); ++k) {
      const double before = getSide(piece.points[k - 1]), behind = getSide(piece.points[k]);
      // Only a change from zero or negative to positive is a crossing, which also keeps the
      // divisor below from being zero.
      if (behind <= 0 || before > 0) continue;
      const ZEOMathPoint cut =
          piece.points[k - 1] + before / (before - behind) * (piece.points[k] - piece.points[k - 1]);
      // Skips crossings with the line on the other side of the centre, where the ray doesn't run.
      if ((Project(cut) - centre) * ray < 0) continue;
      // Done before anything is cut off, as it needs the bar of this segment. Points count from 1
      // and bars from 0, so the segment that ends at point k has bar k - 2.
      const bool isTraced = _Options.couplings && _Options.couplings->hasFiliation && !piece.bars.empty();
      const ZEORef<ZEOQDPolyPointOnWire> source =
          isTraced ? FindPointOnWire(*piece.bars[k - 2], Project(cut)) : ZEORef<ZEOQDPolyPointOnWire>();
      ZEOListValZEOMathPoint rest{cut};
      for (int other = k; other <= piece.points.Size(); ++other) rest.Append(piece.points[other]);
      piece.points = rest;
      // With k = 4, bars 0 and 1 go, and bar 2 now starts at the cut.
      if (!piece.bars.empty()) piece.bars.erase(piece.bars.begin(), piece.bars.begin() + (k - 2));
      // Must follow the last use of `piece`, which this can invalidate. As many joints go as
      // pieces, so the one before the cut piece becomes the first.
      chain.pieces.erase(chain.pieces.begin(), chain.pieces.begin() + number);
      chain.joints.erase(chain.joints.begin(), chain.joints.begin() + number);
      chain.joints.front() = {cut, {&origin}};
      chain.joints.front().firstPoint = source;
      // The cut lies in the right direction from the centre, but its distance or height can still
      // differ from the target's.
      if (cut.SquareDistanceTo(target) >= _Tolerance.SquareResolutionForLengthTest()) return DeformStart(chain, target);
      MoveStart(chain, target);
      return S_OK;
    }
  }
  // No segment crosses the ray in the wanted sense, and ChangeExtremities passes the failure on.
  return E_FAIL;
}
