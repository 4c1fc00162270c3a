#pragma once

class ZEOIPolyMesh;

// Returns whether triangles of the two meshes intersect. Common corners and bars don't count, nor does a single common
// point. If both arguments are the same mesh, returns whether it intersects itself.
bool ZEOTessDoCross(const ZEOIPolyMesh& a, const ZEOIPolyMesh& b);
