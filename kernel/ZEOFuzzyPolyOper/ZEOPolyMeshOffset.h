#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOKVXProgressBar;

// Offsets a mesh on a grid of voxels. The result is closed, but for that of an open skin, and doesn't pass through
// itself; it lies no farther from the true offset than half the diagonal of a voxel plus the tolerance of the
// decimation.
//
// Without a mode the mesh is the skin of solids and faces out of the matter, voids included; so does the result. A
// distance above 0 adds matter. Below 0, the result keeps away from faces inside other matter, too.
// In skin mode the mesh is a manifold surface, closed or not. The result lies on the side to which it faces, below 0 on
// the other one, and faces the same way. Where the mesh ends, it ends some voxels farther out.
// In envelope mode the mesh may be anything; the result are the closed surfaces at the absolute distance around it,
// with triangles that face away from it.
class ZEO_KERNEL_API ZEOPolyMeshOffset {
 public:
  static constexpr int MinDepth = 6, MaxDepth = 14;

  // E_FAIL for a depth outside the limits or a mesh without triangles.
  HRESULT GetVoxelSize(double& size) const;

  void SetProgressBar(ZEOKVXProgressBar* progressBar) { _progressBar = progressBar; }  // not owned
  void SetEnvelopeMode(unsigned char on) { _isEnvelope = on; }
  void SetSkinMode(unsigned char on) { _isSkin = on; }
  // The result stays free of crossings.
  void SetDecimation(double tolerance) { _decimationTolerance = tolerance; }

  // Adds the result to the mesh for it. When nothing is left, nothing is added.
  // E_FAIL also for a distance below 2 voxels, and when the progress bar stops the run.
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

// Null for a missing mesh. The caller deletes the object.
ZEO_KERNEL_API ZEOPolyMeshOffset* ZEOCreateZEOPolyMeshOffset(ZEOSoftwareConfiguration* configuration,
                                                             const ZEOTolerance& tolerance, const ZEOIPolyMesh* in,
                                                             ZEOIPolyMesh* out, double distance, int depth);
