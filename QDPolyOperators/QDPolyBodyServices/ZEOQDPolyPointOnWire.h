#pragma once

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"

class ZEOMathDirection;

// A point on a cell of a wire, with the place of the cell in the wire: points of one wire can be ordered and measured
// along it.
class ZEO_OPERATORS_API ZEOQDPolyPointOnWire : public ZEOPolyRefCounted {
 public:
  // New ones, with one reference for the caller. The rank of an edge counts from 1, that of a vertex tells how many
  // edges lie before it; the orientation is that of the edge in the wire.
  static ZEOQDPolyPointOnWire* CreatePointOnWireCell(ZEOWire& wire, ZEOQDPolyCellPoint& point, int rank,
                                                     short orientation);
  static ZEOQDPolyPointOnWire* CreatePointOnWireEdge(ZEOWire& wire, ZEOEdge& edge, const ZEOCrvParam& param, int rank,
                                                     short orientation);
  static ZEOQDPolyPointOnWire* CreatePointOnWireEdge(ZEOWire& wire, ZEOEdge& edge, int position, int rank,
                                                     short orientation);
  static ZEOQDPolyPointOnWire* CreatePointOnWireVertex(ZEOWire& wire, ZEOVertex& vertex, int rank);

  ZEOWire& GetWire() const { return _Wire; }
  ZEOQDPolyCellPoint& GetCellPoint() const { return *_CellPoint; }
  int GetCellRank() const { return _SignedRank < 0 ? -_SignedRank : _SignedRank; }
  short GetCellOriInWire() const { return _SignedRank < 0 ? -1 : 1; }
  unsigned char GetMathPoint(ZEOMathPoint& point) const { return _CellPoint->GetMathPoint(point); }

  // -1 when the first one comes first along the wire, 1 when it comes last, 0 at the same place.
  static int CompareLocationsOfPointsOnWire(const ZEOQDPolyPointOnWire& first, const ZEOQDPolyPointOnWire& second);
  // Points at the same place as the first of them keep their order. Always 0.
  static HRESULT SortListOfPointsOnWire(const ZEORawCollPV& points, ZEORawCollPV& sorted);

  double ComputeLengthFromStart() const;
  double ComputeLengthToEnd() const;
  // On a closed wire also across its closing vertex. E_FAIL for a point of another wire, and on an open wire for one
  // that comes later.
  HRESULT ComputeLengthFromLeftPointOnWire(const ZEOQDPolyPointOnWire& left, double& length) const;

  // Along the wire. At a vertex that of the edge before, then that of the edge after. On an edge one; with the flag two
  // at an inner point of the polyline. E_FAIL when there is none.
  HRESULT RetrieveTangentDirections(unsigned char bothSides, ZEOMathDirection directions[2], int& count) const;

 protected:
  ZEOQDPolyPointOnWire(ZEOWire& wire, ZEORef<ZEOQDPolyCellPoint> point, int signedRank);
  ~ZEOQDPolyPointOnWire() override;

 private:
  // The same without any tolerance.
  static int CompareWirePointsInList(const ZEOQDPolyPointOnWire& first, const ZEOQDPolyPointOnWire& second);
  // The edge of a point on an edge, null at a vertex.
  const ZEOEdge* GetEdge() const { return ZEOKVXCast<ZEOEdge>(&_CellPoint->GetCell()); }
  // From the point to the end of its edge where the wire enters (1) or leaves it (-1); 0 at a vertex.
  double ComputeLengthOnEdge(short end) const;

  ZEOWire& _Wire;
  ZEORef<ZEOQDPolyCellPoint> _CellPoint;
  int _SignedRank;  // Negative when the wire uses the edge against its direction.
};
