#pragma once

class ZEOIPolyMesh;

// Do triangles of the two meshes cross? Common corners and bars are none, nor is a single common point. The same mesh
// twice: does it cross itself?
bool ZEOTessDoCross(const ZEOIPolyMesh& a, const ZEOIPolyMesh& b);
