/*
 * Holds two separate steps of meshing a planar face. The first judges whether chords may replace
 * an arc: the outline puts the exact edges and vertices of the face into a box tree, then tests
 * the sliver between each chord and its arc against whatever the tree finds near it. The second
 * takes the finished polylines of a patch, projects them to two dimensions and triangulates them.
 * It relies on polylines that don't cross, which is what the first step is there to ensure.
 */
#include "ZEOTessPlane.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTessPatch.h"

// Projects the plane along the axis closest to its normal, so that the points keep their exact coordinates.
bool ZEOTessFillPlane(const ZEOPlane& plane, ZEOTessPatch& patch) {
  const ZEOMathDirection normal = plane.GetPlane().GetNormal();
  int axis = 0;
  // The largest component of a unit normal is at least 0.577, so the projection can't flatten the
  // face to a line.
  for (int k = 1; k < 3; ++k) {
    if (std::abs(normal.GetCoord(k)) > std::abs(normal.GetCoord(axis))) axis = k;
  }
  int x = (axis + 1) % 3, y = (axis + 2) % 3;
  // Keeps the face's orientation as seen from the tip of the normal: for (0, 0, -1), x and y
  // become 1 and 0 instead of 0 and 1.
  if (normal.GetCoord(axis) < 0) std::swap(x, y);

  // Places are numbered like the points of the patch, so bars and triangles need no translation of
  // indices.
  ZEOPolyOutline2D outline;
  for (const ZEOMathPoint& point : patch.points) outline.places.emplace_back(point.GetCoord(x), point.GetCoord(y));
  for (const ZEOTessPatch::Use& use : patch.uses) {
    const std::vector<int>& points = patch.lines[use.line].points;
    for (std::size_t k = 1; k < points.size(); ++k) {
      // Border bars must have the face on their left, so a line with the face on its right is
      // walked backwards.
      const int from = points[use.isOnLeft ? k - 1 : k], to = points[use.isOnLeft ? k : k - 1];
      if (from != to) outline.bars.push_back({from, to, use.isBorder});
    }
  }
  patch.normals.assign(patch.points.size(), normal);
  return ZEOPolyTriangulateOutline(outline, patch.triangles);
}

namespace {

// The area between a chord and its arc, including the chord but not its ends. Positions are measured from the middle of
// the chord: along it, and outwards to the arc.
class Sliver {
 public:
  // The half length is cut by the tolerance so that edges which merely share an end with the chord
  // don't count. Outwards leads from the centre to the chord's middle, thus towards the arc only
  // if the chord spans less than half a turn.
  Sliver(const ZEOCircle& circle, const ZEOMathPoint& from, const ZEOMathPoint& to, double tolerance)
      : _centre(circle.GetPlane().GetOrigin()),
        _middle(from + 0.5 * (to - from)),
        _along(to - from),
        _outwards(_middle - _centre),
        _radius(circle.GetRadius()),
        _halfLength(0.5 * from.DistanceTo(to) - tolerance),
        _tolerance(tolerance),
        _box(from, to) {
    // With radius 5 and a chord of length 6, the middle is 4 from the centre, so the arc rises by
    // 1.
    const ZEOMathVector height = (_radius - _middle.DistanceTo(_centre)) * _outwards;
    _box.Add(from + height);
    _box.Add(to + height);
  }

  bool MayMeet(const ZEOMathBox& box) const { return _box.IsIntersecting(box, _tolerance); }

  bool Holds(const ZEOMathPoint& point) const {
    return GetHeight(point) >= -_tolerance && IsBesideChord(point) && point.DistanceTo(_centre) < _radius;
  }
  // Returns whether the edge lies in the sliver, or meets its chord. Edges of a face don't cross the arc. So an edge
  // that doesn't meet the chord lies either completely in the sliver or completely outside.
  bool Meets(const ZEOTessStretch& edge) const {
    // The middle point finds a flatter arc between the same ends, which neither crosses the chord
    // nor has an end in the sliver.
    return Holds(edge.PointAt(0.5)) || (edge.circle ? IsChordMetByArc(edge) : IsChordMetByLine(edge));
  }

 private:
  double GetHeight(const ZEOMathPoint& point) const { return (point - _middle) * _outwards; }
  bool IsBesideChord(const ZEOMathPoint& point) const { return std::abs((point - _middle) * _along) < _halfLength; }

  bool IsChordMetByLine(const ZEOTessStretch& line) const {
    if (Holds(line.startPoint) || Holds(line.endPoint)) return true;
    const double start = GetHeight(line.startPoint), end = GetHeight(line.endPoint);
    // Heights 3 and -1 put the crossing at 3/4 of the way. Requiring opposite signs also avoids
    // dividing by zero for parallel lines.
    return start * end < 0 &&
           IsBesideChord(line.startPoint + start / (start - end) * (line.endPoint - line.startPoint));
  }

  bool IsChordMetByArc(const ZEOTessStretch& arc) const {
    if (Holds(arc.startPoint) || Holds(arc.endPoint)) return true;
    const ZEOMathPoint& centre = arc.circle->GetPlane().GetOrigin();
    const double radius = arc.circle->GetRadius(), height = GetHeight(centre);
    if (std::abs(height) > radius + _tolerance) return false;
    const double offset = std::sqrt(std::max(0.0, radius * radius - height * height));
    for (const double side : {-1, 1}) {
      const ZEOMathVector toMeeting = side * offset * _along - height * _outwards;
      // Measuring from the arc's middle makes its direction and start angle irrelevant.
      const bool isOnArc = toMeeting.GetAngleTo(arc.PointAt(0.5) - centre) <= 0.5 * std::abs(arc.extent);
      if (isOnArc && IsBesideChord(centre + toMeeting)) return true;
    }
    return false;
  }

  ZEOMathPoint _centre, _middle;
  ZEOMathDirection _along, _outwards;
  double _radius, _halfLength, _tolerance;
  ZEOMathBox _box;
};

// Arcs with the same ends would have the same chord if they had only one.
bool HaveSameEnds(const ZEOTessStretch& a, const ZEOTessStretch& b) {
  return (a.startPoint == b.startPoint && a.endPoint == b.endPoint) ||
         (a.startPoint == b.endPoint && a.endPoint == b.startPoint);
}

}  // namespace

ZEOTessOutline::ZEOTessOutline(const ZEOFace& face)
    : _Tolerance(face.GetContainer()->GetTolerance().EpsgForLengthTest()) {
  for (const ZEODomain* domain : face.GetDomains()) {
    for (const ZEOCell* cell : domain->GetOrientedCells()) {
      if (const auto* edge = ZEOKVXCast<ZEOEdge>(cell)) {
        if (const auto stretch = ZEOTessStretch::Of(*edge)) _Edges.push_back(*stretch);
      } else {
        ZEOKVXCast<ZEOVertex>(cell)->GetPoint(_Vertices.emplace_back());
      }
    }
  }
  // The order, edges before vertices, must stay: IsInTheWay tells them apart by index alone.
  std::vector<ZEOMathBox> boxes;
  for (const ZEOTessStretch& edge : _Edges) {
    const double end = edge.start + edge.extent;
    edge.curve->AddToBox(std::min(edge.start, end), std::max(edge.start, end), boxes.emplace_back());
  }
  for (const ZEOMathPoint& vertex : _Vertices) boxes.emplace_back(vertex, vertex);
  _ThingAtPlace = _Tree.Build(boxes);
}

bool ZEOTessOutline::IsInTheWay(const ZEOTessStretch& arc, int nbChords) const {
  bool isInTheWay = false;
  for (int k = 0; k < nbChords && !isInTheWay; ++k) {
    const Sliver sliver(*arc.circle, arc.PointAt(1.0 * k / nbChords), arc.PointAt((k + 1.0) / nbChords), _Tolerance);
    const auto disturbs = [&](std::size_t thing) {
      if (thing >= _Edges.size()) return sliver.Holds(_Vertices[thing - _Edges.size()]);
      const ZEOTessStretch& other = _Edges[thing];
      // Arcs bulging to opposite sides of a common chord don't meet each other's slivers, yet
      // single chords would coincide.
      return other.edge != arc.edge && ((nbChords == 1 && HaveSameEnds(arc, other)) || sliver.Meets(other));
    };
    // After the first hit, the filter rejects all further boxes, which cuts the search short.
    _Tree.ForEach([&](const ZEOMathBox& box) { return !isInTheWay && sliver.MayMeet(box); },
                  [&](int place) { isInTheWay = isInTheWay || disturbs(_ThingAtPlace[place]); });
  }
  return isInTheWay;
}
