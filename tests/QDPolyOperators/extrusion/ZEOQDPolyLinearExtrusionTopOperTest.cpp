/*
 * Sweeps a body along a direction from one offset to another and checks that its cells gain a
 * dimension: sheets become volumes, wires become shells and vertices become edges. Extrude creates
 * the operator and runs it. The tests then compare volume, area or length with values worked out
 * by hand and use the journal to follow cells from the source to the result and back. Input that
 * can't be extruded has to give a null body, a certain error and an unchanged number of objects in
 * the factory.
 */
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"

#include <cmath>
#include <numbers>
#include <set>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOQDPolyExtractCellsTopOper.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;
using Points = std::vector<ZEOMathPoint>;
using Offsets = std::array<double, 2>;

class LinearExtrusion : public OperatorTest {
 protected:
  // The operator gets only a pointer to the two offsets. A list written in the call lives until
  // the call ends, and by then the run is over.
  ZEOBody* Extrude(ZEOBody* body, const ZEOMathDirection& direction, const Offsets& offsets) {
    return Run(ZEOCreatePolyLinearExtrusionTopOper(factory.Get(), NewTopData(), body, direction, offsets.data()));
  }
  bool IsReady(ZEOBody& body) {
    return ZEOQDPolyExpertToolKit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr).IsZEOBodyReady(body);
  }
  // Returns the error of a failed run, or an empty text.
  std::string GetErrorId() const { return error ? error->GetMsgId().CStr() : ""; }
};

// Makes eight tiles of 3 x 3 around a hole. At one corner, the border continues as one edge.
Triangles MakeRing() {
  const Triangles square = MakeSquare(9, 3, 1);
  Triangles ring;
  ring.points = square.points;
  for (std::size_t k = 0; k < square.corners.size(); ++k) {
    const auto& [a, b, c] = square.corners[k];
    // The triangle in the middle of the list belongs to the tile in the middle, so its group is
    // left out. The points were copied as a whole, which keeps the indices of the other triangles
    // valid.
    if (square.groups[k] != square.groups[square.groups.size() / 2]) ring.AddTriangle(a, b, c, square.groups[k]);
  }
  return ring;
}

}  // namespace

TEST_F(LinearExtrusion, ShellsBecomeVolumes) {
  for (const bool isTurned : {false, true}) {
    ZEOBody* sheet = MakeBody(factory, isTurned ? MakeRing().Invert() : MakeRing(), Kind::Skin);
    // The offsets may fall or rise, lie on both sides of the sheet, start at it or miss it
    // altogether. Only their difference matters for the volume.
    for (const Offsets& offsets : {Offsets{5, -5}, {0, -3}, {-2, 3}, {1, 2}}) {
      for (const ZEOMathDirection& direction : {ZEOMathDirection(0, 0, 1), ZEOMathDirection(1, 2, -3)}) {
        SCOPED_TRACE(testing::Message() << isTurned << " " << offsets[0] << " " << offsets[1] << " "
                                        << direction.GetX());
        const int nbObjects = factory->GetNbObjects();
        ZEOBody* result = Extrude(sheet, direction, offsets);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetCells(3).Size(), 1);
        // Eight tiles at either end and twelve sides over the edges of the border.
        EXPECT_EQ(result->GetCells(2).Size(), 8 + 8 + 12);
        // The tiles cover 81 - 9 = 72. A slanting direction gives less height: (1, 2, -3) has z =
        // -3 / sqrt(14) as a unit vector, so the offsets {1, 2} give about 72 * 0.80 = 57.7.
        EXPECT_NEAR(GetTriangles(*result).GetVolume(),
                    72 * std::fabs(offsets[1] - offsets[0]) * std::fabs(direction.GetZ()), 1e-9);
        EXPECT_TRUE(IsReady(*result));
        // Two for each tile, one per end, and one for each edge of the border.
        EXPECT_EQ(GetItems().size(), 2 * 8 + 12);
        factory->Remove(result);
        EXPECT_EQ(factory->GetNbObjects(), nbObjects);
      }
    }
  }
}

// Where the extrusions overlap, their sides or ends coincide, so no faces cross. Still, there is no result.
TEST_F(LinearExtrusion, ShellsBesideAndAboveEachOther) {
  // A volume of 0 stands for no result. Each square gives 2 x 2 x 1 = 4, so two of them give 8. At
  // z = 0.9 the extrusions share a layer 0.1 thick, which is refused. At z = 1 the end of one only
  // touches the start of the other, which is allowed even if they are shifted.
  const struct { double x, z, volume; } cases[] = {{0, 0, 0}, {1, 0, 0}, {3, 0, 8}, {0, 0.9, 0}, {0, 1, 8}, {1, 1, 8}};
  for (const auto& [x, z, volume] : cases) {
    SCOPED_TRACE(testing::Message() << x << " " << z);
    const Triangles pair = MakeSquare(2).Append(MakeSquare(2).Move(x, 0, z));
    ZEOBody* result = Extrude(MakeBody(factory, pair, Kind::Skin), ZEOMathK, {-0.5, 0.5});
    EXPECT_NEAR(result ? GetTriangles(*result).GetVolume() : 0, volume, 1e-9);
  }
}

// Both ends contain the slit and the vertex.
TEST_F(LinearExtrusion, WhatLiesInsideAFace) {
  const FilledFace filled(factory);
  const ZEOBody* result = Extrude(filled.body, ZEOMathK, {0, 3});
  ASSERT_TRUE(result);
  // An area of 16 times a height of 3: the slit and the vertex take nothing away.
  EXPECT_NEAR(GetTriangles(*result).GetVolume(), 48, 1e-9);
  for (ZEOCell* inner : ZEOListPtrZEOCell{filled.slit, filled.lone}) {
    // The journal leads from a source cell to its images in the result, here one for each end.
    const ZEOListPtrZEOGeometry images = journal->GetLasts(*inner);
    EXPECT_EQ(images.Size(), 2);
  }
}

TEST_F(LinearExtrusion, WiresBecomeShells) {
  const struct {
    const char* name;
    Points points;
    // Only the length seen along the direction counts. The slanting wire rises by 7, but its sides
    // span just sqrt(3 * 3 + 4 * 4) = 5, so the offsets {5, -5} give an area of 50.
    double width;  // across z
    // The open wire has three edges and two free ends, 3 * 3 + 2 = 11. The closed one has three
    // edges and no free end, so 9.
    int nbItems;   // three for each edge, one for each free end
  } cases[] = {{"straight", {{0, 0, 0}, {2, 0, 0}}, 2, 5},
               {"slanting", {{0, 0, 0}, {3, 4, 7}}, 5, 5},
               {"in a plane with the direction", {{0, 0, 0}, {1, 0, 2}, {3, 0, 0}}, 3, 8},
               {"open", {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {0, 3, 1}}, 7, 11},
               {"closed", {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 0, 0}}, 12, 9}};
  for (const auto& test : cases) {
    for (const bool isTurned : {false, true}) {
      for (const Offsets& offsets : {Offsets{5, -5}, {0, 2}}) {
        SCOPED_TRACE(testing::Message() << test.name << isTurned << offsets[0]);
        ZEOBody* wire = MakeWire(factory, test.points);
        // Area, faces and journal have to stay the same when the wire runs backwards.
        if (isTurned) static_cast<ZEOWire*>(wire->GetDomain(1))->Invert();
        ZEOBody* result = Extrude(wire, ZEOMathK, offsets);
        ASSERT_TRUE(result);
        EXPECT_NEAR(GetTriangles(*result).GetArea(), test.width * std::fabs(offsets[1] - offsets[0]), 1e-9);
        EXPECT_EQ(result->GetNbDomains(), 1);
        // One face for each edge. This also holds for the closed wire, because its first point is
        // repeated at the end.
        EXPECT_EQ(result->GetCells(2).Size(), static_cast<int>(test.points.size()) - 1);
        EXPECT_TRUE(IsReady(*result));
        EXPECT_EQ(GetItems().size(), test.nbItems);
        for (const ZEOCell* face : result->GetCells(2)) {  // it runs through the edge from which it comes
          const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*face);
          ASSERT_EQ(sources.Size(), 1);
          ZEOMathBox ofFace, ofEdge;
          face->GetBoundingBox(ofFace);
          static_cast<ZEOCell*>(sources[1])->GetBoundingBox(ofEdge);
          // The offsets used here include 0, so the box of the face has to contain that of its
          // edge. The boxes can be flat, hence the tolerance.
          EXPECT_TRUE(wire->IsHolding(static_cast<ZEOCell&>(*sources[1])) && ofFace.IsContaining(ofEdge, 2e-3));
        }
      }
    }
  }
}

// The border of an offset surface may still have tangents that lead away from a short steep bar.
TEST_F(LinearExtrusion, TangentsThatLeaveTheirBarsDoNotTurnNormals) {
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {0.1, 0, 1}});
  auto* edge = ZEOKVXCast<ZEOEdge>(wire->GetCells(1)[1]);
  // Both tangents now point along x, while the bar climbs steeply along z. The direction (1, 0, 1)
  // lies between the two, so a normal computed from a tangent would point the opposite way to one
  // computed from the bar.
  edge->SetGeometry(ZEOGeoPolyFactory::GetPolyFactory(factory.Get())
                        ->CreateCurve(*edge->GetPolyCurve()->GetPolyCurve(), ZEOMathI, ZEOMathI));
  ZEOBody* result = Extrude(wire, ZEOMathDirection(1, 0, 1), {0, 1});
  ASSERT_TRUE(result);
  // The part of the bar across the direction is |0.1 - 1| / sqrt(2), and the height is 1.
  EXPECT_NEAR(GetTriangles(*result).GetArea(), 0.9 / std::numbers::sqrt2, 1e-9);
  EXPECT_TRUE(IsReady(*result));
}

TEST_F(LinearExtrusion, VerticesBecomeEdges) {
  ZEOBody* result = Extrude(MakeLoneVertices(factory, {{1, 2, 3}, {4, 5, 6}}), ZEOMathI, {-1, 2});
  ASSERT_TRUE(result);
  for (const ZEOCell* edge : result->GetCells(1)) EXPECT_NEAR(static_cast<const ZEOEdge*>(edge)->GetLength(), 3, 1e-9);
  EXPECT_EQ(result->GetNbDomains(), 2);
  // Three for each of the two vertices.
  EXPECT_EQ(GetItems().size(), 6);
}

// The disc comes from an exact solid. Its border is an arc, so the side over it is a cylinder.
TEST_F(LinearExtrusion, ArcsGiveCylinders) {
  ZEOBody* exact = GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 3}, {2, 0, 0}));
  ZEOBody* solid = Run(ZEOCreateConverterToPolyhedralBody(factory.Get(), NewTopData(), exact));
  for (ZEOCell* face : solid->GetCells(2)) {
    // Skips the round side of the solid, so only its flat ends are extruded.
    if (!ZEOKVXCast<ZEOPlane>(static_cast<ZEOFace*>(face)->GetPolySurface()->GetReferenceSurface())) continue;
    ZEOBody* disc = Run(ZEOCreatePolyExtractCellsTopOper(factory.Get(), NewTopData(), solid, {face}, 1));
    ZEOBody* result = Extrude(disc, ZEOMathK, {-1, 4});
    ASSERT_TRUE(result);
    // The disc is bounded by bars, so its area is below that of a true circle. The volume is
    // therefore compared with the area of the disc itself.
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), 5 * GetTriangles(*disc).GetArea(), 1e-9);
    int nbCylinders = 0;
    for (ZEOCell* side : result->GetCells(2)) {
      // Starts at 0, a value that the check below rejects, so the call must have set it to 1 or
      // -1.
      short orientation = 0;
      ZEOSurface* surface = static_cast<ZEOFace*>(side)->GetPolySurface()->GetReferenceSurface(&orientation);
      ZEOSurLimits limits;
      if (!ZEOKVXCast<ZEOCylinder>(surface) || surface->GetLimits(limits) < 0) continue;
      ++nbCylinders;
      EXPECT_EQ(std::abs(orientation), 1);
      // On a cylinder v runs along the axis, so its range is the height from -1 to 4.
      EXPECT_NEAR(limits.vmax - limits.vmin, 5, 1e-9);
    }
    EXPECT_EQ(nbCylinders, disc->GetCells(1).Size());
  }
}

TEST_F(LinearExtrusion, WhatCannotBeExtruded) {
  const char *cells = "QDPolyInPolyBodyLinearExtrusion_ERR_9208",
             *values = "QDPolyInPolyLinearExtrusionInvalidValues_ERR_9235";
  const Triangles square = MakeSquare(2, 2, 1);
  // Seen along z, the second edge leads back from x = 2 to 1 over the first one. Their sides would
  // overlap in the plane y = 0.
  ZEOBody* hook = MakeWire(factory, {{0, 0, 0}, {2, 0, 0}, {1, 0, 1}});
  // Extruded along z this wire has nothing wrong with it, so in the first four cases only the
  // offsets can be the reason for the error.
  ZEOBody* twoWires = MakeWire(factory, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}});
  const struct {
    const char* name;
    ZEOBody* body;
    ZEOMathDirection direction;
    Offsets offsets;
    // The direction (1, 5, 0) below is parallel to no edge of the closed wire but lies in its
    // plane, so the sides would cover each other. In the last case the final edge crosses the
    // first at (1, 0), and the error has a different id.
    const char* error;
  } cases[] = {
      {"no height", twoWires, ZEOMathK, {2, 2.0005}, values},
      {"no offsets", twoWires, ZEOMathK, {0, 0}, values},
      {"no number", twoWires, ZEOMathK, {0, std::nan("")}, values},
      {"out of the model", twoWires, ZEOMathK, {0, 1e9}, values},
      {"solid", MakeBody(factory, MakeCube(2)), ZEOMathK, {0, 1}, cells},
      {"closed shell", MakeBody(factory, MakeCube(2), Kind::Skin), ZEOMathK, {0, 1}, cells},
      {"sheet along itself", MakeBody(factory, square, Kind::Skin), ZEOMathI, {0, 1}, cells},
      {"wire along itself", twoWires, ZEOMathI, {0, 1}, cells},
      {"closed wire along its plane",
       MakeWire(factory, {{0, 0, 0}, {2, 0, 0}, {1, 1, 0}, {0, 0, 0}}),
       ZEOMathDirection(1, 5, 0),
       {0, 1},
       cells},
      {"wire that turns back", hook, ZEOMathK, {0, 1}, cells},
      {"wire that crosses itself",
       MakeWire(factory, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {1, 2, 0}, {1, -1, 0}}),
       ZEOMathK,
       {0, 1},
       "TopOpInShellFromClosedWireOperator_ERR_6880"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // The bodies of the cases already exist, so the count shows whether a failed run leaves
    // anything behind.
    const int nbObjects = factory->GetNbObjects();
    EXPECT_FALSE(Extrude(test.body, test.direction, test.offsets));
    EXPECT_EQ(GetErrorId(), test.error);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}
