#include "ZEOPolyhedralOperators/ZEOPolyStripCutter.h"

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <limits>

namespace {

using Line = std::span<const ZEOMathPoint>;

// The way through the strip: for each point of the first line the second line's first and last point with a rung to it.
struct Fan {
  int first, last;
};
using Way = std::vector<Fan>;

// The strip of minimal area between two contours, by dynamic programming: the best way to the rung from point i to
// point j comes from the rung before it on either line. Long lines are cut coarsely first, with every second point, and
// then only rungs near that way are looked at.
class Cutter {
 public:
  Cutter(Line first, Line second) : _first(first), _second(second) {}
  Way Run();

 private:
  static constexpr int Few = 64, Width = 16;  // of points: on a line that stays as it is; beside the coarse way

  // The rungs of one point of the first line: to the points low to high of the second one.
  struct Row {
    int low, high;
    std::size_t start;  // of its steps
  };

  void SetRows();
  void AddRow(int low, int high);
  void FindBestSteps();
  Way ReadWay() const;
  static double GetCost(const ZEOMathPoint& from, const ZEOMathPoint& to, const ZEOMathPoint& other);

  const Line _first, _second;
  std::vector<Row> _rows;
  std::vector<char> _advancesFirst;  // The last step to each rung is one along the first line.
};

// Every second point, and the last one. Short lines stay.
std::vector<ZEOMathPoint> Thin(Line line, int few) {
  if (std::ssize(line) <= few) return {line.begin(), line.end()};
  std::vector<ZEOMathPoint> points;
  for (std::size_t k = 0; k < line.size(); k += 2) points.push_back(line[k]);
  if (line.size() % 2 == 0) points.push_back(line.back());
  return points;
}

void Cutter::AddRow(int low, int high) {
  const std::size_t start = _rows.empty() ? 0 : _rows.back().start + (_rows.back().high - _rows.back().low + 1);
  _rows.push_back({std::max(low, 0), std::min(high, static_cast<int>(_second.size()) - 1), start});
}

// The limits rise along the first line, and each row has a rung in common with the next one.
void Cutter::SetRows() {
  const int nbFirst = static_cast<int>(_first.size()), nbSecond = static_cast<int>(_second.size());
  if (nbFirst <= Few && nbSecond <= Few) {
    for (int i = 0; i < nbFirst; ++i) AddRow(0, nbSecond - 1);
    return;
  }
  const std::vector<ZEOMathPoint> first = Thin(_first, Few), second = Thin(_second, Few);
  const Way coarse = Cutter(first, second).Run();
  const int firstStep = nbFirst > Few ? 2 : 1, secondStep = nbSecond > Few ? 2 : 1;
  const int last = static_cast<int>(coarse.size()) - 1;
  for (int i = 0; i < nbFirst; ++i) {
    const Fan& before = coarse[std::clamp((i - Width) / firstStep, 0, last)];
    const Fan& behind = coarse[std::clamp((i + Width) / firstStep, 0, last)];
    AddRow(secondStep * before.first - Width, secondStep * behind.last + Width);
  }
}

// The area, and a little for long rungs: else straight stretches end in needles.
double Cutter::GetCost(const ZEOMathPoint& from, const ZEOMathPoint& to, const ZEOMathPoint& other) {
  const ZEOMathVector bar = to - from, rung = other - to;
  return (bar ^ rung).Norm() / 2 + 1e-4 * bar.Norm() * rung.Norm();
}

void Cutter::FindBestSteps() {
  _advancesFirst.assign(_rows.back().start + (_rows.back().high - _rows.back().low + 1), 0);
  std::vector<double> before, best;
  for (int i = 0; i < std::ssize(_rows); ++i) {
    const Row& row = _rows[i];
    best.assign(row.high - row.low + 1, std::numeric_limits<double>::infinity());
    for (int j = row.low; j <= row.high; ++j) {
      double& cost = best[j - row.low];
      if (i == 0 && j == 0) cost = 0;
      if (j > row.low) cost = best[j - 1 - row.low] + GetCost(_second[j - 1], _second[j], _first[i]);
      if (i == 0 || j > _rows[i - 1].high) continue;
      const double along = before[j - _rows[i - 1].low] + GetCost(_first[i - 1], _first[i], _second[j]);
      if (along >= cost) continue;
      cost = along;
      _advancesFirst[row.start + (j - row.low)] = 1;
    }
    best.swap(before);
  }
}

Way Cutter::ReadWay() const {
  Way way(_first.size());
  int j = static_cast<int>(_second.size()) - 1;
  for (int i = static_cast<int>(_first.size()) - 1; i >= 0; --i) {
    way[i].last = j;
    while (i > 0 ? !_advancesFirst[_rows[i].start + (j - _rows[i].low)] : j > 0) --j;
    way[i].first = j;
  }
  return way;
}

Way Cutter::Run() {
  SetRows();
  FindBestSteps();
  return ReadWay();
}

}  // namespace

std::vector<std::array<int, 3>> ZEOPolyCutStrip(Line first, Line second) {
  assert(!first.empty() && !second.empty());
  const Way way = Cutter(first, second).Run();
  const int nbFirst = static_cast<int>(first.size());
  std::vector<std::array<int, 3>> triangles;
  for (int i = 0; i < nbFirst; ++i) {
    if (i > 0) triangles.push_back({i - 1, i, nbFirst + way[i].first});
    for (int j = way[i].first + 1; j <= way[i].last; ++j) triangles.push_back({i, nbFirst + j, nbFirst + j - 1});
  }
  return triangles;
}
