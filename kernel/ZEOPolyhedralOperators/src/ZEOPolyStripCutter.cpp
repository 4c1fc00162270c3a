#include "ZEOPolyhedralOperators/ZEOPolyStripCutter.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <cstddef>
#include <limits>
#include <utility>

namespace {

using Line = std::span<const ZEOMathPoint>;

// A triangulation of the strip: for each point of the first line, the range of points on the second line that are
// connected with it by a rung.
struct Fan {
  int first, last;
};
using Way = std::vector<Fan>;

// Finds the strip with the smallest area between two contours by dynamic programming: the best triangulation up to the
// rung from point i to point j continues the best one up to the previous rung on either line. For long lines, a coarse
// solution with every second point is computed first, and then only rungs near that solution are tried.
class Cutter {
 public:
  Cutter(Line first, Line second, double costOfFolds) : _first(first), _second(second), _costOfFolds(costOfFolds) {}
  Way Run();

 private:
  // Numbers of points: lines of up to `Few` points aren't thinned out, and rungs are tried up to `Width` points beside
  // the coarse solution.
  static constexpr int Few = 64, Width = 16;

  // The rungs from one point of the first line to the points `low` to `high` of the second one.
  struct Row {
    int low, high;
    std::size_t start;  // position of its first entry in `_cameAlongFirst`
  };

  // The best triangulations up to one rung: with the last step along the first line, and along the second one.
  struct Rung {
    std::array<double, 2> cost = {std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
    std::array<ZEOMathVector, 2> normal;  // of the last triangle
  };

  void SetRows();
  void AddRow(int low, int high);
  void FindBestSteps();
  Way ReadWay() const;

  const Line _first, _second;
  const double _costOfFolds;
  std::vector<Row> _rows;
  // By rung, for the best triangulation whose last step is along the first line, and for that along the second one:
  // whether the step before was along the first line.
  std::vector<std::array<char, 2>> _cameAlongFirst;
  bool _endsAlongFirst = false;
};

// Returns every second point and the last one. Short lines are returned unchanged.
std::vector<ZEOMathPoint> Thin(Line line, int few) {
  if (std::ssize(line) <= few) return {line.begin(), line.end()};
  std::vector<ZEOMathPoint> points;
  for (std::size_t k = 0; k < line.size(); k += 2) points.push_back(line[k]);
  if (line.size() % 2 == 0) points.push_back(line.back());
  return points;
}

// The limits increase along the first line, and consecutive rows have a common rung.
void Cutter::SetRows() {
  const int nbFirst = static_cast<int>(_first.size()), nbSecond = static_cast<int>(_second.size());
  if (nbFirst <= Few && nbSecond <= Few) {
    for (int i = 0; i < nbFirst; ++i) AddRow(0, nbSecond - 1);
    return;
  }
  const std::vector<ZEOMathPoint> first = Thin(_first, Few), second = Thin(_second, Few);
  const Way coarse = Cutter(first, second, _costOfFolds).Run();
  const int firstStep = nbFirst > Few ? 2 : 1, secondStep = nbSecond > Few ? 2 : 1;
  const int last = static_cast<int>(coarse.size()) - 1;
  for (int i = 0; i < nbFirst; ++i) {
    const Fan& before = coarse[std::clamp((i - Width) / firstStep, 0, last)];
    const Fan& behind = coarse[std::clamp((i + Width) / firstStep, 0, last)];
    AddRow(secondStep * before.first - Width, secondStep * behind.last + Width);
  }
}

void Cutter::AddRow(int low, int high) {
  const std::size_t start = _rows.empty() ? 0 : _rows.back().start + (_rows.back().high - _rows.back().low + 1);
  _rows.push_back({std::max(low, 0), std::min(high, static_cast<int>(_second.size()) - 1), start});
}

// The triangle between a bar of one line, in the line's direction, and a point of the other line.
struct Piece {
  ZEOMathVector normal;  // its length is twice the area
  double cost;
};

// Measures the triangle between a bar and a point of the other line. Its cost is the area, plus a small amount for long
// rungs: otherwise straight parts would end in needles.
Piece MakePiece(const ZEOMathPoint& from, const ZEOMathPoint& to, const ZEOMathPoint& other) {
  const ZEOMathVector bar = to - from, rung = other - to, normal = bar ^ rung;
  return {normal, normal.Norm() / 2 + 1e-4 * bar.Norm() * rung.Norm()};
}

// Where a strip folds back, it overlaps itself. Returns twice the area of the smaller triangle, or 0 if there is no
// fold.
double GetFoldedArea(const ZEOMathVector& normal, const ZEOMathVector& next) {
  const double product = normal * next;
  if (product >= 0) return 0;
  const double a = normal.SquareNorm(), b = next.SquareNorm();
  return product * product < 0.8 * a * b ? 0 : std::sqrt(std::min(a, b));
}

Way Cutter::Run() {
  SetRows();
  FindBestSteps();
  return ReadWay();
}

void Cutter::FindBestSteps() {
  _cameAlongFirst.assign(_rows.back().start + (_rows.back().high - _rows.back().low + 1), {});
  std::vector<Rung> before, best;
  for (int i = 0; i < std::ssize(_rows); ++i) {
    const Row& row = _rows[i];
    best.assign(row.high - row.low + 1, {});
    for (int j = row.low; j <= row.high; ++j) {
      Rung& rung = best[j - row.low];
      std::array<char, 2>& cameAlongFirst = _cameAlongFirst[row.start + (j - row.low)];
      if (i == 0 && j == 0) rung.cost = {0, 0};
      const auto step = [&](const Rung& last, int line, const Piece& piece, double sign) {
        rung.normal[line] = sign * piece.normal;
        for (const int lastLine : {0, 1}) {
          double cost = last.cost[lastLine] + piece.cost;
          if (_costOfFolds > 0) cost += _costOfFolds * GetFoldedArea(last.normal[lastLine], rung.normal[line]);
          if (cost >= rung.cost[line]) continue;
          rung.cost[line] = cost;
          cameAlongFirst[line] = lastLine == 0;
        }
      };
      if (j > row.low) step(best[j - 1 - row.low], 1, MakePiece(_second[j - 1], _second[j], _first[i]), -1);
      if (i > 0 && j <= _rows[i - 1].high) {
        step(before[j - _rows[i - 1].low], 0, MakePiece(_first[i - 1], _first[i], _second[j]), 1);
      }
    }
    best.swap(before);
  }
  const Rung& end = before.back();
  _endsAlongFirst = end.cost[0] < end.cost[1];
}

Way Cutter::ReadWay() const {
  Way way(_first.size());
  int i = static_cast<int>(_first.size()) - 1, j = static_cast<int>(_second.size()) - 1;
  way[i].last = way[i].first = j;
  for (bool isAlongFirst = _endsAlongFirst; i > 0 || j > 0;) {
    const bool next = _cameAlongFirst[_rows[i].start + (j - _rows[i].low)][isAlongFirst ? 0 : 1];
    if (isAlongFirst) {
      way[--i].last = j;
    } else {
      --j;
    }
    way[i].first = j;
    isAlongFirst = next;
  }
  return way;
}

using Triangles = std::vector<std::array<int, 3>>;

Triangles MakeTriangles(const Way& way) {
  const int nbFirst = static_cast<int>(way.size());
  Triangles triangles;
  for (int i = 0; i < nbFirst; ++i) {
    if (i > 0) triangles.push_back({i - 1, i, nbFirst + way[i].first});
    for (int j = way[i].first + 1; j <= way[i].last; ++j) triangles.push_back({i, nbFirst + j, nbFirst + j - 1});
  }
  return triangles;
}

struct Measure {
  double area = 0, folded = 0;
};

Measure MeasureStrip(const Triangles& triangles, Line first, Line second) {
  const auto getPoint = [&](int corner) {
    return corner < std::ssize(first) ? first[corner] : second[corner - std::ssize(first)];
  };
  Measure measure;
  ZEOMathVector before;
  for (const auto& [a, b, c] : triangles) {
    const ZEOMathVector normal = (getPoint(b) - getPoint(a)) ^ (getPoint(c) - getPoint(a));
    measure.area += normal.Norm() / 2;
    measure.folded += GetFoldedArea(before, normal);
    before = normal;
  }
  return measure;
}

// Returns whether areas between these points make sense: the coordinates are numbers, and within reach of any model.
bool IsMeasurable(Line line) {
  constexpr double Farthest = 1e50;
  return std::ranges::all_of(line, [](const ZEOMathPoint& point) {
    return std::fabs(point.GetX()) < Farthest && std::fabs(point.GetY()) < Farthest &&
           std::fabs(point.GetZ()) < Farthest;
  });
}

}  // namespace

// A line that runs almost towards a point of the other one causes a fold that saves hardly any area; such folds are
// avoided. If avoiding a fold costs more, the line has a real hook.
Triangles ZEOPolyCutStrip(Line first, Line second) {
  assert(!first.empty() && !second.empty());
  if (!IsMeasurable(first) || !IsMeasurable(second)) return {};
  Triangles best = MakeTriangles(Cutter(first, second, 0).Run());
  Measure least = MeasureStrip(best, first, second);
  const double smallest = least.area;
  for (const double costOfFolds : {5.0, 50.0}) {
    if (least.folded == 0) break;
    Triangles triangles = MakeTriangles(Cutter(first, second, costOfFolds).Run());
    const Measure measure = MeasureStrip(triangles, first, second);
    constexpr double MostGrowth = 1.1;
    if (measure.folded >= least.folded || measure.area > MostGrowth * smallest) continue;
    best = std::move(triangles);
    least = measure;
  }
  return best;
}
