/*
 * Tells by their angle whether two bars run side by side, and searches the remembered vertices,
 * sorted by bar and share, for one on either bar that is close enough to divide the other.
 */
#include "PassingPlaces.h"

#include <cmath>

namespace Arrangement {

bool PassingPlaces::AreSideBySide(Bar one, Bar two) const {
  constexpr double least = 1.0 / 64;  // sine of the angle above which the common stretch is short
  const Real3 u = GetWay(one), v = GetWay(two), normal = Cross(u, v);
  // The cross product's length is |u||v| times the sine, so comparing squares needs no root or
  // division.
  return Dot(normal, normal) < least * least * Dot(u, u) * Dot(v, v);
}

std::optional<BarDivisions::Entry> PassingPlaces::Find(const Near& found) const {
  const auto onOther = Find(found.bar, found.share, found.other);
  return onOther ? onOther : Find(found.other, found.otherShare, found.bar);
}

// Tries only the bar's two vertices next to the share.
std::optional<BarDivisions::Entry> PassingPlaces::Find(Bar bar, double share, Bar other) const {
  const Real3 along = GetWay(other);
  std::optional<BarDivisions::Entry> nearest;
  double square = _band.tolerance * _band.tolerance;
  const auto look = [&](const auto& known) {
    if (known.first.first != bar) return;
    const Real3 to = ToReal(_band.place[known.second] - _band.place[other.a]);
    const double onOther = std::rint(Dot(to, along) / Dot(along, along) * SharePlane::Whole);
    const Real3 gap = to - onOther / SharePlane::Whole * along;
    // A share that rounds to 0 or `Whole` is an end of the bar and doesn't divide it.
    if (onOther < 1 || onOther > SharePlane::Whole - 1 || Dot(gap, gap) > square) return;
    square = Dot(gap, gap);
    nearest = {other, {known.second, onOther}};
  };
  const auto next = _vertexAt.lower_bound({bar, share});
  // This entry may belong to the next bar in the map, which `look` rejects.
  if (next != _vertexAt.end()) look(*next);
  if (next != _vertexAt.begin()) look(*std::prev(next));
  return nearest;
}

}  // namespace Arrangement
