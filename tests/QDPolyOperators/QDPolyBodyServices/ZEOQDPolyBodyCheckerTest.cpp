/*
 * Tests the checker of polyhedral bodies with sound bodies, flawed ones and its various settings.
 * LiteralCopy turns a polyhedral body into a topological one without repairs, so that flaws reach
 * the checker. The fixture's Check runs the checker and gathers its answer and errors into one
 * Result, which the tests compare with what they expect, often from a table of cases. Further
 * tests give the checker a ready image, read the statuses from its trace, and replay a recorded
 * run.
 */
#include "public/ZEOQDPolyBodyChecker.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <map>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyEdgeCurveIterator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOCellGraph.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "public/ZEOQDPolyCompatibleTopOper.h"
#include "support/ExactBodies.h"
#include "support/Flaws.h"
#include "support/Forced.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Row.h"
#include "support/Traces.h"

using namespace testing;
using namespace support;

namespace {

using Anomaly = ZEOQDPolyAnomaly;
using Checker = ZEOQDPolyBodyChecker;

// Makes a body of a polyhedral one, cell by cell, without checking that the cells are sound.
class LiteralCopy {
 public:
  // Goes up from vertices to faces, because AddEdge looks up its vertices and MakeFace its edges
  // and vertices in the maps that the earlier steps fill.
  LiteralCopy(ZEOGeoFactory& factory, const ZEOPolyBody& source)
      : _factory(*ZEOGeoPolyFactory::GetPolyFactory(&factory)) {
    for (int i = 1; i <= source.GetNbVertices(); ++i) AddVertex(*source.GetVertex(i));
    for (int i = 1; i <= source.GetNbEdges(); ++i) AddEdge(*source.GetEdge(i));
    ZEOShell* shell = _factory.CreateShell();
    for (int i = 1; i <= source.GetNbFaces(); ++i) shell->AddCell(MakeFace(*source.GetFace(i)), -1);
    ZEORef<ZEOPolyBodyAttributes> attributes;
    source.GetAttributes(attributes.Out());
    // The faces become the outer skin of a volume if the source says so, even if they don't close.
    // A shell without faces is left out of the body.
    if (attributes->GetDomainAttribute(3) == 1) {
      ZEOVolume* volume = _factory.CreateVolume();
      volume->AddDomain(*shell, ZEOLocationOuter);
      AddAlone(*_factory.CreateLump(), *volume);
    } else if (shell->GetNbCells() > 0) {
      body->AddDomain(*shell);
    }
    // Must come after the faces: the body then holds the cells that they use, and AddAlone skips
    // these. Edges go before vertices for the same reason, so that the ends of a lone wire don't
    // get domains of their own.
    for (int i = 1; i <= source.GetNbEdges(); ++i) AddAlone(*_factory.CreateWire(), *_edges[source.GetEdge(i)]);
    for (int i = 1; i <= source.GetNbVertices(); ++i) {
      AddAlone(*_factory.CreateVertexInVolume(), *_vertices[source.GetVertex(i)]);
    }
  }

 private:
  void AddAlone(ZEODomain& domain, ZEOCell& cell) {
    if (body->IsHolding(cell)) return;
    domain.AddCell(cell, 1);
    body->AddDomain(domain);
  }
  void AddVertex(const ZEOPolyVertex& source) {
    ZEOMathPoint position;
    // A vertex without any point is copied too, with the position of a default point.
    if (const ZEOPolyVertexPointIterator it(&source); !it.End()) it.GetPoint()->GetPosition(position);
    _vertices[&source] = ZEOQDPolyBasicToolKit(_factory, nullptr).BuildPolyVertexInSpace(position);
  }
  void AddEdge(ZEOPolyEdge& source) {
    ZEOEdge* edge = _edges[&source] = _factory.CreateEdge();
    edge->SetVertex(*_vertices[source.GetStartVertex()], 1);
    edge->SetVertex(*_vertices[source.GetEndVertex()], -1);
    // An edge without a curve stays without geometry. FindsEachFlaw expects the text "NoGeometry"
    // for such edges.
    if (const ZEOQDPolyEdgeCurveIterator it(&source); !it.End())
      edge->SetGeometry(_factory.CreateCurve(*it.GetCurve()));
  }
  // Walks the border of the source in its order. An item with a line of surface vertices becomes
  // an edge of the loop, and any other item becomes a vertex that lies alone in the face.
  ZEOFace& MakeFace(const ZEOPolyFace& source) {
    ZEOFace& face = *_factory.CreateFace();
    ZEOGeoPolySurface& surface = *_factory.CreateSurface(*source.GetSurface()->GetMesh(), nullptr, 0);
    face.SetGeometry(&surface);
    // This one loop takes all edges of the face, whether or not they close a ring.
    ZEOLoop& loop = *_factory.CreateLoop();
    for (ZEOPolyFaceCellIterator it(&source); !it.End(); ++it) {
      if (ZEOPolySurfaceVertexLine* line = it.GetSurfaceVertexLine()) {
        face.AddEdge(*_edges[it.GetEdge()], GetSide(*surface.GetMesh(), *line), loop,
                     _factory.CreateCurveOnSurface(*line, surface));
        continue;
      }
      ZEOVertexInFace& domain = *_factory.CreateVertexInFace();
      face.AddVertex(*_vertices[it.GetVertex()], domain,
                     _factory.CreatePointOnSurface(*it.GetSurfaceVertex(), surface));
      face.AddDomain(domain, ZEOLocationInside);
    }
    loop.Complete();
    // A face with no edges at all gets no loop, so that flaw isn't hidden behind an empty domain.
    if (loop.GetNbCells() > 0) face.AddDomain(loop, ZEOLocationOuter);
    return face;
  }
  // Returns -1 if a triangle runs against the first bar of the line, otherwise 1.
  static short GetSide(const ZEOIPolyMesh& mesh, const ZEOPolySurfaceVertexLine& line) {
    // Numbers the sides of all triangles in one go: corner 5 is in triangle 5 / 3 = 1 and stands
    // for the side from its vertex 5 % 3 = 2 on to vertex 0. Only the first bar of the line is
    // looked up, so the rest is taken to run the same way. A bar that is in no triangle gives 1.
    const ZEOPolyMeshView view = mesh.GetView();
    for (int corner = 0; corner < 3 * view.count; ++corner) {
      const auto vertices = view.GetVertices(view.GetTriangleId(corner / 3));
      if (vertices[corner % 3] == line.GetVertexId(2) && vertices[(corner + 1) % 3] == line.GetVertexId(1)) return -1;
    }
    return 1;
  }

  ZEOGeoPolyFactory& _factory;
  std::map<const ZEOPolyVertex*, ZEOVertex*> _vertices;
  std::map<const ZEOPolyEdge*, ZEOEdge*> _edges;

 public:
  // Members are initialized in the order of their declaration, so this one must stay below
  // _factory. The body is made in the factory, so callers may keep the pointer after the copy is
  // gone.
  ZEOBody* const body = _factory.CreateBody();
};

// Makes a body of the skin of a solid, and a second shell of three of its faces.
ZEOBody* MakeSharingShells(ZEOGeoFactory& factory, const ZEOBody& solid) {
  ZEOListPtrZEOCell faces;
  solid.GetCells(faces, 2);
  ZEOBody* body = factory.CreateBody();
  // The solid needs at least 6 faces. Both shells get the same face objects, so faces 1 to 3 are
  // in both.
  for (const int nbFaces : {6, 3}) {
    ZEOShell* shell = factory.CreateShell();
    for (int i = 1; i <= nbFaces; ++i) shell->AddCell(*faces[i], -1);
    body->AddDomain(*shell);
  }
  return body;
}

// Makes a cube with a core that is a volume of its own. The faces between them are common.
ZEOBody* MakeCubeWithCore(ZEOGeoFactory& factory) {
  ZEOBody* body = MakeBody(factory, MakeCube(4).Append(MakeCube(2)));
  ZEODomain& lump = *body->GetDomain(1);
  ZEOShell* skin = factory.CreateShell();
  for (const auto& [domain, location] : lump.GetCell(1)->GetLocatedDomains()) {
    // The volume between the cubes has two domains: the outer skin, and the void where the core
    // belongs.
    if (location != ZEOLocationVoid) continue;
    // The core lies on the other side of the faces around the void, so it takes the same faces
    // with the opposite orientation.
    for (const auto& [face, orientation] : domain->GetOrientedCells()) skin->AddCell(*face, -orientation);
  }
  ZEOVolume* core = factory.CreateVolume();
  core->AddDomain(*skin, ZEOLocationOuter);
  lump.AddCell(*core, 1);
  return body;
}

// Makes one face that runs along, turns up and comes down through itself.
Triangles MakeRibbon() {
  Triangles ribbon;
  for (const ZEOMathPoint& point :
       {ZEOMathPoint(0, 0, 0), ZEOMathPoint(0, 1, 0), ZEOMathPoint(4, 0, 0), ZEOMathPoint(4, 1, 0),
        ZEOMathPoint(4, 0, 2), ZEOMathPoint(4, 1, 2), ZEOMathPoint(1, 0.4, -2), ZEOMathPoint(1, 0.6, -2)}) {
    ribbon.AddPoint(point);
  }
  // The points come in pairs across the ribbon, and each quad joins a pair to the next one. The
  // last quad goes down from x = 4, z = 2 to x = 1, z = -2. Halfway, at x = 2.5 and z = 0, it
  // passes through the first quad, which spans x from 0 to 4. There it is 0.6 wide, from y = 0.2
  // to 0.8, so it stays within the border of the first quad.
  for (const int i : {0, 2, 4}) ribbon.AddQuad(i, i + 2, i + 3, i + 1, 0);
  return ribbon;
}

class BodyChecker : public OperatorTest {
 protected:
  // Keeps what the tests need from the errors, since the anomalies themselves are released before
  // Check returns.
  struct Result {
    int answer;
    bool isValid;
    std::vector<int> descriptions;
    ZEOListPtrZEOTopology topologies;
    ZEOListPtrZEOPolyCell polyCells;
    std::string texts;
  };
  Result Check(ZEOBody* body, Checker::Level level = Checker::IsZEOBodyReady) {
    const std::unique_ptr<Checker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, body));
    checker->SetCheckLevel(level);
    return Check(*checker);
  }
  Result Check(Checker& checker) {
    // The values in braces are evaluated from left to right, so the validity is asked after the
    // run, as it must be.
    Result result{Run(checker), checker.IsBodyValid() != 0, {}, {}, {}, {}};
    ZEOListPtrZEOQDPolyAnomaly errors, warnings;
    checker.GetErrors(errors);
    checker.GetWarnings(warnings);
    // -1 can't be a count, so values that the checker doesn't write are noticed.
    int nbErrors = -1, nbWarnings = -1;
    checker.GetNbAnomalies(nbErrors, nbWarnings);
    EXPECT_EQ(nbErrors, errors.Size());
    EXPECT_EQ(nbWarnings, warnings.Size());
    Anomaly::ReleaseList(warnings);
    for (const Anomaly* error : errors) {
      result.descriptions.push_back(error->GetDescription());
      // This call and the next add to the lists, which therefore gather the cells of all errors.
      // TakesAnImageThatIsThere multiplies by the number of errors because of this.
      error->GetTopologies(result.topologies);
      error->GetGeometriesICBR(result.polyCells);
      result.texts += error->GetText().CStr() + std::string("\n");
    }
    Anomaly::ReleaseList(errors);
    return result;
  }

  // Makes a cube with two walls that start at one of its edges and have opposite orientations, and a third wall through
  // the first one.
  ZEOBody* MakeCubeWithWalls() {
    const double right = std::acos(0.0);
    const auto makeSkin = [&](const Triangles& mesh) { return MakeBody(factory, mesh, Kind::Skin); };
    // The first wall leaves the cube at its edge x = 1, z = 1 and runs on to x = 3. The second
    // rises from the same edge to z = 3. The third stands in the plane y = 0 between z = 0.5 and
    // 1.5, so it cuts through the first at z = 1.
    const ZEOListPtrZEOBody skins{makeSkin(MakeCube(2)), makeSkin(MakeSquare(2).Move(1, -1, 1)),
                                  makeSkin(MakeSquare(2).Turn(ZEOMathJ, -right).Move(1, -1, 1)),
                                  makeSkin(MakeSquare(1).Turn(ZEOMathI, right).Move(1.5, 0, 0.5))};
    ZEOBody* laidOver = Run(ZEOCreatePolyCompatibleTopOper(factory.Get(), NewTopData(), skins, nullptr));
    ZEOBody* result = Run(ZEOCreatePoly3DPartitionTopOper(factory.Get(), NewTopData(), laidOver));
    // A passed check leaves the label 1 on a body, as AcceptsSoundBodies shows for its cube. With
    // 0, this body comes to the checker without that mark.
    ZEOQDPolyTopoTools::SetBodyGeoLabel(*result, 0);
    return result;
  }
};

}  // namespace

TEST_F(BodyChecker, AcceptsSoundBodies) {
  // Kept in a variable because its faces are used again for the sharing shells, and its label is
  // read after the loop.
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  const struct {
    const char* name;
    ZEOBody* body;
  } cases[] = {
      {"cube", cube},
      {"many faces", MakeBody(factory, MakeTiledCube(10, 20, 1))},
      {"cylinder", MakeBody(factory, MakeCylinder(1, 3, 40))},
      {"sphere", MakeBody(factory, MakeSphere(1, 2000))},
      {"torus", MakeBody(factory, MakeTorus(3, 1, 40, 20))},
      {"void", MakeBody(factory, MakeCube(4).Append(MakeCube(2)))},
      {"lumps", MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(5, 0, 0)))},
      {"lumps that touch along an edge", MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(2, 2, 0)))},
      {"lumps that touch in a face", MakeBody(factory, MakeCube(2).Append(MakeCube(1).Move(1.5, 0, 0)))},
      {"common walls", Row(factory).body},
      {"core", MakeCubeWithCore(factory)},
      {"walls at an edge of a volume", MakeCubeWithWalls()},
      {"wire, wall and vertex inside", MakeFilledCube(factory)},
      {"edge and vertex in a face", FilledFace(factory).body},
      {"lone vertices", MakeLoneVertices(factory, {{0, 0, 0}, {1, 1, 1}})},
      {"shells with common faces", MakeSharingShells(factory, *cube)},
      {"open shell", MakeBody(factory, MakeSquare(3, 6, 2), Kind::Skin)},
      {"closed shell", MakeBody(factory, MakeCube(2), Kind::Skin)},
      {"open wire", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}})},
      {"closed wire", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}})},
      {"nothing", ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateBody()},
  };
  for (const auto& [name, body] : cases) {
    SCOPED_TRACE(name);
    const Result result = Check(body);
    EXPECT_EQ(result.answer, 0);
    EXPECT_TRUE(result.isValid);
    EXPECT_THAT(result.descriptions, IsEmpty());
  }
  // Starts at 0, so that a label that isn't written can't pass for the 1 that the check of the
  // cube has left.
  unsigned char label = 0;
  EXPECT_TRUE(ZEOQDPolyTopoTools::HasBodyGeoLabel(*cube, &label) && label == 1);
  EXPECT_FALSE(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, MakeExactBody(factory, MakeCube(2))));
}

// Puts connected faces into one shell. Faces that only touch aren't connected.
void PutPartsIntoShells(ZEOBody& body) {
  // The graph collects the faces of all shells before new ones are made, since a connected part
  // may come from more than one shell.
  ZEOCellGraph faces;
  for (ZEODomain* shell : body.GetDomains(2)) {
    for (ZEOCell* face : shell->GetOrientedCells()) faces.AddCell(*face);
    body.RemoveDomain(*shell, 1);
  }
  for (const std::vector<int>& part : faces.GetConnectedGroups()) {
    ZEOShell* shell = body.GetContainer()->CreateShell();
    // A group holds numbers of cells in the graph. The former orientations are dropped, which is
    // no loss here, as LiteralCopy has added each face with -1.
    for (const int face : part) shell->AddCell(faces.GetCell(face), -1);
    body.AddDomain(*shell);
  }
}

// In compare mode, the meshes are checked even if the topology is wrong, too.
TEST_F(BodyChecker, FindsEachFlaw) {
  const Forced compareMode(ZEOQDPolyVars::qdpolychkcmp, 1);
  for (const flaws::Flaw& flaw : flaws::Flaws) {
    SCOPED_TRACE(flaw.name);
    ZEOBody* body = LiteralCopy(factory, *flaw.make()).body;
    // A flaw with the answer S_OK must leave the body valid, and then there are no error texts to
    // compare.
    const bool isWarning = flaw.answer == S_OK;
    // LiteralCopy puts all faces into one shell. Parts that aren't connected would make the
    // topology wrong as well, and the body would be invalid for a reason other than the flaw.
    if (isWarning) PutPartsIntoShells(*body);
    const Result result = Check(body);
    EXPECT_EQ(result.isValid, isWarning) << result.texts;
    if (isWarning) continue;
    // An edge without any point doesn't reach the kernel's check, so the checker reports it with a text of its own.
    const std::string name = flaw.name;
    const bool hasNoPoint = name == "eBadEdge_NoVertexPosition" || name == "eBadEdge_InvalidNbVertices";
    // The space after the name keeps a longer name that starts in the same way from matching.
    EXPECT_THAT(result.texts, HasSubstr(hasNoPoint ? "NoGeometry" : name + " "));
    for (const ZEOTopology* topology : result.topologies) EXPECT_TRUE(topology == body || body->IsHolding(*topology));
  }
}

TEST_F(BodyChecker, LevelsSeeMoreAndMore) {
  const Triangles crossingCubes = MakeCube(2).Append(MakeCube(2).Move(1, 1, 1));
  ZEOBody* sound = MakeBody(factory, MakeCube(2));
  ZEOBody* crossing = MakeBody(factory, crossingCubes);
  ZEOBody* doubled = MakeBody(factory, MakeCube(4));
  // The smaller cube lies wholly within the larger one. No faces cross, so the table expects a
  // general error and not an intersection.
  doubled->AddDomain(*MakeBody(factory, MakeCube(2))->GetDomain(1));
  // A vertex and an edge that were moved without the other cells.
  ZEOBody* tornWire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  // The vertex moves up by 0.1, while the curves of its edges stay where they were.
  tornWire->GetCells(0)[2]->SetGeometry(MakeLoneVertices(factory, {{1, 0, 0.1}})->GetCells(0)[1]->GetGeometry());
  ZEOBody* tornFace = MakeBody(factory, MakeSquare(2), Kind::Skin);
  const auto& tornEdge = static_cast<const ZEOEdge&>(*tornFace->GetCells(1)[1]);
  ZEOMathPoint start, end;
  tornEdge.GetStartVertex()->GetPoint(start);
  tornEdge.GetEndVertex()->GetPoint(end);
  start.SetCoord(2, 1);
  end.SetCoord(2, 1);
  // Only the curve of the edge is replaced. Its vertices and the mesh of the face keep their
  // places, so they no longer fit it.
  tornFace->GetCells(1)[1]->SetGeometry(MakeWire(factory, {start, end})->GetCells(1)[1]->GetGeometry());
  ZEOBody* ribbon = MakeBody(factory, MakeRibbon(), Kind::Skin);
  ZEOListPtrZEOCell faces;
  sound->GetCells(faces, 2);
  ZEOBody* turned = factory->CreateBody();
  ZEOShell* shell = factory->CreateShell();
  // Five faces have the orientation -1 and the third has 1, so it disagrees with its neighbours.
  for (int i = 1; i <= 6; ++i) shell->AddCell(*faces[i], i == 3 ? 1 : -1);
  turned->AddDomain(*shell);

  // Only a run with all checks up to the meshes returns 0. Clashes don't make a body invalid.
  const struct {
    const char* name;
    ZEOBody* body;
    // CheckTopo looks at the topology alone: it passes the crossing cubes and the torn wire, but
    // finds the turned face. The same crossing is an intersection error for IsZEOBodyReady and a
    // clash for Autocheck.
    Checker::Level level;
    int answer;
    bool isValid;
    int description;  // 0 for none
  } cases[] = {
      {"sound", sound, Checker::CheckTopo, 1, true, 0},
      {"sound", sound, Checker::IsZEOBodyReady, 0, true, 0},
      {"sound", sound, Checker::Autocheck, 1, true, 0},
      {"crossing", crossing, Checker::CheckTopo, 1, true, 0},
      {"crossing", crossing, Checker::IsZEOBodyReady, 1, false, Anomaly::FaceFaceIntersection},
      {"crossing", crossing, Checker::Autocheck, 1, true, Anomaly::Clash},
      {"lump in another's matter", doubled, Checker::IsZEOBodyReady, 1, false, Anomaly::General},
      {"torn wire", tornWire, Checker::CheckTopo, 1, true, 0},
      {"torn wire", tornWire, Checker::IsZEOBodyReady, 1, false, Anomaly::General},
      {"torn face", tornFace, Checker::IsZEOBodyReady, 1, false, Anomaly::General},
      {"ribbon through itself", ribbon, Checker::IsZEOBodyReady, 1, false, Anomaly::FaceSelfIntersection},
      {"ribbon through itself", ribbon, Checker::Autocheck, 1, true, Anomaly::Clash},
      {"turned face", turned, Checker::CheckTopo, 1, false, Anomaly::FaceOrientations},
      {"turned face", turned, Checker::IsZEOBodyReady, 1, false, Anomaly::FaceOrientations},
      {"turned face", turned, Checker::Autocheck, 1, false, Anomaly::FaceOrientations},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << test.name << ", level " << test.level);
    const Result result = Check(test.body, test.level);
    EXPECT_EQ(result.answer, test.answer);
    EXPECT_EQ(result.isValid, test.isValid);
    // Each also accepts an empty list, so whether there are errors at all is tested on its own.
    EXPECT_EQ(result.descriptions.empty(), test.description == 0);
    EXPECT_THAT(result.descriptions, Each(test.description));
    for (const ZEOTopology* topology : result.topologies)
      EXPECT_TRUE(topology == test.body || test.body->IsHolding(*topology));
  }
}

// Anomalies name cells of the body if there is a map, otherwise those of the image.
TEST_F(BodyChecker, TakesAnImageThatIsThere) {
  for (const bool isSound : {true, false}) {
    // The cubes have sides of 2: a move by 3 in x sets them apart, and a move by 1 makes them
    // cross.
    ZEOBody* body = MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(isSound ? 3 : 1, 1, 1)));
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(body, nullptr));
    ZEORef<ZEOPolyBody> image;
    ASSERT_EQ(adapter->Run(image.Out(), 0), S_OK);
    ZEOMapOfPtrToPtr sources;
    adapter->GetMapOfPolyCellToQDCell(sources, 2);
    for (const bool isInFactory : {false, true}) {
      // The elements of a braced list must have one type, hence the cast of the null pointer and
      // the as_const.
      for (const ZEOMapOfPtrToPtr* map : {static_cast<const ZEOMapOfPtrToPtr*>(nullptr), &std::as_const(sources)}) {
        SCOPED_TRACE(testing::Message() << isSound << isInFactory << (map != nullptr));
        const std::unique_ptr<Checker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, body));
        // The image can be given as it is or wrapped in an object of the factory. In both cases
        // the checker must use that very image and not make another, as the comparison with
        // GetPolyBody shows.
        if (isInFactory) {
          checker->SetGeoPolyBody(ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateGeoPolyBody(*image), map);
        } else {
          checker->SetPolyBody(image.Get(), map);
        }
        const Result result = Check(*checker);
        EXPECT_EQ(result.answer, !isSound);
        EXPECT_EQ(checker->GetPolyBody(), image.Get());
        const int nbErrors = static_cast<int>(result.descriptions.size());
        // With a map, an error names the body and two faces: 3 topologies and no polyhedral cells.
        // Without one, only the body is a topology, and the two faces are given as polyhedral
        // cells.
        EXPECT_EQ(result.topologies.Size(), (map ? 3 : 1) * nbErrors) << "the body, and two faces";
        EXPECT_EQ(result.polyCells.Size(), map ? 0 : 2 * nbErrors);
      }
    }
  }
}

TEST_F(BodyChecker, BodyWithoutImageIsNotValid) {
  ZEOBody* square = MakeBody(factory, MakeSquare(2), Kind::Skin);
  ZEOListPtrZEOCell faces, edges, wire;
  square->GetCells(faces, 2);
  square->GetCells(edges, 1);
  MakeWire(factory, {{0, 0, 0}, {2, 0, 0}})->GetCells(wire, 1);
  // Its border has a curve that doesn't belong to the mesh.
  auto& edge = static_cast<ZEOEdge&>(*edges[1]);
  // The face accepts the foreign curve, so the trouble only shows when the checker needs a
  // polyhedral image of the square.
  ASSERT_EQ(edge.SetCurveOnFace(static_cast<ZEOFace&>(*faces[1]), 2, *wire[1]->GetGeometry()), S_OK);
  EXPECT_FALSE(Check(square).isValid);
}

// The trace lists the status of each level, here for a sound body.
TEST_F(BodyChecker, StatusesOfTheLevels) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  const struct {
    Checker::Level level;
    // With 0, the level alone decides which checks run. With 1, the ICBR check is added to a mere
    // check of the topology, and with 2 the CBSI check as well.
    int compareMode;
    const char* statuses;
  } cases[] = {
      {Checker::CheckTopo, 0, "_StatusTopo OK _StatusICBR Inactif _StatusCBSI Unknown _IsValid TRUE"},
      {Checker::IsZEOBodyReady, 0, "_StatusTopo OK _StatusICBR OK _StatusCBSI Unknown _IsValid TRUE"},
      {Checker::Autocheck, 0, "_StatusTopo OK _StatusICBR Inactif _StatusCBSI OK _IsValid TRUE"},
      {Checker::CheckTopo, 1, "_StatusTopo OK _StatusICBR OK _StatusCBSI Unknown _IsValid TRUE"},
      {Checker::CheckTopo, 2, "_StatusTopo OK _StatusICBR OK _StatusCBSI OK _IsValid TRUE"},
  };
  const Forced traces(ZEOQDPolyVars::qdpolytracesactive, 1);
  for (const auto& test : cases) {
    const Forced compareMode(ZEOQDPolyVars::qdpolychkcmp, test.compareMode);
    // Made anew for each case, so that the text of one can't satisfy the next. It must exist
    // before the check runs.
    const support::Traces traced;
    Check(cube, test.level);
    EXPECT_THAT(traced.GetText(), HasSubstr(test.statuses));
  }
}

TEST_F(BodyChecker, IsReplayed) {
  // A body with errors is used, so that the replay has to arrive at a status other than 0.
  ZEOBody* crossing = MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(1, 1, 1)));
  // Made before the recording starts: the call of Run alone must be enough for a full record.
  const std::unique_ptr<Checker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, crossing));
  // The process number in the name keeps test programs that run at the same time out of each
  // other's folder.
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("PolyBodyChecker." + std::to_string(::getpid()));
  std::filesystem::create_directory(folder);
  ZEOKVXStartRecording(folder.c_str());
  EXPECT_EQ(checker->Run(), 1);
  ZEOKVXStopRecording();
  // The folder was made for this single run, so its first entry is the record.
  const std::string record = std::filesystem::directory_iterator(folder)->path();
  ZEOUnicodeString text;
  ZEOKVXOutput report(text);
  EXPECT_EQ(ZEOKVXReplayRecord(record.c_str(), report), S_OK) << text.CStr();
  // The replay runs the check again and compares the status with the recorded one. Both must be 1,
  // as the cubes cross.
  EXPECT_THAT(text.CStr(), HasSubstr("_StatusICBR = 1 refStatusICBR = 1 OK"));
  std::filesystem::remove_all(folder);
}
