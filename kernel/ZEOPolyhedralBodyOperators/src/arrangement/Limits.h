#pragma once

// The lengths at which the arrangement decides differently, and why. Each name stands for one reason, and wherever that
// reason applies, the number has to be the same. Numbers with different names are equal only by chance.
//
// "Seen" names the tests that fail if the number changes. "Not seen" means that only the reason guards it: no test of
// ZEOPolyhedralBodyOperators, boolean or QDPolyAdvancedBool failed with half, double, a tenth or ten times the number.
// Check results of your own before you change it.
// In 9 000 random runs, half and double changed a few results for each number, mostly thin flakes, and GridRoom the
// last digits of all results. InDoubt and Bent changed none. But without Bent, partitions of sheets a kilometre wide
// are taken for sound although they intersect themselves.
//
// Numbers that are used in one place only are explained there: angles, numbers of elements above which another method
// is faster, and how far Meetings lets triangles reach into their neighbours.
namespace Arrangement::Limits {

// ---- In steps of the grid: effects of rounding. The band is 2^38 to 2^39 steps long. ----

// Distance up to which a point counts as lying on a plane, a line or a bar. Its position is rounded, and so are the
// points that define the plane. With less, surfaces keep points and bars that the cut left in flat places; with more,
// surfaces get bent.
// Seen at a tenth: ZEOPolyBodyBoolean.MakesTheRightSolid.
constexpr double Flat = 8;
// Height below which a triangle has no reliable normal: the normal leans by a hundredth if a corner moves by `Flat`.
// Removing points makes no such triangles. Not seen.
constexpr double Needle = 100 * Flat;
// Margin for rounding in quick tests, which use doubles: they only decide beyond it. With less, meetings are missed;
// with more, the tests save less time. Not seen.
constexpr double InDoubt = 4;
// Distance by which all steps together may bend a surface, at most. If the resolution is finer than this, everything
// that was cut is checked for crossings before a result is certified. Not seen.
constexpr double Bent = 1000;

// ---- In tolerances: effects of joining, which moves points onto others up to one tolerance away. ----
//
// One tolerance itself needs no name. Bars of the cut that are shorter than it are removed, too. If those up to twice
// as long were removed, ZEOPolyBodySplitter.CutsByJoinedPlanes and others would fail. Volumes that are thinner than the
// tolerance are removed as well, but only up to a thickness of one resolution. With half a resolution,
// HardBooleans.LeaveNoFlakes fails.

// Distance up to which two points count as the same, which allows for rounding in the operands. Lumps of one operand
// are joined up to the resolution if that is more, as coordinates from files may be off by that much. With still more,
// its own small gaps close. Not seen.
constexpr double SamePlace = 1e-3;
// Distance that a vertex may move in all. It can be merged into one that has moved itself. The band includes everything
// that is as near as this to another operand. With less, borders stay open; with more, a row of near points is merged
// into one. It has to stay well below ten: callers leave out what is ten tolerances away from the other operands.
// Seen at a tenth: JoinTest.JoinsBordersThatTouchThemselves, Healing.MakesSolids and others.
constexpr double FarthestMove = 2;
// Distance by which corners from files may be off, if the resolution is two steps of the last digit: half a step along
// each axis, so 0.43 in all. It tells how far the plane of a narrow triangle may lean. With less, boards that meet keep
// parts of their contact; with more, round parts that touch a wall get folds there.
// Seen at half: HardBooleans.LeaveNoFoldsWhereShelvesMeetACabinet.
constexpr double RoundedCorner = 0.5;
// Margin of the grid around the band, for vertices that move. Not seen.
constexpr double GridRoom = 4;
// The triangles around a bar show on which side of a cutter they lie, unless one of them is lower than this, or two are
// nearer to each other: joining may have changed their order.
// Seen at half and at double: ZEOPolyBodySplitter.GivesEachSide, "square by a shallow sheet".
constexpr double LowTriangle = 2;
// Width below which an area that two operands have in common counts as a place where they cross, with their line
// running through it. In a wider area they coincide, and lines run around it. Not seen.
constexpr double NarrowArea = 4;
// Height above which a triangle shared by faces of one lump shows that the surface is folded. Its faces then become
// layers. Lower triangles are shared beside any sharp edge. Not seen.
constexpr double WideLayer = 4;
// Length below which a wire may take another path than the bar of the surface below it. Patches end along this short
// cut, and sides and lines look for the wire there: all three have to agree. Not seen.
constexpr double WireDetour = 4;
// Least distance of spare vertices from the row of points that gets them, so that they aren't merged with these points.
// With more, fine rows get none, and fans of needles stay.
// Seen at ten times: HardBooleans.CutFinelyDividedCapsThatLieOnEachOtherIntoFewPieces.
constexpr double SpareHeight = 10;
// Two fans that coincide get rounder triangles if a needle of one and a needle of the other are thinner than this, both
// together. Many needles then run within the tolerance of each other, and would be cut into very many pieces.
// Seen at half: HardBooleans.CutFinelyDividedCapsThatLieOnEachOtherIntoFewPieces.
constexpr double ThinNeedles = 0.1;

// ---- In resolutions: depths of crossings. Checks report those that are deeper than one. ----

// Distance that corners may move without a crossing that counts: two elements that have moved by this much pass through
// each other by twice as much at most. That has to be less than `DeepCrossing`, otherwise shortening never ends.
// Seen at ten times: ZEOPolyBodySplitter.CutsByJoinedPlanes.
constexpr double HarmlessMove = 0.125;
// Depth of a crossing above which shortening takes back the change that made it. With more than one, results may not be
// ready. Not seen.
constexpr double DeepCrossing = 0.5;

}  // namespace Arrangement::Limits
