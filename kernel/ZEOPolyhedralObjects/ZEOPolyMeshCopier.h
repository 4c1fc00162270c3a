#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOIPolySurface;
class ZEOMapOfIntToInt;
class ZEOMathTransformation;
class ZEOPolyCompactMeshConst;

// Selects the layers to be copied: always all of them.
class ZEOPolyLayerCopier {};

// Copies meshes into editable ones.
class ZEO_KERNEL_API ZEOPolyMeshCopier {
 public:
  // Creates a mesh with all data of another one, numbered as described for `Copy`. Returns null on failure.
  static ZEOPolyCompactMeshConst* MakeCopy(const ZEOIPolyMesh& from, const ZEOMathTransformation* transformation,
                                           ZEOMapOfIntToInt* vertexMap, ZEOMapOfIntToInt* triangleMap = nullptr);

  // Computes the numbers that the vertices get in such a copy. Returns 1 if they keep theirs.
  static HRESULT GetNumbersInCopy(const ZEOIPolyMesh& from, ZEOMapOfIntToInt& vertexMap);

  // Adds all vertices and triangles of a mesh to another one, in ascending order. In an empty mesh they are numbered
  // from 1, so a source without gaps keeps its numbers. The maps, which may be null, receive every vertex and triangle.
  // A reflection also reverses each triangle, so that its normal stays on the same side of the matter.
  static HRESULT Copy(const ZEOIPolyMesh& from, const ZEOMathTransformation* transformation, ZEOIPolyMesh& to,
                      ZEOMapOfIntToInt* vertexMap, ZEOMapOfIntToInt* triangleMap, unsigned char = 1);
  // Copies normals, rotated by the transformation, and UVs; adds missing layers. Without a map, the vertex numbers must
  // be the same.
  static HRESULT CopyDataLayers(const ZEOIPolyMesh& from, const ZEOMathTransformation* transformation, ZEOIPolyMesh& to,
                                const ZEOMapOfIntToInt* vertexMap);
  static HRESULT CopyLayers(const ZEOIPolyMesh& from, ZEOIPolyMesh& to, ZEOPolyLayerCopier& copier);
};

// Attaches the canonical support of a polyline or mesh to its copy, transformed in the same way.
ZEO_KERNEL_API void ZEOPolyCopySupport(const ZEOIPolyCurve& from, const ZEOMathTransformation* transformation,
                                       ZEOIPolyCurve& to);
ZEO_KERNEL_API void ZEOPolyCopySupport(const ZEOIPolySurface& from, const ZEOMathTransformation* transformation,
                                       ZEOIPolySurface& to);
