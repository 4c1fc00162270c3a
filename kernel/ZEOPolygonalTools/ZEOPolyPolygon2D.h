#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyPolygonObserver2D;

// A graph of vertices and bars in a plane, with loops along the bars and faces inside the loops. Any graph is legal:
// open chains, branches, crossings, lone vertices. A face lies on the left of its loops, in a polygon of mark 2 on
// their right. The polygon owns its elements, never their attributes nor its observers.
class ZEO_KERNEL_API ZEOPolyPolygon2D {
 public:
  ZEOPolyPolygon2D() = default;
  ZEOPolyPolygon2D(const ZEOPolyPolygon2D&) = delete;
  ZEOPolyPolygon2D& operator=(const ZEOPolyPolygon2D&) = delete;

  HRESULT AddVertex(ZEOPolyVertex2D*& vertex);
  HRESULT AddVertex(const ZEOMathPoint2D& position, ZEOPolyVertex2D*& vertex);
  HRESULT SetVertexPosition(ZEOPolyVertex2D* vertex, const ZEOMathPoint2D& position);
  HRESULT AddBar(ZEOPolyVertex2D* start, ZEOPolyVertex2D* end, ZEOPolyBar2D*& bar);

  // A loop begins with the bar that it enters at the vertex. GrowLoop goes on from the previous bar through the vertex
  // into the next one; with the first bar as the next one it closes the loop. Each bar can be walked once each way.
  HRESULT AddLoop(ZEOPolyVertex2D* vertex, ZEOPolyBar2D* first, ZEOPolyLoop2D*& loop);
  HRESULT GrowLoop(ZEOPolyLoop2D* loop, ZEOPolyBar2D* previous, ZEOPolyVertex2D* vertex, ZEOPolyBar2D* next);
  HRESULT AddFace(ZEOPolyLoop2D* outerLoop, ZEOPolyFace2D*& face);

  HRESULT RegisterObserver(ZEOPolyPolygonObserver2D* observer);
  HRESULT UnregisterObserver(ZEOPolyPolygonObserver2D* observer);

  // 1 counter-clockwise, 2 clockwise, 0 not set.
  int GetOrientationMark() const { return _orientationMark; }
  void SetOrientationMark(int mark) { _orientationMark = mark; }

  // Yes for the unbounded face and for regions that a winding rule refused.
  unsigned char IsHoleFace(const ZEOPolyFace2D* face) const { return face && face->isHole; }
  // 1: refused regions that are enclosed stay as hole faces. 0: they are no faces.
  void SetKeepHoles(int keep) { _keepHoles = keep; }
  int GetKeepHoles() const { return _keepHoles; }

  // ---- For the algorithms of this library ----

  ZEOPolyElements2D<ZEOPolyVertex2D>& GetVertices() { return _vertices; }
  ZEOPolyElements2D<ZEOPolyBar2D>& GetBars() { return _bars; }
  ZEOPolyElements2D<ZEOPolyLoop2D>& GetLoops() { return _loops; }
  ZEOPolyElements2D<ZEOPolyFace2D>& GetFaces() { return _faces; }

  // The order in which sweeps along x and along y found the vertices last. It is kept for the next sweep, which looks
  // whether it still holds.
  std::vector<ZEOPolyVertex2D*>& GetSweepOrder(bool isAlongY) { return _sweepOrders[isAlongY]; }

  // These tell the observers, and stop when one of them refuses.
  HRESULT RemoveVertex(ZEOPolyVertex2D& vertex);  // one without bars
  HRESULT RemoveBar(ZEOPolyBar2D& bar);
  // The bars of the merged vertex go to the kept one; those between the two are removed.
  HRESULT MergeVertices(ZEOPolyVertex2D& kept, ZEOPolyVertex2D& merged);
  HRESULT SplitBar(ZEOPolyBar2D& bar, ZEOPolyVertex2D& vertex, ZEOPolyBar2D*& newBar);
  // Both have the same ends. Weights add up by direction.
  HRESULT MergeBars(ZEOPolyBar2D& kept, ZEOPolyBar2D& merged);
  HRESULT RemoveFace(ZEOPolyFace2D& face);    // with its loops
  HRESULT AnnounceFace(ZEOPolyFace2D& face);  // a new one that is complete

  // These don't.
  void DropFace(ZEOPolyFace2D& face);
  void DropLoopsAndFaces();

 private:
  template <class... Arguments>
  HRESULT Tell(HRESULT (ZEOPolyPolygonObserver2D::*event)(Arguments...), Arguments... arguments);

  ZEOPolyElements2D<ZEOPolyVertex2D> _vertices;
  ZEOPolyElements2D<ZEOPolyBar2D> _bars;
  ZEOPolyElements2D<ZEOPolyLoop2D> _loops;
  ZEOPolyElements2D<ZEOPolyFace2D> _faces;
  std::vector<ZEOPolyVertex2D*> _sweepOrders[2];
  std::vector<ZEOPolyPolygonObserver2D*> _observers;
  int _orientationMark = 0;
  int _keepHoles = 0;
};
