#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

// Hears how algorithms change a polygon. "Prepare" comes before the change, while everything can still be read, "React"
// after it. Vertices merge first, then bars are split, then bars with the same ends merge. What merges into another is
// not told as removed. A negative answer ends the algorithm with that code.
class ZEO_KERNEL_API ZEOPolyPolygonObserver2D {
 public:
  virtual ~ZEOPolyPolygonObserver2D();
  virtual HRESULT PrepareToRemoveVertex(ZEOPolyVertex2D* vertex);
  virtual HRESULT PrepareToRemoveBar(ZEOPolyBar2D* bar);
  virtual HRESULT PrepareToRemoveFace(ZEOPolyFace2D* face);
  virtual HRESULT PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D* merged);
  // The bar now runs from its start to the vertex, the new one from the vertex to the old end.
  virtual HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex, ZEOPolyBar2D* newBar);
  virtual HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged);
  virtual HRESULT ReactToAddFace(ZEOPolyFace2D* face);
};
