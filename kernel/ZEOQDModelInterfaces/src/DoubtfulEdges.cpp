#include "DoubtfulEdges.h"

#include <algorithm>
#include <limits>
#include <map>
#include <numeric>

#include "WQ2CLAMP/ZEODisjointSets.h"

Joints GetJointsAround(const Sheets& sheets) {
  Joints joints;
  for (std::size_t k = 0; k < sheets.size(); ++k) {
    const auto& [skin, first] = sheets[k];
    const auto& [next, firstOfNext] = sheets[(k + 1) % sheets.size()];
    joints.emplace_back(2 * skin + 1 - first, 2 * next + firstOfNext);
  }
  return joints;
}

namespace {

// Finds the order of the sheets around an edge where some are too close to each other to be sorted. As regions are
// closed, most of the sides that meet here also meet at other edges.
class OrderFinder {
 public:
  // Sheets that can't be sorted form bundles. The first bundle starts where the order is certain, if it is certain
  // anywhere.
  OrderFinder(Sheets sheets, std::vector<unsigned char> areClear) : _sheets(std::move(sheets)) {
    const auto clear = std::ranges::find(areClear, 1);
    if (clear != areClear.end()) {
      const auto first = clear - areClear.begin() + 1;
      std::ranges::rotate(_sheets, _sheets.begin() + first % std::ssize(_sheets));
      std::ranges::rotate(areClear, areClear.begin() + first % std::ssize(areClear));
    } else {
      areClear[0] = 1;  // the start of the cycle is arbitrary
    }
    for (std::size_t k = 0; k < areClear.size(); ++k) {
      if (k == 0 || areClear[k - 1]) _bundles.emplace_back(k, k);
      _bundles.back().second = k + 1;
    }
    std::erase_if(_bundles, [](const auto& bundle) { return bundle.second - bundle.first > MaxSheetsInBundle; });
  }

  // The orders that merge the fewest regions. The first one is the measured order, if that is among them.
  struct BestOrders {
    std::vector<Joints> joints;
    int cost = std::numeric_limits<int>::max();
  };
  const BestOrders& FindBest(ZEODisjointSets& sets) {
    // The result depends only on which of the sides are joined already, so it is stored by that.
    std::vector<int> roots, pattern;
    for (const auto& [skin, first] : _sheets)
      for (const int side : {2 * skin, 2 * skin + 1}) {
        const int root = sets.Find(side);
        pattern.push_back(static_cast<int>(std::ranges::find(roots, root) - roots.begin()));
        roots.push_back(root);
      }
    const auto [known, isNew] = _known.try_emplace(std::move(pattern));
    if (isNew) known->second = TryAll(sets);
    return known->second;
  }

  const Sheets& GetSheets() const { return _sheets; }

 private:
  static constexpr std::size_t MaxSheetsInBundle = 5;  // more sheets have too many orders to try

  BestOrders TryAll(ZEODisjointSets& sets) const {
    BestOrders best;
    std::vector<int> order(_sheets.size());
    std::iota(order.begin(), order.end(), 0);
    do {
      Sheets sheets;
      for (const int k : order) sheets.push_back(_sheets[k]);
      Joints joints = GetJointsAround(sheets);
      const int cost = GetCost(sheets, joints, sets);
      if (cost < best.cost) best = {{}, cost};
      if (cost == best.cost) best.joints.push_back(std::move(joints));
    } while (best.cost > 0 && GoOn(order));
    return best;
  }

  // Advances to the next order, like a counter. Returns false after the last one.
  bool GoOn(std::vector<int>& order) const {
    return std::ranges::any_of(_bundles, [&](const auto& bundle) {
      return std::next_permutation(order.begin() + bundle.first, order.begin() + bundle.second);
    });
  }

  // Returns how many regions this order would merge. Merging both sides of a skin is worse than any number of other
  // merges.
  static int GetCost(const Sheets& sheets, const Joints& joints, ZEODisjointSets& sets) {
    std::map<int, int> lower;
    const auto find = [&](int side) {
      int set = sets.Find(side);
      for (auto next = lower.find(set); next != lower.end(); next = lower.find(set)) set = next->second;
      return set;
    };
    int cost = 0;
    for (const auto& [side, other] : joints) {
      const int one = find(side), two = find(other);
      if (one == two) continue;
      lower[std::max(one, two)] = std::min(one, two);
      ++cost;
    }
    for (const auto& [skin, first] : sheets)
      if (sets.Find(2 * skin) != sets.Find(2 * skin + 1) && find(2 * skin) == find(2 * skin + 1)) cost += 1000;
    return cost;
  }

  Sheets _sheets;
  std::vector<std::pair<std::size_t, std::size_t>> _bundles;  // begin and end of each
  // The results of `FindBest`, by the pattern of joined sides.
  std::map<std::vector<int>, BestOrders> _known;
};

void Join(const Joints& joints, ZEODisjointSets& sets) {
  for (const auto& [side, other] : joints) sets.Join(side, other);
}

// Joins the sides at all these edges, beginning with the edge whose order is determined best by the others. Returns how
// many regions were merged. If several orders are equally good, `withTrials` tries each of them and takes the one that
// leaves most regions separate in the end.
int JoinAtEdges(std::vector<OrderFinder*> edges, ZEODisjointSets& sets, bool withTrials) {
  int cost = 0;
  while (!edges.empty()) {
    const OrderFinder::BestOrders* best = nullptr;
    std::size_t next = 0;
    for (std::size_t k = 0; k < edges.size() && (!best || best->cost > 0); ++k) {
      const OrderFinder::BestOrders& orders = edges[k]->FindBest(sets);
      if (best && std::pair(orders.cost, orders.joints.size()) >= std::pair(best->cost, best->joints.size())) continue;
      best = &orders;
      next = k;
    }
    edges.erase(edges.begin() + next);
    cost += best->cost;
    const Joints* chosen = &best->joints[0];
    if (withTrials && best->joints.size() > 1) {
      const auto getTotal = [&](const Joints& joints) {
        ZEODisjointSets tried = sets;
        Join(joints, tried);
        return JoinAtEdges(edges, tried, false);
      };
      int least = std::numeric_limits<int>::max();
      for (const Joints& joints : best->joints)
        if (const int total = getTotal(joints); total < least) {
          least = total;
          chosen = &joints;
        }
    }
    Join(*chosen, sets);
  }
  return cost;
}

// Joins the sides at all these edges in two rounds: edges with a single best order come first.
void JoinAtManyEdges(const std::vector<OrderFinder*>& edges, ZEODisjointSets& sets) {
  std::vector<OrderFinder*> others;
  for (OrderFinder* edge : edges) {
    const OrderFinder::BestOrders& best = edge->FindBest(sets);
    best.joints.size() == 1 ? Join(best.joints[0], sets) : others.push_back(edge);
  }
  for (OrderFinder* edge : others) Join(edge->FindBest(sets).joints[0], sets);
}

}  // namespace

// Edges are decided together if they share a side about which nothing is known yet.
void JoinAtDoubtfulEdges(const std::vector<DoubtfulEdge>& doubtful, int nbSkins, ZEODisjointSets& sets) {
  std::vector<OrderFinder> edges;
  for (const auto& [sheets, areClear] : doubtful) edges.emplace_back(sheets, areClear);
  const int nbEdges = static_cast<int>(edges.size());
  std::vector<int> nbKnown(2 * nbSkins);  // by root of a set of sides: its size
  for (int side = 0; side < 2 * nbSkins; ++side) ++nbKnown[sets.Find(side)];
  ZEODisjointSets groups(nbEdges);
  std::map<int, int> firstAt;
  for (int k = 0; k < nbEdges; ++k)
    for (const auto& [skin, first] : edges[k].GetSheets())
      for (const int side : {2 * skin, 2 * skin + 1})
        if (nbKnown[sets.Find(side)] == 1) groups.Join(firstAt.try_emplace(side, k).first->second, k);

  std::map<int, std::vector<OrderFinder*>> edgesOf;
  for (int k = 0; k < nbEdges; ++k) edgesOf[groups.Find(k)].push_back(&edges[k]);
  constexpr std::size_t many = 300;
  for (const auto& [first, group] : edgesOf) {
    if (group.size() < many) {
      JoinAtEdges(group, sets, true);
    } else {
      JoinAtManyEdges(group, sets);
    }
  }
}
