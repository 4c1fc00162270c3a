/*
 * Cuts surface models along lines of equal density and checks the faces, edges and wires that
 * result against lengths and areas worked out by hand. Each test builds a small model, creates an
 * operator through Create, sets what to keep and hands it to Run, whose callback asks the operator
 * for its curves and areas. With n iso-values there are n + 1 areas, numbered from 1 by rising
 * density, and curve k separates area k from area k + 1. The later tests add an origin body, whose
 * cells are tied to elements and nodes of the model by tags, and frozen elements, which stay
 * uncut.
 */
#include "public/ZEOPolyhedralORMIsoCurves.h"

#include <map>
#include <numbers>

#include "Models.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "public/ZEOQDPolyORMIsoCurvesTopOper.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

// Makes a square of side 10 in the plane z = 0, with its lowest corner at the origin.
ZEORef<ZEOKVXOrmModel> MakeSquareModel(int nbNodesASide, bool hasQuadrangles, const Density& density) {
  // Node ids run along x first and start at 1. With 5 nodes a side, the first cell has a = 1, b =
  // 2, c = 7 and d = 6. At least two nodes a side are needed, as the spacing is 10 / (n - 1).
  ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
  std::vector<double> xyz;
  std::vector<float> densities;
  const int n = nbNodesASide;
  for (int j = 0; j < n; ++j) {
    for (int i = 0; i < n; ++i) {
      const double x = 10.0 * i / (n - 1), y = 10.0 * j / (n - 1);
      xyz.insert(xyz.end(), {x, y, 0.0});
      densities.push_back(static_cast<float>(density(ZEOMathPoint(x, y, 0))));
    }
  }
  model->AddNodes(n * n, 1, xyz.data(), densities.data());
  int id = 0;
  const auto add = [&](int kind, std::vector<int> nodes) {
    ++id;
    model->AddElements(1, kind, &id, nodes.data(), nullptr);
  };
  for (int j = 0; j + 1 < n; ++j) {
    for (int i = 0; i + 1 < n; ++i) {
      const int a = 1 + i + n * j, b = a + 1, c = b + n, d = a + n;
      if (hasQuadrangles) {
        add(5, {a, b, c, d});
      } else {
        // Both triangles share the diagonal from a to c and turn the same way.
        add(6, {a, b, c});
        add(6, {a, c, d});
      }
    }
  }
  return model;
}

// An iso-value v therefore lies on the straight line x = 10 * v, which makes lengths and areas
// easy to work out.
double Rising(const ZEOMathPoint& p) { return p.GetX() / 10; }

class IsoCurves : public OperatorTest {
 protected:
  // The values must rise strictly, otherwise the run fails.
  ZEOPolyhedralORMIsoCurves* Create(const ZEORef<ZEOKVXOrmModel>& model, const ZEORawColldouble& values) {
    ZEOPolyhedralORMIsoCurves* oper = ZEOCreatePolyhedralORMIsoCurves(factory.Get(), NewTopData(), model.Get());
    oper->SetIsoValues(values);
    return oper;
  }
  static double GetLength(const ZEOListPtrZEOEdge& edges) {
    double length = 0;
    for (const ZEOEdge* edge : edges) {
      ZEOListValZEOMathPoint points;
      edge->GetPolyCurve()->GetPoints(&points);
      // These lists count from 1, so the first segment ends at point 2. A curve with fewer than
      // two points adds nothing.
      for (int k = 2; k <= points.Size(); ++k) length += points[k].DistanceTo(points[k - 1]);
    }
    return length;
  }
  // Returns 0 if the operator doesn't find the curve, so a test can expect 0 for a curve that was
  // dropped.
  static double GetLengthOfCurve(ZEOPolyhedralORMIsoCurves& oper, int curve) {
    ZEOListPtrZEOEdge edges;
    ZEORawCollint starts;
    return oper.GetEdgesOfIsoCurve(curve, edges, starts) == S_OK ? GetLength(edges) : 0.0;
  }
};

TEST_F(IsoCurves, CutASquareIntoAreas) {
  for (const int nbNodes : {5, 8, 12}) {  // with 5, all curves run along nodes
    for (const bool hasQuadrangles : {false, true}) {
      const ZEORef<ZEOKVXOrmModel> model = MakeSquareModel(nbNodes, hasQuadrangles, Rising);
      ZEOPolyhedralORMIsoCurves* all = Create(model, {0.25, 0.5, 0.75});
      const ZEOBody* body = Run(all, [&] {
        // The curves at x = 2.5, 5 and 7.5 leave four strips of 2.5 x 10, each in one piece.
        for (int area = 1; area <= 4; ++area) {
          ZEOListPtrZEOFace faces;
          ZEORawCollint starts;
          EXPECT_EQ(all->GetFacesOfArea(area, faces, starts), S_OK);
          EXPECT_EQ(faces.Size(), 1);
          EXPECT_EQ(starts.Size(), 1);
        }
      });
      ASSERT_TRUE(body);
      EXPECT_EQ(body->GetCells(2).Size(), 4);
      EXPECT_NEAR(GetTriangles(*body).GetArea(), 100, 1e-5);

      ZEOPolyhedralORMIsoCurves* one = Create(model, {0.25, 0.5, 0.75});
      // There is one flag per area, four for three values. Area 2 lies between the curves 1 and 2,
      // so these keep their edges, whereas curve 3 borders no area that is kept.
      one->SetAreasToKeep({0, 1, 0, 0});
      body = Run(one, [&] {
        EXPECT_NEAR(GetLengthOfCurve(*one, 1), 10, 1e-6);
        EXPECT_NEAR(GetLengthOfCurve(*one, 2), 10, 1e-6);
        EXPECT_EQ(GetLengthOfCurve(*one, 3), 0);
      });
      ASSERT_TRUE(body);
      EXPECT_NEAR(GetTriangles(*body).GetArea(), 25, 1e-5);
    }
  }
}

TEST_F(IsoCurves, StandAloneAsWires) {
  for (const bool keepsArea : {false, true}) {
    ZEOPolyhedralORMIsoCurves* oper = Create(MakeSquareModel(12, false, Rising), {0.25, 0.5, 0.75});
    oper->EnableWireMode();
    if (keepsArea) oper->SetAreasToKeep({0, 0, 1, 0});
    const ZEOBody* body = Run(oper, [&] {
      for (int curve = 1; curve <= 3; ++curve) {
        ZEOListPtrZEOWire wires;
        EXPECT_EQ(oper->GetWireContaingIsoCurve(curve, wires), S_OK) << curve;
        EXPECT_EQ(wires.Size(), 1);
        EXPECT_NEAR(GetLengthOfCurve(*oper, curve), 10, 1e-6);
      }
      ZEOListPtrZEOWire wires;
      // Asking for the wires around area 3 succeeds only if that area was kept.
      EXPECT_EQ(oper->GetWiresBoundingArea(3, wires), keepsArea ? S_OK : S_FALSE);
    });
    ASSERT_TRUE(body);
    ZEOListPtrZEOEdge edges;
    for (ZEOCell* edge : body->GetCells(1)) edges.Append(static_cast<ZEOEdge*>(edge));
    // The three curves measure 30 together. Area 3 reaches from x = 5 to 7.5, so its border adds
    // two pieces of 2.5 on the sides of the square; the curves on its other two sides aren't
    // counted twice.
    EXPECT_NEAR(GetLength(edges), keepsArea ? 35 : 30, 1e-5);
  }
}

TEST_F(IsoCurves, CloseAroundHills) {
  const auto hills = [](const ZEOMathPoint& p) {
    // Each hill falls to 0.5 at the distance 2 from its top. The tops are about 5.7 apart, so the
    // two circles don't touch.
    return std::max(1 - p.DistanceTo({3, 3, 0}) / 4, 1 - p.DistanceTo({7, 7, 0}) / 4);
  };
  ZEOPolyhedralORMIsoCurves* oper = Create(MakeSquareModel(41, false, hills), {0.5});
  oper->SetAreasToKeep({0, 1});
  ASSERT_TRUE(Run(oper, [&] {
    ZEOListPtrZEOEdge edges;
    ZEORawCollint starts, orientations;
    ASSERT_EQ(oper->GetEdgesOfIsoCurve(1, edges, starts, &orientations), S_OK);
    // One curve may consist of several loops. Here each circle has its own entry in the list of
    // starts, and so has each disk of area 2 below.
    EXPECT_EQ(starts.Size(), 2);
    EXPECT_EQ(orientations.Size(), 2);
    // Two circles of radius 2 have the length 2 * (2 * pi * 2). The tolerance covers the chords
    // that replace the arcs.
    EXPECT_NEAR(GetLength(edges), 2 * 2 * 2 * std::numbers::pi, 0.1);
    ZEOListPtrZEOFace faces;
    EXPECT_EQ(oper->GetFacesOfArea(2, faces, starts), S_OK);
    EXPECT_EQ(starts.Size(), 2);
  }));
}

TEST_F(IsoCurves, SheetsThatCrossDivideEachOther) {
  const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
  // The first sheet lies in z = 0, the second stands on end at y = 1, and they share no nodes.
  // Their densities rise from 0 at x = 0 to 1 at x = 4.
  const double xyz[] = {0, 0, 0, 4, 0, 0, 4, 4, 0, 0, 4, 0, 0, 1, -1, 4, 1, -1, 4, 1, 1, 0, 1, 1};
  const float densities[] = {0, 1, 1, 0, 0, 1, 1, 0};
  const int ids[] = {1, 2}, nodes[] = {1, 2, 3, 4, 5, 6, 7, 8};
  model->AddNodes(8, 1, xyz, densities);
  model->AddElements(2, 5, ids, nodes, nullptr);
  const ZEOBody* body = Run(Create(model, {0.25}));
  ASSERT_TRUE(body);
  // Each sheet is cut by the other one and by the curve at x = 1, which makes four faces a sheet.
  EXPECT_EQ(body->GetCells(2).Size(), 8);
  EXPECT_NEAR(GetTriangles(*body).GetArea(), 16 + 8, 1e-5);
}

// A plate of 6 x 2 with a rib of 6 x 1 along its middle. One half of the plate faces the other way. Its first
// quadrangle is divided into two triangles, given as quadrangles that name a node twice.
TEST_F(IsoCurves, PassJointsOfPanels) {
  // The table holds plain function pointers, so these lambdas can't capture anything.
  const auto along = [](const ZEOMathPoint& p) { return p.GetX() / 6; };
  const auto across = [](const ZEOMathPoint& p) { return p.GetY() / 2; };
  const struct {
    const char* name;
    double (*density)(const ZEOMathPoint&);
    ZEORawColldouble values;
    ZEORawCollint frozen;
    // At 0.3 and 0.6 the curves cross at x = 1.8 and 3.6, each with a length of 1 in either half
    // of the plate and in the rib: 2 * 3 = 6, less 2 for each part that is frozen. Across, they
    // run along y = 0.5 and along the joint itself at y = 1, so 2 * 6 = 12. There the whole rib
    // has the density 0.5, but the joint counts once.
    double length;
  } cases[] = {{"across the joint", along, {0.3, 0.6}, {}, 6},
               {"half of the plate frozen", along, {0.3, 0.6}, {1, 2, 3, 4, 5, 6}, 4},
               {"all of the plate frozen", along, {0.3, 0.6}, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13}, 2},
               {"along the joint", across, {0.25, 0.5}, {}, 12},
               {"above all densities", along, {2}, {}, 0}};
  for (const auto& [name, density, values, frozen, length] : cases) {
    SCOPED_TRACE(name);
    const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
    int nodeId = 0, id = 0;
    // The four rows of seven nodes get the ids 1 to 7, 8 to 14, 15 to 21 and 22 to 28. The last
    // row is the free edge of the rib, which stands on the second one.
    for (const auto& [y, z] : {std::pair(0, 0), {1, 0}, {2, 0}, {1, 1}}) {
      for (int x = 0; x <= 6; ++x) {
        const double place[] = {double(x), double(y), double(z)};
        const float value = static_cast<float>(density({place[0], place[1], place[2]}));
        model->AddNodes(1, ++nodeId, place, &value);
      }
    }
    const auto add = [&](std::vector<int> nodes) { model->AddElements(1, 5, &++id, nodes.data(), nullptr); };
    // The order of these calls fixes the ids that the table freezes: 1 to 6 are one half of the
    // plate, 7 to 13 the other one with its divided quadrangle, and 14 to 19 the rib.
    for (int x = 1; x <= 6; ++x) add({x, x + 1, x + 8, x + 7});
    add({8, 15, 16, 16});
    add({8, 8, 16, 9});
    for (int x = 9; x <= 13; ++x) add({x, x + 7, x + 8, x + 1});
    for (int x = 8; x <= 13; ++x) add({x, x + 1, x + 15, x + 14});
    model->SetFrozenElements(frozen);

    const ZEOBody* areas = Run(Create(model, values));
    ASSERT_TRUE(areas);
    // The plate of 12 and the rib of 6 stay whole in every case, as frozen elements remain in the
    // result although they aren't cut.
    EXPECT_NEAR(GetTriangles(*areas).GetArea(), 18, 1e-5);
    ZEOPolyhedralORMIsoCurves* curves = Create(model, values);
    curves->EnableWireMode();
    const ZEOBody* wires = Run(curves);
    // If no curve exists there may be no body at all, which counts as length 0 and must not raise
    // an error.
    EXPECT_NEAR(wires ? support::GetLength(*wires) : 0, length, 1e-5);
    EXPECT_FALSE(error);
  }
}

// Only the lower triangles have a node in the middle of the side that they share with the upper one. A triangle without
// area connects them.
TEST_F(IsoCurves, PassFlatElements) {
  const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
  const double xyz[] = {0, 0, 0, 4, 0, 0, 2, 3, 0, 2, 0, 0, 2, -3, 0};
  const float densities[] = {0, 1, 0.5f, 0.5f, 0.5f};
  // The fourth triangle joins the nodes 1, 4 and 2, which lie on one line. The three others have
  // the areas 6, 3 and 3, so the sum of 12 has no part from it, and the curve at x = 1 has to pass
  // it to leave just two faces.
  const int ids[] = {1, 2, 3, 4}, nodes[] = {1, 2, 3, 1, 5, 4, 4, 5, 2, 1, 4, 2};
  model->AddNodes(5, 1, xyz, densities);
  model->AddElements(4, 6, ids, nodes, nullptr);
  const ZEOBody* body = Run(Create(model, {0.25}));
  ASSERT_TRUE(body);
  EXPECT_EQ(body->GetCells(2).Size(), 2);
  EXPECT_NEAR(GetTriangles(*body).GetArea(), 12, 1e-5);
}

// The model is a fan of triangles in the top of a cylinder with radius 5, whose rim is round.
TEST_F(IsoCurves, EndOnTheOriginBody) {
  ZEOBody* cylinder =
      GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, -10}, {0, 0, 0}, {5, 0, -10}));
  const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
  constexpr int nbSides = 24;
  std::vector<double> xyz = {0, 0, 0};
  std::vector<float> densities = {0.5f};
  // The first list takes the triangles with y > 0, the second those with y < 0. Each triangle
  // names the centre first, so its side on the rim has the same bar number in all of them.
  ZEORawCollint all, sides[2], bars;  // of both halves
  for (int side = 0; side < nbSides; ++side) {
    const double angle = 2 * std::numbers::pi * side / nbSides;
    xyz.insert(xyz.end(), {5 * std::cos(angle), 5 * std::sin(angle), 0.0});
    densities.push_back(static_cast<float>(0.5 + std::cos(angle) / 2));
    // The remainder leads the last triangle back to node 2, which closes the fan.
    const int id = side + 1, nodes[] = {1, side + 2, (side + 1) % nbSides + 2};
    model->AddElements(1, 6, &id, nodes, nullptr);
    all.Append(id);
    sides[2 * side >= nbSides].Append(id);
  }
  // The triangles already name the centre as 1 and the rim as 2 to 25, so the ids must start at 1
  // and follow the order of the coordinates.
  model->AddNodes(nbSides + 1, 1, xyz.data(), densities.data());
  while (bars.Size() < sides[0].Size()) bars.Append(1);
  ZEOFace* top = nullptr;
  ZEOMathPoint inner;
  for (ZEOCell* face : cylinder->GetCells(2)) {
    face->GetInnerPoint(inner);
    if (std::abs(inner.GetZ()) < 1e-6) top = static_cast<ZEOFace*>(face);
  }
  ASSERT_TRUE(top);
  model->SetElementsOfTag(top->GetTag(), all);
  // The tags tie the half circles of the rim to the bars and its vertices to nodes: node 2 at x =
  // 5, node 14 at x = -5. This tells the operator which parts of the mesh stand for which cells.
  for (ZEOCell* edge : top->GetCells(1)) {
    edge->GetInnerPoint(inner);
    model->SetBarsOfTag(edge->GetTag(), sides[inner.GetY() < 0], bars);
  }
  for (ZEOCell* vertex : top->GetCells(0)) {
    vertex->GetInnerPoint(inner);
    model->SetNodesOfTag(vertex->GetTag(), {inner.GetX() > 0 ? 2 : 2 + nbSides / 2});
  }
  model->SetBodyTags({static_cast<int>(cylinder->GetTag())});

  for (const bool converges : {false, true}) {
    ZEOPolyhedralORMIsoCurves* oper = Create(model, {0.55});
    oper->SetOriginContext({cylinder}, {});
    oper->SetAreasToKeep({1, 0});
    if (converges) oper->EnableConvergenceToOrigin();
    const ZEOBody* body = Run(oper, [&] {
      ZEOListPtrZEOEdge edges;
      ZEORawCollint starts;
      ASSERT_EQ(oper->GetEdgesOfIsoCurve(1, edges, starts), S_OK);
      ASSERT_EQ(edges.Size(), 1);
      for (const ZEOVertex* end : {edges[1]->GetStartVertex(), edges[1]->GetEndVertex()}) {
        end->GetInnerPoint(inner);
        // The density is 0.5 + x / 10, so the curve is the line x = 0.55 * 10 - 5 = 0.5. Its ends
        // lie on chords of the rim, which are up to 5 * (1 - cos(7.5 degrees)) = 0.043 inside the
        // circle. Only with convergence do they reach radius 5.
        EXPECT_NEAR(std::hypot(inner.GetX(), inner.GetY()), 5, converges ? 1e-9 : 0.05);
        EXPECT_EQ(std::abs(std::hypot(inner.GetX(), inner.GetY()) - 5) < 1e-9, converges);
      }
    });
    ASSERT_TRUE(body);
    std::map<const ZEOGeometry*, int> nbItems;
    for (const Item& item : GetItems()) {
      ++nbItems[item.lasts[1]];
      EXPECT_TRUE(item.firsts.Locate(top));
    }
    // A cell without an item counts as 0 in the map, so this finds missing items as well as
    // repeated ones. Each item names the top face as a source.
    for (const ZEOCell* cell : body->GetCells(2)) EXPECT_EQ(nbItems[cell], 1);
    for (const ZEOCell* cell : body->GetCells(1)) EXPECT_EQ(nbItems[cell], 1);
  }
}

// The square comes from two faces that meet at y = 2. The elements of the lower face are frozen, either by the model or
// with their face. Frozen elements aren't cut.
class PartlyFrozen : public IsoCurves {
 protected:
  // Sorts the elements by the face on which they lie and links both through tags. The members are
  // initialised before this body runs, so the model already exists here.
  PartlyFrozen() {
    Triangles tiles;
    for (const double y : {0, 2, 10}) {
      for (const double x : {0, 10}) tiles.AddPoint({x, y, 0});
    }
    tiles.AddQuad(0, 1, 3, 2, 0);
    tiles.AddQuad(2, 3, 5, 4, 1);
    origin = MakeBody(factory, tiles, Kind::Skin);
    for (ZEOCell* face : origin->GetCells(2)) {
      ZEOMathPoint inner;
      face->GetInnerPoint(inner);
      const bool isUpper = inner.GetY() > 2;
      faces[isUpper] = static_cast<ZEOFace*>(face);
      ZEORawCollint& elements = isUpper ? upper : lower;
      for (int rank = 1; rank <= model->GetNbElements(); ++rank) {
        ZEORawCollint nodes;
        const int id = model->GetElementNodes(rank, nodes);
        // The mean y of the corners decides. The nodes are 1 apart, so it is a third or two thirds
        // above a whole number and never 2 itself: the rows next to the border give 5/3 and 7/3 at
        // the closest.
        double y = 0;
        for (const int node : nodes) {
          model->GetNodePositionById(node, inner);
          y += inner.GetY() / nodes.Size();
        }
        if ((y > 2) == isUpper) elements.Append(id);
      }
      model->SetElementsOfTag(face->GetTag(), elements);
    }
    model->SetBodyTags({static_cast<int>(origin->GetTag())});
  }

  const ZEORef<ZEOKVXOrmModel> model = MakeSquareModel(11, false, Rising);
  ZEOBody* origin;
  ZEOFace* faces[2];
  ZEORawCollint lower, upper;
};

TEST_F(PartlyFrozen, FrozenFacesStandBesideTheAreas) {
  for (const bool byModel : {true, false}) {
    // The model serves all passes, so an empty list has to remove the frozen elements of the
    // former ones.
    model->SetFrozenElements(byModel ? lower : ZEORawCollint());
    for (const bool ignores : {false, true}) {
      for (const bool keepsAll : {true, false}) {
        SCOPED_TRACE(testing::Message() << byModel << ignores << keepsAll);
        // The cast isn't checked and relies on Create returning this type of operator.
        auto* oper = static_cast<ZEOQDPolyORMIsoCurvesTopOper*>(Create(model, {0.5}));
        oper->SetOriginContext({origin}, byModel ? ZEOListPtrZEOCell() : ZEOListPtrZEOCell{faces[0]});
        oper->SetIgnoreFrozenElements(ignores);
        if (!keepsAll) oper->SetAreasToKeep({0, 1});
        const ZEOBody* body = Run(oper, [&] {
          ZEOListPtrZEOFace found;
          ZEORawCollint starts;
          EXPECT_EQ(oper->GetFacesOfArea(1, found, starts), keepsAll ? S_OK : S_FALSE);
          // The number -1 asks for the faces of frozen elements, which exist unless these are
          // ignored.
          EXPECT_EQ(oper->GetFacesOfArea(-1, found, starts), ignores ? S_FALSE : S_OK);
          EXPECT_NEAR(GetLengthOfCurve(*oper, 1), keepsAll ? 0 : 8, 1e-6);
        });
        ASSERT_TRUE(body);
        // The upper face has the area 80, which the curve at x = 5 halves, and the frozen one 20.
        // The curve itself is only 8 long, as it ends at y = 2.
        EXPECT_NEAR(GetTriangles(*body).GetArea(), (keepsAll ? 80 : 40) + (ignores ? 0 : 20), 1e-5);
      }
    }
  }
}

TEST_F(PartlyFrozen, FrozenFacesKeepTheirEdgesAmongTheCurves) {
  model->SetFrozenElements(lower);
  for (const bool ignores : {false, true}) {
    auto* oper = static_cast<ZEOQDPolyORMIsoCurvesTopOper*>(Create(model, {0.5}));
    oper->SetOriginContext({origin}, {});
    oper->SetIgnoreFrozenElements(ignores);
    oper->SetAreasToKeep({0, 1});
    oper->EnableWireMode();
    const ZEOBody* body = Run(oper);
    ASSERT_TRUE(body);
    ZEOListPtrZEOEdge edges;
    for (ZEOCell* edge : body->GetCells(1)) edges.Append(static_cast<ZEOEdge*>(edge));
    // Area 2 spans x = 5 to 10 and y = 2 to 10. The curve, the outer side and the upper side make
    // 8 + 8 + 5 = 21, and the 5 along the frozen face are added unless frozen elements are
    // ignored.
    EXPECT_NEAR(GetLength(edges), ignores ? 21 : 26, 1e-5);
  }
}

TEST_F(PartlyFrozen, MergedFaces) {
  for (const bool merges : {false, true}) {
    ZEOPolyhedralORMIsoCurves* oper = Create(model, {0.5});
    oper->SetOriginContext({origin}, {});
    if (merges) oper->AddMergedFaces({faces[0], faces[1]});
    const ZEOBody* body = Run(oper);
    ASSERT_TRUE(body);
    // The curve crosses both faces, which gives four. If they are merged, the edge at y = 2 no
    // longer divides the result.
    EXPECT_EQ(body->GetCells(2).Size(), merges ? 2 : 4);
  }
}

TEST_F(PartlyFrozen, UnknownTags) {
  ZEOBody* other = MakeBody(factory, MakeCube(1));
  for (ZEOBody* body : {origin, other}) {
    // The first body meets one tag it doesn't have, the second is a cube to which none of the
    // model's links to the square belong.
    if (body == origin) model->SetNodesOfTag(123456, {1, 2});
    for (const bool ignores : {false, true}) {
      ZEOPolyhedralORMIsoCurves* oper = Create(model, {0.5});
      oper->SetOriginContext({body}, {});
      oper->SetIgnoreInvalidTags(ignores);
      EXPECT_EQ(Run(oper) != nullptr, ignores) << (body == other);
      // The error is read only if the run was to fail, since there need not be one otherwise.
      EXPECT_TRUE(ignores || error->GetMsgId() == "QDPolyInPolyBody_InvalidInput_ERR_9230");
    }
    model->SetNodesOfTag(123456, {});
  }
}

TEST_F(IsoCurves, RefuseValuesThatDoNotRise) {
  for (const ZEORawColldouble& values : {ZEORawColldouble{0.5, 0.5}, {0.5, 0.25}}) {
    EXPECT_FALSE(Run(Create(MakeSquareModel(5, false, Rising), values)));
    EXPECT_EQ(code, E_FAIL);
  }
  ZEOPolyhedralORMIsoCurves* oper = Create(MakeSquareModel(5, false, Rising), {0.5});
  // One value makes two areas, so a single flag doesn't fit.
  oper->SetAreasToKeep({1});
  EXPECT_FALSE(Run(oper));
}

}  // namespace
