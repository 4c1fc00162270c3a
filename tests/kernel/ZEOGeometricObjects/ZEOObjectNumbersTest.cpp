/*
 * Checks that numbers are kept per object and not per tag, with three factories that each give the
 * same tags to their 200 vertices.
 */
#include <gtest/gtest.h>

#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

namespace {

TEST(ZEOObjectNumbers, TellsEqualTagsOfSeveralFactoriesApart) {
  const support::Factory factories[3];
  std::vector<const ZEOVertex*> vertices;
  for (int k = 0; k < 600; ++k) vertices.push_back(factories[k % 3]->CreateVertex());

  ZEOObjectNumbers numbers;
  EXPECT_EQ(numbers.Get(*vertices[0]), 0);
  // Numbers start at 1, so a stored one can't be mistaken for the 0 of an absent object.
  for (int k = 0; k < 300; k += 2) numbers[*vertices[k]] = k + 1;
  for (int k = 0; k < 600; ++k) EXPECT_EQ(numbers.Get(*vertices[k]), k < 300 && k % 2 == 0 ? k + 1 : 0) << k;
}

}  // namespace
