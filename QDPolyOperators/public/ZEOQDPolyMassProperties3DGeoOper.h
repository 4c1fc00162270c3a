#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

class ZEOBody;
class ZEOEdge;
class ZEOFace;
class ZEOQDPolyMassProperties3DGeoExt;

// Measures a polyhedral body, face or edge: for solids the volume, and the area of their outer shells without walls
// between volumes; for shells the area; for wires the length. Loose parts beside solids are ignored, and so are wires
// beside shells. To measure one of several volumes, make a body of it with ZEOQDPolyExtractCellsTopOper. The getters
// run the operator if necessary.
class ZEO_OPERATORS_API ZEOQDPolyMassProperties3DGeoOper : public ZEOQDPolyGeoOperator {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyMassProperties3DGeoOper, ZEOQDPolyGeoOperator, ZEOQDPolyMassProperties3DGeoExt)

  // Sets what is requested, as a sum of these values. It only affects dumps and records: everything is measured anyway.
  enum Query {
    Compute_Volume = 1,
    Compute_Area = 2,
    Compute_Length = 4,
    Compute_Cog = 8,
    Compute_Inertia = 16,
    Compute_All = 31
  };
  void SetQuery(unsigned char query);

  double GetVolume() const;
  double GetWetArea() const;
  double GetLength() const;
  // Returns the centre of gravity of the volume, or else of the area or of the length.
  ZEOMathPoint GetCenterOfGravity() const;
  // Returns the inertia about the centre of gravity, for density 1.
  ZEOMath3x3Matrix GetInertiaMatrix() const;

  // Relative errors aren't computed: `available` is always 0.
  double GetVolumeRelativeError(unsigned char& available) const;
  double GetWetAreaRelativeError(unsigned char& available) const;
  void GetCenterOfGravityRelativeError(unsigned char& available, double* const, double* const) const;
};

// Return null if the object isn't polyhedral.
ZEO_OPERATORS_API ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOBody* body);
ZEO_OPERATORS_API ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOEdge* edge);
ZEO_OPERATORS_API ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOFace* face);
