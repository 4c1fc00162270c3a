#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOIPolySurface;
class ZEOIPolySurfaceVertexFacetNeighborhood;
class ZEOMathBox;
class ZEOMathTransformation;

// Finds the triangles at a bar: one on a border, two inside, more at a non-manifold bar. Returns 1 if (a, b) isn't a
// bar.
ZEO_KERNEL_API HRESULT ZEOPolyMeshGetFacetNeighborsOfBar(const ZEOIPolyMesh& mesh,
                                                         const ZEOIPolySurfaceVertexFacetNeighborhood& neighborhood,
                                                         int a, int b, ZEORawCollint& triangles);

// Computes the box of the transformed vertices that triangles use. For an empty surface, the box is empty and 0 is
// returned.
ZEO_KERNEL_API HRESULT ZEOPolyGetAABB(const ZEOIPolySurface& surface, const ZEOMathTransformation* transformation,
                                      ZEOMathBox& box);

// Appends the positions of the vertices that triangles use, each once.
ZEO_KERNEL_API void ZEOPolyAppendUsedPoints(const ZEOIPolyMesh& mesh, ZEOListValZEOMathPoint& points);

namespace Poly {

// Finds the vertex at the other end of the open fan around `vertex` that begins at the border bar (`vertex`,
// `barVertex`). Returns 1 if that isn't a border bar, or if the fan branches.
ZEO_KERNEL_API HRESULT OtherBarFromOpenFan(const ZEOIPolyMesh& mesh,
                                           const ZEOIPolySurfaceVertexFacetNeighborhood& neighborhood, int vertex,
                                           int barVertex, int& other);

// Returns whether the layers of the surface can be copied, as for every mesh of this library.
ZEO_KERNEL_API unsigned char IsNative(const ZEOIPolySurface* surface);
// Returns whether the mesh is constant, or only a view of another one.
ZEO_KERNEL_API unsigned char IsNotEditable(const ZEOIPolySurface* surface);

// Marks a mesh that its owner keeps during a run.
ZEO_KERNEL_API void SetPersistencyInformation(ZEOIPolyMesh* mesh);
ZEO_KERNEL_API void UnsetPersistencyInformation(ZEOIPolyMesh* mesh);

}  // namespace Poly
