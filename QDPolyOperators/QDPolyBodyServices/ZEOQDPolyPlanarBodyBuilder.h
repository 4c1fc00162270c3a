#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOBody;
class ZEOFace;
class ZEOGeoPolyFactory;
class ZEOMathBox;
class ZEOMathOBB;
class ZEOPolyBody;
class ZEOPolyFace;
class ZEOSurface;

// Creates a finite body for an infinite plane: one triangle that covers the section of the plane with a box. The box
// belongs to the caller; each run inflates it a little.
class ZEO_OPERATORS_API ZEOQDPolyPlanarBodyBuilder {
 public:
  ZEOQDPolyPlanarBodyBuilder(const ZEOMathPlane& plane, ZEOMathBox& box, ZEOGeoPolyFactory& factory,
                             ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyPlanarBodyBuilder(const ZEOMathPlane& plane, ZEOMathOBB& box, ZEOGeoPolyFactory& factory,
                             ZEOSoftwareConfiguration* configuration);

  void ResetPlane(const ZEOMathPlane& plane) { _Plane = plane; }
  // If `orientation` is below 1, the face is reversed relative to the plane.
  void SetOutputOrientationVsInputOri(short orientation) { _OutputOrientation = orientation < 1 ? -1 : 1; }

  // Adds the face to the body, or to a new one if `body` is null. Returns 1 if the plane misses the box. `surface`,
  // which may be null, is the exact surface that the face represents.
  [[nodiscard]] HRESULT Run(ZEOBody*& body, ZEOFace*& face, ZEOSurface* surface);
  // Adds the face to a polyhedral body. With `check`, the whole body is checked, and 1 is returned if faces cross.
  [[nodiscard]] HRESULT Run(ZEOPolyBody*& body, ZEOPolyFace*& face, unsigned char check);

 private:
  HRESULT ComputeTriangle();
  ZEOPolyFace* AddFace(ZEOPolyBody& body) const;

  ZEOMathPlane _Plane;
  ZEOMathBox* _Box = nullptr;  // one of the two is null
  ZEOMathOBB* _OrientedBox = nullptr;
  ZEOGeoPolyFactory& _Factory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
  short _OutputOrientation = 1;
  ZEOMathPoint _Corners[3];
};
