/*
 * Sums area and first moment over the mesh triangles of faces, and divides them to get the centre.
 * Areas are unsigned, so the orientation of a face doesn't matter.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyArea.h"

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "checks/SumOverTriangles.h"

namespace {

struct Moments {
  double area = 0;
  ZEOMathVector first;  // integral of the position, seen from the origin

  Moments& operator+=(const Moments& other) {
    area += other.area;
    first = first + other.first;
    return *this;
  }
};

Moments Measure(const ZEOPolyFace& face) {
  return SumOverTriangles<Moments>(*face.GetSurface()->GetMesh(), [](Moments& sum, const ZEOMathPoint& a,
                                                                     const ZEOMathPoint& b, const ZEOMathPoint& c) {
    // The centroid is weighted by the area. For (0, 0, 0), (3, 0, 0), (0, 3, 0) the area is 4.5
    // and the moment 1.5 * (3, 3, 0), which gives the centre (1, 1, 0).
    const double area = ((b - a) ^ (c - a)).Norm() / 2;
    sum += {area, area / 3 * ZEOMathVector(a + b + c)};
  });
}

}  // namespace

HRESULT ZEOPolyBodyArea::ComputeBodyArea(const ZEOPolyBody& body, ZEOMathPoint& centre, double& area) const {
  std::vector<const ZEOPolyFace*> faces;
  for (int i = 1; i <= body.GetNbFaces(); ++i) faces.push_back(body.GetFace(i));
  return ComputeFacesArea(faces, centre, area);
}

HRESULT ZEOPolyBodyArea::ComputeFacesArea(const std::vector<const ZEOPolyFace*>& faces, ZEOMathPoint& centre,
                                          double& area) const {
  Moments moments;
  // The entries must not be null, unlike the argument of ComputeFaceArea.
  for (const ZEOPolyFace* face : faces) moments += Measure(*face);
  area = moments.area;
  // Without area there is nothing to divide by: the centre is then the origin, and S_FALSE is
  // returned.
  centre = area > 0 ? ZEOMathPoint() + moments.first / area : ZEOMathPoint();
  return area > 0 ? S_OK : S_FALSE;
}

double ZEOPolyBodyArea::ComputeFaceArea(const ZEOPolyFace* face) { return face ? Measure(*face).area : 0; }
