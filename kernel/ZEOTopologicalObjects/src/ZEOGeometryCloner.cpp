/*
 * Copies geometry into the target factory, moved, turned and scaled by one similarity. A request
 * first looks for a known image; otherwise a switch on the kind picks a copy method, which clones
 * whatever the original refers to and then creates the new object from the images. A copy method
 * reports failure by returning null, which sets a flag for the whole run. Images are kept in a map
 * that lasts across runs and in a list of those made since the last start, which serves to remove
 * them again. Surfaces also leave behind a table of renumbered mesh vertices, needed by the points
 * and curves on them.
 */
#include "ZEOTopologicalObjects/src/ZEOGeometryCloner.h"

#include <cmath>

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurveVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

// A similarity stretches all columns of its matrix alike, so the length of the first one is the
// ratio: a first column of (0, 2, 0) gives 2. For the identity, exactly 1 is used, without
// rounding. _Ratio depends on _IsIdentity and _Transformation, so it has to stay declared after
// them. The target must be a factory for which GetPolyFactory returns one, since the result is
// dereferenced.
ZEOGeometryCloner::ZEOGeometryCloner(ZEOGeoFactory& target, const ZEOMathTransformation& transformation)
    : _Target(*ZEOGeoPolyFactory::GetPolyFactory(&target)),
      _Transformation(transformation),
      _IsIdentity(transformation.IsIdentity()),
      _Ratio(_IsIdentity ? 1 : transformation.GetMatrix().GetFirstColumn().Norm()) {}

bool ZEOGeometryCloner::IsSimilarity() const {
  // Written as a negation so that NaN is refused along with zero, before the division below.
  if (!(_Ratio > 0)) return false;
  // Dividing by the ratio has to leave a pure rotation. Scaling the axes by 2, 2 and 2 gives the
  // identity and passes; 2, 2 and 3 gives 1, 1 and 1.5, which is no isometry. The determinant
  // excludes reflections, which are isometries as well.
  const ZEOMath3x3Matrix turn = _Transformation.GetMatrix() * (1 / _Ratio);
  return turn.GetDeterminant() > 0 && ZEOMathTransformation(turn, ZEOMathVector()).IsIsometry();
}

bool ZEOGeometryCloner::KeepsMeasure(const ZEOIKVXObject& original) const {
  // The resolution that the original would have after scaling: 0.001 with a ratio of 1000 requires
  // a target resolution of 1. The comparison is relative, to allow for rounding. The original must
  // have a container.
  const double resolution = _Ratio * original.GetContainer()->GetTolerance().GetResolution();
  return std::fabs(_Target.GetTolerance().GetResolution() - resolution) <= 1e-9 * resolution;
}

ZEOIKVXObject* ZEOGeometryCloner::FindImage(const ZEOIKVXObject* original) const {
  auto* image = static_cast<ZEOIKVXObject*>(_Images.Get(original));
  // A removed image counts as missing, so the original can be cloned again and its entry replaced.
  return image && !image->IsRemoved() ? image : nullptr;
}

void ZEOGeometryCloner::SetImage(const ZEOIKVXObject* original, ZEOIKVXObject* image) {
  _Images.Set(original, image);
  // The order of this list matters: TakeBack relies on images being added after those they use.
  _NewImages.Append(image);
}

void ZEOGeometryCloner::Start() {
  // Just the list is emptied. The map keeps the images of earlier runs, which are reused and which
  // TakeBack no longer touches.
  _NewImages.RemoveAll();
  _HasFailed = false;
}

// In reverse order, since later images use earlier ones.
void ZEOGeometryCloner::TakeBack() {
  // The entries in the map stay, but FindImage passes over them once the images are removed. The
  // failure flag stays set until the next Start.
  for (int k = _NewImages.Size(); k >= 1; --k) _Target.Remove(_NewImages[k], 0);
  _NewImages.RemoveAll();
}

ZEOGeometry* ZEOGeometryCloner::CloneGeometry(ZEOGeometry* original) {
  // Null is no failure: optional references, such as the reference curve of a polyline, are passed
  // here without a test.
  if (!original) return nullptr;
  if (ZEOIKVXObject* known = FindImage(original)) return static_cast<ZEOGeometry*>(known);
  // An original that was removed can't be copied, and counts as a failure like an unknown kind.
  ZEOGeometry* image = original->IsRemoved() ? nullptr : MakeImage(*original);
  if (image) {
    // Stored only after MakeImage has returned, so everything that was cloned on the way precedes
    // this image in the list.
    SetImage(original, image);
  } else {
    _HasFailed = true;
  }
  return image;
}

ZEOGeometry* ZEOGeometryCloner::MakeImage(ZEOGeometry& original) {
  // Each case casts to the class that belongs to the kind, without a further check, so a new kind
  // needs a case with the matching class.
  switch (original.GetKind()) {
    case ZEOKVXKind::Point:
    case ZEOKVXKind::GeoPolyPoint:
      return CopyFreePoint(static_cast<ZEOPoint&>(original));
    case ZEOKVXKind::MacroPoint:
      return CopyMacroPoint(static_cast<ZEOMacroPoint&>(original));
    case ZEOKVXKind::PointOnCurve:
      return CopyExactPoint(static_cast<ZEOPointOnCurve&>(original));
    case ZEOKVXKind::PointOnSurface:
      return CopyExactPoint(static_cast<ZEOPointOnSurface&>(original));
    case ZEOKVXKind::GeoPolyPointOnCurve:
      return CopyPointOnCurve(static_cast<ZEOGeoPolyPointOnCurve&>(original));
    case ZEOKVXKind::GeoPolyPointOnSurface:
      return CopyPointOnSurface(static_cast<ZEOGeoPolyPointOnSurface&>(original));

    case ZEOKVXKind::Line:
      return CopyLine(static_cast<ZEOLine&>(original));
    case ZEOKVXKind::Circle:
      return CopyCircle(static_cast<ZEOCircle&>(original));
    case ZEOKVXKind::EdgeCurve:
      return CopyEdgeCurve(static_cast<ZEOEdgeCurve&>(original));
    case ZEOKVXKind::CurveOnSurface:
      return CopyCurveOnSurface(static_cast<ZEOCurveOnSurface&>(original));

    case ZEOKVXKind::GeoPolyCurve:
      return CopyPolyCurve(static_cast<ZEOGeoPolyCurve&>(original));
    case ZEOKVXKind::GeoPolyCurveOnSurface:
      return CopyPolyCurveOnSurface(static_cast<ZEOGeoPolyCurveOnSurface&>(original));
    case ZEOKVXKind::GeoPolyMeshCurve:
      return CopyMeshCurve(static_cast<ZEOGeoPolyMeshCurve&>(original));
    case ZEOKVXKind::GeoPolyCurveOnPlane:
      return CopyCurveOnPlane(static_cast<ZEOGeoPolyCurveOnPlane&>(original));
    case ZEOKVXKind::GeoPolyCouplingCurve:
      return CopyCouplingCurve(static_cast<ZEOGeoPolyCouplingCurve&>(original));

    case ZEOKVXKind::Plane:
      return _Target.CreatePlane(Move(static_cast<ZEOPlane&>(original).GetPlane()));
    case ZEOKVXKind::Cylinder:
    case ZEOKVXKind::Sphere:
    case ZEOKVXKind::Cone:
    case ZEOKVXKind::Torus:
      return CopyRevolutionSurface(static_cast<ZEOSurface&>(original));
    case ZEOKVXKind::GeoPolySurface:
      return CopyPolySurface(static_cast<ZEOGeoPolySurface&>(original));
    case ZEOKVXKind::GeoPolyBody:
      return CopyPolyBody(static_cast<ZEOGeoPolyBody&>(original));
    default:
      // CloneGeometry turns this into a failure of the run.
      return nullptr;
  }
}

ZEOGeometry* ZEOGeometryCloner::CopyFreePoint(const ZEOPoint& point) {
  ZEOMathPoint position;
  point.GetPoint(position);
  // Both kinds of free points arrive here; the one with a polyhedral point gets a polyhedral copy.
  if (!point.GetPolyPoint()) return _Target.CreateCartesianPoint(Move(position));
  return _Target.CreatePoint(*ZEORef(ZEOPolyPoint::New(Move(position))));
}

ZEOGeometry* ZEOGeometryCloner::CopyExactPoint(const ZEOPointOnCurve& point) {
  const ZEOGeometry* curve = Clone(point.GetCurve());
  return curve ? _Target.CreatePointOnCurve(CopyParam(point.GetParam(), *curve)) : nullptr;
}

ZEOGeometry* ZEOGeometryCloner::CopyExactPoint(const ZEOPointOnSurface& point) {
  const ZEOSurParam param = point.GetParam();
  const ZEOSurface* surface = Clone(point.GetSurface());
  if (!surface) return nullptr;
  // A point is passed as limits of zero size, to use the same scaling rules as for faces. On a
  // cylinder with a ratio of 2, the parameters (1.5, 10) become (1.5, 20), because the first is an
  // angle.
  const ZEOSurLimits place = ScaleLimits(*surface, {param.GetU(), param.GetU(), param.GetV(), param.GetV()});
  return _Target.CreatePointOnSurface(ZEOSurParam(place.umin, place.vmin, surface));
}

ZEOGeometry* ZEOGeometryCloner::CopyMacroPoint(const ZEOMacroPoint& point) {
  ZEOMacroPoint* copy = _Target.CreateMacroPoint();
  for (int rank = 1; rank <= point.GetNbEnds(); ++rank) {
    short end = 0;
    // An end whose curve can't be cloned is left out here, but the failure flag is set by then, so
    // the run as a whole fails.
    if (ZEOEdgeCurve* curve = Clone(point.GetEnd(rank, end))) copy->AddEnd(*curve, end);
  }
  return copy;
}

ZEOGeometry* ZEOGeometryCloner::CopyPointOnCurve(const ZEOGeoPolyPointOnCurve& point) {
  // A point on any other type of curve gives null here and isn't copied.
  ZEOGeoPolyCurve* curve = Clone(ZEOKVXCast<ZEOGeoPolyCurve>(point.GetCurve()));
  if (!curve) return nullptr;
  const ZEOCrvParam param = CopyParam(point.GetParam(), *curve);
  if (const ZEOPolyCurvePoint* inBar = point.GetPolyPoint()->CastToCurvePoint()) {
    const ZEORef<ZEOPolyCurvePoint> copy(ZEOPolyCurvePoint::New(curve->GetPolyCurve()));
    // Within a bar, the start rank and the weight are no lengths and stay valid on the copied
    // curve at any scale.
    copy->SetCurvePoint(inBar->GetStartRank(), inBar->GetWeight());
    return _Target.CreatePointOnCurve(*copy, *curve, param);
  }
  // Otherwise the point is at a vertex, and the arc number of its parameter serves as the rank of
  // that vertex.
  const ZEORef<ZEOPolyCurveVertex> copy(ZEOPolyCurveVertex::New(curve->GetPolyCurve(), param.GetArcNumber()));
  return copy ? _Target.CreatePointOnCurve(*copy, *curve, param) : nullptr;
}

ZEOGeometry* ZEOGeometryCloner::CopyPointOnSurface(const ZEOGeoPolyPointOnSurface& point) {
  ZEOGeoPolySurface* surface = Clone(point.GetSurface());
  if (!surface) return nullptr;
  // Has to follow the cloning of the surface, which fills the table of new vertex numbers. The
  // table is found by the original surface, not by its image.
  const ZEOPolyMeshPointDef place = CopyPlace(point.GetParam().GetMeshPoint(), *point.GetSurface());
  if (point.GetPolyPoint()->CastToSurfaceVertex()) {
    // A point at a vertex is identified by the first vertex of its place alone.
    const ZEORef<ZEOPolySurfaceVertex> copy(ZEOPolySurfaceVertex::New(surface->GetMesh(), place.GetVertexId(0)));
    return copy ? _Target.CreatePointOnSurface(*copy, *surface) : nullptr;
  }
  const ZEORef<ZEOPolyMeshPoint> copy(ZEOPolyMeshPoint::New(surface->GetMesh()));
  return copy->SetDef(place) == S_OK ? _Target.CreatePointOnSurface(*copy, *surface) : nullptr;
}

ZEOGeometry* ZEOGeometryCloner::CopyLine(const ZEOLine& line) {
  const ZEOMathPoint origin = Move(line.GetLine().GetOrigin());
  // A bounded line is created from its two moved ends, so its length is scaled along with them; an
  // unbounded one has just a direction to turn.
  if (!line.IsUnbounded()) return _Target.CreateLine(origin, Move(line.GetEndPoint()));
  return _Target.CreateLine(origin, ZEOMathDirection(Turn(line.GetLine().GetDirection())));
}

ZEOGeometry* ZEOGeometryCloner::CopyCircle(const ZEOCircle& circle) {
  return _Target.CreateCircle(Move(circle.GetPlane()), _Ratio * circle.GetRadius());
}

ZEOGeometry* ZEOGeometryCloner::CopyEdgeCurve(const ZEOEdgeCurve& curve) {
  ZEOCurve* base = Clone(curve.GetCurve());
  if (!base) return nullptr;
  // The scaling depends on the base curve: with a ratio of 2, limits of 0 and 10 on a line become
  // 0 and 20, while those on a circle stay. The orientation can be kept, since reflections are
  // refused.
  const ZEOCrvParam start(base, 1, ScaleParam(*base, curve.GetStart()));
  const ZEOCrvParam end(base, 1, ScaleParam(*base, curve.GetEnd()));
  return _Target.CreateEdgeCurve(*base, ZEOCrvLimits(start, end), curve.GetOrientation());
}

ZEOGeometry* ZEOGeometryCloner::CopyCurveOnSurface(const ZEOCurveOnSurface& curve) {
  ZEOCurve* base = Clone(curve.GetCurve());
  ZEOSurface* surface = Clone(curve.GetSurface());
  if (!base || !surface) return nullptr;
  // A face that is as large as its surface has to stay so: on a plane, this makes it infinite.
  ZEOSurLimits whole, limits = ScaleLimits(*surface, curve.GetSurfaceLimits());
  curve.GetSurface()->GetLimits(whole);
  // Compares the unscaled limits of the original with those of its own surface; if they agree, the
  // limits of the new surface replace the scaled ones.
  if (curve.GetSurfaceLimits() == whole) surface->GetLimits(limits);
  return ZEOCreateCurveOnSurface(_Target, *base, *surface, limits);
}

ZEOGeometry* ZEOGeometryCloner::CopyPolyCurve(const ZEOGeoPolyCurve& curve) {
  const ZEOIPolyCurve& original = *curve.GetPolyCurve();
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(original, GetMove()));
  ZEOPolyCopySupport(original, GetMove(), *line);

  // Null if the curve has no reference curve. If cloning one fails, the polyline is still created,
  // but the run fails.
  ZEOCurve* reference = Clone(curve.GetReferenceCurve());
  ZEOMathVector start, end;
  if (!curve.GetEndTangents(start, end)) return _Target.CreateCurve(*line, reference);
  // The tangents are turned but keep their lengths, whatever the ratio is.
  return _Target.CreateCurve(*line, Turn(start), Turn(end), reference);
}

ZEOGeometry* ZEOGeometryCloner::CopyPolyCurveOnSurface(const ZEOGeoPolyCurveOnSurface& curve) {
  ZEOGeoPolySurface* surface = Clone(curve.GetSurface());
  if (!surface) return nullptr;
  const ZEOIPolySurfaceVertexLine& original = *curve.GetVertexLine();
  const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(surface->GetMesh()));
  for (int rank = 1; rank <= original.GetNbVertices(); ++rank) {
    // The line refers to vertices of the mesh by number, and the copied mesh may number them
    // differently.
    line->Append(CopyVertexId(original.GetVertexId(rank), *curve.GetSurface()));
  }
  ZEOPolyCopySupport(original, GetMove(), *line);

  ZEOMathDirection normals[2];
  // The pointers first refer to the normals of the original. The loop redirects each one to its
  // turned copy, while a missing normal stays null and is passed on as such. The copies have to
  // live until the curve is created.
  const ZEOMathDirection* given[2] = {curve.GetEndNormal(1), curve.GetEndNormal(-1)};
  for (int end = 0; end < 2; ++end) {
    if (!given[end]) continue;
    normals[end] = Turn(*given[end]);
    given[end] = &normals[end];
  }
  return _Target.CreateCurveOnSurface(*line, *surface, given[0], given[1]);
}

ZEOGeometry* ZEOGeometryCloner::CopyMeshCurve(const ZEOGeoPolyMeshCurve& curve) {
  ZEOGeoPolySurface* surface = Clone(curve.GetSurface());
  if (!surface) return nullptr;
  const ZEOIPolyMeshCurve& original = *curve.GetMeshCurve();
  const ZEORef<ZEOPolyMeshCurve> copy(ZEOPolyMeshCurve::New(surface->GetMesh()));
  for (int rank = 1; rank <= original.GetNbVertices(); ++rank) {
    ZEOPolyMeshPointDef place;
    original.GetMeshPoint(rank, place);
    // Mesh points are given by vertices and weights, so they follow the copied mesh and need no
    // transformation of their own.
    copy->Append(CopyPlace(place, *curve.GetSurface()));
  }
  ZEOPolyCopySupport(original, GetMove(), *copy);
  return _Target.CreateCurveOnSurface(*copy, *surface);
}

ZEOGeometry* ZEOGeometryCloner::CopyCurveOnPlane(const ZEOGeoPolyCurveOnPlane& curve) {
  ZEOSurface* planar = nullptr;
  ZEOPlane* plane = nullptr;
  curve.GetSupports(planar, plane);
  ZEOGeoPolyCurve* reference = Clone(curve.GetReferenceCurve3D());
  planar = Clone(planar);
  if (!reference || !planar) return nullptr;
  ZEOListValZEOMathPoint2D places;
  curve.GetPoints2D(&places);
  // The points are coordinates within the plane, so they are just scaled, not moved: with a ratio
  // of 2, (3, 4) becomes (6, 8). The position comes from the cloned surface.
  for (ZEOMathPoint2D& place : places) place.SetCoord(_Ratio * place.GetX(), _Ratio * place.GetY());
  return _Target.CreateCurveOnPlane(*reference, *planar, places);
}

ZEOGeometry* ZEOGeometryCloner::CopyCouplingCurve(const ZEOGeoPolyCouplingCurve& curve) {
  ZEOGeoPolyCurve* reference = Clone(curve.GetReferenceCurve3D());
  ZEOGeoPolyCurve* other = Clone(curve.GetOtherCurve());
  if (!reference || !other) return nullptr;
  ZEOListValZEOCrvParam onReference, onOther;
  curve.GetPairs(onReference, onOther);
  // Each parameter also names its curve, so it has to be rebuilt for the image even if its value
  // stays the same.
  for (ZEOCrvParam& param : onReference) param = CopyParam(param, *reference);
  for (ZEOCrvParam& param : onOther) param = CopyParam(param, *other);
  return _Target.CreateCouplingCurve(*reference, *other, curve.GetOrientation(), onReference, onOther);
}

ZEOGeometry* ZEOGeometryCloner::CopyRevolutionSurface(const ZEOSurface& surface) {
  ZEOMathAxis axis;
  ZEOSurLimits unscaled;
  surface.GetAxis(axis);
  surface.GetLimits(unscaled);
  const ZEOSurLimits limits = ScaleLimits(surface, unscaled);
  // Skipped for the identity, so that the axis keeps its exact numbers.
  if (!_IsIdentity) axis = _Transformation * axis;
  if (const auto* cylinder = ZEOKVXCast<ZEOCylinder>(&surface)) {
    // The limits along the axis come first here, unlike for the cone and the torus, which start
    // with the limits of u.
    return _Target.CreateCylinder(axis, _Ratio * cylinder->GetRadius(), limits.vmin, limits.vmax, limits.umin,
                                  limits.umax);
  }
  if (const auto* sphere = ZEOKVXCast<ZEOSphere>(&surface)) {
    return _Target.CreateSphere(axis, _Ratio * sphere->GetRadius());
  }
  if (const auto* cone = ZEOKVXCast<ZEOCone>(&surface)) {
    // The radius is a length and is scaled; the angle of the cone isn't.
    return _Target.CreateCone(axis, _Ratio * cone->GetRadius(), cone->GetAngle(), limits.umin, limits.umax, limits.vmin,
                              limits.vmax);
  }
  // The cast needs no test: MakeImage sends four kinds here, and the other three have been handled
  // above.
  const auto& torus = static_cast<const ZEOTorus&>(surface);
  return _Target.CreateTorus(axis, _Ratio * torus.GetMainRadius(), limits.umin, limits.umax,
                             _Ratio * torus.GetSecondRadius(), limits.vmin, limits.vmax);
}

ZEOGeometry* ZEOGeometryCloner::CopyPolySurface(const ZEOGeoPolySurface& surface) {
  const ZEOIPolyMesh& original = *surface.GetMesh();
  // With vertices 1, 2 and 5, there are 3 vertices but the highest number is 5, so the copier may
  // renumber them and has to fill a table. Without gaps, no table is requested, and CopyVertexId
  // keeps the numbers.
  const bool hasGaps = original.GetNbVertices() < original.GetMaxVertexId();
  ZEOMapOfIntToInt* vertexIds = hasGaps ? &_VertexIds[&surface] : nullptr;
  // The surface may have been cloned before, if that image was removed since; the numbers from
  // that time must not remain.
  if (vertexIds) vertexIds->RemoveAll();
  const ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyMeshCopier::MakeCopy(original, GetMove(), vertexIds));
  if (!mesh) return nullptr;
  ZEOPolyCopySupport(original, GetMove(), *mesh);

  short orientation = 0;
  ZEOSurface* reference = Clone(surface.GetReferenceSurface(&orientation));
  return _Target.CreateSurface(*mesh, reference, orientation);
}

ZEOGeometry* ZEOGeometryCloner::CopyPolyBody(const ZEOGeoPolyBody& body) {
  ZEORef<ZEOPolyBody> copy;
  // A negative result code gives null, and thereby a failure of the run.
  if (ZEOPolyBodyCopier(4).DoCopy(body.GetPolyBody(), copy.Out(), GetMove()) < 0) return nullptr;
  return _Target.CreateGeoPolyBody(*copy);
}

ZEOMathPoint ZEOGeometryCloner::Move(const ZEOMathPoint& point) const {
  return _IsIdentity ? point : _Transformation * point;
}

ZEOMathPlane ZEOGeometryCloner::Move(const ZEOMathPlane& plane) const {
  return _IsIdentity ? plane : _Transformation * plane;
}

ZEOMathVector ZEOGeometryCloner::Turn(const ZEOMathVector& vector) const {
  // The transformation also stretches the vector, which the division undoes: with a ratio of 2, a
  // length of 3 becomes 6 and then 3 again.
  return _IsIdentity ? vector : _Transformation * vector / _Ratio;
}

ZEOMathDirection ZEOGeometryCloner::Turn(const ZEOMathDirection& direction) const {
  return _IsIdentity ? direction : ZEOMathDirection(_Transformation * direction);
}

// The parameter of a circle is an angle, which isn't scaled.
double ZEOGeometryCloner::ScaleParam(const ZEOCurve& curve, double param) const {
  // Asks for the base geometry instead of the curve itself, so that an edge curve on a circle is
  // recognized, too.
  const ZEOGeometry* base = curve.GetBaseGeometry();
  return ZEOKVXCast<ZEOCircle>(base) ? param : _Ratio * param;
}

ZEOCrvParam ZEOGeometryCloner::CopyParam(const ZEOCrvParam& param, const ZEOGeometry& image) const {
  const ZEOCurve* exact = ZEOKVXCast<ZEOCurve>(&image);
  const double local = param.GetLocalParam();
  // The arc number is a count and is kept. The new parameter refers to the image, whose type
  // decides whether its value is a length.
  return ZEOCrvParam(&image, param.GetArcNumber(), exact ? ScaleParam(*exact, local) : _Ratio * local);
}

// Only lengths are scaled, not angles.
ZEOSurLimits ZEOGeometryCloner::ScaleLimits(const ZEOSurface& surface, const ZEOSurLimits& limits) const {
  const ZEOKVXKind kind = surface.GetKind();
  // On a plane, both parameters are lengths; on a cylinder or cone, just v is; on a sphere or
  // torus, neither is. With a ratio of 2, cylinder limits of 0 to 3 in u and 0 to 10 in v become 0
  // to 3 and 0 to 20.
  const double ratioU = kind == ZEOKVXKind::Plane ? _Ratio : 1;
  const double ratioV = kind == ZEOKVXKind::Sphere || kind == ZEOKVXKind::Torus ? 1 : _Ratio;
  return {ratioU * limits.umin, ratioU * limits.umax, ratioV * limits.vmin, ratioV * limits.vmax};
}

ZEOPolyMeshPointDef ZEOGeometryCloner::CopyPlace(const ZEOPolyMeshPointDef& place,
                                                 const ZEOGeoPolySurface& surface) const {
  int vertices[3];
  double weights[3];
  for (int k = 0; k < 3; ++k) {
    vertices[k] = CopyVertexId(place.GetVertexId(k), surface);
    // Weights are relative to the triangle and stay the same at any scale; their order has to
    // match that of the vertices.
    weights[k] = place.GetWeight(k);
  }
  ZEOPolyMeshPointDef copy;
  copy.SetTriangle(0, vertices, weights);  // its vertices suffice, without the triangle
  return copy;
}

int ZEOGeometryCloner::CopyVertexId(int vertex, const ZEOGeoPolySurface& surface) const {
  const auto vertexIds = _VertexIds.find(&surface);
  // Without a table, the copied mesh has kept its numbers. Otherwise the table gives the new one:
  // if vertices 1, 2 and 5 became 1, 2 and 3, then 5 yields 3.
  return vertexIds == _VertexIds.end() ? vertex : vertexIds->second.Get(vertex);
}
