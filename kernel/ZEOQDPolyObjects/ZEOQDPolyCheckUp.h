#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOSoftwareConfiguration;

// Checks the topology of a body, but no positions or meshes.
class ZEO_KERNEL_API ZEOQDPolyCheckUp {
 public:
  // Returns 0 if the body is valid (also without domains), 1 if errors were found, and E_FAIL without a body. The body
  // gets the result as its topological label.
  //
  // These are errors: a bounded edge without its two vertices, neighbours in a wire or border loop without a common
  // vertex, an open border loop, a shell in several parts, an edge between two faces that run through it in the same
  // direction, an open shell of a volume, and lumps with a common face. Cells in several domains are valid, and so are
  // edges with three or more faces.
  //
  // `freezeMode` has no effect. With `throwLevel` 1, errors are thrown as a ZEOQDPolyInternalError.
  static HRESULT CheckTopo(ZEOBody* body, unsigned char freezeMode = 0,
                           ZEOSoftwareConfiguration* configuration = nullptr, int throwLevel = 0);
  // Appends the anomalies that it finds. The caller releases the lists with ZEOQDPolyAnomaly::ReleaseList.
  static HRESULT CheckTopo(ZEOBody* body, unsigned char freezeMode, ZEOSoftwareConfiguration* configuration,
                           ZEOListPtrZEOQDPolyAnomaly& errors, ZEOListPtrZEOQDPolyAnomaly& warnings, int throwLevel);
};
