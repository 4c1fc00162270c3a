/*
 * Picks the curve of an edge or the point of a vertex that is its own rather than one given by a
 * face or curve, with null if none fits.
 */
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"

#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"

ZEOIPolyCurve* ZEOPolyGetOwnCurve(const ZEOPolyEdge& edge) {
  for (ZEOPolyEdgeOrbitCurveIterator it(edge.GetFirstOrbit()); !it.End(); ++it) {
    if (!it.GetFaceOrbit()) return it.GetCurve();
  }
  return nullptr;
}

ZEOIPolyCurve* ZEOPolyGetAnyCurve(const ZEOPolyEdge& edge) {
  const ZEOPolyEdgeCurveIterator it(&edge);
  return it.End() ? nullptr : it.GetCurve();
}

ZEOIPolyPoint* ZEOPolyGetOwnPoint(const ZEOPolyVertex& vertex) {
  // A vertex without edges and faces accepts its first point, even one that belongs to a curve or
  // surface.
  const bool isAlone = ZEOPolyVertexEdgeIterator(&vertex).End() && ZEOPolyVertexFaceIterator(&vertex).End();
  for (ZEOPolyVertexPointIterator it(&vertex); !it.End(); ++it) {
    const bool isGiven = it.GetPoint()->CastToCurveVertex() || it.GetPoint()->CastToSurfaceVertex();
    if (isAlone || !isGiven) return it.GetPoint();
  }
  return nullptr;
}
