#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOIPolySurface;
class ZEOIPolySurfaceVertexFacetNeighborhood;
class ZEOMathBox;
class ZEOMathTransformation;

// The triangles at a bar: one on a border, two inside, more at a non-manifold bar. 1 when (a, b) is no bar.
ZEO_KERNEL_API HRESULT ZEOPolyMeshGetFacetNeighborsOfBar(const ZEOIPolyMesh& mesh,
                                                         const ZEOIPolySurfaceVertexFacetNeighborhood& neighborhood,
                                                         int a, int b, ZEORawCollint& triangles);

// Box of the transformed vertices that triangles use. An empty surface gives an empty box and 0.
ZEO_KERNEL_API HRESULT ZEOPolyGetAABB(const ZEOIPolySurface& surface, const ZEOMathTransformation* transformation,
                                      ZEOMathBox& box);

// Appends the positions of the vertices that triangles use, each once.
ZEO_KERNEL_API void ZEOPolyAppendUsedPoints(const ZEOIPolyMesh& mesh, ZEOListValZEOMathPoint& points);

namespace Poly {

// The vertex at the other end of the open fan around `vertex` that begins at the border bar (vertex, barVertex).
// 1 when that is no border bar, or when the fan branches.
ZEO_KERNEL_API HRESULT OtherBarFromOpenFan(const ZEOIPolyMesh& mesh,
                                           const ZEOIPolySurfaceVertexFacetNeighborhood& neighborhood, int vertex,
                                           int barVertex, int& other);

// Can its layers be copied? Yes for every mesh of this library.
ZEO_KERNEL_API unsigned char IsNative(const ZEOIPolySurface* surface);
// Yes for meshes that are fixed or only show another one.
ZEO_KERNEL_API unsigned char IsNotEditable(const ZEOIPolySurface* surface);

// Marks a mesh as being kept by its owner during a run.
ZEO_KERNEL_API void SetPersistencyInformation(ZEOIPolyMesh* mesh);
ZEO_KERNEL_API void UnsetPersistencyInformation(ZEOIPolyMesh* mesh);

}  // namespace Poly
