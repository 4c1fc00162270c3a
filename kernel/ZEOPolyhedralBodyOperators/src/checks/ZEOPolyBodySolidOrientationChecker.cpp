/*
 * Adds up the signed volumes under all faces of a closed body, measured from one common origin,
 * and returns S_OK for a positive total and S_FALSE for a negative one.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySolidOrientationChecker.h"

#include <cmath>

#include "MeshMeasure.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIsClosed.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

HRESULT ZEOPolyBodySolidOrientationChecker::Run(ZEOPolyBody& body, int) const {
  // A body without faces fails here too, so face 1 exists below.
  if (ZEOPolyBodyIsClosed::IsBodyClosed(&body) != S_OK) return E_FAIL;
  const ZEOPolyMeshView first = body.GetFace(1)->GetSurface()->GetMesh()->GetView();
  const ZEOMathPoint origin = first.position[first.corner[first.GetTriangleId(0)][0]];
  Checks::MeshMeasure all;
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    const ZEOPolyFace& face = *body.GetFace(i);
    const Checks::MeshMeasure measure = Checks::MeasureMesh(*face.GetSurface()->GetMesh(), origin);
    all.volume += face.GetRelativeOrientation() * measure.volume;
    all.area += measure.area;
  }
  // Volume divided by area is a length, so this rejects bodies too thin for a reliable sign.
  if (std::fabs(all.volume) <= _tolerance.EpsilonForLengthTest() * all.area) return E_FAIL;
  return all.volume > 0 ? S_OK : S_FALSE;
}
