/*
 * Compares distance measurements between two trees with slower calculations on the triangles that
 * the trees were built from. GetAnswer sets the operands, runs a measure, fetches the result and
 * checks the rules that hold for successful answers, so that the tests need to compare only what
 * is special to them. The randomized tests draw their bodies from RandomBodies and get the
 * expected values by trying triangles or sampled places one after another. The later tests use
 * shapes whose answers can be worked out by hand, and cover ties, the cells on which points lie,
 * and operands that give no answer.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMeasureBetween.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHDirectionalMinimalDistance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMinimalDistance.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "support/Bodies.h"

using support::Kind;
using support::Triangles;
using Distances = ZEOPolyMathGeoDistanceUtil;

namespace {

constexpr double Infinite = std::numeric_limits<double>::infinity();

ZEORef<ZEOBVHTree> MakeTree(const ZEORef<ZEOPolyBody>& body) {
  ZEORef<ZEOBVHTree> tree;
  ZEOPolyBodyBVHTreeBuilder(1, 2, 100, 0.0).Run(body.Get(), nullptr, 0, tree.Out(), 0);
  return tree;
}
ZEORef<ZEOBVHTree> MakeTree(const Triangles& mesh) { return MakeTree(support::MakePolyBody(mesh, Kind::Skin)); }

struct Answer {
  HRESULT code;
  // Starts at a value that no distance can have, so that an unset distance is not mistaken for
  // contact, which is 0.
  double distance = -1;
  ZEOMathPoint on1, on2;
  ZEORef<ZEOIPolyPoint> point1, point2;
};

// Operands must be set before Run, and Run must come before both getters. The result distance is
// returned as a plain length, but only if the code is S_OK; callers that expect no answer look at
// the code alone.
Answer GetAnswer(ZEOPolyBVHMeasureBetween& measure, const ZEORef<ZEOBVHTree>& tree1, const ZEORef<ZEOBVHTree>& tree2) {
  Answer answer;
  int kind = -1;
  EXPECT_EQ(measure.SetOperands(tree1.Get(), tree2.Get()), S_OK);
  EXPECT_EQ(measure.Run(), S_OK);
  answer.code = measure.GetResult(answer.distance, answer.on1, answer.on2, kind);
  // Both getters must agree on whether there is an answer, so a measure without result has to
  // return S_FALSE from each.
  EXPECT_EQ(measure.GetResultPolyPoints(answer.point1.Out(), answer.point2.Out()), answer.code);
  if (answer.code != S_OK) return answer;
  // The comparison with a bool demands exactly 1 for bodies that are apart and 0 for contact.
  EXPECT_EQ(kind, answer.distance > 0);
  // The measure delivers the square of the distance. For the bodies 7 apart in the last test, 49
  // becomes 7 here.
  answer.distance = std::sqrt(answer.distance);
  EXPECT_NEAR(answer.on1.DistanceTo(answer.on2), answer.distance, 1e-7);
  // The points on the lowest cells equal the measured points, except for the resolution.
  for (const auto& [point, place] : {std::pair(answer.point1, answer.on1), {answer.point2, answer.on2}}) {
    ZEOMathPoint position = place;
    // A null point leaves the measured place unchanged, so the check below then compares the place
    // with itself and passes.
    if (point) point->GetPosition(position);
    EXPECT_LE(position.DistanceTo(place), 0.001);
  }
  return answer;
}

// Bodies that are apart, touch or cross, turned in all ways.
class RandomBodies {
 public:
  Triangles Next() {
    Triangles mesh;
    switch (_engine() % 4) {
      case 0:
        mesh = support::MakeTorus(3, 1, 12, 7);
        break;
      case 1:
        mesh = support::MakeSphere(2, 6, 9);
        break;
      case 2:
        mesh = support::MakeSquare(5, 3);
        break;
      default:
        mesh = support::MakePrism({{0, 0, 0}, {4, 0, 0}, {1, 1, 0}, {0, 3, 0}}, 2);
    }
    // All draws come from one engine. An added or removed draw changes every later body, and with
    // it the numbers of contacts and gaps that the tests expect.
    mesh.Turn(NextVector(1), 3 * _share(_engine));
    const ZEOMathVector move = NextVector(6);
    return mesh.Move(move.GetX(), move.GetY(), move.GetZ());
  }
  // Each coordinate lies between -size and size: with size 6, a share of 0.25 gives 6 * (0.5 - 1)
  // = -3. The braces in the return statement guarantee that the three draws happen from left to
  // right.
  ZEOMathVector NextVector(double size) {
    const auto next = [&] { return size * (2 * _share(_engine) - 1); };
    return {next(), next(), next()};
  }

 private:
  // The fixed seed makes failures repeatable, and each test starts the sequence anew with its own
  // object.
  std::mt19937 _engine{1};
  std::uniform_real_distribution<double> _share{0, 1};
};

void ForEachTriangle(const Triangles& mesh, const std::function<void(const ZEOMathPoint (&)[3])>& visit) {
  for (const auto& [a, b, c] : mesh.corners) visit({mesh.points[a], mesh.points[b], mesh.points[c]});
}
void ForEachPlace(const Triangles& mesh, const std::function<void(const ZEOMathPoint&)>& visit) {
  // With N = 4, a triangle gets 5 + 4 + 3 + 2 + 1 = 15 places, including its corners and places on
  // its sides.
  constexpr int N = 4;
  ForEachTriangle(mesh, [&](const ZEOMathPoint(&p)[3]) {
    // The three weights add up to 1, which keeps the places within the triangle: i = 1 and j = 1
    // give 1/4, 1/4 and 1/2. The factor 1.0 prevents integer division.
    for (int i = 0; i <= N; ++i)
      for (int j = 0; j <= N - i; ++j)
        visit((1.0 * i / N) * p[0] + (1.0 * j / N) * p[1] + (1.0 * (N - i - j) / N) * p[2]);
  });
}
// Compares squares and takes a single root at the end. A mesh without triangles gives infinity.
double GetDistance(const ZEOMathPoint& point, const Triangles& mesh) {
  double best = Infinite, weights[3];
  ForEachTriangle(mesh, [&](const ZEOMathPoint(&p)[3]) {
    best = std::min(best, Distances::SqDistanceMin_PointTriangle(point, p, weights));
  });
  return std::sqrt(best);
}
// Returns the distance along the line from the point to the triangle, or infinity if the line misses it.
double GetGap(const ZEOMathPoint& point, const ZEOMathVector& direction, const ZEOMathPoint (&p)[3]) {
  // The normal needs no unit length, since it cancels out in the quotient below. The direction
  // does need it, or the gap would not be a length.
  const ZEOMathVector normal = (p[1] - p[0]) ^ (p[2] - p[0]);
  const double gap = (p[0] - point) * normal / (direction * normal);
  double weights[3];
  // The line meets the plane of the triangle at this point, which may still lie outside the
  // triangle. The limit of 1e-18 is a square and allows 1e-9. The absolute value accepts hits on
  // both sides of the starting point.
  const double off = Distances::SqDistanceMin_PointTriangle(point + gap * direction, p, weights);
  return off < 1e-18 ? std::abs(gap) : Infinite;
}

}  // namespace

TEST(ZEOPolyBVHMeasureBetween, MinimumAgreesWithAllPairs) {
  RandomBodies bodies;
  int nbContacts = 0;
  for (int run = 0; run < 100; ++run) {
    const Triangles one = bodies.Next(), two = bodies.Next();
    double expected = Infinite;
    ForEachTriangle(one, [&](const ZEOMathPoint(&a)[3]) {
      ForEachTriangle(two, [&](const ZEOMathPoint(&b)[3]) {
        expected = std::min(expected, Distances::SqDistanceMin_TriangleTriangle(a, b));
      });
    });
    ZEOPolyBVHMinimalDistance measure{ZEOTolerance()};
    const Answer answer = GetAnswer(measure, MakeTree(one), MakeTree(two));
    EXPECT_NEAR(answer.distance, std::sqrt(expected), 1e-12) << run;
    // Bodies nearer than 1e-7, whose square is 1e-14, must be reported with a distance of exactly
    // 0, and others must not.
    EXPECT_EQ(answer.distance == 0, expected < 1e-14);
    nbContacts += answer.distance == 0;
    EXPECT_NEAR(GetDistance(answer.on1, one), 0, 1e-12);
    EXPECT_NEAR(GetDistance(answer.on2, two), 0, 1e-12);
  }
  // Guards the mixture of random bodies: without enough contacts and enough gaps, one half of the
  // check above would hardly be exercised.
  EXPECT_GT(nbContacts, 10);
  EXPECT_LT(nbContacts, 80);
}

TEST(ZEOPolyBVHMeasureBetween, DirectionalMinimumAgreesWithLines) {
  RandomBodies bodies;
  int nbGaps = 0;
  for (int run = 0; run < 100; ++run) {
    const Triangles one = bodies.Next(), two = bodies.Next();
    // Even runs use a vector of length 3 along z, which shows that the length of the direction
    // does not scale the distance. Odd runs use random directions.
    const ZEOMathVector direction = run % 2 ? bodies.NextVector(1) : ZEOMathVector(0, 0, 3);
    ZEOPolyBVHDirectionalMinimalDistance measure{ZEOTolerance()};
    measure.SetDirection(direction);
    const Answer answer = GetAnswer(measure, MakeTree(one), MakeTree(two));
    const ZEOMathDirection unit(direction);
    double expected = Infinite;
    // Lines start only at sampled places of the first body, so the expected value can be larger
    // than the true minimum but not smaller, apart from rounding. That is why the distance is
    // compared with EXPECT_LE.
    ForEachPlace(one, [&](const ZEOMathPoint& place) {
      ForEachTriangle(two, [&](const ZEOMathPoint(&p)[3]) { expected = std::min(expected, GetGap(place, unit, p)); });
    });
    if (answer.code != S_OK) {
      // If the measure finds nothing, no sampled line may hit. The reverse is not demanded,
      // because a line between the samples can still hit.
      EXPECT_EQ(expected, Infinite) << run;
      continue;
    }
    EXPECT_LE(answer.distance, expected + 1e-9) << run;
    // The cross product with the unit direction is the sideways offset between the two points,
    // which must vanish.
    EXPECT_NEAR(((answer.on2 - answer.on1) ^ unit).Norm(), 0, 1e-7);
    EXPECT_NEAR(GetDistance(answer.on1, one), 0, 0.001);
    EXPECT_NEAR(GetDistance(answer.on2, two), 0, 0.001);
    nbGaps += answer.distance > 0;
  }
  EXPECT_GT(nbGaps, 20);
}

TEST(ZEOPolyBVHMeasureBetween, MaximumAgreesWithManyPlaces) {
  RandomBodies bodies;
  for (int run = 0; run < 50; ++run) {
    const Triangles one = bodies.Next(), two = bodies.Next();
    ZEOPolyBVHMaximalDistance1To2 measure{ZEOTolerance()};
    const Answer answer = GetAnswer(measure, MakeTree(one), MakeTree(two));
    double expected = 0;
    // The sampled places give a lower bound of the maximum, so the measure may exceed it but fall
    // short only by the resolution.
    ForEachPlace(one, [&](const ZEOMathPoint& place) { expected = std::max(expected, GetDistance(place, two)); });
    EXPECT_GE(answer.distance, expected - 0.001) << run;
    EXPECT_NEAR(GetDistance(answer.on1, one), 0, 1e-12);
    // Keeps the measure from overshooting: the point it returns must really be that far from the
    // second body.
    EXPECT_NEAR(GetDistance(answer.on1, two), answer.distance, 1e-9);
  }
}

// Large bodies are searched in parallel. Their trees have branches of very different size.
TEST(ZEOPolyBVHMeasureBetween, MinimumBetweenLargeBodies) {
  const auto make = [](double offset) {
    Triangles mesh = support::MakeSphere(10, 10000);
    // The cubes lie at growing distances, from about 23 for i = 1 to 10020 for i = 8, which makes
    // the trees uneven.
    for (int i = 1; i <= 8; ++i) mesh.Append(support::MakeCube(1).Move(std::pow(10, i / 2.0) + 20, offset, 0));
    return mesh;
  };
  const Triangles one = make(0), two = make(3).Move(0, 0, 21);
  double expected = Infinite;
  // The spheres face each other at the top of the first one, about 21 - 10 - 10 = 1 apart. Trying
  // only the points there keeps the number of comparisons down.
  for (const ZEOMathPoint& point : one.points)
    if (point.GetZ() > 9.5) expected = std::min(expected, GetDistance(point, two));
  ZEOPolyBVHMinimalDistance measure{ZEOTolerance()};
  EXPECT_NEAR(GetAnswer(measure, MakeTree(one), MakeTree(two)).distance, expected, 0.001);
}

// The farthest point lies inside a triangle, at the same distance from two others.
TEST(ZEOPolyBVHMeasureBetween, MaximumIsFoundInsideFaces) {
  const Triangles plate = support::MakeSquare(10);
  // The walls stand on two opposite sides of the plate, at x = 0 and x = 10, so the middle line x
  // = 5 is 5 away from both. No corner of the plate is that far from a wall.
  Triangles walls = support::MakeBox({0, 0, 0}, {0, 10, 1});
  walls.Append(support::MakeBox({10, 0, 0}, {10, 10, 1}));
  ZEOPolyBVHMaximalDistance1To2 oneWay{ZEOTolerance()};
  ZEOPolyBVHMaximalDistance bothWays{ZEOTolerance()};
  EXPECT_NEAR(GetAnswer(oneWay, MakeTree(plate), MakeTree(walls)).distance, 5, 0.001);
  // In the other direction the answer is the height of the walls, which shows that the one-way
  // measure depends on the order of its operands.
  EXPECT_NEAR(GetAnswer(oneWay, MakeTree(walls), MakeTree(plate)).distance, 1, 0.001);
  // The two-way measure must take the larger of 1 and 5. The plate is the second operand here, so
  // its middle point is expected in on2.
  const Answer answer = GetAnswer(bothWays, MakeTree(walls), MakeTree(plate));
  EXPECT_NEAR(answer.distance, 5, 0.001);
  EXPECT_NEAR(answer.on2.GetX(), 5, 0.001);
}

// Between parallel faces, all points are equally near.
TEST(ZEOPolyBVHMeasureBetween, TiesGoToTheFirstCells) {
  const ZEOMathTransformation turns[] = {{}, {ZEOMath3x3Matrix({1, 2, 3}, 0.7), {50, 70, -30}}};
  for (const ZEOMathTransformation& turn : turns) {
    const ZEORef<ZEOBVHTree> below = MakeTree(support::MakeTiledCube(4, 8, 2).Move(turn));
    const ZEORef<ZEOBVHTree> above = MakeTree(support::MakeTiledCube(4, 8, 2).Move(0, 0, 14).Move(turn));
    const ZEOMathVector up = turn * ZEOMathVector(0, 0, 1);
    ZEOPolyBVHMinimalDistance measure{ZEOTolerance()};
    const Answer answer = GetAnswer(measure, below, above);
    EXPECT_NEAR(answer.distance, 10, 1e-12);
    // Vertices come first in the trees.
    const auto findFirst = [&](const ZEOBVHTree& tree, double height) {
      int first = -1;
      for (int place = 0; place < tree.GetNbElements(); ++place) {
        // Projecting on the turned up vector gives the height that the point had before the turn,
        // so the same heights serve for both transformations.
        const bool isThere = std::abs((tree.GetElement(place).p[0] - turn * ZEOMathPoint()) * up - height) < 1e-9;
        // The place in the tree is not the order of the cells, so the ranks must be compared.
        if (isThere && (first < 0 || tree.GetRank(place) < tree.GetRank(first))) first = place;
      }
      return tree.GetElement(first).p[0];
    };
    // The top of the lower cube is at z = 2 and the bottom of the upper one at 14 - 2 = 12, hence
    // the distance of 10.
    EXPECT_NEAR(answer.on1.DistanceTo(findFirst(*below, 2)), 0, 1e-12);
    EXPECT_NEAR(answer.on2.DistanceTo(answer.on1 + 10 * up), 0, 1e-12);
    // A point that lies on a vertex is reported as null, so two null points confirm that vertices
    // won the tie.
    EXPECT_FALSE(answer.point1 || answer.point2);
  }
}

TEST(ZEOPolyBVHMeasureBetween, PointsLieOnTheLowestCells) {
  const ZEORef<ZEOBVHTree> cube = MakeTree(support::MakeCube(2));
  // The cube reaches from -1 to 1. Seen from (0.3, 0.2, 5) the nearest point is inside the top
  // face, from (3, 0.2, 3) on an edge, and from (3, 3, 3) on a corner, where both flags are false.
  // With x = 0.9995 the point is only 0.0005 from the edge or corner, so the lower cell must win
  // over the one it strictly lies on.
  const struct {
    ZEOMathPoint point;
    bool onEdge, onFace;
  } cases[] = {{{0.3, 0.2, 5}, false, true},    {{3, 0.2, 3}, true, false},       {{3, 3, 3}, false, false},
               {{0.9995, 0.2, 5}, true, false}, {{0.9995, 1.2, 5}, false, false}, {{1, 0.2, 1}, true, false}};
  for (const auto& c : cases) {
    const ZEORef<ZEOPolyBody> vertex(ZEOPolyBody::NewNative(0));
    Poly::MakeVertex(vertex.Get(), c.point);
    ZEOPolyBVHMinimalDistance measure{ZEOTolerance()};
    const Answer answer = GetAnswer(measure, MakeTree(vertex), cube);
    EXPECT_FALSE(answer.point1);
    EXPECT_EQ(answer.point2 && (answer.point2->CastToCurvePoint() || answer.point2->CastToCurveVertex()), c.onEdge);
    EXPECT_EQ(answer.point2 && (answer.point2->CastToMeshPoint() || answer.point2->CastToSurfaceVertex()), c.onFace);
  }
}

TEST(ZEOPolyBVHMeasureBetween, NothingToMeasure) {
  const ZEORef<ZEOBVHTree> cube = MakeTree(support::MakeCube(2)), far = MakeTree(support::MakeCube(2).Move(9, 0, 0));
  const ZEORef<ZEOBVHTree> empty = MakeTree(ZEORef<ZEOPolyBody>(ZEOPolyBody::NewNative(0)));
  ZEOPolyBVHDirectionalMinimalDistance measure{ZEOTolerance()};
  EXPECT_EQ(measure.Run(), E_FAIL);
  // A refused call must not leave the measure ready to run, which the next Run confirms.
  EXPECT_EQ(measure.SetOperands(cube.Get(), nullptr), E_FAIL);
  EXPECT_EQ(measure.Run(), E_FAIL);
  // An empty body is a valid operand: setting it and running succeed, and only the result says
  // that there is nothing to measure.
  EXPECT_EQ(GetAnswer(measure, cube, empty).code, S_FALSE);
  // The cubes cover x from -1 to 1 and from 8 to 10, so the gap is 7. No direction has been set
  // yet.
  EXPECT_NEAR(GetAnswer(measure, cube, far).distance, 7, 1e-12);
  // Lines along y that start in the first cube keep x between -1 and 1 and cannot reach the second
  // one.
  measure.SetDirection({0, 1, 0});
  EXPECT_EQ(GetAnswer(measure, cube, far).code, S_FALSE);
}
