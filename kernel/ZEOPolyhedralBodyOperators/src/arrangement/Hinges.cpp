#include "Hinges.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "Band.h"
#include "Directions.h"

namespace Arrangement {

namespace {

constexpr int Many = 100;  // pages; a hinge has more

Real3 ToPlace(const ZEOMathPoint& point) { return {point.GetX(), point.GetY(), point.GetZ()}; }

// Returns a key that is the same for bars on one line: its direction, and its point nearest to the origin, both in
// large cells. The cells are shifted, so that lines seldom lie on their borders.
std::uint64_t GetKey(const Hinge::Side& side) {
  constexpr double size = 0x1p28, perUnit = 512, shift = 0.3719;
  constexpr std::uint64_t factor = 0x9e3779b97f4a7c15;
  Real3 direction = GetUnit(ToReal(side.place[1] - side.place[0]));
  if (Dot(direction, {0.83, 0.47, 0.29}) < 0) direction = -1 * direction;
  const Real3 start = ToPlace(side.place[0]), nearest = start - Dot(start, direction) * direction;
  std::uint64_t key = 0;
  for (int axis = 0; axis < 3; ++axis)
    for (const double value : {perUnit * direction[axis], nearest[axis] / size})
      key = factor * key + static_cast<std::uint64_t>(std::llrint(value + shift));
  return Mix(key);
}

bool AreSame(const Hinge::Side& one, const Hinge::Side& two) {
  return std::ranges::is_permutation(one.place, two.place);
}

double GetSquareLength(const Hinge::Side& side) { return side.place[0].SquareDistanceTo(side.place[1]); }

}  // namespace

std::vector<Hinge> Hinge::Find(std::span<const int> numbers, const std::function<Side(int)>& getSide,
                               double resolution) {
  using Entry = std::pair<std::uint64_t, int>;  // key and number
  if (numbers.size() <= Many) return {};
  const auto keys = Tabulate(numbers.size(), ShortBlock, [&](int i) { return GetKey(getSide(numbers[i])); });
  // Nearly all lines have few bars. Counting by a part of the key is enough to see that.
  std::vector<unsigned char> count(std::bit_ceil(numbers.size()));
  const auto getCount = [&](std::uint64_t key) -> unsigned char& { return count[key & (count.size() - 1)]; };
  for (const std::uint64_t key : keys)
    if (unsigned char& known = getCount(key); known <= Many) ++known;
  auto entries = Collect<Entry>(keys.size(), LongBlock, [&](int i, std::vector<Entry>& list) {
    if (getCount(keys[i]) > Many) list.emplace_back(keys[i], numbers[i]);
  });
  SortByKey(entries, [](const Entry& entry) { return entry.first; });
  const RawVector<int> run = FindRuns(entries, [](const Entry& a, const Entry& b) { return a.first == b.first; });
  std::vector<Hinge> hinges;
  for (std::size_t k = 1; k < run.size(); ++k) {
    if (run[k] - run[k - 1] <= Many) continue;
    std::vector<Side> sides;
    for (int i = run[k - 1]; i < run[k]; ++i) sides.push_back(getSide(entries[i].second));
    Hinge hinge(*std::ranges::max_element(sides, {}, GetSquareLength), resolution);
    std::erase_if(sides, [&](const Side& side) { return !hinge.IsOn(side.place[0]) || !hinge.IsOn(side.place[1]); });
    if (std::ssize(sides) > Many && hinge.TakeSides(sides)) hinges.push_back(std::move(hinge));
  }
  return hinges;
}

std::vector<Hinge> Hinge::Find(const Band& band) {
  const RawVector<int> sides =
      Select(3 * band.element.size(), LongBlock, [&](int side) { return band.element[side / 3].GetNbCorners() == 3; });
  const auto getSide = [&](int side) {
    const Element& element = band.element[side / 3];
    return Side(element.vertex, band.GetCorners(element), side % 3);
  };
  return Find(sides, getSide, band.tolerance);
}

RawVector<int> Hinge::FindHingeOf(std::span<const Hinge> hinges, std::span<const std::array<int, 3>> elements) {
  std::unordered_map<int, int> hingeAt;  // by vertex
  for (int k = 0; k < std::ssize(hinges); ++k)
    for (const auto& [from, to] : hinges[k]._bar) hingeAt[from] = hingeAt[to] = k;
  return Tabulate(elements.size(), ShortBlock, [&](int i) {
    int hinge = -1;
    for (const int vertex : elements[i])
      if (const auto found = hingeAt.find(vertex); found != hingeAt.end()) hinge = std::max(hinge, found->second);
    return hinge;
  });
}

// If elements are moved by no more than twice the width, they don't pass through each other by the resolution.
Hinge::Hinge(const Side& longest, double resolution)
    : _start(ToPlace(longest.place[0])), _width(Limits::HarmlessMove * resolution) {
  const Real3 along = GetUnit(ToReal(longest.place[1] - longest.place[0]));
  const auto [first, second] = GetAxesAcross(along);
  _axis = {first, second, along};
}

// Returns false unless the bars overlap and belong to many pages with few bars each. If bars are equal, or divide a
// page into many triangles, these have common vertices, and the tree can handle them.
bool Hinge::TakeSides(std::span<const Side> sides) {
  constexpr double apart = 1e-4;  // smallest angle between different pages, in radians
  struct Own {
    const Side* side;
    Stretch stretch;
  };
  std::vector<Own> sorted;
  std::vector<double> directions;
  double end = 0;
  for (const Side& side : sides) {
    sorted.push_back({&side, GetStretch({2, {side.place[0], side.place[1], side.place[0]}})});
    end = std::max(end, sorted.back().stretch.to);
    const Real3 apex = GetPlace(side.apex);
    directions.push_back(std::atan2(apex[1], apex[0]));
    _bar.push_back(side.vertex);
  }
  std::ranges::sort(directions);
  std::ranges::sort(sorted, {}, [](const Own& entry) { return entry.stretch.from; });
  _length = end - sorted[0].stretch.from;
  int nbPages = 1;
  bool doOverlap = false;
  for (std::size_t i = 1; i < sides.size(); ++i) {
    nbPages += directions[i] - directions[i - 1] > apart;
    const Own &current = sorted[i], &last = sorted[i - 1];
    doOverlap |= !AreSame(*current.side, *last.side) && last.stretch.to - current.stretch.from > 2 * _width;
  }
  return doOverlap && nbPages > Many && std::ssize(sides) < 8 * nbPages;
}

Real3 Hinge::GetPlace(const ZEOMathPoint& point) const {
  const Real3 toPoint = ToPlace(point) - _start;
  return {Dot(toPoint, _axis[0]), Dot(toPoint, _axis[1]), Dot(toPoint, _axis[2])};
}

bool Hinge::IsThrough(const Checks::Corners& triangle, double& along, Real3& place) const {
  const Real3 corner[3] = {GetPlace(triangle.at[0]), GetPlace(triangle.at[1]), GetPlace(triangle.at[2])};
  double sum = 0, sizes = 0;
  along = 0;
  for (int k = 0; k < 3; ++k) {
    const Real3 &one = corner[(k + 1) % 3], &two = corner[(k + 2) % 3];
    const double part = one[0] * two[1] - one[1] * two[0];
    along += part * corner[k][2];
    sum += part;
    sizes += std::fabs(part);
  }
  if (!triangle.HasPlane() || sum == 0 || std::fabs(sum) < sizes) return false;
  along /= sum;
  place = _start + along * _axis[2];
  return true;
}

bool Hinge::IsOn(const ZEOMathPoint& point) const {
  const auto [x, y, along] = GetPlace(point);
  return std::hypot(x, y) <= _width;
}

auto Hinge::GetStretch(const Checks::Corners& corners) const -> Stretch {
  Stretch stretch{INFINITY, -INFINITY};
  for (int k = 0; k < corners.count; ++k) {
    if (!IsOn(corners.at[k])) continue;
    const double along = GetPlace(corners.at[k])[2];
    stretch = {std::min(stretch.from, along), std::max(stretch.to, along)};
  }
  return stretch;
}

Box Hinge::GetBox(const Checks::WideOutline& outline, double slack) const {
  constexpr double all = 2;
  std::vector<Real3> directions;
  double margin = 0;
  Box box;
  for (int k = 0; k < outline.count; ++k) {
    const auto [x, y, along] = GetPlace(outline.at[k]);
    box.Add(2, (along - 8 * _width) / _length, (along + 8 * _width) / _length);
    const double distance = std::hypot(x, y);
    if (distance <= _width) continue;
    directions.push_back({x / distance, y / distance, 0});
    margin = std::max(margin, 0.5 * slack + 2 * _width / distance);
  }
  // An arc between two directions rises above its chord. An element that reaches to both sides of the line may meet all
  // others.
  double rise = directions.empty() ? all : 0;
  for (const Real3& one : directions)
    for (const Real3& two : directions) rise = std::max(rise, GetLength(one + two) > 0.1 ? GetRise(one, two) : all);
  if (directions.empty()) directions.push_back({});
  for (const Real3& direction : directions)
    for (const int axis : {0, 1}) box.Add(axis, direction[axis] - margin - rise, direction[axis] + margin + rise);
  return box;
}

}  // namespace Arrangement
