#pragma once

#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

#include "ZEOQDPolyOffsetWireEngine.h"

// How a wire is drafted.
struct ZEOQDPolyDraft {
  double angle = 0;              // Against the normal of the plane.
  std::optional<double> length;  // Along the draft; without one the draft goes to the plane.
  unsigned char coneEnvelope = 0;
  unsigned char planarInterpolation = 0;

  // At vertices of the wire, in place of the values above.
  std::unordered_map<const ZEOVertex*, double> angles, lengths;
  // In which each vertex moves in the plane.
  std::unordered_map<const ZEOVertex*, ZEOMathDirection2D> directions;

  // Where an end of an open wire is to go.
  struct Deviation {
    ZEOMathPoint target;
    int type;  // 0 only moves the end. Else the wire is also cut, or goes on around the input's end.
  };
  std::array<std::optional<Deviation>, 2> deviations;

  bool IsByHeight() const { return !length && lengths.empty(); }
};

// Offsets one wire as the trace of a draft, a surface that leaves the wire at an angle to the plane's normal.
//
// By height, a point moves so far in the plane that the surface reaches it there. By length, it moves so far along the
// surface. With a cone envelope, the surface touches the cones that stand on the wire.
class ZEOQDPolyDraftOffsetWireEngine : public ZEOQDPolyOffsetWireEngine {
 public:
  ZEOQDPolyDraftOffsetWireEngine(ZEOSoftwareConfiguration* configuration, ZEOGeoPolyFactory& factory, ZEOBody& wireBody,
                                 ZEOWire& wire, const ZEOMathPlane& plane, const ZEOQDPolyOffsetWireOptions& options,
                                 const ZEOQDPolyDraft& draft)
      : ZEOQDPolyOffsetWireEngine(configuration, factory, wireBody, {&wire}, plane, options), _Draft(draft) {}

 private:
  // What the draft does at one vertex, or between two of them.
  struct Motion {
    double across, along;  // In the plane, and along its normal.
  };

  HRESULT PrepareLocalOffsetValues() override;
  Point EvalPoint(double place, const ZEOMathPoint& point) const override;
  double FindBend(const ZEOMathPoint& from, const ZEOMathPoint& to) const override;
  void SetBarAngles(const std::vector<ZEOPolyBar2D*>& bars) const override;
  void ConfigureOffsetRule(ZEOQDPolyOffsetWireEngineRule2D& rule, int sign, int orientation) const override;
  std::optional<ZEOMathVector> MoveTangent(const ZEOMathVector& tangent, const ZEOVertex& vertex) const override;
  HRESULT ChangeExtremities(Chain& chain) const override;

  // Where all points move alike, bars have to tell how the cones on them lie.
  bool HasConeAngles() const {
    return _Draft.coneEnvelope && !_Draft.IsByHeight() && _Draft.angles.empty() && _Draft.lengths.empty();
  }
  double GetHeight(const ZEOMathPoint& point) const { return _Plane.GetSignedDistance(point); }
  double GetSlope(double angle) const { return std::abs(std::tan(angle)); }
  Motion EvalMotion(double angle, double length, double height) const;
  void SetDirectionAngles(const std::vector<ZEOPolyBar2D*>& bars) const;

  HRESULT ChangeStart(Chain& chain, const ZEOQDPolyDraft::Deviation& deviation, ZEOVertex& origin, int side) const;
  static void MoveStart(Chain& chain, const ZEOMathPoint& target);
  HRESULT DeformStart(Chain& chain, const ZEOMathPoint& target) const;
  void TurnStart(Chain& chain, const ZEOMathPoint& target, ZEOVertex& origin) const;
  HRESULT CutStart(Chain& chain, const ZEOMathPoint& target, ZEOVertex& origin, int side) const;

  const ZEOQDPolyDraft _Draft;
  // At each vertex of the wire; that of a closed one stands at both ends. The last two only with planar interpolation.
  std::vector<double> _Angles, _Lengths;
  std::vector<double> _Across, _Along;
};
