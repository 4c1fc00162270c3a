/*
 * Takes excerpts of a large face near a box and checks that each triangle of the face is either in
 * the excerpt or listed as lying beyond it, exactly once. Those beyond may not have boxes that
 * meet the place, so nothing near can get lost.
 */
#include "QDPolyBodyServices/ZEOQDPolyFaceExcerpt.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// The box `place` contains some of the many squares of a sheet, or touches its corner, or is too far away to contain
// any.
TEST(ZEOQDPolyFaceExcerpt, HasAllThatIsNear) {
  const Factory factory;
  const ZEOBody& sheet = *MakeBody(factory, MakeSquare(100, 100), Kind::Skin);
  const auto& face = static_cast<const ZEOFace&>(*sheet.GetCells(2)[1]);
  ASSERT_TRUE(ZEOQDPolyFaceExcerpt::IsLarge(face));
  const ZEOPolyMeshView view = face.GetPolySurface()->GetMesh()->GetView();
  for (const ZEOMathBox& place : {ZEOMathBox({20.5, 30.5, -1}, {25.5, 33.5, 1}),
                                  ZEOMathBox({-5, -5, -1}, {0.5, 0.5, 1}), ZEOMathBox({20, 20, 5}, {25, 25, 6})}) {
    const auto excerpt = ZEOQDPolyFaceExcerpt::New(face, place);
    ASSERT_TRUE(excerpt);
    std::vector<int> all(excerpt->GetTriangles().begin(), excerpt->GetTriangles().end());
    for (const int triangle : excerpt->GetTrianglesBeyond()) {
      ZEOMathBox box;
      for (const int corner : view.GetVertices(triangle)) box.Add(view.position[corner]);
      EXPECT_FALSE(box.IsIntersecting(place));
      all.push_back(triangle);
    }
    std::ranges::sort(all);
    // No triangle appears twice, and together with the matching count this means that none is
    // missing.
    EXPECT_EQ(std::ranges::adjacent_find(all), all.end());
    EXPECT_EQ(std::ssize(all), view.count);
    // Just the third place lies above the sheet, from z = 5 to 6, and has to give an excerpt
    // without triangles or ends.
    EXPECT_EQ(excerpt->GetTriangles().Size() == 0, place.GetLow().GetZ() > 0);
    EXPECT_EQ(excerpt->GetEnds().empty(), excerpt->GetTriangles().Size() == 0);
  }
  ZEOMathBox whole;
  sheet.GetBoundingBox(whole);
  // A box around the whole sheet leaves nothing to cut away, so no excerpt is made.
  EXPECT_FALSE(ZEOQDPolyFaceExcerpt::New(face, whole));
}

}  // namespace
