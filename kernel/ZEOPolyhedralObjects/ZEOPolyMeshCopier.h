#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOIPolySurface;
class ZEOMapOfIntToInt;
class ZEOMathTransformation;
class ZEOPolyCompactMeshConst;

// Chooses the layers that a copy takes along: all of them.
class ZEOPolyLayerCopier {};

// Copies meshes into editable ones.
class ZEO_KERNEL_API ZEOPolyMeshCopier {
 public:
  // A new mesh with all that another has, numbered as below. Null on failure.
  static ZEOPolyCompactMeshConst* MakeCopy(const ZEOIPolyMesh& from, const ZEOMathTransformation* transformation,
                                           ZEOMapOfIntToInt* vertexMap, ZEOMapOfIntToInt* triangleMap = nullptr);

  // The numbers that the vertices get in such a copy; 1 when they keep theirs.
  static HRESULT GetNumbersInCopy(const ZEOIPolyMesh& from, ZEOMapOfIntToInt& vertexMap);

  // Adds all vertices and triangles of a mesh to another, by increasing number. Into an empty mesh they are numbered
  // from 1, so a source without gaps keeps its numbers. The maps, which may be null, receive every vertex and triangle.
  // A mirror also turns each triangle round, so that its normal stays on its side of the matter.
  static HRESULT Copy(const ZEOIPolyMesh& from, const ZEOMathTransformation* transformation, ZEOIPolyMesh& to,
                      ZEOMapOfIntToInt* vertexMap, ZEOMapOfIntToInt* triangleMap, unsigned char = 1);
  // Copies normals, turned with the transformation, and UVs; makes the layers that are missing. Without a map the
  // numbers are the same.
  static HRESULT CopyDataLayers(const ZEOIPolyMesh& from, const ZEOMathTransformation* transformation, ZEOIPolyMesh& to,
                                const ZEOMapOfIntToInt* vertexMap);
  static HRESULT CopyLayers(const ZEOIPolyMesh& from, ZEOIPolyMesh& to, ZEOPolyLayerCopier& copier);
};

// Gives the copy of a polyline or mesh the canonical support of its original, moved with it.
ZEO_KERNEL_API void ZEOPolyCopySupport(const ZEOIPolyCurve& from, const ZEOMathTransformation* transformation,
                                       ZEOIPolyCurve& to);
ZEO_KERNEL_API void ZEOPolyCopySupport(const ZEOIPolySurface& from, const ZEOMathTransformation* transformation,
                                       ZEOIPolySurface& to);
