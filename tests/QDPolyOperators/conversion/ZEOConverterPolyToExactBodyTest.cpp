/*
 * Converts small polyhedral wires and lone vertices to exact bodies and compares the results with
 * their sources. The converter goes through Run where the result and the journal are enough, and
 * is held in a pointer where it must answer questions about images afterwards. Sources it can't
 * convert must give no result and leave the number of objects in the factory unchanged. The last
 * test has other operators convert their own results and follows the journal from the source to
 * the final body.
 */
#include "public/ZEOConverterPolyToExactBody.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"

using namespace testing;
using namespace support;

namespace {

class PolyToExact : public OperatorTest {
 protected:
  // Makes a wire of one edge through all points. With the orientation -1, it runs against its curve.
  ZEOBody* MakeLongEdge(ZEOListValZEOMathPoint points, short orientation = 1) {
    const ZEOQDPolyBasicToolKit kit(polyFactory, nullptr);
    // Lists of points count from 1, so these are the first and the last point. The points between
    // them only shape the curve and get no vertex.
    ZEOVertex* ends[] = {kit.BuildPolyVertexInSpace(points[1]), kit.BuildPolyVertexInSpace(points[points.Size()])};
    ZEOEdge* edge = polyFactory.CreateEdge();
    // The orientation goes to the vertices and to the curve alike. With -1 the ends swap their
    // sides, so the edge starts at the last point while the points of its curve keep their order.
    edge->SetVertex(*ends[0], orientation);
    edge->SetVertex(*ends[1], static_cast<short>(-orientation));
    edge->SetGeometry(polyFactory.CreateCurve(*ZEORef<ZEOPolyLine>(ZEOPolyCreatePolyLine(points))), orientation);
    return kit.CreateBodyFromListOfCells({edge});
  }

  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
};

}  // namespace

TEST_F(PolyToExact, WiresAndVertices) {
  const std::vector<ZEOMathPoint> open = {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}},
                                  closed = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 0, 0}};
  // The point (1, 0, 0) lies on a straight stretch and gives no vertex. Four segments thus become
  // three exact edges with four vertices, of length 2 + 3 + 3 = 8.
  const ZEOListValZEOMathPoint bent = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 3, 0}, {5, 3, 0}};
  const struct {
    const char* name;
    ZEOBody* body;
    int nbEdges, nbVertices;
    double length;
    // Only the bent edge tells the two types apart, with 5 items against 3. The other bodies give
    // equal counts.
    int nbCreations, nbModifications;  // in a journal of that type
  } cases[] = {
      {"open", MakeWire(factory, open), 2, 3, 5, 4, 4},
      {"closed", MakeWire(factory, closed), 3, 3, 4 + 2 * std::sqrt(2), 3, 3},
      {"one edge", MakeLongEdge(bent), 3, 4, 8, 5, 3},
      {"one edge, against its curve", MakeLongEdge(bent, -1), 3, 4, 8, 5, 3},
      {"vertices", MakeLoneVertices(factory, {{0, 0, 0}, {1, 2, 3}}), 0, 2, 0, 2, 2},
  };
  for (const auto& [name, body, nbEdges, nbVertices, length, nbCreations, nbModifications] : cases) {
    for (const int type : {ZEOKVXJournal::Creation, ZEOKVXJournal::Modification}) {
      SCOPED_TRACE(Message() << name << ", type " << type);
      ZEOConverterPolyToExactBody* oper = ZEOCreateConverterPolyToExactBody(factory.Get(), NewTopData(), body);
      oper->SetJournalType(type);
      const ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      EXPECT_TRUE(ZEOTopTools::IsAKVXExactTopology(result));
      EXPECT_EQ(result->GetCells(1).Size(), nbEdges);
      EXPECT_EQ(result->GetCells(0).Size(), nbVertices);
      EXPECT_NEAR(GetLength(*result), length, 1e-9);
      EXPECT_EQ(GetItems().size(),
                static_cast<std::size_t>(type == ZEOKVXJournal::Creation ? nbCreations : nbModifications));
      for (const Item& item : GetItems()) {
        // A source cell with several images is reported as a subdivision in both types of journal,
        // as the bent edge is with its three exact edges.
        EXPECT_EQ(item.type, item.lasts.Size() > 1 ? int{ZEOKVXJournal::Subdivision} : type);
        EXPECT_TRUE(body->IsHolding(*ZEOKVXCast<ZEOTopology>(item.firsts[1])));
        EXPECT_TRUE(result->IsHolding(*ZEOKVXCast<ZEOTopology>(item.lasts[1])));
      }
      if (nbEdges == 0) continue;
      const auto *wire = ZEOKVXCast<ZEOWire>(body->GetDomain(1)), *image = ZEOKVXCast<ZEOWire>(result->GetDomain(1));
      for (const int end : {0, nbEdges}) {
        ZEOMathPoint before, after;
        // The wires can differ in their number of edges, so each counts its own last vertex: 1 in
        // the source and 3 in the image for the bent edge. Comparing both ends also shows that the
        // image runs in the same sense.
        wire->GetVertex(end == 0 ? 0 : wire->GetNbEdges())->GetPoint(before);
        image->GetVertex(end)->GetPoint(after);
        EXPECT_LT(before.DistanceTo(after), 1e-12);
      }
    }
  }
}

TEST_F(PolyToExact, TellsImages) {
  ZEOBody* body = MakeLongEdge({{0, 0, 0}, {2, 0, 0}, {2, 3, 0}});
  // The operator has to outlive its run here, because the images are asked of it below.
  const std::unique_ptr<ZEOConverterPolyToExactBody> oper(
      ZEOCreateConverterPolyToExactBody(factory.Get(), NewTopData(), body));
  ZEOBody* result = nullptr;
  ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
  ZEOCell *edge = body->GetCells(1)[1], *start = static_cast<ZEOEdge*>(edge)->GetStartVertex();
  ZEOListPtrZEOCell images;
  oper->GetCellImages(edge, images);
  EXPECT_EQ(images, result->GetCells(1));
  // The single image is null when a cell has several, as this edge has two.
  EXPECT_EQ(oper->GetCellImage(edge), nullptr);
  EXPECT_TRUE(result->IsHolding(*oper->GetCellImage(start)));
  EXPECT_EQ(oper->GetDomainImage(body->GetDomain(1)), result->GetDomain(1));
  EXPECT_EQ(oper->GetCellImage(result->GetCells(1)[1]), nullptr);
  ZEOListPtrZEOGeometry created, reported;
  oper->GetCreatedGeometries(created);
  for (const Item& item : GetItems()) reported.Append(item.lasts);
  EXPECT_EQ(created.Size(), 2 + 2);
  EXPECT_EQ(created, reported);  // in the same order
}

// Bodies with faces aren't converted, and neither are bodies with both wires and lone vertices.
TEST_F(PolyToExact, OtherBodiesGiveNoResult) {
  ZEOBody* mixed = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}});
  mixed->AddDomain(*MakeLoneVertices(factory, {{5, 5, 5}})->GetDomain(1));
  for (ZEOBody* body : {mixed, MakeBody(factory, MakeCube(1)), MakeBody(factory, MakeSquare(1), Kind::Skin)}) {
    // Counted once the sources exist, so that an object left behind by a refused conversion shows.
    const int nbObjects = factory->GetNbObjects();
    EXPECT_EQ(Run(ZEOCreateConverterPolyToExactBody(factory.Get(), NewTopData(), body)), nullptr);
    EXPECT_EQ(code, S_FALSE);
    EXPECT_THAT(GetItems(), IsEmpty());
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
  EXPECT_EQ(ZEOCreateConverterPolyToExactBody(factory.Get(), NewTopData(), nullptr), nullptr);
  EXPECT_EQ(ZEOCreateConverterPolyToExactBody(factory.Get(), NewTopData(), MakeExactBody(factory, MakeCube(1))),
            nullptr);
}

// Any operator returns an exact result on request. Its journal leads to that result.
TEST_F(PolyToExact, OfResults) {
  ZEOBody* body = MakeLongEdge({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 3, 0}});
  // The wire has dimension 1, so a limit of 0 leaves the result polyhedral and a limit of 1
  // converts it. The same number therefore serves below as the expected truth value.
  for (const int maxDimension : {0, 1}) {
    const std::unique_ptr<ZEOQDPolyTopOperator> oper(
        ZEOCreatePolyWireOptimizerTopOper(factory.Get(), NewTopData(), body));
    EXPECT_TRUE(oper->SetConversionToExactResult(maxDimension));
    ZEOBody* result = nullptr;
    ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
    EXPECT_EQ(ZEOTopTools::IsAKVXExactTopology(result), maxDimension);
    // Neither 0 nor 1, so a status that isn't written shows.
    unsigned char isConverted = 2;
    oper->GetResultConversionStatus(isConverted);
    EXPECT_EQ(isConverted, maxDimension);
    const ZEOListPtrZEOGeometry images = journal->GetLasts(*body->GetCells(1)[1]);
    EXPECT_EQ(images, ZEOListPtrZEOGeometry(result->GetCells(1)));
  }

  // Results that can't be converted stay polyhedral.
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(
      ZEOCreatePoly3DPartitionTopOper(factory.Get(), NewTopData(), MakeBody(factory, MakeCube(1), Kind::Skin)));
  EXPECT_TRUE(oper->SetConversionToExactResult(3));
  ZEOBody* result = nullptr;
  ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
  EXPECT_TRUE(ZEOTopTools::IsAKVXPolyhedralTopology(result));
}
