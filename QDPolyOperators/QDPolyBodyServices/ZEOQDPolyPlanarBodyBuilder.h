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

// Makes a finite body of an infinite plane: one triangle that covers the section of the plane with a box.
// The box is the caller's; each run inflates it a little.
class ZEO_OPERATORS_API ZEOQDPolyPlanarBodyBuilder {
 public:
  ZEOQDPolyPlanarBodyBuilder(const ZEOMathPlane& plane, ZEOMathBox& box, ZEOGeoPolyFactory& factory,
                             ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyPlanarBodyBuilder(const ZEOMathPlane& plane, ZEOMathOBB& box, ZEOGeoPolyFactory& factory,
                             ZEOSoftwareConfiguration* configuration);

  void ResetPlane(const ZEOMathPlane& plane) { _Plane = plane; }
  // Below 1 the face is turned round against the plane.
  void SetOutputOrientationVsInputOri(short orientation) { _OutputOrientation = orientation < 1 ? -1 : 1; }

  // Adds the face to the body, or to a new one when there is none yet. 1 when the plane misses the box.
  // The exact surface, if any, is the one that the face stands for.
  [[nodiscard]] HRESULT Run(ZEOBody*& body, ZEOFace*& face, ZEOSurface* surface);
  // The same with a polyhedral body. With `check` the answer is that of a check of the whole body: 1 when faces cross.
  [[nodiscard]] HRESULT Run(ZEOPolyBody*& body, ZEOPolyFace*& face, unsigned char check);

 private:
  HRESULT ComputeTriangle();
  ZEOPolyFace* AddFace(ZEOPolyBody& body) const;

  ZEOMathPlane _Plane;
  ZEOMathBox* _Box = nullptr;  // One of the two.
  ZEOMathOBB* _OrientedBox = nullptr;
  ZEOGeoPolyFactory& _Factory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
  short _OutputOrientation = 1;
  ZEOMathPoint _Corners[3];
};
