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

// Triangulates faces, including holes and dangling bars. Loops may touch.
class ZEO_KERNEL_API ZEOPolyTriangulateOper2D {
 public:
  ZEOPolyTriangulateOper2D(const ZEOPolyExactArithmetic&, ZEOSoftwareConfiguration*) {}

  // Triangulates one face, or all except hole faces. The triangles replace the face and have the orientation of its
  // outer loop. Their corners are exactly the vertices of its loops. Observers receive the removal of the face and the
  // addition of each triangle. Faces that are triangles already aren't changed. A face that can't be triangulated is
  // kept, and E_FAIL is returned.
  HRESULT Run(ZEOPolyPolygon2D& polygon, ZEORawCollPV* newFaces, ZEOPolyFace2D* only = nullptr);

  // Computes the triangles without changing the polygon. Their corners are positions in the list of vertices. Both
  // lists are valid until the next call.
  HRESULT FindTriangles(const ZEOPolyFace2D& face);
  const std::vector<std::array<int, 3>>& GetTriangles() const { return _triangles; }
  const std::vector<ZEOPolyVertex2D*>& GetVertices() const { return _places.GetVertices(); }

 private:
  HRESULT CutFace(ZEOPolyPolygon2D& polygon, ZEOPolyFace2D& face, ZEORawCollPV* newFaces);

  ZEOPolyVertexNumbers2D _places;
  std::vector<std::array<int, 3>> _triangles;
};
