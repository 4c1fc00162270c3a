#pragma once

// The lengths from which the arrangement decides otherwise, and why. One name is one reason: wherever it is used the
// number has to be the same. Equal numbers with names of their own only happen to be equal.
//
// "Seen" tells which test fails when the number changes. What says "not seen" is guarded by its reason alone: neither
// at half and double nor at a tenth and ten times did a test of ZEOPolyhedralBodyOperators, boolean or
// QDPolyAdvancedBool notice. Look at results of your own before you change it.
// Of 9 000 random runs half and double change a few results each, mostly flakes, and GridRoom the last digits of all.
// InDoubt and Bent change none; but without Bent partitions of sheets a kilometre wide are taken for sound though they
// cross themselves.
//
// What is used in one place and explained there stays there: angles, numbers of elements from which another way is
// quicker, and how far Meetings lets triangles reach into their neighbours.
namespace Arrangement::Limits {

// ---- In steps of the grid: what rounding does. What is arranged is 2^38 to 2^39 steps long. ----

// What is no farther from a plane, a line or a bar lies on it: its place is rounded, and so are those through which the
// plane goes. With less, surfaces keep points and bars that the cut left in flat places; with more they get bent.
// Seen at a tenth: ZEOPolyBodyBoolean.MakesTheRightSolid.
constexpr double Flat = 8;
// A triangle that is lower has no sure normal: it leans by a hundredth when a corner moves by `Flat`. Taking out points
// makes no such triangles. Not seen.
constexpr double Needle = 100 * Flat;
// Quick tests in doubles are sure of themselves beyond this only. With less, meetings get lost; more costs time. Not
// seen.
constexpr double InDoubt = 4;
// All steps together bend surfaces by less. Where the resolution is finer than this, whatever was cut is looked at for
// crossings before a result is certified. Not seen.
constexpr double Bent = 1000;

// ---- In tolerances: what joining does. It moves places onto others that are up to one tolerance away. ----
//
// One tolerance itself needs no name. Bars of the cut that are shorter vanish, too: with those up to twice as long
// ZEOPolyBodySplitter.CutsByJoinedPlanes fails, and others. So do volumes that are thinner, but only up to one
// resolution: up to half of one HardBooleans.LeaveNoFlakes fails.

// What is nearer lies in one place, but for rounding in the operands. Lumps of one operand join up to there, unless it
// is a tool: with more, its own small gaps close. Not seen.
constexpr double SamePlace = 1e-3;
// A place may go to one that has moved itself. None goes farther than this in all, and the band takes in what is so
// near to another operand. With less, borders stay open; with more, a row of near places falls into one.
// Seen at a tenth: JoinTest.JoinsBordersThatTouchThemselves, Healing.MakesSolids and others.
constexpr double FarthestMove = 2;
// So far outside the band the grid goes on, for places that move. Not seen.
constexpr double GridRoom = 4;
// The triangles around a bar tell on which side of a cutter they lie, unless one is lower, or two are nearer to each
// other: joining may have put them in another order.
// Seen at half and at double: ZEOPolyBodySplitter.GivesEachSide, "square by a shallow sheet".
constexpr double LowTriangle = 2;
// An area that two operands have in common is a place where they cross, if it is narrower, and their line goes through
// it. Else they lie on each other, and lines go around it. Not seen.
constexpr double NarrowArea = 4;
// Where faces of one lump lie on each other in a triangle that is higher, the surface is folded, and its faces become
// layers. Less is found beside any sharp edge. Not seen.
constexpr double WideLayer = 4;
// Over bars that are shorter a wire may go another way than the surface below it. Patches end along the short cut, and
// sides and lines look for the wire there: all three have to agree. Not seen.
constexpr double WireDetour = 4;
// Spare vertices stand at least so far from the row of points that gets them, so that they don't join with these. With
// more, fine rows get none, and fans of needles stay.
// Seen at ten times: HardBooleans.CutFinelyDividedCapsThatLieOnEachOtherIntoFewPieces.
constexpr double SpareHeight = 10;
// Two fans that lie on each other get rounder triangles when a needle of each, both together, is thinner: then many run
// within the tolerance of each other, and would be cut into very many pieces.
// Seen at half: HardBooleans.CutFinelyDividedCapsThatLieOnEachOtherIntoFewPieces.
constexpr double ThinNeedles = 0.1;

// ---- In resolutions: what makes a crossing. Checks report those that are deeper than one. ----

// Elements whose corners move by no more get no crossing that counts: two of them pass through each other by twice as
// much. That has to be less than `DeepCrossing`, or shortening finds no end.
// Seen at ten times: ZEOPolyBodySplitter.CutsByJoinedPlanes.
constexpr double HarmlessMove = 0.125;
// Shortening takes back what makes a deeper crossing. With more than one, results may not be ready. Not seen.
constexpr double DeepCrossing = 0.5;

}  // namespace Arrangement::Limits
