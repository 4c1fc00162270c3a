#include "ZEOTessRectangle.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOTessChords.h"
#include "ZEOTessPatch.h"

namespace {

// More points would only fill the memory.
constexpr double MostInnerPoints = 1e8;

// Adds the full turns that bring the angle nearest to the middle of the range.
double TurnTowards(double angle, double low, double high) {
  const double middle = 0.5 * (low + high);
  return middle + std::remainder(angle - middle, 2 * ZEOPI);
}

}  // namespace

std::optional<ZEOTessRectangle> ZEOTessRectangle::Of(const ZEOFace& face) {
  const auto* surface = ZEOKVXCast<ZEORevolutionSurface>(face.GetGeometry());
  ZEOSurLimits limits;
  if (!surface || ZEOKVXCast<ZEOTorus>(surface) || face.GetNbDomains() != 1 || face.GetLimits(limits) != S_OK)
    return {};
  const double angle = limits.umax - limits.umin;
  const bool hasSeam = angle > 2 * ZEOPI - face.GetContainer()->GetTolerance().EpsgForAngleTest();
  if (hasSeam || !(angle > 0 && limits.vmax > limits.vmin)) return {};
  return ZEOTessRectangle(*surface, limits);
}

ZEOTessRectangle::ZEOTessRectangle(const ZEOSurface& surface, const ZEOSurLimits& limits)
    : _Surface(surface),
      _Sphere(ZEOKVXCast<ZEOSphere>(&surface)),
      _Limits(limits),
      _Tolerance(surface.GetContainer()->GetTolerance()) {
  surface.GetAxis(_Axis);
  _IsRightHanded = (_Axis.GetFirstDirection() ^ _Axis.GetSecondDirection()) * _Axis.GetThirdDirection() > 0;
}

ZEOKVXTessellateParam ZEOTessRectangle::GetChordParameters(const ZEOKVXTessellateParam& parameters) const {
  // Triangles extend in both directions. On a sphere, they also bulge and turn in both directions.
  double sag = _Sphere ? 0.5 * parameters.GetSag() : parameters.GetSag();
  // On a narrow ring, chords of the larger circle must keep a clear distance from the smaller one, otherwise triangles
  // fold over.
  const double widening = std::abs(GetDistanceFromAxis(_Limits.vmax) - GetDistanceFromAxis(_Limits.vmin));
  const double width = (_Limits.vmax - _Limits.vmin) * (_Sphere ? _Sphere->GetRadius() : 1.0);
  if (16 * widening * sag > width * width) {
    sag = std::min(sag, std::max(width * width / (16 * widening), _Tolerance.EpsgForLengthTest()));
  }
  ZEOKVXTessellateParam ofChords = parameters.WithSag(sag);
  ofChords.SetStep(parameters.GetStep() / std::numbers::sqrt2);
  if (_Sphere) ofChords.SetAngle(parameters.GetAngle() / std::numbers::sqrt2);
  return ofChords;
}

bool ZEOTessRectangle::Fill(const ZEOKVXTessellateParam& parameters, ZEOTessPatch& patch) const {
  Sides sides;
  patch.normals.resize(patch.points.size());
  for (const ZEOTessPatch::Line& line : patch.lines) {
    if (!AddToSide(line.points, sides, patch)) return false;
  }
  if (patch.uses.size() != patch.lines.size() || !CloseSides(sides)) return false;

  const ZEOKVXTessellateParam ofChords = GetChordParameters(parameters);
  const double extent = _Limits.vmax - _Limits.vmin;
  const double widest = _Sphere ? std::clamp(0.0, _Limits.vmin, _Limits.vmax) : _Limits.vmax;
  // If a neighbour requires finer arcs, the inner points follow, to keep the same distance from the points nearby.
  const int nbColumns = std::max(ZEOTessCountChords(GetDistanceFromAxis(widest), _Limits.umax - _Limits.umin, ofChords),
                                 static_cast<int>(std::max(sides[LowV].size(), sides[HighV].size())) - 1);
  const int nbRows =
      _Sphere ? ZEOTessCountChords(_Sphere->GetRadius(), extent, ofChords) : ZEOTessCountChords(extent, ofChords);
  if (static_cast<double>(nbColumns) * nbRows > MostInnerPoints) return false;
  if (nbRows == 1 && sides[LowU].size() == 2 && sides[HighU].size() == 2) {
    Sew(sides[LowV], sides[HighV], patch);
  } else {
    SewGrid(sides, std::max(nbColumns, 2), std::max(nbRows, 2), patch);
  }
  return !patch.triangles.empty();
}

// Adds a line to the side along which it runs, and computes the normals of its points. Returns false if it doesn't run
// along any side.
bool ZEOTessRectangle::AddToSide(const std::vector<int>& line, Sides& sides, ZEOTessPatch& patch) const {
  std::vector<ZEOSurParam> feet;
  std::array<double, 4> farthest = {};
  for (const int point : line) {
    const ZEOSurParam& foot = feet.emplace_back(GetFoot(patch.points[point]));
    for (const int side : {LowU, HighU, LowV, HighV}) {
      farthest[side] = std::max(farthest[side], patch.points[point].DistanceTo(GetPoint(MoveOntoSide(foot, side))));
    }
  }
  const int side = static_cast<int>(std::min_element(farthest.begin(), farthest.end()) - farthest.begin());
  if (farthest[side] > _Tolerance.LargeResolutionForLengthTest()) return false;
  for (std::size_t k = 0; k < line.size(); ++k) {
    sides[side].push_back({side <= HighU ? feet[k].GetV() : feet[k].GetU(), line[k]});
    patch.normals[line[k]] = GetNormal(feet[k]);
  }
  return true;
}

// Joins the lines of each side. Returns false if the sides don't meet in the corners. A side without a line is a pole.
bool ZEOTessRectangle::CloseSides(Sides& sides) const {
  for (Row& side : sides) {
    std::stable_sort(side.begin(), side.end(), [](const Spot& a, const Spot& b) { return a.param < b.param; });
    side.erase(std::unique(side.begin(), side.end(), [](const Spot& a, const Spot& b) { return a.point == b.point; }),
               side.end());
  }
  if (sides[LowU].size() < 2 || sides[HighU].size() < 2) return false;
  const auto joins = [](Row& side, const Spot& start, const Spot& end) {
    if (side.empty()) side.push_back(start);
    return side.front().point == start.point && side.back().point == end.point;
  };
  return joins(sides[LowV], sides[LowU].front(), sides[HighU].front()) &&
         joins(sides[HighV], sides[LowU].back(), sides[HighU].back());
}

// The inner points form straight rows and columns; the outermost ones are connected with the sides.
void ZEOTessRectangle::SewGrid(const Sides& sides, int nbColumns, int nbRows, ZEOTessPatch& patch) const {
  Row previous = sides[LowV], firstColumn, lastColumn;
  for (int i = 1; i < nbRows; ++i) {
    const double v = std::lerp(_Limits.vmin, _Limits.vmax, 1.0 * i / nbRows);
    Row row;
    for (int k = 1; k < nbColumns; ++k) {
      const ZEOSurParam param(std::lerp(_Limits.umin, _Limits.umax, 1.0 * k / nbColumns), v, &_Surface);
      row.push_back({param.GetU(), static_cast<int>(patch.points.size())});
      patch.points.push_back(GetPoint(param));
      patch.normals.push_back(GetNormal(param));
    }
    firstColumn.push_back({v, row.front().point});
    lastColumn.push_back({v, row.back().point});
    Sew(previous, row, patch);
    previous = std::move(row);
  }
  Sew(previous, sides[HighV], patch);
  Sew(firstColumn, sides[LowU], patch);
  Sew(sides[HighU], lastColumn, patch);
}

// Connects two neighbouring rows by one triangle for each of their chords, in the order of the chords' middles. Thus no
// bar between the rows is farther from the surface than the chords are.
void ZEOTessRectangle::Sew(const Row& right, const Row& left, ZEOTessPatch& patch) const {
  // For chords exactly opposite each other, the order must not depend on rounding errors.
  const auto isBefore = [](const Spot* chord, const Spot* other) {
    return std::lerp(chord[0].param, chord[1].param, 0.499) < 0.5 * (other[0].param + other[1].param);
  };
  const Spot *onRight = right.data(), *onLeft = left.data();
  while (onRight != &right.back() || onLeft != &left.back()) {
    const int first = onRight->point, last = onLeft->point;
    const bool goesRight = onLeft == &left.back() || (onRight != &right.back() && isBefore(onRight, onLeft));
    const int next = goesRight ? (++onRight)->point : (++onLeft)->point;
    patch.triangles.push_back(_IsRightHanded ? std::array{first, next, last} : std::array{first, last, next});
  }
}

// At the apex of a cone, all its lines meet; the middle one is used.
ZEOSurParam ZEOTessRectangle::GetFoot(const ZEOMathPoint& point) const {
  ZEOSurParam foot;
  _Surface.ProjectPoint(point, _Limits, foot);
  const double u = _Surface.IsPole(point) ? 0.5 * (_Limits.umin + _Limits.umax) : foot.GetU();
  const double v = _Sphere ? TurnTowards(foot.GetV(), _Limits.vmin, _Limits.vmax) : foot.GetV();
  return ZEOSurParam(TurnTowards(u, _Limits.umin, _Limits.umax), v, &_Surface);
}

ZEOSurParam ZEOTessRectangle::MoveOntoSide(const ZEOSurParam& param, int side) const {
  const double u = side == LowU ? _Limits.umin : side == HighU ? _Limits.umax : param.GetU();
  const double v = side == LowV ? _Limits.vmin : side == HighV ? _Limits.vmax : param.GetV();
  return ZEOSurParam(std::clamp(u, _Limits.umin, _Limits.umax), std::clamp(v, _Limits.vmin, _Limits.vmax), &_Surface);
}

ZEOMathPoint ZEOTessRectangle::GetPoint(const ZEOSurParam& param) const {
  ZEOMathPoint point;
  _Surface.EvalPoint(param, point);
  return point;
}

ZEOMathDirection ZEOTessRectangle::GetNormal(const ZEOSurParam& param) const {
  ZEOMathDirection normal;
  _Surface.EvalNormal(param, normal);
  return normal;
}

double ZEOTessRectangle::GetDistanceFromAxis(double v) const {
  return ((GetPoint(ZEOSurParam(0, v, &_Surface)) - _Axis.GetOrigin()) ^ _Axis.GetThirdDirection()).Norm();
}
