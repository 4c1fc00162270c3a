/*
 * Finds the part of the offset mesh that lies above the input, and traces its outline as mesh
 * curves. A point is above if its nearest point on the input isn't on a border and it lies on the
 * side of the offset. The constructor tests the corners of the offset triangles and divides those
 * near a border until their bars are about as short as a voxel. FindCurves then walks through
 * these parts, from one bar whose ends differ to the next, and locates each crossing by bisection.
 * The borders must be filled before construction, and the pieces of the offset mesh before
 * FindCurves, which marks those that are cut.
 */
#include "PartAboveInput.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

using Distance = ZEOPolyMathGeoDistanceUtil;

// The trees come first because each new corner is tested against them.
PartAboveInput::PartAboveInput(MeshCurves& curves) : _Curves(curves) {
  BuildTrees();
  const ZEOPolyMeshView view = curves.offset.GetMesh().GetView();
  // Triangles that meet in a vertex must share its corner, since FindCurves finds neighbours by
  // equal corner numbers.
  std::vector<int> cornerAt(curves.offset.GetMesh().GetMaxVertexId() + std::size_t(1), -1);
  for (int k = 0; k < view.count; ++k) {
    // The corners are numbers of mesh vertices at first; the loop below replaces them by indices
    // into _Corners.
    Triangle triangle{view.GetVertices(view.GetTriangleId(k)), view.GetTriangleId(k)};
    for (int& vertex : triangle.corners) {
      int& corner = cornerAt[vertex];
      if (corner < 0) {
        ZEOPolyMeshPointDef place;
        place.SetVertex(vertex);
        place.SetTriangleId(triangle.whole);
        corner = AddCorner(view.position[vertex], place);
      }
      vertex = corner;
    }
    Divide(triangle);
  }
}

void PartAboveInput::BuildTrees() {
  const ZEOPolyMeshView view = _Curves.input.GetMesh().GetView();
  for (int k = 0; k < view.count; ++k) _Triangles.push_back(view.GetTriangleId(k));
  // Searches report indices into the sorted vector, so _Triangles and _Bars must stay unchanged
  // once their trees are built.
  _TreeOfTriangles.BuildAndSort(_Triangles, [&](int triangle) {
    ZEOMathBox box;
    for (const ZEOMathPoint& corner : _Curves.input.GetTrianglePoints(triangle)) box.Add(corner);
    return box;
  });

  for (int border = 0; border < std::ssize(_Curves.borders); ++border) {
    const std::vector<int>& vertices = _Curves.borders[border].vertices;
    for (std::size_t k = 0; k < vertices.size(); ++k) {
      // The last bar leads back to the first vertex, as borders are closed.
      _Bars.push_back({border, static_cast<int>(k), _Curves.input.GetPosition(vertices[k]),
                       _Curves.input.GetPosition(vertices[(k + 1) % vertices.size()])});
    }
  }
  _TreeOfBars.BuildAndSort(_Bars, [](const BorderBar& bar) { return ZEOMathBox(bar.start, bar.end); });
}

// Returns whether a point lies above the input. `foot` becomes the nearest point of the input.
bool PartAboveInput::IsAbove(const ZEOMathPoint& point, ZEOMathPoint& foot) const {
  // Holds a squared distance, like those of the boxes and triangles it is compared with.
  double best = std::numeric_limits<double>::infinity();
  ZEOPolyMeshPointDef place;
  _TreeOfTriangles.FindSmallest(
      best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
      [&](int k) {
        const int triangle = _Triangles[k];
        const std::array<ZEOMathPoint, 3> corners = _Curves.input.GetTrianglePoints(triangle);
        double weights[3];
        const double square = Distance::SqDistanceMin_PointTriangle(point, corners.data(), weights);
        if (square >= best) return;
        best = square;
        place = ZEOPolyMeshPointDef::InTriangle(triangle, _Curves.input.GetVertices(triangle).data(), weights);
      });
  // A nearest point on the border means that the point lies beside the input, not above it. `foot`
  // isn't set then, so callers may use it only if the result is true.
  if (_Curves.input.IsElementOnBorder(place)) return false;
  _Curves.input.GetMesh().ComputePosition(place, foot);
  const bool isAtVertex = place.GetType() == 1;  // there, triangles are weighted by their angles
  ZEOMathVector normal;
  for (const int triangle : _Curves.input.GetTrianglesAroundElement(place)) {
    std::array<ZEOMathPoint, 3> corners = _Curves.input.GetTrianglePoints(triangle);
    // Brings the foot to the front, so that `next` and `last` are the bars that meet there and
    // enclose the angle. {p, q, foot} becomes {foot, p, q}, which keeps the direction of the
    // normal.
    if (isAtVertex) std::ranges::rotate(corners, std::ranges::find(corners, foot));
    const ZEOMathVector next = corners[1] - corners[0], last = corners[2] - corners[0];
    // On a bar or vertex, the normal of a single triangle could give the wrong side where the
    // input is sharply bent; the sum over the triangles around it gives the right one.
    normal = normal + (isAtVertex ? next.GetAngleTo(last) : 1) * ZEOMathDirection(next ^ last);
  }
  // A negative offset swaps the sides. A point on the input itself gives 0 and isn't above.
  return (point - foot) * normal * _Curves.offsetValue > 0;
}

// Sets only the border and the position along it, so the place of `found` on the offset mesh
// survives. A negative `onlyOn` admits all borders. If no bar is admitted, `found` stays as it is
// and the result is infinite.
double PartAboveInput::FindOnBorder(const ZEOMathPoint& point, MCPoint& found, int onlyOn) const {
  double best = std::numeric_limits<double>::infinity();
  _TreeOfBars.FindSmallest(
      best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
      [&](int k) {
        const auto& [border, bar, start, end] = _Bars[k];
        if (onlyOn >= 0 && border != onlyOn) return;
        ZEOMathPoint nearest;
        const double square = Distance::SqDistanceMin_PointSegment(
            point, start, end, 4 * _Curves.tolerance.ResolutionForLengthTest(), &nearest);
        if (square >= best) return;
        best = square;
        const std::vector<double>& along = _Curves.borders[border].along;
        const double length = start.DistanceTo(nearest);
        found.border = border;
        // The end of a bar takes the stored length of its vertex, because a sum could miss it by
        // rounding. The minimum keeps other points from running past the bar.
        found.along = nearest == end ? along[bar + 1] : std::min(along[bar] + length, along[bar + 1]);
        // The end of the border is its first vertex again, and FindBar needs positions below the
        // whole length.
        if (found.along >= along.back()) found.along = 0;
      });
  return std::sqrt(best);
}

double PartAboveInput::GetArea() const {
  double area = 0;
  for (const Triangle& part : _Parts) {
    const Corner &a = _Corners[part.corners[0]], &b = _Corners[part.corners[1]], &c = _Corners[part.corners[2]];
    // A part with one of three corners above counts for a third of its area. This is an estimate,
    // but only for parts that the outline passes, and those are small.
    const double share = (a.isAbove + b.isAbove + c.isAbove) / 3.0;
    area += share * ((b.position - a.position) ^ (c.position - a.position)).Norm() / 2;
  }
  return area;
}

// ---------------------------------------------------------------------------------------------------------------------
// Small triangles where the outline may pass

int PartAboveInput::AddCorner(const ZEOMathPoint& position, const ZEOPolyMeshPointDef& place) {
  ZEOMathPoint foot;
  // The test is made once here, and its result is used from then on for each triangle that shares
  // the corner.
  _Corners.push_back({position, place, IsAbove(position, foot)});
  return static_cast<int>(_Corners.size()) - 1;
}

// Whether a bar is divided depends only on its ends, so both triangles beside it divide it in the same way.
void PartAboveInput::Divide(const Triangle& triangle) {
  int longest = -1;
  double length = 0;
  for (int k = 0; k < 3; ++k) {
    const int a = triangle.corners[k], b = triangle.corners[(k + 1) % 3];
    const double barLength = _Corners[a].position.DistanceTo(_Corners[b].position);
    // The length is compared first, which saves the search for the border on bars that can't
    // become the longest.
    if (barLength <= length || !MayBePassed(a, b)) continue;
    length = barLength;
    longest = k;
  }
  if (longest < 0) {
    _Parts.push_back(triangle);
    return;
  }
  // Both halves keep the sense of rotation of the triangle, on which the direction of the curves
  // depends. `whole` remains the triangle of the offset mesh in which they lie.
  const int a = triangle.corners[longest], b = triangle.corners[(longest + 1) % 3],
            c = triangle.corners[(longest + 2) % 3], middle = GetMiddle(a, b, triangle.whole);
  Divide({{a, middle, c}, triangle.whole});
  Divide({{middle, b, c}, triangle.whole});
}

// Returns whether the outline may pass through the bar. Every point of the outline is as near to a border as to the
// rest of the input.
bool PartAboveInput::MayBePassed(int a, int b) const {
  const ZEOMathPoint &start = _Corners[a].position, &end = _Corners[b].position;
  const double length = start.DistanceTo(end);
  // This ends the recursion of Divide: bars are halved until they are no longer than a voxel.
  if (length <= _Curves.voxelSize) return false;
  MCPoint onBorder;
  const double distance = FindOnBorder(0.5 * start + 0.5 * end, onBorder);
  // A crossing is at most half the bar away from its middle, and half a voxel is allowed for the
  // roughness of the offset. With an offset of 10, voxels of 1 and a bar of 4, the border must be
  // nearer than 12.5.
  return distance < std::abs(_Curves.offsetValue) + (length + _Curves.voxelSize) / 2;
}

int PartAboveInput::GetMiddle(int a, int b, int whole) {
  // The sorted pair makes both triangles beside the bar find the same middle. The number is taken
  // before AddCorner runs, and is the one that the new corner gets.
  const auto [found, isNew] = _Middles.try_emplace(std::minmax(a, b), static_cast<int>(_Corners.size()));
  if (isNew) {
    const ZEOMathPoint position = 0.5 * _Corners[a].position + 0.5 * _Corners[b].position;
    ZEOPolyMeshPointDef place;
    _Curves.offset.ConstructMeshPointDefOnSegment(_Corners[a].place, _Corners[b].place, position, place, whole);
    AddCorner(position, place);
  }
  return found->second;
}

// ---------------------------------------------------------------------------------------------------------------------
// The outline

void PartAboveInput::FindCurves() {
  std::vector<std::array<int, 3>> corners;
  for (const Triangle& part : _Parts) corners.push_back(part.corners);
  const ZEOPolyMeshBars bars(corners);
  const auto isAbove = [&](int corner) { return _Corners[corner].isAbove; };
  // A triangle whose corners differ has exactly one bar that leaves the part above and one that
  // comes back. With above, above, below, the second bar leaves and the third one comes back.
  const auto isLeaving = [&](int half) { return isAbove(bars.GetStart(half)) && !isAbove(bars.GetEnd(half)); };
  const auto isComingBack = [&](int half) { return !isAbove(bars.GetStart(half)) && isAbove(bars.GetEnd(half)); };
  const auto addCrossing = [&](int half) {
    return AddCrossing(bars.GetStart(half), bars.GetEnd(half), _Parts[ZEOPolyMeshBars::TriangleOf(half)].whole);
  };

  constexpr double MinLength = 16;  // in voxels; shorter curves run around specks of the grid
  _Curves.curves.clear();
  std::vector<char> isTaken(bars.GetNbHalves(), 0);
  for (const bool onBorder : {true, false}) {  // open curves start there
    for (int half = 0; half < bars.GetNbHalves(); ++half) {
      // A curve is followed in one direction only, so an open one must be entered at the border of
      // the mesh, or its beginning would be lost. The second round finds the closed ones that
      // remain.
      if (!isLeaving(half) || isTaken[half] || bars.IsBorder(half) < onBorder) continue;
      MeshCurve curve = {addCrossing(half)};
      int next = half;
      do {
        isTaken[next] = 1;
        int exit = next;
        while (!isComingBack(exit)) exit = ZEOPolyMeshBars::Next(exit);
        // The neighbour sees the same bar in the opposite direction, so coming back here is
        // leaving there, and the part above stays on the left. The result is negative at the
        // border of the mesh, where an open curve ends.
        next = bars.GetOpposite(exit);
        // Back at the first bar, the number of the first point is repeated, which marks the curve
        // as closed.
        curve.push_back(next == half ? curve.front() : addCrossing(exit));
      } while (next >= 0 && next != half);
      // With voxels of 0.5, curves up to a length of 8 are dropped. Their points remain in
      // `points`, since numbers must stay valid.
      if (_Curves.GetLength(curve) > MinLength * _Curves.voxelSize) _Curves.curves.push_back(Straighten(curve));
    }
  }

  // Closed pieces are kept, and those that are cut.
  std::vector<char> isCut(_Curves.offset.GetMesh().GetMaxTriangleId() + std::size_t(1), 0);
  // One triangle is enough, as a curve goes from neighbour to neighbour and so stays within one
  // piece.
  for (const MeshCurve& curve : _Curves.curves) isCut[_Curves.points[curve.front()].place.GetTriangleId()] = 1;
  for (OffsetSubMesh& piece : _Curves.subMeshes) {
    const ZEOPolyMeshView view = piece.mesh->GetView();
    for (int k = 0; k < view.count && !piece.isUseful; ++k) piece.isUseful = isCut[view.GetTriangleId(k)];
  }
}

// Adds the point where the outline passes between two corners, of which one lies above the input.
int PartAboveInput::AddCrossing(int a, int b, int whole) {
  // The corner above becomes the start whichever way the bar is passed.
  const Corner &start = _Corners[_Corners[a].isAbove ? a : b], &end = _Corners[_Corners[a].isAbove ? b : a];
  const double resolution = _Curves.tolerance.ResolutionForLengthTest();
  ZEOMathPoint above = start.position, beyond = end.position, foot, footOfMiddle;
  // Gives `foot` a value in case no middle turns out to be above.
  IsAbove(above, foot);
  // Each step halves the interval between a point above and one that isn't; from 1 to a resolution
  // of 0.001 takes 10 steps. `foot` always belongs to `above`.
  while (above.DistanceTo(beyond) > resolution) {
    const ZEOMathPoint middle = 0.5 * above + 0.5 * beyond;
    if (IsAbove(middle, footOfMiddle)) {
      above = middle;
      foot = footOfMiddle;
    } else {
      beyond = middle;
    }
  }
  // Keep away from the ends, so that no curve touches another one, or itself.
  const double length = start.position.DistanceTo(end.position), margin = std::min(4 * resolution / length, 0.25);
  // With a resolution of 0.01, a bar of length 1 keeps its crossing between 0.04 and 0.96. On very
  // short bars the margin is limited to a quarter, so that the range never becomes empty.
  const double share = std::clamp(above.DistanceTo(start.position) / length, margin, 1 - margin);
  MCPoint point;
  point.position = (1 - share) * start.position + share * end.position;
  _Curves.offset.ConstructMeshPointDefOnSegment(start.place, end.place, point.position, point.place, whole);
  // The outline ends here because this border is as near as the foot. So the foot's own nearest point is only searched
  // on this border: another one may be nearer to it.
  FindOnBorder(point.position, point);
  // Overwrites the position along the border with that of the foot, but keeps the border, which is
  // passed by value.
  FindOnBorder(foot, point, point.border);
  _Curves.points.push_back(point);
  return static_cast<int>(_Curves.points.size()) - 1;
}

// Removes points inside triangles that the curve hardly needs, and adds points that face the vertices of the border.
MeshCurve PartAboveInput::Straighten(const MeshCurve& curve) {
  // Both start with the first point because AppendNeeded adds only points after it, and
  // AppendWithVertices reads the last point of its curve.
  MeshCurve needed = {curve.front()}, straight = {curve.front()};
  std::size_t first = 0;
  for (std::size_t k = 1; k < curve.size(); ++k) {
    const bool isInside = _Curves.points[curve[k]].place.GetType() == 3;
    // Points on bars and vertices of the offset mesh are kept, so neighbours in the curve still
    // share a triangle, as AppendWithVertices requires. The last point is kept even inside a
    // triangle, to end the curve.
    if (isInside && k + 1 < curve.size()) continue;
    AppendNeeded(curve, first, k, needed);
    first = k;
  }
  // Done only after the thinning, which would otherwise drop points that face vertices of the
  // border.
  for (std::size_t k = 1; k < needed.size(); ++k) _Curves.AppendWithVertices(needed[k], straight);
  return straight;
}

void PartAboveInput::AppendNeeded(const MeshCurve& curve, std::size_t first, std::size_t last,
                                  MeshCurve& straight) const {
  constexpr double MaxError = 0.05;  // in voxels
  const ZEOMathPoint &start = _Curves.points[curve[first]].position, &end = _Curves.points[curve[last]].position;
  // The limit is squared like the distances: voxels of 2 allow an error of 0.1, so 0.01 here.
  double worst = MaxError * _Curves.voxelSize * MaxError * _Curves.voxelSize;
  std::size_t farthest = first;
  for (std::size_t k = first + 1; k < last; ++k) {
    // Measures to the segment, not to the endless line, so points that run back beyond its ends
    // count as well.
    const double square = Distance::SqDistanceMin_PointSegment(_Curves.points[curve[k]].position, start, end, 0);
    if (square <= worst) continue;
    worst = square;
    farthest = k;
  }
  if (farthest == first) {
    straight.push_back(curve[last]);
    return;
  }
  // Each call adds only its last point, so `farthest` enters once, between the two halves. It lies
  // strictly inside the range, so both halves are shorter and the recursion ends.
  AppendNeeded(curve, first, farthest, straight);
  AppendNeeded(curve, farthest, last, straight);
}
