/*
 * Checks how the offset of an open sheet is cut back so that its border follows that of the sheet.
 * The helpers build sheets with bends, holes or a sharp tip, and a voxel-based operator offsets
 * them beyond their borders. One test takes the curves on the offset mesh through extraction,
 * cutting surface and healing, and compares their lengths with exact ones. The other runs the
 * whole smoother on a body and checks size, border and recorded sources. The voxel size comes back
 * from the offset and sets tolerances in both.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>

#include "ZEOFuzzyPolyOper/ZEOPolyMeshOffset.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyMeshFromBodyConverter.h"
#include "rough_offset/src/border_smoother/CuttingSurface.h"
#include "rough_offset/src/border_smoother/ZEOQDPolyRoughOffsetBorderSmoother.h"
#include "support/Bodies.h"

using namespace support;

namespace {

ZEORef<ZEOPolyMeshImpl> MakeMesh(const Triangles& triangles) {
  ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  for (const ZEOMathPoint& point : triangles.points) mesh->AddVertex(point);
  // The mesh numbers its vertices from 1, the triangles of the helpers from 0.
  for (const auto& [a, b, c] : triangles.corners) mesh->AddTriangle(a + 1, b + 1, c + 1);
  return mesh;
}

// Makes two wings of 50 x 40 with a right angle between them, into which the normals point.
Triangles MakeBentStrip(int divisions = 1) {
  Triangles strip;
  const int size = 2 * divisions + 1;
  for (const double y : {0.0, 40.0}) {
    for (int k = 0; k < size; ++k) {
      // Runs from -50 to 50. Negative values go to x and positive ones to z, so the point with k =
      // divisions lies on the bend. With 20 divisions the bars are 2.5 long.
      const double way = 50.0 * (k - divisions) / divisions;
      strip.AddPoint({std::max(-way, 0.0), y, std::max(way, 0.0)});
    }
  }
  for (int k = 0; k + 1 < size; ++k) strip.AddQuad(k + 1, k, size + k, size + k + 1, 0);
  return strip;
}

// Makes a square of 100 with square holes of 20, given by their lowest corners.
Triangles MakeFrame(const std::vector<ZEOMathPoint>& holes = {{40, 40, 0}}) {
  Triangles frame = MakeSquare(100, 5);
  std::erase_if(frame.corners, [&](const std::array<int, 3>& corners) {
    return std::ranges::any_of(holes, [&](const ZEOMathPoint& low) {
      const ZEOMathBox hole(low, low + ZEOMathVector(20, 20, 0));
      // A triangle goes only if its three corners are in the hole. The grid has steps of 20, so a
      // hole takes out a whole cell of 400. The tolerance keeps rounding from saving a corner on
      // the edge of the box.
      return std::ranges::all_of(corners, [&](int k) { return hole.IsContaining(frame.points[k], 1e-6); });
    });
  });
  frame.groups.resize(frame.corners.size());
  return frame;
}

// Makes a pyramid without a base, 60 high on 20 x 20. Most triangles around its tip lie on one side.
Triangles MakeSpike() {
  Triangles spike;
  spike.points = {{0, 0, 60}, {10, -10, 0}, {10, 10, 0}, {-10, 10, 0}};
  for (const double y : {8, 6, 4, 2, 0, -2, -4, -6, -8, -10}) spike.AddPoint({-10, y, 0});
  const int last = static_cast<int>(spike.points.size()) - 1;
  // The base has 13 points, and the last joins the first. Ten of the 13 triangles lie on the side
  // x = -10.
  for (int k = 1; k <= last; ++k) spike.AddTriangle(0, k, k < last ? k + 1 : 1, 0);
  return spike;
}

// Makes a tube that is open at both ends, and thinner than its offset.
Triangles MakeThinTube() {
  Triangles tube = MakeCylinder(2, 40, 24);
  std::erase_if(tube.corners, [&](const std::array<int, 3>& corners) {
    const auto getHeight = [&](int k) { return tube.points[corners[k]].GetZ(); };
    return getHeight(0) == getHeight(1) && getHeight(1) == getHeight(2);
  });
  tube.groups.resize(tube.corners.size());
  return tube;
}

// Needs no term for closing, since a closed curve repeats its first point at the end. With k + 1
// on the left, an empty curve doesn't wrap below zero.
double GetCurveLength(const MeshCurves& curves, const MeshCurve& curve) {
  double length = 0;
  for (std::size_t k = 0; k + 1 < curve.size(); ++k) {
    length += curves.points[curve[k]].position.DistanceTo(curves.points[curve[k + 1]].position);
  }
  return length;
}

// Makes the offset of the sheet. It extends beyond all borders of the sheet.
ZEORef<ZEOPolyMeshImpl> MakeOffset(const ZEOIPolyMesh& sheet, double value, double& voxelSize) {
  ZEORef<ZEOPolyMeshImpl> offset(ZEOPolyMeshImpl::New(1, 0, 0));
  const std::unique_ptr<ZEOPolyMeshOffset> oper(
      ZEOCreateZEOPolyMeshOffset(nullptr, ZEOGetDefaultTolerance(), &sheet, offset.Get(), value, 6));
  oper->SetSkinMode(1);
  // Has to be read before the decimation, which is a fifth of it. The caller gets it too.
  oper->GetVoxelSize(voxelSize);
  oper->SetDecimation(0.2 * voxelSize);
  // An ASSERT can't be used in a function that returns a value.
  EXPECT_EQ(oper->Run(), S_OK);
  return offset;
}

// Checks that the curve is closed, that two successive points always lie in a common triangle, and that points have the
// right position.
void CheckCurve(const MeshCurves& curves, const MeshCurve& curve) {
  EXPECT_EQ(curve.front(), curve.back());
  for (std::size_t k = 0; k + 1 < curve.size(); ++k) {
    const MCPoint &point = curves.points[curve[k]], &next = curves.points[curve[k + 1]];
    EXPECT_FALSE(curves.offset.GetCommonTriangles(point.place, next.place).empty());
    ZEOMathPoint position;
    // Works the position out anew from the place in the mesh, so a point moved without its place
    // is noticed.
    EXPECT_EQ(curves.offset.GetMesh().ComputePosition(point.place, position), S_OK);
    EXPECT_LT(position.DistanceTo(point.position), 1e-6);
  }
}

TEST(BorderSmoother, CurvesHaveTheLengthOfTheOffsetBorder) {
  struct Case {
    const char* name;
    Triangles sheet;
    double offset;
    std::vector<double> lengths;
  };
  // The bend's border has four sides of 50 and two of 40, 280 in all. Outwards, a quarter circle
  // of radius 5 joins the wings on both borders, which adds 2 * 5 * pi / 2 = 5 * pi. Inwards by 5,
  // each of the four sides loses 5, which leaves 260, and by 15 it leaves 220. The thin tube grows
  // from radius 2 to 17, so both ends measure 34 * pi. Loops are compared in order, the outer one
  // first.
  const Case cases[] = {
      {"sheet, above", MakeSquare(100), 5, {400}},
      {"sheet, below", MakeSquare(100), -5, {400}},
      {"bend, outwards", MakeBentStrip(), -5, {280 + 5 * std::numbers::pi}},
      {"bend, inwards", MakeBentStrip(), 5, {260}},
      {"hole", MakeFrame(), 5, {400, 80}},
      {"thin tube", MakeThinTube(), 15, {34 * std::numbers::pi, 34 * std::numbers::pi}},
      {"hollow corner with bars shorter than the offset", MakeBentStrip(20), 15, {220}},
      {"bend, far inwards", MakeBentStrip(), 15, {220}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    double voxelSize = 0;
    const ZEORef<ZEOPolyMeshImpl> input = MakeMesh(c.sheet), offset = MakeOffset(*input, c.offset, voxelSize);
    MeshCurves curves(*input, *offset, c.offset, ZEOGetDefaultTolerance());
    curves.ExtractBorderLoops();
    ASSERT_EQ(ComputeCuttingSurface(curves, voxelSize), S_OK);
    ASSERT_EQ(HealMeshCurves(curves, ComputeMeshCurvePoints(curves)), S_OK);
    ASSERT_EQ(curves.curves.size(), c.lengths.size());
    for (std::size_t k = 0; k < c.lengths.size(); ++k) {
      CheckCurve(curves, curves.curves[k]);
      EXPECT_NEAR(GetCurveLength(curves, curves.curves[k]), c.lengths[k], 0.5 * voxelSize);
    }
  }
}

// Returns the sum of the normals of all triangles, each as long as the triangle's area.
ZEOMathVector GetSumOfNormals(const Triangles& triangles) {
  ZEOMathVector sum;
  for (const auto& [a, b, c] : triangles.corners) {
    const auto& points = triangles.points;
    sum = sum + 0.5 * ((points[b] - points[a]) ^ (points[c] - points[a]));
  }
  return sum;
}

struct ResultCase {
  const char* name;
  Triangles sheet;
  double offset;
  double area, border;
  double volume;  // of the thick surface
};

class BorderSmootherResult : public testing::TestWithParam<bool> {
 protected:
  ZEOBody* Run(ZEOBody& sheet, double offset, bool isCutByDistance, ZEOKVXJournalList& journal, double& voxelSize) {
    ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
    ZEOMapOfIntToPtr vertices;
    ZEOMapOfIntIntToPtr edges;
    const std::unique_ptr<ZEOQDPolyMeshFromBodyConverter> converter(
        ZEOCreateZEOQDPolyMeshFromBodyConverter(polyFactory, *configuration, &sheet, *sheet.GetDomain(1)));
    converter->SetMeshOrientation(1);
    // The edge map goes on to the smoother, together with the mesh. It has to be set before the
    // converter runs.
    converter->SetCellMaps(1, &vertices, &edges, 1);
    ZEORef<ZEOPolyCompactMeshConst> mesh;
    EXPECT_EQ(converter->Run(mesh.Out()), S_OK);
    const ZEORef<ZEOPolyMeshImpl> offsetMesh = MakeOffset(*mesh, offset, voxelSize);
    ZEOQDPolyRoughOffsetBorderSmoother smoother(polyFactory, configuration.Get(),
                                                {sheet, *sheet.GetDomain(1), *mesh, edges, *offsetMesh, offset,
                                                 voxelSize, GetParam(), isCutByDistance, &journal});
    ZEOBody* result = nullptr;
    EXPECT_EQ(smoother.Run(result), S_OK);
    return result;
  }

  Factory factory;
  const ZEORef<ZEOSoftwareConfiguration> configuration{new ZEOSoftwareConfiguration};
};

TEST_P(BorderSmootherResult, HasCleanBordersAndKnowsItsSources) {
  // Two wings of 50 * 40 and a quarter cylinder of radius 5 and length 40, about 4314. The quarter
  // cylinder adds a volume of 40 * 25 * pi / 4 = 250 * pi. Inwards, the section is 5 * 50 + 5 * 45
  // = 475, and times 40 this gives 19000. Here a positive offset takes the bend outwards, the
  // opposite of the curve test.
  const double bentArea = 4000 + 40 * 5 * std::numbers::pi / 2;
  const ResultCase cases[] = {
      {"sheet", MakeSquare(100), 5, 10'000, 400, 50'000},
      {"hole", MakeFrame(), 5, 9'600, 480, 48'000},
      {"holes that touch", MakeFrame({{20, 20, 0}, {40, 40, 0}}), 5, 9'200, 560, 46'000},
      {"bend, inwards", MakeBentStrip(), -5, 3'600, 260, 19'000},
      {"bend, outwards", MakeBentStrip(), 5, bentArea, 280 + 5 * std::numbers::pi, 20'000 + 250 * std::numbers::pi},
      {"spike, outwards", MakeSpike(), -6, 4'896, 117, 21'809},
  };
  // Each case runs twice in a row, with even k cut by surfaces and odd k cut by distance.
  for (int k = 0; k < 2 * std::ssize(cases); ++k) {
    const ResultCase& c = cases[k / 2];
    const bool isCutByDistance = k % 2 == 1;
    SCOPED_TRACE(c.name);
    SCOPED_TRACE(isCutByDistance ? "cut by distance" : "cut by surfaces");
    ZEOBody* sheet = MakeBody(factory, c.sheet, Kind::Skin);
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(configuration.Get()));
    double voxelSize = 0;
    const ZEOBody* result = Run(*sheet, c.offset, isCutByDistance, *journal, voxelSize);
    ASSERT_TRUE(result);
    const bool isThick = GetParam();
    const Triangles triangles = GetTriangles(*result);
    if (isThick) {
      EXPECT_TRUE(triangles.IsClosed());
      // Allows a mean error in thickness of half a voxel over the whole area.
      EXPECT_NEAR(triangles.GetVolume(), c.volume, 0.5 * voxelSize * c.area);
    } else {
      EXPECT_EQ(result->GetCells(2).Size(), 1);
      EXPECT_NEAR(triangles.GetArea(), c.area, 0.01 * c.area);
      // A positive product means that the result faces the same way as the sheet, whichever side
      // it was offset to.
      EXPECT_GT(GetSumOfNormals(triangles) * GetSumOfNormals(GetTriangles(*sheet)), 0);
      // Cuts by distance slightly round the corners.
      EXPECT_NEAR(GetLength(*result), c.border, (isCutByDistance ? 1.5 : 0.5) * voxelSize);
    }
    // Thick surfaces also have edges between the borders.
    for (ZEOCell* cell : result->GetCells()) {
      if (cell->GetDimension() != 2 && (cell->GetDimension() != 1 || isThick)) continue;
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*cell);
      ASSERT_GT(sources.Size(), 0);
      // The list counts from 1, so a size above 0 is enough here.
      const auto* source = static_cast<ZEOCell*>(sources[1]);
      EXPECT_TRUE(sheet->IsHolding(*source));
      EXPECT_TRUE(isThick || source->GetDimension() == cell->GetDimension());
    }
  }
}

INSTANTIATE_TEST_SUITE_P(, BorderSmootherResult, testing::Bool(),
                         [](const auto& info) { return info.param ? "Thick" : "Skin"; });

}  // namespace
