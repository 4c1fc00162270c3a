#pragma once

#include <gtest/gtest.h>

#include <algorithm>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace support {

// Checks the journal of a cut: every face of the result has to come from faces of the operands, and lie where they are.
// For wires, this applies to every edge.
inline void ExpectOrigins(const ZEOKVXJournalList& journal, const ZEOListPtrZEOBody& operands, const ZEOBody& result) {
  const int dimension = std::min<int>(result.GetDimension(), 2);
  for (const ZEOCell* cell : result.GetCells(dimension)) {
    const ZEOListPtrZEOGeometry sources = journal.GetFirsts(*cell, ZEOKVXJournal::OrItself);
    EXPECT_GT(sources.Size(), 0);
    ZEOMathBox box;
    cell->GetBoundingBox(box);
    for (const ZEOGeometry* source : sources) {
      const auto* origin = ZEOKVXCast<ZEOCell>(source);
      ASSERT_TRUE(origin && origin->GetDimension() == dimension);
      EXPECT_TRUE(std::ranges::any_of(operands, [&](const ZEOBody* body) { return body->IsHolding(*origin); }));
      ZEOMathBox boxOfOrigin;
      if (origin->GetBoundingBox(boxOfOrigin) < 0) continue;  // an infinite plane is everywhere
      EXPECT_TRUE(boxOfOrigin.IsContaining(box, 0.002));
    }
  }
}

}  // namespace support
