#pragma once

class ZEOQDPolyAdaptiveExtrusionTopOper;
class ZEOQDPolyDraftOffsetWireTopOper;
class ZEOQDPolyRibbonWireWireTopOper;

// What operators only ask of others that are their steps. Records don't keep it.

// Fails where the guide's copy crosses the profiles unless it is bent: the caller knows a better way then.
void ZEOQDPolyKeepGuideInShape(ZEOQDPolyAdaptiveExtrusionTopOper& extrusion);
// For wires that were moved along some of their legs: there the ribbon ends, and begins anew behind.
void ZEOQDPolyAllowGaps(ZEOQDPolyRibbonWireWireTopOper& ribbon);
// Also those that lie nearly in line with others, so that what rises straight up between the wires doesn't lean.
void ZEOQDPolyKeepAllPoints(ZEOQDPolyDraftOffsetWireTopOper& offset);
