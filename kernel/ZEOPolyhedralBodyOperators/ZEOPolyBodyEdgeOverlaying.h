#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyCurve;
class ZEOIPolyPoint;
class ZEOMathTransformation;
class ZEOPolyBody;
class ZEOPolyCell;

// Lays the edges and vertices of wires on the meshes of a support, where they lie nearer than the overlay tolerance.
// Where a wire is drawn to an edge of the support, the way there may lead up to twice as far. Neither body is changed.
class ZEO_KERNEL_API ZEOPolyBodyEdgeOverlaying {
 public:
  // Hears what lies on the support, each time with the lowest support cell that holds the whole of it. Whoever keeps
  // points and curves takes references of his own.
  class ZEO_KERNEL_API Observer {
   public:
    struct Point {
      ZEOIPolyPoint& onMesh;  // a surface vertex or a mesh point
      ZEOPolyCell& support;
      // Where a piece ends on its edge: between the points of this rank and the next, at that share of the way.
      int rank = 0;
      double share = 0;
    };

    virtual ~Observer();
    virtual HRESULT OverlayVertex(ZEOPolyCell& wireVertex, const Point& point) = 0;
    // The curve is a surface vertex line when it runs along bars from vertex to vertex, else a mesh curve. It runs as
    // the wire's edge does, through the edge's own points and the crossings with bars of the mesh. Pieces of one edge
    // come in order along it; neighbours end in the same place.
    virtual HRESULT OverlayEdge(ZEOPolyCell& wireEdge, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, const Point& start,
                                const Point& end) = 0;
  };

  explicit ZEOPolyBodyEdgeOverlaying(const ZEOPolyBodyOverlayOptions& options) : _options(options) {}

  // 1 when nothing lies on the support. A failure of the observer ends the run.
  [[nodiscard]] HRESULT Run(ZEOPolyBody* support, const ZEOMathTransformation* supportTransformation,
                            ZEOPolyBody* wires, const ZEOMathTransformation* wiresTransformation, Observer& observer);

 private:
  ZEOPolyBodyOverlayOptions _options;
};
