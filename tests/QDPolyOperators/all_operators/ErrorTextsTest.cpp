// The texts that users read after ordinary mistakes. Add a row for each new mistake.

#include <functional>
#include <numbers>

#include "AllPublicHeaders.h"
#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyOperators/orm/Models.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

// Short ways to make input for the table below. The bodies belong to the fixture's factory, so the
// operators can use them after the lambdas have returned.
class ErrorTexts : public OperatorTest {
 protected:
  ZEOBody* Solid(const Triangles& mesh) { return MakeBody(factory, mesh); }
  ZEOBody* Skin(const Triangles& mesh) { return MakeBody(factory, mesh, Kind::Skin); }
  // Makes one body of several wires, which may lie apart. It runs a join of its own for this,
  // before the operator under test.
  ZEOBody* Wires(const std::vector<std::vector<ZEOMathPoint>>& lines) {
    ZEOListPtrZEOBody wires;
    for (const auto& line : lines) wires.Append(MakeWire(factory, line));
    return Run(ZEOCreatePolyBodyJoinWiresTopOper(factory.Get(), nullptr, wires));
  }
  // Pads or cuts a square of 4 on the lower one of two plates, 10 x 10: by a length, or if that is 0, up to the next
  // plate.
  ZEOQDPolyTopOperator* PadOrPocket(ZEODynBooleanType type, double x, double length) {
    // The lower plate fills z from -1 to 0 and the upper one from 5 to 6, both in one body. The
    // square covers x to x + 4, so with x = 8 it hangs 2 over the rim at 10, and with x = 20 it
    // misses the plates.
    ZEOBody* plates = Solid(MakeBox({0, 0, -1}, {10, 10, 0}).Append(MakeBox({0, 0, 5}, {10, 10, 6})));
    ZEOBody* const targets[2] = {};
    auto* oper = ZEOCreatePolyPadPocketTopOper(factory.Get(), nullptr, plates, Skin(MakeSquare(4).Move(x, 3, 0)),
                                               targets, ZEOMathK);
    oper->SetBooleanType(type);
    length > 0 ? oper->SetLimitToOffsetValue(1, length, 0) : oper->SetLimitToNextAlongAxis(1, 0);
    return oper;
  }

  // Makes a wall across x, 18 high.
  static Triangles MakeWall(double x, double from, double to) {
    Triangles wall;
    // The first pair sets the type for the braces after it, a double and an int. The product with
    // 1.0 makes z a double, because braces don't allow an int variable to narrow.
    for (const auto& [y, z] : {std::pair(from, -9), {to, -9}, {to, 9}, {from, 9}}) wall.AddPoint({x, y, z * 1.0});
    wall.AddQuad(0, 1, 2, 3, 1);
    return wall;
  }
  // Makes a frame, 20 x 20, around a hole of 4 x 4.
  static Triangles MakeFrame() {
    Triangles frame;
    for (const double half : {10.0, 2.0}) {
      // The outer corners get the numbers 0 to 3 and the inner ones 4 to 7, both in the same turn,
      // so each inner corner is its outer one plus 4.
      for (const auto& [x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}}) frame.AddPoint({half * x, half * y, 0});
    }
    for (int k = 0; k < 4; ++k) frame.AddQuad(k, (k + 1) % 4, 4 + (k + 1) % 4, 4 + k, 1);
    // The remainders close the ring: for k = 3 the quadrangle is 3, 0, 4, 7. All four share the
    // group 1.
    return frame;
  }
};

TEST_F(ErrorTexts, TellTheReason) {
  ZEOGeoFactory* const made = factory.Get();
  const std::vector<ZEOMathPoint> square{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};
  // Each row builds its operator only when the loop calls it. The text is compared as a whole, and
  // showsCells tells whether the error must also point at cells of the input.
  const struct {
    const char* mistake;
    std::function<ZEOQDPolyTopOperator*()> create;
    const char* text;
    bool showsCells = false;
  } cases[] = {
      {"an edge swept along itself",
       [&] {
         ZEOBody* edge = MakeWire(factory, {{0, 0, 0}, {0, 0, 5}});
         auto* sweep = ZEOCreatePolySweepDraftTopOper(made, nullptr, edge, ZEOMathDirection(ZEOMathK));
         // The edge stands along z, and an angle of pi keeps the profile on that same line, so the
         // strip would have no width.
         sweep->SetGlobalProfile({std::numbers::pi}, {3});
         return sweep;
       },
       "The profile is parallel to the direction."},
      {"a strip along the walls of a room, wider than the gap in its corner",
       [&] {
         ZEOBody* walls = MakeWire(factory, {{9, 1, 0}, {9, 6, 0}, {0, 6, 0}, {0, 0, 0}, {8, 0, 0}});
         auto* sweep = ZEOCreatePolySweepDraftTopOper(made, nullptr, walls, ZEOMathDirection(ZEOMathK));
         // A right angle lays the strip flat, 1.5 wide towards the inside. The strips at x = 9 and
         // y = 0 then share the square from x = 7.5 to 8 and y = 1 to 1.5, beside the gap.
         sweep->SetGlobalProfile({std::numbers::pi / 2}, {1.5});
         return sweep;
       },
       "Sweep with draft failed: The ribbon intersects itself."},
      {"a slope along a spiral, wider than the way between its turns",
       [&] {
         ZEOBody* spiral = MakeWire(factory, {{0, 4, 0}, {0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {1, 2, 0}, {1, 1, 0}});
         auto* sweep = ZEOCreatePolySweepDraftTopOper(made, nullptr, spiral, ZEOMathDirection(ZEOMathK));
         // At this angle, a length of 1.5 * sqrt(2) goes 1.5 aside and 1.5 in height. The slopes
         // from the edges at y = 0 and y = 2 lean towards each other and would meet at y = 1,
         // after going only 1 aside.
         sweep->SetGlobalProfile({3 * std::numbers::pi / 4}, {1.5 * std::numbers::sqrt2});
         return sweep;
       },
       "Sweep with draft failed: The ribbon intersects itself."},
      {"a hip roof up to its ridge",
       [&] {
         auto* sweep =
             ZEOCreatePolySweepDraftTopOper(made, nullptr, MakeWire(factory, square), ZEOMathDirection(ZEOMathK));
         // The slope goes 5 aside. The sides of the square are 10 apart, so opposite ones meet in
         // the middle and no wire is left at the upper end.
         sweep->SetGlobalProfile({3 * std::numbers::pi / 4}, {5 * std::numbers::sqrt2});
         return sweep;
       },
       "Sweep with draft failed: The offset value gives no result. The wire can't be moved aside that far."},
      {"a slope that should be a volume",
       [&] {
         auto* sweep =
             ZEOCreatePolySweepDraftTopOper(made, nullptr, MakeWire(factory, square), ZEOMathDirection(ZEOMathK));
         sweep->SetGlobalProfile({3 * std::numbers::pi / 4}, {1});
         // A profile of one straight piece and the line back to its start enclose no area, so
         // there is nothing to make solid.
         sweep->EnableVolumeClosure();
         return sweep;
       },
       "The profile encloses nothing."},
      {"a volume whose profile runs on in a line",
       [&] {
         auto* sweep =
             ZEOCreatePolySweepDraftTopOper(made, nullptr, MakeWire(factory, square), ZEOMathDirection(ZEOMathK));
         // Two pieces at the same angle form one line of length 2, which encloses as little as the
         // single piece above. This row expects the message of the sweep itself, and cells with
         // it.
         sweep->SetGlobalProfile({3 * std::numbers::pi / 4, 3 * std::numbers::pi / 4}, {1, 1});
         sweep->EnableVolumeClosure();
         return sweep;
       },
       "Sweep with draft failed: The operation cannot treat this input. The profile is invalid.", true},
      {"a layer through a dot that no sketch has",
       [&] {
         auto* pad = ZEOCreatePolySweepPadPartitionTopOper(made, nullptr, Skin(MakeSquare(4)), ZEOMathK);
         pad->SetTranslationValues({0, 5});
         // The layer refers to dot 1, but no sketch is set on this operator.
         pad->AddLayerProfile(1, {1}, 2, nullptr);
         return pad;
       },
       "The profile is invalid."},
      {"a layer on a bottle, which slides along its walls",
       [&] {
         Triangles bottle = MakeFrame();
         // The bottom corners lie 5 below the outer corners 0 to 3 and get the numbers 8 to 11,
         // after the eight of the frame.
         for (int k = 0; k < 4; ++k) bottle.AddPoint(bottle.points[k] - 5 * ZEOMathK);
         // The walls stand along the direction of the pad, so a layer that moves by 1 stays in
         // their planes instead of leaving them.
         for (int k = 0; k < 4; ++k) bottle.AddQuad(8 + k, 8 + (k + 1) % 4, (k + 1) % 4, k, 2 + k);
         // The reverse order turns the bottom outwards, away from the inside of the bottle.
         bottle.AddQuad(11, 10, 9, 8, 6);
         auto* pad = ZEOCreatePolySweepPadPartitionTopOper(made, nullptr, Skin(bottle), ZEOMathK);
         pad->SetTranslationValues({0, 1});
         pad->AddLayerProfile(1, {}, 2, nullptr);
         return pad;
       },
       "The ribbon intersects itself."},
      {"a layer around a tube, which has no area along the direction",
       [&] {
         support::Triangles tube;
         for (const double z : {0.0, 2.0}) {
           for (const auto& [x, y] : {std::pair(0.0, 0.0), {2.0, 0.0}, {2.0, 2.0}, {0.0, 2.0}})
             tube.AddPoint({x, y, z});
         }
         // Just the four upright sides are added, without floor or lid. Seen along z, the tube is
         // therefore a line around an empty square.
         for (int k = 0; k < 4; ++k) tube.AddQuad(k, (k + 1) % 4, 4 + (k + 1) % 4, 4 + k, k);
         auto* pad = ZEOCreatePolySweepPadPartitionTopOper(made, nullptr, Skin(tube), ZEOMathK);
         pad->SetTranslationValues({0, 1});
         // Both dots that the layer names exist here, unlike in the row about the absent sketch,
         // so the shape of the tube is what gets refused.
         pad->SetGlobalSketch({{0.2, 0}, {0.2, 1}});
         pad->AddLayerProfile(1, {1, 2}, 2, nullptr);
         return pad;
       },
       "The profile is parallel to the direction.", true},
      {"panels between wires that end on each other without a common vertex",
       [&] {
         // The dividing wire ends at (10, 0) and (10, 10), in the middle of the long sides. These
         // have vertices only at x = 0 and x = 20, so the wires touch without being connected.
         ZEOBody* net = Wires({{{0, 0, 0}, {20, 0, 0}, {20, 10, 0}, {0, 10, 0}, {0, 0, 0}}, {{10, 0, 0}, {10, 10, 0}}});
         return ZEOCreatePolyPlanarPartitionTopOper(made, nullptr, net, ZEOMathPlane());
       },
       "The wires cross.", true},
      {"a sheet in an outline that crosses itself",
       [&] {
         // The two diagonals of this outline cross at (4.5, 4.5), where it has no vertex.
         return ZEOCreatePolyShellFromClosedWireTopOper(
             made, nullptr, *MakeWire(factory, {{0, 0, 0}, {9, 9, 0}, {9, 0, 0}, {0, 9, 0}, {0, 0, 0}}),
             *made->CreatePlane(ZEOMathPlane()));
       },
       "The wires cross.", true},
      {"a sheet inside an outline that runs there and back",
       [&] {
         // Both edges are run through twice, once in each direction, so the outline is closed but
         // encloses nothing.
         ZEOBody* outline = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {4, 0, 0}, {0, 0, 0}});
         auto* sheet =
             ZEOCreatePolyShellFromClosedWireTopOper(made, nullptr, *outline, *made->CreatePlane(ZEOMathPlane()));
         // With this mode the text is the same as in the row above, but no cells are expected.
         sheet->SetInputClashMode(2);
         return sheet;
       },
       "The wires cross."},
      {"a join of boxes that overlap",
       [&] {
         // The boxes share the cube from 5 to 10 in all directions. A join puts bodies together at
         // their sides and isn't a union, so shared matter is refused.
         return ZEOCreatePolyBodyJoinTopOper(
             made, nullptr, {Solid(MakeBox({0, 0, 0}, {10, 10, 10})), Solid(MakeBox({5, 5, 5}, {15, 15, 15}))});
       },
       "Join failed: The bodies shown do not fit together.", true},
      {"the same with flush sides",
       [&] {
         // The boxes share the half from x = 5 to 10, and four sides of each are flush with the
         // other's. Overlapping in planes must give the same message as crossing sides do.
         return ZEOCreatePolyBodyJoinTopOper(
             made, nullptr, {Solid(MakeBox({0, 0, 0}, {10, 10, 10})), Solid(MakeBox({5, 0, 0}, {15, 10, 10}))});
       },
       "Join failed: The bodies shown do not fit together.", true},
      {"a solid from skins in one place",
       [&] {
         // Both skins cover each other face by face, so no side of a face is clearly inside or
         // outside the solid asked for.
         auto* join = ZEOCreatePolyBodyJoinTopOper(made, nullptr, {Skin(MakeCube(2)), Skin(MakeCube(2))});
         join->SetVolumeCreationMode(1, 1);
         return join;
       },
       "Join failed: The bodies shown do not fit together.", true},
      {"a solid from sheets that don't close",
       [&] {
         // The sheets meet at x = 2 and form a flat strip of 4 x 2. Its border stays open, so no
         // volume can be made.
         auto* join =
             ZEOCreatePolyBodyJoinTopOper(made, nullptr, {Skin(MakeSquare(2)), Skin(MakeSquare(2).Move(2, 0, 0))});
         join->SetVolumeCreationMode(1, 1);
         return join;
       },
       "Join failed: An opening cannot be closed."},
      {"a cut that runs on into a hole",
       [&] {
         // The wall enters at the rim y = -10 and ends at y = -5 in the frame. Led on straight,
         // the cut would come out at y = -2 into the hole.
         auto* split = ZEOCreatePolySplitShellTopOper(made, nullptr, Skin(MakeFrame()), Skin(MakeWall(0, -20, -5)), 1);
         split->SetExtrapolationMode(1);
         return split;
       },
       "The cutting element ends inside the body. Extend it."},
      {"plates at different heights, united",
       [&] {
         // An operation in a plane needs both sheets in one plane, and these are 1 apart.
         return ZEOCreatePolyPlanarBooleanTopOper(made, nullptr, Skin(MakeSquare(4)),
                                                  Skin(MakeSquare(4).Move(0, 0, 1)));
       },
       "An input body is invalid.", true},
      {"a shadow on a floor with borders",
       [&] {
         auto* silhouette = ZEOCreatePolySilhouetteTopOper(made, nullptr, Solid(MakeCube(2)));
         // The floor is much larger than the cube, 40 against 2, so its size isn't the matter. The
         // rows below pass an unbounded plane as the screen instead.
         silhouette->SetProjectionScreenForShadows(Skin(MakeSquare(40).Move(-20, -20, -5)), 1);
         return silhouette;
       },
       "An input body is invalid.", true},
      {"a shadow of a sheet along the light",
       [&] {
         // The wall lies in the plane x = 0, upright on the floor. Along z its shadow would be a
         // line without area.
         auto* silhouette = ZEOCreatePolySilhouetteTopOper(made, nullptr, Skin(MakeWall(0, -5, 5)));
         silhouette->SetProjectionScreenForShadows(ZEOMathPlane({0, 0, -20}, ZEOMathK), 1);
         return silhouette;
       },
       "The profile is parallel to the direction."},
      {"a shadow from a light that stands below the body",
       [&] {
         auto* silhouette = ZEOCreatePolySilhouetteTopOper(made, nullptr, Solid(MakeCube(2)));
         silhouette->SetProjectionScreenForShadows(ZEOMathPlane({0, 0, -20}, ZEOMathK), 1);
         // The light is at z = -5, between the floor at -20 and the underside of the cube at -1.
         // Its rays through the cube lead upwards, away from the floor.
         silhouette->SetViewPoint({0, 0, -5});
         return silhouette;
       },
       "The elements do not meet."},
      {"parting lines inside a sheet that is seen from one side",
       [&] {
         // The sheet is flat and faces the direction with one side throughout, so nowhere inside
         // does it change from seen to hidden.
         auto* parting = ZEOCreatePolyPartingLineTopOper(made, nullptr, Skin(MakeSquare(4)), ZEOMathK, 0);
         parting->EnableWireMode(1, 0);
         return parting;
       },
       "No parting line was found."},
      {"a wire to be unfolded that lies beside the shell",
       [&] {
         ZEOBody* shell = MakeExactBody(factory, MakeSquare(4), Kind::Skin);
         const ZEOListPtrZEOFace faces{static_cast<ZEOFace*>(shell->GetCells(2)[1])};
         // The shell is unfolded onto itself and its face is mapped to itself, so the place of the
         // wire is all that can fail: x = 9, where the sheet ends at 4.
         auto* unfold =
             ZEOCreatePolyUnfoldWireTopOper(made, nullptr, MakeWire(factory, {{9, 0, 0}, {9, 3, 0}}), shell, shell);
         unfold->SetUnfoldMappingOfFaces(faces, faces, nullptr);
         return unfold;
       },
       "The elements do not meet."},
      {"a wall that only touches the sheet",
       [&] { return ZEOCreatePolySplitShellTopOper(made, nullptr, Skin(MakeSquare(4)), Skin(MakeWall(4, -9, 9)), 1); },
       "The elements do not cut each other."},
      {"a wall across one side of a frame",
       [&] { return ZEOCreatePolySplitShellTopOper(made, nullptr, Skin(MakeFrame()), Skin(MakeWall(0, -20, 0)), 1); },
       "The body is not cut through."},
      {"a box clipped by a wall that ends inside it",
       [&] { return ZEOCreatePolyClippingTopOper(made, nullptr, 1, Solid(MakeCube(4)), Skin(MakeWall(0, -9, 0))); },
       "The body is not cut through."},
      {"shells of boxes that touch along an edge, trimmed",
       [&] {
         // The boxes share just the edge at x = 2, y = 2, a line of length 2. Neither skin passes
         // through the other, so there is nothing to trim.
         return ZEOCreatePolyTrimShellsTopOper(made, nullptr, Skin(MakeBox({0, 0, 0}, {2, 2, 2})),
                                               Skin(MakeBox({2, 2, 0}, {3, 3, 2})), 1, 1);
       },
       "The elements do not cut each other."},
      {"walls that cross, extruded",
       [&] {
         ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {2, 4, 0}, {2, -4, 0}});
         const double offsets[2] = {0, 3};
         return ZEOCreatePolyLinearExtrusionTopOper(made, nullptr, wire, ZEOMathDirection(ZEOMathK), offsets);
       },
       "The wires cross."},
      {"a point beside the shell on which it should move",
       [&] {
         // The point is 5 beyond the border at x = 4, so it has no place on the shell from which
         // to start.
         return ZEOCreatePolyOffsetVtxOnShellTopOper(made, nullptr, MakeLoneVertices(factory, {{9, 1, 0}}),
                                                     Skin(MakeSquare(4)), 1, ZEOMathI);
       },
       "The elements do not meet."},
      {"a point moved over the border of its shell",
       [&] {
         // The point starts on the shell, but from x = 1 it has just 3 to go until the border at
         // 4, not 9.
         return ZEOCreatePolyOffsetVtxOnShellTopOper(made, nullptr, MakeLoneVertices(factory, {{1, 1, 0}}),
                                                     Skin(MakeSquare(4)), 9, ZEOMathI);
       },
       "The offset value gives no result."},
      {"a wire made longer on a shell on which it wasn't laid down",
       [&] {
         // The wire runs inside the sheet from x = 1 to 3, but lying in the same place isn't
         // enough. It would need a link to the shell, which this row leaves out on purpose.
         ZEOBody* wire = MakeWire(factory, {{1, 1, 0}, {3, 1, 0}});
         return ZEOCreatePolyExtrapolWireOnShellTopOper(made, nullptr, wire, Skin(MakeSquare(4)),
                                                        {wire->GetCells(0)[1]}, wire->GetDomains());
       },
       "The elements do not meet."},
      {"the same on a skin without a border",
       [&] {
         ZEOBody* wire = MakeWire(factory, {{-1, 0, 1}, {1, 0, 1}});
         ZEOBody* skin = Skin(MakeCube(2));
         // This is run for the wire, which is passed on below, and the returned body isn't used.
         // The wire crosses the top of the cube, whose skin is closed and has no border.
         Run(ZEOCreatePolyLayDownTopOper(made, nullptr, wire, skin));
         return ZEOCreatePolyExtrapolWireOnShellTopOper(made, nullptr, wire, skin, {wire->GetCells(0)[1]},
                                                        wire->GetDomains());
       },
       "The elements do not meet."},
      {"a parallel beside its support",
       [&] {
         ZEOBody* wire = MakeWire(factory, {{1, 1, 0}, {3, 1, 0}});
         auto* parallel = ZEOCreatePolyDirectionalParallelTopOper(made, nullptr, wire, Skin(MakeSquare(4)), ZEOMathK);
         // The wire runs at y = 1, so a parallel at 9 would lie at y = 10 or -8. Both are off the
         // sheet, which reaches from 0 to 4.
         parallel->SetOffsetValue(9);
         return parallel;
       },
       "The offset value gives no result."},
      {"a wire beside the sheet",
       [&] {
         // The wire runs at x = 5, a distance of 1 beside the sheet, and so can't divide it.
         ZEOBody* wire = MakeWire(factory, {{5, 0, 0}, {5, 2, 0}});
         return ZEOCreatePolyDisconnectShellTopOper(made, nullptr, Skin(MakeSquare(4)), wire);
       },
       "The elements do not cut each other."},
      {"an outline moved inwards until nothing is left",
       [&] {
         auto* oper = ZEOCreatePolyPlanarParallelTopOper(made, nullptr, MakeWire(factory, square), ZEOMathPlane());
         // The outline runs counterclockwise, so its left side is the inside. The sides are 10
         // apart and would meet after 5, so 6 leaves nothing.
         oper->SetOffsetValue(6);
         oper->SetParallelSide(ZEOSideLeft);
         return oper;
       },
       "The offset value gives no result."},
      {"a parallel in a plane across the outline",
       [&] {
         // The plane has the normal J, but the outline lies across it in z = 0. Its two sides
         // along y stand upright on the plane and have no direction in it.
         auto* oper = ZEOCreatePolyPlanarParallelTopOper(made, nullptr, MakeWire(factory, square),
                                                         ZEOMathPlane({0, 0, 0}, ZEOMathJ));
         oper->SetOffsetValue(1);
         return oper;
       },
       "The profile is parallel to the direction."},
      {"a fill of two outlines",
       [&] {
         // The square ends at x = 10 and the triangle begins at x = 20. Further outlines have to
         // be given as inner wires and lie within the first.
         return ZEOCreatePolyFillWireTopOper(made, nullptr,
                                             Wires({square, {{20, 0, 0}, {30, 0, 0}, {30, 9, 0}, {20, 0, 0}}}));
       },
       "The wires do not match."},
      {"a fill of a wire that goes there and back",
       [&] {
         // The wire is closed, since it ends where it began, but it encloses no area that could be
         // filled.
         return ZEOCreatePolyFillWireTopOper(made, nullptr, MakeWire(factory, {{0, 0, 0}, {9, 0, 0}, {0, 0, 0}}));
       },
       "An input body is invalid.", true},
      {"an iso-value above all densities",
       [&] {
         // The density is 0.5 everywhere, so no surface of the value 2 can run through the model.
         const ZEORef model = MakeBlockModel(3, Filling::Hexahedra, [](const ZEOMathPoint&) { return 0.5; });
         auto* surface = ZEOCreatePolyhedralORMIsoSurface(made, nullptr, model.Get());
         surface->SetIsoValue(2);
         return surface;
       },
       "The iso-value gives no result."},
      {"a hole beside the outline",
       [&] {
         auto* fill = ZEOCreatePolyFillWireTopOper(made, nullptr, MakeWire(factory, square));
         // The inner wire begins at x = 20, outside the square, which ends at 10. It can't be the
         // border of a hole in it.
         fill->AddInnerWireBodies({MakeWire(factory, {{20, 0, 0}, {30, 0, 0}, {30, 9, 0}, {20, 0, 0}})});
         return fill;
       },
       "The wires do not match.", true},
      {"rooms between volumes", [&] { return ZEOCreatePoly3DPartitionTopOper(made, nullptr, Solid(MakeCube(2))); },
       "An input body is invalid."},
      {"closed shells that overlap, made solid",
       [&] {
         // One skin holds two closed cubes, from x = -2 to 2 and from 0 to 4. Neither has an
         // opening, but as solids they would share 2 x 4 x 4 = 32.
         Triangles both = MakeCube(4);
         both.Append(MakeCube(4).Move(2, 0, 0));
         return ZEOCreatePolyBodyCloseTopOper(made, nullptr, Skin(both));
       },
       "Closing of a body failed: The bodies shown do not fit together.", true},
      {"a lid for a bent opening",
       [&] {
         Triangles cup = MakeCube(4);
         // Ten of the cube's twelve triangles are kept, which leaves one side open.
         cup.corners.resize(10);
         // This pulls a corner of the rim out to 3, where the cube ends at 2. The four corners no
         // longer lie in one plane, so a flat lid can't fit.
         cup.points[7].SetCoord(0, 3);
         return ZEOCreatePolyBodyCloseTopOper(made, nullptr, Skin(cup));
       },
       "An opening is not planar.", true},
      {"walls that enclose no room",
       [&] { return ZEOCreatePoly3DPartitionTopOper(made, nullptr, Skin(MakeWall(0, 0, 5))); }, "No cavity was found."},
      {"panels between open wires",
       [&] {
         // A single edge has two free ends and encloses no panel.
         return ZEOCreatePolyPlanarPartitionTopOper(made, nullptr, Wires({{{0, 0, 0}, {9, 0, 0}}}), ZEOMathPlane());
       },
       "An opening cannot be closed."},
      {"the filling of an open section",
       [&] {
         // The wire has two edges and stops at (9, 9). The way back to the start isn't drawn, and
         // the operator must not add it silently.
         return ZEOCreatePolyShellFromClosedWireTopOper(
             made, nullptr, *MakeWire(factory, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}}), *made->CreatePlane(ZEOMathPlane()));
       },
       "An opening cannot be closed."},
      {"the border of a volume",
       [&] {
         // The skin of a solid is closed, so it has no border edges to return.
         return ZEOCreatePolyBoundaryTopOper(made, nullptr, Solid(MakeCube(2)), nullptr, nullptr, ZEOPropagateNone);
       },
       "An input body is invalid."},
      {"volumes trimmed like shells",
       [&] {
         // The cubes share a unit cube and their skins do cross, so the refusal is due to their
         // being volumes.
         return ZEOCreatePolyTrimShellsTopOper(made, nullptr, Solid(MakeCube(2)), Solid(MakeCube(2).Move(1, 1, 1)), 1,
                                               1);
       },
       "An input body is invalid."},
      {"a parallel to faces",
       [&] { return ZEOCreatePolyPlanarParallelTopOper(made, nullptr, Skin(MakeSquare(4)), ZEOMathPlane()); },
       "An input body is invalid."},
      {"a sheet inside another one",
       [&] { return ZEOCreatePolyRelimitBodyTopOper(made, nullptr, Skin(MakeSquare(4)), Skin(MakeWall(2, -9, 9)), 1); },
       "This combination is not available."},
      {"a volume divided by a wire",
       [&] {
         // A line can run through a volume, but can't part it in two. The kinds of the bodies
         // decide here, not where they lie.
         return ZEOCreatePolyPartitioningTopOper(made, nullptr, Solid(MakeCube(2)),
                                                 {MakeWire(factory, {{1, 1, -1}, {1, 1, 3}})});
       },
       "This combination is not available."},
      {"a volume cut by a wire",
       [&] {
         // The same pair of kinds as above, given to another operator, must lead to the same text.
         ZEOBody* wire = MakeWire(factory, {{1, 1, -1}, {1, 1, 3}});
         return ZEOCreatePolySplitVolumeTopOper(made, nullptr, Solid(MakeCube(2)), wire, ZEOSplitBothSides);
       },
       "This combination is not available."},
      {"a closed wire cut at a single place",
       [&] {
         // The upright wire meets the outline at (5, 0) alone. A ring that is cut at one place
         // stays in one piece, and it takes two cuts to part it.
         return ZEOCreatePolySplitWireTopOper(made, nullptr, MakeWire(factory, square),
                                              MakeWire(factory, {{5, 0, -1}, {5, 0, 1}}), 1);
       },
       "The elements do not cut each other."},
      {"a silhouette without a screen",
       [&] {
         auto* silhouette = ZEOCreatePolySilhouetteTopOper(made, nullptr, Solid(MakeCube(2)));
         // A direction is set, but no screen on which the silhouette could be drawn, unlike in the
         // rows about shadows.
         silhouette->SetViewDirection(ZEOMathK);
         return silhouette;
       },
       "A needed object is missing."},
      {"an upright wire laid into the floor",
       [&] {
         ZEOMathPlane floor;
         // The wire stands along the normal of the floor, so its projection shrinks to a point.
         ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {0, 0, 5}});
         return ZEOCreatePolyPlanarProjectionTopOper(made, nullptr, ZEOListPtrZEOBody{wire}, floor);
       },
       "The profile is parallel to the direction."},
      {"a parallel on a sheet that lies elsewhere",
       [&] {
         ZEOBody* wire = MakeWire(factory, {{5, 0, 0}, {5, 2, 0}});
         // No offset is set. The wire at x = 5 is off the sheet, which ends at 4, and this is
         // noticed without one.
         return ZEOCreatePolyDirectionalParallelTopOper(made, nullptr, wire, Skin(MakeSquare(4)), ZEOMathK);
       },
       "The elements do not meet."},
      {"a ribbon along a line whose profiles leave to opposite sides",
       [&] {
         auto* ribbon = ZEOCreatePolyFillSweepRibbonTopOper(made, nullptr, MakeWire(factory, {{0, 0, 0}, {4, 0, 0}}));
         // The profile at x = 0 goes up to z = 3 and the one at x = 4 goes down to z = -3, so a
         // ribbon between them would have to change sides on the way.
         for (const auto& [x, end] : {std::pair(0, 3), {4, -3}}) {
           ZEOBody* profile = MakeWire(factory, {{1.0 * x, 0, 0}, {1.0 * x, 0, 1.0 * end}});
           // The wire is domain 1 of its body, and its vertex 0 is where it was begun, on the
           // line. The ribbon takes this vertex as the place where the profile is attached.
           ribbon->AddSweepProfileBody(profile, static_cast<ZEOWire*>(profile->GetDomain(1))->GetVertex(0));
         }
         return ribbon;
       },
       "The wires do not match.", true},
      {"a border cut at a place inside the sheet",
       [&] {
         // The wire runs inside the sheet, at least 1 away from the border, and so marks no place
         // on it.
         ZEOBody* wire = MakeWire(factory, {{1, 1, 0}, {1, 2, 0}});
         return ZEOCreatePolyDisconnectShellBoundaryTopOper(made, nullptr, Skin(MakeSquare(4)), wire);
       },
       "The elements do not meet."},
      {"a border cut of a skin that has none",
       [&] {
         // The wire runs along an edge of the cube, but that edge lies between two faces. A closed
         // skin has no border to be cut.
         ZEOBody* wire = MakeWire(factory, {{-1, -1, 1}, {1, -1, 1}});
         return ZEOCreatePolyDisconnectShellBoundaryTopOper(made, nullptr, Skin(MakeCube(2)), wire);
       },
       "The elements do not meet."},
      {"a solid inside a body that also holds a sheet",
       [&] {
         ZEOBody* mixed = Solid(MakeCube(4));
         // The sheet is put into the body as a further domain, far beside the cube. So the body
         // holds a volume and a face at once, although the small cube lies well within the large
         // one.
         mixed->AddDomain(*Skin(MakeSquare(2).Move(9, 0, 0))->GetDomain(1));
         return ZEOCreatePolyRelimitBodyTopOper(made, nullptr, Solid(MakeCube(2)), mixed, 1);
       },
       "This combination is not available."},
      {"cavities between wires",
       [&] {
         // A cavity needs faces around it, and this body consists of edges alone.
         auto* cavities = ZEOCreatePolyCavityExtractTopOper(made, nullptr, {MakeWire(factory, square)});
         cavities->SetOpeningSize(1);
         return cavities;
       },
       "No cavity was found."},
      {"a pocket beside the body", [&] { return PadOrPocket(ZEOBoolRemoval, 20, 1); }, "The bodies do not intersect."},
      {"a pad beyond the rim of the next plate", [&] { return PadOrPocket(ZEOBoolUnion, 8, 0); },
       "The body is not cut through."},
      {"a pad by outlines at different heights",
       [&] {
         ZEOBody* const targets[2] = {};
         // The square lies at z = 0 and the triangle at z = 1. Both belong to one sketch, so there
         // is no common plane from which the pad could start.
         ZEOBody* sketch = Wires({square, {{2, 2, 1}, {4, 2, 1}, {4, 4, 1}, {2, 2, 1}}});
         auto* pad = ZEOCreatePolyPadPocketTopOper(made, nullptr, Solid(MakeCube(2)), sketch, targets, ZEOMathK);
         pad->SetBooleanType(ZEOBoolUnion);
         pad->SetLimitToOffsetValue(1, 5, 0);
         return pad;
       },
       "An input body is invalid.", true},
  };
  for (const auto& [mistake, create, text, showsCells] : cases) {
    SCOPED_TRACE(mistake);
    // The operator must return no body. The loop then goes on to the message even if this fails.
    EXPECT_FALSE(Run(create()));
    // The lines below read the error, so the whole test ends here if there is none.
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetNLSMessage().CStr(), text);
    int nbShown = 0;
    const auto* ofInput = dynamic_cast<const ZEOTopOpInError*>(error.Get());
    // Other kinds of errors hold no diagnoses. The empty list then leaves the count at 0, which
    // suits rows that expect no cells.
    for (const ZEOKVXDiagnosis* diagnosis : ofInput ? ofInput->GetDiagnosisList() : ZEOListPtrZEOKVXDiagnosis()) {
      ZEOListPtrZEOBody first, second;
      diagnosis->GetLocation(first, second);
      // Counts cells of the body's own dimension, such as the edges of a wire or the faces of a
      // sheet, so a body with nothing in it doesn't count as shown.
      for (const ZEOBody* body : first) nbShown += body->GetCells(body->GetDimension()).Size();
    }
    // This works both ways: a row without showsCells also fails if cells do appear.
    EXPECT_EQ(nbShown > 0, showsCells);
  }
}

}  // namespace
