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

// Converts a body or domain with polyhedral geometry into a polyhedral body, its image, and records which cells
// correspond. Create it, set its options, run it once, query it, delete it. The image shares the meshes of the source.
//
//   const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(body, configuration));
//   ZEORef<ZEOPolyBody> image;
//   if (!adapter || adapter->Run(image.Out(), 0) != S_OK) return E_FAIL;
//   ZEOPolyFace* polyFace = adapter->GetImage(*face);
//
// ZEOQDPolyBodyPrivateAdapter::Iterator visits all pairs of cells.
class ZEO_OPERATORS_API ZEOQDPolyBodyAdapter : public ZEOPQDPolyBodyAdapter {
 public:
  // Sets the orientation of the triangles of free shells relative to the oriented normals: -1 (the default), as on
  // solids, or 1.
  virtual void SetMeshOrientationVsSurfacicShell(short orientation) = 0;
  // Copies the meshes instead of sharing them.
  virtual void ForceDuplicationMode() = 0;
  // Gives the image canonical supports: those of the source's geometry, or of the exact geometry to which it refers.
  virtual void EnableCanonicityTransfer() = 0;

  // Returns 0 and an image, which belongs to the caller, 1 if there is nothing to convert, otherwise a failure. With
  // `check`, the run fails if the image can't become a valid body.
  HRESULT Run(ZEOPolyBody*& image, unsigned char check) override = 0;

  // Return null if there is no image. `orientation` is that of the image relative to its source; it isn't written if
  // there is no image.
  virtual ZEOPolyFace* GetImage(ZEOFace& face, short* orientation = nullptr) const = 0;
  virtual ZEOPolyEdge* GetImage(ZEOEdge& edge, short* orientation = nullptr) const = 0;
  virtual ZEOPolyVertex* GetImage(ZEOVertex& vertex) const = 0;
  // Get all pairs of one dimension, or with -1 of all dimensions.
  virtual HRESULT GetMapOfQDCellToPolyCell(ZEOMapOfPtrToPtr& map, int dimension) const = 0;
  virtual HRESULT GetMapOfPolyCellToQDCell(ZEOMapOfPtrToPtr& map, int dimension) const = 0;

  // Moves the image, which then has its own meshes and no canonical supports. Null removes the transformation.
  virtual void SetMatrixPosition(const ZEOMathTransformation* transformation) = 0;
  // Creates volumes in the image.
  virtual void EnablePolyVolumeMode() = 0;
  virtual ZEOPolyVolume* GetImage(ZEOVolume& volume) const = 0;
};

// Return null without a source.
ZEO_OPERATORS_API ZEOQDPolyBodyAdapter* ZEOCreateQDPolyBodyAdapter(ZEOBody* body,
                                                                   ZEOSoftwareConfiguration* configuration);
ZEO_OPERATORS_API ZEOQDPolyBodyAdapter* ZEOCreateQDPolyBodyAdapter(ZEODomain* domain,
                                                                   ZEOSoftwareConfiguration* configuration);
