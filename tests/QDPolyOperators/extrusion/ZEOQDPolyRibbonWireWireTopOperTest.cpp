/*
 * Builds ribbons between two wires and checks their faces, area, borders and journal. The fixture
 * creates the operator, and the tests set its options and couples before it runs, then read its
 * getters in a callback that they hand to Run. Flat ribbons are measured with a sign, so that a
 * ribbon facing the wrong way fails even if its size is right. The number of faces follows from
 * the vertices that get a counterpart on the other wire: a vertex without one adds a face.
 */
#include "public/ZEOQDPolyRibbonWireWireTopOper.h"

#include <map>

#include "ZEOMathematics/ZEOMathBox.h"
#include "support/StripTest.h"

namespace {

using std::numbers::pi;

class Ribbon : public StripTest {
 protected:
  // The orientation is 1 if the wires run the same way and -1 if they run against each other.
  ZEOQDPolyRibbonWireWireTopOper* Create(ZEOBody* reference, ZEOBody* target, short relativeOrientation = 1) {
    return ZEOCreatePolyRibbonWireWireTopOper(factory.Get(), NewTopData(), reference, target, relativeOrientation);
  }
  // Lets the tests name a place on an edge by its distance from the start of the polyline.
  static ZEOCrvParam At(const ZEOEdge& edge, double length) { return edge.GetPolyCurve()->ParamAtLength(length); }
  // Returns the area, negative if the ribbon faces down. Checks that it faces the same way everywhere.
  double GetAreaFromAbove(ZEOBody* result) {
    const double area = GetArea(result);
    // Sums the z parts of the triangles' areas, with the sign turned because of their winding.
    // This equals the full area only if the ribbon is level and faces one way: in a ribbon of 10,
    // one flipped triangle of 1 would leave 8.
    double projected = 0;
    const support::Triangles mesh = support::GetTriangles(*result);  // wound against the oriented normals
    for (const auto& [a, b, c] : mesh.corners) {
      projected -= ((mesh.points[b] - mesh.points[a]) ^ (mesh.points[c] - mesh.points[a])).GetZ() / 2;
    }
    EXPECT_NEAR(std::fabs(projected), area, 1e-6);
    return projected;
  }

  // The first corner is repeated at the end, which closes the wire. There are four different
  // corners, so the tests take their indices modulo 4.
  const Points square = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};
};

TEST_F(Ribbon, LiesBetweenOpenWires) {
  // The 2 inner vertices here and the 4 on the far wire lie at different shares of the length, so
  // the ribbon is divided 6 times into 7 faces.
  const Points near = {{0, 0, 0}, {2, 0, 0}, {6, 0, 0}, {10, 0, 0}};
  const Points far = {{0, 1, 0}, {1, 1, 0}, {3, 1, 0}, {5, 1, 0}, {8, 1, 0}, {10, 1, 0}};
  const Points back(far.rbegin(), far.rend());
  Points wave, beside;
  for (int k = 0; k <= 1000; ++k) {
    // The height jumps between -0.4 and 0.4 from point to point. The other wire takes a third of
    // the places, from k = 1 to k = 1000, so the two have different numbers of points.
    wave.push_back({0.01 * k, 0.4 * std::sin(1.7 * k), 0});
    if (k % 3 == 1) beside.push_back({0.01 * k, 1, 0});
  }
  // Goes along one wire and back along the other, which makes a closed polygon that runs
  // counterclockwise.
  Points outline = wave;
  outline.insert(outline.end(), beside.rbegin(), beside.rend());
  double noisyArea = 0;
  // Adds signed triangles that fan out from the first point. Those outside the polygon cancel out,
  // so the sum is right although the outline is far from convex.
  for (std::size_t k = 1; k < outline.size(); ++k) {
    noisyArea += ((outline[k - 1] - outline[0]) ^ (outline[k] - outline[0])).GetZ() / 2;
  }
  // A half circle of radius r with n bars has the area n * r * r * sin(pi / n) / 2. Both ends of
  // the ribbon lie on the x axis, so the difference of the two polygons is exact.
  const double ringArea = 0.5 * (100 * 60 * std::sin(pi / 60) - 81 * 40 * std::sin(pi / 40));
  // A positive area means that the target is on the left of the reference, seen from above. In the
  // last case the middle vertices are at half the length of both wires and face each other, so
  // there are 2 faces and not 3.
  const struct {
    const char* name;
    ZEOBody *reference, *target;
    short orientation;
    int nbFaces;
    double area;  // negative if it faces down
  } cases[] = {
      {"3 and 5 edges", MakeLegs(near), MakeLegs(far), 1, 7, 10},
      {"against each other", MakeLegs(near), MakeLegs(back), -1, 7, 10},
      {"on the right", MakeLegs(far), MakeLegs(near), 1, 7, -10},
      {"arcs with 60 and 40 bars", MakeWire({Arc(10, 0, pi, 60)}), MakeWire({Arc(9, 0, pi, 40)}), 1, 1, ringArea},
      {"noise", MakeWire({wave}), MakeWire({beside}), 1, 1, noisyArea},
      {"with their ends at one place", MakeLegs({{0, 0, 0}, {5, -1, 0}, {10, 0, 0}}),
       MakeLegs({{0, 0, 0}, {5, 1, 0}, {10, 0, 0}}), 1, 2, 10},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    auto* oper = Create(tried.reference, tried.target, tried.orientation);
    ZEOListPtrZEOCell edges[2];
    ZEOBody* result = Run(oper, [&] {
      oper->GetRibbonBoundaryEdgesFromRefWireBody(edges[0]);
      oper->GetRibbonBoundaryEdgesFromTargetWireBody(edges[1]);
    });
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(2).Size(), tried.nbFaces);
    const double area = GetAreaFromAbove(result);
    EXPECT_NEAR(area, tried.area, 1e-6);
    // Equal lengths show that the border covers the whole wire, with no part missing or listed
    // twice.
    EXPECT_NEAR(GetLength(edges[0]), GetLength(tried.reference->GetCells(1)), 1e-6);
    EXPECT_NEAR(GetLength(edges[1]), GetLength(tried.target->GetCells(1)), 1e-6);
    for (const ZEOCell* face : result->GetCells(2)) {  // it comes from two edges, and lies between them
      // The lists count from 1. The first source is the edge of the reference, the second that of
      // the target.
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*face);
      ASSERT_EQ(sources.Size(), 2);
      ZEOMathPoint inside;
      face->GetInnerPoint(inside);
      for (const int k : {1, 2}) {
        const auto& edge = static_cast<const ZEOCell&>(*sources[k]);
        EXPECT_TRUE((k == 1 ? tried.reference : tried.target)->IsHolding(edge));
        ZEOMathBox box;
        edge.GetBoundingBox(box);
        EXPECT_TRUE(box.GetLow().GetX() < inside.GetX() && inside.GetX() < box.GetHigh().GetX());
      }
    }
  }
}

// One face runs around a corner. Over its first wall, the upper wire has a hook, which isn't completely visible from
// any point of the lower wire.
TEST_F(Ribbon, HooksDontFold) {
  ZEOBody* reference = MakeWire({{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}});
  ZEOBody* target = MakeWire({{{0, 0, 5}, {6, 0, 4}, {7, 0, 6}, {5, 0, 5.5}, {7, 0, 8}, {10, 0, 7}, {10, 10, 7}}});
  ZEOBody* result = Run(Create(reference, target));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(2).Size(), 1);
  // The first wall is the signed area under the upper wire: 27 + 5 - 11.5 + 13.5 + 22.5 = 56.5,
  // where the hook's way back counts as negative. The second wall is 10 * 7. A fold would make the
  // measured area larger than this.
  EXPECT_NEAR(GetArea(result), 56.5 + 70, 1e-9);
}

// A leg of one wire that ends on the other one lies on no face.
TEST_F(Ribbon, PassesLegsToTheOtherWire) {
  // Both wires have an upright leg of 4 at x = 3, and the lower one's ends where the upper one's
  // begins. What remains is a face of 3 * 4 and, if there is a last leg, one of 2 * 4.
  for (const ZEOMathVector& last : {ZEOMathVector(2, 0, 0), {0, 2, 0}, {0, 0, 0}}) {
    Points low = {{0, 0, 0}, {3, 0, 0}, {3, 0, 4}};
    // With the zero vector the wires end with the upright leg, so the case without a neighbour
    // behind it is tried too.
    if (last.Norm() > 0) low.push_back(low.back() + last);
    Points high = low;
    for (ZEOMathPoint& point : high) point = point + ZEOMathVector(0, 0, 4);
    for (const bool isOneEdge : {false, true}) {
      ZEOBody* result =
          Run(isOneEdge ? Create(MakeWire({low}), MakeWire({high})) : Create(MakeLegs(low), MakeLegs(high)));
      ASSERT_TRUE(result);
      EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 4 * (3 + last.Norm()), 1e-9);
      EXPECT_FALSE(IsJournalWrong(*result));
    }
  }
}

TEST_F(Ribbon, PassesDoublePoints) {
  // A repeated point makes a bar of length zero, here inside one wire and at the end of the other.
  // The area stays 10 * 3.
  ZEOBody* reference = MakeWire({{{0, 0, 0}, {5, 0, 0}, {5, 0, 0}, {10, 0, 0}}});
  ZEOBody* target = MakeWire({{{0, 3, 0}, {10, 3, 0}, {10, 3, 0}}});
  ZEOBody* result = Run(Create(reference, target));
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetArea(result), 30, 1e-9);
}

// A surface that ends at the target may have a triangle between the target's points. If the ribbon had one there, too,
// it would lie on that.
TEST_F(Ribbon, HasNoTrianglesBesideAWire) {
  ZEOBody* reference = MakeWire({{{0, 0, 0}, {1, 0, 0}}});
  ZEOBody* target =
      MakeWire({{{-0.928155, 2.118882, 0}, {-0.925793, 2.118955, 0}, {-0.885363, 2.118947, 0}, {1, 2.119, 0}}});
  ZEOBody* result = Run(Create(reference, target));
  ASSERT_TRUE(result);
  const support::Triangles mesh = support::GetTriangles(*result);
  for (const auto& corner : mesh.corners) {
    // The reference is the line y = 0, so a triangle without a corner there would have its three
    // corners on the target.
    EXPECT_TRUE(std::ranges::any_of(corner, [&](int k) { return mesh.points[k].GetY() == 0; }));
  }
}

// The vertices at x = 2 and 6 are opposite those at 4 and 9.
TEST_F(Ribbon, JoinsWhatFacesEachOther) {
  using Oper = ZEOQDPolyRibbonWireWireTopOper;
  ZEOBody *reference = MakeLegs({{0, 0, 0}, {2, 0, 0}, {6, 0, 0}, {10, 0, 0}}),
          *target = MakeLegs({{0, 1, 0}, {4, 1, 0}, {9, 1, 0}, {10, 1, 0}});
  // Edges are counted from 1 and vertices from 0, so vertex 1 is the end of edge 1 and the start
  // of edge 2.
  const auto getEdge = [](const ZEOBody* body, int rank) -> ZEOEdge& { return *GetWire(*body).GetEdge(rank); };
  // Left alone, the inner vertices at 2, 6 and 4, 9 find no counterpart and give 5 faces. If they
  // are coupled in pairs, two divisions fall together with two others, and 3 faces remain.
  const struct {
    const char* name;
    std::function<void(Oper&)> tell;
    int nbFaces;
  } cases[] = {
      {"equal shares", [](Oper&) {}, 5},
      {"vertices in their order", [](Oper& oper) { oper.EnableTopologicalCouplingMode(); }, 3},
      {"given vertices",
       [&](Oper& oper) {
         for (const int k : {1, 2}) oper.SetCouplingPoints(GetVertex(*reference, k), GetVertex(*target, k));
       },
       3},
      {"edges with places on them",
       [&](Oper& oper) {
         for (const int k : {1, 2}) {
           // On the second pair of edges, the places are at x = 2 and 4 on the reference, and at x
           // = 4 and 7 on the target.
           const ZEOEdge &first = getEdge(reference, k), &second = getEdge(target, k);
           oper.SetCouplingCurves(getEdge(reference, k), getEdge(target, k), {At(first, 0), At(first, 2)},
                                  {At(second, 0), At(second, 3)});
         }
       },
       3},
      {"edges with points of them",
       [&](Oper& oper) {
         // These are numbers of points, counted from 1. Both edges are a single bar, so their ends
         // are coupled: 2 with 4, and 6 with 9.
         oper.SetCouplingCurves(getEdge(reference, 2), getEdge(target, 2), ZEORawCollint{1, 2}, ZEORawCollint{1, 2});
       },
       3},
      {"vertices with places inside edges",
       [&](Oper& oper) {
         // Couples x = 2 with x = 2 and x = 9 with x = 9, straight across. The four inner vertices
         // still lie at four different places, so there are 5 faces.
         oper.SetCouplingPoints(GetVertex(*reference, 1), getEdge(target, 1), At(getEdge(target, 1), 2));
         oper.SetCouplingPoints(getEdge(reference, 3), At(getEdge(reference, 3), 3), GetVertex(*target, 2));
       },
       5},
      {"all with one",
       [&](Oper& oper) {
         // The vertex at x = 2 is joined with 4, 9 and 10, which gives two triangles. Behind them,
         // the remaining two edges of the reference run to the target's last point.
         for (const int k : {1, 2, 3}) oper.SetCouplingPoints(GetVertex(*reference, 1), GetVertex(*target, k));
         // Names the couple of 2 and 4 once more, by a point of the edge. A repeated couple must
         // not add a face.
         oper.SetCouplingPoints(getEdge(reference, 1), 2, GetVertex(*target, 1));
       },
       5},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    Oper* oper = Create(reference, target);
    tried.tell(*oper);
    ZEOListPtrZEOFace faces;
    ZEOListPtrZEOCell origins[2];
    ZEOBody* result = Run(oper, [&] { oper->GetRibbonFacesWithOriginCells(faces, origins[0], origins[1]); });
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(2).Size(), tried.nbFaces);
    EXPECT_NEAR(GetAreaFromAbove(result), 10, 1e-9);
    ASSERT_EQ(faces.Size(), tried.nbFaces);
    // Compares addresses: the first face in the list has to come from the first edge of each wire,
    // however they are coupled.
    EXPECT_EQ(origins[0][1], &getEdge(reference, 1));
    EXPECT_EQ(origins[1][1], &getEdge(target, 1));
  }
}

// A coupled position near a point of the polyline may be moved to that point.
TEST_F(Ribbon, MovesCoupledPlaces) {
  // The place 4.7 is 0.3 away from the point at 5. A limit of 0.5 lets it move there, while with
  // 0.2 it stays.
  for (const auto& [shift, place] : {std::pair(0.5, 5.0), {0.2, 4.7}}) {
    ZEOBody *reference = MakeWire({{{0, 0, 0}, {5, 0, 0}, {10, 0, 0}}}),
            *target = MakeLegs({{0, 1, 0}, {5, 1, 0}, {10, 1, 0}});
    auto* oper = Create(reference, target);
    oper->SetMaxDistForEdgePointParamShift(shift);
    ZEOEdge& edge = *GetWire(*reference).GetEdge(1);
    oper->SetCouplingPoints(edge, At(edge, 4.7), GetVertex(*target, 1));
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // The reference is one edge, so a vertex inside it can come only from the couple.
    EXPECT_TRUE(std::ranges::any_of(result->GetCells(0), [&](const ZEOCell* vertex) {
      ZEOMathPoint point;
      static_cast<const ZEOVertex*>(vertex)->GetPoint(point);
      return point.DistanceTo({place, 0, 0}) < 1e-9;
    }));
  }
}

TEST_F(Ribbon, CanBeAFrame) {
  for (const bool isFrame : {false, true}) {
    auto* oper = Create(MakeLegs({{0, 0, 0}, {5, 0, 0}, {10, 0, 0}}), MakeLegs({{0, 1, 0}, {5, 1, 0}, {10, 1, 0}}));
    if (isFrame) oper->EnableSkeletonMode();
    oper->AddInformationToBoundariesFromRef(11);
    oper->AddInformationToBoundariesFromTarget(12);
    oper->AddInformationToSideBoundaries(13);
    oper->AddInformationToRibbonFaces(14);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetDimension(), isFrame ? 1 : 2);
    // Both wires have the length 10, and three edges of length 1 join them, at the ends and in the
    // middle. That holds with faces and without.
    EXPECT_NEAR(GetLength(result->GetCells(1)), 23, 1e-9);
    std::map<int, int> nbItems;
    for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
      if (item->GetInfo()) ++nbItems[item->GetInfo()->GetNumber()];
    }
    // In the frame the middle edge counts as a side, too. With faces it lies between two of them,
    // so just the two ends are left as sides.
    const std::map<int, int> ofFrame{{11, 2}, {12, 2}, {13, 3}}, ofFaces{{11, 2}, {12, 2}, {13, 2}, {14, 2}};
    EXPECT_EQ(nbItems, isFrame ? ofFrame : ofFaces);
  }
}

TEST_F(Ribbon, MayCrossItselfWhenNobodyLooks) {
  // The last leg comes down from (10, 5) to (5, -5) and crosses the first one at x = 7.5. In the
  // second pair the target changes sides at x = 5, so there the wires cross each other.
  const Points crossing = {{0, 0, 0}, {10, 0, 0}, {10, 5, 0}, {5, -5, 0}}, line = {{0, 0, 0}, {10, 0, 0}};
  Points above = crossing;
  for (ZEOMathPoint& point : above) point = point + ZEOMathK;
  for (const auto& [reference, target] : {std::pair(crossing, above), {line, {{0, 2, 0}, {10, -2, 0}}}}) {
    for (const bool isChecked : {true, false}) {
      auto* oper = Create(MakeLegs(reference), MakeLegs(target));
      // Without the final check the crossing ribbon is delivered; with it, the run fails and there
      // is no result.
      if (!isChecked) oper->DisableFinalAutoCheck();
      EXPECT_EQ(Run(oper) != nullptr, !isChecked);
      if (isChecked) {
        EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242");
      }
    }
  }
}

// The wires may start at any corner, and run either way.
TEST_F(Ribbon, LiesBetweenClosedWires) {
  for (int start = 0; start < 4; ++start) {
    for (const short sense : {1, -1}) {
      SCOPED_TRACE(testing::Message() << start << " " << sense);
      Points inner;
      for (int k = 0; k <= 4; ++k) {
        // The 4 keeps the index from going below zero: with start 0, sense -1 and k = 4 the sum is
        // 0. Start 1 and sense -1 give the corners 1, 0, 3, 2, 1.
        const ZEOMathPoint& corner = square[(start + 4 + sense * k) % 4];
        // The inner square reaches from 1 to 9, so the ring has the area 100 - 64 = 36.
        inner.push_back({1 + 0.8 * corner.GetX(), 1 + 0.8 * corner.GetY(), 0});
      }
      ZEOBody *reference = MakeLegs(square), *target = MakeLegs(inner);
      auto* oper = Create(reference, target, sense);
      oper->DoKeepUntouchedRefBoundaries();
      oper->DoKeepUntouchedTargetBoundaries();
      // Closed wires have no ends that belong together, and without a couple they are refused.
      // Target vertex k was made from the corner named here, so the couples run along the
      // diagonals.
      for (int k = 0; k < 4; ++k)
        oper->SetCouplingPoints(GetVertex(*reference, (start + 4 + sense * k) % 4), GetVertex(*target, k));
      // Starts as touched, so the test fails if the callback isn't run.
      unsigned char isTouched = 1;
      ZEOBody* result = Run(oper, [&] {
        isTouched = oper->GetTouchedStatusForRefWireBody() || oper->GetTouchedStatusForTargetWireBody();
      });
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetAreaFromAbove(result), 36, 1e-9);
      EXPECT_EQ(result->GetCells(2).Size(), 4);
      EXPECT_FALSE(isTouched);
      for (ZEOCell* edge : reference->GetCells(1)) EXPECT_TRUE(result->IsHolding(*edge));
    }
  }
}

TEST_F(Ribbon, ClosesWithOneEdge) {
  ZEOBody *reference = MakeWire({Arc(10, 0, 2 * pi, 60)}), *target = MakeWire({Arc(9, 0, 2 * pi, 45, 1)});
  auto* oper = Create(reference, target);
  oper->SetCouplingPoints(GetVertex(*reference, 0), GetVertex(*target, 0));
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // This is the side of a cone between the radii 10 and 9 with height 1: pi * (10 + 9) * sqrt(2).
  // The wires are polygons and slightly shorter than circles, hence the wide tolerance.
  EXPECT_NEAR(GetArea(result), 19 * pi * std::sqrt(2), 0.2);
  // The two closed wires are the border. The edge where the ribbon closes has the face on both
  // sides and doesn't count.
  EXPECT_EQ(GetBorder(*result).Size(), 2);
}

// Where the wires meet, the ribbon has no edge between them.
TEST_F(Ribbon, BeginsWhereWiresMeet) {
  ZEOBody *reference = MakeLegs({{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}), *target = polyFactory.CreateBody();
  ZEOWire* wire = polyFactory.CreateWire();
  // The target begins with the reference's own vertex, so the wires share a cell and not merely a
  // place.
  ZEOVertex* const ends[] = {&GetVertex(*reference, 0), kit.BuildPolyVertexInSpace({10, 5, 0})};
  wire->AddCell(*kit.BuildLinearEdgeBetweenPolyVertices(ends), 1);
  target->AddDomain(*wire);
  auto* oper = Create(reference, target);
  short presence = 0;
  ZEOListPtrZEOEdge atStart, atEnd;
  ZEOBody* result = Run(oper, [&] {
    oper->GetRibbonBoundaryEdgeFromRefWireVertex(*ends[0], &presence);
    oper->GetRibbonBoundaryEdgesFromStartRefWireVtx(atStart);
    oper->GetRibbonBoundaryEdgesFromEndRefWireVtx(atEnd);
  });
  ASSERT_TRUE(result);
  // The ribbon is a triangle with a base of 10 and a height of 5.
  EXPECT_NEAR(GetArea(result), 25, 1e-9);
  EXPECT_EQ(presence, 2);
  // The start has shrunk to the common vertex and has no edge. At the other end, one edge joins
  // the wires.
  EXPECT_EQ(atStart.Size(), 0);
  EXPECT_EQ(atEnd.Size(), 1);
}

TEST_F(Ribbon, RefusesWhatDoesNotMatch) {
  ZEOBody *open = MakeLegs({{0, 0, 1}, {5, 0, 1}}), *closed = MakeLegs(square), *other = MakeLegs(square);
  ZEOBody* skin = support::MakeBody(factory, support::MakeCube(1), support::Kind::Skin);
  ZEOBody* withoutEdges = polyFactory.CreateBody();
  // The body has a wire, but nothing in it, so it isn't enough to test for a missing domain.
  withoutEdges->AddDomain(*polyFactory.CreateWire());
  const struct {
    const char* name;
    ZEOBody *reference, *target;
    const char* error;
  } cases[] = {
      {"closed without couple", closed, other, "QDPolyInPolyRibbonWireWireInvalidCoupling_ERR_9241"},
      {"open and closed", open, closed, "QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243"},
      {"faces", open, skin, "QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243"},
      {"no edges", open, withoutEdges, "QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243"},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    const int nbObjects = factory->GetNbObjects();
    EXPECT_FALSE(Run(Create(tried.reference, tried.target)));
    // Stops here if there is no error, because the next line reads it.
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetMsgId().CStr(), tried.error);
    // A refusal must not leave half-built objects behind.
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

}  // namespace
