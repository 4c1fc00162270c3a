/*
 * Sums signed pyramids from one origin to the triangles of a body, so that what lies outside a
 * closed skin cancels out. For volume, centre and inertia, the origin comes from the box of the
 * faces that bound matter. Each face then adds its moments with its orientation, and centre and
 * inertia follow from the totals. The volume of shells instead groups faces through shared edges
 * first, and adds up the absolute volume of each group.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyVolume.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "checks/FaceSides.h"
#include "checks/MeshMeasure.h"
#include "checks/SumOverTriangles.h"

namespace {

// Integrals over the pyramids from an origin to triangles: of 1, of x, and of x * x for each two coordinates.
struct Moments {
  double volume = 0;
  ZEOMathVector first;
  double second[3][3] = {};  // only row <= column is used

  Moments& operator+=(const Moments& other) { return Add(other, 1); }
  Moments& Add(const Moments& other, double factor) {
    volume += factor * other.volume;
    first = first + factor * other.first;
    for (int i = 0; i < 3; ++i)
      for (int j = i; j < 3; ++j) second[i][j] += factor * other.second[i][j];
    return *this;
  }

  // The determinant is six times the signed volume, positive if the triangle's normal points away
  // from the origin. For the unit points on the three axes it is 1, which gives a volume of 1/6,
  // first moments of 1/24, 1/60 for xx and 1/120 for xy.
  void AddPyramid(const ZEOMathVector& a, const ZEOMathVector& b, const ZEOMathVector& c) {
    // Compute the normal first: products of distant points would lose it to rounding.
    const double determinant = a * ((b - a) ^ (c - a));
    const ZEOMathVector sum = a + b + c;
    volume += determinant / 6;
    first = first + determinant / 24 * sum;
    const auto multiply = [](const ZEOMathVector& v, int i, int j) { return v.GetCoord(i) * v.GetCoord(j); };
    for (int i = 0; i < 3; ++i)
      for (int j = i; j < 3; ++j)
        second[i][j] +=
            determinant / 120 * (multiply(a, i, j) + multiply(b, i, j) + multiply(c, i, j) + multiply(sum, i, j));
  }

  // `centre` is relative to the origin of the sums. The shift below only holds for the centroid,
  // or for zero, where it changes nothing.
  ZEOMath3x3Matrix GetInertiaAbout(const ZEOMathVector& centre) const {
    ZEOMath3x3Matrix inertia;
    for (int i = 0; i < 3; ++i)
      for (int j = i; j < 3; ++j) {
        const double product = second[i][j] - volume * centre.GetCoord(i) * centre.GetCoord(j);
        if (i != j) {
          inertia.SetCoef(i, j, -product);
          inertia.SetCoef(j, i, -product);
        } else {  // counts for the two other axes
          for (const int axis : {(i + 1) % 3, (i + 2) % 3})
            inertia.SetCoef(axis, axis, inertia.GetCoef(axis, axis) + product);
        }
      }
    return inertia;
  }
};

// Returns the bounding box. With `sides`, only of the faces that bound matter.
ZEOMathBox GetBox(const ZEOPolyBody& body, const Checks::FaceSides* sides = nullptr) {
  ZEOMathBox all, box;
  for (int i = 1; i <= body.GetNbFaces(); ++i)
    if ((!sides || sides->GetOrientation(body.GetFace(i)->GetCellTag()) != 0) &&
        body.GetFace(i)->GetSurface()->GetMesh()->GetBoundingBox(box) == S_OK)
      all.Add(box);
  return all;
}

}  // namespace

HRESULT ZEOPolyBodyVolume::ComputeBodyVolumeAndInertia(const ZEOPolyBody& body, ZEOMathPoint& centre, double& volume,
                                                       const ZEOTolerance&) {
  _hasInertia = false;
  centre = ZEOMathPoint();
  volume = 0;
  const Checks::FaceSides sides(body);
  const ZEOMathBox box = GetBox(body, &sides);
  ZEOMathPoint origin;  // near the body, so that little is lost to rounding
  // Without a box centre, the caller gets S_FALSE with the zero volume and default centre set
  // above, and no inertia.
  if (box.GetBoxCenter(origin) < 0) return S_FALSE;

  Moments moments;
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    const ZEOPolyFace& face = *body.GetFace(i);
    const int orientation = sides.GetOrientation(face.GetCellTag());
    if (orientation == 0) continue;
    const auto ofFace =
        SumOverTriangles<Moments>(*face.GetSurface()->GetMesh(),
                                  [&](Moments& sum, const ZEOMathPoint& a, const ZEOMathPoint& b,
                                      const ZEOMathPoint& c) { sum.AddPyramid(a - origin, b - origin, c - origin); });
    moments.Add(ofFace, orientation);
  }
  // A body turned inside out has a negative sum. Volume and first moments change sign together, so
  // the centroid stays the same.
  if (moments.volume < 0) moments = Moments().Add(moments, -1);

  volume = moments.volume;
  centre = origin + moments.first / volume;
  // With a volume near zero, the quotient can land far away. Falling back to the origin makes the
  // shift zero, so the inertia is then about the box centre.
  if (!box.IsContaining(centre)) centre = origin;
  if (_withInertia) _inertia = moments.GetInertiaAbout(centre - origin);
  _hasInertia = _withInertia;
  return S_OK;
}

// Shells that only touch along an edge stay separate there.
double ZEOPolyBodyVolume::ComputeVolumeOfShells(const ZEOPolyBody& body) {
  const int count = body.GetNbFaces();
  std::vector<std::pair<int, int>> uses;  // edge and face
  for (int i = 0; i < count; ++i)
    for (ZEOPolyFaceCellIterator it(body.GetFace(i + 1)); it.GetEdge(); ++it)
      uses.emplace_back(it.GetEdge()->GetCellTag(), i);
  std::ranges::sort(uses);
  ZEODisjointSets shells(count);
  for (auto first = uses.begin(); first != uses.end();) {
    const auto next = std::find_if(first, uses.end(), [&](const auto& use) { return use.first != first->first; });
    // Two cubes that touch along an edge use it four times, so they aren't joined through it.
    if (next - first == 2) shells.Join(first[0].second, first[1].second);
    first = next;
  }

  ZEOMathPoint origin;  // near the body, so that little is lost to rounding
  GetBox(body).GetBoxCenter(origin);
  std::vector<double> volume(count);
  for (int i = 0; i < count; ++i) {
    const ZEOPolyFace& face = *body.GetFace(i + 1);
    // Faces add to the entry that represents their shell; the other entries stay 0.
    volume[shells.Find(i)] +=
        face.GetRelativeOrientation() * Checks::MeasureMesh(*face.GetSurface()->GetMesh(), origin).volume;
  }
  double sum = 0;
  // The sign is dropped per shell, not per face: shells of 8 and -1 give 9.
  for (double ofShell : volume) sum += std::fabs(ofShell);
  return sum;
}
