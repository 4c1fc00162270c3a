/*
 * Puts the cuts of border edges into the mesh of a face and builds a new face on it. AddChain
 * walks along an edge and its pieces together, inserts mesh vertices where a piece ends within a
 * bar, and notes them by triangle. Run then replaces the noted triangles, creates the surface and
 * adds the loops with the pieces in place of the cut edges. All chains must be added before Run,
 * because a triangle is replaced once, with the new vertices of all its bars. After a failed
 * AddChain the object is of no more use, since vertices may already have been inserted.
 */
#include "ZEOQDPolyDiscoFaceBoundary.h"

#include <algorithm>
#include <span>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathArea.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyDeltaMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Returns the edge's line on the face, or null. `orientation` is that of the line relative to the edge.
const ZEOIPolySurfaceVertexLine* GetLineOnFace(const ZEOEdge& edge, const ZEOFace& face, short inLoop,
                                               short& orientation) {
  const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(edge.GetCurveOnFace(face, inLoop, &orientation));
  return curve ? curve->GetVertexLine() : nullptr;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// The border

HRESULT ZEOQDPolyDiscoFaceBoundary::AddChain(ZEOEdge& edge, const ZEOListPtrZEOEdge& pieces) {
  short orientation = 1;
  const ZEOIPolySurfaceVertexLine* line = GetLineOnFace(edge, _Face, ZEOOrientationUnknown, orientation);
  if (!line) return E_FAIL;
  const int nbVertices = line->GetNbVertices();
  ZEORawCollint left, right;
  line->GetTriangles(&left, &right);
  // Positions run along the edge from 1, ranks along the line. On an opposite line of 5 vertices,
  // position 2 has rank 4.
  const auto getRank = [&](int position) { return orientation == 1 ? position : nbVertices + 1 - position; };
  const auto getVertex = [&](int position) { return line->GetVertexId(getRank(position)); };

  // A piece has the points of the edge that lie between its ends. Its end is also a point of the edge, or lies in the
  // bar before the next one.
  Chain chain{pieces, {getVertex(1)}};
  // Same order as the positions, so `points[position]` is the place of `getVertex(position)`.
  const ZEOListValZEOMathPoint points = edge.GetPolyPoints();
  const double tolerance = _Factory.GetTolerance().LargeEpsgForLengthTest();
  // Vertices inserted between `position` and `position + 1` that aren't yet assigned to a
  // triangle.
  std::vector<int> inBar;
  // The last vertex of the old line that the walk has reached.
  int position = 1;
  // Assigns the collected vertices to the triangle at the current bar. It uses `position`, so it
  // must be called before the walk moves on.
  const auto closeBar = [&] {
    if (inBar.empty()) return S_OK;
    // A bar has the lower rank of its two ends. On the opposite line of 5 vertices, positions 2
    // and 3 have ranks 4 and 3, which gives bar 3.
    const int bar = std::min(getRank(position), getRank(position + 1));
    // The edge is on the border of the mesh, so a triangle is expected on one side only.
    const int triangle = left[bar] > 0 ? left[bar] : right[bar];
    const HRESULT code = AddPointsOnTriangleBar(inBar, triangle, getVertex(position), getVertex(position + 1));
    inBar.clear();
    return code;
  };
  // Example: an edge P1 P2 P3 P4 is cut at X between P2 and P3. The first piece passes P2, and X
  // is inserted. The inner point P3 of the second piece closes the bar P2 P3 with X on it, and its
  // end P4 brings `position` to 4. The chain is P1 P2 X P3 P4.
  for (int k = 1; k <= pieces.Size(); ++k) {
    const ZEOListValZEOMathPoint ofPiece = pieces[k]->GetPolyPoints();
    const int nbInner = ofPiece.Size() - 2;
    // Rejects a piece without two ends. The old line must also have a vertex left after the inner
    // points, which makes `position + 1` valid below.
    if (nbInner < 0 || position + nbInner >= nbVertices) return E_FAIL;
    // An inner point means that the piece leaves the bar.
    if (nbInner > 0 && closeBar() < 0) return E_FAIL;
    for (int i = 0; i < nbInner; ++i) chain.vertices.push_back(getVertex(++position));
    const ZEOMathPoint& end = ofPiece[ofPiece.Size()];
    // The last piece must end where the edge ends, so its distance isn't tested.
    if (k == pieces.Size() || end.DistanceTo(points[position + 1]) <= 2 * tolerance) {
      if (closeBar() < 0) return E_FAIL;
      chain.vertices.push_back(getVertex(++position));
      continue;
    }
    // With several cuts in one bar, each is placed between the old ends of the bar and not between
    // its neighbours.
    const int inserted = InsertVertexOnBar(end, getVertex(position), getVertex(position + 1));
    inBar.push_back(inserted);
    chain.vertices.push_back(inserted);
  }
  // The pieces stopped short of the end of the edge.
  if (position != nbVertices) return E_FAIL;
  _Chains[&edge] = std::move(chain);
  return S_OK;
}

int ZEOQDPolyDiscoFaceBoundary::InsertVertexOnBar(const ZEOMathPoint& position, int a, int b) {
  // Created at the first insertion. Run takes its presence as the sign that a new surface is
  // needed.
  if (!_Mesh) _Mesh.Reset(ZEOPolyDeltaMeshRemove::New(_Face.GetPolySurface()->GetMesh(), 0, 7));
  ZEOMathPoint start, end;
  _Mesh->GetVertexPosition(a, start);
  _Mesh->GetVertexPosition(b, end);
  const double length = start.DistanceTo(end);
  // Kept between 0 and 1, and 0 for a bar without length to avoid a division by zero. At 2.5 on a
  // bar of length 10 it is 0.25, so the values of `a` count for three quarters.
  const double ratio = length > 0 ? std::min(start.DistanceTo(position) / length, 1.0) : 0;
  const int vertex = _Mesh->AddVertex(position);
  ZEOMathVector normals[2];
  // Set only if both ends have a normal. The same holds for (u, v) below.
  if (_Mesh->GetVertexNormal(a, normals[0]) == S_OK && _Mesh->GetVertexNormal(b, normals[1]) == S_OK) {
    _Mesh->SetVertexNormal(vertex, ZEOMathDirection((1 - ratio) * normals[0] + ratio * normals[1]));
  }
  double u[2], v[2];
  if (_Mesh->GetVertexUV(a, u[0], v[0]) == S_OK && _Mesh->GetVertexUV(b, u[1], v[1]) == S_OK) {
    _Mesh->SetVertexUV(vertex, (1 - ratio) * u[0] + ratio * u[1], (1 - ratio) * v[0] + ratio * v[1]);
  }
  return vertex;
}

HRESULT ZEOQDPolyDiscoFaceBoundary::AddPointsOnTriangleBar(const std::vector<int>& points, int triangle, int a, int b) {
  // A triangle in a corner of the face can have two or three bars on the border. Their calls share
  // this entry.
  CutTriangle& cut = _CutTriangles[triangle];
  if (_Mesh->GetTriangle(triangle, cut.corners.data()) < 0) return E_FAIL;
  for (int k = 0; k < 3; ++k) {
    const int from = cut.corners[k], to = cut.corners[(k + 1) % 3];
    if (from == a && to == b) cut.onBar[k] = points;
    // The triangle passes this bar against the edge, so the points are turned round to follow the
    // corners.
    if (from == b && to == a) cut.onBar[k].assign(points.rbegin(), points.rend());
    if ((from == a && to == b) || (from == b && to == a)) return S_OK;
  }
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// The mesh

// Replaces the triangles that have new vertices on their bars. If only one bar has any, all new triangles meet in the
// opposite corner.
HRESULT ZEOQDPolyDiscoFaceBoundary::Retriangulate() {
  for (const auto& [triangle, cut] : _CutTriangles) {
    _Mesh->RemoveParentTriangle(triangle);
    const auto nbCutBars = std::ranges::count_if(cut.onBar, [](const auto& points) { return !points.empty(); });
    // Starts at a corner before a bar with new vertices, so that the fan stands on that bar.
    int first = 0;
    while (cut.onBar[first].empty()) ++first;
    // The search for `first` ends, as AddChain doesn't assign empty lists.
    std::vector<int> outline;
    // With corners A, B, C and new vertices X, Y between B and C, this starts at B and gives B X Y
    // C A.
    for (int k = first; k < first + 3; ++k) {
      outline.push_back(cut.corners[k % 3]);
      outline.insert(outline.end(), cut.onBar[k % 3].begin(), cut.onBar[k % 3].end());
    }
    // Each corner touches two bars, so with two of them cut, a fan from a corner would have flat
    // triangles along one.
    if (nbCutBars > 1) {
      if (TriangulateOutline(outline) < 0) return E_FAIL;
      continue;
    }
    // For B X Y C A the fan is (B, X, A), (X, Y, A) and (Y, C, A).
    for (std::size_t k = 0; k + 2 < outline.size(); ++k) {
      if (_Mesh->AddTriangle(outline[k], outline[k + 1], outline.back()) <= 0) return E_FAIL;
    }
  }
  return S_OK;
}

// Triangulates in the plane of the old triangle.
HRESULT ZEOQDPolyDiscoFaceBoundary::TriangulateOutline(const std::vector<int>& outline) {
  std::vector<ZEOMathPoint> points(outline.size());
  for (std::size_t k = 0; k < outline.size(); ++k) _Mesh->GetVertexPosition(outline[k], points[k]);
  // The normal comes from the area of the whole outline. The first three points wouldn't do,
  // because the outline starts with a cut bar and they lie on one line.
  const ZEOMathPlane plane(points[0], ZEOMathDirection(ZEOMathGetArea(points)));
  ZEOPolyOutline2D flat;
  const int size = static_cast<int>(outline.size());
  for (int k = 0; k < size; ++k) {
    flat.places.push_back(plane.Project(points[k]));
    flat.bars.push_back({k, (k + 1) % size, true});
  }
  std::vector<std::array<int, 3>> triangles;
  if (!ZEOPolyTriangulateOutline(flat, triangles)) return E_FAIL;
  for (const auto& [a, b, c] : triangles) {
    // The triangulation counts within the outline, so its numbers are turned back into mesh
    // vertices.
    if (_Mesh->AddTriangle(outline[a], outline[b], outline[c]) <= 0) return E_FAIL;
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The face

ZEOFace* ZEOQDPolyDiscoFaceBoundary::Run() {
  short onSurface = 1, onReference = 0;
  ZEOGeoPolySurface* former = _Face.GetPolySurface(&onSurface);
  ZEOGeoPolySurface* surface = former;
  // If all cuts fell on existing vertices, the mesh is unchanged and the new face shares the
  // former surface.
  if (_Mesh) {
    if (Retriangulate() < 0) return nullptr;
    ZEOSurface* reference = former->GetReferenceSurface(&onReference);
    surface = _Factory.CreateSurface(*ZEORef(ZEOPolyDeltaMeshConst::New(*_Mesh)), reference, onReference);
  }
  ZEOFace* face = _Factory.CreateFace();
  face->SetGeometry(surface, onSurface);
  for (const auto& [domain, location] : _Face.GetLocatedDomains()) {
    if (domain->GetDimension() == 0) {
      auto* vertex = static_cast<ZEOVertex*>(domain->GetCell(1));
      ZEOMathPoint point;
      vertex->GetPoint(point);
      ZEOVertexInFace* copy = _Factory.CreateVertexInFace();
      // The vertex in the face is located again by its point, as its old place refers to the
      // former surface.
      face->AddVertex(*vertex, *copy, _ToolKit.CreatePolyPointOnSurface(*surface, point));
      face->AddDomain(*copy, location);
      continue;
    }
    ZEOLoop* loop = _Factory.CreateLoop();
    for (const auto& [edge, inLoop] : domain->GetOrientedCells<ZEOEdge>()) {
      if (AddEdge(*face, *loop, *edge, inLoop, *former, *surface) == S_OK) continue;
      _Factory.Remove(face);
      return nullptr;
    }
    face->AddDomain(*loop, location);
  }
  return face;
}

// Adds the edge itself, or its pieces if it was cut.
HRESULT ZEOQDPolyDiscoFaceBoundary::AddEdge(ZEOFace& face, ZEOLoop& loop, ZEOEdge& edge, short inLoop,
                                            const ZEOGeoPolySurface& former, ZEOGeoPolySurface& surface) const {
  const auto add = [&](ZEOEdge& border, std::span<const int> vertices) {
    const ZEORef line(ZEOPolySurfaceVertexLine::NewThrough(surface.GetMesh(), vertices));
    return face.AddEdge(border, inLoop, loop, _Factory.CreateCurveOnSurface(*line, surface));
  };
  const auto found = _Chains.find(&edge);
  if (found == _Chains.end()) {
    // Nothing changed for this edge, so its curve can be used again.
    if (&former == &surface) return face.AddEdge(edge, inLoop, loop, edge.GetCurveOnFace(_Face, inLoop));
    short orientation = 1;
    const ZEOIPolySurfaceVertexLine* line = GetLineOnFace(edge, _Face, inLoop, orientation);
    std::vector<int> vertices;
    // Inserting vertices left the old ones their numbers, so these still fit the new mesh.
    for (int rank = 1; line && rank <= line->GetNbVertices(); ++rank) vertices.push_back(line->GetVertexId(rank));
    return line ? add(edge, vertices) : E_FAIL;
  }
  const auto& [pieces, vertices] = found->second;
  // Index of the first vertex of each piece in the chain. Neighbours share a vertex, hence the -1:
  // two pieces of 3 points give 0, 2, 4, and each then takes 3 of the 5 vertices.
  std::vector<std::size_t> starts{0};
  for (const ZEOEdge* piece : pieces) starts.push_back(starts.back() + piece->GetPolyCurve()->GetNbPoints() - 1);
  for (int k = 0; k < pieces.Size(); ++k) {
    // A loop against the edge needs the last piece first. The vertices within a piece keep the
    // direction of the piece.
    const int piece = inLoop == -1 ? pieces.Size() - 1 - k : k;
    const std::size_t count = starts[piece + 1] - starts[piece] + 1;
    if (add(*pieces[piece + 1], std::span(vertices).subspan(starts[piece], count)) < 0) return E_FAIL;
  }
  return S_OK;
}
