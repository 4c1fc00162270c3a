/*
 * Divides the area between the wires of a body into faces. The wires, or copies of them, become
 * bars of a polygon, and the run fails if they meet anywhere but in common vertices. The faces of
 * the polygon become regions, which are ranked by their depth from the outside, selected by depth
 * and by the side of the wires, and built as faces of one body. Attributes lead from vertices and
 * bars back to their cells, and through _RankOfEdge to the entry in _Edges that links a wire with
 * the regions beside it.
 */
#include "ZEOQDPolyPlanarPartitionEngine.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOBodyDuplicator.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyDump.h"
#include "planar/ZEOQDPolyBentSheet.h"
#include "planar/ZEOQDPolyWiresPolyFace2D.h"

namespace {

// Returns the cell from which a vertex or bar comes. It is stored as the attribute.
template <class Element>
ZEOCell* GetSource(const Element* element) {
  return element ? static_cast<ZEOCell*>(Poly::GetAttribute(element)) : nullptr;
}

// Traces where wires meet outside their common vertices, and collects the cells that do.
class PolygonPartitionObserver2D : public ZEOQDPolyPlanarEngineObserver2D {
 public:
  HRESULT PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D* merged) override {
    Note("\nWARNING in PolygonPartitionObserver2D::PrepareToMergeVertices coming from cells :\n", "MergeZEOCell",
         GetSource(kept), "DupZEOCell", GetSource(merged));
    // The base class counts the event. Overlay refuses the wires because of this count, not
    // because of the collected cells.
    return ZEOQDPolyPlanarEngineObserver2D::PrepareToMergeVertices(kept, merged);
  }
  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* cutter, ZEOPolyBar2D* newBar) override {
    Note("\nPolygonPartitionObserver2D::ReactToSplitBar coming from cells :\n", "SplitZEOEdge", GetSource(bar),
         "CutterZEOCell", GetSource(cutter));
    return ZEOQDPolyPlanarEngineObserver2D::ReactToSplitBar(bar, cutter, newBar);
  }
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) override {
    Note("\nPolygonPartitionObserver2D::PrepareToMergeBars coming from cells :\n", "MergeZEOEdge", GetSource(kept),
         "DupZEOEdge", GetSource(merged));
    return ZEOQDPolyPlanarEngineObserver2D::PrepareToMergeBars(kept, merged);
  }

  const ZEOListPtrZEOCell& GetCells() const { return _cells; }

 private:
  void Note(const char* event, const char* firstName, ZEOCell* first, const char* secondName, ZEOCell* second) {
    // A cell can be added many times; SetCellsThatMeet removes the duplicates.
    for (ZEOCell* cell : {first, second}) {
      if (cell) _cells.Append(cell);
    }
    ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
    out << event << "           " << firstName << " = " << ZEOQDPolyNameAndTag{first} << (first ? " " : " NULL, ")
        << secondName << (first ? " =" : " = ") << ZEOQDPolyNameAndTag{second} << (second ? "" : " NULL") << "\n";
  }

  ZEOListPtrZEOCell _cells;
};

}  // namespace

HRESULT ZEOQDPolyPlanarPartitionEngine::Run() {
  ZEOQDPolyWorkingObjects working;
  // _Sides holds the caller's wires, _Wires those that are drawn. Both have the same order, so one
  // index serves for both.
  for (ZEODomain* wire : GetInputBody().GetDomains(1)) _Sides.push_back({wire});
  if (_Options.keepsEdges) {
    for (const Sides& sides : _Sides) _Wires.push_back(static_cast<ZEOWire*>(sides.wire));
  } else if (!working.Add(CopyWires())) {
    return E_FAIL;
  }

  // The polygon has to be filled before it is overlaid, and regions can only be read after the
  // overlay. A failure reported by the progress bar ends the run, too.
  if (FillPolygon() < 0 || Overlay() < 0 || SetProgressValue(40.0) < 0) return E_FAIL;
  FindRegions();
  ComputeDepths();
  SelectRegions();
  const HRESULT result = BuildFaces();
  // S_FALSE also ends the run here: without faces, no sides are set and no wires are reported.
  if (result != S_OK) return result;
  SetSides();
  if (_Journal) ReportWires();
  return S_OK;
}

// The copy has new edges between the same vertices.
ZEOBody* ZEOQDPolyPlanarPartitionEngine::CopyWires() {
  ZEOBody& original = GetInputBody();
  ZEOBody* copy = ZEOTopTools::CreateBodyWithTheSameTypeOf(original);
  for (ZEOCell* edge : original.GetCells(1)) edge->Touch(original);
  const ZEORef<ZEOBodyDuplicator> duplicator(copy->CreateDuplicator(original, ZEOTopData(_Configuration.Get())));
  if (!duplicator->Run()) {
    // The caller only gets null and couldn't remove the unfinished copy.
    _PolyFactory.Remove(copy);
    return nullptr;
  }
  // Follows the order of _Sides, not that of the copied body, to keep the indices equal.
  for (const Sides& sides : _Sides) _Wires.push_back(static_cast<ZEOWire*>(duplicator->GetImage(*sides.wire)));
  if (_Journal) {
    for (ZEOCell* edge : original.GetCells(1)) {
      _Journal->ReportCreation({edge}, duplicator->GetImage(*edge));
    }
  }
  if (_ReferenceSurface) {
    const double resolution = _Tolerance.ResolutionForLengthTest();
    _ToolKit.UpdateBodyEdgesOnReferencePlane(*copy, *_ReferenceSurface, &resolution);
  }
  return copy;
}

// ---------------------------------------------------------------------------------------------------------------------
// The polygon

bool ZEOQDPolyPlanarPartitionEngine::ProjectPoint2D(const ZEOMathPoint& point, ZEOMathPoint2D& image,
                                                    double* depth) const {
  // On a bent sheet, the image is the place on the unrolled sheet. The depth is then a distance
  // without sign, whereas for a plane it has one.
  if (!_Options.sheet) return ZEOQDPolyPlanarBasicEngine::ProjectPoint2D(point, image, depth);
  image = _Options.sheet->GetPlace(point, depth);
  return true;
}

// Each topological vertex becomes one vertex of the polygon. Bars have the direction of their wire.
HRESULT ZEOQDPolyPlanarPartitionEngine::FillPolygon() {
  ZEOMapOfPtrToPtr vertexOf;
  const auto addVertex = [&](const ZEOMathPoint& point, ZEOCell* source) {
    ZEOMathPoint2D image;
    double distance = 0;
    ProjectPoint2D(point, image, &distance);
    // One point off the surface is enough: BuildFaces then passes no reference surface for any
    // face.
    if (std::abs(distance) > _Tolerance.ResolutionForLengthTest()) _AreOnSurface = false;
    ZEOPolyVertex2D* vertex = nullptr;
    _Polygon.AddVertex(image, vertex);
    Poly::SetAttribute(vertex, source);
    return vertex;
  };
  const auto getVertex = [&](ZEOVertex& source) {
    ZEOPolyVertex2D* vertex = nullptr;
    // Wires that end in the same topological vertex have to share the polygon vertex. Two vertices
    // at one position would be merged by the overlay and counted as a forbidden contact.
    if (vertexOf.Locate(&source, vertex)) return vertex;
    ZEOMathPoint point;
    source.GetPoint(point);
    vertex = addVertex(point, &source);
    vertexOf.Insert(&source, vertex);
    return vertex;
  };

  for (std::size_t wire = 0; wire < _Wires.size(); ++wire) {
    for (const auto& [edge, orientation] : _Wires[wire]->GetOrientedCells<ZEOEdge>()) {
      // Closed edges need a vertex, too, since bars can only be connected through their ends.
      if (!edge->GetStartVertex() || !edge->GetEndVertex()) return E_FAIL;
      const ZEOListValZEOMathPoint points = edge->GetPolyPoints(orientation);
      if (points.Size() == 0) continue;

      ZEOCell* const source = edge;
      ZEOPolyVertex2D* from = getVertex(*(orientation == 1 ? edge->GetStartVertex() : edge->GetEndVertex()));
      for (int rank = 2; rank <= points.Size(); ++rank) {
        // Only the ends of an edge are shared with others. Of four points, the second and third
        // get vertices of their own with the edge as source, the fourth is the end vertex, and
        // three bars result.
        ZEOPolyVertex2D* to = rank < points.Size()
                                  ? addVertex(points[rank], source)
                                  : getVertex(*(orientation == 1 ? edge->GetEndVertex() : edge->GetStartVertex()));
        ZEOPolyBar2D* bar = nullptr;
        if (_Polygon.AddBar(from, to, bar) < 0) return E_FAIL;
        Poly::SetAttribute(bar, source);
        from = to;
      }
      _Edges.push_back({static_cast<int>(wire)});
      // Ranks begin at 1, so that 0 can mean that a cell isn't an edge. The index in _Edges is the
      // rank minus 1.
      _RankOfEdge.Insert(edge, static_cast<int>(_Edges.size()));
    }
  }
  return S_OK;
}

// Without a tolerance, close positions aren't merged, so that only wires that really cross or touch are refused.
HRESULT ZEOQDPolyPlanarPartitionEngine::Overlay() {
  ZEOPolyPolygonOverlayOptions2D options;
  options.SetSoftwareConfiguration(_Configuration.Get());
  options.UpdateLevels();
  ZEOPolyBooleanOper2D overlay(options);
  overlay.Set(_Polygon, 0);
  PolygonPartitionObserver2D observer;
  const HRESULT result = overlay.Run(0, &observer);
  _Events = observer.GetEvents();
  // A single event is a failure, even if the overlay itself succeeded.
  if (_Events.AreNone()) return result;
  SetCellsThatMeet(observer.GetCells());
  return E_FAIL;
}

// The copies have the same vertices as the caller's wires, and their own edges in the same order.
void ZEOQDPolyPlanarPartitionEngine::SetCellsThatMeet(const ZEOListPtrZEOCell& sources) {
  ZEOListPtrZEOCell edges, vertices;
  for (ZEOCell* source : sources) {
    // Only edges have been given a rank, so a source without one is a vertex.
    const int rank = _RankOfEdge.Get(source);
    if (rank == 0) {
      vertices.Append(source);
    } else {
      const int wire = _Edges[rank - 1].wire;
      // Finds the position of the edge in the drawn wire and takes the caller's edge at the same
      // position. If the edges weren't copied, this is the edge itself.
      edges.Append(_Sides[wire].wire->GetCell(_Wires[wire]->Locate(*source)));
    }
  }
  // Vertices are only named if no edge is involved. If the free end of one wire touches the middle
  // of another, the result is just the edge that was split.
  _CellsThatMeet = edges.Size() > 0 ? edges : vertices;
  _CellsThatMeet.RemoveDuplicates();
}

// ---------------------------------------------------------------------------------------------------------------------
// The regions

void ZEOQDPolyPlanarPartitionEngine::FindRegions() {
  ZEOPolyFaceIter2D faces(_Polygon, 1);
  while (ZEOPolyFace2D* face = faces.Next()) _Regions.push_back({face});
  // Borders are read only when all regions exist, because _Edges keeps pointers to them, and
  // adding another region could move the vector's elements.
  for (Region& region : _Regions) ReadBorder(region);
}

void ZEOQDPolyPlanarPartitionEngine::ReadBorder(Region& region) {
  ZEOPolyFaceLoopIter2D loops(region.face2D);
  while (const ZEOPolyLoop2D* loop = loops.Next()) {
    ZEOPolyLoopBarIter2D bars(loop);
    ZEOPolyVertex2D* from;
    while (const ZEOPolyBar2D* bar = bars.Next(from)) {
      // All bars of an edge share this entry. As wires meet only in common vertices, the same
      // regions lie along the whole edge.
      WireEdge& edge = _Edges[_RankOfEdge.Get(GetSource(bar)) - 1];
      ZEOPolyVertex2D *start, *end;
      // A loop that passes the bar from its start has the region on the left of the wire,
      // otherwise on the right. A side that no loop passes stays empty and counts as the outside.
      ZEOPolyPolygonTools2D::GetVertices(bar, start, end);
      (from == start ? edge.left : edge.right) = &region;
    }
  }
}

// Breadth-first search from the outside.
void ZEOQDPolyPlanarPartitionEngine::ComputeDepths() {
  std::vector<std::vector<Region*>> neighbours(_Regions.size());
  std::vector<Region*> reached;
  const auto reach = [&](Region* region, int depth) {
    // Depth 0 means not reached yet. The first depth is kept, as breadth-first order makes it the
    // smallest.
    if (!region || region->depth != 0) return;
    region->depth = depth;
    reached.push_back(region);
  };
  for (const WireEdge& edge : _Edges) {
    if (!edge.left || !edge.right) {
      // Exactly one region beside an edge means that it borders the outside. If there is none,
      // reach ignores the null pointer.
      reach(edge.left ? edge.left : edge.right, 1);
    } else if (edge.left != edge.right) {
      neighbours[edge.left - _Regions.data()].push_back(edge.right);
      neighbours[edge.right - _Regions.data()].push_back(edge.left);
    }
  }
  // The list grows during the loop, so it is read by index; iterators could become invalid. For
  // three nested squares, the depths from the outermost ring inwards are 1, 2 and 3.
  for (std::size_t i = 0; i < reached.size(); ++i) {
    for (Region* neighbour : neighbours[reached[i] - _Regions.data()]) reach(neighbour, reached[i]->depth + 1);
  }
}

void ZEOQDPolyPlanarPartitionEngine::SelectRegions() {
  for (Region& region : _Regions) {
    // For three nested squares, selection 1 takes the outer ring alone, and selection 2 the outer
    // ring and the innermost square. Other values leave the regions as they are.
    if (_Options.faceSelection == 1) region.isSelected = region.depth == 1;
    if (_Options.faceSelection == 2) region.isSelected = region.depth % 2 == 1;
  }
  // With orientation -1, left and right change places.
  const int side = _Options.orientation == -1 ? -_Options.wireSide : _Options.wireSide;
  if (side != 1 && side != -1) return;
  for (const WireEdge& edge : _Edges) {
    // Side 1 refuses what lies on the right of a wire, side -1 what lies on the left. One such
    // edge rules a region out. Edges with the same region on both sides have no say, since they
    // don't bound it.
    Region* refused = side == 1 ? edge.right : edge.left;
    if (refused && edge.left != edge.right) refused->isSelected = false;
  }
}

// Returns 1 if there is none.
HRESULT ZEOQDPolyPlanarPartitionEngine::BuildFaces() {
  const auto getPlace = [this](const ZEOMathPoint& point) {
    ZEOMathPoint2D place;
    ProjectPoint2D(point, place);
    return place;
  };
  ZEOQDPolyWiresPolyFace2D builder(_PolyFactory, _Configuration.Get(), _Polygon, _Options.keepsFullEdges,
                                   _AreOnSurface ? _ReferenceSurface : nullptr, getPlace);
  ZEOListPtrZEOCell faces;
  ZEORawCollint orientations;
  for (Region& region : _Regions) {
    if (!region.isSelected) continue;
    region.face = builder.BuildFace(*region.face2D);
    // A face that couldn't be built is added as null before the loop ends, so that the last
    // element tells whether all succeeded.
    faces.Append(region.face);
    orientations.Append(_Options.orientation == 1 ? 1 : -1);
    if (!region.face) break;
  }
  if (faces.Size() == 0) return S_FALSE;
  if (faces.Last()) SetResult(_ToolKit.CreateBodyFromListOfCells(faces, &orientations, &_ResultDomains));
  // Either a face is missing or the body couldn't be made. The faces built so far belong to no
  // result and have to be removed.
  if (!_Result) {
    for (ZEOCell* face : faces) _PolyFactory.Remove(face);
    return E_FAIL;
  }
  // Faces are reported only once the body exists, so the journal never names one that has been
  // removed again.
  if (_Journal) {
    for (ZEOCell* face : faces) ReportFace(*face);
  }
  return S_OK;
}

void ZEOQDPolyPlanarPartitionEngine::ReportFace(ZEOCell& face) const {
  // The edges of the face count as its sources, and so does the reference face if there is one.
  ZEOListPtrZEOGeometry sources(face.GetCells(1));
  if (_ReferenceFace) sources.Append(_ReferenceFace);
  _Journal->ReportCreation(sources, &face);
}

void ZEOQDPolyPlanarPartitionEngine::SetSides() {
  for (const WireEdge& edge : _Edges) {
    // Regions that weren't selected have no face, so beside them the wire gets null, as it does at
    // the outside.
    if (edge.left) _Sides[edge.wire].left = edge.left->face;
    if (edge.right) _Sides[edge.wire].right = edge.right->face;
  }
}

// Reports the wires that aren't the border of a face. Their edges are deleted unless they are kept as inner edges, and
// so are the free ends of the original wires.
void ZEOQDPolyPlanarPartitionEngine::ReportWires() const {
  ZEOListPtrZEOGeometry deletedEdges;
  ZEOSetOfPtr innerEnds;
  for (std::size_t i = 0; i < _Wires.size(); ++i) {
    const ZEOWire& wire = *_Wires[i];
    const auto& [domain, left, right] = _Sides[i];
    // Equal sides mean that the wire lies within a single face, or that there is no face on either
    // side. Different sides make it a border, which needs no report.
    if (left != right) continue;
    if (left && _Options.keepsFullEdges) {
      // A wire with n edges has the vertices 0 to n.
      innerEnds.Insert(wire.GetVertex(0));
      innerEnds.Insert(wire.GetVertex(wire.GetNbEdges()));
    } else {
      for (ZEOEdge* edge : wire.GetOrientedCells<ZEOEdge>()) deletedEdges.Append(edge);
    }
  }
  if (deletedEdges.Size() > 0) _Journal->ReportDeletion(deletedEdges);
  // Copied edges leave the caller's vertices alone, so there is only something to say if inner
  // wires use some of them.
  if (!_Options.keepsEdges && innerEnds.IsEmpty()) return;

  ZEOMapOfPtrToInt valences;
  ZEOQDPolyBasicToolKit::GetWireExtremitiesValence(GetInputBody(), valences);
  ZEOListPtrZEOGeometry deletedVertices;
  for (ZEOMapOfPtrToInt::Iterator end(valences); !end.End(); ++end) {
    // Just one wire ends at such a vertex: it is a free end. Shared vertices aren't reported.
    if (end.GetData() != 1) continue;
    auto* vertex = static_cast<ZEOVertex*>(end.GetKey());
    if (!innerEnds.Contains(vertex)) {
      // If the caller's own edges are used, a free end outside the inner wires goes with its edge.
      // If they were copied, a free end that an inner wire uses lives on in the result and is
      // reported as kept.
      if (_Options.keepsEdges) deletedVertices.Append(vertex);
    } else if (!_Options.keepsEdges) {
      _Journal->ReportKeeping(vertex);
    }
  }
  if (deletedVertices.Size() > 0) _Journal->ReportDeletion(deletedVertices);
}
