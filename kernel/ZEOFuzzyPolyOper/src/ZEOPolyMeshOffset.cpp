#include "ZEOFuzzyPolyOper/ZEOPolyMeshOffset.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <numeric>
#include <optional>
#include <vector>

#include "SkinSide.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshDecimator.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"

namespace {

ZEORef<const ZEOIPolyMesh> CopyWithNormals(const ZEOIPolyMesh& mesh) {
  const ZEORef<ZEOPolyMeshImpl> copy(ZEOPolyMeshImpl::New(1, 1, 0));
  ZEOPolyMeshCopier::Copy(mesh, nullptr, *copy, nullptr, nullptr);
  ZEOPolyMeshNormalComputer::ComputeVertexNormals(copy.Get());
  return ZEORef<const ZEOIPolyMesh>::Share(copy.Get());
}

void AddSurface(const VoxelSurface& surface, bool flipped, ZEOIPolyMesh& mesh) {
  std::vector<int> vertexOf;
  vertexOf.reserve(surface.points.size());
  for (const ZEOMathPoint& point : surface.points) vertexOf.push_back(mesh.AddVertex(point));
  for (const auto& [a, b, c] : surface.corners) {
    mesh.AddTriangle(vertexOf[a], vertexOf[flipped ? c : b], vertexOf[flipped ? b : c]);
  }
}

// Returns the triangles that intersect others.
std::vector<int> FindCrossingTriangles(const VoxelSurface& surface, const ZEOTolerance& tolerance) {
  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  AddSurface(surface, false, *mesh);
  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  body->MakeFace(mesh.Get());
  ZEOPolyMeetingFinder finder(tolerance);
  finder.Run(*body);
  std::vector<int> triangles;
  for (const ZEOPolyMeeting& meeting : finder.GetMeetings()) {
    for (const int triangle : meeting.element) triangles.push_back(triangle - 1);
  }
  return triangles;
}

// Measures triangles whose corners are points of the surface. Decimation only uses such corners, but where it cuts off
// a corner of the surface, new triangles are farther from the mesh, or nearer to it where they cover a dent.
class TriangleGauge {
 public:
  TriangleGauge(const VoxelSurface& surface, const DistanceField& field, double offset, double maxError)
      : _surface(surface), _field(field), _offset(offset), _most(offset + maxError), _least(offset - maxError) {}

  // Returns whether the triangle deviates too much from the offset distance somewhere.
  bool Strays(const std::array<int, 3>& corner) const {
    const DistanceField::Triangle place = {_surface.points[corner[0]], _surface.points[corner[1]],
                                           _surface.points[corner[2]]};
    double longest = 0;
    for (int k = 0; k < 3; ++k) {
      const int next = (k + 1) % 3;
      if (IsBarTooFar({place[k], _surface.nearest[corner[k]]}, {place[next], _surface.nearest[corner[next]]}))
        return true;
      longest = std::max(longest, place[k].SquareDistanceTo(place[next]));
    }
    if (IsTooFar(FindPeak(place, corner), corner)) return true;
    // Anywhere on the triangle, the squared distance is smaller than at the corners by at most a third of the longest
    // bar's square. Usually this is enough to decide, without a search.
    return _offset * _offset - longest / 3 < _least * _least && _field.IsNearer(_least, place);
  }

 private:
  static constexpr int NbSteps = 2;  // one is enough between planes

  struct Place {
    ZEOMathPoint position;
    int nearest;  // triangle of the mesh
  };

  ZEOMathVector GetVectorFrom(int triangle, const ZEOMathPoint& place) const {
    return place - _field.GetPlace(place, triangle);
  }
  // Returns the vector to a place from the triangle of the mesh that is nearest to a point of the surface.
  ZEOMathVector GetWay(const ZEOMathPoint& place, int point) const {
    return GetVectorFrom(_surface.nearest[point], place);
  }

  // Returns whether the bar is too far away somewhere. First tests the place that is farthest from the triangles
  // nearest to its ends. If another triangle is near enough there, tests both parts of the bar beside it.
  bool IsBarTooFar(const Place& start, const Place& end) const {
    Place ridge = {FindRidge(start, end), start.nearest};
    const auto isNear = [&](const Place& place) {
      return GetVectorFrom(place.nearest, ridge.position).SquareNorm() <= _most * _most;
    };
    if (isNear(start) || isNear(end)) return false;
    return _field.GetDistance(ridge.position, ridge.nearest) > _most || IsBarTooFar(start, ridge) ||
           IsBarTooFar(ridge, end);
  }

  bool IsTooFar(const ZEOMathPoint& place, const std::array<int, 3>& corner) const {
    const auto isNear = [&](int point) { return GetWay(place, point).SquareNorm() <= _most * _most; };
    int triangle = _surface.nearest[corner[0]];
    return std::ranges::none_of(corner, isNear) && _field.GetDistance(place, triangle) > _most;
  }

  // Returns where a bar is farthest from the mesh: where the triangles nearest to its two ends are equally far away.
  ZEOMathPoint FindRidge(const Place& start, const Place& end) const {
    const ZEOMathVector bar = end.position - start.position;
    double share = 0.5;
    for (int step = 0; step < NbSteps; ++step) {
      const ZEOMathPoint place = start.position + share * bar;
      const ZEOMathVector here = GetVectorFrom(start.nearest, place), there = GetVectorFrom(end.nearest, place);
      const double change = (here / here.Norm() - there / there.Norm()) * bar;
      if (!(change > 0)) break;
      share = std::clamp(share + (there.Norm() - here.Norm()) / change, 0.0, 1.0);
    }
    return start.position + share * bar;
  }

  // Returns where the triangles nearest to the three corners are equally far away, or the centre if there is no such
  // place in the triangle.
  ZEOMathPoint FindPeak(const DistanceField::Triangle& place, const std::array<int, 3>& corner) const {
    const ZEOMathVector u = place[1] - place[0], v = place[2] - place[0];
    double alongU = 1.0 / 3, alongV = 1.0 / 3;
    for (int step = 0; step < NbSteps; ++step) {
      const ZEOMathPoint peak = place[0] + alongU * u + alongV * v;
      const ZEOMathVector first = GetWay(peak, corner[0]), second = GetWay(peak, corner[1]),
                          third = GetWay(peak, corner[2]), direction = first / first.Norm();
      const ZEOMathVector toSecond = direction - second / second.Norm(), toThird = direction - third / third.Norm();
      const double missingSecond = second.Norm() - first.Norm(), missingThird = third.Norm() - first.Norm();
      const double area = (toSecond * u) * (toThird * v) - (toSecond * v) * (toThird * u);
      alongU += (missingSecond * (toThird * v) - missingThird * (toSecond * v)) / area;
      alongV += (missingThird * (toSecond * u) - missingSecond * (toThird * u)) / area;
      if (!(alongU >= 0 && alongV >= 0 && alongU + alongV <= 1)) return place[0] + 1.0 / 3 * u + 1.0 / 3 * v;
    }
    return place[0] + alongU * u + alongV * v;
  }

  const VoxelSurface& _surface;
  const DistanceField& _field;
  const double _offset, _most, _least;
};

std::vector<char> FindBorderPoints(const VoxelSurface& surface) {
  std::vector<char> isOnBorder(surface.points.size(), 0);
  const ZEOPolyMeshBars bars(surface.corners);
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    if (bars.IsBorder(half)) isOnBorder[bars.GetStart(half)] = 1;
  }
  return isOnBorder;
}

// Simplifies the surface. The new triangles neither intersect each other nor deviate from the offset distance.
VoxelSurface Thin(const VoxelSurface& surface, const DistanceField& field, double offset, double deviation,
                  double voxelSize, bool isOpen, const ZEOTolerance& tolerance,
                  const std::function<bool(double share)>& continues) {
  constexpr double LeastHeight = 0.25;  // of triangles, in voxels
  constexpr double ShareOfCheck = 0.1;
  ZEOPolyMeshComplex mesh;
  mesh.position = surface.points;
  mesh.isFixed = FindBorderPoints(surface);
  mesh.pointOf.resize(surface.points.size());
  std::iota(mesh.pointOf.begin(), mesh.pointOf.end(), 0);
  mesh.corner = surface.corners;
  mesh.face.assign(surface.corners.size(), 0);

  double share = 0;
  ZEOPolyMeshDecimator decimator(deviation, deviation);
  decimator.SetLeastHeight(LeastHeight * voxelSize);
  if (!isOpen) decimator.SetVerticesOnly();
  decimator.SetContinues([&] { return continues(share); });
  const TriangleGauge gauge(surface, field, offset, std::numbers::sqrt3 / 2 * voxelSize);
  const auto strays = [&](const ZEOPolyMeshComplex& present, int triangle) {
    return gauge.Strays(present.corner[triangle]);
  };
  VoxelSurface thinned;
  decimator.Run(mesh, strays, [&](const ZEOPolyMeshComplex& present) {
    share = std::min(share + ShareOfCheck, 1.0);
    thinned = {surface.points, surface.nearest, present.corner};
    const std::vector<int> staying = thinned.Compact();
    std::vector<int> crossing = FindCrossingTriangles(thinned, tolerance);
    for (int& triangle : crossing) triangle = staying[triangle];
    return crossing;
  });
  return thinned;
}

}  // namespace

ZEOPolyMeshOffset::ZEOPolyMeshOffset(const ZEOTolerance& tolerance, const ZEOIPolyMesh& in, ZEOIPolyMesh& out,
                                     double distance, int depth)
    : _tolerance(tolerance),
      _in(ZEORef<const ZEOIPolyMesh>::Share(&in)),
      _out(ZEORef<ZEOIPolyMesh>::Share(&out)),
      _distance(distance),
      _depth(depth) {}

ZEOPolyMeshOffset* ZEOCreateZEOPolyMeshOffset(ZEOSoftwareConfiguration*, const ZEOTolerance& tolerance,
                                              const ZEOIPolyMesh* in, ZEOIPolyMesh* out, double distance, int depth) {
  return in && out ? new ZEOPolyMeshOffset(tolerance, *in, *out, distance, depth) : nullptr;
}

// The grid covers the box, enlarged by the distance on both sides, with a margin of some voxels.
HRESULT ZEOPolyMeshOffset::GetVoxelSize(double& size) const {
  constexpr double Margin = 6.466;
  ZEOMathBox box;
  _in->GetBoundingBox(box);
  if (_depth < MinDepth || _depth > MaxDepth || box.IsEmpty()) return E_FAIL;
  const double extent = std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)});
  size = (2 * std::abs(_distance) + extent) / ((1 << _depth) - Margin);
  return S_OK;
}

bool ZEOPolyMeshOffset::Continues(double percent) {
  if (_progressBar && !_progressBar->SetProgress(percent)) _isInterrupted = 1;
  return !_isInterrupted;
}

HRESULT ZEOPolyMeshOffset::Run() {
  _isInterrupted = 0;
  constexpr double Reach = 3;      // how far an open skin's offset extends beyond the border, in voxels
  constexpr double Slant = 0.3;    // the same as a fraction of the distance: normals of rough skins lean to all sides
  constexpr double MinVoxels = 2;  // the mesh must not reach the cells through which the offset passes
  const double offset = std::abs(_distance);
  double voxelSize = 0;
  if (GetVoxelSize(voxelSize) < 0 || !(offset >= MinVoxels * voxelSize)) return E_FAIL;

  const OffsetSide side = _isEnvelope ? OffsetSide::Both : _distance < 0 ? OffsetSide::Inside : OffsetSide::Outside;
  const bool isOneSided = _isSkin && !_isEnvelope;
  const ZEORef<const ZEOIPolyMesh> mesh = isOneSided ? CopyWithNormals(*_in) : _in;
  if (!Continues(5)) return E_FAIL;
  const DistanceField field(*mesh);
  if (!Continues(20)) return E_FAIL;
  std::optional<SkinBorder> border;
  if (isOneSided) border.emplace(*mesh, side == OffsetSide::Outside, std::max(Reach * voxelSize, Slant * offset));
  VoxelTree tree(field, border ? &*border : nullptr, offset, side, voxelSize, _depth);
  if (!tree.Build([&](double share) { return Continues(20 + 30 * share); })) return E_FAIL;
  // Where a skin ends, its offset is cut. A smooth line there needs all points, and triangles near the original ones.
  const bool isOpen = border && !border->IsEmpty();
  VoxelSurface surface = FindVoxelSurface(tree, field, offset, _decimationTolerance > 0 && !isOpen);
  if (isOpen) KeepSkinSide(surface, field, *border, side == OffsetSide::Outside, voxelSize);
  if (!Continues(70)) return E_FAIL;

  const bool isThinned = _decimationTolerance > 0 && !surface.corners.empty();
  if (isThinned) {
    surface = Thin(surface, field, offset, _decimationTolerance, voxelSize, isOpen, _tolerance,
                   [this](double share) { return Continues(70 + 25 * share); });
  }
  if (!Continues(95)) return E_FAIL;
  AddSurface(surface, side == OffsetSide::Inside, *_out);
  return S_OK;
}
