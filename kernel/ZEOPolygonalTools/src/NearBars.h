#pragma once

#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

namespace Planar {

// Most bars of long outlines meet no others but their neighbours. These find the rest, in the order of the polygon.
using Bars = std::vector<ZEOPolyBar2D*>;

// All that may cross another one, or come nearer to it than the tolerance, apart from the vertex that they share; and
// some more, where a closer look doesn't pay. Vertices are farther apart than the tolerance.
Bars FindBarsThatMeet(ZEOPolyPolygon2D& polygon, double tolerance);
// All that come within the reach of one of these.
Bars FindBarsNear(ZEOPolyPolygon2D& polygon, const Bars& bars, double reach);

// Of these, all that don't come within the reach of any other one.
Bars FindFarBars(ZEOPolyPolygon2D& polygon, const Bars& bars, double reach);

// Those that are still there. The attributes of the copies are the originals.
void CopyBars(const Bars& bars, ZEOPolyPolygon2D& copy);

}  // namespace Planar
