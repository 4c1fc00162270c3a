#pragma once

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDOperatorsInterfaces/ZEOSystemDoors.h"

class ZEOEdge;
class ZEOFace;
class ZEOMathTransformation;
class ZEOPolyEdge;
class ZEOPolyFace;
class ZEOPolyVertex;
class ZEOPolyVolume;
class ZEOVertex;
class ZEOVolume;

// Shows a body or domain with polyhedral geometry as a polyhedral body, and tells which cell stands for which. Create,
// set, run once, ask, delete. The image shares the meshes of the source.
//
//   const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(body, configuration));
//   ZEORef<ZEOPolyBody> image;
//   if (!adapter || adapter->Run(image.Out(), 0) != S_OK) return E_FAIL;
//   ZEOPolyFace* polyFace = adapter->GetImage(*face);
//
// All pairs at once: ZEOQDPolyBodyPrivateAdapter::Iterator.
class ZEO_OPERATORS_API ZEOQDPolyBodyAdapter : public ZEOPQDPolyBodyAdapter {
 public:
  // How the triangles of free shells face against the oriented normals: -1, as they do on solids, or 1.
  virtual void SetMeshOrientationVsSurfacicShell(short orientation) = 0;
  // Copies the meshes.
  virtual void ForceDuplicationMode() = 0;
  // Gives the image canonical supports: those of the source's geometry, or of the exact geometry that it refers to.
  virtual void EnableCanonicityTransfer() = 0;

  // 0 with an image, which belongs to the caller; 1 when there is nothing to show; else a failure. With `check` the
  // image must be fit to become a body.
  HRESULT Run(ZEOPolyBody*& image, unsigned char check) override = 0;

  // Null without image. The orientation is that of the image against its source, and stays untouched without one.
  virtual ZEOPolyFace* GetImage(ZEOFace& face, short* orientation = nullptr) const = 0;
  virtual ZEOPolyEdge* GetImage(ZEOEdge& edge, short* orientation = nullptr) const = 0;
  virtual ZEOPolyVertex* GetImage(ZEOVertex& vertex) const = 0;
  // All pairs of one dimension, or with -1 of all.
  virtual HRESULT GetMapOfQDCellToPolyCell(ZEOMapOfPtrToPtr& map, int dimension) const = 0;
  virtual HRESULT GetMapOfPolyCellToQDCell(ZEOMapOfPtrToPtr& map, int dimension) const = 0;

  // Moves the image, which then has meshes of its own and no canonical supports. Null takes the transformation away.
  virtual void SetMatrixPosition(const ZEOMathTransformation* transformation) = 0;
  // Gives the image volumes.
  virtual void EnablePolyVolumeMode() = 0;
  virtual ZEOPolyVolume* GetImage(ZEOVolume& volume) const = 0;
};

// Null without source.
ZEO_OPERATORS_API ZEOQDPolyBodyAdapter* ZEOCreateQDPolyBodyAdapter(ZEOBody* body,
                                                                   ZEOSoftwareConfiguration* configuration);
ZEO_OPERATORS_API ZEOQDPolyBodyAdapter* ZEOCreateQDPolyBodyAdapter(ZEODomain* domain,
                                                                   ZEOSoftwareConfiguration* configuration);
