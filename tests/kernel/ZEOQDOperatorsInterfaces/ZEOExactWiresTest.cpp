/*
 * Checks the operators that intersect, split and disconnect wires. Expected results are places,
 * piece lengths or source cells, which are easy to derive by hand from the coordinates. Helpers
 * build cutting bodies out of points and reduce a split body to one length for each wire. Where
 * the history of cells matters, a journal is passed to the operator through its top data and is
 * read after Run.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactWires.h"

#include <gmock/gmock.h>

#include <cmath>

#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "support/ExactBodies.h"

using namespace testing;
using namespace support;

namespace {

// Each point gets a domain of its own, in the order given, so that a test can find the vertex of
// the n-th point in domain n.
ZEOBody* MakePoints(ZEOGeoFactory& factory, const std::vector<ZEOMathPoint>& points) {
  ZEOBody* body = factory.CreateBody();
  for (const ZEOMathPoint& point : points) {
    ZEOVertex* vertex = factory.CreateVertex();
    vertex->SetGeometry(factory.CreateCartesianPoint(point));
    ZEOVertexInVolume* domain = factory.CreateVertexInVolume();
    domain->AddCell(*vertex, 1);
    body->AddDomain(*domain);
  }
  return body;
}

// Gives one length for each domain, in their order, and an empty list for a null body, so that a
// split without a result can be compared like the others. The domains must be wires.
std::vector<double> GetLengths(const ZEOBody* body) {
  std::vector<double> lengths;
  for (int k = 1; body && k <= body->GetNbDomains(); ++k) {
    double length = 0;
    const auto* wire = ZEOKVXCast<ZEOWire>(body->GetDomain(k));
    for (ZEOEdge* edge : wire->GetOrientedCells<ZEOEdge>()) length += edge->GetLength();
    // Rounding to six decimals lets the lists be compared with ==, although lengths computed from
    // cut edges may differ in the last digits.
    lengths.push_back(std::round(1e6 * length) / 1e6);
  }
  return lengths;
}

}  // namespace

TEST(ZEOIPQDTopIntersect, FindsPlacesAndTheirSources) {
  Factory factory;
  const std::vector<ZEOMathPoint> zigzag = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
  ZEOBody* wire = MakeExactWire(factory, zigzag);
  ZEOBody* cylinder =
      GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 4}, {1, 0, 0}));
  ZEOBody* rising = MakeExactWire(factory, {{0, 0, 4}, {0.5, 0, 4}, {1.5, 0, 5}});
  // Replaces the straight second edge by an arc of radius 1 around (0.5, 0, 5). Both its ends are
  // at distance 1 from that centre, and at (0.5, 0, 4) its tangent lies in the cap, so the wire
  // leaves the cap without a kink.
  rising->GetCells(1)[2]->SetGeometry(factory->CreateCircle(ZEOMathPlane({0.5, 0, 5}, -ZEOMathK, ZEOMathI), 1));
  ZEOBody* bend = MakeExactWire(factory, {{-0.5, 0, 3.5}, {0, 0, 4}, {0.5, 0, 4.5}});
  // Two arcs of radius 0.5, one centred below the cap and one above, meet at (0, 0, 4) with a
  // common tangent in the plane of the cap. The wire only touches that plane in direction but
  // still changes sides, so this has to count as a place.
  bend->GetCells(1)[1]->SetGeometry(factory->CreateCircle(ZEOMathPlane({0, 0, 3.5}, -ZEOMathI, ZEOMathK), 0.5));
  bend->GetCells(1)[2]->SetGeometry(factory->CreateCircle(ZEOMathPlane({0, 0, 4.5}, -ZEOMathK, ZEOMathI), 0.5));
  // The line through the cylinder has y = 0.6, which gives x = -0.8 and 0.8 at radius 1. In "along
  // a leg" the wires overlap from x = 1 to x = 2, which yields no place; only the crossing at (2,
  // 1, 0) does.
  const struct {
    const char* name;
    ZEOBody* wire;
    ZEOBody* other;
    std::vector<ZEOMathPoint> points;
    std::vector<int> nbSources;
  } cases[] = {
      {"crossing twice", wire, MakeExactWire(factory, {{1, -1, 0}, {1, 5, 0}}), {{1, 0, 0}, {1, 2, 0}}, {2, 2}},
      {"polyhedral, at an inner vertex", wire, MakeWire(factory, {{2, 0, 0}, {2, 0, 4}}), {{2, 0, 0}}, {3}},
      {"end on end", wire, MakeExactWire(factory, {{-1, 0, 0}, {0, 0, 0}}), {{0, 0, 0}}, {2}},
      {"along a leg", wire, MakeExactWire(factory, {{1, 0, 0}, {3, 0, 0}, {3, 1, 0}, {1, 1, 0}}), {{2, 1, 0}}, {2}},
      {"apart", wire, MakeExactWire(factory, {{1, -1, 0.01}, {1, 5, 0.01}}), {}, {}},
      {"through a cylinder",
       MakeExactWire(factory, {{-3, 0.6, 1}, {3, 0.6, 1}}),
       cylinder,
       {{-0.8, 0.6, 1}, {0.8, 0.6, 1}},
       {2, 2}},
      {"into a cap", MakeExactWire(factory, {{0.1, 0.2, 1}, {0.1, 0.2, 9}}), cylinder, {{0.1, 0.2, 4}}, {2}},
      {"along a cap, then smoothly away", rising, cylinder, {{0.5, 0, 4}}, {3}},
      {"smoothly through a cap", bend, cylinder, {{0, 0, 4}}, {3}},
  };
  for (const auto& test : cases) {
    ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
    ZEOTopData topData(nullptr, journal.Get());
    const ZEORef<ZEOIPQDTopIntersect> intersect(
        ZEOPQDCreateTopIntersect(factory.Get(), &topData, test.wire, test.other));
    // Finding no place is reported as 1, and the result may then be null, hence the check before
    // its vertices are taken.
    ASSERT_EQ(intersect->Run(), test.points.empty() ? 1 : 0) << test.name;
    ZEOListPtrZEOCell vertices;
    if (intersect->GetResult()) intersect->GetResult()->GetCells(vertices, 0);
    ASSERT_EQ(vertices.Size(), test.points.size()) << test.name;
    // The places are compared in order, so the points in the table must follow the order of the
    // result. Cell lists count from 1, the vectors from 0.
    for (int k = 0; k < vertices.Size(); ++k) {
      ZEOMathPoint point;
      ZEOKVXCast<ZEOVertex>(vertices[k + 1])->GetPoint(point);
      EXPECT_LT(point.DistanceTo(test.points[k]), 1e-9) << test.name;
      // The journal leads from a new vertex back to the cells it comes from. There are 2 where the
      // place is inside an edge or at the end of a wire, and 3 where it is at an inner vertex of a
      // wire.
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*vertices[k + 1]);
      EXPECT_EQ(sources.Size(), test.nbSources[k]) << test.name;
    }
  }
}

// Exact and polyhedral wires keep the same pieces.
TEST(ZEOIPQDTopSplit, KeepsSides) {
  Factory factory;
  const std::vector<ZEOMathPoint> open = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}},
                                  square = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}};
  // Sides alternate along the wire at each cut, starting on the left. The open wire is 8 long, and
  // cuts at 1 and 6 give pieces of 1, 5 and 2, of which the middle one is on the right. On the
  // closed wire of length 16, the piece through the start joins both ends: 16 - 5 = 11. Cutting it
  // once leaves one piece that has no side, so both sides are empty.
  const struct {
    const char* name;
    std::vector<ZEOMathPoint> wire, cuts;
    std::vector<double> left, right, all;
  } cases[] = {
      {"two cuts", open, {{1, 0, 0}, {4, 2, 0}}, {1, 2}, {5}, {1, 5, 2}},
      {"two cuts on one edge", open, {{3, 0, 0}, {1, 0, 0}}, {1, 5}, {2}, {1, 2, 5}},
      {"at the corner", open, {{4, 0, 0}}, {4}, {4}, {4, 4}},
      {"at the start", open, {{0, 0, 0}}, {}, {8}, {8}},
      {"no cut", open, {{9, 9, 9}}, {8}, {8}, {8}},
      {"closed", square, {{1, 0, 0}, {4, 2, 0}}, {11}, {5}, {11, 5}},
      {"closed, at its start", square, {{0, 0, 0}, {4, 2, 0}}, {10}, {6}, {6, 10}},
      {"closed, cut once", square, {{1, 0, 0}}, {}, {}, {16}},
  };
  for (const auto& test : cases) {
    ZEOBody* cuts = MakePoints(factory, test.cuts);
    for (ZEOBody* wire : {MakeExactWire(factory, test.wire), MakeWire(factory, test.wire)}) {
      // Side 1 keeps the left pieces, -1 the right ones and 0 keeps both.
      const auto split = [&](short side) {
        return GetLengths(GetResultOf(ZEOPQDCreateTopSplit(factory.Get(), nullptr, wire, side, cuts, nullptr)));
      };
      EXPECT_EQ(split(1), test.left) << test.name;
      EXPECT_EQ(split(-1), test.right) << test.name;
      EXPECT_EQ(split(0), test.all) << test.name;
      // The same wire is split three times, so it must still be in one piece afterwards.
      EXPECT_EQ(GetLengths(wire).size(), 1u) << test.name;
    }
  }
}

TEST(ZEOIPQDTopSplit, KeepsSelectedPieces) {
  Factory factory;
  // The edges are 1, 2, 3 and 4 long. The cutter crosses at x = 2, inside the second edge, and at
  // x = 6, on a vertex, which leaves pieces of 2, 4 and 4.
  ZEOBody* wire = MakeExactWire(factory, {{0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {6, 0, 0}, {10, 0, 0}});
  ZEOBody* cutter = MakeExactWire(factory, {{2, -1, 0}, {2, 1, 0}, {6, 1, 0}, {6, -1, 0}});
  ZEOListPtrZEOCell edges, vertices;
  wire->GetCells(edges, 1);
  wire->GetCells(vertices, 0);
  // A selected cell stands for the whole piece that contains it: keeping the third edge keeps the
  // piece from 2 to 6. The last vertex selects the piece from 6 to 10, so no part of the second
  // edge remains. That edge belongs to two pieces once it is cut, so it cannot select one and the
  // split fails.
  const struct {
    const char* name;
    ZEOListPtrZEOCell toRemove, toKeep;
    std::vector<double> lengths;
    int nbPiecesOfCutEdge;
  } cases[] = {
      {"nothing selected", {}, {}, {2, 4, 4}, 2},       {"an edge to keep", {}, {edges[3]}, {4}, 1},
      {"an edge to remove", {edges[1]}, {}, {4, 4}, 1}, {"a vertex to keep", {edges[1]}, {vertices[5]}, {4}, 0},
      {"an edge that is cut", {}, {edges[2]}, {}, 0},
  };
  for (const auto& test : cases) {
    ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
    ZEOTopData topData(nullptr, journal.Get());
    // Counted just before the operator is created, to show that a failed split leaves no new
    // objects in the factory.
    const int nbObjects = factory->GetNbObjects();
    const ZEORef<ZEOIPQDTopSplit> split(ZEOPQDCreateTopSplit(factory.Get(), &topData, wire, cutter, nullptr));
    split->SetSelectedCells(test.toRemove, test.toKeep);
    EXPECT_EQ(split->Run(), test.lengths.empty() ? 1 : 0) << test.name;
    EXPECT_EQ(GetLengths(split->GetResult()), test.lengths) << test.name;
    if (test.lengths.empty()) {
      EXPECT_EQ(factory->GetNbObjects(), nbObjects) << test.name;
    } else {
      // The images of the second edge are its parts in the kept pieces, from 1 to 2 and from 2 to
      // 3.
      const ZEOListPtrZEOGeometry images = journal->GetLasts(*edges[2]);
      EXPECT_EQ(images.Size(), test.nbPiecesOfCutEdge) << test.name;
    }
  }
}

// Cuts at the corner and at (4, 1, 0) give edges of 4, 1 and 3 in a single wire. The corner was a
// vertex already, yet its origin has to be named like that of the new vertex.
TEST(ZEOIPQDTopDisconnect, NamesTheOrigins) {
  Factory factory;
  ZEOBody* wire = MakeExactWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}});
  ZEOBody* cuts = MakePoints(factory, {{4, 0, 0}, {4, 1, 0}});
  const ZEORef<ZEOIPQDTopDisconnect> disconnect(ZEOPQDCreateTopDisconnect(factory.Get(), nullptr, wire, cuts, nullptr));
  ASSERT_EQ(disconnect->Run(), 0);
  const auto* result = ZEOKVXCast<ZEOWire>(disconnect->GetResult()->GetDomain(1));
  ASSERT_EQ(result->GetNbEdges(), 3);
  for (int rank = 0; rank <= 3; ++rank) {
    ZEOListPtrZEOCell origins;
    disconnect->GetOriginCells(*result->GetVertex(rank), origins);
    const bool isCut = rank == 1 || rank == 2;
    ASSERT_EQ(origins.Size(), isCut ? 1 : 0);
    if (isCut) {
      // Vertex ranks start at 0 and domains at 1. As the first vertex of the wire is not a cut,
      // the rank of a cut vertex is also the number of its point in the cutting body.
      EXPECT_EQ(origins[1], cuts->GetDomain(rank)->GetCell(1));
    }
  }
}
