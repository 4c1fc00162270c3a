/*
 * A wire is laid out along its length, in either sense, and positions on this line are translated
 * into stretches of its edges and back. The first test walks through many intervals and checks
 * that the stretches follow each other without gaps and add up to the interval.
 */
#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/Bodies.h"

using namespace support;

namespace {

// Three edges, 3, 4 and 5 long. The stretches between two positions are as long as the positions are apart.
TEST(ZEOQDPolyWireLayout, LaysWiresOutByTheirLength) {
  const Factory factory;
  for (const bool isClosed : {false, true}) {
    // Both end points are 5 away from (3, 4, 0), so the open and the closed wire have the same
    // lengths.
    const ZEOBody* body =
        MakeWire(factory, {{0, 0, 0}, {3, 0, 0}, {3, 4, 0}, {isClosed ? 0.0 : -2.0, isClosed ? 0.0 : 4.0, 0}});
    const auto& wire = static_cast<const ZEOWire&>(*body->GetDomain(1));
    for (const short sense : {short(1), short(-1)}) {
      SCOPED_TRACE(testing::Message() << (isClosed ? "closed " : "open ") << sense);
      const ZEOQDPolyWireLayout layout(wire, sense);
      EXPECT_EQ(layout.IsClosed(), isClosed);
      EXPECT_DOUBLE_EQ(layout.GetLength(), 12);
      EXPECT_DOUBLE_EQ(layout.GetVertexPlaces()[1], sense == 1 ? 3 : 5);
      for (double from = 0; from < 12; from += 0.5) {
        // In a closed wire an interval may run past the end, for at most one turn.
        // `GetInFirstTurn` brings such positions back, for example 13 to 1.
        for (double to = from + 0.5; to <= (isClosed ? from + 12 : 12); to += 0.5) {
          double length = 0;
          for (const ZEOQDPolyWireLayout::Stretch& stretch : layout.GetStretches(from, to)) {
            double start = -1;
            ASSERT_TRUE(layout.Locate(*stretch.edge, stretch.from, start));
            EXPECT_NEAR(start, layout.GetInFirstTurn(from + length), 1e-9);
            // Parameters fall where an edge is passed against its curve, hence the absolute value.
            length += std::fabs(stretch.to.GetParam() - stretch.from.GetParam());
          }
          EXPECT_NEAR(length, to - from, 1e-9);
        }
      }
    }
  }
}

// The last edge adds nothing to the length, so two vertices have the same place.
TEST(ZEOQDPolyWireLayout, ATurnAlsoEndsWithATinyEdge) {
  const Factory factory;
  const ZEOBody* body = MakeWire(factory, {{0, 0, 0}, {3, 0, 0}, {3, 4, 0}, {1e-17, 0, 0}, {0, 0, 0}});
  const ZEOQDPolyWireLayout layout(static_cast<const ZEOWire&>(*body->GetDomain(1)));
  // The tiny length is lost when it is added to 12. The end of the wire must still be taken back
  // to 0.
  EXPECT_EQ(layout.GetInFirstTurn(layout.GetLength()), 0);
}

}  // namespace
