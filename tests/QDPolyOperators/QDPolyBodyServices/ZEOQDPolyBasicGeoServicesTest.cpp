/*
 * Checks the static queries of Services against small shapes whose answers can be worked out by
 * hand: boxes, edges, squares and cubes. The first tests ask for the dimension of a box or a
 * topology and for the point, line or plane that replaces it. The next ones project points onto
 * polylines, and the last one finds the edges and faces around a vertex. Results come back through
 * output arguments, and lists and ranks count from 1. Several tests compare the factory's object
 * count before and after a call, since a query must neither leave objects behind nor remove the
 * caller's.
 */
#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"

#include "ToolKitTest.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

namespace {

using testing::ElementsAre;

using Services = ZEOQDPolyBasicGeoServices;

// The three members are output arguments that the tests reuse from call to call. A value stays in
// them until a later call writes it, so each check has to follow the call it belongs to.
class BasicGeoServices : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  // The low corner is at (1, 1, 1) and not at zero, so that a result which ignores the position of
  // the box shows up in the origins checked below.
  static ZEOMathOBB MakeBox(double x, double y, double z) {
    return ZEOMathOBB(ZEOMathBox({1, 1, 1}, {1 + x, 1 + y, 1 + z}));
  }
  // The parameter compared here is the length along the curve from its start, and i counts from 1.
  static double GetLength(const ZEOListValZEOCrvParam& params, int i) { return params[i].GetParam(); }

  ZEOMathPoint point;
  ZEOMathLine line;
  ZEOMathPlane plane;
};

TEST_F(BasicGeoServices, DimensionOfBox) {
  // With the tolerance of 0.1, a side of 0.05 counts as zero, so {9, 0, 0.05} has dimension 1. The
  // axis needs one side clearly longer than the other two, and the median plane needs one clearly
  // shorter. Thus {10, 10, 1} has only a plane, {10, 5, 5} has only an axis, and {5, 5.05, 5} has
  // neither, because its sides differ by less than 0.1.
  const struct {
    double lengths[3];
    int dimension;
    bool hasAxis, hasMedianPlane;
  } cases[] = {{{0, 0, 0}, 0, false, false},  {{9, 0, 0.05}, 1, true, false}, {{3, 0, 4}, 2, true, true},
               {{10, 10, 1}, 3, false, true}, {{10, 5, 5}, 3, true, false},   {{5, 5.05, 5}, 3, false, false}};
  for (const auto& [lengths, dimension, hasAxis, hasMedianPlane] : cases) {
    const ZEOMathOBB box = MakeBox(lengths[0], lengths[1], lengths[2]);
    EXPECT_EQ(Services::ComputeMinimalBoxDimension(nullptr, box, 0.1, &point, &line, &plane), dimension);
    EXPECT_EQ(Services::ComputeMedialAxis(nullptr, box, 0.1, line), hasAxis);
    EXPECT_EQ(Services::ComputeMedianPlane(nullptr, box, 0.1, plane), hasMedianPlane);
  }
  // A box that was never given an extent yields -1, which keeps it apart from a box shrunk to a
  // point, with dimension 0.
  EXPECT_EQ(Services::ComputeMinimalBoxDimension(nullptr, ZEOMathOBB(), 0.1, &point, &line, &plane), -1);

  // Outputs that aren't wanted may be null. The line starts at the end of the box, (1, 1, 1), and
  // its direction keeps the length of 6.
  Services::ComputeMinimalBoxDimension(nullptr, MakeBox(0, 6, 0), 0.1, nullptr, &line, nullptr);
  EXPECT_THAT(line.GetOrigin(), IsNear(1, 1, 1));
  EXPECT_THAT(line.GetDirection(), IsNear(0, 6, 0));
  // The box reaches from (1, 1, 1) to (3, 1, 5), so the plane's origin is its centre (2, 1, 3).
  // The first direction follows the longest side, z, and the second follows x. Unlike the
  // direction of the line, both have length 1.
  Services::ComputeMinimalBoxDimension(nullptr, MakeBox(2, 0, 4), 0.1, nullptr, nullptr, &plane);
  EXPECT_THAT(plane.GetOrigin(), IsNear(2, 1, 3));
  EXPECT_THAT(plane.GetFirstDirection(), IsNear(0, 0, 1));
  EXPECT_THAT(plane.GetSecondDirection(), IsNear(1, 0, 0));
}

TEST_F(BasicGeoServices, DimensionOfTopology) {
  ZEOBody& square = *support::MakeBody(factory, support::MakeSquare(2, 2), support::Kind::Skin);
  // Despite the name, its three points are on one straight line. It therefore passes as a line
  // below, inner point included, and is refused as a plane.
  const ZEOEdge& bent = *MakeEdge({{0, 0, 0}, {1, 0, 0}, {5, 0, 0}});
  ZEOBody& straight = *kit.CreateBodyFromListOfCells({MakeEdge({{0, 0, 0}, {0, 3, 0}})}, nullptr);
  EXPECT_TRUE(Services::RetrieveEquivalentPoint(nullptr, *At({1, 2, 3}), 0.001, point));
  EXPECT_THAT(point, IsNear(1, 2, 3));
  EXPECT_TRUE(Services::RetrieveEquivalentLine(nullptr, straight, 0.001, line));
  EXPECT_THAT(line.GetDirection(), IsNear(0, 3, 0));
  EXPECT_TRUE(Services::RetrieveEquivalentLine(nullptr, bent, 0.001, line));
  EXPECT_TRUE(Services::RetrieveEquivalentPlane(nullptr, square, 0.001, plane));
  // The sign of the normal is left open, so only its size along z is compared.
  EXPECT_NEAR(std::fabs(plane.GetNormal().GetZ()), 1, 1e-9);
  EXPECT_FALSE(Services::RetrieveEquivalentPlane(nullptr, bent, 0.001, plane));

  // Cells in a list are measured together. They aren't removed, even if nothing else holds them.
  const int nbObjects = factory->GetNbObjects();
  ZEOVertex* corner = At({0, 0, 0});
  const ZEOListPtrZEOCell edges{MakeEdge({{0, 0, 0}, {2, 0, 0}}, corner, At({2, 0, 0})),
                                MakeEdge({{0, 0, 0}, {0, 0, 2}}, corner, At({0, 0, 2}))};
  // The cells made for the list are counted here, before the call. The total checked afterwards
  // would differ if the call left a helper object behind or took one of these cells away.
  const int nbMade = factory->GetNbObjects() - nbObjects;
  // Each edge alone is only a line, along x or along z. Together they span the plane y = 0, hence
  // dimension 2 and a normal along y.
  EXPECT_EQ(Services::ComputeMinimalTopoBoxDimension(nullptr, edges, {1, 1}, 0.001, nullptr, nullptr, &plane), 2);
  EXPECT_NEAR(std::fabs(plane.GetNormal().GetY()), 1, 1e-9);
  EXPECT_EQ(factory->GetNbObjects(), nbObjects + nbMade);
  EXPECT_EQ(Services::ComputeMinimalTopoBoxDimension(nullptr, {}, {}, 0.001, nullptr, nullptr, nullptr), -1);
}

TEST_F(BasicGeoServices, TopologyOnPlane) {
  const ZEOBody& cube = *support::MakeBody(factory, support::MakeCube(2));
  const ZEOBody& square = *support::MakeBody(factory, support::MakeSquare(2, 2), support::Kind::Skin);
  ZEOBody& mixed = *support::MakeBody(factory, support::MakeSquare(2), support::Kind::Skin);
  // This body now has a wire beside its skin. Both are flat, yet the mixture is refused below.
  mixed.AddDomain(*support::MakeWire(factory, {{0, 0, 0}, {9, 0, 0}})->GetDomain(1));
  const ZEOMathPlane ground({0, 0, 0}, ZEOMathK), above({0, 0, 0.5}, ZEOMathK);
  EXPECT_TRUE(Services::IsTopologyOnPlane(nullptr, square, 0.001, ground));
  // The distance from z = 0 to z = 0.5 equals the tolerance, and that still counts as on the
  // plane. With 0.4 the same square is refused.
  EXPECT_TRUE(Services::IsTopologyOnPlane(nullptr, *square.GetDomain(1), 0.5, above));
  EXPECT_FALSE(Services::IsTopologyOnPlane(nullptr, square, 0.4, above));
  EXPECT_TRUE(Services::IsTopologyOnPlane(nullptr, *MakeEdge({{0, 0, 0}, {1, 0, 0}, {2, 2, 0}}), 0.001, ground));
  // Both ends are on the plane and only the inner point is off it, at z = 1, so looking at the end
  // vertices wouldn't be enough.
  EXPECT_FALSE(Services::IsTopologyOnPlane(nullptr, *MakeEdge({{0, 0, 0}, {1, 0, 1}, {2, 2, 0}}), 0.001, ground));
  // A tolerance of 100 is far more than the cube's size of 2, so these are refused for what they
  // are and not for their distance: a solid, a mixture of domains, a volume cell and an empty
  // body. The casts give the braced list the single element type that the loop needs.
  for (const ZEOTopology* never :
       {static_cast<const ZEOTopology*>(&cube), static_cast<const ZEOTopology*>(&mixed),
        static_cast<const ZEOTopology*>(cube.GetCells(3)[1]), static_cast<const ZEOTopology*>(factory->CreateBody())}) {
    EXPECT_FALSE(Services::IsTopologyOnPlane(nullptr, *never, 100, ground));
  }
}

TEST_F(BasicGeoServices, ProjectionOnCurve) {
  // The curve turns once, at length 4, and ends at length 8. The second list doubles each point,
  // and its segments of zero length must change neither the lengths nor the number of results.
  const ZEOListValZEOMathPoint corner{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}};
  const ZEOListValZEOMathPoint repeated{{0, 0, 0}, {0, 0, 0}, {4, 0, 0}, {4, 0, 0}, {4, 4, 0}, {4, 4, 0}};
  // The flags tell whether the point is before the start (-1), past the end (1) or neither (0).
  // From (3, 1, 0) both legs are 1 away, at lengths 3 and 5, so there are two results. At or near
  // the corner the legs share one nearest place, which must be reported once.
  const struct {
    const char* name;
    ZEOMathPoint point;
    double distance;
    std::vector<double> lengths;
    std::vector<int> flags;
  } cases[] = {{"inside", {1, -2, 0}, 2, {1}, {0}},           {"at the corner", {5, -1, 0}, std::sqrt(2), {4}, {0}},
               {"twice", {3, 1, 0}, 1, {3, 5}, {0, 0}},       {"on the corner", {4, 0, 0}, 0, {4}, {0}},
               {"before", {-3, 0, 4}, 5, {0}, {-1}},          {"behind", {4, 6, 0}, 2, {8}, {1}},
               {"near the corner", {4, 1e-5, 0}, 0, {4}, {0}}};
  for (const auto& points : {corner, repeated}) {
    const ZEOGeoPolyCurve& curve = *MakeEdge(points)->GetPolyCurve();
    for (const auto& [name, from, expected, lengths, expectedFlags] : cases) {
      ZEOListValZEOCrvParam params;
      ZEORawCollint flags;
      double distance = 0;
      EXPECT_TRUE(Services::ProjectPointOnPolyCurve(nullptr, from, curve, distance, params, &flags)) << name;
      EXPECT_NEAR(distance, expected, 1e-4) << name;
      ASSERT_EQ(params.Size(), lengths.size()) << name;
      for (int i = 1; i <= params.Size(); ++i) EXPECT_NEAR(GetLength(params, i), lengths[i - 1], 1e-4) << name;
      EXPECT_EQ(std::vector<int>(flags.begin(), flags.end()), expectedFlags) << name;
      ZEOCrvParam param;
      // Here 3 is the largest distance accepted: the point "before" is 5 away and fails. The
      // overload with a single parameter also fails for "twice", because two places are equally
      // near.
      EXPECT_EQ(Services::LocatePointOnPolyCurve(nullptr, from, curve, 3, params), expected <= 3) << name;
      EXPECT_EQ(Services::LocatePointOnPolyCurve(nullptr, from, curve, 3, param), expected <= 3 && lengths.size() == 1)
          << name;
    }
  }
  // An edge whose points coincide has no segment to project onto. The call fails and marks the
  // distance as unset with a negative value.
  const ZEOGeoPolyCurve& nowhere = *MakeEdge({{0, 0, 0}, {0, 0, 0}})->GetPolyCurve();
  ZEOListValZEOCrvParam params;
  double distance = 0;
  EXPECT_FALSE(Services::ProjectPointOnPolyCurve(nullptr, {1, 0, 0}, nowhere, distance, params));
  EXPECT_LT(distance, 0);
}

TEST_F(BasicGeoServices, PlacesOverPointOfPlane) {
  // The curve rises over the plane z = 1 and returns above itself.
  const ZEOGeoPolyCurve& curve = *MakeEdge({{0, 0, 1}, {4, 0, 3}, {4, 0, 7}, {0, 0, 7}})->GetPolyCurve();
  plane = ZEOMathPlane({0, 0, 1}, ZEOMathI, ZEOMathJ);
  ZEOListValZEOCrvParam params;
  ZEORawColldouble heights;
  // Over (2, 0) the first segment is at z = 2 and the last one at z = 7. Heights count from the
  // plane at z = 1, which gives 1 and 6. The first place is halfway along a segment of length
  // sqrt(20), so its parameter is sqrt(5).
  EXPECT_TRUE(Services::RetrievePolyCrvPtsFromProjectedPt(nullptr, plane, {2, 0}, curve, 0.1, params, &heights));
  EXPECT_THAT(heights, ElementsAre(testing::DoubleEq(1), testing::DoubleEq(6)));
  EXPECT_NEAR(GetLength(params, 1), std::sqrt(5), 1e-9);
  // The upright bar gives a point at each end.
  EXPECT_TRUE(Services::RetrievePolyCrvPtsFromProjectedPt(nullptr, plane, {4, 0}, curve, 0.1, params, &heights));
  EXPECT_THAT(heights, ElementsAre(testing::DoubleEq(2), testing::DoubleEq(6)));
  // The point is 0.2 beside the curve, more than the tolerance of 0.1. The failing call also has
  // to clear the heights of the previous one.
  EXPECT_FALSE(Services::RetrievePolyCrvPtsFromProjectedPt(nullptr, plane, {2, 0.2}, curve, 0.1, params, &heights));
  EXPECT_EQ(heights.Size(), 0);
}

TEST_F(BasicGeoServices, VertexOnCells) {
  ZEOBody& cube = *support::MakeBody(factory, support::MakeCube(2), support::Kind::Skin);
  ZEOListPtrZEOEdge edges;
  ZEOListPtrZEOFace faces;
  ZEOListValZEOCrvParam edgeParams;
  ZEOListValZEOPolySurfParam faceParams;
  // The sizes are asserted first because the loops index by the expected counts. Evaluating each
  // parameter on its own edge or face must lead back to the same place, which also proves that the
  // lists run in step.
  const auto expectAll = [&](const ZEOMathPoint& place, int nbEdges, int nbFaces) {
    ASSERT_EQ(edges.Size(), nbEdges);
    ASSERT_EQ(faces.Size(), nbFaces);
    for (int i = 1; i <= nbEdges; ++i) {
      EXPECT_EQ(edges[i]->GetPolyCurve()->EvalPoint(edgeParams[i], point), S_OK);
      EXPECT_THAT(point, IsNear(place.GetX(), place.GetY(), place.GetZ()));
    }
    for (int i = 1; i <= nbFaces; ++i) {
      EXPECT_EQ(faces[i]->GetPolySurface()->EvalPoint(faceParams[i], point), S_OK);
      EXPECT_THAT(point, IsNear(place.GetX(), place.GetY(), place.GetZ()));
    }
  };
  ZEOEdge& edge = static_cast<ZEOEdge&>(*cube.GetCells(1)[1]);
  ZEOVertex& corner = *edge.GetStartVertex();
  ZEOMathPoint place, middle;
  corner.GetPoint(place);
  edge.GetInnerPoint(middle);
  EXPECT_EQ(Services::RetrieveParamsOnCellsBoundedByVertex(corner, cube, nullptr, edges, edgeParams, faces, faceParams),
            S_OK);
  expectAll(place, 3, 3);

  // Vertices that lie on a vertex, in an edge and in a face.
  ZEOVertex *onVertex = At(place), *onEdge = At(middle), *onFace = At({0.5, 0.5, 1}), *support = nullptr;
  onVertex->SetLyingOn(corner, nullptr);
  onEdge->SetLyingOn(edge, kit.CreatePolyPointOnCurve(*edge.GetPolyCurve(), ZEOCrvParam(edge.GetPolyCurve(), 1, 1)));
  // The cube is centred on the origin, so only the face at z = 1 is within 0.001 of (0.5, 0.5, 1).
  // For the other faces no point is made and the loop goes on.
  for (ZEOCell* face : cube.GetCells(2)) {
    ZEOGeoPolySurface& surface = *static_cast<ZEOFace*>(face)->GetPolySurface();
    const double near = 0.001;
    if (auto* inFace = kit.CreatePolyPointOnSurface(surface, {0.5, 0.5, 1}, &near)) onFace->SetLyingOn(*face, inFace);
  }
  const auto locate = [&](const ZEOVertex& vertex) {
    return Services::RetrieveParamsOnCellsAtVertexlyingOn(vertex, cube, nullptr, support, edges, edgeParams, faces,
                                                          faceParams);
  };
  EXPECT_EQ(locate(*onVertex), S_OK);
  EXPECT_EQ(support, &corner);
  expectAll(place, 3, 3);
  EXPECT_GE(locate(*onEdge), 0);
  expectAll(middle, 1, 2);
  EXPECT_GE(locate(*onFace), 0);
  expectAll({0.5, 0.5, 1}, 0, 1);
  EXPECT_FALSE(support);
  // This vertex is at the same place as the corner but lies on nothing. The lookup follows the
  // recorded support and doesn't compare coordinates.
  EXPECT_EQ(locate(*At(place)), E_FAIL);

  // A vertex of the faces themselves is found without any lay-down.
  const ZEOListPtrZEOCell cells = cube.GetCells(2);
  ZEOListPtrZEOFace all;
  for (ZEOCell* face : cells) all.Append(static_cast<ZEOFace*>(face));
  const int nbObjects = factory->GetNbObjects();
  ZEOSurParam faceParam;
  ZEOCrvParam edgeParam;
  ZEOEdge* found = nullptr;
  int rank = 0;
  EXPECT_TRUE(Services::LocateVertexOnPolyFaces(nullptr, &corner, all, 0.001, faceParam, rank, edgeParam, found));
  EXPECT_EQ(faceParam.GetSurface(), all[rank]->GetGeometry());
  EXPECT_TRUE(found);
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  // Vertices of other bodies are laid down.
  const struct {
    ZEOMathPoint point;
    int nbEdges, nbFaces;  // 0 faces: too far away
  } others[] = {{place, 3, 3}, {middle, 1, 2}, {{0.5, 0.5, 1.0005}, 0, 1}, {{0.5, 0.5, 1.01}, 0, 0}};
  for (const auto& other : others) {
    const ZEOVertex* vertex = At(other.point);
    // Counted after the vertex is made, so that only objects left over by the call would show.
    const int nbBefore = factory->GetNbObjects();
    const bool isFound = Services::LocateVertexOnSetOfPolyFaces(nullptr, vertex, all, 0.001, support, edges, edgeParams,
                                                                faces, faceParams);
    EXPECT_EQ(isFound, other.nbFaces > 0);
    EXPECT_EQ(support, other.nbEdges == 3 ? &corner : nullptr);
    if (isFound) expectAll(other.nbFaces == 1 ? ZEOMathPoint(0.5, 0.5, 1) : other.point, other.nbEdges, other.nbFaces);
    EXPECT_EQ(factory->GetNbObjects(), nbBefore);
  }
  // A null vertex is refused, and the rank set by the earlier success must go back to 0.
  EXPECT_FALSE(Services::LocateVertexOnPolyFaces(nullptr, nullptr, all, 0.001, faceParam, rank, edgeParam, found));
  EXPECT_EQ(rank, 0);
}

}  // namespace
