/*
 * Builds one body of straight edges from profiles that start at vertices of a guide body.
 * AppendVertexProfile only stores a profile; Run then takes them in order. For each one,
 * ComputeTangent finds a direction at the vertex, and BuildProfile uses it to set up a plane there
 * and to walk the segments, given by angle and length, in that plane. The edges of the profiles go
 * to one shared list, and the body is made from it at the end, so a failure in one profile leaves
 * the body null.
 */
#include "QDPolyBodyServices/ZEOQDPolyProfileBodyBuilder.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolyProfileBodyBuilder::ZEOQDPolyProfileBodyBuilder(const ZEOBody& guide, const ZEOMathDirection& direction,
                                                         ZEOGeoPolyFactory& factory,
                                                         ZEOSoftwareConfiguration* configuration)
    : _Guide(guide),
      _Direction(direction),
      _ToolKit(factory, configuration),
      _SquareResolution(factory.GetTolerance().SquareResolutionForLengthTest()),
      _EvalToolKit(factory.GetTolerance(), configuration) {}

void ZEOQDPolyProfileBodyBuilder::AppendVertexProfile(ZEOVertex& vertex, const double& angle, const double& length,
                                                      const ZEOMathDirection* direction) {
  AppendVertexProfile(vertex, ZEORawColldouble{angle}, ZEORawColldouble{length}, direction);
}

void ZEOQDPolyProfileBodyBuilder::AppendVertexProfile(ZEOVertex& vertex, const ZEORawColldouble& angles,
                                                      const ZEORawColldouble& lengths,
                                                      const ZEOMathDirection* direction) {
  // The profile keeps the address of the vertex, which must therefore live until Run. The
  // direction is copied, so the caller's may go away.
  _Profiles.push_back({&vertex, angles, lengths, direction ? std::optional(*direction) : std::nullopt});
}

HRESULT ZEOQDPolyProfileBodyBuilder::Run(ZEOBody*& body) {
  body = nullptr;
  if (_Profiles.empty()) return S_FALSE;
  ZEOListPtrZEOCell edges;
  for (const Profile& profile : _Profiles) {
    ZEOMathDirection tangent;
    if (ComputeTangent(profile, tangent) < 0 || BuildProfile(profile, tangent, edges) < 0) return E_FAIL;
  }
  if (edges.Size() == 0) return S_FALSE;
  body = _ToolKit.CreateBodyFromListOfCells(edges);
  return body ? S_OK : E_FAIL;
}

HRESULT ZEOQDPolyProfileBodyBuilder::ComputeTangent(const Profile& profile, ZEOMathDirection& tangent) {
  if (profile.direction) {
    // A given direction takes the place of the guide's tangents. The cross product is chosen so
    // that the second axis of the plane in BuildProfile becomes the part of this direction that is
    // perpendicular to `_Direction`.
    tangent = ZEOMathDirection(*profile.direction ^ _Direction);
    return S_OK;
  }
  ZEOListValZEOMathDirection tangents;
  if (GetTangentsOfGuide(*profile.vertex, tangents) < 0) return E_FAIL;
  return ZEOQDPolyBasicToolKit::ComputeAverageOfNormals(tangents, tangent);
}

// Gets the tangents of the edges before and after the vertex, in the direction of the wires.
HRESULT ZEOQDPolyProfileBodyBuilder::GetTangentsOfGuide(const ZEOVertex& vertex, ZEOListValZEOMathDirection& tangents) {
  for (const ZEODomain* domain : _Guide.GetDomains()) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    const int rank = wire ? wire->LocateVertex(vertex) : -1;
    if (rank < 0) continue;
    const int nbEdges = wire->GetNbEdges();
    // Vertices count from 0 and edges from 1, so vertex `rank` lies between the edges `rank` and
    // `rank + 1`. On a closed wire of 4 edges, vertex 0 has the edges 4 and 1. On an open one,
    // `before` is 0, and the loop skips it.
    const int before = rank == 0 && wire->IsClosed() ? nbEdges : rank;
    const int after = rank == nbEdges && wire->IsClosed() ? 1 : rank + 1;
    for (const auto& [edgeRank, end] : {std::pair{before, -1}, std::pair{after, 1}}) {
      if (edgeRank < 1 || edgeRank > nbEdges) continue;
      short orientation = 1;
      const ZEOEdge* edge = wire->GetEdge(edgeRank, &orientation);
      ZEOMathDirection tangent;
      // An edge that runs against the wire has its ends swapped, so the sign is turned for the
      // evaluation. Its tangent is negated below, or the two tangents could cancel out in the
      // average.
      if (_EvalToolKit.EvalTangentOnEdge(*edge, static_cast<short>(end * orientation), tangent) < 0) return E_FAIL;
      tangents.Append(orientation == -1 ? -tangent : tangent);
    }
  }
  return S_OK;
}

HRESULT ZEOQDPolyProfileBodyBuilder::BuildProfile(const Profile& profile, const ZEOMathDirection& tangent,
                                                  ZEOListPtrZEOCell& edges) {
  ZEOMathPoint origin;
  const int nbSegments = profile.angles.Size();
  if (profile.lengths.Size() < nbSegments || profile.vertex->GetPoint(origin) < 0) return E_FAIL;

  // Angle 0 points against `_Direction`, and an angle of half pi along the second axis.
  const ZEOMathPlane plane(origin, -_Direction, tangent ^ -_Direction);
  ZEOListPtrZEOVertex vertices{profile.vertex};  // segment i runs from vertex i to the next one
  ZEOListValZEOMathPoint points{origin};
  // A segment that is too short for an edge becomes part of the next one.
  const auto isLong = [&](const ZEOMathPoint& end) { return points.Last().SquareDistanceTo(end) >= _SquareResolution; };
  const auto append = [&](ZEOVertex* end) {
    ZEOVertex* const ends[2] = {vertices.Last(), end};
    ZEOEdge* edge = _ToolKit.BuildLinearEdgeBetweenPolyVertices(ends);
    if (edge) edges.Append(edge);
    return edge != nullptr;
  };
  double u = 0, v = 0;
  for (int i = 1; i <= nbSegments; ++i) {
    u += profile.lengths[i] * std::cos(profile.angles[i]);
    v += profile.lengths[i] * std::sin(profile.angles[i]);
    ZEOMathPoint point;
    plane.EvalPoint(u, v, point);
    // `u` and `v` also grow over short segments. With a resolution of 0.001 and two segments of
    // 0.0006 in a line, the first makes no vertex, but the second ends 0.0012 from the origin and
    // does.
    const bool isNew = isLong(point);
    ZEOVertex* end = isNew ? _ToolKit.BuildPolyVertexInSpace(point) : vertices.Last();
    if (isNew && !append(end)) return E_FAIL;
    // A short segment repeats the last vertex and point, so both lists keep one entry per segment
    // and `_ClosingRank` stays valid as an index.
    vertices.Append(end);
    points.Append(isNew ? point : points.Last());
  }
  // The closing edge goes from the last vertex to the start of segment `_ClosingRank`. The last
  // segment is excluded, because the edge would run back over it.
  const bool closes = _ClosingRank > 0 && _ClosingRank < nbSegments && isLong(points[_ClosingRank]);
  return !closes || append(vertices[_ClosingRank]) ? S_OK : E_FAIL;
}
