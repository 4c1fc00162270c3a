#pragma once

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOCurve;
class ZEOPoint;
class ZEOQDPolyDistanceBBOperand;
class ZEOSurface;

// One of the two result points of a distance. It is moved from the tessellation onto the exact geometry of its cell.
// Meanwhile, the data are collected that are needed to decide whether the other point lies inside the volume on this
// side.
class ZEOQDPolyDistanceSide {
 public:
  ZEOQDPolyDistanceSide(ZEOQDPolyDistanceBBOperand& operand, const ZEOQDPolyExpertToolKit& toolKit,
                        ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOCell* cell,
                        const ZEOMathPoint& point);

  ZEOCell* cell;
  ZEOMathPoint point;
  ZEOPoint* geoPoint = nullptr;  // in the factory

  // Prepares for `IsContaining`. Only solids have an inside.
  void PrepareContainmentCheck();
  // Moves the point onto the exact geometry. Afterwards there is a point in the factory, unless it lies outside the
  // model. Returns E_FAIL without a cell.
  HRESULT MoveOntoGeometry(ZEOIPolyPoint* polyPoint);
  // Returns whether the other point lies inside the solid. Requires that `MoveOntoGeometry` was called.
  unsigned char IsContaining(const ZEOMathPoint& other, int rank);
  // Returns a cell of another connected part of the other side that lies inside the solid of this side, or null if
  // there is none.
  ZEOCell* FindPartInside(const ZEOQDPolyDistanceSide& other) const;
  // Returns the volume of the solid that contains the point.
  ZEOCell* FindVolumeAt(const ZEOMathPoint& place) const;
  // Keeps the present cell if `newCell` is null.
  void MoveTo(ZEOCell* newCell, const ZEOMathPoint& place);

 private:
  void MoveOntoCurve(ZEOEdge& edge, ZEOCurve& curve);
  void MoveOntoCurve(ZEOEdge& edge, ZEOGeoPolyCurve& curve, ZEOIPolyPoint* polyPoint);
  void MoveOntoSurface(ZEOFace& face, ZEOSurface& surface, short orientation);
  void MoveOntoSurface(ZEOFace& face, ZEOGeoPolySurface& surface, short orientation, ZEOIPolyPoint* polyPoint);
  void TakeNormals(ZEOEdge& edge, const ZEOCrvParam& param);
  void TakeNormal(ZEOFace& face, ZEOMathDirection normal, short orientation);
  bool IsInBox(const ZEOMathPoint& other) const;
  HRESULT IsEnclosing(ZEOQDPolyDistanceBBOperand& solid, const ZEOMathPoint& other) const;
  short GetSide(const ZEOMathPoint& other) const;

  ZEOQDPolyDistanceBBOperand& _Operand;
  const ZEOQDPolyExpertToolKit& _ToolKit;
  ZEOGeoPolyFactory& _Factory;
  ZEOSoftwareConfiguration& _Configuration;
  const ZEOTolerance& _Tolerance;

  ZEOBody* _Solid = nullptr;  // only set if its inside is requested
  ZEOListPtrZEOFace _Faces;   // faces around the point, with their normals into the matter
  ZEOListValZEOMathDirection _Inwards;
};
