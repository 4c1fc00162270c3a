// Exact curves and surfaces in records: each function that writes is followed by the one that reads the same.

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOKVXObjectReader.h"
#include "ZEOKVXObjectWriter.h"

namespace {

// Arcs may not exceed a full turn, as the number of their points grows with their length.
bool IsArc(double start, double end) { return std::fabs(end - start) <= 2 * ZEOPI * (1 + 1e-9); }

// Reads twelve numbers: the origin and three directions. If they don't form a valid axis, the
// reader is marked as failed and the returned axis must not be used. The callers therefore test
// HasFailed before they create anything.
ZEOMathAxis GetAxis(ZEOByteReader& in) {
  const auto origin = in.GetCoordinates<ZEOMathPoint>();
  // Declarators are evaluated from left to right, which keeps the order of the stored numbers.
  // Reading inside the argument list of Set would leave that order open.
  const auto first = in.GetCoordinates<ZEOMathVector>(), second = in.GetCoordinates<ZEOMathVector>();
  const auto third = in.GetCoordinates<ZEOMathVector>();
  ZEOMathAxis axis;
  if (axis.Set(origin, first, second, third) < 0) in.Fail();
  return axis;
}

ZEOMathPlane GetPlane(ZEOByteReader& in) {
  const auto origin = in.GetCoordinates<ZEOMathPoint>();
  const auto first = in.GetCoordinates<ZEOMathVector>(), second = in.GetCoordinates<ZEOMathVector>();
  ZEOMathPlane plane;
  // The return value can't tell that the plane is invalid, so a negative result becomes a failure
  // of the reader.
  if (plane.Set(origin, first, second) < 0) in.Fail();
  return plane;
}

// Exact geometry as stored in records: a kind and a list of numbers.
class ExactNumbers {
 public:
  // Accepts a line, circle, plane, cylinder, sphere, cone or torus. The last two branches cast
  // without a test: what is no line, circle or plane is taken for a surface of revolution, and
  // there the remaining kind is taken for a torus. Another object must not get here.
  explicit ExactNumbers(const ZEOIKVXObject& object) {
    if (const auto* line = ZEOKVXCast<ZEOLine>(&object)) {
      kind = ZEOKVXExactKind::Line;
      AddLine(*line);
    } else if (const auto* circle = ZEOKVXCast<ZEOCircle>(&object)) {
      kind = ZEOKVXExactKind::Circle;
      AddPlane(circle->GetPlane());
      Add({circle->GetRadius()});
    } else if (const auto* plane = ZEOKVXCast<ZEOPlane>(&object)) {
      kind = ZEOKVXExactKind::Plane;
      AddPlane(plane->GetPlane());
    } else {
      AddRevolutionSurface(static_cast<const ZEOSurface&>(object));
    }
  }

  ZEOKVXExactKind kind;
  std::vector<double> numbers;

 private:
  void Add(std::initializer_list<double> more) { numbers.insert(numbers.end(), more); }
  template <class... Triples>
  void AddCoordinates(const Triples&... triples) {
    (Add({triples.GetX(), triples.GetY(), triples.GetZ()}), ...);
  }
  void AddPlane(const ZEOMathPlane& plane) {
    AddCoordinates(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection());
  }

  void AddLine(const ZEOLine& line) {
    // A bounded line gives six numbers and an unbounded one seven. The reader tells them apart by
    // this count, not by the value of the mark.
    if (!line.IsUnbounded()) return AddCoordinates(line.GetLine().GetOrigin(), line.GetEndPoint());
    AddCoordinates(line.GetLine().GetOrigin(), line.GetLine().GetDirection());
    Add({1.0});  // marks a direction instead of an end point
  }

  void AddRevolutionSurface(const ZEOSurface& surface) {
    ZEOMathAxis axis;
    surface.GetAxis(axis);
    // The axis comes first for all four kinds, so it can be written before the kind is known.
    // Including its twelve numbers, a cylinder has 17, a sphere 13, a cone 18 and a torus 18.
    AddCoordinates(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection());
    ZEOSurLimits limits;
    surface.GetLimits(limits);
    if (const auto* cylinder = ZEOKVXCast<ZEOCylinder>(&surface)) {
      kind = ZEOKVXExactKind::Cylinder;
      // Heights (v) go before angles (u) here but after them for a cone, each time in the order in
      // which the reader takes them. Changing one side alone would swap the two ranges.
      Add({cylinder->GetRadius(), limits.vmin, limits.vmax, limits.umin, limits.umax});
    } else if (const auto* sphere = ZEOKVXCast<ZEOSphere>(&surface)) {
      kind = ZEOKVXExactKind::Sphere;
      // No limits are stored, as the reader creates the sphere from its axis and radius alone.
      Add({sphere->GetRadius()});
    } else if (const auto* cone = ZEOKVXCast<ZEOCone>(&surface)) {
      kind = ZEOKVXExactKind::Cone;
      Add({cone->GetRadius(), cone->GetAngle(), limits.umin, limits.umax, limits.vmin, limits.vmax});
    } else {
      const auto& torus = static_cast<const ZEOTorus&>(surface);
      kind = ZEOKVXExactKind::Torus;
      Add({torus.GetMainRadius(), limits.umin, limits.umax, torus.GetSecondRadius(), limits.vmin, limits.vmax});
    }
  }
};

}  // namespace

void ZEOKVXObjectWriter::PutExactGeometry(const ZEOIKVXObject& object) {
  const ExactNumbers exact(object);
  _Out.Put(static_cast<std::uint8_t>(exact.kind));
  _Out.PutCount(exact.numbers.size());
  _Out.PutBytes(exact.numbers.data(), exact.numbers.size() * sizeof(double));
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeExactGeometry(ZEOByteReader& in) {
  const auto kind = static_cast<ZEOKVXExactKind>(in.Get<std::uint8_t>());
  const std::uint32_t count = in.GetCount(sizeof(double));
  // The numbers must fill the rest of the record exactly, which is tested before the first one is
  // read. A circle, for instance, has 9 numbers for its plane and 1 for its radius, so 80 bytes
  // must be left.
  if (in.GetLeft() != count * sizeof(double)) return nullptr;
  const auto next = [&in] { return in.GetFinite(); };
  switch (kind) {
    case ZEOKVXExactKind::Line: {
      const auto origin = in.GetCoordinates<ZEOMathPoint>();
      if (count == 7) {
        const auto direction = in.GetDirection<ZEOMathDirection>();
        next();
        return in.HasFailed() ? nullptr : _Factory->CreateLine(origin, direction);
      }
      const auto end = in.GetCoordinates<ZEOMathPoint>();
      return in.HasFailed() ? nullptr : _Factory->CreateLine(origin, end);
    }
    case ZEOKVXExactKind::Circle: {
      const ZEOMathPlane plane = GetPlane(in);
      const double radius = next();
      return in.HasFailed() ? nullptr : _Factory->CreateCircle(plane, radius);
    }
    case ZEOKVXExactKind::Plane: {
      const ZEOMathPlane plane = GetPlane(in);
      return in.HasFailed() ? nullptr : _Factory->CreatePlane(plane);
    }
    case ZEOKVXExactKind::Cylinder: {
      const ZEOMathAxis axis = GetAxis(in);
      const double radius = next(), h0 = next(), h1 = next(), a0 = next(), a1 = next();
      // Angles from 0 to 6.28 pass, while 0 to 7 is refused because it exceeds a full turn. The
      // heights have no such bound.
      return in.HasFailed() || !IsArc(a0, a1) ? nullptr : _Factory->CreateCylinder(axis, radius, h0, h1, a0, a1);
    }
    case ZEOKVXExactKind::Sphere: {
      const ZEOMathAxis axis = GetAxis(in);
      const double radius = next();
      return in.HasFailed() ? nullptr : _Factory->CreateSphere(axis, radius);
    }
    case ZEOKVXExactKind::Cone: {
      const ZEOMathAxis axis = GetAxis(in);
      const double radius = next(), angle = next(), a0 = next(), a1 = next(), h0 = next(), h1 = next();
      return in.HasFailed() || !IsArc(a0, a1) ? nullptr : _Factory->CreateCone(axis, radius, angle, a0, a1, h0, h1);
    }
    case ZEOKVXExactKind::Torus: {
      const ZEOMathAxis axis = GetAxis(in);
      const double r1 = next(), a0 = next(), a1 = next(), r2 = next(), b0 = next(), b1 = next();
      // Both ranges of a torus are angles, so both are bounded.
      if (in.HasFailed() || !IsArc(a0, a1) || !IsArc(b0, b1)) return nullptr;
      return _Factory->CreateTorus(axis, r1, a0, a1, r2, b0, b1);
    }
  }
  // Reached if the byte matches none of the kinds, since the cast above accepts any value.
  return nullptr;
}

void ZEOKVXObjectWriter::PutEdgeCurve(const ZEOEdgeCurve& curve) {
  Refer(curve.GetCurve());
  _Out.Put(curve.GetStart());
  _Out.Put(curve.GetEnd());
  _Out.Put<std::int16_t>(curve.GetOrientation());
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeEdgeCurve(ZEOByteReader& in) {
  auto* curve = GetObject<ZEOCurve>(in);
  const double start = in.GetFinite(), end = in.GetFinite();
  const short orientation = GetOrientation(in, 1);
  if (!curve || in.HasFailed()) return nullptr;
  // The bound applies if the base geometry is a circle, where the parameters are angles. On other
  // curves they may lie further apart.
  if (ZEOKVXCast<ZEOCircle>(curve->GetBaseGeometry()) && !IsArc(start, end)) return nullptr;
  // Finite parameters can still lead to points that are too far away, so the curve is evaluated at
  // both ends.
  for (const double param : {start, end}) {
    if (!IsWithinReach(curve->PointAt(param))) return nullptr;
  }
  const ZEOCrvLimits limits(ZEOCrvParam(curve, 1, start), ZEOCrvParam(curve, 1, end));
  return _Factory->CreateEdgeCurve(*curve, limits, orientation);
}

void ZEOKVXObjectWriter::PutCurveOnExactSurface(const ZEOCurveOnSurface& curve) {
  const ZEOSurLimits& limits = curve.GetSurfaceLimits();
  Refer(curve.GetCurve());
  Refer(curve.GetSurface());
  for (double limit : {limits.umin, limits.umax, limits.vmin, limits.vmax}) _Out.Put(limit);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeCurveOnExactSurface(ZEOByteReader& in) {
  auto* curve = GetObject<ZEOCurve>(in);
  auto* surface = GetObject<ZEOSurface>(in);
  ZEOSurLimits limits;
  for (double* limit : {&limits.umin, &limits.umax, &limits.vmin, &limits.vmax}) *limit = in.GetFinite();
  if (!curve || !surface || in.HasFailed()) return nullptr;
  // On a plane u is a length and may exceed a full turn. On the other surfaces it is treated as an
  // angle.
  if (!ZEOKVXCast<ZEOPlane>(surface) && !IsArc(limits.umin, limits.umax)) return nullptr;
  return ZEOCreateCurveOnSurface(*_Factory, *curve, *surface, limits);
}
