/*
 * Exercises the editor of ORM models: what it measures, what it tells about nodes and elements,
 * and how its changes reach the model. Open makes an editor on a model, the calls under test
 * either ask or record edits, and Run writes these into that model or into a new one. In between
 * the editor keeps the model locked, so the tests end an editor or run it before others work on
 * the model. Status codes matter throughout: S_FALSE marks an answer with a reservation and E_FAIL
 * a refusal, while Run returns 0 or 1.
 */
#include "public/ZEOPolyhedralORMModelEditor.h"

#include <cmath>
#include <memory>

#include "Models.h"
#include "ZEOAdvancedMathematics/ZEOMathSparseMxNMatrix.h"
#include "public/ZEOPolyhedralORMIsoSurface.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

double Rising(const ZEOMathPoint& p) { return p.GetX() / 10; }
// The iso-value 0.5 lies at the distance 3.5 from the middle, 0.6 at 1.5 and 0.42 at 5.1, which is
// just outside the sides of the block, so these cut the ball.
double Ball(const ZEOMathPoint& p) { return 0.5 + 0.05 * (3.5 - p.DistanceTo({5, 5, 5})); }

class ModelEditor : public OperatorTest {
 protected:
  using Editor = std::unique_ptr<ZEOPolyhedralORMModelEditor>;

  // With duplicates set, Run leaves the given model as it is and the result comes from
  // GetOrmModelResult.
  Editor Open(const ZEORef<ZEOKVXOrmModel>& model, bool duplicates = false) {
    return Editor(ZEOCreatePolyhedralORMModelEditor(factory.Get(), nullptr, model.Get(), duplicates));
  }
  // Makes a square of four triangles around a node in the middle, whose density is 1.
  static ZEORef<ZEOKVXOrmModel> MakeRoof() {
    // The square has the area 4. The part above an iso-value v is a smaller square around the
    // middle, scaled by 1 - v.
    ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
    const double xyz[] = {0, 0, 0, 2, 0, 0, 2, 2, 0, 0, 2, 0, 1, 1, 0};
    const float densities[] = {0, 0, 0, 0, 1};
    const int ids[] = {1, 2, 3, 4}, nodes[] = {1, 2, 5, 2, 3, 5, 3, 4, 5, 4, 1, 5};
    model->AddNodes(5, 1, xyz, densities);
    model->AddElements(4, 6, ids, nodes, nullptr);
    return model;
  }
};

TEST_F(ModelEditor, MeasuresWhatTheIsoSurfaceEncloses) {
  for (const Filling filling : {Filling::Tetrahedra, Filling::Hexahedra, Filling::Mixed}) {
    for (const double iso : {0.42, 0.5, 0.6}) {
      const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, filling, Ball);
      double volume = 0;
      {
        const Editor editor = Open(model);
        // Volumes can be computed only for tetrahedra, so the other fillings fail until they are
        // converted. A model that has nothing to convert answers S_FALSE.
        EXPECT_EQ(editor->ComputeVolumeAtIsoValue(iso, volume), filling == Filling::Tetrahedra ? S_OK : E_FAIL);
        EXPECT_EQ(editor->ConvertHybridElements(), filling == Filling::Tetrahedra ? S_FALSE : S_OK);
        EXPECT_EQ(editor->ComputeVolumeAtIsoValue(iso, volume), S_OK);
      }
      // The editor has gone out of scope by now. While it works on the model it would hold it
      // locked, and the operator needs the same model.
      ZEOPolyhedralORMIsoSurface* surface = ZEOCreatePolyhedralORMIsoSurface(factory.Get(), NewTopData(), model.Get());
      surface->SetIsoValue(iso);
      const ZEOBody* body = Run(surface);
      ASSERT_TRUE(body);
      EXPECT_NEAR(GetTriangles(*body).GetVolume(), volume, 1e-3);
    }
  }
}

TEST_F(ModelEditor, FindsTheIsoValueForAVolume) {
  const Editor editor = Open(MakeBlockModel(11, Filling::Tetrahedra, Rising));
  double iso = 0, reached = 0, former = 1;
  // The volume above v is 1000 * (1 - v), so 630 needs 0.37. The value is found only to within
  // 1/256, but the volume that is reported has to fit the value that was found.
  EXPECT_EQ(editor->ComputeIsoValueForAimedVolume(630, iso, reached), S_OK);
  EXPECT_NEAR(iso, 0.37, 1.0 / 256);
  EXPECT_NEAR(reached, 1000 * (1 - iso), 1e-3);
  for (double aimed = 10; aimed < 1000; aimed += 45) {
    EXPECT_EQ(editor->ComputeIsoValueForAimedVolume(aimed, iso, reached), S_OK);
    // A larger volume needs a lower iso-value or at least the same one.
    EXPECT_LE(iso, former);
    former = iso;
  }
  // The full and the empty block are the limits. They are answered with the lowest and the highest
  // density and with S_FALSE.
  EXPECT_EQ(editor->ComputeIsoValueForAimedVolume(1000, iso, reached), S_FALSE);
  EXPECT_EQ(iso, 0);
  EXPECT_EQ(editor->ComputeIsoValueForAimedVolume(0, iso, reached), S_FALSE);
  EXPECT_EQ(iso, 1);
  EXPECT_EQ(Run(*editor), 0);
}

TEST_F(ModelEditor, CountsFrozenAndOtherVolumesInFull) {
  const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, Filling::Tetrahedra, Rising);
  const Editor editor = Open(model);
  ZEORawCollint elements, low;
  ZEOMathPoint position;
  editor->GetListElementsIdx(elements);
  for (const int element : elements) {
    ZEORawCollint nodes;
    EXPECT_EQ(editor->GetElementNodes(element, nodes), S_OK);
    double top = 0;
    for (const int node : nodes) {
      EXPECT_EQ(editor->GetNodePosition(node, position), S_OK);
      top = std::max(top, position.GetZ());
    }
    // The nodes are 1 apart, so these elements fill the layers up to z = 2, a volume of 200.
    if (top < 2.5) low.Append(element);
  }
  for (const int element : low) editor->SetElementFrozen(element, 1);
  double volume = 0, lowest = 0, highest = 0;
  EXPECT_EQ(editor->ComputeVolumeAtIsoValue(0.5, volume), S_OK);
  // The frozen layers count in full, whatever their density, and of the other 800 the half with x
  // > 5.
  EXPECT_NEAR(volume, 200 + 400, 1e-3);
  EXPECT_EQ(editor->GetLowerAndUpperBoundOfVolume(lowest, highest), S_OK);
  // If no other element is filled, the frozen ones remain, which gives the lower bound.
  EXPECT_NEAR(lowest, 200, 1e-6);
  EXPECT_NEAR(highest, 1000, 1e-6);
  EXPECT_EQ(Run(*editor), 0);
  EXPECT_EQ(model->IsElementFrozen(low[1]), 1);

  ZEORawCollint others;
  for (const int element : elements) {
    if (!low.Locate(element)) others.Append(element);
  }
  // The model itself is changed here, after the run has released it, and the same editor has to
  // take notice.
  model->SetFrozenElements({});
  model->SetElementsOfTag(7, low);
  model->SetElementsOfTag(8, others);
  // The list names the tags whose elements are measured by density. Those of tag 7 count in full,
  // as the frozen ones did.
  EXPECT_EQ(editor->ComputeVolumeAtIsoValue(0.5, volume, ZEORawCollint{8}), S_OK);
  EXPECT_NEAR(volume, 200 + 400, 1e-3);
}

TEST_F(ModelEditor, MeasuresAreas) {
  const ZEORef<ZEOKVXOrmModel> model = MakeRoof();
  const Editor editor = Open(model);
  double area = 0, iso = 0;
  for (const double at : {0.0, 0.25, 0.5, 1.0}) {
    const double above = 4 * (1 - at) * (1 - at);
    EXPECT_EQ(editor->ComputeAreaAtIsoValue(at, 1, area), S_OK);
    EXPECT_NEAR(area, above, 1e-9);
    EXPECT_EQ(editor->ComputeAreaAtIsoValue(at, 0, area), S_OK);
    EXPECT_NEAR(area, 4 - above, 1e-9);
  }
  for (const bool above : {true, false}) {
    EXPECT_EQ(editor->ComputeIsoValueForAimedArea(1, above, iso, area), S_OK);
    // Above the value, 4 * (1 - v)^2 = 1 gives v = 0.5. Below it, 4 - 4 * (1 - v)^2 = 1 gives v =
    // 1 - sqrt(0.75), about 0.134. An area of 5 exceeds the whole square and is refused.
    EXPECT_NEAR(iso, above ? 0.5 : 1 - std::sqrt(0.75), 1.0 / 128);
    EXPECT_EQ(editor->ComputeIsoValueForAimedArea(5, above, iso, area), E_FAIL);
  }
  EXPECT_EQ(Run(*editor), 0);
}

TEST_F(ModelEditor, WritesEditsIntoTheModelOrIntoANewOne) {
  for (const bool duplicates : {false, true}) {
    const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(4, Filling::Hexahedra, Rising);
    const Editor editor = Open(model, duplicates);
    EXPECT_EQ(editor->SetNodeDensity(1, 0.25f), S_OK);
    EXPECT_EQ(editor->SetNodePosition(2, {3, 0.5, 0.25}), S_OK);
    EXPECT_EQ(editor->SetNodeTags(3, {17, 18}), S_OK);
    EXPECT_EQ(editor->SetElementFacetTag(1, 4, 19), S_OK);
    // A facet holds one tag, so a second one is refused, whereas nodes and bars take several.
    EXPECT_EQ(editor->SetElementFacetTag(1, 4, 20), E_FAIL);
    EXPECT_EQ(editor->SetElementBarTags(1, 2, {21, 22}), S_OK);
    ZEORawCollint tags, counts;
    EXPECT_EQ(editor->GetNodeTags(3, tags), S_OK);
    EXPECT_THAT(std::vector<int>(tags.begin(), tags.end()), testing::ElementsAre(17, 18));
    EXPECT_EQ(editor->GetElementFacetsTags(1, tags), S_FALSE);  // some have none
    // Facets are numbered from 0 in the calls, so facet 4 is the fifth entry. 0 stands for no tag.
    EXPECT_THAT(std::vector<int>(tags.begin(), tags.end()), testing::ElementsAre(0, 0, 0, 0, 19, 0));
    EXPECT_EQ(editor->GetElementBarsTags(1, tags, counts), S_OK);
    EXPECT_THAT(std::vector<int>(tags.begin(), tags.end()), testing::ElementsAre(21, 22));
    EXPECT_EQ(counts.Size(), 12);
    // The tags of all bars stand in one list, and the counts tell how many belong to each. Bar 2
    // is entry 3, as lists count from 1.
    EXPECT_EQ(counts[3], 2);
    EXPECT_EQ(editor->SetElementFrozen(2, 1), S_OK);
    EXPECT_EQ(editor->SetElementDensity(2, 0.5f), S_FALSE);
    EXPECT_EQ(editor->SetNodeDensity(1000, 0.25f), E_FAIL);
    // The first edit locks the model and the run releases it, even if the result goes into another
    // one.
    EXPECT_TRUE(model->IsLocked());
    EXPECT_EQ(Run(*editor), 0);
    EXPECT_FALSE(model->IsLocked());

    const ZEORef<ZEOKVXOrmModel> result = duplicates ? ZEORef<ZEOKVXOrmModel>(editor->GetOrmModelResult()) : model;
    ASSERT_TRUE(result);
    float density = 0;
    unsigned char isStored = 0;
    ZEOMathPoint position;
    ZEORawCollint ids, numbers;
    EXPECT_EQ(result->GetNbNodes(), 64);
    EXPECT_EQ(result->GetNbElements(), 27);
    EXPECT_EQ(result->GetNodeDensityById(1, density, isStored), S_OK);
    EXPECT_EQ(density, 0.25f);
    EXPECT_EQ(result->GetNodePositionById(2, position), S_OK);
    EXPECT_EQ(position.GetZ(), 0.25);
    EXPECT_EQ(result->GetNodesOfTag(18, ids), S_OK);
    EXPECT_EQ(ids[1], 3);
    EXPECT_EQ(result->GetFacetsOfTag(19, ids, numbers), S_OK);
    EXPECT_EQ(numbers[1], 4);
    EXPECT_EQ(result->GetBarsOfTag(21, ids, numbers), S_OK);
    EXPECT_EQ(result->IsElementFrozen(2), 1);

    // The next run doesn't repeat these edits.
    if (duplicates) {
      EXPECT_EQ(Run(*editor), 0);
      // The second copy is made from the given model, which never received the edits, so neither
      // the tag nor the frozen element is there.
      const ZEORef<ZEOKVXOrmModel> copy(editor->GetOrmModelResult());
      EXPECT_EQ(copy->GetNodesOfTag(18, ids), E_FAIL);
      EXPECT_EQ(copy->IsElementFrozen(2), 0);
    }
  }
}

TEST_F(ModelEditor, LeavesTheModelAloneWhenItCannotWrite) {
  const ZEORef<ZEOKVXOrmModel> model = MakeRoof();
  const Editor editor = Open(model);
  EXPECT_EQ(editor->SetNodeDensity(2, 0.25f), S_OK);
  // A position that isn't a number makes the run fail. The valid edit of node 2 must then be
  // dropped too: it keeps its density 0.
  editor->SetNodePosition(1, {std::nan(""), 0, 0});
  EXPECT_EQ(Run(*editor), 1);
  float kept = 1;
  unsigned char isStored = 0;
  EXPECT_EQ(model->GetNodeDensityById(2, kept, isStored), S_OK);
  EXPECT_EQ(kept, 0);
  EXPECT_EQ(model->GetNbNodes(), 5);
  EXPECT_EQ(model->GetNbElements(), 4);
  EXPECT_FALSE(model->IsLocked());

  // The same holds if no mesh can be made of the model.
  const int id = 5, nodes[] = {1, 2, 77};
  // Node 77 doesn't exist, so the editor refuses even the first edit. The faulty element stays in
  // the model and no lock is left behind.
  model->AddElements(1, 6, &id, nodes, nullptr);
  EXPECT_EQ(editor->SetNodeDensity(1, 0.25f), E_FAIL);
  EXPECT_EQ(Run(*editor), 1);
  EXPECT_EQ(model->GetNbElements(), 5);
  EXPECT_FALSE(model->IsLocked());
}

TEST_F(ModelEditor, KeepsOnlyWhatIsAskedFor) {
  const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(4, Filling::Hexahedra, Rising);
  model->SetFrozenElements({27});
  const Editor editor = Open(model);
  EXPECT_EQ(editor->KeepOnlyElements({1}, 1), S_OK);
  EXPECT_EQ(editor->KeepOnlyElements({2}, 0), S_OK);
  EXPECT_EQ(Run(*editor), 0);
  // Both calls add up, and the frozen element 27 stays as well. The elements 1 and 2 share four of
  // their nodes, which makes 12, and 27 adds 8 of its own.
  EXPECT_EQ(model->GetNbElements(), 3);
  EXPECT_EQ(model->GetNbNodes(), 12 + 8);
  // The next run keeps all elements. The ids of the nodes now have gaps.
  EXPECT_EQ(editor->SetNodeDensity(64, 0.25f), S_OK);
  EXPECT_EQ(Run(*editor), 0);
  EXPECT_EQ(model->GetNbElements(), 3);
  float density = 0;
  unsigned char isStored = 0;
  EXPECT_EQ(model->GetNodeDensityById(64, density, isStored), S_OK);
  EXPECT_EQ(density, 0.25f);
}

TEST_F(ModelEditor, SelectsByIsoValue) {
  const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(11, Filling::Hexahedra, Rising);
  const Editor editor = Open(model);
  for (const int nbRings : {0, 1, 3}) {
    ZEORawCollint elements;
    EXPECT_EQ(editor->GetElementsAroundIsoValue(0.55f, nbRings, elements), S_OK);
    // The value cuts the layer from x = 5 to 6, which has 100 elements. Each ring adds one layer
    // on either side: 3 rings give 7 layers.
    EXPECT_EQ(elements.Size(), 100 * (1 + 2 * nbRings));
  }
  ZEORawCollint above, below, none;
  EXPECT_EQ(editor->GetElementsAroundIsoValue(0.55f, 11, none), E_FAIL);
  EXPECT_EQ(editor->GetInternalElements(0.55f, 0, above), S_OK);
  EXPECT_EQ(editor->GetInternalElements(0.55f, 1, below), S_OK);
  // Only elements entirely on one side count, the four layers from x = 6 on and the five up to x =
  // 5. The layer that is cut belongs to neither.
  EXPECT_EQ(above.Size(), 400);
  EXPECT_EQ(below.Size(), 500);
}

// Two cubes side by side, with the nodes 1 to 4, 5 to 8 and 9 to 12 at x = 0, 1 and 2.
TEST_F(ModelEditor, TellsWhatElementsAreMadeOf) {
  const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(3));
  std::vector<double> xyz;
  for (int k = 0; k < 12; ++k) {
    xyz.insert(xyz.end(), {double(k / 4), double(k % 4 == 1 || k % 4 == 2), double(k % 4 >= 2)});
  }
  const int ids[] = {1, 2}, nodes[] = {1, 2, 3, 4, 5, 6, 7, 8, 5, 6, 7, 8, 9, 10, 11, 12};
  const float densities[] = {0.25f, 0.75f};
  model->AddNodes(12, 1, xyz.data(), nullptr);
  model->AddElements(2, 3, ids, nodes, densities);
  const Editor editor = Open(model);
  EXPECT_EQ(editor->GetModelDimension(), 3);
  EXPECT_TRUE(editor->DoElementsHaveDensities());

  using testing::UnorderedElementsAre;
  // The answer is the last argument of all these methods, so one helper can call each of them with
  // the arguments that come before it.
  const auto ask = [&](auto method, auto... where) {
    ZEORawCollint answer;
    EXPECT_EQ((editor.get()->*method)(where..., answer), S_OK);
    return std::vector<int>(answer.begin(), answer.end());
  };
  using Oper = ZEOPolyhedralORMModelEditor;
  EXPECT_THAT(ask(&Oper::GetNeighborsOfNode, 1), UnorderedElementsAre(2, 4, 5));
  EXPECT_THAT(ask(&Oper::GetNeighborsOfNode, 5), UnorderedElementsAre(1, 6, 8, 9));
  EXPECT_THAT(ask(&Oper::GetElementsAroundNode, 1), UnorderedElementsAre(1));
  EXPECT_THAT(ask(&Oper::GetElementsAroundNode, 5), UnorderedElementsAre(1, 2));
  // A side without a neighbour gives -1, so the list has one entry per facet.
  EXPECT_THAT(ask(&Oper::GetElementNeighbors, 1), UnorderedElementsAre(2, -1, -1, -1, -1, -1));

  int count = 0, type = 0;
  EXPECT_EQ(editor->GetElementTypeAndNbFacet(1, count, type), S_OK);
  EXPECT_EQ(std::pair(count, type), std::pair(6, 4));
  EXPECT_EQ(editor->GetElementTypeAndNbBars(1, count, type), S_OK);
  EXPECT_EQ(std::pair(count, type), std::pair(12, 4));
  // Each bar belongs to two facets, which contain both of its nodes.
  for (int bar = 0; bar < 12; ++bar) {
    int start = 0, end = 0;
    ASSERT_EQ(editor->GetNodesOfBar(1, bar, start, end), S_OK);
    const std::vector<int> facets = ask(&Oper::GetFacetAroundBarInElement, 1, start, end);
    EXPECT_EQ(facets.size(), 2u);
    for (const int facet : facets) {
      const std::vector<int> corners = ask(&Oper::GetNodesOfFacet, 1, facet);
      EXPECT_EQ(corners.size(), 4u);
      EXPECT_THAT(corners, testing::IsSupersetOf({start, end}));
    }
  }

  float density = 0;
  EXPECT_EQ(editor->GetElementDensity(2, density), S_OK);
  EXPECT_EQ(density, 0.75f);
  double weighted = 0, whole = 0;
  // The conversion comes last, because the questions above are about the cubes. The tetrahedra
  // take over the densities: 0.25 * 1 + 0.75 * 1 = 1.
  EXPECT_EQ(editor->ConvertHybridElements(), S_OK);
  EXPECT_EQ(editor->ComputeSumVolumePonderatedByDensity(weighted, &whole), S_OK);
  EXPECT_NEAR(weighted, 1, 1e-6);
  EXPECT_NEAR(whole, 2, 1e-9);
}

TEST_F(ModelEditor, TellsHowDensitiesOfNodesComeFromThoseOfElements) {
  for (const bool isWeighted : {false, true}) {
    const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
    // The node at (0, 5) gives the third and fourth triangle an area of 2.5 against 1 for the
    // first two, so that the elements around the middle differ in size.
    const double xyz[] = {0, 0, 0, 2, 0, 0, 2, 2, 0, 0, 5, 0, 1, 1, 0, 7, 0, 0, 7, 7, 0};
    const int ids[] = {1, 2, 3, 4, 9}, nodes[] = {1, 2, 5, 2, 3, 5, 3, 4, 5, 4, 1, 5, 2, 6, 7};
    const float densities[] = {0.2f, 0.4f, 0.6f, 0.8f, 0.5f};
    model->AddNodes(7, 1, xyz, nullptr);
    model->AddElements(5, 6, ids, nodes, densities);
    model->SetFrozenElements({9});
    const Editor editor = Open(model);
    ZEOMathSparseMxNMatrix* made = nullptr;
    ZEORawCollint alone;
    ASSERT_EQ(editor->GetSparseMatrixForNodesDen(made, alone, isWeighted), S_OK);
    // The caller owns the matrix that the editor hands out.
    const std::unique_ptr<ZEOMathSparseMxNMatrix> matrix(made);
    // The nodes 6 and 7 belong to the frozen element alone and are listed apart. Node 2 also
    // touches other elements.
    EXPECT_THAT(std::vector<int>(alone.begin(), alone.end()), testing::ElementsAre(6, 7));
    // There is one column per element in the order of the model, so the element with the id 9 is
    // the fifth.
    const double columns[] = {0.2, 0.4, 0.6, 0.8, 0.5};
    double rows[7];
    matrix->Multiply(columns, rows);
    for (int node = 1; node <= 5; ++node) {
      float density = 0;
      EXPECT_EQ(editor->GetNodeDensity(node, density, 1, isWeighted), S_OK);
      EXPECT_NEAR(density, rows[node - 1], 1e-6);
    }
    EXPECT_EQ(Run(*editor), 0);
  }
}

// A node gets the mean density of the elements around it. On request, the model keeps the densities of the elements.
TEST_F(ModelEditor, MovesDensitiesFromElementsToNodes) {
  for (const bool keeps : {false, true}) {
    const ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
    const double xyz[] = {0, 0, 0, 2, 0, 0, 2, 2, 0, 0, 2, 0};
    const int ids[] = {1, 2}, nodes[] = {1, 2, 3, 1, 3, 4};
    const float densities[] = {0.25f, 0.75f};
    model->AddNodes(4, 1, xyz, nullptr);
    model->AddElements(2, 6, ids, nodes, densities);
    const Editor editor = Open(model);
    EXPECT_EQ(editor->ComputeNodesDensity(1, 1, keeps), S_OK);
    EXPECT_EQ(Run(*editor), 0);
    EXPECT_EQ(model->HasElementDensities(), keeps);
    // The nodes 1 and 3 belong to both triangles and get (0.25 + 0.75) / 2. Both triangles have
    // the same area.
    const float expected[] = {0.5f, 0.25f, 0.5f, 0.75f};
    for (int node = 1; node <= 4; ++node) {
      float density = 0;
      unsigned char isStored = 0;
      EXPECT_EQ(model->GetNodeDensityById(node, density, isStored), S_OK);
      EXPECT_TRUE(isStored);
      EXPECT_EQ(density, expected[node - 1]);
    }
  }
}

TEST_F(ModelEditor, NamesTheElementsThatReplaceOthers) {
  const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(3, Filling::Mixed, Rising);
  const Editor editor = Open(model);
  ZEORawCollint elements, hybrid, all;
  EXPECT_EQ(editor->GetNewElementsAfterConversion(1, all), E_FAIL);
  EXPECT_EQ(editor->GetListElementsIdx(elements), S_OK);
  EXPECT_EQ(editor->GetIdxOfHybridElements(hybrid), S_OK);
  EXPECT_EQ(editor->ConvertHybridElements(), S_OK);
  for (const int element : elements) {
    const bool isConverted = hybrid.Locate(element) != 0;
    // The new elements are appended to the same list on each call. Those that weren't converted
    // add nothing, or the count below would not fit.
    EXPECT_EQ(editor->GetNewElementsAfterConversion(element, all), isConverted ? S_OK : S_FALSE);
  }
  EXPECT_EQ(Run(*editor), 0);
  EXPECT_EQ(model->GetNbElements(), elements.Size() - hybrid.Size() + all.Size());
  const double whole = 1000;
  double volume = 0;
  // No density is below 0, so the whole block counts and shows that the conversion leaves no gaps.
  EXPECT_EQ(editor->ComputeVolumeAtIsoValue(0, volume), S_OK);
  EXPECT_NEAR(volume, whole, 1e-6);
}

TEST_F(ModelEditor, WaitsForOthersWhoWorkOnTheModel) {
  const ZEORef<ZEOKVXOrmModel> model = MakeBlockModel(4, Filling::Hexahedra, Rising);
  Editor first = Open(model);
  const Editor second = Open(model);
  ZEORawCollint nodes;
  EXPECT_EQ(first->SetNodeDensity(1, 0.25f), S_OK);
  // The open edit of the first editor shuts out the second, even for mere questions. Its run
  // succeeds, as it has nothing to write.
  EXPECT_EQ(second->SetNodeDensity(1, 0.5f), E_FAIL);
  EXPECT_EQ(second->GetListNodesIdx(nodes), E_FAIL);
  EXPECT_EQ(second->Run(), 0);
  // Ending the first editor releases the model without a run.
  first.reset();
  EXPECT_EQ(second->SetNodeDensity(1, 0.5f), S_OK);
  EXPECT_EQ(second->Run(), 0);
}

}  // namespace
