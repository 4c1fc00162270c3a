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

// Copies polyhedral bodies, whole or in part.
class ZEO_KERNEL_API ZEOPolyBodyCopier {
 public:
  // Chooses the cells to copy. Edges without their vertices are left out.
  class ZEO_KERNEL_API Filter : public ZEOPolyRefCounted {
   public:
    virtual unsigned char IsSelected(const ZEOPolyCell& cell) const = 0;

   protected:
    ~Filter() override;
  };
  // A cell alone, or with its faces, edges and vertices. One reference for the caller.
  static Filter* NewSelectionFilter(ZEOPolyCell* cell, unsigned char withLowerCells = 1);

  // Meshes in place of those of the faces. They hold some of the vertices by the same numbers; edges keep what is left
  // of their points, but at least their ends.
  class ZEO_KERNEL_API Meshes {
   public:
    virtual ~Meshes();
    // Null when the face keeps its own.
    virtual const ZEOIPolyMesh* GetMesh(const ZEOPolyFace& face) const = 0;
  };
  void SetMeshes(const Meshes* meshes) { _meshes = meshes; }

  // Copies show the meshes of the source, for which these must live on unchanged. Only without a transformation.
  void ShareMeshes() { _sharesMeshes = true; }

  // The only implementation is 4: every face gets a compact mesh of its own.
  explicit ZEOPolyBodyCopier(int meshImplementation);

  // A native body with the same order of cells, orientations, domain attributes and layers, but without diagnosis and
  // certificate. The map receives source cell → copy. The volume mode is that of the source, or with 1 always on.
  HRESULT DoCopy(ZEOPolyBody* from, ZEOPolyBody*& copy, const ZEOMathTransformation* transformation = nullptr,
                 ZEOPolyLayerCopier* layers = nullptr, ZEOPolyBodyUnaryObserver* observer = nullptr,
                 ZEOMapOfPtrToPtr* cells = nullptr, Filter* filter = nullptr, unsigned char volumeMode = 0);

 private:
  const Meshes* _meshes = nullptr;
  bool _sharesMeshes = false;
};
