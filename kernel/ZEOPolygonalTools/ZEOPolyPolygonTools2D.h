#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyExactArithmetic;
struct ZEOPolyWire2D;

namespace Poly {

// One pointer per vertex and bar for the caller's use; null at first, never owned.
inline void SetAttribute(ZEOPolyVertex2D* vertex, void* attribute) { vertex->attribute = attribute; }
inline void SetAttribute(ZEOPolyBar2D* bar, void* attribute) { bar->attribute = attribute; }
inline void* GetAttribute(const ZEOPolyVertex2D* vertex) { return vertex->attribute; }
inline void* GetAttribute(const ZEOPolyBar2D* bar) { return bar->attribute; }

// What the winding number grows by from the right of the bar to its left; 1 at first.
inline void SetWeight(ZEOPolyBar2D* bar, int weight) { bar->weight = weight; }
inline int GetWeight(const ZEOPolyBar2D* bar) { return bar->weight; }

// The wire ends where it starts, also at a branch.
ZEO_KERNEL_API unsigned char IsClosed(const ZEOPolyWire2D* wire);
ZEO_KERNEL_API HRESULT GetOuterLoop(ZEOPolyFace2D* face, ZEOPolyLoop2D*& loop);

}  // namespace Poly

// Questions about the elements of a polygon. Null elements give E_FAIL or null.
class ZEO_KERNEL_API ZEOPolyPolygonTools2D {
 public:
  static HRESULT GetVertices(const ZEOPolyBar2D* bar, ZEOPolyVertex2D*& start, ZEOPolyVertex2D*& end);
  static HRESULT GetVertexPosition(const ZEOPolyVertex2D* vertex, ZEOMathPoint2D& position);

  // The loop that runs along the bar, on its left, and the one that runs against it. Null when there is none.
  static HRESULT GetLoops(const ZEOPolyBar2D* bar, ZEOPolyLoop2D*& left, ZEOPolyLoop2D*& right);
  // The left one, else the right one.
  static ZEOPolyLoop2D* GetLoop(const ZEOPolyBar2D* bar);
  static ZEOPolyFace2D* GetFace(const ZEOPolyLoop2D* loop);
  // The corners in loop order; E_FAIL for faces that are no triangle.
  static HRESULT GetTriangularFace(const ZEOPolyFace2D* face, ZEOPolyVertex2D*& v1, ZEOPolyVertex2D*& v2,
                                   ZEOPolyVertex2D*& v3);
  // The bar before the one that the loop enters at the vertex.
  static HRESULT PreviousBar(const ZEOPolyLoop2D* loop, ZEOPolyBar2D* bar, const ZEOPolyVertex2D* start,
                             ZEOPolyBar2D*& previous);

  // Above 0 counter-clockwise, below 0 clockwise, 0 without area.
  static int ArePointsTurningCCW(const ZEOMathPoint2D* points, int count, const ZEOPolyExactArithmetic& arithmetic);
  // Holes taken off. 0 for the unbounded face.
  static double GetArea(const ZEOPolyFace2D* face);
};
