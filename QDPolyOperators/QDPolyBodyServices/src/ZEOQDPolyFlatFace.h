#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"

class ZEOEdge;
class ZEOFace;
class ZEOGeoPolyFactory;
class ZEOMathPoint;
class ZEOMathVector;
class ZEOPolyCompactMeshConst;
class ZEOPolySurfaceVertexLine;
class ZEOSurface;

// Polyhedral faces that are convex polygons.

// Creates the mesh of a polygon. Its corners are the vertices 1 to `count`, each with this normal.
ZEORef<ZEOPolyCompactMeshConst> ZEOQDPolyCreateFlatMesh(const ZEOMathPoint* corners, int count,
                                                        const ZEOMathVector& normal);
// Creates the line along the side from corner `i`, counted from 0, to the next one.
ZEORef<ZEOPolySurfaceVertexLine> ZEOQDPolyCreateFlatSide(ZEOPolyCompactMeshConst& mesh, int i, int count);

// Creates the face. Edge i runs along side i, or against it if its orientation is -1. `surface`, which may be null, is
// the exact surface that the mesh represents; `onSurface` is the orientation of the mesh's normals on it.
ZEOFace* ZEOQDPolyCreateFlatFace(ZEOGeoPolyFactory& factory, ZEOPolyCompactMeshConst& mesh, ZEOEdge* const* edges,
                                 const short* orientations, int count, ZEOSurface* surface, short onSurface);
