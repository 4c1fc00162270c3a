#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

// Receives the changes that algorithms make to a polygon. "Prepare" functions are called before the change, while
// everything can still be read, "React" functions after it. Vertices are merged first, then bars are split, then bars
// with the same ends are merged. Elements that are merged into others aren't reported as removed. A negative return
// value stops the algorithm with that code.
class ZEO_KERNEL_API ZEOPolyPolygonObserver2D {
 public:
  virtual ~ZEOPolyPolygonObserver2D();
  virtual HRESULT PrepareToRemoveVertex(ZEOPolyVertex2D* vertex);
  virtual HRESULT PrepareToRemoveBar(ZEOPolyBar2D* bar);
  virtual HRESULT PrepareToRemoveFace(ZEOPolyFace2D* face);
  virtual HRESULT PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D* merged);
  // `bar` now runs from its start to the vertex, `newBar` from the vertex to the former end.
  virtual HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex, ZEOPolyBar2D* newBar);
  virtual HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged);
  virtual HRESULT ReactToAddFace(ZEOPolyFace2D* face);
};
