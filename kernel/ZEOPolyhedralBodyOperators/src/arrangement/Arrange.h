#pragma once

#include <functional>
#include <span>
#include <vector>

#include "Regions.h"

// The arrangement of flat meshes, from operands to regions.
//
// The steps, each in the source of its name:
//  1. SelectBand  finds what may meet: the band. All other triangles stay where the operands have them.
//  2. Snap        makes common what lies nearer than the tolerance: JoinVertices, then what NearFinder finds. Fans of
//                 needles get rounder triangles before.
//  3. Cut         divides exactly where triangles still meet, flat Quadrangles of two as one, with one point for each
//                 of SamePlaces. Then the mesh is conforming.
//  4. Patches     finds what comes from the same faces and hangs together,
//     Regions     into what that divides space, and how often each operand covers it.
//  5. Shorten, FlipFlat, Straighten  take out bars, triangles and points that are of no use. After each of them, and
//     after Regions, Promises checks in tests what must hold.
//  6. CutSides    tells on which side of a cutter pieces lie, along the lines that MeetingLines finds;
//     PieceFinder finds what hangs together between them.
//  7. BodyBuilder makes a body: a Choice is what a rule wants, without what Dust finds, a Layout the faces and edges of
//                 that. Of surfaces that lie on each other in one body it makes one of the Layers after the other.
// ArrangementCore holds what the steps find. Two classes read it, and keep what they found out: SourceFinder tells from
// which cells of the operands something comes, Cutters where operands are, and their leaves. JoinBorders takes the
// place of 1 to 3 where only borders are to meet. Limits has the lengths at which the steps decide otherwise, each with
// its reason and what breaks when it changes.
//
// The words, with those of the literature:
//  - a lump is what hangs together over edges in an operand (an edge-connected component): lumps that touch are to each
//    other what operands are;
//  - an element is a triangle, bar or point of the band; a bar joins two vertices (an edge of the mesh: "edge" is kept
//    for the cells of bodies);
//  - a use is a triangle along a bar (a half-edge). Around a bar of more than two uses these are sorted by angle (the
//    radial sort, which RadialSort makes exactly);
//  - a sheet is a set of triangles that hang together away from cuts, the least that is handled as one;
//  - a patch consists of sheets with the same faces below, up to the next cut, fold or edge (a connected component
//    between non-manifold edges);
//  - a region is a part of space between patches (a cell of the volume partition); region 0 is the unbounded one. How
//    often an operand covers it is its winding number;
//  - a piece of an operand consists of patches or regions between which a cutter does not pass;
//  - a leaf is what a cutter is divided into where more than two of its faces meet: each cuts by itself;
//  - a hinge is a line on which many sheets end that have no vertices in common there;
//  - a fan is a row of flat triangles around one vertex; a hub is any vertex with many triangles; a book is a bar with
//    many, a spine a row of such bars on one line;
//  - a blade is a triangle around a bar where a cutter passes; a wheel is a bar at which closed surfaces touch, its
//    spokes are their borders there;
//  - a step divides elements into areas between fixed bars, each cut into triangles by the Divider (a constrained
//    Delaunay triangulation).
namespace Arrangement {

// Makes the band conforming, once it is selected. What lies nearer than the tolerance becomes common. Half-way it asks
// whether to go on; false when it may not.
bool Arrange(Mesh& mesh, const std::function<bool()>& mayGoOn);

// A bar on the border of a surface. Its ends are numbers among all vertices of all operands.
struct BorderBar {
  int from, to;
  int group;        // those of one never meet
  int surface = 0;  // and those of different ones don't, either
};
// Gives the borders of a surface that may meet itself groups of their own, from the given one on: they end where they
// turn sharply. The surface's first vertex has the number `offset`.
void DivideAtCorners(std::span<BorderBar> bars, const ZEOMathPoint* position, int offset);
// Makes only the borders common, where bars of different groups lie nearer than the tolerance. Triangles beside them
// follow; elsewhere the operands may pass through each other. Where the operands close several surfaces, these stay
// apart, as closed operands do.
void JoinBorders(Mesh& mesh, const std::vector<BorderBar>& bars, double tolerance);

}  // namespace Arrangement
