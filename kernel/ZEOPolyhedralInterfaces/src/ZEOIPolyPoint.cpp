/*
 * Answers no to each question about what a point is or lies on: both IsOn() overloads return 0 and
 * the casts return null, so callers must test the result of a cast.
 */
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"

ZEOIPolyPoint::~ZEOIPolyPoint() = default;

unsigned char ZEOIPolyPoint::IsOn(const ZEOIPolyCurve&) const { return 0; }
unsigned char ZEOIPolyPoint::IsOn(const ZEOIPolySurface&) const { return 0; }

ZEOPolyCurveVertex* ZEOIPolyPoint::CastToCurveVertex() { return nullptr; }
ZEOPolyCurvePoint* ZEOIPolyPoint::CastToCurvePoint() { return nullptr; }
ZEOPolySurfaceVertex* ZEOIPolyPoint::CastToSurfaceVertex() { return nullptr; }
ZEOPolyMeshPoint* ZEOIPolyPoint::CastToMeshPoint() { return nullptr; }
