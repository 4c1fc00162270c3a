#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

class ZEOIPolyMesh;
class ZEOMapOfPtrToPtr;
class ZEOMathTransformation;
class ZEOPolyBody;
class ZEOPolyBodyUnaryObserver;
class ZEOPolyCell;
class ZEOPolyFace;
class ZEOPolyLayerCopier;

// Copies polyhedral bodies, completely or in part.
class ZEO_KERNEL_API ZEOPolyBodyCopier {
 public:
  // Selects the cells to copy. Edges are skipped if their vertices aren't selected.
  class ZEO_KERNEL_API Filter : public ZEOPolyRefCounted {
   public:
    virtual unsigned char IsSelected(const ZEOPolyCell& cell) const = 0;

   protected:
    ~Filter() override;
  };
  // Selects a single cell, either alone or with its faces, edges and vertices. Returned with one reference for the
  // caller.
  static Filter* NewSelectionFilter(ZEOPolyCell* cell, unsigned char withLowerCells = 1);

  // Provides meshes that replace those of the faces. They contain some of the vertices, with the same numbers. Edges
  // keep the points that are left, at least their ends.
  class ZEO_KERNEL_API Meshes {
   public:
    virtual ~Meshes();
    // Returns null if the face keeps its own mesh.
    virtual const ZEOIPolyMesh* GetMesh(const ZEOPolyFace& face) const = 0;
  };
  void SetMeshes(const Meshes* meshes) { _meshes = meshes; }

  // Makes copies refer to the meshes of the source, which must not change afterwards. Only possible without a
  // transformation.
  void ShareMeshes() { _sharesMeshes = true; }

  // The only implementation is 4: every face gets its own compact mesh.
  explicit ZEOPolyBodyCopier(int meshImplementation);

  // Returns a native body with the same order of cells, orientations, domain attributes and layers, but without
  // diagnosis and certificate. `cells` maps source cells to their copies. The volume mode is that of the source; with
  // `volumeMode` 1 it is always on.
  HRESULT DoCopy(ZEOPolyBody* from, ZEOPolyBody*& copy, const ZEOMathTransformation* transformation = nullptr,
                 ZEOPolyLayerCopier* layers = nullptr, ZEOPolyBodyUnaryObserver* observer = nullptr,
                 ZEOMapOfPtrToPtr* cells = nullptr, Filter* filter = nullptr, unsigned char volumeMode = 0);

 private:
  const Meshes* _meshes = nullptr;
  bool _sharesMeshes = false;
};
