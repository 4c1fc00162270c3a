#pragma once

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"

class ZEOMathDirection;

// A point on a cell of a wire, with the position of the cell in the wire. So points of one wire can be ordered and
// measured along it.
class ZEO_OPERATORS_API ZEOQDPolyPointOnWire : public ZEOPolyRefCounted {
 public:
  // Create a point, with one reference for the caller. The rank of an edge counts from 1; the rank of a vertex is the
  // number of edges before it. `orientation` is that of the edge in the wire.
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

  // Returns -1 if `first` comes before `second` along the wire, 1 if it comes after it, and 0 at the same position.
  static int CompareLocationsOfPointsOnWire(const ZEOQDPolyPointOnWire& first, const ZEOQDPolyPointOnWire& second);
  // Sorts points along their wire. Points at the same position as the first of them keep their order. Always returns 0.
  static HRESULT SortListOfPointsOnWire(const ZEORawCollPV& points, ZEORawCollPV& sorted);

  double ComputeLengthFromStart() const;
  double ComputeLengthToEnd() const;
  // Computes the length from `left` to this point, on a closed wire also across its closing vertex. Returns E_FAIL if
  // the points are on different wires, and on an open wire if `left` comes after this point.
  HRESULT ComputeLengthFromLeftPointOnWire(const ZEOQDPolyPointOnWire& left, double& length) const;

  // Gets the tangents in the direction of the wire. At a vertex, these are the tangent of the edge before it and that
  // of the edge after it. On an edge there is one, or with `bothSides` two at an inner point of the polyline. Returns
  // E_FAIL if there is none.
  HRESULT RetrieveTangentDirections(unsigned char bothSides, ZEOMathDirection directions[2], int& count) const;

 protected:
  ZEOQDPolyPointOnWire(ZEOWire& wire, ZEORef<ZEOQDPolyCellPoint> point, int signedRank);
  ~ZEOQDPolyPointOnWire() override;

 private:
  // Compares like `CompareLocationsOfPointsOnWire`, but without a tolerance.
  static int CompareWirePointsInList(const ZEOQDPolyPointOnWire& first, const ZEOQDPolyPointOnWire& second);
  // Returns the edge of the point, or null if it is at a vertex.
  const ZEOEdge* GetEdge() const { return ZEOKVXCast<ZEOEdge>(&_CellPoint->GetCell()); }
  // Returns the length from the point to the end of its edge where the wire enters it (`end` 1) or leaves it (-1).
  // Returns 0 at a vertex.
  double ComputeLengthOnEdge(short end) const;

  ZEOWire& _Wire;
  ZEORef<ZEOQDPolyCellPoint> _CellPoint;
  int _SignedRank;  // negative if the wire uses the edge against its direction
};
