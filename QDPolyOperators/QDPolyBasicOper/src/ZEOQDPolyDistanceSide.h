#pragma once

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOCurve;
class ZEOPoint;
class ZEOQDPolyDistanceBBOperand;
class ZEOSurface;

// One of the two points of a distance, on its way from the tessellation to the geometry of its cell. On the way it
// learns what tells later whether the other point lies inside the volume of this side.
class ZEOQDPolyDistanceSide {
 public:
  ZEOQDPolyDistanceSide(ZEOQDPolyDistanceBBOperand& operand, const ZEOQDPolyExpertToolKit& toolKit,
                        ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration, ZEOCell* cell,
                        const ZEOMathPoint& point);

  ZEOCell* cell;
  ZEOMathPoint point;
  ZEOPoint* geoPoint = nullptr;  // In the factory.

  // Only solids have an inside.
  void ExpectContainment();
  // Then there is a point in the factory, unless it lies outside the model. E_FAIL without a cell.
  HRESULT MoveOntoGeometry(ZEOIPolyPoint* polyPoint);
  // Needs the move.
  unsigned char IsContaining(const ZEOMathPoint& other, int rank);
  // A cell of another connected part of the other side, which lies inside the solid of this one. Null without.
  ZEOCell* FindPartInside(const ZEOQDPolyDistanceSide& other) const;
  // The volume of the solid that holds the point.
  ZEOCell* FindVolumeAt(const ZEOMathPoint& place) const;
  // Without a new cell the present one stays.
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

  ZEOBody* _Solid = nullptr;  // When its inside is asked for.
  ZEOListPtrZEOFace _Faces;   // Around the point, with their normals into the matter.
  ZEOListValZEOMathDirection _Inwards;
};
