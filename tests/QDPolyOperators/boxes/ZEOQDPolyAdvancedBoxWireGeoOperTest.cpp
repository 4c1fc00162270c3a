/*
 * Encloses wires in chains of oriented boxes, usually one for each straight leg, and checks their
 * number, their heights and that they hold the points of the wire. A test creates an operator,
 * sets a direction, limits, margins or tuning options, and only then runs it; GetBoxes turns the
 * result into a plain list. The lists and measures that the operator offers after a run are
 * compared with that list. The same wire with legs at z = -9 and z = 2, joined by an upright one,
 * serves several tests, so that heights can be worked out by hand.
 */
#include "public/ZEOQDPolyAdvancedBoxWireGeoOper.h"

#include <cmath>
#include <memory>

#include "QDPolyOperators/planar/PlanarTest.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/Traces.h"

using namespace support;

namespace {

constexpr double Margin = 0.01;

class WireBox : public PlanarTest {
 protected:
  // The angle grows to almost 12 radians, nearly two turns. The last point stays one step short of
  // the full height, and n points make n - 1 bars.
  static Points MakeHelix(int nbPoints, double radius, double height) {
    Points points;
    for (int k = 0; k < nbPoints; ++k) {
      const double angle = 12.0 * k / nbPoints;
      points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), height * k / nbPoints);
    }
    return points;
  }
  std::unique_ptr<ZEOQDPolyAdvancedBoxWireGeoOper> Create(ZEOTopology* topology) {
    return std::unique_ptr<ZEOQDPolyAdvancedBoxWireGeoOper>(
        ZEOCreatePolyAdvancedBoxWireGeoOper(factory.Get(), nullptr, topology));
  }
  // Gives an empty list if the run made no box. A result that isn't a single oriented box is taken
  // for a cloud, and its boxes are copied while the cloud still exists, because it is deleted on
  // return.
  std::vector<ZEOMathOBB> GetBoxes(ZEOQDPolyAdvancedBoxWireGeoOper& oper, bool isRecorded = true) {
    EXPECT_EQ(isRecorded ? Run(oper) : oper.Run(), 0);
    const std::unique_ptr<ZEOMathAdvancedBox> box(oper.GetResult());
    if (!box) return {};
    if (box->GetType() == ZEOMathOBBType) return {static_cast<const ZEOMathOBB&>(*box)};
    const ZEOMathOBB* children = nullptr;
    int count = 0;
    static_cast<const ZEOMathOBBCloud&>(*box).GetChildren(children, count);
    return {children, children + count};
  }
  // A point may lie in any one of the boxes, since neighbours share the corners of the wire.
  static void ExpectInside(const Points& points, const std::vector<ZEOMathOBB>& boxes) {
    for (const ZEOMathPoint& point : points) {
      EXPECT_TRUE(std::ranges::any_of(boxes, [&](const ZEOMathOBB& box) { return box.IsContaining(point, 1e-9); }));
    }
  }
  // Returns the lowest and the highest z of the boxes.
  static std::pair<double, double> GetHeights(const std::vector<ZEOMathOBB>& boxes) {
    ZEOMathBox all;
    for (const ZEOMathOBB& box : boxes) {
      ZEOListValZEOMathPoint corners;
      box.GetCorners(corners);
      for (const ZEOMathPoint& corner : corners) all.Add(corner);
    }
    double limits[6];
    all.GetLimits(limits[0], limits[1], limits[2], limits[3], limits[4], limits[5]);
    return {limits[4], limits[5]};
  }
};

TEST_F(WireBox, HoldsAllPoints) {
  const Points helix = MakeHelix(3000, 200, 500);
  ZEOBody* wire = kit.CreateBodyFromListOfCells({Connect(helix)});
  for (const bool isUpright : {false, true}) {
    // The operator takes the body or the wire in it, with the same outcome.
    for (ZEOTopology* topology : {static_cast<ZEOTopology*>(wire), static_cast<ZEOTopology*>(wire->GetDomain(1))}) {
      const auto oper = Create(topology);
      if (isUpright) {
        EXPECT_EQ(oper->SetDirectionWithLimits(ZEOMathDirection(ZEOMathVector(1, 2, 3)), {}, nullptr, nullptr), S_OK);
      }
      const std::vector<ZEOMathOBB> boxes = GetBoxes(*oper);
      ExpectInside(helix, boxes);
      EXPECT_LT(boxes.size(), 100u);
      int nbWires, nbEdges, nbBars;
      oper->Get_NWire_NEdge_NBars(nbWires, nbEdges, nbBars);
      // All points belong to one edge, so 3000 points count as 2999 bars. Far fewer boxes are
      // enough, because one box can hold many bars.
      EXPECT_EQ(std::tuple(nbWires, nbEdges, nbBars), std::tuple(1, 1, 2999));
      EXPECT_EQ(oper->Get_ListIdxEdge().Size(), static_cast<int>(boxes.size()));
    }
  }
}

TEST_F(WireBox, StandsBetweenLimits) {
  const Points line = {{0, 0, -9}, {100, 0, -9}, {100, 0, 2}, {100, 300, 2}};
  ZEOBody* wire = MakeWire(factory, line);
  double low = -5, high = 3;
  const double limit = factory->GetTolerance().ModelSize();
  // Limits are heights along the direction, measured from the given point, and their order doesn't
  // matter. Two limits fix the height even where the wire goes beyond them: the leg at -9 is left
  // outside of -5 to 3. A single limit can only make the boxes higher, as the upper one does from
  // 2 to 3.
  const struct {
    double *bottom, *top;
    std::pair<double, double> heights;
  } cases[] = {
      {&low, &high, {-5, 3}},      {&high, &low, {-5, 3}},
      {nullptr, nullptr, {-9, 2}}, {&low, nullptr, {-9, 2}},  // the limit is above the first leg
      {nullptr, &high, {-9, 3}},
  };
  for (const auto& [bottom, top, heights] : cases) {
    const auto oper = Create(wire);
    EXPECT_EQ(oper->SetDirectionWithLimits(ZEOMathK, {7, 7, 0}, bottom, top), S_OK);
    const auto found = GetHeights(GetBoxes(*oper));
    EXPECT_NEAR(found.first, heights.first - Margin, 1e-9);
    EXPECT_NEAR(found.second, heights.second + Margin, 1e-9);
  }

  const auto axis = Create(wire);
  // The direction has to be an axis. This refusal does no harm, and the next call can still set a
  // valid one, unlike the refusals in RefusesWrongSettings.
  EXPECT_EQ(axis->SetCanonicalDirection(ZEOMathDirection(ZEOMathVector(1, 1, 0)), 0, 0), E_FAIL);
  EXPECT_EQ(axis->SetCanonicalDirection(ZEOMathK, 0, 1), S_OK);
  double below = 2;
  EXPECT_EQ(axis->SetInflateValues(0.5, &below, nullptr), S_OK);
  const auto found = GetHeights(GetBoxes(*axis));
  // The separate value for the lower end replaces 0.5 there: -9 - 2.
  EXPECT_NEAR(found.first, -11, 1e-9);
  const double resolution = factory->GetTolerance().ResolutionForLengthTest();
  // The flag for an unlimited top takes the boxes up to the model size, less the resolution.
  EXPECT_NEAR(found.second, limit - resolution, 1e-6);

  // "Infinite" limits are measured from the middle of the wire, at -3.5.
  for (const int level : {0, 1, 2, 3}) {
    const auto far = Create(wire);
    EXPECT_EQ(far->SetCanonicalDirection(ZEOMathK, 1, 1), S_OK);
    far->SetInfiniteValue(limit);
    // Measured from -3.5, the lower end would lie outside of the model. Levels 0 and 1 move it
    // back to the model limit, level 2 leaves it outside, and level 3 makes the run fail, so there
    // are no boxes to look at.
    far->Set_Level_correction_KWE(level);
    if (level == 3) {
      EXPECT_EQ(far->Run(), 1);
      break;
    }
    const auto [bottom, top] = GetHeights(GetBoxes(*far, false));
    EXPECT_NEAR(bottom, (level == 2 ? -3.5 : 0) - limit + resolution, 1e-6);
    EXPECT_NEAR(top, limit - 3.5 - resolution, 1e-6);
  }
}

// Boxes with an "infinite" limit are cut if the depth is positive, and all boxes if it is negative. Measured heights
// include the margin.
TEST_F(WireBox, CutsLongBoxes) {
  const Points line = {{0, 0, -9}, {100, 0, -9}, {100, 0, 2}, {100, 300, 2}};
  ZEOBody* wire = MakeWire(factory, line);
  for (const bool isInfinite : {false, true}) {
    for (const int depth : {0, 2, -2}) {
      const auto oper = Create(wire);
      EXPECT_EQ(oper->SetCanonicalDirection(ZEOMathK, isInfinite, 0), S_OK);
      oper->SetInfiniteValue(50);
      oper->Set_ForceOBBdepth(depth);
      oper->Set_Measure_OBB3Ds_Height_Along_Direction(1);
      const std::vector<ZEOMathOBB> boxes = GetBoxes(*oper, depth == 0);
      // Each step of depth halves the boxes, so a depth of 2 makes 3 * 2 * 2 = 12 of the three
      // legs. The sign only decides which boxes are cut.
      EXPECT_EQ(boxes.size(), depth < 0 || (depth > 0 && isInfinite) ? 12u : 3u);
      EXPECT_EQ(oper->Get_ListTagEdge().Size(), static_cast<int>(boxes.size()));
      ExpectInside(line, boxes);
      double least, greatest;
      oper->Get_Measure_OBB3Ds_Height_Along_Direction(least, greatest);
      if (depth == 0 && !isInfinite) {
        // The level legs are flat, so just the two margins remain. The upright leg spans -9 to 2.
        EXPECT_NEAR(least, 2 * Margin, 1e-9);
        EXPECT_NEAR(greatest, 11 + 2 * Margin, 1e-9);
      }
      const std::unique_ptr<ZEOMathAdvancedBox> whole(oper->Get_OrientedBodyAdvancedBox());
      ZEORawColldouble volumes;
      double volume = 0;
      EXPECT_EQ(ZEOQDPolyAdvancedBoxWireGeoOper::Compute_AdvancedBox_Volume(*whole, volumes, volume), S_OK);
      // This box around the whole wire comes without a margin.
      EXPECT_NEAR(volume, 100 * 300 * 11, 1e-3);
    }
  }
}

// The options that only hosts and developers set.
TEST_F(WireBox, HeedsItsTuning) {
  using Oper = ZEOQDPolyAdvancedBoxWireGeoOper;
  const Points line = {{0, 0, -9}, {100, 0, -9}, {100, 0, 2}, {100, 300, 2}};
  const Points flat = {{0, 0, 0}, {100, 0, 0}, {100, 300, 0}};
  const auto cut = [](Oper& oper) { oper.Set_ForceOBBdepth(-1); };
  // Without recursion, the depth has no effect and the three boxes stay whole.
  const auto leaveWhole = [](Oper& oper) { oper.Set_ForceOBBdepth(-1), oper.Set_ComputeRecursive(0); };
  const auto widen = [](Oper& oper) {
    double nothing = 0;  // 0: the same width at the ends
    EXPECT_EQ(oper.SetInflateValues(0.5, &nothing, &nothing), S_OK);
  };
  // The first box belongs to the level leg at z = -9. It is therefore as thin as two margins,
  // unless edge matching is off: then it reaches over the full height of the wire, 11.
  const struct {
    const char* name;
    const Points& points;
    std::function<void(Oper&)> set;
    int nbBoxes;    // 0 if the run fails
    double height;  // of the first box
  } cases[] = {
      {"cut", line, cut, 6, 2 * Margin},
      {"whole", line, leaveWhole, 3, 2 * Margin},
      {"as high as all wires", line, [](Oper& oper) { oper.Set_ApplyEdgeMatching(0); }, 3, 11 + 2 * Margin},
      {"no effect", line, [](Oper& oper) { oper.Set_OBB2DFactor(50); }, 3, 2 * Margin},
      {"as wide at both ends", line, widen, 3, 2 * 0.5},
      {"flat", flat, [](Oper&) {}, 2, 2 * Margin},
      {"nothing around flat wires", flat, [](Oper& oper) { oper.Set_FlatBoxFactor(0); }, 0, 0},
  };
  for (const auto& [name, points, set, nbBoxes, height] : cases) {
    SCOPED_TRACE(name);
    const auto oper = Create(MakeWire(factory, points));
    EXPECT_EQ(oper->SetCanonicalDirection(ZEOMathK, 0, 0), S_OK);
    oper->Set_ComputeVolumeTotal(1);
    set(*oper);
    if (nbBoxes == 0) {
      EXPECT_EQ(oper->Run(), 1);
      continue;
    }
    const std::vector<ZEOMathOBB> boxes = GetBoxes(*oper, false);
    ASSERT_EQ(boxes.size(), std::size_t(nbBoxes));
    // Heights are taken from the first box alone, because the upright leg would hide the
    // difference between the cases.
    const auto [low, high] = GetHeights({boxes[0]});
    EXPECT_NEAR(high - low, height, 1e-9);
  }
}

TEST_F(WireBox, TellsWhatItDid) {
  const Points line = {{0, 0, 0}, {50, 0, 0}, {50, 70, 2e6}};
  ZEOBody* wire = MakeExactWire(factory, line);
  const auto oper = Create(wire);
  double least = 0, current = 0;
  oper->Get_Min_Cur_Deviation(least, current);
  EXPECT_EQ(std::pair(least, current), std::pair(10.0, 10.0));
  // A deviation below the minimum isn't an error, unlike one that is not a number.
  EXPECT_EQ(oper->SetFixedMaxDeviation(3), S_OK);  // raised to 10
  EXPECT_EQ(oper->SetFixedMaxDeviation(50), S_OK);
  EXPECT_EQ(oper->SetInflateValues(1, nullptr, nullptr), S_OK);
  oper->Set_Check_OBB3D_Out_Points_KWE(1);
  oper->Set_ShowBox(1);
  // Counted before the run, since the boxes to show are added to the factory during it.
  const int nbObjects = factory->GetNbObjects();
  const support::Traces traces;
  ASSERT_EQ(oper->Run(), 0);
  EXPECT_GT(factory->GetNbObjects(), nbObjects);  // the boxes as bodies
  EXPECT_THAT(traces.GetText(), testing::HasSubstr("n_ListOBB3D_Total : 2 : n_LP3D_KWE 4\n"));
  oper->Get_Min_Cur_Deviation(least, current);  // less the sag of the tessellation
  EXPECT_DOUBLE_EQ(current, 50 - 0.2);
  // The list has one entry for each box, not for each wire.
  EXPECT_EQ(oper->Get_ListTagWire().Size(), 2);
  ZEOUnicodeString dump;
  ZEOKVXOutput out(dump);
  oper->Dump(out);
  // The dump keeps the requested deviation apart from the one in use, which is smaller by the sag
  // of 0.2.
  EXPECT_THAT(dump.CStr(), testing::HasSubstr("_FixedMaxDeviation_Spec = 50\n_FixedMaxDeviation_Work = 49.8\n"));
}

TEST_F(WireBox, TellsFromWhatBoxesWereMade) {
  // Its first three points lie on a line as seen along the direction.
  ZEOBody* wire = kit.CreateBodyFromListOfCells({Connect({{0, 0, 1}, {50, 0.001, 40}, {100, 0, 3}, {100, 300, 3}})});
  const auto oper = Create(wire);
  oper->Set_OBBDefXXX(0);
  EXPECT_FALSE(oper->GetProjBodyInit());
  EXPECT_EQ(oper->SetDirectionWithLimits(ZEOMathK, {0, 0, -7}, nullptr, nullptr), S_OK);
  // The first box covers three points and the second one the last leg, though the wire has a
  // single edge.
  ASSERT_EQ(GetBoxes(*oper, false).size(), 2u);
  ZEOListValZEOMathPoint first, all, middles;
  ZEORawCollint states, edges;
  oper->Get_OBBDefP3D(1, first);
  // Index 0 asks for all boxes: 2 * 8 corners.
  oper->Get_OBBDefP3D(0, all);
  oper->Get_OBBDefBAR(2, middles);
  oper->Get_OBBDefPOS(0, states);
  oper->Get_OBB3DEdgeProjAncestor(edges);
  EXPECT_EQ(std::tuple(first.Size(), all.Size(), states.Size(), edges.Size()), std::tuple(8, 16, 2, 2));
  // The first four corners lie at the lowest point in the box and the other four at the highest, z
  // = 1 and z = 40, without the margin.
  for (int k = 1; k <= 8; ++k) EXPECT_NEAR(first[k].GetZ(), k <= 4 ? 1 : 40, 1e-9);
  EXPECT_LT(middles[1].DistanceTo({100, 150, 3}), 1e-6);
  // There are just two boxes. An index beyond them still leaves 16 points in the list.
  oper->Get_OBBDefP3D(3, all);
  EXPECT_EQ(all.Size(), 16);

  const ZEOBody *projected = oper->GetProjBodyInit(), *thinned = oper->GetProjBodyOpti();
  ASSERT_TRUE(projected && thinned);
  // Seen along z, the heights drop out and 100 + 300 remain.
  EXPECT_NEAR(GetLength(*projected), 400, 1e-3);

  // In the projection, the second of three edges is a point.
  const auto stair = Create(MakeWire(factory, {{0, 0, 0}, {100, 0, 0}, {100, 0, 50}, {100, 300, 50}}));
  EXPECT_EQ(stair->SetDirectionWithLimits(ZEOMathK, {}, nullptr, nullptr), S_OK);
  EXPECT_EQ(stair->Run(), 0);
  // The list has one entry for each box: the number of its edge in the projection, or 0 for the
  // upright leg, which has none. The third leg thus gets 2, not 3.
  stair->Get_OBB3DEdgeProjAncestor(edges);
  EXPECT_EQ(edges, ZEORawCollint({1, 0, 2}));
}

TEST_F(WireBox, CutsKnownEdges) {
  const auto oper = Create(MakeWire(factory, {{0, 0, 0}, {1, 0, 0}}));
  oper->Set_test_ReadImage_MakeCouplesFromImage(1);
  // A run can succeed without a box, so callers have to check the result as well as the return
  // value.
  EXPECT_EQ(oper->Run(), 0);
  EXPECT_FALSE(oper->GetResult());
}

TEST_F(WireBox, MeasuresExactWires) {
  const Points line = {{0, 0, 0}, {50, 0, 0}, {50, 70, 10}};
  const std::vector<ZEOMathOBB> boxes = GetBoxes(*Create(MakeExactWire(factory, line)));
  EXPECT_EQ(boxes.size(), 2u);
  ExpectInside(line, boxes);
}

TEST_F(WireBox, RefusesWrongSettings) {
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}});
  const std::function<HRESULT(ZEOAdvancedBoundingBoxWireOper&)> settings[] = {
      [](auto& oper) { return oper.SetFixedMaxDeviation(std::nan("")); },
      [](auto& oper) { return oper.SetInflateValues(-1, nullptr, nullptr); },
      [](auto& oper) {
        // An unlimited end can't be given as an infinite number. The flags of
        // SetCanonicalDirection are there for that.
        double bottom = -HUGE_VAL;
        return oper.SetDirectionWithLimits(ZEOMathK, {}, &bottom, nullptr);
      },
      [](auto& oper) {
        return oper.SetDirectionWithLimits(ZEOMathK, {0, 0, std::nan("")}, nullptr, nullptr);
      },
      [](auto& oper) {
        // The direction can be set once. Even the same one is refused the second time.
        EXPECT_EQ(oper.SetCanonicalDirection(ZEOMathI, 0, 0), S_OK);
        return oper.SetCanonicalDirection(ZEOMathI, 0, 0);
      },
  };
  for (const auto& set : settings) {
    const auto oper = Create(wire);
    EXPECT_EQ(set(*oper), E_FAIL);
    // The refusal is remembered: the operator won't run afterwards, even though it had valid
    // defaults before.
    EXPECT_EQ(oper->Run(), 1);
    EXPECT_FALSE(oper->GetResult());
  }
  // Skins, solids and null are turned down at creation, before there is an operator to run.
  EXPECT_FALSE(ZEOCreateAdvancedBoundingBoxWireOper(factory.Get(), nullptr, MakeBody(factory, MakeCube(1))));
  EXPECT_FALSE(ZEOCreateAdvancedBoundingBoxWireOper(factory.Get(), nullptr, MakeFilledCube(factory)));
  EXPECT_FALSE(ZEOCreateAdvancedBoundingBoxWireOper(factory.Get(), nullptr, nullptr));
}

}  // namespace
