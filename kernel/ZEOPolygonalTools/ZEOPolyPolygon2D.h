#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyPolygonObserver2D;

// A graph of vertices and bars in a plane, with loops along the bars and faces inside the loops. Any graph is allowed:
// open chains, branches, crossings, isolated vertices. A face lies on the left of its loops, or on their right if the
// polygon has mark 2. The polygon owns its elements, but neither their attributes nor its observers.
class ZEO_KERNEL_API ZEOPolyPolygon2D {
 public:
  ZEOPolyPolygon2D() = default;
  ZEOPolyPolygon2D(const ZEOPolyPolygon2D&) = delete;
  ZEOPolyPolygon2D& operator=(const ZEOPolyPolygon2D&) = delete;

  HRESULT AddVertex(ZEOPolyVertex2D*& vertex);
  HRESULT AddVertex(const ZEOMathPoint2D& position, ZEOPolyVertex2D*& vertex);
  HRESULT SetVertexPosition(ZEOPolyVertex2D* vertex, const ZEOMathPoint2D& position);
  HRESULT AddBar(ZEOPolyVertex2D* start, ZEOPolyVertex2D* end, ZEOPolyBar2D*& bar);

  // A loop begins with the bar that it enters at the vertex. `GrowLoop` continues from the previous bar through the
  // vertex to the next one; if that is the first bar, the loop is closed. Each bar can be used once in each direction.
  HRESULT AddLoop(ZEOPolyVertex2D* vertex, ZEOPolyBar2D* first, ZEOPolyLoop2D*& loop);
  HRESULT GrowLoop(ZEOPolyLoop2D* loop, ZEOPolyBar2D* previous, ZEOPolyVertex2D* vertex, ZEOPolyBar2D* next);
  HRESULT AddFace(ZEOPolyLoop2D* outerLoop, ZEOPolyFace2D*& face);

  HRESULT RegisterObserver(ZEOPolyPolygonObserver2D* observer);
  HRESULT UnregisterObserver(ZEOPolyPolygonObserver2D* observer);

  // 1: counter-clockwise, 2: clockwise, 0: not set.
  int GetOrientationMark() const { return _orientationMark; }
  void SetOrientationMark(int mark) { _orientationMark = mark; }

  // Returns whether it is the unbounded face, or a region rejected by a winding rule.
  unsigned char IsHoleFace(const ZEOPolyFace2D* face) const { return face && face->isHole; }
  // With 1, enclosed regions that were rejected are kept as hole faces; with 0, they are no faces.
  void SetKeepHoles(int keep) { _keepHoles = keep; }
  int GetKeepHoles() const { return _keepHoles; }

  // ---- For the algorithms of this library ----

  ZEOPolyElements2D<ZEOPolyVertex2D>& GetVertices() { return _vertices; }
  ZEOPolyElements2D<ZEOPolyBar2D>& GetBars() { return _bars; }
  ZEOPolyElements2D<ZEOPolyLoop2D>& GetLoops() { return _loops; }
  ZEOPolyElements2D<ZEOPolyFace2D>& GetFaces() { return _faces; }

  // The order in which the latest sweeps along x and along y found the vertices. It is kept for the next sweep, which
  // checks whether it is still valid.
  std::vector<ZEOPolyVertex2D*>& GetSweepOrder(bool isAlongY) { return _sweepOrders[isAlongY]; }

  // These functions call the observers, and stop if one of them returns an error.
  HRESULT RemoveVertex(ZEOPolyVertex2D& vertex);  // the vertex must have no bars
  HRESULT RemoveBar(ZEOPolyBar2D& bar);
  // Moves the bars of the merged vertex to the kept one, and removes those between the two.
  HRESULT MergeVertices(ZEOPolyVertex2D& kept, ZEOPolyVertex2D& merged);
  HRESULT SplitBar(ZEOPolyBar2D& bar, ZEOPolyVertex2D& vertex, ZEOPolyBar2D*& newBar);
  // Both bars must have the same ends. Their weights are added, with the sign of their direction.
  HRESULT MergeBars(ZEOPolyBar2D& kept, ZEOPolyBar2D& merged);
  HRESULT RemoveFace(ZEOPolyFace2D& face);    // with its loops
  HRESULT AnnounceFace(ZEOPolyFace2D& face);  // a new face that is complete

  // These functions don't call the observers.
  void DropFace(ZEOPolyFace2D& face);
  void DropLoopsAndFaces();

 private:
  template <class... Arguments>
  HRESULT Notify(HRESULT (ZEOPolyPolygonObserver2D::*event)(Arguments...), Arguments... arguments);

  ZEOPolyElements2D<ZEOPolyVertex2D> _vertices;
  ZEOPolyElements2D<ZEOPolyBar2D> _bars;
  ZEOPolyElements2D<ZEOPolyLoop2D> _loops;
  ZEOPolyElements2D<ZEOPolyFace2D> _faces;
  std::vector<ZEOPolyVertex2D*> _sweepOrders[2];
  std::vector<ZEOPolyPolygonObserver2D*> _observers;
  int _orientationMark = 0;
  int _keepHoles = 0;
};
