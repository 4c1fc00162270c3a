/*
 * Builds a roof of faces between two sets of parallel wires. Draw reads both bodies into _Places,
 * orients them, and has the roof drawn as a plan of triangles in the plane. Build then groups
 * these triangles into faces, traces the loops around each, and creates meshes, ridges and faces.
 * Outline, plan and loops all refer to points by their number in _Places, to which the plan adds
 * its inner points. Draw must have succeeded before Build, which works on the plan left behind.
 */
#include "ZEOQDPolyRoofBuilder.h"

#include <algorithm>
#include <cmath>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"

using Builder = ZEOQDPolyRoofBuilder;

// ---------------------------------------------------------------------------------------------------------------------
// The roof as a plan

bool Builder::Draw(const ZEOBody& from, const ZEOBody& to, bool leadsBack, bool isRounded, bool alwaysDraws) {
  Wires first, last;
  if (!ReadWires(from, first) || !ReadWires(to, last) || first.isClosed != last.isClosed) return false;
  // If the second wires lie to the right of the first ones, the plan is seen from below. Build
  // then turns triangles and loops over.
  _IsUpsideDown = GetArea(first, last) < 0;
  RunAroundCorners(first, !_IsUpsideDown);
  RunAroundCorners(last, _IsUpsideDown);
  // Read after RunAroundCorners, which rebuilds the lines. An open line comes first, so these are
  // its two ends; MakeRidge compares ridges with them.
  _FirstEnds = {first.lines[0].front(), first.lines[0].back()};
  const Wires &wires = leadsBack ? last : first, &parallel = leadsBack ? first : last;
  SetOutline(wires, parallel, isRounded);
  if (!alwaysDraws && _Outline.IsBarBesideBar()) return false;
  if (!_Outline.FindWidth() || !_Outline.EndsBesideWire() || (!alwaysDraws && !_Outline.IsRoof())) return false;
  if (DrawOutline(wires, parallel)) return true;
  // SetOutline clears the width, so the one found above is carried over to the second attempt, in
  // which the roof rises from the other wires.
  const double width = _Outline.width;
  SetOutline(parallel, wires, isRounded);
  _Outline.width = width;
  return DrawOutline(parallel, wires);
}

// Tests the ends with a given width instead of finding one. False may also mean that the wires
// couldn't be read or that either body is closed.
bool Builder::EndsElsewhere(const ZEOBody& wire, const ZEOBody& parallel, double width) {
  Wires first, last;
  if (!ReadWires(wire, first) || !ReadWires(parallel, last) || first.isClosed || last.isClosed) return false;
  SetOutline(first, last, true);
  _Outline.width = width;
  return !_Outline.EndsBesideWire();
}

// Returns false if the wires don't lie in one plane, or if several are open.
bool Builder::ReadWires(const ZEOBody& body, Wires& wires) {
  const double resolution = _Factory.GetTolerance().ResolutionForLengthTest();
  const auto addPlace = [&](const Place& place) {
    const double height = _Plane.GetSignedDistance(place.point);
    Outline::Line& line = wires.lines.back();
    // The first point of the first wire sets the height that all later points must share.
    if (wires.lines.size() == 1 && line.empty()) wires.height = height;
    line.push_back(static_cast<int>(_Places.size()));
    _Places.push_back(place);
    return std::fabs(height - wires.height) < resolution;
  };
  for (const ZEODomain* domain : body.GetDomains()) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    // Once an open wire has been read, another one is refused, while closed ones may still follow.
    if (!wire || (!wire->IsClosed() && !wires.isClosed)) return false;
    const bool isClosed = wires.lines.emplace_back().isClosed = wire->IsClosed();
    wires.isClosed = wires.isClosed && isClosed;
    ZEOMathPoint end;
    for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
      const ZEOListValZEOMathPoint points = edge->GetPolyPoints(orientation);
      ZEOVertex* vertex = orientation > 0 ? edge->GetStartVertex() : edge->GetEndVertex();
      // Leaves out the last point of each edge, because the next edge begins with it. Two edges of
      // 3 points that form a closed wire thus give 4 places. An open wire gets its end added after
      // the loop.
      for (int k = 1; k < points.Size(); ++k) {
        // The place itself gets the number size(), so its successor is one further. On a closed
        // wire, the last successor is corrected to the front below.
        const int next = static_cast<int>(_Places.size()) + 1;
        if (!addPlace({points[k], k == 1 ? vertex : nullptr, next, edge, orientation})) return false;
      }
      end = points[points.Size()];
    }
    if (!isClosed && !addPlace({end, wire->GetVertex(wire->GetNbEdges())})) return false;
    const Outline::Line& line = wires.lines.back();
    if (line.size() < (isClosed ? 3 : 2)) return false;
    if (isClosed) _Places.back().next = line.front();
    for (std::size_t k = isClosed ? 0 : 1; k < line.size(); ++k) {
      // Sums up triangles from the origin. For a square with side 2 and a corner there, the terms
      // 0, 2, 2 and 0 give 4. An open line lacks the closing term, which GetArea makes up for.
      wires.area += GetCross(line[k > 0 ? k - 1 : line.size() - 1], line[k]) / 2;
    }
  }
  // Draw and GetArea rely on the open line being the first one.
  std::ranges::stable_partition(wires.lines, [](const Outline::Line& line) { return !line.isClosed; });
  return !wires.lines.empty();
}

// Reconnects lines at common vertices. The roof may lie in the corners between the wires there. Then one line passes
// the vertex for each corner, instead of one for each wire.
void Builder::RunAroundCorners(Wires& wires, bool isRoofOnLeft) {
  struct Pass {
    int place;
    ZEOMathPoint2D before, behind;
    // A copy, because _Places is overwritten below while other passes still need the old values.
    Place leaving;
  };
  std::unordered_map<const ZEOVertex*, std::vector<Pass>> passesAt;
  for (const Outline::Line& line : wires.lines) {
    // The ends of an open line are skipped, as they have no point on one side.
    for (std::size_t k = line.isClosed ? 0 : 1; k < line.size() - (line.isClosed ? 0 : 1); ++k) {
      const Place& place = _Places[line[k]];
      if (!place.vertex) continue;
      const ZEOMathPoint &before = _Places[line[(k + line.size() - 1) % line.size()]].point,
                         &behind = _Places[place.next].point;
      passesAt[place.vertex].push_back({line[k], _Plane.Project(before), _Plane.Project(behind), place});
    }
  }
  // Where just one line passes, there is nothing to reconnect.
  std::erase_if(passesAt, [](const auto& ofVertex) { return ofVertex.second.size() == 1; });
  if (passesAt.empty()) return;
  for (const auto& [vertex, passes] : passesAt) {
    for (const Pass& pass : passes) {
      const ZEOMathPoint2D place = _Plane.Project(pass.leaving.point);
      const auto getTurn = [&](const Pass& next) {  // angle inside the roof
        const double turn = (next.behind - place).GetAngleTo(pass.before - place);
        // Brings the angle into the range up to a full turn. A turn of -90 degrees becomes 270
        // with the roof on the left, and 90 with it on the right.
        const double left = turn > 0 ? turn : turn + 2 * ZEOPI;
        return isRoofOnLeft ? left : 2 * ZEOPI - left;
      };
      // Whoever arrives here leaves along the wire with the smallest angle inside the roof, so the
      // line stays in its own corner. Successor, edge and orientation change together.
      _Places[pass.place] = std::ranges::min_element(passes, {}, getTurn)->leaving;
    }
  }
  const std::vector<Outline::Line> before = std::exchange(wires.lines, {});
  std::vector<char> isDone(_Places.size());
  for (const Outline::Line& line : before) {
    for (const int first : line) {
      if (isDone[first]) continue;
      Outline::Line& joined = wires.lines.emplace_back();
      joined.isClosed = line.isClosed || first != line.front();  // a line that begins inside another one is a loop
      // Follows the new successors until the line ends or comes back to a place already used.
      for (int place = first; place >= 0 && !isDone[place]; place = _Places[place].next) {
        isDone[place] = 1;
        joined.push_back(place);
      }
    }
  }
}

// Returns twice the signed area of the triangle between the origin and these two points.
double Builder::GetCross(int from, int to) const {
  return ZEOMathVector2D(_Plane.Project(_Places[from].point)) ^ ZEOMathVector2D(_Plane.Project(_Places[to].point));
}

// Returns the area between both, positive if it lies to the left of the wires.
double Builder::GetArea(const Wires& wires, const Wires& parallel) const {
  // Between open wires, the two connections from end to end and from start to start close the
  // outline. For (0,0) to (4,0) below (0,1) to (4,1), the areas differ by 2 and the connections
  // add (4 + 0) / 2, which gives 4.
  const double area = wires.area - parallel.area;
  if (wires.isClosed) return area;
  const Outline::Line &first = wires.lines[0], &second = parallel.lines[0];
  return area + (GetCross(first.back(), second.back()) + GetCross(second.front(), first.front())) / 2;
}

void Builder::SetOutline(const Wires& wires, const Wires& parallel, bool isRounded) {
  _Outline = {};
  // Takes over all places of both bodies, so that numbers mean the same in the outline and in
  // _Places.
  for (const Place& place : _Places) {
    _Outline.places.push_back(_Plane.Project(place.point));
    _Outline.isVertex.push_back(place.vertex != nullptr);
  }
  _Outline.wires = wires.lines;
  _Outline.parallel = parallel.lines;
  _Outline.isRounded = isRounded;
  _Outline.resolution = _Factory.GetTolerance().ResolutionForLengthTest();
  // Afterwards the roof lies to the left of the wires. The successors in _Places keep their
  // direction, which is why GetEdge tests both.
  if (GetArea(wires, parallel) < 0) {
    for (auto* lines : {&_Outline.wires, &_Outline.parallel}) {
      for (Outline::Line& line : *lines) std::ranges::reverse(line);
    }
  }
}

// Returns false if the second wires aren't parallel to the first ones.
bool Builder::DrawOutline(const Wires& wires, const Wires& parallel) {
  _Outline.PartNearPlaces();
  std::optional<ZEOQDPolyRoofPlan> plan = ZEOQDPolyDrawRoof(_Outline);
  if (!plan) return false;
  _Plan = std::move(*plan);
  // The plan keeps the numbers of the existing places and appends its own. These are lifted to a
  // height between both wires: with heights 0 and 10, a share of 0.25 gives 2.5. A failed attempt
  // adds none, so Draw can try again.
  for (std::size_t place = _Places.size(); place < _Plan.places.size(); ++place) {
    const ZEOMathPoint2D& inPlane = _Plan.places[place];
    ZEOMathPoint& point = _Places.emplace_back().point;
    _Plane.EvalPoint(inPlane.GetX(), inPlane.GetY(), point);
    point = point + std::lerp(wires.height, parallel.height, _Plan.shares[place]) * _Plane.GetNormal();
  }
  return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Which triangles make a face

std::vector<Builder::Face> Builder::Build(const Copies& copies, ZEOQDPolyWorkingObjects& made) {
  _Copies = &copies;
  _Made = &made;
  FindFaces();
  // A face is named after one of its triangles, so there are as many entries as triangles. Those
  // of the other triangles stay empty and are skipped.
  std::vector<std::vector<int>> trianglesOf(_FaceOf.size());
  for (std::size_t triangle = 0; triangle < _FaceOf.size(); ++triangle) {
    trianglesOf[_FaceOf[triangle]].push_back(static_cast<int>(triangle));
  }
  std::vector<Face> faces;
  for (int face = 0; face < std::ssize(trianglesOf); ++face) {
    if (!trianglesOf[face].empty()) faces.push_back(MakeFace(face, trianglesOf[face]));
  }
  return faces;
}

// Distributes the triangles to faces. Each edge, and each round corner, of the wires has its own face. But edges of
// both bodies stay whole: if a ridge ends inside an edge, it lies within a face.
void Builder::FindFaces() {
  const auto& triangles = _Plan.triangles.all;
  const std::vector<const ZEOCell*> cellOf = FindCellsOfSlopes();
  ZEODisjointSets faces(static_cast<int>(triangles.size()));
  std::vector<int> triangleAt(_Places.size(), -1);  // for each point inside an edge, one triangle there
  for (int triangle = 0; triangle < std::ssize(triangles); ++triangle) {
    for (int k = 0; k < 3; ++k) {
      const int place = triangles[triangle][k];
      const int beyond = _Plan.triangles.Find(triangles[triangle][(k + 1) % 3], place);
      // Neighbours belong together if their slopes rise from the same cell, even if several bars
      // of one edge made them.
      if (beyond >= 0 && cellOf[_Plan.slopes[triangle]] == cellOf[_Plan.slopes[beyond]]) faces.Join(triangle, beyond);
      // Goes on only for points inside an edge. All triangles at such a point are joined, so no
      // border between faces can end there and split the edge.
      if (_Places[place].next < 0 || _Places[place].vertex) continue;
      if (triangleAt[place] >= 0) faces.Join(triangle, triangleAt[place]);
      triangleAt[place] = triangle;
    }
  }
  for (int triangle = 0; triangle < std::ssize(triangles); ++triangle) _FaceOf.push_back(faces.Find(triangle));
}

// Returns the cell from which each slope rises, by the number of the slope: first those of the bars, then those of the
// corners.
std::vector<const ZEOCell*> Builder::FindCellsOfSlopes() const {
  // With one wire of 4 points, slopes 0 to 3 are its bars, and slope 4 + p is the corner at place
  // p.
  std::vector<const ZEOCell*> cells;
  short orientation = 1;
  for (const Outline::Line& wire : _Outline.wires) {
    for (int k = 0; k < std::ssize(wire); ++k) {
      cells.push_back(GetEdge({wire[k], _Outline.GetNext(wire, k)}, orientation));
    }
  }
  for (const Place& place : _Places) {
    // A corner inside an edge counts as part of that edge, so it joins the faces of the bars
    // beside it. At a vertex it gets a face of its own.
    cells.push_back(place.vertex ? static_cast<const ZEOCell*>(place.vertex) : place.edge);
  }
  return cells;
}

// Returns the edge of a wire that runs along the side, or null inside the roof.
ZEOEdge* Builder::GetEdge(const Side& side, short& orientation) const {
  const auto& [from, to] = side;
  const bool isAlong = _Places[from].next == to;
  if (!isAlong && _Places[to].next != from) return nullptr;
  const Place& place = _Places[isAlong ? from : to];
  orientation = isAlong ? place.orientation : static_cast<short>(-place.orientation);
  return place.edge;
}

// Returns -1 at the border of the roof.
int Builder::GetFaceBeyond(const Side& side) const {
  // Neighbouring triangles run through their common side in opposite directions, hence the swapped
  // ends.
  const int triangle = _Plan.triangles.Find(side[1], side[0]);
  return triangle < 0 ? -1 : _FaceOf[triangle];
}

Builder::Side Builder::GetNext(const Side& side) const {
  const auto& corners = _Plan.triangles.all[_Plan.triangles.Find(side[0], side[1])];
  // The third corner is what remains of the sum. In a triangle 4, 7, 9, the side from 4 to 7 is
  // followed by 7 to 20 - 4 - 7 = 9.
  return {side[1], corners[0] + corners[1] + corners[2] - side[0] - side[1]};
}

// ---------------------------------------------------------------------------------------------------------------------
// The faces

Builder::Face Builder::MakeFace(int face, const std::vector<int>& triangles) {
  Face made{nullptr, {}};
  std::vector<std::vector<ZEOQDPolyFaceSide>> loops;
  for (const std::vector<Side>& loop : FindLoops(face, triangles)) loops.push_back(MakeLoop(loop, made.origins));

  const ZEORef mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, 0, static_cast<int>(triangles.size()), 1, 0);
  std::unordered_map<int, int> vertexAt;
  for (const int triangle : triangles) {
    std::array<int, 3> corners = _Plan.triangles.all[triangle];
    for (int& corner : corners) {
      // Vertices of the mesh are numbered from 1, in the order in which the triangles first use
      // them.
      const auto [vertex, isNew] = vertexAt.try_emplace(corner, static_cast<int>(vertexAt.size()) + 1);
      if (isNew) mesh->AddVertex(_Places[corner].point);
      corner = vertex->second;
    }
    if (_IsUpsideDown) std::swap(corners[1], corners[2]);
    mesh->AddTriangle(corners[0], corners[1], corners[2]);
  }
  ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get());
  mesh->Finalize();

  for (std::vector<ZEOQDPolyFaceSide>& loop : loops) {
    for (ZEOQDPolyFaceSide& side : loop) {
      // The loops were made with places of the plan, which can be translated only now that the
      // mesh has its numbers.
      for (int& place : side.vertices) place = vertexAt[place];
      if (!_IsUpsideDown) continue;
      side.orientation = static_cast<short>(-side.orientation);
      std::ranges::reverse(side.vertices);
    }
    // The order has to be turned as well as the sides: a-b, b-c, c-a becomes a-c, c-b, b-a, which
    // is connected again.
    if (_IsUpsideDown) std::ranges::reverse(loop);
  }
  made.face = _Made->Add(ZEOQDPolyCreateMeshFace(_Factory, *mesh, loops));
  return made;
}

// Returns the loops around the face. Each begins at the end of an edge, if there is one.
std::vector<std::vector<Builder::Side>> Builder::FindLoops(int face, const std::vector<int>& triangles) const {
  std::vector<Side> border;
  for (const int triangle : triangles) {
    for (int k = 0; k < 3; ++k) {
      const Side side{_Plan.triangles.all[triangle][k], _Plan.triangles.all[triangle][(k + 1) % 3]};
      // The outer border counts too, as -1 differs from every face.
      if (GetFaceBeyond(side) != face) border.push_back(side);
    }
  }
  std::ranges::sort(border);  // loops without ends then begin at the same point on both sides
  ZEOMapOfIntIntToInt isDone;
  std::vector<std::vector<Side>> loops;
  for (const Side& first : border) {
    if (isDone.Contains(first[0], first[1])) continue;
    std::vector<Side>& loop = loops.emplace_back();
    for (Side side = first; !isDone.Contains(side[0], side[1]);) {
      isDone.Set(side[0], side[1], 1);
      loop.push_back(side);
      // If the next side lies inside the face, the walk crosses to the triangle beyond and takes
      // the side after it there. This turns around the same point until a side of the border is
      // reached.
      side = GetNext(side);
      while (GetFaceBeyond(side) == face) side = GetNext({side[1], side[0]});
    }
    for (std::size_t k = 0; k < loop.size(); ++k) {
      const Side& before = loop[k > 0 ? k - 1 : loop.size() - 1];
      // An edge begins at a vertex or where the face beyond changes. With the loop rotated to such
      // a point, MakeLoop needn't connect the last sides with the first ones.
      if (!_Places[loop[k][0]].vertex && GetFaceBeyond(before) == GetFaceBeyond(loop[k])) continue;
      std::ranges::rotate(loop, loop.begin() + static_cast<std::ptrdiff_t>(k));
      break;
    }
  }
  return loops;
}

// Returns the edges of the loop, with points of the plan in place of vertices of the mesh.
std::vector<ZEOQDPolyFaceSide> Builder::MakeLoop(const std::vector<Side>& loop, ZEOListPtrZEOCell& origins) {
  std::vector<ZEOQDPolyFaceSide> sides;
  for (std::size_t first = 0, last; first < loop.size(); first = last) {
    std::vector<int> places{loop[first][0], loop[first][1]};
    // Collects sides into one edge until a vertex or another neighbouring face comes.
    for (last = first + 1; last < loop.size() && !_Places[loop[last][0]].vertex &&
                           GetFaceBeyond(loop[last]) == GetFaceBeyond(loop[first]);
         ++last) {
      places.push_back(loop[last][1]);
    }
    // GetEdge leaves this untouched inside the roof, so a new ridge keeps orientation 1.
    short orientation = 1;
    ZEOEdge* edge = GetEdge(loop[first], orientation);
    if (edge) {
      // Names the original edge as origin, even if the face then uses its copy.
      origins.AppendOnce(edge);
      const auto copy = _Copies->find(edge);
      if (copy != _Copies->end()) edge = copy->second;
    } else {
      edge = MakeRidge(places, orientation);
    }
    sides.push_back({edge, orientation, std::move(places)});
  }
  return sides;
}

// Returns the existing ridge if the face on the other side has already made it.
ZEOEdge* Builder::MakeRidge(const std::vector<int>& places, short& orientation) {
  // A ridge over 5, 8, 12 is stored under its last step backwards, 12 to 8. The face beyond
  // arrives with 12, 8, 5, finds it by its first step, and uses it with orientation -1.
  if (void* ridge = _RidgeAt.Get(places[0], places[1])) {
    orientation = -1;
    return static_cast<ZEOEdge*>(ridge);
  }
  ZEOListValZEOMathPoint points;
  for (const int place : places) points.Append(_Places[place].point);
  for (const int end : {places.front(), places.back()}) {
    Place& place = _Places[end];
    // The new vertex is kept in the place, so other ridges that end there share it.
    if (!place.vertex) place.vertex = _Made->Add(_ToolKit.BuildPolyVertexInSpace(place.point));
  }
  const ZEORef line(ZEOPolyCreatePolyLine(points));
  ZEOEdge* ridge = _Made->Add(_ToolKit.CreateEdge(*_Places[places.front()].vertex, *_Places[places.back()].vertex,
                                                  *_Factory.CreateCurve(*line), 1));
  _RidgeAt.Set(places.back(), places[places.size() - 2], ridge);
  const int start = _FirstEnds[0], end = _FirstEnds[1];
  for (const int onFirst : {start, end}) {
    const bool isFrom = places.front() == onFirst;
    // A side edge has no face beyond it and touches an end of the first wire. It is stored at 0
    // for the start and at 1 for the end, with orientation 1 if it leads away from that wire.
    if (GetFaceBeyond({places[0], places[1]}) >= 0 || (!isFrom && places.back() != onFirst)) continue;
    _SideEdges[onFirst == end] = {ridge, static_cast<short>(isFrom ? 1 : -1)};
  }
  return ridge;
}
