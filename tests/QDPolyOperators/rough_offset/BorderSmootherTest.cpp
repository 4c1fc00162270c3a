#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>

#include "ZEOFuzzyPolyOper/ZEOPolyMeshOffset.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "rough_offset/src/border_smoother/CuttingSurface.h"
#include "support/Triangles.h"

using namespace support;

namespace {

ZEORef<ZEOPolyMeshImpl> MakeMesh(const Triangles& triangles) {
  ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  for (const ZEOMathPoint& point : triangles.points) mesh->AddVertex(point);
  for (const auto& [a, b, c] : triangles.corners) mesh->AddTriangle(a + 1, b + 1, c + 1);
  return mesh;
}

// Two wings of 50 x 40 with a right angle between them, into which the normals point.
Triangles MakeBentStrip(int divisions = 1) {
  Triangles strip;
  const int size = 2 * divisions + 1;
  for (const double y : {0.0, 40.0}) {
    for (int k = 0; k < size; ++k) {
      const double way = 50.0 * (k - divisions) / divisions;
      strip.AddPoint({std::max(-way, 0.0), y, std::max(way, 0.0)});
    }
  }
  for (int k = 0; k + 1 < size; ++k) strip.AddQuad(k + 1, k, size + k, size + k + 1, 0);
  return strip;
}

// A square with a square hole of 20 in its middle.
Triangles MakeFrame() {
  Triangles frame = MakeSquare(100, 5);
  Triangles holed = frame;
  holed.corners.clear();
  for (const auto& corners : frame.corners) {
    const auto isInside = [&](int k) {
      const ZEOMathPoint middle =
          1.0 / 3 * (frame.points[corners[0]] + frame.points[corners[1]] + frame.points[corners[2]]);
      return std::abs(middle.GetCoord(k) - 50) < 10;
    };
    if (!isInside(0) || !isInside(1)) holed.corners.push_back(corners);
  }
  return holed;
}

double GetLength(const MeshCurves& curves, const MeshCurve& curve) {
  double length = 0;
  for (std::size_t k = 0; k + 1 < curve.size(); ++k) {
    length += curves.points[curve[k]].position.DistanceTo(curves.points[curve[k + 1]].position);
  }
  return length;
}

// The curves on the envelope of a sheet, which reaches past all its borders.
struct Smoothing {
  Smoothing(const Triangles& sheet, double value, int depth)
      : input(MakeMesh(sheet)), offset(ZEOPolyMeshImpl::New(1, 0, 0)) {
    const std::unique_ptr<ZEOPolyMeshOffset> oper(ZEOCreateZEOPolyMeshOffset(
        nullptr, ZEOGetDefaultTolerance(), input.Get(), offset.Get(), std::abs(value), depth));
    oper->SetEnvelopeMode(1);
    oper->SetSkinMode(1);
    oper->GetVoxelSize(voxelSize);
    oper->SetDecimation(0.2 * voxelSize, 0);
    EXPECT_EQ(oper->Run(), S_OK);
    if (value < 0) offset->Flip(1);
    curves = std::make_unique<MeshCurves>(*input, *offset, value, ZEOGetDefaultTolerance());
    curves->ExtractBorderLoops();
    EXPECT_EQ(ComputeCuttingSurface(*curves, voxelSize), S_OK);
    EXPECT_EQ(HealMeshCurves(*curves, ComputeMeshCurvePoints(*curves)), S_OK);
  }

  ZEORef<ZEOPolyMeshImpl> input, offset;
  double voxelSize = 0;
  std::unique_ptr<MeshCurves> curves;
};

// The next point always lies in a triangle of the one before.
void CheckCurve(const MeshCurves& curves, const MeshCurve& curve) {
  EXPECT_EQ(curve.front(), curve.back());
  for (std::size_t k = 0; k + 1 < curve.size(); ++k) {
    const MCPoint &point = curves.points[curve[k]], &next = curves.points[curve[k + 1]];
    EXPECT_FALSE(curves.offset.GetCommonTriangles(point.place, next.place).empty());
    ZEOMathPoint position;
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
  const Case cases[] = {
      {"sheet, above", MakeSquare(100), 5, {400}},
      {"sheet, below", MakeSquare(100), -5, {400}},
      {"bend, outwards", MakeBentStrip(), -5, {280 + 5 * std::numbers::pi}},
      {"bend, inwards", MakeBentStrip(), 5, {260}},
      {"hole", MakeFrame(), 5, {400, 80}},
      {"hollow corner with bars shorter than the offset", MakeBentStrip(20), 15, {220}},
      {"bend, far inwards", MakeBentStrip(), 15, {220}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const Smoothing smoothing(c.sheet, c.offset, 6);
    const MeshCurves& curves = *smoothing.curves;
    ASSERT_EQ(curves.curves.size(), c.lengths.size());
    for (std::size_t k = 0; k < c.lengths.size(); ++k) {
      CheckCurve(curves, curves.curves[k]);
      EXPECT_NEAR(GetLength(curves, curves.curves[k]), c.lengths[k], 0.5 * smoothing.voxelSize);
    }
  }
}

}  // namespace
