/*
 * Answers type questions from a table indexed by the kind of an object, and counts references.
 * Type tests climb from a kind to its base until a kind names itself. Counting has an effect for
 * factories alone, which delete themselves when the last reference goes; for other kinds AddRef
 * and Release change nothing and answer 1.
 */
#include "ZEOGeometricObjects/ZEOIKVXObject.h"

#include <iterator>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"

namespace {

// Name and base class by kind, in the order of the enumeration. Classes without a base name themselves.
struct Class {
  const char* name;
  ZEOKVXKind base;
};
// The row number is the numeric value of the kind, so a new kind needs its row at the same place
// as in the enumeration.
constexpr Class classes[] = {
    {"ZEOGeoFactory", ZEOKVXKind::Factory},
    {"ZEOGeometry", ZEOKVXKind::Geometry},
    {"ZEOPoint", ZEOKVXKind::Geometry},
    {"ZEOMacroPoint", ZEOKVXKind::Point},
    {"ZEOGeoPolyPoint", ZEOKVXKind::Point},
    {"ZEOPointOnCurve", ZEOKVXKind::Point},
    {"ZEOGeoPolyPointOnCurve", ZEOKVXKind::PointOnCurve},
    {"ZEOPointOnSurface", ZEOKVXKind::Point},
    {"ZEOGeoPolyPointOnSurface", ZEOKVXKind::Point},
    {"ZEOCurve", ZEOKVXKind::Geometry},
    {"ZEOLine", ZEOKVXKind::Curve},
    {"ZEOCircle", ZEOKVXKind::Curve},
    {"ZEOEdgeCurve", ZEOKVXKind::Curve},
    {"ZEOCurveOnSurface", ZEOKVXKind::Curve},
    {"ZEOGeoPolyCurve", ZEOKVXKind::Geometry},
    {"ZEOGeoPolyCurveOnSurface", ZEOKVXKind::GeoPolyCurve},
    {"ZEOGeoPolyMeshCurve", ZEOKVXKind::GeoPolyCurve},
    {"ZEOGeoPolyCurveOnPlane", ZEOKVXKind::GeoPolyCurve},
    {"ZEOGeoPolyCouplingCurve", ZEOKVXKind::GeoPolyCurve},
    {"ZEOSurface", ZEOKVXKind::Geometry},
    {"ZEOPlane", ZEOKVXKind::Surface},
    {"ZEOCylinder", ZEOKVXKind::Surface},
    {"ZEOSphere", ZEOKVXKind::Surface},
    {"ZEOCone", ZEOKVXKind::Surface},
    {"ZEOTorus", ZEOKVXKind::Surface},
    {"ZEOGeoPolySurface", ZEOKVXKind::Geometry},
    {"ZEOGeoPolyBody", ZEOKVXKind::Geometry},
    {"ZEOTopology", ZEOKVXKind::Geometry},
    {"ZEOTopObject", ZEOKVXKind::Topology},
    {"ZEOBody", ZEOKVXKind::TopObject},
    {"ZEOCell", ZEOKVXKind::TopObject},
    {"ZEOVertex", ZEOKVXKind::Cell},
    {"ZEOEdge", ZEOKVXKind::Cell},
    {"ZEOFace", ZEOKVXKind::Cell},
    {"ZEOVolume", ZEOKVXKind::Cell},
    {"ZEODomain", ZEOKVXKind::Topology},
    {"ZEOVertexInVolume", ZEOKVXKind::Domain},
    {"ZEOVertexInFace", ZEOKVXKind::Domain},
    {"ZEOEdgeDomain", ZEOKVXKind::Domain},
    {"ZEOLoop", ZEOKVXKind::EdgeDomain},
    {"ZEOWire", ZEOKVXKind::EdgeDomain},
    {"ZEOShell", ZEOKVXKind::Domain},
    {"ZEOLump", ZEOKVXKind::Domain},
};
// Catches a missing or surplus row, as long as Lump stays the last kind. Two swapped rows would
// pass.
static_assert(std::size(classes) == static_cast<std::size_t>(ZEOKVXKind::Lump) + 1);

const Class& ClassOf(ZEOKVXKind kind) { return classes[static_cast<std::size_t>(kind)]; }

}  // namespace

const char* ZEOIKVXObject::GetTypeName() const { return ClassOf(_kind).name; }

unsigned char ZEOIKVXObject::IsATypeOf(unsigned int typeId) const {
  if (typeId == 0) return 0;
  // A loop is tested as Loop, EdgeDomain, Domain, Topology and Geometry. Geometry is its own base,
  // which ends the climb with 0. A factory is its own base too, so it never counts as a geometry.
  for (ZEOKVXKind kind = _kind;; kind = ClassOf(kind).base) {
    if (ZEOKVXTypeId(kind) == typeId) return 1;
    if (ClassOf(kind).base == kind) return 0;
  }
}

unsigned int ZEOIKVXObject::AddRef() const { return _kind == ZEOKVXKind::Factory ? ++_nbUses : 1; }

unsigned int ZEOIKVXObject::Release() const {
  if (_kind != ZEOKVXKind::Factory) return 1;
  // The count is copied because the object, and its member with it, may be gone by the time of the
  // return.
  const unsigned int left = --_nbUses;
  if (left == 0) delete this;
  return left;
}
