#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOSoftwareConfiguration;

// Checks the topology of a body: no positions, no meshes.
class ZEO_KERNEL_API ZEOQDPolyCheckUp {
 public:
  // 0 valid, also without domains; 1 errors found; E_FAIL without a body. The body gets the answer as its topological
  // label.
  // Errors: a bounded edge without its two vertices, neighbours in a wire or border loop that share no vertex there, an
  // open border loop, an edge between two faces that run through it in the same sense, an open shell of a volume, two
  // lumps with a common face. Cells that several domains share are none, nor are edges with three faces or more.
  //
  // The freeze mode changes nothing. With the throw level 1, errors are thrown as a ZEOQDPolyInternalError.
  static HRESULT CheckTopo(ZEOBody* body, unsigned char freezeMode = 0,
                           ZEOSoftwareConfiguration* configuration = nullptr, int throwLevel = 0);
  // Appends what it found; the caller releases the lists with ZEOQDPolyAnomaly::ReleaseList.
  static HRESULT CheckTopo(ZEOBody* body, unsigned char freezeMode, ZEOSoftwareConfiguration* configuration,
                           ZEOListPtrZEOQDPolyAnomaly& errors, ZEOListPtrZEOQDPolyAnomaly& warnings, int throwLevel);
};
