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

// The points of triangles that pass through others.
std::vector<int> FindCrossingPoints(const VoxelSurface& surface, const ZEOTolerance& tolerance) {
  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  AddSurface(surface, false, *mesh);
  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  body->MakeFace(mesh.Get());
  ZEOPolyMeetingFinder finder(tolerance);
  finder.Run(*body);
  std::vector<int> points;
  for (const ZEOPolyMeeting& meeting : finder.GetMeetings()) {
    for (const int triangle : meeting.element) {
      const auto& corners = surface.corners[triangle - 1];
      points.insert(points.end(), corners.begin(), corners.end());
    }
  }
  return points;
}

// The points of triangles that lie off the distance somewhere. Thinning keeps to the old points, but where it cuts off
// a corner between them, the new triangles may lie farther away.
std::vector<int> FindStrayPoints(const VoxelSurface& surface, const DistanceField& field, double offset,
                                 double maxError) {
  std::vector<int> points;
  for (const auto& corners : surface.corners) {
    const ZEOMathPoint &a = surface.points[corners[0]], &b = surface.points[corners[1]],
                       &c = surface.points[corners[2]];
    int nearest = surface.nearest[corners[0]];
    const auto strays = [&](const ZEOMathPoint& place) {
      return std::abs(field.GetDistance(place, nearest) - offset) > maxError;
    };
    if (strays(a + 0.5 * (b - a)) || strays(b + 0.5 * (c - b)) || strays(c + 0.5 * (a - c)) ||
        strays(a + 1.0 / 3 * ((b - a) + (c - a)))) {
      points.insert(points.end(), corners.begin(), corners.end());
    }
  }
  return points;
}

std::vector<char> FindBorderPoints(const VoxelSurface& surface) {
  std::vector<char> isOnBorder(surface.points.size(), 0);
  const ZEOPolyMeshBars bars(surface.corners);
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    if (bars.IsBorder(half)) isOnBorder[bars.GetStart(half)] = 1;
  }
  return isOnBorder;
}

// Where thinned triangles pass through each other or lie off the distance, the points around them are held, and all is
// thinned out anew.
VoxelSurface Thin(const VoxelSurface& surface, const DistanceField& field, double offset, double deviation,
                  double voxelSize, const ZEOTolerance& tolerance, const std::function<bool(double share)>& continues) {
  constexpr int MaxRuns = 8;
  constexpr double LeastHeight = 0.25;  // Of triangles, in voxels.
  const double maxError = std::numbers::sqrt3 / 2 * voxelSize + deviation;
  ZEOPolyMeshDecimator decimator(deviation, deviation);
  decimator.SetLeastHeight(LeastHeight * voxelSize);
  ZEOPolyMeshComplex mesh;
  mesh.position = surface.points;
  mesh.isFixed = FindBorderPoints(surface);
  mesh.pointOf.resize(surface.points.size());
  std::iota(mesh.pointOf.begin(), mesh.pointOf.end(), 0);
  mesh.allowance.assign(surface.points.size(), 1);
  mesh.corner = surface.corners;
  mesh.face.assign(surface.corners.size(), 0);

  for (int run = 0; run < MaxRuns; ++run) {
    decimator.SetContinues([&] { return continues(double(run) / MaxRuns); });
    ZEOPolyMeshComplex copy = mesh;
    decimator.Run(copy);
    if (!continues(double(run) / MaxRuns)) return surface;
    VoxelSurface thinned{surface.points, surface.nearest, copy.corner};
    const std::vector<int> oldPoint = thinned.Compact();
    std::vector<int> bad = FindCrossingPoints(thinned, tolerance);
    const bool isSound = bad.empty();
    const std::vector<int> strays = FindStrayPoints(thinned, field, offset, maxError);
    if (isSound && (strays.empty() || run + 1 == MaxRuns)) return thinned;
    bad.insert(bad.end(), strays.begin(), strays.end());
    std::vector<char> isHeld(surface.points.size(), 0);
    for (const int point : bad) isHeld[oldPoint[point]] = 1;
    // All old points for which the triangles between the held ones answer; when that doesn't do, those around, too.
    const int nbNeeded = run == 0 ? 3 : 1;
    for (std::size_t v = 0; v < surface.points.size(); ++v) {
      const auto& corner = copy.corner[copy.triangleOf[v]];
      if (isHeld[corner[0]] + isHeld[corner[1]] + isHeld[corner[2]] >= nbNeeded) mesh.isFixed[v] = 1;
    }
  }
  return surface;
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

// The box grown by the distance on both sides, with a margin of some voxels.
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
  constexpr double Reach = 3;      // Of an open skin's offset beyond the border, in voxels.
  constexpr double Slant = 0.3;    // The same as a share of the distance: normals of rough skins lean to all sides.
  constexpr double MinVoxels = 2;  // The input must not reach the cells through which the offset passes.
  const double offset = std::abs(_distance);
  double voxelSize = 0;
  if (GetVoxelSize(voxelSize) < 0 || !(offset >= MinVoxels * voxelSize)) return E_FAIL;

  const OffsetSide side = _isEnvelope ? OffsetSide::Both : _distance < 0 ? OffsetSide::Inside : OffsetSide::Outside;
  const bool isOneSided = _isSkin && !_isEnvelope;
  const ZEORef<const ZEOIPolyMesh> mesh = isOneSided ? CopyWithNormals(*_in) : _in;
  const DistanceField field(*mesh);
  std::optional<SkinBorder> border;
  if (isOneSided) border.emplace(*mesh, side == OffsetSide::Outside, std::max(Reach * voxelSize, Slant * offset));
  VoxelTree tree(field, border ? &*border : nullptr, offset, side, voxelSize, _depth);
  if (!tree.Build([&](double share) { return Continues(50 * share); })) return E_FAIL;
  VoxelSurface surface = FindVoxelSurface(tree, field, offset);
  if (border && !border->IsEmpty()) KeepSkinSide(surface, field, *border, side == OffsetSide::Outside, voxelSize);
  if (!Continues(70)) return E_FAIL;

  const bool isThinned = _decimationTolerance > 0 && !surface.corners.empty();
  if (isThinned) {
    surface = Thin(surface, field, offset, _decimationTolerance, voxelSize, _tolerance,
                   [this](double share) { return Continues(70 + 25 * share); });
  }
  if (!Continues(95)) return E_FAIL;
  AddSurface(surface, side == OffsetSide::Inside, *_out);
  return S_OK;
}
