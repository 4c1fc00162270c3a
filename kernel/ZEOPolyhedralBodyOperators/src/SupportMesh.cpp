#include "SupportMesh.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <set>
#include <utility>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

using Distance = ZEOPolyMathGeoDistanceUtil;

namespace Arrangement {

namespace {

// Returns whether the straight path between two points passes through the box.
bool IsReaching(const ZEOMathPoint& from, const ZEOMathPoint& to, const ZEOMathBox& box, double margin) {
  double begin = 0, end = 1;
  for (int axis = 0; axis < 3; ++axis) {
    const double start = from.GetCoord(axis), way = to.GetCoord(axis) - start;
    const double low = box.GetLow().GetCoord(axis) - margin - start,
                 high = box.GetHigh().GetCoord(axis) + margin - start;
    if (way == 0) {
      if (low > 0 || high < 0) return false;
      continue;
    }
    begin = std::max(begin, std::min(low / way, high / way));
    end = std::min(end, std::max(low / way, high / way));
  }
  return begin <= end;
}

bool HasCorner(const std::array<int, 3>& corner, int vertex) {
  return std::find(corner.begin(), corner.end(), vertex) != corner.end();
}

// Returns the line that represents an edge on one of its faces.
ZEOPolySurfaceVertexLine* GetLine(const ZEOPolyEdge& edge) {
  for (ZEOPolyEdgeCurveIterator it(&edge); !it.End(); ++it) {
    if (it.GetFaceOrbit()) return it.GetCurve()->CastToSurfaceVertexLine();
  }
  return nullptr;
}

}  // namespace

SupportMesh::SupportMesh(const OperandBody& body, const ZEOMathBox& wires, double tolerance, double resolution)
    : _body(body), _tolerance(tolerance), _resolution(std::min(resolution, tolerance)) {
  for (int i = 0; i < std::ssize(body.edge); ++i) {
    const OperandBody::Edge& edge = body.edge[i];
    for (int rank = 1; !edge.isFree && rank < std::ssize(edge.vertex); ++rank)
      _edgeBar.push_back({Bar(edge.vertex[rank - 1], edge.vertex[rank]), i, rank});
  }
  std::sort(_edgeBar.begin(), _edgeBar.end());

  std::vector<ZEOMathBox> boxes;
  std::vector<int> triangles;
  ZEODisjointSets sheets(body.flat.nbVertices);
  for (int i = 0; i < body.flat.nbTriangles && GetCorners(i)[2] >= 0; ++i) {
    ZEOMathBox box;
    for (int vertex : GetCorners(i)) box.Add(GetPosition(vertex));
    if (!box.IsIntersecting(wires, tolerance)) continue;
    boxes.push_back(box);
    triangles.push_back(i);
    for (int vertex : GetCorners(i)) sheets.Join(GetCorners(i)[0], vertex);
  }
  for (int number : _tree.Build(boxes)) _triangleAt.push_back(triangles[number]);
  for (int vertex = 0; vertex < body.flat.nbVertices; ++vertex) _sheetOf.push_back(sheets.Find(vertex));
}

// Vertices of the body take precedence over its edges, and these over bars and vertices of the mesh. Within a kind, the
// nearest is used.
Place SupportMesh::FindPlace(const ZEOMathPoint& point) const {
  Place best;
  std::pair<int, double> bestRank{4, 0};
  const auto offer = [&](int kind, double squareDistance, int triangle, const Place& place) {
    if (std::pair(kind, squareDistance) >= bestRank) return;
    bestRank = {kind, squareDistance};
    best = place;
    best.triangle = triangle;
  };
  const double square = _tolerance * _tolerance;
  for (int triangle : FindTriangles(point, point)) {
    const std::array<int, 3>& corner = GetCorners(triangle);
    const ZEOMathPoint position[3] = {GetPosition(corner[0]), GetPosition(corner[1]), GetPosition(corner[2])};
    double weights[3];
    const double squareDistance = Distance::SqDistanceMin_PointTriangle(point, position, weights);
    if (squareDistance > square) continue;
    const ZEOMathVector foot = weights[1] * (position[1] - position[0]) + weights[2] * (position[2] - position[0]);
    offer(3, squareDistance, triangle, {-1, {}, position[0] + foot});
    for (int k = 0; k < 3; ++k) {
      const double toCorner = point.SquareDistanceTo(position[k]);
      if (toCorner <= square && IsCellVertex(corner[k]))
        offer(0, toCorner, triangle, {-1, Bar(corner[k], corner[k]), position[k]});
      const Bar bar(corner[k], corner[(k + 1) % 3]);
      const bool isOnEdge = FindEdge(bar);
      Crossing found;
      if (FindOnBar(point, point, bar, isOnEdge ? _tolerance : _resolution, found))
        offer(isOnEdge ? 1 : 2, found.squareDistance, triangle, found.place);
    }
  }
  return best;
}

// Returns the triangles near a straight path, in ascending order.
std::vector<int> SupportMesh::FindTriangles(const ZEOMathPoint& from, const ZEOMathPoint& to) const {
  std::vector<int> triangles;
  _tree.ForEach([&](const ZEOMathBox& box) { return IsReaching(from, to, box, _tolerance); },
                [&](int place) { triangles.push_back(_triangleAt[place]); });
  std::sort(triangles.begin(), triangles.end());
  return triangles;
}

bool SupportMesh::IsCellVertex(int vertex) const {
  const auto known = std::lower_bound(_body.vertex.begin(), _body.vertex.end(), vertex,
                                      [](const auto& cell, int number) { return cell.first < number; });
  return known != _body.vertex.end() && known->first == vertex;
}

const SupportMesh::EdgeBar* SupportMesh::FindEdge(Bar bar) const {
  const auto known = std::lower_bound(_edgeBar.begin(), _edgeBar.end(), EdgeBar{bar, 0, 0});
  return known != _edgeBar.end() && known->bar == bar ? &*known : nullptr;
}

// Finds the point on a bar that is nearest to a straight path, if it is near enough. If it can't be distinguished from
// an end of the bar, it becomes that end.
bool SupportMesh::FindOnBar(const ZEOMathPoint& from, const ZEOMathPoint& to, Bar bar, double reach,
                            Crossing& crossing) const {
  const ZEOMathPoint &a = GetPosition(bar.a), &b = GetPosition(bar.b);
  ZEOMathPoint onWay, onBar;
  crossing.squareDistance = Distance::SqDistanceMin_SegmentSegment(from, to, a, b, 0, &onWay, &onBar);
  if (crossing.squareDistance > reach * reach) return false;
  crossing.share = (onWay - from) * (to - from);
  crossing.place.on = bar;
  crossing.place.position = onBar;
  for (int end : {bar.a, bar.b}) {
    const ZEOMathPoint& position = GetPosition(end);
    if (onBar.DistanceTo(position) > _resolution) continue;
    if (Distance::SqDistanceMin_PointSegment(position, from, to, 0) > reach * reach) continue;
    crossing.place.on = Bar(end, end);
    crossing.place.position = position;
  }
  return true;
}

bool SupportMesh::IsIn(int triangle, const Place& place) const {
  if (place.on.a < 0) return place.triangle == triangle;
  const std::array<int, 3>& corner = GetCorners(triangle);
  return HasCorner(corner, place.on.a) && HasCorner(corner, place.on.b);
}

// ---- The path over the mesh ----

// If an end was moved onto an edge of the body, there may be bars between it and the path that the wire itself never
// comes near. The short gap that this leaves is closed by a path between the two points on its sides. Between two
// sheets there is no such path.
std::vector<SupportMesh::Step> SupportMesh::FindWay(const End& from, const End& to) const {
  const auto isGap = [](const Step& step) { return step.triangle < 0; };
  std::vector<Step> steps;
  Place start = from.place;
  for (const Step& step : FindShortestWay(from, to)) {
    std::vector<Step> bridge;
    if (isGap(step) && start.triangle >= 0 && step.to.triangle >= 0 && GetSheet(start) == GetSheet(step.to) &&
        start.position.DistanceTo(step.to.position) <= 2 * _tolerance)
      bridge = FindShortestWay({start.position, start}, {step.to.position, step.to});
    if (bridge.empty() || std::any_of(bridge.begin(), bridge.end(), isGap))
      steps.push_back(step);
    else
      steps.insert(steps.end(), bridge.begin(), bridge.end());
    start = step.to;
  }
  return steps;
}

// Returns the path if both ends lie in one triangle. Where thousands of sheets meet, the point of an end may be on one
// of them, and the path on another. Then the end gets a second point on the other sheet, across a gap without length.
std::vector<SupportMesh::Step> SupportMesh::FindWayInTriangle(const End& from, const End& to) const {
  const ZEOMathPoint middle = from.place.position + 0.5 * (to.place.position - from.place.position);
  const std::vector<int> triangles = FindTriangles(middle, middle);
  for (int triangle : triangles)
    if (IsIn(triangle, from.place) && IsIn(triangle, to.place)) return {{triangle, to.place}};
  if (GetSheet(from.place) == GetSheet(to.place)) return {};
  Place own;
  for (int triangle : triangles)
    if (IsIn(triangle, to.place) && FindOnBorder(triangle, from.place.position, own))
      return {{-1, own}, {triangle, to.place}};
  for (int triangle : triangles)
    if (IsIn(triangle, from.place) && FindOnBorder(triangle, to.place.position, own))
      return {{triangle, own}, {-1, to.place}};
  return {};
}

// Finds the nearest point on the border of the triangle that can't be distinguished from `position`.
bool SupportMesh::FindOnBorder(int triangle, const ZEOMathPoint& position, Place& place) const {
  double nearest = std::numeric_limits<double>::infinity();
  for (int k = 0; k < 3; ++k) {
    const Bar bar(GetCorners(triangle)[k], GetCorners(triangle)[(k + 1) % 3]);
    Crossing found;
    if (!FindOnBar(position, position, bar, _resolution, found) || found.squareDistance >= nearest) continue;
    nearest = found.squareDistance;
    place = found.place;
    place.triangle = triangle;
  }
  return std::isfinite(nearest);
}

std::vector<SupportMesh::Step> SupportMesh::FindShortestWay(const End& from, const End& to) const {
  if (from.place.IsSame(to.place)) return {};
  const bool areEndsOnMesh = from.place.triangle >= 0 && to.place.triangle >= 0;
  if (areEndsOnMesh)
    if (std::vector<Step> way = FindWayInTriangle(from, to); !way.empty()) return way;

  const std::vector<int> triangles = FindTriangles(from.point, to.point);
  if (areEndsOnMesh && (IsInCrowd(from.point, triangles) || IsInCrowd(to.point, triangles)))
    if (std::vector<Step> way = FindWayInFaces(from, to, triangles); !way.empty()) return way;
  return FindWayOver(from, to, triangles);
}

// Returns whether thousands of sheets meet at a point. `triangles` are those near the path, among which they would be.
bool SupportMesh::IsInCrowd(const ZEOMathPoint& point, const std::vector<int>& triangles) const {
  constexpr int Many = 100;
  if (triangles.size() <= Many) return false;
  int count = 0;
  _tree.ForEach([&](const ZEOMathBox& box) { return count <= Many && IsReaching(point, point, box, _tolerance); },
                [&](int) { ++count; });
  return count > Many;
}

// Finds the path over the faces of its two ends only. Returns nothing if that leaves a gap.
std::vector<SupportMesh::Step> SupportMesh::FindWayInFaces(const End& from, const End& to,
                                                           const std::vector<int>& triangles) const {
  const auto getFace = [this](int triangle) { return _body.flat.GetCell(triangle); };
  std::vector<int> own;
  for (const int face : std::set{getFace(from.place.triangle), getFace(to.place.triangle)})
    std::ranges::copy(std::ranges::equal_range(triangles, face, {}, getFace), std::back_inserter(own));
  const std::vector<Step> way = FindWayOver(from, to, own);
  const Place* start = &from.place;
  for (const Step& step : way) {
    if (step.triangle < 0 && start->position.DistanceTo(step.to.position) > _resolution) return {};
    start = &step.to;
  }
  return way;
}

std::vector<SupportMesh::Step> SupportMesh::FindWayOver(const End& from, const End& to,
                                                        const std::vector<int>& triangles) const {
  std::vector<Place> places{from.place};
  AddPlacesOnOtherSheets(from, triangles, places);
  for (const Crossing& crossing : FindCrossings(from, to, triangles)) places.push_back(crossing.place);
  AddPlacesOnOtherSheets(to, triangles, places);
  places.push_back(to.place);
  places.front().position = from.place.triangle >= 0 ? from.place.position : from.point;
  places.back().position = to.place.triangle >= 0 ? to.place.position : to.point;

  const std::vector<Origin> origins = FindOrigins(places.size(), FindLinks(places, triangles));
  std::vector<Step> steps;
  // A gap may pass the edges of thousands of sheets in one point. That makes one step.
  const auto isPassed = [&](int triangle, const Place& place) {
    return triangle < 0 && !steps.empty() && steps.back().triangle < 0 &&
           place.position.DistanceTo(steps.back().to.position) <= _resolution;
  };
  for (int i = static_cast<int>(places.size()) - 1; i > 0; i = origins[i].place) {
    if (!isPassed(origins[i].triangle, places[i])) steps.push_back({origins[i].triangle, places[i]});
  }
  std::reverse(steps.begin(), steps.end());
  return steps;
}

// Where sheets touch, an end may be moved onto a vertex of one sheet, while the path lies inside a triangle of another.
// So the end also gets a point in that triangle, and a gap without length leads there. Points on bars of the other
// sheet aren't needed here: the path crosses these anyway.
void SupportMesh::AddPlacesOnOtherSheets(const End& end, const std::vector<int>& triangles,
                                         std::vector<Place>& places) const {
  if (end.place.triangle < 0) return;
  for (const int triangle : triangles) {
    const std::array<int, 3>& corner = GetCorners(triangle);
    if (_sheetOf[corner[0]] == GetSheet(end.place)) continue;
    const ZEOMathPoint position[3] = {GetPosition(corner[0]), GetPosition(corner[1]), GetPosition(corner[2])};
    double weights[3];
    const double square = Distance::SqDistanceMin_PointTriangle(end.place.position, position, weights);
    Place onBorder;
    if (square > _resolution * _resolution || FindOnBorder(triangle, end.place.position, onBorder)) continue;
    places.push_back({triangle, {}, end.place.position});
  }
}

// Finds the shortest paths from the first point. Links hardly ever lead back, so one round is almost always enough, and
// a second one shows that nothing changes any more.
std::vector<SupportMesh::Origin> SupportMesh::FindOrigins(std::size_t nbPlaces, const std::vector<Link>& links) {
  std::vector<double> cost(nbPlaces, std::numeric_limits<double>::infinity());
  std::vector<Origin> origins(nbPlaces);
  cost[0] = 0;
  const auto reach = [&](int start, int end, const Link& link) {
    // Written so that a cost that isn't a number ends the rounds, too.
    if (!(cost[start] + link.cost < cost[end])) return false;
    cost[end] = cost[start] + link.cost;
    origins[end] = {start, link.triangle};
    return true;
  };
  for (bool isShorter = true; isShorter;) {
    isShorter = false;
    for (const Link& link : links) {
      isShorter |= reach(link.from, link.to, link);
      isShorter |= reach(link.to, link.from, link);
    }
  }
  return origins;
}

// Returns the points where the path crosses bars, in their order along it.
std::vector<SupportMesh::Crossing> SupportMesh::FindCrossings(const End& from, const End& to,
                                                              const std::vector<int>& triangles) const {
  std::vector<std::pair<Bar, int>> bars;  // each with the first triangle that has it
  for (int triangle : triangles)
    for (int k = 0; k < 3; ++k)
      bars.emplace_back(Bar(GetCorners(triangle)[k], GetCorners(triangle)[(k + 1) % 3]), triangle);
  std::sort(bars.begin(), bars.end());
  bars.erase(
      std::unique(bars.begin(), bars.end(), [](const auto& one, const auto& two) { return one.first == two.first; }),
      bars.end());
  std::vector<Crossing> crossings;
  const auto add = [&](Bar bar, int triangle) {
    Crossing found;
    found.place.triangle = triangle;
    if (FindOnBar(from.point, to.point, bar, _tolerance, found)) crossings.push_back(found);
  };
  for (const auto& [bar, triangle] : bars) {
    // A path beside an edge may follow it.
    if (_resolution < _tolerance && FindEdge(bar)) {
      add(Bar(bar.a, bar.a), triangle);
      add(Bar(bar.b, bar.b), triangle);
    }
    if (!from.place.IsOn(bar) && !to.place.IsOn(bar)) add(bar, triangle);
  }
  // Keep each point once, and leave out the ends.
  std::stable_sort(crossings.begin(), crossings.end(),
                   [](const Crossing& one, const Crossing& two) { return one.place.on < two.place.on; });
  const auto isKnown = [](const Crossing& one, const Crossing& two) { return one.place.on == two.place.on; };
  crossings.erase(std::unique(crossings.begin(), crossings.end(), isKnown), crossings.end());
  std::erase_if(crossings, [&](const Crossing& crossing) {
    return crossing.place.on == from.place.on || crossing.place.on == to.place.on;
  });
  std::stable_sort(crossings.begin(), crossings.end(),
                   [](const Crossing& one, const Crossing& two) { return one.share < two.share; });
  return crossings;
}

// Links all points that lie in one triangle. Also links each point with the next one along the path, in case the mesh
// has a gap there.
std::vector<SupportMesh::Link> SupportMesh::FindLinks(const std::vector<Place>& places,
                                                      const std::vector<int>& triangles) const {
  constexpr double Beside = 100;  // cost of a path beside the mesh, compared to one on it
  std::vector<Link> links;
  std::vector<std::pair<Bar, int>> numberOf;
  std::vector<std::pair<int, int>> numberIn;  // by the triangle inside which the point lies
  const int last = static_cast<int>(places.size()) - 1;
  for (int i = 0; i <= last; ++i) {
    if (places[i].on.a >= 0) numberOf.emplace_back(places[i].on, i);
    if (places[i].on.a < 0) numberIn.emplace_back(places[i].triangle, i);
    if (i == last) break;
    const double length = places[i].position.DistanceTo(places[i + 1].position);
    links.push_back({i, i + 1, -1, Beside * length + _resolution});
  }
  std::sort(numberOf.begin(), numberOf.end());
  std::sort(numberIn.begin(), numberIn.end());
  std::vector<int> inside;
  for (int triangle : triangles) {
    inside.clear();
    for (const auto& [holder, number] : std::ranges::equal_range(numberIn, triangle, {}, &std::pair<int, int>::first))
      inside.push_back(number);
    const std::array<int, 3>& corner = GetCorners(triangle);
    for (int i = 0; i < 3; ++i)
      for (int j = i; j < 3; ++j) {
        const Bar on(corner[i], corner[j]);
        auto known = std::lower_bound(numberOf.begin(), numberOf.end(), std::pair(on, 0));
        for (; known != numberOf.end() && known->first == on; ++known) inside.push_back(known->second);
      }
    for (int i : inside)
      for (int j : inside)
        if (i < j) links.push_back({i, j, triangle, places[i].position.DistanceTo(places[j].position)});
  }
  std::stable_sort(links.begin(), links.end(), [](const Link& one, const Link& two) { return one.from < two.from; });
  return links;
}

// ---- Faces and edges ----

SupportMesh::View SupportMesh::GetLowestView(int triangle, const Place& one, const Place& other) const {
  for (int k = 0; k < 3; ++k) {
    const Bar bar(GetCorners(triangle)[k], GetCorners(triangle)[(k + 1) % 3]);
    const EdgeBar* known = one.IsOn(bar) && other.IsOn(bar) ? FindEdge(bar) : nullptr;
    ZEOPolySurfaceVertexLine* line = known ? GetLine(*_body.edge[known->edge].edge) : nullptr;
    if (!line) continue;
    const OperandBody::Edge& edge = _body.edge[known->edge];
    const int rank = known->rank;
    return {edge.edge,
            line->GetMesh(),
            0,
            {edge.vertex[rank - 1], edge.vertex[rank], -1},
            {line->GetVertexId(rank), line->GetVertexId(rank + 1), 0}};
  }
  return GetFaceView(triangle);
}

SupportMesh::View SupportMesh::GetFaceView(int triangle) const {
  const std::array<int, 3>& corner = GetCorners(triangle);
  const OperandBody::Face& face = _body.face[_body.flat.GetCell(triangle)];
  View view{face.face, face.face->GetSurface()->GetMesh(), face.view.GetTriangleId(triangle - face.begin), corner, {}};
  view.meshVertex = face.view.GetVertices(view.triangle);
  // The triangles of a mirrored operand are reversed.
  if (face.GetVertex(view.meshVertex[1]) != corner[1]) std::swap(view.meshVertex[1], view.meshVertex[2]);
  return view;
}

ZEOPolyMeshPointDef SupportMesh::GetDef(const Place& place, const View& view) const {
  const auto onMesh = [&](int vertex) {
    return view.meshVertex[std::find(view.corner.begin(), view.corner.end(), vertex) - view.corner.begin()];
  };
  ZEOPolyMeshPointDef def;
  if (place.on.a < 0) {
    const ZEOMathPoint corners[3] = {GetPosition(view.corner[0]), GetPosition(view.corner[1]),
                                     GetPosition(view.corner[2])};
    double weights[3];
    Distance::SqDistanceMin_PointTriangle(place.position, corners, weights);
    return ZEOPolyMeshPointDef::InTriangle(view.triangle, view.meshVertex.data(), weights);
  }
  if (place.on.a == place.on.b) {
    def.SetVertex(onMesh(place.on.a));
    return def;
  }
  const ZEOMathVector way = GetPosition(place.on.b) - GetPosition(place.on.a);
  const double share = std::clamp((place.position - GetPosition(place.on.a)) * way / way.SquareNorm(), 0.0, 1.0);
  def.SetBar(onMesh(place.on.a), onMesh(place.on.b), 1 - share, share);
  return def;
}

}  // namespace Arrangement
