#pragma once

#include "BoxTree.h"
#include "GridGeometry.h"
#include "Spines.h"

namespace Arrangement {

// Finds the hubs of a tree, which are vertices that many items have in common, and gives each a tree of its own. The
// boxes of all items around a hub overlap. But two triangles with a common vertex meet elsewhere only if they leave it
// in the same direction, and two with a common bar only if they leave the bar in the same direction. So the tree of a
// hub holds directions in place of positions.
//
// What two items have in common decides which tree finds them: that of the bar between two hubs if many items share it,
// otherwise that of the lower one of their common hubs.
class BoxTree::HubTreeMaker {
 public:
  HubTreeMaker(std::span<const Item> items, const GetCorners& getCorners, double gap, const GetVertices& getVertices,
               double slack, std::vector<HubTree>& hubTrees)
      : _items(items),
        _getCorners(getCorners),
        _gap(gap),
        _getVertices(getVertices),
        _slack(slack),
        _hubTrees(hubTrees) {}

  // Returns the hubs of each item, in the order of the items. Returns nothing if there are no hubs.
  RawVector<Hubs> Run();

 private:
  void CountItems();
  void LeaveOutVerticesWithoutPairs();
  Hubs GetHubs(int item) const;
  std::vector<BookBar> FindBooks(std::span<const Hubs> hubsOf) const;
  void AddSpines(std::span<const Spine> spines, RawVector<Hubs>& hubsOf) const;
  bool IsVertex(int hub) const { return hub < static_cast<int>(_count.size()); }
  void AddShelf(const Spine& spine, std::vector<int> items, std::span<const Hubs> hubsOf);
  void AddHubTree(int hub, std::vector<int> items, std::span<const Hubs> hubsOf);
  void AddBook(int from, int to, std::vector<int> items);

  // The directions in which an item leaves a hub: an arc from one to the other. `margin` is how far beside the arc the
  // item may still meet others.
  struct Arc {
    Real3 one, two;  // units
    double margin;
  };
  Arc GetArc(int hub, int item) const;
  Box GetBoxFrom(int hub, int item) const;
  ZEOSlantBox GetSlantBoxFrom(int hub, int item) const;
  Box GetBoxAround(int from, int to, int item) const;

  std::span<const Item> _items;
  const GetCorners& _getCorners;
  const double _gap;
  const GetVertices& _getVertices;
  const double _slack;
  std::vector<HubTree>& _hubTrees;
  RawVector<std::array<int, 3>> _vertex;  // by item
  RawVector<int> _count;                  // by vertex: number of its items, or 0 if no two of them are a pair
};

}  // namespace Arrangement
