/*
 * Checks that color and visibility are remembered for each object, that one object's settings
 * don't show on another, and that hiding can be undone.
 */
#include "ZEOGeometricObjects/ZEOKVXDebug.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

TEST(ZEOKVXDebug, RemembersColorAndDisplay) {
  support::Factory factory;
  ZEOVertex* shown = factory->CreateVertex();
  ZEOVertex* hidden = factory->CreateVertex();
  ZEOKVXDebug::PutColor(shown, 15, 0, 7);
  ZEOKVXDebug::NoShow(hidden);
  // A null object is accepted and ignored.
  ZEOKVXDebug::NoShow(nullptr);

  int red = 1, green = 1, blue = 1;
  // Without a stored color the caller's numbers stay untouched.
  EXPECT_FALSE(ZEOKVXDebug::GetColor(hidden, red, green, blue));
  EXPECT_EQ(red, 1);
  ASSERT_TRUE(ZEOKVXDebug::GetColor(shown, red, green, blue));
  EXPECT_THAT((std::vector{red, green, blue}), testing::ElementsAre(15, 0, 7));
  EXPECT_TRUE(ZEOKVXDebug::IsNoShow(hidden));
  EXPECT_FALSE(ZEOKVXDebug::IsNoShow(shown));
  ZEOKVXDebug::Show(hidden);
  EXPECT_FALSE(ZEOKVXDebug::IsNoShow(hidden));
}
