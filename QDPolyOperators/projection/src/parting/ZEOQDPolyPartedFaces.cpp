/*
 * Divides the faces of a body where they turn from one side of a viewing direction or viewpoint to
 * the other, and describes the result as parts, loops and pieces of edges. PartitionFace
 * subdivides the mesh of one face, maps its vertices and bars to the edges of the body, creates
 * the new edges and notes where old edges have to be cut. Finish then cuts the edges and follows
 * the borders of the parts to find their loops, signs and sides. It has to wait until the last
 * face is partitioned, since each face at an edge may add cuts to it. CreateEdges needs the pieces
 * that Finish makes.
 */
#include "ZEOQDPolyPartedFaces.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <map>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyFaceSubdividor.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySilhouettePartition.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

// Cosine up to which a triangle counts as seen edge-on.
constexpr double PartitionThreshold = 0.0001;

ZEOMathPoint GetPosition(const ZEOIPolyMesh& mesh, int vertex) {
  ZEOMathPoint position;
  mesh.GetVertexPosition(vertex, position);
  return position;
}

// Identifies a vertex, a bar or a triangle of a mesh.
std::array<int, 3> GetElement(int a, int b = 0, int c = 0) {
  // Unused places stay 0 and sort to the front, so the order of the arguments doesn't matter.
  // Vertex 7 gives {0, 0, 7}, and the bar from 9 to 4 gives {0, 4, 9}.
  std::array<int, 3> vertices = {a, b, c};
  std::ranges::sort(vertices);
  return vertices;
}
std::array<int, 3> GetElement(const ZEOPolyMeshPointDef& place) {
  return GetElement(place.GetVertexId(0), place.GetVertexId(1), place.GetVertexId(2));
}

// Couples the curves of a new edge and of its support, which have the same direction. By default, points at equal
// fractions of the lengths correspond.
ZEOGeometry* Couple(ZEOGeoPolyFactory& factory, ZEOGeoPolyCurve& curve, ZEOGeoPolyCurve& onSupport) {
  // The lists stay empty for the default coupling. Otherwise they pair the points one by one,
  // which works because the callers make both curves from the same points.
  ZEOListValZEOCrvParam params, paramsOnSupport;
  if (ZEOQDPolyVariables::PolyPartingLineForceExplicitMapping == 1) {
    curve.GetPoints(nullptr, &params);
    onSupport.GetPoints(nullptr, &paramsOnSupport);
  }
  return factory.CreateCouplingCurve(curve, onSupport, 1, params, paramsOnSupport);
}

}  // namespace

// Returns the vertices in the direction of the edge, whatever the orientation. The orientation
// selects the curve, which matters for a seam, where the edge has two on the same face. The result
// is empty if there is no polyhedral curve on the face.
std::vector<int> ZEOQDPolyGetMeshVerticesOnFace(const ZEOEdge& edge, const ZEOFace& face, short orientation) {
  short curveOnEdge = 1;
  const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(edge.GetCurveOnFace(face, orientation, &curveOnEdge));
  const ZEOIPolySurfaceVertexLine* line = curve ? curve->GetVertexLine() : nullptr;
  std::vector<int> vertices;
  for (int rank = 1; line && rank <= line->GetNbVertices(); ++rank) vertices.push_back(line->GetVertexId(rank));
  if (curveOnEdge == -1) std::ranges::reverse(vertices);
  return vertices;
}

ZEOQDPolyPartedFaces::ZEOQDPolyPartedFaces(ZEOGeoPolyFactory& factory, const ZEOQDPolyBasicToolKit& toolKit,
                                           const ZEOBody& body, const Options& options,
                                           ZEOQDPolyWorkingObjects& working)
    : _factory(factory), _toolKit(toolKit), _options(options), _working(working), _edges(body.GetCells(1)) {
  // The list of cells counts from 1, the numbers of edges from 0. The map holds the number plus
  // one, so 0 doesn't stand for an edge.
  for (int edge = 0; edge < _edges.Size(); ++edge) _numberOf[*_edges[edge + 1]] = edge + 1;
  _nbFacesAt.resize(_edges.Size());
  // An edge whose line is never read keeps one point. Its single piece then goes from 1 to 1,
  // which does no harm, as only edges with a line can be cut.
  _nbPoints.resize(_edges.Size(), 1);
}

// ---------------------------------------------------------------------------------------------------------------------
// Faces

HRESULT ZEOQDPolyPartedFaces::PartitionFace(ZEOFace& face, short orientation) {
  short onSurface = 1;
  const ZEOGeoPolySurface* surface = face.GetPolySurface(&onSurface);
  ZEOIPolyMesh* mesh = surface ? surface->GetMesh() : nullptr;
  if (!mesh) return E_FAIL;
  ZEOPolySilhouettePartition partition(*mesh, _options.reference, _options.conical, PartitionThreshold);
  ZEOPolyFaceSubdividor subdividor(*mesh, partition);
  // The face is recorded before it is subdivided, because the border refers to it by its position.
  // It has no parts yet, and a uniform face stays that way, which marks it as kept.
  _faces.push_back({&face, orientation, onSurface, static_cast<short>(subdividor.GetFirstValue()), {}});
  if (subdividor.IsUniform()) {
    // Triangles that are each seen edge-on may still add up to a visible face, so a value of 0 is
    // checked again for the whole.
    if (_faces.back().value == 0) _faces.back().value = GetValueOfWhole(mesh->GetView());
    return S_OK;
  }

  Border& border = _borders.emplace_back();
  border.face = static_cast<int>(_faces.size()) - 1;
  // This has to come before the subdivision, which gets the mesh vertices that already have a
  // place on an edge or at a vertex.
  BuildFaceBorderMaps(border);
  std::vector<int> borderVertices;
  for (ZEOMapOfIntToInt::Iterator place(border.placeAt); !place.End(); ++place)
    borderVertices.push_back(place.GetKey());
  if (subdividor.Run(borderVertices) < 0) return E_FAIL;
  for (ZEOPolyFaceSubdividor::Part& part : subdividor.GetParts()) {
    // The value is relative to the mesh. Both factors turn it into the sign in the body: 1 on a
    // face opposite to its surface, with orientation 1, gives -1. Finish multiplies by the same
    // factors again to get the value back.
    const short sign = static_cast<short>(part.value * onSurface * orientation);
    _faces.back().parts.push_back({sign, std::move(part.loops)});
  }
  // Without meshes for the parts, inner edges and lone vertices can't be assigned. Finish leaves
  // them out under the same condition.
  if (!_options.isForWires) {
    std::vector<std::vector<int>> triangles = subdividor.CollectTriangles();
    for (std::size_t k = 0; k < triangles.size(); ++k) {
      _faces.back().parts[k].mesh = ZEORef(ZEOPolySubMesh::New(*mesh, std::move(triangles[k])));
    }
  }
  // The ends have to be counted for the whole face before the first chain is divided. A closed
  // chain counts its start twice, so only a number above 2 shows that another chain ends there.
  for (const ZEORawCollint& chain : subdividor.GetSplitEdges()) {
    for (const int end : {chain[1], chain[chain.Size()]}) border.nbChainEnds.Set(end, border.nbChainEnds.Get(end) + 1);
  }
  for (const ZEORawCollint& edge : subdividor.GetSplitEdges()) {
    for (const ZEORawCollint& chain : DivideAtInnerCells(border, edge)) CreateSplitEdges(border, chain);
  }
  return S_OK;
}

// A face may be so long that it appears wider than the resolution, although each of its triangles counts as seen
// edge-on.
short ZEOQDPolyPartedFaces::GetValueOfWhole(const ZEOPolyMeshView& mesh) const {
  const ZEOMathPoint& place = mesh.position[mesh.GetVertices(mesh.GetTriangleId(0))[0]];
  // In a conical view the reference is the position of the viewer, otherwise it is the direction
  // itself.
  const ZEOMathVector way = _options.conical ? _options.reference - ZEOMathVector(place) : _options.reference;
  const double resolution = _factory.GetTolerance().GetResolution();
  if (way.Norm() <= resolution) return 0;  // the viewer stands there
  double reach = 0;
  for (int k = 0; k < mesh.count; ++k) {
    for (const int corner : mesh.GetVertices(mesh.GetTriangleId(k))) {
      reach = std::max(reach, place.SquareDistanceTo(mesh.position[corner]));
    }
  }
  // Seen from the viewer, such a face is at most about its length times the threshold wide. With a
  // resolution of 0.001, a reach of 5 gives 0.0005, which is just half the resolution, so the face
  // keeps the value 0.
  if (std::sqrt(reach) * PartitionThreshold <= resolution / 2) return 0;  // too short in any direction
  // One direction is used for the whole face, also in a conical view, where it is taken at
  // `place`.
  const ZEOMathDirection toViewer(way);
  double area = 0, length = 0;
  for (int k = 0; k < mesh.count; ++k) {
    ZEOMathVector sides[3];
    const std::array<int, 3> corners = mesh.GetVertices(mesh.GetTriangleId(k));
    for (int i = 0; i < 3; ++i) {
      sides[i] = mesh.position[corners[i]] - place;
      // The cross product with the unit direction gives the distance from the line of sight
      // through `place`, so the maximum is the length of the face as it is seen.
      length = std::max(length, (sides[i] ^ toViewer).Norm());
    }
    // The areas are signed, so triangles that face opposite ways cancel out.
    area += ((sides[1] - sides[0]) ^ (sides[2] - sides[0])) * toViewer / 2;
  }
  // Area divided by length is the mean width as seen. The product avoids a division by 0 for a
  // face without length. With a resolution of 0.001, a length of 1000 and an area of 2, the limit
  // is 1, so the face gets the value 1.
  if (std::abs(area) <= resolution * length) return 0;
  return area > 0 ? 1 : -1;
}

void ZEOQDPolyPartedFaces::AddBar(Border& border, int from, int to, const Bar& bar) const {
  // The key is directed. The bar from 3 to 5 and the one from 5 to 3 are different entries,
  // because the parts on its two sides pass it in opposite directions.
  border.barFrom.Insert(from, to, static_cast<int>(border.bars.size()));
  border.bars.push_back(bar);
}

// Enters what is known about the border before the face is divided: directed bars for the loops of
// the parts, and places for the ends of new edges. Edges inside the face are kept apart from the
// border, because they only bound a part where a chain follows them.
void ZEOQDPolyPartedFaces::BuildFaceBorderMaps(Border& border) {
  const Face& parted = _faces[border.face];
  for (const auto& [domain, location] : parted.face->GetLocatedDomains()) {
    if (domain->GetDimension() == 0) {
      AddLoneVertices(border, *parted.face, *domain);
      continue;
    }
    const auto edges = domain->GetOrientedCells<ZEOEdge>();
    ZEOMapOfPtrToInt nbPasses;
    for (const auto& [edge, orientation] : edges) nbPasses.Set(edge, nbPasses.Get(edge) + 1);
    for (const auto& [edge, orientation] : edges) {
      // Some bodies have an edge inside a face as a border there and back. A seam uses other vertices on its way back.
      const bool isSlit = nbPasses.Get(edge) == 2 && ZEOQDPolyGetMeshVerticesOnFace(*edge, *parted.face, 1) ==
                                                         ZEOQDPolyGetMeshVerticesOnFace(*edge, *parted.face, -1);
      // AddInnerEdge enters both directions, so the way back would only repeat them.
      if (isSlit && orientation == -1) continue;
      if (isSlit || location == ZEOLocationInside) {
        AddInnerEdge(border, *edge, orientation);
        continue;
      }
      const std::vector<int> line = ZEOQDPolyGetMeshVerticesOnFace(*edge, *parted.face, orientation);
      const int number = GetNumber(*edge), nbPoints = static_cast<int>(line.size());
      const short direction = orientation * parted.onSurface;
      for (int rank = 1; rank < nbPoints; ++rank) {
        const int from = line[rank - 1], to = line[rank];
        AddBar(border, direction == 1 ? from : to, direction == 1 ? to : from, {false, number, rank, direction});
      }
      AddPlaces(border, *edge, number, line);
    }
  }
}

void ZEOQDPolyPartedFaces::AddPlaces(Border& border, const ZEOEdge& edge, int number, const std::vector<int>& line) {
  const auto add = [&border](int meshVertex, const Place& place) {
    border.placeAt.Set(meshVertex, static_cast<int>(border.places.size()));
    border.places.push_back(place);
  };
  // Points between the ends only get a place if the mesh vertex has none yet, while the ends below
  // replace what is there. A mesh vertex at a vertex of the body therefore leads to that vertex,
  // in whatever order the edges come.
  for (int rank = 2; rank < std::ssize(line); ++rank) {
    if (!border.placeAt.Contains(line[rank - 1])) add(line[rank - 1], {nullptr, number, rank});
  }
  if (line.empty()) return;
  _nbPoints[number] = static_cast<int>(line.size());
  add(line.front(), {edge.GetStartVertex()});
  add(line.back(), {edge.GetEndVertex()});
}

void ZEOQDPolyPartedFaces::AddInnerEdge(Border& border, const ZEOEdge& edge, short orientation) {
  const std::vector<int> line = ZEOQDPolyGetMeshVerticesOnFace(edge, *_faces[border.face].face, orientation);
  const int number = GetNumber(edge);
  for (int rank = 1; rank < std::ssize(line); ++rank) {
    for (const short direction : {1, -1}) {
      // Direction 1 goes from the first to the second of these, direction -1 back.
      const int ends[] = {line[rank - 1], line[rank]};
      border.innerBarFrom.Insert(ends[direction == -1], ends[direction == 1],
                                 static_cast<int>(border.innerBars.size()));
      border.innerBars.push_back({false, number, rank, direction});
    }
  }
  AddPlaces(border, edge, number, line);
  // The line is kept, because AssignInnerEdges needs the mesh vertices of each piece after the
  // cuts are known.
  border.innerEdges.push_back({number, line});
}

void ZEOQDPolyPartedFaces::AddLoneVertices(Border& border, const ZEOFace& face, const ZEODomain& domain) {
  for (ZEOVertex* vertex : domain.GetOrientedCells<ZEOVertex>()) {
    const auto* point = ZEOKVXCast<ZEOGeoPolyPointOnSurface>(vertex->GetPointOnFace(face));
    // A vertex without a polyhedral point on this face can't be located in the mesh and is left
    // out.
    if (!point) continue;
    const ZEOPolyMeshPointDef place = point->GetParam().GetMeshPoint();
    border.loneVertices.push_back({vertex, place});
    if (place.GetType() != 1) continue;  // new edges only end at vertices of the mesh
    border.placeAt.Set(place.GetVertexId(0), static_cast<int>(border.places.size()));
    border.places.push_back({vertex});
  }
}

// Divides a chain where it meets lone vertices or inner edges, and where it begins or ceases to follow an inner edge. A
// closed chain begins at such a point, if there is one, and is then also divided where it meets other chains.
std::vector<ZEORawCollint> ZEOQDPolyPartedFaces::DivideAtInnerCells(const Border& border,
                                                                    const ZEORawCollint& chain) const {
  if (border.innerEdges.empty() && border.loneVertices.empty()) return {chain};
  const int nbBars = chain.Size() - 1;
  const bool isClosed = chain[1] == chain[chain.Size()];
  const auto getInnerEdge = [&](int bar) {
    int position = 0;
    // Gives the number of the inner edge that this bar of the chain follows, or -1 if it follows
    // none.
    return border.innerBarFrom.Locate(chain[bar], chain[bar + 1], position) ? border.innerBars[position].edge : -1;
  };
  const auto isKnot = [&](int bar) {  // at the start of the bar
    const int before = getInnerEdge(bar == 1 ? nbBars : bar - 1), behind = getInnerEdge(bar);
    if (border.nbChainEnds.Get(chain[bar]) > 2) return true;
    // A place only divides the chain if the inner edge changes there or there is none on either
    // side. Following edge 4 before and behind gives no knot, going from edge 4 to none does, and
    // so does just touching a lone vertex.
    return border.placeAt.Contains(chain[bar]) && (before != behind || before == -1);
  };
  // An open chain has to keep its start, so only a closed one looks for a better one. If it has no
  // knot, it stays whole.
  int first = 1;
  while (isClosed && first <= nbBars && !isKnot(first)) ++first;
  if (first > nbBars) return {chain};
  std::vector<ZEORawCollint> parts;
  for (int k = 0; k < nbBars; ++k) {
    // Goes round a closed chain from the first knot. With 5 bars and first knot 4, the bars are 4,
    // 5, 1, 2, 3.
    const int bar = (first - 1 + k) % nbBars + 1;
    // The vertex at a knot ends one part and begins the next, so it is in both.
    if (k == 0 || isKnot(bar)) parts.push_back({chain[bar]});
    parts.back().Append(chain[bar + 1]);
  }
  return parts;
}

// A closed chain becomes two edges, because a single one would have the same vertex at both ends.
void ZEOQDPolyPartedFaces::CreateSplitEdges(Border& border, const ZEORawCollint& chain) {
  int position = 0;
  // The first bar decides for the whole chain, because DivideAtInnerCells has divided it where it
  // begins or ceases to follow an inner edge. No new edge is created on top of the existing one.
  if (border.innerBarFrom.Locate(chain[1], chain[2], position)) {
    // Called for its effect: if an end lies within the inner edge, that edge gets a cut there.
    // Without it, a piece could lie partly between two parts and partly inside one.
    for (const int end : {chain[1], chain[chain.Size()]}) GetVertexAt(border, end);
    for (int k = 1; k < chain.Size(); ++k) {
      for (const auto& [from, to] : {std::pair(chain[k], chain[k + 1]), std::pair(chain[k + 1], chain[k])}) {
        // The inner bars now also bound parts, so they are entered among the border bars in both
        // directions, still with their old edge and rank.
        if (border.innerBarFrom.Locate(from, to, position)) AddBar(border, from, to, border.innerBars[position]);
      }
    }
    return;
  }
  const bool isClosed = chain[1] == chain[chain.Size()];
  // The chain 1, 2, 3, 4, 1 has 5 entries, so the middle is its third. The edges become 1, 2, 3
  // and 3, 4, 1, which share both ends.
  const int* middle = isClosed ? chain.begin() + (chain.Size() + 1) / 2 - 1 : chain.begin();
  if (isClosed) AddNewEdge(border, {chain.begin(), middle + 1});
  AddNewEdge(border, {middle, chain.end()});
}

void ZEOQDPolyPartedFaces::AddNewEdge(Border& border, const std::vector<int>& vertices) {
  ZEOFace& face = *_faces[border.face].face;
  ZEOGeoPolySurface& surface = *face.GetPolySurface();
  ZEOIPolyMesh& mesh = *surface.GetMesh();
  ZEOListValZEOMathPoint points;
  for (const int vertex : vertices) points.Append(GetPosition(mesh, vertex));
  ZEOGeoPolyCurve* curve = _factory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(points)));
  // Chains that end at the same mesh vertex get the same vertex here, which joins their edges.
  ZEOVertex &start = GetVertexAt(border, vertices.front()), &end = GetVertexAt(border, vertices.back());
  ZEOEdge* edge = _working.Add(_toolKit.CreateEdge(start, end, *curve, 1));
  _sourceOf.Set(edge, &face);
  if (_options.linksToInput) {
    const ZEORef line(ZEOPolySurfaceVertexLine::NewThrough(&mesh, vertices));
    // The edge lies on the old face by a curve through the same mesh vertices, so both curves have
    // the same points.
    edge->SetLyingOn(face, Couple(_factory, *curve, *_factory.CreateCurveOnSurface(*line, surface)));
  }

  const int number = static_cast<int>(_newEdges.size()), nbBars = static_cast<int>(vertices.size()) - 1;
  _newEdges.push_back({edge, &face, nbBars});
  // A new edge has a part on each side, and they pass it in opposite directions, so each bar is
  // entered both ways.
  for (int rank = 1; rank <= nbBars; ++rank) {
    AddBar(border, vertices[rank - 1], vertices[rank], {true, number, rank, 1});
    AddBar(border, vertices[rank], vertices[rank - 1], {true, number, rank, -1});
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Vertices and edges

// Returns the vertex at which a new edge ends. If it lies inside an edge of the body, that edge will be cut there.
ZEOVertex& ZEOQDPolyPartedFaces::GetVertexAt(Border& border, int meshVertex) {
  ZEOFace& face = *_faces[border.face].face;
  ZEOGeoPolySurface& surface = *face.GetPolySurface();
  int position = 0;
  if (!border.placeAt.Locate(meshVertex, position)) {
    const ZEORef point(ZEOPolyMeshVertex::New(surface.GetMesh(), meshVertex));
    ZEOVertex& inside = CreateVertex(GetPosition(*surface.GetMesh(), meshVertex), face,
                                     _options.linksToInput ? _factory.CreatePointOnSurface(*point, surface) : nullptr);
    // Recorded for later chains that end here. Without the entry, each of them would create a
    // vertex of its own at the same position.
    border.placeAt.Insert(meshVertex, static_cast<int>(border.places.size()));
    border.places.push_back({&inside});
    return inside;
  }
  const auto [vertex, number, rank] = border.places[position];
  // A vertex with a source was created for the result and can be used directly. One from the input
  // is copied if the options ask for it.
  if (vertex) return GetSource(*vertex) ? *vertex : GetCopy(*vertex);

  // Cuts are found by edge and rank, not by mesh vertex, because the face on the other side has
  // its own mesh. The rank counts along the edge on both faces, so they get the same vertex.
  auto* cut = static_cast<ZEOVertex*>(_cutAt.Get(number, rank));
  if (cut) return *cut;
  ZEOEdge& edge = GetEdge(number);
  ZEOGeometry* place = nullptr;
  if (_options.linksToInput) {
    short orientation = 1;
    ZEOGeoPolyCurve& curve = *edge.GetPolyCurve(&orientation);
    ZEOCrvParam param;
    // The rank counts along the edge, but the curve may run the other way. Of 5 points, rank 2 is
    // then point 4 of the curve.
    curve.GetPointParam(orientation == -1 ? curve.GetNbPoints() + 1 - rank : rank, param);
    place = _toolKit.CreatePolyPointOnCurve(curve, param);
  }
  cut = &CreateVertex(GetPosition(*surface.GetMesh(), meshVertex), edge, place);
  _cutAt.Insert(number, rank, cut);
  _cuts.push_back({number, rank, cut});
  return *cut;
}

ZEOVertex& ZEOQDPolyPartedFaces::CreateVertex(const ZEOMathPoint& position, ZEOCell& source, ZEOGeometry* place) {
  ZEOVertex& vertex = *_working.Add(_toolKit.BuildPolyVertexInSpace(position));
  _sourceOf.Set(&vertex, &source);
  if (_options.linksToInput) vertex.SetLyingOn(source, place);
  return vertex;
}

// Returns the vertex itself if it may be part of the result.
ZEOVertex& ZEOQDPolyPartedFaces::GetCopy(ZEOVertex& vertex) {
  if (!_options.copiesInput) return vertex;
  // Each vertex is copied only once, so that edges which met in the old vertex also meet in its
  // copy.
  if (void* known = _copyOf.Get(&vertex)) return *static_cast<ZEOVertex*>(known);
  ZEOVertex& copy = *_working.Add(_factory.CreateVertex());
  copy.SetGeometry(vertex.GetGeometry());
  if (_options.linksToInput) copy.SetLyingOn(vertex, nullptr);
  _sourceOf.Set(&copy, &vertex);
  _copyOf.Insert(&vertex, &copy);
  return copy;
}

ZEOEdge& ZEOQDPolyPartedFaces::CreateEdge(const Piece& piece) {
  ZEOEdge& source = GetEdge(piece.edge);
  short orientation = 1;
  ZEOGeoPolyCurve* curve = source.GetPolyCurve(&orientation);
  ZEOGeometry* onSource = curve;
  // An uncut edge keeps the curve and orientation of its source. A piece of a cut edge needs a
  // curve of its own, through the points from its first to its last, both included.
  if (IsCut(piece.edge)) {
    const ZEOListValZEOMathPoint all = source.GetPolyPoints();
    ZEOListValZEOMathPoint points;
    for (int rank = piece.first; rank <= piece.last; ++rank) points.Append(all[rank]);
    const ZEORef line(ZEOPolyCreatePolyLine(points));
    curve = _factory.CreateCurve(*line, curve->GetReferenceCurve());
    if (_options.linksToInput) onSource = Couple(_factory, *curve, *_factory.CreateCurve(*line));
    // The new curve was made from points in the order of the edge, so the orientation of the old
    // curve no longer applies.
    orientation = 1;
  }
  // A piece without a start or end vertex reaches the end of its source. After a single cut, the
  // first piece has no start and the second has no end.
  ZEOVertex& start = piece.start ? *piece.start : GetCopy(*source.GetStartVertex());
  ZEOVertex& end = piece.end ? *piece.end : GetCopy(*source.GetEndVertex());
  ZEOEdge& edge = *_working.Add(_toolKit.CreateEdge(start, end, *curve, orientation));
  _sourceOf.Set(&edge, &source);
  if (_options.linksToInput) edge.SetLyingOn(source, onSource);
  return edge;
}

void ZEOQDPolyPartedFaces::CreateEdges(bool copiesFreeEdges) {
  for (Piece& piece : _pieces) {
    if (IsCut(piece.edge) || (copiesFreeEdges && IsFree(piece.edge))) piece.created = &CreateEdge(piece);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Signs and sides

HRESULT ZEOQDPolyPartedFaces::Finish() {
  // The pieces have to exist first, because signs and sides are stored in them and the stretches
  // refer to them by number.
  CutEdges();
  for (const Face& face : _faces) {
    // Faces without parts have no loops to follow, so their sign goes directly to the pieces of
    // the edges around them. Edges inside such a face are left out, as they don't bound it.
    if (!face.parts.empty()) continue;
    const short value = face.value * face.onSurface;
    for (const auto& [domain, location] : face.face->GetLocatedDomains()) {
      if (location == ZEOLocationInside || domain->GetDimension() != 1) continue;
      for (const auto& [edge, orientation] : domain->GetOrientedCells()) {
        const int number = GetNumber(*edge);
        // The side depends on the value relative to the face and on the orientation of the edge in
        // it. SignStretch gets the same result from the value relative to the mesh and the
        // direction of the bars.
        const short side = value == 0 ? ZEOSideUnknown : value * orientation;
        ++_nbFacesAt[number];
        for (int k = _firstPieces[number]; k < _firstPieces[number + 1]; ++k) Sign(_pieces[k], face.GetSign(), side);
      }
    }
  }
  HRESULT result = S_OK;
  for (Border& border : _borders) {
    const Face& face = _faces[border.face];
    for (Part& part : _faces[border.face].parts) {
      // The factors turn the sign in the body back into the value relative to the mesh, which fits
      // the directions of the bars. A failure doesn't stop the other parts from being processed.
      if (ProcessSubMeshBorder(border, part, part.sign * face.onSurface * face.orientation) < 0) result = E_FAIL;
    }
    if (!_options.isForWires) {
      AssignInnerEdges(border, _faces[border.face]);
      AssignLoneVertices(border, _faces[border.face]);
    }
    Border done;  // none of its data is needed any more
    done.face = border.face;
    border = std::move(done);
  }
  return result;
}

void ZEOQDPolyPartedFaces::CutEdges() {
  // In this order, a single pass over the edges meets the cuts of each one together and from its
  // start to its end.
  std::ranges::sort(
      _cuts, [](const Cut& a, const Cut& b) { return a.edge < b.edge || (a.edge == b.edge && a.rank < b.rank); });
  _pieces.reserve(_edges.Size() + _cuts.size());
  auto cut = _cuts.begin();
  for (int number = 0; number < GetNbEdges(); ++number) {
    _firstPieces.push_back(static_cast<int>(_pieces.size()));
    Piece piece{number, 1, _nbPoints[number]};
    for (; cut != _cuts.end() && cut->edge == number; ++cut) {
      Piece before = piece;
      // The cut ends one piece and begins the next, so both contain its point. An edge with 6
      // points and a cut at 3 gives the pieces 1 to 3 and 3 to 6.
      before.last = piece.first = cut->rank;
      before.end = piece.start = cut->vertex;
      _pieces.push_back(before);
    }
    _pieces.push_back(piece);
  }
  // One more entry closes the list, so that the pieces of the last edge also end at the first
  // piece of the next.
  _firstPieces.push_back(static_cast<int>(_pieces.size()));
}

int ZEOQDPolyPartedFaces::FindPiece(int edge, int rank) const {
  const auto first = _pieces.begin() + _firstPieces[edge], end = _pieces.begin() + _firstPieces[edge + 1];
  // A bar has the rank of its first point, so a bar at a cut belongs to the piece that begins
  // there. With the pieces 1 to 3 and 3 to 6, bar 2 is in the first and bar 3 in the second. The
  // result counts among the pieces of the whole body.
  const auto behind = std::upper_bound(first, end, rank, [](int r, const Piece& piece) { return r < piece.first; });
  return static_cast<int>(behind - _pieces.begin()) - 1;
}

// Each piece lies either inside one part or between two.
void ZEOQDPolyPartedFaces::AssignInnerEdges(const Border& border, Face& face) const {
  if (border.innerEdges.empty()) return;
  // Holds a part for each directed inner bar, and null until a triangle with that side is found.
  // The two directions belong to the triangles on both sides.
  std::vector<Part*> partAt(border.innerBars.size());
  for (Part& part : face.parts) {
    const ZEOPolyMeshView view = part.mesh->GetView();
    for (int k = 0; k < view.count; ++k) {
      const std::array<int, 3> corners = view.GetVertices(view.GetTriangleId(k));
      for (int corner = 0; corner < 3; ++corner) {
        int position = 0;
        const int from = corners[corner], to = corners[(corner + 1) % 3];
        if (border.innerBarFrom.Locate(from, to, position)) partAt[position] = &part;
      }
    }
  }
  for (const Border::InnerEdge& inner : border.innerEdges) {
    for (int number = _firstPieces[inner.edge]; number < _firstPieces[inner.edge + 1]; ++number) {
      const Piece& piece = _pieces[number];
      const int from = inner.vertices[piece.first - 1], to = inner.vertices[piece.first];
      // The first bar is enough for the whole piece, because inner edges are cut where a chain
      // meets or leaves them. A piece with different parts on its sides is already in their loops
      // and isn't added again.
      Part* part = partAt[border.innerBarFrom.Get(from, to)];
      if (!part || part != partAt[border.innerBarFrom.Get(to, from)]) continue;
      part->inside.push_back(
          {false, number, 1, {inner.vertices.begin() + piece.first - 1, inner.vertices.begin() + piece.last}});
    }
  }
}

// Mesh vertices between parts are ends of new edges. A lone vertex on a bar between parts is assigned to the first
// part.
void ZEOQDPolyPartedFaces::AssignLoneVertices(const Border& border, Face& face) {
  if (border.loneVertices.empty()) return;
  constexpr int Nowhere = -1, Between = -2;
  std::map<std::array<int, 3>, int> partAt;  // by mesh vertices around the position: number of the part
  // Only the elements that hold lone vertices are entered, so the triangles below can skip the
  // rest.
  for (const LoneVertex& lone : border.loneVertices) partAt[GetElement(lone.place)] = Nowhere;
  for (int part = 0; part < std::ssize(face.parts); ++part) {
    const ZEOPolyMeshView view = face.parts[part].mesh->GetView();
    for (int k = 0; k < view.count; ++k) {
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
      for (const int corner : {a, b, c}) {
        const auto known = partAt.find(GetElement(corner));
        // Further triangles of the same part leave the number as it is, while one of another part
        // changes it to Between. That is final, as it equals neither Nowhere nor the number of a
        // part.
        if (known != partAt.end()) known->second = known->second == Nowhere || known->second == part ? part : Between;
      }
      for (const auto& element : {GetElement(a, b), GetElement(b, c), GetElement(c, a), GetElement(a, b, c)}) {
        const auto known = partAt.find(element);
        if (known != partAt.end() && known->second == Nowhere) known->second = part;
      }
    }
  }
  for (const LoneVertex& lone : border.loneVertices) {
    const int part = partAt[GetElement(lone.place)];
    // Both special values are negative, so a vertex that is between parts or wasn't found is left
    // out here.
    if (part >= 0) face.parts[part].loneVertices.push_back(lone);
  }
}

// Consecutive bars of the same piece or new edge form one stretch.
HRESULT ZEOQDPolyPartedFaces::ProcessSubMeshBorder(Border& border, Part& part, short value) {
  HRESULT result = S_OK;
  for (const std::vector<int>& chain : std::exchange(part.borders, {})) {
    const int nbBars = static_cast<int>(chain.size());
    std::vector<Stretch> loop;
    // Goes round twice, because the loop may begin inside a stretch.
    for (int k = 0, nbTaken = 0; k < 2 * nbBars && nbTaken < nbBars; ++k) {
      const int from = chain[k % nbBars], to = chain[(k + 1) % nbBars];
      int position = 0;
      if (!border.barFrom.Locate(from, to, position)) {
        nbTaken += !loop.empty();  // a bar without an edge is skipped
        continue;
      }
      const Bar& bar = border.bars[position];
      const int number = bar.isNew ? bar.edge : FindPiece(bar.edge, bar.rank);
      const int first = bar.isNew ? 1 : _pieces[number].first;
      const int last = bar.isNew ? _newEdges[number].nbBars : _pieces[number].last - 1;
      // A stretch begins at its lowest bar if it runs along the edge, and at its highest if it
      // runs against it. A piece with the points 3 to 6 has the bars 3 to 5, so it begins at 5
      // with direction -1.
      if (bar.rank == (bar.direction == 1 ? first : last)) {
        loop.push_back({bar.isNew, number, bar.direction, {from}});
      } else if (loop.empty()) {
        continue;
      }
      loop.back().vertices.push_back(to);
      ++nbTaken;
    }
    for (const Stretch& stretch : loop) {
      if (SignStretch(stretch, part.sign, value) < 0) result = E_FAIL;
    }
    // A border on which no stretch begins gives no loop.
    if (!loop.empty()) part.loops.push_back(std::move(loop));
  }
  return result;
}

HRESULT ZEOQDPolyPartedFaces::SignStretch(const Stretch& stretch, short sign, short value) {
  const short side = value == 0 ? ZEOSideUnknown : value * stretch.direction;
  if (!stretch.isNew) {
    Piece& piece = _pieces[stretch.number];
    // Only the first piece counts the face, so that a cut edge isn't counted once for each of its
    // pieces.
    if (piece.first == 1) ++_nbFacesAt[piece.edge];
    Sign(piece, sign, side);
    return S_OK;
  }
  short& known = _newEdges[stretch.number].side;
  if (known == ZEOSideUnknown) known = side;
  // The two parts at a new edge pass it in opposite directions, so opposite values give the same
  // side: 1 * 1 and -1 * -1. Two parts with the same value would contradict each other, which is a
  // failure. An unknown side fits either.
  return side == known || side == ZEOSideUnknown ? S_OK : E_FAIL;
}

void ZEOQDPolyPartedFaces::Sign(Piece& piece, short sign, short side) {
  // The first sign is taken as it is. Another one that differs makes the piece Mixed, and it stays
  // so.
  piece.sign = piece.sign == Unset || piece.sign == sign ? sign : Mixed;
  // An unknown side gives way to a known one and doesn't change it. Two different known sides make
  // the piece full, which later calls can't undo.
  if (piece.side == ZEOSideUnknown) {
    piece.side = side;
  } else if (side != ZEOSideUnknown && side != piece.side) {
    piece.side = ZEOSideFull;
  }
}
