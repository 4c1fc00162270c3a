/*
 * Finds the boundary of a domain, and sorts cells into connected groups, which can become shells.
 * The grouping goes through a ZEOCellGraph whose cell numbers start at 0 and follow the order of
 * adding, while lists of orientations are read from 1. Wherever cells and orientations are handed
 * over together, this pairing of number and position must be kept.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOTopologicalObjects/ZEOCellGraph.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"

namespace {

// A group needs at least one face, since its first face supplies the container that creates the
// shell. Face number 0 takes orientations[1], number 1 takes orientations[2], and so on.
ZEOListPtrZEOShell CreateShellsOfGroups(const ZEOCellGraph& graph, const std::vector<std::vector<int>>& groups,
                                        const ZEORawCollint& orientations) {
  ZEOListPtrZEOShell shells;
  for (const std::vector<int>& group : groups) {
    ZEOShell* shell = graph.GetCell(group.front()).GetContainer()->CreateShell();
    for (const int face : group) shell->AddCell(graph.GetCell(face), static_cast<short>(orientations[face + 1]));
    shells.Append(shell);
  }
  return shells;
}

}  // namespace

HRESULT ZEOQDPolyDomainTools::GetBoundingCells(ZEODomain& domain, ZEOListPtrZEOCell& cells,
                                               ZEOListPtrZEOCell& adjacentCells, ZEORawCollint& orientations) {
  cells.RemoveAll();
  adjacentCells.RemoveAll();
  orientations.RemoveAll();
  if (domain.IsRemoved()) return E_FAIL;

  ZEOObjectNumbers nbUses;
  // The counts must be complete before a cell can be judged, so the domain is walked twice. Two
  // squares with a common edge give 8 uses of 7 edges: the common one counts 2 and is left out,
  // the other 6 are returned.
  ZEOForEachLowerUse(domain, [&](const ZEOCell& lower, int, const ZEOCell&) { ++nbUses[lower]; });
  ZEOForEachLowerUse(domain, [&](ZEOCell& lower, int side, ZEOCell& upper) {
    // A count of 1 isn't enough: what lies inside its upper cell has side 0 and bounds nothing.
    if (side == 0 || nbUses.Get(lower) != 1) return;
    cells.Append(&lower);
    adjacentCells.Append(&upper);
    orientations.Append(side);
  });
  return S_OK;
}

HRESULT ZEOQDPolyDomainTools::GetBoundingCells(ZEODomain& domain, ZEOListPtrZEOCell& cells) {
  ZEOListPtrZEOCell adjacentCells;
  ZEORawCollint orientations;
  return GetBoundingCells(domain, cells, adjacentCells, orientations);
}

HRESULT ZEOQDPolyDomainTools::GroupCellsIntoManifoldSets(const ZEOListPtrZEOCell& cells, ZEORawCollint& groupSizes,
                                                         ZEOListPtrZEOCell& orderedCells, unsigned char asWires,
                                                         ZEORawCollint* orientations) {
  const auto empty = [&] {
    groupSizes.RemoveAll();
    orderedCells.RemoveAll();
    if (orientations) orientations->RemoveAll();
  };
  // The input is read after this, so it must not be the same list as orderedCells.
  empty();
  ZEOCellGraph graph;
  ZEOSetOfPtr known;
  for (ZEOCell* cell : cells) {
    if (known.Insert(cell) == S_OK) graph.AddCell(*cell);
  }
  std::vector<short> signs(graph.GetNbCells());
  std::vector<int> group;
  for (int first = 0; first < graph.GetNbCells(); ++first) {
    // A nonzero sign marks a cell that an earlier group has taken.
    if (signs[first] != 0) continue;
    if (!graph.CollectGroup(first, group, signs)) {
      empty();
      return E_FAIL;
    }
    if (asWires && graph.GetCell(first).GetDimension() == 1) graph.SortChain(group, signs);
    // Sizes 3 and 2 mean that the first three ordered cells form one group and the next two
    // another.
    groupSizes.Append(static_cast<int>(group.size()));
    for (const int cell : group) {
      orderedCells.Append(&graph.GetCell(cell));
      if (orientations) orientations->Append(signs[cell]);
    }
  }
  return S_OK;
}

ZEOListPtrZEOShell ZEOQDPolyDomainTools::CreateShells(const ZEOListPtrZEOCell& faces,
                                                      const ZEORawCollint& orientations) {
  ZEOCellGraph graph;
  for (ZEOCell* face : faces) graph.AddCell(*face);
  return CreateShellsOfGroups(graph, graph.GetConnectedGroups(), orientations);
}

ZEOListPtrZEOShell ZEOQDPolyDomainTools::DivideShell(const ZEODomain& shell, const ZEOSetOfPtr& cuts) {
  ZEOCellGraph graph;
  ZEORawCollint orientations;
  for (const auto& [face, orientation] : shell.GetOrientedCells()) {
    graph.AddCell(*face);
    orientations.Append(orientation);
  }
  const std::vector<std::vector<int>> groups = graph.GetConnectedGroups(cuts);
  // An empty list tells the caller that there is nothing to divide, and no shell is created for a
  // single group.
  return groups.size() > 1 ? CreateShellsOfGroups(graph, groups, orientations) : ZEOListPtrZEOShell();
}
