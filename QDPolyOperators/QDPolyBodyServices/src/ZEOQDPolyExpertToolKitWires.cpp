#include <cmath>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

std::vector<double> GetLengths(const ZEOListValZEOMathPoint& points) {
  std::vector<double> lengths{0};
  for (int i = 2; i <= points.Size(); ++i) lengths.push_back(lengths.back() + points[i - 1].DistanceTo(points[i]));
  return lengths;
}

// Inserts a point where the polyline leaves the sphere about its first point, unless there is one nearby. Returns the
// length up to there, or the whole length if no point is outside the sphere.
double MarkZone(ZEOListValZEOMathPoint& points, double radius, double resolution) {
  const std::vector<double> lengths = GetLengths(points);
  for (int i = 2; i <= points.Size(); ++i) {
    if (points[1].SquareDistanceTo(points[i]) <= radius * radius) continue;
    const ZEOMathDirection along(points[i] - points[i - 1]);
    const ZEOMathVector toStart = points[i - 1] - points[1];
    const double height = along * toStart;
    const double inside = std::sqrt(height * height + radius * radius - toStart.SquareNorm()) - height;
    const double bar = lengths[i - 1] - lengths[i - 2];
    if (inside < resolution) return lengths[i - 2];
    if (bar - inside < resolution) return lengths[i - 1];
    const ZEOMathPoint border = points[i - 1] + inside * along;
    points.Insert(i, border);
    return lengths[i - 2] + inside;
  }
  return lengths.back();
}

// Lengths along the polyline, from its start and from its end, within which points are moved with that end. 0 for an
// end that isn't moved.
struct Reaches {
  double ofStart, ofEnd;
};

// Returns the whole length, halved if both ends are moved. With `zoneLength`, returns only the zones of that size, if
// there is room for them.
Reaches FindReaches(ZEOListValZEOMathPoint& points, const bool isMoved[2], const double* zoneLength,
                    double resolution) {
  if (zoneLength) {
    ZEOListValZEOMathPoint marked = points;
    Reaches reaches{0, 0};
    if (isMoved[0]) reaches.ofStart = MarkZone(marked, *zoneLength, resolution);
    if (isMoved[1]) {
      marked.Reverse();
      reaches.ofEnd = MarkZone(marked, *zoneLength, resolution);
      marked.Reverse();
    }
    const bool hasZones = (!isMoved[0] || reaches.ofStart > 0) && (!isMoved[1] || reaches.ofEnd > 0);
    if (hasZones && reaches.ofStart + reaches.ofEnd <= GetLengths(points).back()) {
      points = marked;
      return reaches;
    }
  }
  const double share = GetLengths(points).back() / (isMoved[0] && isMoved[1] ? 2 : 1);
  return {isMoved[0] ? share : 0, isMoved[1] ? share : 0};
}

// Moves the points less the farther they are from the moved ends.
ZEOListValZEOMathPoint MoveWithEnds(const ZEOListValZEOMathPoint& points, const ZEOMathTransformation& similarity,
                                    const Reaches& reaches) {
  const std::vector<double> lengths = GetLengths(points);
  ZEOListValZEOMathPoint moved;
  for (int i = 1; i <= points.Size(); ++i) {
    const double fromStart = lengths[i - 1], fromEnd = lengths.back() - fromStart;
    double weight = 0;
    if (fromStart < reaches.ofStart) {
      weight = 1 - fromStart / reaches.ofStart;
    } else if (fromEnd < reaches.ofEnd) {
      weight = 1 - fromEnd / reaches.ofEnd;
    }
    moved.Append(points[i] + weight * (similarity * points[i] - points[i]));
  }
  return moved;
}

}  // namespace

HRESULT ZEOQDPolyExpertToolKit::TransformAndBuildWireBodyBetweenPolyVertices(
    const ZEOListPtrZEOCell& edges, const ZEORawCollint& orientations, ZEOVertex* const vertices[2], ZEOBody*& body,
    unsigned char spread, const double* zoneLength, const ZEOMathPlane* plane, ZEOListPtrZEOCell* cells) const {
  if (cells) cells->RemoveAll();
  std::vector<ChainEdge> chain;
  if (ReadChain(edges, orientations, vertices, chain) < 0) return E_FAIL;
  ZEOListPtrZEOEdge made;
  for (const ChainEdge& link : chain) {
    made.Append(link.KeepsVertices() ? link.edge : DeformEdge(link, spread, zoneLength, plane));
  }
  return CompleteWire(chain, made, orientations, body, cells);
}

// Works in the direction of the curve, whatever the orientation of the edge.
ZEOEdge* ZEOQDPolyExpertToolKit::DeformEdge(const ChainEdge& link, bool spread, const double* zoneLength,
                                            const ZEOMathPlane* plane) const {
  short orientation = 1;
  const ZEOGeoPolyCurve& curve = *link.edge->GetPolyCurve(&orientation);
  ZEOListValZEOMathPoint points;
  curve.GetPoints(&points);
  ZEOVertex* const oldVertices[2] = {link.edge->GetStartVertex(), link.edge->GetEndVertex()};
  const ZEOMathPoint from[2] = {points[1], points.Last()};
  ZEOMathPoint to[2];
  bool isMoved[2];
  for (int i = 0; i < 2; ++i) {
    const int end = orientation == 1 ? i : 1 - i;
    isMoved[i] = link.vertices[end] != oldVertices[end];
    if (link.vertices[end]->GetPoint(to[i]) < 0) return nullptr;
  }

  ZEOMathTransformation similarity;
  const bool staysInPlace = from[0].DistanceTo(to[0]) < _Resolution && from[1].DistanceTo(to[1]) < _Resolution;
  if (!staysInPlace && ComputeTransfoMatrix(from, to, similarity, plane ? &plane->GetNormal() : nullptr) < 0) {
    ZEOKVXOutput::GetOut() << "FAIL to compute a transformation matrix."
                           << "\n";
    return nullptr;
  }

  ZEOListValZEOMathPoint moved;
  if (zoneLength || spread) {
    const Reaches reaches = FindReaches(points, isMoved, zoneLength, _Resolution);
    moved = MoveWithEnds(points, similarity, reaches);
  } else {
    for (const ZEOMathPoint& point : points) moved.Append(similarity * point);
  }
  moved[1] = to[0];
  moved.Last() = to[1];

  // Where the first or last bar stays the same, the curve keeps its tangent.
  ZEOCrvParam start, end;
  ZEOMathDirection startTangent, endTangent;
  curve.GetEndParams(start, end);
  curve.EvalTangent(start, startTangent);
  curve.EvalTangent(end, endTangent);
  const int n = points.Size();
  if (!(moved[1] == points[1] && moved[2] == points[2])) startTangent = ZEOMathDirection(moved[2] - moved[1]);
  if (!(moved[n] == points[n] && moved[n - 1] == points[n - 1])) {
    endTangent = ZEOMathDirection(moved[n] - moved[n - 1]);
  }
  ZEOGeoPolyCurve* movedCurve = CreateCurveInPlaceOf(curve, moved, startTangent, endTangent);
  return CreateEdge(*link.vertices[0], *link.vertices[1], *movedCurve, orientation);
}
