/*
 * Carries a parameter on a polyhedral surface over to the surface of a face.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyParamTools.h"

#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"

HRESULT ZEOQDPolyParamTools::ConvertParamOnPolyFace(const ZEOPolySurfParam& polyParam, ZEOFace& face,
                                                    ZEOSurParam& param) {
  const ZEOGeoPolySurface* surface = face.GetPolySurface();
  const ZEOGeoPolySurface* given = ZEOKVXCast<ZEOGeoPolySurface>(polyParam.GetSurface());
  // A mesh point means something only on its own mesh, so different meshes are refused, and param
  // then stays unchanged.
  if (!surface || !given || surface->GetMesh() != given->GetMesh()) return E_FAIL;
  param = ZEOSurParam(polyParam.GetMeshPoint(), surface);
  return S_OK;
}
