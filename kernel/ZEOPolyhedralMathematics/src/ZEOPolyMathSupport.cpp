/*
 * Transforms the curves and surfaces that supports hold. `MakeTransformed` on a support goes to
 * the shape it holds, which builds a new shape and stays as it is. Round shapes first ask
 * `GetScale` for one common factor and return null without it, since a circle, for example, could
 * otherwise become an ellipse. That null passes through `New`, so the caller of the support gets
 * null too. Supports hold their shapes as shared const objects, while the orientation of a surface
 * belongs to each support.
 */
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"

#include <cmath>

#include "ZEOMathematics/ZEOMathTransformation.h"

ZEOPolyMathCurve::~ZEOPolyMathCurve() = default;
ZEOPolyMathSurface::~ZEOPolyMathSurface() = default;

namespace {

// Returns the factor by which the transformation scales all lengths, or 0 if there is no such factor.
double GetScale(const ZEOMathTransformation& transformation) {
  // A common factor s multiplies volumes by s cubed, hence the cube root: scaling by 2 has
  // determinant 8 and gives 2. Stretching only x by 8 gives 2 as well, but dividing by it leaves
  // the factors 4, 0.5 and 0.5, which is no isometry, so the result is 0.
  const double scale = std::cbrt(std::abs(transformation.GetMatrix().GetDeterminant()));
  // Written with `!` so that a NaN is turned away as well as 0, by which the next line would
  // divide.
  if (!(scale > 0.0)) return 0.0;
  const ZEOMathTransformation unscaled(transformation.GetMatrix() * (1.0 / scale), ZEOMathVector());
  return unscaled.IsIsometry() ? scale : 0.0;
}

ZEOMathDirection Turn(const ZEOMathTransformation& transformation, const ZEOMathDirection& direction) {
  return ZEOMathDirection(transformation * direction);
}

}  // namespace

// Radii aren't touched here: the callers multiply them by the factor from `GetScale`.
template <class Base>
void ZEOPolyMathAxial<Base>::Move(const ZEOMathTransformation& transformation) {
  _centre = transformation * _centre;
  _axis = Turn(transformation, _axis);
  _first = Turn(transformation, _first);
  _second = Turn(transformation, _second);
}

std::unique_ptr<ZEOPolyMathCurve> ZEOPolyMathLineCurve::MakeTransformed(const ZEOMathTransformation& t) const {
  return std::make_unique<ZEOPolyMathLineCurve>(t * _start, t * _end);
}

std::unique_ptr<ZEOPolyMathCurve> ZEOPolyMathCircleCurve::MakeTransformed(const ZEOMathTransformation& t) const {
  const double scale = GetScale(t);
  if (scale == 0.0) return nullptr;
  auto moved = std::make_unique<ZEOPolyMathCircleCurve>(*this);
  moved->Move(t);
  moved->_radius *= scale;
  return moved;
}

std::unique_ptr<ZEOPolyMathSurface> ZEOPolyMathPlaneSurface::MakeTransformed(const ZEOMathTransformation& t) const {
  // After a reflection, the normal u ^ v has to stay on the same side of the triangles.
  const double side = t.GetMatrix().GetDeterminant() < 0 ? -1.0 : 1.0;
  // Example: mirroring z leaves u along x and v along y as they are. Negating v makes u ^ v point
  // along -z, as the mirrored normal does.
  return std::make_unique<ZEOPolyMathPlaneSurface>(t * _origin, Turn(t, _u), ZEOMathDirection(side * (t * _v)));
}

std::unique_ptr<ZEOPolyMathSurface> ZEOPolyMathCylinderSurface::MakeTransformed(const ZEOMathTransformation& t) const {
  const double scale = GetScale(t);
  if (scale == 0.0) return nullptr;
  auto moved = std::make_unique<ZEOPolyMathCylinderSurface>(*this);
  moved->Move(t);
  moved->_radius *= scale;
  return moved;
}

std::unique_ptr<ZEOPolyMathSurface> ZEOPolyMathTorusSurface::MakeTransformed(const ZEOMathTransformation& t) const {
  const double scale = GetScale(t);
  if (scale == 0.0) return nullptr;
  auto moved = std::make_unique<ZEOPolyMathTorusSurface>(*this);
  moved->Move(t);
  moved->_mainRadius *= scale;
  moved->_secondRadius *= scale;
  return moved;
}

std::unique_ptr<ZEOPolyMathSurface> ZEOPolyMathConeSurface::MakeTransformed(const ZEOMathTransformation& t) const {
  // The factor serves only as a check, because scaling all lengths alike leaves the half angle
  // unchanged.
  if (GetScale(t) == 0.0) return nullptr;
  auto moved = std::make_unique<ZEOPolyMathConeSurface>(t * _apex, _halfAngle, Turn(t, _axis));
  // The new cone is built from apex, angle and axis only, so base axes have to be handed over
  // separately.
  if (_hasBaseAxes) moved->SetBaseAxes(t * _origin, Turn(t, _first), Turn(t, _second));
  return moved;
}

void ZEOPolyMathConeSurface::SetBaseAxes(const ZEOMathPoint& origin, const ZEOMathDirection& first,
                                         const ZEOMathDirection& second) {
  _hasBaseAxes = 1;
  _origin = origin;
  _first = first;
  _second = second;
}

void ZEOPolyMathConeSurface::GetBaseAxes(ZEOMathPoint& origin, ZEOMathDirection& first,
                                         ZEOMathDirection& second) const {
  // Without base axes, the arguments keep the values that the caller gave them.
  if (!_hasBaseAxes) return;
  origin = _origin;
  first = _first;
  second = _second;
}

std::unique_ptr<ZEOPolyMathSurface> ZEOPolyMathSphereSurface::MakeTransformed(const ZEOMathTransformation& t) const {
  const double scale = GetScale(t);
  if (scale == 0.0) return nullptr;
  auto moved = std::make_unique<ZEOPolyMathSphereSurface>(_radius * scale, t * _centre);
  if (_hasBaseAxes) moved->SetBaseAxes(Turn(t, _first), Turn(t, _second), Turn(t, _third));
  return moved;
}

void ZEOPolyMathSphereSurface::SetBaseAxes(const ZEOMathDirection& first, const ZEOMathDirection& second,
                                           const ZEOMathDirection& third) {
  _hasBaseAxes = 1;
  _first = first;
  _second = second;
  _third = third;
}

void ZEOPolyMathSphereSurface::GetBaseAxes(ZEOMathDirection& first, ZEOMathDirection& second,
                                           ZEOMathDirection& third) const {
  if (!_hasBaseAxes) return;
  first = _first;
  second = _second;
  third = _third;
}

// Takes ownership of the shape. Null gives null, which is how a failed transformation reaches the
// caller.
ZEOPolyMathCurveSupport* ZEOPolyMathCurveSupport::New(ZEOPolyMathCurve* owned) {
  return owned ? new ZEOPolyMathCurveSupport(std::shared_ptr<const ZEOPolyMathCurve>(owned)) : nullptr;
}

ZEOPolyMathCurveSupport* ZEOPolyMathCurveSupport::MakeTransformed(const ZEOMathTransformation& transformation) const {
  return New(_curve->MakeTransformed(transformation).release());
}

ZEOPolyMathSurfaceSupport* ZEOPolyMathSurfaceSupport::New(ZEOPolyMathSurface* owned) {
  return owned ? new ZEOPolyMathSurfaceSupport(std::shared_ptr<const ZEOPolyMathSurface>(owned)) : nullptr;
}

// Returns a new support for the same surface, not a copy of the surface. The orientation is
// copied, so changing it in one support later doesn't affect the other.
ZEOPolyMathSurfaceSupport* ZEOPolyMathSurfaceSupport::Share() const {
  auto* support = new ZEOPolyMathSurfaceSupport(_surface);
  support->_orientation = _orientation;
  return support;
}

ZEOPolyMathSurfaceSupport* ZEOPolyMathSurfaceSupport::MakeTransformed(
    const ZEOMathTransformation& transformation) const {
  ZEOPolyMathSurfaceSupport* support = New(_surface->MakeTransformed(transformation).release());
  if (support) support->_orientation = _orientation;
  return support;
}
