#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyCurve;
class ZEOIPolyPoint;
class ZEOMathTransformation;
class ZEOPolyBody;
class ZEOPolyCell;

// Projects the edges and vertices of wires onto the meshes of a support, where they are nearer than the overlay
// tolerance. Where a wire is attracted by an edge of the support, its path there may be up to twice as far away.
// Neither body is changed.
class ZEO_KERNEL_API ZEOPolyBodyEdgeOverlaying {
 public:
  // Gets everything that lies on the support, each time with the lowest support cell that contains the whole of it. An
  // observer that keeps points and curves has to take references to them.
  class ZEO_KERNEL_API Observer {
   public:
    struct Point {
      ZEOIPolyPoint& onMesh;  // a surface vertex or a mesh point
      ZEOPolyCell& support;
      // For the end of a piece: its position on the wire's edge, between the point `rank` and the next one, at `share`
      // of the distance between the two.
      int rank = 0;
      double share = 0;
    };

    virtual ~Observer();
    virtual HRESULT OverlayVertex(ZEOPolyCell& wireVertex, const Point& point) = 0;
    // The curve is a surface vertex line if it runs along bars from vertex to vertex, otherwise a mesh curve. It has
    // the direction of the wire's edge, and passes through the edge's own points and its crossings with bars of the
    // mesh. The pieces of an edge come in their order along it; where one ends, the next one begins.
    virtual HRESULT OverlayEdge(ZEOPolyCell& wireEdge, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, const Point& start,
                                const Point& end) = 0;
  };

  explicit ZEOPolyBodyEdgeOverlaying(const ZEOPolyBodyOverlayOptions& options) : _options(options) {}

  // Returns 1 if nothing lies on the support. If the observer fails, the run ends.
  [[nodiscard]] HRESULT Run(ZEOPolyBody* support, const ZEOMathTransformation* supportTransformation,
                            ZEOPolyBody* wires, const ZEOMathTransformation* wiresTransformation, Observer& observer);

 private:
  ZEOPolyBodyOverlayOptions _options;
};
