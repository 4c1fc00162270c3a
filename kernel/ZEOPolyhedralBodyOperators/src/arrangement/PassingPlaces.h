#pragma once

#include <map>
#include <optional>
#include <utility>

#include "NearFinder.h"

namespace Arrangement {

// Remembers the vertices at which bars that run side by side were joined. Such bars are near each other over a long
// stretch, and could get a common vertex anywhere on it. They take one that either of them has already. Otherwise, in
// bundles of thousands of bars, as there are where parts nearly coincide, each pair would get a vertex of its own.
class PassingPlaces {
 public:
  explicit PassingPlaces(const Band& band) : _band(band) {}

  bool AreSideBySide(Bar one, Bar two) const;
  void Add(const BarDivisions::Entry& entry) { _vertexAt[{entry.bar, entry.point.share}] = entry.point.vertex; }
  // Returns a vertex of one of the bars that is near the other one, as a division of the other one. Returns nothing if
  // there is none.
  std::optional<BarDivisions::Entry> Find(const Near& found) const;

 private:
  Real3 GetWay(Bar bar) const { return ToReal(_band.place[bar.b] - _band.place[bar.a]); }
  std::optional<BarDivisions::Entry> Find(Bar bar, double share, Bar other) const;

  const Band& _band;
  std::map<std::pair<Bar, double>, int> _vertexAt;  // by bar and share
};

}  // namespace Arrangement
