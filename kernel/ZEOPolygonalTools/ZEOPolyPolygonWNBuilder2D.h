#pragma once

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonOverlayOptions2D.h"

// Builds faces from overlapping outlines: a rule selects regions by their winding number.
class ZEO_KERNEL_API ZEOPolyPolygonWNBuilder2D {
 public:
  class ZEO_KERNEL_API WindingRule {
   public:
    virtual ~WindingRule();
    // Called once for each bounded region between the bars, before regions are merged. By default, all regions except
    // those with winding number 0 are kept.
    virtual unsigned char Keep(ZEOPolyFace2D* region, int windingNumber);
    // Called for each bar between two regions that aren't kept, or inside one. By default, none of these bars is kept.
    virtual unsigned char KeepOutside(const ZEOPolyBar2D* bar);
  };

  // Without a polygon, it uses its own. Mode 0 only keeps the bars on the outline of the kept area; mode 3 also keeps
  // those between two kept regions and inside one.
  explicit ZEOPolyPolygonWNBuilder2D(const ZEOPolyPolygonOverlayOptions2D& options, ZEOPolyPolygon2D* polygon = nullptr,
                                     ZEOPolyPolygonObserver2D* observer = nullptr, int mode = 0)
      : _options(options), _polygon(polygon ? *polygon : _own), _observer(observer), _mode(mode) {}

  HRESULT AddVertex(const ZEOMathPoint2D& position, ZEOPolyVertex2D*& vertex) {
    return _polygon.AddVertex(position, vertex);
  }
  // `weight` is the increase of the winding number from the right of the bar to its left.
  HRESULT AddBar(ZEOPolyVertex2D* start, ZEOPolyVertex2D* end, ZEOPolyBar2D*& bar, int weight);

  // Returns E_FAIL if the weights don't balance at every vertex. Afterwards, the weights give each kept face its
  // winding number (a face merged from several regions has that of the first) and 0 to everything else, so that another
  // builder can continue.
  HRESULT Run(WindingRule& rule);

 private:
  ZEOPolyPolygonOverlayOptions2D _options;
  ZEOPolyPolygon2D _own;
  ZEOPolyPolygon2D& _polygon;
  ZEOPolyPolygonObserver2D* _observer;
  int _mode;
};
