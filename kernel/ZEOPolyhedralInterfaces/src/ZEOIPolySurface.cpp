/*
 * Returns null when asked for a mesh, so callers must test the result.
 */
#include "ZEOPolyhedralInterfaces/ZEOIPolySurface.h"

ZEOIPolySurface::~ZEOIPolySurface() = default;

ZEOIPolyMesh* ZEOIPolySurface::GetMesh() { return nullptr; }
