/*
 * Turns points that snapping found on bars into clean, sorted divisions, and sets up triangles to
 * be cut at them. SetSnapped sorts the entries, drops repeats, spaces the shares and stores them
 * in the band. Start then reads them from there, so it has to run afterwards.
 */
#include "SharePlane.h"

#include <algorithm>

namespace Arrangement {

void SharePlane::Start(const Band& band, const Element& element, Division& division, unsigned int sides) {
  division.vertex.assign(element.vertex.begin(), element.vertex.end());
  // Entry i belongs to division.vertex[i], so both lists have to grow together.
  share = {{0, 0}, {Whole, 0}, {0, Whole}};
  for (int k = 0; k < 3; ++k) {
    if ((sides >> k & 1) == 0) continue;
    const int from = element.vertex[k], to = element.vertex[(k + 1) % 3];
    for (const BarDivisions::Point& point : band.snapped[Bar(from, to)]) {
      // Shares count from the lower vertex. On a side from 7 to 3, a share of Whole / 4 lies 3/4
      // of the way along.
      const double fromCorner = from < to ? point.share : Whole - point.share;
      division.vertex.push_back(point.vertex);
      share.push_back(k == 0   ? std::array<double, 2>{fromCorner, 0}
                      : k == 1 ? std::array<double, 2>{Whole - fromCorner, fromCorner}
                               : std::array<double, 2>{0, Whole - fromCorner});
    }
  }
  const GridPoint& origin = band.place[element.vertex[0]];
  const Real3 u = ToReal(band.place[element.vertex[1]] - origin), v = ToReal(band.place[element.vertex[2]] - origin);
  const double length = std::sqrt(Dot(u, u)), along = length > 0 ? Dot(u, v) / length : 0;
  second = {length, 0};
  // All points of a needle may lie on one line. With some height, its triangles connect neighbouring points.
  third = {along, std::max(band.tolerance, std::sqrt(std::max(0.0, Dot(v, v) - along * along)))};
}

void SortAlongBars(std::vector<BarDivisions::Entry>& entries) {
  using Entry = BarDivisions::Entry;
  const auto isBefore = [](const Entry& one, const Entry& two) {
    return std::tuple(one.bar, one.point.share, one.point.vertex) <
           std::tuple(two.bar, two.point.share, two.point.vertex);
  };
  SortByKey(
      entries, [](const Entry& entry) { return entry.bar.GetKey(); }, isBefore);
}

void SetSnapped(Band& band, std::vector<BarDivisions::Entry>& entries) {
  SortAlongBars(entries);
  std::size_t count = 0, begin = 0;
  // Entries are sorted by bar, so one remembered bar per vertex is enough to find repeats.
  std::vector<Bar> knownOn(entries.empty() ? 0 : band.place.size());  // by vertex: the last bar that got it
  for (const BarDivisions::Entry& entry : entries) {
    if (count == 0 || entries[count - 1].bar != entry.bar) begin = count;
    Bar& known = knownOn[entry.point.vertex];
    const bool isKnown = known == entry.bar || entry.point.vertex == entry.bar.a || entry.point.vertex == entry.bar.b;
    // Shares 5, 5, 6 become 5, 6, 7. A point for which no share below Whole is left gets dropped.
    const double least = count > begin ? entries[count - 1].point.share + 1 : 1;
    if (isKnown || least >= SharePlane::Whole) continue;
    known = entry.bar;
    entries[count] = entry;
    entries[count].point.share = std::max(entry.point.share, least);
    ++count;
  }
  // Snapper indexes this list by rank among the band's points, so it has to keep the same entries
  // and order.
  entries.resize(count);
  band.snapped.Set(entries);
}

bool IsSnapped(const Band& band, const Element& element, unsigned int sides) {
  const auto& v = element.vertex;
  // Wires have a negative third corner, so sides that touch it are skipped.
  for (int k = 0; k < 3; ++k)
    if ((sides >> k & 1) && v[k] >= 0 && v[(k + 1) % 3] >= 0 && !band.snapped[Bar(v[k], v[(k + 1) % 3])].empty())
      return true;
  return false;
}

}  // namespace Arrangement
