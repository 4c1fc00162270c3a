#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"

// Hears where the elements of an offset polygon come from: each one once, before anything is split, merged or removed.
// Source elements belong to the polygon that is offset, or to a stage before, of which it heard in the same way; stages
// don't last until the end.
class ZEO_KERNEL_API ZEOPolyOffsetObserver2D : public ZEOPolyPolygonObserver2D {
 public:
  virtual HRESULT ReactToAddBarFromBar(ZEOPolyBar2D* source, ZEOPolyBar2D* bar);
  // Of an inner corner; most of this vanishes when the offset is cleaned.
  virtual HRESULT ReactToAddBarFromVertex(ZEOPolyVertex2D* source, ZEOPolyBar2D* bar);
  virtual HRESULT ReactToAddVertexFromVertex(ZEOPolyVertex2D* source, ZEOPolyVertex2D* vertex);
  // Any other corner, between the moved bars: vertex, bar, vertex, …, vertex in loop order. The flag always holds 0.
  virtual HRESULT ReactToCornerOffset(ZEOPolyVertex2D* source, ZEOPolyBar2D* before, ZEOPolyBar2D* after,
                                      const ZEORawCollPV& cells, unsigned char* flag);
  virtual HRESULT ReactToRoundOffsetVertex(ZEOPolyVertex2D* source);
};
