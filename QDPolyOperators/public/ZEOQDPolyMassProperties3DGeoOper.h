#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

class ZEOBody;
class ZEOEdge;
class ZEOFace;
class ZEOQDPolyMassProperties3DGeoExt;

// Measures a polyhedral body, face or edge: of solids the volume and the area of their outer shells, without walls
// between volumes; of shells the area, of wires the length. What lies loose beside solids doesn't count, nor do wires
// beside shells. One of several volumes is measured as a body of its own, which ZEOQDPolyExtractCellsTopOper makes. The
// getters run the operator when it wasn't.
class ZEO_OPERATORS_API ZEOQDPolyMassProperties3DGeoOper : public ZEOQDPolyGeoOperator {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyMassProperties3DGeoOper, ZEOQDPolyGeoOperator, ZEOQDPolyMassProperties3DGeoExt)

  // What is asked for, as the sum of these. It changes dumps and records alone: everything is measured.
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
  // Of the volume, else of area or length.
  ZEOMathPoint GetCenterOfGravity() const;
  // About the centre, for density 1.
  ZEOMath3x3Matrix GetInertiaMatrix() const;

  // Not known.
  double GetVolumeRelativeError(unsigned char& available) const;
  double GetWetAreaRelativeError(unsigned char& available) const;
  void GetCenterOfGravityRelativeError(unsigned char& available, double* const, double* const) const;
};

// Null for what is not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOBody* body);
ZEO_OPERATORS_API ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOEdge* edge);
ZEO_OPERATORS_API ZEOQDPolyMassProperties3DGeoOper* ZEOCreatePolyMassProperties3DGeoOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOFace* face);
