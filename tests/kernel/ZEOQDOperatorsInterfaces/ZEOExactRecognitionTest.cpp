/*
 * Checks two ways of querying geometry: telling whether an edge is a line or a circle, and finding
 * the faces that a ray meets. Recognition takes one edge for each operator, and AskForCircle has
 * to come before Run to look for a circle. Picking collects bodies with their positions first and
 * then answers many rays, handing out an iterator for each.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactCellBuilder.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

// Edges along a circle from one angle to another, in either direction, exact and as a polyline that approximates the
// circle.
TEST(ZEOIPQDEdgeToCanonic, FindsTheArc) {
  Factory factory;
  ZEOCircle& circle = *factory->CreateCircle(ZEOMathPlane({1, 2, 3}, ZEOMathVector(0, 0, 1)), 2);
  // The third range passes a full turn, and its end angle is expected as 7 rather than reduced by
  // a turn. The second and fourth run backwards.
  for (const auto& [start, end] :
       {std::pair(0.5, 2.0), std::pair(4.0, 0.5), std::pair(5.0, 7.0), std::pair(1.0, 0.2)}) {
    const double low = std::min(start, end), high = std::max(start, end);
    ZEOExactCellBuilder builder(factory);
    ZEOVertex &from = *builder.CreateVertex(), &to = *builder.CreateVertex();
    ZEOEdge* exact = builder.CreateEdge(circle, start, end, from, to);
    ZEOListValZEOMathPoint points;
    // Nine points in eight equal steps, both ends included; from 0.5 to 2 the step is 0.1875.
    for (int k = 0; k <= 8; ++k) points.Append(circle.PointAt(start + k * (end - start) / 8));
    const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(points));
    ZEOEdge* polyhedral = factory->CreateEdge();
    // The polyline curve is given the circle it approximates, which lets recognition return that
    // very object for the polyhedral edge as well.
    polyhedral->SetGeometry(ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateCurve(*line, &circle));
    polyhedral->SetVertex(from, 1);
    polyhedral->SetVertex(to, -1);

    for (ZEOEdge* edge : {exact, polyhedral}) {
      const ZEORef<ZEOIPQDEdgeToCanonic> recognition(ZEOPQDCreateEdgeToCanonic(factory.Get(), nullptr, edge, 1));
      recognition->AskForCircle();
      ASSERT_EQ(recognition->Run(), 0);
      ZEOCrvLimits limits;
      EXPECT_EQ(recognition->GetCanonicalCurve(limits), &circle);
      ZEOMathPlane plane;
      double radius, startAngle, endAngle;
      ASSERT_TRUE(recognition->GetCircle(plane, radius, startAngle, endAngle));
      // The angles come in ascending order whatever the direction of the edge: for the range from
      // 4 to 0.5 they are 0.5 and 4.
      EXPECT_NEAR(startAngle, low, 1e-12);
      EXPECT_NEAR(endAngle, high, 1e-12);
    }
  }
}

// Being straight is not enough: the polyline joins the same two points as the exact line, but has
// no line as its geometry and is refused.
TEST(ZEOIPQDEdgeToCanonic, TellsLinesFromPolylines) {
  Factory factory;
  ZEOExactCellBuilder builder(factory);
  ZEOEdge* line = builder.CreateEdge({0, 0, 0}, {3, 0, 0}, *builder.CreateVertex(), *builder.CreateVertex());
  ZEOListPtrZEOCell polylines;
  MakeWire(factory, {{0, 0, 0}, {3, 0, 0}})->GetCells(polylines, 1);
  const auto isRecognised = [&](ZEOEdge* edge, bool asCircle) {
    const ZEORef<ZEOIPQDEdgeToCanonic> recognition(ZEOPQDCreateEdgeToCanonic(factory.Get(), nullptr, edge, 1));
    if (asCircle) recognition->AskForCircle();
    return recognition->Run() == 0;
  };
  EXPECT_TRUE(isRecognised(line, false));
  EXPECT_FALSE(isRecognised(line, true));
  EXPECT_FALSE(isRecognised(ZEOKVXCast<ZEOEdge>(polylines[1]), false));
}

// A cube from -1 to 1, moved by 10 along x.
TEST(ZEOIPQDPickOperator, MeetsFacesWhereTheyWereMoved) {
  Factory factory;
  const ZEORef<ZEOSoftwareConfiguration> configuration(GetKVXSoftwareConfiguration(8000));
  const ZEORef<ZEOIPQDPickOperator> picking(ZEOPQDCreatePickOperator(configuration.Get()));
  const ZEOMathTransformation move(ZEOMathVector(10, 0, 0));
  // The body keeps its own coordinates, and the position applies only to picking. Rays therefore
  // meet the cube between x = 9 and x = 11.
  ASSERT_EQ(picking->AddBody(MakeBody(factory, MakeCube(2)), move, 0, 0, 0, 0), S_OK);
  // The third ray would hit the cube where it was built, so it proves that the move is used. The
  // last one starts inside that old place and reaches the moved cube at x = 9.
  const struct {
    ZEOMathPoint origin;
    ZEOMathDirection direction;
    bool isMet;
  } cases[] = {{{9.5, 0.2, 5}, {0, 0, -1}, true},
               {{9.5, 0.2, 5}, {0, 0, 1}, false},
               {{0.5, 0.2, 5}, {0, 0, -1}, false},
               {{0.5, 0.2, 0.1}, {1, 0, 0}, true}};
  for (const auto& [origin, direction, isMet] : cases) {
    ASSERT_EQ(picking->Run(origin, direction), 0);
    // A ray that meets nothing is still a successful run. Its result may be no iterator or one
    // that is at its end, so the pointer starts as null and both are accepted.
    ZEOKVXPickOperatorResultIterator* places = nullptr;
    picking->GetResult(places);
    const ZEORef<ZEOKVXPickOperatorResultIterator> owner(places);
    EXPECT_EQ(places && !places->IsAtEnd(), isMet) << origin.GetX() << " " << direction.GetZ();
  }
}
