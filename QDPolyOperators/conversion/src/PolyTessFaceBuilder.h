#pragma once

#include "PolyTessBodyBuilder.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurface.h"

class ZEOGeoPolySurface;
class ZEOMathDirection;
class ZEOMathVector;
class ZEOSurface;

// Creates the polyhedral face for a tessellated one, or gives an existing one the mesh of a changed tessellation.
class PolyTessFaceBuilder {
 public:
  PolyTessFaceBuilder(PolyTessBodyBuilder& body, ZEOFace& source);

  // Returns null if the tessellation has no mesh.
  ZEOFace* Run();
  void Edit(ZEOFace& image);

  // Gets the mesh. Returns false if there is none.
  bool ReadTessellation();

 private:
  // Creates the surface on that mesh. Returns false on failure.
  bool CreateSurface();
  ZEOSurface* GetSurfaceToReference(short& orientation);

  void EditUse(const ZEODomain& domain, int rank, ZEOFace& image);
  HRESULT AddLoop(ZEODomain& source, short location, ZEOFace& image);
  HRESULT VertexInFaceManagement(ZEODomain& source, short location, ZEOFace& image);

  // Take an edge or vertex of the source. Return null if it isn't on the mesh.
  ZEOGeometry* CreateCurveOnFace(const ZEOEdge& edge) const;
  ZEOGeometry* CreatePointOnFace(const ZEOVertex& vertex) const;
  // Gets the exact normals at the ends of the edge. Returns false if the mesh has the same normals.
  bool FindOtherNormals(const ZEOEdge& edge, const ZEOPolySurfaceVertexLine& line, ZEOMathDirection normals[2]) const;
  void WarnOfNormal(const ZEOEdge& edge, const ZEOVertex* vertex, const ZEOMathVector& exact,
                    const ZEOMathVector& ofMesh) const;

  int Renumber(int meshVertex) const { return _Numbers.IsEmpty() ? meshVertex : _Numbers.Get(meshVertex); }

  PolyTessBodyBuilder& _Body;
  ZEOFace& _Source;
  // Where the normals of the mesh differ from the surface's, curves on it store the exact ones.
  const bool _CheckNormals;

  // The tessellation: the surface, its orientation on the face, and the positions of edges and vertices on its mesh.
  ZEORef<ZEOIPolySurface> _TessSurface;
  short _Orientation = 2;
  ZEOMapOfEdgeToPolySurfaceVertexLine _Lines;
  ZEOMapOfVertexToPolySurfaceVertex _Vertices;

  ZEOGeoPolySurface* _Surface = nullptr;
  ZEOMapOfIntToInt _Numbers;  // from the tessellation's mesh to that of the surface; empty if they are the same
};
