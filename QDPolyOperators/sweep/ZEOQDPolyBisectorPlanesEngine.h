#pragma once

#include <optional>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"

class ZEOQDPolyPointOnWire;
class ZEOWire;

// The way in which the wires of a body run through each of their vertices, as a plane shows it: the bisector of both
// edges there.
class ZEO_OPERATORS_API ZEOQDPolyBisectorPlanesEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  ZEOQDPolyBisectorPlanesEngine(ZEOGeoPolyFactory& factory, ZEOBody& wireBody, ZEOSoftwareConfiguration* configuration,
                                const ZEOMathPlane& plane);

  // Directions turn a quarter to the left (1) or to the right (-1) of the wire.
  void SetSide(short side) { _Side = side; }
  // Corners have a direction too, and are listed even without one.
  void KeepCorners() { _KeepCorners = true; }

  struct Bisector {
    ZEOVertex* vertex;
    ZEOMathVector2D direction;
    bool isCorner;
  };
  std::vector<Bisector> ComputeBisectorDirections() const;

 protected:
  // How a wire runs through a vertex.
  struct Turn {
    std::optional<ZEOMathVector2D> direction;
    bool isCorner = false;
    bool isOfStraightEdge = false;  // The direction is that of the one straight edge.
    double angle = 0;               // From the edge before to the edge behind.
  };
  Turn FindTurn(const ZEOWire& wire, int rank) const;

  const ZEOMathPlane _Plane;

 private:
  // In the plane, along the wire; none for a bar that stands upright on it.
  struct EdgeWay {
    std::optional<ZEOMathVector2D> atStart, atEnd;
    bool isStraight = false;
  };
  std::optional<ZEOMathVector2D> GetWay(const ZEOMathPoint& from, const ZEOMathPoint& to) const;
  EdgeWay GetEdgeWay(const ZEOWire& wire, int rank) const;

  short _Side = 0;
  bool _KeepCorners = false;
};

// The plane across a wire at one vertex, which may also only lie near the wire. It contains the reference direction.
class ZEO_OPERATORS_API ZEOQDPolyVertexBisectorEngine : public ZEOQDPolyBisectorPlanesEngine {
 public:
  ZEOQDPolyVertexBisectorEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& wireBody,
                                ZEOVertex& vertex, const ZEOMathDirection& direction);

  HRESULT ComputeBisectorPlane();
  const ZEOMathPlane& GetBisectorPlane() const { return _BisectorPlane; }
  // Half the angle by which the wire turns there.
  double GetHalfAngle() const { return _HalfAngle; }

 private:
  ZEORef<ZEOQDPolyPointOnWire> FindPointOnWire() const;
  std::vector<ZEOMathVector> FindTangents(const ZEOQDPolyPointOnWire& point);

  ZEOVertex& _Vertex;
  ZEOMathPlane _BisectorPlane;
  double _HalfAngle = 0;
};
