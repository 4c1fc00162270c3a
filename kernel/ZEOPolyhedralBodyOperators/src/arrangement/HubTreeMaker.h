#pragma once

#include "BoxTree.h"
#include "GridGeometry.h"
#include "Spines.h"

namespace Arrangement {

// Finds the vertices that many items of a tree have in common, the hubs, and makes their trees. Around a hub all boxes
// meet. But two triangles with a common vertex meet elsewhere only where they leave it in the same direction, and two
// with a common bar where they leave that in the same one. So a hub gets a tree of directions.
//
// What two items have in common decides who looks after them: the bar between two hubs when many share it, else the
// lower one of their common hubs.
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

  // Gives the hubs of each item, in order; nothing when there are none.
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

  // The directions in which an item leaves a hub, from one to the other, and how far beside them it may meet others.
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
  RawVector<int> _count;                  // by vertex: its items, or 0 when no two of them are a pair
};

}  // namespace Arrangement
