#include "extrusion/ZEOQDPolyWirePairs.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numeric>
#include <span>
#include <tuple>

#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"

namespace {

using Layout = ZEOQDPolyWireLayout;
using Pair = ZEOQDPolyWirePairs::Pair;

// A pair on closed wires, with the turn of the target's place. Places and turns can be compared without rounding
// errors.
struct Coupling {
  double reference, target;
  int turn;

  auto GetTarget() const { return std::tie(turn, target); }
};

// ---------------------------------------------------------------------------------------------------------------------
// The turns on closed wires

// Returns by how much the target's fraction of its length is ahead of the reference's, within one turn.
double GetLead(const Pair& pair, const Layout& reference, const Layout& target) {
  const double lead = pair.target / target.GetLength() - pair.reference / reference.GetLength();
  return lead < 0 ? lead + 1 : lead;
}

// Finds the turns with which all leads are between `least` and one turn more.
std::vector<Coupling> FindTurns(const std::vector<Pair>& pairs, double least, const Layout& reference,
                                const Layout& target) {
  std::vector<Coupling> couplings;
  for (const Pair& pair : pairs) {
    const double lead = GetLead(pair, reference, target);
    const double share = pair.reference / reference.GetLength() + (lead < least ? lead + 1 : lead);
    const int turn = static_cast<int>(std::lround(share - pair.target / target.GetLength()));
    couplings.push_back({pair.reference, pair.target, turn});
  }
  std::ranges::sort(couplings, {}, [](const Coupling& c) { return std::tie(c.reference, c.turn, c.target); });
  return couplings;
}

bool GoesBeyondTurn(const Coupling& first, const Coupling& last) {
  return std::tuple(last.turn - 1, last.target) > first.GetTarget();
}

bool DoCross(const std::vector<Coupling>& couplings) {
  const auto stepsBack = [](const Coupling& a, const Coupling& b) { return b.GetTarget() < a.GetTarget(); };
  return GoesBeyondTurn(couplings.front(), couplings.back()) ||
         std::ranges::adjacent_find(couplings, stepsBack) != couplings.end();
}

// If couplings don't cross, their leads cover less than a turn, so the turns begin after the widest gap between the
// leads. If couplings cross nevertheless, the next gaps are tried, too. If they cross with all of them, the couplings
// contradict each other. The widest gap is then used, as some couplings may lead around the whole wire after another
// one.
std::vector<Coupling> Unroll(const std::vector<Pair>& pairs, const Layout& reference, const Layout& target) {
  constexpr std::size_t nbTries = 16;
  std::vector<double> leads;
  for (const Pair& pair : pairs) leads.push_back(GetLead(pair, reference, target));
  std::ranges::sort(leads);
  std::vector<std::pair<double, double>> gaps;  // negative width, and the lead after the gap
  for (std::size_t k = 0; k < leads.size(); ++k) {
    gaps.push_back({(k ? leads[k - 1] : leads.back() - 1) - leads[k], leads[k]});
  }
  const std::size_t count = std::min(nbTries, gaps.size());
  std::ranges::partial_sort(gaps, gaps.begin() + static_cast<std::ptrdiff_t>(count));

  for (std::size_t k = 0; k < count; ++k) {
    std::vector<Coupling> couplings = FindTurns(pairs, gaps[k].second, reference, target);
    if (!DoCross(couplings)) return couplings;
  }
  return FindTurns(pairs, gaps[0].second, reference, target);
}

// ---------------------------------------------------------------------------------------------------------------------
// Contradictions

// Removes couplings that step back on the target, together with the previous one.
std::vector<Coupling> RemoveCrossings(const std::vector<Coupling>& couplings) {
  std::vector<Coupling> kept;
  for (const Coupling& coupling : couplings) {
    if (kept.empty() || kept.back().GetTarget() <= coupling.GetTarget()) {
      kept.push_back(coupling);
    } else {
      kept.pop_back();
    }
  }
  return kept;
}

// Returns the pairs from the first one to the same one a turn later.
std::vector<Pair> CloseTurn(std::vector<Coupling> couplings, const Layout& reference, const Layout& target) {
  while (!couplings.empty() && GoesBeyondTurn(couplings.front(), couplings.back())) couplings.pop_back();
  std::vector<Pair> pairs;
  if (couplings.empty()) return pairs;
  const int first = couplings.front().turn;
  for (const Coupling& coupling : couplings) {
    pairs.push_back({coupling.reference, coupling.target + (coupling.turn - first) * target.GetLength()});
  }
  pairs.push_back({pairs[0].reference + reference.GetLength(), pairs[0].target + target.GetLength()});
  return pairs;
}

// Merges places that are nearer to each other than the resolution. Places of vertices don't change.
void UniteNearPlaces(std::vector<Pair>& pairs, double Pair::*side, const Layout& layout) {
  const auto isNear = [&](const Pair& a, const Pair& b) {
    return a.*side != b.*side && std::fabs(a.*side - b.*side) < layout.GetResolution();
  };
  for (std::size_t k = 1; k < pairs.size(); ++k) {
    if (isNear(pairs[k - 1], pairs[k]) && !layout.GetVertexAt(pairs[k].*side)) pairs[k].*side = pairs[k - 1].*side;
  }
  for (std::size_t k = pairs.size() - 1; k-- > 1;) {
    if (isNear(pairs[k], pairs.back()) && !layout.GetVertexAt(pairs[k].*side)) pairs[k].*side = pairs.back().*side;
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Between two pairs

std::span<const double> GetVerticesBetween(const Layout& layout, double from, double to) {
  const std::vector<double>& places = layout.GetVertexPlaces();
  const auto first = std::ranges::upper_bound(places, from);
  return {first, std::ranges::lower_bound(first, places.end(), to)};
}

// Merges the vertices of both wires between two pairs, in the order of their fractions of the length.
class Stretch {
 public:
  Stretch(const Pair& from, const Pair& to, double resolution) : _from(from), _to(to), _resolution(resolution) {}

  void Fill(std::span<const double> references, std::span<const double> targets, std::vector<Pair>& pairs) const {
    std::size_t i = 0, j = 0;
    while (i < references.size() || j < targets.size()) {
      const double lead = i == references.size() ? 1
                          : j == targets.size()
                              ? -1
                              : GetShare(references[i], &Pair::reference) - GetShare(targets[j], &Pair::target);
      const bool isPair = i < references.size() && j < targets.size() && IsNear(lead);
      Pair pair = pairs.back();
      if (isPair) {
        pair = {references[i++], targets[j++]};
      } else if (lead < 0) {
        pair.reference = references[i++];
        pair.target = FindPartner(GetShare(pair.reference, &Pair::reference), pair.target, &Pair::target);
      } else {
        pair.target = targets[j++];
        pair.reference = FindPartner(GetShare(pair.target, &Pair::target), pair.reference, &Pair::reference);
      }
      pairs.push_back(pair);
    }
  }

 private:
  double GetLength(double Pair::*side) const { return _to.*side - _from.*side; }
  double GetShare(double place, double Pair::*side) const { return (place - _from.*side) / GetLength(side); }
  bool IsNear(double lead) const {
    const double shorter = std::min(GetLength(&Pair::reference), GetLength(&Pair::target));
    return std::fabs(lead) < 1e-6 || std::fabs(lead) * shorter < _resolution;
  }
  // Returns a new place, unless the last one or the end of the stretch is near.
  double FindPartner(double share, double last, double Pair::*side) const {
    const double place = _from.*side + share * GetLength(side);
    if (place < last + _resolution) return last;
    return place > _to.*side - _resolution ? _to.*side : place;
  }

  const Pair &_from, &_to;
  const double _resolution;
};

}  // namespace

HRESULT ZEOQDPolyWirePairs::Complete(const Layout& reference, const Layout& target, unsigned char topological) {
  if (reference.IsClosed() != target.IsClosed()) return E_FAIL;
  if (reference.IsClosed()) _Turn = {reference.GetLength(), target.GetLength()};
  std::vector<Pair> coupled;
  if (reference.IsClosed()) {
    if (_Pairs.empty()) return E_FAIL;
    for (auto& [first, second] : _Pairs) {
      first = reference.GetInFirstTurn(first);
      second = target.GetInFirstTurn(second);
    }
    coupled = CloseTurn(RemoveCrossings(Unroll(_Pairs, reference, target)), reference, target);
    if (coupled.empty()) return E_FAIL;
  } else {
    std::vector<Coupling> couplings;
    for (const Pair& pair : _Pairs) couplings.push_back({pair.reference, pair.target, 0});
    std::ranges::sort(couplings, {}, [](const Coupling& c) { return std::tie(c.reference, c.target); });
    coupled.push_back({0, 0});
    for (const Coupling& coupling : RemoveCrossings(couplings)) {
      coupled.push_back({coupling.reference, coupling.target});
    }
    coupled.push_back({reference.GetLength(), target.GetLength()});
  }
  UniteNearPlaces(coupled, &Pair::reference, reference);
  UniteNearPlaces(coupled, &Pair::target, target);

  const double resolution = std::max(reference.GetResolution(), target.GetResolution());
  _Pairs = {coupled.front()};
  for (std::size_t k = 1; k < coupled.size(); ++k) {
    const Pair &from = coupled[k - 1], &to = coupled[k];
    const auto references = GetVerticesBetween(reference, from.reference, to.reference);
    const auto targets = GetVerticesBetween(target, from.target, to.target);
    if (topological && references.size() == targets.size()) {
      for (std::size_t i = 0; i < references.size(); ++i) Add(references[i], targets[i]);
    } else {
      Stretch(from, to, resolution).Fill(references, targets, _Pairs);
    }
    _Pairs.push_back(to);
  }
  _Pairs.erase(std::unique(_Pairs.begin(), _Pairs.end()), _Pairs.end());
  assert(std::ranges::is_sorted(_Pairs, {}, &Pair::reference) && std::ranges::is_sorted(_Pairs, {}, &Pair::target));
  return S_OK;
}

// Pairs inside edges are usually removed: a pair that moves far along its edge would lead across the strip, and out of
// it.
void ZEOQDPolyWirePairs::KeepToVertices(double Pair::*side, const Layout& layout) {
  const auto isInEdge = [&](const Pair& pair) { return !layout.GetVertexAt(pair.*side); };
  if (!std::ranges::all_of(_Pairs, isInEdge)) {
    const bool losesEnds = isInEdge(_Pairs.front());  // only on closed wires, where both ends are one pair
    std::erase_if(_Pairs, isInEdge);
    if (losesEnds) Add(_Pairs.front().reference + _Turn.reference, _Pairs.front().target + _Turn.target);
    return;
  }
  const std::vector<double>& places = layout.GetVertexPlaces();
  for (Pair& pair : _Pairs) {
    const auto behind = std::ranges::lower_bound(places, pair.*side);
    if (behind == places.begin() || behind == places.end()) continue;
    const double before = *std::prev(behind);
    pair.*side = pair.*side - before < *behind - pair.*side ? before : *behind;
  }
  _Pairs.erase(std::unique(_Pairs.begin(), _Pairs.end()), _Pairs.end());
}

// ---------------------------------------------------------------------------------------------------------------------
// Chains of couplings

ZEOQDPolyWirePairs ZEOQDPolyWirePairs::Reverse() const {
  ZEOQDPolyWirePairs reversed;
  for (const Pair& pair : _Pairs) reversed.Add(pair.target, pair.reference);
  reversed._Turn = {_Turn.target, _Turn.reference};
  return reversed;
}

// Sorts the fans by their common place. On closed wires, places are those in the second turn, where equal places are
// equal numbers. The last pair is the first one there, so its fan may continue from the end of the list to the
// beginning.
std::vector<ZEOQDPolyWirePairs::Fan> ZEOQDPolyWirePairs::GetFans(double Pair::*side, double Pair::*other) const {
  const auto getInTurn = [&](double Pair::*wire, const Pair& pair) {
    return pair.*wire < _Turn.*wire ? pair.*wire + _Turn.*wire : pair.*wire;
  };
  std::vector<Fan> fans;
  const std::size_t count = _Pairs.size() - (_Turn.*side > 0 ? 1 : 0);
  for (std::size_t k = 0; k < count; ++k) {
    const double place = getInTurn(side, _Pairs[k]);
    if (fans.empty() || fans.back().place != place) fans.push_back({place, {}});
    fans.back().others.push_back(getInTurn(other, _Pairs[k]));
  }
  if (fans.size() > 1 && fans.front().place == fans.back().place) {
    std::vector<double>& others = fans.front().others;
    others.insert(others.begin(), fans.back().others.begin(), fans.back().others.end());
    fans.pop_back();
  }
  std::ranges::sort(fans, {}, &Fan::place);
  return fans;
}

// At a common place, the first points on both wires face each other, and so do the last ones. The points in between
// face each other in proportion.
ZEOQDPolyWirePairs ZEOQDPolyWirePairs::Follow(const ZEOQDPolyWirePairs& next) const {
  ZEOQDPolyWirePairs composed;
  const std::vector<Fan> before = GetFans(&Pair::target, &Pair::reference);
  const std::vector<Fan> behind = next.GetFans(&Pair::reference, &Pair::target);
  auto fan = behind.begin();
  for (const auto& [place, references] : before) {
    while (fan != behind.end() && fan->place < place) ++fan;
    if (fan == behind.end()) break;
    if (fan->place != place) continue;
    const std::vector<double>& targets = fan->others;
    const std::size_t most = std::max(references.size(), targets.size());
    const auto pick = [&](const std::vector<double>& places, std::size_t k) {
      if (most == 1) return places[0];
      const double share = static_cast<double>(k) / static_cast<double>(most - 1);
      return places[static_cast<std::size_t>(std::ceil(share * static_cast<double>(places.size() - 1) - 0.5 - 1e-9))];
    };
    for (std::size_t k = 0; k < most; ++k) composed.Add(pick(references, k), pick(targets, k));
  }
  return composed;
}
