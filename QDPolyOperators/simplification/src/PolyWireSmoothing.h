#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

// The smoothing of wires on plain polylines.
namespace PolyWireSmoothing {

using Polyline = std::vector<ZEOMathPoint>;

// Which points of one polyline stand for which of another. Both count from 1 and never go back; one point may have
// several partners.
using Matches = std::vector<std::pair<int, int>>;
// From the first polyline to the last one, by one in between.
Matches Join(const Matches& first, const Matches& second);

// Cuts the bars that are longer into equal ones.
Matches Subdivide(Polyline& line, double maxLength);

// Inner points go to the middle of their neighbours, pass after pass, but no farther than their reach from where they
// were. It ends when all bars turn by less than an angle, or without one when no point moves that far any more.
struct Rule {
  double leastMove;
  std::optional<double> maxAngle;
};
Polyline Smooth(const Polyline& line, const std::vector<double>& reaches, const Rule& rule);

// Empty unless they lie on each other all along, in either direction. The places on the second one may count downwards.
Matches FindCommonCourse(const Polyline& a, const Polyline& b, double tolerance);

// How far each point is from the other polylines, at most that distance. The ends of a bar are as near to a point as
// the bar is.
std::vector<std::vector<double>> GetClearances(const std::vector<Polyline>& lines, double maxDistance);

}  // namespace PolyWireSmoothing
