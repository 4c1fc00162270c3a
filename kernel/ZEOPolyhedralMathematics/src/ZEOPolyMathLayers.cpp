// The functions of surfaces and curves for their canonical supports. They are here because the interfaces only have
// forward declarations of these classes.

#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurface.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"

HRESULT ZEOIPolySurface::SetMathSupport(ZEOPolyMathSurfaceSupport* support) {
  _support = ZEORef<ZEOPolyRefCounted>::Share(support);
  return S_OK;
}

HRESULT ZEOIPolySurface::GetMathSupport(ZEOPolyMathSurfaceSupport*& support) const {
  support = _support ? static_cast<ZEOPolyMathSurfaceSupport*>(_support.Get())->Share() : nullptr;
  return support ? S_OK : S_FALSE;
}

HRESULT ZEOIPolyCurve::SetMathSupport(ZEOPolyMathCurveSupport* support) {
  _support = ZEORef<ZEOPolyRefCounted>::Share(support);
  return S_OK;
}

HRESULT ZEOIPolyCurve::GetMathSupport(ZEOPolyMathCurveSupport*& support) const {
  support = static_cast<ZEOPolyMathCurveSupport*>(ZEORef<ZEOPolyRefCounted>(_support).Detach());
  return support ? S_OK : S_FALSE;
}
