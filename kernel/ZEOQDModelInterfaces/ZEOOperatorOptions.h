/*
 * Gives names to the integers by which operators are told what to do, one group of constants per
 * option. The option types are plain aliases of `int`, so the compiler accepts a constant of one
 * group where another is expected, and also a number that has no name here. Code that branches on
 * an option therefore needs a path for other values. New values must take unused numbers, or
 * existing records would change their meaning.
 */
#pragma once

// Option values of the operators. They are stored in replay records, so the numbers are fixed. Numbers from callers and
// records are kept as they are.

using ZEODynBooleanType = int;
inline constexpr ZEODynBooleanType ZEOBoolNone = 0;
inline constexpr ZEODynBooleanType ZEOBoolUnion = 1;
inline constexpr ZEODynBooleanType ZEOBoolIntersection = 2;
inline constexpr ZEODynBooleanType ZEOBoolRemoval = 3;  // first minus second

using ZEODynSplitType = int;
// These are not bits: both sides is 0, and combining 1 and 2 gives 3, which has no name here.
inline constexpr ZEODynSplitType ZEOSplitBothSides = 0;
inline constexpr ZEODynSplitType ZEOSplitPositiveSideOnly = 1;
inline constexpr ZEODynSplitType ZEOSplitNegativeSideOnly = 2;

using ZEODynSelectionMode = int;
inline constexpr ZEODynSelectionMode ZEODynKeepMode = 0;
inline constexpr ZEODynSelectionMode ZEODynRemoveMode = 1;
inline constexpr ZEODynSelectionMode ZEODynPositionVsPlaneMode = 2;

using ZEODynExtrapolationMode = int;
inline constexpr ZEODynExtrapolationMode ZEODynNoExtrapolation = 0;
inline constexpr ZEODynExtrapolationMode ZEODynTangentExtrapolation = 1;
inline constexpr ZEODynExtrapolationMode ZEODynCurvatureExtrapolation = 2;

using ZEODynExtrapolationLimit = int;
inline constexpr ZEODynExtrapolationLimit ZEODynBodyBoundingBox = 0;
inline constexpr ZEODynExtrapolationLimit ZEODynThruNextConnected = 1;

using ZEODistanceBodyBodyType = int;
// The numbering differs from `ZEOMinMax`: the minimum is 2 here but 0 there, so passing
// `ZEOMinimum` would select the deviation.
inline constexpr ZEODistanceBodyBodyType ZEODistanceDeviation = 0;
inline constexpr ZEODistanceBodyBodyType ZEODistanceMaximum = 1;
inline constexpr ZEODistanceBodyBodyType ZEODistanceMinimum = 2;

using ZEODistanceBodyBodyMode = int;
inline constexpr ZEODistanceBodyBodyMode ZEODistancePerpendicular = 0;
inline constexpr ZEODistanceBodyBodyMode ZEODistanceDirectional = 1;
inline constexpr ZEODistanceBodyBodyMode ZEODistanceGeneral = 2;

using ZEOMinMax = int;
inline constexpr ZEOMinMax ZEOMinimum = 0;
inline constexpr ZEOMinMax ZEOMaximum = 1;

using ZEOPrimitiveType = int;
inline constexpr ZEOPrimitiveType ZEOPrimitiveUnknown = 0;
inline constexpr ZEOPrimitiveType ZEOPrimitiveCube = 1;
inline constexpr ZEOPrimitiveType ZEOPrimitiveCylinder = 2;
inline constexpr ZEOPrimitiveType ZEOPrimitiveSphere = 3;
inline constexpr ZEOPrimitiveType ZEOPrimitiveTorus = 4;
inline constexpr ZEOPrimitiveType ZEOPrimitivePyramid = 5;

using ZEOLengthType = int;
inline constexpr ZEOLengthType ZEOLengthAbsolute = 0;
inline constexpr ZEOLengthType ZEOLengthRelative = 1;  // to the wire's length

using ZEOHybPropagateMode = int;
inline constexpr ZEOHybPropagateMode ZEOPropagateNone = 0;
inline constexpr ZEOHybPropagateMode ZEOPropagatePoint = 1;
inline constexpr ZEOHybPropagateMode ZEOPropagateTangent = 2;

// How closely a tessellation follows the model if no sag is given.
using ZEOQDTessAccuracyLevel = int;
// The numbers rise from fine to coarse, so a zero-initialized option asks for the fine level.
inline constexpr ZEOQDTessAccuracyLevel FineTessAccuracy = 0;
inline constexpr ZEOQDTessAccuracyLevel OptimizedTessAccuracy = 1;
inline constexpr ZEOQDTessAccuracyLevel CoarseTessAccuracy = 2;

// Silhouette types: bits, combined in an int.
inline constexpr int ZEODefaultSilhType = 0;
inline constexpr int ZEOExternalSilhType = 1;
inline constexpr int ZEOInternalSilhType = 2;
// The next power of two, not 3, which already means external plus internal (1 | 2). External plus
// inner gives 1 | 4 = 5.
inline constexpr int ZEOInnerSilhType = 4;
inline constexpr int ZEOUnknownSilhType = 8;
