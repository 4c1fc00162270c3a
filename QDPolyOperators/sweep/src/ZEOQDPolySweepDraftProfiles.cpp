/*
 * Works out the geometry of the profiles before anything is swept: their points, whether they
 * cross themselves, and the path of wire ends that must stay in a plane. Points are pairs of
 * offset across the wire and height. AnalyzeProfiles drives the work: it checks each profile, then
 * orders the steps and links the nodes if asked to, and finally computes the constraints. The
 * order matters, because the checks also hand over the offset candidates before the steps are
 * ordered.
 */
#include "ZEOQDPolySweepDraftProfiles.h"

#include <cmath>
#include <unordered_map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"

using Profile = ZEOQDPolySweepDraftProfile;
using Constraint = ZEOQDPolySweepDraftPlanarProfileConstraint;
using Master = ZEOQDPolySweepDraftProfileMaster;

// ---------------------------------------------------------------------------------------------------------------------
// Profiles

std::vector<ZEOMathPoint2D> Profile::GetPoints() const {
  std::vector<ZEOMathPoint2D> points(1);
  for (int k = 1; k <= GetNbStrips(); ++k) {
    // Angle 0 leads straight down and a positive angle towards positive offsets. Strips of angle 0
    // and length 10, then a right angle and length 5, give (0, 0), (0, -10) and (5, -10). The
    // index of a point is thus its node.
    points.push_back(points.back() + lengths[k] * ZEOMathVector2D(std::sin(angles[k]), -std::cos(angles[k])));
  }
  return points;
}

bool Profile::IsLine(int firstStrip, const ZEOTolerance& tolerance) const {
  const std::vector<ZEOMathPoint2D> points = GetPoints();
  // False if the strip doesn't exist. Strips count from 1, so firstStrip must be at least 1 for
  // its start to be a valid point.
  if (std::ssize(points) <= firstStrip) return false;
  const ZEOMathPoint2D& start = points[firstStrip - 1];
  const auto getDistance = [&](const ZEOMathPoint2D& point) { return start.DistanceTo(point); };
  // Uses the farthest point, not the last one, as a profile that folds back may end near its start
  // and would give a poor direction.
  const ZEOMathPoint2D& farthest =
      *std::ranges::max_element(points.begin() + firstStrip, points.end(), {}, getDistance);
  const ZEOMathVector2D way = farthest - start;
  return std::all_of(points.begin() + firstStrip, points.end(), [&](const ZEOMathPoint2D& point) {
    // The cross product is the distance from the line times the length of `way`. Scaling the
    // tolerance instead of dividing also works if all points coincide, which then counts as a
    // line.
    return std::fabs(way ^ (point - start)) <= tolerance.ResolutionForLengthTest() * way.Norm();
  });
}

std::optional<Profile> Profile::CreateLinearBlend(const Profile& first, const Profile& second, double share,
                                                  const ZEOListPtrZEOVertex& others) {
  if (first.GetNbStrips() == 0 || first.GetNbStrips() != second.GetNbStrips()) return std::nullopt;
  Profile blend{others, {}, {}};
  for (int k = 1; k <= first.GetNbStrips(); ++k) {
    // A share of 0 gives the first profile and 1 the second. With 0.25, lengths of 10 and 20
    // become 12.5.
    blend.angles.Append((1 - share) * first.angles[k] + share * second.angles[k]);
    blend.lengths.Append((1 - share) * first.lengths[k] + share * second.lengths[k]);
  }
  return blend;
}

// ---------------------------------------------------------------------------------------------------------------------
// Ends in a plane

namespace {

// Finds the direction of the wire at its end, from the curve of the edge there.
bool FindTangent(const ZEOWire& wire, int extremity, ZEOMathDirection& tangent) {
  short inWire = 1, onCurve = 1;
  const ZEOEdge* edge = wire.GetEdge(extremity == 1 ? wire.GetNbEdges() : 1, &inWire);
  const ZEOGeoPolyCurve* curve = edge ? edge->GetPolyCurve(&onCurve) : nullptr;
  ZEOCrvParam ends[2];
  if (!curve || curve->GetEndParams(ends[0], ends[1]) < 0) return false;
  // The curve runs with the wire if both orientations agree. Otherwise the end of the wire is the
  // start of the curve and the reverse, and the tangent has to be turned as well.
  const bool runsAlong = inWire == onCurve;
  if (curve->EvalTangent(ends[runsAlong ? extremity : 1 - extremity], tangent) < 0) return false;
  if (!runsAlong) tangent.Reverse();
  return true;
}

}  // namespace

HRESULT Constraint::Compute(const Profile& profile, const ZEOMathDirection& direction, bool roundedMode) {
  const ZEOTolerance& tolerance = wire->GetContainer()->GetTolerance();
  const double leastAngle = tolerance.LargeEpsgForAngleTest(), least = tolerance.LargeResolutionForLengthTest();
  // Clears the targets before anything can fail, so that a failed call leaves no points from an
  // earlier profile.
  targets.clear();
  ZEOMathDirection tangent;
  ZEOMathPoint origin;
  if (!FindTangent(*wire, extremity, tangent) || GetWorkingVertex().GetPoint(origin) < 0) return E_FAIL;
  const ZEOMathVector across = direction ^ tangent;
  const double cosine = std::fabs(std::cos(deviationAngle));
  // The cosine is a divisor below, so a plane turned by nearly a right angle is refused. `across`
  // vanishes if the wire runs along the direction, and then no side can be told.
  if (cosine < leastAngle || across.Norm() < tolerance.EpsgForRelativeTest()) return E_FAIL;

  // The direction of the profile across the wire, within the plane.
  const ZEOMathDirection left(across), along(left ^ direction);
  ZEOMathLine line;
  if (ZEOMathPlane(origin, along, left).Intersect(plane, line) != 1) return E_FAIL;
  ZEOMathDirection way(line.GetDirection());
  // Makes positive offsets go to the left, whichever way the intersection line happens to run.
  if (way * left < 0) way.Reverse();
  // `along` is the tangent without its part in the direction. The sign is turned at the start of
  // the wire, so at either end a positive value means that the plane leads beyond the wire on the
  // left and back over it on the right.
  const double lean = (extremity == 0 ? -1 : 1) * (way * along);
  side = lean > leastAngle ? 1 : lean < -leastAngle ? -1 : 0;
  const int outwards = roundedMode ? 2 : 1;
  const int typeOnLeft = side == 0  ? 0
                         : side > 0 ? outwards
                                    : -1,
            typeOnRight = side == 0  ? 0
                          : side > 0 ? -1
                                     : outwards;

  targets.push_back({origin, 0, 0});
  double offset = 0, height = 0;
  for (int k = 1; k <= profile.GetNbStrips(); ++k) {
    offset += std::sin(profile.angles[k]) * profile.lengths[k];
    height -= std::cos(profile.angles[k]) * profile.lengths[k];
    const int type = offset > least ? typeOnLeft : offset < -least ? typeOnRight : 0;
    // Offsets are measured square to the wire, but the way within a turned plane is longer. With a
    // deviation of 60 degrees an offset of 10 becomes 20. Type 2, outwards in rounded mode, keeps
    // the plain offset.
    const double used = deviationAngle > leastAngle && type != 2 ? offset / cosine : offset;
    ZEOMathPoint target;
    plane.Project(origin + (used * way + height * direction), target);
    targets.push_back({target, type, used});
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// All profiles together

HRESULT Master::AnalyzeProfiles(ZEOError*& error) {
  error = nullptr;
  HRESULT code = S_OK;
  Defects defects;
  for (const Profile* profile : profiles) {
    // Goes on after a bad profile, so that the one error created below covers the defects of them
    // all.
    if (CheckProfile(*profile, defects) < 0) code = E_FAIL;
  }
  if (code < 0) {
    error = CreateBadProfileError(defects);
    return code;
  }
  if (ordersSteps && LinkTargets() < 0) return E_FAIL;
  return ComputeConstraints();
}

// Returns E_FAIL if the profile meets itself, not counting the strips without faces.
HRESULT Master::CheckProfile(const Profile& profile, Defects& defects) {
  const int count = profile.GetNbStrips();
  Drawing drawing;
  std::vector<double> across;
  ZEOMathPoint2D point;
  for (int k = 1; k <= count; ++k) {
    // The drawing begins at the node before the first strip with faces. With rank 2 and three
    // strips it has the nodes 1, 2 and 3, while `across` still gets the offsets of all three
    // strips.
    if (k == ribbonStartingRank) drawing.points.push_back(point);
    const double angle = profile.angles[k], length = profile.lengths[k];
    point = point + length * ZEOMathVector2D(std::sin(angle), -std::cos(angle));
    across.push_back(point.GetX());
    if (k >= ribbonStartingRank) drawing.points.push_back(point);
  }
  const int nbPoints = static_cast<int>(drawing.points.size());
  for (int k = 1; k < nbPoints; ++k) drawing.segments.push_back({k - 1, k});
  // Closes the outline of a volume. With only two points, the closing segment would lie on the
  // single strip.
  if (volumeClosure && nbPoints > 2) drawing.segments.push_back({nbPoints - 1, 0});
  if (ordersSteps) {
    if (hasSpecifiedLast && !across.empty()) across.pop_back();
    AddOffsetCandidates(across);
  }
  return CheckDrawing(drawing, profile.vertices, defects);
}

// The strip that closes a volume also begins at the first node. All strips then divide their rectangles along the same
// diagonal, so that they don't cross where the profile turns along the wire.
HRESULT Master::LinkTargets() {
  _Strips.clear();
  if (profiles.empty()) return S_FALSE;
  if (OrderSteps(hasSpecifiedLast) < 0) return E_FAIL;
  const int nbNodes = static_cast<int>(GetSteps().size()), first = ribbonStartingRank - 1;
  // The starting rank lies beyond the last strip, so there would be nothing to build.
  if (first >= nbNodes) return E_FAIL;
  const auto addStrip = [&](int from, int to) {
    QDPOLYTRA(" Strip#%d from Target#%d to Target#%d by ", static_cast<int>(_Strips.size()) + 1, from, to);
    _Strips.push_back({from, to, FindPath(from, to)});
  };
  // Three steps from node 0 give the strips 0-1, 1-2 and 2-3, and a volume adds 0-3 at the end.
  // FindPath needs the steps, so they have to be ordered before.
  for (int node = first + 1; node <= nbNodes; ++node) addStrip(node - 1, node);
  if (volumeClosure) addStrip(first, nbNodes);
  return S_OK;
}

// Each end gets the nearest profile on its wire, otherwise the one that holds everywhere.
HRESULT Master::ComputeConstraints() {
  if (!constraints || constraints->empty()) return S_OK;
  const Profile* everywhere = nullptr;
  std::unordered_map<const ZEOVertex*, const Profile*> profileAt;
  for (const Profile* profile : profiles) {
    if (profile->vertices.Size() == 0 && !everywhere) everywhere = profile;
    for (const ZEOVertex* vertex : profile->vertices) profileAt[vertex] = profile;
  }
  for (Constraint& constraint : *constraints) {
    const ZEOWire* wire = nullptr;
    for (const ZEODomain* domain : _WireBody.GetDomains(1)) {
      const auto* candidate = ZEOKVXCast<ZEOWire>(domain);
      if (candidate && candidate->LocateVertex(constraint.GetWorkingVertex()) >= 0) wire = candidate;
    }
    // A constraint whose vertex lies on no wire of the body is passed over without an error and
    // keeps the targets it had.
    if (!wire) continue;
    const Profile* nearest = everywhere;
    const int nbEdges = wire->GetNbEdges();
    for (int k = 0; k <= nbEdges; ++k) {
      // Walks from the constrained end into the wire, so the first hit is the nearest by number of
      // edges. For extremity 1 of a wire with four edges, the vertices are tried in the order 4,
      // 3, 2, 1, 0.
      const auto found = profileAt.find(wire->GetVertex(constraint.extremity == 1 ? nbEdges - k : k));
      if (found == profileAt.end()) continue;
      nearest = found->second;
      break;
    }
    if (nearest && constraint.Compute(*nearest, _Plane.GetNormal(), roundedMode) < 0) return E_FAIL;
  }
  return S_OK;
}
