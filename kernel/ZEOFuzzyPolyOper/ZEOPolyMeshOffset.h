#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOKVXProgressBar;

// Offsets a mesh on a grid of voxels. The result is closed, except for that of an open skin, and doesn't intersect
// itself. Its distance from the true offset is at most half the diagonal of a voxel plus the tolerance of the
// decimation.
//
// By default, the mesh must be the skin of solids, including voids, with triangles that face out of the matter; so do
// those of the result. A distance above 0 adds matter. Below 0, the result also keeps away from faces inside other
// matter.
//
// In skin mode, the mesh is a manifold surface, closed or not. The result lies on the side that the mesh faces, or for
// a negative distance on the other one, and has the same orientation. Where the mesh ends, the result extends some
// voxels farther.
//
// In envelope mode, the mesh may be anything. The result consists of the closed surfaces at the absolute distance
// around it, with triangles that face away from it.
class ZEO_KERNEL_API ZEOPolyMeshOffset {
 public:
  static constexpr int MinDepth = 6, MaxDepth = 14;

  // Returns E_FAIL if the depth is out of range, or if the mesh has no triangles.
  HRESULT GetVoxelSize(double& size) const;

  void SetProgressBar(ZEOKVXProgressBar* progressBar) { _progressBar = progressBar; }  // not owned
  void SetEnvelopeMode(unsigned char on) { _isEnvelope = on; }
  void SetSkinMode(unsigned char on) { _isSkin = on; }
  // Simplifies the result with this tolerance. It still doesn't intersect itself.
  void SetDecimation(double tolerance) { _decimationTolerance = tolerance; }

  // Adds the result to the output mesh. If nothing is left, nothing is added. Returns E_FAIL also for a distance of
  // less than 2 voxels, and if the progress bar stops the run.
  [[nodiscard]] HRESULT Run();
  unsigned char HasBeenInterrupted() const { return _isInterrupted; }

 private:
  friend ZEO_KERNEL_API ZEOPolyMeshOffset* ZEOCreateZEOPolyMeshOffset(ZEOSoftwareConfiguration*, const ZEOTolerance&,
                                                                      const ZEOIPolyMesh*, ZEOIPolyMesh*, double, int);
  ZEOPolyMeshOffset(const ZEOTolerance& tolerance, const ZEOIPolyMesh& in, ZEOIPolyMesh& out, double distance,
                    int depth);

  bool Continues(double percent);

  ZEOTolerance _tolerance;
  ZEORef<const ZEOIPolyMesh> _in;
  ZEORef<ZEOIPolyMesh> _out;
  double _distance;
  int _depth;
  ZEOKVXProgressBar* _progressBar = nullptr;
  unsigned char _isEnvelope = 0, _isSkin = 0;
  double _decimationTolerance = 0;
  unsigned char _isInterrupted = 0;  // by the progress bar
};

// Returns null if a mesh is missing. The caller deletes the object.
ZEO_KERNEL_API ZEOPolyMeshOffset* ZEOCreateZEOPolyMeshOffset(ZEOSoftwareConfiguration* configuration,
                                                             const ZEOTolerance& tolerance, const ZEOIPolyMesh* in,
                                                             ZEOIPolyMesh* out, double distance, int depth);
