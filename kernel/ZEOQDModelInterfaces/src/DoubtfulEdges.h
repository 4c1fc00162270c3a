#pragma once

#include <utility>
#include <vector>

class ZEODisjointSets;

// How skins meet around edges. Side s of skin k has the number 2 k + s.

// Skins in their order around an edge, each with the side that is met first.
using Sheets = std::vector<std::pair<int, int>>;
// Pairs of sides that bound the same region.
using Joints = std::vector<std::pair<int, int>>;

// Between each sheet and the next one lies a single region: joins the two sides that bound it.
Joints GetJointsAround(const Sheets& sheets);

// An edge where some sheets are too close to each other to be sorted.
struct DoubtfulEdge {
  Sheets sheets;
  std::vector<unsigned char> areClear;  // by sheet: whether its order with the next one is certain
};
// Chooses the orders around these edges that leave the most regions separate, and joins the sides that meet there.
void JoinAtDoubtfulEdges(const std::vector<DoubtfulEdge>& doubtful, int nbSkins, ZEODisjointSets& sets);
