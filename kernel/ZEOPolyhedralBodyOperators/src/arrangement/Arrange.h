#pragma once

#include <functional>
#include <span>
#include <vector>

#include "Regions.h"

// An arrangement of triangle meshes: one conforming mesh of all operands, the regions into which it divides space, and
// the winding number of each operand in each region. A Boolean then only has to choose regions.
//
// The steps, each in the source of its name:
//  1. SelectBand  finds the triangles that may meet others: the band. All others stay as they are.
//  2. Snap        merges whatever is nearer than the tolerance: first vertices (JoinVertices), then vertices, bars and
//                 triangles that NearFinder finds. In between, Fans replaces fans of needles by rounder triangles. What
//                 snapping misses is left to the cut.
//  3. Cut         divides triangles exactly where they still meet. Two that form a flat quadrangle are cut as one
//                 (Quadrangles), and points that coincide get one number (SamePlaces). From here on, the mesh is
//                 conforming.
//  4. Patches     finds connected triangles that come from the same faces,
//     Regions     finds the regions between them, and the winding numbers.
//  5. Shorten, FlipFlat, Straighten  remove short bars, flat triangles, and needless points on straight lines. In
//                 tests, Invariants checks what must hold after Regions and after each of these.
//  6. CutSides    finds on which side of a cutter the pieces of an operand lie, along the lines that MeetingLines
//                 finds. PieceFinder finds the pieces.
//  7. BodyBuilder makes a body. Choice holds what a rule keeps, without the flakes that Dust finds, and Layout the
//                 faces and edges made of it. Surfaces that coincide within one body are added layer by layer (Layers).
// ArrangementCore holds the results of the steps. Two classes read it and keep what they found: SourceFinder finds from
// which cells of the operands something comes, Cutters where operands and their leaves lie. JoinBorders replaces steps
// 1 to 3 if only borders are joined. Limits has the lengths at which the steps decide differently, each with its reason
// and what breaks if it changes.
//
// The words, with those of the literature:
//  - a bar joins two vertices (an edge of the mesh: "edge" is kept for the cells of bodies);
//  - an element is a triangle, bar or point of the band;
//  - a use of a bar is a half-edge: a triangle along that bar. If a bar has more than two, they are sorted by angle
//    around it (the radial sort, done exactly by RadialSort);
//  - a node is a vertex as one face has it: where faces share a vertex, each has a node of its own there;
//  - a lump is a set of faces of an operand that are connected over edges (an edge-connected component). Solids
//    that only touch are different lumps, even if they have edges in common. Lumps that touch each other meet as
//    different operands do;
//  - a group is a set of elements that can't meet each other, mostly an operand or one of its lumps. Of things that are
//    merged, the one in the lowest group keeps its position;
//  - a sheet is a set of triangles that are connected away from cuts, the smallest unit that is handled as one;
//  - a patch consists of the sheets that come from the same faces, up to the next cut, fold or edge (a connected
//    component between non-manifold edges);
//  - a region is a part of space between patches (a cell of the volume partition); region 0 is the unbounded one. Its
//    winding number for an operand is the number of times that the operand's matter covers it;
//  - a cutter is an operand that divides another one into pieces: connected patches or regions between which the cutter
//    doesn't pass;
//  - a leaf is a part of a cutter that has two sides. A cutter with more than two faces at an edge has no sides as a
//    whole, so it is divided into leaves, and each of them cuts by itself;
//  - a blade is a triangle, of the cutter or of the operand that is cut, at a bar that both have;
//  - a wheel is a bar at which closed surfaces touch; its spokes are the parts of surfaces that end there;
//  - a hub is a vertex with many triangles; a fan is a row of flat triangles around one vertex;
//  - a book is a bar with many triangles; a spine is a row of such bars on one line;
//  - a hinge is a line on which many sheets end without having vertices in common there;
//  - an area is a part of a divided element between fixed bars, which the Divider fills with triangles (a constrained
//    Delaunay triangulation).
//
// Many triangles in one place would all meet each other there. What spares this depends on what they have in common.
// The times are those of the test, without it and with it:
//
//   what lies there                             spared by      seconds     test
//   triangles with a common vertex, as in the   hubs           47    0.07  BoxTree.SparesPairsAroundAHub
//   cap of a cylinder
//   triangles with a common bar: the hub trees  books          1.1   0.01  ZEOPolyMeetingFinder.
//   of its ends don't separate them                                        TellsNeighboursAroundAnAxis
//   the same once the bar was divided: they     spines         27    0.5   BoxTree.SparesPairsAlongALineOfBars
//   have only some of its vertices in common
//   triangles that end on one line in           hinges         3     0.08  HardBooleans.CutFinsOfManyHeightsOnce
//   different places, without common vertices
//   a flat fan on another one, whose needles    fans           3.8   0.3   HardBooleans.
//   cross                                                                  CutFansThatLieOnEachOtherIntoFewPieces
//   a bar with many points, from which needles  SparePlaces    0.4   0.03  HardBooleans.CutABeamIntoSlicesOfFewPieces
//   would lead to the opposite corner
//
// HubTreeMaker makes the trees of hubs, books and spines. A cut through a bar with many triangles only needs books.
// Spines save time once the divided body is checked or cut again.
//
// Quadrangles spare vertices: both their triangles are cut as one, so that lines get no point on the diagonal. In a
// plate with square holes, a cut makes half as many vertices then.
namespace Arrangement {

// Steps 2 and 3: makes the band conforming, once it is selected. Returns false if `mayGoOn`, which is called between
// the two steps, does.
bool Arrange(Mesh& mesh, const std::function<bool()>& mayGoOn);

// A bar on the border of a surface.
struct BorderBar {
  // The numbers of its ends among all vertices of all operands.
  int from, to;
  int group;        // bars of one group never meet
  int surface = 0;  // bars of different surfaces never meet either
};
// Divides the borders of a surface that may meet itself into groups, which end where the border turns sharply. Their
// numbers begin with the group that the bars have. `offset` is the number of the surface's first vertex among those of
// all operands.
void DivideAtCorners(std::span<BorderBar> bars, const ZEOMathPoint* position, int offset);
// Makes only borders common, where bars of different groups are nearer than the tolerance. Triangles beside them are
// adapted; elsewhere the operands may pass through each other. If the operands form several closed surfaces, these are
// kept apart, as closed operands are.
void JoinBorders(Mesh& mesh, const std::vector<BorderBar>& bars, double tolerance);

}  // namespace Arrangement
