/*
 * Lists the bars of a tetrahedron that join a dense node to a light one, in order around the cut,
 * from a table of 32 cases filled on the first call.
 */
#include "orm/ZEOQDPolyORMPlainCuts.h"

#include <algorithm>

#include "orm/ZEOQDPolyORMElement.h"

namespace {

ZEOQDPolyORMCutBars Find(unsigned int areDense, int sense) {
  int dense[4], light[4], nbDense = 0, nbLight = 0;
  for (int k = 0; k < 4; ++k) (areDense >> k & 1 ? dense[nbDense++] : light[nbLight++]) = k;
  if (nbDense == 0 || nbLight == 0) return {};
  const int first = nbDense == 3 ? light[0] : dense[0];
  const auto& opposite = ZEOQDPolyORMElement::NodeOppositeToFacet;
  const int facet = static_cast<int>(std::ranges::find(opposite, first) - opposite.begin());
  std::array<int, 3> others = ZEOQDPolyORMElement::GetOutwardFacet(facet, sense);
  if (nbDense == 1) return {3, {{{first, others[0]}, {first, others[1]}, {first, others[2]}}}};
  // The lone node is light here, so two bars are swapped to keep the cut turned the same way
  // relative to the dense side.
  if (nbDense == 3) return {3, {{{first, others[0]}, {first, others[2]}, {first, others[1]}}}};
  const int second = dense[1];
  // With second in front, the other two are the light nodes, and successive bars below share a
  // node.
  std::ranges::rotate(others, std::ranges::find(others, second));
  return {4, {{{first, others[1]}, {first, others[2]}, {second, others[2]}, {second, others[1]}}}};
}

}  // namespace

const ZEOQDPolyORMCutBars& ZEOQDPolyORMCutBars::Get(unsigned int areDense, int sense) {
  static const auto table = [] {
    std::array<ZEOQDPolyORMCutBars, 32> all;
    for (unsigned int k = 0; k < 32; ++k) all[k] = Find(k % 16, k < 16 ? 1 : -1);
    return all;
  }();
  return table[areDense + (sense > 0 ? 0 : 16)];
}
