/*
 * Appends a domain's cells, each with its orientation times `sense`; -1 reverses them all.
 */
#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"

void ZEOQDPolyOrientedCells::Append(const ZEODomain& domain, int sense) {
  for (const auto& [cell, orientation] : domain.GetOrientedCells()) Append(*cell, sense * orientation);
}
