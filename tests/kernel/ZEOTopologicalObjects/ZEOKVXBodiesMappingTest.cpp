/*
 * Compares a body of two cubes with bodies of a second factory: CreateBodiesMapping pairs them,
 * Compute does the work, and GetStatus then tells 0 for the same shape or 1 for a difference.
 */
#include "ZEOTopologicalObjects/ZEOKVXBodiesMapping.h"

#include <gmock/gmock.h>

#include <memory>

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

namespace {

using support::MakeBox;
using support::Triangles;

const Triangles Cube = support::MakeCube(2);
const Triangles Beside = support::MakeCube(2).Move(5, 0, 0);

struct Comparison {
  const char* name;
  Triangles result;
  int status;
};

// A shift of 0.004 on two axes still passes as the same body, one of 0.1 doesn't. The last case
// differs from Beside only in its top, at 1.1 instead of 1.
const Comparison Comparisons[] = {
    {"the same in another order", Triangles(Beside).Append(Cube), 0},
    {"a little moved", Triangles(Cube).Append(Beside).Move(0.004, 0, -0.004), 0},
    {"moved", Triangles(Cube).Append(Beside).Move(0.1, 0, 0), 1},
    {"one cube only", Cube, 1},
    {"another cube", Triangles(Cube).Append(MakeBox(ZEOMathPoint(4, -1, -1), ZEOMathPoint(6, 1, 1.1))), 1},
};

}  // namespace

TEST(ZEOKVXBodiesMapping, BodiesOfDifferentFactories) {
  support::Factory factory, other;
  ZEOBody* reference = support::MakeBody(factory, Triangles(Cube).Append(Beside));
  for (const Comparison& comparison : Comparisons) {
    const std::unique_ptr<ZEOKVXBodiesMapping> mapping(
        CreateBodiesMapping(reference, support::MakeBody(other, comparison.result), 0));
    mapping->Compute();
    EXPECT_EQ(mapping->GetStatus(), comparison.status) << comparison.name;
  }
  EXPECT_EQ(CreateBodiesMapping(reference, nullptr, 0), nullptr);
}
