/*
 * Fills notches in the border of an offset mesh with triangles, working on a copy. AdvancingFront
 * keeps the border as rings of linked corners and queues those where the surface takes up a large
 * angle. Filling a corner replaces its neighbours by new corners, which may be notches themselves,
 * so the queue is worked off until it is empty. AddTrianglesOnBorder then looks for intersections,
 * and has the added triangles among them taken back with those built on them.
 */
#include "ZEOQDPolyRoughOffsetBorderFiller.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <queue>
#include <set>
#include <utility>
#include <vector>

#include "RoughOffsetCapture.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"

namespace {

// A vertex on the border. Its number in the list stays valid: a corner that changes is marked as done, and replaced by
// a new one.
struct Corner {
  int vertex;
  int before, behind;  // numbers of the neighbouring corners; the surface lies on the left of the border
  int triangle;        // the triangle at the bar from this corner to `behind`
  double angle;        // angle of the surface at the corner
  bool isDone = false;
};

// The border advances over its notches, beginning with the narrowest one.
class AdvancingFront {
 public:
  AdvancingFront(ZEOIPolyMesh& mesh, double maxDistance) : _mesh(mesh), _maxDistance(maxDistance) {}

  HRESULT Run();
  const std::set<int>& GetAdded() const { return _added; }
  // Removes these added triangles, and all that were attached to them later; otherwise there would be holes.
  void TakeBack(const std::set<int>& triangles);
  void Save(const RoughOffsetCapture& capture) const;

 private:
  // This is 210 degrees, so in a flat surface, a corner counts as a notch if the gap is narrower
  // than 150 degrees.
  static constexpr double LeastAngle = 7 * std::numbers::pi / 6;  // least angle of the surface at a notch

  HRESULT FindCorners();
  void Fill(int corner);
  bool FindInnerPoint(const Corner& corner, const ZEOMathPoint& before, const ZEOMathPoint& behind,
                      ZEOMathPoint& point) const;
  int AddTriangle(int a, int b, int c);
  // Returns the angle of the triangle at one of its vertices.
  double GetAngle(int triangle, int vertex) const;
  ZEOMathVector GetNormal(int triangle) const;
  ZEOMathPoint GetPosition(int vertex) const;
  int AddCorner(const Corner& corner);
  // Both directions of a bar give the same key. minmax returns references to the parameters; the
  // return type copies them while they still exist.
  static std::pair<int, int> GetBar(int a, int b) { return std::minmax(a, b); }

  ZEOIPolyMesh& _mesh;
  const double _maxDistance;
  double _meanSquareLength = 0;  // of the bars on the border
  std::vector<Corner> _corners;
  std::set<std::pair<int, int>> _bars;  // bars at vertices of the border
  std::set<int> _added;
  std::priority_queue<std::pair<double, int>, std::vector<std::pair<double, int>>, std::greater<>> _notches;
};

HRESULT AdvancingFront::Run() {
  if (FindCorners() < 0) return E_FAIL;
  while (!_notches.empty()) {
    const int corner = _notches.top().second;
    _notches.pop();
    // A corner may have been replaced while it waited in the queue, which has no way to remove it
    // early.
    if (!_corners[corner].isDone) Fill(corner);
  }
  return S_OK;
}

// Where several parts of the surface touch in a vertex, the space between them isn't a single notch. It isn't filled.
HRESULT AdvancingFront::FindCorners() {
  const ZEOPolyMeshBars bars(_mesh);
  ZEOPolySurfaceBorderLoopsExtractor loops(bars);
  if (loops.Run() < 0) return E_FAIL;

  // The angle -1 marks vertices off the border. The first loop below sets those on it to 0, and
  // has to finish before the second one sums up the angles of the triangles there.
  std::vector<double> angles(_mesh.GetMaxVertexId() + std::size_t(1), -1);
  std::map<std::pair<int, int>, int> triangleAt;  // by start and end of a bar, in the direction of the border
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    if (!bars.IsBorder(half)) continue;
    triangleAt[{bars.GetStart(half), bars.GetEnd(half)}] = bars.GetTriangleId(ZEOPolyMeshBars::TriangleOf(half));
    angles[bars.GetStart(half)] = 0;
  }
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    const int start = bars.GetStart(half);
    if (angles[start] < 0 && angles[bars.GetEnd(half)] < 0) continue;
    _bars.insert(GetBar(start, bars.GetEnd(half)));
    // Each triangle has one half starting at each of its corners, so its angle is counted once
    // there. Three triangles with right angles make 270 degrees, which is a notch.
    if (angles[start] >= 0) angles[start] += GetAngle(bars.GetTriangleId(ZEOPolyMeshBars::TriangleOf(half)), start);
  }

  for (ZEOPolySurfaceBorderLoopsExtractor::LoopIterator loop(loops); !loop.End(); ++loop) {
    const int first = static_cast<int>(_corners.size());
    for (ZEOPolySurfaceBorderLoopsExtractor::LoopVertexIterator it(loop); !it.End(); ++it) {
      const int vertex = it.GetVertexId(), number = static_cast<int>(_corners.size());
      const bool isPinch = !it.IsVtxManifoldInLoop() || it.IsVtxConnectedToAnotherLoop();
      // The neighbours are the numbers next to it; the first and last corner are joined after the
      // loop. An angle of 0 keeps a pinch out of the queue.
      _corners.push_back({vertex, number - 1, number + 1, 0, isPinch ? 0 : angles[vertex]});
    }
    _corners[first].before = static_cast<int>(_corners.size()) - 1;
    _corners.back().behind = first;
  }
  for (int k = 0; k < std::ssize(_corners); ++k) {
    Corner& corner = _corners[k];
    // This needs a loop of its own, since `behind` of a last corner is right only when its ring is
    // closed.
    corner.triangle = triangleAt[{corner.vertex, _corners[corner.behind].vertex}];
    _meanSquareLength += GetPosition(corner.vertex).SquareDistanceTo(GetPosition(_corners[corner.behind].vertex));
    if (corner.angle > LeastAngle) _notches.emplace(corner.angle, k);
  }
  if (!_corners.empty()) _meanSquareLength /= static_cast<double>(_corners.size());
  return S_OK;
}

double AdvancingFront::GetAngle(int triangle, int vertex) const {
  int corners[3];
  _mesh.GetTriangle(triangle, corners);
  // The vertex has to be a corner of the triangle. Otherwise `k` would be 3, and the result an
  // angle seen from a point outside the triangle's corners.
  const int k = static_cast<int>(std::find(corners, corners + 3, vertex) - corners);
  const ZEOMathPoint at = GetPosition(vertex);
  return (GetPosition(corners[(k + 1) % 3]) - at).GetAngleTo(GetPosition(corners[(k + 2) % 3]) - at);
}

ZEOMathPoint AdvancingFront::GetPosition(int vertex) const {
  ZEOMathPoint position;
  _mesh.GetVertexPosition(vertex, position);
  return position;
}

// Adds one triangle over the notch, or two if the notch is wide and folded.
void AdvancingFront::Fill(int number) {
  // These are copies, because AddCorner may move the whole list to other memory.
  const Corner corner = _corners[number], before = _corners[corner.before], behind = _corners[corner.behind];
  const ZEOMathPoint start = GetPosition(before.vertex), end = GetPosition(behind.vertex);
  if (corner.before == corner.behind) return;
  // With three corners left, the bar between `before` and `behind` is on the border already, and
  // one triangle closes the hole.
  const bool isLastOfHole = before.before == corner.behind;
  if (start.DistanceTo(end) >= _maxDistance) return;
  // A new triangle on a bar that exists elsewhere could leave more than two triangles at that bar.
  if (!isLastOfHole && _bars.contains(GetBar(before.vertex, behind.vertex))) return;

  // Both neighbours are done, too, because their angles change. Their replacements may be queued
  // anew, so a neighbour that was passed over before can get another chance.
  _corners[number].isDone = _corners[corner.before].isDone = _corners[corner.behind].isDone = true;
  ZEOMathPoint inner;
  if (isLastOfHole) {
    // The border runs from `before` over the corner to `behind`, with the surface on its left. The
    // new triangle runs through these bars the other way, so it faces the same side as the
    // surface.
    AddTriangle(before.vertex, behind.vertex, corner.vertex);
  } else if (FindInnerPoint(corner, start, end, inner)) {
    const int vertex = _mesh.AddVertex(inner);
    const int first = AddTriangle(before.vertex, vertex, corner.vertex);
    const int second = AddTriangle(behind.vertex, corner.vertex, vertex);
    // The first two new corners are joined to the old `behind` for the moment, and the next
    // AddCorner corrects that link. A neighbour with 180 degrees that gains 40 here has 220, and
    // becomes a notch.
    const int atStart =
        AddCorner({before.vertex, before.before, corner.behind, first, before.angle + GetAngle(first, before.vertex)});
    const int atInner =
        AddCorner({vertex, atStart, corner.behind, second, GetAngle(first, vertex) + GetAngle(second, vertex)});
    AddCorner({behind.vertex, atInner, behind.behind, behind.triangle, behind.angle + GetAngle(second, behind.vertex)});
  } else {
    const int triangle = AddTriangle(before.vertex, behind.vertex, corner.vertex);
    const int atStart = AddCorner(
        {before.vertex, before.before, corner.behind, triangle, before.angle + GetAngle(triangle, before.vertex)});
    AddCorner(
        {behind.vertex, atStart, behind.behind, behind.triangle, behind.angle + GetAngle(triangle, behind.vertex)});
  }
}

int AdvancingFront::AddTriangle(int a, int b, int c) {
  const int triangle = _mesh.AddTriangle(a, b, c);
  _added.insert(triangle);
  for (const auto& bar : {GetBar(a, b), GetBar(b, c), GetBar(c, a)}) _bars.insert(bar);
  return triangle;
}

// Finds a point near the middle between both sides, on the planes of the triangles there. Returns false if one triangle
// is enough.
bool AdvancingFront::FindInnerPoint(const Corner& corner, const ZEOMathPoint& before, const ZEOMathPoint& behind,
                                    ZEOMathPoint& point) const {
  constexpr double LeastFold = std::numbers::pi / 8;
  // Ends closer than 1.41 times the root mean square length of the bars need no inner point: for
  // bars of length 2, the limit is 2.83.
  if (before.SquareDistanceTo(behind) <= 2 * _meanSquareLength) return false;
  const int triangles[2] = {_corners[corner.before].triangle, corner.triangle};
  if (GetNormal(triangles[0]).GetAngleTo(GetNormal(triangles[1])) <= LeastFold) return false;
  const ZEOMathPoint middle = 0.5 * before + 0.5 * behind, at = GetPosition(corner.vertex);
  ZEOMathPoint onPlane[2];
  for (int k = 0; k < 2; ++k) {
    const ZEOMathVector normal = GetNormal(triangles[k]);
    ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointPlane(middle, normal, normal * ZEOMathVector(at), &onPlane[k]);
  }
  const ZEOMathVector way = 0.5 * onPlane[0] + 0.5 * onPlane[1] - middle;
  const double longest = std::sqrt(_meanSquareLength);
  // The step is cut to the mean bar length, so that a steep fold can't throw the point far off:
  // with a length of 2 and a way of 5, the factor is 0.4.
  point = middle + std::min(1.0, longest / std::max(way.Norm(), longest)) * way;
  return true;
}

ZEOMathVector AdvancingFront::GetNormal(int triangle) const {
  int corners[3];
  _mesh.GetTriangle(triangle, corners);
  const ZEOMathPoint at = GetPosition(corners[0]);
  return (GetPosition(corners[1]) - at) ^ (GetPosition(corners[2]) - at);
}

int AdvancingFront::AddCorner(const Corner& corner) {
  const int number = static_cast<int>(_corners.size());
  _corners.push_back(corner);
  _corners[corner.before].behind = _corners[corner.behind].before = number;
  if (corner.angle > LeastAngle) _notches.emplace(corner.angle, number);
  return number;
}

void AdvancingFront::TakeBack(const std::set<int>& triangles) {
  std::set<std::pair<int, int>> lostBars;
  for (const int triangle : _added) {  // in the order in which they were added
    int corners[3];
    _mesh.GetTriangle(triangle, corners);
    const std::pair<int, int> bars[] = {GetBar(corners[0], corners[1]), GetBar(corners[1], corners[2]),
                                        GetBar(corners[2], corners[0])};
    const auto isLost = [&](const auto& bar) { return lostBars.contains(bar); };
    // Suppose triangle 10 crosses something, 12 lies on a bar of 10, and 15 on a bar of 12: all
    // three go. Triangle 8 stays, even if 10 was built on it, because it is visited before the
    // bars of 10 are lost.
    if (!triangles.contains(triangle) && std::ranges::none_of(bars, isLost)) continue;
    lostBars.insert(std::begin(bars), std::end(bars));
    _mesh.RemoveTriangle(triangle, 1);
  }
}

// Reads the corners from the mesh, so it has to run before TakeBack removes triangles.
void AdvancingFront::Save(const RoughOffsetCapture& capture) const {
  RoughOffsetTriangleFile file(capture);
  for (const int triangle : _added) {
    int corners[3];
    _mesh.GetTriangle(triangle, corners);
    file.Write(GetPosition(corners[0]), GetPosition(corners[1]), GetPosition(corners[2]));
  }
}

}  // namespace

HRESULT ZEOQDPolyRoughOffsetBorderFiller::AddTrianglesOnBorder(const ZEOIPolyMesh& input,
                                                               ZEORef<ZEOIPolyMesh>& output) const {
  // On failure, the caller is left with null and not with an old mesh.
  output.Reset();
  const ZEORef<ZEOIPolyMesh> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  if (ZEOPolyMeshCopier::Copy(input, nullptr, *mesh, nullptr, nullptr) < 0) return E_FAIL;
  AdvancingFront front(*mesh, _MaxDistance);
  if (front.Run() < 0) return E_FAIL;

  if (const RoughOffsetCapture capture("trianglesAdded.obj"); capture) front.Save(capture);
  if (!front.GetAdded().empty()) {
    const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
    body->MakeFace(mesh.Get());
    ZEOPolyMeetingFinder crossings(_Tolerance);
    crossings.Run(*body);
    std::set<int> crossing;
    for (const ZEOPolyMeeting& meeting : crossings.GetMeetings()) {
      for (const int triangle : meeting.element) {
        // Only added triangles are collected. Where two of the input meet, both stay.
        if (front.GetAdded().contains(triangle)) crossing.insert(triangle);
      }
    }
    if (!crossing.empty()) {
      TraceRoughOffset("WARNING : intersection due to the triangles added on the border of the offset mesh");
      TraceRoughOffset("Nb intersections : %d", static_cast<int>(crossings.GetMeetings().size()));
    }
    front.TakeBack(crossing);
  }
  output = mesh;
  return S_OK;
}
