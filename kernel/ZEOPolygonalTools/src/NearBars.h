#pragma once

#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

namespace Planar {

// Most bars of long outlines only meet their neighbours. These functions find the others, in the order of the polygon.
using Bars = std::vector<ZEOPolyBar2D*>;

// Returns all bars that may cross another one, or come closer to it than the tolerance, apart from a common vertex.
// Includes some others where a closer check wouldn't pay off. Vertices must be farther apart than the tolerance.
Bars FindBarsThatMeet(ZEOPolyPolygon2D& polygon, double tolerance);
// Returns all bars that come within `reach` of one of the given bars.
Bars FindBarsNear(ZEOPolyPolygon2D& polygon, const Bars& bars, double reach);

// Returns those of the given bars that don't come within `reach` of any other bar.
Bars FindFarBars(ZEOPolyPolygon2D& polygon, const Bars& bars, double reach);

// Copies the bars that aren't removed. The attributes of the copies are the originals.
void CopyBars(const Bars& bars, ZEOPolyPolygon2D& copy);

}  // namespace Planar
