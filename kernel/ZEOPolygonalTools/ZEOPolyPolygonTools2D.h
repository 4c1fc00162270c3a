#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyExactArithmetic;
struct ZEOPolyWire2D;

namespace Poly {

// One pointer per vertex and bar for the caller's use; initially null, never owned.
inline void SetAttribute(ZEOPolyVertex2D* vertex, void* attribute) { vertex->attribute = attribute; }
inline void SetAttribute(ZEOPolyBar2D* bar, void* attribute) { bar->attribute = attribute; }
inline void* GetAttribute(const ZEOPolyVertex2D* vertex) { return vertex->attribute; }
inline void* GetAttribute(const ZEOPolyBar2D* bar) { return bar->attribute; }

// Increase of the winding number from the right of the bar to its left; initially 1.
inline void SetWeight(ZEOPolyBar2D* bar, int weight) { bar->weight = weight; }
inline int GetWeight(const ZEOPolyBar2D* bar) { return bar->weight; }

// Returns whether the wire ends where it starts, even if that is at a branch.
ZEO_KERNEL_API unsigned char IsClosed(const ZEOPolyWire2D* wire);
ZEO_KERNEL_API HRESULT GetOuterLoop(ZEOPolyFace2D* face, ZEOPolyLoop2D*& loop);

}  // namespace Poly

// Queries about the elements of a polygon. For null elements they return E_FAIL or null.
class ZEO_KERNEL_API ZEOPolyPolygonTools2D {
 public:
  static HRESULT GetVertices(const ZEOPolyBar2D* bar, ZEOPolyVertex2D*& start, ZEOPolyVertex2D*& end);
  static HRESULT GetVertexPosition(const ZEOPolyVertex2D* vertex, ZEOMathPoint2D& position);

  // `left` receives the loop along the bar, and `right` the loop against it; null if there is none.
  static HRESULT GetLoops(const ZEOPolyBar2D* bar, ZEOPolyLoop2D*& left, ZEOPolyLoop2D*& right);
  // Returns the left loop, or the right one if there is none.
  static ZEOPolyLoop2D* GetLoop(const ZEOPolyBar2D* bar);
  static ZEOPolyFace2D* GetFace(const ZEOPolyLoop2D* loop);
  // Returns the corners in loop order; E_FAIL for faces that aren't triangles.
  static HRESULT GetTriangularFace(const ZEOPolyFace2D* face, ZEOPolyVertex2D*& v1, ZEOPolyVertex2D*& v2,
                                   ZEOPolyVertex2D*& v3);
  // Returns the bar before the one that the loop enters at the vertex `start`.
  static HRESULT PreviousBar(const ZEOPolyLoop2D* loop, ZEOPolyBar2D* bar, const ZEOPolyVertex2D* start,
                             ZEOPolyBar2D*& previous);

  // Returns a value above 0 for counter-clockwise points, below 0 for clockwise ones, and 0 if they enclose no area.
  static int ArePointsTurningCCW(const ZEOMathPoint2D* points, int count, const ZEOPolyExactArithmetic& arithmetic);
  // Returns the area without the holes; 0 for the unbounded face.
  static double GetArea(const ZEOPolyFace2D* face);
};
