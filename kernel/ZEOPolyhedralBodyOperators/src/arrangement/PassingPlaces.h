#pragma once

#include <map>
#include <optional>
#include <utility>

#include "NearFinder.h"

namespace Arrangement {

// Bars that run side by side are near each other on a long way, and pass in any place of it. There they take a vertex
// that one of them has already: in bundles of thousands, as parts that nearly coincide have them, each pair would get
// one of its own.
class PassingPlaces {
 public:
  explicit PassingPlaces(const Band& band) : _band(band) {}

  bool AreSideBySide(Bar one, Bar two) const;
  void Add(const BarDivisions::Entry& entry) { _vertexAt[{entry.bar, entry.point.share}] = entry.point.vertex; }
  // The vertex of one of the bars, where it lies on the other one.
  std::optional<BarDivisions::Entry> Find(const Near& found) const;

 private:
  Real3 GetWay(Bar bar) const { return ToReal(_band.place[bar.b] - _band.place[bar.a]); }
  std::optional<BarDivisions::Entry> Find(Bar bar, double share, Bar other) const;

  const Band& _band;
  std::map<std::pair<Bar, double>, int> _vertexAt;  // by bar and share
};

}  // namespace Arrangement
