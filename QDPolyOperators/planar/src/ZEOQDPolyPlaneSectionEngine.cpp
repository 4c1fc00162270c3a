#include "planar/ZEOQDPolyPlaneSectionEngine.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyPlanarSectionOper.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBarChain2D.h"
#include "conversion/ZEOQDPolyBodyPrivateAdapter.h"
#include "framework/ZEOQDPolyDump.h"

namespace {

// Collects the cells of a body whose sections coincide with those of other cells in the polygon, or are split there.
class MeetingObserver : public ZEOPolyPolygonObserver2D {
 public:
  MeetingObserver(const ZEOMapOfPtrToPtr& sourceOf, ZEOSetOfPtr& cells) : _SourceOf(sourceOf), _Cells(cells) {}

  HRESULT PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D* merged) override {
    return Add(Poly::GetAttribute(kept), Poly::GetAttribute(merged));
  }
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) override {
    return Add(Poly::GetAttribute(kept), Poly::GetAttribute(merged));
  }
  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D*, ZEOPolyBar2D*) override {
    return Add(Poly::GetAttribute(bar), nullptr);
  }

 private:
  HRESULT Add(const void* one, const void* other) {
    for (const void* cell : {one, other}) {
      if (cell && one != other) _Cells.Insert(_SourceOf.Get(cell));
    }
    return S_OK;
  }

  const ZEOMapOfPtrToPtr& _SourceOf;
  ZEOSetOfPtr& _Cells;
};

}  // namespace

ZEOQDPolyPlaneSectionEngine::ZEOQDPolyPlaneSectionEngine(ZEOGeoPolyFactory& factory, ZEOBody& body,
                                                         ZEOSoftwareConfiguration* configuration,
                                                         const ZEOMathPlane& plane, short orientation)
    : ZEOQDPolyPlanarBasicEngine(factory, body, configuration, plane),
      _Orientation(orientation),
      _IsSolid(body.GetDimension() == 3),
      _HasLinesAlone(_IsSolid) {}

// Returns the cell of the body from which this element of the polygon was cut.
template <class Element>
ZEOCell* ZEOQDPolyPlaneSectionEngine::GetSource(const Element* element) const {
  return static_cast<ZEOCell*>(_SourceOf.Get(Poly::GetAttribute(element)));
}

HRESULT ZEOQDPolyPlaneSectionEngine::Run() {
  const HRESULT code = CutFaces();
  if (code != S_OK) return code;
  BuildWires();
  CopyEdgesInPlane();
  if (_Edges.Size() == 0) return S_OK;
  SetResult(_ToolKit.CreateBodyFromListOfCells(_Edges, &_ResultDomains));
  if (!_Result) return E_FAIL;
  if (_Journal) ReportFreeEnds();
  return S_OK;
}

HRESULT ZEOQDPolyPlaneSectionEngine::CutFaces() {
  const std::unique_ptr<ZEOQDPolyBodyPrivateAdapter> adapter(
      ZEOQDPolyBodyPrivateAdapter::New(&GetInputBody(), _Configuration.Get()));
  if (!_Part) _Part = ZEOQDPolyBodyPart::NewToRead(GetInputBody());
  if (!_Part) return S_FALSE;
  _Part->SetPlace(_Plane, 10 * _Tolerance.ResolutionForLengthTest());  // usually, the plane cuts only few faces
  if (_Part->GetNbNearFaces() == 0) return S_OK;
  adapter->SetPart(_Part.get());
  adapter->SetMeshOrientationVsSurfacicShell(1);
  ZEORef<ZEOPolyBody> body;
  if (adapter->Run(body.Out(), 0) != S_OK) return E_FAIL;
  adapter->GetMapOfPolyCellToQDCell(_SourceOf, -1);
  ZEOPolyBodyPlanarSectionOper section(*body);
  section.SetTolerance(_Tolerance.ResolutionForLengthTest());
  const ZEOQDPolyTimedComputation timed("ZEOPolyBodyPlanarSectionOper");
  MeetingObserver observer(_SourceOf, _MeetingCells);
  _Polygon.RegisterObserver(&observer);
  const HRESULT code = section.Run(_Plane, _Polygon);
  _Polygon.UnregisterObserver(&observer);
  if (code < 0) return code;
  if (_HasLinesAlone && section.HasMoreThanLines()) return S_FALSE;
  FindEdgesInPlane();
  return S_OK;
}

void ZEOQDPolyPlaneSectionEngine::FindEdgesInPlane() {
  const double resolution = _Tolerance.ResolutionForLengthTest();
  const auto isNear = [&](const ZEOMathPoint& point) {
    return std::abs(_Plane.GetSignedDistance(point)) <= resolution;
  };
  for (const ZEOCell* cell : _Part->GetNearEdges()) {
    const auto* edge = static_cast<const ZEOEdge*>(cell);
    ZEOMathPoint start;
    if (edge->GetStartVertex()->GetPoint(start) < 0 || !isNear(start)) continue;  // most are far away
    if (_MeetingCells.Contains(edge) || _MeetingCells.Contains(edge->GetStartVertex()) ||
        _MeetingCells.Contains(edge->GetEndVertex())) {
      continue;
    }
    const ZEOListValZEOMathPoint points = edge->GetPolyPoints();
    if (points.Size() > 0 && std::ranges::all_of(points, isNear)) _EdgesInPlane.Insert(edge);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The section of the faces

// Creates an edge for each stretch that crosses one face, or runs along one edge that doesn't lie entirely in the
// plane.
void ZEOQDPolyPlaneSectionEngine::BuildWires() {
  const auto isCut = [&](const ZEOPolyBar2D* before, const ZEOPolyVertex2D* place, const ZEOPolyBar2D* after) {
    return GetSource(before) != GetSource(after) || GetSource(place)->GetDimension() == 0;
  };
  ZEOPolyWireIter2D wires(_Polygon);
  while (const ZEOPolyWire2D* wire = wires.Next()) {
    ZEOQDPolyBarChain2D chain(*wire);
    int from = 0;
    const std::vector<int> ends = chain.FindEndsOfEdges(isCut);
    const short sense = GetSense(chain);
    for (const int to : ends) {
      if (!_EdgesInPlane.Contains(GetSource(chain.bars[from]))) {
        BuildEdge({chain.bars.begin() + from, chain.bars.begin() + to},
                  {chain.vertices.begin() + from, chain.vertices.begin() + to + 1}, sense);
      }
      from = to;
    }
  }
}

// Returns 1 if the section runs along the chain, -1 if it runs against it, and 0 if that is undecided. If faces give
// its parts opposite directions, the longer part decides.
short ZEOQDPolyPlaneSectionEngine::GetSense(const ZEOQDPolyBarChain2D& chain) const {
  double along = 0.0;
  for (int i = 0; i < chain.GetNbBars(); ++i) {
    const double length = chain.vertices[i]->position.DistanceTo(chain.vertices[i + 1]->position);
    along += (chain.RunsAlong(i) ? length : -length) * Poly::GetWeight(chain.bars[i]);
  }
  // In solids, the normals of the triangles point against the oriented normals of the faces.
  return static_cast<short>(((along > 0.0) - (along < 0.0)) * (_IsSolid ? -_Orientation : _Orientation));
}

void ZEOQDPolyPlaneSectionEngine::BuildEdge(const std::vector<ZEOPolyBar2D*>& bars,
                                            const std::vector<ZEOPolyVertex2D*>& vertices, short sense) {
  ZEOVertex &start = GetVertex(vertices.front()), &end = GetVertex(vertices.back());
  ZEOListValZEOMathPoint points;
  for (const ZEOPolyVertex2D* vertex : vertices) {
    ZEOMathPoint point;
    _Plane.EvalPoint(vertex->position.GetX(), vertex->position.GetY(), point);
    points.Append(point);
  }
  start.GetPoint(points[1]);
  end.GetPoint(points.Last());
  ZEOGeoPolyCurve* curve = _PolyFactory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(points)));

  ZEOEdge* edge = _ToolKit.CreateEdge(start, end, *curve, 1);
  _Edges.Append(*edge, sense);
  ZEOCell& source = *GetSource(bars[0]);
  if (_Journal) Report(ChooseSources(source, GetFacesAt(source)), *edge);
}

// Returns the vertex of the body if the section passes through one there, and otherwise a new vertex.
ZEOVertex& ZEOQDPolyPlaneSectionEngine::GetVertex(const ZEOPolyVertex2D* place) {
  ZEOVertex* vertex = nullptr;
  if (_VertexAt.Locate(place, vertex)) return *vertex;
  ZEOCell* source = GetSource(place);
  vertex = ZEOKVXCast<ZEOVertex>(source);
  if (!vertex) {
    ZEOMathPoint point;
    _Plane.EvalPoint(place->position.GetX(), place->position.GetY(), point);
    vertex = _ToolKit.BuildPolyVertexInSpace(point);
  }
  _VertexAt.Insert(place, vertex);
  _CutCellOf.Insert(vertex, source);
  return *vertex;
}

// ---------------------------------------------------------------------------------------------------------------------
// Edges in the plane

void ZEOQDPolyPlaneSectionEngine::CopyEdgesInPlane() {
  for (ZEOSetOfPtr::Iterator it(_EdgesInPlane); !it.End(); ++it) {
    auto& edge = *static_cast<ZEOEdge*>(it.GetKey());
    ZEOVertex* const ends[2] = {edge.GetStartVertex(), edge.GetEndVertex()};
    ZEOEdge* copy = _ToolKit.DuplicateEdgeBetweenPolyVertices(edge, ends);
    if (!copy) continue;
    const ZEOListPtrZEOCell faces = GetFacesAt(edge);
    _Edges.Append(*copy, OrientEdgeInPlane(edge, faces));
    if (_Journal) Report(ChooseSources(edge, faces), *copy);
  }
}

// Returns 0 if all faces at the edge lie in the plane, because they don't determine a direction.
short ZEOQDPolyPlaneSectionEngine::OrientEdgeInPlane(const ZEOEdge& edge, const ZEOListPtrZEOCell& faces) const {
  ZEOTopMathEvalToolKit evaluate(_Tolerance, _Configuration.Get());
  ZEOMathPoint middle;
  ZEOMathDirection tangent, normal;
  if (evaluate.EvalPointAndTangentOnEdge(edge, 0.5, middle, tangent) < 0) return 0;
  for (const ZEOCell* face : faces) {
    if (evaluate.EvalNormalOnFace(static_cast<const ZEOFace&>(*face), edge, middle, normal) < 0) continue;
    const int side = ZEOQDPolyBasicToolKit::RetrieveFaceSideInBody(*face, GetInputBody());
    const double along = side * ((_Plane.GetNormal() ^ normal) * tangent);
    if (std::abs(along) > _Tolerance.LargeEpsgForAngleTest()) return along > 0 ? _Orientation : -_Orientation;
  }
  return 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// The journal

// Returns the faces around an edge, or none for other cells.
ZEOListPtrZEOCell ZEOQDPolyPlaneSectionEngine::GetFacesAt(const ZEOCell& cell) const {
  ZEOListPtrZEOCell faces;
  if (cell.GetDimension() == 1) cell.GetBoundedCells(GetInputBody(), faces, 2);
  return faces;
}

// Returns the faces around an edge if there are several, and otherwise the cell itself.
ZEOListPtrZEOGeometry ZEOQDPolyPlaneSectionEngine::ChooseSources(ZEOCell& cell, const ZEOListPtrZEOCell& facesAt) {
  return facesAt.Size() > 1 ? ZEOListPtrZEOGeometry(facesAt) : ZEOListPtrZEOGeometry{&cell};
}

void ZEOQDPolyPlaneSectionEngine::Report(ZEOListPtrZEOGeometry sources, ZEOGeometry& created) const {
  if (_ReferenceFace) sources.Insert(1, _ReferenceFace);
  _Journal->ReportCreation(sources, &created);
}

// Reports the free ends of the wires as created from the free edges that they touch.
void ZEOQDPolyPlaneSectionEngine::ReportFreeEnds() const {
  ZEOMapOfPtrToInt valences;
  ZEOQDPolyBasicToolKit::GetWireExtremitiesValence(_ResultDomains, valences);
  for (ZEOMapOfPtrToInt::Iterator end(valences); !end.End(); ++end) {
    if (end.GetData() != 1) continue;
    auto* vertex = static_cast<ZEOVertex*>(end.GetKey());
    ZEOCell* source = static_cast<ZEOCell*>(_CutCellOf.Get(vertex));
    ZEOListPtrZEOGeometry sources;
    if (source && source != vertex) {
      sources.Append(source);
    } else {
      ZEOListPtrZEOCell edges;
      vertex->GetBoundedCells(GetInputBody(), edges, 1);
      for (ZEOCell* edge : edges) {
        if (edge->IsOnBorder(GetInputBody())) sources.Append(edge);
      }
    }
    Report(sources, *vertex);
  }
}
