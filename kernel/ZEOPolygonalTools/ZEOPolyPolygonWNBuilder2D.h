#pragma once

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonOverlayOptions2D.h"

// Makes faces of overlapping outlines: a rule chooses regions by their winding number.
class ZEO_KERNEL_API ZEOPolyPolygonWNBuilder2D {
 public:
  class ZEO_KERNEL_API WindingRule {
   public:
    virtual ~WindingRule();
    // Asked once for each bounded region between the bars, before regions are merged. The base keeps all but number 0.
    virtual unsigned char Keep(ZEOPolyFace2D* region, int windingNumber);
    // Asked for each bar between two regions that are not kept, or inside one. The base keeps none.
    virtual unsigned char KeepOutside(const ZEOPolyBar2D* bar);
  };

  // Without a polygon it works on one of its own. Mode 0: of the bars only the outline of the kept area stays. Mode 3:
  // those between two kept regions and within one stay too.
  explicit ZEOPolyPolygonWNBuilder2D(const ZEOPolyPolygonOverlayOptions2D& options, ZEOPolyPolygon2D* polygon = nullptr,
                                     ZEOPolyPolygonObserver2D* observer = nullptr, int mode = 0)
      : _options(options), _polygon(polygon ? *polygon : _own), _observer(observer), _mode(mode) {}

  HRESULT AddVertex(const ZEOMathPoint2D& position, ZEOPolyVertex2D*& vertex) {
    return _polygon.AddVertex(position, vertex);
  }
  // The winding number grows by the weight from the right of the bar to its left.
  HRESULT AddBar(ZEOPolyVertex2D* start, ZEOPolyVertex2D* end, ZEOPolyBar2D*& bar, int weight);

  // E_FAIL when the weights do not balance at every vertex. Afterwards the weights give each kept face its number (one
  // merged of several regions has that of the first) and everything else 0, so that another builder can go on.
  HRESULT Run(WindingRule& rule);

 private:
  ZEOPolyPolygonOverlayOptions2D _options;
  ZEOPolyPolygon2D _own;
  ZEOPolyPolygon2D& _polygon;
  ZEOPolyPolygonObserver2D* _observer;
  int _mode;
};
