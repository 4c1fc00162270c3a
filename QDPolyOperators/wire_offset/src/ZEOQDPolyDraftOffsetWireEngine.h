#pragma once

#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

#include "ZEOQDPolyOffsetWireEngine.h"

// How a wire is drafted.
struct ZEOQDPolyDraft {
  double angle = 0;              // against the normal of the plane
  std::optional<double> length;  // along the draft; without it, the draft reaches the plane
  unsigned char coneEnvelope = 0;
  unsigned char planarInterpolation = 0;

  // Values at vertices of the wire, which replace those above.
  std::unordered_map<const ZEOVertex*, double> angles, lengths;
  // The directions in which the vertices move in the plane.
  std::unordered_map<const ZEOVertex*, ZEOMathDirection2D> directions;

  // The point to which an end of an open wire is moved.
  struct Deviation {
    ZEOMathPoint target;
    int type;  // 0 only moves the end; otherwise the wire is also cut, or continued around the input's end
  };
  std::array<std::optional<Deviation>, 2> deviations;

  bool IsByHeight() const { return !length && lengths.empty(); }
};

// Offsets one wire as the trace of a draft: a surface that leaves the wire at an angle to the plane's normal.
//
// By height, a point moves in the plane to where the surface reaches the plane. By length, it moves by that length
// along the surface. With a cone envelope, the surface touches the cones that stand on the wire.
class ZEOQDPolyDraftOffsetWireEngine : public ZEOQDPolyOffsetWireEngine {
 public:
  ZEOQDPolyDraftOffsetWireEngine(ZEOSoftwareConfiguration* configuration, ZEOGeoPolyFactory& factory, ZEOBody& wireBody,
                                 ZEOWire& wire, const ZEOMathPlane& plane, const ZEOQDPolyOffsetWireOptions& options,
                                 const ZEOQDPolyDraft& draft)
      : ZEOQDPolyOffsetWireEngine(configuration, factory, wireBody, {&wire}, plane, options), _Draft(draft) {}

 private:
  // How the draft moves a vertex, or a point between two of them.
  struct Motion {
    double across, along;  // in the plane, and along its normal
  };

  HRESULT PrepareLocalOffsetValues() override;
  Point EvalPoint(double place, const ZEOMathPoint& point) const override;
  double FindBend(const ZEOMathPoint& from, const ZEOMathPoint& to) const override;
  void SetBarAngles(const std::vector<ZEOPolyBar2D*>& bars) const override;
  void ConfigureOffsetRule(ZEOQDPolyOffsetWireEngineRule2D& rule, int sign, int orientation) const override;
  std::optional<ZEOMathVector> MoveTangent(const ZEOMathVector& tangent, const ZEOVertex& vertex) const override;
  HRESULT ChangeExtremities(Chain& chain) const override;

  // If all points move in the same way, bars need angles that define how the cones on them lie.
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
  // By vertex of the wire; the first vertex of a closed one is also the last entry. The last two are only used with
  // planar interpolation.
  std::vector<double> _Angles, _Lengths;
  std::vector<double> _Across, _Along;
};
