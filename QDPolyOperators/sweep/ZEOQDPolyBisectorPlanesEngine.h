#pragma once

#include <optional>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"

class ZEOQDPolyPointOnWire;
class ZEOWire;

// Computes the direction of the wires of a body at each of their vertices, projected onto a plane. It lies halfway
// between the directions of the two edges there.
class ZEO_OPERATORS_API ZEOQDPolyBisectorPlanesEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  ZEOQDPolyBisectorPlanesEngine(ZEOGeoPolyFactory& factory, ZEOBody& wireBody, ZEOSoftwareConfiguration* configuration,
                                const ZEOMathPlane& plane);

  // Turns the directions by a quarter turn, to the left (1) or to the right (-1) of the wire. By default, they lead
  // along it.
  void SetSide(short side) { _Side = side; }
  // Lists corners, too, even if they have no direction.
  void KeepCorners() { _KeepCorners = true; }

  struct Bisector {
    ZEOVertex* vertex;
    ZEOMathVector2D direction;
    bool isCorner;
  };
  std::vector<Bisector> ComputeBisectorDirections() const;

 protected:
  // The direction and the bend of a wire at a vertex.
  struct Turn {
    std::optional<ZEOMathVector2D> direction;
    bool isCorner = false;
    double angle = 0;  // angle by which the wire turns, from the edge before to the edge behind
  };
  Turn FindTurn(const ZEOWire& wire, int rank) const;

  const ZEOMathPlane _Plane;

 private:
  // The directions at both ends of an edge in the plane, along the wire. Empty where the bar is perpendicular to the
  // plane.
  struct EdgeDirections {
    std::optional<ZEOMathVector2D> atStart, atEnd;
    bool isStraight = false;
  };
  std::optional<ZEOMathVector2D> GetWay(const ZEOMathPoint& from, const ZEOMathPoint& to) const;
  EdgeDirections GetEdgeDirections(const ZEOWire& wire, int rank) const;

  short _Side = 0;
  bool _KeepCorners = false;
};

// Computes the plane that crosses a wire at one vertex, bisects its bend, and contains the reference direction. The
// vertex may also lie near the wire without belonging to it.
class ZEO_OPERATORS_API ZEOQDPolyVertexBisectorEngine : public ZEOQDPolyBisectorPlanesEngine {
 public:
  ZEOQDPolyVertexBisectorEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& wireBody,
                                ZEOVertex& vertex, const ZEOMathDirection& direction);

  HRESULT ComputeBisectorPlane();
  const ZEOMathPlane& GetBisectorPlane() const { return _BisectorPlane; }
  // Returns half the angle by which the wire turns at the vertex.
  double GetHalfAngle() const { return _HalfAngle; }

 private:
  ZEORef<ZEOQDPolyPointOnWire> FindPointOnWire() const;
  std::vector<ZEOMathVector> FindTangents(const ZEOQDPolyPointOnWire& point);

  ZEOVertex& _Vertex;
  ZEOMathPlane _BisectorPlane;
  double _HalfAngle = 0;
};
