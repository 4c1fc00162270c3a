/*
 * Computes how long the strips extruded from a wire must be to get past a target body. Run moves
 * everything into a frame whose Z axis points the way of the extrusion, puts the target's
 * triangles into a tree and settles on one of three results: a plane to extrude up to, one length
 * for the whole wire, or a length for each vertex. The lengths by vertex come from clipping
 * triangles against the space that each wire segment sweeps, and are evened out at the end. The
 * sign of the extrusion must be set before any point is transformed.
 */
#include "sweep/ZEOQDPolySweepLengthComputer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "framework/ZEOQDPolyDump.h"

using Computer = ZEOQDPolySweepLengthComputer;

// _Coarse is computed from _Tolerance. Members are initialized in the order of their declaration,
// so the class must declare _Tolerance first.
Computer::ZEOQDPolySweepLengthComputer(const ZEOBody& wire, const ZEOBody& target, const ZEOMathPlane& plane)
    : _Wire(wire),
      _Target(target),
      _Plane(plane),
      _Tolerance(wire.GetContainer()->GetTolerance()),
      _Coarse(_Tolerance.CoarseResolutionForLengthTest()) {}

HRESULT Computer::Run(const Options& options) {
  _Options = options;
  _IsUpToPlane = false;
  _GlobalLength = 0;
  _Results.clear();
  _ResultOf.clear();
  _AngleOf.clear();
  // The two lists run in parallel, but the vertices count from 1 and the angles from 0. GetAngle
  // falls back to the draft angle for a vertex that isn't listed.
  for (std::size_t k = 0; k < options.angles.size(); ++k)
    _AngleOf[options.angleVertices[static_cast<int>(k) + 1]] = options.angles[k];
  const double angle = options.draftAngle, margin = _Tolerance.LargeEpsgForAngleTest();
  // At pi / 2 a strip would gain no height, and the cosine that divides the lengths below would
  // vanish.
  if (std::fabs(angle - std::numbers::pi / 2) <= margin) return E_FAIL;
  // Smaller angles extrude against the plane's normal, larger ones along it. Hence both 0 and pi
  // count as perpendicular.
  _Sign = angle < std::numbers::pi / 2 ? -1 : 1;
  _IsPerpendicular = _Sign > 0 ? angle > std::numbers::pi - margin : angle < margin;

  ReadTriangles();
  if (_Tree.IsEmpty()) return S_FALSE;
  ZEOMathPoint low, high;
  _Tree.GetBox().GetExtremities(low, high);
  const double toReach = high.GetZ() + _Coarse;
  // With offsetByPlane, the plane itself, at height 0, takes the place of the wire, and the loop
  // below only checks that each edge has a curve.
  double lowest = options.offsetByPlane ? 0 : std::numeric_limits<double>::infinity(), highest = -lowest;
  for (const ZEOCell* edge : _Wire.GetCells(1)) {
    ZEOListValZEOMathPoint points;
    const ZEOGeoPolyCurve* curve = static_cast<const ZEOEdge*>(edge)->GetPolyCurve();
    if (!curve) return E_FAIL;
    curve->GetPoints(&points);
    for (const ZEOMathPoint& point : points) {
      if (options.offsetByPlane) break;
      lowest = std::min(lowest, Transform(point).GetZ());
      highest = std::max(highest, Transform(point).GetZ());
    }
  }
  // The wire starts above the whole target. Without offsetByPlane, a wire that has no edges ends
  // here too, as lowest is still infinite.
  if (lowest >= toReach) return S_FALSE;
  // toReach - _Coarse is the top of the target, so no point of the wire may lie above it. This
  // result takes precedence over the mode by vertex.
  if (options.offsetByPlane || (options.allowUpToPlane && highest <= toReach - _Coarse)) {
    _IsUpToPlane = true;
    // This is a signed offset along the plane's normal, while the other results are lengths
    // without a direction.
    _GlobalLength = _Sign * toReach;
    return S_OK;
  }
  if (options.perVertexMode) return ComputePerVertex();
  const double rise = _IsPerpendicular ? 1 : std::fabs(std::cos(angle));
  // With the top at 10, _Coarse 0.1, lowest 0 and an angle of 60 degrees, toReach is 10.1 and the
  // length (10.1 + 0.1) / 0.5 = 20.4.
  _GlobalLength = std::max((toReach - lowest + _Coarse) / rise, _Coarse);
  return S_OK;
}

ZEOMathPoint Computer::Transform(const ZEOMathPoint& point) const {
  const ZEOMathVector way = point - _Plane.GetOrigin();
  // Only Z is flipped, so left and right within the plane stay the same for both signs, and
  // ComputeNeededLength needs no case for them.
  return {way * _Plane.GetFirstDirection(), way * _Plane.GetSecondDirection(), _Sign * (way * _Plane.GetNormal())};
}

void Computer::ReadTriangles() {
  _Triangles.clear();
  for (const ZEOCell* face : _Target.GetCells(2)) {
    const ZEOGeoPolySurface* surface = static_cast<const ZEOFace*>(face)->GetPolySurface();
    const ZEOIPolyMesh* mesh = surface ? surface->GetMesh() : nullptr;
    for (int number = 1; mesh && number <= mesh->GetMaxTriangleId(); ++number) {
      int corners[3];
      // Not every number up to the maximum has to yield a triangle.
      if (mesh->GetTriangle(number, corners) < 0) continue;
      Triangle& triangle = _Triangles.emplace_back();
      for (int k = 0; k < 3; ++k) {
        ZEOMathPoint point;
        mesh->GetVertexPosition(corners[k], point);
        triangle[k] = Transform(point);
      }
    }
  }
  _Tree.BuildAndSort(_Triangles, [](const Triangle& triangle) {
    ZEOMathBox box(triangle[0], triangle[1]);
    box.Add(triangle[2]);
    return box;
  });
}

// ---------------------------------------------------------------------------------------------------------------------
// Part by part

HRESULT Computer::ComputePerVertex() {
  const ZEOQDPolyTimedStep timed("PolySweep Length Computer Optimization");
  bool isHit = false;
  for (const ZEODomain* domain : _Wire.GetDomains(1)) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    for (int rank = 1; rank <= wire->GetNbEdges(); ++rank) {
      short inWire = 1;
      const ZEOEdge* edge = wire->GetEdge(rank, &inWire);
      // The points follow the direction of the wire, not of the edge, so that the chosen side
      // means the same for all edges.
      const ZEOListValZEOMathPoint points = edge->GetPolyPoints(inWire);
      ZEOVertex* const ends[] = {wire->GetVertex(rank - 1), wire->GetVertex(rank)};
      const Slope slope = GetSlope(*ends[0], *ends[1]);
      if (slope.rise <= 0) return E_FAIL;
      double needed = 0;
      for (int k = 1; k < points.Size(); ++k) {
        needed = std::max(needed, ComputeNeededLength(Transform(points[k]), Transform(points[k + 1]), slope));
      }
      const double length = std::max(needed, _Options.stopLength);
      // A vertex between two edges keeps the longer of their lengths.
      for (ZEOVertex* end : ends) GetResult(*end).length = std::max(GetResult(*end).length, length);
      // An edge that misses the target still gives its ends the stop length, but doesn't count as
      // a hit.
      if (needed <= 0) continue;
      isHit = true;
      _GlobalLength = std::max(_GlobalLength, length);
    }
  }
  if (!isHit) return S_FALSE;
  // Smoothing raises vertices only towards their neighbours, never above the largest length, so
  // _GlobalLength remains valid.
  SmoothResults();
  return S_OK;
}

double Computer::GetAngle(const ZEOVertex& vertex) const {
  const auto found = _AngleOf.find(&vertex);
  return found == _AngleOf.end() ? _Options.draftAngle : found->second;
}

// Returns the slope at the flatter end.
Computer::Slope Computer::GetSlope(const ZEOVertex& start, const ZEOVertex& end) const {
  const auto getSlope = [&](double angle) {
    // For a strip of length 1, these are the height it gains and its shift sideways. In the
    // perpendicular case the angles of the vertices play no part.
    return _IsPerpendicular ? Slope{1, 0} : Slope{std::fabs(std::cos(angle)), std::sin(angle)};
  };
  if (_Options.angles.empty()) return getSlope(_Options.draftAngle);
  Slope slope{1, 0};
  for (const ZEOVertex* vertex : {&start, &end}) {
    const Slope slopeAtEnd = getSlope(GetAngle(*vertex));
    // The smaller rise needs the longer strip and sweeps the wider space. Of ends at 0 and 60
    // degrees, with rises of 1 and 0.5, the second counts.
    if (slopeAtEnd.rise < slope.rise) slope = slopeAtEnd;
  }
  return slope;
}

// Returns how long the strip over a segment of the wire must be. The space that it sweeps widens with its height,
// beside the segment and beyond its ends. The strip must pass the highest point of the target in this space.
double Computer::ComputeNeededLength(const ZEOMathPoint& from, const ZEOMathPoint& to, const Slope& slope) const {
  const ZEOMathVector way(to.GetX() - from.GetX(), to.GetY() - from.GetY(), 0);
  const ZEOMathDirection along(way);
  const double side = _Options.side == ZEOSideRight ? -1 : 1, length = way.Norm();
  const ZEOMathVector across(-side * along.GetY(), side * along.GetX(), 0);
  // A sloping segment is treated as if it lay wholly at the height of its lower end.
  const ZEOMathPoint origin(from.GetX(), from.GetY(), std::min(from.GetZ(), to.GetZ()));
  const double lean = slope.shift / slope.rise, margin = _Coarse;

  // Contains the points for which a * u + b * v + c * z + d isn't negative.
  struct HalfSpace {
    double a, b, c, d;
  };
  const double reach = lean * margin + margin;
  // In order: above the base, not behind the segment, within the widening side, and within both
  // widening ends. With lean 1, margin 0.1 and length 10, reach is 0.2; at height 5 the space runs
  // from -0.1 to 5.2 across and from -5.2 to 15.2 along.
  const HalfSpace room[] = {
      {0, 0, 1, 0}, {0, 1, 0, margin}, {0, -1, lean, reach}, {1, 0, lean, reach}, {-1, 0, lean, length + reach}};
  const auto findTop = [&](const Triangle& triangle) {
    std::vector<ZEOMathPoint> polygon, clipped;
    for (const ZEOMathPoint& corner : triangle) {
      const ZEOMathVector place = corner - origin;
      polygon.emplace_back(place * along, place * across, place.GetZ());
    }
    for (const auto& [a, b, c, d] : room) {
      const auto measure = [&, a = a, b = b, c = c, d = d](const ZEOMathPoint& p) {
        return a * p.GetX() + b * p.GetY() + c * p.GetZ() + d;
      };
      clipped.clear();
      // Cuts the polygon by one half space at a time. Corners inside stay, and an edge that
      // crosses the limit adds the crossing: with 3 at p and -1 at q, it lies 3 / 4 of the way to
      // q. An empty polygon skips the loop, and with it the modulo by zero.
      for (std::size_t k = 0; k < polygon.size(); ++k) {
        const ZEOMathPoint &p = polygon[k], &q = polygon[(k + 1) % polygon.size()];
        const double atP = measure(p), atQ = measure(q);
        if (atP >= 0) clipped.push_back(p);
        if ((atP < 0) != (atQ < 0)) clipped.push_back(p + atP / (atP - atQ) * (q - p));
      }
      polygon.swap(clipped);
    }
    // The highest point of a flat piece is one of its corners. If nothing is left, 0 stands for a
    // miss.
    double top = 0;
    for (const ZEOMathPoint& point : polygon) top = std::max(top, point.GetZ());
    return top;
  };

  // The search begins with the highest parts of the target.
  double best = 0;
  const auto bound = [&](const ZEOMathBox& box) {
    ZEOMathPoint low, high;
    box.GetExtremities(low, high);
    // The space is widest at the top of the box. It extends by at most this much along and across
    // the segment, so twice as much covers any direction in X and Y.
    const double top = high.GetZ() - origin.GetZ(), widest = lean * std::max(top, 0.0) + reach;
    const bool isBeside = low.GetX() > std::max(from.GetX(), to.GetX()) + 2 * widest ||
                          high.GetX() < std::min(from.GetX(), to.GetX()) - 2 * widest ||
                          low.GetY() > std::max(from.GetY(), to.GetY()) + 2 * widest ||
                          high.GetY() < std::min(from.GetY(), to.GetY()) - 2 * widest;
    return isBeside ? std::numeric_limits<double>::infinity() : -top;
  };
  // Heights are negated because the tree looks for the smallest value. A part that doesn't rise
  // above the base can't improve on the initial 0.
  _Tree.FindSmallest(best, bound, [&](int place) { best = std::min(best, -findTop(_Triangles[place])); });
  // The strip passes the highest point by the margin: a top of 5, a margin of 0.1 and a rise of
  // 0.5 give 5.1 / 0.5 = 10.2.
  return best < 0 ? (margin - best) / slope.rise : 0;
}

Computer::Result& Computer::GetResult(ZEOVertex& vertex) {
  // The map holds positions because _Results may move its elements as it grows. For the same
  // reason, a returned reference holds only until another vertex is added.
  const auto [found, isNew] = _ResultOf.try_emplace(&vertex, _Results.size());
  if (isNew) _Results.push_back({&vertex, 0, GetAngle(vertex)});
  return _Results[found->second];
}

// Evens out the lengths: from vertex to vertex, they decrease by at most half the distance, and no vertex is a notch
// between its neighbours.
void Computer::SmoothResults() {
  const double stop = _Options.stopLength;
  for (const ZEODomain* domain : _Wire.GetDomains(1)) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    const int nbEdges = wire->GetNbEdges();
    const bool isClosed = wire->IsClosed();
    // In a closed wire the last vertex is the first again and is counted once.
    const int count = nbEdges + (isClosed ? 0 : 1);
    std::vector<double> ways, lengths;
    // ways[k] is the distance between vertices k and k + 1.
    for (int k = 1; k <= nbEdges; ++k) ways.push_back(wire->GetEdge(k)->GetLength());
    for (int k = 0; k < count; ++k) lengths.push_back(GetResult(*wire->GetVertex(k)).length);

    // Each vertex raises its neighbours. Closed wires need two rounds.
    const auto lift = [&](int from, int to, double distance) {
      const double least = lengths[from] - distance / 2;
      // The stop length is a tolerance on top of the permitted drop. With lengths 20 and 3, a
      // distance of 10 and a stop of 1, the drop of 17 exceeds 6, and the 3 becomes 15.
      if (lengths[from] - lengths[to] > distance / 2 + stop) lengths[to] = least;
    };
    // A rise may start anywhere on a closed wire and has to be carried on past vertex 0, which one
    // round would cut short.
    const int nbTurns = isClosed ? 2 : 1;
    for (int k = 0; k < nbTurns * nbEdges; ++k) lift(k % count, (k + 1) % count, ways[k % nbEdges]);
    for (int k = nbTurns * nbEdges; k-- > 0;) lift((k + 1) % count, k % count, ways[k % nbEdges]);
    // Notches are judged by the lengths before this pass, so that filling one doesn't affect the
    // next.
    const std::vector<double> before = lengths;
    for (int k = 0; k < count; ++k) {
      // The ends of an open wire have only one neighbour and can't be notches.
      if (!isClosed && (k == 0 || k == count - 1)) continue;
      const double lower = std::min(before[(k + count - 1) % count], before[(k + 1) % count]);
      // With a stop of 1, the 5 in 12, 5, 10 becomes 10, the lower neighbour.
      if (lower - before[k] > stop) lengths[k] = lower;
    }
    for (int k = 0; k < count; ++k) GetResult(*wire->GetVertex(k)).length = lengths[k];
  }
}
