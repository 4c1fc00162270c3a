#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOFace;
class ZEOPolySurfParam;
class ZEOSurParam;

// Parameters of one kind as those of another.
class ZEO_KERNEL_API ZEOQDPolyParamTools {
 public:
  // The same place as a parameter of the face's polyhedral surface. E_FAIL for a place on another mesh.
  static HRESULT ConvertParamOnPolyFace(const ZEOPolySurfParam& polyParam, ZEOFace& face, ZEOSurParam& param);
};
