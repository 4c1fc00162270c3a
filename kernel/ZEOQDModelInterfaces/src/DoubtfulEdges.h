#pragma once

#include <utility>
#include <vector>

class ZEODisjointSets;

// How skins meet around edges. Side s of skin k has the number 2 k + s.

using Sheets = std::vector<std::pair<int, int>>;  // skins in their order around an edge, each with the side met first
using Joints = std::vector<std::pair<int, int>>;  // sides that see the same region

// Behind each sheet lies the room in front of the next one.
Joints GetJointsAround(const Sheets& sheets);

// An edge where some sheets lie too near to each other to be told apart.
struct DoubtfulEdge {
  Sheets sheets;
  std::vector<unsigned char> areClear;  // by sheet: its order with the next one is known
};
// Chooses the orders around these edges that leave most regions apart, and joins the sides that meet there.
void JoinAtDoubtfulEdges(const std::vector<DoubtfulEdge>& doubtful, int nbSkins, ZEODisjointSets& sets);
