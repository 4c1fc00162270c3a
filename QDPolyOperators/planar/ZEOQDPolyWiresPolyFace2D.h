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

// Builds planar polyhedral faces between the edges that the bars of a polygon represent. The attribute of a bar is its
// edge (as ZEOCell*). The attribute of a polygon vertex is the topological vertex there, or the edge inside which it
// lies, where it is one of the points of the polyline.
class ZEO_OPERATORS_API ZEOQDPolyWiresPolyFace2D {
 public:
  // With full edges, edges that have the face on both sides become inner edges of it; otherwise they are left out. The
  // planar surface may be null. `getPlace` returns the position of a point in the polygon. Without it, an edge that is
  // closed in itself can't bound a face.
  ZEOQDPolyWiresPolyFace2D(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                           ZEOPolyPolygon2D& polygon, bool withFullEdges, ZEOSurface* support,
                           std::function<ZEOMathPoint2D(const ZEOMathPoint&)> getPlace = nullptr)
      : _Factory(factory),
        _Triangulate(ZEOPolyExactArithmetic(2), configuration),
        _Polygon(polygon),
        _WithFullEdges(withFullEdges),
        _Support(support),
        _GetPlace(std::move(getPlace)) {}

  // Builds a face, whose triangles replace the one in the polygon. Returns null if its border doesn't consist of whole
  // edges.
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
