/*
 * Asks for the orientation of wires, a shell and a face about z and compares it with a table,
 * first for z and then for the opposite direction. A row holds the answer about z, and the one for
 * the other direction is derived from it. What can't be judged at all, such as an open wire or a
 * closed shell, fails with orientation 2 and ratio 0.
 */
#include "QDPolyBodyServices/ZEOQDPolyEvalTopoOriVsDir.h"

#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

using namespace testing;
using namespace support;

namespace {

using TopoOriVsDir = OperatorTest;

// A square with a hole.
Triangles MakeFrame() {
  Triangles frame = MakeSquare(3, 3);
  frame.corners.erase(frame.corners.begin() + 8, frame.corners.begin() + 10);  // of the square in the middle
  // The groups must keep one entry per triangle, so two entries go with the two erased triangles.
  frame.groups.resize(frame.corners.size());
  return frame;
}

}  // namespace

TEST_F(TopoOriVsDir, SeenFromBothSides) {
  const double high = 1, low = -1;
  const std::vector<ZEOMathPoint> counterClockwise = {{0, 0, 0}, {2, 0, high}, {2, 2, low}, {0, 2, 0}, {0, 0, 0}};
  const std::vector<ZEOMathPoint> clockwise(counterClockwise.rbegin(), counterClockwise.rend());
  // Its lobes have the areas 3 and 2.
  const std::vector<ZEOMathPoint> eight = {{0, 0, 0}, {4, 0, 0}, {4, -1, 0}, {2, -1, 0},
                                           {2, 1, 0}, {0, 2, 0}, {0, 0, 0}};
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOBody* frame = MakeBody(factory, MakeFrame(), Kind::Skin);
  const ZEOBody* square = MakeExactBody(factory, MakeSquare(2, 2, 1), Kind::Skin);
  // The left lobe of the eight runs counterclockwise around the area 3, the right one clockwise
  // around 2, so the larger one decides for 1. With equal lobes neither wins, and the answer is 2
  // although the call succeeds.
  const struct {
    const char* name;
    ZEOTopology* topology;
    short orientation;  // about z
    HRESULT code = S_OK;
    int ratio = 0;
  } cases[] = {
      {"wire", MakeWire(factory, counterClockwise), 1},
      {"wire, clockwise", MakeWire(factory, clockwise)->GetDomain(1), -1},
      {"exact wire", MakeExactWire(factory, clockwise), -1},
      {"exact shell", square->GetDomain(1), -1},
      {"face with a hole", frame->GetCells(2)[1], 1},
      {"lobes", MakeWire(factory, eight), 1, S_OK, 3},
      {"equal lobes", MakeWire(factory, {{0, 0, 0}, {2, 2, 0}, {2, 0, 0}, {0, 2, 0}, {0, 0, 0}}), 2},
      {"upright", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {0, 0, 0}}), 2},
      {"open wire", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}), 2, E_FAIL},
      {"closed shell", cube, 2, E_FAIL},
      {"volume", cube->GetCells(3)[1], 2, E_FAIL},
  };
  const int nbObjects = factory->GetNbObjects();
  for (const auto& [name, topology, expected, expectedCode, expectedRatio] : cases) {
    for (const ZEOMathDirection& direction : {ZEOMathK, -ZEOMathK}) {
      SCOPED_TRACE(Message() << name << ", z " << direction.GetZ());
      short orientation = 0;
      int ratio = -1;
      EXPECT_EQ(ZEOQDPolyEvalTopoOriVsDir(*topology, direction, nullptr).Compute(orientation, &ratio), expectedCode);
      // An undecided 2 is the same from both sides. Otherwise the sign turns with the direction:
      // -1 about z becomes 1 about -z.
      EXPECT_EQ(orientation, expected == 2 ? 2 : expected * direction.GetZ());
      EXPECT_EQ(ratio, expectedRatio);
    }
  }
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}
