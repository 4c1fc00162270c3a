#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDPolyTessImages.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"
#include "conversion/ZEOQDPolyTessOptions.h"

class ZEOCloneManager;
class ZEOCurve;
class ZEOGeoPolyFactory;
class ZEOTopObject;

// Makes a polyhedral body from the tessellation of another: the same topology, with copies of the tessellation's
// points, polylines and meshes. Later it gives single cells the geometry that a changed tessellation has for them.
class PolyTessBodyBuilder {
 public:
  struct Target {
    ZEOGeoPolyFactory& factory;
    ZEOSoftwareConfiguration* configuration;
    ZEOCloneManager* clones;  // Of exact geometry that comes from another factory; null: one of its own.
    bool allowsInvalid;
  };
  PolyTessBodyBuilder(ZEORef<ZEOKVXTessBody> tessellation, const ZEOQDPolyTessOptions& options, const Target& target,
                      ZEOQDPolyTessImages& images);
  ~PolyTessBodyBuilder();

  // Null when there is a cell that cannot be tessellated; then nothing stays in the factory.
  ZEOBody* ImportKVXTessBodyIntoZEOBody(ZEOBody& source);
  // Has these faces meshed so that they no longer cross, and lists the cells of the source whose tessellation changes.
  HRESULT SeparateFaces(const ZEOBody& source, const std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs,
                        std::vector<ZEOCell*>& changedCells);
  // Gives their images the new geometry. Vertices go first, faces last.
  void EditResultBody(const std::vector<ZEOCell*>& sources);

  ZEOKVXTessBody& GetTessellation() const { return *_Tessellation; }
  int GetNbTriangles() const { return _Stats_Tri; }

 private:
  friend class PolyTessFaceBuilder;

  HRESULT AddDomains(const ZEOTopObject& source, ZEOTopObject& image);
  HRESULT InstanciatePolyDomain(const ZEODomain& source, ZEODomain& image);
  HRESULT InstanciatePolyWire(const ZEOWire& source, ZEOWire& image);
  // Lumps, shells and vertex domains ask for no more than this.
  HRESULT AddCells(const ZEODomain& source, ZEODomain& image);

  // The image, new or known. Null when the tessellation has none.
  ZEOCell* InstanciatePolyCell(ZEOCell& source);
  ZEOVertex* InstanciatePolyVertex(ZEOVertex& source);
  ZEOEdge* InstanciatePolyEdge(ZEOEdge& source);
  ZEOFace* InstanciatePolyFace(ZEOFace& source);
  ZEOVolume* InstanciatePolyVolume(ZEOVolume& source);

  bool SetPolyPoint(ZEOVertex& source, ZEOVertex& image);
  void SetPolyCurve(ZEOEdge& source, ZEOEdge& image);
  ZEOCurve* GetCurveToReference(ZEOEdge& source, int nbPoints);
  // The geometry itself, or its copy in the factory of the result.
  ZEOGeometry* CloneGeometryToReference(ZEOGeometry* geometry);
  // The former geometry goes unless another body uses it.
  void ReplaceGeometry(const char* label, ZEOCell& image, ZEOGeometry& geometry, short orientation);

  const ZEORef<ZEOKVXTessBody> _Tessellation;
  const ZEOQDPolyTessOptions& _Options;
  const Target _Target;
  ZEOGeoPolyFactory& _OutputFactory;
  ZEOQDPolyTessImages& _Images;
  std::unique_ptr<ZEOCloneManager> _CloneManager;
  int _Stats_Tri = 0;
};
