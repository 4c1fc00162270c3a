/*
 * Finds how cells are oriented in a body, what bounds them and what they bound, and uses this to
 * report removals. The report counts the uses of each bounding cell among the removed cells, then
 * looks up its neighbours in the bodies before and after.
 */
#include "ZEOQDPolyExtractionTools.h"

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"

ZEORawCollint ZEOQDPolyGetOrientationsInBody(const ZEOListPtrZEOCell& cells, const ZEOBody& body) {
  ZEORawCollint orientations;
  for (const ZEOCell* cell : cells) {
    short orientation = 1;
    cell->GetOrientationInBody(body, orientation);
    orientations.Append(orientation);
  }
  return orientations;
}

std::vector<ZEOQDPolyBoundingCell> ZEOQDPolyGetBoundingCells(const ZEOListPtrZEOCell& cells) {
  std::vector<ZEOQDPolyBoundingCell> bounding;
  ZEOObjectNumbers rankOf;
  for (ZEOCell* cell : cells) {
    ZEOForEachLowerUse(*cell, [&](ZEOCell& lower, int) {
      // Ranks start at 1, so that 0 marks a cell not met yet. The entry is reached by rank because
      // the vector may move its elements as it grows.
      int& rank = rankOf[lower];
      if (rank == 0) {
        bounding.push_back({&lower, 0, nullptr});
        rank = static_cast<int>(bounding.size());
      }
      ZEOQDPolyBoundingCell& entry = bounding[rank - 1];
      ++entry.nbUses;
      entry.bounded = cell;
    });
  }
  return bounding;
}

ZEOListPtrZEOGeometry ZEOQDPolyGetBoundedCells(const ZEOCell& cell, const ZEOBody& body) {
  ZEOListPtrZEOCell bounded;
  cell.GetBoundedCells(body, bounded, cell.GetDimension() + 1);
  return ZEOListPtrZEOGeometry(bounded);
}

void ZEOQDPolyReportRemovedCells(ZEOKVXJournalList& journal, const ZEOListPtrZEOCell& cells, const ZEOBody& before,
                                 const ZEOBody& after) {
  journal.ReportDeletion(ZEOListPtrZEOGeometry(cells));
  ZEOListPtrZEOGeometry removed;
  for (const ZEOQDPolyBoundingCell& bounding : ZEOQDPolyGetBoundingCells(cells)) {
    const int nbLeft = ZEOQDPolyGetBoundedCells(*bounding.cell, after).Size();
    if (nbLeft == 0 && bounding.nbUses == 1) removed.Append(bounding.cell);
    // With two or more cells left, it still separates cells and nothing is reported.
    if (nbLeft != 1) continue;
    // Here the remaining cell ends now. The sources are the removed cells and the remaining one.
    const ZEOListPtrZEOGeometry sources = ZEOQDPolyGetBoundedCells(*bounding.cell, before);
    // If an edge joined three faces and two were removed, nbUses is 2 and there must be 3 sources.
    // If the numbers differ, the creation is reported without sources.
    const bool areAll = sources.Size() == bounding.nbUses + 1;
    journal.ReportCreation(areAll ? sources : ZEOListPtrZEOGeometry(), bounding.cell);
  }
  if (removed.Size() > 0) journal.ReportDeletion(removed);
}
