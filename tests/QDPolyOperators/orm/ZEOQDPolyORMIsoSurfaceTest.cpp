/*
 * Runs the iso-surface operator on small density models and measures the bodies it returns. A test
 * builds a model with MakeBlockModel or CylinderModel, whose nodes carry densities, sets the
 * options on an operator from Create, and gets a body back from Run or RunAndGetResult.
 * GetTriangles then turns that body into triangles, from which volumes, bar lengths and neighbours
 * follow. Questions about face types, volume images and origins go to the operator itself, in the
 * callback given to Run or while the test still holds the operator. The Partition fixture adds an
 * origin body to which the model is linked.
 */
#include <cmath>
#include <map>
#include <numbers>
#include <random>

#include "Models.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "public/ZEOPolyhedralORMIsoSurface.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

double GetDistanceFromCentre(const ZEOMathPoint& p) { return p.DistanceTo({5, 5, 5}); }

// The density is 0.5 at a distance of 3.5 from the centre and falls by 0.05 per unit outwards, so
// iso-value 0.5 gives a ball of radius 3.5. At 0.6 the radius is 1.5. At 0.4 it is 5.5, and the
// faces of the block, 5 from the centre, cut the ball.
double Ball(const ZEOMathPoint& p) { return 0.5 + 0.05 * (3.5 - GetDistanceFromCentre(p)); }
// An iso-value v cuts the block at the plane x = 10 v, and the matter lies between this plane and
// x = 10.
double Rising(const ZEOMathPoint& p) { return p.GetX() / 10; }

class IsoSurface : public OperatorTest {
 protected:
  // The pointer has no owner yet. Tests either pass it to Run or hold it in a unique_ptr when they
  // call RunAndGetResult themselves. Further options must be set before the run.
  ZEOPolyhedralORMIsoSurface* Create(const ZEORef<ZEOKVXOrmModel>& model, double iso) {
    ZEOPolyhedralORMIsoSurface* oper = ZEOCreatePolyhedralORMIsoSurface(factory.Get(), NewTopData(), model.Get());
    oper->SetIsoValue(iso);
    return oper;
  }
  // A run without a body counts as exactly 0.0, so a test that expects nothing can compare without
  // a tolerance. It must look at the code of the run as well to tell an error from an empty
  // volume.
  double GetVolumeAt(const ZEORef<ZEOKVXOrmModel>& model, double iso) {
    const ZEOBody* body = Run(Create(model, iso));
    return body ? GetTriangles(*body).GetVolume() : 0.0;
  }
  // Triangles are taken from bodies, so the single cell is first wrapped in a body of its own,
  // made in the same factory.
  double GetVolume(ZEOCell* volume) {
    return GetTriangles(*ZEOQDPolyBasicToolKit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr)
                             .CreateBodyFromListOfCells({volume}, nullptr, nullptr, 1, 0))
        .GetVolume();
  }
};

// The volume falls short because flat triangles cut off the curved surface. The spacing of the
// nodes is 1, 0.5 and 0.25, and the shortfall drops to about a quarter each time it is halved:
// 7.19, 1.82, 0.46.
TEST_F(IsoSurface, ABallComesNearerToItsVolume) {
  const double exact = 4.0 / 3.0 * std::numbers::pi * std::pow(3.5, 3);
  // Here error is the expected shortfall. It hides the member of the same name, which holds the
  // error of a run.
  for (const auto& [nbNodes, error] : {std::pair{11, 7.19}, {21, 1.82}, {41, 0.46}}) {
    EXPECT_NEAR(exact - GetVolumeAt(MakeBlockModel(nbNodes, Filling::Tetrahedra, Ball), 0.5), error, 0.3) << nbNodes;
  }
}

// An operator keeps its model after its run has ended, until it is destroyed. A second operator on
// that model gets no body meanwhile, and succeeds once the holder is gone.
TEST_F(IsoSurface, TellsThatAnotherOperatorHoldsTheModel) {
  const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(6, Filling::Tetrahedra, Ball);
  std::unique_ptr<ZEOPolyhedralORMIsoSurface> holder(Create(model, 0.5));
  ZEOBody* result = nullptr;
  EXPECT_EQ(holder->RunAndGetResult(result, error.Out()), S_OK);
  EXPECT_EQ(Run(Create(model, 0.5)), nullptr);
  EXPECT_EQ(error->GetMsgId(), "QDPolyInModelInUse");
  holder.reset();
  EXPECT_TRUE(Run(Create(model, 0.5)));
}

TEST_F(IsoSurface, AllKindsOfElementsGiveTheSameHalfSpace) {
  for (const Filling filling : {Filling::Tetrahedra, Filling::Pyramids, Filling::Prisms, Filling::Hexahedra,
                                Filling::Mixed, Filling::FlatHexahedra}) {
    const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, filling, Rising);
    // The cut at x = 3.7 leaves 6.3 * 10 * 10 = 630. The densities range from 0 to 1, so -0.1
    // keeps the whole block and 1.1 keeps nothing, which the operator reports as a failure.
    EXPECT_NEAR(GetVolumeAt(model, 0.37), 630, 1e-3);
    EXPECT_NEAR(GetVolumeAt(model, -0.1), 1000, 1e-6);
    EXPECT_EQ(GetVolumeAt(model, 1.1), 0.0);
    EXPECT_EQ(code, E_FAIL);
  }
}

// The reversed run keeps the matter below the iso-value, so both volumes must add up to the block
// of 1000 without gap or overlap. The three values give a ball cut by the block, one that nearly
// reaches its faces, and a small one.
TEST_F(IsoSurface, BothSidesMakeTheWhole) {
  for (const double iso : {0.4, 0.5, 0.6}) {
    const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(15, Filling::Mixed, Ball);
    const double above = GetVolumeAt(model, iso);
    ZEOPolyhedralORMIsoSurface* oper = Create(model, iso);
    oper->SetReverseIsoSurface(1);
    EXPECT_NEAR(above + GetTriangles(*Run(oper)).GetVolume(), 1000, 1e-3);
  }
}

double GetShortestBar(const Triangles& triangles) {
  // This value is returned unchanged if there are no triangles, so a check for a minimum length
  // passes then. Tests therefore assert first that there is a body.
  double shortest = 1e9;
  for (const auto& corners : triangles.corners) {
    for (int k = 0; k < 3; ++k) {
      shortest = std::min(shortest, triangles.points[corners[k]].DistanceTo(triangles.points[corners[(k + 1) % 3]]));
    }
  }
  return shortest;
}

// With 11 nodes along each side, the nodes at x = 5 have exactly the iso-value 0.5. The surface
// then runs through nodes instead of crossing bars, where slivers could arise. Bars must stay
// longer than 0.1, whether iso-nodes are merged or not.
TEST_F(IsoSurface, RunsAlongALayerOfNodes) {
  for (const bool merges : {true, false}) {
    for (const Filling filling : {Filling::Tetrahedra, Filling::Hexahedra, Filling::Mixed}) {
      ZEOPolyhedralORMIsoSurface* oper = Create(MakeBlockModel(11, filling, Rising), 0.5);
      oper->SetMergeOfIsoNodes(merges);
      const ZEOBody* body = Run(oper);
      ASSERT_TRUE(body);
      const Triangles triangles = GetTriangles(*body);
      EXPECT_NEAR(triangles.GetVolume(), 500, 0.01);
      EXPECT_GT(GetShortestBar(triangles), 0.1);
    }
  }
}

// The model consists of full and empty cubes. Many nodes between them have the iso-value. At these, the iso-nodes of
// all bars around them coincide.
TEST_F(IsoSurface, HasNoBarsWithoutLength) {
  // The full cubes form a portal: two legs at x = 0 and x = 4 under a lintel from z = 2 upwards,
  // all in the rows y = 1 to 3. Indices run from 0 to 4, as 6 nodes make 5 cubes of size 2.
  const auto isFull = [](int x, int y, int z) { return (z >= 2 || x < 1 || x >= 4) && y >= 1 && y < 4; };
  const auto density = [&](const ZEOMathPoint& node) {
    int nbFull = 0, count = 0;
    // The three bits of k choose one of the eight cubes around the node: k % 2 steps back in x, k
    // / 2 % 2 in y, and k / 4 in z.
    for (int k = 0; k < 8; ++k) {
      const int x = std::lround(node.GetX() / 2) - k % 2, y = std::lround(node.GetY() / 2) - k / 2 % 2,
                z = std::lround(node.GetZ() / 2) - k / 4;
      if (std::min({x, y, z}) < 0 || std::max({x, y, z}) > 4) continue;
      nbFull += isFull(x, y, z);
      ++count;
    }
    // Cubes outside the block are not counted, so nodes on its border divide by 4, 2 or 1. The
    // node at (2, 4, 0) has four cubes, of which the two with x = 0 are full, and gets 2 / 4 =
    // 0.5, the iso-value.
    return static_cast<double>(nbFull) / count;
  };
  const ZEOBody* portal = Run(Create(MakeBlockModel(6, Filling::Hexahedra, density), 0.5));
  ASSERT_TRUE(portal);
  EXPECT_GT(GetShortestBar(GetTriangles(*portal)), 0.001);
}

// In a closed surface, each bar belongs to exactly two triangles. One would mean a hole, and four
// would mean that two sheets touch along the bar. The elements are 5 wide, and the tolerance of
// 1.0 makes many iso-nodes merge.
TEST_F(IsoSurface, IsNotPinchedWhereIsoNodesAreMerged) {
  const double tolerance = 1.0;
  for (unsigned int seed = 1; seed <= 20; ++seed) {
    std::mt19937 random(seed);
    // The position is ignored, and each call takes the next number. The sequence of mt19937 is
    // fixed by the standard, so a seed always stands for the same densities. As multiples of 0.1,
    // they never meet the iso-value 0.55.
    const auto density = [&](auto&) { return static_cast<int>(random() % 11) / 10.0; };
    ZEOPolyhedralORMIsoSurface* oper = Create(MakeBlockModel(3, Filling::Tetrahedra, density), 0.55);
    oper->SetMergeOfIsoNodes(1, &tolerance);
    const ZEOBody* body = Run(oper);
    ASSERT_TRUE(body);
    std::map<std::pair<int, int>, int> nbTriangles;  // by bar
    for (const auto& corners : GetTriangles(*body).corners) {
      // Neighbouring triangles can pass the bar in opposite directions. Sorting its two ends gives
      // both the same key.
      for (int k = 0; k < 3; ++k) ++nbTriangles[std::minmax(corners[k], corners[(k + 1) % 3])];
    }
    for (const auto& [bar, count] : nbTriangles) EXPECT_EQ(count, 2) << seed;
  }
}

// Adds a hexahedron without matter beside the block. Its nodes are in the opposite order to those of the block's
// elements.
void AddMirroredHexahedron(ZEOKVXOrmModel& model) {
  // The new numbers follow the counts, so nodes and elements of the model must be numbered from 1
  // without gaps.
  const int first = model.GetNbNodes() + 1, id = model.GetNbElements() + 1;
  const double xyz[] = {20, 0, 0, 21, 0, 0, 21, 1, 0, 20, 1, 0, 20, 0, 1, 21, 0, 1, 21, 1, 1, 20, 1, 1};
  const float densities[8] = {};
  // The four nodes at z = 1 come before those at z = 0, which turns the element inside out.
  const int nodes[] = {first + 4, first + 5, first + 6, first + 7, first, first + 1, first + 2, first + 3};
  model.AddNodes(8, first, xyz, densities);
  model.AddElements(1, 3, &id, nodes, nullptr);
}

// If all elements are numbered in the same way, most of them never become objects. Otherwise, a slower algorithm is
// used, and must give the same. The diagonals of hexahedra depend on their order, so only one other element is added
// there.
TEST_F(IsoSurface, IsTheSameHoweverElementsAreNumbered) {
  for (const Filling filling : {Filling::Tetrahedra, Filling::Hexahedra}) {
    for (unsigned int seed = 1; seed <= 5; ++seed) {
      std::mt19937 random(seed);
      const auto density = [&](auto&) { return static_cast<int>(random() % 1000) / 1000.0; };
      ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(6, filling, density);
      Triangles triangles[2];
      for (const int k : {0, 1}) {
        if (k == 1 && filling == Filling::Hexahedra) AddMirroredHexahedron(*model);
        if (k == 1 && filling == Filling::Tetrahedra) model = NumberOtherwise(*model);
        // Densities are multiples of 0.001, so no node has the value 0.4995. Nothing is merged
        // either, so that both runs can be compared triangle by triangle in number and to 1e-9 in
        // volume.
        ZEOPolyhedralORMIsoSurface* oper = Create(model, 0.4995);
        oper->SetMergeOfIsoNodes(0);
        const ZEOBody* body = Run(oper);
        ASSERT_TRUE(body);
        triangles[k] = GetTriangles(*body);
      }
      EXPECT_EQ(triangles[0].corners.size(), triangles[1].corners.size()) << seed;
      EXPECT_NEAR(triangles[0].GetVolume(), triangles[1].GetVolume(), 1e-9) << seed;
    }
  }
}

// Two equal blocks in one model have twice the volume of one if they are apart. The run on the first block alone must
// not influence the run on both.
TEST_F(IsoSurface, CountsOnceWhatLiesInTwoElements) {
  // Many separate bumps and hollows give the surface enough detail for overlapping copies to cross
  // each other in many places.
  const auto wavy = [](const ZEOMathPoint& p) {
    return std::sin(2 * p.GetX()) * std::cos(2 * p.GetY()) + 0.2 * p.GetZ();
  };
  const ZEORef<ZEOKVXOrmModel> block = MakeBlockModel(9, Filling::Tetrahedra, wavy);
  const double single = GetVolumeAt(block, 0.5);
  // The block is 10 wide. A shift of 11 leaves a gap, so the volume doubles, and a shift of 0 puts
  // both copies in the same place, so it stays. At 5 they share half of their width with different
  // densities, so the share is only roughly known.
  for (const auto& [shift, share, error] : {std::tuple{11.0, 2.0, 1e-6}, {5.0, 1.6, 0.2}, {0.0, 1.0, 1e-6}}) {
    const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(3));
    const int nbNodes = block->GetNbNodes();
    int lastElement = 0;
    for (const int copy : {0, 1}) {
      for (int rank = 1; rank <= nbNodes; ++rank) {
        ZEOMathPoint p;
        block->GetNodePosition(rank, p);
        const double place[] = {p.GetX() + copy * shift, p.GetY(), p.GetZ()};
        // The density comes from the position before the shift, so both copies have the same shape
        // wherever they are placed.
        const auto density = static_cast<float>(wavy(p));
        model->AddNodes(1, copy * nbNodes + rank, place, &density);
      }
      for (int rank = 1; rank <= block->GetNbElements(); ++rank) {
        ZEORawCollint nodes;
        block->GetElementNodes(rank, nodes);
        // Each copy has nodes of its own, even where they coincide. The offset turns the node
        // numbers of the block into those of the copy.
        for (int& node : nodes) node += copy * nbNodes;
        model->AddElements(1, 0, &++lastElement, nodes.Data(), nullptr);
      }
      if (copy == 0) {
        EXPECT_NEAR(GetVolumeAt(model, 0.5), single, 1e-9);
      }
    }
    EXPECT_NEAR(GetVolumeAt(model, 0.5) / single, share, error) << shift;
  }
}

// Borders have no other side, and nothing converges without an origin body. The next run still knows both options.
TEST_F(IsoSurface, KeepsOptionsThatHadNoEffect) {
  const std::unique_ptr<ZEOPolyhedralORMIsoSurface> oper(Create(MakeBlockModel(5, Filling::Tetrahedra, Rising), 0.37));
  oper->SetReverseIsoSurface(1);
  oper->EnableConvergenceToOrigin();
  // The border in mode 1 is the whole block, although the side is reversed. Mode 0 on the same
  // operator then gives the reversed side, from x = 0 to 3.7, hence 370.
  for (const auto& [mode, volume] : {std::pair{1, 1000}, {0, 370}}) {
    oper->SetOrmBoundaryExtraction(mode);
    ZEOBody* body = nullptr;
    ASSERT_EQ(oper->RunAndGetResult(body, error.Out()), S_OK);
    EXPECT_NEAR(GetTriangles(*body).GetVolume(), volume, 1e-3) << mode;
  }
}

// This also holds where sheets pass through a node, and where elements are folded.
TEST_F(IsoSurface, PartsMatterFromVoid) {
  const double tolerance = 0.3;
  struct Case {
    unsigned int seed;
    int nbNodes;
    double farthest;  // how far nodes are moved at most
    double allowed;   // folded elements overlap
  };
  for (const auto& [seed, nbNodes, farthest, allowed] :
       {Case{10, 6, 0, 1e-2}, {12, 6, 0, 1e-2}, {19, 6, 0, 1e-2}, {1, 4, 0.4, 20}, {166, 4, 0.4, 20}}) {
    // Densities and moves draw from the same generator, so the order and number of draws decide
    // the model. An additional draw would turn the chosen seeds into other cases.
    std::mt19937 random(seed);
    const auto density = [&](auto&) { return static_cast<int>(random() % 11) / 10.0; };
    const auto move = [&] { return farthest * (static_cast<int>(random() % 11) / 5.0 - 1); };
    const ZEORef<ZEOKVXOrmModel> model =
        MakeBlockModel(nbNodes, Filling::Tetrahedra, density, farthest > 0 ? Move(move) : nullptr);
    double matter[2] = {};  // alone, and in the partition
    for (const bool partitions : {false, true}) {
      const std::unique_ptr<ZEOPolyhedralORMIsoSurface> oper(Create(model, 0.6));
      oper->SetMergeOfIsoNodes(1, &tolerance);
      oper->SetVolumePartitionMode(partitions);
      ZEOBody* body = nullptr;
      ASSERT_EQ(oper->RunAndGetResult(body, error.Out()), S_OK);
      EXPECT_EQ(FindJournalFaults(*oper, *body), "") << seed;
      for (ZEOCell* volume : body->GetCells(3)) {
        // Without a partition, all volumes are matter and keep this type. In a partition, the
        // operator overwrites it, and only volumes of type 2 are added up.
        int type = 2;
        ZEOListPtrZEOCell origins;
        if (partitions) oper->GetVolumeFiliation(static_cast<ZEOVolume*>(volume), type, origins);
        if (type == 2) matter[partitions] += GetVolume(volume);
      }
    }
    EXPECT_NEAR(matter[0], matter[1], allowed) << seed;
  }
}

// The ball in a block of two halves, frozen below z = 2 and not optimised above z = 8.
class Partition : public IsoSurface {
 protected:
  // The origin is declared before the model and therefore exists first; both are needed to link
  // them. The nodes are 0.5 apart, so the limits z = 2 and z = 8 lie on layers of nodes.
  Partition() : model(MakeBlockModel(21, Filling::Hexahedra, Ball)) { LinkToOrigin(*model, origin); }
  ZEOPolyhedralORMIsoSurface* Create(int mode, bool partitions) {
    // The name must be qualified, as Create of this class hides that of the base class.
    ZEOPolyhedralORMIsoSurface* oper = IsoSurface::Create(model, 0.5);
    oper->SetOriginContext({origin.body}, {});
    oper->SetVolumesToOptimize({origin.low[0], origin.low[1]});
    for (const int half : {0, 1}) oper->AddMergedFaces(origin.GetFrontFaces(half));
    oper->SetOrmBoundaryExtraction(mode);
    oper->SetVolumePartitionMode(partitions);
    return oper;
  }

  BlockOrigin origin{factory};
  ZEORef<ZEOKVXOrmModel> model;
};

TEST_F(Partition, TellsTypesAndOrigins) {
  ZEOPolyhedralORMIsoSurface* oper = Create(0, true);
  // Filled while the operator can be asked, and read afterwards when the journal is checked. A
  // face missing here makes at() throw.
  std::map<const ZEOGeometry*, int> typeOf;
  const ZEOBody* body = Run(oper, [&] {
    for (int type = 0; type <= 8; ++type) {
      ZEOListPtrZEOFace faces;
      EXPECT_EQ(oper->GetZEOFacesOfType(type, faces), S_OK);
      for (const ZEOFace* face : faces) typeOf[face] = type;
    }
    for (const int half : {0, 1}) {
      ZEOListPtrZEOCell images;
      ZEORawCollint types;
      ASSERT_EQ(oper->GetOriginVolumeImages(origin.low[half], images, types), S_OK);
      // Each half of the block becomes four volumes, numbered from 1 in the list. An assertion
      // that fails here leaves only the callback, not the test.
      ASSERT_EQ(images.Size(), 4);
      for (int k = 1; k <= 4; ++k) {
        // A half measures 10 * 5 * 10 = 500. The layers below z = 2 and above z = 8 take 100 each.
        // Of the 300 between them, the ball fills 86.4 and the void the other 213.6.
        const std::map<int, double> expected = {{1, 100}, {2, 86.4}, {3, 213.6}, {4, 100}};
        EXPECT_NEAR(GetVolume(images[k]), expected.at(types[k]), 0.01) << types[k];
        int type = 0;
        ZEOListPtrZEOCell origins;
        EXPECT_EQ(oper->GetVolumeFiliation(static_cast<ZEOVolume*>(images[k]), type, origins), S_OK);
        EXPECT_EQ(type, types[k]);
        EXPECT_THAT(std::vector<ZEOCell*>(origins.begin(), origins.end()),
                    testing::ElementsAre(origin.high[half], origin.low[half]));
      }
    }
  });
  ASSERT_TRUE(body);
  EXPECT_EQ(body->GetCells(3).Size(), 8);
  // One item for each face contains its type, and the faces of the origin on which it lies.
  static constexpr int numbers[] = {-1, 0, 1, 2, 3, 4, 1, 0, 0};
  std::map<const ZEOGeometry*, int> nbItems;
  for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
    ZEOListPtrZEOGeometry origins, faces;
    item->GetFirstObjs(origins);
    item->GetLastObjs(faces);
    ++nbItems[faces[1]];
    // The face type is the index: a face of type 3 must carry the number 2. Types 1, 7 and 8 share
    // the number 0, and types 2 and 6 share 1.
    EXPECT_EQ(item->GetInfo()->GetNumber(), numbers[typeOf.at(faces[1])]);
    ZEOMathPoint inner;
    ZEOKVXCast<ZEOFace>(faces[1])->GetInnerPoint(inner);
    const ZEOFace* expected = origin.FindFace(inner);
    // A face that lies on the origin body is a modification of the face found there, and must name
    // it. Others, such as the surface of the ball, are created and have no such face.
    EXPECT_EQ(item->GetType(), expected ? ZEOKVXJournal::Modification : ZEOKVXJournal::Creation);
    EXPECT_EQ(origins.Locate(const_cast<ZEOFace*>(expected)) > 0, expected != nullptr);
  }
  // A face without any item counts as 0 here and fails, just like one with two items.
  for (const ZEOCell* face : body->GetCells(2)) EXPECT_EQ(nbItems[face], 1);
}

TEST_F(Partition, BordersEncloseTheirParts) {
  for (const bool partitions : {false, true}) {
    // Mode 1 encloses the whole block, mode 2 the layer between z = 2 and z = 8 with 10 * 10 * 6 =
    // 600, and mode 3 the two outer layers with 200 each.
    for (const auto& [mode, volume] : {std::pair{1, 1000}, {2, 600}, {3, 400}}) {
      const ZEOBody* body = Run(Create(mode, partitions));
      ASSERT_TRUE(body) << mode << partitions;
      double sum = 0;
      for (ZEOCell* cell : body->GetCells(3)) sum += GetVolume(cell);
      EXPECT_NEAR(sum, volume, 1e-3) << mode << partitions;
    }
  }
}

// Frozen parts and those that are not optimised count in full, 200 each, unless they are ignored.
TEST_F(Partition, LeavesOutWhatIsIgnored) {
  for (const bool partitions : {false, true}) {
    for (const bool ignoresFrozen : {false, true}) {
      for (const bool ignoresOthers : {false, true}) {
        ZEOPolyhedralORMIsoSurface* oper = Create(0, partitions);
        oper->SetIgnoreFrozenElements(ignoresFrozen);
        oper->SetIgnoreNonOptimizableElements(ignoresOthers);
        double matter = 0;
        const ZEOBody* body = Run(oper, [&] {
          for (ZEOVolume* half : origin.low) {
            ZEOListPtrZEOCell images;
            ZEORawCollint types;
            oper->GetOriginVolumeImages(half, images, types);
            // Type 3 is the void around the ball. The number of images is not fixed here, as
            // ignored parts can be absent.
            for (int k = 1; k <= images.Size(); ++k) matter += types[k] == 3 ? 0 : GetVolume(images[k]);
          }
        });
        ASSERT_TRUE(body);
        // Without a partition, the body holds nothing but matter, so its whole volume replaces the
        // sum over the images.
        if (!partitions) matter = GetTriangles(*body).GetVolume();
        // Both halves of the ball between the outer layers have 2 * 86.4 = 172.8. With nothing
        // ignored, the sum is 572.8.
        EXPECT_NEAR(matter, 172.8 + 200 * !ignoresFrozen + 200 * !ignoresOthers, 0.02) << partitions;
      }
    }
  }
}

TEST_F(Partition, RefusesUnknownTagsUnlessTheyAreIgnored) {
  // No cell of the origin body has this tag. The model keeps it for both runs, and only the option
  // differs.
  model->SetNodesOfTag(123456, {1, 2});
  for (const bool ignores : {false, true}) {
    ZEOPolyhedralORMIsoSurface* oper = Create(0, true);
    oper->SetIgnoreInvalidTags(ignores);
    EXPECT_EQ(Run(oper) != nullptr, ignores);
  }
}

// The model names the cells of its origin body by their tags.
TEST_F(Partition, ReplaysAtAnotherSize) {
  comparesRecords = false;
  ZEOKVXTQBScaleManager::SetReplayScale(4);
  // The scale is static and would also apply to later tests. This check does not end the test when
  // it fails, so the scale is reset in either case.
  EXPECT_TRUE(Run(Create(0, true)));
  ZEOKVXTQBScaleManager::SetReplayScale(1);
}

// Merging can move all faces of a small volume into one plane.
TEST_F(Partition, KeepsNothingFlat) {
  std::mt19937 random(52);
  model = MakeBlockModel(11, Filling::Hexahedra, [&](const ZEOMathPoint&) { return random() % 11 / 10.0; });
  // The fixture linked only its first model. The new one must be linked before Create passes it to
  // the operator.
  LinkToOrigin(*model, origin);
  ZEOPolyhedralORMIsoSurface* oper = Create(0, true);
  oper->SetIsoValue(0.1);
  // With the low iso-value, the reversed side leaves small volumes around nodes of density 0. A
  // bar of length 1 from such a node to one of density 1.0 is cut at 0.1, which is less than the
  // tolerance of 0.15.
  oper->SetReverseIsoSurface(1);
  const double tolerance = 0.15;
  oper->SetMergeOfIsoNodes(1, &tolerance);
  oper->EnableConvergenceToOrigin();
  const ZEOBody* body = Run(oper);
  ASSERT_TRUE(body);
  for (ZEOCell* volume : body->GetCells(3)) EXPECT_GT(GetVolume(volume), 1e-6);
}

// Prisms in a cylinder of radius 5 and height 10 with 24 sides: their facets are flat, the cylinder is not.
struct CylinderModel {
  static constexpr int NbSides = 24, NbLayers = 10;

  explicit CylinderModel(ZEOGeoFactory& factory)
      : cylinder(GetResultOf(ZEOPQDTopCreateSolidCylinder(&factory, nullptr, {0, 0, 0}, {0, 0, 10}, {5, 0, 0}))) {
    std::vector<double> xyz;
    std::vector<float> densities;
    const auto addNode = [&](double x, double y, double z) {
      xyz.insert(xyz.end(), {x, y, z});
      // At iso-value 0.5, the cut is the sloping plane z = 5 - 0.3 x. It meets the cylinder
      // between z = 3.5 and z = 6.5, so it reaches neither end.
      densities.push_back(static_cast<float>((z + 0.3 * x) / 10));
    };
    for (int layer = 0; layer <= NbLayers; ++layer) {
      addNode(0, 0, layer);
      for (int side = 0; side < NbSides; ++side) {
        const double angle = 2 * std::numbers::pi * side / NbSides;
        addNode(5 * std::cos(angle), 5 * std::sin(angle), layer);
      }
    }
    model->AddNodes(static_cast<int>(densities.size()), 1, xyz.data(), densities.data());
    ZEORawCollint sides[2], numbers;  // of both halves of the cylinder
    for (int layer = 0, id = 1; layer < NbLayers; ++layer) {
      // Each layer has 25 nodes, its centre first and then the 24 on the circle. The centre of
      // layer 2 is number 51, and the node above any node is 25 further.
      const int centre = 1 + layer * (NbSides + 1), above = centre + NbSides + 1;
      for (int side = 0; side < NbSides; ++side, ++id) {
        const int next = (side + 1) % NbSides;
        const int nodes[] = {centre, centre + 1 + side, centre + 1 + next, above, above + 1 + side, above + 1 + next};
        model->AddElements(1, 2, &id, nodes, nullptr);
        // Sides 0 to 11 have y > 0 and go into the first list, the others into the second. Both
        // get 12 * 10 = 120 prisms, so one list of facet numbers serves both.
        sides[2 * side >= NbSides].Append(id);
      }
    }
    while (numbers.Size() < sides[0].Size()) numbers.Append(3);
    for (ZEOCell* face : cylinder->GetCells(2)) {
      ZEOMathPoint inner;
      face->GetInnerPoint(inner);
      if (!ZEOKVXCast<ZEOCylinder>(face->GetGeometry())) continue;
      // The index must agree with the order of the sides above: the face with y < 0 gets the
      // second list. The flat ends have been skipped and get no tag.
      model->SetFacetsOfTag(face->GetTag(), sides[inner.GetY() < 0], numbers);
      halves.Append(static_cast<ZEOFace*>(face));
    }
    model->SetBodyTags({static_cast<int>(cylinder->GetTag())});
  }

  ZEOBody* cylinder;
  ZEOListPtrZEOFace halves;
  ZEORef<ZEOKVXOrmModel> model{ZEOKVXOrmModel::Create(3)};
};

TEST_F(IsoSurface, EndsOnTheOriginBody) {
  const CylinderModel round(factory);
  for (const bool converges : {false, true}) {
    ZEOPolyhedralORMIsoSurface* oper = Create(round.model, 0.5);
    oper->SetOriginContext({round.cylinder}, {});
    oper->AddMergedFaces(round.halves);
    if (converges) oper->EnableConvergenceToOrigin();
    double farthest = 0;
    const ZEOBody* body = Run(oper, [&] {
      ZEOListPtrZEOFace faces;
      EXPECT_EQ(oper->GetZEOFacesOfType(3, faces), S_OK);
      // Both halves of the cylinder were passed as merged faces, so a single face must remain from
      // them.
      EXPECT_EQ(faces.Size(), 1);
      for (const ZEOCell* edge : faces[1]->GetCells(1)) {
        ZEOListValZEOMathPoint points;
        static_cast<const ZEOEdge*>(edge)->GetPolyCurve()->GetPoints(&points);
        for (const ZEOMathPoint& point : points) {
          farthest = std::max(farthest, std::abs(5 - std::hypot(point.GetX(), point.GetY())));
        }
      }
    });
    ASSERT_TRUE(body);
    EXPECT_TRUE(GetTriangles(*body).IsClosed());
    // If the result converges, the face from both halves of the cylinder refers to that cylinder again.
    const auto isRound = [](const ZEOCell* face) {
      short orientation = 1;
      return ZEOKVXCast<ZEOCylinder>(
                 static_cast<const ZEOFace*>(face)->GetPolySurface(&orientation)->GetReferenceSurface()) != nullptr;
    };
    // The count must be 1 if the result converges and 0 otherwise.
    EXPECT_EQ(std::ranges::count_if(body->GetCells(2), isRound), converges);
    if (converges) {
      EXPECT_LT(farthest, 1e-9);
    } else {
      // Each flat side spans 15 degrees, so its middle lies 5 * (1 - cos 7.5°) = 0.043 inside the
      // cylinder. Without convergence, the edges keep this distance.
      EXPECT_NEAR(farthest, 0.043, 0.001);
    }
  }
}

}  // namespace
