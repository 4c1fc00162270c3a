#pragma once

#include "support/Bodies.h"

class ZEOIPQDTopOperator;

namespace support {

// Runs the operator and releases it. Null when it has no result.
ZEOBody* GetResultOf(ZEOIPQDTopOperator* created);

// Planar faces with straight edges from a mesh whose groups are flat, one face a group that hangs together. A solid may
// have voids; its shells are nested one deep.
ZEOBody* MakeExactBody(ZEOGeoFactory& factory, const Triangles& mesh, Kind kind = Kind::Solid);

// One line a leg, as MakeWire.
ZEOBody* MakeExactWire(ZEOGeoFactory& factory, const std::vector<ZEOMathPoint>& points);

// The meshes of a body whose faces may be exact, as GetTriangles gives them. Points are common where they are the same
// bit for bit.
Triangles Tessellate(ZEOBody& body, double sag);

}  // namespace support
