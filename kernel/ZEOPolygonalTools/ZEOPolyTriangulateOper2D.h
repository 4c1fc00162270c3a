#pragma once

#include <array>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyExactArithmetic;
class ZEOPolyPolygon2D;
class ZEOSoftwareConfiguration;

// Cuts faces into triangles, holes and dangling bars included. Loops may touch.
class ZEO_KERNEL_API ZEOPolyTriangulateOper2D {
 public:
  ZEOPolyTriangulateOper2D(const ZEOPolyExactArithmetic&, ZEOSoftwareConfiguration*) {}

  // One face, or all but hole faces. Triangles take the place of the face and turn like its outer loop; their corners
  // are all vertices of its loops and no others. Observers hear the face go and each triangle come. Triangles are left
  // alone. A face that cannot be cut stays, and the answer is E_FAIL.
  HRESULT Run(ZEOPolyPolygon2D& polygon, ZEORawCollPV* newFaces, ZEOPolyFace2D* only = nullptr);

  // The same triangles without any change to the polygon: their corners are positions in the list of vertices. Both
  // lists last until the next call.
  HRESULT FindTriangles(const ZEOPolyFace2D& face);
  const std::vector<std::array<int, 3>>& GetTriangles() const { return _triangles; }
  const std::vector<ZEOPolyVertex2D*>& GetVertices() const { return _places.GetVertices(); }

 private:
  HRESULT CutFace(ZEOPolyPolygon2D& polygon, ZEOPolyFace2D& face, ZEORawCollPV* newFaces);

  ZEOPolyVertexNumbers2D _places;
  std::vector<std::array<int, 3>> _triangles;
};
