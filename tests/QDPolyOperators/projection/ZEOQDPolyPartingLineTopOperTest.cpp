/*
 * Tests the operator that cuts the faces of a body where they turn away from a viewer, who looks
 * from a direction or from a place. The shapes are recipes, so that a test makes a fresh body in
 * its own factory for each run. The operator then gives either the parted body or wires. The tests
 * read its lists of signed faces, superfaces and parting edges in the callback passed to Run, and
 * compare them with what the fixture works out from triangles and curves, and with the journal.
 */
#include "public/ZEOQDPolyPartingLineTopOper.h"

#include <cmath>
#include <numbers>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBoundingEdgesCreator.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "conversion/ZEOQDPolyBodyImporter.h"
#include "kernel/ZEOPolyhedralObjects/Meshes.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "public/ZEOQDPolyBodyChecker.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

using support::Kind;

namespace {

// The position of the viewer, or the direction to the viewer.
struct View {
  ZEOMathVector reference;
  bool isConical = false;
};

const View FromAbove{{0, 0, 1}}, Oblique{{1, 2, 3}}, Near{{3, 4, 9}, true};

// The length of this vector is the triangle's area, and its direction follows from the order of
// the corners. For (0, 0, 0), (1, 0, 0), (0, 1, 0) it is (0, 0, 0.5).
ZEOMathVector GetNormal(const ZEOPolyMeshView& mesh, int triangle) {
  const auto [a, b, c] = mesh.GetVertices(triangle);
  return 0.5 * ((mesh.position[b] - mesh.position[a]) ^ (mesh.position[c] - mesh.position[a]));
}

class ZEOQDPolyPartingLineTopOperTest : public support::OperatorTest {
 protected:
  ZEOQDPolyPartingLineTopOper* Create(ZEOBody* body, const View& view) {
    if (view.isConical) {
      const ZEOMathPoint place = ZEOMathPoint() + view.reference;
      return ZEOCreatePolyPartingLineTopOper(factory.Get(), NewTopData(), body, place, 0.0);
    }
    return ZEOCreatePolyPartingLineTopOper(factory.Get(), NewTopData(), body, ZEOMathDirection(view.reference), 0.0);
  }

  // How the viewer sees a face, with normals out of the matter: the sign of each triangle's projected area, and the sum
  // of these areas.
  struct Look {
    int sign = 0;
    bool isMixed = false;
    double area = 0;
  };
  // The face's orientation in the body and that of the surface in the face can each reverse the
  // mesh normal. Their product turns it out of the matter. Leaving out either one would swap the
  // signs for some faces.
  static Look GetLook(const ZEOFace& face, int orientation, const View& view) {
    short onSurface = 1;
    const ZEOPolyMeshView mesh = face.GetPolySurface(&onSurface)->GetMesh()->GetView();
    Look look;
    for (int k = 0; k < mesh.count; ++k) {
      const int triangle = mesh.GetTriangleId(k);
      const ZEOMathVector normal = GetNormal(mesh, triangle);
      // For a viewer at a place, the direction differs from triangle to triangle. Any corner gives
      // the same sign, since the normal has the same product with the way from the viewer to all
      // points of the triangle's plane.
      const ZEOMathVector toViewer =
          view.isConical ? ZEOMathPoint() + view.reference - mesh.position[mesh.GetVertices(triangle)[0]]
                         : view.reference;
      const double area = orientation * onSurface * (normal * toViewer) / toViewer.Norm();
      // The limit is relative to the triangle's own area. A triangle counts as seen edge-on, with
      // sign 0, if its plane is within about 0.006 degrees of the line of sight.
      const int sign = std::abs(area) <= 1.1e-4 * normal.Norm() ? 0 : area > 0 ? 1 : -1;
      look.isMixed = look.isMixed || (k > 0 && sign != look.sign);
      look.sign = sign;
      look.area += area;
    }
    return look;
  }

  // Returns the area between the edge, as the viewer sees it, and the origin.
  static double GetSweptArea(const ZEOEdge& edge, const View& view) {
    // Adds up the triangles between the origin and each segment of the curve. Around a closed
    // border, the parts outside it cancel and the enclosed area remains, wherever the origin is.
    // The segment from (1, 0, 0) to (1, 1, 0), seen from above, gives 0.5. This holds only for a
    // viewer in a direction, not at a place.
    short orientation = 1;
    ZEOListValZEOMathPoint points;
    edge.GetPolyCurve(&orientation)->GetPoints(&points);
    ZEOMathVector sum;
    for (int k = 1; k < points.Size(); ++k) sum = sum + (ZEOMathVector(points[k]) ^ ZEOMathVector(points[k + 1]));
    return 0.5 * orientation * (sum * ZEOMathDirection(view.reference));
  }

  double GetMeasure(ZEOBody& body, bool volume) {
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, &body));
    return volume ? measure->GetVolume() : measure->GetWetArea();
  }
  bool IsValid(ZEOBody& body) {
    const std::unique_ptr<ZEOQDPolyBodyChecker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, &body));
    // The checker must run before it can be asked for its verdict.
    checker->Run();
    return checker->IsBodyValid();
  }
};

struct Shape {
  const char* name;
  // Makes the body in the given factory. The shapes are shared by the tests, while each test has
  // its own factory, so a finished body couldn't be kept here.
  std::function<ZEOBody*(ZEOGeoFactory&)> make;
};

// Takes over the operator and deletes it after the run. The error is dropped, so a failed run
// shows only as a null body, which the test has to check.
ZEOBody* GetResult(ZEOQDPolyTopOperator* created) {
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(created);
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
  oper->RunAndGetResult(result, error.Out());
  return result;
}

// Returns the length of the edges that bound only one face.
double GetFreeLength(const ZEOBody& body) {
  // A closed solid gives 0. Cuts between two parts of a face must not add to this length, which is
  // how the tests notice cracks.
  double length = 0;
  for (const ZEOCell* edge : body.GetCells(1)) {
    if (edge->GetBoundedTopObjects(&body, nullptr, nullptr, 0) == 1) {
      length += static_cast<const ZEOEdge*>(edge)->GetLength();
    }
  }
  return length;
}

const Shape Shapes[] = {
    {"Cube", [](auto& factory) { return MakeBody(factory, support::MakeCube(4)); }},
    {"Ball", [](auto& factory) { return MakeBody(factory, support::MakeSphere(2, 12, 16)); }},
    {"Ring", [](auto& factory) { return MakeBody(factory, support::MakeTorus(3, 1, 24, 12)); }},
    {"Cylinder", [](auto& factory) { return MakeBody(factory, support::MakeCylinder(2, 5, 24)); }},
    {"Skin", [](auto& factory) { return MakeBody(factory, support::MakeCylinder(2, 5, 24), Kind::Skin); }},
    {"Row", [](auto& factory) { return support::Row(factory).body; }},
    {"FilledCube", [](auto& factory) { return support::MakeFilledCube(factory); }},
    {"Seam",
     [](auto& factory) {
       ZEOBody* body =
           support::GetResultOf(ZEOPQDTopCreateSolidCylinder(&factory, nullptr, {0, 0, 0}, {0, 0, 3}, {2, 0, 0}));
       return GetResult(ZEOCreateConverterToPolyhedralBody(&factory, nullptr, body));
     }},
    // The ball is a volume of its own, so its face lies between two volumes.
    {"BallInCube",
     [](auto& factory) {
       // As skins, the cube and the ball inside it only bound regions of space. The partition then
       // makes volumes of these regions.
       ZEOBody* skins = MakeBody(factory, support::MakeCube(6).Append(support::MakeSphere(2, 12, 16)), Kind::Skin);
       return GetResult(ZEOCreatePoly3DPartitionTopOper(&factory, nullptr, skins));
     }},
    // One face, with the normals of its upper half at all vertices.
    {"Fold",
     [](auto& factory) {
       support::Triangles fold;
       for (const ZEOMathPoint& point :
            std::initializer_list<ZEOMathPoint>{{0, 3, 1}, {4, 3, 1}, {4, 0, 0}, {0, 0, 0}, {0, 3, -1}, {4, 3, -1}}) {
         fold.AddPoint(point);
       }
       fold.AddQuad(3, 2, 1, 0, 0);
       fold.AddQuad(4, 5, 2, 3, 0);
       const ZEORef<ZEOPolyBody> polyBody(ZEOPolyBody::NewNative(0));
       const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(fold, 1);
       // The normal (0, -1, 3) is right for the upper half, but the triangles of the lower half
       // face (0, -1, -3). Seen from above, the halves therefore differ, although the normals at
       // the vertices say that both face the viewer.
       for (int vertex = 1; vertex <= 6; ++vertex) mesh->SetVertexNormal(vertex, ZEOMathDirection(0, -1, 3));
       polyBody->MakeFace(mesh.Get());
       // The importer gets a body whose bounding edges exist, so they have to be created first.
       ZEOPolyBodyBoundingEdgesCreator().Run(polyBody.Get());
       const std::unique_ptr<ZEOQDPolyBodyImporter> importer(
           ZEOCreateQDPolyBodyImporter(&factory, nullptr, polyBody.Get()));
       ZEOBody* body = nullptr;
       importer->Run(body);
       return body;
     }},
    // The wall ends inside the matter, and its foot inside the ball's face.
    {"BallWithWall",
     [](auto& factory) {
       ZEOBody* ball = MakeBody(factory, support::MakeSphere(2, 12, 16));
       support::Triangles wall = support::MakeSquare(3).Turn(ZEOMathVector(1, 0.2, 0.1), 1.2).Move(-0.5, -0.6, 0);
       const ZEOListPtrZEOBody walls{MakeBody(factory, wall, Kind::Skin)};
       return GetResult(ZEOCreatePolyPartitioningTopOper(&factory, nullptr, ball, walls));
     }},
    // The foot of the rib ends inside the pipe's face, whose border runs along both sides of it.
    {"PipeWithRib",
     [](auto& factory) {
       constexpr int NbSides = 12, Top = 4;
       support::Triangles pipe;
       for (int z = 0; z <= Top; ++z) {
         for (int k = 0; k < NbSides; ++k) {
           const double angle = 2 * std::numbers::pi * k / NbSides;
           pipe.AddPoint({2 * std::cos(angle), 2 * std::sin(angle), double(z)});
         }
         // A layer has 13 points: 12 around the pipe and this one at the outer end of the rib. So
         // layer 1 starts at 13, its rib point is 25, and layer 2 starts at 26.
         pipe.AddPoint({4, 0, double(z)});
       }
       for (int z = 0; z < Top; ++z) {
         const int first = (NbSides + 1) * z, above = first + NbSides + 1;
         for (int k = 0; k < NbSides; ++k) {
           // The remainder closes the ring: after k = 11 comes point 0 again, not the rib point
           // 12.
           pipe.AddQuad(first + k, first + (k + 1) % NbSides, above + (k + 1) % NbSides, above + k, 0);
         }
         // The rib is a second face that exists only in the layers 0 and 1. Its foot thus ends at
         // z = 2, halfway up the pipe.
         if (z < Top / 2) pipe.AddQuad(first, first + NbSides, above + NbSides, above, 1);
       }
       return MakeBody(factory, pipe, Kind::Skin);
     }},
    {"BallWithPoints",
     [](auto& factory) {
       ZEOBody* ball = MakeBody(factory, support::MakeSphere(2, 12, 16));
       auto& face = static_cast<ZEOFace&>(*ball->GetCells(2)[1]);
       const ZEOPolyMeshView view = face.GetPolySurface()->GetMesh()->GetView();
       for (int k = 0; k < view.count; ++k) {
         const int triangle = view.GetTriangleId(k);
         const std::array<int, 3> corners = view.GetVertices(triangle);
         ZEOPolyMeshPointDef inside, onBar, atVertex;
         inside.SetTriangle(triangle, corners.data(), std::array{0.2, 0.3, 0.5}.data());
         onBar.SetBar(corners[0], corners[1], 0.4, 0.6);
         atVertex.SetVertex(k + 1);
         support::AddLoneVertex(factory, face, inside);
         // Neighbours in a closed mesh run through their common bar in opposite directions. The
         // comparison lets only one of them put a point there.
         if (corners[0] < corners[1]) support::AddLoneVertex(factory, face, onBar);
         if (k < 100) support::AddLoneVertex(factory, face, atVertex);
       }
       return ball;
     }},
    {"Bowl",
     [](auto& factory) {
       support::Triangles bowl = support::MakeSquare(6, 12);
       for (ZEOMathPoint& point : bowl.points) {
         point = {point.GetX(), point.GetY(), 3 * std::cos(point.GetX()) * std::cos(point.GetY())};
       }
       return MakeBody(factory, bowl, Kind::Skin);
     }},
    // Lines between parts touch each other, and pass through vertices inside the face.
    {"Spikes",
     [](auto& factory) {
       support::Triangles spikes = support::MakeSquare(6, 12);
       for (int k = 0; k < std::ssize(spikes.points); ++k) {
         // The product is taken first, then the remainder, so heights range from 0 to 22 / 8 =
         // 2.75. They begin with 0, 1.375, 2.75, 1.25, which makes neighbouring triangles tilt in
         // very different ways.
         spikes.points[k] = {spikes.points[k].GetX(), spikes.points[k].GetY(), 11 * k % 23 / 8.0};
       }
       ZEOBody* body = MakeBody(factory, spikes, Kind::Skin);
       auto& face = static_cast<ZEOFace&>(*body->GetCells(2)[1]);
       const ZEOPolyMeshView view = face.GetPolySurface()->GetMesh()->GetView();
       // The mesh has 13 * 13 = 169 vertices, and the view counts them from 1. Every third one
       // gets a lone vertex unless it is on the border.
       for (int k = 1; k <= 169; k += 3) {
         const ZEOMathPoint& place = view.position[k];
         // The square is centred at (3, 3) with a spacing of 0.5, so border points are 3 away
         // along an axis and all others at most 2.5.
         if (std::max(std::abs(place.GetX() - 3), std::abs(place.GetY() - 3)) > 2.9) continue;  // on the border
         ZEOPolyMeshPointDef atVertex;
         atVertex.SetVertex(k);
         support::AddLoneVertex(factory, face, atVertex);
       }
       return body;
     }},
};

// Parting may cut faces, but must not change the body otherwise: old vertices stay, and volume,
// area and free border keep their size. No face may mix triangles that the viewer sees with
// different signs.
TEST_F(ZEOQDPolyPartingLineTopOperTest, PartsFacesWhereTheyTurnAway) {
  for (const Shape& shape : Shapes) {
    for (const View& view : {FromAbove, Oblique, Near}) {
      SCOPED_TRACE(std::string(shape.name) + " " + std::to_string(view.reference.GetX()));
      ZEOBody* body = shape.make(factory);
      ASSERT_TRUE(body);
      ZEOListPtrZEOFace faces;
      ZEORawCollint signs, orientations;
      ZEOQDPolyPartingLineTopOper* oper = Create(body, view);
      ZEOBody* parted = Run(oper, [&] { oper->GetSignedOutputFaces(faces, signs, &orientations); });
      ASSERT_TRUE(parted);
      EXPECT_EQ(faces.Size(), parted->GetCells(2).Size());
      for (int k = 1; k <= faces.Size(); ++k) {
        const Look look = GetLook(*faces[k], orientations[k], view);
        EXPECT_FALSE(look.isMixed);
        EXPECT_EQ(look.sign, signs[k]);
        // A face that needed no cut can stay as it is. It then counts as its own source, hence
        // OrItself.
        const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*faces[k], ZEOKVXJournal::OrItself);
        EXPECT_TRUE(sources.Size() == 1 && body->IsHolding(static_cast<ZEOFace&>(*sources[1])));
      }
      for (const ZEOCell* vertex : body->GetCells(0)) EXPECT_TRUE(parted->IsHolding(*vertex));
      EXPECT_TRUE(IsValid(*parted));
      EXPECT_NEAR(GetMeasure(*parted, true), GetMeasure(*body, true), 1e-9);
      EXPECT_NEAR(GetMeasure(*parted, false), GetMeasure(*body, false), 1e-9);
      EXPECT_NEAR(GetFreeLength(*parted), GetFreeLength(*body), 1e-9);
    }
  }
}

TEST_F(ZEOQDPolyPartingLineTopOperTest, SeesAlongTheNormalOfAPlane) {
  ZEOBody* box = MakeBody(factory, support::MakeBox({0, 0, 0}, {3, 5, 7}));
  // The box measures 3 by 5 by 7. Along x, its outline has a length of 2 * (5 + 7) = 24, and it
  // counts twice: the sides between are seen edge-on, so they are parted from both the front and
  // the back.
  for (const auto& [normal, length] : {std::pair(ZEOMathI, 48), {ZEOMathJ, 40}, {ZEOMathK, 32}}) {
    auto* oper = ZEOCreatePolyPartingLineTopOper(factory.Get(), NewTopData(), box, ZEOMathPlane({1, 1, 1}, normal));
    oper->EnableWireMode(0, 0);
    const ZEOBody* wires = Run(oper);
    ASSERT_TRUE(wires);
    EXPECT_NEAR(support::GetLength(*wires), length, 1e-9);
  }
}

// For the viewer, the borders of a superface enclose the same area as its triangles cover.
TEST_F(ZEOQDPolyPartingLineTopOperTest, BordersSuperfaces) {
  for (const Shape& shape : Shapes) {
    // The viewer at a place is left out, because GetSweptArea projects along one direction.
    for (const View& view : {FromAbove, Oblique}) {
      for (const bool wires : {false, true}) {
        SCOPED_TRACE(std::string(shape.name) + " " + std::to_string(view.reference.GetX()) + (wires ? " wires" : ""));
        ZEOBody* body = shape.make(factory);
        ZEOQDPolyPartingLineTopOper* oper = Create(body, view);
        if (wires) oper->EnableWireMode(1, 1);
        oper->EnableSuperfaceMode();
        ZEOBody* result = Run(oper, [&] {
          ZEORawCollint signs;
          oper->GetOutputListOfSuperfaces(signs);
          for (int k = 1; k <= signs.Size(); ++k) {
            ZEOListPtrZEOEdge edges;
            ZEORawCollint orientations, firsts;
            oper->GetOutputEdgesBoundingSuperface(k, edges, &orientations, &firsts);
            double area = 0;
            // An edge may be used against its own direction in the border. The factor reverses its
            // share, so that the sum runs around the superface, and holes are subtracted.
            for (int i = 1; i <= edges.Size(); ++i) area += orientations[i] * GetSweptArea(*edges[i], view);
            ZEOListPtrZEOFace faces;
            ZEORawCollint ofFaces;
            oper->GetOutputFacesInSuperface(k, faces, &ofFaces);
            EXPECT_EQ(faces.Size() == 0, wires);
            double covered = 0;
            for (int i = 1; i <= faces.Size(); ++i) covered += GetLook(*faces[i], ofFaces[i], view).area;
            // In wire mode there are no faces to add up, so the two areas are compared only for
            // parted bodies.
            EXPECT_NEAR(wires ? area : covered, area, 1e-9);
          }
        });
        ASSERT_TRUE(result);
      }
    }
  }
}

// The wires run around the shadow. Those between the sides of a wavy skin also cross its free border.
TEST_F(ZEOQDPolyPartingLineTopOperTest, AnswersWiresOfTheirOwn) {
  for (const Shape& shape : Shapes) {
    for (const bool isFiltered : {false, true}) {
      SCOPED_TRACE(std::string(shape.name) + (isFiltered ? " filtered" : ""));
      ZEOBody* body = shape.make(factory);
      ZEOQDPolyPartingLineTopOper* oper = Create(body, Oblique);
      oper->EnableWireMode(isFiltered, 1);
      ZEOListPtrZEOEdge edges;
      ZEOListValShort sides;
      ZEOBody* wires = Run(oper, [&] { oper->GetOutputPartingEdges(edges, &sides); });
      if (!wires) {
        EXPECT_TRUE(isFiltered);  // flat faces contain no parting edge
        continue;
      }
      EXPECT_TRUE(wires->IsHomogeneous(1));
      EXPECT_EQ(edges.Size(), wires->GetCells(1).Size());
      for (const ZEOEdge* edge : edges) {
        ZEOListPtrZEOCell supports;
        EXPECT_FALSE(body->IsHolding(*edge));
        EXPECT_TRUE(edge->IsLyingOn(*body, &supports));
        ZEOListPtrZEOGeometry sources;
        EXPECT_EQ(journal->FindFirsts(edge, sources), S_OK);
        // A parting edge must lie on exactly one cell of the body: a face that it crosses, or an
        // edge that it follows.
        ASSERT_EQ(supports.Size(), 1);
        ZEOListPtrZEOCell around;
        supports[1]->GetBoundedCells(*body, around, 2);
        // A face that meets itself along an edge could be listed twice, but the journal is
        // expected to name it once.
        around.RemoveDuplicates();
        // An edge inside a face has this face as its source. One along an edge of the body has as
        // many sources as there are faces around that edge.
        EXPECT_TRUE(supports[1] == sources[1] || around.Size() == sources.Size());
      }
      EXPECT_TRUE(IsValid(*wires));
    }
  }
}

}  // namespace
