#pragma once

class ZEOQDPolyAdaptiveExtrusionTopOper;
class ZEOQDPolyDraftOffsetWireTopOper;
class ZEOQDPolyRibbonWireWireTopOper;

// Options for operators that are steps of other operators. They aren't recorded.

// The extrusion fails if the copy of its guide would have to bend so that it doesn't cross the profiles. The caller
// then uses another method.
void ZEOQDPolyKeepGuideInShape(ZEOQDPolyAdaptiveExtrusionTopOper& extrusion);
// For wires that were moved along some of their legs. The ribbon ends at such a leg, and starts again after it.
void ZEOQDPolyAllowGaps(ZEOQDPolyRibbonWireWireTopOper& ribbon);
// Also keeps points that are nearly in line with others. Without them, faces that rise vertically between the wires
// would lean.
void ZEOQDPolyKeepAllPoints(ZEOQDPolyDraftOffsetWireTopOper& offset);
