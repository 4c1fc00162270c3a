// Every operator, with random options. A new one is one more entry, wherever it fits.
//
// Bodies, places and directions come from the hand, which may have turned everything: `Up` is z then. Options that
// count to the left or right are multiplied by its `Sense`, which is -1 in a mirror.

#include "Operators.h"

#include <memory>

#include "AllPublicHeaders.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/ExactBodies.h"
#include "support/Tool.h"

namespace support {

namespace {

// Expected volume for operators that only cut the first body into pieces: no matter is added or
// lost, so the other two volumes don't count.
double KeepFirst(double first, double, double) { return first; }

}  // namespace

// Each entry fills an `OperatorCase` in the order of its fields: a lambda that creates and
// configures the operator but doesn't run it, then a formula for the volume where one is known.
// Entries that skip the formula to set a later flag name their fields, which leaves `getVolume`
// null. The lambdas can take `auto*` because `create` fixes the types they are called with. All
// draws happen inside the lambda, so another hand gives the same entry other bodies and options.
// Where an option must fit a body, that body is drawn first and kept in a variable.
const std::vector<OperatorCase> Operators = {
    // ---- Matter ----
    {[](auto* factory, auto* data, Hand& hand) {
       // The overlap is part of both volumes but only once in the result: 100 and 60 with 20 in
       // common give 140.
       return ZEOCreatePolyBooleanTopOper(factory, data, ZEOBoolUnion, hand.Solid(), hand.Solid());
     },
     [](double first, double second, double common) { return first + second - common; }},
    {[](auto* factory, auto* data, Hand& hand) {
       // Only the shared part goes, however large the second body is: 100 and 60 with 20 in common
       // leave 80.
       return ZEOCreatePolyBooleanTopOper(factory, data, ZEOBoolRemoval, hand.Solid(), hand.Solid());
     },
     [](double first, double, double common) { return first - common; }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyBooleanTopOper(factory, data, ZEOBoolIntersection, hand.Exact(), hand.Solid());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
       // With 1 as the last argument, what stays of the first body is its part inside the second,
       // so the common volume alone is expected.
       return ZEOCreatePolyRelimitBodyTopOper(factory, data, hand.Solid(), hand.Solid(), 1);
     },
     [](double, double, double common) { return common; }},
    {[](auto* factory, auto* data, Hand& hand) {
      // What stays depends on the drawn option and on where the cut falls, so there is no formula
      // here. The next entry keeps both sides and can be measured.
      return ZEOCreatePolySplitVolumeTopOper(factory, data, hand.Solid(), hand.SkinOrSolid(), hand.Count(1, 2));
    }},
    {[](auto* factory, auto* data, Hand& hand) {
       // The parts on both sides together still fill the first body, even if the cutting body
       // misses it.
       return ZEOCreatePolySplitVolumeTopOper(factory, data, hand.Solid(), hand.SkinOrSolid(), ZEOSplitBothSides);
     },
     KeepFirst},
    {[](auto* factory, auto* data, Hand& hand) {
       // The skins divide the solid into cells and take nothing away. The request for information
       // about these cells is an option like any other and has to be set before the operator runs.
       auto* partitioning = ZEOCreatePolyPartitioningTopOper(factory, data, hand.Solid(), {hand.Skin(), hand.Skin()});
       partitioning->EnableResultCellsFiliationInfoRequest();
       return partitioning;
     },
     KeepFirst},
    {[](auto* factory, auto* data, Hand& hand) {
       auto* divider = ZEOCreatePolyBodyCellDividerTopOper(factory, data, *hand.Solid());
       // The step only decides how finely the body is divided, so the volume must stay the same
       // for any value drawn here.
       divider->SetStepLength(hand.Number(2, 9));
       divider->SetBBoxMode(hand.Count(1, 3));
       divider->EnableVolumeDivider();
       return divider;
     },
     KeepFirst},
    {[](auto* factory, auto* data, Hand& hand) {
       // Matter that both bodies cover counts once in the result, which gives the same formula as
       // for the union. It has to hold with and without the simplification below.
       auto* compatible = ZEOCreatePolyCompatibleTopOper(factory, data, {hand.Solid(), hand.Solid()}, nullptr);
       if (hand.Flip()) compatible->EnableVolumicSimplifMode();
       return compatible;
     },
     [](double first, double second, double common) { return first + second - common; }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* pad = ZEOCreatePolySweepPadPartitionTopOper(factory, data, hand.Sheet(), hand.Direction());
      // The last value is drawn above the fixed 1, so the three values increase with any draw.
      pad->SetTranslationValues({0, 1, hand.Number(1.5, 4)});
      pad->SetGlobalSketch({{0.2, 0}, {hand.Number(0, 1), 1}, {0.2, 2}});
      pad->AddLayerProfile(1, {1, 2}, 2, nullptr);
      pad->AddLayerProfile(2, {2, 3}, 3, nullptr);
      return pad;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // Both pointers are null: no body limits the pad. The calls below set the two limits
      // instead, 0 by an offset and 1 by an offset or by the next body along the axis.
      ZEOBody* const limits[2] = {};
      auto* pad = ZEOCreatePolyPadPocketTopOper(factory, data, hand.Solid(), hand.Outline(), limits, hand.Up());
      pad->SetLimitToOffsetValue(0, hand.Number(-3, 0), 0);
      if (hand.Flip()) {
        // The range starts at 1 while that of limit 0 ends at 0, so the two offsets are at least 1
        // apart and the pad can't become flat.
        pad->SetLimitToOffsetValue(1, hand.Number(1, 9), 0);
      } else {
        pad->SetLimitToNextAlongAxis(1, 0);
      }
      pad->SetBooleanType(hand.Count(1, 3));
      return pad;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* sculpting = ZEOCreatePolySculptingTopOper(factory, data, hand.Solid());
      sculpting->AddBodyToImprint(hand.Solid(), 1, 1, 0);
      return sculpting;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // The floor and both sets of walls below are made from this one tool, so they fit each other
      // whatever sizes are drawn.
      const Tool tool = Tool::Make(hand.Number(7, 9), hand.Number(7, 11));
      ZEOBody* block = hand.Make(MakeBox({0, 0, 0}, {10, 10, 10}));
      auto* sculpting = ZEOCreatePolySculptingTopOper(factory, data, block);
      sculpting->AddBodyToSew(*hand.Make(tool.MakeFloor(), Kind::Skin), 1, hand.Make(tool.MakeWalls(12), Kind::Skin),
                              hand.Make(tool.MakeWalls(6), Kind::Skin));
      // The matter may be the sculpted block itself, which is why the block has a name. Both
      // candidates are made before one is chosen, so the other solid is drawn in either case.
      sculpting->AddMatterBody(hand.OneOf({block, hand.Solid()}), nullptr, nullptr);
      return sculpting;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // The two sides are drawn independently, so all combinations of kept sides can come up.
      return ZEOCreatePolyVolumeByTrimTopOper(factory, data, hand.Skin(), hand.Skin(), hand.Side(), hand.Side());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* partition = ZEOCreatePoly3DPartitionTopOper(factory, data, hand.Skin());
      partition->SetVolumeFilterMode(hand.Count(0, 2));
      return partition;
    }},
    {[](auto* factory, auto* data, Hand& hand) { return ZEOCreatePolyBodyCloseTopOper(factory, data, hand.Skin()); }},
    {[](auto* factory, auto* data, Hand& hand) {
      // Between bodies at random positions, the ball that closes openings rests on points that depend on the triangles.
      const bool isOpen = hand.Flip();
      auto* cavities = ZEOCreatePolyCavityExtractTopOper(
          factory, data, isOpen ? ZEOListPtrZEOBody{hand.Housing()} : hand.Several(hand.Count(2, 3)));
      // Depends on the same flag as the bodies: the wide opening of 1.5 is only used with the
      // housing, and random bodies get 0.5 at most. Change both choices together.
      cavities->SetOpeningSize(isOpen ? 1.5 : hand.Number(0, 0.5));
      cavities->SetExteriorWrap(hand.Flip());
      return cavities;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* flow = ZEOCreatePolyCavityExtractTopOper(factory, data, {hand.Solid()});
      // The same operator as above, but with a box for the flow and a sheet that partitions it
      // instead of an opening size.
      flow->SetFlowBox(hand.Exact());
      flow->SetFlowPartition({hand.Sheet()});
      return flow;
    }},

    // ---- Shells ----
    {[](auto* factory, auto* data, Hand& hand) {
      // Only one side is kept, so the area shrinks by an unknown amount and `keepsArea` stays
      // false.
      auto* split = ZEOCreatePolySplitShellTopOper(factory, data, hand.Skin(), hand.SkinOrSolid(), hand.Side());
      split->SetExtrapolationMode(hand.Flip());
      return split;
    }},
    {.create =
         [](auto* factory, auto* data, Hand& hand) {
           // Side 0 drops neither side. The result is the first skin cut into parts with the same
           // total area, and that can be checked even though no volume is known.
           return ZEOCreatePolySplitShellTopOper(factory, data, hand.Skin(), hand.SkinOrSolid(), 0);
         },
     .keepsArea = true},
    {[](auto* factory, auto* data, Hand& hand) {
      // This operator takes the side before the bodies, unlike the split above.
      return ZEOCreatePolyClippingTopOper(factory, data, hand.Side(), hand.Skin(), hand.Solid());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* trim = ZEOCreatePolyTrimShellsTopOper(factory, data, hand.Skin(), hand.Skin(), hand.Side(), hand.Side());
      trim->SetExtrapolationMode(hand.Flip());
      return trim;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* join = ZEOCreatePolyBodyJoinTopOper(factory, data, hand.Several(hand.Count(2, 3)));
      join->SetVolumeCreationMode(hand.Flip(), 0);
      return join;
    }},
    {.create =
         [](auto* factory, auto* data, Hand& hand) {
           // The wire has to lie on the very skin that is disconnected, so the skin is drawn once
           // and used twice. Cutting along a wire removes no area.
           ZEOBody* skin = hand.Skin();
           return ZEOCreatePolyDisconnectShellTopOper(factory, data, skin, hand.WireOn(*skin));
         },
     .keepsArea = true},
    {[](auto* factory, auto* data, Hand& hand) {
      ZEOBody* sheet = hand.Sheet();
      // The point is taken on an edge of the sheet, a cell of dimension 1. A point drawn freely
      // would hardly ever lie on one.
      return ZEOCreatePolyDisconnectShellBoundaryTopOper(factory, data, sheet, hand.PointOn(*hand.OneCell(*sheet, 1)));
    }},
    {.create =
         [](auto* factory, auto* data, Hand& hand) {
           ZEOBody* sheet = hand.Sheet();
           // The edges to extend must belong to the sheet that is passed, so they are picked from
           // it and not from a new one.
           auto* longer = ZEOCreatePolySkinExtrapolationTopOper(factory, data, sheet, hand.Number(0.1, 3),
                                                                hand.Cells<ZEOEdge>(*sheet, 1));
           longer->SetBorderMode(hand.Count(1, 2));
           return longer;
         },
     .keepsJournal = false},
    {.create =
         [](auto* factory, auto* data, Hand& hand) {
           auto* offset = ZEOCreatePolyRoughOffsetTopOper(factory, data, hand.SkinOrSolid());
           // The side gives the sign and the number the size, so the offset goes either way but is
           // never smaller than 0.5.
           offset->SetOffsetValue(hand.Side() * hand.Number(0.5, 1));
           offset->SetMinimumAccuracyLevel(1);
           return offset;
         },
     .isRough = true},
    {.create =
         [](auto* factory, auto* data, Hand& hand) {
           auto* offset = ZEOCreatePolyRoughOffsetTopOper(factory, data, hand.Skin());
           // In contrast to the entry above, the offset is always positive here, and the thick
           // surface mode is what this entry adds.
           offset->SetOffsetValue(hand.Number(0.3, 1));
           offset->SetMinimumAccuracyLevel(1);
           offset->EnableThickSurfaceMode();
           return offset;
         },
     .isRough = true},
    {[](auto* factory, auto* data, Hand& hand) {
      // The offsets lie on both sides of 0: the first is 0 at most, the second 0.5 at least. The
      // extrusion is therefore between 0.5 and 10 long and never empty.
      const double offsets[] = {hand.Number(-5, 0), hand.Number(0.5, 5)};
      return ZEOCreatePolyLinearExtrusionTopOper(factory, data, hand.OneOf({hand.Wire(), hand.Skin()}),
                                                 hand.Direction(), offsets);
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      const double offsets[] = {0, hand.Number(1, 3)};
      // Only the end has a target body. The start has a null target and the offset 0.
      ZEOBody* const targets[] = {nullptr, hand.OneOf({hand.Exact(), hand.Skin()})};
      return ZEOCreatePolyLinearExtrusionUpToTopOper(factory, data, hand.Wire(), hand.Direction(), offsets, targets);
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      const auto [guide, start, end] = hand.OpenWire();
      // Drawn once, because the extrusion and the wires at both ends of the guide must follow the
      // same direction. Separate calls could give three different ones.
      const ZEOMathDirection up = hand.Direction();
      return ZEOCreatePolyAdaptiveExtrusionTopOper(factory, data, guide, up, hand.WireFrom(*start, up),
                                                   hand.WireFrom(*end, up), 1, 1);
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* sweep = ZEOCreatePolySweepDraftTopOper(factory, data, hand.Wire(), hand.Direction());
      // In a mirror, left and right change places. If 2 is drawn, a plain hand passes 2 and a
      // mirrored one -2, which is the same side of the mirrored wire.
      sweep->SetGlobalProfile({hand.Sense() * hand.Number(-3, 3), hand.Sense() * hand.Number(-3, 3)},
                              {0.2, hand.Number(0.5, 2)});
      sweep->SetRoundedMode(hand.Flip());
      return sweep;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // The closure to a volume needs a closed outline, and it is swept along the hand's `Up`, not
      // along a random direction that might lie in its plane.
      auto* sweep = ZEOCreatePolySweepDraftTopOper(factory, data, hand.Outline(), hand.Up());
      sweep->SetGlobalProfile({hand.Sense() * hand.Number(-3, 3), hand.Sense() * 3.0}, {hand.Number(0.1, 1), 1});
      sweep->EnableVolumeClosure();
      return sweep;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      const auto [guide, start, end] = hand.OpenWire();
      const ZEOMathDirection up = hand.Direction();
      auto* ribbon = ZEOCreatePolyFillSweepRibbonTopOper(factory, data, guide);
      // One rail for each end of the guide. Both start at a vertex of the guide and follow the
      // same direction.
      for (const ZEOVertex* vertex : {start, end}) {
        ZEOBody* rail = hand.WireFrom(*vertex, up);
        // Domains count from 1 here, vertices from 0. The cast isn't checked: it relies on the
        // first domain of a rail being a wire. The vertex passed is the rail's own, not the one of
        // the guide.
        ribbon->AddSweepProfileBody(rail, static_cast<ZEOWire*>(rail->GetDomain(1))->GetVertex(0));
      }
      return ribbon;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyRibbonWireWireTopOper(factory, data, hand.Wire(), hand.Wire(), hand.Side());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyFillWireTopOper(factory, data, hand.OneOf({hand.Wire(), hand.Outline()}));
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // Both outlines and the plane come from the same hand, so they still fit each other after it
      // has turned everything.
      auto* plane = factory->CreatePlane(hand.Ground());
      auto* shell = ZEOCreatePolyShellFromClosedWireTopOper(factory, data, {hand.Outline(), hand.Outline()}, *plane);
      shell->SetInputClashMode(hand.Count(0, 3));
      return shell;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* faces = ZEOCreatePolyPlanarBooleanTopOper(factory, data, hand.Plate(), hand.Plate());
      faces->SetBooleanType(hand.Count(1, 3));
      // Rarer than the simplification below: it is enabled for one of the four values from 0 to 3,
      // so most runs test the plain boolean.
      if (hand.Count(0, 3) == 0) faces->EnableDeltaMode();
      if (hand.Flip()) faces->EnableSimplificationMode();
      return faces;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyPlanarPartitionTopOper(factory, data, hand.Outline(), hand.Ground());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // The faces passed to the operator must be cells of this body, so it can't be drawn again
      // for the second argument.
      ZEOBody* body = hand.SkinOrSolid();
      return ZEOCreatePolyShellBodyTopOper(factory, data, body, hand.Cells<ZEOFace>(*body, 2), hand.Flip());
    }},

    // ---- Wires ----
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyBodyIntersectTopOper(factory, data, hand.Skin(), hand.SkinOrSolid());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      ZEOListPtrZEOBody others = hand.Several(2);
      return ZEOCreatePolyIntersectByMultiBodiesTopOper(factory, data, hand.Skin(), others);
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      ZEOBody* wire = hand.Wire();
      // Two wires drawn at random in space would hardly ever meet. The second one is therefore
      // made across an edge of the first, so that there is something to intersect.
      return ZEOCreatePolyBodyIntersectWireWireTopOper(factory, data, wire, hand.WireAcross(*hand.OneCell(*wire, 1)));
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyBodyIntersectWiresByShellTopOper(factory, data, hand.Wire(), hand.Skin());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolySplitWireTopOper(factory, data, hand.Wire(), hand.SkinOrSolid(), hand.Side());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      ZEOBody* wire = hand.Wire();
      // As in the intersection of wires, the second wire crosses an edge of the first, since wires
      // that miss each other have no point to trim at.
      return ZEOCreatePolyTrimWiresTopOper(factory, data, wire, hand.WireAcross(*hand.OneCell(*wire, 1)), hand.Side(),
                                           hand.Side());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // Both wires must lie on the plate that is passed as their support, so all three arguments
      // depend on this one draw.
      ZEOBody* plate = hand.Plate();
      return ZEOCreatePolyTrimWiresOnSupportTopOper(factory, data, hand.WireOn(*plate), hand.WireOn(*plate), plate,
                                                    hand.Side(), hand.Side());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      ZEOBody* wire = hand.Wire();
      // The wire is split at this point, which is why it is taken from one of the wire's own
      // edges.
      return ZEOCreatePolyDisconnectWireByVtx(factory, data, wire, hand.PointOn(*hand.OneCell(*wire, 1)));
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyBodyJoinWiresTopOper(factory, data, hand.Several(1));
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyBoundaryTopOper(factory, data, hand.SkinOrSolid(), nullptr, nullptr, hand.Count(0, 2));
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyPartingLineTopOper(factory, data, hand.SkinOrSolid(), hand.Direction(), 0.0);
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // The same operator as in the entry above, but seen from a point instead of along a
      // direction.
      auto* parting = ZEOCreatePolyPartingLineTopOper(factory, data, hand.SkinOrSolid(), hand.Point(), 0.0);
      parting->EnableWireMode(hand.Flip(), hand.Flip());
      if (hand.Flip()) parting->EnableSuperfaceMode();
      return parting;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* silhouette = ZEOCreatePolySilhouetteTopOper(factory, data, hand.Several(3));
      // A fixed place like this one has to go through `At`. Otherwise the screen would stay behind
      // when the hand turns the bodies.
      silhouette->SetProjectionScreenForShadows(ZEOMathPlane(hand.At({0, 0, -20}), hand.Direction()), hand.Flip());
      if (hand.Flip()) silhouette->EnableWireMode();
      return silhouette;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      ZEOMathPlane plane = hand.Plane();
      return ZEOCreatePolyPlanarProjectionTopOper(factory, data, hand.Several(1), plane);
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* projection =
          ZEOCreatePolyDirectionalProjectionTopOper(factory, data, hand.Wire(), hand.SkinOrSolid(), hand.Direction());
      projection->SetNearestMode(hand.Flip());
      projection->SetLyingOnMode(hand.Flip());
      // Without this call the projection has no limit from the test. With it, parts of the wire
      // may be too far away and an empty result is possible.
      if (hand.Flip()) projection->SetMaxDistanceValue(hand.Number(1, 9));
      return projection;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyNormalProjectionTopOper(factory, data, hand.OneOf({hand.Wire(), hand.Points()}),
                                                  hand.SkinOrSolid());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // The wire already lies on the body it is laid down on, so the two must come from the same
      // draw.
      ZEOBody* skin = hand.SkinOrSolid();
      return ZEOCreatePolyLayDownTopOper(factory, data, hand.WireOn(*skin), skin);
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // The declarators are evaluated in order, so `skin` is ready when the wire is made in it.
      // The wire then supplies the vertex and the domains for the extrapolation.
      ZEOBody *skin = hand.Skin(), *wire = hand.WireIn(*skin);
      return ZEOCreatePolyExtrapolWireOnShellTopOper(factory, data, wire, skin, {hand.OneCell(*wire, 0)},
                                                     wire->GetDomains());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      ZEOBody* flat = MakeExactBody(*factory, MakeSquare(hand.Number(5, 9)).Move(3, 3, 0), Kind::Skin);
      auto* face = hand.OneCell<ZEOFace>(*flat, 2);
      // The flat body is passed for both the folded and the unfolded side, and the mapping below
      // sends its face to itself. The outline can thus be carried over without a real flattening.
      auto* unfold = ZEOCreatePolyUnfoldWireTopOper(factory, data, hand.Outline(), flat, flat);
      unfold->SetUnfoldMappingOfFaces({face}, {face}, nullptr);
      return unfold;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      const ZEOMathPlane ground = hand.Ground();
      auto* parallel = ZEOCreatePolyPlanarParallelTopOper(factory, data, hand.Outline(), ground);
      // The sign says on which side of the outline the parallel runs, so it has to change in a
      // mirror. An offset of -3 there corresponds to 3 without it.
      parallel->SetOffsetValue(hand.Sense() * hand.Number(-3, 3));
      parallel->SetRoundedMode(hand.Flip());
      return parallel;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      ZEOBody *skin = hand.Skin(), *wire = hand.WireOn(*skin);
      auto* parallel = ZEOCreatePolyDirectionalParallelTopOper(factory, data, wire, skin, hand.Up());
      parallel->SetOffsetValue(hand.Number(-2, 2));
      parallel->SetRoundedMode(hand.Flip());
      return parallel;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* draft = ZEOCreatePolyDraftOffsetWireTopOper(factory, data, hand.Wire(), hand.Direction());
      // The angle leans to one side of the wire and is multiplied by `Sense`. The smallest size is
      // 0.1, so there is always some draft.
      draft->SetDraftAngle(hand.Sense() * hand.Number(0.1, 3));
      draft->SetOffsetValue(hand.Number(-2, 2));
      return draft;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* optimizer = ZEOCreatePolyWireOptimizerTopOper(factory, data, hand.Wire());
      optimizer->SetChordalDeviation(hand.Number(0.01, 1));
      return optimizer;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* smoother = ZEOCreatePolyWireSmootherTopOper(factory, data, hand.Wire(), 0);
      // The subdivision and the deviation are drawn separately, so fine points with a loose
      // tolerance are tried as well as the reverse.
      smoother->EnableInputSubdivision(hand.Number(0.2, 2));
      smoother->SetChordalDeviation(hand.Number(0.01, 0.5));
      smoother->EnableGeometryMapping();
      return smoother;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* reducer = ZEOCreatePolyWireBodyReducerTopOper(factory, data, hand.Outline(), 1);
      reducer->SetMinimalDistance(hand.Number(0.1, 2), hand.Flip());
      return reducer;
    }},

    // ---- Points ----
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyBodyExtremumTopOper(factory, data, hand.Body(), hand.Count(0, 1), hand.Direction(),
                                              hand.Point());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      ZEOBody* skin = hand.Skin();
      // A cell of dimension 2 is a face, so the point starts on the skin along which it is moved.
      ZEOBody* point = hand.PointOn(*hand.OneCell(*skin, 2));
      auto* offset =
          ZEOCreatePolyOffsetVtxOnShellTopOper(factory, data, point, skin, hand.Number(0.1, 3), hand.Direction());
      offset->SetLayDown(hand.Flip());
      return offset;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // The cast relies on the first domain of the hand's wire being a wire. The operator gets
      // this domain and one of its own vertices, not the body.
      auto* wire = static_cast<ZEOWire*>(hand.Wire()->GetDomain(1));
      // The length is relative, so 0 to 1 suits a wire of any size. An absolute length would have
      // to be fitted to the drawn wire.
      return ZEOCreatePolyOffsetVtxOnWireTopOper(factory, data, wire, wire->GetVertex(0), hand.Number(0, 1),
                                                 ZEOLengthRelative);
    }},

    // ---- Any bodies ----
    {[](auto* factory, auto* data, Hand& hand) {
      // The cells to extract, edges for 1 and faces for 2, must belong to the body that is passed.
      ZEOBody* body = hand.Body();
      return ZEOCreatePolyExtractCellsTopOper(factory, data, body, hand.Cells(*body, hand.Count(1, 2)), hand.Flip());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* clash = ZEOCreatePolyClashTopOper(factory, data, *hand.Body(), *hand.Body());
      clash->SetOnlyDiagnosticRequired(hand.Flip());
      return clash;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* enclosure = ZEOCreatePolyBodyEnclosureTopOper(factory, data, {hand.Body(), hand.Exact()});
      enclosure->SetPrimitiveType(hand.Count(0, 3));
      return enclosure;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* decimator = ZEOCreatePolyBodyDecimateTopOper(factory, data, hand.Body());
      decimator->SetChordalDeviation(hand.Number(0.01, 0.5));
      return decimator;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      // Sound bodies are tried as well as flawed ones, because the operator has to cope with input
      // that needs no repair.
      return ZEOCreatePolyBodyCheckerCleanerTopOper(factory, data, hand.OneOf({hand.Body(), hand.Flawed()}));
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreateConverterPolyToExactBody(factory, data, hand.Body());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreateConverterToPolyhedralBody(factory, data, hand.Exact());
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      return ZEOCreatePolyGeoTessBodyTopOper(factory, data, hand.Exact(), nullptr);
    }},

    // ---- Density fields ----
    {[](auto* factory, auto* data, Hand& hand) {
      auto* surface = ZEOCreatePolyhedralORMIsoSurface(factory, data, hand.Solids().Get());
      // Stays away from 0 and 1, where the surface could vanish or fall on the border of the
      // field.
      surface->SetIsoValue(hand.Number(0.1, 0.9));
      surface->SetVolumePartitionMode(hand.Flip());
      if (hand.Flip()) surface->SetMergeOfIsoNodes(0);
      return surface;
    }},
    {[](auto* factory, auto* data, Hand& hand) {
      auto* curves = ZEOCreatePolyhedralORMIsoCurves(factory, data, hand.Plates().Get());
      // The ranges don't overlap, so the two values are always different and in rising order.
      curves->SetIsoValues({hand.Number(0.1, 0.4), hand.Number(0.5, 0.9)});
      return curves;
    }},
    {[](auto* factory, auto*, Hand& hand) {
      // This entry and the measures below pass null instead of the data, hence the unnamed
      // parameter.
      return ZEOCreatePolyhedralORMModelEditor(factory, nullptr, hand.Solids().Get(), hand.Flip());
    }},
    {[](auto* factory, auto*, Hand& hand) {
      return ZEOCreatePolyhedralORMAnalyzer(factory, nullptr, hand.Solids().Get());
    }},

    // ---- Measures ----
    {[](auto* factory, auto*, Hand& hand) { return ZEOCreateQDPolyBodyChecker(factory, nullptr, hand.Body()); }},
    {[](auto* factory, auto*, Hand& hand) {
      return ZEOCreatePolyMassProperties3DGeoOper(factory, nullptr, hand.Body());
    }},
    {[](auto* factory, auto*, Hand& hand) {
      auto* distance = ZEOCreateQDPolyDistanceBodyBodyOp(factory, nullptr, hand.Body(), hand.Body());
      // Either kind of distance may be drawn, but the mode below is fixed.
      distance->SetDistanceType(hand.OneOf({ZEODistanceMinimum, ZEODistanceMaximum}));
      distance->SetDistanceMode(ZEODistanceGeneral);
      return distance;
    }},
    {[](auto* factory, auto*, Hand& hand) { return ZEOCreateAdvancedBoundingBoxOper(factory, nullptr, hand.Body()); }},
    {[](auto* factory, auto*, Hand& hand) {
      return ZEOCreateAdvancedBoundingBoxWireOper(factory, nullptr, hand.Wire());
    }},
    {[](auto* factory, auto*, Hand& hand) {
      // This operator is created without a body. It gets its input only from the calls below, so
      // they have to come before it runs.
      auto* tessellation = ZEOCreatePolyMultiBodyTessOper(factory, nullptr);
      tessellation->AddTopology(*hand.Exact());
      tessellation->AddTopology(*hand.Exact());
      return tessellation;
    }},
};

// Creates each operator once, without running it, to learn its type and its identifier. Call it
// only after the globals of this file are initialized: from the initializer of a global elsewhere,
// `Operators` might still be empty.
std::vector<Maker> FindMakers() {
  std::vector<Maker> makers;
  for (const OperatorCase& tried : Operators) {
    // New for each entry, so no operator sees the bodies of another. The order of these locals
    // matters too: the operator is declared last and destroyed first, while the factory, the data
    // and the hand still exist.
    const Factory factory;
    ZEOTopData data;
    Hand hand(factory, 1);
    const std::unique_ptr<ZEOKVXOperator> oper(tried.create(factory.Get(), &data, hand));
    // Leaves out operators of other types, which have no resulting body to test.
    if (!dynamic_cast<ZEOQDPolyTopOperator*>(oper.get())) continue;
    // An operator can have several entries, so its identifier alone isn't unique. The number
    // counts the makers found so far: the first one ends in `_1`. A new entry that is kept
    // therefore renames all makers after it. The pointer stays valid because `Operators` is
    // constant and lives as long as the program.
    makers.push_back({&tried, oper->GetOperatorId()->CStr() + ("_" + std::to_string(makers.size() + 1))});
  }
  return makers;
}

}  // namespace support
