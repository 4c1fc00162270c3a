#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOFace;
class ZEOPolySurfParam;
class ZEOSurParam;

// Converts parameters of one kind to another.
class ZEO_KERNEL_API ZEOQDPolyParamTools {
 public:
  // Returns the same position as a parameter of the face's polyhedral surface. Returns E_FAIL for a position on another
  // mesh.
  static HRESULT ConvertParamOnPolyFace(const ZEOPolySurfParam& polyParam, ZEOFace& face, ZEOSurParam& param);
};
