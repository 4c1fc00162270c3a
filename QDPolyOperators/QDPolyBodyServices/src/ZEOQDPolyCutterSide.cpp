/*
 * Tells on which side of a cutter a point or a polyline lies: 1 where the oriented normals point,
 * -1 opposite, 0 within the resolution. The cutter is kept as triangles, or as bars of wires that
 * lie on a support body, unless a plane answers alone. Each question finds the nearest place and a
 * direction there, and the sign of their dot product is the side. Closed skins also go into a
 * nesting object, whose windings and volumes correct that direction where touching skins make the
 * normals ambiguous. The constructors fill these sets before the first question.
 */
#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"

// A body that is homogeneous in dimension 1 gets the opposite sign, while side 0 stays 0. The cast
// is needed because negating a short yields an int.
short ZEOQDPolyGetKernelSide(const ZEOBody& cutter, short side) {
  return static_cast<short>(cutter.IsHomogeneous(1) ? -side : side);
}

// Returns all shells except for walls inside the matter, since both of their sides are inside.
static ZEOListPtrZEODomain GetSkins(const ZEOBody& body) {
  ZEOListPtrZEODomain skins;
  for (ZEODomain* shell : body.GetDomains(2)) {
    if (shell->GetLocation() != ZEOLocationInside) skins.Append(shell);
  }
  return skins;
}

// A resolution of zero or less falls back to the tolerance of the cutter's container. With a
// support, the cutter counts as wires and the closed and open shells stay empty, so the winding
// test in FindNearest has no skins to look at.
ZEOQDPolyCutterSide::ZEOQDPolyCutterSide(ZEOBody& cutter, ZEOBody* support, double resolution)
    : _IsOnSupport(support != nullptr),
      _Resolution(resolution > 0.0 ? resolution : cutter.GetContainer()->GetTolerance().GetResolution()) {
  if (support) {
    _Cutter.Set(GetBars(cutter));
    _Support.Set(GetTriangles(GetSkins(*support)));
    return;
  }
  ZEOListPtrZEODomain closed, open;
  for (ZEODomain* skin : GetSkins(cutter)) {
    // Only shells that lie freely in the body are asked whether they are closed. The two groups
    // must stay apart because windings and volumes mean something only for closed skins.
    const bool isFree = skin->GetLocation() == ZEOLocationInBody;  // the shells of volumes are closed
    (isFree && !static_cast<const ZEOShell*>(skin)->IsClosed() ? open : closed).Append(skin);
  }
  _Cutter.Set(GetTriangles(closed));
  _OpenShells.Set(GetTriangles(open));
  // The same shells serve twice: as triangles for the nearest place, and as skins for the
  // windings.
  for (const ZEODomain* skin : closed) _ClosedSkins.AddDomain(*skin);
}

// A single face encloses nothing, so no skin is added and the triangle normals alone tell the
// side.
ZEOQDPolyCutterSide::ZEOQDPolyCutterSide(const ZEOFace& face, short orientation)
    : _Resolution(face.GetContainer()->GetTolerance().GetResolution()) {
  std::vector<Elements::Element> triangles;
  AddTriangles(face, orientation, triangles);
  _Cutter.Set(std::move(triangles));
}

// The distance is unsigned and is also set when the side is 0. The direction needn't have unit
// length, since only the sign of the dot product counts.
short ZEOQDPolyCutterSide::GetSide(const ZEOMathPoint& point, double* distance) const {
  if (_Plane) {
    const double height = (point - _Plane->GetOrigin()) * _Plane->GetNormal();
    if (distance) *distance = std::fabs(height);
    return std::fabs(height) <= _Resolution ? 0 : height > 0 ? 1 : -1;
  }
  ZEOMathPoint place;
  ZEOMathVector direction;
  const double nearest = FindNearest(point, place, direction);
  if (distance) *distance = nearest;
  if (nearest <= _Resolution) return 0;
  if (_IsOnSupport) {
    ZEOMathPoint below;
    ZEOMathVector normal;
    _Support.FindNearest(place, below, normal);
    // Turns the direction of the bar into one across it, within the support. With normal (0,0,1)
    // and a bar along (1,0,0) this gives (0,1,0), so a point with larger y, on the left of the
    // wire, is on side 1.
    direction = normal ^ direction;
  }
  return (point - place) * direction >= 0 ? 1 : -1;
}

double ZEOQDPolyCutterSide::GetHeight(const ZEOMathPoint& point) const {
  if (_Plane) return (point - _Plane->GetOrigin()) * _Plane->GetNormal();
  ZEOMathPoint place;
  ZEOMathVector normal;
  FindNearest(point, place, normal);
  // FindNearest returns a sum of weighted normals or a multiple of the way to the point, so
  // without this the height would be scaled by that length.
  normal.Normalize();
  return (point - place) * normal;
}

ZEOMathVector ZEOQDPolyCutterSide::GetNormal(const ZEOMathPoint& point) const {
  if (_Plane) return _Plane->GetNormal();
  ZEOMathPoint place;
  ZEOMathVector normal;
  FindNearest(point, place, normal);
  // The length of this vector is arbitrary unless a plane gave it, so callers that need a unit
  // vector must normalize it.
  return normal;
}

// Walks away from the cut until a place is clearly off the cutter. The end at the cut isn't tested
// itself, since it lies on the cutter. A piece that stays within the resolution all along counts
// as side 1.
short ZEOQDPolyCutterSide::GetSideOfPiece(const ZEOListValZEOMathPoint& piece, unsigned char fromEnd) const {
  std::vector<ZEOMathPoint> points(piece.begin(), piece.end());
  if (fromEnd) std::ranges::reverse(points);
  double step = 4 * _Resolution, lengthBefore = 0;  // length from the cut to the start of the bar
  for (std::size_t i = 1; i < points.size(); ++i) {
    const double length = points[i - 1].DistanceTo(points[i]);
    // The steps double and run on across the bars: with resolution 0.001, places at 0.004, 0.008,
    // 0.016 and so on are tested. A long piece thus needs few questions, yet one that soon bends
    // back is still seen near the cut. After each bar, the step is at least the length so far, so
    // a bar of length zero skips this loop and its division.
    for (; step < lengthBefore + length; step *= 2) {
      const ZEOMathPoint place = points[i - 1] + (step - lengthBefore) / length * (points[i] - points[i - 1]);
      if (const short side = GetSide(place)) return side;
    }
    if (const short side = GetSide(points[i])) return side;
    lengthBefore += length;
  }
  return 1;
}

// Looks at the vertices and the middles of the bars. The farthest place is the least affected by
// rounding.
short ZEOQDPolyCutterSide::GetSideOfFarthestPlace(const ZEOListValZEOMathPoint& piece, double& distance) const {
  short side = 1;
  // Starting here makes places on the cutter lose. If none is farther away, the result is side 1
  // and the resolution as distance.
  distance = _Resolution;
  const auto look = [&](const ZEOMathPoint& place) {
    double itsDistance;
    const short itsSide = GetSide(place, &itsDistance);
    if (itsDistance <= distance) return;
    distance = itsDistance;
    side = itsSide;
  };
  for (int i = 1; i <= piece.Size(); ++i) {
    look(piece[i]);
    if (i < piece.Size()) look(piece[i] + 0.5 * (piece[i + 1] - piece[i]));
  }
  return side;
}

// ---------------------------------------------------------------------------------------------------------------------
// The nearest element

// Where closed skins touch, the normals of both cancel each other, and with rounded coordinates the nearest triangle
// may belong to the wrong one. So the skins around the point tell the side. If they face opposite ways, the smallest
// decides. Outside of all skins, it is the largest one that touches the nearest place: the others there are rooms in
// it, or lie beside it.
double ZEOQDPolyCutterSide::FindNearest(const ZEOMathPoint& point, ZEOMathPoint& place,
                                        ZEOMathVector& direction) const {
  const double distance = _Cutter.FindNearest(point, place, direction);
  ZEOMathPoint onOpenShell;
  ZEOMathVector normal;
  const double toOpenShell = _OpenShells.FindNearest(point, onOpenShell, normal);
  // Open shells have no inside, so if one is nearer, its normals decide and the windings are left
  // out. Without open shells the search returns 1e300 and this fails.
  if (toOpenShell < distance) {
    place = onOpenShell;
    direction = normal;
    return toOpenShell;
  }
  // The way from the place to the point is too short here to give a reliable direction, so the
  // normals stay.
  if (distance <= _Resolution) return distance;
  int nbWindings = 0, ofSmallest = 0;
  double smallest = HUGE_VAL, lowest = 0, highest = 0;  // volumes
  for (int skin = 0; skin < _ClosedSkins.GetNbSkins(); ++skin) {
    const ZEOMathBox& box = _ClosedSkins.GetBox(skin);
    if (!box.IsContaining(place, _Resolution)) continue;  // the point isn't inside it either
    const double volume = _ClosedSkins.GetVolume({{skin, 1}});
    lowest = std::min(lowest, volume);
    highest = std::max(highest, volume);
    const int ofSkin = box.IsContaining(point, 0.0) ? _ClosedSkins.GetNbWindings(skin, point) : 0;
    if (ofSkin == 0) continue;
    // Example: in a room of volume -2 within a block of volume 10, the windings 1 and -1 add up to
    // 0. The room is the smallest skin around the point, so its -1 decides.
    nbWindings += ofSkin;
    if (std::fabs(volume) < smallest) ofSmallest = ofSkin;
    smallest = std::min(smallest, std::fabs(volume));
  }
  if (nbWindings == 0) nbWindings = ofSmallest;
  if (nbWindings != 0) {
    // The dot product with the way to the point now has the sign of the windings, so GetSide
    // returns 1 for a positive number and -1 for a negative one.
    direction = nbWindings * (point - place);
    return distance;
  }
  // Which skins touch the place only matters if they face different ways. The normals stay if they tell the same side.
  const double largest = lowest < 0 && highest > 0 ? GetLargestVolumeAt(place) : lowest + highest;
  // Outside, the side is opposite to the sign of the volume: a positive skin has side 1 within it
  // and so -1 around it. If all volumes have one sign, lowest or highest is 0 and their sum is the
  // largest volume, as 0 + 8 for volumes 3 and 8.
  const ZEOMathVector bySkin = (largest < 0 ? 1 : -1) * (point - place);
  if (largest != 0 && bySkin * direction <= 0) direction = bySkin;
  return distance;
}

double ZEOQDPolyCutterSide::GetLargestVolumeAt(const ZEOMathPoint& place) const {
  double largest = 0;
  for (int skin = 0; skin < _ClosedSkins.GetNbSkins(); ++skin) {
    if (!_ClosedSkins.GetBox(skin).IsContaining(place, _Resolution)) continue;
    const double volume = _ClosedSkins.GetVolume({{skin, 1}});
    // The volumes are compared by size but returned with their sign. The search on the skin comes
    // last, so that it runs only for a skin that could win. The result is 0 if none touches the
    // place.
    if (std::fabs(volume) > std::fabs(largest) && _ClosedSkins.IsOnSkin(skin, place)) largest = volume;
  }
  return largest;
}

void ZEOQDPolyCutterSide::Elements::BuildTree() const {
  _Tree.BuildAndSort(_Elements, [](const Element& element) {
    ZEOMathBox box(element[0], element[1]);
    box.Add(element[2]);
    return box;
  });
}

// Collects every element that is as near as the best one, then adds up their normals, weighted by
// angle, so that a place on a shared bar or corner gets a direction between its neighbours.
// Without elements it returns 1e300, a zero direction and an unchanged place.
double ZEOQDPolyCutterSide::Elements::FindNearest(const ZEOMathPoint& point, ZEOMathPoint& place,
                                                  ZEOMathVector& direction) const {
  struct Foot {
    double square;
    int element;
    std::array<double, 3> weights;
  };
  std::vector<Foot> feet;
  constexpr double slack = 1e-9;  // points that are closer than this coincide, apart from rounding errors
  const auto getReach = [](double square) { return square * (1 + slack) + slack * slack; };
  double best = 1e300;
  const auto look = [&](int element) {
    Foot foot{0, element, {}};
    foot.square =
        ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, _Elements[element].data(), foot.weights.data());
    if (foot.square > best) return;
    feet.push_back(foot);
    // The bound lies slightly above the best square, for instance 4.000000004 for 4, so that
    // equally near neighbours aren't lost to rounding. Feet found before a better one stay in the
    // list and are sorted out later.
    best = std::min(best, getReach(foot.square));
  };
  constexpr int Few = 8;
  // The first seven questions try all elements, since a tree wouldn't pay off for a few. It is
  // built before any foot is stored, because feet refer to elements by position.
  if (++_NbQuestions == Few) BuildTree();
  if (_NbQuestions < Few) {
    for (int element = 0; element < std::ssize(_Elements); ++element) look(element);
  } else {
    _Tree.FindSmallest(
        best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); }, look);
  }
  direction = {0, 0, 0};
  if (feet.empty()) return best;
  const Foot& nearest = *std::ranges::min_element(feet, {}, &Foot::square);
  const auto getPlace = [&](const Foot& foot) {
    const auto& [a, b, c] = _Elements[foot.element];
    return a + foot.weights[1] * (b - a) + foot.weights[2] * (c - a);
  };
  place = getPlace(nearest);
  // On a flat triangle, a small relative change s of the squared distance moves the foot sideways
  // by sqrt(s) times the distance. At distance 2 that is about 6e-5, far more than the slack
  // itself.
  const double apart = slack + std::sqrt(slack * best);  // points at the same distance, apart from rounding errors
  for (const Foot& foot : feet) {
    if (foot.square > getReach(nearest.square) || getPlace(foot).DistanceTo(place) > apart) continue;
    const auto& corner = _Elements[foot.element];
    ZEOMathVector normal = (corner[1] - corner[0]) ^ (corner[2] - corner[0]);
    // A bar has its last two corners in one point, so the cross product is zero and its own
    // direction is used instead.
    if (corner[1] == corner[2]) normal = corner[1] - corner[0];
    normal.Normalize();
    // Weights of about zero tell where the foot lies: none means inside the triangle, one on a
    // side, two at a corner.
    const long nbOnBar = std::ranges::count_if(foot.weights, [](double weight) { return weight <= slack; });
    double angle = nbOnBar == 0 ? 2 * std::numbers::pi : std::numbers::pi;
    if (nbOnBar == 2 && corner[1] != corner[2]) {
      const long at = std::ranges::max_element(foot.weights) - foot.weights.begin();
      // At a corner, only the angle of the triangle counts, so the sum doesn't depend on the
      // meshing: a right angle cut into two triangles gives 45 + 45 degrees, the same as one
      // triangle with 90.
      angle = (corner[(at + 1) % 3] - corner[at]).GetAngleTo(corner[(at + 2) % 3] - corner[at]);
    }
    direction = direction + angle * normal;
  }
  return std::sqrt(nearest.square);
}

// ---------------------------------------------------------------------------------------------------------------------
// Elements of bodies

// The triangles face in the direction of the oriented normals.
auto ZEOQDPolyCutterSide::GetTriangles(const ZEOListPtrZEODomain& skins) -> std::vector<Elements::Element> {
  std::vector<Elements::Element> triangles;
  for (const ZEODomain* skin : skins) {
    for (const auto& [face, orientation] : skin->GetOrientedCells()) {
      AddTriangles(static_cast<const ZEOFace&>(*face), orientation, triangles);
    }
  }
  return triangles;
}

void ZEOQDPolyCutterSide::AddTriangles(const ZEOFace& face, int orientation,
                                       std::vector<Elements::Element>& triangles) {
  short onSurface = 1;
  const ZEOGeoPolySurface* surface = face.GetPolySurface(&onSurface);
  // A face without a polyhedral surface adds nothing.
  if (!surface) return;
  const ZEOPolyMeshView mesh = surface->GetMesh()->GetView();
  for (int k = 0; k < mesh.count; ++k) {
    auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
    // Swapping two corners turns the normal round. It is needed if exactly one of the two
    // orientations is reversed, as in 1 * -1.
    if (orientation * onSurface < 0) std::swap(a, b);
    triangles.push_back({mesh.position[a], mesh.position[b], mesh.position[c]});
  }
}

// The bars run in the direction of the wires.
auto ZEOQDPolyCutterSide::GetBars(const ZEOBody& body) -> std::vector<Elements::Element> {
  std::vector<Elements::Element> bars;
  for (const ZEODomain* wire : body.GetDomains(1)) {
    for (const auto& [edge, orientation] : wire->GetOrientedCells()) {
      // Each edge is asked for on its own, so its first point is included and no bar links it to
      // another edge.
      const ZEOListValZEOMathPoint points = ZEOQDPolyGetPointsAlong({edge}, {orientation});
      for (int i = 2; i <= points.Size(); ++i) bars.push_back({points[i - 1], points[i], points[i]});
    }
  }
  return bars;
}

// Expects the edges in running order, each starting where the previous one ends, and an
// orientation for each. Edges without a polyline are sampled at 33 evenly spaced parameters, ends
// included.
ZEOListValZEOMathPoint ZEOQDPolyGetPointsAlong(const ZEOListPtrZEOCell& edges, const ZEORawCollint& orientations) {
  constexpr int NbPointsOnExact = 33;
  ZEOTopMathEvalToolKit evaluation(ZEOTolerance(), nullptr);
  ZEOListValZEOMathPoint points;
  for (int i = 1; i <= edges.Size(); ++i) {
    const auto& edge = static_cast<const ZEOEdge&>(*edges[i]);
    short onEdge = 1;
    const ZEOGeoPolyCurve* polyline = edge.GetPolyCurve(&onEdge);
    const int count = polyline ? polyline->GetPolyCurve()->GetNbVertices() : NbPointsOnExact;
    // Later edges skip their first point, since it repeats the last point of the edge before.
    for (int k = i == 1 ? 1 : 2; k <= count; ++k) {
      // A reversed edge is read from its end: of 5 points, k = 2 takes rank 4.
      const int rank = orientations[i] * onEdge > 0 ? k : count + 1 - k;
      ZEOMathPoint point;
      if (polyline) {
        polyline->GetPolyCurve()->GetVertexPosition(rank, point);
      } else {
        evaluation.EvalPointOnEdge(edge, (rank - 1.0) / (count - 1), point);
      }
      points.Append(point);
    }
  }
  return points;
}
