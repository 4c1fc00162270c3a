#pragma once

#include <functional>
#include <utility>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolygonalTools/ZEOPolyTriangulateOper2D.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOFace;
class ZEOGeoPolyFactory;
class ZEOPolyPolygon2D;
class ZEOSoftwareConfiguration;
class ZEOSurface;

// Builds planar polyhedral faces between the edges for which the bars of a polygon stand. The attribute of a bar is its
// edge (as ZEOCell*), that of a vertex the topological vertex there, or the edge inside which it lies. A polygon vertex
// inside an edge is one of the points of its polyline.
class ZEO_OPERATORS_API ZEOQDPolyWiresPolyFace2D {
 public:
  // With full edges, those that have the face on both sides become inner edges of it, else they are left out. The
  // planar surface may be null. An edge that is closed in itself bounds a face only where somebody tells the places of
  // its points in the polygon.
  ZEOQDPolyWiresPolyFace2D(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                           ZEOPolyPolygon2D& polygon, bool withFullEdges, ZEOSurface* support,
                           std::function<ZEOMathPoint2D(const ZEOMathPoint&)> getPlace = nullptr)
      : _Factory(factory),
        _Triangulate(ZEOPolyExactArithmetic(2), configuration),
        _Polygon(polygon),
        _WithFullEdges(withFullEdges),
        _Support(support),
        _GetPlace(std::move(getPlace)) {}

  // Its triangles take the place of the face in the polygon. Null when its border is not made of whole edges.
  ZEOFace* BuildFace(ZEOPolyFace2D& face);

 private:
  ZEOGeoPolyFactory& _Factory;
  ZEOPolyTriangulateOper2D _Triangulate;
  ZEOPolyVertexNumbers2D _MeshVertices;  // of the face that is being built
  ZEOPolyPolygon2D& _Polygon;
  const bool _WithFullEdges;
  ZEOSurface* const _Support;
  const std::function<ZEOMathPoint2D(const ZEOMathPoint&)> _GetPlace;
};
