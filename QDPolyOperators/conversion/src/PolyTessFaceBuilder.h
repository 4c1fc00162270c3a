#pragma once

#include "PolyTessBodyBuilder.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurface.h"

class ZEOGeoPolySurface;
class ZEOMathDirection;
class ZEOMathVector;
class ZEOSurface;

// Makes the polyhedral face of a tessellated one, or gives an existing one the mesh of a changed tessellation.
class PolyTessFaceBuilder {
 public:
  PolyTessFaceBuilder(PolyTessBodyBuilder& body, ZEOFace& source);

  // Null when the tessellation has no mesh.
  ZEOFace* Run();
  void Edit(ZEOFace& image);

  // Asks for the mesh. No when there is none.
  bool ReadTessellation();

 private:
  // Makes the surface on that mesh; no when that fails.
  bool CreateSurface();
  ZEOSurface* GetSurfaceToReference(short& orientation);

  void EditUse(const ZEODomain& domain, int rank, ZEOFace& image);
  HRESULT AddLoop(ZEODomain& source, short location, ZEOFace& image);
  HRESULT VertexInFaceManagement(ZEODomain& source, short location, ZEOFace& image);

  // The edge and the vertex are those of the source. Null when the mesh does not know them.
  ZEOGeometry* CreateCurveOnFace(const ZEOEdge& edge) const;
  ZEOGeometry* CreatePointOnFace(const ZEOVertex& vertex) const;
  // The exact normals at the ends of the edge; no when the mesh has the same.
  bool FindOtherNormals(const ZEOEdge& edge, const ZEOPolySurfaceVertexLine& line, ZEOMathDirection normals[2]) const;
  void WarnOfNormal(const ZEOEdge& edge, const ZEOVertex* vertex, const ZEOMathVector& exact,
                    const ZEOMathVector& ofMesh) const;

  int Renumber(int meshVertex) const { return _Numbers.IsEmpty() ? meshVertex : _Numbers.Get(meshVertex); }

  PolyTessBodyBuilder& _Body;
  ZEOFace& _Source;
  const bool _CheckNormals;  // Where the mesh has other normals than the surface, curves on it carry the exact ones.

  // The tessellation: the surface, its orientation on the face, and where edges and vertices stand on its mesh.
  ZEORef<ZEOIPolySurface> _TessSurface;
  short _Orientation = 2;
  ZEOMapOfEdgeToPolySurfaceVertexLine _Lines;
  ZEOMapOfVertexToPolySurfaceVertex _Vertices;

  ZEOGeoPolySurface* _Surface = nullptr;
  ZEOMapOfIntToInt _Numbers;  // From the tessellation's mesh to that of the surface; empty when they are the same.
};
