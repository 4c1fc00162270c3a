#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"

// Receives the source of each element of an offset polygon, once, before anything is split, merged or removed. Source
// elements belong either to the polygon that is offset or to an intermediate polygon, whose elements were reported in
// the same way. Intermediate polygons are deleted before the end.
class ZEO_KERNEL_API ZEOPolyOffsetObserver2D : public ZEOPolyPolygonObserver2D {
 public:
  virtual HRESULT ReactToAddBarFromBar(ZEOPolyBar2D* source, ZEOPolyBar2D* bar);
  // Called for bars of an inner corner; most of them are removed when the offset is cleaned.
  virtual HRESULT ReactToAddBarFromVertex(ZEOPolyVertex2D* source, ZEOPolyBar2D* bar);
  virtual HRESULT ReactToAddVertexFromVertex(ZEOPolyVertex2D* source, ZEOPolyVertex2D* vertex);
  // Called for any other corner. `cells` contains what lies between the moved bars, in loop order: vertex, bar, vertex,
  // …, vertex. `flag` always points to 0.
  virtual HRESULT ReactToCornerOffset(ZEOPolyVertex2D* source, ZEOPolyBar2D* before, ZEOPolyBar2D* after,
                                      const ZEORawCollPV& cells, unsigned char* flag);
  virtual HRESULT ReactToRoundOffsetVertex(ZEOPolyVertex2D* source);
};
