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

// Creates a polyhedral body from the tessellation of another body: the same topology, with copies of the tessellation's
// points, polylines and meshes. Later, it can give single cells the new geometry of a changed tessellation.
class PolyTessBodyBuilder {
 public:
  struct Target {
    ZEOGeoPolyFactory& factory;
    ZEOSoftwareConfiguration* configuration;
    ZEOCloneManager* clones;  // copies exact geometry of another factory; if null, the builder creates one
    bool allowsInvalid;
  };
  PolyTessBodyBuilder(ZEORef<ZEOKVXTessBody> tessellation, const ZEOQDPolyTessOptions& options, const Target& target,
                      ZEOQDPolyTessImages& images);
  ~PolyTessBodyBuilder();

  // Returns null if a cell can't be tessellated. Then nothing is left in the factory.
  ZEOBody* ImportKVXTessBodyIntoZEOBody(ZEOBody& source);
  // Meshes these faces again so that they no longer cross, and lists the cells of the source whose tessellation
  // changes.
  HRESULT SeparateFaces(const ZEOBody& source, const std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs,
                        std::vector<ZEOCell*>& changedCells);
  // Gives the images of these cells their new geometry: vertices first, faces last.
  void EditResultBody(const std::vector<ZEOCell*>& sources);

  ZEOKVXTessBody& GetTessellation() const { return *_Tessellation; }
  int GetNbTriangles() const { return _Stats_Tri; }

 private:
  friend class PolyTessFaceBuilder;

  HRESULT AddDomains(const ZEOTopObject& source, ZEOTopObject& image);
  HRESULT InstanciatePolyDomain(const ZEODomain& source, ZEODomain& image);
  HRESULT InstanciatePolyWire(const ZEOWire& source, ZEOWire& image);
  // Adds the images of the cells to a domain. Lumps, shells and vertex domains need nothing else.
  HRESULT AddCells(const ZEODomain& source, ZEODomain& image);

  // Return the image, which may exist already. Return null if the tessellation has none.
  ZEOCell* InstanciatePolyCell(ZEOCell& source);
  ZEOVertex* InstanciatePolyVertex(ZEOVertex& source);
  ZEOEdge* InstanciatePolyEdge(ZEOEdge& source);
  ZEOFace* InstanciatePolyFace(ZEOFace& source);
  ZEOVolume* InstanciatePolyVolume(ZEOVolume& source);

  bool SetPolyPoint(ZEOVertex& source, ZEOVertex& image);
  void SetPolyCurve(ZEOEdge& source, ZEOEdge& image);
  ZEOCurve* GetCurveToReference(ZEOEdge& source, int nbPoints);
  // Returns the geometry itself, or its copy in the factory of the result.
  ZEOGeometry* CloneGeometryToReference(ZEOGeometry* geometry);
  // Removes the former geometry unless another body uses it.
  void ReplaceGeometry(const char* label, ZEOCell& image, ZEOGeometry& geometry, short orientation);

  const ZEORef<ZEOKVXTessBody> _Tessellation;
  const ZEOQDPolyTessOptions& _Options;
  const Target _Target;
  ZEOGeoPolyFactory& _OutputFactory;
  ZEOQDPolyTessImages& _Images;
  std::unique_ptr<ZEOCloneManager> _CloneManager;
  int _Stats_Tri = 0;
};
