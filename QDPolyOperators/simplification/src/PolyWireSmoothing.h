#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

// Functions on plain polylines for the smoothing of wires.
namespace PolyWireSmoothing {

using Polyline = std::vector<ZEOMathPoint>;

// Pairs of corresponding points on two polylines. Both numbers start at 1 and never decrease. A point may be in several
// pairs.
using Matches = std::vector<std::pair<int, int>>;
// Returns the matches between the first and the last of three polylines.
Matches Join(const Matches& first, const Matches& second);

// Divides bars that are longer into equal ones. Returns the matches between the old and the new points.
Matches Subdivide(Polyline& line, double maxLength);

// Inner points move towards the middle of their neighbours, pass after pass, but no farther than their reach from their
// original position. This ends when all bars turn by less than `maxAngle` or, without it, when no point moves by
// `leastMove` any more.
struct Rule {
  double leastMove;
  std::optional<double> maxAngle;
};
Polyline Smooth(const Polyline& line, const std::vector<double>& reaches, const Rule& rule);

// Returns the matches if the polylines coincide, and none otherwise. If their directions are opposite, the numbers on
// the second one decrease.
Matches FindCommonCourse(const Polyline& a, const Polyline& b, double tolerance);

// Returns the distance of each point from the other polylines, at most `maxDistance`. If a point is near to a bar, the
// ends of this bar count as equally near.
std::vector<std::vector<double>> GetClearances(const std::vector<Polyline>& lines, double maxDistance);

}  // namespace PolyWireSmoothing
