/*
 * One mesh is made into an exact body, a polyhedral body and a polyhedral image, and all three
 * must agree about where the matter is. The two bodies are probed by a small step off each face to
 * both sides, and volumes are compared for all three.
 */
#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySolidOrientationChecker.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"
#include "support/ExactBodies.h"

using namespace testing;
using namespace support;

// A cube with a cubic void, exact and polyhedral: the oriented normals of all shells point into the matter, and
// triangles are wound to point out of it.
TEST(KernelConventions, MatterSide) {
  Factory factory;
  const Triangles mesh = MakeCube(4).Append(MakeCube(2).Invert());
  // Both cubes are centred at the origin, with sides at distances 2 and 1. From the middle of an
  // outer side a step of 0.1 leads to 1.9 or 2.1, from an inner one to 1.1 or 0.9.
  const auto isMatter = [](const ZEOMathPoint& point) {
    const double reach = point.GetMagnitude();
    return 1 < reach && reach < 2;
  };
  ZEOTopMathEvalToolKit tools(ZEOTolerance(), nullptr);
  for (ZEOBody* body : {MakeExactBody(factory, mesh), MakeBody(factory, mesh)}) {
    const ZEOListPtrZEODomain shells = body->GetDomains(2);
    ASSERT_EQ(shells.Size(), 2);
    for (const ZEODomain* shell : shells) {
      for (int rank = 1; rank <= shell->GetNbCells(); ++rank) {
        short orientation = 0;
        const auto* face = ZEOKVXCast<ZEOFace>(shell->GetCell(rank, &orientation));
        ZEOMathPoint point;
        ZEOMathDirection normal;
        ASSERT_EQ(tools.EvalPointAndNormalInFace(*face, point, normal), S_OK);
        EXPECT_TRUE(isMatter(point + 0.1 * orientation * normal));
        EXPECT_FALSE(isMatter(point - 0.1 * orientation * normal));
      }
    }
    // The outer cube has a volume of 64, and the void takes 8 of it.
    EXPECT_DOUBLE_EQ(Tessellate(*body, 0.01).GetVolume(), 56);
  }

  const ZEORef<ZEOPolyBody> image = MakePolyBody(mesh);
  EXPECT_DOUBLE_EQ(GetTriangles(*image).GetVolume(), 56);
  EXPECT_EQ(ZEOPolyBodySolidOrientationChecker(ZEOTolerance()).Run(*image), S_OK);
}
