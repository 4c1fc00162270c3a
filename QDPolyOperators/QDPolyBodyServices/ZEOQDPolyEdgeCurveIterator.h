#pragma once

#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

// Iterates over all curves of a polyhedral edge:
//   for (ZEOQDPolyEdgeCurveIterator it(edge); !it.End(); ++it) … it.GetCurve() …
using ZEOQDPolyEdgeCurveIterator = ZEOPolyEdgeCurveIterator;
