/*
 * Replaces the curves on the offset mesh, piece by piece, by outlines of what they enclose.
 * HealIntersectionsInMC sorts the curves by the piece they start on. HealPiece then lets
 * MeshCurveCells cut the piece along them and number the cells, and OutlineCurves builds the new
 * curves from these cells. The numbers start from the border if no curve reaches it, otherwise
 * from sample points that lie above the input. HasMissedPiece reads the flags that the healing
 * sets, so it has to run afterwards.
 */
#include "PolyRoughOffsetIntersectionSolver.h"

#include <algorithm>
#include <utility>

#include "MeshCurveCells.h"
#include "OutlineCurves.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralOperators/ZEOPolyPointMeshDistance.h"
#include "rough_offset/src/RoughOffsetCapture.h"

using Solver = PolyRoughOffsetIntersectionSolver;

namespace {

HRESULT FailToNumber() {
  TraceRoughOffset("ERROR : propagation computed two different WN for a same vertex. In the intersectionSolver.");
  return E_FAIL;
}

}  // namespace

HRESULT Solver::HealIntersectionsInMC() {
  std::vector<std::vector<int>> curvesOfPieces(_Curves.subMeshes.size());
  if (DistributeMCsOnSubMeshes(curvesOfPieces) < 0) return E_FAIL;
  std::vector<MeshCurve> healed;
  for (std::size_t k = 0; k < curvesOfPieces.size(); ++k) {
    OffsetSubMesh& piece = _Curves.subMeshes[k];
    // An open piece is useful exactly if a curve lies on it. A closed piece keeps the flag that it
    // came with.
    if (!piece.IsClosed()) piece.isUseful = !curvesOfPieces[k].empty();
    if (!piece.isUseful) TraceRoughOffset("WARNING : one useless Submesh");
    if (curvesOfPieces[k].empty()) continue;
    if (piece.IsClosed()) TraceRoughOffset("WARNING : closed SubMesh");
    if (HealPiece(piece, curvesOfPieces[k], healed) < 0) return E_FAIL;
  }
  // The curves are exchanged only now, because the lists for the pieces hold numbers of the old
  // ones. After a failure, the old curves are still there, though flags may have changed.
  _Curves.curves = std::move(healed);
  return S_OK;
}

bool Solver::HasMissedPiece() const {
  return std::ranges::any_of(_Curves.subMeshes, [&](const OffsetSubMesh& piece) {
    return !piece.isUseful && !InitializeAPointOfMesh(piece).empty();
  });
}

HRESULT Solver::DistributeMCsOnSubMeshes(std::vector<std::vector<int>>& curvesOfPieces) const {
  // Triangles that belong to no piece keep -1. A curve that starts on one makes the healing fail.
  std::vector<int> pieceOfTriangle(_Curves.offset.GetMesh().GetMaxTriangleId() + 1, -1);
  for (int piece = 0; piece < std::ssize(_Curves.subMeshes); ++piece) {
    const ZEOPolyMeshView view = _Curves.subMeshes[piece].mesh->GetView();
    for (int k = 0; k < view.count; ++k) pieceOfTriangle[view.GetTriangleId(k)] = piece;
  }
  for (int curve = 0; curve < std::ssize(_Curves.curves); ++curve) {
    // A curve of fewer than two points gets no piece, so it is gone after the healing.
    if (_Curves.curves[curve].size() < 2) continue;
    // The first point decides for the whole curve, so a curve must not pass from one piece to
    // another.
    const int piece = pieceOfTriangle[_Curves.points[_Curves.curves[curve].front()].place.GetTriangleId()];
    if (piece < 0) return E_FAIL;
    curvesOfPieces[piece].push_back(curve);
  }
  return S_OK;
}

HRESULT Solver::HealPiece(const OffsetSubMesh& piece, const std::vector<int>& curves, std::vector<MeshCurve>& healed) {
  MeshCurveCells cells(_Curves, piece);
  if (cells.Cut(curves) < 0) {
    TraceRoughOffset("FAILED in the intersection solver");
    return E_FAIL;
  }
  const bool isReachingBorder = IsReachingBorder(curves);
  if (isReachingBorder) TraceRoughOffset("WARNING : At least one MC is reaching the mesh-border");
  // The border can only serve as the start if there is one and no curve touches it. Otherwise a
  // part of it may be enclosed.
  if (!isReachingBorder && !piece.IsClosed()) {
    // Everything along the border is outside.
    if (cells.NumberFromBorder() < 0) return FailToNumber();
  } else {
    const std::vector<MCPoint> places = InitializeAPointOfMesh(piece);
    if (places.empty()) {
      ZEOKVXOutput::GetOut() << "FAILED to initialize a point of the mesh with the projection.\n";
      return E_FAIL;
    }
    if (cells.NumberFromPlaces(places) < 0) return FailToNumber();
  }
  for (MeshCurve& curve : OutlineCurves(cells, _Curves).Build()) healed.push_back(std::move(curve));
  return S_OK;
}

bool Solver::IsReachingBorder(const std::vector<int>& curves) const {
  return std::ranges::any_of(curves, [&](int curve) {
    return std::ranges::any_of(_Curves.curves[curve], [&](int point) {
      return _Curves.offset.IsElementOnBorder(_Curves.points[point].place);
    });
  });
}

// Returns the middles of large triangles whose nearest point on the input lies inside the input, not on its border, and
// on the side that was offset.
std::vector<MCPoint> Solver::InitializeAPointOfMesh(const OffsetSubMesh& piece) const {
  constexpr std::size_t Enough = 32;
  std::vector<std::pair<double, int>> triangles;  // by negative area, so the largest come first
  const ZEOPolyMeshView view = piece.mesh->GetView();
  for (int k = 0; k < view.count; ++k) {
    const int triangle = view.GetTriangleId(k);
    const auto [a, b, c] = _Curves.offset.GetTrianglePoints(triangle);
    // The squared length of the cross product grows with the area, which is enough for sorting and
    // saves a root. A right angle between sides of 2 and 3 gives 6, so the key is -36.
    triangles.emplace_back(-((b - a) ^ (c - a)).SquareNorm(), triangle);
  }
  // A piece of 10 triangles gives only 10 samples, as the sorted part can't be longer than the
  // list.
  const std::size_t count = std::min(Enough, triangles.size());
  std::ranges::partial_sort(triangles, triangles.begin() + static_cast<std::ptrdiff_t>(count));
  triangles.resize(count);

  std::vector<MCPoint> places;
  ZEORef<ZEOIPolyMeshTriangleIterator> below;
  if (_Curves.input.GetMesh().GetTriangleIterator(below.Out()) < 0) return places;
  const ZEOPolyPointMeshDistance distance(_Curves.tolerance.ResolutionForLengthTest(), 0);
  for (const auto& [area, triangle] : triangles) {
    const auto [a, b, c] = _Curves.offset.GetTrianglePoints(triangle);
    MCPoint place;
    place.position = (1.0 / 3) * (a + b + c);
    place.place.SetTriangleId(triangle);
    int nearest = 0, kind = 0;
    double square = 0, weights[3];
    if (distance.Run(*below, place.position, nearest, square, kind, weights) < 0) continue;
    const auto [x, y, z] = _Curves.input.GetTrianglePoints(nearest);
    // The product of the normal and the way to the point is positive in front of the triangle. The
    // sign of the offset reverses the test: a product of 2 and an offset of -3 give -6, so the
    // point is left out.
    if (((y - x) ^ (z - x)) * (place.position - x) * _Curves.offsetValue <= 0) continue;
    const auto vertices = _Curves.input.GetVertices(nearest);
    if (_Curves.input.IsElementOnBorder(ZEOPolyMeshPointDef::InTriangle(nearest, vertices.data(), weights))) continue;
    places.push_back(place);
  }
  return places;
}
