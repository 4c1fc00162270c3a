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

// Polyhedral faces that are a convex polygon.

// The corners have the numbers 1 to count in the mesh, and the normal each.
ZEORef<ZEOPolyCompactMeshConst> ZEOQDPolyCreateFlatMesh(const ZEOMathPoint* corners, int count,
                                                        const ZEOMathVector& normal);
// The side from corner i to the next one, from 0.
ZEORef<ZEOPolySurfaceVertexLine> ZEOQDPolyCreateFlatSide(ZEOPolyCompactMeshConst& mesh, int i, int count);

// Edge i runs along side i, or against it with orientation -1. The surface, if any, is the exact one for which the mesh
// stands, with the orientation of its normals.
ZEOFace* ZEOQDPolyCreateFlatFace(ZEOGeoPolyFactory& factory, ZEOPolyCompactMeshConst& mesh, ZEOEdge* const* edges,
                                 const short* orientations, int count, ZEOSurface* surface, short onSurface);
