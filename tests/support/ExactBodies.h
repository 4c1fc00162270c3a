#pragma once

#include "support/Bodies.h"

class ZEOIPQDTopOperator;

namespace support {

// Runs the operator and releases it. Returns null if it has no result.
ZEOBody* GetResultOf(ZEOIPQDTopOperator* created);

// Makes planar faces with straight edges, one for each connected group of the mesh. All groups have to be flat. A solid
// may have voids, but no matter in these.
ZEOBody* MakeExactBody(ZEOGeoFactory& factory, const Triangles& mesh, Kind kind = Kind::Solid);

// Makes one line for each leg, as MakeWire does.
ZEOBody* MakeExactWire(ZEOGeoFactory& factory, const std::vector<ZEOMathPoint>& points);

// Returns the tessellated faces of a body, which may be exact, in the form of GetTriangles. Points are common if their
// coordinates are exactly equal.
Triangles Tessellate(ZEOBody& body, double sag);

}  // namespace support
