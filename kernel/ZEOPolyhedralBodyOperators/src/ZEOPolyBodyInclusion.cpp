#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyInclusion.h"

#include <cmath>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "checks/FaceSides.h"

namespace {

// What a point sees of some triangles.
struct Sight {
  double turns = 0;  // their solid angle as a share of the whole sphere, above 0 where they show their back
  bool isOnSkin = false;
};

double GetTurns(const ZEOMathPoint& point, const ZEOMathPoint (&corner)[3]) {
  const ZEOMathVector a = corner[0] - point, b = corner[1] - point, c = corner[2] - point;
  const double la = a.Norm(), lb = b.Norm(), lc = c.Norm();
  return std::atan2((a ^ b) * c, la * lb * lc + (a * b) * lc + (b * c) * la + (c * a) * lb) / (2 * ZEOPI);
}

Sight Look(const ZEOMathPoint& point, const ZEOIPolyMesh& mesh, double resolution) {
  const ZEOPolyMeshView view = mesh.GetView();
  const auto look = [&](Sight& sight, int k) {
    if (sight.isOnSkin) return;
    const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
    const ZEOMathPoint corner[3] = {view.position[a], view.position[b], view.position[c]};
    ZEOMathBox box(corner[0], corner[1]);
    box.Add(corner[2]);
    double weights[3];
    sight.isOnSkin = box.IsContaining(point, resolution) && ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(
                                                                point, corner, weights) <= resolution * resolution;
    sight.turns += GetTurns(point, corner);
  };
  const auto join = [](const Sight& one, const Sight& two) {
    return Sight{one.turns + two.turns, one.isOnSkin || two.isOnSkin};
  };
  return Parallel::Reduce(view.count, Parallel::LongBlock / 2, Sight(), look, join);
}

}  // namespace

// Adds up the solid angles of the faces, seen from the point, as shares of a sphere. For closed skins, the sum is a
// whole number (the winding number), whatever their form. With an opening, it isn't, and the run fails.
HRESULT ZEOPolyBodyInclusion::Run(const ZEOMathPoint& point, ZEOPolyBody& body, void*, int) const {
  const Checks::FaceSides sides(body);
  double turns = 0;
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    const ZEOPolyFace& face = *body.GetFace(i);
    const int orientation = sides.GetOrientation(face.GetCellTag());
    if (orientation == 0) continue;
    const Sight sight = Look(point, *face.GetSurface()->GetMesh(), _tolerance.GetResolution());
    if (sight.isOnSkin) return E_FAIL;
    turns += orientation * sight.turns;
  }
  constexpr double Rounding = 1e-6;
  const double whole = std::round(turns);
  if (!(std::fabs(turns - whole) <= Rounding)) return E_FAIL;
  return whole != 0 ? S_OK : S_FALSE;
}
