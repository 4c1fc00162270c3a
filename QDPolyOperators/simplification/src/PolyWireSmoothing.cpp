/*
 * Smooths polylines by moving their inner points in small steps, and keeps track of which points
 * of one polyline correspond to which points of another. Subdivide shortens the bars,
 * GetClearances measures the room around each point, and Smooth moves points within a reach given
 * for each of them. Matches that share a middle polyline can be chained with Join. The functions
 * share no state. Polylines are indexed from 0 here, but matches number their points from 1, hence
 * the additions of 1.
 */
#include "PolyWireSmoothing.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace PolyWireSmoothing {

namespace {

double GetSquareDistance(const ZEOMathPoint& point, const Polyline& line, std::size_t bar) {
  return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(point, line[bar], line[bar + 1], 0);
}

// Returns the end of the longest part of a move that stays within `reach` of `place`. Returns nothing for a point that
// already is nearly as far away.
std::optional<ZEOMathPoint> Shorten(const ZEOMathPoint& place, const ZEOMathPoint& from, const ZEOMathPoint& to,
                                    double reach) {
  // With a reach of 10, a point that is already 9.5 away from its place is given up without a try.
  if (from.DistanceTo(place) > 0.9 * reach) return std::nullopt;
  // Tries 95, 90 and so on down to 15 percent of the move. If even 15 percent leads out of the
  // reach, the point is given up too.
  for (int percent = 95; percent > 10; percent -= 5) {
    const ZEOMathPoint shortened = from + 0.01 * percent * (to - from);
    if (shortened.SquareDistanceTo(place) <= reach * reach) return shortened;
  }
  return std::nullopt;
}

// Returns whether the points lie on the line, one after the other.
bool RunAlong(const Polyline& points, const Polyline& line, double tolerance) {
  // Kept outside the lambda, so the search for a point starts at the bar where the previous one
  // was found. It never goes back, which is what makes the order of the points count.
  std::size_t bar = 0;
  return std::ranges::all_of(points, [&](const ZEOMathPoint& point) {
    while (bar + 1 < line.size() && GetSquareDistance(point, line, bar) > tolerance * tolerance) ++bar;
    return bar + 1 < line.size();
  });
}

// Returns the positions of the points along the line, from 0 to 1.
std::vector<double> GetFractions(const Polyline& line) {
  std::vector<double> fractions = {0};
  for (std::size_t k = 1; k < line.size(); ++k) fractions.push_back(fractions.back() + line[k].DistanceTo(line[k - 1]));
  const double length = fractions.back();
  // The lower bound avoids a division of 0 by 0 when all points coincide; the fractions are then
  // all 0.
  for (double& fraction : fractions) fraction /= std::max(length, std::numeric_limits<double>::min());
  return fractions;
}

// Matches points at about the same fraction of both lengths.
Matches MatchByLength(const Polyline& a, const Polyline& b) {
  const std::vector<double> alongA = GetFractions(a), alongB = GetFractions(b);
  Matches matches = {{1, 1}};
  // Each step advances on a, on b or on both, whichever leaves the smallest gap between the
  // fractions. With 0, 0.5, 1 on a and 0, 0.1, 0.5, 1 on b, the first gaps are 0.4 for both, 0.5
  // for a and 0.1 for b, so the matches are (1,1), (1,2), (2,3), (3,4).
  for (std::size_t i = 0, j = 0; i + 1 < a.size() || j + 1 < b.size();) {
    const auto getGap = [&](std::size_t nextI, std::size_t nextJ) {
      // An infinite gap rules out a step beyond the end of a line, so the other line is then
      // advanced alone until both are at their last points.
      if (nextI == a.size() || nextJ == b.size()) return std::numeric_limits<double>::infinity();
      return std::fabs(alongA[nextI] - alongB[nextJ]);
    };
    const double both = getGap(i + 1, j + 1), onA = getGap(i + 1, j), onB = getGap(i, j + 1);
    const double least = std::min({both, onA, onB});
    if (both == least || onA == least) ++i;
    if (both == least || onA != least) ++j;
    matches.emplace_back(static_cast<int>(i) + 1, static_cast<int>(j) + 1);
  }
  return matches;
}

}  // namespace

// The binary search needs `second` sorted by its first numbers. A middle point that has no partner
// there adds nothing.
Matches Join(const Matches& first, const Matches& second) {
  Matches joined;
  for (const auto& [start, middle] : first) {
    for (const auto& [unused, end] : std::ranges::equal_range(second, middle, {}, &std::pair<int, int>::first)) {
      joined.emplace_back(start, end);
    }
  }
  // Two middle points can lead to the same pair: (1,1), (1,2) joined with (1,1), (2,1) gives (1,1)
  // twice. Only adjacent duplicates are removed.
  joined.erase(std::ranges::unique(joined).begin(), joined.end());
  return joined;
}

Matches Subdivide(Polyline& line, double maxLength) {
  Polyline fine = {line[0]};
  Matches matches = {{1, 1}};
  for (int k = 1; k < std::ssize(line); ++k) {
    const ZEOMathVector bar = line[k] - line[k - 1];
    const double length = bar.Norm();
    // The quotient is rounded down and gives the number of points, not of bars. A bar of length 10
    // with a maximum of 4 gets 2 points and becomes 3 bars of 3.33.
    const int nbInserted = length > maxLength ? static_cast<int>(length / maxLength) : 0;
    for (int j = 1; j <= nbInserted; ++j) {
      fine.push_back(line[k - 1] + j / (nbInserted + 1.0) * bar);
      // Each point belongs to the nearer end of the bar, the one in the middle to both.
      if (2 * j <= nbInserted + 1) matches.emplace_back(k, fine.size());
      // With 2 inserted points, the first is matched to point k and the second to k + 1. A single
      // one fulfils both conditions and is matched to both.
      if (2 * j >= nbInserted + 1) matches.emplace_back(k + 1, fine.size());
    }
    fine.push_back(line[k]);
    matches.emplace_back(k + 1, fine.size());
  }
  line = std::move(fine);
  return matches;
}

Polyline Smooth(const Polyline& line, const std::vector<double>& reaches, const Rule& rule) {
  constexpr int MaxPasses = 100;
  Polyline moved = line;
  std::vector<char> isStuck(line.size(), 0);
  for (int pass = 0; pass < MaxPasses; ++pass) {
    double largestMove = 0, largestAngle = 0;
    ZEOMathPoint before = line[0];  // position of the previous point when the pass began
    for (std::size_t k = 1; k + 1 < line.size(); ++k) {
      const ZEOMathPoint from = moved[k], after = moved[k + 1];
      // The exchange must come before the test for stuck points, as the next point needs this
      // position in any case. All moves of a pass are thus computed from the positions at its
      // start, whatever the order of the points.
      const ZEOMathVector arriving = from - std::exchange(before, from), leaving = after - from;
      if (isStuck[k]) continue;
      // This is half of the way to the middle between the two neighbours. For neighbours at 0 and
      // 4 and a point at 6, leaving is -2 and arriving is 6, so the point moves by -2 to 4, while
      // the middle is at 2.
      ZEOMathPoint to = from + 0.25 * (leaving - arriving);
      if (to.DistanceTo(line[k]) > reaches[k]) {
        const std::optional<ZEOMathPoint> shortened = Shorten(line[k], from, to, reaches[k]);
        // A stuck point stays so in all later passes. It no longer counts for the end of the loop
        // either, so a corner that can't be rounded further doesn't use up the passes.
        isStuck[k] = !shortened;
        if (!shortened) continue;
        to = *shortened;
      }
      moved[k] = to;
      if (rule.maxAngle) {
        largestAngle = std::max(largestAngle, arriving.GetAngleTo(leaving));
      } else {
        largestMove = std::max(largestMove, from.DistanceTo(to));
      }
    }
    if (rule.maxAngle ? largestAngle < *rule.maxAngle : largestMove < rule.leastMove) break;
  }
  return moved;
}

Matches FindCommonCourse(const Polyline& a, const Polyline& b, double tolerance) {
  const auto coincides = [&](const Polyline& other) {
    // Both directions are needed: a short line that covers only a part of a longer one runs along
    // it, but not the other way round.
    return RunAlong(a, other, tolerance) && RunAlong(other, a, tolerance);
  };
  if (coincides(b)) return MatchByLength(a, b);
  const Polyline reverse(b.rbegin(), b.rend());
  if (!coincides(reverse)) return {};
  Matches matches = MatchByLength(a, reverse);
  // Turns numbers on the reversed line into numbers on b. With 4 points, 1 becomes 4 and 4 becomes
  // 1.
  for (auto& [onA, onB] : matches) onB = static_cast<int>(b.size()) + 1 - onB;
  return matches;
}

std::vector<std::vector<double>> GetClearances(const std::vector<Polyline>& lines, double maxDistance) {
  // A tree of the bars of each polyline, and one of the polylines.
  std::vector<ZEOBoxTree> bars(lines.size());
  std::vector<std::vector<int>> barAt(lines.size());
  std::vector<ZEOMathBox> boxes;
  std::vector<std::vector<double>> clearances;
  for (std::size_t k = 0; k < lines.size(); ++k) {
    std::vector<ZEOMathBox> boxesOfBars;
    for (std::size_t bar = 0; bar + 1 < lines[k].size(); ++bar) {
      boxesOfBars.emplace_back(lines[k][bar], lines[k][bar + 1]);
    }
    // Build returns the order in which the tree holds the boxes, so a position found by a search
    // must be translated back to a bar. `lineAt` does the same for the polylines.
    barAt[k] = bars[k].Build(boxesOfBars);
    boxes.push_back(bars[k].GetBox());
    clearances.emplace_back(lines[k].size(), maxDistance);
  }
  ZEOBoxTree tree;
  const std::vector<int> lineAt = tree.Build(boxes);

  for (std::size_t k = 0; k < lines.size(); ++k) {
    for (std::size_t point = 0; point < lines[k].size(); ++point) {
      const ZEOMathPoint& place = lines[k][point];
      const auto getBound = [&](const ZEOMathBox& box) { return box.SquareDistanceTo(place); };
      // Both searches share this bound and compare squares. A bar found on one polyline therefore
      // narrows the search on the others.
      double best = maxDistance * maxDistance;
      std::size_t nearest = k, nearestBar = 0;
      tree.FindSmallest(best, getBound, [&](int position) {
        const std::size_t other = lineAt[position];
        if (other == k) return;
        bars[other].FindSmallest(best, getBound, [&](int positionOfBar) {
          const std::size_t bar = barAt[other][positionOfBar];
          const double distance = GetSquareDistance(place, lines[other], bar);
          if (distance >= best) return;
          best = distance;
          nearest = other;
          nearestBar = bar;
        });
      });
      // `nearest` still is the polyline itself if no other one is closer than `maxDistance`. The
      // initial clearance then stays.
      if (nearest == k) continue;
      const double distance = std::sqrt(best);
      for (double* clearance :
           {&clearances[k][point], &clearances[nearest][nearestBar], &clearances[nearest][nearestBar + 1]}) {
        *clearance = std::min(*clearance, distance);
      }
    }
  }
  return clearances;
}

}  // namespace PolyWireSmoothing
