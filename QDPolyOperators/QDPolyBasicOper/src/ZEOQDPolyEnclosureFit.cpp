/*
 * Computes a box, sphere or cylinder around a set of points, enlarged by a margin. `Complete`
 * first turns the given directions into a full frame, and `Fit` then chooses the method for the
 * requested type. Box and cylinder measure the points along the directions of a frame with
 * `GetRange`. Where the orientation is free, they compare the model axes with those of the
 * smallest oriented box, which is computed once and shared with the sphere. `IsInside` checks
 * afterwards whether the finished shape fits into the model.
 */
#include "ZEOQDPolyEnclosureFit.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numbers>
#include <ranges>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolygonalTools/ZEOPolyMinimumEnclosingCircle2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

ZEOQDPolyEnclosureAxes ZEOQDPolyEnclosureAxes::Complete(const ZEOListValZEOMathVector& given) {
  ZEOQDPolyEnclosureAxes axes;
  axes.nbGiven = given.Size();
  axes.isFree = axes.nbGiven == 0;
  // The given list counts from 1, the directions from 0. If nothing is given, the directions keep
  // their initial values.
  for (int rank = 1; rank <= axes.nbGiven; ++rank) axes.directions[rank - 1] = ZEOMathDirection(given[rank]);
  // The two other directions are an arbitrary choice across the given one, which `FitBox`
  // therefore replaces by a better one.
  if (axes.nbGiven == 1) {
    const ZEOMathPlane across({}, axes.directions[0]);
    axes.directions[1] = across.GetFirstDirection();
    axes.directions[2] = across.GetSecondDirection();
  }
  // This also replaces a third given direction, so the last one is always perpendicular to the
  // first two.
  if (axes.nbGiven > 1) axes.directions[2] = ZEOMathDirection(axes.directions[0] ^ axes.directions[1]);
  return axes;
}

// Tests the extent of the shape along each model axis against a cube around the origin, whose half
// side is `modelSize`.
bool ZEOQDPolyEnclosure::IsInside(double modelSize, double tolerance) const {
  const double limit = modelSize + tolerance;
  for (const ZEOMathDirection& axis : {ZEOMathI, ZEOMathJ, ZEOMathK}) {
    double reach = radius;  // extent from the centre, or from both ends of a cylinder
    // A disc extends by its radius times the sine of the angle between its axis and the model
    // axis. A cylinder along Z with radius 2 and height 10 thus reaches 2 along X and, with half
    // its height added below, 0 + 5 along Z.
    if (type == ZEOPrimitiveCylinder) reach *= (axes[0] ^ axis).Norm();
    if (type == ZEOPrimitiveCylinder) reach += std::abs((points[0] - centre) * axis);
    // Half of each edge, projected on the axis, adds up to the half extent of a turned box.
    for (int k = 1; k <= 3 && type == ZEOPrimitiveCube; ++k) reach += std::abs((points[k] - points[0]) * axis) / 2;
    if (std::abs((centre - ZEOMathPoint()) * axis) + reach > limit) return false;
  }
  return true;
}

// ---------------------------------------------------------------------------------------------------------------------

ZEOQDPolyEnclosure ZEOQDPolyEnclosureFit::Fit(ZEOPrimitiveType type) const {
  // The range and the smallest box have no meaning without points, so the caller has to rule out
  // an empty list.
  assert(_Points.Size() > 0);
  if (type == ZEOPrimitiveCube) return FitBox();
  if (type == ZEOPrimitiveCylinder) return FitCylinder();
  return FitSphere();
}

// If the axes are free, the box is aligned with the model unless another orientation gives a smaller one.
ZEOQDPolyEnclosure ZEOQDPolyEnclosureFit::FitBox() const {
  const ZEOQDPolyEnclosureAxes& axes = _Options.axes;
  // A single given axis fixes only the height. The rotation about it is still open.
  if (axes.nbGiven == 1) return MakeBox(FindFrameAcross(axes.directions[0]));
  const ZEOQDPolyEnclosure box = MakeBox(axes.directions);
  if (!axes.isFree) return box;
  const ZEOMathOBB& smallest = GetSmallestBox();
  const ZEOQDPolyEnclosure turned = MakeBox({smallest.GetAxis(0), smallest.GetAxis(1), smallest.GetAxis(2)});
  // The turned box has to be smaller by a noticeable volume, so that rounding doesn't turn a box
  // away from the model axes.
  return turned.volume + std::pow(_Tolerance.LargeResolutionForLengthTest(), 3) <= box.volume ? turned : box;
}

// Computes the smallest rectangle around the points, as projected along the height.
ZEOQDPolyEnclosureFit::Frame ZEOQDPolyEnclosureFit::FindFrameAcross(const ZEOMathDirection& height) const {
  ZEOListValZEOMathPoint feet;
  // Removes the component along the height. For a height along Z, the point (3, 4, 5) becomes (3,
  // 4, 0).
  for (const ZEOMathPoint& point : _Points) feet.Append(point - (point - ZEOMathPoint()) * height * height);
  const ZEOMathOBB flat(feet.Data(), feet.Size());
  // One axis of the flat box is parallel to the height, but it isn't known which. The product is
  // near 0 or near 1, so 0.5 separates the cases. If the first axis is the parallel one, the
  // second is used.
  const bool isAcross = std::abs(flat.GetAxis(0) * height) < 0.5;
  const ZEOMathDirection side(flat.GetAxis(isAcross ? 0 : 1) ^ height);
  return {ZEOMathDirection(height ^ side), side, height};
}

ZEOQDPolyEnclosure ZEOQDPolyEnclosureFit::MakeBox(const Frame& frame) const {
  ZEOQDPolyEnclosure box;
  box.type = ZEOPrimitiveCube;
  box.nbAxes = 3;
  box.axes = frame;
  box.volume = 1;
  std::array<Range, 3> ranges;
  for (int k = 0; k < 3; ++k) {
    ranges[k] = GetRange(frame[k]);
    // Corner and centre are summed up from their parts along the three directions. In model axes,
    // ranges of 1 to 3, 2 to 6 and 0 to 5 give the corner (1, 2, 0), the centre (2, 4, 2.5) and
    // the volume 40.
    box.points[0] = box.points[0] + ranges[k].low * frame[k];
    box.centre = box.centre + (ranges[k].low + ranges[k].high) / 2 * frame[k];
    box.volume *= ranges[k].GetLength();
  }
  // Needs the finished first corner, hence the second loop. The three points are its neighbours
  // along the edges.
  for (int k = 0; k < 3; ++k) box.points[k + 1] = box.points[0] + ranges[k].GetLength() * frame[k];
  return box;
}

// Includes the margin. The range is never shorter than two resolutions.
ZEOQDPolyEnclosureFit::Range ZEOQDPolyEnclosureFit::GetRange(const ZEOMathDirection& direction) const {
  const auto [low, high] = std::ranges::minmax(
      _Points | std::views::transform([&](const ZEOMathPoint& point) { return (point - ZEOMathPoint()) * direction; }));
  const double middle = (low + high) / 2;
  // With points from 2 to 8 and a margin of 1, the middle is 5 and the half length 4, so the range
  // is 1 to 9. The lower bound keeps flat sets of points from yielding a body without thickness.
  const double half = std::max((high - low) / 2 + _Options.margin, _Tolerance.ResolutionForLengthTest());
  return {middle - half, middle + half};
}

const ZEOMathOBB& ZEOQDPolyEnclosureFit::GetSmallestBox() const {
  // Computed on first use and kept, so the points mustn't change afterwards.
  if (!_SmallestBox.IsDefined()) _SmallestBox.DefineElements(_Points.Data(), _Points.Size());
  return _SmallestBox;
}

ZEOQDPolyEnclosure ZEOQDPolyEnclosureFit::FitSphere() const {
  ZEOQDPolyEnclosure sphere;
  sphere.type = ZEOPrimitiveSphere;
  if (_Options.centre) {
    sphere.centre = *_Options.centre;
  } else {
    // This centre is a good approximation, not necessarily that of the smallest possible sphere.
    GetSmallestBox().GetCenter(sphere.centre);
  }
  for (const ZEOMathPoint& point : _Points) sphere.radius = std::max(sphere.radius, point.DistanceTo(sphere.centre));
  sphere.radius = std::max(sphere.radius + _Options.margin, _Tolerance.ResolutionForLengthTest());
  sphere.volume = 4.0 / 3.0 * std::numbers::pi * std::pow(sphere.radius, 3);
  sphere.points[0] = sphere.centre;
  return sphere;
}

// ---------------------------------------------------------------------------------------------------------------------
// Cylinders

// If the axes are free, tries those of the model and those of the smallest box.
ZEOQDPolyEnclosure ZEOQDPolyEnclosureFit::FitCylinder() const {
  const ZEOQDPolyEnclosureAxes& axes = _Options.axes;
  // 0 leaves the choice open, 1 to 3 select a direction of the frame. A single given axis is
  // always the first one, because `Complete` puts it there.
  const int given = axes.nbGiven == 1 ? 1 : _Options.cylinderAxis;
  ZEOQDPolyEnclosure best;
  const auto tryFrame = [&](const Frame& frame) {
    const ZEOMathPoint centre = _Options.centre ? *_Options.centre : MakeBox(frame).centre;
    for (int k = 0; k < 3; ++k) {
      if (given > 0 && given != k + 1) continue;
      const ZEOQDPolyEnclosure cylinder = MakeCylinder(centre, {frame[k], frame[(k + 1) % 3], frame[(k + 2) % 3]});
      // `nbAxes` is 0 only before the first candidate. Since a later one has to be clearly
      // smaller, the model axes win over equally good ones of the smallest box.
      if (best.nbAxes == 0 || cylinder.volume < best.volume - GetLeastGain(best.volume)) best = cylinder;
    }
  };
  tryFrame(axes.directions);
  const ZEOMathOBB* smallest = axes.isFree && given == 0 ? &GetSmallestBox() : nullptr;
  if (smallest) tryFrame({smallest->GetAxis(0), smallest->GetAxis(1), smallest->GetAxis(2)});
  return best;
}

// Returns by how much smaller the volume has to be to prefer another axis.
double ZEOQDPolyEnclosureFit::GetLeastGain(double volume) const {
  const double large = std::pow(_Tolerance.LargeResolutionForLengthTest(), 3);
  // For a tiny cylinder the large gain would exceed its whole volume, and no candidate could ever
  // replace the first.
  return volume < large ? std::pow(_Tolerance.ResolutionForLengthTest(), 3) : large;
}

// The axis of the cylinder is the first direction of the frame. It runs through the centre, or through that of the
// smallest circle around the points.
ZEOQDPolyEnclosure ZEOQDPolyEnclosureFit::MakeCylinder(ZEOMathPoint centre, const Frame& frame) const {
  const auto& [axis, side, up] = frame;
  double radius = 0;
  if (_Options.usesSmallestCircle) {
    ZEOPolyPolygon2D places;
    for (const ZEOMathPoint& point : _Points) {
      ZEOPolyVertex2D* vertex;
      // The plane coordinates are relative to the centre, so the middle found below is an offset
      // that is added along the same two directions.
      places.AddVertex({(point - centre) * side, (point - centre) * up}, vertex);
    }
    ZEOMathPoint2D middle;
    ZEOPolyMinimumEnclosingCircle2D(places).Run(_Tolerance.EpsgForLengthTest(), middle, radius);
    centre = centre + middle.GetX() * side + middle.GetY() * up;
  }
  // The computed circle may be slightly too small for its own points.
  for (const ZEOMathPoint& point : _Points) radius = std::max(radius, ((point - centre) ^ axis).Norm());

  ZEOQDPolyEnclosure cylinder;
  cylinder.type = ZEOPrimitiveCylinder;
  cylinder.nbAxes = 1;
  cylinder.axes[0] = axis;
  cylinder.radius = std::max(radius + _Options.margin, _Tolerance.ResolutionForLengthTest());
  const Range range = GetRange(axis);
  // The range counts from the origin, but the ends are built from the centre. With the centre at 4
  // and a range of 1 to 9, the offsets are -3 and 5, and the final centre lies at 5. A given
  // centre thus fixes only where the axis runs.
  const double atCentre = (centre - ZEOMathPoint()) * axis;
  cylinder.points[0] = centre + (range.low - atCentre) * axis;
  cylinder.points[1] = centre + (range.high - atCentre) * axis;
  // Lies on the rim of the first end, so the three points together determine axis, height and
  // radius.
  cylinder.points[2] = cylinder.points[0] + cylinder.radius * side;
  cylinder.centre = centre + ((range.low + range.high) / 2 - atCentre) * axis;
  cylinder.volume = std::numbers::pi * cylinder.radius * cylinder.radius * range.GetLength();
  return cylinder;
}
