/*
 * Checks a mapping that leads from the cells and domains of one body to their images in another.
 * The mapping is filled from a journal of modelling steps, written back to a fresh journal, and
 * chained with a second mapping so that it leads to a third body. Steps supplies the two bodies
 * and the journal. Failing calls are tested for leaving the journal or the mapping as it was.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodiesMapping.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

namespace {

using testing::ElementsAre;

// Two wires of two edges each. The first wire becomes three edges, because its first edge was divided. The second one
// is split into two wires.
struct Steps {
  // The order of the members matters: they are initialized as declared, and MakeWires already uses
  // the factory for both bodies.
  support::Factory factory;
  ZEOBody* input = MakeWires({3, 3});
  ZEOBody* result = MakeWires({4, 2, 2});
  ZEORef<ZEOKVXJournalList> journal{new ZEOKVXJournalList(nullptr)};

  Steps() {
    journal->Report(ZEOKVXJournal::Subdivision, {Edge(input, 1, 1)}, {Edge(result, 1, 1), Edge(result, 1, 2)});
    journal->Report(ZEOKVXJournal::Modification, {Edge(input, 1, 2)}, {Edge(result, 1, 3)});
    journal->Report(ZEOKVXJournal::Modification, {Edge(input, 2, 1)}, {Edge(result, 2, 1)});
    journal->Report(ZEOKVXJournal::Modification, {Edge(input, 2, 2)}, {Edge(result, 3, 1)});
    journal->Report(ZEOKVXJournal::Modification, {VertexOf(input)}, {VertexOf(result)});
  }

  // Each count gives one wire with one edge less than points, so {4, 2, 2} has 3, 1 and 1 edges.
  // The wires of a body overlap along x, so the expected images rest on the journal and not on
  // position.
  ZEOBody* MakeWires(const std::vector<int>& nbPoints) {
    ZEOBody* body = factory->CreateBody();
    for (const int count : nbPoints) {
      std::vector<ZEOMathPoint> points;
      for (int x = 0; x < count; ++x) points.emplace_back(x, 0, 0);
      body->AddDomain(*support::MakeWire(factory, points)->GetDomain(1));
    }
    return body;
  }
  static ZEOCell* Edge(const ZEOBody* body, int wire, int rank) { return body->GetDomain(wire)->GetCell(rank); }
  static ZEOVertex* VertexOf(const ZEOBody* body) { return static_cast<ZEOWire*>(body->GetDomain(1))->GetVertex(0); }
};

TEST(ZEOQDPolyBodiesMapping, FromJournalAndBack) {
  const Steps steps;
  const ZEOBody &input = *steps.input, &result = *steps.result;
  ZEOQDPolyBodiesMapping mapping(*steps.input, *steps.result);
  ASSERT_EQ(mapping.UpdateMappingFromJournal(*steps.journal), S_OK);

  ZEOListPtrZEOCell images;
  mapping.GetImageCells(steps.Edge(&input, 1, 1), images);
  EXPECT_THAT(images, ElementsAre(steps.Edge(&result, 1, 1), steps.Edge(&result, 1, 2)));
  // Two images aren't a single one, so the answer is null. GetImageCells is the way to get both.
  EXPECT_FALSE(mapping.GetSingleImageCell(steps.Edge(&input, 1, 1)));
  EXPECT_EQ(mapping.GetSingleImageCell(steps.Edge(&input, 1, 2)), steps.Edge(&result, 1, 3));
  EXPECT_EQ(mapping.GetSingleImageCell(steps.VertexOf(&input)), steps.VertexOf(&result));
  // The journal reports no domains. Their images follow from the edges: those of wire 1 all end up
  // in wire 1, while those of wire 2 end up in wires 2 and 3.
  EXPECT_EQ(mapping.GetSingleImageDomain(input.GetDomain(1)), result.GetDomain(1));
  EXPECT_FALSE(mapping.GetSingleImageDomain(input.GetDomain(2))) << "it went into two";

  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  // Creation isn't accepted as the kind of step, and the refused call must leave the journal
  // empty.
  EXPECT_EQ(mapping.UpdateJournalFromMapping(*journal, ZEOKVXJournal::Creation), E_FAIL);
  EXPECT_FALSE(journal->Next(nullptr));
  ASSERT_EQ(mapping.UpdateJournalFromMapping(*journal, ZEOKVXJournal::Modification), S_OK);
  const ZEOListPtrZEOGeometry lasts = journal->GetLasts(*steps.Edge(&input, 1, 1));
  EXPECT_EQ(lasts.Size(), 2);
}

TEST(ZEOQDPolyBodiesMapping, Composition) {
  Steps steps;
  ZEOBody* last = steps.MakeWires({2, 2});
  // The image body of one mapping has to be the source body of the next. That holds for first and
  // next, whereas other starts at last and can't follow first.
  ZEOQDPolyBodiesMapping first(*steps.input, *steps.result), next(*steps.result, *last), other(*last, *last);
  first.UpdateMappingFromJournal(*steps.journal);

  // All edges of the result except one are mapped to the edge of the first wire.
  ZEOMapOfPtrToPtr domains, cells;
  domains.Insert(steps.result->GetDomain(1), last->GetDomain(1));
  for (const ZEOCell* cell : steps.result->GetCells()) {
    if (cell != steps.Edge(steps.result, 3, 1)) cells.Insert(cell, last->GetDomain(1)->GetCell(1));
  }
  next.SetMapping(domains, cells, {});
  EXPECT_EQ(first.ConcatenateWith(other), E_FAIL);
  EXPECT_EQ(first.ConcatenateWith(next), E_FAIL) << "one edge has no image";
  // Still the old image body: a failed concatenation must not leave the mapping half changed.
  EXPECT_EQ(first.GetImageBody(), steps.result);

  ZEOMapOfPtrToPtr lists;
  const ZEOListPtrZEOCell both{last->GetDomain(1)->GetCell(1), last->GetDomain(2)->GetCell(1)};
  // The map holds the address of the list, which stays alive until the end of the test. The cast
  // is needed because the list is const.
  lists.Insert(steps.Edge(steps.result, 3, 1), const_cast<ZEOListPtrZEOCell*>(&both));
  // This adds to the mapping set above and doesn't replace it. Otherwise the other four edges
  // would have lost their images and the next call would fail.
  next.SetMapping({}, {}, lists);
  ASSERT_EQ(first.ConcatenateWith(next), S_OK);
  EXPECT_EQ(first.GetSourceBody(), steps.input);
  EXPECT_EQ(first.GetImageBody(), last);
  EXPECT_EQ(first.GetSingleImageDomain(steps.input->GetDomain(1)), last->GetDomain(1));
  ZEOListPtrZEOCell images;
  first.GetImageCells(steps.Edge(steps.input, 1, 1), images);
  // The first edge was divided in two, and both parts lead to the same edge of last. The image is
  // listed once for each part, so duplicates are kept.
  EXPECT_THAT(images, ElementsAre(both[1], both[1]));
  first.GetImageCells(steps.Edge(steps.input, 2, 2), images);
  EXPECT_EQ(images, both);
}

}  // namespace
