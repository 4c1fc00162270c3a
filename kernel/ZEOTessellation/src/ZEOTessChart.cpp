/*
 * Lays the surface of a face out flat, so that it can be cut into triangles in two dimensions. A
 * plane loses one coordinate; a cylinder, cone or sphere within limits of u and v becomes a
 * rectangle, whose columns and rows are fixed when the chart is built. Edge points are projected
 * onto that rectangle and moved exactly onto the side they follow, while inner spots come from the
 * grid between the sides. Both get their place and normal in MakeSpot, so they share one scale.
 */
#include "ZEOTessChart.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOTessChords.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

namespace {

// A plane is looked at along the axis that it crosses most steeply: places keep the coordinates of their points bit for
// bit.
class PlaneChart : public ZEOTessChart {
 public:
  explicit PlaneChart(const ZEOMathPlane& plane) : _normal(plane.GetNormal()) {
    // Dropping the coordinate in which the normal is largest flattens the plane least; on a tie
    // the lower axis wins. The other two follow in cyclic order, which shows the plane from the
    // tip of the normal only if that coordinate is positive, hence the swap. For the normal (0, 0,
    // -1) the axis is 2, and _x and _y change from 0 and 1 to 1 and 0.
    int axis = 0;
    for (int k = 1; k < 3; ++k) {
      if (std::abs(_normal.GetCoord(k)) > std::abs(_normal.GetCoord(axis))) axis = k;
    }
    _x = (axis + 1) % 3;
    _y = (axis + 2) % 3;
    if (_normal.GetCoord(axis) < 0) std::swap(_x, _y);
  }

  bool GetSpots(const std::vector<ZEOMathPoint>& edge, std::vector<ZEOTessSpot>& spots) const override {
    spots.clear();
    for (const ZEOMathPoint& point : edge) {
      spots.push_back({point, ZEOMathPoint2D(point.GetCoord(_x), point.GetCoord(_y)), _normal});
    }
    return true;
  }
  bool AppendInnerSpots(std::vector<ZEOTessSpot>&) const override { return true; }

 private:
  ZEOMathDirection _normal;
  int _x, _y;
};

// A rectangle in (u, v), with straight columns and rows of inner spots. Both are one unit apart in the plane or more,
// so that triangles only join neighbours.
class RectangleChart : public ZEOTessChart {
 public:
  RectangleChart(const ZEOSurface& surface, const ZEOSurLimits& limits, const ZEOKVXTessellateParam& parameters);

  bool GetSpots(const std::vector<ZEOMathPoint>& edge, std::vector<ZEOTessSpot>& spots) const override;
  bool AppendInnerSpots(std::vector<ZEOTessSpot>& spots) const override;

 private:
  struct Param {
    double u, v;
  };
  double GetDistanceFromAxis(const ZEOMathPoint& point) const;
  // On a surface that turns about its axis the distance is the same for every u, so umin will do.
  // This reads _axis, which the constructor must fetch first.
  double GetDistanceFromAxis(double v) const { return GetDistanceFromAxis(GetPoint({_limits.umin, v})); }
  void SetRows(double highestLatitude, const ZEOKVXTessellateParam& parameters);
  bool MoveOntoSide(const std::vector<ZEOMathPoint>& edge, std::vector<Param>& params) const;
  void MoveIntoCorner(Param& param, double distanceFromAxis) const;
  ZEOMathPoint GetPoint(const Param& param) const;
  ZEOTessSpot MakeSpot(const ZEOMathPoint& point, const Param& param) const;

  // Kept by reference, so the surface must outlive the chart.
  const ZEOSurface& _surface;
  const ZEOSurLimits _limits;
  const double _tolerance;
  ZEOMathAxis _axis;
  double _lengthOfV = 1;  // A length for a unit of v.
  int _nbColumns;
  std::vector<double> _rows;  // v from the lower to the upper limit.
  double _xScale, _yScale;
};

RectangleChart::RectangleChart(const ZEOSurface& surface, const ZEOSurLimits& limits,
                               const ZEOKVXTessellateParam& parameters)
    : _surface(surface),
      _limits(limits),
      _tolerance(surface.GetContainer()->GetTolerance().LargeResolutionForLengthTest()) {
  surface.GetAxis(_axis);
  const double angle = limits.umax - limits.umin, extent = limits.vmax - limits.vmin;
  const double low = GetDistanceFromAxis(limits.vmin), high = GetDistanceFromAxis(limits.vmax);
  if (const auto* sphere = ZEOKVXCast<ZEOSphere>(&surface)) {
    // A triangle bulges along both its directions, so each gets half the sag.
    const ZEOKVXTessellateParam halfSag = parameters.WithSag(0.5 * parameters.GetSag());
    // On a sphere v is an angle, and the radius turns it into a length. Elsewhere v already is a
    // length and the factor stays 1.
    _lengthOfV = sphere->GetRadius();
    // Columns are counted on the widest circle of the rectangle: the equator if it lies between
    // the limits, otherwise the wider of the two ends.
    const bool hasEquator = limits.vmin < 0 && limits.vmax > 0;
    _nbColumns = ZEOTessCountChords(hasEquator ? _lengthOfV : std::max(low, high), angle, halfSag);
    const int nbRows = ZEOTessCountChords(_lengthOfV, extent, halfSag);
    for (int k = 0; k <= nbRows; ++k) _rows.push_back(limits.vmin + k * (extent / nbRows));
  } else {
    _nbColumns = ZEOTessCountChords(std::max(low, high), angle, parameters);
    const int nbRows = ZEOTessCountChords(extent, parameters);
    for (int k = 0; k <= nbRows; ++k) _rows.push_back(limits.vmin + k * (extent / nbRows));
    // The few long chords of a small circle would cut deep into a cone on their way to a much larger one.
    const double small = std::min(low, high), large = std::max(low, high);
    if (small > _tolerance && large > 3 * small) {
      // The extra row lies where the cone is three times as wide as at its small end. With
      // distances 1 and 5 the share is 2 / 4 = 0.5, and halfway along the distance is 3. The
      // condition above keeps the share below 1.
      const double share = 2 * small / (large - small);
      _rows.push_back(low < high ? limits.vmin + share * extent : limits.vmax - share * extent);
      std::sort(_rows.begin(), _rows.end());
    }
  }
  double smallestGap = extent;
  for (std::size_t k = 1; k < _rows.size(); ++k) smallestGap = std::min(smallestGap, _rows[k] - _rows[k - 1]);
  const bool isRightHanded = (_axis.GetFirstDirection() ^ _axis.GetSecondDirection()) * _axis.GetThirdDirection() > 0;
  // This puts columns one unit apart. With left-handed axes u turns the other way, so x is
  // mirrored to keep counter-clockwise about the normal.
  _xScale = (isRightHanded ? 1 : -1) * _nbColumns / angle;
  _yScale = 1 / smallestGap;
}

double RectangleChart::GetDistanceFromAxis(const ZEOMathPoint& point) const {
  const ZEOMathVector toPoint = point - _axis.GetOrigin();
  return std::hypot(toPoint * _axis.GetFirstDirection(), toPoint * _axis.GetSecondDirection());
}

ZEOMathPoint RectangleChart::GetPoint(const Param& param) const {
  ZEOMathPoint point;
  _surface.EvalPoint(ZEOSurParam(param.u, param.v, &_surface), point);
  return point;
}

ZEOTessSpot RectangleChart::MakeSpot(const ZEOMathPoint& point, const Param& param) const {
  // At the tip of a cone the normals of all its lines meet; the one in the middle stands for them.
  const double u = _surface.IsPole(point) ? 0.5 * (_limits.umin + _limits.umax) : param.u;
  ZEOMathDirection normal;
  _surface.EvalNormal(ZEOSurParam(u, param.v, &_surface), normal);
  // The place uses param.u even at a pole, so two sides that meet in a tip keep separate places
  // for the same point.
  return {point, ZEOMathPoint2D((param.u - _limits.umin) * _xScale, (param.v - _limits.vmin) * _yScale), normal};
}

bool RectangleChart::GetSpots(const std::vector<ZEOMathPoint>& edge, std::vector<ZEOTessSpot>& spots) const {
  std::vector<Param> params;
  if (!MoveOntoSide(edge, params)) return false;
  spots.clear();
  for (std::size_t k = 0; k < edge.size(); ++k) spots.push_back(MakeSpot(edge[k], params[k]));
  return true;
}

// Finds the side of the rectangle along which the edge runs, and puts it there exactly.
bool RectangleChart::MoveOntoSide(const std::vector<ZEOMathPoint>& edge, std::vector<Param>& params) const {
  double farthest[4] = {0, 0, 0, 0};  // From umin, umax, vmin, vmax.
  for (const ZEOMathPoint& point : edge) {
    ZEOSurParam foot;
    if (_surface.ProjectPoint(point, _limits, foot) < 0) return false;
    // Angles times a radius give lengths, so all four deviations can be held against one
    // tolerance. At a pole the distance from the axis is 0, so a point there, whose u means
    // nothing, rules out neither umin nor umax.
    const double u = foot.GetU(), v = foot.GetV(), radius = GetDistanceFromAxis(point);
    const double distances[4] = {std::abs(u - _limits.umin) * radius, std::abs(u - _limits.umax) * radius,
                                 std::abs(v - _limits.vmin) * _lengthOfV, std::abs(v - _limits.vmax) * _lengthOfV};
    for (int side = 0; side < 4; ++side) farthest[side] = std::max(farthest[side], distances[side]);
    params.push_back({u, v});
  }
  const auto side = std::min_element(farthest, farthest + 4) - farthest;
  if (farthest[side] > _tolerance) return false;
  // The ends are moved first, so that edges meeting in a corner get identical places there. The
  // loop must follow: at a pole any u counts as near umin, and only the loop gives an edge along
  // umax its own u again. The edge must have at least one point.
  MoveIntoCorner(params.front(), GetDistanceFromAxis(edge.front()));
  MoveIntoCorner(params.back(), GetDistanceFromAxis(edge.back()));
  for (Param& param : params) {
    if (side < 2) {
      param.u = side == 0 ? _limits.umin : _limits.umax;
    } else {
      param.v = side == 2 ? _limits.vmin : _limits.vmax;
    }
  }
  return true;
}

void RectangleChart::MoveIntoCorner(Param& param, double distanceFromAxis) const {
  const auto isNear = [this](double a, double b, double length) { return std::abs(a - b) * length <= _tolerance; };
  if (isNear(param.u, _limits.umin, distanceFromAxis)) {
    param.u = _limits.umin;
  } else if (isNear(param.u, _limits.umax, distanceFromAxis)) {
    param.u = _limits.umax;
  }
  if (isNear(param.v, _limits.vmin, _lengthOfV)) {
    param.v = _limits.vmin;
  } else if (isNear(param.v, _limits.vmax, _lengthOfV)) {
    param.v = _limits.vmax;
  }
}

bool RectangleChart::AppendInnerSpots(std::vector<ZEOTessSpot>& spots) const {
  constexpr double mostSpots = 1e8;
  // Checked before anything is appended, so a grid that is too large leaves the spots as they
  // were.
  if (static_cast<double>(_rows.size()) * _nbColumns > mostSpots) return false;
  // The outermost rows and columns are the sides, whose spots come from the edges. With 3 values
  // in _rows and 4 columns, one row of 3 spots is added.
  for (std::size_t row = 1; row + 1 < _rows.size(); ++row) {
    for (int column = 1; column < _nbColumns; ++column) {
      const Param param = {_limits.umin + column * ((_limits.umax - _limits.umin) / _nbColumns), _rows[row]};
      spots.push_back(MakeSpot(GetPoint(param), param));
    }
  }
  return true;
}

}  // namespace

std::unique_ptr<ZEOTessChart> ZEOTessChart::New(const ZEOFace& face, const ZEOKVXTessellateParam& parameters) {
  const auto* surface = ZEOKVXCast<ZEOSurface>(face.GetGeometry());
  if (!surface) return nullptr;
  if (const auto* plane = ZEOKVXCast<ZEOPlane>(surface)) return std::make_unique<PlaneChart>(plane->GetPlane());
  ZEOSurLimits limits;
  // Success codes other than S_OK also turn the face down.
  const bool isRectangle = face.GetNbDomains() == 1 && face.GetLimits(limits) == S_OK;
  if (!isRectangle || ZEOKVXCast<ZEOTorus>(surface)) return nullptr;
  return std::make_unique<RectangleChart>(*surface, limits, parameters);
}
