/*
 * Small bodies are built by hand or from meshes here, then queried, changed and queried again.
 * Each test has its own factory that creates its objects, so the tests share no state. Ranks of
 * cells, edges and domains start at 1, but the vertices of an edge domain start at rank 0. A side
 * of 1 or -1 tells the direction of a use, and 2 marks an edge or vertex that lies inside a face.
 */
#include "ZEOQDModelInterfaces/ZEOTopology.h"

#include <gmock/gmock.h>

#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

namespace {

// The start vertex gets side 1 and the end vertex side -1. If both are the same vertex, the edge
// is closed and uses it twice.
ZEOEdge* MakeEdge(ZEOGeoFactory& factory, ZEOVertex& start, ZEOVertex& end) {
  ZEOEdge* edge = factory.CreateEdge();
  edge->SetVertex(start, 1);
  edge->SetVertex(end, -1);
  return edge;
}

struct Use {
  const ZEOTopObject* object;
  int side;
  bool operator==(const Use&) const = default;
};

// Collects the uses in the order the cell reports them, and the tests compare this order too. The
// arrays have room for nine; the largest case has three.
std::vector<Use> GetUses(const ZEOCell& cell, const ZEOBody& body) {
  ZEOTopObject* objects[9];
  short sides[9];
  std::vector<Use> uses;
  for (int k = 0, count = cell.GetBoundedTopObjects(&body, objects, sides, 9); k < count; ++k) {
    uses.push_back({objects[k], sides[k]});
  }
  return uses;
}

// Spells the cells of the iterator as letters, by their positions in `cells`.
std::string Spell(ZEOCellIterator& iterator, const std::vector<const ZEOCell*>& cells) {
  std::string text;
  for (iterator.Begin(); !iterator.IsEnd(); iterator.Next()) {
    const auto found = std::find(cells.begin(), cells.end(), iterator.GetCell());
    text += found == cells.end() ? '?' : static_cast<char>('a' + (found - cells.begin()));
  }
  return text;
}

}  // namespace

// A face like the side of a cylinder: two closed edges, one seam; in it an inner edge and an isolated vertex.
TEST(ZEOTopology, UsesOfCells) {
  Factory factory;
  ZEOVertex *low = factory->CreateVertex(), *high = factory->CreateVertex(), *inner = factory->CreateVertex();
  ZEOEdge *bottom = MakeEdge(factory, *low, *low), *top = MakeEdge(factory, *high, *high);
  ZEOEdge *seam = MakeEdge(factory, *low, *high), *slit = MakeEdge(factory, *high, *inner);
  ZEOVertex* isolated = factory->CreateVertex();
  ZEOFace* face = factory->CreateFace();
  ZEOLoop *border = factory->CreateLoop(), *inside = factory->CreateLoop();
  ZEOVertexInFace* point = factory->CreateVertexInFace();
  // The border runs from low to low along the bottom, up the seam to high, backwards along the
  // top, and down the seam to low. Each edge begins where the last one ended, so the loop is
  // closed.
  face->AddEdge(*bottom, 1, *border, nullptr);
  face->AddEdge(*seam, 1, *border, nullptr);
  face->AddEdge(*top, -1, *border, nullptr);
  face->AddEdge(*seam, -1, *border, nullptr);
  face->AddEdge(*slit, 2, *inside, nullptr);
  face->AddVertex(*isolated, *point, nullptr);
  face->AddDomain(*border, ZEOLocationOuter);
  face->AddDomain(*inside, ZEOLocationInside);
  face->AddDomain(*point, ZEOLocationInside);
  ZEOShell* shell = factory->CreateShell();
  shell->AddCell(*face, 1);
  ZEOVertex* end = factory->CreateVertex();
  ZEOEdge* wireEdge = MakeEdge(factory, *high, *end);
  ZEOWire* wire = factory->CreateWire();
  wire->AddCell(*wireEdge, 1);
  ZEOBody* body = factory->CreateBody();
  body->AddDomain(*shell);
  body->AddDomain(*wire);

  struct Case {
    const char* name;
    const ZEOCell* cell;
    std::vector<Use> uses;
    bool isOnBorder;
  };
  // In these cases a cell is on the border exactly if it has fewer than two uses. The seam has
  // two, though both are by the same face. The closed bottom edge alone gives `low` two, and the
  // seam that starts there adds a third.
  const Case cases[] = {
      {"border edge", bottom, {{face, 1}}, true},
      {"seam", seam, {{face, 1}, {face, -1}}, false},
      {"inner edge", slit, {{face, 2}}, true},
      {"wire edge", wireEdge, {}, true},
      {"vertex of a closed edge", low, {{bottom, 1}, {bottom, -1}, {seam, 1}}, false},
      {"isolated vertex", isolated, {{face, 2}}, true},
      {"free end of the wire", end, {{wireEdge, -1}}, true},
      {"face of a free shell", face, {}, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(GetUses(*c.cell, *body), c.uses);
    EXPECT_EQ(c.cell->IsOnBorder(*body), c.isOnBorder);
  }
  EXPECT_EQ(body->GetSingleDomain(*slit), shell);
  EXPECT_EQ(body->GetSingleDomain(*high), nullptr) << "in the shell and in the wire";
  EXPECT_EQ(border->IsClosed(), 1);
  EXPECT_EQ(shell->IsClosed(), 0);

  short dimension = 0;
  unsigned char homogeneous = 1, manifold = 1;
  body->GetHighestDimension(dimension, homogeneous, &manifold);
  EXPECT_EQ(dimension, 2);
  EXPECT_EQ(homogeneous, 0);
  EXPECT_EQ(manifold, 1);
}

// Queries on a body reflect every change, whether or not its table of cells was built before.
TEST(ZEOTopology, BodiesFollowChanges) {
  Factory factory;
  ZEOBody* box = MakeBody(factory, MakeCube(2), Kind::Skin);
  ZEOBody* other = factory->CreateBody();
  other->AddDomain(*box->GetDomain(1));
  const ZEOListPtrZEOCell faces = box->GetCells(2);
  ZEOShell* shell = factory->CreateShell();
  ZEOBody* body = factory->CreateBody();
  body->AddDomain(*shell);
  // Each call makes 20 rounds of six queries, so an unchanged body is asked 120 times between two
  // changes. A failed ASSERT in the lambda leaves only the lambda, not the test.
  const auto expectToHold = [&](int count) {
    for (int round = 0; round < 20; ++round) {
      for (int k = 1; k <= 6; ++k) ASSERT_EQ(body->IsHolding(*faces[k]), k <= count) << count << " " << k;
    }
  };
  for (int count = 1; count <= 6; ++count) {
    // The face goes into a shell that the body already has, so the body must notice a change made
    // one level below it.
    shell->AddCell(*faces[count], 1);
    expectToHold(count);
    EXPECT_EQ(std::ssize(*shell->GetBoxesOfFaces()), count);
  }
  EXPECT_EQ(shell->IsClosed(), 1);
  // The boxes start at 0, so entries 0 and 1 belong to faces[1] and faces[2]. With the same
  // geometry they must agree, which boxes kept from before would not.
  faces[1]->SetGeometry(faces[2]->GetGeometry());
  EXPECT_EQ((*shell->GetBoxesOfFaces())[0].GetLow(), (*shell->GetBoxesOfFaces())[1].GetLow());
  body->RemoveDomain(*shell);
  expectToHold(0);

  // A new curve on an edge removes the labels of all objects that contain the edge. Another user of the edge removes
  // none.
  int label = 0;
  // `box` and `other` share one shell, so all three objects contain the edge that is changed
  // below, and all three must lose their labels.
  const auto setLabels = [&] {
    for (ZEOTopology* topology : std::initializer_list<ZEOTopology*>{box, other, box->GetDomain(1)}) {
      topology->SetLabel(ZEOTopology::GeometricLabel, 1);
      topology->SetLabel(ZEOTopology::TopologicalLabel, 0);
    }
  };
  setLabels();
  EXPECT_TRUE(box->IsInvalid());
  factory->CreateLoop()->AddCell(*box->GetCells(1)[1], 1);
  EXPECT_TRUE(other->GetLabel(ZEOTopology::GeometricLabel, label));
  EXPECT_EQ(label, 1);
  ZEOEdge* edge = static_cast<ZEOEdge*>(box->GetCells(1)[1]);
  edge->SetGeometry(edge->GetPolyCurve(), 1);
  for (const ZEOTopology* topology : std::initializer_list<ZEOTopology*>{box, other, box->GetDomain(1)}) {
    EXPECT_FALSE(topology->GetLabel(ZEOTopology::GeometricLabel, label));
    EXPECT_FALSE(topology->IsInvalid());
  }
}

// Edges in any order and orientation, each given by its two vertices.
TEST(ZEOTopology, CompletedDomains) {
  struct Case {
    const char* name;
    bool isLoop;
    std::vector<std::pair<int, int>> edges;
    std::string chain;  // the vertices in order; empty if the domain can't be ordered
  };
  // In a wire the first edge keeps its direction and the others are turned to fit. The hexagon
  // starts with 3-2 and 2-1, takes 0-1 and 5-0 backwards, and ends with 5-4 and 4-3: 3210543. The
  // edges of a loop aren't turned, so 0-1, 1-2 and 0-2 stay unordered: the last would have to run
  // from 2 to 0.
  const Case cases[] = {
      {"hexagon", false, {{3, 2}, {0, 1}, {4, 3}, {2, 1}, {5, 4}, {5, 0}}, "3210543"},
      {"open chain outwards from its second edge", false, {{1, 2}, {0, 1}, {3, 2}, {3, 4}}, "01234"},
      {"single closed edge", false, {{0, 0}}, "00"},
      {"star", false, {{0, 1}, {0, 2}, {0, 3}}, ""},
      {"two chains", false, {{0, 1}, {2, 3}}, ""},
      {"loop", true, {{2, 3}, {0, 1}, {3, 0}, {1, 2}}, "23012"},
      {"loop that passes a vertex twice", true, {{0, 1}, {3, 0}, {1, 2}, {0, 3}, {2, 0}}, "012030"},
      {"loop with an edge the wrong way", true, {{0, 1}, {0, 2}, {1, 2}}, ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    Factory factory;
    std::vector<ZEOVertex*> vertices(6);
    for (ZEOVertex*& vertex : vertices) vertex = factory->CreateVertex();
    ZEOEdgeDomain* domain = c.isLoop ? static_cast<ZEOEdgeDomain*>(factory->CreateLoop()) : factory->CreateWire();
    for (const auto& [start, end] : c.edges) domain->AddCell(*MakeEdge(factory, *vertices[start], *vertices[end]), 1);
    const ZEOCell* first = domain->GetCell(1);
    // S_OK comes back even if no order is found, so the result has to be read from the domain
    // itself.
    EXPECT_EQ(domain->Complete(), S_OK);

    std::string chain;
    for (int rank = 0; rank <= domain->GetNbEdges(); ++rank) {
      const auto found = std::find(vertices.begin(), vertices.end(), domain->GetVertex(rank));
      chain += static_cast<char>('0' + (found - vertices.begin()));
    }
    if (c.chain.empty()) {
      EXPECT_EQ(domain->GetCell(1), first) << "stays as it is";
    } else {
      EXPECT_EQ(chain, c.chain);
      EXPECT_EQ(domain->IsClosed(), chain.front() == chain.back());
      domain->Invert();
      EXPECT_EQ(domain->GetVertex(0), vertices[c.chain.back() - '0']);
      // A new start vertex parts the edge from its neighbour, or opens an edge that was closed in
      // itself, so IsClosed() must go by the present vertices.
      domain->GetEdge(1)->SetVertex(*factory->CreateVertex(), 1);
      EXPECT_EQ(domain->IsClosed(), 0);
    }
  }
}

// The first walk gives the cells their letters: a, c and e are edges, b, d and f the faces between
// them. Later walks are spelled with the same letters, even those in another body.
TEST(ZEOTopology, AroundAVertex) {
  Factory factory;
  ZEOBody* cube = MakeBody(factory, MakeCube(2), Kind::Skin);
  auto* vertex = static_cast<ZEOVertex*>(cube->GetCells(0)[1]);
  std::unique_ptr<ZEOVertexNeighborhood> fan(ZEOVertexNeighborhood::New(*vertex, *cube, nullptr));
  ASSERT_TRUE(fan);
  std::vector<const ZEOCell*> cells;
  for (; !fan->IsEnd(); fan->Next()) cells.push_back(fan->GetCell());
  ASSERT_EQ(Spell(*fan, cells), "abcdef") << "three edges and three faces, each once";
  for (int k = 0; k < 6; ++k) EXPECT_EQ(cells[k]->GetDimension(), k % 2 == 0 ? 1 : 2);

  // Turning from edge and face to the next ones leads once around the vertex.
  ZEOEdge* edge = const_cast<ZEOEdge*>(ZEOKVXCast<ZEOEdge>(cells[0]));
  ZEOFace* face = const_cast<ZEOFace*>(ZEOKVXCast<ZEOFace>(cells[1]));
  for (int k = 2; k <= 6; k += 2) {
    // The pair moves from a, b to c, d, then to e, f and back to a, b, where `k % 6` wraps the
    // index. The results replace the pair, so each turn starts from the last one.
    ASSERT_EQ(fan->Turn(*edge, *face, edge, face), S_OK);
    EXPECT_EQ(edge, cells[k % 6]);
    EXPECT_EQ(face, cells[(k + 1) % 6]);
  }

  // Without face d the fan is open; a wire edge comes last.
  ZEOShell* shell = factory->CreateShell();
  // Taking away d breaks the ring between c and e. The open fan runs from one of them to the
  // other, and either direction will do.
  for (ZEOCell* each : cube->GetCells(2)) {
    if (each != cells[3]) shell->AddCell(*each, 1);
  }
  ZEOWire* wire = factory->CreateWire();
  wire->AddCell(*MakeEdge(factory, *vertex, *factory->CreateVertex()), 1);
  ZEOBody* open = factory->CreateBody();
  // The wire is added before the shell, so its edge g can't come last merely because of the order
  // of the domains.
  open->AddDomain(*wire);
  open->AddDomain(*shell);
  cells.push_back(wire->GetCell(1));
  fan.reset(ZEOVertexNeighborhood::New(*vertex, *open, nullptr));
  EXPECT_THAT(Spell(*fan, cells), AnyOf("efabcg", "cbafeg"));
  EXPECT_EQ(fan->Turn(static_cast<const ZEOEdge&>(*cells[0]), static_cast<const ZEOFace&>(*cells[1]), edge, face),
            S_OK);
  EXPECT_EQ(edge, cells[2]);
  EXPECT_EQ(face, nullptr) << "a border";

  // If other cells follow a closed fan, its first edge is repeated at its end.
  cube->AddDomain(*wire);
  fan.reset(ZEOVertexNeighborhood::New(*vertex, *cube, nullptr));
  EXPECT_EQ(Spell(*fan, cells), "abcdefag");
}

// Continuity is measured along the path through the vertex, whatever the orientations of the edges.
TEST(ZEOTopology, Continuity) {
  Factory factory;
  // The path turns by about 0.06 degrees at its second point and by almost 90 degrees at its
  // third.
  const ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 0.001, 0}, {2, 1, 0}});
  auto* domain = static_cast<ZEOWire*>(wire->GetDomain(1));
  for (int round = 0; round < 2; ++round) {
    // Inverting swaps the two inner vertices and turns edges 1, 2, 3 into 3, 2, 1. So the smooth
    // vertex lies between edges 1 and 2 in the first round and between 2 and 3 in the second; the
    // sharp one has the other pair.
    const ZEOVertex& smooth = *domain->GetVertex(round == 0 ? 1 : 2);
    const ZEOVertex& sharp = *domain->GetVertex(round == 0 ? 2 : 1);
    EXPECT_EQ(smooth.GetContinuity(*domain->GetEdge(round + 1), *domain->GetEdge(round + 2), ZEOMathSharpAngle),
              ZEOSmooth);
    EXPECT_EQ(sharp.GetContinuity(*domain->GetEdge(2 - round), *domain->GetEdge(3 - round), ZEOMathSharpAngle),
              ZEOSharp);
    // Edges 1 and 3 don't meet, so one of them doesn't touch the vertex; this counts as sharp.
    EXPECT_EQ(sharp.GetContinuity(*domain->GetEdge(1), *domain->GetEdge(3), ZEOMathSharpAngle), ZEOSharp);
    domain->Invert();
  }
}

TEST(ZEOTopology, LinksToSupports) {
  Factory factory;
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  ZEOBody* support = MakeBody(factory, MakeCube(2), Kind::Skin);
  ZEOBody* wire = MakeWire(factory, {{0, 0, 1}, {1, 0, 1}});
  ZEOCell* face = support->GetCells(2)[1];
  ZEOCell* edge = support->GetCells(1)[1];
  ZEOCell* lying = wire->GetCells(0)[1];
  ZEOPoint* onFace = polyFactory.CreateCartesianPoint({0, 0, 1});
  EXPECT_EQ(lying->SetLyingOn(*face, onFace), S_OK);
  // A cell can lie on several supports, and a link needs no geometry. The lists below run in
  // parallel, in the order of the links, with null for the missing geometry.
  EXPECT_EQ(lying->SetLyingOn(*edge, nullptr), S_OK);
  EXPECT_EQ(factory->Remove(onFace), S_FALSE) << "the link uses it";

  ZEOListPtrZEOCell cells;
  ZEOListPtrZEOGeometry geometries;
  EXPECT_TRUE(lying->IsLyingOn(*support, &cells, &geometries));
  EXPECT_EQ(cells, (ZEOListPtrZEOCell{face, edge}));
  EXPECT_EQ(geometries, (ZEOListPtrZEOGeometry{onFace, nullptr}));
  EXPECT_FALSE(lying->IsLyingOn(*wire));

  // A link doesn't keep its support alive: the support can be removed, together with its links and their geometry.
  EXPECT_EQ(factory->Remove(support, 1), S_OK);
  // `cells` still holds the two supports from before, so GetSupports() has to empty it when no
  // link is left.
  lying->GetSupports(cells, geometries);
  EXPECT_EQ(cells.Size(), 0);
  EXPECT_TRUE(onFace->IsRemoved());

  // If a support is removed without its geometry, its curve stays, even if a link refers to it.
  ZEOBody* second = MakeWire(factory, {{0, 0, 1}, {2, 0, 1}});
  auto* line = static_cast<ZEOEdge*>(second->GetCells(1)[1]);
  ZEOGeometry* curve = line->GetGeometry();
  EXPECT_EQ(wire->GetCells(1)[1]->SetLyingOn(*line, curve), S_OK);
  ZEODomain* domain = second->GetDomain(1);
  // Users go before what they use: the body, then its domain, then the edge. The 0 keeps the
  // geometry, so the curve is still there afterwards and can be removed on its own.
  for (ZEOIKVXObject* object : std::initializer_list<ZEOIKVXObject*>{second, domain, line}) {
    EXPECT_EQ(factory->Remove(object, 0), S_OK);
  }
  EXPECT_FALSE(curve->IsRemoved());
  EXPECT_EQ(factory->Remove(curve), S_OK);
  EXPECT_EQ(factory->Remove(wire, 1), S_OK);
}

TEST(ZEOTopology, BoxesAndInnerPoints) {
  Factory factory;
  ZEOBody* solid = MakeBody(factory, MakeBox({0, 0, 0}, {1, 2, 4}));
  ZEOMathBox box;
  ZEOMathOBB oriented;
  ZEOMathPoint point;
  EXPECT_EQ(solid->GetBoundingBox(box), S_OK);
  EXPECT_DOUBLE_EQ(box.Volume(), 8);
  EXPECT_TRUE(solid->HasOrientedBox());
  EXPECT_EQ(solid->GetOrientedBox(oriented), S_OK);
  EXPECT_DOUBLE_EQ(oriented.Volume(), 8);
  EXPECT_EQ(solid->GetInnerPoint(point), S_OK);
  EXPECT_EQ(point, ZEOMathPoint(0.5, 1, 2));
  EXPECT_EQ(MakeWire(factory, {{0, 0, 0}, {0, 6, 0}})->GetInnerPoint(point), S_OK);
  EXPECT_EQ(point, ZEOMathPoint(0, 3, 0));
  EXPECT_EQ(factory->CreateBody()->GetBoundingBox(box), S_FALSE);

  // An exact half disc of radius 2 over the x axis.
  const auto makeVertex = [&](double x) {
    ZEOVertex* vertex = factory->CreateVertex();
    vertex->SetGeometry(factory->CreateCartesianPoint({x, 0, 0}));
    return vertex;
  };
  ZEOVertex *left = makeVertex(-2), *right = makeVertex(2);
  ZEOEdge *arc = MakeEdge(factory, *right, *left), *chord = MakeEdge(factory, *right, *left);
  arc->SetGeometry(factory->CreateCircle(ZEOMathPlane(), 2));
  // The line runs from -2 to 2 but the edge from 2 to -2, hence the -1. The arc has the same ends
  // and goes over the top, half of a circle of radius 2, so its length is 2 pi.
  chord->SetGeometry(factory->CreateLine(ZEOMathPoint(-2, 0, 0), ZEOMathPoint(2, 0, 0)), -1);
  EXPECT_DOUBLE_EQ(arc->GetLength(), 2 * ZEOPI);
  EXPECT_DOUBLE_EQ(chord->GetLength(), 4);
  ZEOFace* disc = factory->CreateFace();
  ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane());
  disc->SetGeometry(plane);
  EXPECT_TRUE(disc->IsInfinite());
  EXPECT_EQ(disc->GetBoundingBox(box), E_FAIL);
  ZEOLoop* loop = factory->CreateLoop();
  disc->AddEdge(*arc, 1, *loop, nullptr);
  disc->AddEdge(*chord, -1, *loop, nullptr);
  disc->AddDomain(*loop, ZEOLocationOuter);
  EXPECT_FALSE(disc->IsInfinite());
  EXPECT_EQ(disc->GetBoundingBox(box), S_OK);
  // The arc rises to y = 2 while both vertices lie at y = 0, so the box has to follow the curve
  // and not just its ends.
  EXPECT_DOUBLE_EQ(box.GetSize(0), 4);
  EXPECT_DOUBLE_EQ(box.GetSize(1), 2);
  EXPECT_EQ(disc->GetInnerPoint(point), S_OK);
  EXPECT_NEAR(point.GetX(), 0, 1e-9);
  EXPECT_TRUE(point.GetY() > 0.01 && point.GetY() < 1.99) << point.GetY();
}
